// What the compiler knows of a value's type: the code that the object manager gives it, and how it is declared.
//
// A code of a class is valid in the group that is being compiled (objmgr/classes/class_id.h). Types of other groups
// are made known there first.

#pragma once

#include <vector>

#include "objmgr/classes/array_records.h"
#include "objmgr/values/types.h"

namespace compiler {

struct ValueType {
    uint16_t code = type_void;
    bool isArray = false;               // `code` is that of the items
    bool isEnumeration = false;         // `code` is a class, and it is an enumeration
    bool isCopied = false;              // a structure or another autoinstantiated class: assigning copies the object
    uint16_t places = all_places;       // of a decimal
    uint32_t length = 0;                // of a blob; 0 for any
    std::vector<OB_ARRAY_DIM> bounds;   // of a bounded array

    bool isKnown() const { return code != type_none; }
    bool isVoid() const { return code == type_void && !isArray; }
    bool isSingle(uint16_t simple) const { return code == simple && !isArray; }
    bool isAny() const { return isSingle(type_any); }
    bool isNumber() const { return !isArray && types::isNumeric(code); }
    bool isWhole() const {
        return !isArray &&
               (code == type_integer || code == type_long || code == type_unsignedinteger || code == type_unsignedlong);
    }
    bool isCharacters() const { return isArray && code == type_character; }
    bool isText() const { return !isArray && (code == type_string || code == type_character); }
    bool isObject() const { return !isArray && isClass(code) && !isEnumeration; }

    ValueType ofItems() const {
        ValueType item = *this;
        item.isArray = false;
        item.bounds.clear();
        return item;
    }
};

inline ValueType simpleType(uint16_t code) {
    ValueType type;
    type.code = code;
    return type;
}

inline bool hasSameBounds(const ValueType& a, const ValueType& b) {
    if (a.bounds.size() != b.bounds.size()) return false;
    for (size_t i = 0; i < a.bounds.size(); ++i)
        if (a.bounds[i].lower != b.bounds[i].lower || a.bounds[i].upper != b.bounds[i].upper) return false;
    return true;
}

inline uint32_t itemsOf(const ValueType& array) {   // 0 when it is unbounded
    uint32_t items = array.bounds.empty() ? 0 : 1;
    for (const OB_ARRAY_DIM& dimension : array.bounds)
        items *= static_cast<uint32_t>(dimension.upper - dimension.lower + 1);
    return items;
}

}   // namespace compiler
