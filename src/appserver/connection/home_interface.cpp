/*
 * Builds candidate interface ids from the names and narrows the reference to one after the other
 * until one fits. A given interface or one of the manager's own classes settles the matter with a
 * single try. Otherwise one string holds the id and is cut and extended in place, so each step
 * relies on how the last one left it.
 */
#include "appserver/connection/home_interface.h"

#include <algorithm>
#include <string_view>

#include "appserver/connection/session_manager.h"
#include "platform/text.h"

using corvane::Reference;

namespace {

constexpr std::string_view home = "Home:1.0", bean = "bean";

// "Sales/Cart" of "com/shop/Sales/Cart"
std::string lastTwoParts(const std::string& name) {
    const size_t last = name.rfind('/');
    // A slash at 0 is sorted out here, because `last - 1` would wrap round and search the whole
    // name.
    if (last == std::string::npos || last == 0) return name;
    const size_t before = name.rfind('/', last - 1);
    return before == std::string::npos ? name : name.substr(before + 1);
}

bool endsWithBean(const std::string& name) {
    return name.size() >= bean.size() && lstrcmpiA(name.c_str() + name.size() - bean.size(), bean.data()) == 0;
}

}   // namespace

Reference homeOf(const Reference& object, const char* className, const std::string& componentName,
                 const char* homeInterface) {
    if (lstrcmpiA(className, "factory") == 0 || lstrcmpiA(className, "sessionmanager_factory") == 0)
        return object.narrow(session_manager::factory_id);
    std::string id = "IDL:";
    if (homeInterface) {
        id += homeInterface;
        std::ranges::replace(id, '.', '/');
        return object.narrow((id + ":1.0").c_str());
    }
    id += lastTwoParts(componentName);
    id += home;
    Reference found = object.narrow(id.c_str());
    if (found) return found;
    if (endsWithBean(componentName)) {
        // "IDL:Sales/CartBeanHome:1.0" loses 4 + 8 characters, which leaves "IDL:Sales/Cart".
        id.resize(id.size() - bean.size() - home.size());
        id += home;
        if ((found = object.narrow(id.c_str()))) return found;
    }
    if (const size_t slash = id.find('/'); slash != std::string::npos) id.resize(slash + 1);
    id += className;
    // "IDL:Sales/carthome" becomes "IDL:Sales/cartHome".
    id[id.size() - 4] = 'H';   // of a class whose name ends in "home"
    return object.narrow((id + ":1.0").c_str());
}
