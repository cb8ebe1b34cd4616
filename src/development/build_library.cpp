// Building libraries: one from another, and one from several.
//
// Deployed libraries hold compiled entries alone: sources and properties are left out. All entries are copied between two
// open libraries.

#include <cstring>
#include <string>
#include <utility>
#include <vector>

#include "development/build.h"
#include "foundation/files/osfile.h"
#include "foundation/files/whole_file.h"
#include "foundation/process/trace.h"
#include "foundation/text/storage_text.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/link.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/library/entries.h"
#include "objmgr/library/open.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_parts.h"
#include "platform/file_name.h"
#include "platform/resources.h"
#include "sessions/lifetime.h"

namespace {

constexpr uint32_t duplicates_title = 25961;

bool isCompiled(const char* entry) {
    const char* extension = std::strchr(entry, '.');
    if (!extension) return true;
    ++extension;
    if (std::strncmp(extension, "pr", 2) == 0) return false;
    return std::strncmp(extension, "sr", 2) != 0 || extension[2] == 'p';
}

bool hasMachineCode(const char* entry) {
    const char* extension = std::strchr(entry, '.');
    return extension && extension[1] &&
           (std::strchr("afgmuwx", extension[1]) || std::strncmp(extension + 1, "st", 2) == 0);
}

void warnOfDuplicate(char* warnings, uint32_t size, const char* entry, const char* library) {
    if (!*warnings) std::strncat(warnings, platform::findString(duplicates_title), size - 1);
    if (std::strlen(warnings) + std::strlen(library) + std::strlen(entry) + 7 >= size) return;
    for (const char* part : {entry, " (", library, ")\r\n"}) std::strcat(warnings, part);
}

SH_LIST* entriesOf(obThis* session, const char* library, const char* pattern) {
    return ob_list_library_entries(session, library, ob_get_group_in_list, pattern);
}

bool exists(STG_CONTEXT* context, const char* library) {
    return static_cast<bool>(library::OpenLibrary(context, library, lmi_read));
}

int32_t buildMachineCode(obThis* session, KZ_BUILD_PARAMETERS* build, SH_LIST* entries) {
    const SessionMode building(session, mode_building);
    traceStep("%ld 'Starting .dll generation'\n");
    bool isDone = beginMachineCode(session, build);
    for (const char* entry : itemsOf<char>(isDone ? entries : nullptr)) {
        if (!hasMachineCode(entry)) continue;
        const OB_GROUP* group = ob_load_group(session, build->source, entry, group_unlocked, 0);
        isDone = group && writeMachineCode(session, build, group->id);
        if (!isDone) break;
    }
    if (LMI_LIBRARY* library = std::exchange(partOf<BuildState>(session).executable, nullptr))
        LMI_CloseExecutable(library);
    if (!endMachineCode(session, build, !isDone)) isDone = false;
    ob_clear_unlocked_groups(session);
    traceStep("%ld 'Finished .dll generation'\n");
    return isDone;
}

int32_t buildLibrary(obThis* session, KZ_BUILD_PARAMETERS* build) {
    build->phase = 0;
    build->entry = build->library = nullptr;
    if (build->progress) build->progress(build);
    if (library::isEmpty(build->source) || !exists(session->heap, build->source)) return 0;
    SH_LIST* entries = entriesOf(session, build->source, ".*");
    int32_t result = 0;
    if (build->machineCode) {
        result = buildMachineCode(session, build, entries);
    } else {
        const int32_t created = LMI_CreateLibrary(session->heap, build->target, "");
        result = created == 0 || created == lmi_exists;
    }
    if (result) result = ob_copy_library_entries(session, build, entries, nullptr, 0);
    ob_free_name_list(session, entries);
    return result;
}

// ---- one library of several

struct Consolidation {
    obThis* session;
    const char* target;
    std::vector<const char*> libraries;
    const int32_t* kinds;
    std::vector<const char*> classes;
    char* warnings;   // null when nobody asked
    std::vector<std::string> separate;

