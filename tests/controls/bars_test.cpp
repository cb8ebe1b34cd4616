// Track bars and progress bars.

#include "toolkit/bars.h"
#include "control_fixture.h"
#include "toolkit/message.h"

namespace {

using namespace testing_platform;
using platform::halves;

// Collects what the parent hears of a bar. The position is asked while the message is being
// handled, so the steps show that the bar has moved before it tells.
class Bars : public ControlTest {
protected:
    static inline std::string steps;   // request and position, each as the parent hears of it

    Bars() {
        // The text is static and outlasts a test, so each begins by emptying it.
        steps.clear();
        own = [this](uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
            if (message != WM_HSCROLL && message != WM_VSCROLL) return 0;
            EXPECT_EQ(static_cast<HWND>(value), control);
            steps += (message == WM_VSCROLL ? "v" : "h") +
                     std::to_string(platform::lowHalf(static_cast<intptr_t>(word))) + ":" +
                     std::to_string(send(TBM_GETPOS)) + " ";
            return 1;
        };
    }
    POINT thumb() const {
        RECT place;
        send(TBM_GETTHUMBRECT, 0, reinterpret_cast<intptr_t>(&place));
        POINT middle{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
        // The thumb is given in coordinates of the control, but the injected mouse needs those of
        // the screen.
        ClientToScreen(control, &middle);
        return middle;
    }
    std::string stepsOf(std::initializer_list<int32_t> keys) {
        steps.clear();
        press(keys);
        return steps;
    }
};

TEST_F(Bars, AreMovedByKeysAndMouse) {
    make("msctls_trackbar32", TBS_AUTOTICKS | TBS_ENABLESELRANGE, {10, 10, 127, 40});
    send(TBM_SETRANGE, 1, halves(-50, 50));
    send(TBM_SETPAGESIZE, 0, 20);
    send(TBM_SETLINESIZE, 0, 2);
    send(TBM_SETPOS, 1, -200);
    // A position outside the range is moved to its nearest end, here from -200 to -50.
    EXPECT_EQ(send(TBM_GETPOS), -50);
    SetFocus(control);
    EXPECT_EQ(stepsOf({VK_RIGHT}), "h1:-48 h8:-48 ");
    // A page leads from -48 to -28, and the home key back to -50. Each move is followed by a
    // message 8 with the same position.
    EXPECT_EQ(stepsOf({VK_NEXT, VK_HOME}), "h3:-28 h8:-28 h6:-50 h8:-50 ");
    steps.clear();
    const POINT grip = thumb();
    pressButton(grip);
    // The way down leaves the bar, but the drag goes on, and 50 pixels to the right make 0 out of
    // -50.
    moveMouse({grip.x + 50, grip.y + 70});   // a pixel each
    releaseButton({grip.x + 50, grip.y + 70});
    serveMessages();
    EXPECT_EQ(steps, "h5:0 h4:0 h8:0 ");
    steps.clear();
    click({grip.x, grip.y});   // beside the thumb
    // The thumb now stands at 0, so its old place lies to its left, and a click there goes back
    // one page of 20.
    EXPECT_EQ(steps, "h2:-20 h8:-20 ");
    EXPECT_EQ(send(TBM_GETNUMTICS), 34);   // as many as can be told apart
    send(TBM_SETTICFREQ, 25);
    // The marks are at -50, -25, 0, 25 and 50, and number 1 is the second of them.
    EXPECT_EQ(send(TBM_GETNUMTICS), 5);
    EXPECT_EQ(send(TBM_GETTIC, 1), -25);
    // From -10 to 30 is 40 to 80 pixels after the beginning of the range, so the pixel at 70 lies
    // within and the one at 90 beyond.
    send(TBM_SETSEL, 1, halves(-10, 30));
    EXPECT_EQ(send(TBM_GETSELEND), 30);
    // The selection is filled, and the rest is not.
    EXPECT_EQ(pixelAt(10 + 8 + 70, 10 + 10), pixelOf(COLOR_HIGHLIGHT));
    EXPECT_EQ(pixelAt(10 + 8 + 90, 10 + 10), pixelOf(COLOR_BTNSHADOW));
}

TEST_F(Bars, StandUpright) {
    make("msctls_trackbar32", TBS_VERT | TBS_BOTH | TBS_FIXEDLENGTH, {10, 10, 60, 127});
    send(TBM_SETTHUMBLENGTH, 12);
    RECT place;
    send(TBM_GETTHUMBRECT, 0, reinterpret_cast<intptr_t>(&place));
    // The thumb of an upright bar lies across it, so its length is the width of the rectangle.
    EXPECT_EQ(place.width(), 12);
    SetFocus(control);
    EXPECT_EQ(stepsOf({VK_DOWN}), "v1:1 v8:1 ");
}

TEST_F(Bars, ShowProgress) {
    make("msctls_progress32", PBS_SMOOTH, {10, 10, 114, 24});
    send(PBM_SETRANGE, 0, halves(0, 50000));
    send(PBM_SETPOS, 25000);
    // Half of the range fills the bar to about its middle, between the two pixels asked here. The
    // upper limit of 50000 does not fit into a signed half and must not turn negative.
    EXPECT_EQ(pixelAt(10 + 50, 17), pixelOf(COLOR_HIGHLIGHT));
    EXPECT_EQ(pixelAt(10 + 54, 17), pixelOf(COLOR_WINDOW));
    send(PBM_DELTAPOS, 50000);
    // 25000 + 50000 would be 75000, and a delta stops at the end of the range, unlike the step
    // below.
    EXPECT_EQ(send(PBM_GETPOS), 50000);
    send(PBM_SETSTEP, 30000);
    send(PBM_STEPIT);   // goes on from the beginning
    EXPECT_EQ(send(PBM_GETPOS), 30000);
    send(PBM_SETRANGE, 0, halves(-100, 100));
    // The position of 30000 lies above the new range and is drawn in to its end.
    EXPECT_EQ(send(PBM_GETPOS), 100);
}

}   // namespace
