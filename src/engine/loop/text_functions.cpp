// Built-in functions on texts, done by the loop itself (instructions.h): they read their arguments where these lie, and
// make a short result there too (text_registers.h).
//
// What they mean is told in `sysfunc/`. An argument of another type than usual leaves the call to the function there.

#include <array>
#include <charconv>
#include <functional>

#include "engine/calls/system_functions.h"
#include "engine/loop/function_calls.h"
#include "engine/loop/moment_texts.h"
#include "engine/loop/number_texts.h"
#include "objmgr/classes/classes.h"
#include "objmgr/values/text_parts.h"
#include "objmgr/values/types.h"

using namespace interpreter;
using namespace interpreter::text_registers;

namespace {

// Puts the text into an entry, where the arguments may still lie.
bool give(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, Call& call, std::string_view text) {
    const auto& site = instruction->record<const SystemSite>();
    OB_DATA_NODE& result = registers[instruction->a];
    const bool isShort = text.size() < room_behind;
    const Few few = isShort ? fewOf(text) : 0;   // the text may lie where the result will
    char* made = call.takeMade();
    if (!isShort && !made) {
        made = static_cast<char*>(values::copyBytes(session, text.data(), static_cast<uint32_t>(text.size() + 1)));
        if (!made) return false;
        made[text.size()] = 0;
    }
    if (site.temporary) freeTemporary(session, registers, site);
    store(result, text_head | nearAddress(isShort ? putBehind(result, few) : made));
    return true;
}

// The function gives a text, for which it may have made a block.
template <auto function>
int32_t giveText(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    Call call(session, registers, site);
    const std::string_view text = function(call);
    if (call.isOther()) [[unlikely]]
        return callAlone(session, registers, instruction);
    OB_DATA_NODE& result = registers[instruction->a];
    if (!text.data()) [[unlikely]]
        return raise(session, registers, instruction, error_no_memory);
    if (instruction->b == to_entry && text.size() < room_behind && !site.temporary && !call.isNull()) {
        store(result, text_head | nearAddress(putBehind(result, fewOf(text))));
        return work_quiet;
    }
    if (instruction->b == to_entry) {
        if (!call.isNull()) {
            if (give(session, registers, instruction, call, text)) return work_quiet;
            return raise(session, registers, instruction, error_no_memory);
        }
        if (site.temporary) freeTemporary(session, registers, site);
        store(result, text_head | null_bit);
        return work_quiet;
    }
    if (call.isNull()) {
        makeNull(session, result);
    } else if (char* made = call.takeMade()) {
        makeNull(session, result);
        setWord(result, 0, made);
    } else if (!setText(session, result, text, static_cast<Place>(instruction->b))) {
        return raise(session, registers, instruction, error_no_memory);
    }
    if (site.temporary) freeTemporary(session, registers, site);
    return work_quiet;
}

// ---- parts of texts

// No more of a text is looked at than counts.
std::string_view beginning(const char* text, size_t most) {
    return {text, texts::lengthUpTo(text, most)};
}
std::string_view middle(const char* text, int32_t start, int32_t length) {
    const auto offset = static_cast<size_t>(std::max(start, 1)) - 1, wanted = static_cast<size_t>(std::max(length, 0));
    const std::string_view found = beginning(text, offset + wanted);
    if (found.size() == offset + wanted) [[likely]]   // the processor goes on with that before it knows
        return {text + offset, wanted};
    return texts::part(found, start, length);
}
std::string_view left(const char* text, int32_t length, int32_t) {
    return texts::atStart(beginning(text, static_cast<size_t>(std::max(length, 0))), length);
}
std::string_view right(const char* text, int32_t length, int32_t) {
    return texts::atEnd(lengthened(text), length);
}
std::string_view leftCharacters(const char* text, int32_t length, int32_t) {
    return texts::charactersAt(text, 1, length);
}
std::string_view rightCharacters(const char* text, int32_t length, int32_t) {
    return texts::charactersAtEnd(lengthened(text), length);
}

// What doesn't fit into an entry, or goes to a variable.
[[gnu::noinline]] int32_t giveLongPart(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction,
                                       std::string_view part) {
    const auto& site = instruction->record<const SystemSite>();
    OB_DATA_NODE& result = registers[instruction->a];
    if (instruction->b != to_entry) {
        if (!setText(session, result, part, static_cast<Place>(instruction->b)))
            return raise(session, registers, instruction, error_no_memory);
        if (site.temporary) freeTemporary(session, registers, site);
        return work_quiet;
    }
    auto* made = static_cast<char*>(values::newBytes(session, static_cast<uint32_t>(part.size() + 1)));
    if (!made) return raise(session, registers, instruction, error_no_memory);
    made[part.copy(made, part.size())] = 0;
    if (site.temporary) freeTemporary(session, registers, site);
    store(result, text_head | nearAddress(made));
    return work_quiet;
}

// The function gives a part of a text that stays where it is.
template <auto part>
int32_t givePart(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    const uint64_t text = argumentOf(registers, site, 0), one = argumentOf(registers, site, 1),
                   other = site.count > 2 ? argumentOf(registers, site, 2) : long_head | INT32_MAX;
    const bool isUsual =
        !(((text ^ text_head) | (one ^ long_head) | (other ^ long_head)) & usual_kind);   // in one test
    if (!isUsual) [[unlikely]]
        return callAlone(session, registers, instruction);
    const std::string_view found = part(textIn(text), toInt(one), toInt(other));
    OB_DATA_NODE& result = registers[instruction->a];
    const bool hasPlace = instruction->b == to_entry || (liesBehind(result) && !result.isNull());
    if (found.size() >= room_behind || !hasPlace) return giveLongPart(session, registers, instruction, found);
    const Few few = found.size() == 1 ? static_cast<uint8_t>(found[0]) : fewOf(found);
    if (site.temporary) freeTemporary(session, registers, site);   // the text may lie where the result will
    putBehind(result, few);
    if (instruction->b == to_entry) store(result, text_head | nearAddress(&result + 1));
    return work_quiet;
}

// ---- the functions

template <bool atStart, bool atEnd>
std::string_view trimmed(Call& call) {
    return texts::withoutBlanks(call.text(0), atStart, atEnd);
}

// Eight letters at a time: the bit that tells the cases apart changes in those from `first` on to the last of its case.
template <char first>
uint64_t otherCase(uint64_t letters) {
    constexpr uint64_t ones = 0x0101010101010101, highest = ones << 7;
    const uint64_t plain = letters & ~highest;
    const uint64_t isFrom = plain + ones * (128 - first), isBeyond = plain + ones * (128 - first - 26);
    return letters ^ ((isFrom & ~isBeyond & ~letters & highest) >> 2);
}

// Texts with letters beyond the ASCII ones are left to `change`.
template <char first, char* (*change)(obThis* session, char* text)>
std::string_view inOtherCase(Call& call) {
    const std::string_view text = call.text(0);
    const size_t size = text.size();
    char* made = call.make(size);
    if (!made) return {};
    uint64_t all = 0, word;
    size_t at = 0;
    for (; at + sizeof word <= size; at += sizeof word) {
        memcpy(&word, text.data() + at, sizeof word);
        all |= word;
        word = otherCase<first>(word);
        memcpy(made + at, &word, sizeof word);
    }
    word = static_cast<uint64_t>(fewOf(text.substr(at)));
    all |= word;
    word = otherCase<first>(word);
    for (; at < size; ++at, word >>= 8) made[at] = static_cast<char>(word);
    if (all & 0x8080808080808080) change(call.session(), static_cast<char*>(memcpy(made, text.data(), size)));
    return {made, size};
}

std::string_view replaced(Call& call) {
    const std::string_view text = call.text(0), by = call.text(3);
    return texts::replaced(text, call.number(1), call.number(2), by, [&](size_t length) { return call.make(length); });
}

std::string_view spaces(Call& call) {
    return texts::filled(" ", call.number(0), [&](size_t length) { return call.make(length); });
}

std::string_view filled(Call& call) {
    const std::string_view pattern = call.text(0);
    return texts::filled(pattern, call.number(1), [&](size_t length) { return call.make(length); });
}

// What was written into the call's room. Nothing means that it takes more care.
std::string_view written(Call& call, size_t length) {
    static_assert(Call::room_for_few > number_texts::longest && Call::room_for_few > moment_texts::longest);
    if (!length) call.isNotMine();
    return {call.room(), length};
}

size_t writeByMask(char* text, uint64_t cell, std::string_view mask) {   // 0 for what takes more care
    const auto type = static_cast<uint16_t>(cell >> 48);
    if (moments::isMoment(type)) {
        if (!low(cell) || mask.empty()) return 0;
        return moment_texts::Writer(text, *nearPointer<const SH_TIME>(low(cell))).write(mask);
    }
    number_texts::Mask number;
    if (!number_texts::readMask(mask, number)) return 0;
    switch (type) {
    case type_integer: return number_texts::writeByMask(text, static_cast<int16_t>(cell), number);
    case type_long: return number_texts::writeByMask(text, toInt(cell), number);
    case type_double: return number_texts::writeByMask(text, *nearPointer<const double>(low(cell)), number);
    case type_decimal: return number_texts::writeByMask(text, *nearPointer<const SH_DEC>(low(cell)), number);
    default: return 0;
    }
}

std::string_view shownByMask(Call& call, uint64_t cell) {
    const std::string_view mask = call.text(1);
    return written(call, call.isNull() ? 0 : writeByMask(call.room(), cell, mask));
}

// Numbers, booleans and texts.
std::string_view shown(Call& call) {
    const uint64_t cell = call.argument(0);
    if (cell >> 32 & cell_array) call.isNotMine();
    if (call.isOther()) return "";
    if (call.count() > 1) return shownByMask(call, cell);
    if (call.isNull()) return "";
    char* text = call.room();
    switch (cell >> 48) {
    case type_integer:
    case type_long: {
        const int32_t value = cell >> 48 == type_long ? toInt(cell) : static_cast<int16_t>(cell);
        return written(call, static_cast<size_t>(std::to_chars(text, text + Call::room_for_few, value).ptr - text));
    }
    case type_double: return written(call, number_texts::write(text, *nearPointer<const double>(low(cell))));
    case type_decimal: return written(call, number_texts::write(text, *nearPointer<const SH_DEC>(low(cell))));
    case type_boolean: return static_cast<uint16_t>(cell) ? "true" : "false";
    case type_string: return call.text(0);
    default: break;
    }
    call.isNotMine();
    return "";
}

// Of a value that is no object.
std::string_view typeName(Call& call) {
    const uint64_t cell = call.argument(0);
    const bool isSimple = cell >> 48 < simple_type_count && !(cell >> 32 & (cell_array | cell_passing));
    if (call.isNull() || !isSimple) return call.isNotMine(), "";
    OB_DATA_NODE value;
    store(value, cell);
    return ob_get_type_name(call.session(), &value);
}
}   // namespace

