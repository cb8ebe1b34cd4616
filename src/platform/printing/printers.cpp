// The printers, their paper, and the course of a document.

#include <strings.h>

#include <cstring>

#include "platform/printer.h"
#include "platform/printing/document.h"
#include "platform/printing/page.h"
#include "platform/screen.h"
#include "platform/within_memory.h"

namespace platform::printing {

namespace {

// At this density the margin comes to 150 pixels on each side.
constexpr int32_t dots_per_inch = 600;
constexpr int32_t margin = dots_per_inch / 4;   // no printer reaches the edge of the paper
constexpr int32_t tenths_per_inch = 254;        // of a millimetre
constexpr char driver_and_port[] = "pdf,FILE:", usual_device[] = "PDF,pdf,FILE:";

struct PaperSize {
    int16_t number, width, height;   // upright, in tenths of a millimetre
};
// The first entry, A4, also stands for a number that isn't listed and for settings that name no
// paper.
constexpr PaperSize papers[] = {{DMPAPER_A4, 2100, 2970}, {DMPAPER_LETTER, 2159, 2794},
                                {3, 2794, 4318},          {DMPAPER_LEGAL, 2159, 3556},
                                {7, 1842, 2667},          {DMPAPER_A3, 2970, 4200},
                                {12, 2570, 3640},         {DMPAPER_A5, 1480, 2100},
                                {13, 1820, 2570},         {20, 1048, 2413},
                                {27, 1100, 2200},         {28, 1620, 2290}};

// A field of `mode` counts only when its bit in `fields` is set. The paper's number is looked up
// first, then a width or length given outright replaces that side alone. A4 gives 4961 by 7016
// pixels, as MulDiv rounds to the nearest.
Sheet sheetOf(const DEVMODEA& mode) {
    PaperSize paper = papers[0];
    if (mode.fields & DM_PAPERSIZE)
        for (const PaperSize& known : papers)
            if (known.number == mode.paperSize) paper = known;
    if (mode.fields & DM_PAPERWIDTH && mode.paperWidth > 0) paper.width = mode.paperWidth;
    if (mode.fields & DM_PAPERLENGTH && mode.paperLength > 0) paper.height = mode.paperLength;
    const auto pixels = [](int32_t length) {   // at least a little more than the margins
        // At least 450 pixels, so that 150 remain when Printer takes off both margins; the page
        // never gets an empty or negative size.
        return std::max(MulDiv(length, dots_per_inch, tenths_per_inch), 3 * margin);
    };
    const SIZE upright{pixels(paper.width), pixels(paper.height)};
    const bool isSideways = mode.fields & DM_ORIENTATION && mode.orientation == DMORIENT_LANDSCAPE;
    // Only the sides change places; the margin is the same all round.
    return {isSideways ? SIZE{upright.cy, upright.cx} : upright, margin, dots_per_inch};
}

// The target of a printer's context, by which withPrinter knows it. The Page beneath covers only
// what lies within the margins, 4661 by 6716 pixels for upright A4, while `sheet` keeps the whole
// paper for the document.
struct Printer : Page {
    Printer(const Sheet& sheet, bool isGray)
        : Page(sheet.pixelsPerInch, {sheet.size.cx - 2 * sheet.margin, sheet.size.cy - 2 * sheet.margin}, isGray),
          sheet(sheet) {}

    const Sheet sheet;
    // Set from StartDocA until `leave`; `hasPage` is true only while it is set.
    std::unique_ptr<Document> document;
    bool hasPage = false;
    ABORTPROC abortProcedure = nullptr;

    // Drawing ends before the document goes, since the canvas comes from the document. It also
    // runs when no page is open, so `end` must bear that.
    void leave() {
        end();
        hasPage = false;
        document.reset();
    }
};

constexpr int32_t failed = -1, aborted = -2;

// Calls `step(printer)` for the context of a printer; what it returns is more than 0 for success.
template <class Step>
int32_t withPrinter(HDC handle, Step step) {
    const drawing::Context* context = drawing::contextOf(handle);
    // The abort procedure runs inside `step` and may do away with the context; this share keeps
    // the printer alive until `step` is back.
    const std::shared_ptr<drawing::Target> target = context ? context->target : nullptr;   // stays until the end
    auto* printer = dynamic_cast<Printer*>(target.get());
    if (!printer) {
        SetLastError(ERROR_INVALID_HANDLE);
        return failed;
    }
    return withinMemory(failed, [&] { return step(*printer); });
}

// Needs a document. `hasPage` falls before the result is known, so a page that fails to end is not
// ended a second time by EndDoc.
int32_t endPageOf(Printer& printer) {
    printer.end();
    printer.hasPage = false;
    return printer.document->endPage();
}

}   // namespace

}   // namespace platform::printing

