// Who has the keys: after any order of opening, closing, disabling, timers and clicks, the control that the person or a script chose last.

#include <map>
#include <random>

#include "controls/tabs/tab_control.h"
#include "controls/views/list_view.h"
#include "controls/views/tree_view.h"
#include "fixture.h"
#include "toolkit/input.h"
#include "toolkit/presenter.h"
#include "toolkit/sheets.h"
#include "window/windows/opening.h"

namespace {

using Names = std::vector<std::string>;

// The controls of each window, in the order of the Tab key, as "name.control".
const std::map<std::string, Names> windows = {
    {"one", {"one.a", "one.b", "one.c", "one.panel.d", "one.tabs.page.e"}},
    {"two", {"two.a", "two.b"}},
    {"news", {"news.a", "news.b"}},
    {"note", {"note.a", "note.b"}},
    {"ask", {"ask.a", "ask.b"}},
};

// Cuts after the last dot: "one.tabs.page.e" gives "e". A name without a dot comes back whole,
// because rfind then gives npos and npos + 1 wraps round to 0.
std::string lastOf(const std::string& path) {
    return path.substr(path.rfind('.') + 1);
}
// Every dot becomes an underscore, so "one.panel.d" is the object one_panel_d. The fields called a
// in the five windows thus get five different names, and application.control finds them without
// being told the window.
std::string objectOf(const std::string& path) {   // names of controls are of classes, and have to differ
    std::string name = path;
    std::ranges::replace(name, '.', '_');
    return name;
}

// Writes the source of one window from its entry in the table above. The order of the names there
// decides place and TabOrder, so moving a name in the table also changes which control the Tab key
// reaches next. The type parameter takes further properties of the window, and each line of it has
// to end with a line break.
std::string window(const std::string& name, const std::string& type) {
    std::string source =
        "global type " + name + " from Window\n string Title = \"" + name + "\"\n" + type + "end type\n";
    // Counts through the whole window and does not start again in a container. In window one d is
    // the fourth name and gets TabOrder 40, e is the fifth and gets 50, the same numbers that
    // panel and tabs have beside a, b and c.
    int32_t order = 0;
    if (name == "one")
        source +=
            "type panel from UserObject within one\n integer Y = 900\n integer Width = 800\n integer Height = 300\n "
            "integer TabOrder = 40\nend type\n"
            "type tabs from TabControl within one\n integer X = 900\n integer Width = 900\n integer Height = 900\n "
            "integer TabOrder = 50\nend type\n"
            "type page from UserObject within tabs\n string Text = \"Page\"\nend type\n";
    // The containers have to be declared before this loop, since each control is written as lying
    // within one of them. For "one.tabs.page.e" the part before the last dot is "one.tabs.page",
    // and its last name, page, is the object to lie in.
    for (const std::string& path : windows.at(name)) {
        std::string around = path.substr(0, path.rfind('.'));
        // Controls that lie directly in the window stand 200 units apart and are 90 high, so none
        // covers another: one.b has order 1 and gets Y 200. Inside a container the place starts at
        // 0 again. The name c makes a button, all other names make text fields, and the clicks
        // further down rely on that.
        source +=
            "type " + objectOf(path) + " from " + (lastOf(path) == "c" ? "PushButton" : "TextField") + " within " +
            lastOf(around) + "\n integer Y = " + std::to_string(around == name ? order * 200 : 0) +
            "\n integer Width = 400\n integer Height = 90\n integer TabOrder = " + std::to_string(10 * order + 10) +
            "\nend type\n";
        ++order;
    }
    return source;
}
// Scripts reach a control through its containers, which keep their short names, while the control
// itself has the long one: "one.panel.d" becomes "one.panel.one_panel_d".
std::string inScripts(const std::string& path) {
    return path.substr(0, path.rfind('.') + 1) + objectOf(path);
}

// Runs the program beside a small model of it. The model says which window should be in front and
// which control was chosen last in each, and every step first compares the result of the step
// before with it and then picks the next deed at random. Whoever adds a deed has to change the
// model in the same place, else the next check compares with an old expectation.
TEST(KeysTest, AreWhereTheyWereSentLast) {
    // The place of a line in jobs is its number in the scripts, and numbers finds it again by the
    // name that stands in the story. The map of windows is sorted, so ask, news and note come
    // first with two controls each and five jobs per control: "focus one.a" is number 30.
    Names jobs;   // lines of scripts
    std::map<std::string, size_t> numbers;
    const auto add = [&](const std::string& name, const std::string& script) {
        numbers[name] = jobs.size();
        jobs.push_back(script);
    };
    for (const auto& [name, controls] : windows)
        for (const std::string& each : controls) {
            // News, note and ask come and go, and a job runs later than it was chosen. The guard
            // keeps a script from touching a window that is not there when its turn comes.
            const std::string guard = "if IsValid(" + name + ") then ";
            add("focus " + each, guard + inScripts(each) + ".SetFocus()");
            // The second line goes on when the question has been answered, so this choice counts
            // only from then on. The model keeps it in afterAsk until it closes the question.
            add("ask then " + each, "Open(ask)\n " + guard + inScripts(each) + ".SetFocus()");
            add("disable " + each, guard + inScripts(each) + ".Enabled = false");
            // Undoes both disabling and hiding, because the model has one mark for the two and
            // does not remember which of them it was.
            add("enable " + each, guard + inScripts(each) + ".Enabled = true\n " + guard + inScripts(each) + ".Show()");
            add("hide " + each, guard + inScripts(each) + ".Hide()");
        }
    for (const std::string name : {"news", "note"}) {
        add("open " + name, "Open(" + name + ", desk)");
        // Opens a window and hands the keys straight back to whoever had them before. For the
        // model nothing changes by this: the window is open, but it is not in front.
        add("glance " + name, "GraphicObject focus\n focus = GetFocus()\n Open(" + name +
                                  ", desk)\n if IsValid(focus) then dynamic focus.SetFocus()");
        add("close " + name, "if IsValid(" + name + ") then Close(" + name + ")");
    }
    add("ask", "Open(ask)");
    add("close ask", "if IsValid(ask) then Close(ask)");
    add("open desk again", "Open(desk)");
    add("print", "long paper\n paper = PrintOpen(\"Receipt\")\n PrintPage(paper)\n PrintClose(paper)");
    // There are two ways into Work: the Timer event calls it directly, and Later posts it, so that
    // it runs as a message of its own after the call has returned. The same job is thereby tried
    // from a timer and from a posted script.
    std::string scripts =
        "event Timer ()\n Work()\nend event\npublic function string Later ()\n post Work()\n return \"\"\nend "
        "function\n"
        "public subroutine Work ()\n";
    // Work compares the global variable wanted with every number, and the one line that fits
    // starts its job.
    for (size_t i = 0; i < jobs.size(); ++i)
        scripts += " if wanted = " + std::to_string(i) + " then Job" + std::to_string(i) + "()\n";
    scripts += "end subroutine\n";
    // Each job has a subroutine to itself, so that it can declare variables, as the glance and the
    // print do. The function Want with the same number only stores that number. The job does not
    // start inside the test's own call but in the message that follows.
    for (size_t i = 0; i < jobs.size(); ++i)
        scripts += "public subroutine Job" + std::to_string(i) + " ()\n " + jobs[i] +
                   "\nend subroutine\npublic function string Want" + std::to_string(i) +
                   " ()\n wanted = " + std::to_string(i) + "\n return \"\"\nend function\n";
    // The frame takes the units from 0 to 2500 across, and the three other windows start at 2600,
    // one below the other at 0, 900 and 1800 with a height of 700. Nothing overlaps, so a click on
    // the middle of a control in front is not caught by another window.
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nglobal variables\n integer wanted\nend variables\n"
          "event Open ()\n Open(desk)\n OpenSheet(one, desk)\n OpenSheet(two, desk)\nend event\n"},
         {"desk.srw",
          "global type desk from Window\n WindowType WindowType = WindowFrame\n integer X = 0\n integer Y = 0\n "
          "integer Width = 2500\n integer Height = 2000\nend type\n" +
              scripts},
         {"one.srw", window("one", "")},
         {"two.srw", window("two", "")},
         {"news.srw", window("news",
                             " WindowType WindowType = WindowPopup\n integer X = 2600\n integer Y = 0\n integer Width "
                             "= 1100\n integer Height = 700\n")},
         {"note.srw", window("note",
                             " WindowType WindowType = WindowPopup\n integer X = 2600\n integer Y = 900\n integer "
                             "Width = 1100\n integer Height = 700\n")},
         {"ask.srw", window("ask",
                            " WindowType WindowType = WindowResponse\n integer X = 2600\n integer Y = 1800\n integer "
                            "Width = 1100\n integer Height = 700\n")}});

    // This engine gives the same numbers on every platform for the same seed. The remainder in any
    // keeps it that way, whereas the distributions of the standard library may differ between
    // implementations.
    std::mt19937 random;
    // Gives a number from 0 to below - 1, so any(2) serves as a coin and any(3) is true two times
    // out of three. The argument must not be 0, as it is a divisor.
    const auto any = [&](size_t below) { return static_cast<size_t>(random() % below); };

    std::map<std::string, std::string> chosen;   // in each window; empty where another one may be
    // Windows that were active, the last one now; sheets stand for their frame.
    Names front;
    // What was done in this round, in order. It is used for the report of a failure, and while it
    // is empty check has nothing to compare.
    Names story;
    // Controls that a job has disabled or hidden. Asking for a name that was not entered yet
    // enters it as false, which means usable.
    std::map<std::string, bool> unusable;
    const auto isSheet = [](const std::string& name) { return name == "one" || name == "two"; };
    // A sheet is no top-level window. Where the activation or the whole window is meant, its frame
    // has to stand in for it.
    const auto topOf = [&](const std::string& name) { return application.window(isSheet(name) ? "desk" : name); };
    const auto isOpen = [&](const std::string& name) { return application.control(name) != nullptr; };
    // Looks through all controls by name and compares their windows with the focus. The answer
    // "nobody" also covers the case that something unlisted has the keys, such as the tab control
    // itself or nothing at all.
    const auto focusNow = [&]() -> std::string {
        for (const auto& [name, controls] : windows)
            for (const std::string& each : controls)
                if (const FN_CTLDATA* control = application.control(objectOf(each));
                    control && control->window == GetFocus())
                    return each;
        return "nobody";
    };
    // The windows beside the frame can be compared with the active window directly. For the frame
    // that is not enough, as both sheets lie in it: the parent of a sheet is the MDI client, and
    // WM_MDIGETACTIVE asks it which sheet is in front.
    const auto activeNow = [&]() -> std::string {
        for (const std::string name : {"news", "note", "ask"})
            if (isOpen(name) && GetActiveWindow() == application.window(name)) return name;
        if (GetActiveWindow() != application.window("desk")) return "none";
        const HWND sheet = static_cast<HWND>(SendMessageA(GetParent(application.window("one")), WM_MDIGETACTIVE, 0, 0));
        return sheet == application.window("one") ? "one" : "two";
    };
    // Removing the name first keeps every window in the list once at most. The last name is the
    // active window, and the order of the others tells which sheet comes next when a window
    // closes.
    const auto bringToFront = [&](const std::string& name) {
        std::erase(front, name);
        front.push_back(name);
    };
    std::string afterAsk;   // chosen when the question has closed
    // Compares the deed of the step before with the model and then lets the model learn from what
    // it found. It has to run after the messages were served, since jobs are only posted, and
    // before act, which overwrites the expectation.
    const auto check = [&] {
        if (story.empty()) return;
        const std::string active = activeNow(), focus = focusNow();
        const std::string expected = chosen[front.back()];
        // Where no control is expected by name, it is enough that the keys are somewhere inside
        // the active window. The comparison of the names stands first, so topOf is not asked about
        // a window called "none".
        const bool isRight =
            active == front.back() && (expected.empty() ? IsChild(topOf(active), GetFocus()) : focus == expected);
        // Only the first difference is reported. What follows it in the same round would be judged
        // by a state that is already wrong and would hide the cause.
        if (!isRight && !HasFailure()) {
            std::string all;
            // Shows the last 14 deeds at most: with 20 in the story it begins at index 6. The size
            // is compared first because it has no sign, and 5 - 14 would become a huge number.
            for (size_t i = story.size() > 14 ? story.size() - 14 : 0; i < story.size(); ++i)
                all += "  " + story[i] + "\n";
            ADD_FAILURE() << "expected " << front.back() << ": " << expected << "\n   found " << active << ": " << focus
                          << "\nafter\n"
                          << all;
        }
        // Takes over what was really found. After the Tab key the model has no name to expect, and
        // from here on it knows the control again, so that a later return to this window can be
        // checked exactly.
        chosen[active] = focus == "nobody" ? "" : focus;
    };
    // The number has to be stored before the message is sent, because Work reads it when the
    // message arrives. The job itself runs while messages are served, which the next step does
    // before it checks, so the model is already changed when the window is not yet.
    const auto perform = [&](const std::string& job, bool isByTimer) {
        story.push_back((isByTimer ? "timer: " : "script: ") + job);
        application.call("desk", "Want" + std::to_string(numbers.at(job)));
        if (isByTimer)
            PostMessageA(application.window("desk"), WM_TIMER, 1, 0);
        else
            application.call("desk", "Later");
    };

    // A window that is disabled while no question is open is taken as a sign that something is
    // still being printed. An open question disables windows as well, so it has to be ruled out
    // first. The steps ask for themselves again as long as this holds and neither check nor act
    // meanwhile.
    const auto prints = [&] {
        return !isOpen("ask") &&
               std::ranges::any_of(Names{"desk", "one", "two", "news", "note"}, [&](const auto& name) {
                   return isOpen(name) && !IsWindowEnabled(application.window(name));
               });
    };

    // Picks one deed, enters its result in the model and carries it out. Some picks make no sense
    // at the moment and return without a deed. The story does not grow then, and the next check
    // compares the same state once more.
    const auto act = [&] {
        // Both are read before anything changes. The branches below alter front, and still need to
        // know which window was active when the deed began.
        const bool isByTimer = any(2), hasQuestion = isOpen("ask");
        const std::string active = front.back();
        const auto anyOf = [&](const std::string& name) { return windows.at(name)[any(windows.at(name).size())]; };
        // Forgets the choice together with the window: when it is opened again, it is a new one
        // and starts at its first field.
        const auto closed = [&](const std::string& name) {
            std::erase(front, name);
            chosen.erase(name);
        };
        // An open question is closed in two of three steps, so most are short, but some last long
        // enough for other deeds to happen behind them.
        if (hasQuestion && any(3)) {
            closed("ask");
            // Closing the question lets the script behind "ask then" go on, and its SetFocus
            // counts now. It has no effect if the window has gone or the control cannot be used,
            // and then the window that was in front before the question is expected. The part
            // before the first dot is the window, as in "one" for "one.panel.d".
            if (!afterAsk.empty()) {
                const std::string around = afterAsk.substr(0, afterAsk.find('.'));
                if (isOpen(around) && !unusable[afterAsk]) bringToFront(around), chosen[around] = afterAsk;
            }
            // The choice counts for one question only. Left here, it would be expected again after
            // the next plain one.
            afterAsk = "";
            return perform("close ask", isByTimer);
        }
        switch (any(12)) {
        case 0:
        case 1: {   // a script chooses
            // Collects the usable controls of all open windows, also of those behind a question,
            // so that scripts reach for places that the person cannot get at.
            Names open;
            for (const auto& [name, controls] : windows)
                if (isOpen(name))
                    for (const std::string& each : controls)
                        if (!unusable[each]) open.push_back(each);
            if (open.empty()) return;
            const std::string wanted = open[any(open.size())], around = wanted.substr(0, wanted.find('.'));
            chosen[around] = wanted;
            // Without a question the chosen control takes its window to the front. With one, the
            // question stays in front and the choice is only remembered in chosen, to be expected
            // when its window is active again.
            if (!hasQuestion) {
                bringToFront(around);
            } else if (isSheet(around)) {   // it comes to the front of its frame, behind the question
                // The sheet that stands later in front is the one expected after the question.
                // With one, two, ask and a choice in one, one stands before two, so both change
                // places and give two, one, ask. With a choice in two the order is right already.
                // Both names are surely found, since sheets are not closed within a round.
                const auto one = std::ranges::find(front, "one"), two = std::ranges::find(front, "two");
                if ((one < two) == (around == "one")) std::iter_swap(one, two);
            }
            return perform("focus " + wanted, isByTimer);
        }
        case 2:
        case 3: {   // a person clicks
            // A person reaches only the active window, so the control is picked from there.
            // Unusable ones are left out, and so is the button c: these clicks are for fields.
            const std::string wanted = anyOf(active);
            if (unusable[wanted] || lastOf(wanted) == "c") return;
            story.push_back("click " + wanted);
            chosen[active] = wanted;
            rest();
            return click(middleOf(application.window(objectOf(wanted))));
        }
        case 4: {   // another window by a script or a timer
            // These deeds are tried only while no question is open, so front needs no place behind
            // the question for the window that comes or goes.
            if (hasQuestion) return;
            const std::string name = any(2) ? "news" : "note";
            if (isOpen(name)) {
                closed(name);
                // When the active window closes, the sheet that was in front last is next, not
                // another window beside the frame. With one, two, news left after note has closed,
                // the loop ends with two, and the order becomes one, news, two. If the closed
                // window was not active, the front stays as it is.
                if (active == name) {
                    std::string next = "one";
                    for (const std::string& each : front)
                        if (isSheet(each)) next = each;
                    bringToFront(next);
                }
                return perform("close " + name, isByTimer);
            }
            // Neither front nor chosen changes here: the window opens, but the script gives the
            // keys back, and the control that had them is still expected.
            if (any(2)) return perform("glance " + name, isByTimer);
            // An opened window starts at the first control in its Tab order, which is a.
            bringToFront(name);
            chosen[name] = name + ".a";
            return perform("open " + name, isByTimer);
        }
        case 5: {   // a question
            if (hasQuestion) return;
            // The same holds for both kinds of question: it is in front at once, with its first
            // field. What the longer script chooses afterwards is kept apart in afterAsk.
            bringToFront("ask");
            chosen["ask"] = "ask.a";
            if (any(2)) return perform("ask", isByTimer);
            // Mostly a control of a sheet. If that one cannot be used, the first field of news or
            // note is taken instead, whether or not that window is open. The guard in the script
            // and the question of isOpen when the answer comes deal with the case that it is not.
            afterAsk = anyOf(any(2) ? "one" : "two");
            if (unusable[afterAsk]) afterAsk = (any(2) ? "news.a" : "note.a");
            return perform("ask then " + afterAsk, isByTimer);
        }
        case 6: {   // another program and back
            // With 0 no window of the program has the focus, as when the person works elsewhere.
            // The messages are served before the way back, so that the program has really noticed
            // the loss.
            platform::presenting::desk().focused(0);
            serveMessages();
            // Without a question the person comes back to the window that was active. With one,
            // any window in front may be the one that is clicked, and the expectation stays the
            // question all the same, so the model is left unchanged.
            std::string back = active;
            for (const std::string& each : front)   // those that wait for the answer lead to the question
                if (hasQuestion && any(2)) back = each;
            story.push_back("other program and back to " + back);
            return platform::presenting::desk().focused(topOf(back));
        }
        case 7: {   // Ctrl+F6
            // Only a sheet can lead to the next one. As there are two, the next is the other one,
            // and the message goes to the MDI client, the parent of either sheet. It is sent, not
            // posted, so the change has happened when the deed returns.
            if (!isSheet(active)) return;
            story.push_back("next sheet");
            bringToFront(active == "one" ? "two" : "one");
            SendMessageA(GetParent(application.window("one")), WM_MDINEXT, 0, 0);
            return;
        }
        case 8:
        case 9: {
            // Falls on window one in half of the cases, on two in a quarter and on the active
            // window in the rest, which may again be one of the sheets.
            std::string wanted = anyOf(any(2) ? "one" : any(2) ? "two" : active);
            const std::string around = wanted.substr(0, wanted.find('.'));
            if (!unusable[wanted]) {   // one stays usable
                // The wanted control is still counted here, so a window that has three usable ones
                // keeps two. Windows with two controls therefore lose none, and in window one,
                // which has five, three at most are unusable at the same time.
                size_t left = 0;
                for (const std::string& each : windows.at(around)) left += !unusable[each];
                if (left < 3) return;
                // A control that loses its use while it is the chosen one cannot be expected any
                // longer. In the active window the keys go to the first other usable control in
                // Tab order: if one.b is disabled, to one.a. In a window behind, the choice is
                // left open, and check accepts any place there until it has seen the real one.
                if (chosen[around] == wanted) {
                    chosen[around] = "";
                    if (around == active)
                        for (const std::string& each : windows.at(around))
                            if (!unusable[each] && each != wanted && chosen[around].empty()) chosen[around] = each;
                }
                // Set only after the search above, which for this reason leaves out the wanted
                // control by name. Disabling and hiding are the same to the model.
                unusable[wanted] = true;
                return perform((any(2) ? "disable " : "hide ") + wanted, isByTimer);
            }
            // Becoming usable again gives a control no claim to the keys, so front and chosen stay
            // as they are.
            unusable[wanted] = false;
            return perform("enable " + wanted, isByTimer);
        }
        case 10:
            // Opening the frame a second time behind a question, and printing without one, must
            // both leave the keys where they were. The model is not touched for either.
            if (hasQuestion) return perform("open desk again", isByTimer);
            return perform("print", isByTimer);
        // The model does not follow the Tab order past unusable controls and containers. It only
        // demands that the keys stay in the same window, and the next check enters the control
        // that has them.
        default: {
            story.push_back("tab");
            rest();
            typeKey(VK_TAB);
            serveMessages();
            chosen[active] = "";
            return;
        }
        }
    };
    // ROUNDS replaces the usual 8 rounds. A text that does not begin with a number is read as 0,
    // and then no round runs at all.
    const char* const rounds = std::getenv("ROUNDS");   // more than a build has time for
    for (uint32_t seed = 1; seed <= (rounds ? std::strtoul(rounds, nullptr, 10) : 8) && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        // Starting from the seed in every round makes the choices of a round independent of those
        // before it: the seed shown by a failure is enough to find the same deeds again.
        random.seed(seed);
        // The first step puts the model back to the state after the program has opened: sheet two
        // was opened last and is in front, and both sheets have their first field chosen. This
        // happens inside the run, because the steps share these variables from round to round.
        Application::Steps steps = {[&] {
            front = {"one", "two"};
            chosen = {{"one", "one.a"}, {"two", "two.a"}};
            unusable.clear();
            afterAsk = "";
            story.clear();
        }};
        for (int32_t i = 0; i < 60; ++i) {
            // The order matters: messages first, so that the job posted by the step before has
            // run, then the comparison, then the next deed. While something prints, the step asks
            // to be run again, so none of the 60 is lost by waiting.
            steps.push_back([&] {
                if (prints()) return application.again();
                serveMessages();
                check();
                act();
            });
        }
        // Checks the last deed, which no further step would look at. A question that is still open
        // is closed here, before the step that closes the frame.
        steps.push_back([&] {
            if (prints()) return application.again();
            serveMessages();
            check();
            if (isOpen("ask")) perform("close ask", true);
        });
        steps.push_back([&] { SendMessageA(application.window("desk"), WM_CLOSE, 0, 0); });
        application.run(steps);
    }
}

