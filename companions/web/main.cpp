// kz-web SETTINGS: the page that a visitor has asked a web server for, from an application that listens.
//
// The web server runs it for each request (CGI), with the settings file that the administrator has made an address of. That names the
// application and the classes that visitors may call. `docs/web.md` shows how.
//
// The visitor learns nothing of what went wrong but the status: all else goes to the web server's log.

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "distrib/web/page_client.h"
#include "platform/profile.h"
#include "request.h"

namespace {

constexpr char server_error[] = "500 Internal Server Error";

// Nobody forges a line of the log.
void log(std::string text) {
    std::ranges::replace_if(
        text, [](unsigned char letter) { return letter < ' ' || letter == 0x7F; }, ' ');
    std::fprintf(stderr, "kz-web: %s\n", text.c_str());
}

void answer(const char* status) {
    std::printf(
        "Status: %s\r\nContent-Type: text/html; charset=utf-8\r\n\r\n<!DOCTYPE html>\n<title>%s</title>\n<h1>%s</h1>\n",
        status, status, status);
}

class Settings {
public:
    explicit Settings(const char* file) : file_(file) {}
    std::string get(const char* name, const char* otherwise) const {
        char value[32768];
        GetPrivateProfileStringA("web", name, otherwise, value, sizeof value, file_);
        return value;
    }
    // "Classes" lists them, with commas.
    bool mayBeCalled(const std::string& className) const {
        const std::string classes = get("Classes", "");
        for (size_t at = 0; at < classes.size();) {
            const size_t end = std::min(classes.find(',', at), classes.size());
            const size_t first = classes.find_first_not_of(" \t", at);
            const size_t last = classes.find_last_not_of(" \t", end - 1);
            if (first < end && last != classes.npos && last - first + 1 == className.size() &&
                strncasecmp(classes.c_str() + first, className.c_str(), className.size()) == 0)
                return true;
            at = end + 1;
        }
        return false;
    }

private:
    const char* file_;
};

// Texts are HTML and blobs just bytes, unless they begin with a header that says otherwise.
class Page final : public WEB_PAGE_WRITER {
public:
    int32_t Write(const void* bytes, uint32_t length, int32_t isText) override {
        constexpr char header[] = "Content-Type:";
        constexpr size_t size = sizeof header - 1;
        if (!hasBegun_ && (length < size || strncasecmp(static_cast<const char*>(bytes), header, size) != 0))
            std::printf("Content-Type: %s\r\n\r\n", isText ? "text/html; charset=utf-8" : "application/octet-stream");
        hasBegun_ = true;
        return std::fwrite(bytes, 1, length, stdout) == length && std::fflush(stdout) == 0;
    }
    void Fail(const char* text) override {
        log(text);
        hasFailed_ = true;
    }
    bool hasBegun() const { return hasBegun_; }

private:
    bool hasBegun_ = false, hasFailed_ = false;
};

int serve(const Settings& settings) {
    const Request request = readRequest();
    if (!settings.mayBeCalled(request.className))
        throw Refusal{"404 Not Found", "the settings don't list the class " + request.className};
    std::vector<WEB_FIELD> fields, variables;
    for (const Field& one : request.fields) fields.push_back({one.name.c_str(), one.value.c_str()});
    for (const Field& one : request.variables) variables.push_back({one.name.c_str(), one.value.c_str()});
    const std::string driver = settings.get("DriverName", "Winsock"), location = settings.get("Location", "localhost"),
                      application = settings.get("ApplicationName", "");
    const WEB_PAGE_REQUEST wanted = {driver.c_str(),
                                     location.c_str(),
                                     application.c_str(),
                                     request.className.c_str(),
                                     request.method.c_str(),
                                     fields.data(),
                                     static_cast<uint32_t>(fields.size()),
                                     variables.data(),
                                     static_cast<uint32_t>(variables.size())};
    Page page;
    const bool isWhole = smi_get_web_page(&wanted, &page) >= 0;
    if (!page.hasBegun()) isWhole ? void(page.Write("", 0, 0)) : answer(server_error);
    return !isWhole;
}

}   // namespace

int main(int count, char** arguments) try {
    if (count < 2) {
        log("the web server must name a settings file");
        answer(server_error);
        return 1;
    }
    const std::string file = std::filesystem::absolute(arguments[1]);
    if (!std::ifstream(file).good()) {
        log("the settings file " + file + " can't be read");
        answer(server_error);
        return 1;
    }
    return serve(Settings(file.c_str()));
} catch (const Refusal& refusal) {
    log(refusal.reason);
    answer(refusal.status);
    return 0;
} catch (const std::exception& fault) {
    log(fault.what());
    answer(server_error);
    return 1;
}
