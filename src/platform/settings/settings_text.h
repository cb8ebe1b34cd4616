// Settings that several processes read and write: one text file, kept in its parsed form.
//
// The parsed form holds as long as the file's stamp is the one it was read with. The file that was read
// stays open, so that the disk gives its number to no other file. A change takes a lock that holds
// between processes, looks again at what others have written, and puts a new file in the old one's place:
// a writer that is killed leaves the one or the other. A file that cannot be read to its end reads as empty, and
// is never written: nothing in it would be left.
//
// Lines are UTF-8. The file may have another encoding: a mark at its beginning tells it, and without one a text that is not
// UTF-8 is an old one in code page 1252. It keeps its encoding when it is written, so that it never becomes a mixture; only
// a character that the code page lacks makes it UTF-8.
//
// An object belongs to one thread at a time: its owner has a lock for that.

#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "platform/files/descriptor.h"

namespace platform {

// Where settings live: $VELMORANDINE_HOME, else `.velmorandine` in the home folder.
std::string settingsRoot();
void makeSettingsRoot();

class SettingsText {
public:
    explicit SettingsText(std::string hostPath) : path_(std::move(hostPath)) {}
    SettingsText& operator=(SettingsText&&) = delete;
    virtual ~SettingsText() = default;

    bool refresh();   // reads the file anew if it is not the one that was read; false when it cannot be read

    // `edit` changes the newest parsed form and tells whether there is something to write. False when the
    // file cannot be written: then nothing has changed.
    bool change(const std::function<bool()>& edit);

protected:
    // The parsed form is built from lines without their ends. A missing file has none.
    virtual void clear() = 0;
    virtual void addLine(std::string_view line) = 0;
    virtual std::string print() const = 0;
    std::string_view lineEnd() const { return lineEnd_; }   // as the file has it

private:
    struct Stamp {   // all zero for a file that is not there
        uint64_t device = 0, number = 0, size = 0;
        int64_t changed = 0;
        bool operator==(const Stamp&) const = default;
    };
    static Stamp stampOf(int descriptor, const char* path = "");
    struct Encoding;
    static const Encoding encodings[];
    static Descriptor lockFile(const std::string& path);
    // Both are false for a text that is damaged.
    bool decode(std::string& text);
    bool encode(std::string& text) const;
    void parse(std::string_view text);

    std::string path_;
    bool isWhole_ = false;   // the parsed form is what the file holds
    Descriptor file_;
    Stamp stamp_;
    std::string_view lineEnd_ = "\n";
    const Encoding* encoding_ = nullptr;   // null without a mark
    bool isOld_ = false;                   // in code page 1252
};

}   // namespace platform
