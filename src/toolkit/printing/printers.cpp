// The contexts of printers, and the course of a document: its pages are collected in a file, which a queue gets at the end.

#include <fcntl.h>

#include <cstring>

#include "platform/files/host_error.h"
#include "platform/files/host_file.h"
#include "platform/path.h"
#include "platform/within_memory.h"
#include "toolkit/printing/devices.h"
#include "toolkit/printing/page.h"

namespace platform::printing {

namespace {

class TemporaryFile {
public:
    TemporaryFile() {
        char folder[path_size];
        GetTempPathA(sizeof folder, folder);
        name_ = hostPath(folder) + "/velmorandine-XXXXXX";
        descriptor_ = Descriptor(mkostemp(name_.data(), O_CLOEXEC));
    }
    ~TemporaryFile() {
        if (descriptor_) unlink(name_.c_str());
    }
    TemporaryFile& operator=(TemporaryFile&&) = delete;

    const char* name() const { return name_.c_str(); }
    bool isThere() const { return descriptor_ || hostCallFailed(); }
    bool write(std::string_view bytes) const { return writeAll(*descriptor_, bytes) || hostCallFailed(); }

private:
    std::string name_;
    Descriptor descriptor_;
};

struct Printer : Page {
    Printer(Device device, const DEVMODEA& settings, const Sheet& sheet)
        : Page(sheet.pixelsPerInch, {sheet.size.cx - 2 * sheet.margin, sheet.size.cy - 2 * sheet.margin}, sheet.margin,
               settings.color == DMCOLOR_MONOCHROME),
          device(std::move(device)),
          settings(settings),
          sheet(sheet) {}

    const Device device;
    const DEVMODEA settings;
    const Sheet sheet;
    ABORTPROC abortProcedure = nullptr;

    // Of the document that is being made.
    std::string title, bytes;                  // the bytes are the printer's own commands
    std::unique_ptr<TemporaryFile> forQueue;   // null when it goes to a file
    std::unique_ptr<Document> document;
    bool hasPage = false, hadInk = false;   // the latter on a page before

    void leave() {
        end();
        hasPage = hadInk = hasInk = false;
        pictures.clear();
        document.reset();
        forQueue.reset();
        bytes.clear();
    }
};

constexpr int32_t failed = -1, aborted = -2;

int32_t fail(uint32_t error) {
    SetLastError(error);
    return failed;
}

// Calls `step(printer)` for the context of a printer; what it returns is more than 0 for success.
template <class Step>
int32_t withPrinter(HDC handle, Step step) {
    const drawing::Context* context = drawing::contextOf(handle);
    const std::shared_ptr<drawing::Target> target = context ? context->target : nullptr;   // stays until the end
    auto* printer = dynamic_cast<Printer*>(target.get());
    if (!printer) return fail(ERROR_INVALID_HANDLE);
    return withinMemory(failed, [&] { return step(*printer); });
}

bool begin(Printer& printer, const DOCINFOA& info) {
    const char* output = info.output;
    printer.title = info.docName ? info.docName : "";
    if (!printer.device.queue.empty() && !(output && *output)) {
        if (!findDevice(printer.device.name.c_str())) return refuse(ERROR_INVALID_PRINTER_NAME);   // not any more
        printer.forQueue = std::make_unique<TemporaryFile>();
        if (!printer.forQueue->isThere()) return false;
        output = printer.forQueue->name();
    }
    printer.document = Document::begin(printer.title, output, printer.sheet);
    return printer.document != nullptr;
}

bool endPageOf(Printer& printer) {
    printer.end();
    printer.hasPage = false;
    printer.hadInk |= printer.hasInk;
    return printer.document->endPage();
}

// The printer's own commands are a job by themselves. Pages that only framed them are not printed.
bool giveToQueue(const Printer& printer) {
    const std::string& queue = printer.device.queue;
    if (!printer.bytes.empty()) {
        const TemporaryFile file;
        if (!file.isThere() || !file.write(printer.bytes)) return false;
        if (!printFile(queue, printer.title, file.name(), {{"raw", "true"}})) return false;
        if (!printer.hadInk) return true;
    }
    return !printer.document->hasPages() ||
           printFile(queue, printer.title, printer.forQueue->name(), optionsOf(printer.settings));
}

}   // namespace

}   // namespace platform::printing

