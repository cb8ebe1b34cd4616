// List views of applications: what scripts do with them, and what they hear from them.

#include "controls/views/list_view.h"

#include "fixture.h"
#include "toolkit/input.h"

namespace {

class ListViewTest : public testing::Test {
protected:
    struct Case {
        std::string script, result;
    };

    // Opens a window with the list view `view`, and runs each script as a function of the window, with fresh items each time.
    void expect(const std::vector<Case>& cases, const std::string& fields = "") {
        std::string functions, prototypes;
        for (size_t i = 0; i < cases.size(); ++i) {
            const std::string head = "function string Test" + std::to_string(i) + " ()\n";
            prototypes += " " + head;
            functions += "public " + head + " " + cases[i].script + "\nend function\n";
        }
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\n string Heard\nend type\n"
              "type view from ListViewControl within main\n ListLook Look = LookReport\n" +
                  fields +
                  "end type\n"
                  "forward prototypes\n function string Labels ()\n" +
                  prototypes +
                  "end prototypes\n"
                  "public function string Labels ()\n string s, all\n integer i\n"
                  " for i = 1 to view.TotalItems()\n  view.GetItem(i, 1, s)\n  all += s + \" \"\n end for\n"
                  " return all\nend function\n" +
                  functions +
                  "event view.Sort (integer index1, integer index2, integer column)\n string a, b\n"
                  " view.GetItem(index1, column, a)\n view.GetItem(index2, column, b)\n return Len(a) - Len(b)\nend "
                  "event\n"
                  "event view.DeleteItem (integer index)\n string s\n view.GetItem(index, 1, s)\n"
                  " Heard += \"-\" + s\nend event\n"
                  "event view.EndLabelEdit (integer index, string newlabel)\n Heard += \"=\" + newlabel\n"
                  " return 0\nend event\n"
                  "event view.ItemActivate (integer index)\n Heard += \"!\"\nend event\n"}});
        Application::Steps steps;
        for (size_t i = 0; i < cases.size(); ++i)
            steps.push_back([&, i] {
                const HWND items = application.window("view");
                SendMessageA(items, LVM_DELETEALLITEMS, 0, 0);
                while (SendMessageA(items, LVM_DELETECOLUMN, 0, 0)) {
                }
                for (const char* title : {"Name", "Ort"}) {
                    const LVCOLUMNA column{LVCF_TEXT | LVCF_WIDTH, 0, 100, const_cast<char*>(title), 0, 0};
                    SendMessageA(items, LVM_INSERTCOLUMNA, title[0] == 'O', reinterpret_cast<intptr_t>(&column));
                }
                EXPECT_EQ(call(application, "Test" + std::to_string(i)), cases[i].result) << cases[i].script;
            });
        steps.push_back([&] {
            if (byHand) byHand(application);
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        });
        application.run(std::move(steps));
    }

    static std::string call(Application& application, const std::string& function) {
        obThis* const session = application.session();
        uint16_t groupId = no_group;
        const ob_class_hndl type = ob_search_class_in_liblist(session, "main", &groupId);
        if (const int32_t status =
                rtRoutineExecByName(session, function.c_str(), {groupId, type}, application.control("main")->instance,
                                    class_of_instance, 0, nullptr, 0, 0, 1))
            return "status " + std::to_string(status);
        OB_DATA_NODE* const result = rtReturnValGet(session);
        if (!result || result->isNull()) return "null";
        const std::string text = static_cast<const char*>(ot_get_valptr(session, result));
        rtReturnValFree(session);
        return text;
    }

    std::function<void(Application&)> byHand;   // at the end, while the window is open
};

