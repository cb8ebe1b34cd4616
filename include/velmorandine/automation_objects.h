// Automation in plain C++: writing objects that scripts drive, and driving objects that others have written.
//
// A class lists what scripts may use. Arguments and results are converted, and what a function throws is an error of the script:
//
//     class Prices final : public automation::Automated<Prices> {
//     public:
//         double of(const std::string& article) { … }
//
//         static std::span<const automation::Member> members() {
//             static constexpr automation::Member all[] = {
//                 automation::method<&Prices::of>("Of"),
//                 automation::property<&Prices::currency, &Prices::setCurrency>("Currency"),
//             };
//             return all;
//         }
//     };
//
//     KZ_API HRESULT DllGetClassObject(const GUID&, const GUID& id, void** out) {
//         return automation::giveFactory<Prices>(id, out);
//     }
//
// Functions take and return numbers, `bool`, `std::string` (UTF-8), `Date`, `Object` and `Value`, which is any of them or an array. A
// parameter `double&` is the caller's variable, a `std::optional` may be left out.
//
// The other direction is an `Object`. What goes wrong there is thrown as a `Failure`:
//
//     automation::Object prices = automation::Object::create("Shop.Prices");
//     prices.set("Currency", "EUR");
//     double price = prices.call("Of", "apples").as<double>();

#pragma once

#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <tuple>
#include <vector>

#include "velmorandine/automation.h"
#include "velmorandine/counted.h"

namespace automation {

// What an operation has answered, or what went wrong in the called object.
class Failure : public std::runtime_error {
public:
    explicit Failure(HRESULT result, const std::string& text = "The object refuses this.")
        : std::runtime_error(text), result(result) {}
    HRESULT result;
};
inline void check(HRESULT result) {
    if (result < 0) throw Failure(result);
}

inline std::string textOf(BSTR text) {
    std::string result(SysStringToUtf8(text, nullptr, 0), 0);
    if (!result.empty()) SysStringToUtf8(text, result.data(), static_cast<uint32_t>(result.size()) + 1);
    return result;
}

struct Date {
    double days;   // since 30 December 1899
};

class Object;

// How a C++ type is held in a VARIANT. `write` fills one that is empty.
template <class Type>
struct Form;

template <class Type, VARTYPE code, auto member>
struct PlainForm {
    static constexpr VARTYPE type = code;
    static Type read(const VARIANT& from) { return static_cast<Type>(from.*member); }
    static void write(VARIANT* to, Type value) {
        to->*member = static_cast<std::remove_reference_t<decltype(to->*member)>>(value);
        to->type = code;
    }
};
template <>
struct Form<int8_t> : PlainForm<int8_t, VT_I1, &VARIANT::int8> {};
template <>
struct Form<uint8_t> : PlainForm<uint8_t, VT_UI1, &VARIANT::uint8> {};
template <>
struct Form<int16_t> : PlainForm<int16_t, VT_I2, &VARIANT::int16> {};
template <>
struct Form<uint16_t> : PlainForm<uint16_t, VT_UI2, &VARIANT::uint16> {};
template <>
struct Form<int32_t> : PlainForm<int32_t, VT_I4, &VARIANT::int32> {};
template <>
struct Form<uint32_t> : PlainForm<uint32_t, VT_UI4, &VARIANT::uint32> {};
template <>
struct Form<int64_t> : PlainForm<int64_t, VT_I8, &VARIANT::int64> {};
template <>
struct Form<uint64_t> : PlainForm<uint64_t, VT_UI8, &VARIANT::uint64> {};
template <>
struct Form<float> : PlainForm<float, VT_R4, &VARIANT::real> {};
template <>
struct Form<double> : PlainForm<double, VT_R8, &VARIANT::number> {};

template <>
struct Form<bool> {
    static constexpr VARTYPE type = VT_BOOL;
    static bool read(const VARIANT& from) { return from.boolean != 0; }
    static void write(VARIANT* to, bool value) {
        to->boolean = value ? VARIANT_TRUE : VARIANT_FALSE;
        to->type = VT_BOOL;
    }
};
template <>
struct Form<Date> {
    static constexpr VARTYPE type = VT_DATE;
    static Date read(const VARIANT& from) { return {from.date}; }
    static void write(VARIANT* to, Date value) {
        to->date = value.days;
        to->type = VT_DATE;
    }
};
template <>
struct Form<std::string> {
    static constexpr VARTYPE type = VT_BSTR;
    static std::string read(const VARIANT& from) { return textOf(from.text); }
    static void write(VARIANT* to, const std::string& value) {
        to->text = SysAllocStringUtf8(value.c_str());
        if (!to->text) throw std::bad_alloc();
        to->type = VT_BSTR;
    }
};

// An array of one dimension.
template <class Item>
struct Form<std::vector<Item>> {
    static constexpr VARTYPE type = VT_ARRAY | Form<Item>::type;
    static std::vector<Item> read(const VARIANT& from) {
        std::vector<Item> items;
        int32_t first, last;
        if (SafeArrayGetDim(from.array) != 1) throw Failure(DISP_E_TYPEMISMATCH);
        check(SafeArrayGetLBound(from.array, 1, &first));
        check(SafeArrayGetUBound(from.array, 1, &last));
        for (int32_t i = first; i <= last; ++i) {
            VARIANT item = {};
            check(SafeArrayGetElement(from.array, &i, &item.reference));
            item.type = Form<Item>::type;
            items.push_back(Form<Item>::read(item));
            VariantClear(&item);
        }
        return items;
    }
    static void write(VARIANT* to, const std::vector<Item>& items) {
        const SAFEARRAYBOUND bound = {static_cast<uint32_t>(items.size()), 0};
        to->array = SafeArrayCreate(Form<Item>::type, 1, &bound);
        if (!to->array) throw std::bad_alloc();
        to->type = type;
        for (int32_t i = 0; i < static_cast<int32_t>(items.size()); ++i) {
            VARIANT item = {};
            Form<Item>::write(&item, items[static_cast<size_t>(i)]);
            const HRESULT result = SafeArrayPutElement(to->array, &i, &item.reference);
            VariantClear(&item);
            check(result);
        }
    }
};

// Any value. It frees what it owns.
class Value : public VARIANT {
public:
    Value() : VARIANT{} {}
    template <class Type>
    requires requires { Form<Type>::type; }
    Value(const Type& value) : VARIANT{} { Form<Type>::write(this, value); }
    Value(const char* text) : Value(std::string(text)) {}
    Value(const VARIANT& value) : VARIANT{} { check(VariantCopyInd(this, &value)); }
    Value(const Value& value) : VARIANT{} { check(VariantCopy(this, &value)); }
    Value(Value&& value) noexcept : VARIANT(value) { VariantInit(&value); }
    Value& operator=(Value value) noexcept {
        std::swap(static_cast<VARIANT&>(*this), static_cast<VARIANT&>(value));
        return *this;
    }
    ~Value() { VariantClear(this); }

