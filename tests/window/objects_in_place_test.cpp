// Documents and controls of other programs in windows, used by mouse and keys.

#include <array>
#include <filesystem>
#include <regex>

#include "../embedding/dial.h"
#include "../embedding/pad.h"
#include "class_fields.h"
#include "fixture.h"
#include "ole/controls/control.h"
#include "ole/dialogs/insert_object.h"
#include "toolkit/dialog.h"
#include "toolkit/input.h"
#include "toolkit/leaving.h"
#include "toolkit/sheets.h"
#include "window/embedding/ole_controls.h"
#include "window/windows/opening.h"
#include "window/windows/window_data.h"

namespace {

// Builds small script programs from source strings, runs them in Application, and uses their
// embedded documents and controls with mouse clicks and keys as a person would. The tests then
// check who has the focus, which menus the window shows and what the objects noted about
// themselves. The lambdas given to run are steps taken in order: input sent in one step is checked
// in a later one, when the program has had time to handle it. Scripts add to the global string
// story whatever happens to them, and a test reads it through the window's Story function. Pad,
// Knob and Dial are the objects under test, and their static newest and count tell about the
// living ones.
constexpr char application_source[] =
    "global type test from Application\nend type\nglobal variables\n string story\nend variables\n"
    "event Open ()\n Open(main)\nend event\n";

// Gives the source of one menu entry. The text is the name with an ampersand in front, so the
// entry File reads "&File", which is the form barOf returns. Lines passed in more are put before
// the end of the type and must bring their own line break.
std::string item(const std::string& name, const std::string& within, const std::string& more = "") {
    return "type " + name + " from Menu within " + within + "\n string Text = \"&" + name + "\"\n" + more +
           "end type\n";
}
// The two top entries differ in their merge place. While a pad is edited, File stays and Jobs
// gives way to the object's own menu, so the bar goes from "&File&Jobs" to "&File&Pad" and back.
const std::string bar = "global type bar from Menu\nend type\n" +
                        item("File", "bar", " MenuMerge MergePlace = MergeFile\n") + item("Save", "File") +
                        item("Jobs", "bar", " MenuMerge MergePlace = MergeOther\n") + item("Job", "Jobs");

// Controls are 400 wide, so positions at least 400 apart keep them from covering each other. The
// main window below uses steps of 500.
std::string place(int32_t x, int32_t order) {
    return " integer X = " + std::to_string(x) + "\n integer Y = 100\n integer Width = 400\n integer Height = 300\n" +
           " integer TabOrder = " + std::to_string(order) + "\n";
}
// Notes each change of focus with a sign before the name and a space behind it, so a visit to knob
// leaves "+knob -knob " and a doubled or missing event shows up in the comparison.
std::string noted(const std::string& name) {
    return "event " + name + ".FocusGained ()\n story += \"+" + name + " \"\nend event\nevent " + name +
           ".FocusLost ()\n story += \"-" + name + " \"\nend event\n";
}
// Tab order is before, pad, knob, after, with 10 to 40 as numbers. The pad and the knob start
// empty: Insert fills the pad and gives "0" on success, and insertKnob fills the other. Story
// clears what it returns, so each check sees just what happened since the last one.
const std::string window =
    "global type main from Window\n string MenuName = \"bar\"\n integer Width = 2500\n integer Height = 1500\nend "
    "type\n"
    "type before from TextField within main\n" +
    place(50, 10) + "end type\ntype pad from OleDocumentControl within main\n" + place(550, 20) +
    "end type\ntype knob from ActiveXControl within main\n" + place(1050, 30) +
    "end type\ntype after from TextField within main\n" + place(1550, 40) + "end type\n" + noted("knob") +
    "public function string Insert ()\n return string(pad.InsertClass(\"Sample.Pad\"))\nend function\n"
    "public function string Story ()\n string all = story\n story = \"\"\n return all\nend function\n";

// Adds the Dial control to what Pads provides. The class is registered when a test is set up and
// revoked when it ends, so each test starts with its own registration.
class ObjectsInPlace : public Pads {
protected:
    // Three registry entries lead from the name Sample.Dial to its class id, from there to the
    // type library's id, and from that to the file in the test's folder. The class object is
    // registered with COM directly, so a Dial is made inside this process.
    ObjectsInPlace() {
        const std::string dial = platform::idText(dial_class), library = platform::idText(dial_functions);
        enter("Sample.Dial\\CLSID", dial);
        enter("CLSID\\" + dial + "\\TypeLib", library);
        enter("TypeLib\\" + library + "\\1.0\\0\\win32", folder() + "/dial.tlb");
        platform::TypeLibrary description = Dial::description();
        // The saved library must carry the same id as the registry key that leads to it.
        description.id = dial_functions;
        EXPECT_EQ(platform::saveTypeLibrary(description, folder() + "/dial.tlb"), S_OK);
        platform::Counted<IUnknown> factory;
        automation::giveFactory<Dial>(IID_IUnknown, reinterpret_cast<void**>(factory.out()));
        // COM keeps its own reference to the factory, so the local one may go at the end of the
        // constructor.
        EXPECT_EQ(CoRegisterClassObject(dial_class, factory.get(), &dial_), S_OK);
    }
    // A Dial still alive after its test makes that test fail here.
    ~ObjectsInPlace() override {
        CoRevokeClassObject(dial_);
        EXPECT_EQ(Dial::count, 0);
    }
    // Joins the texts of the top entries without a separator; the ampersands show where each
    // begins. Without a menu the count is -1, the loop doesn't run and the result is empty.
    static std::string barOf(HWND window) {
        std::string texts;
        char text[40] = "";
        const HMENU menu = GetMenu(window);
        for (int32_t i = 0; i < GetMenuItemCount(menu); ++i) {
            GetMenuStringA(menu, static_cast<uint32_t>(i), text, sizeof text, MF_BYPOSITION);
            texts += text;
        }
        return texts;
    }
    // Fills in by hand what the insert dialog would have returned, so no dialog has to be worked.
    // It needs a running application with the window open. A failing ASSERT_EQ leaves only this
    // function, not the test that called it.
    static void insertKnob(Application& application, const std::string& name = "knob") {
        KZROI_OLEUIINSERTOBJECT chosen;
        chosen.isControl = true;
        chosen.isNew = false;
        chosen.classId = knob_class;
        KZROICONTROL* const control = ole::controlOf(application.session(), application.control(name)->instance);
        ASSERT_EQ(KZROI_ControlInsertFromDialogResult(control, &chosen, 0), 0);
    }
    // The two clicks count as a double click, which opens a document in its place and runs a
    // DoubleClicked script.
    static void clickTwice(HWND window) {
        clickOn(window);
        clickOn(window);
    }

private:
    // The cookie from CoRegisterClassObject, needed to revoke the class.
    uint32_t dial_ = 0;
};

// Follows one document through opening, typing, a change of active window, leaving by a click on
// another control and on the bare window, and a refused close. At each turn the menu bar and the
// focus have to change together.
TEST_F(ObjectsInPlace, ADocumentIsEditedWithItsMenu) {
    Application application({{"test.sra", application_source}, {"bar.srm", bar}, {"main.srw", window}});
    const auto main = [&] { return application.window("main"); };
    application.run({
        [&] {
            EXPECT_EQ(application.call("main", "Insert"), "0");
            clickTwice(application.window("pad"));
            // Double clicking again must not end the editing that the first double click began;
            // the next step still expects an active object.
            clickTwice(application.window("pad"));
        },
        [&] {
            ASSERT_TRUE(Pad::newest && Pad::newest->isUiActive);
            EXPECT_EQ(barOf(main()), "&File&Pad");
            EXPECT_EQ(GetFocus(), Pad::newest->window);
            typeText("a1");
            // F2 makes no character, so it reaches the object only if key messages are passed on
            // as well as text. The pad writes it down as "<F2>".
            typeKey(0x71);
        },
        [&] {
            EXPECT_EQ(Pad::newest->text, "a1<F2>");
            const HWND other =
                CreateWindowExA(0, "static", "", WS_POPUP | WS_VISIBLE, 0, 0, 9, 9, 0, 0, nullptr, nullptr);
            // Another top window takes the activation and with it the focus. When main is active
            // again, the focus has to return to the object's window and not to the pad control
            // around it.
            SetActiveWindow(other);
            EXPECT_NE(GetFocus(), Pad::newest->window);
            SetActiveWindow(main());   // the person goes on typing
            EXPECT_EQ(GetFocus(), Pad::newest->window);
            DestroyWindow(other);
            clickOn(application.window("after"));
        },
        [&] {
            EXPECT_FALSE(Pad::newest && Pad::newest->isUiActive);
            EXPECT_EQ(barOf(main()), "&File&Jobs");
            EXPECT_EQ(GetFocus(), application.window("after"));
            clickTwice(application.window("pad"));
        },
        [&] {
            // The object was left and opened again, so the text shows that its content outlived
            // the editing.
            EXPECT_EQ(Pad::newest->text, "a1<F2>");
            EXPECT_EQ(barOf(main()), "&File&Pad");
            // In script units the window is 1500 high, so its middle is near 750, while the
            // controls end at 100 + 300 = 400. The click therefore meets no control, and the focus
            // stays with the pad control.
            click({middleOf(main()).x, middleOf(main()).y + 100});   // on the window itself
        },
        [&] {
            EXPECT_EQ(barOf(main()), "&File&Jobs");
            EXPECT_EQ(GetFocus(), application.window("pad"));
            clickTwice(application.window("pad"));
        },
        [&] {   // an object that has something to finish
            Pad::newest->refuses = true;
            // The message is sent and not posted, so the close has been answered when the next
            // line looks for the window.
            SendMessageA(main(), WM_CLOSE, 0, 0);
            ASSERT_TRUE(IsWindow(main()));
            Pad::newest->refuses = false;
        },
    });
}

// By whatever way it is left, its menus go with the keys. What is typed next neither changes it nor presses a button.
TEST_F(ObjectsInPlace, ADocumentHasTheKeysAsLongAsItIsEdited) {
    // The button's access key is the letter a, the one typed after the document is left. If that
    // key were taken for the access key, story would hold "saved".
    const std::string save =
        "type save from PushButton within main\n string Text = \"Save &all\"\n integer X = 50\n integer Y = 500\n"
        "end type\nevent save.Clicked ()\n story += \"saved\"\nend event\n"
        "public function string GoOn ()\n after.SetFocus()\n return \"\"\nend function\n";
    Application application({{"test.sra", application_source}, {"bar.srm", bar}, {"main.srw", window + save}});
    const auto main = [&] { return application.window("main"); };
    const auto isEdited = [] { return Pad::newest && Pad::newest->window; };
    application.run({
        [&] {
            EXPECT_EQ(application.call("main", "Insert"), "0");
            clickTwice(application.window("pad"));
        },
        [&] {
            ASSERT_TRUE(isEdited());
            // SetFocus in a script ends the editing before the call returns, so the checks follow
            // in the same step.
            application.call("main", "GoOn");
            EXPECT_FALSE(isEdited());
            EXPECT_EQ(barOf(main()), "&File&Jobs");
            EXPECT_EQ(GetFocus(), application.window("after"));
            clickTwice(application.window("pad"));
        },
        [&] {
            ASSERT_TRUE(isEdited());
            // Here the object itself ends its editing. No other control was chosen, so the focus
            // goes to the pad control that holds it.
            Pad::newest->UIDeactivate();   // as at Escape
            EXPECT_FALSE(isEdited());
            EXPECT_EQ(barOf(main()), "&File&Jobs");
            EXPECT_EQ(GetFocus(), application.window("pad"));
            typeText("a");
        },
        [&] {
            EXPECT_EQ(application.call("main", "Story"), "");
            SendMessageA(main(), WM_CLOSE, 0, 0);
        },
    });
}

// The window has no menu of its own, so the document's bar goes and everything moves up.
TEST_F(ObjectsInPlace, TheClickByWhichADocumentIsLeftMeetsItsButton) {
    std::string plain = window;
    // Takes out the whole line with its line break. The - 1 leaves out the null character that
    // sizeof counts in a literal.
    plain.erase(plain.find(" string MenuName"), sizeof " string MenuName = \"bar\"\n" - 1);
    const std::string save =
        "type save from PushButton within main\n integer X = 50\n integer Y = 500\n integer Width = 300\n"
        " integer Height = 60\nend type\nevent save.Clicked ()\n story += \"saved\"\nend event\n";
    Application application({{"test.sra", application_source}, {"main.srw", plain + save}});
    const auto main = [&] { return application.window("main"); };
    const auto button = [&] { return middleOf(application.window("save")); };
    POINT before{}, place{};
    // Shared by both waiting steps, so together they repeat fewer than 1000 times and can't go on
    // forever.
    int32_t looks = 0;
    std::string story;
    application.run({
        [&] {
            EXPECT_EQ(application.call("main", "Insert"), "0");
            before = button();
            clickTwice(application.window("pad"));
        },
        [&] {
            EXPECT_EQ(barOf(main()), "&Pad");
            place = button();
            // The object's bar pushes the controls down, but perhaps not at once. The step is
            // repeated until the button has moved, so that the click aims at its place under the
            // bar.
            if (place.y == before.y && ++looks < 1000) return application.again();
            click(place);
        },
        [&] {
            // Story empties itself with each call and this step may run many times, so the parts
            // are collected.
            story += application.call("main", "Story");
            // Waits for the bar to go and the button to move back up. The click was aimed at the
            // lower place and still has to press it exactly once.
            if (button().y == place.y && ++looks < 1000) return application.again();
            EXPECT_EQ(story, "saved");
            EXPECT_FALSE(GetMenu(main()));
            EXPECT_EQ(button().y, before.y);
            SendMessageA(main(), WM_CLOSE, 0, 0);
        },
    });
}

// Compares the colour in the middle of the pad before, with and after a document: what Clear
// leaves must look like a place that never had one. Each colour is read a step after the change,
// when the window has been painted.
TEST_F(ObjectsInPlace, EmptiedPlacesAreEmpty) {
    Application application(
        {{"test.sra", application_source},
         {"bar.srm", bar},
         {"main.srw",
          window +
              "public function string Empty ()\n return string(pad.Clear()) + string(pad.Activate(VerbInPlace))\nend "
              "function\n"}});
    const auto color = [&] {
        const HWND main = application.window("main");
        // The middle comes in screen coordinates, while the picture of the window is addressed
        // from its client area.
        POINT middle = middleOf(application.window("pad"));
        ScreenToClient(main, &middle);
        return shotOf(main).at(middle.x, middle.y);
    };
    uint32_t before = 0;
    application.run({
        [&] {
            before = color();
            EXPECT_EQ(application.call("main", "Insert"), "0");
        },
        [&] {
            EXPECT_EQ(color(), 0xFF0000u);
            // Two results in a row: 0 from Clear and -9 from Activate, which finds nothing to
            // activate.
            EXPECT_EQ(application.call("main", "Empty"), "0-9");
        },
        [&] {
            EXPECT_EQ(color(), before);
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

// Scripts save a document and open it again. A file that isn't there leaves it alone.
TEST_F(ObjectsInPlace, ScriptsKeepDocuments) {
    const std::string file = "\"" + folder() + "/kept.pad\"";
    const std::string functions = "public function string Keep ()\n return string(pad.SaveAs(" + file +
                                  ")) + string(pad.Clear()) + string(pad.Save())"
                                  " + string(pad.Open(" +
                                  file +
                                  ")) + string(pad.InsertFile(\"/nothing\")) + pad.ClassShortName\nend function\n"
                                  "event pad.DoubleClicked ()\n story += \"opened \"\nend event\n";
    Application application({{"test.sra", application_source}, {"bar.srm", bar}, {"main.srw", window + functions}});
    application.run({
        [&] {
            EXPECT_EQ(application.call("main", "Insert"), "0");
            // Changes the running object directly, so the file can be told from a newly made
            // document.
            Pad::newest->text = "kept";
            // The results in order: 0 for SaveAs, Clear, Save and Open, then -1 for InsertFile
            // with a missing file. The class name at the end shows that the opened document is
            // still there after that failure.
            EXPECT_EQ(application.call("main", "Keep"), "0000-1Sample.Pad");
            EXPECT_EQ(Pad::count, 0);   // it shows its picture
            // No pad is running now, so this has to start one from the kept data. The control's
            // DoubleClicked script runs too.
            clickTwice(application.window("pad"));
        },
        [&] {
            ASSERT_TRUE(Pad::newest);
            EXPECT_EQ(Pad::newest->text, "kept");
            EXPECT_EQ(application.call("main", "Story"), "opened ");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

// The page gets the document itself, not what the screen has of it.
TEST_F(ObjectsInPlace, DocumentsArePrintedWithTheirWindow) {
    // Whatever is looked up or written under the home directory during printing stays in the
    // test's folder.
    setenv("HOME", folder().c_str(), 1);
    const std::string print =
        "public function string Print ()\n long job\n job = PrintOpen(\"pad\")\n integer done = this.Print(job, 500, "
        "500)\n"
        " return string(done + PrintClose(job))\nend function\n";
    Application application({{"test.sra", application_source}, {"bar.srm", bar}, {"main.srw", window + print}});
    application.run({[&] {
        EXPECT_EQ(application.call("main", "Insert"), "0");
        // The sum of what Print and PrintClose return.
        EXPECT_EQ(application.call("main", "Print"), "2");
        EXPECT_TRUE(Pad::newest->isPrinted);
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

// In a frame the sheet's document has the frame's menu bar, as long as the sheet is active. When its program dies, all is as before.
TEST_F(ObjectsInPlace, SheetsShareTheFramesMenu) {
    const std::string types =
        "type pad from OleDocumentControl within sheet\n" + place(100, 10) +
        "end type\npublic function string Insert ()\n return string(pad.InsertClass(\"Sample.Pad\"))\nend function\n";
    // The menu bar belongs to the frame alone; neither sheet names one. The sheet with the pad is
    // opened last, and the other one is there to take the activation away from it.
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nevent Open ()\n Open(main)\n OpenSheet(other, main)\n"
          " OpenSheet(sheet, main)\nend event\n"},
         {"bar.srm", bar},
         {"main.srw",
          "global type main from Window\n WindowType WindowType = WindowFrame\n string MenuName = \"bar\"\n"
          "end type\ntype area from SheetArea within main\nend type\n"},
         {"other.srw", "global type other from Window\nend type\n"},
         {"sheet.srw", "global type sheet from Window\nend type\n" + types}});
    const auto main = [&] { return application.window("main"); };
    // Sheets are activated through the sheet area, the window in the frame that handles
    // WM_MDIACTIVATE.
    const auto activate = [&](const char* sheet) {
        SendMessageA(GetDlgItem(main(), sheet_area_id), WM_MDIACTIVATE, application.window(sheet), 0);
    };
    application.run({
        [&] {
            EXPECT_EQ(application.call("sheet", "Insert"), "0");
            activate("sheet");
            clickTwice(application.window("pad"));
        },
        [&] {
            EXPECT_EQ(barOf(main()), "&File&Pad");
            activate("other");
        },
        [&] {
            EXPECT_EQ(barOf(main()), "&File&Jobs");
            activate("sheet");
        },
        [&] {
            EXPECT_EQ(barOf(main()), "&File&Pad");
            // Coming back to the sheet restores the menus, the active state and the focus without
            // another click on the document.
            ASSERT_TRUE(Pad::newest->isUiActive);
            EXPECT_EQ(GetFocus(), Pad::newest->window);
            Pad::newest->die();
        },
        [&] {
            EXPECT_EQ(barOf(main()), "&File&Jobs");
            clickTwice(application.window("pad"));   // it can be used again
        },
        [&] {
            EXPECT_EQ(barOf(main()), "&File&Pad");
            SendMessageA(main(), WM_CLOSE, 0, 0);
        },
    });
}

// Goes into and out of the knob by Tab, by mouse and by an access key. Each way must give one
// FocusGained and one FocusLost and keep the object's active state in step with the focus.
TEST_F(ObjectsInPlace, TabGoesThroughControls) {
    Application application(
        {{"test.sra", application_source},
         {"bar.srm", bar},
         {"main.srw", window + "type save from PushButton within main\n string Text = \"&Save\"\nend type\n"
                               "event save.Clicked ()\n story += \"saved\"\nend event\n"}});
    const auto story = [&] { return application.call("main", "Story"); };
    application.run({
        [&] {
            insertKnob(application);
            ASSERT_TRUE(Knob::newest && Knob::newest->window);
            SetFocus(application.window("pad"));
            typeKey(VK_TAB);
        },
        [&] {
            EXPECT_EQ(story(), "+knob ");
            EXPECT_EQ(GetFocus(), Knob::newest->window);
            EXPECT_TRUE(Knob::newest->isUiActive);
            // The digit belongs to the knob and the Tab to the window: the text must be "7" alone,
            // and the focus moves from tab order 30 to 40.
            typeText("7");
            typeKey(VK_TAB);
        },
        [&] {
            EXPECT_EQ(story(), "-knob ");
            EXPECT_EQ(GetFocus(), application.window("after"));
            EXPECT_FALSE(Knob::newest->isUiActive);
            EXPECT_EQ(Knob::newest->text, "7");
            clickOn(Knob::newest->window);
        },
        [&] {
            EXPECT_EQ(story(), "+knob ");
            // Alt+S is the access key of the button while the knob has the focus. The knob has to
            // lose it before the button's script runs, hence "-knob saved" in that order.
            pressKey(VK_MENU);
            pressKey('S', "s");
            releaseKey('S');
            releaseKey(VK_MENU);
        },
        [&] {
            EXPECT_EQ(story(), "-knob saved");
            EXPECT_FALSE(Knob::newest->isUiActive);
            // Both clicks are sent in one step, so the knob is left again right after it was
            // entered. Neither event may be lost or come twice.
            clickOn(Knob::newest->window);
            clickOn(application.window("before"));
        },
        [&] {
            EXPECT_EQ(story(), "+knob -knob ");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

// Tab led out of a list of rows when a calendar came next: what was typed then went into another field.
TEST_F(ObjectsInPlace, LeaveOthersTheirKeys) {
    // The @ stands for a control's name and is replaced when the Open script is put together. The
    // list entries begin with 1 and 3, the characters typed before and after each key, so a
    // selection in a list can show where these went.
    const std::string rows =
                          "@.Create(\"rowscape(processing=grid) column(name=a width=100) column(name=b width=60)\")\n"
                          " @.InsertRow(0)\n @.InsertRow(0)\n ",
                      form = std::regex_replace(rows, std::regex("grid"), "form"),
                      names = "@.AddItem(\"1st\")\n @.AddItem(\"3rd\")\n ";
    const struct {
        std::string name, type, fill = "";
    } controls[] = {{"grid", "Rowscape", rows},      {"form", "Rowscape", form},
                    {"line", "TextField"},           {"number", "MaskedField"},
                    {"notes", "TextArea"},           {"letter", "RichTextControl"},
                    {"names", "TextList", names},    {"choice", "DropDownList", names},
                    {"tree", "TreeViewControl"},     {"tabs", "TabControl"},
                    {"picture", "PicturePushButton"}};
    // A held of 0 means no second key. Return can press the default button, and Alt+K is its
    // access key.
    constexpr struct {
        int32_t key, held = 0;
    } keys[] = {
        {VK_TAB},  {VK_TAB, VK_SHIFT}, {VK_TAB, VK_CONTROL}, {VK_RETURN},    {VK_ESCAPE},       {VK_LEFT},
        {VK_DOWN}, {VK_HOME},          {VK_DELETE},          {'K', VK_MENU}, {'A', VK_CONTROL}, {'Z', VK_CONTROL}};
    // All keys are tried within a single step, so the waiting messages have to be handled here
    // before the result is read.
    const auto serve = [] {
        MSG message;
        while (PeekMessageA(&message, 0, 0, 0, PM_REMOVE)) platform::handOver(message);
    };
    // Who has the keys after each one, with what text, and whether the button was pressed. Each control has one of `type` behind it.
    const auto use = [&](const std::string& type) {
        std::string types, fill;
        int32_t order = 0;
        for (const auto& [name, own, script] : controls) {
            // Each control gets a multiple of 10 and the one behind it 5 more: 10 and 15, then 20
            // and 25. The eleventh pair is at 45 * 110 = 4950 and ends at 5350, within the width
            // of 6000. Both of a pair have the same position, which doesn't matter as no mouse is
            // used.
            order += 10;
            types += "type " + name + " from " + own + " within main\n" + place(45 * order, order) +
                     "end type\ntype after_" + name + " from " + type + " within main\n" +
                     place(45 * order, order + 5) + "end type\n";
            fill += std::regex_replace(script, std::regex("@"), name);
        }
        Application application(
            {{"test.sra", application_source},
             {"main.srw",
              "global type main from Window\n integer Width = 6000\nend type\n" + types +
                  "type keep from PushButton within main\n string Text = \"&Keep\"\n boolean DefaultButton = "
                  "true\nend type\nevent keep.Clicked ()\n story += \"kept\"\nend event\nevent Open ()\n " +
                  fill +
                  "\nend event\npublic function string Story ()\n string all = story\n story = \"\"\n "
                  "return all\nend function\n"}});
        std::vector<std::string> seen;
        application.run({[&] {
            for (const auto& control : controls)
                if (type == "ActiveXControl") insertKnob(application, "after_" + control.name);
            for (const auto& control : controls)
                for (const auto& [key, held] : keys) {
                    // Each key starts from the control itself, wherever the last one led. Typed
                    // text does pile up, but in the same order in both runs, so they stay
                    // comparable.
                    SetFocus(application.window(control.name));
                    typeText("1");
                    if (held) pressKey(held);
                    // Alt+K needs its character as well as its key code; the other keys are
                    // pressed without one.
                    pressKey(key, key == 'K' ? "k" : "");
                    releaseKey(key);
                    if (held) releaseKey(held);
                    typeText("3");
                    serve();
                    std::string now = control.name + " " + std::to_string(held) + "+" + std::to_string(key) + ": " +
                                      application.call("main", "Story");
                    for (const auto& each : controls) {
                        if (hasFocus(application.window(each.name))) now += each.name + Application::textOf(GetFocus());
                        if (hasFocus(application.window("after_" + each.name))) now += "after " + each.name;
                    }
                    seen.push_back(now);
                }
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        }});
        return seen;
    };
    // The run with buttons is the measure: a foreign control behind a field may not change what
    // any key does there. A new control or key thus needs no expected results written down.
    const std::vector<std::string> expected = use("PushButton"), seen = use("ActiveXControl");
    // 11 controls with 12 keys make 132 lines. Without this check, an empty result would pass the
    // loop below.
    ASSERT_EQ(seen.size(), std::size(controls) * std::size(keys));
    for (size_t i = 0; i < seen.size(); ++i) EXPECT_EQ(seen[i], expected[i]);
}

// A calendar beside a list would show another day, and its script read the list again, over the date that was refused.
TEST_F(ObjectsInPlace, AClickCountsWhenWhatIsTypedElsewhereWasTaken) {
    Application application({{"test.sra", application_source},
                             {"bar.srm", bar},
                             {"main.srw", window + "event knob.Clicked ()\n story += \"clicked \"\nend event\n"}});
    // Static, because the window procedure below can't capture anything and still has to see it.
    static bool isRefused;
    // Set apart from the declaration: a static is initialised just once, and the test leaves it
    // false, which would spoil a repeated run in the same process.
    isRefused = true;
    application.run({
        [&] {
            insertKnob(application);
            static WNDPROC before;
            const HWND field = application.window("before");
            // Puts a procedure in front of the field's own, which refuses to give up what was
            // typed as long as isRefused is set. Everything else goes on to the procedure that was
            // there before.
            before = reinterpret_cast<WNDPROC>(
                SetWindowLongA(field, GWL_WNDPROC,
                               reinterpret_cast<intptr_t>(
                                   +[](HWND window, uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
                                       if (message == platform::message_take_over) return isRefused;
                                       return CallWindowProcA(before, window, message, word, value);
                                   })));
            // Marks the field as one to be asked before the focus leaves it.
            platform::askBeforeLeaving(field);
            SetFocus(field);
            clickOn(Knob::newest->window);
        },
        [&] {
            // The refused click must leave no trace: no focus event, nothing counted in the knob,
            // and the focus still in the field.
            EXPECT_EQ(application.call("main", "Story"), "");
            EXPECT_EQ(Knob::newest->clicks, 0);
            EXPECT_EQ(GetFocus(), application.window("before"));
            isRefused = false;
            clickOn(Knob::newest->window);
        },
        [&] {
            EXPECT_EQ(application.call("main", "Story"), "+knob clicked ");
            // The knob counts 2 for the one click that was let through, while the script's Clicked
            // runs once.
            EXPECT_EQ(Knob::newest->clicks, 2);
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

// A window's source names a file beside it and a class: the build stores both objects, and knows the control's events.
TEST_F(ObjectsInPlace, ComeFromTheWindowsSource) {
    // The event script is a parameter, so the same window can be built once with a right event
    // name and once with a wrong one.
    const auto source = [](const std::string& event) -> Compiled::Sources {
        return {{"test.sra", application_source},
                {"bar.srm", bar},
                {"main.srw",
                 "global type main from Window\n integer Width = 2500\n integer Height = 1500\nend type\n"
                 "type first from OleDocumentControl within main\n string ClassName = \"Sample.Pad\"\n" +
                     place(50, 10) +
                     "end type\ntype dial from ActiveXControl within main\n string ClassName = \"Sample.Dial\"\n" +
                     place(550, 20) + "end type\n" + event +
                     "public function string Name ()\n return first.ClassLongName + first.DataEntry + "
                     "string(dial.DataIndex)\nend function\n"
                     "public function string Story ()\n return story\nend function\n"}};
    };
    Application application(
        source("event dial.Turned (long value, string text)\n story += text + string(value)\nend event\n"));
    application.run({
        [&] {
            // Three values in a row: the class name Sample.Pad, the entry main.bin and the dial's
            // index 1.
            EXPECT_EQ(application.call("main", "Name"), "Sample.Padmain.bin1");
            ASSERT_TRUE(Dial::newest);
            // COM passes arguments last one first, so the text comes before the number although
            // the script declares value and then text. The script puts them together as "to 7".
            VARIANT arguments[2] = {};
            arguments[0].type = VT_BSTR, arguments[0].text = SysAllocString(u"to ");
            arguments[1].type = VT_I4, arguments[1].int32 = 7;
            EXPECT_EQ(Dial::newest->fire(2, arguments), S_OK);
            SysFreeString(arguments[0].text);
            EXPECT_EQ(application.call("main", "Story"), "to 7");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
    // A misspelt event is reported when the program is built, not first when the control fires it.
    EXPECT_NE(Compiled(source("event dial.Turnd ()\nend event\n")).messages.find("here is no event Turnd"),
              std::string::npos);
}

// As many windows as a long day needs: each has a document and a control.
TEST_F(ObjectsInPlace, LeaveNothingWithTheirWindow) {
    // Each round opens a window, activates its document, lets messages be handled, and closes it.
    // The counter is one past the limit after the loop, so 2 rounds return "3" and 30 return "31".
    const std::string many =
        "public function string Use (long windows)\n long i\n for i = 1 to windows\n  Open(other)\n"
        "  other.pad.Activate(VerbInPlace)\n  Yield()\n  Close(other)\n  Yield()\n end for\n"
        " return string(i)\nend function\n"
        "public function string Few ()\n return Use(2)\nend function\n"
        "public function string Many ()\n return Use(30)\nend function\n";
    Application application({{"test.sra", application_source},
                             {"bar.srm", bar},
                             {"main.srw", "global type main from Window\nend type\n" + many},
                             {"other.srw",
                              "global type other from Window\n integer Width = 2500\n integer Height = 1500\n"
                              "end type\ntype pad from OleDocumentControl within other\n string ClassName = "
                              "\"Sample.Pad\"\n" +
                                  place(50, 10) +
                                  "end type\ntype dial from ActiveXControl within other\n"
                                  " string ClassName = \"Sample.Dial\"\n" +
                                  place(550, 20) + "end type\n"}});
    const auto left = [] {
        const auto [windows, contexts, objects, menus] = testing_platform::liveCounts();
        // Counts the open file descriptors of the process. The one used for reading the directory
        // is included each time, so it doesn't disturb the comparison.
        const auto files = std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
        return std::array<int64_t, 7>{windows, menus, contexts, objects, files, Pad::count, Dial::count};
    };
    application.run({[&] {
        EXPECT_EQ(application.call("main", "Few"), "3");   // what is made once is there now
        const auto before = left();
        EXPECT_EQ(application.call("main", "Many"), "31");
        // One thing left behind by each window would make a difference of 30 here. Comparing all
        // seven counts at once also shows which kind it was.
        EXPECT_EQ(left(), before);
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

}   // namespace
