// C++ programs that use instances, values and arrays of scripts.

#include "fixture.h"

namespace {

// What it declares is there for all objects.
constexpr const char* tellers = R"(global type tellers from Application
end type
external prototypes
   function long following (long n) native "Functions80.dll"
end prototypes
)";
// The tests ask for these names in lower case, as pay for Pay. Secret, Hidden and Ring are there
// to be refused from outside. Make and Renew set an object's Next to the object itself, so
// counting references alone couldn't free it.
constexpr const char* account = R"(global type n_account from NonVisualObject
private:
   long Secret = 1
public:
   string Owner = "Anna"
   decimal Balance
   n_account Next
   blob(100) Seal
   event long Ring ()
end type
external prototypes
   function long callBack (long n) native "Functions80.dll"
end prototypes
public function decimal Pay (decimal amount, readonly string note, ref string answer)
   Balance += amount
   answer = note + "!"
   return Balance
end function
public function long Count (long n)
   return n + 1
end function
public function string Count (string text)
   return text + "+"
end function
public function string Joined (string text, readonly string other)
   text += other
   return text
end function
public function string Same (readonly string text)
   return text
end function
public function long Fail (long n)
   return 10 / n
end function
public function long FailInside (long n)
   try
      return Fail(n)
   catch (RuntimeError e)
      return -1
   end try
end function
public function long Sum (long items[])
   long i, all
   for i = 1 to UpperBound(items)
      all += items[i]
   end for
   return all
end function
public function long At (long table[2, 0 to 2], long row, long column)
   return table[row, column]
end function
public function long CountOf (n_account accounts[])
   long i, n
   for i = 1 to UpperBound(accounts)
      if IsValid(accounts[i]) then n += 1
   end for
   return n
end function
public function string NameOf (n_account other)
   return other.Owner
end function
public subroutine Fill (ref string texts[])
   texts[3] = "three"
end subroutine
public function n_account Make ()
   Next = create n_account
   Next.Next = Next
   Next.Owner = "Bert"
   return Next
end function
public subroutine Stop ()
   halt
end subroutine
public subroutine End ()
   destroy this
end subroutine
public subroutine Renew (ref n_account other)
   other = create n_account
   other.Next = other
   other.Owner = "Dora"
end subroutine
public subroutine Ask (ref decimal amount)
   amount = 12.75
end subroutine
public subroutine Forget ()
   SetNull(Next)
end subroutine
public function string Shared ()
   n_account other
   if SharedObjectRegister("n_account", "one") <> ResultSuccess then return "not made"
   SharedObjectGet("one", other)
   return other.Joined("a", "b")
end function
public function string Outside ()
   long i, n
   string told
   for i = 1 to 1000
      n = following(n)
   end for
   told = String(n)
   for i = 2 to 0 step -1
      told += " " + String(callBack(i))
   end for
   SetNull(i)
   if IsNull(following(i)) then told += " null"
   try
      following(-1)
   catch (RuntimeError problem)
      told += " " + Left(problem.GetText(), 7)
   end try
   try
      following(-3)
   catch (RuntimeError greedy)
      told += " " + Left(greedy.GetText(), 12)
   end try
   try
      following(-2)
   catch (RuntimeError other)
      told += " " + Left(other.GetText(), 12)
   end try
   return told + " " + String(following(1))
end function
private function long Hidden ()
   return 1
end function
)";

// Each names the types that it uses in an order of its own.
constexpr const char* palette = R"(global type n_palette from NonVisualObject
public:
   e_size Size = Large
   e_colour Colour = Green
   n_account Owner
   n_palette Next
   long Numbers[3]
   long More[]
   any Thing
   decimal(2) Price
   n_palette Others[]
   event Destructor ()
end type
event Destructor ()
   if IsValid(Owner) then Owner.Owner += " is free"
end event
public function any ColourOf ()
   return Colour
end function
)";
// The forms of Kind differ in the type of their one parameter alone, so a call has to know what
// type a value has. Any takes a value of undeclared type and turns it into an e_colour first.
constexpr const char* painter = R"(global type n_painter from NonVisualObject
public:
   e_colour Colour
end type
public function string Kind (e_colour colour)
   if colour = Green then return "green"
   return "other"
end function
public function string Kind (n_account account)
   return "account"
end function
public function string Kind (n_palette palette)
   return "palette"
end function
public function string OfSize (e_size size)
   return "size"
end function
public function string Any (any thing)
   e_colour colour = thing
   return Kind(colour)
end function
public function string Owner (n_account account)
   if IsValid(account) then return "somebody"
   return "nobody"
end function
public subroutine Find (ref n_account account)
   account = create n_account
end subroutine
)";

