// Controls that others have written, in windows: the sample's calendar, and some that behave in odd ways.

#include "../embedding/odd_controls.h"
#include "class_fields.h"
#include "fixture.h"
#include "ole/controls/control_functions.h"
#include "ole/dialogs/insert_object.h"
#include "toolkit/input.h"
#include "window/embedding/ole_controls.h"
#include "window/windows/window_data.h"

#undef KZ_CLASSES
// The include that follows compiles the sample's source into this test, so that Calendar is at
// hand as a plain class. The macro must already expand to nothing when that source is read, hence
// the order of these lines.
#define KZ_CLASSES(...)   // it is no module here
#include "../../samples/calendar/calendar.cpp"

namespace {

// The piece begins with a property and ends with a line break, so it can be put straight after a
// type's header line. With a width of 900, controls at X 50 and 1050 or 2050 do not overlap.
std::string place(int32_t x, int32_t order) {
    return " integer X = " + std::to_string(x) +
           "\n integer Y = 100\n integer Width = 900\n integer Height = 900\n integer TabOrder = " +
           std::to_string(order) + "\n";
}
const std::string application_source =
    "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n";
// The field after serves as a log: the script appends each date that due reports, followed by a
// space. Accelerator 97 is the letter a, which the first test presses together with Alt. Choose
// sets the date through the control's object and reads it back from there.
const std::string window_source =
    "global type main from Window\n integer Width = 3500\n integer Height = 1500\nend type\n"
    "type due from ActiveXControl within main\n event Changed (datetime value)\n long TextColor = 255\n" +
    place(50, 10) + "end type\ntype after from TextField within main\n integer Accelerator = 97\n" + place(2050, 20) +
    "end type\n"
    "event due.Changed (datetime value)\n after.Text += string(value, \"yyyy-mm-dd \")\nend event\n"
    "public function string Choose ()\n due.object.Value = Date(2026, 1, 31)\n"
    " return string(due.object.Value, \"yyyy-mm-dd\")\nend function\n";

class ControlsInWindows : public testing::Test {
protected:
    // The class must be registered before a test inserts it by its id. The cookie that comes back
    // in calendar_ is what the destructor needs to revoke the registration.
    ControlsInWindows() {
        platform::Counted<IUnknown> factory;
        automation::giveFactory<Calendar>(IID_IUnknown, reinterpret_cast<void**>(factory.out()));
        CoRegisterClassObject(Calendar::about.id, factory.get(), &calendar_);
    }
    ~ControlsInWindows() override { CoRevokeClassObject(calendar_); }

    // Hands over what the dialog for inserting objects would have returned, without showing it. A
    // second call in the same window puts the new control in the place of the earlier one, which
    // the test of the odd controls relies on.
    template <class Kind>
    void insert() {
        KZROI_OLEUIINSERTOBJECT chosen;
        chosen.isControl = true;
        chosen.isNew = false;
        chosen.classId = Kind::about.id;
        EXPECT_EQ(KZROI_ControlInsertFromDialogResult(object(), &chosen, 0), 0);
    }
    KZROICONTROL* object() { return ole::controlOf(application.session(), application.control("due")->instance); }
    // The control's own window is the first child of the one that holds it. The result is 0 if the
    // control has no window, and it has to be asked for anew after each insert.
    HWND inner() { return GetWindow(application.window("due"), GW_CHILD); }
    // The calendar is taken as 7 columns by 8 rows, both counted from 0, and the click goes to the
    // middle of a cell. Column 4 gives 9/14 of the width and row 3 gives 7/16 of the height.
    void clickCell(int32_t row, int32_t column) {   // of the calendar
        RECT all;
        GetWindowRect(inner(), &all);
        click({all.left + all.width() * (2 * column + 1) / 14, all.top + all.height() * (2 * row + 1) / 16});
    }
    void close() { SendMessageA(application.window("main"), WM_CLOSE, 0, 0); }

