// Choosing among routines of one name (overloads.h).
//
// The candidates are the rows of the class's function table that have the name, in their order. Each argument has the cost of the best
// candidate so far. A further one is dropped at the first argument where it costs more, and replaces the best when it
// costs less at one: so the first argument that differs decides.

#include "objmgr/classes/overloads.h"

#include <algorithm>
#include <iterator>

#include "foundation/process/trace.h"
#include "foundation/text/multibyte.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/named_rows.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/classes/work_text.h"
#include "objmgr/groups/groups.h"
#include "objmgr/session/session.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/types.h"

using namespace classes;

namespace {

using Cost = uint32_t;
constexpr Cost narrowing = 32000;   // and more: an object of an ancestor's class, checked when the call runs
constexpr Cost through_any = 0xFFD2, through_list = 0xFFDC, no_match = 0xFFFD, not_matched_yet = 0xFFFE;

struct Candidate {
    OB_GROUP* group;   // of the class that declares it
    const ob_proto* prototype;
    const OB_PROTO_ARG* arguments;
};

// What the call hands over, with the costs of the candidates for it.
struct Argument {
    const OB_ACTUAL_ARG* actual;
    ClassPlace place;   // of an object's class
    Cost best = not_matched_yet, cost = 0;

    bool isArray() const { return actual->flags & actual_is_array; }
    bool isReference() const { return actual->flags & actual_is_reference; }
};

bool isOneOf(const char* name, std::initializer_list<const char*> names) {
    return std::any_of(names.begin(), names.end(), [name](const char* one) { return !_stricmp(one, name); });
}

// ---- the cost of one argument

Cost matchNumbers(uint16_t actual, uint16_t formal) {
    constexpr uint8_t costs[7][7] = {
        // integer, long, real, double, decimal, unsignedinteger, unsignedlong
        {0, 2, 4, 5, 6, 1, 3}, {6, 0, 2, 3, 4, 5, 1}, {6, 4, 0, 1, 2, 5, 3}, {6, 4, 2, 0, 1, 5, 3},
        {6, 4, 2, 1, 0, 5, 3}, {6, 2, 3, 4, 5, 0, 1}, {6, 1, 2, 3, 4, 5, 0},
    };
    if (!types::isNumeric(formal)) return no_match;
    auto place = [](uint16_t type) {
        return type <= type_decimal ? type - type_integer : type - type_unsignedinteger + 5;
    };
    return costs[place(actual)][place(formal)];
}

Cost matchTexts(const Argument& argument, const OB_PROTO_ARG& formal) {
    const bool fromString = argument.actual->type == type_string, toString = formal.type == type_string;
    if (!toString && formal.type != type_character) return no_match;
    if (fromString && toString) return argument.isArray() == formal.isArray() ? 0 : no_match;
    if (fromString) return argument.isArray() ? no_match : formal.isArray() ? 1 : 2;
    if (toString) return formal.isArray() ? no_match : 1;
    return argument.isArray() == formal.isArray() ? 0 : no_match;
}

Cost matchClasses(obThis* session, const Argument& argument, OB_GROUP* group, uint16_t formal) {
    ClassPlace wanted = definitionOf(session, group, formal);
    if (!wanted) return no_match;
    Cost steps = 0;
    for (ClassPlace one : withAncestors(session, argument.place)) {
        if (one == wanted) return steps;
        ++steps;
    }
    steps = 0;
    for (ClassPlace one : withAncestors(session, wanted)) {
        if (one == argument.place) return narrowing + steps;
        if (!isOfKind(one, slot_class)) break;
        ++steps;
    }
    return no_match;
}

Cost match(obThis* session, const Argument& argument, OB_GROUP* group, const OB_PROTO_ARG& formal) {
    const uint16_t type = argument.actual->type;
    if (type == type_void || type == type_any) return formal.type == type_any ? 0 : through_any;
    if (formal.type == type_any) return formal.isArray() && !argument.isArray() ? no_match : through_any;
    if (type == type_string || type == type_character) return matchTexts(argument, formal);
    if (argument.isArray() != formal.isArray()) return no_match;
    if (types::isNumeric(type)) return matchNumbers(type, formal.type);
    if (isClass(type)) return isClass(formal.type) ? matchClasses(session, argument, group, formal.type) : no_match;
    return type == formal.type ? 0 : no_match;
}

bool haveSameBounds(const OB_ACTUAL_ARG& actual, OB_GROUP* group, const OB_PROTO_ARG& formal) {
    OB_ARRAY_DEF* definition =
        formal.bounds == no_position ? nullptr : group->types->classTexts->at<OB_ARRAY_DEF>(formal.bounds);
    const uint32_t dimensions = definition && definition->isBounded() ? definition->dimensions() : 0;
    if (dimensions != actual.dimensions) return false;
    return std::equal(
        actual.bounds, actual.bounds + dimensions, dimensions ? definition->bounds() : nullptr,
        [](const OB_ARRAY_DIM& a, const OB_ARRAY_DIM& b) { return a.lower == b.lower && a.upper == b.upper; });
}

// ---- the ranking

class Ranking {
public:
    Ranking(obThis* session, ClassPlace place, const char* name, bool isEvent, int32_t relation,
            const OB_ACTUAL_ARG* actual, uint16_t count)
        : session_(session),
          place_(place),
          name_(session, isEvent && *name != '+' ? "+" : "", name),
          isEvent_(isEvent),
          relation_(relation),
          count_(count) {
        readsBounds_ = isOneOf(name, {"lowerbound", "upperbound", "setnull"});
        isPseudo_ = !isEvent && isOneOf(name, {"get1dlowerbound", "getindirectarrayupperbound",
                                               "getindirectarray2upperbound", "getindirectarray3upperbound"});
        if (count > std::size(few_)) arguments_ = newRecords<Argument>(session, count, session->work_pool);
        for (uint16_t i = 0; arguments_ && i < count; ++i) arguments_[i] = {actual + i, no_place};
    }
    ~Ranking() {
        if (arguments_ != few_) kzstg_fee(session_->heap, arguments_);
    }
    Ranking& operator=(Ranking&&) = delete;