// The display is slower than the script that opens a window, and still sends keys to the one before: a question's button opens one that
// shows how far the work is.
TEST(KeysTest, GoToTheWindowThatTheyHaveOpened) {
    // Opening ask is put off by PostEvent until the Open event of the desk is over. In the
    // question the Enter key presses the default button, and its script opens progress while the
    // question is still there.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(desk)\nend event\n"},
         {"desk.srw",
          "global type desk from Window\n event Asks ()\nend type\nevent Asks ()\n Open(ask)\nend event\n"
          "event Open ()\n PostEvent(\"Asks\")\nend event\n"},
         {"ask.srw",
          "global type ask from Window\n WindowType WindowType = WindowResponse\nend type\n"
          "type work from PushButton within ask\n boolean DefaultButton = true\nend type\n"
          "event work.Clicked ()\n Open(progress)\nend event\n"},
         {"progress.srw",
          "global type progress from Window\n WindowType WindowType = WindowPopup\nend type\n"
          "type note from TextField within progress\nend type\n"}});
    // Hands the key to the program as the display would, always with ask as its window, also after
    // progress has opened. That is the late display the test is about.
    const auto send = [&](int32_t key, const std::string& text, bool down) {
        platform::presenting::desk().key(application.window("ask"), key, text, 0, down);
    };
    // The empty first step gives the question time to open. Enter goes down in one step and comes
    // up in the next, when progress is there already, followed by the letter that has to land in
    // its field.
    application.run({[] {}, [&] { send(VK_RETURN, "\r", true); },
                     [&] {
                         send(VK_RETURN, "", false);
                         send('X', "x", true);
                         send('X', "", false);
                     },
                     [&] {
                         // Progress has to be active and enabled although a question is open, and
                         // x must stand in its field although the display sent it to ask. The
                         // windows close from the innermost outwards, and the desk gets a step of
                         // its own after them.
                         EXPECT_EQ(GetActiveWindow(), application.window("progress"));
                         EXPECT_TRUE(IsWindowEnabled(application.window("progress")));
                         EXPECT_EQ(application.text("note"), "x");
                         SendMessageA(application.window("progress"), WM_CLOSE, 0, 0);
                         SendMessageA(application.window("ask"), WM_CLOSE, 0, 0);
                     },
                     [&] { SendMessageA(application.window("desk"), WM_CLOSE, 0, 0); }});
}

