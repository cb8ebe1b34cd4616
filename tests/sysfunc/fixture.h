// Runs tables of short scripts and tells what they give.
//
//   expectResults({{"Mod(17, 5)", "2"}, {"string s = \"a\"\n return s + \"b\"", "ab"}});
//
// A script is an expression or the body of a function. Files lie in a folder of their own, which is the current one.

#pragma once

#include <fstream>
#include <iterator>
#include <vector>

#include "../compiler/fixture.h"
#include "platform/path.h"
#include "sessions/runtime_data.h"
#include "sysfunc/files.h"

class Functions : public ::testing::Test {
protected:
    struct Case {
        std::string script;
        std::string result;
    };

    Functions() { SetCurrentDirectoryA(folder_.path().c_str()); }

    void write(const std::string& name, const std::string& bytes) const {
        std::ofstream(folder_.path() + "/" + name, std::ios::binary) << bytes;
    }
    std::string read(const std::string& name) const {
        std::ifstream file(folder_.path() + "/" + name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    // `prepare` is called with the session before the scripts run.
    void expectResults(const std::vector<Case>& cases, void (*prepare)(obThis* session) = nullptr) const {
        std::string text = "global type n_test from NonVisualObject\n string Note\nend type\n";
        for (size_t i = 0; i < cases.size(); ++i) {
            const bool isBody = cases[i].script.find("return") != std::string::npos;
            text += "public function any Test" + std::to_string(i) + " ()\n" + (isBody ? "" : "return ") +
                    cases[i].script + "\nend function\n";
        }
        Compiled application({{"n_test.sru", text}});
        ASSERT_EQ(application.messages, "");
        FN_Init(application.session(), application.session()->heap, 0, 1);
        if (prepare) prepare(application.session());
        for (size_t i = 0; i < cases.size(); ++i)
            EXPECT_EQ(application.call("n_test", "Test" + std::to_string(i)), cases[i].result) << cases[i].script;
        FN_FileCloseAll(application.session());
        FN_Uninit(application.session());
    }

private:
    testing_platform::TemporaryFolder folder_;
};
