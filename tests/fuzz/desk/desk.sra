// Windows, embedded SQL, shared objects and calls by name, for `fuzz_tables`.
global type desk from Application
end type
global variables
   Article Stock[]
   any Found
end variables
event Open ()
   n_test t
   t = create n_test
   Found = t.run()
   halt
end event
