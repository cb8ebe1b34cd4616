/*
 * Each line gets the local time in front, has its control characters escaped, is cut if too long,
 * and goes out in a single write call.
 */
#include "common/log.h"

#include <fcntl.h>
#include <unistd.h>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <exception>
#include <string>

namespace server_log {

namespace {

// The file is opened at the first line and stays open; later changes of the variable have no
// effect. Without a usable file, lines go to standard error.
int output() {
    static const int opened = [] {
        const char* file = std::getenv("CORV_LOGFILE");
        const int made = file && *file ? open(file, O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0640) : -1;
        return made >= 0 ? made : STDERR_FILENO;
    }();
    return opened;
}

void addClean(std::string& out, std::string_view text) {
    for (size_t i = 0; i < text.size(); ++i) {
        const auto byte = static_cast<unsigned char>(text[i]);
        // From U+0080 to U+009F there are some, too.
        const bool isSecondKind = byte == 0xC2 && i + 1 < text.size() && static_cast<unsigned char>(text[i + 1]) < 0xA0;
        if (byte >= ' ' && byte != 0x7F && !isSecondKind) {
            out += text[i];
            continue;
        }
        char escape[8];
        std::snprintf(escape, sizeof escape, "\\x%02X",
                      isSecondKind ? static_cast<unsigned char>(text[++i]) : unsigned{byte});
        out += escape;
    }
}

}   // namespace

void write(std::string_view line) try {
    // Otherwise the caller's own line end would show up as \x0A.
    if (line.ends_with('\n')) line.remove_suffix(1);
    const time_t now = std::time(nullptr);
    tm local;
    char moment[32];
    localtime_r(&now, &local);
    std::strftime(moment, sizeof moment, "%Y-%m-%d %H:%M:%S ", &local);
    std::string text = moment;
    addClean(text, line);
    constexpr size_t longest = 4000;   // names of clients may have any length
    // The time counts as well; with the dots and the line end, 4004 bytes are the most.
    if (text.size() > longest) text.replace(longest, text.npos, "...");
    text += '\n';
    [[maybe_unused]] const ssize_t written =
        ::write(output(), text.data(), text.size());   // whole, also from two threads
} catch (const std::exception&) {
}

}   // namespace server_log
