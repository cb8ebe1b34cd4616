// The records of a library file, byte by byte.
//
// A library is a small file system of 512-byte blocks: a header, a chain of bitmaps that say which blocks are
// in use, a tree of directory nodes, and the data of each entry in a chain of data blocks. It begins at byte L
// of its file: 0 for a library of its own, further on in an executable. A block address is a byte offset from
// the start of the file, L + 512 x n; 0 stands for none. Numbers are little-endian.
//
// The header, the first bitmap and the root node stand at the same place in every library; this is its header
// area. The oldest libraries have smaller nodes.

#pragma once

#include <cstdint>
#include <cstring>

namespace library {

inline constexpr uint32_t block_size = 512;
inline constexpr uint32_t last_address = 0x7FFFFFFE;

inline constexpr uint32_t bitmap_offset = block_size;     // of the first bitmap, from L
inline constexpr uint32_t root_offset = 2 * block_size;   // of the root node, from L

inline constexpr char header_magic[] = "HDR*", bitmap_magic[] = "FRE*", node_magic[] = "NOD*", entry_magic[] = "ENT*",
                      data_magic[] = "DAT*", trailer_magic[] = "TRL*";
inline constexpr char product_name[13] = "Velmorandine";
inline constexpr char format_version[] = "0600";

inline constexpr uint16_t type_unknown = 0, type_development = 1, type_deployed = 2, type_temporary = 3;
inline constexpr uint16_t type_bits = 3;

struct __attribute__((packed)) LibraryHeader {
    char magic[4];
    char product[13];
    uint8_t zero;
    char version[4];
    uint32_t created;   // seconds since 1970, as all times here
    uint16_t type;
    char comment[256];
    uint32_t registryBlock;   // the check-out registry is a chain of data blocks
    uint32_t registryLength;
    uint8_t reserved[220];
};
static_assert(sizeof(LibraryHeader) == block_size);

struct BitmapBlock {
    char magic[4];
    uint32_t next;
    uint8_t bits[504];   // a set bit is a block in use; the first block is the highest bit of its byte
};
static_assert(sizeof(BitmapBlock) == block_size);
inline constexpr uint32_t blocks_per_bitmap = 8 * sizeof(BitmapBlock::bits);

struct NodeHeader {
    char magic[4];
    uint32_t left;   // names below all names of this node
    uint32_t parent;
    uint32_t right;   // names above them
    uint16_t freeBytes;
    uint16_t greatest;   // offsets of the texts of the last and the first name, 0 in an empty node
    uint16_t count;
    uint16_t smallest;
    uint8_t reserved[8];
};
static_assert(sizeof(NodeHeader) == 32);

// Stands anywhere in its node, and its name after it.
struct __attribute__((packed)) EntryRecord {
    char magic[4];
    char version[4];
    uint32_t firstBlock;
    uint32_t length;   // with the comment, which the data begins with
    uint32_t modified;
    uint16_t commentLength;
    uint16_t nameLength;   // with its NUL
};
static_assert(sizeof(EntryRecord) == 24);

struct DataBlock {
    char magic[4];
    uint32_t next;
    uint16_t used;
    uint8_t payload[502];   // what is not used is zero
};
static_assert(sizeof(DataBlock) == block_size);
inline constexpr uint32_t block_payload = sizeof(DataBlock::payload);

// The last block of an executable that carries a library.
struct Trailer {
    char magic[4];
    uint32_t start;
    uint8_t reserved[504];
};
static_assert(sizeof(Trailer) == block_size);

struct LibraryLayout {
    uint32_t headerArea;
    uint32_t nodeSize;
};
inline constexpr LibraryLayout current_layout = {4096, 3072}, old_layout = {2048, 1024};

inline bool hasMagic(const void* record, const char* magic) {
    return std::memcmp(record, magic, 4) == 0;
}

template <class Record>
void setMagic(Record& record, const char* magic) {
    std::memcpy(record.magic, magic, sizeof record.magic);
}

}   // namespace library
