// The flat functions: each looks whether there is a control, holds it, calls one operation, and packs the result.

#include "ole/controls/control_functions.h"

#include <cstring>
#include <initializer_list>
#include <memory>

#include "class_fields.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_parts.h"
#include "ole/application.h"
#include "ole/controls/control.h"
#include "ole/controls/registered_controls.h"
#include "ole/controls/wait_pointer.h"
#include "ole/dialogs/insert_object.h"
#include "ole/dialogs/member_sheet.h"
#include "ole/dispatcher_functions.h"
#include "ole/member_lists.h"
#include "ole/numbers.h"
#include "platform/global.h"
#include "platform/hand_out.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"

using namespace ole;

namespace {

using ScriptNumbers = std::initializer_list<Number>;

// A bare code.
template <class Work>
int32_t use(KZROICONTROL* control, Work work, int32_t withoutControl = no_control) {
    // The answer for a missing control is no_control unless the caller names another. Functions
    // that answer a flag, or that may ignore a missing control, pass 0.
    if (!control) return withoutControl;
    // The operation may run scripts that give back the last other reference. This one lasts until
    // the result is there, so the control can't go away in the middle of its own method.
    const HeldControl held(*control);
    // The cast lets the work return a bool, a named code or an HRESULT alike. Both branches must
    // have the type int32_t, hence the braces around out_of_memory.
    return withinMemory(int32_t{out_of_memory}, [&] { return static_cast<int32_t>(work(*control)); });
}
// For functions whose callers want a packed status instead of a bare code. Each pair in `numbers`
// gives an operation's code and the number that a script sees for it, so {no_object, -1} turns
// no_object into -1.
template <class Work>
int32_t call(KZROICONTROL* control, Work work, ScriptNumbers numbers = {}) {
    // For a null control the code is no_control, and the table isn't consulted for it. An entry
    // for no_control in a table therefore counts only when the operation itself answers that.
    const int32_t code = use(control, work);
    // A missing control is always an ordinary failure.
    return control ? statusFor(code, {numbers.begin(), numbers.size()}) : status(code);
}
// As `call`, with the wait pointer for as long as the operation takes. It is a local object, so
// every way out ends it.
template <class Work>
int32_t callWaiting(KZROICONTROL* control, Work work, ScriptNumbers numbers = {}) {
    const WaitPointer wait;
    return call(control, work, numbers);
}
// For plain questions: the work returns the value, and it is stored only when there is a control
// and a place for it. Without a control *out stays as it was, so callers must look at the status
// first. A bool arrives as 0 or 1.
template <class Value, class Work>
int32_t give(KZROICONTROL* control, Value* out, Work work) {
    return call(control, [&](KZROICONTROL& own) {
        if (!out) return int32_t{null_request};
        *out = work(own);
        return int32_t{done};
    });
}

// The table by which a session finds its controls from their numbers. It doesn't hold them: a
// control may go before the session, by leaveControl, or stay longer, which the destructor
// provides for.
struct Controls {   // of a session
    Numbers<KZROICONTROL> numbers;
    ~Controls() {
        // Controls that others still hold outlive the session. They lose the session, the script's
        // object and the number together, so that leaveControl later doesn't look for a table that
        // is gone.
        numbers.forEach([](KZROICONTROL* left) {
            left->session = nullptr;
            left->instance = nullptr;
            left->number = 0;
        });
    }
};

}   // namespace

// Needs a control with a session, and gives it the number by which scripts know it. Its
// counterpart is leaveControl.
void ole::enterControl(KZROICONTROL& control) {
    control.number = partOf<Controls>(control.session).numbers.add(&control);
}
void ole::leaveControl(KZROICONTROL& control) {
    // A control without a session or number isn't in a table. As the number becomes 0 below, a
    // second call does nothing.
    if (control.session && control.number) partOf<Controls>(control.session).numbers.remove(control.number);
    control.number = 0;
}
// 0 stands for no control, and also for one that isn't in a session's table.
uint32_t ole::numberOfControl(KZROICONTROL* control) {
    return control ? control->number : 0;
}
// Finds the control behind a script's object by the number in its Handle field, or null.
KZROICONTROL* ole::controlOf(obThis* session, ob_obinst* instance) {
    if (!session || !instance) return nullptr;
    const uint32_t number = ob_get_ulong_field(session, instance, system_classes::OleControlBase::Handle);
    KZROICONTROL* control = partOf<Controls>(session).numbers.find(number);
    // The number alone isn't enough: the field may hold an old one or that of another object. Only
    // a control that points back to this same instance counts.
    return control && control->instance.get() == instance ? control : nullptr;
}

