// The browser gets ordinary files: all pages are unpacked into a folder of the person's. It reads on when the application has ended, so the
// folder stays, until the application has been started again and shows that help anew.
//
// Pages name each other without regard to case, but the disk has it. Where a page spells a name otherwise, a symbolic link has that
// spelling. What a file calls its parts is never followed out of the folder.

#include "platform/help_file.h"

#include <chm_lib.h>

#include <array>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <set>
#include <string_view>
#include <vector>

#include "platform/code_page.h"
#include "platform/file_address.h"
#include "platform/lasting.h"
#include "platform/late/late.h"
#include "platform/lock.h"
#include "platform/path.h"
#include "platform/settings/settings_text.h"
#include "platform/text.h"
#include "platform/types.h"
#include "platform/user.h"
#include "platform/within_memory.h"

namespace fs = std::filesystem;

namespace platform {

namespace {

std::string lower(std::string_view text) {
    std::string result(text);
    for (char& each : result)
        if (each >= 'A' && each <= 'Z') each += 'a' - 'A';
    return result;
}

std::string readable(std::string text) {   // old files have a code page
    return isUtf8(text) ? text : fromCodePage(text, CodePage::western);
}

// "pages/./a.htm" and "/pages/x/../a.htm" without detours. Empty for what leads out.
std::string normal(std::string_view name) {
    std::vector<std::string_view> parts;
    while (!name.empty()) {
        const size_t end = std::min(name.find_first_of("/\\"), name.size());
        const std::string_view part = name.substr(0, end);
        name.remove_prefix(std::min(end + 1, name.size()));
        if (part.empty() || part == ".") continue;
        if (part != "..") {
            parts.push_back(part);
        } else if (parts.empty()) {
            return "";
        } else {
            parts.pop_back();
        }
    }
    std::string result;
    for (const std::string_view part : parts) result.append(result.empty() ? "" : "/").append(part);
    return result;
}

// ---- the file ---------------------------------------------------------------------------------------------------------------

class HelpFile {
public:
    explicit HelpFile(const std::string& path) : file_(chm_open(path.c_str())) {}
    ~HelpFile() {
        if (file_) chm_close(file_);
    }
    HelpFile& operator=(HelpFile&&) = delete;
    explicit operator bool() const { return file_; }

