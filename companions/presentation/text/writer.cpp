// Writes a description down again, and answers for its attributes.

#include "text/paths.h"
#include "text/scanner.h"
#include "text/text.h"

namespace presentation {

namespace {

// `prefix` is what all of them begin with, and isn't written.
template <class Owner>
std::string writtenAttributes(const Owner& owner, std::string_view prefix = "") {
    std::string out;
    const auto all = attributes<Owner>();
    for (size_t i = 0; i < all.size(); ++i) {
        if (!owner.given.test(i) || !all[i].name.starts_with(prefix)) continue;
        const std::string value = valueOf(owner, all[i]);
        if (!out.empty()) out += ' ';
        out.append(all[i].name.substr(prefix.size())).append("=");
        out += all[i].form == Form::text || value.empty() ? quoted(value) : value;
    }
    return out;
}

std::string writtenPart(const Part& part) {
    std::string out = std::string(nameOf(part.kind)) + "(" + writtenAttributes(part);
    for (const Choice& choice : part.values) out += " value(" + writtenAttributes(choice) + ")";
    return out + ")\n";
}

// As a path that leads to it; "" for the detail band, where a part stands that nothing is said of.
std::string bandName(const Description& description, const Band& band) {
    switch (band.kind) {
    case BandKind::header: return "header";
    case BandKind::footer: return "footer";
    case BandKind::detail: return "";
    case BandKind::group_header: return description.groups[band.group - 1].name + ".header";
    case BandKind::group_footer: break;
    }
    return description.groups[band.group - 1].name + ".footer";
}

}   // namespace

std::string written(const Description& description) {
    std::string out;
    for (const std::string_view section : {"rowscape", "retrieve", "update", "sort", "filter"}) {
        std::string attributes = writtenAttributes(description, std::string(section) + ".");
        if (section == "retrieve")
            for (const Argument& argument : description.arguments)
                attributes += "\n    arg(" + writtenAttributes(argument) + ")";
        if (!attributes.empty()) out.append(section).append("(").append(attributes).append(")\n");
    }
    for (const Group& group : description.groups) out += "group(" + writtenAttributes(group) + ")\n";
    for (const Band& band : description.bands) {
        const std::string attributes = writtenAttributes(band);
        if (!attributes.empty())
            out += (band.kind == BandKind::detail ? "detail" : bandName(description, band)) + "(" + attributes + ")\n";
    }
    // The columns are in the order of the results, wherever they stand. So a band may come several times.
    uint32_t last = description.bandOf(BandKind::detail);
    for (const Part& part : description.parts) {
        const std::string name = bandName(description, description.bands[part.band]);
        if (part.band != last && !bandName(description, description.bands[last]).empty()) out += ")\n";
        if (part.band != last && !name.empty()) out += name + "(\n";
        out += (name.empty() ? "" : "    ") + writtenPart(part);
        last = part.band;
    }
    return out + (bandName(description, description.bands[last]).empty() ? "" : ")\n");
}

bool findBand(const Description& description, std::string_view path, uint32_t& band) {
    for (band = 0; band < description.bands.size(); ++band) {
        const std::string name = bandName(description, description.bands[band]);
        if (isSameName(name.empty() ? "detail" : name, path)) return true;
    }
    return false;
}

std::optional<std::string> describe(const Description& description, std::string_view path) {
    if (isSameName(path, "rowscape.name")) return "rowscape";
    if (isSameName(path, "rowscape.syntax")) return written(description);
    if (isSameName(path, "rowscape.columns")) return std::to_string(description.columnCount());
    if (isSameName(path, "rowscape.parts")) {
        std::string names;
        for (const Part& part : description.parts)
            if (!part.name.empty()) names += (names.empty() ? "" : "\t") + part.name;
        return names;
    }
    std::optional<std::string> value;
    visitAttribute(const_cast<Description&>(description), path,
                   [&](const auto& owner, const auto& attribute) { value = valueOf(owner, attribute); });
    return value;
}

namespace {

template <class Owner>
bool leadsOn(const Owner& owner, std::string_view path) {
    for (const Attribute<Owner>& attribute : attributes<Owner>()) {
        const bool isLonger = attribute.name.size() > path.size() && attribute.name[path.size()] == '.';
        if (isLonger && isSameName(attribute.name.substr(0, path.size()), path) && findAttribute(owner, attribute.name))
            return true;
    }
    return false;
}

}   // namespace

bool isPath(const Description& description, std::string_view path) {
    uint32_t band = 0;
    if (findBand(description, path, band) || description.findPart(path) || leadsOn(description, path)) return true;
    for (const Group& group : description.groups)
        if (isSameName(group.name, path)) return true;
    const size_t point = path.find('.');
    const Part* part = point == path.npos ? nullptr : description.findPart(path.substr(0, point));
    return part && leadsOn(*part, path.substr(point + 1));
}

}   // namespace presentation
