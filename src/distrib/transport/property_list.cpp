#include "distrib/transport/property_list.h"

#include <algorithm>
#include <cstring>
#include <list>
#include <new>
#include <string>
#include <vector>

#include "distrib/transport/option_list.h"
#include "distrib/transport/trace_options.h"
#include "foundation/memory/skzheap.h"
#include "foundation/text/names.h"
#include "foundation/text/storage_text.h"
#include "platform/counted.h"

namespace {

constexpr int32_t property_line = 26306;
constexpr std::string_view orb = "ORB";

bool beginsWith(std::string_view text, std::string_view beginning) {
    return text::isSameName(text.substr(0, beginning.size()), beginning);
}

bool contains(std::string_view text, std::string_view word) {
    for (size_t at = 0; at + word.size() <= text.size(); ++at)
        if (beginsWith(text.substr(at), word)) return true;
    return false;
}

// A connect string is what a client proves itself with, like a password. A list of options may have one in it.
bool isSecret(std::string_view name, std::string_view value) {
    return contains(name, "password") || text::isSameName(name, property_connect_string) || contains(value, "password");
}

class PropertyList final : public SMI_PROPERTY_LIST {
public:
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }

    const char* GetProperty(const char* name, const char* otherwise) override {
        const Entry* entry = find(name);
        return entry ? entry->value.c_str() : otherwise;
    }

    int32_t GetLongProperty(const char* name, int32_t otherwise) override {
        const Entry* entry = find(name);
        return entry ? kzstg_atol_imp(entry->value.c_str()) : otherwise;
    }

    HRESULT SetProperty(const char* name, const char* value) override {
        return withinMemory([&] { return set(name, value); });
    }

    HRESULT SetOptionsProperty(const char* name, const char* value) override {
        return withinMemory([&] {
            const std::string newOptions = value ? value : "";   // it may be a text of this list
            if (const Entry* old = find(name)) {
                const std::string oldOptions = old->value;
                for (OptionList options(oldOptions.c_str()); options.next();) set(options.name().c_str(), nullptr);
            }
            set(name, value ? newOptions.c_str() : nullptr);
            for (OptionList options(newOptions.c_str()); options.next();)
                set(options.name().c_str(), options.value().c_str());
            return S_OK;
        });
    }

    HRESULT TraceProperties(SMI_TRACE_OPTIONS* trace) override {
        for (const Entry& entry : entries_)
            trace->TraceMessage(trace_smi_properties, property_line, entry.name.c_str(),
                                isSecret(entry.name, entry.value) ? "********" : entry.value.c_str());
        return S_OK;
    }

    HRESULT BuildOrbArgs(int32_t* count, char*** out) override {
        *count = 0;
        *out = nullptr;
        if (entries_.empty()) return S_OK;
        auto** vector =
            static_cast<char**>(KzHeap_calloc(2 * static_cast<uint32_t>(entries_.size()) + 2, sizeof(char*)));
        if (!vector) return E_OUTOFMEMORY;
        for (Entry& entry : entries_) {
            if (!beginsWith(entry.name, orb)) continue;
            const auto length = static_cast<uint32_t>(entry.name.size());
            auto* option = static_cast<char*>(KzHeap_malloc(length + 2));
            if (!option) {
                FreeOrbArgs(vector);
                *count = 0;
                return E_OUTOFMEMORY;
            }
            option[0] = '-';
            std::memcpy(option + 1, orb.data(), orb.size());
            std::strcpy(option + 1 + orb.size(), entry.name.c_str() + orb.size());
            vector[(*count)++] = option;
            vector[(*count)++] = entry.value.data();
        }
        *out = vector;
        return S_OK;
    }

    HRESULT FreeOrbArgs(char** vector) override {
        if (!vector) return S_OK;
        for (char** option = vector; *option; option += 2) KzHeap_free(*option);   // the values are the list's
        KzHeap_free(vector);
        return S_OK;
    }

private:
    struct Entry {
        std::string name, value;
    };

    Entry* find(const char* name) {
        for (Entry& entry : entries_)
            if (text::isSameName(entry.name.c_str(), name)) return &entry;
        return nullptr;
    }

    HRESULT set(const char* name, const char* value) {
        if (!name) return E_INVALIDARG;
        if (!value)
            entries_.remove_if([&](const Entry& entry) { return text::isSameName(entry.name.c_str(), name); });
        else if (Entry* entry = find(name))
            entry->value = std::string(value);   // it may be the entry's own text
        else
            entries_.push_front({name, value});
        return S_OK;
    }

    std::list<Entry> entries_;   // texts that were handed out stay where they are
};

}   // namespace

SMI_PROPERTY_LIST* makePropertyList() {
    return new (std::nothrow) PropertyList;
}
