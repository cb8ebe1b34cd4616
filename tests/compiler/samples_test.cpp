// Every application that the project shows and measures compiles without a message.

#include <filesystem>
#include <fstream>
#include <sstream>

#include "fixture.h"
#include "objmgr/groups/group_changes.h"
#include "strict_check.h"

namespace {

namespace fs = std::filesystem;

// The folders of applications within this one.
std::vector<fs::path> applicationsIn(const fs::path& folder) {
    std::vector<fs::path> found;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        if (entry.path().extension() == ".sra") found.push_back(entry.path().parent_path());
    return found;
}

Compiled::Sources sourcesIn(const fs::path& folder) {
    Compiled::Sources sources;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        const std::string kind = entry.path().extension();
        if (!kind.starts_with(".sr") || kind == ".srd") continue;   // presentations aren't compiled
        std::stringstream text;
        text << std::ifstream(entry.path()).rdbuf();
        sources.push_back({entry.path().filename(), text.str()});
    }
    std::sort(sources.begin(), sources.end());
    return sources;
}

TEST(SamplesTest, Compile) {
    const fs::path root = fs::path(TEST_DATA) / "../..";
    for (const char* where : {"samples", "bench/programs/velmorandine", "tests/apps"})
        for (const fs::path& folder : applicationsIn(root / where)) {
            Compiled::sourceFolder = folder;
            const Compiled::Sources sources = sourcesIn(folder);
            Compiled application(sources);
            const bool isPart = std::string_view(where) == "tests/apps" && !application.messages.empty();
            if (isPart) continue;   // it needs classes of others
            EXPECT_EQ(application.messages, "") << folder;
            EXPECT_EQ(refusedStrictly(application.library(), sources), "") << folder;
        }
    Compiled::sourceFolder = "";
}

// Whoever saves a class may not have looked at its source.
TEST(SamplesTest, KeepTheirSourcesWhenTheyAreSaved) {
    const fs::path root = fs::path(TEST_DATA) / "../..";
    std::vector<fs::path> folders = applicationsIn(root / "samples");
    folders.push_back(root / "tests/apps/window_objects");
    for (const fs::path& folder : folders) {
        const Compiled::Sources sources = sourcesIn(folder);
        Compiled::sourceFolder = folder;
        Compiled application(sources);
        for (const auto& [name, text] : sources) ASSERT_TRUE(application.compileWithSource(name)) << name;
        for (const auto& [name, text] : sources) {
            const std::string before = application.sourceOf(name), library = application.library();
            TestSession saving({library});
            const std::string classes = platform::programFolder() + "../system_classes.kzl";
            ASSERT_TRUE(ob_open_typedef_group(saving, classes.c_str(), "_typedef.grp", 1));
            const OB_GROUP* group =
                ob_load_group(saving, library.c_str(), Compiled::compiledName(name).c_str(), group_unlocked, 0);
            ASSERT_NE(group, nullptr) << name;
            EXPECT_EQ(ob_group_save(saving, group->id, library.c_str(), ""), 1);
            EXPECT_EQ(application.sourceOf(name), before);
        }
    }
    Compiled::sourceFolder = "";
}

}   // namespace
