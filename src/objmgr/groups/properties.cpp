// Properties of classes (properties.h): finding, adding and storing them.
//
// All levels have the same record, so one function finds them, one reads and one writes. A `Path` says which is meant.
// Everything lies in the group's pool and goes with it.

#include "objmgr/groups/properties.h"

#include <algorithm>
#include <cstring>
#include <exception>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "foundation/objects/counted.h"
#include "foundation/process/trace.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/classes.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/groups.h"
#include "velmorandine/utilities.h"

namespace {

constexpr int32_t trace_errors = 0, trace_properties = 54;
constexpr uint32_t growth = 10;

struct Path {
    std::optional<ob_vtable_id> row = {};
    std::optional<uint32_t> argument = {};   // of that routine
    std::optional<uint32_t> field = {};
};

struct Pair {
    const char* name;
    const char* value;
};

uint32_t countOf(const OB_PROPERTY_LIST& list) {
    return list.names.count;
}

Pair pairAt(const OB_PROPERTY_LIST& list, uint32_t index) {
    const auto text = [&](const SH_GRWBLK& positions) {
        return list.texts->textAt(static_cast<const uint32_t*>(positions.items)[index]);
    };
    return {text(list.names), text(list.values)};
}

bool addPair(STG_CONTEXT* heap, OB_PROPERTY_LIST& list, uint32_t name, uint32_t value) {
    STG_POOL* pool = list.texts->pool;
    if (sh_add_to_grwblk(heap, &list.names, &name, pool) == no_index) return false;
    if (sh_add_to_grwblk(heap, &list.values, &value, pool) != no_index) return true;
    --list.names.count;
    return false;
}

// ---- finding

OB_PROPERTIES* newProperties(obThis* session, OB_CONPOOL* texts, SH_GRWBLK& owner, uint32_t id) {
    void* block = kzstg_alc(session->heap, sizeof(OB_PROPERTIES), texts->pool);
    if (!block) return nullptr;
    auto* properties = new (block) OB_PROPERTIES{};
    properties->id = id;
    properties->pairs.session = session;
    properties->pairs.texts = texts;
    sh_grwblk_init(&properties->pairs.names, growth, sizeof(uint32_t));
    sh_grwblk_init(&properties->pairs.values, growth, sizeof(uint32_t));
    sh_grwblk_init(&properties->routines, growth, sizeof(OB_PROPERTIES*));
    sh_grwblk_init(&properties->fields, growth, sizeof(OB_PROPERTIES*));
    if (sh_add_to_grwblk(session->heap, &owner, &properties, texts->pool) != no_index) return properties;
    kzstg_fee(session->heap, block);
    return nullptr;
}

OB_PROPERTIES* find(obThis* session, OB_CONPOOL* texts, SH_GRWBLK& among, uint32_t id, bool create) {
    for (uint32_t i = 0; i < among.count; ++i)
        if (auto* one = static_cast<OB_PROPERTIES**>(among.items)[i]; one->id == id) return one;
    return create ? newProperties(session, texts, among, id) : nullptr;
}

OB_PROPERTY_SET* newSet(obThis* session, OB_GROUP* group, OB_CONPOOL* texts) {
    auto* set = texts ? newRecord<OB_PROPERTY_SET>(session->heap, group->pool) : nullptr;
    if (!set) return nullptr;
    set->texts = texts;
    sh_grwblk_init(&set->classes, growth, sizeof(OB_PROPERTIES*));
    return set;
}

OB_PROPERTY_SET* setOf(obThis* session, OB_GROUP* group, bool create) {
    if (group->properties && group->properties != no_properties()) return group->properties;
    if (!create) return ob_read_group_properties(session, group);
    return group->properties = newSet(session, group, ob_init_conpool(session, growth, group->pool));
}

OB_PROPERTIES* find(obThis* session, OB_GROUP* group, ob_class_hndl type, const Path& path, bool create) {
    OB_PROPERTY_SET* set = setOf(session, group, create);
    OB_PROPERTIES* found = set ? find(session, set->texts, set->classes, typeIndexOf(type), create) : nullptr;
    if (found && path.row) found = find(session, set->texts, found->routines, static_cast<uint16_t>(*path.row), create);
    if (found && path.argument) found = find(session, set->texts, found->routines, *path.argument, create);
    if (found && path.field) found = find(session, set->texts, found->fields, *path.field, create);
    return found;
}

OB_PROPERTIES* create(obThis* session, OB_GROUP* group, ob_class_hndl type, const Path& path) try {
    if (!group) return nullptr;
    LoadLocked locked;
    OB_PROPERTIES* properties = find(session, group, type, path, true);
    if (properties) properties->pairs.session = session;
    return properties;
} catch (const std::exception&) {
    return nullptr;
}

const char* valueOf(obThis* session, ob_group_class_id type, const Path& path, const char* name) try {
    OB_GROUP* group = groupOf(session, type.group);
    if (!group || !name || !ob_class_indirect(session, &group, &type.handle) || !group) return nullptr;
    LoadLocked locked;
    const OB_PROPERTIES* properties = find(session, group, type.handle, path, false);
    for (uint32_t i = 0; properties && i < countOf(properties->pairs); ++i)
        if (const Pair pair = pairAt(properties->pairs, i); !std::strcmp(pair.name, name)) return pair.value;
    return nullptr;
} catch (const std::exception&) {
    return nullptr;
}

PropertyPairs pairsOf(obThis* session, ob_group_class_id type, const Path& path) {
    PropertyPairs pairs;
    OB_GROUP* group = groupOf(session, type.group);
    if (!group) return pairs;
    LoadLocked locked;
    const OB_PROPERTIES* properties = find(session, group, type.handle, path, false);
    for (uint32_t i = 0; properties && i < countOf(properties->pairs); ++i) {
        const Pair pair = pairAt(properties->pairs, i);
        pairs.emplace_back(pair.name, pair.value);
    }
    return pairs;
}

// The receiver is outside code, so it is called without the lock.
void addAll(obThis* session, ob_group_class_id type, const Path& path, PropertyPairList* out) {
    for (const auto& [name, value] : pairsOf(session, type, path)) {
        objects::Counted<IString> nameText, valueText;
        CreateString(name.c_str(), nameText.out());
        CreateString(value.c_str(), valueText.out());
        out->add(nameText.get(), valueText.get());
    }
}

int32_t enumerate(obThis* session, ob_group_class_id type, const Path& path, PropertyPairList* out) {
    if (!out || type.handle == no_class) return E_FAIL;
    return withinMemory([&]() -> HRESULT {
        // Ancestors are at most as many as there are classes. A damaged library may have a circle of them.
        std::vector<ob_group_class_id> line = {type};
        for (ob_group_class_id next = ob_get_parent_class(session, type);
             next.handle != no_class && std::find(line.begin(), line.end(), next) == line.end();
             next = ob_get_parent_class(session, next))
            line.push_back(next);
        for (; !line.empty(); line.pop_back()) addAll(session, line.back(), path, out);
        return S_OK;
    });
}

// ---- stored form: the texts, then all levels, each with its number of parts before them

// What differs from level to level.
struct Level {
    uint32_t idBytes;
    const char* traceOne;     // its argument is "Write" or "Read"
    const char* traceParts;   // its argument is "Write" or "Read"
    const char* traceFields;
    const Level* parts;   // of `routines`
    const Level* fields;
    bool isTracedOnReading;
};
constexpr Level argument_level = {4,    "%s routine arg properties (arg id:%d)\n", nullptr, nullptr, nullptr, nullptr,
                                  false};
constexpr Level field_level = {4, "%s field properties (field id:%d)\n", nullptr, nullptr, nullptr, nullptr, true};
constexpr Level routine_level = {2,
                                 "%s routine properties (vtableID:%d)\n",
                                 "%s routine arg properties (vtableID:%d) : %d arg properties\n",
                                 nullptr,
                                 &argument_level,
                                 nullptr,
                                 true};
constexpr Level class_level = {2,
                               "%s class properties (class id:%d)\n",
                               "%s routine properties (class id:%d) : %d routine props\n",
                               "%s field properties   (class id:%d) : %d field props\n",
                               &routine_level,
                               &field_level,
                               true};

bool write(obThis* session, const void* data, uint32_t length) {
    return ob_write(session, data, length) == 0;
}

bool write(obThis* session, const OB_PROPERTIES& properties, const Level& level);

bool writeParts(obThis* session, uint32_t owner, const SH_GRWBLK& parts, const Level* level, const char* traced) {
    if (!level) return true;
    TRACE(trace_properties, traced, "Write", owner, parts.count);
    TraceIndent indent(session->trace_ctx);
    bool isWritten = write(session, &parts.count, sizeof parts.count);
    for (uint32_t i = 0; isWritten && i < parts.count; ++i)
        isWritten = write(session, *static_cast<OB_PROPERTIES**>(parts.items)[i], *level);
    return isWritten;
}

bool write(obThis* session, const OB_PROPERTIES& properties, const Level& level) {
    TRACE(trace_properties, level.traceOne, "Write", properties.id);
    TraceIndent indent(session->trace_ctx);
    const uint32_t count = countOf(properties.pairs);
    bool isWritten = write(session, &properties.id, level.idBytes) && write(session, &count, sizeof count);
    for (uint32_t i = 0; isWritten && i < count; ++i) {
        const Pair pair = pairAt(properties.pairs, i);
        TRACE(trace_properties, "Write property: '%s' = '%s'\n", pair.name, pair.value);
        const uint32_t positions[] = {static_cast<const uint32_t*>(properties.pairs.names.items)[i],
                                      static_cast<const uint32_t*>(properties.pairs.values.items)[i]};
        isWritten = write(session, positions, sizeof positions);
    }
    return isWritten && writeParts(session, properties.id, properties.routines, level.parts, level.traceParts) &&
           writeParts(session, properties.id, properties.fields, level.fields, level.traceFields);
}

bool read(obThis* session, EntryReader& reader, OB_CONPOOL* texts, SH_GRWBLK& owner, const Level& level);

bool readParts(obThis* session, EntryReader& reader, OB_CONPOOL* texts, uint32_t owner, SH_GRWBLK& parts,
               const Level* level, const char* traced) {
    if (!level) return true;
    const auto count = reader.read<uint32_t>();
    if (level->isTracedOnReading) TRACE(trace_properties, traced, "Read", owner, count);
    TraceIndent indent(session->trace_ctx);
    for (uint32_t i = 0; i < count; ++i)
        if (!read(session, reader, texts, parts, *level)) return false;
    return !reader.failed();
}

// Adds what it reads to the owner at once: what came before a damaged place stays.
bool read(obThis* session, EntryReader& reader, OB_CONPOOL* texts, SH_GRWBLK& owner, const Level& level) {
    uint32_t id = 0;
    if (!reader.read(&id, level.idBytes)) return false;
    if (level.isTracedOnReading) TRACE(trace_properties, level.traceOne, "Read", id);
    TraceIndent indent(session->trace_ctx);
    OB_PROPERTIES* properties = newProperties(session, texts, owner, id);
    if (!properties) return false;
    for (auto left = reader.read<uint32_t>(); left; --left) {
        const auto name = reader.read<uint32_t>(), value = reader.read<uint32_t>();
        if (reader.failed() || (name & position_bits) >= texts->dataUsed || (value & position_bits) >= texts->dataUsed)
            return false;
        if (!addPair(session->heap, properties->pairs, name, value)) return false;
        TRACE(trace_properties, "Read property: '%s' = '%s'\n", texts->textAt(name), texts->textAt(value));
    }
    return readParts(session, reader, texts, id, properties->routines, level.parts, level.traceParts) &&
           readParts(session, reader, texts, id, properties->fields, level.fields, level.traceFields);
}

}   // namespace

