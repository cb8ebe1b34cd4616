// The office's own window, for a document that is opened there, or for the file of a link.
//
// A document's window ends with the document. It stays when the application has crashed: there may be something in it that isn't saved.
// Saving then fails, and the person chooses another place. So does the window of a link, whose file is there all the same.

#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "../office/process.h"

namespace documents {

class OwnWindow {
public:
    // Throws when it can't be opened. With `content` the file is written first, into the profile's folder; without, it is a link's.
    OwnWindow(std::string file, const class Content* content);
    ~OwnWindow();
    OwnWindow& operator=(OwnWindow&&) = delete;

    const std::string& file() const { return file_; }
    bool wasSaved();   // since the last question
    bool isOpen() const { return process_->isRunning(); }
    bool isOfLink() const { return isOfLink_; }
    std::string address() const { return process_->connection(); }   // for scripts

private:
    const bool isOfLink_;
    std::string file_;
    std::filesystem::file_time_type saved_;
    std::unique_ptr<office::Process> process_;
};

}   // namespace documents
