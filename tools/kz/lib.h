#pragma once

// Runs `kz lib` with the arguments behind it. Returns the exit status.
int libraryCommand(int count, char** arguments);