    static Value null() {
        Value made;
        made.type = VT_NULL;
        return made;
    }
    bool isNothing() const { return type == VT_EMPTY || type == VT_NULL; }

    // Converted, when it has another type.
    template <class Type>
    Type as() const {
        using Target = Form<Type>;
        if (type == Target::type) return Target::read(*this);
        Value converted;
        check(VariantChangeType(&converted, this, Target::type));
        return Target::read(converted);
    }
};

// An object that is driven by the names of its members.
class Object {
public:
    Object() = default;
    explicit Object(IDispatch* object) : object_(object) {}   // with a reference of its own

    static Object create(const std::string& className) {
        const Value name(className);
        GUID classId;
        check(CLSIDFromProgID(name.text, &classId));
        Object made;
        check(CoCreateInstance(classId, IDispatch::id, reinterpret_cast<void**>(made.object_.out())));
        return made;
    }

    template <class... Arguments>
    Value call(const char* member, const Arguments&... arguments) const {
        Value given[sizeof...(arguments) + 1] = {Value(arguments)...};
        return invoke(member, DISPATCH_METHOD, {given, sizeof...(arguments)});
    }
    template <class... Subscripts>
    Value get(const char* member, const Subscripts&... subscripts) const {
        Value given[sizeof...(subscripts) + 1] = {Value(subscripts)...};
        return invoke(member, DISPATCH_PROPERTYGET, {given, sizeof...(subscripts)});
    }
    template <class... SubscriptsAndValue>
    void set(const char* member, const SubscriptsAndValue&... arguments) const {
        Value given[] = {Value(arguments)...};
        invoke(member, DISPATCH_PROPERTYPUT, given);
    }

