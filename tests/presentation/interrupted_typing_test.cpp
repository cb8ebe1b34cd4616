// Somebody types into a field of a row and is interrupted at any place: saves, looks into another window, or a timer does something. What
// becomes of the item is the same as without it, or the person is told.

#include <random>

#include "engine/presentation_engine.h"
#include "gtest/gtest.h"
#include "platform/testing.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/leaving.h"
#include "toolkit/messages/dispatching.h"
#include "toolkit/presenter.h"
#include "toolkit/testing_screen.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

namespace {

using namespace testing_platform;

// One way to fill in a field: the definition of the column, the item it had, the keys typed, and
// the item expected as Typist::leave gives it, without trailing zeros behind a decimal point.
struct Case {
    const char *column, *before, *typed, *item;
};
// The typed text and the item often differ. Under '000.00' the digits 01250 mean 12.50, which is
// compared as 12.5. With a percent sign 7.5 is stored as 0.075. In a list the item is the data and
// not the shown text, so "stern" finds Stern and stores S.
constexpr Case cases[] = {
    {"type=string", "ab1", "a b", "a b"},
    {"type=string edit.mask='#####'", "12345", "21335", "21335"},
    {"type=string edit.mask='(###) ###-####'", "0441112233", "0307123456", "0307123456"},
    {"type=string edit.mask='!!-###'", "AB123", "lg704", "LG704"},
    {"type=string edit.mask='xxxx'", "ab", "ab c", "ab c"},
    {"type=long edit.mask='##0'", "7", "-12", "-12"},
    {"type=long edit.mask='#,##0'", "1234", "-1,234", "-1234"},
    {"type=long edit.mask='00000'", "123", "04109", "4109"},
    {"type=decimal scale=2", "12.5", "72.09", "72.09"},
    {"type=decimal scale=2 format='#,##0.00'", "12.5", "-0.05", "-0.05"},
    {"type=decimal scale=2 edit.mask='#0.00'", "12.5", "-7.5", "-7.5"},
    {"type=decimal scale=2 edit.mask='#0.00'", "12.5", "25", "25"},
    {"type=decimal scale=2 edit.mask='#,##0.00'", "1234.5", "1,234.5", "1234.5"},
    {"type=decimal scale=2 edit.mask='#,##0.00'", "1234.5", "-.5", "-0.5"},
    {"type=decimal scale=2 edit.mask='000.00'", "12.5", "01250", "12.5"},
    {"type=decimal scale=4 edit.mask='#0.0 %'", "0.19", "7.5", "0.075"},
    {"type=decimal scale=4 format='0.0 %'", "0.19", "25", "0.25"},
    {"type=date format='dd.mm.yyyy'", "2026-04-05", "8.11.2026", "2026-11-08"},
    {"type=date edit.mask='dd.mm.yyyy'", "2026-04-05", "31122026", "2026-12-31"},
    {"type=date edit.mask='dd.mm.yy'", "2026-04-05", "1.1.1999", "1999-01-01"},
    {"type=date edit.mask='dd.mm.yy'", "2026-04-05", "1.1.2026", "2026-01-01"},
    {"type=date edit.mask='mm/dd/yyyy'", "2026-04-05", "2/1/2026", "2026-02-01"},
    {"type=time format='hh:mm'", "08:15:00", "18:21", "18:21:00"},
    {"type=time edit.mask='hh:mm'", "08:15:00", "8:3", "08:03:00"},
    {"type=time edit.mask='hh:mm'", "08:15:00", "0821", "08:21:00"},
    {"type=time edit.mask='hh:mm'", "08:15:00", "18:21", "18:21:00"},
    {"type=datetime edit.mask='dd.mm.yyyy hh:mm'", "2026-04-05 08:15:00", "311220261845", "2026-12-31 18:45:00"},
    {"type=datetime edit.mask='dd.mm.yyyy hh:mm'", "2026-04-05 08:15:00", "31.12.2026 0:05", "2026-12-31 00:05:00"},
    {"type=long edit.editable=yes value(show=One data=1) value(show=Ten data=10)", "10", "105", "105"},
    {"type=decimal scale=2 edit.editable=yes value(show='7.00' data=7)", "7", "7.5", "7.5"},
    {"type=string edit.case=upper value(show=Stern data=s) value(show=Celle data=c)", "s", "c", "c"},
    {"type=string edit.editable=yes value(show=Sternhaufen data=H) value(show=Stern data=S)", "H", "stern", "S"},
};

// Signs that stand for a key in the texts given to Typist::type, such as "<1" for Backspace and
// then 1. No typed text in the cases has one of them, and a new case must not either, as the sign
// would never reach the field.
constexpr std::pair<char, int32_t> commands[] = {{'<', VK_BACK}, {'>', VK_DELETE}, {'[', VK_HOME},
                                                 {']', VK_END},  {'{', VK_LEFT},   {'}', VK_RIGHT}};
// Kept apart from the commands because it needs two keys, Shift and Left, and selects one more
// sign backwards.
constexpr char select_back = '^';   // with Shift

// Texts of more than 99 characters are cut.
std::string textOf(HWND window) {
    char text[100] = "";
    GetWindowTextA(window, text, sizeof text);
    return text;
}

// Somebody at a grid whose second column is the one under test. Beside the grid is a plain field
// in the same window, and there is a second window of its own, so the focus can leave in different
// ways. For each attempt, enter comes first, then type and perhaps interrupt, and leave at the
// end.
class Typist {
public:
    explicit Typist(const std::string& column) {
        // The column a stands in front so that an interruption can change something other than the
        // item being typed.
        const uint32_t rows = engine_.rsCompile(
            ("rowscape(processing=grid) column(name=a) column(name=item " + column + ")").c_str(), nullptr, nullptr, 0);
        window_ = CreateWindowExA(0, "static", "", WS_POPUP | WS_VISIBLE, 0, 0, 400, 300, 0, 0, nullptr, nullptr);
        list_ = engine_.rsCreateWindowEx(0, "kzrs80", "", WS_CHILD | WS_VISIBLE, 0, 0, 390, 250, window_, 101, nullptr,
                                         rows);
        beside_ = CreateWindowExA(0, "edit", "", WS_CHILD | WS_VISIBLE, 0, 260, 50, 20, window_, 102, nullptr, nullptr);
        // Without a parent, so that going there changes the active window and not just the focus
        // within one.
        other_ = CreateWindowExA(0, "edit", "", WS_POPUP | WS_VISIBLE, 0, 0, 50, 50, 0, 0, nullptr, nullptr);
    }
    // The grid and the field beside it are children and go with their window. The other one has no
    // owner and needs its own call.
    ~Typist() {
        DestroyWindow(other_);
        DestroyWindow(window_);
    }
    // Declaring this, even as deleted, also takes away copying and moving, so no second object can
    // destroy the same windows.
    Typist& operator=(Typist&&) = delete;

