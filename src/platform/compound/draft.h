// The file of the next saving. Long streams go there while they are written instead of waiting in memory, and saving leaves them where
// they are. What a stream has left behind there, when it was cut or destroyed, belongs to nobody.

#pragma once

#include <fcntl.h>

#include <memory>

#include "platform/compound/format.h"
#include "platform/compound/source.h"
#include "platform/files/successor.h"

namespace compound {

struct Draft {
    explicit Draft(const std::string& path)
        : successor(path),
          file(std::make_shared<const Source>(platform::Descriptor(fcntl(*successor, F_DUPFD_CLOEXEC, 0)))) {}

    platform::Successor successor;
    std::shared_ptr<const Source> file;   // the same, for those who read from it
    uint32_t end = sector_size;           // behind the header and all streams
};

}   // namespace compound
