/*
 * Turns resources, system picture numbers and icon files into icon, cursor and bitmap handles.
 * With a module the bytes are looked up and decoded; without one the name is taken as the number
 * of a system picture. Icon files are read into memory and go through the same decoder as icon
 * resources. A handle of 0 means that nothing was loaded.
 */
#include <string>

#include "platform/file.h"
#include "platform/resources.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/drawing/picture.h"
#include "toolkit/look.h"
#include "toolkit/pictures.h"
#include "toolkit/window.h"

using namespace platform;

namespace {

template <class Read>
uint32_t read(uint32_t type, const char* name, Read make) {
    const std::span<const std::byte> bytes = findResource(type, name);
    if (bytes.empty()) return static_cast<uint32_t>(refuse(ERROR_RESOURCE_NAME_NOT_FOUND));
    return make(bytes.data(), bytes.size());
}

HICON loadIcon(HMODULE module, const char* name, uint32_t type, int32_t width, int32_t height) {
    // Without a module the name is no text but a small number carried in the pointer, and the
    // wanted size is not used.
    const auto number = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(name));
    if (!module) return type == icon_resource ? systemIcon(number) : systemCursor(number);
    // A width or height of 0 asks for the system's icon size, each on its own.
    if (width == 0) width = GetSystemMetrics(SM_CXICON);
    if (height == 0) height = GetSystemMetrics(SM_CYICON);
    return read(type, name, [=](const void* bytes, size_t size) { return readIcon(bytes, size, width, height); });
}

}   // namespace

HBITMAP LoadBitmapA(HMODULE module, const char* name) {
    if (!module) return systemBitmap(static_cast<uint32_t>(reinterpret_cast<uintptr_t>(name)));
    return read(bitmap_resource, name, readBitmap);
}

HICON LoadIconA(HMODULE module, const char* name, int32_t width, int32_t height) {
    return loadIcon(module, name, icon_resource, width, height);
}

HCURSOR LoadCursorA(HMODULE module, const char* name) {
    return loadIcon(module, name, cursor_resource, 0, 0);
}

HICON platform::iconForSize(HMODULE module, const char* name, int32_t width, int32_t height) {
    const int32_t scale = drawing::screenScale();
    // Sizes come in units of 96 dots per inch: 16 at scale 2 loads 32 real pixels, so the icon
    // stays sharp. A 0 stays 0 and still means the system's size.
    return loadIcon(module, name, icon_resource, width * scale, height * scale);
}

HBITMAP platform::bitmapOfIcon(HMODULE module, const char* name, int32_t width, int32_t height, COLORREF ground) {
    const HICON icon = iconForSize(module, name, width, height);
    if (!icon) return 0;
    const HBITMAP bitmap = CreateCompatibleBitmap(WindowContext(0), width, height);
    const OnBitmap memory(bitmap);
    // The ground goes first, because the icon leaves its transparent pixels as they are. The icon
    // can go once it is drawn; the bitmap is left to the caller.
    fill(memory, {0, 0, width, height}, ground);
    DrawIcon(memory, 0, 0, icon, width, height);
    DestroyIcon(icon);
    return bitmap;
}

static HICON readIconFile(const char* name, int32_t width, int32_t height) {
    return withinMemory(0u, [&]() -> HICON {
        const HANDLE file = CreateFileA(name, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING);
        if (file == INVALID_HANDLE_VALUE) return 0;
        constexpr uint32_t largest = 16 << 20;
        const uint32_t size = GetFileSize(file);
        // A file over 16 MiB is not read at all, and the decoder then gets no bytes. A failed size
        // query returns the largest 32-bit number and ends the same way.
        std::string bytes(size <= largest ? size : 0, '\0');
        uint32_t count = 0;
        ReadFile(file, bytes.data(), static_cast<uint32_t>(bytes.size()), &count);
        CloseHandle(file);
        // Passes on the bytes that were really read, which may be fewer than the size.
        return readIcon(bytes.data(), count, width, height);
    });
}

HCURSOR LoadCursorFromFileA(const char* name) {
    return readIconFile(name, 32, 32);
}

uint32_t ExtractIconExA(const char* file, int32_t index, HICON* large, HICON* small) {
    // Cleared before anything can fail, so callers never see old handles.
    if (large) *large = 0;
    if (small) *small = 0;
    if (!file || index) return 0;
    if (large) *large = readIconFile(file, 32, 32);
    if (small) *small = readIconFile(file, 16, 16);
    // Both sizes are of one icon, so the result is 1 even when both were loaded.
    return (large && *large) || (small && *small);
}
