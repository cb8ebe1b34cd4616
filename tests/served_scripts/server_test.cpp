// Programs that know nothing of the run time drive classes of scripts.

#include "ole/server/class_factory.h"

#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>

#include "../ole/fixture.h"
#include "ole/dispatcher_functions.h"
#include "ole/member_lists.h"
#include "ole/script_objects.h"
#include "ole/server/host_functions.h"
#include "ole/server/object_control.h"
#include "ole/server/registration.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"
#include "velmorandine/automation_objects.h"

using automation::Failure;
using automation::Object;
using automation::Value;

namespace {

constexpr const char* stock = R"(global type n_stock from NonVisualObject
private:
   long Secret = 1
public:
   string Owner = "Größe"
   decimal Balance
   long Table[2, 0 to 2]
   string Names[]
   n_stock Next
   any Thing
   blob Picture
   ErrorAction Mood
   date Due
   time Opens
   date Holidays[]
   privatewrite long Sold = 7
   event long Ring ()
   event long TakenIntoUse () for kzm_component_activate
   event long MayBeShared () for kzm_component_canbepooled
end type
event long TakenIntoUse ()
   Owner = "a client"
   return 0
end event
event long MayBeShared ()
   return 1
end event
public function decimal Pay (decimal amount, readonly string note, ref string answer)
   Balance += amount
   answer = note + "!"
   return Balance
end function
public function long Count (long n)
   return n + 1
end function
public function long Share (long persons)
   return 100 / persons
end function
public function n_stock Make (string owner)
   Next = create n_stock
   Next.Owner = owner
   return Next
end function
public function string OwnerOf (n_stock other)
   if IsNull(other) then return "nobody"
   return other.Owner
end function
public function string Host ()
   ContextInformation information
   string name, short
   GetService("ContextInformation", information)
   information.GetName(name)
   information.GetShortName(short)
   return name + "/" + short
end function
public function string RateOf (OleObject sample)
   sample.Rate = sample.Rate + 1
   return String(sample.Rate)
end function
private function OleObject Connected (string className)
   OleObject other
   other = create OleObject
   other.NewObject(className)
   return other
end function
public function string Drive (string className)
   OleObject other
   string answer
   other = Connected(className)
   other.Table[2, 1] = 5
   other.Pay(2.5, "rent", ref answer)
   return String(other.Balance) + answer + String(other.Table[2, 1])
end function
public function string DrivePay (string className)
   string answer
   return String(Connected(className).Pay("2.5", "rent", ref answer)) + answer
end function
public function long SizeOf (blob data)
   return Len(data)
end function
public function string DriveWithObjects (string className)
   OleObject other
   other = Connected(className)
   return String(other.RateOf(Connected("Shop.Sample"))) + String(other.SizeOf(Blob("abc")) = Len(Blob("abc")))
end function
public function long MakeOther (string libraryList)
   OleObject application, other
   application = Connected("Velmorandine.Application")
   application.LibraryList = libraryList
   other = application.CreateObject("n_stock")
   return other.Count(1)
end function
public function long Problem (string className)
   try
      Connected(className).Share(0)
   catch (OLERuntimeError problem)
      return problem.Number
   end try
   return 0
end function
public function boolean ComesBack ()
   n_stock other
   other = Connected("Shop.Sample").Echo(this)
   return other = this
end function
public subroutine Twice (ref long numbers[])
   long i
   for i = 1 to UpperBound(numbers)
      numbers[i] = numbers[i] * 2
   end for
end subroutine
public function string Dates (date day, time hour, date others[])
   return String(day, "yyyy-mm-dd") + String(hour, " hh:mm ") + String(UpperBound(others)) + String(others[1], " dd.mm.")
end function
public subroutine Postpone (ref date day)
   day = RelativeDate(day, 1)
end subroutine
public function string Pack (Size size, ErrorAction how, ref decimal weight)
   weight = weight * 2
   return String(size = Large) + String(how = ErrorRetry) + String(Mood = how)
end function
public function double Sum (double numbers[])
   long i
   double all
   for i = 1 to UpperBound(numbers)
      if not IsNull(numbers[i]) then all += numbers[i]
   end for
   return all
end function
public subroutine End ()
   destroy this
end subroutine
private function long Hidden ()
   return 1
end function
)";
// The variable n starts as 0, so the constructor fails and no object of this class can be created.
constexpr const char* broken = R"(global type n_broken from NonVisualObject
   event long Constructor ()
end type
event long Constructor ()
   long n
   return 1 / n
end event
)";

// Callers from outside pass the numbers: 0 is Small and 1 is Large.
constexpr const char* sizes = "global type Size enumeration\n   Small\n   Large\nend type\n";