// ---- life

int32_t KZROI_ControlCreate(const ROICONTROLCREATEINFO* info, KZROICONTROL** out) {
    // Nothing is written before both pointers are known. From then on *out is null until the
    // control is complete, so a failure leaves null there.
    if (!info || !out) return status(null_request);
    *out = nullptr;
    // The first control may come before anybody has begun the application, so that is done here on
    // demand. If it fails, no control is made.
    if (!currentApplication())
        if (const int32_t failed = KZROI_Init()) return status(codeOf(failed), not_begun_failure);
    return withinMemory(status(no_memory_for_control), [&] {
        // A control begins with one reference, which belongs to the caller and is given back by
        // KZROI_ControlDestroy.
        auto* made = new KZROICONTROL(*info);
        // Only where the constructor hasn't provided a dispatcher already.
        if (!made->dispatcher) made->createDispatcher();
        *out = made;
        return 0;
    });
}
// Gives back one reference, no more. If an operation further up the stack still holds the control,
// it lives until that one returns. What goes into the status is the number of references left.
int32_t KZROI_ControlDestroy(KZROICONTROL* control) {
    return control ? status(control->letGo()) : status(no_control);
}
// The data belongs to the procedure, so both are replaced in one call. The answer is a bare code.
int32_t KZROI_ControlSetNotify(KZROICONTROL* control, ROINOTIFYPROC* procedure, void* data) {
    return use(control, [&](KZROICONTROL& own) { return own.notify = procedure, own.notifyData = data, done; });
}
// Answers 0 even without a control, so the caller can't learn from it whether the site was set.
int32_t KZROI_ControlSetIROIClientSite(KZROICONTROL* control, IROIControlSite* site) {
    use(control, [&](KZROICONTROL& own) { return own.site = platform::Counted(site), done; });
    return 0;
}
int32_t KZROI_ControlGetIROIControlSite(KZROICONTROL* control, IROIControlSite** out) {
    // The copy has a reference of its own, and detach passes it to the caller, who must release
    // it. Without a control *out isn't touched, though the answer is 0.
    if (control && out) *out = platform::Counted(control->site).detach();
    return 0;
}
// The pointer goes out as it is, without a reference for the caller: the control's own one keeps
// the dispatcher.
int32_t KZROI_ControlGetDispatcher(KZROICONTROL* control, KZROIDISPATCHER** out) {
    return give(control, out, [](KZROICONTROL& own) { return own.dispatcher; });
}
int32_t KZROI_ControlGetDispatchObInst(KZROICONTROL* control, obThis* session, ob_obinst** out) {
    // The dispatcher must know the object's own functions before a script gets an instance for it.
    // A missing control also leaves here, before `control` is read below.
    if (const int32_t failed = call(control, [](KZROICONTROL& own) { return own.updateDispatcher(); })) return failed;
    return KZROI_DispatcherCreateObInst(control->dispatcher, session, out);
}
int32_t KZROI_ControlGetIUnknown(KZROICONTROL* control, void** out) {
    // Bare codes here. *out is cleared before the control is looked at, so it is null for a
    // missing control as well.
    if (!out) return null_request;
    *out = nullptr;
    // The caller gets a reference of its own and must release it. An empty control gives null and
    // still answers done. The cast comes before the change to void*, as that keeps the address it
    // is given and the caller will take it for an IUnknown.
    return use(control, [&](KZROICONTROL& own) {
        *out = static_cast<IUnknown*>(platform::Counted(own.object).detach());
        return done;
    });
}

// ---- settings

