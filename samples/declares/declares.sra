// Prints what a class declares, and the classes that it descends from:
//
//    kz run samples/declares CLASS [LIBRARY ...]
//
// A library is a file that `kz build` delivers, or the executable itself. Without arguments it is the class Example of this folder.

global type declares from Application
   event long Open (string commandline)
end type

external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes

event long Open (string commandline)
   string words[], libraries[]
   long i
   TypeDefinition found
   n_printer printer

   Split(commandline, words)
   if UpperBound(words) = 0 then words[1] = "Example"
   for i = 2 to UpperBound(words)
      libraries[i - 1] = words[i]
   end for
   found = FindTypeDefinition(words[1])
   // The libraries of this application are asked like any others: then items of enumerations come as numbers.
   if UpperBound(libraries) = 0 and not IsNull(found) then libraries[1] = found.LibraryName
   found = FindTypeDefinition(words[1], libraries)
   if IsNull(found) then
      print("There is no class " + words[1])
      return 1
   end if
   printer = create n_printer
   printer.Describe(found)
   return 0
end event
