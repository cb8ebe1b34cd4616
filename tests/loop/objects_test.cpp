// Objects whose last holder lets go while older routines still have them: on the stack, as `this`, or both.

#include "bodies.h"
#include "engine/loop/interpreter.h"

namespace {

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

TEST(Objects, LiveAsLongAsOlderRoutinesHaveThem) {
    if (interpreter::onlyPlain) GTEST_SKIP() << "the caller's entries keep objects until the next collection";
    runBodies({{"n_test.sru", test},
               {"n_part.sru", part},
               {"n_mote.sru", "global type n_mote from NonVisualObject\nend type\n"}},
              bodies);
}

}   // namespace
