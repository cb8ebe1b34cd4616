// Descriptions of functions and events.

#pragma once

#include "class_fields.h"
#include "objmgr/classes/class_records.h"
#include "reflection/variable_definition.h"

namespace reflection {

// A prototype, with the class that declares it. Null when it isn't there any more.
struct PrototypePlace {
    const ob_proto* record = nullptr;
    classes::ClassPlace place = classes::no_place;

    explicit operator bool() const { return record; }
    const char* text(uint32_t position) const;   // of the class tables; null for no position
    const char* name() const;                    // without the sign of events
    const OB_PROTO_ARG* argument(uint32_t index) const;
};
PrototypePlace prototypeAt(obThis* session, ob_group_class_id type, uint16_t index);
// Its script's routine. Null for none, and for one without code.
const ob_routine* routineOf(obThis* session, const PrototypePlace& prototype);

class ScriptDefinition final : public Definition {
public:
    // `declaring` has the prototype; `owner` is the class that was asked, or a descendant of it. For a global function it is none.
    ScriptDefinition(TypeInfoSession& types, ob_group_class_id declaring, uint16_t prototype, ob_vtable_id row,
                     ob_group_class_id owner)
        : Definition(types), declaring_(declaring), prototype_(prototype), row_(row), owner_(owner) {}

    ob_class_hndl scriptClass() const override { return system_classes::ScriptDefinition::class_code; }
    uint16_t group() const override { return declaring_.group; }
    uint16_t ownerGroup() const override { return owner_.group; }
    bool isOf(ob_group_class_id declaring, uint16_t prototype) const {
        return declaring_ == declaring && prototype_ == prototype;
    }
    ob_vtable_id row() const { return row_; }   // in the class's function table

    HRESULT getName(std::string& out) const;
    HRESULT getSignature(std::string& out) const;
    HRESULT getSource(std::string& out) const;
    HRESULT getExternalUserFunction(std::string& out) const;   // the library of an external function
    HRESULT getSystemFunction(std::string& out) const;
    HRESULT getAliasName(std::string& out) const;
    HRESULT getEventIdName(std::string& out) const;
    HRESULT getEventId(int32_t& out) const;
    HRESULT getKind(int32_t& out) const;   // 1 for a function, 0 for an event
    HRESULT getIsScripted(int32_t& out) const;
    HRESULT getIsLocallyScripted(int32_t& out) const;
    HRESULT getIsLocallyDefined(int32_t& out) const;
    HRESULT getIsRPCFunction(int32_t& out) const;
    HRESULT getIsExternalEvent(int32_t& out) const;
    HRESULT getAccess(int32_t& out) const;   // an item of MemberAccess
    HRESULT getArgumentCount(int32_t& out) const;
    HRESULT getLocalCount(int32_t& out);
    HRESULT getExceptionCount(int32_t& out) const;

    // This description keeps them. Indexes count from 0.
    HRESULT getReturnType(TypeDefinition*& out);
    HRESULT getArgument(int32_t index, VariableDefinition*& out);
    HRESULT getLocal(int32_t index, VariableDefinition*& out);
    HRESULT getException(int32_t index, TypeDefinition*& out);
    HRESULT getCardinality(CardinalityDefinition*& out);   // of the result, which is no array

    PropertyPairs properties() const override;

private:
    PrototypePlace prototype() const;
    bool hasOwnScript(ob_group_class_id type) const;
    void loadLocals();

    const ob_group_class_id declaring_;
    const uint16_t prototype_;
    const ob_vtable_id row_;
    const ob_group_class_id owner_;
    Kept<TypeDefinition> returnType_;
    Kept<CardinalityDefinition> cardinality_;
    std::vector<Kept<ArgumentDefinition>> arguments_;
    std::vector<Kept<MemberVariableDefinition>> locals_;
    std::vector<Kept<TypeDefinition>> exceptions_;
    bool hasLocals_ = false;
};

}   // namespace reflection
