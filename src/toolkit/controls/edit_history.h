// What can be undone in an edit control: changes of the text, the newest last.
//
// A word that is typed is one change, and so are letters deleted one after the other: a page isn't gone for a slip at its end.

#pragma once

#include <cstddef>
#include <string>
#include <vector>

namespace platform::controls {

struct EditChange {
    size_t at = 0;
    std::string removed, inserted;
    size_t anchor = 0, caret = 0;   // the selection before
};

class EditHistory {
public:
    void add(EditChange change, bool isTyped);
    void endTyping() { isTyping_ = false; }   // the caret was moved: the next letter begins a new change
    void clear();

    // The change to be taken back, or to be made again; null when there is none.
    const EditChange* undo() { return done_ ? &changes_[--done_] : nullptr; }
    const EditChange* redo() { return done_ < changes_.size() ? &changes_[done_++] : nullptr; }
    bool canUndo() const { return done_ != 0; }

private:
    std::vector<EditChange> changes_;
    size_t done_ = 0;   // the changes from here on were undone
    bool isTyping_ = false;
};

}   // namespace platform::controls
