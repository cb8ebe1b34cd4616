// The pages for a pointer, an icon for dragging and an icon: a name, a list of those that the system has, and a preview.

#include <cstring>
#include <span>
#include <string>

#include "controls/dialog_helpers.h"
#include "controls/pictures/picture.h"
#include "controls/property_sheets/ready_pages.h"
#include "platform/blanks.h"
#include "platform/resources.h"
#include "platform/text.h"
#include "platform/within_memory.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/list_controls.h"
#include "toolkit/user.h"

using namespace platform;
using namespace ready_pages;

namespace {

// Runs the dialogs in which a person chooses a pointer or an icon by name and sees it drawn. Both
// exported procedures share one template, which puts the record's address on the window at
// WM_INITDIALOG and makes a new Page from it for each message. While the dialog is open, the text
// of the name field is the choice: the list and the browse button write into it, and painting
// reads it. The record is written at PSN_APPLY, before its `apply` is called.
enum Control : int32_t { drag_box = 423, stock_label = 425 };

// A row of the list is also the index in the table, so the list box has to keep the order in which
// `begin` adds the entries.
struct Stock {
    uint32_t text;      // "IBeam!"
    uint32_t picture;   // the system's; 0 for none
};
constexpr Stock pointers[] = {{520, IDC_ARROW},       {521, IDC_IBEAM},   {522, IDC_WAIT},   {523, IDC_CROSS},
                              {524, IDC_UPARROW},     {525, IDC_SIZEALL}, {526, IDC_ARROW},  {527, IDC_SIZENWSE},
                              {528, IDC_SIZENESW},    {529, IDC_SIZEWE},  {530, IDC_SIZENS}, {531, IDC_NO},
                              {532, IDC_APPSTARTING}, {533, IDC_HELP}};
constexpr uint32_t application_text = 540;
// The first two have no picture of the system's: `pictureOf` replaces 540 by the application's
// icon, and 541 leaves the preview empty.
constexpr Stock icons[] = {{application_text, 0},  {541, 0},
                           {542, IDI_APPLICATION}, {543, IDI_HAND},
                           {544, IDI_QUESTION},    {545, IDI_EXCLAMATION},
                           {546, IDI_ASTERISK},    {547, IDI_WINLOGO}};

// What the pages have in common.
struct Page {
    HWND window;
    int32_t nameField, stockList, browseButton, preview;   // its controls
    std::span<const Stock> stock;
    // Points into the caller's record, so a Page is made for one message and not kept.
    char* name;   // in the record
    uint32_t helpTopic;
    void* host;
    int32_t fileType;
    uint32_t chooserTopic;
};

Page pageOf(HWND window, KZ_POINTERSHEET& sheet) {
    return {window, 415, 416, 417, 418, pointers, sheet.name, sheet.helpTopic, sheet.host, pointer_file, 234};
}
Page pageOf(HWND window, KZ_ICONSHEET& sheet) {
    const int32_t type = sheet.flags & ICONSHEET_ICONS ? icon_file : drag_icon_file;
    return {window, 419, 420, 421, 422, icons, sheet.name, sheet.helpTopic, sheet.host, type, 510};
}

// ---- the preview ----------------------------------------------------------------------------------------------------

struct Picture {
    uint32_t handle = 0;   // of an icon or a pointer
    bool isOurs = false;
};

bool isStock(const std::string& name) {
    return name.ends_with('!');
}

// Capitals don't matter: "ibeam!" finds the entry whose text is "IBeam!". An unknown name gives
// null, which ends as an empty preview.
const Stock* find(std::span<const Stock> stock, const std::string& name) {
    for (const Stock& each : stock)
        if (_stricmp(findString(each.text), name.c_str()) == 0) return &each;
    return nullptr;
}

Picture pictureOf(HWND window, const KZ_POINTERSHEET& sheet, const std::string& name) {
    if (!isStock(name)) return {osLoadCursor(sheet.context, nullptr, window, name.c_str(), 0, nullptr), true};
    const Stock* const found = find(pointers, name);
    return {found ? systemCursor(found->picture) : 0};
}

// The name is passed by value because "Application!" is replaced here by the name that the
// application's record holds. This happens once: if that name is "Application!" again, the entry
// found has picture 0 and nothing is drawn.
Picture pictureOf(HWND window, const KZ_ICONSHEET& sheet, std::string name) {
    const Stock* found = isStock(name) ? find(icons, name) : nullptr;
    if (found && found->text == application_text) {   // the one that the application has
        const auto* const host = static_cast<const KZ_ICONHOST*>(sheet.host);
        const KZ_ICONAPPLICATION* const application = host ? host->application : nullptr;
        if (!application) return {};
        // The field may be full, with no zero at its end, so the length is bounded by its 260
        // bytes.
        name.assign(application->icon, strnlen(application->icon, sizeof application->icon));
        found = isStock(name) ? find(icons, name) : nullptr;
    }
    if (!isStock(name)) return {osLoadIcon(sheet.context, nullptr, window, name.c_str(), 0, nullptr), true};
    return {found && found->picture ? systemIcon(found->picture) : 0};
}

std::string nameIn(const Page& page) {
    return std::string(platform::trimmed(textOf(page.window, page.nameField)));
}

// The control only marks the place. The picture is drawn on the page itself, so the area is
// converted to the page's coordinates.
RECT previewPlace(const Page& page) {
    const HWND marker = GetDlgItem(page.window, page.preview);
    return platform::mapped(platform::clientArea(marker), marker, page.window);
}

void redrawPreview(const Page& page) {
    const RECT place = previewPlace(page);
    // The background is erased too, since the next picture may be transparent in places or
    // missing, and the old one would show.
    InvalidateRect(page.window, &place, 1);
}

template <class Sheet>
void paint(const Page& page, const Sheet& sheet) {
    PAINTSTRUCT painting;
    // Needed even when there is nothing to draw: without BeginPaint the area stays invalid and
    // WM_PAINT keeps coming.
    const HDC context = BeginPaint(page.window, &painting);
    const std::string name = nameIn(page);
    if (const Picture picture = name.empty() ? Picture{} : pictureOf(page.window, sheet, name); picture.handle) {
        const RECT place = previewPlace(page);
        DrawIcon(context, place.left, place.top, picture.handle);
        // Only a loaded picture is destroyed; those of the system are shared. The next painting
        // loads it again by name.
        if (picture.isOurs) DestroyIcon(picture.handle);
    }
    EndPaint(page.window, &painting);
}

// ---- the pages ------------------------------------------------------------------------------------------------------

void begin(const Page& page) {
    const HWND list = GetDlgItem(page.window, page.stockList);
    for (const Stock& each : page.stock)
        SendMessageA(list, LB_ADDSTRING, 0, reinterpret_cast<intptr_t>(findString(each.text)));
    // Leaves room for the zero: 259 characters in a field of 260.
    SendDlgItemMessageA(page.window, page.nameField, EM_LIMITTEXT, picture_name_size - 1, 0);
    const std::string name(page.name, strnlen(page.name, picture_name_size));
    SetDlgItemTextA(page.window, page.nameField, name.c_str());
    if (isStock(name))
        SendMessageA(list, LB_SELECTSTRING, static_cast<uintptr_t>(-1), reinterpret_cast<intptr_t>(name.c_str()));
    // Comes last, because setting the text can count as a change and would leave an untouched page
    // marked as changed.
    tellUnchanged(page.window);
}

void hear(const Page& page, int32_t control, uint16_t notification) {
    if (control == page.stockList && notification == LBN_SELCHANGE) {
        const intptr_t selected = SendDlgItemMessageA(page.window, control, LB_GETCURSEL, 0, 0);
        // LB_GETCURSEL answers -1 when no row is selected, which must not become an index.
        if (selected < 0) return;
        SetDlgItemTextA(page.window, page.nameField, findString(page.stock[static_cast<size_t>(selected)].text));
        redrawPreview(page);
    } else if (control == page.stockList && notification == LBN_DBLCLK) {
        // Works like OK in the sheet. It is posted, so the list has finished with the click before
        // the sheet acts.
        PostMessageA(GetParent(page.window), WM_COMMAND, IDOK, 0);
    } else if (control == page.browseButton && notification == BN_CLICKED) {
        char name[picture_name_size];
        GetDlgItemTextA(page.window, page.nameField, name, sizeof name);
        if (!KZ_GetResourceName(page.host, page.window, page.fileType, name, sizeof name, page.chooserTopic)) return;
        SetDlgItemTextA(page.window, page.nameField, name);
        redrawPreview(page);
    }
}

void beginOwn(HWND, const KZ_POINTERSHEET&) {}
void beginOwn(HWND window, const KZ_ICONSHEET& sheet) {
    if (sheet.flags & ICONSHEET_DRAGAUTO)
        CheckDlgButton(window, drag_box, sheet.dragsByItself != 0);
    else
        ShowWindow(GetDlgItem(window, drag_box), SW_HIDE);
    // `pageOf` asks for a record it may write to, since Page keeps a pointer to the name; only the
    // list's number is read here.
    const HWND list = GetDlgItem(window, pageOf(window, const_cast<KZ_ICONSHEET&>(sheet)).stockList);
    if (sheet.flags & ICONSHEET_NOSTOCK) EnableWindow(list, 0);
    if (sheet.flags & ICONSHEET_HIDESTOCK)
        for (const HWND each : {list, GetDlgItem(window, stock_label)}) ShowWindow(each, SW_HIDE);
}

void takeOwn(HWND, KZ_POINTERSHEET&) {}
void takeOwn(HWND window, KZ_ICONSHEET& sheet) {
    // Without the flag `beginOwn` has hidden the box, whose state then says nothing, so the record
    // keeps its value.
    if (sheet.flags & ICONSHEET_DRAGAUTO) sheet.dragsByItself = IsDlgButtonChecked(window, drag_box) != 0;
}

template <class Sheet>
intptr_t handle(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    // The value is the address of the page's description, whose own value is the record. It is
    // stored before the lookup below, which finds nothing for messages that arrive earlier, such
    // as WM_SETFONT; these are answered with 0.
    if (message == WM_INITDIALOG)
        shPropSet(window, reinterpret_cast<void*>(reinterpret_cast<const PROPSHEETPAGEA*>(value)->value));
    auto* const sheet = static_cast<Sheet*>(shPropGet(window));
    if (!sheet) return 0;
    const Page page = pageOf(window, *sheet);
    const auto half = static_cast<intptr_t>(word);
    switch (message) {
    case WM_INITDIALOG:
        beginOwn(window, *sheet);
        begin(page);
        return 1;
    case WM_PAINT: paint(page, *sheet); return 1;
    case WM_COMMAND:
        KZPropSheet_ChangeFilter(window, message, word, value);
        hear(page, lowHalf(half), highHalf(half));
        return 0;
    case WM_NOTIFY: {
        const int32_t code = reinterpret_cast<const NMHDR*>(value)->code;
        if (code == PSN_HELP) showHelp(page.host, page.helpTopic);
        if (code != PSN_APPLY) return 0;
        // Name and box are stored before `apply` is called, as it gets nothing but the record.
        GetDlgItemTextA(window, page.nameField, page.name, picture_name_size);
        takeOwn(window, *sheet);
        if (sheet->apply) sheet->apply(sheet);
        tellUnchanged(window);
        return 1;
    }
    default: return 0;
    }
}

template <class Sheet>
intptr_t procedureOf(HWND page, uint32_t message, uintptr_t word, intptr_t value) {
    const intptr_t answer = withinMemory(intptr_t{0}, [&] { return handle<Sheet>(page, message, word, value); });
    // Comes after the handler, which looks up the record for this message too.
    shPropRelease(page, message);
    return answer;
}

}   // namespace

intptr_t KZ_PointerSheetProc(HWND page, uint32_t message, uintptr_t word, intptr_t value) {
    return procedureOf<KZ_POINTERSHEET>(page, message, word, value);
}

intptr_t KZ_DragDropSheetProc(HWND page, uint32_t message, uintptr_t word, intptr_t value) {
    return procedureOf<KZ_ICONSHEET>(page, message, word, value);
}
