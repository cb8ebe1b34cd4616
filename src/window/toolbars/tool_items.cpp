// What hosts and drop-downs ask of items, by the window that owns the toolbar and the item's id.

#include <algorithm>

#include "controls/bitmap_colors.h"
#include "controls/choices/colors.h"
#include "controls/fonts/fonts.h"
#include "foundation/process/attach.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/resources.h"
#include "platform/text.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/font.h"
#include "toolkit/look.h"
#include "toolkit/window.h"
#include "window/toolbars/stock_buttons.h"
#include "window/toolbars/tool_set.h"

using namespace toolbars;
using namespace system_classes;

namespace {

constexpr uint32_t item_letters = 307;   // the number of a text

using Item = std::shared_ptr<FN_TOOLITEM>;
// Holds both by shared pointer, so a toolbar or item that leaves its list while a caller works on
// it stays valid until the caller lets go.
struct Found {
    ToolGroup group;
    Item item;
};

// The first one of each toolbar. An owner of 0 is any.
template <class Test>
std::vector<Found> findItems(FN_TOOLSET* set, HWND owner, Test fits) {
    // The result is complete before a caller changes anything, so its loop doesn't walk the live
    // lists. A null set gives an empty result.
    std::vector<Found> found;
    if (!set) return found;
    for (const ToolGroup& group : set->groups) {
        if (owner && group->owner != owner) continue;
        // Only the first hit counts: a second item with the same id in one toolbar is not reached.
        const auto item = std::ranges::find_if(group->items, [&](const Item& each) { return fits(*each); });
        if (item != group->items.end()) found.push_back({group, *item});
    }
    return found;
}
std::vector<Found> findItems(FN_TOOLSET* set, HWND owner, uint16_t id) {
    return findItems(set, owner, [id](const FN_TOOLITEM& item) { return item.id == id; });
}

// Where an item can be painted: in its bar, unless that will be laid out anew.
HWND barOf(const FN_TOOLGROUP& group) {
    return group.flags & group_layout_waits ? 0 : group.window;
}

void loadPicture(FN_TOOLSET& set, const FN_TOOLGROUP* group, FN_TOOLITEM& item, uint16_t id) {
    // The item owns both old pictures, so they go before their handles are overwritten. The
    // transparent colours belonged to them and go too.
    releasePicture(set, item.picture);
    releasePicture(set, item.downPicture);
    item.transparency = item.downTransparency = 0;
    item.picture = stock_buttons::load(set, group ? group->owner : 0, id);
}

template <class Fill>
FN_TOOLITEM* addItem(FN_TOOLSET* set, uint32_t id, Fill fill) {
    return withinMemory(static_cast<FN_TOOLITEM*>(nullptr), [&]() -> FN_TOOLITEM* {
        const ToolGroup group = set ? findGroup(*set, id) : nullptr;
        if (!group) return nullptr;
        const auto item = std::make_shared<FN_TOOLITEM>();
        // Filled before it joins the toolbar: when fill refuses, the item goes with its shared
        // pointer and the toolbar stays as it was.
        if (!fill(*group, *item)) return nullptr;
        appendItem(*set, *group, item);
        return item.get();
    });
}

bool makeControl(const FN_TOOLSET& set, const FN_TOOLGROUP& group, const FN_TOOLCTLDEF& definition, FN_TOOLITEM& item) {
    constexpr uint32_t not_simple = 0x10;   // of a combo box: its list isn't always open
    item.hasDefaultSize = definition.width < 1 || definition.height < 1;
    item.isVisible = definition.style & WS_VISIBLE;
    // The control starts as a child of the frame, not of a bar. While there is no bar, WS_VISIBLE
    // is held back, and isVisible keeps what the definition asked for.
    const uint32_t style = group.window ? definition.style : definition.style & ~WS_VISIBLE;
    // It starts just left of the frame's client area, until it gets its place: a width of 120 puts
    // it from -120 to 0. The item's id serves as the child window's id, so it must be set before.
    item.control = CreateWindowExA(WS_EX_CLIENTEDGE, definition.windowClass, "", style | WS_CHILD | WS_CLIPSIBLINGS,
                                   -definition.width, 0, definition.width, definition.height, set.frame, item.id,
                                   process::libraryModule(), nullptr);
    if (!item.control) return false;
    const RECT box = platform::windowPlace(item.control);
    item.halfHeight = box.height() / 2;
    if (!lstrcmpiA(definition.windowClass, "combobox") && !(definition.style & not_simple))
        item.halfHeight -= 2 * GetSystemMetrics(SM_CXBORDER);
    // The window only borrows the font, which the set keeps for all its controls. FN_ToolBarUninit
    // deletes it after the items and their windows are gone.
    SendMessageA(item.control, WM_SETFONT, set.controlFont, 0);
    return true;
}

}   // namespace

