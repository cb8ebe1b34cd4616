// Borders of controls: styles, raised frames, shadows that follow their box, and pictures of check boxes.

#include "controls/look/control_look.h"

#include "control_fixture.h"
#include "toolkit/look.h"

namespace {

class LookTest : public ControlTest {
protected:
    LookTest() { KZC_SubClassMain3D(parent); }

    HWND bordered(const char* name, uint32_t style, uint32_t border, const RECT& place) {
        make(name, KZC_Style(style, border), place, KZC_StyleEx(0, border));
        KZC_SubClass3D(control, 1, border);
        return control;
    }
};

TEST(LookStyles, FollowTheBorder) {
    struct {
        uint32_t border, style, extended;
    } const rows[] = {
        {border_none, 0, 0},
        {border_shadow, WS_BORDER, 0},
        {border_line, WS_BORDER, 0},
        {border_sizing, WS_BORDER | WS_THICKFRAME, 0},
        {border_sunken, 0, WS_EX_CLIENTEDGE},
        {border_raised, 0, WS_EX_CLIENTEDGE},
        {7, WS_THICKFRAME, WS_EX_CLIENTEDGE},   // unknown: as they are
    };
    for (const auto& row : rows) {
        EXPECT_EQ(KZC_Style(WS_THICKFRAME, row.border), row.style) << row.border;
        EXPECT_EQ(KZC_StyleEx(row.border == 7 ? WS_EX_CLIENTEDGE : 0, row.border), row.extended) << row.border;
    }
    EXPECT_EQ(KZC_Style(WS_CAPTION, border_none), WS_CAPTION);
}

TEST_F(LookTest, WindowsShowNoFocusAtTheirEdge) {
    bordered("edit", 0, border_sunken, {10, 10, 60, 30});
    SetFocus(control);
    EXPECT_EQ(platform::edgeLookOf(control), platform::EdgeLook::focused);
    SetFocus(parent);   // as for a moment before its first control gets the keys
    EXPECT_EQ(platform::edgeLookOf(parent), platform::EdgeLook::usual);
}

TEST_F(LookTest, AShadowFollowsItsBox) {
    bordered("edit", 0, border_shadow, {10, 10, 60, 30});
    const uint32_t ground = pixelOf(COLOR_BTNFACE);
    EXPECT_EQ(pixelAt(62, 20), 0u);
    EXPECT_EQ(pixelAt(20, 32), 0u);
    EXPECT_EQ(pixelAt(12, 32), ground);   // it begins 4 pixels to the right

    MoveWindow(control, 100, 50, 50, 20, 1);
    EXPECT_EQ(pixelAt(62, 20), ground);
    EXPECT_EQ(pixelAt(152, 60), 0u);

    KZC_SetBorder(control, border_line);
    EXPECT_EQ(pixelAt(152, 60), ground);
    EXPECT_EQ(KZC_GetBorder(control), border_line);

    KZC_SetBorder(control, border_shadow);
    EXPECT_EQ(pixelAt(152, 60), 0u);
    DestroyWindow(control);
    EXPECT_EQ(pixelAt(152, 60), ground);
}

TEST_F(LookTest, TheBorderIsThatOfTheFirstCall) {
    const auto first = GetWindowLongA(make("edit", 0), GWL_WNDPROC);
    EXPECT_EQ(KZC_SubClass3D(control, 1, border_line), first);
    EXPECT_EQ(KZC_SubClass3D(control, 1, border_raised), first);
    EXPECT_EQ(KZC_GetBorder(control), border_line);
    EXPECT_EQ(KZC_SubClassMain3D(parent), KZC_SubClassMain3D(parent));
}

TEST_F(LookTest, ARaisedCheckBoxIsPaintedWhenItsStateChanges) {
    bordered("button", BS_AUTOCHECKBOX, border_raised, {10, 10, 100, 30});
    testing_platform::serveMessages();
    const auto paintings = [&](uint32_t check) {
        const auto seen = testing_platform::messagesOf(control, [&] { send(BM_SETCHECK, check); });
        return std::ranges::count(seen, WM_PAINT, &testing_platform::SeenMessage::message);
    };
    EXPECT_EQ(paintings(1), 1);
    EXPECT_EQ(paintings(1), 0);
}

TEST_F(LookTest, ControlsChooseTheirGroundOnlyWhereTheProgramDoesNot) {
    const HDC context = GetDC(parent);
    const auto ask = [&] { return static_cast<HBRUSH>(SendMessageA(parent, WM_CTLCOLORSTATIC, context, 0)); };
    EXPECT_EQ(ask(), GetSysColorBrush(COLOR_BTNFACE));
    const auto black = static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH));
    own = [=](uint32_t message, uintptr_t, intptr_t) { return message == WM_CTLCOLORSTATIC ? black : 0; };
    EXPECT_EQ(ask(), black);
    ReleaseDC(parent, context);
}

TEST(CheckPictures, HaveTheColoursOfTheirState) {
    const auto pixel = [](uint16_t type, uint16_t state, int32_t sunken, int32_t x, int32_t y) {
        const HBITMAP bitmap = GetCheckBitmap(0, type, state, 0, sunken);
        const HDC context = CreateCompatibleDC(0);
        const HGDIOBJ before = SelectObject(context, bitmap);
        const COLORREF color = GetPixel(context, x, y);
        SelectObject(context, before);
        DeleteDC(context);
        DeleteObject(bitmap);
        return color;
    };
    constexpr COLORREF clear = 0x000080;
    EXPECT_EQ(pixel(check_box_picture, 1, 1, 5, 9), GetSysColor(COLOR_WINDOWTEXT));   // the foot of the tick
    EXPECT_EQ(pixel(check_box_picture, 2, 1, 5, 9), GetSysColor(COLOR_BTNSHADOW));
    EXPECT_EQ(pixel(check_box_picture, 0, 1, 5, 9), GetSysColor(COLOR_WINDOW));
    EXPECT_EQ(pixel(check_box_picture, 0, 0, 6, 6), clear);
    EXPECT_EQ(pixel(check_box_picture, 1, 0, 6, 6), GetSysColor(COLOR_WINDOWTEXT));
    EXPECT_EQ(pixel(radio_button_picture, 1, 1, 0, 0), clear);
    EXPECT_EQ(GetCheckBitmap(0, 3, 0, 0, 1), 0u);
}

TEST(DialogsOfOthers, AskWhoOwnsThem) {
    static std::vector<int32_t> phases;
    phases.clear();
    const auto ask = [](int32_t phase, HWND owner) {
        phases.push_back(phase);
        return owner;
    };
    KZC_SetAppEnableModelessProc(ask);
    EXPECT_EQ(KZC_DialogBox(nullptr, 9999, 0, DefDlgProcA), -1);   // there is no such dialog
    KZC_SetAppEnableModelessProc(nullptr);
    EXPECT_EQ(phases, (std::vector<int32_t>{0, 1}));
}

}   // namespace
