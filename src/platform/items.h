// What the compiler knows of the items of an enumeration, so that a table with a row for each item can't lack one.

#pragma once

#include <cstddef>
#include <string_view>

namespace platform {

// In the name of a template's instance an item stands by its name, and any other value as a cast: "(Kind)7".
template <auto value>
consteval bool isItem() {
    const std::string_view name = __PRETTY_FUNCTION__;
    return name[name.rfind("value = ") + 8] != '(';
}

// How many rows a table needs in which each item has the one with its number. No two numbers on end may be without an item.
template <class Enumeration, size_t rows = 0>
consteval size_t rowsFor() {
    if constexpr (isItem<static_cast<Enumeration>(rows)>() || isItem<static_cast<Enumeration>(rows + 1)>())
        return rowsFor<Enumeration, rows + 1>();
    else
        return rows;
}

}   // namespace platform
