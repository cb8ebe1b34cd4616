#include "references.h"

#include <cstring>
#include <map>
#include <mutex>
#include <new>

#include <omniORB4/CORBA.h>
#include <omniORB4/callDescriptor.h>
#include <omniORB4/omniIOR.h>
#include <omniORB4/omniORB.h>

#include "broker.h"

namespace references {

namespace {

std::mutex guard;   // of the table
std::map<std::string, std::weak_ptr<SingleClient>>& table() {
    static auto* made =
        new std::map<std::string, std::weak_ptr<SingleClient>>;   // also for the last references of the process
    return *made;
}

constexpr size_t key_length = sizeof mark - 1 + 32;

// The marked key of an object that has one, or "".
std::string keyOf(CORBA::Object_ptr object) {
    omniIOR_var ior = object->_PR_getobj()->_getIOR();
    const IOP::TaggedProfileList& profiles = ior->iopProfiles();
    for (CORBA::ULong i = 0; i < profiles.length(); ++i) {
        const std::string_view data(reinterpret_cast<const char*>(profiles[i].profile_data.get_buffer()),
                                    profiles[i].profile_data.length());
        const size_t found = data.find(mark);
        if (found != data.npos && data.size() - found >= key_length) return std::string(data.substr(found, key_length));
    }
    return {};
}

class PlainCall : public omniCallDescriptor {
public:
    PlainCall(const char* operation, bool isOneWay)
        : omniCallDescriptor(nullptr, operation, std::strlen(operation) + 1, isOneWay, nullptr, 0, 0) {}
};

}   // namespace

void call(CORBA::Object_ptr object, const char* operation, bool isOneWay) {
    PlainCall made(operation, isOneWay);
    object->_PR_getobj()->_invoke(made, 0);
}

class SingleClient {
public:
    SingleClient(CORBA::Object_ptr object, std::string key)
        : object_(CORBA::Object::_duplicate(object)), key_(std::move(key)) {}

    ~SingleClient() {
        broker::guarded([this] {
            {
                std::lock_guard lock(guard);
                // Another one may have come to the table after the last reference of this one went.
                if (auto found = table().find(key_); found != table().end() && found->second.expired())
                    table().erase(found);
            }
            if (isShared_) return;
            // A server that has gone must not hold up whoever ends an object. The limit is the object's, since only threads of the
            // broker may have one.
            omniORB::setClientCallTimeout(object_, 500);
            call(object_, client_is_done, true);
        });
    }

    void share() {
        std::lock_guard lock(sharing_);
        if (isShared_) return;
        call(object_, is_shared, false);
        isShared_ = true;
    }

private:
    CORBA::Object_var object_;
    std::string key_;
    std::mutex sharing_;
    bool isShared_ = false;
};

namespace {

std::shared_ptr<SingleClient> singleClientOf(CORBA::Object_ptr object) {
    std::string key = keyOf(object);
    if (key.empty()) return nullptr;
    std::lock_guard lock(guard);
    std::weak_ptr<SingleClient>& place = table()[key];
    std::shared_ptr<SingleClient> found = place.lock();
    if (!found) place = found = std::make_shared<SingleClient>(object, std::move(key));
    return found;
}

CorvObjectRef* makeEmpty() {
    void* block = CorvMemory__alloc(nullptr, sizeof(CorvObjectRef), 0);
    if (!block) throw std::bad_alloc();
    return new (block) CorvObjectRef();
}

}   // namespace

CorvObjectRef* make(CORBA::Object_ptr object, bool wasReceived) {
    CORBA::Object_var taken = object;
    if (CORBA::is_nil(taken)) return nullptr;
    auto singleClient = wasReceived ? singleClientOf(taken) : nullptr;
    CorvObjectRef* made = makeEmpty();
    made->object = taken._retn();
    made->singleClient = std::move(singleClient);
    return made;
}

CorvObjectRef* make(std::shared_ptr<LocalObject> object) {
    if (!object) return nullptr;
    CorvObjectRef* made = makeEmpty();
    made->local = std::move(object);
    return made;
}

CorvObjectRef* copy(const CorvObjectRef* reference) {
    if (!reference) return nullptr;
    CorvObjectRef* made = makeEmpty();
    made->object = CORBA::Object::_duplicate(reference->object);
    made->local = reference->local;
    made->singleClient = reference->singleClient;
    return made;
}

void handOn(CorvObjectRef* reference) {
    if (reference->singleClient) reference->singleClient->share();
}

// ---- what texts name

namespace {

bool beginsWith(const std::string& text, const char* begin) {
    return strncasecmp(text.c_str(), begin, std::strlen(begin)) == 0;
}

// "iiop://host:port/name" as brokers write it, or any other text unchanged.
std::string standardForm(const std::string& text) {
    const bool isPlain = beginsWith(text, "iiop://"), isSecure = beginsWith(text, "iiops://");
    if (!isPlain && !isSecure) return text;
    std::string address = text.substr(text.find("//") + 2), name = "SessionManager";
    if (const size_t slash = address.find('/'); slash != address.npos) {
        if (slash + 1 < address.size()) name = address.substr(slash + 1);
        address.resize(slash);
    }
    const size_t colon = address.rfind(':');
    if (colon == address.npos || address.find(']', colon) != address.npos) address += ":9000";
    return (isPlain ? "corbaloc:iiop:1.2@" : "corbaloc:ssliop:1.2@") + address + "/" + name;
}

bool isUrl(const std::string& text) {
    return beginsWith(text, "IOR:") || beginsWith(text, "corbaloc:") || beginsWith(text, "corbaname:") ||
           beginsWith(text, "iiop://") || beginsWith(text, "iiops://");
}

}   // namespace

}   // namespace references

