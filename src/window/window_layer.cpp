#include "window/window_layer.h"

#include "controls/look/control_look.h"
#include "foundation/files/settings.h"
#include "foundation/process/attach.h"
#include "foundation/text/multibyte.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/upper_layers.h"
#include "platform/late/machine_library.h"
#include "platform/lock.h"
#include "sessions/runtime_data.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/presenter.h"
#include "toolkit/user.h"
#include "toolkit/window.h"
#include "toolkit/windows/classes.h"
#include "window/active_objects.h"
#include "window/controls/procedures.h"
#include "window/running_controls.h"
#include "window/runtime.h"
#include "window/windows/opening.h"

namespace {

struct OwnClass {
    const char* name;
    WNDPROC procedure;
    uint32_t style;
    uint32_t extraBytes =
        0;   // the first word of a window is for its toolbars, the second for the descriptor of a preview
    HBRUSH background = COLOR_WINDOW + 1;
};
constexpr uint32_t two_words = 8;
constexpr OwnClass classes[] = {
    {"FNWND380", FN_WindowWnd, CS_GLOBALCLASS | CS_DBLCLKS, two_words},
    {"FNWNS380", FN_WindowWnd, CS_GLOBALCLASS | CS_DBLCLKS | CS_SAVEBITS, two_words},
    {"FNUDO380", FN_UserCustomWnd, CS_GLOBALCLASS | CS_DBLCLKS, two_words},
    {"FNHELP80", FN_HelpWnd, CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, 0, COLOR_BTNFACE + 1},
};

// Sessions begin and end on several threads at once.
constinit CRITICAL_SECTION classes_lock;
constinit int32_t sessions = 0;           // with a window layer
constinit bool has_windows = false;       // somebody has looked for a window class
constinit uint16_t descriptor_atom = 0;   // stays: windows of a session that was left behind still bear it

struct Offered {   // by a session
    FNX_CLASSFACTORIES* controls = nullptr;
};

// On the session's own thread: another one could never take it back.
void offerControls(obThis* session) {
    FNX_CLASSFACTORIES*& controls = partOf<Offered>(session).controls;
    if (!controls) controls = FNX_RegisterClassFactories();
}

void registerClasses() {   // under the lock. A name that is taken still: a window has kept its class alive
    if (!has_windows || sessions == 0) return;
    for (const OwnClass& each : classes) {
        const WNDCLASSA values{each.name,
                               each.procedure,
                               each.extraBytes,
                               each.style,
                               platform::systemCursor(IDC_ARROW),
                               each.background,
                               0,
                               process::libraryModule()};
        RegisterClassA(&values);
    }
}

const platform::windows::SystemClasses own_classes([] {
    Locked guard(classes_lock);
    has_windows = true;
    descriptor_atom = AddAtomA("CTLDATA");
    registerClasses();
});

}   // namespace

const char* window_layer::descriptorProperty() {
    return descriptor_atom ? platform::atomName(descriptor_atom) : "CTLDATA";
}

void window_layer::prepareForWindows(obThis* session) {
    constexpr uint16_t every_other_pixel[16] = {0xAAAA, 0x5555, 0xAAAA, 0x5555, 0xAAAA, 0x5555, 0xAAAA, 0x5555,
                                                0xAAAA, 0x5555, 0xAAAA, 0x5555, 0xAAAA, 0x5555, 0xAAAA, 0x5555};
    if (platform::presenting::isModuleUnusable()) platform::endWithoutLibrary();   // nobody would see the window
    static const bool isTold =
        platform::presenting::isNobodyThere() &&
        MessageBoxA(0,
                    "There is no display: nobody can see or close the windows. The variable DISPLAY must name one. "
                    "Ctrl+C ends the application.",
                    "Open", MB_ICONWARNING);
    static_cast<void>(isTold);
    FN_RUNTIME_DATA& data = *session->window_data;
    offerControls(session);
    if (data.isInProcess || data.pattern) return;
    const HBITMAP bitmap = CreateBitmap(16, 16, 1, 1, every_other_pixel);
    data.pattern = CreatePatternBrush(bitmap);
    DeleteObject(bitmap);
}

FN_RUNTIME_DATA* FN_Init(obThis* session, STG_CONTEXT* context, HMODULE executable, int32_t isInProcess) {
    {
        Locked guard(classes_lock);
        if (sessions++ == 0) registerClasses();
    }
    auto* data = newRecord<FN_RUNTIME_DATA>(session->heap);
    data->isInProcess = isInProcess;
    data->showCommand = -1;
    data->executable = executable;
    data->context = context;
    session->window_data = data;
    // A host in whose process the session runs has a message loop of its own.
    if (!isInProcess) session->script_flags |= yield_dispatches;
    KZC_Initialize(executable);
    if (!isInProcess) offerControls(session);   // others may be made by one thread and run by another
    return data;
}

int32_t FN_Uninit(obThis* session) {
    FN_RUNTIME_DATA* data = session->window_data;
    if (!data) return 1;
    FNX_RevokeClassFactories(std::exchange(partOf<Offered>(session).controls, nullptr));
    {
        Locked guard(classes_lock);
        if (--sessions == 0 && has_windows) {
            FN_RichTextFree();
            for (const OwnClass& each : classes) UnregisterClassA(each.name, process::libraryModule());
        }
    }
    if (data->isInProcess == 0) KZC_Terminate();
    if (data->pattern) DeleteObject(data->pattern);
    kzstg_fee(session->heap, data);
    session->window_data = nullptr;
    return 1;
}

int32_t FN_GetDataStoreHWNDUsage() {
    static const bool haveWindows = [] {
        char value[10] = "";
        const bool isInServer = KZROI_TxnServerWhich() == 1;
        OS_UtilGetProfStr("DataStore Behavior", "UseHwnd", isInServer ? "NO" : "YES", value, sizeof value);
        return text::compareTextNoCase(value, "YES") == 0;
    }();
    return haveWindows;
}
