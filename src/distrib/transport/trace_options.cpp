// A line is put together in a buffer of its own and written in one piece, since threads of many connections share a file.
//
// What an argument brings in may come from a client: its control characters are written as "\x0D" and the like, while those of the
// format end the line.

#include "distrib/transport/trace_options.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <string>

#include "distrib/transport/option_list.h"
#include "foundation/process/debug_console.h"
#include "foundation/text/names.h"
#include "foundation/text/storage_text.h"
#include "platform/counted.h"
#include "platform/file.h"
#include "platform/resources.h"
#include "platform/text.h"

namespace {

// These share one word with the categories, so `IsOn` can test for a destination too.
constexpr uint32_t to_console = 0x10000, to_log = 0x20000, to_activity_log = 0x40000;
constexpr int32_t add_reference_line = 26300, release_line = 26301;

// "All" leaves the three destinations out: it switches on every category but doesn't choose where
// lines go. "Level" does both, with the console and four categories.
constexpr struct {
    const char* name;
    uint32_t flags;
} keywords[] = {
    {"All", ~(to_console | to_log | to_activity_log)},
    {"Connection", trace_connection},
    {"ObjectLife", trace_object_life},
    {"ObjectCalls", trace_object_calls},
    {"RefCount", trace_ref_count},
    {"DumpArgs", trace_dump_args},
    {"WebKz", trace_web},
    {"Memory", trace_memory},
    {"SmiCalls", trace_smi_calls},
    {"SmiProperties", trace_smi_properties},
    {"DriverErrors", trace_driver_errors},
    {"ExtendedErrors", trace_extended_errors},
    {"SendCount", trace_send_count},
    {"RecvCount", trace_receive_count},
    {"SendData", trace_send_data},
    {"RecvData", trace_receive_data},
    {"Log", to_log},
    {"ActivityLog", to_activity_log},
    {"Console", to_console},
    {"Level", to_console | trace_memory | trace_connection | trace_object_life | trace_object_calls},
};

// An unknown keyword gives 0. Its value is still read, but switches nothing on.
uint32_t flagsOf(const std::string& keyword) {
    for (const auto& row : keywords)
        if (text::isSameName(row.name, keyword.c_str())) return row.flags;
    return 0;
}

// Collects one formatted line of at most 511 bytes. What doesn't fit is dropped and remembered as
// a cut. The text has no null at its end, so use it with its length.
class Line {
public:
    void fillV(const char* format, va_list arguments);
    void put(std::string_view text) {
        // With 500 bytes there and 20 to come, 11 are copied and the line counts as cut. Later
        // calls then copy nothing, but the mark stays.
        const size_t fits = std::min(text.size(), longest - length_);
        std::memcpy(text_ + length_, text.data(), fits);
        length_ += fits;
        isCut_ = isCut_ || fits < text.size();
    }
    std::string_view text() const { return {text_, length_}; }

private:
    static constexpr size_t longest = 511;

    const char* putArgument(const char* conversion, va_list& arguments);
    void endAs(std::string_view format);

