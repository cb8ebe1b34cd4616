// The other end of web pages: how a web server's extension asks an application for one.

#pragma once

#include <cstdint>

#include "platform/com.h"
#include "velmorandine/export.h"

struct WEB_FIELD {
    const char* name;   // null or empty: it has only its place
    const char* value;
};

struct WEB_PAGE_REQUEST {   // what its caller borrows it
    const char* driver;     // as a script's listener has them
    const char* location;
    const char* application;
    const char* className;
    const char* method;
    const WEB_FIELD* fields;   // the visitor's
    uint32_t fieldCount;
    const WEB_FIELD* variables;   // the web server's
    uint32_t variableCount;
};

struct WEB_PAGE_WRITER {
    // A piece of the page, in the order of the bytes. 0: no more is wanted.
    virtual int32_t Write(const void* bytes, uint32_t length, int32_t isText) = 0;
    virtual void Fail(const char* text) = 0;   // for those who run the server

protected:
    ~WEB_PAGE_WRITER() = default;
};

// A failure when the page isn't complete; the writer has been told why.
KZ_API HRESULT smi_get_web_page(const WEB_PAGE_REQUEST* request, WEB_PAGE_WRITER* writer);