    void enter(const char* before) const {   // null for an empty item
        // Drops what is still being typed from the last attempt. Otherwise the change of focus in
        // the next line could take it over or complain about it.
        typeKey(VK_ESCAPE);
        goTo(beside_);
        enum : uint32_t { add_row = 1312, empty = 1329 };
        SendMessageA(list_, empty, 0, 0);
        // The item is in the middle row, so there is a row above it to discard and one below it to
        // scroll to.
        for (int32_t row = 0; row < 3; ++row) SendMessageA(list_, add_row, 0, 0);
        if (before) engine_.rsSetItemString(list_, 2, 2, before);
        engine_.rsSetCurrentRowCol(list_, 2, 2);
        goTo(list_);
        // Forgets messages shown up to here, as interrupt and leave take any box for an answer to
        // their own step.
        takeBoxes();
    }
    // Presses the keys one after the other and serves the messages after each, so every key finds
    // the field as the one before left it.
    void type(const std::string& keys) const {
        for (const char key : keys) {
            const auto command = std::ranges::find(commands, key, &std::pair<char, int32_t>::first);
            // Shift must be down before Left and released only after it, or the caret would move
            // without selecting.
            if (key == select_back) pressKey(VK_SHIFT);
            if (key == select_back)
                typeKey(VK_LEFT);
            else if (command != std::end(commands))
                typeKey(command->second);
            else
                typeText({key});
            if (key == select_back) releaseKey(VK_SHIFT);
            serveMessages();
        }
    }

