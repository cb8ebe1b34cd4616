// Lists, drop-down lists, text fields and bars of applications, as scripts use them.

#include "controls/masks/edit_mask.h"
#include "fixture.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/testing.h"
#include "toolkit/bars.h"
#include "toolkit/input.h"
#include "toolkit/list_controls.h"
#include "window/lists/lists.h"

namespace {

struct Case {
    std::string script, result;
};

// Opens a window with one control, `c`, and runs the scripts one after the other as functions of the window.
void expect(const std::string& type, const std::string& fields, const std::vector<Case>& cases,
            const std::function<void(Application&)>& byHand = {}) {
    std::string prototypes, functions;
    for (size_t i = 0; i < cases.size(); ++i) {
        const std::string head = "function string Test" + std::to_string(i) + " ()\n";
        const bool isBody = cases[i].script.find("return") != std::string::npos;
        prototypes += " " + head;
        functions += "public " + head + (isBody ? " " : " return String(") + cases[i].script + (isBody ? "" : ")") +
                     "\nend function\n";
    }
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw", "global type main from Window\nend type\ntype c from " + type + " within main\n" + fields +
                          "end type\ntype path from Label within main\nend type\nforward prototypes\n" + prototypes +
                          "end prototypes\n" + functions}});
    Application::Steps steps;
    for (size_t i = 0; i < cases.size(); ++i)
        steps.push_back([&, i] {
            EXPECT_EQ(application.call("main", "Test" + std::to_string(i)), cases[i].result) << cases[i].script;
        });
    steps.push_back([&] {
        if (byHand) byHand(application);
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    });
    application.run(std::move(steps));
}

TEST(ListTest, ScriptsFillSearchAndSelect) {
    expect("TextList", "",
           {{"c.AddItem(\"Bern\") + c.AddItem(\"Rom\") * 10 + c.AddItem(\"Berlin\") * 100", "321"},
            {"c.FindItem(\"ber\", 0) + c.FindItem(\"ber\", 1) * 10", "31"},
            {"c.SelectItem(\"ro\", 0)", "2"},
            {"return c.SelectedItem() + String(c.SelectedIndex()) + String(c.State(2))", "Rom21"},
            {"c.SelectItem(\"Ulm\", 0)", "0"},
            {"c.SelectItem(0)", "0"},
            {"c.SelectedIndex()", "-1"},
            {"return c.Text(3) + \"|\" + c.Text(9) + \"|\" + c.Text(0)", "Berlin||"},
            {"c.InsertItem(\"Ulm\", 1)", "1"},
            {"c.DeleteItem(1)", "3"},
            {"c.DeleteItem(9)", "-1"},
            {"c.TotalSelected()", "-1"},
            {"c.SetTop(1) + c.Top()", "2"},
            {"integer none\n SetNull(none)\n return String(IsNull(c.DeleteItem(none)))", "true"},
            {"c.Reset() + c.TotalItems()", "1"}});
    expect("TextList", " boolean MultipleSelection = TRUE\n boolean Sorted = TRUE\n",
           {{"c.AddItem(\"b\") + c.InsertItem(\"a\", 2)", "2"},   // in its order, not where it was to go
            {"c.SelectItem(1)", "-1"},
            {"c.SetState(1, TRUE) + c.SetState(2, TRUE) + c.TotalSelected()", "4"},
            {"c.SetState(-1, FALSE) + c.SetState(3, FALSE) + c.TotalSelected()", "0"},
            {"c.SetState(0, FALSE) + c.TotalSelected()", "1"},   // all of them
            {"c.SetState(0, TRUE) + c.TotalSelected()", "3"}});
}

// A script goes from one to the next, and misses none.
TEST(ListTest, FindsAllItemsThatBeginWithAText) {
    for (const std::string type : {"TextList", "DropDownList"})
        expect(type, "",
               {{"c.AddItem(\"Room 10\") + c.AddItem(\"Room 1\")", "3"},
                {"return String(c.FindItem(\"room 1\", 0)) + String(c.FindItem(\"room 1\", 1))", "12"},
                {"c.SelectItem(\"room 1\", 0)", "2"}});
}

