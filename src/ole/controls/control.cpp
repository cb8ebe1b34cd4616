// A control's life: how it begins and ends, and how its object is connected, activated and let go.

#include "ole/controls/control.h"

#include <cstring>

#include "class_fields.h"
#include "foundation/process/tasks.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session.h"
#include "ole/application.h"
#include "ole/controls/document_window.h"
#include "ole/controls/registered_controls.h"
#include "ole/controls/site_calls.h"
#include "ole/controls/sites.h"
#include "ole/controls/wait_pointer.h"
#include "platform/components.h"
#include "platform/environment.h"
#include "platform/resources.h"
#include "toolkit/contexts.h"
#include "toolkit/embedding/pictures.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/window.h"

using namespace ole;
using platform::callOutside;
using platform::Counted;
using platform::query;
using platform::embedding::pixelsOf;
using platform::embedding::wideText;

namespace {

template <size_t size>
std::string textIn(const char (&field)[size]) {
    // A full field may have no closing zero: four characters in a field of four give a text of
    // four and no reading beyond it.
    return {field, strnlen(field, size)};
}

}   // namespace

// The site is made before the control is entered anywhere, so if that allocation fails, no list is
// left pointing to a control that was never finished.
KZROICONTROL::KZROICONTROL(const ROICONTROLCREATEINFO& info)
    : objectName(textIn(info.objectName)),
      applicationName(textIn(info.applicationName)),
      notify(info.notify.get()),
      notifyData(info.notifyData.get()),
      site(info.site.get()),
      session(info.session.get()) {
    *objectSite.out() = newObjectSite(*this);
    if (!objectSite) throw std::bad_alloc();
    if (session) enterControl(*this);
    if (ob_obinst* given = info.instance ? info.instance->get() : nullptr; given && session) {
        // Registers the address of the member as the place of the reference; the destructor clears
        // it through the same address. It is done only with a session, so a control that got its
        // instance here has both.
        ob_insert_inst_ref_dbg(session, given, &instance, __FILE__, __LINE__);
        instance = given;
    }
    if (instance) createDispatcher();
    HWND window = 0;
    if (!documentWindow(&window)) enterDocumentWindow(window, *this);
}

// Undoes the constructor, with the object first, since letting go of it still needs the site, the
// windows and the dispatcher. The site and the dispatcher are counted and may outlive the control,
// so both are cut off from it before it is gone.
KZROICONTROL::~KZROICONTROL() {
    releaseObject();
    if (isDropTarget) {
        isDropTarget = 0;
        isDropTargetChanged();
    }
    detach();
    leaveDocumentWindow(*this);
    objectSite->leave();
    if (dispatcher) {
        dispatcher->setControl(nullptr);
        dispatcher->close();
        dispatcher->letGo();
    }
    leaveControl(*this);
    if (session && instance) ob_clear_instance_ref(session, &instance);
}

int32_t KZROICONTROL::letGo() {
    constexpr int32_t ending = 1 << 30;   // whoever holds it for a call now doesn't end it again
    const int32_t left = --references_;
    if (left) return left;
    // During the destructor, releaseObject() holds the control again: the count goes from 2^30 to
    // 2^30 + 1 and back to 2^30. That isn't zero, so letGo() returns there instead of deleting a
    // second time.
    references_ = ending;
    delete this;
    return 0;
}

// Used after calls to outside code, which may have run another session in the meantime. Without a
// session it does nothing.
void KZROICONTROL::becomeCurrent() const {
    if (session && rt_get_current_this() != session) rt_add_task(session);
}

// ---- connecting

