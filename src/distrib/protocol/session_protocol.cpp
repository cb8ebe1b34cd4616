// What the two ends of a connection say to each other: not built yet.

#include "distrib/protocol/session_protocol.h"

namespace session_protocol {

const char* nameOf(uint8_t) {
    return "####<UNKNOWN>####";
}
std::string clientIdOf(obThis*) {
    return {};
}
HRESULT WriteRequestHeader(SMIMSG*, Kind, uint32_t) {
    return E_NOTIMPL;
}
HRESULT WriteReplyHeader(SMIMSG*, Kind, int32_t, uint32_t) {
    return E_NOTIMPL;
}
HRESULT ReadHeader(SMIMSG*, uint8_t*, uint8_t*, DataIter**) {
    return E_NOTIMPL;
}
HRESULT WriteCreateSessionRequest(SMIMSG*, const SessionRequest&) {
    return E_NOTIMPL;
}
HRESULT WriteDisconnectRequest(SMIMSG*, obThis*) {
    return E_NOTIMPL;
}
HRESULT WriteCreateInstanceRequest(SMIMSG*, obThis*, const char*) {
    return E_NOTIMPL;
}
HRESULT WriteConnectionInfoRequest(SMIMSG*, int32_t) {
    return E_NOTIMPL;
}
HRESULT WriteSessionInfoRequest(SMIMSG*, int32_t) {
    return E_NOTIMPL;
}
HRESULT WriteStopConnectionRequest(SMIMSG*, obThis*, const char*, int32_t) {
    return E_NOTIMPL;
}
HRESULT WriteStopServerRequest(SMIMSG*, obThis*, int32_t) {
    return E_NOTIMPL;
}
HRESULT ReadSessionReply(SMI_CONNECTION*, SMIMSG*, uint32_t*, uint8_t*) {
    return E_NOTIMPL;
}
HRESULT ReadObjectIdReply(SMI_CONNECTION*, SMIMSG*, uint32_t*) {
    return E_NOTIMPL;
}
HRESULT ReadOkReply(SMI_CONNECTION*, SMIMSG*) {
    return E_NOTIMPL;
}
HRESULT ReadConnectionInfoReply(SMI_CONNECTION*, SMIMSG*, std::vector<ConnectionInfo>*) {
    return E_NOTIMPL;
}
HRESULT ReadSessionInfoReply(SMI_CONNECTION*, SMIMSG*) {
    return E_FAIL;
}
HRESULT ReadErrorReply(SMI_CONNECTION*, DataIter*) {
    return E_NOTIMPL;
}
void writeError(SMIMSG*, const RT_ERROR_STRUCT&) {}
void writeConnectionInfo(SMIMSG*, const std::vector<ConnectionInfo>&) {}
HRESULT readSessionRequest(DataIter*, SessionRequest*, std::string (&)[3]) {
    return E_NOTIMPL;
}
HRESULT readText(DataIter*, std::string*, bool*) {
    return E_NOTIMPL;
}

}   // namespace session_protocol
