// Whoever types an item's whole name has it chosen, in each kind of list, whichever was chosen before.

#include <algorithm>

#include "control_fixture.h"
#include "controls/classes.h"
#include "controls/views/list_view.h"
#include "controls/views/tree_view.h"
#include "toolkit/messages/dispatching.h"

namespace {

using namespace testing_platform;

constexpr const char* names[] = {
    "HUK",
    "KKH",
    "Aalen",
    "Aachen",
    "Celle",
    "Naumburg",
    "Sternhaufen",
    "Stern",
    "Star cluster",
    "Star",
    "AB",
    "A",
    "B",
    "0",
    "100",
    "10",
    "1",
    "1.1",
    "A10",
    "A1",
    "a-1",
    "Bad Ems",
    "Baden",
    "Bad",
    "Bernau",
    "Bern",
    "Nauen",
    "Ärmelkanal",
    "Österreich",
    "Österreicher",
    "O'Neill",
    "O",
    "Oo",
    "Ooo",
    "Łódź",
    "Lüneburg",
    "Lüne",
    "Anna Berg",
    "Anna",
    "Anna-Lena",
    "Annaberg",
    "Ems",
    "Essen",
    "Neustadt",
    "Neustadt",
    "Neustadt (Aisch)",
    "Ulm",
    "Überlingen",
    "Ü",
    "Guinea-Bissau",
    "Guinea",
    "Papua",
    "Niger",
    "Nigeria",
    "Dominica",
    "Dominican Republic",
    "St. Gallen",
    "St",
    "Llanelli",
    "L",
};

class TypedNames : public ControlTest {
protected:
    enum class Kind { list, extended, closed, open, editable, view, tree };

    void fill(Kind kind) {
        const uint32_t combo = WS_VSCROLL | CBS_HASSTRINGS;
        switch (kind) {
        case Kind::list: make("listbox", LBS_NOTIFY | WS_VSCROLL); break;
        case Kind::extended: make("listbox", LBS_NOTIFY | LBS_EXTENDEDSEL | WS_VSCROLL); break;
        case Kind::closed:
        case Kind::open: make("combobox", combo | CBS_DROPDOWNLIST); break;
        case Kind::editable: make("combobox", combo | CBS_DROPDOWN | CBS_AUTOHSCROLL); break;
        case Kind::view: make(control_classes::list_view, LVS_LIST | LVS_SINGLESEL | LVS_SHAREIMAGELISTS); break;
        case Kind::tree: make(control_classes::tree_view, TVS_HASLINES); break;
        }
        for (const char* const name : names) add(kind, name);
        SetFocus(control);
        serveMessages();
    }
    void add(Kind kind, const char* name) {
        if (kind == Kind::view) {
            LVITEMA item{};
            item.mask = LVIF_TEXT;
            item.item = static_cast<int32_t>(send(LVM_GETITEMCOUNT));
            item.text = const_cast<char*>(name);
            send(LVM_INSERTITEMA, 0, reinterpret_cast<intptr_t>(&item));
        } else if (kind == Kind::tree) {
            TVINSERTSTRUCTA inserted{0, TVI_LAST, {.mask = TVIF_TEXT, .text = const_cast<char*>(name)}};
            handles.push_back(send(TVM_INSERTITEMA, 0, reinterpret_cast<intptr_t>(&inserted)));
        } else {
            send(kind <= Kind::extended ? LB_ADDSTRING : CB_ADDSTRING, 0, name);
        }
    }
    void choose(Kind kind, intptr_t index) {
        switch (kind) {
        case Kind::list: send(LB_SETCURSEL, index); break;
        case Kind::extended:
            send(LB_SETSEL, 0, -1);
            send(LB_SETSEL, 1, index);
            send(LB_SETCARETINDEX, index);
            break;
        case Kind::closed:
        case Kind::open:
        case Kind::editable: send(CB_SETCURSEL, index); break;
        case Kind::view: {
            const auto setState = [&](intptr_t of, uint32_t state) {
                LVITEMA item{};
                item.mask = LVIF_STATE;
                item.item = static_cast<int32_t>(of);
                item.state = state;
                item.stateMask = LVIS_SELECTED | LVIS_FOCUSED;
                if (of >= 0) send(LVM_SETITEMA, 0, reinterpret_cast<intptr_t>(&item));
            };
            setState(chosen(kind), 0);
            setState(index, LVIS_SELECTED | LVIS_FOCUSED);
            break;
        }
        case Kind::tree: send(TVM_SELECTITEM, TVGN_CARET, handles[static_cast<size_t>(index)]); break;
        }
    }
    intptr_t chosen(Kind kind) const {
        switch (kind) {
        case Kind::list: return send(LB_GETCURSEL);
        case Kind::extended: {
            intptr_t found = -1;
            for (intptr_t index = 0; index < send(LB_GETCOUNT); ++index)
                if (send(LB_GETSEL, index) > 0) found = found < 0 ? index : 1000;
            return found;
        }
        case Kind::closed:
        case Kind::open:
        case Kind::editable: return send(CB_GETCURSEL);
        case Kind::view: return send(LVM_GETNEXTITEM, -1, LVNI_SELECTED);
        case Kind::tree: return std::ranges::find(handles, send(TVM_GETNEXTITEM, TVGN_CARET)) - handles.begin();
        }
        return -1;
    }

