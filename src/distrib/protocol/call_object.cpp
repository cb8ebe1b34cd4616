// Calls over a connection: not built yet.

#include "distrib/protocol/call_object.h"

#include "sessions/interface_ids.h"

const GUID DkzMessageAccess::id = IID_ob_message_access;
const GUID DkzReplyHolder::id = IID_ob_reply_holder;

ob_remote_call_factory* makeCallObjectFactory(DKZ_RemoteSession*, ob_session_object*, SMI_CONNECTION*) {
    return nullptr;
}
DkzCallObject* makeServerCall(DKZ_RemoteSession*, ob_session_object*, SMI_CONNECTION*, SMIMSG*) {
    return nullptr;
}
ob_request* makeCallRequest(DkzCallObject*, uint8_t) {
    return nullptr;
}
