// The notepad as a program of its own, for a display.

#include "notepad.h"

int main() {
    return notepad::run();
}