// Compiled once, before the first session of a program.
const std::string& stockLibrary() {
    // Made before the file below, so the folder exists when the library is copied into it.
    static const testing_platform::TemporaryFolder folder;
    static const std::string file = [] {
        Compiled application(Compiled::Sources{{"n_stock.sru", stock}, {"n_broken.sru", broken}, {"Size.sru", sizes}});
        EXPECT_EQ(application.messages, "");
        // The application ends with this lambda, while the tests need its library until the
        // program ends.
        std::filesystem::copy_file(application.library(), folder.path() + "/stock.kzl");
        return folder.path() + "/stock.kzl";
    }();
    return file;
}

// Gives each test an application object and an n_stock made by it, both new.
class Server : public Automation {
protected:
    Server() {
        // Called for its effect: the compiler has to run before the application object is created
        // in the next line. As an argument further down it would come too late.
        stockLibrary();
        server_ = Object::create("Velmorandine.Application");
        server_.set("LibraryList", stockLibrary());
        object = server_.call("CreateObject", "n_stock").as<Object>();
    }

    static constexpr const char* stock_id = "{11111111-2222-3333-4444-777777777777}";
    // Leads from the name Shop.Stock to the class id, and from there to the class of the script
    // and its library. Tests that create the object by name have to call this first.
    static void registerStock() {
        const std::string key = "CLSID\\" + std::string(stock_id);
        enter("Shop.Stock\\CLSID", stock_id);
        enter(key + "\\InProcServer32", "rari80.dll");
        enter(key + "\\Velmorandine\\ClassName", "n_stock");
        enter(key + "\\Velmorandine\\LibraryList", stockLibrary());
    }

    // The result starts as DISPID_UNKNOWN, since a failure isn't reported in any other way here.
    static DISPID numberOf(const Object& object, const char16_t* name) {
        DISPID number = DISPID_UNKNOWN;
        object.get()->GetIDsOfNames(IID_NULL, &name, 1, 0, &number);
        return number;
    }
    // What a failing use says.
    template <class Use>
    static std::string problemOf(Use use) {
        try {
            use();
        } catch (const Failure& failure) {
            return failure.what();
        }
        // Lets a test compare with "none" when it matters that a use fails, but not with which
        // words.
        return "none";
    }

    // Destroyed in reverse order, so the object goes before its server.
    // ObjectsOfScriptsComeBackAsThemselves lets go of the server first.
    Object server_, object;
};

}   // namespace

TEST_F(Server, FunctionsAndFieldsAreFoundByName) {
    // The case of a name doesn't matter, so COUNT finds Count.
    EXPECT_EQ(object.call("COUNT", 4).as<int32_t>(), 5);
    EXPECT_EQ(object.get("owner").as<std::string>(), "Größe");
    object.set("Owner", "東京");
    EXPECT_EQ(object.get("Owner").as<std::string>(), "東京");
    object.set("Balance", 12.5);
    EXPECT_EQ(object.get("Balance").as<double>(), 12.5);
    // Null can be stored in a field of type any, and below in a string too.
    object.set("Thing", Value::null());
    EXPECT_TRUE(object.get("Thing").isNothing());
    object.set("Owner", Value::null());
    EXPECT_TRUE(object.get("Owner").isNothing());
    object.set("Picture", std::vector<uint8_t>{1, 2, 3});
    EXPECT_EQ(object.get("Picture").as<std::vector<uint8_t>>(), (std::vector<uint8_t>{1, 2, 3}));
    EXPECT_EQ(object.get("Sold").as<int32_t>(), 7);
    // Private members, events and names that don't exist give the same message, so a caller can't
    // tell them apart.
    for (const char* hidden : {"Secret", "Hidden", "Ring", "Nothing"})
        EXPECT_EQ(problemOf([&] { object.get(hidden); }), "The object has no member " + std::string(hidden) + ".");
    // Sold is declared privatewrite: it could be read above, but not be set from outside.
    EXPECT_NE(problemOf([&] { object.set("Sold", 8); }), "none");
}