void OB_PROPERTY_LIST::add(const char* name, const char* value) {
    if (!name || !value) return;
    LoadLocked locked;
    const auto store = [&](const char* text) {
        const auto length = static_cast<uint32_t>(std::strlen(text) + 1);
        return ob_add_const_data(session, texts, text, constant_text, 1, length);
    };
    const uint32_t namePosition = store(name), valuePosition = store(value);
    if (namePosition != no_position && valuePosition != no_position)
        addPair(session->heap, *this, namePosition, valuePosition);
}

PropertyPairs properties::propertiesOf(obThis* session, ob_group_class_id type, std::optional<ob_vtable_id> row,
                                       std::optional<uint32_t> argument, std::optional<uint32_t> field) {
    return pairsOf(session, type, {row, argument, field});
}

OB_PROPERTY_SET* properties::ob_read_group_properties(obThis* session, OB_GROUP* group) {
    if (group->properties == no_properties()) return nullptr;
    const char* library = ob_get_group_lib(session, group->id);
    int32_t status = library ? ob_open_lib_for_read(session, library) : static_cast<int32_t>(status_not_opened);
    if (status) {
        TRACE(trace_errors, "Error %d opening library %s\n", status, library ? library : "");
        return nullptr;
    }
    ob_free_group_properties(session, group);
    status = ob_open_entry_for_read(session, (std::string(group->nameText()) + ".prp").c_str());
    if (status == status_missing) group->properties = no_properties();
    if (status == status_done) {
        OB_PROPERTY_SET* set = newSet(session, group, ob_const_read(session, growth, group->pool, 1));
        if (set) {
            EntryReader reader(session);
            const auto count = reader.read<uint32_t>();
            TRACE(trace_properties, "Read group properties (%s) : %d entries\n", group->nameText(), count);
            TraceIndent indent(session->trace_ctx);
            for (uint32_t i = 0; i < count && read(session, reader, set->texts, set->classes, class_level); ++i) {
            }
        }
        group->properties = set;
    }
    ob_close_entry(session);
    ob_close_lib(session);
    return status == status_done ? group->properties : nullptr;
}

