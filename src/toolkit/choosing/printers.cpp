// Choosing a printer, and which pages it prints how often.

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/global.h"
#include "platform/profile.h"
#include "platform/within_memory.h"
#include "toolkit/common_dialogs.h"
#include "toolkit/controls.h"
#include "toolkit/dialogs/own_state.h"
#include "toolkit/list_controls.h"
#include "toolkit/printing/settings_window.h"
#include "toolkit/testing_screen.h"
#include "toolkit/user.h"
#include "toolkit/user/box_window.h"
#include "toolkit/window.h"

using namespace platform;
using namespace platform::printing;

namespace {

constexpr uint16_t print_dialog = 60012;
// Also keeps the number within the int16_t that holds the copies in the settings.
constexpr int32_t most = 9999;   // copies
enum Control : int32_t {
    settings_button = 1025,
    to_file = 1040,
    collate,
    all_pages = 1056,
    selection,
    page_range,
    printers = 1139,
    first_page = 1152,
    last_page,
    copies
};

// The working copy of what the caller asked for: proposedBy() fills it, choose() may change it,
// and handOver() writes it back to the caller's record.
struct Choice {
    Device device;
    DEVMODEA settings;   // with the copies
    uint32_t flags;
    int32_t fromPage, toPage;
};

// Edits its own copy of the choice, so cancelling costs nothing: choose() takes the copy over only
// after OK. Printer, copies and pages stay in the controls until read() collects them;
// changeSettings() takes the printer and copies earlier, because the settings window needs them.
class PrintWindow {
public:
    PrintWindow(const PRINTDLGA& record, Choice choice)
        : choice_(std::move(choice)),
          firstPossible_(std::max<int32_t>(1, record.minPage)),
          lastPossible_(record.maxPage ? record.maxPage : 0xFFFF) {}

    intptr_t handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value);
    const Choice& choice() const { return choice_; }

private:
    void begin();
    void command(int32_t id, uint16_t what);
    void choosePrinter();
    void changeSettings();
    bool read();   // false when there are no such pages
    // Unchecks the other two as well, so exactly one of the three is on.
    void choosePages(int32_t chosen) const {
        for (const int32_t each : {all_pages, selection, page_range}) CheckDlgButton(dialog_, each, each == chosen);
    }
    void disable(std::initializer_list<int32_t> controls) const {
        for (const int32_t each : controls) EnableWindow(GetDlgItem(dialog_, each), 0);
    }
    // Zero is shown as an empty field, and number() turns an empty field back into 0.
    void write(int32_t id, int32_t number) const {
        SetDlgItemTextA(dialog_, id, number ? std::to_string(number).c_str() : "");
    }
    int32_t number(int32_t id) const {
        // Room for seven digits, which keeps the value well inside what atoi can return.
        char text[8] = "";
        GetDlgItemTextA(dialog_, id, text, sizeof text);
        return std::atoi(text);
    }

    Choice choice_;
    const int32_t firstPossible_, lastPossible_;
    // Listed once for the life of the window, because positions in the printer list are used as
    // indexes into it.
    const std::vector<Device> devices_ = listDevices();
    HWND dialog_ = 0;
    bool isReady_ = false;
};

void PrintWindow::begin() {
    for (const Device& each : devices_) {
        // choosePrinter() looks the device up by its position in the list, so the list has to keep
        // the order of devices_.
        const intptr_t index =
            SendDlgItemMessageA(dialog_, printers, CB_ADDSTRING, 0, reinterpret_cast<intptr_t>(each.name.c_str()));
        if (each.name == choice_.device.name)
            SendDlgItemMessageA(dialog_, printers, CB_SETCURSEL, static_cast<uintptr_t>(index), 0);
    }
    const uint32_t flags = choice_.flags;
    if (flags & PD_NOSELECTION) disable({selection});
    if (flags & PD_NOPAGENUMS) disable({page_range, first_page, last_page});
    // A page range goes before a selection, and either one counts only when the caller hasn't
    // ruled it out; otherwise all pages are chosen.
    choosePages(flags & PD_PAGENUMS && !(flags & PD_NOPAGENUMS)     ? page_range
                : flags & PD_SELECTION && !(flags & PD_NOSELECTION) ? selection
                                                                    : all_pages);
    write(first_page, choice_.fromPage);
    write(last_page, choice_.toPage);
    write(copies, choice_.settings.copies);
    CheckDlgButton(dialog_, collate, (flags & PD_COLLATE) != 0);
    CheckDlgButton(dialog_, to_file, (flags & PD_PRINTTOFILE) != 0);
    if (flags & PD_DISABLEPRINTTOFILE) disable({to_file});
    if (flags & PD_HIDEPRINTTOFILE) ShowWindow(GetDlgItem(dialog_, to_file), SW_HIDE);
    // Set last, because writing the page fields above can send EN_CHANGE, and command() would
    // answer that by switching to the page range.
    isReady_ = true;
}

