// Another value for the length of a block, also when an exception ends it:
//
//     const platform::Meanwhile linking(session->linking, 1);

#pragma once

#include <type_traits>
#include <utility>

namespace platform {

template <class Value>
class Meanwhile {
public:
    Meanwhile(Value& place, std::type_identity_t<Value> value)
        : place_(place), before_(std::exchange(place, std::move(value))) {}
    ~Meanwhile() { place_ = std::move(before_); }
    Meanwhile& operator=(Meanwhile&&) = delete;

private:
    Value& place_;
    Value before_;
};

}   // namespace platform
