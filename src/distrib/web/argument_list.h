// The fields of a web request: names without regard to case, each with all the values that it came with.

#pragma once

#include <map>
#include <string>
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
    std::vector<Argument> arguments_;   // as they came
    // By the name in lower case. A visitor may send very many, chosen to fall into one place of a hash table.
    std::map<std::string, size_t> places_;
    bool hasUnnamed_ = false;
};

}   // namespace web
