#include "objmgr/upper_layers.h"

#include <exception>

#include "platform/user.h"

int32_t shRunDefltBrowser(const char* url) try {
    return url && *url && platform::openInBrowser(url) ? 0 : -1;
} catch (const std::exception&) {
    return -1;
}