int32_t KZROICONTROL::connectObject(bool pushExtent) {
    // Connects an object that is already in place: its status and control interface first, then
    // properties and notifications, then its size, and last its activation. Code called on the way
    // may remove or replace the object, so isStillOf() is asked again between the steps; own keeps
    // the first object alive until the end.
    const Counted<IOleObject> own = object;
    if (!own) return no_object;
    const HeldControl held(*this);
    // Connecting again doesn't count the object twice; releaseObject() takes it off the count by
    // the same flag.
    if (!std::exchange(isCounted_, true)) KZROI_ActiveObjectAdded();
    miscStatus = 0;
    callOutside(E_UNEXPECTED, [&] { return own->GetMiscStatus(DVASPECT_CONTENT, &miscStatus); });
    if (isControl) {
        control = query<IOleControl>(own.get());
        if (control) initControl();
        if (!isStillOf(own.get())) return no_object;
        std::string classId;
        if (!classIdText(&classId) && platform::classesText("CLSID\\" + classId + "\\DisplayMode", "SizeMode") == "1")
            sizeMode = natural_size;
    }
    // Running the object early is a matter of the environment; otherwise it stays as it is until
    // activation or automation needs it.
    if (platform::hasVariableLike("KZPreLoadControl=") && !OleIsRunning(own.get())) {
        const WaitPointer wait;
        OleRun(own.get());
    }
    // Without its module a control is only kept.
    if (const int32_t failed = setUpProperties(); failed && control) return failed;
    if (!isStillOf(own.get())) return no_object;

    adviseView();
    // The two connection numbers are kept for releaseObject(), which needs them to disconnect; one
    // that stays 0 means not connected. ADVF_NODATA asks to be told of changes without the data
    // being sent along.
    callOutside(E_UNEXPECTED, [&] {
        own->Advise(objectSite->adviseSink(), &objectConnection);
        const FORMATETC format = drawnFormat;
        if (const auto data = query<IDataObject>(own.get()))
            data->DAdvise(&format, ADVF_NODATA, objectSite->adviseSink(), &dataConnection);
        return S_OK;
    });
    computeNaturalRectangle();
    if (pushExtent) updateExtent();
    resetIconCache();
    becomeCurrent();
    if (!isStillOf(own.get())) return no_object;

    // At run time an object is activated at once if it wants that when visible and isn't invisible
    // at run time, or if it is shown as a document. At design time it isn't activated.
    const bool isSeen = miscStatus & OLEMISC_ACTIVATEWHENVISIBLE && !(miscStatus & OLEMISC_INVISIBLEATRUNTIME);
    if (isDesigned || (!isSeen && displayType != display_document)) return done;
    // Stays 0 if neither way below gives a window. Then nothing is activated, and place, which has
    // no value yet, isn't used.
    HWND window = 0;
    RECT place;
    if (isControl && !usesDocumentWindow()) {
        if (!controlWindow(&window)) GetClientRect(window, &place);
    } else if (!documentWindow(&window)) {
        scrolledRectangle(&place);
    }
    if (!window || !isStillOf(own.get())) return done;
    if (!OleIsRunning(own.get())) OleRun(own.get());
    const int32_t verb = displayType == display_document ? OLEIVERB_SHOW : OLEIVERB_INPLACEACTIVATE;
    // The result isn't looked at: an object that refuses to be activated is still connected, so
    // the answer is done.
    callOutside(E_UNEXPECTED, [&] { return own->DoVerb(verb, nullptr, objectSite.get(), -1, window, &place); });
    becomeCurrent();
    return done;
}

