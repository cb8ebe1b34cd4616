#include "controls/browser.h"

#include "platform/user.h"

int32_t shRunDefltBrowser(const char* url) {
    return url && *url && platform::openInBrowser(url) ? 0 : -1;
}
