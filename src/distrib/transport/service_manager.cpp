// Its lock guards the tables and the search for drivers, which may load a library. Factories and connections are called without it,
// since they have locks of their own.

#include "distrib/transport/service_manager.h"

#include <algorithm>
#include <atomic>
#include <list>
#include <string>
#include <vector>

#include "distrib/transport/connection_object.h"
#include "foundation/process/oscall.h"
#include "foundation/text/names.h"
#include "platform/clock.h"
#include "platform/counted.h"

using platform::Counted;

namespace {

struct Driver {
    std::string name, library;
    HMODULE module = nullptr;   // stays loaded when the driver is replaced
    SMI_GET_CONNECTION* getConnection = nullptr;
    SMI_GET_LISTENER* getListener = nullptr;
};

constexpr size_t longest_name = 45;   // of a driver in a library

class ServiceManager final : public platform::CountedObject<ServiceManager, SMI_SERVICE_MANAGER> {
public:
    ServiceManager() {
        put("Local", "", GetConnection_Local, nullptr);
        put("Winsock", "", GetConnection_Winsock, GetListener_Winsock);
        put("NamedPipes", "", GetConnection_NPdriv, GetListener_NPdriv);
        put("Loopback", "", GetConnection_Inproc, GetListener_Inproc);
        put("Inproc", "", GetConnection_Inproc, GetListener_Inproc);
    }
    ~ServiceManager() {
        for (SMI_CONNECTION* connection : std::vector(connections_)) connection->deleteThis(1);
        for (const Driver& driver : drivers_)
            if (driver.module) os_closelib(driver.module);
    }

    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    void Lock() override { EnterCriticalSection(&lock_); }
    void Unlock() override { LeaveCriticalSection(&lock_); }

    HRESULT RegisterDriver(const char* name, SMI_GET_CONNECTION* getConnection,
                           SMI_GET_LISTENER* getListener) override {
        return withinMemory([&] { return put(name, "", getConnection, getListener); });
    }
    HRESULT RegisterDriverLibrary(const char* name, const char* library) override {
        return withinMemory([&] { return put(name, library, nullptr, nullptr); });
    }

    HRESULT SetServiceFactory(uint8_t id, SMI_SERVICE_FACTORY* factory) override {
        return withinMemory([&] {
            Counted next(factory);
            Locked locked(lock_);
            if (factories_.size() <= id) factories_.resize(id + size_t{1});
            std::swap(factories_[id], next);
            return S_OK;
        });
    }
    HRESULT GetServiceFactory(uint8_t id, SMI_SERVICE_FACTORY** out) override {
        Locked locked(lock_);
        *out = id < factories_.size() ? factories_[id].get() : nullptr;
        return S_OK;
    }

    HRESULT CreateConnection(SMI_CONNECTION** out) override;
    HRESULT RemoveConnection(SMI_CONNECTION* connection) override {
        Locked locked(lock_);
        std::erase(connections_, connection);
        return S_OK;
    }
    HRESULT CreateListener(SMI_LISTENER** out) override;
    HRESULT RemoveListener(SMI_LISTENER* listener) override;

    uint32_t GetTime() override { return GetTickCount(); }

    HRESULT GetDriverConnection(const char* name, SMI_CONNECTION* owner, SMI_DRIVER_CONNECTION** out) override {
        return getDriver(name, owner, out, &Driver::getConnection, "GetConnection_", {smi_unknown_driver, 2223, 2217});
    }
    HRESULT GetDriverListener(const char* name, SMI_LISTENER* owner, SMI_DRIVER_LISTENER** out) override {
        return getDriver(name, owner, out, &Driver::getListener, "GetListener_", {smi_unknown_listener, 2262, 2256});
    }

private:
    struct Failure {
        HRESULT code;
        int32_t noName, unknownName;   // places, which the text tells
    };

    Driver* find(std::string_view name) {
        for (Driver& driver : drivers_)
            if (text::isSameName(driver.name, name)) return &driver;
        return nullptr;
    }
    HRESULT put(std::string_view name, const char* library, SMI_GET_CONNECTION* getConnection,
                SMI_GET_LISTENER* getListener);
    template <class Get>
    Get* functionOf(std::string_view name, Get* Driver::*get, const char* prefix);
    template <class Owner, class Made, class Get>
    HRESULT getDriver(const char* name, Owner* owner, Made** out, Get* Driver::*get, const char* prefix,
                      const Failure& failure);

