// Something of everything that a class can declare.

global type Example from Shape
   string Name = "example"
   constant integer Corners = 4
   privatewrite decimal Size = 2.5
   Colour Paint = Green
   long Table[0 to 3, 2]
   private Example Neighbours[]
end type

shared variables
   long Count = 1
end variables

external prototypes
   function long Length (readonly string text) library "libc.so.6" alias for "strlen"
end prototypes

public function double Area ()
   return Size * Size
end function

public subroutine Paint (Colour which, ref long left, string notes[])
   Paint = which
end subroutine
