// Where the placeholders of functions that are not built yet end (cmake/placeholders.py).

#include <cstdio>
#include <cstdlib>

extern "C" [[noreturn]] __attribute__((visibility("hidden"))) void notBuiltYet(const char* name) {
    std::fprintf(stderr, "%s is not built yet\n", name);
    std::abort();
}
