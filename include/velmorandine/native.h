// Calling scripts from C++: sessions, instances, values, arguments and arrays.
//
//     IKZISession* session;                                             // over libraries from `kz build`
//     CreateKZISession(nullptr, libraries, session_pcode, nullptr, &session);
//     IKZIInstance* account;
//     session->CreateInstance(className, &account);
//     account->InvokeByName(function, arguments, 1, &result, &exception, &badArgument);
//
// objects.h tells how objects are owned and what results mean. A session and all that belongs to it are used on one thread.
// Values, arrays and instances keep their session alive.

#pragma once

#include "velmorandine/objects.h"

namespace context {
struct Provider;
}

class IKZIArray;
class IKZIContext;
class IKZIInstance;
class IKZISession;
class IKZIClassDef;   // definitions.h has these three
class IKZITypeDef;
class IKZIScriptDef;

// ---- values

enum KZIType : int32_t {
    kzi_none = 0,   // what has no type here; as a new value, the same as the next
    kzi_any = 1,    // gets its type by the first setter
    kzi_handle = 2,
    kzi_char = 3,
    kzi_int = 4,   // 16 bits, as `integer` of scripts; and so the next three
    kzi_uint = 5,
    kzi_short = 6,
    kzi_ushort = 7,
    kzi_long = 8,   // 32 bits
    kzi_ulong = 9,
    kzi_decimal = 10,
    kzi_real = 11,
    kzi_double = 12,
    kzi_boolean = 13,
    kzi_date = 14,
    kzi_time = 15,
    kzi_datetime = 16,
    kzi_string = 17,
    kzi_blob = 18,
    kzi_object = 19,
    kzi_array = 20,
};

// A value of a script. It is a copy: nothing of the variable that it came from, nor of the object's field.
//
// A getter or setter of another type fails, and converts nothing. A setter makes a value of the type `any` one of its own type,
// for good. What surprises:
//   - A null number is read as the greatest one (255, 32767, 65535, 2147483647, 4294967295, 1e37), so ask `IsNull`. A null
//     boolean fails. Objects of a null text, date or blob have no value.
//   - `GetUInt` spreads the sign: 40000 is 4294941760. `GetUShort` gives 40000.
//   - `kzi_short` and `kzi_ushort` are read back as `kzi_int` and `kzi_uint`: scripts know no difference.
//   - `SetDouble` returns 1 when it was done.
class IKZIValue : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(8);
    virtual int32_t IsNull(int32_t* out) = 0;
    virtual int32_t SetNull(int32_t null) = 0;   // lets go of an object. 0 makes a number that was null one again
    virtual int32_t GetType(int32_t* out) = 0;   // a KZIType
    virtual int32_t GetChar(char* out) = 0;
    virtual int32_t GetInt(int32_t* out) = 0;
    virtual int32_t GetUInt(uint32_t* out) = 0;
    virtual int32_t GetShort(int16_t* out) = 0;
    virtual int32_t GetUShort(uint16_t* out) = 0;
    virtual int32_t GetLong(int32_t* out) = 0;
    virtual int32_t GetULong(uint32_t* out) = 0;
    virtual int32_t GetDecimal(IKZIDecimal** out) = 0;
    virtual int32_t GetReal(float* out) = 0;
    virtual int32_t GetDouble(double* out) = 0;
    virtual int32_t GetBoolean(int32_t* out) = 0;   // also of an integer
    virtual int32_t GetDate(IKZIDate** out) = 0;
    virtual int32_t GetTime(IKZITime** out) = 0;
    virtual int32_t GetDateTime(IKZIDateTime** out) = 0;
    virtual int32_t GetString(IKZIString** out) = 0;
    virtual int32_t GetBlob(IKZIBlob** out) = 0;
    virtual int32_t GetObject(IKZIInstance** out) = 0;   // the object itself; of a structure, a copy
    virtual int32_t GetArray(IKZIArray** out) = 0;       // a copy
    virtual int32_t SetChar(int32_t value) = 0;
    virtual int32_t SetInt(int32_t value) = 0;
    virtual int32_t SetUInt(uint32_t value) = 0;
    virtual int32_t SetShort(int16_t value) = 0;
    virtual int32_t SetUShort(uint16_t value) = 0;
    virtual int32_t SetLong(int32_t value) = 0;
    virtual int32_t SetULong(uint32_t value) = 0;
    virtual int32_t SetDecimal(IKZIDecimal* value) = 0;
    virtual int32_t SetReal(float value) = 0;
    virtual int32_t SetDouble(double value) = 0;
    virtual int32_t SetBoolean(int32_t value) = 0;   // also of an integer
    virtual int32_t SetDate(IKZIDate* value) = 0;
    virtual int32_t SetTime(IKZITime* value) = 0;
    virtual int32_t SetDateTime(IKZIDateTime* value) = 0;
    virtual int32_t SetString(IKZIString* value) = 0;
    virtual int32_t SetBlob(IKZIBlob* value) = 0;
    virtual int32_t SetObject(IKZIInstance* value) = 0;   // of the same session
    virtual int32_t SetArray(IKZIArray* value) = 0;       // copies
    virtual int32_t Set(
        IKZIValue* value) = 0;   // copies; this value keeps its type. Fails for `any`, which becomes null
    virtual int32_t GetSession(IKZISession** out) = 0;
    virtual int32_t Clone(IKZIValue** out) = 0;
};
class IKZIValueCell : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(8, 4);
    virtual int32_t GetCell(OB_DATA_NODE** out) = 0;   // the value's own (cells.h)
};
// A null value, but for a boolean, which is false. Handles can't be made.
KZ_API int32_t CreateKZIValue(int32_t type, IKZISession* session, IKZIValue** out);
KZ_API int32_t CreateKZIValueRuntime(const OB_DATA_NODE* cell, IKZISession* session,
                                     IKZIValueCell** out);   // copies it

