// The properties of an object of another program, on the pages that it names: `OleCreatePropertyFrame` of toolkit/embedding.h.
//
// Each page is an object of a class of its own. It makes its window within an empty page of a property sheet.

#include <string>
#include <vector>

#include "controls/property_sheets/property_sheet.h"
#include "platform/components.h"
#include "platform/counted.h"
#include "platform/near.h"
#include "toolkit/embedding.h"
#include "toolkit/embedding/texts.h"

using namespace platform;

namespace {

constexpr uint16_t empty_page = 60040;

class ObjectPage final : public CountedObject<ObjectPage, IPropertyPageSite> {
public:
    ObjectPage(Counted<IPropertyPage> page, std::string title, LCID language)
        : page_(std::move(page)), title_(std::move(title)), language_(language) {}

    HRESULT OnStatusChange() override {
        const bool isDirty = ask([&] { return page_->IsPageDirty(); }) == S_OK;
        if (window_) SendMessageA(GetParent(window_), isDirty ? PSM_CHANGED : PSM_UNCHANGED, window_, 0);
        return S_OK;
    }
    HRESULT GetLocaleID(LCID* out) override { return *out = language_, S_OK; }

    const char* title() const { return title_.c_str(); }
    void end() {
        const Counted<IPropertyPage> page = std::move(page_);
        if (window_) ask([&] { return page->Deactivate(); });
        ask([&] { return page->SetPageSite(nullptr); });
    }

    static intptr_t procedure(HWND dialog, uint32_t message, uintptr_t, intptr_t value) {
        if (message == WM_INITDIALOG) {
            const auto& description = *reinterpret_cast<const PROPSHEETPAGEA*>(value);
            SetWindowLongA(dialog, DWL_USER, description.value);
        }
        auto* page = nearPointer<ObjectPage>(static_cast<uint32_t>(GetWindowLongA(dialog, DWL_USER)));
        return page && page->page_ ? page->handle(dialog, message, value) : 0;
    }

private:
    template <class Call>
    static HRESULT ask(Call call) {
        return callOutside(E_UNEXPECTED, call);
    }

    intptr_t handle(HWND dialog, uint32_t message, intptr_t value) {
        const Counted<IPropertyPage> page = page_;
        const Counted<IPropertyPageSite> self(this);
        switch (message) {
        case WM_INITDIALOG: {
            window_ = dialog;
            RECT place = clientArea(dialog);
            ask([&] {
                const HRESULT result = page->Activate(dialog, &place);
                return result < 0 ? result : page->Show(1);
            });
            return 1;
        }
        case WM_NOTIFY: {
            if (reinterpret_cast<const NMHDR*>(value)->code != PSN_APPLY) return 0;
            const bool isRefused =
                ask([&] { return page->IsPageDirty(); }) == S_OK && ask([&] { return page->Apply(); }) < 0;
            SetWindowLongA(dialog, DWL_MSGRESULT, isRefused);
            return 1;
        }
        case WM_DESTROY:
            window_ = 0;
            ask([&] { return page->Deactivate(); });
            return 1;
        default: return 0;
        }
    }

    Counted<IPropertyPage> page_;
    const std::string title_;
    const LCID language_;
    HWND window_ = 0;
};

}   // namespace

HRESULT OleCreatePropertyFrame(HWND owner, const char16_t* caption, uint32_t count, IUnknown* const* objects,
                               uint32_t pageCount, const GUID* classes, LCID language) {
    return withinMemory([&] {
        std::vector<Counted<ObjectPage>> pages;
        for (uint32_t i = 0; i < pageCount; ++i) {
            Counted<IPropertyPage> page;
            if (CoCreateInstance(classes[i], IPropertyPage::id, reinterpret_cast<void**>(page.out())) < 0) continue;
            PROPPAGEINFO info;
            if (callOutside(E_UNEXPECTED, [&] { return page->GetPageInfo(&info); }) < 0) continue;
            Counted<ObjectPage> site;
            *site.out() = new ObjectPage(page, takeUtf8(info.title), language);
            const HRESULT ready = callOutside(E_UNEXPECTED, [&] {
                page->SetPageSite(site.get());
                return page->SetObjects(count, objects);
            });
            if (ready < 0)
                site->end();
            else
                pages.push_back(std::move(site));
        }
        if (pages.empty()) return E_FAIL;
        std::vector<PROPSHEETPAGEA> descriptions(pages.size());
        for (size_t i = 0; i < pages.size(); ++i) {
            descriptions[i].flags = PSP_USETITLE;
            descriptions[i].dialog = atomName(empty_page);
            descriptions[i].title = pages[i]->title();
            descriptions[i].procedure = ObjectPage::procedure;
            descriptions[i].value = nearAddress(pages[i].get());
        }
        const std::string title = embedding::utf8Text(caption);
        PROPSHEETHEADERA header;
        header.flags = PSH_PROPSHEETPAGE | PSH_PROPTITLE;
        header.owner = owner;
        header.caption = title.c_str();
        header.pageCount = static_cast<uint32_t>(pages.size());
        header.descriptions = descriptions.data();
        const intptr_t answer = KZPropertySheet(&header);
        for (const auto& page : pages) page->end();
        return answer < 0 ? E_FAIL : S_OK;
    });
}
