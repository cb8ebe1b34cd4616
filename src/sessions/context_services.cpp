/*
 * Finds service objects for scripts and carries out the functions behind them, which tell about
 * the runtime, look up keywords and let go of the host. A session may have a host's provider,
 * which is asked first; the system's locator steps in when that gives nothing. A service from the
 * host carries the address of the host's part in a field, and the session records object and
 * address together, so that isOfHost can confirm the pair later. Information and keywords come
 * from that part, or from the system itself when there is none or it answers E_NOTIMPL.
 * releaseHost undoes the pairing before it releases the part.
 */
#include "sessions/context_services.h"

#include <cstring>
#include <new>
#include <string>
#include <unordered_map>

#include "class_fields.h"
#include "engine/calls/routine_execution.h"
#include "foundation/text/multibyte.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/assignment.h"
#include "objmgr/values/references.h"
#include "platform/environment.h"
#include "platform/within_memory.h"
#include "sessions/service_object.h"
#include "velmorandine/inspection.h"

namespace {

using namespace context;
using namespace sysfunc;

constexpr uint32_t availability_field = system_classes::ContextInformation::Availability,
                   host_field = system_classes::ContextInformation::HostObject,
                   internet_host_field = system_classes::Inet::HostObject;
constexpr ob_class_hndl service_class = system_classes::Service::class_code,
                        internet_class = system_classes::Inet::class_code;

constexpr char runtime_name[] = "Velmorandine Runtime", short_name[] = "VODaz", company_name[] = "Talvex, Inc.";
constexpr int16_t major_version = 8, minor_version = 0, fix_version = 4;

// ---- the locator

struct ServiceName {
    const char* begin;   // of the name that is asked for
    const char* className;
};
constexpr ServiceName services[] = {
    {"ContextInformation", "ContextInformation"},
    {"CORBACurrent", "CORBACurrent"},
    {"Environment", "EnvironmentService"},
    {"ErrorLogging", "ErrorLogging"},
    {"Internet", "Inet"},
    {"Keyword", "ContextKeyword"},
    {"Service", "Service"},
    {"TransactionServer", "TransactionServer"},
};

bool beginsWith(const char* text, const char* begin) {
    // The length is tested first, since the copy takes strlen(begin) characters and would run past
    // the end of a shorter text. Case doesn't count: internetProxy begins with Internet.
    return std::strlen(text) >= std::strlen(begin) &&
           text::compareTextNoCase(std::string(text, std::strlen(begin)).c_str(), begin) == 0;
}

// Whether there is a class of that name which descends from the system class, or is it.
bool isKindOf(obThis* session, const char* className, ob_class_hndl ancestor) {
    uint16_t groupId = no_group;
    const ob_class_hndl type = ob_search_class_in_liblist(session, className, &groupId);
    OB_GROUP* group = isClass(type) ? groupOf(session, groupId) : nullptr;
    int32_t resolved = 0;
    return group && ob_is_an_ancestor(session, group, type, session->typedef_group, ancestor, &resolved);
}

// Null for an unknown service, and for one that the session may not have.
const char* classOf(obThis* session, const char* name) {
    const char* className = nullptr;
    for (const ServiceName& service : services)
        if (!className && beginsWith(name, service.begin)) className = service.className;
    // A class of exactly the asked name wins over the table if it descends from Service: Internet2
    // gives Inet by its beginning, but gives itself when there is such a class.
    if (isKindOf(session, name, service_class)) className = name;
    // Tested last, so that a descendant of Inet found by its own name is refused as well as Inet
    // itself.
    const bool isRefused =
        className && session->secured & secured_internet && isKindOf(session, className, internet_class);
    return isRefused ? nullptr : className;
}

}   // namespace

HRESULT ContextLocator::QueryInterface(const GUID&, void** out) {
    *out = nullptr;
    return E_NOINTERFACE;
}
uint32_t ContextLocator::AddRef() {
    return 1;   // the session's
}
// Nothing is counted, so a release never deletes the locator; the one used here is a static
// object.
uint32_t ContextLocator::Release() {
    return 1;
}

HRESULT ContextLocator::createService(obThis* session, const char* name, ob_obinst*, ob_obinst** out) {
    *out = nullptr;
    const char* className = withinMemory<const char*>(nullptr, [&] { return classOf(session, name); });
    return className && rt_create_obinst(session, className, out) ? S_OK : E_FAIL;
}

void ob_context_service_init(ContextLocator* place) {
    new (place) ContextLocator();
}

namespace {

// State of one session. The map holds plain addresses without references, so the destructor has
// only the host to release. A copy of this object would release it a second time.
struct Providers {
    Provider* host = nullptr;                                  // counted
    std::unordered_map<const ob_obinst*, uint32_t> services;   // that the host has made, with the address of its part