// ---- arguments of a call

enum KZIPassingMode : int32_t {
    argument_by_reference = 0,   // the function writes to the value itself
    argument_by_value = 1,       // the argument has a copy, which the call uses up: it is null afterwards
    argument_readonly = 2,       // the value is the caller's and stays as it is
};

class IKZIArgument : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(9);
    virtual int32_t GetValue(IKZIValue** out) = 0;
    virtual int32_t SetValue(IKZIValue* value) = 0;   // by value: copied, if the type fits. Refused for a read-only one
    virtual int32_t GetMode(int32_t* out) = 0;
    virtual int32_t GetSession(IKZISession** out) = 0;
    virtual int32_t Clone(IKZIArgument** out) = 0;
};
KZ_API int32_t CreateKZIArgument(IKZIValue* value, int32_t mode, IKZIArgument** out);

// ---- arrays: copies, as values are

class IKZIArrayBounds : public KZIObject {   // of one dimension
public:
    static constexpr KZIID id = native_ids::of(10);
    virtual int32_t GetLowerBound(int32_t* out) = 0;
    virtual int32_t SetLowerBound(int32_t value) = 0;
    virtual int32_t GetUpperBound(int32_t* out) = 0;
    virtual int32_t SetUpperBound(int32_t value) = 0;
};
class IKZIArrayBoundsList : public KZIObject {   // as IKZIStringList
public:
    static constexpr KZIID id = native_ids::of(11);
    virtual int32_t Add(IKZIArrayBounds* bounds) = 0;
    virtual int32_t Remove(IKZIArrayBounds* bounds) = 0;
    virtual int32_t GetCount(int32_t* out) = 0;
    virtual int32_t First(IKZIArrayBounds** out) = 0;
    virtual int32_t Next(IKZIArrayBounds** out) = 0;
    virtual int32_t Last(IKZIArrayBounds** out) = 0;
    virtual int32_t Prev(IKZIArrayBounds** out) = 0;
};
KZ_API int32_t CreateKZIArrayBounds(int32_t lower, int32_t upper, IKZISession* session, IKZIArrayBounds** out);
KZ_API int32_t CreateKZIArrayBoundsList(IKZIArrayBoundsList** out);

