// The rows of a tree, as they are seen.

#include "controls/views/tree_control.h"
#include "toolkit/contexts.h"
#include "toolkit/look.h"

using namespace platform;

namespace views {

namespace {

// Draws the tree's rows from the topmost one down, and makes the picture of an item that is
// dragged. paint brings layout and editor up to date, opens its context, settles the colours there
// and goes from row to row; drawRow then draws lines, label and pictures in that order. The text
// colour lives in the context, so drawLabel puts it back for the next row. Labels and pictures may
// have to be asked for, so paint and createDragImage look items up again by handle afterwards.
constexpr int32_t label_inset = 2, check_box = 13, branch_half = 8;

}   // namespace

void TreeView::paint(HDC given) {
    // The cast drops the upper 16 bits, so a window that was merely disabled or hidden doesn't
    // count as changed, while a flip of TVS_HASLINES (0x0002) does.
    if (static_cast<uint16_t>(styleOf(window_) ^ style_)) takeStyle();   // the lower half is the control's own
    hasOldPixels_ = false;   // scroll bars that change now are drawn at once
    layOut();
    moveEditor();
    hasOldPixels_ = false;
    const controls::Painting context(window_, given, font_);
    if (!redraws_) return;

    // The weakest colours come first: the system's, then what the parent sets in the context while
    // it handles the message (the brush it answers with isn't used), then the control's own, where
    // CLR_NONE means that none was set.
    SetTextColor(context, GetSysColor(COLOR_WINDOWTEXT));
    SetBkColor(context, GetSysColor(COLOR_WINDOW));
    SendMessageA(GetParent(window_), WM_CTLCOLOREDIT, context, static_cast<intptr_t>(window_));
    if (textColor_ != CLR_NONE) SetTextColor(context, textColor_);
    if (groundColor_ != CLR_NONE) SetBkColor(context, groundColor_);
    if (!IsWindowEnabled(window_)) {   // a colour that the program chose stays
        SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
        if (GetBkColor(context) == GetSysColor(COLOR_WINDOW)) SetBkColor(context, GetSysColor(COLOR_BTNFACE));
    }
    if (editor_) {
        // Without this hole in the clip region the ground and the rows would be painted over the
        // open editor.
        const RECT over = mapped(windowPlace(editor_), 0, window_);
        ExcludeClipRect(context, over.left, over.top, over.right, over.bottom);
    }
    RECT part;
    GetClipBox(context, &part);
    platform::fill(context, client_, GetBkColor(context));
    TreeItem* item = top_;
    // Rows outside the clip box are passed over. With rows of 16 and a box from 20 to 50, the row
    // at 0 is skipped, those at 16, 32 and 48 are drawn, and 64 ends the loop.
    for (int32_t top = 0; item && top < std::min(client_.bottom, part.bottom); top += rowHeight_) {
        // Taken before the row is drawn and kept as a handle, since this item and the next may be
        // gone afterwards; if the next one is, the loop ends.
        const HTREEITEM next = handleOf(items_.nextShown(item));
        if (top + rowHeight_ > part.top) drawRow(context, *item, top);
        item = itemOf(next);   // labels and pictures may be asked for, and the answer may change the tree
    }
}

void TreeView::drawRow(HDC context, TreeItem& item, int32_t top) {
    const int32_t left = labelLeft(item) - scrolledX_;
    const RECT row{0, top, client_.right, top + rowHeight_}, label{left, top, left + labelWidth(item), row.bottom};
    if (has(TVS_HASLINES)) drawBranches(context, item, top);
    // Must come before the pictures: with TVS_FULLROWSELECT the ground of a selected label can
    // fill the whole row and would cover them.
    drawLabel(context, item, row, label);
    drawPictures(context, item, left, top);
}

// A soft line leads from an item to its next sibling, along all that lies between them.
void TreeView::drawBranches(HDC context, const TreeItem& item, int32_t top) const {
    // Half the width of a picture, or of a level when there are no pictures: a width of 16 gives
    // 7, and scrolling by 10 makes it -3.
    const int32_t middle = ((images_ ? imageWidth_ : indent_) - 2) / 2 - scrolledX_;
    for (const TreeItem* each = items_.parentOf(&item); each; each = items_.parentOf(each)) {
        const int32_t x = columnOf(*each) + middle;
        if (!each->next || x < 0 || x >= client_.right) continue;
        platform::fillInSystemColor(context, {x, top, x + 1, top + rowHeight_}, COLOR_3DLIGHT);
    }
    if (!has(TVS_HASBUTTONS) || columnOf(item) < 0 || !hasChildren(item)) return;
    const int32_t x = columnOf(item) + middle;
    const RECT button{x - branch_half, top, x + branch_half + 1, top + rowHeight_};
    if (item.isExpanded())
        DrawFrameControl(context, &button, DFC_SCROLL, DFCS_SCROLLCOMBOBOX | DFCS_FLAT);
    else
        DrawFrameControl(context, &button, DFC_MENU, DFCS_MENUARROW);
}

void TreeView::drawPictures(HDC context, const TreeItem& item, int32_t left, int32_t top) const {
    const auto middle = [&](int32_t height) { return top + (rowHeight_ - height) / 2; };
    if (const auto state = static_cast<int32_t>(item.stateImage())) {
        // The state picture stands left of the item's own, which ends where the label begins: left
        // 60 and two widths of 16 give 28.
        const int32_t x = left - imageWidth_ - stateWidth_;
        if (states_) {
            KZImageList_Draw(states_, state, context, x, middle(state_.cy), ILD_TRANSPARENT);
        } else if (drawsChecks()) {
            const int32_t y = middle(check_box), inset = (state_.cx - check_box) / 2;
            const RECT box{x + inset, y, x + inset + check_box, y + check_box};
            DrawFrameControl(
                context, &box, DFC_BUTTON,
                DFCS_BUTTONCHECK | (state > 1 ? DFCS_CHECKED : 0) | (IsWindowEnabled(window_) ? 0 : DFCS_INACTIVE));
        }
    }
    if (!images_) return;
    const int32_t image = imageOf(item);
    if (image < 0) return;
    const bool isCut = item.state & TVIS_CUT;
    KZImageList_DrawEx(images_, image, context, left - imageWidth_, middle(image_.cy), 0, 0, CLR_NONE,
                       isCut ? CLR_NONE : CLR_DEFAULT,
                       ILD_TRANSPARENT | (isCut ? ILD_BLEND50 : 0) | (item.state & TVIS_OVERLAYMASK));
}

void TreeView::drawLabel(HDC context, TreeItem& item, const RECT& row, const RECT& label) {
    if (editor_ && item.handle == edited_) return;
    // A drop target is marked with or without the focus, the selection without it only under
    // TVS_SHOWSELALWAYS and then in the inactive colours; in a disabled window neither is marked.
    const bool isTarget = item.state & TVIS_DROPHILITED, isChosen = item.state & (TVIS_FOCUSED | TVIS_SELECTED),
               isBright = isTarget || hasFocus_,
               isShown = IsWindowEnabled(window_) && (isTarget || (isChosen && (hasFocus_ || has(TVS_SHOWSELALWAYS))));
    const COLORREF color = GetTextColor(context);
    if (isShown) {
        const bool isWhole = has(TVS_FULLROWSELECT) && !has(TVS_HASLINES);
        const int32_t ground = isBright ? COLOR_HIGHLIGHT : COLOR_INACTIVECAPTION;
        FillRect(context, isWhole ? &row : &label, GetSysColorBrush(ground));
        SetTextColor(context, GetSysColor(isBright ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
    } else if (item.handle == hot_) {
        SetTextColor(context, GetSysColor(COLOR_HIGHLIGHT));
    }
    const std::string_view text = labelOf(item);
    const HGDIOBJ font = SelectObject(context, fontOf(item));
    const int32_t x = label.left + label_inset, y = label.top + (rowHeight_ - textHeight_) / 2;
    SetBkMode(context, TRANSPARENT);
    TextOutA(context, x, y, text.data(), static_cast<int32_t>(text.size()));
    SelectObject(context, font);
    if (item.handle == hot_)
        platform::fill(context, {x, label.bottom - 2, label.right - label_inset, label.bottom - 1},
                       GetTextColor(context));
    SetTextColor(context, color);
    // A selected label shows by itself where the keys are.
    if (hasFocus_ && selected_ == &item && !isShown) DrawFocusRect(context, &label);
}

// Pictures and label in half their strength, to be moved over other windows.
KZ_BITMAPLIST* TreeView::createDragImage(HTREEITEM handle) {
    TreeItem* item = itemOf(handle);
    if (!item) return nullptr;
    const int32_t stateWidth = states_ ? stateWidthOf(*item) : 0, textLeft = stateWidth + imageWidth_;
    const SIZE size{textLeft + labelWidth(*item), rowHeight_};
    const int32_t image = images_ ? imageOf(*item) : -1;
    const std::string label = labelOf(*item);
    // The parent may have been asked for the picture or the label and may have deleted the item
    // meanwhile; draw still uses it below.
    if (itemOf(handle) != item) return nullptr;

    KZ_BITMAPLIST* list = KZImageList_Create(size.cx, size.cy, ILC_MASK, 1, 1);
    if (!list) return nullptr;
    KZImageList_SetBkColor(list, CLR_NONE);
    const HBITMAP color = CreateCompatibleBitmap(WindowContext(window_), size.cx, size.cy),
                  mask = CreateBitmap(size.cx, size.cy, 1, 1, nullptr);

    // Runs once for each bitmap. The colour one gets pictures and text on black; the mask starts
    // white, which is transparent, and what is drawn in black there becomes the opaque part.
    const auto draw = [&](HBITMAP on, uint32_t ground, uint32_t style, COLORREF shade, COLORREF ink) {
        const OnBitmap context(on);
        const WithObject font(context, fontOf(*item));
        PatBlt(context, 0, 0, size.cx, size.cy, ground);
        if (stateWidth)
            KZImageList_DrawEx(states_, static_cast<int32_t>(item->stateImage()), context, 0,
                               (rowHeight_ - state_.cy) / 2, 0, 0, shade, shade, style);
        if (image >= 0)
            KZImageList_DrawEx(images_, image, context, stateWidth, (rowHeight_ - image_.cy) / 2, 0, 0, shade, shade,
                               style);
        RECT box{textLeft, 0, size.cx, size.cy};
        SetBkMode(context, TRANSPARENT);
        SetTextColor(context, ink);
        DrawTextA(context, label.c_str(), static_cast<int32_t>(label.size()), &box,
                  DT_NOPREFIX | DT_SINGLELINE | DT_VCENTER | DT_CENTER);
    };
    const bool isDone = color && mask;
    if (isDone) {
        draw(color, BLACKNESS, ILD_BLEND50, 0, GetSysColor(COLOR_WINDOWTEXT));
        draw(mask, WHITENESS, ILD_MASK | ILD_BLEND50 | ILD_TRANSPARENT, CLR_NONE, 0);
    }
    if (!isDone || KZImageList_Add(list, color, mask) < 0) {
        KZImageList_Destroy(list);
        list = nullptr;
    }
    // Reached after success and failure alike; a bitmap that couldn't be created is null here,
    // which DeleteObject merely refuses.
    DeleteObject(color);
    DeleteObject(mask);
    return list;
}

}   // namespace views
