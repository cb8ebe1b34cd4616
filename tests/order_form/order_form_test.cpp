// The order form is filled in by mouse, and by keys alone.

#include "order_form.h"

#include <gtest/gtest.h>

#include <deque>
#include <functional>

#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

using namespace testing_platform;
using namespace order_form;

namespace {

// Set anew before each step, so `clickOn` can find the controls; it is valid only while the form
// is open.
HWND form;
std::deque<std::function<void()>> steps;   // each is taken when the form has nothing else to do

// A modal dialog sends WM_ENTERIDLE to its owner once its queue is empty, with its own window as
// the value. That is the moment for the next step, as the input of the last one has been handled.
intptr_t ownerProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message != WM_ENTERIDLE || steps.empty()) return DefWindowProcA(window, message, word, value);
    form = static_cast<HWND>(value);
    // The step leaves the queue before it is called, so that a message handled inside it can't
    // start it a second time.
    const auto step = std::move(steps.front());
    steps.pop_front();
    step();
    // The empty message gives the form something to take, after which it falls idle again and asks
    // for the next step, even if this one caused no input.
    return PostMessageA(form, WM_NULL, 0, 0);
}

// `run` returns only when the dialog has ended, so the last step must close the form by OK, Return
// or Escape.
std::string fill(std::initializer_list<std::function<void()>> by) {
    const WNDCLASSA owner{.name = "owner", .procedure = ownerProcedure};
    RegisterClassA(&owner);
    const HWND window = CreateWindowExA(0, "owner", "", WS_POPUP | WS_VISIBLE, 0, 0, 800, 600, 0, 0, nullptr, nullptr);
    steps = by;
    const std::string filled = run(window);
    DestroyWindow(window);
    return filled;
}

// x and y count from the control's upper left corner; the rectangle turns them into a point on the
// screen.
void clickOn(int32_t id, int32_t x = 8, int32_t y = 8) {
    RECT place;
    GetWindowRect(GetDlgItem(form, id), &place);
    click({place.left + x, place.top + y});
}

void altLetter(char letter) {
    pressKey(VK_MENU);
    typeText(std::string(1, letter));
    releaseKey(VK_MENU);
}

}   // namespace

TEST(OrderForm, IsFilledInByMouse) {
    // The open list is hit at 22 + 3 * 16 = 70 below the top of the box, which is its fourth row,
    // "東京". Control 1 is the OK button.
    const std::string filled = fill({
        [] { clickOn(customer); },
        [] { typeText("Müller"); },
        [] { clickOn(place); },
        [] { clickOn(place, 8, 22 + 3 * 16); },   // the last one of the open list
        [] { clickOn(carrier); },
        [] { typeText("Łódź"); },
        [] { clickOn(articles, 8, 20); },
        [] { clickOn(parcel); },
        [] { clickOn(in_parts); },
        [] { clickOn(1); },
    });
    EXPECT_EQ(filled, "Müller|東京|Łódź|Bürodrehstuhl|1||parcel in parts|0");
}

TEST(OrderForm, IsFilledInByKeysAlone) {
    const std::string filled = fill({
        [] { typeText("東京 & Łódź"); },
        [] { typeKey(VK_TAB); },
        [] { typeText("l"); },
        [] { altLetter('v'); },
        [] { typeText("Bahn"); },
        [] { altLetter('a'); },
        [] { typeText("b"); },
        [] {
            // Shift with the arrow extends the choice from "Bürodrehstuhl", found by its letter,
            // to "Rollcontainer".
            pressKey(VK_SHIFT);
            typeKey(VK_DOWN);
            releaseKey(VK_SHIFT);
        },
        [] { altLetter('m'); },
        [] { typeText("12"); },
        [] { altLetter('b'); },
        [] { typeText("zwei\rZeilen"); },
        [] { altLetter('p'); },
        [] { altLetter('r'); },
        [] { typeKey(VK_RIGHT); },
        [] { typeKey(VK_RIGHT); },
        [] { typeKey(VK_RETURN); },
    });
    // Two steps to the right move the discount from 0 to 2, and the typed \r comes back as \r\n.
    EXPECT_EQ(filled, "東京 & Łódź|Lüneburg|Bahn|Bürodrehstuhl+Rollcontainer|12|zwei\r\nZeilen|parcel|2");
}

TEST(OrderForm, IsLeftByEscape) {
    // The typed "x" must not show up, since a cancelled form gives no answers.
    EXPECT_EQ(fill({[] { typeText("x"); }, [] { typeKey(VK_ESCAPE); }}), "");
}
