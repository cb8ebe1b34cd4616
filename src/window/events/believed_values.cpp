#include "window/events/believed_values.h"

#include <algorithm>
#include <set>
#include <utility>

#include "controls/tabs/tab_control.h"
#include "controls/views/list_view.h"
#include "controls/views/tree_view.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/within_memory.h"
#include "toolkit/controls.h"
#include "toolkit/list_controls.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"

namespace {

thread_local intptr_t number_of_script = 0;

// Requests of the engines for rich text and for presentations.
constexpr uint32_t letter_selection = 3012, letter_line = 3028, letter_format = 3119, presentation_child = 1355;

// Messages whose value is an address. Those of the first kind never come without one.
// clang-format off
constexpr uint32_t with_record[] = {
    WM_CREATE, WM_GETMINMAXINFO, WM_WINDOWPOSCHANGING, WM_WINDOWPOSCHANGED, WM_NOTIFY, WM_NCCREATE, WM_NCCALCSIZE,
    EM_GETRECT, EM_REPLACESEL, EM_GETLINE, CB_GETDROPPEDCONTROLRECT, LB_GETITEMRECT, WM_MDICREATE,
    letter_selection, letter_format,
};
constexpr uint32_t with_address_or_null[] = {
    WM_SETTEXT, WM_GETTEXT, WM_GETDLGCODE, EM_SETRECT, EM_SETRECTNP, EM_SETTABSTOPS, CB_ADDSTRING, CB_GETLBTEXT,
    CB_INSERTSTRING, CB_FINDSTRING, CB_SELECTSTRING, CB_FINDSTRINGEXACT, LB_ADDSTRING, LB_INSERTSTRING, LB_GETTEXT,
    LB_SELECTSTRING, LB_FINDSTRING, LB_GETSELITEMS, LB_SETTABSTOPS, LB_FINDSTRINGEXACT, LVM_GETITEMA, LVM_SETITEMA,
    LVM_INSERTITEMA, LVM_FINDITEMA, LVM_GETITEMRECT, LVM_GETITEMPOSITION, LVM_GETSTRINGWIDTHA, LVM_HITTEST,
    LVM_GETCOLUMNA, LVM_SETCOLUMNA, LVM_INSERTCOLUMNA, LVM_GETVIEWRECT, LVM_GETORIGIN, LVM_SETITEMSTATE,
    LVM_GETITEMTEXTA, LVM_SETITEMTEXTA, LVM_SORTITEMS, LVM_SETITEMPOSITION32, LVM_GETISEARCHSTRINGA,
    LVM_SORTBYRECORD, TVM_INSERTITEMA, TVM_GETITEMRECT, TVM_GETITEMA, TVM_SETITEMA, TVM_HITTEST, TVM_SORTCHILDRENCB,
    TVM_GETISEARCHSTRINGA, TCM_GETITEMA, TCM_SETITEMA, TCM_INSERTITEMA, TCM_GETITEMRECT, TCM_HITTEST,
    TCM_ADJUSTRECT, LVM_SETIMAGELIST, TVM_SETIMAGELIST, TCM_SETIMAGELIST, EM_GETSEL, CB_GETEDITSEL,
    WM_MDIGETACTIVE, letter_line, presentation_child,
};
// clang-format on

struct OwnValues {
    CRITICAL_SECTION lock;
    std::multiset<std::pair<uint32_t, intptr_t>> posted;
};

}   // namespace

bool believed_values::isAddress(intptr_t value) {
    if (!value || value == number_of_script) return false;
    const MSG* posted = platform::dispatchedMessage();
    return !posted || posted->value != value || platform::isPostedText(value);
}

bool believed_values::canBePassedOn(uint32_t message, intptr_t value) {
    if (std::ranges::count(with_record, message)) return isAddress(value);
    return !value || !std::ranges::count(with_address_or_null, message) || isAddress(value);
}

believed_values::NumberOfScript::NumberOfScript(intptr_t number) : outer_(std::exchange(number_of_script, number)) {}

believed_values::NumberOfScript::~NumberOfScript() {
    number_of_script = outer_;
}

bool believed_values::postOwn(HWND window, uint32_t message, intptr_t value) {
    return withinMemory(false, [&] {
        OwnValues& own = platform::lasting<OwnValues>();
        const Locked lock(own.lock);
        const auto place = own.posted.emplace(message, value);
        const bool isPosted = PostMessageA(window, message, 0, value) != 0;
        if (!isPosted) own.posted.erase(place);
        return isPosted;
    });
}

bool believed_values::takeOwn(uint32_t message, intptr_t value) {
    OwnValues& own = platform::lasting<OwnValues>();
    const Locked lock(own.lock);
    const auto found = own.posted.find({message, value});
    if (found == own.posted.end()) return false;
    own.posted.erase(found);
    return true;
}
