// Runs a function in a process of its own and kills it at a chosen write.
//
// The process is stopped at each call of the host that writes to a file or cuts it. So every state in which a crash can
// leave a file is reached, one after the other, also those in which only a part of a write has arrived.

#pragma once

#include <functional>

bool mayTrace();  // some hosts let no process watch another

enum class Crash { before, half, atPageBorder };

// Returns false when the function came to its end before that write; true when it was killed there.
bool killedAtWrite(int number, Crash crash, const std::function<void()>& run);
