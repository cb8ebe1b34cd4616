// Toolbars: where they lie, what the mouse does with them, and how menus and scripts get to them.

#include "window/toolbars/tool_set.h"

#include <algorithm>

#include "controls/tooltip.h"
#include "fixture.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/file.h"
#include "platform/testing.h"
#include "toolkit/input.h"
#include "toolkit/menu.h"
#include "toolkit/sheets.h"
#include "window/windows/window_data.h"

namespace {

using namespace toolbars;

// ---- a host's toolbars, without scripts -------------------------------------------------------------------------------------

constexpr HWND first_owner = 1, second_owner = 2;

class HostToolbars : public testing::Test {
protected:
    struct Told {
        uint16_t code, value;
        bool operator==(const Told&) const = default;
    };
    static inline std::vector<Told> told;
    static inline FN_TOOLSET* set = nullptr;
    static inline uint32_t endsAt = 0;   // a message that ends the set

    static intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        if (message == WM_COMMAND) {
            const auto halves = static_cast<intptr_t>(word);
            told.push_back({platform::highHalf(halves), platform::lowHalf(halves)});
        }
        if (message == std::exchange(endsAt, message == endsAt ? 0 : endsAt))
            FN_ToolBarUninit(std::exchange(set, nullptr));
        return DefWindowProcA(window, message, word, value);
    }

    HostToolbars() : before(liveCounts()) {
        const WNDCLASSA plain{.name = "with toolbars", .procedure = procedure, .background = COLOR_BTNFACE + 1};
        RegisterClassA(&plain);
        frame = CreateWindowExA(0, "with toolbars", "", WS_POPUP | WS_VISIBLE | WS_CLIPCHILDREN, 100, 100, 400, 300, 0,
                                0, nullptr, nullptr);
        CLIENTCREATESTRUCT sheets{0, 1};
        area = CreateWindowExA(0, "mdiclient", "", WS_CHILD | WS_VISIBLE, 0, 0, 400, 300, frame, 0, nullptr, &sheets);
        context = kzstg_begin(0);
        set = FN_ToolBarInit(context, nullptr, area, 0);
        told.clear();
    }
    ~HostToolbars() override {
        FN_ToolBarUninit(set);
        DestroyWindow(frame);
        UnregisterClassA("with toolbars");
        kzstg_end(context);
        EXPECT_EQ(liveCounts(), before);
    }

