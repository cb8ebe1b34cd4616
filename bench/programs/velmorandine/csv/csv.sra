global type csv from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function long Split (string line, string separator, ref string parts[])
end prototypes

public function long Split (string line, string separator, ref string parts[])
   long count, start = 1, p
   p = Pos(line, separator)
   while p > 0
      count++
      parts[count] = Mid(line, start, p - start)
      start = p + Len(separator)
      p = Pos(line, separator, start)
   end while
   count++
   parts[count] = Mid(line, start)
   return count
end function

event long Open (string commandline)
   string parts[], line, names
   long i, n, quantity, fields
   decimal total
   for i = 1 to 20000
      line = String(i) + ";Article " + String(Mod(i, 50)) + ";" + String(Mod(i, 7) + 1) + ";" + String(Mod(i, 1000)) + ".50"
      n = Split(line, ";", parts)
      fields += n
      quantity += Long(parts[3])
      total += Long(parts[3]) * Dec(parts[4])
      if i <= 3 then names += Trim(parts[2]) + ","
   end for
   print(names + " " + String(fields) + " " + String(quantity) + " " + String(total, "0.00"))
   return 0
end event
