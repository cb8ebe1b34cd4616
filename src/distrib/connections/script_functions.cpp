// The functions of the classes `Connection` and `TransportListener`.
//
// What fails is a number that the script asks for. Run-time errors come only from calls of objects over there.

#include <cstring>

#include "class_fields.h"
#include "distrib/connections/distributed_connection.h"
#include "distrib/connections/script_objects.h"
#include "objmgr/classes/classes.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_state.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/assignment.h"
#include "objmgr/values/references.h"
#include "sessions/process_manager.h"

using namespace sysfunc;
using script_objects::Native;

namespace {

// general_failure is the answer when something failed and no error number was recorded.
constexpr int32_t general_failure = 50, error_obsolete_object = 20598, error_old_proxy = 20589;
constexpr char home_property[] = "EJBHome";

// While building, the functions that ask this return 1 at once and touch no connection or
// listener.
bool isBuilding(obThis* session) {
    return ob_get_mode(session) == mode_building;
}
// The result is a copy with references of its own. While a caller keeps it, the connection or
// listener stays alive, even if a script that runs meanwhile destroys or replaces it.
Native current(obThis* session) {
    return script_objects::nativeOf(session, calledObject(session));
}

// Null for an object that has none.
transport::SharedSettings settingsOf(const Native& native) {
    // The creating functions fill one of the two, so the order of the questions doesn't matter.
    if (native.connection) return native.connection->settings();
    return native.listener ? native.listener->settings() : nullptr;
}

int32_t setProperty(obThis* session, int32_t count, const char* name) {
    if (isBuilding(session)) return 1;
    const char* value = Arguments(session, count).textOrNull();
    const auto settings = settingsOf(current(session));
    // A null value leaves the property as it was, and the script isn't told.
    if (value && settings) settings->properties.SetProperty(name, value);
    return 1;
}

template <class Ask>
int32_t giveAnswer(obThis* session, Ask ask) {
    if (isBuilding(session)) return 1;
    const auto settings = settingsOf(current(session));   // whose text it is
    const char* text = settings ? ask(*settings) : nullptr;
    // A script gets an empty string for a setting that has no value and for an object that has no
    // settings.
    return giveText(session, text ? text : "");
}
int32_t giveProperty(obThis* session, const char* name) {
    return giveAnswer(session, [&](auto& settings) { return settings.properties.GetProperty(name, nullptr); });
}

// 0 means that no error is recorded, or that there are no settings to record one in.
int32_t errorNumber(const Native& native) {
    const auto settings = settingsOf(native);
    return settings ? static_cast<int32_t>(settings->errors.number()) : 0;
}
// The number of what has just failed. A failure always has one, and a text.
int32_t numberOf(obThis* session, HRESULT result) {
    // Asked for anew, since a successful Connect has put another connection in place of the one
    // that was called.
    const Native native = current(session);
    // Recording the bare code gives the script a text to ask for as well. An error that is there
    // already is more exact and is kept.
    if (result < 0 && !errorNumber(native) && native.connection) native.connection->SetError(result);
    const int32_t number = errorNumber(native);
    // With no connection at all, E_FAIL finds no recorded number and becomes 50. A result that is
    // no failure still gives the number recorded last.
    return result < 0 && !number ? general_failure : number;
}

// As "Serial@serial.so" does.
bool namesDriverLibrary(const Native& native) {
    // No connection or no driver name counts as no library.
    const auto settings = settingsOf(native);
    const char* driver = settings ? settings->properties.GetProperty(property_driver, nullptr) : nullptr;
    return driver && std::strchr(driver, '@');
}

// ---- objects over there

// The number, or -1 when there was nothing to do.
template <class Make>
int32_t makeInto(obThis* session, OT_REFPAK* variable, Make make) {
    ob_obinst* made = nullptr;
    const int32_t number = numberOf(session, make(&made));
    // On an error, or when nothing was made, the script's variable keeps its old value.
    if (number || !made) return number;
    // Assigned with the class that the new object really has, which may differ from the one that
    // the variable is declared with.
    ot_assign_ref_obinst(session, variable, made, 0, ob_get_obinst_class_and_group(session, made, nullptr));
    return errorNumber(current(session));
}

// Gives a string of its own, empty when the class has no name, so callers needn't care how long
// the class's text lasts.
std::string declaredClass(obThis* session, const OT_REFPAK* variable) {
    const char* name = ob_class_name(session, {variable->group, variable->type});
    return name ? name : "";
}

DKZ_Connection* clientOf(const Native& native) {   // as long as `native` holds it; null when it is none
    void* client = nullptr;
    // The cast below relies on this id giving a pointer to DKZ_Connection itself. Connections to
    // something else don't know the id, and the administration functions then have nothing to ask.
    if (native.connection) native.connection->QueryInterface(IID_dkz_client_connection, &client);
    return static_cast<DKZ_Connection*>(client);
}

// ---- lists of clients

void fillEntry(obThis* session, ob_obinst* entry, const session_protocol::ConnectionInfo& info) {
    using Entry = system_classes::ConnectionEntry;
    // The texts are duplicated in the session, as the entry outlives the list that `info` is in.
    const auto setText = [&](uint32_t field, const std::string& text) {
        ob_set_ptr_field(session, entry, field, made(ob_dup_string(session, text.c_str())));
    };
    setText(Entry::Computer, info.computerName);
    setText(Entry::LogonName, info.userName);
    setText(Entry::ConnectionName, info.connectionName);
    setText(Entry::UserId, info.userId);
    setText(Entry::ConnectString, info.connectString);
    ob_set_ptr_field(session, entry, Entry::ConnectTime, made(ob_dup_time(session, &info.connectTime)));
    ob_set_ptr_field(session, entry, Entry::LastRequestTime, made(ob_dup_time(session, &info.lastRequestTime)));
    ob_set_long_field(session, entry, Entry::RequestCount, static_cast<int32_t>(info.requestCount));
    ob_set_int_field(session, entry, Entry::Busy, info.busy);
}

ob_obinst* entryAt(obThis* session, ob_narray* list, uint32_t number) {
    constexpr ob_class_hndl type = system_classes::ConnectionEntry::class_code;
    OB_DATA_NODE* item = ob_array_item(session, list, number);
    if (!item) return nullptr;   // the array is full
    // An object that is in the item already is filled again, so other references to it show the
    // new data too. An empty item gets a new one.
    if (!item->instance) {
        ob_obinst* created = nullptr;
        ob_instantiate_system_object(session, type, &created);
        ot_assign_lvalue_obinst(session, item, made(created), 0);
    }
    return item->instance;
}

}   // namespace

