// The browser of registered classes: a tree of their functions, events and properties, and of what the registry says of them.
//
// It stands on a tree view of the caller, which hands on TVN_ITEMEXPANDINGA. Each thread has one browser, for the tree that was loaded
// last. Items load what is below them when they are first expanded. What is selected can be had as script, to call it.

#pragma once

#include <string>

#include "controls/views/tree_view.h"

namespace ole {

inline constexpr uint32_t insertable_kind = 0x100, control_kind = 0x200, programmable_kind = 0x400;
inline constexpr uint32_t finds_class = 2;

// Shows a class in a dialog.
void browseClass(HWND owner, uint32_t kind, const std::string& classId);

}   // namespace ole

struct KZOLE_BROWSEREQUEST {
    uint32_t flags = 0;              // the kinds to show, and `finds_class`
    const char* classId = nullptr;   // this one alone, opened; null for all
};

// 0 or a status. `loader` must be 0. All items of the other tree, which may be 0, are deleted. Without a request all kinds are shown.
KZ_API int32_t KZROI_FindListLoadTree(HWND tree, HWND other, int32_t loader, const KZOLE_BROWSEREQUEST* request);
KZ_API int32_t KZROI_TreeViewExpand(HWND tree, intptr_t unused, const NMTREEVIEWA* notification);
KZ_API const char* KZROI_TreeViewGetPasteText(HWND tree,
                                              intptr_t unused);   // the browser's, until the next call; or null
KZ_API const char* KZROI_TreeViewFreePasteText();                 // null
KZ_API int32_t KZROI_TreeViewCleanup(HWND tree, intptr_t unused);
KZ_API void KZROI_TreeViewPrintIt(intptr_t unused, intptr_t unusedToo);   // does nothing
