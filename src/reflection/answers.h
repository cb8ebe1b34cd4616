// From answers of descriptions to results of built-in functions.
//
// A script asks through an object, which may have no description: then the answer is null, as for what isn't there. What does not
// apply to something is false or 0.

#pragma once

#include "class_fields.h"
#include "objmgr/handlers/call.h"
#include "reflection/class_definition.h"

namespace reflection {

enum ResultEnumeration : uint16_t {
    variable_kind_items = system_enumerations::VariableKind,
    member_access_items = system_enumerations::MemberAccess,
    argument_passing_items = system_enumerations::ArgumentPassing,
    cardinality_items = system_enumerations::Cardinality,
    type_category_items = system_enumerations::TypeCategory,
};

// `getter` is the description's function for the answer.
template <class Kind, class Value, class Getter>
HRESULT ask(obThis* session, Getter Kind::*getter, Value& value) {
    Kind* described = bound_objects::current<Kind>(session);
    return described ? (described->*getter)(value) : definition_missing;
}

template <class Kind, class Getter>
int32_t answerText(obThis* session, Getter Kind::*getter) {
    std::string text;
    const HRESULT found = ask(session, getter, text);
    return found == definition_missing ? sysfunc::giveNullText(session) : sysfunc::giveText(session, text);
}
template <class Kind, class Getter>
int32_t answerBoolean(obThis* session, Getter Kind::*getter) {
    int32_t value = 0;
    const HRESULT found = ask(session, getter, value);
    return sysfunc::giveBoolean(session, value, found == definition_missing);
}
template <class Kind, class Getter>
int32_t answerItem(obThis* session, Getter Kind::*getter, ResultEnumeration enumeration) {
    int32_t value = 0;
    const HRESULT found = ask(session, getter, value);
    return sysfunc::giveItem(session, value, enumeration, found == definition_missing);
}
template <class Kind, class Getter>
int32_t answerLong(obThis* session, Getter Kind::*getter) {
    int32_t value = -1;
    const HRESULT found = ask(session, getter, value);
    return sysfunc::giveLong(session, value, found == definition_missing);
}
template <class Value, class Kind, class Getter>
int32_t answerUnsigned(obThis* session, Getter Kind::*getter) {
    Value value = 0;
    const HRESULT found = ask(session, getter, value);
    return sysfunc::giveUnsignedLong(session, static_cast<uint32_t>(value), found < 0);
}

inline int32_t giveDefinition(obThis* session, Definition* definition, ob_class_hndl type) {
    return sysfunc::giveObject(session, definition ? definition->acquireScriptObject(session) : nullptr, type);
}
template <class Other, class Kind, class Getter>
int32_t answerObject(obThis* session, Getter Kind::*getter, ob_class_hndl type) {
    Other* other = nullptr;
    ask(session, getter, other);
    return giveDefinition(session, other, type);
}

// ---- properties that are arrays of descriptions

// The upper bound of the first dimension, the only one. `none` is the answer of an object without a description.
template <class Kind, class Getter>
int32_t answerUpperBound(obThis* session, int32_t argumentCount, Getter Kind::*getter) {
    sysfunc::Arguments arguments(session, argumentCount);
    const int32_t dimension = arguments.hasMore() ? arguments.number() : 1;
    if (arguments.anyNull()) return sysfunc::giveNull(session, type_long);
    return dimension == 1 ? answerLong(session, getter) : sysfunc::giveLong(session, -1);
}

// One item, for a number of subscripts and an array with them.
template <class Item, class Kind, class Getter>
int32_t answerListItem(obThis* session, int32_t argumentCount, Getter Kind::*getter, ob_class_hndl type) {
    sysfunc::Arguments arguments(session, argumentCount);
    const int32_t subscripts = arguments.number();
    ob_narray* values = sysfunc::arrayIn(session, arguments.cell());
    Kind* described = bound_objects::current<Kind>(session);
    Item* item = nullptr;
    if (!arguments.anyNull() && described && values && values->itemCount()) {
        const OB_DATA_NODE& first = *values->cellAt(0);
        if (!first.isNull()) (described->*getter)(subscripts == 1 ? first.longValue - 1 : 0, item);
    }
    return giveDefinition(session, item, type);
}

int32_t giveList(obThis* session, const std::vector<Definition*>& items, ob_class_hndl type);

template <class Item, class Kind, class Count, class Getter>
int32_t answerList(obThis* session, Count Kind::*count, Getter Kind::*getter, ob_class_hndl type) {
    Kind* described = bound_objects::current<Kind>(session);
    int32_t length = 0;
    if (!described || (described->*count)(length) < 0) return sysfunc::giveNull(session, type_any);
    std::vector<Definition*> items;
    for (int32_t i = 0; i < length; ++i) {
        Item* item = nullptr;
        (described->*getter)(i, item);
        items.push_back(item);
    }
    return giveList(session, items, type);
}

}   // namespace reflection