// ---- settings

SYSTEM_FUNCTION(DKZApplicationNameSet) {
    return setProperty(session, count, property_application);
}
SYSTEM_FUNCTION(DKZApplicationNameGet) {
    return giveProperty(session, property_application);
}
SYSTEM_FUNCTION(DKZDriverNameSet) {
    return setProperty(session, count, property_driver);
}
SYSTEM_FUNCTION(DKZDriverNameGet) {
    return giveProperty(session, property_driver);
}
SYSTEM_FUNCTION(DKZLocationNameSet) {
    return setProperty(session, count, property_location);
}
SYSTEM_FUNCTION(DKZLocationNameGet) {
    return giveProperty(session, property_location);
}
SYSTEM_FUNCTION(DKZUserIDSet) {
    return setProperty(session, count, property_user);
}
SYSTEM_FUNCTION(DKZUserIDGet) {
    return giveProperty(session, property_user);
}
SYSTEM_FUNCTION(DKZConnectStringSet) {
    return setProperty(session, count, property_connect_string);
}
SYSTEM_FUNCTION(DKZConnectStringGet) {
    return giveProperty(session, property_connect_string);
}
SYSTEM_FUNCTION(DKZPasswordSet) {
    return setProperty(session, count, property_password);
}
SYSTEM_FUNCTION(DKZPasswordGet) {
    return giveProperty(session, property_password);
}
SYSTEM_FUNCTION(DKZOptionsSet) {
    if (isBuilding(session)) return 1;
    const char* value = Arguments(session, count).textOrNull();
    const auto settings = settingsOf(current(session));
    // Options have a setter of their own in the property list, which is why setProperty isn't used
    // here.
    if (value && settings) settings->properties.SetOptionsProperty(property_options, value);
    return 1;
}
SYSTEM_FUNCTION(DKZOptionsGet) {
    return giveProperty(session, property_options);
}
SYSTEM_FUNCTION(DKZTraceSet) {
    if (isBuilding(session)) return 1;
    const char* value = Arguments(session, count).textOrNull();
    // Options that name no file pass without the question. After a refusal nothing has been
    // changed, and 0 instead of 1 tells that the function failed.
    if (value && namesTraceFile(value) && refuses(session, "TraceOptions")) return 0;
    const auto settings = settingsOf(current(session));
    if (value && settings) settings->trace->SetOptions(value);
    return 1;
}
SYSTEM_FUNCTION(DKZTraceGet) {
    return giveAnswer(session, [](auto& settings) { return settings.trace->GetOptions(); });
}

