// What scripts print: a job is a number, and places are thousandths of an inch.

#include "controls/pictures/picture.h"
#include "controls/printing/print_job.h"
#include "controls/printing/printers.h"
#include "engine/error_records.h"
#include "engine/presentation_engine.h"
#include "objmgr/handlers/call.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/session.h"
#include "toolkit/screen.h"
#include "window/active_objects.h"
#include "window/called_control.h"
#include "window/embedding/ole_controls.h"
#include "window/presentations/presentations.h"

using namespace sysfunc;

namespace {

// 1 for what worked, -1 for what didn't.
template <class Work>
int32_t giveDone(obThis* session, const Arguments& arguments, Work work) {
    const bool null = arguments.anyNull();
    return giveInteger(session, !null && work() >= 0 ? 1 : -1, null);
}
// A measure that may be below 0 for a failure.
template <class Work>
int32_t giveMeasure(obThis* session, const Arguments& arguments, Work work) {
    const bool null = arguments.anyNull();
    const int32_t measure = null ? -1 : work();
    return giveInteger(session, measure < 0 || measure > INT16_MAX ? -1 : measure, null);
}

PRP_RECT rectangleOf(Arguments& arguments) {
    PRP_RECT box;
    for (int32_t* side : {&box.x, &box.y, &box.width, &box.height}) *side = arguments.shortNumber();
    return box;
}

// The window that is in use, if it is the session's.
HWND activeWindow(obThis* session) {
    const HWND window = session->window_data ? session->window_data->activeWindow : 0;
    return window && FN_ActObjFindHwnd(session, window) ? window : 0;
}

// What a window shows, or with 0 the whole screen, at that place of the page.
int32_t printShown(obThis* session, int32_t job, HWND window, PRP_RECT box) {
    const HDC context = PRP_GetDC(job);
    if (!context) return -1;
    constexpr int32_t per_inch = 1000;
    const auto own = [](int32_t pixels) { return pixels * per_inch / platform::screen_pixels_per_inch; };
    RECT shown{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
    if (window) GetClientRect(window, &shown);
    POINT corners[2] = {{box.x, -box.y},
                        {box.x + (box.width ? box.width : own(shown.width())),
                         -box.y - (box.height ? box.height : own(shown.height()))}};
    LPtoDP(context, corners, 2);
    PRP_AbortProc(context, 0);                                                   // what waits is painted first
    if (PRP_GetDC(job) != context || (window && !IsWindow(window))) return -1;   // a script may have run
    OS_PICTURE_SOURCE source{};
    source.context = session->heap;
    source.width = corners[1].x - corners[0].x;
    source.height = corners[1].y - corners[0].y;
    OS_PICTURE* image = osImageCreateWindow(&source, window);
    if (!image) return -1;
    const int32_t mode = SetMapMode(context, MM_TEXT);
    const int32_t printed = osImagePrint(image, context, corners[0].x, corners[0].y);
    if (printed && window)
        FN_OlePrint(window, window, context, {corners[0].x, corners[0].y, corners[1].x, corners[1].y});
    SetMapMode(context, mode);
    osImageDestroy(image);
    return printed ? 0 : -1;
}

}   // namespace

void errors::abandonPrinting(const obThis* session) {
    cancelPrintJobs(session, session->depth_count ? session->depth_marks[session->depth_count - 1].activeCalls : 0);
}

// ---- documents

SYSTEM_FUNCTION(fnPrintOpen) {
    Arguments arguments(session, count);
    const char* name = arguments.hasMore() ? arguments.text().data() : "";
    const int32_t job = arguments.anyNull() ? 0 : PRP_StartPrint(activeWindow(session), name, session);
    return giveLong(session, job ? job : -1, arguments.anyNull());
}
SYSTEM_FUNCTION(fnPrintClose) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    return giveDone(session, arguments, [&] { return PRP_EndPrint(job); });
}
SYSTEM_FUNCTION(fnPrintCancel) {
    Arguments arguments(session, count);
    FN_ActObjBroadcast(session, class_rowscape, presentation_engine::cancel_printing, 0, 0);
    if (!arguments.hasMore()) return giveInteger(session, -1);
    const int32_t job = arguments.number();
    return giveDone(session, arguments, [&] { return PRP_CancelPrint(job); });
}
SYSTEM_FUNCTION(fnPrintPage) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    return giveDone(session, arguments, [&] { return PRP_NewPage(job); });
}

