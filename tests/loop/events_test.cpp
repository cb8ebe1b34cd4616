// Events that scripts fire by name, within the loop and by the function.

#include "objmgr/classes/events.h"
#include "bodies.h"

namespace {

constexpr Body bodies[] = {
    {"with and without a script, a result and arguments", R"(
        n_test o, heir
        long i
        o = create n_test
        heir = create n_heir
        for i = 1 to 3
            o.TriggerEvent("Tick")
            heir.TriggerEvent("TICK")
            o.TriggerEvent("Named")
            o.TriggerEvent("Taking")
            o.TriggerEvent("Missing")
            if o.TriggerEvent("Tick") = 1 and o.TriggerEvent("Missing") = -1 then o.Count += 100
        end for
        return String(o.Count) + " " + String(heir.Count) + " " + o.Text)",
     "336 30 namednamednamed"},
    {"whose names come from anywhere", R"(
        n_test o
        string names[] = {"Tick", "Missing", "named"}, half = "Ti"
        long i, sum
        boolean known
        integer answer
        o = create n_test
        for i = 1 to 6
            sum += o.TriggerEvent(names[Mod(i, 3) + 1])
            sum += o.TriggerEvent(half + "ck")
            o.Text = "Tick"
            sum += o.TriggerEvent(o.Text)
            o.TriggerEvent("A name that is longer than all names of events here")
        end for
        SetNull(half)
        known = not IsNull(o.TriggerEvent(half))
        answer = o.TriggerEvent("Tick")
        return String(sum) + " " + String(o.Count) + " " + String(known) + " " + String(answer) + " " + o.Text + names[1])",
     "14 15 false 1 TickTick"},
    {"that change what an expression has read already", R"(
        n_test o
        o = create n_test
        o.Texts[1] = "the first text, " + "which is long enough for a block"
        return o.Texts[1] + String(o.TriggerEvent("Emptied")))",
     "the first text, which is long enough for a block1"},
    {"that fail", R"(
        n_test o
        long i, n
        o = create n_test
        for i = 1 to 4
            try
                o.TriggerEvent("Failing")
                n += 10
            catch (RuntimeError e)
                n++
            end try
        end for
        return n + o.Count)",
     "8"},
};

constexpr char functions[] = R"(
global type n_test from NonVisualObject
   event long Tick ()
   event string Named ()
   event long Taking (long n)
   event long Failing ()
   event long Emptied ()
public:
   long Count
   string Text, Texts[]
end type
event long Emptied ()
   string none[]
   Texts = none
   Text = "another text, " + "which is long enough for a block"
   return 0
end event
event long Tick ()
   Count++
   return Count
end event
event string Named ()
   Text += "named"
   return Text + Text
end event
event long Taking (long n)
   if IsNull(n) then Count += 10
   return 0
end event
event long Failing ()
   long none[]
   Count++
   return none[Count]
end event
)";

TEST(Scripts, FireEventsByName) {
    runBodies(
        {{"n_test.sru", functions},
         {"n_heir.sru",
          "global type n_heir from n_test\nend type\nevent long Tick ()\n   Count += 10\n   return 0\nend event\n"}},
        bodies);
}

// ---- events that a descendant declares with other arguments

constexpr char shop[] = R"(global type n_shop from NonVisualObject
public:
   string Log
   event long Read (readonly string s)
   event long Kept (string s)
   event long Listed (readonly string names[])
   event long Changed (ref string s)
   event long Two (readonly string s, readonly string t)
   event long Met (n_shop other)
end type
event long Read (readonly string s)
   Log += "r" + s
   return 1
end event
event long Kept (string s)
   Log += "k" + s
   return 1
end event
event long Listed (readonly string names[])
   Log += "l" + names[1]
   return 1
end event
event long Changed (ref string s)
   s += "c"
   return 1
end event
event long Two (readonly string s, readonly string t)
   Log += "t" + s + t
   return 1
end event
event long Met (n_shop other)
   Log += "m"
   return 1
end event
public function string Tell ()
   string s = "a", names[]
   s += "b"
   names[1] = s
   event Read(s)
   event Read(s + "x")
   event Kept(s)
   event Kept(s + "x")
   event Listed(names)
   event Changed(s)
   event Two(s, s + "x")
   event Met(this)
   return Log + " " + s + names[1]
end function
)";
constexpr char otherwise[] = R"(global type n_otherwise from n_shop
public:
   event long Read (string s)
   event long Kept (readonly string s)
   event long Listed (string names[])
   event long Changed (string s)
   event long Two (string s)
   event long Met (n_fruit other)
end type
event long Read (string s)
   s += "R"
   Log += s
   return 1
end event
event long Kept (readonly string s)
   Log += "K" + s
   return 1
end event
event long Listed (string names[])
   names[1] += "L"
   Log += names[1]
   return 1
end event
event long Changed (string s)
   s += "C"
   return 1
end event
event long Two (string s)
   s += "T"
   return 1
end event
event long Met (n_fruit other)
   if not IsNull(other) then Log += other.Name + String(other.Price)
   return 1
end event
)";
constexpr Body shops[] = {
    {"as declared", "n_shop s\ns = create n_shop\nreturn s.Tell()", "rabrabxkabkabxlabtabcabcxm abcab"},
    {"otherwise", "n_shop s\ns = create n_otherwise\nreturn s.Tell()", "abRabxRKabKabxabL abab"},
    {"for objects of one class", "n_shop s\ns = create n_fruit\nreturn s.Tell()", "abRabxRKabKabxabLfig5 abab"},
};

TEST(Events, GetWhatTheyDeclareWhateverTheirAncestorsDo) {
    runBodies({{"n_test.sru", "global type n_test from NonVisualObject\nend type\n"},
               {"n_shop.sru", shop},
               {"n_otherwise.sru", otherwise},
               {"n_fruit.sru",
                "global type n_fruit from n_otherwise\npublic:\n string Name = \"fig\"\n long Price = 5\nend type\n"}},
              shops);
}

}   // namespace

// Both have a class with the same handle.
TEST(Events, AreThoseOfTheSessionThatAsks) {
    auto sources = [](const std::string& events) {
        return Compiled::Sources{{"n_test.sru", "global type n_test from NonVisualObject\n" + events + "end type\n"}};
    };
    const std::string first = "event long First ()\n", changed = "event long Changed ()\n";
    Compiled one(sources(first + changed)), other(sources(changed));
    ASSERT_EQ(one.messages + other.messages, "");
    auto rowIn = [](Compiled& application) {
        uint16_t group = no_group;
        const ob_class_hndl type = ob_search_class_in_liblist(application.session(), "n_test", &group);
        ob_vtable_id row;
        ob_get_event_token_id(application.session(), {group, type}, "changed", &row);
        return static_cast<int>(row);
    };
    const int rowOfOne = rowIn(one), rowOfOther = rowIn(other);
    EXPECT_NE(rowOfOne, rowOfOther);
    EXPECT_EQ(rowIn(one), rowOfOne);
}