int32_t KZROI_ControlSetDisplayType(KZROICONTROL* control, int32_t type) {
    return call(control, [&](KZROICONTROL& own) { return own.setDisplayType(type); });
}
int32_t KZROI_ControlGetDisplayType(KZROICONTROL* control, int32_t* out) {
    return give(control, out, [](KZROICONTROL& own) { return own.displayType; });
}
int32_t KZROI_ControlSetContentsAllowed(KZROICONTROL* control, int32_t value) {
    // Only the setting changes. An object that is already there stays, even if its kind is no
    // longer among those allowed.
    return call(control, [&](KZROICONTROL& own) { return own.contentsAllowed = value, done; });
}
int32_t KZROI_ControlGetContentsAllowed(KZROICONTROL* control, int32_t* out) {
    return give(control, out, [](KZROICONTROL& own) { return own.contentsAllowed; });
}
int32_t KZROI_ControlSetLinkUpdateOptions(KZROICONTROL* control, int32_t value) {
    return call(control, [&](KZROICONTROL& own) {
        // The field comes first, because setLinkUpdate takes no argument and goes by the control's
        // setting.
        own.linkUpdateOption = value;
        own.setLinkUpdate();
        return done;
    });
}
// This is the control's own setting. The link itself isn't asked.
int32_t KZROI_ControlGetLinkUpdateOptions(KZROICONTROL* control, int32_t* out) {
    return give(control, out, [](KZROICONTROL& own) { return own.linkUpdateOption; });
}
int32_t KZROI_ControlSetSizeMode(KZROICONTROL* control, int32_t mode) {
    // The new mode must be in place before the site is asked to repaint, or the old one could be
    // drawn once more.
    return call(control, [&](KZROICONTROL& own) { return own.sizeMode = mode, own.invalidate(), done; });
}
int32_t KZROI_ControlSetIsDropTarget(KZROICONTROL* control, int32_t flag) {
    return call(control, [&](KZROICONTROL& own) {
        // `exchange` stores the flag and returns the old one, so the window is registered anew
        // only on a change. From 0 to 1 isDropTargetChanged runs and finds the new value in the
        // field; from 1 to 1 nothing happens.
        return std::exchange(own.isDropTarget, flag) == flag ? int32_t{done} : own.isDropTargetChanged();
    });
}
int32_t KZROI_ControlSetDisplayName(KZROICONTROL* control, const char* name) {
    // A null name counts as an empty one. setHostNames has no parameter for it, so the field must
    // be set before.
    return use(control, [&](KZROICONTROL& own) { return own.objectName = name ? name : "", own.setHostNames(); });
}
// A missing control answers 0 here and in the two functions below: nobody is there to hear of the
// change, and that isn't reported as a failure.
int32_t KZROI_ControlAttributeChanged(KZROICONTROL* control, int32_t field) {
    return use(
        control, [&](KZROICONTROL& own) { return own.attributeChanged(field); }, 0);
}
int32_t KZROI_ControlWindowAttributeChanged(KZROICONTROL* control, int32_t field) {
    return use(
        control, [&](KZROICONTROL& own) { return own.windowAttributeChanged(field); }, 0);
}
int32_t KZROI_ControlDisplayAsDefault(KZROICONTROL* control, int32_t flag) {
    return use(
        control, [&](KZROICONTROL& own) { return own.displayAsDefault(flag); }, 0);
}
// Unlike the functions above, this one answers no_control when there is none.
int32_t KZROI_ControlFreezeEvents(KZROICONTROL* control, int32_t flag) {
    return use(control, [&](KZROICONTROL& own) { return own.freezeEvents(flag); });
}
int32_t KZROI_ControlSetResized(KZROICONTROL* control, int32_t flag) {
    return call(control, [&](KZROICONTROL& own) { return own.isResized = flag, done; });
}

// ---- activation, and use in place