    // With buttons 1, 2, 3 …
    uint32_t make(uint16_t number, uint16_t alignment, int32_t row = -1, int32_t offset = 0, uint16_t buttons = 2,
                  HWND owner = first_owner) {
        FN_TOOLGROUPDEF definition{class_of_frame, number, owner, 1,       static_cast<int16_t>(alignment), 0,
                                   offset,         row,    {},    "Tools", group_pops_up | group_exclusive};
        const uint32_t id = FN_ToolGroupCreate(set, &definition);
        for (uint16_t button = 1; button <= buttons; ++button) FN_ToolItemAddBitmap(set, id, button, "", 0);
        FN_ToolBarSizeFloat(set, id);
        serveMessages();
        return id;
    }
    RECT placeOf(uint32_t id) const {   // in the frame
        const ToolGroup group = findGroup(*set, id);
        if (!group->window) return {};
        RECT place = group->slot->place;
        MapWindowPoints(group->window, frame, reinterpret_cast<POINT*>(&place), 2);
        return place;
    }
    RECT barOf(uint32_t id) const {
        RECT box;
        GetWindowRect(FN_ToolGroupFind(set, id), &box);
        return box.movedBy(-100, -100);
    }
    POINT button(uint32_t id, size_t index) const {   // its middle, on the screen
        const ToolGroup group = findGroup(*set, id);
        const RECT& place = group->items[index]->place;
        POINT point{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
        ClientToScreen(group->window, &point);
        return point;
    }
    uint16_t state(uint16_t item) const { return static_cast<uint16_t>(FN_ToolItemGetState(set, first_owner, item)); }
    static void drag(POINT from, POINT to) {
        moveMouse(from);
        pressButton(from);
        moveMouse({(from.x + to.x) / 2, (from.y + to.y) / 2});
        moveMouse(to);
        releaseButton(to);
        serveMessages();
    }
    static POINT gripOf(const RECT& place) { return {100 + place.left + 4, 100 + place.top + 8}; }
    static int32_t timesTold(uint16_t code) {
        return static_cast<int32_t>(std::ranges::count(told, code, &Told::code));
    }

    const LiveCounts before;
    HWND frame, area;
    STG_CONTEXT* context;
};

TEST_F(HostToolbars, LieAroundTheSheets) {
    const uint32_t top = make(0, at_top), bottom = make(1, at_bottom), left = make(2, at_left);
    EXPECT_EQ(barOf(top), (RECT{0, 0, 400, 26}));
    EXPECT_EQ(barOf(bottom), (RECT{0, 272, 400, 300}));
    EXPECT_EQ(barOf(left), (RECT{0, 26, 27, 272}));
    RECT sheets;
    GetWindowRect(area, &sheets);
    EXPECT_EQ(sheets.movedBy(-100, -100), (RECT{27, 26, 400, 272}));

    const uint32_t behind = make(3, at_top, 0, 5), second = make(4, at_top, 7), outside = make(5, at_top, 0, 900);
    EXPECT_EQ(barOf(top).height(), 3 * 26);   // rows 0, 7 and 8
    EXPECT_EQ(placeOf(behind).left, placeOf(top).right);
    FN_ToolGroupSetRow(set, behind, 0, 5, 0);
    serveMessages();
    EXPECT_EQ(placeOf(behind).left, placeOf(top).right);
    EXPECT_EQ(timesTold(code_top), 1);   // it didn't get the place that it wanted
    EXPECT_EQ(placeOf(second).top, 27);
    EXPECT_EQ(findGroup(*set, outside)->slot->row, 8);
    FN_ToolGroupDestroy(set, left);
    serveMessages();
    GetWindowRect(area, &sheets);
    EXPECT_EQ(sheets.left, 100);
}

TEST_F(HostToolbars, PlaceBelongsToTheNumber) {
    const uint32_t first = make(0, at_left);
    const HWND bar = FN_ToolGroupFind(set, first);
    const uint32_t second = make(0, at_top, 3, 50, 1, second_owner);   // the number has a place already
    EXPECT_EQ(FN_ToolGroupFind(set, second), bar);
    EXPECT_EQ(FN_ToolGroupFind(set, first), 0u);
    FN_ToolGroupMove(set, first, at_bottom);
    FN_ToolSetActivate(set, first_owner, 1);
    serveMessages();
    EXPECT_EQ(barOf(first), (RECT{0, 272, 400, 300}));
    FN_ToolGroupShow(set, second, 0, 1);
    EXPECT_EQ(FN_ToolGroupFind(set, first), 0u);
    EXPECT_EQ(timesTold(code_hidden), 1);
    EXPECT_FALSE(IsWindow(bar));
}

// A toolbar that nobody sees gets its window when its owner is activated.
TEST_F(HostToolbars, FloatWhenTheirOwnerIsActive) {
    const uint32_t tools = make(2, at_top);
    make(0, at_top, 0, 0, 1, second_owner);
    FN_ToolGroupMove(set, tools, floating);
    EXPECT_EQ(FN_ToolGroupFind(set, tools), 0u);
    FN_ToolSetActivate(set, first_owner, 1);
    serveMessages();
    const HWND window = FN_ToolGroupFind(set, tools);
    ASSERT_TRUE(IsWindowVisible(window));
    EXPECT_EQ(findGroup(*set, tools)->slot->dockedAlignment, at_top);
    FN_ToolSetActivate(set, second_owner, 1);
    EXPECT_FALSE(IsWindow(window));
}

TEST_F(HostToolbars, HundredToolbarsAndMore) {
    std::vector<uint32_t> ids;
    for (HWND owner = 1; owner <= 8; ++owner)
        for (uint16_t number = 0; number < toolbar_count; ++number) ids.push_back(make(number, at_top, 0, 0, 1, owner));
    EXPECT_EQ(ids.back(), first_group_id + 8 * toolbar_count - 1);
    FN_ToolSetDestroy(set, 3);
    EXPECT_EQ(make(0, at_top, 0, 0, 1, 9), ids[2 * toolbar_count]);
    FN_TOOLGROUPDEF wrong{class_of_frame, 16, 1, 1, at_top, 0, 0, 0, {}, "", 0};
    EXPECT_EQ(FN_ToolGroupCreate(set, &wrong), 0u);
}

TEST_F(HostToolbars, ClicksAreReleasedWhereTheyBegan) {
    const uint32_t tools = make(0, at_top);
    const POINT one = button(tools, 0), two = button(tools, 1);
    const auto clicks = [&] {
        return static_cast<int32_t>(std::ranges::count(told, Told{0, 1}) + 10 * std::ranges::count(told, Told{0, 2}));
    };
    moveMouse(one);
    serveMessages();
    EXPECT_EQ(state(1), tool_hot);
    pressButton(one);
    serveMessages();
    EXPECT_TRUE(state(1) & tool_pressed);
    moveMouse(two);
    serveMessages();
    EXPECT_FALSE(state(1) & tool_pressed);
    releaseButton(two);
    serveMessages();
    EXPECT_EQ(clicks(), 0);
    click(two);
    serveMessages();
    EXPECT_EQ(clicks(), 10);
    EXPECT_EQ(state(2) & tool_pressed, 0);
    moveMouse({300, 300});
    serveMessages();
    EXPECT_EQ(state(2), 0);

    FN_ToolGroupEnable(set, tools, 0);
    const int32_t beeps = beepsSoFar();
    click(one);
    serveMessages();
    EXPECT_EQ(clicks(), 10);
    EXPECT_EQ(beepsSoFar(), beeps + 1);
}

TEST_F(HostToolbars, PressedButtonsReleaseEachOther) {
    make(0, at_top, 0, 0, 3);
    FN_ToolItemSetState(set, first_owner, 1, tool_pressed);
    EXPECT_EQ(FN_ToolItemSetState(set, first_owner, 2, tool_pressed), 0);
    EXPECT_EQ(state(1), 0);
    EXPECT_EQ(state(2), tool_pressed);
    EXPECT_EQ(FN_ToolItemSetState(set, first_owner, 9, tool_pressed), -1);
}

TEST_F(HostToolbars, AreDraggedToEdgesRowsAndOut) {
    const uint32_t moved = make(0, at_top, 0), other = make(1, at_top, 1);
    const auto rows = [&] { return std::pair(findGroup(*set, moved)->slot->row, findGroup(*set, other)->slot->row); };
    const POINT grip = gripOf(placeOf(moved));
    drag(grip, {grip.x + 2, grip.y + 2});
    EXPECT_EQ(barOf(moved).height(), 52);   // it was a click

    drag({grip.x, grip.y + 10}, {110, 250});   // not a double click
    EXPECT_EQ(barOf(moved), (RECT{0, 26, 27, 300}));
    FN_ToolGroupSetRow(set, other, 0, 0, 0);
    serveMessages();
    told.clear();
    drag(gripOf(placeOf(moved)), {200, 101});   // above the first row
    EXPECT_EQ(rows(), std::pair(0, 1));
    EXPECT_EQ(timesTold(code_top), 2);
    EXPECT_EQ(barOf(moved).height(), 52);
    drag(gripOf(placeOf(moved)), {300, 140});   // onto the second one
    EXPECT_EQ(rows(), std::pair(1, 1));
    EXPECT_EQ(barOf(moved).height(), 26);

    drag(gripOf(placeOf(moved)), {300, 250});
    const FN_TOOLSLOT& slot = *findGroup(*set, moved)->slot;
    EXPECT_EQ(slot.alignment, floating);
    EXPECT_EQ(slot.dockedAlignment, at_top);
    RECT box = barOf(moved);
    EXPECT_TRUE(box.contains({200, 150}));
    const HWND window = FN_ToolGroupFind(set, moved);
    drag({100 + box.left + 20, 100 + box.top + 10}, {100 + box.left + 60, 100 + box.top + 30});
    EXPECT_EQ(FN_ToolGroupFind(set, moved), window);
    EXPECT_EQ(barOf(moved), box.movedBy(40, 20));
    SendMessageA(window, WM_SYSCOMMAND, SC_CLOSE, 0);
    EXPECT_EQ(timesTold(code_hidden), 1);
    EXPECT_FALSE(IsWindow(window));
}

TEST_F(HostToolbars, DragsThatAreCancelledLeaveEveryPixel) {
    const uint32_t tools = make(0, at_top);
    const POINT grip = gripOf(placeOf(tools));
    const Shot before = shotOf(frame);
    pressButton(grip);
    moveMouse({250, 250});
    serveMessages();
    EXPECT_NE(shotOf(frame).pixels, before.pixels);
    SendMessageA(FN_ToolGroupFind(set, tools), WM_CANCELMODE, 0, 0);
    releaseButton({250, 250});
    serveMessages();
    EXPECT_EQ(shotOf(frame).pixels, before.pixels);
    EXPECT_EQ(placeOf(tools).left, 0);
}

TEST_F(HostToolbars, FloatingWindowsFitTheirButtons) {
    const uint32_t tools = make(0, floating, 0, 0, 8);
    const HWND window = FN_ToolGroupFind(set, tools);
    const auto rows = [&] { return button(tools, 7).y > button(tools, 0).y ? 2 : 1; };
    RECT client, box = barOf(tools);
    GetClientRect(window, &client);
    EXPECT_EQ(client.right, 2 + 6 * 23);
    EXPECT_EQ(rows(), 2);
    EXPECT_EQ((box.left + box.right) / 2, 200);
    SetWindowPos(window, 0, 0, 0, 300, 10, SWP_NOMOVE);
    serveMessages();
    GetClientRect(window, &client);
    EXPECT_EQ(client.right, 2 + 8 * 23);
    EXPECT_EQ(rows(), 1);
}

TEST_F(HostToolbars, TextsStandBelowThePictures) {
    const uint32_t tools = make(0, at_top);
    FN_ToolItemReplace(set, first_owner, 1, 7, "Save,Saves the order");
    const int32_t height = barOf(tools).height();
    FN_ToolBarShowText(set, 1);
    serveMessages();
    EXPECT_GT(barOf(tools).height(), height);
    EXPECT_EQ(findGroup(*set, tools)->items[0]->buttonText(), "Save");
    EXPECT_EQ(findGroup(*set, tools)->items[0]->tip(), "Saves the order");
    EXPECT_TRUE(std::ranges::count(told, Told{code_texts, 1}));
}

TEST_F(HostToolbars, HaveAMenuAndTips) {
    const uint32_t tools = make(0, at_top);
    click(button(tools, 0), 3);
    typeText("x");   // "Show Te&xt"
    serveMessages();
    EXPECT_TRUE(FN_ToolBarTextMode(set));
    click(button(tools, 0), 3);
    typeText("f");
    serveMessages();
    EXPECT_EQ(findGroup(*set, tools)->slot->alignment, floating);

    FN_ToolItemReplace(set, first_owner, 1, 1, "Save,Saves the order");
    FN_ToolBarShowTips(set, 1);
    serveMessages();
    const HWND tips = FN_ToolBarTipsControl(set);
    EXPECT_EQ(SendMessageA(tips, TTM_GETTOOLCOUNT, 0, 0), 1);   // the other one has no text
    TOOLINFOA tool;
    SendMessageA(tips, TTM_ENUMTOOLSA, 0, reinterpret_cast<intptr_t>(&tool));
    NMTTDISPINFOA asked{.header = {tips, tool.id, TTN_NEEDTEXTA}};
    SendMessageA(tool.window, WM_NOTIFY, tool.id, reinterpret_cast<intptr_t>(&asked));
    EXPECT_STREQ(asked.text, "Saves the order");
    FN_ToolGroupRemove(set, tools);
    EXPECT_EQ(SendMessageA(tips, TTM_GETTOOLCOUNT, 0, 0), 0);
}

TEST_F(HostToolbars, MayEndInTheMiddle) {
    for (const uint32_t message : {WM_MENUSELECT, WM_COMMAND}) {
        if (!set) set = FN_ToolBarInit(context, nullptr, area, 0);
        const uint32_t tools = make(0, at_top);
        const POINT point = message == WM_COMMAND ? gripOf(placeOf(tools)) : button(tools, 0);
        endsAt = message;
        drag(point, {300, 250});
        EXPECT_EQ(set, nullptr);
        EXPECT_EQ(GetWindow(frame, GW_CHILD), area);
    }
}

TEST(StockButtonsTest, SomePicturesAreShared) {
    EXPECT_EQ(FN_ToolItemMap(2304), 1450u);
    EXPECT_EQ(FN_ToolItemMap(2305), 2305u);
    EXPECT_EQ(FN_ToolItemMap(0x50000 + 800), 0x50000u + 1392);
}

// A tool that shows the pictures of menus has no application.
TEST(StockButtonsTest, AreDrawnWithoutAnApplication) {
    const LiveCounts before = liveCounts();
    const WNDCLASSA plain{.name = "with a word", .procedure = DefWindowProcA, .extraBytes = 8};
    RegisterClassA(&plain);
    const HWND window =
        CreateWindowExA(0, "with a word", "", WS_POPUP | WS_VISIBLE, 0, 0, 100, 100, 0, 0, nullptr, nullptr);
    STG_CONTEXT* context = kzstg_begin(0);
    FN_TOOLSET* set = FN_ToolBarInitForMenuPainter(window, context);
    FN_ToolBarShowText(set, 1);
    const HDC screen = GetDC(window);
    for (const char* name : {"NotFound!", "no such picture"}) FN_ToolItemDrawStock(set, screen, 10, 10, name);
    ReleaseDC(window, screen);
    EXPECT_TRUE(FN_ToolBarTextMode(set));

    FN_ToolBarShowText(set, 0);
    for (const auto& [id, width] : {std::pair<uint16_t, int32_t>{2009, 23}, {720, 35}, {separator_id, 23}}) {
        const HBITMAP button = FN_ToolItemGetBitmap(set, id, "", 0);
        BITMAP measures{};
        GetObjectA(button, sizeof measures, &measures);
        EXPECT_EQ((SIZE{measures.width, measures.height}), (SIZE{width, 22})) << id;
        DeleteObject(button);
    }
    FN_ToolBarUninit(set);
    DestroyWindow(window);
    UnregisterClassA("with a word");
    kzstg_end(context);
    EXPECT_EQ(liveCounts(), before);
}

// ---- toolbars of applications -------------------------------------------------------------------------------------------------

// The picture of a button, as a file of 16 x 16 pixels.
std::string pictureFile() {
    static const std::string file = [] {
        std::string bytes(54 + 16 * 16 * 3, '\x60');
        const BITMAPFILEHEADER head{0x4D42, static_cast<uint32_t>(bytes.size()), {}, 54};
        const BITMAPINFOHEADER info{40, 16, 16, 1, 24, BI_RGB, 0, 0, 0, 0, 0};
        std::memcpy(bytes.data(), &head, sizeof head);
        std::memcpy(bytes.data() + sizeof head, &info, sizeof info);
        std::string name = testing::TempDir() + "toolbar_button.bmp";
        if (std::FILE* out = std::fopen(name.c_str(), "wb")) {
            std::fwrite(bytes.data(), 1, bytes.size(), out);
            std::fclose(out);
        }
        return name;
    }();
    return file;
}

std::string item(const std::string& name, const std::string& fields, const std::string& menu = "file") {
    return "type " + name + " from Menu within " + menu + "\n string Text = \"" + name +
           "\"\n string ToolbarPicture = \"" + pictureFile() + "\"\n" + fields + "end type\n";
}

const std::string desk =
    "global type desk from Window\n WindowType WindowType = WindowFrame\n string Title = \"Shop\"\n"
    " string MenuName = \"desk_menu\"\nend type\n";
std::string menu(const std::string& name, const std::string& items) {
    return "global type " + name + " from Menu\nend type\ntype file from Menu within " + name +
           "\n string Text = \"&File\"\nend type\n" + items;
}
std::string sheet(const std::string& name) {
    return "global type " + name + " from Window\n string MenuName = \"" + name + "_menu\"\nend type\n";
}

struct Shop {
    explicit Shop(const Compiled::Sources& sources, const std::string& fields = "")
        : application([&] {
              Compiled::Sources all = sources;
              all.push_back({"test.sra", "global type test from Application\n" + fields +
                                             "end type\nevent Open ()\n Open(desk)\nend event\n"});
              return all;
          }()) {}

