#include "objmgr/classes/named_rows.h"

#include <algorithm>

#include "objmgr/classes/prototypes.h"
#include "objmgr/session/session.h"
#include "objmgr/session/session_memory.h"

namespace classes {

NamedRows::NamedRows(obThis* session, ClassPlace place, const char* name) : session_(session) {
    const ob_class_entry* entry = entryOf(place);
    const uint32_t end = entry && entry->definition ? entry->definition->rowCount : 0;
    for (ClassPlace one : withAncestors(session, place)) {
        const ob_class_entry* declaring = entryOf(one);
        if (!declaring || !declaring->definition) break;
        for (uint16_t i = firstNamed(one.group, declaring, name); i != no_symbol;
             i = nextNamed(one.group, declaring, name, i))
            if (auto row = static_cast<uint16_t>(declaring->protoRecords[i].vtable_id); row < end) add(row);
    }
}

NamedRows::~NamedRows() {
    if (rows_ != few_) kzstg_fee(session_->heap, rows_);
}

// At its place, unless a descendant has put its own routine there.
void NamedRows::add(uint16_t row) {
    uint16_t* place = std::lower_bound(rows_, rows_ + count_, row);
    if (place != rows_ + count_ && *place == row) return;
    if (count_ == capacity_) {
        auto* more = newRecords<uint16_t>(session_, 2 * capacity_, session_->work_pool);
        if (!more) return;
        std::copy_n(rows_, count_, more);
        place = more + (place - rows_);
        if (rows_ != few_) kzstg_fee(session_->heap, rows_);
        rows_ = more;
        capacity_ *= 2;
    }
    std::copy_backward(place, rows_ + count_, rows_ + count_ + 1);
    *place = row;
    ++count_;
}

}   // namespace classes