class IKZIArray : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(12);
    // A subscript for each dimension, within its bounds. The value is a copy of the item, or is copied into it.
    virtual int32_t GetAt(const int32_t* subscripts, int32_t count, IKZIValue** out) = 0;
    virtual int32_t SetAt(const int32_t* subscripts, int32_t count, IKZIValue* value) = 0;
    virtual int32_t GetDimensionCount(int32_t* out) = 0;
    virtual int32_t GetBounds(IKZIArrayBoundsList** out) = 0;   // the array's own: change nothing in it
    virtual int32_t GetSession(IKZISession** out) = 0;
    virtual int32_t Clone(IKZIArray** out) = 0;
};
class IKZIArrayCell : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(12, 4);
    virtual int32_t GetCell(OB_DATA_NODE** out) = 0;
};
// With bounds for each dimension. The types are those from `kzi_char` to `kzi_blob`; a class has its name in a library of the
// session. An unbounded array has one dimension from 1, and begins with as many items as the bounds have.
KZ_API int32_t CreateKZIArray(IKZIArrayBoundsList* bounds, int32_t type, IKZISession* session, IKZIArray** out);
KZ_API int32_t CreateKZIUnboundedArray(IKZIArrayBoundsList* bounds, int32_t type, IKZISession* session,
                                       IKZIArray** out);
KZ_API int32_t CreateKZIArrayOfObject(IKZIArrayBoundsList* bounds, IKZIString* className, IKZISession* session,
                                      IKZIArray** out);
KZ_API int32_t CreateKZIUnboundedArrayOfObject(IKZIArrayBoundsList* bounds, IKZIString* className, IKZISession* session,
                                               IKZIArray** out);
KZ_API int32_t CreateKZIArrayRuntime(const OB_DATA_NODE* cell, IKZISession* session, IKZIArrayCell** out);

// ---- what went wrong

class IKZIException : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(13);
    virtual int32_t GetMessage(IKZIString** inOut) = 0;   // releases a text that is there: begin with null
    virtual int32_t SetMessage(IKZIString* message) = 0;
    virtual int32_t Clone(IKZIException** out) = 0;   // with the same message
};
KZ_API int32_t CreateKZIException(IKZIString* message /* may be null */, IKZIException** out);

// What a script's error says, after a call that failed for it: "Divide by zero at line 3 … : 1 :", with the error's number.
class IKZIErrorInfo : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(14);
    virtual int32_t GetDescription(IKZIString** out) = 0;
    virtual int32_t GetSource(IKZIString** out) = 0;   // "Velmorandine Generated Component"
};
KZ_API int32_t KZUtil_GetErrorInfo(IKZIErrorInfo** out);   // takes the thread's newest; null and KZRESULT_FAIL for none

// ---- instances

