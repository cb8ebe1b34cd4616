#define EXPORTED extern "C" __attribute__((visibility("default")))

// A program that has this function is told while the module is being loaded.
EXPORTED __attribute__((weak)) void sampleModuleLoads();

__attribute__((constructor)) static void load() {
    if (sampleModuleLoads) sampleModuleLoads();
}

EXPORTED int seven() {
    return 7;
}

EXPORTED int _getVtableInfo_first() {
    return 1;
}

EXPORTED int getVtableInfo_second() {
    return 2;
}
