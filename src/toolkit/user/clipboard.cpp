// The clipboard of this process: one block for each format. It is open for one thread at a time, and
// that thread's calls alone see it. With a display it is shared with all programs there (embedding/outside_types.h): what was put in
// is offered when the clipboard is closed, and what others offer is fetched when somebody asks for it.

#include "toolkit/user/clipboard.h"

#include <algorithm>
#include <utility>

#include "platform/global.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/thread.h"
#include "platform/within_memory.h"
#include "toolkit/drawing.h"
#include "toolkit/embedding.h"
#include "toolkit/embedding/outside_types.h"
#include "toolkit/message.h"
#include "toolkit/presenter.h"
#include "toolkit/user.h"

using namespace platform;
using presenting::Exchange;

namespace {

CRITICAL_SECTION clipboard_lock;   // guards the holder, the mark and the contents
uint32_t holder;                   // the thread that has it open, or 0
bool is_new;                       // what was put in is to be offered to other programs
bool is_of_others;                 // what is there was fetched from another program

struct Contents : std::vector<std::pair<uint32_t, HGLOBAL>> {   // formats with their data
    HGLOBAL& operator[](uint32_t format) {
        const auto found = std::ranges::find(*this, format, &value_type::first);
        return found == end() ? emplace_back(format, 0).second : found->second;
    }
    HGLOBAL at(uint32_t format) const {   // 0 for none
        const auto found = std::ranges::find(*this, format, &value_type::first);
        return found == end() ? 0 : found->second;
    }
};

Contents& contents() {
    return lasting<Contents>();
}

void empty() {
    for (auto [format, data] : contents()) releaseClipboardData(format, data);
    contents().clear();
}

bool exists(uint32_t format, HGLOBAL data) {
    return format == CF_BITMAP ? GetObjectA(data, 0, nullptr) > 0 : GlobalLock(data) != nullptr;
}

bool isOpenHere() {
    return holder == GetCurrentThreadId();
}

// What another program has copied since takes the place of ours, each format when somebody asks for it.
void fetchFromOthers(uint32_t format) {
    withinMemory(false, [&] {
        const auto fetched = embedding::fetchOfOthers(Exchange::clipboard, format);
        if (!fetched) return false;   // ours is the newest
        Locked guard(clipboard_lock);
        if (!std::exchange(is_of_others, true)) empty();
        HGLOBAL& place = contents()[format];
        if (place) releaseClipboardData(format, place);
        place = *fetched;
        return true;
    });
}

}   // namespace

uint32_t RegisterClipboardFormatA(const char* name) {
    return RegisterWindowMessageA(name);   // both are numbers for names, from the same range
}

int32_t OpenClipboard(HWND) {
    Locked guard(clipboard_lock);
    if (holder != 0 && !isOpenHere()) return 0;
    holder = GetCurrentThreadId();
    return 1;
}

int32_t EmptyClipboard() {
    Locked guard(clipboard_lock);
    if (!isOpenHere()) return 0;
    empty();
    is_new = true;
    is_of_others = false;
    return 1;
}

int32_t SetClipboardData(uint32_t format, HGLOBAL data) {
    return withinMemory(0, [&] {
        Locked guard(clipboard_lock);
        if (!isOpenHere() || !exists(format, data)) return 0;
        HGLOBAL& place = contents()[format];
        if (place && place != data) releaseClipboardData(format, place);
        place = data;
        is_new = true;
        is_of_others = false;
        return 1;
    });
}

HGLOBAL GetClipboardData(uint32_t format) {
    {
        Locked guard(clipboard_lock);
        if (!isOpenHere()) return 0;
    }
    if (!is_new) fetchFromOthers(format);   // only the holder changes the mark
    Locked guard(clipboard_lock);
    return isOpenHere() ? contents().at(format) : 0;
}

void platform::releaseClipboardData(uint32_t format, HGLOBAL data) {
    if (format == CF_BITMAP)
        DeleteObject(data);
    else if (format == CF_METAFILEPICT)
        OleFreeMetafilePict(data);
    else
        GlobalFree(data);
}

std::vector<uint32_t> platform::clipboardFormats() {
    if (!is_new)
        if (auto formats = embedding::formatsOfOthers(Exchange::clipboard)) return std::move(*formats);
    std::vector<uint32_t> formats;
    Locked guard(clipboard_lock);
    for (const auto& [format, data] : contents()) formats.push_back(format);
    return formats;
}

int32_t CloseClipboard() {
    Locked guard(clipboard_lock);
    if (!isOpenHere()) return 0;
    if (presenting::Presenter* display = is_new ? presenting::presenter() : nullptr)
        withinMemory(false, [&] {
            auto data = embedding::dataForOthers([](uint32_t format) { return contents().at(format); });
            if (const HGLOBAL picture = contents().at(CF_BITMAP)) data.push_back(embedding::pictureForOthers(picture));
            display->offer(Exchange::clipboard, data);
            return true;
        });
    is_new = false;
    holder = 0;
    return 1;
}
