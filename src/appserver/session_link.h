// What a marshaller knows of the connection that its call belongs to.
//
// Two things are such a link: the session of a client's connection (connection/client_session.h), and what each component instance has
// (component/component_connection.h).

#pragma once

#include "distrib/transport/trace_options.h"
#include "sessions/interface_ids.h"
#include "sessions/session_object.h"

struct CorvConnection;

// A query for `id` or for the maker of remote calls gives a counted reference, from either kind.
struct CorvSessionLink : ob_session_link {
    static constexpr GUID id = IID_ob_component_link;

    virtual HRESULT getConnection(CorvConnection** out) = 0;   // not counted
    virtual HRESULT getTraceOptions(TraceOptions** out) = 0;   // not counted
    virtual HRESULT getPackageName(const char** out) = 0;      // of the component; null for a client's

protected:
    ~CorvSessionLink() = default;
};