    // Finds the classes of objects. False when an argument has a type that can't be used, or a class that is gone.
    bool resolveArguments() {
        for (uint16_t i = 0; arguments_ && i < count_; ++i) {
            const OB_ACTUAL_ARG& actual = *arguments_[i].actual;
            if (actual.type >= no_class) return false;
            if (!isClass(actual.type)) continue;
            arguments_[i].place = definitionOf(session_, groupOf(session_, actual.group), actual.type);
            if (!entryOf(arguments_[i].place)) return false;
        }
        return arguments_ != nullptr;
    }

    // The row of the best candidate, or none and a status.
    ob_vtable_id run(int32_t* status) {
        const ob_class_entry* entry = entryOf(place_);
        for (uint16_t row : NamedRows(session_, place_, name_)) {
            consider(entry->functionTable[row], static_cast<ob_vtable_id>(row));
            if (isExact_) break;
        }
        if (isAmbiguous_) status_ = match_ambiguous;
        const bool found = best_ != ob_vtable_id::none && !isAmbiguous_;
        *status = found ? match_found : status_ == match_found ? match_no_name : status_;
        return found ? best_ : ob_vtable_id::none;
    }

private:
    void fail(int32_t status, std::initializer_list<int32_t> replaced) {
        if (std::find(replaced.begin(), replaced.end(), status_) != replaced.end()) status_ = status;
    }
    // No type matches: unless a variable was refused, which tells more.
    void refuseTypes() {
        if (status_ != match_not_by_reference && status_ != match_reference_type && status_ != match_reference_ancestor)
            status_ = match_argument_type;
    }

    bool candidateIn(const ob_vtable_row& row, Candidate* out) {
        if (row.prototype == no_symbol) return false;
        ClassPlace declaring = {row.group == place_.group->id ? place_.group : groupOf(session_, row.group),
                                row.handle};
        const ob_class_entry* entry = entryOf(declaring);
        if (!entry || !entry->definition || row.prototype >= entry->definition->prototypeCount) return false;
        const ob_proto* prototype = entry->protoRecords + row.prototype;
        *out = {declaring.group, prototype,
                declaring.group->types->argumentTexts->at<OB_PROTO_ARG>(prototype->arg_descs)};
        return true;
    }

