// Automation: objects of one program or module that another one drives by the names of their members.
//
// A script says `stock.NewObject("Shop.Stock")` and `stock.Price("apples")`. The registry tells which module has the class of that
// name; the module's `DllGetClassObject` gives a factory, the factory an object, and its `IDispatch` finds `Price` and calls it with
// values that say their type (VARIANT). A C++ program creates classes of scripts in the same way. To write an object or to call one,
// take what automation_objects.h makes of this.
//
// The interfaces are called by slot, and their order never changes. Failure is a negative result, and an out-parameter is null then.
// Who owns what:
//   - An object that is handed out comes with a reference for the receiver. One that is passed is borrowed.
//   - A text that is handed out is freed by the receiver with `SysFreeString`. One that is passed belongs to the caller.
//   - A VARIANT owns its text, object or array, and `VariantClear` frees it; with VT_BYREF it owns nothing.
//   - Arguments belong to the caller, but those with VT_BYREF are for writing: free what was there, then store.
//
// An object is used on the thread that made it. No exception may leave an operation; one that does counts as DISP_E_EXCEPTION.

#pragma once

#include "velmorandine/com.h"
#include "velmorandine/export.h"

// ---- results

inline constexpr HRESULT E_UNEXPECTED = static_cast<HRESULT>(0x8000FFFF);

inline constexpr HRESULT DISP_E_UNKNOWNINTERFACE = static_cast<HRESULT>(0x80020001);
inline constexpr HRESULT DISP_E_MEMBERNOTFOUND = static_cast<HRESULT>(0x80020003);
inline constexpr HRESULT DISP_E_PARAMNOTFOUND = static_cast<HRESULT>(0x80020004);
inline constexpr HRESULT DISP_E_TYPEMISMATCH = static_cast<HRESULT>(0x80020005);
inline constexpr HRESULT DISP_E_UNKNOWNNAME = static_cast<HRESULT>(0x80020006);
inline constexpr HRESULT DISP_E_NONAMEDARGS = static_cast<HRESULT>(0x80020007);
inline constexpr HRESULT DISP_E_BADVARTYPE = static_cast<HRESULT>(0x80020008);
inline constexpr HRESULT DISP_E_EXCEPTION = static_cast<HRESULT>(0x80020009);   // EXCEPINFO tells what happened
inline constexpr HRESULT DISP_E_OVERFLOW = static_cast<HRESULT>(0x8002000A);
inline constexpr HRESULT DISP_E_BADINDEX = static_cast<HRESULT>(0x8002000B);
inline constexpr HRESULT DISP_E_BADPARAMCOUNT = static_cast<HRESULT>(0x8002000E);
inline constexpr HRESULT DISP_E_PARAMNOTOPTIONAL = static_cast<HRESULT>(0x8002000F);

inline constexpr HRESULT TYPE_E_LIBNOTREGISTERED = static_cast<HRESULT>(0x8002801D);
inline constexpr HRESULT TYPE_E_ELEMENTNOTFOUND = static_cast<HRESULT>(0x8002802B);
inline constexpr HRESULT TYPE_E_CANTLOADLIBRARY = static_cast<HRESULT>(0x80029C4A);

inline constexpr HRESULT CLASS_E_NOAGGREGATION = static_cast<HRESULT>(0x80040110);
inline constexpr HRESULT CLASS_E_CLASSNOTAVAILABLE = static_cast<HRESULT>(0x80040111);
inline constexpr HRESULT REGDB_E_CLASSNOTREG = static_cast<HRESULT>(0x80040154);
inline constexpr HRESULT CO_E_CLASSSTRING = static_cast<HRESULT>(0x800401F3);   // no such class name, or no class id
inline constexpr HRESULT CO_E_DLLNOTFOUND =
    static_cast<HRESULT>(0x800401F8);   // the class is registered, its module isn't there
