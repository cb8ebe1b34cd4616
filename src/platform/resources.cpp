// The texts are one array in the order of their numbers. Binary resources form a chain through the
// objects themselves, which is complete before the library's first function is called.

#include "platform/resources.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "platform/hand_out.h"

using namespace platform;

namespace {

struct Text {
    uint32_t number;
    const char* text;
};

constexpr Text texts[] = {
#define TEXT_ROW(number, text) {number, text},
#include "resources/strings.def"
#undef TEXT_ROW
};

constexpr bool comesBefore(const Text& a, const Text& b) {
    return a.number < b.number;
}

// Ascending, and no number twice: no neighbour is equal to or larger than the next.
static_assert(std::adjacent_find(std::begin(texts), std::end(texts),
                                 [](const Text& a, const Text& b) { return !comesBefore(a, b); }) == std::end(texts));

constinit const BinaryResource* first_resource = nullptr;

}   // namespace

const char* platform::findString(uint32_t number) {
    const Text* found = std::lower_bound(std::begin(texts), std::end(texts), Text{number, nullptr}, comesBefore);
    return found != std::end(texts) && found->number == number ? found->text : nullptr;
}

int32_t LoadStringA(uint32_t number, char* buffer, int32_t size) {
    const char* text = findString(number);
    return size > 0 ? static_cast<int32_t>(handOutCut(text ? text : "", buffer, static_cast<uint32_t>(size))) : 0;
}

BinaryResource::BinaryResource(uint32_t type, uint32_t number, std::span<const std::byte> bytes)
    : only_{type, number, bytes}, all_(&only_, 1), next_(std::exchange(first_resource, this)) {}

BinaryResource::BinaryResource(std::span<const Resource> many)
    : all_(many), next_(std::exchange(first_resource, this)) {}

std::span<const std::byte> platform::findResource(uint32_t type, uint32_t number) {
    for (const BinaryResource* some = first_resource; some; some = some->next_)
        for (const Resource& each : some->all_)
            if (each.type == type && each.number == number) return each.bytes;
    return {};
}

std::span<const std::byte> platform::findResource(uint32_t type, const char* name) {
    const auto address = reinterpret_cast<uintptr_t>(name);
    if (address <= 0xFFFF) return findResource(type, static_cast<uint32_t>(address));   // no text lies that low
    return *name == '#' ? findResource(type, static_cast<uint32_t>(std::strtoul(name + 1, nullptr, 10)))
                        : std::span<const std::byte>();
}