TEST_F(Server, DatesFitWhatIsDeclared) {
    using automation::Date;
    const double day = 46081;   // 28 February 2026
    // Builds an array of dates whose lower bound is 0, as other programs do.
    const auto dates = [](std::vector<double> days) {
        const SAFEARRAYBOUND bound = {static_cast<uint32_t>(days.size()), 0};
        Value made;
        made.type = VT_ARRAY | VT_DATE;
        made.array = SafeArrayCreate(VT_DATE, 1, &bound);
        for (int32_t i = 0; i < static_cast<int32_t>(days.size()); ++i)
            SafeArrayPutElement(made.array, &i, &days[static_cast<size_t>(i)]);
        return made;
    };
    // A quarter of a day is six in the morning. A date field drops the time, and the time field
    // below drops the day.
    object.set("Due", Date{day + 0.25});
    EXPECT_EQ(object.get("Due").as<Date>().days, day);
    object.set("Opens", Date{day + 0.25});
    EXPECT_EQ(object.get("Opens").as<Date>().days, 0.25);
    object.set("Holidays", dates({day, day + 1}));
    // Scripts count from 1, so item 2 is the one that had index 1 in the array passed in.
    EXPECT_EQ(object.get("Holidays", 2).as<Date>().days, day + 1);
    object.set("Holidays", 2, Date{day});
    EXPECT_EQ(object.get("Holidays", 2).as<Date>().days, day);
    // The day, then 0.5 as noon, the number of items, and the first item: one day after 28
    // February 2026 is 1 March.
    EXPECT_EQ(object.call("Dates", Date{day}, Date{0.5}, dates({day + 1, day})).as<std::string>(),
              "2026-02-28 12:00 2 01.03.");

    Value variable(Date{day}), reference;
    // A reference to a whole variant, through which the script's ref argument gets back to the
    // variable.
    reference.type = VT_BYREF | VT_VARIANT;
    reference.variant = &variable;
    object.call("Postpone", reference);
    EXPECT_EQ(variable.as<Date>().days, day + 1);
}

// Other programs have only numbers for enumerations, and scripts write decimals as doubles.
TEST_F(Server, NumbersFitWhatIsDeclared) {
    object.set("Mood", 2);
    EXPECT_EQ(object.get("Mood").as<int32_t>(), 2);
    // A script in a session of its own, which reaches n_stock as an OleObject. Each run() creates
    // a new one.
    const std::string client =
        "OleObject application, other\ndecimal weight = 1.25\napplication = create OleObject\n"
        "application.NewObject(\"Velmorandine.Application\")\napplication.LibraryList = \"" +
        stockLibrary() + "\"\nother = application.CreateObject(\"n_stock\")\n";
    // Size 1 is Large, how is ErrorRetry and equals Mood, and 1.25 has been doubled to 2.5: true
    // four times.
    EXPECT_EQ(run(client + "other.Mood = ErrorRetry\n"
                           "return other.Pack(1, ErrorRetry, ref weight) + String(weight = 2.5)"),
              "truetruetruetrue");
    // Size 0 is Small, and 1 is neither ErrorRetry nor the Mood of a new object. A double still
    // has steps of 0.25 at the first number and of 0.5 at twice that, so both are exact and no
    // digit may get lost on the way.
    EXPECT_EQ(run(client + "weight = 1234567890123456.25\n"
                           "return other.Pack(0, 1, ref weight) + String(weight)"),
              "falsefalsefalse2469135780246912.5");
}

TEST_F(Server, ArraysWithNullsFitTypedOnes) {
    // An array of doubles has no place for a null, so the items can't simply be taken over as
    // numbers. Sum() leaves the null out: 1 + 3 is 4.
    EXPECT_EQ(
        run("OleObject application, other\ndouble x[]\nx = {1, 2, 3}\nSetNull(x[2])\napplication = create OleObject\n"
            "application.NewObject(\"Velmorandine.Application\")\napplication.LibraryList = \"" +
            stockLibrary() + "\"\nother = application.CreateObject(\"n_stock\")\nreturn String(other.Sum(x))"),
        "4");
}

TEST_F(Server, SubscriptsChooseItems) {
    // Table is declared as [2, 0 to 2], so rows run from 1 to 2 and columns from 0 to 2.
    object.set("Table", 2, 1, 21);
    object.set("Table", 1, 2, 12);
    EXPECT_EQ(object.get("Table", 2, 1).as<int32_t>(), 21);
    EXPECT_EQ(object.get("Table").type, VT_ARRAY | VT_I4);
    object.set("Names", 3, "three");
    // Names has no fixed size. Setting item 3 makes it grow, and the items before it are empty.
    EXPECT_EQ(object.get("Names").as<std::vector<std::string>>(), (std::vector<std::string>{"", "", "three"}));
    // Row 3, column 3 and row 0 each lie just outside.
    for (const auto& [row, column] : {std::pair(3, 0), {1, 3}, {0, 0}})
        EXPECT_NE(problemOf([&] { object.get("Table", row, column); }), "none");
    // Table has two dimensions, so one subscript is too few. Reading item 4 of Names fails as
    // well: setting makes an array grow, reading doesn't.
    EXPECT_NE(problemOf([&] { object.get("Table", 1); }), "none");
    EXPECT_NE(problemOf([&] { object.get("Names", 4); }), "none");
    EXPECT_EQ(problemOf([&] { object.get("Owner", 1); }), "Property accessed as array is not an array.");

    // The text is the column here, and a column has to be a number.
    Value subscripts[] = {Value("one"), Value(2)};   // the last one first
    DISPPARAMS given = {subscripts, nullptr, 2, 0};
    uint32_t badArgument = 0;
    EXPECT_EQ(object.get()->Invoke(numberOf(object, u"table"), IID_NULL, 0, DISPATCH_PROPERTYGET, &given, nullptr,
                                   nullptr, &badArgument),
              DISP_E_TYPEMISMATCH);
    EXPECT_EQ(badArgument, 1u);   // its place, from 1
}