// Nobody sets zero, so it is 0 and the division fails while the object is still being created.
constexpr const char* faulty = R"(global type n_faulty from NonVisualObject
   event long Constructor ()
end type
event long Constructor ()
   long zero
   return 1 / zero
end event
)";

}   // namespace

// The first caller has the library compiled, and later ones get the same path. libraries comes
// before library because the lambda copies into its folder.
const std::string& compiledLibrary() {
    static const TestLibraries libraries;
    static const std::string library = [] {
        // application ends with the lambda, hence the copy: the returned path leads into the
        // folder of libraries, which is static.
        Compiled application(Compiled::Sources{
            {"tellers.sra", tellers},
            {"n_account.sru", account},
            {"n_faulty.sru", faulty},
            {"e_size.sru", "global type e_size enumeration\n small\n large\nend type\n"},
            {"e_colour.sru", "global type e_colour enumeration\n red\n green\nend type\n"},
            {"n_palette.sru", palette},
            {"n_painter.sru", painter},
        });
        // An ASSERT can't stand here, as it returns no value and the lambda has to return a
        // string.
        EXPECT_EQ(application.messages, "");
        std::filesystem::copy_file(application.library(), libraries.folder() + "/account.kzl");
        return libraries.folder() + "/account.kzl";
    }();
    return library;
}

namespace {

class NativeCalls : public NativeSession {
protected:
    using NativeSession::NativeSession;

    // Members named read hide the free functions of that name. Without the :: this one would
    // choose itself and never end.
    static std::string read(IKZIString* string) { return ::read(string); }
    // Gives (none) if there is no value or GetString reports a status below 0, which is how tests
    // see that a call gave no string.
    static std::string read(IKZIValue* value) {
        Counted<IKZIString> found;
        return value && value->GetString(found.out()) >= 0 ? read(found.get()) : "(none)";
    }
    Counted<IKZIValue> value(int32_t type) {
        Counted<IKZIValue> made;
        EXPECT_EQ(CreateKZIValue(type, session.get(), made.out()), 0);
        return made;
    }
    Counted<IKZIValue> number(int32_t n) {
        Counted<IKZIValue> made = value(kzi_long);
        EXPECT_EQ(made->SetLong(n), 0);
        return made;
    }
    // The mode decides what the call does to the value. By reference, the script's answer is read
    // from this same value afterwards; by value, the argument is empty after the call and needs
    // SetValue to serve again.
    static Counted<IKZIArgument> argument(const Counted<IKZIValue>& value, int32_t mode) {
        Counted<IKZIArgument> made;
        EXPECT_EQ(CreateKZIArgument(value.get(), mode, made.out()), 0);
        return made;
    }
    // The pointers often come from temporaries in the caller's braces. These live until the whole
    // expression ends, so after InvokeByName has returned. Result, exception and message are
    // replaced here, so what a test still wants of an earlier call it must copy first.
    int32_t call(const char* name, std::initializer_list<IKZIArgument*> arguments) {
        const std::vector<IKZIArgument*> all(arguments);
        badArgument = -1;
        const int32_t status = instance->InvokeByName(text(name).get(), all.data(), static_cast<int32_t>(all.size()),
                                                      result.out(), exception.out(), &badArgument);
        // Empties the holder, or a call without an exception would leave the message of the one
        // before.
        message.out();
        if (exception) exception->GetMessage(message.out());
        return status;
    }
    int32_t longResult() {
        int32_t found = -1;
        if (result) result->GetLong(&found);
        return found;
    }

