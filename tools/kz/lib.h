#pragma once

// Runs `kz lib` with the arguments after it. Returns the exit status.
int libraryCommand(int count, char** arguments);
