/*
 * Creates fonts with substitutes for missing faces, and keeps lists of faces that fill the font
 * and size boxes of dialogs. Both shCreateFont and shCreateFontIndirect send the name through
 * substitute, which reads the table of substitutes on its first use and guards it with a lock. A
 * list begins with shFontNew, is filled by shFontRefresh from the printer, the screen or both, and
 * ends with shFontDelete. Its faces are a chain of pieces from the caller's storage, and its
 * current face points into that chain, so a refresh ends every pointer to a face obtained before.
 */
#include "controls/fonts/fonts.h"

#include <strings.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "controls/printing/printers.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/module.h"
#include "platform/profile.h"
#include "platform/text.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/list_controls.h"
#include "toolkit/screen.h"

namespace {

constexpr int32_t points_per_inch = 72;

// Makes the keys of the substitutes. Names are cut to what a LOGFONTA can hold, so a long one from
// the settings still matches the face that Windows reports.
std::string lower(const char* text) {
    std::string copy(text, strnlen(text, face_size - 1));
    CharLowerA(copy.data());
    return copy.c_str();
}

// Opens the printer's context and deletes it at the end of the scope. Each one made asks for the
// printer anew.
class Printer {   // 0 without one
public:
    Printer() : context_(shGetPrinterDC(nullptr)) {}
    ~Printer() {
        if (context_) DeleteDC(context_);
    }
    Printer& operator=(Printer&&) = delete;
    operator HDC() const { return context_; }

private:
    HDC context_;
};

// ---- substitutes

struct Substitutes {
    CRITICAL_SECTION lock;
    bool isRead = false;
    std::map<std::string, std::string> faces;   // also those that are there: they stand for themselves
};

std::string besideLibrary(const char* file) {
    char path[512] = "";
    GetModuleFileNameA(GetModuleHandleA("rari80.dll"), path, sizeof path);
    const std::string_view whole = path;
    // Without a slash the search gives npos, and adding 1 makes 0: the file's name then stands
    // alone.
    return std::string(whole.substr(0, whole.find_last_of("/\\") + 1)) + file;
}

void read(Substitutes& all) {
    // The faces that exist must come first. They stand for themselves, and since emplace changes
    // no entry that is there, a line of the file can't replace one of them.
    EnumFontsA(platform::WindowContext(), nullptr, System_EnumFonts, 0);
    constexpr char section[] = "FontSubstitutes";
    const std::string file = besideLibrary("kzfnt80.ini");
    char keys[2048] = "", value[2048];
    // Without a key, all keys of the section are returned, each ended by a zero and the last
    // followed by an empty one.
    GetPrivateProfileStringA(section, nullptr, "", keys, sizeof keys, file.c_str());
    for (const char* key = keys; *key; key += std::strlen(key) + 1) {
        GetPrivateProfileStringA(section, key, "", value, sizeof value, file.c_str());
        // A substitute counts only if it is known itself: "Helv=Arial" is taken when Arial is
        // there and Helv isn't.
        if (all.faces.contains(lower(value))) all.faces.emplace(lower(key), lower(value));
    }
}

void substitute(char (&face)[face_size]) {
    Substitutes& all = platform::lasting<Substitutes>();
    const Locked locked(all.lock);
    // The mark is set before the reading. Meanwhile System_EnumFonts takes the same lock again,
    // which a critical section allows its own thread.
    if (!std::exchange(all.isRead, true)) read(all);
    const std::string wanted = lower(face);
    const auto found = all.faces.find(wanted);
    // The name always comes out in small letters, even when nothing is substituted; Windows
    // doesn't tell them from capitals in names of faces.
    std::snprintf(face, sizeof face, "%s", (found == all.faces.end() ? wanted : found->second).c_str());
}

// ---- lists

SH_FONTFACE describe(const LOGFONTA& font, const TEXTMETRICA& metrics, uint32_t type, bool isPrinter) {
    constexpr uint8_t vector = 2;
    SH_FONTFACE face{};
    // The order decides: a TrueType face stays one even if the printer reports it as its own. No
    // bits at all mean a font drawn from lines, and a bitmap font of the screen gets '\0'.
    face.kind = type & TRUETYPE_FONTTYPE              ? face_true_type
                : isPrinter && type & DEVICE_FONTTYPE ? face_of_printer
                : !type                               ? face_of_lines
                                                      : '\0';
    face.charSet = font.charSet;
    face.pitchAndFamily = font.pitchAndFamily;
    std::snprintf(face.name, sizeof face.name, "%s", font.face);
    face.isScalable = face.kind == face_true_type || face.kind == face_of_lines || metrics.pitchAndFamily & vector;
    return face;
}

// Capitals don't matter, and a null name finds nothing.
SH_FONTFACE* find(const SH_FONTLIST& list, const char* name) {
    for (SH_FONTFACE* face = name ? list.first : nullptr; face; face = face->next)
        if (strcasecmp(face->name, name) == 0) return face;
    return nullptr;
}

// Appends the faces of one device to the chain. The callback answers 1 to go on and 0 to stop, so
// when storage runs out the list keeps what it has so far.
void addFaces(SH_FONTLIST& list, HDC context, bool isPrinter) {
    struct Adding {
        SH_FONTLIST& list;
        bool isPrinter;
    } adding{list, isPrinter};
    EnumFontsA(
        context, nullptr,
        [](const LOGFONTA* font, const TEXTMETRICA* metrics, uint32_t type, intptr_t value) {
            auto& [list, isPrinter] = *reinterpret_cast<Adding*>(value);
            const SH_FONTFACE found = describe(*font, *metrics, type, isPrinter);
            // A name appears once, even if printer and screen both have it. The first entry stays,
            // but becomes TrueType and scalable when the second one is.
            if (SH_FONTFACE* known = find(list, found.name)) {
                if (found.kind == face_true_type) known->kind = face_true_type, known->isScalable = 1;
                return 1;
            }
            void* piece = kzstg_alc(list.context, sizeof found, list.pool);
            if (!piece) return 0;
            auto* face = new (piece) SH_FONTFACE(found);
            (list.last ? list.last->next : list.first) = face;
            list.last = face;
            ++list.count;
            return 1;
        },
        reinterpret_cast<intptr_t>(&adding));
}

void freeFaces(SH_FONTLIST& list) {
    while (SH_FONTFACE* face = list.first) {
        // The next face is read before this one is freed, and the list never points to a freed
        // piece.
        list.first = face->next;
        kzstg_fee(list.context, face);
    }
    list.last = list.current = nullptr;
    list.count = 0;
}

std::vector<int32_t> sizesOf(const SH_FONTFACE& face) {
    // Any size can be had, so a usual choice is offered instead of asking the device.
    if (face.isScalable) return {8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72};
    std::vector<int32_t> sizes;
    const Printer printer;
    const platform::WindowContext screen;
    EnumFontsA(
        face.kind == face_of_printer ? printer : screen, face.name,
        [](const LOGFONTA*, const TEXTMETRICA* metrics, uint32_t, intptr_t value) {
            // Windows calls this for each size of the face. The leading inside the height doesn't
            // count: with 96 pixels to the inch, a height of 16 with 3 of leading gives 13 * 72 /
            // 96 = 9.75, rounded to 10.
            reinterpret_cast<std::vector<int32_t>*>(value)->push_back(
                MulDiv(metrics->height - metrics->internalLeading, points_per_inch, platform::screen_pixels_per_inch));
            return 1;
        },
        reinterpret_cast<intptr_t>(&sizes));
    // Sorting comes first, since unique drops only equal neighbours.
    std::sort(sizes.begin(), sizes.end());
    sizes.erase(std::unique(sizes.begin(), sizes.end()), sizes.end());
    return sizes;
}

// The messages of a list box or of a combo box.
struct ListMessages {
    uint32_t reset, add, select, findExact;
};
// The name of the window's class decides. Everything that isn't called "combobox" is spoken to as
// a list box.
ListMessages messagesOf(HWND control) {
    char name[32] = "";
    GetClassNameA(control, name, sizeof name);
    if (strcasecmp(name, "combobox") == 0) return {CB_RESETCONTENT, CB_ADDSTRING, CB_SETCURSEL, CB_FINDSTRINGEXACT};
    return {LB_RESETCONTENT, LB_ADDSTRING, LB_SETCURSEL, LB_FINDSTRINGEXACT};
}
intptr_t tell(HWND control, uint32_t message, intptr_t place, const char* text) {
    return SendMessageA(control, message, static_cast<uintptr_t>(place), reinterpret_cast<intptr_t>(text));
}

// A combo box whose text can be changed: its height is that of the open list.
void fitList(HWND combo, int32_t count, int32_t itemHeight) {
    constexpr int32_t most_items = 12;
    // Of the styles 1 (simple), 2 (drop-down) and 3 (drop-down list), only 2 lacks this bit.
    if (GetWindowLongA(combo, GWL_STYLE) & 1) return;
    const RECT box = platform::windowPlace(combo);
    // 3 sizes with items of 20 pixels make 5 * 20 = 100; 16 sizes stop at 12 * 20 = 240.
    const int32_t height = std::min(count + 2, most_items) * itemHeight;
    if (height != box.height())
        SetWindowPos(combo, 0, 0, 0, box.width(), height, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_NOREDRAW);
}

}   // namespace

