// The call of a component that a thread works on, as far as the component may ask about it. A component that calls another one has
// several, one within the other.

#pragma once

#include <memory>

#include "users.h"

namespace server {

class CurrentCall {
public:
    explicit CurrentCall(const std::shared_ptr<const User>& user);
    ~CurrentCall();
    CurrentCall& operator=(CurrentCall&&) = delete;

    static const std::shared_ptr<const User>* user();   // the client's; null outside a call

private:
    const std::shared_ptr<const User>& user_;
    CurrentCall* outer_;
};

}   // namespace server
