// How the cost of the object manager's work grows: libraries, groups, objects and calls, each at two sizes.
//
// A line has the microseconds for one entry, group, object or call, first among n of them and then among four times as
// many. The last column is their ratio: about 1 where the whole costs as much more as there is more of it, 4 where it
// grows with the square. Groups are stored in a library that waits for no disk.

#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "../measure.h"
#include "development/compile.h"
#include "engine/calls/calls.h"
#include "foundation/process/tasks.h"
#include "foundation/process/trace.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/classes/variables.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/group_changes.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"
#include "objmgr/library/lmi.h"
#include "objmgr/values/types.h"
#include "platform/near_stack.h"
#include "platform/testing.h"
#include "sessions/lifetime.h"

namespace {

// Each figure is the median of three rounds, so one disturbed round can't decide it.
constexpr int rounds = 3, calls_measured = 200000;

// Ends the program at the first failure, since work that was cut short would look fast in the
// table.
void require(bool done, const char* what) {
    if (done) return;
    std::printf("failed: %s\n", what);
    std::exit(1);
}

// Holds a heap, a trace and a session, each made from the ones before it. The members are declared
// in that order because it is the order in which they are initialized, and the destructor ends
// them in reverse. It converts to the session's pointer, so it can be passed straight to the
// functions of the object manager.
class Session {
public:
    explicit Session(const std::string& library, int32_t mode)
        : heap_(kzstg_begin(0)), trace_(sh_dbg_init(heap_)), session_(ob_mgr_init(trace_, heap_)) {
        // These marks are set before the mode, the libraries and the system classes.
        if (mode == mode_deployed) {   // as an executable's
            session_->design_time = 0;
            session_->runtime_flags |= runtime_deployed;
        }
        ob_set_mode(session_, mode);
        const char* libraries[] = {library.c_str()};
        ob_set_liblist(session_, libraries, 1);
        require(ob_open_typedef_group(session_, system_library, typedef_entry, 0), "opening the system classes");
    }
    ~Session() {
        ob_mgr_terminate(session_);
        sh_dbg_term(trace_);
        kzstg_end(heap_);
    }
    // With this declared, the compiler provides no copying or moving, so the three handles can't
    // be ended twice.
    Session& operator=(Session&&) = delete;

