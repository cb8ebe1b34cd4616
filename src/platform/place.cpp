// What happens before all else of the library, when it has been loaded (CMakeLists.txt names the function to the linker).
//
// It must lie where it was linked for: its tables hold its addresses as they are there (cmake/apply_relocations.py).
// Nothing that needs such an address can be used before this is known.

#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>

extern "C" {
extern const char __ehdr_start[] __attribute__((visibility("hidden")));
// Of what every program runs (cmake/start_order.py). Null where the linker has put nothing in order.
extern const char start_code_end[] __attribute__((visibility("hidden"), weak));
// Tables that nobody writes to any more (cmake/places.ld), and what comes after them.
extern char address_tables[] __attribute__((visibility("hidden"), weak));
extern char _GLOBAL_OFFSET_TABLE_[] __attribute__((visibility("hidden")));
}

namespace {

const char* const volatile linked_for = __ehdr_start;   // as the tables say; the name itself tells where it is

// Maps what every program reads of the library's file in one go, since a page fault for each part of it takes longer. Nothing
// is lost where the system doesn't know the call.
void mapAtOnce() {
    madvise(const_cast<char*>(__ehdr_start), static_cast<size_t>(start_code_end - __ehdr_start), MADV_POPULATE_READ);
}

// Whoever finds a way to write somewhere must not change which functions are called.
void protectTables() {
    constexpr uintptr_t page = 4096, own_entries = 24;   // of the table that comes next
    const uintptr_t end = (reinterpret_cast<uintptr_t>(_GLOBAL_OFFSET_TABLE_) + own_entries) & ~(page - 1);
    if (address_tables) mprotect(address_tables, end - reinterpret_cast<uintptr_t>(address_tables), PROT_READ);
}

}   // namespace

extern "C" __attribute__((visibility("hidden"))) void enterLibrary() {
    if (linked_for != __ehdr_start) {
        constexpr char text[] = "rari80.dll can't be loaded: something else has its addresses in this process\n";
        [[maybe_unused]] const ssize_t written = write(STDERR_FILENO, text, sizeof text - 1);
        std::abort();
    }
    mapAtOnce();
    protectTables();
}
