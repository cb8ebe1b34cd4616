// What a script asks its user, and which answer it gets.

#include "fixture.h"
#include "toolkit/message.h"
#include "toolkit/user.h"

namespace {

using MessageBoxTest = Functions;

TEST_F(MessageBoxTest, TheAnswerIsTheNumberOfTheButton) {
    testing_platform::answerBoxes({IDNO, IDCANCEL, IDCANCEL, IDRETRY, IDRETRY, IDIGNORE});
    expectResults({
        {"MessageBox(\"t\", \"no\", IconQuestion, ButtonsYesNoCancel, 2)", "2"},
        {"MessageBox(\"t\", \"cancel\", IconNone, ButtonsYesNoCancel)", "3"},
        {"MessageBox(\"t\", \"cancel\", IconStop, ButtonsOkCancel)", "2"},
        {"MessageBox(\"t\", \"retry\", IconStop, ButtonsRetryCancel)", "1"},
        {"MessageBox(\"t\", \"retry\", IconStop, ButtonsAbortRetryIgnore)", "2"},
        {"MessageBox(\"t\", \"ignore\", IconStop, ButtonsAbortRetryIgnore, 3)", "3"},
        {"MessageBox(\"t\", 2.5)", "1"},
        {"any a = Date(\"2026-12-23\") = Date(\"2026-12-23\")\n return MessageBox(\"t\", a)", "1"},
        {"string s\n SetNull(s)\n return MessageBox(\"t\", s)", "null"},
    });
    const auto boxes = testing_platform::takeBoxes();
    ASSERT_EQ(boxes.size(), 8u);
    EXPECT_EQ(boxes[0].style, 0x2123u);
    EXPECT_EQ(boxes[1].style, 0x2003u);
    EXPECT_EQ(boxes[5].style, 0x2212u);
    EXPECT_EQ(boxes[6].style, 0x2040u);
    EXPECT_EQ(boxes[6].text, "2.5");
    EXPECT_EQ(boxes[7].text, "true");
}

TEST_F(MessageBoxTest, AWishToQuitWaitsUntilTheBoxIsClosed) {
    PostQuitMessage(0);
    expectResults({{"MessageBox(\"t\", \"still shown\")", "1"}});
    EXPECT_EQ(testing_platform::takeBoxes().size(), 1u);
    MSG message;
    EXPECT_EQ(GetMessageA(&message, 0, 0, 0), 0);
}

}   // namespace