// Neither a page nor another user object takes keys by itself: whoever chooses one types into its first field, and Tab leads on.
TEST(KeysTest, AUserObjectHandsThemToItsFirstField) {
    // Tabs and panel hold fields of their own, and bare holds none. The Open event sends the keys
    // to the panel, and Second sends them to a page that it has just brought to the front.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(desk)\nend event\n"},
         {"desk.srw",
          "global type desk from Window\nend type\n"
          "type tabs from TabControl within desk\n integer Width = 900\n integer Height = 500\nend type\n"
          "type first from UserObject within tabs\nend type\ntype second from UserObject within tabs\nend type\n"
          "type a from TextField within second\nend type\ntype b from TextField within second\nend type\n"
          "type panel from UserObject within desk\n integer Width = 900\n integer Height = 200\nend type\n"
          "type c from TextField within panel\nend type\n"
          "type bare from UserObject within desk\nend type\n"
          "event Open ()\n panel.SetFocus()\nend event\n"
          "public function string Second ()\n tabs.SelectTab(2)\n return String(tabs.Control[2].SetFocus())\n"
          "end function\n"}});
    application.run({[&] {
        EXPECT_EQ(GetFocus(), application.window("c"));
        // The answer 1 is what SetFocus returns for a page, even though the field a in it gets the
        // keys and not the page itself.
        EXPECT_EQ(application.call("desk", "Second"), "1");
        // Each turn checks the place that the Tab key before it has led to. The way goes through
        // both fields of the page, to c in the panel, past bare, to the tab control itself and
        // from there into the page again, so the fifth name shows that the circle closes.
        for (const std::string next : {"a", "b", "c", "tabs", "a"}) {
            EXPECT_EQ(GetFocus(), application.window(next)) << next;
            SendMessageA(GetFocus(), WM_KEYDOWN, VK_TAB, 0);
        }
        SetFocus(application.window("bare"));   // which has none
        SendMessageA(GetFocus(), WM_KEYDOWN, VK_TAB, 0);
        EXPECT_EQ(GetFocus(), application.window("tabs"));
        SendMessageA(application.window("desk"), WM_CLOSE, 0, 0);
    }});
}

