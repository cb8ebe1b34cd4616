// What scripts ask of a trace's tree and its nodes. Without a tree, everything is null.

#include "class_fields.h"
#include "debug/tracing/trace_tree.h"
#include "objmgr/handlers/same_function.h"

using namespace sysfunc;
using namespace tracing;

namespace {

// For lists of parts, which may mix routines, lines, objects and others.
constexpr ob_class_hndl node_objects = system_classes::TraceTreeNode::class_code;

// Null when no node is bound; the functions below then give a null result.
TreeNode* current(obThis* session) {
    return bound_objects::current<TreeNode>(session);
}

// Gives the time with the ticks per second of the node's trace: at 10000000 per second, 25000000
// ticks are 2.5 seconds. A node whose end was not found gives an end of 0, not null.
int32_t giveTime(obThis* session, bool isEnd) {
    const TreeNode* node = current(session);
    return giveSeconds(session,
                       !node   ? 0
                       : isEnd ? node->ended
                               : node->record.time,
                       node ? node->model.ticksPerSecond() : 0, !node);
}

// `get` is called only with a node, so the functions passed in need no test for null.
template <class Get>
int32_t giveTextOf(obThis* session, Get get) {
    const TreeNode* node = current(session);
    return node ? giveText(session, get(node->record, node->model.names())) : giveNullText(session);
}

}   // namespace

// ---- the tree

SYSTEM_FUNCTION(trTree_SetTraceFileName) {
    // Only the kind of model is chosen here; `setModelFile` gets the means to make it.
    return setModelFile(session, count, []() -> Model* { return new TraceTree; });
}
SYSTEM_FUNCTION(trTree_BuildModel) {
    return buildModel(session, count, true);
}
// The shared function gets only the session, so whether a tree is bound is tested here first.
SYSTEM_FUNCTION(trTree_GetNumberOfActivities) {
    return bound_objects::current<TraceTree>(session) ? giveRecordCount(session) : giveLong(session, 0, true);
}
SYSTEM_FUNCTION(trTree_GetTraceFileName) {
    return bound_objects::current<TraceTree>(session) ? giveFileName(session) : giveNullText(session);
}
SYSTEM_FUNCTION(trTree_GetTraceApplicationName) {
    return bound_objects::current<TraceTree>(session) ? giveApplicationName(session) : giveNullText(session);
}

// Serves the tree and its nodes alike: a tree gives its uppermost nodes, a node its parts. Leaves
// give null, while a routine in which nothing happened has an empty list.
SYSTEM_FUNCTION(treeComposite_EntryList) {
    const TraceTree* tree = builtModel<TraceTree>(session);
    const TreeNode* node = tree ? nullptr : current(session);
    // The condition guards the function after it: with neither tree nor node, `node->parts` would
    // go through a null pointer.
    return giveParts(session, count, node_objects, tree || (node && node->hasParts()), [&](Arguments&) {
        std::vector<TreeNode*> parts;
        // The pointers are borrowed; the nodes stay with the tree.
        for (const auto& part : tree ? tree->nodes() : node->parts) parts.push_back(part.get());
        return parts;
    });
}

// ---- all nodes

SYSTEM_FUNCTION(treeNode_GetActivityType) {
    const TreeNode* node = current(session);
    return giveInteger(session, node ? static_cast<int32_t>(node->record.kind) : 0, !node);
}
SYSTEM_FUNCTION(treeNode_GetParentNode) {
    const TreeNode* node = current(session);
    TreeNode* parent = node ? node->parent : nullptr;
    // Null for an uppermost node as well as without a node.
    return giveObject(session, parent ? parent->scriptObject(session) : nullptr, root_class);
}

// ---- routines

