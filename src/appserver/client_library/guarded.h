// Calls of the client library within functions that answer with a result.

#pragma once

#include "appserver/client_library/exceptions.h"
#include "platform/com.h"

namespace corvane {

// What the work returns. Its exceptions become E_FAIL, also that the client library isn't there.
template <class Work>
HRESULT guarded(Work work) {
    try {
        return withinMemory(work);
    } catch (const CORBA::Exception&) {
        return E_FAIL;
    } catch (int) {   // without the client library
        return E_FAIL;
    }
}

}   // namespace corvane
