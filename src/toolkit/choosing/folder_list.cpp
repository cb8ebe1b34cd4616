/*
 * Reads a folder into a list of entries, draws one entry as a row of a list, and converts paths
 * between what a person types or reads and what the file calls take. entriesOf does the filtering
 * and ordering, and its entries are later passed one at a time to drawEntry, which formats size
 * and time only at that point. The path helpers stand apart from the list. Nothing is kept between
 * calls, so a changed folder shows up only when entriesOf runs again.
 */
#include "toolkit/choosing/folder_list.h"

#include <algorithm>
#include <ctime>

#include "platform/file.h"
#include "platform/file_name.h"
#include "platform/path.h"
#include "toolkit/controls.h"
#include "toolkit/drawing.h"
#include "toolkit/font.h"
#include "toolkit/window.h"

namespace platform::choosing {

namespace {

// Takes one pattern per round off the front: "*.txt; *.doc" gives "*.txt", then " *.doc" with its
// leading blank removed. An empty list matches nothing.
bool matchesOne(const std::string& name, std::string_view patterns) {
    while (!patterns.empty()) {
        const size_t end = std::min(patterns.find(';'), patterns.size());
        std::string_view pattern = patterns.substr(0, end);
        pattern.remove_prefix(std::min(pattern.find_first_not_of(' '), pattern.size()));
        if (paths::matchesPattern(name, pattern)) return true;
        // The last pattern has no semicolon behind it, so the step is cut to what is left;
        // remove_prefix must not go past the end.
        patterns.remove_prefix(std::min(end + 1, patterns.size()));
    }
    return false;
}

void drawFolder(HDC context, int32_t x, int32_t y) {   // 16 by 12
    const HBRUSH yellow = CreateSolidBrush(RGB(240, 196, 96));
    const HPEN edge = CreatePen(PS_SOLID, 1, RGB(176, 128, 32));
    const HGDIOBJ brushBefore = SelectObject(context, yellow), penBefore = SelectObject(context, edge);
    const POINT shape[] = {{x, y + 1}, {x + 5, y + 1}, {x + 7, y + 3}, {x + 14, y + 3}, {x + 14, y + 11}, {x, y + 11}};
    Polygon(context, shape, std::size(shape));
    // The earlier brush and pen go back first, because a GDI object must not be deleted while it
    // is selected into a context.
    SelectObject(context, brushBefore);
    SelectObject(context, penBefore);
    DeleteObject(yellow);
    DeleteObject(edge);
}

void drawFile(HDC context, int32_t x, int32_t y) {
    const RECT page{x + 2, y, x + 12, y + 12};
    // System colour brushes belong to the system, so unlike those in drawFolder they are not
    // deleted.
    FillRect(context, &page, GetSysColorBrush(COLOR_WINDOW));
    FrameRect(context, &page, GetSysColorBrush(COLOR_BTNSHADOW));
}

std::string timeOf(uint32_t seconds) {
    const time_t time = seconds;
    tm local{};
    char text[32];
    localtime_r(&time, &local);
    // strftime fills the text while the arguments are evaluated, before the string copies it, and
    // returns the length to copy.
    return {text, std::strftime(text, sizeof text, "%Y-%m-%d  %H:%M", &local)};
}

std::string sizeOf(uint32_t bytes) {
    // Rounds up, so 1 byte shows as 1 KB and only an empty file as 0 KB. The sum is done in 64
    // bits because adding 1023 could overflow 32.
    std::string text = std::to_string((uint64_t{bytes} + 1023) / 1024);
    // Puts a blank before each group of three digits, from the right: 1536000 bytes are 1500 KB,
    // shown as "1 500 KB".
    for (size_t at = text.size(); at > 3; at -= 3) text.insert(at - 3, 1, ' ');
    return text + " KB";
}

}   // namespace

std::vector<Entry> entriesOf(const std::string& folder, const std::string& patterns, bool onlyFolders) {
    std::vector<Entry> entries;
    WIN32_FIND_DATAA found;
    const HANDLE search = FindFirstFileA(paths::joinPath(folder, "*").c_str(), &found);
    if (search == INVALID_HANDLE_VALUE) return entries;
    do {
        const std::string name = found.fileName;
        const bool isFolder = found.attributes & FILE_ATTRIBUTE_DIRECTORY;
        // In a do-while loop, continue still runs the condition, so the search moves on to the
        // next name.
        if (name == "." || name == ".." || found.attributes & FILE_ATTRIBUTE_HIDDEN) continue;
        // Folders are kept whatever the patterns say; the patterns apply to files alone, and
        // onlyFolders drops those altogether.
        if (isFolder || (!onlyFolders && matchesOne(name, patterns)))
            entries.push_back({name, isFolder, found.size, found.modified});
    } while (FindNextFileA(search, &found));
    FindClose(search);
    // The partition has to be a stable one, or the order within folders and within files would be
    // lost.
    std::ranges::stable_partition(entries, &Entry::isFolder);   // they came in order
    return entries;
}

void drawEntry(const DRAWITEMSTRUCT& item, const Entry& entry) {
    const HDC context = item.context;
    const bool isSelected = item.state & ODS_SELECTED;
    const bool hasFocus = GetFocus() == item.window;
    const RECT& place = item.place;
    FillRect(context, &place,
             GetSysColorBrush(!isSelected ? COLOR_WINDOW
                              : hasFocus  ? COLOR_HIGHLIGHT
                                          : COLOR_INACTIVECAPTION));
    SetBkMode(context, TRANSPARENT);
    SetTextColor(context, GetSysColor(isSelected && hasFocus ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
    (entry.isFolder ? drawFolder : drawFile)(context, place.left + 4, place.top + (place.height() - 12) / 2);

    constexpr int32_t time_width = 110, size_width = 80, gap = 12;
    // DT_NOPREFIX keeps an ampersand in a file name from turning into an underline.
    const auto write = [&](const std::string& text, RECT box, uint32_t format) {
        DrawTextA(context, text.c_str(), static_cast<int32_t>(text.size()), &box,
                  format | DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
    };
    // The columns are laid out from the right edge. In a row ending at 400, the time starts at
    // 286, the size at 194, and the name has to end at 182, with an ellipsis if it is longer.
    const int32_t time = place.right - time_width - 4, size = time - gap - size_width;
    write(entry.name, {place.left + 24, place.top, size - gap, place.bottom}, DT_END_ELLIPSIS);
    if (!entry.isFolder) write(sizeOf(entry.size), {size, place.top, time - gap, place.bottom}, DT_RIGHT);
    write(timeOf(entry.modified), {time, place.top, place.right - 4, place.bottom}, DT_RIGHT);
    if (item.state & ODS_FOCUS && hasFocus) DrawFocusRect(context, &place);
}

// "C:\data\x" becomes "/data/x" and "C:" alone becomes "/". Other drives keep their letter, so
// "D:\x" becomes "D:/x".
std::string shownPath(std::string path) {
    if (path.size() >= 2 && (path[0] == 'C' || path[0] == 'c') && path[1] == ':') path.erase(0, 2);
    std::ranges::replace(path, '\\', '/');
    return path.empty() ? "/" : path;
}

bool isFolder(const std::string& path) {
    const uint32_t attributes = GetFileAttributesA(path.c_str());
    // UINT32_MAX means the call failed. It has the directory bit set too, so it must be ruled out
    // first.
    return attributes != UINT32_MAX && attributes & FILE_ATTRIBUTE_DIRECTORY;
}

std::string insideOf(const std::string& folder, const std::string& path) {
    // A path that starts with a separator or names a drive stands on its own; the folder is put in
    // front of others only.
    const bool isFull = !path.empty() && (paths::isSeparator(path[0]) || !paths::driveOf(path).empty());
    char full[long_path_size];
    const std::string joined = isFull ? path : paths::joinPath(folder, path);
    return GetFullPathNameA(joined.c_str(), sizeof full, full, nullptr) < sizeof full ? full : joined;
}

}   // namespace platform::choosing
