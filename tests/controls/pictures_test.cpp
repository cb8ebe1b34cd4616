// Pictures from files of every form, and an animation that is drawn step by step.

#include "controls/pictures/picture.h"

#include <filesystem>
#include <fstream>

#include "../drawing/canvas.h"
#include "control_fixture.h"
#include "tiny_pictures.h"
#include "toolkit/picture_files.h"

namespace {

// "ry" over "gb", with the older head.
const std::string bitmap = fromHex(
    "424d0000000000000000"
    "1a000000"
    "0c0000000200020001001800"
    "00ff00ff00000000"
    "0000ff00ffff0000");

class Pictures : public ControlTest {
protected:
    Pictures() : storage(kzstg_begin(0)), canvas(16, 8) {}
    // Pictures are loaded with this storage, so a test has to destroy its own before it ends.
    ~Pictures() override { kzstg_end(storage); }

    // The 4, 4 is the size to fill when flags lack picture_in_its_size; otherwise the picture
    // keeps its own. Only the pointer to the name is put in here, so the string behind it has to
    // outlive the result.
    OS_PICTURE_SOURCE source(const char* name, uint32_t flags = picture_in_its_size) const {
        return {storage, nullptr, canvas.context, name, nullptr, flags, 0, nullptr, 4, 4, nullptr};
    }
    OS_PICTURE* load(const std::string& bytes, uint32_t flags = picture_in_its_size) const {
        const OS_PICTURE_SOURCE from = source(nullptr, flags);
        return osImageCreateMemory(&from, bytes.data(), static_cast<uint32_t>(bytes.size()));
    }