    explicit operator bool() const { return static_cast<bool>(object_); }
    IDispatch* get() const { return object_.get(); }

private:
    Value invoke(const char* member, uint16_t flags, std::span<Value> arguments) const {
        if (!object_) throw Failure(E_POINTER, "There is no object.");
        const Value name(member);
        const char16_t* names = name.text;
        DISPID id;
        if (object_->GetIDsOfNames(IID_NULL, &names, 1, LOCALE_SYSTEM_DEFAULT, &id) < 0)
            throw Failure(DISP_E_UNKNOWNNAME, "The object has no member " + std::string(member) + ".");
        for (size_t i = 0; i < arguments.size() / 2; ++i) std::swap(arguments[i], arguments[arguments.size() - 1 - i]);
        const DISPID put = DISPID_PROPERTYPUT;
        const bool isPut = flags == DISPATCH_PROPERTYPUT;
        DISPPARAMS given = {arguments.data(), isPut ? &put : nullptr, static_cast<uint32_t>(arguments.size()), isPut};
        Value result;
        EXCEPINFO error = {};
        const HRESULT done = object_->Invoke(id, IID_NULL, LOCALE_SYSTEM_DEFAULT, flags, &given,
                                             isPut ? nullptr : &result, &error, nullptr);
        std::string text = textOf(error.description);
        for (const BSTR freed : {error.source, error.description, error.helpFile}) SysFreeString(freed);
        if (done < 0 && query<ISupportErrorInfo>(object_.get())) text = toldBeside(text);
        if (done < 0) throw text.empty() ? Failure(done) : Failure(done, text);
        return result;
    }

    static std::string toldBeside(const std::string& otherwise) {   // which tells more
        Counted<IErrorInfo> info;
        BSTR text = nullptr;
        if (GetErrorInfo(info.out()) == S_OK) info->GetDescription(&text);
        const std::string told = textOf(text);
        SysFreeString(text);
        return told.empty() ? otherwise : told;
    }

    Counted<IDispatch> object_;
};

template <>
struct Form<Object> {
    static constexpr VARTYPE type = VT_DISPATCH;
    static Object read(const VARIANT& from) { return Object(from.dispatch); }
    static void write(VARIANT* to, const Object& value) {
        to->dispatch = Counted(value.get()).detach();
        to->type = VT_DISPATCH;
    }
};

// ---- members of a class

struct Call {
    void* object;
    DISPPARAMS* arguments;
    VARIANT* result;         // null when nobody wants it
    uint32_t position = 0;   // of the argument that is being read
    bool hasBegun = false;   // the function itself: whoever tries again in another form would do the same work twice
};
using Function = void (*)(Call& call);

// What a function takes and gives, for type libraries (controls.h).
struct Signature {
    struct Parameter {
        VARTYPE type;     // VT_VARIANT for any
        uint16_t flags;   // PARAMFLAG_…
    };
    VARTYPE result;
    const Parameter* parameters;
    uint32_t count;
};

struct Member {
    const char* name;
    Function method;
    Function get;
    Function put;
    DISPID id = 0;   // 0: its place in the list, from 1. That with DISPID_VALUE is named by `isDefault`
    bool isDefault = false;
    const Signature* signature = nullptr;   // of the method, or of the function that reads

    constexpr Member asDefault() const {   // what stands for the object itself
        Member changed = *this;
        changed.isDefault = true;
        return changed;
    }
};

inline DISPID idOf(std::span<const Member> all, size_t index) {
    return all[index].isDefault ? DISPID_VALUE : all[index].id ? all[index].id : static_cast<DISPID>(index) + 1;
}

template <class Parameter>
struct IsOptional : std::false_type {};
template <class Type>
struct IsOptional<std::optional<Type>> : std::true_type {};

template <class Type>
constexpr bool is_variable = std::is_lvalue_reference_v<Type> && !std::is_const_v<std::remove_reference_t<Type>>;

template <class Type>
constexpr VARTYPE described_type = Form<Type>::type;
template <>
inline constexpr VARTYPE described_type<void> = VT_VOID;
template <>
inline constexpr VARTYPE described_type<Value> = VT_VARIANT;
template <class Type>
constexpr VARTYPE described_type<std::optional<Type>> = described_type<Type>;

template <class Result, class... Parameters>
struct SignatureOf {
    static constexpr Signature::Parameter parameters[] = {
        {described_type<std::remove_cvref_t<Parameters>>,
         static_cast<uint16_t>(PARAMFLAG_FIN | (is_variable<Parameters> ? PARAMFLAG_FOUT : 0) |
                               (IsOptional<std::remove_cvref_t<Parameters>>::value ? PARAMFLAG_FOPT : 0))}...,
        {VT_VOID, 0}};   // an array has at least one
    static constexpr Signature signature = {described_type<std::remove_cvref_t<Result>>, parameters,
                                            sizeof...(Parameters)};
};

// An argument while the function runs. One that the function may change is written back.
template <class Parameter>
class Argument {
public:
    using Type = std::remove_cvref_t<Parameter>;