inline constexpr HRESULT MK_E_UNAVAILABLE = static_cast<HRESULT>(0x800401E3);   // no such object is running
inline constexpr HRESULT MK_E_SYNTAX = static_cast<HRESULT>(0x800401E4);        // the name is that of no file
inline constexpr HRESULT MK_E_CANTOPENFILE = static_cast<HRESULT>(0x800401EA);
inline constexpr HRESULT RPC_E_CALL_CANCELED = static_cast<HRESULT>(0x80010002);   // the caller didn't wait any longer
inline constexpr HRESULT RPC_E_SERVERCALL_RETRYLATER =
    static_cast<HRESULT>(0x8001010A);   // busy: the caller tries again
inline constexpr HRESULT RPC_E_SERVER_DIED = static_cast<HRESULT>(0x80010007);
inline constexpr HRESULT RPC_E_FAULT = static_cast<HRESULT>(0x80010104);

inline constexpr GUID IID_NULL = {};

namespace automation {

constexpr GUID interfaceId(uint32_t number) {
    return {number, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
}

}   // namespace automation

// ---- texts: UTF-16, with the length in bytes before it and a NUL behind it

using BSTR = char16_t*;
KZ_API BSTR SysAllocString(const char16_t* text);   // null for null, and without memory
KZ_API BSTR SysAllocStringLen(const char16_t* text /* null: all NUL */, uint32_t length);
KZ_API BSTR SysAllocStringUtf8(const char* text);   // as texts of scripts are
KZ_API void SysFreeString(BSTR text);
KZ_API uint32_t SysStringLen(BSTR text);   // in 16-bit units; 0 for null, which means the empty text
KZ_API uint32_t SysStringToUtf8(BSTR text, char* out,
                                uint32_t room);   // returns the length; a null `out` only measures

// ---- values

using VARTYPE = uint16_t;         // one of these, and a flag or two
enum AutomationType : VARTYPE {   // a `switch` over them names those that it forgets
    VT_EMPTY = 0,                 // no value yet
    VT_NULL = 1,
    VT_I2 = 2,
    VT_I4 = 3,
    VT_R4 = 4,
    VT_R8 = 5,
    VT_CY = 6,     // ten-thousandths
    VT_DATE = 7,   // days since 30 December 1899; the fraction counts forward, also before that date
    VT_BSTR = 8,
    VT_DISPATCH = 9,
    VT_ERROR = 10,   // with DISP_E_PARAMNOTFOUND: an argument that the caller left out
    VT_BOOL = 11,
    VT_VARIANT = 12,   // only with VT_BYREF, and as what an array holds
    VT_UNKNOWN = 13,
    VT_DECIMAL = 14,
    VT_I1 = 16,
    VT_UI1 = 17,
    VT_UI2 = 18,
    VT_UI4 = 19,
    VT_I8 = 20,
    VT_UI8 = 21,
    VT_INT = 22,    // 32 bits, as VT_I4
    VT_UINT = 23,   // 32 bits, as VT_UI4
    // Only in descriptions of members.
    VT_VOID = 24,
    VT_HRESULT = 25,
    VT_PTR = 26,
    VT_SAFEARRAY = 27,
    VT_CARRAY = 28,
    VT_USERDEFINED = 29,
    VT_LPSTR = 30,
    VT_LPWSTR = 31,
    VT_FILETIME = 64,
    VT_BLOB = 65,
    VT_STREAM = 66,
    VT_STORAGE = 67,
    VT_STREAMED_OBJECT = 68,
    VT_STORED_OBJECT = 69,
    VT_BLOB_OBJECT = 70,
    VT_CLSID = 72,
};
// With one of the above.
inline constexpr VARTYPE VT_ARRAY = 0x2000;
inline constexpr VARTYPE VT_BYREF = 0x4000;   // `reference` points at the value, which is the caller's
inline constexpr VARTYPE VT_TYPEMASK = 0x0FFF;

inline constexpr int16_t VARIANT_TRUE = -1;
inline constexpr int16_t VARIANT_FALSE = 0;

class IDispatch;
struct SAFEARRAY;

struct VARIANT {
    VARTYPE type;
    // Of VT_DECIMAL: `high` and `uint64` make a whole number of 96 bits, which is divided by 10 as often as `scale` says.
    uint8_t scale;
    uint8_t sign;   // 0x80 for a negative one
    uint32_t high;
    union {
        int8_t int8;
        uint8_t uint8;
        int16_t int16;
        uint16_t uint16;
        int32_t int32;
        uint32_t uint32;
        int64_t int64;
        uint64_t uint64;
        float real;
        double number;
        int64_t currency;
        double date;
        int16_t boolean;   // VARIANT_TRUE; any value but 0 counts as true
        HRESULT error;
        BSTR text;
        IUnknown* unknown;
        IDispatch* dispatch;
        SAFEARRAY* array;
        void* reference;    // with VT_BYREF
        VARIANT* variant;   // with VT_BYREF | VT_VARIANT, or VT_BYREF | VT_DECIMAL
    };
};
static_assert(sizeof(VARIANT) == 16);

KZ_API void VariantInit(VARIANT* value);       // VT_EMPTY; frees nothing
KZ_API HRESULT VariantClear(VARIANT* value);   // frees what it owns, and leaves VT_EMPTY
// The next three free what *out had, which may be the source itself. When they fail, it is as it was.
KZ_API HRESULT VariantCopy(VARIANT* out, const VARIANT* source);
KZ_API HRESULT VariantCopyInd(VARIANT* out, const VARIANT* source);   // what a VT_BYREF points at
// Stores a copy where a VT_BYREF points, converted to the type that is there. What was there is freed.
KZ_API HRESULT VariantPutInd(const VARIANT* reference, const VARIANT* value);
// To another type. Numbers are rounded to the nearest, halves to the even one, and what doesn't fit is DISP_E_OVERFLOW. Texts of
// numbers and dates have the same form on every machine: 1234.5, and 2026-12-24 18:30:00. An object is asked for its default value.
KZ_API HRESULT VariantChangeType(VARIANT* out, const VARIANT* source, VARTYPE type);

// ---- arrays
//
// Of values of one type, with bounds for each dimension; the first subscript varies fastest in memory. An array owns its texts,
// objects and VARIANTs. Functions check subscripts (DISP_E_BADINDEX) and sizes.

struct SAFEARRAYBOUND {
    uint32_t count;
    int32_t lower;
};

KZ_API SAFEARRAY* SafeArrayCreate(VARTYPE type, uint32_t dimensions,
                                  const SAFEARRAYBOUND* bounds);   // all empty; null: fails
KZ_API HRESULT SafeArrayDestroy(SAFEARRAY* array);                 // null is none
KZ_API HRESULT SafeArrayCopy(const SAFEARRAY* array, SAFEARRAY** out);
KZ_API uint32_t SafeArrayGetDim(const SAFEARRAY* array);
KZ_API HRESULT SafeArrayGetVartype(const SAFEARRAY* array, VARTYPE* out);
KZ_API uint32_t SafeArrayGetElemsize(const SAFEARRAY* array);
// Dimensions count from 1. The upper bound of an empty one is its lower one less 1.
KZ_API HRESULT SafeArrayGetLBound(const SAFEARRAY* array, uint32_t dimension, int32_t* out);
KZ_API HRESULT SafeArrayGetUBound(const SAFEARRAY* array, uint32_t dimension, int32_t* out);
// Copies the value into or out of *value, which has the type of the array: a BSTR, an int32_t, a VARIANT (also
// for VT_DECIMAL).
KZ_API HRESULT SafeArrayGetElement(const SAFEARRAY* array, const int32_t* subscripts, void* value);
KZ_API HRESULT SafeArrayPutElement(SAFEARRAY* array, const int32_t* subscripts, const void* value);
// All values, one after the other, for as long as the array lives.
KZ_API HRESULT SafeArrayAccessData(SAFEARRAY* array, void** out);

// ---- calls by name

using LCID = uint32_t;   // a language; whose names members have
inline constexpr LCID LOCALE_NEUTRAL = 0;
inline constexpr LCID LOCALE_USER_DEFAULT = 0x400;
inline constexpr LCID LOCALE_SYSTEM_DEFAULT = 0x800;

using DISPID = int32_t;                     // a member's number
inline constexpr DISPID DISPID_VALUE = 0;   // the member that stands for the object itself
inline constexpr DISPID DISPID_UNKNOWN = -1;
inline constexpr DISPID DISPID_PROPERTYPUT = -3;   // names the new value among the arguments
inline constexpr DISPID DISPID_NEWENUM = -4;

inline constexpr uint16_t DISPATCH_METHOD = 1;
inline constexpr uint16_t DISPATCH_PROPERTYGET = 2;   // with DISPATCH_METHOD: whichever it is
inline constexpr uint16_t DISPATCH_PROPERTYPUT = 4;
inline constexpr uint16_t DISPATCH_PROPERTYPUTREF = 8;   // the object itself, not its default value

struct DISPPARAMS {
    VARIANT* arguments;    // the last one first
    const DISPID* names;   // of the first `nameCount` of them: DISPID_PROPERTYPUT for a new value, which stands first
    uint32_t count;
    uint32_t nameCount;
};

struct EXCEPINFO {   // what went wrong in the called object. The texts are the caller's
    uint16_t code;   // a number of the object's own; 0 when `result` tells it
    BSTR source;
    BSTR description;
    BSTR helpFile;
    uint32_t helpContext;
    HRESULT result;
};

class ITypeInfo;

class IDispatch : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x00020400);
    virtual HRESULT GetTypeInfoCount(uint32_t* out) = 0;   // 1 when the next one works, else 0
    virtual HRESULT GetTypeInfo(uint32_t index, LCID language, ITypeInfo** out) = 0;
    // The first name is a member's, in any case; the others are those of its arguments. `reserved` is IID_NULL.
    virtual HRESULT GetIDsOfNames(const GUID& reserved, const char16_t* const* names, uint32_t count, LCID language,
                                  DISPID* out) = 0;
    // `result`, `exception` and `badArgument`, the position in `arguments->arguments`, may be null.
    virtual HRESULT Invoke(DISPID member, const GUID& reserved, LCID language, uint16_t flags, DISPPARAMS* arguments,
                           VARIANT* result, EXCEPINFO* exception, uint32_t* badArgument) = 0;
};

