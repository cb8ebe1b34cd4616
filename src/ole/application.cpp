#include "ole/application.h"

#include <cstdio>
#include <memory>

#include "objmgr/upper_layers.h"
#include "ole/delivered.h"
#include "ole/message_filter.h"
#include "ole/status.h"
#include "platform/resources.h"
#include "toolkit/user.h"

using namespace ole;

namespace {

thread_local std::unique_ptr<Application> own;

constexpr int32_t in_use = 99;   // the number beside a count of uses

}   // namespace

Application* ole::currentApplication() {
    return own.get();
}

Application* ole::application() {
    if (!own) KZROI_Init();
    return own.get();
}

int32_t KZROI_Init() {
    if (!own) {
        own.reset(new (std::nothrow) Application);
        if (!own || beginWaiting() < 0) {
            own.reset();
            return status(not_begun, not_begun_failure);
        }
        enterDeliveredClasses();
    }
    ++own->uses;
    return 0;
}

int32_t KZROI_Term() {
    if (!own) return 0;
    if (--own->uses) return status(own->uses, in_use);
    endWaiting();
    own.reset();
    return 0;
}

uint32_t KZROI_GetActiveObjectCount() {
    return own ? own->activeObjects : 0;
}

void KZROI_ActiveObjectAdded() {
    if (own) ++own->activeObjects;
}

void KZROI_ActiveObjectRemoved() {
    if (own && own->activeObjects) --own->activeObjects;
}

int32_t KZROI_ErrorMessage(HWND parent, int32_t status) {
    constexpr int32_t lowest_shown = -6000, highest_shown = 6000;
    constexpr uint32_t text_of_failure = 6000, text_of_success = 8000;
    constexpr uint32_t failure_form = 8022, information_form = 8021;
    if (!status) return 0;
    int32_t code = codeOf(status), number = numberOf(status);
    if (code == 0 || code == -1) {   // a bare code
        code = number;
        number = 0;
    }
    if (code >= lowest_shown && code <= highest_shown && KZROI_TxnServerWhich()) {
        const char* const text = platform::findString(code <= 0 ? text_of_failure + static_cast<uint32_t>(-code)
                                                                : text_of_success + static_cast<uint32_t>(code));
        char shown[600];
        std::snprintf(shown, sizeof shown, platform::findString(status < 0 ? failure_form : information_form), -code,
                      text ? text : "", number);
        MessageBoxA(parent, shown, "KZ Remote Object", MB_OK);
    }
    return status < 0;
}
