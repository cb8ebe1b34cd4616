// Rich texts. Their engine is a module that all sessions share.

#include <atomic>

#include "controls/choices/colors.h"
#include "foundation/files/osfile.h"
#include "platform/module.h"
#include "toolkit/input.h"
#include "window/active_objects.h"
#include "window/control_classes/control_class.h"
#include "window/controls/control_messages.h"
#include "window/controls/creation.h"
#include "window/controls/filling.h"
#include "window/controls/updates.h"
#include "window/windows/keyboard.h"

using namespace control_messages;
using namespace updates;
using filling::Fields;
using system_classes::RichTextControl;

namespace {

// Creates rich text controls from an object's fields, passes later changes on to the engine and
// answers their window messages. The fields are gathered into one creation record that lies in the
// control's data; create hands its address to the new window, and follow hands the same record
// over again once it has been refilled. The module handle is shared by the sessions, so it is
// atomic: it is set when a control first needs the engine, stays null while the library can't be
// found, and is taken back by FN_RichTextFree.
std::atomic<HMODULE> engine = nullptr;

void fill(Fields& fields) {
    fields.begin("KZRTC80", 0);
    fields.pointer(RichTextControl::Pointer);
    fields.enabled(RichTextControl::Enabled);
    FN_CTLDATA& control = fields.control();
    control.accelerator = static_cast<uint32_t>(fields.number(RichTextControl::Accelerator));
    // The two colour words are kept in the control and turned into real colours below; textColor
    // carries the input field's background here, which ends up as fieldColor.
    control.backColor = fields.word(RichTextControl::BackColor);
    control.textColor = fields.word(RichTextControl::InputFieldBackColor);
    fields.borderIf(RichTextControl::Border, RichTextControl::BorderStyle, RichTextControl::Resizable);

    RICHTEXT_CREATION& creation = fields.data<RichTextData>().creation;
    creation.fieldColor = FN_ResGetColor(control.textColor);
    creation.backColor = FN_ResGetColor(control.backColor);
    creation.horizontalBar = fields.isSet(RichTextControl::HScrollBar);
    creation.verticalBar = fields.isSet(RichTextControl::VScrollBar);
    creation.modified = fields.isSet(RichTextControl::Modified);
    creation.wordWrap = fields.isSet(RichTextControl::WordWrap);
    creation.pictureFrame = fields.isSet(RichTextControl::PictureFrame);
    creation.returnsVisible = fields.isSet(RichTextControl::ReturnsVisible);
    creation.spacesVisible = fields.isSet(RichTextControl::SpacesVisible);
    creation.tabsVisible = fields.isSet(RichTextControl::TabsVisible);
    creation.fieldsVisible = fields.isSet(RichTextControl::InputFieldsVisible);
    creation.fieldNamesVisible = fields.isSet(RichTextControl::InputFieldNamesVisible);
    creation.rulerBar = fields.isSet(RichTextControl::RulerBar);
    creation.tabBar = fields.isSet(RichTextControl::TabBar);
    creation.toolBar = fields.isSet(RichTextControl::ToolBar);
    creation.headerFooter = fields.isSet(RichTextControl::HeaderFooter);
    creation.popMenu = fields.isSet(RichTextControl::PopMenu);
    creation.undoDepth = fields.number(RichTextControl::UndoDepth);
    creation.pointer = control.pointer;
    creation.displayOnly = fields.isSet(RichTextControl::DisplayOnly);
    // The four margins are consecutive fields, so their order in the system class must match the
    // order in the record.
    for (uint32_t i = 0; i < 4; ++i)
        creation.margins[i] = static_cast<int32_t>(fields.word(RichTextControl::MarginLeft + i));
    creation.documentName = fields.text(RichTextControl::DocumentName);
    creation.inputMethod = fields.number(RichTextControl::InputMode);
}

HWND create(obThis* session, FN_CTLDATA& control, HWND parent) {
    // Loading is tried again with each new control as long as the handle is null, so a library
    // that appears later is still picked up.
    if (!engine && osLibraryExists("kzrtc80.dll")) engine = LoadLibraryA("kzrtc80.dll");
    WindowWish wish{control.style, control.extendedStyle, control.text};
    // The window gets a pointer into the control's own data, not a copy, so the record must be
    // filled before this.
    wish.data = &dataOf<RichTextData>(control).creation;
    return createWith(session, control, wish, parent);
}

void follow(obThis* session, FN_CTLDATA* control, uint32_t) {
    using TakeSettings = void(HWND, const RICHTEXT_CREATION*);
    // The function is looked up by name at each change; take stays null when the engine isn't
    // loaded or doesn't export it, and the change then goes no further.
    auto* take = engine ? reinterpret_cast<TakeSettings*>(GetProcAddress(engine, "rtcTakeSettings")) : nullptr;
    // The refill comes first, since it is what brings the changed field into the record. If it
    // fails, the engine keeps its former settings.
    if (take && FN_CtlRefill(session, control)) take(control->window, &dataOf<RichTextData>(*control).creation);
}

constexpr ChangedFields changes[] = {
    {RichTextControl::Pointer, FN_UpdPointer},
    {RichTextControl::HScrollBar, RichTextControl::DisplayOnly, follow},
    {RichTextControl::Enabled, FN_UpdEnabled},
    {RichTextControl::Border,
     border<RichTextControl::Border, RichTextControl::BorderStyle, RichTextControl::Resizable>},
    {RichTextControl::Accelerator, accelerator},
    {RichTextControl::BorderStyle, RichTextControl::Resizable,
     border<RichTextControl::Border, RichTextControl::BorderStyle, RichTextControl::Resizable>},
    {RichTextControl::InputMode, read_when_needed},
};
static_assert(control_classes::haveRows<RichTextControl, changes>());

}   // namespace

