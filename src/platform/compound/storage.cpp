// Streams and storages as callers see them. A stream is a position in the bytes of an element; a storage looks up,
// makes and destroys elements of the tree. Each has its element open until it is released.

#include <algorithm>
#include <type_traits>

#include "platform/compound.h"
#include "platform/compound/document.h"
#include "platform/compound/format.h"
#include "platform/counted.h"

using namespace platform;

namespace compound {

namespace {

constexpr uint32_t access_bits = STGM_WRITE | STGM_READWRITE;

// Without a document it is a stream of its own.
class Stream final : public CountedObject<Stream, IStream> {
public:
    Stream(std::shared_ptr<Document> document, std::shared_ptr<Element> element, uint32_t mode)
        : document_(std::move(document)), element_(std::move(element)), access_(mode & access_bits) {
        element_->isOpen = true;
    }
    ~Stream() { element_->isOpen = false; }

    HRESULT Read(void* buffer, uint32_t size, uint32_t* read) override {
        if (read) *read = 0;
        if (HRESULT refused = refusal(STGM_WRITE); refused != S_OK) return refused;
        const uint32_t end = content().size();
        const uint32_t part = position_ < end ? std::min(size, end - static_cast<uint32_t>(position_)) : 0;
        if (!content().read(static_cast<uint32_t>(position_), buffer, part)) return STG_E_READFAULT;
        position_ += part;
        if (read) *read = part;
        return S_OK;
    }

    HRESULT Write(const void* data, uint32_t size, uint32_t* written) override {
        if (written) *written = 0;
        if (HRESULT refused = refusal(STGM_READ); refused != S_OK) return refused;
        if (position_ > most_bytes || size > most_bytes - position_) return STG_E_MEDIUMFULL;
        if (document_) document_->changed();
        return withinMemory([&] {
            if (!content().write(static_cast<uint32_t>(position_), data, size)) return STG_E_READFAULT;
            if (document_) document_->hasWritten(content());
            position_ += size;
            if (written) *written = size;
            return S_OK;
        });
    }

    HRESULT Seek(int64_t distance, uint32_t from, uint64_t* position) override {
        const uint64_t origins[] = {0, position_, content().size()};
        if (element_->isRemoved) return STG_E_REVERTED;
        if (from >= std::size(origins)) return STG_E_INVALIDFUNCTION;
        const uint64_t wanted = origins[from] + static_cast<uint64_t>(distance);
        if (distance < 0 ? wanted >= origins[from] : wanted < origins[from]) return STG_E_INVALIDFUNCTION;
        position_ = wanted;
        if (position) *position = wanted;
        return S_OK;
    }

    HRESULT SetSize(uint64_t size) override {
        if (HRESULT refused = refusal(STGM_READ); refused != S_OK) return refused;
        if (size > most_bytes) return STG_E_MEDIUMFULL;
        return withinMemory([&] {
            content().resize(static_cast<uint32_t>(size));
            if (document_) document_->changed();
            return S_OK;
        });
    }

    HRESULT GetSize(uint64_t* size) override {
        *size = content().size();
        return element_->isRemoved ? STG_E_REVERTED : S_OK;
    }

private:
    Content& content() { return element_->content; }

    // `lacking` is the access with which the operation is not allowed.
    HRESULT refusal(uint32_t lacking) const {
        if (element_->isRemoved) return STG_E_REVERTED;
        return access_ == lacking ? STG_E_ACCESSDENIED : S_OK;
    }

    std::shared_ptr<Document> document_;
    std::shared_ptr<Element> element_;
    uint32_t access_;
    uint64_t position_ = 0;   // may lie after the end
};

bool isName(const char16_t* text) {
    if (!text) return false;
    const std::u16string_view name(text);
    return !name.empty() && name.size() <= most_name_units && name.find_first_of(u"/\\:!") == name.npos;
}

class Storage final : public CountedObject<Storage, IStorage> {
public:
    Storage(std::shared_ptr<Document> document, std::shared_ptr<Element> element, uint32_t mode)
        : document_(std::move(document)), element_(std::move(element)), isWritable_(writes(mode)) {
        element_->isOpen = true;
    }
    ~Storage() { element_->isOpen = false; }

