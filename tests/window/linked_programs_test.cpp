// Programs that link their data and send each other commands.

#include <thread>

#include "fixture.h"
#include "platform/clock.h"
#include "platform/global.h"
#include "toolkit/dde.h"
#include "toolkit/input.h"

namespace {

// Where no other process is found that serves the same.
class LinkedProgramsTest : public ::testing::Test {
protected:
    LinkedProgramsTest() { setenv("XDG_RUNTIME_DIR", folder_.path().c_str(), 1); }

private:
    testing_platform::TemporaryFolder folder_;
};

// `stock` serves the topic "prices" and notes what it hears; `main` is its client.
const char server_source[] = R"(
global type stock from Window
 string Title = "Stock"
 string Heard
 string Price = "12"
 boolean Accepts = true
end type
event PartnerExecute ()
 string command, application
 GetCommandDDE(command)
 GetCommandDDEOrigin(application)
 Heard += "execute " + command + " of " + application + " "
 if command = "think" then Sleep(2)
 RespondRemote(Accepts and command <> "steal")
 if command = "tell" then SetDataDDE("ask", "shop", "prices", "price")
 if command = "quit" then Close(this)
end event
event PartnerRequest ()
 string application, topic, item
 GetDataDDEOrigin(application, topic, item)
 if item = "price" then SetDataDDE(Price)
 if item = "name" then SetDataDDE("Bert")
end event
event PartnerSend ()
 string application, topic, item, value
 GetDataDDE(value)
 GetDataDDEOrigin(application, topic, item)
 Heard += item + "=" + value + " "
 if Accepts then Price = value
 RespondRemote(Accepts)
 if value = "news" or value = "over" then
  SetDataDDE(value, "shop", "prices", "price")
  Yield()
 end if
end event
event PartnerLinkStart ()
 Heard += "start "
end event
event PartnerLinkStop ()
 Heard += "stop "
end event
)";

std::string notesOf(const std::string& script, const std::string& opening = "Open(stock)") {
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nevent Open ()\n " + opening + "\n Open(main)\nend event\n"},
         {"stock.srw", server_source},
         {"main.srw",
          "global type main from Window\n string Notes\nend type\nforward prototypes\n subroutine Note (any value)\n"
          " function string Work ()\nend prototypes\n"
          "public subroutine Note (any value)\n if IsNull(value) then\n  Notes += \"null \"\n else\n"
          "  Notes += String(value) + \" \"\n end if\nend subroutine\n"
          "event LinkData ()\n string value\n GetDataDDE(value)\n Note(\"told \" + value)\n"
          " if value = \"ask\" then\n  GetRemote(\"name\", value, \"shop\", \"prices\")\n  Note(value)\n end if\n"
          " if value = \"news\" then Note(SetRemote(\"price\", \"8\", \"shop\", \"prices\"))\n"
          " if value = \"over\" then Note(StopHotLink(\"price\", \"shop\", \"prices\"))\nend event\n"
          "event Timer ()\n Note(\"in between\")\nend event\n"
          "event MousePressed ()\n string value\n GetRemote(\"price\", value, \"shop\", \"prices\")\n Note(value)\n"
          "end event\n"
          "public function string Work ()\n string value\n long channel\n " +
              script + "\n return Notes\nend function\n"}});
    std::string notes;
    application.run({[&] {
        notes = application.call("main", "work");
        for (HWND window : FN_WndList(application.session(), 0))
            if (IsWindow(window)) SendMessageA(window, WM_CLOSE, 0, 0);
    }});
    return notes;
}

