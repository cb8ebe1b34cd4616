// Writes a description down again, and answers for its attributes.

#include <algorithm>

#include "text/attributes.h"
#include "text/text.h"

namespace presentation {

namespace {

std::string quoted(std::string_view text) {
    std::string out = "\"";
    for (const char c : text) {
        if (c == '"' || c == '~') out += '~';
        out += c;
    }
    return out + '"';
}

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

namespace {

template <class Owner>
std::optional<std::string> described(const Owner& owner, std::string_view attribute) {
    const Attribute<Owner>* found = findAttribute(owner, attribute);
    return found ? std::optional(valueOf(owner, *found)) : std::nullopt;
}

}   // namespace

std::optional<std::string> describe(const Description& description, std::string_view path) {
    if (isSameName(path, "rowscape.syntax")) return written(description);
    if (isSameName(path, "rowscape.columns")) return std::to_string(description.columnCount());
    if (isSameName(path, "rowscape.parts")) {
        std::string names;
        for (const Part& part : description.parts)
            if (!part.name.empty()) names += (names.empty() ? "" : "\t") + part.name;
        return names;
    }
    const size_t point = path.find('.');
    if (point == path.npos) return {};
    const std::string_view first = path.substr(0, point), rest = path.substr(point + 1);
    if (std::optional<std::string> value = described(description, path)) return value;
    if (isSameName(first, "header")) return described(description.bands[description.bandOf(BandKind::header)], rest);
    if (isSameName(first, "detail")) return described(description.bands[description.bandOf(BandKind::detail)], rest);
    if (isSameName(first, "footer")) return described(description.bands[description.bandOf(BandKind::footer)], rest);
    if (const Part* part = description.findPart(first)) return described(*part, rest);
    for (uint32_t i = 0; i < description.groups.size(); ++i) {
        if (!isSameName(description.groups[i].name, first)) continue;
        if (rest.size() > 7 && isSameName(rest.substr(0, 7), "header."))
            return described(description.bands[description.bandOf(BandKind::group_header, i + 1)], rest.substr(7));
        if (rest.size() > 7 && isSameName(rest.substr(0, 7), "footer."))
            return described(description.bands[description.bandOf(BandKind::group_footer, i + 1)], rest.substr(7));
        return described(description.groups[i], rest);
    }
    return {};
}

}   // namespace presentation
