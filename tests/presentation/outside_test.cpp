// What programs beside the scripting language ask of a Rowscape on a window.

#include <fstream>

#include "../window/fixture.h"
#include "engine/presentation_engine.h"
#include "platform/testing.h"
#include "velmorandine/automation_objects.h"
#include "window/presentations/presentations.h"
#include "window/presentations/rowscape_access.h"

TEST(OutsideCode, ReadsAndDrivesARowscape) {
    const TemporaryFolder folder;
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\n integer Width = 2600\n integer Height = 1600\nend type\n"
          "type list from Rowscape within main\n integer Width = 2200\n integer Height = 1200\nend type\n"
          "event list.Constructor ()\n this.Create(\"rowscape(processing=grid) column(name=name type=string "
          "heading=abcdefgh) column(name=price type=decimal scale=2) column(name=due type=date)\")\n"
          " this.InsertRow(0)\n this.InsertRow(0)\n this.SetItem(2, \"name\", \"M\xC3\xBCller\")\n"
          " this.SetItem(2, \"price\", 2.5)\n this.SetItem(2, \"due\", Date(2001, 3, 5))\nend event\n"}});
    application.run({[&] {
        const HWND list = application.window("list");
        char text[16] = "xxxxxxxxxxxxxxx";
        EXPECT_EQ(FNX_RowscapeDescribe(list, "name.heading", text, 5), 8);
        EXPECT_EQ(std::string(text, 6), std::string("abcd\0x", 6));
        EXPECT_EQ(FNX_RowscapeDescribe(list, "name.nothing", text, 5), 0);
        EXPECT_EQ(FNX_RowscapeDescribe(0, "name.heading", text, 5), 0);

        EXPECT_EQ(FNX_IsVelObject(list), 1);
        EXPECT_EQ(FNX_IsVelObject(0x7FFF), 0);
        EXPECT_EQ(FNX_ObjectClassName(list, text, 3), 4);
        EXPECT_STREQ(text, "li");

        EXPECT_EQ(FNX_RowscapeGetRowCount(list), 2);
        EXPECT_EQ(FNX_RowscapeSetCurrentRow(list, 2), 1);
        EXPECT_EQ(FNX_RowscapeSetCurrentColumn(list, 3), 1);
        EXPECT_EQ(FNX_RowscapeGetCurrentRow(list) * 10 + FNX_RowscapeGetCurrentColumn(list), 23);
        EXPECT_EQ(FNX_RowscapeSetCurrentRow(0, 2), -1);
        EXPECT_EQ(FNX_RowscapeSelectRow(list, 3, 1), -1);
        EXPECT_EQ(FNX_RowscapeSelectRow(list, 1, 1), 1);

        double number = 0;
        SH_TIME time{};
        EXPECT_EQ(FNX_RowscapeGetItemString(list, 2, 1, text, 3), 1);
        EXPECT_STREQ(text, "M");                                              // no half of a letter
        EXPECT_EQ(FNX_RowscapeGetItemString(list, 2, 1, text, 0x8001), -1);   // a size below 0, in 16 bits
        EXPECT_EQ(FNX_RowscapeGetItemString(list, 1, 1, text, sizeof text), -1);
        EXPECT_EQ(FNX_RowscapeGetItemNumber(list, 2, 1, &number), -1);
        EXPECT_EQ(FNX_RowscapeGetItemNumber(list, 2, 2, &number), 1);
        EXPECT_EQ(number, 2.5);
        EXPECT_EQ(FNX_RowscapeGetItemDateTime(list, 2, 3, &time), 1);
        EXPECT_EQ(time.day, 5);

        const std::string file = folder.path() + "/rows.txt";
        EXPECT_EQ(FNX_RowscapeSaveAs(list, 0, file.c_str(), 1), 1);
        std::ifstream saved(file);
        std::string line;
        std::getline(saved, line);
        EXPECT_EQ(line.substr(0, 4), "name");
        EXPECT_EQ(FNX_RowscapeSetAllEvents(list), 1);
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

// A module gives a Rowscape a presentation and a window that it has made itself.
TEST(OutsideCode, ReplacesAPresentation) {
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\n integer Width = 2600\n integer Height = 1600\nend type\n"
          "type list from Rowscape within main\n integer Width = 2200\n integer Height = 1200\nend type\n"
          "event list.Constructor ()\n this.Create(\"column(name=old type=long)\")\n this.InsertRow(0)\nend event\n"
          "forward prototypes\npublic function string Rows ()\nend prototypes\n"
          "public function string Rows ()\n return String(list.InsertRow(0))\nend function\n"}});
    application.run({[&] {
        const auto& engine = presentation_engine::entries();
        obThis* session = application.session();
        FN_CTLDATA* const control = application.control("list");
        const HWND old = application.window("list"), parent = application.window("main");
        SetFocus(old);
        const uint32_t object = engine.rsCompile("column(name=fresh type=string)", nullptr, session, 0);
        const HWND fresh =
            engine.rsCreateWindowEx(0, "kzrs80", "", WS_CHILD | WS_VISIBLE, 0, 0, 200, 100, parent, 7, 0, object);
        for (const HWND wrong : {HWND{0}, old, HWND{0x7FFF}})
            FN_RowscapeChange(session, control->instance, wrong, object);
        EXPECT_EQ(control->window, old);
        EXPECT_EQ(application.call("main", "Rows"), "2");

        FN_RowscapeChange(session, control->instance, fresh, object);
        EXPECT_FALSE(IsWindow(old));
        EXPECT_EQ(control->window, fresh);
        EXPECT_EQ(ob_get_ulong_field(session, control->instance, 0), fresh);
        EXPECT_TRUE(GetFocus() == fresh || IsChild(fresh, GetFocus()));
        EXPECT_EQ(application.call("main", "Rows"), "1");
        SendMessageA(parent, WM_CLOSE, 0, 0);
    }});
}

