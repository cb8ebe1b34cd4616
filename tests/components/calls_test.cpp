// Calls of a component: what a client can reach, and how values get there and back.

#include <random>

#include "appserver/component/operations.h"
#include "fixture.h"

namespace {

// Sends calls to a component written in script and reads the replies in the order in which they
// were written. One class text serves the tests of the fixture, with public, private and
// write-protected members, overloads, references, structures and lists. Each of these tests
// defines the component anew, so a field changed in one isn't changed in the next. The last test
// needs no component and decodes signatures alone.
constexpr const char* members = R"(public:
   long Total = 12
   privatewrite long Sold = 7
   string Owner
   event long ue_done (long count)
   event long Constructor ()
   event long Destructor ()
private:
   long Secret
end type
event long Constructor ()
   Owner = "Anna"
   return 0
end event
event long Destructor ()
   return 0
end event
event long ue_done (long count)
   return count + 1
end event
public function string Repeat (long count, string text)
   return text + String(count)
end function
public function long Raise (long more, ref long value, ref string text__out)
   value += more
   text__out = "raised"
   return value * 2
end function
public function string Describe (long value)
   return "long"
end function
public function string Describe (string value)
   return "string"
end function
public function string Describe (s_point value, long list[])
   return String(value.X) + value.Name + String(UpperBound(list))
end function
public function s_point Move (s_point from, long steps)
   from.X += steps
   return from
end function
public function long Nulls (long list[])
   return UpperBound(list)
end function
public subroutine Nothing ()
end subroutine
private function long Hidden ()
   return 1
end function
external prototypes
   function long TextLength (string text) library "libc.so.6" alias for "strlen"
end prototypes
)";

class Calls : public ComponentTest {
protected:
    // The `end type` in `members` closes the type begun here. As a member of the derived class,
    // cart is made after ComponentTest has set up the repository and destroyed before the folder
    // with its library goes.
    Component cart{define({{"s_point.srs", "global type s_point structure\n   long X\n   string Name\nend type\n"},
                           {"cart.sru", std::string("global type cart from NonVisualObject\n") + members}})};
};

TEST_F(Calls, MethodsGetTheirArguments) {
    // Case doesn't matter, and a signature may follow two underscores: S for the string result,
    // then L and S for the arguments.
    for (const char* operation : {"Repeat", "repeat", "REPEAT__SLS"}) {
        Call call = cart.call(operation, 3, "Łó");
        EXPECT_EQ(call.status, corv_ok) << operation;
        EXPECT_EQ(call.text(), "Łó3");
        // Repeat has no reference arguments, so nothing may follow its result.
        EXPECT_TRUE(call.isEmpty());
    }
    EXPECT_EQ(cart.call("Nothing").status, corv_ok);
}

TEST_F(Calls, ReferencesComeBackAfterTheResult) {
    Call call = cart.call("Raise", 2, 5);   // the last one isn't sent
    // The value 5 is raised by 2 to 7, and the result is twice that. The result is read first,
    // then the references in the order of their declaration.
    EXPECT_EQ(call.number(), 14);
    EXPECT_EQ(call.number(), 7);
    EXPECT_EQ(call.text(), "raised");
    EXPECT_TRUE(call.isEmpty());
}

TEST_F(Calls, OverloadsAreToldApartByTheirSignature) {
    EXPECT_EQ(cart.call("Describe__SL", 1).text(), "long");
    EXPECT_EQ(cart.call("Describe__SS", "").text(), "string");
    // A structure travels as its members, and a list as its count and then its elements: 4 and "x"
    // are the point, 2 is the count, and 1, 1 are the list. The script joins 4, "x" and the upper
    // bound 2.
    EXPECT_EQ(cart.call("Describe__SCs_point__CL____", 4, "x", 2, 1, 1).text(), "4x2");
    EXPECT_EQ(cart.call("Describe", 1).status, corv_bad_operation);   // which one?
    // The result is a structure too and comes back member by member: X is 4 + 3 = 7, and Name is
    // unchanged.
    Call moved = cart.call("Move", 4, "here", 3);
    EXPECT_EQ(moved.number(), 7);
    EXPECT_EQ(moved.text(), "here");
}

TEST_F(Calls, NullsFollowTheValues) {
    // The N at the end asks for null flags after the values. The list is 3, then 1, 0, 3; the 5
    // counts the flags, two for the result and the argument and one for each of the three
    // elements.
    Call call = cart.call("Nulls__N", 3, 1, 0, 3, 5, false, false, false, true, false);
    EXPECT_EQ(call.number(), 3);
    EXPECT_EQ(call.number(), 2);   // of the result and the argument
    EXPECT_EQ(call.flags(2), "00");
    // An empty list leaves just the two flags. This name has both the signature and the N.
    EXPECT_EQ(cart.call("Nulls__LL______N", 0, 2, false, false).number(), 0);
    // A count of 100 flags with only two sent is refused.
    EXPECT_EQ(cart.call("Nulls__N", 3, 1, 0, 3, 100, false, false).status, corv_marshal);
}

