/*
 * Shows one fixed dialog as a property page to a host that drives it through IPropertyPage.
 * Setting a site measures the dialog once with a hidden window, and GetPageInfo then reports that
 * size with the title. Activate, Show and Deactivate work on the real window through window_,
 * which is null while no page is active. The objects a host passes are accepted but not kept, as
 * the page edits nothing.
 */
#include "ole/server/property_page.h"

#include "platform/counted.h"
#include "platform/resources.h"
#include "toolkit/dialog.h"
#include "toolkit/window.h"
#include "velmorandine/embedding.h"

using namespace platform;

namespace {

constexpr uint16_t page_dialog = 1000;

intptr_t KZOLE_PainterPropertyPageProc(HWND dialog, uint32_t message, uintptr_t, intptr_t) {
    // Returning 0 for this message tells the dialog manager to leave the focus where it was put
    // here.
    if (message == WM_INITDIALOG) SetFocus(GetDlgItem(dialog, 1));   // the OK button, where a page has one
    return 0;
}

HWND makePage(HWND parent) {
    return CreateDialogParamA(nullptr, atomName(page_dialog), parent, KZOLE_PainterPropertyPageProc, 0);
}

class PropertyPage final : public CountedObject<PropertyPage, IPropertyPage> {
public:
    ~PropertyPage() {
        // The window may already be gone, as Windows destroys child windows together with their
        // parent.
        if (IsWindow(window_)) DestroyWindow(window_);
    }

    HRESULT SetPageSite(IPropertyPageSite* site) override {
        site_ = Counted(site);
        // Measures only for the first site: a size once found is kept, and a null site just
        // replaces the old one.
        if (!site || size_ != SIZE{}) return S_OK;
        RECT place;
        const HWND measured = makePage(0);   // hidden
        if (!measured) return E_OUTOFMEMORY;
        GetWindowRect(measured, &place);
        DestroyWindow(measured);
        size_ = {place.width(), place.height()};
        return S_OK;
    }
    HRESULT GetPageInfo(PROPPAGEINFO* out) override {
        constexpr uint32_t title = 8009;
        if (!out) return E_FAIL;
        *out = {SysAllocStringUtf8(findString(title)), size_ == SIZE{} ? SIZE{300, 100} : size_};
        return out->title ? S_OK : E_FAIL;
    }
    HRESULT SetObjects(uint32_t, IUnknown* const*) override { return S_OK; }
    HRESULT Activate(HWND parent, const RECT* place) override {
        // A second Activate without a Deactivate between is refused, or the first window's handle
        // would be lost.
        if (window_ || !place) return E_UNEXPECTED;
        window_ = makePage(parent);
        if (!window_) return E_OUTOFMEMORY;
        MoveWindow(window_, place->left, place->top, place->width(), place->height(), 1);
        return S_OK;
    }
    HRESULT Deactivate() override {
        if (!window_) return E_UNEXPECTED;
        // Clears window_ as it hands over the handle, so that the destructor and a second
        // Deactivate find nothing to destroy.
        DestroyWindow(std::exchange(window_, 0));
        return S_OK;
    }
    HRESULT Show(int32_t show) override {
        if (!window_) return E_UNEXPECTED;
        ShowWindow(window_, show);
        if (show == SW_SHOWNORMAL || show == SW_SHOW) SetFocus(window_);
        return S_OK;
    }
    HRESULT IsPageDirty() override { return S_FALSE; }   // nothing can be changed yet
    HRESULT Apply() override { return S_OK; }
    HRESULT TranslateAccelerator(const MSG*) override { return E_NOTIMPL; }

private:
    HWND window_ = 0;
    SIZE size_;   // of the dialog in pixels, once there is a site
    Counted<IPropertyPageSite> site_;
};

}   // namespace

HRESULT ole::createPropertyPage(const GUID& id, void** out) {
    Counted<IPropertyPage> made;
    *made.out() = new PropertyPage;
    return made->QueryInterface(id, out);
}
