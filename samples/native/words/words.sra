global type words from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
   function long split (readonly string line, ref string words[], NonVisualObject listener) native "words.so"
end prototypes

event long Open (string commandline)
   n_longest longest
   string words[], nothing
   longest = create n_longest
   print(String(split("the quick brown fox jumps", words, longest)) + " words, the second is " + words[2])
   print("the longest is " + longest.Word)
   try
      split("too " + Fill("long", 40), words, longest)
   catch (RuntimeError problem)
      print(problem.GetText())
   end try
   SetNull(nothing)
   try
      split(nothing, words, longest)
   catch (RuntimeError another)
      print(another.GetText())
   end try
   return 0
end event
