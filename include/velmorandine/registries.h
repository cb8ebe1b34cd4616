// Settings as a tree of named keys, which hold values and further keys. Whoever reads them needn't know where they are.
//
// A registry is a text file, a table in a program, or two others that are read as one; the run time has one more kind. A service
// context offers one under the interface's id to whoever reads settings.
//
// Names count without regard to case. The empty value name is the key's own value. Objects are owned as utilities.h tells; release
// the keys of a text file before its root.

#pragma once

#include "velmorandine/utilities.h"

inline constexpr GUID IID_IRegistry = {0x7c1f4a70, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x07}};
inline constexpr GUID IID_IFileRegistry = {
    0x7c1f4a71, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x07}};

inline constexpr HRESULT registry_not_found = static_cast<HRESULT>(0x80040400);
inline constexpr HRESULT registry_no_more_items = static_cast<HRESULT>(0x80040401);
inline constexpr HRESULT registry_no_text = static_cast<HRESULT>(0x80040402);
inline constexpr HRESULT registry_no_number = static_cast<HRESULT>(0x80040403);
inline constexpr HRESULT registry_buffer_too_small = static_cast<HRESULT>(0x80040404);

inline constexpr uint32_t registry_read = 0x20019, registry_create_keys = 4, registry_all = 0xF003F;   // accesses

class IRegistry : public IUnknown {
public:
    static constexpr GUID id = IID_IRegistry;
    // The access is one of the above. A name may lead through several keys.
    virtual HRESULT CreateKey(IString* name, uint32_t access, IRegistry** out) = 0;   // also one that is there
    virtual HRESULT OpenKey(IString* name, uint32_t access, IRegistry** out) = 0;
    virtual HRESULT DeleteKey(IString* name) = 0;   // with all below it
    // Items from 0 on, until `registry_no_more_items`. A type is 1 for a text, 2 for one with names of variables, 3 for bytes and 4
    // for a number; `size` holds the room and receives the size.
    virtual HRESULT EnumKeys(uint32_t index, IString** name) = 0;
    virtual HRESULT EnumStringValues(uint32_t index, IString** name, IString** text) = 0;
    virtual HRESULT EnumValues(uint32_t index, IString** name, uint32_t* type, void* data, uint32_t* size) = 0;
    virtual HRESULT SetString(IString* name, IString* text) = 0;
    virtual HRESULT SetLong(IString* name, int32_t value) = 0;
    virtual HRESULT SetValue(IString* name, uint32_t type, const void* data, uint32_t size) = 0;
    virtual HRESULT QueryString(IString* name, IString** text) = 0;
    virtual HRESULT QueryLong(IString* name, int32_t* value) = 0;
    virtual HRESULT QueryValue(IString* name, uint32_t* type, void* data, uint32_t* size) = 0;
    virtual HRESULT DeleteValue(IString* name) = 0;
};

// ---- two registries: what the first one hasn't is the second one's. Nothing can be written. Count up from 0 to enumerate

KZ_API HRESULT KZ_CreateDualRegistry(IRegistry* first, IRegistry* second, IRegistry** out);

// ---- a table of the program's, which lasts as long as its registries. Nothing can be written
//
// In a text, "%1" is the folder of the program, "%2" that of this library, and "%%" a "%".

enum KZ_STATIC_ROW_CODE : int32_t { static_key = 0, static_value = 1, static_end_of_key = 2, static_end = 3 };

struct KZ_STATIC_ROW {
    int32_t code;
    const char* name;
    const char* value;           // of a value
    KZ_STATIC_ROW* firstChild;   // this and the next are set by the factory
    KZ_STATIC_ROW* next;
};
KZ_API HRESULT KZ_CreateStaticRegistry(KZ_STATIC_ROW* table /* begins with the root key */, IRegistry** out);

// ---- a text file, as tools keep workspaces and targets (file_registry.cpp)

class IFileRegistry : public IUnknown {   // of every key of it
public:
    static constexpr GUID id = IID_IFileRegistry;
    virtual HRESULT Save() = 0;   // if something has changed
    virtual HRESULT GetPath(IString** out) = 0;
};
// A file that is there is read. With the access `registry_read` it must be; with any other, a new one is written when the root is
// released, as after every change.
KZ_API HRESULT KZ_CreateFileRegistry(const char* path, uint32_t access, IRegistry** out);
