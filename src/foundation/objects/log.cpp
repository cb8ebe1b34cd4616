// The two kinds of log: a text file with an echo on the debug console, and the machine's event log.
//
// Both write only the entries of categories that are enabled. An entry reaches its file in one piece, at once.

#include "velmorandine/utilities.h"

#include <algorithm>
#include <cstdio>

#include "foundation/objects/text_parts.h"
#include "foundation/process/debug_console.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/user.h"

using namespace objects;

namespace {

constexpr uint32_t console_category = 1;   // while it is enabled, every entry also goes to the console
constexpr uint32_t deepest_console_indent = 79;

const char* orEmpty(const char* text) {
    return text ? text : "";
}

// The part that both kinds share: the set of enabled categories.
template <class Self>
class CategoryLog : public CountedObject<Self, ILog> {
public:
    HRESULT Enable(uint32_t category) override {
        Counted<IString> mark;   // the set is a dictionary, whose entries need a value
        HRESULT result = CreateString(nullptr, mark.out());
        return result < 0 ? result : enabled_->Add(category, mark.get());
    }

    HRESULT Disable(uint32_t category) override { return enabled_->RemoveAll(category); }

    HRESULT IsEnabled(uint32_t category, int32_t* out) override { return give(isEnabled(category), out); }

    HRESULT ClearCategories() override { return enabled_->Clear(); }

protected:
    explicit CategoryLog(Counted<IDictionary> enabled) noexcept : enabled_(std::move(enabled)) {}

    bool isEnabled(uint32_t category) const {
        Counted<IUnknown> mark;
        return enabled_->Lookup(category, mark.out()) >= 0;
    }

private:
    Counted<IDictionary> enabled_;
};

class DebugLog final : public CategoryLog<DebugLog> {
public:
    DebugLog(HANDLE file, Counted<IDictionary> enabled) noexcept : CategoryLog(std::move(enabled)), file_(file) {}
    ~DebugLog() { CloseHandle(file_); }

    HRESULT Log(uint32_t category, const char* event, const char* function, const char* context,
                const char* message) override {
        if (!isEnabled(category)) return S_OK;
        HRESULT result = writeEntry(category, orEmpty(event), orEmpty(function), orEmpty(context), message);
        if (isEnabled(console_category)) echo(orEmpty(event), orEmpty(function), message);
        return result;
    }

    HRESULT Indent() override {
        ++indent_;
        return S_OK;
    }

    HRESULT Outdent() override {
        if (indent_ > 0) --indent_;
        return S_OK;
    }

    HRESULT SetIndent(uint32_t level, uint32_t* old) override {
        if (old) *old = indent_;
        indent_ = level;
        return S_OK;
    }

private:
    HRESULT writeEntry(uint32_t category, std::string_view event, std::string_view function, std::string_view context,
                       const char* message) {
        SYSTEMTIME now;
        GetLocalTime(&now);
        char number[16], time[48];
        snprintf(number, sizeof number, "(%u) ", category);
        snprintf(time, sizeof time, "%u.%u.%u %u:%u:%u.%u", now.year, now.month, now.day, now.hour, now.minute,
                 now.second, now.milliseconds);

        HeapArray<char> tabs(indent_);
        if (!tabs) return E_OUTOFMEMORY;
        std::fill(tabs.begin(), tabs.end(), '\t');
        HeapArray<char> entry = joinBytes({{tabs.data(), tabs.size()},
                                           number,
                                           event,
                                           " | ",
                                           function,
                                           " | ",
                                           context,
                                           " | ",
                                           time,
                                           message ? "  " : "",
                                           orEmpty(message)});
        if (!entry) return E_OUTOFMEMORY;
        uint32_t written;
        return WriteFile(file_, entry.data(), entry.size(), &written) ? S_OK : E_FAIL;
    }

    void echo(std::string_view event, std::string_view function, const char* message) {
        char indentation[3 * deepest_console_indent];
        std::fill(std::begin(indentation), std::end(indentation), ' ');
        std::string_view spaces(indentation, 3 * std::min(indent_, deepest_console_indent));
        HeapArray<char> line =
            message ? joinText({spaces, message})
                    : joinText({spaces, event == "BEGINNING" ? "Entering " : "Leaving ", function, "\r\n"});
        if (line) os_dbg_console_write(line.data());
    }

    HANDLE file_;
    uint32_t indent_ = 0;
};

class EventLog final : public CategoryLog<EventLog> {
public:
    EventLog(HANDLE source, Counted<IDictionary> enabled) noexcept : CategoryLog(std::move(enabled)), source_(source) {}
    ~EventLog() { DeregisterEventSource(source_); }

    HRESULT Log(uint32_t category, const char* event, const char* function, const char* context,
                const char* message) override {
        if (!isEnabled(category)) return S_OK;
        const char* const texts[] = {"Talvex Event Logger", orEmpty(event), orEmpty(function), orEmpty(context),
                                     orEmpty(message)};
        return ReportEventA(source_, EVENTLOG_INFORMATION_TYPE, 0, category, std::size(texts), texts) ? S_OK : E_FAIL;
    }

    HRESULT Indent() override { return E_NOTIMPL; }
    HRESULT Outdent() override { return E_NOTIMPL; }
    HRESULT SetIndent(uint32_t, uint32_t*) override { return E_NOTIMPL; }

private:
    HANDLE source_;
};

}   // namespace

HRESULT CreateDebugLog(const char* path, ILog** out) {
    if (!path || !out) return E_INVALIDARG;
    *out = nullptr;
    Counted<IDictionary> enabled;
    if (CreateUlongDictionary(enabled.out()) < 0) return E_FAIL;
    HANDLE file = CreateFileA(path, GENERIC_WRITE, FILE_SHARE_READ, CREATE_ALWAYS);
    if (file == INVALID_HANDLE_VALUE) return E_FAIL;
    if (createObject<DebugLog>(out, file, std::move(enabled)) >= 0) return S_OK;
    CloseHandle(file);
    return E_FAIL;
}

HRESULT CreateNTEventLog(const char* source, ILog** out) {
    if (!source || !out) return E_INVALIDARG;
    *out = nullptr;
    Counted<IDictionary> enabled;
    if (CreateUlongDictionary(enabled.out()) < 0) return E_FAIL;
    HANDLE registered = RegisterEventSourceA(source);
    if (!registered) return E_FAIL;
    if (createObject<EventLog>(out, registered, std::move(enabled)) >= 0) return S_OK;
    DeregisterEventSource(registered);
    return E_FAIL;
}
