// What a call hands to another session ends there, and on this side too: memory stays level, whatever is passed and however.

global type session_memory from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
forward prototypes
public:
   function long Pages ()
end prototypes
public function long Pages ()   // that the process has in memory
   integer f = FileOpen("/proc/self/statm")
   string line
   FileRead(f, line)
   FileClose(f)
   long begin = Pos(line, " ") + 1
   return Long(Mid(line, begin, Pos(line, " ", begin) - begin))
end function
event long Open (string commandline)
   Sink sink
   Item item
   Note note
   any thing
   string text = Fill("x", 4000), back
   string list[] = {Fill("a", 2000), Fill("b", 2000)}
   item = create Item
   note.Title = text
   SharedObjectRegister("Sink", "sink")
   SharedObjectGet("sink", sink)
   long i, rounds, before
   for rounds = 1 to 2   // the first one fills what is kept for later use
      before = Pages()
      for i = 1 to 3000
         sink.Take(text + "!")
         sink.Look(text)
         dynamic sink.Look(text)
         sink.List(list)
         sink.Record(note)
         sink.Object(item)
         thing = text
         sink.Anything(thing)
         back = text
         sink.Change(back)
         sink.Text = text
         back = sink.Text
         note = sink.Give(note)
         sink.Posts = 0
         post sink.Look(text)
         post sink.Record(note)
         while sink.Posts < 2
            Sleep(0)
         end while
      end for
   end for
   if Pages() - before < 2000 then print("level") else print(String(Pages() - before) + " pages more")
   return 0
end event
