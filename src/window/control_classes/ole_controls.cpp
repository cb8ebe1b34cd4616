// Documents and controls of other programs. The control object behind each of them does the work (embedding/ole_controls.h).

#include "window/embedding/ole_controls.h"
#include "objmgr/instances/instance_fields.h"
#include "sessions/runtime_data.h"
#include "toolkit/controls.h"
#include "toolkit/window.h"
#include "window/control_classes/buttons.h"
#include "window/control_classes/control_class.h"
#include "window/controls/creation.h"
#include "window/controls/filling.h"
#include "window/controls/updates.h"
#include "window/embedding/control_site.h"
#include "window/embedding/session_objects.h"
#include "window/pictures/drawing.h"
#include "window/windows/keyboard.h"

using namespace control_messages;
using namespace updates;
using filling::Fields;
using system_classes::ActiveXControl;
using system_classes::OleControlBase;
using system_classes::OleDocumentControl;

namespace {

// ---- from the object's fields

OleControlData& fillCommon(Fields& fields) {
    fields.begin("button", BS_OWNERDRAW);
    fields.pointer(OleControlBase::Pointer);
    fields.enabled(OleControlBase::Enabled);
    fields.control().backColor = fields.word(OleControlBase::BackColor);
    auto& data = fields.data<OleControlData>();
    data.showsFocus = fields.isSet(OleControlBase::FocusFrame);
    data.isDropTarget = fields.isSet(OleControlBase::DropTarget);
    data.entry = fields.text(OleControlBase::DataEntry);
    data.index = fields.number(OleControlBase::DataIndex);
    data.className = fields.text(OleControlBase::ClassName);
    const bool isNew = !fields.control().state;
    fields.state<OleControlState>();
    if (isNew) {
        const FN_RUNTIME_DATA* running = fields.session()->window_data;
        stateOf<OleControlState>(fields.control()).isDesigned = !running || !running->isActive;
    }
    return data;
}

void fillDocument(Fields& fields) {
    OleControlData& data = fillCommon(fields);
    fields.borderIf(OleControlBase::Border, OleControlBase::BorderStyle, OleDocumentControl::Resizable);
    data.displayType = fields.number(OleDocumentControl::Shows);
    data.contentsAllowed = fields.number(OleDocumentControl::Accepts);
    data.linkUpdate = fields.number(OleDocumentControl::LinkUpdate);
    data.sizeMode = fields.number(OleDocumentControl::DocumentSize);
}

void fillControl(Fields& fields) {
    constexpr int32_t last_setting = 2;
    OleControlData& data = fillCommon(fields);
    fields.borderIf(OleControlBase::Border, OleControlBase::BorderStyle);
    fields.font(ActiveXControl::FontHeight);
    fields.control().textColor = fields.word(ActiveXControl::TextColor);
    data.setting = fields.choice(ActiveXControl::DisplaySetting, last_setting);
}

HWND create(obThis* session, FN_CTLDATA& control, HWND parent) {   // seen when it has its object
    const uint32_t hidden = stateOf<OleControlState>(control).isDesigned ? 0 : WS_VISIBLE;
    return createWith(session, control, {control.style & ~hidden, control.extendedStyle, control.text}, parent);
}

void setUp(obThis* session, FN_CTLDATA& control) {
    FN_OleControlCreate(session, control);
}

void release(obThis* session, FN_CTLDATA& control) {
    auto& state = stateOf<OleControlState>(control);
    KZROICONTROL* const object = std::exchange(state.control, nullptr);
    if (object) KZROI_ControlDestroy(object);
    ControlSite* const site = std::exchange(state.site, nullptr);
    if (!site) return;
    site->leave();
    site->Release();
    partOf<SessionObjects>(session).controlEnds();
}

bool draw(FN_CTLDATA& control, const DRAWITEMSTRUCT& item) {
    if (!isToBePainted(item)) return false;
    const HWND window = control.window;
    if (KZROICONTROL* const object = FN_OleObjectOf(&control)) {
        const ROIDRAWINFO info{item.context, item.place, GetParent(window), window};
        KZROI_ControlShow(object, &info);
    }
    if (FN_CtlFromHwnd(window)) drawFocus(item, dataOf<OleControlData>(control).showsFocus);
    return true;
}

// ---- a script changes them

void className(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    const auto* name = static_cast<const char*>(ob_get_ptr_field(session, control->instance, field));
    KZROI_ControlSetDisplayName(FN_OleObjectOf(control), name ? name : "");
}

void dropTarget(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    KZROI_ControlSetIsDropTarget(FN_OleObjectOf(control), isSet(session, control, field));
}

template <int32_t (*set)(KZROICONTROL*, int32_t)>
void setting(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    set(FN_OleObjectOf(control), numberOf(session, control, field));
}

void visible(obThis* session, FN_CTLDATA* control, uint32_t field) {
    KZROICONTROL* const object = FN_OleObjectOf(control);
    int32_t isInvisible = 0;
    if (object) KZROI_ControlGetInvisibleAtRuntime(object, &isInvisible);
    if (isInvisible) {
        ob_set_int_field(session, control->instance, field, 0);
        return;
    }
    const bool isShown = isSet(session, control, field);
    const bool isControl = control->type() == class_ole_control;
    FN_UpdVisible(session, control, field);
    if (!FN_ActObjCheck(session, control) || !object || (isShown && !isControl)) return;
    KZROI_ControlDoVerb(object, isShown ? OLEIVERB_SHOW : OLEIVERB_HIDE);
}

constexpr ChangedFields common_changes[] = {
    {OleControlBase::Visible, visible},
    {OleControlBase::Handle, read_when_needed},
    {OleControlBase::object, read_when_needed},
    {OleControlBase::Enabled, FN_UpdEnabled},
    {OleControlBase::Border, OleControlBase::BorderStyle, border<OleControlBase::Border, OleControlBase::BorderStyle>},
    {OleControlBase::BackColor, FN_UpdBackColor},
    {OleControlBase::Pointer, FN_UpdPointer},
    {OleControlBase::FocusFrame, redrawRefilled},
    {OleControlBase::DropTarget, dropTarget},
    {OleControlBase::DataEntry, OleControlBase::DataIndex, read_when_needed},
    {OleControlBase::ClassName, className},
};
constexpr ControlClass common{.changes = common_changes, .ancestor = &control_classes::draggable_object};

constexpr ChangedFields document_changes[] = {
    {OleDocumentControl::Resizable,
     border<OleControlBase::Border, OleControlBase::BorderStyle, OleDocumentControl::Resizable>},
    {OleDocumentControl::Storage, OleDocumentControl::Reserved, read_when_needed},
    {OleDocumentControl::Shows, setting<KZROI_ControlSetDisplayType>},
    {OleDocumentControl::Accepts, setting<KZROI_ControlSetContentsAllowed>},
    {OleDocumentControl::LinkUpdate, setting<KZROI_ControlSetLinkUpdateOptions>},
    {OleDocumentControl::DocumentSize, setting<KZROI_ControlSetSizeMode>},
};
static_assert(control_classes::haveRows<OleDocumentControl, document_changes>());

// After each of a control's own fields it is told that its surroundings have changed.
template <FieldAction act>
void thenTell(obThis* session, FN_CTLDATA* control, uint32_t field) {
    act(session, control, field);
    if (FN_ActObjCheck(session, control))
        KZROI_ControlAttributeChanged(FN_OleObjectOf(control), static_cast<int32_t>(field));
}
template <FieldAction act>
void refillThenTell(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    thenTell<act>(session, control, field);
}
void onlyTell(obThis*, FN_CTLDATA*, uint32_t) {}
void backColor(obThis* session, FN_CTLDATA* control, uint32_t field) {
    thenTell<FN_UpdBackColor>(session, control, field);
}

constexpr ChangedFields control_changes[] = {
    {OleControlBase::BackColor, backColor},
    {ActiveXControl::DefaultButton, thenTell<FN_WndSetDefault>},
    {ActiveXControl::CancelButton, thenTell<FN_WndSetCancel>},
    {ActiveXControl::FontHeight, ActiveXControl::FontUnderlined, thenTell<FN_UpdFont>},
    {ActiveXControl::TextColor, thenTell<FN_UpdTextColor>},
    {ActiveXControl::DisplaySetting, refillThenTell<onlyTell>},
};
static_assert(control_classes::haveRows<ActiveXControl, control_changes>());

}   // namespace

