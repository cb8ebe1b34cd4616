// Lists that are filled anew while somebody uses them: by a timer's script, and by one that he has called.

#include "controls/views/list_view.h"
#include "controls/views/tree_view.h"
#include "fixture.h"
#include "platform/testing.h"
#include "toolkit/input.h"
#include "toolkit/message.h"

namespace {

using Step = std::function<void(HWND control)>;
constexpr int32_t f4 = VK_F1 + 3;

Step press(std::initializer_list<int32_t> keys) {
    return [keys = std::vector(keys)](HWND) {
        for (const int32_t key : keys) typeKey(key);
    };
}
Step type(const char* text) {
    return [text](HWND) { typeText(text); };
}

struct Kind {
    std::string control, clear, add, more = "";   // `more`: functions
};
const Kind drop_down{"DropDownList within main", "c.Reset()", "c.AddItem(name)"},
    editable{drop_down.control + "\n boolean AllowEditing = true", drop_down.clear, drop_down.add},
    list{"TextList within main\n boolean VScrollBar = true", drop_down.clear, drop_down.add},
    several{list.control + "\n boolean MultipleSelection = true", list.clear, list.add,
            "public function string Chosen ()\n string all\n long i\n for i = 1 to c.TotalItems()\n"
            "  if c.State(i) = 1 then all += c.Text(i) + \" \"\n end for\n return all\nend function\n"},
    view{
        "ListViewControl within main\n ListLook Look = LookReport\n boolean CheckBoxes = true\n"
        " boolean EditLabels = true",
        "if c.TotalColumns() < 1 then c.AddColumn(\"Name\", AlignLeft, 600)\n c.DeleteItems()", "c.AddItem(name, 0)",
        "public function string Label (long index)\n string label\n c.GetItem(index, 1, label)\n return label\n"
        "end function\n"
        "public function string Ticked ()\n string all\n long i\n ListViewEntry entry\n"
        " for i = 1 to c.TotalItems()\n  c.GetItem(i, entry)\n"
        "  if entry.StatePictureIndex = 2 then all += entry.Label + \" \"\n end for\n return all\nend function\n"
        "event c.EndLabelEdit ()\n if not IsNull(newlabel) then main.Tag = newlabel\nend event\n"},
    tree{"TreeViewControl within main\n boolean EditLabels = true", "c.DeleteItem(0)",
         "long town\n town = c.InsertItemLast(0, name, 0)\n c.InsertItemLast(town, \"Station\", 0)",
         "public function string Label (long handle)\n TreeViewEntry entry\n c.GetItem(handle, entry)\n"
         " return entry.Label\nend function\n"
         "event c.EndLabelEdit ()\n if not IsNull(newtext) then main.Tag = newtext\nend event\n"};

struct Told {
    std::string before, after;   // a script that he has called has filled the list
    bool operator==(const Told&) const = default;
};

// What `told` gives when somebody has done this. Each time another item comes before all others.
Told use(const Kind& kind, const std::string& told, const Step& begin, bool hasTimer, const Step& goOn) {
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\n integer Width = 2000\n integer Height = 1500\n integer Filled\nend type\n"
          "type c from " +
              kind.control +
              "\n integer Width = 900\n integer Height = 900\nend type\n"
              "type other from TextField within main\n integer Y = 1000\nend type\n"
              "public subroutine Add (string name)\n " +
              kind.add + "\nend subroutine\npublic subroutine Fill ()\n long i\n " + kind.clear +
              "\n Filled++\n if Filled > 1 then Add(\"new \" + String(Filled))\n"
              " Add(\"first\")\n Add(\"Bonn\")\n Add(\"Kiel\")\n Add(\"Ulm\")\n"
              " for i = 1 to 90\n  Add(String(i))\n end for\nend subroutine\n"
              "event Open ()\n Fill()\nend event\nevent Timer ()\n Fill()\nend event\n" +
              kind.more + "public function string Told ()\n return " + told +
              "\nend function\npublic function string Emptied ()\n Tag = \"\"\n Fill()\n return " + told +
              "\nend function\n"}});
    Told result;
    application.run({[&] {
        const HWND control = application.window("c");
        SetFocus(control);
        serveMessages();
        begin(control);
        serveMessages();
        if (hasTimer) PostMessageA(application.window("main"), WM_TIMER, 1, 0);
        serveMessages();
        goOn(control);
        serveMessages();
        result = {application.call("main", "Told"), application.call("main", "Emptied")};
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
    return result;
}

// The timer is nobody's wish: he goes on as if it hadn't been there.
TEST(RefilledLists, KeepWhatAPersonHasChosenAndTyped) {
    const Step nothing = press({}), finish = [](HWND) {
        typeText("town");
        typeKey(VK_RETURN);
    };
    const Step typeAndLeave = [](HWND) {
        typeText("Gast");
        typeKey(VK_TAB);
    };
    const auto rename = [](HWND view, uint32_t message, intptr_t item) {
        SendMessageA(view, message, static_cast<uintptr_t>(item), item);
        typeText("Old ");
    };
    const Step renameInView = [&](HWND window) { rename(window, LVM_EDITLABELA, 2); };
    const Step renameInTree = [&](HWND window) {
        rename(window, TVM_EDITLABELA, SendMessageA(window, TVM_GETNEXTITEM, TVGN_ROOT, 0));
    };
    const std::string current = "Label(c.FindItem(NodeCurrent, 0))";
    const struct {
        const Kind& kind;
        std::string told;
        Step begin, goOn;
        const char* result;
    } cases[] = {
        {editable, "c.Text", type("Gast"), type("hof"), "Gasthof"},
        {editable, "c.Text", typeAndLeave, nothing, "Gast"},
        {editable, "c.Text", press({VK_DOWN, VK_DOWN}), press({VK_DOWN}), "Kiel"},
        {drop_down, "c.Text", type("K"), nothing, "Kiel"},
        {drop_down, "c.Text", type("K"), press({VK_DOWN}), "Ulm"},
        {drop_down, "c.Text", press({VK_DOWN, f4, VK_DOWN}), press({VK_DOWN, VK_RETURN}), "Kiel"},
        {drop_down, "c.Text", press({VK_DOWN, f4, VK_DOWN}), press({VK_ESCAPE}), "first"},
        {drop_down, "c.Text", press({VK_DOWN, f4, VK_DOWN}), press({VK_TAB}), "Bonn"},
        {list, "c.SelectedItem()", type("K"), nothing, "Kiel"},
        {list, "c.SelectedItem()", type("K"), press({VK_DOWN}), "Ulm"},
        {several, "Chosen()", press({VK_SPACE, VK_DOWN, VK_DOWN, VK_SPACE}), press({VK_DOWN, VK_SPACE}),
         "first Kiel Ulm "},
        {view, "Label(c.SelectedIndex())", type("K"), nothing, "Kiel"},
        {view, "Label(c.SelectedIndex())", type("K"), press({VK_DOWN}), "Ulm"},
        {view, "Ticked()", press({VK_DOWN, VK_SPACE}), press({VK_DOWN, VK_SPACE}), "Bonn Kiel "},
        {view, "Tag", renameInView, finish, "Old town"},
        {tree, current, type("K"), nothing, "Kiel"},
        {tree, current, type("K"), press({VK_DOWN}), "Ulm"},
        {tree, current, press({VK_DOWN, VK_RIGHT}), press({VK_DOWN}), "Station"},
        {tree, "Tag", renameInTree, finish, "Old town"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.kind.control + ": " + each.told);
        const Told told = use(each.kind, each.told, each.begin, true, each.goOn);
        EXPECT_EQ(told.before, each.result);
        EXPECT_EQ(told.after, "");
    }
}

TEST(RefilledLists, AreScrolledAsBefore) {
    const auto scroll = [](HWND window) { SendMessageA(window, WM_VSCROLL, SB_PAGEDOWN, 0); };
    const auto choose = [](HWND window) {
        POINT point{30, 60};
        ClientToScreen(window, &point);
        click(point);
    };
    for (const auto& [kind, told] : {std::pair(&list, "c.SelectedItem()"),
                                     {&view, "Label(c.SelectedIndex())"},
                                     {&tree, "Label(c.FindItem(NodeCurrent, 0))"}}) {
        SCOPED_TRACE(kind->control);
        const int32_t chosen = std::atoi(use(*kind, told, scroll, false, choose).before.c_str());
        EXPECT_GT(chosen, 1);
        EXPECT_EQ(std::atoi(use(*kind, told, scroll, true, choose).before.c_str()), chosen - 1);   // one came above it
    }
}

}   // namespace
