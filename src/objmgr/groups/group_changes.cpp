// Saving, copying, renaming and replacing groups.

#include "objmgr/groups/group_changes.h"

#include <cstring>
#include <string>

#include "foundation/process/trace.h"
#include "foundation/text/multibyte.h"
#include "objmgr/calls/call_stack.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/routines.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/group_io.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/session/session_memory.h"

namespace {

constexpr int32_t trace_groups = 24;

bool isSame(const char* a, const char* b) {
    return compareTextNoCase(a, b) == 0;
}

OB_GROUP_SLOT* slotOf(obThis* session, uint32_t groupId) {
    return groupId < session->group_count ? session->groups + groupId : nullptr;
}

}   // namespace

// ---- saving

KZ_API int32_t ob_group_save(obThis* session, uint32_t groupId, const char* library, const char* comment) {
    OB_GROUP* group = groupOf(session, static_cast<uint16_t>(groupId));
    if (!group) return 0;
    TRACE(trace_groups, "Group : %s\n", group->nameText());
    const char* old = ob_get_group_lib(session, groupId);
    if (!old || !isSame(old, library)) ob_move_group(session, groupId, library);
    return ob_write_group_to_library(session, library, group->id, 1, comment) == status_done;
}

KZ_API int32_t ob_load_group_source(obThis* session, uint32_t groupId) {
    OB_GROUP* group = groupOf(session, static_cast<uint16_t>(groupId));
    OB_GROUP_SLOT* slot = slotOf(session, groupId);
    if (!group || !slot || !slot->reference) return 0;
    if (slot->hasSource) return 1;
    LoadLocked locked;   // the texts are the group's
    OB_GROUP_REF* reference = slot->reference;
    int32_t status = reference->hasSource
                         ? static_cast<int32_t>(status_done)
                         : ob_read_group_source(session, reference->library->name, reference->name, group);
    session->last_status = status;
    if (status) return 0;
    reference->hasSource = 1;
    slot->hasSource = 1;
    return 1;
}

// What is stored is what new sessions begin with.
KZ_API OB_LOOKUP* ob_copy_group_shrsym_data(obThis* session, OB_GROUP* group) {
    LoadLocked locked;
    OB_LOOKUP* stored = nullptr;
    if (ob_make_stored_variables(session, group, &stored)) return nullptr;
    ob_set_stored_variables(session, group, stored);
    return stored;
}
