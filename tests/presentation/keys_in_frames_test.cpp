// Who has the keys in a frame with a list and a field of its own beside its sheets.

#include "person.h"
#include "toolkit/user/box_window.h"

namespace {

// Checks which window inside a frame holds the focus after boxes, timers and sheets have come and
// gone. The scripts below give the frame a list and a field at the left and its sheets the space
// beside them; their functions do what a timer might do. The test turns a table of cases into one
// long row of steps for a single application, so the cases share their sheets and depend on their
// order: "one" stays open until the case that closes it, while "two" comes and goes in several.
const char desk[] = R"script(
type list from Rowscape within desk
   integer Width = 800
   integer Height = 400
end type
type field from TextField within desk
   integer Y = 500
   integer Width = 800
end type
event list.Constructor ()
   Create("rowscape(processing=grid) column(name=n type=long)")
   InsertRow(0)
end event
event Resize ()
   sheet_area.Move(1000, 0)
   sheet_area.Resize(2900, 1800)
end event
event Open ()
   OpenSheet(one, this, 0, SheetOriginal)
end event
event Timer ()
   MessageBox("", "")
end event
public function string Read ()
   list.Reset()
   list.InsertRow(0)
   return ""
end function
public function string Change ()
   field.Border = not field.Border
   return ""
end function
public function string Open_two ()
   OpenSheet(two, this, 0, SheetOriginal)
   return ""
end function
public function string Close_two ()
   Close(two)
   return ""
end function
)script";

// For "one" this yields the window one and its field in_one, the names by which the cases ask for
// the focus.
std::string sheet(const std::string& name) {
    return "global type " + name + " from Window\n integer Width = 1000\n integer Height = 600\nend type\ntype in_" +
           name + " from TextField within " + name + "\n integer Width = 400\nend type\n";
}

TEST(KeysInAFrame, AreWhereSomebodyHasChosenToBe) {
    for (const std::string menu : {"", " string MenuName = \"bar\"\n"}) {   // with one they come a little later
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(desk)\nend event\n"},
             {"bar.srm", "global type bar from Menu\nend type\n"},
             {"one.srw", sheet("one")},
             {"two.srw", sheet("two")},
             {"desk.srw",
              "global type desk from Window\n WindowType WindowType = WindowFrame\n integer Width = 4000\n"
              " integer Height = 2000\n" +
                  menu + "end type" + desk}});
        // The guard lives for the length of the call, so the script runs as a timer's and not as
        // something the person has done.
        const auto timer = [&](const char* function) {
            return [&, function] {
                const platform::Unprompted unprompted(true);
                application.call("desk", function);
            };
        };
        // Posted, since a message that was sent would come back only after the box is answered,
        // and a later step has to answer it.
        const auto warn = [&] { PostMessageA(application.window("desk"), WM_TIMER, 1, 0); };
        // Enter without a box would go into the field with the focus, so the step is asked for
        // again until a box is seen.
        const auto answer = [&] { platform::isBoxSeen() ? rest(), typeKey(VK_RETURN) : application.again(); };
        // Places count from the client area of the sheet, so -10 lies above it, on the title.
        const auto pressOn = [&](int32_t x, int32_t y) {
            return [&, x, y] {
                POINT place{x, y};
                ClientToScreen(application.window("one"), &place);
                rest();
                click(place);
            };
        };
        const auto withControl = [](int32_t key) {
            return [key] {
                pressKey(VK_CONTROL);
                typeKey(key);
                releaseKey(VK_CONTROL);
            };
        };
        const auto typeWrong = [] { typeText("4x"); };
        constexpr int32_t f4 = VK_F1 + 3, f6 = VK_F1 + 5;
        const struct {
            const char *happens, *from;
            Application::Steps steps;
            const char* now;
        } cases[] = {
            {"a refusal", "list", {typeWrong, [] { typeKey(VK_RETURN); }, answer}, "list"},
            {"a box, and rows are read meanwhile", "list", {warn, [] {}, timer("Read"), answer}, "list"},
            {"a box, and the field is made anew meanwhile", "field", {warn, [] {}, timer("Change"), answer}, "field"},
            {"a press on the title of the sheet", "field", {pressOn(50, -10)}, "in_one"},
            {"a press on an empty place there", "field", {pressOn(200, 100)}, "in_one"},
            {"Ctrl+F6 with one sheet", "field", {withControl(f6)}, "in_one"},
            {"a timer's sheet comes and goes",
             "list",
             {typeWrong, timer("Open_two"), [] {}, timer("Close_two")},
             "list"},
            {"the field is made anew behind a timer's sheet, which he closes",
             "field",
             {timer("Open_two"), timer("Change"), withControl(f4)},
             "field"},
            {"the sheet closes", "list", {withControl(f4)}, "list"},
            {"the last one closes, in which he is", "list", {timer("Open_two"), withControl(f4)}, "list"},
        };
        Application::Steps steps{[] {}};
        for (const auto& each : cases) {
            // The name each refers into cases, which outlives the run, so steps that run after
            // this loop may still use it.
            steps.push_back([&] { SetFocus(application.window(each.from)); });
            steps.insert(steps.end(), each.steps.begin(), each.steps.end());
            steps.insert(steps.end(), 2, [] {});
            steps.push_back([&] {
                const HWND wanted = application.window(each.now);
                EXPECT_TRUE(GetFocus() == wanted || IsChild(wanted, GetFocus())) << each.happens << menu;
                // Takes back a half typed 4x, which would otherwise be refused in the next case.
                typeKey(VK_ESCAPE);
            });
        }
        steps.push_back([&] { SendMessageA(application.window("desk"), WM_CLOSE, 0, 0); });
        testing_platform::showBoxes(true);
        application.run(steps);
        testing_platform::showBoxes(false);
        // One refusal and the two boxes of the timer make 3.
        EXPECT_EQ(testing_platform::takeBoxes().size(), 3u);   // what was half typed when a sheet came wasn't refused
    }
}

}   // namespace
