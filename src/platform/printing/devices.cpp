#include "platform/printing/devices.h"

#include <strings.h>

#include <algorithm>
#include <cstring>

#include "platform/handle_table.h"
#include "platform/screen.h"
#include "platform/within_memory.h"

namespace platform::printing {

namespace {

constexpr int32_t dots_per_inch = 600;
constexpr int32_t margin = dots_per_inch / 4;   // no printer reaches the edge of the paper
constexpr int32_t tenths_per_inch = 254;        // of a millimetre
constexpr char file_device[] = "PDF";
constexpr size_t compared = sizeof DEVMODEA::deviceName - 1;   // settings keep no more of a name

struct PaperSize {
    int16_t number, width, height;   // upright, in tenths of a millimetre
    const char* media;
};
constexpr PaperSize papers[] = {
    {DMPAPER_A4, 2100, 2970, "iso_a4_210x297mm"}, {DMPAPER_LETTER, 2159, 2794, "na_letter_8.5x11in"},
    {3, 2794, 4318, "na_ledger_11x17in"},         {DMPAPER_LEGAL, 2159, 3556, "na_legal_8.5x14in"},
    {7, 1842, 2667, "na_executive_7.25x10.5in"},  {DMPAPER_A3, 2970, 4200, "iso_a3_297x420mm"},
    {DMPAPER_A5, 1480, 2100, "iso_a5_148x210mm"}, {12, 2570, 3640, "jis_b4_257x364mm"},
    {13, 1820, 2570, "jis_b5_182x257mm"},         {20, 1048, 2413, "na_number-10_4.125x9.5in"},
    {27, 1100, 2200, "iso_dl_110x220mm"},         {28, 1620, 2290, "iso_c5_162x229mm"}};

const PaperSize& paperOf(const DEVMODEA& settings) {
    const auto* known = std::ranges::find(papers, settings.paperSize, &PaperSize::number);
    return known == std::end(papers) ? papers[0] : *known;
}

bool hasOwnSize(const DEVMODEA& settings) {
    return settings.paperWidth > 0 && settings.paperLength > 0;
}

std::string valueOf(const Device& device) {   // the driver and its port
    return device.queue.empty() ? "pdf,FILE:" : "cups,CUPS:";
}

struct OpenedPrinter : Object {
    explicit OpenedPrinter(Device device) : device(std::move(device)) {}
    const Device device;
};

}   // namespace

std::vector<Device> listDevices() {
    std::vector<Device> devices{{file_device, {}}};
    for (const Queue& queue : listQueues()) {
        std::string name = queue.name;
        std::ranges::replace(name, ',', '_');   // callers split at commas
        if (!strcasecmp(name.c_str(), file_device)) continue;
        devices.insert(queue.isUsual ? devices.begin() : devices.end(), {std::move(name), queue.name});
    }
    return devices;
}

std::optional<Device> findDevice(const char* name) {
    if (!name) return std::nullopt;
    if (!strcasecmp(name, file_device)) return Device{file_device, {}};
    const std::vector<Device> devices = listDevices();
    for (const size_t length : {std::string::npos, compared})
        for (const Device& device : devices)
            if (!strncasecmp(device.name.c_str(), name, length)) return device;
    return std::nullopt;
}

DEVMODEA settingsOf(const Device& device, const DEVMODEA* wanted) {
    DEVMODEA settings{};
    std::strncpy(settings.deviceName, device.name.c_str(), compared);
    settings.size = sizeof settings;
    settings.fields = DM_ORIENTATION | DM_PAPERSIZE | DM_COPIES | DM_PRINTQUALITY | DM_COLOR | DM_DUPLEX;
    settings.orientation = DMORIENT_PORTRAIT;
    settings.paperSize = DMPAPER_A4;
    settings.scale = 100;
    settings.copies = 1;
    settings.printQuality = settings.yResolution = dots_per_inch;
    settings.color = DMCOLOR_COLOR;
    settings.duplex = DMDUP_SIMPLEX;
    if (!wanted || strncasecmp(wanted->deviceName, device.name.c_str(), compared)) return settings;

    DEVMODEA given{};
    std::memcpy(&given, wanted, std::min<size_t>(wanted->size, sizeof given));
    const auto take = [&](uint32_t field, int16_t DEVMODEA::*value) {
        if (given.fields & field) settings.*value = given.*value;
    };
    take(DM_ORIENTATION, &DEVMODEA::orientation);
    take(DM_PAPERSIZE, &DEVMODEA::paperSize);
    take(DM_PAPERLENGTH, &DEVMODEA::paperLength);
    take(DM_PAPERWIDTH, &DEVMODEA::paperWidth);
    take(DM_COPIES, &DEVMODEA::copies);
    take(DM_PRINTQUALITY, &DEVMODEA::printQuality);
    take(DM_COLOR, &DEVMODEA::color);
    take(DM_DUPLEX, &DEVMODEA::duplex);
    if (hasOwnSize(settings)) settings.fields |= DM_PAPERLENGTH | DM_PAPERWIDTH;
    return settings;
}

Sheet sheetOf(const DEVMODEA& settings) {
    const PaperSize& paper = paperOf(settings);
    const auto pixels = [](int32_t length) {   // at least a little more than the margins
        return std::max(MulDiv(length, dots_per_inch, tenths_per_inch), 3 * margin);
    };
    SIZE size{pixels(hasOwnSize(settings) ? settings.paperWidth : paper.width),
              pixels(hasOwnSize(settings) ? settings.paperLength : paper.height)};
    if (settings.orientation == DMORIENT_LANDSCAPE) std::swap(size.cx, size.cy);
    return {size, margin, dots_per_inch};
}

JobOptions optionsOf(const DEVMODEA& settings) {
    std::string media = paperOf(settings).media;
    if (hasOwnSize(settings)) {
        const auto millimetres = [](int16_t tenths) {
            return std::to_string(tenths / 10) + "." + std::to_string(tenths % 10);
        };
        media = "Custom." + millimetres(settings.paperWidth) + "x" + millimetres(settings.paperLength) + "mm";
    }
    return {{"media", media},
            {"orientation-requested", settings.orientation == DMORIENT_LANDSCAPE ? "4" : "3"},
            {"copies", std::to_string(std::max<int32_t>(1, settings.copies))},
            {"print-color-mode", settings.color == DMCOLOR_MONOCHROME ? "monochrome" : "color"},
            {"sides", settings.duplex == DMDUP_VERTICAL     ? "two-sided-long-edge"
                      : settings.duplex == DMDUP_HORIZONTAL ? "two-sided-short-edge"
                                                            : "one-sided"}};
}

}   // namespace platform::printing