// The script of the field that is left brings another item below the pointer.
TEST(ListTest, AClickIsForTheItemThatWasThere) {
    const struct {
        const char *type, *does, *chosen;
    } cases[] = {
        {"TextList", "c.DeleteItem(1)", "1"},
        {"TextList", "c.DeleteItem(2)", "-1"},
        {"TextList", "c.SetTop(9)", "2"},
        {"TextList", "c.Reset()\n Fill()", "2"},
        {"ListViewControl", "c.DeleteItem(1)", "1"},
        {"ListViewControl", "c.DeleteItems()\n Fill()", "2"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(std::string(each.type) + ": " + each.does);
        const bool isView = each.type[0] == 'L';
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              std::string("global type main from Window\n integer Width = 2000\n integer Height = 1500\nend type\n"
                          "type field from TextField within main\n integer Y = 1000\n integer Width = 400\n"
                          " integer Height = 90\n integer TabOrder = 10\nend type\ntype c from ") +
                  each.type + " within main\n integer Width = 600\n integer Height = 400\n" +
                  (isView ? " ListLook Look = LookList\n" : "") +
                  " integer TabOrder = 20\nend type\n"
                  "event c.Constructor ()\n Fill()\nend event\nevent field.FocusLost ()\n " +
                  each.does +
                  "\nend event\npublic subroutine Fill ()\n integer i\n for i = 1 to 20\n  c.AddItem(\"item \" + "
                  "String(i)" +
                  (isView ? ", 0" : "") +
                  ")\n end for\nend subroutine\n"
                  "public function string Chosen ()\n return String(c.SelectedIndex())\nend function\n"}});
        application.run({[&] {
            const HWND list = application.window("c");
            POINT second{20, 24};
            ClientToScreen(list, &second);
            pressButton(second);
            serveMessages();
            ++second.x;   // a hand is never quite still
            moveMouse(second);
            serveMessages();
            releaseButton(second);
            serveMessages();
            EXPECT_EQ(application.call("main", "Chosen"), each.chosen);
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        }});
    }
}

// The same item for both clicks of a double click.
TEST(ListTest, AClickTellsWhatWasThere) {
    const std::string pages =
        "type one from UserObject within c\n string Text = \"1\"\nend type\n"
        "type two from UserObject within c\n string Text = \"2\"\nend type\n";
    const auto filledBy = [](const std::string& add) {
        return "event c.Constructor ()\n integer i\n for i = 1 to 9\n  " + add + "\n end for\nend event\n";
    };
    const struct {
        std::string type, more, tells, does, told;
    } cases[] = {
        {"ListViewControl", filledBy("c.AddItem(\"item \" + String(i), 0)"),
         "string text\n c.GetItem(index, 1, text)\n main.Tag += Right(text, 1)\n"
         " c.SetItem(index, 1, \"read \" + text)",
         "c.InsertItem(1, \"new\", 0)", "22"},
        {"TreeViewControl", filledBy("c.InsertItemLast(0, \"item \" + String(i), 0)"),
         "TreeViewEntry entry\n c.GetItem(handle, entry)\n main.Tag += Right(entry.Label, 1)",
         "c.InsertItemFirst(0, \"new\", 0)", "222"},
        {"TabControl", pages, "main.Tag += String(index)", "c.one.Text = \"a long text\"", "222"},
        {"PushButton", "", "main.Tag += \"2\"", "c.X = c.X + 700", "2"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.type);
        const bool isTab = each.type == "TabControl", isView = each.type == "ListViewControl";
        const std::string told = " ()\n " + each.tells + "\nend event\n";
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\n integer Width = 4000\n integer Height = 1500\nend type\n"
              "type field from TextField within main\n integer Y = 1000\n integer TabOrder = 10\nend type\n"
              "type c from " +
                  each.type + " within main\n" + (isView ? " ListLook Look = LookList\n" : "") +
                  " integer Width = 600\n integer Height = 400\n integer TabOrder = 20\nend type\n" + each.more +
                  "event field.FocusLost ()\n " + each.does + "\nend event\nevent c.Clicked" + told +
                  (each.type != "PushButton" ? "event c.DoubleClicked" + told : "") +
                  "public function string Told ()\n return Tag\nend function\n"}});
        application.run({[&] {
            POINT second = isTab ? POINT{35, 8} : POINT{24, 24};
            ClientToScreen(application.window("c"), &second);
            for (int32_t i = 0; i < 2; ++i) {
                click(second);
                serveMessages();
            }
            EXPECT_EQ(application.call("main", "Told"), each.told);
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        }});
    }
}