TEST_F(Server, ArgumentsByReferenceComeBack) {
    // Belongs to the test. The script puts another string in its place, so what is freed at the
    // end is whatever the variable holds by then.
    BSTR answer = SysAllocString(u"old");
    Value arguments[] = {Value(), Value("rent"), Value(12.5)};   // the last one first
    // Turns the empty value into a reference to the string, which is what a ref argument needs.
    arguments[0].type = VT_BYREF | VT_BSTR;
    arguments[0].reference = &answer;
    DISPPARAMS given = {arguments, nullptr, 3, 0};
    Value result;
    EXPECT_EQ(
        object.get()->Invoke(numberOf(object, u"pay"), IID_NULL, 0, DISPATCH_METHOD, &given, &result, nullptr, nullptr),
        S_OK);
    // Balance starts at 0, so the sum is the amount itself.
    EXPECT_EQ(result.as<double>(), 12.5);
    EXPECT_EQ(automation::textOf(answer), "rent!");
    SysFreeString(answer);

    Value numbers(std::vector<int32_t>{1, 2, 3});
    Value reference;
    reference.type = VT_BYREF | VT_VARIANT;
    // The variant holds an array, and its items are changed for the caller: 1, 2, 3 become 2, 4,
    // 6.
    reference.variant = &numbers;
    given = {&reference, nullptr, 1, 0};
    EXPECT_EQ(object.get()->Invoke(numberOf(object, u"twice"), IID_NULL, 0, DISPATCH_METHOD, &given, nullptr, nullptr,
                                   nullptr),
              S_OK);
    EXPECT_EQ(numbers.as<std::vector<int32_t>>(), (std::vector<int32_t>{2, 4, 6}));
}

TEST_F(Server, ObjectsOfScriptsComeBackAsThemselves) {
    const Object made = object.call("Make", "Anna").as<Object>();
    // OwnerOf() declares an n_stock, so the object handed back must be recognised as the script's
    // own and not be taken for a foreign one.
    EXPECT_EQ(object.call("OwnerOf", made).as<std::string>(), "Anna");
    EXPECT_EQ(object.call("OwnerOf", Value::null()).as<std::string>(), "nobody");
    EXPECT_EQ(object.get("Next").as<Object>().get("Owner").as<std::string>(), "Anna");
    // A foreign object goes in as an OleObject. Its Rate was 0 and is 1 after the script has added
    // to it.
    EXPECT_EQ(object.call("RateOf", Object::create("Shop.Sample")).as<std::string>(), "1");
    // The object now holds itself, and must still work and let go.
    object.set("Next", object);
    server_ = {};   // the objects keep what they need
    EXPECT_EQ(object.get("Next").as<Object>().call("Count", 1).as<int32_t>(), 2);
    object = {};
    // Neither the server nor the object that made it is held here any more.
    EXPECT_EQ(made.call("Count", 2).as<int32_t>(), 3);
}

TEST_F(Server, ProblemsReachTheProgram) {
    const std::string problem = problemOf([&] { object.call("Share", 0); });
    EXPECT_TRUE(problem.starts_with("Divide by zero at line")) << problem;
    // The message carries the places as well: the class twice and the function in lower case.
    EXPECT_NE(problem.find(" : 1 : n_stock : n_stock : share : "), std::string::npos) << problem;
    // Share() takes one number, so neither the text nor the second argument fits.
    EXPECT_EQ(problemOf([&] { object.call("Share", "many", 2); }),
              "No method was found matching the name and argument list.");
    // A failed call leaves the object usable.
    EXPECT_EQ(object.call("Share", 4).as<int32_t>(), 25);

    const DISPID name = 1;
    Value argument(1);
    // Both hold the same argument. The first gives it a name, which a script's function can't
    // take.
    DISPPARAMS named = {&argument, &name, 1, 1}, plain = {&argument, nullptr, 1, 0};
    const DISPID count = numberOf(object, u"count");
    const auto invoke = [&](DISPID member, DISPPARAMS& given, uint16_t flags) {
        return object.get()->Invoke(member, IID_NULL, 0, flags, &given, nullptr, nullptr, nullptr);
    };
    EXPECT_EQ(invoke(count, named, DISPATCH_METHOD), DISP_E_NONAMEDARGS);
    // Count is a function, so its number is no use for setting a property.
    EXPECT_EQ(invoke(count, plain, DISPATCH_PROPERTYPUT), DISP_E_MEMBERNOTFOUND);
    for (const DISPID unknown : {0, -1, 1000})
        EXPECT_EQ(invoke(unknown, plain, DISPATCH_METHOD), DISP_E_MEMBERNOTFOUND);

    // A class that isn't found gives an empty object and no failure. One whose constructor fails
    // reports that failure, as the next check shows.
    EXPECT_FALSE(server_.call("CreateObject", "n_unknown").as<Object>());
    EXPECT_NE(problemOf([&] { server_.call("CreateObject", "n_broken"); }).find("Divide by zero"), std::string::npos);

    // The script destroys its own instance while the test still holds the object. Later calls must
    // find no member instead of an instance that is gone.
    object.call("End");
    EXPECT_EQ(invoke(count, plain, DISPATCH_METHOD), DISP_E_MEMBERNOTFOUND);
}