int32_t KZROI_ControlActivate(KZROICONTROL* control, ROIACTIVATEINFO* info) {
    // Five failures have numbers of their own, so a script can tell an empty control (-1) from a
    // verb that wasn't carried out (-5). A null `info` answers no_control, not null_request as
    // elsewhere.
    return callWaiting(
        control, [&](KZROICONTROL& own) { return info ? own.activate(*info) : int32_t{no_control}; },
        {{no_object, -1}, {verb_not_done, -5}, {no_such_part, -2}, {no_verbs, -4}, {not_implemented, -3}});
}
// Shows no wait pointer and has no special numbers, unlike KZROI_ControlActivate.
int32_t KZROI_ControlDoVerb(KZROICONTROL* control, int32_t verb) {
    return call(control, [&](KZROICONTROL& own) { return own.doVerb(verb); });
}
int32_t KZROI_ControlUIActivate(KZROICONTROL* control) {
    return KZROI_ControlDoVerb(control, OLEIVERB_UIACTIVATE);
}
int32_t KZROI_ControlUIDeactivate(KZROICONTROL* control) {
    return call(control, [](KZROICONTROL& own) { return own.uiDeactivate(); });
}
int32_t KZROI_ControlAddVerbsToMenu(KZROICONTROL* control, const ROIVERBMENUINFO* info) {
    return callWaiting(control,
                       [&](KZROICONTROL& own) { return info ? own.addVerbsToMenu(*info) : int32_t{null_request}; },
                       {{no_object, -1}});
}
int32_t KZROI_ControlSelect(KZROICONTROL* control, const ROIVERBMENUINFO* info) {
    // The entry for no_control is for a `select` that answers it itself. A null control never
    // reaches the table.
    return call(control, [&](KZROICONTROL& own) { return info ? own.select(*info) : int32_t{null_request}; },
                {{no_object, -1}, {no_control, -1}});
}
int32_t KZROI_ControlInPlaceDeactivate(KZROICONTROL* control) {
    // `false` leaves controls in place, as they stay there for as long as they live in the window.
    // Only documents are deactivated.
    return call(control, [](KZROICONTROL& own) { return own.inPlaceDeactivate(false); });
}
int32_t KZROI_ControlInPlaceWindowActivated(KZROICONTROL* control, int32_t isFrame, int32_t active) {
    return call(control, [&](KZROICONTROL& own) { return own.inPlaceWindowActivated(isFrame, active); });
}
int32_t KZROI_ControlInPlaceResizeBorder(KZROICONTROL* control, int32_t isFrame, const RECT* rectangle) {
    return call(control, [&](KZROICONTROL& own) {
        return rectangle ? own.inPlaceResizeBorder(isFrame, *rectangle) : int32_t{null_request};
    });
}
int32_t KZROI_ControlInPlaceSetObjectRects(KZROICONTROL* control, const RECT* position, const RECT* visible) {
    // Both rectangles are needed: if either is null, the object isn't told of the other.
    return call(control, [&](KZROICONTROL& own) {
        return position && visible ? own.inPlaceSetObjectRects(*position, *visible) : int32_t{null_request};
    });
}
int32_t KZROI_ControlInPlaceTranslateAccel(KZROICONTROL* control, const MSG* message) {
    // The comparison with 1 makes a clean flag of the result. True arrives as 1 and gives 1;
    // false, a missing control, a null message and a failure code such as out_of_memory all give
    // 0, so the key goes on to others.
    return use(
               control, [&](KZROICONTROL& own) { return message && own.inPlaceTranslateAccel(*message); }, 0) == 1;
}
// The same reduction to 0 or 1 as in KZROI_ControlInPlaceTranslateAccel, for the control's own
// accelerators.
int32_t KZROI_ControlTranslateAccelerator(KZROICONTROL* control, const MSG* message) {
    return use(
               control, [&](KZROICONTROL& own) { return message && own.translateAccelerator(*message); }, 0) == 1;
}
int32_t KZROI_ControlPointInIPWindow(KZROICONTROL* control, int32_t x, int32_t y) {
    // A failure counts as "not in the window", as the caller has no way to see a code here.
    return use(
               control, [&](KZROICONTROL& own) { return own.pointInIPWindow(x, y); }, 0) == 1;
}