    ~Providers() {
        if (host) host->Release();
    }
};
ContextLocator systemLocator;

}   // namespace

void ob_set_session_icontext(obThis* session, Provider* provider) {
    // The new provider is referenced before the old one is released, so setting the same one again
    // takes a count of 1 to 2 and back, not through 0. Null takes the host away.
    if (provider) provider->AddRef();
    if (Provider* old = std::exchange(partOf<Providers>(session).host, provider)) old->Release();
}
Provider* context::providerOf(obThis* session) {
    Provider* host = partOf<Providers>(session).host;
    return host ? host : &systemLocator;
}

ob_obinst* context::serviceFrom(Provider& provider, obThis* session, const char* name, ob_obinst* requester) {
    ob_obinst* made = nullptr;
    if (provider.createService(session, name, requester, &made) < 0 || !made) return nullptr;
    if (&provider == &systemLocator) return made;   // a constructor may have written there
    const bool isInternet = ob_is_class_descendant(session, {session->typedef_group_id, internet_class},
                                                   ob_get_obinst_class_hndl(session, made));
    const uint32_t address = ob_get_ulong_field(session, made, isInternet ? internet_host_field : host_field);
    // Address 0 isn't recorded. Without memory for the entry the object is still returned, but
    // isOfHost then answers false for it.
    if (address) withinMemory([&] { return partOf<Providers>(session).services[made] = address, S_OK; });
    return made;
}

// ---- what the functions share

bool context::isOfHost(obThis* session, const ob_obinst* service, uint32_t address) {
    const auto& services = partOf<Providers>(session).services;
    const auto found = services.find(service);
    return found != services.end() && found->second == address;
}

void context::releaseHost(obThis* session, uint32_t field) {
    ob_obinst* service = calledObject(session);
    auto* host = hostOf<IUnknown>(session, service, field);
    if (!host) return;
    // Entry and field are cleared before the release, which may destroy the host's part, so that
    // code running during it finds no address that is about to become invalid.
    partOf<Providers>(session).services.erase(service);
    ob_set_ulong_field(session, service, field, 0);
    host->Release();
}

namespace {

// ---- getting a service

int32_t getService(obThis* session, const char* name, OT_REFPAK* variable) {
    Provider* host = partOf<Providers>(session).host;
    // Only the host is told who asks. If it fails or makes nothing, that isn't an error yet: the
    // system's locator is tried next.
    ob_obinst* made = host ? serviceFrom(*host, session, name, session->current_instance) : nullptr;
    if (!made) made = serviceFrom(systemLocator, session, name, nullptr);
    if (!made) return 0;
    HeldObject service(session, made);   // destroyed here when the variable doesn't take it
    // Anything but 0 is returned in place of service_done. The variable then stays as it was, and
    // the new object goes with its holder.
    const int32_t availability = ob_get_int_field(session, service, availability_field);
    if (availability) return availability;
    const ob_class_hndl type = ob_get_obinst_class_and_group(session, service, nullptr);
    ot_assign_ref_obinst(session, variable, service, 0, type);
    return service_done;
}

// ---- context information

// Asks the host, and answers with the system's own value when it has none.
template <class Value, class Assign>
int32_t answerInformation(obThis* session, HRESULT (Information::*ask)(obThis*, Value*), Value own, Assign assign) {
    OT_REFPAK* variable = Arguments(session, 1).variable();
    if (!variable) return giveInteger(session, service_failed, true);
    auto* host = hostOf<Information>(session, calledObject(session), host_field);
    Value value{};
    const HRESULT answered = host ? (host->*ask)(session, &value) : E_NOTIMPL;
    // No host and E_NOTIMPL both lead to the system's own value. Any other failure is reported,
    // and the variable stays unchanged.
    if (answered < 0 && answered != E_NOTIMPL) return giveInteger(session, service_failed);
    assign(variable, answered < 0 ? own : value);
    // A text from the host is freed here, after assign has copied it. The system's own text may be
    // a constant or a local buffer and must not be freed.
    if constexpr (std::is_same_v<Value, char*>)
        if (answered >= 0) KzHeap_free(value);
    return giveInteger(session, service_done);
}

int32_t answerText(obThis* session, HRESULT (Information::*ask)(obThis*, char**), const char* own) {
    // The cast only fits the template's type; the system's text is neither written nor freed. A
    // null text, or one that can't be copied, is assigned as null.
    return answerInformation(session, ask, const_cast<char*>(own), [&](OT_REFPAK* variable, const char* text) {
        char* copy = text ? ob_dup_string(session, text) : nullptr;
        ot_assign_ref_string(session, variable, copy, !copy);
    });
}

int32_t answerNumber(obThis* session, HRESULT (Information::*ask)(obThis*, int16_t*), int16_t own) {
    return answerInformation(session, ask, own, [&](OT_REFPAK* variable, int16_t number) {
        ot_assign_ref_int(session, variable, number, 0);
    });
}

// ---- keywords

// An array with the value of an environment variable, or without items. The environment belongs to the machine.
ob_narray* environmentValue(obThis* session, const char* name) {
    std::vector<std::string> values;
    // The first call gives the size with the terminating zero, or 0 if there is no such variable;
    // the second gives the length without it. For abc that is 4, then 3, and resize drops the
    // spare character. A secured session gets no items.
    if (const uint32_t size = session->secured ? 0 : GetEnvironmentVariableA(name, nullptr, 0)) {
        std::string& value = values.emplace_back(size, '\0');
        value.resize(GetEnvironmentVariableA(name, value.data(), size));
    }
    return newTexts(session, values);
}

}   // namespace

