// The clipboard of this process: one block for each format. It is open for one thread at a time, and
// that thread's calls alone see it. With a display its text is shared with all programs there: what was put in is offered
// when the clipboard is closed, and what others offer is fetched when somebody asks for text.

#include "toolkit/user/clipboard.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <utility>

#include "platform/code_page.h"
#include "platform/global.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/thread.h"
#include "platform/within_memory.h"
#include "toolkit/drawing.h"
#include "toolkit/message.h"
#include "toolkit/metafile.h"
#include "toolkit/presenter.h"
#include "toolkit/user.h"

using namespace platform;

namespace {

CRITICAL_SECTION clipboard_lock;   // guards the holder, the mark and the contents
uint32_t holder;                   // the thread that has it open, or 0
bool text_is_new;                  // and to be offered to other programs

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

void release(uint32_t format, HGLOBAL data) {
    if (format == CF_BITMAP) {
        DeleteObject(data);
        return;
    }
    const void* block = format == CF_METAFILEPICT ? GlobalLock(data) : nullptr;
    if (block && GlobalSize(data) >= sizeof(METAFILEPICT))
        DeleteMetaFile(static_cast<const METAFILEPICT*>(block)->metafile);
    if (block) GlobalUnlock(data);
    GlobalFree(data);
}

bool exists(uint32_t format, HGLOBAL data) {
    return format == CF_BITMAP ? GetObjectA(data, 0, nullptr) > 0 : GlobalLock(data) != nullptr;
}

bool isOpenHere() {
    return holder == GetCurrentThreadId();
}

// Lines end in LF for other programs, in CR LF here.
std::string textForOthers(HGLOBAL block) {
    const auto* bytes = static_cast<const char*>(GlobalLock(block));
    std::string text(bytes, strnlen(bytes, GlobalSize(block)));
    GlobalUnlock(block);
    std::erase(text, '\r');
    return inUtf8(text);
}

HGLOBAL blockOf(const std::string& textOfOthers) {
    std::string text;
    for (const char each : textOfOthers) {
        if (each == '\n' && !text.ends_with('\r')) text += '\r';
        text += each;
    }
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, static_cast<uint32_t>(text.size()) + 1);
    if (!block) return 0;
    std::memcpy(GlobalLock(block), text.c_str(), text.size() + 1);
    GlobalUnlock(block);
    return block;
}

void fetchTextOfOthers() {
    presenting::Presenter* display = presenting::presenter();
    if (!display) return;
    withinMemory(false, [&] {
        std::string text;
        const auto receive = [](const std::string& received, void* to) { *static_cast<std::string*>(to) = received; };
        if (!display->fetchText(receive, &text)) return false;   // ours is the newest
        Locked guard(clipboard_lock);
        for (auto [format, data] : contents()) release(format, data);
        contents().clear();
        if (!text.empty()) contents()[CF_TEXT] = blockOf(text);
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
    for (auto [format, data] : contents()) release(format, data);
    contents().clear();
    text_is_new = true;
    return 1;
}

int32_t SetClipboardData(uint32_t format, HGLOBAL data) {
    return withinMemory(0, [&] {
        Locked guard(clipboard_lock);
        if (!isOpenHere() || !exists(format, data)) return 0;
        HGLOBAL& place = contents()[format];
        if (place && place != data) release(format, place);
        place = data;
        text_is_new |= format == CF_TEXT;
        return 1;
    });
}

HGLOBAL GetClipboardData(uint32_t format) {
    {
        Locked guard(clipboard_lock);
        if (!isOpenHere()) return 0;
    }
    if (format == CF_TEXT && !text_is_new) fetchTextOfOthers();   // only the holder changes the mark
    Locked guard(clipboard_lock);
    return isOpenHere() ? contents().at(format) : 0;
}

std::vector<uint32_t> platform::clipboardFormats() {
    std::vector<uint32_t> formats;
    Locked guard(clipboard_lock);
    for (const auto& [format, data] : contents()) formats.push_back(format);
    return formats;
}

int32_t CloseClipboard() {
    Locked guard(clipboard_lock);
    if (!isOpenHere()) return 0;
    if (presenting::Presenter* display = text_is_new ? presenting::presenter() : nullptr)
        withinMemory(false, [&] {
            const HGLOBAL text = contents().at(CF_TEXT);
            display->offerText(text ? textForOthers(text) : std::string());
            return true;
        });
    text_is_new = false;
    holder = 0;
    return 1;
}
