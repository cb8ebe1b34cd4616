// The objects of the native interface: what all have in common, and those for texts, bytes, dates, times and decimals.
//
// A program gets objects of the run time by factories, and through their interfaces it works with values, instances and sessions
// (native.h). Every operation and factory returns 0 or more when it was done, else KZRESULT_FAIL; `GetLong(&value) < 0` is the
// test. What fails changes nothing, and out-parameters stay as they were unless it says otherwise; a factory stores null.
//
// Who owns what:
//   - An object that is stored in an out-parameter comes with one reference, which the receiver gives back by `Release`. The
//     last one ends the object.
//   - An object that is passed is borrowed. Who keeps it takes a reference of his own.
//   - Texts and records behind a plain pointer belong to the object that gave them, and end or change with it. Texts that are
//     passed are copied.
//
// Objects are used on the thread of their session, and those here by one thread at a time.

#pragma once

#include <cstring>

#include "velmorandine/cells.h"
#include "velmorandine/export.h"

inline constexpr int32_t KZRESULT_FAIL = static_cast<int32_t>(0x80043C00);

// ---- the frame of all objects

struct KZIID {   // of an interface
    uint32_t Data1;
    uint16_t Data2;
    uint16_t Data3;
    uint8_t Data4[8];

    friend bool operator==(const KZIID& a, const KZIID& b) { return std::memcmp(&a, &b, sizeof a) == 0; }
};
static_assert(sizeof(KZIID) == 16);
struct KZCLSID : KZIID {};   // of a class of generators (generators.h)

namespace native_ids {

// Every kind of object has a number, and each role that it takes beside that (below) another one.
constexpr KZIID of(uint8_t kind, uint8_t role = 0) {
    return {0x4E1B7C20, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, role, kind}};
}

}   // namespace native_ids

// Programs may have interfaces of their own. An object of theirs answers its own id and that of KZIObject, and counts references.
class KZIObject {
public:
    static constexpr KZIID id = native_ids::of(0);
    // *out gets another interface of the same object, with a reference. What it doesn't have is KZRESULT_FAIL, and *out stays.
    virtual int32_t QueryInterface(const KZIID& id, void** out) = 0;
    virtual int32_t AddRef() = 0;    // the new count
    virtual int32_t Release() = 0;   // the new count; at 0 the object is gone

protected:
    ~KZIObject() = default;
};

// ---- roles: what several kinds of objects can do beside their own operations. Ask for `IKZIRawValue<IKZIDate>::id`, say

class IKZIString;
class IKZIBlob;

template <class Kind>
class IKZIBlobForm : public KZIObject {   // the record as bytes
public:
    static constexpr KZIID id = native_ids::of(Kind::id.Data4[7], 1);
    virtual int32_t ToBlob(IKZIBlob** out) = 0;      // an empty one without a value
    virtual int32_t FromBlob(IKZIBlob* bytes) = 0;   // too few bytes fail, more are left
};
template <class Kind>
class IKZITextForm : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(Kind::id.Data4[7], 2);
    virtual int32_t ToText(IKZIString** out) = 0;     // only date-times have one
    virtual int32_t FromText(IKZIString* text) = 0;   // as the person's country writes it
};
template <class Kind>
class IKZIRawValue : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(Kind::id.Data4[7], 3);
    virtual int32_t GetRecordAddress(
        void** out) = 0;   // an SH_TIME, SH_DEC or OB_BLOB, the object's; null without a value
};

// ---- texts, in UTF-8. Lengths and positions count bytes, from 0

class IKZIString : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(1);
    virtual int32_t GetText(const char** out) = 0;   // null without a text. Valid until this object ends or is changed
    virtual int32_t GetLength(int32_t* out) = 0;     // 0 without a text
    virtual int32_t GetChar(uint32_t position, char* out) = 0;
    virtual int32_t Append(IKZIString* text) = 0;                     // null changes nothing
    virtual int32_t Insert(int32_t position, IKZIString* text) = 0;   // before a byte that is there
    virtual int32_t Substring(int32_t start, int32_t end,
                              IKZIString** out) = 0;   // without `end`, which is inside the text
    virtual int32_t Clone(IKZIString** out) = 0;
    virtual int32_t IsNull(int32_t* out) = 0;                       // an empty text isn't
    virtual int32_t Compare(IKZIString* other, int32_t* out) = 0;   // -1, 0 or 1 by bytes
};
KZ_API int32_t CreateKZIString(const char* text /* may be null */, IKZIString** out);

