/*
 * Turns the records of a trace into times of routines, lines and calls. read keeps a stack of
 * running routines; what ends puts its time into its line and its call, and passes it down to the
 * caller, as time that isn't the caller's own. routineOf finds or makes the routine of a record.
 * After the last record, routines get their sums from their incoming calls, and then finish works
 * out the percentages, which need complete sums. The lists joined over lines are made later, on
 * request.
 */
#include "debug/tracing/profile.h"

#include <algorithm>

#include "foundation/process/trace.h"

using namespace tracing;

// Counts thousandths of a percent and cuts the rest: 2 of 3 gives 66666, so 66.666. The product
// has 128 bits, since a large sum of ticks times 100000 doesn't fit 64.
double tracing::percentOf(uint64_t part, uint64_t whole) {
    constexpr uint64_t parts = 100000;
    return whole ? static_cast<double>(static_cast<uint64_t>(static_cast<unsigned __int128>(part) * parts / whole)) *
                       0.001
                 : 0;
}

// ---- routines

ProfiledLine::ProfiledLine(ProfiledRoutine& routine, uint32_t number)
    : Measured(routine.model), routine(routine), number(number) {}

ProfiledLine& ProfiledRoutine::line(uint32_t number) {
    std::unique_ptr<ProfiledLine>& place = lines[number];
    if (!place) place = std::make_unique<ProfiledLine>(*this, number);
    return *place;
}

std::string ProfiledRoutine::name(bool isPlain) const {
    switch (kind) {
    case kind_statement: return nameOfStatement(row);
    case kind_root: return "<System>";
    case kind_collection: return "<Garbage Collect>";
    case kind_creation: return "<Object Create>";
    case kind_destruction: return "<Object Destroy>";
    case kind_function:
    case kind_event: break;
    }
    return owner ? model.names().signature(owner->group, owner->type, row, isPlain) : "<unknown>";
}

// What calls are of this routine, for its outgoing ones; and of each called one.
void ProfiledRoutine::weigh(const Calls& calls) const {
    // The usage of both routines must be complete by now. A routine's total leaves out its inner
    // calls of itself, so the shares of its calls may add up to more than 100.
    for (ProfiledCall* call : calls) {
        const Usage& called = call->called.usage;
        call->percentOfCaller = percentOf(call->usage.total.sum, usage.total.sum);
        call->percentOfOwn = percentOf(call->usage.own.sum, called.own.sum);
        call->percentOfTotal = percentOf(call->usage.total.sum, called.total.sum);
    }
}

void ProfiledRoutine::finish(uint64_t whole) {
    percentOfOwn = percentOf(usage.own.sum, whole);
    percentOfTotal = kind == kind_root ? 100 : percentOf(usage.total.sum, whole);
    weigh(outgoing);
    for (const auto& [number, line] : lines) {
        line->percentOfOwn = percentOf(line->usage.own.sum, usage.own.sum);
        line->percentOfTotal = percentOf(line->usage.total.sum, usage.total.sum);
    }
}

const Calls& ProfiledRoutine::joinedOutgoing() {
    if (std::exchange(hasOutgoing_, true)) return joinedOutgoing_;
    joinedOutgoing_ = outgoing;
    if (!hasLines()) return joinedOutgoing_;
    joinedOutgoing_.clear();
    std::unordered_map<const ProfiledRoutine*, size_t> places;
    for (ProfiledCall* call : outgoing) {
        const auto [known, isNew] = places.try_emplace(&call->called, joinedOutgoing_.size());
        if (isNew) {
            joinedOutgoing_.push_back(call);
            continue;
        }
        ProfiledCall*& together = joinedOutgoing_[known->second];
        if (together->line) {
            joined_.push_back(std::make_unique<ProfiledCall>(model, *this, nullptr, call->called));
            joined_.back()->usage = together->usage;
            joined_.back()->outermost = together->outermost;
            together = joined_.back().get();
        }
        together->usage.hits += call->usage.hits;
        together->usage.own.add(call->usage.own);
        together->usage.total.add(call->usage.total);
        together->outermost += call->outermost;
    }
    weigh(joinedOutgoing_);
    return joinedOutgoing_;
}

// Each caller's call of this routine, once.
const Calls& ProfiledRoutine::joinedIncoming() {
    if (std::exchange(hasIncoming_, true)) return joinedIncoming_;
    std::vector<const ProfiledRoutine*> callers;
    for (const ProfiledCall* call : incoming) {
        if (std::find(callers.begin(), callers.end(), &call->caller) != callers.end()) continue;
        callers.push_back(&call->caller);
        // Taken from the caller's joined list, so that both directions show the same call objects.
        for (ProfiledCall* one : call->caller.joinedOutgoing())
            if (&one->called == this) joinedIncoming_.push_back(one);
    }
    return joinedIncoming_;
}

