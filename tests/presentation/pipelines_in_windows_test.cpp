// Pipelines of scripts: refused rows come into a grid of the window, are corrected there and arrive; a person is asked for arguments.

#include "../foundation/regional_settings.h"
#include "../window/fixture.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/user.h"
#include "window/presentations/rowscape_access.h"

namespace {

constexpr char definition[] =
    "PIPELINE(type=append,commit=2,errors=0) SOURCE(name=@orders@,COLUMN(type=long,name=@id@,dbtype=@integer@) "
    "COLUMN(type=varchar,name=@customer@,dbtype=@varchar(20)@) "
    "COLUMN(type=decimal,name=@price@,dbtype=@decimal(18,2)@) "
    "COLUMN(type=datetime,name=@due@,dbtype=@timestamp@)) "
    "RETRIEVE(statement=@select id, customer, price, due from orders order by id@) "
    "DESTINATION(name=@copy@,COLUMN(type=long,name=@id@,dbtype=@integer@,key=yes) "
    "COLUMN(type=varchar,name=@customer@,dbtype=@varchar(20)@,nulls_allowed=yes) "
    "COLUMN(type=decimal,name=@price@,dbtype=@decimal(18,2)@,nulls_allowed=yes) "
    "COLUMN(type=datetime,name=@due@,dbtype=@timestamp@,nulls_allowed=yes))";

std::string inScript(std::string text) {
    for (size_t at; (at = text.find('@')) != text.npos;) text.replace(at, 1, "~\"");
    return "\"" + text + "\"";
}

// Two of the four orders are refused: a negative price, and a key that is there.
const Compiled::Sources sources = {
    {"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
    {"n_copy.sru",
     "global type n_copy from Pipeline\n string Told\n boolean Stops\nend type\n"
     "event PipeMeter ()\n if Stops then Cancel()\nend event\nevent PipeStart ()\n Told += \"start \"\nend event\n"
     "event PipeEnd ()\n Told += String(RowsRead) + \",\" + String(RowsWritten) + \",\" + String(RowsInError)\nend "
     "event\n"},
    {"main.srw",
     "global type main from Window\n n_copy Copying\n Transaction Away\n DataStore Store\n integer Width = 3000\n"
     " integer Height = 2000\nend type\n"
     "type errors from Rowscape within main\n integer X = 100\n integer Y = 60\n integer Width = 2700\n"
     " integer Height = 1200\nend type\n"
     "public subroutine ConnectTo (Transaction database)\n database.DBMS = \"ODBC\"\n"
     " database.DBParm = \"ConnectString='Driver=SQLite3;Database=:memory:;BigInt=1'\"\n connect using "
     "database;\nend subroutine\n"
     "public subroutine Prepare ()\n"
     " Copying = create n_copy\n Away = create Transaction\n ConnectTo(sqlca)\n ConnectTo(Away)\n"
     " execute immediate \"create table orders (id integer, customer varchar(20), price decimal(18,2), due "
     "timestamp)\";\n"
     " insert into orders values (1, 'O''Brien', 12.5, null);\n"
     " insert into orders values (2, 'Li', -0.75, '1926-02-03 04:05:06.789');\n"
     " insert into orders values (3, 'Łódź', null, null);\n insert into orders values (4, 'new', 1, null);\n"
     " execute immediate \"create table copy (id integer primary key, customer varchar(20), price decimal(18,2) check "
     "(price > 0), due timestamp)\" using Away;\n"
     " insert into copy values (4, 'old', 1, null) using Away;\n Copying.Syntax = " +
         inScript(definition) +
         "\nend subroutine\n"
         "public function string Copy ()\n Prepare()\n"
         " return String(Copying.Start(sqlca, Away, errors)) + \" \" + Copying.Told\nend function\n"
         "public function string CopyAgain ()\n Copying.Told = \"\"\n"
         " return String(Copying.Start(sqlca, Away, errors)) + \" \" + Copying.Told\nend function\n"
         "public function string CopyWithStore ()\n Prepare()\n Store = create DataStore\n"
         " return String(Copying.Start(sqlca, Away, Store)) + \" \" + String(Store.RowCount()) + "
         "Store.GetItemString(1, 3)\nend function\n"
         "public function string Measured ()\n Prepare()\n"
         " insert into orders values (0, 'far', -100000, null);\n"
         " Copying.Syntax = Replace(Copying.Syntax, Pos(Copying.Syntax, \"type=decimal\"), 12, \"type=double\")\n"
         " Store = create DataStore\n Copying.Start(sqlca, Away, Store)\n return Store.GetItemString(1, 4)\n"
         "end function\n"
         "public function string RepairAs (string kind, string dbtype)\n string all\n Prepare()\n"
         " Copying.Syntax = Replace(Copying.Syntax, LastPos(Copying.Syntax, \"datetime\"), 8, kind)\n"
         " Copying.Syntax = Replace(Copying.Syntax, LastPos(Copying.Syntax, \"timestamp\"), 9, dbtype)\n"
         " insert into orders values (6, '', 0, '2026-02-03 04:05:06');\n insert into orders values (7, null, 0, "
         "null);\n"
         " Store = create DataStore\n Copying.Start(sqlca, Away, Store)\n"
         " Store.SetItem(3, 4, \"2\")\n Store.SetItem(4, 4, \"2\")\n Copying.Repair(Away)\n"
         " select group_concat(id || coalesce(customer, '-') || coalesce(due, '-'), ' ') into :all from copy where id "
         "> 5 "
         "using Away;\n return all\nend function\n"
         "public function string RepairTexts ()\n return RepairAs(\"varchar\", \"varchar(40)\")\nend function\n"
         "public function string RepairNumbers ()\n string all\n Prepare()\n"
         " Copying.Syntax = Replace(Copying.Syntax, LastPos(Copying.Syntax, \"type=decimal\"), 12, \"type=real\")\n"
         " Copying.Syntax = Replace(Copying.Syntax, LastPos(Copying.Syntax, \"type=varchar\"), 12, \"type=decimal\")\n"
         " insert into orders values (4, '1.234', 1234.567, null);\n"
         " Store = create DataStore\n Copying.Start(sqlca, Away, Store)\n"
         " Store.SetItem(Store.RowCount(), 2, \"8\")\n Copying.Repair(Away)\n"
         " select customer || ' ' || price into :all from copy where id = 8 using Away;\n return all\nend function\n"
         "public function string RepairDates ()\n return RepairAs(\"date\", \"date\")\nend function\n"
         "public function string CopyAsked ()\n Prepare()\n Copying.Syntax = Replace(Copying.Syntax, "
         "Pos(Copying.Syntax, "
         "\"order by id~\"\"), 12, \"where id >= :least and customer in (:who)~\", "
         "arguments((least,Number),(who,String "
         "array))\")\n return String(Copying.Start(sqlca, Away, errors)) + \" \" + Copying.Told\nend function\n"
         "public function string ConnectAndEnd ()\n ConnectTo(sqlca)\n disconnect;\n return \"\"\nend function\n"
         "public function string RunNonsense ()\n Copying.Syntax = \"nonsense\"\n return String(Copying.Start(sqlca, "
         "Away, "
         "errors))\nend function\n"
         "public function string Refused ()\n string rows\n integer i, k\n for i = 1 to errors.RowCount()\n"
         "  for k = 2 to 5\n   if not IsNull(errors.GetItemString(i, k)) then rows += errors.GetItemString(i, k)\n   "
         "rows += \"|\"\n  end for\n end for\n return rows\nend "
         "function\n"
         "public function string Message ()\n return errors.GetItemString(1, 1)\nend function\n"
         "public function string RepairRows ()\n Copying.Told = \"\"\n return String(Copying.Repair(Away)) + \" \" + "
         "Copying.Told\nend function\n"
         "public function string CorrectBadly ()\n string told\n errors.SetRow(1)\n errors.SetItem(1, 4, \"0,75\")\n"
         " told = RepairRows()\n return told + \" \" + errors.GetItemString(errors.GetRow(), 3)\nend function\n"
         "public function string Correct ()\n errors.SetItem(2, 2, \"5\")\n errors.SetItem(1, 4, \"0.75\")\n"
         " return RepairRows()\nend function\n"
         "public function string CorrectAndStop ()\n string told\n Copying.Stops = true\n told = Correct()\n"
         " Copying.Stops = false\n return told\nend function\n"
         "public function string Arrived ()\n string all\n"
         " select group_concat(id || customer || coalesce(price, '-') || coalesce(due, '-'), ' ') into :all from "
         "(select * from copy order by id) using Away;\n return all\nend function\n"}};

void close(Application& application) {
    SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
}

TEST(RefusedRows, AreCorrectedInAGridAndArrive) {
    Application application(sources);
    application.run({[&] {
        const auto call = [&](const char* function) { return application.call("main", function); };
        const HWND before = application.window("errors");
        RECT place, now;
        GetWindowRect(before, &place);
        EXPECT_EQ(call("Copy"), "1 start 4,2,2");
        const HWND grid = application.window("errors");
        EXPECT_NE(grid, before);
        EXPECT_FALSE(IsWindow(before));
        GetWindowRect(grid, &now);
        EXPECT_EQ(std::tie(now.left, now.top, now.right, now.bottom),
                  std::tie(place.left, place.top, place.right, place.bottom));
        SCROLLINFO bar{SIF_ALL, 0, 0, 0, 0, 0};
        GetScrollInfo(grid, SB_VERT, &bar);
        EXPECT_GT(bar.page, 0u) << "the bar is that of these rows";
        char width[8];
        for (const auto& [request, expected] :
             {std::pair("#1.width", "2500"), {"#2.width", "1000"}, {"#5.width", "1000"}}) {
            FNX_RowscapeDescribe(grid, request, width, sizeof width);
            EXPECT_STREQ(width, expected) << request;
        }
        EXPECT_EQ(call("Refused"), "2|Li|-0.75|1926-02-03 04:05:06.789000|4|new|1||");
        EXPECT_NE(call("Message").find("CHECK"), std::string::npos) << call("Message");

        EXPECT_EQ(call("RepairRows"), "1 ");                   // nobody has corrected anything
        EXPECT_EQ(call("CorrectBadly"), "1 start 1,0,1 Li");   // where the person still is
        EXPECT_EQ(call("Refused"), "2|Li|0,75|1926-02-03 04:05:06.789000|4|new|1||");
        EXPECT_EQ(call("CorrectAndStop"), "1 start 1,0,0");   // nothing of it stays in the table
        EXPECT_EQ(call("Refused"), "5|new|1||2|Li|0.75|1926-02-03 04:05:06.789000|");
        EXPECT_EQ(call("RepairRows"), "1 start 2,2,0");
        EXPECT_EQ(call("Refused"), "");
        EXPECT_EQ(call("Arrived"), "1O'Brien12.5- 2Li0.751926-02-03 04:05:06.789000 3Łódź-- 4old1- 5new1-");

        EXPECT_EQ(call("CopyAgain"), "1 start 4,0,4");   // into the same grid
        EXPECT_EQ(application.window("errors"), grid);
        EXPECT_EQ(call("RunNonsense"), "-1");
        EXPECT_EQ(call("RepairRows"), "-11 ");   // nobody knows any more where they belong
        close(application);
    }});
}

TEST(QueryArguments, AreAskedFor) {
    Application application(sources);
    const auto press = [](int32_t key) { typeKey(key), serveMessages(); };
    const auto type = [&](const std::string& text) { typeText(text), serveMessages(), press(VK_RETURN); };
    application.run({
        [&] {
            EXPECT_EQ(application.call("main", "CopyAsked"), "1 start 1,0,1");
            close(application);
        },
        [&] {   // meanwhile
            const HWND dialog = GetActiveWindow();
            EXPECT_EQ(Application::textOf(dialog), "Specify Retrieval Arguments");
            const HDC context = GetDC(dialog);
            EXPECT_EQ(SendMessageA(dialog, WM_CTLCOLORDLG, context, dialog), GetStockObject(LTGRAY_BRUSH));
            EXPECT_EQ(GetBkColor(context), 0xC0C0C0u);
            ReleaseDC(dialog, context);
            type("two");
            type("'Li', O'Brien");
            SendMessageA(dialog, WM_COMMAND, IDOK, 0);
            serveMessages();
            ASSERT_EQ(GetActiveWindow(), dialog);   // "two" is no number
            type("2");
            SendMessageA(dialog, WM_COMMAND, IDOK, 0);
        },
    });
}

WNDPROC ownProcedure;
int32_t endings;
intptr_t countEndings(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    endings += message == 1350 && value;
    return ownProcedure(window, message, word, value);
}

TEST(Connections, TellRowscapesThatTheyEnd) {
    Application application(sources);
    application.run({[&] {
        const HWND errors = application.window("errors");
        ownProcedure =
            reinterpret_cast<WNDPROC>(SetWindowLongA(errors, GWL_WNDPROC, reinterpret_cast<intptr_t>(&countEndings)));
        endings = 0;
        application.call("main", "ConnectAndEnd");
        EXPECT_EQ(endings, 1);
        SetWindowLongA(errors, GWL_WNDPROC, reinterpret_cast<intptr_t>(ownProcedure));
        close(application);
    }});
}

// People go on working while rows are copied, also by the keys of menus and buttons.
TEST(Pipelines, LetKeysThrough) {
    Compiled::Sources withMenu = sources;
    withMenu.push_back(
        {"main_menu.srm",
         "global type main_menu from Menu\nend type\ntype file from Menu within main_menu\n string Text = "
         "\"File\"\nend type\ntype save from Menu within file\n string Text = \"Save~tCtrl+S\"\nend type\n"
         "event save.Clicked ()\n main.Copying.Told += \"saved \"\nend event\n"});
    std::string& window = withMenu[2].second;
    window.insert(window.find(" n_copy Copying"), " string MenuName = \"main_menu\"\n");
    window.insert(window.find("public subroutine ConnectTo"),
                  "type stop from PushButton within main\n string Text = \"S&top\"\nend type\n"
                  "event stop.Clicked ()\n Copying.Told += \"pressed \"\nend event\n");
    Application application(withMenu);
    application.run({[&] {
        pressKey(VK_CONTROL);
        typeKey('S');
        releaseKey(VK_CONTROL);
        pressKey(VK_MENU);
        pressKey('T', "T");
        releaseKey('T');
        releaseKey(VK_MENU);
        EXPECT_EQ(application.call("main", "Copy"), "1 start saved pressed 4,2,2");
        close(application);
    }});
}

// A button that ends the copy may do so by an event that it posts. What the script itself has posted comes when it has ended.
TEST(Pipelines, LetThroughWhatEventsPostMeanwhile) {
    Compiled::Sources posting = sources;
    std::string& window = posting[2].second;
    window.insert(window.find(" n_copy Copying"), " event Meanwhile ()\n event Afterwards ()\n");
    window +=
        "event Meanwhile ()\n Copying.Told += \"meanwhile \"\nend event\n"
        "event Afterwards ()\n Copying.Told += \" afterwards\"\nend event\n"
        "event Clicked ()\n PostEvent(\"Meanwhile\")\nend event\n"
        "public function string PostAndCopy ()\n PostEvent(\"Afterwards\")\n return Copy()\nend function\n"
        "public function string Told ()\n return Copying.Told\nend function\n";
    Application application(posting);
    application.run({
        [&] {
            PostMessageA(application.window("main"), WM_LBUTTONUP, 0, 0);
            EXPECT_EQ(application.call("main", "PostAndCopy"), "1 start meanwhile 4,2,2");
        },
        [&] {
            EXPECT_EQ(application.call("main", "Told"), "start meanwhile 4,2,2 afterwards");
            close(application);
        },
    });
}

// As by a button that is to end the copy, or by a window that tidies up when it closes.
TEST(Pipelines, CopyAllAlthoughAnEventDestroysTheirObject) {
    Compiled::Sources destroying = sources;
    destroying[2].second +=
        "event Clicked ()\n destroy Copying\nend event\n"
        "public function string CopyAndLose ()\n integer answer\n Prepare()\n"
        " answer = Copying.Start(sqlca, Away, errors)\n"
        " return String(answer) + String(IsValid(Copying)) + \" \" + Arrived()\nend function\n";
    Application application(destroying);
    application.run({[&] {
        PostMessageA(application.window("main"), WM_LBUTTONUP, 0, 0);
        EXPECT_EQ(application.call("main", "CopyAndLose"), "1false 1O'Brien12.5- 3Łódź-- 4old1-");
        close(application);
    }});
}

TEST(RefusedRows, ADataStoreKeepsThem) {
    Application application(sources);
    application.run({[&] {
        EXPECT_EQ(application.call("main", "CopyWithStore"), "1 2Li");
        EXPECT_EQ(application.call("main", "Measured"), "-100000");   // not -1e+05
        close(application);
    }});
}

// An empty text isn't null, and a column of texts or of days gets a moment as it would without the grid.
TEST(RefusedRows, ArriveAsOthersDo) {
    for (const auto& [function, arrived] :
         {std::pair("RepairTexts", "62026-02-03 04:05:06 7--"), {"RepairDates", "62026-02-03 7--"}}) {
        Application application(sources);
        application.run({[&] {
            EXPECT_EQ(application.call("main", function), arrived);
            close(application);
        }});
    }
}

// Numbers in texts have a point everywhere, and short reals of some databases aren't short.
TEST(RefusedRows, KeepTheirNumbersInEachCountry) {
    Application application(sources);
    const OwnRegion germany(",", ".");
    application.run({[&] {
        EXPECT_EQ(application.call("main", "RepairNumbers"), "1.234 1234.567");
        close(application);
    }});
}

}   // namespace
