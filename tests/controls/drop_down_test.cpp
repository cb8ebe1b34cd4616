// What drops down from a toolbar: colours, further buttons, commands of the settings. And the window with the library's pictures.

#include <cstring>
#include <map>

#include "../session_fixture.h"
#include "control_fixture.h"
#include "controls/choices/colors.h"
#include "controls/classes.h"
#include "controls/dialog_helpers.h"
#include "foundation/files/settings.h"
#include "foundation/registries/registry.h"
#include "platform/counted.h"
#include "toolkit/menu.h"
#include "toolkit/sheets.h"
#include "window/pictures/resource_cache.h"
#include "window/toolbars/button_palette.h"
#include "window/toolbars/choices.h"
#include "window/toolbars/tool_set.h"

namespace {

class DropDownTest : public ControlTest {
protected:
    DropDownTest() {
        own = [this](uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
            if (message == WM_COMMAND) commands.push_back(static_cast<uint32_t>(word));
            if (message == WM_MENUSELECT) selected.push_back(static_cast<uint32_t>(word));
            if (message != WM_NOTIFY) return 0;
            const auto& told = *reinterpret_cast<const KZ_WELL_NOTIFY*>(value);
            if (told.header.code == well_chosen) chosen.push_back(told.color);
            return told.header.code == well_hides_transparent && hidesTransparent;
        };
        CLIENTCREATESTRUCT sheets{0, 1};
        const HWND area = CreateWindowExA(0, "mdiclient", "", WS_CHILD, 0, 0, 0, 0, parent, 0, nullptr, &sheets);
        toolbar = FN_ToolBarInit(context, nullptr, area, 0);
        const FN_TOOLGROUPDEF hidden{class_of_frame, 0, parent, 0, at_top, 0, 0, 0, {}, "", 0};
        group = FN_ToolGroupCreate(toolbar, &hidden);
    }
    ~DropDownTest() override {
        own = nullptr;
        FN_ToolBarUninit(toolbar);
        DestroyWindow(parent);
        kzstg_end(context);
    }

    // The item from which it drops
    FN_TOOLITEM* makeItem(ToolKind kind) {
        const FN_TOOLCTLDEF definition{static_cast<int16_t>(kind), 5, nullptr, 0, 0, 0, 0, {}};
        return item = FN_ToolItemAddControl(toolbar, group, &definition, "its own");
    }

    // The window with the cells
    template <class Creation>
    HWND open(const char* name, const char* grid, Creation& creation) {
        creation.button.toolbar = toolbar;
        creation.button.owner = parent;
        creation.button.id = 5;
        if (creation.button.place == RECT{}) creation.button.place = {200, 200, 224, 222};
        control = CreateWindowExA(0, name, "", WS_CHILD | WS_VISIBLE, 0, 0, 0, 0, parent, 5, nullptr, &creation);
        testing_platform::serveMessages();
        return FindWindowA(grid, nullptr);
    }
    static POINT in(HWND window, int32_t x, int32_t y) {
        POINT point{x, y};
        ClientToScreen(window, &point);
        return point;
    }
    static void drag(POINT from, POINT to) {
        testing_platform::rest();
        testing_platform::pressButton(from);
        testing_platform::moveMouse(to);
        testing_platform::releaseButton(to);
        testing_platform::serveMessages();
    }