    std::string read(const std::string& name) const {   // empty for one that isn't there
        chmUnitInfo unit;
        if (chm_resolve_object(file_, ('/' + name).c_str(), &unit) != CHM_RESOLVE_SUCCESS) return "";
        std::string bytes;
        readParts(unit, [&](std::string_view part) { return bytes.append(part), true; });
        return bytes;
    }
    // Calls `take(name, unit)` for each page and picture, until it answers false.
    bool each(const std::function<bool(const char* name, chmUnitInfo& unit)>& take) const {
        const auto hand = [](chmFile*, chmUnitInfo* unit, void* taker) {
            const auto& call = *static_cast<const std::function<bool(const char*, chmUnitInfo&)>*>(taker);
            return withinMemory(false, [&] { return call(unit->path, *unit); }) ? CHM_ENUMERATOR_CONTINUE
                                                                                : CHM_ENUMERATOR_FAILURE;
        };
        return chm_enumerate(file_, CHM_ENUMERATE_NORMAL | CHM_ENUMERATE_FILES, hand,
                             const_cast<void*>(static_cast<const void*>(&take)));
    }
    // What the unit claims as its length is believed only as far as there are bytes.
    template <class Take>
    bool readParts(chmUnitInfo& unit, Take take) const {
        std::array<char, 1 << 14> part;
        for (uint64_t at = 0; at < unit.length;) {
            const auto count =
                chm_retrieve_object(file_, &unit, reinterpret_cast<unsigned char*>(part.data()), at, part.size());
            if (count <= 0) break;
            if (!take(std::string_view(part.data(), static_cast<size_t>(count)))) return false;
            at += static_cast<uint64_t>(count);
        }
        return true;
    }

private:
    chmFile* const file_;
};

template <class Number>
Number numberAt(std::string_view bytes, size_t place) {   // 0 after the end
    Number number = 0;
    if (place + sizeof number <= bytes.size()) std::memcpy(&number, bytes.data() + place, sizeof number);
    return number;
}
std::string textAt(std::string_view bytes, size_t place) {
    if (place >= bytes.size()) return "";
    bytes.remove_prefix(place);
    return std::string(bytes.substr(0, bytes.find('\0')));
}

enum Setting : uint16_t { index_of_keywords = 1, first_page = 2 };

std::string settingOf(const HelpFile& file, Setting wanted) {
    const std::string settings = file.read("#SYSTEM");
    constexpr size_t head = 2 * sizeof(uint16_t);   // what it is, and its length
    for (size_t at = sizeof(uint32_t); at + head <= settings.size();) {
        const auto kind = numberAt<uint16_t>(settings, at), length = numberAt<uint16_t>(settings, at + 2);
        if (kind == wanted) return textAt(std::string_view(settings).substr(0, at + head + length), at + head);
        at += head + length;
    }
    return "";
}

std::string pageOfNumber(const HelpFile& file, uint32_t number) {
    const std::string pairs = file.read("#IVB");
    for (size_t at = sizeof(uint32_t); at + 2 * sizeof(uint32_t) <= pairs.size(); at += 2 * sizeof(uint32_t))
        if (numberAt<uint32_t>(pairs, at) == number)
            return textAt(file.read("#STRINGS"), numberAt<uint32_t>(pairs, at + sizeof(uint32_t)));
    return "";
}

// ---- the index: <OBJECT> <param name="Name" value="prices"> <param name="Local" value="prices.htm"> </OBJECT> …

std::string attributeOf(std::string_view tag, std::string_view name) {
    const size_t start = lower(tag).find(std::string(name) + "=\"");
    if (start == std::string_view::npos) return "";
    tag.remove_prefix(start + name.size() + 2);
    std::string value(tag.substr(0, tag.find('"')));
    constexpr std::pair<std::string_view, char> signs[] = {
        {"&quot;", '"'}, {"&lt;", '<'}, {"&gt;", '>'}, {"&amp;", '&'}};
    for (const auto& [written, sign] : signs)
        for (size_t at = 0; (at = value.find(written, at)) != std::string::npos; ++at)
            value.replace(at, written.size(), 1, sign);
    return value;
}

std::string pageOfKeyword(const HelpFile& file, const std::string& keyword) {
    const std::string index = readable(file.read(normal(settingOf(file, index_of_keywords))));
    bool isKeyword = false, hasName = false;
    for (size_t at = 0; (at = index.find('<', at)) != std::string::npos; ++at) {
        const std::string_view tag = std::string_view(index).substr(at, index.find('>', at) - at);
        const std::string kind = lower(tag.substr(0, 7));
        if (kind == "<object") isKeyword = hasName = false;
        if (kind != "<param ") continue;
        const std::string name = lower(attributeOf(tag, " name"));
        if (name == "name" && !std::exchange(hasName, true))   // titles of its pages follow
            isKeyword = lstrcmpiA(attributeOf(tag, " value").c_str(), keyword.c_str()) == 0;
        if (name == "local" && isKeyword) return attributeOf(tag, " value");
    }
    return "";
}

// ---- unpacked ---------------------------------------------------------------------------------------------------------------

class Unpacked {
public:
    // False when not all could be written.
    bool fill(const HelpFile& file, const fs::path& folder) {
        folder_ = folder;
        const bool isWhole = file.each([&](const char* path, chmUnitInfo& unit) {
            const std::string name = normal(path);
            return name.empty() || write(file, name, unit);
        });
        for (const std::string& name : named_) addSpelling(name);
        return isWhole;
    }
    // The name on the disk, empty for none.
    std::string find(const std::string& name) const {
        const auto found = names_.find(lower(normal(name)));
        return found == names_.end() ? "" : found->second;
    }

private:
    bool write(const HelpFile& file, const std::string& name, chmUnitInfo& unit) {
        const fs::path place = folder_ / placeFor(name);
        std::error_code ignored;
        fs::create_directories(place.parent_path(), ignored);
        std::ofstream out(place, std::ios::binary);
        if (!out) return true;   // a name that the disk can't have: the others count
        const std::string kind = lower(fs::path(name).extension().string());
        const bool isText = kind == ".htm" || kind == ".html" || kind == ".css";
        std::string text;
        const bool isWhole = file.readParts(unit, [&](std::string_view part) {
            if (isText) text.append(part);
            size_ += part.size();
            return size_ <= largest && out.write(part.data(), static_cast<std::streamsize>(part.size()));
        });
        noteNames(text, name.substr(0, name.rfind('/') + 1));
        return isWhole && out.flush();
    }

    // Its folders may be there already in another spelling.
    std::string placeFor(const std::string& name) {
        std::string place;
        for (size_t start = 0, end; start < name.size(); start = end + 1) {
            end = std::min(name.find('/', start), name.size());
            place += (start ? "/" : "") + name.substr(start, end - start);
            place = names_.emplace(lower(name.substr(0, end)), place).first->second;
        }
        return place;
    }

