// A mailbox in Maildir form: a folder with a file for each message, which mail servers and other programs use at the same time.
//
// Files in `new` are unread. In `cur` a name ends in ":2," and letters, of which S says that the message was read. What stands
// before that is the message's id, for good. A message is written in `tmp` and moved when it is whole, so nobody sees a part of one.

#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace mail {

bool isOlder(const std::string& a, const std::string& b);   // ids begin with the second of the arrival

class Mailbox {
public:
    explicit Mailbox(std::string folder) : folder_(std::move(folder)) {}

    struct Entry {
        std::string id, folder, file;
        std::string path() const { return folder + file; }
        bool isUnread() const;
    };
    std::vector<Entry> entries() const;   // in the order of their ids
    std::optional<Entry> find(std::string_view id) const;

    std::string add(const std::string& content, bool isUnread) const;   // its id; empty when it can't be written
    bool replace(const Entry& entry, const std::string& content) const;
    bool markRead(const Entry& entry) const;
    bool remove(const Entry& entry) const;

private:
    void makeFolders() const;   // those that are missing
    bool write(const std::string& id, const std::string& content, const std::string& place) const;
    std::string folder_;   // with a slash
};

bool writeAll(int file, std::string_view content);
bool writeFile(const std::string& path, std::string_view content);   // a new one, for its owner alone
std::optional<std::string> readFile(const std::string& path, size_t most = SIZE_MAX);   // nothing for what is no file

}   // namespace mail