    STG_CONTEXT* const context = kzstg_begin(0);
    FN_TOOLSET* toolbar;
    uint32_t group;
    FN_TOOLITEM* item = nullptr;
    std::vector<uint32_t> commands, selected, chosen;
    bool hidesTransparent = false;
};

TEST_F(DropDownTest, AColourIsChosenWhereTheButtonIsReleased) {
    KZ_WELL_CREATE creation;
    makeItem(ToolKind::color);
    FN_ToolItemSetColor(toolbar, parent, 5, 0x0000FF);
    const HWND grid = open(control_classes::color_well, control_classes::color_well_grid, creation);
    ASSERT_TRUE(grid);
    EXPECT_EQ(creation.color, 0x0000FFu);
    EXPECT_EQ(toolbar->dropDown, control);
    EXPECT_EQ(GetFocus(), control);
    RECT all;
    GetClientRect(grid, &all);
    const int32_t step = (all.right - 4) / 10;   // 10 letters and 100 pixels, and a margin
    drag(in(grid, 8, 8), in(grid, 8 + 6 * step, 8));
    EXPECT_EQ(item->color, 0xFF0000u);
    EXPECT_EQ(chosen, std::vector<uint32_t>{0xFF0000});
    EXPECT_FALSE(IsWindow(grid));
    EXPECT_FALSE(IsWindow(control));
    EXPECT_EQ(toolbar->dropDown, 0u);
}

TEST_F(DropDownTest, NothingIsChosenOutsideOrWithoutTheFocus) {
    KZ_WELL_CREATE creation;
    hidesTransparent = true;
    HWND grid = open(control_classes::color_well, control_classes::color_well_grid, creation);
    RECT all;
    GetClientRect(grid, &all);
    drag(in(grid, 8, 8), in(grid, 8 + 5 * (all.right - 4) / 10, all.bottom - 8));   // where "Transparent" would be
    EXPECT_FALSE(IsWindow(grid));
    grid = open(control_classes::color_well, control_classes::color_well_grid, creation);
    EXPECT_TRUE(IsWindow(grid));
    SetFocus(parent);
    EXPECT_FALSE(IsWindow(grid));
    EXPECT_TRUE(chosen.empty());
}

TEST_F(DropDownTest, KeysChooseToo) {
    KZ_WELL_CREATE creation;
    open(control_classes::color_well, control_classes::color_well_grid, creation);
    press({VK_RIGHT, VK_RIGHT, VK_DOWN, VK_LEFT, VK_RETURN});   // from black: white, red, green, olive's neighbour
    EXPECT_EQ(chosen, std::vector<uint32_t>{0x008080});
    EXPECT_FALSE(IsWindow(control));
    open(control_classes::color_well, control_classes::color_well_grid, creation);
    press({VK_LEFT, VK_ESCAPE});
    EXPECT_EQ(chosen.size(), 1u);
    EXPECT_FALSE(IsWindow(control));
}

TEST_F(DropDownTest, CustomColoursAreThoseOfTheSettings) {
    KZ_WELL_CREATE creation;
    makeItem(ToolKind::color);
    shGetCustomColor(2);   // they were read before
    OS_UtilPutProfStr("colors", "color3", "255");
    FN_ToolItemSetColor(toolbar, parent, 5, color_custom | 0x0000FF);
    open(control_classes::color_well, control_classes::color_well_grid, creation);
    press({VK_RETURN});
    EXPECT_EQ(chosen, std::vector<uint32_t>{color_custom | 0x0000FF});
    shSetCustomColor(2, 0xFFFFFF);
}

TEST_F(DropDownTest, StandsBesideItsButtonWithinTheScreen) {
    const RECT area = platform::workArea();
    struct {
        int32_t direction;
        RECT button;
        POINT corner;   // of a grid of 100 x 50
    } const rows[] = {
        {0, {200, 200, 224, 222}, {200, 222}},
        {1, {200, 200, 224, 222}, {100, 200}},
        {2, {200, 200, 224, 222}, {200, 150}},
        {3, {200, 200, 224, 222}, {224, 200}},
        {0, {area.right - 24, 200, area.right, 222}, {area.right - 100, 222}},
        {3, {200, area.bottom - 22, 224, area.bottom}, {224, area.bottom - 50}},
    };
    for (const auto& row : rows) {
        const RECT place = choices::placeBeside({.place = row.button, .direction = row.direction}, {100, 50});
        EXPECT_EQ((POINT{place.left, place.top}), row.corner) << row.direction;
    }
}

TEST_F(DropDownTest, AButtonTakesThePlaceOfTheToolbars) {
    makeItem(ToolKind::drop_down);
    FN_TOOLITEM* all[5];
    for (uint16_t i = 0; i < 5; ++i) {
        all[i] = FN_ToolItemAddBitmap(toolbar, group, 100 + i, "Item,The tip", 0);
        all[i]->parent = item;
    }
    all[1]->state = tool_disabled;
    BUTTONDD_CREATEINFO creation;
    creation.count = 5;
    creation.columns = 3;
    creation.items = all;
    const auto drop = [&] {
        return open(control_classes::drop_down_palette, control_classes::drop_down_palette_grid, creation);
    };
    HWND grid = drop();
    RECT client;
    GetClientRect(grid, &client);
    EXPECT_EQ(client, (RECT{0, 0, 3 * 23 + 4, 2 * 22 + 4}));
    EXPECT_EQ(all[4]->place, (RECT{25, 24, 48, 46}));

    testing_platform::click(in(grid, 30, 10));   // the disabled one
    testing_platform::serveMessages();
    EXPECT_TRUE(IsWindow(grid));
    drag(in(grid, 10, 10), in(grid, 10, 200));   // released outside
    EXPECT_FALSE(IsWindow(grid));
    EXPECT_EQ(item->shown, nullptr);

    selected.clear();
    grid = drop();
    drag(in(grid, 10, 10), in(grid, 30, 30));
    EXPECT_EQ(selected, (std::vector<uint32_t>{100 | 0x80000000, 104 | 0x80000000, 0xFFFF0000}));
    EXPECT_EQ(item->shown, all[4]);
    EXPECT_EQ(commands, std::vector<uint32_t>{104});
    EXPECT_FALSE(IsWindow(grid));
}

TEST_F(DropDownTest, APictureIsChosenWhereItWasPressed) {
    const TestSession session;
    make(control_classes::image_browser, WS_VSCROLL, {0, 0, 200 + GetSystemMetrics(SM_CXVSCROLL), 100});
    EXPECT_EQ(shImageBrowserInit(nullptr, toolbar, session, control, "no picture"), -1);
    SCROLLINFO info{SIF_RANGE, 0, 0, 0, 0, 0};
    GetScrollInfo(control, SB_VERT, &info);
    const int32_t last = info.maximum;
    EXPECT_EQ(last, (462 + 7) / 8 - 4);   // 8 in a row, 4 rows at once
    const auto name = [&] {
        char text[11];
        shImageBrowserGetSelectedText(control, text, sizeof text);
        return std::string(text);
    };
    EXPECT_EQ(name(), "");
    drag(in(control, 10, 10), in(control, 60, 40));
    EXPECT_EQ(name(), "");
    EXPECT_TRUE(commands.empty());
    testing_platform::click(in(control, 4 + 24 + 5, 30));
    testing_platform::serveMessages();
    EXPECT_EQ(name(), std::string(FN_ResGetBitmapName(9)).substr(0, 10));   // the buffer has 11 bytes
    EXPECT_EQ(commands, std::vector<uint32_t>{7 | 1 << 16});

    EXPECT_EQ(FN_ResGetCursorID("HyperLink!"), 301u);
    const std::string lastName = FN_ResGetBitmapName(461);
    shImageBrowserInit(nullptr, toolbar, session, control, lastName.c_str());
    EXPECT_EQ(name(), lastName.substr(0, 10));
    EXPECT_EQ(GetScrollPos(control, SB_VERT), last);
    DestroyWindow(control);   // while the session is there
}

// ---- settings in memory -------------------------------------------------------------------------------------------------

class Settings final : public platform::CountedObject<Settings, IRegistry> {
public:
    explicit Settings(std::map<std::string, std::string> values) : values_(std::move(values)) {}
    HRESULT OpenKey(IString* name, uint32_t, IRegistry** out) override {
        const char* text;
        name->GetText(&text);
        if (std::strcmp(text, "Palettes\\Palette1") != 0) return E_FAIL;
        AddRef();
        *out = this;
        return S_OK;
    }
    HRESULT QueryString(IString* name, IString** text) override {
        const char* key;
        name->GetText(&key);
        const auto found = values_.find(key);
        return found == values_.end() ? E_FAIL : CreateString(found->second.c_str(), text);
    }
    HRESULT CreateKey(IString*, uint32_t, IRegistry**) override { return E_NOTIMPL; }
    HRESULT DeleteKey(IString*) override { return E_NOTIMPL; }
    HRESULT EnumKeys(uint32_t, IString**) override { return E_NOTIMPL; }
    HRESULT EnumStringValues(uint32_t, IString**, IString**) override { return E_NOTIMPL; }
    HRESULT EnumValues(uint32_t, IString**, uint32_t*, void*, uint32_t*) override { return E_NOTIMPL; }
    HRESULT SetString(IString*, IString*) override { return E_NOTIMPL; }
    HRESULT SetLong(IString*, int32_t) override { return E_NOTIMPL; }
    HRESULT SetValue(IString*, uint32_t, const void*, uint32_t) override { return E_NOTIMPL; }
    HRESULT QueryLong(IString*, int32_t*) override { return E_NOTIMPL; }
    HRESULT QueryValue(IString*, uint32_t*, void*, uint32_t*) override { return E_NOTIMPL; }
    HRESULT DeleteValue(IString*) override { return E_NOTIMPL; }

private:
    const std::map<std::string, std::string> values_;
};

TEST_F(DropDownTest, CommandsComeFromTheSettings) {
    platform::Counted<IServiceContext> services;
    KZ_CreateContext(services.out());
    platform::Counted<IRegistry> settings;
    *settings.out() = new Settings({{"000", "1,x,101,Bold, and large"},
                                    {"001", "1,x,102,Italic"},
                                    {"002", "2,tail"},
                                    {"003", "1,x,103,never read"}});
    services->SetService(IRegistry::id, settings.get());
    makeItem(ToolKind::drop_down);
    KZ_CPALETTE_CREATE creation;
    creation.services = services.get();
    const HMENU menu = CreateMenu();
    AppendMenuA(menu, MF_STRING | MF_GRAYED, 102, "Italic");
    SetMenu(parent, menu);

    const HWND grid = open(control_classes::command_palette, control_classes::command_palette_grid, creation);
    RECT client;
    GetClientRect(grid, &client);
    EXPECT_EQ(client, (RECT{0, 0, 4 * 23 + 4, 22 + 4}));
    testing_platform::click(in(grid, 30, 10));   // the disabled one
    testing_platform::serveMessages();
    EXPECT_TRUE(IsWindow(grid));
    commands.clear();
    testing_platform::click(in(grid, 10, 10));
    testing_platform::serveMessages();
    EXPECT_EQ(item->shownId, 101);
    EXPECT_EQ(item->text, "Bold, and large");
    EXPECT_EQ(commands, std::vector<uint32_t>{101});
}

}   // namespace