// Lets go of the object and puts the members that describe it back to their beginnings.
// Deactivating and disconnecting call outside code that may come back here; isReleasing makes such
// an inner call return at once.
void KZROICONTROL::releaseObject() {
    if (isReleasing) return;
    isReleasing = true;
    const HeldControl held(*this);
    inPlaceDeactivate(true);
    inPlace.object = {};
    if (auto selection = std::exchange(inPlace.selection, {})) {
        selection->isSelected = 0;
        select(*selection);
        // Emptied once more, so that nothing select() may have put there outlives the object.
        inPlace.selection.reset();
    }
    if (dispatcher) dispatcher->close();

    // The members are emptied before anything is disconnected: code that calls back finds no
    // object, while the locals keep the interfaces alive until the function ends.
    const Counted<IOleObject> own = std::exchange(object, {});
    const Counted<IOleControl> ownControl = std::exchange(control, {});
    const Counted<IViewObject> ownView = std::exchange(view, {});
    const auto connections = std::exchange(events, {});
    link = {};
    if (own) {
        // Disconnects with the numbers that connecting left, skipping those that are 0. The site
        // is taken away last, after the object has been closed.
        callOutside(E_UNEXPECTED, [&] {
            if (const auto data = dataConnection ? query<IDataObject>(own.get()) : Counted<IDataObject>())
                data->DUnadvise(dataConnection);
            if (const auto points = query<IConnectionPointContainer>(ownControl.get())) {
                const std::pair<GUID, uint32_t> all[] = {{IPropertyNotifySink::id, connections.propertyConnection},
                                                         {connections.interface, connections.eventConnection}};
                for (const auto& [interface, connection] : all) {
                    Counted<IConnectionPoint> point;
                    if (connection && points->FindConnectionPoint(interface, point.out()) >= 0)
                        point->Unadvise(connection);
                }
            }
            return S_OK;
        });
        // Each of these may fail on its own.
        callOutside(E_UNEXPECTED, [&] { return ownView ? ownView->SetAdvise(drawnFormat.aspect, 0, nullptr) : S_OK; });
        callOutside(E_UNEXPECTED, [&] { return objectConnection ? own->Unadvise(objectConnection) : S_OK; });
        // Only a running document is closed, and without saving, so whoever wants its changes must
        // save before.
        callOutside(E_UNEXPECTED,
                    [&] { return !isControl && OleIsRunning(own.get()) ? own->Close(OLECLOSE_NOSAVE) : S_OK; });
        callOutside(E_UNEXPECTED, [&] { return own->SetClientSite(nullptr); });
    }
    dataConnection = objectConnection = 0;
    documentView = {};
    documentStream = {};
    controlStorage = {};
    objectStorage = {};
    fileName.clear();
    if (picture) DeleteObject(std::exchange(picture, 0));
    pictureSize = {};
    // With the picture gone the next object has to be drawn afresh.
    isPictureOld = true;
    objectRectangle = naturalRectangle = {};
    isOpen = hasControlInfo = isExclusive = isTriState = false;
    miscStatus = 0;
    if (std::exchange(isCounted_, false)) KZROI_ActiveObjectRemoved();
    isReleasing = false;
    becomeCurrent();
}

void KZROICONTROL::clear() {
    const HeldControl held(*this);
    detach();
    releaseObject();
    // Comes after releaseObject(), which still reads it to decide whether to close the object.
    isControl = false;
    invalidate();
    askSite(*this, &IROIControlSite::ObjectCleared);
    // Cleared after the site was told, so the class name can still be read during that call.
    className.clear();
    if (dispatcher) dispatcher->close();
}

void KZROICONTROL::objectReplaced() {
    const HeldControl held(*this);
    setHostNames();
    invalidate();
    askSite(*this, &IROIControlSite::ObjectReplaced);
}

// ---- verbs

