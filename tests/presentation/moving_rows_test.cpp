// Rows come, go and change places while somebody works in them.

#include <unistd.h>

#include "person.h"

#include "toolkit/message.h"
#include "toolkit/messages/dispatching.h"

namespace {

// Checks that a person's clicks, keys and drops reach the row he meant while rows are inserted,
// removed, sorted or filtered. Many tests open a window with a list, let a script change the rows
// as a timer would, act at a fixed point of the list, and ask functions of the window which row is
// current, selected or changed. Quick input counts for what stood at that point before the change;
// after rest() it counts for what stands there now. With a key column a row is known again by its
// id.
const std::string with_key =
    "column(name=id type=long key=yes width=40 edit.displayonly=yes) column(name=name width=150) "
    "column(name=total type=decimal) column(name=state)";

// 60 rows, and what colleagues, timers and searches do to them.
Compiled::Sources longList() {
    // Row n from 4 on gets n as its id, and rows 1 to 3 come with windowWith. Read stands for a
    // colleague's new row: the rows travel through a DataStore, get one with id 100 on top and
    // replace those of the list. ReadSaved does so with rows 100 and 101 at the end in place of
    // row 4.
    return windowWith(
        "rowscape(processing=grid) " + with_key,
        "event Open ()\n long row\n for row = 4 to 60\n  list.InsertRow(0)\n  list.SetItem(row, 1, row)\n end for\n"
        " list.ResetUpdate()\nend event\n"
        "event list.DoubleClicked ()\n main.Tag += \"double \" + String(GetItemNumber(row, 1)) + \";\"\nend event\n"
        "event list.DragDrop ()\n main.Tag += \"dropped \" + String(GetItemNumber(row, 1)) + \";\"\nend event\n"
        "public function string Drag ()\n other.DragAuto = true\n return \"\"\nend function\n"
        "public function string Read ()\n DataStore other\n blob rows\n other = create DataStore\n"
        " list.GetFullState(rows)\n other.SetFullState(rows)\n other.InsertRow(1)\n other.SetItem(1, 1, 100)\n"
        " other.GetFullState(rows)\n if Tag = \"empty\" then list.RowsDiscard(1, list.RowCount(), BufferMain)\n"
        " list.SetFullState(rows)\n return \"\"\nend function\n"
        "public function string Add ()\n return String(list.SetRow(list.InsertRow(0)))\nend function\n"
        "public function string ReadSaved ()\n DataStore other\n blob rows\n other = create DataStore\n"
        " list.GetFullState(rows)\n other.SetFullState(rows)\n other.RowsDiscard(4, 4, BufferMain)\n"
        " other.SetItem(other.InsertRow(0), 1, 100)\n other.SetItem(other.InsertRow(0), 1, 101)\n"
        " other.ResetUpdate()\n other.GetFullState(rows)\n list.SetFullState(rows)\n return \"\"\nend function\n"
        "public function string Search ()\n list.SetFilter(\"Mod(id, 10) = 0\")\n list.Filter()\n return \"\"\n"
        "end function\n"
        "public function string Empty ()\n Tag = \"empty\"\n return \"\"\nend function\n"
        "public function string Few ()\n list.RowsDiscard(4, list.RowCount(), BufferMain)\n return \"\"\nend function\n"
        "public function string Dismiss ()\n list.DeleteRow(2)\n return \"\"\nend function\n"
        "public function string Go ()\n list.SetRow(31)\n return \"\"\nend function\n"
        "public function string Here ()\n return String(list.GetItemNumber(list.GetRow(), 1))\nend function\n"
        "public function string Selected ()\n string all\n long row = list.GetSelectedRow(0)\n while row > 0\n"
        "  all += String(list.GetItemNumber(row, 1)) + \";\"\n  row = list.GetSelectedRow(row)\n end while\n"
        " return all\nend function\n"
        "public function string All ()\n string all\n long row\n for row = 1 to list.RowCount()\n"
        "  all += String(list.GetItemNumber(row, 1)) + \";\"\n end for\n return all\nend function\n");
}

// The guard lasts until the end of the function, so the messages that the script leaves behind are
// served under it as well, and none of it counts as a deed of the person.
void byTimer(Application& application, const char* function) {
    const platform::Unprompted timer(true);
    application.call("main", function);
    serveMessages();
}

// A colleague has added a row above, and a timer reads the list at the worst moment.
TEST(MovingRows, StayBelowThePointer) {
    // At y = 95 stands row 4, and 20 less is one row up. Read adds a row on top three times, yet
    // the same points go on giving the same ids, since a list of 60 rows can scroll along.
    Application application(longList());
    application.run({[&] {
        const auto pointAt = [&](int32_t y) {
            POINT place{130, y};
            ClientToScreen(application.window("list"), &place);
            return place;
        };
        moveMouse(pointAt(95));
        serveMessages();
        byTimer(application, "Read");   // before the first click
        click(pointAt(95));
        serveMessages();
        EXPECT_EQ(application.call("main", "Here"), "4");
        byTimer(application, "Read");   // between the two of a double click
        click(pointAt(95));
        serveMessages();
        EXPECT_EQ(application.call("main", "Told"), "double 4;");
        rest();
        pressKey(VK_SHIFT);
        // Shift extends from row 4, which was clicked last, to the one at 55, whose id is still 2
        // although two new rows stand above by now.
        clickInList(application, 55);
        releaseKey(VK_SHIFT);
        EXPECT_EQ(application.call("main", "Selected"), "2;3;4;");
        rest();
        pressButton(pointAt(75));
        serveMessages();
        byTimer(application, "Read");   // while the button is down
        releaseButton(pointAt(75));
        serveMessages();
        EXPECT_EQ(application.call("main", "Selected"), "3;");
        close(application);
    }});
}

// A list that fits has nowhere to scroll to. Who presses before he can have seen that the rows are lower now gets the one at which he has aimed.
TEST(MovingRows, ArePressedWhereSomebodyHasSeenThem) {
    // Few leaves 1, 2, 3 and Read makes them 100, 1, 2, 3, so 55 now lies on id 1. The quick
    // clicks still mean 2, and the one after the rest means 1. Dismiss then takes out id 1: the
    // quick click gets no row, hence null, and the next one after a rest gets 2.
    Application application(longList());
    application.run({[&] {
        const auto here = [&] { return application.call("main", "Here"); };
        application.call("main", "Few");
        serveMessages();
        byTimer(application, "Read");
        clickInList(application, 55);
        EXPECT_EQ(here(), "2");
        clickInList(application, 55);
        EXPECT_EQ(application.call("main", "Told"), "double 2;");
        rest();
        clickInList(application, 55);
        EXPECT_EQ(here(), "1");
        rest();
        byTimer(application, "Dismiss");
        clickInList(application, 55);   // it has gone
        EXPECT_EQ(here(), "null");
        rest();
        clickInList(application, 55);
        EXPECT_EQ(here(), "2");
        close(application);
    }});
}

// He types into a field beside the list, and has gone to no row.
TEST(MovingRows, AreSeenFromTheFirstOneThatIsFound) {
    // The second source is that of the window. In descending order the filter leaves 60, 50 and so
    // on down to 10, so the first row found is 60, both for the script and at the top of the list.
    Compiled::Sources files = longList();
    std::string& window = files[1].second;
    window.insert(window.find(" list.ResetUpdate()"), " other.SetFocus()\n list.SetSort(\"id desc\")\n list.Sort()\n");
    Application application(files);
    application.run({[&] {
        application.call("main", "Search");
        serveMessages();
        EXPECT_EQ(application.call("main", "Here"), "60");
        clickInList(application, 35);
        EXPECT_EQ(application.call("main", "Here"), "60");
        close(application);
    }});
}

// The timer's script has something painted at once, such as the window's title.
TEST(MovingRows, AreSeenWhereTheyAreClicked) {
    Application application(longList());
    application.run({[&] {
        const HWND list = application.window("list");
        clickInList(application, 55);
        {
            // The guard ends before the other messages are served, and UpdateWindow paints within
            // it, between the new rows and whatever follows from them.
            const platform::Unprompted timer(true);
            application.call("main", "Read");
            UpdateWindow(list);
        }
        serveMessages();
        // Painting the whole list anew must give the same picture, else something was left from
        // the rows' former places.
        const auto seen = shotOf(list);
        InvalidateRect(list, nullptr, 0);
        serveMessages();
        EXPECT_TRUE(seen.pixels == shotOf(list).pixels);
        close(application);
    }});
}

// He has turned the wheel or gone on by a key, and sees where that has led.
TEST(MovingRows, ArePressedWhereHeHasLedThemSince) {
    // Twelve runs: grid or form; wheel, page key or arrow key; and the new row before or after
    // them. Key 0 stands for the wheel.
    for (const bool isForm : {false, true})
        for (const int32_t key : {0, VK_NEXT, VK_DOWN})
            for (const bool isBefore : {false, true}) {
                SCOPED_TRACE(std::to_string(isForm) + " " + std::to_string(key) + " " + std::to_string(isBefore));
                Compiled::Sources files = longList();
                if (isForm) {
                    // The lengths 15 and 21 are those of the two texts looked for; when one isn't
                    // there, find gives npos and replace throws.
                    std::string& window = files[1].second;
                    window.replace(window.find("processing=grid"), 15, "processing=form");
                    window.replace(window.find("integer Height = 1200"), 21, "integer Height = 500");
                }
                Application application(files);
                application.run({[&] {
                    POINT place{130, 55};
                    ClientToScreen(application.window("list"), &place);
                    click(place);
                    serveMessages();
                    rest();
                    if (isBefore) byTimer(application, "Read");
                    for (int32_t i = 0; i < 3; ++i) key ? typeKey(key) : turnWheel(place, -1);
                    serveMessages();
                    if (!isBefore) byTimer(application, "Read");
                    // This click follows at once, the one below after a rest. They agree when the
                    // first has hit the row that he sees since his own scrolling.
                    click(place);
                    serveMessages();
                    const std::string first = application.call("main", "Here");
                    rest();
                    click(place);
                    serveMessages();
                    EXPECT_EQ(first, application.call("main", "Here"));
                    close(application);
                }});
            }
}

// Without a key, a row that isn't seen any more may have changed in its place. But this one is further down, and another one stands there.
TEST(MovingRows, ArentPressedInPlaceOfOneOutOfSight) {
    // Carry takes row 3 to the end and puts one with id 100 in its place. The quick click at 75
    // was aimed at the former, so he stays in row 2. Raise changes a value of row 3 where it
    // stands, which leaves it the same row, and the click leads to it.
    Application application(windowWith(
        "rowscape(processing=grid) " + columns,
        "event Open ()\n long row\n for row = 4 to 60\n  list.InsertRow(0)\n  list.SetItem(row, 1, row)\n end for\n"
        " list.ResetUpdate()\nend event\n"
        "public function string Carry ()\n list.RowsMove(3, 3, BufferMain, list, 61, BufferMain)\n"
        " list.SetItem(list.InsertRow(3), 1, 100)\n return \"\"\nend function\n"
        "public function string Raise ()\n list.SetItem(3, 3, 7)\n return \"\"\nend function\n"));
    application.run({[&] {
        const auto place = [&] { return application.call("main", "Place"); };
        clickInList(application, 55);
        type("x");
        byTimer(application, "Carry");
        clickInList(application, 75);
        EXPECT_EQ(place(), "2,2 of 61");
        rest();
        byTimer(application, "Raise");
        clickInList(application, 75);
        EXPECT_EQ(place(), "3,2 of 61");
        close(application);
    }});
}

// Colleagues have saved some meanwhile.
TEST(MovingRows, HaveTheNewOneAtTheirEnd) {
    // Few and Add make 3 rows and a new one. ReadSaved drops the new one from its copy and appends
    // 100 and 101, which gives 5, and the row that he hasn't saved yet follows them as the sixth.
    // The x goes there.
    Application application(longList());
    application.run({[&] {
        application.call("main", "Few");
        SetFocus(application.window("list"));
        application.call("main", "Add");
        serveMessages();
        byTimer(application, "ReadSaved");
        type("x");
        EXPECT_EQ(application.call("main", "Place"), "6,2 of 6");
        close(application);
    }});
}

// The script takes all out before it reads them again, and a new one is the first.
TEST(MovingRows, ComeBackToAnEmptiedList) {
    // With Tag set to "empty", Read clears the list before it fills it, so for a moment there is
    // no row 31. It is found again by its id, although the new row on top makes it the 32nd.
    Application application(longList());
    application.run({[&] {
        SetFocus(application.window("list"));
        application.call("main", "Go");
        application.call("main", "Empty");
        byTimer(application, "Read");
        EXPECT_EQ(application.call("main", "Here"), "31");
        close(application);
    }});
}

// The drops tell ids: 2 at first, 2 again though Read has just moved it down by one, then 1, which
// stands there after the rest. Dismiss takes out id 1 during the last one, so that drop tells
// nothing and three entries remain.
TEST(MovingRows, GetWhatSomebodyDropsWhereHeHasSeenThem) {
    Application application(longList());
    application.run({[&] {
        application.call("main", "Few");
        application.call("main", "Drag");
        serveMessages();
        const auto dropAfter = [&](const std::function<void()>& change) {
            POINT place{130, 55};
            ClientToScreen(application.window("list"), &place);
            pressButton(middleOf(application.window("other")));
            // Several small moves with their messages served, so that the drag has begun and
            // reached the list before the rows change.
            for (int32_t x = place.x; x < place.x + 3; ++x) {
                moveMouse({x, place.y});
                serveMessages();
            }
            change();
            releaseButton(place);
            serveMessages();
            rest();
        };
        dropAfter([] {});
        dropAfter([&] { byTimer(application, "Read"); });
        dropAfter([] {});
        dropAfter([&] { byTimer(application, "Dismiss"); });
        EXPECT_EQ(application.call("main", "Told"), "dropped 2;dropped 2;dropped 1;");
        close(application);
    }});
}

// Somebody types without looking, and hears beeps until he clicks again.
TEST(MovingRows, TakeNothingThatWasMeantForOneThatHasGone) {
    // Dismiss takes out "name 2" and leaves "name 3" and "name 1". The click at 55 was meant for
    // the one that has gone, so x, Tab, 9 and Enter go nowhere. After a rest the same point leads
    // to "name 1", which gets the z.
    Application application(longList());
    const auto clickOn = [&](int32_t y) {
        POINT place{130, y};
        ClientToScreen(application.window("list"), &place);
        click(place);
    };
    application.run({[&] { application.call("main", "Few"); }, [&] { clickOn(35); }, [&] { typeText("a"); },
                     [&] {
                         byTimer(application, "Dismiss");
                         clickOn(55);
                     },
                     [&] { typeText("x\t9\n"); },
                     [&] {
                         rest();
                         clickOn(55);
                     },
                     [&] { typeText("z\t"); },
                     [&] {
                         EXPECT_EQ(application.call("main", "First") + application.call("main", "Second"),
                                   "name 3a|1.5|Oname 1z|4.5|O");
                         close(application);
                     }});
}

// He does all of it in one go, while the system looks for a message of its own.
TEST(MovingRows, GetWhatWasTypedBeforeAClickOnOneThatHasGone) {
    // The a, the click and the x wait together when PeekMessageA looks for nothing but WM_COMMAND.
    // The a belongs to row 1 and the x to the row that has gone, so "name 3a" is what remains.
    Application application(longList());
    application.run({[&] { application.call("main", "Few"); }, [&] { clickInList(application, 35); },
                     [&] {
                         byTimer(application, "Dismiss");
                         typeText("a");
                         POINT place{130, 55};
                         ClientToScreen(application.window("list"), &place);
                         click(place);
                         typeText("x");
                         MSG own;
                         PeekMessageA(&own, 0, WM_COMMAND, WM_COMMAND, PM_REMOVE);
                     },
                     [&] {
                         rest();
                         typeKey(VK_TAB);
                     },
                     [&] {
                         EXPECT_EQ(application.call("main", "First"), "name 3a|1.5|O");
                         close(application);
                     }});
}

// A filter for multiples of 10 would leave out 31, where he has typed an x. The row stays at its
// place between 30 and 40 while he is in it, and Enter leads from it to 40.
TEST(MovingRows, LeaveTheOneWhereSomebodyTypesAmongItsNeighbours) {
    Application application(longList());
    application.run({[&] {
        SetFocus(application.window("list"));
        application.call("main", "Go");
        type("x");
        byTimer(application, "Search");
        EXPECT_EQ(application.call("main", "All"), "10;20;30;31;40;50;60;");
        type("y");
        press({VK_RETURN});
        EXPECT_EQ(application.call("main", "Here"), "40");
        close(application);
    }});
}

// Here nothing was typed, so 31 goes with the others, and the next id that passes the filter, 40,
// becomes the current one.
TEST(MovingRows, LeadToTheNextOneThatAFilterLeaves) {
    Application application(longList());
    application.run({[&] {
        SetFocus(application.window("list"));
        application.call("main", "Go");
        application.call("main", "Search");
        serveMessages();
        EXPECT_EQ(application.call("main", "Here"), "40");
        close(application);
    }});
}

// The row is the current one already, and was scrolled out of sight.
TEST(MovingRows, ShowTheFirstOneAgain) {
    // WM_VSCROLL moves the view and leaves row 1 current. Ctrl+Home then changes no row, and still
    // has to scroll back to 0.
    Application application(longList());
    application.run({[&] {
        const HWND list = application.window("list");
        SetFocus(list);
        serveMessages();
        SendMessageA(list, WM_VSCROLL, SB_PAGEDOWN, 0);
        EXPECT_GT(GetScrollPos(list, SB_VERT), 0);
        pressKey(VK_CONTROL);
        press({VK_HOME});
        releaseKey(VK_CONTROL);
        EXPECT_EQ(GetScrollPos(list, SB_VERT), 0);
        close(application);
    }});
}

// The heading of a group, the ground beside a row and below the last one: what is typed then is meant for no field there.
TEST(MovingRows, TakeNoLettersAfterAClickOnNoField) {
    // The group's header of 20 comes between the heading and the rows, so row 1 stands at 53 and
    // row 2 at 73. Each round starts with the focus in "other", so no field of the list is open
    // when the click comes.
    Application application(windowWith("rowscape(processing=grid) " + columns +
                                       " group(by=state header(height=20 compute(value='Count(id)')))"));
    application.run({[&] {
        for (const POINT place : {POINT{130, 33}, {560, 73}, {130, 200}}) {
            SetFocus(application.window("other"));
            serveMessages();
            clickInList(application, place.y, place.x);
            type("x");
            press({VK_TAB});
            EXPECT_EQ(application.call("main", "First") + application.call("main", "Second"),
                      "name 3|1.5|Oname 2|3.0|O")
                << place.x << ' ' << place.y;
        }
        // Here a field is open, and a click on the empty ground doesn't close it: End, y, the
        // click and z give "name 3yz".
        clickInList(application, 53);
        press({VK_END});
        type("y");
        clickInList(application, 200);
        type("z");   // he was typing there
        press({VK_TAB});
        EXPECT_EQ(application.call("main", "Name"), "name 3yz");
        close(application);
    }});
}

// In a form with room for one record, the wheel leads to others as the page keys do, and stays where the field or a script keeps the person.
TEST(MovingRows, AreTheCurrentOnesInAFormThatTheWheelScrolls) {
    // The x replaces the whole name of row 2, so the text was selected on arrival, and Tab leads
    // on to column 3. There 5 and 1 make 51, because the wheel between them doesn't take him away.
    Application application(windowWith(columns, std::string(hears) + "event Open ()\n list.Height = 560\nend event\n"));
    application.run({[&] {
        SetFocus(application.window("list"));
        serveMessages();
        POINT middle{200, 60};
        ClientToScreen(application.window("list"), &middle);
        const auto typeAfter = [&](int32_t steps) {
            turnWheel(middle, steps);
            serveMessages();
            type("x");
            press({VK_TAB});
            return application.call("main", "Place");
        };
        EXPECT_EQ(typeAfter(-1), "2,3 of 3");
        EXPECT_EQ(application.call("main", "Second"), "x|3.0|O");
        EXPECT_EQ(application.call("main", "First"), "name 3|1.5|O");
        type("5");
        turnWheel(middle, 1);   // not in the middle of a text
        serveMessages();
        type("1");
        press({VK_TAB});
        EXPECT_EQ(application.call("main", "Second"), "x|51|O");
        // Neither the row nor the view may move: a form that scrolled on without him would show
        // one record and type into another.
        const int32_t top = GetScrollPos(application.window("list"), SB_VERT);
        turnWheel(middle, -1);   // RowChanging keeps him
        serveMessages();
        EXPECT_EQ(application.call("main", "Place"), "2,4 of 3");
        EXPECT_EQ(GetScrollPos(application.window("list"), SB_VERT), top);
        close(application);
    }});
}

// A record that is higher than the window scrolls first. That turn ends there: nobody would notice whose the next empty field is.
TEST(MovingRows, StayTheCurrentOnesWhileTheWheelScrollsTheirRecord) {
    // Five turns in a row scroll within record 1 and stop at its end. After 0.6 seconds the next
    // turns count as new ones and lead to record 2. Serving the messages after each turn keeps the
    // turns apart.
    Application application(windowWith(columns, std::string(hears) + "event Open ()\n list.Height = 300\nend event\n"));
    application.run({[&] {
        SetFocus(application.window("list"));
        serveMessages();
        POINT middle{200, 40};
        ClientToScreen(application.window("list"), &middle);
        const auto rowAfter = [&](int32_t turns) {
            for (int32_t turn = 0; turn < turns; ++turn) turnWheel(middle, -1), serveMessages();
            return application.call("main", "Place").substr(0, 2);
        };
        EXPECT_EQ(rowAfter(5), "1,");
        usleep(600'000);
        EXPECT_EQ(rowAfter(5), "2,");
        close(application);
    }});
}

// The form beside the list has the same rows.
TEST(MovingRows, StayWhereSomebodyTypesWhenTheWheelTurnsOverTheirForm) {
    // The two controls share their rows and lead each other by RowChanged. The wheel turns over
    // the card while he types in row 1 of the list. Were he led along, the x would end up in
    // another name; "Anna-x" shows that he stays.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\n"
          "type list from Rowscape within main\n integer Width = 1500, Height = 400\nend type\n"
          "type card from Rowscape within main\n integer Width = 1500, Height = 240\nend type\n"
          "event Open ()\n list.Create(\"rowscape(processing=grid) column(name=id type=long tab=0) "
          "column(name=name)\")\n"
          " card.Create(\"rowscape(processing=form) column(name=id type=long tab=0) column(name=name)\")\n"
          " list.ImportString(\"1~tAnna~n2~tBert~n3~tCem\")\n list.ShareData(card)\nend event\n"
          "event list.RowChanged ()\n if currentrow > 0 then card.ScrollToRow(currentrow)\nend event\n"
          "event card.RowChanged ()\n if currentrow > 0 then list.SetRow(currentrow)\nend event\n"
          "public function string Names ()\n list.AcceptText()\n card.AcceptText()\n"
          " return list.GetItemString(1, 2) + list.GetItemString(2, 2) + list.GetItemString(3, 2)\nend function\n"}});
    application.run({[&] {
        clickInList(application, 35);
        press({VK_END});
        type("-");
        turnWheel(middleOf(application.window("card")), -1);
        serveMessages();
        type("x");
        EXPECT_EQ(application.call("main", "Names"), "Anna-xBertCem");
        close(application);
    }});
}