// ---- the system functions

int32_t ob_get_service(obThis* session, int32_t count) {
    Arguments arguments(session, count);
    const char* name = arguments.text().data();
    OT_REFPAK* variable = arguments.variable();
    return arguments.anyNull() ? giveInteger(session, service_failed, true)
                               : giveInteger(session, getService(session, name, variable));
}

int32_t ob_get_ci_name(obThis* session, int32_t) {
    return answerText(session, &Information::getName, runtime_name);
}
int32_t ob_get_ci_short_name(obThis* session, int32_t) {
    return answerText(session, &Information::getShortName, short_name);
}
int32_t ob_get_ci_co_name(obThis* session, int32_t) {
    return answerText(session, &Information::getCompanyName, company_name);
}
int32_t ob_get_ci_ver_name(obThis* session, int32_t) {
    // Three 16-bit numbers with two dots take at most 20 characters and a terminating zero, so 24
    // is enough. The buffer has to last until answerText has copied it.
    char version[24];
    std::snprintf(version, sizeof version, "%d.%d.%d", major_version, minor_version, fix_version);
    return answerText(session, &Information::getVersionName, version);
}
int32_t ob_get_ci_majver(obThis* session, int32_t) {
    return answerNumber(session, &Information::getMajorVersion, major_version);
}
int32_t ob_get_ci_minver(obThis* session, int32_t) {
    return answerNumber(session, &Information::getMinorVersion, minor_version);
}
int32_t ob_get_ci_fixver(obThis* session, int32_t) {
    return answerNumber(session, &Information::getFixVersion, fix_version);
}

int32_t ob_get_ci_host_object(obThis* session, int32_t) {
    OT_REFPAK* variable = Arguments(session, 1).variable();
    auto* host = hostOf<Information>(session, calledObject(session), host_field);
    ob_obinst* object = nullptr;
    // The system has no object of its own to offer, so a missing host is a failure here and not a
    // reason to fall back.
    if (!variable || !host || host->getHostObject(session, &object) < 0 || !object)
        return giveInteger(session, service_failed, !variable);
    ot_assign_ref_obinst(session, variable, object, 0, ob_get_obinst_class_and_group(session, object, nullptr));
    return giveInteger(session, service_done);
}

int32_t ob_get_context_keywords(obThis* session, int32_t count) {
    Arguments arguments(session, count);
    const char* keyword = arguments.text().data();
    OT_REFPAK* variable = arguments.variable();
    if (arguments.anyNull()) return giveInteger(session, service_failed, true);
    auto* host = hostOf<Keywords>(session, calledObject(session), host_field);
    ob_narray* values = nullptr;
    const HRESULT answered = host ? host->getKeywords(session, keyword, &values) : E_NOTIMPL;
    if (answered < 0 && answered != E_NOTIMPL) return giveInteger(session, service_failed);
    if (answered < 0) values = withinMemory<ob_narray*>(nullptr, [&] { return environmentValue(session, keyword); });
    // What the host answers counts as found even without items, while the environment must have
    // given one. The variable is assigned either way, so after service_failed it holds an empty or
    // null array.
    const bool isFound = answered >= 0 || (values && ot_array_num_items(session, values));
    ot_assign_ref_array(session, variable, values, !values, type_string);
    return giveInteger(session, isFound ? service_done : service_failed);
}

int32_t ob_destroy_ci(obThis* session, int32_t) {
    releaseHost(session, host_field);
    return 1;
}
int32_t ob_destroy_ck(obThis* session, int32_t) {
    releaseHost(session, host_field);
    return 1;
}
int32_t ob_destroy_inet(obThis* session, int32_t) {
    // Inet keeps the host's address in a field of its own, the same one that serviceFrom reads for
    // it.
    releaseHost(session, internet_host_field);
    return 1;
}
