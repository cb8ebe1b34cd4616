// Where descriptions of classes come from: the session that asks, or one that has other libraries.
//
// Who asks about classes of libraries that his session doesn't have gets a private session with them. It is kept for the next
// question about the same list, until the run of the asking session ends. A session that is still described then stays until
// the last description has been released, or until the asking session itself ends: after that, descriptions of it know nothing
// more. All of it happens on the asking session's thread.

#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "objmgr/classes/class_place.h"
#include "objmgr/session/session.h"

namespace reflection {
class ClassMembers;   // class_members.h
}

class TypeInfoSession {
public:
    TypeInfoSession(obThis* owner, obThis* runtime, std::vector<std::string> libraries);
    ~TypeInfoSession();
    TypeInfoSession& operator=(TypeInfoSession&&) = delete;

    obThis* runtime() const { return runtime_; }   // with the described classes; null when it has ended
    const std::vector<std::string>& libraries() const { return libraries_; }

    // What was found out about a class. It is found out anew when code or declarations have changed since.
    reflection::ClassMembers& membersOf(classes::ClassPlace place);

    int32_t addReference() { return ++references_; }
    int32_t release();   // the new count. At 0 it is gone, unless it is the asking session and still kept
    void end();          // it knows nothing more
    void leaveCache();   // with the cache's reference

private:
    bool isPrivate() const { return !libraries_.empty(); }

    obThis* owner_;
    obThis* runtime_;
    const std::vector<std::string> libraries_;
    int32_t references_ = 1;   // the cache's
    bool isCached_ = true;
    uint32_t generation_ = 0;
    std::unordered_map<uint32_t, std::unique_ptr<reflection::ClassMembers>> members_;   // by class id
};

// The session's own classes without a list. Borrowed from the cache; null when a library can't be opened.
KZ_API TypeInfoSession* ob_get_typeinfo_session(obThis* session, const char* const* libraries, uint32_t count);
KZ_API int32_t ob_release_typeinfo_session(TypeInfoSession* types);   // the new count

struct TypeInfoCache;
KZ_API void ob_free_typeinfo_session_list(TypeInfoCache* cache);
