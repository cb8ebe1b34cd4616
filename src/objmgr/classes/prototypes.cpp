// The prototypes of a class under declaration, and how they move into the class (prototypes.h).
//
// A prototype's texts and arrays lie in the pools of its class's group. So a prototype that stays in its group is
// copied as it is, and one that comes from another group is adopted: its texts are added to this group's pools, and the
// classes that it names are made known here.

#include "objmgr/classes/prototypes.h"

#include <cstring>
#include <utility>

#include "objmgr/classes/class_place.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/declaration_state.h"
#include "objmgr/classes/field_places.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/routines.h"
#include "objmgr/classes/work_text.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/session/session.h"
#include "objmgr/session/session_memory.h"

using namespace classes;

namespace {

constexpr uint32_t growth = 10;

// ---- the list

bool grow(obThis* session, DeclarationState& list) {
    uint32_t capacity = list.protoCapacity + growth;
    auto resized = [&](void* block, size_t size) {
        auto bytes = static_cast<uint32_t>(capacity * size);
        return block ? kzstg_realc(session->heap, block, bytes, session->work_pool)
                     : kzstg_alc(session->heap, bytes, session->work_pool);
    };
    auto* entries = static_cast<ob_proto_entry*>(resized(list.protos, sizeof(ob_proto_entry)));
    if (!entries) return false;
    list.protos = entries;
    auto* records = static_cast<ob_proto*>(resized(list.protoRecords, sizeof(ob_proto)));
    if (!records) return false;
    list.protoRecords = records;
    list.protoCapacity = capacity;
    for (uint32_t i = 0; i < capacity; ++i) entries[i] = {records + i, nullptr};
    return true;
}

// The index of the new prototype, or none without memory.
uint16_t append(obThis* session, const ob_proto& prototype) {
    DeclarationState& list = declarationsOf(session);
    if (list.protoCount == list.protoCapacity && !grow(session, list)) return no_symbol;
    list.protoRecords[list.protoCount] = prototype;
    list.lastProto = static_cast<uint16_t>(list.protoCount);
    list.lastIsEvent = prototype.isEvent();
    return static_cast<uint16_t>(list.protoCount++);
}

uint16_t findInList(obThis* session, OB_GROUP* group, OB_GROUP* declarationGroup, const char* name, int32_t isEvent,
                    uint16_t returnType, const OB_PROTO_ARG* arguments, uint16_t argumentCount) {
    DeclarationState& list = declarationsOf(session);
    for (uint32_t i = 0; i < list.protoCount; ++i)
        if (ob_proto_matches_decl(session, group, list.protoRecords + i, declarationGroup, name, isEvent, returnType,
                                  arguments, argumentCount, nullptr))
            return static_cast<uint16_t>(i);
    return no_symbol;
}

// ---- texts and arrays. After the first one that can't be stored, nothing more is

class Pools {
public:
    Pools(obThis* session, OB_GROUP* group) : session_(session), types_(group->types) {}

    uint32_t text(const char* value) { return textIn(types_->classTexts, value); }
    uint32_t signature(const char* value) { return textIn(types_->argumentTexts, value); }
    uint32_t arguments(const OB_PROTO_ARG* list, uint16_t count) {
        return add(types_->argumentTexts, list, constant_argument, count, count * sizeof(OB_PROTO_ARG));
    }
    uint32_t throws(const uint16_t* list, uint16_t count) {
        return add(types_->classTexts, list, constant_word, count, count * sizeof(uint16_t));
    }
    uint32_t bounds(const OB_ARRAY_DEF* definition) {
        uint32_t dimensions = definition->isBounded() ? definition->dimensions() : 0;
        return add(types_->classTexts, definition, constant_array_definition, 1,
                   sizeof(OB_ARRAY_DEF) + dimensions * sizeof(OB_ARRAY_DIM));
    }
    bool failed() const { return failed_; }

private:
    uint32_t textIn(OB_CONPOOL* pool, const char* value) {
        return add(pool, value, constant_text, 1, std::strlen(value) + 1);
    }
    uint32_t add(OB_CONPOOL* pool, const void* data, uint16_t type, uint16_t count, size_t length) {
        if (failed_ || count == 0) return no_position;
        uint32_t position = ob_add_const_data(session_, pool, data, type, count, static_cast<uint32_t>(length));
        failed_ = position == no_position;
        return position;
    }

