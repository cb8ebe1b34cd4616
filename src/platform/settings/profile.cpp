// A profile is kept as its lines, so that remarks, blank lines and the order survive every change. Only
// the line that a change is about is written anew.
//
// Names and values are trimmed of blanks, and a value of one pair of quotes around it. What could not be
// read back as it was written is refused: no text that an application stores can become another key or section.

#include "platform/profile.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/blanks.h"
#include "platform/code_page.h"
#include "platform/file_name.h"
#include "platform/hand_out.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/path.h"
#include "platform/settings/settings_text.h"
#include "platform/upper_layers.h"
#include "platform/within_memory.h"

using namespace platform;

namespace {

constexpr const char* user_profile = "win.ini";
// When so many are kept, profileIn drops them all before it adds another.
constexpr size_t most_kept = 64;

// Takes off one pair only, and only of the same mark: `"a'` stays, and so does a single `"`, which
// the size check keeps from counting as both ends.
std::string_view unquoted(std::string_view value) {
    bool quoted = value.size() >= 2 && (value[0] == '"' || value[0] == '\'') && value.back() == value[0];
    return quoted ? value.substr(1, value.size() - 2) : value;
}

bool isOneLine(std::string_view text) {
    return text.find_first_of("\r\n") == std::string_view::npos;
}

struct Line {
    std::string text;   // as it stands in the file
    std::string key;    // empty for a remark or a blank line
    std::string value;

    // The first `=` parts key and value, so `a=b=c` has the key `a` and the value `b=c`. `text`
    // keeps the line untouched, and print uses nothing else of it.
    explicit Line(std::string_view line) : text(line) {
        const std::string_view content = trimmed(line);
        size_t equals = content.find('=');
        if (content.starts_with(';') || equals == std::string_view::npos) return;
        key = trimmed(content.substr(0, equals));
        value = unquoted(trimmed(content.substr(equals + 1)));
    }
};

struct Section {
    std::string header;   // as it stands in the file
    std::string name;
    std::vector<Line> lines;

    // Of several lines with the same key the first counts. An empty key finds nothing, or it would
    // match the remarks and blank lines. The pointer holds only until `lines` changes.
    Line* find(std::string_view key) {
        auto found = std::ranges::find_if(lines, [&](const Line& line) { return paths::sameName(line.key, key); });
        return found == lines.end() || key.empty() ? nullptr : &*found;
    }

    // Before the blank lines that part it from the next section.
    void append(Line line) {
        auto end = lines.end();
        while (end != lines.begin() && trimmed(end[-1].text).empty()) --end;
        lines.insert(end, std::move(line));
    }
};

// `opening_` and `sections_` together hold every line of the file in its order, so that print can
// give it all back. The writing functions below run `set` and `remove` inside `change`, after a
// refresh.
class Profile : public SettingsText {
public:
    using SettingsText::SettingsText;

    // The first section of a name hides later ones of the same name from reading and from `set`.
    Section* find(std::string_view name) {
        auto found = std::ranges::find_if(sections_,
                                          [&](const Section& section) { return paths::sameName(section.name, name); });
        return found == sections_.end() ? nullptr : &*found;
    }

    Line* find(std::string_view section, std::string_view key) {
        Section* found = find(section);
        return found ? found->find(key) : nullptr;
    }

    const std::vector<Section>& sections() const { return sections_; }

    // These tell whether they have changed anything.

    bool set(std::string_view sectionName, std::string_view key, std::string_view value) {
        Section* section = find(sectionName);
        Line* line = section ? section->find(key) : nullptr;
        // The key keeps the spelling it has in the file: setting `SIZE` to 2 where `Size=1` stands
        // writes `Size=2`. The new line goes through the same parser as one that is read, so
        // `text`, `key` and `value` agree.
        Line wanted(inUtf8((line ? line->key : std::string(key)) + "=" + std::string(value)));
        // Compares the whole text, not the value: `Size = 5` set to 5 still becomes `Size=5` and
        // counts as a change.
        if (line && line->text == wanted.text) return false;
        if (line) {
            *line = std::move(wanted);
            return true;
        }
        if (!section) section = &addSection(sectionName);
        section->append(std::move(wanted));
        return true;
    }

    // Takes every line with the key, or a second one, hidden until now, would come to light. An
    // empty key would take the remarks and blank lines along; canBeKey keeps it out.
    bool remove(std::string_view sectionName, std::string_view key) {
        Section* section = find(sectionName);
        return section &&
               std::erase_if(section->lines, [&](const Line& line) { return paths::sameName(line.key, key); }) > 0;
    }

    bool remove(std::string_view section) {
        return std::erase_if(sections_, [&](const Section& each) { return paths::sameName(each.name, section); }) > 0;
    }

protected:
    void clear() override {
        opening_.clear();
        sections_.clear();
    }

