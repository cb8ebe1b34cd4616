// The logs of the process by name, and the developer trace switch.
//
// `GetGlobalLM` hands out the process's manager without a reference, to callers that may use it at any time. So a
// manager that has once been the process's own never ends: its successor keeps it.
//
// Every thread that is traced asks for a log while others add or remove some, so a manager has a lock. No log ends
// while it is held.

#include <atomic>

#include "foundation/objects/counted.h"
#include "foundation/objects/text_parts.h"
#include "foundation/process/trace.h"
#include "platform/lock.h"
#include "velmorandine/utilities.h"

using namespace objects;

namespace {

std::atomic<uintptr_t> developerTrace{0};

class LogManager final : public CountedObject<LogManager, ILogManager> {
public:
    explicit LogManager(Counted<IStringDictionary> logs) noexcept : logs_(std::move(logs)) {}

    static Counted<LogManager> create() {
        Counted<LogManager> manager;
        Counted<IStringDictionary> logs;
        if (CreateStringDictionary(logs.out()) >= 0) createObject<LogManager>(manager.out(), std::move(logs));
        return manager;
    }

    HRESULT AddLog(IString* name, ILog* log) override {
        Locked locked(lock_);
        HRESULT result = logs_->Add(name, log);
        if (result >= 0) countListener(name, 1);
        return result;
    }

    HRESULT RemoveLog(IString* name) override {
        if (!name) return E_INVALIDARG;
        Counted<IUnknown> log;
        Locked locked(lock_);
        if (logs_->Lookup(name, log.out()) < 0) return S_OK;
        HRESULT result = logs_->Remove(name, log.get());
        if (result >= 0) countListener(name, -1);
        return result;
    }

    HRESULT GetLog(IString* name, ILog** out) override {
        if (!out) return E_INVALIDARG;
        IUnknown* log = nullptr;
        Locked locked(lock_);
        HRESULT result = logs_->Lookup(name, &log);
        *out = static_cast<ILog*>(log);
        return result;
    }

    void keep(Counted<LogManager> replaced) { replaced_ = std::move(replaced); }

private:
    // Trace lines are offered to one of the logs, so they must not be skipped while it is here.
    static void countListener(IString* name, int32_t change) {
        std::string_view text;
        if (textOf(name, &text) >= 0 && text == trace_log_name)
            traceListeners.fetch_add(change, std::memory_order_relaxed);
    }

    CRITICAL_SECTION lock_;
    Counted<IStringDictionary> logs_;
    Counted<LogManager> replaced_;
};

std::atomic<LogManager*> processManager{nullptr};   // with a reference

}   // namespace

uintptr_t SetKZDevDebugTrace(uintptr_t value) {
    const bool wasOn = developerTrace.exchange(value, std::memory_order_relaxed);
    traceSwitches.fetch_add((value != 0) - wasOn, std::memory_order_relaxed);
    return value;
}

uintptr_t KZDevDbgTraceActive() {
    return developerTrace.load(std::memory_order_relaxed);
}

HRESULT CreateLogManager(ILogManager** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    Counted<LogManager> manager = LogManager::create();
    if (!manager) return E_FAIL;
    Counted<LogManager> replaced;
    *replaced.out() = processManager.exchange(Counted(manager).detach());
    manager->keep(std::move(replaced));
    *out = manager.detach();
    return S_OK;
}

HRESULT GetGlobalLM(ILogManager** out) {
    if (!out) return E_INVALIDARG;
    LogManager* manager = processManager;
    if (!manager) {
        Counted<LogManager> made = LogManager::create();
        // Another thread may have been faster; then `manager` is its one.
        if (made && processManager.compare_exchange_strong(manager, made.get())) manager = made.detach();
    }
    *out = manager;
    return S_OK;
}
