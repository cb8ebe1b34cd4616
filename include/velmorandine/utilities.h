// Utility objects: texts, numbers, dates, collections, logs, and the services that parts of a session share.
//
// Who owns what: an object that an operation or a factory stores in its last parameter has one reference, which the receiver gives
// back by `Release`; `GetGlobalLM` alone gives none. What is passed is borrowed, and a collection or context takes a reference of its
// own. Texts and bytes behind a plain pointer belong to the object that gave them. Results are negative when something failed.
//
// The objects of the native interface (objects.h) are others, with ids and results of their own.

#pragma once

#include "velmorandine/com.h"
#include "velmorandine/dates.h"
#include "velmorandine/decimals.h"
#include "velmorandine/export.h"

// ---- texts that never change

class IBlob;

inline constexpr GUID IID_IString = {0x7c1f4a10, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x01}};
inline constexpr GUID IID_IReadableString = {
    0x7c1f4a11, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x01}};
inline constexpr GUID IID_IPrintable = {0x7c1f4a12, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x01}};

class IString : public IUnknown {
public:
    static constexpr GUID id = IID_IString;
    virtual HRESULT Compare(IString* other, int32_t* out) = 0;   // -1, 0, 1 by bytes
    virtual HRESULT CompareNoCase(IString* other, int32_t* out) = 0;
    virtual HRESULT GetText(const char** out) = 0;   // the object's own text; null when made from none
    virtual HRESULT GetLength(int32_t* out) = 0;     // counts the NUL
    virtual HRESULT GetCharAt(uint32_t index, uint8_t* out) = 0;
    virtual HRESULT Substring(uint32_t start, uint32_t count, IString** out) = 0;
    virtual HRESULT Concat(IString* other, IString** out) = 0;
    virtual HRESULT ToUpper(IString** out) = 0;
    virtual HRESULT ToLower(IString** out) = 0;
    virtual HRESULT Trim(char character, int32_t mode, IString** out) = 0;   // -1 start, 0 both ends, 1 end
    virtual HRESULT Find(uint32_t start, IString* pattern, int32_t* out) = 0;
};

class IReadableString : public IUnknown {
public:
    static constexpr GUID id = IID_IReadableString;
    virtual HRESULT GetBytes(IBlob** out) = 0;   // with the NUL
};

class IPrintable : public IUnknown {
public:
    static constexpr GUID id = IID_IPrintable;
    virtual HRESULT ToString(IString** out) = 0;
};

KZ_API HRESULT CreateString(const char* text, IString** out);

// ---- texts that change in place, and give copies of themselves as strings or bytes
//
// A buffer also implements IReadableString and IPrintable. Positions and lengths count the NUL, as those of strings do.

inline constexpr GUID IID_IStringBuffer = {
    0x7c1f4a13, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x01}};

class IStringBuffer : public IUnknown {
public:
    static constexpr GUID id = IID_IStringBuffer;
    virtual HRESULT Clone(IStringBuffer** out) = 0;
    virtual HRESULT GetText(const char** out) = 0;   // the buffer's own text, valid until the next change
    virtual HRESULT GetLength(int32_t* out) = 0;
    virtual HRESULT Compare(IStringBuffer* other, int32_t* out) = 0;   // -1, 0, 1 by bytes
    virtual HRESULT CompareNoCase(IStringBuffer* other, int32_t* out) = 0;
    virtual HRESULT GetCharAt(uint32_t index, uint8_t* out) = 0;
    virtual HRESULT SetCharAt(uint32_t index, uint8_t character) = 0;   // never in place of the NUL
    virtual HRESULT Substring(uint32_t start, uint32_t count, IString** out) = 0;
    virtual HRESULT Append(IString* other) = 0;
    virtual HRESULT Insert(uint32_t position, IString* other) = 0;
    virtual HRESULT Delete(uint32_t start, uint32_t count) = 0;
    virtual HRESULT Replace(uint32_t start, uint32_t count, IString* other) = 0;
    virtual HRESULT ToUpper() = 0;
    virtual HRESULT ToLower() = 0;
    virtual HRESULT Trim(char character, int32_t mode) = 0;   // -1 start, 0 both ends, 1 end
    virtual HRESULT Find(uint32_t start, IString* pattern, int32_t* out) = 0;
    virtual HRESULT SetText(const char* text) = 0;
    virtual HRESULT Assign(IString* other) = 0;
};

KZ_API HRESULT CreateStringBuffer(IStringBuffer** out);
KZ_API HRESULT CreateStringBufferFromLPTSTR(const char* text, IStringBuffer** out);

// ---- exact decimals, and blocks of bytes. They never change
//
// Every operation gives a new object. Both classes also implement IPrintable. An operation that takes another
// decimal reads its value directly, so that one must come from the factories here as well.

