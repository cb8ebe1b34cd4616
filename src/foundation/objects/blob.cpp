// A block of bytes that never changes.

#include "foundation/objects/text_parts.h"
#include "velmorandine/utilities.h"

using namespace objects;

namespace {

// Inserting and cutting build a new blob from copies, so a pointer from GetData stays valid as
// long as its blob lives. The pointer is not const, but the caller must neither write through it
// nor free it.
class Blob final : public CountedObject<Blob, IBlob, IPrintable> {
public:
    explicit Blob(HeapArray<char> bytes) noexcept : bytes_(std::move(bytes)) {}

    static HRESULT create(HeapArray<char> bytes, IBlob** out) {
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        // An array that tests false stands for a failed allocation, so callers can hand over the
        // result of joinBytes unchecked.
        return bytes ? createObject<Blob>(out, std::move(bytes)) : E_OUTOFMEMORY;
    }

    HRESULT GetLength(int32_t* out) override { return give(bytes_.size(), out); }

    HRESULT GetData(uint8_t** out) override {
        if (!out) return E_INVALIDARG;
        *out = bytes_.size() ? reinterpret_cast<uint8_t*>(bytes_.data()) : nullptr;
        return S_OK;
    }

    HRESULT Mid(uint32_t start, uint32_t count, IBlob** out) override {
        // substr would throw for a start past the end, while it shortens the count itself. Of 10
        // bytes, start 8 and count 5 give 2 bytes, and start 10 gives an empty blob.
        if (start > bytes_.size()) return E_INVALIDARG;
        return create(joinBytes({bytes().substr(start, count)}), out);
    }

    HRESULT InsertBytes(uint32_t position, const void* bytes, uint32_t count, IBlob** out) override {
        return bytes ? insert(position, {static_cast<const char*>(bytes), count}, out) : E_INVALIDARG;
    }

    HRESULT InsertBlob(uint32_t position, IBlob* other, IBlob** out) override {
        if (!other) return E_INVALIDARG;
        int32_t length = 0;
        uint8_t* data = nullptr;
        HRESULT result = other->GetLength(&length);
        if (result >= 0) result = other->GetData(&data);
        if (result < 0) return result;
        // The other blob may be a different implementation, so null data or a negative length
        // counts as empty.
        size_t count = data && length > 0 ? length : 0;
        return insert(position, {reinterpret_cast<const char*>(data), count}, out);
    }

    HRESULT ToString(IString** out) override { return createString({beforeNul(bytes())}, out); }

private:
    std::string_view bytes() const { return {bytes_.data(), bytes_.size()}; }

    // Inserting "XY" into "abcd" at position 2 gives "abXYcd". Position 4 appends, and 5 is
    // refused.
    HRESULT insert(uint32_t position, std::string_view middle, IBlob** out) {
        if (position > bytes_.size()) return E_INVALIDARG;
        return create(joinBytes({bytes().substr(0, position), middle, bytes().substr(position)}), out);
    }

    HeapArray<char> bytes_;
};

}   // namespace

HRESULT CreateBlob(IBlob** out) {
    return CreateBlobWithSize(0, out);
}

HRESULT CreateBlobWithSize(uint32_t length, IBlob** out) {
    return Blob::create(HeapArray<char>(length), out);
}

HRESULT CreateBlobFromBytes(const void* bytes, uint32_t length, IBlob** out) {
    // Null is accepted with length 0, unlike in InsertBytes, which refuses null whatever the
    // count.
    if (!bytes && length) return E_INVALIDARG;
    return Blob::create(joinBytes({{static_cast<const char*>(bytes), length}}), out);
}

HRESULT CreateBlobFromLPTSTR(const char* text, IBlob** out) {
    return text ? Blob::create(joinBytes({text}), out) : E_INVALIDARG;
}
