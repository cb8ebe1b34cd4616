// List boxes whose items have check boxes: what clicks and the space bar change, and what the caller keeps with an item.

#include "controls/check_list.h"

#include "control_fixture.h"
#include "controls/classes.h"

namespace {

// Drives a check list box by clicks, keys and messages and reads back its state. The constructor
// first sets own, which hands the item messages back to the control and counts the changes it
// reports, and then makes the control. The tests fill it, act on it and compare checks(), one
// letter for each item, and changes.
class CheckListTest : public ControlTest {
protected:
    CheckListTest() {
        own = [this](uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
            if (message == WM_DRAWITEM || message == WM_MEASUREITEM || message == WM_DELETEITEM)
                return SendMessageA(control, message, word, value);
            if (message == WM_NOTIFY && reinterpret_cast<const NMHDR*>(value)->code == check_list_changed) ++changes;
            return 0;
        };
        make(control_classes::check_list, LBS_NOINTEGRALHEIGHT);
    }
    void fill(std::initializer_list<const char*> texts) const {
        for (const char* text : texts) send(LB_ADDSTRING, 0, text);
    }
    std::string checks() const {
        std::string all;
        for (intptr_t i = 0; i < send(LB_GETCOUNT); ++i) all += send(check_list_get, i) ? 'x' : '-';
        return all;
    }
    // The control begins at 10, 10 in the parent and a row counts as 13 high: item 2 is clicked at
    // y = 10 + 26 + 6 = 42.
    static void clickBox(int32_t item) { click(at(10 + 5, 10 + item * 13 + 6)); }

    int32_t changes = 0;
};

TEST_F(CheckListTest, AClickChangesTheItemAndWhatIsSelectedWithIt) {
    fill({"Bern", "Köln", "Paris", "Rom"});
    clickBox(1);
    EXPECT_EQ(checks(), "-x--");
    EXPECT_EQ(send(LB_GETSELCOUNT), 0);   // the click was the box's alone

    send(LB_SELITEMRANGEEX, 1, 3);
    clickBox(0);
    EXPECT_EQ(checks(), "xx--");
    // Item 1 is checked already and stays so instead of being flipped. A click tells of one
    // change, however many items follow it.
    clickBox(2);   // one of three that are selected: all become like it
    EXPECT_EQ(checks(), "xxxx");
    EXPECT_EQ(changes, 3);

    click(at(10 + 40, 10 + 6));   // on the text
    EXPECT_EQ(checks(), "xxxx");
    EXPECT_EQ(send(LB_GETSEL, 0), 1);
}

TEST_F(CheckListTest, TheSpaceBarChangesWhatIsSelected) {
    fill({"Bern", "Köln", "Paris"});
    SetFocus(control);
    press({VK_SPACE});
    EXPECT_EQ(changes, 0);
    send(LB_SELITEMRANGEEX, 0, 1);
    EXPECT_EQ(send(check_list_set, 3, 1), -1);
    send(check_list_set, 1, 5);
    EXPECT_EQ(send(check_list_get, 1), 5);
    // Item 0 is unchecked and item 1 holds 5. One press clears both; flipping each by itself would
    // give x--.
    press({VK_SPACE});
    EXPECT_EQ(checks(), "---");
    press({VK_SPACE});
    EXPECT_EQ(checks(), "xx-");

    SetWindowLongA(control, GWL_STYLE, GetWindowLongA(control, GWL_STYLE) | LBS_NOSEL);
    press({VK_SPACE});
    clickBox(2);
    EXPECT_EQ(checks(), "xx-");
}

TEST_F(CheckListTest, KeepsTheCallersDataAndTheWidthOfTheLongestText) {
    fill({"Bern"});
    const intptr_t narrow = send(LB_GETHORIZONTALEXTENT);
    fill({"Saint-Remy-en-Bouzemont-Saint-Genest-et-Isson"});
    EXPECT_GT(send(LB_GETHORIZONTALEXTENT), narrow + 100);
    EXPECT_EQ(send(LB_GETITEMDATA, 1), 0);
    send(LB_SETITEMDATA, 1, 77);
    EXPECT_EQ(send(LB_GETITEMDATA, 1), 77);
    // Without the longest text the extent has to shrink again, and index 1 is now just past the
    // end.
    EXPECT_EQ(send(LB_DELETESTRING, 1), 1);
    EXPECT_EQ(send(LB_GETHORIZONTALEXTENT), narrow);
    for (const uint32_t message : {check_list_get, check_list_set, LB_GETITEMDATA, LB_SETITEMDATA, LB_DELETESTRING})
        EXPECT_EQ(send(message, 1), -1) << message;
    send(LB_RESETCONTENT);
    EXPECT_EQ(send(LB_GETHORIZONTALEXTENT), 0);
}

TEST_F(CheckListTest, MayEndWhenTheParentHearsOfAChange) {
    fill({"Bern"});
    const auto reflect = own;
    // The control ends inside its own notification, so it must not use its window or data once
    // that call returns.
    own = [=, this](uint32_t message, uintptr_t word, intptr_t value) {
        if (message == WM_NOTIFY) DestroyWindow(control);
        return reflect(message, word, value);
    };
    clickBox(0);
    EXPECT_FALSE(IsWindow(control));
}

}   // namespace
