#include "event_heads.h"

#include <algorithm>
#include <array>
#include <ranges>

#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/member_lists.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/groups/groups.h"

namespace compiler {

namespace {

class EventHeads {
public:
    EventHeads(SourceFile& file, GroupNames& names, const std::vector<DeclaredType>& types)
        : file_(file), names_(names), session_(names.session), types_(types) {}

    void complete() {
        for (const DeclaredType& one : types_)
            for (Prototype& event : one.type->events) takeFromSystem(event, one);
        for (Routine& routine : file_.routines) {
            Prototype& head = routine.head;
            if (head.kind != RoutineKind::event || routine.isAdded) continue;
            const std::string owner = lowerCase(routine.owner.empty() ? names_.group->nameText() : routine.owner);
            const std::string name = lowerCase(head.name);
            const DeclaredType* type = typeNamed(owner);
            if (!type) continue;
            const DeclaredType* meant = routine.owner.empty() ? typeNamed(lowerCase(head.result.name)) : nullptr;
            if (meant && !meant->type->within.empty()) {
                names_.report(head.at, "The event of " + head.result.name + " is written as 'event " +
                                           head.result.name + "." + head.name + "'");
                continue;
            }
            if (const Prototype* own = declaredIn(*type->type, name)) {
                take(head, own->result, own->arguments);
            } else {
                takeFromAncestor(head, *type, name);
            }
        }
    }

private:
    static void take(Prototype& head, const TypeName& result, const std::vector<Argument>& arguments) {
        if (head.result.name.empty()) head.result = result;
        if (head.arguments.empty()) head.arguments = arguments;
        head.result.at = head.at;
        for (Argument& argument : head.arguments)
            if (!argument.at.line) argument.at = argument.type.at = head.at;
    }

    const DeclaredType* typeNamed(const std::string& name) const {
        const auto found =
            std::ranges::find_if(types_, [&](const DeclaredType& one) { return lowerCase(one.type->name) == name; });
        return found == types_.end() ? nullptr : &*found;
    }

    static const Prototype* declaredIn(const Type& type, const std::string& name) {
        for (const Prototype& event : type.events)
            if (lowerCase(event.name) == name) return &event;
        return nullptr;
    }

    // An ancestor in this file has its events only in the text so far.
    void takeFromAncestor(Prototype& head, const DeclaredType& type, const std::string& name) const {
        if (const DeclaredType* ancestor = typeNamed(lowerCase(type.type->ancestor.name))) {
            if (const Prototype* event = declaredIn(*ancestor->type, name))
                return take(head, event->result, event->arguments);
            return takeFromAncestor(head, *ancestor, name);
        }
        const ob_group_class_id ancestor = ob_get_parent_class(session_, {names_.group->id, type.handle});
        if (!groupOf(session_, ancestor.group) || takeNamed(head, ancestor, name, false)) return;
        const bool isKnown = name == "create" || name == "destroy" || !isFiredBySystem(ancestor);
        if (!isKnown && !names_.tolerant)
            names_.report(head.at, "There is no event " + head.name + ": a new one is declared in the type first");
    }

    // An event that the type declares: under the name of one that the system fires it would never come with other arguments.
    void takeFromSystem(Prototype& event, const DeclaredType& type) const {
        const ob_group_class_id ancestor = ob_get_parent_class(session_, {names_.group->id, type.handle});
        if (!names_.tolerant) takeNamed(event, ancestor, lowerCase(event.name), true);
    }

    // Of the events that a class has, also from its ancestors. False when it has none of that name.
    bool takeNamed(Prototype& head, ob_group_class_id type, const std::string& name, bool isSystems) const {
        OB_GROUP* group = groupOf(session_, type.group);
        if (!group) return false;
        const auto events = classes::listRoutines(session_, group, type.handle, list_events, true);
        for (const OB_PROTO_NAME& event : std::views::reverse(events)) {   // those of the nearest ancestor come last
            if (lowerCase(event.name + (*event.name == '+')) != name ||
                (isSystems && groupOf(session_, event.groupId) != session_->typedef_group))
                continue;
            takeFrom(head, event);
            return true;
        }
        return false;
    }

    // Of windows, controls, menus and the application: a wrong name would stay silent there.
    bool isFiredBySystem(ob_group_class_id type) const {
        OB_GROUP *group = groupOf(session_, type.group), *system = session_->typedef_group;
        int32_t status = 0;
        return std::ranges::any_of(std::array{"graphicobject", "application"}, [&](const char* name) {
            return ob_is_an_ancestor(session_, group, type.handle, system, ob_type_reference(session_, system, name),
                                     &status);
        });
    }

    void takeFrom(Prototype& head, const OB_PROTO_NAME& event) const {
        const Prototype declared = eventOf(names_, event);
        if (!head.arguments.empty() && !areAlike(head.arguments, declared.arguments) && !names_.tolerant)
            return names_.report(head.at, "The event " + head.name + " has " + listOf(declared.arguments));
        take(head, declared.result, declared.arguments);
    }

    // Whoever fires the event through the ancestor hands over what is declared there.
    bool areAlike(const std::vector<Argument>& own, const std::vector<Argument>& declared) const {
        return std::ranges::equal(own, declared, [&](const Argument& a, const Argument& b) {
            return names_.find(a.type.name) == names_.find(b.type.name) && a.passing == b.passing &&
                   a.shape.isArray == b.shape.isArray;
        });
    }
    static std::string listOf(const std::vector<Argument>& arguments) {
        if (arguments.empty()) return "no arguments";
        std::string list;
        for (const Argument& one : arguments) list += (list.empty() ? "" : ", ") + one.type.name + " " + one.name;
        return "the arguments (" + list + ")";
    }

    SourceFile& file_;
    GroupNames& names_;
    obThis* session_;
    const std::vector<DeclaredType>& types_;
};

}   // namespace

Prototype eventOf(GroupNames& names, const OB_PROTO_NAME& event) {
    OB_GROUP* group = groupOf(names.session, event.groupId);
    const auto named = [&](uint16_t type) {
        TypeName out;
        const char* name = type == type_void ? nullptr : ot_get_class_name(names.session, group, type);
        if (name) out.name = name;
        return out;
    };
    Prototype head;
    head.kind = RoutineKind::event;
    head.name = event.name + (*event.name == '+');
    head.result = named(event.returnType);
    for (int32_t i = 0; i < event.argumentCount; ++i) {
        const OB_PROTO_ARG& declared = event.arguments[i];
        Argument argument;
        argument.type = named(declared.type);
        argument.name = group->types->classTexts->textAt(declared.name);
        argument.passing = declared.passMode() == pass_reference  ? Passing::by_reference
                           : declared.passMode() == pass_readonly ? Passing::read_only
                                                                  : Passing::by_value;
        argument.shape.isArray = declared.isArray();
        for (const OB_ARRAY_DIM& dimension : names.argumentType(group, declared).bounds)
            argument.shape.dimensions.push_back({dimension.lower, dimension.upper});
        head.arguments.push_back(std::move(argument));
    }
    return head;
}

void completeEvents(SourceFile& file, GroupNames& names, const std::vector<DeclaredType>& types) {
    EventHeads(file, names, types).complete();
}

}   // namespace compiler