TEST_F(LinkedProgramsTest, TalkWithinAnApplication) {
    const std::string serve = "Note(stock.StartServerDDE(\"shop\", \"prices\", \"price\", \"name\"))\n ";
    const std::pair<std::string, const char*> cases[] = {
        {"Note(OpenChannel(\"shop\", \"prices\"))\n Note(ExecRemote(\"x\", \"shop\", \"prices\"))\n "
         "Note(StopServerDDE(stock, \"shop\", \"prices\"))\n SetNull(value)\n Note(OpenChannel(value, \"prices\"))\n "
         "Note(RespondRemote(true))\n Note(GetDataDDE(value))\n Note(SetDataDDE(value))",
         "-1 -1 -1 null -1 -1 -1 "},
        {serve + "Note(StartServerDDE(\"SHOP\", \"Prices\"))\n Note(stock.StartServerDDE(\"a\", \"b\"))\n "
                 "Note(StopServerDDE(stock, \"a\", \"b\"))\n Note(StartServerDDE(\"shop\", \"prices\"))",
         "1 -1 -1 1 1 "},
        {serve + "channel = OpenChannel(\"Shop\", \"PRICES\")\n Note(channel = Handle(stock))\n "
                 "Note(ExecRemote(\"count\", channel))\n Note(GetRemote(\"price\", value, channel))\n Note(value)\n "
                 "Note(SetRemote(\"price\", \"15 €\", channel))\n Note(GetRemote(\"PRICE\", value, channel))\n "
                 "Note(value)\n Note(GetRemote(\"size\", value, channel))\n Note(CloseChannel(channel))\n "
                 "Note(CloseChannel(channel))\n "
                 "Note(GetRemote(\"price\", value, channel))\n Note(GetRemote(\"price\", value, 0))\n "
                 "Note(stock.Heard)",
         "1 true 1 1 12 1 1 15 € -2 1 -3 -2 -1 execute count of shop price=15 €  "},
        {serve + "stock.Accepts = false\n Note(ExecRemote(\"sell\", \"shop\", \"prices\"))\n "
                 "Note(SetRemote(\"price\", \"1\", \"shop\", \"prices\"))\n "
                 "Note(GetRemote(\"price\", value, \"shop\", \"prices\"))\n Note(value)",
         "1 -2 -2 1 12 "},
        {serve + "Note(ExecRemote(\"quit\", \"shop\", \"prices\"))\n Note(IsValid(stock))\n "
                 "Note(ExecRemote(\"quit\", \"shop\", \"prices\"))",
         "1 1 false -1 "},
        {serve + "stock.Accepts = false\n Note(ExecRemote(\"quit\", \"shop\", \"prices\"))\n Note(IsValid(stock))",
         "1 -2 false "},
        {serve +
             "Note(StartHotLink(\"price\", \"shop\", \"prices\"))\n Note(StartHotLink(\"Price\", \"shop\", "
             "\"prices\"))\n "
             "Note(StartHotLink(\"size\", \"shop\", \"prices\"))\n "
             "Note(stock.SetDataDDE(\"13\", \"shop\", \"prices\", \"price\"))\n "
             "Note(stock.SetDataDDE(\"x\", \"shop\", \"prices\", \"name\"))\n "
             "Note(GetRemote(\"price\", value, \"shop\", \"prices\"))\n Note(value)\n "
             "Note(StopHotLink(\"name\", \"shop\", \"prices\"))\n Note(StopHotLink(\"price\", \"shop\", \"prices\"))\n "
             "Note(stock.SetDataDDE(\"14\", \"shop\", \"prices\", \"price\"))\n Note(stock.Heard)",
         "1 1 -1 -2 1 -1 told 13 1 12 -1 1 -1 start stop  "},
        // A channel and a hot link to the same partner don't end each other.
        {serve +
             "Note(StartHotLink(\"price\", \"shop\", \"prices\"))\n channel = OpenChannel(\"shop\", \"prices\")\n "
             "Note(CloseChannel(channel))\n Note(CloseChannel(channel))\n "
             "Note(stock.SetDataDDE(\"13\", \"shop\", \"prices\", \"price\"))\n "
             "channel = OpenChannel(\"shop\", \"prices\")\n Note(StopHotLink(\"price\", \"shop\", \"prices\"))\n "
             "Note(GetRemote(\"price\", value, channel))\n Note(CloseChannel(channel))\n Note(CloseChannel(channel))",
         "1 1 1 -3 1 told 13 1 1 1 -3 "},
        // Who hears of a change asks for more, answers by one of his own, or wants to hear no more, while an answer is still to come.
        {serve + "Note(StartHotLink(\"price\", \"shop\", \"prices\"))\n "
                 "Note(ExecRemote(\"tell\", \"shop\", \"prices\"))\n "
                 "Note(SetRemote(\"price\", \"news\", \"shop\", \"prices\"))\n "
                 "Note(SetRemote(\"price\", \"over\", \"shop\", \"prices\"))\n "
                 "Note(GetRemote(\"price\", value, \"shop\", \"prices\"))\n Note(value)",
         "1 1 told ask Bert 1 told news 1 1 told over 1 1 1 over "},
        // A timer waits until the script has ended.
        {serve + "Post(Handle(this), " + std::to_string(WM_TIMER) +
             ", 1, 0)\n Note(GetRemote(\"price\", value, \"shop\", \"prices\"))",
         "1 1 "},
        // Who clicks meanwhile, and asks as well, gets an answer of his own.
        {serve + "Post(Handle(this), " + std::to_string(WM_LBUTTONDOWN) +
             ", 1, 0)\n Note(GetRemote(\"name\", value, \"shop\", \"prices\"))\n Note(value)",
         "1 12 1 Bert "},
        {serve + "channel = OpenChannel(\"shop\", \"prices\")\n Note(StopServerDDE(stock, \"shop\", \"prices\"))\n "
                 "Note(OpenChannel(\"shop\", \"prices\"))",
         "1 1 -1 "},
    };
    for (const auto& [script, notes] : cases) {
        const uint32_t start = GetTickCount();
        EXPECT_EQ(notesOf(script), notes) << script;
        EXPECT_LT(GetTickCount() - start, 10000u) << "it waited for somebody: " << script;
    }
}

