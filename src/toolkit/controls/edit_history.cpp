/*
 * Keeps the changes of a text in one list, in which done_ parts those that stand from those taken
 * back, and lets a typed change grow the last one as long as typing goes on.
 */
#include "toolkit/controls/edit_history.h"

#include <utility>

namespace platform::controls {

namespace {

constexpr size_t most_changes = 1000;

bool isBlank(char letter) {
    return letter == ' ' || letter == '\t' || letter == '\n';
}

// Adds a change that goes on where the last one ended.
bool join(EditChange& last, const EditChange& next) {
    if (next.removed.empty() && next.at == last.at + last.inserted.size() && !last.inserted.empty()) {
        if (isBlank(last.inserted.back()) && !isBlank(next.inserted[0])) return false;
        last.inserted += next.inserted;
        return true;
    }
    if (!last.inserted.empty() || !next.inserted.empty()) return false;
    if (next.at == last.at) {   // forward
        last.removed += next.removed;
        return true;
    }
    // Backwards: a byte removed at 4 and then one at 3 meet, as 3 + 1 == 4, so the later one goes
    // in front.
    if (next.at + next.removed.size() != last.at) return false;
    last.removed.insert(0, next.removed);
    last.at = next.at;
    return true;
}

}   // namespace

void EditHistory::add(EditChange change, bool isTyped) {
    // A new change drops whatever was undone, so back() below is the last one that stands.
    changes_.resize(done_);
    if (!(isTyped && isTyping_ && done_ && join(changes_.back(), change))) {
        if (changes_.size() == most_changes) changes_.erase(changes_.begin());
        changes_.push_back(std::move(change));
    }
    done_ = changes_.size();
    isTyping_ = isTyped;
}

void EditHistory::clear() {
    changes_.clear();
    done_ = 0;
    isTyping_ = false;
}

}   // namespace platform::controls