    // The number of ways in interrupt, 0 to 9, the last being its default branch. A new way needs
    // a higher number here, or the tests will not choose it.
    static constexpr int32_t interruptions = 10;
    bool interrupt(int32_t how) const {   // false when the person was told that it is no value yet
        switch (how) {
        case 0: save(); break;
        case 1:
        case 2: {   // another window: first the person goes there, then a timer brings it to the front
            // Lives until the end of this branch, so the change of focus happens under it. With
            // false it marks the step as the person's own.
            const platform::Unprompted timer(how == 2);
            goTo(other_);
            break;
        }
        case 3: {
            const platform::Unprompted timer(true);
            // Both changes of focus follow each other with no messages served in between, as when
            // a script looks away for a moment.
            SetFocus(beside_);
            SetFocus(list_);
            break;
        }
        case 4:   // another program
            platform::presenting::desk().focused(0);
            serveMessages();
            platform::presenting::desk().focused(window_);
            break;
        // Removes the row above, so the item being typed moves from row 2 to row 1.
        case 5: engine_.rsRowsDiscard(list_, 1, 1, 0); break;
        case 6: engine_.rsSetItemString(list_, 1, 1, "new"); break;
        case 7: engine_.rsModify(list_, "a.width=60 item.color=255"); break;
        case 8: {
            const platform::Unprompted timer(true);
            SendMessageA(list_, presentation_engine::accept_text, 0, 0);
            break;
        }
        default:
            // SWP_NOMOVE makes the two zeros for the place meaningless, so just the size changes
            // before the grid scrolls.
            SetWindowPos(list_, 0, 0, 0, 300, 200, SWP_NOZORDER | SWP_NOMOVE);
            SendMessageA(list_, WM_VSCROLL, SB_BOTTOM, 0);
            break;
        }
        serveMessages();
        // Only here is the focus still elsewhere. The other ways leave it in the grid or bring it
        // back themselves.
        if (how == 1 || how == 2) goTo(list_);
        return takeBoxes().empty();
    }
    bool isBehindAll() const {
        uint32_t caret = 0;
        // EM_GETSEL gives the start of the selection. If that equals the length of the text,
        // nothing is selected and the caret is at the end.
        SendMessageA(GetFocus(), EM_GETSEL, reinterpret_cast<uintptr_t>(&caret), 0);
        return caret == textOf(GetFocus()).size();
    }

    // The item, or "refused", and the text that was seen.
    std::pair<std::string, std::string> leave() const {
        // Read before saving, which may write the text anew in its format.
        const std::string seen = textOf(GetFocus());
        save();
        if (!takeBoxes().empty()) return {"refused", seen};
        enum : uint32_t { current_row = 1313 };
        // Asked for and not taken as 2, since an interruption may have discarded the row above.
        const auto row = static_cast<int32_t>(SendMessageA(list_, current_row, 0, 0));
        char text[100] = "";
        if (engine_.rsGetItemString(list_, row, 2, text, sizeof text, 0, 0) != 0) return {"null", seen};
        std::string item = text;
        // Makes items comparable whatever their scale: "12.50" becomes "12.5", and "25.00" becomes
        // "25." and loses its point in the next line. Without a point nothing is cut, or 10 would
        // become 1.
        if (item.find('.') != item.npos) item.resize(item.find_last_not_of('0') + 1);
        if (item.ends_with('.')) item.pop_back();
        return {item, seen};
    }

private:
    // Serves the messages right away, so whatever the change of focus sets off has happened before
    // the next step.
    void goTo(HWND window) const {
        SetFocus(window);
        serveMessages();
    }
    void save() const {
        SendMessageA(list_, platform::message_take_over, 1, 0);
        serveMessages();
    }