// ---- finding what a record is about

ProfiledRoutine& Profile::add(RoutineKind kind, ProfiledClass* owner, uint16_t row, bool isListed) {
    all_.push_back(std::make_unique<ProfiledRoutine>(*this, kind, owner, row));
    // The marker stays out of this list, which scripts get and read sums up.
    if (isListed) routines_.push_back(all_.back().get());
    return *all_.back();
}

ProfiledClass& Profile::classAt(uint16_t group, uint16_t type) {
    constexpr uint16_t index_bits = 0x3FFF;
    // The two high bits don't tell classes apart: 0x4005 and 0x0005 share a place, and the class
    // keeps the type that came first.
    ProfiledClass*& place = classes_[{group, type & index_bits}];
    if (!place) {
        allClasses_.push_back(std::make_unique<ProfiledClass>(*this, group, type));
        place = allClasses_.back().get();
    }
    return *place;
}

ProfiledRoutine& Profile::routineOf(const Record& record) {
    if (record.kind == trace_collection) {
        if (!collection_) collection_ = &add(kind_collection, nullptr, 0);
        return *collection_;
    }
    if (record.kind == trace_sql) {
        if (!statements_) {
            allClasses_.push_back(std::make_unique<ProfiledClass>(*this, no_group, 0xFFFF));
            statements_ = allClasses_.back().get();
        }
        ProfiledRoutine*& place = statements_->routines[static_cast<uint16_t>(record.value)];
        if (!place) place = &add(kind_statement, statements_, static_cast<uint16_t>(record.value));
        return *place;
    }
    if (record.isOfMarker()) {
        if (!marker_) marker_ = &add(kind_function, nullptr, marker_routine, false);
        return *marker_;
    }
    // A short cut by the raw numbers. Types that differ in the high bits have separate entries
    // here, but place leads them to the same routine.
    ProfiledRoutine*& known =
        known_[uint64_t{record.kind} << 48 | uint64_t{record.group} << 32 | uint64_t{record.type} << 16 | record.row];
    if (known) return *known;
    ProfiledClass& owner = classAt(record.group, record.type);
    ProfiledRoutine*& place = record.kind == trace_create    ? owner.creation
                              : record.kind == trace_destroy ? owner.destruction
                                                             : owner.routines[record.row];
    const RoutineKind kind = record.kind == trace_create    ? kind_creation
                             : record.kind == trace_destroy ? kind_destruction
                                                            : kind_function;
    if (!place) place = &add(kind, &owner, record.row);
    return *(known = place);
}

std::vector<ProfiledClass*> Profile::classes() const {
    std::vector<ProfiledClass*> all;
    if (statements_) all.push_back(statements_);
    for (const auto& [place, one] : classes_) all.push_back(one);
    return all;
}

// ---- going through the trace

// A routine that has begun. The time of those that it called is taken off its own, and off that of the line.
struct Profile::Activation {
    ProfiledRoutine* routine;
    // The line that made the call, in the routine below on the stack; `line` is the one now
    // running in this routine.
    ProfiledLine* caller;
    ProfiledLine* line;
    uint64_t begun, lineBegun;
    uint64_t called = 0, calledByLine = 0;
};

void Profile::endLine(Activation& activation, uint64_t time) {
    Usage& usage = activation.line->usage;
    // A line from 100 to 130 with 12 ticks in calls has a total of 30 and 18 of its own. If the
    // time goes backwards, the total is still at least what was called, so the subtraction below
    // can't wrap.
    const uint64_t total =
        std::max(time > activation.lineBegun ? time - activation.lineBegun : 0, activation.calledByLine);
    ++usage.hits;
    usage.own.add(total - activation.calledByLine);
    usage.total.add(total);
    activation.lineBegun = time;
    activation.calledByLine = 0;
}

void Profile::count(const Activation& activation, uint64_t total) {
    ProfiledRoutine& routine = *activation.routine;
    std::vector<ProfiledCall*>& calls = activation.caller->calls;
    const auto found = std::find_if(calls.begin(), calls.end(),
                                    [&routine](const ProfiledCall* call) { return &call->called == &routine; });
    ProfiledCall* call = found == calls.end() ? nullptr : *found;
    if (!call) {
        ProfiledRoutine& caller = activation.caller->routine;
        calls_.push_back(std::make_unique<ProfiledCall>(*this, caller, activation.caller, routine));
        call = calls_.back().get();
        calls.push_back(call);
        caller.outgoing.push_back(call);
        routine.incoming.push_back(call);
    }
    ++call->usage.hits;
    call->usage.own.add(total - activation.called);
    call->usage.total.add(total);
    // endCall has already lowered active, so 0 means that no outer call of this routine is
    // running. If f takes 10 and calls itself for 6, the inner call adds nothing here and the
    // outer one 10.
    if (!routine.active) call->outermost += total;
}