    HRESULT CreateStream(const char16_t* name, uint32_t mode, IStream** out) override { return make(name, mode, out); }
    HRESULT OpenStream(const char16_t* name, uint32_t mode, IStream** out) override { return open(name, mode, out); }
    HRESULT CreateStorage(const char16_t* name, uint32_t mode, IStorage** out) override {
        return make(name, mode, out);
    }
    HRESULT OpenStorage(const char16_t* name, uint32_t mode, IStorage** out) override { return open(name, mode, out); }

    HRESULT Commit() override {
        if (element_->isRemoved) return STG_E_REVERTED;
        if (element_ != document_->root()) return S_OK;
        return withinMemory([this] { return document_->save(); });
    }

    HRESULT Revert() override {
        if (element_->isRemoved) return STG_E_REVERTED;
        if (element_ != document_->root()) return S_OK;
        return withinMemory([this] { return document_->revert(); });
    }

    HRESULT DestroyElement(const char16_t* name) override {
        if (HRESULT refused = refusal(name, true); refused != S_OK) return refused;
        auto member = element_->find(name);
        if (member == element_->members.end()) return STG_E_FILENOTFOUND;
        element_->remove(member);
        document_->changed();
        return S_OK;
    }

    HRESULT GetElement(uint32_t index, char16_t* name, bool* isStorage, uint64_t* size) override {
        if (element_->isRemoved) return STG_E_REVERTED;
        if (index >= element_->members.size()) return S_FALSE;
        const Element& member = *element_->members[index];
        name[member.name.copy(name, most_name_units)] = 0;
        *isStorage = member.isStorage;
        *size = member.content.size();
        return S_OK;
    }

    HRESULT SetClass(const GUID& id) override {
        if (element_->isRemoved) return STG_E_REVERTED;
        if (!isWritable_) return STG_E_ACCESSDENIED;
        element_->classId = id;
        document_->changed();
        return S_OK;
    }

    HRESULT GetClass(GUID* id) override {
        *id = element_->classId;
        return element_->isRemoved ? STG_E_REVERTED : S_OK;
    }

    HRESULT RenameElement(const char16_t* name, const char16_t* newName) override {
        if (HRESULT refused = refusal(name, true); refused != S_OK) return refused;
        if (!isName(newName)) return STG_E_INVALIDNAME;
        const auto member = element_->find(name);
        if (member == element_->members.end()) return STG_E_FILENOTFOUND;
        if (const auto other = element_->find(newName); other != element_->members.end() && other != member)
            return STG_E_FILEALREADYEXISTS;
        return withinMemory([&] {
            element_->rename(member, newName);
            document_->changed();
            return S_OK;
        });
    }

    HRESULT CopyTo(IStorage* target) override {
        auto& other = static_cast<Storage&>(*target);   // there is no other kind
        if (element_->isRemoved || other.element_->isRemoved) return STG_E_REVERTED;
        if (!other.isWritable_) return STG_E_ACCESSDENIED;
        return withinMemory([&] {
            // All copies first: the target may lie within this storage, and a failure leaves it as it was.
            std::vector<std::shared_ptr<Element>> copies;
            for (const auto& member : element_->members) {
                copies.push_back(member->copyAt(other.element_->depth + 1));
                if (!copies.back()) return STG_E_MEDIUMFULL;
            }
            for (auto& copy : copies) {
                const auto old = other.element_->find(copy->name);
                if (old != other.element_->members.end()) other.element_->remove(old);
                other.element_->add(std::move(copy));
            }
            other.element_->classId = element_->classId;
            other.document_->changed();
            return S_OK;
        });
    }