// Else a value that was to be taken back is saved, and whoever deletes a letter loses the row.
TEST(KeysTest, OfAMenuWaitForWhatIsTypedOrChosen) {
    // Each of these brings the field into a state in which a key may still belong to it: nothing
    // begun, a letter typed, a selection being drawn, a list opened or a label being renamed.
    const auto nothing = [](HWND) {};
    const auto write = [](HWND) { typeText("x"); };
    // The button goes down and stays down, so the selection is still being drawn when the key
    // comes. The last step of each case lets it go.
    const auto select = [](HWND field) { pressButton(middleOf(field)); };
    const auto mark = [](HWND) {   // in the list, which opens
        pressKey(VK_MENU);
        typeKey(VK_DOWN);
        releaseKey(VK_MENU);
        typeKey(VK_DOWN);
    };
    // In the Rowscape the column with the list of values is the second one, so the Tab key has to
    // lead there before the list can open.
    const auto markInNext = [&](HWND field) {
        typeKey(VK_TAB);
        mark(field);
    };
    const auto rename = [](HWND view) { SendMessageA(view, LVM_EDITLABELA, 0, 0); };
    // A tree names its items by handles and not by numbers, so the root item has to be asked for
    // first. The list view above simply takes index 0.
    const auto renameInTree = [](HWND tree) {
        SendMessageA(tree, TVM_EDITLABELA, 0, SendMessageA(tree, TVM_GETNEXTITEM, TVGN_ROOT, 0));
    };
    // Each text continues "type field from" and has to end with a line break, as "end type"
    // follows it. For this reason button begins with the end of the field and leaves its own end
    // open: the one that follows closes the button instead.
    const std::string line = "TextField within main\n", area = "TextArea within main\n",
                      letter = "RichTextControl within main\n",
                      list = "DropDownList within main\n string Items[] = {\"Ulm\"}\n",
                      view =
                          "ListViewControl within main\n boolean EditLabels = true\n string Items[] = {\"a\"}\n"
                          " integer PictureIndexes[] = {0}\n",
                      tree = "TreeViewControl within main\n boolean EditLabels = true\n",
                      rows = "Rowscape within main\n integer Width = 900, Height = 600\n",
                      shown = " boolean DisplayOnly = true\n",
                      button = "end type\ntype ok from PushButton within main\n boolean DefaultButton = true\n";
    // These are lines for the Constructor event of the field, for what is filled by a script here:
    // an item in the tree, and a row of two columns in the Rowscape, the second with a list of
    // values.
    const std::string item = "InsertItemLast(0, \"a\", 0)",
                      grid =
                          "Create(\"rowscape(processing=grid) column(name=a) column(name=b value(show=Light data=L) "
                          "value(show=Full data=F))\")\n InsertRow(0)";
    // The shortcut is pressed twice, and these say which presses reach the menu. With never the
    // field keeps both, as a text does with Delete. With second the field uses up the first, for
    // instance Escape to end a selection, and the next one is free for the menu. With always the
    // field has no use for the key in that state.
    const std::string never, second = "menu ", always = "menu menu ";
    // The same field can stand in the table several times, since what it does with a key depends
    // on its properties and on what has begun. Enter belongs to a TextArea, for example, but goes
    // to the menu if the area may only be read, or if KeepEnter is off.
    const struct {
        std::string field, filled;
        std::function<void(HWND)> begin;
        std::vector<int32_t> keys;
        std::string told;   // when the key was pressed twice
    } cases[] = {
        {line, "", write, {VK_DELETE, VK_BACK}, never},
        {line, "", write, {VK_ESCAPE, VK_RETURN, VK_INSERT}, always},
        {line, "", select, {VK_ESCAPE}, second},
        {line + shown, "", nothing, {VK_DELETE, VK_BACK}, always},
        {area, "", write, {VK_RETURN, VK_DELETE}, never},
        {area, "", write, {VK_ESCAPE, VK_INSERT}, always},
        {area + shown, "", nothing, {VK_RETURN, VK_DELETE}, always},
        {area + " boolean KeepEnter = false\n" + button, "", write, {VK_RETURN}, always},
        {letter, "", write, {VK_RETURN, VK_DELETE}, never},
        {letter, "", write, {VK_ESCAPE}, always},
        {letter + shown, "", nothing, {VK_RETURN, VK_DELETE}, always},
        {letter + button, "", write, {VK_RETURN}, always},
        {list, "", nothing, {VK_ESCAPE, VK_RETURN, VK_DELETE}, always},
        {list, "", mark, {VK_ESCAPE, VK_RETURN}, second},
        {list + " boolean AllowEditing = true\n", "", mark, {VK_ESCAPE, VK_RETURN}, second},
        {view, "", rename, {VK_ESCAPE, VK_RETURN}, second},
        {tree, item, renameInTree, {VK_ESCAPE, VK_RETURN}, second},
        {rows, grid, nothing, {VK_ESCAPE, VK_RETURN}, always},
        {rows, grid, write, {VK_ESCAPE}, second},
        {rows, grid, markInNext, {VK_ESCAPE, VK_RETURN}, second},
    };
    // Every key needs a program of its own, because the shortcut is written into the source of the
    // menu.
    for (const auto& each : cases)
        for (const int32_t key : each.keys) {
            SCOPED_TRACE(each.field + "key " + std::to_string(key));
            // The menu item adds a word to the Tag of the window each time it is clicked, and Told
            // reads it. The number of words is the number of presses that came through.
            Application application(
                {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
                 {"main.srw", "global type main from Window\n string MenuName = \"bar\"\nend type\ntype field from " +
                                  each.field + "end type\nevent field.Constructor ()\n " + each.filled +
                                  "\nend event\npublic function string Told ()\n return Tag\nend function\n"},
                 {"bar.srm",
                  "global type bar from Menu\nend type\ntype rows from Menu within bar\nend type\n"
                  "type item from Menu within rows\n integer Shortcut = " +
                      std::to_string(key) + "\nend type\nevent item.Clicked ()\n main.Tag += \"menu \"\nend event\n"}});
            // Both presses are steps of their own, so that the program can finish with the first,
            // close a list or a label field, before the second arrives.
            const auto press = [&] { typeKey(key); };
            application.run({[&] {
                                 SetFocus(application.window("field"));
                                 serveMessages();
                                 each.begin(application.window("field"));
                             },
                             press, press,
                             [&] {
                                 EXPECT_EQ(application.call("main", "Told"), each.told);
                                 // Only select has left the button down, but letting it go does no
                                 // harm to the others and ends the selection before the window
                                 // closes.
                                 releaseButton({0, 0});
                                 SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                             }});
        }
}

