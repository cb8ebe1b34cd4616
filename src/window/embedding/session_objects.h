// What a session has of other programs in its windows: a part of the session.

#pragma once

#include <string>
#include <utility>
#include <vector>

#include "objmgr/session/session_parts.h"
#include "toolkit/drawing.h"
#include "toolkit/message.h"

// An entry of a library with objects of many controls. They are made one after the other, so it is read once for all of them.
struct StoredObjects {
    std::string library, group;
    std::vector<uint8_t> bytes;
};

struct SessionObjects {
    SessionObjects() = default;
    ~SessionObjects() { changePointer(0); }
    SessionObjects(const SessionObjects&) = delete;
    SessionObjects& operator=(const SessionObjects&) = delete;

    void changePointer(HICON own) {
        if (const HICON before = std::exchange(pointer, own)) DestroyIcon(before);
    }

    int32_t count = 0;   // of open controls that may hold something: without one nothing is to be done for any message
    HWND inPlace = 0;    // the control whose document is edited in place
    HWND presentation = 0;   // the one that has such a document
    StoredObjects stored;    // until the last of them, or the last control, is done with
    HICON pointer = 0;       // while something is dragged
};
