// Loads the library named on the command line, finds exported functions by name, uses them and closes it, twice. The
// program has its own `operator new`: the library's must neither replace it nor be replaced by it.

#include <dlfcn.h>

#include <cstdint>
#include <cstdio>
#include <cstring>
#include <string>
#include <thread>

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

// Each thread has its slots once the library has started itself up.
bool hasThreadSlots(void* library) {
    auto* set = find<int32_t(int32_t, void*)>(library, "rt_set_current_task_info");
    auto* get = find<void*(int32_t)>(library, "rt_get_current_task_info");
    return set && get && set(0, library) == 1 && get(0) == library && !get(1);
}

bool works(void* library) {
    auto* allocate = find<void*(uint32_t)>(library, "KzHeap_malloc");
    auto* sizeOf = find<uint32_t(void*)>(library, "KzHeap_size");
    auto* release = find<void(void*)>(library, "KzHeap_free");
    if (!allocate || !sizeOf || !release || !hasThreadSlots(library)) return false;

    void* block = allocate(1000);
    if (!block || sizeOf(block) < 1000) return false;
    std::memset(block, 1, 1000);
    std::string own(100000, 'x');   // from this program's allocator
    release(block);

    void* other = dlsym(library, "_Znwj");
    if (!other || fileOf(other) != fileOf(reinterpret_cast<void*>(allocate))) return true;
    std::printf("the library's operator new is visible outside\n");
    return false;
}

// In a thread of its own, so that the one that closes the library has not used it.
bool loadsWorksAndCloses(const char* path) {
    void* library = nullptr;
    bool worked = false;
    std::thread([&] {
        library = dlopen(path, RTLD_NOW);
        if (library)
            worked = works(library);
        else
            std::printf("%s\n", dlerror());
    }).join();
    return worked && dlclose(library) == 0;
}

}   // namespace

int main(int, char** arguments) {
    for (int time = 0; time < 2; ++time)
        if (!loadsWorksAndCloses(arguments[1])) return 1;
    return 0;
}
