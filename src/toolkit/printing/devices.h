// Which printers there are, and what can be set of them.

#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "toolkit/printer.h"
#include "toolkit/printing/document.h"
#include "toolkit/printing/queues.h"

namespace platform::printing {

struct Device {
    std::string name;
    std::string queue;   // empty for the one that writes files
    std::string media = {};
};
std::vector<Device> listDevices();   // the usual one comes first
std::optional<Device> findDevice(const char* name);

struct PaperSize {
    int16_t number, width, height;   // upright, in tenths of a millimetre
    const char *name, *media;        // for people, and for the print server
};
std::span<const PaperSize> knownPapers();

// All settings: those that are wanted of this device, else its usual ones.
DEVMODEA settingsOf(const Device& device, const DEVMODEA* wanted);
Sheet sheetOf(const DEVMODEA& settings);
JobOptions optionsOf(const DEVMODEA& settings);

}   // namespace platform::printing