// ---- adding ---------------------------------------------------------------------------------------------------------------

FN_TOOLITEM* FN_ToolItemAddBitmap(FN_TOOLSET* set, uint32_t id, uint16_t itemId, const char* text, HBITMAP bitmap) {
    return addItem(set, id, [&](const FN_TOOLGROUP& group, FN_TOOLITEM& item) {
        item.id = itemId;
        item.text = text ? text : "";
        // From here the item owns the bitmap: freeItem hands it to releasePicture, which deletes
        // it unless the session's resources take it back.
        item.picture = bitmap;
        if (bitmap)
            shBitmapColorMap3D(set->context, nullptr, bitmap);
        else if (itemId != separator_id)
            loadPicture(*set, &group, item, itemId);
        return true;
    });
}

FN_TOOLITEM* FN_ToolItemAddControl(FN_TOOLSET* set, uint32_t id, const FN_TOOLCTLDEF* definition, const char* text) {
    return addItem(set, id, [&](FN_TOOLGROUP& group, FN_TOOLITEM& item) {
        // Checked before the cast to the enumeration: -1 and 5 are refused like a null definition,
        // and the toolbar gets no item.
        if (!definition || definition->kind < 0 || definition->kind > static_cast<int16_t>(ToolKind::named))
            return false;
        item.kind = static_cast<ToolKind>(definition->kind);
        item.id = static_cast<uint16_t>(definition->id);
        item.text = text ? text : "";
        item.hasArrow = true;
        if (item.kind == ToolKind::control) {
            if (!set->controlFont) {
                constexpr int32_t height = 13;
                set->controlFont = shCreateFont(height, 0, 0, 0, FW_BOLD, 0, 0, 0, 0, 0, 0, 0, 0, "MS Sans Serif");
            }
            if (!makeControl(*set, group, *definition, item)) return false;
            group.flags |= group_has_controls;
        }
        if (item.kind == ToolKind::drop_down) {
            item.shownId = static_cast<uint16_t>(definition->shownId);
            std::copy_n(definition->hostValues, 2, item.hostValues);
        }
        // A drop-down wears the picture of what it shows: with id 720 and shownId 305 it loads
        // 305, with shownId 0 it loads 720.
        loadPicture(*set, &group, item, item.shownId ? item.shownId : item.id);
        return true;
    });
}

void FN_ToolItemLoad(FN_TOOLSET* set, FN_TOOLITEM* item, uint16_t id) {
    withSet(set, [&](const ToolSet&) {
        if (item) item->picture = stock_buttons::load(*set, 0, id);
    });
}

// ---- changing -------------------------------------------------------------------------------------------------------------

void FN_ToolItemReplace(FN_TOOLSET* set, HWND owner, uint16_t id, uint16_t newId, const char* text) {
    withSet(set, [&](const ToolSet&) {
        for (const auto& [group, item] : findItems(set, owner, id)) {
            // The tips come down while the item still has its old id and text, and go up again
            // only after both are new.
            if (group->window) removeTips(*set, group->window);
            item->id = newId;
            item->text = text ? text : "";
            loadPicture(*set, group.get(), *item, newId);
            if (!group->window) continue;
            repaintItem(*set, *item, item->state, barOf(*group));
            addTips(*set, group->window);
        }
    });
}

void FN_ToolItemSetItem(FN_TOOLSET* set, HWND owner, uint16_t id, uint16_t shown, const char* text) {
    withSet(set, [&](const ToolSet&) {
        for (const auto& [group, found] : findItems(set, owner, id)) {
            Item item = found;
            if (text) {
                item->shownId = shown;
                item->text = text;
                loadPicture(*set, group.get(), *item, shown);
            } else {
                const auto choice =
                    std::ranges::find_if(group->items, [&](const Item& each) { return each->id == shown; });
                if (choice == group->items.end()) continue;
                // The choice may drop down from another item than the one that was asked for; then
                // that one is changed instead. If 700 shall show 705, whose parent is 702, then
                // 702 changes. The loop finds the shared pointer for the bare parent.
                if (const FN_TOOLITEM* parent = (*choice)->parent; parent && parent->kind == ToolKind::drop_down)
                    for (const Item& each : group->items)
                        if (each.get() == parent) item = each;
                item->shownId = shown;
                // From now on look() answers with the choice, so its picture and text are seen
                // without being copied.
                item->shown = choice->get();
                if (set->session && item->menuItem)
                    ob_set_obinst_field(set->session, item->menuItem, SubMenu::CurrentItem, (*choice)->menuItem);
            }
            repaintItem(*set, *item, item->state, barOf(*group));
        }
    });
}

