// Starting from an executable: its entry "ob.exe" tells all that the session needs.

#include "sessions/startup.h"

#include <algorithm>
#include <cstring>
#include <exception>
#include <string>
#include <utility>
#include <vector>

#include "engine/error_records.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/errors.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/group_table.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/library/open.h"
#include "objmgr/session/session_memory.h"

namespace {

constexpr int32_t error_no_system_classes = 25001;
constexpr ob_group_class_id not_read = {0, no_class};

// The entry's parts. After the first that isn't there whole, everything is empty.
class StartEntry {
public:
    StartEntry(const char* bytes, uint32_t length) : at_(bytes), end_(bytes + length) {}

    bool failed() const { return failed_; }
    const char* position() const { return at_; }
    uint8_t byte() { return at_ < end_ ? static_cast<uint8_t>(*at_++) : fail(); }
    uint16_t count() {
        const uint8_t low = byte();
        return static_cast<uint16_t>(low | byte() << 8);
    }
    const char* text() {
        const void* end = failed_ ? nullptr : std::memchr(at_, 0, static_cast<size_t>(end_ - at_));
        if (!end) {
            fail();
            return "";
        }
        return std::exchange(at_, static_cast<const char*>(end) + 1);
    }

private:
    uint8_t fail() {
        failed_ = true;
        at_ = end_;
        return 0;
    }

    const char* at_;
    const char* end_;
    bool failed_ = false;
};

// They are the first group of every executable.
bool openSystemClasses(obThis* session) {
    const OB_GROUP_SLOT* slot = session->group_count ? session->groups : nullptr;
    return slot && slot->name && *slot->name == '_' && slot->library &&
           ob_open_typedef_group(session, slot->library->name, slot->name, 0);
}

}   // namespace

// Without the system classes nobody can get an exception. The error is shown at once then.
ob_group_class_id startup::failToStart(obThis* session, int32_t error, const char* name) {
    _rt_formatted_error(session, error, name);
    if (session->exception) return no_class_id;
    const errors::Record record(session, _rt_build_error_struct(session, error, name));
    if (record) errors::show(session, record.get());
    return no_class_id;
}

KZ_API ob_group_class_id ob_init_executable(obThis* session, const char* path) try {
    ob_free_memory(session, std::exchange(session->exe_path, ob_strdup(session, path, session->list_pool)));
    std::string bytes;
    {
        const library::OpenLibrary library(LMI_OpenRuntimeLibrary(session, session->heap, path));
        if (library::readWhole(library.get(), "ob.exe", bytes) < 0) return not_read;
    }
    return ob_init_executable_from_entry(session, path, bytes.data(), static_cast<uint32_t>(bytes.size()));
} catch (const std::exception&) {
    return not_read;
}

ob_group_class_id startup::ob_init_executable_from_entry(obThis* session, const char* path, const char* bytes,
                                                         uint32_t length) {
    StartEntry entry(bytes, length);
    const bool mayTrace = entry.byte();
    std::string application = entry.text();
    std::vector<std::string> libraries = {path};
    for (uint16_t left = entry.count(); left && !entry.failed(); --left)
        libraries.push_back(besideApplication(entry.text()));
    const uint16_t groupCount = entry.count();
    const char* groups = entry.position();
    for (uint16_t left = groupCount; left && !entry.failed(); --left) entry.text();
    if (entry.failed()) return failToStart(session, error_no_application, "");

    if (!mayTrace) session->runtime_flags |= runtime_no_traces;
    ob_set_liblist(session, pointersTo(libraries).data(), static_cast<int32_t>(libraries.size()));
    if (groupCount && session->loader) session->loader->InitGroupTable(session, path, groups, groupCount);
    if (!openSystemClasses(session)) return failToStart(session, error_no_system_classes, "");

    uint16_t id = ob_find_group_slot(session, path, application.c_str());
    application.resize(std::min(application.find('.'), application.size()));
    if (id == no_group) {
        int32_t goOn = 1;
        id = ob_find_application_in_liblist(session, application.c_str(), &goOn);
        if (!goOn && (session->last_status == status_too_old || session->last_status == status_damaged))
            return failToStart(session, error_out_of_date, application.c_str());
        const char* name = goOn && id < session->group_count ? session->groups[id].name : nullptr;
        if (extensionLetter(name) != 'a') return failToStart(session, error_no_application, "");
    }
    const ob_group_class_id type = ob_class_reference(session, id, application.c_str());
    if (type.group == no_group || type.handle == no_class) return failToStart(session, error_no_application, "");
    ob_set_default_appl(session, ob_get_group_lib(session, type.group), application.c_str());
    return type;
}

uint16_t startup::ob_find_application_in_liblist(obThis* session, const char* application, int32_t* goOn) {
    uint16_t group = no_group;
    *goOn = 1;
    for (auto* node : itemsOf<OB_LIBLIST_NODE>(session->liblist)) {
        ob_class_hndl type = no_class;
        ob_global_search_in_library(session, node, application, &group, &type, kind_application, global_class, goOn);
        if (group != no_group || !*goOn) break;
    }
    return *goOn ? group : no_group;
}
