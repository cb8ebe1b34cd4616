// The directory against a simple model: thousands of names in random order, written, replaced and deleted, with all
// invariants checked again and again.

#include "fixture.h"

namespace {

using Model = std::map<std::string, std::string>;

class Tree : public LibraryTest {
protected:
    // Short and long names, so that nodes hold many or few.
    std::string someName() {
        std::string name = "w_" + std::to_string(random() % 5000);
        return name +
               std::string(random() % 20 == 0 ? random() % 900 : random() % 30, static_cast<char>('a' + random() % 26));
    }

    void step(LMI_LIBRARY* library, Model& model) {
        if (model.empty() || random() % 5 < growth) {
            const std::string name = someName(), content = contentOf(random() % 1200, random());
            ASSERT_EQ(writeEntry(library, name, content), "written") << name;
            model[name] = content;
            return;
        }
        auto victim = std::next(model.begin(), random() % model.size());
        std::string name = victim->first;
        ASSERT_EQ(LMI_DeleteEntry(library, name.data()), 0) << name;
        model.erase(victim);
    }

    void expectSame(LMI_LIBRARY* library, const Model& model) {
        ASSERT_EQ(faultsOf(library), "");
        std::vector<std::string> names = entryNames(library), expected;
        std::sort(names.begin(), names.end());
        for (const auto& [name, content] : model) expected.push_back(name);
        ASSERT_EQ(names, expected);
    }

    std::mt19937 random{1};
    uint32_t growth = 4;   // of five steps, so many write
};

TEST_F(Tree, HoldsWhatAModelHolds) {
    const std::string path = create("random.tmp");
    Model model;
    for (int round = 0; round < 40 && !HasFatalFailure(); ++round) {
        growth = round % 10 < 6 ? 4 : 1;
        LMI_LIBRARY* library = open(path, lmi_read_write);
        for (int i = 0; i < 200 && !HasFatalFailure(); ++i) step(library, model);
        expectSame(library, model);
        LMI_CloseLibrary(library);
    }
    LMI_LIBRARY* library = open(path, lmi_read);
    for (const auto& [name, content] : model) ASSERT_TRUE(readEntry(library, name) == content) << name;
    LMI_CloseLibrary(library);

    library = open(path, lmi_read_write);
    for (const auto& [name, content] : model) ASSERT_EQ(LMI_DeleteEntry(library, std::string(name).data()), 0);
    LMI_CloseLibrary(library);
    EXPECT_EQ(std::filesystem::file_size(path), 4096u);
}

uint32_t heightFrom(LMI_LIBRARY* file, uint32_t address) {
    if (!address) return 0;
    library::Node& node = file->directory.node(address);
    return 1 + std::max(heightFrom(file, node.child(library::Side::left)),
                        heightFrom(file, node.child(library::Side::right)));
}

// As a folder of sources comes, or in the opposite order.
TEST_F(Tree, StaysLowWhenNamesComeInTheirOrder) {
    for (bool rises : {true, false}) {
        LMI_LIBRARY* library = open(create(rises ? "rising.tmp" : "falling.tmp"), lmi_read_write);
        Model model;
        for (int i = 0; i < 1000; ++i) {
            const std::string name = std::to_string(rises ? 1000 + i : 2000 - i) + std::string(300, 'n');
            ASSERT_EQ(writeEntry(library, name, "content"), "written");
            model[name] = "content";
        }
        expectSame(library, model);
        EXPECT_LE(heightFrom(library, library->directory.rootAddress()), 20u);   // of more than 100 nodes
        LMI_CloseLibrary(library);
    }
}

}   // namespace
