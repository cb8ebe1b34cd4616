// Use in place: a person works with the object within the window around it, with the object's menus, tools and keys.
//
// A document is first in place, with a window of its own, and then active, when it has the menus. It tells both by its site
// (sites.cpp), and leaves when the window layer asks. A control stays in place as long as it is there. `leaveInPlace` brings back what
// an object has left behind that failed, or whose program has died.

#include "ole/controls/control.h"

#include "ole/controls/control_functions.h"
#include "ole/controls/site_calls.h"
#include "ole/controls/sites.h"
#include "platform/components.h"
#include "platform/near.h"
#include "toolkit/controls.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"

using namespace ole;
using platform::callOutside;
using platform::Counted;

namespace {

// The property holds the address of the window's `Watched` record. `KZROI_OLEIPSubClass` gets only
// a window handle, so this is its way back to the control.
constexpr char watching_property[] = "KZOLEIP";   // of a watched window

// What stands there.
struct Watched {
    // Not a counted reference, so the record has to be gone before the control is. `leaveInPlace`
    // sees to that by way of `stopWatching`.
    KZROICONTROL* control;
    WNDPROC before;
};

// Calls into the object go through here, so that the control becomes current again afterwards,
// whatever the call returned. The result is passed on unjudged, and several callers drop it on
// purpose.
template <class Call>
HRESULT ask(const KZROICONTROL& control, Call call) {
    const HRESULT result = callOutside(E_UNEXPECTED, call);
    control.becomeCurrent();
    return result;
}

// Undoes `watchFocusOf`. The handle is taken out of the state first, so a second call finds 0 and
// does nothing, and a window that has lost its property is left alone. The old procedure goes back
// before the record that remembers it is deleted.
void stopWatching(InPlaceState& state) {
    const HWND window = std::exchange(state.watchedWindow, 0);
    auto* const watched = nearPointer<Watched>(window ? GetPropA(window, watching_property) : 0);
    if (!watched) return;
    RemovePropA(window, watching_property);
    SetWindowLongA(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(watched->before));
    delete watched;
}

}   // namespace

// ---- verbs, and selecting

int32_t KZROICONTROL::addVerbsToMenu(const ROIVERBMENUINFO& info) {
    const HeldControl held(*this);
    // With nothing selected the menu function gets a null object, for which OLE adds only a
    // disabled entry.
    const Counted<IOleObject> own = info.isSelected ? object : Counted<IOleObject>();
    HMENU below = 0;
    OleUIAddVerbMenu(own.get(), info.menu, static_cast<uint16_t>(info.position), static_cast<uint16_t>(info.firstId),
                     static_cast<uint16_t>(info.lastId), &below);
    inPlace.verbMenu = below;
    becomeCurrent();
    return done;
}

// The old selection is dropped even when nothing new is selected, so `selection` has a value
// exactly while something is. `getLinkSource` reports that as its selected state.
int32_t KZROICONTROL::select(const ROIVERBMENUINFO& info) {
    if (info.addsVerbs) addVerbsToMenu(info);
    inPlace.selection.reset();
    if (info.isSelected) inPlace.selection = info;
    return done;
}

// ---- leaving

int32_t KZROICONTROL::uiDeactivate() {
    // This only asks. The flags change when the object answers through `onUIDeactivate`, or when
    // `leaveInPlace` does it in the object's stead. The local reference keeps the object alive
    // should that answer clear `inPlace.object` during the call.
    const HeldControl held(*this);
    if (const Counted<IOleInPlaceObject> own = inPlace.object) ask(*this, [&] { return own->UIDeactivate(); });
    return done;
}

