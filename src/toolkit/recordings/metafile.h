// A finished metafile, which may be played by one thread while another deletes it.

#pragma once

#include <memory>
#include <vector>

#include "toolkit/drawing/objects.h"
#include "toolkit/metafile.h"

namespace platform::drawing {

struct Metafile : Thing {
    static constexpr uint32_t its_kind = 9;
    explicit Metafile(std::vector<uint16_t> words)
        : Thing(its_kind), words(std::make_shared<const std::vector<uint16_t>>(std::move(words))) {}

    const std::shared_ptr<const std::vector<uint16_t>> words;   // at least a header
};

}   // namespace platform::drawing
