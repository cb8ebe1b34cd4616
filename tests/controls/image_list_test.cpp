// Lists of small pictures: what is drawn by each style, as text.

#include "controls/pictures/image_list.h"

#include "../drawing/canvas.h"
#include "control_fixture.h"

namespace {

// A COLORREF has red in its lowest byte and blue in its third, so 0x0000FF is red and 0x00FFFF
// yellow.
constexpr COLORREF red = 0x0000FF, green = 0x00FF00, blue = 0xFF0000, yellow = 0x00FFFF, white = 0xFFFFFF;

// Works on one masked list of 2 by 2 pictures. Pictures go in as rows of letters through `add` and
// come back as letters through `drawn`, so a test compares short texts instead of bitmaps.
class ImageList : public ControlTest {
protected:
    ~ImageList() override { KZImageList_Destroy(list); }

    // Pictures side by side, of letters as in `Canvas::text`; rows end in "/".
    static void paint(const Canvas& canvas, const char* rows) {
        int32_t x = 0, y = 0;
        for (; *rows; ++rows, ++x) {
            if (*rows == '/') {
                // The loop adds one before the next letter, which then stands at 0.
                x = -1;
                ++y;
                continue;
            }
            for (const COLORREF color : {red, green, blue, yellow, white, COLORREF{0}})
                if (Canvas::letter(color) == *rows) SetPixel(canvas.context, x, y, color);
        }
    }
    // A strip wider than a picture is cut into several: 6 pixels make three. The answer is the
    // index of the first, and pixels of the transparent colour, white unless told otherwise, go
    // into the mask.
    int32_t add(int32_t width, const char* rows, COLORREF transparent = white) const {
        const Canvas canvas(width, 2);
        paint(canvas, rows);
        return KZImageList_AddMasked(list, canvas.bitmap, transparent);
    }
    // The canvas is yellow beforehand, so "y" marks a pixel that drawing has left alone. The four
    // letters are the upper row and then the lower one.
    std::string drawn(int32_t index, uint32_t style, COLORREF back = CLR_DEFAULT, COLORREF front = CLR_DEFAULT) const {
        const Canvas canvas(2, 2, yellow);
        KZImageList_DrawEx(list, index, canvas.context, 0, 0, 0, 0, back, front, style);
        std::string text = canvas.text();
        text.erase(std::remove(text.begin(), text.end(), '\n'), text.end());
        return text;
    }