// ---- the last error

SYSTEM_FUNCTION(DKZDriverErrorStrGet) {
    // Live connections share the settings of the object that opened them, so the text can still be
    // read after a connection has ended.
    return giveAnswer(session, [](auto& settings) { return settings.errors.text(); });
}
SYSTEM_FUNCTION(DKZDriverErrorCodeGet) {
    return isBuilding(session) ? 1 : giveLong(session, errorNumber(current(session)));
}

// ---- connections

SYSTEM_FUNCTION(DKZCreateConnectObject) {
    if (isBuilding(session)) return 1;
    ob_obinst* instance = calledObject(session);
    // The new object gets the instance too, so that it can find the script's `Connection` again.
    // The listener's place stays empty.
    script_objects::setNative(
        session, instance,
        {platform::Counted<IDkzConnection>(made(makeConnectObject(made(ob_get_session_object(session)), instance))),
         {}});
    return 1;
}
SYSTEM_FUNCTION(DKZDestroyConnectObject) {
    if (isBuilding(session)) return 1;
    // Holds the connection over setNative, which drops the script object's reference; otherwise it
    // might be gone before Close.
    const Native native = current(session);
    script_objects::setNative(session, calledObject(session), {});   // its event Error hears of no failure any more
    if (native.connection) native.connection->Close();
    return 1;
}
SYSTEM_FUNCTION(DKZConnectToRemote) {
    if (isBuilding(session)) return 1;
    const Native native = current(session);
    // Asked before Connect, which is what would use the library. For a driver name without "@"
    // `refuses` isn't called.
    if (namesDriverLibrary(native) && refuses(session, "ConnectToRemote")) return 0;
    const HRESULT result = native.connection ? native.connection->Connect() : E_FAIL;
    return giveLong(session, numberOf(session, result));
}
SYSTEM_FUNCTION(DKZDisconnectRemote) {
    if (isBuilding(session)) return 1;
    const Native native = current(session);
    // Its result isn't used: the script gets the recorded error number. `native` is from before
    // the call, and its settings are the shared ones, so the number is right even if the
    // connection has been replaced.
    if (native.connection) native.connection->Disconnect();
    return giveLong(session, errorNumber(native));
}

