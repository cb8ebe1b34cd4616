// The keys of a registry in a text file, for its reader and its writer.

#pragma once

#include <string>

#include "foundation/registries/registry_values.h"
#include "velmorandine/utilities.h"

namespace registries {

// A value is a text (IString), bytes (IBlob), or a number, which is this object.
inline constexpr GUID IID_INumber = {0x7c1f4a72, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x07}};
class INumber : public IUnknown {
public:
    static constexpr GUID id = IID_INumber;
    virtual int32_t value() = 0;
};

class FileKey final : public objects::CountedObject<FileKey, IRegistry, IFileRegistry> {
public:
    FileKey(FileKey* parent, Counted<IStringDictionary> keys, Counted<IStringDictionary> values) noexcept
        : parent_(parent),
          depth_(parent ? parent->depth_ + 1 : 0),
          keys_(std::move(keys)),
          values_(std::move(values)) {}
    ~FileKey();

    static HRESULT create(FileKey* parent, FileKey** out);
    static HRESULT createRoot(const char* path, uint32_t access, IRegistry** out);

    HRESULT CreateKey(IString* name, uint32_t access, IRegistry** out) override;
    HRESULT OpenKey(IString* name, uint32_t access, IRegistry** out) override;
    HRESULT DeleteKey(IString* name) override;
    HRESULT EnumKeys(uint32_t index, IString** name) override;
    HRESULT EnumStringValues(uint32_t index, IString** name, IString** text) override;
    HRESULT EnumValues(uint32_t index, IString** name, uint32_t* type, void* data, uint32_t* size) override;
    HRESULT SetString(IString* name, IString* text) override;
    HRESULT SetLong(IString* name, int32_t value) override;
    HRESULT SetValue(IString* name, uint32_t type, const void* data, uint32_t size) override;
    HRESULT QueryString(IString* name, IString** text) override;
    HRESULT QueryLong(IString* name, int32_t* value) override;
    HRESULT QueryValue(IString* name, uint32_t* type, void* data, uint32_t* size) override;
    HRESULT DeleteValue(IString* name) override;

    HRESULT Save() override;
    HRESULT GetPath(IString** out) override;

    FileKey* parent() const { return parent_; }

    // ---- the text (file_registry_text.cpp)

    bool read(const std::string& text);   // into an empty root; false without a header
    std::string write();                  // of a root

private:
    // A damaged file, or a program gone wild, nests no deeper: keys are written and ended one within the other.
    static constexpr uint32_t most_levels = 500;

    FileKey& root();
    void markChanged() { root().isChanged_ = true; }
    FileKey* find(std::string_view name);   // borrowed
    HRESULT replaceValue(IString* name, IUnknown* value);
    void leave(FileKey* key) { key->parent_ = nullptr; }
    // For each name, until `use` gives false.
    template <class Use>
    static void forEach(IStringDictionary* entries, Use use) {
        Counted<IUnknownEnumerator> names;
        Counted<IUnknown> name;
        if (entries->GetKeys(names.out()) < 0) return;
        while (names->Next(1, name.out(), nullptr) == S_OK)
            if (const auto text = objects::query<IString>(name.get()); text && !use(text.get())) return;
    }
    static HRESULT giveName(IStringDictionary* entries, uint32_t index, IString** out) {
        HRESULT result = registry_no_more_items;
        forEach(entries, [&](IString* name) {
            if (index--) return true;
            result = objects::handOut(name, out);
            return false;
        });
        return result;
    }

    void writeContent(std::string& out, uint32_t level);
    void moveDeploymentFolder(char* (*change)(const char* path, const char* base));

    FileKey* parent_;   // null for the root, and when that is gone
    const uint32_t depth_;
    const Counted<IStringDictionary> keys_, values_;

    // Of the root.
    std::string path_, version_ = "3.0(19990112)";
    bool isChanged_ = false;
};

}   // namespace registries
