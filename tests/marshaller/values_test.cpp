// Values of every type, there and back.

#include <fstream>
#include <iterator>
#include <random>

#include "appserver/client_library/serving.h"
#include "fixture.h"
#include "platform/module.h"

namespace {

// Script sources for a component and its client, and the tests that send values between them.
// SetUp turns the two tables of cases into functions of one client object, and a test runs such a
// function by name and compares the text that it returns. A value thus has to survive the way to
// the component and the way back before the text can match. The damage_ hook gets the bytes of
// requests and replies: one test only records them, another one spoils them. The broker test swaps
// pointers in the shared library binding, so it must put them back for the tests after it.
constexpr const char* server = R"(global type n_server from NonVisualObject
public:
   e_mood Feeling
   string Label
end type
public function long OfMood (e_mood v)
   return 1
end function
public function e_mood Ask ()
   return Sad
end function
public function long OfDays (s_day days[])
   return 1
end function
public function any Anything ()
   return 1
end function
public function integer OfInteger (integer v)
   return v
end function
public function long OfLong (long v)
   return v
end function
public function real OfReal (real v)
   return v
end function
public function double OfDouble (double v)
   return v
end function
public function decimal OfDecimal (decimal v)
   return v
end function
public function string OfString (string v)
   return v
end function
public function boolean OfBoolean (boolean v)
   return v
end function
public function unsignedinteger OfUnsigned (unsignedinteger v)
   return v
end function
public function unsignedlong OfUnsignedLong (unsignedlong v)
   return v
end function
public function blob OfBlob (blob v)
   return v
end function
public function date OfDate (date v)
   return v
end function
public function time OfTime (time v)
   return v
end function
public function datetime OfDateTime (datetime v)
   return v
end function
public function character OfCharacter (character v)
   return v
end function
public function s_box OfBox (s_box v)
   v.Name += "!"
   v.Parts[2] = 5
   return v
end function
public function long OfLists (long list[], integer grid[2, 3], string texts[])
   return list[1] + list[3] + grid[2, 1] + grid[2, 3] + UpperBound(texts)
end function
public function string OfReferences (ref string a, ref long list[], ref s_box box, ref integer grid[2, 2])
   string was
   was = a + String(UpperBound(list)) + box.Name + String(grid[2, 2])
   a = "changed"
   list[4] = 44
   box.Name = "other"
   grid[1, 2] = 12
   return was
end function
public function long OfResult (ref string text__out)
   long length
   length = Len(text__out)
   text__out = "given"
   return length
end function
public function integer Divide (integer a, integer b)
   return a / b
end function
public subroutine Fail () throws n_oops
   n_oops o
   o = create n_oops
   o.Reason = "late"
   throw o
end subroutine
public subroutine Refuse ()
   CORBANoPermission p
   p = create CORBANoPermission
   throw p
end subroutine
)";
constexpr const char* box = R"(global type s_box structure
   string Name
   decimal Price
   long Parts[]
end type
)";
constexpr const char* oops = R"(global type n_oops from ApplicationException
public:
   string Reason
end type
)";

