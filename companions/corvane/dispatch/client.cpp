/*
 * Keeps track of logged-in clients and of the objects that each has been given, and passes the
 * broker's calls on to those objects. The list holds clients weakly: their objects share
 * ownership, so a client can go with its last object. An object ends because its client is done
 * with it or has been silent; either way isEnding_ is set first, then close runs, and the broker
 * is told to remove it. The removed callback finally deletes it.
 */
#include "client.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "appserver/client_library/client_library.h"
#include "common/log.h"

namespace server {

namespace {
std::mutex guard;   // of the list
std::vector<std::weak_ptr<Client>> clients;

std::string computerOfCaller() {
    // What follows the last colon is cut off, so that connections from the same computer compare
    // equal.
    const std::string address = CorvServer_clientAddress();
    return address.substr(0, address.rfind(':'));
}
}   // namespace

Client::Client(std::shared_ptr<const User> user) : user_(std::move(user)), computer_(computerOfCaller()) {}

std::shared_ptr<Client> Client::make(std::shared_ptr<const User> user) {
    std::shared_ptr<Client> made(new Client(std::move(user)));
    std::lock_guard lock(guard);
    std::erase_if(clients, [](const auto& each) { return each.expired(); });
    clients.push_back(made);
    return made;
}

bool Client::isAtCaller() {
    const std::string computer = computerOfCaller();
    if (computer.empty()) return true;
    std::lock_guard lock(guard);
    return std::ranges::any_of(clients, [&](const auto& each) {
        const auto client = each.lock();
        return client && client->computer_ == computer;
    });
}

// Gives out shared pointers, so that callers can end the clients after the list's lock is
// released, and none of them is destroyed meanwhile.
std::vector<std::shared_ptr<Client>> Client::idle(std::chrono::seconds after) {
    std::vector<std::shared_ptr<Client>> found;
    std::lock_guard lock(guard);
    for (const std::weak_ptr<Client>& each : clients)
        if (auto client = each.lock(); client && client->isIdle(Clock::now() - after)) found.push_back(client);
    return found;
}

void Client::endIdle(std::chrono::seconds after) {
    for (const std::shared_ptr<Client>& client : idle(after)) client->end();
}

bool Client::endLongestSilent() {
    // Two signs at one a minute, and ten seconds more.
    constexpr std::chrono::seconds two_signs_of_life{130};
    const auto silent = idle(two_signs_of_life);
    if (silent.empty()) return false;
    const auto longest = std::ranges::min_element(silent, {}, [](const auto& each) { return each->lastHeard_.load(); });
    server_log::write("The server is full. So " + (*longest)->user_->name + " at " + (*longest)->computer_ +
                      ", who has long been silent, loses all components.");
    (*longest)->end();
    (*longest)->lastHeard_ = Clock::now();   // it may have to wait until it can go itself
    return true;
}

void Client::end() {
    std::vector<ClientObject*> ending;
    {
        // Whoever sets the mark ends the object, and until then nobody else can.
        std::lock_guard lock(guard_);
        for (ClientObject* object : objects_)
            if (!std::exchange(object->isEnding_, true)) ending.push_back(object);
    }
    // Done without the lock, because removal takes the same mutex again in the removed callback.
    for (ClientObject* object : ending) object->end();
}

// Fills in the functions by which the broker reaches the object. Those that run a descendant's
// serve or isOf turn standard exceptions into a status or a 0, so that these don't pass into the
// broker.
ClientObject::ClientObject(const char* repositoryIdOf, std::shared_ptr<Client> client)
    : CorvServant{}, client_(std::move(client)) {
    repositoryId = repositoryIdOf;
    call = [](CorvServant* servant, CorvStream* stream, const char* operation) {
        ClientObject& object = of(servant);
        Client& client = *object.client_;
        // A client with a running call is never idle, however long the call takes.
        ++client.runningCalls_;
        try {
            object.serve(stream, operation);
        } catch (const std::exception&) {
            stream->status = corv_no_memory;
        }
        // The time must be set before the count goes down; in between, the client would otherwise
        // look idle with its old time.
        client.lastHeard_ = Clock::now();
        --client.runningCalls_;
    };
    isA = [](CorvServant* servant, const char* id) -> int32_t {
        try {
            return of(servant).isOf(id);
        } catch (const std::exception&) {
            return 0;
        }
    };
    clientIsDone = [](CorvServant* servant) {
        ClientObject& object = of(servant);
        {
            std::lock_guard lock(object.client_->guard_);
            // Whoever comes second leaves, so the object is closed and removed once.
            if (std::exchange(object.isEnding_, true)) return;
        }
        object.end();
    };
    clientLives = [](CorvServant* servant) { of(servant).client_->lastHeard_ = Clock::now(); };
    removed = [](CorvServant* servant) {
        ClientObject& object = of(servant);
        {
            // Erased before it is deleted, so that Client::end can't find a dangling pointer. The
            // lock ends before the deletion, which may destroy the client and this mutex with it.
            std::lock_guard lock(object.client_->guard_);
            object.client_->objects_.erase(&object);
        }
        delete &object;
    };
}

void ClientObject::end() {
    try {
        close();
    } catch (const std::exception&) {   // the destructor tries again
    }
    // Comes last, also after a failed close, as the object may be deleted by the time this
    // returns.
    CorvServer_removeObject(this);
}

void ClientObject::give(std::unique_ptr<ClientObject> object, CorvStream* stream) {
    Client& client = *object->client_;
    {
        std::lock_guard lock(client.guard_);
        // Entered before the broker knows the object: a removal could follow at once, and a later
        // entry would leave a pointer to a deleted object.
        client.objects_.insert(object.get());
    }
    int32_t status;
    CorvObjectRef* reference = CorvServer_addObject(&status, object.get(), nullptr);
    if (!reference) {
        std::lock_guard lock(client.guard_);
        // The entry is taken back here, and the unique_ptr deletes the object on return.
        client.objects_.erase(object.get());
        stream->status = status;
        return;
    }
    object.release();   // now it is the broker's
    stream->writeObjectRef(reference);
    delete_CorvObjectRef(reference);
}

std::string readText(CorvStream* stream) {
    char* text = nullptr;
    // A failed read gives an empty text, which callers can't tell from one that was sent empty.
    if (!stream->readString(&text)) return {};
    const std::string copy = text;
    CorvMemory__free(text, 1);
    return copy;
}

}   // namespace server