    char text_[longest + 1];
    size_t length_ = 0;
    bool isCut_ = false;
};

// The length in bytes of the control character there; 0 for any other.
size_t controlLength(const char* text) {
    // The second byte is looked at only if the first isn't the terminating null.
    const auto first = static_cast<uint8_t>(text[0]), second = static_cast<uint8_t>(first ? text[1] : 0);
    if (first < ' ' || first == 0x7F) return 1;
    // In UTF-8 the control characters U+0080 to U+009F are the pairs C2 80 to C2 9F.
    return first == 0xC2 && second >= 0x80 && second < 0xA0 ? 2 : 0;
}

void escape(const char* text, char (&out)[1024 + 1]) {
    // The last byte is kept for the null, which leaves 1024 for text.
    char *to = out, *const end = out + sizeof out - 1;
    while (*text) {
        if (const size_t length = controlLength(text)) {
            // An escape such as "\x0D" takes four bytes. One that doesn't fit whole ends the text,
            // rather than being split.
            if (end - to < 4) break;
            // The last byte names the character in both cases: 0D becomes "\x0D", and the pair C2
            // 85 becomes "\x85".
            wsprintfA(to, "\\x%02X", static_cast<uint8_t>(text[length - 1]));
            to += 4;
            text += length;
        } else {
            if (to == end) break;
            *to++ = *text++;
        }
    }
    *to = 0;
}

int32_t formatOne(char* out, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int32_t length = wvsprintfA(out, format, arguments);
    va_end(arguments);
    return length;
}

// Returns what follows the conversion.
const char* Line::putArgument(const char* conversion, va_list& arguments) {
    // Skips flags, width, precision and size, so that for "%-08lx" the kind is 'x'. At the end of
    // the format the kind is 0, and `end` stays on the null so that the loop in `fillV` stops
    // there.
    const char* end = conversion + 1 + std::strspn(conversion + 1, "-#0123456789.hl");
    const char kind = *end;
    if (kind) ++end;
    char one[20], filled[1024 + 1];
    // The copy needs a null as well, so a conversion of 20 bytes or more is left out of the line.
    if (end - conversion >= static_cast<ptrdiff_t>(sizeof one)) return end;
    *std::copy(conversion, end, one) = 0;
    int32_t length = 0;
    if (kind == 's') {
        char shown[1024 + 1];
        const char* text = va_arg(arguments, const char*);
        // Escaping comes before formatting, so width and precision count the escaped text: "%.4s"
        // of a carriage return and more prints "\x0D".
        escape(text ? text : "(null)", shown);
        length = formatOne(filled, one, shown);
    } else if (kind && std::strchr("cdiuxXp", kind)) {
        length = formatOne(filled, one, va_arg(arguments, int32_t));
    } else {
        // No argument is taken here. "%%" comes this way and gives a single percent sign.
        length = formatOne(filled, one);
    }
    put({filled, static_cast<size_t>(length)});
    return end;
}

void Line::fillV(const char* format, va_list arguments) {
    // `putArgument` moves the list on through a reference. Where va_list is an array type, the
    // parameter here is really a pointer and couldn't be bound to it; the local copy can.
    va_list left;
    va_copy(left, arguments);
    for (const char* at = format; *at;) {
        // Plain text goes in unescaped, so the format's own line ends survive. Each round passes
        // at least the percent sign, so the loop comes to an end.
        const size_t plain = std::strcspn(at, "%");
        put({at, plain});
        at += plain;
        if (*at) at = putArgument(at, left);
    }
    va_end(left);
    endAs(format);
}

// A line that was cut still ends, so that the next one begins a line of its own.
void Line::endAs(std::string_view format) {
    constexpr std::string_view end = "\r\n";
    if (!isCut_) return;
    // Keeps at most 511 - 2 = 509 bytes, so that the line end fits.
    length_ = platform::wholeCharacters(text_, static_cast<uint32_t>(longest - end.size()));
    isCut_ = false;
    // A format without a line end gets none when cut either.
    if (format.ends_with(end)) put(end);
}

// The count starts at 0, so the object lasts until a first reference is taken and let go. `lock_`
// guards the text, the files and the writing; flags and indentation are atomic, so that a category
// can be tested without waiting for a writer.
class Options final : public TraceOptions {
public:
    ~Options() { closeFiles(); }

    HRESULT QueryInterface(const GUID&, void** out) override {
        if (out) *out = nullptr;
        return E_NOINTERFACE;
    }
    uint32_t AddRef() override {
        const int32_t count = InterlockedIncrement(&count_);
        TraceMessage(trace_ref_count, add_reference_line, "SMI_TRACE", this, count);
        return static_cast<uint32_t>(count);
    }
    uint32_t Release() override {
        // Traced before the decrement, since afterwards another thread may delete the object. The
        // number is therefore a forecast, and can differ from the real count when threads release
        // at the same time.
        TraceMessage(trace_ref_count, release_line, "SMI_TRACE", this, __atomic_load_n(&count_, __ATOMIC_RELAXED) - 1);
        const int32_t left = InterlockedDecrement(&count_);
        if (left == 0) delete this;
        // `left` is a local copy because the object may be gone by now.
        return static_cast<uint32_t>(left);
    }
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }

