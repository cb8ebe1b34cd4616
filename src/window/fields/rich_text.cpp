// The rich-text engine, a module that all sessions share, and what it must hear of its controls.

#include <atomic>

#include "foundation/files/osfile.h"
#include "platform/module.h"
#include "window/active_objects.h"
#include "window/control_data.h"

namespace {

std::atomic<HMODULE> engine = nullptr;

}   // namespace

inline namespace application {

void FN_RichTextLoad() {
    if (!engine && osLibraryExists("kzrtc80.dll")) engine = LoadLibraryA("kzrtc80.dll");
}

void FN_RichTextFree() {
    if (HMODULE loaded = engine.exchange(nullptr)) FreeLibrary(loaded);
}

void FN_RichTextFollow(obThis* session, FN_CTLDATA* control) {
    using TakeSettings = void(HWND, const RICHTEXT_CREATION*);
    auto* take = engine ? reinterpret_cast<TakeSettings*>(GetProcAddress(engine, "rtcTakeSettings")) : nullptr;
    if (take && FN_CtlRefill(session, control)) take(control->window, &dataOf<RichTextData>(*control).creation);
}

}   // namespace application
