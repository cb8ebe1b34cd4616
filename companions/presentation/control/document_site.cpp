#include "control/document_site.h"

#include <algorithm>

#include "control/documents.h"
#include "control/screen.h"
#include "foundation/memory/skzheap.h"
#include "platform/within_memory.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"

namespace presentation {

using platform::clientArea;
using platform::sheetAreaAround;
using platform::sheetAround;
using platform::topLevelAround;

namespace {

RECT inSheet(HWND window, RECT place) {
    MapWindowPoints(window, sheetAround(window), reinterpret_cast<POINT*>(&place), 2);
    return place;
}

}   // namespace

template <class Work>
HRESULT DocumentSite::with(int32_t* unanswered, Work work) {
    const platform::Counted<DocumentSite> self(this);
    const Held held = presentation_.lock();
    if (!held || !held->view.window || !IsWindow(held->view.window)) return E_FAIL;
    return withinMemory(HRESULT{E_OUTOFMEMORY}, [&] {
        const std::shared_ptr<Documents> documents = documentsOf(*held);
        const HeldDocument document = documents->of(*this);
        if (!document) return HRESULT{E_FAIL};
        *unanswered = 0;
        work(*held, *documents, document);
        return HRESULT{S_OK};
    });
}

HRESULT DocumentSite::Invalidate(int32_t* unanswered) {
    return with(unanswered,
                [](Presentation& it, Documents&, const HeldDocument&) { InvalidateRect(it.view.window, nullptr, 0); });
}

// The item gets its new value later: the document is in the middle of a call now.
HRESULT DocumentSite::NotifyParent(int32_t notice, int32_t* answer) {
    int32_t unanswered = 1;
    *answer = 0;
    with(&unanswered, [&](Presentation&, Documents& documents, const HeldDocument& document) {
        if (notice != notice_save && notice != notice_save_object && notice != notice_close) return;
        (notice == notice_close ? document->hasEnded : document->wasSaved) = true;
        documents.postNews();
    });
    return S_OK;
}

// ---- use in place

HRESULT DocumentSite::UIActivated(int32_t* unanswered) {
    return with(unanswered, [](Presentation& it, Documents& documents, const HeldDocument& document) {
        documents.inPlace = document;
        document->wasInPlace = true;
        notify(it, in_place);
        notify(it, frame_info);
    });
}

HRESULT DocumentSite::UIDeactivated(int32_t* unanswered) {
    return with(unanswered, [](Presentation& it, Documents& documents, const HeldDocument& document) {
        if (documents.inPlace != document) return;
        notify(it, out_of_place);
        documents.inPlace.reset();
        documents.info = {};
        documents.postNews();
    });
}

HRESULT DocumentSite::MenuGroupCount(int32_t* out, int32_t* unanswered) {
    return with(unanswered, [&](Presentation& it, Documents& documents, const HeldDocument& document) {
        documents.inPlace = document;
        documents.info.menuGroupCount = 0;
        notify(it, menu_group_count);
        *out = documents.info.menuGroupCount;
    });
}

HRESULT DocumentSite::MenuGroups(ROIMENUGROUP* out, int32_t* unanswered) {
    return with(unanswered, [&](Presentation& it, Documents& documents, const HeldDocument&) {
        const auto count = static_cast<uint32_t>(std::max(0, documents.info.menuGroupCount));
        auto* const groups = static_cast<ROIMENUGROUP*>(KzHeap_calloc(count + 1, sizeof(ROIMENUGROUP)));
        if (!groups) throw std::bad_alloc();
        documents.info.menuGroups = groups;
        notify(it, menu_groups);
        documents.info.menuGroups = nullptr;
        std::copy_n(groups, count, out);
        KzHeap_free(groups);
    });
}

// ---- windows and places

HRESULT DocumentSite::GetDoc(HWND* out, int32_t* unanswered) {
    return with(unanswered, [&](Presentation& it, auto&, auto&) { *out = sheetAround(it.view.window); });
}
// Documents are made while their rows are painted, which is no time for dialogs about a link.
HRESULT DocumentSite::Window(HWND* out, int32_t* unanswered) {
    if (!hasBegun_) return E_FAIL;
    return with(unanswered, [&](Presentation& it, auto&, auto&) { *out = it.view.window; });
}
HRESULT DocumentSite::FrameWindow(HWND* out, int32_t* unanswered) {
    return with(unanswered, [&](Presentation& it, auto&, auto&) { *out = topLevelAround(it.view.window); });
}
HRESULT DocumentSite::IsMDI(int32_t* out, int32_t* unanswered) {
    return with(unanswered, [&](Presentation& it, auto&, auto&) { *out = sheetAreaAround(it.view.window) != 0; });
}
HRESULT DocumentSite::FrameRectangle(RECT* out, int32_t* unanswered) {
    return with(unanswered, [&](Presentation& it, auto&, auto&) { *out = clientArea(topLevelAround(it.view.window)); });
}
HRESULT DocumentSite::WindowRectangle(RECT* out, int32_t* unanswered) {
    return with(unanswered, [&](Presentation& it, auto&, auto&) { *out = clientArea(sheetAround(it.view.window)); });
}

HRESULT DocumentSite::Rectangle(RECT* out, int32_t* unanswered) {
    return with(unanswered, [&](Presentation& it, Documents&, const HeldDocument& document) {
        const uint32_t row = it.rows->rowOf(document->place);
        *out = {};
        if (it.rows != document->rows || !row || document->column > it.description.columnCount()) return;
        const RECT field = mirrored(it, placeOfField(it, row, document->column));
        *out = inSheet(it.view.window, field.grownBy(-2, -2));
    });
}

HRESULT DocumentSite::ClippingRectangle(RECT* out, int32_t* unanswered) {
    return with(unanswered, [&](Presentation& it, auto&, auto&) { *out = inSheet(it.view.window, screenOf(it).rows); });
}

}   // namespace presentation
