// The routine that a row of a class's function table leads to, and the class that implements it.

#pragma once

#include "objmgr/classes/class_place.h"

namespace classes {

struct Implementation {
    ClassPlace place;
    ob_class_entry* entry = nullptr;   // null when there is no such row
    uint16_t prototype = no_symbol;

    explicit operator bool() const { return entry != nullptr; }
    ob_proto_entry* routine() const { return entry->protos + prototype; }
    const ob_proto& declaration() const { return entry->protoRecords[prototype]; }
    std::span<const OB_PROTO_ARG> arguments() const { return place.group->types->formalsOf(*routine()->proto); }
    const char* name() const { return place.group->types->classTexts->textAt(routine()->proto->name); }
};

// The class may be asked for by any handle that its group has for it.
Implementation findImplementation(obThis* session, ClassPlace asked, ob_vtable_id row);

}   // namespace classes