TEST_F(Server, CompilersRunBesideItAndAfterIt) {
    EXPECT_EQ(run("return String(sample.Add(2, 3))"), "5");
    // Object and server are both let go, and scripts of this process must run on as before.
    object = {};
    server_ = {};
    EXPECT_EQ(run("return String(sample.Add(3, 4))"), "7");
}

TEST_F(Server, TellsWhoItIs) {
    EXPECT_EQ(object.call("Host").as<std::string>(), "Velmorandine ActiveX Server/KZActXSvr");
    // Asked for by its own class id, the application returns itself and makes no second one.
    EXPECT_EQ(server_.call("CreateObject", "{4E1B7C22-93D5-4A6F-B208-5C71E63D0201}").as<Object>().get(), server_.get());
    server_.set("LibraryList", "other.kzl");
    EXPECT_EQ(server_.get("LibraryList").as<std::string>(), "other.kzl");
    // An object was created before the list was changed, and classes still come from the first
    // library. The new text can be read back but has no effect on this server.
    EXPECT_EQ(server_.call("CreateObject", "n_stock").as<Object>().call("Count", 1).as<int32_t>(), 2);

    DISPPARAMS none = {};
    // The interface argument of Invoke() is reserved and has to be IID_NULL.
    EXPECT_EQ(server_.get()->Invoke(1, IDispatch::id, 0, DISPATCH_PROPERTYGET, &none, nullptr, nullptr, nullptr),
              E_INVALIDARG);
    // Needs a new application, because the list counts until the first object is created.
    const Object other = Object::create("Velmorandine.Application");
    // Empty entries between the semicolons are passed over.
    other.set("LibraryList", ";;" + stockLibrary() + ";");
    EXPECT_TRUE(other.call("CreateObject", "n_stock").as<Object>());
}

TEST_F(Server, RegisteredClassesAreCreatedByTheirName) {
    const std::string key = "CLSID\\" + std::string(stock_id) + "\\Velmorandine\\";
    registerStock();
    // Starts with both entries empty and fills them one by one, so each result belongs to one
    // missing entry.
    enter(key + "ClassName", "");
    enter(key + "LibraryList", "");
    GUID classId;
    CLSIDFromString(u"{11111111-2222-3333-4444-777777777777}", &classId);
    const auto create = [&] {
        void* made = nullptr;
        const HRESULT result = CoCreateInstance(classId, IDispatch::id, &made);
        // Just the result matters here, so the object is released at once.
        if (made) static_cast<IDispatch*>(made)->Release();
        return result;
    };
    EXPECT_EQ(create(), E_FAIL);
    enter(key + "ClassName", "n_stock");
    // The class is named now but its library isn't, which gives another code than a missing name.
    EXPECT_EQ(create(), E_OUTOFMEMORY);
    enter(key + "LibraryList", stockLibrary());
    EXPECT_EQ(create(), S_OK);
    EXPECT_EQ(Object::create("Shop.Stock").call("Count", 1).as<int32_t>(), 2);
    enter(key + "BinaryType", "other");
    // The entries are read for each creation, so a class that worked a moment ago fails with
    // another BinaryType.
    EXPECT_EQ(create(), E_OUTOFMEMORY);

    void *first = nullptr, *second = nullptr;
    EXPECT_EQ(DllGetClassObject(classId, IClassFactory::id, &first), S_OK);
    EXPECT_EQ(DllGetClassObject(classId, IClassFactory::id, &second), S_OK);
    // There is one factory for a class, yet each request counts as a reference. That is why it is
    // released twice below.
    EXPECT_EQ(first, second);
    void* none = nullptr;
    EXPECT_EQ(DllGetClassObject(classId, IDispatch::id, &none), E_NOINTERFACE);
    EXPECT_EQ(DllGetClassObject(IDispatch::id, IDispatch::id, &none), E_FAIL);   // an unknown class, whatever is asked
    // Factories and objects are still held, so the library can't be unloaded.
    EXPECT_EQ(DllCanUnloadNow(), S_FALSE);
    static_cast<IClassFactory*>(first)->Release();
    static_cast<IClassFactory*>(second)->Release();
}

