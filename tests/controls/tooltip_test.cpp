// Tips: when they appear and go, where, and with which text.

#include "controls/tooltip.h"

#include "control_fixture.h"
#include "controls/classes.h"
#include "toolkit/message.h"

namespace {

using namespace testing_platform;

class Tips : public ControlTest {
protected:
    Tips() {
        setClock(2026, 12, 24);
        make("button", 0, {10, 10, 110, 40});
        tip = CreateWindowExA(0, control_classes::tooltip, "", WS_POPUP | TTS_ALWAYSTIP, 0, 0, 0, 0, parent, 0, nullptr,
                              nullptr);
        own = [this](uint32_t message, uintptr_t word, intptr_t value) -> intptr_t {
            if (message != WM_NOTIFY) return 0;
            const auto& header = *reinterpret_cast<const NMHDR*>(value);
            EXPECT_EQ(word, header.id);
            if (header.code == TTN_SHOW) heard += "+" + std::to_string(header.id);
            if (header.code == TTN_POP) heard += "-" + std::to_string(header.id);
            if (header.code == TTN_NEEDTEXTA) strcpy(reinterpret_cast<NMTTDISPINFOA*>(value)->buffer, answer.c_str());
            return 0;
        };
    }
    ~Tips() override { DestroyWindow(tip); }

    intptr_t tell(uint32_t message, uintptr_t word = 0, intptr_t value = 0) const {
        return SendMessageA(tip, message, word, value);
    }
    intptr_t tell(uint32_t message, TOOLINFOA& tool) const {
        return tell(message, 0, reinterpret_cast<intptr_t>(&tool));
    }
    // Two parts of the parent, side by side below the button, and the button itself.
    TOOLINFOA add(uint32_t id, const char* text, uint32_t flags = TTF_SUBCLASS) const {
        const auto x = static_cast<int32_t>(id) * 100 - 100;
        TOOLINFOA tool{.flags = flags,
                       .window = parent,
                       .id = flags & TTF_IDISHWND ? control : id,
                       .place = {x, 50, x + 100, 80},
                       .text = const_cast<char*>(text)};
        EXPECT_EQ(tell(TTM_ADDTOOLA, tool), 1);
        return tool;
    }
    std::string after(uint32_t milliseconds) {   // the text that is shown
        for (uint32_t time = 0; time < milliseconds; time += 50) {
            advanceClock(50);
            serveMessages();
        }
        char text[100] = "";
        GetWindowTextA(tip, text, sizeof text);
        return IsWindowVisible(tip) ? text : "";
    }
    std::string over(POINT point, uint32_t milliseconds) {
        moveMouse(point);
        serveMessages();
        return after(milliseconds);
    }