int32_t FN_ToolItemSetState(FN_TOOLSET* set, HWND owner, uint16_t id, uint16_t state) {
    return withinMemory(-1, [&] {
        constexpr uint16_t first_drop_down = 720, last_drop_down = 799, off = tool_disabled | tool_unavailable;
        int32_t before = -1;
        // Once FN_ToolBarUninit has begun, self is empty and the set counts as none. Otherwise
        // held keeps it alive, whatever runs while items are repainted.
        const ToolSet held = set ? set->self : nullptr;
        if (!held) return before;
        for (const ToolGroup& group : std::vector(held->groups)) {
            if (group->owner != owner) continue;
            for (const Item& item : std::vector(group->items)) {
                // An item also answers for the id it shows. An id of 0 is kept out of that, since
                // shownId is 0 for items that show nothing.
                if (item->id != id && (item->shownId != id || !id)) continue;
                before = item->state;
                uint16_t wanted = state;
                // If 310 is disabled and drop-down 725 shows it, 725 gets tool_unavailable as its
                // whole state, and the old one is reported as 0. An item outside 720 to 799 takes
                // the given state unchanged.
                if (item->id != id && item->id >= first_drop_down && item->id <= last_drop_down && state & off) {
                    wanted = tool_unavailable;
                    before = 0;
                }
                if (item->state != wanted) repaintItem(*held, *item, wanted, barOf(*group));
            }
        }
        if (!(state & tool_pressed) || before == -1) return before;
        // A press lets go the other pressed items in all exclusive toolbars of the owner, not just
        // in the one where the item lies. Only tool_pressed is taken out: 0x05 becomes 0x04.
        for (const ToolGroup& group : std::vector(held->groups))
            for (const Item& item : std::vector(group->items))
                if (group->owner == owner && group->flags & group_exclusive && item->id != id &&
                    item->state & tool_pressed)
                    repaintItem(*held, *item, item->state & ~tool_pressed, barOf(*group));
        endHelp(*held);
        return before;
    });
}

int32_t FN_ToolItemGetState(FN_TOOLSET* set, HWND owner, uint16_t id) {
    return withinMemory(-1, [&] {
        const std::vector<Found> found = findItems(set, owner, id);
        // The state has 16 bits and is widened without a sign, so it can't be mistaken for -1.
        return found.empty() ? -1 : int32_t{found.front().item->state};
    });
}

int32_t FN_ToolItemDisabled(FN_TOOLSET* set, HWND owner, uint16_t id) {
    return withinMemory(0, [&] {
        const std::vector<Found> found = findItems(set, owner, id);
        return found.empty() ? 0 : int32_t{refreshMenu(set->self, found.front().item)};
    });
}

HWND FN_ToolItemHwndFirst(FN_TOOLSET* set, HWND owner, uint16_t id) {
    if (set) set->nextControl = 0;
    return FN_ToolItemHwndNext(set, owner, id);
}
HWND FN_ToolItemHwndNext(FN_TOOLSET* set, HWND owner, uint16_t id) {
    return withinMemory(0u, [&] {
        // The list is made anew for each call and nextControl only counts into it, so adding or
        // removing toolbars during a walk can skip or repeat a window. The set has one counter,
        // hence one walk at a time.
        const std::vector<Found> found = findItems(
            set, owner, [id](const FN_TOOLITEM& item) { return item.id == id && item.kind == ToolKind::control; });
        return set && set->nextControl < found.size() ? found[set->nextControl++].item->control : 0;
    });
}

uint32_t FN_ToolItemGetExtents(FN_TOOLSET* set) {
    return set ? platform::halves(set->measures.buttonWidth, set->measures.buttonHeight) : 0;
}

// ---- colours ----------------------------------------------------------------------------------------------------------------