CorvObjectRef* CorvORB_string_to_object(int32_t* status, CorvORB* orb, const char* text) {
    CorvObjectRef* made = nullptr;
    *status = broker::guarded([&] {
        const auto* settings = reinterpret_cast<const broker::Settings*>(orb);
        std::string name = text ? text : "";
        // Within a server, that address is the server itself.
        if (strcasecmp(name.c_str(), "iiop://0:0") == 0) name = "SessionManager";
        if (!references::isUrl(name)) {
            if ((made = local_objects::find(name))) return;
            if (!settings || !settings->nameService[0]) return;
            name = std::string(settings->nameService) + "/" + name;
            if (name.find("//") == name.npos) name = "iiop://" + name;
        }
        CORBA::Object_var found = broker::orb()->string_to_object(references::standardForm(name).c_str());
        if (!CORBA::is_nil(found) && settings && settings->callTimeOut)
            omniORB::setClientCallTimeout(found, settings->callTimeOut);
        made = references::make(found._retn(), false);
    });
    return made;
}

char* CorvORB_object_to_string(int32_t* status, CorvORB*, CorvObjectRef* object) {
    char* made = nullptr;
    *status = broker::guarded([&] {
        if (object && object->local) throw CORBA::MARSHAL(0, CORBA::COMPLETED_NO);   // nobody else can reach it
        if (object) references::handOn(object);
        CORBA::String_var text = broker::orb()->object_to_string(object ? object->object.in() : CORBA::Object::_nil());
        made = CorvString_dup(text);
        if (!made) throw std::bad_alloc();
    });
    return made;
}

char* CorvObjectRef_str(CorvObjectRef* object) {
    int32_t status;
    return CorvORB_object_to_string(&status, nullptr, object);
}

int32_t CorvObjectRef_isa(int32_t* status, CorvObjectRef* object, const char* repositoryId) {
    bool isOne = false;
    *status = broker::guarded([&] {
        if (!object) throw CORBA::INV_OBJREF(0, CORBA::COMPLETED_NO);
        isOne = object->local ? object->local->isA(repositoryId) : object->object->_is_a(repositoryId);
    });
    return isOne;
}

CorvObjectRef* CorvObjectRef_narrow(int32_t* status, CorvObjectRef* object, const char* repositoryId) {
    *status = corv_ok;
    if (!object) return nullptr;
    const int32_t isOne = CorvObjectRef_isa(status, object, repositoryId);
    return isOne ? CorvObjectRef_dup(status, object) : nullptr;
}

CorvObjectRef* CorvObjectRef_dup(int32_t* status, CorvObjectRef* object) {
    CorvObjectRef* made = nullptr;
    *status = broker::guarded([&] { made = references::copy(object); });
    return made;
}

CorvObjectRef* new_CorvObjectRef(int32_t* status) {
    CorvObjectRef* made = nullptr;
    *status = broker::guarded([&] { made = references::makeEmpty(); });
    return made;
}

void delete_CorvObjectRef(CorvObjectRef* object) {
    if (!object) return;
    object->~CorvObjectRef();
    CorvMemory__free(object, 1);
}