    obThis* session_;
    ob_typedef* types_;
    bool failed_ = false;
};

// A type of one group as another names it; no class when that can't know it.
uint16_t adoptType(obThis* session, OB_GROUP* source, uint16_t type, OB_GROUP* group) {
    if (scopeOf(type) != scope_group) return type;
    ClassPlace place = definitionOf(session, source, type);
    if (place.group == group) return place.type;
    int32_t status = 0;
    return place ? ob_get_local_class(session, group, nameOf(place), usual_reference_level, &status) : no_class;
}

class Adoption {
public:
    Adoption(obThis* session, OB_GROUP* source, OB_GROUP* group)
        : session_(session), source_(source), group_(group), pools_(session, group) {}

    bool adopt(ob_proto& prototype) {
        if (source_ == group_) return true;
        const OB_CONPOOL* texts = source_->types->classTexts;
        prototype.name = pools_.text(texts->textAt(prototype.name));
        prototype.return_type = type(prototype.return_type);
        prototype.arg_descs = arguments(prototype.arg_descs, prototype.argumentCount());
        prototype.throws = throws(prototype.throws, prototype.throwsCount());
        prototype.signature = pools_.signature(source_->types->argumentTexts->textAt(prototype.signature));
        if (isInLibrary(prototype.kind())) prototype.library = pools_.text(texts->textAt(prototype.library));
        if (prototype.alias != no_position) prototype.alias = pools_.text(texts->textAt(prototype.alias));
        return !failed_ && !pools_.failed();
    }

    static bool isInLibrary(int32_t kind) { return kind == routine_dll || kind == routine_system_dll; }

private:
    uint16_t type(uint16_t old) {
        uint16_t adopted = adoptType(session_, source_, old, group_);
        failed_ |= adopted == no_class;
        return adopted;
    }
    uint32_t arguments(uint32_t position, uint16_t count) {
        if (count == 0) return no_position;
        OB_PROTO_ARG adopted[256];
        const auto* old = source_->types->argumentTexts->at<OB_PROTO_ARG>(position);
        const OB_CONPOOL* texts = source_->types->classTexts;
        for (uint16_t i = 0; i < count; ++i) {
            OB_PROTO_ARG one = old[i];
            one.type = type(one.type);
            if (one.name != no_position) one.name = pools_.text(texts->textAt(one.name));
            if (one.isArray() && one.bounds != no_position)
                one.bounds = pools_.bounds(texts->at<OB_ARRAY_DEF>(one.bounds));
            adopted[i] = one;
        }
        return pools_.arguments(adopted, count);
    }
    uint32_t throws(uint32_t position, uint16_t count) {
        if (count == 0) return no_position;
        uint16_t adopted[256];
        const auto* old = source_->types->classTexts->at<uint16_t>(position);
        for (uint16_t i = 0; i < count; ++i) adopted[i] = type(old[i]);
        return pools_.throws(adopted, count);
    }