// Takes the object out of its place: first its menus and tools, then the object itself, then
// whatever state is left. A control stays unless `alsoControls` is set, and has then lost only its
// menus. `still_in_place` means that the object holds a lock or refused; otherwise the result is
// `done`, also when there was nothing to leave.
int32_t KZROICONTROL::inPlaceDeactivate(bool alsoControls) {
    const HeldControl held(*this);
    if (displayType == display_document && documentView) {   // it leaves with its program
        const Counted<IOleInPlaceObject> left = std::exchange(inPlace.object, {});
        const Counted<IOleObject> own = object;
        if (left) ask(*this, [&] { return left->InPlaceDeactivate(); });
        if (own) ask(*this, [&] { return own->Close(OLECLOSE_SAVEIFDIRTY); });
        leaveInPlace();
        // Cleared only after `leaveInPlace`, because `onInPlaceDeactivate` still needs the view to
        // hide it.
        documentView = {};
        return done;
    }
    if (!inPlace.object) return done;
    if (!inPlace.isDeactivating) uiDeactivate();
    // Tested after `uiDeactivate`, so a call that comes back in while the object is being
    // deactivated ends here and doesn't deactivate it twice.
    if (inPlace.isDeactivating || (isControl && !alsoControls)) return done;
    if (inPlace.locks && !isReleasing) {   // the object's unlocking does it
        inPlace.isDeactivationPending = true;
        return still_in_place;
    }
    // Read again, since `uiDeactivate` has called the object, and its answers may have emptied the
    // field.
    const Counted<IOleInPlaceObject> left = inPlace.object;
    if (!left) return done;
    inPlace.isDeactivating = true;
    const HRESULT result = ask(*this, [&] { return left->InPlaceDeactivate(); });
    inPlace.isDeactivating = false;
    // A failure counts only if the same object is still there. If it reported its leaving through
    // `onInPlaceDeactivate` and then returned an error, the field is empty and the clearing up
    // goes on. While the control is being released, a refusal doesn't stop it either.
    if (result < 0 && !isReleasing && inPlace.object.get() == left.get()) return still_in_place;
    leaveInPlace();
    // The exchange makes sure that one lock is undone once, however often the control leaves.
    if (const Counted<IOleObject> own = object; std::exchange(inPlace.isLocked, false) && own) {
        OleLockRunning(own.get(), 0, 1);
        becomeCurrent();
    }
    return done;
}

// Brings the state to rest without asking the object anything, so it also works when the object's
// program is gone. The two flags tell which reports the object still owes: one that has reported
// properly has cleared them, and the site isn't told twice. The menus go before the place, the
// order in which an object itself would leave.
void KZROICONTROL::leaveInPlace() {
    const HeldControl held(*this);
    stopWatching(inPlace);
    if (inPlace.isUiActive) onUIDeactivate();
    if (inPlace.isActive) onInPlaceDeactivate();
    inPlace.object = {};
    inPlace.activeObject = {};
    inPlace.window = 0;
    inPlace.locks = 0;
    inPlace.isDeactivationPending = false;
}

// ---- what the window layer tells the object

int32_t KZROICONTROL::inPlaceWindowActivated(bool isFrame, bool active) {
    const HeldControl held(*this);
    if (const Counted<IOleInPlaceActiveObject> own = inPlace.activeObject)
        ask(*this, [&] { return isFrame ? own->OnFrameWindowActivate(active) : own->OnDocWindowActivate(active); });
    return done;
}

int32_t KZROICONTROL::inPlaceResizeBorder(bool isFrame, const RECT& rectangle) {
    const HeldControl held(*this);
    if (const Counted<IOleInPlaceActiveObject> own = inPlace.activeObject)
        ask(*this, [&] { return own->ResizeBorder(&rectangle, objectSite->documentWindow(), isFrame); });
    // The borders may have moved the document, so the object gets its rectangles again. `position`
    // is filled only when `scrolledRectangle` returns 0; otherwise the object keeps the place it
    // has.
    RECT position;
    if (!scrolledRectangle(&position)) inPlaceSetObjectRects(position, rectangle);
    return done;
}

int32_t KZROICONTROL::inPlaceSetObjectRects(const RECT& position, const RECT& visible) {
    const HeldControl held(*this);
    const Counted<IOleInPlaceObject> own = inPlace.object;
    // Having no object in place is no failure; only an object that refuses gives `verb_failed`.
    return own && ask(*this, [&] { return own->SetObjectRects(&position, &visible); }) < 0 ? int32_t{verb_failed}
                                                                                           : int32_t{done};
}

// True means that the object has used up the message, and the caller must not handle it again.
// Only S_OK says so: S_FALSE, an error or a missing object leave the message to the caller.
bool KZROICONTROL::inPlaceTranslateAccel(const MSG& message) {
    const HeldControl held(*this);
    const Counted<IOleInPlaceActiveObject> own = inPlace.activeObject;
    return own && ask(*this, [&] { return own->TranslateAccelerator(&message); }) == S_OK;
}

// Returns `done` even if the object's GetWindow failed, so a caller has to test the handle as
// well. It is set to 0 beforehand to make that possible.
int32_t KZROICONTROL::inPlaceWindow(HWND* out) {
    const HeldControl held(*this);
    *out = 0;
    const Counted<IOleInPlaceObject> own = inPlace.object;
    if (!own) return no_data_object;
    ask(*this, [&] { return own->GetWindow(out); });
    return done;
}

