// Where keys, clicks and scripts lead among rows and fields.

#include "person.h"

#include "toolkit/controls.h"
#include "toolkit/list_controls.h"

namespace {

// Keys meant for the row on the screen would change another one, and nobody would find what is refused.
TEST(PersonAtARowscape, SeesAgainWhatIsTypedIntoAfterScrollingOn) {
    // The list is only 250 high so that it can scroll, and he is in row 1 throughout. WM_VSCROLL
    // takes the view to the bottom without moving him. A letter, a refused Tab, the space bar and
    // ScrollToRow must each bring the view back to 0.
    Application application(
        windowWith("rowscape(processing=grid) " + columns,
                   "event Open ()\n list.Height = 250\n list.SetColumn(3)\nend event\n"
                   "public function string Again ()\n return String(list.ScrollToRow(1))\nend function\n"));
    application.run({[&] {
        const HWND list = application.window("list");
        SetFocus(list);
        serveMessages();
        const auto place = [&] { return GetScrollPos(list, SB_VERT); };
        // Checks first that the list has really moved, since a position of 0 afterwards would
        // otherwise prove nothing.
        const auto scrollOn = [&] {
            SendMessageA(list, WM_VSCROLL, SB_BOTTOM, 0);
            EXPECT_GT(place(), 20);
        };
        scrollOn();
        type("x");
        EXPECT_EQ(place(), 0);
        scrollOn();
        press({VK_TAB});
        // An x is no decimal, so Tab is refused with a box, and what is refused has to be in sight
        // too.
        EXPECT_EQ(testing_platform::takeBoxes().size(), 1u);
        EXPECT_EQ(place(), 0);
        press({VK_ESCAPE, VK_TAB, VK_TAB});
        scrollOn();
        press({VK_SPACE});   // a check box
        EXPECT_EQ(place(), 0);
        scrollOn();
        EXPECT_EQ(application.call("main", "Again"), "1");   // the row where he is anyway
        EXPECT_EQ(place(), 0);
        close(application);
    }});
}

// In a wide list, the name stands before the first field, where no key leads.
TEST(PersonAtARowscape, SeesWhoseRowBegins) {
    // The four columns take 50 + 100 + 300 + 300 = 750, more than the list shows at once, and the
    // keys lead only to the last two, as the others are display only. The first Tab scrolls to the
    // right. The next one begins row 2, and the view goes back to 0 so that its name is seen.
    Application application(
        windowWith("rowscape(processing=grid) column(name=id type=long width=50 edit.displayonly=yes) "
                   "column(name=name width=100 edit.displayonly=yes) column(name=first type=decimal width=300) "
                   "column(name=second width=300)"));
    application.run({[&] {
        const HWND list = application.window("list");
        SetFocus(list);
        serveMessages();
        press({VK_TAB});
        EXPECT_GT(GetScrollPos(list, SB_HORZ), 100);
        press({VK_TAB});
        EXPECT_EQ(application.call("main", "Place"), "2,3 of 3");
        EXPECT_EQ(GetScrollPos(list, SB_HORZ), 0);
        press({VK_TAB});
        POINT first{100, 35};
        ClientToScreen(list, &first);
        click(first);   // which stays below the pointer
        serveMessages();
        EXPECT_EQ(application.call("main", "Place"), "1,3 of 3");
        // 150 is where "first" begins, after 50 + 100. Going back to 0 here as for Tab would put
        // "name" under the pointer at x = 100.
        EXPECT_EQ(GetScrollPos(list, SB_HORZ), 150);
        close(application);
    }});
}

// A closed list has no text to move in, and no key that leads elsewhere changes it.
TEST(PersonAtARowscape, LeavesAListAsItIsByKeysThatMove) {
    // Column 4 is the field with a closed list. Left and Right leave him in it, Home and End lead
    // to the first and last fields of the row, columns 2 and 5, and none of the four picks another
    // entry.
    Application application(
        windowWith("rowscape(processing=grid) " + columns,
                   "public function string ToState ()\n list.SetColumn(4)\n return Place()\nend function\n"));
    application.run({[&] {
        SetFocus(application.window("list"));
        serveMessages();
        constexpr std::pair<int32_t, const char*> cases[] = {
            {VK_LEFT, "1,4 of 3"}, {VK_RIGHT, "1,4 of 3"}, {VK_HOME, "1,2 of 3"}, {VK_END, "1,5 of 3"}};
        for (const auto& [key, place] : cases) {
            EXPECT_EQ(application.call("main", "ToState"), "1,4 of 3");
            press({key});
            EXPECT_EQ(application.call("main", "Place"), place) << key;
            press({VK_DOWN, VK_UP});   // what was chosen would be in the row now
            EXPECT_EQ(application.call("main", "First"), "name 3|1.5|O") << key;
        }
        application.call("main", "ToState");
        // A letter does choose an entry, so the unchanged row above is due to the keys and not to
        // a field that takes nothing.
        type("P");
        press({VK_DOWN, VK_UP});
        EXPECT_EQ(application.call("main", "First"), "name 3|1.5|P");
        close(application);
    }});
}

// The field scrolls into sight, and another button comes under the pointer.
TEST(PersonAtARowscape, ChoosesWhatWasUnderThePointer) {
    // The last column begins at 100 + 270 + 100 = 470 and shares its 180 among three buttons of
    // 60. At x = 540 that is the second, Kept. Once the list has scrolled by more than 60, the
    // same point lies beyond it, and K must be chosen nevertheless, also by a second click that
    // follows without a rest.
    Application application(
        windowWith("rowscape(processing=grid) column(name=id type=long width=100) column(name=name width=270) "
                   "column(name=total type=decimal width=100) column(name=state width=180 edit(style=radio columns=3) "
                   "value(show=Open data=O) value(show=Kept data=K) value(show=Back data=B))"));
    application.run({[&] {
        const HWND list = application.window("list");
        POINT kept{540, 35};
        ClientToScreen(list, &kept);
        for (const char* time : {"once", "twice"}) {
            SCOPED_TRACE(time);
            click(kept);
            serveMessages();
            EXPECT_GT(GetScrollPos(list, SB_HORZ), 60);
            EXPECT_EQ(application.call("main", "First"), "name 3|1.5|K");
        }
        close(application);
    }});
}

// Each of these scripts runs by the press, and brings another row or field below the pointer, or the person elsewhere.
TEST(PersonAtARowscape, ChangesNoOtherRowThanTheOneThatWasPressed) {
    // Centres of two columns: 40 + 100 + 60 + 60 = 260 is where the check box begins and 320 where
    // the button does, each 60 wide.
    enum : int32_t { check_box = 290, button = 350 };
    const std::string sorts = " list.SetSort(\"id desc\")\n list.Sort()\n";
    // The last member names the ids whose "sent" is 1 at the end. The click goes to row 2, so the
    // answer is 2 or, when the script has deleted that row or sent him back to row 1, empty.
    // Sorting, a wider first column (110 instead of 40) and a row inserted above must not turn the
    // press into one for another row or field.
    const struct {
        std::string event, does;
        int32_t x;
        const char* changed;
    } cases[] = {
        {"other.FocusLost", sorts, check_box, "2"},
        {"other.FocusLost", " list.DeleteRow(2)\n", check_box, ""},
        {"list.ItemChanged", " list.Modify(\"id.width=110\")\n", check_box, "2"},
        {"list.RowChanged", " if currentrow = 2 then list.SetRow(1)\n", check_box, ""},
        {"list.RowChanged", " if currentrow = 2 then list.SetRow(1)\n", button, ""},
        {"list.ButtonClicking", " list.InsertRow(1)\n", button, "2"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.event + each.does);
        // ButtonClicked marks the row that it is told, as a press on the check box marks its own,
        // so both kinds of press leave their trace in "sent".
        Application application(windowWith(
            "rowscape(processing=grid) column(name=id type=long width=40 edit.displayonly=yes) column(name=name "
            "width=100) "
            "column(name=total type=decimal width=60) column(name=state width=60) "
            "column(name=sent type=long width=60 edit.style=check) button(text=Send width=60)",
            "event " + each.event + " ()\n" + each.does +
                "end event\nevent list.ButtonClicked ()\n list.SetItem(row, \"sent\", 1)\nend event\n"
                "public function string Sent ()\n long row\n string sent\n for row = 1 to list.RowCount()\n"
                "  if list.GetItemNumber(row, \"sent\") = 1 then sent += String(list.GetItemNumber(row, \"id\"))\n"
                " end for\n return sent\nend function\n"));
        application.run({[&] {
            const HWND list = application.window("list");
            SetFocus(list);
            serveMessages();
            // Something typed has to be taken over when he leaves, which is what sets off
            // list.ItemChanged.
            type("x");
            // FocusLost of "other" can come by the press only if the focus is there before.
            if (each.event.starts_with("other")) SetFocus(application.window("other"));
            serveMessages();
            POINT second{each.x, 52};
            ClientToScreen(list, &second);
            click(second);
            serveMessages();
            EXPECT_EQ(application.call("main", "Sent"), each.changed);
            close(application);
        }});
    }
}

// The headers of groups take room between the rows: each page went on by as many as there is room for without them.
TEST(PersonAtARowscape, SeesEachRowOnSomePage) {
    // Rows 4 to 40 get Int(row / 3) as id, so rows 6, 7 and 8 share the id 2 and form one group.
    // Each group adds 40 above and 20 below its rows.
    Application application(windowWith(
        "rowscape(processing=grid) group(by=id header(height=40 compute(value=id)) footer(height=20)) " + columns,
        "event Open ()\n long row\n for row = 4 to 40\n  list.InsertRow(0)\n  list.SetItem(row, 1, Int(row / 3))\n end "
        "for\n"
        " list.Height = 800\nend event\n"));
    application.run({[&] {
        const HWND list = application.window("list");
        SetFocus(list);
        serveMessages();
        SCROLLINFO bar{SIF_ALL, 0, 0, 0, 0, 0};
        for (const int32_t key : {VK_NEXT, VK_PRIOR}) {
            const int32_t last = key == VK_NEXT ? 40 : 1;
            // Place starts with the row number, which is what atoi reads from a text such as "1,2
            // of 40". The loop pages down until row 40 is current and then up until row 1 is.
            for (int32_t presses = 0; std::atoi(application.call("main", "Place").c_str()) != last; ++presses) {
                GetScrollInfo(list, SB_VERT, &bar);
                const int32_t before = bar.position;
                press({key});
                GetScrollInfo(list, SB_VERT, &bar);
                // A step longer than the visible page would leave out rows between two pages.
                EXPECT_LE(std::abs(bar.position - before), static_cast<int32_t>(bar.page));
                // With 40 rows, a press has to gain at least one; this ends a loop that gets
                // nowhere.
                ASSERT_LT(presses, 40);
            }
        }
        close(application);
    }});
}

// Who clicks into it to correct it, or scrolls to look something up, hasn't left the field. On a sheet neither.
TEST(PersonAtARowscape, GoesOnTypingAfterAClickThatLeadsNowhere) {
    for (const std::string outer : {"main", "desk"}) {
        SCOPED_TRACE(outer);
        Compiled::Sources sources = windowWith("rowscape(processing=grid) " + columns,
                                               std::string(hears) + "event Open ()\n list.Height = 250\nend event\n");
        if (outer == "desk") putOnASheet(sources);
        Application application(sources);
        application.run({[&] {
            const HWND list = application.window("list");
            SetFocus(list);
            press({VK_TAB});
            application.call("main", "Told");
            // A minus alone is no number. If one of the clicks below counted as leaving the field,
            // it would be refused with a box, and Told would have something to tell.
            type("-");
            RECT field, whole;
            GetWindowRect(GetFocus(), &field);
            GetWindowRect(list, &whole);
            click({field.left + 10, field.top + 8});
            serveMessages();
            for (int32_t i = 0; i < 2; ++i) {
                // This point is the arrow at the lower end of the scroll bar, whose use takes the
                // mouse but not the focus.
                click({whole.right - 8, whole.bottom - 10});
                serveMessages();
            }
            EXPECT_GT(GetScrollPos(list, SB_VERT), 0);
            EXPECT_TRUE(testing_platform::takeBoxes().empty());
            EXPECT_EQ(application.call("main", "Told"), "");
            press({VK_ESCAPE});
            EXPECT_EQ(application.call("main", "First"), "name 3|1.5|O");
            SendMessageA(application.window(outer.c_str()), WM_CLOSE, 0, 0);
        }});
    }
}

// A script that hears of the value may leave the row out of the list.
TEST(PersonAtARowscape, ChangesARowThatItsScriptFilters) {
    // ItemChanged runs before the typed name is stored. It sets state to P and filters for O, so
    // the row leaves the list in between. The name must still reach that row: with the filter
    // removed, the row with id 1 reads "Anna|1.5|P".
    Application application(
        windowWith("rowscape(processing=grid) " + columns,
                   "event list.ItemChanged ()\n SetItem(row, 4, \"P\")\n SetFilter(\"state = 'O'\")\n"
                   " Filter()\nend event\n"
                   "public function string All ()\n list.SetFilter(\"\")\n list.Filter()\n"
                   " return Items(list.Find(\"id = 1\", 1, 3))\nend function\n"));
    application.run({[&] {
        SetFocus(application.window("list"));
        serveMessages();
        type("Anna");
        press({VK_TAB});
        EXPECT_EQ(application.call("main", "All"), "Anna|1.5|P");
        close(application);
    }});
}

// The line below a row makes all of them higher, but who only clicks there has meant the row.
TEST(PersonAtARowscape, IsInTheRowAboveALineThatWasClicked) {
    // At y = 64 runs the line under row 2, which can be dragged to make the rows higher. A press
    // without movement counts as a click on the row: the exclamation mark goes into its name, and
    // a second click makes a double click on it.
    Application application(
        windowWith("rowscape(processing=grid) " + columns,
                   "event list.DoubleClicked ()\n main.Tag += String(row) + rso.name\nend event\n"
                   "public function string Height ()\n return list.Describe(\"detail.height\")\nend function\n"));
    application.run({[&] {
        POINT line{130, 64};
        ClientToScreen(application.window("list"), &line);
        const std::string height = application.call("main", "Height");
        click(line);
        serveMessages();
        type("!");
        EXPECT_EQ(application.call("main", "Place"), "2,2 of 3");
        click(line);
        serveMessages();
        EXPECT_EQ(application.call("main", "Told"), "2name");
        press({VK_TAB});
        EXPECT_NE(application.call("main", "Second").find('!'), std::string::npos);
        EXPECT_EQ(application.call("main", "Height"), height);
        pressButton(line);
        serveMessages();
        // Now the mouse moves by 10 while the button is down, and the height grows by just that.
        moveMouse({line.x, line.y + 10});
        serveMessages();
        releaseButton({line.x, line.y + 10});
        serveMessages();
        EXPECT_EQ(application.call("main", "Height"), std::to_string(std::stoi(height) + 10));
        close(application);
    }});
}

// What a list offers may depend on the row: a script chooses it when the field becomes the current one.
TEST(PersonAtARowscape, IsInAnotherFieldAlsoInAnotherRow) {
    // ItemChangeFocus is told with row and field. Down, Tab and a click give "2name", "2total" and
    // "3name", so a new row counts even when the column is the same.
    Application application(
        windowWith("rowscape(processing=grid) " + columns,
                   "event list.ItemChangeFocus ()\n main.Tag += String(row) + rso.name + \";\"\nend event\n"
                   "public function string Delete ()\n list.DeleteRow(0)\n return \"\"\nend function\n"));
    application.run({[&] {
        SetFocus(application.window("list"));
        serveMessages();
        application.call("main", "Told");
        press({VK_DOWN, VK_TAB});
        clickInList(application, 75, 100);
        EXPECT_EQ(application.call("main", "Told"), "2name;2total;3name;");
        press({VK_UP});
        application.call("main", "Told");
        // DeleteRow(0) takes the current row, the second. The third moves up into its number, so
        // number and column stay the same, and the event comes anyway because the row is another.
        application.call("main", "Delete");
        serveMessages();
        EXPECT_EQ(application.call("main", "Told"), "2name;");
        close(application);
    }});
}

// A form shows one row. It stays the same while others come, go or change places, as by a list that shares them.
TEST(PersonAtARowscape, GoesOnInTheRowThatIsSeen) {
    // He looks at id 1, "name 3". Sort gives 3, 2, 1; Insert puts an empty row before them; Delete
    // removes that one; Change sorts back to 1, 2, 3. The number of his row goes 3, 4, 3, 1, and
    // the click in the form meets "name 3" after each change.
    Application application(windowWith(
        columns,
        "event Open ()\n list.Height = 560\nend event\n"
        "event list.Clicked ()\n main.Tag += list.GetItemString(row, \"name\") + \";\"\nend event\n"
        "public function string Sort ()\n list.SetSort(\"id desc\")\n list.Sort()\n return \"\"\nend function\n"
        "public function string Insert ()\n list.InsertRow(1)\n return \"\"\nend function\n"
        "public function string Delete ()\n list.DeleteRow(1)\n return \"\"\nend function\n"
        "public function string Change ()\n list.SetItem(1, \"total\", 7)\n list.SetSort(\"id\")\n list.Sort()\n "
        "return \"\"\nend function\n"));
    application.run({[&] {
        POINT at{120, 10};
        for (const char* change : {"Sort", "Insert", "Delete", "Change"}) {
            application.call("main", change);
            serveMessages();
            at.x += 30;   // no double click
            POINT top = at;
            ClientToScreen(application.window("list"), &top);
            click(top);
            serveMessages();
            EXPECT_EQ(application.call("main", "Told"), "name 3;") << change;
        }
        close(application);
    }});
}

// The field that was left last is no exception: its text isn't selected, to be replaced by the next letter, and its list opens.
TEST(PersonAtARowscape, ComesBackToAFieldByAClickAsToAnyOther) {
    // Twice he leaves the list and comes back by a click into the field he was in. At the left
    // edge the caret goes before the n, so y gives "yname 3" and doesn't replace the name. At the
    // right edge of column 4 stands the arrow, and its list drops down.
    Application application(windowWith(columns));
    application.run({[&] {
        const auto comeBack = [&](bool isAtTheRight) {
            RECT field;
            GetWindowRect(GetFocus(), &field);
            SetFocus(application.window("other"));
            serveMessages();
            click({isAtTheRight ? field.right - 6 : field.left + 3, (field.top + field.bottom) / 2});
            serveMessages();
        };
        SetFocus(application.window("list"));
        serveMessages();
        comeBack(false);
        type("y");
        press({VK_TAB, VK_TAB});
        EXPECT_EQ(application.call("main", "Name"), "yname 3");
        comeBack(true);
        EXPECT_TRUE(SendMessageA(GetFocus(), CB_GETDROPPEDSTATE, 0, 0));
        close(application);
    }});
}

// Between the fields of two rows, somebody would change the wrong one.
TEST(PersonAtARowscape, SeesNoOtherRowWhereThereIsNoRoomForAllOfOne) {
    // With 400 there is room for one record and part of another. Both points, 10 and 90 from the
    // top, must belong to row 2, to which the script has scrolled.
    Application application(windowWith(columns,
                                       "event Open ()\n list.Height = 400\n list.ScrollToRow(2)\nend event\n"
                                       "event list.Clicked ()\n main.Tag += String(row) + \";\"\nend event\n"));
    application.run({[&] {
        for (POINT at : {POINT{150, 10}, {150, 90}}) {
            ClientToScreen(application.window("list"), &at);
            click(at);
            serveMessages();
        }
        EXPECT_EQ(application.call("main", "Told"), "2;2;");
        close(application);
    }});
}

// Somebody saves with Ctrl+S, whose script reads the rows again, and goes on typing: not in the first row.
TEST(PersonAtARowscape, StaysInTheRowWhenHisScriptReadsThemAgain) {
    // In the script ~t is a tab and ~n a new line, so this makes three rows without an id, each
    // with the name a.
    const std::string emptyLines = "list.Reset()\n list.ImportString(\"~ta~n~ta~n~ta\")\n ";
    for (const auto& [change, then, names] :
         {std::tuple("", std::string(), "name 3;x;name 1;2"),
          {"InsertRow(1)\n other.SetItem(1, 2, \"new\")", "", "new;name 3;x;name 1;3"},
          {"DeleteRow(1)", "", "x;name 1;1"},
          {"DeleteRow(2)", "", "name 3;name 1;0"},                         // he is in no field
          {"DeleteRow(2)", "list.SetRow(1)\n", "x;name 1;0"},              // where he is anyway
          {"Reset()\n other.ImportString(\"7~ta~n8~tb\")", "", "x;b;0"},   // the next order's
          {"", "list.Reset()\n list.ImportString(\"7~ta~n1~tb~n2~tc\")\n", "a;b;x;3"},
          {"", emptyLines + "list.SetRow(2)\n " + emptyLines, "x;a;a;0"},   // the next order's, too
          // New lines as the database has made them, with their keys: he is in none.
          {"",
           "list.Reset()\n list.ImportString(\"~ta~n~tb\")\n list.SetRow(2)\n list.Reset()\n "
           "list.ImportString(\"7~tA~n8~tB\")\n ",
           "A;B;0"},
          {"RowsDiscard(1, 2, BufferMain)", "", "x;0"}}) {   // a card shows another record
        // Read copies the rows into a DataStore, changes them there if a change is given, puts
        // them back and then runs the rest. He is in row 2, which is selected as well. The
        // expected text lists the names after he has typed x, which replaces the name where he is,
        // and ends with the number of the selected row. Inserting above gives "new;name 3;x;name
        // 1;3": he and the selection have gone from 2 to 3.
        Application application(windowWith(
            "column(name=id type=long key=yes edit.displayonly=yes) column(name=name) column(name=a) column(name=b)",
            "public function string Read ()\n blob rows\n DataStore other\n other = create DataStore\n"
            " list.SelectRow(2, true)\n list.GetFullState(rows)\n other.SetFullState(rows)\n" +
                (*change ? std::string(" other.") + change : "") +
                "\n other.GetFullState(rows)\n list.SetFullState(rows)\n " + then +
                " return \"\"\nend function\n"
                "public function string Names ()\n string names\n long row\n list.AcceptText()\n"
                " for row = 1 to list.RowCount()\n  names += list.GetItemString(row, 2) + \";\"\n end for\n"
                " return names + String(list.GetSelectedRow(0))\nend function\n"
                // As a form beside the list leads it to the form's row.
                "event list.RowChanged ()\n list.ScrollToRow(list.GetRow())\nend event\n"));
        application.run({[&] {
            SetFocus(application.window("list"));
            serveMessages();
            press({VK_DOWN});
            // Called directly, without the guard for timers, as the script belongs to his own key.
            application.call("main", "Read");
            serveMessages();
            // Where his row has gone, the x must appear in no name, as in "name 3;name 1;0".
            type("x");
            EXPECT_EQ(application.call("main", "Names"), names) << change;
            close(application);
        }});
    }
}

// The first row is current without him. He presses a button for it that reads the list anew, and presses it once more.
TEST(PersonAtARowscape, HasTheSameRowAfterAButtonThoughHeHasNotGoneThere) {
    // Row 1 has id 1 and "name 3". Colleague puts id 7 before it, and the current row follows the
    // key to the second place, also when the same rows are read once more. Deleted leaves id 1
    // out, so there is nothing to follow and the first row, "new", becomes current.
    Application application(
        windowWith("column(name=id type=long key=yes) column(name=name) column(name=a) column(name=b)",
                   "event Open ()\n other.SetFocus()\nend event\n"
                   "public function string Read (string rows)\n list.Reset()\n list.ImportString(rows)\n return "
                   "\"\"\nend function\n"
                   "public function string Current ()\n return list.GetItemString(list.GetRow(), 2)\nend function\n"
                   "public function string Colleague ()\n return Read(\"7~tnew~n1~tname 3~n2~tname 2\")\nend function\n"
                   "public function string Deleted ()\n return Read(\"7~tnew~n2~tname 2\")\nend function\n"));
    application.run({[&] {
        for (const auto& [reads, row] :
             {std::pair("Colleague", "name 3"), {"Colleague", "name 3"}, {"Deleted", "new"}}) {
            application.call("main", reads);
            serveMessages();
            EXPECT_EQ(application.call("main", "Current"), row);
        }
        close(application);
    }});
}

// The database gives a new row its key, and maybe more. What is typed or clicked after saving concerns that row, or none.
TEST(PersonAtARowscape, StaysInTheNewRowThatHeHasSaved) {
    // Pieces of script from which the cases are built; the third uses the first two, so they have
    // to come first. The changes go to a DataStore that updates the database, and the rows that
    // the database has then come back. ResetUpdate between the two tells the list that its rows
    // are saved. The piece called writes inserts the rows from the third on by hand and retrieves
    // them.
    const std::string sends =
                          "blob rows\n list.GetChanges(rows)\n far.Reset()\n far.SetChanges(rows)\n far.Update()\n ",
                      reads = "far.Retrieve()\n far.GetFullState(rows)\n list.SetFullState(rows)\n ",
                      saves = sends + "list.ResetUpdate()\n " + reads,
                      writes =
                          "string name\n long row\n for row = 3 to list.RowCount()\n  name = "
                          "list.GetItemString(row, 2)\n  list.SetItem(row, 3, \"O\")\n  insert into orders (name) "
                          "values (:name);\n end for\n list.Retrieve()\n ",
                      colleague = "insert into orders (name) values ('Zoe');\n ",
                      namesake = "insert into orders (name) values ('Emil');\n ",
                      rename = "update orders set name = 'EMIL' where name = 'Emil';\n ";
    // The answer tells id, name and state of the row in which he ends. Anna and Bert have 1 and 2,
    // so a saved Emil gets 3, or 4 when Zoe was inserted first. When two rows named Emil are new,
    // or the name was changed on the way, nothing shows which one is his, and the answer is none.
    const struct {
        std::vector<std::string> typed;
        std::string script;
        const char* is;
        bool isByTimer = false;   // while he types
    } cases[] = {
        {{"Emil"}, saves, "3 Emil O"},
        {{"Emil"}, sends + reads, "none"},   // it may be another one: nobody has told the list that his is saved
        {{"Emil"}, colleague + saves, "4 Emil O"},
        {{"Emil"}, colleague + saves, "4 Emile O", true},
        {{"Anna"}, saves, "3 Anna O"},   // another Anna was there before
        {{"Emil"}, namesake + saves, "none"},
        {{"Emil"}, sends + rename + "list.ResetUpdate()\n " + reads, "none"},
        {{""}, colleague + saves, "none"},   // nothing was saved
        {{"Emil"}, "list.Update()\n list.Retrieve()\n ", "3 Emil O"},
        {{"Emil"}, writes, "3 Emil O"},
        {{"Emil", "Fred"}, saves, "4 Fred O"},
        {{"Emil", "Fred"}, sends + reads, "none"},
        {{"Emil", "Fred"}, writes, "4 Fred O"},
    };
    for (const auto& [typed, script, is, isByTimer] : cases) {
        SCOPED_TRACE(typed.back() + ": " + script);
        // The database lives in memory, so each case starts with a table of its own that holds two
        // rows. The DataStore is created from the list's own syntax, which gives it the same
        // columns, statement and table to update.
        Application application(windowWith(
            "rowscape(processing=grid) retrieve(statement='select id, name, state from orders order by id') "
            "update(table=orders) column(name=id type=long key=yes edit.displayonly=yes) column(name=name) "
            "column(name=state)",
            "event Open ()\n sqlca.DBMS = \"ODBC\"\n"
            " sqlca.DBParm = \"ConnectString='Driver=SQLite3;Database=:memory:;BigInt=1'\"\n connect;\n"
            " execute immediate \"create table orders (id integer primary key, name text, state text default 'O')\";\n"
            " insert into orders (name) values ('Anna');\n insert into orders (name) values ('Bert');\n"
            " list.Retrieve()\nend event\n"
            "public function string Add ()\n list.ScrollToRow(list.InsertRow(0))\n list.SetColumn(2)\n"
            " list.SetFocus()\n return \"\"\nend function\n"
            "event Timer ()\n Save()\nend event\n"
            "event list.RowChanged ()\n main.Tag += \"told\"\nend event\n"
            "public function string Save ()\n DataStore far\n far = create DataStore\n"
            " far.Create(list.Describe(\"rowscape.syntax\"))\n list.AcceptText()\n " +
                script +
                "return \"\"\nend function\n"
                "public function string Current ()\n long row = list.GetRow()\n if row = 0 then return \"none\"\n"
                " return String(list.GetItemNumber(row, 1)) + \" \" + list.GetItemString(row, 2) + \" \" + "
                "list.GetItemString(row, 3)\nend function\n"));
        application.run({[&] {
            for (const std::string& name : typed) {
                application.call("main", "Add");
                // The name is still in its field here; Save takes it over by AcceptText, or the
                // next Add by leaving the row.
                type(name);
            }
            if (isByTimer) {
                application.call("main", "Told");
                // Timer calls the same Save, but while he is in the middle of the name: Emil,
                // saved as 4 after Zoe, goes on to Emile.
                PostMessageA(application.window("main"), WM_TIMER, 1, 0);
                serveMessages();
                EXPECT_EQ(application.call("main", "Told"), "");   // it is still his row
                type("e");
                press({VK_TAB});
            } else {
                application.call("main", "Save");
            }
            serveMessages();
            EXPECT_EQ(application.call("main", "Current"), is);
            close(application);
        }});
    }
}

// Who types for a row that a colleague has taken goes on as if it was still there. Prices that are typed one below the other don't become names, and
// the other fields of that row aren't written into the next one.
TEST(PersonAtARowscape, StaysInHisColumnWhenHisRowHasGone) {
    // The timer discards row 1 while he is in it. What he types next, 21, is lost with that row.
    // With Enter he goes down in the total column, and 31 lands in the total of the next row. With
    // Tab he would go on to another field of the lost row, so 31 is lost too and both rows stay as
    // they were.
    for (const auto& [key, rows] :
         {std::pair(VK_RETURN, "name 2|31|O name 1|4.5|O"), {VK_TAB, "name 2|3.0|O name 1|4.5|O"}}) {
        Application application(windowWith("rowscape(processing=grid) " + columns,
                                           "event Timer ()\n list.RowsDiscard(1, 1, BufferMain)\nend event\n"));
        application.run({[&] {
            SetFocus(application.window("list"));
            serveMessages();
            if (key == VK_RETURN) press({VK_TAB});
            PostMessageA(application.window("main"), WM_TIMER, 1, 0);
            serveMessages();
            type("21");
            press({key});
            type("31");
            press({key});
            EXPECT_EQ(application.call("main", "First") + " " + application.call("main", "Second"), rows);
            close(application);
        }});
    }
}

// So what the script writes beside the list afterwards isn't replaced by what the event shows of a new row.
TEST(PersonAtARowscape, GetsTheFirstNewRowAsTheNextOnes) {
    // The order in Tag is what counts: RowChanged has come by the time ScrollToRow returns, before
    // the script adds "written", for the row that is added to an empty list as for the second.
    Application application(
        windowWith("rowscape(processing=grid) " + columns,
                   "event list.RowChanged ()\n main.Tag += \"row \" + String(currentrow) + \";\"\nend event\n"
                   "public function string Add ()\n long row\n row = list.InsertRow(0)\n"
                   " list.ScrollToRow(row)\n Tag += \"written;\"\n return Tag\nend function\n"
                   "public function string Empty ()\n list.Reset()\n Tag = \"\"\n return Tag\nend function\n"));
    application.run({[&] {
        application.call("main", "Empty");
        serveMessages();
        application.call("main", "Add");
        serveMessages();
        application.call("main", "Add");
        serveMessages();
        EXPECT_EQ(application.call("main", "Told"), "row 1;written;row 2;written;");
        close(application);
    }});
}

// It stands there for all of them, and would be typed over another field of the second one.
TEST(PersonAtARowscape, DoesNotTypeAboveTheRowsOfAGroup) {
    // The header of the group and that of the list have fields with tab=1, yet he starts in column
    // 2 of row 1. Down and x then change the name in row 2 and nothing else of it.
    Application application(windowWith("rowscape(processing=grid) " + columns +
                                       " group(by=state header(height=26 column(name=place tab=1)))"
                                       " header(height=60 column(name=day tab=1))"));
    application.run({[&] {
        SetFocus(application.window("list"));
        serveMessages();
        EXPECT_EQ(application.call("main", "Place"), "1,2 of 3");
        press({VK_DOWN});
        type("x");
        press({VK_RETURN});
        EXPECT_EQ(application.call("main", "Second"), "x|3.0|O");
        close(application);
    }});
}

// Its script keeps people out of fields of some rows, such as those that were billed. The next row is open again.
TEST(PersonAtARowscape, GoesToFieldsThatTheScriptOfTheirRowOpens) {
    // Columns are 100 wide, so 250 is total and 350 state. RowChanged closes name and total when
    // row 1 becomes current and opens them for the others. The setting holds for the whole list,
    // so at the moment he leaves row 1 the fields of row 2 look closed as well; whether he may go
    // there shows only after RowChanged has run.
    Application application(
        windowWith("rowscape(processing=grid) column(name=id type=long edit.displayonly=yes width=100) "
                   "column(name=name width=100) column(name=total type=decimal width=100) column(name=state width=100)",
                   "event list.RowChanged ()\n string fixed = \"no\"\n if currentrow = 1 then fixed = \"yes\"\n"
                   " Modify(\"name.edit.displayonly=\" + fixed + \" total.edit.displayonly=\" + fixed)\nend event\n"
                   "event list.ItemChangeFocus ()\n if row < 3 then return 0\n main.Tag += rso.name + \" \"\n"
                   " if rso.name = \"name\" then SetColumn(\"total\")\nend event\n"));
    application.run({[&] {
        const auto clickAt = [&](int32_t x, int32_t y) {
            clickInList(application, y, x);
            return application.call("main", "Place");
        };
        EXPECT_EQ(clickAt(350, 35), "1,4 of 3");
        EXPECT_EQ(clickAt(250, 56), "2,3 of 3");
        type("7");
        EXPECT_EQ(clickAt(350, 35), "1,4 of 3");
        // The 7 was meant for total, so the first seven characters, the name and its bar, are as
        // before.
        EXPECT_EQ(application.call("main", "Second").substr(0, 7), "name 2|");
        // The last field of row 1 is state, so Tab begins row 2, at the name, which row 1 had
        // closed.
        press({VK_TAB});
        EXPECT_EQ(application.call("main", "Place"), "2,2 of 3");
        // Three Tabs lead over total and state to the name in row 3, where ItemChangeFocus sends
        // him on to total and comes once more for that.
        for (int32_t i = 0; i < 3; ++i) press({VK_TAB});
        EXPECT_EQ(application.call("main", "Told"), "name total ");   // this row's script has chosen itself
        EXPECT_EQ(application.call("main", "Place"), "3,3 of 3");
        close(application);
    }});
}

// What is typed next would be lost, or replace something else.
TEST(PersonAtARowscape, GoesWhereTheScriptsOfWhatWasTypedLead) {
    // The scripts close, open, add or hide something while typed text is on its way. The expected
    // items show rows 1 and 2 as name, total and state. In the first case A is typed into the
    // name, its ItemChanged closes total, and the Tab therefore leads to state, which gets the B:
    // "A|1.5|B". In the second the event opens total, and the same Tab stops there for the 7.
    const struct {
        const char *script, *typed, *items;
    } cases[] = {
        // > is Tab, < with Shift, v goes down, ! clicks on the state of row 2, ? on its number, and @ is a timer
        {"list.ItemChanged ()\n Modify(\"total.edit.displayonly=yes\")", "A>B", "A|1.5|B name 2|3.0|O"},
        {"Open ()\n list.Modify(\"total.edit.displayonly=yes\")\nend event\n"
         "event list.ItemChanged ()\n Modify(\"total.edit.displayonly=no\")",
         "A>7>B", "A|7|B name 2|3.0|O"},
        {"list.ItemChangeFocus ()\n if rso.name = \"total\" then Modify(\"total.edit.displayonly=yes\")", "A>B",
         "A|1.5|B name 2|3.0|O"},
        {"list.RowChanged ()\n if currentrow = 2 then Modify(\"total.edit.displayonly=yes\")", ">v>A<B",
         "name 3|1.5|O B|3.0|A"},
        {"list.ItemChanged ()\n if row = 1 then InsertRow(0)\n SetItem(2, 3, 7)\n SetItem(2, 4, \"O\")\nend event\n"
         "event Open ()\n list.RowsDiscard(2, 3, BufferMain)\n list.SetColumn(\"state\")",
         "A>B", "name 3|1.5|A B|7|O"},
        {"list.Clicked ()\n Modify(\"name.edit.displayonly=yes\")", "A!B", "A|1.5|O name 2|3.0|B"},
        {"list.EditChange ()\n Modify(\"name.edit.displayonly=yes\")", "A>5", "A|5|O name 2|3.0|O"},
        {"list.Clicked ()\n SetFilter(\"id > 1\")\n Filter()\nend event\n"
         "event list.FocusLost ()\n SetFilter(\"\")\n Filter()\n Sort()",
         "A!B", "A|1.5|O name 2|3.0|B"},
        {"Timer ()\n blob all\n list.GetFullState(all)\n list.SetFullState(all)", "?A@B",
         "name 3|1.5|O name 2|3.0|O"},   // the number is closed
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.script);
        // The script starts with the name of its event and may hold several, as just the first
        // "event" and the last "end event" are added here.
        Application application(
            windowWith("rowscape(processing=grid) column(name=id type=long edit.displayonly=yes width=100) "
                       "column(name=name width=100) column(name=total type=decimal width=100) "
                       "column(name=state width=100) sort(by=id)",
                       std::string("event ") + each.script + "\nend event\n"));
        application.run({[&] {
            SetFocus(application.window("list"));
            serveMessages();
            for (const char* key = each.typed; *key; ++key) {
                POINT state{350, 56};
                switch (*key) {
                case '<':
                    pressKey(VK_SHIFT);
                    press({VK_TAB});
                    releaseKey(VK_SHIFT);
                    break;
                case '>': press({VK_TAB}); break;
                case 'v': press({VK_DOWN}); break;
                case '?': clickInList(application, 56, 50); break;
                case '@':
                    PostMessageA(application.window("main"), WM_TIMER, 1, 0);
                    serveMessages();
                    break;
                case '!':
                    ClientToScreen(application.window("list"), &state);
                    click(state);
                    serveMessages();
                    // Removes the O that stands there, so that the next letter is the whole state.
                    press({VK_HOME, VK_DELETE});
                    break;
                default: type(std::string(1, *key));
                }
            }
            // Leaving the list hands over what was typed last; without it the final letter could
            // still be in its field.
            SetFocus(application.window("other"));
            serveMessages();
            EXPECT_EQ(application.call("main", "First") + " " + application.call("main", "Second"), each.items);
            close(application);
        }});
    }
}

