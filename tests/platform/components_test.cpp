// The component layer: values that say their type, arrays, class ids, and objects by their class.

#include "platform/components.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "platform/components/type_library_text.h"
#include "platform/counted.h"
#include "platform/testing.h"
#include "velmorandine/automation_objects.h"

namespace {

using automation::Value;

std::string changed(const Value& from, VARTYPE type) {
    Value to;
    const HRESULT result = VariantChangeType(&to, &from, type);
    if (result == DISP_E_OVERFLOW) return "overflow";
    if (result == DISP_E_TYPEMISMATCH) return "mismatch";
    if (result < 0) return "failed";
    EXPECT_EQ(to.type, type);
    return to.as<std::string>();
}

class Greeter final : public automation::Automated<Greeter> {
public:
    std::string greet(const std::string& name, std::optional<std::string> word) {
        return word.value_or("Hello") + " " + name;
    }
    static std::span<const automation::Member> members() {
        static constexpr automation::Member all[] = {automation::method<&Greeter::greet>("Greet").asDefault()};
        return all;
    }
};

}   // namespace

TEST(Components, ValuesChangeTheirType) {
    struct Case {
        Value from;
        VARTYPE type;
        const char* text;
    };
    const Case cases[] = {
        {2.5, VT_I4, "2"},
        {3.5, VT_I4, "4"},
        {-2.5, VT_I2, "-2"},
        {"2.50001", VT_I4, "3"},
        {32768, VT_I2, "overflow"},
        {-1, VT_UI1, "overflow"},
        {1e30, VT_I8, "overflow"},
        {"9007199254740993", VT_I8, "9007199254740993"},
        {"-9223372036854775808", VT_I8, "-9223372036854775808"},
        {"-9223372036854775809", VT_I8, "overflow"},
        {"18446744073709551615", VT_UI8, "18446744073709551615"},
        {0.1, VT_DECIMAL, "0.1"},
        {"79228162514264337593543950335", VT_DECIMAL, "79228162514264337593543950335"},
        {"79228162514264337593543950336", VT_DECIMAL, "overflow"},
        {"1e-3", VT_DECIMAL, "0.001"},
        {17.255555, VT_CY, "17.2556"},
        {"-0.00005", VT_CY, "0"},
        {"1e300", VT_R8, "1e+300"},
        {"1e300", VT_R4, "overflow"},
        {" 12 ", VT_R8, "12"},
        {"12 apples", VT_R8, "mismatch"},
        {"", VT_I4, "mismatch"},
        {true, VT_I4, "-1"},
        {"TRUE", VT_BOOL, "True"},
        {0, VT_BOOL, "False"},
        {Value(), VT_I4, "0"},
        {Value(), VT_BSTR, ""},
        {Value::null(), VT_I4, "mismatch"},
        {"2026-12-24 18:30", VT_DATE, "2026-12-24 18:30:00"},
        {"1899-12-29 06:00:00", VT_DATE, "1899-12-29 06:00:00"},
        {"2026-02-30", VT_DATE, "mismatch"},
        {automation::Date{-1.25}, VT_R8, "-1.25"},
        {100000.0, VT_BSTR, "100000"},   // not 1e+05
        {"Größe 東京 😀", VT_BSTR, "Größe 東京 😀"},
    };
    for (const auto& [from, type, text] : cases) EXPECT_EQ(changed(from, type), text) << type;
}

