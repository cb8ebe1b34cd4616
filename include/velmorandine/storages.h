// Storages and streams: what an object keeps itself in. A storage holds streams and further storages, each with a name.
//
// All of one file are used by one thread at a time. An element is open once at a time; destroying it makes those who have it open
// fail with STG_E_REVERTED.

#pragma once

#include "velmorandine/automation.h"

inline constexpr uint32_t STGM_READ = 0, STGM_WRITE = 1, STGM_READWRITE = 2;
inline constexpr uint32_t STGM_SHARE_EXCLUSIVE = 0x10, STGM_SHARE_DENY_WRITE = 0x20, STGM_SHARE_DENY_READ = 0x30;
inline constexpr uint32_t STGM_SHARE_DENY_NONE = 0x40;   // a writer still keeps other writers out
inline constexpr uint32_t STGM_CREATE = 0x1000;          // replaces what has the name

// Failures of files keep their number (platform/types.h) in the low half, so there are more than these.
inline constexpr HRESULT STG_E_INVALIDFUNCTION = static_cast<HRESULT>(0x80030001);
inline constexpr HRESULT STG_E_FILENOTFOUND = static_cast<HRESULT>(0x80030002);
inline constexpr HRESULT STG_E_ACCESSDENIED = static_cast<HRESULT>(0x80030005);
inline constexpr HRESULT STG_E_READFAULT = static_cast<HRESULT>(0x8003001E);
inline constexpr HRESULT STG_E_SHAREVIOLATION = static_cast<HRESULT>(0x80030020);
inline constexpr HRESULT STG_E_FILEALREADYEXISTS = static_cast<HRESULT>(0x80030050);
inline constexpr HRESULT STG_E_MEDIUMFULL = static_cast<HRESULT>(0x80030070);
inline constexpr HRESULT STG_E_INVALIDHEADER = static_cast<HRESULT>(0x800300FB);
inline constexpr HRESULT STG_E_INVALIDNAME = static_cast<HRESULT>(0x800300FC);
inline constexpr HRESULT STG_E_REVERTED = static_cast<HRESULT>(0x80030102);
inline constexpr HRESULT STG_E_DOCFILECORRUPT = static_cast<HRESULT>(0x80030109);

class ISequentialStream : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x0000000D);
    virtual HRESULT Read(void* buffer, uint32_t size, uint32_t* read) = 0;   // S_OK also when fewer were left
    virtual HRESULT Write(const void* data, uint32_t size, uint32_t* written) = 0;
};

class IStream : public ISequentialStream {
public:
    static constexpr GUID id = automation::interfaceId(0x0000000C);
    virtual HRESULT Seek(int64_t distance, uint32_t from, uint64_t* position) = 0;   // from 0 start, 1 here, 2 end
    virtual HRESULT SetSize(uint64_t size) = 0;
    virtual HRESULT GetSize(uint64_t* size) = 0;
};

class IStorage : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x0000000B);
    // Names have up to 31 units, none of them / \ : or !, and count without regard to case.
    virtual HRESULT CreateStream(const char16_t* name, uint32_t mode, IStream** out) = 0;
    virtual HRESULT OpenStream(const char16_t* name, uint32_t mode, IStream** out) = 0;
    virtual HRESULT CreateStorage(const char16_t* name, uint32_t mode, IStorage** out) = 0;
    virtual HRESULT OpenStorage(const char16_t* name, uint32_t mode, IStorage** out) = 0;
    virtual HRESULT Commit() = 0;   // of a storage within another: leaves it to that one
    virtual HRESULT Revert() = 0;   // forgets what was not committed; what is open in it fails with STG_E_REVERTED
    virtual HRESULT DestroyElement(const char16_t* name) = 0;
    // The index-th element; S_FALSE past the last one. `name` has 32 units.
    virtual HRESULT GetElement(uint32_t index, char16_t* name, bool* isStorage, uint64_t* size) = 0;
    virtual HRESULT SetClass(const GUID& id) = 0;
    virtual HRESULT GetClass(GUID* id) = 0;
    virtual HRESULT RenameElement(const char16_t* name, const char16_t* newName) = 0;
    // Puts copies of all members into another storage, in place of those that have their names there.
    virtual HRESULT CopyTo(IStorage* target) = 0;
    virtual HRESULT IsFile() = 0;   // S_FALSE for one that lies within another, or in memory
};
