// Documents of other programs within a presentation, as the window layer works with them. One of them can be in place; it tells the
// layer of that by notices, and the layer fills in the record.

#include "control/documents.h"
#include "handles.h"
#include "ole/controls/control_functions.h"
#include "platform/within_memory.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"

using namespace presentation;

namespace {

template <class Result, class Work>
Result withDocument(HWND window, Result otherwise, Work work) {
    return withinMemory(otherwise, [&] {
        const Held found = handles::find(window);
        const std::shared_ptr<Documents> documents = found ? found->documents : nullptr;
        const HeldDocument document = documents ? documents->inPlace : nullptr;
        return document ? work(*documents, *document) : otherwise;
    });
}

}   // namespace

KZ_API void rsOleIPactivate(HWND window, int32_t active) {
    withDocument(window, 0, [&](Documents&, Document& document) {
        return KZROI_ControlInPlaceWindowActivated(document.control, 0, active);
    });
}

KZ_API int32_t rsOleDeactivate(HWND window, int32_t, int32_t) {   // 0 when the document refuses to leave
    return withDocument(window, 1, [](Documents& documents, Document&) { return int32_t{documents.leave()}; });
}

KZ_API void* rsOleGetControlInfo(HWND window) {   // an RSOLECONTROLINFO; null when none is in place
    return withDocument(window, static_cast<void*>(nullptr),
                        [](Documents& documents, Document&) -> void* { return &documents.info; });
}

KZ_API void rsOleIPResize(HWND window) {
    withDocument(window, 0, [&](Documents&, Document& document) {
        const RECT inside = platform::clientArea(platform::sheetAround(window));
        return KZROI_ControlInPlaceResizeBorder(document.control, 0, &inside);
    });
}