int32_t KZROICONTROL::activate(ROIACTIVATEINFO& info) {
    // Turns the kind of activation into a verb and the rectangle into pixels, then does the verb.
    // Ending an activation returns from the switch and touches neither the rectangle nor the
    // extent.
    const Counted<IOleObject> own = object;
    if (!own) return no_control;   // as if there were none
    const HeldControl held(*this);
    int32_t verb;
    switch (info.kind) {
    case activation_open: verb = OLEIVERB_OPEN; break;
    case activation_show: verb = OLEIVERB_SHOW; break;
    case activation_hide: verb = OLEIVERB_HIDE; break;
    case activation_ui_active: verb = OLEIVERB_UIACTIVATE; break;
    case activation_primary:
    case activation_primary_too: verb = OLEIVERB_PRIMARY; break;
    case activation_discard_undo: verb = OLEIVERB_DISCARDUNDOSTATE; break;
    case activation_verb: verb = info.verb; break;
    case activation_end: return inPlaceDeactivate(false);
    default: return bad_activation;
    }
    // For a control, whatever kind got this far means its property pages; if it can't show them
    // itself, showPropertyFrame() does so below.
    if (isControl) verb = OLEIVERB_PROPERTIES;

    // The rectangle comes in tenths of a millimetre with y pointing up, so a top of -100, 10 mm
    // down, becomes a positive pixel row. It is changed in place: the caller finds pixels
    // afterwards, and passing the same info again would convert it twice.
    const platform::WindowContext screen;
    const int32_t mode = SetMapMode(screen, MM_LOMETRIC);
    POINT corners[] = {{info.rectangle.left, info.rectangle.top}, {info.rectangle.right, info.rectangle.bottom}};
    LPtoDP(screen, corners, 2);
    SetMapMode(screen, mode);
    info.rectangle = {corners[0].x, corners[0].y, corners[1].x, corners[1].y};

    updateExtent();
    bool isBoundAnew = false;
    // Goes round a second time at most, and only for a link whose source changed its class: it is
    // bound anew despite that, and the verb tried again. A second OLE_E_CLASSDIFF finds
    // isBoundAnew set and gives up.
    for (;;) {
        const HRESULT result = callOutside(E_UNEXPECTED, [&] {
            return own->DoVerb(verb, info.message, objectSite.get(), -1, info.parent, &info.rectangle);
        });
        becomeCurrent();
        if (result >= 0) break;
        if (isControl) return showPropertyFrame() ? int32_t{verb_failed} : done;
        switch (result) {
        case E_NOTIMPL: return not_implemented;
        case DV_E_LINDEX: return no_such_part;
        case OLEOBJ_E_NOVERBS: return no_verbs;
        // Leaves the switch, not the loop, and goes on to the binding below.
        case OLE_E_CLASSDIFF: break;
        default: return verb_failed;
        }
        const auto source = query<IOleLink>(own.get());
        if (!source || std::exchange(isBoundAnew, true)) return verb_failed;
        if (callOutside(E_UNEXPECTED, [&] { return source->BindToSource(OLELINKBIND_EVENIFCLASSDIFF); }) < 0)
            return binding_refused;
    }
    if (!isStillOf(own.get())) return done;
    // The flag is exchanged only for this verb, thanks to the order of the conditions, and keeps
    // repeated activations from locking the object more than once.
    if (verb == OLEIVERB_INPLACEACTIVATE && !std::exchange(inPlace.isLocked, true)) OleLockRunning(own.get(), 1, 0);
    // Property pages may have changed the object, so the parent is told to save it.
    if (verb == OLEIVERB_PROPERTIES) notifyParent(notice_save);
    return done;
}

// The plain way to do a verb: no change of units, no second try, and one code for whatever fails.
// The place is relative to the control's own window, hence it starts at 0, 0. If there is no
// window the verb is done with 0 for it.
int32_t KZROICONTROL::doVerb(int32_t verb) {
    const Counted<IOleObject> own = object;
    if (!own) return verb_not_done;
    const HeldControl held(*this);
    HWND window = 0;
    controlWindow(&window);
    const RECT place{0, 0, objectRectangle.width(), objectRectangle.height()};
    const HRESULT result =
        callOutside(E_UNEXPECTED, [&] { return own->DoVerb(verb, nullptr, objectSite.get(), 0, window, &place); });
    becomeCurrent();
    return result < 0 ? int32_t{verb_not_done} : done;
}

int32_t KZROICONTROL::showPropertyFrame() {
    constexpr uint32_t caption = 8010;
    constexpr uint32_t most_pages = 64;
    const Counted<IOleObject> own = object;
    const auto pages = query<ISpecifyPropertyPages>(own.get());
    if (!pages) return no_pages;
    const HeldControl held(*this);
    GUID classes[most_pages];
    uint32_t count = 0;
    if (callOutside(E_UNEXPECTED, [&] { return pages->GetPages(classes, most_pages, &count); }) < 0)
        return pages_not_told;
    HWND window = 0;
    // Without a document window the active one owns the frame.
    if (documentWindow(&window)) window = GetActiveWindow();
    IUnknown* const objects[] = {own.get()};
    OleCreatePropertyFrame(window, wideText(platform::findString(caption)).c_str(), 1, objects,
                           std::min(count, most_pages), classes,
                           dispatcher ? dispatcher->language : LOCALE_USER_DEFAULT);
    becomeCurrent();
    return done;
}

