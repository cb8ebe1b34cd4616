// Editing a label in its place: a field lies over it until it loses the focus.

#include <string>

#include "controls/views/items.h"
#include "controls/views/tree_control.h"
#include "toolkit/contexts.h"
#include "toolkit/input.h"
#include "toolkit/leaving.h"

using namespace platform;

namespace views {

namespace {

constexpr uint32_t editor_id = 1002;
constexpr int32_t editor_air = 20;   // to the right of the text

}   // namespace

HWND TreeView::edit(HTREEITEM handle) {
    TreeItem* item = itemOf(handle);
    if (!item || isDoomed(item)) return 0;
    endEdit(false);
    endSearch();
    if (item != selected_ && !select(handle, TVC_UNKNOWN, true)) return 0;
    if (itemOf(handle) != item) return 0;
    layOut();
    const RECT place = labelPlace(*item);
    const std::string label = labelOf(*item);
    const HWND editor =
        CreateWindowExA(0, "EDIT", label.c_str(), WS_CHILD | WS_BORDER | ES_AUTOHSCROLL, place.left, place.top - 2,
                        place.width() + editor_air, rowHeight_ + 4, window_, editor_id, nullptr, nullptr);
    if (!editor) return 0;
    SetWindowLongA(editor, GWL_WNDPROC, reinterpret_cast<intptr_t>(KZTreeEditProc));
    SendMessageA(editor, WM_SETFONT, fontOf(*item), 0);
    SendMessageA(editor, EM_SETSEL, 0, -1);
    SendMessageA(editor, EM_SCROLLCARET, 0, 0);
    editor_ = editor;
    edited_ = handle;
    editedAt_ = {place.left, place.top};
    NMTVDISPINFOA told{{}, recordOf(item, TVIF_TEXT)};
    if (notify(told.header, TVN_BEGINLABELEDITA) || editor_ != editor || itemOf(handle) != item) {
        if (editor_ == editor) editor_ = 0;
        DestroyWindow(editor);
        return 0;
    }
    repaint(item);
    ShowWindow(editor, SW_SHOW);
    SetFocus(editor);
    return editor_;
}

HTREEITEM TreeView::forgetEdit() {
    KillTimer(window_, edit_timer);
    return std::exchange(toEdit_, 0);
}

void TreeView::endEdit(bool cancel) {
    forgetEdit();
    const HWND editor = std::exchange(editor_, 0);   // first, since it is about to tell that it loses the focus
    if (!editor) return;
    const HTREEITEM edited = edited_;   // one that hears of the focus may edit another label
    std::string text = controls::textOf(editor);
    const bool hadFocus = GetFocus() == editor;
    if (hadFocus && !isEnding_) SetFocus(window_);
    DestroyWindow(editor);
    TreeItem* item = itemOf(edited);
    if (!item) return;
    repaint(item);
    NMTVDISPINFOA told{{}, recordOf(item, TVIF_TEXT)};
    told.item.text = cancel ? nullptr : text.data();
    notify(told.header, TVN_ENDLABELEDITA);
}

void TreeView::moveEditor() {   // the item stays in view while others come and go
    TreeItem* item = editor_ ? itemOf(edited_) : nullptr;
    if (!item || !TreeItems::isShown(item)) return;
    const RECT label = labelPlace(*item);
    if (editedAt_ == POINT{label.left, label.top}) return;
    makeVisible(edited_);
    fitEditor();
}

void TreeView::fitEditor() {   // to its text
    TreeItem* item = itemOf(edited_);
    if (!item || !editor_ || !TreeItems::isShown(item)) return;   // it waits where it is for its branch to open
    const SIZE size = sizeOfLine(Measuring(editor_, fontOf(*item)), controls::textOf(editor_));
    const RECT label = labelPlace(*item);
    const int32_t width = std::max(0, std::min(size.cx + editor_air, client_.right - label.left)),
                  top = label.top + (rowHeight_ - textHeight_) / 2 - 2;
    editedAt_ = {label.left, label.top};
    SetWindowPos(editor_, 0, label.left, top, width, textHeight_ + 4, SWP_NOCOPYBITS | SWP_NOACTIVATE | SWP_NOZORDER);
}

intptr_t TreeView::answerCommand(uintptr_t word, intptr_t value) {
    const auto both = static_cast<intptr_t>(word);
    if (lowHalf(both) == editor_id) {
        if (highHalf(both) == EN_KILLFOCUS) {
            if (!editor_ || static_cast<HWND>(value) != editor_) return 0;
            isEditInterrupted_ = isInterrupted(editor_, GetFocus());
            if (!isEditInterrupted_) PostMessageA(window_, TVM_ENDEDITLABELNOW, 0, value);
            return 0;
        }
        if (highHalf(both) == EN_UPDATE) fitEditor();
    }
    return SendMessageA(GetParent(window_), WM_COMMAND, word, value);
}

}   // namespace views

intptr_t KZTreeEditProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return views::answerLabelField(window, message, word, value, TVM_ENDEDITLABELNOW);
}
