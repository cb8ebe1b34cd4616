// What the compiler says of windows and menus that nobody could use.

#include "fixture.h"

namespace {

// Compiles small windows and user objects and compares everything the compiler says with the
// expected text. The first test takes faulty sources of w_test from a table and compiles each
// together with two sound helper classes. The second expects silence: there a class adds a button
// to an object that it has inherited, and its ancestor's script uses that button.
TEST(WindowsTest, MistakesAreTold) {
    const std::string window = "global type w_test from Window\nend type\n", end = "end type\n";
    // A source of w_test.srw, and its messages without the file name. Each message must end with a
    // newline, as the loop that splits them relies on it.
    const std::pair<std::string, const char*> cases[] = {
        {window + "type ok from PushButton\n" + end,
         "3: nobody would see ok: it needs 'within' and the name of what it lies within\n"},
        {window + "type ok within w_test\n" + end,
         "3: expected 'from' and the ancestor of the type ok: nothing within w_test has this name yet\n"},
        {window + "type ok from Buton within w_test\n" + end + "event ok.Clicked ()\nend event\n",
         "3: the class Buton is unknown\n"},
        {"global type w_test from w_bas\nend type\ntype ok within w_test\n" + end +
             "type no from PushButton within w_test\n" + end + "subroutine s ()\nend subroutine\n",
         "1: the class w_bas is unknown\n"},
        {window + "type ok from PushButton within w_test\ntype no from PushButton within w_test\n" + end,
         "4: expected 'end type' for line 3, found 'type'\n"},
        {window + "type ok from PushButton within w_test\n" + end + "event ok.Clickd ()\nend event\n",
         "5: there is no event Clickd: a new one is declared in the type first\n"},
        {window + "event MouseMove (long x)\nend event\nevent Timer (long x)\nend event\n",
         "3: the event MouseMove has the arguments (unsignedlong flags, integer xpos, integer ypos)\n"
         "5: the event Timer has no arguments\n"},
        {"global type w_test from Window\n event MouseMove ()\n event Timer (long x)\nend type\n" +
             std::string("event MouseMove ()\n Title = string(xpos)\nend event\n"),
         "3: the event Timer has no arguments\n"},
        {window + "type ok from PushButton within w_test\n" + end + "event ok Clicked ()\nend event\n",
         "5: the event of ok is written as 'event ok.Clicked'\n"},
        {"global type w_test from Window\n Title = \"Orders\"\nend type\n",
         "2: the type is missing before 'Title', as in 'string Title = \"Orders\"'\n"},
        {window + "type item from Menu within w_test\n" + end,
         "3: within a window there are only controls, and item is none\n"},
        {window + "type title from PushButton within w_test\n" + end,
         "3: the class w_test has a variable title already\n"},
        {"global type w_test from Window\n string MenuName = \"w_test\"\nend type\n", "2: w_test is no menu\n"},
        {"global type w_test from w_base\nend type\ntype ok from CheckButton within w_test\n" + end,
         "3: an ancestor has an object ok already: change it without 'from CheckButton', or take another name\n"},
        {"global type w_test from w_base\nend type\ntype ok within other\n" + end +
             "type other from TabControl within w_test\n" + end,
         "3: the object ok lies within w_test, not within other\n"},
        {window + "type box from u_box within w_test\n" + end + "type go within box\n" + end,
         "5: the object go within box can be changed by scripts, or in a class of its own\n"},
    };
    for (const auto& [source, messages] : cases) {
        std::string expected;
        // Puts the file name before each line: "3: a\n5: b\n" becomes "w_test.srw:3:
        // a\nw_test.srw:5: b\n". Without a last newline, find gives npos, npos + 1 is 0, and the
        // loop would never end.
        for (std::string_view rest = messages; !rest.empty(); rest.remove_prefix(rest.find('\n') + 1))
            expected += "w_test.srw:" + std::string(rest.substr(0, rest.find('\n') + 1));
        // w_base brings the button ok and u_box the button go, for the cases that inherit or
        // contain them. Both must compile silently, since only messages for w_test.srw are
        // expected.
        Compiled application(Compiled::Sources{
            {"w_base.srw",
             "global type w_base from Window\nend type\ntype ok from PushButton within w_base\nend type\n"},
            {"u_box.sru",
             "global type u_box from UserObject\nend type\ntype go from PushButton within u_box\nend type\n"},
            {"w_test.srw", source}});
        // The whole text is compared, so a further message fails the case just as a missing one
        // does.
        EXPECT_EQ(application.messages, expected) << source;
    }
}

// A class knows its own object by the same name.
TEST(WindowsTest, ADescendantsObjectHasWhatThatHasAdded) {
    // In u_base, `part` has no ok; only u_more adds it. The function f is written in u_base but
    // takes a u_more, so `more.part` has to be looked up as u_more has it, not as the class around
    // the script does.
    Compiled application(Compiled::Sources{
        {"u_base.sru",
         "global type u_base from UserObject\nend type\ntype part from UserObject within u_base\nend type\n"
         "public function string f (u_more more)\nreturn more.part.ok.Text\nend function\n"},
        {"u_more.sru",
         "global type u_more from u_base\nend type\ntype part within u_more\nend type\n"
         "type ok from PushButton within part\nend type\n"}});
    EXPECT_EQ(application.messages, "");
}

}   // namespace