// However often he has only passed through it since he typed there.
TEST(KeysTest, ReplaceAValueToWhichTabLeadsAgain) {
    // Price is a masked field with two decimals and note a plain one, so two Tab keys make one
    // round.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\ntype price from MaskedField within main\n EntryKind EntryKind = "
          "MaskDecimal\n string Mask = \"#,##0.00\"\nend type\ntype note from TextField within main\nend type\n"}});
    application.run({[&] {
        typeText("1299");
        // Four Tab keys pass through both fields twice and end in price again. The 77 then has to
        // replace the whole value and become 77.00, instead of being added to the 1299 that was
        // typed there first.
        for (int32_t i = 0; i < 4; ++i) typeKey(VK_TAB);
        typeText("77");
        serveMessages();
        EXPECT_EQ(application.text("price"), "77.00");
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

// It was heard, and belongs only to what is typed in one go.
TEST(KeysTest, ForgetARefusedLetterWhenSomebodyBeginsAnew) {
    // The field takes dates only, so the letter x is refused. Lead leaves the field and comes back
    // within one script, without any key.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\ntype day from MaskedField within main\n EntryKind EntryKind = "
          "MaskDate\n string Mask = \"dd.mm.yyyy\"\nend type\ntype note from TextField within main\nend type\n"
          "public function string Lead ()\n note.SetFocus()\n day.SetFocus()\n return \"\"\nend function\n"}});
    application.run({[&] {
        // With two fields, two Tab keys lead away and back. The messages are served so that the
        // field has dealt with losing and getting the keys.
        const auto goAndComeBack = [] {
            typeKey(VK_TAB);
            typeKey(VK_TAB);
            serveMessages();
        };
        // Three ways to start over in the same field. The character \x01 is what Ctrl+A types,
        // which selects everything without leaving the field.
        const std::pair<const char*, std::function<void()>> ways[] = {
            {"Tab", goAndComeBack},
            {"Select All", [] { typeText("\x01"); }},
            {"a script", [&] { application.call("main", "Lead"); }},
        };
        for (const auto& [way, beginAnew] : ways) {
            // Every way starts from a finished date with a refused letter typed over it. After the
            // new beginning, 5.3.2025 has to arrive whole and be shown as 05.03.2025, with no
            // trace of the letter or of the date before.
            typeText("1.1.2001");
            goAndComeBack();
            typeText("x");
            serveMessages();
            beginAnew();
            typeText("5.3.2025");
            serveMessages();
            // Leaves the field once before its text is compared, so the entry is complete. It also
            // puts the next way at the same starting point.
            goAndComeBack();
            EXPECT_EQ(application.text("day"), "05.03.2025") << way;
        }
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

// Beside its fields, whose first option would have the keys.
TEST(KeysTest, StayInTheFieldWhenAFrameIsClicked) {
    // The option and the text field lie over the area of the frame without being its children. The
    // middle of the frame, at 700 by 300 units, is between their upper edges at 60 and 450.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\n"
          "type box from GroupFrame within main\n integer Width = 1400\n integer Height = 600\nend type\n"
          "type adult from OptionButton within main\n integer X = 50\n integer Y = 60\nend type\n"
          "type name from TextField within main\n integer X = 50\n integer Y = 450\nend type\n"}});
    application.run({[&] {
        SetFocus(application.window("name"));
        typeText("one");
        click(middleOf(application.window("box")));
        serveMessages();
        // The text must go on behind "one". If the click had taken the keys to the option, the
        // letters would be lost to the field, and if they had come back with everything selected,
        // " and" would have replaced the word.
        typeText(" and");
        serveMessages();
        EXPECT_EQ(application.text("name"), "one and");
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

// A click on a label has its event, and nobody types there: neither is a letter lost, nor does it press a button.
TEST(KeysTest, GoBackFromALabelToTheFieldBeforeIt) {
    // The button has the letter d as its mnemonic. If nobody had the keys after the click on the
    // label, typing d could press it, so d is the letter that is typed afterwards.
    for (const std::string field : {"TextField", "TextArea", "Rowscape"}) {
        SCOPED_TRACE(field);
        // A Rowscape has no Text to read. Its value lies in row 1, column 1, and the entry still
        // being typed has to be taken over by AcceptText first.
        const bool isList = field == "Rowscape";
        const std::string made =
            "event name.Constructor ()\n Create(\"rowscape(processing=grid) column(name=name "
            "width=200)\")\n InsertRow(0)\nend event\n"
            "public function string Written ()\n name.AcceptText()\n"
            " return name.GetItemString(1, 1)\nend function\n";
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\nend type\ntype name from " + field +
                  " within main\n integer Width = 900, Height = 250\nend type\n"
                  "type note from Label within main\n string Text = \"Name\"\n integer Y = 600\nend type\n"
                  "type remove from PushButton within main\n string Text = \"&Delete\"\n integer Y = 300\nend type\n"
                  "event note.Clicked ()\n Text += \"!\"\nend event\n" +
                  (isList ? made : "public function string Written ()\n return name.Text\nend function\n")}});
        // Checks both sides of the click: the label has had its event once, shown by one
        // exclamation mark, and the d stands behind ab, so the field has kept its caret as well as
        // its text.
        application.run({[&] {
            SetFocus(application.window("name"));
            serveMessages();
            typeText("ab");
            click(middleOf(application.window("note")));
            serveMessages();
            typeText("d");
            serveMessages();
            EXPECT_EQ(application.call("main", "Written"), "abd");
            EXPECT_EQ(application.text("note"), "Name!");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        }});
    }
}

// What was typed then came into the field beside the pages, into the one behind them, or pressed a button.
TEST(KeysTest, GoToThePageThatSomebodyClicks) {
    // From is the field that has the keys before the click, field an added property of the tab
    // control, page the clicked page counted from 0, and to the one that must have the keys
    // afterwards. With FocusOnPress off, a field beside the pages keeps them, but one on the page
    // that vanishes cannot, and they go on to the new page.
    const struct {
        const char *from, *field;
        int32_t page;
        const char* to;
    } cases[] = {
        {"beside", "", 1, "town"},
        {"beside", "", 2, "tabs"},     // nobody can type there
        {"beside", "", 3, "beside"},   // a script keeps the page before
        {"beside", "boolean FocusOnPress = false", 1, "beside"},
        {"name", "", 1, "town"},
        {"name", "", 2, "tabs"},
        {"name", "", 3, "name"},
        {"name", "boolean FocusOnPress = false", 1, "town"},
        {"name", "boolean FocusOnPress = false", 2, "tabs"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(std::string(each.from) + ", " + std::to_string(each.page) + each.field);
        // The button drop has d as its mnemonic, and its script sends the keys to behind. Should
        // the letter typed later press it, the focus shows that at once.
        std::string source =
            "global type main from Window\nend type\ntype beside from TextField within main\nend type\n"
            "type tabs from TabControl within main\n integer Y = 200, Width = 1800, Height = 500\n " +
            std::string(each.field) +
            "\nend type\ntype behind from TextField within main\n integer Y = 800\nend type\n"
            "type drop from PushButton within main\n string Text = \"&Drop\"\n integer Y = 900\nend type\n";
        for (const std::string page : {"first", "second", "third", "fourth"})
            source += "type " + page + " from UserObject within tabs\n string Text = \"" + page + "\"\nend type\n";
        // The first, second and fourth pages get a field, and the third stays bare, which is why a
        // click on it leaves the keys with the tab control.
        for (const auto& [field, page] : {std::pair("name", "first"), {"town", "second"}, {"never", "fourth"}})
            source += "type " + std::string(field) + " from TextField within " + page + "\nend type\n";
        // Scripts count pages from 1, so newindex 4 is the page with index 3 in the table.
        // Returning 1 refuses the change, and the field that had the keys keeps them.
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw", source + "event tabs.SelChanging ()\n if newindex = 4 then return 1\nend event\n"
                                   "event drop.Clicked ()\n behind.SetFocus()\nend event\n"}});
        application.run({[&] {
            SetFocus(application.window(each.from));
            const HWND tabs = application.window("tabs");
            RECT place;
            // The message gives the place of the tab within the control, while a click needs a
            // point on the screen. Five pixels inside the corner is surely on the tab itself.
            SendMessageA(tabs, TCM_GETITEMRECT, static_cast<uintptr_t>(each.page), reinterpret_cast<intptr_t>(&place));
            POINT corner{place.left + 5, place.top + 5};
            ClientToScreen(tabs, &corner);
            click(corner);
            typeText("d");
            serveMessages();
            EXPECT_EQ(GetFocus(), application.window(each.to));
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        }});
    }
}

