// Masks for callers without a window: reports, tables, other modules.

#include "controls/masks/code_table.h"
#include "controls/masks/handing_out.h"
#include "controls/masks/reading.h"
#include "controls/masks/typing.h"
#include "foundation/formats/display_format.h"

using namespace masks;

const CodeTable::Code* masks::codeOf(const Mask& mask, const CodeTable& codes, const void* value,
                                     const Letters& shown) {
    if (!value) return codes.withData(CodeTable::null_data);
    if (mask.isText()) return codes.withData(static_cast<const char*>(value));
    if (const CodeTable::Code* code = codes.withData(bytesOf(shown)); code || !mask.isNumber()) return code;
    constexpr uint32_t longest = 63;
    char compiled[longest + 1], text[longest + 1];
    shformatCmplNumericMask(compiled, "[GENERAL]", sizeof compiled);
    if (mask.type() == mask_decimal)
        shformatDecimal(text, longest, compiled, static_cast<const SH_DEC*>(value), format_by_value);
    else
        shformatDouble(text, longest, compiled, *static_cast<const double*>(value), format_by_value);
    return codes.withData(text);
}

KZE_FMTRESULT* KZE_FmtFormatData_NoWinHandle(const KZE_CREATEINFO* info, const void* value) {
    if (!info) return nullptr;
    return withinMemory<KZE_FMTRESULT*>(nullptr, [&] {
        Mask mask(info->mask, info->type);
        if (mask.isText() && value) mask = maskFor(static_cast<const char*>(value), mask);
        Shown shown = show(mask, value);
        if ((info->style & mask_spin) && (info->style & mask_uses_codes))
            useCode(mask, CodeTable(info->codes), value, shown);
        return handOut(shown, info->context, info->pool);
    });
}

void* KZE_FmtUnformatData_NoWinHandle(const KZE_CREATEINFO* info, const char* text) {
    if (!info || !text) return nullptr;
    return withinMemory<void*>(nullptr, [&]() -> void* {
        const Mask mask(info->mask, info->type);
        const Letters written = lettersOf(text);
        if (mask.isNumber()) {
            const std::optional<std::string> number =
                hasSignBehind(written) ? std::nullopt : readLongNumber(mask, withoutBlanks(written));
            if (!number) return nullptr;
            return handOutText(mask.isPercent() ? hundredthOf(*number) : *number, info->context, info->pool);
        }
        if (mask.isTime()) {
            const Mask all = withAllParts(mask);
            const std::optional<Entry> entry = readTime(all, withoutBlanks(written));
            const std::optional<SH_TIME> value = entry && !entry->hasMore ? timeOf(all, entry->text) : std::nullopt;
            return value ? handOutTime(*value, info->context, info->pool) : nullptr;
        }
        const std::optional<std::string> shown = pasted(mask, written);
        return shown ? handOutText(dataOf(mask, lettersOf(*shown)), info->context, info->pool) : nullptr;
    });
}
