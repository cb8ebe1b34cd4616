// The address of a file, as browsers and offices take it: "file:///home/Tom%20Brown/prices.ods".

#pragma once

#include <string>
#include <string_view>

namespace platform {

inline std::string fileAddress(std::string_view path) {
    constexpr std::string_view plain = "/-._~", digits = "0123456789ABCDEF";
    std::string address = "file://";
    for (const char each : path)
        if ((each >= '0' && each <= '9') || (each >= 'A' && each <= 'Z') || (each >= 'a' && each <= 'z') ||
            plain.find(each) != plain.npos)
            address += each;
        else
            address += {'%', digits[static_cast<unsigned char>(each) >> 4], digits[each & 0xF]};
    return address;
}

}   // namespace platform