TEST(Components, ArraysCheckSubscriptsAndOwnTheirItems) {
    const SAFEARRAYBOUND bounds[] = {{2, 5}, {3, -1}};
    SAFEARRAY* array = SafeArrayCreate(VT_BSTR, 2, bounds);
    const int32_t last[] = {6, 1}, outside[] = {7, 1};
    Value text("x"), other;
    EXPECT_EQ(SafeArrayPutElement(array, last, &text.text), S_OK);
    EXPECT_EQ(SafeArrayPutElement(array, outside, &text.text), DISP_E_BADINDEX);
    SAFEARRAY* copy = nullptr;
    EXPECT_EQ(SafeArrayCopy(array, &copy), S_OK);
    SafeArrayDestroy(array);
    BSTR* items = nullptr;
    SafeArrayAccessData(copy, reinterpret_cast<void**>(&items));
    EXPECT_EQ(automation::textOf(items[5]), "x");
    SafeArrayDestroy(copy);

    const SAFEARRAYBOUND huge[] = {{0x10000, 0}, {0x10000, 0}, {0x10000, 0}, {0x10000, 0}};
    EXPECT_EQ(SafeArrayCreate(VT_I4, 4, huge), nullptr);
    EXPECT_EQ(SafeArrayCreate(VT_BLOB, 1, bounds), nullptr);
}

TEST(Components, ClassIdsAreTextsOfOneForm) {
    GUID id;
    EXPECT_EQ(CLSIDFromString(u"{4e1b7c20-93D5-4A6F-B208-5C71E63D0102}", &id), S_OK);
    EXPECT_EQ(platform::idText(id), "{4E1B7C20-93D5-4A6F-B208-5C71E63D0102}");
    for (const char16_t* wrong : {u"", u"{4e1b7c20-93D5-4A6F-B208-5C71E63D010}",
                                  u"{4e1b7c20-93D5-4A6F-B208-5C71E63D01023", u"{4e1b7c20-93D5-4A6FxB208-5C71E63D0102}"})
        EXPECT_EQ(CLSIDFromString(wrong, &id), CO_E_CLASSSTRING);
}

TEST(Components, FactoriesOfTheThreadMakeObjects) {
    const GUID id = {1, 2, 3, {}};
    void* made = nullptr;
    EXPECT_EQ(CoCreateInstance(id, IDispatch::id, &made), REGDB_E_CLASSNOTREG);
    automation::Counted<IUnknown> factory;
    *factory.out() = new automation::Factory<Greeter>;
    uint32_t number = 0;
    ASSERT_EQ(CoRegisterClassObject(id, factory.get(), &number), S_OK);
    automation::Counted<IDispatch> object;
    ASSERT_EQ(CoCreateInstance(id, IDispatch::id, reinterpret_cast<void**>(object.out())), S_OK);
    const automation::Object greeter(object.get());
    EXPECT_EQ(greeter.call("greet", "Anna").as<std::string>(), "Hello Anna");
    EXPECT_EQ(greeter.call("Greet", "Anna", "Good morning").as<std::string>(), "Good morning Anna");
    EXPECT_THROW(greeter.call("Greet"), automation::Failure);
    EXPECT_THROW(greeter.call("Greet", 1, 2, 3), automation::Failure);
    EXPECT_EQ(CoRevokeClassObject(number), S_OK);
    EXPECT_EQ(CoCreateInstance(id, IDispatch::id, &made), REGDB_E_CLASSNOTREG);
}

TEST(Components, ErrorsWaitUntilTheyAreTaken) {
    automation::Counted<ICreateErrorInfo> made;
    ASSERT_EQ(CreateErrorInfo(made.out()), S_OK);
    made->SetDescription(u"Sold out");
    SetErrorInfo(automation::query<IErrorInfo>(made.get()).get());
    automation::Counted<IErrorInfo> taken;
    EXPECT_EQ(GetErrorInfo(taken.out()), S_OK);
    Value text;
    text.type = VT_BSTR;
    taken->GetDescription(&text.text);
    EXPECT_EQ(text.as<std::string>(), "Sold out");
    EXPECT_EQ(GetErrorInfo(taken.out()), S_FALSE);
}