TEST_F(ListViewTest, KeepsItemsWithTheirTextsAndData) {
    expect({
        {"return String(view.AddItem(\"a\", 1))", "1"},
        {"view.AddItem(\"a~tb~tc\", 1)\n string s\n view.GetItem(1, 2, s)\n return s", "b"},
        {"string s = \"old\"\n view.AddItem(\"a\", 1)\n return String(view.GetItem(1, 3, s)) + s", "-1old"},
        {"view.AddItem(\"a\", 1)\n view.SetItem(1, 2, \"Ulm\")\n string s\n view.GetItem(1, 2, s)\n return s", "Ulm"},
        {"view.AddItem(\"a\", 1)\n view.AddItem(\"c\", 1)\n view.InsertItem(2, \"b\", 1)\n return Labels()", "a b c "},
        {"view.AddItem(\"a\", 1)\n return String(view.DeleteItem(0)) + String(view.DeleteItem(2)) + "
         "String(view.DeleteItem(1)) + String(view.TotalItems())",
         "-1-110"},
        {"ListViewEntry e, f\n e.Label = \"x\"\n e.Data = \"own\"\n e.PictureIndex = 3\n e.Selected = true\n"
         " e.OverlayPictureIndex = 2\n view.AddItem(e)\n e.Data = 5\n view.GetItem(1, f)\n string s = f.Data\n"
         " return f.Label + s + String(f.PictureIndex) + String(f.Selected) + String(f.OverlayPictureIndex) + "
         "String(view.TotalSelected())",
         "xown3true21"},
        {"string s\n SetNull(s)\n return String(view.AddItem(s, 1))", "null"},
    });
}

TEST_F(ListViewTest, FindsAndSorts) {
    expect({
        {"view.AddItem(\"Äpfel\", 1)\n view.AddItem(\"Birnen\", 1)\n"
         " return String(view.FindItem(0, \"äpf\", true, false)) + String(view.FindItem(2, \"äpfel\", false, true)) "
         "+ "
         "String(view.FindItem(0, \"äpf\", false, false))",
         "11-1"},
        {"view.AddItem(\"b~t1\", 1)\n view.AddItem(\"A~t2\", 1)\n view.AddItem(\"B~t0\", 1)\n"
         " view.Sort(SortAscending)\n string s\n view.GetItem(2, 2, s)\n return Labels() + s",
         "A B b 0"},
        {"view.AddItem(\"b~t1\", 1)\n view.AddItem(\"a~t2\", 1)\n view.Sort(SortDescending, 2)\n return Labels()",
         "a b "},
        {"view.AddItem(\"ccc\", 1)\n view.AddItem(\"a\", 1)\n view.AddItem(\"bb\", 1)\n view.Sort(SortByEvent)\n"
         " return Labels()",
         "a bb ccc "},
        {"return String(view.Sort(SortNone)) + String(view.SelectedIndex())", "-1-1"},
    });
}

TEST_F(ListViewTest, KeepsItselfSorted) {
    expect({{"integer i\n for i = 1 to 30\n  view.AddItem(Char(65 + Mod(i * 7, 26)), 1)\n end for\n"
             " return String(view.AddItem(\"0\", 1)) + \" \" + Labels()",
             "31 0 A B C C D E F G H H I J K L M N O O P Q R S T U V V W X Y Z "}},
           " SortOrder SortOrder = SortAscending\n");
}

TEST_F(ListViewTest, TicksTheBoxesOfNewItems) {
    expect({{"ListViewEntry e\n integer i\n string s\n view.AddItem(\"a\", 1)\n view.AddItem(e)\n"
             " e.StatePictureIndex = 2\n view.AddItem(e)\n view.InsertItem(1, e)\n"
             " for i = 1 to 4\n  view.GetItem(i, e)\n  s += String(e.StatePictureIndex)\n end for\n return s",
             "2112"}},
           " boolean CheckBoxes = true\n");
}

