// What string objects, string buffers and blobs have in common: cutting and joining bytes.
//
// Every operation that yields a new text states it as a row of parts and has them joined in one step. A view
// of a whole text is followed by its NUL, so that `data()` can go to routines for such texts.

#pragma once

#include <initializer_list>
#include <string_view>

#include "foundation/objects/counted.h"
#include "velmorandine/utilities.h"

namespace objects {

// False when there is no memory, or more bytes than 31 bits count.
HeapArray<char> joinBytes(std::initializer_list<std::string_view> parts);
HeapArray<char> joinText(std::initializer_list<std::string_view> parts);   // with a NUL after the last part

// A new string of the joined parts, which hold no NUL.
HRESULT createString(std::initializer_list<std::string_view> parts, IString** out);

std::string_view beforeNul(std::string_view bytes);

// The text of an argument; a string made from none counts as empty. Fails for null and as `GetText` does.
HRESULT textOf(IString* string, std::string_view* out);

// The operations that strings and string buffers share. Positions may stand on the NUL, as lengths count it.
HRESULT characterAt(std::string_view text, uint32_t index, uint8_t* out);
HRESULT substring(std::string_view text, uint32_t start, uint32_t count, IString** out);
HRESULT findText(std::string_view text, uint32_t start, IString* pattern, int32_t* out);
std::string_view trimmed(std::string_view text, char character, int32_t mode);

inline int32_t signOf(int32_t difference) {
    return (difference > 0) - (difference < 0);
}

}   // namespace objects