SYSTEM_FUNCTION(treeRoutine_GetName) {
    return giveTextOf(session, [](const Record& record, Names& names) {
        // Plain, so an event has no "+" before its name; `treeRoutine_GetIsEvent` tells it apart.
        return names.signature(record.group, record.type, record.row, true);
    });
}
SYSTEM_FUNCTION(treeRoutine_GetClassName) {
    return giveTextOf(session, [](const Record& record, Names& names) {
        // Functions without an object give an empty text, not null.
        return record.type == class_of_functions ? "" : names.qualifiedClass(record.group, record.type);
    });
}
SYSTEM_FUNCTION(treeRoutine_GetLibraryName) {
    return giveTextOf(session, [](const Record& record, Names& names) {
        // Also empty for the system functions: 0x40B5 & 0xC000 is 0x4000, so `isOfSystem` includes
        // their class.
        return isOfSystem(record.type) ? "" : names.library(record.group);
    });
}
SYSTEM_FUNCTION(treeRoutine_GetIsEvent) {
    const TreeNode* node = current(session);
    // The model is reached through the node, so the node has to be tested first.
    const bool isEvent = node && node->model.names().isEvent(node->record.group, node->record.type, node->record.row);
    return giveBoolean(session, isEvent, !node);
}
SYSTEM_FUNCTION(treeRoutine_GetEnterTimerValue) {
    return giveTime(session, false);
}
SYSTEM_FUNCTION(treeRoutine_GetExitTimerValue) {
    return giveTime(session, true);
}
// `value` means something else for each kind. For a routine it is the object, and for one that
// began as a marker, that of the record which ended it.
SYSTEM_FUNCTION(treeRoutine_GetObjectId) {
    const TreeNode* node = current(session);
    return giveUnsignedLong(session, node ? node->record.value : 0, !node);
}

// ---- all others

SAME_FUNCTION(treeGC_GetEnterTimerValue, treeRoutine_GetEnterTimerValue);
// `giveTime` doesn't look at the kind, so one function does for all nodes with times.
SAME_FUNCTION(treeGC_GetExitTimerValue, treeRoutine_GetExitTimerValue);

// A line's number is kept in the same field as a routine's object.
SAME_FUNCTION(treeLine_GetLineNumber, treeRoutine_GetObjectId);
SAME_FUNCTION(treeLine_GetTimerValue, treeRoutine_GetEnterTimerValue);

SYSTEM_FUNCTION(treeObject_GetClassName) {
    return giveTextOf(
        session, [](const Record& record, Names& names) { return names.qualifiedClass(record.group, record.type); });
}
SAME_FUNCTION(treeObject_GetObjectId, treeRoutine_GetObjectId);
// Creation and destruction share one script class, and only the kind of the record tells them
// apart.
SYSTEM_FUNCTION(treeObject_GetIsCreate) {
    const TreeNode* node = current(session);
    return giveUnsignedLong(session, node && node->record.kind == trace_create, !node);
}
SAME_FUNCTION(treeObject_GetEnterTimerValue, treeRoutine_GetEnterTimerValue);
SAME_FUNCTION(treeObject_GetExitTimerValue, treeRoutine_GetExitTimerValue);

SYSTEM_FUNCTION(treeESQL_GetName) {
    // Here `value` is the opcode of the statement, and no names are looked up.
    return giveTextOf(session, [](const Record& record, Names&) { return std::string(nameOfStatement(record.value)); });
}
SAME_FUNCTION(treeESQL_GetEnterTimerValue, treeRoutine_GetEnterTimerValue);
// The end may be later than the beginning of the nodes after it, because what runs within a
// statement stands beside it, not below.
SAME_FUNCTION(treeESQL_GetExitTimerValue, treeRoutine_GetExitTimerValue);

SYSTEM_FUNCTION(treeUser_GetMessage) {
    return giveTextOf(session, [](const Record& record, Names&) { return record.text; });
}
SYSTEM_FUNCTION(treeUser_GetArgument) {
    const TreeNode* node = current(session);
    // Stored without a sign and given back with one: 0xFFFFFFFF becomes -1.
    return giveLong(session, node ? static_cast<int32_t>(node->record.value) : 0, !node);
}
SAME_FUNCTION(treeUser_GetTimerValue, treeRoutine_GetEnterTimerValue);
SAME_FUNCTION(treeError_GetMessage, treeUser_GetMessage);
// Errors are read like user messages, a number and then a text, so the severity is where the
// argument would be.
SAME_FUNCTION(treeError_GetSeverity, treeUser_GetArgument);
SAME_FUNCTION(treeError_GetTimerValue, treeRoutine_GetEnterTimerValue);
