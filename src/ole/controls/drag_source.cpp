// A control whose object is dragged away.

#include "ole/controls/copied_object.h"
#include "ole/controls/site_calls.h"
#include "toolkit/input.h"

using namespace ole;
using platform::Counted;

namespace {

// The loop that follows the mouse ends before the control does.
class DropSource final : public platform::CountedObject<DropSource, IDropSource> {
public:
    explicit DropSource(KZROICONTROL& control) : control_(control) {}

    // OLE asks this again and again during the drag. Escape is looked at first, so it cancels even
    // when the button is let go at the same moment.
    HRESULT QueryContinueDrag(int32_t escapePressed, uint32_t keys) override {
        if (escapePressed) return DRAGDROP_S_CANCEL;
        return keys & MK_LBUTTON ? S_OK : DRAGDROP_S_DROP;
    }
    HRESULT GiveFeedback(uint32_t effect) override {
        int32_t isShown = 0;
        // The bits are tested one by one because `effect` can carry others too, such as the one
        // for scrolling. Move goes before copy, and copy before link.
        const auto show = effect & DROPEFFECT_MOVE   ? &IROIControlSite::DragCursorMove
                          : effect & DROPEFFECT_COPY ? &IROIControlSite::DragCursorCopy
                          : effect & DROPEFFECT_LINK ? &IROIControlSite::DragCursorLink
                                                     : nullptr;
        if (const Counted<IROIControlSite> site = control_.site; site && show)
            platform::callOutside(E_UNEXPECTED, [&] { return (site.get()->*show)(&isShown); });
        control_.becomeCurrent();
        // isShown stays 0 without a site or a fitting method, and OLE then shows its own pointers.
        return isShown ? S_OK : DRAGDROP_S_USEDEFAULTCURSORS;
    }

private:
    KZROICONTROL& control_;
};

}   // namespace

int32_t KZROICONTROL::doDragDrop() {
    const HeldControl held(*this);
    // Remembered for the end: a script can give the control another object during the drag, and
    // that one must not be cleared.
    const Counted<IOleObject> dragged = object;
    Counted<IDataObject> data;
    if (const int32_t failed = copyObject(*this, CopyFor::dragging, &data))
        return failed == no_object ? failed : int32_t{not_dragged};
    Counted<IDropSource> source;
    *source.out() = new DropSource(*this);
    // Makes the control's own DragEnter refuse. It holds just while DoDragDrop runs.
    drag.isSource = true;
    uint32_t effect = DROPEFFECT_NONE;
    const HRESULT result = DoDragDrop(data.get(), source.get(), DROPEFFECT_COPY | DROPEFFECT_MOVE, &effect);
    drag.isSource = false;
    askSite(*this, &IROIControlSite::DragCursorDone);
    if (result < 0) return not_dragged;
    if (result == DRAGDROP_S_CANCEL) return drag_cancelled;
    // Only a finished move empties the control; after a copy the object stays.
    if (result != DRAGDROP_S_DROP || effect != DROPEFFECT_MOVE) return done;
    if (isStillOf(dragged.get())) clear();
    return drag_moved;
}
