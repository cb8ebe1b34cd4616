// Toolbars from the menus of windows.
//
// Every menu item that names a picture is also a button of a toolbar of its window. The toolbar's item holds the menu item's object, and
// what a script changes there shows here. The other way round, where toolbar 1 lies goes back into the fields of its window.

#include <algorithm>
#include <string>
#include <utility>

#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/resources.h"
#include "platform/text.h"
#include "sessions/runtime_data.h"
#include "toolkit/layout_units.h"
#include "toolkit/menu.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/events/dispatch.h"
#include "window/events/running_event.h"
#include "window/object_fields.h"
#include "window/pictures/resource_cache.h"
#include "window/toolbars/tool_set.h"
#include "window/windows/window_data.h"

using namespace toolbars;
using namespace system_classes;

namespace {

using Item = std::shared_ptr<FN_TOOLITEM>;

constexpr uint32_t usual_frame_title = 315, usual_sheet_title = 316;   // numbers of texts

// A missing instance and a null field both read as "", so callers test the first character and
// need no check for null.
const char* textField(obThis* session, ob_obinst* instance, uint32_t field) {
    const auto* text = instance ? static_cast<const char*>(ob_get_ptr_field(session, instance, field)) : nullptr;
    return text ? text : "";
}
ob_obinst* applicationOf(obThis* session) {
    return session->window_data ? static_cast<ob_obinst*>(session->window_data->application) : nullptr;
}

// A frame or a sheet with toolbars; empty for any other window.
struct ToolWindow {
    // The members are set in the order they are declared, and state is looked up from control, so
    // control has to stay first. For a window of another kind, or one without toolbars, set stays
    // empty and the object tests false.
    explicit ToolWindow(HWND window) : control(FN_CtlFromHwnd(window)), state(windowStateOf(control)) {
        if (state && (state->kind == window_frame || state->kind == window_sheet) && state->toolbars)
            set = state->toolbars->self;
    }
    explicit operator bool() const { return set != nullptr; }
    // Counts toolbars from 0, while the menu field counts from 1. An entry of 0 in toolbarGroups
    // means that the window has no such toolbar yet. Testing set first keeps state from being read
    // for a window that has none, so this may be called on an empty ToolWindow.
    ToolGroup group(uint32_t number) const {
        const uint16_t id = set && number < toolbar_count ? state->toolbarGroups[number] : 0;
        return id ? findGroup(*set, id) : nullptr;
    }
    // Reads state without a test, so call it only on a ToolWindow that tested true.
    bool isFrame() const { return state->kind == window_frame; }

