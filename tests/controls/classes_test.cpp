// The window classes of the library's own controls are there before the first window, and can be had again.

#include "controls/classes.h"

#include "control_fixture.h"
#include "foundation/process/attach.h"
#include "toolkit/user.h"

namespace {

bool isThere(const char* name) {
    WNDCLASSA found{};
    return GetClassInfoA(process::libraryModule(), name, &found) != 0;
}

TEST(ClassesTest, AreRegisteredBeforeTheFirstWindowAndRemovedTogether) {
    EXPECT_TRUE(isThere(control_classes::masked_edit));
    EXPECT_TRUE(KZSHR_Init(process::libraryModule()));   // nothing is left to do

    KZSHR_Term(1);
    EXPECT_TRUE(isThere(control_classes::spin));
    KZSHR_Term(0);
    EXPECT_FALSE(isThere(control_classes::masked_edit));
    EXPECT_FALSE(isThere(control_classes::spin));

    // A name that somebody else has taken for all modules
    const WNDCLASSA other{.name = control_classes::masked_edit, .procedure = DefWindowProcA, .style = CS_GLOBALCLASS};
    ASSERT_TRUE(RegisterClassA(&other));
    EXPECT_FALSE(KZSHR_Init(process::libraryModule()));
    ASSERT_TRUE(UnregisterClassA(control_classes::masked_edit));
    EXPECT_TRUE(KZSHR_Init(process::libraryModule()));
}

TEST(ClassesTest, SayWhatCannotBeHadHere) {
    testing_platform::takeBoxes();
    EXPECT_EQ(KZSHR_FeatureUnsupported(0), IDOK);
    const std::vector<testing_platform::Box> boxes = testing_platform::takeBoxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_EQ(boxes[0].caption, "Release 8.0");
    EXPECT_EQ(boxes[0].text, "This feature is currently not supported on this platform");
    EXPECT_EQ(boxes[0].style, MB_ICONERROR);
}

}   // namespace
