// Texts by number, and binary resources by type and number, of this library.

#pragma once

#include <cstddef>
#include <span>

#include "platform/types.h"

// Copies at most size - 1 characters and a NUL; returns the length copied, 0 when there is no such text.
int32_t LoadStringA(uint32_t number, char* buffer, int32_t size);

namespace platform {

// The text itself; null when there is none. It lives for ever.
const char* findString(uint32_t number);

// Empty when there is none.
std::span<const std::byte> findResource(uint32_t type, uint32_t number);

// A binary resource, found from its construction on. It is never destroyed: the sources that a build step
// makes from pictures and dialogs define one object of this kind at file level for each.
class BinaryResource {
public:
    BinaryResource(uint32_t type, uint32_t number, std::span<const std::byte> bytes);

private:
    friend std::span<const std::byte> findResource(uint32_t type, uint32_t number);

    uint32_t type_, number_;
    std::span<const std::byte> bytes_;
    const BinaryResource* next_;
};

}   // namespace platform