// A list has a cursor, which `First` and `Last` set and the others move. `Add` takes a reference of its own.
class IKZIStringList : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(2);
    virtual int32_t Add(IKZIString* text) = 0;
    virtual int32_t Remove(IKZIString* text) = 0;   // this very object
    virtual int32_t GetCount(int32_t* out) = 0;
    // Null and KZRESULT_FAIL beyond the ends.
    virtual int32_t First(IKZIString** out) = 0;
    virtual int32_t Next(IKZIString** out) = 0;
    virtual int32_t Last(IKZIString** out) = 0;
    virtual int32_t Prev(IKZIString** out) = 0;
};
KZ_API int32_t CreateKZIStringList(IKZIStringList** out);

// ---- bytes

class IKZIBlob : public KZIObject {   // also IKZIRawValue
public:
    static constexpr KZIID id = native_ids::of(3);
    virtual int32_t GetLength(uint32_t* out) = 0;
    virtual int32_t GetData(uint8_t** out) = 0;   // the object's own bytes; one more follows, which is 0
    virtual int32_t Write(uint32_t offset, IKZIBlob* bytes) = 0;   // the length stays
    virtual int32_t GetSubBlob(uint32_t offset, uint32_t length, IKZIBlob** out) = 0;
    virtual int32_t Clone(IKZIBlob** out) = 0;
    virtual int32_t IsNull(int32_t* out) = 0;
};
KZ_API int32_t CreateKZIBlob(int32_t length, const void* bytes /* null: zeros */, IKZIBlob** out);
// These and all other factories for records copy them. A null record makes an object without a value.
KZ_API int32_t CreateKZIBlobRuntime(const OB_BLOB* record, IKZIRawValue<IKZIBlob>** out);

// ---- dates and times
//
// Their numbers are those of the record (dates.h): a year is counted from 1900, a month from 0, a day from 1. So
// 24 December 2026 is 126, 11, 24.

class IKZIDate : public KZIObject {   // also IKZIBlobForm, IKZITextForm and IKZIRawValue
public:
    static constexpr KZIID id = native_ids::of(4);
    virtual int32_t GetYear(int16_t* out) = 0;
    virtual int32_t GetMonth(int32_t* out) = 0;
    virtual int32_t GetDay(int32_t* out) = 0;
    virtual int32_t GetDayOfWeek(int32_t* out) = 0;                   // 0 Sunday
    virtual int32_t DaysBetween(IKZIDate* other, int32_t* out) = 0;   // from the other to this one
    virtual int32_t RelativeDate(int32_t days, IKZIDate** out) = 0;
    virtual int32_t Clone(IKZIDate** out) = 0;
    virtual int32_t IsNull(int32_t* out) = 0;
    virtual int32_t Compare(IKZIDate* other,
                            int32_t* out) = 0;   // how many years, else months, else days this one is later
};
// Of a date alone: the name of its weekday.
template <>
class IKZITextForm<IKZIDate> : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(4, 2);
    virtual int32_t ToText(IKZIString** out) = 0;   // fails
    virtual int32_t FromText(IKZIString* text) = 0;
    virtual int32_t DayName(IKZIString** out) = 0;
};

// Its blob form and its text form are operations of its own: asked for their ids, a time gives itself.
class IKZITime : public KZIObject {   // also IKZIRawValue
public:
    static constexpr KZIID id = native_ids::of(5);
    virtual int32_t GetHour(int32_t* out) = 0;
    virtual int32_t GetMinute(int32_t* out) = 0;
    virtual int32_t GetSecond(int32_t* out) = 0;
    virtual int32_t SecondsBetween(IKZITime* other, int32_t* out) = 0;   // from the other to this one
    virtual int32_t RelativeTime(int32_t seconds, IKZITime** out) = 0;   // never beyond the day
    virtual int32_t Clone(IKZITime** out) = 0;
    virtual int32_t IsNull(int32_t* out) = 0;
    virtual int32_t Compare(IKZITime* other, int32_t* out) = 0;
    virtual int32_t ToBlob(IKZIBlob** out) = 0;
    virtual int32_t FromBlob(IKZIBlob* bytes) = 0;
    virtual int32_t ToText(IKZIString** out) = 0;   // fails
    virtual int32_t FromText(IKZIString* text) = 0;
};

