// How types, classes and routines are named by numbers.
//
// A handle names a type beside a group: the two top bits tell where to look, the others give the name's index in
// that group's table of types. A handle of the system classes (0x4000 and up) means the group of the system classes,
// whatever group stands beside it. A packed id carries group and handle together; it is what exported functions,
// windows and scripts hold.
//
// These numbers stand in stored libraries: none may ever change its meaning.

#pragma once

#include <cstdint>

using ob_class_hndl = uint16_t;

inline constexpr uint16_t no_group = 0xFFFF;
inline constexpr ob_class_hndl no_class = 0xC000;   // also the answer of every search that found no type
inline constexpr uint16_t no_symbol = 0xFFFF;       // no index in a table of names, fields, prototypes or routines

inline namespace class_ids {

enum ClassScope : uint16_t {
    scope_simple = 0,   // the index is an OB_SIMPLE_TYPE (cells.h)
    scope_system = 1,   // a class of the group of the system classes
    scope_group = 2,    // a name of the group beside the handle: its own class, or one that it takes from elsewhere
    scope_none = 3,
};

inline ClassScope scopeOf(ob_class_hndl handle) {
    return static_cast<ClassScope>(handle >> 14);
}
inline uint16_t typeIndexOf(ob_class_hndl handle) {
    return handle & 0x3FFF;
}
inline ob_class_hndl classHandle(uint32_t typeIndex, ClassScope scope) {
    return static_cast<ob_class_hndl>((typeIndex & 0x3FFF) | scope << 14);
}
inline constexpr ob_class_hndl first_class_handle = 0x4000;   // below it are the simple types
inline bool isClass(ob_class_hndl handle) {
    return handle >= first_class_handle && handle < no_class;
}

}   // namespace class_ids

// Group and class in one word of 32 bits, the group in the low half. A function that takes one can be called with that
// word as a number.
struct ob_group_class_id {
    uint16_t group;
    ob_class_hndl handle;

    static ob_group_class_id of(uint32_t word) {
        return {static_cast<uint16_t>(word), static_cast<ob_class_hndl>(word >> 16)};
    }
    uint32_t word() const { return group | static_cast<uint32_t>(handle) << 16; }
    friend bool operator==(const ob_group_class_id&, const ob_group_class_id&) = default;
};
static_assert(sizeof(ob_group_class_id) == 4);

inline constexpr ob_group_class_id no_class_id = {no_group, no_class};

// The row of a routine in its class's function table. Compiled calls name a routine by it, and a descendant that
// overrides the routine has its own in the same row.
enum class ob_vtable_id : uint16_t { none = 0xFFFF };

// A routine with a body, in its class's routine list. Events have the top bit set.
enum class ob_routine_id : uint16_t { none = 0xFFFF };

inline namespace class_ids {

inline ob_routine_id routineId(uint32_t index, bool event) {
    return static_cast<ob_routine_id>((index & 0x7FFF) | (event ? 0x8000 : 0));
}
inline uint32_t routineIndexOf(ob_routine_id id) {
    return static_cast<uint16_t>(id) & 0x7FFF;
}
inline bool isEventRoutine(ob_routine_id id) {
    return static_cast<uint16_t>(id) & 0x8000;
}

}   // namespace class_ids

// ---- what declarations say

// Who may use a field, a function or an event.
enum OB_ACCESS : uint16_t { access_public = 0, access_private = 1, access_protected = 2, access_system = 3 };

// How an argument is passed.
enum OB_PASS_MODE : uint16_t { pass_value = 0, pass_reference = 1, pass_variable_list = 2, pass_readonly = 3 };

// What holds of a field, as bits of one word.
inline constexpr uint32_t field_is_constant = 0x01, field_is_indirect = 0x02, field_can_write = 0x04,
                          field_can_read = 0x08, field_is_inherited = 0x10, field_is_system = 0x20;