// ---- text

// Print(job, text), (job, text, end), (job, x, text), (job, x, text, end); and of a window or control, whose picture it is:
// Print(job, x, y), (job, x, y, width, height)
SYSTEM_FUNCTION(fnPrint) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    const OB_DATA_NODE second = *arguments.cell();
    const bool hasPlace = isNumber(second);
    OB_DATA_NODE text = hasPlace && arguments.hasMore() ? *arguments.cell() : second;
    if (isNumber(text)) {
        PRP_RECT box{static_cast<int16_t>(second.integer), static_cast<int16_t>(text.integer), 0, 0};
        if (arguments.hasMore()) {
            box.width = arguments.shortNumber();
            box.height = arguments.shortNumber();
        }
        const CalledControl control(session);
        return giveDone(session, arguments,
                        [&] { return control.window() ? printShown(session, job, control.window(), box) : -1; });
    }
    const bool hasEnd = arguments.hasMore();
    const int32_t end = hasEnd ? arguments.shortNumber() : -1;
    const std::string content(arguments.anyNull() ? std::string_view() : bytesOf(session, &text));
    return giveDone(session, arguments, [&] {
        if (hasPlace || hasEnd) return PRP_PrintText(job, hasPlace ? second.integer : -1, content.c_str(), end);
        return PRP_PrintString(job, (content + "\r\n").c_str());
    });
}
SYSTEM_FUNCTION(fnPrintText) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    const std::string text(arguments.text());
    const int32_t x = arguments.shortNumber(), y = arguments.shortNumber();
    const int32_t font = arguments.hasMore() ? arguments.shortNumber() : -1;
    return giveMeasure(session, arguments, [&] { return PRP_DrawText(job, text.c_str(), x, y, font); });
}
SYSTEM_FUNCTION(fnPrintWidth) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    const std::string text(arguments.text());
    return giveMeasure(session, arguments, [&] { return PRP_GetStringWidth(job, text.c_str()); });
}
SYSTEM_FUNCTION(fnPrintX) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    return giveMeasure(session, arguments, [&] { return PRP_PrintX(job); });
}
SYSTEM_FUNCTION(fnPrintY) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    return giveMeasure(session, arguments, [&] { return PRP_PrintY(job); });
}

SYSTEM_FUNCTION(fnPrintDefineFont) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number(), font = arguments.shortNumber();
    const std::string face(arguments.text());
    const int32_t height = arguments.shortNumber(), weight = arguments.shortNumber();
    const int32_t pitch = arguments.item(), family = arguments.item() << 4, italic = arguments.item(),
                  underline = arguments.item();
    return giveDone(session, arguments, [&] {
        return PRP_DefineFont(job, font, face.c_str(), height, weight, pitch, family, italic, underline);
    });
}
SYSTEM_FUNCTION(fnPrintSetFont) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number(), font = arguments.shortNumber();
    return giveMeasure(session, arguments, [&] { return PRP_SetFont(job, font); });
}
SYSTEM_FUNCTION(fnPrintSetSpacing) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    const auto tenths = static_cast<int32_t>(static_cast<float>(arguments.real()) * 10);
    return giveDone(session, arguments, [&] { return PRP_SetLineSpace(job, tenths); });
}

// ---- shapes and pictures