    obThis* session_;
    OB_GROUP* source_;
    OB_GROUP* group_;
    Pools pools_;
    bool failed_ = false;
};

// Fills the list with the prototypes of a class as the group names things. Leaves out one index.
int32_t fillList(obThis* session, OB_GROUP* group, ClassPlace place, uint16_t leftOut, bool simpleResultsOnly) {
    beginPrototypes(session);
    ob_class_entry* entry = entryOf(place);
    if (!entry || !entry->definition) return proto_not_stored;
    Adoption adoption(session, place.group, group);
    for (uint16_t i = 0; i < entry->definition->prototypeCount; ++i) {
        ob_proto prototype = entry->protoRecords[i];
        if (i == leftOut || (simpleResultsOnly && prototype.return_type >= 0x4000)) continue;
        prototype.vtable_id = ob_vtable_id::none;
        if (!adoption.adopt(prototype) || append(session, prototype) == no_symbol) return proto_not_stored;
    }
    return 0;
}

// ---- into the class

void freePrototypes(obThis* session, ob_class_entry* entry) {
    kzstg_fee(session->heap, std::exchange(entry->protoRecords, nullptr));
    kzstg_fee(session->heap, std::exchange(entry->protos, nullptr));
    kzstg_fee(session->heap, std::exchange(entry->prototypesByName, nullptr));
    entry->definition->prototypeCount = 0;
}

void linkScript(ob_class_entry* entry, const ob_proto& prototype, uint16_t index) {
    ob_routlist* routines = entry->routines;
    if (prototype.routine_id != ob_routine_id::none && routines &&
        routineIndexOf(prototype.routine_id) < routines->used)
        routines->headers[routineIndexOf(prototype.routine_id)].prototype = index;
    if (OB_LOOKUP_ENTRY* symbol = entry->modules.at(prototype.module_id))

        symbol->cell.set(index, symbol_flags | (symbol->cell.flags & cell_qualifier), no_class);
}

// Replaces the prototypes of a class by copies of these, and makes its function table.
bool setPrototypes(obThis* session, OB_GROUP* group, ob_class_entry* entry, const ob_proto* records, uint32_t count,
                   uint16_t lastFunction) {
    ob_proto* copies = nullptr;
    ob_proto_entry* entries = nullptr;
    if (count) {
        copies = newRecords<ob_proto>(session, count, group->pool);
        entries = newRecords<ob_proto_entry>(session, count, group->pool);
        if (!copies || !entries) {
            kzstg_fee(session->heap, copies);
            kzstg_fee(session->heap, entries);
            return false;
        }
        std::memcpy(copies, records, count * sizeof(ob_proto));
    }
    freePrototypes(session, entry);
    entry->protoRecords = copies;
    entry->protos = entries;

    uint16_t events = 0, localEvents = 0;
    for (uint32_t i = 0; i < count; ++i) {
        entries[i] = {copies + i, nullptr};
        linkScript(entry, copies[i], static_cast<uint16_t>(i));
        events += copies[i].isEvent();
        localEvents += copies[i].isEvent() && copies[i].attrs & proto_local;
    }
    ob_class_def* definition = entry->definition;
    definition->prototypeCount = static_cast<uint16_t>(count);
    definition->functionCount = static_cast<uint16_t>(count - events);
    definition->eventCount = events;
    definition->hasEvents = localEvents;
    definition->currentFunction = lastFunction;
    ob_index_prototypes(session, group, entry);
    return ob_build_proto_vtable(session, group, entry);
}

// Outside code calls the external events of a class through a class of their own.
void copyExternalEvents(obThis* session, OB_GROUP* group, ClassPlace source) {
    ClassPlace place = definitionOf(session, group, declarationsOf(session).externalEvents.handle);
    ob_class_entry* from = entryOf(source);
    ob_class_entry* entry = entryOf(place);
    if (!entry || !entry->definition || entry == from) return;
    auto* copies = newRecords<ob_proto>(session, from->definition->prototypeCount, session->work_pool);
    uint16_t count = 0;
    for (uint16_t i = 0; copies && i < from->definition->prototypeCount; ++i) {
        ob_proto copy = from->protoRecords[i];
        if (!copy.isEvent() || !(copy.attrs & proto_external)) continue;
        copy.attrs &= static_cast<uint16_t>(~proto_external);
        int32_t status = 0;
        const char* name = group->types->classTexts->textAt(copy.name) + 1;
        copy.module_id = ob_rout_declare(session, group, entry, name, nullptr, 1, routine_script, count, 0, nullptr,
                                         group->pool, 0, &status);
        copy.routine_id = ob_routine_id::none;
        copy.vtable_id = ob_vtable_id::none;
        copies[count++] = copy;
    }
    if (copies) setPrototypes(session, group, entry, copies, count, no_symbol);
    kzstg_fee(session->heap, copies);
}

}   // namespace

// ---- the list under construction