HFONT shCreateFont(int32_t height, int32_t width, int32_t escapement, int32_t orientation, int32_t weight,
                   uint32_t italic, uint32_t underline, uint32_t strikeOut, uint32_t charSet, uint32_t outPrecision,
                   uint32_t clipPrecision, uint32_t quality, uint32_t pitchAndFamily, const char* face) {
    return withinMemory(HFONT{0}, [&] {
        char name[face_size];
        // The name is copied because substitute writes into it; a null face becomes an empty name.
        std::snprintf(name, sizeof name, "%s", face ? face : "");
        substitute(name);
        return CreateFontA(height, width, escapement, orientation, weight, italic, underline, strikeOut, charSet,
                           outPrecision, clipPrecision, quality, pitchAndFamily, name);
    });
}

HFONT shCreateFontIndirect(const LOGFONTA* font) {
    if (!font) return 0;
    return withinMemory(HFONT{0}, [&] {
        LOGFONTA wish = *font;
        substitute(wish.face);
        // A substitute may lack the ANSI set, and insisting on that could make Windows choose
        // another face.
        if (wish.charSet == ANSI_CHARSET) wish.charSet = DEFAULT_CHARSET;
        return CreateFontIndirectA(&wish);
    });
}

int32_t System_EnumFonts(const LOGFONTA* font, const TEXTMETRICA*, uint32_t, intptr_t) {
    return withinMemory(0, [&] {
        Substitutes& all = platform::lasting<Substitutes>();
        const Locked locked(all.lock);
        const std::string face = lower(font->face);
        all.faces.emplace(face, face);
        return 1;
    });
}