int32_t KZROI_ControlGetOKToSetFocus(KZROICONTROL* control, int32_t* out) {
    constexpr uint32_t without_focus =
        OLEMISC_SIMPLEFRAME | OLEMISC_NOUIACTIVATE | OLEMISC_ACTSLIKELABEL | OLEMISC_INVISIBLEATRUNTIME;
    // One of these bits is enough to refuse the focus: OLEMISC_NOUIACTIVATE alone gives 0. With
    // miscStatus at its initial 0 the answer is 1.
    return give(control, out, [](KZROICONTROL& own) { return !(own.miscStatus & without_focus); });
}

namespace {

// What a control does with a key itself. One that doesn't tell leaves the answer as it was.
int32_t giveKeyUse(KZROICONTROL* control, int32_t* out, uint32_t key) {
    return use(control, [&](KZROICONTROL& own) {
        if (!out) return int32_t{null_request};
        // A document's object never claims the key, so the answer is a firm 0. For a control that
        // has told its flags the bit decides: with only CTRLINFO_EATS_ESCAPE (2) set, the question
        // for CTRLINFO_EATS_RETURN (1) gives 0. As a control without information writes nothing,
        // callers must put their default into *out beforehand.
        if (!own.isControl)
            *out = 0;
        else if (own.hasControlInfo)
            *out = (own.controlInfo.flags & key) != 0;
        return int32_t{done};
    });
}

}   // namespace

int32_t KZROI_ControlEatsEscape(KZROICONTROL* control, int32_t* out) {
    return giveKeyUse(control, out, CTRLINFO_EATS_ESCAPE);
}
int32_t KZROI_ControlEatsReturn(KZROICONTROL* control, int32_t* out) {
    return giveKeyUse(control, out, CTRLINFO_EATS_RETURN);
}
int32_t KZROI_ControlGetIsButton(KZROICONTROL* control, int32_t* out) {
    return give(control, out, [](KZROICONTROL& own) { return (own.miscStatus & OLEMISC_ACTSLIKEBUTTON) != 0; });
}
int32_t KZROI_ControlGetIsOpen(KZROICONTROL* control, int32_t* out) {
    return give(control, out, [](KZROICONTROL& own) { return own.isOpen; });
}
int32_t KZROI_ControlGetIsOCX(KZROICONTROL* control, int32_t* out) {
    return give(control, out, [](KZROICONTROL& own) { return own.isControl; });
}
int32_t KZROI_ControlGetIsExclusive(KZROICONTROL* control, int32_t* out) {
    return give(control, out, [](KZROICONTROL& own) { return own.isExclusive; });
}
int32_t KZROI_ControlGetIsTriState(KZROICONTROL* control, int32_t* out) {
    return give(control, out, [](KZROICONTROL& own) { return own.isTriState; });
}
int32_t KZROI_ControlGetInvisibleAtRuntime(KZROICONTROL* control, int32_t* out) {
    return give(control, out, [](KZROICONTROL& own) {
        // The answer is the bit itself, not 1: an invisible control gives 1024 (0x400). Callers
        // must test for non-zero. An object that isn't a control gives 0 whatever its status says.
        return own.isControl ? static_cast<int32_t>(own.miscStatus & OLEMISC_INVISIBLEATRUNTIME) : 0;
    });
}
int32_t KZROI_ControlShow(KZROICONTROL* control, const ROIDRAWINFO* info) {
    return call(control, [&](KZROICONTROL& own) { return info ? own.draw(*info) : int32_t{null_request}; });
}

// ---- what it holds

