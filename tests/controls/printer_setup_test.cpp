// The current printer is chosen in a dialog.

#include <deque>
#include <functional>
#include <thread>

#include "control_fixture.h"
#include "controls/printing/printers.h"
#include "toolkit/dialog.h"
#include "toolkit/user.h"

namespace {

// Chooses a printer through the setup dialog, reads the printers into buffers of different sizes
// and stores settings from two threads. The dialog keeps PRP_PrinterSetup from returning, so the
// choosing is done by the handler own, which must be in place before the call. What was chosen is
// read back afterwards as one text of name, driver and port.
TEST_F(ControlTest, ThePrinterSetupChoosesTheCurrentPrinter) {
    PRP_SetPrinterAsIs("Other,driver,port");
    std::string shown;
    bool isAnswered = false;
    own = [&](uint32_t message, uintptr_t, intptr_t value) -> intptr_t {
        // WM_ENTERIDLE can come again while the dialog waits, so isAnswered lets only the first
        // one through.
        if (message != WM_ENTERIDLE || std::exchange(isAnswered, true)) return 0;
        const auto dialog = static_cast<HWND>(value);
        const HWND list = GetDlgItem(dialog, 100);
        char text[300] = "";
        for (intptr_t i = 0; i < SendMessageA(list, LB_GETCOUNT, 0, 0); ++i) {
            SendMessageA(list, LB_GETTEXT, static_cast<uintptr_t>(i), reinterpret_cast<intptr_t>(text));
            if (std::string_view(text).starts_with("PDF")) {
                shown = text;
                SendMessageA(list, LB_SETCURSEL, static_cast<uintptr_t>(i), 0);
            }
        }
        SendMessageA(GetDlgItem(dialog, IDOK), BM_CLICK, 0, 0);
        return 0;
    };
    EXPECT_EQ(PRP_PrinterSetup(parent), 0);
    EXPECT_EQ(shown, "PDF on FILE:");
    char text[printer_text_size];
    PRP_GetPrinterAsIs(text);
    EXPECT_STREQ(text, "PDF,pdf,FILE:");
    PRP_SetPrinterAsIs("No such printer,driver,port");
    EXPECT_EQ(PRP_SetupPrinter(parent), -1);
}

TEST(Printers, AreListedAsFarAsThereIsRoom) {
    std::string all(static_cast<size_t>(PRP_GetPrintersLen()) + 1, 0);
    const int32_t count = PRP_GetPrinters(all.data(), static_cast<int32_t>(all.size()));
    all = all.c_str();
    ASSERT_GE(count, 1);
    // With a single printer there is no '\r' and find gives npos, which min turns into the whole
    // length.
    const size_t first = std::min(all.find('\r'), all.size());
    char room[300] = "?";
    // Room for the characters alone is not enough: the closing zero needs one more, or only an
    // empty text comes back.
    EXPECT_EQ(PRP_GetPrinters(room, static_cast<int32_t>(first)), 0);
    EXPECT_STREQ(room, "");
    EXPECT_EQ(PRP_GetPrinters(room, static_cast<int32_t>(first) + 1), 1);
    EXPECT_EQ(room, all.substr(0, first));
    EXPECT_EQ(PRP_GetPrinters(nullptr, 0), 0);
}

// Sessions of a server print at the same time.
TEST(Printers, LeaveSettingsAloneThatAnotherThreadReads) {
    const auto store = [](const char* device) {
        DEVMODEA mode{};
        mode.size = sizeof mode;
        std::snprintf(mode.deviceName, sizeof mode.deviceName, "%s", device);
        return PRP_SetDevMode(&mode);
    };
    // This pointer must stay readable after the other thread has replaced the setting for both.
    const DEVMODEA* read = store("first");
    std::thread([&] { EXPECT_STREQ(store("second")->deviceName, "second"); }).join();
    EXPECT_STREQ(read->deviceName, "first");
    EXPECT_STREQ(PRP_GetDevMode()->deviceName, "second");
    EXPECT_EQ(PRP_SetDevMode(nullptr), nullptr);
}

}   // namespace
