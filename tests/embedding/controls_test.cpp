// Controls that hold documents: made, kept in all places there are, drawn and damaged.

#include "control_site.h"
#include "ole/application.h"
#include "ole/storages.h"
#include "sample_object.h"

namespace {

constexpr COLORREF red = 0x0000FF, green = 0x00FF00, blue = 0xFF0000;

// Starts the library before each test and ends it afterwards. Controls are locals of the test
// body, so they are destroyed before KZROI_Term runs.
class Controls : public Notes {
protected:
    Controls() { KZROI_Init(); }
    ~Controls() override { KZROI_Term(); }

    // The colour is set in the running note after the insertion, so the control has to follow a
    // change it didn't make itself.
    static void insertNote(const PlacedControl& control, COLORREF color) {
        const ROIINSERTCLASSINFO info{"Sample.Note"};
        ASSERT_EQ(KZROI_ControlInsertClass(control.get(), &info), 0);
        ASSERT_NE(Note::newest, nullptr);
        Note::newest->setColor(static_cast<int32_t>(color));
    }
};

TEST_F(Controls, ShowDocumentsAndKeepThemAsBytes) {
    std::string image;
    {
        // The block ends the control and its note, so that only the image is left for the second
        // half.
        const PlacedControl control;
        insertNote(control, green);
        EXPECT_TRUE(control.place->wasTold("ObjectReplaced"));
        EXPECT_EQ(Note::newest->host, "Orders");
        EXPECT_EQ(control.place->notices.back(), notice_view_change);
        EXPECT_EQ(control.color(), green);
        // Changes the document without a word to the control; the next drawing must show it all
        // the same.
        Note::newest->setColor(blue);
        EXPECT_EQ(control.color(), blue);
        image = control.image();
    }
    EXPECT_EQ(Note::count, 0);
    removeProgram();   // the picture needs no program
    const PlacedControl control;
    ASSERT_EQ(KZROI_ControlSetBinary(control.get(), image.data()), 0);
    EXPECT_EQ(control.color(), blue);
    // An image with length 0 and no bytes behind it is valid: it empties the control and is
    // reported as cleared.
    const uint32_t nothing = 0;
    EXPECT_EQ(KZROI_ControlSetBinary(control.get(), &nothing), 0);
    int32_t isThere = 1;
    EXPECT_EQ(KZROI_ControlHasBinary(control.get(), &isThere), 0);
    EXPECT_FALSE(isThere);
    EXPECT_TRUE(control.place->wasTold("ObjectCleared"));
}

TEST_F(Controls, KeepDocumentsInFilesAndStorages) {
    const std::string path = folder() + "/kept.ole", other = folder() + "/other.ole";
    const PlacedControl control;
    insertNote(control, green);
    // Without a storage the name is the path of a file; with one, as further down, it is the name
    // of a member in it.
    const ROISAVEASINFO toFile{nullptr, path.c_str()};
    ASSERT_EQ(KZROI_ControlSaveAs(control.get(), &toFile), 0);
    Note::newest->setColor(blue);
    // Saves to the place of the last SaveAs, so the file now holds blue, which the opening below
    // confirms.
    ASSERT_EQ(KZROI_ControlSave(control.get()), 0);   // there, from now on
    ASSERT_EQ(KZROI_ControlClear(control.get()), 0);
    EXPECT_EQ(control->documentName(), "");

    const ROIOPENINFO fromFile{path.c_str()};
    ASSERT_EQ(KZROI_ControlOpen(control.get(), &fromFile), 0);
    EXPECT_EQ(control->documentName(), path);
    EXPECT_EQ(control.color(), blue);
    ASSERT_EQ(KZROI_ControlOpen(control.get(), &fromFile), 0);   // once more, though it is open

    // A storage saves what lies in it, and takes it along.
    KZROISTORAGE* storage = nullptr;
    ASSERT_EQ(KZROI_StorageCreate(nullptr, &storage), 0);
    KZROI_STORAGE_OPENING opening;
    opening.name = other.c_str();
    ASSERT_EQ(KZROI_StorageOpen(storage, &opening), 0);
    const ROISAVEASINFO toMember{storage, "prices"};
    ASSERT_EQ(KZROI_ControlSaveAs(control.get(), &toMember), 0);
    // Activating brings the note to life, so Note::newest is the document of this control when its
    // colour changes.
    ROIACTIVATEINFO activation;
    activation.kind = activation_show;
    ASSERT_EQ(KZROI_ControlActivate(control.get(), &activation), 0);
    // Red exists only in the running note so far. Saving the storage under another name must fetch
    // it from there, while the first file keeps the blue that was saved before.
    Note::newest->setColor(red);
    const std::string third = folder() + "/third.ole";
    const KZROI_STORAGE_COPY copy{third.c_str()};
    ASSERT_EQ(KZROI_StorageSaveAs(storage, &copy), 0);
    // The object lived in this storage, so closing it empties the control.
    ASSERT_EQ(KZROI_StorageClose(storage), 0);
    EXPECT_FALSE(control->hasObject());
    for (const auto& [file, color] : {std::pair(other, blue), std::pair(third, red)}) {
        opening = {};
        opening.name = file.c_str();
        ASSERT_EQ(KZROI_StorageOpen(storage, &opening), 0);
        const ROIOPENINFO member{"prices", storage};
        ASSERT_EQ(KZROI_ControlOpen(control.get(), &member), 0) << file;
        EXPECT_EQ(control.color(), color) << file;
        // Empties the storage object, so the next round can open another file with it.
        ASSERT_EQ(KZROI_StorageClear(storage), 0);
    }
    KZROI_StorageDestroy(storage);
}

TEST_F(Controls, ReadLinkedFilesAnewAsTheirSettingSays) {
    constexpr int32_t automatic = 0, manual = 1;
    const std::u16string path = file("here.note", "255\n");
    const std::string name(path.begin(), path.end());
    for (const int32_t setting : {automatic, manual}) {
        // The round before left green in the file, so each one starts from red again.
        file("here.note", "255\n");
        std::string image;
        {
            const PlacedControl control;
            ROIINSERTINFO info;
            info.file = name.c_str();
            info.isLink = true;
            ASSERT_EQ(KZROI_ControlInsert(control.get(), &info), 0);
            image = control.image();
        }
        // The file changes while no control is open, so the image still holds the red picture.
        file("here.note", "65280\n");
        const PlacedControl control;
        // Set before the image is loaded, because the loading decides whether the file is read
        // anew: automatic then shows green, and manual keeps the stored red.
        EXPECT_EQ(KZROI_ControlSetLinkUpdateOptions(control.get(), setting), 0);
        ASSERT_EQ(KZROI_ControlSetBinary(control.get(), image.data()), 0);
        EXPECT_EQ(control.color(), setting == automatic ? green : red);
        uint32_t option = 0;
        EXPECT_EQ(control->link->GetUpdateOptions(&option), S_OK);
        EXPECT_EQ(option, setting == automatic ? OLEUPDATE_ALWAYS : OLEUPDATE_ONCALL);
    }
}

TEST_F(Controls, LoseNothingWhenTheNewObjectCantBeHad) {
    // A file that exists but is no compound storage, so opening it fails later than opening a
    // missing one.
    file("text.ole", "no storage");
    const PlacedControl control;
    insertNote(control, green);
    const std::string missing = folder() + "/missing.note", text = folder() + "/text.ole", unsaved = "/no/such/folder";
    ROIINSERTINFO insert;
    insert.file = missing.c_str();
    // In this test -1 stands for an error and 1 for a choice that was broken off.
    EXPECT_EQ(ole::numberOf(KZROI_ControlInsert(control.get(), &insert)), -1);
    insert.file = nullptr;   // asks the person, who isn't there
    EXPECT_EQ(ole::numberOf(KZROI_ControlInsert(control.get(), &insert)), 1);
    const ROIINSERTCLASSINFO unknown{"No.Such"};
    EXPECT_EQ(ole::numberOf(KZROI_ControlInsertClass(control.get(), &unknown)), -1);
    const ROIOPENINFO notThere{missing.c_str()}, noStorage{text.c_str()};
    EXPECT_EQ(ole::numberOf(KZROI_ControlOpen(control.get(), &notThere)), -1);
    EXPECT_EQ(ole::numberOf(KZROI_ControlOpen(control.get(), &noStorage)), -1);
    const ROISAVEASINFO nowhere{nullptr, unsaved.c_str()};
    // Only the sign is checked here, for the exact error depends on the file system.
    EXPECT_LT(KZROI_ControlSaveAs(control.get(), &nowhere), 0);
    EXPECT_EQ(control.color(), green);
    // The old note must still be connected, not just its picture kept: a new colour has to arrive,
    // and saving has to work.
    Note::newest->setColor(blue);
    EXPECT_EQ(KZROI_ControlSave(control.get()), 0);
    EXPECT_EQ(control.color(), blue);
    // A null control is answered with a status of its own and not followed.
    EXPECT_EQ(KZROI_ControlSetDisplayType(nullptr, 0), ole::status(ole::no_control));
}

// Each image is damaged in a few places, or cut. Nothing may crash, and what can't be read is an error that leaves an empty place.
TEST_F(Controls, RefuseDamagedImages) {
    std::string image;
    {
        const PlacedControl control;
        insertNote(control, green);
        image = control.image();
    }
    uint32_t random = 12345;
    // Repeats the same sequence in every run, so a failing round can be found again. The argument
    // must be above 0.
    const auto next = [&](size_t below) { return (random = random * 1664525 + 1013904223) / 65536 % below; };
    const PlacedControl control;
    int32_t refused = 0;
    for (int32_t round = 0; round < 3000; ++round) {
        std::string damaged = image;
        // Makes one to eight changes behind the length in the first 4 bytes. About half of them
        // fall within the first 600 bytes, so that the beginning is hit far more often than its
        // share of a long image.
        for (size_t changes = 1 + next(8); changes; --changes)
            damaged[4 + next(std::min<size_t>(damaged.size() - 4, next(2) ? 600 : 100000))] =
                static_cast<char>(next(256));
        // In about one round of four the length is made shorter than the data, which cuts the
        // image without moving a byte; otherwise it stays right.
        const auto size = static_cast<uint32_t>(next(4) ? damaged.size() - 4 : next(damaged.size() - 4));
        std::memcpy(damaged.data(), &size, sizeof size);
        // Damage may hit a byte that doesn't matter, so success is allowed, but then the drawing
        // must survive what was loaded.
        if (KZROI_ControlSetBinary(control.get(), damaged.data()) == 0) {
            control.color();
        } else {
            ++refused;
            EXPECT_FALSE(control->hasObject());
        }
    }
    // Guards the test itself: if hardly any image were refused, the damage would not be reaching
    // what is checked.
    EXPECT_GT(refused, 100);
    // The same control went through all 3000 rounds and must still load a whole image.
    ASSERT_EQ(KZROI_ControlSetBinary(control.get(), image.data()), 0);
    EXPECT_EQ(control.color(), green);
}

}   // namespace
