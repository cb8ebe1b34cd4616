global type sudoku from Application
   event long Open (string commandline)
   private integer Grid[9, 9]
   private long Tries
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function boolean Allowed (integer row, integer column, integer digit)
   function boolean Solve (integer row, integer column)
end prototypes

public function boolean Allowed (integer row, integer column, integer digit)
   integer i, top, left
   for i = 1 to 9
      if Grid[row, i] = digit then return false
      if Grid[i, column] = digit then return false
   end for
   top = Int((row - 1) / 3) * 3
   left = Int((column - 1) / 3) * 3
   for i = 0 to 8
      if Grid[top + Int(i / 3) + 1, left + Mod(i, 3) + 1] = digit then return false
   end for
   return true
end function

public function boolean Solve (integer row, integer column)
   integer digit
   if column > 9 then
      row++
      column = 1
   end if
   if row > 9 then return true
   if Grid[row, column] > 0 then return Solve(row, column + 1)
   for digit = 1 to 9
      if Allowed(row, column, digit) then
         Tries++
         Grid[row, column] = digit
         if Solve(row, column + 1) then return true
         Grid[row, column] = 0
      end if
   end for
   return false
end function

event long Open (string commandline)
   string rows[] = {"530070000", "600195000", "098000060", "800060003", "400803001", "700020006", "060000280", "000419005", "000080079"}
   string line
   integer row, column, round
   for round = 1 to 20
      for row = 1 to 9
         for column = 1 to 9
            Grid[row, column] = Integer(Mid(rows[row], column, 1))
         end for
      end for
      if not Solve(1, 1) then print("no solution")
   end for
   for row = 1 to 9
      line = ""
      for column = 1 to 9
         line += String(Grid[row, column])
      end for
      print(line)
   end for
   print("tries " + String(Tries))
   return 0
end event
