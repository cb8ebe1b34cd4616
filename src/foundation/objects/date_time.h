// Dates and times as objects that never change.
//
// One class implements IDateTime, IDate, ITime and IPrintable; the factories differ in how they read text and
// in the interface that they return. An operation that takes another of them reads its value directly, so that
// one must come from the factories here as well.

#pragma once

#include "foundation/dates/datetime.h"
#include "foundation/objects/string.h"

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