    Argument(Call& call, uint32_t number) {
        const DISPPARAMS& all = *call.arguments;
        // The last one stands first; a new value is the last parameter, and stands before all others.
        const uint32_t count = all.count;
        const bool isMissing = number >= count;
        call.position = isMissing ? 0 : count - 1 - number;
        source_ = isMissing ? nullptr : &all.arguments[call.position];
        const bool isLeftOut = isMissing || (source_->type == VT_ERROR && source_->error == DISP_E_PARAMNOTFOUND);
        if constexpr (IsOptional<Type>::value) {
            if (!isLeftOut)
                value_ = Value(static_cast<const VARIANT&>(*source_)).template as<typename Type::value_type>();
        } else {
            if (isLeftOut) throw Failure(DISP_E_PARAMNOTOPTIONAL);
            if constexpr (std::is_same_v<Type, Value>)
                value_ = Value(static_cast<const VARIANT&>(*source_));
            else if (source_->type == Form<Type>::type)
                value_ = Form<Type>::read(*source_);
            else
                value_ = Value(static_cast<const VARIANT&>(*source_)).template as<Type>();
        }
    }

    Type& value() { return value_; }
    void writeBack() const {
        if constexpr (is_variable<Parameter>) {
            const Value value(value_);
            if (source_->type & VT_BYREF) check(VariantPutInd(source_, &value));
        }
    }

private:
    const VARIANT* source_;
    Type value_{};
};

template <auto function, class Operation>
struct Caller;
template <auto function, class Kind, class Result, class... Parameters>
struct Caller<function, Result (Kind::*)(Parameters...)> : SignatureOf<Result, Parameters...> {
    static void call(Call& call) {
        constexpr uint32_t most = sizeof...(Parameters);
        constexpr uint32_t fewest = (uint32_t{!IsOptional<std::remove_cvref_t<Parameters>>::value} + ... + 0);
        if (call.arguments->count > most || call.arguments->count < fewest) throw Failure(DISP_E_BADPARAMCOUNT);
        callWith(call, std::index_sequence_for<Parameters...>{});
    }

private:
    template <size_t... numbers>
    static void callWith(Call& call, std::index_sequence<numbers...>) {
        std::tuple<Argument<Parameters>...> arguments{Argument<Parameters>(call, numbers)...};
        call.hasBegun = true;
        Kind& object = *static_cast<Kind*>(call.object);
        if constexpr (std::is_void_v<Result>) {
            (object.*function)(std::get<numbers>(arguments).value()...);
        } else {
            Value result((object.*function)(std::get<numbers>(arguments).value()...));
            if (call.result) std::swap(*call.result, static_cast<VARIANT&>(result));
        }
        (std::get<numbers>(arguments).writeBack(), ...);
    }
};
template <auto function, class Kind, class Result, class... Parameters>
struct Caller<function, Result (Kind::*)(Parameters...) const> : Caller<function, Result (Kind::*)(Parameters...)> {};

template <auto function>
constexpr Member method(const char* name) {
    using Called = Caller<function, decltype(function)>;
    return {name, &Called::call, nullptr, nullptr, 0, false, &Called::signature};
}
// With subscripts, the functions have parameters for them; the new value is the last one.
template <auto get>
constexpr Member property(const char* name) {
    using Read = Caller<get, decltype(get)>;
    return {name, nullptr, &Read::call, nullptr, 0, false, &Read::signature};
}
template <auto get, auto put>
constexpr Member property(const char* name) {
    using Read = Caller<get, decltype(get)>;
    return {name, nullptr, &Read::call, &Caller<put, decltype(put)>::call, 0, false, &Read::signature};
}

// An object that scripts find their way in by names alone.
class Undescribed : public IDispatch {
public:
    HRESULT GetTypeInfoCount(uint32_t* out) override {
        if (out) *out = 0;
        return out ? S_OK : E_INVALIDARG;
    }
    HRESULT GetTypeInfo(uint32_t, LCID, ITypeInfo** out) override {
        if (out) *out = nullptr;
        return E_NOTIMPL;
    }
};

// An object whose class has a function `members`. It begins with one reference. Further interfaces have an `id`.
template <class Self, class... Others>
class Automated : public CountedObject<Self, Undescribed, Others...> {
public:
    HRESULT GetIDsOfNames(const GUID& reserved, const char16_t* const* names, uint32_t count, LCID,
                          DISPID* out) override {
        if (reserved != IID_NULL) return DISP_E_UNKNOWNINTERFACE;
        if (!names || !count || !out) return E_INVALIDARG;
        for (uint32_t i = 0; i < count; ++i) out[i] = DISPID_UNKNOWN;
        const std::span<const Member> all = Self::members();
        for (size_t i = 0; i < all.size() && out[0] == DISPID_UNKNOWN; ++i)
            if (isSameName(all[i].name, names[0])) out[0] = idOf(all, i);
        return out[0] == DISPID_UNKNOWN || count > 1 ? DISP_E_UNKNOWNNAME : S_OK;
    }
    HRESULT Invoke(DISPID member, const GUID& reserved, LCID, uint16_t flags, DISPPARAMS* arguments, VARIANT* result,
                   EXCEPINFO* exception, uint32_t* badArgument) override;

private:
    static bool isSameName(const char* name, const char16_t* wanted) {
        const auto lower = [](char16_t letter) { return letter >= u'A' && letter <= u'Z' ? letter + 32 : letter; };
        for (; *name && lower(static_cast<unsigned char>(*name)) == lower(*wanted); ++name) ++wanted;
        return !*name && !*wanted;
    }
};

// `call` is the one for the flags; null when the member can't be used so.
inline Function functionFor(const Member& member, uint16_t flags) {
    if (flags & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF)) return member.put;
    if (flags & DISPATCH_METHOD && member.method) return member.method;
    return flags & DISPATCH_PROPERTYGET ? member.get : nullptr;
}