// The body becomes the inside of the client function called function, so its line breaks and
// indentation are part of the script. In the refused table, expected is only the start of an error
// text, not a result.
struct Case {
    const char *function, *body, *expected;
};
// Several values sit at the edge of their type: -32768 for integer, 65535 for unsignedinteger,
// 4294967295 for unsignedlong. Where a function returns several things they are simply joined:
// f_box gives "box!", 2.5 and 5, hence "box!2.55". f_lists adds 1 + 3 + 10 + 100 and an upper
// bound of 0 for the empty list, which is 114. In f_references, "a3b22" is what the component saw
// before its changes, and the rest is what came back. f_out expects length 0, because the text
// "unseen" doesn't travel to the component.
constexpr Case cases[] = {
    {"f_integer", "return String(server.OfInteger(-32768))", "-32768"},
    {"f_long", "return String(server.OfLong(-70000))", "-70000"},
    {"f_converted", "return String(server.OfLong(7))", "7"},
    {"f_real", "return String(server.OfReal(1.5))", "1.5"},
    {"f_double", "double d = -2.25\n   return String(server.OfDouble(d))", "-2.25"},
    {"f_decimal", "return String(server.OfDecimal(-1234567890.125))", "-1234567890.125"},
    {"f_zero", "return String(server.OfDecimal(0))", "0"},
    {"f_string", "return server.OfString(\"Łódź\")", "Łódź"},
    {"f_empty", "return \"<\" + server.OfString(\"\") + \">\"", "<>"},
    {"f_null", "string s\n   SetNull(s)\n   return \"<\" + server.OfString(s) + \">\"", "< >"},
    {"f_boolean", "return String(server.OfBoolean(true))", "true"},
    {"f_unsigned", "return String(server.OfUnsigned(65535))", "65535"},
    {"f_ulong", "return String(server.OfUnsignedLong(4294967295))", "4294967295"},
    {"f_blob", "return String(server.OfBlob(Blob(\"ab\"))) + String(Len(server.OfBlob(Blob(\"abc\"))))", "ab3"},
    {"f_date", "return String(server.OfDate(Date(1850, 2, 28)), \"yyyy-mm-dd\")", "1850-02-28"},
    {"f_time", "return String(server.OfTime(Time(23, 59, 59)), \"hh:mm:ss\")", "23:59:59"},
    {"f_moment",
     "return String(server.OfDateTime(DateTime(Date(2026, 12, 25), Time(1, 1, 1))), \"yyyy-mm-dd hh:mm:ss\")",
     "2026-12-25 01:01:01"},
    {"f_character", "character c = \"x\"\n   return String(server.OfCharacter(c))", "x"},
    {"f_box",
     "s_box b\n   b.Name = \"box\"\n   b.Price = 2.5\n   b = server.OfBox(b)\n"
     "   return b.Name + String(b.Price) + String(b.Parts[2])",
     "box!2.55"},
    {"f_lists",
     "long l[] = {1, 2, 3}\n   integer g[2, 3]\n   string t[]\n   g[2, 1] = 10\n   g[2, 3] = 100\n"
     "   return String(server.OfLists(l, g, t))",
     "114"},
    {"f_references",
     "string a = \"a\", was\n   long l[] = {1, 2, 3}\n   s_box b\n   integer g[2, 2]\n   b.Name = \"b\"\n"
     "   g[2, 2] = 22\n   was = server.OfReferences(a, l, b, g)\n"
     "   return was + a + String(l[4]) + b.Name + String(g[1, 2])",
     "a3b22changed44other12"},
    {"f_out", "string a = \"unseen\"\n   return String(server.OfResult(a)) + a", "0given"},
    {"f_property", "server.Label = \"x\"\n   return server.Label + \"y\"", "xy"},
    {"f_divide",
     "try\n      server.Divide(1, 0)\n   catch (DivideByZeroError e)\n      return \"caught \" + String(e.Number)\n"
     "   end try\n   return \"none\"",
     "caught 1"},
    {"f_fail", "try\n      server.Fail()\n   catch (n_oops e)\n      return e.Reason\n   end try\n   return \"none\"",
     "late"},
    {"f_refuse",
     "try\n      server.Refuse()\n   catch (CORBANoPermission e)\n      return \"refused\"\n   end try\n"
     "   return \"none\"",
     "refused"},
};

// Nothing of an enumeration is on the stream, so the component isn't called at all.
constexpr Case refused[] = {
    {"f_item", "server.OfMood(Sad)", "ofmood"},         {"f_item_given", "server.Ask()", "ask"},
    {"f_item_within", "server.OfDays(days)", "ofdays"}, {"f_item_set", "server.Feeling = Sad", "feeling"},
    {"f_any", "server.Anything()", "anything"},
};

