// The proxies that use one link, so that all of them go when it is cut. There may be very many.

#pragma once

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
            first_.emplace(proxy->getRemoteId(), proxy);
            return S_OK;
        });
    }
    void remove(ob_remote_instance* proxy) {   // nothing when it isn't there
        const auto known = places_.find(proxy);
        if (known == places_.end()) return;
        proxies_.erase(known->second);
        places_.erase(known);
        const auto first = first_.find(proxy->getRemoteId());
        if (first != first_.end() && first->second == proxy) first_.erase(first);
    }
    ob_remote_instance* find(int32_t remoteId) const {   // null for none
        const auto first = first_.find(remoteId);
        return first == first_.end() ? nullptr : first->second;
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
    std::unordered_map<int32_t, ob_remote_instance*> first_;   // of each object, by its id
};

}   // namespace sessions
