// The table of editors. Scripts can hand in any number, so all are looked up.

#include <mutex>
#include <unordered_map>

#include "editor.h"
#include "platform/lasting.h"

namespace richtext::editors {

namespace {

struct Table {
    std::mutex lock;
    std::unordered_map<uint32_t, Held> editors;
};

Table& table() {
    return platform::lasting<Table>();
}

}   // namespace

void attach(uint32_t windowOrObject, Held editor) {
    const std::lock_guard guard(table().lock);
    table().editors[windowOrObject].swap(editor);   // the old one goes without the lock
}

void detach(uint32_t windowOrObject) {
    Held gone;
    const std::lock_guard guard(table().lock);
    const auto found = table().editors.find(windowOrObject);
    if (found == table().editors.end()) return;
    gone.swap(found->second);
    table().editors.erase(found);
}

Held find(uint32_t windowOrObject) {
    const std::lock_guard guard(table().lock);
    const auto found = table().editors.find(windowOrObject);
    return found == table().editors.end() ? Held() : found->second;
}

}   // namespace richtext::editors