// Whoever has put the columns in the order of a paper copies from it without looking up. A turn that the text tells stays.
TEST(PersonAtARowscape, TypesFromLeftToRightAfterDraggingAHeading) {
    // Dragged to the front, state is the field where he begins: A goes there, B to the name and 2
    // to total, and First reads "B|2|A" as it lists name, total and state in that order. With
    // tab=90 state stays the last in turn. Tab after the A then leads to row 2, and row 1 keeps
    // its name and total.
    const struct { const char *turn, *typed; } cases[] = {{"", "B|2|A"}, {"tab=90", "name 3|1.5|A"}};
    for (const auto& each : cases) {
        Application application(
            windowWith("rowscape(processing=grid) column(name=id type=long edit.displayonly=yes width=100) "
                       "column(name=name width=100) column(name=total type=decimal width=100) "
                       "column(name=state width=100 " +
                       std::string(each.turn) + ")"));
        application.run({[&] {
            const auto at = [&](int32_t x, int32_t y) {
                POINT point{x, y};
                ClientToScreen(application.window("list"), &point);
                return point;
            };
            pressButton(at(350, 10));   // `state` goes before `name`
            // Several moves along the heading make this a drag and not a click; 110 lies in the
            // left part of the name column, which begins at 100.
            for (const int32_t x : {300, 200, 110}) moveMouse(at(x, 10));
            releaseButton(at(110, 10));
            serveMessages();
            click(at(150, 35));
            serveMessages();
            press({VK_HOME, VK_DELETE});
            type("A");
            press({VK_TAB});
            type("B");
            press({VK_TAB});
            type("2");
            press({VK_TAB});
            EXPECT_EQ(application.call("main", "First"), each.typed) << each.turn;
            close(application);
        }});
    }
}

