// Tree views: items and their order, what is selected and expanded, what the parent hears and may refuse.

#include "tree_fixture.h"

namespace {

using namespace testing_platform;

// Adds nothing to the fixture; its tests check the answers to messages and, through take(), the
// exact order of what the parent was told since the last take().
class TreeItems : public TreeTest {};

TEST_F(TreeItems, GoWhereTheProgramPutsThem) {
    makeTree();
    fill({"b", "B", "c"});
    add(0, "b2", TVI_SORT);
    add(0, "a", TVI_SORT);
    const HTREEITEM second = add(0, "b", TVI_SORT);   // behind all that are equal
    // Case doesn't count in the order: the new b equals both b and B, so it goes behind them, and
    // b2 follows because it is longer.
    EXPECT_EQ(shown(), "a b B b b2 c");
    EXPECT_EQ(next(TVGN_NEXT, second), named("b2"));
    add(0, "first", TVI_FIRST);
    const HTREEITEM child = add(second, "child");
    EXPECT_NE(add(0, "after", second), 0u);
    EXPECT_EQ(shown(), "first a b B b after b2 c");
    // The item to insert after must lie directly under the given parent. Child lies under second
    // and not at the root, so the insertion fails instead of falling back to the end.
    EXPECT_EQ(add(0, "x", child), 0u);   // no child of that parent
    EXPECT_EQ(add(4711, "x"), 0u);       // no item at all
    EXPECT_EQ(add(second, "x", 4711), 0u);
    // Eight items at the root and the hidden child make nine. The three refused insertions have
    // left nothing behind.
    EXPECT_EQ(send(TVM_GETCOUNT), 9);
    EXPECT_EQ(KZTreeView_GetLevel(control, child), 1);
    EXPECT_EQ(KZTreeView_GetLevel(control, second), 0);
}

TEST_F(TreeItems, AddedInOrderStayInOrder) {
    makeTree();
    fill({"Ulm", "Aachen"});   // not in order: nothing can be relied on
    add(0, "Bonn", TVI_SORT);
    // Bonn ends up behind Aachen, the last item that isn't greater, and not before Ulm, the first
    // one that is greater.
    EXPECT_EQ(shown(), "Ulm Aachen Bonn");
    send(TVM_SORTCHILDREN);
    for (const char* city : {"Überlingen", "köln", "Zwickau", "Äpfingen", "Köln"}) add(0, city, TVI_SORT);
    // Umlauts count as their base letters: Überlingen stands before Ulm because b comes before l.
    // The two spellings of Köln are equal, so the one added later stands behind.
    EXPECT_EQ(shown(), "Aachen Äpfingen Bonn köln Köln Überlingen Ulm Zwickau");
    set({.mask = TVIF_TEXT, .item = named("Aachen"), .text = const_cast<char*>("Wien")});
    // The new label doesn't move its item, so Wien now stands before Äpfingen and the order is
    // broken. Yssum must still find its gap between Ulm and Zwickau.
    add(0, "Yssum", TVI_SORT);
    EXPECT_EQ(shown(), "Wien Äpfingen Bonn köln Köln Überlingen Ulm Yssum Zwickau");
}

TEST_F(TreeItems, AreExpandedAndCollapsed) {
    makeTree();
    fill({"a", " b", "  c", "d"});
    EXPECT_EQ(expand("d"), 0);   // nothing to expand
    // None of these codes may open the item or reach the parent. The list taken below would show
    // it, as it holds a single opening.
    for (const uintptr_t unknown : {0u, 4u, 5u, 0x8002u}) EXPECT_EQ(expand("a", unknown), 0) << unknown;
    EXPECT_EQ(expand("a"), 1);
    EXPECT_EQ(expand("a"), 0);
    // The digit is the action that the parent is told: 2 for opening, 1 for closing. The second
    // call finds the item open, so it returns 0 and tells nothing.
    EXPECT_EQ(take(), "expanding2:a expanded2:a");
    EXPECT_EQ(expand("b", TVE_TOGGLE), 1);
    EXPECT_EQ(shown(), "a b c d");
    select("c");
    take();
    refused = "changing";   // what is selected may not be hidden then
    EXPECT_EQ(expand("a", TVE_COLLAPSE), 0);
    refused = "expanding";
    EXPECT_EQ(expand("d", TVE_COLLAPSE), 0);
    EXPECT_EQ(expand("a", TVE_COLLAPSE), 0);
    refused.clear();
    take();
    EXPECT_EQ(expand("a", TVE_TOGGLE), 1);
    // No change of selection is told here, since a has been selected already: the attempt above
    // moved the selection out of the branch before the parent refused the closing itself.
    EXPECT_EQ(take(), "expanding1:a expanded1:a");
    EXPECT_EQ(selected(), "a");
    // TVIS_EXPANDEDONCE outlives the closing. The next test relies on that to fill a branch a
    // single time.
    EXPECT_EQ(stateOf("a"), TVIS_SELECTED | TVIS_FOCUSED | TVIS_EXPANDEDONCE);
    expand("a");
    take();
    EXPECT_EQ(expand("a", TVE_COLLAPSE | TVE_COLLAPSERESET), 1);
    // The reset deletes the children between the two notifications, the innermost first, so the
    // parent hears expanded1 when the branch is already empty.
    EXPECT_EQ(take(), "expanding1:a delete:c delete:b expanded1:a");
}

TEST_F(TreeItems, AreFilledWhenTheyAreFirstExpanded) {
    makeTree();
    // The item claims children that it doesn't have yet. Without that claim expanding it would do
    // nothing, and the parent would get no occasion to add them.
    TVINSERTSTRUCTA inserted{
        0, TVI_LAST, {.mask = TVIF_TEXT | TVIF_CHILDREN, .text = const_cast<char*>("a"), .children = 1}};
    send(TVM_INSERTITEMA, 0, reinterpret_cast<intptr_t>(&inserted));
    act = [&](const std::string& word, NMHDR&) {
        // The state is read while the opening is still being asked for, so the flag is missing the
        // first time and set the second time.
        if (word == "expanding2:a" && !(stateOf("a") & TVIS_EXPANDEDONCE))
            for (const char* label : {"b", "c"}) add(named("a"), label);
    };
    serveMessages();
    // The second round would show \"a b c b c\" if the branch were filled again.
    for (int32_t time = 0; time < 2; ++time) {
        EXPECT_EQ(expand("a"), 1);
        EXPECT_EQ(shown(), "a b c");
        EXPECT_FALSE(placeOf("c").isEmpty());
        expand("a", TVE_COLLAPSE);
    }
    send(TVM_DELETEITEM, 0, named("b"));
    send(TVM_DELETEITEM, 0, named("c"));
    // A count that the program has set stays after the last child is gone. Where the tree counts
    // for itself, as in the next test, it falls to 0.
    EXPECT_EQ(get(named("a")).children, 1);   // the program says so
}

TEST_F(TreeItems, TellOfTheirEndChildrenFirst) {
    makeTree();
    fill({"a", " b", "  c", " d", "e"});
    expand("a");
    select("b");
    take();
    const HTREEITEM gone = named("b");
    EXPECT_EQ(send(TVM_DELETEITEM, 0, gone), 1);
    // The child c is told before its parent. The selection leaves b for its sibling d before the
    // end of b is told, so the parent never hears of b as deleted and still selected.
    EXPECT_EQ(take(), "delete:c changing0:b>d changed0:b>d delete:b");
    EXPECT_EQ(send(TVM_DELETEITEM, 0, gone), 0);
    add(0, "new");   // has the place of an old one, but not its handle
    // An old handle must not reach the item that has taken over the place, so reading, writing and
    // deleting through it fail.
    EXPECT_EQ(labelOf(gone), "-");
    EXPECT_EQ(set({.mask = TVIF_TEXT, .item = gone, .text = const_cast<char*>("x")}), 0);
    send(TVM_DELETEITEM, 0, named("d"));
    // No sibling is left in the branch, so the selection goes up to a.
    EXPECT_EQ(take(), "changing0:d>a changed0:d>a delete:d");
    EXPECT_EQ(get(named("a")).children, 0);   // its button goes
    EXPECT_EQ(stateOf("a") & TVIS_EXPANDED, 0u);
    EXPECT_EQ(send(TVM_DELETEITEM, 0, TVI_ROOT), 1);
    EXPECT_EQ(take(), "delete:a delete:e delete:new");
    fill({"a", " b"});
    DestroyWindow(control);
    // Destroying the window tells of each item too, so a parent can release there what it has
    // attached to the items.
    EXPECT_EQ(take(), "delete:b delete:a");
}

// Scripts hear of the item that is selected afterwards, and of none that goes, too.
TEST_F(TreeItems, SelectOneThatStaysWhenABranchGoes) {
    const struct {
        const char *gone, *heard;
    } cases[] = {{"b", "changing0:b1>c changed0:b1>c delete:b1 delete:b2 delete:b3 delete:b"},
                 {"c", "changing0:c1>a changed0:c1>a delete:c1 delete:c"}};
    makeTree();
    fill({"a", "b", " b1", " b2", " b3", "c", " c1"});
    // The cases share one tree. When the turn of c comes, b is gone already, and a is the one root
    // item that stays.
    for (const auto& each : cases) {
        // The first child is selected and not the branch itself. A selection that moved step by
        // step would pass b2 and b3, and the parent would hear of items that are about to go.
        select(each.gone + std::string("1"));
        take();
        send(TVM_DELETEITEM, 0, named(each.gone));
        EXPECT_EQ(take(), each.heard);
    }
}

// The place of the first one is free then, and was taken for an item wherever there is none: below the last row, or when nothing is selected.
TEST_F(TreeItems, AreNotFoundWhereThereIsNone) {
    makeTree();
    fill({"a", "b"});
    send(TVM_DELETEITEM, 0, named("a"));
    EXPECT_EQ(labelOf(0), "-");
    select("b");
    // Selecting no item at all is a valid request and takes the selection away.
    EXPECT_EQ(send(TVM_SELECTITEM, TVGN_CARET), 1);
    serveMessages();   // which paint it
    add(0, "new");     // lies there
    // The new item would look selected if \"none\" were still stored as the place that it has just
    // taken.
    EXPECT_EQ(stateOf("new"), 0u);
    EXPECT_GT(placeOf("new").width(), 10);
}

// While its end is told, an item still says where it stood; nothing can be done with it any more.
TEST_F(TreeItems, CanBeAskedUntilTheirEndIsTold) {
    makeTree();
    fill({"a", " b", " c"});
    std::string seen;
    act = [&](const std::string& word, NMHDR& header) {
        if (!word.starts_with("delete")) return;
        const HTREEITEM item = reinterpret_cast<const NMTREEVIEWA&>(header).oldItem.item;
        // For c this gives its parent a, its previous sibling b and \"-\" for the missing next
        // one.
        seen += labelOf(next(TVGN_PARENT, item)) + labelOf(next(TVGN_PREVIOUS, item)) + labelOf(next(TVGN_NEXT, item));
        EXPECT_EQ(send(TVM_DELETEITEM, 0, item), 0);
        EXPECT_EQ(send(TVM_SELECTITEM, TVGN_CARET, item), 0);
        EXPECT_EQ(add(item, "late"), 0u);
    };
    send(TVM_DELETEITEM, 0, named("c"));
    EXPECT_EQ(seen, "ab-");
    // The parent deletes everything while the deletion of a is still going on. The outer call must
    // cope with finding its remaining work done.
    act = [&](const std::string& word, NMHDR&) {
        if (word == "delete:b") send(TVM_DELETEITEM, 0, TVI_ROOT);
    };
    send(TVM_DELETEITEM, 0, named("a"));
    EXPECT_EQ(send(TVM_GETCOUNT), 0);
}

TEST_F(TreeItems, GiveAndTakeTheirValues) {
    makeTree();
    fill({"Größe", "b"});
    const HTREEITEM item = named("Größe");
    char text[10] = "before";
    // The ö and the ß take two bytes each, so the five letters need seven bytes and the
    // terminating zero an eighth. With less room the call fails and leaves the buffer as it was,
    // instead of cutting a letter in half.
    TVITEMA asked{.mask = TVIF_TEXT, .item = item, .text = text, .textSize = 7};   // the label and its end need 8
    EXPECT_EQ(send(TVM_GETITEMA, 0, reinterpret_cast<intptr_t>(&asked)), 0);
    EXPECT_STREQ(text, "before");
    asked.textSize = 8;
    EXPECT_EQ(send(TVM_GETITEMA, 0, reinterpret_cast<intptr_t>(&asked)), 1);
    EXPECT_STREQ(text, "Größe");
    EXPECT_EQ(
        set({.mask = TVIF_STATE | TVIF_PARAM, .item = item, .state = UINT32_MAX, .stateMask = TVIS_BOLD, .value = 7}),
        1);
    // The mask decides which bits are taken over: of the 32 that were offered, the bold one alone
    // arrives.
    EXPECT_EQ(get(item).state, TVIS_BOLD);
    EXPECT_EQ(get(item).value, 7);
    set({.mask = TVIF_STATE, .item = item, .state = TVIS_FOCUSED, .stateMask = 0xFFFF});
    // Setting the focused state selects the item in the usual way, so the parent can refuse it.
    // Below, b gets TVIS_CUT from the same call but not the selection.
    EXPECT_EQ(selected(), "Größe");
    refused = "changing";
    set({.mask = TVIF_STATE, .item = named("b"), .state = TVIS_FOCUSED | TVIS_CUT, .stateMask = 0xFFFF});
    EXPECT_EQ(selected(), "Größe");
    EXPECT_EQ(stateOf("b"), TVIS_CUT);
    set({.mask = TVIF_STATE, .item = item, .state = TVIS_DROPHILITED, .stateMask = TVIS_DROPHILITED});
    EXPECT_EQ(at(TVGN_DROPHILITE), "Größe");
    set({.mask = TVIF_STATE, .item = item, .state = 0, .stateMask = TVIS_DROPHILITED});
    EXPECT_EQ(next(TVGN_DROPHILITE), 0u);
}

TEST_F(TreeItems, AskTheParentForWhatItKeeps) {
    makeTree();
    const std::string longText(400, 'w');
    act = [&](const std::string&, NMHDR& header) {
        if (header.code != TVN_GETDISPINFOA) return;
        // The parent may answer a request for text in two ways: write into the buffer that it is
        // given, or put a pointer to its own text in its place. The long label takes the second
        // way, the short ones take the first.
        TVITEMA& asked = reinterpret_cast<NMTVDISPINFOA&>(header).item;
        if (asked.mask == TVIF_CHILDREN) asked.children = asked.value == 1;
        if (asked.mask == TVIF_TEXT && asked.value == 1) asked.text = const_cast<char*>(longText.c_str());
        if (asked.mask == TVIF_TEXT && asked.value != 1) strcpy(asked.text, asked.value == 2 ? "b" : "a");
    };
    // Indexed by the value of the item, so place 0 stays unused.
    HTREEITEM items[4] = {};
    for (const intptr_t value : {1, 2, 3}) {
        TVINSERTSTRUCTA inserted{0,
                                 value == 3 ? TVI_SORT : TVI_LAST,
                                 {.mask = TVIF_TEXT | TVIF_CHILDREN | TVIF_PARAM,
                                  .text = LPSTR_TEXTCALLBACK,
                                  .children = I_CHILDRENCALLBACK,
                                  .value = value}};
        items[value] = static_cast<HTREEITEM>(send(TVM_INSERTITEMA, 0, reinterpret_cast<intptr_t>(&inserted)));
    }
    EXPECT_EQ(labelOf(items[1]), "?");
    send(TVM_SORTCHILDREN);
    // Sorting has to ask for the labels too: they are a, b and a row of w, which turns the items
    // round to 3, 2, 1.
    EXPECT_EQ(next(TVGN_ROOT), items[3]);
    EXPECT_EQ(next(TVGN_NEXT, items[2]), items[1]);
    serveMessages();
    EXPECT_EQ(send(TVM_EXPAND, TVE_EXPAND, items[2]), 0);
    // Item 1 claims children and opens although it has none. Item 2 denies them and doesn't open.
    EXPECT_EQ(send(TVM_EXPAND, TVE_EXPAND, items[1]), 1);
    RECT place{static_cast<int32_t>(items[1]), 0, 0, 0};
    send(TVM_GETITEMRECT, 1, reinterpret_cast<intptr_t>(&place));
    // 400 letters at more than 5 pixels each. A label cut to a short buffer would stay below that.
    EXPECT_GT(place.width(), 2000);
}

TEST_F(TreeItems, SortedOnesAreShownFromTheFirst) {
    makeTree();
    for (const char* label : {"d", "c", "b", "a"}) {
        add(0, label);
        serveMessages();
        EXPECT_EQ(send(TVM_SORTCHILDREN), 1);
        // Each new label sorts before the one that was at the top. The view must stay at the start
        // and not follow the old first row down.
        EXPECT_EQ(top(), label);
    }
    EXPECT_EQ(shown(), "a b c d");
}

// A comparison may contradict itself, delete items, and end the window.
TEST_F(TreeItems, AreSortedByTheProgram) {
    makeTree();
    fill({"a", " c", " b", " d", "z"});
    TVSORTCB sort{named("a"), nullptr, 0};
    EXPECT_EQ(send(TVM_SORTCHILDREN, 1, named("a")), 0);
    // Without a comparison the labels decide, so c, b, d below a become b, c, d.
    EXPECT_EQ(KZTreeView_SortAllCB(control, &sort), 1);
    expand("a");
    EXPECT_EQ(shown(), "a b c d z");
    // Gives each item the code of its first letter as its value, since a comparison receives the
    // values and not the labels.
    for (HTREEITEM item = next(TVGN_ROOT); item; item = next(TVGN_TREENEXT, item))
        set({.mask = TVIF_PARAM, .item = item, .value = labelOf(item)[0]});
    // The third argument is the 1 from the structure, handed through to each call. Here b - a
    // turns the order round, at the root and inside a alike.
    sort = {0, [](intptr_t a, intptr_t b, intptr_t own) { return static_cast<int32_t>((b - a) * own); }, 1};
    KZTreeView_SortAllCB(control, &sort);
    EXPECT_EQ(shown(), "z a d c b");
    // Static, because a lambda that captures nothing is needed to become a plain function pointer,
    // and such a lambda can't reach a local variable.
    static HWND tree;
    tree = control;
    // Claims that each item belongs behind the other, whichever way round they are compared. The
    // sorting must still end and keep all items, the 5 old ones and the 100 new.
    sort.compare = [](intptr_t, intptr_t, intptr_t) { return 1; };
    for (int32_t count = 0; count < 100; ++count) add(0, std::to_string(count).c_str());
    EXPECT_EQ(send(TVM_SORTCHILDRENCB, 0, reinterpret_cast<intptr_t>(&sort)), 1);
    EXPECT_EQ(send(TVM_GETCOUNT), 105);
    // Each comparison deletes the first item of the root, so the list that is being sorted shrinks
    // under the sorting.
    sort.compare = [](intptr_t, intptr_t, intptr_t) {
        SendMessageA(tree, TVM_DELETEITEM, 0, SendMessageA(tree, TVM_GETNEXTITEM, TVGN_ROOT, 0));
        return -1;
    };
    send(TVM_SORTCHILDRENCB, 0, reinterpret_cast<intptr_t>(&sort));
    EXPECT_LT(send(TVM_GETCOUNT), 50);
    send(TVM_DELETEITEM, 0, TVI_ROOT);
    fill({"a", "b"});
    sort.compare = [](intptr_t, intptr_t, intptr_t) { return DestroyWindow(tree); };
    send(TVM_SORTCHILDRENCB, 0, reinterpret_cast<intptr_t>(&sort));
    EXPECT_FALSE(IsWindow(tree));
}

TEST_F(TreeItems, AreOpenedAllAtOnce) {
    makeTree();
    fill({"a", " b", "  c", " d", "e", " f"});
    EXPECT_EQ(KZTreeView_ExpandAll(control, 4711), 0);   // no item: nothing, not all
    EXPECT_EQ(take(), "");
    EXPECT_EQ(KZTreeView_ExpandAll(control, named("b")), 0);
    EXPECT_EQ(take(), "expanding2:b expanded2:b");
    expand("b", TVE_COLLAPSE);
    take();
    EXPECT_EQ(KZTreeView_ExpandAll(control, 0), 1);
    // A branch is told before the branches inside it. The leaves c, d and f have nothing to open
    // and aren't mentioned.
    EXPECT_EQ(take(), "expanding2:a expanded2:a expanding2:b expanded2:b expanding2:e expanded2:e");
    EXPECT_EQ(shown(), "a b c d e f");
    EXPECT_EQ(top(), "a");
}

// A chain of items, each in the one before.
TEST_F(TreeItems, MayLieDeepInEachOther) {
    makeTree();
    HTREEITEM item = 0, middle = 0;
    // Deep enough that a walk which calls itself once for each level would risk running out of
    // stack. Adding, painting, opening, selecting and deleting are tried on the same chain.
    constexpr int32_t depth = 50'000;
    for (int32_t level = 0; level < depth; ++level) {
        item = add(item, "x");
        if (level == 100) middle = item;
    }
    serveMessages();
    // To show this item, the hundred items above it have to be opened.
    EXPECT_EQ(send(TVM_ENSUREVISIBLE, 0, middle), 1);
    KZTreeView_ExpandAll(control, 0);
    EXPECT_EQ(send(TVM_SELECTITEM, TVGN_CARET, item), 1);
    // With the whole chain open, the deepest item is also the last row.
    EXPECT_EQ(next(TVGN_LASTVISIBLE), item);
    serveMessages();
    send(TVM_DELETEITEM, 0, TVI_ROOT);
    EXPECT_EQ(send(TVM_GETCOUNT), 0);
}

}   // namespace
