/*
 * Builds the tree from the reader's records and tells which script class shows each node. `read`
 * keeps the running nodes on a stack: what begins becomes a part of the uppermost one, and an end
 * takes that one off. Statements of SQL have a stack of their own, as they are leaves. Nodes are
 * owned by their parent's list, and the stacks' bare pointers stay valid while those lists grow.
 */
#include "debug/tracing/trace_tree.h"

#include <iterator>

#include "class_fields.h"
#include "foundation/process/trace.h"

using namespace tracing;

ob_class_hndl TreeNode::scriptClass() const {
    switch (record.kind) {
    case trace_routine: return system_classes::TraceTreeRoutine::class_code;
    case trace_line: return system_classes::TraceTreeLine::class_code;
    case trace_sql: return system_classes::TraceTreeESQL::class_code;
    case trace_create:
    case trace_destroy: return system_classes::TraceTreeObject::class_code;
    case trace_user: return system_classes::TraceTreeUser::class_code;
    case trace_error: return system_classes::TraceTreeError::class_code;
    case trace_label:   // no node has one
    case trace_collection: break;
    }
    return system_classes::TraceTreeGarbageCollect::class_code;
}

bool TreeNode::hasParts() const {
    // `read` puts only these kinds on its stack, so no other node gets parts.
    return record.kind == trace_routine || record.kind == trace_collection || record.kind == trace_create ||
           record.kind == trace_destroy;
}

bool TreeNode::endsWith(const Record& exit) {
    if (exit.kind != record.kind) return false;
    // For objects and collections the kind alone decides. An end that is a marker fits whichever
    // routine is open.
    if (record.kind != trace_routine || exit.isOfMarker()) return true;
    if (!record.isOfMarker()) return exit.group == record.group && exit.type == record.type && exit.row == record.row;
    record.group = exit.group;
    record.type = exit.type;
    record.row = exit.row;
    record.value = exit.value;
    return true;
}

// Damaged nesting loses what is open there, and all goes on with the next record.
int32_t TraceTree::read(Progress& progress) {
    const TraceBlock traced(session()->trace_ctx, 401, "TraceTree::accumulateTreeData");
    std::vector<TreeNode*> open, statements;   // what runs within a statement of SQL stands after it
    while (std::optional<Record> record = next(progress)) {
        if (record->kind == trace_label) {   // with the trace, all ends for it
            // Nodes still open get the label's time as their end, since their own end won't be
            // matched any more.
            for (TreeNode* node : open) node->ended = record->time;
            open.clear();
            continue;
        }
        if (record->phase == trace_end) {
            if (record->kind == trace_sql) {
                if (!statements.empty()) statements.back()->ended = record->time, statements.pop_back();
                continue;
            }
            // An end whose beginning was dropped or not recorded is passed over.
            if (open.empty()) continue;
            if (!open.back()->endsWith(*record)) {
                TRACE(0, "Consistency error in trace file\n");
                // If A and B are open and the end of A comes before that of B, both keep an end of
                // 0, and the next record becomes an uppermost node.
                open.clear();
                continue;
            }
            open.back()->ended = record->time;
            open.pop_back();
            continue;
        }
        TreeNode* parent = open.empty() ? nullptr : open.back();
        auto& siblings = parent ? parent->parts : nodes_;
        siblings.push_back(std::make_unique<TreeNode>(*this, parent, std::move(*record)));
        TreeNode& made = *siblings.back();
        if (made.record.kind == trace_sql)
            statements.push_back(&made);
        else if (made.hasParts() && made.record.phase == trace_begin)
            open.push_back(&made);
    }
    if (!open.empty()) TRACE(0, "Fell off end of trace file\n");
    return done;
}

// Destroying nested nodes directly would recurse once for each level and could exhaust the stack.
// Here each node hands its parts to `left` before it goes, so it dies without any.
void TraceTree::free(std::vector<std::unique_ptr<TreeNode>>& nodes) {
    std::vector<std::unique_ptr<TreeNode>> left = std::move(nodes);
    while (!left.empty()) {
        const std::unique_ptr<TreeNode> last = std::move(left.back());
        left.pop_back();
        std::move(last->parts.begin(), last->parts.end(), std::back_inserter(left));
        last->parts.clear();
    }
}
