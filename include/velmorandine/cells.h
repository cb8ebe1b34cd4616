// The value cell: how every value of a script is held while it runs.
//
// Variables, fields of objects, items of arrays, arguments, results, entries of the expression stack and the constants
// of a group are all cells of eight bytes: a word of 32 bits, flags and a type code. Small values lie in the word.
// Larger ones lie elsewhere, the word has their address, and the storage style in the flags tells to whom they belong:
//
//   ptr_style     to the cell. Freeing or overwriting the cell frees the data (in the session's storage).
//   const_style   to a constant pool, whose position the word holds. Never freed through a cell.
//   stack_style   to the stack entry that holds the cell. Copying the entry means pointing the copy at its own data.
//
// An object belongs to nobody: a cell that holds one is registered with it by address, and is set to null when the
// object is destroyed. So a cell with an object in it never moves without registering anew.
//
// Null is a flag beside the value. A null cell still has a type, and may still have a value word.
//
// Cells are stored in libraries as they lie here.

#pragma once

#include "velmorandine/classes.h"
#include "velmorandine/dates.h"
#include "velmorandine/decimals.h"
#include "velmorandine/near.h"

struct obThis;
struct ob_obinst;
struct ob_narray;
struct OT_REFPAK;
struct OB_DATA_NODE;

// ---- types

enum OB_SIMPLE_TYPE : uint16_t {
    type_void,
    type_integer,
    type_long,
    type_real,
    type_double,
    type_decimal,
    type_string,
    type_boolean,
    type_any,
    type_unsignedinteger,
    type_unsignedlong,
    type_blob,
    type_date,
    type_time,
    type_datetime,
    type_cursor,
    type_dbproc,
    type_basictype,
    type_character,
    type_objhandle,
    simple_type_count,
    type_none = no_class,
};

// What operators may do with a type.
enum OB_TYPE_ATTRIBUTE : int32_t {
    attribute_none = 0,   // decided when the code runs
    attribute_numeric = 1,
    attribute_equality = 2,   // compared for equality alone
    attribute_ordered = 3,
};

// ---- flags

enum OB_STORAGE_STYLE : uint16_t {
    stack_style = 0,
    short_style = 1,   // 16 bits in the low half of the word
    float_style = 2,
    ptr_style = 3,   // also an array or an object
    const_style = 4,
    no_style = 5,
    obinst_style = 6,   // of old libraries; refused
    long_style = 7,     // 32 bits; for a blob of fixed length, that length until the cell gets its value
};

inline constexpr uint16_t cell_null = 0x0001;
inline constexpr uint16_t cell_qualifier = 0x003E;         // by type: decimal places, or one of the next four
inline constexpr uint16_t cell_enum = 0x0002;              // with a class type: an item of an enumeration
inline constexpr uint16_t cell_fixed_length = 0x0002;      // of a blob
inline constexpr uint16_t cell_named_constant = 0x0002;    // in a pool: the constant names another group's, or a class
inline constexpr uint16_t cell_autoinstantiate = 0x0004;   // the variable has an object of its own, copied like a value
inline constexpr uint16_t cell_passing = 0x00C0;           // one of the next three, or 0 for a value
inline constexpr uint16_t cell_global = 0x0040;            // of a variable: it stands for a global one
inline constexpr uint16_t cell_by_reference = 0x0080;      // the word holds an OT_REFPAK
inline constexpr uint16_t cell_readonly = 0x00C0;
inline constexpr uint16_t cell_produced = 0x0100;      // in tables of names: the entry is in use
inline constexpr uint16_t cell_initialised = 0x0200;   // in tables of fields: an initial value was given
inline constexpr uint16_t cell_style = 0x1C00;
inline constexpr uint16_t cell_array = 0x2000;    // the type is that of the items
inline constexpr uint16_t cell_access = 0xC000;   // in tables of fields: who may use the field
inline constexpr uint16_t all_places = 31;        // of a decimal that is never rounded

inline namespace cells {

constexpr uint16_t styleFlags(OB_STORAGE_STYLE style) {
    return static_cast<uint16_t>(style << 10);
}

}   // namespace cells

// The whole flag words of produced values.
inline constexpr uint16_t stack_flags = cell_produced | styleFlags(stack_style);
inline constexpr uint16_t short_flags = cell_produced | styleFlags(short_style);
inline constexpr uint16_t float_flags = cell_produced | styleFlags(float_style);
inline constexpr uint16_t pointer_flags = cell_produced | styleFlags(ptr_style);
inline constexpr uint16_t long_flags = cell_produced | styleFlags(long_style);
inline constexpr uint16_t array_flags = pointer_flags | cell_array;
static_assert(short_flags == 0x0500 && float_flags == 0x0900 && pointer_flags == 0x0D00 && long_flags == 0x1D00);

// ---- the cell

struct OB_BLOB {
    uint32_t length;
    uint8_t* bytes() { return reinterpret_cast<uint8_t*>(this + 1); }   // one more than `length` is allocated
};

struct OB_DATA_NODE {
    union {
        uint32_t value;   // also a position in a constant pool
        int32_t longValue;
        int16_t integer;
        uint16_t unsignedInteger;   // also of a boolean and of an item of an enumeration
        uint8_t character;
        float real;
        Near<void> data;
        Near<char> text;
        Near<double> number;
        Near<SH_DEC> decimal;
        Near<SH_TIME> time;
        Near<OB_BLOB> blob;
        Near<ob_narray> array;
        Near<ob_obinst> instance;   // its address is the holder that the object knows
        Near<OT_REFPAK> reference;
        Near<OB_DATA_NODE> variable;   // of a stack entry that stands for a variable
    };
    uint16_t flags;   // see above
    uint16_t type;    // an OB_SIMPLE_TYPE or a class handle

    bool isNull() const { return flags & cell_null; }
    bool isArray() const { return flags & cell_array; }
    bool isReference() const { return (flags & cell_passing) == cell_by_reference; }
    OB_STORAGE_STYLE style() const { return static_cast<OB_STORAGE_STYLE>((flags & cell_style) >> 10); }
    uint16_t places() const { return (flags & cell_qualifier) >> 1; }   // of a decimal
    bool isClassType() const { return isClass(type); }
    // An object or a variable for one: what is registered with the object that it holds.
    bool holdsObject() const { return isClassType() && style() == ptr_style && !isArray() && !isReference(); }
    void setNull(bool null) { flags = static_cast<uint16_t>((flags & ~cell_null) | (null ? cell_null : 0)); }
    void setStyle(OB_STORAGE_STYLE style) { flags = static_cast<uint16_t>((flags & ~cell_style) | styleFlags(style)); }

    // Replaces the whole cell in one write. What is written in parts and soon read as a whole costs a stall.
    void set(uint32_t newValue, uint32_t newFlags, uint32_t newType) {
        uint64_t word = newValue | static_cast<uint64_t>(newFlags | newType << 16) << 32;
        __builtin_memcpy(this, &word, sizeof word);
    }
};
static_assert(sizeof(OB_DATA_NODE) == 8 && alignof(OB_DATA_NODE) == 4);

inline constexpr OB_DATA_NODE null_any = {{0}, long_flags | cell_null, type_any};   // the result of what gives none