// ---- errors beside a result: what happened is kept for the thread until the next one, or until somebody takes it

class IErrorInfo : public IUnknown {
public:
    static constexpr GUID id = {0x1CF2B120, 0x547D, 0x101B, {0x8E, 0x65, 0x08, 0x00, 0x2B, 0x2B, 0xD1, 0x19}};
    virtual HRESULT GetGUID(GUID* out) = 0;
    virtual HRESULT GetSource(BSTR* out) = 0;
    virtual HRESULT GetDescription(BSTR* out) = 0;
    virtual HRESULT GetHelpFile(BSTR* out) = 0;
    virtual HRESULT GetHelpContext(uint32_t* out) = 0;
};
class ICreateErrorInfo : public IUnknown {   // the same object's, for who fills it
public:
    static constexpr GUID id = {0x22F03340, 0x547D, 0x101B, {0x8E, 0x65, 0x08, 0x00, 0x2B, 0x2B, 0xD1, 0x19}};
    virtual HRESULT SetGUID(const GUID& interface) = 0;
    virtual HRESULT SetSource(const char16_t* text) = 0;
    virtual HRESULT SetDescription(const char16_t* text) = 0;
    virtual HRESULT SetHelpFile(const char16_t* text) = 0;
    virtual HRESULT SetHelpContext(uint32_t context) = 0;
};
class ISupportErrorInfo : public IUnknown {   // tells that the object leaves such errors
public:
    static constexpr GUID id = {0xDF0B3D60, 0x548F, 0x101B, {0x8E, 0x65, 0x08, 0x00, 0x2B, 0x2B, 0xD1, 0x19}};
    virtual HRESULT InterfaceSupportsErrorInfo(const GUID& interface) = 0;
};