// Nobody answers here. What somebody types meanwhile belongs to the next field, and a key of the menu counts afterwards.
TEST_F(LinkedProgramsTest, WaitAsLongAsTheApplicationSays) {
    Application application({{"test.sra",
                              "global type test from Application\n integer LinkTimeout = 1\nend type\n"
                              "event Open ()\n Open(stock)\n Open(main)\nend event\n"},
                             {"stock.srw", server_source},
                             {"keys.srm",
                              "global type keys from Menu\nend type\ntype file from Menu within keys\nend type\n"
                              "type save from Menu within file\n string Text = \"Save~tCtrl+S\"\nend type\n"
                              "event save.Clicked ()\n main.Saved = true\nend event\n"},
                             {"main.srw", R"__(
global type main from Window
 string MenuName = "keys"
 boolean Saved
end type
type list from Rowscape within main
 integer Width = 2000
 integer Height = 500
end type
forward prototypes
 function string Row ()
 function string Ask ()
end prototypes
event list.Constructor ()
 string mistake
 Create("column(name=article) column(name=pieces type=long) column(name=answer type=long)", mistake)
 InsertRow(0)
end event
event list.ItemChanged ()
 string size
 stock.StartServerDDE("shop", "prices")
 if rso.name = "article" then SetItem(row, "answer", GetRemote("size", size, "shop", "prices"))
 return 0
end event
public function string Row ()
 return list.GetItemString(1, 1) + " " + list.GetItemString(1, 2) + " " + list.GetItemString(1, 3)
end function
public function string Ask ()
 string size
 if not Saved then GetRemote("size", size, "shop", "prices")
 return String(Saved)
end function
)__"}});
    application.run({[&] {
                         SetFocus(application.window("list"));
                         typeText("apples");
                         typeKey(VK_TAB);
                         typeText("20");
                         typeKey(VK_TAB);
                         const uint32_t start = GetTickCount();
                         serveMessages();
                         EXPECT_LT(GetTickCount() - start, 10000u);
                         EXPECT_EQ(application.call("main", "row"), "apples 20 -2");
                         pressKey(VK_CONTROL);
                         typeKey('S');
                         releaseKey(VK_CONTROL);
                         EXPECT_EQ(application.call("main", "ask"), "false");
                     },
                     [&] {
                         EXPECT_EQ(application.call("main", "ask"), "true");
                         for (HWND window : FN_WndList(application.session(), 0)) SendMessageA(window, WM_CLOSE, 0, 0);
                     }});
}

TEST_F(LinkedProgramsTest, TalkBetweenApplications) {
    std::thread server([] {
        Compiled application({{"shop.sra",
                               "global type shop from Application\nend type\nevent Open ()\n Open(stock)\n"
                               " stock.StartServerDDE(\"shop\", \"prices\")\nend event\n"},
                              {"stock.srw", server_source}});
        EXPECT_EQ(application.messages, "");
        int32_t exitCode = 0, succeeded = 0;
        ob_end_run(application.session());
        ob_end_run(application.session());
        FN_Init(application.session(), application.session()->heap, 0, 0);
        FN_RunApplicationChecked(application.session(), application.library().c_str(), "shop", "", &exitCode,
                                 &succeeded);
        EXPECT_EQ(succeeded, 1);
        FN_Uninit(application.session());
    });
    while (!FindWindowA(nullptr, "Stock")) std::this_thread::yield();
    const uint32_t start = GetTickCount();
    EXPECT_EQ(notesOf("channel = OpenChannel(\"shop\", \"prices\")\n Note(SetRemote(\"price\", \"7\", channel))\n "
                      "Note(StartHotLink(\"price\", \"shop\", \"prices\"))\n "
                      "Note(GetRemote(\"price\", value, channel))\n Note(value)\n "
                      "Note(ExecRemote(\"count\", channel))\n "
                      // An answer that comes too late is none to what was sent afterwards.
                      "test.LinkTimeout = 1\n Note(ExecRemote(\"think\", channel))\n test.LinkTimeout = 20\n "
                      "Note(ExecRemote(\"steal\", channel))",
                      ""),
              "1 1 1 7 1 -2 -2 ");   // and its window closes with a channel and a hot link
    PostMessageA(FindWindowA(nullptr, "Stock"), WM_CLOSE, 0, 0);
    server.join();
    EXPECT_LT(GetTickCount() - start, 10000u);
}

// What a partner of another make sends, and gets.
std::string heard;
bool isSearching = false;

std::string describe(uint32_t message, intptr_t value) {
    uintptr_t first = 0, second = 0;
    UnpackDDElParam(message, value, &first, &second);
    char name[40] = "";
    GlobalGetAtomNameA(static_cast<uint16_t>(second), name, sizeof name);
    char text[100];
    if (message == WM_DDE_DATA) {
        const auto block = static_cast<HGLOBAL>(first);
        const auto* words = static_cast<const uint16_t*>(GlobalLock(block));
        snprintf(text, sizeof text, "data %X %d %s=%s ", words[0], words[1], name,
                 reinterpret_cast<const char*>(words + 2));
        GlobalFree(block);
    } else {
        snprintf(text, sizeof text, "ack %X %s ", static_cast<uint32_t>(first) & 0xFFFF, name);
    }
    FreeDDElParam(message, value);
    return text;
}

intptr_t foreignPartner(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_DDE_ACK && isSearching)
        heard += "found ";
    else if (message == WM_DDE_ACK || message == WM_DDE_DATA)
        heard += describe(message, value);
    else if (message == WM_DDE_TERMINATE)
        heard += "end ";
    return DefWindowProcA(window, message, word, value);
}

HGLOBAL adviseBlock(uint16_t format) {
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE | GMEM_DDESHARE, 6);
    static_cast<uint16_t*>(GlobalLock(block))[1] = format;
    return block;
}

