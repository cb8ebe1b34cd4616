// Objects of other programs within a presentation. None holds any yet, and the run time is told so.

#include "foundation/export.h"
#include "platform/types.h"

KZ_API int32_t rsOleIPactivate(HWND window, int32_t active);
KZ_API int32_t rsOleDeactivate(HWND window, int32_t, uint32_t);
KZ_API void* rsOleGetControlInfo(HWND window);
KZ_API int32_t rsOleIPResize(HWND window);

int32_t rsOleIPactivate(HWND, int32_t) {
    return -1;
}
int32_t rsOleDeactivate(HWND, int32_t, uint32_t) {
    return -1;
}
void* rsOleGetControlInfo(HWND) {
    return nullptr;
}
int32_t rsOleIPResize(HWND) {
    return -1;
}
