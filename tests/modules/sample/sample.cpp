#define EXPORTED extern "C" __attribute__((visibility("default")))

EXPORTED int seven() {
    return 7;
}

EXPORTED int _getVtableInfo_first() {
    return 1;
}

EXPORTED int getVtableInfo_second() {
    return 2;
}
