#include <optional>
#include <string>

#include "engine/presentation_engine.h"
#include "foundation/text/multibyte.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instances.h"
#include "platform/near.h"
#include "platform/text.h"
#include "sessions/runtime_data.h"
#include "toolkit/menu.h"
#include "toolkit/window.h"
#include "toolkit/windows/activation.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/controls/creation.h"
#include "window/controls/recreation.h"
#include "window/object_fields.h"
#include "window/pictures/resource_cache.h"
#include "window/presentations/presentations.h"
#include "window/runtime.h"
#include "window/window_layer.h"
#include "window/windows/opening.h"

using presentation_engine::entries;
using namespace sysfunc;
using namespace system_classes;

namespace {

std::u16string wide(std::string_view text) {
    const std::string ended(text);
    std::u16string units(text.size() + 1, u'\0');
    units.resize(platform::widenText(units.data(), ended.c_str(), static_cast<uint32_t>(units.size())));
    return units;
}

uint32_t partsField(const FN_CTLDATA& control) {
    return control.type() == class_data_store ? uint32_t{DataStore::Parts} : Rowscape::Parts;
}

bool hasWindow(const FN_CTLDATA& control) {
    return control.type() != class_data_store || FN_GetDataStoreHWNDUsage();
}

std::string_view extensionOf(std::string_view name) {
    const size_t point = name.rfind('.');
    return point == name.npos ? std::string_view() : name.substr(point + 1);
}

bool isStoredReport(const char* name) {   // rows with their presentation
    return name && text::compareTextNoCase(std::string(extensionOf(name)).c_str(), "kwr") == 0;
}

// The presentation that the descriptor names; 0 for none, and when it can't be loaded.
uint32_t loadObject(obThis* session, FN_CTLDATA& control) {
    const auto& data = dataOf<RowscapeData>(control);
    if (data.syntax) return entries().rsCompile(data.syntax, nullptr, session, 0);
    const std::string_view name = data.object ? data.object : "";
    if (name.empty()) return 0;
    if (isStoredReport(data.object) && session->secured) return 0;   // a file
    if (isStoredReport(data.object)) return entries().rsLoadFile(wide(name).c_str(), session);
    if (name.find('.') != name.npos) return 0;
    const LibraryNames libraries(session);
    int32_t count = 0;
    while (libraries.list()[count]) ++count;
    return entries().rsLoadLibrary(libraries.list(), count, data.object, session);
}

// A title bar with buttons has the system's menu, too, but nothing to close.
struct CloseItem {
    bool isGrey = false;

    explicit CloseItem(uint32_t& style) {
        isGrey =
            style & (WS_MINIMIZEBOX | WS_MAXIMIZEBOX) && (style & WS_CAPTION) == WS_CAPTION && !(style & WS_SYSMENU);
        if (isGrey) style |= WS_SYSMENU;
    }
    void greyIn(HWND window) const {
        if (isGrey && window) EnableMenuItem(GetSystemMenu(window), SC_CLOSE, MF_BYCOMMAND | MF_GRAYED);
    }
};

HWND parentOf(HWND window) {
    return window ? GetParent(window) : GetDesktopWindow();
}
uint32_t idOf(HWND window) {
    return window ? static_cast<uint32_t>(GetDlgCtrlID(window)) : 0;
}

// Without one the presentation goes. True also for a DataStore that has none.
bool makeWindow(obThis* session, FN_CTLDATA& control, HWND parent, uint32_t id, uint32_t object) {
    const CloseItem closeItem(control.style);
    if (!hasWindow(control)) return true;
    control.window = entries().rsCreateWindowEx(
        control.extendedStyle, control.windowClass.c_str(), control.text ? control.text : "", control.style, control.x,
        control.y, control.width, control.height, parent, id, session->window_data->executable, object);
    closeItem.greyIn(control.window);
    if (!control.window && object) entries().rsFree(object);
    return control.window != 0;
}

// The presentation that the descriptor names, and its window. Nothing when there is no window.
std::optional<uint32_t> make(obThis* session, FN_CTLDATA& control, HWND parent, uint32_t id) {
    if (!entries().isThere) return {};
    const uint32_t object = loadObject(session, control);
    if (!makeWindow(session, control, parent, id, object)) return {};
    const char* name = dataOf<RowscapeData>(control).object;
    if (!object || !isStoredReport(name)) return object;
    if (control.window)
        entries().rsLoadData(wide(name).c_str(), control.window);
    else
        entries().rsLoadDataProg(wide(name).c_str(), object);
    return object;
}

// The object of the script knows its presentation, and the engine what it shall tell.
void bind(obThis* session, const FN_CTLDATA& control, uint32_t object) {
    ob_obinst* instance = control.instance;
    ob_set_underlying_object(session, instance, nearPointer<void>(object));
    if (!object || (!control.window && hasWindow(control))) return;
    FN_RowscapeSetEventFlags(session, &control, object);
    const uint32_t access = entries().rsCreateObjectStorage(control.window, instance, session);
    ob_obinst* parts = nullptr;
    if (ob_instantiate_child_object(session, instance, class_rowscape_object, partsField(control), &parts) && parts)
        ob_set_long_field(session, parts, RowscapeObject::EngineHandle, static_cast<int32_t>(access));
    if (control.type() == class_data_store) entries().DS_SetNotifyFunc(object, fndsNotify);
}

// The window and the presentation, which are there, take the place of the control's.
void replace(obThis* session, FN_CTLDATA* control, FN_CTLDATA& fresh, uint32_t object) {
    const HWND old = control->window;
    if (old && fresh.window)   // in its place among the others
        SetWindowPos(fresh.window, old, 0, 0, 0, 0, SWP_NOACTIVATE | SWP_NOMOVE | SWP_NOSIZE);
    const bool hadFocus = hasFocus(old);
    const uint32_t oldObject = FN_RSGetObject(session, control->instance);
    if (ob_obinst* parts = ob_get_inst_field(session, control->instance, partsField(*control)))
        ob_destroy_obinst(session, parts);
    if (old) {
        RemovePropA(old, window_layer::descriptorProperty());
        FN_CtlUnsubclass(session, control);
        platform::windows::passFocusMemory(old, fresh.window);
        DestroyWindow(old);
    } else if (oldObject) {
        entries().DS_Destroy(oldObject);
    }
    FN_CtlFree(session, control);
    recreation::takeOver(*control, fresh);
    if (control->window) SetPropA(control->window, window_layer::descriptorProperty(), nearAddress(control));
    if (control->type() != class_data_store)
        ob_set_ulong_field(session, control->instance, Rowscape::WindowHandle, control->window);
    if (control->type() != class_data_store && control->parent) FN_TabOrderBuild(session, control->parent);
    bind(session, *control, object);
    if (control->window) FN_CtlSubclass(session, control);
    if (hadFocus)
        recreation::passFocus(*control, control->window);   // last: a script that hears of it may end the control
}

}   // namespace