    bool isUsedOnly(size_t i) const {
        return kinds[i] == consolidate_used || kinds[i] == consolidate_used_and_presentations;
    }

    bool buildSeparate(const char* library) {
        std::string name(library);
        const size_t point = name.rfind('.');
        if (point != std::string::npos && point >= name.size() - paths::lastName(name).size()) name.resize(point);
        name += ".kzd";
        // It would take the place of what it is made of.
        if (paths::sameName(name, library) || (target && paths::sameName(name, target))) return false;
        // Entries that are gone would stay in an old file.
        if (osFileExists(name.c_str()) && LMI_DeleteLibrary(session->heap, name.c_str()) < 0) return false;
        KZ_BUILD_PARAMETERS build = {};
        build.source = library;
        build.target = name.c_str();
        separate.push_back(name);
        return ob_create_library(session, &build);
    }

    bool copy(const char* library, const char* pattern, char* duplicates) {
        SH_LIST* entries = entriesOf(session, library, pattern);
        const bool isDone = copy(library, entries, duplicates);
        ob_free_name_list(session, entries);
        return isDone;
    }

    bool copy(const char* library, SH_LIST* entries, char* duplicates) {
        KZ_BUILD_PARAMETERS build = {};
        build.source = library;
        build.target = target;
        return ob_copy_library_entries(session, &build, entries, duplicates, sizeof(BuildState::warnings));
    }

    bool copyWhole() {
        for (size_t i = 0; i < libraries.size(); ++i) {
            bool isDone = true;
            if (kinds[i] == consolidate_separate) isDone = buildSeparate(libraries[i]);
            if (kinds[i] == consolidate_all) isDone = copy(libraries[i], ".*", warnings);
            if (kinds[i] == consolidate_used_and_presentations) isDone = copy(libraries[i], ".*\\.rso", nullptr);
            if (!isDone) return false;
        }
        return true;
    }

    bool linkClasses() {
        if (!ob_link_application_for_build(session, 1)) return false;
        for (const char* name : classes) {
            const uint16_t id = ob_group_reference(session, nullptr, name, kind_user_object);
            OB_GROUP* group = id == no_group ? nullptr : groupOf(session, id);
            if (group)
                ob_link_group_for_build(session, group);
            else
                ob_link_error(session, link_no_class, nullptr, name);
            if (session->link_flag) return false;
        }
        return true;
    }

    bool copyUsed() {
        std::vector<OB_DEPLOY_ITEM> items(libraries.size());
        SH_LIST* list = shlist_new(session->heap, session->work_pool);
        for (size_t i = 0; i < items.size(); ++i) {
            items[i] = {isUsedOnly(i) ? 0 : 1, libraries[i], {}};
            shlist_insert(list, &items[i]);
        }
        KZ_BUILD_PARAMETERS build = {};
        build.source = build.target = target;
        build.deployList = list;
        const CurrentBuild current(session, &build);
        bool isDone = linkClasses();
        for (size_t i = 0; isDone && i < libraries.size(); ++i)
            if (isUsedOnly(i)) isDone = copyLinked(libraries[i]);
        isDone = isDone && ob_collect_resources(session) && !session->link_flag;
        if (isDone) isDone = copyResources(ob_join_resource_names(session));
        ob_end_build(session);
        shlist_delete(list);
        return isDone;
    }

    bool copyLinked(const char* library) {
        SH_LIST* entries = shlist_new(session->heap, session->work_pool);
        for (uint32_t id = 0; id < session->group_count; ++id) {
            const OB_GROUP_SLOT& slot = session->groups[id];
            if (isDelivered(session, slot) && paths::sameName(slot.library->name, library))
                shlist_insert(entries, slot.name);
        }
        const bool isDone = copy(library, entries, warnings);
        shlist_delete(entries);
        return isDone;
    }

