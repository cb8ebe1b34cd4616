// Texts, lists of texts, and bytes, as objects of the native interface.

#include <cstring>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/text/multibyte.h"
#include "native/lists.h"
#include "native/object.h"

using namespace native;

namespace {

// The memory of a text object that has ended, for the thread's next one: most of them live as long as a call.
struct SpareText {
    // Holds one block at most. `operator new` empties it, so a second text made while the first
    // still lives gets memory from the heap.
    void* block = nullptr;
    bool isKept = true;   // until the thread ends

    ~SpareText() {
        ::operator delete(block);
        isKept = false;
    }
};
// With this model the address is a fixed offset from the thread's pointer and needs no call to
// find. The library then uses the thread storage set aside at load time, so the variable has to
// stay small.
thread_local SpareText spareText __attribute__((tls_model("initial-exec")));

// `text_` is null for a null text, which differs from an empty one: that has `text_` set and a
// length of 0.
class Text final : public Object<Text, IKZIString> {
public:
    explicit Text(const char* text) {
        if (text) set(text);
    }
    explicit Text(std::string_view text) { set(text); }

    // The class is final, so each block has the same size and the spare one fits whatever text
    // comes next.
    static void* operator new(size_t size) {
        void* spare = std::exchange(spareText.block, nullptr);
        return spare ? spare : ::operator new(size);
    }
    static void operator delete(void* block) {
        // The block that ends becomes the spare one and the former spare is freed below. If there
        // was none, the swap leaves null and nothing is freed.
        if (spareText.isKept) std::swap(block, spareText.block);
        if (block) ::operator delete(block);
    }

    int32_t GetText(const char** out) override { return answer(text_, out); }
    int32_t GetLength(int32_t* out) override { return answer(length_, out); }
    int32_t GetChar(uint32_t position, char* out) override {
        // The closing 0 can't be read: of "abc", positions 0 to 2 succeed and 3 fails. A null text
        // has length 0 and fails for each position.
        return position < length_ ? answer(text_[position], out) : KZRESULT_FAIL;
    }

    int32_t Append(IKZIString* other) override {
        const char* text = nullptr;
        // Nothing to append counts as success, and so does a null or empty other text. A null text
        // can be appended to and stops being null, unlike in `Insert`.
        if (!other) return 0;
        if (other->GetText(&text) < 0) return KZRESULT_FAIL;
        return attempt([&] {
            if (text && *text) set(std::string(view()) + text);   // the other one may be this one
            return 0;
        });
    }
    int32_t Insert(int32_t position, IKZIString* other) override {
        const char* text = nullptr;
        if (!text_) return KZRESULT_FAIL;
        if (!other) return 0;
        if (other->GetText(&text) < 0) return KZRESULT_FAIL;
        if (!text || !*text) return 0;
        // The position must be that of a character there is: "abc" takes 0 to 2. This comes after
        // the test for an empty insertion, which succeeds at any position.
        if (position < 0 || static_cast<size_t>(position) >= length_) return KZRESULT_FAIL;
        return attempt([&] {
            set(std::string(view()).insert(static_cast<size_t>(position), text));
            return 0;
        });
    }
    int32_t Substring(int32_t start, int32_t end, IKZIString** out) override {
        if (!text_ || start < 0 || start >= end || static_cast<size_t>(end) >= length_) return KZRESULT_FAIL;
        return attempt([&] {
            // `end` is exclusive: of "abcdef", 1 and 3 give "bc". The new text copies its part, so
            // it may outlive this one.
            return create<Text>(out, view().substr(static_cast<size_t>(start), static_cast<size_t>(end - start)));
        });
    }
    int32_t Clone(IKZIString** out) override { return CreateKZIString(text_, out); }
    int32_t IsNull(int32_t* out) override { return answer(!text_, out); }
    int32_t Compare(IKZIString* other, int32_t* out) override {
        const char* text = textOf(other);
        if (!text_ || !text) return KZRESULT_FAIL;
        const int32_t order = text::compareText(text_, text);
        // Only the sign of the order is told: 7 becomes 1, and -3 becomes -1.
        return answer((order > 0) - (order < 0), out);
    }

private:
    std::string_view view() const { return {text_ ? text_ : "", length_}; }
    void set(std::string_view text) {   // which isn't a part of this one
        // One byte is for the closing 0: 39 characters still fit in `few_`, 40 get a block of 41.
        // Allocating comes first, so a throw leaves the old text whole.
        std::unique_ptr<char[]> block(text.size() < sizeof few_ ? nullptr : new char[text.size() + 1]);
        char* const to = block ? block.get() : few_;
        std::memcpy(to, text.data(), text.size());
        to[text.size()] = 0;
        // This frees the former long text, also when the new one is short and `block` is null.
        block_ = std::move(block);
        text_ = to;
        length_ = text.size();
    }