void shFreeFontSubstituteList() {
    Substitutes& all = platform::lasting<Substitutes>();
    const Locked locked(all.lock);
    // The mark stays on, so the file isn't read again: from here on, faces keep their names, only
    // in small letters.
    all.isRead = true;
    all.faces.clear();
}

int32_t shFontLogfontToPoint(HDC context, const LOGFONTA* font) {
    return withinMemory(0, [&] {
        const platform::WindowContext screen;
        const HDC on = context ? context : screen;
        const HFONT made = shCreateFontIndirect(font);
        const HGDIOBJ before = SelectObject(on, made);
        const TEXTMETRICA metrics = platform::metricsOf(on);
        // The old font has to go back first, since one that is still selected can't be deleted.
        SelectObject(on, before);
        DeleteObject(made);
        // A height of 19 with 3 of leading, at 96 pixels to the inch, gives 16 * 72 / 96 = 12
        // points.
        return MulDiv(metrics.height - metrics.internalLeading, points_per_inch, GetDeviceCaps(on, LOGPIXELSY));
    });
}

// ---- lists

SH_FONTLIST* shFontNew(STG_CONTEXT* context, STG_POOL* pool, int32_t averageWidth, int32_t itemHeight, uint16_t flags) {
    void* piece = kzstg_alc(context, sizeof(SH_FONTLIST), pool);
    if (!piece) return nullptr;
    // The empty braces set the chain to null, which shFontRefresh relies on when it frees the old
    // faces first.
    auto* list = new (piece) SH_FONTLIST{};
    list->context = context;
    list->pool = pool;
    list->averageWidth = averageWidth;
    list->itemHeight = itemHeight;
    list->flags = flags;
    // Without a printer the flags become those of the screen alone, so that the list isn't left
    // empty.
    if (flags & fonts_of_printer && !Printer()) list->flags = fonts_of_screen;
    shFontRefresh(list);
    return list;
}

SH_FONTFACE* shFontRefresh(SH_FONTLIST* list) {
    return withinMemory(static_cast<SH_FONTFACE*>(nullptr), [&] {
        freeFaces(*list);
        // The printer goes first, so its faces stand at the front, and one that both have keeps
        // the printer's kind unless the screen's is TrueType.
        if (list->flags & fonts_of_printer) {
            const Printer printer;
            if (printer) addFaces(*list, printer, true);
        }
        if (list->flags & fonts_of_screen) addFaces(*list, platform::WindowContext(), false);
        SH_FONTFACE* arial = find(*list, "Arial");
        // The earlier choice is not kept. Current is null only if no face was found.
        return list->current = arial ? arial : list->first;
    });
}

