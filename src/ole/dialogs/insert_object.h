// The dialog "Insert Object": a new document, one from a file, or a control (insert_object.cpp and a source for each page).
//
// Beside it stand the class browser (class_browser.h), lists of what is registered (class_walk.h) and "Change Icon" (change_icon.h).

#pragma once

#include <string>
#include <vector>

#include "platform/types.h"
#include "velmorandine/com.h"

inline constexpr uint32_t insert_page_control = 1, insert_page_new = 2, insert_page_file = 4;
inline constexpr int32_t insert_chosen = 1, insert_cancelled = 2;

struct KZROI_OLEUIINSERTOBJECT {
    HWND owner = 0;
    uint32_t pages = insert_page_control | insert_page_new | insert_page_file;
    std::vector<GUID> excluded;   // classes that aren't offered
    uint32_t help = 0;            // not 0: the pages have a Help button

    // What is chosen at the start, and in the end.
    bool isNew = true, isFile = false, isControl = false;
    bool isLink = false, showsIcon = false;
    GUID classId = {};
    std::string file;
    HGLOBAL icon = 0;   // a METAFILEPICT for the caller; 0 for none
};

// `insert_chosen`, `insert_cancelled`, or another number for a failure.
int32_t KZROI_UIInsertObject(KZROI_OLEUIINSERTOBJECT* dialog);
