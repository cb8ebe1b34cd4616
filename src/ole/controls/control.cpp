// Controls: not there yet.

#include "ole/controls/control.h"
#include "ole/controls/descriptors.h"
#include "ole/controls/sites.h"

namespace {

constexpr int32_t not_there = ole::not_implemented;

}   // namespace

KZROICONTROL::KZROICONTROL(const ROICONTROLCREATEINFO& info)
    : notify(info.notify), notifyData(info.notifyData), site(info.site.get()), session(info.session) {}
KZROICONTROL::~KZROICONTROL() = default;
int32_t KZROICONTROL::letGo() {
    const int32_t left = --references_;
    if (!left) delete this;
    return left;
}
int32_t KZROICONTROL::connectObject(bool) {
    return not_there;
}
int32_t KZROICONTROL::releaseObject() {
    return not_there;
}
int32_t KZROICONTROL::close(bool, bool*) {
    return not_there;
}
int32_t KZROICONTROL::clear(bool) {
    return not_there;
}
int32_t KZROICONTROL::activate(ROIACTIVATEINFO&) {
    return not_there;
}
int32_t KZROICONTROL::doVerb(int32_t) {
    return not_there;
}
int32_t KZROICONTROL::setHostNames() {
    return not_there;
}
int32_t KZROICONTROL::setDisplayType(int32_t) {
    return not_there;
}
int32_t KZROICONTROL::createDispatcher() {
    return not_there;
}
int32_t KZROICONTROL::updateDispatcher() {
    return not_there;
}
HRESULT KZROICONTROL::requestNewObjectLayout() {
    return E_NOTIMPL;
}
void KZROICONTROL::requestRepaint() {}
void KZROICONTROL::objectReplaced() {}
void KZROICONTROL::invalidate() {}
bool KZROICONTROL::isDesignMode() {
    return false;
}
int32_t KZROICONTROL::documentWindow(HWND*) {
    return not_there;
}
int32_t KZROICONTROL::controlWindow(HWND*) {
    return not_there;
}
int32_t KZROICONTROL::frameWindow(HWND*) {
    return not_there;
}
int32_t KZROICONTROL::rectangle(RECT*) {
    return not_there;
}
int32_t KZROICONTROL::scrolledRectangle(RECT*) {
    return not_there;
}
int32_t KZROICONTROL::clippingRectangle(RECT*) {
    return not_there;
}
int32_t KZROICONTROL::notifyParent(int32_t) {
    return not_there;
}
void KZROICONTROL::postNotify(int32_t) {}
bool KZROICONTROL::notifyOwner(int32_t) {
    return false;
}
int32_t KZROICONTROL::draw(const ROIDRAWINFO&) {
    return not_there;
}
void KZROICONTROL::resetIconCache() {}
void KZROICONTROL::adviseView() {}
int32_t KZROICONTROL::computeNaturalRectangle() {
    return not_there;
}
int32_t KZROICONTROL::pushExtent(bool) {
    return not_there;
}
int32_t KZROICONTROL::updateExtent(bool) {
    return not_there;
}
int32_t KZROICONTROL::siteRectangles(RECT*, RECT*) {
    return not_there;
}
int32_t KZROICONTROL::createNewStorage() {
    return not_there;
}
int32_t KZROICONTROL::insert(ROIINSERTINFO&) {
    return not_there;
}
int32_t KZROICONTROL::insertClass(const ROIINSERTCLASSINFO&) {
    return not_there;
}
int32_t KZROICONTROL::insertFromDialogResult(const KZROI_OLEUIINSERTOBJECT&, uint32_t) {
    return not_there;
}
int32_t KZROICONTROL::createFromData(IDataObject*, bool) {
    return not_there;
}
int32_t KZROICONTROL::setIcon(HGLOBAL) {
    return not_there;
}
int32_t KZROICONTROL::open(const ROIOPENINFO&) {
    return not_there;
}
int32_t KZROICONTROL::save(bool) {
    return not_there;
}
int32_t KZROICONTROL::saveInto(IStorage*, IOleObject*, bool) {
    return not_there;
}
int32_t KZROICONTROL::saveAs(const ROISAVEASINFO&) {
    return not_there;
}
int32_t KZROICONTROL::setBinary(const void*) {
    return not_there;
}
int32_t KZROICONTROL::getBinary(HGLOBAL*) {
    return not_there;
}
int32_t KZROICONTROL::dataObject(IDataObject**) {
    return not_there;
}
int32_t KZROICONTROL::classIdText(std::string*) {
    return not_there;
}
int32_t KZROICONTROL::canPaste(int32_t*) {
    return not_there;
}
int32_t KZROICONTROL::canPasteLink(int32_t*) {
    return not_there;
}
int32_t KZROICONTROL::canPasteSpecial(int32_t*) {
    return not_there;
}
int32_t KZROICONTROL::attributeChanged(int32_t) {
    return not_there;
}
int32_t KZROICONTROL::windowAttributeChanged(int32_t) {
    return not_there;
}
int32_t KZROICONTROL::displayAsDefault(bool) {
    return not_there;
}
int32_t KZROICONTROL::freezeEvents(bool) {
    return not_there;
}
bool KZROICONTROL::translateAccelerator(const MSG&) {
    return false;
}
namespace ole {
ObjectSite* newObjectSite(KZROICONTROL&) {
    return nullptr;
}
}   // namespace ole
HGLOBAL KZOLE_MakeObjectDescriptor(const GUID&, uint32_t, SIZE, POINT, uint32_t, const char16_t*, const char16_t*) {
    return 0;
}
HGLOBAL KZOLE_GetDataInFormat(IDataObject*, uint32_t, uint32_t, STGMEDIUM*) {
    return 0;
}
HGLOBAL KZOLE_GetObjectDescriptorData(IDataObject*, STGMEDIUM*, uint32_t*) {
    return 0;
}
HGLOBAL KZOLE_ObjectDescriptorFromOleObject(IUnknown*, const char16_t*, uint32_t, POINT, const SIZE*) {
    return 0;
}
uint32_t KZOLE_GetUserTypeOfClass(const GUID&, std::string*) {
    return 0;
}
int32_t KZOLE_SameRectSize(const RECT&, const RECT&) {
    return not_there;
}
