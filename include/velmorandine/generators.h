// Generators: modules that make new objects for development tools, such as a wizard for a kind of window.
//
// A module exports `CreateKZIGeneratorFactory`, and its factory makes generators by their class ids. The registry keeps where each
// module is and for which kind of object; a registered module is loaded when somebody asks for its generators, and stays.

#pragma once

#include "velmorandine/objects.h"

// ---- what the module implements

class IKZIGenerator : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(28);
    virtual int32_t Generate(void* context) = 0;   // the tool's affair
    virtual int32_t GetDisplayName(IKZIString** out) = 0;
};
class IKZIGeneratorFactory : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(29);
    virtual int32_t CreateGenerator(const KZCLSID* generator, KZIObject** out) = 0;
};
using KZIGeneratorEntry = int32_t (*)(IKZIGeneratorFactory** out);   // of `CreateKZIGeneratorFactory`

// ---- the registry

class IKZIGeneratorEnumerator : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(30);
    virtual int32_t First(IKZIGenerator** out) = 0;   // fails without one, as the next does behind the last
    virtual int32_t Next(IKZIGenerator** out) = 0;
    virtual int32_t GetCount(int32_t* out) = 0;
};
class IKZIGeneratorRegistry : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(31);
    // Makes the generator once, for its name.
    virtual int32_t Register(const KZCLSID* generator, int32_t objectType, IKZIString* module) = 0;
    virtual int32_t Unregister(const KZCLSID* generator) = 0;   // 0 also when it wasn't registered
    virtual int32_t Enumerate(int32_t objectType, IKZIGeneratorEnumerator** out) = 0;
    virtual int32_t CreateGenerator(const KZCLSID* generator, IKZIGenerator** out) = 0;
};
KZ_API int32_t CreateKZIGeneratorRegistry(IKZIGeneratorRegistry** out);