// The button comes up over the box, or over the window that waits for it. Or the script yields.
TEST(ListTest, APressEndsWithTheBoxThatItsScriptShows) {
    for (const auto& [type, does] : {std::pair("HorizontalScrollBar", "Open(box)"),
                                     {"HorizontalTrackBar", "Open(box)"},
                                     {"HorizontalScrollBar", "Yield()"},
                                     {"HorizontalTrackBar", "Yield()"}}) {
        SCOPED_TRACE(std::string(type) + " " + does);
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"box.srw",
              "global type box from Window\n integer Y = 1000\n integer Width = 500\n integer Height = 300\n"
              " WindowType WindowType = WindowResponse\nend type\n"
              "event Open ()\n Timer(0.05, box)\nend event\nevent Timer ()\n Close(box)\nend event\n"},
             {"main.srw", std::string("global type main from Window\n integer Width = 2000\n integer Height = 1500\n"
                                      "end type\ntype c from ") +
                              type +
                              " within main\n integer Width = 1000\n integer Height = 90\nend type\n"
                              "event c.PageDown ()\n main.Tag += \"x\"\n " +
                              does +
                              "\nend event\n"
                              "public function string Told ()\n return Tag\nend function\n"}});
        application.run({[&] {
            POINT place{180, 12};
            ClientToScreen(application.window("c"), &place);
            click(place);
            serveMessages();
            testing_platform::setTicks(GetTickCount());
            testing_platform::advanceClock(1000);
            serveMessages();
            testing_platform::releaseClock();
            EXPECT_EQ(application.call("main", "Told"), "x");
            EXPECT_FALSE(GetCapture());
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        }});
    }
}

TEST(ListTest, LongItemsCanBeScrolledTo) {
    const std::string add = "c.AddItem(Fill(\"long \", 400))";
    for (const auto& [type, message] :
         {std::pair("TextList", LB_GETHORIZONTALEXTENT), std::pair("DropDownList", CB_GETHORIZONTALEXTENT)})
        expect(type, " boolean HScrollBar = TRUE\n", {{add, "1"}}, [&](Application& application) {
            if (message == CB_GETHORIZONTALEXTENT) SendMessageA(application.window("c"), CB_SHOWDROPDOWN, 1, 0);
            shotOf(application.window("main"));
            EXPECT_GT(SendMessageA(application.window("c"), message, 0, 0), 1000) << type;
        });
}

TEST(ListTest, ShowsFilesAndFolders) {
    const TemporaryFolder folder;
    CreateDirectoryA((folder.path() + "/old").c_str());
    const std::string pattern = "\"" + folder.path() + "/*.txt\"";
    expect("TextList", "",
           {{"c.DirList(" + pattern + ", 16, path)", "true"},
            {"return c.Text(1) + c.Text(2)", "[..][old]"},
            {"string s\n c.SelectItem(2)\n boolean b\n b = c.DirSelect(s)\n return s + String(b)", "old\\true"},
            {"c.DirList(\"/no/such/folder/*\", 16)", "false"}},
           [&](Application& application) {
               EXPECT_NE(application.text("path").find(folder.path().substr(5)), std::string::npos);
           });
}

TEST(ListTest, PicturesBelongToTheirItems) {
    const std::string add = "c.AddPicture(\"" TEST_DATA "/parcel.bmp\")";
    expect("PictureList", "",
           {{add, "1"},
            {add, "2"},
            {"return String(c.PictureWidth) + \" \" + String(c.PictureHeight)", "32 32"},   // that of the first one
            {"c.AddItem(\"one\", 2)", "1"},
            {"c.AddPicture(\"no such picture.bmp\")", "-1"},
            {"c.DeletePicture(3)", "-1"},
            {"c.DeletePicture(1)", "1"},
            {"c.DeletePictures()", "1"},
            {"c.DeletePictures()", "-1"}},
           [](Application& application) { EXPECT_EQ(SendMessageA(application.window("c"), LB_GETITEMDATA, 0, 0), 2); });
}

TEST(DropDownListTest, ItsFieldHasRoomForTheChosenPicture) {
    expect("PictureDropDownList", " boolean HScrollBar = TRUE\n",
           {{"c.AddPicture(\"" TEST_DATA "/parcel.bmp\") + c.AddItem(\"one\", 1)", "2"}}, [](Application& application) {
               shotOf(application.window("main"));
               EXPECT_EQ(SendMessageA(application.window("c"), CB_GETITEMHEIGHT, 0, 0), 32);
               EXPECT_EQ(SendMessageA(application.window("c"), CB_GETITEMHEIGHT, static_cast<uintptr_t>(-1), 0), 36);
           });
}