uint16_t ob_type_proto_decl(obThis* session, OB_GROUP* group, ob_class_hndl, const char* name, int32_t isEvent,
                            uint16_t returnType, uint16_t moduleId, const OB_PROTO_ARG* arguments,
                            uint16_t argumentCount, int32_t kind, const char* library, const char* alias,
                            uint16_t systemFunction, int32_t marks, int32_t access, int32_t isObsolete, int32_t isLocal,
                            uint16_t eventToken, int32_t isExternal, const uint16_t* throws, uint16_t throwsCount,
                            int32_t* status) {
    *status = proto_not_stored;
    if (argumentCount > 0xFF || throwsCount > 0xFF) return no_symbol;
    uint16_t known = findInList(session, group, group, name, isEvent, returnType, arguments, argumentCount);
    if (known != no_symbol) {
        *status = proto_known;
        return known;
    }

    Pools pools(session, group);
    ob_proto prototype = {};
    prototype.name = isEvent ? pools.text(EventName(session, name)) : pools.text(name);
    prototype.arg_descs = pools.arguments(arguments, argumentCount);
    prototype.throws = pools.throws(throws, throwsCount);
    WorkText signature(session);
    addSignature(session, group, returnType, arguments, argumentCount, signature);
    prototype.signature = pools.signature(signature);
    if (Adoption::isInLibrary(kind)) prototype.library = pools.text(library ? library : "");
    prototype.alias = alias ? pools.text(alias) : no_position;
    if (pools.failed() || signature.failed()) return no_symbol;

    prototype.vtable_id = ob_vtable_id::none;
    prototype.module_id = moduleId;
    prototype.routine_id = ob_routine_id::none;
    prototype.sysfunc_no = kind == routine_system_definition ? systemFunction : 0;
    prototype.return_type = returnType;
    prototype.flags = static_cast<uint16_t>(argumentCount | (isEvent ? proto_event : 0) | (kind & 7) << 9 |
                                            (access & 3) << 12 | marks << 14);
    prototype.token_id = eventToken;
    prototype.attrs = static_cast<uint16_t>((isObsolete ? proto_obsolete : 0) | (isLocal ? proto_local : 0) |
                                            (isExternal ? proto_external : 0) | throwsCount << 8);
    uint16_t index = append(session, prototype);
    if (index != no_symbol) *status = proto_new;
    return index;
}

static int32_t changed(DeclarationState& list, uint16_t index) {
    list.lastProto = index;
    return list.lastIsEvent = list.protoRecords[index].isEvent();
}

int32_t ob_update_proto_mod_id(obThis* session, uint16_t index, uint16_t moduleId) {
    DeclarationState& list = declarationsOf(session);
    if (index >= list.protoCount) return 0;
    list.protoRecords[index].module_id = moduleId;
    return changed(list, index);
}

int32_t ob_update_proto_rout_id(obThis* session, uint16_t index, ob_routine_id routine) {
    DeclarationState& list = declarationsOf(session);
    if (index >= list.protoCount) return 0;
    list.protoRecords[index].routine_id = routine;
    return changed(list, index);
}

void ob_type_process_protos(obThis* session, OB_GROUP* group, ob_class_hndl type) {
    ClassPlace place = definitionOf(session, group, type);
    ob_class_entry* entry = entryOf(place);
    DeclarationState& list = declarationsOf(session);
    if (!entry || !entry->definition) return;
    forgetFieldCounts();   // its fields are complete now, too
    uint16_t lastFunction = list.lastIsEvent ? no_symbol : list.lastProto;
    if (!setPrototypes(session, place.group, entry, list.protoRecords, list.protoCount, lastFunction)) return;
    bool hasExternal = false;
    for (uint32_t i = 0; i < list.protoCount; ++i) hasExternal |= (list.protoRecords[i].attrs & proto_external) != 0;
    if (hasExternal && list.externalEvents.group == place.group->id) copyExternalEvents(session, place.group, place);
}

int32_t ob_type_reprocess_protos(obThis* session, OB_GROUP* group, ob_class_hndl type, const char* name,
                                 int32_t isEvent, const OB_PROTO_ARG* arguments, uint16_t argumentCount,
                                 int32_t simpleResultsOnly, int32_t* status) {
    ClassPlace place = definitionOf(session, group, type);
    uint16_t leftOut = no_symbol;
    if (name && entryOf(place)) {
        int32_t difference = 0;
        leftOut = ob_prototype_search(session, place.group, entryOf(place), name, isEvent, 0xFFFF, arguments,
                                      argumentCount, &difference);
    }
    return *status = fillList(session, group, place, leftOut, simpleResultsOnly);
}

// ---- single prototypes

