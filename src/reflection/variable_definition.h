// Descriptions of variables: fields of a class, shared and global variables of a group, arguments and local variables of a
// routine; and of their arrays.

#pragma once

#include "class_fields.h"
#include "reflection/definitions.h"

struct OB_ARRAY_DEF;
struct OB_LOOKSYM;
struct OB_LOOKUP_ENTRY;

namespace reflection {

class ClassDefinition;

enum VariableKind : int32_t {
    variable_global = 0,
    variable_shared = 1,
    variable_instance = 2,
    variable_argument = 3,
    variable_local = 4,
};
enum CardinalityKind : int32_t { cardinality_scalar = 0, cardinality_unbounded = 1, cardinality_bounded = 2 };

class ArrayBoundsDefinition final : public Definition {
public:
    ArrayBoundsDefinition(TypeInfoSession& types, int32_t lower, int32_t upper)
        : Definition(types), lower_(lower), upper_(upper) {}

    ob_class_hndl scriptClass() const override { return system_classes::ArrayBounds::class_code; }
    HRESULT getLowerBound(int32_t& out) const;
    HRESULT getUpperBound(int32_t& out) const;

private:
    int32_t lower_, upper_;
};

// Whether something is an array, with its bounds. An unbounded one has one dimension, from 0 to 0.
class CardinalityDefinition final : public Definition {
public:
    CardinalityDefinition(TypeInfoSession& types, uint16_t group, uint16_t ownerGroup, const OB_ARRAY_DEF* bounds);

    ob_class_hndl scriptClass() const override { return system_classes::VariableCardinalityDefinition::class_code; }
    uint16_t group() const override { return group_; }
    uint16_t ownerGroup() const override { return ownerGroup_; }
    HRESULT getCardinality(int32_t& out) const;
    HRESULT getDimensions(int32_t& out) const;                       // -1 for no array
    HRESULT getBounds(int32_t index, ArrayBoundsDefinition*& out);   // from 0; this description keeps them
    // To scripts, the one dimension of an unbounded array is the second as well.
    HRESULT getItem(int32_t index, ArrayBoundsDefinition*& out);

private:
    const uint16_t group_, ownerGroup_;
    CardinalityKind kind_ = cardinality_scalar;
    std::vector<Kept<ArrayBoundsDefinition>> bounds_;
};

class VariableDefinition : public Definition {
public:
    ob_class_hndl scriptClass() const override { return system_classes::VariableDefinition::class_code; }
    uint16_t group() const override { return place_.group; }
    uint16_t ownerGroup() const override { return ownerGroup_; }

    virtual HRESULT getName(std::string& out) const = 0;
    // What a kind of variable doesn't have is refused.
    virtual HRESULT getOverridesAncestorValue(int32_t& out) const { return refuse(out); }
    virtual HRESULT getReadAccess(int32_t& out) const { return refuse(out); }   // an item of MemberAccess, as the next
    virtual HRESULT getWriteAccess(int32_t& out) const { return refuse(out); }
    virtual HRESULT getIsConstant(int32_t& out) const { return refuse(out); }
    // What has data is a position in the pool of constants of that group, or 0.
    virtual HRESULT getInitialValue(OB_DATA_NODE&, OB_GROUP*&) const { return definition_unsupported; }
    virtual HRESULT getArgumentKind(int32_t& out) const { return refuse(out); }   // an item of ArgumentPassing
    virtual HRESULT getIsControl(int32_t& out) const { return refuse(out); }

    HRESULT getType(TypeDefinition*& out);                 // kept by this description
    HRESULT getCardinality(CardinalityDefinition*& out);   // kept by this description
    HRESULT getKind(int32_t& out) const;
    HRESULT getIsLocallyDefined(int32_t& out) const;   // of a field: its type is a class of a library
    virtual HRESULT getIsUserDefined(int32_t& out) const;

protected:
    VariableDefinition(TypeInfoSession& types, VariableKind kind, ob_group_class_id place, uint16_t ownerGroup)
        : Definition(types), kind_(kind), place_(place), ownerGroup_(ownerGroup) {}

    virtual ob_group_class_id declaredType() const = 0;
    virtual const OB_ARRAY_DEF* bounds() const = 0;   // null for no array

    const VariableKind kind_;
    const ob_group_class_id place_;   // the class that declares it, or its routine
    const uint16_t ownerGroup_;

private:
    static HRESULT refuse(int32_t& out);

    Kept<TypeDefinition> type_;
    Kept<CardinalityDefinition> cardinality_;
};

// Everything but arguments. The variable is an entry of a table of names.
class MemberVariableDefinition final : public VariableDefinition {
public:
    // A field, or a shared or global variable. `ownerGroup` is that of the class that was asked, and `first` that of the ancestor
    // that declares a field to which this one gives another value.
    MemberVariableDefinition(TypeInfoSession& types, VariableKind kind, ob_group_class_id place, uint16_t index,
                             uint16_t ownerGroup, uint16_t first = no_group)
        : VariableDefinition(types, kind, place, ownerGroup), index_(index), first_(first) {}
    // A local variable of a routine.
    MemberVariableDefinition(TypeInfoSession& types, ob_group_class_id place, uint16_t prototype, uint16_t index,
                             uint16_t ownerGroup)
        : VariableDefinition(types, variable_local, place, ownerGroup), index_(index), prototype_(prototype) {}

    HRESULT getName(std::string& out) const override;
    HRESULT getOverridesAncestorValue(int32_t& out) const override;
    HRESULT getReadAccess(int32_t& out) const override;
    HRESULT getWriteAccess(int32_t& out) const override;
    HRESULT getIsConstant(int32_t& out) const override;
    HRESULT getInitialValue(OB_DATA_NODE& out, OB_GROUP*& group) const override;
    HRESULT getIsControl(int32_t& out) const override;
    HRESULT getIsUserDefined(int32_t& out) const override;
    PropertyPairs properties() const override;

protected:
    ob_group_class_id declaredType() const override;
    const OB_ARRAY_DEF* bounds() const override;

private:
    const OB_LOOKSYM* table() const;   // null when it isn't there any more
    const OB_LOOKUP_ENTRY* entry() const;
    HRESULT getAccess(uint16_t special, int32_t& out) const;

    const uint16_t index_;
    const uint16_t prototype_ = no_symbol;
    const uint16_t first_ = no_group;
};

class ArgumentDefinition final : public VariableDefinition {
public:
    ArgumentDefinition(TypeInfoSession& types, ob_group_class_id place, uint16_t prototype, uint16_t index,
                       uint16_t ownerGroup)
        : VariableDefinition(types, variable_argument, place, ownerGroup), prototype_(prototype), index_(index) {}

    HRESULT getName(std::string& out) const override;
    HRESULT getArgumentKind(int32_t& out) const override;
    PropertyPairs properties() const override;

protected:
    ob_group_class_id declaredType() const override;
    const OB_ARRAY_DEF* bounds() const override;

private:
    const uint16_t prototype_, index_;
};

}   // namespace reflection
