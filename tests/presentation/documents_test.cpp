// Documents of other programs in the rows of a presentation: shown, edited in place, written to a database, printed.

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <vector>

#include "../embedding/pad.h"
#include "../window/fixture.h"
#include "engine/presentation_engine.h"
#include "toolkit/input.h"
#include "toolkit/messages/dispatching.h"
#include "window/embedding/ole_controls.h"
#include "window/presentations/rowscape_access.h"

namespace {

constexpr char application_source[] =
    "global type test from Application\nend type\nglobal variables\n Transaction t\n string story\nend variables\n"
    "event Open ()\n Open(main)\nend event\n";

// Row 1 has a document, row 2 a damaged one. The control `source` makes it.
constexpr char window_source[] = R"script(global type main from Window
 integer Width = 3000
 integer Height = 2000
end type
type list from Rowscape within main
 integer Width = 2000
 integer Height = 1000
 integer TabOrder = 10
end type
type source from OleDocumentControl within main
 integer X = 2200
 integer Width = 300
 integer Height = 300
end type
type after from TextField within main
 integer Y = 1300
 integer Width = 400
 integer Height = 90
 integer TabOrder = 20
end type
event list.ItemChanged ()
 story += "changed " + String(row) + ";"
end event
public function string Fill ()
 string none
 t = create Transaction
 t.DBMS = "ODBC"
 t.DBParm = "ConnectString='Driver=SQLite3;Database=documents.db'"
 connect using t;
 if t.StatusCode <> 0 then return t.ErrorText
 none = "drop table if exists notes"
 execute immediate :none using t;
 none = "create table notes (id integer primary key, note blob)"
 execute immediate :none using t;
 list.Create("rowscape(processing=grid) retrieve(statement=~"select id, note from notes order by id~") update(table=notes) sort(by=id) column(name=id type=long key=yes width=50 edit.displayonly=yes) column(name=note type=blob edit.style=document width=200 height=100)")
 list.SetTransObject(t)
 source.InsertClass("Sample.Pad")
 list.InsertRow(0)
 list.InsertRow(0)
 list.SetItem(1, 1, 1)
 list.SetItem(2, 1, 2)
 list.SetItem(1, 2, source.ObjectData)
 list.SetItem(2, 2, Blob("no document"))
 return String(list.Update())
end function
public function string Save ()
 string answer
 answer = String(list.ModifiedCount()) + String(list.Update())
 commit using t;
 return answer + String(list.Retrieve())
end function
public function string Read ()
 return String(list.Retrieve())
end function
public function string Protect ()
 return list.Modify("note.edit.displayonly=yes")
end function
public function string Activate ()
 return String(list.OleActivate(1, "note", 0)) + String(list.OleActivate(2, 2, 0)) + String(list.OleActivate(1, 1, 0))
end function
public function string Search ()
 return String(list.SetFilter("id = 2")) + String(list.Filter())
end function
public function string ShowAll ()
 return String(list.SetFilter("")) + String(list.Filter()) + String(list.Sort())
end function
public function string Print ()
 return String(list.Print())
end function
public function string Story ()
 string all
 all = story
 story = ""
 return all
end function
)script";

class DocumentsInRows : public Pads {
protected:
    std::string source() const {
        std::string text = window_source;
        return text.insert(text.find("documents.db"), folder() + "/");
    }
    // In the middle of the first document, which begins after the column of numbers and the headings.
    static POINT documentIn(Application& application) {
        POINT point{150, 70};
        ClientToScreen(application.window("list"), &point);
        return point;
    }
    static uint32_t colorOfDocument(Application& application) {
        serveMessages();
        POINT point = documentIn(application);
        ScreenToClient(application.window("main"), &point);
        return shotOf(application.window("main")).at(point.x, point.y);
    }
};