KZ_API HRESULT CreateErrorInfo(ICreateErrorInfo** out);
KZ_API HRESULT SetErrorInfo(IErrorInfo* error);   // null for none
KZ_API HRESULT GetErrorInfo(IErrorInfo** out);    // takes it; S_FALSE and null for none

// ---- descriptions of types. The records belong to the type information that gives them

enum TYPEKIND : int32_t {
    TKIND_ENUM = 0,
    TKIND_RECORD = 1,
    TKIND_MODULE = 2,
    TKIND_INTERFACE = 3,
    TKIND_DISPATCH = 4,
    TKIND_COCLASS = 5,
    TKIND_ALIAS = 6,
    TKIND_UNION = 7,
};

struct TYPEDESC {
    VARTYPE type = VT_VOID;
    const TYPEDESC* pointed = nullptr;   // with VT_PTR, VT_SAFEARRAY and VT_CARRAY: of what
    uint32_t reference = 0;              // with VT_USERDEFINED: for `GetRefTypeInfo`
};

inline constexpr uint16_t PARAMFLAG_FIN = 1;
inline constexpr uint16_t PARAMFLAG_FOUT = 2;
inline constexpr uint16_t PARAMFLAG_FRETVAL = 8;   // also of a result
inline constexpr uint16_t PARAMFLAG_FOPT = 16;