// Also true where the object has nothing to say: without a window, and where it isn't seen.
bool KZROICONTROL::pointInIPWindow(int32_t x, int32_t y) {
    const HeldControl held(*this);
    HWND window = 0, document = 0;
    if (inPlaceWindow(&window) || !IsWindow(window) || documentWindow(&document)) return true;
    RECT place, visible;
    GetWindowRect(window, &place);
    // Turns both corners of the rectangle from screen coordinates into those of the document
    // window, in which `x` and `y` are given.
    MapWindowPoints(0, document, reinterpret_cast<POINT*>(&place), 2);
    const POINT point{x, y};
    // With a visible area from 0 to 100 and the object from 10 to 50 both ways, (20, 20) is true
    // as it lies in the object, (60, 60) is false, and (120, 20) is true because it lies outside
    // what is seen. If the clipping rectangle can't be had, the object's own rectangle decides
    // alone.
    return (!clippingRectangle(&visible) && !visible.contains(point)) || place.contains(point);
}

// ---- what the object tells

HRESULT KZROICONTROL::canInPlaceActivate() {
    // A whole document can always be used in place. Anything else must be embedded, not linked,
    // and drawn as its content, so an object shown as an icon is refused.
    const bool isSeen = displayType == display_document || (object && !link && drawnFormat.aspect == DVASPECT_CONTENT);
    return isSeen ? S_OK : S_FALSE;
}

HRESULT KZROICONTROL::onInPlaceActivate() {
    const Counted<IOleObject> own = object;
    if (!own) return E_FAIL;
    askSite(*this, &IROIControlSite::InPlaceActivated);
    // The site's handler may have removed or replaced the object. The state is written only after
    // this test, so that it never describes an object that is gone.
    if (!isStillOf(own.get())) return E_FAIL;
    inPlace.object = platform::query<IOleInPlaceObject>(own.get());
    inPlace.isActive = true;
    return S_OK;
}

HRESULT KZROICONTROL::onUIActivate() {
    if (!askSite(*this, &IROIControlSite::UIActivated) || !object) return E_FAIL;
    inPlace.isUiActive = true;
    return S_OK;
}

HRESULT KZROICONTROL::onUIDeactivate() {
    // Cleared before the calls below, so that `leaveInPlace` doesn't do this again. The site is
    // told even if `setMenu` fails, and that failure is what the object gets back.
    inPlace.isUiActive = false;
    isPictureOld = true;
    const HRESULT result = setMenu(0, 0, 0);
    askSite(*this, &IROIControlSite::UIDeactivated);
    return result;
}

HRESULT KZROICONTROL::onInPlaceDeactivate() {
    inPlace.object = {};
    inPlace.isActive = false;
    // A document view is hidden and loses its menus before the site hears that the object has
    // left. Other display types have nothing to hide here.
    if (const Counted<IOleDocumentView> view = documentView; view && displayType == display_document)
        ask(*this, [&] {
            view->Show(0);
            return view->UIActivate(0);
        });
    askSite(*this, &IROIControlSite::InPlaceDeactivated);
    invalidate();
    return S_OK;
}

// Gives the object all it needs to settle in the window. The questions are asked in turn and the
// first failure ends them; the two interfaces are handed out only after all have succeeded, so a
// failed call leaves no references behind.
HRESULT KZROICONTROL::windowContext(IOleInPlaceFrame** frame, IOleInPlaceUIWindow** document, RECT* position,
                                    RECT* visible, OLEINPLACEFRAMEINFO* info) {
    int32_t isMdi = 0;
    HACCEL accelerators = 0;
    uint32_t acceleratorCount = 0;
    HWND window = 0;
    if (!frame || !document || !position || !visible || siteRectangles(position, visible) ||
        !askSite(*this, &IROIControlSite::IsMDI, &isMdi) || frameWindow(&window) ||
        !askSite(*this, &IROIControlSite::InPlaceAccelerators, &accelerators, &acceleratorCount))
        return E_FAIL;
    *frame = Counted(objectSite->frame()).detach();
    *document = Counted(objectSite->documentWindow()).detach();
    if (info) *info = {isMdi, window, accelerators, acceleratorCount};
    return S_OK;
}

HRESULT KZROICONTROL::getBorder(bool ofFrame, RECT* out) {
    const auto question = ofFrame ? &IROIControlSite::FrameRectangle : &IROIControlSite::WindowRectangle;
    return out && askSite(*this, question, out) ? S_OK : E_FAIL;
}

HRESULT KZROICONTROL::requestBorderSpace(bool ofFrame, const BORDERWIDTHS* widths) {
    if (!widths) return S_OK;
    const auto question = ofFrame ? &IROIControlSite::CheckWindowBorder : &IROIControlSite::CheckFrameBorder;
    return askSite(*this, question, widths) ? S_OK : INPLACE_E_NOTOOLSPACE;
}

