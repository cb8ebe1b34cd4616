// When the pointer rests on a label that doesn't fit into the window, a tip shows all of it.

#include "controls/classes.h"
#include "controls/tooltip.h"
#include "controls/views/tree_control.h"

using namespace platform;

namespace views {

// Shows a whole label in a tooltip when the pointer is on one that sticks out of the window at
// either side. tellTip lets moveTip change the tool when the pointer comes to another such label,
// then relays the message to the tip window; when that asks for the text, answerTip hands it over.
// tipped_ names the item that the tool stands for, 0 for none.
void TreeView::tellTip(uint32_t message, uintptr_t word, intptr_t value) {
    if (has(TVS_NOTOOLTIPS)) return moveTip(0);
    if (message == WM_MOUSEMOVE) {
        TVHITTESTINFO test{pointOf(value)};
        TreeItem* item = hit(test);
        const bool isLabel = item && test.flags & TVHT_ONITEMLABEL && !editor_;
        const RECT label = isLabel ? labelPlace(*item) : RECT{};
        moveTip(isLabel && (label.left < 0 || label.right > client_.right) ? test.item : 0);
    }
    if (!tip_) return;
    const MSG relayed{window_, message, word, value, 0, {}};
    SendMessageA(tip_, TTM_RELAYEVENT, 0, reinterpret_cast<intptr_t>(&relayed));
}

void TreeView::moveTip(HTREEITEM handle) {
    if (handle == tipped_) return;
    if (!tip_)
        tip_ = CreateWindowExA(0, control_classes::tooltip, "", WS_POPUP | TTS_ALWAYSTIP | TTS_NOPREFIX, 0, 0, 0, 0,
                               window_, 0, nullptr, nullptr);
    // The exchange puts the old handle into the record, so the old tool is deleted before the new
    // one is added.
    TOOLINFOA tool{.window = window_, .id = std::exchange(tipped_, handle)};
    SendMessageA(tip_, TTM_DELTOOLA, 0, reinterpret_cast<intptr_t>(&tool));
    TreeItem* item = itemOf(handle);
    if (!item) return;
    tool.id = handle;
    tool.place = labelPlace(*item).within(client_);
    tool.text = LPSTR_TEXTCALLBACK;
    SendMessageA(tip_, TTM_ADDTOOLA, 0, reinterpret_cast<intptr_t>(&tool));
}

intptr_t TreeView::answerTip(NMHDR& header) {
    const TreeItem* item = itemOf(tipped_);
    if (header.code != TTN_NEEDTEXTA || !item) return 0;
    // Kept in a member because the pointer handed out must outlive this call.
    tipText_ = labelOf(*item);
    reinterpret_cast<NMTTDISPINFOA&>(header).text = tipText_.c_str();
    return 0;
}

}   // namespace views