struct ELEMDESC {   // of a parameter, a result or a variable
    TYPEDESC type;
    uint16_t flags = 0;
};

inline constexpr uint16_t FUNCFLAG_FHIDDEN = 0x40;
inline constexpr uint16_t VARFLAG_FHIDDEN = 0x40;

struct FUNCDESC {
    DISPID member;
    uint16_t invokeKind;   // one of DISPATCH_…
    uint16_t flags;
    ELEMDESC result;
    const ELEMDESC* parameters;
    uint32_t parameterCount;
};
struct VARDESC {
    DISPID member;
    uint16_t flags;
    ELEMDESC element;
    int32_t value;   // of a member of an enumeration
};

inline constexpr int32_t IMPLTYPEFLAG_FDEFAULT = 1;
inline constexpr int32_t IMPLTYPEFLAG_FSOURCE = 2;   // events, which others implement

struct TYPEATTR {
    GUID guid;
    TYPEKIND kind;
    uint32_t functionCount;
    uint32_t variableCount;
    uint32_t implementedCount;   // the types that a class implements or an interface descends from
    ELEMDESC alias;              // of TKIND_ALIAS: what it stands for
};

class ITypeInfo : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x00020401);
    virtual HRESULT GetTypeAttr(const TYPEATTR** out) = 0;
    virtual HRESULT GetFuncDesc(uint32_t index, const FUNCDESC** out) = 0;
    virtual HRESULT GetVarDesc(uint32_t index, const VARDESC** out) = 0;
    // A member's name, then those of its parameters; as many as there are and fit.
    virtual HRESULT GetNames(DISPID member, BSTR* names, uint32_t room, uint32_t* count) = 0;
    virtual HRESULT GetRefTypeOfImplType(uint32_t index, uint32_t* reference) = 0;
    virtual HRESULT GetImplTypeFlags(uint32_t index, int32_t* out) = 0;
    virtual HRESULT GetIDsOfNames(const char16_t* const* names, uint32_t count, DISPID* out) = 0;
    // Of a member, or of the type itself for DISPID_UNKNOWN. Each out-parameter may be null.
    virtual HRESULT GetDocumentation(DISPID member, BSTR* name, BSTR* text, uint32_t* helpContext, BSTR* helpFile) = 0;
    virtual HRESULT GetRefTypeInfo(uint32_t reference, ITypeInfo** out) = 0;
    virtual HRESULT GetFuncIndexOfMemId(DISPID member, uint16_t invokeKind, uint32_t* out) = 0;
};
class ITypeLib : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x00020402);
    virtual uint32_t GetTypeInfoCount() = 0;
    virtual HRESULT GetTypeInfo(uint32_t index, ITypeInfo** out) = 0;
    virtual HRESULT GetTypeInfoOfGuid(const GUID& type, ITypeInfo** out) = 0;   // TYPE_E_ELEMENTNOTFOUND
    virtual HRESULT GetDocumentation(BSTR* name, BSTR* text, uint32_t* helpContext, BSTR* helpFile) = 0;
};