int32_t KZROI_ControlClear(KZROICONTROL* control) {
    // `clear` reports nothing, so the answer is done once it returns, also for a control that was
    // empty already.
    return callWaiting(control, [](KZROICONTROL& own) { return own.clear(), done; });
}
int32_t KZROI_ControlInsert(KZROICONTROL* control, ROIINSERTINFO* info) {
    // The pair {1, 1} lets a cancelled dialog through as 1, apart from the negative numbers for
    // real failures.
    return call(control, [&](KZROICONTROL& own) { return info ? own.insert(*info) : int32_t{null_request}; },
                {{no_such_item, -2}, {no_such_source, -1}, {1, 1}});
}
int32_t KZROI_ControlInsertClass(KZROICONTROL* control, const ROIINSERTCLASSINFO* info) {
    return callWaiting(control,
                       [&](KZROICONTROL& own) { return info ? own.insertClass(*info) : int32_t{null_request}; },
                       {{no_such_class, -1}});
}
// Works without a control: it only lets the person choose. The choice goes into info->result, from
// there to KZROI_ControlInsertFromDialogResult, and at last to KZROI_ControlFreeDialogResult.
int32_t KZROI_ControlDialog(ROIDIALOGINFO* info) {
    if (!info) return status(null_request);
    if (!currentApplication())
        if (const int32_t failed = KZROI_Init()) return status(codeOf(failed), not_begun_failure);
    return withinMemory(status(out_of_memory), [&] {
        // Owned here until the choice is certain, so that a cancelled or failed dialog frees the
        // structure.
        auto result = std::make_unique<KZROI_OLEUIINSERTOBJECT>();
        result->owner = info->owner;
        result->help = info->help;
        // Paints what is pending in the owner before the dialog covers it. The second call, after
        // the dialog, repaints at once what it had covered, before the caller starts any longer
        // work.
        UpdateWindow(info->owner);
        const int32_t answer = KZROI_UIInsertObject(result.get());
        UpdateWindow(info->owner);
        // Cancelling gives 1 and every other answer but insert_chosen is dialog_failed. In both
        // cases the output fields of `info` stay as they were.
        if (answer != insert_chosen) return answer == insert_cancelled ? status(1) : status(dialog_failed);
        info->isControl = result->isControl;
        info->displayType = result->showsIcon ? display_icon : display_content;
        // From here the caller owns the result. This comes last, so nothing after it can fail and
        // lose it.
        info->result = result.release();
        return 0;
    });
}
int32_t KZROI_ControlInsertFromDialogResult(KZROICONTROL* control, const KZROI_OLEUIINSERTOBJECT* result,
                                            uint32_t eventClass) {
    // The result is only read as a const reference. The structure remains the caller's, who frees
    // it afterwards whether the insertion worked or not.
    return call(control, [&](KZROICONTROL& own) {
        return result ? own.insertFromDialogResult(*result, eventClass) : int32_t{null_request};
    });
}
int32_t KZROI_ControlFreeDialogResult(KZROI_OLEUIINSERTOBJECT* result) {
    // The icon is a block of its own that `delete` doesn't reach, so it must go first. A null
    // result is accepted.
    if (result) OleFreeMetafilePict(result->icon);
    delete result;
    return 0;
}
int32_t KZROI_ControlOpen(KZROICONTROL* control, const ROIOPENINFO* info) {
    // A missing file and one that isn't a storage share -1, so a script can't tell them apart. A
    // closed storage is -2.
    return callWaiting(control, [&](KZROICONTROL& own) { return info ? own.open(*info) : int32_t{null_request}; },
                       {{file_missing, -1}, {not_a_storage_file, -1}, {storage_closed, -2}});
}
int32_t KZROI_ControlSave(KZROICONTROL* control) {
    return KZROI_ControlSaveSameStorage(control, 1);
}
// Any non-zero flag means that the object is saved where it was loaded from. KZROI_ControlSave
// always asks for that.
int32_t KZROI_ControlSaveSameStorage(KZROICONTROL* control, int32_t sameStorage) {
    return callWaiting(control, [&](KZROICONTROL& own) { return own.save(sameStorage); },
                       {{no_object, -1}, {no_control, -1}});
}
int32_t KZROI_ControlSaveAs(KZROICONTROL* control, const ROISAVEASINFO* info) {
    return callWaiting(control, [&](KZROICONTROL& own) { return info ? own.saveAs(*info) : int32_t{null_request}; },
                       {{no_object, -1}, {-4059, -2}, {-4100, -3}, {-4099, -4}});
}

