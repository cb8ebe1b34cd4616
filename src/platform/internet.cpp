#include "platform/internet.h"

#include <curl/curl.h>
#include <dlfcn.h>

#include <memory>
#include <new>
#include <string_view>

#include "platform/late/machine_library.h"
#include "platform/testing.h"

namespace internet {

namespace {

constexpr char agent[] = "Velmorandine";
constinit long patience = 60;   // seconds without a byte, after which a server counts as gone

struct Library {
    decltype(&curl_easy_init) begin;
    decltype(&curl_easy_setopt) set;
    decltype(&curl_easy_perform) perform;
    decltype(&curl_easy_cleanup) end;
    decltype(&curl_slist_append) append;
    decltype(&curl_slist_free_all) freeList;
    decltype(&curl_url) newAddress;
    decltype(&curl_url_set) setPart;
    decltype(&curl_url_get) getPart;
    decltype(&curl_url_cleanup) freeAddress;
    decltype(&curl_free) free;
    bool isComplete = false;

    Library() {
        void* module = platform::openLibrary("libcurl.so.4");
        if (!module) return;
        auto find = [&](auto& function, const char* name) {
            return (function = reinterpret_cast<std::decay_t<decltype(function)>>(dlsym(module, name)));
        };
        decltype(&curl_global_init) initialise;
        isComplete = find(begin, "curl_easy_init") && find(set, "curl_easy_setopt") &&
                     find(perform, "curl_easy_perform") && find(end, "curl_easy_cleanup") &&
                     find(append, "curl_slist_append") && find(freeList, "curl_slist_free_all") &&
                     find(newAddress, "curl_url") && find(setPart, "curl_url_set") && find(getPart, "curl_url_get") &&
                     find(freeAddress, "curl_url_cleanup") && find(free, "curl_free") &&
                     find(initialise, "curl_global_init") && initialise(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    }
};

const Library& library() {
    static const Library loaded;
    return loaded;
}

std::string partOf(const char* address, CURLUPart part, unsigned flags) {
    const Library& curl = library();
    if (!curl.isComplete) return {};
    std::unique_ptr<CURLU, decltype(curl.freeAddress)> parsed(curl.newAddress(), curl.freeAddress);
    char* text = nullptr;
    if (!parsed || curl.setPart(parsed.get(), CURLUPART_URL, address, flags | CURLU_NON_SUPPORT_SCHEME) != CURLUE_OK ||
        curl.getPart(parsed.get(), part, &text, 0) != CURLUE_OK)
        return {};
    std::unique_ptr<char, decltype(curl.free)> owned(text, curl.free);
    return text;
}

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
    Request(const std::string& address, const char* protocols) : request_(curl_.isComplete ? curl_.begin() : nullptr) {
        if (!request_) return;
        curl_.set(request_, CURLOPT_URL, address.c_str());
        curl_.set(request_, CURLOPT_PROTOCOLS_STR, protocols);   // no files of this machine
        curl_.set(request_, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
        curl_.set(request_, CURLOPT_FOLLOWLOCATION, 1L);
        curl_.set(request_, CURLOPT_USERAGENT, agent);
        curl_.set(request_, CURLOPT_NOSIGNAL, 1L);
        curl_.set(request_, CURLOPT_CONNECTTIMEOUT, patience);
        curl_.set(request_, CURLOPT_LOW_SPEED_LIMIT, 1L);
        curl_.set(request_, CURLOPT_LOW_SPEED_TIME, patience);
        curl_.set(request_, CURLOPT_WRITEFUNCTION, receive);
    }
    ~Request() {
        if (headers_) curl_.freeList(headers_);
        if (request_) curl_.end(request_);
    }
    Request(const Request&) = delete;
    Request& operator=(const Request&) = delete;

    explicit operator bool() const { return request_; }

    template <class Value>
    void set(CURLoption option, Value value) {
        curl_.set(request_, option, value);
    }
    void addHeader(const std::string& line) {
        if (curl_slist* longer = curl_.append(headers_, line.c_str())) headers_ = longer;
    }
    bool perform(std::string* answer) {
        curl_.set(request_, CURLOPT_HTTPHEADER, headers_);
        curl_.set(request_, CURLOPT_WRITEDATA, answer);
        return curl_.perform(request_) == CURLE_OK;
    }

private:
    const Library& curl_ = library();
    CURL* request_;
    curl_slist* headers_ = nullptr;
};

}   // namespace

bool isAvailable() {
    return library().isComplete;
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
    request.set(CURLOPT_POSTFIELDS, wanted.length ? wanted.data : "");
    request.addHeader("Accept: image/gif, image/x-xbitmap, image/jpeg, image/pjpeg, */*");
    request.addHeader("Content-Type:");   // only what the caller says; a later line replaces it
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
