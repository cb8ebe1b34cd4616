// Choosing files, folders, colours, fonts and printers in their windows, as a person does it.

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstring>
#include <deque>
#include <fstream>
#include <functional>
#include <string>

#include "platform/global.h"
#include "platform/path.h"
#include "platform/testing.h"
#include "toolkit/common_dialogs.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/list_controls.h"
#include "toolkit/message.h"
#include "toolkit/testing_screen.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

using namespace testing_platform;

namespace {

enum Control : int32_t { list = 1120, types = 1136, up = 1138, name = 1152 };

HWND dialog;                               // the one that is open
std::deque<std::function<void()>> steps;   // each is taken when the dialog has nothing else to do

intptr_t ownerProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message != WM_ENTERIDLE) return DefWindowProcA(window, message, word, value);
    dialog = static_cast<HWND>(value);
    if (steps.empty()) return EndDialog(dialog, IDCANCEL);   // it should have ended
    const auto step = std::move(steps.front());
    steps.pop_front();
    step();
    return PostMessageA(dialog, WM_NULL, 0, 0);
}

class Choosing : public testing::Test {
protected:
    Choosing() {
        const WNDCLASSA owner{.name = "owner", .procedure = ownerProcedure};
        RegisterClassA(&owner);
        owner_ = CreateWindowExA(0, "owner", "", WS_POPUP | WS_VISIBLE, 0, 0, 100, 100, 0, 0, nullptr, nullptr);
        showBoxes(true);
        steps.clear();
        for (const char* each : {"a.txt", "b.txt", "c.txt", "d.doc", ".hidden"}) write(each);
        mkdir((folder_.path() + "/sub").c_str(), 0700);
        write("sub/inner.txt");
        std::memset(file_, 0, sizeof file_);
        start_ = folder_.path();
        record_ = {.owner = owner_,
                   .filter = "Texts\0*.txt\0All\0*.*\0",
                   .filterIndex = 1,
                   .file = file_,
                   .fileSize = sizeof file_,
                   .initialDirectory = start_.c_str(),
                   .title = nullptr,
                   .flags = OFN_EXPLORER | OFN_FILEMUSTEXIST,
                   .defaultExtension = "txt"};
    }
    ~Choosing() override { DestroyWindow(owner_); }

    void write(const std::string& file) { std::ofstream(folder_.path() + "/" + file) << "x"; }
    std::string inFolder(const std::string& file) const { return platform::systemPath(folder_.path() + "/" + file); }
    static HWND item(int32_t id) { return GetDlgItem(dialog, id); }
    static void press(int32_t id) { SendMessageA(item(id), BM_CLICK, 0, 0); }
    static void type(const char* text) {   // as a whole, into the field for the name
        SetFocus(item(name));
        SetDlgItemTextA(dialog, name, text);
    }
    static std::string listed() {
        std::string all;
        for (intptr_t i = 0; i < SendMessageA(item(list), LB_GETCOUNT, 0, 0); ++i) {
            char text[300];
            SendMessageA(item(list), LB_GETTEXT, static_cast<uintptr_t>(i), reinterpret_cast<intptr_t>(text));
            all += text + std::string(" ");
        }
        return all;
    }

    HWND owner_;
    TemporaryFolder folder_;
    std::string start_;
    char file_[1000];
    OPENFILENAMEA record_;
};

}   // namespace

TEST_F(Choosing, FilesByKeysFromTheListThroughFolders) {
    std::string seen;
    steps = {
        [&] {
            seen += listed();
            SetFocus(item(list));
            typeText("s");
        },
        [] { typeKey(VK_RETURN); },
        [&] {
            seen += "| " + listed();
            press(up);
        },
        [] {
            SetFocus(item(list));
            typeText("b");
        },
        [] { typeKey(VK_RETURN); },
    };
    EXPECT_EQ(GetOpenFileNameA(&record_), 1);
    EXPECT_EQ(seen, "sub a.txt b.txt c.txt | inner.txt ");
    EXPECT_EQ(file_, inFolder("b.txt"));
    EXPECT_STREQ(file_ + record_.fileOffset, "b.txt");
}