class IKZIDateTime : public KZIObject {   // also IKZIBlobForm, IKZITextForm and IKZIRawValue. Made from no text
public:
    static constexpr KZIID id = native_ids::of(6);
    virtual int32_t GetDate(IKZIDate** out) = 0;
    virtual int32_t GetTime(IKZITime** out) = 0;
    virtual int32_t Clone(IKZIDateTime** out) = 0;
    virtual int32_t IsNull(int32_t* out) = 0;
    virtual int32_t Compare(IKZIDateTime* other, int32_t* out) = 0;
};

KZ_API int32_t CreateKZIDate(int32_t year, int32_t month, int32_t day, IKZIDate** out);
KZ_API int32_t CreateKZIDateToday(IKZIDate** out);
KZ_API int32_t CreateKZITime(int32_t hour, int32_t minute, int32_t second, IKZITime** out);
KZ_API int32_t CreateKZITimeNow(IKZITime** out);
KZ_API int32_t CreateKZIDateTime(IKZIDate* date, IKZITime* time, IKZIDateTime** out);
KZ_API int32_t CreateKZIDateRuntime(const SH_TIME* record, IKZIRawValue<IKZIDate>** out);
KZ_API int32_t CreateKZITimeRuntime(const SH_TIME* record, IKZIRawValue<IKZITime>** out);
KZ_API int32_t CreateKZIDateTimeRuntime(const SH_TIME* record, IKZIRawValue<IKZIDateTime>** out);

// ---- decimals

class IKZIDecimal : public KZIObject {   // also IKZIBlobForm, IKZITextForm and IKZIRawValue
public:
    static constexpr KZIID id = native_ids::of(7);
    virtual int32_t Clone(IKZIDecimal** out) = 0;
    virtual int32_t IsNull(int32_t* out) = 0;
    virtual int32_t Compare(IKZIDecimal* other, int32_t* out) = 0;   // -1, 0 or 1
    virtual int32_t GetDouble(double* out) = 0;
    virtual int32_t SetDouble(double value) = 0;
};
KZ_API int32_t
CreateKZIDecimal(IKZIDecimal** out);   // without a value. A text that is no number makes it 0, and succeeds
KZ_API int32_t CreateKZIDecimalRuntime(const SH_DEC* record, IKZIRawValue<IKZIDecimal>** out);

// ---- ids as texts, such as "{4E1B7C20-93D5-4A6F-B208-5C71E63D0000}"

KZ_API int32_t KZUtil_StringForKZIID(const KZIID* id, IKZIString** out);
KZ_API int32_t KZUtil_StringForKZCLSID(const KZCLSID* id, IKZIString** out);
KZ_API int32_t KZUtil_KZIIDForString(IKZIString* text, KZIID* out);   // blanks may stand before it
KZ_API int32_t KZUtil_KZCLSIDForString(IKZIString* text, KZCLSID* out);
KZ_API int32_t KZUtil_IsEqualKZIID(const KZIID* a, const KZIID* b);   // 1 or 0
KZ_API int32_t KZUtil_IsEqualKZCLSID(const KZCLSID* a, const KZCLSID* b);
KZ_API int32_t KZUtil_CopyKZIID(KZIID* to, const KZIID* from);
KZ_API int32_t KZUtil_CopyKZCLSID(KZCLSID* to, const KZCLSID* from);

// ---- others

KZ_API int32_t KZUtil_DescriptionFor(int32_t result, IKZIString** out);   // "KZRESULT_FAIL"
// From "c:\a\x.kzl;d:\b\y.kzd" to the same files in one folder.
KZ_API int32_t KZUtil_ReplaceLibraryPathsIn(IKZIString* libraries, IKZIString* folder, IKZIString** out);
