// What a routine only reads is the caller's own value. It stays what it was, also when the variable gets another one meanwhile.

global type lent_values from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
global variables
   any Kept
end variables
event long Open (string commandline)
   Reader r
   decimal amount = 12.25
   r = create Reader
   Kept = amount
   print(r.Read(Kept))
   Kept = amount
   print(dynamic r.Read(Kept))
   return 0
end event
