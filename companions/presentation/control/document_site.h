// Where a document lies in a presentation: what its control asks and tells.

#pragma once

#include <new>

#include "foundation/memory/skzheap.h"
#include "ole/controls/quiet_site.h"
#include "platform/counted.h"
#include "presentation.h"

namespace presentation {

class DocumentSite final : public platform::CountedObject<DocumentSite, QuietSite> {
public:
    // Its control's record has 32 bits for the address.
    static void* operator new(size_t size) {
        if (void* const block = KzHeap_malloc(static_cast<uint32_t>(size))) return block;
        throw std::bad_alloc();
    }
    static void operator delete(void* block) { KzHeap_free(block); }

    explicit DocumentSite(Presentation& presentation) : presentation_(presentation.weak_from_this()) {}
    void leave() { presentation_.reset(); }   // nothing is answered any more
    void begin() { hasBegun_ = true; }        // the document is there, and may show a person something

    // Tools have no room beside rows: their commands are in the document's menus, too. And the field stays where it is.
    HRESULT Invalidate(int32_t* unanswered) override;
    HRESULT NotifyParent(int32_t notice, int32_t* answer) override;
    HRESULT UIActivated(int32_t* unanswered) override;
    HRESULT UIDeactivated(int32_t* unanswered) override;
    HRESULT FrameRectangle(RECT* out, int32_t* unanswered) override;
    HRESULT WindowRectangle(RECT* out, int32_t* unanswered) override;
    HRESULT GetDoc(HWND* out, int32_t* unanswered) override;
    HRESULT Window(HWND* out, int32_t* unanswered) override;
    HRESULT FrameWindow(HWND* out, int32_t* unanswered) override;
    HRESULT IsMDI(int32_t* out, int32_t* unanswered) override;
    HRESULT Rectangle(RECT* out, int32_t* unanswered) override;
    HRESULT ClippingRectangle(RECT* out, int32_t* unanswered) override;
    HRESULT MenuGroupCount(int32_t* out, int32_t* unanswered) override;
    HRESULT MenuGroups(ROIMENUGROUP* out, int32_t* unanswered) override;
    HRESULT NotUserMode(int32_t* out, int32_t* unanswered) override { return *out = *unanswered = 0, S_OK; }
    HRESULT UserMode(int32_t* out, int32_t* unanswered) override { return *out = 1, *unanswered = 0, S_OK; }
    HRESULT ForeColor(uint32_t*, int32_t*) override { return E_NOTIMPL; }
    HRESULT BackColor(uint32_t*, int32_t*) override { return E_NOTIMPL; }
    HRESULT Font(const LOGFONTA**, int32_t*) override { return E_NOTIMPL; }
    HRESULT TextAlignment(int32_t*, int32_t*) override { return E_NOTIMPL; }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }

private:
    // Without a window nothing is answered.
    template <class Work>
    HRESULT with(int32_t* unanswered, Work work);

    std::weak_ptr<Presentation> presentation_;
    bool hasBegun_ = false;
};

// Notices of a presentation to the window layer, which answers in the record of `rsOleGetControlInfo`.
inline constexpr auto in_place = static_cast<Event>(2342), out_of_place = static_cast<Event>(2343),
                      menu_group_count = static_cast<Event>(2344), menu_groups = static_cast<Event>(2345),
                      frame_info = static_cast<Event>(2352);

}   // namespace presentation