    HWND tip = 0;
    std::string heard, answer;
};

TEST_F(Tips, AppearWherePointerRests) {
    add(1, "&Save && close&");
    add(2, "Other");
    const TOOLINFOA button = add(3, "Button", TTF_SUBCLASS | TTF_IDISHWND);
    EXPECT_EQ(over(at(10, 60), 700), "");
    EXPECT_EQ(after(100), "Save & close");
    RECT place;
    GetWindowRect(tip, &place);
    EXPECT_EQ(place.left, 110);
    EXPECT_EQ(place.top, 180);
    EXPECT_EQ(GetActiveWindow(), parent);
    EXPECT_EQ(over(at(110, 60), 200), "");
    EXPECT_EQ(after(350), "Other");   // the next one comes quickly
    EXPECT_EQ(over(at(15, 20), 800), "Button");
    EXPECT_EQ(over(at(390, 290), 300), "");
    EXPECT_EQ(heard, "+1-1+2-2+" + std::to_string(button.id) + "-" + std::to_string(button.id));
    EXPECT_EQ(over(at(10, 60), 800), "Save & close");
    EXPECT_EQ(after(5300), "");   // long enough to read it
    over(at(390, 290), 300);
    over(at(10, 60), 800);
    pressButton(at(10, 60));
    serveMessages();
    EXPECT_EQ(after(1000), "");
    EXPECT_EQ(over(at(110, 60), 1000), "");   // something may be dragged
    releaseButton(at(110, 60));
}

TEST_F(Tips, AskForTheirText) {
    add(1, LPSTR_TEXTCALLBACK);
    EXPECT_EQ(over(at(10, 60), 1000), "");
    EXPECT_EQ(heard, "");
    over(at(390, 290), 300);
    answer = "Straße";
    EXPECT_EQ(over(at(10, 60), 800), "Straße");
    tell(TTM_ACTIVATE, 0);
    EXPECT_EQ(after(50), "");
    EXPECT_EQ(over(at(12, 60), 1000), "");
    tell(TTM_ACTIVATE, 1);
    tell(TTM_SETDELAYTIME, TTDT_AUTOMATIC, 100);
    EXPECT_EQ(over(at(14, 60), 150), "Straße");
    EXPECT_EQ(after(1300), "");
}

TEST_F(Tips, StayOnTheScreen) {
    SetWindowPos(parent, 0, 0, GetSystemMetrics(SM_CYSCREEN) - 100, 0, 0, SWP_NOSIZE);
    add(1, "a text that is wider than the place to its left", TTF_SUBCLASS | TTF_CENTERTIP);
    const POINT point{10, GetSystemMetrics(SM_CYSCREEN) - 45};
    EXPECT_NE(over(point, 800), "");
    RECT place;
    GetWindowRect(tip, &place);
    EXPECT_EQ(place.left, 0);
    EXPECT_EQ(place.bottom, point.y - 5);
}

TEST_F(Tips, KeepTheirTools) {
    TOOLINFOA first = add(1, "first"), second = add(2, "second");
    TOOLINFOA wrong = first;
    wrong.size = 3;
    EXPECT_EQ(tell(TTM_ADDTOOLA, wrong), 0);
    EXPECT_EQ(tell(TTM_GETTOOLCOUNT), 2);
    char text[tip_text_size] = "";
    TOOLINFOA asked{.window = parent, .id = 2, .text = text};
    EXPECT_EQ(tell(TTM_GETTOOLINFOA, asked), 1);
    EXPECT_STREQ(text, "second");
    EXPECT_EQ(asked.place, second.place);
    const std::string longText = std::string(78, 'x') + "ß";
    second.text = const_cast<char*>(longText.c_str());
    tell(TTM_UPDATETIPTEXTA, second);
    tell(TTM_GETTEXTA, asked);
    EXPECT_EQ(text, std::string(78, 'x'));   // whole characters
    first.place = {0, 0, 5, 5};
    tell(TTM_NEWTOOLRECTA, first);
    TTHITTESTINFOA test{parent, {4, 4}, {}};
    EXPECT_EQ(tell(TTM_HITTESTA, 0, reinterpret_cast<intptr_t>(&test)), 1);
    test.point = {5, 4};
    EXPECT_EQ(tell(TTM_HITTESTA, 0, reinterpret_cast<intptr_t>(&test)), 0);
    tell(TTM_DELTOOLA, first);
    EXPECT_EQ(tell(TTM_GETTOOLINFOA, first), 0);
    EXPECT_EQ(tell(TTM_ENUMTOOLSA, 0, reinterpret_cast<intptr_t>(&asked)), 1);
    EXPECT_EQ(asked.id, 2u);
    EXPECT_EQ(tell(TTM_ENUMTOOLSA, 1, reinterpret_cast<intptr_t>(&asked)), 0);
    EXPECT_EQ(tell(TTM_GETCURRENTTOOLA, asked), 0);
}

// Windows get their procedure back, unless somebody else stands before the tip's.
TEST_F(Tips, LetWindowsGo) {
    const intptr_t before = GetWindowLongA(control, GWL_WNDPROC);
    TOOLINFOA tool = add(1, "x", TTF_SUBCLASS | TTF_IDISHWND);
    EXPECT_NE(GetWindowLongA(control, GWL_WNDPROC), before);
    tool.flags = TTF_IDISHWND;
    tell(TTM_SETTOOLINFOA, tool);
    EXPECT_EQ(GetWindowLongA(control, GWL_WNDPROC), before);
    tool.flags |= TTF_SUBCLASS;
    tell(TTM_SETTOOLINFOA, tool);
    static WNDPROC chained;
    chained = reinterpret_cast<WNDPROC>(GetWindowLongA(control, GWL_WNDPROC));
    const WNDPROC last = [](HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        return CallWindowProcA(chained, window, message, word, value);
    };
    SetWindowLongA(control, GWL_WNDPROC, reinterpret_cast<intptr_t>(last));
    DestroyWindow(tip);
    moveMouse(at(15, 20));
    serveMessages();
    EXPECT_EQ(GetWindowLongA(control, GWL_WNDPROC), reinterpret_cast<intptr_t>(last));
    DestroyWindow(control);
}

}   // namespace
