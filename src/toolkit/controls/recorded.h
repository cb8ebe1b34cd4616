// A control with a record of its own. The window's first extra word has the record's address.
//
// A program may end the window while the control answers one of its messages. The record stays until the outermost answer
// is given.

#pragma once

#include "platform/near.h"
#include "platform/within_memory.h"
#include "toolkit/controls/control.h"
#include "toolkit/messages/after_click.h"

namespace platform::controls {

// `Record` derives from this, is made from the window and its CREATESTRUCTA, and has `answer(message, word, value)`.
template <class Record>
class Recorded {
public:
    static constexpr uint32_t extra_bytes = sizeof(Near<Record>);

    static Record* of(HWND window) {   // on the window's own thread
        if (last_.window != window)
            last_ = {window, nearPointer<Record>(static_cast<uint32_t>(GetWindowLongA(window, 0)))};
        return last_.record;
    }

    static intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        if (message == WM_NCCREATE) {
            const bool isMade = withinMemory(false, [&] {
                auto* record = new Record(window, *reinterpret_cast<const CREATESTRUCTA*>(value));
                SetWindowLongA(window, 0, nearAddress(record));
                last_ = {window, record};
                return true;
            });
            return isMade ? DefWindowProcA(window, message, word, value) : 0;
        }
        Record* record = of(window);
        if (!record) return DefWindowProcA(window, message, word, value);
        if (message == WM_NCDESTROY) {
            SetWindowLongA(window, 0, 0);
            last_ = {};
            record->isGone_ = true;
        }
        return use(*record,
                   [&] { return withinMemory(intptr_t{0}, [&] { return record->answer(message, word, value); }); });
    }

protected:
    Recorded() = default;
    ~Recorded() = default;

    // Keeps the record while `step` runs, which may end the window.
    template <class Step>
    static intptr_t use(Record& record, Step step) {
        ++record.uses_;
        const intptr_t answer = step();
        if (--record.uses_ == 0 && record.isGone_) delete &record;
        return answer;
    }

    // Before a timer's script changes what lies under the pointer (messages/after_click.h): `tellSeen` of the record tells what that is, and
    // `hasItem` whether one of that name is there, seen or not.
    static void keepSeen(HWND window) {
        const auto look = [window](const TellSeen& tell) {
            Record* const record = of(window);
            if (record) use(*record, [&] { return record->tellSeen(tell), 0; });
        };
        const auto hasLeft = [window](std::string_view name) {
            Record* const record = of(window);
            return !record || use(*record, [&] { return intptr_t{record->hasItem(name)}; });
        };
        keepAim(window, look, hasLeft);
    }

private:
    struct Last {   // most messages go to the same window as the one before
        HWND window = 0;
        Record* record = nullptr;
    };
    static inline constinit thread_local Last last_{};

    int32_t uses_ = 0;
    bool isGone_ = false;
};

}   // namespace platform::controls