// Whoever hears of a click or a key that leads elsewhere finds what was typed, and hears nothing when that was refused: a script may show
// other rows here.
TEST(PersonAtARowscape, HasTypedBeforeAnybodyHearsOfTheNextClick) {
    // Makes an event that notes its own name and the name in row 1 at that moment, which shows
    // whether the typed text was stored before the event came.
    const auto tells = [](const std::string& event) {
        return "event " + event + " ()\n main.Tag += \"" + event +
               " \" + list.GetItemString(1, 2) + \";\"\nend event\n";
    };
    Application application(windowWith(
        "rowscape(processing=grid) " + columns,
        "type more from Rowscape within main\n integer Y = 1400, Width = 1000, Height = 500\nend type\n"
        "type look from PushButton within main\n string Text = \"&Look\"\n integer X = 500, Y = 1300\nend type\n"
        "type tree from TreeViewControl within main\n integer X = 1010, Y = 1300, Width = 600, Height = 300\n"
        " boolean DisableDragDrop = true\nend type\n"
        "type tabs from TabControl within main\n integer X = 1700, Y = 1300, Width = 900, Height = 400\nend type\n"
        "type first from UserObject within tabs\n string Text = \"First\"\nend type\n"
        "type second from UserObject within tabs\n string Text = \"Second\"\nend type\n"
        "event Open ()\n tree.InsertItemLast(0, \"Anna\", 1)\n tree.InsertItemLast(0, \"Bert\", 1)\nend event\n"
        "event more.Constructor ()\n Create(\"rowscape(processing=grid) column(name=a)\")\n InsertRow(0)\n"
        " InsertRow(0)\nend event\n"
        "event list.ItemChanged ()\n if data = \"no\" then return 1\nend event\n" +
            tells("more.RowChanging") + tells("look.Clicked") + tells("tree.SelChanged") + tells("tabs.SelChanging") +
            tells("other.FocusGained")));
    const auto clickIn = [&](const char* name, int32_t x, int32_t y) {
        POINT point{x, y};
        ClientToScreen(application.window(name), &point);
        click(point);
    };
    // Each deed leads away from the list in another way: to another list, a button, a tree, tabs
    // and a field. The text beside it is the event that has to be noted first.
    const struct {
        std::string event;
        std::function<void()> deed;
    } cases[] = {
        {"more.RowChanging", [&] { clickIn("more", 30, 50); }},
        {"look.Clicked", [&] { clickIn("look", 10, 10); }},
        {"tree.SelChanged", [&] { clickIn("tree", 30, 24); }},
        {"tabs.SelChanging", [&] { clickIn("tabs", 60, 10); }},
        {"other.FocusGained", [&] { clickIn("other", 10, 10); }},
    };
    application.run({[&] {
                         SetFocus(application.window("tree"));   // which selects its first item
                         serveMessages();
                         for (const auto& each : cases) {
                             SCOPED_TRACE(each.event);
                             const HWND list = application.window("list");
                             SetFocus(list);
                             serveMessages();
                             SendMessageA(list, WM_KEYDOWN, VK_HOME, 0);
                             application.call("main", "Told");
                             // ItemChanged answers "no" with 1, which refuses it. So the deed must
                             // have no effect: no note, one box, and the focus still inside the
                             // list.
                             type("no");
                             each.deed();
                             serveMessages();
                             EXPECT_EQ(application.call("main", "Told"), "");
                             EXPECT_EQ(testing_platform::takeBoxes().size(), 1u);
                             EXPECT_TRUE(IsChild(list, GetFocus()));
                             press({VK_ESCAPE});
                             type("Anna");
                             each.deed();
                             serveMessages();
                             // Only the front is compared, as more notes may follow; the blank,
                             // Anna and the semicolon make up the 6.
                             EXPECT_EQ(application.call("main", "Told").substr(0, each.event.size() + 6),
                                       each.event + " Anna;");
                             SetFocus(list);
                             serveMessages();
                             // Enter and Up leave him in row 1, whose name is now Bert, so that an
                             // Anna in the next round can't be one that was left over.
                             type("Bert");
                             press({VK_RETURN, VK_UP});
                         }
                         type("Carl");
                         application.call("main", "Told");
                         // Alt+L presses the button by the letter that its text "&Look" sets, and
                         // what was typed has to be stored first here as well.
                         pressKey(VK_MENU);
                         typeText("l");
                         releaseKey(VK_MENU);
                     },
                     [] {}, [] {},
                     [&] {
                         EXPECT_EQ(application.call("main", "Told"), "look.Clicked Carl;");
                         close(application);
                     }});
}