    Application application{{{"test.sra", application_source}, {"main.srw", window_source}}};

private:
    // Declared after application and so destroyed before it.
    const OddControls odd_;
    uint32_t calendar_ = 0;
};

// Input is given in one step and its effect is checked in the next one, after the application has
// had its turn.
TEST_F(ControlsInWindows, APersonChoosesADay) {
    application.run({
        [&] {
            insert<Calendar>();
            ASSERT_TRUE(IsWindow(inner()));
            EXPECT_EQ(application.call("main", "Choose"), "2026-01-31");
            clickCell(3, 4);   // the second week, which begins on Sunday, 4 January
        },
        [&] {
            EXPECT_EQ(GetFocus(), inner());
            typeKey(VK_DOWN);
            typeKey(VK_END);
            typeKey(VK_NEXT);
        },
        [&] {
            // Thursday the 8th was clicked, Down adds a week, End goes to the 31st, and Page Down
            // stops at 28 February because there is no 31st. The date that Choose set by script is
            // missing at the front: it raised no Changed.
            EXPECT_EQ(application.text("after"), "2026-01-08 2026-01-15 2026-01-31 2026-02-28 ");
            clickCell(0, 0);   // the arrow to the month before
            typeKey(VK_TAB);
        },
        [&] {
            // One month back from 28 February keeps the day, not the end of the month.
            EXPECT_TRUE(application.text("after").ends_with("2026-01-28 "));
            EXPECT_EQ(GetFocus(), application.window("after"));
            SetFocus(inner());
            // Alt is still held while A goes down, so the accelerator of after has to work
            // although the keyboard is inside the foreign control.
            pressKey(VK_MENU);
            pressKey('A', "a");
            releaseKey('A');
            releaseKey(VK_MENU);
        },
        [&] {
            EXPECT_EQ(GetFocus(), application.window("after"));
            close();
        },
    });
}

TEST_F(ControlsInWindows, OddOnesAreGotAlongWith) {
    application.run({
        [&] {
            insert<LabelControl>();
            SetFocus(application.window("after"));
            // Tab goes round the window and comes back to after, since the label does not take the
            // focus.
            typeKey(VK_TAB);
        },
        [&] {
            EXPECT_EQ(GetFocus(), application.window("after")) << "the only one that takes the focus";
            insert<InvisibleControl>();
            EXPECT_EQ(inner(), 0u);
            insert<ToolsControl>();
            clickOn(inner());
        },
        [&] {
            EXPECT_EQ(GetFocus(), ToolsControl::newest()->window());
            // The call answers 0 even though the control itself was refused, which shows in its
            // negative answer below.
            EXPECT_EQ(KZROI_ControlUIActivate(object()), 0);
            EXPECT_LT(ToolsControl::newest()->answer, 0);   // it lies too near to the window's upper edge
            insert<ClosingControl>();
            clickOn(inner());
        },
        [&] {
            // The click has made the control close its window, yet the object is still there and
            // can be activated again.
            EXPECT_EQ(inner(), 0u);
            EXPECT_EQ(KZROI_ControlUIActivate(object()), 0);
            EXPECT_NE(inner(), 0u);   // it comes again
            insert<StubbornControl>();
            // Inserting the next control has let go of the last ClosingControl, although it had
            // closed and reopened its window before.
            EXPECT_EQ(ClosingControl::newest(), nullptr);
            clickOn(inner());
        },
        [&] { clickOn(application.window("after")); },
        [&] {
            EXPECT_EQ(GetFocus(), application.window("after"));
            close();
        },
    });
    // Checked after run has returned, while the application object still exists: closing the
    // window must be enough to release the control.
    EXPECT_EQ(StubbornControl::newest(), nullptr);
}

// In a frame the sheets make room for the tools of a control, as long as it is used.
TEST(ToolsOfControls, StandAboveTheSheets) {
    Application application(
        {{"test.sra", application_source},
         {"main.srw",
          "global type main from Window\n WindowType WindowType = WindowFrame\n integer Width = 4000\n"
          " integer Height = 2500\nend type\ntype area from SheetArea within main\nend type\n"
          "event Open ()\n OpenSheet(sheet, main)\nend event\n"},
         {"sheet.srw", "global type sheet from Window\nend type\ntype due from ActiveXControl within sheet\n" +
                           place(50, 10) + "end type\ntype after from TextField within sheet\n" + place(1050, 20) +
                           "end type\n"}});
    const OddControls odd;
    // Gives the rectangle in screen coordinates, so that results from different steps can be
    // compared directly.
    const auto placeOfArea = [&] {
        RECT place;
        GetWindowRect(GetDlgItem(application.window("main"), sheet_area_id), &place);
        return place;
    };
    // Lives outside the steps because the first one fills it and the later ones compare with it.
    RECT before;
    application.run({
        [&] {
            KZROI_OLEUIINSERTOBJECT chosen;
            chosen.isControl = true;
            chosen.isNew = false;
            chosen.classId = ToolsControl::about.id;
            KZROICONTROL* const control = ole::controlOf(application.session(), application.control("due")->instance);
            EXPECT_EQ(KZROI_ControlInsertFromDialogResult(control, &chosen, 0), 0);
            // Measured after inserting and before activating, so that the difference found later
            // comes from the tools alone.
            before = placeOfArea();
            EXPECT_EQ(KZROI_ControlUIActivate(control), 0);
        },
        [&] {
            EXPECT_EQ(ToolsControl::newest()->answer, S_OK);
            const RECT place = placeOfArea();
            // The upper edge moves down by 30 while the lower one stays, so the area gets smaller
            // and is not pushed out of the frame.
            EXPECT_EQ(place.top, before.top + 30);
            EXPECT_EQ(place.bottom, before.bottom);
            clickOn(application.window("after"));
        },
        [&] {
            // The click into another field has ended the use of the control, and the sheets have
            // their full area back.
            EXPECT_EQ(placeOfArea(), before);
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

}   // namespace
