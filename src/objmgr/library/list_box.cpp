// An entry as a line of a list box.

#include <cstdio>
#include <exception>
#include <string>

#include "foundation/formats/display_format.h"
#include "objmgr/library/lmi.h"
#include "platform/clock.h"
#include "toolkit/list_controls.h"
#include "toolkit/message.h"

namespace {

constexpr uint32_t longest_date = 255;

// Three kinds of sources are shown, and sort, under extensions of their own.
void replaceExtension(std::string& name) {
    const size_t dot = name.rfind('.');
    if (dot == std::string::npos || name.size() != dot + 4 || name.compare(dot + 1, 2, "sr") != 0) return;
    constexpr const char* shown[] = {"jjj", "pip", "qry"};
    for (const char* extension : shown)
        if (name.back() == extension[0]) name.replace(dot + 1, 3, extension);
}

std::string formatted(const char* mask, const SH_TIME& time) {
    char text[longest_date + 1] = "";
    if (mask) shformatDateTime(text, longest_date, mask, &time, format_by_value);
    return text;
}

}   // namespace

SH_TIME library::localTime(uint32_t seconds) {
    SH_TIME time;
    if (static_cast<int32_t>(seconds) <= 0) return *shdtNow(&time);
    SYSTEMTIME local;
    platform::localTimeOf(seconds, &local);
    return *shdtBuildTime(&time, local.year, local.month, local.day, local.hour, local.minute, local.second, 0);
}

int32_t LMI_GetLibEntryListInfo(const LMI_ENTRY_INFO_EXTENDED* entry, const LMI_LIST_BOX* box) try {
    if (!entry || !box) return lmi_no_record;
    std::string name = entry->name;
    replaceExtension(name);
    const size_t dot = name.rfind('.');
    const SH_TIME time = library::localTime(entry->modified);
    std::string line;
    if (dot != std::string::npos && dot + 1 < name.size()) line = name[dot + 1];
    line += name + " (" + entry->status + ") (" + std::to_string(entry->size) + ") " +
            formatted(box->dateFormat, time) + ' ' + formatted(box->timeFormat, time) + ' ' + entry->comment;
    SendMessageA(box->window, LB_ADDSTRING, 0, reinterpret_cast<intptr_t>(line.c_str()));
    return 0;
} catch (const std::exception&) {
    return lmi_file_error;
}
