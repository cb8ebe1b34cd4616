// What there is for one client after its login: its session, and all that it has got from there.
//
// An object goes when its client is done with it. Clients that vanish say nothing, and others never say it. So when nothing has been heard of
// a client for some time, all of it goes: nobody has called, nor said that he lives, as our own clients do each minute. When the server
// is full, who has been silent for longest goes earlier.

#pragma once

#include <atomic>
#include <chrono>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "appserver/client_library/serving.h"
#include "users.h"

namespace server {

using Clock = std::chrono::steady_clock;

class ClientObject;

class Client : public std::enable_shared_from_this<Client> {
public:
    static std::shared_ptr<Client> make(std::shared_ptr<const User> user);
    static void endIdle(std::chrono::seconds after);   // those of whom nothing was heard for so long
    static bool endLongestSilent();                    // false when all have been heard lately
    // Whether somebody is logged in at the computer that the present call comes from, or it comes from within the server.
    static bool isAtCaller();

    const std::shared_ptr<const User>& user() const { return user_; }

private:
    friend class ClientObject;
    explicit Client(std::shared_ptr<const User> user);
    bool isIdle(Clock::time_point since) const { return runningCalls_ == 0 && lastHeard_.load() < since; }
    static std::vector<std::shared_ptr<Client>> idle(std::chrono::seconds after);
    void end();

    const std::shared_ptr<const User> user_;
    const std::string computer_;   // its address
    std::atomic<uint32_t> runningCalls_ = 0;
    std::atomic<Clock::time_point> lastHeard_ = Clock::now();
    std::mutex guard_;
    std::set<ClientObject*> objects_;
};

// An object that clients call. It deletes itself when it has gone.
class ClientObject : private CorvServant {
public:
    // Makes it known and writes a reference to it, for the client that asks for it. The object ends when that can't be done.
    static void give(std::unique_ptr<ClientObject> object, CorvStream* stream);

    virtual ~ClientObject() = default;
    ClientObject& operator=(ClientObject&&) = delete;

protected:
    ClientObject(const char* repositoryId, std::shared_ptr<Client> client);   // the id stays the descendant's
    void setRepositoryId(const char* id) { repositoryId = id; }
    virtual void serve(CorvStream* stream, std::string_view operation) = 0;
    virtual bool isOf(std::string_view) { return false; }   // other interfaces
    virtual void close() {}                                 // before it goes

    const std::shared_ptr<Client> client_;

private:
    friend class Client;
    static ClientObject& of(CorvServant* servant) { return static_cast<ClientObject&>(*servant); }
    void end();

    bool isEnding_ = false;   // guarded by the client
};

std::string readText(CorvStream* stream);

}   // namespace server
