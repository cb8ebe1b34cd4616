// Tree views as a person uses them: rows and scroll bars, keys, mouse, finding by typing, editing labels.

#include "controls/pictures/image_list.h"
#include "toolkit/message.h"
#include "toolkit/messages/dispatching.h"
#include "tree_fixture.h"

namespace {

using namespace testing_platform;

// Drives the tree through keys, mouse, wheel and clock. The helpers mostly return a short text, so
// that one comparison covers both the answer and the state after it.
class Trees : public TreeTest {
protected:
    static constexpr int32_t row = 16;   // in the usual font

    // True if at least one of the given bits is set, so a check that several are missing can be
    // made in one call. It serves for tree styles as well as for scroll bars.
    bool hasBar(uint32_t style) const { return GetWindowLongA(control, GWL_STYLE) & style; }
    int32_t position(int32_t bar) const { return GetScrollPos(control, bar); }
    // Labels start at 0 on each call, so a second call adds namesakes. What was heard is dropped
    // after the messages have been served, so a test starts with an empty list.
    void fillRows(int32_t count) {
        for (int32_t index = 0; index < count; ++index) add(0, std::to_string(index).c_str());
        serveMessages();
        heard.clear();
    }
    static std::string textOfWindow(HWND window) {
        char text[100] = "";
        GetWindowTextA(window, text, sizeof text);
        return text;
    }
    // Gives the flags and the label in one text, as \"4bcd\", or \"1-\" where there is no item.
    // The item must be the same in the return value and in the structure.
    std::string hit(int32_t x, int32_t y) const {
        TVHITTESTINFO test{{x, y}};
        const auto item = static_cast<HTREEITEM>(send(TVM_HITTEST, 0, reinterpret_cast<intptr_t>(&test)));
        EXPECT_EQ(item, test.item);
        return std::to_string(test.flags) + labelOf(item);
    }
    std::string after(std::initializer_list<int32_t> keys) {
        press(keys);
        return selected();
    }
    // Typed letters arrive as messages, so these have to be served before the selection is read.
    std::string typed(const char* text) {
        typeText(text);
        serveMessages();
        return selected();
    }
};

TEST_F(Trees, HaveBarsWhereRowsDontFit) {
    // Room for exactly five rows of 16 pixels and a width of 100, so five short labels fit without
    // a bar.
    makeTree(usual, {10, 10, 110, 10 + 5 * row});
    fillRows(5);
    EXPECT_EQ(placeOf("1", false), (RECT{0, row, 100, 2 * row}));
    // The label begins behind one column of 19 pixels, which holds the lines and the button. The
    // whole row above begins at 0.
    EXPECT_EQ(placeOf("1").left, 19);
    EXPECT_FALSE(hasBar(WS_VSCROLL) || hasBar(WS_HSCROLL));
    fillRows(5);
    EXPECT_TRUE(hasBar(WS_VSCROLL));
    EXPECT_FALSE(hasBar(WS_HSCROLL));
    SCROLLINFO bar{SIF_ALL, 0, 0, 0, 0, 0};
    GetScrollInfo(control, SB_VERT, &bar);
    // The range counts from 0: ten rows give 9, and a page is the five rows that fit.
    EXPECT_EQ(bar.maximum, 9);
    EXPECT_EQ(bar.page, 5u);
    add(0, "a label that needs more room");   // below the last row that is seen
    serveMessages();
    // The width is taken from all rows and not just from those in sight, or the bar would come and
    // go while somebody scrolls.
    EXPECT_TRUE(hasBar(WS_HSCROLL));
    // The horizontal bar takes its height from the 80 pixels, which leaves four whole rows.
    // Fitting the height below then cuts off the rest, down to 64.
    EXPECT_EQ(send(TVM_GETVISIBLECOUNT), 4);
    EXPECT_EQ(KZTreeView_SetIntegralHeight(control), 1);
    RECT client;
    GetClientRect(control, &client);
    EXPECT_EQ(client.bottom, 4 * row);
    send(TVM_DELETEITEM, 0, TVI_ROOT);
    serveMessages();
    EXPECT_FALSE(hasBar(WS_VSCROLL) || hasBar(WS_HSCROLL));
}

TEST_F(Trees, AreScrolled) {
    makeTree(usual, {10, 10, 110, 10 + 5 * row});
    fillRows(20);
    // The answer is 1 if the view has moved and 0 if not, followed by the label of the top row.
    // \"0:15\" thus means that the end had been reached.
    const auto scroll = [&](uint32_t request, int32_t place = 0) {
        const intptr_t done = send(WM_VSCROLL, platform::halves(static_cast<int32_t>(request), place));
        return std::to_string(done) + ":" + top();
    };
    EXPECT_EQ(scroll(SB_LINEUP), "0:0");
    EXPECT_EQ(scroll(SB_LINEDOWN), "1:1");
    EXPECT_EQ(scroll(SB_PAGEDOWN), "1:6");
    // Twenty rows less the five that fit: 15 is the last position.
    EXPECT_EQ(scroll(SB_BOTTOM), "1:15");
    EXPECT_EQ(scroll(SB_LINEDOWN), "0:15");
    EXPECT_EQ(scroll(SB_THUMBPOSITION, 7), "1:7");
    EXPECT_EQ(scroll(SB_ENDSCROLL), "0:7");
    EXPECT_EQ(position(SB_VERT), 7);
    const auto turn = [&](int32_t keys, int32_t delta) {
        EXPECT_EQ(send(WM_MOUSEWHEEL, platform::halves(keys, delta)), 1);
        return top();
    };
    EXPECT_EQ(turn(0, -40), "7");
    EXPECT_EQ(turn(0, -40), "7");
    EXPECT_EQ(turn(MK_CONTROL, -120), "7");
    // Small turns add up until they make a notch of 120: two of 40 move nothing, the third moves
    // three rows. The turn with Ctrl in between neither scrolls nor counts, or the view would have
    // moved sooner.
    EXPECT_EQ(turn(0, -40), "10");
    // Two notches of three rows each, back from 10 to 4.
    EXPECT_EQ(turn(0, 240), "4");

    send(TVM_ENSUREVISIBLE, 0, named("8"));   // it is seen
    EXPECT_EQ(top(), "4");
    // Rows 4 to 8 are in sight, so 9 needs a single step. The view moves no further than it must.
    send(TVM_ENSUREVISIBLE, 0, named("9"));
    EXPECT_EQ(top(), "5");
    send(TVM_ENSUREVISIBLE, 0, named("2"));
    EXPECT_EQ(top(), "2");
    send(TVM_SELECTITEM, TVGN_FIRSTVISIBLE, named("19"));   // the last page stays full
    EXPECT_EQ(top(), "15");
    for (const char* last : {"19", "18", "17"}) send(TVM_DELETEITEM, 0, named(last));
    // 17 rows remain, and 17 - 5 = 12 is the last position that still fills the window.
    EXPECT_EQ(top(), "12");
}

TEST_F(Trees, FollowWhatIsExpanded) {
    makeTree(usual, {10, 10, 210, 10 + 5 * row});
    fill({"0", "1", "2", "3", " a", " b", " c", " d", " e", " f", "4", " g", " h"});
    // There are seven rows now, of which the last five are 2, 3, 4, g and h.
    expand("4");
    EXPECT_EQ(top(), "2");   // both children are seen
    // Six children and their parent don't fit into five rows. The parent goes to the top, so that
    // it isn't pushed out by its own children.
    expand("3");
    EXPECT_EQ(top(), "3");   // as many as there is room for
    send(TVM_SELECTITEM, TVGN_FIRSTVISIBLE, named("e"));
    // Row e has the index 8 among 13 open rows, which is also the last possible position.
    EXPECT_EQ(position(SB_VERT), 8);
    expand("3", TVE_COLLAPSE);
    EXPECT_EQ(top(), "2");   // no empty rows at the end
    select("f");             // opens what it lies in
    EXPECT_EQ(shown(), "0 1 2 3 a b c d e f 4 g h");
    EXPECT_FALSE(placeOf("f").isEmpty());
    expand("3", TVE_COLLAPSE);
    EXPECT_TRUE(placeOf("f").isEmpty());
    // The places below a closed branch must be worked out anew: h comes two rows after 4 again.
    EXPECT_EQ(placeOf("h").bottom, placeOf("4").bottom + 2 * row);
    EXPECT_EQ(position(SB_VERT), 2);
}

TEST_F(Trees, KnowWhatLiesUnderAPoint) {
    makeTree();
    fill({"a", " bcd"});
    expand("a");
    // One list serves for both kinds of pictures. It stays the property of the test, which takes
    // it out of the tree before destroying it.
    KZ_BITMAPLIST* pictures = KZImageList_Create(16, 16, ILC_MASK, 1, 1);
    EXPECT_EQ(send(TVM_SETIMAGELIST, TVSIL_NORMAL, reinterpret_cast<intptr_t>(pictures)), 0);
    send(TVM_SETIMAGELIST, TVSIL_STATE, reinterpret_cast<intptr_t>(pictures));
    set({.mask = TVIF_STATE, .item = named("bcd"), .state = 1 << 12, .stateMask = TVIS_STATEIMAGEMASK});
    serveMessages();
    // Two columns of 19 pixels for the levels, one for the state picture and one for the normal
    // picture put the label at 76.
    const int32_t y = row + 5, label = 2 * 19 + 19 + 19;
    EXPECT_EQ(placeOf("bcd").left, label);
    // Each step to the left tries the last pixel of a column: 75 is the picture, 56 the state
    // picture, 37 the button and 18 the indent. The first pixel behind the label counts as right
    // of it.
    const std::pair<int32_t, const char*> cases[] = {{label, "4bcd"},           {label - 1, "2bcd"},
                                                     {label - 19 - 1, "64bcd"}, {label - 38 - 1, "16bcd"},
                                                     {label - 57 - 1, "8bcd"},  {placeOf("bcd").right, "32bcd"}};
    for (const auto& [x, answer] : cases) EXPECT_EQ(hit(x, y), answer) << x;
    EXPECT_EQ(hit(5, 90), "1-");
    EXPECT_EQ(hit(-1, -1), std::to_string(TVHT_TOLEFT | TVHT_ABOVE) + "-");
    EXPECT_EQ(hit(200, 100), std::to_string(TVHT_TORIGHT | TVHT_BELOW) + "-");
    SetWindowLongA(control, GWL_STYLE, GetWindowLongA(control, GWL_STYLE) & ~intptr_t{TVS_HASLINES});
    EXPECT_FALSE(hasBar(TVS_HASBUTTONS | TVS_LINESATROOT));   // these need lines
    // Without lines the column for the button is gone, and a has no state picture, so its normal
    // picture begins at the left edge.
    EXPECT_EQ(hit(5, 5), "2a");
    EXPECT_EQ(send(TVM_SETIMAGELIST, TVSIL_NORMAL, intptr_t{}), reinterpret_cast<intptr_t>(pictures));
    send(TVM_SETIMAGELIST, TVSIL_STATE, intptr_t{});
    KZImageList_Destroy(pictures);
}

TEST_F(Trees, GoWhereKeysLead) {
    makeTree(usual, {10, 10, 110, 10 + 5 * row});
    SetFocus(control);
    // The tree is empty. The parent must hear the keys even when there is nothing that they could
    // move to.
    press({VK_DOWN, VK_RETURN});
    EXPECT_EQ(take(), "focus key40 return key13");
    fill({"0", " a", " b", "1", "2", "3", "4", "5", "6", "7"});
    // Without a selection, Down chooses the first item and doesn't skip to the second.
    EXPECT_EQ(after({VK_DOWN}), "0");   // none was selected
    take();
    // The first press opens the branch and leaves the selection; the second one steps into it.
    EXPECT_EQ(after({VK_RIGHT}), "0");
    EXPECT_EQ(take(), "expanding2:0 expanded2:0 key39");
    EXPECT_EQ(after({VK_RIGHT}), "a");
    // The 2 says that the keyboard has caused the change; 1 stands for the mouse and 0 for the
    // program. The key itself is told after its effect.
    EXPECT_EQ(take(), "changing2:0>a changed2:0>a key39");
    // Down goes on to b, and Backspace returns from there to the parent.
    EXPECT_EQ(after({VK_DOWN, VK_BACK}), "0");
    // The rows in sight are 0, a, b, 1 and 2, and Page Down first goes to the last of them.
    EXPECT_EQ(after({VK_NEXT}), "2");
    EXPECT_EQ(after({VK_END}), "7");
    EXPECT_EQ(top(), "3");
    // Page Up goes to the first row in sight in the same way, without scrolling.
    EXPECT_EQ(after({VK_PRIOR}), "3");
    EXPECT_EQ(after({VK_LEFT}), "2");   // from an item of the root
    pressKey(VK_CONTROL);
    take();
    // With Ctrl held the arrow scrolls and leaves the selection alone: the top row moves on from 2
    // to 3.
    EXPECT_EQ(after({VK_DOWN}), "2");
    EXPECT_EQ(take(), "key17 key40");
    releaseKey(VK_CONTROL);
    EXPECT_EQ(top(), "3");
    EXPECT_EQ(after({VK_HOME}), "0");
    // On an open item Left closes it and stays there.
    EXPECT_EQ(after({VK_LEFT}), "0");
    EXPECT_FALSE(stateOf("0") & TVIS_EXPANDED);
}

TEST_F(Trees, FindWhatIsTyped) {
    makeTree();
    fill({"Anna", "Änne", "Änderung", "bar", "Ananas"});
    SetFocus(control);
    EXPECT_EQ(typed("ä"), "Änne");
    char text[20] = "";
    EXPECT_EQ(typed("nd"), "Änderung");
    // The length is in bytes: ä takes two, n and d one each.
    EXPECT_EQ(send(TVM_GETISEARCHSTRINGA, 0, text), 4);
    EXPECT_STREQ(text, "änd");
    EXPECT_EQ(typed("b"), "bar");   // nothing begins so: the last letter alone
    // After a pause of about two seconds the typed text is forgotten, and the next letter begins a
    // new name.
    advanceClock(2100);
    serveMessages();
    EXPECT_EQ(send(TVM_GETISEARCHSTRINGA), 0);
    // The search goes on from the selected bar, so it meets Ananas before it comes round to Anna.
    EXPECT_EQ(typed("an"), "Ananas");
    // Ananas doesn't begin with \"ann\", so the search leaves it and continues at the first item.
    EXPECT_EQ(typed("n"), "Anna");   // and on from the top
    // Neither \"annx\" nor x alone fits a label, so the selection stays.
    EXPECT_EQ(typed("x"), "Anna");

    fill({"Folder", " Maier", " Mayer"});   // Backspace corrects the name before it leads to the parent
    expand("Folder");
    select("Maier");
    advanceClock(2100);
    serveMessages();
    EXPECT_EQ(typed("mai"), "Maier");
    // Takes back the i, so the y that follows makes \"may\".
    press({VK_BACK});
    EXPECT_EQ(typed("y"), "Mayer");
    advanceClock(2100);
    serveMessages();
    // The typed text has run out by now, so the same key leads to the parent.
    press({VK_BACK});
    EXPECT_EQ(selected(), "Folder");
}

TEST_F(Trees, AreClicked) {
    // Without dragging there is no need to wait for what the mouse does next, so the press itself
    // selects.
    makeTree(usual | TVS_DISABLEDRAGDROP);
    fill({"a", " b", "c"});
    pressButton(on("c"));
    serveMessages();
    EXPECT_EQ(selected(), "c");   // at once
    // The selection goes from nothing straight to c. The focus, which comes with the same press,
    // must not choose the first item in between.
    EXPECT_EQ(take(), "focus changing1:->c changed1:->c");
    releaseButton(on("c"));
    serveMessages();
    EXPECT_EQ(take(), "click");
    click(on("a", -10));   // its button
    EXPECT_EQ(take(), "expanding2:a expanded2:a click");
    EXPECT_EQ(selected(), "c");
    // Lets the time for a double click pass, or the next click would be joined to the one on the
    // button.
    advanceClock(1000);
    testing_platform::click(on("a"));
    click(on("a"));
    // The second click follows at once and counts as a double one. It closes the branch that the
    // button has opened, and its own click is told last.
    EXPECT_EQ(take(), "changing1:c>a changed1:c>a click double expanding1:a expanded1:a click");
}

// The parent selects or edits an item while it hears of a click, as by a menu that it shows.
TEST_F(Trees, LeaveWhatTheClickHasLedTo) {
    makeTree(usual | TVS_EDITLABELS);
    fill({"a", "b", "c"});
    const auto editor = [&] { return static_cast<HWND>(send(TVM_GETEDITCONTROL)); };
    // The left and the right button go through the same cases, since the parent may answer either
    // of them.
    for (const int32_t button : {1, 3}) {
        SCOPED_TRACE(button);
        const std::string told = button == 1 ? "click" : "rclick";
        // Clicks once while the parent answers from inside the notification, then lets the delay
        // for editing run out. The hook is removed at the end because it refers to the arguments
        // of this call.
        const auto clickOn = [&](const std::string& label, const std::function<void()>& answer) {
            act = [&](const std::string& word, NMHDR&) {
                if (word == told) answer();
            };
            rest();
            testing_platform::click(on(label), button);
            serveMessages();
            advanceClock(600);   // then a second click on a label would edit it
            serveMessages();
            act = nullptr;
        };
        clickOn("a", [] {});
        EXPECT_EQ(selected(), "a");
        // The parent's choice wins: the click must not go on to select b after the parent has
        // chosen c.
        clickOn("b", [&] { select("c"); });
        EXPECT_EQ(selected(), "c");
        clickOn("b", [&] { select("b"); });
        EXPECT_EQ(selected(), "b");
        EXPECT_EQ(editor(), 0u);
        // Once the field belongs to the clicked item and once to another one. In both cases the
        // rest of the click must not take away its focus or the selection.
        for (const char* edited : {"b", "a"}) {
            HWND opened = 0;
            clickOn("b", [&] { opened = static_cast<HWND>(send(TVM_EDITLABELA, 0, named(edited))); });
            EXPECT_NE(opened, 0u);
            EXPECT_EQ(editor(), opened) << edited;
            EXPECT_EQ(GetFocus(), opened) << edited;
            EXPECT_EQ(selected(), edited);
            // The 1 cancels the editing, so the next round starts without a field.
            send(TVM_ENDEDITLABELNOW, 1);
        }
        EXPECT_EQ(next(TVGN_DROPHILITE), 0u);
    }
}

TEST_F(Trees, LetItemsBeDragged) {
    makeTree();
    fill({"a", "b"});
    const POINT start = on("b");
    pressButton(start);
    serveMessages();
    // While it is open whether this becomes a click or a drag, the item is just highlighted. The
    // selection follows when the button is released.
    EXPECT_EQ(at(TVGN_DROPHILITE), "b");
    EXPECT_EQ(selected(), "a");   // which the focus has chosen
    // A movement of 4 pixels may still be an unsteady click; the fifth pixel starts the drag.
    moveMouse({start.x + 4, start.y});
    serveMessages();
    take();
    moveMouse({start.x + 5, start.y});
    serveMessages();
    EXPECT_EQ(take(), "drag:b");
    // The tree gives up the mouse and its highlight before the button is released, so the parent
    // can carry on the drag itself.
    EXPECT_EQ(GetCapture(), 0u);
    EXPECT_EQ(next(TVGN_DROPHILITE), 0u);
    releaseButton(start);
    serveMessages();
    EXPECT_EQ(selected(), "a");
    advanceClock(1000);
    click(start);
    EXPECT_EQ(selected(), "b");
    // Makes a new picture list with the label, one row high. The caller has to destroy it.
    auto* image = reinterpret_cast<KZ_BITMAPLIST*>(send(TVM_CREATEDRAGIMAGE, 0, named("b")));
    int32_t width = 0, height = 0;
    EXPECT_EQ(KZImageList_GetIconSize(image, &width, &height), 1);
    EXPECT_EQ(width, placeOf("b").width());
    EXPECT_EQ(height, row);
    KZImageList_Destroy(image);
}

TEST_F(Trees, LetLabelsBeEdited) {
    makeTree(usual | TVS_EDITLABELS);
    fill({"alt", "b"});
    const auto editor = [&] { return static_cast<HWND>(send(TVM_GETEDITCONTROL)); };
    // 600 milliseconds are longer than the tree waits before a click on a selected label opens the
    // field.
    const auto wait = [] {
        advanceClock(600);
        serveMessages();
    };
    click(on("alt"));
    wait();
    EXPECT_EQ(editor(), 0u);   // this click has brought the focus
    click(on("alt"));
    take();
    wait();
    ASSERT_NE(editor(), 0u);
    // The parent is asked before the tree loses the focus to the field, so a refusal leaves the
    // focus where it is.
    EXPECT_EQ(take(), "edit:alt nofocus");
    const int32_t width = placeOf("alt").width();
    typeText("Größe");
    serveMessages();
    RECT place;
    GetWindowRect(editor(), &place);
    // The field grows with its text, beyond the width of the old label.
    EXPECT_GT(place.width(), width);
    press({VK_RETURN});
    EXPECT_EQ(editor(), 0u);
    EXPECT_EQ(take(), "focus edited:alt=Größe");
    EXPECT_EQ(selected(), "alt");   // the parent changes it, or doesn't

    add(0, "c");
    select("b");
    click(on("b"));
    // The item goes while the delay is still running. The pending edit has to go with it.
    send(TVM_DELETEITEM, 0, named("b"));
    wait();
    EXPECT_EQ(editor(), 0u);   // nor is the next one edited
    add(0, "b");
    select("alt");
    take();

    click(on("alt"));
    // A key withdraws the pending edit, as it moves the selection on to c.
    press({VK_DOWN});   // the person has gone on
    wait();
    EXPECT_EQ(editor(), 0u);
    EXPECT_EQ(selected(), "c");
    select("alt");

    click(on("alt"));   // twice is no editing
    // Soon enough for a double click, which withdraws the edit that the first click has started.
    advanceClock(100);
    testing_platform::click(on("alt"));
    wait();
    EXPECT_EQ(editor(), 0u);

    const HWND opened = static_cast<HWND>(send(TVM_EDITLABELA, 0, named("b")));
    EXPECT_EQ(opened, editor());
    take();
    send(TVM_ENDEDITLABELNOW, 1);
    // A cancelled edit is told too, with no text instead of the old label.
    EXPECT_EQ(take(), "focus edited:b=(null)");
    send(TVM_EDITLABELA, 0, named("b"));
    typeText("mistaken");
    take();
    press({VK_ESCAPE});
    EXPECT_EQ(editor(), 0u);
    EXPECT_EQ(take(), "focus edited:b=(null)");
    send(TVM_EDITLABELA, 0, named("b"));
    take();
    send(TVM_DELETEITEM, 0, named("b"));   // ends it first
    EXPECT_EQ(take(), "focus edited:b=(null) changing0:b>alt changed0:b>alt delete:b");
    // The refusal fits the beginning of a word; the colon keeps it apart from \"edited\".
    refused = "edit:";
    EXPECT_EQ(send(TVM_EDITLABELA, 0, named("alt")), 0);
    EXPECT_EQ(editor(), 0u);
    refused.clear();
    SetWindowTextA(static_cast<HWND>(send(TVM_EDITLABELA, 0, named("alt"))), "kept");
    take();
    // The field is still open when the window ends, and its text must be told before that.
    DestroyWindow(control);   // what was written isn't lost
    EXPECT_NE(take().find("edited:alt=kept"), std::string::npos);
}

// News come from a server while somebody types a name.
TEST_F(Trees, LetPeopleTypeANameWhateverComesOfTheOtherItems) {
    // The flags say whether the editing goes on after the change and whether the row is still in
    // sight. The last member is the text that the parent is told if the editing ends.
    struct Case {
        const char* what;
        std::function<void()> change;
        bool stays = true, isSeen = true;
        const char* told = "(null)";
    };
    // The changes run after a tree has been made for their case, so they look up the items by
    // label when they are called. Deleting the item or its branch cancels the edit, while emptying
    // the tree hands over what was typed.
    for (const Case& each : std::vector<Case>{
             {"one comes", [&] { add(0, "new", TVI_FIRST); }},
             {"one goes", [&] { send(TVM_DELETEITEM, 0, named("a")); }},
             {"all are sorted", [&] { send(TVM_SORTCHILDREN, 0, TVI_ROOT); }},
             {"a branch opens", [&] { expand("a"); }},
             {"its branch closes", [&] { expand("z", TVE_COLLAPSE); }, true, false},
             {"another one is selected", [&] { select("row 19"); }},
             {"other lines", [&] { SetWindowLongA(control, GWL_STYLE, static_cast<intptr_t>(WS_CHILD | WS_VISIBLE)); }},
             {"it goes", [&] { send(TVM_DELETEITEM, 0, named("old")); }, false},
             {"its branch goes", [&] { send(TVM_DELETEITEM, 0, named("z")); }, false},
             {"all go", [&] { send(TVM_DELETEITEM, 0, TVI_ROOT); }, false, true, "Anna"},
         }) {
        SCOPED_TRACE(each.what);
        makeTree(usual | TVS_EDITLABELS);
        fill({"z", " old", "a", " inner"});
        // Enough rows that selecting the last one may scroll the edited row away. The field must
        // then still lie over a label that is in sight.
        for (int32_t row = 0; row < 20; ++row) add(0, ("row " + std::to_string(row)).c_str());
        const auto edit = static_cast<HWND>(send(TVM_EDITLABELA, 0, named("old")));
        typeText("Anna");
        serveMessages();
        take();
        each.change();
        serveMessages();
        // The text must be missing exactly when the editing goes on: for a case that stays,
        // finding it would mean that the edit was cancelled.
        EXPECT_EQ(take().find(std::string("edited:old=") + each.told) == std::string::npos, each.stays);
        EXPECT_EQ(GetFocus(), each.stays ? edit : control);
        if (each.stays) {
            if (each.isSeen) {
                RECT field, client;
                GetWindowRect(edit, &field);
                GetClientRect(control, &client);
                const RECT label = placeOf("old");
                EXPECT_EQ(label.within(client), label);
                // The label is measured from the client area and the field from the screen, so the
                // point has to be converted before they are compared.
                POINT middle{label.left + 2, (label.top + label.bottom) / 2};
                ClientToScreen(control, &middle);
                EXPECT_TRUE(field.contains(middle));
            }
            // Going on in the same field shows that neither the text nor the place of the cursor
            // was lost: the result is \"Anna Maria\".
            typeText(" Maria");
            press({VK_RETURN});
            EXPECT_NE(take().find("edited:old=Anna Maria"), std::string::npos);
        }
        DestroyWindow(control);
    }
}

// Who hears that the tree has the keys again may edit the next label at once.
TEST_F(Trees, ANewLabelBelongsToTheItemThatWasEdited) {
    makeTree(usual | TVS_EDITLABELS);
    fill({"a", "b"});
    SetWindowTextA(static_cast<HWND>(send(TVM_EDITLABELA, 0, named("a"))), "new");
    take();
    // Kept to pass messages on and to be put back at the end, since the replacement refers to
    // variables of this test.
    const auto hears = own;
    // The flag belongs to the lambda and is cleared by the first use. Without it each return of
    // the focus would open the field again.
    own = [&, goesOn = true](uint32_t message, uintptr_t word, intptr_t value) mutable {
        const bool isFocus = message == WM_NOTIFY && reinterpret_cast<NMHDR*>(value)->code == NM_SETFOCUS;
        if (isFocus && std::exchange(goesOn, false)) send(TVM_EDITLABELA, 0, named("b"));
        return hears(message, word, value);
    };
    // The focus is told before the result, so the second edit begins while the first one still has
    // its text to deliver. That text must go to a and not to b.
    send(TVM_ENDEDITLABELNOW);
    const std::string heard = take();
    EXPECT_NE(heard.find("edited:a=new"), std::string::npos) << heard;
    own = hears;
}

TEST_F(Trees, HaveCheckBoxes) {
    makeTree(usual | TVS_CHECKBOXES);
    fill({"a", "b"});
    // The number of the state picture lies from bit 12 upwards: 1 is the empty box and 2 the
    // ticked one, so taking off 1 gives 0 or 1.
    const auto isChecked = [&](const char* label) { return (stateOf(label) >> 12) - 1; };
    EXPECT_EQ(isChecked("a"), 0u);
    click(on("a", -10));
    EXPECT_EQ(isChecked("a"), 1u);
    select("b");
    press({VK_SPACE});
    EXPECT_EQ(isChecked("b"), 1u);
    press({VK_SPACE});
    EXPECT_EQ(isChecked("b"), 0u);
    fill({"Anna Berg"});
    // The space belongs to the name that is being typed and must not tick the item that has been
    // found so far.
    typeText("Anna B");
    EXPECT_EQ(isChecked("Anna Berg"), 0u);
    press({VK_ESCAPE});
    typeText("Annette");   // isn't there
    // Even after a name that finds nothing, a space still counts as typing. It would otherwise
    // tick Anna Berg, where the first letters have led.
    press({VK_SPACE});
    EXPECT_EQ(isChecked("Anna Berg"), 0u);
}

TEST_F(Trees, OpenOneBranchAtATime) {
    makeTree(usual | TVS_SINGLEEXPAND | TVS_DISABLEDRAGDROP);
    fill({"a", " b", "  c", "d", " e"});
    click(on("a"));
    // Opening b must not close a, as b lies inside it. The click on d then closes the whole
    // branch.
    click(on("b"));
    EXPECT_EQ(shown(), "a b c d");
    click(on("d"));
    EXPECT_EQ(shown(), "a d e");
}

TEST_F(Trees, TakeClicksBesideTheLabel) {
    makeTree(TVS_FULLROWSELECT | TVS_DISABLEDRAGDROP | TVS_TRACKSELECT);
    fill({"a", "b"});
    // 150 pixels from the label, where the row is empty. Selecting the full row makes it count,
    // and the highlight reaches that far.
    click(on("b", 150));
    EXPECT_EQ(selected(), "b");
    EXPECT_EQ(pixelAt(200, 10 + row + 2), pixelOf(COLOR_HIGHLIGHT));
    // A point near the bottom of the first row, where the line under the label appears while the
    // pointer is on it.
    const auto line = [&] { return pixelAt(10 + 3, 10 + row - 2); };
    moveMouse(on("a"));
    EXPECT_EQ(line(), pixelOf(COLOR_HIGHLIGHT));
    // The qualified name is needed because the tree fixture has an at() of its own, which gives
    // the label for a relation.
    moveMouse(ControlTest::at(300, 200));
    EXPECT_EQ(line(), pixelOf(COLOR_WINDOW));
}

TEST_F(Trees, ShowWholeLabelsThatAreCutOff) {
    makeTree(usual, {10, 10, 110, 110});
    fill({"short", "Donaudampfschifffahrtsgesellschaft & Co.", "Grundschule am Mühlbach"});
    // Moves the pointer and lets 0.9 seconds pass in small steps. Messages are served at each
    // step, so that a timer which starts another one gets its turn. The result is empty if no
    // tooltip is in sight.
    const auto tip = [&](POINT point) {
        moveMouse(point);
        for (int32_t time = 0; time < 9; ++time) {
            serveMessages();
            advanceClock(100);
        }
        const HWND window = FindWindowA(control_classes::tooltip, nullptr);
        return window && IsWindowVisible(window) ? textOfWindow(window) : "";
    };
    EXPECT_EQ(tip(on("short")), "");
    // The & has to appear as it is written, and not be swallowed as the mark of a shortcut key.
    EXPECT_EQ(tip(on("Donaudampfschifffahrtsgesellschaft & Co.")), "Donaudampfschifffahrtsgesellschaft & Co.");
    EXPECT_EQ(tip(on("Grundschule am Mühlbach")), "Grundschule am Mühlbach");
    EXPECT_EQ(tip(on("short")), "");
    SetWindowLongA(control, GWL_STYLE, GetWindowLongA(control, GWL_STYLE) | TVS_NOTOOLTIPS);
    EXPECT_EQ(tip(on("Grundschule am Mühlbach")), "");
    DestroyWindow(control);
    // The tooltip is a window of its own and must end with the tree.
    EXPECT_EQ(FindWindowA(control_classes::tooltip, nullptr), 0u);
}

TEST_F(Trees, ShowWhatIsSelected) {
    makeTree(usual | TVS_SHOWSELALWAYS);
    fill({"a", "b"});
    select("a");
    // The last column of the label lies inside the highlight but beside the letter, so the pixel
    // shows the pure background.
    const auto shade = [&] { return pixelAt(10 + placeOf("a").right - 1, 11); };
    // Without the focus the selection stays in sight because of the style, in a paler colour.
    EXPECT_EQ(shade(), pixelOf(COLOR_INACTIVECAPTION));
    SetFocus(control);
    EXPECT_EQ(shade(), pixelOf(COLOR_HIGHLIGHT));
    EnableWindow(control, 0);
    EXPECT_EQ(shade(), pixelOf(COLOR_BTNFACE));
    EnableWindow(control, 1);
    send(TVM_SETBKCOLOR, 0, 0x0000FF);
    // The message takes the colour with red in the lowest byte, while a pixel has red in the
    // highest of its three: 0x0000FF turns into 0xFF0000.
    EXPECT_EQ(pixelAt(150, 90), 0xFF0000u);
    // A value of -1 goes back to the system colour, and the answer is the colour that was set
    // before.
    EXPECT_EQ(send(TVM_SETBKCOLOR, 0, -1), 0xFF);
    send(WM_SETREDRAW, 0);
    send(TVM_DELETEITEM, 0, TVI_ROOT);
    // Neither the new colour nor the deletion may be painted while redrawing is off. Switching it
    // on again has to make up for both.
    EXPECT_EQ(pixelAt(150, 90), 0xFF0000u);
    send(WM_SETREDRAW, 1);
    EXPECT_EQ(pixelAt(150, 90), pixelOf(COLOR_WINDOW));
}

// A timer reads it once more, at once or branch by branch, and one has come above: somebody goes on seeing the same rows, and has selected and
// ticked the same ones. Scripts hear of no other one meanwhile. Some branches are read when they open.
TEST_F(Trees, StayAsTheyWereWhenATimerFillsThemAnew) {
    // Four runs: emptied in one step or one root item after the other, with the children added at
    // once or when their branch opens.
    for (const bool isAtOnce : {true, false})
        for (const bool isReadLater : {false, true}) {
            makeTree(usual | TVS_CHECKBOXES, {10, 10, 210, 10 + 5 * row});
            const auto fillBranch = [&](HTREEITEM branch) {
                for (const char* each : {"1", "2", "3"}) add(branch, (labelOf(branch) + each).c_str());
            };
            // Fills a branch that is opened while it is empty. In the runs without late reading
            // the children are there already, and this does nothing.
            act = [&](const std::string& word, const NMHDR& header) {
                if (!word.starts_with("expanding2")) return;
                const HTREEITEM branch = reinterpret_cast<const NMTREEVIEWA&>(header).newItem.item;
                if (!next(TVGN_CHILD, branch)) fillBranch(branch);
            };
            const auto fillAll = [&] {
                for (const char* each : {"a", "b", "c", "d"}) {
                    const TVITEMA later{
                        .mask = TVIF_TEXT | TVIF_CHILDREN, .text = const_cast<char*>(each), .children = 1};
                    const TVINSERTSTRUCTA inserted{0, TVI_LAST, later};
                    if (isReadLater)
                        send(TVM_INSERTITEMA, 0, reinterpret_cast<intptr_t>(&inserted));
                    else
                        fillBranch(add(0, each));
                }
            };
            fillAll();
            for (const char* each : {"b", "d"}) expand(each);
            // Puts b1 at the top, so the check afterwards can tell a kept row from a kept number:
            // with one more item above, the same row has a higher index.
            send(TVM_SELECTITEM, TVGN_FIRSTVISIBLE, named("b1"));
            click(on("b2"));
            typeKey(VK_SPACE);
            serveMessages();
            take();
            {
                const platform::Unprompted timer(true);
                // After this the loop below finds nothing left. In the other runs it takes the
                // root items one at a time, and the selection would wander from one to the next.
                if (isAtOnce) send(TVM_DELETEITEM, 0, TVI_ROOT);
                while (next(TVGN_ROOT)) send(TVM_DELETEITEM, 0, next(TVGN_ROOT));
                add(0, "new");
                fillAll();
            }
            serveMessages();
            // All items are new ones with new handles, yet b and d are open again and a and c are
            // not. With late reading, their children have to be asked for anew.
            EXPECT_EQ(shown(), "new a b b1 b2 b3 c d d1 d2 d3") << isAtOnce << isReadLater;
            EXPECT_EQ(top() + selected(), "b1b2") << isAtOnce << isReadLater;
            EXPECT_EQ(stateOf("b2") >> 12, 2u);
            const std::string told = take();
            // A 0 would mean that the program has changed the selection, and the parent would take
            // it for a real choice of another item.
            EXPECT_EQ(told.find("changed0:"), std::string::npos) << told;
            DestroyWindow(control);
        }
}

// The branches have one name, and so have the items in them. Only the branches have keys.
TEST_F(Trees, KeepWhatIsSelectedInTheBranchOfANamesake) {
    makeTree();
    // Builds the tree once more in the given order and returns the item below the branch with key
    // 2, which is the one that must stay selected.
    const auto fillAnew = [&](const std::vector<size_t>& keys) {
        send(TVM_DELETEITEM, 0, TVI_ROOT);
        HTREEITEM ordersOfTwo = 0;
        for (const size_t key : keys) {
            char name[] = "Müller";
            const TVINSERTSTRUCTA branch{0, TVI_LAST, {.mask = TVIF_TEXT | TVIF_PARAM, .text = name, .key = key}};
            const HTREEITEM orders =
                add(static_cast<HTREEITEM>(send(TVM_INSERTITEMA, 0, reinterpret_cast<intptr_t>(&branch))), "Orders");
            if (key == 2) ordersOfTwo = orders;
        }
        return ordersOfTwo;
    };
    send(TVM_SELECTITEM, TVGN_CARET, fillAnew({1, 2, 3}));
    // The wanted branch comes first, second and last in turn, so neither its position nor the
    // common name can lead to it. The key of the branch has to decide, as the item inside has
    // none.
    for (const std::vector<size_t>& keys : {std::vector<size_t>{2, 3}, {3, 2}, {1, 3, 2}}) {
        const platform::Unprompted timer(true);
        const HTREEITEM orders = fillAnew(keys);
        serveMessages();
        EXPECT_EQ(next(TVGN_CARET), orders) << keys.size() << keys.front();
    }
}

TEST_F(Trees, GiveSomebodyWhatHeHasSeenUnderThePointer) {
    makeTree();
    fill({"a", "b", "c"});
    // The point is taken once and stays the same, while the rows move down beneath it.
    const POINT place = on("b");
    const auto insert = [&](const char* label) {
        const platform::Unprompted timer(true);
        add(0, label, TVI_FIRST);
        serveMessages();
    };
    insert("new");
    click(place);
    // By now a lies under the pointer, but the list moved just before the click. The person has
    // aimed at b, so b is meant.
    EXPECT_EQ(selected(), "b");
    insert("newer");
    rest();
    click(place);
    // After a rest the person has had time to see the change, so the click means what lies there
    // now: of newer, new, a, b and c the second row.
    EXPECT_EQ(selected(), "new");
    rest();
    for (int32_t i = 0; i < 50; ++i) insert(("newest " + std::to_string(i)).c_str());
    click(place);   // it is out of sight
    // Fifty rows have pushed new out of the window. The click must not fall on the row that has
    // come to lie under the pointer instead.
    EXPECT_EQ(selected(), "new");
}

}   // namespace
