// Descriptions: of types, classes, variables, functions and events.
//
// A description says what class, variable or routine it is about by ids, and looks the answer up when it is asked. So it costs
// little, and a group that is loaded anew doesn't harm it. While somebody uses a description, it holds its session
// (type_session.h) and locks the group that it is about, which then can't be changed.
//
// Descriptions count their users. One that others keep for the next question (`Kept`) stays without any, and ends with its
// keeper or with its last user, whoever is later. All others end with their last user. The object that a script has is one user.
//
// Answers have the form of the system's interfaces: a result code, and the value by reference. `definition_answered` is what native
// callers know from accesses and from names of an application's own classes; other answers are 0.

#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "class_fields.h"
#include "objmgr/groups/properties.h"
#include "reflection/bound_objects.h"
#include "reflection/type_session.h"
#include "velmorandine/definitions.h"   // the results

namespace reflection {

inline constexpr HRESULT definition_answered = 1;

// What C++ programs see of a description. It is made when they ask for it, and goes with the description.
class OutsideFace {
public:
    virtual ~OutsideFace() = default;
};

class Definition : public ScriptBoundObject {
public:
    int32_t addReference();   // error 20588 when somebody is changing the group
    int32_t release();

    virtual uint16_t group() const { return no_group; }        // of what is described
    virtual uint16_t ownerGroup() const { return no_group; }   // which is locked meanwhile

    // The object by which scripts see it. Null when it can't be made.
    ob_obinst* acquireScriptObject(obThis* session);

    TypeInfoSession& types() const { return types_; }
    obThis* runtime() const { return types_.runtime(); }   // null when it has ended

    // That development tools have attached to it, in their order.
    virtual PropertyPairs properties() const { return {}; }

    void keep() { isKept_ = true; }
    void endKeeping();

    std::unique_ptr<OutsideFace> face;

protected:
    explicit Definition(TypeInfoSession& types) : types_(types) {}
    void lostObject() override { release(); }

private:
    TypeInfoSession& types_;
    int32_t references_ = 0;
    bool isKept_ = false;
    bool isLocked_ = false;   // the group
};

// Keeps a description for the next question.
template <class Kind>
class Kept {
public:
    Kept() = default;
    explicit Kept(Kind* definition) : definition_(definition) { definition->keep(); }
    Kept(Kept&& other) noexcept : definition_(std::exchange(other.definition_, nullptr)) {}
    Kept& operator=(Kept&& other) noexcept {
        std::swap(definition_, other.definition_);
        return *this;
    }
    ~Kept() {
        if (definition_) definition_->endKeeping();
    }

    Kind* get() const { return definition_; }
    Kind* operator->() const { return definition_; }
    explicit operator bool() const { return definition_; }

private:
    Kind* definition_ = nullptr;
};

// One of those that a description keeps. Null, and missing, for an index that it hasn't.
template <class Kind, class Out>
HRESULT giveItem(const std::vector<Kept<Kind>>& items, int32_t index, Out*& out) {
    const bool isThere = index >= 0 && static_cast<size_t>(index) < items.size();
    out = isThere ? items[static_cast<size_t>(index)].get() : nullptr;
    return isThere ? S_OK : definition_missing;
}

// ---- types

enum Category : int32_t { category_simple = 0, category_enumeration = 1, category_class = 2 };

class TypeDefinition : public Definition {
public:
    // The right kind of description. Null for no type.
    static TypeDefinition* make(TypeInfoSession& types, ob_group_class_id type);

    ob_class_hndl scriptClass() const override { return system_classes::TypeDefinition::class_code; }
    uint16_t group() const override { return type_.group; }
    uint16_t ownerGroup() const override { return type_.group; }
    ob_group_class_id type() const { return type_; }

    HRESULT getName(std::string& out) const;   // of a class within another entry: "entry`class"
    HRESULT getLibraryName(std::string& out) const;
    HRESULT getDataTypeOf(std::string& out) const;   // the name of:
    ob_group_class_id dataType() const;   // the type itself; of a class, the system class that it descends from
    HRESULT getCategory(int32_t& out) const;
    HRESULT getIsVariableLength(int32_t& out) const;
    HRESULT getIsSystemType(int32_t& out) const;
    HRESULT getIsVisualType(int32_t& out) const;
    HRESULT getIsStructure(int32_t& out) const;

protected:
    TypeDefinition(TypeInfoSession& types, ob_group_class_id type, Category category)
        : Definition(types), type_(type), category_(category) {}

private:
    HRESULT getDescendsFrom(ob_class_hndl ancestor, int32_t& out) const;

    const ob_group_class_id type_;
    const Category category_;
};

class SimpleTypeDefinition final : public TypeDefinition {
public:
    SimpleTypeDefinition(TypeInfoSession& types, ob_group_class_id type)
        : TypeDefinition(types, type, category_simple) {}
    ob_class_hndl scriptClass() const override { return system_classes::SimpleTypeDefinition::class_code; }
};

class EnumerationItemDefinition final : public Definition {
public:
    EnumerationItemDefinition(TypeInfoSession& types, std::string name, uint32_t value, uint16_t ownerGroup)
        : Definition(types), name_(std::move(name)), value_(value), ownerGroup_(ownerGroup) {}

    ob_class_hndl scriptClass() const override { return system_classes::EnumerationItemDefinition::class_code; }
    uint16_t ownerGroup() const override { return ownerGroup_; }
    HRESULT getName(std::string& out) const;
    HRESULT getValue(uint32_t& out) const;

private:
    const std::string name_;
    const uint32_t value_;
    const uint16_t ownerGroup_;
};

class EnumerationDefinition final : public TypeDefinition {
public:
    EnumerationDefinition(TypeInfoSession& types, ob_group_class_id type)
        : TypeDefinition(types, type, category_enumeration) {}

    ob_class_hndl scriptClass() const override { return system_classes::EnumerationDefinition::class_code; }
    HRESULT getItemCount(int32_t& out);
    HRESULT getItem(int32_t index, EnumerationItemDefinition*& out);   // from 0; this description keeps it

private:
    HRESULT loadItems();

    std::vector<Kept<EnumerationItemDefinition>> items_;
    bool isLoaded_ = false;
};

}   // namespace reflection