SYSTEM_FUNCTION(DKZCreateInstance) {
    if (isBuilding(session)) return 1;
    Arguments arguments(session, count);
    OT_REFPAK* variable = arguments.variable();
    const char* given = count > 1 ? arguments.textOrNull() : nullptr;
    // A null class name, or no variable to put the object in, makes the answer null rather than an
    // error number.
    if (!variable || (count > 1 && !given)) return giveLong(session, 0, true);
    // With one argument, a variable declared as `order` asks for the class "order" and names no
    // second one. With "big_order" as the other argument, that class is asked for, and "order" is
    // the class to use here when this session doesn't know it.
    const std::string declared = declaredClass(session, variable), name = given ? given : declared;
    const Native native = current(session);
    if (!native.connection) return giveLong(session, general_failure);
    return giveLong(session, makeInto(session, variable, [&](ob_obinst** out) {
                        return native.connection->CreateInstance(name.c_str(), given ? declared.c_str() : nullptr, out,
                                                                 0);
                    }));
}
SYSTEM_FUNCTION(DKZCreateInstanceFromProxy) {
    if (isBuilding(session)) return 1;
    ob_obinst* proxy = Arguments(session, count).object();
    // As in CreateInstance, a null argument gives a null answer and the connection isn't asked.
    if (!proxy) return giveLong(session, 0, true);
    const Native native = current(session);
    // Without a connection this is E_FAIL, which numberOf turns into 50.
    const HRESULT result = native.connection ? native.connection->CreateInstanceFromProxy(proxy) : E_FAIL;
    return giveLong(session, numberOf(session, result));
}

SYSTEM_FUNCTION(DKZLookup) {
    if (isBuilding(session)) return 1;
    Arguments arguments(session, count);
    OT_REFPAK* variable = arguments.variable();
    const char* component = count > 1 ? arguments.textOrNull() : nullptr;
    const char* home = count > 2 ? arguments.textOrNull() : nullptr;
    const Native native = current(session);
    // A missing variable is a failure here, 50, where CreateInstance answers null.
    if (!native.connection || !variable) return giveLong(session, general_failure);
    SMI_PROPERTY_LIST& settings = native.connection->settings()->properties;
    std::string oldHome;
    if (count > 2) {
        oldHome = settings.GetProperty(home_property, "");
        settings.SetProperty(home_property, home ? home : "");
    }
    const std::string declared = declaredClass(session, variable);
    // A null component isn't looked up: the variable stays as it is, and the answer is null. A
    // component that was left out isn't null in this sense.
    const bool isNull = count > 1 && !component;
    int32_t number = 0;
    if (!isNull)
        number = makeInto(session, variable, [&](ob_obinst** out) {
            return native.connection->Lookup(component, declared.c_str(), out, 0);
        });
    settings.SetProperty(home_property, oldHome.c_str());
    return giveLong(session, number, isNull);
}

// ---- administration

