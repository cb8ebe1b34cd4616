// Built-in functions on dates and times, done by the loop itself (instructions.h): they read their arguments where these
// lie, and write a result into its variable.
//
// What they mean is told in `sysfunc/`. Null, and what is out of range, is left to the functions there.

#include <algorithm>

#include "engine/loop/instructions.h"
#include "engine/loop/text_registers.h"
#include "foundation/dates/datetime.h"

#define FUNCTION(name) KZ_API int32_t name(obThis* session, int32_t argumentCount)
FUNCTION(fnDate);
FUNCTION(fnDay);
FUNCTION(fnDayNumber);
FUNCTION(fnDaysAfter);
FUNCTION(fnHour);
FUNCTION(fnMinute);
FUNCTION(fnMonth);
FUNCTION(fnRelativeDate);
FUNCTION(fnRelativeTime);
FUNCTION(fnSecond);
FUNCTION(fnSecondsAfter);
FUNCTION(fnTime);
FUNCTION(fnYear);
#undef FUNCTION

using namespace interpreter;
using namespace interpreter::registers;

namespace {

// Reads the arguments of a call, and remembers whether one is not as usual.
class Arguments {
public:
    Arguments(const OB_DATA_NODE* registers, const SystemSite& site) : registers_(registers), site_(site) {}

    bool areUsual() const { return areUsual_; }
    void areNotUsual() { areUsual_ = false; }
    const SH_TIME& time(uint32_t index) {
        static const SH_TIME none{};
        const uint64_t cell = word(index);
        const auto type = static_cast<uint16_t>(cell >> 48);
        const bool isTime = type == type_date || type == type_time || type == type_datetime;
        areUsual_ &= isTime && (cell >> 32 & (cell_style | cell_array)) == styleFlags(ptr_style) && low(cell);
        return areUsual_ ? *nearPointer<const SH_TIME>(low(cell)) : none;
    }
    int32_t number(uint32_t index) {
        const uint64_t cell = word(index);
        const auto type = static_cast<uint16_t>(cell >> 48);
        areUsual_ &= type == type_integer || type == type_long;
        return type == type_integer ? static_cast<int16_t>(cell) : toInt(cell);
    }

private:
    uint64_t word(uint32_t index) {
        const uint64_t cell =
            site_.at[index] == no_register ? site_.constants[index] : load(registers_[site_.at[index]]);
        areUsual_ &= !(cell & null_bit);
        return cell;
    }

    const OB_DATA_NODE* registers_;
    const SystemSite& site_;
    bool areUsual_ = true;
};

const SystemSite& siteOf(const Instruction* instruction) {
    return *nearPointer<const SystemSite>(static_cast<uint32_t>(instruction->c));
}

template <uint64_t (*function)(Arguments& arguments)>
int32_t giveNumber(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const SystemSite& site = siteOf(instruction);
    Arguments arguments(registers, site);
    const uint64_t result = function(arguments);
    if (!arguments.areUsual()) [[unlikely]]
        return callAlone(session, registers, instruction);
    if (site.temporary) text_registers::freeTemporary(session, registers, site);
    store(registers[instruction->a], result);
    return call_quick;
}

template <SH_TIME (*function)(Arguments& arguments), uint16_t type>
int32_t giveTime(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const SystemSite& site = siteOf(instruction);
    Arguments arguments(registers, site);
    const SH_TIME time = function(arguments);
    if (!arguments.areUsual()) [[unlikely]]
        return callAlone(session, registers, instruction);
    if (site.temporary) text_registers::freeTemporary(session, registers, site);
    OB_DATA_NODE& result = registers[instruction->a];
    if (instruction->b != text_registers::to_entry && !result.isNull() && result.style() == ptr_style && result.value) {
        *static_cast<SH_TIME*>(result.data.get()) = time;
        return call_quick;
    }
    const void* block = values::copyBytes(session, &time, sizeof time);
    if (!block) return raise(session, registers, instruction, error_no_memory);
    store(result, headWord(pointer_flags, type) | nearAddress(block));
    return call_quick;
}

// ---- the functions

template <auto part>
uint64_t partOf(Arguments& arguments) {
    return int_head | static_cast<uint16_t>(part(arguments.time(0)));
}

int32_t secondOfDay(const SH_TIME& time) {
    return (time.hour * 60 + time.minute) * 60 + time.second;
}

uint64_t daysAfter(Arguments& arguments) {
    const SH_TIME &first = arguments.time(0), &second = arguments.time(1);
    return long_head | low(static_cast<uint64_t>(shdtDiffDate(&second, &first)));
}
uint64_t secondsAfter(Arguments& arguments) {
    const SH_TIME &first = arguments.time(0), &second = arguments.time(1);
    return long_head | low(static_cast<uint64_t>(secondOfDay(second) - secondOfDay(first)));
}

SH_TIME relativeDate(Arguments& arguments) {
    const SH_TIME& date = arguments.time(0);
    SH_TIME moved = date;
    shdtRelativeDate(&moved, &date, static_cast<int16_t>(arguments.number(1)));
    return moved;
}

SH_TIME timeOfDay(int32_t second) {
    return {0,
            0,
            0,
            0,
            static_cast<uint8_t>(second / 3600),
            static_cast<uint8_t>(second / 60 % 60),
            static_cast<uint8_t>(second % 60)};
}
SH_TIME relativeTime(Arguments& arguments) {
    constexpr int64_t seconds_a_day = 24 * 60 * 60;
    const int64_t second = int64_t{secondOfDay(arguments.time(0))} + arguments.number(1);
    return timeOfDay(static_cast<int32_t>(std::clamp<int64_t>(second, 0, seconds_a_day - 1)));
}

// A day that every month has, so that nothing has to be looked up.
SH_TIME date(Arguments& arguments) {
    const int32_t year = arguments.number(0), month = arguments.number(1), day = arguments.number(2);
    if (year < 1000 || year > 9999 || month < 1 || month > 12 || day < 1 || day > 28) arguments.areNotUsual();
    return {0, static_cast<int16_t>(year - 1900), static_cast<uint8_t>(month - 1), static_cast<uint8_t>(day), 0, 0, 0};
}
SH_TIME time(Arguments& arguments) {
    const int32_t hour = arguments.number(0), minute = arguments.number(1), second = arguments.number(2);
    if (hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 || second > 59) arguments.areNotUsual();
    return timeOfDay((hour * 60 + minute) * 60 + second);
}

}   // namespace

