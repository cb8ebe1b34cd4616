// The dialogs of objects: not there yet.

#include "toolkit/embedding.h"

uint32_t OleUIPasteSpecial(OLEUIPASTESPECIAL*) {
    return OLEUI_CANCEL;
}
uint32_t OleUIEditLinks(HWND, IOleUILinkContainer*, uint32_t) {
    return OLEUI_CANCEL;
}
bool OleUIUpdateLinks(IOleUILinkContainer*, HWND, const char16_t*, uint32_t) {
    return false;
}
HRESULT OleCreatePropertyFrame(HWND, const char16_t*, uint32_t, IUnknown* const*, uint32_t, const GUID*, LCID) {
    return E_NOTIMPL;
}
