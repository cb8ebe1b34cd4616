// Every change but those of single characters builds a new text and then drops the old one, so a buffer
// stays as it was when memory runs out, and may be given a part of its own text.

#include "velmorandine/utilities.h"

#include <algorithm>

#include "foundation/objects/text_parts.h"
#include "foundation/text/multibyte.h"

using namespace objects;

namespace {

// Holds the text in one heap array that always ends in a NUL. `create` refuses a failed copy, and
// `replace` swaps in only arrays that were allocated, so `text_` has at least one byte and the
// methods needn't test for null.
class StringBuffer final : public CountedObject<StringBuffer, IStringBuffer, IReadableString, IPrintable> {
public:
    explicit StringBuffer(HeapArray<char> text) noexcept : text_(std::move(text)) {}

    static HRESULT create(std::string_view text, IStringBuffer** out) {
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        // Joining a single part is a copy with the NUL added, so even an empty text gets an array
        // of one byte.
        HeapArray<char> copy = joinText({text});
        return copy ? createObject<StringBuffer>(out, std::move(copy)) : E_OUTOFMEMORY;
    }

    HRESULT Clone(IStringBuffer** out) override { return create(text(), out); }

    HRESULT GetText(const char** out) override { return give(text_.data(), out); }

    // The array's size includes the NUL: "abc" gives 4.
    HRESULT GetLength(int32_t* out) override { return give(text_.size(), out); }

    HRESULT Compare(IStringBuffer* other, int32_t* out) override { return compareBy(text::compareText, other, out); }
    HRESULT CompareNoCase(IStringBuffer* other, int32_t* out) override {
        return compareBy(text::compareTextNoCase, other, out);
    }

    HRESULT GetCharAt(uint32_t index, uint8_t* out) override { return characterAt(text(), index, out); }

    HRESULT SetCharAt(uint32_t index, uint8_t character) override {
        // The view leaves out the NUL, so the last index accepted is that of the last character.
        // Zero is accepted as a character: the length then stays the same, but `ToString` ends the
        // text there.
        if (index >= text().size()) return E_INVALIDARG;
        text_[index] = static_cast<char>(character);
        return S_OK;
    }

    HRESULT Substring(uint32_t start, uint32_t count, IString** out) override {
        return substring(text(), start, count, out);
    }

    // The position just before the NUL, with nothing taken out, is the end of the text.
    HRESULT Append(IString* other) override { return Replace(text().size(), 0, other); }
    HRESULT Insert(uint32_t position, IString* other) override { return Replace(position, 0, other); }
    HRESULT Delete(uint32_t start, uint32_t count) override { return replace(start, count, ""); }

    // The argument is read first, so a null or failing string leaves the buffer untouched.
    HRESULT Replace(uint32_t start, uint32_t count, IString* other) override {
        std::string_view middle;
        HRESULT result = textOf(other, &middle);
        return result < 0 ? result : replace(start, count, middle);
    }

    HRESULT ToUpper() override {
        // The routine gets only an address, so the NUL has to tell it where the text ends.
        text::upperText(text_.data());
        return S_OK;
    }

    HRESULT ToLower() override {
        text::lowerText(text_.data());
        return S_OK;
    }

    // `trimmed` returns a view into the present text, which stays alive until `replace` has copied
    // from it.
    HRESULT Trim(char character, int32_t mode) override { return set(trimmed(text(), character, mode)); }

    HRESULT Find(uint32_t start, IString* pattern, int32_t* out) override {
        return findText(text(), start, pattern, out);
    }

    HRESULT SetText(const char* text) override { return text ? set(text) : E_INVALIDARG; }
    HRESULT Assign(IString* other) override { return Replace(0, text().size(), other); }

    // Hands over the NUL as well, while `ToString` stops before the first one.
    HRESULT GetBytes(IBlob** out) override { return CreateBlobFromBytes(text_.data(), text_.size(), out); }
    HRESULT ToString(IString** out) override { return createString({beforeNul(text())}, out); }

private:
    std::string_view text() const { return {text_.data(), text_.size() - 1}; }

    // The count covers any text, since `joinText` makes no array above INT32_MAX bytes; `replace`
    // cuts it down to the real length.
    HRESULT set(std::string_view text) { return replace(0, INT32_MAX, text); }

    // Joins what lies before `start`, the new middle and what lies after the part taken out. With
    // "abcdef", start 2, count 3 and middle "X", the parts are "ab", "X" and "f".
    HRESULT replace(uint32_t start, uint32_t count, std::string_view middle) {
        std::string_view old = text();
        // A start equal to the length is allowed and appends. A larger one would make the
        // subtraction below wrap.
        if (start > old.size()) return E_INVALIDARG;
        std::string_view end = old.substr(start + std::min<size_t>(count, old.size() - start));
        HeapArray<char> changed = joinText({old.substr(0, start), middle, end});
        if (!changed) return E_OUTOFMEMORY;
        // The old array ends here. `old`, `end` and perhaps `middle` point into it, so none of
        // them may be used after this line.
        text_ = std::move(changed);
        return S_OK;
    }

    // Reads the other buffer through its interface, so that may be any implementation. A null text
    // compares as empty, and `out` is written only when the other gave its text.
    HRESULT compareBy(int32_t (*compare)(const char*, const char*), IStringBuffer* other, int32_t* out) {
        if (!other || !out) return E_INVALIDARG;
        const char* theirs = nullptr;
        HRESULT result = other->GetText(&theirs);
        if (result >= 0) *out = signOf(compare(text_.data(), theirs ? theirs : ""));
        return result;
    }

    HeapArray<char> text_;   // with its NUL
};

}   // namespace

HRESULT CreateStringBuffer(IStringBuffer** out) {
    return StringBuffer::create("", out);
}

HRESULT CreateStringBufferFromLPTSTR(const char* text, IStringBuffer** out) {
    // The null check must come first, as a string_view can't be made from a null pointer.
    return text ? StringBuffer::create(text, out) : E_INVALIDARG;
}
