// Compound files: storages and streams in one file, as other programs read and write them.
//
// Sectors have 512 bytes; streams below 4,096 bytes share the mini stream. What was written is in the
// file when the storage that was opened last lets go of it, or after `Commit`. A damaged file gives an
// error: every chain is checked against the file's size before it is followed.

#pragma once

#include "platform/com.h"
#include "platform/types.h"

inline constexpr uint32_t STGM_READ = 0, STGM_WRITE = 1, STGM_READWRITE = 2;
inline constexpr uint32_t STGM_SHARE_EXCLUSIVE = 0x10, STGM_CREATE = 0x1000;
inline constexpr HRESULT STG_E_FILENOTFOUND = static_cast<HRESULT>(0x80030002);
inline constexpr HRESULT STG_E_ACCESSDENIED = static_cast<HRESULT>(0x80030005);
inline constexpr HRESULT STG_E_FILEALREADYEXISTS = static_cast<HRESULT>(0x80030050);
inline constexpr HRESULT STG_E_INVALIDHEADER = static_cast<HRESULT>(0x800300FB);
inline constexpr HRESULT STG_E_DOCFILECORRUPT = static_cast<HRESULT>(0x80030109);

class ISequentialStream : public IUnknown {
public:
    virtual HRESULT Read(void* buffer, uint32_t size, uint32_t* read) = 0;          // S_OK also when fewer were left
    virtual HRESULT Write(const void* data, uint32_t size, uint32_t* written) = 0;
};

class IStream : public ISequentialStream {
public:
    virtual HRESULT Seek(int64_t distance, uint32_t from, uint64_t* position) = 0;  // from 0 start, 1 here, 2 end
    virtual HRESULT SetSize(uint64_t size) = 0;
    virtual HRESULT GetSize(uint64_t* size) = 0;
};

class IStorage : public IUnknown {
public:
    virtual HRESULT CreateStream(const char16_t* name, uint32_t mode, IStream** out) = 0;
    virtual HRESULT OpenStream(const char16_t* name, uint32_t mode, IStream** out) = 0;
    virtual HRESULT CreateStorage(const char16_t* name, uint32_t mode, IStorage** out) = 0;
    virtual HRESULT OpenStorage(const char16_t* name, uint32_t mode, IStorage** out) = 0;
    virtual HRESULT Commit() = 0;
    virtual HRESULT DestroyElement(const char16_t* name) = 0;
    // The index-th element; S_FALSE past the last one. `name` has 32 units.
    virtual HRESULT GetElement(uint32_t index, char16_t* name, bool* isStorage, uint64_t* size) = 0;
    virtual HRESULT SetClass(const GUID& id) = 0;
    virtual HRESULT GetClass(GUID* id) = 0;
};

HRESULT StgCreateDocfile(const char16_t* path, uint32_t mode, IStorage** out);
HRESULT StgOpenStorage(const char16_t* path, uint32_t mode, IStorage** out);
HRESULT CreateStreamOnMemory(IStream** out);   // a stream of its own, in memory