class Marshaller : public MarshallerTest {
protected:
    void SetUp() override {
        // The cases use the member server without creating it, so it has to be set before a
        // function is called.
        std::string client = "global type n_client from NonVisualObject\npublic:\n   n_server server\nend type\n";
        for (const Case& one : cases)
            client +=
                std::string("public function string ") + one.function + " ()\n   " + one.body + "\nend function\n";
        // These functions all declare days, though only OfDays needs it, so that one pattern fits
        // the whole table. The error is caught in the script and its text becomes the result,
        // which the test can then search.
        for (const Case& one : refused)
            client += std::string("public function string ") + one.function + " ()\n   s_day days[]\n   try\n      " +
                      one.body + "\n   catch (RuntimeError e)\n      return e.Text\n   end try\nend function\n";
        begin({{"e_mood.sru", "global type e_mood enumeration\n   Glad\n   Sad\nend type\n"},
               {"s_day.srs", "global type s_day structure\n   string Name\n   e_mood Mood\nend type\n"},
               {"s_box.srs", box},
               {"n_oops.sru", oops},
               {"n_server.sru", server},
               {"n_client.sru", client}});
    }
};

TEST_F(Marshaller, CarriesEveryType) {
    for (const Case& one : cases) EXPECT_EQ(call(one.function), one.expected) << one.function;
}

TEST_F(Marshaller, RefusesWhatWouldNotArrive) {
    for (const Case& one : refused) {
        // The text has to name the member in lower case, as in "ofmood (components can't", so a
        // refusal for another reason doesn't pass.
        const std::string text = call(one.function);
        EXPECT_NE(text.find(std::string(one.expected) + " (components can't"), std::string::npos) << text;
    }
    EXPECT_TRUE(operations_.empty());
}

// Its streams align and order values in their own way.
TEST_F(Marshaller, WorksOverTheBroker) {
    CorvClientBinding& library = corvane::library();
    // Puts the function that the library itself exports into the binding and returns the pointer
    // that was there before, for putting back at the end. The type of the function is deduced from
    // the place, so the cast can't disagree with it.
    const auto original = [&]<class Function>(Function*& place, const char* name) {
        return std::exchange(place, reinterpret_cast<Function*>(GetProcAddress(library.library, name)));
    };
    const auto streams = original(library.new_CorvStream, "new_CorvStream");
    const auto ends = original(library.delete_CorvObjectRef, "delete_CorvObjectRef");
    // These two are needed on the server's side only and are called directly, so they don't go
    // into the binding.
    const auto open = reinterpret_cast<decltype(&CorvServer_open)>(GetProcAddress(library.library, "CorvServer_open"));
    const auto add =
        reinterpret_cast<decltype(&CorvServer_addObject)>(GetProcAddress(library.library, "CorvServer_addObject"));
    CorvServerSettings settings = {};
    ASSERT_EQ(open(&settings, [](const char* line) { fprintf(stderr, "%s\n", line); }), corv_ok);
    // Static, so that the servant stays valid for as long as the library may hold its address.
    static CorvServant servant = {};
    servant.repositoryId = "IDL:Sales/Server:1.0";
    servant.call = [](CorvServant*, CorvStream* stream, const char* operation) { serveCurrent(*stream, operation); };
    int32_t status = 0;
    CorvObjectRef* object = add(&status, &servant, nullptr);
    ASSERT_TRUE(object);
    // The client gets a duplicate for itself each time it asks, so that giving it up leaves object
    // valid for the next case. The function refers to local variables of this test and must not be
    // called after it.
    reference_ = [&] { return static_cast<int32_t>(nearAddress(library.CorvObjectRef_dup(&status, object))); };
    for (const Case& one : cases) EXPECT_EQ(call(one.function), one.expected) << one.function;
    EXPECT_TRUE(operations_.empty());   // none went through memory
    // This reference was made by the real library, so it has to be deleted while the real function
    // is still in the binding. After the next two lines the earlier pointers are back.
    library.delete_CorvObjectRef(object);
    library.new_CorvStream = streams;
    library.delete_CorvObjectRef = ends;
}

