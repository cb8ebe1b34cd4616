/*
 * Describes a component by the properties that the repository keeps under its name. `load` reads
 * them, picks out class, application and flags, and lets `findLibraries` turn the library list
 * into paths of existing files. `stateOfLibraries` and `eventOf` build on that result, the latter
 * remembering the rows it has found.
 */
#include "appserver/component/definition.h"

#include <charconv>

#include "appserver/component/repository.h"
#include "foundation/files/osfile.h"
#include "foundation/memory/skzheap.h"
#include "foundation/text/names.h"
#include "objmgr/classes/events.h"
#include "objmgr/classes/system_events.h"
#include "objmgr/instances/instances.h"
#include "platform/environment.h"
#include "platform/file_change.h"
#include "sessions/session_object.h"
#include "velmorandine/inspection.h"

namespace {

constexpr char keys_begin[] = "com.talvex.corvane.component.kz.";

std::string environmentText(const char* name) {
    char none[1];
    // Asked with size 0, Windows gives the length with the NUL, or 0 for an unset variable. For
    // "C:\Srv" that is 7, so the buffer has 8, and the second call returns 6, the final size.
    // Unset gives 0, a buffer of 1 and an empty text.
    std::string value(GetEnvironmentVariableA(name, none, 0) + size_t{1}, 0);
    value.resize(GetEnvironmentVariableA(name, value.data(), static_cast<uint32_t>(value.size())));
    return value;
}

bool exists(const std::string& file) {
    constexpr uint16_t sharing_violation = 32, already_there = 80;
    OS_OPEN record = {};
    // A file that someone else holds open can fail with a sharing violation, which still proves
    // that it is there.
    return osOpenFile(file.c_str(), &record, os_exist) != -1 || record.error == sharing_violation ||
           record.error == already_there;
}

// Names of components come from clients, and become paths.
bool isName(const std::string& name) {
    // "Sales/Cart" passes part by part. "Sales//Cart", "/Cart" and "Sales/" fail for an empty
    // part, "../Cart" because it would climb out of the folder.
    size_t begin = 0;
    for (;;) {
        const size_t end = std::min(name.find('/', begin), name.size());
        const std::string part = name.substr(begin, end - begin);
        // A backslash or colon would bring in further folders or a drive once the name is part of
        // a path.
        if (part.empty() || part == "." || part == ".." || part.find_first_of("\\:") != std::string::npos) return false;
        if (end == name.size()) return true;
        begin = end + 1;
    }
}

}   // namespace

KZ_Component::KZ_Component(const char* fullName) : fullName_(fullName) {
    const size_t slash = fullName_.rfind('/');
    // "Sales/Cart" gives "Sales" and "Cart". Without a slash the whole name becomes the package,
    // and the component name stays empty.
    packageName_ = fullName_.substr(0, slash);
    if (slash != std::string::npos) componentName_ = fullName_.substr(slash + 1);
}

const std::string* KZ_Component::valueOf(const char* property) const {
    // Of properties with the same name, the first one counts.
    for (const auto& [name, value] : properties_)
        if (text::isSameName(name.c_str(), property)) return &value;
    return nullptr;
}

bool KZ_Component::load() {
    const auto propertiesOf = corvane::repository().propertiesOf;
    if (!propertiesOf) return false;
    CorvProperty* read = nullptr;
    uint32_t count = 0;
    // The name is checked before the repository is asked, so a bad one never gets that far.
    if (!isName(fullName_) || propertiesOf(fullName_.c_str(), &read, &count) < 0) {
        KZCorvLog("KZ Unable to get component information from repository for %s", fullName_.c_str());
        return false;
    }
    for (uint32_t i = 0; i < count; ++i) {
        // An entry without a name is dropped and a missing value becomes empty, but both texts are
        // freed either way, as they belong to this caller.
        if (read[i].name) properties_.emplace_back(read[i].name, read[i].value ? read[i].value : "");
        KzHeap_free(read[i].name);
        KzHeap_free(read[i].value);
    }
    KzHeap_free(read);

    const auto textOf = [&](const char* key) {
        const std::string* value = valueOf((std::string(keys_begin) + key).c_str());
        return value ? *value : std::string();
    };
    const auto isSet = [&](const char* key) { return text::isSameName(textOf(key).c_str(), "true"); };
    className_ = textOf("class");
    applicationName_ = textOf("appname");
    isMachineCode_ = isSet("machinecode");
    isLiveEdited_ = isSet("live_edit");
    isDebugged_ = isSet("debug");
    int32_t cookie = -1;
    const std::string digits = textOf("cookie");
    // Without leading digits, or with a number too large, the cookie stays -1, and `findLibraries`
    // then leaves each "$" alone.
    std::from_chars(digits.data(), digits.data() + digits.size(), cookie);
    if (!className_.empty() && !applicationName_.empty() && findLibraries(textOf("librarylist"), cookie)) return true;
    // The search may have stopped halfway, with some libraries already listed.
    libraries_.clear();
    KZCorvLog("KZ Unable to get component class, application name or librarylist from repository for %s",
              fullName_.c_str());
    return false;
}

// "$shop.kzd" lies beside the component, where the version was put that the cookie names.
bool KZ_Component::findLibraries(const std::string& list, int32_t cookie) {
    std::string place = fullName_;
    for (char& letter : place)
        if (letter == '/') letter = '\\';
    // With CORVANE as "C:\Srv", "Sales/Cart" and cookie 3 give
    // "C:\Srv\Repository\Component\Sales\Cart\C3\", so "$shop.kzd" becomes "shop.kzd" in that
    // folder.
    const std::string folder =
        environmentText("CORVANE") + "\\Repository\\Component\\" + place + "\\C" + std::to_string(cookie) + "\\";
    for (size_t begin = 0; begin < list.size();) {
        const size_t end = std::min(list.find(';', begin), list.size());
        std::string library = list.substr(begin, end - begin);
        if (cookie >= 0 && library.starts_with('$')) library.replace(0, 1, folder);
        // Moved on before the `continue`, or an empty entry would loop forever. "a.kzd;;b.kzd;"
        // yields two libraries.
        begin = end + 1;
        if (library.empty()) continue;
        if (!exists(library)) {
            KZCorvLog("KZ Unable to find %s", library.c_str());
            return false;
        }
        libraries_.push_back(library);
    }
    return !libraries_.empty();
}

std::string KZ_Component::stateOfLibraries() const {
    std::string state;
    for (const std::string& library : libraries_) state += platform::stateOfFile(library.c_str()) + ";";
    return state;
}

ob_vtable_id KZ_Component::eventOf(ob_session_object* session, ob_obinst* instance, ComponentEvent event) {
    // Indexed by the event, so the order must follow `ComponentEvent`; the assertion checks only
    // the count.
    static constexpr const char* names[] = {"kzm_component_activate", "kzm_component_deactivate",
                                            "kzm_component_canbepooled"};
    static_assert(std::size(names) == component_event_count);
    const int32_t known = events_[event].known;
    // A live-edited component is looked up anew on each call, others only until a row is
    // remembered.
    if (known != not_looked_for && !isLiveEdited_) return static_cast<ob_vtable_id>(known);
    const int32_t token = FN_SysEvtSrch(names[event]);
    obThis* own = session->getSession();
    const ob_vtable_id row = token < 0 ? ob_vtable_id::none
                                       : ob_get_event_id_from_token(own, ob_get_obinst_class_hndl(own, instance),
                                                                    static_cast<uint16_t>(token));
    events_[event].known = static_cast<int32_t>(row);
    return row;
}