const std::array<Few, simple_type_count>& interpreter::namesOfTypes() {
    static const auto names = [] {
        std::array<Few, simple_type_count> all{};
        for (uint16_t type = type_void + 1; type < all.size(); ++type)
            if (type < type_any || moments::isMoment(type)) all[type] = fewOf(types::table[type].name);
        return all;
    }();
    return names;
}

int32_t interpreter::giveTypeName(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    const uint64_t cell = argumentOf(registers, site, 0);
    const auto type = static_cast<uint16_t>(cell >> 48);
    const Few name = type < simple_type_count && !(cell >> 32 & (cell_array | cell_passing)) ? namesOfTypes()[type] : 0;
    const bool isNull = cell & null_bit;
    if (!name && !(type == type_any && isNull)) return giveText<typeName>(session, registers, instruction);
    if (site.temporary) freeTemporary(session, registers, site);
    OB_DATA_NODE& result = registers[instruction->a];
    const bool isVariable = instruction->b != to_entry;
    if (!(cell & null_bit) && (!isVariable || (liesBehind(result) && !result.isNull()))) {
        putBehind(result, name);
        if (!isVariable) store(result, text_head | nearAddress(&result + 1));
    } else if (!isVariable) {
        store(result, text_head | null_bit);
    } else if (cell & null_bit) {
        makeNull(session, result);
    } else if (!setText(session, result, types::table[type].name, static_cast<Place>(instruction->b))) {
        return raise(session, registers, instruction, error_no_memory);
    }
    return work_quiet;
}

