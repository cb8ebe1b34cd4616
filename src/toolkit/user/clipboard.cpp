// The clipboard of this process: one block for each format. It is open for one thread at a time, and
// that thread's calls alone see it. With a display its text is shared with all programs there: what was put in is offered
// when the clipboard is closed, and what others offer is fetched when somebody asks for text.

#include <cstring>
#include <map>
#include <string>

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

struct Contents : std::map<uint32_t, HGLOBAL> {};   // by format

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
    auto found = contents().find(format);
    return isOpenHere() && found != contents().end() ? found->second : 0;
}

int32_t CloseClipboard() {
    Locked guard(clipboard_lock);
    if (!isOpenHere()) return 0;
    if (presenting::Presenter* display = text_is_new ? presenting::presenter() : nullptr)
        withinMemory(false, [&] {
            const auto text = contents().find(CF_TEXT);
            display->offerText(text == contents().end() ? std::string() : textForOthers(text->second));
            return true;
        });
    text_is_new = false;
    holder = 0;
    return 1;
}