using namespace platform;
using namespace platform::printing;

const char* platform::printerSetting(const char* section, const char* key) {
    if (!section || !key) return nullptr;
    if (!strcasecmp(section, "devices") && !strcasecmp(key, pdf_printer)) return driver_and_port;
    if (!strcasecmp(section, "windows") && !strcasecmp(key, "device")) return usual_device;
    return nullptr;
}

HDC CreateDCA(const char*, const char* device, const char*, const DEVMODEA* mode) {
    if (!device || strcasecmp(device, pdf_printer)) return static_cast<HDC>(refuse(ERROR_INVALID_PARAMETER));
    return withinMemory(0u, [&]() -> HDC {
        DEVMODEA settings{};
        // Settings made for another device are ignored. A shorter structure leaves the remaining
        // fields zero, and a longer one is cut to what is known here.
        if (mode && !strncasecmp(mode->deviceName, device, sizeof mode->deviceName - 1))
            std::memcpy(&settings, mode, std::min<size_t>(mode->size, sizeof settings));
        const bool isGray = settings.fields & DM_COLOR && settings.color == DMCOLOR_MONOCHROME;
        auto printer = std::make_shared<Printer>(sheetOf(settings), isGray);
        const HDC handle =
            drawing::openContext(0, nullptr, {}, drawing::Region(RECT{0, 0, printer->size.cx, printer->size.cy}));
        // Until the target is set, withPrinter would refuse the handle. Without a handle the
        // printer goes with this function.
        if (handle) drawing::contextOf(handle)->target = std::move(printer);
        return handle;
    });
}

int32_t StartDocA(HDC handle, const DOCINFOA* info) {
    return withPrinter(handle, [&](Printer& printer) {
        // One document at a time. When `begin` gives none, `document` stays null and another start
        // is possible.
        if (!info || printer.document) {
            SetLastError(ERROR_INVALID_PARAMETER);
            return failed;
        }
        printer.document = Document::begin(info->docName ? info->docName : "", info->output, printer.sheet);
        return printer.document ? 1 : failed;
    });
}

int32_t StartPage(HDC handle) {
    return withPrinter(handle, [&](Printer& printer) {
        if (!printer.document || printer.hasPage) {
            SetLastError(ERROR_INVALID_PARAMETER);
            return failed;
        }
        // The page draws on the document's canvas, so StartDocA must have come before.
        printer.begin(printer.document->canvas());
        printer.hasPage = true;
        return 1;
    });
}

int32_t EndPage(HDC handle) {
    return withPrinter(handle, [&](Printer& printer) {
        if (!printer.hasPage) {
            SetLastError(ERROR_INVALID_PARAMETER);
            return failed;
        }
        if (!endPageOf(printer)) return failed;
        // Asked after the page has ended; 0 from the procedure gives the document up. The
        // procedure may itself have called AbortDoc, so `document` is looked at again before going
        // on.
        const bool goesOn = !printer.abortProcedure || printer.abortProcedure(handle, 0);
        if (goesOn && printer.document) return 1;
        printer.leave();
        return aborted;
    });
}

int32_t EndDoc(HDC handle) {
    return withPrinter(handle, [&](Printer& printer) {
        if (!printer.document) {
            SetLastError(ERROR_INVALID_PARAMETER);
            return failed;
        }
        // A page still open is ended first. If that fails, `finish` is not called and the document
        // is left unfinished.
        const bool isWhole = (!printer.hasPage || endPageOf(printer)) && printer.document->finish();
        const uint32_t error = GetLastError();
        printer.leave();
        if (!isWhole) SetLastError(error);   // not one of removing what is left
        return isWhole ? 1 : failed;
    });
}

int32_t AbortDoc(HDC handle) {
    return withPrinter(handle, [&](Printer& printer) {
        if (!printer.document) {
            SetLastError(ERROR_INVALID_PARAMETER);
            return failed;
        }
        // Without `finish`, so the document is dropped as it stands, with an open page or not.
        printer.leave();
        return 1;
    });
}

int32_t SetAbortProc(HDC handle, ABORTPROC procedure) {
    return withPrinter(handle, [&](Printer& printer) {
        // Null takes the procedure away. It outlasts a document, as `leave` doesn't touch it.
        printer.abortProcedure = procedure;
        return 1;
    });
}
