#include "objmgr/groups/constant_order.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "foundation/process/oscall.h"
#include "objmgr/classes/array_records.h"
#include "objmgr/classes/members.h"
#include "objmgr/values/cell.h"

namespace {

// The numbers of an element, one after the other, by their width: 2, 4 or 8 bytes; "." is a byte that stays.
struct ConstantForm {
    uint8_t alignment;
    const char* numbers;   // null: depends on what stands in it
};

constexpr ConstantForm forms[constant_member + 1] = {
    {1, ""},                            // text
    {2, "2"},                           // short
    {4, "4"},                           // long
    {4, "4"},                           // real
    {8, "8"},                           // double
    {4, "2222222.."},                   // decimal
    {4, "42......"},                    // time
    {4, "4422"},                        // argument
    {4, nullptr},                       // array definition
    {4, "2..444444442..2..2..4...."},   // database statement
    {2, "2"},                           // database out variable
    {2, "222"},                         // p-code
    {4, "422"},                         // field id
    {4, "224"},                         // routine id
    {2, "22"},                          // info
    {4, nullptr},                       // cell
    {4, "42.."},                        // template argument
    {4, "4422...."},                    // template
    {4, "42.."},                        // class id
    {4, nullptr},                       // array
    {4, "4"},                           // database variables
    {4, "2..4"},                        // indirect
    {2, "2"},                           // word
    {4, "44422"},                       // member
};

constexpr size_t sizeOf(uint16_t type) {
    size_t size = 0;
    for (const char* number = forms[type].numbers; *number; ++number) size += *number == '.' ? 1 : *number - '0';
    return size;
}
static_assert(sizeOf(constant_decimal) == sizeof(SH_DEC) && sizeOf(constant_time) == sizeof(SH_TIME) &&
              sizeOf(constant_db_statement) == 56 && sizeOf(constant_template) == 16 &&
              sizeOf(constant_member) == sizeof(OB_MEMBER));

// Turns numbers in place, and none after the end of the pool.
class Converter {
public:
    Converter(uint8_t* position, uint8_t* end, bool toStored) : at_(position), end_(end), toStored_(toStored) {}

    void convert(uint16_t type, uint32_t count) {
        for (; count && at_ < end_; --count) {
            if (forms[type].numbers)
                turn(forms[type].numbers);
            else if (type == constant_cell)
                cell();
            else if (type == constant_array_definition)
                definition();
            else
                array();
        }
    }

private:
    void turn(const char* numbers) {
        for (; *numbers; ++numbers) turnOne(*numbers == '.' ? 1 : *numbers - '0');
    }
    void turnOne(int width) {
        if (end_ - at_ < width) {
            at_ = end_;
            return;
        }
        std::reverse(at_, at_ + width);
        at_ += width;
    }
    // A number that tells what follows, in this machine's order. It is turned on the way.
    template <class Number>
    Number counted() {
        Number number = 0;
        uint8_t* place = at_;
        if (!toStored_) turnOne(sizeof number);
        if (end_ - place >= static_cast<ptrdiff_t>(sizeof number)) std::memcpy(&number, place, sizeof number);
        if (toStored_) turnOne(sizeof number);
        return number;
    }

    void cell() {
        uint8_t* word = at_;
        at_ = std::min(end_, at_ + 4);
        const auto flags = counted<uint16_t>();
        turnOne(2);
        const OB_DATA_NODE value = {{0}, flags, 0};
        uint8_t* next = std::exchange(at_, word);
        switch (value.style()) {
        case short_style:
        case no_style: turnOne(2); break;
        case float_style:
        case const_style:
        case long_style: turnOne(4); break;
        default: break;
        }
        at_ = next;
    }
    void definition() {
        const auto header = counted<uint16_t>();
        turnOne(2);
        const uint32_t pairs = header >> 14 == 1 ? 1 : header & 0x3FFF;
        for (uint32_t i = 0; i < pairs; ++i) turn("44");
    }
    void array() {
        turn("2222");
        const auto cells = counted<uint32_t>();
        turnOne(2);
        const auto pairs = counted<uint16_t>();
        at_ = std::min(end_, at_ + sizeof(ob_narray) - 16);
        for (uint32_t i = 0; i < pairs; ++i) turn("44");
        for (uint32_t i = 0; i < cells && at_ < end_; ++i) cell();
    }

    uint8_t* at_;
    uint8_t* end_;
    bool toStored_;
};

}   // namespace

uint32_t groups::constantAlignment(uint16_t type) {
    return type <= constant_member ? forms[type].alignment : 1;
}

void groups::convertConstants(OB_CONPOOL* constants, bool toStored) {
    uint8_t* end = constants->data + constants->dataUsed;
    for (uint32_t i = 0; i < constants->mapUsed / sizeof(OB_CONPOOL_MAP); ++i) {
        const OB_CONPOOL_MAP& entry = constants->map[i];
        if (entry.type <= constant_member) {
            Converter(constants->data + entry.position, end, toStored).convert(entry.type, entry.count);
            continue;
        }
        internalError("Invalid conpool mapping type", "obconst", 943);
    }
}
