// The dialog that chooses the current printer, and the printer's own settings.

#include <cstring>
#include <string>
#include <vector>

#include "controls/dialog_helpers.h"
#include "controls/printing/printers.h"
#include "platform/module.h"
#include "platform/resources.h"
#include "platform/within_memory.h"
#include "toolkit/dialog.h"
#include "toolkit/list_controls.h"
#include "toolkit/message.h"
#include "toolkit/presenter.h"
#include "toolkit/user.h"

namespace {

constexpr uint32_t printer_setup_dialog = 1001, text_on = 900;
constexpr int32_t printer_list = 100, setup_button = 101;

std::string on() {
    char text[20] = " on ";
    LoadStringA(text_on, text, sizeof text);
    return text;
}

// The printer's settings, as the person changes them. They count from then on.
int32_t changeSettings(HWND owner, const std::string& device) {
    HANDLE printer = 0;
    if (device.empty() || !OpenPrinterA(device.c_str(), &printer, nullptr)) return -1;
    const DEVMODEA* stored = PRP_GetDevMode();
    if (stored && std::strncmp(stored->deviceName, device.c_str(), sizeof stored->deviceName - 1) != 0)
        stored = PRP_SetDevMode(nullptr);
    const int32_t size = DocumentPropertiesA(owner, printer, device.c_str(), nullptr, nullptr, 0);
    std::vector<char> room(static_cast<size_t>(std::max<int32_t>(size, sizeof(DEVMODEA))));
    auto* settings = reinterpret_cast<DEVMODEA*>(room.data());
    const int32_t answer = DocumentPropertiesA(owner, printer, device.c_str(), settings, stored,
                                               DM_IN_PROMPT | DM_OUT_BUFFER | (stored ? DM_IN_BUFFER : 0));
    ClosePrinter(printer);
    if (answer != IDOK) return 0;
    PRP_SetDevMode(settings);
    return 1;
}

// "device", tab, "driver", tab, "port" of each printer
std::vector<std::string> printers() {
    std::string all(static_cast<size_t>(PRP_GetPrintersLen()) + 1, 0);
    PRP_GetPrinters(all.data(), static_cast<int32_t>(all.size()));
    std::vector<std::string> lines;
    for (const char* at = all.c_str(); *at;) {
        const size_t length = std::strcspn(at, "\r\n");
        lines.emplace_back(at, length);
        at += length + std::strspn(at + length, "\r\n");
    }
    return lines;
}

std::string entryOf(const std::string& printer) {
    return printer.substr(0, printer.find('\t')) + on() + printer.substr(printer.rfind('\t') + 1);
}

std::string chosen(HWND dialog) {   // the printer of the selected entry, or nothing
    const HWND list = GetDlgItem(dialog, printer_list);
    const intptr_t item = SendMessageA(list, LB_GETCURSEL, 0, 0);
    const std::vector<std::string> all = printers();
    return item >= 0 && static_cast<size_t>(item) < all.size() ? all[static_cast<size_t>(item)] : "";
}

void begin(HWND dialog) {
    shCenterWindow(dialog);
    const HWND list = GetDlgItem(dialog, printer_list);
    for (const std::string& printer : printers())
        SendMessageA(list, LB_ADDSTRING, 0, reinterpret_cast<intptr_t>(entryOf(printer).c_str()));
    shSetListHorzExt(nullptr, list);
    char current[printer_text_size] = "";
    PRP_GetPrinter(current);
    const int32_t item = shIsStringInListBox(list, entryOf(current).c_str(), 0, 0);
    if (item >= 0) SendMessageA(list, LB_SETCURSEL, static_cast<uintptr_t>(item), 0);
    SetFocus(list);
}

intptr_t answer(HWND dialog, uint32_t message, uintptr_t word) {
    if (message == WM_INITDIALOG) return begin(dialog), 0;   // it has set the focus
    if (message != WM_COMMAND) return 0;
    const std::string printer = chosen(dialog);
    switch (word & 0xFFFF) {
    case setup_button: changeSettings(dialog, printer.substr(0, printer.find('\t'))); return 1;
    case IDCANCEL: return EndDialog(dialog, 0);
    case IDOK: {
        const DEVMODEA* stored = PRP_GetDevMode();
        const std::string device = printer.substr(0, printer.find('\t'));
        if (!printer.empty()) PRP_SetPrinter(printer.c_str());
        if (stored && !printer.empty() &&
            std::strncmp(stored->deviceName, device.c_str(), sizeof stored->deviceName - 1) != 0)
            PRP_SetDevMode(nullptr);
        return EndDialog(dialog, IDOK);
    }
    default: return 0;
    }
}

}   // namespace

intptr_t PRP_PrtSetDlgProc(HWND dialog, uint32_t message, uintptr_t word, intptr_t) {
    return withinMemory(intptr_t{0}, [&] { return answer(dialog, message, word); });
}

int32_t PRP_PrinterSetup(HWND owner) {
    if (platform::presenting::isNobodyThere()) return -1;
    return withinMemory(0, [&] {
        DialogBoxParamA(GetModuleHandleA("rari80.dll"), platform::atomName(printer_setup_dialog), owner,
                        PRP_PrtSetDlgProc, 0);
        return 0;
    });
}

int32_t PRP_SetupPrinter(HWND owner) {
    return withinMemory(-1, [&] {
        char text[printer_text_size] = "";
        PRP_GetPrinter(text);
        return changeSettings(owner, std::string(text, std::strcspn(text, "\t")));
    });
}
