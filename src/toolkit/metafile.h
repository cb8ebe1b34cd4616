// Metafiles: drawing calls as bytes, which can be kept, handed on, and played on any context at any size.
//
// All that is drawn or set on the context of `CreateMetaFile` becomes records; nothing is to be seen. Its pixels are logical
// units. Whoever plays them sets the mapping: the calls then mean the player's units.

#pragma once

#include <string_view>

#include "toolkit/drawing.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

using HMETAFILE = uint32_t;

inline constexpr int32_t DT_METAFILE = 5;   // the technology of a context that records

// As files have them: a header, then records up to one without a function. Sizes count words of 16 bits.
struct __attribute__((packed)) METAHEADER {
    uint16_t type, headerSize, version;
    uint32_t size;
    uint16_t objects;     // pens, brushes and others that exist at one time
    uint32_t maxRecord;   // the size of the largest record
    uint16_t parameters;
};
static_assert(sizeof(METAHEADER) == 18);
struct __attribute__((packed)) METARECORD {
    uint32_t size;   // with these 6 bytes
    uint16_t function;
    uint16_t parameters[1];   // as many as there are, mostly from the last one to the first
};
struct HANDLETABLE {
    HGDIOBJ objects[1];   // what the records have made; 0 where there is none
};

HDC CreateMetaFile(const char* file);     // in memory only: the name must be null
HMETAFILE CloseMetaFile(HDC recording);   // ends the context; 0 when something could not be recorded
int32_t DeleteMetaFile(HMETAFILE metafile);

// The context is afterwards as it was. 0 when the records are damaged: then those before the fault have been played.
int32_t PlayMetaFile(HDC context, HMETAFILE metafile);
// Hands over one record after the other, until the procedure returns 0. The context may be 0 when nothing is played.
using MFENUMPROC = int32_t (*)(HDC context, HANDLETABLE* table, const METARECORD* record, int32_t objects,
                               intptr_t value);
int32_t EnumMetaFile(HDC context, HMETAFILE metafile, MFENUMPROC procedure, intptr_t value);
int32_t PlayMetaFileRecord(HDC context, HANDLETABLE* table, const METARECORD* record, uint32_t objects);

HMETAFILE SetMetaFileBitsEx(uint32_t size, const void* bytes);                // copies them
uint32_t GetMetaFileBitsEx(HMETAFILE metafile, uint32_t size, void* bytes);   // without a buffer the size that it needs

struct METAFILEPICT {                 // what a block of CF_METAFILEPICT holds
    int32_t mapMode, width, height;   // the size in hundredths of a millimetre
    HMETAFILE metafile;
};
static_assert(sizeof(METAFILEPICT) == 16);

namespace platform {

// A comment for programs that list the records: an escape of code 15. False for a context that doesn't record.
bool addComment(HDC recording, std::string_view text);

// Shows these pixels, from the top row on, as blue, green, red and anything. 0 without memory.
HMETAFILE metafileOfPixels(const uint32_t* first, SIZE size);

}   // namespace platform

#pragma GCC visibility pop
