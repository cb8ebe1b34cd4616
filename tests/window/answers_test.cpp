// Somebody types while a timer asks. What he types in one go belongs to the window where he is; a key alone answers, once he has seen the question.

#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "fixture.h"
#include "platform/clock.h"
#include "platform/testing.h"
#include "toolkit/input.h"
#include "toolkit/user.h"

namespace {

constexpr const char* fields = R"script(
type of_phone from Label within main
   string Text = "&Phone"
end type
type phone from TextField within main
end type
type breakfast from CheckButton within main
   string Text = "&Breakfast"
end type
type rate from PushButton within main
   string Text = "&Rate"
end type
type remark from TextField within main
end type
event breakfast.Clicked ()
   main.Did += "ticked "
end event
event rate.Clicked ()
   main.Did += "rated "
end event
public function string Told ()
   return Did + phone.Text + ";" + remark.Text
end function
)script";

constexpr const char* list = R"script(
type rows from Rowscape within main
   integer Width = 1500
   integer Height = 500
end type
type save from PushButton within main
   string Text = "&Save"
   boolean DefaultButton = true
end type
event rows.Constructor ()
   Create("rowscape(processing=grid) column(name=remark width=200) column(name=b width=200)")
   InsertRow(0)
   InsertRow(0)
   SetItem(1, "remark", "")
   SetItem(2, "remark", "old")
   SetRow(1)
end event
event save.Clicked ()
   main.Did += "saved "
end event
public function string Told ()
   long i
   rows.AcceptText()
   string b[2]
   for i = 1 to 2
      if not IsNull(rows.GetItemString(i, 2)) then b[i] = "/" + rows.GetItemString(i, 2)
   end for
   return Did + rows.GetItemString(1, 1) + b[1] + ";" + rows.GetItemString(2, 1) + b[2]
end function
)script";

// In `typed` a "?" is the moment when the timer asks, or "!" by a window, "." by one whose buttons never have the keys, or "," by a popup. "|" is a pause of somebody who looks or thinks, and ":" one in which he may
// just have seen it. "=" holds Enter for a while, "-" lets it go.
struct Play {
    const char *window, *typed, *told;
};

std::string played(const Play& play, const char* isDefault = "true") {
    std::string window = std::string(R"script(global type main from Window
   string Did
   long Answer
   boolean Opens
end type
event Timer ()
   if Opens then
      Opens = false
      Open(asking)
   else
      Answer = Answer * 10 + MessageBox("Shop", "Yes?", IconQuestion, ButtonsYesNo)
   end if
end event
public function string Answered ()
   return String(Answer)
end function
public function string LetOpen ()
   Opens = true
   return ""
end function
)script") + play.window;
    if (const size_t at = window.find("DefaultButton = true"); at != std::string::npos)
        window.replace(at + 16, 4, isDefault);
    const std::string button = std::string(" from PushButton within asking\n") +
                               (std::strchr(play.typed, '.') ? " integer TabOrder = 0\n" : "");
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw", window},
         {"asking.srw", std::string("global type asking from Window\n WindowType WindowType = ") +
                            (std::strchr(play.typed, ',') ? "WindowPopup" : "WindowResponse") +
                            "\nend type\n"
                            "type yes" +
                            button +
                            " string Text = \"&Yes\"\n boolean DefaultButton = true\nend type\n"
                            "type no" +
                            button +
                            " string Text = \"&No\"\nend type\n"
                            "event yes.Clicked ()\n main.Answer = main.Answer * 10 + 1\n Close(parent)\nend event\n"
                            "event no.Clicked ()\n main.Answer = main.Answer * 10 + 2\n Close(parent)\nend event\n"}});
    testing_platform::showBoxes(true);
    std::string told;
    Application::Steps steps{[] { setTicks(GetTickCount() + 10); }};   // the next step comes then
    for (const char* each = play.typed; *each; ++each)
        steps.push_back([&, sign = *each] {
            const bool opens = sign == '!' || sign == '.' || sign == ',';
            if (opens) application.call("main", "LetOpen");
            if (sign == '?' || opens)
                PostMessageA(application.window("main"), WM_TIMER, 1, 0);
            else if (sign == '=')
                pressKey(VK_RETURN);
            else if (sign == '-')
                releaseKey(VK_RETURN);
            else if (sign != '|' && sign != ':')
                typeText({sign});
            advanceClock(sign == '|' ? 550 : sign == ':' ? 350 : sign == '=' ? 250 : 10);
        });
    steps.insert(steps.end(), 3, [] { advanceClock(10); });
    steps.push_back([&] {
        told = application.call("main", "Answered") + ":" + application.call("main", "Told");
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    });
    application.run(steps);
    releaseClock();
    testing_platform::showBoxes(false);
    return told;
}

void expectAlsoInWindow(const Play& play) {   // that the timer opens
    for (const char sign : {'?', '!'}) {
        std::string typed = play.typed;
        std::ranges::replace(typed, '?', sign);
        SCOPED_TRACE(typed);
        EXPECT_EQ(played({play.window, typed.c_str(), play.told}), play.told);
    }
}