class IKZIInstance : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(15);
    // Public fields and functions. Names are in lower case, as the run time has them, and must be equal.
    virtual int32_t GetPropertyByName(IKZIString* name, IKZIValue** out) = 0;
    virtual int32_t SetPropertyByName(IKZIString* name, IKZIValue* value) = 0;
    // Around several calls, so that objects which only the script's results have aren't collected between them.
    virtual int32_t BeginCall() = 0;
    // Finds the function by its name and the arguments' types. The last three may be null. *result gets null from a function
    // without one; *exception tells why nothing was called, or that the script failed (then see `KZUtil_GetErrorInfo`), and null
    // for all else; *badArgument gets the position of an argument that can't be passed.
    virtual int32_t InvokeByName(IKZIString* name, IKZIArgument* const* arguments, int32_t count, IKZIValue** result,
                                 IKZIException** exception, int32_t* badArgument) = 0;
    virtual int32_t EndCall() = 0;
    // The same by a member's number, which holds for all instances of the class in this session.
    virtual int32_t GetPropertyById(int32_t member, IKZIValue** out) = 0;
    virtual int32_t SetPropertyById(int32_t member, IKZIValue* value) = 0;
    virtual int32_t InvokeById(int32_t member, IKZIArgument* const* arguments, int32_t count, IKZIValue** result,
                               IKZIException** exception, int32_t* badArgument) = 0;
    // The first name is a member's. Others count as names of its arguments, and get 3, 4 …
    virtual int32_t GetIdsOfNames(IKZIString* const* names, int32_t count, int32_t* out) = 0;
    virtual int32_t GetSession(IKZISession** out) = 0;
    virtual int32_t GetReserved(int32_t* out) = 0;   // 0
    virtual int32_t GetContext(IKZIContext** out) = 0;
    virtual int32_t Clone(IKZIInstance** out) = 0;   // another object for the same instance
};
class IKZIInstanceRuntime : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(15, 4);
    virtual int32_t IsInRuntime(obThis* session, int32_t* out) = 0;
    virtual int32_t GetInstance(ob_obinst** out) = 0;   // null when a script has destroyed it
};
KZ_API int32_t CreateKZIInstanceByName(IKZIString* className, IKZISession* session, IKZIInstance** out);   // a new one
KZ_API int32_t CreateKZIInstanceByID(ob_obinst* instance, IKZISession* session, IKZIInstance** out);
KZ_API int32_t CreateKZIInstanceRuntime(ob_obinst* instance, IKZISession* session, IKZIInstanceRuntime** out);

// ---- context services: what a script can ask of its surroundings

class IKZIContext : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(16);
    virtual int32_t GetContextService(IKZISession* session, IKZIString* name, IKZIInstance* requester,
                                      IKZIInstance** out) = 0;
};
class IKZIContextRuntime : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(16, 4);
    virtual int32_t GetInternalContext(context::Provider** out) = 0;   // with a reference; null for none
};
KZ_API int32_t CreateKZIContextRuntime(context::Provider* provider /* may be null */, IKZIContextRuntime** out);

// ---- sessions

class IKZISession : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(17);
    virtual int32_t CreateInstance(IKZIString* className, IKZIInstance** out) = 0;
    virtual int32_t FindClassDefinition(IKZIString* name, IKZIClassDef** out) = 0;
    virtual int32_t FindTypeDefinition(IKZIString* name, IKZITypeDef** out) = 0;
    virtual int32_t FindScriptDefinition(IKZIString* name, IKZIScriptDef** out) = 0;
    virtual int32_t GetContext(IKZIContext** out) = 0;
    virtual int32_t GetLibraryList(IKZIString** out) = 0;
    virtual int32_t GetRuntime(obThis** out) = 0;   // the session's record, for inspection.h and debugger.h
};
class IKZISessionOptions : public KZIObject {   // what scripts may not do: 0 to 6
public:
    static constexpr KZIID id = native_ids::of(17, 5);
    virtual int32_t GetOption(int32_t kind, int32_t* out) = 0;   // fails before the run time has started, as the next
    virtual int32_t SetOption(int32_t kind, int32_t isSet) = 0;
};
class IKZISessionRuntime : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(17, 4);
    virtual int32_t WrapInstance(ob_obinst* instance, IKZIInstance** out) = 0;
    virtual int32_t GetRuntime(obThis** out) = 0;   // starts it
    virtual int32_t Start() = 0;
    // Ends a run time of its own at once, with all objects in it. Release the session's values, arrays and instances before.
    virtual int32_t End() = 0;
};

enum KZISessionMode : int32_t {
    session_machine_code = 0,   // libraries with routines in machine code
    session_pcode = 1,          // those from `kz build`
};
// A run time of its own, which starts with the first call that needs it. The libraries are file names with ";" between them. Without
// an application's name the session has an empty application.
KZ_API int32_t CreateKZISession(IKZIString* application, IKZIString* libraries, int32_t mode, IKZIContext* context,
                                IKZISession** out);
// For a run time that is there already, such as that which calls a function of a module. It ends when its owner says so.
KZ_API int32_t CreateKZISessionRuntime(obThis* session, IKZISessionRuntime** out);
