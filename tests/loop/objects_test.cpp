// Objects whose last holder lets go while older routines still have them: on the stack, as `this`, or both.

#include "bodies.h"
#include "engine/loop/interpreter.h"

namespace {

// Made() sets Owner, which the part's Destructor needs to write in Log. Drop() calls itself down
// to depth 0 and clears Keep only there, while the callers further up may still be using that
// part. It then creates another n_mote before it writes "dropped ", so objects come and go between
// the release and the next use of the part.
constexpr char test[] = R"(global type n_test from NonVisualObject
   n_part Keep
   string Log
end type
public function n_part Made (string name)
   n_part part
   part = create n_part
   part.Owner = this
   part.Name = name
   return part
end function
public function long Drop (long depth)
   n_mote mote
   mote = create n_mote
   SetNull(mote)
   if depth > 0 then return Drop(depth - 1)
   SetNull(Keep)
   mote = create n_mote
   Log += "dropped "
   return 1
end function
public function string Noted ()
   Log += "noted "
   return Log
end function
public subroutine Use (n_part part, long count)
   Log += part.Name + String(count) + " "
end subroutine
)";

// Deep() lets the owner drop this very part at level 0, and afterwards each level still reads Name
// and Owner. Prune() goes to the end of the chain before it clears anything, so the last part ends
// first. Lose() gets the n_test as an argument, because after destroy it can no longer go through
// its own Owner.
constexpr char part[] = R"(global type n_part from NonVisualObject
   n_test Owner
   n_part Next
   string Name
end type
public subroutine Deep (long level)
   if level > 0 then Deep(level - 1) else Owner.Drop(5)
   Owner.Log += Name + String(level) + " "
end subroutine
public subroutine Lose (n_test other)
   destroy this
   Name = other.Noted()
end subroutine
public subroutine Prune ()
   if IsValid(Next) then Next.Prune()
   SetNull(Next)
end subroutine
event long Destructor ()
   Owner.Log += "-" + Name + " "
   return 0
end event
)";

// The place of "-a " in Log tells when the part ended. In Use(Keep, Drop(20)) the part is on the
// stack before Drop() clears the field, so Use() still writes "a1 " and the Destructor comes after
// it. With Deep(2) the levels write a0, a1 and a2 before the part ends. After Lose() there is no
// "noted " in Log: error 2 comes before Noted() is called.
constexpr Body bodies[] = {
    {"each level lets go of the next", R"(
        n_part first
        Log = ""
        first = Made("a")
        first.Next = Made("b")
        first.Next.Next = Made("c")
        first.Next.Next.Next = Made("d")
        first.Prune()
        Log += "pruned "
        SetNull(first)
        return Log)",
     "-d -c -b pruned -a "},
    {"an entry has it", "Log = \"\"\n Keep = Made(\"a\")\n Use(Keep, Drop(20))\n return Log", "dropped a1 -a "},
    {"its own method runs", "Log = \"\"\n Keep = Made(\"a\")\n Keep.Deep(0)\n return Log", "dropped a0 -a "},
    {"a field of an object that has gone",
     "Log = \"\"\n Keep = Made(\"a\")\n try\n Keep.Lose(this)\n catch (RuntimeError e)\n Log += String(e.Number)\n"
     " end try\n return Log",
     "-a 2"},
    {"its methods run on several levels", "Log = \"\"\n Keep = Made(\"a\")\n Keep.Deep(2)\n return Log",
     "dropped a0 a1 a2 -a "},
};

// When the pair goes, Other ends before One, hence "-b -a ". An item's old object ends at the
// assignment that replaces it, before "then ". In the exchange, kept and All[2] both have a, so
// clearing All[2] ends nothing. Clearing All[1] then ends b, and a goes last, with kept.
constexpr Body ending[] = {
    {"an object ends with two others, and unused ones are collected meanwhile", R"(
        n_pair pair
        Log = ""
        pair = create n_pair
        pair.One = create n_last
        pair.One.Owner = this
        pair.Other = create n_last
        pair.Other.Owner = this
        pair.Other.Name = "b"
        SetNull(pair)
        return Log)",
     "-b -a "},
    {"items get other objects", R"(
        Log = ""
        All[1] = Last("a")
        All[1] = Last("b")
        Log += "then "
        SetNull(All[1])
        return Log)",
     "-a then -b "},
    {"items change places, and a variable keeps one", R"(
        n_last kept
        long i = 1
        Log = ""
        All[1] = Last("a")
        All[2] = Last("b")
        kept = All[i]
        All[i] = All[i + 1]
        All[i + 1] = kept
        SetNull(All[2])
        Log += "held "
        SetNull(All[1])
        SetNull(kept)
        return Log)",
     "held -b -a "},
};