// Also where the script asks for the current row, or for what is selected.
TEST(PersonAtARowscape, HasAMenuForTheRowThatWasClicked) {
    // The event Down notes its row, the answer of SetRow, then GetRow and the selected row. So
    // "menu 2122" is row 2, the answer 1, and twice row 2 again. The "row 2" before it shows that
    // the list had gone there already when the script was called.
    Compiled::Sources sources =
        windowWith("rowscape(processing=grid selected.mouse=yes) " + columns,
                   std::string(hears) +
                       "event list.Down (integer xpos, integer ypos, long row, RowscapeObject rso)\n"
                       " main.Tag += \"menu \" + String(row) + String(SetRow(row)) + String(GetRow()) + "
                       "String(GetSelectedRow(0)) + \";\"\n"
                       "end event\n"
                       "event list.Up (integer xpos, integer ypos, long row, RowscapeObject rso)\n"
                       " main.Tag += \"up \" + String(row) + \";\"\nend event\n");
    std::string& window = sources[1].second;
    // The list has to declare both events in its type, so they go in before its TabOrder line.
    const std::string before = " integer TabOrder = 10\n";
    window.insert(window.find(before),
                  " event Down (integer xpos, integer ypos, long row, RowscapeObject rso) for kzm_rsnrbuttondown\n"
                  " event Up (integer xpos, integer ypos, long row, RowscapeObject rso) for kzm_rsnrbuttonup\n");
    Application application(sources);
    application.run({[&] {
        const HWND list = application.window("list");
        const auto clickRow = [&](int32_t row) {
            // The heading takes 20 and a row 20, and 10 back is the middle: row 2 gives 20 + 40 -
            // 10 = 50.
            POINT point{150, 20 + row * 20 - 10};
            ClientToScreen(list, &point);
            testing_platform::rest();
            click(point, 3);
            serveMessages();
            return application.call("main", "Told");
        };
        SetFocus(list);
        serveMessages();
        application.call("main", "Told");
        type("new");
        EXPECT_EQ(clickRow(2), "changed 1 new;row 2;menu 2122;up 2;");
        type("99");
        // The 99 is refused, as "wrong" tells, so no menu comes for row 1 and he stays in row 2.
        EXPECT_EQ(clickRow(1), "changed 2 99;wrong 99;");
        EXPECT_EQ(testing_platform::takeBoxes().size(), 1u);
        EXPECT_EQ(application.call("main", "Place"), "2,2 of 3");
        press({VK_ESCAPE});
        EXPECT_EQ(clickRow(1), "row 1;menu 1111;up 1;");
        close(application);
    }});
}