TEST(Components, TypeLibrariesAreTexts) {
    const testing_platform::TemporaryFolder folder;
    const std::string path = folder.path() + "/shop.tlb",
                      text =
                          "library Shop {4E1B7C20-93D5-4A6F-B208-5C71E63D0901} 1.2 language 9\n"
                          "text Prices and orders\n"
                          "help 17 shop.hlp\n"
                          "\n"
                          "enum Colour {4E1B7C20-93D5-4A6F-B208-5C71E63D0902}\n"
                          "   value -1 None\n"
                          "\n"
                          "dispatch DStock {4E1B7C20-93D5-4A6F-B208-5C71E63D0903}\n"
                          "   get 1 long Count ()\n"
                          "   method hidden 2 double Price (in text Article, out Colour* Shade, in any[] Others)\n"
                          "      text Of a piece\n"
                          "   variable 3 text Name\n"
                          "\n"
                          "class Stock {4E1B7C20-93D5-4A6F-B208-5C71E63D0904}\n"
                          "   implements DStock default\n"
                          "   implements DStock default source\n";
    std::istringstream lines(text);
    platform::TypeLibrary library;
    ASSERT_TRUE(platform::readTypeLibrary(lines, &library));
    EXPECT_EQ(platform::saveTypeLibrary(library, path), S_OK);
    std::ostringstream written;
    written << std::ifstream(path).rdbuf();
    EXPECT_EQ(written.str(), text);

    using automation::Counted;
    Counted<ITypeLib> opened;
    ASSERT_EQ(LoadTypeLib(Value(path).text, opened.out()), S_OK);
    Counted<ITypeInfo> stock, interface, colour;
    ASSERT_EQ(opened->GetTypeInfoOfGuid(library.types[2].id, stock.out()), S_OK);
    uint32_t reference = 0, index = 0, count = 0;
    ASSERT_EQ(stock->GetRefTypeOfImplType(0, &reference), S_OK);
    ASSERT_EQ(stock->GetRefTypeInfo(reference, interface.out()), S_OK);
    EXPECT_EQ(stock->GetRefTypeOfImplType(2, &reference), TYPE_E_ELEMENTNOTFOUND);
    const FUNCDESC* price = nullptr;
    ASSERT_EQ(interface->GetFuncIndexOfMemId(2, DISPATCH_METHOD, &index), S_OK);
    ASSERT_EQ(interface->GetFuncDesc(index, &price), S_OK);
    const TYPEDESC& shade = price->parameters[1].type;
    EXPECT_EQ(shade.type, VT_PTR);
    const TYPEATTR* attributes = nullptr;
    ASSERT_EQ(interface->GetRefTypeInfo(shade.pointed->reference, colour.out()), S_OK);
    ASSERT_EQ(colour->GetTypeAttr(&attributes), S_OK);
    EXPECT_EQ(attributes->kind, TKIND_ENUM);
    BSTR names[3];
    ASSERT_EQ(interface->GetNames(2, names, 3, &count), S_OK);
    EXPECT_EQ(platform::takeUtf8(names[0]) + platform::takeUtf8(names[1]) + platform::takeUtf8(names[2]),
              "PriceArticleShade");

    for (const char* damaged : {"", "library x", "library Shop {4E1B7C20-93D5-4A6F-B208-5C71E63D0901} 1\n"}) {
        std::ofstream(path) << damaged;
        EXPECT_EQ(LoadTypeLib(Value(path).text, opened.out()), TYPE_E_CANTLOADLIBRARY);
    }
}

// Somebody looks for an object in a list that has no reference of its own, while the last one goes.
TEST(Components, AnObjectThatIsEndingIsNotFoundAgain) {
    struct Listed final : platform::CountedObject<Listed, IUnknown> {
        explicit Listed(bool& wasFound) : wasFound(wasFound) {}
        ~Listed() { wasFound = addReferenceWhileAlive(); }
        using CountedObject::addReferenceWhileAlive;
        bool& wasFound;
    };
    bool wasFound = true;
    auto* const object = new Listed(wasFound);
    EXPECT_TRUE(object->addReferenceWhileAlive());
    EXPECT_EQ(object->Release(), 1u);
    object->Release();
    EXPECT_FALSE(wasFound);
}
