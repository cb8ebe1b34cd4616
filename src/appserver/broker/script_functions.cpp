// The functions of the class `ObjectRequestBroker`: texts become objects of other servers, and such objects texts.
//
// Field 1 of the script's object has the address of its broker. Scripts can write to that field, so nobody believes it: the session knows
// which of its objects have one. Each object that a text names gets a connection of its own, which ends with it.

#include <map>
#include <memory>

#include "appserver/client_library/broker.h"
#include "appserver/client_library/guarded.h"
#include "appserver/connection/client_session.h"
#include "class_fields.h"
#include "distrib/transport/property_list.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/classes.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/values/references.h"
#include "platform/near.h"
#include "sessions/process_manager.h"

using namespace sysfunc;
using corvane::Broker;
using corvane::Reference;

namespace {

// Turns texts into proxies of remote objects and such proxies back into texts, for the script
// object being called. The brokers lie in a map that belongs to the session, with the script
// object's address as key. DKZORB_Create adds an empty entry, DKZORB_Init puts a broker into it,
// the conversions look it up through current, and DKZORB_Destroy removes it. find does the work
// from text to proxy and answers with one of these negative numbers where a step fails.
constexpr int32_t without_broker = -1, without_session = -2, without_connection = -3, names_nothing = -6;

struct ScriptBroker {
    std::unique_ptr<Broker> broker;   // from the first successful Init on
};

struct Brokers {
    // A map leaves its entries where they are while others come and go, so what current returns
    // and the address from DKZORB_Create hold until the entry itself is erased.
    std::map<const ob_obinst*, ScriptBroker> all;
};

ScriptBroker* current(obThis* session) {   // null for an object that has none
    auto& all = partOf<Brokers>(session).all;
    const auto found = all.find(calledObject(session));
    return found == all.end() ? nullptr : &found->second;
}

// Settings such as "ORBNameServiceURL=iiop://h:9000", with commas between them.
std::unique_ptr<Broker> open(const char* options) {
    SMI_PROPERTY_LIST properties;
    if (options) properties.SetOptionsProperty("__RawInitString", options);
    return std::make_unique<Broker>(properties.brokerArguments());
}

int32_t find(obThis* session, const ScriptBroker& from, const char* text, const char* className, ob_obinst** out) {
    // Without a successful Init the entry is there, but its broker is null.
    if (!from.broker) return without_broker;
    ob_session_object* own = ob_get_session_object(session);
    if (!own) return without_session;
    platform::Counted<CorvConnection> connection;
    platform::Counted<CorvClientSession> link;
    if (CorvConnection_Create(own, connection.out(), link.out(), calledObject(session)) < 0) return without_connection;
    connection->settings()->properties.SetProperty(property_driver, "corvane");
    Reference found;
    // The result of guarded isn't used: if the search fails, found stays empty and names_nothing
    // is returned.
    corvane::guarded([&] {
        found = from.broker->find(text);
        return S_OK;
    });
    return found ? link->makeProxy(found.detach(), className, className, out) : names_nothing;
}

}   // namespace

SYSTEM_FUNCTION(DKZORB_Create) {
    ob_obinst* instance = calledObject(session);
    const OB_RUNTIME_CLASS* type = instance ? ob_get_obinst_runtime_class(instance) : nullptr;
    if (!type || !ob_is_class_descendant(
                     session, {session->typedef_group_id, system_classes::ObjectRequestBroker::class_code}, type->id()))
        return 0;
    ScriptBroker& made = partOf<Brokers>(session).all[instance];
    // Empties an entry that is already there, so a second Create drops the broker of the first.
    made = {};
    return giveLong(session, nearAddress(&made));
}

SYSTEM_FUNCTION(DKZORB_Destroy) {
    ob_obinst* instance = calledObject(session);
    if (!instance) return 0;
    // Erasing ends the broker as well, through its unique_ptr. For an object without an entry it
    // does nothing.
    partOf<Brokers>(session).all.erase(instance);
    // The field must not keep the address of the erased entry.
    ob_set_ulong_field(session, instance, system_classes::ORBBase::NativeObject, 0);
    return giveInteger(session, 0);
}

SYSTEM_FUNCTION(DKZORB_Init) {
    ScriptBroker* own = current(session);
    if (count != 1 || !own) return 0;
    const char* options = Arguments(session, count).textOrNull();
    // The old broker goes before the new one is opened, so after a failed second Init there is
    // none.
    own->broker = nullptr;
    corvane::guarded([&] {
        own->broker = open(options);
        return S_OK;
    });
    return giveLong(session, own->broker ? 0 : without_broker);
}

SYSTEM_FUNCTION(DKZORB_StringToObject) {
    const ScriptBroker* own = current(session);
    if (count != 2 || !own) return 0;
    Arguments arguments(session, count);
    const char* text = arguments.textOrNull();
    OT_REFPAK* variable = arguments.variable();
    if (!variable) return 0;
    const char* declared = ob_class_name(session, {variable->group, variable->type});
    ob_obinst* found = nullptr;
    const int32_t result = find(session, *own, text, std::string(declared ? declared : "").c_str(), &found);
    // If nothing is found, the script's variable stays as it is and only the returned number tells
    // why.
    if (found)
        ot_assign_ref_obinst(session, variable, found, 0, ob_get_obinst_class_and_group(session, found, nullptr));
    return giveLong(session, result);
}

// Takes the same two arguments and gives the same results as DKZORB_StringToObject; the text
// reaches the broker's find in the same way.
SYSTEM_FUNCTION(DKZORB_ResolveInitialReferences) {
    return DKZORB_StringToObjectBody(session, count);
}

SYSTEM_FUNCTION(DKZORB_ObjectToString) {
    const ScriptBroker* own = current(session);
    if (count != 1 || !own) return 0;
    ob_obinst* object = Arguments(session, count).object();
    if (!object || !object->isRemote() || !own->broker) return giveNullText(session);
    auto* proxy = static_cast<ob_remote_instance*>(object);
    // Further down the remote id is read as the address of a CorvObjectRef, so proxies with
    // another kind of link have to be turned away first.
    if (!platform::query<CorvSessionLink>(proxy->getLink())) return giveNullText(session);
    // Stays 0 if the broker fails or gives no text; the last line then gives a null text.
    int32_t given = 0;
    corvane::guarded([&] {
        corvane::ReceivedText text;
        *text.out() = own->broker->textOf(nearPointer<CorvObjectRef>(static_cast<uint32_t>(proxy->getRemoteId())));
        if (text.get()) given = giveText(session, text.get());
        return S_OK;
    });
    return given ? given : giveNullText(session);
}
