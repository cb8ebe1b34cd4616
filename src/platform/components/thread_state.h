// What the component layer keeps for a thread that uses it.

#pragma once

#include <algorithm>
#include <vector>

#include "platform/components.h"
#include "platform/counted.h"

namespace platform {

// Objects that the thread offers by their class. The newest offer of a class counts.
class Offers {
public:
    HRESULT add(IUnknown* object, const GUID& classId, uint32_t* out);
    HRESULT remove(uint32_t number);
    Counted<IUnknown> find(const GUID& classId) const;   // empty for none

private:
    struct Offer {
        GUID classId;
        Counted<IUnknown> object;
        uint32_t number;
    };
    std::vector<Offer> offers_;
    uint32_t lastNumber_ = 0;
};

struct ThreadState {
    Offers factories, running;
    Counted<IErrorInfo> newestError;
    Counted<IMessageFilter> filter;
};
// Made at the first use. Null without memory.
ThreadState* threadState();

}   // namespace platform