namespace {

// Which of the letters of `item_letters` tells whose colour it is; 0 for none.
char letterOf(uint32_t color) {
    constexpr uint32_t kinds = 0x7F000000;
    if (!(color & kinds)) return 0;
    const std::string_view letters = platform::findString(item_letters);
    // The text has the last word: a letter that it doesn't contain becomes 0 and isn't painted.
    const auto known = [&](char letter) { return letters.find(letter) == std::string_view::npos ? '\0' : letter; };
    if (color & color_custom) return known('C');
    if (color & color_window) return known('W');
    if (color & color_window_text) return known('T');
    if (color & color_workspace) return known('A');
    if (color & color_button_face) return known('B');
    if (color & color_transparent) return known('N');
    switch (const uint32_t index = color & 0xFFFFFF) {
    case COLOR_SCROLLBAR: return known('S');
    case COLOR_BACKGROUND: return known('D');
    case COLOR_MENU: return known('M');
    case COLOR_WINDOWFRAME: return known('F');
    case COLOR_HIGHLIGHT: return known('H');
    case COLOR_ACTIVEBORDER:
    case COLOR_INACTIVEBORDER:
    case COLOR_BTNSHADOW:
    case COLOR_BTNHIGHLIGHT:
    case COLOR_3DDKSHADOW:
    case COLOR_3DLIGHT: return known('B');
    default: {
        constexpr uint32_t first_link = 128, last_link = 131;
        constexpr uint32_t of_texts[] = {COLOR_ACTIVECAPTION, COLOR_INACTIVECAPTION,     COLOR_MENUTEXT,
                                         COLOR_CAPTIONTEXT,   COLOR_HIGHLIGHTTEXT,       COLOR_GRAYTEXT,
                                         COLOR_BTNTEXT,       COLOR_INACTIVECAPTIONTEXT, COLOR_INFOTEXT,
                                         COLOR_INFOBK};
        if (index >= first_link && index <= last_link) return known('L');
        return std::ranges::find(of_texts, index) != std::end(of_texts) ? known('T') : '\0';
    }
    }
}

void paintColor(HBITMAP picture, uint32_t color) {
    constexpr RECT field{7, 6, 15, 14};
    const COLORREF shown = FN_ResGetColor(color);
    // Draws into the picture itself. GDI lets a bitmap be selected into only one device context at
    // a time, so no other may hold it now.
    const platform::OnBitmap context(picture);
    platform::fill(context, field, shown);
    if (const char letter = letterOf(color)) {
        // At 96 dots per inch, 6 * 96 / 72 = 8 pixels; the minus sign asks for the height of the
        // characters without the leading.
        constexpr int32_t six_points = -8;
        const HFONT font = shCreateFont(six_points, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "Small Fonts");
        const HGDIOBJ old = SelectObject(context, font);
        // One channel above 128 is enough for a black letter: pure blue (0, 0, 255) gets black,
        // grey (128, 128, 128) gets white.
        const bool isBright = (shown & 0xFF) > 128 || (shown >> 8 & 0xFF) > 128 || (shown >> 16 & 0xFF) > 128;
        SetBkMode(context, TRANSPARENT);
        SetTextColor(context, isBright ? RGB(0, 0, 0) : RGB(255, 255, 255));
        RECT place = field;
        DrawTextA(context, &letter, 1, &place, DT_SINGLELINE | DT_CENTER | DT_VCENTER | DT_NOCLIP);
        // A font must not be deleted while a device context has it selected, so the old one goes
        // back first.
        SelectObject(context, old);
        DeleteObject(font);
    }
}

}   // namespace

void FN_ToolItemSetColor(FN_TOOLSET* set, HWND owner, uint16_t id, uint32_t color) {
    withSet(set, [&](const ToolSet&) {
        for (const auto& [group, item] : findItems(set, owner, id)) {
            if (item->kind != ToolKind::color) continue;
            item->color = color;
            if (item->picture) paintColor(item->picture, color);
            repaintItem(*set, *item, item->state, barOf(*group));
        }
    });
}

int32_t FN_ToolItemGetColor(FN_TOOLSET* set, HWND owner, uint16_t id) {
    return withinMemory(-1, [&] {
        const std::vector<Found> found = findItems(set, owner, id);
        // The kind isn't checked: an item that never got a colour answers 0, which differs from
        // the -1 for no item.
        return found.empty() ? -1 : static_cast<int32_t>(found.front().item->color);
    });
}
