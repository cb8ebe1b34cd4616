// The commands of `kz`. Each gets the arguments after its name and returns the exit status.

#pragma once

int runCommand(int count, char** arguments);       // run.cpp: compiles what has changed and runs the application
int buildCommand(int count, char** arguments);     // build.cpp: an executable and the libraries that it needs
int dumpCommand(int count, char** arguments);      // dump.cpp: what the compiler has made of an object
int libraryCommand(int count, char** arguments);   // lib.cpp: works with library files
