// Objects of other programs: not there yet.

#include "toolkit/embedding.h"

HRESULT OleCreate(const GUID&, IOleClientSite*, IStorage*, IOleObject**) {
    return E_NOTIMPL;
}
HRESULT OleCreateFromFile(const char16_t*, IOleClientSite*, IStorage*, IOleObject**) {
    return E_NOTIMPL;
}
HRESULT OleCreateLink(const char16_t*, const char16_t*, IOleClientSite*, IStorage*, IOleObject**) {
    return E_NOTIMPL;
}
HRESULT OleCreateFromData(IDataObject*, IOleClientSite*, IStorage*, IOleObject**) {
    return E_NOTIMPL;
}
HRESULT OleCreateLinkFromData(IDataObject*, IOleClientSite*, IStorage*, IOleObject**) {
    return E_NOTIMPL;
}
HRESULT OleQueryCreateFromData(IDataObject*) {
    return E_NOTIMPL;
}
HRESULT OleQueryLinkFromData(IDataObject*) {
    return E_NOTIMPL;
}
HRESULT OleCreateDefaultHandler(const GUID&, IOleObject**) {
    return E_NOTIMPL;
}
HRESULT OleLoad(IStorage*, IOleClientSite*, IOleObject**) {
    return E_NOTIMPL;
}
HRESULT OleSave(IPersistStorage*, IStorage*, int32_t) {
    return E_NOTIMPL;
}
HRESULT GetClassFile(const char16_t*, GUID*) {
    return E_NOTIMPL;
}
HRESULT OleGetAutoConvert(const GUID&, GUID*) {
    return E_NOTIMPL;
}
HRESULT OleDoAutoConvert(IStorage*, GUID*) {
    return E_NOTIMPL;
}
HRESULT OleRegGetUserType(const GUID&, uint32_t, BSTR*) {
    return E_NOTIMPL;
}
HRESULT OleRegGetMiscStatus(const GUID&, uint32_t, uint32_t*) {
    return E_NOTIMPL;
}
HRESULT OleRun(IUnknown*) {
    return E_NOTIMPL;
}
int32_t OleIsRunning(IUnknown*) {
    return 0;
}
HRESULT OleLockRunning(IUnknown*, int32_t, int32_t) {
    return E_NOTIMPL;
}
HRESULT OleDraw(IUnknown*, uint32_t, HDC, const RECT*) {
    return E_NOTIMPL;
}
HGLOBAL OleGetIconOfClass(const GUID&, const char16_t*, int32_t) {
    return 0;
}
HGLOBAL OleGetIconOfFile(const char16_t*, int32_t) {
    return 0;
}
HGLOBAL OleMetafilePictFromIconAndLabel(HICON, const char16_t*, const char16_t*, uint32_t) {
    return 0;
}
void OleFreeMetafilePict(HGLOBAL) {}
void ReleaseStgMedium(STGMEDIUM*) {}
HRESULT OleDuplicateMedium(const STGMEDIUM*, uint32_t, STGMEDIUM*) {
    return E_NOTIMPL;
}
IEnumFORMATETC* OleFormatEnumerator(const FORMATETC*, uint32_t) {
    return nullptr;
}
HOLEMENU OleCreateMenuDescriptor(HMENU, const OLEMENUGROUPWIDTHS*) {
    return 0;
}
HRESULT OleDestroyMenuDescriptor(HOLEMENU) {
    return E_NOTIMPL;
}
HRESULT OleSetMenuDescriptor(HOLEMENU, HWND, HWND) {
    return E_NOTIMPL;
}
bool OleUIAddVerbMenu(IOleObject*, HMENU, uint32_t, uint32_t, uint32_t, HMENU*) {
    return false;
}
HRESULT OleCreatePropertyFrame(HWND, const char16_t*, uint32_t, IUnknown* const*, uint32_t, const GUID*, LCID) {
    return E_NOTIMPL;
}
uint32_t OleUIEditLinks(HWND, IOleUILinkContainer*, uint32_t) {
    return 0;
}
bool OleUIUpdateLinks(IOleUILinkContainer*, HWND, const char16_t*, uint32_t) {
    return false;
}
uint32_t OleUIPasteSpecial(OLEUIPASTESPECIAL*) {
    return 0;
}
namespace platform {
HGLOBAL makeObjectDescriptor(const ObjectDescriptor&) {
    return 0;
}
bool readObjectDescriptor(HGLOBAL, ObjectDescriptor*) {
    return false;
}
}   // namespace platform