void application::FN_RichTextFree() {
    // The exchange lets just one caller get the handle, so the module is freed once even if two
    // arrive together. A control created afterwards finds null and loads it again.
    if (HMODULE loaded = engine.exchange(nullptr)) FreeLibrary(loaded);
}

CONTROL_PROCEDURE(FN_RichTextEditWnd) {
    constexpr uint32_t field_id = 3232, field_focused = 35;   // of the engine's own field
    const HWND window = message.window;
    const bool isEnter = message.word == VK_RETURN;
    switch (message.number) {
    case WM_KILLFOCUS: FN_EditNotifyModified(window, window, rich_text_modified); break;
    case WM_COMMAND:
        // The engine reports its field's focus as a command, with the id in the low half and the
        // notification in the high half. It is treated like a WM_SETFOCUS of the control itself.
        if (message.word == platform::halves(field_id, field_focused)) keepInputMode(window, WM_SETFOCUS, 0);
        break;
    case WM_KEYDOWN: return FN_CtlKeyDown(window, message.number, message.word, message.value) ? 0 : message.byEvent();
    case WM_GETDLGCODE:
    case WM_KEYUP:
        // With a default button in the window, Enter belongs to that button: the control neither
        // asks for the key nor handles its release.
        if (isEnter && FN_WndHasDefaultButton(window)) return 0;
        break;
    case WM_CHAR:
        // GetKeyState is negative while a key is down, so a plain Tab is swallowed here and
        // Ctrl+Tab goes on to insert a tab.
        if (message.word == VK_TAB && GetKeyState(VK_CONTROL) >= 0) return 0;
        return isEnter && FN_WndHasDefaultButton(window) ? 0 : message.byEvent();
    default: break;
    }
    return answerUsual(message);
}

namespace control_classes {

extern constexpr ControlClass rich_text{
    .kind = kind_rich_text,
    .fill = fill,
    .procedure = FN_RichTextEditWnd,
    .changes = changes,
    .ancestor = &draggable_object,
    .create = create,
    .inputMethodField = RichTextControl::InputMode,
};

}   // namespace control_classes
