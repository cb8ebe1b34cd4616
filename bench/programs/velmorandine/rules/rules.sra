global type rules from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

event long Open (string commandline)
   RuleBook book
   NonVisualObject rulebook
   string names[] = {"IsLarge", "IsEven", "HasLetter", "IsNear"}, words[] = {"alpha", "beta", "gamma", "delta", "epsilon"}
   long i, j, hits
   any answer, value
   book = create RuleBook
   rulebook = book
   for i = 1 to 100000
      value = Mod(i * 37, 1000)
      if dynamic rulebook.IsLarge(value, 500) then hits++
      if dynamic rulebook.IsEven(value) then hits++
      answer = dynamic rulebook.Scored(words[Mod(i, 5) + 1], i)
      if answer > 20 then hits++
      if dynamic rulebook.HasLetter(words[Mod(i, 5) + 1], "a") then hits++
   end for
   print(String(hits) + " " + String(book.Asked))
   return 0
end event
