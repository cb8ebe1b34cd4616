#include "own_window.h"

#include <stdexcept>
#include <utility>

#include "content.h"
#include "platform/file_address.h"

using namespace documents;

OwnWindow::OwnWindow(std::string file, const Content* content) : isOfLink_(!content), file_(std::move(file)) {
    if (!office::Process::hasDisplay()) throw std::runtime_error("no display");
    std::error_code failure;
    process_ = std::make_unique<office::Process>([&](const std::string& folder) {
        if (content) {
            std::filesystem::create_directory(folder + "/document", failure);
            file_ = folder + "/document/" + file_;
            if (content->write(file_) < 0) {
                std::filesystem::remove_all(folder, failure);
                throw std::runtime_error("no room");
            }
        }
        saved_ = std::filesystem::last_write_time(file_, failure);
        return std::vector<std::string>{OFFICE_FOLDER "/program/soffice.bin",
                                        "-env:UserInstallation=" + platform::fileAddress(folder), "--norestore",
                                        "--nologo", file_};
    });
    process_->setSeen(true);
}

OwnWindow::~OwnWindow() {
    process_->setSeen(isOfLink_);
}

bool OwnWindow::wasSaved() {
    std::error_code failure;
    const auto now = std::filesystem::last_write_time(file_, failure);
    return !failure && now != std::exchange(saved_, now);
}
