#include "places.h"

#include <cstring>
#include <string_view>

#include <omniORB4/omniIOR.h>

namespace places {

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

    auto* profiles = new IOP::TaggedProfileList(place->iopProfiles());
    auto* made = new omniIOR(CORBA::string_dup(reference->repositoryID()), profiles);
    for (CORBA::ULong i = 0; i < profiles->length(); ++i) {
        if ((*profiles)[i].tag != IOP::TAG_INTERNET_IOP) continue;
        IIOP::ProfileBody body;
        IIOP::unmarshalProfile((*profiles)[i], body);
        body.object_key = key;
        IIOP::encodeProfile(body, (*profiles)[i]);
    }
    return objectOf(made);
}

CORBA::Object_ptr separately(CORBA::Object_ptr object) {
    return objectOf(object->_PR_getobj()->_getIOR());
}

}   // namespace places