Function interpreter::quickDateFunction(const SystemSite& site) {
    const OB_NATIVE_FUNC function = site.function;
    if (function == fnDay) return giveNumber<partOf<[](const SH_TIME& date) { return date.day; }>>;
    if (function == fnMonth) return giveNumber<partOf<[](const SH_TIME& date) { return date.month + 1; }>>;
    if (function == fnYear)
        return giveNumber<
            partOf<[](const SH_TIME& date) { return date.year >= -900 && date.year <= 8099 ? date.year + 1900 : -1; }>>;
    if (function == fnDayNumber)
        return giveNumber<partOf<[](const SH_TIME& date) { return shdtDayOfWeek(&date) + 1; }>>;
    if (function == fnHour) return giveNumber<partOf<[](const SH_TIME& time) { return time.hour; }>>;
    if (function == fnMinute) return giveNumber<partOf<[](const SH_TIME& time) { return time.minute; }>>;
    if (function == fnSecond) return giveNumber<partOf<[](const SH_TIME& time) { return time.second; }>>;
    if (function == fnDaysAfter) return giveNumber<daysAfter>;
    if (function == fnSecondsAfter) return giveNumber<secondsAfter>;
    if (function == fnRelativeDate) return giveTime<relativeDate, type_date>;
    if (function == fnRelativeTime) return giveTime<relativeTime, type_time>;
    if (function == fnDate && site.count == 3) return giveTime<date, type_date>;
    if (function == fnTime && site.count == 3) return giveTime<time, type_time>;
    return nullptr;
}

uint16_t interpreter::timeGivenBy(const SystemSite& site) {
    if (site.function == fnRelativeDate || (site.function == fnDate && site.count == 3)) return type_date;
    if (site.function == fnRelativeTime || (site.function == fnTime && site.count == 3)) return type_time;
    return type_none;
}

// ---- fields

int32_t interpreter::setFieldTime(obThis* session, OB_DATA_NODE* registers, const Instruction* store) {
    const OB_DATA_NODE* field = fieldOf(registers, *store);
    OB_DATA_NODE& time = registers[store->a];
    const bool isUsual = field && field->type == time.type && field->style() == ptr_style && field->value &&
                         time.value && !((field->flags | time.flags) & (cell_null | cell_array | cell_passing));
    if (!isUsual) return accessField(session, registers, store);
    *static_cast<SH_TIME*>(field->data.get()) = *static_cast<const SH_TIME*>(time.data.get());
    kzstg_fee(session->heap, time.data);
    time.value = 0;
    return call_quick;
}

// ---- comparisons

Function interpreter::comparisonOfTimes() {
    return [](obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) -> int32_t {
        const SystemSite& site = siteOf(instruction);
        Arguments arguments(registers, site);
        const SH_TIME &left = arguments.time(0), &right = arguments.time(1);
        uint64_t result = null_bit;
        if (arguments.areUsual()) {
            const int64_t order = orderOfTimes(left, right, static_cast<uint16_t>(site.constants[3]));
            const bool relations[] = {order == 0, order != 0, order<0, order <= 0, order> 0, order >= 0};
            result = relations[site.constants[2]];
        }
        if (site.temporary) text_registers::freeTemporary(session, registers, site);
        store(registers[instruction->a], boolean_head | result);
        return call_quick;
    };
}
