// Help files: `shop.chm` has an index, a number for its page of prices, texts for popups, and a part whose name leads out of any folder.

#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "fixture.h"
#include "platform/testing.h"

namespace fs = std::filesystem;

namespace {

class HelpTest : public testing::Test {
protected:
    HelpTest() {
        setSettingsRoot(folder_.path() + "/settings");
        const std::string browser = folder_.path() + "/xdg-open";
        std::ofstream(browser) << "#!/bin/sh\necho \"$1\" >" << note_ << ".new\nmv " << note_ << ".new " << note_
                               << "\n";
        chmod(browser.c_str(), 0755);
        setenv("PATH", (folder_.path() + ":" + path_).c_str(), 1);
    }
    ~HelpTest() override { setenv("PATH", path_.c_str(), 1); }

    std::string opened() {   // since the last call, within the unpacked file
        std::string address;
        for (int i = 0; i < 500 && address.empty(); ++i) {
            std::getline(std::ifstream(note_), address);
            if (address.empty()) usleep(10000);
        }
        unlink(note_.c_str());
        const size_t start = address.find("/settings/help/shop-");
        if (!address.starts_with("file:///") || start == std::string::npos) return address;
        const size_t end = address.find('/', start + 20);
        pages_ = address.substr(7, end - 7);
        return address.substr(end + 1);
    }

    testing_platform::TemporaryFolder folder_;
    const std::string note_ = folder_.path() + "/note", path_ = getenv("PATH");
    fs::path pages_;
};

TEST_F(HelpTest, PagesOpenInTheBrowser) {
    const std::string file = TEST_DATA "/shop.chm";
    const struct {
        std::string arguments, page;   // none: -1
    } cases[] = {
        {file + "\", HelpContents", "index.htm"},
        {file + ">main\", HelpContents", "index.htm"},
        {file + "\", HelpTopic, 7", "Pages/prices.htm"},
        {file + "\", HelpTopic, 8", ""},
        {file + "\", HelpKeyword, \"cash & cards\"", "Pages/prices.htm"},
        {file + "\", HelpKeyword, \"All prices\"", "index.htm"},   // the title of a page is no keyword
        {file + "::/pages/Prices.htm#end\", HelpContents", "Pages/prices.htm#end"},
        {file + "::/missing.htm\", HelpContents", ""},
        {file + "::/../evil.htm\", HelpContents", ""},
        {"missing.chm\", HelpContents", ""},
    };
    std::string functions;
    for (size_t i = 0; i < std::size(cases); ++i)
        functions += "public function string Test" + std::to_string(i) + " ()\n return String(ShowHelp(\"" +
                     cases[i].arguments + "))\nend function\n";
    Application application(
        {{"test.sra", "global type test from Application\nend type\nevent Open ()\n Open(main)\nend event\n"},
         {"main.srw",
          "global type main from Window\nend type\ntype pay from PushButton within main\nend type\n"
          "public function string Popups ()\n return String(ShowPopupHelp(\"" +
              file + "::/texts.txt\", pay, 7)) + String(ShowPopupHelp(\"" + file +
              "::/texts.txt\", pay, 9))\nend function\n" + functions}});
    application.run({[&] {
        for (size_t i = 0; i < std::size(cases); ++i) {
            EXPECT_EQ(application.call("main", "Test" + std::to_string(i)), cases[i].page.empty() ? "-1" : "1")
                << cases[i].arguments;
            if (cases[i].page.empty()) continue;
            EXPECT_EQ(opened(), cases[i].page) << cases[i].arguments;
        }
        // As the pages spell each other's names.
        for (const char* name : {"PAGES/Prices.HTM", "Pages/../Index.htm", "sign.gif"})
            EXPECT_TRUE(fs::exists(pages_ / name)) << name;
        for (const auto& each : fs::recursive_directory_iterator(folder_.path()))
            EXPECT_NE(each.path().filename(), "evil.htm");

        EXPECT_EQ(application.call("main", "Popups"), "1-1");
        EXPECT_EQ(Application::textOf(GetFocus()), "Press it to pay.\nOnly once.");
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    }});
}

}   // namespace
