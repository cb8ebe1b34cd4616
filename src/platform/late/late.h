// Libraries for pictures and text (pixman, FreeType, fontconfig, Cairo) are loaded when something is first drawn or
// measured, those for help files, transfers and printers when these are first asked for: linked to the run time, they would
// triple the start of a program that opens no window. The C library's mathematical functions are another file to load, which
// most programs start without as well.
//
// Sources include the ordinary headers of these libraries and call their functions by name. Each such name is a jump of ours
// through a slot (late.cpp); the first call loads the function's library and fills the slots. `functions.def` lists the
// functions: one that is missing there is an error of the linker, and a line added there mends it.

#pragma once

namespace platform {

// Loads all that windows need, once. False when one is missing: a program can then go on without windows. A call of their functions
// would say so and end the process.
bool drawingIsThere();

// Whether a library for files or texts of one kind can be used: to be asked before its functions are called.
bool libraryIsThere(const char* file);

}   // namespace platform