    Counted<IKZIValue> result;
    Counted<IKZIException> exception;
    Counted<IKZIString> message;
    // Index from 0 of the argument that was refused, or -1 if none was named.
    int32_t badArgument = -1;
};

// Balance starts at 0 and stays with the object, so the first call gives 0 + 12.5 = 12.5 and the
// second 12.5 + 12.5 = 25. Doubles hold both exactly.
TEST_F(NativeCalls, PassArgumentsInAllWays) {
    const auto amount = value(kzi_decimal), note = value(kzi_string), answer = value(kzi_string);
    Counted<IKZIDecimal> decimal;
    CreateKZIDecimal(decimal.out());
    decimal->SetDouble(12.5);
    amount->SetDecimal(decimal.get());
    note->SetString(text("thanks").get());
    answer->SetString(text("").get());
    const auto byValue = argument(amount, argument_by_value), readOnly = argument(note, argument_readonly),
               byReference = argument(answer, argument_by_reference);
    for (const double expected : {12.5, 25.0}) {
        // A call empties a by-value argument, as the check for null below shows, so the second
        // round has to fill it again.
        EXPECT_EQ(byValue->SetValue(amount.get()), 0);
        ASSERT_EQ(call("pay", {byValue.get(), readOnly.get(), byReference.get()}), 0) << read(message.get());
        double balance = 0;
        EXPECT_EQ(result->GetDecimal(decimal.out()), 0);
        EXPECT_EQ(decimal->GetDouble(&balance), 0);
        EXPECT_EQ(balance, expected);
        EXPECT_EQ(read(answer.get()), "thanks!");
        EXPECT_EQ(read(note.get()), "thanks");
        Counted<IKZIValue> used;
        int32_t isNull = 0;
        byValue->GetValue(used.out());
        used->IsNull(&isNull);
        EXPECT_EQ(isNull, 1);
    }
}

// amount has no decimal in it yet, so it can't tell how many places to keep. Cut to one place,
// 12.75 would come back different. As 51/4 it is exact in a double.
TEST_F(NativeCalls, FillNewDecimalsWithAllTheirPlaces) {
    const auto amount = value(kzi_decimal);
    ASSERT_EQ(call("ask", {argument(amount, argument_by_reference).get()}), 0) << read(message.get());
    Counted<IKZIDecimal> decimal;
    double found = 0;
    EXPECT_EQ(amount->GetDecimal(decimal.out()), 0);
    EXPECT_EQ(decimal->GetDouble(&found), 0);
    EXPECT_EQ(found, 12.75);
}

// A function that is called again isn't sought again. Whoever lends a text keeps it as it is.
TEST_F(NativeCalls, PassTextsAgainAndAgain) {
    // Joined appends to its own parameter, and the lender's text must not follow, in either mode.
    // Rounds 0 and 2 add ! to the long text, round 1 gives a!, and round 3 gives null.
    for (const int32_t first : {argument_by_value, argument_readonly})
        for (const int32_t second : {argument_by_value, argument_readonly})
            for (int i = 0; i < 4; ++i) {
                const auto one = value(kzi_string), other = value(kzi_string);
                one->SetString(text(i % 2 ? "a" : "a text that is longer than a register").get());
                // Round 3 leaves other null, and a text with null added is null as a whole.
                if (i < 3) other->SetString(text("!").get());
                ASSERT_EQ(call("joined", {argument(one, first).get(), argument(other, second).get()}), 0);
                const std::string kept = i % 2 ? "a" : "a text that is longer than a register";
                int32_t isNull = 0;
                result->IsNull(&isNull);
                EXPECT_EQ(isNull ? "null" : read(result.get()), i < 3 ? kept + "!" : "null");
                EXPECT_EQ(read(one.get()), kept);
            }
}

// A function may give back the very text that it was lent.
TEST_F(NativeCalls, GiveBackTextsThatAreNobodyElses) {
    // Same returns its readonly parameter, so lent, first and result might share one text. Lent
    // and first are changed in turn, and result must still have what was given. The readonly
    // argument isn't emptied and follows lent, so it serves for six calls.
    const auto lent = value(kzi_string);
    const auto only = argument(lent, argument_readonly);
    for (int i = 0; i < 3; ++i) {
        const std::string given = "a text that is longer than a register, " + std::to_string(i);
        lent->SetString(text(given).get());
        ASSERT_EQ(call("same", {only.get()}), 0);
        const Counted<IKZIValue> first = result;
        ASSERT_EQ(call("same", {only.get()}), 0);
        // Nearly as long as the text before, so if it were written over the same characters,
        // result would show it.
        lent->SetString(text("another text of about that very length").get());
        EXPECT_EQ(first->SetString(text("changed").get()), 0);
        EXPECT_EQ(read(result.get()), given);
        lent->SetNull(1);
        EXPECT_EQ(read(result.get()), given);
    }
}

TEST_F(NativeCalls, FindTheFunctionByItsArguments) {
    const auto n = argument(number(41), argument_readonly);
    EXPECT_EQ(call("count", {n.get()}), 0);
    EXPECT_EQ(longResult(), 42);
    const auto letters = value(kzi_string);
    letters->SetString(text("a").get());
    EXPECT_EQ(call("count", {argument(letters, argument_by_value).get()}), 0);
    EXPECT_EQ(read(result.get()), "a+");

    // Called with the long in n. Count fails for its capital letter, Hidden is private, Ring is an
    // event and Owner a field. Sum is found but takes an array, hence another message. For owner
    // there is no text, which read shows as (null).
    const std::pair<const char*, const char*> refused[] = {
        {"Count", "No method for member name"}, {"hidden", "No method for member name"},
        {"ring", "No method for member name"},  {"owner", "(null)"},
        {"sum", "No matching method"},
    };
    for (const auto& [name, why] : refused) {
        EXPECT_EQ(call(name, {n.get()}), KZRESULT_FAIL) << name;
        EXPECT_EQ(read(message.get()), why) << name;
    }
    // No Count takes two arguments, yet the message is about the null one, so arguments are
    // converted before a form is chosen. The second argument has index 1.
    EXPECT_EQ(call("count", {n.get(), nullptr}), KZRESULT_FAIL);
    EXPECT_EQ(badArgument, 1);
    EXPECT_EQ(read(message.get()), "Argument conversion failed");

    // Detached, so the array owns these references until the loop at the end releases them. The
    // names after the function's get 3 and 4 in a row, although no Count has a parameter m.
    IKZIString* names[] = {text("count").detach(), text("n").detach(), text("m").detach()};
    int32_t ids[3] = {};
    EXPECT_EQ(instance->GetIdsOfNames(names, 3, ids), 0);
    EXPECT_EQ(ids[1], 3);
    EXPECT_EQ(ids[2], 4);
    IKZIArgument* arguments[] = {n.get()};
    // GetIdsOfNames was told nothing of types, so here too the argument picks the form for long.
    EXPECT_EQ(instance->InvokeById(ids[0], arguments, 1, result.out(), nullptr, nullptr), 0);
    EXPECT_EQ(longResult(), 42);
    for (IKZIString* name : names) name->Release();
}

// Errors must come out alike in a lone call and between BeginCall and EndCall. Fail(0) divides 10
// by 0 uncaught, FailInside(0) catches that and returns -1, and Fail(5) gives 10 / 5 = 2
// afterwards.
TEST_F(NativeCalls, TellWhatWentWrongInAScript) {
    for (const bool isWithin : {false, true}) {
        if (isWithin) instance->BeginCall();
        Counted<IKZIErrorInfo> info;
        EXPECT_EQ(call("fail", {argument(number(0), argument_readonly).get()}), KZRESULT_FAIL);
        EXPECT_EQ(read(message.get()), "Unexpected error executing method");
        ASSERT_EQ(KZUtil_GetErrorInfo(info.out()), 0) << isWithin;
        Counted<IKZIString> description;
        info->GetDescription(description.out());
        EXPECT_TRUE(read(description.get()).starts_with("Divide by zero")) << read(description.get());
        EXPECT_TRUE(read(description.get()).ends_with(" : 1 :")) << read(description.get());
        // Asking hands the error over, so a second time there is none.
        EXPECT_EQ(KZUtil_GetErrorInfo(info.out()), KZRESULT_FAIL);

        EXPECT_EQ(call("failinside", {argument(number(0), argument_readonly).get()}), 0);
        EXPECT_EQ(longResult(), -1);
        EXPECT_EQ(call("fail", {argument(number(5), argument_readonly).get()}), 0);
        EXPECT_EQ(longResult(), 2);
        if (isWithin) instance->EndCall();
    }
}

// The error comes from n_faulty's constructor, and the same session must still create an n_account
// after it. Both attempts write to instance, so the fixture's own object is let go.
TEST_F(NativeCalls, GoOnAfterAConstructorThatFails) {
    Counted<IKZISession> other;
    ASSERT_EQ(CreateKZISession(nullptr, text(compiledLibrary()).get(), session_pcode, nullptr, other.out()), 0);
    Counted<IKZIErrorInfo> info;
    Counted<IKZIString> description;
    EXPECT_EQ(other->CreateInstance(text("n_faulty").get(), instance.out()), KZRESULT_FAIL);
    ASSERT_EQ(KZUtil_GetErrorInfo(info.out()), 0);
    info->GetDescription(description.out());
    EXPECT_TRUE(read(description.get()).starts_with("Divide by zero")) << read(description.get());
    EXPECT_EQ(other->CreateInstance(text("n_account").get(), instance.out()), 0);
}

TEST_F(NativeCalls, ReadAndWriteFields) {
    Counted<IKZIValue> owner;
    EXPECT_EQ(instance->GetPropertyByName(text("owner").get(), owner.out()), 0);
    EXPECT_EQ(read(owner.get()), "Anna");
    owner->SetString(text("Clara").get());
    EXPECT_EQ(instance->SetPropertyByName(text("owner").get(), owner.get()), 0);
    EXPECT_EQ(instance->GetPropertyByName(text("owner").get(), result.out()), 0);
    EXPECT_EQ(read(result.get()), "Clara");
    EXPECT_EQ(instance->GetPropertyByName(text("secret").get(), result.out()), KZRESULT_FAIL);

    // This one is read by a function, and nobody writes it.
    Counted<IKZIInstance> definition;
    // owner holds a string, which is no class definition. The write is answered with 0 and changes
    // nothing: the name below is still n_account.
    EXPECT_EQ(instance->SetPropertyByName(text("classdefinition").get(), owner.get()), 0);
    ASSERT_EQ(instance->GetPropertyByName(text("classdefinition").get(), result.out()), 0);
    ASSERT_EQ(result->GetObject(definition.out()), 0);
    EXPECT_EQ(definition->GetPropertyByName(text("name").get(), result.out()), 0);
    EXPECT_EQ(read(result.get()), "n_account");
}

// Classes number the types that they use, each in its own way.
TEST_F(NativeCalls, KnowTypesInEveryClass) {
    // n_palette uses e_size before e_colour, n_painter begins with e_colour and comes to e_size
    // last. A type number passed on unchanged could thus mean another type there. Large and Green
    // are both the second value of their enumeration, so the value alone can't tell a size from a
    // colour.
    Counted<IKZIInstance> palette, painter;
    ASSERT_EQ(session->CreateInstance(text("n_palette").get(), palette.out()), 0);
    ASSERT_EQ(session->CreateInstance(text("n_painter").get(), painter.out()), 0);
    instance = painter;
    // Rows with (none) are calls to be refused: a colour is no size and a size no colour. Owner
    // and Next have no object, so account and palette show that a null still has its field's
    // class.
    const std::tuple<const char*, const char*, const char*> cases[] = {
        {"colour", "kind", "green"}, {"colour", "ofsize", "(none)"}, {"size", "ofsize", "size"},
        {"size", "kind", "(none)"},  {"owner", "kind", "account"},   {"next", "kind", "palette"},
        {"colour", "any", "green"},
    };
    Counted<IKZIValue> field;
    for (const auto& [name, function, expected] : cases) {
        ASSERT_EQ(palette->GetPropertyByName(text(name).get(), field.out()), 0);
        // The status isn't looked at, since a refused call leaves no string in result.
        call(function, {argument(field, argument_readonly).get()});
        EXPECT_EQ(read(result.get()), expected) << name << " " << function;
    }
    ASSERT_EQ(palette->GetPropertyByName(text("colour").get(), field.out()), 0);
    EXPECT_EQ(painter->SetPropertyByName(text("colour").get(), field.get()), 0);
    EXPECT_EQ(palette->SetPropertyByName(text("size").get(), field.get()), KZRESULT_FAIL);
    // ColourOf returns any, and its value must still be an e_colour for Kind to choose by it.
    EXPECT_EQ(palette->InvokeByName(text("colourof").get(), nullptr, 0, field.out(), nullptr, nullptr), 0);
    EXPECT_EQ(call("kind", {argument(field, argument_by_value).get()}), 0);
    EXPECT_EQ(read(result.get()), "green");
}

// An empty object value has no class to go by and must still fit ref n_account. Find puts a new
// account in it, with Anna as its Owner. After SetNull it can be filled again.
TEST_F(NativeCalls, FillEmptyVariablesForObjects) {
    ASSERT_EQ(session->CreateInstance(text("n_painter").get(), instance.out()), 0);
    const auto found = value(kzi_object);
    ASSERT_EQ(call("find", {argument(found, argument_by_reference).get()}), 0) << read(message.get());
    Counted<IKZIInstance> account;
    ASSERT_EQ(found->GetObject(account.out()), 0);
    EXPECT_EQ(account->GetPropertyByName(text("owner").get(), result.out()), 0);
    EXPECT_EQ(read(result.get()), "Anna");
    found->SetNull(1);
    EXPECT_EQ(call("find", {argument(found, argument_by_reference).get()}), 0);
    EXPECT_EQ(call("owner", {argument(value(kzi_object), argument_by_value).get()}), 0);
    EXPECT_EQ(read(result.get()), "nobody");
}

// A field takes what a script could assign to it. What is refused changes nothing, also not the next call.
TEST_F(NativeCalls, GiveFieldsValuesOfTheirTypeAlone) {
    Counted<IKZIInstance> palette;
    ASSERT_EQ(session->CreateInstance(text("n_palette").get(), palette.out()), 0);
    Counted<IKZIArrayBounds> bounds;
    Counted<IKZIArrayBoundsList> dimensions;
    CreateKZIArrayBounds(1, 2, session.get(), bounds.out());
    CreateKZIArrayBoundsList(dimensions.out());
    dimensions->Add(bounds.get());
    const auto arrayOf = [&](int32_t type) {
        Counted<IKZIArray> array;
        EXPECT_EQ(CreateKZIArray(dimensions.get(), type, session.get(), array.out()), 0);
        auto made = value(kzi_array);
        EXPECT_EQ(made->SetArray(array.get()), 0);
        return made;
    };
    const auto letters = value(kzi_string), account = value(kzi_object);
    letters->SetString(text("a").get());
    account->SetObject(instance.get());
    // The last part tells whether the field takes the value. Price is a decimal and takes a long.
    // More is an array of long and takes one of int. Owner takes an n_account or no object, while
    // Next wants an n_palette. Thing is any and takes an array as well as an object.
    const std::tuple<const char*, Counted<IKZIValue>, bool> cases[] = {
        {"price", arrayOf(kzi_long), false},
        {"price", letters, false},
        {"price", number(3), true},
        {"price", account, false},
        {"numbers", number(3), false},
        {"numbers", arrayOf(kzi_long), true},
        {"numbers", arrayOf(kzi_string), false},
        {"more", arrayOf(kzi_int), true},
        {"owner", account, true},
        {"owner", letters, false},
        {"next", account, false},
        {"owner", value(kzi_object), true},
        {"thing", arrayOf(kzi_string), true},
        {"thing", account, true},
    };
    for (const auto& [name, given, isTaken] : cases) {
        EXPECT_EQ(palette->SetPropertyByName(text(name).get(), given.get()), isTaken ? 0 : KZRESULT_FAIL) << name;
        EXPECT_EQ(call("count", {argument(number(1), argument_readonly).get()}), 0) << "after " << name;
    }
    Counted<IKZIArray> array;
    ASSERT_EQ(palette->GetPropertyByName(text("numbers").get(), result.out()), 0);
    ASSERT_EQ(result->GetArray(array.out()), 0);
    // Numbers[3] was given an array with bounds 1 to 2. Index 3 can still be read, so the field
    // took the elements and not the bounds.
    const int32_t third = 3;
    EXPECT_EQ(array->GetAt(&third, 1, result.out()), 0);   // the field has its size still
}

TEST_F(NativeCalls, KeepObjectsThatNobodyElseHas) {
    ASSERT_EQ(call("make", {}), 0);
    // The object's Next is itself, and the account's Next refers to it too. After forget, made
    // alone holds it from outside; without that hold the collector could take it.
    const Counted<IKZIValue> made = result;
    EXPECT_EQ(call("forget", {}), 0);   // it still has itself, so the collector looks for it
    for (int i = 0; i < 3; ++i) {
        // Moving the clock and then calling a script gives the collector its chance to run. Count
        // changes nothing that is checked here.
        testing_platform::advanceClock(1000);
        EXPECT_EQ(call("count", {argument(number(1), argument_readonly).get()}), 0);
    }
    Counted<IKZIInstance> other;
    ASSERT_EQ(made->GetObject(other.out()), 0);
    EXPECT_EQ(other->GetPropertyByName(text("owner").get(), result.out()), 0);
    EXPECT_EQ(read(result.get()), "Bert");
}

TEST_F(NativeCalls, LeaveWhatAFieldHasToTheCollector) {
    Counted<IKZIArrayBounds> bounds;
    Counted<IKZIArrayBoundsList> dimensions;
    CreateKZIArrayBounds(1, 1, session.get(), bounds.out());
    CreateKZIArrayBoundsList(dimensions.out());
    dimensions->Add(bounds.get());
    {
        // The palette becomes an element of its own Others and has the account as Owner. When the
        // block ends, the native holders go and just that ring is left. The collector has to find
        // it, although native code and not a script made the references.
        Counted<IKZIInstance> palette;
        Counted<IKZIArray> array;
        ASSERT_EQ(session->CreateInstance(text("n_palette").get(), palette.out()), 0);
        const auto owner = value(kzi_object), itself = value(kzi_object), others = value(kzi_array);
        EXPECT_EQ(owner->SetObject(instance.get()), 0);
        EXPECT_EQ(itself->SetObject(palette.get()), 0);
        CreateKZIUnboundedArrayOfObject(dimensions.get(), text("n_palette").get(), session.get(), array.out());
        const int32_t first = 1;
        EXPECT_EQ(array->SetAt(&first, 1, itself.get()), 0);
        EXPECT_EQ(others->SetArray(array.get()), 0);
        EXPECT_EQ(palette->SetPropertyByName(text("owner").get(), owner.get()), 0);
        EXPECT_EQ(palette->SetPropertyByName(text("others").get(), others.get()), 0);
    }
    // The account is still held by the fixture. When the palette goes, its Destructor adds to the
    // account's Owner, so the text below shows that it ran, and once.
    for (int i = 0; i < 3; ++i) {
        testing_platform::advanceClock(1000);
        EXPECT_EQ(call("count", {argument(number(1), argument_readonly).get()}), 0);
    }
    EXPECT_EQ(instance->GetPropertyByName(text("owner").get(), result.out()), 0);
    EXPECT_EQ(read(result.get()), "Anna is free");   // by its destructor
}

// Modules have functions that scripts call with numbers, and that may call scripts themselves. The application's own file
// declares them, whether the session names it or not.
TEST_F(NativeCalls, ComeBackThroughAModule) {
    Counted<IKZISession> nameless;
    Counted<IKZIInstance> theirs;
    ASSERT_EQ(CreateKZISession(nullptr, text(compiledLibrary()).get(), session_pcode, nullptr, nameless.out()), 0);
    ASSERT_EQ(nameless->CreateInstance(text("n_account").get(), theirs.out()), 0);
    for (const Counted<IKZIInstance>& each : {theirs, instance, instance}) {
        instance = each;
        ASSERT_EQ(call("outside", {}), 0) << read(message.get());
        // following adds 1 a thousand times; callBack gives 5, 10 and -1 for 2, 1 and 0, as
        // FailInside would; null comes back as null. For -1, -3 and -2 following fails, and the
        // first 7, 12 and 12 characters of the errors are kept. At last following(1) gives 2, so
        // calls still work after the failures.
        EXPECT_EQ(read(result.get()), "1000 5 10 -1 null below 0 std::bad_all The function 2");
    }
    obThis* runtime = nullptr;
    session->GetRuntime(&runtime);
    runtime->secured = 1;   // functions of modules are refused then, also those that were called before
    EXPECT_EQ(call("outside", {}), KZRESULT_FAIL);
}

TEST_F(NativeCalls, GoOnAfterAScriptThatStops) {
    // halt makes the call fail, but the object goes on, and Count gives 1 + 1 = 2. An object that
    // destroys itself is no failure for that call; later ones fail, although instance still has
    // its reference.
    EXPECT_EQ(call("stop", {}), KZRESULT_FAIL);
    EXPECT_EQ(call("count", {argument(number(1), argument_readonly).get()}), 0);
    EXPECT_EQ(longResult(), 2);
    EXPECT_EQ(call("end", {}), 0) << read(message.get());
    EXPECT_EQ(call("count", {argument(number(1), argument_readonly).get()}), KZRESULT_FAIL);   // the object is gone
    EXPECT_EQ(instance->GetPropertyByName(text("owner").get(), result.out()), KZRESULT_FAIL);
}

TEST_F(NativeCalls, KeepObjectsThatAScriptHasPutThere) {
    // Renew hands its object out by reference and not as a result. It replaces the account in
    // other, its Next is itself, and other is what holds it from outside. Written back without
    // such a hold, it could be collected in the rounds below.
    const auto other = value(kzi_object);
    EXPECT_EQ(other->SetObject(instance.get()), 0);
    ASSERT_EQ(call("renew", {argument(other, argument_by_reference).get()}), 0) << read(message.get());
    for (int i = 0; i < 3; ++i) {
        testing_platform::advanceClock(1000);
        EXPECT_EQ(call("count", {argument(number(1), argument_readonly).get()}), 0);
    }
    Counted<IKZIInstance> renewed;
    ASSERT_EQ(other->GetObject(renewed.out()), 0);
    EXPECT_EQ(renewed->GetPropertyByName(text("owner").get(), result.out()), 0);
    EXPECT_EQ(read(result.get()), "Dora");
}

TEST_F(NativeCalls, PassArrays) {
    Counted<IKZIArrayBounds> bounds;
    Counted<IKZIArrayBoundsList> dimensions;
    Counted<IKZIArray> array;
    CreateKZIArrayBounds(1, 4, session.get(), bounds.out());
    CreateKZIArrayBoundsList(dimensions.out());
    dimensions->Add(bounds.get());
    ASSERT_EQ(CreateKZIUnboundedArray(dimensions.get(), kzi_long, session.get(), array.out()), 0);
    // The elements are 10, 20, 30 and 40, so Sum gives 100 in either mode.
    for (int32_t i = 1; i <= 4; ++i) EXPECT_EQ(array->SetAt(&i, 1, number(10 * i).get()), 0);
    const auto items = value(kzi_array), texts = value(kzi_array);
    EXPECT_EQ(items->SetArray(array.get()), 0);
    for (const int32_t mode : {argument_readonly, argument_by_value}) {
        EXPECT_EQ(call("sum", {argument(items, mode).get()}), 0) << read(message.get());
        EXPECT_EQ(longResult(), 100);
    }

    ASSERT_EQ(CreateKZIUnboundedArray(dimensions.get(), kzi_string, session.get(), array.out()), 0);
    EXPECT_EQ(texts->SetArray(array.get()), 0);
    ASSERT_EQ(call("fill", {argument(texts, argument_by_reference).get()}), 0) << read(message.get());
    // Taken from the value again, since that is where the script's change arrives.
    EXPECT_EQ(texts->GetArray(array.out()), 0);
    const int32_t third = 3, beyond = 5;
    EXPECT_EQ(array->GetAt(&third, 1, result.out()), 0);
    EXPECT_EQ(read(result.get()), "three");
    EXPECT_EQ(array->GetAt(&beyond, 1, result.out()), KZRESULT_FAIL);
    EXPECT_EQ(array->SetAt(&third, 1, number(1).get()), KZRESULT_FAIL);
}

TEST_F(NativeCalls, PassTables) {
    Counted<IKZIArrayBoundsList> dimensions;
    CreateKZIArrayBoundsList(dimensions.out());
    // First the rows, 1 to 2, then the columns, 0 to 2, in the order of the script's table[2, 0 to
    // 2].
    for (const auto& [lower, upper] : {std::pair(1, 2), std::pair(0, 2)}) {
        Counted<IKZIArrayBounds> bounds;
        CreateKZIArrayBounds(lower, upper, session.get(), bounds.out());
        dimensions->Add(bounds.get());
    }
    Counted<IKZIArray> table, copy;
    ASSERT_EQ(CreateKZIArray(dimensions.get(), kzi_long, session.get(), table.out()), 0);
    for (int32_t row = 1; row <= 2; ++row)
        for (int32_t column = 0; column <= 2; ++column) {
            const int32_t at[] = {row, column};
            EXPECT_EQ(table->GetAt(at, 2, result.out()), 0);
            EXPECT_EQ(longResult(), 0);   // as in a script's own array
            // Row 2, column 1 gets 10 * 2 + 1 = 21. With rows and columns mixed up, At would find
            // 12.
            EXPECT_EQ(table->SetAt(at, 2, number(10 * row + column).get()), 0);
        }
    // outside asks for row 3 of 2. place is valid, but not when it's passed as one index for two
    // dimensions.
    const int32_t place[] = {2, 1}, outside[] = {3, 0};
    EXPECT_EQ(table->GetAt(outside, 2, result.out()), KZRESULT_FAIL);
    EXPECT_EQ(table->GetAt(place, 1, result.out()), KZRESULT_FAIL);
    // The copy gets 0 in this place, and At still reads 21 from the table, so they share no
    // elements.
    EXPECT_EQ(table->Clone(copy.out()), 0);
    EXPECT_EQ(copy->SetAt(place, 2, number(0).get()), 0);
    const auto items = value(kzi_array);
    EXPECT_EQ(items->SetArray(table.get()), 0);
    ASSERT_EQ(call("at", {argument(items, argument_readonly).get(), argument(number(2), argument_readonly).get(),
                          argument(number(1), argument_readonly).get()}),
              0)
        << read(message.get());
    EXPECT_EQ(longResult(), 21);

    // Arrays of objects are made with the name of their class. They refuse a number, and
    // CreateKZIArray, which is given no class, refuses kzi_object.
    Counted<IKZIArray> accounts;
    ASSERT_EQ(CreateKZIArrayOfObject(dimensions.get(), text("n_account").get(), session.get(), accounts.out()), 0);
    EXPECT_EQ(accounts->SetAt(place, 2, number(0).get()), KZRESULT_FAIL);
    EXPECT_EQ(CreateKZIArray(dimensions.get(), kzi_object, session.get(), accounts.out()), KZRESULT_FAIL);
}

TEST_F(NativeCalls, PassObjects) {
    Counted<IKZIArrayBounds> bounds;
    Counted<IKZIArrayBoundsList> dimensions;
    Counted<IKZIArray> accounts;
    CreateKZIArrayBounds(1, 3, session.get(), bounds.out());
    CreateKZIArrayBoundsList(dimensions.out());
    dimensions->Add(bounds.get());
    ASSERT_EQ(CreateKZIUnboundedArrayOfObject(dimensions.get(), text("n_account").get(), session.get(), accounts.out()),
              0);
    const auto one = value(kzi_object), all = value(kzi_array);
    EXPECT_EQ(one->SetObject(instance.get()), 0);
    // CountOf goes through 3 places and finds an object in the second alone, so it gives 1.
    const int32_t second = 2;
    EXPECT_EQ(accounts->SetAt(&second, 1, one.get()), 0);
    EXPECT_EQ(all->SetArray(accounts.get()), 0);
    ASSERT_EQ(call("countof", {argument(all, argument_readonly).get()}), 0) << read(message.get());
    EXPECT_EQ(longResult(), 1);

    // The first call takes the object out of this argument, as the null shows. The second then
    // passes no object, and reading other.Owner fails in the script.
    const auto byValue = argument(one, argument_by_value);
    ASSERT_EQ(call("nameof", {byValue.get()}), 0) << read(message.get());
    EXPECT_EQ(read(result.get()), "Anna");
    int32_t isNull = 0;
    byValue->GetValue(result.out());
    result->IsNull(&isNull);
    EXPECT_EQ(isNull, 1);
    EXPECT_EQ(call("nameof", {byValue.get()}), KZRESULT_FAIL);   // of nobody
}

}   // namespace
