#include "velmorandine/utilities.h"

#include "foundation/objects/text_parts.h"
#include "foundation/text/multibyte.h"

using namespace objects;

namespace {

class StringObject final : public CountedObject<StringObject, IString, IReadableString> {
public:
    explicit StringObject(HeapArray<char> text) noexcept : text_(std::move(text)) {}

    static HRESULT create(HeapArray<char> text, IString** out) {
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        return text ? createObject<StringObject>(out, std::move(text)) : E_OUTOFMEMORY;
    }

    HRESULT Compare(IString* other, int32_t* out) override { return compareBy(text::compareText, other, out); }
    HRESULT CompareNoCase(IString* other, int32_t* out) override {
        return compareBy(text::compareTextNoCase, other, out);
    }

    HRESULT GetText(const char** out) override { return give(text_.data(), out); }

    HRESULT GetLength(int32_t* out) override { return give(text().size() + 1, out); }

    HRESULT GetCharAt(uint32_t index, uint8_t* out) override { return characterAt(text(), index, out); }

    HRESULT Substring(uint32_t start, uint32_t count, IString** out) override {
        return substring(text(), start, count, out);
    }

    HRESULT Concat(IString* other, IString** out) override {
        std::string_view end;
        HRESULT result = textOf(other, &end);
        return result < 0 ? result : createString({text(), end}, out);
    }

    HRESULT ToUpper(IString** out) override { return changed(text::upperText, out); }
    HRESULT ToLower(IString** out) override { return changed(text::lowerText, out); }

    HRESULT Trim(char character, int32_t mode, IString** out) override {
        return createString({trimmed(text(), character, mode)}, out);
    }

    HRESULT Find(uint32_t start, IString* pattern, int32_t* out) override {
        return findText(text(), start, pattern, out);
    }

    HRESULT GetBytes(IBlob** out) override { return CreateBlobFromBytes(text().data(), text().size() + 1, out); }

private:
    std::string_view text() const {
        return text_ ? std::string_view(text_.data(), text_.size() - 1) : std::string_view("");
    }

    HRESULT compareBy(int32_t (*compare)(const char*, const char*), IString* other, int32_t* out) {
        if (!out) return E_INVALIDARG;
        std::string_view theirs;
        HRESULT result = textOf(other, &theirs);
        if (result >= 0) *out = signOf(compare(text().data(), theirs.data()));
        return result;
    }

    HRESULT changed(char* (*change)(char*), IString** out) {
        HeapArray<char> copy = joinText({text()});
        if (copy) change(copy.data());
        return create(std::move(copy), out);
    }

    HeapArray<char> text_;   // with its NUL; false for a string made from no text
};

}   // namespace

HRESULT CreateString(const char* text, IString** out) {
    return text ? createString({text}, out) : createObject<StringObject>(out, HeapArray<char>());
}

HRESULT objects::createString(std::initializer_list<std::string_view> parts, IString** out) {
    return StringObject::create(joinText(parts), out);
}
