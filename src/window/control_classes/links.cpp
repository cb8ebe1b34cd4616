#include "window/control_classes/links.h"

#include "toolkit/input.h"
#include "toolkit/window.h"
#include "window/windows/opening.h"

using namespace control_messages;

namespace {

constexpr uint32_t link_timer = 20;

HWND frameWithHelp(const FN_CTLDATA* control) {
    const HWND active = FN_RtActiveWnd(control->session);
    const WindowState* state = windowStateOf(active);
    return state && state->kind == window_frame && state->helpLine ? active : 0;
}

void showLink(HWND window) {
    FN_CTLDATA* control = FN_CtlFromHwnd(window);
    const char* link = linkOf(control);
    const HWND frame = link ? frameWithHelp(control) : 0;
    if (frame && SetTimer(window, link_timer, 500, nullptr)) FN_MicroHelpSet(frame, link);
}

void hideLink(HWND window) {
    FN_CTLDATA* control = FN_CtlFromHwnd(window);
    const char* link = linkOf(control);
    if (!link || !KillTimer(window, link_timer)) return;
    const HWND frame = frameWithHelp(control);
    const WindowState* state = frame ? windowStateOf(frame) : nullptr;
    if (state && state->helpText == link) FN_MicroHelpSet(frame, nullptr);
}

void hideLinkOutside(HWND window) {
    if (!platform::windowPlace(window).contains(platform::pointerPlace())) hideLink(window);
}

}   // namespace

const char* linkOf(FN_CTLDATA* control) {
    if (!control || !control->data) return nullptr;
    const char* link = control->type() == class_link_label     ? dataOf<LabelData>(*control).link
                       : control->type() == class_link_picture ? dataOf<PictureData>(*control).link
                                                               : nullptr;
    return link && *link ? link : nullptr;
}

bool followLink(const Message& message) {
    if (message.number == WM_MOUSEMOVE) showLink(message.window);
    if (message.number == WM_DESTROY) hideLink(message.window);
    if (message.number != WM_TIMER || message.word != link_timer) return false;
    hideLinkOutside(message.window);
    return true;
}
