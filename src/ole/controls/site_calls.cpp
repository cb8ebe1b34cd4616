// What a control asks its site, with the code for each question that has no answer.

#include "ole/controls/site_calls.h"

#include "objmgr/instances/instance_fields.h"
#include "toolkit/window.h"

using namespace ole;

namespace {

constexpr uint32_t posted_notice = 0x0501;   // to the control's window

int32_t codeOf(bool answered, int32_t code) {
    return answered ? int32_t{done} : code;
}

}   // namespace

void KZROICONTROL::invalidate() {
    askSite(*this, &IROIControlSite::Invalidate);
}

// Without an answer nothing is run: as if the window were being designed.
bool KZROICONTROL::isDesignMode() {
    // Starts at 1, so a site that answers without writing a value counts as design mode too.
    int32_t isDesign = 1;
    return !askSite(*this, &IROIControlSite::IsDesignMode, &isDesign) || isDesign;
}

int32_t KZROICONTROL::documentWindow(HWND* out) {
    *out = 0;
    // An answer with a null window isn't enough. Then the parent of the control's own window
    // serves, and the code for failure comes back only if that is missing as well.
    if (askSite(*this, &IROIControlSite::GetDoc, out) && *out) return done;
    HWND own = 0;
    if (!controlWindow(&own)) *out = GetParent(own);
    return codeOf(*out, no_document_window);
}

int32_t KZROICONTROL::controlWindow(HWND* out) {
    *out = 0;
    return codeOf(askSite(*this, &IROIControlSite::Window, out), no_control_window);
}

int32_t KZROICONTROL::frameWindow(HWND* out) {
    *out = 0;
    return codeOf(askSite(*this, &IROIControlSite::FrameWindow, out), no_frame_window);
}

int32_t KZROICONTROL::rectangle(RECT* out) {
    *out = {};
    return codeOf(askSite(*this, &IROIControlSite::Rectangle, out), no_rectangle);
}

int32_t KZROICONTROL::scrolledRectangle(RECT* out) {
    *out = {};
    return codeOf(askSite(*this, &IROIControlSite::ScrolledRectangle, out), no_scrolled_rectangle);
}

int32_t KZROICONTROL::clippingRectangle(RECT* out) {
    *out = {};
    return codeOf(askSite(*this, &IROIControlSite::ClippingRectangle, out), no_clipping_rectangle);
}

bool KZROICONTROL::usesDocumentWindow() {
    int32_t uses = 0;
    return askSite(*this, &IROIControlSite::UseDocumentWindow, &uses) && uses;
}

// `askSite` doesn't fit here, since the last parameter is the answer itself and not the flag. It
// starts at 0, so without a site the result is 0, which isn't a "no"; -1 from an event comes back
// as -1.
int32_t KZROICONTROL::notifyParent(int32_t notice) {
    const HeldControl held(*this);
    // The counted copy keeps the site through the call, even if a script makes the control drop it
    // meanwhile.
    const platform::Counted<IROIControlSite> asked = site;
    int32_t answer = 0;
    if (asked) platform::callOutside(E_UNEXPECTED, [&] { return asked->NotifyParent(notice, &answer); });
    becomeCurrent();
    return answer;
}

void KZROICONTROL::postNotify(int32_t notice) {
    if (!session || !instance) return;
    const auto window = static_cast<HWND>(ob_get_long_field(session, instance, 0));
    // Posted, so the caller goes on before the notice is handled. A window that is 0 or already
    // destroyed gets nothing.
    if (IsWindow(window)) PostMessageA(window, posted_notice, 0, notice);
}

// False means that there is no callback to tell; the callback's own result is dropped.
bool KZROICONTROL::notifyOwner(int32_t code) {
    if (!notify || !notifyData) return false;
    const HeldControl held(*this);
    const ROINOTIFY notice{code, {}};
    platform::callOutside(E_UNEXPECTED, [&] { return notify(&notice, notifyData); });
    becomeCurrent();
    return true;
}
