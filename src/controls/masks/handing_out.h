// What masks show, as callers get it.

#pragma once

#include "controls/masks/code_table.h"
#include "controls/masks/values.h"
#include "foundation/text/storage_text.h"
#include "platform/within_memory.h"

namespace masks {

// The text of a value that a code table may have: as it is shown, or a number as it is written without a mask.
const CodeTable::Code* codeOf(const Mask& mask, const CodeTable& codes, const void* value, const Letters& shown);

inline void useCode(const Mask& mask, const CodeTable& codes, const void* value, Shown& shown) {
    if (const CodeTable::Code* code = codeOf(mask, codes, value, shown.text)) shown.text = lettersOf(code->display);
}

inline void* handOutText(const std::string& text, STG_CONTEXT* context, STG_POOL* pool) {
    return kzstg_strdup(context, text.c_str(), pool);
}

inline void* handOutTime(const SH_TIME& value, STG_CONTEXT* context, STG_POOL* pool) {
    auto* out = newRecord<SH_TIME>(context, pool);
    if (out) *out = value;
    return out;
}

inline KZE_FMTRESULT* handOut(const Shown& shown, STG_CONTEXT* context, STG_POOL* pool) {
    auto* result = newRecord<KZE_FMTRESULT>(context, pool);
    if (!result) return nullptr;
    result->text = kzstg_strdup(context, bytesOf(shown.text).c_str(), pool);
    result->flags = shown.flags;
    result->caret = static_cast<int32_t>(bytesOf(std::u32string_view(shown.text).substr(0, shown.caret)).size());
    return result;
}

}   // namespace masks
