#include "sessions/process_manager.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <new>
#include <string>
#include <utility>
#include <vector>

#include "objmgr/groups/library_list.h"
#include "objmgr/session/session.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/upper_layers.h"
#include "platform/thread.h"
#include "sessions/dispatch.h"
#include "sessions/lifetime.h"

namespace {

// What a new session is made of, copied from the main one.
struct Application {
    HMODULE module = nullptr;
    std::string name;
    std::vector<std::string> libraries;
    int32_t runtimeKind = 0;
};

Application applicationOf(obThis* session) {
    Application out;
    out.module = session->window_data ? FN_GetExeInstance(session) : nullptr;
    out.name = session->appl_name ? session->appl_name : "";
    out.name.resize(std::min(out.name.rfind('.'), out.name.size()));
    int32_t count = 0;
    if (char** names = ob_get_liblist(session, &count)) {
        out.libraries.assign(names, names + count);
        ob_free_memory(session, names);
    }
    out.runtimeKind = session->runtime_kind;
    return out;
}

HRESULT create(const Application& application, ob_session_object* parent, ob_session_object** out) {
    std::vector<const char*> names;
    for (const std::string& library : application.libraries) names.push_back(library.c_str());
    return ob_create_session_object(application.module, application.name.empty() ? nullptr : application.name.c_str(),
                                    names.data(), static_cast<int32_t>(names.size()), application.runtimeKind, parent,
                                    out);
}

class DisconnectRequest final : public Request {
public:
    using Count = std::shared_ptr<std::atomic<int32_t>>;

    DisconnectRequest(const platform::Counted<ob_session_object>& session, const Count& left)
        : session_(session), left_(left) {
        ++*left_;
    }
    ~DisconnectRequest() override { --*left_; }   // done, or the session is ending anyway
    HRESULT execute(obThis*) override {
        session_->disconnectLinks();
        return S_OK;
    }
    int32_t isSynchronous() override { return 0; }

private:
    platform::Counted<ob_session_object> session_;
    Count left_;   // the sender may wait no more
};

class ProcessManager final : public ob_process_mgr {
public:
    ProcessManager() { InitializeCriticalSection(&lock_); }
    ~ProcessManager() {
        if (main_) main_->Release();
        DeleteCriticalSection(&lock_);
    }

    void lock() override { EnterCriticalSection(&lock_); }
    void unlock() override { LeaveCriticalSection(&lock_); }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    void setModule(HMODULE module) override {
        Locked locked(lock_);
        application_.module = module;
    }

    HRESULT createSession(ob_session_object** out) override {
        *out = nullptr;
        return withinMemory([&] {
            Application application;
            ob_session_object* main;
            {
                Locked locked(lock_);
                application = application_;
                main = main_;
            }
            return list(create(application, main, out), out);
        });
    }
    HRESULT createSessionFor(const char* application, const char* const* libraries, int32_t libraryCount,
                             int32_t runtimeKind, ob_session_object** out) override {
        HMODULE module;
        {
            Locked locked(lock_);
            module = application_.module;
        }
        return list(ob_create_session_object(module, application, libraries, libraryCount, runtimeKind, nullptr, out),
                    out);
    }
    HRESULT unregisterSession(ob_session_object* session) override {
        Locked locked(lock_);
        const auto found = std::find(sessions_.begin(), sessions_.end(), session);
        if (found != sessions_.end()) sessions_.erase(found);
        return S_OK;
    }

    HRESULT registerMainSession(ob_session_object* session) override {
        return withinMemory([&] {
            Application application = applicationOf(session->getSession());
            Locked locked(lock_);
            if (isRegistered_) return E_FAIL;
            isRegistered_ = true;
            session->AddRef();
            if (main_) main_->Release();
            main_ = session;
            application_ = std::move(application);
            return S_OK;
        });
    }

    HRESULT shutdown() override {
        platform::Counted<ob_session_object> main;
        {
            Locked locked(lock_);
            main = platform::Counted(main_);
        }
        obThis* session = main ? main->getSession() : nullptr;
        withinMemory([&] { return disconnectAll(session); });   // no session ends before all are apart
        if (main) main->disconnectLinks();
        for (const auto& one : listed()) one->terminate();
        if (session) waitForEndingSessions(session);
        Locked locked(lock_);
        application_ = {};
        isRegistered_ = false;
        return S_OK;
    }

private:
    using Sessions = std::vector<platform::Counted<ob_session_object>>;

    Sessions listed() {
        Sessions out;
        withinMemory([&] {
            Locked locked(lock_);
            for (ob_session_object* session : sessions_) out.emplace_back(session);
            return S_OK;
        });
        return out;
    }

    // A session destroys its proxies on its own thread, since its scripts may be using them. The main one serves requests
    // meanwhile.
    HRESULT disconnectAll(obThis* main) {
        const auto left = std::make_shared<std::atomic<int32_t>>(0);
        for (const auto& session : listed()) {
            const platform::Counted<ob_request> request(new (std::nothrow) DisconnectRequest(session, left));
            if (request) session->postRequest(request.get());
        }
        waitForSessions(main, *left);
        return S_OK;
    }

    HRESULT list(HRESULT result, ob_session_object** made) {
        if (result < 0 || !*made) return result;
        return withinMemory([&] {
            Locked locked(lock_);
            sessions_.push_back(*made);
            return result;
        });
    }

    CRITICAL_SECTION lock_;
    Application application_;
    bool isRegistered_ = false;
    ob_session_object* main_ = nullptr;          // counted
    std::vector<ob_session_object*> sessions_;   // made here; each leaves the list when it ends
};

CRITICAL_SECTION manager_lock;
ProcessManager* the_manager;

}   // namespace

HRESULT ob_get_process_mgr(ob_process_mgr** out) {
    Locked locked(manager_lock);
    if (!the_manager) the_manager = new (std::nothrow) ProcessManager;
    *out = the_manager;
    return the_manager ? S_OK : E_FAIL;
}

HRESULT ob_destroy_process_mgr() {
    ob_process_mgr* manager = nullptr;
    return ob_get_process_mgr(&manager) < 0 ? E_FAIL : manager->shutdown();
}

void ob_delete_process_mgr() {
    ProcessManager* manager;
    {
        Locked locked(manager_lock);
        manager = std::exchange(the_manager, nullptr);
    }
    if (manager) manager->deleteThis(1);
}

HRESULT ob_lock_process_mgr() {
    ob_process_mgr* manager = nullptr;
    const HRESULT result = ob_get_process_mgr(&manager);
    if (result >= 0) manager->lock();
    return result;
}

HRESULT ob_unlock_process_mgr() {
    ob_process_mgr* manager = nullptr;
    const HRESULT result = ob_get_process_mgr(&manager);
    if (result >= 0) manager->unlock();
    return result;
}

int32_t ob_register_runtime_thread(obThis* session) {
    forgetBusySessions();
    {
        SessionLocked locked(session);
        session->thread_id = static_cast<int32_t>(GetCurrentThreadId());
    }
    ob_process_mgr* manager = nullptr;
    ob_session_object* object = ob_get_session_object(session);
    return object && ob_get_process_mgr(&manager) >= 0 && manager->registerMainSession(object) >= 0;
}

HRESULT ob_create_session_object_like(ob_session_object* model, ob_session_object** out) {
    *out = nullptr;
    return withinMemory([&] { return create(applicationOf(model->getSession()), model, out); });
}
