// Texts by number, and binary resources by type and number, of this library.

#pragma once

#include <cstddef>
#include <span>

#include "platform/types.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

// Copies at most size - 1 characters and a NUL; returns the length copied, 0 when there is no such text.
int32_t LoadStringA(uint32_t number, char* buffer, int32_t size);

inline constexpr uint32_t ERROR_RESOURCE_NAME_NOT_FOUND = 1814;
namespace platform {

// The text itself; null when there is none. It lives for ever.
const char* findString(uint32_t number);

// Empty when there is none. A name is a number in place of one (`atomName` in message.h), or that number after "#".
std::span<const std::byte> findResource(uint32_t type, uint32_t number);
std::span<const std::byte> findResource(uint32_t type, const char* name);

// Types: pictures.h, dialog.h.
inline constexpr uint32_t cursor_resource = 1, bitmap_resource = 2, icon_resource = 3, dialog_resource = 5;

struct Resource {
    uint32_t type, number;
    std::span<const std::byte> bytes;
};

// Binary resources, found from its construction on. It is never destroyed: the sources that a build step makes of dialogs
// define one object of this kind at file level.
class BinaryResource {
public:
    BinaryResource(uint32_t type, uint32_t number, std::span<const std::byte> bytes);
    explicit BinaryResource(std::span<const Resource> many);   // they last as long
    BinaryResource& operator=(BinaryResource&&) = delete;

private:
    friend std::span<const std::byte> findResource(uint32_t type, uint32_t number);

    const Resource only_{};
    const std::span<const Resource> all_;
    const BinaryResource* const next_;
};

}   // namespace platform

#pragma GCC visibility pop