KZ_API HRESULT LoadTypeLib(const char16_t* path, ITypeLib** out);
KZ_API HRESULT LoadRegTypeLib(const GUID& library, uint16_t major, uint16_t minor, LCID language, ITypeLib** out);

// ---- classes and their objects

class IClassFactory : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x00000001);
    virtual HRESULT CreateInstance(IUnknown* outer /* null */, const GUID& id, void** out) = 0;
    virtual HRESULT LockServer(int32_t lock) = 0;
};

// A module with classes exports this, under the name `DllGetClassObject`. Modules stay loaded.
using DllGetClassObjectFunction = HRESULT(const GUID& classId, const GUID& id, void** out);

class IPersistFile : public IUnknown {   // an object that can be made of a file
public:
    static constexpr GUID id = automation::interfaceId(0x0000010B);
    virtual HRESULT GetClassID(GUID* out) = 0;
    virtual HRESULT IsDirty() = 0;   // S_FALSE when nothing was changed
    virtual HRESULT Load(const char16_t* path, uint32_t mode) = 0;
    virtual HRESULT Save(const char16_t* path /* null: where it came from */, int32_t remember) = 0;
};

// A class id as text is {xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx}, in either case.
KZ_API HRESULT CLSIDFromString(const char16_t* text, GUID* out);
KZ_API HRESULT StringFromCLSID(const GUID& id, BSTR* out);
KZ_API HRESULT CLSIDFromProgID(const char16_t* name,
                               GUID* out);   // "Shop.Stock"; a name without a version means the newest
KZ_API HRESULT ProgIDFromCLSID(const GUID& id, BSTR* out);

KZ_API HRESULT CoGetClassObject(const GUID& classId, const GUID& id, void** out);   // the factory
KZ_API HRESULT CoCreateInstance(const GUID& classId, const GUID& id, void** out);
// The object that a file holds: the class is that of its ending.
KZ_API HRESULT CoGetObject(const char16_t* path, const GUID& id, void** out);

// What a program offers beside the classes of modules: factories, and objects that are running. Both are found on the same thread.
// The number that is handed out takes the offer back.
KZ_API HRESULT CoRegisterClassObject(const GUID& classId, IUnknown* factory, uint32_t* out);
KZ_API HRESULT CoRevokeClassObject(uint32_t number);
KZ_API HRESULT RegisterActiveObject(IUnknown* object, const GUID& classId, uint32_t* out);
KZ_API HRESULT RevokeActiveObject(uint32_t number);
KZ_API HRESULT GetActiveObject(const GUID& classId, IUnknown** out);   // the newest one; MK_E_UNAVAILABLE

// For a module that speaks to another program. It sends its request and waits here until the descriptor has input; meanwhile the
// application's windows are painted. RPC_E_CALL_CANCELED when the script's time-out has passed.
KZ_API HRESULT CoWaitForReply(int descriptor);