// Whoever presses a button leaves the field first, with all that its script asks and posts, and hasn't to press again. When the answer was that
// he can't leave, or the script has disabled the button, it does nothing.
TEST(PersonAtARowscape, PressesAButtonOnceWhateverTheFieldBeforeItAsks) {
    // Leaving the field runs Ask, which shows a box and posts Note. The click must wait for both,
    // hence the order asked, posted, booked. Focus that the script moves to the list doesn't stop
    // it, but focus put back into the field or a disabled button does, and "booked" is missing.
    const std::string books = "asked;posted;booked;";
    const struct {
        std::string field, then, told;
    } cases[] = {
        {"list", "", books},
        {"other", "", books},
        {"amount", "", books},
        {"other", "list.SetFocus()", books},
        {"other", "other.SetFocus()", "asked;posted;"},
        {"other", "book.Enabled = false", "asked;posted;"},
        {"list", "book.Enabled = false", "asked;posted;"},
    };
    for (const auto& each : cases) {
        for (const bool byKey : {true, false}) {
            SCOPED_TRACE(each.field + (byKey ? ", Alt+B, " : ", click, ") + each.then);
            Application application(windowWith(
                "rowscape(processing=grid) " + columns,
                "type amount from MaskedField within main\n integer Y = 1400, Width = 400, Height = 90\nend type\n"
                "type book from PushButton within main\n string Text = \"&Book\"\n integer X = 500, Y = 1300\nend "
                "type\n"
                "event book.Clicked ()\n main.Tag += \"booked;\"\nend event\n"
                "public subroutine Note ()\n Tag += \"posted;\"\nend subroutine\n"
                "public subroutine Ask ()\n Tag += \"asked;\"\n MessageBox(\"Shop\", \"Sure?\")\n " +
                    each.then +
                    "\n post Note()\nend subroutine\n"
                    "event list.ItemChanged ()\n main.Ask()\nend event\n"
                    "event other.Modified ()\n main.Ask()\nend event\n"
                    "event amount.Modified ()\n main.Ask()\nend event\n"));
            // The box has to stand on the screen here, since a later step answers it with Enter.
            showBoxes(true);
            application.run({[&] {
                                 SetFocus(application.window(each.field));
                                 serveMessages();
                                 typeText("7");
                                 serveMessages();
                                 if (!byKey) return clickOn(application.window("book"));
                                 pressKey(VK_MENU);
                                 pressKey('B', "b");
                                 releaseKey('B');
                                 releaseKey(VK_MENU);
                             },
                             [] {}, [] { typeKey(VK_RETURN); }, [] {}, [] {},
                             [&] {
                                 EXPECT_EQ(application.call("main", "Told"), each.told);
                                 // No window may keep the mouse after the box has come between
                                 // press and click.
                                 EXPECT_EQ(GetCapture(), 0u);
                                 showBoxes(false);
                                 close(application);
                             }});
        }
    }
}

