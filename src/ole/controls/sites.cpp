// What an embedded object asks and tells its place: one object with all interfaces, which passes each call on to the control.
//
// The three windows and sites that derive from IOleWindow, and the four kinds of IDispatch, can't be one class: they are parts of the
// object, and share its count. In place the control's own operations do the work (in_place.cpp).

#include "ole/controls/sites.h"

#include "ole/controls/control_functions.h"
#include "ole/controls/document_window.h"
#include "ole/controls/site_calls.h"
#include "platform/components.h"
#include "toolkit/embedding/pictures.h"
#include "toolkit/window.h"

using namespace ole;
using platform::callOutside;
using platform::Counted;
using platform::embedding::pixelsOf;
using platform::embedding::unitsOf;

namespace {

// Declared ahead because each needs the other: a part refers to its site, and the site has the
// parts as members. The members of `Part` that call the site are therefore defined below `Site`.
class Site;

// Runs it with the control held, or answers that there is none.
template <class Work>
HRESULT withControl(KZROICONTROL* control, Work work) {
    // The pointer is null once `Site::leave` has run. An object may keep its references longer
    // than the control lives, and then gets E_FAIL here. Otherwise the control is held until the
    // work is done, since the work can run scripts.
    if (!control) return E_FAIL;
    const HeldControl held(*control);
    return callOutside(E_OUTOFMEMORY, [&] { return work(*control); });
}

// An interface of the site beside its first one.
template <class Interface>
class Part : public Interface {
public:
    // Runs while the site itself is still being constructed, so it may store the reference but not
    // call anything on it.
    explicit Part(Site& site) : site_(site) {}
    HRESULT QueryInterface(const GUID& id, void** out) override;
    uint32_t AddRef() final;
    uint32_t Release() final;

protected:
    // Not virtual and not public: a part is never deleted by itself, it goes with the site that
    // contains it.
    ~Part() = default;
    KZROICONTROL* control() const;
    template <class Work>
    HRESULT with(Work work) const {
        return withControl(control(), work);
    }
    Site& site_;
};

// The control's operations give 0 or a code of their own. An object learns only that it failed,
// not which code it was.
HRESULT resultOf(int32_t code) {
    return code ? E_FAIL : S_OK;
}

bool isDocument(const KZROICONTROL& control) {
    return control.displayType == display_document;
}

// A control gets its own window as the parent, anything else the document window. `InPlaceSite`
// and `DocumentWindow` must agree on this, so both ask here.
HRESULT windowOf(KZROICONTROL& control, HWND* out) {
    return resultOf(control.isControl ? control.controlWindow(out) : control.documentWindow(out));
}

// The calls of an object that is activated within the window. A document is answered here in most
// cases without troubling the control: S_OK for steps of activation, E_NOTIMPL for scrolling,
// discarding undo and moving. For the rest the control's in-place operations decide, or its site
// is asked.
class InPlaceSite final : public Part<IOleInPlaceSite> {
public:
    using Part::Part;
    HRESULT QueryInterface(const GUID& id, void** out) override {
        // The site's own query doesn't know IOleWindow, so the id is turned into the one that this
        // part answers. IUnknown isn't turned: it goes on to the site, and gives the same pointer
        // as from the site itself.
        return Part::QueryInterface(id == IOleWindow::id ? IOleInPlaceSite::id : id, out);
    }
    HRESULT GetWindow(HWND* out) override {
        return with([&](KZROICONTROL& control) { return windowOf(control, out); });
    }
    HRESULT ContextSensitiveHelp(int32_t) override {
        return with([](KZROICONTROL& control) { return isDocument(control) ? S_OK : E_NOTIMPL; });
    }
    HRESULT CanInPlaceActivate() override {
        return with([](KZROICONTROL& control) { return isDocument(control) ? S_OK : control.canInPlaceActivate(); });
    }
    HRESULT OnInPlaceActivate() override {
        return with([](KZROICONTROL& control) { return isDocument(control) ? S_OK : control.onInPlaceActivate(); });
    }
    HRESULT OnUIActivate() override {
        // For a control nothing is done on UI activation; its counterpart below then only gives up
        // the borders instead of undoing a whole activation.
        return with([](KZROICONTROL& control) { return control.isControl ? S_OK : control.onUIActivate(); });
    }
    HRESULT GetWindowContext(IOleInPlaceFrame** frame, IOleInPlaceUIWindow** document, RECT* position, RECT* visible,
                             OLEINPLACEFRAMEINFO* info) override {
        return with(
            [&](KZROICONTROL& control) { return control.windowContext(frame, document, position, visible, info); });
    }
    HRESULT Scroll(SIZE) override {
        return with([](KZROICONTROL& control) {
            // The distance isn't passed on: `ScrollRequest` has no parameter for it. S_OK means
            // that the site has answered, not that anything has moved.
            return !isDocument(control) && askSite(control, &IROIControlSite::ScrollRequest) ? S_OK : E_NOTIMPL;
        });
    }
    HRESULT OnUIDeactivate(int32_t) override {
        return with([](KZROICONTROL& control) {
            return control.isControl ? control.leaveBorders() : control.onUIDeactivate();
        });
    }
    HRESULT OnInPlaceDeactivate() override {
        return with([](KZROICONTROL& control) {
            // The site hears of it before the control takes its state down, and whether it answers
            // makes no difference to what follows.
            askSite(control, &IROIControlSite::InPlaceDeactivating);
            return control.onInPlaceDeactivate();
        });
    }
    HRESULT DiscardUndoState() override {
        return with([](KZROICONTROL& control) {
            if (isDocument(control)) return E_NOTIMPL;
            return askSite(control, &IROIControlSite::DiscardUndo) ? S_OK : E_FAIL;
        });
    }
    HRESULT DeactivateAndUndo() override {
        return with([](KZROICONTROL& control) {
            // The condition groups as "document or answered": a document gets S_OK without the
            // site being asked, everything else needs an answer.
            return isDocument(control) || askSite(control, &IROIControlSite::DeactivateUndo) ? S_OK : E_FAIL;
        });
    }
    HRESULT OnPosRectChange(const RECT* position) override {
        return with([&](KZROICONTROL& control) {
            if (isDocument(control)) return E_NOTIMPL;
            if (!position) return E_INVALIDARG;
            // With a size mode set the site isn't told of the wish, but the object still gets the
            // rectangle below. The clipping rectangle is fetched after this call, so that it is
            // the one that holds once the site has heard of the new position.
            if (!control.sizeMode) askSite(control, &IROIControlSite::PositionChanged, position);
            RECT visible;
            if (control.clippingRectangle(&visible)) return E_FAIL;
            // The copy keeps the object alive through `SetObjectRects`, in which it may leave its
            // place and make the control let go of it. Without an object in place there is nothing
            // to do, which is no failure.
            const Counted<IOleInPlaceObject> object = control.inPlace.object;
            return object ? object->SetObjectRects(position, &visible) : S_OK;
        });
    }
};

// The outer window as the object sees it: borders, the shared menu, the status line and keys.
// Borders go to the same operations of the control as those of `DocumentWindow`, told apart by the
// first argument: true for the frame, false for the document.
class Frame final : public Part<IOleInPlaceFrame> {
public:
    using Part::Part;
    HRESULT QueryInterface(const GUID& id, void** out) override {
        // The frame answers for its base interfaces itself. Passed on, IOleInPlaceUIWindow would
        // yield the site's document window and so the borders of the wrong one, IOleWindow would
        // find nothing, and IUnknown would be the site's.
        const bool isOwn = id == IID_IUnknown || id == IOleWindow::id || id == IOleInPlaceUIWindow::id;
        return Part::QueryInterface(isOwn ? IOleInPlaceFrame::id : id, out);
    }
    HRESULT GetWindow(HWND* out) override {
        return with([&](KZROICONTROL& control) { return resultOf(control.frameWindow(out)); });
    }
    HRESULT ContextSensitiveHelp(int32_t enter) override {
        return tell(&IROIControlSite::HelpMode, static_cast<uint32_t>(enter));
    }
    HRESULT GetBorder(RECT* out) override {
        return with([&](KZROICONTROL& control) { return control.getBorder(true, out); });
    }
    HRESULT RequestBorderSpace(const BORDERWIDTHS* widths) override {
        return with([&](KZROICONTROL& control) { return control.requestBorderSpace(true, widths); });
    }
    HRESULT SetBorderSpace(const BORDERWIDTHS* widths) override {
        return with([&](KZROICONTROL& control) { return control.setBorderSpace(true, widths); });
    }
    HRESULT SetActiveObject(IOleInPlaceActiveObject* object, const char16_t* name) override {
        return with([&](KZROICONTROL& control) { return control.setActiveObject(object, name); });
    }
    HRESULT InsertMenus(HMENU shared, OLEMENUGROUPWIDTHS* widths) override {
        return with([&](KZROICONTROL& control) { return control.insertMenus(shared, widths); });
    }
    HRESULT SetMenu(HMENU shared, HOLEMENU descriptor, HWND object) override {
        return with([&](KZROICONTROL& control) { return control.setMenu(shared, descriptor, object); });
    }
    HRESULT RemoveMenus(HMENU shared) override {
        return with([&](KZROICONTROL& control) { return control.removeMenus(shared); });
    }
    HRESULT SetStatusText(const char16_t* text) override { return tell(&IROIControlSite::StatusText, text); }
    HRESULT EnableModeless(int32_t enable) override {
        return tell(&IROIControlSite::ModelessEnabled, static_cast<uint32_t>(enable));
    }
    // Only here the result counts as well: a window layer that knows nothing of the key hasn't used it.
    HRESULT TranslateAccelerator(const MSG* message, uint16_t command) override {
        return with([&](KZROICONTROL& control) {
            const Counted<IROIControlSite> asked = control.site;
            // `askSite` can't be used, as it gives back the flag and drops the result. A site that
            // sets this to 0 but returns E_NOTIMPL would count as answered there; here the key
            // stays unused.
            int32_t unanswered = 1;
            if (!asked || asked->FrameAccelerator(message, command, &unanswered) != S_OK || unanswered) return E_FAIL;
            return S_OK;
        });
    }

private:
    // For operations with one parameter before the flag. `Value` is deduced from the operation and
    // from the argument, and both must agree exactly; that is why the callers cast an int32_t to
    // uint32_t first.
    template <class Value>
    HRESULT tell(HRESULT (IROIControlSite::*operation)(Value, int32_t*), Value value) {
        return with([&](KZROICONTROL& control) { return askSite(control, operation, value) ? S_OK : E_FAIL; });
    }
};

class DocumentWindow final : public Part<IOleInPlaceUIWindow> {
public:
    using Part::Part;
    HRESULT QueryInterface(const GUID& id, void** out) override {
        // Its own identity and its base interfaces are answered here; every other id goes to the
        // site, so an object can get from the document window to the frame.
        if (id != IID_IUnknown && id != IOleWindow::id && id != IOleInPlaceUIWindow::id)
            return Part::QueryInterface(id, out);
        *out = static_cast<IOleInPlaceUIWindow*>(this);
        AddRef();
        return S_OK;
    }
    HRESULT GetWindow(HWND* out) override {
        return with([&](KZROICONTROL& control) { return windowOf(control, out); });
    }
    HRESULT ContextSensitiveHelp(int32_t) override { return E_NOTIMPL; }
    HRESULT GetBorder(RECT* out) override {
        return with([&](KZROICONTROL& control) { return control.getBorder(false, out); });
    }
    HRESULT RequestBorderSpace(const BORDERWIDTHS* widths) override {
        return with([&](KZROICONTROL& control) { return control.requestBorderSpace(false, widths); });
    }
    HRESULT SetBorderSpace(const BORDERWIDTHS* widths) override {
        return with([&](KZROICONTROL& control) { return control.setBorderSpace(false, widths); });
    }
    HRESULT SetActiveObject(IOleInPlaceActiveObject* object, const char16_t* name) override {
        // The same operation as for the frame: the control keeps no difference between an active
        // object set on the one or on the other.
        return with([&](KZROICONTROL& control) { return control.setActiveObject(object, name); });
    }
};

// Lets a links dialog work on the control's link as if it were a container with a list of one. The
// site's query doesn't hand this part out; it is reached through `links`.
class Links final : public Part<IOleUILinkContainer> {
public:
    using Part::Part;
    static constexpr uint32_t only_link = 1;

