#include "toolkit/printing/document.h"

#include <cairo-pdf.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>
#include <cstdlib>
#include <cstring>

#include "platform/files/host_error.h"
#include "platform/files/host_file.h"
#include "platform/path.h"
#include "platform/text.h"

namespace platform::printing {

namespace {

constexpr double points_per_inch = 72;
constexpr uint32_t longest_name = 200;   // in bytes; the host allows 255

std::string folderOfDocuments() {
    const char* home = std::getenv("HOME");
    const std::string own = home && *home ? home : ".";
    struct stat status;
    const std::string documents = own + "/Documents";
    return stat(documents.c_str(), &status) == 0 && S_ISDIR(status.st_mode) ? documents : own;
}

// A title may hold anything, also what would lead to another folder.
std::string nameFrom(std::string title) {
    title.resize(wholeCharacters(title.data(), std::min<uint32_t>(longest_name, static_cast<uint32_t>(title.size()))));
    for (char& character : title)
        if (static_cast<unsigned char>(character) < ' ' || std::strchr("/\\:*?\"<>|\x7F", character)) character = '_';
    const size_t first = title.find_first_not_of(" ."), last = title.find_last_not_of(" .");
    return first == std::string::npos ? "Document" : title.substr(first, last + 1 - first);
}

// Sets `errno` when it may not.
bool mayBeReplaced(const std::string& file) {
    struct stat status;
    if (stat(file.c_str(), &status) != 0) return true;
    if (S_ISREG(status.st_mode)) return access(file.c_str(), W_OK) == 0;
    errno = EACCES;
    return false;
}

}   // namespace

std::unique_ptr<Document> Document::begin(std::string title, const char* file, const Sheet& sheet) {
    std::unique_ptr<Document> document(new Document);
    document->isNamed_ = file && *file;
    document->start_ = document->isNamed_ ? hostPath(file) : folderOfDocuments() + "/" + nameFrom(title);
    if (!document->isNamed_ || mayBeReplaced(document->start_)) document->file_.emplace(document->start_);
    if (!document->file_ || !*document->file_) return hostCallFailed(document->start_), nullptr;
    const double scale = points_per_inch / sheet.pixelsPerInch * sheet.percent / 100;
    const auto write = [](void* document, const unsigned char* data, unsigned int size) {
        return static_cast<Document*>(document)->write(data, size) ? CAIRO_STATUS_SUCCESS : CAIRO_STATUS_WRITE_ERROR;
    };
    document->surface_ =
        cairo_pdf_surface_create_for_stream(write, document.get(), sheet.size.cx * scale, sheet.size.cy * scale);
    cairo_pdf_surface_set_metadata(document->surface_, CAIRO_PDF_METADATA_TITLE, title.c_str());
    document->canvas_ = cairo_create(document->surface_);
    cairo_scale(document->canvas_, scale, scale);
    cairo_translate(document->canvas_, sheet.margin, sheet.margin);
    return document->isWell() ? std::move(document) : nullptr;
}

Document::~Document() {
    if (canvas_) cairo_destroy(canvas_);
    if (surface_) {
        cairo_surface_finish(surface_);
        cairo_surface_destroy(surface_);
    }
}

bool Document::write(const unsigned char* data, size_t size) {
    if (waiting_ + size > sizeof buffer_ && !flush()) return false;
    if (size > sizeof buffer_) {
        if (!hostError_ && !writeAll(**file_, {reinterpret_cast<const char*>(data), size})) hostError_ = errno;
        return !hostError_;
    }
    std::memcpy(buffer_ + waiting_, data, size);
    waiting_ += size;
    return !hostError_;
}

bool Document::flush() {
    if (!hostError_ && !writeAll(**file_, {buffer_, waiting_})) hostError_ = errno ? errno : ENOSPC;
    waiting_ = 0;
    return !hostError_;
}

bool Document::isWell() {
    if (hostError_) {
        errno = hostError_;
        return hostCallFailed();
    }
    const bool isWell = (!canvas_ || !cairo_status(canvas_)) && !cairo_surface_status(surface_);
    return isWell || refuse(ERROR_NOT_ENOUGH_MEMORY);   // what else Cairo could complain about is never asked of it
}

bool Document::endPage() {
    cairo_show_page(canvas_);
    ++pages_;
    return isWell();
}

bool Document::finish() {
    if (!pages_) return isWell();
    if (!isWell()) return false;
    cairo_destroy(canvas_);
    canvas_ = nullptr;
    cairo_surface_finish(surface_);
    flush();
    return isWell() && (isNamed_ ? file_->replace() : takeFreeName());
}

bool Document::takeFreeName() {
    if (!file_->reachDisk()) return false;
    constexpr int32_t most = 10000;
    for (int32_t number = 1; number < most; ++number) {
        if (file_->takeName(start_ + (number > 1 ? " (" + std::to_string(number) + ")" : "") + ".pdf")) return true;
        if (GetLastError() != ERROR_ALREADY_EXISTS) return false;
    }
    return false;
}

}   // namespace platform::printing
