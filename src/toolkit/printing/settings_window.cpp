#include "toolkit/printing/settings_window.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "toolkit/dialogs/own_state.h"
#include "toolkit/list_controls.h"
#include "toolkit/testing_screen.h"
#include "toolkit/user.h"
#include "toolkit/user/box_window.h"
#include "toolkit/window.h"

namespace platform::printing {

namespace {

constexpr uint16_t settings_dialog = 60020;
constexpr int32_t most_copies = 9999;
enum Control : int32_t { paper = 1136, orientation, color, sides, quality, copies = 1152 };

struct Field {
    int32_t control;
    int16_t DEVMODEA::*value;
};
constexpr Field fields[] = {{paper, &DEVMODEA::paperSize},
                            {orientation, &DEVMODEA::orientation},
                            {color, &DEVMODEA::color},
                            {sides, &DEVMODEA::duplex},
                            {quality, &DEVMODEA::printQuality}};

struct Choice {
    int32_t control;
    const char* text;
    int16_t value;
};
constexpr Choice choices[] = {{orientation, "Portrait", DMORIENT_PORTRAIT},
                              {orientation, "Landscape", DMORIENT_LANDSCAPE},
                              {color, "Colour", DMCOLOR_COLOR},
                              {color, "Black and white", DMCOLOR_MONOCHROME},
                              {sides, "No", DMDUP_SIMPLEX},
                              {sides, "Turned by the long edge", DMDUP_VERTICAL},
                              {sides, "Turned by the short edge", DMDUP_HORIZONTAL},
                              {quality, "High", DMRES_HIGH},
                              {quality, "Medium", DMRES_MEDIUM},
                              {quality, "Low", DMRES_LOW},
                              {quality, "Draft", DMRES_DRAFT}};
constexpr int16_t own_size = 0;   // a paper that has no number

class SettingsWindow {
public:
    SettingsWindow(const Device& device, const DEVMODEA& settings) : device_(device), settings_(settings) {}

    intptr_t handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t value);
    const DEVMODEA& settings() const { return settings_; }

private:
    void begin();
    void offer(const Choice& choice);
    void read();
    intptr_t ask(int32_t id, uint32_t message, intptr_t word = 0, intptr_t value = 0) const {
        return SendDlgItemMessageA(dialog_, id, message, static_cast<uintptr_t>(word), value);
    }

    const Device& device_;
    DEVMODEA settings_;
    HWND dialog_ = 0;
};

void SettingsWindow::offer(const Choice& choice) {
    const intptr_t index = ask(choice.control, CB_ADDSTRING, 0, reinterpret_cast<intptr_t>(choice.text));
    ask(choice.control, CB_SETITEMDATA, index, choice.value);
    const auto* field = std::ranges::find(fields, choice.control, &Field::control);
    if (index == 0 || settings_.*field->value == choice.value) ask(choice.control, CB_SETCURSEL, index);
}

void SettingsWindow::begin() {
    SetWindowTextA(dialog_, (device_.name + " – Settings").c_str());
    if (settings_.fields & DM_PAPERWIDTH) {
        settings_.paperSize = own_size;
        const std::string size =
            std::to_string(settings_.paperWidth / 10) + " × " + std::to_string(settings_.paperLength / 10) + " mm";
        offer({paper, size.c_str(), own_size});
    }
    for (const PaperSize& each : knownPapers()) offer({paper, each.name, each.number});
    const int16_t dots = settings_.printQuality > 0 ? settings_.printQuality : settings_.yResolution;
    offer({quality, (std::to_string(dots) + " dots per inch").c_str(), dots});
    for (const Choice& each : choices) offer(each);
    SetDlgItemTextA(dialog_, copies, std::to_string(settings_.copies).c_str());
}

void SettingsWindow::read() {
    for (const Field& field : fields)
        settings_.*field.value =
            static_cast<int16_t>(ask(field.control, CB_GETITEMDATA, ask(field.control, CB_GETCURSEL)));
    if (settings_.paperSize != own_size) {
        settings_.paperWidth = settings_.paperLength = 0;
        settings_.fields &= ~(DM_PAPERWIDTH | DM_PAPERLENGTH);
    }
    char text[8] = "";
    GetDlgItemTextA(dialog_, copies, text, sizeof text);
    settings_.copies = static_cast<int16_t>(std::clamp(std::atoi(text), 1, most_copies));
}

intptr_t SettingsWindow::handle(HWND dialog, uint32_t message, uintptr_t word, intptr_t) {
    if (message == WM_INITDIALOG) {
        dialog_ = dialog;
        begin();
        return 1;
    }
    const int32_t id = lowHalf(static_cast<intptr_t>(word));
    if (message != WM_COMMAND || (id != IDOK && id != IDCANCEL)) return 0;
    if (id == IDOK) read();
    return EndDialog(dialog, id);
}

struct Given {   // by a test, for the next dialog
    int16_t paperSize, quality;
};
std::optional<Given> given_settings;

}   // namespace

bool changeSettings(HWND owner, const Device& device, DEVMODEA& settings) {
    if (const std::optional<Given> given = std::exchange(given_settings, std::nullopt)) {
        if (!given->paperSize) return false;
        settings.paperSize = given->paperSize;
        settings.printQuality = given->quality;
        return true;
    }
    if (!canShowBoxes()) return false;
    const auto window = std::make_unique<SettingsWindow>(device, settings);
    if (dialogs::runDialog(settings_dialog, owner, *window) != IDOK) return false;
    settings = window->settings();
    return true;
}

}   // namespace platform::printing

void testing_platform::answerPrinterSettings(int16_t paperSize, int16_t quality) {
    platform::printing::given_settings = {paperSize, quality};
}