// ---- names and looks

int32_t KZROICONTROL::setHostNames() {
    constexpr int32_t no_object_to_name = -6083;
    const Counted<IOleObject> own = object;
    if (!own) return no_object_to_name;
    // The wide texts are temporaries that live until the end of the whole expression, so their
    // pointers hold during the call.
    callOutside(E_UNEXPECTED,
                [&] { return own->SetHostNames(wideText(applicationName).c_str(), wideText(objectName).c_str()); });
    becomeCurrent();
    return done;
}

int32_t KZROICONTROL::setDisplayType(int32_t type) {
    if (isControl || type == displayType) return done;
    // Kept even without an object, since connectObject() reads it for the next one.
    displayType = type;
    if (!object) return done;
    isPictureOld = true;
    resetIconCache();
    invalidate();
    return done;
}

void KZROICONTROL::requestRepaint() {
    // An object with its user interface active is left to paint itself, and a request that comes
    // while drawing would otherwise start the next drawing without end.
    if (inPlace.isUiActive || isDrawing) return;
    isPictureOld = true;
    invalidate();
}

// Keeps the corner where it is and takes the size the object wants now: with left at 10 and a
// width of 200 pixels, right becomes 210. The clipping rectangle stays that of the surroundings.
HRESULT KZROICONTROL::requestNewObjectLayout() {
    const Counted<IViewObject> own = view;
    SIZE extent;
    if (!own || callOutside(E_UNEXPECTED, [&] { return own->GetExtent(DVASPECT_CONTENT, &extent); }) < 0) return E_FAIL;
    RECT position, visible;
    scrolledRectangle(&position);
    clippingRectangle(&visible);
    const SIZE size = pixelsOf(extent);
    position.right = position.left + size.cx;
    position.bottom = position.top + size.cy;
    return inPlaceSetObjectRects(position, visible) ? E_FAIL : S_OK;
}

// ---- automation

// With a script's object its field `object` stands for the functions of what is embedded.
int32_t KZROICONTROL::createDispatcher() {
    // There is one dispatcher for the control's life, and later calls only connect it to the
    // present object.
    if (dispatcher) return updateDispatcher();
    if (session && instance) {
        constexpr uint32_t field = system_classes::OleControlBase::object;
        ob_obinst* functions = nullptr;
        ob_instantiate_child_object(session, instance, system_classes::OleObject::class_code, field, &functions);
        dispatcher = dispatcherOf(session, functions);
        // The dispatcher of a script's object is shared, so a reference is added; a new one comes
        // with its first reference. The destructor lets go of one either way.
        if (dispatcher) dispatcher->hold();
    } else {
        dispatcher = new KZROIDISPATCHER(session, nullptr);
    }
    if (dispatcher) dispatcher->setControl(this);
    return object ? updateDispatcher() : int32_t{done};
}

// Points the dispatcher at the functions of the present object, which has to be running for that.
// Running it may replace it, so it is checked again before anything is assigned. A secured session
// gets done as its answer, with nothing assigned.
int32_t KZROICONTROL::updateDispatcher() {
    const Counted<IOleObject> own = object;
    if (!own) return no_object;
    const HeldControl held(*this);
    if (!OleIsRunning(own.get())) {
        const WaitPointer wait;
        OleRun(own.get());
        becomeCurrent();
    }
    // A document can load and save files, so a secured session doesn't get to its members.
    if (!dispatcher || !isStillOf(own.get()) || (session && session->secured)) return done;
    Counted<IUnknown> source(own.get());
    // A link has the functions of what it is bound to, so these are asked for there and not from
    // the link itself.
    if (link) {
        const Counted<IOleLink> asked = link;
        callOutside(E_UNEXPECTED, [&] { return asked->GetBoundSource(source.out()); });
    }
    if (!source) return no_interface;
    const auto functions = query<IDispatch>(source.get());
    if (!functions) return no_automation;
    return dispatcher->assign(functions.get());
}
