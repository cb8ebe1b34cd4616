// The menu bar that a window shares with an object in place: the window's pop-ups "File" and "Window", and between them the object's.
//
// The object makes the bar, lets the control insert what is the window's, shows it, and takes all of that back in the same way. The
// pop-ups belong to the window all the time. Which menu a command came from is the platform's business (`OleSetMenuDescriptor`).

#include <algorithm>

#include "ole/controls/control.h"
#include "ole/controls/site_calls.h"
#include "toolkit/menu.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"

using namespace ole;

namespace {

enum Group : uint8_t { group_file = 0, group_container = 2, group_window = 4 };

HWND sheetAreaOf(HWND frame) {
    for (HWND child = GetWindow(frame, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
        char name[16] = "";
        GetClassNameA(child, name, sizeof name);
        if (strcasecmp(name, "mdiclient") == 0) return child;
    }
    return 0;
}

}   // namespace

HRESULT KZROICONTROL::insertMenus(HMENU shared, OLEMENUGROUPWIDTHS* widths) {
    if (!widths || !IsMenu(shared)) return E_INVALIDARG;
    int32_t isMdi = 0, count = 0;
    askSite(*this, &IROIControlSite::IsMDI, &isMdi);
    std::vector<ROIMENUGROUP> groups;
    if (askSite(*this, &IROIControlSite::MenuGroupCount, &count) && count > 0) {
        groups.resize(static_cast<size_t>(count));
        if (!askSite(*this, &IROIControlSite::MenuGroups, groups.data())) groups.clear();
    }
    widths->widths[group_file] = widths->widths[group_container] = widths->widths[group_window] = 0;
    uint32_t position = 0;
    const auto insert = [&](MenuMerge merge) -> HMENU {
        const auto found =
            std::ranges::find_if(groups, [&](const ROIMENUGROUP& group) { return group.menu && group.merge == merge; });
        if (found == groups.end()) return 0;
        found->text[sizeof found->text - 1] = '\0';
        return InsertMenuA(shared, position++, MF_BYPOSITION | MF_POPUP | found->state, found->menu, found->text)
                   ? found->menu
                   : 0;
    };
    if (insert(merge_file)) widths->widths[group_file] = 1;
    inPlace.windowMenu = insert(merge_window);
    if (inPlace.windowMenu) ++widths->widths[isMdi ? group_window : group_container];
    inPlace.groups = std::move(groups);
    return S_OK;
}

// Without a menu and a descriptor the frame's own one comes back.
HRESULT KZROICONTROL::setMenu(HMENU shared, HOLEMENU descriptor, HWND window) {
    const bool isShown = shared || descriptor;
    if (!isShown && !inPlace.showsSharedMenu) return S_OK;
    int32_t isMdi = 0;
    HWND frame = 0;
    if (!askSite(*this, &IROIControlSite::IsMDI, &isMdi) || frameWindow(&frame)) return E_FAIL;
    const HWND area = isMdi ? sheetAreaOf(frame) : 0;
    if (isMdi && !area) return E_FAIL;

    HMENU menu = shared;
    bool isChanged = shared != 0;
    if (!isShown) {   // unless a script or another sheet has set another one since
        menu = std::exchange(inPlace.frameMenu, 0);
        isChanged = inPlace.sharedMenu && GetMenu(frame) == inPlace.sharedMenu && (!menu || IsMenu(menu));
        inPlace.sharedMenu = 0;
    } else if (shared) {
        if (!inPlace.showsSharedMenu) inPlace.frameMenu = GetMenu(frame);
        inPlace.sharedMenu = shared;
    }
    if (isChanged && area) SendMessageA(area, WM_MDISETMENU, menu, inPlace.windowMenu);
    if (isChanged && !(menu && area)) SetMenu(frame, menu);
    inPlace.showsSharedMenu = isShown;
    DrawMenuBar(frame);
    return OleSetMenuDescriptor(descriptor, frame, window);
}

HRESULT KZROICONTROL::removeMenus(HMENU shared) {
    if (!shared) return S_OK;
    if (!inPlace.groups) return E_FAIL;
    const auto isFrames = [&](HMENU menu) {
        return menu && std::ranges::find(*inPlace.groups, menu, &ROIMENUGROUP::menu) != inPlace.groups->end();
    };
    for (int32_t position = GetMenuItemCount(shared); position-- > 0;)
        if (isFrames(GetSubMenu(shared, position))) RemoveMenu(shared, static_cast<uint32_t>(position), MF_BYPOSITION);
    inPlace.groups.reset();
    return S_OK;
}
