// Loads the library named on the command line, finds exported functions by name and uses them. The
// program has its own `operator new`: the library's must neither replace it nor be replaced by it.

#include <dlfcn.h>

#include <cstdint>
#include <cstdio>
#include <cstring>
#include <string>

namespace {

template <class Function>
Function* find(void* library, const char* name) {
    auto* function = reinterpret_cast<Function*>(dlsym(library, name));
    if (!function) std::printf("%s is not exported\n", name);
    return function;
}

// Where the file of a function is loaded: a name is also found in the files that the library needs.
void* fileOf(void* function) {
    Dl_info info{};
    dladdr(function, &info);
    return info.dli_fbase;
}

}  // namespace

int main(int, char** arguments) {
    void* library = dlopen(arguments[1], RTLD_NOW);
    if (!library) {
        std::printf("%s\n", dlerror());
        return 1;
    }
    auto* allocate = find<void*(uint32_t)>(library, "KzHeap_malloc");
    auto* sizeOf = find<uint32_t(void*)>(library, "KzHeap_size");
    auto* release = find<void(void*)>(library, "KzHeap_free");
    if (!allocate || !sizeOf || !release) return 1;

    void* block = allocate(1000);
    if (!block || sizeOf(block) < 1000) return 1;
    std::memset(block, 1, 1000);
    std::string own(100000, 'x');   // from this program's allocator
    release(block);

    if (void* other = dlsym(library, "_Znwj"); other && fileOf(other) == fileOf(reinterpret_cast<void*>(allocate))) {
        std::printf("the library's operator new is visible outside\n");
        return 1;
    }
    return dlclose(library);
}
