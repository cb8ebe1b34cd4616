#include "field_checks.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstring>
#include <span>
#include <string_view>

#include "console.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/fields.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/groups/groups.h"
#include "objmgr/session/session_memory.h"

namespace project {

namespace {

bool hasPresentation(const Project& project, const std::string& name) {
    return std::ranges::any_of(project.libraries, [&](const Library& library) {
        return std::ranges::any_of(library.sources, [&](const Source& source) {
            return isPresentation(source) && source.object == lowerCase(name);
        });
    });
}

// A Rowscape or DataStore would stay empty without a word. A name with a point is that of a file.
bool checkObjectName(const Project& project, const Source& source, std::span<const OB_FIELD_INFO> fields) {
    for (const OB_FIELD_INFO& field : fields) {
        const bool isSystem = field.attributes & field_is_system;
        if (!isSystem || std::string_view(field.name) != "objectname" || !field.value) continue;
        const std::string name = nearPointer<const char>(field.value);
        if (name.empty() || name.find('.') != name.npos || hasPresentation(project, name)) continue;
        std::fprintf(stderr, "%s: there is no presentation %s\n", source.file.c_str(), shown(name).c_str());
        return false;
    }
    return true;
}

// ---- names that are nearly the same

bool belongsToName(char letter) {
    return std::isalnum(static_cast<unsigned char>(letter)) || letter == '_' || letter == '-' || letter & 0x80;
}

// Where a name stands in a text in lower case, from a place on.
size_t findName(std::string_view text, std::string_view name, size_t from = 0) {
    for (size_t at = from; (at = text.find(name, at)) != text.npos; ++at) {
        const size_t end = at + name.size();
        if ((at == 0 || !belongsToName(text[at - 1])) && (end == text.size() || !belongsToName(text[end]))) return at;
    }
    return text.npos;
}

// One letter is missing, too much or another one, or two are exchanged.
bool isMisspelled(std::string_view name, std::string_view meant) {
    while (!name.empty() && !meant.empty() && name.front() == meant.front())
        name.remove_prefix(1), meant.remove_prefix(1);
    while (!name.empty() && !meant.empty() && name.back() == meant.back())
        name.remove_suffix(1), meant.remove_suffix(1);
    if (name.size() == 2 && meant.size() == 2) return name[0] == meant[1] && name[1] == meant[0];
    return name.size() <= 1 && meant.size() <= 1 && !(name.size() == 1 && std::isdigit(name[0]));
}

// A new field that gets a value in its type, and stands nowhere else.
void tellMisspelled(const std::vector<Part>& parts, const Part& part, std::span<const OB_FIELD_INFO> fields) {
    constexpr size_t shortest_name = 3;
    for (const OB_FIELD_INFO& field : fields) {
        const std::string_view name = field.name;
        if (field.attributes & (field_is_system | field_is_inherited) || name.size() < shortest_name) continue;
        const auto meant = std::ranges::find_if(fields, [&](const OB_FIELD_INFO& other) {
            return other.attributes & field_is_system && isMisspelled(name, other.name);
        });
        if (meant == fields.end()) continue;
        const std::string text = lowerCase(part.text);
        const size_t at = findName(text, name), next = text.find_first_not_of(" \t", at + name.size());
        if (at == text.npos || next == text.npos || text[next] != '=') continue;
        const bool isUsed =
            findName(text, name, next) != text.npos || std::ranges::any_of(parts, [&](const Part& other) {
                return &other != &part && findName(lowerCase(other.text), name) != text.npos;
            });
        if (isUsed) continue;
        std::fprintf(stderr, "%s:%zu: nothing uses the new field %s; the class has a field %s\n",
                     part.source->file.c_str(), std::ranges::count(text.substr(0, at), '\n') + 1,
                     part.text.substr(at, name.size()).c_str(), meant->name);
    }
}

}   // namespace

bool checkFields(const Project& project, const std::vector<Part>& parts, const Part& part, obThis* session) {
    uint16_t id = no_group;
    ob_search_class_in_liblist(session, part.source->object.c_str(), &id);
    OB_GROUP* const group = id == no_group ? nullptr : groupOf(session, id);
    std::vector<ob_class_hndl> types;
    ob_class_hndl type = no_class;
    int32_t kind = 0;
    for (const char* name = group ? ob_get_first_type(session, group, &type, &kind) : nullptr; name;
         name = ob_get_next_type(session, &type, &kind))
        if (kind == slot_class && !ob_is_class_indirect(session, group, type)) types.push_back(type);
    bool isGood = true;
    for (const ob_class_hndl each : types) {
        constexpr ob_class_hndl rowscape = 16494, data_store = 16495;
        uint32_t count = 0;
        int32_t status = 0;
        OB_FIELD_INFO* const rows = ob_get_type_field_info(session, group, each, &count, &status, 1);
        const std::span<const OB_FIELD_INFO> fields(rows, rows ? count : 0);
        tellMisspelled(parts, part, fields);
        OB_GROUP* systemGroup = group;
        const ob_class_hndl system = ob_get_ancestor_system_class(session, &systemGroup, each);
        if (system == rowscape || system == data_store) isGood &= checkObjectName(project, *part.source, fields);
        ob_free_memory(session, rows);
    }
    return isGood;
}

}   // namespace project
