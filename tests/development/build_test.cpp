// What development tools build: libraries, an executable's contents, and reports of what an application uses.

#include "development/build.h"

#include <fstream>

#include "../compiler/fixture.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/session/session_parts.h"
#include "platform/file.h"

namespace {

// `demo` uses `n_used`, which inherits from `n_base`, and the function `twice`. Nothing refers to
// `n_idle`, so the tests tell by it whether a build takes everything or just what is used. A new
// reference to it would break them.
const Compiled::Sources sources = {
    {"demo.sra",
     "global type demo from Application\nevent long Open (string commandline)\nend type\n"
     "event long Open (string commandline)\n   n_used used\n   used = create n_used\n   return twice(1)\n"
     "end event\n"},
    {"n_base.sru", "global type n_base from NonVisualObject\nend type\n"},
    {"n_used.sru", "global type n_used from n_base\nend type\n"},
    {"n_idle.sru", "global type n_idle from NonVisualObject\nend type\n"},
    {"twice.srf", "global function long twice (long n)\n   return n * 2\nend function\n"},
};

// Names come in the order of the library, each with a space behind it. Tests can therefore look
// for "n_used.udo " and not be misled by a longer name.
std::string entriesOf(const std::string& library) {
    std::string all;
    STG_CONTEXT* heap = kzstg_begin(0);
    LMI_LIBRARY* open = LMI_OpenLibrary(heap, library.c_str(), lmi_read, 0);
    EXPECT_NE(open, nullptr) << library;
    // The expectation above does not leave the function, which returns a value, so a library that
    // did not open has to be left out here.
    if (open) {
        LMI_ListEntries(
            open, ".*",
            [](const LMI_ENTRY_INFO* entry, void* all) {
                *static_cast<std::string*>(all) += entry->name + std::string(" ");
            },
            &all);
        LMI_CloseLibrary(open);
    }
    kzstg_end(heap);
    return all;
}

// Gives at most the first 1000 bytes of the entry. `entry` is a copy because `LMI_OpenEntry` is
// given a pointer to characters that are not const.
std::string contentOf(const std::string& library, std::string entry) {
    STG_CONTEXT* heap = kzstg_begin(0);
    std::string content(1000, 0);
    LMI_LIBRARY* open = LMI_OpenLibrary(heap, library.c_str(), lmi_read, 0);
    EXPECT_EQ(LMI_OpenEntry(open, entry.data(), lmi_read, nullptr), 0);
    // A negative result counts as 0 bytes, as a string cannot be resized to it.
    content.resize(static_cast<size_t>(std::max(LMI_ReadEntry(open, content.data(), 1000), 0)));
    LMI_CloseLibrary(open);
    kzstg_end(heap);
    return content;
}

class BuildTest : public testing::Test {
protected:
    void SetUp() override {
        // An assertion in `SetUp` keeps the test's body from running on sources that did not
        // compile.
        ASSERT_EQ(application.messages, "");
        ob_end_run(session);   // tools build between two runs
    }

    std::string in(const char* name) { return folder.path() + "/" + name; }

