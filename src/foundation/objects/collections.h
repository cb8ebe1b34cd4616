// Containers of reference-counted objects: a vector, an enumerator, a list and a dictionary.
//
// Each element gains one reference while it is held. A dictionary has two faces, one for keys that are
// numbers and one for texts; its order of enumeration follows its hash and is visible in saved files.

#pragma once

#include "foundation/objects/string.h"

// Declares the interfaces through which callers use the containers, the ids they answer to and the
// factories that make them. A factory gives the first pointer, and calls such as GetEnumerator,
// LookupAll, GetKeys and GetValues lead from there to an enumerator over the elements. Methods
// report by HRESULT and hand results out through pointers, so a success code other than S_OK can
// carry a meaning of its own.
inline constexpr GUID IID_IDynamicVector = {
    0x7c1f4a20, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x02}};
inline constexpr GUID IID_IEnumerable = {0x7c1f4a21, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x02}};
inline constexpr GUID IID_IDictionary = {0x7c1f4a22, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x02}};
inline constexpr GUID IID_IStringDictionary = {
    0x7c1f4a23, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x02}};

// Positive as a signed number, so a test for `result < 0` lets it pass. Whoever needs an object
// from the slot has to compare with this value as well.
inline constexpr HRESULT vector_slot_empty = 0x00042CB1;   // a success: the slot holds nothing

// Shares its id with IEnumerable, so the id alone does not tell which of the two method tables
// stands behind a pointer. The caller must know that from where the pointer came.
class IUnknownEnumerator : public IUnknown {   // answers IID_IEnumerable
public:
    static constexpr GUID id = IID_IEnumerable;
    // S_FALSE counts as a success, so a loop that stops only on negative results would not notice
    // the end.
    virtual HRESULT Next(uint32_t count, IUnknown** out, uint32_t* fetched) = 0;   // S_FALSE at the end
    virtual HRESULT Skip(uint32_t count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IUnknownEnumerator** out) = 0;
};

class IDynamicVector : public IUnknown {
public:
    static constexpr GUID id = IID_IDynamicVector;
    virtual HRESULT GetSize(uint32_t* out) = 0;
    virtual HRESULT SetSize(uint32_t size) = 0;
    virtual HRESULT GetAt(uint32_t index, IUnknown** out) = 0;
    virtual HRESULT SetAt(uint32_t index, IUnknown* element) = 0;
    virtual HRESULT IsEmpty(int32_t* out) = 0;
    virtual HRESULT Clone(IDynamicVector** out) = 0;
};

class IEnumerable : public IUnknown {
public:
    static constexpr GUID id = IID_IEnumerable;
    virtual HRESULT AddHead(IUnknown* element) = 0;
    virtual HRESULT AddTail(IUnknown* element) = 0;
    virtual HRESULT RemoveHead(IUnknown** out) = 0;
    virtual HRESULT RemoveTail(IUnknown** out) = 0;
    virtual HRESULT InsertAfter(IUnknown* existing, IUnknown* element) = 0;
    virtual HRESULT InsertBefore(IUnknown* existing, IUnknown* element) = 0;
    virtual HRESULT RemoveNext(IUnknown* existing, IUnknown** out) = 0;
    virtual HRESULT RemovePrevious(IUnknown* existing, IUnknown** out) = 0;
    virtual HRESULT Remove(IUnknown* element) = 0;
    virtual HRESULT Contains(IUnknown* element) = 0;
    virtual HRESULT GetEnumerator(IUnknownEnumerator** out) = 0;
    virtual HRESULT GetCount(uint32_t* out) = 0;
    virtual HRESULT IsEmpty(int32_t* out) = 0;
    virtual HRESULT Clear() = 0;
    virtual HRESULT Clone(IEnumerable** out) = 0;
};