    // One common bit is enough, so a call may name several categories.
    int32_t IsOn(uint32_t categories) override { return (flags_.load(std::memory_order_relaxed) & categories) != 0; }

    void Printf(uint32_t categories, const char* format, ...) override {
        // Tested before formatting, so that a category that is off costs hardly anything.
        if (!IsOn(categories)) return;
        va_list arguments;
        va_start(arguments, format);
        writeFilled(format, arguments);
        va_end(arguments);
    }

    void TraceMessage(uint32_t categories, int32_t text, ...) override {
        if (!IsOn(categories)) return;
        const char* format = platform::findString(static_cast<uint32_t>(text));
        // A text that isn't found still leaves a line, with its number.
        if (!format)
            return Printf(categories, "************* Could not find trace message (%d) *****************\n", text);
        va_list arguments;
        va_start(arguments, text);
        writeFilled(format, arguments);
        va_end(arguments);
    }

    void HexDump(uint32_t categories, const void* data, uint32_t size) override;

    void Indent(uint32_t categories) override {
        if (IsOn(categories)) ++indent_;
    }
    void Outdent(uint32_t categories) override {
        // A category may be switched on between an `Indent` and its `Outdent`; the check keeps
        // such an unmatched call from going below 0.
        if (IsOn(categories) && indent_ > 0) --indent_;
    }

    HRESULT SetOptions(const char* text) override {
        return withinMemory([&] {
            // Held throughout, so that no line is written while the files are being exchanged.
            Locked locked(lock_);
            return setOptions(text);
        });
    }
    const char* GetOptions() override {
        Locked locked(lock_);
        // The pointer leads into `text_` and holds only until the next `SetOptions`.
        return hasText_ ? text_.c_str() : nullptr;
    }

private:
    void writeFilled(const char* format, va_list arguments) {
        // Formatting needs no lock, as the line is the thread's own; only the writing is done one
        // at a time.
        Line line;
        line.fillV(format, arguments);
        Locked locked(lock_);
        write(line.text());
    }
    void write(std::string_view line);   // with the lock
    HRESULT setOptions(const char* text);
    void closeFiles();

    int32_t count_ = 0;
    std::atomic<uint32_t> flags_ = 0;
    std::atomic<int32_t> indent_ = 0;
    CRITICAL_SECTION lock_;
    bool hasText_ = false;
    std::string text_;
    HANDLE log_ = INVALID_HANDLE_VALUE, activityLog_ = INVALID_HANDLE_VALUE;
};

void Options::write(std::string_view line) {
    constexpr int32_t deepest = 50;
    // Room for 100 blanks, the 511 bytes of the longest line and a null.
    char text[2 * deepest + 512];
    // Two blanks a level: depth 3 gives 6, and 60 is held at 100. The depth is read once, since
    // other threads may change it.
    const auto blanks = static_cast<size_t>(2 * std::clamp<int32_t>(indent_, 0, deepest));
    std::memset(text, ' ', blanks);
    std::memcpy(text + blanks, line.data(), line.size());
    // The null is for the console; the file gets the length without it.
    text[blanks + line.size()] = 0;
    if (IsOn(to_console)) os_dbg_console_write(text);
    uint32_t written;
    if (log_ != INVALID_HANDLE_VALUE) WriteFile(log_, text, static_cast<uint32_t>(blanks + line.size()), &written);
}