    FN_CTLDATA* control;
    WindowState* state;
    ToolSet set;
};

int32_t toUnits(int32_t pixels, bool across) {
    return FN_ConvertUnits(pixels, across ? horizontal_pixels_to_units : vertical_pixels_to_units);
}
int32_t toPixels(int32_t units, bool across) {
    return FN_ConvertUnits(units, across ? horizontal_units_to_pixels : vertical_units_to_pixels);
}
// Units differ across and down: x and width go through the horizontal conversion, y and height
// through the vertical one.
FloatingPlace inPixels(int32_t x, int32_t y, int32_t width, int32_t height) {
    return {toPixels(x, true), toPixels(y, false), toPixels(width, true), toPixels(height, false)};
}

// ---- toolbars and their items ---------------------------------------------------------------------------------------------

ToolGroup makeGroup(obThis* session, const ToolWindow& window, uint32_t number) {
    // The toolbar is built from the fields of its window, and its id goes into toolbarGroups,
    // where ToolWindow::group finds it from then on. Callers still test the result, as it may be
    // null.
    constexpr uint32_t longest_title = 61;   // without the number
    ob_obinst* object = window.control->instance;
    const bool isFrame = window.isFrame();
    std::string title = textField(session, applicationOf(session),
                                  isFrame ? Application::FrameToolbarTitle : Application::SheetToolbarTitle);
    // Shortened before the number is added, so a long title can't push the number out.
    if (title.size() > longest_title) title.resize(platform::wholeCharacters(title.data(), longest_title));
    if (title.empty()) title = platform::findString(isFrame ? usual_frame_title : usual_sheet_title);
    // The first toolbar bears the plain title. With the title "Tools", index 1 gives "Tools2" and
    // index 2 gives "Tools3".
    if (number) title += std::to_string(number + 1);

    auto alignment = static_cast<int16_t>(ob_get_int_field(session, object, Window::ToolbarAlignment));
    if (!isFrame)   // where the last sheet's was
        for (const ToolGroup& group : window.set->groups) {
            // The first active toolbar of the same title decides, whatever the new sheet's own
            // field says. The field is then overwritten too, so that it agrees with the alignment
            // passed on below. The title already carries its number here, so the second toolbar is
            // compared with second ones.
            if (!group->isActive || group->slot->title != title) continue;
            if (alignment != group->slot->alignment) {
                alignment = static_cast<int16_t>(group->slot->alignment);
                ob_set_int_field(session, object, Window::ToolbarAlignment, alignment);
            }
            break;
        }
    const auto field = [&](uint32_t index) { return ob_get_int_field(session, object, index); };
    const FN_TOOLGROUPDEF definition{isFrame ? class_of_frame : class_of_sheet,
                                     static_cast<uint16_t>(number),
                                     window.control->window,
                                     field(Window::ToolbarVisible) != 0,
                                     alignment,
                                     at_left,
                                     0,
                                     -1,
                                     inPixels(field(Window::ToolbarX), field(Window::ToolbarY),
                                              field(Window::ToolbarWidth), field(Window::ToolbarHeight)),
                                     title.c_str(),
                                     group_pops_up | group_exclusive};
    const uint32_t id = FN_ToolGroupCreate(window.set.get(), &definition);
    window.state->toolbarGroups[number] = static_cast<uint16_t>(id);
    return findGroup(*window.set, id);
}

struct NamedPicture {
    HBITMAP bitmap;
    uint32_t transparency;
};

// A bitmap of that name is preferred and an icon comes second. The transparent colour is asked for
// only when one of them was found, and is 0 otherwise.
NamedPicture pictureNamed(obThis* session, HWND window, const char* name) {
    HBITMAP bitmap = FN_ResCreateBitmap3D(session, window, name);
    if (!bitmap) bitmap = FN_ResCreateBitmapFromIcon(session, window, name);
    return {bitmap, bitmap ? FN_ResGetTransparentColor(session, window, name, 1) : 0};
}

// Used both for a new item and when a script changes a picture, so the old pictures are released
// before the names are read again. item.menuItem must be set before the call, as the names come
// from its fields.
void loadPictures(const FN_TOOLSET& set, FN_TOOLITEM& item) {
    obThis* session = set.session;
    releasePicture(set, item.picture);
    releasePicture(set, item.downPicture);
    item.transparency = item.downTransparency = 0;
    if (const char* name = textField(session, item.menuItem, Menu::ToolbarPicture); *name) {
        NamedPicture picture = pictureNamed(session, set.frame, name);
        // The two pictures fail in different ways. A missing main picture puts "NotFound!" into
        // the menu item's field and shows that picture, while a missing down picture empties its
        // field and leaves the item without one.
        if (!picture.bitmap) {
            setTextField(session, item.menuItem, Menu::ToolbarPicture, "NotFound!");
            picture = pictureNamed(session, set.frame, "NotFound!");
        }
        item.picture = picture.bitmap;
        item.transparency = picture.transparency;
    }
    if (const char* name = textField(session, item.menuItem, Menu::ToolbarDownPicture); *name) {
        const NamedPicture picture = pictureNamed(session, set.frame, name);
        if (!picture.bitmap) setTextField(session, item.menuItem, Menu::ToolbarDownPicture, "");
        item.downPicture = picture.bitmap;
        item.downTransparency = picture.transparency;
    }
}

void makeItem(const ToolWindow& window, FN_TOOLGROUP& group, const MenuItem& record) {
    const FN_TOOLSET& set = *window.set;
    obThis* session = set.session;
    ob_obinst* object = record.instance;
    const auto field = [&](uint32_t index) { return ob_get_int_field(session, object, index); };
    const auto item = std::make_shared<FN_TOOLITEM>();
    item->isVisible = field(Menu::ToolbarVisible) != 0;
    // A sub menu becomes a drop-down button, which needs both ToolbarVisible and DropDown set to
    // be seen.
    if (systemClassOf(session, object) == class_sub_menu) {
        item->kind = ToolKind::drop_down;
        item->isVisible = item->isVisible && field(SubMenu::DropDown);
    }
    item->id = record.id;
    item->menu = record.menu;
    item->text = textField(session, object, Menu::ToolbarText);
    item->order = static_cast<uint16_t>(field(Menu::ToolbarOrder));
    // Clamped before the cast: a space of -5 becomes 0, where the cast alone would make it 65531.
    // A space of 250 becomes 100.
    item->space = static_cast<uint16_t>(std::clamp(field(Menu::ToolbarSpace), 0, 100));
    // Whether the button is disabled comes from the flags of the menu record here, and from the
    // Enabled field when Change::follow updates it later.
    item->state = static_cast<uint16_t>((field(Menu::ToolbarPressed) ? tool_pressed : 0) |
                                        (record.flags & MF_GRAYED ? tool_disabled : 0) |
                                        (field(Menu::Checked) ? tool_checked : 0));
    item->menuItem = object;
    // The address of the member itself is handed over, so the item must not move in memory. It
    // lives in a shared object on the heap, and copying the pointers to it leaves it in place.
    ob_insert_instance_ref(session, object, &item->menuItem);
    loadPictures(set, *item);
    appendItem(*window.set, group, item);
}

// ---- what drops down ------------------------------------------------------------------------------------------------------

Item itemOf(const FN_TOOLGROUP& group, const ob_obinst* object) {
    // A null object finds nothing. Without that test it would match an item whose own menuItem is
    // null.
    for (const Item& item : group.items)
        if (object && item->menuItem == object) return item;
    return nullptr;
}

// Keeps shown and shownId in step and tells scripts through CurrentItem. shown is a plain pointer,
// so whoever takes that button out of the toolbar must replace or clear it, as Change::moveTo
// does.
void showInstead(const FN_TOOLSET& set, FN_TOOLITEM& item, FN_TOOLITEM* shown) {
    item.shown = shown;
    item.shownId = shown ? shown->id : 0;
    if (shown) ob_set_obinst_field(set.session, item.menuItem, SubMenu::CurrentItem, shown->menuItem);
}

// The buttons of the menu and of those below it, which come first.
void linkItems(const FN_TOOLSET& set, const FN_TOOLGROUP& group, FN_TOOLITEM& dropDown, const MenuItem* record) {
    if (!record) return;
    // Children are visited before the record itself, and the first button reached becomes the one
    // shown. In a menu that holds a sub menu with X, followed by Y, X is linked and shown, and Y
    // is only linked.
    for (const MenuItem* each = record->firstChild; each; each = each->next) linkItems(set, group, dropDown, each);
    // The walk started at the drop-down's own record, which must not become its own child.
    if (record->instance == dropDown.menuItem) return;
    const Item item = itemOf(group, record->instance);
    // A nested drop-down is not taken as a child, but the walk has already been through its items,
    // so their buttons get this parent.
    if (!item || item->kind != ToolKind::button || item.get() == &dropDown) return;
    item->parent = &dropDown;
    if (!dropDown.shown) showInstead(set, dropDown, item.get());
}

void linkDropDown(const FN_TOOLSET& set, const FN_TOOLGROUP& group, FN_TOOLITEM& item) {
    // If the instance has no menu record, linkItems returns at once and the drop-down shows
    // nothing.
    linkItems(set, group, item, FN_MenuItemFindInst(set.session, item.menuItem));
}

// Only buttons in the given group are released, so pass the toolbar the drop-down was linked in.
// The CurrentItem field is left as it is.
void unlinkDropDown(const FN_TOOLGROUP& group, FN_TOOLITEM& item) {
    for (const Item& each : group.items)
        if (each->parent == &item) each->parent = nullptr;
    item.shown = nullptr;
    item.shownId = 0;
}

}   // namespace