namespace {

// What cut and copy have in common. The operation comes as a pointer to a member, so both go
// through the same hold and the same numbers.
int32_t toClipboard(KZROICONTROL* control, int32_t (KZROICONTROL::*operation)()) {
    const WaitPointer wait;
    const int32_t code = use(control, [&](KZROICONTROL& own) { return (own.*operation)(); });
    // An empty control gives -1 and a missing one the ordinary failure; every other failure is -2,
    // whatever its code.
    return status(code, code == no_object ? -1 : code == no_control ? ordinary_failure : -2);
}

}   // namespace

int32_t KZROI_ControlClipboardCut(KZROICONTROL* control) {
    return toClipboard(control, &KZROICONTROL::clipboardCut);
}
int32_t KZROI_ControlClipboardCopy(KZROICONTROL* control) {
    return toClipboard(control, &KZROICONTROL::clipboardCopy);
}
int32_t KZROI_ControlClipboardPaste(KZROICONTROL* control) {
    return callWaiting(control, [](KZROICONTROL& own) { return own.clipboardPaste(); }, {{nothing_to_paste, -1}});
}
int32_t KZROI_ControlClipboardPasteLink(KZROICONTROL* control) {
    return callWaiting(control, [](KZROICONTROL& own) { return own.clipboardPasteLink(); }, {{nothing_to_paste, -1}});
}
int32_t KZROI_ControlClipboardPasteSpecial(KZROICONTROL* control, const ROIPASTEINFO* info) {
    // Null is allowed here and means an empty ROIPASTEINFO. In either case the operation gets a
    // temporary copy, which lasts only until the call is over.
    return callWaiting(control,
                       [&](KZROICONTROL& own) { return own.clipboardPasteSpecial(info ? *info : ROIPASTEINFO{}); },
                       {{paste_dialog_failed, -1}, {nothing_to_paste, -1}, {1, 1}});
}
int32_t KZROI_ControlCanPaste(KZROICONTROL* control, int32_t* out) {
    // The operation writes *out itself and returns a code, so a failed question is told apart from
    // "no". That is why `give` isn't used.
    return call(control, [&](KZROICONTROL& own) { return out ? own.canPaste(out) : int32_t{null_request}; });
}
int32_t KZROI_ControlCanPasteLink(KZROICONTROL* control, int32_t* out) {
    return call(control, [&](KZROICONTROL& own) { return out ? own.canPasteLink(out) : int32_t{null_request}; });
}
int32_t KZROI_ControlCanPasteSpecial(KZROICONTROL* control, int32_t* out) {
    return call(control, [&](KZROICONTROL& own) { return out ? own.canPasteSpecial(out) : int32_t{null_request}; });
}
int32_t KZROI_ControlDoDragDrop(KZROICONTROL* control) {
    // Ends that aren't failures have positive numbers: drag_cancelled gives 1 and drag_moved 2.
    return call(control, [](KZROICONTROL& own) { return own.doDragDrop(); },
                {{no_object, -1}, {drag_cancelled, 1}, {drag_moved, 2}});
}

