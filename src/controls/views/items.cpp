#include "controls/views/items.h"

#include "platform/text.h"
#include "toolkit/controls/edit.h"
#include "toolkit/input.h"

namespace views {

namespace {

// How many bytes `text` begins with that are `beginning`, but for case; npos when it begins otherwise.
size_t lengthOfBeginning(std::string_view text, std::string_view beginning) {
    size_t at = 0;
    for (size_t each = 0; each < beginning.size();) {
        if (at >= text.size()) return std::string_view::npos;
        const platform::Character own = platform::characterIn(text, at), other = platform::characterIn(beginning, each);
        if (own.code != other.code && platform::lowerCode(own.code) != platform::lowerCode(other.code))
            return std::string_view::npos;
        at += own.size;
        each += other.size;
    }
    return at;
}

}   // namespace

bool isSameText(std::string_view a, std::string_view b) {
    return lengthOfBeginning(a, b) == a.size();
}

bool beginsWith(std::string_view text, std::string_view beginning) {
    return lengthOfBeginning(text, beginning) != std::string_view::npos;
}

intptr_t answerLabelField(HWND field, uint32_t message, uintptr_t word, intptr_t value, uint32_t ending) {
    const HWND view = GetParent(field);
    const bool isReturn = word == VK_RETURN, isEscape = word == VK_ESCAPE;
    if ((isReturn || isEscape) && message == WM_GETDLGCODE) return DLGC_WANTALLKEYS;   // not for a dialog's buttons
    if (message == WM_SYSCHAR) {   // Alt+S is a button's, which is to find the new label
        SendMessageA(view, ending, 0, 0);
        return SendMessageA(view, message, word, value);
    }
    if (isReturn && (message == WM_KEYDOWN || message == WM_KEYUP || message == WM_CHAR)) {
        if (message != WM_KEYUP) SetFocus(view);   // that one may have answered a box before
        return 0;
    }
    if (isEscape && message == WM_KEYDOWN) {
        SendMessageA(view, ending, 1, 0);
        return 0;
    }
    return platform::controls::Edit::procedure(field, message, word, value);
}

}   // namespace views
