// What happens before all else of the library, when it has been loaded (CMakeLists.txt names the function to the linker).
//
// It must lie where it was linked for: its tables hold its addresses as they are there (cmake/apply_relocations.py).
// Nothing that needs such an address can be used before this is known.

#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>

#include "platform/memory.h"

extern "C" {
extern const char __ehdr_start[] __attribute__((visibility("hidden")));
// What every program runs, and texts and tables (cmake/start_order.py). Null where the linker put nothing in order.
extern char start_code[] __attribute__((visibility("hidden"), weak));
extern char start_code_end[] __attribute__((visibility("hidden"), weak));
extern char start_constants[] __attribute__((visibility("hidden"), weak));
extern char start_constants_end[] __attribute__((visibility("hidden"), weak));
}

namespace {

const char* const volatile linked_for = __ehdr_start;   // as the tables say; the name itself tells where it is

// Maps what will be read of a file in one go, since a page fault for each part of it takes longer. Nothing is lost where the
// system doesn't know the call.
void mapAtOnce(char* begin, const char* end) {
    const auto place = reinterpret_cast<uintptr_t>(begin), page = static_cast<uintptr_t>(getpagesize());
    char* first = begin - place % page;
    madvise(first, static_cast<size_t>(end - first), MADV_POPULATE_READ);
}

// Between its tables and the image of the system classes the dynamic linker has closed the library's addresses. The first
// stack ends where the image begins, and the frames begin where it ends.
[[maybe_unused]] void useGap() {
    platform::firstStack = reinterpret_cast<char*>(0x5680'0000);
    platform::firstFrames = reinterpret_cast<char*>(0x5711'0000);
    munmap(platform::firstStack, platform::near_stack_size);
}

}   // namespace

constinit char *platform::firstStack, *platform::firstFrames;

extern "C" __attribute__((visibility("hidden"))) void enterLibrary() {
    if (linked_for != __ehdr_start) {
        constexpr char text[] = "rari80.dll can't be loaded: something else has its addresses in this process\n";
        [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, text, sizeof text - 1);
        std::abort();
    }
#ifndef KZ_SANITIZE   // whose library has no image
    useGap();
#endif
    mapAtOnce(start_code, start_code_end);
    mapAtOnce(start_constants, start_constants_end);
}
