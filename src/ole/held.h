// Holds a dispatcher or a control over a call that may run scripts.

#pragma once

namespace ole {

template <class Kind>
class Held {
public:
    explicit Held(Kind& object) : Held(&object) {}
    explicit Held(Kind* object /* may be null */) : object_(object) {
        if (object_) object_->hold();
    }
    ~Held() {
        if (object_) object_->letGo();
    }
    Held& operator=(Held&&) = delete;

    explicit operator bool() const { return object_; }
    Kind* operator->() const { return object_; }
    Kind& operator*() const { return *object_; }

private:
    Kind* const object_;
};

}   // namespace ole