    KZ_BITMAPLIST* list = KZImageList_Create(2, 2, ILC_MASK, 1, 1);
};

TEST_F(ImageList, DrawsByStyle) {
    EXPECT_EQ(add(6, "r.gg.b/.rgg.b"), 0);   // corners, all, a half
    EXPECT_EQ(add(2, "#./.."), 3);
    EXPECT_EQ(KZImageList_SetOverlayImage(list, 3, 1), 1);
    // Picture 4 doesn't exist yet, as the strips above made 0 to 3, and an overlay number of 5 is
    // refused.
    EXPECT_EQ(KZImageList_SetOverlayImage(list, 4, 1), 0);
    EXPECT_EQ(KZImageList_SetOverlayImage(list, 3, 5), 0);
    // Overlay 1 is asked for by 1 in the bits from 8 up, and puts its one black pixel at the upper
    // left. ILD_BLEND50 gives every other pixel, like a chessboard, to the front colour; with
    // CLR_NONE those pixels are left out and the ground shows. ILD_IMAGE shows transparent pixels
    // as they are stored, in black.
    const struct {
        const char* expected;
        int32_t index;
        uint32_t style;
        COLORREF back = CLR_DEFAULT, front = CLR_DEFAULT;
    } cases[] = {
        {"ryyr", 0, ILD_NORMAL},
        {"gggg", 1, ILD_TRANSPARENT},
        {"rbbr", 0, ILD_NORMAL, blue},
        {"r##r", 0, ILD_IMAGE},
        {"#..#", 0, ILD_MASK | ILD_IMAGE},
        {"#yyr", 0, 1 << 8},
        {"#ggg", 1, ILD_TRANSPARENT | 1 << 8},
        {"bggb", 1, ILD_BLEND50, CLR_DEFAULT, blue},
        {"yggy", 1, ILD_BLEND50, CLR_DEFAULT, CLR_NONE},
    };
    for (const COLORREF ground : {CLR_NONE, white}) {   // what is stored below transparent pixels must not show
        KZImageList_SetBkColor(list, ground);
        for (const auto& [expected, index, style, back, front] : cases) {
            // On a white list these cases would show white instead of the yellow canvas. What
            // remains brings its own background, is drawn transparently, or leaves pixels out.
            if (ground == white && back == CLR_DEFAULT && !(style & ILD_TRANSPARENT) && front != CLR_NONE) continue;
            EXPECT_EQ(drawn(index, style, back, front), expected) << index << " " << style << " " << ground;
        }
    }
    EXPECT_EQ(drawn(0, ILD_NORMAL), "r..r");
}

TEST_F(ImageList, GrowsShrinksAndTakesIcons) {
    add(6, "rrggbb/rrggbb");
    EXPECT_EQ(KZImageList_Remove(list, 0), 1);
    // Two pictures are left, 0 and 1, so 2 is out of range and nothing is removed.
    EXPECT_EQ(KZImageList_Remove(list, 2), 0);
    EXPECT_EQ(drawn(0, 0) + drawn(1, 0), "ggggbbbb");
    add(2, "r./.r");
    const HICON icon = KZImageList_GetIcon(list, 2, ILD_TRANSPARENT);
    EXPECT_EQ(KZImageList_ReplaceIcon(list, -1, icon), 3);
    EXPECT_EQ(KZImageList_ReplaceIcon(list, 0, icon), 0);
    // The list holds copies of the icon's picture, so both entries can still be drawn when the
    // icon is gone.
    DestroyIcon(icon);
    EXPECT_EQ(drawn(3, 0) + drawn(0, 0), "ryyrryyr");
    // An index of -1 removes all pictures; drawing from the empty list then leaves the canvas
    // yellow.
    EXPECT_EQ(KZImageList_Remove(list, -1), 1);
    EXPECT_EQ(KZImageList_GetImageCount(list), 0);
    EXPECT_EQ(drawn(0, 0), "yyyy");
}

// A bitmap has room for 32767 pixels side by side.
TEST_F(ImageList, TakesMorePicturesThanStandInARow) {
    KZImageList_SetIconSize(list, 8192, 2);
    for (const char* rows : {"r./..", "g./..", "b./..", "r#/..", "g#/.."}) ASSERT_GE(add(8192, rows), 0);
    // Even the four that are left need 4 * 8192 = 32768 pixels, one more than a row can have. The
    // pictures behind the gap have to move up across rows.
    KZImageList_Remove(list, 1);
    KZImageList_SetBkColor(list, blue);
    EXPECT_EQ(drawn(0, 0) + drawn(1, 0) + drawn(2, 0) + drawn(3, 0), "rbbbbbbbr#bbg#bb");
    EXPECT_EQ(drawn(3, ILD_TRANSPARENT), "g#yy");
}

// All pictures are copied then: a window with 3,000 photographs opened after a minute.
TEST_F(ImageList, ALongListGrowsSeldom) {
    const HBITMAP picture = CreateBitmap(2, 2, 1, 32, nullptr);
    IMAGEINFO info{};
    int32_t bitmaps = 0;
    for (int32_t i = 0; i < 1000; ++i) {
        const HBITMAP before = info.images;
        KZImageList_Add(list, picture, 0);
        KZImageList_GetImageInfo(list, i, &info);
        // Another bitmap handle means that the list has moved its pictures. The first one counts
        // too, since the handle is null before. Growing by one picture at a time would give about
        // 1000 changes, doubling about ten.
        bitmaps += info.images != before;
    }
    EXPECT_EQ(KZImageList_GetImageCount(list), 1000);
    EXPECT_LT(bitmaps, 30);
    DeleteObject(picture);
}

TEST_F(ImageList, MergesAtAnyDistance) {
    add(4, "rrgg/rrgg");
    // The second picture lies one to the left and one below. Together they span x from -1 to 2 and
    // y from 0 to 3, so the result is 3 by 3, and where they overlap the second is on top.
    KZ_BITMAPLIST* merged = KZImageList_Merge(list, 0, list, 1, -1, 1);
    int32_t width = 0, height = 0;
    KZImageList_GetIconSize(merged, &width, &height);
    EXPECT_EQ(width * 10 + height, 33);
    const Canvas canvas(3, 3, yellow);
    KZImageList_Draw(merged, 0, canvas.context, 0, 0, ILD_TRANSPARENT);
    EXPECT_EQ(canvas.text(), "yrr\nggr\nggy\n");
    KZImageList_Destroy(merged);
}

TEST_F(ImageList, ADraggedPictureLeavesNothingBehind) {
    add(4, "r.bb/.rbb");
    const auto shown = [&] {
        const HDC context = GetDC(parent);
        std::string text;
        // Reads the upper left 4 by 4 pixels of the window itself, row by row: i = 6 is x 2, y 1.
        for (int32_t i = 0; i < 16; ++i) text += Canvas::letter(GetPixel(context, i % 4, i / 4));
        ReleaseDC(parent, context);
        return text;
    };
    const HDC context = GetDC(parent);
    const HBRUSH brush = CreateSolidBrush(green);
    const RECT all{0, 0, 10, 10};
    // A known ground, so that a pixel which isn't restored after the drag shows up as another
    // letter.
    FillRect(context, &all, brush);
    DeleteObject(brush);
    ReleaseDC(parent, context);
    ASSERT_EQ(KZImageList_BeginDrag(list, 0, 1, 1), 1);
    // The hot spot is (1, 1), so a pointer at (1, 1) puts the picture's corner at (0, 0).
    KZImageList_DragEnter(parent, 1, 1);
    EXPECT_EQ(shown(), "rggggrgggggggggg");
    KZImageList_DragMove(2, 2);   // they overlap
    EXPECT_EQ(shown(), "gggggrggggrggggg");
    // The second picture is joined to the dragged one, 1 to the right and 0 down from its corner.
    // That corner is at (1, 1), so the blue square covers x 2 to 3 and y 1 to 2, and with it one
    // red pixel.
    KZImageList_SetDragCursorImage(list, 1, 1, 0);
    EXPECT_EQ(shown(), "gggggrbbggbbgggg");
    KZImageList_DragLeave(parent);
    EXPECT_EQ(shown(), std::string(16, 'g'));
    KZImageList_EndDrag();
}

}   // namespace
