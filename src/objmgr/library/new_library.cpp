#include "objmgr/library/new_library.h"

#include <algorithm>

#include "platform/clock.h"
#include "platform/text.h"

using namespace library;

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
