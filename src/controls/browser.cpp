/*
 * Hands an address to the person's browser; in a secured session only web and mail addresses get
 * that far.
 */
#include "objmgr/upper_layers.h"

#include <cstring>
#include <exception>

#include "objmgr/session/session.h"
#include "platform/text.h"
#include "platform/user.h"

// An exception on the way gives -1, the same answer as a null or empty address.
int32_t shRunDefltBrowser(const char* url) try {
    return url && *url && platform::openInBrowser(url) ? 0 : -1;
} catch (const std::exception&) {
    return -1;
}

int32_t upper_layers::followLink(const obThis* session, const char* address) {
    const auto begins = [&](const char* scheme) { return _strnicmp(address, scheme, std::strlen(scheme)) == 0; };
    const bool isOfWeb = address && (begins("http://") || begins("https://") || begins("mailto:"));
    return isOfWeb || !session->secured ? shRunDefltBrowser(address) : -1;
}