// Somebody types without looking, one Tab too early. The blank in his text is none that presses, and no letter is a button's.
TEST(MovingRows, ArentTickedByAText) {
    // The text has a blank, which would press a radio button, and a p, which is the letter of the
    // button Page. Had that been clicked, column 4 would read "pressed" and First would differ
    // from before.
    Application application(
        windowWith("rowscape(processing=form) column(name=id type=long edit.style=check) "
                   "column(name=name edit.style=radio value(show=Good data=G) value(show=Bad data='name 3')) "
                   "column(name=total type=decimal) column(name=state)",
                   "type page from PushButton within main\n string Text = \"&Page\"\nend type\n"
                   "event page.Clicked ()\n list.SetItem(1, 4, \"pressed\")\nend event\n"));
    std::string before;
    application.run({[&] {
                         SetFocus(application.window("list"));
                         before = application.call("main", "First");
                     },
                     [] { typeKey(VK_TAB); }, [] { typeText("page torn"); }, [] {},
                     [&] {
                         EXPECT_EQ(application.call("main", "First"), before);
                         // After 0.6 seconds the run of typing has ended, and a blank on its own
                         // presses again.
                         usleep(600'000);
                     },
                     [] { typeKey(VK_SPACE); }, [] {},
                     [&] {
                         // "name 3" has 6 characters, so the rest of the line stays, with the
                         // first button's value G in front.
                         EXPECT_EQ(application.call("main", "First"), "G" + before.substr(6));
                         close(application);
                     }});
}

}   // namespace