    std::vector<intptr_t> handles;   // of a tree's items
};

TEST_F(TypedNames, ChooseThatItem) {
    const auto type = [](const std::string& text) {
        typeText(text);
        serveMessages();
        advanceClock(900);
    };
    setClock(2026, 12, 24);
    for (const Kind kind :
         {Kind::list, Kind::extended, Kind::closed, Kind::open, Kind::editable, Kind::view, Kind::tree}) {
        fill(kind);
        int32_t wrong = 0;
        for (intptr_t before = -1; before < std::ssize(names); ++before)
            for (const std::string name : names) {
                choose(kind, before < 0 && kind >= Kind::view ? 0 : before);
                advanceClock(2100);   // a new name
                serveMessages();
                if (kind == Kind::open) press({VK_F1 + 3});
                if (kind == Kind::editable) send(CB_SETEDITSEL, 0, platform::halves(0, -1));
                const size_t half = name.size() / 2 + (static_cast<uint8_t>(name[name.size() / 2]) >> 6 == 2);
                type(name.substr(0, half));
                if (before % 2) {
                    type("z");
                    press({VK_BACK});
                }
                type(name.substr(half));
                if (kind == Kind::editable) press({VK_F1 + 3});
                if (kind == Kind::open || kind == Kind::editable) press({VK_RETURN});
                const bool isSame = before >= 0 && names[before] == name && kind < Kind::editable;
                const intptr_t wanted = isSame ? before : std::ranges::find(names, name) - std::begin(names),
                               found = chosen(kind);
                if (found != wanted && ++wrong < 12)
                    ADD_FAILURE() << static_cast<int>(kind) << ": " << name << " after "
                                  << (before < 0 ? "none" : names[before]) << " chose "
                                  << (found < 0 || found >= std::ssize(names) ? "none" : names[found]);
            }
        EXPECT_EQ(wrong, 0) << static_cast<int>(kind);
        handles.clear();
        DestroyWindow(control);
    }
    releaseClock();
}

// Whoever types the number of an order has that one, also when it is chosen already.
TEST_F(TypedNames, ChooseTheItemThatBeginsWithThisWord) {
    setClock(2026, 12, 24);
    for (const Kind kind : {Kind::list, Kind::closed, Kind::view, Kind::tree}) {
        fill(kind);
        const intptr_t order = std::ssize(names);
        for (const char* name : {"7 Kitchen", "70 Shelf"}) add(kind, name);
        for (const intptr_t before : {order, order + 1, intptr_t{5}}) {
            choose(kind, before);
            advanceClock(2100);   // a new name
            serveMessages();
            typeText("7");
            serveMessages();
            EXPECT_EQ(chosen(kind), order) << static_cast<int>(kind) << " after " << before;
        }
        handles.clear();
        DestroyWindow(control);
    }
    releaseClock();
}

// Such as a tree's, when a script reads what belongs to the item that the first letter has chosen.
TEST_F(TypedNames, GoOnWhileItemsCome) {
    for (const Kind kind : {Kind::list, Kind::closed, Kind::view, Kind::tree}) {
        fill(kind);
        choose(kind, 0);
        typeText("k");
        serveMessages();
        add(kind, "new");
        SetFocus(parent);
        SetFocus(control);
        typeText("kh");
        serveMessages();
        EXPECT_EQ(chosen(kind), 1) << static_cast<int>(kind);
        handles.clear();
        DestroyWindow(control);
    }
}

TEST_F(TypedNames, BeginAnewWhenSomebodyComesBack) {
    for (const Kind kind : {Kind::list, Kind::closed, Kind::view, Kind::tree}) {
        fill(kind);
        typeText("s");
        serveMessages();
        const HWND next =
            CreateWindowExA(0, "edit", "", WS_CHILD | WS_VISIBLE, 200, 10, 50, 20, parent, 0, nullptr, nullptr);
        click(at(210, 20));
        SetFocus(control);
        typeText("t");
        serveMessages();
        EXPECT_STREQ(names[chosen(kind)], "Sternhaufen") << static_cast<int>(kind);
        handles.clear();
        DestroyWindow(next);
        DestroyWindow(control);
    }
}

// Somebody presses Escape in a row's field, or a script chooses another one.
TEST_F(TypedNames, BeginAnewWhenAnotherItemIsChosen) {
    make("combobox", CBS_DROPDOWNLIST | CBS_HASSTRINGS);
    for (const char* const name : {"HUK", "Aachen", "Aalen", "Celle"}) add(Kind::closed, name);
    SetFocus(control);
    typeText("a");
    serveMessages();
    choose(Kind::closed, 0);
    typeText("aa");
    serveMessages();
    EXPECT_EQ(send(CB_GETCURSEL), 1);
}

// Also when it has chosen nothing: Escape takes nothing back where A was chosen before, and A, Escape, B isn't AB.
TEST_F(TypedNames, BeginAnewAfterAKeyThatEndsThem) {
    for (const Kind kind : {Kind::list, Kind::closed, Kind::view, Kind::tree})
        for (const int32_t key : {VK_ESCAPE, VK_RETURN, VK_DELETE}) {
            fill(kind);
            choose(kind, std::ranges::find(names, std::string("A")) - std::begin(names));
            typeText("a");
            press({key});
            typeText("b");
            serveMessages();
            EXPECT_STREQ(names[chosen(kind)], "B") << static_cast<int>(kind) << ", " << key;
            handles.clear();
            DestroyWindow(control);
        }
}

// Who types without looking hears the wrong letter, and finds no other value there than before.
TEST_F(TypedNames, ChooseNobodyElse) {
    struct Case {
        const char *begun, *thenTyped;
        uint32_t pause;   // between them
        const char* expected;
        int32_t beeps;
    };
    setClock(2026, 12, 24);
    for (const Kind kind : {Kind::list, Kind::extended, Kind::closed, Kind::open}) {
        fill(kind);
        for (const char* const before : {"", "Celle", "Bernau"}) {
            for (const Case& each : {Case{"Bergner", "", 0, before, 4},
                                     {"Neux", "ulm", 900, before, 4},
                                     {"b", "ulm", 900, before, 3},   // by somebody who looks for each letter
                                     {"Neu", "stadt (", 1200, "Neustadt (Aisch)", 0},
                                     {"Bern", "Ulm", 1200, "Ulm", 0},
                                     {"Bern ", "", 0, "Bern", 0},
                                     {"Bern.", "", 0, "Bern", 0},
                                     {"Bern-", "", 0, before, 1},
                                     {"bern\b\b\b\b", "", 0, before, 0},
                                     {"x", "Bern", 100, before, 5},
                                     {"be", "", 0, *before == 'B' ? before : "Bernau", 0}}) {
                choose(kind, *before ? std::ranges::find(names, std::string(before)) - std::begin(names) : -1);
                if (kind == Kind::extended && !*before) send(LB_SETSEL, 0, -1);
                advanceClock(2100);
                if (kind == Kind::open) press({VK_F1 + 3});
                const int32_t beeps = beepsSoFar();
                typeText(each.begun);
                serveMessages();
                advanceClock(each.pause);
                typeText(each.thenTyped);
                serveMessages();
                if (kind == Kind::open) press({VK_RETURN});
                const intptr_t found = chosen(kind);
                EXPECT_STREQ(found < 0 ? "" : names[found], each.expected)
                    << static_cast<int>(kind) << ": " << each.begun << each.thenTyped << " after " << before;
                EXPECT_EQ(beepsSoFar() - beeps, each.beeps) << each.begun;
            }
        }
        DestroyWindow(control);
    }
    releaseClock();
}

// A script that hears of the first letter may bring others, or take some away.
TEST_F(TypedNames, ChooseWhatWasThereBeforeWhereverItIsNow) {
    fill(Kind::list);
    choose(Kind::list, 4);
    typeText("b");
    serveMessages();
    send(LB_INSERTSTRING, 0, "new");
    send(LB_DELETESTRING, 2);
    send(LB_DELETESTRING, 2);
    typeText("x");
    serveMessages();
    EXPECT_EQ(chosen(Kind::list), 3);
    typeText("b");
    serveMessages();
    {
        const platform::Unprompted timer(true);
        send(LB_RESETCONTENT);
        for (const char* const name : names) add(Kind::list, name);
    }
    typeText("x");
    serveMessages();
    EXPECT_EQ(chosen(Kind::list), 4);
}

// A blank switches an item or its box, but not within a name.
TEST_F(TypedNames, MayHaveBlanks) {
    make("listbox", LBS_NOTIFY | LBS_MULTIPLESEL);
    for (const char* const name : {"Baden", "Bad Ems", "Celle"}) add(Kind::list, name);
    SetFocus(control);
    typeText("bad e");
    serveMessages();
    EXPECT_EQ(send(LB_GETCARETINDEX), 1);
    EXPECT_EQ(send(LB_GETSELCOUNT), 0);
    typeText("ms ");
    serveMessages();
    EXPECT_EQ(send(LB_GETSEL, 1), 1);
    EXPECT_EQ(send(LB_GETSELCOUNT), 1);
}

}   // namespace
