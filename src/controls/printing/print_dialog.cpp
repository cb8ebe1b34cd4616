#include "controls/printing/print_dialog.h"

#include <cstdio>
#include <cstring>

#include "platform/global.h"
#include "toolkit/common_dialogs.h"
#include "toolkit/printer.h"

namespace {

struct Flag {
    int16_t ZUL_PRINTDIALOG::*field;
    uint32_t flag;
};
constexpr Flag flags[] = {
    {&ZUL_PRINTDIALOG::pageRange, PD_PAGENUMS},
    {&ZUL_PRINTDIALOG::selection, PD_SELECTION},
    {&ZUL_PRINTDIALOG::noPageNumbers, PD_NOPAGENUMS},
    {&ZUL_PRINTDIALOG::noSelection, PD_NOSELECTION},
    {&ZUL_PRINTDIALOG::collate, PD_COLLATE},
    {&ZUL_PRINTDIALOG::printToFile, PD_PRINTTOFILE},
    {&ZUL_PRINTDIALOG::disablePrintToFile, PD_DISABLEPRINTTOFILE},
    {&ZUL_PRINTDIALOG::hidePrintToFile, PD_HIDEPRINTTOFILE},
};

// The values of a printer's settings for the numbers 1, 2 … of the record; 0 for none.
constexpr int16_t orientations[] = {DMORIENT_LANDSCAPE, DMORIENT_PORTRAIT},
                  colors[] = {DMCOLOR_COLOR, DMCOLOR_MONOCHROME},
                  duplexes[] = {DMDUP_SIMPLEX, DMDUP_HORIZONTAL, DMDUP_VERTICAL},
                  qualities[] = {DMRES_HIGH, DMRES_MEDIUM, DMRES_LOW, DMRES_DRAFT};

template <size_t count>
void toMode(const int16_t (&values)[count], int16_t number, int16_t& setting, uint32_t& fields, uint32_t field) {
    if (number < 1 || static_cast<size_t>(number) > count) return;
    setting = values[number - 1];
    fields |= field;
}
template <size_t count>
int16_t fromMode(const int16_t (&values)[count], int16_t setting) {
    for (size_t i = 0; i < count; ++i)
        if (values[i] == setting) return static_cast<int16_t>(i + 1);
    return 0;
}

template <class Record>
class Opened {   // a global block's content, for the length of a block
public:
    explicit Opened(HGLOBAL block)
        : block_(block), record_(block ? static_cast<Record*>(GlobalLock(block)) : nullptr) {}
    ~Opened() {
        if (record_) GlobalUnlock(block_);
    }
    Opened& operator=(Opened&&) = delete;
    explicit operator bool() const { return record_; }
    Record* operator->() const { return record_; }
    Record& operator*() const { return *record_; }

private:
    HGLOBAL block_;
    Record* record_;
};

void propose(const ZUL_PRINTDIALOG& record, DEVMODEA& mode) {
    mode.copies = static_cast<int16_t>(record.copies);
    mode.collate = record.collate != 0;
    mode.fields |= DM_COPIES | DM_COLLATE;
    toMode(orientations, record.orientation, mode.orientation, mode.fields, DM_ORIENTATION);
    toMode(colors, record.color, mode.color, mode.fields, DM_COLOR);
    toMode(duplexes, record.duplex, mode.duplex, mode.fields, DM_DUPLEX);
    toMode(qualities, record.quality, mode.printQuality, mode.fields, DM_PRINTQUALITY);
    const auto take = [&](int16_t value, int16_t& setting, uint32_t field) {
        if (value <= 0) return;
        setting = value;
        mode.fields |= field;
    };
    take(record.paperSize, mode.paperSize, DM_PAPERSIZE);
    take(record.paperSource, mode.defaultSource, DM_DEFAULTSOURCE);
    take(record.scale, mode.scale, DM_SCALE);
    if (record.quality > static_cast<int16_t>(std::size(qualities)))
        take(record.quality, mode.printQuality, DM_PRINTQUALITY);
}

void takeChoice(ZUL_PRINTDIALOG& record, const DEVMODEA& mode, const DEVNAMES* names) {
    if (record.device) {
        const char* device = names ? reinterpret_cast<const char*>(names) + names->device : mode.deviceName;
        std::snprintf(record.device, 256, "%s", device);
    }
    if (!record.collate) {   // then the printer makes the copies
        record.copies = mode.copies;
        record.collate = 1;
    }
    record.orientation = fromMode(orientations, mode.orientation);
    record.color = fromMode(colors, mode.color);
    record.duplex = fromMode(duplexes, mode.duplex);
    if (mode.paperSize) record.paperSize = mode.paperSize;
    if (mode.defaultSource) record.paperSource = mode.defaultSource;
    record.scale = mode.scale;
    record.quality = mode.printQuality > static_cast<int16_t>(std::size(qualities))
                         ? mode.printQuality
                         : fromMode(qualities, mode.printQuality);
}

// A page of 0 is the first or the last one there is.
int32_t checkPages(int32_t& from, int32_t& to, const ZUL_PRINTDIALOG& record) {
    if (!record.pageRange) return 0;
    if (!to) to = record.maxPage;
    if (!from) from = record.minPage;
    if (to > record.maxPage) return -2;
    if (from < record.minPage) return -3;
    return from > 0 && to > 0 ? 0 : -4;
}

}   // namespace

int32_t ZUL_PrintDlg(HWND owner, ZUL_PRINTDIALOG* record) {
    if (!record) return 0;
    int32_t from = record->fromPage, to = record->toPage;
    if (const int32_t fault = checkPages(from, to, *record)) return fault;
    PRINTDLGA dialog{.size = sizeof dialog, .owner = owner, .flags = PD_RETURNDEFAULT};
    PrintDlgA(&dialog);
    dialog.flags = 0;
    for (const Flag& each : flags)
        if (record->*each.field) dialog.flags |= each.flag;
    dialog.fromPage = static_cast<uint16_t>(from);
    dialog.toPage = static_cast<uint16_t>(to);
    dialog.minPage = static_cast<uint16_t>(record->minPage);
    dialog.maxPage = static_cast<uint16_t>(record->maxPage);
    dialog.copies = static_cast<uint16_t>(record->copies);
    if (const Opened<DEVMODEA> mode(dialog.mode); mode) propose(*record, *mode);

    const int32_t answer = PrintDlgA(&dialog);
    if (answer > 0) {
        for (const Flag& each : flags) record->*each.field = (dialog.flags & each.flag) != 0;
        record->allPages = !(dialog.flags & (PD_SELECTION | PD_PAGENUMS));
        record->fromPage = dialog.fromPage;
        record->toPage = dialog.toPage;
        record->minPage = dialog.minPage;
        record->maxPage = dialog.maxPage;
        record->copies = dialog.copies;
        const Opened<DEVNAMES> names(dialog.names);
        if (const Opened<DEVMODEA> mode(dialog.mode); mode) takeChoice(*record, *mode, names ? &*names : nullptr);
    }
    for (const HGLOBAL block : {dialog.mode, dialog.names})
        if (block) GlobalFree(block);
    return answer;
}
