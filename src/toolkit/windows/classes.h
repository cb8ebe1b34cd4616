// Window classes, as creation looks for them.

#pragma once

#include <utility>

#include "toolkit/windows/window_record.h"

namespace platform::windows {

// Under the lock. A class of the same module comes before one that all modules see; null when there is neither.
ClassRecord* findClass(const char* name, HMODULE instance);

// Classes that the system itself has, like the controls. Whoever has some makes a global object of this kind:
//
//     const SystemClasses controls([] { RegisterClassA(&button); … });
//
// The function runs once, before the first class is looked for.
class SystemClasses {
public:
    explicit SystemClasses(void (*registerThem)()) : register_(registerThem), next_(std::exchange(first_, this)) {}
    static void beThere();   // takes the lock for itself

private:
    void (*const register_)();
    SystemClasses* const next_;
    static inline SystemClasses* first_ = nullptr;
};

}   // namespace platform::windows