TEST_F(Choosing, TypedNamesPatternsAndPaths) {
    std::string seen;
    steps = {
        [&] {
            type("*.doc");
            press(IDOK);
        },
        [&] {
            seen += listed();
            answerBoxes({IDOK});
            type("missing");
            press(IDOK);
        },
        [&] {
            type((folder_.path() + "/sub").c_str());
            press(IDOK);
        },
        [&] {
            seen += listed();
            type("../a");   // the usual extension completes it
            press(IDOK);
        },
    };
    EXPECT_EQ(GetOpenFileNameA(&record_), 1);
    EXPECT_EQ(seen, "sub d.doc ");
    EXPECT_EQ(file_, inFolder("a.txt"));
    const auto boxes = takeBoxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_EQ(boxes[0].text, "missing\nThere is no such file.");
}

TEST_F(Choosing, SeveralFilesComeAsTheirFolderAndNames) {
    record_.flags |= OFN_ALLOWMULTISELECT;
    steps = {
        [] {
            SetFocus(item(list));
            typeText("a");
            pressKey(VK_SHIFT);
            typeKey(VK_DOWN);
            releaseKey(VK_SHIFT);
        },
        [] { press(IDOK); },
    };
    EXPECT_EQ(GetOpenFileNameA(&record_), 1);
    const std::string folder = platform::systemPath(folder_.path());
    EXPECT_EQ(std::string(file_, folder.size() + 14), folder + std::string("\0a.txt\0b.txt\0\0", 14));
    EXPECT_EQ(record_.fileOffset, folder.size() + 1);
}

TEST_F(Choosing, ANewNameToSave) {
    char title[20] = "";
    record_.fileTitle = title;
    record_.fileTitleSize = sizeof title;
    std::strcpy(file_, "sub\\old.txt");
    steps = {[] {
        char proposed[40];
        GetDlgItemTextA(dialog, name, proposed, sizeof proposed);
        EXPECT_STREQ(proposed, "old.txt");
        type("new");
        typeKey(VK_RETURN);
    }};
    EXPECT_EQ(GetSaveFileNameA(&record_), 1);
    EXPECT_EQ(file_, inFolder("sub/new.txt"));
    EXPECT_STREQ(title, "new.txt");
    steps = {[] { typeKey(VK_ESCAPE); }};
    EXPECT_EQ(GetSaveFileNameA(&record_), 0);
}

TEST_F(Choosing, ANameToSaveEndsAsTheChosenType) {
    record_.filter = "Texts\0*.txt\0Tables\0*.csv\0All\0*.*\0";
    for (const char* typed : {"fees.txt", "fees"}) {
        steps = {[&] {
            type(typed);
            SetFocus(item(types));
            typeKey(VK_DOWN);
            typeKey(VK_RETURN);
        }};
        EXPECT_EQ(GetSaveFileNameA(&record_), 1);
        EXPECT_EQ(file_, inFolder("fees.csv")) << typed;
        record_.filterIndex = 1;
    }
}

TEST_F(Choosing, HookLearnsOfTheDialogAndTakesItsHelp) {
    static std::string told;
    static WNDPROC before;
    told.clear();
    record_.flags |= OFN_ENABLEHOOK | OFN_SHOWHELP;
    record_.customData = 55;
    record_.hook = [](HWND window, uint32_t message, uintptr_t, intptr_t value) -> intptr_t {
        if (message == WM_INITDIALOG) {
            told += "begin " + std::to_string(reinterpret_cast<const OPENFILENAMEA*>(value)->customData);
            const WNDPROC front = [](HWND parent, uint32_t parentMessage, uintptr_t word,
                                     intptr_t parentValue) -> intptr_t {
                if (parentMessage != WM_COMMAND || platform::lowHalf(static_cast<intptr_t>(word)) != help_button)
                    return CallWindowProcA(before, parent, parentMessage, word, parentValue);
                told += " help";
                return 0;
            };
            before = reinterpret_cast<WNDPROC>(
                SetWindowLongA(GetParent(window), GWL_WNDPROC, reinterpret_cast<intptr_t>(front)));
        }
        if (message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(value)->code == CDN_INITDONE) told += " done";
        return 0;
    };
    steps = {[] { press(help_button); }, [] { press(IDCANCEL); }};
    EXPECT_EQ(GetOpenFileNameA(&record_), 0);
    EXPECT_EQ(told, "begin 55 done help");
}