TEST_F(DocumentsInRows, AreEditedInPlaceAndKeptInTheDatabase) {
    constexpr uint32_t empty_pad = 0xFF0000, written_pad = 0x00FF00;
    Application application({{"test.sra", application_source}, {"main.srw", source()}});
    const auto call = [&](const char* function) { return application.call("main", function); };
    application.run({
        [&] {
            ASSERT_EQ(call("Fill"), "1");
            EXPECT_EQ(colorOfDocument(application), empty_pad);
            click(documentIn(application));
            click(documentIn(application));
        },
        [&] {
            ASSERT_TRUE(Pad::newest && Pad::newest->isUiActive);
            EXPECT_EQ(GetFocus(), Pad::newest->window);
            EXPECT_TRUE(presentation_engine::entries().rsOleGetControlInfo(application.window("list")));
            typeText("abc");
        },
        [&] {
            EXPECT_EQ(Pad::newest->text, "abc");
            EXPECT_EQ(call("Story"), "");
            Pad::newest->refuses = true;
            EXPECT_EQ(presentation_engine::entries().rsOleDeactivate(application.window("list"), 0, 0), 0);
            Pad::newest->refuses = false;
            clickOn(application.window("after"));
        },
        [&] {
            EXPECT_FALSE(presentation_engine::entries().rsOleGetControlInfo(application.window("list")));
            EXPECT_EQ(call("Story"), "changed 1;");
            EXPECT_EQ(colorOfDocument(application), written_pad);
            EXPECT_EQ(call("Save"), "112");   // one row changed, written, and both are back
            EXPECT_EQ(colorOfDocument(application), written_pad);
            EXPECT_EQ(call("Activate"), "1-1-1");
        },
        [&] {
            ASSERT_TRUE(Pad::newest && Pad::newest->isUiActive);
            EXPECT_EQ(Pad::newest->text, "abc");
            typeText("d");
        },
        [&] {   // what is typed counts at once for an update, and new rows end the document's use
            EXPECT_EQ(call("Save"), "012");
        },
        [&] {
            EXPECT_FALSE(presentation_engine::entries().rsOleGetControlInfo(application.window("list")));
            call("Activate");
        },
        [&] {
            ASSERT_TRUE(Pad::newest && Pad::newest->isUiActive);
            EXPECT_EQ(Pad::newest->text, "abcd");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

TEST_F(DocumentsInRows, StayInPlaceWhenATimerReadsTheirList) {
    Application application({{"test.sra", application_source}, {"main.srw", source()}});
    const auto call = [&](const char* function) { return application.call("main", function); };
    application.run({
        [&] {
            ASSERT_EQ(call("Fill"), "1");
            call("Activate");
        },
        [&] {
            ASSERT_TRUE(Pad::newest && Pad::newest->isUiActive);
            typeText("ab");
            serveMessages();
            const platform::Unprompted timer(true);
            EXPECT_EQ(call("Read"), "2");
        },
        [&] {
            ASSERT_TRUE(Pad::newest && Pad::newest->isUiActive);
            EXPECT_EQ(call("Story"), "");   // it isn't asked for what is half typed
            typeText("c");
        },
        [&] {
            ShowWindow(application.window("list"), SW_HIDE);   // it doesn't stay without the list
            EXPECT_FALSE(presentation_engine::entries().rsOleGetControlInfo(application.window("list")));
            ShowWindow(application.window("list"), SW_SHOW);
            EXPECT_EQ(call("Story"), "changed 1;");
            EXPECT_EQ(call("Save"), "112");
            EXPECT_EQ(call("Protect"), "");
            call("Activate");
        },
        [&] {
            ASSERT_TRUE(Pad::newest && Pad::newest->isUiActive);
            EXPECT_EQ(Pad::newest->text, "abc");
            typeText("d");
            clickOn(application.window("after"));
        },
        [&] {   // it could only be looked at
            EXPECT_EQ(call("Story"), "");
            EXPECT_EQ(call("Save"), "012");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

// Also where their list lies on a sheet: a person places the caret with the mouse, and goes on typing.
TEST_F(DocumentsInRows, StayInPlaceWhenClicked) {
    std::string open = application_source;
    open.replace(open.find("Open(main)"), 10, "Open(desk)");
    Application application(
        {{"test.sra", open},
         {"main.srw", source()},
         {"desk.srw",
          "global type desk from Window\n WindowType WindowType = WindowFrame\n integer Width = 4000\n"
          " integer Height = 3000\nend type\n"
          "event Open ()\n OpenSheet(main, desk, 0, SheetOriginal)\nend event\n"}});
    application.run({
        [&] {
            ASSERT_EQ(application.call("main", "Fill"), "1");
            serveMessages();
            click(documentIn(application));
            click(documentIn(application));
        },
        [&] {
            ASSERT_TRUE(Pad::newest && Pad::newest->isUiActive);
            typeText("abc");
            const POINT middle = documentIn(application);
            click({middle.x + 40, middle.y + 20});
            ASSERT_TRUE(Pad::newest && Pad::newest->isUiActive);
            typeText("d");
        },
        [&] {
            EXPECT_EQ(Pad::newest->text, "abcd");
            clickOn(application.window("after"));
        },
        [&] {
            EXPECT_EQ(application.call("main", "Story"), "changed 1;");
            SendMessageA(application.window("desk"), WM_CLOSE, 0, 0);
        },
    });
}

// As when a disk is full: nothing is lost, and all is stored as soon as that works again.
TEST_F(DocumentsInRows, KeepWhatCannotBeStoredNow) {
    Application application({{"test.sra", application_source}, {"main.srw", source()}});
    application.run({
        [&] {
            ASSERT_EQ(application.call("main", "Fill"), "1");
            application.call("main", "Activate");
        },
        [&] {
            ASSERT_TRUE(Pad::newest && Pad::newest->isUiActive);
            typeText("abc");
            Pad::newest->cannotSave = true;
            clickOn(application.window("after"));
        },
        [&] {
            EXPECT_EQ(testing_platform::takeBoxes().size(), 1u);
            EXPECT_EQ(application.call("main", "Story"), "");
            ASSERT_TRUE(Pad::newest);
            EXPECT_EQ(Pad::newest->text, "abc");
            application.call("main", "Activate");
        },
        [&] {
            ASSERT_TRUE(Pad::newest && Pad::newest->isUiActive);
            typeText("d");
            Pad::newest->cannotSave = false;
            clickOn(application.window("after"));
        },
        [&] {
            EXPECT_EQ(testing_platform::takeBoxes().size(), 0u);
            EXPECT_EQ(application.call("main", "Story"), "changed 1;");
            EXPECT_EQ(application.call("main", "Save"), "112");
            application.call("main", "Activate");
        },
        [&] {
            ASSERT_TRUE(Pad::newest && Pad::newest->isUiActive);
            EXPECT_EQ(Pad::newest->text, "abcd");
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

// Its program has a window of its own, saves, and ends.
TEST_F(DocumentsInRows, AreEditedElsewhere) {
    std::string main = source();
    main.replace(main.find("Sample.Pad"), 10, "Sample.Note");
    Application application({{"test.sra", application_source}, {"main.srw", main}});
    const auto call = [&](const char* function) { return application.call("main", function); };
    application.run({
        [&] {
            ASSERT_EQ(call("Fill"), "1");
            uint32_t address = 0;
            EXPECT_EQ(FNX_ObjectIUnknown(application.window("list"), &address), -1);
            EXPECT_EQ(FNX_ObjectIUnknown(application.window("source"), &address), 1);
            EXPECT_TRUE(platform::query<IOleObject>(nearPointer<IUnknown>(address)));
            EXPECT_EQ(nearPointer<IUnknown>(address)->Release(), 0u);   // nobody else has it
            EXPECT_EQ(call("Activate"), "1-1-1");
            ASSERT_TRUE(Note::newest);
            const platform::Counted<IOleClientSite> site = Note::newest->site;
            site->OnShowWindow(1);
            EXPECT_EQ(call("Save"), "012");   // a person reads the list anew
            ASSERT_TRUE(Note::newest);
            Note::newest->setColor(0xFF0000);
            EXPECT_TRUE(FN_OleWindowMayClose(FN_RtFromHwnd(application.window("main")), application.window("main")));
            EXPECT_EQ(call("Story"), "changed 1;");
            Note::newest->setColor(0x00FF00);
            EXPECT_EQ(site->SaveObject(), S_OK);
            serveMessages();
            EXPECT_EQ(call("Story"), "changed 1;");
            Note::newest->die();
            EXPECT_EQ(colorOfDocument(application), 0x00FF00u);
            EXPECT_EQ(call("Save"), "112");
            EXPECT_EQ(colorOfDocument(application), 0x00FF00u);
            EXPECT_EQ(call("Activate"), "1-1-1");   // it ends with the window
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

// Somebody works on in the list meanwhile, and searches there.
TEST_F(DocumentsInRows, AreKeptWhereAFilterKeepsTheirRowBack) {
    std::string main = source();
    main.replace(main.find("Sample.Pad"), 10, "Sample.Note");
    Application application({{"test.sra", application_source}, {"main.srw", main}});
    const auto call = [&](const char* function) { return application.call("main", function); };
    application.run({
        [&] {
            ASSERT_EQ(call("Fill"), "1");
            EXPECT_EQ(call("Activate"), "1-1-1");
            ASSERT_TRUE(Note::newest);
            EXPECT_EQ(call("Search"), "11");
            Note::newest->setColor(0x00FF00);
            const platform::Counted<IOleClientSite> site = Note::newest->site;
            EXPECT_EQ(site->SaveObject(), S_OK);
            serveMessages();
            EXPECT_EQ(call("Save"), "112");
            EXPECT_EQ(call("ShowAll"), "111");
            EXPECT_EQ(colorOfDocument(application), 0x00FF00u);
            SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
        },
    });
}

TEST_F(DocumentsInRows, ArePrinted) {
    setenv("HOME", folder().c_str(), 1);
    Application application({{"test.sra", application_source}, {"main.srw", source()}});
    application.run({[&] {
        EXPECT_EQ(application.call("main", "Fill"), "1");
        EXPECT_EQ(application.call("main", "Print"), "1");
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
    std::vector<std::array<uint8_t, 3>> page;   // 144 pixels an inch
    int32_t width = 0, height = 0;
    for (const auto& each : std::filesystem::recursive_directory_iterator(folder())) {
        if (each.path().extension() != ".pdf") continue;
        FILE* const program = popen(("pdftoppm -r 144 '" + each.path().string() + "'").c_str(), "r");
        ASSERT_EQ(fscanf(program, "P6 %d %d 255", &width, &height), 2);
        fgetc(program);
        page.resize(static_cast<size_t>(width) * static_cast<size_t>(height));
        EXPECT_EQ(fread(page.data(), 3, page.size(), program), page.size());
        pclose(program);
    }
    const auto isRed = [](const auto& pixel) { return pixel[0] > 200 && pixel[1] < 50 && pixel[2] < 50; };
    EXPECT_GT(std::ranges::count_if(page, isRed), 2 * 140 * 140);   // 2 inches by one
    const auto first = std::ranges::find_if(page, isRed);
    ASSERT_GT(first - page.begin(), width);
    EXPECT_GT(first[-width][1], 250) << "it touches the line above its row";
}

}   // namespace