int32_t KZROI_ControlSetBinary(KZROICONTROL* control, const void* image) {
    return use(control, [&](KZROICONTROL& own) { return own.setBinary(image); });
}
int32_t KZROI_ControlGetBinary(KZROICONTROL* control, ROIBINARY* out) {
    // Both are checked before *out is cleared, so from there on a failure leaves an empty
    // structure that KZROI_ControlFreeBinary accepts.
    if (!control) return no_control;
    if (!out) return null_request;
    *out = {};
    return use(control, [&](KZROICONTROL& own) {
        const int32_t code = own.getBinary(&out->memory);
        // The memory is looked at, not the code: an empty control answers 0 without any, and the
        // fields then stay zero.
        if (out->memory) {
            // The block stays locked while the caller reads the bytes, until
            // KZROI_ControlFreeBinary unlocks it.
            out->bytes = GlobalLock(out->memory);
            // This is the size of the block, which Windows may have made larger than what was
            // asked for.
            out->size = GlobalSize(out->memory);
        }
        return code;
    });
}
int32_t KZROI_ControlFreeBinary(KZROICONTROL* control, ROIBINARY* binary) {
    // The control is only checked for null and not used otherwise. Without one nothing is freed.
    if (!control) return no_control;
    if (!binary) return null_request;
    // An empty structure is a success. As it is cleared after freeing, a second call for the same
    // one ends here.
    if (!binary->memory) return 0;
    // `bytes` is null when the lock failed, and then there is nothing to unlock. Otherwise the
    // lock must be undone before the block is freed.
    if (binary->bytes) GlobalUnlock(binary->memory);
    GlobalFree(binary->memory);
    *binary = {};
    return 0;
}
int32_t KZROI_ControlHasBinary(KZROICONTROL* control, int32_t* out) {
    return use(control, [&](KZROICONTROL& own) {
        // Any one of the four is enough below: a control whose object isn't loaded but whose
        // storage is there has content too.
        if (!out) return int32_t{null_request};
        *out = own.object || own.objectStorage || own.link || own.controlStorage;
        return int32_t{done};
    });
}
int32_t KZROI_ControlsysGetOleIDataObject(KZROICONTROL* control, void** out) {
    return call(control, [&](KZROICONTROL& own) {
        // `out` is a void**, so the operation gets a typed pointer of its own. It is copied out
        // even on failure, which leaves null there if the operation set nothing.
        IDataObject* data = nullptr;
        const int32_t code = out ? own.dataObject(&data) : int32_t{null_request};
        if (out) *out = data;
        return code;
    });
}

// ---- names and help

namespace {

// For questions about the object's class: it gets the class id as text and hands it to the work.
// The text lives only during that call, so the work mustn't keep the pointer.
template <class Work>
int32_t withClass(KZROICONTROL* control, Work work) {
    return call(control,
                [&](KZROICONTROL& own) {
                    std::string classId;
                    // Without a class id the work isn't called. For an empty control the code
                    // no_object becomes -1 by the table below.
                    if (const int32_t failed = own.classIdText(&classId)) return failed;
                    const int32_t result = work(classId.c_str());
                    // The member functions may answer a small negative code or a packed status.
                    // From -32768 to -1 it is taken as it is, so -2 stays -2; anything else, such
                    // as 0x80004005 (-2147467259), is unpacked first, because `call` packs it
                    // again.
                    return result < 0 && result >= INT16_MIN ? result : codeOf(result);
                },
                {{no_object, -1}});
}

}   // namespace

int32_t KZROI_ControlBrowseClass(KZROICONTROL* control, HWND window) {
    return withClass(control, [&](const char* classId) { return KZOLE_BrowseClassSheet(classId, window); });
}
int32_t KZROI_ControlEnumSyntax(KZROICONTROL* control, KZOLE_ENUMREQUEST* request) {
    return withClass(control, [&](const char* classId) { return KZOLE_EnumClassMembers(classId, request); });
}
int32_t KZROI_ControlListBox(KZROICONTROL* control, const ROILISTINFO* list) {
    // The list is dereferenced below, so null must be caught here. When the control is missing
    // too, this is passed over and withClass reports that instead.
    if (control && !list) return status(null_request);
    return withClass(control, [&](const char* classId) { return KZOLE_FillListFromClass(classId, *list); });
}
int32_t KZROI_ControlUserClassName(KZROICONTROL* control, char* buffer, int32_t size) {
    return use(control, [&](KZROICONTROL& own) {
        // A size of 0 or less must end here: it becomes unsigned further down, where -1 would be
        // 4294967295.
        if (!buffer || size <= 0) return int32_t{null_request};
        // An empty control has no type to name. Here, as on the other failures, the buffer stays
        // untouched.
        if (!own.object) return int32_t{E_FAIL};
        std::string type;
        if (const int32_t failed = own.userType(USERCLASSTYPE_FULL, &type)) return failed;
        platform::handOutCut(type, buffer, static_cast<uint32_t>(size));
        return int32_t{done};
    });
}
int32_t KZROI_ControlRunHelp(KZROICONTROL* control, HWND window) {
    return use(control, [&](KZROICONTROL& own) { return own.runHelp(window); });
}