int32_t properties::ob_write_group_properties(obThis* session, OB_GROUP* group) {
    const OB_PROPERTY_SET* set = group->properties;
    if (!set || set == no_properties()) return E_FAIL;
    LoadLocked locked;
    TRACE(trace_properties, "Write group properties (%s) : %d class entries\n", group->nameText(), set->classes.count);
    TraceIndent indent(session->trace_ctx);
    bool isWritten = ob_const_write(session, set->texts) == 0 && write(session, &set->classes.count, sizeof(uint32_t));
    for (uint32_t i = 0; isWritten && i < set->classes.count; ++i)
        isWritten = write(session, *static_cast<OB_PROPERTIES**>(set->classes.items)[i], class_level);
    return isWritten ? 0 : E_FAIL;
}

void properties::ob_free_group_properties(obThis* session, OB_GROUP* group) {
    OB_PROPERTY_SET* set = std::exchange(group->properties, nullptr);
    if (!set || set == no_properties()) return;
    const auto freeAll = [&](const auto& self, SH_GRWBLK& parts) -> void {
        for (uint32_t i = 0; i < parts.count; ++i) {
            auto* one = static_cast<OB_PROPERTIES**>(parts.items)[i];
            self(self, one->routines);
            self(self, one->fields);
            kzstg_fee(session->heap, one->pairs.names.items);
            kzstg_fee(session->heap, one->pairs.values.items);
            kzstg_fee(session->heap, one);
        }
        kzstg_fee(session->heap, parts.items);
    };
    freeAll(freeAll, set->classes);
    ob_del_conpool(session, set->texts);
    kzstg_fee(session->heap, set);
}

