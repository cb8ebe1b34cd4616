#include "appserver/security/ssl_provider.h"

#include "appserver/client_library/broker.h"
#include "appserver/security/ktx_security.h"
#include "appserver/security/script_callbacks.h"
#include "class_fields.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instances.h"
#include "platform/text.h"

using namespace sysfunc;

namespace {

constexpr char callback_component[] = "rari80.dll/kzsslcbpkg/kzsslcbpseudocomp";

// Whatever goes wrong on the way to the library and back is the same for scripts.
template <class Use>
int32_t withProvider(Use use) {
    try {
        const corvane::Broker broker;
        const KtxSecurity::SSLServiceProvider provider(
            broker.find("SSLServiceProvider").narrow(KtxSecurity::SSLServiceProvider::repository_id));
        return provider.get() ? use(provider) : ssl_unavailable;
    } catch (const CORBA::Exception&) {
        return ssl_unavailable;
    } catch (int) {   // the client library isn't there
        return ssl_unavailable;
    }
}

bool answersQuestions(obThis* session, const std::string& className) {
    int32_t isEnumeration;
    const ob_group_class_id found = ob_get_class_from_name(session, className.c_str(), &isEnumeration);
    return isClass(found.handle) && !isEnumeration &&
           ob_is_class_descendant(session, {session->typedef_group_id, system_classes::SSLCallbackBase::class_code},
                                  found);
}

int32_t give(obThis* session, int32_t result, bool null = false) {
    return giveLong(session, result, null);
}

}   // namespace

int32_t kzsslsp_set_global_property(obThis* session, const std::string& name, const std::string& value) {
    std::string text = value;
    if (lstrcmpiA(name.c_str(), "callbackimpl") == 0) {
        if (!session || !answersQuestions(session, value)) return ssl_refused_value;
        const int32_t result =
            kzsslsp_set_global_property(session, "userData", corvane::registerCallback(session, value.c_str()));
        if (result != ssl_done) return result;
        text = callback_component;
    }
    return withProvider([&](const KtxSecurity::SSLServiceProvider& provider) -> int32_t {
        try {
            provider.setGlobalProperty(name.c_str(), text.c_str());
            return ssl_done;
        } catch (const KtxSecurity::InvalidPropertyException& refused) {
            return refused.members[0] == "Unknown property" ? ssl_unknown_property : ssl_refused_property;
        } catch (const KtxSecurity::InvalidValueException&) {
            return ssl_refused_value;
        }
    });
}

int32_t kzsslsp_get_global_property(const std::string& name, std::vector<std::string>* out) {
    return withProvider([&](const KtxSecurity::SSLServiceProvider& provider) -> int32_t {
        try {
            for (const CorvString& value : provider.getGlobalProperty(name.c_str())) out->push_back(value.get());
            return out->empty() ? ssl_refused_value : ssl_done;
        } catch (const KtxSecurity::InvalidPropertyException&) {
            return ssl_unknown_property;
        }
    });
}

// ---- what scripts call

SYSTEM_FUNCTION(KZSSLSP_Create) {
    return giveInteger(session, 0);
}

SYSTEM_FUNCTION(KZSSLSP_Destroy) {
    return giveInteger(session, 0);
}

SYSTEM_FUNCTION(KZSSLSP_SetGlobalProperty) {
    if (count != 2) return -1;
    Arguments arguments(session, count);
    const char *name = arguments.textOrNull(), *value = arguments.textOrNull();
    if (!name || !value) return give(session, ssl_missing_argument, arguments.anyNull());
    return give(session, kzsslsp_set_global_property(session, name, value));
}

SYSTEM_FUNCTION(KZSSLSP_GetGlobalProperty) {
    if (count != 2) return -1;
    Arguments arguments(session, count);
    const char* name = arguments.textOrNull();
    OT_REFPAK* target = arguments.variable();
    if (!name || !target) return give(session, ssl_missing_argument, arguments.anyNull());
    std::vector<std::string> values;
    const int32_t result = kzsslsp_get_global_property(name, &values);
    assignTexts(session, target, values);
    return give(session, result);
}