    FN_TOOLSET& set() { return *FN_ToolBarFromHwnd(application.window("desk")); }
    ToolGroup toolbar(const std::string& window, size_t number) {
        const uint16_t id = windowStateOf(application.control(window))->toolbarGroups[number - 1];
        return id ? findGroup(set(), id) : nullptr;
    }
    std::string items(const ToolGroup& group) {   // the ids, "-" for a gap, in brackets what isn't seen
        std::string all;
        for (const auto& item : group->items)
            all += item->isSeparator() ? "-" : item->isInBar() ? nameOf(*item) : "(" + nameOf(*item) + ")";
        return all;
    }
    static std::string nameOf(const FN_TOOLITEM& item) {
        const char* name = nullptr;
        item.menuItem->getClassName(&name);
        return name;
    }
    MenuItem* record(const std::string& name) {
        for (const auto& each : partOf<MenuItems>(application.session()).listed) {
            const char* own = nullptr;
            each->instance->getClassName(&own);
            if (name == own) return each.get();
        }
        return nullptr;
    }
    int32_t field(const std::string& name, uint32_t index) {
        return ob_get_int_field(application.session(), record(name)->instance, index);
    }
    void change(const std::string& name, uint32_t index, int32_t value) {
        MenuItem* item = record(name);
        ob_set_int_field(application.session(), item->instance, index, value);
        FN_ToolItemMenuUpdate(application.session(), item, index);
    }
    void close() { SendMessageA(application.window("desk"), WM_CLOSE, 0, 0); }