namespace {

uint64_t place(Call& call) {
    const int32_t start = call.count() > 2 ? call.number(2) : 1;
    return long_head | low(texts::placeOf(call.text(0), call.text(1), start));
}
uint64_t lastPlace(Call& call) {
    const bool isLimited = call.count() > 2;
    const int32_t limit = isLimited ? call.number(2) : INT32_MAX;
    const std::string_view text = call.text(0, static_cast<size_t>(std::max(limit, 0))), pattern = call.text(1);
    return long_head | low(texts::lastPlaceOf(text, pattern));
}

uint64_t placeInCharacters(Call& call) {
    const int32_t start = call.count() > 2 ? call.number(2) : 1;
    return long_head | low(texts::placeOfCharacters(call.text(0), call.text(1), start));
}

uint64_t length(Call& call) {
    return long_head | low(call.text(0).size());
}
uint64_t characterCount(Call& call) {
    return long_head | low(texts::characterCount(call.text(0)));
}

// The opcodes of this and the next function leave another value beside the null.
uint64_t lengthOrNone(Call& call) {
    const uint64_t length = low(call.text(0).size());
    return long_head | (call.isNull() ? UINT32_MAX : length);
}

uint64_t code(Call& call) {
    const std::string_view text = call.text(0, 1);
    return int_head | (call.isNull() ? 0xFFFF : static_cast<uint8_t>(*text.data()));
}

uint64_t character(Call& call) {
    const uint64_t cell = call.argument(0);
    if (cell >> 48 != type_long && cell >> 48 != type_integer) call.isNotMine();
    return headWord(short_flags, type_character) | (call.isNull() ? 0 : static_cast<uint8_t>(cell));
}

// Of a few digits alone.
int32_t wholeNumber(Call& call) {
    constexpr size_t most = 9;
    const std::string_view text = call.text(0, most + 1);
    const bool isNegative = text.starts_with('-');
    if (text.size() < 1u + isNegative || text.size() > most) call.isNotMine();
    int32_t value = 0;
    for (size_t i = isNegative; i < text.size() && !call.isOther(); ++i) {
        const auto digit = static_cast<uint8_t>(text[i] - '0');
        if (digit > 9) call.isNotMine();
        value = value * 10 + digit;
    }
    return isNegative ? -value : value;
}
uint64_t toLong(Call& call) {
    return long_head | low(wholeNumber(call));
}
uint64_t toInteger(Call& call) {
    return int_head | static_cast<uint16_t>(wholeNumber(call));
}

// Characters are ordered like texts of one character.
int32_t orderOfCharacters(obThis* session, uint8_t a, uint8_t b) {
    const char one[] = {static_cast<char>(a), 0}, other[] = {static_cast<char>(b), 0};
    return texts::order(session, one, other);
}
template <class Relation>
uint64_t areCharacters(Call& call) {
    const uint64_t left = call.argument(0), right = call.argument(1);
    const int32_t order = orderOfCharacters(call.session(), static_cast<uint8_t>(left), static_cast<uint8_t>(right));
    return boolean_head | Relation()(order, 0);
}

// What a text is that someone typed.
template <int32_t kind>
uint64_t isMoment(Call& call) {
    SH_TIME parsed;
    const char* text = call.text(0).data();
    return boolean_head | (!call.isNull() && shdtParse(&parsed, text, kind) == 0);
}
uint64_t isNumber(Call& call) {
    const std::string_view text = call.text(0);
    return boolean_head | (!call.isNull() && !text.empty() && shIsValidReal(text.data()));
}

uint64_t firstLetter(Call& call) {
    return headWord(short_flags, type_character) | static_cast<uint8_t>(*call.text(0, 1).data());
}

// A character as a text.
std::string_view letter(Call& call) {
    const uint64_t cell = call.argument(0);
    char* made = call.make(1);
    *made = static_cast<char>(cell);
    return {made, size_t{*made && !call.isNull()}};
}

// The function gives a double or a decimal for a text.
template <auto store>
int32_t giveFraction(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const SystemSite>();
    Call call(session, registers, site);
    decimal::Small number;
    if (!number_texts::read(call.text(0), number) || call.isOther() || call.isNull()) [[unlikely]]
        return callAlone(session, registers, instruction);
    if (site.temporary) freeTemporary(session, registers, site);
    store(registers[instruction->a], number);
    return work_quiet;
}
void storeDouble(OB_DATA_NODE& result, const decimal::Small& number) {
    const auto size = static_cast<double>(number.size) /
                      static_cast<double>(decimal::powers_of_ten[static_cast<size_t>(number.scale)].low);
    storeNumber(&result, 0, number.negative ? -size : size);
}
void storeDec(OB_DATA_NODE& result, const decimal::Small& number) {
    SH_DEC value;
    storeDecimal(&result, 0, decimal::store(&value, number));
}

struct Row {
    OB_NATIVE_FUNC function;
    Function quick;
    bool givesText;
};
constexpr Row rows[] = {
    {fnAsc, giveNumber<code>, false},
    {fnChar, giveNumber<character>, false},
    {fnDec, giveFraction<storeDec>, false},
    {fnDouble, giveFraction<storeDouble>, false},
    {fnClassName, giveTypeName, true},
    {fnFill, giveText<filled>, true},
    {fnInteger, giveNumber<toInteger>, false},
    {fnLastPos, giveNumber<lastPlace>, false},
    {fnLeft, givePart<left>, true},
    {fnLeftW, givePart<leftCharacters>, true},
    {fnLeftTrim, giveText<trimmed<true, false>>, true},
    {fnLen, giveNumber<length>, false},
    {fnLenW, giveNumber<characterCount>, false},
    {fnLong, giveNumber<toLong>, false},
    {fnLower, giveText<inOtherCase<'A', ot_ansi_lower>>, true},
    {fnMid, givePart<middle>, true},
    {fnMidW, givePart<texts::charactersAt>, true},
    {fnPos, giveNumber<place>, false},
    {fnPosW, giveNumber<placeInCharacters>, false},
    {fnReplace, giveText<replaced>, true},
    {fnRight, givePart<right>, true},
    {fnRightW, givePart<rightCharacters>, true},
    {fnRightTrim, giveText<trimmed<false, true>>, true},
    {fnSpace, giveText<spaces>, true},
    {fnString, giveText<shown>, true},
    {fnTrim, giveText<trimmed<true, true>>, true},
    {fnUpper, giveText<inOtherCase<'a', ot_ansi_upper>>, true},
};

}   // namespace

