/*
 * Does transfers and takes addresses apart with libcurl. Calling one of its functions while the
 * library can't be loaded would end the process, so partOf and the Request constructor ask
 * isAvailable first. fetch and post each build a Request, add their options and headers and then
 * perform it, which blocks while receive appends the body to the caller's string.
 */
#include "platform/internet.h"

#include <curl/curl.h>

#include <memory>
#include <string_view>

#include "platform/late/late.h"
#include "platform/testing.h"

namespace internet {

namespace {

constexpr char agent[] = "Velmorandine";
// Read when a Request is built, so a change reaches later requests only. It limits connecting as
// well.
constinit long patience = 60;   // seconds without a byte, after which a server counts as gone

std::string partOf(const char* address, CURLUPart part, unsigned flags) {
    if (!isAvailable()) return {};
    const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> parsed(curl_url(), curl_url_cleanup);
    char* text = nullptr;
    // The flags rule the parsing, not the reading of the part. Schemes that libcurl can't transfer
    // are accepted too.
    if (!parsed || curl_url_set(parsed.get(), CURLUPART_URL, address, flags | CURLU_NON_SUPPORT_SCHEME) != CURLUE_OK ||
        curl_url_get(parsed.get(), part, &text, 0) != CURLUE_OK)
        return {};
    const std::unique_ptr<char, decltype(&curl_free)> owned(text, curl_free);
    return text;
}

// Any result but size * count makes libcurl break off, and no exception may pass through its C
// code. What came before a failure stays in the answer.
size_t receive(const char* data, size_t size, size_t count, void* answer) {
    try {
        static_cast<std::string*>(answer)->append(data, size * count);
        return size * count;
    } catch (const std::exception&) {   // no memory: the library gives up
        return 0;
    }
}

class Request {
public:
    Request(const std::string& address, const char* protocols) : request_(isAvailable() ? curl_easy_init() : nullptr) {
        if (!request_) return;
        curl_easy_setopt(request_, CURLOPT_URL, address.c_str());
        curl_easy_setopt(request_, CURLOPT_PROTOCOLS_STR, protocols);   // no files of this machine
        curl_easy_setopt(request_, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
        curl_easy_setopt(request_, CURLOPT_FOLLOWLOCATION, 1L);
        curl_easy_setopt(request_, CURLOPT_USERAGENT, agent);
        curl_easy_setopt(request_, CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(request_, CURLOPT_CONNECTTIMEOUT, patience);
        // Less than one byte a second for that long ends the transfer; its whole length has no
        // limit.
        curl_easy_setopt(request_, CURLOPT_LOW_SPEED_LIMIT, 1L);
        curl_easy_setopt(request_, CURLOPT_LOW_SPEED_TIME, patience);
        curl_easy_setopt(request_, CURLOPT_WRITEFUNCTION, receive);
    }
    ~Request() {
        if (headers_) curl_slist_free_all(headers_);
        if (request_) curl_easy_cleanup(request_);
    }
    Request& operator=(Request&&) = delete;

    explicit operator bool() const { return request_; }

    // The option's argument is variadic and isn't converted: a number must come as exactly long or
    // curl_off_t, as the option wants.
    template <class Value>
    void set(CURLoption option, Value value) {
        curl_easy_setopt(request_, option, value);
    }
    void addHeader(const std::string& line) {
        if (curl_slist* longer = curl_slist_append(headers_, line.c_str())) headers_ = longer;
    }
    bool perform(std::string* answer) {
        // Set only now, since the first line added changes the head of the list. libcurl doesn't
        // copy the list, so the destructor frees it.
        curl_easy_setopt(request_, CURLOPT_HTTPHEADER, headers_);
        curl_easy_setopt(request_, CURLOPT_WRITEDATA, answer);
        return curl_easy_perform(request_) == CURLE_OK;
    }

private:
    CURL* request_;
    curl_slist* headers_ = nullptr;
};

}   // namespace

bool isAvailable() {
    // The order matters: curl_global_init is itself loaded late. A failure is remembered too and
    // not tried again.
    static const bool isReady =
        platform::libraryIsThere("libcurl.so.4") && curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    return isReady;
}

std::string canonical(const char* address) {
    return partOf(address, CURLUPART_URL, CURLU_URLENCODE);
}

std::string schemeOf(const std::string& address) {
    return partOf(address.c_str(), CURLUPART_SCHEME, 0);
}

bool fetch(const std::string& address, std::string* answer) {
    Request request(address, "http,https,ftp");
    if (!request) return false;
    request.addHeader("Pragma: no-cache");
    return request.perform(answer);
}

bool post(const Post& wanted, std::string* answer) {
    Request request(wanted.address, "http");
    if (!request) return false;
    if (wanted.port) request.set(CURLOPT_PORT, long{wanted.port});
    request.set(CURLOPT_HTTP_VERSION, long{CURL_HTTP_VERSION_1_0});
    request.set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t{wanted.length});
    // libcurl keeps only the pointer, which suffices as perform returns after the transfer. Null
    // would make it ask a read callback for the body.
    request.set(CURLOPT_POSTFIELDS, wanted.length ? wanted.data : "");
    request.addHeader("Accept: image/gif, image/x-xbitmap, image/jpeg, image/pjpeg, */*");
    request.addHeader("Content-Type:");   // only what the caller says; a later line replaces it
    // The headers must not be null. "A: 1\r\nB: 2" gives "A: 1", then an empty piece between CR
    // and LF that is skipped, then "B: 2".
    for (std::string_view rest = wanted.headers; !rest.empty();) {
        const size_t end = std::min(rest.find_first_of("\r\n"), rest.size());
        if (end) request.addHeader(std::string(rest.substr(0, end)));
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return request.perform(answer);
}

}   // namespace internet

void testing_platform::setInternetPatience(uint32_t seconds) {
    internet::patience = long{seconds};
}