    CRITICAL_SECTION lock_;
    std::list<Driver> drivers_;
    std::vector<Counted<SMI_SERVICE_FACTORY>> factories_;
    std::vector<SMI_CONNECTION*> connections_;   // not counted
    std::vector<Counted<SMI_LISTENER>> listeners_;
};

// ---- drivers

HRESULT ServiceManager::put(std::string_view name, const char* library, SMI_GET_CONNECTION* getConnection,
                            SMI_GET_LISTENER* getListener) {
    Driver driver{std::string(name), library, nullptr, getConnection, getListener};
    Locked locked(lock_);
    if (Driver* old = find(name)) {
        std::swap(*old, driver);
        return smi_driver_replaced;
    }
    drivers_.push_front(std::move(driver));
    return S_OK;
}

// "Serial@serial.so" makes the driver Serial known, which that library has.
template <class Get>
Get* ServiceManager::functionOf(std::string_view name, Get* Driver::*get, const char* prefix) {
    Driver* driver = find(name);
    if (!driver) {
        const size_t at = name.find('@');
        if (at == name.npos) return nullptr;
        name = name.substr(0, at);
        put(name, std::string(name.data() + at + 1).c_str(), nullptr, nullptr);
        driver = find(name);
    }
    if (driver->*get || driver->library.empty() || driver->name.size() > longest_name) return driver->*get;
    int32_t isThere, isLoaded;
    if (!driver->module) driver->module = os_openlib(driver->library.c_str(), &isThere, &isLoaded);
    if (driver->module)
        driver->*get = reinterpret_cast<Get*>(os_get_funcptr((prefix + driver->name).c_str(), driver->module));
    return driver->*get;
}

template <class Owner, class Made, class Get>
HRESULT ServiceManager::getDriver(const char* name, Owner* owner, Made** out, Get* Driver::*get, const char* prefix,
                                  const Failure& failure) {
    *out = nullptr;
    return withinMemory([&]() -> HRESULT {
        Locked locked(lock_);
        if (!name) {
            owner->SetError(failure.code, "", failure.noName);
            return failure.code;
        }
        Get* const function = functionOf(name, get, prefix);
        if (!function) {
            owner->SetError(failure.code, name, failure.unknownName);
            return failure.code;
        }
        *out = function(owner);
        return *out ? S_OK : E_FAIL;
    });
}

// ---- connections and listeners

HRESULT ServiceManager::CreateConnection(SMI_CONNECTION** out) {
    *out = nullptr;
    return withinMemory([&] {
        const Counted connection(transport::makeConnection(this));
        if (!connection) return E_OUTOFMEMORY;
        decltype(factories_) factories;
        {
            Locked locked(lock_);
            connections_.push_back(connection.get());
            factories = factories_;
        }
        for (size_t id = 0; id < factories.size(); ++id) {
            if (!factories[id]) continue;
            Counted<SMI_SERVICE> service;
            factories[id]->CreateService(connection.get(), service.out());
            connection->SetService(static_cast<uint8_t>(id), service.get());
        }
        *out = Counted(connection).detach();
        return S_OK;
    });
}

HRESULT ServiceManager::CreateListener(SMI_LISTENER** out) {
    *out = nullptr;
    return withinMemory([&] {
        Counted listener(transport::makeListener(this));
        if (!listener) return E_OUTOFMEMORY;
        Locked locked(lock_);
        listeners_.push_back(listener);
        *out = listener.get();
        return S_OK;
    });
}

HRESULT ServiceManager::RemoveListener(SMI_LISTENER* listener) {
    Counted<SMI_LISTENER> removed;
    {
        Locked locked(lock_);
        const auto place =
            std::find_if(listeners_.begin(), listeners_.end(), [&](const auto& one) { return one.get() == listener; });
        if (place == listeners_.end()) return S_OK;
        removed = std::move(*place);
        listeners_.erase(place);
    }
    // Its connections may keep it; then it ends on a thread that can't wait for those of its driver.
    removed->StopListening();
    return S_OK;
}

std::atomic<ServiceManager*> onlyManager;

}   // namespace

HRESULT smi_get_service_manager(SMI_SERVICE_MANAGER** out) {
    *out = onlyManager;
    if (*out) return S_OK;
    return withinMemory([&] {
        auto* made = new ServiceManager;
        ServiceManager* first = nullptr;
        if (onlyManager.compare_exchange_strong(first, made))
            first = made;
        else
            made->Release();
        *out = first;
        return S_OK;
    });
}
