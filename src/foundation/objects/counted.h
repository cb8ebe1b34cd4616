// The frame of the objects that the library hands out, such as texts, lists and logs.
//
//     class Greeting final : public CountedObject<Greeting, IString, IPrintable> { ... };
//     KZ_API HRESULT CreateGreeting(IString** out) { return createObject<Greeting>(out); }
//
// An object is one heap block. What it needs besides is made before it and moved in, so that constructors cannot fail.

#pragma once

#include "foundation/objects/owned_memory.h"
#include "platform/counted.h"

namespace objects {

using platform::Counted;
using platform::query;

template <class Self, class... Interfaces>
class CountedObject : public platform::CountedObject<Self, Interfaces...> {
public:
    static void operator delete(void* block) { KzHeap_free(block); }   // it came from `heapNew`
};

// Answers a question whose result is a plain value.
template <class Value, class Result>
HRESULT give(Value value, Result* out) {
    if (!out) return E_INVALIDARG;
    *out = static_cast<Result>(value);
    return S_OK;
}

// Hands an object out with a reference for the receiver.
template <class Interface>
HRESULT handOut(Interface* object, Interface** out) {
    *out = Counted(object).detach();
    return S_OK;
}

// What every factory does in the end: makes the object and hands its one reference to the caller.
template <class Object, class Interface, class... Arguments>
HRESULT createObject(Interface** out, Arguments&&... arguments) {
    if (!out) return E_INVALIDARG;
    *out = heapNew<Object>(std::forward<Arguments>(arguments)...);
    return *out ? S_OK : E_OUTOFMEMORY;
}

}   // namespace objects
