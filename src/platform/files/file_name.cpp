/*
 * Takes paths with drive letters or a leading `\\` apart as plain text and compares names without
 * regard to case. Comparisons move by whole characters as `characterIn` finds them, since one may
 * take more than one byte. `sameName` and `matchesPattern` share one test of equality, while
 * `nameBefore` gives an order for sorting.
 */
#include "platform/file_name.h"

#include "platform/text.h"

using namespace platform;

namespace {

bool hasDriveLetter(std::string_view path) {
    // Setting the bit 0x20 turns `C` (0x43) into `c` (0x63), so one range covers both cases. A
    // path of fewer than two bytes gives 0, which lies outside it.
    const char letter = path.size() > 1 && path[1] == ':' ? static_cast<char>(path[0] | 0x20) : 0;
    return letter >= 'a' && letter <= 'z';
}

// From a place where a character begins.
size_t separatorFrom(std::string_view path, size_t at) {
    // `substr` throws for a start beyond the end, so such a place is drawn back to the end.
    at = std::min(at, path.size());
    return at + paths::firstSeparator(path.substr(at));
}

// A letter that takes more or fewer bytes in the other case is another one, as for `CharLowerA`.
bool sameCharacter(Character a, Character b) {
    return a.size == b.size && (a.code == b.code || lowerCode(a.code) == lowerCode(b.code));
}

}   // namespace

std::string_view paths::driveOf(std::string_view path) {
    if (hasDriveLetter(path)) return path.substr(0, 2);
    if (!path.starts_with(R"(\\)")) return {};
    // In `\\server\share\dir` the inner call stops after `server` and the outer one after `share`,
    // which makes `\\server\share` the drive.
    return path.substr(0, separatorFrom(path, separatorFrom(path, 2) + 1));
}

std::string_view paths::directoryOf(std::string_view path) {
    const size_t last = lastSeparator(path), drive = hasDriveLetter(path) ? 2 : 0;
    if (last == std::string_view::npos) return path.substr(0, drive);
    // A root keeps its separator: `C:\a` gives `C:\`, as the last one stands at 2, right after the
    // drive, while `C:\a\b` gives `C:\a`.
    return path.substr(0, last == drive ? last + 1 : last);
}

std::string_view paths::lastName(std::string_view path) {
    const size_t last = lastSeparator(path);
    return path.substr(last != std::string_view::npos ? last + 1 : hasDriveLetter(path) ? 2 : 0);
}

std::string paths::joinPath(std::string_view directory, std::string_view name) {
    std::string path(directory);
    if (!path.empty() && !endsInSeparator(path)) path += '\\';
    return path += name;
}

std::string paths::withExtension(std::string_view path, std::string_view extension) {
    std::string full(path);
    // Only the last name counts, so a dot in a folder's name does not pass for an extension.
    if (lastName(path).find('.') == std::string_view::npos) full += extension;
    return full;
}

bool paths::sameName(std::string_view a, std::string_view b) {
    // Equal characters have equal sizes here, so names of different lengths can't match, and one
    // index serves for both.
    if (a.size() != b.size()) return false;
    for (size_t at = 0; at < a.size();) {
        const Character x = characterIn(a, at), y = characterIn(b, at);
        if (!sameCharacter(x, y)) return false;
        at += x.size;
    }
    return true;
}

bool paths::matchesPattern(std::string_view name, std::string_view pattern) {
    // The ending `.*` may also stand for nothing: `*.*` is tried as `*` first and so matches a
    // name without a dot.
    if (pattern.ends_with(".*") && matchesPattern(name, pattern.substr(0, pattern.size() - 2))) return true;

    // After a mismatch the last star takes one more character, and matching goes on after it.
    bool starred = false;
    std::string_view nameBehindStar, patternBehindStar;
    while (!name.empty()) {
        if (pattern.starts_with('*')) {
            pattern.remove_prefix(1);
            starred = true;
            nameBehindStar = name;
            patternBehindStar = pattern;
            continue;
        }
        const Character character = characterIn(name);
        if (!pattern.empty() && (pattern[0] == '?' || sameCharacter(character, characterIn(pattern)))) {
            name.remove_prefix(character.size);
            pattern.remove_prefix(characterIn(pattern).size);
            continue;
        }
        if (!starred) return false;
        // With `aab` and `*ab`, the second `a` fails against `b`; the star then takes the first
        // `a`, and `ab` is matched from its start.
        nameBehindStar.remove_prefix(characterIn(nameBehindStar).size);
        name = nameBehindStar;
        pattern = patternBehindStar;
    }
    return pattern.find_first_not_of('*') == std::string_view::npos;
}

bool paths::nameBefore(std::string_view a, std::string_view b) {
    while (!a.empty() && !b.empty()) {
        const Character x = characterIn(a), y = characterIn(b);
        // Capitals decide, so `_` (0x5F) comes after the letters A to Z, which end at 0x5A.
        if (upperCode(x.code) != upperCode(y.code)) return upperCode(x.code) < upperCode(y.code);
        a.remove_prefix(x.size);
        b.remove_prefix(y.size);
    }
    // A name comes before a longer one that it begins; equal names give false, as sorting
    // requires.
    return a.empty() && !b.empty();
}
