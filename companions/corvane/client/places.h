// Where the calls of an object go.
//
// A reference names the places at which its server believes itself to be. Clients may know it by others: through a tunnel, from a second
// network, or by the one name for which its certificate is good. So they call what they get from a server at the place where they have
// reached it. Whoever gets the reference from them gets it as it came, and references to objects of other servers stay as they are.
//
// Many a broker knows the first place of a reference alone. So a server begins with the one where the client that gets it has reached it.

#pragma once

#include <string>

#include <omniORB4/CORBA.h>

namespace places {

inline constexpr char manager[] = "SessionManager";        // the key of the object that clients meet first
inline constexpr char server_mark[] = "corvane-server:";   // in the keys of all others. 32 hexadecimal digits follow

// The mark with its digits, from the object's key; "" when it has none.
std::string markedPart(CORBA::Object_ptr object, const char* mark);

// What `giver` has returned, at the giver's place; nil when it belongs to another server.
CORBA::Object_ptr atPlaceOf(CORBA::Object_ptr giver, CORBA::Object_ptr object);
// For the client of a call that came in there ("giop:tcp:10.0.0.1:9000"): an object of this server.
CORBA::Object_ptr reachableAt(const char* place, CORBA::Object_ptr object);
extern std::string& thisServer;   // its mark, from before it serves anybody

CORBA::Object_ptr separately(CORBA::Object_ptr object);   // the same, for settings that hold for nobody else

}   // namespace places
