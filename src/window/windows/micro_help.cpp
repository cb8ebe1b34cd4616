// The line of help at the bottom of a frame: what the menu item or link under the pointer does, or what a script has to say.

#include <algorithm>
#include <string>

#include "controls/drawing_helpers.h"
#include "controls/fonts/fonts.h"
#include "foundation/process/attach.h"
#include "foundation/text/multibyte.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/resources.h"
#include "toolkit/contexts.h"
#include "toolkit/drawing.h"
#include "toolkit/layout_units.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/windows/opening.h"

using namespace system_classes;

namespace {

constexpr int32_t longest_text = 128;   // in characters

std::string usualText(obThis* session) {
    constexpr uint32_t ready = 310;
    const char* own = FN_FieldGetAppString(session, Application::DefaultMicroHelp);
    if (own && *own) return own;
    char text[2 * longest_text] = "";
    LoadStringA(ready, text, sizeof text);
    return text;
}

FN_CTLDATA* frameWithLine(HWND window) {   // null without one
    FN_CTLDATA* const frame = frameOf(window);
    return frame && windowStateOf(frame)->helpLineHeight ? frame : nullptr;
}

void drawText(const FN_CTLDATA& frame, HDC context, RECT place, const std::string& text) {
    constexpr uint32_t sunken = BDR_SUNKENOUTER;
    osDrawEdge3D(context, &place, sunken, BF_RECT);
    if (text.empty()) return;
    place = place.grownBy(-3, -1);
    const uint32_t side = frame.extendedStyle & WS_EX_RIGHT ? DT_RIGHT : DT_LEFT;
    DrawTextA(context, text.c_str(), -1, &place, DT_NOPREFIX | DT_SINGLELINE | side);
}

void paint(HWND line, HDC context) {
    FN_CTLDATA* frame = FN_CtlFromHwnd(GetParent(line));
    const WindowState* state = windowStateOf(frame);
    if (!state) return;
    const platform::WithObject font(context, state->helpLineFont);
    SetBkColor(context, GetSysColor(COLOR_BTNFACE));
    SetTextColor(context, GetSysColor(COLOR_BTNTEXT));
    const RECT place = platform::clientArea(line);
    BITMAP size{};
    if (const HBITMAP grip = IsZoomed(frame->window) ? 0 : platform::systemBitmap(OBM_SIZE)) {
        GetObjectA(grip, sizeof size, &size);
        BitBlt(context, place.right - size.width, place.bottom - size.height, size.width, size.height,
               platform::OnBitmap(grip), 0, 0, SRCCOPY);
        DeleteObject(grip);
    }
    drawText(*frame, context, {place.left, place.top + 2, place.right - size.width, place.bottom}, state->helpText);
}

}   // namespace

inline namespace application {

int32_t FN_MicroHelpCreate(obThis* session, FN_CTLDATA* frame, ob_obinst* sheetArea) {
    constexpr int32_t font_height = -11, more_than_text = 5;   // 8 points
    WindowState& state = stateOf<WindowState>(*frame);
    LOGFONTA font{.height = font_height};
    std::ranges::copy("MS Sans Serif", font.face);
    state.helpLineFont = shCreateFontIndirect(&font);
    state.helpLineHeight =
        platform::metricsOf(platform::Measuring(frame->window, state.helpLineFont)).height + more_than_text;
    ob_set_int_field(session, sheetArea, SheetArea::MicroHelpHeight,
                     FN_ConvertUnits(state.helpLineHeight, vertical_pixels_to_units));
    state.helpLine = CreateWindowExA(0, "FNHELP80", "", WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS | WS_CLIPCHILDREN, 0, 0,
                                     0, 0, frame->window, 0, process::libraryModule(), nullptr);
    FN_MicroHelpSet(frame->window, nullptr);
    return state.helpLineHeight;
}

int32_t FN_MicroHelpSet(HWND window, const char* text) {
    FN_CTLDATA* frame = frameWithLine(window);
    if (!frame) return -1;
    WindowState& state = stateOf<WindowState>(*frame);
    std::string wanted = text && *text ? text : usualText(frame->session);
    wanted.resize(std::min(wanted.size(), static_cast<size_t>(fmbsnbcnt(wanted.c_str(), longest_text))));
    if (wanted == state.helpText) return 1;
    state.helpText = wanted;
    SetWindowTextA(state.helpLine, wanted.c_str());
    RECT place = platform::clientArea(state.helpLine);
    place = {place.left + 3, place.top + 3, place.right - 3, place.bottom - 1};
    InvalidateRect(state.helpLine, &place, 1);
    UpdateWindow(state.helpLine);
    return 1;
}

void FN_MicroHelpLayout(obThis*, HWND window) {
    const WindowState* state = windowStateOf(window);
    if (!state || !state->helpLineHeight) return;
    const RECT inside = platform::clientArea(window);
    SetWindowPos(state->helpLine, 0, 0, inside.bottom - state->helpLineHeight, inside.width(), state->helpLineHeight,
                 SWP_NOACTIVATE | SWP_NOZORDER);
}

void FN_MicroHelpDestroy(obThis*, FN_CTLDATA* frame) {
    WindowState& state = stateOf<WindowState>(*frame);
    if (IsWindow(state.helpLine)) DestroyWindow(state.helpLine);
    if (state.helpLineFont) DeleteObject(state.helpLineFont);
    state.helpLine = state.helpLineFont = 0;
    state.helpLineHeight = 0;
    state.helpText.clear();
}

intptr_t FN_HelpWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_PAINT) {
        PAINTSTRUCT painting;
        paint(window, BeginPaint(window, &painting));
        EndPaint(window, &painting);
        return 0;
    }
    if (message >= WM_MOUSEMOVE && message <= WM_MBUTTONDBLCLK) {   // the frame takes them as its own
        POINT point{static_cast<int32_t>(value & 0xFFFF), static_cast<int32_t>(value >> 16 & 0xFFFF)};
        const HWND frame = GetParent(window);
        MapWindowPoints(window, frame, &point, 1);
        return SendMessageA(frame, message, word, (point.x & 0xFFFF) | (point.y & 0xFFFF) << 16);
    }
    return DefWindowProcA(window, message, word, value);
}

}   // namespace application
