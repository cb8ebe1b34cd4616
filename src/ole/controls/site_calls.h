// Asking a control's site (site.h).

#pragma once

#include "ole/controls/control.h"
#include "platform/components.h"

namespace ole {

// Calls the operation; true when the site has answered. It may run scripts.
template <class... Parameters, class... Arguments>
bool askSite(KZROICONTROL& control, HRESULT (IROIControlSite::*operation)(Parameters...), Arguments... arguments) {
    const HeldControl held(control);
    const platform::Counted<IROIControlSite> site = control.site;
    if (!site) return false;
    int32_t unanswered = 1;
    platform::callOutside(E_UNEXPECTED, [&] { return (site.get()->*operation)(arguments..., &unanswered); });
    control.becomeCurrent();
    return unanswered == 0;
}

}   // namespace ole