TEST_F(Server, ClassesDescribeThemselvesForTheRegistry) {
    const std::string id = "{11111111-2222-3333-4444-888888888888}", library = "{11111111-2222-3333-4444-999999999999}",
                      script = folder() + "/depot.reg", types = folder() + "/depot.tlb";
    // Called twice with the same arguments, before and after the registry script exists.
    const auto describe = [&] {
        return server_
            .call("WriteTypeLibrary", id, "n_stock", 0, 9, 2, 1, "A \"good\" stock", 0, "", library, types, script)
            .as<int32_t>();
    };
    // The type library is written together with entries in the registry script, so that script has
    // to be written first.
    EXPECT_EQ(describe(), -36);
    // The quotes in the description have to survive the syntax of the script, which puts texts in
    // quotes itself.
    EXPECT_EQ(server_.call("WriteRegistryScript", id, "n_stock", "Shop.Depot", 2, 1, "A \"good\" stock", script)
                  .as<int32_t>(),
              0);
    EXPECT_EQ(describe(), 0);
    // The folder doesn't exist, so the file can't be written.
    EXPECT_EQ(
        server_.call("WriteRegistryScript", id, "n_stock", "Shop.Depot", 2, 1, "", "/none/depot.reg").as<int32_t>(),
        -3);
    // Enters the script into the registry that this test uses. From here on Shop.Depot can be
    // created by its name, with or without the version 2.1.
    std::ofstream(folder() + "/registry.txt", std::ios::app) << std::ifstream(script).rdbuf();

    EXPECT_EQ(Object::create("Shop.Depot.2.1").call("Count", 1).as<int32_t>(), 2);
    const Object depot = Object::create("Shop.Depot");
    ITypeInfo* type = nullptr;
    ASSERT_EQ(depot.get()->GetTypeInfo(0, 0, &type), S_OK);
    const char16_t* name = u"Count";
    DISPID number = 0;
    EXPECT_EQ(type->GetIDsOfNames(&name, 1, &number), S_OK);
    // The type library and the object must agree on the numbers, since a program may take them
    // from one and call the other with them.
    EXPECT_EQ(number, numberOf(depot, name));
    type->Release();

    KZROIDISPATCHER* dispatcher = nullptr;
    KZROI_DispatcherCreate(&dispatcher);
    // Never shown. It just receives the lines that the dispatcher lists.
    const HWND list = CreateWindowExA(0, "LISTBOX", "", WS_POPUP, 0, 0, 50, 50, 0, 0, nullptr, nullptr);
    // Filter 0 lists functions and filter 2 properties. The search takes whole lines, starts at
    // the top because of the -1 in UINTPTR_MAX, and gives a negative number when nothing is found.
    const auto isListed = [&](int32_t filter, const char* line) {
        const KZROI_MEMBER_LISTING listing = {list, 0, filter};
        EXPECT_EQ(KZROI_DispatcherListBox(dispatcher, &listing), 0);
        return SendMessageA(list, LB_FINDSTRINGEXACT, UINTPTR_MAX, reinterpret_cast<intptr_t>(line)) >= 0;
    };
    // The code of the error is in the upper 16 bits of the result.
    EXPECT_EQ(KZROI_DispatcherListBox(dispatcher, nullptr) >> 16, -6101);
    EXPECT_EQ(KZROI_DispatcherOpenNew(dispatcher, "Shop.Depot"), 0);
    EXPECT_TRUE(isListed(0, "pay(double amount, string note, REF string answer)"));
    EXPECT_FALSE(isListed(0, "owner"));
    EXPECT_TRUE(isListed(2, "owner"));
    EXPECT_FALSE(isListed(2, "end"));
    KZROI_DispatcherDestroy(dispatcher);
    DestroyWindow(list);

    // Collects the lines: the request carries its address as a void pointer, because the callback
    // can't capture.
    std::string lines;
    KZOLE_ENUMREQUEST request = {KZOLE_ENUM_FUNCTIONS,
                                 [](const char* line, void* all) {
                                     *static_cast<std::string*>(all) += std::string(line) + "\n";
                                     return 0;
                                 },
                                 &lines, 0, nullptr};
    EXPECT_EQ(KZOLE_EnumClassMembers(id.c_str(), &request), 0);
    // A decimal of the script appears as a double, and below, an array by reference as REF any.
    EXPECT_NE(lines.find("double pay(double amount, string note, REF string answer)\n"), std::string::npos) << lines;
    EXPECT_NE(lines.find("end()\n"), std::string::npos);
    EXPECT_NE(lines.find("\ntwice(REF any numbers)\n"), std::string::npos);
    EXPECT_TRUE(lines.starts_with("owner(string owner)\n")) << lines;   // how it is set
    // Emptied, as the callback appends and the functions would otherwise be found among the
    // properties.
    lines.clear();
    request.mode = KZOLE_ENUM_PROPERTIES;
    EXPECT_EQ(KZOLE_EnumClassMembers(id.c_str(), &request), 0);
    EXPECT_NE(lines.find("string owner\n"), std::string::npos) << lines;
    // An enumeration appears as an int.
    for (const char* line : {"\nint mood\n", "OleObject classdefinition\n"})
        EXPECT_NE(lines.find(line), std::string::npos) << lines;
    EXPECT_EQ(lines.find("secret"), std::string::npos);
    EXPECT_EQ(KZOLE_EnumClassMembers("{11111111-2222-3333-4444-555555555555}", &request) >> 16, -4150);
    // A script that drives the class knows what its functions take.
    EXPECT_EQ(object.call("DrivePay", "Shop.Depot").as<std::string>(), "2.5rent!");
    // The sample's Rate goes from 0 to 1, and the blob has the same length on both sides.
    EXPECT_EQ(object.call("DriveWithObjects", "Shop.Depot").as<std::string>(), "1true");
}

