// What shows through: controls without a ground of their own, over whatever lies behind them.

#include <fstream>

#include "fixture.h"
#include "platform/testing.h"

namespace {

const std::string clear_gif("GIF89a\1\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF!\xF9\4\1\0\0\0\0,\0\0\0\0\1\0\1\0\0\2\2\x44\1\0;",
                            43);
// A black picture, half a second later a white one.
const std::string moving_gif = std::string("GIF89a\1\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF", 19) +
                               std::string("!\xF9\4\0\x32\0\0\0,\0\0\0\0\1\0\1\0\0\2\2\x44\1\0", 23) +
                               std::string("!\xF9\4\0\x32\0\0\0,\0\0\0\0\1\0\1\0\0\2\2\x4C\1\0;", 24);

// A window in which everything changes and changes back; then each pixel is as it was.
const std::string window_source = R"(
global type main from Window
   integer Width = 3000, Height = 1800
   long BackColor = 65280
end type
type one from panel within main
   integer X = 1000, Y = 100
   long BackColor = 255
end type
type two from panel within main
   integer X = 1000, Y = 600
   long BackColor = 536870912
end type
type stripe from RectangleShape within main
   integer X = 100, Y = 130, Width = 500, Height = 30
   long FillColor = 16711680
end type
type name from clearlabel within main
   integer X = 200, Y = 650
end type
type photo from PictureBox within main
   integer X = 100, Y = 600, Width = 300, Height = 300
end type
type total from clearlabel within main
   integer X = 100, Y = 100
end type
type visitor from PictureBox within main
   integer X = 2000, Y = 600, Width = 300, Height = 300
   string PictureName = "Error!"
end type
type box from GroupFrame within main
   integer X = 100, Y = 1000, Width = 600, Height = 300
   long BackColor = 536870912
end type
public subroutine Write (string value, boolean isusual)
   total.Text = value
   name.Text = value
   one.total.Text = value
   two.total.Text = value
   name.Enabled = isusual
end subroutine
public function string Change ()
   Write("8", false)
   photo.PictureName = "Error!"
   total.TextColor = 255
   BackColor = 255
   stripe.FillColor = 255
   visitor.X = 400
   return ""
end function
public function string Restore ()
   BackColor = 65280
   total.TextColor = 0
   Write("1111", true)
   photo.PictureName = Tag
   visitor.X = 2000
   stripe.FillColor = 16711680
   return ""
end function
public function string ShowOwn ()
   blob data
   integer number = FileOpen(")" TEST_DATA R"(/parcel.bmp", ByStream)
   FileRead(number, data)
   FileClose(number)
   return String(photo.SetPicture(data))
end function
public function string ShowNone ()
   photo.PictureName = ""
   return ""
end function
)";

TEST(BackgroundsTest, WhatChangesLeavesNothingBehind) {
    const TemporaryFolder folder;
    const std::string clear = folder.path() + "/clear.gif";
    std::ofstream(clear) << clear_gif;
    Application application({{"test.sra",
                              "global type test from Application\nend type\n"
                              "event Open ()\n Open(main)\n main.Tag = \"" +
                                  clear + "\"\n main.Restore()\nend event\n"},
                             {"clearlabel.sru",
                              "global type clearlabel from Label\n long BackColor = 536870912\n long TextColor = 0\n"
                              " integer Width = 400, Height = 80\n boolean EngravedDisabled = true\nend type\n"},
                             {"panel.sru",
                              "global type panel from UserObject\n integer Width = 600, Height = 400\nend type\n"
                              "type total from clearlabel within panel\n integer X = 50, Y = 50\nend type\n"},
                             {"main.srw", window_source}});
    application.run({[&] {
        const HWND main = application.window("main");
        const auto shown = [&] {
            serveMessages();
            return shotOf(main);
        };
        const Shot before = shown();
        const auto placeOf = [&](const char* control) {
            RECT place;
            GetWindowRect(application.window(control), &place);
            MapWindowPoints(0, main, reinterpret_cast<POINT*>(&place), 2);
            return place;
        };
        const RECT box = placeOf("box");
        EXPECT_EQ(before.at(box.right - 10, box.bottom - 10), before.at(box.right + 10, box.bottom + 10));
        application.call("main", "Change");
        EXPECT_NE(shown().pixels, before.pixels);
        application.call("main", "Restore");
        EXPECT_EQ(shown().pixels, before.pixels);

        application.call("main", "ShowNone");
        const Shot without = shown();
        EXPECT_EQ(application.call("main", "ShowOwn"), "1");
        EXPECT_NE(shown().pixels, without.pixels);
        application.call("main", "ShowNone");
        EXPECT_EQ(shown().pixels, without.pixels);

        std::ofstream(clear) << moving_gif;
        application.call("main", "Restore");
        const RECT name = placeOf("name");
        for (const uint32_t color : {0u, 0xFFFFFFu}) {
            const Shot moving = shown();
            EXPECT_EQ(moving.at(name.left - 3, name.bottom - 2), color);
            EXPECT_EQ(moving.at(name.left + 1, name.bottom - 2), color);
            constexpr uintptr_t next_picture = 13;
            SendMessageA(application.window("photo"), WM_TIMER, next_picture, 0);
        }
        SendMessageA(main, WM_CLOSE, 0, 0);
    }});
}

// Such as at the end of the day, when everything closes.
TEST(BackgroundsTest, AWindowMayCloseWhileABoxTellsOfADamagedPicture) {
    const TemporaryFolder folder;
    const std::string damaged = folder.path() + "/phone.jpg";
    std::ofstream(damaged) << "no picture";
    for (const char* change : {"PictureName = ", "Enabled = false\n photo.PictureName = "}) {
        Application application(
            {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
             {"main.srw",
              "global type main from Window\nend type\ntype photo from PicturePushButton within main\nend type\n"
              "event Timer ()\n photo." +
                  std::string(change) + "\"" + damaged + "\"\nend event\n"}});
        testing_platform::showBoxes(true);
        application.run({[&] { PostMessageA(application.window("main"), WM_TIMER, 1, 0); },
                         [&] { SendMessageA(application.window("main"), WM_CLOSE, 0, 0); }});   // and the box with it
        testing_platform::showBoxes(false);
    }
}

}   // namespace
