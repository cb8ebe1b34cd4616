#include "repository/repository.h"

#include <dirent.h>
#include <strings.h>
#include <unistd.h>
#include <cerrno>
#include <cstdlib>
#include <cstring>

#include "appserver/client_library/client_library.h"
#include "appserver/server_libraries.h"
#include "common/settings_file.h"
#include "foundation/memory/skzheap.h"
#include "platform/within_memory.h"

namespace {

constexpr char key_prefix[] = "com.talvex.corvane.component.kz.", name_key[] = "com.talvex.corvane.component.name";

std::string top() {
    const char* folder = std::getenv("CORVANE");
    return std::string(folder ? folder : "") + "/Repository/Component";
}

std::vector<std::string> entriesOf(const std::string& folder) {
    std::vector<std::string> found;
    if (DIR* open = opendir(folder.c_str())) {
        while (const dirent* entry = readdir(open))
            if (entry->d_name[0] != '.') found.emplace_back(entry->d_name);
        closedir(open);
    } else if (errno != ENOENT && errno != ENOTDIR) {
        CorvORB_log("%s can't be read: %s", folder.c_str(), std::strerror(errno));
    }
    return found;
}

std::string propertiesOf(const std::string& component) {
    return top() + "/" + component + "/properties";
}

bool isThere(const std::string& component) {
    std::vector<settings_file::Setting> unused;
    const std::string file = propertiesOf(component);
    if (settings_file::read(file, unused)) return true;
    if (access(file.c_str(), F_OK) == 0) CorvORB_log("%s can't be read", file.c_str());
    return false;
}

// Each part of a name must be an entry of its folder. So no name leads out of the repository.
std::string find(const std::string& component, const std::string& folder = "") {
    const size_t end = std::min(component.find('/'), component.size());
    const std::string part = component.substr(0, end);
    std::string found;
    for (const std::string& entry : entriesOf(top() + "/" + folder)) {
        if (strcasecmp(entry.c_str(), part.c_str()) != 0) continue;
        const std::string path = folder + entry, whole = end < component.size()
                                                             ? find(component.substr(end + 1), path + "/")
                                                         : isThere(path) ? path
                                                                         : "";
        if (!whole.empty() && (found.empty() || entry == part)) found = whole;
    }
    return found;
}

void list(const std::string& folder, int depth, std::string& out) {
    for (const std::string& entry : entriesOf(top() + "/" + folder)) {
        const std::string path = folder + entry;
        if (isThere(path)) out.append(path.c_str(), path.size() + 1);
        if (depth) list(path + "/", depth - 1, out);
    }
}

char* copy(const std::string& text) {
    auto* made = static_cast<char*>(KzHeap_malloc(static_cast<uint32_t>(text.size() + 1)));
    if (made) std::memcpy(made, text.c_str(), text.size() + 1);
    return made;
}

void release(CorvProperty* properties, uint32_t count) {
    for (uint32_t i = 0; i < count; ++i) {
        KzHeap_free(properties[i].name);
        KzHeap_free(properties[i].value);
    }
    KzHeap_free(properties);
}

const char* textOrNothing(const char* text) {
    return text ? text : "";
}

}   // namespace

char* CorvRepository_find(const char* component) {
    return withinMemory<char*>(nullptr, [&] { return copy(find(component)); });
}

char* CorvRepository_list() {
    return withinMemory<char*>(nullptr, [] {
        std::string names;
        list("", 4, names);
        return copy(names);
    });
}

int32_t obGetCorvRepPropertyInfo(const char* component, CorvProperty** out, uint32_t* count) {
    *out = nullptr, *count = 0;
    return withinMemory(-1, [&] {
        const std::string name = find(component);
        std::vector<settings_file::Setting> settings;
        if (name.empty() || !settings_file::read(propertiesOf(name), settings)) return -1;
        const auto all = static_cast<uint32_t>(settings.size() + 1);
        auto* made = static_cast<CorvProperty*>(KzHeap_calloc(all, sizeof(CorvProperty)));
        if (!made) return -1;
        made[0] = {copy(name_key), copy(name)};
        bool isWhole = made[0].name && made[0].value;
        for (uint32_t i = 1; i < all; ++i) {
            made[i] = {copy(key_prefix + settings[i - 1].name), copy(settings[i - 1].value)};
            isWhole = isWhole && made[i].name && made[i].value;
        }
        if (!isWhole) {
            release(made, all);
            return -1;
        }
        *out = made, *count = all;
        return 0;
    });
}

void DebugNotify(const char* package, const char* component, ob_session_object* session, ob_obinst*) {
    CorvORB_log("%s/%s: a call begins in session %p", textOrNothing(package), textOrNothing(component),
                static_cast<void*>(session));
}

void DebugNotifyEvent(ob_session_object* session, ob_obinst*, int32_t isLast) {
    CorvORB_log(isLast ? "The component of session %p has ended" : "The call in session %p has ended",
                static_cast<void*>(session));
}
