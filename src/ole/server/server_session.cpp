/*
 * Lets an automation client create and call objects of script classes. Library list and kind of
 * code are only stored until create() first needs the run time; start() then makes the session
 * from them and keeps it for later objects. Every object comes from create(), whether asked for by
 * name, by a registered class id or to describe a class in a type library. A script error on the
 * way is noted in raised_, which Invoke turns into a failure code for the client.
 */
#include "ole/server/server_session.h"

#include "engine/calls/routine_execution.h"
#include "objmgr/session/session.h"
#include "ole/application.h"
#include "ole/delivered.h"
#include "ole/script_objects.h"
#include "ole/server/class_description.h"
#include "ole/server/host_context.h"
#include "platform/components.h"
#include "platform/lasting.h"
#include "platform/text.h"

using namespace ole;
using platform::Counted;

namespace {

constexpr const char* own_library = "rari80.dll";   // whose classes every script may use

Counted<IKZIString> stringOf(const std::string& text) {
    Counted<IKZIString> made;
    CreateKZIString(text.c_str(), made.out());
    return made;
}

struct Starting {   // one session at a time
    CRITICAL_SECTION lock;
};

// A context for the session, through which its scripts ask who drives them.
Counted<IKZIContext> hostContext() {
    Counted<context::Provider> provider;
    *provider.out() = newHostContext();
    Counted<IKZIContextRuntime> made;
    CreateKZIContextRuntime(provider.get(), made.out());
    return native::query<IKZIContext>(made.get());
}

}   // namespace

std::span<const automation::Member> ServerSession::members() {
    using automation::method;
    using automation::property;
    // The names by which clients reach the members. The table is static, so the span stays valid
    // after the return. createRegistered isn't in it.
    static constexpr automation::Member all[] = {
        property<&ServerSession::libraryList, &ServerSession::setLibraryList>("LibraryList"),
        property<&ServerSession::machineCode, &ServerSession::setMachineCode>("MachineCode"),
        method<&ServerSession::createObject>("CreateObject"),
        method<&ServerSession::makeGuid>("MakeGuid"),
        method<&ServerSession::writeRegistryScript>("WriteRegistryScript"),
        method<&ServerSession::writeTypeLibrary>("WriteTypeLibrary"),
        method<&ServerSession::versionNumber>("VersionNumber"),
        method<&ServerSession::versionParts>("VersionParts"),
    };
    return all;
}

ServerSession::ServerSession() {
    if (Application* own = application()) ++own->serverObjects;
}

ServerSession::~ServerSession() {
    // Lets go of the session while this object still counts in the application.
    session_ = {};
    // The application may be gone by now, and the count must not fall below zero.
    if (Application* own = currentApplication(); own && own->serverObjects) --own->serverObjects;
}

HRESULT ServerSession::Invoke(DISPID member, const GUID& reserved, LCID language, uint16_t flags, DISPPARAMS* arguments,
                              VARIANT* result, EXCEPINFO* exception, uint32_t* badArgument) {
    constexpr uint32_t first_of_scripts = 0x80040200;
    if (reserved != IID_NULL) return E_INVALIDARG;
    // Forgets an error left by an earlier call, such as one from createRegistered, which doesn't
    // pass through here.
    raised_ = 0;
    const HRESULT answer =
        Automated::Invoke(member, reserved, language, flags, arguments, result, exception, badArgument);
    // A failure of the dispatch itself goes out unchanged; a script's error replaces only a
    // success.
    if (!raised_ || answer < 0) return answer;
    // A failed call hands no value to the client, so whatever the member returned is released
    // here.
    if (result) VariantClear(result);
    // Only the low 12 bits of the number fit: error 2 gives 0x80040202, and so does 4098, which is
    // 0x1002. The codes thus stay within 0x80040200 to 0x800411FF.
    return static_cast<HRESULT>(first_of_scripts + (static_cast<uint32_t>(std::exchange(raised_, 0)) & 0xFFF));
}

// The session is made once, so a library list or kind of code set after that has no effect on it.
// The rest runs on every call.
obThis* ServerSession::start() {
    if (!session_) {
        // An empty list still gives a session, with the classes of the own library alone.
        const std::string libraries = libraries_.empty() ? own_library : libraries_;
        CreateKZISession(nullptr, stringOf(libraries).get(), isMachineCode_ ? session_machine_code : session_pcode,
                         hostContext().get(), session_.out());
    }
    const native::Place place = [&] {
        const Locked locked(platform::lasting<Starting>().lock);
        return native::placeOf(session_.get());
    }();
    if (!place) {
        // Dropping the session makes the next call build a new one from the settings of that time,
        // so a client can correct its list and try again.
        session_ = {};   // another list may do
        return nullptr;
    }
    place.runtime->runtime_flags |= runtime_no_traces;
    place.runtime->component_server = 1;
    serveObjectsOf(place.runtime, static_cast<IDispatch*>(this));
    return place.runtime;
}

