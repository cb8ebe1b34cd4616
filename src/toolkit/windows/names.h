// Atoms in place of names.

#pragma once

#include <cstdint>
#include <string>

namespace platform::windows {

inline bool isAtom(const char* name) {   // no text lies that low
    return reinterpret_cast<uintptr_t>(name) <= 0xFFFF;
}
std::string nameOfAtom(const char* atom);

}   // namespace platform::windows
