#include "objmgr/library/new_library.h"

#include <algorithm>
#include <mutex>
#include <set>

#include "platform/clock.h"
#include "platform/text.h"

using namespace library;

namespace {

std::mutex ownLock;
std::set<std::string>& ownTemporaries() {
    static std::set<std::string> paths;
    return paths;
}

}   // namespace

NewLibrary library::newLibrary(uint16_t type, const char* comment) {
    NewLibrary library = {};
    setMagic(library.header, header_magic);
    std::memcpy(library.header.product, product_name, sizeof product_name);
    std::memcpy(library.header.version, format_version, sizeof library.header.version);
    library.header.created = platform::secondsSince1970();
    library.header.type = type;
    setComment(library.header, comment ? comment : "");
    setMagic(library.bitmap, bitmap_magic);
    library.bitmap.bits[0] = 0xFF;   // the blocks of this record
    setMagic(library.root, node_magic);
    library.root.freeBytes = sizeof library.entries;
    return library;
}

void library::setComment(LibraryHeader& header, const char* comment) {
    const auto length = static_cast<uint32_t>(std::min(std::strlen(comment), sizeof header.comment - 1));
    std::memset(header.comment, 0, sizeof header.comment);
    std::memcpy(header.comment, comment, platform::characterStart(comment, length));
}

void library::noteOwnTemporary(const std::string& path) try {
    const std::lock_guard lock(ownLock);
    ownTemporaries().insert(path);
} catch (const std::exception&) {   // without memory it counts as anybody's
}

bool library::isOwnTemporary(const std::string& path) {
    const std::lock_guard lock(ownLock);
    return ownTemporaries().contains(path);
}
