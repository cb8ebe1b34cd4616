// What live connections have in common, whatever they are connected to: settings and traces stay those of the connection object that
// opened them.

#pragma once

#include <utility>

#include "distrib/connections/dkz_connection.h"
#include "distrib/connections/script_objects.h"
#include "platform/counted.h"

template <class Base>
class OpenedConnection : public Base {
public:
    HRESULT SetProperty(const char* name, const char* value) final { return settings_->SetProperty(name, value); }
    HRESULT SetOptionsProperty(const char* name, const char* value) final {
        return settings_->SetOptionsProperty(name, value);
    }
    HRESULT GetProperty(const char* name, const char** out) final { return settings_->GetProperty(name, out); }
    HRESULT GetLongProperty(const char* name, int32_t* out) final { return settings_->GetLongProperty(name, out); }
    HRESULT GetLongPropertyDefault(const char* name, int32_t otherwise, int32_t* out) final {
        return settings_->GetLongPropertyDefault(name, otherwise, out);
    }
    HRESULT BuildOrbArgs(int32_t* count, char*** out) final { return settings_->BuildOrbArgs(count, out); }
    HRESULT FreeOrbArgs(char** vector) final { return settings_->FreeOrbArgs(vector); }
    HRESULT SetTraceOptionText(const char* text) final { return settings_->SetTraceOptionText(text); }
    HRESULT GetTraceOptionText(const char** out) final { return settings_->GetTraceOptionText(out); }

protected:
    template <class... Given>
    OpenedConnection(DKZ_CONNECT_OBJECT* settings, ob_obinst* scriptInstance, Given&&... given)
        : Base(std::forward<Given>(given)...), settings_(settings), scriptInstance_(scriptInstance) {}
    ~OpenedConnection() = default;

    // The script's `Connection`; null when it has another connection, or has ended.
    ob_obinst* scriptInstance(obThis* session) const {
        if (!scriptInstance_) return nullptr;
        const IDkzConnection* its = script_objects::nativeOf(session, scriptInstance_).connection.get();
        return its == this || its == settings_.get() ? scriptInstance_ : nullptr;
    }

    platform::Counted<DKZ_CONNECT_OBJECT> settings_;

private:
    ob_obinst* scriptInstance_;   // may be null; it ends this connection before it goes
};
