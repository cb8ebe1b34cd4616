/*
 * Shows a grid of buttons that drops down from a toolbar's button, puts the chosen one in that
 * button's place and posts its command to the owner. The entries are read once, in the
 * constructor: from the toolbar's items, from command ids with their texts, or from numbered
 * values in the settings. layOut makes one cell for each entry in the same order, so a cell's
 * number is also the index into entries_, and painting, tips and choosing rely on that. Entries
 * with a toolbar item use its text, state and picture; for the others these are put together when
 * needed.
 */
#include "window/toolbars/button_palette.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "controls/classes.h"
#include "foundation/process/attach.h"
#include "foundation/registries/registry.h"
#include "platform/counted.h"
#include "platform/resources.h"
#include "toolkit/menu.h"
#include "velmorandine/utilities.h"

using namespace choices;
using platform::Counted;

namespace {

constexpr uint32_t key_read = 0x20019;
constexpr uint32_t by_mouse = 0x8000, menu_closed = 0xFFFF;   // the high half of WM_MENUSELECT's word

// Cuts at the first sign only. The result is a view into the given text, which has to outlive it.
std::string_view behind(std::string_view text, std::string_view sign) {   // or all of it
    const size_t place = text.find(sign);
    return place == std::string_view::npos ? text : text.substr(place + sign.size());
}

// ---- where the buttons come from ----------------------------------------------------------------------------------------

struct Entry {
    uint16_t command;
    std::string text, tip;
    // Not owned, so it has to exist for as long as the window. Null marks an entry that is only a
    // command.
    FN_TOOLITEM* item = nullptr;   // the toolbar's own
};

// The text of a command has its help, a line break, and the name with a comma and the tip. Without one the next text counts.
Entry entryOf(uint16_t command, const BUTTONDD_CREATEINFO& info) {
    const HMODULE module = command >= 600 && command <= 1256 ? info.systemTexts : info.texts;
    // Gives an empty text when the module isn't the library's own or has no string of that number.
    const auto textAt = [&](uint32_t number) -> std::string_view {
        const char* text = module == process::libraryModule() ? platform::findString(number) : nullptr;
        return text ? text : "";
    };
    const std::string_view own = textAt(command);
    // The next text is used whole, without a cut at a line break. If command 700 has no text and
    // 701 is "Save,Save file", the tip is "Save file".
    if (own.empty()) {
        const std::string_view next = textAt(command + 1u);
        return {command, std::string(next), std::string(behind(next, ","))};
    }
    // "Saves the document\nSave,Save file" gives the text "Save,Save file" and the tip "Save
    // file". Without a comma the tip is the same as the text.
    const std::string_view name = behind(own, "\n");
    return {command, std::string(name), std::string(behind(name, ","))};
}

std::vector<Entry> entriesOf(const BUTTONDD_CREATEINFO& info) {
    std::vector<Entry> entries;
    for (uint32_t i = 0; i < info.count; ++i) {
        // The array that is used, items or commands, must have at least count elements.
        if (!info.items)
            entries.push_back(entryOf(info.commands[i], info));
        else
            entries.push_back(
                {info.items[i]->id, info.items[i]->text, std::string(behind(info.items[i]->text, ",")), info.items[i]});
    }
    return entries;
}

// So many parts, the last one with all commas that are left.
std::vector<std::string> splitAtCommas(std::string_view text, size_t count) {
    // The result has count parts even for an empty text, so callers may index them without a
    // check. With a count of 4, "1,x,702,Save,Save file" gives "1", "x", "702" and "Save,Save
    // file".
    std::vector<std::string> parts(count);
    for (size_t i = 0; i < count && !text.empty(); ++i) {
        const size_t end = i + 1 < count ? std::min(text.find(','), text.size()) : text.size();
        parts[i] = text.substr(0, end);
        // Without a comma, end is already the size, and removing one character more than there are
        // would be undefined.
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parts;
}

// Values "000", "001" …: kind, a further field, the command's id and its text, with commas between. One of kind 2 is the last.
std::vector<Entry> entriesOf(const KZ_CPALETTE_CREATE& info) {
    std::vector<Entry> entries;
    Counted<IUnknown> service;
    Counted<IRegistry> key;
    Counted<IString> path;
    // Without services, settings, or the key, the list stays empty and the palette has no buttons.
    if (info.services) info.services->GetService(IRegistry::id, service.out());
    const auto settings = platform::query<IRegistry>(service.get());
    if (!settings || CreateString("Palettes\\Palette1", path.out()) < 0 ||
        settings->OpenKey(path.get(), key_read, key.out()) < 0)
        return entries;
    // The first number that can't be read ends the list, so values behind a gap aren't seen.
    for (int32_t number = 0; number < 1000; ++number) {
        char digits[12];
        std::snprintf(digits, sizeof digits, "%03d", number);
        Counted<IString> name, value;
        const char* stored = nullptr;
        if (CreateString(digits, name.out()) < 0 || key->QueryString(name.get(), value.out()) < 0 ||
            value->GetText(&stored) < 0 || !stored)
            break;
        // The fields are copies, because stored points into value, which is released at the end of
        // each round.
        const std::vector<std::string> fields = splitAtCommas(stored, 4);
        if (fields[0] == "2") {
            entries.push_back({0, "0", "0"});
            break;
        }
        // A field without digits gives 0, and only the low 16 bits of a larger number are kept.
        const auto command = static_cast<uint16_t>(std::strtoul(fields[2].c_str(), nullptr, 10));
        entries.push_back({command, fields[3], fields[3]});
    }
    return entries;
}

// ---- the buttons ------------------------------------------------------------------------------------------------------

class ButtonPalette : public DropDown {
public:
    ButtonPalette(HWND window, const BUTTONDD_CREATEINFO& info)
        : DropDown(window, control_classes::drop_down_palette_grid, info.button),
          columns_(std::max(info.columns, 1u)),
          entries_(entriesOf(info)) {}
    ButtonPalette(HWND window, const KZ_CPALETTE_CREATE& info)
        : DropDown(window, control_classes::command_palette_grid, info.button),
          columns_(4),
          entries_(entriesOf(info)) {}

private:
    // With buttons of 24 by 22 and 4 columns, entry 5 is in column 1 of row 1, at 26, 24. Six
    // entries need two rows, as the division rounds up, and the window gets 100 by 48, with a
    // margin of 2 on each side.
    SIZE layOut(std::vector<Cell>& cells) override {
        const uint32_t extents = FN_ToolItemGetExtents(button().toolbar);
        const auto columns = static_cast<int32_t>(columns_), count = static_cast<int32_t>(entries_.size());
        const int32_t width = platform::lowHalf(extents), height = platform::highHalf(extents);
        for (int32_t i = 0; i < count; ++i) {
            Entry& entry = entries_[static_cast<size_t>(i)];
            const int32_t x = 2 + i % columns * width, y = 2 + i / columns * height;
            cells.push_back({{x, y, x + width, y + height}, entry.command});
            // The toolbar's item is moved into the coordinates of this window, since paint draws
            // that very item.
            if (entry.item) entry.item->place = cells.back().place;
        }
        return {columns * width + 4, (count + columns - 1) / columns * height + 4};
    }

    void paint(HDC context, const RECT& part) override {
        const HDC work = CreateCompatibleDC(context), otherWork = CreateCompatibleDC(context);
        for (size_t i = 0; i < entries_.size(); ++i) {
            if (cells()[i].place.within(part).isEmpty()) continue;
            Entry& entry = entries_[i];
            FN_TOOLITEM own;
            // A command has no item, so a temporary one is made for each painting. The text is set
            // after loading, so that the entry's own text stands whatever the loading put there.
            if (!entry.item) {
                own.id = entry.command;
                own.place = cells()[i].place;
                FN_ToolItemLoad(button().toolbar, &own, entry.command);
                own.text = entry.text;
                if (!isEnabled(i)) own.state = tool_disabled;
            }
            FN_TOOLITEM& item = entry.item ? *entry.item : own;
            const Look look = lookOf(i);
            // The item may be the toolbar's own. Its state is changed just for the drawing and put
            // back, or the real button would stay pressed or hot.
            const uint16_t before = item.state;
            if (look.isSelected) item.state |= tool_pressed;
            if (look.isUnderPointer) item.state |= tool_hot;
            FN_ToolBarPaintItem(button().toolbar, &item, context, work, otherWork);
            item.state = before;
            // Only the picture loaded for the temporary item is deleted; those of the toolbar's
            // items stay with them.
            if (own.picture) DeleteObject(own.picture);
        }
        DeleteDC(work);
        DeleteDC(otherWork);
    }

    std::string tipOf(size_t cell) override { return entries_[cell].tip; }

    // An item answers by its own state. A command is disabled when either the frame's menu or the
    // toolbar says so; one that neither knows counts as enabled.
    bool isEnabled(size_t cell) override {
        const Entry& entry = entries_[cell];
        if (entry.item) return !(entry.item->state & tool_disabled);
        const HWND frame = FN_ToolBarGetFrame(button().toolbar);
        const uint32_t inMenu = GetMenuState(GetMenu(frame), entry.command, MF_BYCOMMAND);
        if (inMenu != UINT32_MAX && inMenu & (MF_GRAYED | MF_DISABLED)) return false;
        const int32_t inToolbar = FN_ToolItemGetState(button().toolbar, frame, entry.command);
        return inToolbar < 0 || !(inToolbar & tool_disabled);
    }

    // Tells the owner in the form that a menu uses, so it can show help for the button in the same
    // way. Without a cell the word is that of a menu that has closed.
    void pressed(std::optional<size_t> cell) override {
        const uint32_t told =
            cell ? platform::halves(entries_[*cell].command, by_mouse) : platform::halves(0, menu_closed);
        SendMessageA(button().owner, WM_MENUSELECT, told, 0);
    }

    void choose(size_t cell) override {
        const Entry& entry = entries_[cell];
        const auto& [toolbar, owner, id, place, direction] = button();
        // An entry with an item passes no text; a command passes its own, and its button is also
        // set to pressed.
        FN_ToolItemSetItem(toolbar, owner, id, entry.command, entry.item ? nullptr : entry.text.c_str());
        if (!entry.item) FN_ToolItemSetState(toolbar, owner, id, tool_pressed);
        // Posted rather than sent, so the owner carries out the command after this call has
        // returned.
        PostMessageA(owner, WM_COMMAND, entry.command, 0);
    }

    const uint32_t columns_;
    std::vector<Entry> entries_;
};

}   // namespace

intptr_t KZButtonDDProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return DropDown::procedure<ButtonPalette, const BUTTONDD_CREATEINFO>(window, message, word, value);
}
intptr_t KZButtonDDChildProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return DropDown::gridProcedure(window, message, word, value);
}
intptr_t KZCPaletteProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return DropDown::procedure<ButtonPalette, const KZ_CPALETTE_CREATE>(window, message, word, value);
}
intptr_t KZCPaletteChildProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return DropDown::gridProcedure(window, message, word, value);
}
