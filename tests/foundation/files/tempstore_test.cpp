// Blocks in a temporary file.

#include "foundation/memory/tempstore.h"

#include <sys/stat.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "../file_fixture.h"

namespace {

class TempStore : public FileTest {
protected:
    TempStore() {
        setenv("TMPDIR", folder.path().c_str(), 1);
        store = kzfstg_begin(context, nullptr);
    }

    std::filesystem::path file() const {
        for (auto& entry : std::filesystem::directory_iterator(folder.path())) return entry;
        return {};
    }
    std::string get(uint32_t handle) const {
        auto* data = static_cast<char*>(kzfstg_get(store, handle));
        return data ? std::string(data, strnlen(data, 20)) : "(none)";
    }

    KZ_FILE_STORE* store;
};

}   // namespace

TEST_F(TempStore, GivesBackWhatWasStored) {
    ASSERT_TRUE(store);
    struct stat status;
    ASSERT_EQ(stat(file().c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);

    EXPECT_EQ(kzfstg_alloc(store, "123456789", 10), 1u);
    EXPECT_EQ(kzfstg_alloc(store, "1234567890123456789", 20), 15u);
    EXPECT_EQ(get(15), "1234567890123456789");
    EXPECT_EQ(get(1), "123456789");
    uint32_t empty = kzfstg_alloc(store, "", 0);
    EXPECT_NE(kzfstg_get(store, empty), nullptr);
    EXPECT_EQ(kzfstg_free(store, 1), 1);

    EXPECT_EQ(kzfstg_end(store), 1);
    EXPECT_TRUE(file().empty());
}

TEST_F(TempStore, AnswersNullForWhatIsNotThere) {
    uint32_t handle = kzfstg_alloc(store, "text", 5);
    for (uint32_t unknown : {0u, 2u, 5u, 9u, 10u, 0xFFFFFFFFu}) EXPECT_EQ(get(unknown), "(none)") << unknown;
    EXPECT_EQ(kzfstg_alloc(store, "", 0xFFFFFFF0), 0u);

    std::filesystem::resize_file(file(), 7);   // somebody cut it
    EXPECT_EQ(get(handle), "(none)");
    std::filesystem::remove(file());
    EXPECT_EQ(get(handle), "(none)");
    EXPECT_EQ(kzfstg_alloc(store, "text", 5), 0u);
    kzfstg_end(store);

    setenv("TMPDIR", in("none").c_str(), 1);
    EXPECT_EQ(kzfstg_begin(context, nullptr), nullptr);
}