// Shift+Tab from "other" enters the list at the last field of the current row. Ctrl+End leads to
// the last field of the last row, from where Tab has nowhere to go in the list and returns to
// "other". The list's own fields change in between, yet "in" and "out" are told once.
TEST(PersonAtARowscape, GoesInAndOutByKeys) {
    Application application(windowWith(
        "rowscape(processing=grid) " + columns,
        "type save from PushButton within main\n string Text = \"&Save\"\n integer Y = 1500\n integer TabOrder = 30\n"
        "end type\nevent save.Clicked ()\n main.Tag += \"saved;\"\nend event\n"
        "event list.FocusGained ()\n main.Tag += \"in;\"\nend event\n"
        "event list.FocusLost ()\n main.Tag += \"out;\"\nend event\n"));
    application.run({[&] {
                         const auto call = [&](const char* function) { return application.call("main", function); };
                         const HWND other = application.window("other");
                         SetFocus(other);
                         serveMessages();
                         call("Told");
                         pressKey(VK_SHIFT);
                         press({VK_TAB});
                         releaseKey(VK_SHIFT);
                         EXPECT_EQ(call("Place"), "1,5 of 3");
                         pressKey(VK_CONTROL);
                         press({VK_END});
                         releaseKey(VK_CONTROL);
                         EXPECT_EQ(call("Place"), "3,5 of 3");
                         press({VK_TAB});
                         EXPECT_EQ(GetFocus(), other);
                         EXPECT_EQ(call("Told"), "in;out;");

                         // Alt with a letter leads from a field to a button of the window.
                         SetFocus(application.window("list"));
                         serveMessages();
                         // The button's script runs after the list has told that he is out, and
                         // the next step reads the result.
                         pressKey(VK_MENU);
                         pressKey('S', "s");
                         releaseKey('S');
                         releaseKey(VK_MENU);
                         serveMessages();
                     },
                     [&] {
                         EXPECT_EQ(application.call("main", "Told"), "in;out;saved;");
                         close(application);
                     }});
}

