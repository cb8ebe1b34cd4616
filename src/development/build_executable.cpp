// Building executables and launchers.
//
// Everything goes into the library that `LMI_CreateExecutable` gives: first "ob.exe", which tells the started program
// what it needs (startup.h), then the groups and the resources. Closing it appends it to the stub program. A launcher
// also has objects that nothing in the application refers to.

#include <string>
#include <utility>
#include <vector>

#include "development/build.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/groups/group_io.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/link.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/library/entries.h"
#include "objmgr/library/open.h"
#include "objmgr/session/session_parts.h"
#include "platform/file_name.h"

namespace {

void addCount(std::string& bytes, size_t count) {
    bytes += {static_cast<char>(count), static_cast<char>(count >> 8)};
}

// Libraries that are delivered beside the program, as they are called then.
std::vector<std::string> deliveredLibraries(const KZ_BUILD_PARAMETERS* build) {
    std::vector<std::string> names;
    for (auto* item : itemsOf<OB_DEPLOY_ITEM>(build->deployList)) {
        if (!item->separate || !item->library) continue;
        const std::string name(paths::lastName(item->library));
        names.push_back(name.substr(0, name.find('.')) + (build->machineCode ? ".dll" : ".kzd"));
    }
    return names;
}

std::string startEntry(obThis* session, const KZ_BUILD_PARAMETERS* build) {
    std::string bytes(1, session->runtime_flags & runtime_no_traces ? 0 : 1);
    bytes.append(session->appl_name).push_back(0);
    const std::vector<std::string> libraries = deliveredLibraries(build);
    addCount(bytes, libraries.size());
    for (const std::string& name : libraries) bytes.append(name).push_back(0);
    addCount(bytes, partOf<BuildState>(session).entries);
    for (uint32_t id = 0; id < partOf<BuildState>(session).entries; ++id) {
        if (const char* name = session->groups[id].name) bytes += name;
        bytes.push_back(0);
    }
    return bytes;
}

std::string entryOfResource(const std::string& name) {
    const size_t open = name.rfind('(');
    return name.ends_with(')') && open != std::string::npos ? name.substr(open + 1, name.size() - open - 2) + ".rso"
                                                            : name;
}

// So entries stand in the order of their ids, whatever is written first.
bool reserveEntries(obThis* session) {
    for (uint32_t id = 0; id < partOf<BuildState>(session).entries; ++id)
        if (isDelivered(session, session->groups[id]) &&
            library::writeWhole(partOf<BuildState>(session).executable, session->groups[id].name, "", nullptr) < 0)
            return false;
    const std::string resources = ob_join_resource_names(session);
    for (size_t begin = 0, end; (end = resources.find("\r\n", begin)) != std::string::npos; begin = end + 2)
        if (library::writeWhole(partOf<BuildState>(session).executable,
                                entryOfResource(resources.substr(begin, end - begin)), "", nullptr) < 0)
            return false;
    return true;
}

// The binary data of an object's components; most objects have none.
bool copyBinaries(obThis* session, const char* entry, const char* from) {
    if (!isVisualEntry(entry)) return true;
    std::string name(entry);
    name = name.substr(0, name.find('.')) + ".bin";
    const library::OpenLibrary source(session->heap, from, lmi_read);
    if (!source || LMI_EntryExists(source.get(), name.data()) != 0) return true;
    return library::copyEntry(*source, *partOf<BuildState>(session).executable, name.c_str()) >= 0;
}

bool writeGroup(obThis* session, KZ_BUILD_PARAMETERS* build, uint16_t id) {
    OB_GROUP* group = groupOf(session, id);
    if (!group) return false;
    const std::string entry = session->groups[id].name, library = session->groups[id].library->name;
    if (build->machineCode) {
        if (!writeMachineCode(session, build, id)) return false;
        ob_clear_group_pcode(session, group);
    }
    build->phase = 1;
    build->entry = entry.c_str();
    build->library = library.c_str();
    bool isWritten = !build->progress || build->progress(build);
    isWritten = isWritten && ob_write_group_to_library(session, library.c_str(), id, 0, nullptr) == status_done &&
                copyBinaries(session, entry.c_str(), library.c_str());
    build->entry = build->library = nullptr;
    session->current_lib = nullptr;
    ob_remove_group(session, group);
    return isWritten;
}

bool writeGroups(obThis* session, KZ_BUILD_PARAMETERS* build) {
    if (!reserveEntries(session)) return false;
    for (uint32_t id = 0; id < partOf<BuildState>(session).entries; ++id)
        if (isDelivered(session, session->groups[id]) && !writeGroup(session, build, static_cast<uint16_t>(id)))
            return false;
    const std::string resources = ob_join_resource_names(session);
    return resources.empty() ||
           LMI_CopyResourceFileBuffer(session->heap, build->window, partOf<BuildState>(session).executable, nullptr,
                                      resources.data(), static_cast<int32_t>(resources.size())) >= 0;
}

bool linkLaunchItem(obThis* session, const OB_LAUNCH_ITEM& item) {
    if (item.kind == kind_presentation) return ob_link_presentation_object(session, item.object, nullptr, nullptr);
    if (item.kind != kind_window) return true;
    const uint16_t id = ob_group_reference(session, item.library, item.object, kind_window);
    OB_GROUP* group = id == no_group ? nullptr : groupOf(session, id);
    if (group) return ob_link_group_for_build(session, group);
    ob_link_error(session, link_no_class, nullptr, item.object);
    return false;
}

bool fill(obThis* session, KZ_BUILD_PARAMETERS* build, SH_LIST* launchItems) {
    if (!ob_link_application_for_build(session, 0)) return false;
    for (auto* item : itemsOf<OB_LAUNCH_ITEM>(launchItems))
        if (!linkLaunchItem(session, *item)) return false;
    for (uint32_t id = partOf<BuildState>(session).entries; id < session->group_count; ++id)
        if (session->groups[id].linked) partOf<BuildState>(session).entries = id + 1;
    traceStep("%ld 'Before resolving resources'\n");
    bool isDone = !session->link_flag && ob_collect_resources(session);
    if (isDone) {
        traceStep("%ld 'Before writing ob.exe'\n");
        isDone = library::writeWhole(partOf<BuildState>(session).executable, "ob.exe", startEntry(session, build),
                                     nullptr) >= 0;
        if (!isDone) ob_link_error(session, link_not_resolved, nullptr);
    }
    if (isDone) {
        traceStep("%ld 'Before writing out all groups'\n");
        isDone = writeGroups(session, build);
        traceStep("%ld 'After writing out all groups'\n");
    }
    if (!isDone) ob_link_error(session, link_not_written, nullptr);
    return isDone;
}

int32_t buildProgram(obThis* session, KZ_BUILD_PARAMETERS* build, SH_LIST* launchItems) {
    CurrentBuild current(session, build);
    traceStep("%ld 'Starting .exe generation'\n");
    build->phase = 0;
    build->entry = build->library = nullptr;
    if (build->progress) build->progress(build);
    const bool isMachineCode = build->machineCode;
    if (!isMachineCode)
        partOf<BuildState>(session).executable = LMI_CreateExecutable(session->heap, build, 0);
    else if (!beginMachineCode(session, build))
        partOf<BuildState>(session).executable = nullptr;

    bool isDone = partOf<BuildState>(session).executable != nullptr;
    if (isDone) {
        isDone = fill(session, build, launchItems);
        if (LMI_CloseExecutable(std::exchange(partOf<BuildState>(session).executable, nullptr)) < 0) isDone = false;
        if (!isDone) LMI_DeleteLibrary(session->heap, build->target);
    } else {
        ob_link_error(session, link_no_executable, nullptr);
    }
    traceStep("%ld 'Before deleting groups'\n");
    ob_end_build(session);
    traceStep("%ld 'Before finishing up'\n");
    if (isMachineCode && !endMachineCode(session, build, !isDone)) isDone = false;
    traceStep("%ld 'Finished .exe generation'\n");
    return isDone;
}

}   // namespace

KZ_API int32_t ob_create_executable(obThis* session, KZ_BUILD_PARAMETERS* build) {
    if (!session || !build || library::isEmpty(build->target) || library::isEmpty(session->appl_name)) return 0;
    return withinMemory(0, [&] { return buildProgram(session, build, nullptr); });
}

KZ_API int32_t ob_create_launcher(obThis* session, KZ_BUILD_PARAMETERS* build, SH_LIST* items) {
    if (!session || !build || !items || library::isEmpty(build->target) || library::isEmpty(session->appl_name))
        return 0;
    KZ_BUILD_PARAMETERS launcher = *build;
    launcher.machineCode = 0;   // launchers run p-code
    return withinMemory(0, [&] { return buildProgram(session, &launcher, items); });
}
