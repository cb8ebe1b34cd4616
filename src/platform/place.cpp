// What happens before all else of the library, when it has been loaded (CMakeLists.txt names the function to the linker).
//
// It must lie where it was linked for: its tables hold its addresses as they are there (cmake/apply_relocations.py).
// Nothing that needs such an address can be used before this is known.

#include <unistd.h>

#include <cstdlib>

#include "platform/memory.h"

extern "C" {
extern const char __ehdr_start[] __attribute__((visibility("hidden")));
extern char __bss_start[] __attribute__((visibility("hidden")));
}

namespace {

const char* const volatile linked_for = __ehdr_start;   // as the tables say; the name itself tells where it is
constexpr uint32_t variables_size = 60 << 10;           // about; large tables come after them

}   // namespace

extern "C" __attribute__((visibility("hidden"))) void enterLibrary() {
    if (linked_for != __ehdr_start) {
        constexpr char text[] = "rari80.dll can't be loaded: something else has its addresses in this process\n";
        [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, text, sizeof text - 1);
        std::abort();
    }
    // Every program touches most of these pages. One by one they would cost far more than all together.
    const uintptr_t firstPage = reinterpret_cast<uintptr_t>(__bss_start) & -uintptr_t{platform::systemPageSize()};
    platform::makePresent(reinterpret_cast<void*>(firstPage), variables_size);
}