TEST(DropDownListTest, ItsFieldIsEdited) {
    expect("DropDownList", " boolean AllowEditing = TRUE\n",
           {{"c.AddItem(\"one\") + c.InsertItem(\"two\", 1)", "2"},
            {"c.SelectItem(2)", "2"},
            {"c.SelectText(2, 2)", "2"},
            {"return c.SelectedText() + String(c.SelectedStart()) + String(c.SelectedLength())", "ne22"},
            {"c.Copy()", "2"},
            {"c.ReplaceText(\"xyz\")", "3"},
            {"c.Paste()", "2"},
            {"c.SelectItem(\"nothing\", 0)", "0"},
            {"return String(c.DeleteItem(2)) + c.Text", "1oxyzne"}});
    expect(
        "DropDownList", " boolean AllowEditing = FALSE\n",
        {{"c.Clear()", "-1"},
         {"c.Position()", "-1"},
         {"c.AddItem(\"green\") + c.SelectItem(\"gr\", 0)", "2"},
         {"return c.Text", "green"},
         {"c.AddItem(\"gray\") + c.AddItem(\"gra\")", "5"},   // a stored value stays itself
         {"c.Text = \"gra\"\n string all = c.Text\n c.Text = \"gre\"\n return all + c.Text", "gragre"},
         {"c.Resize(500, 600)", "1"},
         {"c.Height", "600"},
         {"return String(c.Reset()) + c.Text", "1"},   // as it is seen
         {"c.Text = \"late\"\n c.AddItem(\"early\")\n c.AddItem(\"late\")\n c.SelectItem(\"none\", 0)\n return c.Text",
          "late"}});
}

TEST(FieldTest, TextIsSelectedAndReplaced) {
    expect("TextField", "",
           {{"c.ReplaceText(\"abcdef\")", "6"},
            {"c.SelectText(3, 2)", "2"},
            {"return c.SelectedText() + String(c.Position()) + String(c.SelectedLength())", "cd32"},
            {"c.SelectText(0, 3) + c.SelectText(0, 0) + c.SelectText(0, 1)", "0"},
            {"c.SelectText(5, 20)", "2"},
            {"c.Cut() + c.Paste()", "4"},
            {"c.CanUndo()", "true"},
            {"c.Undo()", "1"}});
}

TEST(FieldTest, LinesAreCountedFromOne) {
    expect("TextArea", "",
           {{"c.LineCount()", "0"},
            {"c.ReplaceText(\"one~r~nthree~r~n\")", "12"},
            {"c.LineCount()", "3"},
            {"c.SelectText(6, 3)", "3"},
            {"return c.TextLine() + String(c.LineLength()) + String(c.SelectedLine())", "three52"},
            {"return c.SelectedText()", "thr"},   // as before
            {"c.SelectText(13, 0)", "0"},
            {"return \"<\" + c.TextLine() + \">\"", "<>"}});
}

TEST(FieldTest, AMaskGivesValuesOfItsType) {
    expect("MaskedField", "",
           {{"c.SetMask(MaskDecimal, \"#,##0.00\")", "1"},
            {"return c.Mask", "#,##0.00"},
            {"decimal d\n integer i\n i = c.GetData(d)\n return String(i)", "1"},
            {"string s\n return String(c.GetData(s))", "-1"},
            {"integer i = 7\n return String(c.SetMask(MaskDate, \"dd.mm.yyyy\"))", "1"},
            {"decimal d = 7\n return String(c.GetData(d)) + String(d)", "-17"}});
}

TEST(FieldTest, RemembersTheModeOfItsInputMethod) {
    setInputMethod(true, "nihongo");
    expect("TextField", "",
           {{"c.SetIMEModeProp(5)", "1"},
            {"c.GetIMEModeProp()", "5"},
            {"IMEGetMode(Handle(c))", "5"},
            {"IMESetMode(Handle(c), 12)", "-1"},
            {"IMESetMode(Handle(c), 0)", "5"},
            {"IMEGetMode(Handle(c)) * 100 + c.GetIMEModeProp()", "500"},
            {"return IMEGetCompositionText(Handle(c))", "nihongo"}});
    setInputMethod(false);
}

TEST(FieldTest, EntersWithItsModeOfTheInputMethod) {
    for (const char* type : {"TextField", "TextArea", "MaskedField", "ListViewControl", "TreeViewControl"}) {
        SCOPED_TRACE(type);
        setInputMethod(true, "");
        expect(type, " integer InputMode = 5\n", {{"IMEGetMode(Handle(c))", "5"}});
    }
    setInputMethod(false);
}

TEST(BarTest, MovesByStepsAndOffsets) {
    expect("HorizontalProgressBar", "",
           {{"c.SetRange(0, 200) + c.OffsetPos(150) + c.StepIt()", "3"}, {"c.Maximum + c.Position", "360"}},
           [](Application& application) { EXPECT_EQ(SendMessageA(application.window("c"), PBM_GETPOS, 0, 0), 160); });
    expect("HorizontalTrackBar", "", {{"c.SetSelectionRange(20, 60)", "1"}},
           [](Application& application) { EXPECT_EQ(SendMessageA(application.window("c"), TBM_GETSELEND, 0, 0), 60); });
}

}   // namespace
