global type life from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes

forward prototypes
public:
   function long Neighbours (boolean cells[], long row, long column, long size)
end prototypes

public function long Neighbours (boolean cells[], long row, long column, long size)
   long r, c, count
   for r = row - 1 to row + 1
      for c = column - 1 to column + 1
         if (r <> row or c <> column) and r >= 1 and r <= size and c >= 1 and c <= size then
            if cells[(r - 1) * size + c] then count++
         end if
      end for
   end for
   return count
end function

event long Open (string commandline)
   constant long Size = 40
   boolean cells[], following[]
   long row, column, generation, n, alive, seed = 5
   for n = 1 to Size * Size
      seed = Mod(seed * 1309 + 13849, 65536)
      cells[n] = Mod(seed, 3) = 0
   end for
   for generation = 1 to 60
      for row = 1 to Size
         for column = 1 to Size
            n = Neighbours(cells, row, column, Size)
            following[(row - 1) * Size + column] = n = 3 or (n = 2 and cells[(row - 1) * Size + column])
         end for
      end for
      cells = following
   end for
   for n = 1 to Size * Size
      if cells[n] then alive++
   end for
   print(String(alive) + " are alive")
   return 0
end event