using namespace platform;
using namespace platform::printing;

std::string platform::printerSetting(const char* section, const char* key) {
    std::string text;
    if (!strcasecmp(section, "devices") && !key) {
        for (const Device& device : listDevices()) text += device.name + '\0';
    } else if (!strcasecmp(section, "devices")) {
        const auto device = findDevice(key);
        if (device && !strcasecmp(device->name.c_str(), key)) text = valueOf(*device);
    } else if (!strcasecmp(section, "windows") && key && !strcasecmp(key, "device")) {
        const Device usual = listDevices().front();
        text = usual.name + "," + valueOf(usual);
    }
    return text;
}

int32_t OpenPrinterA(const char* name, HANDLE* printer, const void*) {
    if (!printer) return refuse(ERROR_INVALID_PARAMETER);
    return withinMemory(0, [&] {
        const auto device = findDevice(name);
        if (!device) return refuse(ERROR_INVALID_PRINTER_NAME);
        *printer = handle_table::insert(new OpenedPrinter(*device));
        return static_cast<int32_t>(*printer != 0);
    });
}

int32_t ClosePrinter(HANDLE printer) {
    return handle_table::findAs<OpenedPrinter>(printer) && handle_table::close(printer);
}

int32_t DocumentPropertiesA(HWND, HANDLE printer, const char*, DEVMODEA* out, const DEVMODEA* in, uint32_t mode) {
    constexpr int32_t failed = -1, done = 1;
    const auto opened = handle_table::findAs<OpenedPrinter>(printer);
    if (!opened) return failed;
    if (!mode || !out) return sizeof(DEVMODEA);
    if (mode & DM_IN_PROMPT) {
        SetLastError(ERROR_NOT_SUPPORTED);
        return failed;
    }
    if (mode & DM_OUT_BUFFER) *out = settingsOf(opened->device, mode & DM_IN_BUFFER ? in : nullptr);
    return done;
}
