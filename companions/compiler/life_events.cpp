#include "life_events.h"

#include <algorithm>

#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/events.h"
#include "objmgr/classes/fields.h"
#include "objmgr/groups/group_records.h"

namespace compiler {

namespace {

constexpr ob_vtable_id create_row{0}, destroy_row{1};   // in every class

// ---- pieces of the syntax tree

template <class What>
ExpressionPtr expression(Position at, What what) {
    auto out = std::make_unique<Expression>();
    out->at = at;
    out->what = std::move(what);
    return out;
}

template <class What>
Statement statement(Position at, What what) {
    return {at, at.line, std::move(what)};
}

ExpressionPtr own(Position at, const std::string& field) {
    return expression(at, Member{expression(at, Name{"this"}), field});
}

ExpressionPtr call(Position at, const char* function, ExpressionPtr argument) {
    Call out;
    out.name = function;
    out.arguments.push_back(std::move(argument));
    return expression(at, std::move(out));
}

Statement eventCall(Position at, const char* event, const char* holder = nullptr) {
    Call out;
    if (holder) out.object = expression(at, Name{holder});
    out.name = event;
    out.isEvent = true;
    return statement(at, CallStatement{expression(at, std::move(out))});
}

Statement assignment(Position at, ExpressionPtr target, ExpressionPtr value) {
    return statement(at, Assignment{std::move(target), Assigning::plain, std::move(value)});
}

ExpressionPtr creation(Position at, const std::string& type) {
    Create out;
    out.type.at = at;
    out.type.name = type;
    return expression(at, std::move(out));
}

Statement onlyIf(Position at, ExpressionPtr condition, Statement then) {
    If out;
    out.branches.emplace_back();
    out.branches[0].condition = std::move(condition);
    out.branches[0].body.push_back(std::move(then));
    return statement(at, std::move(out));
}

// An object may have been destroyed before.
Statement ending(Position at, const std::string& field) {
    return onlyIf(at, call(at, "IsValid", own(at, field)), statement(at, Destroy{own(at, field)}));
}

// ---- what a class needs

class LifeEvents {
public:
    LifeEvents(SourceFile& file, GroupNames& names, const std::vector<DeclaredType>& types)
        : file_(file), names_(names), session_(names.session), types_(types) {}

    void add() {
        for (const DeclaredType& one : types_)
            if (one.type->kind == TypeKind::class_type) add(one);
    }

private:
    void add(const DeclaredType& declared) {
        const Type& type = *declared.type;
        const Position at = type.at;
        if (isForgotten(declared))
            names_.report(at,
                          "Nobody would see " + type.name + ": it needs 'within' and the name of what it lies within");
        Block begin, end;
        addProperties(declared, begin);
        if (isMain(type) && names_.descendsFrom(declared.handle, "menu"))
            begin.push_back(assignment(at, expression(at, Name{type.name}), expression(at, Name{"this"})));
        for (const DeclaredType& inner : types_)
            if (lowerCase(inner.type->within) == lowerCase(type.name)) addObject(declared, inner, begin, end);
        if (names_.descendsFrom(declared.handle, "window")) addMenu(type, begin, end);
        const bool isUnseen = names_.descendsFrom(declared.handle, "nonvisualobject");
        const auto isNeeded = [&](const Block& statements, const char* fired, const char* firing, ob_vtable_id row) {
            if (hasEvent(type, firing)) return false;   // one that somebody has written
            return !statements.empty() || (isUnseen && hasEvent(type, fired) && !isFired(declared, firing, row));
        };
        if (isNeeded(begin, "constructor", "create", create_row)) {
            begin.insert(begin.begin(), eventCall(at, "create", "super"));
            if (isUnseen && !isFired(declared, "create", create_row)) begin.push_back(eventCall(at, "Constructor"));
            write(type, "create", std::move(begin));
        }
        if (isNeeded(end, "destructor", "destroy", destroy_row)) {
            std::ranges::reverse(end);
            if (isUnseen && !isFired(declared, "destroy", destroy_row))
                end.insert(end.begin(), eventCall(at, "Destructor"));
            end.push_back(eventCall(at, "destroy", "super"));
            write(type, "destroy", std::move(end));
        }
    }

    // Fields that are written through functions have no place for a start value.
    void addProperties(const DeclaredType& declared, Block& begin) {
        std::erase_if(declared.type->fields, [&](Variable& field) {
            if (!field.initial || !(find(declared.handle, lowerCase(field.name)).marks & field_indirect)) return false;
            begin.push_back(assignment(field.at, own(field.at, field.name), std::move(field.initial)));
            return true;
        });
    }

    void addObject(const DeclaredType& outer, const DeclaredType& inner, Block& begin, Block& end) {
        const Position at = inner.type->at;
        const std::string& name = inner.type->name;
        if (inner.type->kind != TypeKind::class_type || names_.typeOf(inner.handle).isCopied) return;
        if (fieldType(outer.handle, lowerCase(name), nullptr) != type_none) return;   // its ancestor creates it
        if (names_.descendsFrom(inner.handle, "graphicobject") && !isShown(outer, inner)) return;
        begin.push_back(assignment(at, own(at, name), creation(at, name)));
        end.push_back(ending(at, name));
        for (const char* array : {"control", "items"}) {
            int32_t isArray = 0, status = 0;
            const uint16_t items = fieldType(outer.handle, array, &isArray);
            if (!isArray || !isClass(items) ||
                !ob_is_an_ancestor(session_, names_.group, inner.handle, names_.group, items, &status))
                continue;
            Index next{own(at, array), {}};
            next.positions.push_back(expression(
                at, Binary{Operator::add, call(at, "UpperBound", own(at, array)), expression(at, NumberLiteral{"1"})}));
            begin.push_back(assignment(at, expression(at, std::move(next)), own(at, name)));
        }
    }