    void addLine(std::string_view line) override {
        const std::string_view content = trimmed(line);
        if (content.starts_with('[')) {
            // With a bracket at the end the name may hold others: `[a]b]` is `a]b`. Otherwise the
            // first one ends it, so `[a] x` is `a`, and without one the name runs to the end of
            // the line.
            size_t end = content.ends_with(']') ? content.size() - 1 : std::min(content.find(']'), content.size());
            sections_.push_back({std::string(line), std::string(trimmed(content.substr(1, end - 1))), {}});
        } else if (sections_.empty()) {
            // No lookup reaches these, not even one with a key, but print puts them first again.
            opening_.emplace_back(line);
        } else {
            sections_.back().lines.emplace_back(line);
        }
    }

    std::string print() const override {
        std::string text;
        auto add = [&](const std::string& line) { (text += line) += lineEnd(); };
        std::ranges::for_each(opening_, add);
        for (const Section& section : sections_) {
            add(section.header);
            for (const Line& line : section.lines) add(line.text);
        }
        return text;
    }

private:
    Section& addSection(std::string_view name) {
        // A blank line parts the new section from the last. It belongs to the section before,
        // whose `append` puts later keys above it.
        if (!sections_.empty()) sections_.back().lines.emplace_back("");
        return sections_.emplace_back(Section{inUtf8("[" + std::string(name) + "]"), inUtf8(std::string(name)), {}});
    }

    std::vector<std::string> opening_;   // the lines before the first section
    std::vector<Section> sections_;
};

CRITICAL_SECTION profiles_lock;   // guards the profiles that are kept, and each of them

// Null and empty mean the user's profile. `app.ini` is looked for in the settings root, but any
// separator or colon, as in `C:\app.ini`, makes the name a path of its own.
std::string pathOf(const char* file) {
    const char* name = file && *file ? file : user_profile;
    const bool bare = !std::strpbrk(name, "\\/:");
    return hostPath(bare ? settingsRoot() + "/" + name : name);
}

// Call it with `profiles_lock` held. The reference is good only under that lock and until the next
// call, which may empty the map.
Profile& profileIn(const char* file) {
    auto& kept = lasting<std::map<std::string, Profile>>();
    std::string path = pathOf(file);
    auto found = kept.find(path);
    if (found == kept.end()) {
        if (kept.size() >= most_kept) kept.clear();
        found = kept.try_emplace(path, path).first;
    }
    return found->second;
}

// Reading and writing both come through here, so neither works on lines kept from an earlier call
// without a refresh.
Profile& newestProfile(const char* file) {
    Profile& profile = profileIn(file);
    profile.refresh();
    return profile;
}

// One byte is held back for the second NUL. With a size of 8, at most 6 characters are copied, the
// first NUL stands at 6 and the other at 7. Below 2 there is no room for both.
uint32_t handOutList(const std::string& names, char* buffer, uint32_t size) {
    if (size < 2) return handOutCut("", buffer, size);
    const uint32_t length = handOutCut(names, buffer, size - 1);
    buffer[length + 1] = 0;   // one NUL ends the last name, also when it is cut, and one the list
    return length;
}

// The member pointer chooses between the names of sections and the keys of lines. Remarks and
// blank lines have an empty key and are left out; a name that stands twice is listed twice.
template <class Item>
uint32_t handOutNames(std::span<const Item> items, std::string Item::*name, char* buffer, uint32_t size) {
    std::string names;
    for (const Item& item : items)
        if (!(item.*name).empty()) names.append(item.*name) += '\0';
    return handOutList(names, buffer, size);
}

bool canBeName(std::string_view name) {
    return !name.empty() && isOneLine(name);
}

// Each of these would read back as something else: `;` in front as a remark, `[` as a section, and
// the key `a=b` with the value `c` as `a` with `b=c`. Expects a trimmed name.
bool canBeKey(std::string_view name) {
    return canBeName(name) && name[0] != ';' && name[0] != '[' && name.find('=') == std::string_view::npos;
}

// A null section goes before a null key. A key that is there with an empty value gives the empty
// text, not the fallback. `fallback` must not be null, as a string view is made of it.
uint32_t handOutSetting(const char* section, const char* key, const char* fallback, char* buffer, uint32_t size,
                        const char* file) {
    Locked guard(profiles_lock);
    Profile& profile = newestProfile(file);
    if (!section) return handOutNames<Section>(profile.sections(), &Section::name, buffer, size);
    if (!key) {
        Section* found = profile.find(trimmed(section));
        return handOutNames<Line>(found ? std::span(found->lines) : std::span<Line>(), &Line::key, buffer, size);
    }
    Line* line = profile.find(trimmed(section), trimmed(key));
    return handOutCut(line ? std::string_view(line->value) : fallback, buffer, size);
}

// Dates are read as they are written, also where a person tells only one of the two: the order stands for the pictures,
// and the short picture for an order.
constexpr struct {
    // The index is the value of `iDate`. The entry for 0 holds null pointers, so datePicture
    // returns before it gets there.
    const char *shortDate, *longDate;
} pictures_by_order[] = {
    {}, {"dd/mm/yy", "d mmmm yyyy"}, {"yy/mm/dd", "yyyy mmmm d"}};   // months first: the caller's own

bool isRegional(const char* section, const char* key, const char* name) {
    return section && key && paths::sameName(section, "intl") && paths::sameName(key, name);
}

// The unit that comes first in the stored short picture decides: `M/d/yy` gives 0, `dd.mm.yy` 1
// and `yyyy-mm-dd` 2.
int32_t dateOrder(int32_t fallback) {
    char picture[128];
    // Not through GetProfileStringA: that asks datePicture, which asks for `iDate` and so comes
    // back here without end.
    GetPrivateProfileStringA("intl", "sShortDate", "", picture, sizeof picture, nullptr);
    const char* first = std::strpbrk(picture, "mMdDyY");
    if (!first) return fallback;
    // Makes the letter a small one.
    const char unit = *first | 0x20;
    return unit == 'm' ? 0 : unit == 'd' ? 1 : 2;
}

// Gives only the fallback, so a stored picture still wins. With nothing but `sShortDate=dd.mm.yy`
// stored, `iDate` comes out as 1, and the long picture becomes `d mmmm yyyy`.
const char* datePicture(const char* section, const char* key, const char* fallback) {
    const bool isShort = isRegional(section, key, "sShortDate");
    if (!isShort && !isRegional(section, key, "sLongDate")) return fallback;
    const int32_t order = GetProfileIntA("intl", "iDate", 0);
    if (order != 1 && order != 2) return fallback;
    return isShort ? pictures_by_order[order].shortDate : pictures_by_order[order].longDate;
}

}   // namespace