// As in another window or sheet, also where a list has its field only while the keys are there.
TEST(KeysTest, GoOnWhereSomebodyWasOnAPage) {
    // Typing this leaves "Iron low", goes three places left to stand before the l, and then
    // selects the l with Shift. An s typed later gives "Iron sow" only if both the caret and the
    // selection have survived the change of pages.
    const char* const all_but_o = "Iron low<<<>";   // < and > are the arrows, the other one with Shift
    // Typed is entered before the pages change and rest after the return, and text is the whole
    // that must come out. For a number, "-12" and "34.5" have to join to -1,234.50, as if nobody
    // had been away.
    const struct {
        const char *kind, *more, *typed, *rest, *text;
    } cases[] = {
        {"TextField", "", all_but_o, "s", "Iron sow"},
        {"TextArea", "", all_but_o, "s", "Iron sow"},
        {"DropDownList", "boolean AllowEditing = true\n string Items[] = {\"Iron\"}", all_but_o, "s", "Iron sow"},
        {"MaskedField", "EntryKind EntryKind = MaskTime\n string Mask = \"hh:mm\"", "8:", "3", "08:03"},
        {"MaskedField", "EntryKind EntryKind = MaskDecimal\n string Mask = \"#,##0.00\"", "-12", "34.5", "-1,234.50"},
        {"Rowscape", "", all_but_o, "s", "Iron sow"},
        {"Rowscape", "edit.multiline=yes", all_but_o, "s", "Iron sow"},
        {"Rowscape", "edit.editable=yes value(show=Iron data=Iron)", all_but_o, "s", "Iron sow"},
        {"Rowscape", "edit(style=mask mask=~\"!!!!!!!!~\")", "IRONLOW<<<>", "S", "IRONSOW"},
        {"Rowscape", "type=time edit(style=mask mask=~\"hh:mm~\")", "8:", "3", "08:03:00"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(std::string(each.kind) + " " + each.more);
        // For a Rowscape the further text describes its second column and not the control, so it
        // goes into Create instead of the properties. A time has to be read with GetItemTime, not
        // as a string.
        const bool isList = std::string(each.kind) == "Rowscape",
                   isTime = std::string(each.more).starts_with("type=time");
        std::string source =
            "global type main from Window\nend type\ntype tabs from TabControl within main\n"
            " integer Width = 1800, Height = 900\nend type\n";
        // On the first page on_first is declared before the field that is tested. A return that
        // simply took the first field of the page would end there and be noticed.
        for (const std::string page : {"first", "second"})
            source += "type " + page + " from UserObject within tabs\n string Text = \"" + page +
                      "\"\nend type\ntype on_" + page + " from TextField within " + page + "\nend type\n";
        source += "type field from " + std::string(each.kind) +
                  " within first\n integer Y = 200, Width = 900, Height = 300\n " + (isList ? "" : each.more) +
                  "\nend type\n";
        if (isList)
            source += "event field.Constructor ()\n Create(\"rowscape(processing=grid) column(name=a) column(name=b " +
                      std::string(each.more) + ")\")\nend event\n";
        const std::string field = "tabs.first.field";
        // Begin empties the field and gives it the keys, for a Rowscape with a new row and column
        // 2. Turn goes to the other of the two pages: 3 - 1 is 2, and 3 - 2 is 1. Keep sets a mark
        // that lets SelChanging refuse the next change and is cleared by it, so it works exactly
        // once.
        source +=
            "public function string Begin ()\n " +
            (isList ? field + ".Reset()\n " + field + ".InsertRow(0)\n " + field + ".SetColumn(2)\n "
                    : field + ".Text = \"\"\n ") +
            field + ".SetFocus()\n return \"\"\nend function\npublic function string Shown ()\n return " +
            (isList ? "String(" + field + (isTime ? ".GetItemTime(1, 2))" : ".GetItemString(1, 2))")
                    : field + ".Text") +
            "\nend function\npublic function string Turn ()\n tabs.SelectTab(3 - tabs.SelectedTab)\n return \"\"\n"
            "end function\npublic function string Keep ()\n Tag = \"keeps\"\n return \"\"\nend function\n"
            "event tabs.SelChanging ()\n if main.Tag = \"\" then return 0\n main.Tag = \"\"\n return 1\n"
            "end event\n";
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw", source}});
        application.run({[&] {
            const HWND tabs = application.window("tabs");
            // The change of pages has to be the same by mouse, by key and by script. The message
            // counts pages from 0, so 1 minus the present one is the other, unlike in Turn, where
            // they count from 1.
            const std::pair<const char*, std::function<void()>> ways[] = {
                {"mouse",
                 [&] {
                     RECT place;
                     const auto other = static_cast<uintptr_t>(1 - SendMessageA(tabs, TCM_GETCURSEL, 0, 0));
                     SendMessageA(tabs, TCM_GETITEMRECT, other, reinterpret_cast<intptr_t>(&place));
                     POINT corner{place.left + 5, place.top + 5};
                     ClientToScreen(tabs, &corner);
                     click(corner);
                 }},
                {"key",
                 [] {
                     pressKey(VK_CONTROL);
                     typeKey(VK_TAB);
                     releaseKey(VK_CONTROL);
                 }},
                {"script", [&] { application.call("main", "Turn"); }},
            };
            // Each way turns three times: the first is refused, the second leads to the other
            // page, and the third leads back. So it ends on the first page, where Begin of the
            // next way needs to be.
            for (const auto& [way, turn] : ways) {
                SCOPED_TRACE(way);
                application.call("main", "Begin");
                serveMessages();
                for (const char letter : std::string(each.typed)) {
                    // Shift is held only around the right arrow. The left arrows have to move the
                    // caret without selecting anything.
                    if (letter == '>') pressKey(VK_SHIFT);
                    if (letter == '<' || letter == '>')
                        typeKey(letter == '<' ? VK_LEFT : VK_RIGHT);
                    else
                        typeText({letter});
                    if (letter == '>') releaseKey(VK_SHIFT);
                }
                serveMessages();
                // A refused change must leave the keys in the field too, with caret and selection
                // as they were. The later text shows whether they were.
                application.call("main", "Keep");   // on this page, once
                turn();
                serveMessages();
                EXPECT_TRUE(hasFocus(application.window("field")));
                turn();
                serveMessages();
                // The x is typed into the other page, so another field has really been at work
                // before the return.
                EXPECT_EQ(GetFocus(), application.window("on_second"));
                typeText("x");
                serveMessages();
                turn();
                serveMessages();
                typeText(each.rest);
                serveMessages();
                // The field has to lose the keys before Shown reads it. In a Rowscape the item is
                // read, and the entry is not taken over by AcceptText here.
                SetFocus(application.window("on_first"));
                serveMessages();
                EXPECT_EQ(application.call("main", "Shown"), each.text);
            }
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        }});
    }
}

// A script that saves keeps people out meanwhile. Whoever types on, or presses the next letter with Alt, needs no mouse for it.
TEST(KeysTest, AreInTheWindowAgainWhoseScriptHasDisabledThem) {
    // If the whole sheet is disabled and enabled again, the clicked button has the keys as before.
    // If the button itself is disabled or hidden, they have to leave its panel and go to the name
    // in the sheet around it.
    const struct {
        const char *script, *focus;
    } cases[] = {
        {"paper.Enabled = false\n paper.Enabled = true", "save"},
        {"panel.save.Enabled = false", "name"},
        {"panel.save.Hide()", "name"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.script);
        // The button has TabOrder 0 and lies alone in the panel, so within the panel there is no
        // other place for the keys to go.
        Application application(
            {{"test.sra",
              "global type test from Application\nend type\nevent Open ()\n Open(desk)\n OpenSheet(paper, desk)\nend "
              "event\n"},
             {"desk.srw", "global type desk from Window\n WindowType WindowType = WindowFrame\nend type\n"},
             {"paper.srw",
              "global type paper from Window\nend type\n"
              "type name from TextField within paper\n integer TabOrder = 10\nend type\n"
              "type panel from UserObject within paper\n integer Y = 200\n integer TabOrder = 20\nend type\n"
              "type save from PushButton within panel\n integer TabOrder = 0\nend type\n"
              "event save.Clicked ()\n " +
                  std::string(each.script) + "\nend event\n"}});
        // The click and the question are two steps, so the script of the button is over and the
        // messages it caused are served when the focus is looked at.
        application.run({[&] { clickOn(application.window("save")); },
                         [&] {
                             EXPECT_EQ(GetFocus(), application.window(each.focus));
                             SendMessageA(application.window("desk"), WM_CLOSE, 0, 0);
                         }});
    }
}

// Such a field takes the keys back as soon as a dialog gets them: nobody had them then, nor could a click help that field.
TEST(KeysTest, GoToADialogAlthoughAFieldMustNotBeLeftEmpty) {
    // Enter presses find while number has the keys and is empty. Its FocusLost event then calls
    // SetFocus in the same moment in which the dialog opens, and the two compete for the keys.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(desk)\nend event\n"},
         {"ask.srw",
          "global type ask from Window\n WindowType WindowType = WindowResponse\nend type\n"
          "type answer from TextField within ask\nend type\n"},
         {"desk.srw",
          "global type desk from Window\nend type\ntype number from TextField within desk\nend type\n"
          "type find from PushButton within desk\n boolean DefaultButton = true\nend type\n"
          "event find.Clicked ()\n Open(ask)\nend event\n"
          "event number.FocusLost ()\n if Text = \"\" then SetFocus()\nend event\n"}});
    // The x has to arrive in the dialog. When that has closed, number has the keys again, as its
    // script wanted.
    application.run({[] { typeKey(VK_RETURN); },
                     [&] {
                         typeText("x");
                         serveMessages();
                         EXPECT_EQ(application.text("answer"), "x");
                         SendMessageA(application.window("ask"), WM_CLOSE, 0, 0);
                     },
                     [&] {
                         EXPECT_EQ(GetFocus(), application.window("number"));
                         SendMessageA(application.window("desk"), WM_CLOSE, 0, 0);
                     }});
}

