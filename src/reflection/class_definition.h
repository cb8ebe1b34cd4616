// Descriptions of classes.

#pragma once

#include "class_fields.h"
#include "reflection/class_members.h"

namespace reflection {

class ClassDefinition final : public TypeDefinition {
public:
    ClassDefinition(TypeInfoSession& types, ob_group_class_id type) : TypeDefinition(types, type, category_class) {}

    ob_class_hndl scriptClass() const override { return system_classes::ClassDefinition::class_code; }

    HRESULT getAncestor(ClassDefinition*& out);      // kept by this description, as is the next
    HRESULT getWithinClass(ClassDefinition*& out);   // in which it is declared
    HRESULT getIsAutoinstantiate(int32_t& out) const;

    // The lists are the session's. Indexes count from 0.
    HRESULT getVariableCount(int32_t& out) const;
    HRESULT getScriptCount(int32_t& out) const;
    HRESULT getNestedClassCount(int32_t& out) const;
    HRESULT getVariable(int32_t index, VariableDefinition*& out) const;
    HRESULT getScript(int32_t index, ScriptDefinition*& out) const;
    HRESULT getNestedClass(int32_t index, TypeDefinition*& out) const;

    // The function that a call with such arguments means. They are written as in declarations: "ref long", "readonly string[]",
    // "integer[0 to 3, 5]". Private ones count. Null for none, and for what is no type.
    HRESULT findMatchingFunction(const char* name, const std::vector<std::string>& arguments,
                                 ScriptDefinition*& out) const;

    HRESULT getEntryHexText(std::string& out) const;   // the compiled form, from the entry of that name with ".bin"
    PropertyPairs properties() const override;

private:
    classes::ClassPlace place() const;
    ClassMembers* members() const;   // null when the class isn't there any more
    HRESULT giveRelative(Kept<ClassDefinition>& kept, classes::ClassPlace relative, ClassDefinition*& out);

    Kept<ClassDefinition> ancestor_, within_;
};

}   // namespace reflection