TEST_F(Choosing, AFolderThatTheCallerProposes) {
    const std::string sub = inFolder("sub");
    const auto choose = [&] { return platform::chooseFolder(owner_, "Where?", sub.c_str(), file_); };
    steps = {[] { press(IDOK); }};
    EXPECT_EQ(choose(), 1);
    EXPECT_EQ(file_, sub);
    steps = {[] { press(up); },
             [] {
                 EXPECT_EQ(listed(), "sub ");   // no files
                 press(IDOK);
             }};
    EXPECT_EQ(choose(), 1);
    EXPECT_EQ(file_, platform::systemPath(folder_.path()));
}

TEST_F(Choosing, AmongTenThousandFiles) {
    for (int i = 0; i < 10'000; ++i) write("order " + std::to_string(10'000 + i) + ".txt");
    steps = {[] {
                 SetFocus(item(list));
                 typeText("order 17777");
             },
             [] { typeKey(VK_RETURN); }};
    EXPECT_EQ(GetOpenFileNameA(&record_), 1);
    EXPECT_EQ(file_, inFolder("order 17777.txt"));
}

TEST_F(Choosing, AColour) {
    COLORREF own[16] = {};
    CHOOSECOLORA colors{owner_, RGB(1, 2, 3), own, CC_RGBINIT | CC_FULLOPEN};
    constexpr int32_t red = 706, add = 712, field = 770, first_basic = 800;
    steps = {[] { press(IDOK); }};
    EXPECT_EQ(ChooseColorA(&colors), 1);
    EXPECT_EQ(colors.result, RGB(1, 2, 3));
    steps = {[] {
        press(first_basic + 17);   // pure red
        SetDlgItemTextA(dialog, red + 2, "300");
        press(add);
        press(IDOK);
    }};
    EXPECT_EQ(ChooseColorA(&colors), 1);
    EXPECT_EQ(colors.result, RGB(255, 0, 255));
    EXPECT_EQ(own[0], RGB(255, 0, 255));
    steps = {[] {
                 RECT place;
                 GetWindowRect(item(field), &place);
                 click({place.left, place.top});   // red, at its purest
             },
             [] { press(IDOK); }};
    EXPECT_EQ(ChooseColorA(&colors), 1);
    EXPECT_EQ(colors.result, RGB(255, 0, 0));
    answerColorDialog(0xFFFFFFFF);
    EXPECT_EQ(ChooseColorA(&colors), 0);
    EXPECT_EQ(colors.result, RGB(255, 0, 0));
}

TEST_F(Choosing, AFont) {
    LOGFONTA font{.height = -16, .weight = FW_BOLD, .face = "Arial"};
    CHOOSEFONTA fonts{owner_, &font, 0, CF_INITTOLOGFONTSTRUCT, 0};
    steps = {[] { press(IDOK); }};
    EXPECT_EQ(ChooseFontA(&fonts), 1);
    EXPECT_STREQ(font.face, "Arial");
    EXPECT_EQ(font.height, -16);
    EXPECT_EQ(font.weight, FW_BOLD);
    EXPECT_EQ(fonts.pointSize, 120);
    steps = {[] {
                 SetFocus(item(1136));
                 typeText("courier n");
                 typeKey(VK_TAB);
                 typeText("i");
             },
             [] {
                 SetDlgItemTextA(dialog, 1151, "24");
                 press(IDOK);
             }};
    EXPECT_EQ(ChooseFontA(&fonts), 1);
    EXPECT_STREQ(font.face, "Courier New");
    EXPECT_EQ(font.height, -32);
    EXPECT_TRUE(font.italic);
    EXPECT_EQ(font.weight, FW_NORMAL);
}

