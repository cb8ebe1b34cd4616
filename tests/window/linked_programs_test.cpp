// Programs that link their data and send each other commands.

#include <thread>

#include "fixture.h"
#include "platform/clock.h"
#include "platform/dde.h"
#include "platform/global.h"

namespace {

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
 RespondRemote(Accepts)
 if command = "quit" then Close(this)
end event
event PartnerRequest ()
 string application, topic, item
 GetDataDDEOrigin(application, topic, item)
 if item = "price" then SetDataDDE(Price)
end event
event PartnerSend ()
 string application, topic, item, value
 GetDataDDE(value)
 GetDataDDEOrigin(application, topic, item)
 Heard += item + "=" + value + " "
 if Accepts then Price = value
 RespondRemote(Accepts)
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
          "event LinkData ()\n string value\n GetDataDDE(value)\n Note(\"told \" + value)\nend event\n"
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

TEST(LinkedProgramsTest, TalkWithinAnApplication) {
    const std::string serve = "Note(stock.StartServerDDE(\"shop\", \"prices\", \"price\", \"name\"))\n ";
    const std::pair<std::string, const char*> cases[] = {
        {"Note(OpenChannel(\"shop\", \"prices\"))\n Note(ExecRemote(\"x\", \"shop\", \"prices\"))\n "
         "Note(StopServerDDE(stock, \"shop\", \"prices\"))\n SetNull(value)\n Note(OpenChannel(value, \"prices\"))\n "
         "Note(RespondRemote(true))\n Note(GetDataDDE(value))",
         "-1 -1 -1 null -1 -1 "},
        {serve + "Note(StartServerDDE(\"SHOP\", \"Prices\"))\n Note(stock.StartServerDDE(\"a\", \"b\"))\n "
                 "Note(StopServerDDE(stock, \"a\", \"b\"))\n Note(StartServerDDE(\"shop\", \"prices\"))",
         "1 -1 -1 1 1 "},
        {serve + "channel = OpenChannel(\"Shop\", \"PRICES\")\n Note(channel = Handle(stock))\n "
                 "Note(ExecRemote(\"count\", channel))\n Note(GetRemote(\"price\", value, channel))\n Note(value)\n "
                 "Note(SetRemote(\"price\", \"15 €\", channel))\n Note(GetRemote(\"PRICE\", value, channel))\n "
                 "Note(value)\n Note(GetRemote(\"size\", value, channel))\n Note(CloseChannel(channel))\n "
                 "Note(GetRemote(\"price\", value, channel))\n Note(stock.Heard)",
         "1 true 1 1 12 1 1 15 € -2 1 -2 execute count of shop price=15 €  "},
        {serve + "stock.Accepts = false\n Note(ExecRemote(\"sell\", \"shop\", \"prices\"))\n "
                 "Note(SetRemote(\"price\", \"1\", \"shop\", \"prices\"))\n "
                 "Note(GetRemote(\"price\", value, \"shop\", \"prices\"))\n Note(value)",
         "1 -2 -2 1 12 "},
        {serve + "Note(ExecRemote(\"quit\", \"shop\", \"prices\"))\n Note(IsValid(stock))\n "
                 "Note(ExecRemote(\"quit\", \"shop\", \"prices\"))",
         "1 1 false -1 "},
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

TEST(LinkedProgramsTest, TalkBetweenApplications) {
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
                      "Note(ExecRemote(\"count\", channel))",
                      ""),
              "1 1 1 7 1 ");   // and its window closes with a channel and a hot link
    PostMessageA(FindWindowA(nullptr, "Stock"), WM_CLOSE, 0, 0);
    server.join();
    EXPECT_LT(GetTickCount() - start, 10000u);
}

}   // namespace