TEST_F(Calls, FieldsAndEventsAreReachedByTheirNames) {
    EXPECT_EQ(cart.call("_get_Total").number(), 12);
    // Written in another case than the declaration, and read back in a third: both reach the same
    // field.
    EXPECT_EQ(cart.call("_set_total", 30).status, corv_ok);
    EXPECT_EQ(cart.call("_get_TOTAL").number(), 30);
    // Sold is privatewrite, so clients can read it; `_set_Sold` is among the refused names below.
    EXPECT_EQ(cart.call("_get_Sold").number(), 7);
    // Only the Constructor event sets Owner, so it has run before this call.
    EXPECT_EQ(cart.call("_get_Owner").text(), "Anna");
    EXPECT_EQ(cart.call("KZEVT_ue_done", 4).number(), 5);
    EXPECT_EQ(cart.call("KZEVT_ue_done__LL", 4).number(), 5);
}

TEST_F(Calls, WhatIsNotForClientsIsNoOperation) {
    for (const char* operation : {"Hidden",
                                  "Hidden__L",
                                  "Other",
                                  "_get_Secret",
                                  "_set_Secret",
                                  "_set_Sold",
                                  "_get_Other",
                                  "_get_",
                                  "_ge",
                                  "_set_",
                                  "KZEVT_",
                                  "KZEVT_constructor",
                                  "KZEVT_Constructor__L",
                                  "KZEVT_destructor",
                                  "KZEVT_destructor__L",
                                  "+constructor",
                                  "TextLength",
                                  "ClassName",
                                  "GetParent",
                                  "TriggerEvent",
                                  "PostEvent__ISX",
                                  "__",
                                  "__N",
                                  "___N",
                                  "$activate",
                                  "$",
                                  "f__I_",
                                  "f__I__",
                                  "Repeat__"}) {
        // Private members, external functions, constructor and destructor events, system functions
        // and broken names all get the same answer, so a client can't tell a hidden member from
        // one that doesn't exist.
        EXPECT_EQ(cart.call(operation, 1, 1).status, corv_bad_operation) << operation;
    }
    EXPECT_EQ(cart.control("Other", component_activate), 100);
    // The component still answers, and Total has kept its first value.
    EXPECT_EQ(cart.call("_get_Total").number(), 12);
}

TEST_F(Calls, DamagedRequestsDoNothing) {
    EXPECT_EQ(cart.call("Repeat").status, corv_marshal);
    EXPECT_EQ(cart.call("Repeat", 3, 100000).status, corv_marshal);   // a text longer than the message
    // The list claims 2147483647 elements, and none follows.
    EXPECT_EQ(cart.call("Nulls", 0x7FFFFFFF).status, corv_marshal);
    EXPECT_EQ(cart.call("_set_Total").status, corv_marshal);
    // The `_set_Total` without a value hasn't touched the field.
    EXPECT_EQ(cart.call("_get_Total").number(), 12);
}

TEST_F(Calls, NonsenseIsSurvived) {
    constexpr const char* parts[] = {"Repeat",  "Raise", "Move",  "Describe", "Nulls", "KZEVT_", "ue_done", "_get_",
                                     "_set_",   "Total", "Owner", "__",       "__N",   "__C",    "SL",      "CLs_point",
                                     "Nothing", "_",     "C",     "LL____",   "\xff",  "$",      "+"};
    // The fixed seed gives the same calls in every run, so a failure can be repeated.
    std::mt19937 random(7);
    // From 0 to end - 1; `end` must not be 0.
    const auto below = [&](size_t end) { return random() % end; };
    for (int i = 0; i < 20000; ++i) {
        std::string operation, message;
        // One to four parts are joined, so that valid names turn up among the nonsense, such as
        // "Repeat" or "_get_" with "Total".
        for (size_t n = 1 + below(4); n--;) operation += parts[below(std::size(parts))];
        for (size_t n = below(12); n--;) {
            // Two words in three are from 0 to 5 and can pass for counts, lengths or flags, which
            // leads further into the reading; the rest are arbitrary.
            const uint32_t word = below(3) ? static_cast<uint32_t>(below(6)) : random();
            // About one word in eight is cut to 0 to 3 bytes, which shifts all that follows it.
            message.append(reinterpret_cast<const char*>(&word), below(8) ? 4 : below(4));
        }
        // The status is of no interest here: the process only has to live on.
        cart.send(operation.c_str(), component_call, message);
    }
    EXPECT_EQ(cart.call("Nulls", 2, 1, 1).number(), 2);
}

TEST(Operations, SignaturesAreDecoded) {
    // `__C` ends a class name and becomes a point, and the underscores around bounds become
    // brackets. Incomplete text is no error: an array that isn't closed gives "I[", and a single
    // underscore stays.
    for (const auto& [text, signature] :
         std::initializer_list<std::pair<const char*, const char*>>{{"LRCvelobject__CXS", "LRCvelobject.XS"},
                                                                    {"I__10_20__", "I[10,20]"},
                                                                    {"LI____S", "LI[]S"},
                                                                    {"", ""},
                                                                    {"C", "C"},
                                                                    {"I__", "I["},
                                                                    {"I_", "I_"}})
        EXPECT_EQ(corvane::decodedSignature(text), signature);
}

}   // namespace
