// The pages for fonts, pointers and icons, and the file chooser behind their buttons.

#include "controls/property_sheets/ready_pages.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <string>

#include "controls/choices/colors.h"
#include "platform/path.h"
#include "platform/testing.h"
#include "toolkit/input.h"
#include "toolkit/list_controls.h"
#include "toolkit/testing_screen.h"
#include "toolkit/user.h"

using namespace testing_platform;

namespace {

// Opens the ready-made pages for a font, a pointer and an icon in sheets of their own, changes
// them as a person would and checks the record behind each. A record goes to its page through the
// value of the page description, and the choices come back into it when PSM_APPLY succeeds.
// Pictures are compared by sums of their pixels. The last test needs no sheet: its owner window
// answers the file chooser while KZ_GetResourceName waits.
class ReadyPages : public testing::Test {
protected:
    void open(uint16_t dialog, DLGPROC procedure, void* record) {
        PROPSHEETPAGEA page;
        page.dialog = platform::atomName(dialog);
        page.procedure = procedure;
        page.value = reinterpret_cast<intptr_t>(record);
        PROPSHEETHEADERA header;
        header.flags = PSH_PROPSHEETPAGE | PSH_MODELESS;
        header.pageCount = 1;
        header.descriptions = &page;
        sheet = static_cast<HWND>(KZPropertySheet(&header));
        this->page = static_cast<HWND>(SendMessageA(sheet, PSM_GETCURRENTPAGEHWND, 0, 0));
        serveMessages();
        // Filling the controls mustn't count as a change, so messages left over from it are served
        // before Apply is looked at.
        EXPECT_FALSE(KZPropSheet_IsApplyEnabled(this->page));
    }
    ~ReadyPages() override {
        if (IsWindow(sheet)) DestroyWindow(sheet);
        kzstg_end(context);
        EXPECT_EQ(live.windows, liveCounts().windows);
    }
    bool apply() const { return SendMessageA(sheet, PSM_APPLY, 0, 0) != 0; }
    HWND item(int32_t id) const { return GetDlgItem(page, id); }
    std::string textOf(int32_t id) const { return ready_pages::textOf(page, id); }
    void choose(int32_t list, int32_t index) const {   // as a click does
        // LB_SETCURSEL sends the page no LBN_SELCHANGE, so that notice has to follow by hand.
        SendMessageA(item(list), LB_SETCURSEL, static_cast<uintptr_t>(index), 0);
        SendMessageA(page, WM_COMMAND, platform::halves(list, LBN_SELCHANGE), item(list));
        serveMessages();
    }
    uint64_t shownIn(int32_t marker) const {   // a sum of what stands there
        serveMessages();
        RECT place;
        GetWindowRect(item(marker), &place);
        MapWindowPoints(0, sheet, reinterpret_cast<POINT*>(&place), 2);
        const Shot shot = shotOf(sheet);
        // The order of the pixels counts: 1 then 2 gives 33, 2 then 1 gives 63. Overflow just
        // wraps, as sums are only compared for being equal.
        uint64_t sum = 0;
        for (int32_t y = place.top; y < place.bottom; ++y)
            for (int32_t x = place.left; x < place.right; ++x) sum = sum * 31 + shot.at(x, y);
        return sum;
    }

