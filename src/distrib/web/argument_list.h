// The fields of a web request: names without regard to case, each with all the values that it came with.

#pragma once

#include <string>
#include <unordered_map>
#include <vector>

namespace web {

struct Argument {
    std::string name;   // empty for one that has only its place
    std::vector<std::string> values;
};

class ArgumentList {
public:
    void add(const std::string& name, std::string value);
    const Argument* named(const char* name) const;   // null for none
    const Argument* at(size_t place) const { return place < arguments_.size() ? &arguments_[place] : nullptr; }
    bool hasUnnamed() const { return hasUnnamed_; }

private:
    std::vector<Argument> arguments_;                  // as they came
    std::unordered_map<std::string, size_t> places_;   // by the name in lower case; a visitor may send very many
    bool hasUnnamed_ = false;
};

}   // namespace web
