// The numbers by which the run time and scripts name presentations: windows, objects without one, children, and their parts.
//
// Scripts can hand in any number, so all are looked up here. The table holds each presentation until `forget`.

#pragma once

#include <string>

#include "presentation.h"

namespace presentation::handles {

uint32_t add(const Held& presentation);               // its object's number, which it keeps
void attach(HWND window, const Held& presentation);   // both numbers lead to it from now on
void detach(HWND window);
void forget(uint32_t object);
Held find(uint32_t windowOrObject);   // empty for none
HWND windowAround(HWND control);      // of a presentation, or that itself; 0 for none

// A part that scripts have an object for: `store.Parts.total.format`. It doesn't hold the presentation.
struct PartAccess {
    std::weak_ptr<Presentation> presentation;
    std::string path;   // "" for the whole, then "total", "total.font" …
};
uint32_t addPart(PartAccess part);
PartAccess findPart(uint32_t number);   // without a presentation for none
void forgetPart(uint32_t number);

}   // namespace presentation::handles
