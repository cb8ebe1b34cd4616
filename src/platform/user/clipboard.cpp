// The clipboard of this process: one block for each format. It is open for one thread at a time, and
// that thread's calls alone see it.

#include <map>

#include "platform/global.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/thread.h"
#include "platform/user.h"
#include "platform/within_memory.h"

using namespace platform;

namespace {

CRITICAL_SECTION clipboard_lock;   // guards these
uint32_t holder;                   // the thread that has it open, or 0

struct Contents : std::map<uint32_t, HGLOBAL> {};   // by format

Contents& contents() {
    return lasting<Contents>();
}

bool isOpenHere() {
    return holder == GetCurrentThreadId();
}

}   // namespace

int32_t OpenClipboard(HWND) {
    Locked guard(clipboard_lock);
    if (holder != 0 && !isOpenHere()) return 0;
    holder = GetCurrentThreadId();
    return 1;
}

int32_t EmptyClipboard() {
    Locked guard(clipboard_lock);
    if (!isOpenHere()) return 0;
    for (auto [format, block] : contents()) GlobalFree(block);
    contents().clear();
    return 1;
}

int32_t SetClipboardData(uint32_t format, HGLOBAL data) {
    return withinMemory(0, [&] {
        Locked guard(clipboard_lock);
        if (!isOpenHere() || !GlobalLock(data)) return 0;
        HGLOBAL& place = contents()[format];
        if (place != data) GlobalFree(place);
        place = data;
        return 1;
    });
}

HGLOBAL GetClipboardData(uint32_t format) {
    Locked guard(clipboard_lock);
    auto found = contents().find(format);
    return isOpenHere() && found != contents().end() ? found->second : 0;
}

int32_t CloseClipboard() {
    Locked guard(clipboard_lock);
    if (!isOpenHere()) return 0;
    holder = 0;
    return 1;
}
