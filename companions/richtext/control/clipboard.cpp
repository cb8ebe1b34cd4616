#include "control/clipboard.h"

#include <cstring>

#include "platform/global.h"
#include "rtf/rtf.h"
#include "toolkit/user.h"

namespace richtext {

namespace {

uint32_t rtfFormat() {
    static const uint32_t format = RegisterClipboardFormatA("Rich Text Format");
    return format;
}

void put(uint32_t format, std::string_view text) {
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, static_cast<uint32_t>(text.size() + 1));
    if (!block) return;
    std::memcpy(GlobalLock(block), text.data(), text.size());
    GlobalUnlock(block);
    if (!SetClipboardData(format, block)) GlobalFree(block);
}

std::string take(uint32_t format) {
    std::string text;
    const HGLOBAL block = GetClipboardData(format);
    if (const auto* bytes = static_cast<const char*>(block ? GlobalLock(block) : nullptr)) {
        text.assign(bytes, strnlen(bytes, GlobalSize(block)));
        GlobalUnlock(block);
    }
    return text;
}

}   // namespace

bool copySelection(const Editor& editor) {
    const Range range = editor.selection().range();
    if (range.isEmpty() || !OpenClipboard(editor.window)) return false;
    EmptyClipboard();
    put(CF_TEXT, editor.story().text(range));
    put(rtfFormat(), rtf::write(editor.story().copy(range)));
    CloseClipboard();
    return true;
}

bool pasteText(Editor& editor, std::string_view text) {
    if (text.empty()) return false;
    Document document;
    if (!rtf::read(text, document)) {
        editor.replaceSelection(text);
        return true;
    }
    const Story& body = document[Band::body];
    editor.insert(body.copy({{}, body.end()}));
    return true;
}

bool paste(Editor& editor) {
    if (!OpenClipboard(editor.window)) return false;
    const std::string plain = take(CF_TEXT);   // first, since another program's takes the place of all that was there
    const std::string rich = take(rtfFormat());
    CloseClipboard();
    return pasteText(editor, rich.empty() ? plain : rich);
}

}   // namespace richtext
