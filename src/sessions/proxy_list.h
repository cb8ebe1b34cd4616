// The proxies that use one link, so that all of them go when it is cut. There may be very many.

#pragma once

#include <iterator>
#include <list>
#include <unordered_map>

#include "objmgr/instances/instance.h"
#include "platform/com.h"

inline namespace sessions {

class ProxyList {
public:
    HRESULT add(ob_remote_instance* proxy) {
        return withinMemory([&] {
            proxies_.push_front(proxy);
            places_.emplace(proxy, proxies_.begin());
            return S_OK;
        });
    }
    void remove(ob_remote_instance* proxy) {   // nothing when it isn't there
        const auto known = places_.find(proxy);
        if (known == places_.end()) return;
        proxies_.erase(known->second);
        places_.erase(known);
    }
    ob_remote_instance* takeLast() {   // that was added; null for none
        if (proxies_.empty()) return nullptr;
        ob_remote_instance* proxy = proxies_.front();
        remove(proxy);
        return proxy;
    }

private:
    std::list<ob_remote_instance*> proxies_;
    std::unordered_map<ob_remote_instance*, std::list<ob_remote_instance*>::iterator> places_;
};

}   // namespace sessions