uint32_t GetPrivateProfileStringA(const char* section, const char* key, const char* fallback, char* buffer,
                                  uint32_t size, const char* file) {
    if (!fallback) fallback = "";
    // No real length reaches this value, so it can mark that handOutSetting did not get through.
    constexpr uint32_t unknown = UINT32_MAX;
    const uint32_t length =
        withinMemory(unknown, [&] { return handOutSetting(section, key, fallback, buffer, size, file); });
    if (length != unknown) return length;
    // A list has no fallback; it comes out empty, with both its NULs where there is room.
    if (!section || !key) fallback = "";
    if (size > 1) buffer[1] = 0;   // ends a list of names too
    return handOutCut(fallback, buffer, size);
}

int32_t GetPrivateProfileIntA(const char* section, const char* key, int32_t fallback, const char* file) {
    if (!section || !key) return fallback;
    return withinMemory(fallback, [&] {
        Locked guard(profiles_lock);
        Line* line = newestProfile(file).find(trimmed(section), trimmed(key));
        if (!line) return fallback;
        int32_t number = 0;
        // from_chars takes a minus but no plus, so one plus is skipped. It stops at the first
        // character that doesn't fit: `12px` gives 12. A text without a number, or one too large,
        // leaves 0; the fallback is only for a missing key.
        const char* digits = line->value.c_str() + line->value.starts_with('+');
        std::from_chars(digits, line->value.c_str() + line->value.size(), number);
        return number;
    });
}

int32_t WritePrivateProfileStringA(const char* section, const char* key, const char* value, const char* file) {
    // All checks come before the lock and the file, so a refused call changes nothing.
    if (!section || !canBeName(trimmed(section)) || (key && !canBeKey(trimmed(key)))) return 0;
    if (value && !isOneLine(value)) return 0;
    return withinMemory(0, [&] {
        const std::string_view in = trimmed(section), name = key ? trimmed(key) : "";
        Locked guard(profiles_lock);
        Profile& profile = newestProfile(file);
        // Deleting what isn't there succeeds without a change to the file, here and for a single
        // key.
        if (!key) return !profile.find(in) || profile.change([&] { return profile.remove(in); });
        if (!value) return !profile.find(in, name) || profile.change([&] { return profile.remove(in, name); });
        return profile.change([&] { return profile.set(in, name, value); });
    });
}

uint32_t GetProfileStringA(const char* section, const char* key, const char* fallback, char* buffer, uint32_t size) {
    const bool namesPrinters =
        section && (paths::sameName(section, "devices") ||
                    (key && paths::sameName(section, "windows") && paths::sameName(key, "device")));
    if (namesPrinters) {
        // What the user's profile holds goes before the built-in printer. The empty fallback makes
        // a length of 0 mean that nothing was found there.
        if (const uint32_t length = GetPrivateProfileStringA(section, key, "", buffer, size, nullptr)) return length;
        const std::string known = withinMemory(std::string(), [&] { return printerSetting(section, key); });
        if (!known.empty()) return key ? handOutCut(known, buffer, size) : handOutList(known, buffer, size);
    }
    return GetPrivateProfileStringA(section, key, datePicture(section, key, fallback), buffer, size, nullptr);
}

int32_t GetProfileIntA(const char* section, const char* key, int32_t fallback) {
    // Worked out before the lock is taken for the value itself; a stored `iDate` still wins, as
    // this only replaces the fallback.
    if (isRegional(section, key, "iDate")) fallback = dateOrder(fallback);
    return GetPrivateProfileIntA(section, key, fallback, nullptr);
}

int32_t WriteProfileStringA(const char* section, const char* key, const char* value) {
    return WritePrivateProfileStringA(section, key, value, nullptr);
}
