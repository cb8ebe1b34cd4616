// Controls that the window layer paints itself: labels, pictures, buttons with a picture, lists with pictures.
//
// They are windows of the system's classes with an "owner-drawn" style, so that the mouse and the keys work as everywhere. The
// window asks by WM_DRAWITEM. How states look is the platform's matter (toolkit/look.h); where text and picture stand is told here.

#include <span>
#include <string>

#include "controls/bitmap_colors.h"
#include "engine/presentation_engine.h"
#include "toolkit/look.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/lists/lists.h"
#include "window/pictures/control_pictures.h"
#include "window/pictures/drawing.h"
#include "window/pictures/resource_cache.h"
#include "window/presentations/graphs.h"

namespace {

constexpr int32_t button_edge = 3;   // around the content of a picture button
constexpr uint32_t border_of_own_color = 2;

bool isTransparent(uint32_t colorWord) {
    return colorWord & color_transparent;
}

COLORREF colorOr(uint32_t colorWord, int32_t usual) {   // for one that is transparent
    return isTransparent(colorWord) ? GetSysColor(usual) : FN_ColorFromWord(colorWord);
}

// Not while the control is only told that it was selected.
bool isToBePainted(const DRAWITEMSTRUCT& item) {
    return item.action != ODA_SELECT;
}

void drawFocus(const DRAWITEMSTRUCT& item, bool isShown, int32_t inset) {
    if (!isShown || !(item.state & ODS_FOCUS)) return;
    const RECT line = item.place.grownBy(-inset, -inset);
    DrawFocusRect(item.context, &line);
}

void drawMissing(const DRAWITEMSTRUCT& item) {
    const HPEN pen = CreatePen(PS_DOT, 1, GetSysColor(COLOR_WINDOWFRAME));
    const int32_t level = SaveDC(item.context);
    SelectObject(item.context, pen);
    SelectObject(item.context, GetStockObject(NULL_BRUSH));
    Rectangle(item.context, item.place.left, item.place.top, item.place.right, item.place.bottom);
    RestoreDC(item.context, level);
    DeleteObject(pen);
}

// ---- pictures ----------------------------------------------------------------------------------------------------------------

void drawPicture(FN_CTLDATA& control, const DRAWITEMSTRUCT& item) {
    const PictureData& data = dataOf<PictureData>(control);
    if (OS_PICTURE* image = stateOf<PictureState>(control).image) {
        if (data.usesSystemColors && image->bitmap) shBitmapColorMap3D(control.session->heap, nullptr, image->bitmap);
        drawImage(control, item.context, item.place.left, item.place.top);
    } else {
        drawMissing(item);
    }
    if (data.isInverted) InvertRect(item.context, &item.place);
    drawFocus(item, data.showsFocus, 1);
    startAnimation(control, false);
}

void drawGraph(FN_CTLDATA& control, const DRAWITEMSTRUCT& item) {
    if (const uint32_t graph = stateOf<GraphState>(control).graph)
        presentation_engine::entries().BGR_ShowGraph(graph, item.context, item.place.left, item.place.top,
                                                     item.place.right, item.place.bottom);
    else
        drawMissing(item);
    drawFocus(item, dataOf<GraphData>(control).settings.showsFocus, 1);
}

uint32_t buttonFormat(const PictureButtonData& data) {
    static constexpr uint32_t across[] = {DT_LEFT, DT_CENTER, DT_RIGHT};
    static constexpr uint32_t down[] = {DT_WORDBREAK, DT_SINGLELINE, DT_SINGLELINE | DT_VCENTER,
                                        DT_SINGLELINE | DT_BOTTOM};
    const auto choose = [](std::span<const uint32_t> from, int32_t index) {
        return from[index >= 0 && index < static_cast<int32_t>(from.size()) ? static_cast<size_t>(index) : 0];
    };
    return choose(across, data.horizontal) | choose(down, data.vertical);
}

void drawPictureButton(FN_CTLDATA& control, const DRAWITEMSTRUCT& item) {
    const PictureButtonData& data = dataOf<PictureButtonData>(control);
    const bool isEnabled = IsWindowEnabled(control.window), isPressed = item.state & ODS_SELECTED;
    const bool isDefault = stateOf<PictureState>(control).showsDefault && isEnabled;
    DrawFrameControl(item.context, &item.place, DFC_BUTTON,
                     DFCS_BUTTONPUSH | (isPressed ? DFCS_PUSHED : 0) | (isEnabled ? 0 : DFCS_INACTIVE));
    if (isDefault || item.state & ODS_FOCUS)
        platform::drawFieldEdge(item.context, item.place, item.state & ODS_FOCUS ? 2 : 1, platform::EdgeLook::focused,
                                true);

    const RECT content = item.place.grownBy(-button_edge, -button_edge).movedBy(isPressed, isPressed);
    const int32_t level = SaveDC(item.context);
    IntersectClipRect(item.context, content.left, content.top, content.right, content.bottom);
    if (OS_PICTURE* image = stateOf<PictureState>(control).image) {
        if (data.usesSystemColors && image->bitmap) shBitmapColorMap3D(control.session->heap, nullptr, image->bitmap);
        drawImage(control, item.context, content.left, content.top);
    }
    if (control.text && *control.text) {
        if (control.font) SelectObject(item.context, control.font);
        SetBkMode(item.context, TRANSPARENT);
        SetTextColor(item.context, GetSysColor(isEnabled ? COLOR_BTNTEXT : COLOR_GRAYTEXT));
        RECT place = content.grownBy(-2, -2);
        DrawTextA(item.context, control.text, -1, &place, buttonFormat(data));
    }
    RestoreDC(item.context, level);
    startAnimation(control, isPressed);
}

// ---- labels ------------------------------------------------------------------------------------------------------------------

void drawLabel(FN_CTLDATA& control, const DRAWITEMSTRUCT& item) {
    const LabelData& data = dataOf<LabelData>(control);
    const int32_t level = SaveDC(item.context);
    if (control.text && *control.text) {
        if (control.font) SelectObject(item.context, control.font);
        SetBkMode(item.context, TRANSPARENT);
        uint32_t format = DT_WORDBREAK | (data.alignment == 1 ? DT_CENTER : data.alignment == 2 ? DT_RIGHT : DT_LEFT);
        if (control.extendedStyle & WS_EX_RTLREADING) format |= DT_RTLREADING;
        const bool isGray = data.isEngravedDisabled && !IsWindowEnabled(control.window);
        SetTextColor(item.context, isGray ? GetSysColor(COLOR_GRAYTEXT) : colorOr(control.textColor, COLOR_WINDOWTEXT));
        RECT place = item.place;
        DrawTextA(item.context, control.text, -1, &place, format);
    }
    RestoreDC(item.context, level);
    DRAWITEMSTRUCT focus = item;
    if (item.action == ODA_FOCUS) focus.state |= ODS_FOCUS;   // drawn twice it is gone
    drawFocus(focus, data.showsFocus, 1);
}

// ---- lists with pictures -------------------------------------------------------------------------------------------------------

void drawListItem(FN_CTLDATA& control, const DRAWITEMSTRUCT& item) {
    constexpr uint32_t no_item = 0xFFFFFFFF;
    constexpr int32_t gap = 2;
    if (item.itemId != no_item) {
        const ListState& state = stateOf<ListState>(control);
        const ListMessages& messages = control.kind == kind_drop_down ? drop_down_messages : list_messages;
        const bool isRightToLeft = control.extendedStyle & WS_EX_RIGHT, isSelected = item.state & ODS_SELECTED;
        const bool isDisabled = item.state & ODS_DISABLED;
        const COLORREF ground = isSelected ? GetSysColor(COLOR_HIGHLIGHT)
                                : isDisabled && control.kind == kind_drop_down
                                    ? GetSysColor(COLOR_BTNFACE)
                                    : colorOr(control.backColor, COLOR_WINDOW);
        const COLORREF ink = isSelected   ? GetSysColor(COLOR_HIGHLIGHTTEXT)
                             : isDisabled ? GetSysColor(COLOR_GRAYTEXT)
                                          : colorOr(control.textColor, COLOR_WINDOWTEXT);
        const int32_t level = SaveDC(item.context);
        const HBRUSH brush = CreateSolidBrush(ground);
        FillRect(item.context, &item.place, brush);
        DeleteObject(brush);
        RECT text = item.place;
        if (state.images && item.itemData) {
            const int32_t x = isRightToLeft ? text.right - state.pictureWidth : text.left;
            KZImageList_Draw(state.images, static_cast<int32_t>(item.itemData) - 1, item.context, x,
                             text.top + (text.height() - state.pictureHeight) / 2, 1);
        }
        (isRightToLeft ? text.right : text.left) += (isRightToLeft ? -1 : 1) * (state.pictureWidth + gap);
        SetBkMode(item.context, TRANSPARENT);
        SetTextColor(item.context, ink);
        DrawTextA(item.context, textOfItem(control.window, messages, item.itemId).c_str(), -1, &text,
                  DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | (isRightToLeft ? DT_RIGHT | DT_RTLREADING : DT_LEFT));
        RestoreDC(item.context, level);
    }
    if (item.state & ODS_FOCUS) DrawFocusRect(item.context, &item.place);
}

}   // namespace