template <class Self, class... Others>
HRESULT Automated<Self, Others...>::Invoke(DISPID id, const GUID& reserved, LCID, uint16_t flags, DISPPARAMS* arguments,
                                           VARIANT* result, EXCEPINFO* exception, uint32_t* badArgument) {
    if (reserved != IID_NULL) return DISP_E_UNKNOWNINTERFACE;
    if (!arguments) return E_INVALIDARG;
    const std::span<const Member> all = Self::members();
    size_t index = 0;
    while (index < all.size() && idOf(all, index) != id) ++index;
    const Function function = index < all.size() ? functionFor(all[index], flags) : nullptr;
    if (!function) return DISP_E_MEMBERNOTFOUND;
    const bool isPut = function == all[index].put;
    if (arguments->nameCount > isPut || (arguments->nameCount && arguments->names[0] != DISPID_PROPERTYPUT))
        return DISP_E_NONAMEDARGS;
    if (result) VariantInit(result);
    Call call = {static_cast<Self*>(this), arguments, result};
    const Counted<IDispatch> held(this);
    const auto tell = [&](const char* text) {
        if (!exception) return;
        *exception = {};
        exception->source = SysAllocStringUtf8(all[index].name);
        exception->description = SysAllocStringUtf8(text);
        exception->result = E_FAIL;
    };
    try {
        function(call);
        return S_OK;
    } catch (const Failure& failure) {
        if (!call.hasBegun) {
            if (badArgument) *badArgument = call.position;
            return failure.result;
        }
        tell(failure.what());
    } catch (const std::exception& problem) {
        tell(problem.what());
    }
    return DISP_E_EXCEPTION;
}

// ---- making objects for others

using Make = HRESULT(const GUID& id, void** out);   // gives that interface of a new object

template <class Kind, auto... arguments>
HRESULT makeNew(const GUID& id, void** out) {
    Counted<IDispatch> made;
    *made.out() = new Kind(arguments...);
    return made->QueryInterface(id, out);
}

template <Make make>
class FactoryBy final : public CountedObject<FactoryBy<make>, IClassFactory> {
public:
    HRESULT CreateInstance(IUnknown* outer, const GUID& id, void** out) override {
        if (!out) return E_POINTER;
        *out = nullptr;
        if (outer) return CLASS_E_NOAGGREGATION;
        try {
            return make(id, out);
        } catch (const std::exception&) {
            return E_OUTOFMEMORY;
        }
    }
    HRESULT LockServer(int32_t) override { return S_OK; }
};
template <class Kind>
using Factory = FactoryBy<makeNew<Kind>>;

template <Make make>
HRESULT giveFactory(const GUID& id, void** out) {
    if (!out) return E_POINTER;
    *out = nullptr;
    Counted<IClassFactory> factory;
    *factory.out() = new (std::nothrow) FactoryBy<make>;
    return factory ? factory->QueryInterface(id, out) : E_OUTOFMEMORY;
}
template <class Kind, auto... arguments>
HRESULT giveFactory(const GUID& id, void** out) {
    return giveFactory<makeNew<Kind, arguments...>>(id, out);
}

}   // namespace automation