inline constexpr GUID IID_IDecimal = {0x7c1f4a40, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x04}};
inline constexpr GUID IID_IBlob = {0x7c1f4a41, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x04}};

// What a decimal that cannot be represented is reported by, depending on the operation.
inline constexpr HRESULT decimal_product_failed =
    static_cast<HRESULT>(0x80042C40);                                             // round, truncate, abs, times, divide
inline constexpr HRESULT decimal_sum_failed = static_cast<HRESULT>(0x80042C41);   // negate, plus, minus, modulo, power

class IDecimal : public IUnknown {
public:
    static constexpr GUID id = IID_IDecimal;
    virtual HRESULT Compare(IDecimal* other, int32_t* out) = 0;   // -1, 0, 1
    virtual HRESULT ToDouble(double* out) = 0;
    virtual HRESULT Negate(IDecimal** out) = 0;
    virtual HRESULT Round(IDecimal** out, uint32_t digits) = 0;   // more than 18 digits count as 18
    virtual HRESULT Truncate(IDecimal** out, uint32_t digits) = 0;
    virtual HRESULT Abs(IDecimal** out) = 0;
    virtual HRESULT Precision(int32_t* out) = 0;   // digits after the point
    virtual HRESULT Add(IDecimal* other, IDecimal** out) = 0;
    virtual HRESULT Subtract(IDecimal* other, IDecimal** out) = 0;
    virtual HRESULT Multiply(IDecimal* other, IDecimal** out) = 0;
    virtual HRESULT Divide(IDecimal* other, IDecimal** out) = 0;
    virtual HRESULT Modulo(IDecimal* other, IDecimal** out) = 0;
    virtual HRESULT Power(IDecimal* other, IDecimal** out) = 0;
};

class IBlob : public IUnknown {
public:
    static constexpr GUID id = IID_IBlob;
    virtual HRESULT GetLength(int32_t* out) = 0;
    virtual HRESULT GetData(uint8_t** out) = 0;   // the object's own bytes; null when there are none
    virtual HRESULT Mid(uint32_t start, uint32_t count, IBlob** out) = 0;
    virtual HRESULT InsertBytes(uint32_t position, const void* bytes, uint32_t count, IBlob** out) = 0;
    virtual HRESULT InsertBlob(uint32_t position, IBlob* other, IBlob** out) = 0;
};

KZ_API HRESULT CreateDecimal(IDecimal** out);   // zero
KZ_API HRESULT CreateDecimalFromPSH_DEC(const SH_DEC* value, IDecimal** out);
KZ_API HRESULT CreateDecimalFromLong(int32_t value, IDecimal** out);
KZ_API HRESULT CreateDecimalFromDouble(double value, IDecimal** out);
KZ_API HRESULT CreateDecimalFromLPTSTR(const char* text, IDecimal** out);   // E_FAIL when the text is no number
KZ_API HRESULT CopyDecimalToPSH_DEC(IDecimal* decimal, SH_DEC* out);

KZ_API HRESULT CreateBlob(IBlob** out);
KZ_API HRESULT CreateBlobWithSize(uint32_t length, IBlob** out);   // the caller fills it through `GetData`
KZ_API HRESULT CreateBlobFromBytes(const void* bytes, uint32_t length, IBlob** out);
KZ_API HRESULT CreateBlobFromLPTSTR(const char* text, IBlob** out);   // without the NUL

// ---- dates and times, which never change
//
// One class implements IDateTime, IDate, ITime and IPrintable; the factories differ in how they read text and
// in the interface that they return. An operation that takes another of them reads its value directly, so that
// one must come from the factories here as well.

inline constexpr GUID IID_IDateTime = {0x7c1f4a50, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x05}};
inline constexpr GUID IID_IDate = {0x7c1f4a51, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x05}};
inline constexpr GUID IID_ITime = {0x7c1f4a52, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x05}};

inline constexpr int32_t unit_year = 0, unit_month = 1, unit_day = 2, unit_hour = 3, unit_minute = 4, unit_second = 5,
                         unit_microsecond = 6;

// `Difference` subtracts the one field of its unit and carries nothing from the others. `Add` fails with E_FAIL when
// the result has no place in the calendar; an unknown unit changes nothing.
class IDate;
class ITime;

class IDateTime : public IUnknown {
public:
    static constexpr GUID id = IID_IDateTime;
    virtual HRESULT Compare(IDateTime* other, int32_t* out) = 0;   // -1, 0, 1
    virtual HRESULT GetDate(IDate** out) = 0;                      // the same object
    virtual HRESULT GetTime(ITime** out) = 0;
    virtual HRESULT Difference(IDateTime* other, int32_t unit, int32_t* out) = 0;
    virtual HRESULT Add(int32_t unit, IDateTime** out, int32_t amount) = 0;
};