uint16_t ob_type_proto_add(obThis* session, OB_GROUP* group, ob_class_hndl type, const char* name, int32_t isEvent,
                           uint16_t returnType, uint16_t moduleId, const OB_PROTO_ARG* arguments,
                           uint16_t argumentCount, int32_t kind, const char* library, const char* alias,
                           uint16_t systemFunction, int32_t marks, int32_t access, int32_t isObsolete, int32_t isLocal,
                           uint16_t eventToken, int32_t isExternal, const uint16_t* throws, uint16_t throwsCount,
                           int32_t* status) {
    ClassPlace place = definitionOf(session, group, type);
    *status = place ? fillList(session, place.group, place, no_symbol, false) : proto_not_stored;
    if (*status) return no_symbol;
    uint16_t index = ob_type_proto_decl(session, place.group, place.type, name, isEvent, returnType, moduleId,
                                        arguments, argumentCount, kind, library, alias, systemFunction, marks, access,
                                        isObsolete, isLocal, eventToken, isExternal, throws, throwsCount, status);
    if (*status == proto_new) ob_type_process_protos(session, place.group, place.type);
    return index;
}

uint16_t ob_type_proto_clone(obThis* session, OB_GROUP* sourceGroup, ob_class_hndl source, uint16_t index,
                             OB_GROUP* targetGroup, ob_class_hndl target, int32_t* status) {
    ClassPlace from = definitionOf(session, sourceGroup, source), to = definitionOf(session, targetGroup, target);
    ob_class_entry* entry = entryOf(from);
    *status = proto_not_stored;
    if (!entry || !entry->definition || index >= entry->definition->prototypeCount || !entryOf(to)) return no_symbol;
    ob_proto copy = entry->protoRecords[index];
    if ((*status = fillList(session, to.group, to, no_symbol, false))) return no_symbol;

    const char* name = from.group->types->classTexts->textAt(copy.name);
    uint16_t known =
        findInList(session, to.group, from.group, name, copy.isEvent(), copy.return_type,
                   from.group->types->argumentTexts->at<OB_PROTO_ARG>(copy.arg_descs), copy.argumentCount());
    *status = proto_known;
    if (known != no_symbol) return no_symbol;
    copy.vtable_id = ob_vtable_id::none;
    copy.routine_id = ob_routine_id::none;
    copy.module_id = no_symbol;
    copy.attrs &= static_cast<uint16_t>(~proto_local);
    *status = proto_not_stored;
    if (!Adoption(session, from.group, to.group).adopt(copy)) return no_symbol;
    uint16_t added = append(session, copy);
    if (added == no_symbol) return no_symbol;

    int32_t notStored = 0;
    WorkText plain(session, to.group->types->classTexts->textAt(copy.name) + copy.isEvent());
    uint16_t module = ob_rout_declare(session, to.group, entryOf(to), plain, nullptr, copy.isEvent(), copy.kind(),
                                      added, added, nullptr, to.group->pool, 0, &notStored);
    if (module == no_symbol) return no_symbol;
    ob_update_proto_mod_id(session, added, module);
    ob_type_process_protos(session, to.group, to.type);
    *status = proto_new;
    return added;
}

int32_t ob_type_proto_delete(obThis* session, OB_GROUP* group, ob_class_hndl type, uint16_t index) {
    ClassPlace place = definitionOf(session, group, type);
    ob_class_entry* entry = entryOf(place);
    if (!entry || !entry->definition || index >= entry->definition->prototypeCount) return 0;
    if (fillList(session, place.group, place, index, false)) return 0;
    ob_type_process_protos(session, place.group, place.type);
    return 1;
}

void ob_declare_external_event_type(obThis* session, OB_GROUP* group, ob_class_hndl type, ob_class_hndl ancestor,
                                    int32_t* status) {
    *status = 0;
    DeclarationState& list = declarationsOf(session);
    if (type == no_class) return;
    const DeclarationState kept = list;
    list.protos = nullptr;
    list.protoRecords = nullptr;
    list.protoCount = list.protoCapacity = 0;
    ob_type_declare_vtab(session, group, type, ancestor, status);
    kzstg_fee(session->heap, list.protos);
    kzstg_fee(session->heap, list.protoRecords);
    list.protos = kept.protos;
    list.protoRecords = kept.protoRecords;
    list.protoCount = kept.protoCount;
    list.protoCapacity = kept.protoCapacity;
    list.lastProto = kept.lastProto;
    list.lastIsEvent = kept.lastIsEvent;
    list.externalEvents = {group->id, type};
}
