/*
 * Maps numbers to presentations and to their parts, in one table behind one lock. A presentation
 * can be in it twice, under its object number from add and under its window from attach; detach
 * removes the second entry, and forget both. Lookups give out copies, so callers work with them
 * after the lock is free.
 */
#include "handles.h"

#include <mutex>
#include <unordered_map>

#include "platform/lasting.h"
#include "toolkit/window.h"

namespace presentation::handles {

namespace {

// Windows have lower numbers, and addresses are higher.
constexpr uint32_t first_number = 0x30000000, last_number = 0x3FFFFFFF;

struct Table {
    std::mutex lock;
    std::unordered_map<uint32_t, Held> presentations;   // by object and by window
    std::unordered_map<uint32_t, PartAccess> parts;
    uint32_t last = first_number;

    // The caller must hold the lock. Objects and parts share the sequence, so a number never means
    // both. It counts on instead of reusing freed numbers, so an outdated one finds nothing until
    // the range wraps around.
    uint32_t newNumber() {
        do last = last == last_number ? first_number : last + 1;
        while (presentations.count(last) || parts.count(last));
        return last;
    }
};

Table& table() {
    return platform::lasting<Table>();
}

}   // namespace

uint32_t add(const Held& presentation) {
    const std::lock_guard guard(table().lock);
    const uint32_t number = table().newNumber();
    table().presentations.emplace(number, presentation);
    return presentation->object = number;
}

void attach(HWND window, const Held& presentation) {
    const std::lock_guard guard(table().lock);
    table().presentations[window] = presentation;
    presentation->window = window;
}

namespace {

// What goes may run code that looks something up, so it goes without the lock.
Held take(uint32_t number) {
    const std::lock_guard guard(table().lock);
    const auto found = table().presentations.find(number);
    if (found == table().presentations.end()) return {};
    // Moved out first, so that erase destroys only an empty Held and the presentation itself ends
    // with the caller's copy.
    Held presentation = std::move(found->second);
    table().presentations.erase(found);
    return presentation;
}

}   // namespace

// The object number, if there is one, still leads to the presentation.
void detach(HWND window) {
    const Held presentation = take(window);
    if (!presentation) return;
    presentation->window = 0;
    presentation->instance = nullptr;
}

void forget(uint32_t object) {
    const Held presentation = take(object);
    if (!presentation) return;
    presentation->instance = nullptr;
    // Otherwise the window's entry would go on holding it. The mutex can't be locked twice by one
    // thread, but take has already released it.
    if (presentation->window) detach(presentation->window);
}

HWND windowAround(HWND control) {
    while (control && !find(control)) control = GetParent(control);
    return control;
}

Held find(uint32_t windowOrObject) {
    if (!windowOrObject) return {};
    const std::lock_guard guard(table().lock);
    const auto found = table().presentations.find(windowOrObject);
    return found == table().presentations.end() ? Held() : found->second;
}

uint32_t addPart(PartAccess part) {
    const std::lock_guard guard(table().lock);
    const uint32_t number = table().newNumber();
    table().parts.emplace(number, std::move(part));
    return number;
}

// The presentation may have ended while its part is still listed, so the weak pointer has to be
// checked even for a known number.
PartAccess findPart(uint32_t number) {
    const std::lock_guard guard(table().lock);
    const auto found = table().parts.find(number);
    return found == table().parts.end() ? PartAccess() : found->second;
}

// An unknown number changes nothing. Erasing under the lock ends no presentation, as a part holds
// only a weak pointer.
void forgetPart(uint32_t number) {
    const std::lock_guard guard(table().lock);
    table().parts.erase(number);
}

}   // namespace presentation::handles