    operator obThis*() const { return session_; }
    obThis* operator->() const { return session_; }

private:
    STG_CONTEXT* heap_;
    SH_DBG* trace_;
    obThis* session_;
};

// The number goes on counting through the whole run, so two libraries don't share a path even
// within one folder. The context serves only for the creation and is ended before the path is
// returned.
std::string newLibrary(const testing_platform::TemporaryFolder& folder) {
    static int number = 0;
    const std::string path = folder.path() + "/" + std::to_string(++number) + ".tmp";
    STG_CONTEXT* context = kzstg_begin(0);
    require(LMI_CreateLibrary(context, path.c_str(), "") == 0, "creating a library");
    kzstg_end(context);
    return path;
}

// The name is taken by value because LMI_OpenEntry is given a pointer to writable characters; it
// gets those of the copy. Whether the entry was written is judged by the result of closing it.
void writeEntry(LMI_LIBRARY* library, std::string name, const std::string& content) {
    LMI_OpenEntry(library, name.data(), lmi_write, nullptr);
    LMI_WriteEntry(library, content.data(), static_cast<int32_t>(content.size()));
    require(LMI_CloseEntry(library) >= 0, "writing an entry");
}

// ---- what is measured. Each function works with `count` things, and gives the nanoseconds for one of its operations

using Figures = std::vector<double>;

std::string nameOf(int number) {
    // Adding 100,000 gives all numbers six digits, so the order of the names is that of the
    // numbers: 7 becomes w_100007, and 19,999, the largest used, becomes w_119999.
    return "w_" + std::to_string(100000 + number);   // in their order, as a folder of sources comes
}

// Writes the entries without timing them, and then measures opening the library, finding one entry
// and closing it as a single operation.
Figures openAndFind(int count) {
    const testing_platform::TemporaryFolder folder;
    const std::string path = newLibrary(folder);
    STG_CONTEXT* context = kzstg_begin(0);
    LMI_LIBRARY* library = LMI_OpenLibrary(context, path.c_str(), lmi_read_write, 0);
    // All entries go into one set of changes, which is completed and checked before the library is
    // closed.
    LMI_BeginChanges(library);
    for (int i = 0; i < count; ++i) writeEntry(library, nameOf(i) + ".win", "content");
    require(LMI_EndChanges(library, 1) >= 0, "writing a library");
    LMI_CloseLibrary(library);

    constexpr int times = 200;
    const double time = nanoseconds([&] {
        for (int i = 0; i < times; ++i) {
            LMI_LIBRARY* opened = LMI_OpenLibrary(context, path.c_str(), lmi_read, 0);
            // Spreads the 200 searches evenly over the library: with 5,000 entries it looks for
            // every 25th, up to number 4,975. The count must be at least 200, or the step would be
            // 0 and each search would ask for the first entry.
            require(LMI_EntryExists(opened, (nameOf(i * (count / times)) + ".win").data()) == 0, "finding an entry");
            LMI_CloseLibrary(opened);
        }
    });
    kzstg_end(context);
    return {time / times};
}

// A window with two shared variables.
void saveGroup(obThis* session, const std::string& library, const std::string& name) {
    // Builds the group from the outside in: first the group, then its class, the global symbol
    // that names the class, the two variables, and at last the saving. The later steps use the
    // group or the class made by the earlier ones.
    OB_GROUP* group = groupOf(session, ob_group_declare(session, library.c_str(), name.c_str(), kind_window));
    require(group, "declaring a group");
    const ob_group_class_id type = ob_class_declare(session, group->id, name.c_str(), kind_window, no_class);
    ob_add_glbsym_class(session, group, name.c_str(), global_declaration, 0, group->id, type.handle, kind_window);
    int32_t status = 0;
    for (const char* variable : {"total", "limit"})
        ob_global_var_declare(session, group, variable, ot_default_node_flags(session, {0, type_long}), 0, type_long,
                              &status);
    require(ob_group_save(session, group->id, library.c_str(), ""), "saving a group");
}

// Loads the groups by name, in the order in which they were saved. The run is begun before the
// clock starts, so its cost isn't spread over the groups.
double loadGroups(obThis* session, int count) {
    ob_begin_run(session);
    return nanoseconds([&] {
               for (int i = 0; i < count; ++i)
                   require(ob_group_reference(session, nullptr, nameOf(i).c_str(), kind_window) != no_group,
                           "loading a group");
           }) /
           count;
}

// Gives three figures: saving a group, loading it in a first session, and loading it in a second
// one while the first is still open.
Figures saveAndLoad(int count) {
    const testing_platform::TemporaryFolder folder;
    const std::string library = newLibrary(folder);
    double saved;
    {
        // This session ends with the block, so the ones that load don't find its groups in use by
        // it.
        Session session(library, mode_idle);
        saved = nanoseconds([&] {
            for (int i = 0; i < count; ++i) saveGroup(session, library, nameOf(i));
        });
    }
    Session first(library, mode_deployed);
    const double cold = loadGroups(first, count);
    Session second(library, mode_deployed);
    return {saved / count, cold, loadGroups(second, count)};
}

// Between runs, when development tools and hosts ask, and nothing is cached.
Figures findClass(int count) {
    const testing_platform::TemporaryFolder folder;
    const std::string library = newLibrary(folder);
    {
        Session session(library, mode_idle);
        for (int i = 0; i < count; ++i) saveGroup(session, library, nameOf(i));
    }
    // A new session, so that the searches don't meet what the saving one still had in memory.
    // Unlike loadGroups, this begins no run.
    Session session(library, mode_idle);
    constexpr int times = 50;
    const double time = nanoseconds([&] {
        uint16_t group = no_group;
        // 50 searches spread over the library: with 500 groups every tenth is looked for, up to
        // number 490.
        for (int i = 0; i < times; ++i)
            require(ob_search_class_in_liblist(session, nameOf(i * (count / times)).c_str(), &group) != no_class,
                    "finding a class");
    });
    return {time / times};
}

// A class with ten fields and that many functions, which do nothing.
std::string sourceOf(int functions) {
    std::string fields, prototypes, scripts;
    // Five turns with a long and a string each make the ten fields.
    for (int i = 0; i < 5; ++i) fields += "   long l" + std::to_string(i) + "\n   string s" + std::to_string(i) + "\n";
    for (int i = 0; i < functions; ++i) {
        // The same head is used for the prototype and for the script, so the two can't differ. For
        // two functions, f0 and f1 each appear once in both parts.
        const std::string head = "subroutine f" + std::to_string(i) + " ()\n";
        prototypes += "   " + head;
        scripts += "public " + head + "end subroutine\n";
    }
    return "global type n_item from NonVisualObject\npublic:\n" + fields + "end type\nforward prototypes\npublic:\n" +
           prototypes + "end prototypes\n" + scripts;
}

// Runs in a session that has the class.
template <class Work>
void withClass(int functions, Work work) {
    const testing_platform::TemporaryFolder folder;
    const std::string path = newLibrary(folder);
    STG_CONTEXT* context = kzstg_begin(0);
    LMI_LIBRARY* library = LMI_OpenLibrary(context, path.c_str(), lmi_read_write, 0);
    writeEntry(library, "n_item.sru", sourceOf(functions));
    // The library is closed and its context ended before the session opens the same file.
    LMI_CloseLibrary(library);
    kzstg_end(context);
    Session session(path, mode_idle);
    require(ob_compile_lib_entry_3_pass(session, path.c_str(), "n_item.udo"), "compiling the class");
    // The class is compiled before the run begins, and the objects are created within the run.
    ob_begin_run(session);
    uint16_t group = no_group;
    const ob_class_hndl type = ob_search_class_in_liblist(session, "n_item", &group);
    require(type != no_class, "finding the class");
    work(session, ob_group_class_id{group, type});
}

// All live at once, and go in the order in which they came.
Figures createAndDrop(int count) {
    Figures figures;
    withClass(1, [&](obThis* session, ob_group_class_id type) {
        // Has its full size from the start and must not grow, because the session is given the
        // addresses of its elements.
        std::vector<Near<ob_obinst>> objects(static_cast<size_t>(count));
        const double created = nanoseconds([&] {
            for (Near<ob_obinst>& object : objects) {
                object = ob_create_obinst(session, type);
                require(object, "creating an object");
                ob_insert_local_inst_ref_dbg(session, object, &object, "", 0);
            }
        });
        // Clears each reference through the address it was registered with. By then all objects
        // exist, so a cost that depends on how many are alive shows in this figure and in the one
        // for creating.
        const double dropped = nanoseconds([&] {
            for (Near<ob_obinst>& object : objects) ob_clear_instance_ref(session, &object);
        });
        figures = {created / count, dropped / count};
    });
    return figures;
}

// Calls one empty function in two ways. By row, the function has been found beforehand; by name,
// the name is passed along with every call.
Figures invoke(int functions) {
    Figures figures;
    withClass(functions, [&](obThis* session, ob_group_class_id type) {
        const HeldObject object(session, ob_create_obinst(session, type));
        require(object, "creating an object");
        OB_RUNTIME_CLASS* itsClass = ob_get_obinst_runtime_class(object);
        // The last function of the class, f24 of 25 or f99 of 100, so that a search from the front
        // would have to pass all the others.
        const std::string name = "f" + std::to_string(functions - 1);
        calls::RoutineMatch found{};
        require(calls::findRoutine(session, groupOf(session, type.group), type.handle, name.c_str(), functions_only,
                                   nullptr, nullptr, 0, &found),
                "finding a function");
        OB_DATA_NODE result;
        const double byRow = nanoseconds([&] {
            for (int i = 0; i < calls_measured; ++i)
                require(calls::invokeStatic(session, itsClass, object, found.row, 0, nullptr, &result) == S_OK,
                        "calling by row");
        });
        const double byName = nanoseconds([&] {
            for (int i = 0; i < calls_measured; ++i)
                require(calls::invokeDynamic(session, itsClass, object, functions_only, name.c_str(), 0, nullptr,
                                             &result) == S_OK,
                        "calling by name");
        });
        figures = {byRow / calls_measured, byName / calls_measured};
    });
    return figures;
}

// ---- the table

void compare(int count, Figures (*work)(int), const std::vector<const char*>& names) {
    std::vector<Figures> few(names.size()), many(names.size());
    for (int round = 0; round < rounds; ++round) {
        const Figures first = work(count), second = work(4 * count);
        for (size_t i = 0; i < names.size(); ++i) {
            few[i].push_back(first[i]);
            many[i].push_back(second[i]);
        }
    }
    for (size_t i = 0; i < names.size(); ++i) {
        // The larger size stands first, so the ratio is that of many to few: 2 us among n and 8 us
        // among 4n give 4.00. The line prints them the other way round, the smaller size first.
        const Compared times = {median(many[i]), median(few[i])};
        std::printf("%-34s %7d %10.2f us %10.2f us %6.2f\n", names[i], count, times.rival / 1000, times.ours / 1000,
                    times.ratio());
    }
    // The later lines can take long, so each group of lines is shown as soon as it is done, even
    // through a pipe.
    std::fflush(stdout);
}

}   // namespace

int main() {
    // Lives until main returns, as the settings root points to it through all the measurements.
    const testing_platform::TemporaryFolder settings;
    testing_platform::setSettingsRoot(settings.path());
    std::printf("%-34s %7s %13s %13s %6s\n", "", "n", "among n", "among 4n", "ratio");
    onNearStack([] {
        compare(5000, openAndFind, {"open a library and find an entry"});
        compare(200, saveAndLoad, {"save a group", "load a group", "... from a second session"});
        // The same work from a larger start, 1,000 and 4,000 groups after 200 and 800, shows
        // whether the ratio stays the same as the libraries grow.
        compare(1000, saveAndLoad, {"save a group", "load a group", "... from a second session"});
        compare(500, findClass, {"find a class between runs"});
        compare(10000, createAndDrop, {"create an object of ten fields", "... and drop it"});
        compare(25, invoke, {"call an empty function by row", "... by name"});
    });
}