void Options::HexDump(uint32_t categories, const void* data, uint32_t size) {
    if (!IsOn(categories)) return;
    constexpr uint32_t width = 16;
    constexpr char digits[] = "0123456789abcdef";
    const auto* bytes = static_cast<const uint8_t*>(data);
    // Held for the whole dump, so that no other thread's line comes between the rows.
    Locked locked(lock_);
    const bool onConsole = IsOn(to_console);
    if (onConsole) os_dbg_console_lock();
    // A full row takes 16 characters, 16 * 3 for the hex digits and 2 for the line end: 66 bytes.
    char text[100];
    const int32_t length = formatOne(text, "\r\nHexdump 0x%lx for %u bytes\r\n", data, size);
    write({text, static_cast<size_t>(length)});
    for (uint32_t row = 0; row < size; row += width) {
        const uint32_t count = std::min(width, size - row);
        // The text column keeps its width in a short last row: of 20 bytes, the second row has 4
        // characters, 12 blanks and then 4 hex pairs, in line with those above.
        std::memset(text, ' ', width);
        char* to = text + width;
        for (uint32_t i = 0; i < count; ++i) {
            const uint8_t byte = bytes[row + i];
            // Setting bit 0x20 folds capitals onto small letters, 'A' 0x41 to 'a' 0x61. Whatever
            // isn't an ASCII letter or digit shows as a dot.
            const bool isShown = (byte >= '0' && byte <= '9') || ((byte | 0x20) >= 'a' && (byte | 0x20) <= 'z');
            text[i] = isShown ? static_cast<char>(byte) : '.';
            *to++ = ' ';
            *to++ = digits[byte >> 4];
            *to++ = digits[byte & 15];
        }
        *to++ = '\r';
        *to++ = '\n';
        write({text, to});
    }
    if (onConsole) os_dbg_console_unlock();
}

void Options::closeFiles() {
    // Each handle is left invalid, so closing twice does no harm.
    for (HANDLE* file : {&log_, &activityLog_})
        if (*file != INVALID_HANDLE_VALUE) CloseHandle(std::exchange(*file, INVALID_HANDLE_VALUE));
}

HRESULT Options::setOptions(const char* text) {
    // Closed before the new ones are opened: they are opened without sharing, so the same log
    // couldn't be opened again beside its old handle.
    closeFiles();
    hasText_ = text != nullptr;
    text_ = std::string(text ? text : "");   // it may be the text itself
    std::string logName, activityLogName;
    uint32_t flags = 0;
    OptionList options(text_.c_str());
    bool isRead = true;
    while (isRead && options.next()) {
        const uint32_t keyword = flagsOf(options.name());
        const bool isFile = keyword == to_log || keyword == to_activity_log;
        // Files need a quoted name, all other keywords a number. The first wrong value ends the
        // reading, but the flags gathered so far are still applied below.
        isRead = isFile ? options.isQuoted() : options.isNumber();
        if (!isRead) break;
        if (isFile) (keyword == to_log ? logName : activityLogName) = options.value();
        // Only the low 16 bits count: 65536 switches nothing on, 65537 does. Flags are only added,
        // so in "All=1, Memory=0" the zero takes nothing away.
        if (isFile || (kzstg_atol_imp(options.value().c_str()) & 0xFFFF) != 0) flags |= keyword;
    }
    flags_ = flags;
    if (flags & to_console) os_dbg_console_open();
    // An existing file is emptied, even when the same name is set again. One that can't be opened
    // leaves an invalid handle, which `write` passes over; the result doesn't tell of it.
    const auto open = [](const std::string& name) {
        return name.empty() ? INVALID_HANDLE_VALUE
                            : CreateFileA(name.c_str(), GENERIC_WRITE, 0, CREATE_ALWAYS, FILE_FLAG_WRITE_THROUGH);
    };
    log_ = open(logName);
    activityLog_ = open(activityLogName);
    return isRead && !options.isFaulty() ? S_OK : E_FAIL;
}

}   // namespace

// Looks at the names alone, so a file keyword counts whatever its value is.
bool namesTraceFile(const char* text) {
    OptionList options(text);
    while (options.next())
        if (flagsOf(options.name()) & (to_log | to_activity_log)) return true;
    return false;
}

TraceOptions* makeTraceOptions() {
    return new Options;
}