    // Whatever in a page may be the name of another part. Most is not, and leads nowhere.
    void noteNames(std::string_view text, const std::string& folder) {
        constexpr std::string_view ends = "\"'()<>= \t\r\n";
        for (size_t end; !text.empty(); text.remove_prefix(std::min(end + 1, text.size()))) {
            end = std::min(text.find_first_of(ends), text.size());
            const std::string_view name = text.substr(0, std::min(text.find_first_of("#?"), end));
            if (name.find('.') != std::string_view::npos && name.find(':') == std::string_view::npos)
                named_.insert(normal(folder + withoutEscapes(name)));
        }
    }
    static std::string withoutEscapes(std::string_view name) {   // "%20" is a blank
        std::string result;
        for (size_t at = 0; at < name.size(); ++at) {
            const std::string digits(name.substr(at, 3));
            char* end = nullptr;
            const bool mayBe = digits.size() == 3 && digits[0] == '%';
            const auto code = static_cast<char>(mayBe ? std::strtoul(digits.c_str() + 1, &end, 16) : 0);
            const bool isEscape = code && end == digits.c_str() + 3;
            result += isEscape ? code : name[at];
            if (isEscape) at += 2;
        }
        return result;
    }
    void addSpelling(const std::string& spelled) {
        if (!names_.contains(lower(spelled))) return;
        std::string real;   // the part of it that has been followed
        for (size_t start = 0, end; start < spelled.size(); start = end + 1) {
            end = std::min(spelled.find('/', start), spelled.size());
            const std::string part = spelled.substr(start, end - start), folder = real.empty() ? "" : real + "/";
            real = names_.at(lower(spelled.substr(0, end)));
            if (real == folder + part) continue;
            std::error_code ignored;   // there already, for another page
            fs::create_symlink(real.substr(folder.size()), folder_ / (folder + part), ignored);
        }
    }

    static constexpr uint64_t largest = 1 << 30;   // a file of 10 MB may name the same bytes as a thousand pictures

    fs::path folder_;
    uint64_t size_ = 0;
    std::map<std::string, std::string> names_;   // of files and folders as the disk has them, by those in lower case
    std::set<std::string> named_;                // by pages
};

struct Shown {
    fs::path folder;
    Unpacked content;
};
struct ShownFiles {   // since the start of the process
    CRITICAL_SECTION lock;
    std::map<std::string, Shown> all;
};

// Whoever reads there meanwhile finds the old pages or the new ones.
const Shown* unpack(const HelpFile& file, const std::string& path) {
    auto& files = lasting<ShownFiles>();
    if (const auto found = files.all.find(path); found != files.all.end()) return &found->second;
    makeSettingsRoot();
    const fs::path root = fs::path(settingsRoot()) / "help";
    std::error_code error;
    fs::create_directory(root, error);
    std::string fresh = (root / "XXXXXX").string();
    if (!mkdtemp(fresh.data())) return nullptr;
    char number[20];
    std::snprintf(number, sizeof number, "-%zx", std::hash<std::string>()(path));
    Shown shown{root / (fs::path(path).stem().string() + number), {}};
    bool isThere = shown.content.fill(file, fresh);
    if (isThere) {
        fs::remove_all(shown.folder, error);
        fs::rename(fresh, shown.folder, error);
        isThere = !error;
    }
    if (!isThere) fs::remove_all(fresh, error);
    return isThere ? &files.all.emplace(path, std::move(shown)).first->second : nullptr;
}

// Calls `use(file, path)` for a help file in the current folder, beside the program, or wherever its name says.
template <class Result, class Use>
Result withFile(const std::string& name, Result otherwise, Use use) {
    return withinMemory(otherwise, [&]() -> Result {
        char found[path_size];
        if (!SearchPathA(nullptr, name.c_str(), nullptr, sizeof found, found, nullptr)) return otherwise;
        if (!libraryIsThere("libchm.so.1")) return otherwise;
        const Locked guard(lasting<ShownFiles>().lock);
        const std::string path = hostPath(found);
        const HelpFile file(path);
        return file ? use(file, path) : otherwise;
    });
}

}   // namespace

bool showHelp(const std::string& name, const HelpTopic& topic) {
    return withFile(name, false, [&](const HelpFile& file, const std::string& path) {
        std::string page = topic.page;
        if (topic.number) page = pageOfNumber(file, *topic.number);
        if (!topic.keyword.empty()) page = pageOfKeyword(file, topic.keyword);
        if (page.empty() && !topic.number) page = settingOf(file, first_page);
        const size_t mark = std::min(page.find('#'), page.size());   // a place within the page follows
        const Shown* const shown = unpack(file, path);
        const std::string found = shown ? shown->content.find(page.substr(0, mark)) : "";
        return !found.empty() &&
               openInBrowser((platform::fileAddress((shown->folder / found).native()) + page.substr(mark)).c_str());
    });
}

// .topic 7
// All lines up to the next topic.
std::string textOfHelp(const std::string& name, const std::string& list, uint32_t number) {
    return withFile(name, std::string(), [&](const HelpFile& file, const std::string&) {
        const std::string all = readable(file.read(normal(list)));
        constexpr std::string_view topic = ".topic";
        std::string text;
        bool isWanted = false;
        for (size_t start = 0, end; start < all.size(); start = end + 1) {
            end = std::min(all.find('\n', start), all.size());
            std::string line = all.substr(start, end - start);
            while (!line.empty() && (line.back() == '\r' || line.back() == ' ')) line.pop_back();
            if (lower(line.substr(0, topic.size())) == topic)
                isWanted = std::strtoul(line.c_str() + topic.size(), nullptr, 10) == number;
            else if (isWanted)
                text += text.empty() ? line : '\n' + line;
        }
        return text;
    });
}

}   // namespace platform