class IDictionary : public IUnknown {   // keys are numbers
public:
    static constexpr GUID id = IID_IDictionary;
    virtual HRESULT Add(uint32_t key, IUnknown* value) = 0;
    // Takes out one entry at most: the first whose key matches and whose value is this very
    // pointer. If the same pair was added twice, one of the two stays. E_FAIL when nothing
    // matched.
    virtual HRESULT Remove(uint32_t key, IUnknown* value) = 0;
    virtual HRESULT RemoveAll(uint32_t key) = 0;
    virtual HRESULT Lookup(uint32_t key, IUnknown** out) = 0;
    virtual HRESULT LookupAll(uint32_t key, IUnknownEnumerator** out) = 0;
    // Numbers come out as decimal texts, 42 as "42", so a number and a text of the same digits
    // look alike here. A key that was added twice appears twice.
    virtual HRESULT GetKeys(IUnknownEnumerator** out) = 0;   // as IString objects
    virtual HRESULT GetValues(IUnknownEnumerator** out) = 0;
    virtual HRESULT GetCount(uint32_t* out) = 0;
    virtual HRESULT IsEmpty(int32_t* out) = 0;
    virtual HRESULT Clear() = 0;
    virtual HRESULT Clone(IDictionary** out) = 0;
    // S_OK when at least one bit of the mask is set in the flags, E_FAIL otherwise, and so also
    // for a mask of 0.
    virtual HRESULT HasFlags(uint32_t mask) = 0;
};

// GetValues stands before GetKeys here but after it in IDictionary. The order of declaration is
// the order of the method table that callers are compiled against, so the two must not be brought
// into line.
class IStringDictionary : public IUnknown {
public:
    static constexpr GUID id = IID_IStringDictionary;
    virtual HRESULT Add(IString* key, IUnknown* value) = 0;   // a second entry of the same key is kept beside the first
    virtual HRESULT Remove(IString* key, IUnknown* value) = 0;
    virtual HRESULT RemoveAll(IString* key) = 0;
    // Finds the same entries as Lookup does, without an IString having to be made for the
    // question.
    virtual HRESULT LookupText(const char* key, IUnknown** out) = 0;
    virtual HRESULT LookupAllText(const char* key, IUnknownEnumerator** out) = 0;
    virtual HRESULT Lookup(IString* key, IUnknown** out) = 0;
    virtual HRESULT LookupAll(IString* key, IUnknownEnumerator** out) = 0;
    virtual HRESULT GetValues(IUnknownEnumerator** out) = 0;
    virtual HRESULT GetKeys(IUnknownEnumerator** out) = 0;   // as IString objects
    virtual HRESULT GetCount(uint32_t* out) = 0;
    virtual HRESULT IsEmpty(int32_t* out) = 0;
    virtual HRESULT Clear() = 0;
    virtual HRESULT Clone(IStringDictionary** out) = 0;
    virtual HRESULT HasFlags(uint32_t mask) = 0;
};

// Bears on text keys alone, in their hash as well as in their comparison. It is fixed when the
// dictionary is made, because entries already filed would otherwise lie in the wrong buckets.
inline constexpr uint32_t dictionary_ignores_case = 1;

KZ_API HRESULT CreateDynamicVector(IDynamicVector** out);
KZ_API HRESULT CreateDynamicVectorWithSize(uint32_t size, IDynamicVector** out);
KZ_API HRESULT CreateDynamicVectorFromArray(IUnknown** elements, uint32_t count, uint32_t size, IDynamicVector** out);
KZ_API HRESULT CreateEnumUnknown(IUnknown** elements, uint32_t count, uint32_t start, IUnknownEnumerator** out);
KZ_API HRESULT CreateList(IEnumerable** out);
KZ_API HRESULT CreateListFromArray(IUnknown** elements, uint32_t count, IEnumerable** out);
KZ_API HRESULT CreateStringDictionary(IStringDictionary** out);
KZ_API HRESULT CreateStringDictionaryWithSize(uint32_t size, IStringDictionary** out);
// The size is the number of entries expected, not a limit: it fixes the number of buckets for
// good, and more entries only make longer chains. Another size also means another order of
// enumeration.
KZ_API HRESULT CreateStringDictionaryWithFlags(uint32_t size, uint32_t flags, IStringDictionary** out);
KZ_API HRESULT CreateUlongDictionary(IDictionary** out);
KZ_API HRESULT CreateUlongDictionaryWithSize(uint32_t size, IDictionary** out);
KZ_API HRESULT CreateUlongDictionaryWithFlags(uint32_t size, uint32_t flags, IDictionary** out);