// An argument that the called object changes.
automation::Value variable(VARTYPE type, void* value) {
    automation::Value made;
    made.type = VT_BYREF | type;
    made.reference = value;
    return made;
}

TEST(OutsideCode, FindsARowscapeByAutomation) {
    using automation::Object;
    const TemporaryFolder settings;
    testing_platform::setSettingsRoot(settings.path());
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\n integer Width = 2600\n integer Height = 1600\nend type\n"
          "type list from Rowscape within main\n integer Width = 2200\n integer Height = 1200\nend type\n"
          "event list.Constructor ()\n this.Create(\"column(name=name) column(name=due type=date heading=When)\")\n"
          " this.InsertRow(0)\n this.InsertRow(0)\n this.SetItem(2, 1, Fill(\"x\", 300))\n"
          " this.SetItem(2, 2, Date(2001, 3, 5))\nend event\n"}});
    application.run({[&] {
        const HWND window = application.window("list");
        const Object all = Object::create("Velmorandine.Access");
        IDispatch* found = nullptr;
        const auto access = [&](const char* name, HWND of) {
            return all.call("GetControlAccess", of, name, variable(VT_DISPATCH, &found)).as<bool>();
        };
        EXPECT_EQ(all.call("ClassName", window).as<std::string>(), "list");
        EXPECT_FALSE(access("Velmorandine.RichTextAccess", window));
        EXPECT_FALSE(access("Velmorandine.RowscapeAccess", application.window("main")));
        EXPECT_FALSE(access("Velmorandine.Access", window));
        EXPECT_EQ(found, nullptr);
        EXPECT_TRUE(access("{4E1B7C22-93D5-4A6F-B208-5C71E63D0205}", window));
        ASSERT_TRUE(access("Velmorandine.RowscapeAccess", window));   // the variable's old object ends
        const Object list(found);
        found->Release();

        EXPECT_EQ(list.call("GetRowCount").as<int32_t>(), 2);
        list.call("SetCurrentRow", 2);
        list.call("SetCurrentColumn", 1);
        EXPECT_EQ(list.call("GetItemString").as<std::string>(), std::string(300, 'x'));
        EXPECT_EQ(list.call("Describe", "due.heading").as<std::string>(), "When");
        int32_t parts[7];
        automation::Value out[7];
        for (int i = 0; i < 7; ++i) out[i] = variable(VT_I4, &parts[i]);
        EXPECT_TRUE(
            list.call("GetItemDateTime", 2, 2, out[0], out[1], out[2], out[3], out[4], out[5], out[6]).as<bool>());
        EXPECT_EQ(std::vector<int32_t>(parts, parts + 7), (std::vector<int32_t>{2001, 2, 5, 0, 0, 0, 0}));

        const Object none = Object::create("Velmorandine.RowscapeAccess");
        EXPECT_EQ(none.call("GetRowCount").as<int32_t>(), 0);
        EXPECT_TRUE(none.call("GetItemString").isNothing());
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        EXPECT_EQ(list.call("GetRowCount").as<int32_t>(), 0);   // its window has ended
    }});
    EXPECT_THROW(Object::create("Velmorandine.RowscapeAccess"), automation::Failure);
    testing_platform::setSettingsRoot("");
}
