// What a session has of other programs in its windows: a part of the session.

#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "objmgr/session/session_parts.h"
#include "toolkit/drawing.h"
#include "toolkit/message.h"

// The library entry that was read last, with the objects of many controls. They are made one after the other, and again when their window
// is opened again, so it is read once for all of them.
struct StoredObjects {
    std::string file, group;
    std::shared_ptr<const std::vector<uint8_t>> bytes;
};

struct SessionObjects {
    SessionObjects() = default;
    ~SessionObjects() { changePointer(0); }
    SessionObjects& operator=(SessionObjects&&) = delete;

    void changePointer(HICON own) {
        if (const HICON before = std::exchange(pointer, own)) DestroyIcon(before);
    }

    void controlEnds() {
        constexpr size_t most_kept = 16 << 20;
        if (--count == 0 && stored.bytes && stored.bytes->size() > most_kept) stored = {};
    }

    int32_t count = 0;   // of open controls that may hold something: without one nothing is to be done for any message
    HWND inPlace = 0;    // the control whose document is edited in place
    HWND presentation = 0;   // the one that has such a document
    bool isPressUnheard =
        false;   // what is typed elsewhere was refused: the control doesn't hear of the button's release either
    StoredObjects stored;
    HICON pointer = 0;   // while something is dragged
};
