// The Internet service (context_services.h): fetches and posts, and hands what arrives to a script's object.

#include <string>

#include "class_fields.h"
#include "engine/calls/routine_execution.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session.h"
#include "objmgr/upper_layers.h"
#include "objmgr/values/value_data.h"
#include "platform/internet.h"
#include "platform/within_memory.h"
#include "sessions/context_services.h"
#include "sessions/service_object.h"

namespace {

using namespace context;
using namespace sysfunc;

constexpr uint32_t host_field = system_classes::Inet::HostObject;
constexpr int32_t bad_address = -2, not_http = -5, not_sent = -6;

// Calls the receiver's function InternetData with what has arrived.
int32_t deliver(obThis* session, ob_obinst* receiver, const std::string& data) {
    if (data.empty()) return service_failed;
    OB_DATA_NODE blob;
    if (!ob_inet_binary_arg(session, &blob, data.data(), 0, static_cast<uint32_t>(data.size()))) return service_failed;
    const OB_RUNTIME_CLASS* type = ob_get_obinst_runtime_class(receiver);
    if (!type ||
        rtRoutineExecByName(session, "InternetData", type->id(), receiver, class_of_instance, 0, &blob, 1, 0, 1))
        return service_failed;
    rtReturnValGet(session);
    rtReturnValFree(session);
    return service_done;
}

int32_t fetch(obThis* session, const char* url, ob_obinst* receiver) {
    if (!internet::isAvailable()) return service_failed;
    const std::string address = internet::canonical(url);
    if (address.empty()) return bad_address;
    std::string answer;
    return internet::fetch(address, &answer) ? deliver(session, receiver, answer) : service_failed;
}

int32_t post(obThis* session, const char* url, OB_BLOB* data, const char* headers, uint16_t port, ob_obinst* receiver) {
    if (!internet::isAvailable()) return service_failed;
    const std::string address = internet::canonical(url);
    if (address.empty()) return bad_address;
    if (internet::schemeOf(address) != "http") return not_http;
    std::string answer;
    return internet::post({address, port, headers, data->bytes(), data->length}, &answer)
               ? deliver(session, receiver, answer)
               : not_sent;
}

// What the host's part answers, or else what `own` does.
template <class Ask, class Own>
int32_t answer(obThis* session, bool null, Ask ask, Own own) {
    if (null) return giveInteger(session, service_failed, true);
    auto* host = hostOf<Internet>(session, calledObject(session), host_field);
    const HRESULT answered = host ? ask(host) : E_NOTIMPL;
    if (answered != E_NOTIMPL) return giveInteger(session, answered == S_OK ? service_done : service_failed);
    return giveInteger(session, withinMemory<int32_t>(service_failed, own));
}

}   // namespace

int32_t ob_inet_binary_arg(obThis* session, OB_DATA_NODE* out, const void* data, uint32_t, uint32_t length) {
    OB_BLOB* blob = values::newBlob(session, length);
    if (blob) std::memcpy(blob->bytes(), data, length);
    out->set(nearAddress(blob), pointer_flags | (blob ? 0 : cell_null), type_blob);
    return blob != nullptr;
}

int32_t ob_get_url(obThis* session, int32_t count) {
    Arguments arguments(session, count);
    const char* url = arguments.text().data();
    ob_obinst* receiver = arguments.object();
    return answer(
        session, arguments.anyNull() || !receiver, [&](Internet* host) { return host->getUrl(session, url, receiver); },
        [&] { return fetch(session, url, receiver); });
}

int32_t ob_put_url(obThis* session, int32_t count) {
    Arguments arguments(session, count);
    const char* url = arguments.text().data();
    OB_BLOB* data = arguments.blob();
    const char* headers = arguments.text().data();
    const int32_t port = count > 4 ? arguments.number() : 0;
    ob_obinst* receiver = arguments.object();
    return answer(
        session, arguments.anyNull() || !data || !receiver,
        [&](Internet* host) { return host->postUrl(session, url, data->bytes(), data->length, headers, receiver); },
        [&] { return post(session, url, data, headers, static_cast<uint16_t>(port), receiver); });
}

int32_t ob_hlink_to_url(obThis* session, int32_t count) {
    Arguments arguments(session, count);
    const char* url = arguments.text().data();
    return answer(
        session, arguments.anyNull(), [&](Internet* host) { return host->linkTo(session, url); },
        [&] { return upper_layers::followLink(session, url) == 0 ? service_done : service_failed; });
}