    const LiveCounts live = liveCounts();
    HWND sheet = 0, page = 0;
    STG_CONTEXT* const context = kzstg_begin(0);
};

TEST_F(ReadyPages, ChangeAFont) {
    // The callback is a plain function without captures, so it counts in a static, which is set to
    // 0 for a repeated run.
    static int32_t applied;
    applied = 0;
    LOGFONTA font{.height = -12, .weight = FW_BOLD, .underline = 1, .face = "Arial"};
    KZ_FONTSHEET record{};
    record.flags = FONTSHEET_SCREEN | FONTSHEET_TEXTCOLOR;
    record.textColor = 0x0000FF;
    record.backgroundColor = 0x123456;
    record.font = &font;
    record.context = context;
    // The count before the increase is returned, 0 at first and 1 then, so the first apply below
    // fails and the second one succeeds with the same changes.
    record.apply = [](KZ_FONTSHEET*) { return applied++; };   // refused at first
    open(font_page, KZ_FontSheetProc, &record);
    EXPECT_EQ(textOf(400), "Arial");
    EXPECT_EQ(textOf(402), "Bold");
    EXPECT_EQ(textOf(404), "12");
    EXPECT_NE(textOf(412).find("True Type"), std::string::npos);
    EXPECT_FALSE(IsWindowEnabled(item(409)));
    const uint64_t before = shownIn(410);
    choose(403, 3);
    EXPECT_NE(shownIn(410), before);
    EXPECT_TRUE(KZPropSheet_IsApplyEnabled(page));
    SetDlgItemTextA(page, 404, " 8");
    SendMessageA(item(408), CB_SETCURSEL, 6, 0);   // blue
    EXPECT_FALSE(apply());
    EXPECT_TRUE(apply());
    EXPECT_FALSE(KZPropSheet_IsApplyEnabled(page));
    // A negative height means the size of the characters themselves: -12 was shown as 12, and the
    // typed 8 comes back as -8, its leading blank ignored.
    EXPECT_EQ(font.height, -8);
    EXPECT_EQ(font.weight, FW_BOLD);
    EXPECT_TRUE(font.italic && font.underline && !font.strikeOut);
    EXPECT_STREQ(font.face, "Arial");
    // Colours keep blue in the high byte and red in the low one, so the red 0x0000FF has become
    // 0xFF0000. The background stays as it was given.
    EXPECT_EQ(record.textColor, 0xFF0000u);
    EXPECT_EQ(record.backgroundColor, 0x123456u);
    DestroyWindow(sheet);

    record.flags = FONTSHEET_SCREEN | FONTSHEET_READONLY;
    open(font_page, KZ_FontSheetProc, &record);
    for (int32_t id = 400; id <= 409; ++id) EXPECT_FALSE(IsWindowEnabled(item(id))) << id;
}

TEST_F(ReadyPages, ChangeAPointer) {
    KZ_POINTERSHEET record{};
    // No pointer has this name, so the picture is empty at first, and the hourglass has to differ
    // from that.
    std::strcpy(record.name, "nothing of this name!");
    record.context = context;
    open(pointer_page, KZ_PointerSheetProc, &record);
    const uint64_t empty = shownIn(418);
    choose(416, 2);
    EXPECT_EQ(textOf(415), "HourGlass!");
    const uint64_t glass = shownIn(418);
    EXPECT_NE(glass, empty);
    choose(416, 0);
    const uint64_t arrow = shownIn(418);
    EXPECT_NE(arrow, glass);
    EXPECT_TRUE(apply());
    EXPECT_STREQ(record.name, "Arrow!");
    DestroyWindow(sheet);
    // The name is found whatever the case of its letters and selects entry 2 again.
    std::strcpy(record.name, "HOURglass!");
    open(pointer_page, KZ_PointerSheetProc, &record);
    EXPECT_EQ(SendMessageA(item(416), LB_GETCURSEL, 0, 0), 2);
    EXPECT_EQ(shownIn(418), glass);
    DestroyWindow(sheet);   // which uses the record until then
}

TEST_F(ReadyPages, ChangeAnIcon) {
    KZ_ICONAPPLICATION application{.unused = {}, .icon = "Question!"};
    KZ_ICONHOST host{};
    const auto near = std::make_unique<KZ_ICONAPPLICATION>(application);   // where 32 bits reach
    host.application = near.get();
    KZ_ICONSHEET record{};
    // No flag is set and the box 423 is hidden, so a value that is no mere yes or no must come
    // back untouched.
    record.dragsByItself = 5;
    record.context = context;
    record.host = &host;
    open(icon_page, KZ_DragDropSheetProc, &record);
    EXPECT_FALSE(IsWindowVisible(item(423)));
    const uint64_t empty = shownIn(422);
    choose(420, 1);
    EXPECT_EQ(shownIn(422), empty);
    choose(420, 4);
    const uint64_t question = shownIn(422);
    EXPECT_NE(question, empty);
    choose(420, 0);   // that of the application
    // The application's icon is set to Question!, hence the same picture as entry 4; the record
    // still gets the name Application!.
    EXPECT_EQ(shownIn(422), question);
    EXPECT_TRUE(apply());
    EXPECT_EQ(record.dragsByItself, 5);
    EXPECT_STREQ(record.name, "Application!");
    DestroyWindow(sheet);
    record.flags = ICONSHEET_DRAGAUTO | ICONSHEET_HIDESTOCK;
    open(drag_icon_page, KZ_DragDropSheetProc, &record);
    EXPECT_FALSE(IsWindowVisible(item(420)));
    // The 5 from before counts as ticked; unticking the box stores 0.
    EXPECT_TRUE(IsDlgButtonChecked(page, 423));
    CheckDlgButton(page, 423, 0);
    EXPECT_TRUE(apply());
    EXPECT_EQ(record.dragsByItself, 0);
    DestroyWindow(sheet);
}

// The chooser is a window here, which the owner uses as soon as it waits.
TEST_F(ReadyPages, ChooseAFileWhereTheNameSays) {
    // The window procedure can't capture, so the answer and what the chooser showed pass through
    // statics.
    static std::string title, name, typed;
    const WNDCLASSA plain{.name = "chooses",
                          .procedure = [](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
                              if (message != WM_ENTERIDLE) return DefWindowProcA(window, message, word, value);
                              const auto dialog = static_cast<HWND>(value);
                              char text[300];
                              GetWindowTextA(dialog, text, sizeof text);
                              title = text;
                              name = ready_pages::textOf(dialog, 1152);
                              SendMessageA(GetDlgItem(dialog, 1038), BM_CLICK, 0, 0);   // nobody has help
                              SetDlgItemTextA(dialog, 1152, typed.c_str());
                              SendMessageA(GetDlgItem(dialog, typed.empty() ? IDCANCEL : IDOK), BM_CLICK, 0, 0);
                              return intptr_t{0};
                          }};
    RegisterClassA(&plain);
    const HWND owner = CreateWindowExA(0, "chooses", "", WS_POPUP | WS_VISIBLE, 0, 0, 50, 50, 0, 0, nullptr, nullptr);
    const TemporaryFolder folder;
    for (const char* file : {"/a.ico", "/b.ico"}) std::ofstream(folder.path() + file) << "x";
    showBoxes(true);
    const std::string first = platform::systemPath(folder.path() + "/a.ico");
    char file[300];
    std::strcpy(file, first.c_str());
    const auto ask = [&](const char* answer) {
        // An empty answer makes the owner press Cancel, which returns 0 and leaves file alone.
        typed = answer;
        return KZ_GetResourceName(&title, owner, icon_file, file, sizeof file, 1);
    };
    EXPECT_EQ(ask(""), 0);
    EXPECT_EQ(title, "Select Icon");
    EXPECT_EQ(name, "a.ico");
    EXPECT_EQ(file, first);
    // The bare name is taken from the folder of the file given before, and the full path is handed
    // out.
    EXPECT_EQ(ask("b.ico"), 1);
    EXPECT_EQ(file, platform::systemPath(folder.path() + "/b.ico"));
    // Question! is not the path of a file, so the field for the name starts empty.
    std::strcpy(file, "Question!");
    EXPECT_EQ(ask(""), 0);
    EXPECT_EQ(name, "");
    EXPECT_STREQ(file, "Question!");
    showBoxes(false);
    DestroyWindow(owner);
}

}   // namespace