inline namespace application {

FN_TOOLSET* FN_ToolBarFromHwnd(HWND window) {
    const WindowState* state = windowStateOf(window);
    return state ? state->toolbars : nullptr;
}

void FN_ToolBarBuildFromMenu(obThis* session, HWND handle, HMENU menu) {
    // Works in two passes over different things. The first turns menu items into buttons and makes
    // toolbars as they are needed. The second links drop-downs, sorts and places, which has to
    // wait because linking looks for buttons that must already be in their toolbar.
    const ToolWindow window(handle);
    if (!window || !window.set->session) return;
    // Decided only while the set has no toolbars. Equal titles for frames and sheets turn on
    // shared slots, but two empty titles don't count as equal.
    if (window.set->groups.empty()) {
        const char* title = textField(session, applicationOf(session), Application::FrameToolbarTitle);
        if (*title && !std::strcmp(title, textField(session, applicationOf(session), Application::SheetToolbarTitle)))
            window.set->flags |= set_shared_slots;
    }
    for (const MenuItem* record : FN_MenuItemsFind(session, menu)) {
        if (!record->instance) continue;
        const char* picture = textField(session, record->instance, Menu::ToolbarPicture);
        const int32_t number = ob_get_int_field(session, record->instance, Menu::ToolbarNumber);
        // The field counts from 1: a 1 leads to index 0, and 0 or anything above toolbar_count
        // gives no button.
        if (number < 1 || number > static_cast<int32_t>(toolbar_count)) continue;
        // Without a picture only a sub menu gets a button.
        if (!*picture && systemClassOf(session, record->instance) != class_sub_menu) continue;
        ToolGroup group = window.group(static_cast<uint32_t>(number) - 1);
        if (!group) group = makeGroup(session, window, static_cast<uint32_t>(number) - 1);
        // An item on the menu bar whose picture begins with a blank gets no button, but by now its
        // toolbar has been made.
        if (group && !(record->isOnBar && *picture == ' ')) makeItem(window, *group, *record);
    }
    for (uint32_t number = 0; number < toolbar_count; ++number) {
        const ToolGroup group = window.group(number);
        if (!group) continue;
        // The loop runs over a copy, so a change to the toolbar's list while drop-downs are linked
        // can't upset it.
        for (const Item& item : std::vector(group->items))
            if (item->kind == ToolKind::drop_down && ob_get_int_field(session, item->menuItem, SubMenu::DropDown))
                linkDropDown(*window.set, *group, *item);
        FN_ToolbarSortItems(window.set.get(), group.get(), 0);
        placeFloating(*window.set, *group);
    }
    // Writes the place of toolbar 1 back into the window's fields once all toolbars are placed. A
    // window without a toolbar 1 reports nothing.
    if (const ToolGroup first = window.group(0)) FN_ToolBarNotifyMoved(window.set.get(), first->id);
}

void FN_ToolBarRemoveAll(obThis*, HWND handle) {
    const ToolWindow window(handle);
    for (uint32_t number = 0; window && number < toolbar_count; ++number)
        if (const ToolGroup group = window.group(number)) FN_ToolGroupRemove(window.set.get(), group->id);
}

namespace {

// Ends those toolbars of the window that pass the test. The window is looked up anew in each
// round, and once it has lost its toolbars, group returns null and the remaining rounds do
// nothing.
template <class Test>
void dropGroups(HWND handle, Test isMeant) {
    for (uint32_t number = 0; number < toolbar_count; ++number) {
        const ToolWindow window(handle);   // the last one's end may have run a script
        const ToolGroup group = window.group(number);
        if (!group || !isMeant(*group)) continue;
        // Cleared before the toolbar ends, so that whatever runs during its end no longer finds it
        // under this number.
        window.state->toolbarGroups[number] = 0;
        FN_ToolGroupDestroy(window.set.get(), group->id);
    }
}

}   // namespace

void FN_ToolBarDropEmptyGroups(obThis*, HWND window) {
    dropGroups(window, [](const FN_TOOLGROUP& group) { return group.items.empty(); });
}
void FN_ToolBarDestroyAll(obThis*, HWND window) {
    dropGroups(window, [](const FN_TOOLGROUP&) { return true; });
}

// The title is set as given, with no number added, on each toolbar in the set that is of the
// chosen class, whichever window owns it.
void FN_ToolBarSetTitles(FN_TOOLSET* set, const char* title, int32_t ofFrame) {
    if (!set) return;
    for (const ToolGroup& group : std::vector(set->groups))
        if (group->groupClass == (ofFrame ? class_of_frame : class_of_sheet))
            FN_ToolGroupSetCaption(set, group->id, title);
}

// ---- from menu items to toolbars ------------------------------------------------------------------------------------------

namespace {

// A menu item's field has changed, and with it this item of a toolbar.
class Change {
public:
    // The item is held by a shared pointer of its own, so moveTo can take it out of its toolbar's
    // list and go on using it. The session must not be null, which FN_ToolItemMenuUpdate checks.
    Change(const ToolSet& set, ToolGroup group, Item item)
        : set_(set), session_(set->session), group_(std::move(group)), item_(std::move(item)) {}

    // Changes that affect only the look of a button break out of the switch and reach the repaint
    // at the end. Those that affect order, room or toolbar return after their own layout.
    void follow(const MenuItem& record, uint32_t field) {
        const uint16_t before = item_->state;
        switch (field) {
        case Menu::Enabled:
            setBit(tool_disabled, !number(field));
            if (item_->state != before) item_->id = record.id;
            break;
        case Menu::Checked: setBit(tool_checked, number(field)); break;
        case Menu::ToolbarVisible: {
            // A drop-down needs a button to show, so ToolbarVisible alone doesn't bring it up.
            // When the outcome is the same as before, the layout is left alone.
            const bool isVisible = number(field) && (item_->kind != ToolKind::drop_down || item_->shown);
            if (isVisible == item_->isVisible) return;
            item_->isVisible = isVisible;
            return sortAgain();
        }
        case Menu::ToolbarPicture:
        case Menu::ToolbarDownPicture: loadPictures(*set_, *item_); break;
        case Menu::ToolbarText: item_->text = textField(session_, item_->menuItem, Menu::ToolbarText); break;
        case Menu::ToolbarNumber: return moveTo(number(field));
        case Menu::ToolbarOrder: item_->order = static_cast<uint16_t>(number(field)); return sortAgain();
        case Menu::ToolbarSpace:
            item_->space = static_cast<uint16_t>(std::clamp(number(field), 0, 100));
            return sortAgain();
        case Menu::ToolbarPressed: setBit(tool_pressed, number(field)); break;
        case SubMenu::DropDown: return dropDown(number(field) != 0);
        case SubMenu::CurrentItem:
            return showAnother(ob_get_inst_field(session_, item_->menuItem, SubMenu::CurrentItem));
        default: return;
        }
        // While a drop-down shows this item, the drop-down's button is the one on screen, so that
        // one is repainted. No window is passed on when the toolbar is hidden or its layout is
        // still waiting.
        FN_TOOLITEM& seen = item_->parent && item_->parent->shown == item_.get() ? *item_->parent : *item_;
        const HWND bar = group_->slot->isVisible && !(group_->flags & group_layout_waits) ? group_->window : 0;
        repaintItem(*set_, seen, seen.state, bar);
    }

private:
    int32_t number(uint32_t field) const { return ob_get_int_field(session_, item_->menuItem, field); }
    void setBit(uint16_t bit, bool isOn) {
        item_->state = static_cast<uint16_t>(isOn ? item_->state | bit : item_->state & ~bit);
    }
    // Tips go before the items change order, and the layout follows the sort because it depends on
    // the new order.
    void sortAgain() const {
        if (group_->window) removeTips(*set_, group_->window);
        FN_ToolbarSortItems(set_.get(), group_.get(), 1);
        makeRoom();
    }
    void makeRoom() const {
        layOutAgain(*set_, *group_);
        placeFloating(*set_, *group_);
    }

    void dropDown(bool isOn) {
        // Switching on what already shows a button does nothing. Switching off always goes through
        // and hides the button.
        if (item_->kind != ToolKind::drop_down || (isOn && item_->shown)) return;
        if (isOn)
            linkDropDown(*set_, *group_, *item_);
        else
            unlinkDropDown(*group_, *item_);
        item_->isVisible = isOn && number(Menu::ToolbarVisible);
        makeRoom();
    }

    void showAnother(const ob_obinst* object) {
        const Item wanted = itemOf(*group_, object);
        // A script may choose only a button linked to this drop-down. For any other object, or
        // null, the field is set back to the button now shown, or to null if there is none.
        if (wanted && wanted->parent == item_.get()) {
            showInstead(*set_, *item_, wanted.get());
            layOutAgain(*set_, *group_);
        } else {
            ob_set_obinst_field(session_, item_->menuItem, SubMenu::CurrentItem,
                                item_->shown ? static_cast<ob_obinst*>(item_->shown->menuItem) : nullptr);
        }
    }

    void moveTo(int32_t wanted) {
        const ToolWindow window(group_->owner);
        // A number out of range is refused by writing the present one back: for an item in toolbar
        // 2, whose index is 1, a wanted 0 puts 2 into the field again.
        if (wanted < 1 || wanted > static_cast<int32_t>(toolbar_count) || !window) {
            ob_set_int_field(session_, item_->menuItem, Menu::ToolbarNumber, group_->number + 1);
            return;
        }
        const auto place = static_cast<uint32_t>(wanted) - 1;
        if (place == group_->number) return;
        ToolGroup next = window.group(place);
        if (!next) next = makeGroup(session_, window, place);
        // Tested before anything is taken apart, so if the new toolbar can't be had or the old one
        // has ended, the item stays where it was.
        if (!next || !group_->isAlive) return;

        if (group_->window) removeTips(*set_, group_->window);
        forgetHotItem(item_.get());
        std::erase(group_->items, item_);
        // The parent stays behind in the old toolbar, so the link is cut. If the parent was
        // showing this item, another of its buttons takes over. With A and B linked and A moving
        // away, B is shown; without B, the parent shows nothing.
        if (FN_TOOLITEM* parent = std::exchange(item_->parent, nullptr); parent && parent->shown == item_.get()) {
            const auto other =
                std::ranges::find_if(group_->items, [&](const Item& each) { return each->parent == parent; });
            parent->shown = nullptr;
            parent->shownId = 0;
            if (other != group_->items.end()) showInstead(*set_, *parent, other->get());
        }
        // Its buttons stay in the old toolbar and stand on their own from now on. This must run
        // while group_ is still the old toolbar.
        if (item_->kind == ToolKind::drop_down) unlinkDropDown(*group_, *item_);
        next->items.push_back(item_);   // first, since a new toolbar is empty until then
        sortAgain();                    // the gap before the item goes too
        if (group_->items.empty()) FN_ToolBarDropEmptyGroups(session_, group_->owner);
        // sortAgain works on group_, so the call above tidied the old toolbar and the one below
        // arranges the new one. Dropping toolbars in between may have run scripts, hence the
        // second test of isAlive.
        group_ = next;
        if (!group_->isAlive) return;
        sortAgain();
    }

    ToolSet set_;
    obThis* session_;
    // The toolbar the item is in; moveTo replaces it halfway through.
    ToolGroup group_;
    Item item_;
};

}   // namespace

void FN_ToolItemMenuUpdate(obThis*, MenuItem* record, uint32_t field) {
    // Each toolbar of the set is searched, not just those of this window. The list is a copy,
    // since a change may make or end toolbars, and for the same reason isAlive is tested each
    // time. An item just moved may be met again in its new toolbar, where moveTo sees that it is
    // already there and returns.
    const ToolWindow window(record->owner);
    if (!window || !window.set->session || !record->instance) return;
    for (const ToolGroup& group : std::vector(window.set->groups))
        if (const Item item = itemOf(*group, record->instance); item && group->isAlive)
            Change(window.set, group, item).follow(*record, field);
}

// ---- where toolbar 1 lies -------------------------------------------------------------------------------------------------

void FN_ToolBarNotifyMoved(FN_TOOLSET* set, uint32_t id) {
    const ToolSet held = set ? set->self : nullptr;
    const ToolGroup moved = held ? findGroup(*held, id) : nullptr;
    // Only the first toolbar of a window is reported; the others have no fields for their place.
    if (!moved || moved->number != 0 || !held->session) return;
    obThis* session = held->session;
    const FN_TOOLSLOT& slot = *moved->slot;
    // Toolbars with the same slot lie in the same place, so the fields of each owner are written,
    // not just those of the one that moved.
    for (const ToolGroup& group : held->groups) {
        FN_CTLDATA* control = group->slot == &slot ? FN_CtlFromHwnd(group->owner) : nullptr;
        if (!control || !control->instance) continue;
        const auto write = [&](uint32_t field, int32_t value) {
            ob_set_int_field(session, control->instance, field, value);
        };
        const auto& [x, y, width, height] = slot.floatingPlace;
        // A pair of zeros counts as no place and leaves the fields alone. With x 0 and y 40 both
        // are written, with 0 and 0 neither; width and height follow the same rule.
        if (x || y) write(Window::ToolbarX, toUnits(x, true)), write(Window::ToolbarY, toUnits(y, false));
        if (width || height)
            write(Window::ToolbarWidth, toUnits(width, true)), write(Window::ToolbarHeight, toUnits(height, false));
        write(Window::ToolbarVisible, slot.isVisible);
        write(Window::ToolbarAlignment, slot.alignment);
    }
    const FN_CTLDATA* frame = FN_CtlFromHwnd(held->frame);
    if (!frame || !frame->instance) return;
    const bool isOfSheet = moved->groupClass != class_of_frame;
    // The parameters are put into the message before the event, so that its script can read them:
    // first whether the toolbar is a sheet's, then the alignment.
    running_event::tellMessage(session,
                               {{Message::WordParameter, isOfSheet}, {Message::LongParameter, slot.alignment}});
    FN_InstEvent(session, frame->instance, isOfSheet, slot.alignment, tokenOf("tbnmoved"));
    // The event may have run a script that ended the set, so the frame's state is looked up only
    // now and only if the set lives on.
    const WindowState* state = held->hasEnded ? nullptr : windowStateOf(held->frame);
    if (state && state->helpLine)
        SetWindowPos(state->helpLine, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

void FN_ToolBarWindowNotify(HWND window, uint32_t code, uint32_t value) {
    // Codes from code_shown to code_floats are taken as one unbroken range, and their value is the
    // id of a toolbar. For code_texts the value is the new setting itself.
    if (code >= code_shown && code <= code_floats) {
        FN_ToolBarNotifyMoved(FN_ToolBarFromHwnd(GetParent(window)), value);
    } else if (code == code_texts) {
        obThis* session = FN_RtFromHwnd(window);
        if (ob_obinst* object = session ? applicationOf(session) : nullptr)
            ob_set_int_field(session, object, Application::ToolbarTexts, static_cast<int32_t>(value));
    }
}

// ---- for scripts ----------------------------------------------------------------------------------------------------------

int32_t FN_ToolBarGetInfo(obThis*, HWND handle, uint32_t number, int32_t* visible, int32_t* alignment,
                          const char** title) {
    // Toolbars count from 0 here. If there is none, the results are left untouched. The title
    // points into the slot's own string, so it holds only while that slot and its title stay as
    // they are.
    const ToolGroup group = ToolWindow(handle).group(number);
    if (!group) return 0;
    *visible = group->slot->isVisible;
    *alignment = group->slot->alignment;
    *title = group->slot->title.c_str();
    return 1;
}

int32_t FN_ToolBarGetFloatPos(obThis*, HWND handle, uint32_t number, RECT* place) {
    const ToolGroup group = ToolWindow(handle).group(number);
    if (!group) return 0;
    // The rectangle carries width and height in right and bottom, not edges. FN_ToolBarSetFloatPos
    // expects the same form.
    const auto& [x, y, width, height] = group->slot->floatingPlace;
    *place = {toUnits(x, true), toUnits(y, false), toUnits(width, true), toUnits(height, false)};
    return 1;
}

int32_t FN_ToolBarGetFixedPos(obThis*, HWND handle, uint32_t number, int32_t* row, int32_t* offset) {
    const ToolGroup group = ToolWindow(handle).group(number);
    if (!group) return 0;
    *row = group->slot->row;
    *offset = group->slot->offset;
    return 1;
}

void FN_ToolBarSetFloatPos(FN_TOOLSET* set, uint32_t id, const RECT* place) {
    const ToolGroup group = set ? findGroup(*set, id) : nullptr;
    if (!group) return;
    // A left of 10 and a right of 50 mean a toolbar 50 units wide, not 40.
    const FloatingPlace wanted = inPixels(place->left, place->top, place->right, place->bottom);
    // A floating toolbar on screen is moved through its window. Otherwise the place is just noted
    // in the slot.
    if (group->window && group->slot->isVisible && group->slot->alignment == floating)
        MoveWindow(group->window, wanted.x, wanted.y, wanted.width, wanted.height, 1);
    else
        group->slot->floatingPlace = wanted;
}

int32_t FN_WorkSpaceHasToolbar(obThis*, HWND handle) {
    const ToolWindow window(handle);
    return window && window.isFrame() && window.set->flags & set_own_workspace;
}

int32_t FN_WorkSpaceRect(obThis*, HWND handle, int32_t edge) {
    const ToolWindow window(handle);
    if (!window || edge < at_left || edge > at_bottom) return 0;
    // Comes first so that a layout still waiting is counted in the thickness read next.
    FN_ToolBarSize(window.set.get(), size_if_waiting | size_invalidates);
    const int32_t thickness = thicknessOf(*window.set, static_cast<uint16_t>(edge));
    // Left and top get a border on top of the thickness, but an empty edge stays 0. With a
    // thickness of 30 and a border of 1, left gives 31 and right 30.
    return thickness + (thickness && (edge == at_left || edge == at_top) ? GetSystemMetrics(SM_CXBORDER) : 0);
}

}   // namespace application
