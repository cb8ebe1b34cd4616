// What programs do with whole trees, by the messages of a tree view alone.

#include "controls/classes.h"
#include "controls/views/tree_control.h"

namespace {

intptr_t send(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return SendMessageA(window, message, word, value);
}

HTREEITEM next(HWND window, uintptr_t way, HTREEITEM item) {
    return static_cast<HTREEITEM>(send(window, TVM_GETNEXTITEM, way, item));
}

bool isOwn(HWND window) {   // not another control behind the same name
    return GetClassLongA(window, GCL_WNDPROC) == reinterpret_cast<intptr_t>(KZTreeProc);
}

bool isRoot(HTREEITEM item) {
    return !item || item == TVI_ROOT;
}

// An item with all that lies in it, or the whole tree, each before its children. `visit` may change what lies below it.
template <class Visit>
void forEachBelow(HWND window, HTREEITEM start, Visit visit) {
    HTREEITEM item = isRoot(start) ? next(window, TVGN_ROOT, 0) : start;
    while (item) {
        visit(item);
        HTREEITEM following = next(window, TVGN_CHILD, item);
        while (!following && item && item != start) {
            following = next(window, TVGN_NEXT, item);
            item = next(window, TVGN_PARENT, item);
        }
        item = following;
    }
}

}   // namespace

// The library's own control tells of every change. Another one tells only of the first time that an item is expanded, so here the
// parent hears of the others.
bool views::setExpanded(HWND window, HTREEITEM item, bool expanded) {
    TVITEMA asked{.mask = TVIF_STATE, .item = item, .stateMask = TVIS_EXPANDED | TVIS_EXPANDEDONCE};
    if (!send(window, TVM_GETITEMA, 0, reinterpret_cast<intptr_t>(&asked))) return false;
    if (expanded && asked.state & TVIS_EXPANDED) return true;
    const bool isFirst = expanded && !(asked.state & TVIS_EXPANDEDONCE);
    const bool tells = isFirst || isOwn(window);
    const uint32_t action = expanded ? TVE_EXPAND : TVE_COLLAPSE;
    NMTREEVIEWA told{{}, action, {}, asked, {}};
    const auto notify = [&](int32_t code) {
        if (tells) return intptr_t{0};
        told.header = {window, static_cast<uint32_t>(GetDlgCtrlID(window)), code};
        return send(GetParent(window), WM_NOTIFY, told.header.id, reinterpret_cast<intptr_t>(&told));
    };
    if (notify(TVN_ITEMEXPANDINGA) || !send(window, TVM_EXPAND, action, item)) return false;
    notify(TVN_ITEMEXPANDEDA);
    return true;
}

int32_t KZTreeView_GetLevel(HWND window, HTREEITEM item) {
    int32_t level = 0;
    while ((item = next(window, TVGN_PARENT, item))) ++level;
    return level;
}

intptr_t KZTreeView_ExpandAll(HWND window, HTREEITEM item) {
    if (isOwn(window))
        send(window, views::TVM_EXPANDALL, 0, isRoot(item) ? 0 : item);
    else
        forEachBelow(window, item, [&](HTREEITEM each) { views::setExpanded(window, each, true); });
    return isRoot(item) ? send(window, TVM_ENSUREVISIBLE, 0, next(window, TVGN_ROOT, 0)) : 0;
}

int32_t KZTreeView_SetIntegralHeight(HWND window) {
    const HTREEITEM top = next(window, TVGN_FIRSTVISIBLE, 0);
    const auto rows = static_cast<int32_t>(send(window, TVM_GETVISIBLECOUNT, 0, 0));
    if (!top) return 0;
    if (rows <= 0) return rows;
    RECT row{static_cast<int32_t>(top), 0, 0, 0};
    if (!send(window, TVM_GETITEMRECT, 0, reinterpret_cast<intptr_t>(&row))) return 0;
    const RECT place = platform::windowPlace(window), client = platform::clientArea(window);
    return SetWindowPos(window, 0, 0, 0, place.width(), rows * row.height() + place.height() - client.height(),
                        SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

intptr_t KZTreeView_SortAllCB(HWND window, const TVSORTCB* sort) {
    if (!sort) return 0;
    const auto sortBelow = [&](HTREEITEM parent) {
        const TVSORTCB each{parent, sort->compare, sort->value};
        return send(window, TVM_SORTCHILDRENCB, 0, reinterpret_cast<intptr_t>(&each));
    };
    const intptr_t answer = sortBelow(sort->parent);
    forEachBelow(window, sort->parent, [&](HTREEITEM each) {
        if (each != sort->parent) sortBelow(each);
    });
    return answer;
}