    // Walks the list: 0 asks for the first link and gives 1, 1 asks for the one after it and gives
    // 0, the end.
    uint32_t GetNextLink(uint32_t link) override { return link ? 0 : only_link; }
    HRESULT SetLinkUpdateOptions(uint32_t link, uint32_t option) override {
        return withLink(link, [&](KZROICONTROL& control) { return control.setLinkUpdateOptions(option); });
    }
    HRESULT GetLinkUpdateOptions(uint32_t link, uint32_t* out) override {
        return withLink(link, [&](KZROICONTROL& control) { return control.getLinkUpdateOptions(out); });
    }
    HRESULT SetLinkSource(uint32_t link, const char16_t* name, uint32_t fileLength, uint32_t* eaten,
                          int32_t validate) override {
        return withLink(
            link, [&](KZROICONTROL& control) { return control.setLinkSource(name, fileLength, eaten, validate != 0); });
    }
    HRESULT GetLinkSource(uint32_t link, BSTR* name, uint32_t* fileLength, BSTR* fullType, BSTR* shortType,
                          int32_t* isAvailable, int32_t* isSelected) override {
        return withLink(link, [&](KZROICONTROL& control) {
            return control.getLinkSource(name, fileLength, fullType, shortType, isAvailable, isSelected);
        });
    }
    HRESULT OpenLinkSource(uint32_t link) override {
        return withLink(link, [](KZROICONTROL& control) {
            // Activates with the defaults of the record. The result is S_OK whatever comes of the
            // activation.
            ROIACTIVATEINFO info;
            control.activate(info);
            return S_OK;
        });
    }
    HRESULT UpdateLink(uint32_t link, int32_t, int32_t) override {
        return withLink(link, [](KZROICONTROL& control) { return control.updateLink(); });
    }
    HRESULT CancelLink(uint32_t link) override {
        return withLink(link, [](KZROICONTROL& control) { return control.cancelLink(); });
    }

private:
    template <class Work>
    HRESULT withLink(uint32_t link, Work work) {
        // Any number but 1 is refused before the control is touched, also 0, which is the end mark
        // of `GetNextLink`.
        return link == only_link ? with(work) : E_FAIL;
    }
};

// Hears from the object that its data, view, name or state has changed, and turns that into
// notices for the window's parent. The calls have no result, so nothing can be reported back to
// the object.
class Sink final : public Part<IAdviseSink> {
public:
    using Part::Part;
    void OnDataChange(const FORMATETC*, const STGMEDIUM*) override {
        // Posted instead of called, so the event's script doesn't run while the object is still
        // within its own call.
        whenUsed([](KZROICONTROL& control) { control.postNotify(notice_data_change); });
    }
    void OnViewChange(uint32_t, int32_t) override {
        whenUsed([](KZROICONTROL& control) {
            // A script or the repaint can make the object report another change. That nested call
            // ends here and leaves the flag to the outer one, which clears it when it is through.
            if (std::exchange(control.isBusy, true)) return;
            // A negative answer of the event keeps the old picture: neither the size nor the
            // painting is renewed. With 0, also the value when there is no site, both happen, the
            // size first because the new view may have another one.
            if (control.notifyParent(notice_view_change) >= 0) {
                control.computeNaturalRectangle();
                control.requestRepaint();
            }
            control.isBusy = false;
        });
    }
    void OnRename(const char16_t*) override { tell(notice_rename); }
    void OnSave() override { tell(notice_save); }
    void OnClose() override {   // the functions of its program are gone; the next call starts it again
        // Not `whenUsed`: the connection must be cleared up in design mode and during release as
        // well. Only the notice after it depends on use.
        with([](KZROICONTROL& control) {
            if (control.dispatcher) control.dispatcher->close();
            control.inPlace.isLocked = control.isOpen = false;
            control.leaveInPlace();   // its window and menus, too
            return S_OK;
        });
        // Sent last, so a script that handles the event finds the control already out of its place
        // and marked as not open.
        tell(notice_close);
    }

private:
    template <class Work>
    void whenUsed(Work work) {
        with([&](KZROICONTROL& control) {
            // The question about design mode comes last because it goes to the site and may run
            // scripts; the two fields are cheap. A site that gives no answer counts as design, so
            // then no event is sent either.
            if (control.object && !control.isReleasing && !control.isDesignMode()) work(control);
            return S_OK;
        });
    }
    void tell(int32_t notice) {
        // The answer is dropped: a rename, a save or a close has already happened and can't be
        // refused.
        whenUsed([&](KZROICONTROL& control) { control.notifyParent(notice); });
    }
};

class DocumentSite final : public Part<IOleDocumentSite> {
public:
    using Part::Part;
    HRESULT ActivateMe(IOleDocumentView* given) override;
};

class ControlSite final : public Part<IOleControlSite> {
public:
    using Part::Part;
    HRESULT OnControlInfoChanged() override {
        return with([](KZROICONTROL& control) { return control.readControlInfo(), S_OK; });
    }
    HRESULT LockInPlaceActive(int32_t lock) override {
        return with([&](KZROICONTROL& control) {
            InPlaceState& state = control.inPlace;
            // Locks are counted. After two locks and a deactivation put off meanwhile, the first
            // unlock goes from 2 to 1 and does nothing, the second reaches 0 and makes up for the
            // deactivation. An unlock too many finds 0 and doesn't go below it. The pending mark
            // stays if the deactivation fails, so the next time the count reaches 0 it is tried
            // again.
            if (lock)
                ++state.locks;
            else if (state.locks && --state.locks == 0 && state.isDeactivationPending &&
                     !control.inPlaceDeactivate(false))
                state.isDeactivationPending = false;
            // Told on every call, not just when the count leaves or reaches 0, and after a
            // deactivation that the unlock has set off.
            control.notifyOwner(lock ? notify_locked_in_place : notify_unlocked_in_place);
            return S_OK;
        });
    }
    HRESULT GetExtendedControl(IDispatch** out) override;
    HRESULT TransformCoords(POINT* himetric, POINTF* container, uint32_t flags) override {
        if (!himetric || !container) return E_POINTER;
        return with([&](KZROICONTROL&) {
            // Container units are pixels here. Without this flag the conversion goes the other
            // way. The flags for position and size make no difference, as both are scaled alike
            // and nothing is added.
            if (flags & XFORMCOORDS_HIMETRICTOCONTAINER) {
                const SIZE pixels = pixelsOf({himetric->x, himetric->y});
                *container = {static_cast<float>(pixels.cx), static_cast<float>(pixels.cy)};
            } else {
                const SIZE extent = unitsOf({wholeOf(container->x), wholeOf(container->y)});
                *himetric = {extent.cx, extent.cy};
            }
            return S_OK;
        });
    }
    HRESULT TranslateAccelerator(const MSG*, uint32_t) override { return E_NOTIMPL; }
    HRESULT OnFocus(int32_t) override { return S_OK; }
    HRESULT ShowPropertyFrame() override {
        // Without a control the answer is E_NOTIMPL, not the E_FAIL that `with` would give.
        if (!control()) return E_NOTIMPL;
        return with([](KZROICONTROL& control) { return resultOf(control.showPropertyFrame()); });
    }

private:
    static int32_t wholeOf(float value) {   // a wild number is no undefined one
        constexpr float most = 1e9f;
        // Converting a float beyond the range of int32_t is undefined, and 1e9 lies well within
        // it. 12.7 becomes 12 and -12.7 becomes -12, while 3e9 gives 0. NaN fails both comparisons
        // and gives 0, too.
        return value > -most && value < most ? static_cast<int32_t>(value) : 0;
    }
};

class PropertySink final : public Part<IPropertyNotifySink> {
public:
    using Part::Part;
    HRESULT OnChanged(DISPID property) override {
        return with([&](KZROICONTROL& control) { return control.propertyChanged(property), S_OK; });
    }
    HRESULT OnRequestEdit(DISPID property) override {
        // S_FALSE is how this interface says no: the object should then leave the property as it
        // is.
        return with([&](KZROICONTROL& control) { return control.mayEditProperty(property) ? S_OK : S_FALSE; });
    }
};

// An IDispatch without a description.
class Functions : public Part<IDispatch> {
public:
    using Part::Part;
    HRESULT GetTypeInfoCount(uint32_t* out) override { return *out = 0, E_NOTIMPL; }
    HRESULT GetTypeInfo(uint32_t, LCID, ITypeInfo** out) override { return *out = nullptr, E_NOTIMPL; }
    HRESULT GetIDsOfNames(const GUID&, const char16_t* const*, uint32_t, LCID, DISPID* out) override {
        return *out = 0, E_NOTIMPL;
    }

protected:
    ~Functions() = default;
    // While the control is released or leaves its place, ambient reads and events are answered
    // with S_OK and nothing else, so an object that still calls during its shutdown sees no error
    // and starts no script.
    static bool isLeaving(const KZROICONTROL& control) { return control.isReleasing || control.inPlace.isDeactivating; }
};

// The properties of the surroundings that an object reads, such as colours or user mode. It is
// what the site gives for IDispatch.
class Ambient final : public Functions {
public:
    using Functions::Functions;
    HRESULT Invoke(DISPID member, const GUID& reserved, LCID, uint16_t flags, DISPPARAMS*, VARIANT* result, EXCEPINFO*,
                   uint32_t*) override {
        if (!(reserved == IID_NULL)) return E_INVALIDARG;
        return with([&](KZROICONTROL& control) {
            // Tested as a bit, so a call that allows a method or a property is refused as well.
            // `EventSink` does the reverse and needs that bit.
            if (flags & DISPATCH_METHOD) return DISP_E_MEMBERNOTFOUND;
            // Comes before the check of `result`, so while leaving even a call without one
            // succeeds; the variant stays as the caller left it.
            if (isLeaving(control)) return S_OK;
            return result ? control.ambientProperty(member, result) : E_INVALIDARG;
        });
    }
};

// Receives the object's events and fires them on the control. It is handed to the object through
// `eventSink`, since the site's IDispatch is the ambient one.
class EventSink final : public Functions {
public:
    using Functions::Functions;
    HRESULT QueryInterface(const GUID& id, void** out) override {
        *out = nullptr;
        const KZROICONTROL* own = control();
        // The id of the event interface is known only at run time, from the control's `events`.
        // Nothing is passed on to the site: there IDispatch would lead to the ambient properties,
        // and events sent to them would be lost.
        if (!own || (id != IID_IUnknown && id != IDispatch::id && id != own->events.interface)) return E_NOINTERFACE;
        *out = static_cast<IDispatch*>(this);
        AddRef();
        return S_OK;
    }
    HRESULT Invoke(DISPID member, const GUID& reserved, LCID, uint16_t flags, DISPPARAMS* arguments, VARIANT* result,
                   EXCEPINFO* exception, uint32_t*) override {
        if (!(reserved == IID_NULL)) return E_INVALIDARG;
        return with([&](KZROICONTROL& control) {
            if (!(flags & DISPATCH_METHOD)) return DISP_E_MEMBERNOTFOUND;
            // In design the event counts as delivered but nothing is run.
            if (isLeaving(control) || control.isDesigned) return S_OK;
            // An object may pass null for an event without arguments; the empty record lets
            // `fireEvent` take a reference in either case.
            DISPPARAMS none = {};
            return control.fireEvent(member, arguments ? *arguments : none, result, exception);
        });
    }
};

// The control as other objects see it by name: names become numbers through `extendedNames`, and
// `useExtended` carries them out. Given out by `ControlSite::GetExtendedControl`.
class Extended final : public Functions {
public:
    using Functions::Functions;
    HRESULT QueryInterface(const GUID& id, void** out) override {
        // IUnknown is answered with this part, not with the site, so that asking it again for
        // IDispatch leads back here and not to the ambient properties.
        if (id != IID_IUnknown && id != IDispatch::id) return Part::QueryInterface(id, out);
        *out = static_cast<IDispatch*>(this);
        AddRef();
        return S_OK;
    }
    HRESULT GetIDsOfNames(const GUID&, const char16_t* const* names, uint32_t count, LCID, DISPID* out) override {
        return with([&](KZROICONTROL& control) { return control.extendedNames(names, count, out); });
    }
    HRESULT Invoke(DISPID member, const GUID& reserved, LCID, uint16_t flags, DISPPARAMS* arguments, VARIANT* result,
                   EXCEPINFO*, uint32_t*) override {
        if (!(reserved == IID_NULL)) return E_INVALIDARG;
        return with([&](KZROICONTROL& control) {
            DISPPARAMS none = {};
            return control.useExtended(member, flags, arguments ? *arguments : none, result);
        });
    }
};

class SimpleFrame final : public Part<ISimpleFrameSite> {
public:
    using Part::Part;
    HRESULT PreMessageFilter(HWND window, uint32_t message, uintptr_t word, intptr_t value, intptr_t* result,
                             uint32_t* cookie) override;
    HRESULT PostMessageFilter(HWND, uint32_t, uintptr_t, intptr_t, intptr_t*, uint32_t) override { return S_FALSE; }
};

// The one counted object. All parts pass AddRef and Release to it, so a pointer to any of them
// keeps the whole alive. The control isn't counted: it must call `leave` before it goes.
class Site final : public platform::CountedObject<Site, ObjectSite> {
public:
    explicit Site(KZROICONTROL& control) : control_(&control) {}