    bool copyResources(const std::string& names) {
        return names.empty() || LMI_CopyResourceFileBuffer(session->heap, 0, nullptr, target, names.data(),
                                                           static_cast<int32_t>(names.size())) >= 0;
    }

    bool copyResourcesOf(const char* file) {
        if (library::isEmpty(file)) return true;
        std::string text;
        return readWholeFile(file, text) && copyResources(text);
    }

    bool run(const char* resourceFile) {
        bool needsTarget = !library::isEmpty(resourceFile), hasUsed = false;
        for (size_t i = 0; i < libraries.size(); ++i) {
            if (!exists(session->heap, libraries[i])) return false;
            needsTarget |= kinds[i] != consolidate_separate;
            hasUsed |= isUsedOnly(i);
        }
        if (!needsTarget) target = nullptr;
        if (needsTarget && (library::isEmpty(target) || LMI_CreateLibrary(session->heap, target, "") != 0))
            return false;
        if (copyWhole() && (!hasUsed || copyUsed()) && copyResourcesOf(resourceFile)) return true;
        if (needsTarget) LMI_DeleteLibrary(session->heap, target);
        for (const std::string& name : separate) LMI_DeleteLibrary(session->heap, name.c_str());
        separate.clear();
        return false;
    }
};

}   // namespace

int32_t building::ob_copy_library_entries(obThis* session, KZ_BUILD_PARAMETERS* build, SH_LIST* entries, char* warnings,
                                          uint32_t warningsSize) {
    const library::OpenLibrary source(session->heap, build->source, lmi_read);
    const library::OpenLibrary target(session->heap, build->target, lmi_read_write);
    if (!source || !target || LMI_BeginChanges(target.get()) < 0) return 0;
    for (char* entry : itemsOf<char>(entries)) {
        if (!isCompiled(entry)) continue;
        if (LMI_EntryExists(target.get(), std::string(entry).data()) == 0) {
            if (warnings) warnOfDuplicate(warnings, warningsSize, entry, build->source);
            continue;
        }
        build->phase = 1;
        build->entry = entry;
        build->library = build->source;
        const bool goesOn = !build->progress || build->progress(build);
        if (!goesOn || library::copyEntry(*source, *target, entry) < 0) return 0;
    }
    return LMI_EndChanges(target.get(), 1) == 0;
}

KZ_API int32_t ob_create_library(obThis* session, KZ_BUILD_PARAMETERS* build) {
    if (!session || !build || library::isEmpty(build->target)) return 0;
    return withinMemory(0, [&] { return buildLibrary(session, build); });
}

KZ_API int32_t ob_create_consolidated_library(obThis* session, const char* target, int32_t libraryCount,
                                              const char* const* libraries, const int32_t* kinds, int32_t classCount,
                                              const char* const* classes, const char* resourceFile,
                                              char*** separateNames, int32_t* separateCount, const char** warnings) {
    if (separateCount) *separateCount = 0;
    if (separateNames) *separateNames = nullptr;
    if (warnings) *warnings = "";
    if (!session || libraryCount < 0 || (libraryCount && (!libraries || !kinds))) return 0;
    return withinMemory(0, [&] {
        char* text = partOf<BuildState>(session).warnings;
        *text = 0;
        if (warnings) *warnings = text;
        Consolidation work = {
            session, target, {libraries, libraries + libraryCount}, kinds, {}, warnings ? text : nullptr, {}};
        if (classes && classCount > 0) work.classes.assign(classes, classes + classCount);
        if (!work.run(resourceFile)) return 0;
        const size_t count = work.separate.size();
        if (!separateNames || !count) return 1;
        auto** names = static_cast<char**>(KzHeap_malloc(static_cast<uint32_t>(count * sizeof(char*))));
        if (!names) return 0;
        for (size_t i = 0; i < count; ++i) names[i] = kzstg_strdup_malloc(work.separate[i].c_str());
        *separateNames = names;
        if (separateCount) *separateCount = static_cast<int32_t>(count);
        return 1;
    });
}
