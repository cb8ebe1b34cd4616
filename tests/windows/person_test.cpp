// Who gets what is typed while the display doesn't know yet what scripts have activated.

#include "platform/testing.h"
#include "toolkit/leaving.h"
#include "toolkit/messages/dispatching.h"
#include "toolkit/presenter.h"
#include "window_fixture.h"

namespace {

// Windows a and b stand open, the display has told of a, and the person is there. Then come steps:
//   >b   a script of his activates b      ~b   a timer does      =b   the display tells that b has the keys      !b   he clicks into b
//   x@a  x is typed where the display has the keys, in a        " "  a second passes
struct Story {
    const char* what;
    std::vector<std::string> steps;
    const char* expected;   // "xb": b got x. ".": it is taken over there. Capitals are windows that became active
};

struct Person : WindowTest {
    std::string told;
    HWND halfTyped = 0;

    void act(const std::string& step) {
        if (step == " ") return testing_platform::advanceClock(1000);
        const HWND window = tops.at(step.back());
        auto& desk = platform::presenting::desk();
        if (step[0] == '>' || step[0] == '~') {
            const platform::Unprompted how(step[0] == '~');
            SetActiveWindow(window);
        } else if (step[0] == '=') {
            desk.focused(window);
        } else if (step[0] == '!') {
            RECT place;
            GetWindowRect(window, &place);
            testing_platform::click({place.left + 50, place.top + 50});
        } else {
            for (const bool down : {true, false}) desk.key(window, step[0] - 'a' + 'A', step.substr(0, 1), 0, down);
        }
        testing_platform::serveMessages();
    }
    std::map<char, HWND> tops;
};

TEST_F(Person, TypesWhereHeBelievesToBe) {
    const Story stories[] = {
        {"one window after another, typed ahead", {">b", "x@a", ">c", "y@a", "z@b", "=b", "=c", "x@c"}, "Bxb.Cyczcxc"},
        {"a timer's window, until it is seen", {"~b", "x@a", "=b", "y@b"}, "BAxaByb"},
        {"a timer gives the keys back", {"~b", "~a", "x@b", "=b", "y@b", "=a", "z@a"}, "BAxayaza"},
        {"a timer after his own window", {">b", "~c", "x@a"}, "BCBxb"},
        {"he goes back at once", {">b", ">c", "=b", "=c", "=b", "x@b"}, "BCBxb"},
        {"a click before the display has come", {">b", "!c", "=b", "x@b", "=c", "y@c"}, "BCxcyc"},
        {"refused a timer's window, and goes there later", {"~b", "x@a", " ", "=b"}, "BAxa.B"},
        {"there and back twice", {">b", ">a", ">b", ">a", "=b", "x@b", "=a", "y@a", "=b", "z@b", "=a"}, "BABAxayaza"},
    };
    own = [&](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        if (message == WM_CHAR) (told += static_cast<char>(word)) += nameOf(halfTyped = window);
        if (message == WM_ACTIVATE && word) told += static_cast<char>(nameOf(window)[0] - 'a' + 'A');
        if (message == platform::message_take_over && std::exchange(halfTyped, 0)) told += '.';
        return DefWindowProcA(window, message, word, value);
    };
    for (const Story& story : stories) {
        SCOPED_TRACE(story.what);
        for (const char name : {'c', 'b', 'a'}) {
            tops[name] = makeTop(name, {100 + (name - 'a') * 200, 100, 280 + (name - 'a') * 200, 250});
            act(std::string("=") + name);
            platform::askBeforeLeaving(tops[name]);
        }
        told.clear();
        halfTyped = 0;
        for (const std::string& step : story.steps) act(step);
        EXPECT_EQ(told, story.expected);
        for (const auto& [name, top] : tops) DestroyWindow(top);
        testing_platform::advanceClock(1000);
    }
}

}   // namespace
