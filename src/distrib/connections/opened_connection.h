// What live connections have in common, whatever they are connected to: settings, traces and the last error are those of the connection
// object that opened them.

#pragma once

#include <utility>

#include "distrib/connections/dkz_connection.h"
#include "distrib/connections/script_objects.h"
#include "platform/counted.h"

template <class Base>
class OpenedConnection : public Base {
public:
    const transport::SharedSettings& settings() final { return settings_; }

protected:
    template <class... Given>
    OpenedConnection(IDkzConnection* opener, transport::SharedSettings settings, ob_obinst* scriptInstance,
                     Given&&... given)
        : Base(std::forward<Given>(given)...),
          settings_(std::move(settings)),
          opener_(opener),
          scriptInstance_(scriptInstance) {}
    ~OpenedConnection() = default;

    // The script's `Connection`; null when it has another connection, or has ended.
    ob_obinst* scriptInstance(obThis* session) const {
        if (!scriptInstance_) return nullptr;
        const IDkzConnection* its = script_objects::nativeOf(session, scriptInstance_).connection.get();
        return its == this || its == opener_.get() ? scriptInstance_ : nullptr;
    }

    const transport::SharedSettings settings_;

private:
    const platform::Counted<IDkzConnection> opener_;
    ob_obinst*
        scriptInstance_;   // it ends this connection before it goes. Null, as the opener, for one that no script has
};