    void consider(const ob_vtable_row& row, ob_vtable_id id) {
        Candidate candidate;
        if (!candidateIn(row, &candidate) || candidate.prototype->isEvent() != isEvent_) return;
        const ob_proto& prototype = *candidate.prototype;
        if (text::compareTextNoCase(candidate.group->types->classTexts->textAt(prototype.name), name_)) return;
        const int32_t relation =
            isPseudo_ && candidate.group == systemGroup(session_) ? int32_t{relation_unchecked} : relation_;
        if (!ob_is_class_member_accessable(session_, prototype.access(), relation, candidate.group != place_.group, 0))
            return fail(match_no_access, {match_found, match_no_name});
        if (prototype.argumentCount() > count_ + 1)
            return fail(match_argument_count, {match_found, match_no_name, match_no_access});
        rank(candidate, id);
    }

    void rank(const Candidate& candidate, ob_vtable_id id) {
        const uint16_t formals = candidate.prototype->argumentCount();
        bool isBetter = false, isExact = true, hasList = false;
        for (uint16_t i = 0; i < std::min(formals, count_); ++i) {
            Argument& argument = arguments_[i];
            const OB_PROTO_ARG& formal = candidate.arguments[i];
            hasList |= formal.passMode() == pass_variable_list;
            argument.cost = costOf(argument, candidate.group, formal);
            if (argument.cost == no_match || (!isBetter && argument.cost > argument.best)) return refuseTypes();
            isBetter |= argument.cost < argument.best;
            isExact &= argument.cost == 0;
        }
        if (count_ < formals) hasList |= candidate.arguments[count_].passMode() == pass_variable_list;
        if (!hasList && formals != count_) {
            status_ = match_argument_count;
            return;
        }
        for (uint16_t i = formals; i < count_; ++i) arguments_[i].cost = through_list;
        if (isBetter || (formals == 0 && count_ == 0))
            choose(id, isExact);
        else if (hasList && best_ == ob_vtable_id::none)
            choose(id, false);
        else if (!hasList)
            isAmbiguous_ = true;
    }

    void choose(ob_vtable_id id, bool isExact) {
        for (uint16_t i = 0; i < count_; ++i) arguments_[i].best = arguments_[i].cost;
        best_ = id;
        isExact_ = isExact;
        isAmbiguous_ = false;
    }

    Cost costOf(const Argument& argument, OB_GROUP* group, const OB_PROTO_ARG& formal) {
        if (formal.passMode() == pass_variable_list) return through_list;
        if (formal.passMode() != pass_reference) return match(session_, argument, group, formal);
        if (!argument.isReference()) return refuse(match_not_by_reference);
        const Cost cost = match(session_, argument, group, formal);
        if (cost == 0) {
            const bool fits = readsBounds_ || !argument.isArray() || haveSameBounds(*argument.actual, group, formal);
            return fits ? 0 : no_match;
        }
        if (cost == through_any) return readsBounds_ ? cost : refuse(match_reference_type);
        if (!isClass(argument.actual->type) || cost == no_match) return refuse(match_reference_type);
        if (cost < narrowing || argument.actual->flags & actual_takes_any_class) return cost;
        return refuse(argument.isArray() ? match_reference_type : match_reference_ancestor);
    }
    Cost refuse(int32_t status) {
        status_ = status;
        return no_match;
    }

    obThis* session_;
    ClassPlace place_;
    WorkText name_;
    bool isEvent_, readsBounds_, isPseudo_;
    int32_t relation_;
    uint16_t count_;
    Argument few_[8];
    Argument* arguments_ = few_;
    ob_vtable_id best_ = ob_vtable_id::none;
    bool isExact_ = false, isAmbiguous_ = false;
    int32_t status_ = match_found;
};

}   // namespace