    Compiled application{sources};
    obThis* session = application.session();
    testing_platform::TemporaryFolder folder;
};

TEST_F(BuildTest, DeployedLibraryHasNoSources) {
    const std::string target = in("demo.kzd");
    KZ_BUILD_PARAMETERS build = {};
    build.source = application.library().c_str();
    build.target = target.c_str();
    EXPECT_EQ(ob_create_library(session, &build), 1);
    // The entries are those of compiled objects, such as `.udo` and `.fun`; none of the `.sru` or
    // `.srf` sources is among them.
    EXPECT_EQ(entriesOf(target), "demo.apl n_base.udo n_used.udo n_idle.udo twice.fun ");
    EXPECT_EQ(ob_create_library(session, &build), 1);   // adds nothing
    // Any result but 0 cancels the build. This one gives 1 as long as the phase is 0.
    build.progress = [](KZ_BUILD_PARAMETERS* build) { return build->phase == 0 ? 1 : 0; };
    const std::string other = in("other.kzd");
    build.target = other.c_str();
    EXPECT_EQ(ob_create_library(session, &build), 0);   // cancelled at its first entry
    build.source = "missing.kzl";
    EXPECT_EQ(ob_create_library(session, &build), 0);
}

// A library that is delivered apart is named in the entry "ob.exe", and what only it holds is not in the executable.
TEST_F(BuildTest, ExecutableHasWhatTheApplicationUses) {
    const std::string target = in("demo.exe");
    OB_DEPLOY_ITEM items[] = {
        {1, nullptr, {}}, {0, application.library().c_str(), {}}, {1, "/else/where/lib2.kzl", {}}};
    KZ_BUILD_PARAMETERS build = {};
    build.target = target.c_str();
    build.deployList = shlist_new(session->heap, nullptr);
    // The loop takes references, so that the list gets the addresses of the array's elements. With
    // copies, it would be left with pointers to a variable that is gone.
    for (OB_DEPLOY_ITEM& item : items) shlist_insert(build.deployList, &item);
    ASSERT_EQ(ob_create_executable(session, &build), 1);
    const std::string entries = entriesOf(target), start = contentOf(target, "ob.exe");
    for (const char* used : {"demo.apl ", "n_base.udo ", "n_used.udo ", "twice.fun ", "ob.exe "})
        EXPECT_NE(entries.find(used), std::string::npos) << entries;
    EXPECT_EQ(entries.find("n_idle"), std::string::npos);
    // The length is given because the text has null bytes inside, where a plain literal would end:
    // 1 + 8 + 1 + 2 + 8 + 1 = 21. The library of the list appears without its folder and with the
    // ending `.kzd`.
    const std::string expected("\1demo.apl\0\1\0lib2.kzd\0", 21);
    EXPECT_EQ(start.substr(0, expected.size()), expected);
    EXPECT_NE(start.find("_typedef.grp"), std::string::npos);
    // A build must leave nothing of itself in the session, or the next one could not start from
    // the same state.
    EXPECT_EQ(session->mode, mode_idle);
    EXPECT_EQ(partOf<BuildState>(session).executable, nullptr);

    // With this flag the first byte of "ob.exe" is 0 instead of 1.
    session->runtime_flags |= runtime_no_traces;
    const std::string second = in("second.exe");
    build.target = second.c_str();
    ASSERT_EQ(ob_create_executable(session, &build), 1);
    EXPECT_EQ(contentOf(second, "ob.exe")[0], 0);

    // What is there already is no build's to replace.
    EXPECT_EQ(ob_create_executable(session, &build), 0);
    EXPECT_EQ(contentOf(second, "ob.exe")[0], 0);
    // The refusal also has to say why: the list of errors is not empty.
    EXPECT_GT(shlist_get_count(ob_get_link_error_list(session)), 0u);
}

// A window that nothing refers to, with the pictures that its class and its list name.
TEST(LauncherTest, HasTheWindowAndItsPicture) {
    const testing_platform::TemporaryFolder folder;
    // Just `large.bmp` is written now. `logo.ico` follows after the first build, which has to fail
    // without it.
    const std::string picture = folder.path() + "/logo.ico", large = folder.path() + "/large.bmp";
    std::ofstream(large) << "large";
    Compiled application(
        Compiled::Sources{{"demo.sra", "global type demo from Application\nend type\n"},
                          {"w_main.srw", "global type w_main from Window\n   string Icon = \"" + picture +
                                             "\"\n   string Pointer = \"HourGlass!\"\nend type\n"
                                             "type list from ListViewControl within w_main\n string LargePictures[] = "
                                             "{\"Custom001!\", \"" +
                                             large + "\"}\nend type\n"}});
    ASSERT_EQ(application.messages, "");
    obThis* session = application.session();
    ob_end_run(session);
    const std::string target = folder.path() + "/launcher.exe";
    KZ_BUILD_PARAMETERS build = {};
    build.target = target.c_str();
    OB_LAUNCH_ITEM item = {application.library().c_str(), "w_main", 0, 16496};
    SH_LIST* items = shlist_new(session->heap, nullptr);
    shlist_insert(items, &item);
    EXPECT_EQ(ob_create_launcher(session, &build, items), 0);   // the picture is missing
    // No half-made file may stay. The second build uses the same target, and a target that exists
    // is refused, as with executables.
    EXPECT_FALSE(std::ifstream(target).good());
    std::string errors;
    for (const char* text : itemsOf<char>(ob_get_link_error_list(session))) errors += text + std::string("\n");
    EXPECT_NE(errors.find("Unresolved resource '" + picture + "' referenced from object 'w_main.win'\n"),
              std::string::npos)
        << errors;

    std::ofstream(picture) << "picture";
    // It succeeds although "HourGlass!" and "Custom001!" are no files: names with an exclamation
    // mark are not looked for on disk.
    EXPECT_EQ(ob_create_launcher(session, &build, items), 1);
    EXPECT_NE(entriesOf(target).find("w_main.win "), std::string::npos);
    // The entry of a picture is named with the path as the script has it, not just with the file's
    // name.
    EXPECT_EQ(contentOf(target, picture), "picture");
    EXPECT_EQ(contentOf(target, large), "large");
    // The list holds the address of `item`, so this changes what the next build gets.
    item.object = "w_none";
    const std::string other = folder.path() + "/other.exe";
    build.target = other.c_str();
    EXPECT_EQ(ob_create_launcher(session, &build, items), 0);
}

TEST_F(BuildTest, ConsolidatedLibrary) {
    const std::string all = in("all.kzd"), used = in("used.kzd"), pictures = in("pictures.txt"), logo = in("logo.bmp");
    std::ofstream(logo) << "picture";
    // The list has one picture on each line, with its path.
    std::ofstream(pictures) << logo << "\r\n";
    const char* library = application.library().c_str();
    // The same library twice: each of its objects is there a second time. That is no error, but
    // the warnings name the object with its library.
    const char* twice[] = {library, library};
    const int32_t kinds[] = {consolidate_all, consolidate_all};
    const char* warnings = nullptr;
    EXPECT_EQ(ob_create_consolidated_library(session, all.c_str(), 2, twice, kinds, 0, nullptr, pictures.c_str(),
                                             nullptr, nullptr, &warnings),
              1);
    EXPECT_NE(std::string(warnings).find("n_idle.udo (" + application.library() + ")\r\n"), std::string::npos)
        << warnings;
    EXPECT_NE(entriesOf(all).find("logo.bmp"), std::string::npos);

    // Takes the application and what it refers to, so `n_idle` stays out.
    const int32_t usedKind[] = {consolidate_used};
    EXPECT_EQ(ob_create_consolidated_library(session, used.c_str(), 1, &library, usedKind, 0, nullptr, nullptr, nullptr,
                                             nullptr, nullptr),
              1);
    EXPECT_EQ(entriesOf(used).find("n_idle"), std::string::npos);
    EXPECT_NE(entriesOf(used).find("n_used.udo"), std::string::npos);

    // A class that is asked for by name has to exist, even if nothing refers to it.
    const char* missing = "n_gone";
    EXPECT_EQ(ob_create_consolidated_library(session, in("gone.kzd").c_str(), 1, &library, usedKind, 1, &missing,
                                             nullptr, nullptr, nullptr, nullptr),
              0);
    std::string errors;
    for (const char* text : itemsOf<char>(ob_get_link_error_list(session))) errors += text;
    // The texts are joined without a separator and compared as a whole, so there must be exactly
    // this one error, with none left from builds before.
    EXPECT_EQ(errors, "Unresolved external class 'n_gone'");

    // A failed one leaves nothing behind.
    const std::string failed = in("failed.kzd");
    EXPECT_EQ(ob_create_consolidated_library(session, failed.c_str(), 1, &library, kinds, 0, nullptr, "missing.txt",
                                             nullptr, nullptr, nullptr),
              0);
    EXPECT_FALSE(std::ifstream(failed).good());

    // Each library gets a result of its own here, so no target is given, and the names of the
    // results come back through `names` and `count`. All objects are taken, `n_idle` too.
    const int32_t apart[] = {consolidate_separate};
    char** names = nullptr;
    int32_t count = 0;
    EXPECT_EQ(ob_create_consolidated_library(session, nullptr, 1, &library, apart, 0, nullptr, nullptr, &names, &count,
                                             nullptr),
              1);
    ASSERT_EQ(count, 1);
    EXPECT_EQ(entriesOf(names[0]), "demo.apl n_base.udo n_used.udo n_idle.udo twice.fun ");
    // One that is called like its own result stays.
    EXPECT_EQ(ob_create_consolidated_library(session, nullptr, 1, names, apart, 0, nullptr, nullptr, nullptr, nullptr,
                                             nullptr),
              0);
    EXPECT_EQ(entriesOf(names[0]), "demo.apl n_base.udo n_used.udo n_idle.udo twice.fun ");
    // The caller owns the names and the array. The name goes first, since it is reached through
    // the array.
    KzHeap_free(names[0]);
    KzHeap_free(names);
}

// Writes a report as nested text. Each child adds a space, and the last one turns into the closing
// bracket: "demo(n_used twice " becomes "demo(n_used twice)". A report without a list of children
// is just its name.
std::string show(const OB_REPORT* report) {
    std::string text = report->object;
    if (!report->children) return text;
    text += "(";
    for (auto* child : itemsOf<OB_REPORT>(report->children)) text += show(child) + " ";
    text.back() = ')';
    return text;
}

TEST_F(BuildTest, ReportsTellWhatIsUsed) {
    OB_REPORT* report = ob_create_appl_report(session);
    ASSERT_NE(report, nullptr);
    EXPECT_EQ(report->kind, 16488);
    // The report of the application follows references further, down to the ancestor of `n_used`.
    EXPECT_EQ(show(report), "demo(n_used(n_base) twice)");
    ob_free_appl_report(session, report);
    report = ob_create_object_report(session, application.library().c_str(), "demo", 16488);
    ASSERT_NE(report, nullptr);
    EXPECT_EQ(show(report), "demo(n_used twice)");   // its own references alone
    ob_free_appl_report(session, report);
    // An unknown object gives no report, so there is nothing to free.
    EXPECT_EQ(ob_create_object_report(session, application.library().c_str(), "none", 16488), nullptr);
}

TEST(BuildNamesTest, AsIdentifiers) {
    const struct {
        const char *name, *identifier;
        uint32_t size;
    } cases[] = {{"W_Main.dll", "w_main_dll", 40},
                 {"a+b#1", "aX2BbN1", 40},
                 {"ab+", "abX", 5},
                 {"abc", "ab", 3},
                 {"\xE4", "XE4", 40},
                 {"x", "", 1}};
    for (const auto& one : cases) {
        // Starts with "?" so that an empty result has to be written by the call and is not there
        // by chance.
        char buffer[40] = "?";
        ob_sanitize_kz_name(nullptr, buffer, one.size, one.name);
        EXPECT_STREQ(buffer, one.identifier);
    }
}

}   // namespace
