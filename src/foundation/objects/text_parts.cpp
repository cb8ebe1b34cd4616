/*
 * Joins views into newly allocated arrays, and reads, cuts, searches and trims texts that its
 * callers hold. The views own nothing, so their bytes must live until the result has been used or
 * copied; a joined array no longer depends on its parts. Operations that may stand on the NUL read
 * past the end of the view, and so need a view of a whole text.
 */
#include "foundation/objects/text_parts.h"

#include <algorithm>

#include "foundation/text/multibyte.h"

using namespace objects;

namespace {

// The last `zeros` bytes are counted but not written, so the NUL of `joinText` relies on HeapArray
// handing out zeroed memory.
HeapArray<char> join(std::initializer_list<std::string_view> parts, uint32_t zeros) {
    // Adding in 64 bits keeps the sum from wrapping before it is compared with the limit.
    uint64_t size = zeros;
    for (std::string_view part : parts) size += part.size();
    if (size > INT32_MAX) return {};
    HeapArray<char> joined(static_cast<uint32_t>(size));
    if (!joined) return {};
    char* end = joined.data();
    for (std::string_view part : parts) end = std::copy(part.begin(), part.end(), end);
    return joined;
}

}   // namespace

HeapArray<char> objects::joinBytes(std::initializer_list<std::string_view> parts) {
    return join(parts, 0);
}

HeapArray<char> objects::joinText(std::initializer_list<std::string_view> parts) {
    return join(parts, 1);
}

std::string_view objects::beforeNul(std::string_view bytes) {
    // Without a NUL, `find` gives npos and the whole view is returned.
    return bytes.substr(0, bytes.find('\0'));
}

// The view points into the string's own text and is good only as long as that is. When `GetText`
// fails, it is empty.
HRESULT objects::textOf(IString* string, std::string_view* out) {
    if (!string) return E_INVALIDARG;
    const char* text = nullptr;
    HRESULT result = string->GetText(&text);
    *out = result >= 0 && text ? text : "";
    return result;
}

HRESULT objects::characterAt(std::string_view text, uint32_t index, uint8_t* out) {
    // An index equal to the size reads the NUL behind the view, hence `data()` below.
    if (!out || index > text.size()) return E_INVALIDARG;
    *out = static_cast<uint8_t>(text.data()[index]);
    return S_OK;
}

HRESULT objects::substring(std::string_view text, uint32_t start, uint32_t count, IString** out) {
    // Start may even be the length that counts the NUL: for "abc", 3 and 4 give an empty string,
    // and 5 is refused.
    if (start > text.size() + 1) return E_INVALIDARG;
    return createString({beforeNul(text.substr(std::min<size_t>(start, text.size()), count))}, out);
}

HRESULT objects::findText(std::string_view text, uint32_t start, IString* pattern, int32_t* out) {
    if (!out || start > text.size()) return E_INVALIDARG;
    std::string_view wanted;
    HRESULT result = textOf(pattern, &wanted);
    if (result < 0) return result;
    // The search begins at `start`, but the result counts from the beginning of the text. A miss
    // stores 0 too, so only the return value tells it from a match at 0.
    const char* found = fjstrstr(text.data() + start, wanted.data());
    *out = found ? static_cast<int32_t>(found - text.data()) : 0;
    return found ? S_OK : E_FAIL;
}

// Returns a part of the same bytes. With 'x', "xxaxx" becomes "axx" in mode -1 and "a" in mode 0;
// a mode other than the three changes nothing.
std::string_view objects::trimmed(std::string_view text, char character, int32_t mode) {
    if (mode == -1 || mode == 0)
        while (!text.empty() && text.front() == character) text.remove_prefix(1);
    if (mode == 1 || mode == 0)
        while (!text.empty() && text.back() == character) text.remove_suffix(1);
    return text;
}
