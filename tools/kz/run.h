#pragma once

// `kz run FOLDER ARGUMENT...`: compiles what has changed and runs the application. Returns the exit status.
int runCommand(int count, char** arguments);
