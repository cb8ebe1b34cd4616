// What all builds have in common (build.h): their state, the link, and the compiler library's part.

#include "development/build.h"

#include <cstring>
#include <utility>

#include "foundation/process/trace.h"
#include "objmgr/classes/classes.h"
#include "objmgr/groups/compiler_library.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/link.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_parts.h"
#include "platform/clock.h"
#include "sessions/lifetime.h"

namespace {

constexpr int32_t trace_steps = 91;

OB_GROUP* applicationGroup(obThis* session) {
    if (!session->appl_lib || !session->appl_name) return nullptr;
    return ob_load_group(session, session->appl_lib, session->appl_name, group_unlocked, 0);
}

// Libraries that the link has added, with the slots of their groups.
void forgetAddedLibraries(obThis* session) {
    SH_LIST* list = session->liblist;
    for (void* item = shlist_get_first(list); item;) {
        auto* node = static_cast<OB_LIBLIST_NODE*>(item);
        if (node->kind != library_added) {
            item = shlist_get_next(list);
            continue;
        }
        shlist_remove(list);
        ob_free_liblist_node(session, node, session->groups);
        item = shlist_get_first(list);
    }
}

int32_t reportCompiler(obThis* session, const KZ_BUILD_PARAMETERS* build) {
    ob_link_error(session, build->compilerMessage, nullptr, build->compilerArgument);
    return 0;
}

template <class Function>
Function compilerFunction(obThis* session, const char* name) {
    return reinterpret_cast<Function>(compiler::function(session, name));
}

}   // namespace

void building::traceStep(const char* line) {
    TRACE(trace_steps, line, GetTickCount());
}

building::CurrentBuild::CurrentBuild(obThis* session, KZ_BUILD_PARAMETERS* build)
    : session_(session), mode_(ob_set_mode(session, mode_building)) {
    partOf<BuildState>(session).parameters = build;
}

building::CurrentBuild::~CurrentBuild() {
    ob_set_mode(session_, mode_);
    partOf<BuildState>(session_).parameters = nullptr;   // the caller's
}

int32_t building::ob_link_application_for_build(obThis* session, int32_t onlyUnlocked) {
    ob_clear_unlocked_groups(session);
    if (session->loader) session->loader->ResetGroups(session, 1, no_group, onlyUnlocked);
    partOf<BuildState>(session).entries = 0;
    session->link_flag = 0;
    partOf<BuildState>(session).resources = ob_new_resource_list(session);
    OB_GROUP* group = applicationGroup(session);
    const uint16_t id = group ? group->id : no_group;
    if (group) session->appl_class = ob_class_reference(session, id, std::string(group->nameText()).c_str());
    traceStep("%ld 'Before doing link'\n");
    ob_link_project(session, id);
    traceStep("%ld 'After doing link'\n");
    // Groups are delivered by their ids, and not every one that was looked at belongs to the application.
    for (uint32_t i = 0; i < session->group_count; ++i)
        if (session->groups[i].linked) partOf<BuildState>(session).entries = i + 1;
    if (id == no_group) ob_link_error(session, link_no_application, nullptr);
    return !session->link_flag;
}

void building::ob_end_build(obThis* session) {
    if (SH_HASH* names = std::exchange(partOf<BuildState>(session).resources, nullptr)) {
        shhash_traversal(names, session, [](void* name, void* session) {
            ob_free_memory(static_cast<obThis*>(session), name);
            return 1;
        });
        shhash_delete(names);
    }
    for (uint32_t i = 0; i < session->group_count; ++i) {
        ob_free_memory(session, std::exchange(session->groups[i].savedReferences, nullptr));
        session->groups[i].linkExcluded = 0;
    }
    forgetAddedLibraries(session);
    ob_clear_unlocked_groups(session);
    OB_GROUP* group = applicationGroup(session);
    if (session->loader) session->loader->ResetGroups(session, 1, group ? group->id : no_group, 1);
}

bool building::isDelivered(obThis* session, const OB_GROUP_SLOT& slot) {
    return slot.name && *slot.name != '_' && slot.linked && !slot.linkExcluded && slot.library &&
           slot.library != shlist_get_first(session->liblist);
}

bool building::isVisualEntry(const char* entry) {
    const char letter = extensionLetter(entry);
    return letter == 'u' || letter == 'w';
}

int32_t building::beginMachineCode(obThis* session, KZ_BUILD_PARAMETERS* build) {
    auto setUp = compilerFunction<CM_GEN_EXE_SETUP>(session, "cm_gen_exe_setup");
    return setUp && setUp(session, build) ? 1 : reportCompiler(session, build);
}

int32_t building::writeMachineCode(obThis* session, KZ_BUILD_PARAMETERS* build, uint16_t groupId) {
    auto write = compilerFunction<CM_GEN_GROUP_CODE>(session, "cm_gen_group_code");
    return write && write(session, build, groupId) ? 1 : reportCompiler(session, build);
}

int32_t building::endMachineCode(obThis* session, KZ_BUILD_PARAMETERS* build, int32_t failed) {
    auto finish = compilerFunction<CM_GEN_FINISH_UP>(session, "cm_gen_finish_up");
    return finish && finish(session, build, failed) ? 1 : reportCompiler(session, build);
}