// Programs in other languages rely on these bytes.
TEST_F(Marshaller, WritesWhatPeersExpect) {
    std::vector<std::string> messages;   // requests and replies
    // The hook only listens here and leaves the bytes as they are. They are kept as hexadecimal
    // text, so a failed comparison can be read.
    damage_ = [&](std::string& bytes) {
        std::string text;
        char two[3];
        // The loop variable is unsigned, since a negative char would be widened and print more
        // than two digits. The buffer has room for two digits and the final zero.
        for (unsigned char one : bytes) snprintf(two, sizeof two, "%02X", one), text += two;
        messages.push_back(text);
    };
    // Lengths and numbers have their lowest byte first. A null string goes out as a text of length
    // 1 with one space, 0100000020, which is why f_null expects "< >". In f_lists the grid follows
    // row by row in two bytes an item: 0, 0, 0, 10, 0, 100. The last four bytes are the count of
    // the empty list of texts. f_out sends nothing, and f_divide sends 1 and 0 as two integers.
    constexpr struct {
        const char *function, *request;
    } expected[] = {
        {"f_zero", "01000000C0"},
        {"f_decimal", "08000000CD1234567890A125"},
        {"f_null", "0100000020"},
        {"f_lists",
         "03000000010000000200000003000000"   // a number of items, and they
         "0000000000000A0000006400"           // items alone: the number is declared
         "00000000"},
        {"f_out", ""},
        {"f_divide", "01000000"},
    };
    for (const auto& one : expected) {
        messages.clear();
        call(one.function);
        // One request and one reply. An assertion that ends the test is needed here, as
        // messages[0] is read next.
        ASSERT_EQ(messages.size(), 2u);
        EXPECT_EQ(messages[0], one.request) << one.function;
    }
}

TEST_F(Marshaller, TellsWhatTravels) {
    const std::string file = testing::TempDir() + "marshaller_trace.log";
    // A log left by an earlier run could otherwise satisfy the search below.
    remove(file.c_str());
    link_->trace = makeTraceOptions();
    link_->trace->AddRef();
    EXPECT_EQ(link_->trace->SetOptions(("DumpArgs=1, Log='" + file + "'").c_str()), S_OK);
    EXPECT_EQ(call("f_references"), "a3b22changed44other12");
    EXPECT_EQ(call("f_string"), "Łódź");
    // The reference taken above is given back, and the pointer is cleared so that the link doesn't
    // use the object afterwards.
    link_->trace->Release();
    link_->trace = nullptr;
    std::ifstream log(file);
    const std::string text{std::istreambuf_iterator<char>(log), {}};
    // The numbers follow from f_references: the list goes out with 3 items, s_box has 3 fields,
    // the 2 by 2 grid has 4 items, and 4 arguments are passed by reference. The last line comes
    // from f_string.
    for (const char* line : {"Read Invoke Request: ", "Write Reference:", "Read Reference:", "NumItems(3)",
                             "Write Structure: name(s_box), numFields(3)", "Write Array: type(1), Bounded, numItems(4)",
                             "Write Returned Reference Args: (4)", "Read Invoke Reply:", "Write STRING: value(Łódź)"})
        EXPECT_NE(text.find(line), std::string::npos) << line << "\n" << text;
}

// Peers may send anything, in both directions.
TEST_F(Marshaller, SurvivesDamage) {
    // The fixed seed gives the same damage in each run, so a failure can be repeated.
    std::mt19937 random(1);
    damage_ = [&](std::string& bytes) {
        // Changes up to two bytes. An empty message is left alone, since the remainder by its size
        // would divide by zero.
        for (uint32_t changes = random() % 3; changes-- > 0 && !bytes.empty();)
            bytes[random() % bytes.size()] = static_cast<char>(random());
        // One message in four is also cut, to a length from 0 to one less than it had. With no
        // byte changed in one of three, about a quarter (1/3 * 3/4) of the messages stay whole.
        if (random() % 4 == 0 && !bytes.empty()) bytes.resize(random() % bytes.size());
    };
    session_calls::ErrorsReturned unseen(session_);
    int sound = 0;
    for (int i = 0; i < 20000; ++i) {
        const Case& one = cases[random() % std::size(cases)];
        // A wrong result is no failure here: the call only has to come back. The matches are
        // counted for the check below.
        sound += call(one.function) == one.expected;
        // Without this the records of 20000 calls would pile up.
        streams_.clear();
        operations_.clear();
    }
    // The two limits show that the test does its work: many calls still got through, and many were
    // really disturbed.
    EXPECT_GT(sound, 2000);
    EXPECT_LT(sound, 18000);
    // With the damage switched off, the same session must still answer every case correctly, so
    // nothing broken may have stayed behind.
    damage_ = nullptr;
    for (const Case& one : cases) EXPECT_EQ(call(one.function), one.expected) << one.function;
}

}   // namespace
