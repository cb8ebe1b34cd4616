// Arithmetic faults of the processor, such as an integer division by zero.

#pragma once

namespace platform {

// From here on such a fault ends the process with a report, which gets one line of text. A program that handles these
// faults itself keeps them.
void reportFaults(void (*report)(const char* text));

}   // namespace platform
