#include "smaller_scripts.h"

#include <algorithm>
#include <cctype>

namespace {

using Lines = std::vector<std::string>;

Lines linesOf(const std::string& text) {
    Lines lines;
    for (size_t at = 0, end; at < text.size(); at = end + 1) {
        end = text.find('\n', at);
        lines.push_back(text.substr(at, end - at));
    }
    return lines;
}

std::string joined(const Lines& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + "\n";
    return text;
}

Lines without(Lines lines, size_t from, size_t count) {
    const auto first = lines.begin() + static_cast<std::ptrdiff_t>(from);
    lines.erase(first, first + static_cast<std::ptrdiff_t>(count));
    return lines;
}

size_t indentOf(const std::string& line) {
    return std::min(line.find_first_not_of(' '), line.size());
}

bool endsBlock(const std::string& line) {
    const std::string_view words = std::string_view(line).substr(indentOf(line));
    return words.starts_with("end ") || words.starts_with("until ");
}

class Smaller {
public:
    Smaller(Sources& sources, const std::function<bool(const Sources&)>& stays) : sources_(sources), stays_(stays) {}

    bool dropLines(size_t file) {
        bool changed = false;
        Lines lines = linesOf(sources_[file].second);
        auto become = [&](Lines fewer) {
            if (!replace(file, joined(fewer))) return false;
            lines = std::move(fewer);
            return changed = true;
        };
        for (size_t i = 0; i < lines.size();) {
            size_t body = i + 1;
            while (body < lines.size() && indentOf(lines[body]) > indentOf(lines[i])) ++body;
            if (body == i + 1) {
                constexpr size_t several = 8;
                if (i + several < lines.size() && become(without(lines, i, several))) continue;
                if (!become(without(lines, i, 1))) ++i;
                continue;
            }
            size_t end = body;   // of the whole block, after its other clauses
            while (end < lines.size() && !endsBlock(lines[end]) && indentOf(lines[end]) >= indentOf(lines[i])) ++end;
            const bool hasEnd = end < lines.size();
            if (hasEnd && become(without(lines, i, end + 1 - i))) continue;
            if (become(without(lines, i, body - i))) continue;
            if (!hasEnd || !become(without(without(lines, end, 1), i, 1))) ++i;
        }
        return changed;
    }

    // What stands in brackets, with a name before them, becomes one of its parts.
    bool shortenExpressions(size_t file) {
        bool changed = false;
        for (size_t at = 0; at < sources_[file].second.size(); ++at)
            while (at < sources_[file].second.size() && sources_[file].second[at] == '(' && shorten(file, at)) {
                changed = true;
                if (at) --at;
            }
        return changed;
    }

private:
    bool replace(size_t file, const std::string& text) {
        Sources changed = sources_;
        changed[file].second = text;
        std::erase_if(changed, [](const auto& source) { return source.second.empty(); });
        if (!stays_(changed)) return false;
        sources_[file].second = text;
        return true;
    }

    bool shorten(size_t file, size_t at) {
        const std::string text = sources_[file].second;
        size_t begin = at, end = at + 1;
        while (begin && (isalnum(text[begin - 1]) || text[begin - 1] == '.')) --begin;
        std::vector<size_t> cuts{at};
        for (int level = 1; end < text.size() && text[end] != '\n'; ++end) {
            if (text[end] == '(' || text[end] == '[') ++level;
            if ((text[end] == ')' || text[end] == ']') && !--level) break;
            if (level == 1 && (text[end] == ' ' || text[end] == ',')) cuts.push_back(end);
        }
        if (end >= text.size() || text[end] != ')') return false;
        cuts.push_back(end);
        for (size_t i = 0; i + 1 < cuts.size(); ++i) {
            const std::string part = text.substr(cuts[i] + 1, cuts[i + 1] - cuts[i] - 1);
            if (!part.empty() && replace(file, text.substr(0, begin) + part + text.substr(end + 1))) return true;
        }
        return false;
    }

    Sources& sources_;
    const std::function<bool(const Sources&)>& stays_;
};

}   // namespace

Sources makeSmaller(Sources sources, const std::function<bool(const Sources&)>& stays) {
    Smaller smaller(sources, stays);
    for (bool changed = true; changed;) {
        changed = false;
        for (size_t file = sources.size(); file--;) changed |= smaller.dropLines(file);
        for (size_t file = sources.size(); file--;) changed |= smaller.shortenExpressions(file);
    }
    std::erase_if(sources, [](const auto& source) { return source.second.empty(); });
    return sources;
}