TEST_F(Server, NamesOfTypesMayLeadInCircles) {
    const std::string id = "{11111111-2222-3333-4444-AAAAAAAAAAAA}", library = "{11111111-2222-3333-4444-BBBBBBBBBBBB}";
    // Leads from the class to its library, and from there to the file written below.
    enter("CLSID\\" + id + "\\TypeLib", library);
    enter("TypeLib\\" + library + "\\1.0\\9\\Win32", folder() + "/circle.tlb");
    // First stands for Second, and Second for a pointer to First. Following the names without a
    // limit would never end.
    std::ofstream(folder() + "/circle.tlb")
        << "library Circle " << library << " 1.0\n"
        << "alias Money " << library << " double\nalias First " << library << " Second\nalias Second " << library
        << " First*\ndispatch DCircle " << library << "\n   variable 1 First Endless\n   variable 2 Money Price\n"
        << "class Circle " << id << "\n   implements DCircle default\n";
    std::string lines;
    KZOLE_ENUMREQUEST request = {KZOLE_ENUM_PROPERTIES,
                                 [](const char* line, void* all) {
                                     *static_cast<std::string*>(all) += std::string(line) + "\n";
                                     return 0;
                                 },
                                 &lines, 0, nullptr};
    EXPECT_EQ(KZOLE_EnumClassMembers(id.c_str(), &request), 0);
    // Price is resolved through Money to double, although the endless one comes before it. Nothing
    // is said here about how that one is listed.
    EXPECT_NE(lines.find("double Price\n"), std::string::npos) << lines;
}

TEST_F(Server, ScriptsDriveScriptsOfOthers) {
    registerStock();
    // Balance is 2.5 after the payment, the answer is "rent!", and the item of Table that was set
    // comes back as 5.
    EXPECT_EQ(object.call("Drive", "Shop.Stock").as<std::string>(), "2.5rent!5");
    // The division by zero happens in the other object and is caught here as an OLERuntimeError
    // with this number.
    EXPECT_EQ(object.call("Problem", "Shop.Stock").as<int32_t>(), 35);
    EXPECT_EQ(object.call("MakeOther", stockLibrary()).as<int32_t>(), 2);
    // The object goes out through a foreign one that returns it, and has to compare equal to
    // itself.
    EXPECT_TRUE(object.call("ComesBack").as<bool>());
}

TEST_F(Server, InstallersEnterWhatTheyAreAskedFor) {
    // The first folder is required. The check that follows shows that nothing was entered before
    // the failure.
    EXPECT_EQ(KZROI_OLEUpdateRegistry(nullptr, "C:\\Tools", 0, 0, 1), -1);
    EXPECT_EQ(platform::classesText(".kwr"), "");
    EXPECT_EQ(KZROI_OLEUpdateRegistry("C:\\Tools", "C:\\Tools", 0, 0, 1), 0);
    // Programs are entered with the first folder, and the library below with the second. The
    // second call uses different folders so that the two can be told apart.
    EXPECT_EQ(platform::classesText("Kestrawin.Report.8\\Shell\\Open\\command"), "\"C:\\Tools\\QL80.EXE\" %1");
    EXPECT_EQ(KZROI_OLEUpdateRegistry("C:\\Tools", "C:\\Run", 0, 0, 0), 0);
    EXPECT_EQ(platform::classesText("CLSID\\{4E1B7C22-93D5-4A6F-B208-5C71E63D0201}\\InProcServer32"),
              "C:\\Run\\rari80.dll");
}

