// Icons and pointers from their files. A file may have several sizes; only the wanted one counts.

#include <strings.h>

#include <cstring>

#include "controls/pictures/picture.h"
#include "platform/resources.h"
#include "platform/within_memory.h"
#include "toolkit/pictures.h"
#include "toolkit/user.h"

namespace {

// Looks in an icon or pointer file for an entry of the wanted size and has the picture made from
// it. The public functions settle type and size and pass them to load, which fetches the content,
// lets find judge its directory and reads the picture only after a match. Each failure there ends
// in 0 and, if the caller wants it, a message box.
constexpr uint32_t text_no_icon_file = 1, text_no_icon = 2, text_no_cursor_file = 3, text_no_cursor = 4;
constexpr uint16_t type_icon = 1, type_cursor = 2;

void tell(HWND window, int32_t showErrors, uint32_t text, const char* name) {
    if (!showErrors) return;
    char format[100] = "", message[400];
    LoadStringA(text, format, sizeof format);
    std::snprintf(message, sizeof message, format, name);
    MessageBoxA(window, message, nullptr,
                text == text_no_icon || text == text_no_cursor ? MB_ICONERROR : MB_ICONWARNING);
}

enum class Found { damaged, no, yes };

// A side of 0 stands for 256 or, in pointers that don't tell, for the usual size.
Found find(const std::vector<uint8_t>& file, uint16_t type, int32_t width, int32_t height) {
    uint16_t head[3];   // reserved, type, count
    constexpr size_t entry_size = 16;
    if (file.size() < sizeof head) return Found::damaged;
    std::memcpy(head, file.data(), sizeof head);
    if (head[1] != type) return Found::no;
    for (size_t i = 0; i < head[2]; ++i) {
        const size_t at = sizeof head + i * entry_size;
        // The directory is checked entry by entry, so a match ahead of a cut still counts. The
        // third entry starts at 6 + 2 * 16 = 38 and needs a file of at least 54 bytes.
        if (at + entry_size > file.size()) return Found::damaged;
        const uint8_t* entry = file.data() + at;
        const bool tellsNone = type == type_cursor && !entry[0] && !entry[1];
        // The cast turns a wanted 256 into 0, which is how the byte in the entry says it; 48 stays
        // 48.
        if (tellsNone || (entry[0] == static_cast<uint8_t>(width) && entry[1] == static_cast<uint8_t>(height)))
            return Found::yes;
    }
    return Found::no;
}

// Finds the picture, or tells what is wrong.
uint32_t load(STG_CONTEXT* context, HWND window, const char* name, int32_t showErrors, const char* const* libraries,
              uint16_t type, int32_t width, int32_t height) {
    const bool isIcon = type == type_icon;
    const std::vector<uint8_t> file = pictures::contentOf(context, name, libraries, nullptr);
    // Content that is empty because nothing was found is too short for the head, so it counts as
    // damaged and gets the message about the file.
    const Found found = find(file, type, width, height);
    const HICON picture = found == Found::yes ? platform::readIcon(file.data(), file.size(), width, height) : 0;
    if (found == Found::damaged)
        tell(window, showErrors, isIcon ? text_no_icon_file : text_no_cursor_file, name);
    else if (!picture)
        tell(window, showErrors, isIcon ? text_no_icon : text_no_cursor, name);
    return picture;
}

}   // namespace

HCURSOR osLoadCursor(STG_CONTEXT* context, STG_POOL*, HWND window, const char* name, int32_t showErrors,
                     const char* const* libraries) {
    if (!name) return 0;
    // Animated pointers are loaded by the system straight from the path: the libraries are not
    // searched, and a failure gives 0 without a message, whatever showErrors says.
    if (strcasecmp(pictures::extensionOf(name), "ani") == 0) return LoadCursorFromFileA(name);
    return withinMemory(0u, [&] {
        return load(context, window, name, showErrors, libraries, type_cursor, GetSystemMetrics(SM_CXCURSOR),
                    GetSystemMetrics(SM_CYCURSOR));
    });
}

HICON osLoadIconEx(STG_CONTEXT* context, STG_POOL*, HWND window, const char* name, int32_t showErrors,
                   const char* const* libraries, int32_t width, int32_t height) {
    return withinMemory(0u,
                        [&] { return load(context, window, name, showErrors, libraries, type_icon, width, height); });
}

HICON osLoadIcon(STG_CONTEXT* context, STG_POOL* pool, HWND window, const char* name, int32_t showErrors,
                 const char* const* libraries) {
    return osLoadIconEx(context, pool, window, name, showErrors, libraries, GetSystemMetrics(SM_CXICON),
                        GetSystemMetrics(SM_CYICON));
}