// ---- messages

CONTROL_PROCEDURE(FN_OleControlWnd) {
    const HWND window = message.window;
    const bool hadFocusWithin = message.number == WM_KILLFOCUS && IsChild(window, static_cast<HWND>(message.word));
    FN_CTLDATA* const control = message.control();
    if (control && control->state) {
        intptr_t answer = 0;
        if (FN_OleControlMessage(*control, message.number, message.word, message.value, &answer)) return answer;
    }
    // A letter is meant for the document, which the person may just have left. It presses no button.
    if (message.number == WM_CHAR && control && control->type() == class_ole_document) return message.byEvent();
    if (!hadFocusWithin) buttons::tellFocus(message);
    const bool isPressed = message.number == WM_SETFOCUS || message.number == WM_LBUTTONDBLCLK;
    const intptr_t answer = buttons::answer(message);
    if (isPressed) FN_OleControlUsed({window, message.number, message.word, message.value, 0});
    return answer;
}

namespace control_classes {
namespace {

constexpr ControlClass objects(void (*fill)(Fields&), std::span<const ChangedFields> changes, bool hasFont) {
    return {.kind = kind_ole,
            .fill = fill,
            .procedure = FN_OleControlWnd,
            .changes = changes,
            .ancestor = &common,
            .create = create,
            .setUp = setUp,
            .release = release,
            .draw = draw,
            .hasFont = hasFont};
}

}   // namespace

extern constexpr ControlClass ole_document = objects(fillDocument, document_changes, false);
extern constexpr ControlClass ole_control = objects(fillControl, control_changes, true);

}   // namespace control_classes
