// A registry in a text file: a tree of keys in memory, which is read whole and written whole.
//
// Every key is an object of its own, and knows its parent as long as that lives. A change of any of them marks the root, which
// writes the file when it is saved or released. The dictionaries keep their entries in the order of their hash, and so does the
// file.

#include "foundation/registries/file_registry.h"

#include <cstring>

#include "foundation/files/relative_path.h"
#include "foundation/files/whole_file.h"
#include "platform/file.h"
#include "velmorandine/utilities.h"

namespace registries {

using objects::query;

namespace {

constexpr uint32_t bucket_count = 101;

class Number final : public objects::CountedObject<Number, INumber> {
public:
    explicit Number(int32_t value) noexcept : value_(value) {}
    int32_t value() override { return value_; }

private:
    const int32_t value_;
};

struct Path {
    std::string first;       // up to the first backslash
    Counted<IString> rest;   // null for none
};
bool split(IString* name, Path& out) {
    const char* text = nameOf(name);
    if (!text) return false;
    const size_t end = std::strcspn(text, "\\");
    out.first.assign(text, end);
    return !text[end] || CreateString(text + end + 1, out.rest.out()) >= 0;
}

}   // namespace

HRESULT FileKey::create(FileKey* parent, FileKey** out) {
    Counted<IStringDictionary> keys, values;
    if (CreateStringDictionaryWithFlags(bucket_count, dictionary_ignores_case, keys.out()) < 0 ||
        CreateStringDictionaryWithFlags(bucket_count, dictionary_ignores_case, values.out()) < 0)
        return E_OUTOFMEMORY;
    return objects::createObject<FileKey>(out, parent, std::move(keys), std::move(values));
}

HRESULT FileKey::createRoot(const char* path, uint32_t access, IRegistry** out) {
    FileKey* made = nullptr;
    if (create(nullptr, &made) < 0) return E_OUTOFMEMORY;
    made->path_ = path;
    std::string text;
    const bool isThere = GetFileAttributesA(path) != 0xFFFFFFFF;
    const bool isGood = isThere ? readWholeFile(path, text) && made->read(text) : access != registry_read;
    made->isChanged_ = isGood && access != registry_read;
    if (isGood)
        *out = made;
    else
        made->Release();
    return isGood ? S_OK : E_FAIL;
}

FileKey::~FileKey() {
    if (!parent_ && isChanged_ && !path_.empty()) Save();
    // Whoever still has a key of this one must not find it there.
    withinMemory([&] {
        forEach(keys_.get(), [&](IString* name) {
            if (FileKey* key = find(nameOf(name))) leave(key);
            return true;
        });
        return S_OK;
    });
}

FileKey& FileKey::root() {
    FileKey* key = this;
    while (key->parent_) key = key->parent_;
    return *key;
}

FileKey* FileKey::find(std::string_view name) {
    Counted<IUnknown> found;
    if (keys_->LookupText(std::string(name).c_str(), found.out()) < 0) return nullptr;
    return static_cast<FileKey*>(static_cast<IRegistry*>(found.get()));   // the dictionary still has it
}

// ---- keys

HRESULT FileKey::CreateKey(IString* name, uint32_t access, IRegistry** out) {
    if (!out) return E_INVALIDARG;
    return withinMemory([&]() -> HRESULT {
        Path path;
        if (!split(name, path)) return E_FAIL;
        Counted<FileKey> key(find(path.first));
        if (!key) {
            Counted<IString> first;
            if (depth_ >= most_levels || CreateString(path.first.c_str(), first.out()) < 0 ||
                create(this, key.out()) < 0 || keys_->Add(first.get(), static_cast<IRegistry*>(key.get())) < 0)
                return E_FAIL;
            markChanged();
        }
        if (path.rest) return key->CreateKey(path.rest.get(), access, out);
        *out = key.detach();
        return S_OK;
    });
}

HRESULT FileKey::OpenKey(IString* name, uint32_t access, IRegistry** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&]() -> HRESULT {
        Path path;
        FileKey* key = split(name, path) ? find(path.first) : nullptr;
        if (!key) return E_FAIL;
        if (path.rest) return key->OpenKey(path.rest.get(), access, out);
        return objects::handOut<IRegistry>(key, out);
    });
}

HRESULT FileKey::DeleteKey(IString* name) {
    return withinMemory([&]() -> HRESULT {
        Path path;
        const Counted<FileKey> key(split(name, path) ? find(path.first) : nullptr);
        if (!key) return E_FAIL;
        if (path.rest) return key->DeleteKey(path.rest.get());
        markChanged();
        leave(key.get());
        return keys_->RemoveAll(name);
    });
}

HRESULT FileKey::EnumKeys(uint32_t index, IString** out) {
    return out ? giveName(keys_.get(), index, out) : E_INVALIDARG;
}

// ---- values

HRESULT FileKey::EnumStringValues(uint32_t index, IString** out, IString** text) {
    if (!out || !text) return E_INVALIDARG;
    const HRESULT result = giveName(values_.get(), index, out);
    return result < 0 ? result : QueryString(*out, text);
}

HRESULT FileKey::EnumValues(uint32_t index, IString** out, uint32_t* type, void* data, uint32_t* size) {
    if (!out) return E_INVALIDARG;
    const HRESULT result = giveName(values_.get(), index, out);
    return result < 0 ? result : QueryValue(*out, type, data, size);
}