    const char* text_ = nullptr;
    size_t length_ = 0;
    std::unique_ptr<char[]> block_;   // of a long text
    // `text_` may point in here, so a text must not be copied or moved byte by byte.
    char few_[40];                    // a short one, which needs no memory of its own
};

// The record is that of cells with bytes. One more byte follows them, which is 0.
class Bytes final : public Object<Bytes, IKZIBlob, IKZIRawValue<IKZIBlob>> {
public:
    // Without a record the blob is null, and the getters of its length and data fail. A blob of
    // length 0 has a record.
    Bytes() = default;
    // The trailing `()` zeroes the block, which sets the last byte and also the content when
    // `bytes` is null. `size_t` keeps the sum from wrapping at a length near 2^32.
    Bytes(uint32_t length, const void* bytes) : record_(new uint8_t[size_t{length} + sizeof(OB_BLOB) + 1]()) {
        record()->length = length;
        if (bytes) std::memcpy(record()->bytes(), bytes, length);
    }

    int32_t GetLength(uint32_t* out) override { return record_ ? answer(record()->length, out) : KZRESULT_FAIL; }
    int32_t GetData(uint8_t** out) override { return record_ ? answer(record()->bytes(), out) : KZRESULT_FAIL; }

    int32_t Write(uint32_t offset, IKZIBlob* source) override {
        uint32_t length = 0;
        uint8_t* data = nullptr;
        if (!source || source->GetLength(&length) < 0 || source->GetData(&data) < 0) return KZRESULT_FAIL;
        // Writing never makes the blob longer: the whole source must fit behind the offset.
        if (!contains(offset, length)) return KZRESULT_FAIL;
        // The source may be this very blob, so the ranges can overlap.
        std::memmove(record()->bytes() + offset, data, length);
        return 0;
    }
    int32_t GetSubBlob(uint32_t offset, uint32_t length, IKZIBlob** out) override {
        return contains(offset, length) ? create<Bytes>(out, length, record()->bytes() + offset) : KZRESULT_FAIL;
    }
    int32_t Clone(IKZIBlob** out) override {
        return record_ ? create<Bytes>(out, record()->length, record()->bytes()) : create<Bytes>(out);
    }
    int32_t IsNull(int32_t* out) override { return answer(!record_, out); }
    int32_t GetRecordAddress(void** out) override { return answer(record_.get(), out); }

private:
    OB_BLOB* record() const { return reinterpret_cast<OB_BLOB*>(record_.get()); }
    bool contains(uint32_t offset, uint32_t length) const {
        // Subtracting avoids a wrap: with 10 bytes, offset 4 and length 0xFFFFFFFF, a sum would be
        // 3 and pass, while here the length is compared with 6.
        return record_ && offset <= record()->length && length <= record()->length - offset;
    }

    std::unique_ptr<uint8_t[]> record_;
};

}   // namespace

int32_t CreateKZIString(const char* text, IKZIString** out) {
    return create<Text>(out, text);
}

int32_t CreateKZIStringList(IKZIStringList** out) {
    return create<List<IKZIStringList, IKZIString>>(out);
}

int32_t CreateKZIBlob(int32_t length, const void* bytes, IKZIBlob** out) {
    // Null `bytes` with a length gives that many zeros.
    if (length >= 0) return create<Bytes>(out, static_cast<uint32_t>(length), bytes);
    if (out) *out = nullptr;
    return KZRESULT_FAIL;
}

int32_t CreateKZIBlobRuntime(const OB_BLOB* record, IKZIRawValue<IKZIBlob>** out) {
    // The bytes lie directly behind the record's head, hence `record + 1`. No record gives a null
    // blob.
    return record ? create<Bytes>(out, record->length, record + 1) : create<Bytes>(out);
}