// Whoever knows the way types ahead while the windows are slow: all keys were pressed in the first one.
TEST(KeysTest, GoWhereEarlierOnesHaveLed) {
    // Makes a window with a text field and a default button that runs the given deed. The names
    // begin with that of the window, because controls of different windows must not share one.
    const auto window = [](const std::string& name, const std::string& type, const std::string& deed) {
        return std::pair(name + ".srw", "global type " + name + " from Window\n WindowType WindowType = " + type +
                                            "\nend type\ntype " + name + "_text from TextField within " + name +
                                            "\nend type\ntype " + name + "_ok from PushButton within " + name +
                                            "\n boolean DefaultButton = true\nend type\nevent " + name +
                                            "_ok.Clicked ()\n " + deed + "\nend event\n");
    };
    // Three Enter keys lead through the windows: the first opens order from the desk, the second
    // opens customer from order, and the third closes customer again. The x after them therefore
    // belongs to order.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(desk)\nend event\n"},
         window("desk", "WindowMain", "Open(order)"),
         window("order", "WindowPopup", "Open(customer)"),
         window("customer", "WindowResponse", "Close(customer)")});
    // All keys are typed in one step, before any of the later windows exists. The two empty steps
    // give the program time to work them off one after another.
    application.run({[] {
                         for (int32_t i = 0; i < 3; ++i) typeKey(VK_RETURN);
                         typeText("x");
                     },
                     [] {}, [] {},
                     [&] {
                         EXPECT_EQ(application.text("order_text"), "x");
                         for (const char* each : {"order", "desk"})
                             SendMessageA(application.window(each), WM_CLOSE, 0, 0);
                     }});
}

// In a window, or a part of one, that is too low for its fields. What somebody clicks on stays under the mouse.
TEST(KeysTest, ShowTheFieldThatTheyGoTo) {
    // Leaves the type open, so that the caller can add a property before "end type". Y also serves
    // as TabOrder, and so the Tab key goes down the window in the order in which the fields lie.
    const auto field = [](const std::string& name, const std::string& around, int32_t y) {
        return "type " + name + " from TextField within " + around + "\n integer Width = 500\n integer Height = 90\n" +
               " integer Y = " + std::to_string(y) + "\n integer TabOrder = " + std::to_string(y) + "\n";
    };
    // The desk is 1000 units high, but its parts reach far below that. The inner field even needs
    // two scrolls, as it lies at 900 in a panel that is 300 high and itself starts at 1000. The
    // button check has TabOrder 0 and is left out by the Tab key.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(desk)\nend event\n"},
         {"desk.srw",
          "global type desk from Window\n integer Width = 2000\n integer Height = 1000\n boolean VScrollBar = true\n"
          " integer UnitsPerLine = 40\nend type\n" +
              field("first", "desk", 10) + "end type\n" + field("last", "desk", 2500) +
              " integer Accelerator = 108\nend type\n"
              "type panel from UserObject within desk\n integer Y = 1000\n integer Width = 800\n"
              " integer Height = 300\n integer TabOrder = 1000\n boolean VScrollBar = true\n"
              " integer UnitsPerLine = 40\nend type\n" +
              field("inner", "panel", 900) +
              "end type\n"
              "type form from Rowscape within desk\n integer Y = 2700\n integer Width = 1000\n integer Height = 2000\n"
              " integer TabOrder = 3000\nend type\n"
              "type check from PushButton within desk\n integer X = 1500\n integer Y = 10\n integer Width = 300\n "
              "integer Height = 90\n integer TabOrder = 0\n"
              "end type\n"
              "event check.Clicked ()\n last.SetFocus()\nend event\n"
              "event form.Constructor ()\n Create(\"rowscape(processing=form) column(name=a type=long) column(name=b "
              "type=long y=1800) column(name=c y=1900 edit.style=check value(show=x data=y) value(data=n))\")\n "
              "InsertRow(0)\nend event\n"}});
    // Goes up from the focus through all windows around it and demands that its upper and lower
    // edges lie within the inner area of each. Looking at the nearest one alone would miss a field
    // that its panel shows while the desk does not.
    const auto focusIsSeen = [] {
        RECT place, seen;
        GetWindowRect(GetFocus(), &place);
        for (HWND around = GetParent(GetFocus()); around; around = GetParent(around)) {
            POINT corner{0, 0};
            ClientToScreen(around, &corner);
            GetClientRect(around, &seen);
            if (place.top < corner.y || place.bottom > corner.y + seen.bottom) return false;
        }
        return true;
    };
    const auto scroll = [&](int32_t code) {
        SendMessageA(application.window("desk"), WM_VSCROLL, static_cast<uintptr_t>(code), 0);
    };
    // Asks for both at once, since a field may have the keys and yet lie outside the visible part.
    const auto expect = [&](const std::string& name) {
        EXPECT_TRUE(hasFocus(application.window(name))) << name;
        EXPECT_TRUE(focusIsSeen()) << name;
    };
    RECT before, after;
    // Each step looks at the result of the step before and then presses the next key, so there is
    // time between them for the scrolling.
    application.run({
        [] { typeKey(VK_TAB); },
        [&] {
            expect("inner");
            typeKey(VK_TAB);
        },
        [&] {
            expect("last");
            typeKey(VK_TAB);
        },
        [&] {
            expect("form");
            typeKey(VK_TAB);
        },
        [&] {
            expect("form");
            GetWindowRect(application.window("form"), &before);
            typeKey(VK_TAB);
        },
        [&] {   // a mark has no window of its own: it comes next below
            // The third column lies 100 units below the second. The form has to move up to show
            // it, but by less than 60 pixels: a larger jump would mean that something other than
            // this mark was brought into view.
            EXPECT_EQ(GetFocus(), application.window("form"));
            GetWindowRect(application.window("form"), &after);
            EXPECT_LT(after.top, before.top);
            EXPECT_GT(after.top, before.top - 60);
            typeKey(VK_TAB);
        },
        [&] {
            expect("first");
            clickOn(application.window("check"));
        },
        [&] {
            expect("last");
            // One line of 40 units below the top, the field at 10 is partly above the edge. A
            // click on it would be a reason to scroll, but its place must be the same before and
            // after.
            scroll(SB_TOP);
            scroll(SB_LINEDOWN);
            GetWindowRect(application.window("first"), &before);
            clickOn(application.window("first"));
        },
        [&] {
            GetWindowRect(application.window("first"), &after);
            EXPECT_EQ(GetFocus(), application.window("first"));
            EXPECT_EQ(after, before);
            // A letter with Alt leads to a field as the Tab key does, and has to bring it into
            // view in the same way.
            pressKey(VK_MENU);
            pressKey('L', "l");
            releaseKey('L');
            releaseKey(VK_MENU);
        },
        [&] {
            expect("last");
            SendMessageA(application.window("desk"), WM_CLOSE, 0, 0);
        },
    });
}

// Here the desk has no scroll bar, and only the panel can move. The field lies at 900 in a panel
// 300 high, so without scrolling its lower edge would be below that of the panel, which is what
// the last comparison looks at.
TEST(KeysTest, ShowAFieldInAPartThatScrollsByItself) {
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(desk)\nend event\n"},
         {"desk.srw",
          "global type desk from Window\nend type\ntype first from TextField within desk\n integer TabOrder = 10\n"
          "end type\n"
          "type panel from UserObject within desk\n integer Y = 200\n integer Width = 800\n integer Height = 300\n"
          " integer TabOrder = 20\n boolean VScrollBar = true\n integer UnitsPerLine = 40\nend type\n"
          "type inner from TextField within panel\n integer Y = 900\n integer Width = 300\n integer Height = 90\n"
          "end type\n"}});
    application.run({[] { typeKey(VK_TAB); },
                     [&] {
                         EXPECT_EQ(GetFocus(), application.window("inner"));
                         RECT place, seen;
                         GetWindowRect(GetFocus(), &place);
                         GetWindowRect(application.window("panel"), &seen);
                         EXPECT_LE(place.bottom, seen.bottom);
                         SendMessageA(application.window("desk"), WM_CLOSE, 0, 0);
                     }});
}

// The Tab key is meant to lead from one to two, but the FocusLost event of one disables the window
// around both on the way. Neither may have the keys then, and they have to end in name, in the
// window that holds the slip.
TEST(KeysTest, GoToTheWindowAroundAPartThatIsDisabledWhileSomebodyGoesOnInIt) {
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nevent Open ()\n Open(paper)\n Open(slip, paper)\nend event\n"},
         {"paper.srw", "global type paper from Window\nend type\ntype name from TextField within paper\nend type\n"},
         {"slip.srw",
          "global type slip from Window\n WindowType WindowType = WindowChild\nend type\n"
          "type one from TextField within slip\nend type\ntype two from TextField within slip\nend type\n"
          "event one.FocusLost ()\n slip.Enabled = false\nend event\n"}});
    application.run({[&] {
                         SetFocus(application.window("one"));
                         typeKey(VK_TAB);
                     },
                     [&] {
                         EXPECT_EQ(GetFocus(), application.window("name"));
                         SendMessageA(application.window("paper"), WM_CLOSE, 0, 0);
                     }});
}

