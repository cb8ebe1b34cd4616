// Storages as callers see them: they look up, make and destroy elements of the tree.

#include <type_traits>

#include "platform/compound.h"
#include "platform/compound/counted_object.h"
#include "platform/compound/document.h"
#include "platform/compound/format.h"
#include "platform/compound/result.h"
#include "platform/compound/stream.h"

using namespace platform;

namespace compound {

namespace {

bool isName(const char16_t* text) {
    if (!text) return false;
    const std::u16string_view name(text);
    return !name.empty() && name.size() <= most_name_units && name.find_first_of(u"/\\:!") == name.npos;
}

class Storage final : public CountedObject<IStorage> {
public:
    Storage(std::shared_ptr<Document> document, std::shared_ptr<Element> element, uint32_t mode)
        : document_(std::move(document)), element_(std::move(element)), isWritable_(writes(mode)) {
        element_->isOpen = true;
    }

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

private:
    ~Storage() { element_->isOpen = false; }
    void destroy() override { delete this; }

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
        *out = newStream(document_, element, mode);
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
