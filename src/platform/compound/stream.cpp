#include "platform/compound/stream.h"

#include <algorithm>

#include "platform/compound/counted_object.h"
#include "platform/compound/format.h"
#include "platform/compound/result.h"

namespace compound {

namespace {

constexpr uint32_t access_bits = STGM_WRITE | STGM_READWRITE;

class Stream final : public CountedObject<IStream> {
public:
    Stream(std::shared_ptr<Document> document, std::shared_ptr<Element> element, uint32_t mode)
        : document_(std::move(document)), element_(std::move(element)), access_(mode & access_bits) {
        element_->isOpen = true;
    }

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
        content().resize(static_cast<uint32_t>(size));
        if (document_) document_->changed();
        return S_OK;
    }

    HRESULT GetSize(uint64_t* size) override {
        *size = content().size();
        return element_->isRemoved ? STG_E_REVERTED : S_OK;
    }

private:
    ~Stream() { element_->isOpen = false; }
    void destroy() override { delete this; }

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

}   // namespace

IStream* newStream(std::shared_ptr<Document> document, std::shared_ptr<Element> element, uint32_t mode) {
    return new Stream(std::move(document), std::move(element), mode);
}

}   // namespace compound

HRESULT CreateStreamOnMemory(IStream** out) {
    *out = nullptr;
    return withinMemory([&] {
        *out = compound::newStream(nullptr, std::make_shared<compound::Element>(), STGM_READWRITE);
        return S_OK;
    });
}