TEST_F(Choosing, APrinterAndItsPages) {
    PRINTDLGA record{.size = sizeof record, .owner = owner_, .flags = PD_RETURNDEFAULT};
    ASSERT_EQ(PrintDlgA(&record), 1);
    EXPECT_EQ(record.copies, 1);
    auto* mode = static_cast<DEVMODEA*>(GlobalLock(record.mode));
    const auto* names = static_cast<const char*>(GlobalLock(record.names));
    EXPECT_STREQ(names + reinterpret_cast<const DEVNAMES*>(names)->device, mode->deviceName);
    mode->orientation = DMORIENT_LANDSCAPE;
    GlobalUnlock(record.mode);
    GlobalUnlock(record.names);

    const auto withAlt = [](const std::string& letter) {
        pressKey(VK_MENU);
        typeText(letter);
        releaseKey(VK_MENU);
    };
    record.flags = PD_NOSELECTION | PD_COLLATE;
    record.minPage = 1;
    record.maxPage = 5;
    answerBoxes({IDOK});
    answerPrinterSettings(DMPAPER_A5, DMRES_DRAFT);
    steps = {[&] { withAlt("s"); },
             [&] {
                 EXPECT_FALSE(IsWindowEnabled(item(1057)));
                 withAlt("n");
                 typeText("3");
                 withAlt("c");
             },
             [&] {
                 withAlt("t");
                 typeText("9");
             },
             [] { typeKey(VK_RETURN); },   // there are only five
             [&] {
                 typeText("2\t4");
                 typeKey(VK_RETURN);
             }};
    ASSERT_EQ(PrintDlgA(&record), 1);
    EXPECT_EQ(takeBoxes().size(), 1u);
    EXPECT_EQ(record.flags, PD_NOSELECTION | PD_PAGENUMS);
    EXPECT_EQ(record.fromPage, 2);
    EXPECT_EQ(record.toPage, 4);
    EXPECT_EQ(record.copies, 3);
    mode = static_cast<DEVMODEA*>(GlobalLock(record.mode));
    EXPECT_EQ(mode->copies, 3);
    EXPECT_EQ(mode->paperSize, DMPAPER_A5);
    EXPECT_EQ(mode->printQuality, DMRES_DRAFT);
    EXPECT_EQ(mode->orientation, DMORIENT_LANDSCAPE);
    GlobalUnlock(record.mode);
    steps = {[] { typeKey(VK_ESCAPE); }};
    EXPECT_EQ(PrintDlgA(&record), 0);
    GlobalFree(record.mode);
    GlobalFree(record.names);
}

TEST_F(Choosing, APrintersSettings) {
    HANDLE printer = 0;
    ASSERT_TRUE(OpenPrinterA("PDF", &printer, nullptr));
    DEVMODEA mode;
    const auto ask = [&](uint32_t with) {
        return DocumentPropertiesA(owner_, printer, "PDF", &mode, &mode, DM_IN_PROMPT | DM_OUT_BUFFER | with);
    };
    steps = {[] {
        typeText("let");
        typeKey(VK_TAB);
        typeText("l");
        typeKey(VK_TAB);
        typeText("b");
        typeKey(VK_RETURN);
    }};
    EXPECT_EQ(ask(0), IDOK);
    EXPECT_EQ(mode.paperSize, DMPAPER_LETTER);
    EXPECT_EQ(mode.orientation, DMORIENT_LANDSCAPE);
    EXPECT_EQ(mode.color, DMCOLOR_MONOCHROME);
    EXPECT_EQ(mode.duplex, DMDUP_SIMPLEX);
    steps = {[] { typeKey(VK_ESCAPE); }};
    EXPECT_EQ(ask(DM_IN_BUFFER), IDCANCEL);
    steps = {[] { press(IDOK); }};
    EXPECT_EQ(ask(DM_IN_BUFFER), IDOK);
    EXPECT_EQ(mode.paperSize, DMPAPER_LETTER);
    ClosePrinter(printer);
}
