// Functions of trees: scripts that work with an open one, and the events that it fires.

#include <set>

#include "fixture.h"
#include "objmgr/instances/holders.h"
#include "toolkit/input.h"
#include "window/control_data.h"
#include "window/views/tree_view_items.h"

namespace {

// `Labels` follows visible nodes from the root, so children of a collapsed item are left out, and
// `Label` turns a handle that can't be read into "-". `Reset` empties `Log` last because deleting
// the items writes to it too. `ItemPopulate` adds a child "new" to whatever item it fires for,
// which is why that label turns up in results.
const std::string sources =
    "global type u_tree from TreeViewControl\n string Log\nend type\n"
    "forward prototypes\n function string Label (long handle)\n function string Labels ()\n"
    " subroutine Reset ()\nend prototypes\n"
    "public function string Label (long handle)\n TreeViewEntry e\n"
    " if this.GetItem(handle, e) < 0 then return \"-\"\n return e.Label\nend function\n"
    "public function string Labels ()\n string all\n long h\n h = this.FindItem(NodeRoot, 0)\n"
    " while h > 0\n  all += Label(h)\n  h = this.FindItem(NodeNextVisible, h)\n end while\n return all\nend function\n"
    "public subroutine Reset ()\n this.DeleteItem(0)\n this.DeletePictures()\n this.DeleteStatePictures()\n"
    " Log = \"\"\nend subroutine\n"
    "event long Sort (long handle1, long handle2)\n return Len(Label(handle1)) - Len(Label(handle2))\nend event\n"
    "event long SelChanged (long oldhandle, long newhandle)\n Log += \"s\" + Label(newhandle)\n return 0\nend event\n"
    "event long EndLabelEdit (long handle, string newtext)\n if newtext = \"no\" then return 1\n return 0\nend event\n"
    "event long ItemPopulate (long handle)\n Log += \"p\" + Label(handle)\n"
    " long added = this.InsertItemLast(handle, \"new\", 1)\n if Label(handle) = \"choose\" then "
    "this.SelectItem(added)\n return 0\nend event\n";

// Runs each script as a function of an empty tree, which writes down its events in `Log`.
class TreeFunctions : public ::testing::Test {
protected:
    // `script` is either a single expression or a whole body with its own `return`; `result` is
    // the returned value as text.
    struct Case {
        std::string script, result;
    };
    using Step = void (*)(FN_CTLDATA& control);

