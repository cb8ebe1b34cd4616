// For the one source of a test program that has its `main`: what other libraries lose is no fault of ours.

#pragma once

#ifdef KZ_SANITIZE
// The library that finds the machine's fonts loses a little at its first search, those of LibreOffice what they keep until
// the end, and the C library the folders where it looks for locales.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
    return "leak:libfontconfig.so\nleak:libuno_\nleak:cppu_detail_getUnoType\nleak:__argz_add_sep";
}
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_options() {
    return "print_suppressions=0";   // tests read what programs print
}
#endif
