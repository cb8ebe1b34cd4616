// The sums of a trace: how often and how long routines, their lines and calls have run.
//
// A routine's own time is what it took without the routines that it called. Its total has these too; where a routine calls
// itself, only the outermost call counts. Calls belong to the line that makes them, and lines to their routine. Line 0 is the
// time before the first line that was recorded.
//
// What isn't a routine counts as one: statements of SQL, which belong to a class of their own, collections of garbage, and the
// creation and end of objects. All calls begin in the root, which stands for the system.

#pragma once

#include <map>
#include <unordered_map>

#include "class_fields.h"
#include "debug/tracing/model.h"

namespace tracing {

enum RoutineKind : int32_t {   // as scripts know them: a ProfileRoutineKind
    kind_function = 1,
    kind_event = 2,
    kind_statement = 3,
    kind_root = 4,
    kind_collection = 5,
    kind_creation = 6,
    kind_destruction = 7,
};

// Ticks of something that has run several times.
struct Times {
    uint64_t sum = 0, least = INT64_MAX, most = 0;

    void add(uint64_t time) { add({time, time, time}); }
    void add(const Times& other) {
        sum += other.sum;
        least = std::min(least, other.least);
        most = std::max(most, other.most);
    }
};
struct Usage {
    uint32_t hits = 0;
    Times own, total;
};

double percentOf(uint64_t part, uint64_t whole);   // with three decimal places

struct Measured : Node {
    using Node::Node;

    Usage usage;
    double percentOfOwn = 0, percentOfTotal = 0;
};

struct ProfiledRoutine;

struct ProfiledClass final : Node {
    ProfiledClass(Model& model, uint16_t group, uint16_t type) : Node(model), group(group), type(type) {}
    ob_class_hndl scriptClass() const override { return system_classes::ProfileClass::class_code; }

    const uint16_t group, type;
    std::map<uint16_t, ProfiledRoutine*> routines;   // by row, or by opcode
    ProfiledRoutine *creation = nullptr, *destruction = nullptr;
};

struct ProfiledLine;

struct ProfiledCall final : Measured {
    ProfiledCall(Model& model, ProfiledRoutine& caller, ProfiledLine* line, ProfiledRoutine& called)
        : Measured(model), caller(caller), line(line), called(called) {}
    ob_class_hndl scriptClass() const override { return system_classes::ProfileCall::class_code; }

    ProfiledRoutine& caller;
    ProfiledLine* line;   // null when the calls of several lines are one
    ProfiledRoutine& called;
    uint64_t outermost = 0;   // the total of those that are in no other call of the same routine
    double percentOfCaller = 0;
};

struct ProfiledLine final : Measured {
    ProfiledLine(ProfiledRoutine& routine, uint32_t number);
    ob_class_hndl scriptClass() const override { return system_classes::ProfileLine::class_code; }

    ProfiledRoutine& routine;
    const uint32_t number;
    std::vector<ProfiledCall*> calls;
};

using Calls = std::vector<ProfiledCall*>;

struct ProfiledRoutine final : Measured {
    ProfiledRoutine(Model& model, RoutineKind kind, ProfiledClass* owner, uint16_t row)
        : Measured(model), kind(kind), owner(owner), row(row) {}
    ob_class_hndl scriptClass() const override { return system_classes::ProfileRoutine::class_code; }

    ProfiledLine& line(uint32_t number);   // made on first use
    std::string name(bool isPlain) const;
    void finish(uint64_t whole);
    // With one for each routine, whichever line calls. Without lines there is nothing to join.
    const Calls& joinedOutgoing();
    const Calls& joinedIncoming();

    const RoutineKind kind;
    ProfiledClass* const owner;   // null for the root, collections and the marker
    const uint16_t row;
    uint32_t active = 0;   // calls that have not ended yet
    std::map<uint32_t, std::unique_ptr<ProfiledLine>> lines;
    Calls incoming, outgoing;

private:
    bool hasLines() const { return lines.size() > lines.count(0); }
    void weigh(const Calls& calls) const;

    Calls joinedOutgoing_, joinedIncoming_;
    std::vector<std::unique_ptr<ProfiledCall>> joined_;
    bool hasOutgoing_ = false, hasIncoming_ = false;
};

class Profile final : public Model {
public:
    ob_class_hndl scriptClass() const override { return system_classes::Profiling::class_code; }

    const std::vector<ProfiledRoutine*>& routines() const { return routines_; }   // the root first
    std::vector<ProfiledClass*> classes() const;
    ProfiledRoutine* root() const { return routines_.front(); }

private:
    struct Activation;

    int32_t read(Progress& progress) override;
    std::optional<Record> nextOfUse(Progress& progress);
    ProfiledRoutine& routineOf(const Record& record);
    ProfiledClass& classAt(uint16_t group, uint16_t type);
    ProfiledRoutine& add(RoutineKind kind, ProfiledClass* owner, uint16_t row, bool isListed = true);
    void endLine(Activation& activation, uint64_t time);
    uint64_t endCall(Activation& activation, uint64_t time);
    void count(const Activation& activation, uint64_t total);

    std::vector<std::unique_ptr<ProfiledClass>> allClasses_;
    std::vector<std::unique_ptr<ProfiledRoutine>> all_;
    std::vector<std::unique_ptr<ProfiledCall>> calls_;
    std::map<std::pair<uint16_t, uint16_t>, ProfiledClass*> classes_;   // by group and index
    std::unordered_map<uint64_t, ProfiledRoutine*> known_;              // by kind, group, class and row
    std::vector<ProfiledRoutine*> routines_;
    ProfiledClass* statements_ = nullptr;
    ProfiledRoutine *collection_ = nullptr, *marker_ = nullptr;
};

}   // namespace tracing