ob_proto_entry* ob_type_proto_search(obThis* session, OB_GROUP** group, ob_class_hndl* type, const char* name,
                                     int32_t isEvent, int32_t relation, const OB_ACTUAL_ARG* arguments,
                                     uint16_t argumentCount, int32_t* status, uint16_t* prototype, ob_vtable_id* row) {
    *prototype = no_symbol;
    *row = ob_vtable_id::none;
    ClassPlace place = definitionOf(session, *group, *type);
    const ob_class_entry* entry = entryOf(place);
    if (!entry || !entry->definition) return nullptr;
    Ranking ranking(session, place, name, isEvent == 1, relation, arguments, argumentCount);
    if (!ranking.resolveArguments()) {
        *status = match_argument_type;
        return nullptr;
    }
    *row = ranking.run(status);
    if (*row == ob_vtable_id::none) return nullptr;
    const ob_vtable_row declaring = entry->functionTable[static_cast<uint16_t>(*row)];
    *group = groupOf(session, declaring.group);
    *type = declaring.handle;
    *prototype = declaring.prototype;
    return entryOf({*group, *type})->protos + declaring.prototype;
}

uint16_t ob_type_proto_ref(obThis* session, OB_GROUP** group, ob_class_hndl* type, const char* name, int32_t isEvent,
                           int32_t relation, const OB_ACTUAL_ARG* arguments, uint16_t argumentCount,
                           uint16_t* returnType, int32_t* kind, const char** library, uint16_t* prototype,
                           ob_vtable_id* row, int32_t* status) {
    TRACE(20, "ob_type_proto_ref\n");
    *status = match_no_name;
    *library = nullptr;
    const ob_proto_entry* found = ob_type_proto_search(session, group, type, name, isEvent, relation, arguments,
                                                       argumentCount, status, prototype, row);
    if (!found) return no_symbol;
    const ob_proto& routine = *found->proto;
    const ob_typedef* types = (*group)->types;
    if (ob_proto_overload_search(session, *group, *type, types->classTexts->textAt(routine.name), routine.isEvent(),
                                 routine.return_type, types->argumentTexts->at<OB_PROTO_ARG>(routine.arg_descs),
                                 routine.argumentCount())) {
        *status = match_conflict;
        *row = ob_vtable_id::none;
        return no_symbol;
    }
    *returnType = routine.return_type;
    *kind = routine.kind();
    if (routine.kind() == routine_dll || routine.kind() == routine_system_dll)
        *library = types->classTexts->textAt(routine.library);
    return routine.module_id;
}

int32_t ob_proto_overload_search(obThis* session, OB_GROUP* group, ob_class_hndl type, const char* name,
                                 int32_t isEvent, uint16_t returnType, const OB_PROTO_ARG* arguments,
                                 uint16_t argumentCount) {
    for (ClassPlace ancestor : ancestorsOf(session, definitionOf(session, group, type))) {
        const ob_class_entry* entry = entryOf(ancestor);
        if (!entry || !entry->definition) break;
        for (uint16_t i = firstNamed(ancestor.group, entry, name); i != no_symbol;
             i = nextNamed(ancestor.group, entry, name, i)) {
            int32_t difference = 0;
            if (!ob_proto_matches_decl(session, ancestor.group, entry->protoRecords + i, group, name, isEvent,
                                       returnType, arguments, argumentCount, &difference))
                continue;
            if (difference) return difference;
            break;
        }
    }
    return 0;
}

int32_t ob_proto_overload_search_source(obThis* session, uint16_t groupId, ob_class_hndl type, const char* name,
                                        int32_t isEvent, const char* returnTypeName, uint16_t argumentCount,
                                        const int32_t* passModes, const char* const* typeNames, const int32_t* isArray,
                                        int32_t* difference) {
    uint16_t returnType = type_void;
    OB_PROTO_ARG* arguments = nullptr;
    *difference = 0;
    if (!ob_create_proto_args(session, groupId, returnTypeName, argumentCount, passModes, typeNames, nullptr, isArray,
                              &returnType, &arguments))
        return 0;
    *difference = ob_proto_overload_search(session, groupOf(session, groupId), type, name, isEvent, returnType,
                                           arguments, argumentCount);
    kzstg_fee(session->heap, arguments);
    return 1;
}

int32_t ob_proto_error_upgrade(obThis*, int32_t status, int32_t newStatus) {
    // By the new status: a bit for each status that it replaces.
    constexpr uint16_t replaces[] = {0x000, 0x001, 0x003, 0x287, 0x28F, 0x29F, 0x7BF, 0x007, 0x2BF, 0x007, 0x3BF};
    if (newStatus < 0 || newStatus >= static_cast<int32_t>(std::size(replaces))) return status;
    return replaces[newStatus] >> status & 1 ? newStatus : status;
}
