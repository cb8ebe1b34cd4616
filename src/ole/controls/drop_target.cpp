// A control that takes what is dropped on it: the object of another control, or what another program offers.
//
// Without a key the object moves, where its source allows that; with Control it is copied, with Control and Shift it is linked. The
// window's events are asked first, and a negative answer refuses.

#include "ole/controls/control.h"
#include "ole/controls/site_calls.h"
#include "toolkit/input.h"
#include "toolkit/window.h"

using namespace ole;
using platform::Counted;

namespace {

// Registers a control's window with OLE for drops and answers what OLE then asks.
// isDropTargetChanged makes or takes back the DropTarget; DragEnter keeps the data in drag.above,
// and the later calls go by that, so a refused entry also refuses moving over and dropping.
// effectOf picks the effect from the keys: without one, a source that allows only copying gets a
// copy, and one that allows neither gets none. A target can outlive its registration, so leave()
// cuts it off from the control first.
uint32_t effectOf(uint32_t keys, uint32_t allowed) {
    const bool isCopy = keys & MK_CONTROL, isLink = isCopy && keys & MK_SHIFT;
    const uint32_t wished = isLink ? DROPEFFECT_LINK : isCopy ? DROPEFFECT_COPY : DROPEFFECT_MOVE;
    if (wished == DROPEFFECT_MOVE && !(allowed & DROPEFFECT_MOVE)) return allowed & DROPEFFECT_COPY;
    return wished;
}

class DropTarget final : public platform::CountedObject<DropTarget, IDropTarget> {
public:
    explicit DropTarget(KZROICONTROL& control) : control_(&control) {}
    void leave() { control_ = nullptr; }

    HRESULT DragEnter(IDataObject* data, uint32_t keys, POINT, uint32_t* effect) override {
        if (!control_) return E_FAIL;
        KZROICONTROL& control = *control_;
        const HeldControl held(control);
        // Emptied before anything can refuse, so that each early return leaves the control without
        // data and DragOver and Drop refuse, too.
        control.drag.above = {};
        if (control.drag.isSource) return *effect = DROPEFFECT_NONE, S_OK;
        if (control.notifyParent(notice_drag_enter) < 0) return refuse(effect);
        *effect = effectOf(keys, *effect);
        HWND window = 0;
        if (control.controlWindow(&window)) return E_FAIL;
        control.drag.above = Counted(data);
        BringWindowToTop(window);
        UpdateWindow(window);
        return S_OK;
    }
    HRESULT DragOver(uint32_t keys, POINT, uint32_t* effect) override {
        if (!control_) return E_FAIL;
        KZROICONTROL& control = *control_;
        const HeldControl held(control);
        if (!control.drag.above) return refuse(effect);
        if (control.notifyParent(notice_drag_within) < 0) return refuse(effect);
        *effect = effectOf(keys, *effect);
        return S_OK;
    }
    HRESULT DragLeave() override {
        if (!control_) return E_FAIL;
        KZROICONTROL& control = *control_;
        const HeldControl held(control);
        // The window hears of leaving only if the entry was accepted.
        if (control.drag.above) control.notifyParent(notice_drag_leave);
        control.drag.above = {};
        return S_OK;
    }
    HRESULT Drop(IDataObject* data, uint32_t keys, POINT, uint32_t* effect) override {
        // The allowed effects are read and replaced by none in one step. Every way out before the
        // end thus tells the source that nothing was taken, and a moved object isn't cleared
        // there.
        const uint32_t wished = effectOf(keys, std::exchange(*effect, DROPEFFECT_NONE));
        if (!control_) return E_FAIL;
        KZROICONTROL& control = *control_;
        const HeldControl held(control);
        if (!std::exchange(control.drag.above, {})) return E_FAIL;
        askSite(control, &IROIControlSite::DragCursorDone);
        // A refusal is no failure: the source sees a finished drop with no effect.
        if (control.notifyParent(notice_drag_drop) < 0) return S_OK;
        if (withinMemory(true, [&] { return control.createFromData(data, wished == DROPEFFECT_LINK) != 0; }))
            return E_FAIL;
        *effect = wished;
        return S_OK;
    }

private:
    static HRESULT refuse(uint32_t* effect) { return *effect = DROPEFFECT_NONE, S_OK; }

    KZROICONTROL* control_;   // null when it has ended
};

}   // namespace

int32_t KZROICONTROL::isDropTargetChanged() {
    // Done on every call, so this also ends the registration when isDropTarget has been switched
    // off. leave() comes before the release because others may still hold the target.
    if (drag.target) {
        RevokeDragDrop(drag.window);
        static_cast<DropTarget*>(drag.target.get())->leave();
        drag.target = {};
        drag.above = {};
        drag.window = 0;
    }
    HWND window = 0;
    if (!isDropTarget) return done;
    if (controlWindow(&window) || !window) return no_window_for_drops;
    Counted<IDropTarget> target;
    *target.out() = new DropTarget(*this);
    if (RegisterDragDrop(window, target.get()) < 0) return no_window_for_drops;
    // Noted only after registration has worked, so a target in `drag` means that there is
    // something to revoke.
    drag.window = window;
    drag.target = std::move(target);
    return done;
}