using namespace platform;
using namespace platform::printing;

HDC CreateDCA(const char*, const char* device, const char*, const DEVMODEA* mode) {
    return withinMemory(0u, [&]() -> HDC {
        auto found = findDevice(device);
        if (!found) return static_cast<HDC>(refuse(ERROR_INVALID_PRINTER_NAME));
        const DEVMODEA settings = settingsOf(*found, mode);
        auto printer = std::make_shared<Printer>(std::move(*found), settings, sheetOf(settings));
        const HDC handle =
            drawing::openContext(0, nullptr, {}, drawing::Region(RECT{0, 0, printer->size.cx, printer->size.cy}));
        if (handle) drawing::contextOf(handle)->target = std::move(printer);
        return handle;
    });
}

int32_t StartDocA(HDC handle, const DOCINFOA* info) {
    return withPrinter(handle, [&](Printer& printer) {
        if (!info || printer.document) return fail(ERROR_INVALID_PARAMETER);
        if (begin(printer, *info)) return 1;
        const uint32_t error = GetLastError();
        printer.leave();
        return fail(error);
    });
}

int32_t StartPage(HDC handle) {
    return withPrinter(handle, [&](Printer& printer) {
        if (!printer.document || printer.hasPage) return fail(ERROR_INVALID_PARAMETER);
        printer.begin(printer.document->canvas());
        printer.hasPage = true;
        return 1;
    });
}

bool platform::isPageUsed(HDC handle) {
    return withPrinter(handle, [](const Printer& printer) { return printer.hasPage && printer.hasInk; }) > 0;
}

int32_t EndPage(HDC handle) {
    return withPrinter(handle, [&](Printer& printer) {
        if (!printer.hasPage) return fail(ERROR_INVALID_PARAMETER);
        if (!endPageOf(printer)) return failed;
        const bool goesOn = !printer.abortProcedure || printer.abortProcedure(handle, 0);
        if (goesOn && printer.document) return 1;
        printer.leave();
        SetLastError(ERROR_PRINT_CANCELLED);
        return aborted;
    });
}

int32_t EndDoc(HDC handle) {
    return withPrinter(handle, [&](Printer& printer) {
        if (!printer.document) return fail(ERROR_INVALID_PARAMETER);
        const bool isDone = (!printer.hasPage || endPageOf(printer)) && printer.document->finish() &&
                            (!printer.forQueue || giveToQueue(printer));
        const uint32_t error = GetLastError();
        printer.leave();
        return isDone ? 1 : fail(error);   // not the error of removing what is left
    });
}

int32_t AbortDoc(HDC handle) {
    return withPrinter(handle, [&](Printer& printer) {
        if (!printer.document) return fail(ERROR_INVALID_PARAMETER);
        printer.leave();
        return 1;
    });
}

int32_t SetAbortProc(HDC handle, ABORTPROC procedure) {
    return withPrinter(handle, [&](Printer& printer) {
        printer.abortProcedure = procedure;
        return 1;
    });
}

int32_t Escape(HDC handle, int32_t code, int32_t, const char* data, void*) {
    return withPrinter(handle, [&](Printer& printer) {
        if (code != PASSTHROUGH) return refuse(ERROR_NOT_SUPPORTED);
        if (!data || !printer.document) return fail(ERROR_INVALID_PARAMETER);
        if (!printer.forQueue) return fail(ERROR_NOT_SUPPORTED);   // a file of pages has no place for them
        uint16_t size;
        std::memcpy(&size, data, sizeof size);
        printer.bytes.append(data + sizeof size, size);
        return std::max<int32_t>(1, size);
    });
}