inline namespace application {

int32_t FN_OwnerDraw(obThis*, FN_CTLDATA* control, const DRAWITEMSTRUCT* item) {
    if (!control) return 0;
    switch (control->type) {
    case class_picture_list:
    case class_picture_drop_down_list: drawListItem(*control, *item); return 1;
    case class_picture_button: drawPictureButton(*control, *item); return 1;
    case class_picture_box:
    case class_link_picture:
        if (isToBePainted(*item)) drawPicture(*control, *item);
        return isToBePainted(*item);
    case class_graph:
        if (isToBePainted(*item)) drawGraph(*control, *item);
        return isToBePainted(*item);
    case class_label:
    case class_link_label:
        if (isToBePainted(*item)) drawLabel(*control, *item);
        return isToBePainted(*item);
    default: return 0;
    }
}

int32_t FN_OwnerDrawFromHwnd(const DRAWITEMSTRUCT* item) {
    FN_CTLDATA* control = item->controlType == ODT_MENU ? nullptr : FN_CtlFromHwnd(item->window);
    return control ? FN_OwnerDraw(control->session, control, item) : 0;
}

int32_t FN_MeasureItemCheck(HWND window, MEASUREITEMSTRUCT* item) {
    const FN_CTLDATA* control = FN_CtlFromHwnd(GetDlgItem(window, static_cast<int32_t>(item->controlId)));
    return control && (control->type == class_picture_drop_down_list || control->type == class_picture_list);
}

int32_t FN_DeleteItemRelease(const DELETEITEMSTRUCT* item) {
    const FN_CTLDATA* control = FN_CtlFromHwnd(item->window);
    return control && (control->type == class_picture_drop_down_list || control->type == class_picture_list);
}

void FN_StaticTextNCPaint(FN_CTLDATA* label) {
    if (label->border != border_of_own_color) return;
    RECT place{};
    GetWindowRect(label->window, &place);
    const HDC context = GetWindowDC(label->window);
    const HBRUSH brush = CreateSolidBrush(FN_ColorFromWord(dataOf<LabelData>(*label).borderColor));
    const RECT edge{0, 0, place.width(), place.height()};
    FrameRect(context, &edge, brush);
    DeleteObject(brush);
    ReleaseDC(label->window, context);
}

}   // namespace application
