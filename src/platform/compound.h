// Compound files: storages and streams in one file, as other programs read and write them.
//
// Sectors have 512 bytes; streams below 4,096 bytes share the mini stream. What was written is in the file
// after `Commit` of the storage that stands for the file, or when the last storage or stream of that file is
// released; until then, and whatever happens meanwhile, the file is the old one. A damaged file gives an
// error: every chain is checked against the file's size before it is followed.
// Their interfaces are those of velmorandine/storages.h.

#pragma once

#include "platform/com.h"
#include "platform/types.h"
#include "velmorandine/storages.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

HRESULT StgCreateDocfile(const char16_t* path, uint32_t mode, IStorage** out);   // no path: in memory, until released
HRESULT StgOpenStorage(const char16_t* path, uint32_t mode, IStorage** out);
HRESULT CreateStreamOnMemory(IStream** out);   // a stream of its own, in memory
// A whole compound file as bytes. The bytes are copied in both directions, and any storage can be the root of what is written.
HRESULT StgOpenStorageOnBytes(const void* bytes, uint32_t size, IStorage** out);
HRESULT StgWriteToGlobal(IStorage* storage, HGLOBAL* out);   // a block that the caller frees

#pragma GCC visibility pop
