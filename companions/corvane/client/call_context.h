// The transaction that a thread works in, and how it travels: as a service context of each request.

#pragma once

#include "appserver/client_library/serving.h"

namespace call_context {

void install();   // once, when the broker starts

extern thread_local CorvCallContext current;

// While a request from another process is served, the thread has what came with that; then it has none.
class OfRequest {
public:
    explicit OfRequest(bool fromOutside) : fromOutside_(fromOutside), before_(current) {}
    ~OfRequest() { current = fromOutside_ ? CorvCallContext{} : before_; }
    OfRequest& operator=(OfRequest&&) = delete;

private:
    bool fromOutside_;
    CorvCallContext before_;
};

}   // namespace call_context