// The second click has come before the script of what was typed is through, which takes a later message.
TEST(PersonAtARowscape, DoubleClicksAlsoWhileTypingIsTakenOver) {
    // ItemChanged sends a message to "other", whose window procedure is replaced below. So while
    // the first click takes over the x, 5 milliseconds pass and a message that was posted after
    // the second click is taken from the queue. The two clicks must still make a double click.
    Application application(windowWith(columns,
                                       "event list.ItemChanged ()\n Send(Handle(other), 1100, 0, 0)\nend event\n"
                                       "event list.DoubleClicked ()\n main.Tag += \"double\"\nend event\n"));
    application.run({[&] {
        // Static, because the function below is turned into a plain function pointer and so can't
        // capture anything.
        static WNDPROC before;
        before = reinterpret_cast<WNDPROC>(SetWindowLongA(
            application.window("other"), GWL_WNDPROC,
            reinterpret_cast<intptr_t>(+[](HWND window, uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
                if (message != 1100) return CallWindowProcA(before, window, message, word, value);
                usleep(5000);
                PostMessageA(window, 1101, 0, 0);
                MSG taken;
                return PeekMessageA(&taken, window, 1101, 1101, PM_REMOVE);
            })));
        POINT below{130, 64};
        ClientToScreen(application.window("list"), &below);
        SetFocus(application.window("list"));
        serveMessages();
        type("x");
        // Both clicks are waiting before the first is served, so the second is older than the
        // message posted meanwhile.
        click(below);
        click(below);
        serveMessages();
        EXPECT_EQ(application.call("main", "Told"), "double");
        close(application);
    }});
}