    STG_CONTEXT* storage;
    Canvas canvas;
};

TEST_F(Pictures, AreFoundByNameWhateverTheirFormIs) {
    const std::string folder = testing::TempDir();
    // A width of 0 stands for a picture that is not found. The bitmap is recognised under a wrong
    // or unknown ending, as in c.gif and d.x, but the GIF content of e.x is not.
    const struct {
        const char* name;
        const std::string& content;
        int32_t width;
    } cases[] = {{"a.jpg", jpeg, 16}, {"b.GIF", gif, 4}, {"c.gif", bitmap, 2}, {"d.x", bitmap, 2}, {"e.x", gif, 0}};
    for (const auto& [name, content, width] : cases) {
        const std::string path = folder + name;
        // The temporary stream closes here, so the whole file is written before it is loaded.
        std::ofstream(path) << content;
        // Blanks behind the name must not keep the file from being found. A name of blanks alone,
        // further down, gives no picture.
        const std::string asked = path + "  ";
        const OS_PICTURE_SOURCE from = source(asked.c_str());
        OS_PICTURE* image = osImageCreate(&from);
        EXPECT_EQ(image ? image->width : 0, width) << name;
        osImageDestroy(image);
        std::filesystem::remove(path);
    }
    const OS_PICTURE_SOURCE blank = source("  ");
    EXPECT_EQ(osImageCreate(&blank), nullptr);
    // Drawing no picture is allowed and returns 0. The sum checks both calls at once.
    EXPECT_EQ(osImageDraw(nullptr, canvas.context, 0, 0) + osImagePrint(nullptr, canvas.context, 0, 0), 0);
}

TEST_F(Pictures, AreDrawnInTheirColoursAndSize) {
    OS_PICTURE* image = load(jpeg);
    ASSERT_TRUE(image);
    EXPECT_EQ(osImageDraw(image, canvas.context, 0, 0), 1);
    // Red is the lowest byte of a colour and blue the highest, so this looks for red on the left
    // and blue on the right. JPEG does not keep colours exactly, hence a limit of 240 instead of
    // 255.
    EXPECT_GT(canvas.at(2, 2) & 0xFF, 240u);
    EXPECT_GT(canvas.at(13, 7) >> 16, 240u);
    osImageDestroy(image);

    Canvas small(4, 4);
    // Without picture_in_its_size the 2 x 2 bitmap is stretched to 4 x 4, and each of its points
    // becomes a square of four.
    image = load(bitmap, 0);
    ASSERT_TRUE(image);
    EXPECT_EQ(osImagePrint(image, small.context, 0, 0), 1);
    EXPECT_EQ(small.text(), "rryy\nrryy\nggbb\nggbb\n");
    osImageDestroy(image);
    image = load(gif);
    ASSERT_TRUE(image);
    // The flag and the colour are set on the loaded picture and count from the next drawing on, so
    // it need not be loaded again.
    image->flags |= picture_has_transparent_color;
    image->transparentColor = RGB(255, 0, 0);   // on paper white shows through
    EXPECT_EQ(osImagePrint(image, canvas.context, 0, 0), 1);
    EXPECT_EQ(canvas.at(0, 0), 0xFFFFFFu);
    EXPECT_EQ(canvas.at(2, 0), 0x00FF00u);
    osImageDestroy(image);
    // The first 14 bytes are the file header, which a bitmap in memory does not have. The
    // picture's own head takes the next 12, and its points follow.
    const std::string older = bitmap.substr(14);   // its head as it stands in the file
    osPicturePrint(small.context, 0, 0, 2, 2, older.data() + 12,
                   reinterpret_cast<const BITMAPINFOHEADER*>(older.data()));
    // Only the upper left 2 x 2 points are new; the rest is still the stretched picture from
    // before.
    EXPECT_EQ(small.text(), "ryyy\ngbyy\nggbb\nggbb\n");
    image =
        load(bitmap, picture_has_transparent_color | picture_without_dib);   // black is none: nothing of it is there
    ASSERT_TRUE(image);
    image->transparentColor = RGB(255, 0, 0);
    // White is the ground here, so that points left out in the transparent colour can be told from
    // painted ones: they appear as dots.
    const HBRUSH white = CreateSolidBrush(0xFFFFFF);
    const RECT all{0, 0, 4, 4};
    FillRect(small.context, &all, white);
    DeleteObject(white);
    EXPECT_EQ(osImageDraw(image, small.context, 0, 0), 1);
    EXPECT_EQ(small.text(), "..yy\n..yy\nggbb\nggbb\n");
    // This picture was loaded with picture_without_dib, and printing it returns 0 although drawing
    // it worked.
    EXPECT_EQ(osImagePrint(image, small.context, 0, 0), 0);
    osImageDestroy(image);
}

TEST_F(Pictures, OfAWindowLackWhatLiesInFrontOfIt) {
    const auto open = [](uint32_t style, int32_t size = 4) {
        const HWND window =
            CreateWindowExA(0, "static", "", WS_POPUP | WS_VISIBLE | style, 20, 20, size, size, 0, 0, nullptr, nullptr);
        // Has the window paint itself now, as no message loop runs in this test.
        UpdateWindow(window);
        return window;
    };
    // Both windows lie at the same place, and the later one covers the earlier. A plain copy of
    // the screen would be black, so the white point below proves that the picture is of the
    // covered window.
    const HWND below = open(SS_WHITERECT), above = open(SS_BLACKRECT);
    const OS_PICTURE_SOURCE from = source(nullptr);
    OS_PICTURE* image = osImageCreateWindow(&from, below);
    ASSERT_TRUE(image);
    EXPECT_EQ(osImageDraw(image, canvas.context, 0, 0), 1);
    EXPECT_EQ(canvas.at(1, 1), 0xFFFFFFu);
    osImageDestroy(image);
    const HWND titled = open(SS_WHITERECT | WS_CAPTION, 90);
    image = osImageCreateWindow(&from, titled);
    ASSERT_TRUE(image);
    EXPECT_EQ(osImageDraw(image, canvas.context, 0, 0), 1);
    EXPECT_NE(canvas.at(1, 1), 0u) << "its title is there, too";
    osImageDestroy(image);
    DestroyWindow(titled);
    DestroyWindow(above);
    DestroyWindow(below);
}

// As coarse as paper with a fine pattern would be if one point of each square were taken.
TEST_F(Pictures, AreAveragedWhereTheyAreShownSmall) {
    constexpr int32_t size = 64;
    Canvas photograph(size, size, 0xFFFFFF), shown(4, 4);
    for (int32_t y = 0; y < size; ++y)
        for (int32_t x = y % 2; x < size; x += 2) SetPixel(photograph.context, x, y, 0);
    osPictureDraw(shown.context, photograph.bitmap, 0, 0, 4, 4);
    // Each shown point stands for 16 x 16 points, 128 black and 128 white, with an average of
    // about 0x80. If only one point of each square were taken, the result would be 0 or 255.
    for (int32_t at = 0; at < 4; ++at) EXPECT_NEAR(shown.at(at, at) & 0xFF, 0x80, 2) << at;
}

// Half of an inch, with 1,000 units for each: blue, with a red box in the upper left quarter.
std::string vectorPicture() {
    const HDC context = CreateMetaFile(nullptr);
    // The order matters: the smaller red box is painted over the blue one. Both start at 100, 200
    // and not at zero, so whoever shows the picture has to take its origin into account.
    for (const auto& [color, size] : {std::pair{0xFF0000u, 500}, {0x0000FFu, 250}}) {
        const HBRUSH brush = CreateSolidBrush(color);
        const RECT box{100, 200, 100 + size, 200 + size};
        FillRect(context, &box, brush);
        DeleteObject(brush);
    }
    const HMETAFILE metafile = CloseMetaFile(context);
    std::string bytes = fromHex("d7cdc69a00006400c8005802bc02e803000000000000");
    const size_t head = bytes.size();
    // The first call only asks for the size and the second one copies. The string has to grow in
    // between, and &bytes[head] is taken after that because growing may move its memory.
    bytes.resize(head + GetMetaFileBitsEx(metafile, 0, nullptr));
    GetMetaFileBitsEx(metafile, static_cast<uint32_t>(bytes.size() - head), &bytes[head]);
    DeleteMetaFile(metafile);
    return bytes;
}

TEST_F(Pictures, OfVectorsFillTheirPlaceAtAnySize) {
    const std::string bytes = vectorPicture(), path = testing::TempDir() + "vectors.WMF";
    const auto before = platform::drawing::countThings();
    std::ofstream(path) << bytes;
    const OS_PICTURE_SOURCE from = source(path.c_str());
    OS_PICTURE *file = osImageCreate(&from), *image = load(bytes, 0);
    // The file goes before the assertion, which would leave the test early and the file behind.
    std::filesystem::remove(path);
    ASSERT_TRUE(file && image);
    // Half an inch at 96 points for each inch is 48.
    EXPECT_EQ(file->width, 48);
    EXPECT_EQ(file->height, 48);
    {
        // The inner block ends the life of this canvas before the objects are counted below.
        const Canvas canvas(6, 5);
        EXPECT_EQ(osImageDraw(image, canvas.context, 1, 1), 0);   // 4 x 4
        // The 4 x 4 picture starts at 1, 1 and leaves the border untouched. Red fills its upper
        // left quarter, 2 x 2 points.
        EXPECT_EQ(canvas.text(), "......\n.rrbb.\n.rrbb.\n.bbbb.\n.bbbb.\n");
    }
    osImageDestroy(file);
    osImageDestroy(image);
    // Two bytes are missing at the end, which is enough to give no picture. The count that follows
    // shows that the failed attempt left no object behind either.
    EXPECT_FALSE(load(bytes.substr(0, bytes.size() - 2)));
    EXPECT_EQ(platform::drawing::countThings().objects, before.objects);
}

TEST_F(Pictures, StepThroughAnAnimation) {
    OS_PICTURE* image = load(gif, picture_in_its_size | picture_animated);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->header->colorsUsed, 8u);
    // Draws the current image into the window and reads its 4 x 2 points row by row, one letter
    // for each.
    const auto shown = [&] {
        osAnimatedPictureDraw(image, parent, 0, 0);
        const HDC context = GetDC(parent);
        std::string text;
        for (int32_t i = 0; i < 8; ++i) text += Canvas::letter(GetPixel(context, i % 4, i / 4));
        ReleaseDC(parent, context);
        return text;
    };
    std::string run = shown();
    int32_t delay = 0;
    // The timer tells how long the current image stays and returns false when no other follows.
    // The limit of 100 letters stops an animation that would never end; the expected run has 56.
    while (osAnimatedPictureTimer(image, &delay) && run.size() < 100) {
        osAnimatedPictureNext(image);
        run += " " + std::to_string(delay) + " " + shown();
    }
    // Two images take turns for two rounds, with delays of 50 and 70. After the last delay, one
    // more step leaves the second image standing.
    EXPECT_EQ(run, "rrggrrgg 50 rbggrrbg 70 rrggrrgg 50 rbggrrbg 70 rbggrrbg");
    osImageDestroy(image);
}

