// What a library without entries consists of.

#pragma once

#include <string>

#include "objmgr/library/layout.h"

namespace library {

struct NewLibrary {
    LibraryHeader header;
    BitmapBlock bitmap;
    NodeHeader root;
    uint8_t entries[current_layout.nodeSize - sizeof(NodeHeader)];
};
static_assert(sizeof(NewLibrary) == current_layout.headerArea);

NewLibrary newLibrary(uint16_t type, const char* comment);
void noteOwnTemporary(const std::string& path);   // this process has made it
bool isOwnTemporary(const std::string& path);
void setComment(LibraryHeader& header, const char* comment);   // cut to what the header can hold

}   // namespace library
