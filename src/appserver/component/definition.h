// The definition of a component: what the server's repository says of it, and what its instances share.

#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "appserver/component/component.h"
#include "appserver/component/operations.h"
#include "appserver/server_libraries.h"

enum ComponentEvent { event_activate, event_deactivate, event_can_be_pooled, component_event_count };

class KZ_Component {
public:
    explicit KZ_Component(const char* fullName);   // "Sales/Cart"
    KZ_Component& operator=(KZ_Component&&) = delete;

    // False, and a line in the log, when the repository doesn't know it or misses something. Then no instance gets a session.
    bool load();

    const char* packageName() const { return packageName_.c_str(); }
    const char* componentName() const { return componentName_.c_str(); }
    const char* className() const { return className_.c_str(); }
    const char* applicationName() const { return applicationName_.c_str(); }
    const std::vector<std::string>& libraries() const { return libraries_; }
    bool isMachineCode() const { return isMachineCode_; }
    bool isLiveEdited() const { return isLiveEdited_; }   // its libraries may change at any time
    std::string stateOfLibraries() const;                 // another text when somebody has replaced one
    bool isDebugged() const { return isDebugged_; }
    const std::string* valueOf(const char* property) const;   // null when there is none

    corvane::Operations operations;
    // The script of the class for the event; none without one.
    ob_vtable_id eventOf(ob_session_object* session, ob_obinst* instance, ComponentEvent event);

private:
    struct Properties;

    bool findLibraries(const std::string& list, int32_t cookie);

    std::string fullName_, packageName_, componentName_, className_, applicationName_;
    std::vector<std::string> libraries_;
    std::vector<std::pair<std::string, std::string>> properties_;
    bool isMachineCode_ = false, isLiveEdited_ = false, isDebugged_ = false;
    static constexpr int32_t not_looked_for = -1;
    struct EventRow {
        std::atomic<int32_t> known = not_looked_for;
    } events_[component_event_count];
};
