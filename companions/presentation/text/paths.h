// Finds what a path like "total.font.size" or "group1.header.height" leads to.
//
// Names may mean several things, as a column "sort" does beside `sort(by=…)`. The path tells: the first owner counts that has the attribute.

#pragma once

#include "text/attributes.h"

namespace presentation {

// By its path: "header", "detail", "group1.footer". False for none.
bool findBand(const Description& description, std::string_view path, uint32_t& band);

// Calls `visit(owner, attribute)`. False when there is no such attribute.
template <class Visit>
bool visitAttribute(Description& description, std::string_view path, Visit visit) {
    const auto visitIn = [&](auto& owner, std::string_view name) {
        const auto* attribute = findAttribute(owner, name);
        if (attribute) visit(owner, *attribute);
        return attribute != nullptr;
    };
    if (visitIn(description, path)) return true;
    for (size_t point = path.rfind('.'); point != path.npos && point > 0; point = path.rfind('.', point - 1)) {
        const std::string_view owner = path.substr(0, point), name = path.substr(point + 1);
        uint32_t band = 0;
        if (findBand(description, owner, band) && visitIn(description.bands[band], name)) return true;
        if (const Part* part = description.findPart(owner); part && visitIn(const_cast<Part&>(*part), name))
            return true;
        for (Group& group : description.groups)
            if (isSameName(group.name, owner) && visitIn(group, name)) return true;
    }
    return false;
}

}   // namespace presentation