// Enter behind a text belongs to it, as behind a number that is scanned. So does one that comes before anybody could have seen the question. One
// that comes a moment later may be for either.
TEST(AnswersTest, EnterReachesNothingBehindAQuestionThatHeMayHaveSeen) {
    const struct {
        const char* isDefault;
        Play play;
    } cases[] = {{"true", {list, "two pillows|?:\n|\n| and towels", "1:two pillows and towels;old"}},
                 {"false", {list, "two pillows|?:\n|\n| and towels", "1:two pillows and towels;old"}},
                 {"true", {list, "123|?\n|\n|", "1:saved 123;old"}},
                 {"false", {list, "123|?\n|\n|456", "1:123;456"}},
                 {"false", {list, "123|?\n:\n|\n|456", "1:123;456"}},
                 {"false", {list, "2|?|3\n|4\n|\n|", "1:23;4"}},
                 {"false", {list, "2|!|3\n|4\n|\n|", "1:23;4"}},
                 {"true", {list, "123|!|?\n|\n|\n|", "11:123;old"}},
                 {"true", {list, "123?====-|\n|", "1:saved 123;old"}},
                 {"true", {list, "123|?====-|\n|", "1:saved 123;old"}},
                 {"true", {list, "123|!:\n|\n|", "1:123;old"}},
                 {"true", {list, "two pil?lows\n|\n", "1:saved two pillows;old"}},
                 {"false", {list, "two|?\nto\n\n|n|", "2:two;to"}},
                 {"false", {list, "two?\nto\n\n|n|", "2:two;to"}}};
    for (const auto& [isDefault, play] : cases) {
        SCOPED_TRACE(play.typed);
        EXPECT_EQ(played(play, isDefault), play.told);
    }
}

// Where he is on a box to tick, or a button, what he types comes to the same as without the question.
TEST(AnswersTest, ATextComesWhereTabLeadsBehindTheQuestion) {
    for (const Play& play :
         {Play{fields, "0551\t?\t\tquiet room |\nplease", "1:0551;quiet room please"},
          Play{fields, "0551\t? \t\tquiet|\n", "1:ticked 0551;quiet"}, Play{fields, "0551\t\t|? | |", "1:rated 0551;"},
          Play{fields, "0551\t\t|?: | |", "1:0551;"}}) {
        expectAlsoInWindow(play);
    }
}

// However long the question has been there. Nobody has asked for it, and people pause between words.
TEST(AnswersTest, OnlyALetterAloneAnswers) {
    for (const Play& play :
         {Play{fields, "They|?| also others|\n", "1:They also others;"}, Play{list, "21|?|22\n|\n", "1:saved 2122;old"},
          Play{fields, "?|Yes they know|n|", "2:Yes they know;"}, Play{fields, "Meiet|?|\br|\n", "1:Meier;"},
          Play{fields, "?|n|", "2:;"}, Play{fields, "?|n|n", "2:;"}, Play{fields, "?|nn|", "2:;"},
          Play{fields, "?|n|one", "2:one;"}, Play{fields, "?|\t |", "2:;"}, Play{fields, "?| |", "1:;"}}) {
        expectAlsoInWindow(play);
    }
    EXPECT_EQ(played({fields, "?|\t\t\tNo flash|\n", ""}), "1:;No flash");
    EXPECT_EQ(played({fields, "They|.| also others|\n", ""}), "1:They also others;");
}

// A timer's popup takes the keys, too, though nobody has to answer it. Who types without looking goes on where he was.
TEST(AnswersTest, ATextLeadsBackFromAPopup) {
    for (const Play& play : {Play{fields, "0551,23|\t\t\tquiet| room", "0:055123;quiet room"},
                             Play{fields, "0551|,|23\t\t\tquiet| room", "0:055123;quiet room"},
                             Play{fields, "0551|,|n|23", "2:055123;"}}) {
        SCOPED_TRACE(play.typed);
        EXPECT_EQ(played(play), play.told);
    }
}

// He clicks on the field where he wants to go on, and the window waits.
TEST(AnswersTest, AClickBesideAQuestionLeadsNoTextIntoIt) {
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\n integer X = 10\n integer Y = 10\n integer Height = 600\nend type\ntype field "
          "from TextField within main\n"
          " integer Width = 2500\nend type\nevent Timer ()\n Open(ask, this)\nend event\n"},
         {"ask.srw",
          "global type ask from Window\n WindowType WindowType = WindowResponse\n integer X = 10\n integer Y = "
          "1600\nend type\n"
          "type note from TextField within ask\nend type\n"
          "type called from PushButton within ask\n boolean DefaultButton = true\nend type\n"
          "event called.Clicked ()\n Close(parent)\nend event\n"}});
    application.run({[] { typeText("a"); }, [&] { PostMessageA(application.window("main"), WM_TIMER, 1, 0); },
                     [] { usleep(600'000); },
                     [&] {
                         POINT place{20, 30};
                         ClientToScreen(application.window("main"), &place);
                         click(place);
                     },
                     [] { usleep(400'000); }, [] { typeText("bc\n"); }, [] {}, [] {},
                     [&] {
                         const HWND ask = application.window("ask");
                         EXPECT_EQ(Application::textOf(GetWindow(ask, GW_CHILD)), "");
                         SendMessageA(ask, WM_CLOSE, 0, 0);
                     },
                     [&] { SendMessageA(application.window("main"), WM_CLOSE, 0, 0); }});
}

}   // namespace
