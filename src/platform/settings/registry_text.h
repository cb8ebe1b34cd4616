// The registry's tree and its text form.
//
// The text has a line in brackets for a key, with its whole path, and below it a line for each value:
//
//     [HKEY_CURRENT_USER\Software\Example]
//     @="the unnamed value"
//     "Folder"="C:\\data"
//     "Count"=dword:0000000c
//     "Path"=hex(2):25,54,4d,50,25,00
//
// Between quotes, a backslash stands before quotes, backslashes and the letters of line ends. Values that
// are neither plain texts nor numbers are written as bytes. Lines that say nothing of this kind are kept
// where they stand: a person's remark, or their slip, is never lost.

#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/registry.h"
#include "platform/settings/settings_text.h"

namespace platform {

struct RegistryNode {
    std::string name;
    std::vector<std::unique_ptr<RegistryNode>> subkeys;   // in the order of their creation
    std::vector<RegistryValue> values;
    std::vector<std::string> remarks;

    RegistryNode* subkey(std::string_view wanted);
    RegistryValue* value(std::string_view wanted);
};

class RegistryText : public SettingsText {
public:
    using SettingsText::SettingsText;

    RegistryNode* find(std::string_view path);     // null when there is none
    RegistryNode* create(std::string_view path);   // null for a path that cannot be a key's
    uint32_t remove(std::string_view path);        // 0 or an error number; only a key without subkeys

protected:
    void clear() override;
    void addLine(std::string_view line) override;
    std::string print() const override;

private:
    RegistryNode root_;                // holds the predefined keys
    RegistryNode* reading_ = &root_;   // the key that the next line belongs to
};

}   // namespace platform
