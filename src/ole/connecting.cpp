// Connecting a dispatcher: to a new object of a class, to one that is running, to what a file holds.

#include "ole/application.h"
#include "ole/dispatcher.h"
#include "ole/system_classes.h"
#include "platform/components.h"
#include "platform/text.h"
#include "toolkit/embedding/texts.h"

using namespace ole;
using platform::Counted;
using platform::embedding::wideText;

namespace {

// A name, a class id in braces, or `clsid:` and one without them.
bool findClass(const char* name, GUID* out) {
    constexpr char prefix[] = "clsid:";
    constexpr uint32_t length = sizeof prefix - 1;
    if (!name || !*name) return false;
    if (CLSIDFromProgID(wideText(name).c_str(), out) >= 0 || CLSIDFromString(wideText(name).c_str(), out) >= 0)
        return true;
    return _strnicmp(name, prefix, length) == 0 &&
           CLSIDFromString(wideText("{" + std::string(name + length) + "}").c_str(), out) >= 0;
}

HRESULT create(const GUID& classId, Counted<IUnknown>* out) {
    void* made = nullptr;
    const HRESULT result = CoCreateInstance(classId, IID_IUnknown, &made);
    *out->out() = static_cast<IUnknown*>(made);
    return result;
}

HRESULT load(IUnknown* object, const char* fileName, int32_t* code) {
    const auto document = platform::query<IPersistFile>(object);
    *code = document ? file_refused : not_of_files;
    if (!document) return E_NOINTERFACE;
    return platform::callOutside(E_UNEXPECTED, [&] { return document->Load(wideText(fileName).c_str(), 0); });
}

}   // namespace

void KZROIDISPATCHER::close() {
    members_.clear();   // another object has other members
    if (!object_) return;
    {
        const Counted<IDispatch> dispatch = std::move(dispatch_);
        const Counted<IUnknown> object = std::move(object_);
    }
    KZROI_ActiveObjectRemoved();
    becomeCurrent();   // the object may have called scripts of others when it ended
}

int32_t KZROIDISPATCHER::connect(Counted<IUnknown> object, int32_t failure) {
    Counted<IDispatch> dispatch = platform::query<IDispatch>(object.get());
    becomeCurrent();
    if (!dispatch) return failure;
    object_ = std::move(object);
    dispatch_ = std::move(dispatch);
    KZROI_ActiveObjectAdded();
    return done;
}

int32_t KZROIDISPATCHER::assign(IUnknown* object) {
    const Counted<IUnknown> held(object);   // may be what is closed here
    close();
    if (!object) return source_not_connected;
    if (!connect(held, not_dispatchable)) return done;
    object_ = held;   // it can't be called, but handed on
    KZROI_ActiveObjectAdded();
    return done;
}

int32_t KZROIDISPATCHER::openNew(const char* className) {
    if (control()) return is_of_control;
    GUID classId;
    if (!findClass(className, &classId)) return unknown_class;
    close();
    if (isOfTransaction()) return no_transaction;
    Counted<IUnknown> object;
    if (create(classId, &object) < 0) return not_created;
    return connect(std::move(object), not_dispatchable);
}

int32_t KZROIDISPATCHER::open(const char* fileName, const char* className) {
    if (control()) return is_of_control;
    const bool hasFile = fileName && *fileName, hasClass = className && *className;
    close();
    if (isOfTransaction()) return not_in_transaction;
    if (!hasFile && !hasClass) return open_not_created;
    GUID classId;
    if (hasClass && !findClass(className, &classId)) return open_unknown_class;
    Counted<IUnknown> object;
    if (!hasFile) {
        if (GetActiveObject(classId, object.out()) < 0) return not_running;
    } else if (hasClass) {
        if (create(classId, &object) < 0) return open_not_created;
        int32_t code;
        if (load(object.get(), fileName, &code) < 0) return code;
    } else {
        void* made = nullptr;
        const HRESULT result = CoGetObject(wideText(fileName).c_str(), IID_IUnknown, &made);
        *object.out() = static_cast<IUnknown*>(made);
        if (result < 0) return result == MK_E_SYNTAX ? no_such_file : file_not_opened;
    }
    return connect(std::move(object), open_not_dispatchable);
}

// Only this machine answers to a name: nothing else can be reached.
int32_t KZROIDISPATCHER::newRemote(const char* serverName, const char* className) {
    if (control()) return is_of_control;
    if (isOfTransaction()) return not_in_transaction;
    if (!serverName || !*serverName) return no_server_name;
    if (!className || !*className) return unknown_class;
    if (!platform::isThisMachine(serverName)) return server_unavailable;
    const int32_t code = openNew(className);
    return code == not_dispatchable ? int32_t{remote_not_dispatchable} : code;
}

int32_t KZROIDISPATCHER::openRemote(const char* serverName, const char* fileName, const char* className) {
    if (control()) return is_of_control;
    if (isOfTransaction()) return not_in_transaction;
    if (!fileName || !*fileName) return no_such_file;
    if (!serverName || !*serverName) return no_server_name;
    if (!platform::isThisMachine(serverName)) return server_unavailable;
    // From afar less can be told apart.
    switch (const int32_t code = open(fileName, className)) {
    case no_such_file: return file_not_opened;
    case open_not_created:
    case not_of_files:
    case file_refused: return not_running;
    case open_not_dispatchable: return remote_not_dispatchable;
    default: return code;
    }
}

bool KZROIDISPATCHER::isOfTransaction() const {
    return instance_ && systemClassOf(session_, instance_) == system_classes::OleTransaction::class_code;
}

bool KZROIDISPATCHER::isAlive() {
    // Nobody has this interface. An object whose program has ended answers with another failure.
    constexpr GUID question = {0x4E1B7C21, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x01, 0x02}};
    const Counted<IUnknown> asked = object_;
    if (!asked) return false;
    const auto answers = [&](const GUID& id, HRESULT otherAnswer) {
        Counted<IUnknown> found;
        void* out = nullptr;
        const HRESULT result = platform::callOutside(E_UNEXPECTED, [&] { return asked->QueryInterface(id, &out); });
        if (result >= 0) *found.out() = static_cast<IUnknown*>(out);
        return result >= 0 || result == otherAnswer;
    };
    const bool isAlive = answers(question, E_NOINTERFACE) && answers(IID_IUnknown, S_OK);
    becomeCurrent();
    return isAlive;
}