    // Builds one application for all the cases, with one script function per case, and runs them
    // in order on the same tree. `before` runs ahead of each case; `after` runs while the items of
    // that case still exist.
    static void expect(const std::vector<Case>& cases, Step before = nullptr, Step after = nullptr) {
        std::string text = sources;
        const std::pair<const char*, const char*> logged[] = {{"ItemExpanding", "x"},
                                                              {"ItemExpanded", "X"},
                                                              {"ItemCollapsing", "c"},
                                                              {"ItemCollapsed", "C"},
                                                              {"DeleteItem", "d"}};
        // The letter tells which event fired and the label tells for which item, so "xa" then "Xa"
        // reads as a expanding, then expanded. `DeleteItem` logs a label as well, so the item must
        // still be readable when that event fires.
        for (const auto& [event, letter] : logged)
            text += std::string("event long ") + event + " (long handle)\n Log += \"" + letter +
                    "\" + Label(handle)\n return 0\nend event\n";
        for (size_t i = 0; i < cases.size(); ++i) {
            // The search covers the whole text, so an expression with "return" inside a label
            // would be taken for a body and get no `return` of its own.
            const bool isBody = cases[i].script.find("return") != std::string::npos;
            text += "public function any Test" + std::to_string(i) + " ()\n long a, b, c, d\n TreeViewEntry e, f\n" +
                    (isBody ? " " : " return ") + cases[i].script + "\nend function\n";
        }
        Application application({{"test.sra",
                                  "global type test from Application\nend type\n"
                                  "event Open ()\n Open(main)\nend event\n"},
                                 {"u_tree.sru", text},
                                 {"main.srw",
                                  "global type main from Window\nend type\n"
                                  "type tree from u_tree within main\n integer Width = 900\n"
                                  " integer Height = 800\nend type\n"}});
        Application::Steps steps;
        // The steps run after this loop has ended, so `i` is captured by value; the rest can be
        // captured by reference because it outlives `run`.
        for (size_t i = 0; i < cases.size(); ++i)
            steps.emplace_back([&, i] {
                FN_CTLDATA* const control = application.control("tree");
                // A failed assertion leaves this step alone; the following steps still run,
                // including the one that closes the window.
                ASSERT_TRUE(control);
                if (before) before(*control);
                EXPECT_EQ(call(application, *control, "Test" + std::to_string(i)), cases[i].result) << cases[i].script;
                if (after) after(*control);
                // Clears items, pictures and the log for the next case. Settings made through
                // `dataOf`, such as `sortType`, aren't touched by it and last as long as the
                // application.
                call(application, *control, "Reset");
            });
        steps.emplace_back([&] { SendMessageA(application.window("main"), WM_CLOSE, 0, 0); });
        application.run(steps);
    }

private:
    // Looks up `u_tree` by name to get its group and type, then runs the function on the instance
    // behind the control.
    static std::string call(Application& application, FN_CTLDATA& control, const std::string& function) {
        obThis* const session = application.session();
        uint16_t groupId = no_group;
        const ob_class_hndl type = ob_search_class_in_liblist(session, "u_tree", &groupId);
        const int32_t status = rtRoutineExecByName(session, function.c_str(), {groupId, type}, control.instance,
                                                   class_of_instance, 0, nullptr, 0, 0, 1);
        // A failure becomes text, so it shows up as a mismatch with the expected result instead of
        // passing unnoticed.
        if (status) return "status " + std::to_string(status);
        OB_DATA_NODE* const result = rtReturnValGet(session);
        return result ? application.show(*result) : "nothing";
    }
};

// Handles count up from 1, and a freed one is given out again: `d = b` holds after `b` is deleted.
// Deleting handle 0 clears the tree, children before parents, hence "dbda". Unknown parents,
// siblings and handles give -1, and a null label gives null.
TEST_F(TreeFunctions, InsertAndDeleteItems) {
    expect({
        {"a = this.InsertItemLast(0, \"a\", 1)\n b = this.InsertItemFirst(0, \"b\", 1)\n c = this.InsertItem(0, b, "
         "\"c\", 1)\n"
         " d = this.InsertItemSort(0, \"bb\", 1)\n return Labels() + String(a) + String(b) + String(c) + String(d)",
         "bcabb1234"},
        {"a = this.InsertItemLast(0, \"a\", 1)\n b = this.InsertItemLast(a, \"b\", 1)\n c = this.InsertItemLast(0, "
         "\"c\", 1)\n"
         " this.DeleteItem(b)\n d = this.InsertItemLast(0, \"d\", 1)\n return String(d = b) + Log + Label(b) + "
         "Label(99)",
         "truedbd-"},
        {"this.InsertItemLast(7, \"a\", 1)", "-1"},
        {"this.InsertItem(0, 7, \"a\", 1)", "-1"},
        {"a = this.InsertItemLast(0, \"a\", 1)\n this.InsertItemLast(a, \"b\", 1)\n"
         " return String(this.DeleteItem(5)) + String(this.DeleteItem(0)) + Log + String(this.FindItem(NodeRoot, 0))",
         "-11dbda-1"},
        {"string s\n SetNull(s)\n return this.InsertItemLast(0, s, 1)", "null"},
    });
}

// The first result is read as data "own", the label, pictures 3, 4, 2 and 1, bold, has children,
// level 1, then the child's handle check and level 2. An entry with its focus or selection set
// also selects the item it is stored in or inserted as, so `SelChanged` fires with the new label:
// "sb" after `SetItem`, "sasb" after the insertion.
TEST_F(TreeFunctions, ExchangeItemsWithStructures) {
    expect({
        {"e.Label = \"Größe\"\n e.Bold = true\n e.Data = \"own\"\n e.PictureIndex = 3\n e.SelectedPictureIndex = 4\n"
         " e.StatePictureIndex = 2\n e.OverlayPictureIndex = 1\n a = this.InsertItemLast(0, e)\n"
         " b = this.InsertItemLast(a, \"x\", 1)\n this.GetItem(a, f)\n string s\n s = f.Data\n"
         " s += f.Label + String(f.PictureIndex) + String(f.SelectedPictureIndex) + String(f.StatePictureIndex)"
         " + String(f.OverlayPictureIndex) + String(f.Bold) + String(f.HasChildren) + String(f.Level)\n"
         " this.GetItem(b, f)\n return s + String(f.Handle = b) + String(f.Level)",
         "ownGröße3421truetrue1true2"},
        {"a = this.InsertItemLast(0, \"a\", 1)\n this.GetItem(a, e)\n e.Label = \"b\"\n e.Data = 5\n e.HasFocus = "
         "true\n"
         " this.SetItem(a, e)\n this.GetItem(a, f)\n return f.Label + String(f.Data) + String(f.Selected) + Log",
         "b5truesb"},
        {"a = this.InsertItemLast(0, \"a\", 1)\n this.SelectItem(a)\n this.GetItem(a, e)\n e.Label = \"b\"\n"
         " b = this.InsertItemFirst(0, e)\n return Log + String(this.FindItem(NodeCurrent, 0) = b)",
         "sasbtrue"},
        {"a = this.InsertItemLast(0, Fill(\"wide \", 1000), 1)\n this.GetItem(a, e)\n return Len(e.Label)", "1000"},
        {"this.GetItem(1, e)", "-1"},
    });
}

// The first log splits into "pa xa Xa", "ca Ca" and "xa Xa": expanding an open item logs nothing,
// and populating happens once. In the second case the nested selection opens the parent, so
// "Xchoose" comes before "xchoose", and the outer call adds no second "X". Selecting handle 0
// clears the selection and logs "s-", as there is no label to read.
TEST_F(TreeFunctions, FireEventsOnceForEachChange) {
    expect({
        {"e.Label = \"a\"\n e.HasChildren = true\n a = this.InsertItemLast(0, e)\n this.ExpandItem(a)\n"
         " this.ExpandItem(a)\n this.CollapseItem(a)\n this.ExpandItem(a)\n return Log + Labels()",
         "paxaXacaCaxaXaanew"},
        // An item that is selected while its parent is populated expands that one.
        {"e.Label = \"choose\"\n e.HasChildren = true\n a = this.InsertItemLast(0, e)\n this.ExpandItem(a)\n"
         " return Log + \" \" + Labels()",
         "pchooseXchoosesnewxchoose choosenew"},
        {"a = this.InsertItemLast(0, \"a\", 1)\n return String(this.ExpandItem(a)) + String(this.CollapseItem(a)) + "
         "Log",
         "-1-1"},
        {"a = this.InsertItemLast(0, \"a\", 1)\n b = this.InsertItemLast(a, \"b\", 1)\n this.InsertItemLast(b, \"c\", "
         "1)\n"
         " this.ExpandAll(a)\n return Log + Labels()",
         "paxaXapbxbXbabcnewnew"},
        {"a = this.InsertItemLast(0, \"a\", 1)\n b = this.InsertItemLast(0, \"b\", 1)\n this.SelectItem(b)\n"
         " this.SelectItem(0)\n return Log + String(this.FindItem(NodeCurrent, 0))",
         "sbs--1"},
    });
}

// `Sort` accepts 0 for the top level, while `SortAll` answers -1 for it. Sorting by event goes by
// the label lengths that the `Sort` event compares, giving a, bb, ccc.
TEST_F(TreeFunctions, FindAndSort) {
    expect({
        {"a = this.InsertItemLast(0, \"b\", 1)\n this.InsertItemLast(0, \"A\", 1)\n this.InsertItemLast(0, \"c\", 1)\n"
         " this.Sort(0, SortDescending)\n return Labels() + String(this.FindItem(NodeChild, a)) + "
         "String(this.SortAll(0, SortAscending))",
         "cbA-1-1"},
        {"a = this.InsertItemLast(0, \"ccc\", 1)\n this.InsertItemLast(0, \"a\", 1)\n this.InsertItemLast(0, \"bb\", "
         "1)\n"
         " this.Sort(0, SortByEvent)\n return Labels()",
         "abbccc"},
        {"this.GetItemAtPointer()", "0"},
    });
    // 7 and 26 share no factor, so the first 26 rounds give each letter once, starting with H.
    // Rounds 27 to 30 repeat H, O, V and C, which appear twice in the expected text.
    const std::string fill =
        "integer i\n for i = 1 to 30\n  this.InsertItemLast(0, Char(65 + Mod(i * 7, 26)), 1)\n end for\n"
        " return Labels()";
    // "a" is requested after "b" but lands before it, since the sort type outranks the given
    // position. "c" is missing from the labels because its parent is collapsed.
    const std::string insert =
        "a = this.InsertItemLast(0, \"b\", 1)\n b = this.InsertItemLast(a, \"c\", 1)\n"
        " c = this.InsertItem(0, b, \"x\", 1)\n this.InsertItem(0, a, \"a\", 1)\n return Labels() + String(c)";
    expect({{fill, "ABCCDEFGHHIJKLMNOOPQRSTUVVWXYZ"}, {insert, "ab-1"}},   // `b` is no sibling
           [](FN_CTLDATA& control) { dataOf<TreeViewData>(control).sortType = tree_ascending; });
    expect({{fill, "ZYXWVVUTSRQPOONMLKJIHHGFEDCCBA"}},
           [](FN_CTLDATA& control) { dataOf<TreeViewData>(control).sortType = tree_descending; });
}

// Adding the same picture twice gives two indexes, and deleting the first moves the second down,
// so index 1 can be deleted twice. Clearing an empty list gives -1. `SetLevelPictures` for level 2
// changes `b`, which is already there, and also supplies `c`, inserted later without pictures; `a`
// on level 1 keeps picture 1.
TEST_F(TreeFunctions, HavePictures) {
    expect({
        {"return String(this.AddPicture(\"Question!\")) + String(this.AddPicture(\"Question!\")) + "
         "String(this.AddPicture(\"nowhere\")) + "
         "String(this.DeletePicture(3)) + String(this.DeletePicture(1)) + String(this.DeletePicture(1)) + "
         "String(this.DeletePictures())",
         "12-1-111-1"},
        {"return String(this.AddStatePicture(\"Question!\")) + String(this.AddStatePicture(\"Question!\")) + "
         "String(this.DeleteStatePicture(0)) + String(this.DeleteStatePicture(2)) + String(this.DeleteStatePicture(1)) "
         "+ "
         "String(this.DeleteStatePictures())",
         "12-111-1"},
        {"a = this.InsertItemLast(0, \"a\", 1)\n b = this.InsertItemLast(a, \"b\", 1)\n this.SetLevelPictures(2, 3, 4, "
         "5, 6)\n"
         " e.Label = \"c\"\n c = this.InsertItemLast(a, e)\n string s\n this.GetItem(a, e)\n s = "
         "String(e.PictureIndex)\n"
         " this.GetItem(b, e)\n s += String(e.PictureIndex) + String(e.SelectedPictureIndex) + "
         "String(e.StatePictureIndex) + "
         "String(e.OverlayPictureIndex)\n"
         " this.GetItem(c, e)\n return s + String(e.PictureIndex) + String(e.StatePictureIndex) + "
         "String(this.SetLevelPictures(0, 1, 1, 1, 1))",
         "1345635-1"},
    });
}

// The entry sets `PictureIndex` and leaves `SelectedPictureIndex` alone, yet the selected item
// must still show a picture. That is checked on the painted pixels.
TEST_F(TreeFunctions, KeepThePictureOfASelectedItem) {
    const std::string script =
        "this.AddPicture(\"Question!\")\n e.Label = \"a\"\n e.PictureIndex = 1\n"
        " return this.SelectItem(this.InsertItemLast(0, e))";
    expect({{script, "1"}}, nullptr, [](FN_CTLDATA& control) {
        const HWND window = control.window, top = GetParent(window);
        const HTREEITEM item = static_cast<HTREEITEM>(SendMessageA(window, TVM_GETNEXTITEM, TVGN_ROOT, 0));
        // `TVM_GETITEMRECT` expects the item handle at the start of the rectangle that it then
        // fills, so it goes into `left`.
        RECT label{static_cast<int32_t>(item), 0, 0, 0};
        // The 1 asks for the rectangle of the text instead of the whole row, so the picture lies
        // just left of it.
        SendMessageA(window, TVM_GETITEMRECT, 1, reinterpret_cast<intptr_t>(&label));
        POINT picture{label.left - 10, label.top + label.height() / 2};
        // The shot is of the parent window, so the point goes through screen coordinates into that
        // window's client area.
        ClientToScreen(window, &picture);
        ScreenToClient(top, &picture);
        // Painting must be finished before the shot, or the new item might be missing from it.
        UpdateWindow(window);
        const Shot shown = shotOf(top);
        std::set<uint32_t> colors;
        // Takes 13 neighbouring pixels of one row. A plain background would give a single color,
        // so more than two means that something is drawn there.
        for (int32_t x = -6; x <= 6; ++x) colors.insert(shown.at(picture.x + x, picture.y - 2));
        EXPECT_GT(colors.size(), 2u);
    });
}

// The script selects the item because the Delete key further down acts on the selection.
TEST_F(TreeFunctions, LetThePersonChangeItems) {
    const std::string script = "a = this.InsertItemLast(0, \"a\", 1)\n this.SelectItem(a)\n return this.EditLabel(a)";
    expect({{script, "1"}}, nullptr, [](FN_CTLDATA& control) {
        const auto send = [&](uint32_t message, uintptr_t word = 0, intptr_t value = 0) {
            return SendMessageA(control.window, message, word, value);
        };
        const auto item = static_cast<HTREEITEM>(send(TVM_GETNEXTITEM, TVGN_ROOT));
        const auto rename = [&](const char* label) {
            const auto editor = static_cast<HWND>(send(TVM_EDITLABELA, 0, item));
            SetWindowTextA(editor, label);
            // A zero word parameter ends the edit by keeping the text, so `EndLabelEdit` gets to
            // decide; the label is then read back from the control.
            send(TVM_ENDEDITLABELNOW);
            return labelOfItem(control.window, item);
        };
        EXPECT_EQ(rename("new"), "new");
        EXPECT_EQ(rename("no"), "new");   // the script refuses it
        // `deletesItems` hasn't been set yet, so the key must leave the item in place.
        send(WM_KEYDOWN, VK_DELETE);
        EXPECT_EQ(send(TVM_GETCOUNT), 1);
        // The same key now removes the selected item, which shows that the flag is looked at when
        // the key arrives.
        dataOf<TreeViewData>(control).deletesItems = true;
        send(WM_KEYDOWN, VK_DELETE);
        EXPECT_EQ(send(TVM_GETCOUNT), 0);
    });
}

}   // namespace
