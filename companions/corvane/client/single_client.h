// An object of a server that this process alone has got: what the server hears of it.
//
// A server learns that nobody needs an object any more from the client to whom it gave the only reference. References of such objects have
// a mark in their key. The process sends `client_is_done` when it drops the last of them, unless it has handed one on: then it sent
// `is_shared` before, and the server keeps the object. Until then it says each minute that it lives, from a thread of its own, since scripts
// may wait for a person meanwhile.

#pragma once

#include <memory>
#include <mutex>
#include <string>

#include <omniORB4/CORBA.h>

namespace references {

inline constexpr char client_is_done[] = "_corv_done", client_lives[] = "_corv_lives", is_shared[] = "_corv_shared";
inline constexpr char mark[] = "corv-single-client:";   // 32 hexadecimal digits follow

class SingleClient {
public:
    // What all references to that object share; null when it has no mark.
    static std::shared_ptr<SingleClient> of(CORBA::Object_ptr object);
    ~SingleClient();
    SingleClient& operator=(SingleClient&&) = delete;

    void share();   // before somebody else gets a reference
    bool tellThatWeLive() const;
    const std::string& server() const { return server_; }

private:
    SingleClient(CORBA::Object_ptr object, std::string key);

    const CORBA::Object_var object_;   // nobody else's, since it has limits of its own
    const std::string key_, server_;
    std::mutex sharing_;
    bool isShared_ = false;
};

}   // namespace references
