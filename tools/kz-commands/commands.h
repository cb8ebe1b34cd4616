// The commands of `kz` that it doesn't do itself. Each gets the arguments after its name and returns the exit status.

#pragma once

inline constexpr int misunderstood = 2;   // the status for arguments that make no sense

int compileCommand(int count, char** arguments);   // compile.cpp: what has changed, before `kz` runs the application
int buildCommand(int count, char** arguments);     // build.cpp: an executable and the libraries that it needs
int dumpCommand(int count, char** arguments);      // dump.cpp: what the compiler has made of an object
int proxyCommand(int count, char** arguments);     // proxy.cpp: what a client has of a server's class
int libraryCommand(int count, char** arguments);   // lib.cpp: works with library files