inline namespace application {

int32_t FN_RSCreate(obThis* session, FN_CTLDATA* control, HWND parent) {
    const std::optional<uint32_t> object = make(session, *control, parent, 0);
    if (object && control->instance) bind(session, *control, *object);
    return object.has_value();
}

int32_t FN_RSRecreate(obThis* session, FN_CTLDATA* control) {
    const HWND old = control->window;
    FN_CTLDATA fresh;
    FN_CtlDescInit(session, control->instance, control->type(), &fresh);
    const std::optional<uint32_t> object = make(session, fresh, parentOf(old), idOf(old));
    if (object) replace(session, control, fresh, *object);
    return object.has_value();
}

uint32_t FN_RSStyle(const FN_CTLDATA* control, uint32_t style) {
    constexpr uint32_t without_vertical_bar = 1;
    const CloseItem closeItem(style);
    if (style & without_vertical_bar) style &= ~WS_VSCROLL;
    if (entries().rsStyleChange) entries().rsStyleChange(control->window, style);
    closeItem.greyIn(control->window);
    return style;
}

}   // namespace application

void FN_RowscapeChange(obThis* session, ob_obinst* instance, HWND window, uint32_t object) {
    withinMemory(0, [&] {
        FN_CTLDATA* control = FN_CtlFromInst(session, instance);
        if (!control || (control->type() != class_rowscape && control->type() != class_data_store)) return 0;
        FN_CTLDATA fresh;
        FN_CtlDescInit(session, instance, control->type(), &fresh);
        const CloseItem closeItem(fresh.style);
        const bool isNew = IsWindow(window) && window != control->window;
        if (window ? !isNew : hasWindow(*control)) return 0;
        fresh.window = window;
        closeItem.greyIn(window);
        replace(session, control, fresh, object);
        return 0;
    });
}

// (text [, what is wrong with it]): 1 when the text is good, whatever becomes of the window and of pictures that it names
SYSTEM_FUNCTION(fnrsCreate) {
    constexpr size_t error_size = 256;
    Arguments arguments(session, count);
    ob_obinst* instance = calledObject(session);
    const std::string text(arguments.text());
    const bool wantsError = arguments.hasMore();
    OT_REFPAK* error = wantsError ? arguments.variable() : nullptr;
    if (!instance || arguments.anyNull()) return giveInteger(session, -1, true);
    FN_CTLDATA* control = FN_CtlFromInst(session, instance);
    if (!control || !entries().isThere) return giveInteger(session, -1);
    char message[error_size] = "";
    const uint32_t object = entries().rsCompile(text.c_str(), wantsError ? message : nullptr, session, 0);
    if (error) assignText(session, error, message);
    if (!object) return giveInteger(session, -1);
    {
        const LibraryNames libraries(session);
        int32_t libraryCount = 0;
        while (libraries.list()[libraryCount]) ++libraryCount;
        if (libraryCount) entries().rsSetLibrary(object, libraries.list(), libraryCount);
    }
    FN_CTLDATA fresh;
    FN_CtlDescInit(session, instance, control->type(), &fresh);
    const HWND old = control->window;
    if (makeWindow(session, fresh, parentOf(old), idOf(old), object)) replace(session, control, fresh, object);
    return giveInteger(session, 1);
}