TEST(Objects, LiveAsLongAsOlderRoutinesHaveThem) {
    // The expected texts need an object to end at the moment its last holder lets go. If it waited
    // for a collection, "-a " would come later in Log, or after Log has been returned.
    if (interpreter::onlyPlain) GTEST_SKIP() << "the caller's entries keep objects until the next collection";
    // n_mote has no Destructor, so the many that Drop() creates leave no trace in Log.
    runBodies({{"n_test.sru", test},
               {"n_part.sru", part},
               {"n_mote.sru", "global type n_mote from NonVisualObject\nend type\n"}},
              bodies);
}

TEST(Objects, EndWithTheOneThatHasThem) {
    // The Destructor of n_last starts a collection before it writes its name. With a pair this
    // happens while the pair itself is still being taken apart, and Owner has to be usable
    // afterwards. The name "a" is the default that pair.One keeps.
    runBodies(
        {{"n_test.sru",
          "global type n_test from NonVisualObject\n string Log\n n_last All[]\nend type\n"
          "public function n_last Last (string name)\n n_last last\n last = create n_last\n last.Owner = this\n"
          " last.Name = name\n return last\nend function\n"},
         {"n_pair.sru", "global type n_pair from NonVisualObject\n n_last One\n n_last Other\nend type\n"},
         {"n_last.sru",
          "global type n_last from NonVisualObject\n n_test Owner\n string Name = \"a\"\nend type\n"
          "event long Destructor ()\n GarbageCollect()\n Owner.Log += \"-\" + Name + \" \"\n return 0\nend event\n"}},
        ending);
}

// ---- an object may lie where another one of its class was

constexpr char filled[] = R"(global type n_filled from NonVisualObject
   long Size = 5
   string Name = "none"
   double Ratio
   decimal(2) Price = 1.5
   long Marks[2]
   s_spot Spot
   n_filled Next
   n_filled Other
end type
public function string Shown ()
   string s
   if IsNull(Ratio) or IsNull(Price) then s = "null "
   if IsValid(Next) or IsValid(Other) then s += "held "
   if Price <> 1.5 then s += "price "
   return s + String(Size) + Name + String(Ratio + Marks[2]) + Spot.name + String(Spot.x + Spot.marks[1])
end function
public subroutine Fill (long n)
   Size = n
   Name = "a name that needs a block of its own"
   SetNull(Ratio)
   SetNull(Price)
   Marks[2] = n
   Spot.name = "far"
   Spot.x = n
   Spot.marks[1] = n
end subroutine
)";

// Only the text of the last round is returned, and it is taken before Fill() changes the new
// object. "5none07" is Size 5, the name "none", Ratio + Marks[2] = 0, an empty Spot.name, and
// Spot.x + Spot.marks[1] = 0 + 7. Anything left from an earlier object would show as "null ",
// "held ", "price " or another number. For the structures, "070" is an empty name, x = 0, marks[1]
// = 7 and a + b = 0.
constexpr Body anew[] = {
    {"an object", R"(
        n_filled one
        string s
        long i
        for i = 1 to 300
            one = create n_filled
            s = one.Shown()
            one.Fill(i)
            one.Next = create n_filled
            one.Next.Fill(i)
            one.Other = one.Next
        end for
        return s)",
     "5none07"},
    {"a structure", R"(
        string s
        long i
        for i = 1 to 300
            s = Shown(i)
        end for
        return s)",
     "070"},
};

// Shown() of n_test reads its structures first and fills them afterwards, so what it leaves behind
// could only be seen by the next call. The text is long and is also copied to a second structure,
// so both have contents to give up on return. Values that the declaration sets, such as the 7 in
// marks[1], have to be there again in each call.
TEST(Objects, BeginAnew) {
    runBodies(
        {{"n_test.sru", R"(global type n_test from NonVisualObject
end type
public function string Shown (long n)
   s_spot spot, copy
   s_pair pair
   string s
   s = spot.name + String(spot.x) + String(spot.marks[1]) + String(pair.a + pair.b)
   spot.name = "a name that needs a block of its own"
   SetNull(spot.x)
   spot.marks[1] = n
   copy = spot
   pair.a = n
   SetNull(pair.b)
   return s
end function
)"},
         {"n_filled.sru", filled},
         {"s_spot.srs", "global type s_spot structure\n string name\n double x\n long marks[3] = {7, 8}\nend type\n"},
         {"s_pair.srs", "global type s_pair structure\n double a\n long b\nend type\n"}},
        anew);
}

}   // namespace