TEST_F(Server, TransactionServersKeepObjectsForTheirClients) {
    const auto control = platform::query<IObjectControl>(object.get());
    EXPECT_EQ(control->Activate(), S_OK);
    // The event is found by what it is declared for, kzm_component_activate, and not by its name
    // TakenIntoUse.
    EXPECT_EQ(object.get("Owner").as<std::string>(), "a client");
    control->Deactivate();
    // The result is what the script's event MayBeShared returns.
    EXPECT_EQ(control->CanBePooled(), 1);
}

TEST_F(Server, HostsCallScriptsWithValues) {
    const auto script = platform::query<ole::IScriptObject>(object.get());
    // A host works with the session and the instance behind the object, which a caller from
    // outside never sees.
    obThis* session = script->subject().session();
    ob_obinst* instance = script->instanceIn(session);
    // Makes the session the current one until the test ends.
    const native::CurrentSession current(session);

    const SAFEARRAYBOUND bound = {3, 0};
    Value arguments, result;
    // The arguments are in their natural order here, while Invoke() wants the last one first.
    arguments.array = SafeArrayCreate(VT_VARIANT, 1, &bound);
    arguments.type = VT_ARRAY | VT_VARIANT;
    const Value given[] = {Value(2.5), Value("rent"), Value("old")};
    // The array gets copies, so the given values stay as they are.
    for (int32_t i = 0; i < 3; ++i) SafeArrayPutElement(arguments.array, &i, &given[i]);
    EXPECT_EQ(KZOLE_InvokeKZFunction(session, instance, 0, 0, u"pay", 3, &arguments, &result), S_OK);
    EXPECT_EQ(result.as<double>(), 2.5);
    Value answer;
    const int32_t last = 2;
    // The ref argument came back in the array, as its third item, and not in the value it was
    // copied from.
    SafeArrayGetElement(arguments.array, &last, &answer);
    EXPECT_EQ(answer.as<std::string>(), "rent!");
    // By now the result holds a number, which is no array of arguments.
    EXPECT_EQ(KZOLE_InvokeKZFunction(session, instance, 0, 0, u"pay", 3, &result, &result), DISP_E_EXCEPTION);
    EXPECT_EQ(KZOLE_InvokeKZFunction(session, instance, 0, 0, u"host", 0, nullptr, &result), S_OK);

    EXPECT_EQ(KZOLE_SetSecureMode(session, 1), -97);
    EXPECT_EQ(KZOLE_SetSecureMode(session, 0), 0);
    const char* const libraries[] = {stockLibrary().c_str()};
    EXPECT_EQ(KZOLE_ObGlobalRefInLib(session, "n_stock", libraries, 1), 0);
}

TEST_F(Server, NothingIsLeftOfManyObjects) {
    const auto inUse = [] {
        std::ifstream file("/proc/self/statm");
        size_t pages = 0;
        // Reads two numbers into the same variable and so keeps the second, the pages that are
        // resident in memory.
        file >> pages >> pages;
        return pages;
    };
    const auto drive = [&](int32_t count) {
        for (int32_t i = 0; i < count; ++i) {
            const Object made = server_.call("CreateObject", "n_stock").as<Object>();
            ASSERT_EQ(made.call("Count", i).as<int32_t>(), i + 1);
            // The object made is also kept in Next, so letting go of the first has to free both.
            made.call("Make", "Anna");
        }
    };
    // Lets memory that is kept for reuse fill up first, so that the second round shows what is
    // lost for each object.
    drive(2000);
    const size_t before = inUse();
    drive(8000);
    // The second round makes 16000 objects. With pages of 4 KiB, 500 pages are about 128 bytes for
    // each, so even a small loss would show.
    EXPECT_LT(inUse(), before + 500);
}

TEST_F(Server, EachThreadDrivesItsOwnObjects) {
    std::atomic<int32_t> sum = 0;
    const auto drive = [&] {
        for (int32_t round = 0; round < 20; ++round) {
            // Made on the thread that uses it, and so are its objects.
            const Object server = Object::create("Velmorandine.Application");
            server.set("LibraryList", stockLibrary());
            for (int32_t i = 0; i < 50; ++i)
                sum += server.call("CreateObject", "n_stock").as<Object>().call("Count", i).as<int32_t>() - i;
        }
    };
    {
        // The threads are joined at the end of this block, so the sum is complete when it is
        // compared.
        std::vector<std::jthread> threads;
        for (int32_t i = 0; i < 4; ++i) threads.emplace_back(drive);
    }
    // Count(i) - i is 1 each time, and 4 threads with 20 rounds of 50 objects add up to 4000. A
    // mixed-up answer would change the sum.
    EXPECT_EQ(sum, 4000);
}
