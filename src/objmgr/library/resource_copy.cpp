// Copies what an application needs besides its compiled classes: files such as pictures, and objects of other
// libraries.

#include <exception>
#include <string_view>

#include "objmgr/library/entries.h"
#include "objmgr/library/open.h"
#include "platform/resources.h"
#include "toolkit/message.h"
#include "toolkit/user.h"

using namespace library;

namespace {

constexpr uint32_t text_not_found = 21303;
constexpr uint32_t piece_size = 4000;

struct Resource {
    std::string line;
    std::string library;   // empty for a file
    std::string object;
};

// The next line that is not empty; none at the end.
std::optional<Resource> nextResource(std::string_view& text) {
    // The lengths are given because the sets contain a NUL, at which a plain literal would end.
    constexpr std::string_view line_ends("\r\n\0", 3), between(" \r\n\0", 4);
    // If only blanks and line ends are left, the search gives npos, and min makes that the whole
    // rest.
    text.remove_prefix(std::min(text.find_first_not_of(between), text.size()));
    if (text.empty()) return {};
    Resource resource;
    resource.line = text.substr(0, text.find_first_of(line_ends));
    text.remove_prefix(resource.line.size());
    const std::string& line = resource.line;
    const size_t bracket = line.rfind('(');
    // The line can't be empty here, as its first character is no line end, so back() is allowed.
    // In "app.lib(d_list)" the bracket is at 7 of 15 characters, so the library is "app.lib" and
    // the object the 15 - 7 - 2 = 6 characters "d_list".
    if (line.back() == ')' && bracket != std::string::npos) {
        resource.library = line.substr(0, bracket);
        resource.object = line.substr(bracket + 1, line.size() - bracket - 2);
    }
    return resource;
}

int32_t copyObject(STG_CONTEXT* context, const std::string& library, std::string name, LMI_LIBRARY& target) {
    const OpenLibrary source(context, library.c_str(), lmi_read);
    if (!source) return lmi_file_error;
    int32_t result = LMI_OpenEntry(source.get(), name.data(), lmi_read, nullptr);
    if (result < 0) return result;
    // The entry is still open in `source`, whose reader gives the content, so `source` must live
    // until storeEntry is done.
    return storeEntry(target, name.c_str(), source->comment, source->entry.modified, *source->reader);
}

int32_t copyFile(std::string path, LMI_LIBRARY& target) {
    HANDLE file = CreateFileA(path.c_str(), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING);
    if (file == INVALID_HANDLE_VALUE) return lmi_file_error;
    int32_t result = LMI_OpenEntry(&target, path.data(), lmi_write, nullptr);
    char piece[piece_size];
    // Not 0, so that the loop runs a first time. After that a read of 0 bytes marks the end: 10000
    // bytes come as 4000, 4000, 2000 and 0.
    uint32_t length = 1;
    while (result >= 0 && length > 0) {
        if (!ReadFile(file, piece, sizeof piece, &length))
            result = lmi_file_error;
        else if (length > 0)
            result = LMI_WriteEntry(&target, piece, static_cast<int32_t>(length));
    }
    CloseHandle(file);
    if (result >= 0) return LMI_CloseEntry(&target);
    // Closing is left for an entry that was written to its end; after a failure it is abandoned
    // instead.
    abandonEntry(target);
    return result;
}

int32_t copyResource(STG_CONTEXT* context, const Resource& resource, LMI_LIBRARY& target) {
    if (resource.library.empty()) return copyFile(resource.line, target);
    const int32_t result = copyObject(context, resource.library, resource.object + ".rso", target);
    if (result < 0) return result;
    const int32_t binary = copyObject(context, resource.library, resource.object + ".bin", target);
    // An object may have no binary part, so only that one code counts as success; the ".rso" entry
    // must be there.
    return binary == lmi_no_entry ? 0 : binary;
}

// Used when the caller has only a path: the target is opened and closed anew for each resource.
int32_t copyInto(STG_CONTEXT* context, const Resource& resource, const char* path) {
    const OpenLibrary target(context, path, lmi_write);
    if (!target) return lmi_file_error;
    std::string known = resource.library.empty() ? resource.line : resource.library;
    if (LMI_EntryExists(target.get(), known.data()) == 0) return 0;
    return copyResource(context, resource, *target);
}

bool goesOnWithout(const Resource& resource, HWND window) {
    // Without a window there is nobody to ask, so the copying goes on.
    if (!window) return true;
    char caption[256] = "";
    GetWindowTextA(window, caption, sizeof caption);
    std::string question = platform::findString(text_not_found);
    // The message must contain a %s. Without it find gives npos and replace throws, which ends the
    // whole call with lmi_file_error.
    question.replace(question.find("%s"), 2, resource.line);
    return MessageBoxA(window, question.c_str(), caption, MB_YESNO | MB_ICONQUESTION) == IDYES;
}

}   // namespace

int32_t LMI_CopyResourceFileBuffer(STG_CONTEXT* context, HWND window, LMI_LIBRARY* target, const char* targetPath,
                                   const char* text, int32_t length) try {
    if (!target && isEmpty(targetPath)) return lmi_bad_name;
    if (!context) return lmi_no_context;
    if (!text || length < 0) return lmi_no_buffer;
    int32_t result = 0;
    // The length sets the end, so the text needs no NUL.
    std::string_view rest(text, static_cast<size_t>(length));
    while (std::optional<Resource> resource = nextResource(rest)) {
        const int32_t copied =
            target ? copyResource(context, *resource, *target) : copyInto(context, *resource, targetPath);
        if (copied >= 0) continue;
        // A later success doesn't reset this: if the second of three resources fails and the third
        // is copied, the code of the second is returned.
        result = copied;
        if (!goesOnWithout(*resource, window)) break;
    }
    return result;
} catch (const std::exception&) {
    return lmi_file_error;
}
