// Functions of the class `SSLCallbackBase`. A descendant overrides those whose questions it can answer: here they fail.

#include "appserver/security/script_callbacks.h"
#include "objmgr/handlers/call.h"

using namespace sysfunc;

SYSTEM_FUNCTION(KZSSLCB_Create) {
    return giveInteger(session, 0);
}

SYSTEM_FUNCTION(KZSSLCB_Destroy) {
    return giveInteger(session, 0);
}

SYSTEM_FUNCTION(KZSSLCB_GetCertLabels) {
    takeText(session, nullptr);
    return 0;
}

SYSTEM_FUNCTION(KZSSLCB_GetPin) {
    takeText(session, nullptr);
    return 0;
}

SYSTEM_FUNCTION(KZSSLCB_TrustVerify) {
    giveLong(session, corvane::not_trusted);
    return 0;
}

SYSTEM_FUNCTION(KZSSLCB_GetCredentialAttribute) {
    takeText(session, nullptr);
    return 0;
}