HRESULT KZROICONTROL::setBorderSpace(bool ofFrame, const BORDERWIDTHS* widths) {
    if (!widths) return S_OK;
    const auto operation = ofFrame ? &IROIControlSite::SetFrameBorder : &IROIControlSite::SetWindowBorder;
    if (!askSite(*this, operation, widths)) return INPLACE_E_NOTOOLSPACE;
    // Index 0 is the document and 1 the frame. The note is made only once the site has agreed, and
    // widths that are all zero count as having no tools: a top width of 30 sets it, four zeros
    // clear it.
    inPlace.hasTools[ofFrame] = *widths != BORDERWIDTHS{};
    return S_OK;
}

// Gives back only borders that were really taken. `setBorderSpace` with zero widths clears the
// note too, so a second call does nothing.
HRESULT KZROICONTROL::leaveBorders() {
    const BORDERWIDTHS none{};
    for (const bool ofFrame : {false, true})
        if (inPlace.hasTools[ofFrame]) setBorderSpace(ofFrame, &none);
    return S_OK;
}

HRESULT KZROICONTROL::setActiveObject(IOleInPlaceActiveObject* active, const char16_t* name) {
    // `before` keeps the previous object until the function ends, so its release can't run while
    // the fields are half changed.
    const Counted<IOleInPlaceActiveObject> now(active), before = std::exchange(inPlace.activeObject, now);
    inPlace.name = name ? name : u"";
    inPlace.window = 0;
    if (!now) return S_OK;
    HWND window = 0;
    ask(*this, [&] { return now->GetWindow(&window); });
    inPlace.window = window;
    // A control is neither brought to the top nor watched; only a document object's window is.
    if (isControl || !IsWindow(window)) return S_OK;
    // Changes the order of the windows alone; the zeros for place and size are ignored because of
    // the two flags.
    SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    watchFocusOf(window);
    return S_OK;
}

// ---- the object's window

void KZROICONTROL::watchFocusOf(HWND window) {
    // One window is watched at a time, and the first stays until `stopWatching`.
    if (inPlace.watchedWindow || !IsWindow(window)) return;
    auto watched = std::make_unique<Watched>(this, nullptr);
    // The property must be there before the procedure is exchanged, since `KZROI_OLEIPSubClass`
    // looks it up for every message. If it can't be set, the window stays as it was and the record
    // is freed.
    if (!SetPropA(window, watching_property, nearAddress(watched.get()))) return;
    watched->before =
        reinterpret_cast<WNDPROC>(SetWindowLongA(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(KZROI_OLEIPSubClass)));
    // From here on the record belongs to the window's property, and `stopWatching` deletes it.
    watched.release();
    inPlace.watchedWindow = window;
}

intptr_t KZROI_OLEIPSubClass(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    const auto* const watched = nearPointer<const Watched>(GetPropA(window, watching_property));
    if (!watched) return 0;
    // Copied out first, because what follows may end the watching and delete the record, while the
    // message still has to reach the old procedure.
    const WNDPROC before = watched->before;
    return withinMemory(intptr_t{0}, [&] {
        KZROICONTROL& control = *watched->control;
        const HeldControl held(control);
        if (message == WM_SETFOCUS) askSite(control, &IROIControlSite::OnSetFocus);
        if (message == WM_KILLFOCUS) askSite(control, &IROIControlSite::OnKillFocus);
        // The last message a window gets, and so the last chance to free the record.
        if (message == WM_NCDESTROY) stopWatching(control.inPlace);
        return before ? CallWindowProcA(before, window, message, word, value) : 0;
    });
}

// Messages that a control's window sends to the one around it come back to it, with another number.
int32_t KZROI_ControlForwardMessage(ROIFORWARDINFO* info) {
    constexpr uint32_t reflected = 0x2000, last_of_items = 0x2F;   // WM_DRAWITEM and four more
    info->result = 0;
    const uint32_t message = info->message;
    const bool asksForColors = message >= WM_CTLCOLORMSGBOX && message <= WM_CTLCOLORSTATIC;
    const bool isReflected = (message >= WM_DRAWITEM && message <= last_of_items) || message == WM_COMPAREITEM ||
                             message == WM_NOTIFY || message == WM_COMMAND || message == WM_HSCROLL ||
                             message == WM_VSCROLL || message == WM_PARENTNOTIFY;
    HWND window = 0;
    if (!info->control || (!isReflected && !asksForColors) || info->control->inPlaceWindow(&window) || !window)
        return 0;
    info->result = SendMessageA(window, message + reflected, info->word, info->value);
    // A question for colors counts as answered only if the control gave a brush. With 0 the caller
    // goes on to its usual colors.
    return isReflected || info->result;
}
