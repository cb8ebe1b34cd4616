// What is built can be copied anywhere as a folder: the executable with the application's own library in it, the other
// libraries beside it, and the run time.

#include "commands.h"

#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "objmgr/development/build.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/session/lifetime.h"
#include "project.h"

namespace fs = std::filesystem;

namespace {

int failed(const std::string& what) {
    std::fprintf(stderr, "kz: %s\n", what.c_str());
    return 1;
}

// A failed build leaves what was there before.
class NewFile {
public:
    explicit NewFile(const fs::path& file) : file_(file), made_(file) {
        made_.replace_extension(".new" + file.extension().string());
        remove();
    }
    ~NewFile() { remove(); }
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;
    std::string made() const { return made_.string(); }
    bool keep() const {
        std::error_code failure;
        fs::rename(made_, file_, failure);
        return !failure;
    }

private:
    void remove() const {
        std::error_code none;
        fs::remove(made_, none);
    }
    fs::path file_, made_;
};

void tellErrors(obThis* session) {
    for (const char* text : itemsOf<char>(ob_get_link_error_list(session))) std::fprintf(stderr, "kz: %s\n", text);
}

// Programs that run keep the file that they have opened.
bool copyRunTime(const fs::path& folder) {
    std::error_code failure;
    const fs::path source = fs::read_symlink("/proc/self/exe", failure).parent_path() / "rari80.dll",
                   target = folder / source.filename();
    if (fs::exists(target, failure) && fs::last_write_time(target, failure) >= fs::last_write_time(source, failure))
        return true;
    const NewFile copy(target);
    fs::copy_file(source, copy.made(), failure);
    return !failure && copy.keep();
}

int build(const project::Project& application, fs::path target) {
    if (target.extension() != ".exe") target += ".exe";
    const fs::path folder = fs::absolute(target).parent_path();
    std::error_code failure;
    fs::create_directories(folder, failure);

    const project::Session session(project::filesOf(application));
    const std::string main = application.libraries[0].file.string();
    ob_set_default_appl(session.session, main.c_str(), application.name.c_str());

    // Other libraries are delivered whole, beside the executable.
    SH_LIST* list = shlist_new(session.session->heap, nullptr);
    std::vector<std::string> names = project::filesOf(application);
    std::vector<OB_DEPLOY_ITEM> items;
    for (size_t i = 0; i < names.size(); ++i) items.push_back({i ? 1 : 0, names[i].c_str(), {}});
    for (size_t i = 0; i < items.size(); ++i) {
        shlist_insert(list, &items[i]);
        if (!items[i].separate) continue;
        const NewFile library(folder / (fs::path(names[i]).stem().string() + ".kzd"));
        const std::string made = library.made();
        KZ_BUILD_PARAMETERS build = {};
        build.source = names[i].c_str();
        build.target = made.c_str();
        if (!ob_create_library(session.session, &build) || !library.keep())
            return failed("the library " + fs::path(names[i]).stem().string() + " can't be built");
    }
    const NewFile executable(target);
    const std::string made = executable.made();
    KZ_BUILD_PARAMETERS build = {};
    build.target = made.c_str();
    build.deployList = list;
    const int32_t isBuilt = ob_create_executable(session.session, &build);
    tellErrors(session.session);
    if (!isBuilt || !executable.keep()) return failed(target.string() + " can't be built");
    if (!copyRunTime(folder)) return failed("the run time can't be copied to " + folder.string());
    std::printf("%s\n", target.c_str());
    return 0;
}

}   // namespace

int buildCommand(int count, char** arguments) {
    const char *folder = nullptr, *target = nullptr;
    for (int i = 0; i < count; ++i) {
        if (std::strcmp(arguments[i], "-o") == 0 && i + 1 < count)
            target = arguments[++i];
        else if (!folder && arguments[i][0] != '-')
            folder = arguments[i];
        else
            count = 0;
    }
    if (!count || !folder || !target) {
        std::fputs(
            "Usage: kz build FOLDER -o NAME\n\nCompiles the application in the folder and builds NAME.exe, with the "
            "libraries that it needs beside it.\nThe folder of NAME is all that has to be copied to another machine.\n",
            stderr);
        return 2;
    }
    project::Project application;
    const fs::path from = fs::current_path();
    if (!project::enter(folder, application) || !project::compile(application)) return 1;
    fs::current_path(from);
    return build(application, target);
}
