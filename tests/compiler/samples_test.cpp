// Every application that the project shows and measures compiles without a message.

#include <filesystem>
#include <fstream>
#include <sstream>

#include "fixture.h"

namespace {

namespace fs = std::filesystem;

Compiled::Sources sourcesIn(const fs::path& folder) {
    Compiled::Sources sources;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        if (!entry.path().extension().string().starts_with(".sr")) continue;
        std::stringstream text;
        text << std::ifstream(entry.path()).rdbuf();
        sources.push_back({entry.path().filename(), text.str()});
    }
    std::sort(sources.begin(), sources.end());
    return sources;
}

TEST(SamplesTest, Compile) {
    const fs::path root = fs::path(TEST_DATA) / "../..";
    for (const char* where : {"samples", "bench/programs/velmorandine"})
        for (const auto& folder : fs::directory_iterator(root / where)) {
            if (!folder.is_directory()) continue;
            EXPECT_EQ(Compiled(sourcesIn(folder)).messages, "") << folder.path().filename();
        }
}

}   // namespace