TEST_F(LinkedProgramsTest, TalkWithPartnersOfAnotherMake) {
    Application application(
        {{"test.sra",
          "global type test from Application\n integer LinkTimeout = 1\nend type\nevent Open ()\n Open(stock)\n"
          " LinkTimeout = 1\n stock.StartServerDDE(\"shop\", \"prices\", \"price\")\nend event\n"},
         {"stock.srw", server_source}});
    const WNDCLASSA partnerClass{"foreign partner", foreignPartner};
    RegisterClassA(&partnerClass);
    const HWND partner = CreateWindowA("foreign partner", "", 0, nullptr);
    HWND stock = 0;
    const auto atom = [](const char* name) { return GlobalAddAtomA(name); };
    const auto search = [&](uint16_t name, uint16_t topic) {
        isSearching = true;
        SendMessageA(stock, WM_DDE_INITIATE, partner, platform::halves(name, topic));
        isSearching = false;
    };
    const auto post = [&](uint32_t message, uintptr_t first, const char* item) {
        PostMessageA(stock, message, partner, PackDDElParam(message, first, atom(item)));
    };
    const auto heardIs = [](const char* expected) { EXPECT_EQ(std::exchange(heard, ""), expected); };
    application.run({
        [&] {
            stock = application.window("stock");
            SendMessageA(stock, WM_DDE_TERMINATE, partner, 0);                                  // of nothing: no answer
            SendMessageA(stock, WM_DDE_REQUEST, partner, platform::halves(1, atom("price")));   // by a stranger
            search(atom("shop"), 0);
            search(atom("shop"), atom("sales"));
            heardIs("");
            search(atom("SHOP"), atom("Prices"));
            heardIs("found ");
            post(WM_DDE_REQUEST, 1, "price");
            post(WM_DDE_REQUEST, 2, "price");   // as a picture
            post(WM_DDE_ADVISE, adviseBlock(1), "name");
            post(WM_DDE_ADVISE, adviseBlock(2), "price");
            post(WM_DDE_ADVISE, adviseBlock(1), "price");
            post(WM_DDE_ADVISE, 12345, "price");                // there is no such block
            PostMessageA(stock, WM_DDE_POKE, partner, 12345);   // nor such values
            PostMessageA(stock, WM_DDE_EXECUTE, partner, 12345);
        },
        [&] {
            heardIs(
                "ack 0 price data 3000 1 price=12 ack 0 price ack 0 name ack 0 price ack 8000 price ack 0 "
                "price ack 0 "
                " ");
            post(WM_DDE_UNADVISE, 0, "price");
            PostMessageA(stock, WM_DDE_TERMINATE, partner, 0);
        },
        [&] {
            heardIs("ack 8000 price end ");
            search(atom("shop"), atom("prices"));
            SendMessageA(stock, WM_CLOSE, 0,
                         0);   // waits for the partner, which says nothing, but once and not for long
        },
    });
    heardIs("found end ");
    DestroyWindow(partner);
    UnregisterClassA("foreign partner");
}

// Serves "shop", and takes each command and value by ending the conversation.
intptr_t endingServer(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    const auto client = static_cast<HWND>(word);
    if (message == WM_DDE_INITIATE)
        SendMessageA(client, WM_DDE_ACK, window, platform::halves(GlobalAddAtomA("shop"), GlobalAddAtomA("prices")));
    if (message == WM_DDE_EXECUTE || message == WM_DDE_POKE) PostMessageA(client, WM_DDE_TERMINATE, window, 0);
    return DefWindowProcA(window, message, word, value);
}

TEST_F(LinkedProgramsTest, AServerOfAnotherMakeMayTakeACommandAndOnlyEnd) {
    const WNDCLASSA serverClass{"ending server", endingServer};
    RegisterClassA(&serverClass);
    const HWND server = CreateWindowExA(0, "ending server", "", 0, 0, 0, 1, 1, 0, 0, 0, nullptr);
    EXPECT_EQ(notesOf("Note(ExecRemote(\"quit\", \"shop\", \"prices\"))\n"
                      " Note(SetRemote(\"price\", \"8\", \"shop\", \"prices\"))"),
              "1 1 ");
    DestroyWindow(server);
    UnregisterClassA("ending server");
}

}   // namespace
