// What the kinds of registries have in common.

#pragma once

#include <string>
#include <string_view>

#include "foundation/objects/text_parts.h"
#include "foundation/registries/registry.h"

namespace registries {

using objects::Counted;

// A name that a caller gives; null for a missing one.
inline const char* nameOf(IString* name) {
    std::string_view text;
    return objects::textOf(name, &text) < 0 ? nullptr : text.data();
}

inline HRESULT giveText(std::string_view text, IString** out) {
    return objects::createString({text}, out);
}

// A decimal number with blanks before it. What doesn't fit is the greatest or least one. `registry_no_number` when something
// follows; the number is given all the same.
HRESULT readNumber(const char* text, int32_t* out);

// Copies a value out, if it fits. `size` gets its size in any case.
HRESULT giveValue(const void* value, uint32_t length, void* data, uint32_t* size);

// Base of those that can only be read.
template <class Self>
class ReadOnly : public objects::CountedObject<Self, IRegistry> {
public:
    HRESULT CreateKey(IString*, uint32_t, IRegistry**) override { return E_NOTIMPL; }
    HRESULT DeleteKey(IString*) override { return E_NOTIMPL; }
    HRESULT SetString(IString*, IString*) override { return E_NOTIMPL; }
    HRESULT SetLong(IString*, int32_t) override { return E_NOTIMPL; }
    HRESULT SetValue(IString*, uint32_t, const void*, uint32_t) override { return E_NOTIMPL; }
    HRESULT DeleteValue(IString*) override { return E_NOTIMPL; }
};

}   // namespace registries