// A script that shows what its database holds hears by the answer that this is a letter or another kind of picture.
TEST_F(Pictures, OnlyADamagedPhotographIsToldOf) {
    for (const auto& [content, boxes] : {std::pair<std::string, size_t>("Dear Sir or Madam", 0),
                                         {"\x89PNG\r\n\x1A\n and more", 0},
                                         {jpeg.substr(0, 20), 1}}) {
        // Takes away the boxes of earlier steps, so that the count below belongs to this load
        // alone.
        testing_platform::takeBoxes();
        EXPECT_EQ(load(content), nullptr);
        EXPECT_EQ(testing_platform::takeBoxes().size(), boxes) << content;
    }
}

TEST_F(Pictures, DamagedFilesGiveWhatIsThereOrNothing) {
    const auto before = platform::drawing::countThings();
    for (const std::string& file : {jpeg, gif, bitmap})
        for (uint32_t i = 0; i < 3000; ++i) {
            // Every third round cuts the file to i / 3 bytes, modulo its size: round 9 keeps 3
            // bytes and round 0 none. The other rounds keep its full length.
            std::string damaged = file.substr(0, i % 3 ? file.size() : i / 3 % file.size());
            // Up to four bytes are overwritten, at places computed from i and k. Round 7 changes
            // two, to 217 and 218. Nothing is random, so a failure comes back in the same round.
            for (uint32_t k = 0; k < i % 5 && !damaged.empty(); ++k)
                damaged[(i * 7919 + k * 104729) % damaged.size()] = static_cast<char>(i * 31 + k);
            platform::PictureRows rows;
            platform::Gif images;
            std::string problem;
            if (&file != &bitmap) {
                platform::readJpeg(damaged.data(), damaged.size(), rows, problem);
                platform::readGif(damaged.data(), damaged.size(), true, images);
            }
            // Cleared in each round, so that palette is null unless a loader sets it.
            OS_PICTURE image{};
            // The second loader runs only if the first one gave nothing. What either of them made
            // belongs to the test, which deletes it here.
            if (osLoadPictureMemory(storage, nullptr, canvas.context, damaged.data(), &image,
                                    static_cast<uint32_t>(damaged.size())) ||
                osLoadGifMemory(storage, nullptr, canvas.context, damaged.data(), static_cast<uint32_t>(damaged.size()),
                                &image)) {
                DeleteObject(image.bitmap);
                if (image.palette) DeleteObject(image.palette);
            }
        }
    // Had a loader lost a bitmap or palette in one of the rounds, even one that failed, this count
    // would be higher than before.
    EXPECT_EQ(platform::drawing::countThings().objects, before.objects);
}

}   // namespace