SYSTEM_FUNCTION(DKZGetConnectionInfo) {
    if (isBuilding(session)) return 1;
    OT_REFPAK* variable = Arguments(session, count).variable();
    // What the variable refers to has to be an array; this is checked before the server is
    // troubled.
    OB_DATA_NODE* target = variable ? references::target(session, variable) : nullptr;
    const Native native = current(session);
    DKZ_Connection* client = clientOf(native);
    std::vector<session_protocol::ConnectionInfo> list;
    // The conditions run from left to right, so the server is asked last, when there is somewhere
    // to put its answer. Whatever is missing or fails, the script gets 0 entries.
    if (!client || !target || !target->isArray() || client->GetConnectionInfo(&list) < 0) return giveLong(session, 0);
    target = references::target(session, variable);   // scripts may have run meanwhile
    if (!target || !target->isArray() || !target->array) return giveLong(session, 0);
    uint32_t number = 0;
    for (const auto& info : list) {
        // Items are numbered from 1, while `number` counts those that are filled.
        ob_obinst* entry = entryAt(session, target->array, number + 1);
        // With room for 3 entries and 5 connections, the script gets the first 3 and the answer 3.
        if (!entry) break;
        fillEntry(session, entry, info);
        ++number;
    }
    return giveLong(session, number);
}
// Servers tell nothing of their sessions.
SYSTEM_FUNCTION(DKZGetSessionInfo) {
    if (isBuilding(session)) return 1;
    const Native native = current(session);
    // The request is passed on if there is a client connection, but its result doesn't change the
    // answer, 0.
    if (DKZ_Connection* client = clientOf(native)) client->GetSessionInfo();
    return giveLong(session, 0);
}
SYSTEM_FUNCTION(DKZRemoteServerStopListen) {
    if (isBuilding(session)) return 1;
    const Native native = current(session);
    DKZ_Connection* client = clientOf(native);
    if (!client) return giveLong(session, general_failure);
    // What came of it is read from the recorded error, not from the result. A connection that
    // isn't a client's has been answered with 50 above.
    client->StopServer();
    return giveLong(session, errorNumber(native));
}
SYSTEM_FUNCTION(DKZRemoteServerStopUserConnection) {
    if (isBuilding(session)) return 1;
    const char* name = Arguments(session, count).textOrNull();
    const Native native = current(session);
    DKZ_Connection* client = clientOf(native);
    if (!client) return giveLong(session, general_failure);
    // A null name is handed on as it is. As with StopServer, the answer comes from the recorded
    // error.
    client->StopConnection(name);
    return giveLong(session, errorNumber(native));
}

// ---- listeners

SYSTEM_FUNCTION(DKZCreateTransportObject) {
    if (isBuilding(session)) return 1;
    // The counterpart of DKZCreateConnectObject: here the connection's place stays empty, and
    // settingsOf falls to the listener.
    script_objects::setNative(
        session, calledObject(session),
        {{}, platform::Counted<DKZ_LISTENER>(made(makeDistributedListener(made(ob_get_session_object(session)))))});
    return 1;
}
SYSTEM_FUNCTION(DKZDestroyTransportObject) {
    if (isBuilding(session)) return 1;
    const Native native = current(session);
    // Has to come before the reference is dropped: a listener at work is held by its transport
    // listener too, so it would go on listening with no script object to stop it.
    if (native.listener && native.listener->IsListening()) native.listener->StopListening();
    script_objects::setNative(session, calledObject(session), {});
    return 1;
}
SYSTEM_FUNCTION(DKZTimeOutSet) {
    if (isBuilding(session)) return 1;
    Arguments arguments(session, count);
    const int32_t milliseconds = arguments.number();
    const Native native = current(session);
    // anyNull is asked after the number has been read, since it tells of the arguments read so
    // far. The value is handed over when listening starts, so a listener at work keeps the one it
    // began with.
    if (native.listener && !arguments.anyNull()) native.listener->SetTimeOut(milliseconds);
    return 1;
}
SYSTEM_FUNCTION(DKZTimeOutGet) {
    if (isBuilding(session)) return 1;
    const Native native = current(session);
    // 0 as well for an object without a listener.
    return giveLong(session, native.listener ? native.listener->GetTimeOut() : 0);
}
// Listeners are started by the application's run.
SYSTEM_FUNCTION(DKZServerListen) {
    // A script that calls this gets a run-time error instead of a number that it could overlook.
    return isBuilding(session) ? 1 : fail(session, error_obsolete_object);
}
SYSTEM_FUNCTION(DKZServerStopListen) {
    return isBuilding(session) ? 1 : fail(session, error_obsolete_object);
}

// ---- proxies of an older kind

SYSTEM_FUNCTION(KZOBJI_oldProxyError) {
    // Calls through such a proxy end in a run-time error, except while building.
    return isBuilding(session) ? 1 : fail(session, error_old_proxy);
}
SYSTEM_FUNCTION(KZOBJI_oldProxyIgnore) {
    // Succeeds in any mode and does nothing, so scripts that still call it go on.
    return 1;
}