    // A control that lies nowhere, and on which nothing else is built.
    bool isForgotten(const DeclaredType& declared) const {
        const std::string name = lowerCase(declared.type->name);
        return !declared.type->isGlobal && declared.type->within.empty() &&
               names_.descendsFrom(declared.handle, "graphicobject") &&
               std::ranges::none_of(types_, [&](const DeclaredType& other) {
                   return lowerCase(other.type->ancestor.name) == name || lowerCase(other.type->within) == name;
               });
    }

    // Reports what nobody could see.
    bool isShown(const DeclaredType& outer, const DeclaredType& inner) {
        struct Kind {
            const char *outer, *inner, *message;
        };
        constexpr Kind kinds[] = {
            {"menu", "menu", "Within a menu there are only menu items"},
            {"tabcontrol", "userobject", "Within a tab control there are only its pages, which are user objects"},
            {"window", "movableobject", "Within a window there are only controls"},
            {"userobject", "movableobject", "Within a user object there are only controls"},
        };
        for (const Kind& kind : kinds) {
            if (!names_.descendsFrom(outer.handle, kind.outer)) continue;
            if (names_.descendsFrom(inner.handle, kind.inner)) return true;
            names_.report(inner.type->at, std::string(kind.message) + ", and " + inner.type->name + " is none");
            return false;
        }
        names_.report(inner.type->at, "Within " + outer.type->name + " nobody would see " + inner.type->name +
                                          ": controls lie within a window, a user object or a page of a tab control");
        return false;
    }

    // A descendant may name another menu, or none.
    void addMenu(const Type& type, Block& begin, Block& end) {
        for (const Variable& field : type.fields) {
            if (lowerCase(field.name) != "menuname" || !field.initial) continue;
            const Position at = field.initial->at;
            auto* name = std::get_if<TextLiteral>(&field.initial->what);
            if (!name || name->value.empty() || names_.tolerant) continue;
            const uint16_t menu = names_.find(name->value);
            if (!isClass(menu) || !names_.descendsFrom(menu, "menu")) {
                names_.report(at, isClass(menu) ? name->value + " is no menu" : "There is no menu " + name->value);
                continue;
            }
            Block both;
            both.push_back(
                onlyIf(at, expression(at, Unary{Operator::logical_not, call(at, "IsValid", own(at, "MenuObject"))}),
                       assignment(at, own(at, "MenuObject"), creation(at, name->value))));
            begin.push_back(onlyIf(
                at,
                expression(at, Binary{Operator::equal, own(at, field.name), expression(at, TextLiteral{name->value})}),
                std::move(both[0])));
            end.push_back(ending(at, "MenuObject"));
        }
    }

    void write(const Type& type, const char* event, Block body) {
        Routine out;
        out.head.at = out.end = type.at;
        out.head.kind = RoutineKind::event;
        out.head.name = event;
        out.owner = type.name;
        out.isAdded = true;
        out.body = std::move(body);
        file_.routines.push_back(std::move(out));
    }

    bool isMain(const Type& type) const { return lowerCase(type.name) == lowerCase(names_.group->nameText()); }

    // A field that the class has from its ancestors, as this group knows it.
    FoundField find(ob_class_hndl type, const std::string& name) const {
        return findField(session_, names_.group, type, name.c_str(), nullptr);
    }
    // Its type; `type_none` without one.
    uint16_t fieldType(ob_class_hndl type, const std::string& name, int32_t* isArray) const {
        const FoundField found = find(type, name);
        if (isArray) *isArray = found.isArray;
        return found.index == no_symbol ? uint16_t{type_none} : found.type;
    }

    bool hasEvent(const Type& type, const char* name) const {
        return std::ranges::any_of(file_.routines, [&](const Routine& routine) {
            const std::string owner = routine.owner.empty() && type.isGlobal ? type.name : routine.owner;
            return routine.head.kind == RoutineKind::event && lowerCase(owner) == lowerCase(type.name) &&
                   lowerCase(routine.head.name) == name;
        });
    }

    // Whether an ancestor fires Constructor or Destructor already.
    bool isFired(const DeclaredType& declared, const char* firing, ob_vtable_id row) const {
        for (const DeclaredType& other : types_)
            if (lowerCase(other.type->name) == lowerCase(declared.type->ancestor.name))
                return hasEvent(*other.type, firing) || isFired(other, firing, row);
        ob_group_class_id ancestor = ob_get_parent_class(session_, {names_.group->id, declared.handle});
        for (; scopeOf(ancestor.handle) == scope_group; ancestor = ob_get_parent_class(session_, ancestor))
            if (ob_does_event_script_exist(session_, ancestor, row)) return true;
        return false;
    }

    SourceFile& file_;
    GroupNames& names_;
    obThis* session_;
    const std::vector<DeclaredType>& types_;
};

}   // namespace

void addLifeEvents(SourceFile& file, GroupNames& names, const std::vector<DeclaredType>& types) {
    LifeEvents(file, names, types).add();
}

}   // namespace compiler
