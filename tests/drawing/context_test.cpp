// Contexts, their units and clip regions; regions; who keeps an object.

#include "canvas.h"
#include "toolkit/window.h"

namespace {

using platform::drawing::countThings;

// Draws into small memory canvases, or sets up contexts and regions, and checks the pixels read
// back or what the calls return. The tests share nothing but the stock objects and the counts of
// contexts and objects. Within a test the order of calls matters: selected objects, saved states,
// units and clip regions stay in the context and decide what later lines see. Pixels are read
// through the same context, so a clip region also limits what can be read.
constexpr COLORREF red = 0x0000FF;

TEST(Objects, StayWhileTheyAreSelected) {
    // Counted before the canvas exists and again after its block, so that the destructor's work is
    // included.
    const auto before = countThings();
    {
        Canvas canvas(4, 4);
        const HPEN pen = CreatePen(PS_SOLID, 1, red);
        const HGDIOBJ old = SelectObject(canvas.context, pen);
        EXPECT_EQ(old, GetStockObject(BLACK_PEN));
        // The pen is still selected, so deleting it must not take effect yet: the line drawn next
        // has to come out red.
        DeleteObject(pen);
        MoveToEx(canvas.context, 0, 0, nullptr);
        LineTo(canvas.context, 4, 0);
        EXPECT_EQ(canvas.at(1, 0), red);
        // Selecting the old pen releases the last hold on the deleted one, so the same handle
        // can't be selected a second time.
        EXPECT_EQ(SelectObject(canvas.context, old), pen);
        EXPECT_EQ(SelectObject(canvas.context, pen), 0u);   // gone now
        // A selected bitmap isn't deleted at all: the call returns 0 and the pixels stay. The
        // canvas deletes it later, after putting the former bitmap back.
        EXPECT_EQ(DeleteObject(canvas.bitmap), 0);
        EXPECT_EQ(canvas.at(1, 0), red);

        const HBRUSH saved = CreateSolidBrush(red);
        SelectObject(canvas.context, saved);
        // From here the brush is held by the saved state too. With another brush selected and this
        // one deleted, only that state keeps it alive until RestoreDC brings it back for PatBlt.
        SaveDC(canvas.context);
        SelectObject(canvas.context, GetStockObject(WHITE_BRUSH));
        DeleteObject(saved);
        EXPECT_EQ(RestoreDC(canvas.context, -1), 1);
        PatBlt(canvas.context, 0, 0, 4, 4, PATCOPY);
        EXPECT_EQ(canvas.at(3, 3), red);
    }
    const auto after = countThings();
    EXPECT_EQ(after.contexts, before.contexts);
    EXPECT_EQ(after.objects, before.objects);
    // Deleting a stock object reports success but does nothing: GetObjectA, which gives the size
    // needed when it has no buffer, still knows the pen.
    EXPECT_EQ(DeleteObject(GetStockObject(BLACK_PEN)), 1);
    EXPECT_EQ(GetObjectA(GetStockObject(BLACK_PEN), 0, nullptr), static_cast<int32_t>(sizeof(LOGPEN)));
}

TEST(Contexts, RestoreAllThatTheySaved) {
    Canvas canvas(10, 10);
    SetTextColor(canvas.context, red);
    IntersectClipRect(canvas.context, 0, 0, 5, 5);
    // SaveDC returns the depth of the stack, here 1 and then 2. Restoring level 3 fails because it
    // was never saved. Restoring level 1 drops level 2 as well, so the last RestoreDC finds
    // nothing left and returns 0.
    EXPECT_EQ(SaveDC(canvas.context), 1);
    SetTextColor(canvas.context, 0);
    SetMapMode(canvas.context, MM_HIENGLISH);
    SelectClipRgn(canvas.context, 0);
    EXPECT_EQ(SaveDC(canvas.context), 2);
    EXPECT_EQ(RestoreDC(canvas.context, 3), 0);
    EXPECT_EQ(RestoreDC(canvas.context, 1), 1);
    EXPECT_EQ(GetTextColor(canvas.context), red);
    // SetMapMode returns the mode before, so MM_TEXT as the result shows that MM_HIENGLISH was
    // undone.
    EXPECT_EQ(SetMapMode(canvas.context, MM_TEXT), MM_TEXT);
    RECT box;
    EXPECT_EQ(GetClipBox(canvas.context, &box), SIMPLEREGION);
    EXPECT_EQ(box, (RECT{0, 0, 5, 5}));
    EXPECT_EQ(RestoreDC(canvas.context, -1), 0);
}

TEST(SystemColors, AreBrushesByTheirNumber) {
    Canvas canvas(2, 1);
    const HBRUSH brush = GetSysColorBrush(COLOR_HIGHLIGHT);
    const HGDIOBJ before = SelectObject(canvas.context, brush);
    EXPECT_NE(before, 0u);
    PatBlt(canvas.context, 0, 0, 1, 1, PATCOPY);
    EXPECT_EQ(SelectObject(canvas.context, before), brush);
    EXPECT_EQ(canvas.at(0, 0), GetSysColor(COLOR_HIGHLIGHT));
    const RECT rest{1, 0, 2, 1};
    // FillRect also takes a system colour's number plus one in place of a brush handle. The one is
    // added so that colour 0 differs from no brush.
    FillRect(canvas.context, &rest, COLOR_HIGHLIGHT + 1);
    EXPECT_EQ(canvas.at(1, 0), GetSysColor(COLOR_HIGHLIGHT));
}

TEST(Edges, AreFlat) {
    // Marks places where the edge paints nothing and the red of the canvas has to remain.
    constexpr int32_t ground = -1;
    struct Case {
        uint32_t edge, flags;
        int32_t outer, inner;
    };
    constexpr Case cases[] = {
        {EDGE_RAISED, BF_SOFT, COLOR_BTNSHADOW, COLOR_BTNFACE},
        {EDGE_SUNKEN, 0, COLOR_BTNSHADOW, COLOR_WINDOW},
        {EDGE_ETCHED, 0, COLOR_3DLIGHT, ground},
        {EDGE_BUMP, 0, COLOR_3DLIGHT, ground},
        {EDGE_BUMP, BF_FLAT, COLOR_BTNSHADOW, COLOR_BTNFACE},
        {EDGE_SUNKEN, BF_MONO, COLOR_WINDOWFRAME, COLOR_WINDOW},
    };
    for (const Case& each : cases) {
        Canvas canvas(9, 9, red);
        RECT box{0, 0, 9, 9};
        DrawEdge(canvas.context, &box, each.edge, each.flags | BF_RECT | BF_ADJUST);
        // BF_ADJUST takes the width of the edge off the box: two pixels on each side turn 0..9
        // into 2..7.
        EXPECT_EQ(box, (RECT{2, 2, 7, 7}));
        // Colours from one side to the other: outer line, inner line, middle, inner, outer. They
        // are checked down column 4 and along row 4, so all four sides are covered.
        const int32_t colors[] = {each.outer, each.inner, ground, each.inner, each.outer};
        constexpr int32_t places[] = {0, 1, 4, 7, 8};
        for (int32_t i = 0; i < 5; ++i) {
            const COLORREF expected = colors[i] == ground ? red : GetSysColor(colors[i]);
            EXPECT_EQ(canvas.at(4, places[i]), expected) << each.edge << ", " << i;
            EXPECT_EQ(canvas.at(places[i], 4), expected) << each.edge << ", " << i;
        }
    }
    Canvas canvas(5, 5, red);
    RECT box{0, 0, 5, 5};
    // One line on one side: the box loses only its bottom row, and the right column stays red.
    DrawEdge(canvas.context, &box, BDR_SUNKENINNER, BF_BOTTOM | BF_ADJUST);
    EXPECT_EQ(box, (RECT{0, 0, 5, 4}));
    EXPECT_EQ(canvas.at(4, 0), red);
    EXPECT_EQ(canvas.at(2, 4), GetSysColor(COLOR_3DLIGHT));
    // The line around what has the focus is white on a selection, and gone when it is drawn again.
    const RECT all{0, 0, 5, 5};
    FillRect(canvas.context, &all, GetSysColorBrush(COLOR_HIGHLIGHT));
    // The order of the two colours counts: the first call draws the line and the second, on the
    // same pixels, takes it away.
    for (const int32_t expected : {COLOR_WINDOW, COLOR_HIGHLIGHT}) {
        DrawFocusRect(canvas.context, &all);
        for (int32_t x = 0; x < 5; ++x) EXPECT_EQ(canvas.at(x, 0), GetSysColor(expected));
    }
}

TEST(Units, LeadToPixelsAndBack) {
    struct Case {
        int32_t mode;
        POINT logical, pixel;
    };
    // At 96 pixels to the inch, 1000 units of MM_HIENGLISH are 96 pixels, 254 tenths of a
    // millimetre are 96, and 720 twips are 48. In these three modes y grows upwards, so a negative
    // y lies below the origin and gives a positive pixel.
    constexpr Case cases[] = {
        {MM_TEXT, {7, 9}, {7, 9}},
        {MM_HIENGLISH, {1000, -500}, {96, 48}},
        {MM_LOMETRIC, {254, -254}, {96, 96}},
        {MM_TWIPS, {720, -1440}, {48, 96}},
    };
    const HDC context = CreateCompatibleDC(0);
    for (const Case& each : cases) {
        SetMapMode(context, each.mode);
        POINT point = each.logical;
        LPtoDP(context, &point, 1);
        EXPECT_EQ(point, each.pixel) << each.mode;
        DPtoLP(context, &point, 1);
        EXPECT_EQ(point, each.logical) << each.mode;
    }
    // The mode has to come first, since extents can't be changed in the fixed modes. The second
    // corner gives (300 - 100) * 50 / 200 + 10 = 60 and (200 - 100) * 50 / 100 + 20 = 70.
    SetMapMode(context, MM_ANISOTROPIC);
    SetWindowOrgEx(context, 100, 100, nullptr);
    SetWindowExtEx(context, 200, 100, nullptr);
    SetViewportOrgEx(context, 10, 20, nullptr);
    SetViewportExtEx(context, 50, 50, nullptr);
    POINT corners[] = {{100, 100}, {300, 200}, {INT32_MAX, INT32_MIN}};
    LPtoDP(context, corners, 3);
    EXPECT_EQ(corners[0], (POINT{10, 20}));
    EXPECT_EQ(corners[1], (POINT{60, 70}));
    // INT32_MIN - 100 doesn't fit in 32 bits. The results must stay far out on their own side and
    // not wrap round to the other.
    EXPECT_GT(corners[2].x, 1000000);
    EXPECT_LT(corners[2].y, -1000000);
    DeleteDC(context);
}

TEST(ClipRegions, LetOnlyTheirPixelsThrough) {
    Canvas canvas(8, 4);
    const HRGN round = CreateEllipticRgn(0, 0, 8, 4);
    EXPECT_EQ(SelectClipRgn(canvas.context, round), COMPLEXREGION);
    // The context has its own copy of the region, so the clip outlives the handle.
    DeleteObject(round);
    ExcludeClipRect(canvas.context, 3, 0, 5, 4);
    PatBlt(canvas.context, 0, 0, 8, 4, BLACKNESS);
    // Outside the clip region GetPixel gives 0xFFFFFFFF, not the colour there. That is why the
    // clip is taken off, between SaveDC and RestoreDC, before text() reads the canvas.
    EXPECT_EQ(canvas.at(3, 1), 0xFFFFFFFF);
    SaveDC(canvas.context);
    SelectClipRgn(canvas.context, 0);
    EXPECT_EQ(canvas.text(),
              ".##..##.\n"
              "###..###\n"
              "###..###\n"
              ".##..##.\n");
    RestoreDC(canvas.context, -1);
    // Columns 3 and 4 are just those excluded above, so nothing is left.
    EXPECT_EQ(IntersectClipRect(canvas.context, 3, 0, 5, 4), NULLREGION);
}

TEST(Regions, AreCombined) {
    struct Case {
        int32_t mode, kind;
        RECT box;
        bool left, middle, right;
    };
    // The points tested are x = 2, in the first region only, x = 7, in both, and x = 12, in the
    // second only. RGN_XOR leaves two separate parts, 0..5 and 10..15, so its kind is complex
    // though its box is one rectangle.
    constexpr Case cases[] = {
        {RGN_AND, SIMPLEREGION, {5, 0, 10, 10}, false, true, false},
        {RGN_OR, SIMPLEREGION, {0, 0, 15, 10}, true, true, true},
        {RGN_XOR, COMPLEXREGION, {0, 0, 15, 10}, true, false, true},
        {RGN_DIFF, SIMPLEREGION, {0, 0, 5, 10}, true, false, false},
        {RGN_COPY, SIMPLEREGION, {0, 0, 10, 10}, true, true, false},
    };
    // The corners of the first region are given in reverse and have to be put in order: it covers
    // 0..10 both ways.
    const HRGN first = CreateRectRgn(10, 10, 0, 0), second = CreateRectRgn(5, 0, 15, 10),
               result = CreateRectRgn(0, 0, 0, 0);
    for (const Case& each : cases) {
        EXPECT_EQ(CombineRgn(result, first, second, each.mode), each.kind) << each.mode;
        RECT box;
        GetRgnBox(result, &box);
        EXPECT_EQ(box, each.box) << each.mode;
        EXPECT_EQ(PtInRegion(result, 2, 5), each.left) << each.mode;
        EXPECT_EQ(PtInRegion(result, 7, 5), each.middle) << each.mode;
        EXPECT_EQ(PtInRegion(result, 12, 5), each.right) << each.mode;
    }
    EXPECT_EQ(CombineRgn(result, first, first, RGN_XOR), NULLREGION);
    // A rectangle without width is empty whatever its height, and equal to any other empty region.
    const HRGN empty = CreateRectRgn(3, 3, 3, 9);
    EXPECT_TRUE(EqualRgn(result, empty));
    EXPECT_EQ(CombineRgn(result, empty, second, RGN_OR), SIMPLEREGION);
    EXPECT_TRUE(EqualRgn(result, second));
    for (const HRGN region : {first, second, result, empty}) DeleteObject(region);
}

TEST(Regions, HaveAFrameAllAround) {
    Canvas canvas(9, 6);
    // Cutting the upper right corner makes an L. Its frame has to follow the step inside, along
    // column 3 and row 2, and not the bounding box.
    const HRGN region = CreateRectRgn(0, 0, 9, 6), hole = CreateRectRgn(4, 0, 9, 2);
    CombineRgn(region, region, hole, RGN_DIFF);
    FrameRgn(canvas.context, region, GetStockObject(BLACK_BRUSH), 1, 1);
    EXPECT_EQ(canvas.text(),
              "####.....\n"
              "#..#.....\n"
              "#..######\n"
              "#.......#\n"
              "#.......#\n"
              "#########\n");
    DeleteObject(region);
    DeleteObject(hole);
}

}   // namespace