TEST_F(ListViewTest, ChangesColumnsWithTheTextsOfItems) {
    expect({
        {"view.AddItem(\"a~tb\", 1)\n integer n = view.InsertColumn(2, \"Neu\", AlignRight, 100)\n string s, t\n"
         " view.GetItem(1, 2, s)\n view.GetItem(1, 3, t)\n return String(n) + s + t + String(view.TotalColumns())",
         "2b3"},
        {"view.AddColumn(\"C\", AlignCenter, 300)\n string s\n Alignment a\n integer w\n view.GetColumn(3, s, a, w)\n"
         " return s + String(a = AlignCenter) + String(Abs(w - 300) < 6)",
         "Ctruetrue"},
        {"view.AddItem(\"a~tb\", 1)\n view.DeleteColumn(2)\n string s\n"
         " return String(view.GetItem(1, 2, s)) + String(view.TotalColumns())",
         "-11"},
        {"view.AddItem(\"a~tb\", 1)\n view.DeleteColumn(1)\n string s = Labels()\n view.DeleteColumn(1)\n"
         " return s + Labels()",   // each text stays below its heading, and the item has a label in the end
         "b b "},
        {"string s = String(view.DeleteColumns())\n return s + String(view.DeleteColumns())", "1-1"},
    });
}

TEST_F(ListViewTest, TellsWhatAPersonDoes) {
    byHand = [](Application& application) {
        const HWND items = application.window("view");
        SetFocus(items);
        for (const int32_t key : {VK_DOWN, VK_RETURN, VK_DELETE}) typeKey(key);
        serveMessages();
        EXPECT_EQ(SendMessageA(items, LVM_GETITEMCOUNT, 0, 0), 2);
        SendMessageA(items, LVM_EDITLABELA, 0, 0);
        typeText("neu");
        typeKey(VK_RETURN);
        serveMessages();
        EXPECT_EQ(call(application, "Test1"), "neu c !-a=neu");
    };
    expect({{"view.DeleteItems()\n Heard = \"\"\n return \"\"", ""},
            {"return Labels() + Heard", ""},
            {"view.AddItem(\"a\", 1)\n view.AddItem(\"b\", 1)\n view.AddItem(\"c\", 1)\n return \"\"", ""}},
           " boolean DeleteItems = true\n boolean EditLabels = true\n");
}

TEST_F(ListViewTest, BeginsWithTheItemsOfItsSource) {
    byHand = [](Application& application) { EXPECT_EQ(call(application, "Labels"), "a b "); };
    expect({}, " string Items[] = {\"b\", \"a\"}\n SortOrder SortOrder = SortAscending\n");
}

// The first label's field is about to hear that it has lost the keys, and the second one isn't meant.
TEST(LabelsOfViews, AreEditedByScriptsOneAfterTheOther) {
    for (const bool isTree : {false, true}) {
        const std::string type = isTree ? "TreeViewControl" : "ListViewControl";
        const std::string add = isTree ? " InsertItemLast(0, \"one\", 1)\n InsertItemLast(0, \"two\", 1)\n"
                                       : " AddItem(\"one\", 1)\n AddItem(\"two\", 1)\n";
        const std::string second = isTree ? "c.FindItem(NodeNext, c.FindItem(NodeRoot, 0))" : "2";
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw", "global type main from Window\n string Names\n integer Width = 2000\nend type\ntype c from " +
                              type + " within main\n integer Width = 900\n integer Height = 600\n" +
                              " boolean EditLabels = true\nend type\nevent c.Constructor ()\n" + add +
                              "end event\nevent c.EndLabelEdit ()\n Names += " + (isTree ? "newtext" : "newlabel") +
                              " + \";\"\nend event\npublic function string First ()\n return String(c.EditLabel(" +
                              (isTree ? "c.FindItem(NodeRoot, 0)" : "1") +
                              "))\nend function\npublic function string Second ()\n return String(c.EditLabel(" +
                              second +
                              "))\nend function\npublic function string Told ()\n return Names\nend function\n"}});
        application.run({[&] {
            for (const char* one : {"First", "Second", "First"}) {
                EXPECT_EQ(application.call("main", one), "1");
                serveMessages();
                typeText(one);
                serveMessages();
            }
            EXPECT_EQ(Application::textOf(GetFocus()), "First") << type;
            EXPECT_EQ(application.call("main", "Told"), "First;Second;") << type;
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        }});
    }
}

}   // namespace