    const presentation_engine::Entries& engine_ = presentation_engine::entries();
    HWND window_, list_, beside_, other_;
};

// Tries every case with an empty and a filled item, each interruption, and each place behind a
// typed sign, the last included. An interruption at which the person was told ends that attempt,
// as being told is a permitted outcome.
TEST(InterruptedTyping, GivesTheValueThatIsTyped) {
    for (const Case& each : cases) {
        const Typist typist(each.column);
        const std::string typed = each.typed;
        for (const char* before : {static_cast<const char*>(nullptr), each.before})
            for (int32_t how = 0; how < Typist::interruptions; ++how)
                for (size_t place = 1; place <= typed.size(); ++place)
                    for (const bool isMended : {false, true}) {
                        typist.enter(before);
                        typist.type(typed.substr(0, place));
                        if (!typist.interrupt(how)) continue;
                        // When mended, Backspace removes the last sign and it is typed again:
                        // "72.09" interrupted after "72." goes on with "<.09". As place is at
                        // least 1, the index can't fall below 0.
                        typist.type((isMended ? "<" : "") + typed.substr(place - isMended));
                        EXPECT_EQ(typist.leave().first, each.item)
                            << each.column << ": " << typed.substr(0, place) << ", then " << (isMended ? "<" : "")
                            << typed.substr(place - isMended) << " after " << how;
                    }
    }
}

// Such as the day, where a timetable shows the time alone.
TEST(InterruptedTyping, LeavesWhatTheMaskDoesNotShow) {
    // What the mask lacks must stay from the item set before: "18:21" keeps the date 2027-04-05,
    // and "8.11.2026" keeps the time 08:15. A day of 00 ends as the first of the month.
    for (const auto& [mask, typed, item] : {std::tuple{"hh:mm", "18:21", "2027-04-05 18:21:00"},
                                            {"hh:mm AM/PM", "19:30", "2027-04-05 19:30:00"},   // 07:30 PM
                                            {"dd.mm.yyyy", "8.11.2026", "2026-11-08 08:15:00"},
                                            {"dd.mm.yyyy", "00.11.2026", "2026-11-01 08:15:00"},   // as in a field
                                            {"dd.mm.yy hh:mm", "8.11.26 9:30", "2026-11-08 09:30:00"}}) {
        const Typist typist(std::string("type=datetime edit.mask='") + mask + "'");
        typist.enter("2027-04-05 08:15:00");
        typist.type(typed);
        EXPECT_EQ(typist.leave().first, item) << mask;
    }
}

// Behind a whole date or time that was taken over meanwhile, and not behind one that is still being typed.
TEST(InterruptedTyping, GoesOnWithTheNextDate) {
    for (const auto& [column, first, next, item] :
         {std::tuple{"type=time edit.mask='hh:mm'", "0820", "0930", "09:30:00"},
          {"type=time edit.mask='hh:mm'", "12:20", "<1", "12:21:00"},
          {"type=date edit.mask='dd.mm.yyyy'", "31122026", "30112026", "2026-11-30"},
          {"type=date edit.mask='dd.mm.yy'", "311226", "1.1.2026", "2026-01-01"}}) {
        const Typist typist(column);
        // The ways 0 and 1 are the person's own acts, saving and going to another window. In 3, 4
        // and 8 the focus comes back or the text is accepted without them.
        for (const int32_t how : {0, 1, 3, 4, 8}) {
            typist.enter(nullptr);
            typist.type(first);
            EXPECT_TRUE(typist.interrupt(how));
            typist.type(next);
            // Once taken over, the next digits replace the whole value. Otherwise they go behind
            // the first one, which gives no value and is refused. A Backspace goes on with the old
            // text either way, so 12:20 and "<1" give 12:21.
            const bool isTakenOver = how < 3;   // by himself
            EXPECT_EQ(typist.leave().first, isTakenOver || *next == '<' ? item : "refused") << column << " " << how;
        }
    }
}

// Also what nobody types on purpose.
TEST(InterruptedTyping, ChangesNothing) {
    // The fixed seed gives the same keys in each run, so a failure can be repeated. An additional
    // call of among changes all the keys after it.
    std::mt19937 random(1);
    const auto among = [&](size_t count) { return random() % count; };
    for (const Case& each : cases) {
        const Typist typist(each.column);
        const std::string column = each.column, signs = each.typed;
        // Lists get Backspace as their only command, without moves or selections.
        const bool isList = column.find("value(") != column.npos;
        // "type=date" also matches datetime, so all masked columns with a date or time are meant.
        const bool isMaskedTime = column.find("edit.mask") != column.npos &&
                                  (column.starts_with("type=date") || column.starts_with("type=time"));
        for (int32_t trial = 0; trial < 60; ++trial) {
            std::string keys;
            // Two to seven keys. Three of four are signs from the typed text of the case, and the
            // rest are split evenly between the commands and a selection backwards.
            for (size_t count = 2 + among(6); count > 0; --count)
                keys += among(4)   ? signs[among(signs.size())]
                        : isList   ? '<'
                        : among(2) ? commands[among(std::size(commands))].first
                                   : select_back;
            // From 1 to the number of keys. At the last place everything is typed before the
            // interruption and nothing after it.
            const size_t place = 1 + among(keys.size());
            const auto how = static_cast<int32_t>(among(Typist::interruptions));
            const char* const before = trial % 2 ? each.before : nullptr;
            typist.enter(before);
            typist.type(keys);
            // The same keys without interruption are the measure. Both the item and the text seen
            // before saving must agree, and a refusal must be a refusal in both.
            const auto expected = typist.leave();
            typist.enter(before);
            typist.type(keys.substr(0, place));
            // If the value was taken over there, further digits would begin a new one, so the two
            // attempts may rightly differ.
            if (isMaskedTime && typist.isBehindAll()) continue;   // there the next one begins
            if (!typist.interrupt(how)) continue;
            typist.type(keys.substr(place));
            EXPECT_EQ(typist.leave(), expected)
                << each.column << ": " << keys.substr(0, place) << ", then " << keys.substr(place) << " after " << how;
        }
    }
}

}   // namespace
