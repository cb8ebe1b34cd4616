// Use in place, and links: not there yet.

#include "ole/controls/control.h"

namespace {

constexpr int32_t not_there = ole::not_implemented;

}   // namespace

int32_t KZROICONTROL::addVerbsToMenu(const ROIVERBMENUINFO&) {
    return not_there;
}
int32_t KZROICONTROL::select(const ROIVERBMENUINFO&) {
    return not_there;
}
int32_t KZROICONTROL::uiDeactivate() {
    return not_there;
}
int32_t KZROICONTROL::inPlaceDeactivate(bool) {
    return not_there;
}
int32_t KZROICONTROL::inPlaceWindowActivated(bool, bool) {
    return not_there;
}
int32_t KZROICONTROL::inPlaceResizeBorder(bool, const RECT&) {
    return not_there;
}
int32_t KZROICONTROL::inPlaceSetObjectRects(const RECT&, const RECT&) {
    return not_there;
}
bool KZROICONTROL::inPlaceTranslateAccel(const MSG&) {
    return false;
}
bool KZROICONTROL::pointInIPWindow(int32_t, int32_t) {
    return false;
}
int32_t KZROICONTROL::inPlaceWindow(HWND*) {
    return not_there;
}
HRESULT KZROICONTROL::canInPlaceActivate() {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::onInPlaceActivate() {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::onUIActivate() {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::windowContext(IOleInPlaceFrame**, IOleInPlaceUIWindow**, RECT*, RECT*, OLEINPLACEFRAMEINFO*) {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::onUIDeactivate() {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::onInPlaceDeactivate() {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::getBorder(bool, RECT*) {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::requestBorderSpace(bool, const BORDERWIDTHS*) {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::setBorderSpace(bool, const BORDERWIDTHS*) {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::setActiveObject(IOleInPlaceActiveObject*, const char16_t*) {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::insertMenus(HMENU, OLEMENUGROUPWIDTHS*) {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::setMenu(HMENU, HOLEMENU, HWND) {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::removeMenus(HMENU) {
    return E_NOTIMPL;
}
int32_t KZROICONTROL::setUpLink() {
    return not_there;
}
int32_t KZROICONTROL::updateLinksDialog() {
    return not_there;
}
HRESULT KZROICONTROL::setLinkUpdateOptions(uint32_t) {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::getLinkUpdateOptions(uint32_t*) {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::setLinkSource(const char16_t*, uint32_t, uint32_t*, bool) {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::getLinkSource(BSTR*, uint32_t*, BSTR*, BSTR*, int32_t*, int32_t*) {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::updateLink() {
    return E_NOTIMPL;
}
HRESULT KZROICONTROL::cancelLink() {
    return E_NOTIMPL;
}