void PrintWindow::choosePrinter() {
    const intptr_t index = SendDlgItemMessageA(dialog_, printers, CB_GETCURSEL, 0, 0);
    // The same printer keeps its settings, including those the person has changed. A new one
    // starts from its own defaults, copies included, so callers have to set the copies after this
    // call.
    if (index < 0 || devices_[static_cast<size_t>(index)].name == choice_.device.name) return;
    choice_.device = devices_[static_cast<size_t>(index)];
    choice_.settings = settingsOf(choice_.device, nullptr);
}

void PrintWindow::changeSettings() {
    choosePrinter();
    choice_.settings.copies = static_cast<int16_t>(std::clamp(number(copies), 1, most));
    // The namespace has to be named, or the call would find this method itself. The settings
    // window can change the copies too, so the field is brought up to date.
    if (printing::changeSettings(dialog_, choice_.device, choice_.settings)) write(copies, choice_.settings.copies);
}

bool PrintWindow::read() {
    choosePrinter();
    // An empty field gives 0 and becomes one copy.
    choice_.settings.copies = static_cast<int16_t>(std::clamp(number(copies), 1, most));
    const auto take = [&](int32_t id, uint32_t flag) {
        choice_.flags = IsDlgButtonChecked(dialog_, id) ? choice_.flags | flag : choice_.flags & ~flag;
    };
    take(collate, PD_COLLATE);
    take(to_file, PD_PRINTTOFILE);
    take(selection, PD_SELECTION);
    take(page_range, PD_PAGENUMS);
    // Without a page range the numbers from the record stay as they are and are not checked.
    if (!(choice_.flags & PD_PAGENUMS)) return true;
    choice_.fromPage = number(first_page);
    choice_.toPage = number(last_page);
    // With 5 in the first field and nothing in the last, the range is 5 to 5.
    if (!choice_.toPage) choice_.toPage = choice_.fromPage;   // a single one
    // A range such as 3 to 2 fails here. The choice has been partly updated by then, but the
    // dialog stays open and the next OK reads everything again.
    return choice_.fromPage >= firstPossible_ && choice_.fromPage <= choice_.toPage && choice_.toPage <= lastPossible_;
}

void PrintWindow::command(int32_t id, uint16_t what) {
    if (id == IDCANCEL) EndDialog(dialog_, id);
    if (id == settings_button) changeSettings();
    // Typing a page number switches to the page range, so the numbers aren't ignored.
    if ((id == first_page || id == last_page) && what == EN_CHANGE) choosePages(page_range);
    if (id != IDOK) return;
    if (read()) {
        EndDialog(dialog_, id);
        return;
    }
    const std::string text = "Please enter the first and the last page, from " + std::to_string(firstPossible_) +
                             " to " + std::to_string(lastPossible_) + ".";
    MessageBoxA(dialog_, text.c_str(), "Print", MB_OK | MB_ICONWARNING);
    SetFocus(GetDlgItem(dialog_, first_page));
}

intptr_t PrintWindow::handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t) {
    if (message == WM_INITDIALOG) {
        dialog_ = dialog;
        begin();
        return 1;
    }
    // Notifications sent before begin() has finished are left alone.
    if (message != WM_COMMAND || !isReady_) return 0;
    command(lowHalf(static_cast<intptr_t>(word)), highHalf(static_cast<intptr_t>(word)));
    return 1;
}

// ---- the caller's blocks ---------------------------------------------------------------------------------------------------

HGLOBAL written(HGLOBAL block, std::string_view bytes) {   // 0 without room
    const auto size = static_cast<uint32_t>(bytes.size());
    // Resizing may return another handle, so the caller has to store the result in place of the
    // old one. When resizing fails the old block still exists and stays in the record.
    const HGLOBAL result = block ? GlobalReAlloc(block, size, GMEM_MOVEABLE) : GlobalAlloc(GMEM_MOVEABLE, size);
    void* start = result ? GlobalLock(result) : nullptr;
    if (!start) return 0;
    std::memcpy(start, bytes.data(), bytes.size());
    GlobalUnlock(result);
    return result;
}

std::string profileValue(const char* section, const char* key) {
    char text[300];
    GetProfileStringA(section, key, "", text, sizeof text);
    return text;
}

Device usualDevice() {
    const std::string usual = profileValue("windows", "device");
    // The value begins with the printer's name, as in "Office,winspool,LPT1:", and the name ends
    // at the first comma. If no such printer is found, the first one listed is used.
    const auto device = findDevice(usual.substr(0, usual.find(',')).c_str());
    return device ? *device : listDevices().front();
}