class IDate : public IUnknown {
public:
    static constexpr GUID id = IID_IDate;
    virtual HRESULT Compare(IDate* other, int32_t* out) = 0;
    virtual HRESULT Year(int32_t* out) = 0;
    virtual HRESULT Month(int32_t* out) = 0;   // 1 to 12
    virtual HRESULT Day(int32_t* out) = 0;
    virtual HRESULT DayOfWeek(int32_t* out) = 0;   // 1 Sunday to 7
    virtual HRESULT Difference(IDate* other, int32_t unit, int32_t* out) = 0;
    virtual HRESULT Add(int32_t unit, IDate** out, int32_t amount) = 0;
};

class ITime : public IUnknown {
public:
    static constexpr GUID id = IID_ITime;
    virtual HRESULT Compare(ITime* other, int32_t* out) = 0;
    virtual HRESULT Hour(int32_t* out) = 0;
    virtual HRESULT Minute(int32_t* out) = 0;
    virtual HRESULT Second(int32_t* out) = 0;
    virtual HRESULT Microsecond(int32_t* out) = 0;
    virtual HRESULT Difference(ITime* other, int32_t unit, int32_t* out) = 0;
    virtual HRESULT Add(int32_t unit, ITime** out, int32_t amount) = 0;
};

// Text that does not parse gives E_FAIL and null.
KZ_API HRESULT CreateDateTimeFromLPTSTR(const char* text, IDateTime** out);
KZ_API HRESULT CreateDateTimeFromString(IString* text, IDateTime** out);
KZ_API HRESULT CreateDateTimeFromPSH_TIME(const SH_TIME* value, IDateTime** out);
KZ_API HRESULT CreateDateFromLPTSTR(const char* text, IDate** out);
KZ_API HRESULT CreateDateFromString(IString* text, IDate** out);
KZ_API HRESULT CreateDateFromPSH_TIME(const SH_TIME* value, IDate** out);
KZ_API HRESULT CreateTimeFromLPTSTR(const char* text, ITime** out);
KZ_API HRESULT CreateTimeFromString(IString* text, ITime** out);
KZ_API HRESULT CreateTimeFromPSH_TIME(const SH_TIME* value, ITime** out);

// The whole value, date and time. A null object copies nothing and is no failure.
KZ_API HRESULT CopyTimeToPSH_TIME(ITime* time, SH_TIME* out);
KZ_API HRESULT CopyDateToPSH_TIME(IDate* date, SH_TIME* out);
KZ_API HRESULT CopyDateTimeToPSH_TIME(IDateTime* value, SH_TIME* out);

// ---- containers of such objects: a vector, an enumerator, a list and a dictionary
//
// Each element gains one reference while it is held. A dictionary has two faces, one for keys that are
// numbers and one for texts; its order of enumeration follows its hash and is visible in saved files.

inline constexpr GUID IID_IDynamicVector = {
    0x7c1f4a20, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x02}};
inline constexpr GUID IID_IEnumerable = {0x7c1f4a21, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x02}};
inline constexpr GUID IID_IDictionary = {0x7c1f4a22, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x02}};
inline constexpr GUID IID_IStringDictionary = {
    0x7c1f4a23, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x02}};

inline constexpr HRESULT vector_slot_empty = 0x00042CB1;   // a success: the slot holds nothing

class IUnknownEnumerator : public IUnknown {   // answers IID_IEnumerable
public:
    static constexpr GUID id = IID_IEnumerable;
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
    virtual HRESULT Remove(uint32_t key, IUnknown* value) = 0;
    virtual HRESULT RemoveAll(uint32_t key) = 0;
    virtual HRESULT Lookup(uint32_t key, IUnknown** out) = 0;
    virtual HRESULT LookupAll(uint32_t key, IUnknownEnumerator** out) = 0;
    virtual HRESULT GetKeys(IUnknownEnumerator** out) = 0;   // as IString objects
    virtual HRESULT GetValues(IUnknownEnumerator** out) = 0;
    virtual HRESULT GetCount(uint32_t* out) = 0;
    virtual HRESULT IsEmpty(int32_t* out) = 0;
    virtual HRESULT Clear() = 0;
    virtual HRESULT Clone(IDictionary** out) = 0;
    virtual HRESULT HasFlags(uint32_t mask) = 0;
};