    HRESULT IsFile() override { return element_ == document_->root() && !document_->isInMemory() ? S_OK : S_FALSE; }

private:
    HRESULT refusal(const char16_t* name, bool toWrite) const {
        if (element_->isRemoved) return STG_E_REVERTED;
        if (!isName(name)) return STG_E_INVALIDNAME;
        return toWrite && !isWritable_ ? STG_E_ACCESSDENIED : S_OK;
    }

    template <class Interface>
    HRESULT make(const char16_t* name, uint32_t mode, Interface** out) {
        *out = nullptr;
        if (HRESULT refused = refusal(name, true); refused != S_OK) return refused;
        auto old = element_->find(name);
        const bool replaces = old != element_->members.end();
        if (replaces && !(mode & STGM_CREATE)) return STG_E_FILEALREADYEXISTS;
        if (element_->depth == deepest_storage) return STG_E_MEDIUMFULL;
        return withinMemory([&] {
            auto member = std::make_shared<Element>();
            member->name = name;
            member->isStorage = std::is_same_v<Interface, IStorage>;
            member->depth = element_->depth + 1;
            if (replaces) element_->remove(old);
            document_->changed();
            element_->add(member);
            handOut(member, mode, out);
            return S_OK;
        });
    }

    template <class Interface>
    HRESULT open(const char16_t* name, uint32_t mode, Interface** out) {
        *out = nullptr;
        if (HRESULT refused = refusal(name, writes(mode)); refused != S_OK) return refused;
        auto member = element_->find(name);
        if (member == element_->members.end() || (*member)->isStorage != std::is_same_v<Interface, IStorage>)
            return STG_E_FILENOTFOUND;
        if ((*member)->isOpen) return STG_E_ACCESSDENIED;
        return withinMemory([&] {
            handOut(*member, mode, out);
            return S_OK;
        });
    }

    void handOut(const std::shared_ptr<Element>& element, uint32_t mode, IStream** out) {
        *out = new Stream(document_, element, mode);
    }
    void handOut(const std::shared_ptr<Element>& element, uint32_t mode, IStorage** out) {
        *out = new Storage(document_, element, mode);
    }

    std::shared_ptr<Document> document_;
    std::shared_ptr<Element> element_;
    bool isWritable_;
};

template <class Begin>
HRESULT openDocument(uint32_t mode, IStorage** out, Begin begin) {
    *out = nullptr;
    return withinMemory([&] {
        auto document = std::make_shared<Document>(mode);
        const HRESULT result = begin(*document);
        if (result == S_OK) *out = new Storage(document, document->root(), mode);
        return result;
    });
}

}   // namespace

}   // namespace compound

HRESULT StgCreateDocfile(const char16_t* path, uint32_t mode, IStorage** out) {
    return compound::openDocument(
        mode, out, [&](compound::Document& document) { return document.create(path, (mode & STGM_CREATE) != 0); });
}

HRESULT StgOpenStorage(const char16_t* path, uint32_t mode, IStorage** out) {
    return compound::openDocument(mode, out, [&](compound::Document& document) { return document.open(path); });
}

HRESULT CreateStreamOnMemory(IStream** out) {
    *out = nullptr;
    return withinMemory([&] {
        *out = new compound::Stream(nullptr, std::make_shared<compound::Element>(), STGM_READWRITE);
        return S_OK;
    });
}

HRESULT StgOpenStorageOnBytes(const void* bytes, uint32_t size, IStorage** out) {
    return compound::openDocument(STGM_READWRITE, out,
                                  [&](compound::Document& document) { return document.openBytes(bytes, size); });
}

HRESULT StgWriteToGlobal(IStorage* storage, HGLOBAL* out) {
    *out = 0;
    return withinMemory([&] {
        auto document = std::make_shared<compound::Document>(STGM_READWRITE);
        const Counted<IStorage> copy(new compound::Storage(document, document->root(), STGM_READWRITE));
        copy->Release();   // the maker's reference
        const HRESULT result = storage->CopyTo(copy.get());
        return result == S_OK ? document->writeBytes(out) : result;
    });
}