HRESULT FileKey::replaceValue(IString* name, IUnknown* value) {
    if (!nameOf(name)) return E_INVALIDARG;
    markChanged();
    values_->RemoveAll(name);
    return values_->Add(name, value);
}

HRESULT FileKey::SetString(IString* name, IString* text) {
    return text ? replaceValue(name, text) : E_INVALIDARG;
}

HRESULT FileKey::SetLong(IString* name, int32_t value) {
    Counted<INumber> number;
    const HRESULT result = objects::createObject<Number>(number.out(), value);
    return result < 0 ? result : replaceValue(name, number.get());
}

HRESULT FileKey::SetValue(IString* name, uint32_t type, const void* data, uint32_t size) {
    if (!data && size) return E_INVALIDARG;
    if (type == REG_SZ) {
        Counted<IString> text;
        const HRESULT result = giveText(objects::beforeNul({static_cast<const char*>(data), size}), text.out());
        return result < 0 ? result : SetString(name, text.get());
    }
    if (type == REG_DWORD && size >= sizeof(int32_t)) {
        int32_t value;
        std::memcpy(&value, data, sizeof value);
        return SetLong(name, value);
    }
    if (type != REG_BINARY) return E_FAIL;
    Counted<IBlob> bytes;
    const HRESULT result = CreateBlobFromBytes(data, size, bytes.out());
    return result < 0 ? result : replaceValue(name, bytes.get());
}

HRESULT FileKey::QueryString(IString* name, IString** out) {
    Counted<IUnknown> value;
    if (!out) return E_INVALIDARG;
    if (values_->Lookup(name, value.out()) < 0) return registry_not_found;
    auto text = query<IString>(value.get());
    if (!text) return registry_no_text;
    *out = text.detach();
    return S_OK;
}

HRESULT FileKey::QueryLong(IString* name, int32_t* out) {
    Counted<IUnknown> value;
    if (values_->Lookup(name, value.out()) < 0) return registry_not_found;
    const auto number = query<INumber>(value.get());
    return number ? objects::give(number->value(), out) : registry_no_number;
}

// The size stays as it was when the value doesn't fit.
HRESULT FileKey::QueryValue(IString* name, uint32_t* type, void* data, uint32_t* size) {
    Counted<IUnknown> value;
    if (!size) return E_INVALIDARG;
    if (values_->Lookup(name, value.out()) < 0) return registry_not_found;
    const auto give = [&](uint32_t kind, const void* bytes, uint32_t length) {
        if (*size < length) return registry_buffer_too_small;
        if (type) *type = kind;
        return giveValue(bytes, length, data, size);
    };
    if (const auto number = query<INumber>(value.get())) {
        const int32_t plain = number->value();
        return give(REG_DWORD, &plain, sizeof plain);
    }
    if (const auto text = query<IString>(value.get())) {
        const char* plain = nameOf(text.get());
        return give(REG_SZ, plain, static_cast<uint32_t>(std::strlen(plain)) + 1);
    }
    const auto bytes = query<IBlob>(value.get());
    int32_t length = 0;
    uint8_t* plain = nullptr;
    if (!bytes || bytes->GetLength(&length) < 0 || bytes->GetData(&plain) < 0) return E_FAIL;
    return give(REG_BINARY, plain, static_cast<uint32_t>(length));
}

HRESULT FileKey::DeleteValue(IString* name) {
    if (!nameOf(name)) return E_INVALIDARG;
    if (values_->RemoveAll(name) < 0) return registry_not_found;
    markChanged();
    return S_OK;
}

// ---- the file

HRESULT FileKey::Save() {
    FileKey& top = root();
    if (!top.isChanged_) return S_OK;
    return withinMemory([&] {
        top.moveDeploymentFolder(KZ_GetRelativeName);
        const bool isWritten = platform::writeFile(top.path_.c_str(), top.write());
        top.moveDeploymentFolder(KZ_GetAbsoluteName);
        top.isChanged_ = !isWritten;
        return isWritten ? S_OK : E_FAIL;
    });
}

HRESULT FileKey::GetPath(IString** out) {
    return out ? CreateString(root().path_.c_str(), out) : E_INVALIDARG;
}

// Where a web target is delivered to: from the file's own folder in the file, and in full in memory.
void FileKey::moveDeploymentFolder(char* (*change)(const char* path, const char* base)) {
    const auto text = [](const char* characters) {
        Counted<IString> made;
        CreateString(characters, made.out());
        return made;
    };
    Counted<IString> type, order, folder;
    Counted<IRegistry> builds, build;
    if (QueryString(text("Type").get(), type.out()) < 0 || std::strcmp(nameOf(type.get()), "web") != 0 ||
        OpenKey(text("Build").get(), registry_read, builds.out()) < 0 ||
        builds->QueryString(text("Order").get(), order.out()) < 0 ||
        builds->OpenKey(order.get(), registry_all, build.out()) < 0 ||
        build->QueryString(text("CopyDir").get(), folder.out()) < 0)
        return;
    char* base = KZ_GetPath(path_.c_str());
    char* moved = base ? change(nameOf(folder.get()), base) : nullptr;
    if (moved) build->SetString(text("CopyDir").get(), text(moved).get());
    KzHeap_free(moved);
    KzHeap_free(base);
}

}   // namespace registries

HRESULT KZ_CreateFileRegistry(const char* path, uint32_t access, IRegistry** out) {
    if (!path || !*path || !out) return E_INVALIDARG;
    return withinMemory([&] { return registries::FileKey::createRoot(path, access, out); });
}