class IStringDictionary : public IUnknown {
public:
    static constexpr GUID id = IID_IStringDictionary;
    virtual HRESULT Add(IString* key, IUnknown* value) = 0;   // a second entry of the same key is kept beside the first
    virtual HRESULT Remove(IString* key, IUnknown* value) = 0;
    virtual HRESULT RemoveAll(IString* key) = 0;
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

inline constexpr uint32_t dictionary_ignores_case = 1;

KZ_API HRESULT CreateDynamicVector(IDynamicVector** out);
KZ_API HRESULT CreateDynamicVectorWithSize(uint32_t size, IDynamicVector** out);
KZ_API HRESULT CreateDynamicVectorFromArray(IUnknown** elements, uint32_t count, uint32_t size, IDynamicVector** out);
KZ_API HRESULT CreateEnumUnknown(IUnknown** elements, uint32_t count, uint32_t start, IUnknownEnumerator** out);
KZ_API HRESULT CreateList(IEnumerable** out);
KZ_API HRESULT CreateListFromArray(IUnknown** elements, uint32_t count, IEnumerable** out);
KZ_API HRESULT CreateStringDictionary(IStringDictionary** out);
KZ_API HRESULT CreateStringDictionaryWithSize(uint32_t size, IStringDictionary** out);
KZ_API HRESULT CreateStringDictionaryWithFlags(uint32_t size, uint32_t flags, IStringDictionary** out);
KZ_API HRESULT CreateUlongDictionary(IDictionary** out);
KZ_API HRESULT CreateUlongDictionaryWithSize(uint32_t size, IDictionary** out);
KZ_API HRESULT CreateUlongDictionaryWithFlags(uint32_t size, uint32_t flags, IDictionary** out);

// ---- the developer trace switch, logs of numbered categories, and the logs of the process by name

inline constexpr GUID IID_ILog = {0x7c1f4a30, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x03}};
inline constexpr GUID IID_ILogManager = {0x7c1f4a31, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x03}};

class ILog : public IUnknown {
public:
    static constexpr GUID id = IID_ILog;
    virtual HRESULT Log(uint32_t category, const char* event, const char* function, const char* context,
                        const char* message) = 0;
    virtual HRESULT Indent() = 0;
    virtual HRESULT Outdent() = 0;
    virtual HRESULT SetIndent(uint32_t level, uint32_t* old) = 0;
    virtual HRESULT Enable(uint32_t category) = 0;
    virtual HRESULT Disable(uint32_t category) = 0;
    virtual HRESULT IsEnabled(uint32_t category, int32_t* out) = 0;
    virtual HRESULT ClearCategories() = 0;
};

class ILogManager : public IUnknown {
public:
    static constexpr GUID id = IID_ILogManager;
    virtual HRESULT AddLog(IString* name, ILog* log) = 0;
    virtual HRESULT RemoveLog(IString* name) = 0;
    virtual HRESULT GetLog(IString* name, ILog** out) = 0;
};

// The log "System Debug Log" hears what the system does while this is not 0, or a session is traced.
KZ_API uintptr_t SetKZDevDebugTrace(uintptr_t value);
KZ_API uintptr_t KZDevDbgTraceActive();
KZ_API HRESULT CreateDebugLog(const char* path, ILog** out);
KZ_API HRESULT CreateNTEventLog(const char* source, ILog** out);
KZ_API HRESULT CreateLogManager(ILogManager** out);
KZ_API HRESULT GetGlobalLM(ILogManager** out);   // adds no reference; callers release none

// ---- service contexts: where the parts of a session find shared services by interface id
//
// A context returns the services that it holds and passes every other request to its parent. Objects can ask to be
// told when it clears its services. Its operations take no lock; `Lock` and `Unlock` guard a sequence of them.

inline constexpr GUID IID_IServiceContext = {
    0x7c1f4a60, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x06}};
inline constexpr GUID IID_IServiceObserver = {
    0x7c1f4a61, 0x3d5b, 0x4e62, {0x9a, 0x01, 0x5b, 0x0e, 0x2d, 0x66, 0x10, 0x06}};

// What an object in a context's list has as its first operation of its own.
class IServiceObserver : public IUnknown {
public:
    static constexpr GUID id = IID_IServiceObserver;
    virtual HRESULT ServicesCleared() = 0;
};

class IServiceContext : public IUnknown {
public:
    static constexpr GUID id = IID_IServiceContext;
    virtual HRESULT GetService(const GUID& service, IUnknown** out) = 0;   // E_FAIL and null when nobody has it
    virtual HRESULT SetService(const GUID& service, IUnknown* object) = 0;
    virtual HRESULT RemoveService(const GUID& service) = 0;   // never the parent's
    virtual HRESULT ClearServices() = 0;                      // the listed objects stay listed
    virtual HRESULT AddObject(IServiceObserver* object) = 0;
    virtual HRESULT RemoveObject(IServiceObserver* object) = 0;
    virtual HRESULT Lock() = 0;
    virtual HRESULT Unlock() = 0;
    virtual HRESULT GetParent(IServiceContext** out) = 0;   // E_FAIL and null when there is none
};

KZ_API HRESULT KZ_CreateContext(IServiceContext** out);
KZ_API HRESULT KZ_CreateNestedContext(IServiceContext* parent, IServiceContext** out);   // the parent may be null
