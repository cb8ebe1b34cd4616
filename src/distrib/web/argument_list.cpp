#include "distrib/web/argument_list.h"

#include "foundation/text/multibyte.h"

namespace web {

namespace {

std::string keyOf(std::string name) {
    text::lowerText(name.data());
    return name;
}

}   // namespace

void ArgumentList::add(const std::string& name, std::string value) {
    size_t place = arguments_.size();
    if (name.empty())
        hasUnnamed_ = true;
    else
        place = places_.emplace(keyOf(name), place).first->second;
    if (place == arguments_.size()) arguments_.push_back({name, {}});
    arguments_[place].values.push_back(std::move(value));
}

const Argument* ArgumentList::named(const char* name) const {
    const auto found = places_.find(keyOf(name));
    return found == places_.end() ? nullptr : &arguments_[found->second];
}

}   // namespace web
