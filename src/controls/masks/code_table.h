// Values that are shown by another text: "Yes" for "Y".

#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace masks {

class CodeTable {
public:
    CodeTable() = default;
    // Display text, tab, data text, "/", the next ones. "//" is a slash. What has no data text can't be chosen.
    explicit CodeTable(const char* text);

    struct Code {
        std::string display, data;
    };
    const std::vector<Code>& codes() const { return codes_; }

    static constexpr std::string_view null_data = "null!";   // the data text of no value
    const Code* withData(std::string_view data) const;
    const Code* withDisplay(std::string_view display) const;

private:
    std::vector<Code> codes_;
};

}   // namespace masks
