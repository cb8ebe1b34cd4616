global type distance from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function long Distance (string a, string b)
end prototypes

public function long Distance (string a, string b)
   long d[0 to 50, 0 to 50], i, j, cost
   for i = 0 to Len(a)
      d[i, 0] = i
   end for
   for j = 0 to Len(b)
      d[0, j] = j
   end for
   for i = 1 to Len(a)
      for j = 1 to Len(b)
         if Mid(a, i, 1) = Mid(b, j, 1) then cost = 0 else cost = 1
         d[i, j] = Min(Min(d[i - 1, j] + 1, d[i, j - 1] + 1), d[i - 1, j - 1] + cost)
      end for
   end for
   return d[Len(a), Len(b)]
end function

event long Open (string commandline)
   string words[] = {"kitten", "sitting", "saturday", "sunday", "intention", "execution", "levenshtein", "meilenstein"}
   long i, j, round, sum
   for round = 1 to 50
      for i = 1 to UpperBound(words)
         for j = 1 to UpperBound(words)
            sum += Distance(words[i], words[j])
         end for
      end for
   end for
   print("distance " + String(sum))
   return 0
end event