    HRESULT QueryInterface(const GUID& id, void** out) override {
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        // After `leave` no interface is given out through the site, not even IUnknown.
        if (!control_) return E_FAIL;
        if (id == IID_IUnknown || id == IOleClientSite::id) *out = static_cast<IOleClientSite*>(this);
        // An object that finds this interface may open as a whole document instead of in place, so
        // it is offered just for the display type that can take one, and not in design.
        if (id == IOleDocumentSite::id && isDocument(*control_) && !control_->isDesigned)
            *out = static_cast<IOleDocumentSite*>(&documentSite_);
        answer<IAdviseSink>(id, out, sink_);
        answer<IOleInPlaceFrame>(id, out, frame_);
        answer<IOleInPlaceUIWindow>(id, out, documentWindow_);
        answer<IOleInPlaceSite>(id, out, inPlaceSite_);
        answer<IOleControlSite>(id, out, controlSite_);
        answer<IPropertyNotifySink>(id, out, propertySink_);
        // Objects look for ambient properties under the site's IDispatch. The sink for events and
        // the extended control have the same interface and thus need their own ways out.
        answer<IDispatch>(id, out, ambient_);
        answer<ISimpleFrameSite>(id, out, simpleFrame_);
        if (!*out) return E_NOINTERFACE;
        // Once for whichever pointer was set above, since they share the count.
        AddRef();
        return S_OK;
    }

