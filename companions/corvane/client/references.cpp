#include "references.h"

#include <cstring>
#include <new>

#include <omniORB4/CORBA.h>
#include <omniORB4/omniORB.h>

#include "broker.h"
#include "places.h"

namespace references {

namespace {

CorvObjectRef* makeEmpty() {
    void* block = CorvMemory__alloc(nullptr, sizeof(CorvObjectRef), 0);
    if (!block) throw std::bad_alloc();
    return new (block) CorvObjectRef();
}

}   // namespace

CorvObjectRef* make(CORBA::Object_ptr object) {
    CORBA::Object_var taken = object;
    if (CORBA::is_nil(taken)) return nullptr;
    CorvObjectRef* made = makeEmpty();
    made->object = taken._retn();
    return made;
}

CorvObjectRef* received(CORBA::Object_ptr object, CORBA::Object_ptr giver) {
    CORBA::Object_var taken = object, reached;
    if (CORBA::is_nil(taken)) return nullptr;
    if (!CORBA::is_nil(giver)) reached = places::atPlaceOf(giver, taken);
    auto singleClient = SingleClient::of(CORBA::is_nil(reached) ? taken : reached);
    CorvObjectRef* made = makeEmpty();
    made->object = taken._retn();
    made->reached = reached._retn();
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
    made->reached = CORBA::Object::_duplicate(reference->reached);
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
    std::string address = text.substr(text.find("//") + 2), name = places::manager;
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
    return broker::guarded(status, [&]() -> CorvObjectRef* {
        const auto* settings = reinterpret_cast<const broker::Settings*>(orb);
        if (!text || !*text) return nullptr;
        std::string name = text;
        // Within a server, that address is the server itself.
        if (strcasecmp(name.c_str(), "iiop://0:0") == 0) name = places::manager;
        if (!references::isUrl(name)) {
            if (CorvObjectRef* local = local_objects::find(name)) return local;
            if (!settings || !settings->nameService[0]) return nullptr;
            name = std::string(settings->nameService) + "/" + name;
            if (name.find("//") == name.npos) name = "iiop://" + name;
        }
        CORBA::Object_var found = broker::orb()->string_to_object(references::standardForm(name).c_str());
        if (!CORBA::is_nil(found) && settings && settings->callTimeOut)
            omniORB::setClientCallTimeout(found, settings->callTimeOut);
        return references::make(found._retn());
    });
}

char* CorvORB_object_to_string(int32_t* status, CorvORB*, CorvObjectRef* object) {
    return broker::guarded(status, [&] {
        if (object && object->local) throw CORBA::MARSHAL(0, CORBA::COMPLETED_NO);   // nobody else can reach it
        if (object) references::handOn(object);
        CORBA::String_var text = broker::orb()->object_to_string(object ? object->object.in() : CORBA::Object::_nil());
        char* made = CorvString_dup(text);
        if (!made) throw std::bad_alloc();
        return made;
    });
}

char* CorvObjectRef_str(CorvObjectRef* object) {
    int32_t status;
    return CorvORB_object_to_string(&status, nullptr, object);
}

int32_t CorvObjectRef_isa(int32_t* status, CorvObjectRef* object, const char* repositoryId) {
    return broker::guarded(status, [&] {
        if (!object) throw CORBA::INV_OBJREF(0, CORBA::COMPLETED_NO);
        return object->local ? object->local->isA(repositoryId) : object->target()->_is_a(repositoryId);
    });
}

CorvObjectRef* CorvObjectRef_narrow(int32_t* status, CorvObjectRef* object, const char* repositoryId) {
    *status = corv_ok;
    if (!object) return nullptr;
    const int32_t isOne = CorvObjectRef_isa(status, object, repositoryId);
    return isOne ? CorvObjectRef_dup(status, object) : nullptr;
}

CorvObjectRef* CorvObjectRef_dup(int32_t* status, CorvObjectRef* object) {
    return broker::guarded(status, [&] { return references::copy(object); });
}

CorvObjectRef* new_CorvObjectRef(int32_t* status) {
    return broker::guarded(status, references::makeEmpty);
}

void delete_CorvObjectRef(CorvObjectRef* object) {
    if (!object) return;
    object->~CorvObjectRef();
    CorvMemory__free(object, 1);
}