uint64_t Profile::endCall(Activation& activation, uint64_t time) {
    endLine(activation, time);
    const uint64_t total = std::max(time > activation.begun ? time - activation.begun : 0, activation.called);
    --activation.routine->active;
    // The marker gets no call, but its time is still returned, to be taken off the routine it ran
    // in.
    if (activation.routine != marker_) count(activation, total);
    return total;
}

// Messages take no time.
std::optional<Record> Profile::nextOfUse(Progress& progress) {
    for (;;) {
        std::optional<Record> record = next(progress);
        // A refused record isn't used; wasRefused stays true, and read asks for it after its loop.
        if (!record || wasRefused()) return {};
        TRACE(400, "%s\n", describe(*record).c_str());
        if (record->kind != trace_user && record->kind != trace_error) return record;
    }
}

// Damaged nesting loses what is running there, and all goes on with the next call.
int32_t Profile::read(Progress& progress) {
    const TraceBlock traced(session()->trace_ctx, 401, "Profiling::accumulateProfileData");
    // Made before other routines, because root() takes the front of the list.
    ProfiledRoutine& root = add(kind_root, nullptr, 0);
    ProfiledLine& outside = root.line(0);
    std::vector<Activation> running;
    uint64_t whole = 0;
    // Takes off the newest call, which ends now.
    auto end = [&](uint64_t time) {
        const uint64_t total = endCall(running.back(), time);
        running.pop_back();
        if (running.empty()) {
            whole += total;
        } else {
            // The full time of the call comes off the caller's own time and off that of its
            // current line; endLine clears the second when the line ends.
            running.back().called += total;
            running.back().calledByLine += total;
        }
    };
    while (const std::optional<Record> record = nextOfUse(progress)) {
        if (record->kind == trace_label) {   // a trace may end within routines, which count until then
            while (!running.empty()) end(record->time);
            continue;
        }
        if (record->phase == trace_begin) {
            ProfiledRoutine& routine = routineOf(*record);
            ++routine.active;
            // Asked before the push, while the top of the stack is still the caller.
            ProfiledLine* caller = running.empty() ? &outside : running.back().line;
            running.push_back({&routine, caller, &routine.line(0), record->time, record->time});
            continue;
        }
        if (running.empty()) continue;
        Activation& newest = running.back();
        if (record->kind == trace_line) {
            ProfiledLine& line = newest.routine->line(record->value);
            // A line that is recorded again right away goes on as the same hit.
            if (&line == newest.line) continue;
            endLine(newest, record->time);
            newest.line = &line;
            continue;
        }
        // An end record ends the marker whatever it names, and an end of the marker ends whatever
        // is on top. Otherwise the record must name the routine on top.
        const ProfiledRoutine* ended = newest.routine == marker_ ? marker_ : &routineOf(*record);
        if (newest.routine != ended && ended != marker_) {
            TRACE(0, "Consistency error in trace file\n");
            // If active stayed above 0, later calls of these routines would not count as
            // outermost.
            for (const Activation& lost : running) lost.routine->active = 0;
            running.clear();
            continue;
        }
        end(record->time);
    }
    if (wasRefused()) return no_model;
    // What still runs here has no end time and stays out of the sums.
    if (!running.empty()) TRACE(0, "Fell off end of trace file\n");

    for (ProfiledRoutine* routine : routines_)
        for (const ProfiledCall* call : routine->incoming) {
            routine->usage.hits += call->usage.hits;
            routine->usage.own.add(call->usage.own);
            Times total = call->usage.total;
            // Just the sum leaves out recursion; least and most cover inner calls too. If f takes
            // 10 with an inner f of 6, it gets 2 hits, a total of 10, a least of 6 and a most of
            // 10.
            total.sum = call->outermost;
            routine->usage.total.add(total);
        }
    root.usage = {1, {0, 0, 0}, {whole, whole, whole}};
    // In a loop of its own, as finish compares calls with the usage of the routines they call,
    // which must all be summed before.
    for (ProfiledRoutine* routine : routines_) routine->finish(whole);
    if (marker_) marker_->finish(whole);   // for what was called from it
    return done;
}