    KZROICONTROL* control() const { return control_; }
    IOleInPlaceSite* inPlaceSite() override { return &inPlaceSite_; }
    IOleInPlaceFrame* frame() override { return &frame_; }
    IOleInPlaceUIWindow* documentWindow() override { return &documentWindow_; }
    IOleUILinkContainer* links() override { return &links_; }
    IAdviseSink* adviseSink() override { return &sink_; }
    IDispatch* eventSink() override { return &eventSink_; }
    IPropertyNotifySink* propertySink() override { return &propertySink_; }
    IDispatch* extended() { return &extended_; }
    void leave() override { control_ = nullptr; }

    HRESULT SaveObject() override {
        return with([](KZROICONTROL& control) {
            // The event comes before the saving and its answer isn't looked at, so it can't
            // prevent it.
            if (control.object && !control.isDesignMode()) control.notifyParent(notice_save_object);
            control.save(true);
            return S_OK;
        });
    }
    HRESULT GetMoniker(uint32_t, uint32_t, IUnknown** out) override {
        *out = nullptr;
        // There is never a moniker; the code only tells a document from the rest, and a site
        // without a control counts with the rest.
        return control_ && isDocument(*control_) ? E_NOTIMPL : E_FAIL;
    }
    HRESULT GetContainer(IOleContainer** out) override {
        *out = nullptr;
        return with([&](KZROICONTROL& control) {
            if (isDocument(control)) return E_NOTIMPL;
            HWND window = 0;
            if (control.documentWindow(&window)) return E_FAIL;
            *out = containerOf(window).detach();
            return *out ? S_OK : E_FAIL;
        });
    }
    HRESULT ShowObject() override {
        return with([](KZROICONTROL& control) {
            if (!isDocument(control)) control.requestRepaint();
            return S_OK;
        });
    }
    HRESULT OnShowWindow(int32_t isOpen) override {
        // Noted before the repaint that `ShowObject` asks for. After `leave` nothing is noted, and
        // `ShowObject` gives E_FAIL.
        if (control_) control_->isOpen = isOpen;
        return ShowObject();
    }
    HRESULT RequestNewObjectLayout() override {
        return with(
            [](KZROICONTROL& control) { return isDocument(control) ? S_OK : control.requestNewObjectLayout(); });
    }

private:
    template <class Interface, class Own>
    static void answer(const GUID& id, void** out, Own& part) {
        // The cast to the interface matters, as `out` is untyped and must hold exactly that
        // pointer. The count is left to the caller.
        if (id == Interface::id) *out = static_cast<Interface*>(&part);
    }
    template <class Work>
    HRESULT with(Work work) const {
        return withControl(control_, work);
    }

