// A class that scripts drive. It tells what came, gives it back, and fails in each way that there is.

#include <unistd.h>

#include <map>

#include "velmorandine/automation_objects.h"

namespace {

using namespace automation;

// Offers the class Sample to scripts, with methods and properties that take, change and return
// values of many types or fail on purpose. DllGetClassObject gives out a factory for it, and the
// table in members() ties the names that scripts use to the C++ functions. The counter here is
// shared by all Samples, while the rate, the items and the number of bookings belong to one
// object.
int32_t objects = 0;   // that are alive

std::string describe(const VARIANT& value) {
    // The table is searched with at(), so a type that isn't listed throws std::out_of_range
    // instead of getting a wrong name.
    static const std::map<VARTYPE, const char*> names = {
        {VT_EMPTY, "empty"},     {VT_NULL, "null"},       {VT_I2, "i2"},           {VT_I4, "i4"},
        {VT_R4, "r4"},           {VT_R8, "r8"},           {VT_CY, "cy"},           {VT_DATE, "date"},
        {VT_BSTR, "text"},       {VT_DISPATCH, "object"}, {VT_ERROR, "error"},     {VT_BOOL, "bool"},
        {VT_UI1, "ui1"},         {VT_VARIANT, "variant"}, {VT_DECIMAL, "decimal"}, {VT_I8, "i8"},
        {VT_UNKNOWN, "unknown"}, {VT_UI4, "ui4"}};
    std::string text = value.type & VT_BYREF ? "ref " : "";
    text += names.at(value.type & VT_TYPEMASK);
    if (!(value.type & VT_ARRAY)) return text;
    // An array by reference holds the address of the array pointer, so it takes one step more to
    // reach.
    SAFEARRAY* array = value.type & VT_BYREF ? *static_cast<SAFEARRAY**>(value.reference) : value.array;
    // The functions for safe arrays count dimensions from 1. The result of grid() is described as
    // "i4[1 to 2][1 to 3]".
    for (uint32_t i = 1; i <= SafeArrayGetDim(array); ++i) {
        int32_t first, last;
        SafeArrayGetLBound(array, i, &first);
        SafeArrayGetUBound(array, i, &last);
        text += "[" + std::to_string(first) + " to " + std::to_string(last) + "]";
    }
    return text;
}

class Sample final : public Automated<Sample, IPersistFile> {
public:
    // Constructor and destructor keep the count that Alive returns, so a script can see whether
    // objects were released.
    Sample() { ++objects; }
    ~Sample() { --objects; }

    int32_t add(int32_t a, int32_t b) { return a + b; }
    std::string form(const Value& value) { return describe(value); }
    Value echo(const Value& value) { return value; }
    // The semicolon follows the last text too: "a" and "b" give "a;b;", and an empty list gives an
    // empty text.
    std::string joined(const std::vector<std::string>& texts) {
        std::string all;
        for (const std::string& text : texts) all += text + ";";
        return all;
    }
    // A number of each type that scripts don't have.
    Value number(int32_t type) {
        Value converted;
        // The number starts as text, so no digit is lost before the conversion. -9007199254740993
        // is one beyond what a double can hold exactly, 4000000000 is too large for a signed long,
        // and 40000 for a signed integer of two bytes. Types not named here get the last number.
        const Value source(std::string(type == VT_UI8   ? "9000000000000000001"
                                       : type == VT_I8  ? "-9007199254740993"
                                       : type == VT_CY  ? "-12.5"
                                       : type == VT_UI4 ? "4000000000"
                                       : type == VT_UI2 ? "40000"
                                       : type == VT_I1  ? "-5"
                                                        : "1234567890123456.78"));
        check(VariantChangeType(&converted, &source, static_cast<VARTYPE>(type)));
        return converted;
    }
    Value grid() {   // with the items 11 21 12 22 13 23, from 1
        // A bound is a number of items and then the first subscript: 2 rows and 3 columns, both
        // from 1.
        const SAFEARRAYBOUND bounds[] = {{2, 1}, {3, 1}};
        Value value;
        value.array = SafeArrayCreate(VT_I4, 2, bounds);
        value.type = VT_ARRAY | VT_I4;
        for (int32_t row = 1; row <= 2; ++row)
            for (int32_t column = 1; column <= 3; ++column) {
                const int32_t subscripts[] = {row, column}, item = 10 * row + column;
                check(SafeArrayPutElement(value.array, subscripts, &item));
            }
        return value;
    }

    // Both arguments are changed in place, for callers that pass by reference: 4 and "a" become 5
    // and "a!".
    void change(int32_t& number, std::string& text) {
        number += 1;
        text += "!";
    }
    void fill(Value& any) { any = Value(3.5); }
    void list(int32_t count, Value& any) {   // the numbers from 1 on
        const SAFEARRAYBOUND bound = {static_cast<uint32_t>(count), 0};
        // Lets go of what the caller's value held, before the array pointer is written over it.
        any = Value();
        any.array = SafeArrayCreate(VT_I4, 1, &bound);
        any.type = VT_ARRAY | VT_I4;
        // Subscripts start at 0 but items at 1, so i and item run side by side. A count of 0
        // leaves an empty array.
        for (int32_t i = 0, item = 1; i < count; ++i, ++item) check(SafeArrayPutElement(any.array, &i, &item));
    }

