// A trace as a tree: what has happened within each routine, in its order.
//
// Routines, collections of garbage, and objects that are created or end have parts. Lines, statements of SQL, messages and
// errors are leaves.

#pragma once

#include "class_fields.h"
#include "debug/tracing/model.h"

namespace tracing {

struct TreeNode final : Node {
    TreeNode(Model& model, TreeNode* parent, Record&& record)
        : Node(model), parent(parent), record(std::move(record)) {}
    ob_class_hndl scriptClass() const override;

    bool hasParts() const;
    // Whether the record is the end of this one. A marker takes over what has ended it.
    bool endsWith(const Record& exit);

    TreeNode* const parent;   // null for the uppermost ones
    Record record;            // with which it began
    uint64_t ended = 0;
    std::vector<std::unique_ptr<TreeNode>> parts;
};

class TraceTree final : public Model {
public:
    ~TraceTree() override { free(nodes_); }
    ob_class_hndl scriptClass() const override { return system_classes::TraceTree::class_code; }
    const std::vector<std::unique_ptr<TreeNode>>& nodes() const { return nodes_; }

private:
    int32_t read(Progress& progress) override;
    static void free(std::vector<std::unique_ptr<TreeNode>>& nodes);   // however deep they go

    std::vector<std::unique_ptr<TreeNode>> nodes_;
};

}   // namespace tracing