// It can't have them itself, but it may stand anywhere, and has them again when it is restored.
TEST(KeysTest, LeadOnFromAListThatSomebodyMinimises) {
    // The list stands once in the window itself and once in a panel. In the second case the way on
    // has to lead out of the panel, where no other field is left.
    for (const std::string around : {"desk", "panel"}) {
        SCOPED_TRACE(around);
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(desk)\nend event\n"},
             {"desk.srw",
              "global type desk from Window\nend type\n"
              "type panel from UserObject within desk\n integer Width = 1500\n integer Height = 700\nend type\n"
              "type rows from Rowscape within " +
                  around +
                  "\n boolean TitleBar = true\n boolean MinimizeBox = true\n integer Height = 600\nend type\n"
                  "type name from TextField within desk\n integer Y = 800\n string Text = \"Ann\"\nend type\n"
                  "type town from TextField within desk\n integer Y = 1000\n integer Accelerator = 116\nend type\n"
                  "event rows.Constructor ()\n Create(\"rowscape(processing=grid) column(name=a)\")\n "
                  "InsertRow(0)\nend event\n"}});
        // Presses all keys, lets them go, and then checks who has the focus. Pressing them
        // together makes Shift count for the Tab key, and with an empty list it only checks.
        const auto focus = [&](const char* name, std::initializer_list<int32_t> keys) {
            for (const int32_t each : keys) pressKey(each);
            for (const int32_t each : keys) releaseKey(each);
            serveMessages();
            EXPECT_TRUE(hasFocus(application.window(name))) << name;
        };
        application.run({[&] {
            focus("rows", {});
            // The minimised list cannot be typed into, but the Tab key still has to lead on from
            // it to name. There Bo replaces the whole Ann, as everything is selected after a Tab
            // key.
            SendMessageA(application.window("rows"), WM_SYSCOMMAND, SC_MINIMIZE, 0);
            focus("name", {VK_TAB});
            typeText("Bo");
            focus("town", {VK_TAB});
            EXPECT_EQ(application.text("name"), "Bo");
            // Both directions pass over the minimised list: Tab leads from town to name, and Shift
            // with Tab from name back to town. Once the list is restored, the same Tab from town
            // stops at it again.
            focus("name", {VK_TAB});
            focus("town", {VK_SHIFT, VK_TAB});
            SendMessageA(application.window("rows"), WM_SYSCOMMAND, SC_RESTORE, 0);
            focus("rows", {VK_TAB});
            // Minimised and restored without a key in between, the list has the keys as if nothing
            // had happened.
            SendMessageA(application.window("rows"), WM_SYSCOMMAND, SC_MINIMIZE, 0);
            SendMessageA(application.window("rows"), WM_SYSCOMMAND, SC_RESTORE, 0);
            focus("rows", {});
            // The list has the keys in the first turn. After that town has them, so the second
            // turn tries the same letter with Alt from there. Changing the order of the steps
            // would make the message about the start untrue.
            for (const char* from : {"rows", "town"}) {
                SendMessageA(application.window("rows"), WM_SYSCOMMAND, SC_MINIMIZE, 0);
                pressKey(VK_MENU);
                typeText("t");
                releaseKey(VK_MENU);
                focus("town", {});
                SendMessageA(application.window("rows"), WM_SYSCOMMAND, SC_RESTORE, 0);
                EXPECT_FALSE(IsIconic(application.window("rows"))) << "by a letter from " << from;
            }
            SendMessageA(application.window("desk"), WM_CLOSE, 0, 0);
        }});
    }
}

// Somebody has called it, and would look for it behind the one with the refused value. That waits there until he comes back.
TEST(KeysTest, GoToAWindowThatAMenuOpensThoughAValueIsRefused) {
    // The same is tried with independent windows and with sheets in a frame, where a sheet comes
    // to the front in another way.
    for (const auto& [open, opened] :
         {std::pair{"Open(paper)", "Open(news)"}, {"Open(desk)\n OpenSheet(paper, desk)", "OpenSheet(news, desk)"}}) {
        SCOPED_TRACE(opened);
        // ItemChanged refuses the value 7 by returning 1. The menu item opens news with Ctrl+M, so
        // the entry is still unfinished in the row when the other window is called.
        Application application(
            {{"test.sra",
              "global type test from Application\nend type\nevent Open ()\n " + std::string(open) + "\nend event\n"},
             {"desk.srw", "global type desk from Window\n WindowType WindowType = WindowFrame\nend type\n"},
             {"news.srw", "global type news from Window\nend type\ntype text from TextField within news\nend type\n"},
             {"bar.srm",
              "global type bar from Menu\nend type\ntype tell from Menu within bar\n string Text = "
              "\"News~tCtrl+M\"\nend type\nevent tell.Clicked ()\n " +
                  std::string(opened) + "\nend event\n"},
             {"paper.srw",
              "global type paper from Window\n string MenuName = \"bar\"\nend type\n"
              "type rows from Rowscape within paper\nend type\n"
              "event rows.Constructor ()\n Create(\"rowscape(processing=grid) column(name=price type=long)\")\n "
              "InsertRow(0)\nend event\nevent rows.ItemChanged ()\n if data = \"7\" then return 1\nend event\n"}});
        application.run({[&] {
                             SetFocus(application.window("rows"));
                             typeText("7");
                             pressKey(VK_CONTROL);
                             typeKey('M');
                             releaseKey(VK_CONTROL);
                         },
                         [&] {
                             // The refusal may be told once and not again for every change of the
                             // focus. News has the keys all the same.
                             EXPECT_EQ(takeBoxes().size(), 1u);
                             EXPECT_TRUE(hasFocus(application.window("text")));
                             SendMessageA(application.window("news"), WM_CLOSE, 0, 0);
                         },
                         [&] {
                             // After news has closed, the refused 7 still stands in the row and
                             // can be corrected.
                             EXPECT_TRUE(hasFocus(application.window("rows")));
                             EXPECT_EQ(Application::textOf(GetFocus()), "7");
                             // Escape takes the refused value back first, since closing could
                             // otherwise run into the same refusal. A sheet is closed together
                             // with its frame, which is the top-level window around it.
                             typeKey(VK_ESCAPE);
                             serveMessages();
                             SendMessageA(platform::topLevelAround(application.window("paper")), WM_CLOSE, 0, 0);
                         }});
    }
}

// It may cover the field then, where the rest would come unseen.
TEST(KeysTest, GoToTheChildThatSomebodyMaximises) {
    // Plan is a child inside offer and starts at Y 500, below the field price. Once maximised it
    // may lie over that field.
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nevent Open ()\n Open(offer)\n Open(plan, offer)\nend event\n"},
         {"offer.srw",
          "global type offer from Window\n integer Width = 2500, Height = 1600\nend type\ntype price from TextField "
          "within offer\nend type\n"},
         {"plan.srw",
          "global type plan from Window\n WindowType WindowType = WindowChild\n string Title = \"Plan\"\n"
          " integer Y = 500, Width = 1200, Height = 700\nend type\ntype memo from TextField within plan\nend type\n"}});
    application.run({[&] {
        SetFocus(application.window("price"));
        const HWND plan = application.window("plan");
        RECT place;
        GetWindowRect(plan, &place);
        // Where the button stands depends on the frame and the title bar. So the search starts at
        // the right edge, ten pixels below the top, and moves left until the window itself says
        // that the maximise button is there. The message wants the point on the screen packed into
        // one value.
        POINT maximise{place.right, place.top + 10};
        while (SendMessageA(plan, WM_NCHITTEST, 0, static_cast<intptr_t>(platform::halves(maximise.x, maximise.y))) !=
               HTMAXBUTTON)
            --maximise.x;
        click(maximise);
        serveMessages();
        // All three digits have to arrive in memo and none in price, which had the keys until the
        // click.
        typeText("345");
        serveMessages();
        EXPECT_TRUE(IsZoomed(plan));
        EXPECT_EQ(application.text("price"), "");
        EXPECT_EQ(application.text("memo"), "345");
        SendMessageA(application.window("offer"), WM_CLOSE, 0, 0);
    }});
}

// The other one's own button stood in its place.
TEST(KeysTest, EnterPressesTheDefaultButtonThoughTheFieldOpensAWindowWithOne) {
    // Both windows get a default button from here, so Enter has a possible target in each of them.
    const auto button = [](const std::string& window, const std::string& name) {
        return "type " + name + " from PushButton within " + window + "\n boolean DefaultButton = true\nend type\n";
    };
    // Modified of price opens news while the Enter key is still being worked off. By the time the
    // default button is looked for, another window with another default button is active.
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"news.srw",
          "global type news from Window\n WindowType WindowType = WindowPopup\nend type\n" + button("news", "good")},
         {"main.srw",
          "global type main from Window\nend type\ntype price from TextField within main\nend type\n" +
              button("main", "keep") +
              "event price.Modified ()\n Open(news)\nend event\nevent keep.Clicked ()\n main.Title = \"kept\"\n"
              "end event\n"}});
    // The 2 changes the field, so that Enter first causes Modified and then the click. The empty
    // step lets both events finish before the title is read.
    application.run({[&] {
                         SetFocus(application.window("price"));
                         typeText("2");
                         typeKey(VK_RETURN);
                     },
                     [] {},
                     [&] {
                         // Only the script of keep sets this title, so it proves that the button
                         // of the window where Enter was pressed had the click.
                         EXPECT_EQ(application.title("main"), "kept");
                         SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
                     }});
}

}   // namespace
