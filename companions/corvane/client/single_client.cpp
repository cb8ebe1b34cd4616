#include "single_client.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <map>
#include <set>
#include <thread>
#include <vector>

#include <omniORB4/callDescriptor.h>
#include <omniORB4/omniORB.h>

#include "appserver/client_library/client_library.h"
#include "broker.h"
#include "places.h"

namespace references {

namespace {

// A server that has gone must not hold up whoever ends an object, nor the end of the process.
constexpr uint32_t patience_at_end = 500, patience = 4000;   // in ms
constexpr std::chrono::minutes between_signs{1};

std::mutex guard;   // of the table and the thread
std::map<std::string, std::weak_ptr<SingleClient>>& table() {
    static auto* made =
        new std::map<std::string, std::weak_ptr<SingleClient>>;   // also for the last references of the process
    return *made;
}

class SignsOfLife {
public:
    ~SignsOfLife() {
        {
            std::lock_guard lock(guard);
            isEnding_ = true;
        }
        ends_.notify_all();
        if (thread_.joinable()) thread_.join();
    }
    bool isEnding() const { return isEnding_; }
    void begin() {   // with the lock
        if (!thread_.joinable() && !isEnding_) thread_ = std::thread([this] { run(); });
    }

private:
    void run() {
        std::unique_lock lock(guard);
        while (!ends_.wait_for(lock, between_signs, [this] { return isEnding(); })) {
            lock.unlock();
            CorvORB_tellThatWeLive();
            lock.lock();
        }
    }

    std::condition_variable ends_;
    std::atomic<bool> isEnding_ = false;
    std::thread thread_;
} signsOfLife;

void call(CORBA::Object_ptr object, const char* operation, bool isOneWay) {
    omniCallDescriptor made(nullptr, operation, std::strlen(operation) + 1, isOneWay, nullptr, 0, 0);
    object->_PR_getobj()->_invoke(made, 0);
}

}   // namespace

std::shared_ptr<SingleClient> SingleClient::of(CORBA::Object_ptr object) {
    std::string key = places::markedPart(object, mark);
    if (key.empty()) return nullptr;
    std::lock_guard lock(guard);
    std::weak_ptr<SingleClient>& place = table()[key];
    std::shared_ptr<SingleClient> found = place.lock();
    if (!found) place = found = std::shared_ptr<SingleClient>(new SingleClient(object, std::move(key)));
    signsOfLife.begin();
    return found;
}

SingleClient::SingleClient(CORBA::Object_ptr object, std::string key)
    : object_(places::separately(object)),
      key_(std::move(key)),
      server_(places::markedPart(object, places::server_mark)) {
    omniORB::setClientCallTimeout(object_, patience);
}

SingleClient::~SingleClient() {
    broker::guarded([this] {
        {
            std::lock_guard lock(guard);
            // Another one may have come to the table after the last reference of this one went.
            if (auto found = table().find(key_); found != table().end() && found->second.expired())
                table().erase(found);
        }
        if (isShared_) return;
        omniORB::setClientCallTimeout(object_, patience_at_end);
        call(object_, client_is_done, true);
    });
}

void SingleClient::share() {
    std::lock_guard lock(sharing_);
    if (isShared_) return;
    call(object_, is_shared, false);
    isShared_ = true;
}

bool SingleClient::tellThatWeLive() const {
    return broker::guarded([this] { call(object_, client_lives, true); }) == corv_ok;
}

}   // namespace references

void CorvORB_tellThatWeLive() {
    using references::SingleClient;
    broker::guarded([] {
        std::vector<std::shared_ptr<SingleClient>> all;   // goes without the lock: some may be the last ones by then
        {
            std::lock_guard lock(references::guard);
            for (const auto& [key, each] : references::table())
                if (auto found = each.lock()) all.push_back(std::move(found));
        }
        std::set<std::string> silent;   // servers that aren't waited for again
        for (const auto& each : all)
            if (!references::signsOfLife.isEnding() && !silent.contains(each->server()) && !each->tellThatWeLive())
                silent.insert(each->server());
    });
}
