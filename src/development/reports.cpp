// Reports of what an application or an object uses, for development tools.

#include <cctype>
#include <cstdio>
#include <cstring>

#include "development/build.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/link.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_parts.h"
#include "sessions/lifetime.h"

namespace {

OB_REPORT* report(obThis* session, int32_t mode, const char* library, const char* entry) {
    if (!library || !entry) return nullptr;
    OB_REPORT* root = nullptr;
    partOf<BuildState>(session).resources = ob_new_resource_list(session);
    {
        const SessionMode reporting(session, mode);
        ob_unlink_all(session);
        if (OB_GROUP* group = ob_load_group(session, library, entry, group_unlocked, 0)) {
            root = ob_add_report(session, nullptr, ob_get_group_lib(session, group->id), entry, 0);
            if (root) ob_link_group_for_report(session, group, root);
        }
    }
    ob_end_build(session);
    return root;
}

}   // namespace

KZ_API OB_REPORT* ob_create_appl_report(obThis* session) {
    if (!session) return nullptr;
    return withinMemory<OB_REPORT*>(
        nullptr, [&] { return report(session, mode_report, session->appl_lib, session->appl_name); });
}

KZ_API OB_REPORT* ob_create_object_report(obThis* session, const char* library, const char* object,
                                          ob_class_hndl kind) {
    if (!session || !object) return nullptr;
    char* entry = ob_get_qualified_name(session, object, kind);
    const int32_t started = LMI_StartRuntimeSession(session, session->heap);   // its libraries stay open meanwhile
    OB_REPORT* root =
        withinMemory<OB_REPORT*>(nullptr, [&] { return report(session, mode_object_report, library, entry); });
    if (started == 0) LMI_StopRuntimeSession(session, session->heap);
    ob_free_memory(session, entry);
    return root;
}

KZ_API void ob_free_appl_report(obThis* session, OB_REPORT* report) {
    if (!report) return;
    for (auto* child : itemsOf<OB_REPORT>(report->children)) ob_free_appl_report(session, child);
    shlist_delete(report->children);
    ob_free_memory(session, report->object);
    ob_free_memory(session, report);
}