SYSTEM_FUNCTION(fnPrintLine) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    const auto [x, y, toX, toY] = rectangleOf(arguments);
    const int32_t pen = arguments.shortNumber();
    const POINT from{x, y}, to{toX, toY};
    return giveDone(session, arguments, [&] { return PRP_DrawLine(job, from, to, pen); });
}
SYSTEM_FUNCTION(fnPrintRect) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    const PRP_RECT box = rectangleOf(arguments);
    const int32_t pen = arguments.shortNumber();
    return giveDone(session, arguments, [&] { return PRP_DrawRect(job, box, pen); });
}
SYSTEM_FUNCTION(fnPrintOval) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    const PRP_RECT box = rectangleOf(arguments);
    const int32_t pen = arguments.shortNumber();
    return giveDone(session, arguments, [&] { return PRP_DrawEllipse(job, box, pen); });
}
SYSTEM_FUNCTION(fnPrintRoundRect) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    const PRP_RECT box = rectangleOf(arguments);
    const int32_t cornerWidth = arguments.shortNumber(), cornerHeight = arguments.shortNumber(),
                  pen = arguments.shortNumber();
    return giveDone(session, arguments, [&] { return PRP_DrawRoundRect(job, box, cornerWidth, cornerHeight, pen); });
}
SYSTEM_FUNCTION(fnPrintBitmap) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    const std::string name(arguments.text());
    const auto [x, y, width, height] = rectangleOf(arguments);
    const POINT place{x, y};
    const SIZE size{width, height};
    return giveDone(session, arguments, [&] {
        return PRP_DrawBitmap(session->heap, job, name.c_str(), place.x, place.y, size.cx, size.cy);
    });
}
SYSTEM_FUNCTION(fnPrintScreen) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    PRP_RECT box{};
    box.x = arguments.shortNumber();
    box.y = arguments.shortNumber();
    if (arguments.hasMore()) {
        box.width = arguments.shortNumber();
        box.height = arguments.shortNumber();
    }
    return giveDone(session, arguments, [&] { return printShown(session, job, 0, box); });
}

// (job, Rowscape, DataStore or child of one)
SYSTEM_FUNCTION(fnPrintRowscape) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    ob_obinst* printed = arguments.object();
    if (!printed) return giveInteger(session, -1, true);
    return giveDone(session, arguments, [&]() -> intptr_t {
        const auto& engine = presentation_engine::entries();
        const HDC context = PRP_GetDC(job);
        if (!engine.isThere || !context) return -1;
        if (const uint32_t handle = FN_RSGetHandle(session, printed))
            return engine.rsSendMessage(handle, presentation_engine::print_into, static_cast<uintptr_t>(job), context);
        const uint32_t object = FN_RSGetObject(session, printed);
        return object ? engine.rsPrintObject(object, job, context) : -1;
    });
}

SYSTEM_FUNCTION(fnPrintSend) {
    Arguments arguments(session, count);
    const int32_t job = arguments.number();
    const std::string text(arguments.text());
    const int32_t placeholder = arguments.hasMore() ? arguments.shortNumber() : -1;
    return giveDone(session, arguments, [&] { return PRP_SendToPrinter(job, text.c_str(), placeholder); });
}

// ---- printers

SYSTEM_FUNCTION(fnPrintSetup) {
    const HWND owner = activeWindow(session);
    return giveInteger(session, owner && PRP_PrinterSetup(owner) == 0 ? 1 : -1);
}
SYSTEM_FUNCTION(fnSetupPrinter) {
    const HWND owner = activeWindow(session);
    return giveInteger(session, owner ? PRP_SetupPrinter(owner) : -1);
}
SYSTEM_FUNCTION(fnGetPrinter) {
    char text[printer_text_size];
    PRP_GetPrinter(text);
    return giveText(session, text);
}
SYSTEM_FUNCTION(fnGetPrinters) {
    std::string all(static_cast<size_t>(PRP_GetPrintersLen()) + 1, 0);
    PRP_GetPrinters(all.data(), static_cast<int32_t>(all.size()));
    return giveText(session, all.c_str());
}
SYSTEM_FUNCTION(fnSetPrinter) {
    Arguments arguments(session, count);
    const std::string description(arguments.text());
    return giveInteger(session, !arguments.anyNull() && PRP_SetPrinter(description.c_str()) == 0 ? 1 : -1);
}
