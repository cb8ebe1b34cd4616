// The office's own window, for a document that is opened there. The person saves into the file, and the application looks at that.
//
// The window stays when the application lets go of it: there may be something in it that isn't saved. Saving then fails, and the person
// chooses another place.

#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "../office/process.h"

namespace documents {

class OwnWindow {
public:
    // Throws when it can't be opened. With `content` the file is written first, into the profile's folder.
    OwnWindow(std::string file, const class Content* content);

    const std::string& file() const { return file_; }
    bool wasSaved();   // since the last question
    bool isOpen() const { return process_->isRunning(); }

private:
    std::string file_;
    std::filesystem::file_time_type saved_;
    std::unique_ptr<office::Process> process_;
};

}   // namespace documents
