// Clipboard and dragging of controls: not there yet.

#include "ole/controls/control.h"
#include "ole/controls/document_window.h"

namespace {

constexpr int32_t not_there = ole::not_implemented;

}   // namespace

int32_t KZROICONTROL::clipboardCut() {
    return not_there;
}
int32_t KZROICONTROL::clipboardCopy() {
    return not_there;
}
int32_t KZROICONTROL::clipboardPaste() {
    return not_there;
}
int32_t KZROICONTROL::clipboardPasteLink() {
    return not_there;
}
int32_t KZROICONTROL::clipboardPasteSpecial(const ROIPASTEINFO&) {
    return not_there;
}
int32_t KZROICONTROL::doDragDrop() {
    return not_there;
}
int32_t KZROICONTROL::isDropTargetChanged() {
    return not_there;
}

namespace ole {

int32_t enterDocumentWindow(HWND, KZROICONTROL&) {
    return not_implemented;
}
void leaveDocumentWindow(KZROICONTROL&) {}
platform::Counted<IOleContainer> containerOf(HWND) {
    return {};
}

}   // namespace ole