void shFontDelete(SH_FONTLIST* list) {
    if (!list) return;
    // The faces go before the list, which holds the storage context needed to free them.
    freeFaces(*list);
    kzstg_fee(list->context, list);
}

// An unknown or null name leaves the choice as it was. The answer is null when the list has no
// current face.
SH_FONTFACE* shFontSetCurrent(SH_FONTLIST* list, const char* name) {
    if (SH_FONTFACE* face = find(*list, name)) list->current = face;
    return list->current;
}

void shFontLoadFaces(SH_FONTLIST* list, HWND control) {
    withinMemory(0, [&] {
        const ListMessages messages = messagesOf(control);
        tell(control, messages.reset, 0, nullptr);
        for (const SH_FONTFACE* face = list->first; face; face = face->next) tell(control, messages.add, 0, face->name);
        const intptr_t item = list->current ? tell(control, messages.findExact, -1, list->current->name) : -1;
        if (item >= 0) tell(control, messages.select, item, nullptr);
        return 0;
    });
}

void shFontLoadPoints(SH_FONTLIST* list, const char* name, HWND control) {
    withinMemory(0, [&] {
        char kept[12] = "";
        // The size is saved first, because emptying a combo box also clears its field.
        GetWindowTextA(control, kept, sizeof kept);
        // This also makes the face the list's current one; an unknown name shows the sizes of the
        // face chosen before.
        const SH_FONTFACE* face = shFontSetCurrent(list, name);
        if (!face) return 0;
        const ListMessages messages = messagesOf(control);
        const bool isCombo = messages.reset == CB_RESETCONTENT;
        // Drawing is off while the list is rebuilt, to avoid flicker. Nothing was painted
        // meanwhile, hence the InvalidateRect at the end.
        SendMessageA(control, WM_SETREDRAW, 0, 0);
        tell(control, messages.reset, 0, nullptr);
        const std::vector<int32_t> sizes = sizesOf(*face);
        for (const int32_t size : sizes) tell(control, messages.add, 0, std::to_string(size).c_str());
        if (isCombo) fitList(control, static_cast<int32_t>(sizes.size()), list->itemHeight);
        // A size such as 13, which isn't among the usual ones, is not found. A combo box gets it
        // back as text, and a list box is left without a selection.
        const intptr_t item = *kept ? tell(control, messages.findExact, -1, kept) : -1;
        if (item >= 0)
            tell(control, messages.select, item, nullptr);
        else if (isCombo)
            SetWindowTextA(control, kept);
        SendMessageA(control, WM_SETREDRAW, 1, 0);
        InvalidateRect(control, nullptr, 1);
        return 0;
    });
}

void shFontSetCombo(HWND combo, const char* text) {
    // The beginning is enough for a match: "1" may select 10. If nothing matches, the first item
    // is selected.
    const intptr_t item = tell(combo, CB_FINDSTRING, -1, text);
    tell(combo, CB_SETCURSEL, item < 0 ? 0 : item, nullptr);
}

HDC shGetPrinterDC(char* buffer) {
    char text[printer_text_size];
    char *driver, *device, *port;
    if (!PRP_GetPrinterInfo(&driver, &device, &port, text)) return 0;
    // The caller's buffer needs printer_text_size characters and stays untouched when there is no
    // printer. The context returned is the caller's to delete.
    if (buffer) GetProfileStringA("windows", "device", "", buffer, printer_text_size);
    return CreateDCA(driver, device, port, nullptr);
}

int32_t shGetFontInfoByFaceName(const char* name, uint32_t flags, SH_FONTFACE* out) {
    if (!name || !*name || !out || !(flags & (fonts_of_screen | fonts_of_printer))) return 0;
    return withinMemory(0, [&] {
        const Printer printer;
        const platform::WindowContext screen;
        struct Search {
            bool isPrinter;
            // The printer is asked only if it is wanted and there; otherwise the screen answers,
            // even when only the printer was named.
            SH_FONTFACE found{};
        } search{flags & fonts_of_printer && printer};
        EnumFontsA(
            search.isPrinter ? printer : screen, name,
            [](const LOGFONTA* font, const TEXTMETRICA* metrics, uint32_t type, intptr_t value) {
                auto& search = *reinterpret_cast<Search*>(value);
                search.found = describe(*font, *metrics, type, search.isPrinter);
                // The first answer is enough, so the enumeration stops here.
                return 0;
            },
            reinterpret_cast<intptr_t>(&search));
        // If nothing was reported, the name is still empty and differs from the one asked for;
        // `out` is then left alone.
        if (strcasecmp(search.found.name, name) != 0) return 0;
        *out = search.found;
        return 1;
    });
}
