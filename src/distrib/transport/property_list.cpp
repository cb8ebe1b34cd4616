#include "distrib/transport/property_list.h"

#include "distrib/transport/option_list.h"
#include "distrib/transport/trace_options.h"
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

}   // namespace

const char* SMI_PROPERTY_LIST::GetProperty(const char* name, const char* otherwise) {
    const Entry* entry = find(name);
    return entry ? entry->value.c_str() : otherwise;
}

int32_t SMI_PROPERTY_LIST::GetLongProperty(const char* name, int32_t otherwise) {
    const Entry* entry = find(name);
    return entry ? kzstg_atol_imp(entry->value.c_str()) : otherwise;
}

HRESULT SMI_PROPERTY_LIST::SetProperty(const char* name, const char* value) {
    return withinMemory([&] { return set(name, value); });
}

HRESULT SMI_PROPERTY_LIST::SetOptionsProperty(const char* name, const char* value) {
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

void SMI_PROPERTY_LIST::TraceProperties(SMI_TRACE_OPTIONS* trace) const {
    for (const Entry& entry : entries_)
        trace->TraceMessage(trace_smi_properties, property_line, entry.name.c_str(),
                            isSecret(entry.name, entry.value) ? "********" : entry.value.c_str());
}

std::vector<std::string> SMI_PROPERTY_LIST::brokerArguments() const {
    std::vector<std::string> out;
    for (const Entry& entry : entries_) {
        if (!beginsWith(entry.name, orb)) continue;
        out.push_back("-" + std::string(orb) + entry.name.substr(orb.size()));
        out.push_back(entry.value);
    }
    return out;
}

SMI_PROPERTY_LIST::Entry* SMI_PROPERTY_LIST::find(const char* name) {
    for (Entry& entry : entries_)
        if (text::isSameName(entry.name.c_str(), name)) return &entry;
    return nullptr;
}

HRESULT SMI_PROPERTY_LIST::set(const char* name, const char* value) {
    if (!name) return E_INVALIDARG;
    if (!value)
        entries_.remove_if([&](const Entry& entry) { return text::isSameName(entry.name.c_str(), name); });
    else if (Entry* entry = find(name))
        entry->value = std::string(value);   // it may be the entry's own text
    else
        entries_.push_front({name, value});
    return S_OK;
}