    Application application;
};

TEST(MenuToolbars, FollowTheirMenuItems) {
    Shop shop(
        {{"desk.srw", desk},
         {"desk_menu.srm",
          menu("desk_menu", item("a", "") + item("b", " integer ToolbarSpace = 2\n boolean Enabled = false\n") +
                                item("c", " integer ToolbarNumber = 3\n") + item("d", " integer ToolbarNumber = 17\n") +
                                "type e from Menu within file\n string Text = \"e\"\nend type\n")}});
    shop.application.run({[&] {
        const ToolGroup first = shop.toolbar("desk", 1), third = shop.toolbar("desk", 3);
        ASSERT_TRUE(first && third && !shop.toolbar("desk", 2));
        EXPECT_EQ(shop.items(first), "a--b");
        EXPECT_EQ(third->slot->title, "FrameBar3");
        EXPECT_EQ(first->items[3]->state, tool_disabled);
        EXPECT_TRUE(first->items[0]->picture);

        constexpr uint32_t enabled = 4, visible = 11, number = 15, order = 16, space = 17, pressed = 18;
        shop.change("b", enabled, 1);
        shop.change("a", pressed, 1);
        EXPECT_EQ(first->items[3]->state, 0);
        EXPECT_EQ(first->items[0]->state, tool_pressed);
        shop.change("a", order, 9);
        shop.change("b", space, 1);
        EXPECT_EQ(shop.items(first), "-ba");
        shop.change("b", visible, 0);
        EXPECT_EQ(shop.items(first), "(b)a");
        shop.change("c", number, 17);
        EXPECT_EQ(shop.field("c", number), 3);
        shop.change("c", number, 1);
        EXPECT_EQ(shop.items(first), "(b)ca");
        EXPECT_FALSE(shop.toolbar("desk", 3));
        shop.change("c", number, 5);
        shop.change("c", space, 2);
        shop.change("c", number, 16);   // the only one there, to where none is yet
        EXPECT_FALSE(shop.toolbar("desk", 5));
        ASSERT_TRUE(shop.toolbar("desk", 16));
        EXPECT_EQ(shop.items(shop.toolbar("desk", 16)), "--c");
        EXPECT_TRUE(shop.toolbar("desk", 16)->window);
        serveMessages();
        shop.close();
    }});
}

TEST(MenuToolbars, ShowItemsInDropDownsOrBesideThem) {
    const auto subMenu = [](const std::string& name) {
        return "type " + name + " from SubMenu within file\n boolean DropDown = true\nend type\n";
    };
    Shop shop({{"desk.srw", desk},
               {"desk_menu.srm", menu("desk_menu", subMenu("more") + item("x", "", "more") + subMenu("none"))}},
              " string FrameToolbarTitle = \"" + std::string(60, 't') + "\u00E9 and more\"\n");
    shop.application.run({[&] {
        const ToolGroup group = shop.toolbar("desk", 1);
        ASSERT_TRUE(group);
        EXPECT_EQ(group->slot->title, std::string(60, 't'));   // no half letter
        EXPECT_EQ(shop.items(group), "(x)morenone");
        constexpr uint32_t drops_down = 22;
        for (const char* name : {"more", "none"}) shop.change(name, drops_down, 0);
        EXPECT_EQ(shop.items(group), "x(more)(none)");
        for (const char* name : {"more", "none"}) shop.change(name, drops_down, 1);
        EXPECT_EQ(shop.items(group), "(x)morenone");
        shop.close();
    }});
}

// Before a button is hot its menu's event runs, as if the menu opened. It may disable the button, or close the window.
TEST(MenuToolbars, RunTheirMenusEvents) {
    const auto run = [](const std::string& script, const std::function<void(Shop&, HWND window, POINT button)>& look) {
        Shop shop({{"desk.srw", desk},
                   {"desk_menu.srm", menu("desk_menu", item("a", "")) + "event file.Clicked ()\n" + script +
                                         "end event\nevent a.Clicked ()\n desk.Title += \"clicked\"\nend event\n"}});
        shop.application.run({[&] {
            const HWND window = shop.application.window("desk");
            const ToolGroup group = shop.toolbar("desk", 1);
            POINT point{group->items[0]->place.left + 5, group->items[0]->place.top + 5};
            ClientToScreen(group->window, &point);
            moveMouse(point);
            serveMessages();
            look(shop, window, point);
            if (IsWindow(window)) shop.close();
        }});
    };
    run(" desk.Title += \"opened \"\n", [](Shop& shop, HWND, POINT point) {
        EXPECT_EQ(shop.toolbar("desk", 1)->items[0]->state, tool_hot);
        click(point);
        serveMessages();
        EXPECT_EQ(shop.application.title("desk"), "Shopopened opened clicked");
    });
    run(" a.Disable()\n",
        [](Shop& shop, HWND, POINT) { EXPECT_EQ(shop.toolbar("desk", 1)->items[0]->state, tool_disabled); });
    run(" Close(desk)\n", [](Shop&, HWND window, POINT) { EXPECT_FALSE(IsWindow(window)); });
}

TEST(MenuToolbars, FollowWhatScriptsChange) {
    Shop shop({{"desk.srw",
                desk + "forward prototypes\n function string Change ()\nend prototypes\n"
                       "public function string Change ()\n desk_menu.file.a.Enabled = false\n"
                       " desk_menu.file.b.ToolbarOrder = -1\n desk_menu.file.b.ToolbarSpace = 1\n"
                       " desk_menu.file.b.ToolbarText = \"B,Tip\"\n desk_menu.file.b.ToolbarPicture = \"nothing\"\n"
                       " return desk_menu.file.b.ToolbarPicture\nend function\n"},
               {"desk_menu.srm", menu("desk_menu", item("a", "") + item("b", ""))}});
    shop.application.run({[&] {
        EXPECT_EQ(shop.application.call("desk", "Change"), "NotFound!");
        const ToolGroup group = shop.toolbar("desk", 1);
        EXPECT_EQ(shop.items(group), "a-b");
        EXPECT_EQ(group->items[0]->state, tool_disabled);
        EXPECT_EQ(group->items[2]->tip(), "Tip");
        EXPECT_TRUE(group->items[2]->picture);
        shop.close();
    }});
}

// Those that came later lay below the end of its window.
TEST(MenuToolbars, ShowAllButtonsAlsoWhereTheyFloat) {
    const std::string hidden = " boolean ToolbarVisible = false\n";
    Shop shop({{"desk.srw",
                "global type desk from Window\n WindowType WindowType = WindowFrame\n"
                " string MenuName = \"desk_menu\"\n ToolbarAlignment ToolbarAlignment = ToolbarFloating\nend type\n"},
               {"desk_menu.srm", menu("desk_menu", item("a", "") + item("b", hidden) + item("c", hidden))}});
    shop.application.run({[&] {
        constexpr uint32_t visible = 11;
        for (const char* name : {"b", "c"}) shop.change(name, visible, 1);
        serveMessages();
        const ToolGroup group = shop.toolbar("desk", 1);
        RECT client;
        GetClientRect(group->window, &client);
        for (const auto& button : group->items) {
            EXPECT_EQ(button->place.top, group->items[0]->place.top);
            EXPECT_EQ(client.with(button->place), client);
        }
        shop.close();
    }});
}

// A sheet's toolbars take over from the last sheet's, and with equal titles from the frame's.
TEST(MenuToolbars, BelongToTheActiveSheet) {
    for (const bool isShared : {false, true}) {
        const std::string open = "event Open ()\n OpenSheet(one, desk)\n OpenSheet(two, desk)\nend event\n";
        const std::string second = " integer ToolbarNumber = 2\n";
        Shop shop({{"desk.srw", desk + open},
                   {"one.srw", sheet("one")},
                   {"two.srw", sheet("two")},
                   {"desk_menu.srm", menu("desk_menu", item("a", ""))},
                   {"one_menu.srm", menu("one_menu", item("b", "") + item("c", second))},
                   {"two_menu.srm", menu("two_menu", item("d", ""))}},
                  isShared ? " string FrameToolbarTitle = \"Tools\"\n string SheetToolbarTitle = \"Tools\"\n" : "");
        shop.application.run({[&] {
            const auto seen = [&] {
                std::string all;
                for (const auto& [window, number] : {std::pair("desk", 1), {"one", 1}, {"one", 2}, {"two", 1}})
                    if (shop.toolbar(window, static_cast<size_t>(number))->window)
                        all += window + std::to_string(number) + " ";
                return all;
            };
            const auto activate = [&](const char* name) {
                FN_ToolSetActivate(&shop.set(), shop.application.window(name), 0);
                serveMessages();
            };
            const std::string ofFrame = isShared ? "" : "desk1 ";
            activate("one");
            EXPECT_EQ(seen(), ofFrame + "one1 one2 ");
            const HWND bar = shop.toolbar("one", 1)->window;
            activate("two");
            EXPECT_EQ(seen(), ofFrame + "two1 ");
            EXPECT_EQ(shop.toolbar("two", 1)->window, bar);
            shop.close();
        }});
    }
}

// A frame with controls beside its sheets arranges them by script, whenever its toolbars take another room.
TEST(MenuToolbars, LetScriptsArrangeTheRest) {
    Shop shop({{"desk.srw",
                desk + "type side from Label within desk\nend type\n"
                       "forward prototypes\n function string HideTools ()\nend prototypes\n"
                       "event Resize ()\n Title = String(WorkSpaceY()) + \",\" + String(newheight > 0)\nend event\n"
                       "public function string HideTools ()\n Title = \"\"\n SetToolbar(1, false)\n"
                       " return Title\nend function\n"},
               {"desk_menu.srm", menu("desk_menu", item("a", ""))}});
    shop.application.run({[&] {
        EXPECT_EQ(shop.application.title("desk"), "108,true");   // 26 pixels and a line, 4 units each
        EXPECT_EQ(shop.application.call("desk", "HideTools"), "0,true");
        shop.close();
    }});
}

// A toolbar's place goes back into its window, and the frame hears of it.
TEST(MenuToolbars, TellWhereTheyAre) {
    Shop shop(
        {{"desk.srw",
          desk +
              "forward prototypes\n function string Move ()\n function string Look ()\nend prototypes\n"
              "event ToolbarPlaced ()\n Title = \"told\"\nend event\n"
              "public function string Move ()\n Title = \"\"\n SetToolbar(1, true, ToolbarLeft)\n"
              " return \"\"\nend function\n"
              "public function string Remove ()\n SetToolbar(1, false)\n return String(ToolbarVisible)\nend function\n"
              "public function string Look ()\n ToolbarAlignment place\n boolean seen\n string name\n"
              " GetToolbar(1, seen, place, name)\n"
              " if place = ToolbarLeft and this.ToolbarAlignment = ToolbarLeft and seen then return name + Title\n"
              " return \"?\"\nend function\n"},
         {"desk_menu.srm", menu("desk_menu", item("a", ""))}});
    shop.application.run({[&] {
        shop.application.call("desk", "Move");
        const ToolGroup group = shop.toolbar("desk", 1);
        FN_ToolBarWindowNotify(group->window, code_left, group->id);
        EXPECT_EQ(shop.application.call("desk", "Look"), "FrameBartold");
        EXPECT_EQ(shop.application.call("desk", "Remove"), "false");
        shop.close();
    }});
}

}   // namespace