// Quick people tick one row after the other without moving the mouse: the wheel or a key brings the next one below it.
TEST(PersonAtARowscape, ClicksOnTheRowThatTheWheelOrAKeyHasBroughtThere) {
    // A click beside the box leads to row 2, and after a rest one on the box ticks it. The wheel
    // then moves on by three rows, so row 5 lies under the pointer and gets the next tick at once:
    // "2 5 ". Ticked puts Told in front, so a double click would show there.
    Application application(windowWith(
        "rowscape(processing=grid) " + columns,
        "event Open ()\n long row\n for row = 4 to 60\n  list.InsertRow(0)\n  list.SetItem(row, 1, row)\n end for\n"
        "end event\n"
        "event list.DoubleClicked ()\n main.Tag += \"double \"\nend event\n"
        "public function string Ticked ()\n string rows\n long row\n for row = 1 to 60\n"
        "  if list.GetItemNumber(row, \"sent\") = 1 then rows += String(row) + \" \"\n end for\n"
        " return Told() + rows\nend function\n"));
    application.run({[&] {
        POINT box{425, 64}, beside{445, 64}, name{130, 64};
        for (POINT* each : {&box, &beside, &name}) ClientToScreen(application.window("list"), each);
        click(beside);   // only leads to the row
        rest();
        click(box);
        turnWheel(box, -1);
        click(box);
        serveMessages();
        EXPECT_EQ(application.call("main", "Ticked"), "2 5 ");
        // The same with a key: Ctrl+Home takes the view back to the top, where the point belongs
        // to row 2.
        click(name);
        pressKey(VK_CONTROL);
        typeKey(VK_HOME);
        releaseKey(VK_CONTROL);
        click(name);
        serveMessages();
        EXPECT_EQ(application.call("main", "Place"), "2,2 of 60");
        close(application);
    }});
}

// A list that is only read needs no key. The button has changed the row that it was pressed for.
TEST(PersonAtARowscape, HasTheSameRowAfterAButtonThoughNoKeyTellsIt) {
    // Without a key the values have to tell. Sold raises one number in row 2 and leaves the other
    // rows alike, so he stays there. Other changes rows 1 and 2 together, to 7 and 9, and then the
    // first row becomes current.
    Application application(windowWith(
        "column(name=id type=long) column(name=sold type=long)",
        "public function string Read (long first, long second)\n list.Reset()\n"
        " list.ImportString(\"1~t\" + String(first) + \"~n2~t\" + String(second) + \"~n3~t0\")\n"
        " return \"\"\nend function\n"
        "public function string Opened ()\n Read(0, 0)\n list.SetRow(2)\n return \"\"\nend function\n"
        "public function string Sold ()\n return Read(0, list.GetItemNumber(2, 2) + 1)\nend function\n"
        "public function string Other ()\n return Read(7, 9)\nend function\n"
        "public function string Current ()\n return String(list.GetItemNumber(list.GetRow(), 1))\nend function\n"));
    application.run({[&] {
        for (const auto& [reads, row] :
             {std::pair("Opened", "2"), {"Sold", "2"}, {"Sold", "2"}, {"Other", "1"}}) {   // any may be his then
            application.call("main", reads);
            serveMessages();
            EXPECT_EQ(application.call("main", "Current"), row) << reads;
        }
        close(application);
    }});
}

// The next box comes to where he has just clicked, and that is no double click.
TEST(PersonAtARowscape, TicksTheNextRowThoughATimerMovesItUnderTheLastClick) {
    // Row 2 at 64 is ticked, then the timer discards row 1 and the rows with ids 2 and 3 move up.
    // The quick click at 85 is meant for id 3, which he has seen there, though it now stands at
    // 64. Ticked tells ids, hence "2 3 ".
    Application application(windowWith(
        "rowscape(processing=grid) " + columns,
        "event Timer ()\n list.RowsDiscard(1, 1, BufferMain)\nend event\n"
        "public function string Ticked ()\n string rows\n long row\n for row = 1 to list.RowCount()\n"
        "  if list.GetItemNumber(row, \"sent\") = 1 then rows += String(list.GetItemNumber(row, 1)) + \" \"\n end for\n"
        " return rows\nend function\n"));
    application.run({[&] {
        POINT second{425, 64}, third{425, 85};
        for (POINT* each : {&second, &third}) ClientToScreen(application.window("list"), each);
        click(second);
        serveMessages();
        {
            const platform::Unprompted timer(true);
            // Sent, so that the rows have changed before the next click comes.
            SendMessageA(application.window("main"), WM_TIMER, 1, 0);
        }
        click(third);
        serveMessages();
        EXPECT_EQ(application.call("main", "Ticked"), "2 3 ");
        close(application);
    }});
}

// The wheel scrolls the text of the field that somebody is in, and the rows when there is no more of it in that direction.
TEST(PersonAtARowscape, ReadsALongTextWithTheWheel) {
    // The text has 8 lines and the field shows 3, so 8 - 3 = 5 is the last possible first line.
    // One turn moves 3 lines: 0 to 3, then 5 instead of 6, back to 2, and to 5 again. The next
    // turn finds no more text and isn't passed to the rows as long as it follows closely.
    Application application(
        windowWith("rowscape(processing=grid) column(name=id type=long) column(name=name width=150 edit.multiline=yes) "
                   "column(name=total type=decimal) column(name=state)",
                   "event Open ()\n long row\n for row = 4 to 60\n  list.InsertRow(0)\n end for\n "
                   "list.SetItem(1, 2, \"1~r~n2~r~n3~r~n4~r~n5~r~n6~r~n7~r~n8\")\nend event\n"));
    application.run({[&] {
        POINT place{130, 40};
        ClientToScreen(application.window("list"), &place);
        click(place);
        serveMessages();
        const HWND field = GetFocus();
        // Gives the first line seen in the field, and whether the field still lies under the
        // pointer, which ends as soon as the rows scroll.
        const auto after = [&](int32_t steps) {
            turnWheel(place, steps);
            serveMessages();
            RECT now;
            GetWindowRect(field, &now);
            return std::pair(SendMessageA(field, EM_GETFIRSTVISIBLELINE, 0, 0), now.contains(place));
        };
        const auto last = SendMessageA(field, EM_GETLINECOUNT, 0, 0) - 3;
        EXPECT_EQ(after(-1), std::pair(intptr_t{3}, true));
        EXPECT_EQ(after(-1), std::pair(last, true));
        EXPECT_EQ(after(1), std::pair(last - 3, true));
        EXPECT_EQ(after(-1), std::pair(last, true));
        EXPECT_EQ(after(-1), std::pair(last, true));   // the same turn, which has come to its end
        // The clock is held and set on, so that the next turn counts as a new one and scrolls the
        // rows.
        testing_platform::setClock(2026, 3, 1);
        testing_platform::advanceClock(1000);
        EXPECT_FALSE(after(-1).second);
        testing_platform::releaseClock();
        close(application);
    }});
}

// A script makes the row as high as its text while somebody types at the lower edge.
TEST(PersonAtARowscape, SeesAllLinesOfARowThatGrows) {
    // EditChange makes the row 22 high and adds 16 for each full 20 characters. The sentence has
    // 95, which gives 22 + 16 * 4 = 86, so the field becomes higher than 80. The row began 30
    // above the lower edge, so the list has to scroll for its last line to be seen.
    Application application(
        windowWith("rowscape(processing=grid) column(name=id type=long) column(name=name width=150 edit.multiline=yes) "
                   "column(name=total type=decimal) column(name=state)",
                   "event Open ()\n long row\n for row = 4 to 60\n  list.InsertRow(0)\n end for\n "
                   "list.SetDetailHeight(1, 60, 22)\n"
                   "end event\n"
                   "event list.EditChange ()\n SetDetailHeight(row, row, 22 + 16 * Int(Len(data) / 20))\nend event\n"));
    application.run({[&] {
        RECT list, field;
        GetWindowRect(application.window("list"), &list);
        click({list.left + 130, list.bottom - 30});
        serveMessages();
        type("These leaves have been brown since somebody moved the plant into the kitchen, and now they fall");
        GetWindowRect(GetFocus(), &field);
        EXPECT_GT(field.height(), 80);
        EXPECT_LE(field.bottom, list.bottom);
        close(application);
    }});
}

}   // namespace
