#include "places.h"

#include <cstring>
#include <string_view>

#include <omniORB4/omniIOR.h>
#include <omniORB4/omniURI.h>

namespace places {

std::string& thisServer = *new std::string;   // for threads that outlive `main`

namespace {

using Key = _CORBA_Unbounded_Sequence_Octet;

CORBA::Object_ptr objectOf(omniIOR* reference /* taken over */) {
    omniObjRef* made = omni::createObjRef(CORBA::Object::_PD_repoId, reference, false);
    if (!made) throw CORBA::INV_OBJREF(0, CORBA::COMPLETED_NO);
    return static_cast<CORBA::Object_ptr>(made->_ptrToObjRef(CORBA::Object::_PD_repoId));
}

bool readKey(omniIOR* reference, Key& out) {
    const IOP::TaggedProfileList& profiles = reference->iopProfiles();
    for (CORBA::ULong i = 0; i < profiles.length(); ++i) {
        if (profiles[i].tag != IOP::TAG_INTERNET_IOP) continue;
        IIOP::unmarshalObjectKey(profiles[i], out);
        return true;
    }
    return false;
}

// A reference with the places of `original`, changed.
template <class Edit>
CORBA::Object_ptr edited(omniIOR* original, const char* repositoryId, Edit edit) {
    auto* profiles = new IOP::TaggedProfileList(original->iopProfiles());
    omniIOR_var made = new omniIOR(CORBA::string_dup(repositoryId), profiles);
    for (CORBA::ULong i = 0; i < profiles->length(); ++i) {
        if ((*profiles)[i].tag != IOP::TAG_INTERNET_IOP) continue;
        IIOP::ProfileBody body;
        IIOP::unmarshalProfile((*profiles)[i], body);
        edit(body);
        IIOP::encodeProfile(body, (*profiles)[i]);
    }
    return objectOf(made._retn());
}

std::string_view textOf(const Key& key) {
    return {reinterpret_cast<const char*>(key.get_buffer()), key.length()};
}

std::string markedPart(std::string_view key, const char* mark) {
    const size_t found = key.find(mark), length = std::strlen(mark) + 32;
    return found != key.npos && key.size() - found >= length ? std::string(key.substr(found, length)) : "";
}

}   // namespace

std::string markedPart(CORBA::Object_ptr object, const char* mark) {
    omniIOR_var reference = object->_PR_getobj()->_getIOR();
    Key key;
    return readKey(reference, key) ? markedPart(textOf(key), mark) : "";
}

CORBA::Object_ptr atPlaceOf(CORBA::Object_ptr giver, CORBA::Object_ptr object) {
    omniIOR_var place = giver->_PR_getobj()->_getIOR(), reference = object->_PR_getobj()->_getIOR();
    Key key, giversKey;
    if (!readKey(reference, key) || !readKey(place, giversKey)) return CORBA::Object::_nil();
    const std::string server = markedPart(textOf(key), server_mark);
    // A manager gives out what is in its own server.
    if (server.empty() || (textOf(giversKey) != manager && markedPart(textOf(giversKey), server_mark) != server))
        return CORBA::Object::_nil();

    return edited(place, reference->repositoryID(), [&](IIOP::ProfileBody& body) { body.object_key = key; });
}

CORBA::Object_ptr reachableAt(const char* place, CORBA::Object_ptr object) {
    constexpr std::string_view plain = "giop:tcp:";   // certificates decide on the others
    if (CORBA::is_nil(object)) return CORBA::Object::_nil();
    omniIOR_var reference = object->_PR_getobj()->_getIOR();
    Key key;
    IIOP::Address address;
    if (!std::string_view(place).starts_with(plain) || !readKey(reference, key) ||
        markedPart(textOf(key), server_mark) != thisServer)
        return CORBA::Object::_duplicate(object);
    address.host = omni::omniURI::extractHostPort(place + plain.size(), address.port);
    return edited(reference, reference->repositoryID(), [&](IIOP::ProfileBody& body) {
        if (std::strcmp(body.address.host, address.host) == 0) return;
        cdrEncapsulationStream other(CORBA::ULong{0}, true);
        other.marshalRawString(body.address.host);
        body.address.port >>= other;
        IOP::TaggedComponent& component = omniIOR::newIIOPtaggedComponent(body.components);
        component.tag = IOP::TAG_ALTERNATE_IIOP_ADDRESS;
        other.setOctetSeq(component.component_data);
        body.address = address;
    });
}

CORBA::Object_ptr separately(CORBA::Object_ptr object) {
    return objectOf(object->_PR_getobj()->_getIOR());
}

}   // namespace places