    double rate() const { return rate_; }
    void setRate(double rate) { rate_ = rate; }
    // std::to_string writes six decimals and three characters of them are kept: a rate of 2.5
    // gives "Sample 2.5", but 12.5 gives "Sample 12.".
    std::string title() const { return "Sample " + std::to_string(rate_).substr(0, 3); }
    // Reading a place that was never set adds an empty text there, so this can't be const.
    std::string item(int32_t row, int32_t column) { return items_[{row, column}]; }
    void setItem(int32_t row, int32_t column, const std::string& text) { items_[{row, column}] = text; }
    Object child() {
        Counted<IDispatch> made;
        *made.out() = new Sample;
        return Object(made.get());
    }
    Value hidden() {   // an object that can't be called
        Value value;
        value.type = VT_UNKNOWN;
        // Counted takes a reference and detach passes it on to the value, which then has one of
        // its own. The cast through IDispatch picks one of the object's bases.
        value.unknown = Counted<IUnknown>(static_cast<IDispatch*>(this)).detach();
        return value;
    }
    Object none() { return {}; }
    int32_t alive() const { return objects; }

    void book() {
        // Counted before the failure, so Booked tells how often the method really ran, even though
        // the caller sees only errors.
        ++booked_;
        throw std::runtime_error("The invoice is booked already.");
    }
    int32_t booked() const { return booked_; }
    // Drives an object that refuses what it is asked: that must not look as if nothing had run here.
    void bookElsewhere() {
        ++booked_;
        // The new Sample has no such member in its table, so this fails after booked_ has gone up.
        // A caller that took the error for its own and tried again would make Booked 2.
        child().call("NoSuchMember");
    }
    // An int isn't a std::exception, so handlers for those don't catch it.
    void crash() { throw 1; }
    void wait() {
        int ends[2];
        if (pipe(ends)) return;
        // Nothing is written to the pipe and its other end stays open, so neither data nor an end
        // of file can finish the wait.
        const HRESULT result = CoWaitForReply(ends[0]);
        // Both ends are closed before the result is checked, so they aren't left open if check
        // throws.
        close(ends[0]);
        close(ends[1]);
        check(result);
    }

    // ---- what a file holds

    HRESULT GetClassID(GUID*) override { return E_NOTIMPL; }
    // S_FALSE means that there is nothing to save.
    HRESULT IsDirty() override { return S_FALSE; }
    HRESULT Load(const char16_t* path, uint32_t) override {
        Value text;
        text.text = SysAllocString(path);
        text.type = VT_BSTR;
        // The path is kept at row 0, column 0, where a script can read it through Item. That
        // happens even when the load then fails because the path contains "damaged".
        items_[{0, 0}] = text.as<std::string>();
        return items_[{0, 0}].find("damaged") == std::string::npos ? S_OK : E_FAIL;
    }
    HRESULT Save(const char16_t*, int32_t) override { return E_NOTIMPL; }

    // The table is static, so the span stays valid after the return. A property with one function
    // can only be read.
    static std::span<const Member> members() {
        static constexpr Member all[] = {
            method<&Sample::add>("Add"),
            method<&Sample::form>("Form"),
            method<&Sample::echo>("Echo"),
            method<&Sample::joined>("Joined"),
            method<&Sample::number>("Number"),
            method<&Sample::grid>("Grid"),
            method<&Sample::change>("Change"),
            method<&Sample::fill>("Fill"),
            method<&Sample::list>("List"),
            property<&Sample::rate, &Sample::setRate>("Rate"),
            property<&Sample::title>("Title").asDefault(),
            property<&Sample::item, &Sample::setItem>("Item"),
            property<&Sample::child>("Child"),
            property<&Sample::hidden>("Hidden"),
            property<&Sample::none>("None"),
            property<&Sample::alive>("Alive"),
            method<&Sample::book>("Book"),
            method<&Sample::bookElsewhere>("BookElsewhere"),
            property<&Sample::booked>("Booked"),
            method<&Sample::crash>("Crash"),
            method<&Sample::wait>("Wait"),
        };
        return all;
    }

private:
    double rate_ = 0;
    std::map<std::pair<int32_t, int32_t>, std::string> items_;
    int32_t booked_ = 0;
};

}   // namespace

// The class that is asked for isn't looked at: any identifier gets the factory for Sample.
KZ_API HRESULT DllGetClassObject(const GUID&, const GUID& id, void** out) {
    return giveFactory<Sample>(id, out);
}