    KZROICONTROL* control_;
    InPlaceSite inPlaceSite_{*this};
    Frame frame_{*this};
    DocumentWindow documentWindow_{*this};
    Links links_{*this};
    Sink sink_{*this};
    DocumentSite documentSite_{*this};
    ControlSite controlSite_{*this};
    PropertySink propertySink_{*this};
    Ambient ambient_{*this};
    EventSink eventSink_{*this};
    Extended extended_{*this};
    SimpleFrame simpleFrame_{*this};
};

template <class Interface>
HRESULT Part<Interface>::QueryInterface(const GUID& id, void** out) {
    if (id == Interface::id) {   // also one that the site doesn't hand out by itself
        *out = static_cast<Interface*>(this);
        AddRef();
        return S_OK;
    }
    return site_.QueryInterface(id, out);
}
template <class Interface>
uint32_t Part<Interface>::AddRef() {
    return site_.AddRef();
}
template <class Interface>
uint32_t Part<Interface>::Release() {
    return site_.Release();
}
template <class Interface>
KZROICONTROL* Part<Interface>::control() const {
    return site_.control();
}

HRESULT ControlSite::GetExtendedControl(IDispatch** out) {
    *out = nullptr;
    return with([&](KZROICONTROL& control) {
        if (control.isDesigned) return E_FAIL;
        *out = Counted(site_.extended()).detach();
        return S_OK;
    });
}

// Opens the object as a document. The view is the given one, else the one kept from before, else a
// new one from the object. Nothing is stored in the control until the view is ready and the object
// is still the same.
HRESULT DocumentSite::ActivateMe(IOleDocumentView* given) {
    return with([&](KZROICONTROL& control) {
        const Counted<IOleObject> object = control.object;
        if (!object || !control.objectStorage) return E_FAIL;
        Counted<IStream> stream = control.documentStream;
        if (!stream && control.openDocumentStream(&stream)) return E_FAIL;
        Counted<IOleDocumentView> view = given ? Counted(given) : control.documentView;
        if (view) {
            // A view that exists already must be told its site and given its saved state.
            // `CreateView` below takes both as arguments.
            view->SetInPlaceSite(site_.inPlaceSite());
            view->ApplyViewState(stream.get());
        } else {
            const auto document = platform::query<IOleDocument>(object.get());
            if (!document) return E_FAIL;
            if (document->CreateView(site_.inPlaceSite(), stream.get(), 0, view.out()) < 0 || !view)
                return E_OUTOFMEMORY;
        }
        // The calls above run the object's code, in which the control may have been given another
        // object. Then this view and stream belong to the old one and mustn't be stored.
        if (!control.isStillOf(object.get())) return E_FAIL;
        control.documentStream = stream;
        control.documentView = view;
        view->UIActivate(1);
        RECT place;
        // Without an answer the rectangle is empty, not undefined, as `scrolledRectangle` clears
        // it first. It is set before `Show`, so the view doesn't appear at another size.
        control.scrolledRectangle(&place);
        view->SetRect(&place);
        view->Show(1);
        return S_OK;
    });
}

// Messages that a control within the control sends to it go back to where they came from.
HRESULT SimpleFrame::PreMessageFilter(HWND window, uint32_t message, uintptr_t word, intptr_t value, intptr_t* result,
                                      uint32_t*) {
    return with([&](KZROICONTROL& control) {
        ROIFORWARDINFO info{&control, window, message, word, value, 0};
        // `result` is optional, and is written only if the message was forwarded; otherwise it
        // keeps the caller's value.
        if (KZROI_ControlForwardMessage(&info) && result) *result = info.result;
        return S_OK;
    });
}

}   // namespace

ObjectSite* ole::newObjectSite(KZROICONTROL& control) {
    // Null when memory runs out, so the caller has to check it.
    return new (std::nothrow) Site(control);
}