Function interpreter::quickFunction(OB_NATIVE_FUNC function, bool* givesText) {
    const auto* row = std::ranges::find(rows, function, &Row::function);
    if (row == std::end(rows)) return quickMomentFunction(function, givesText);
    *givesText = row->givesText;
    return row->quick;
}

Function interpreter::quickOpcode(uint16_t opcode, bool* givesText) {
    if (opcode == SM_CNV_CHAR_TO_STRING) {
        *givesText = true;
        return giveText<letter>;
    }
    if (opcode == SM_CNV_STRING_TO_CHAR) return giveNumber<firstLetter>;
    if (opcode == SM_LEN_STRING) return giveNumber<lengthOrNone>;
    if (opcode == SM_GT_CHAR) return giveNumber<areCharacters<std::greater<>>>;
    if (opcode == SM_GE_CHAR) return giveNumber<areCharacters<std::greater_equal<>>>;
    if (opcode == SM_LT_CHAR) return giveNumber<areCharacters<std::less<>>>;
    if (opcode == SM_LE_CHAR) return giveNumber<areCharacters<std::less_equal<>>>;
    if (opcode == SM_ISDATE) return giveNumber<isMoment<parse_date>>;
    if (opcode == SM_ISTIME) return giveNumber<isMoment<parse_time>>;
    if (opcode == SM_ISNUMBER) return giveNumber<isNumber>;
    const OB_NATIVE_FUNC function = opcode == SM_ASC         ? fnAsc
                                    : opcode == SM_UPPER     ? fnUpper
                                    : opcode == SM_LOWER     ? fnLower
                                    : opcode == SM_TRIM      ? fnTrim
                                    : opcode == SM_LEFTTRIM  ? fnLeftTrim
                                    : opcode == SM_RIGHTTRIM ? fnRightTrim
                                                             : nullptr;
    return quickFunction(function, givesText);
}