Choice proposedBy(const PRINTDLGA& record) {
    const std::string modeBytes = bytesOf(record.mode), names = bytesOf(record.names);
    DEVMODEA mode{};
    // The caller's block may be missing or shorter than the structure, so only what is there is
    // copied and the rest stays zero.
    std::memcpy(&mode, modeBytes.data(), std::min(modeBytes.size(), sizeof mode));
    // The name comes from the caller and may fill its field without a NUL, yet it is read as a C
    // string below.
    mode.deviceName[sizeof mode.deviceName - 1] = '\0';
    DEVNAMES places{};
    std::memcpy(&places, names.data(), std::min(names.size(), sizeof places));

    // places.device is an offset from the start of the block and must fall inside it; an empty
    // block fails this test. The device named here goes first, then the one in the mode, then the
    // usual one.
    auto device = places.device < names.size() ? findDevice(names.c_str() + places.device) : std::nullopt;
    if (!device) device = findDevice(mode.deviceName);
    if (!device) device = usualDevice();
    const DEVMODEA settings = settingsOf(*device, &mode);
    // The device is moved from here, so its settings have to be worked out before.
    Choice choice{std::move(*device), settings, record.flags, record.fromPage, record.toPage};
    // A count of 0 in the record leaves the copies that came with the mode.
    if (record.copies) choice.settings.copies = static_cast<int16_t>(std::min<int32_t>(record.copies, most));
    return choice;
}

int32_t handOver(const Choice& choice, PRINTDLGA& record) {
    DEVMODEA settings = choice.settings;
    // Collating is kept as a flag while choosing, and is handed over both there and in the
    // settings.
    settings.collate = (choice.flags & PD_COLLATE) != 0;
    const HGLOBAL mode = written(record.mode, {reinterpret_cast<const char*>(&settings), sizeof settings});
    if (!mode) return 0;
    // Stored at once, because the old handle may no longer be valid even if the names fail below.
    record.mode = mode;

    const std::string& name = choice.device.name;
    const std::string value = profileValue("devices", name.c_str());   // the driver and its ports
    // From "winspool,LPT1:,15,45" the driver is "winspool" and the port "LPT1:", the part up to
    // the next comma. A missing entry leaves both empty. Printing to a file puts "FILE:" in place
    // of the port.
    const size_t comma = std::min(value.find(','), value.size());
    const std::string driver = value.substr(0, comma);
    std::string port = value.substr(std::min(comma + 1, value.size()));
    port = choice.flags & PD_PRINTTOFILE ? "FILE:" : port.substr(0, port.find(','));
    DEVNAMES places{};
    // Offsets count from the start of the block, and each text takes one more character for its
    // NUL. After a header of 8 bytes, "winspool" stands at 8, a device "Office" at 17 and the port
    // at 24.
    places.driver = sizeof places;
    places.device = static_cast<uint16_t>(places.driver + driver.size() + 1);
    places.output = static_cast<uint16_t>(places.device + name.size() + 1);
    places.isUsual = name == usualDevice().name;
    const HGLOBAL names = written(record.names, std::string(reinterpret_cast<const char*>(&places), sizeof places) +
                                                    driver + '\0' + name + '\0' + port + '\0');
    if (!names) return 0;
    record.names = names;

    // Flags, pages and copies change only after both blocks have been written.
    record.flags = choice.flags;
    record.fromPage = static_cast<uint16_t>(choice.fromPage);
    record.toPage = static_cast<uint16_t>(choice.toPage);
    record.copies = static_cast<uint16_t>(settings.copies);
    return 1;
}

struct Given {   // by a test, for the next dialog
    std::string device;
    int16_t copies;
};
std::optional<Given> given_printer;

bool choose(const PRINTDLGA& record, Choice& choice) {
    // The answer is used up even when no such printer exists, which then counts as cancelled.
    if (const std::optional<Given> given = std::exchange(given_printer, std::nullopt)) {
        const auto device = findDevice(given->device.c_str());
        if (!device) return false;
        // Settings belong to one printer, so they are kept only when the answer names the one
        // already proposed.
        if (device->name != choice.device.name) choice.settings = settingsOf(*device, nullptr);
        choice.device = *device;
        choice.settings.copies = given->copies;
        return true;
    }
    if (!canShowBoxes()) return false;
    const auto window = std::make_unique<PrintWindow>(record, choice);
    if (dialogs::runDialog(print_dialog, record.owner, *window) != IDOK) return false;
    choice = window->choice();
    return true;
}

}   // namespace

int32_t PrintDlgA(PRINTDLGA* dialog) {
    if (!dialog || dialog->size != sizeof *dialog) return refuse(ERROR_INVALID_PARAMETER);
    const bool isSilent = dialog->flags & PD_RETURNDEFAULT;
    // A silent call asks for the defaults, so it must not bring blocks of its own.
    if (isSilent && (dialog->mode || dialog->names)) return refuse(ERROR_INVALID_PARAMETER);
    return withinMemory(0, [&] {
        Choice choice = proposedBy(*dialog);
        // A silent call never reaches choose(), so a test's answer stays waiting for the next
        // dialog that does.
        return isSilent || choose(*dialog, choice) ? handOver(choice, *dialog) : 0;
    });
}

void testing_platform::answerPrintDialog(const std::string& device, int16_t copies) {
    given_printer = {device, copies};
}