// Null when the session can't start or no instance comes out. classId is IID_NULL for an object
// made by name, and the registered id otherwise.
Counted<IDispatch> ServerSession::create(const std::string& className, const GUID& classId) {
    Counted<IDispatch> made;
    obThis* session = start();
    if (!session) return made;
    ob_obinst* instance = nullptr;
    const native::ScriptError error =
        native::withScripts(session, [&] { rt_create_obinst(session, className.c_str(), &instance); });
    if (error.hasHappened) {
        tellError(error);
        // An error without a number counts as 1, since 0 in raised_ means that nothing happened.
        raised_ = error.number ? error.number : 1;
    }
    if (instance) wrapScriptObject(session, instance, made.out(), classId);
    return made;
}

automation::Object ServerSession::createObject(const std::string& className) {
    // The server's own class id, in either case of letters, gives this very object instead of a
    // new session.
    if (_stricmp(className.c_str(), platform::idText(application_class).c_str()) == 0) return automation::Object(this);
    return automation::Object(create(className, IID_NULL).get());
}

// Takes the settings from the registry, so it must run before anything has started the session, or
// they come too late.
HRESULT ServerSession::createRegistered(const GUID& classId, Counted<IDispatch>* out) {
    const std::string key = "CLSID\\" + platform::idText(classId) + "\\Velmorandine\\";
    const std::string className = platform::classesText(key + "ClassName"),
                      libraries = platform::classesText(key + "LibraryList"),
                      code = platform::classesText(key + "BinaryType");
    if (className.empty() || libraries.empty()) return E_FAIL;
    isMachineCode_ = _stricmp(code.c_str(), "MCODE") == 0;
    // An empty entry counts as PCODE; any word but the two is refused.
    if (!isMachineCode_ && !code.empty() && _stricmp(code.c_str(), "PCODE") != 0) return E_FAIL;
    // Puts the own library first: "bank.kzd" becomes "rari80.dll;bank.kzd".
    libraries_ = std::string(own_library) + ";" + libraries;
    *out = create(className, classId);
    return *out ? S_OK : E_FAIL;
}

int32_t ServerSession::makeGuid(std::string& id) {
    constexpr int32_t no_id = -3;
    char made[40];
    // On failure the caller's id stays as it was.
    if (KZOLE_GenGUID(made)) return no_id;
    id = made;
    return 0;
}

int32_t ServerSession::writeRegistryScript(const std::string& id, const std::string& className,
                                           const std::string& programName, int32_t major, int32_t minor,
                                           const std::string& description, const std::string& path) {
    // Uses the library list and kind of code set at this moment. No session is started, so the
    // class name isn't checked here.
    return ole::writeRegistryScript(
        {{id, className, description, major, minor}, programName, libraries_, isMachineCode_}, path);
}

int32_t ServerSession::writeTypeLibrary(const std::string& id, const std::string& className, const automation::Value&,
                                        int32_t language, int32_t major, int32_t minor, const std::string& description,
                                        int32_t helpContext, const std::string& helpFile, const std::string& libraryId,
                                        const std::string& path, const std::string& registryScript) {
    constexpr int32_t no_object = -14;
    // The description is read from a live object, so one is made and held until the library is
    // written. If a script error prevents that, the client gets the failure code from Invoke
    // instead of -14.
    const Counted<IDispatch> object = create(className, IID_NULL);
    const auto script = platform::query<IScriptObject>(object.get());
    if (!script) return no_object;
    // Makes the object's session the current one while its class is being described.
    const native::CurrentSession current(script->subject().session());
    return ole::writeTypeLibrary({{id, className, description, major, minor},
                                  libraryId,
                                  path,
                                  registryScript,
                                  static_cast<LCID>(language),
                                  static_cast<uint32_t>(helpContext),
                                  helpFile},
                                 script->subject());
}

int32_t ServerSession::versionNumber(float& version) {
    // Only the major number: a version 8.2 would give 8.0. versionParts tells the rest.
    version = static_cast<float>(ole::version.major);
    return 0;
}

int32_t ServerSession::versionParts(int32_t& major, int32_t& minor, int32_t& fix, int32_t& build, int32_t& edition) {
    major = ole::version.major;
    minor = ole::version.minor;
    fix = ole::version.fix;
    build = ole::version.build;
    edition = ole::version.edition;
    return 0;
}
