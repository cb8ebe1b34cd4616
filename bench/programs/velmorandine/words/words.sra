global type words from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   string text, word, letter, longest
   long i, round, count, vowels
   for i = 1 to 2000
      text += "the quick brown fox jumps over the lazy dog "
   end for
   for round = 1 to 5
      for i = 1 to Len(text)
         letter = Mid(text, i, 1)
         if letter = " " then
            if Len(word) > Len(longest) then longest = word
            count++
            word = ""
         else
            word += letter
            if letter = "a" or letter = "e" or letter = "i" or letter = "o" or letter = "u" then vowels++
         end if
      end for
   end for
   print(String(count) + " " + String(vowels) + " " + Upper(longest))
   return 0
end event