// ---- by class, routine, field and argument

KZ_API const char* ob_get_class_property(obThis* session, ob_group_class_id type, const char* name) {
    return valueOf(session, type, {}, name);
}

KZ_API const char* ob_get_field_property(obThis* session, ob_group_class_id type, uint32_t field, const char* name) {
    return valueOf(session, type, {.field = field}, name);
}

KZ_API const char* ob_get_routine_property(obThis* session, ob_group_class_id type, ob_vtable_id row,
                                           const char* name) {
    return valueOf(session, type, {.row = row}, name);
}

KZ_API const char* ob_get_routine_arg_property(obThis* session, ob_group_class_id type, ob_vtable_id row,
                                               uint32_t argument, const char* name) {
    return valueOf(session, type, {.row = row, .argument = argument}, name);
}

KZ_API int32_t ob_get_class_property_set(obThis* session, ob_group_class_id type, PropertyPairList* pairs) {
    return enumerate(session, type, {}, pairs);
}

KZ_API int32_t ob_get_field_property_set(obThis* session, ob_group_class_id type, uint32_t field,
                                         PropertyPairList* pairs) {
    return enumerate(session, type, {.field = field}, pairs);
}

KZ_API int32_t ob_get_routine_property_set(obThis* session, ob_group_class_id type, ob_vtable_id row,
                                           PropertyPairList* pairs) {
    return enumerate(session, type, {.row = row}, pairs);
}

KZ_API int32_t ob_get_routine_arg_property_set(obThis* session, ob_group_class_id type, ob_vtable_id row,
                                               uint32_t argument, PropertyPairList* pairs) {
    return enumerate(session, type, {.row = row, .argument = argument}, pairs);
}

KZ_API OB_PROPERTIES* ob_create_class_properties(obThis* session, OB_GROUP* group, ob_class_hndl type) {
    return create(session, group, type, {});
}

KZ_API OB_PROPERTIES* ob_create_field_properties(obThis* session, OB_GROUP* group, ob_class_hndl type, uint32_t field) {
    return create(session, group, type, {.field = field});
}

KZ_API OB_PROPERTIES* ob_create_routine_properties(obThis* session, OB_GROUP* group, ob_class_hndl type,
                                                   ob_vtable_id row) {
    return create(session, group, type, {.row = row});
}

KZ_API OB_PROPERTIES* ob_create_routine_arg_properties(obThis* session, OB_GROUP* group, ob_class_hndl type,
                                                       ob_vtable_id row, uint32_t argument) {
    return create(session, group, type, {.row = row, .argument = argument});
}

KZ_API void ob_generate_typedef(void*, void*, void*) {}
