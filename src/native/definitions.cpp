// What C++ programs see of descriptions (velmorandine/definitions.h).
//
// Each description has one face, which asks it and turns the answers into objects of the native interface. The two live and end
// together: references to the face are the description's.

#include <functional>

#include "native/cells.h"
#include "native/lists.h"
#include "objmgr/upper_layers.h"
#include "objmgr/values/values.h"
#include "reflection/class_definition.h"
#include "reflection/lookups.h"

using namespace native;
using namespace reflection;

namespace {

// ---- answers

// `getter` is the description's function for the answer.
template <class Kind, class Getter>
int32_t giveText(Kind& definition, Getter getter, IKZIString** out) {
    // Clears the result before asking, so a failing getter leaves null. The getter's own
    // non-negative code is handed on, not replaced by 0, and a failure to make the string turns
    // into KZRESULT_FAIL.
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    return attempt([&] {
        std::string text;
        const int32_t result = (definition.*getter)(text);
        if (result < 0) return result;
        return CreateKZIString(text.c_str(), out) < 0 ? KZRESULT_FAIL : result;
    });
}
template <class Value = int32_t, class Kind, class Getter>
int32_t giveNumber(Kind& definition, Getter getter, int32_t* out) {
    if (!out) return KZRESULT_FAIL;
    // Value is the type the getter writes to, which may differ from the interface's int32_t. It
    // starts at zero, and the number is stored even when the getter fails, so the caller then
    // reads 0 unless the getter wrote something.
    Value value{};
    const int32_t result = attempt([&] { return (definition.*getter)(value); });
    *out = static_cast<int32_t>(value);
    return result;
}

// Declared ahead because the templates below call them, while their bodies need the complete face
// classes. The overload follows the static type of the pointer: a ClassDefinition* gives
// IKZIClassDef*, a TypeDefinition* gives IKZITypeDef*.
IKZITypeDef* faceOf(TypeDefinition* definition);
IKZIClassDef* faceOf(ClassDefinition* definition);
IKZIVariableDef* faceOf(VariableDefinition* definition);
IKZIVarCardinalityDef* faceOf(CardinalityDefinition* definition);
IKZIScriptDef* faceOf(ScriptDefinition* definition);

// Another description, with a reference for the caller.
template <class Other, class Interface, class Ask>
int32_t giveDefinition(Ask ask, Interface** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    return attempt([&] {
        Other* other = nullptr;
        const int32_t result = ask(other);
        // Success without a description is possible: the code is passed on and *out stays null, so
        // callers must test the pointer as well as the result.
        if (result < 0 || !other) return result;
        *out = static_cast<Interface*>(faceOf(other));
        (*out)->AddRef();
        return result;
    });
}

// ---- faces

template <class Interface, class Kind>
class Face : public Interface, public OutsideFace {
public:
    // Takes no reference to the description. The description owns the face, so a count held here
    // would keep both alive for good.
    explicit Face(Kind& definition) : definition_(definition) {}

    int32_t QueryInterface(const KZIID& id, void** out) override {
        // A face of a type answers to two ids, its own and the general IKZITypeDef. For the other
        // faces the first operand is false at compile time, so only their own id matches.
        const bool isType = std::is_base_of_v<IKZITypeDef, Interface> && id == IKZITypeDef::id;
        if (!out || !(isType || id == Interface::id)) return 0;
        *out = static_cast<Interface*>(this);
        return 1;
    }
    int32_t AddRef() override { return definition_.addReference(); }
    int32_t Release() override { return definition_.release(); }   // the face may be gone then

protected:
    template <class Getter>
    int32_t text(Getter getter, IKZIString** out) {
        return giveText(definition_, getter, out);
    }
    template <class Value = int32_t, class Getter>
    int32_t number(Getter getter, int32_t* out) {
        return giveNumber<Value>(definition_, getter, out);
    }
    template <class Other, class Getter, class Result, class... Index>
    int32_t definition(Getter getter, Result** out, Index... index) {
        // The index, when there is one, goes in front of the result: GetVariable(2, out) becomes
        // getVariable(2, other), and GetAncestor(out) becomes getAncestor(other). It isn't shifted
        // here, so it counts from 0 as in list().
        return giveDefinition<Other>([&](auto& other) { return (definition_.*getter)(index..., other); }, out);
    }
    // A new list of descriptions, which `getter` gives by their index from 0.
    template <class Other, class ListInterface, class Counter, class Getter>
    int32_t list(int32_t (*create)(ListInterface**), Counter counter, Getter getter, ListInterface** out) {
        int32_t count = 0;
        if (!out || create(out) < 0) return KZRESULT_FAIL;
        // The list exists before the count is asked for. A count of 0 therefore gives an empty
        // list and success, not null.
        if (const int32_t counted = number(counter, &count); counted < 0) return counted;
        return attempt([&] {
            for (int32_t i = 0; i < count; ++i) {
                Other* other = nullptr;
                const int32_t result = std::invoke(getter, definition_, i, other);
                // Stricter than giveDefinition: a description that is absent within the count is a
                // failure here even when the getter reports success, so a finished list has no
                // gaps and its size equals the count.
                if (result < 0 || !other) return result < 0 ? result : KZRESULT_FAIL;
                if ((*out)->Add(faceOf(other)) < 0) return KZRESULT_FAIL;
            }
            return 0;
        });
    }

    Kind& definition_;
};

// What types have in common. The getters are named through Kind, so one set of bodies serves
// simple types, enumerations and classes, provided that each Kind has or inherits functions of
// these names.
template <class Interface, class Kind>
class TypeFace : public Face<Interface, Kind> {
public:
    using Face<Interface, Kind>::Face;

    // The this-> is needed: the base depends on template parameters, so a plain text(...) wouldn't
    // be looked up in it.
    int32_t GetName(IKZIString** out) override { return this->text(&Kind::getName, out); }
    int32_t GetLibraryName(IKZIString** out) override { return this->text(&Kind::getLibraryName, out); }
    int32_t GetDataTypeOf(IKZIString** out) override { return this->text(&Kind::getDataTypeOf, out); }
    int32_t GetCategory(int32_t* out) override { return this->number(&Kind::getCategory, out); }
    int32_t GetIsVariableLength(int32_t* out) override { return this->number(&Kind::getIsVariableLength, out); }
    int32_t GetIsSystemType(int32_t* out) override { return this->number(&Kind::getIsSystemType, out); }
    int32_t GetIsVisualType(int32_t* out) override { return this->number(&Kind::getIsVisualType, out); }
    int32_t GetIsStructure(int32_t* out) override { return this->number(&Kind::getIsStructure, out); }
};

// The four operations for what tools have attached.
template <class Base, class Kind>
class WithProperties : public Base {
public:
    using Base::Base;

    int32_t GetPropertyName(int32_t index, IKZIString** out) override {
        return property(index, out, [](const auto& pair) { return pair.first; });
    }
    int32_t GetPropertyValue(int32_t index, IKZIString** out) override {
        return property(index, out, [](const auto& pair) { return pair.second; });
    }
    // The first pair with the name wins. When there is none the call still succeeds, with index 0
    // and an empty text. Index 0 is also that of the first pair, so the index alone doesn't tell
    // whether the name was found.
    int32_t FindProperty(int32_t* index, IKZIString* name, IKZIString** value) override {
        const char* wanted = textOf(name);
        if (!index || !wanted || !value) return KZRESULT_FAIL;
        *value = nullptr;
        return attempt([&] {
            // Kept in a local, because the iterator that is found, its distance from begin() and
            // the text read through it must all belong to one list that is still alive.
            const PropertyPairs all = this->definition_.properties();
            const auto found = std::ranges::find(all, wanted, &PropertyPairs::value_type::first);
            *index = found == all.end() ? 0 : static_cast<int32_t>(found - all.begin());
            return CreateKZIString(found == all.end() ? "" : found->second.c_str(), value);
        });
    }
    int32_t GetPropertyCount(int32_t* out) override {
        return attempt([&] { return answer(this->definition_.properties().size(), out); });
    }

private:
    // The shared part of GetPropertyName and GetPropertyValue; `part` picks which half of the pair
    // is returned. An index out of range isn't an error but is moved to the nearest end.
    template <class Part>
    int32_t property(int32_t index, IKZIString** out, Part part) {
        if (!out) return KZRESULT_FAIL;
        *out = nullptr;
        return attempt([&] {
            const PropertyPairs all = this->definition_.properties();
            // Must come before the clamping: with no pairs, size() - 1 would wrap round to the
            // largest size_t. The answer is then an empty text.
            if (all.empty()) return CreateKZIString("", out);
            // With three pairs, index -1 becomes 0, 1 stays 1 and 7 becomes 2. Negative numbers
            // are raised to 0 before the cast, since as size_t they would be huge and land on the
            // last pair.
            const size_t place = std::min(static_cast<size_t>(std::max(index, 0)), all.size() - 1);
            // part() returns a string by value. That temporary lives to the end of the full
            // expression, so the pointer from c_str() holds while CreateKZIString runs.
            return CreateKZIString(part(all[place]).c_str(), out);
        });
    }
};

using SimpleTypeFace = TypeFace<IKZISimpleTypeDef, SimpleTypeDefinition>;

// Items are counted from 1 on the outside and from 0 in the description, unlike the members of
// classes and scripts, whose indexes pass through unchanged.
class EnumFace final : public TypeFace<IKZIEnumDef, EnumerationDefinition> {
public:
    using TypeFace::TypeFace;

    int32_t GetItemValue(int32_t index, int32_t* out) override {
        if (!out) return KZRESULT_FAIL;
        *out = 0;
        return attempt([&] {
            EnumerationItemDefinition* item = nullptr;
            // GetItemValue(1) asks for item 0. An index of 0 becomes -1, and it is left to getItem
            // to refuse it.
            const int32_t result = definition_.getItem(index - 1, item);
            // The value is unsigned in the description and signed in the interface, hence the
            // explicit type: 0xFFFFFFFF arrives as -1. Without an item, *out keeps the 0 set
            // above.
            return result < 0 || !item ? result
                                       : giveNumber<uint32_t>(*item, &EnumerationItemDefinition::getValue, out);
        });
    }
    int32_t GetItemName(int32_t index, IKZIString** out) override {
        if (!out) return KZRESULT_FAIL;
        *out = nullptr;
        return attempt([&] {
            EnumerationItemDefinition* item = nullptr;
            const int32_t result = definition_.getItem(index - 1, item);
            // The same shift and the same treatment of an absent item as in GetItemValue, with
            // null in place of 0.
            return result < 0 || !item ? result : giveText(*item, &EnumerationItemDefinition::getName, out);
        });
    }
    int32_t GetItemCount(int32_t* out) override { return number(&EnumerationDefinition::getItemCount, out); }
};

// Nested classes, variables and scripts can be had in two ways: singly by an index from 0, or as a
// new list. Both use the same getter, so position i of a list matches index i of the single call.
class ClassFace final : public WithProperties<TypeFace<IKZIClassDef, ClassDefinition>, ClassDefinition> {
public:
    using WithProperties::WithProperties;

    int32_t GetAncestor(IKZIClassDef** out) override {
        return definition<ClassDefinition>(&ClassDefinition::getAncestor, out);
    }
    int32_t GetWithinClass(IKZIClassDef** out) override {
        return definition<ClassDefinition>(&ClassDefinition::getWithinClass, out);
    }
    int32_t GetIsAutoinstantiate(int32_t* out) override { return number(&ClassDefinition::getIsAutoinstantiate, out); }

    // Asked for as TypeDefinition, since what is nested needn't be a class. faceOf then picks the
    // face by the dynamic type, so an enumeration comes out with its own interface behind
    // IKZITypeDef.
    int32_t GetNestedClass(int32_t index, IKZITypeDef** out) override {
        return definition<TypeDefinition>(&ClassDefinition::getNestedClass, out, index);
    }
    int32_t GetNestedClassList(IKZIClassDefList** out) override {
        return list<TypeDefinition>(CreateKZIClassDefList, &ClassDefinition::getNestedClassCount,
                                    &ClassDefinition::getNestedClass, out);
    }
    int32_t GetVariable(int32_t index, IKZIVariableDef** out) override {
        return definition<VariableDefinition>(&ClassDefinition::getVariable, out, index);
    }
    int32_t GetVariableList(IKZIVariableDefList** out) override {
        return list<VariableDefinition>(CreateKZIVariableDefList, &ClassDefinition::getVariableCount,
                                        &ClassDefinition::getVariable, out);
    }
    int32_t GetScript(int32_t index, IKZIScriptDef** out) override {
        return definition<ScriptDefinition>(&ClassDefinition::getScript, out, index);
    }
    int32_t GetScriptList(IKZIScriptDefList** out) override {
        return list<ScriptDefinition>(CreateKZIScriptDefList, &ClassDefinition::getScriptCount,
                                      &ClassDefinition::getScript, out);
    }
    int32_t FindMatchingFunction(IKZIString* name, IKZIString* const* arguments, int32_t argumentCount,
                                 IKZIScriptDef** out) override {
        const char* wanted = textOf(name);
        // The array must not be null even for a function without arguments; with a count of 0 it
        // isn't read, and the list of types is empty.
        if (!out || !wanted || !arguments || argumentCount < 0) return KZRESULT_FAIL;
        return attempt([&]() -> int32_t {
            std::vector<std::string> types;
            for (int32_t i = 0; i < argumentCount; ++i) {
                const char* type = textOf(arguments[i]);
                // One name without text fails the whole search, as leaving it out would shift the
                // later arguments and match another signature.
                if (!type) return KZRESULT_FAIL;
                types.emplace_back(type);
            }
            // giveDefinition clears *out and adds the caller's reference, so when a check above
            // fails *out isn't touched.
            return giveDefinition<ScriptDefinition>(
                [&](auto& other) { return definition_.findMatchingFunction(wanted, types, other); }, out);
        });
    }
    int32_t GetEntryHexText(IKZIString** out) override { return text(&ClassDefinition::getEntryHexText, out); }
    int32_t GetNumNestedClasses(int32_t* out) override { return number(&ClassDefinition::getNestedClassCount, out); }
    int32_t GetNumVariables(int32_t* out) override { return number(&ClassDefinition::getVariableCount, out); }
    int32_t GetNumScripts(int32_t* out) override { return number(&ClassDefinition::getScriptCount, out); }
};

class CardinalityFace final : public Face<IKZIVarCardinalityDef, CardinalityDefinition> {
public:
    using Face::Face;

    int32_t GetCardinality(int32_t* out) override { return number(&CardinalityDefinition::getCardinality, out); }
    int32_t GetLowerBoundAt(int32_t index, int32_t* out) override {
        return bound(index, &ArrayBoundsDefinition::getLowerBound, out);
    }
    int32_t GetUpperBoundAt(int32_t index, int32_t* out) override {
        return bound(index, &ArrayBoundsDefinition::getUpperBound, out);
    }
    int32_t GetNumDimensions(int32_t* out) override { return number(&CardinalityDefinition::getDimensions, out); }

private:
    // Dimensions count from 1 outside: GetLowerBoundAt(1, out) reads the bounds at 0. When the
    // description succeeds without giving bounds, *out is 0 and its code is returned as it is.
    template <class Getter>
    int32_t bound(int32_t index, Getter getter, int32_t* out) {
        if (!out) return KZRESULT_FAIL;
        *out = 0;
        return attempt([&] {
            ArrayBoundsDefinition* bounds = nullptr;
            const int32_t result = definition_.getBounds(index - 1, bounds);
            return result < 0 || !bounds ? result : giveNumber(*bounds, getter, out);
        });
    }
};

// Questions about dimensions go through the variable's cardinality description, which
// withCardinality fetches anew for each call. GetCardinality hands that description out itself,
// while GetCardinalityKind gives just its number.
class VariableFace final : public WithProperties<Face<IKZIVariableDef, VariableDefinition>, VariableDefinition> {
public:
    using WithProperties::WithProperties;

    int32_t GetName(IKZIString** out) override { return text(&VariableDefinition::getName, out); }
    int32_t GetTypeInfo(IKZITypeDef** out) override {
        return definition<TypeDefinition>(&VariableDefinition::getType, out);
    }
    // A null `out` is refused by giveNumber, which is reached only once there is a cardinality.
    // Without one *out isn't written.
    int32_t GetCardinalityKind(int32_t* out) override {
        return withCardinality([&](CardinalityDefinition& found) {
            return giveNumber(found, &CardinalityDefinition::getCardinality, out);
        });
    }
    int32_t GetCardinality(IKZIVarCardinalityDef** out) override {
        return definition<CardinalityDefinition>(&VariableDefinition::getCardinality, out);
    }

    // A value of its own, over a session that belongs to it.
    int32_t GetInitialValue(IKZIValue** out) override {
        if (!out) return KZRESULT_FAIL;
        *out = nullptr;
        return attempt([&] {
            OB_DATA_NODE value = {};
            OB_GROUP* group = nullptr;
            // Gives the value together with the group in which its type counts; the group's id has
            // to go along to wrapValue below.
            const int32_t result = definition_.getInitialValue(value, group);
            if (result < 0) return result;
            obThis* runtime = definition_.runtime();
            Counted<IKZISessionRuntime> session;
            // The wrapped value needs a session object to refer to, so one is made over the run
            // time that the description already uses.
            if (CreateKZISessionRuntime(runtime, session.out()) < 0) return KZRESULT_FAIL;
            // Remembered before the conversion, because ot_copy_const_to_owned works on the cell
            // itself and its style can't be relied on afterwards to tell what has to be freed.
            const bool isConstant = value.style() == const_style;
            // A constant's data is found by way of its group, so it is first turned into data that
            // the cell owns and that can be copied without the group.
            if (isConstant) ot_copy_const_to_owned(runtime, group, &value);
            const int32_t wrapped = wrapValue(placeOf(query<IKZISession>(session.get()).get()), value, group->id, out);
            // wrapValue has made its own copy, so the one in between goes, whether or not the
            // wrapping succeeded. Values that weren't constants are left alone, as nothing was
            // allocated for them here.
            if (isConstant) freeCell(runtime, &value);
            return wrapped;
        });
    }

    int32_t GetOverridesAncestorValue(int32_t* out) override {
        return number(&VariableDefinition::getOverridesAncestorValue, out);
    }
    int32_t GetReadAccess(int32_t* out) override { return number(&VariableDefinition::getReadAccess, out); }
    int32_t GetWriteAccess(int32_t* out) override { return number(&VariableDefinition::getWriteAccess, out); }
    int32_t GetIsConstant(int32_t* out) override { return number(&VariableDefinition::getIsConstant, out); }
    int32_t GetArgumentKind(int32_t* out) override { return number(&VariableDefinition::getArgumentKind, out); }
    int32_t GetKind(int32_t* out) override { return number(&VariableDefinition::getKind, out); }
    int32_t GetIsLocallyDefined(int32_t* out) override { return number(&VariableDefinition::getIsLocallyDefined, out); }
    int32_t GetIsUserDefined(int32_t* out) override { return number(&VariableDefinition::getIsUserDefined, out); }

    int32_t GetNumDimensions(int32_t* out) override {
        return withCardinality([&](CardinalityDefinition& found) {
            const int32_t result = giveNumber(found, &CardinalityDefinition::getDimensions, out);
            // The result is tested first: a null `out` has already made giveNumber fail, so *out
            // is read only when it exists. A negative count means that the variable is no array,
            // so -1 becomes 0 with definition_not_applicable.
            if (result < 0 || *out >= 0) return result;
            *out = 0;   // no array
            return definition_not_applicable;
        });
    }
    // Both bounds are zeroed at the start, so they are defined on every path after the null check,
    // including the one without a cardinality.
    int32_t GetBounds(int32_t dimension, int32_t* lower, int32_t* upper) override {
        if (!lower || !upper) return KZRESULT_FAIL;
        *lower = *upper = 0;
        return withCardinality([&](CardinalityDefinition& found) {
            ArrayBoundsDefinition* bounds = nullptr;
            // Any failure here, such as a dimension the variable doesn't have, is reported as not
            // applicable and not with the description's own code. Dimension 1 is index 0.
            if (found.getBounds(dimension - 1, bounds) < 0 || !bounds) return definition_not_applicable;
            const int32_t result = bounds->getLowerBound(*lower);
            // The upper bound is asked for only after the lower one has succeeded, and its code
            // becomes the result.
            return result < 0 ? result : bounds->getUpperBound(*upper);
        });
    }

private:
    // Runs `ask` on the cardinality description. If that can't be had, `ask` isn't called and the
    // code of getCardinality is the answer, so outputs that need a value must be set beforehand.
    template <class Ask>
    int32_t withCardinality(Ask ask) {
        return attempt([&] {
            CardinalityDefinition* found = nullptr;
            const int32_t result = definition_.getCardinality(found);
            return result < 0 || !found ? result : ask(*found);
        });
    }
};

// Arguments, locals and thrown exceptions are counted from 0, and the index reaches the
// description unchanged. Arguments and locals both come out as variable descriptions, so they
// share VariableFace and one kind of list.
class ScriptFace final : public WithProperties<Face<IKZIScriptDef, ScriptDefinition>, ScriptDefinition> {
public:
    using WithProperties::WithProperties;

    int32_t GetName(IKZIString** out) override { return text(&ScriptDefinition::getName, out); }
    int32_t GetSignature(IKZIString** out) override { return text(&ScriptDefinition::getSignature, out); }
    int32_t GetKind(int32_t* out) override { return number(&ScriptDefinition::getKind, out); }
    int32_t GetReturnType(IKZITypeDef** out) override {
        return definition<TypeDefinition>(&ScriptDefinition::getReturnType, out);
    }
    int32_t GetCardinality(IKZIVarCardinalityDef** out) override {
        return definition<CardinalityDefinition>(&ScriptDefinition::getCardinality, out);
    }
    // Only the low 16 bits of the row are given, so the key lies between 0 and 65535: a row of -1
    // would show as 65535.
    int32_t GetSlotKey(int32_t* out) override { return answer(static_cast<uint16_t>(definition_.row()), out); }
    int32_t GetSource(IKZIString** out) override { return text(&ScriptDefinition::getSource, out); }
    int32_t GetIsScripted(int32_t* out) override { return number(&ScriptDefinition::getIsScripted, out); }
    int32_t GetIsLocallyDefined(int32_t* out) override { return number(&ScriptDefinition::getIsLocallyDefined, out); }
    int32_t GetIsLocallyScripted(int32_t* out) override { return number(&ScriptDefinition::getIsLocallyScripted, out); }
    int32_t GetExternalUserFunction(IKZIString** out) override {
        return text(&ScriptDefinition::getExternalUserFunction, out);
    }
    int32_t GetSystemFunction(IKZIString** out) override { return text(&ScriptDefinition::getSystemFunction, out); }
    int32_t GetAliasName(IKZIString** out) override { return text(&ScriptDefinition::getAliasName, out); }
    int32_t GetEventIdName(IKZIString** out) override { return text(&ScriptDefinition::getEventIdName, out); }
    int32_t GetEventId(int32_t* out) override { return number(&ScriptDefinition::getEventId, out); }
    int32_t GetIsRPCFunction(int32_t* out) override { return number(&ScriptDefinition::getIsRPCFunction, out); }
    int32_t GetIsExternalEvent(int32_t* out) override { return number(&ScriptDefinition::getIsExternalEvent, out); }

    int32_t GetNumArguments(int32_t* out) override { return number(&ScriptDefinition::getArgumentCount, out); }
    int32_t GetArgument(int32_t index, IKZIVariableDef** out) override {
        return definition<VariableDefinition>(&ScriptDefinition::getArgument, out, index);
    }
    int32_t GetArgumentList(IKZIVariableDefList** out) override {
        return list<VariableDefinition>(CreateKZIVariableDefList, &ScriptDefinition::getArgumentCount,
                                        &ScriptDefinition::getArgument, out);
    }
    int32_t GetNumLocals(int32_t* out) override { return number(&ScriptDefinition::getLocalCount, out); }
    int32_t GetLocalVariable(int32_t index, IKZIVariableDef** out) override {
        return definition<VariableDefinition>(&ScriptDefinition::getLocal, out, index);
    }
    int32_t GetLocalVariableList(IKZIVariableDefList** out) override {
        return list<VariableDefinition>(CreateKZIVariableDefList, &ScriptDefinition::getLocalCount,
                                        &ScriptDefinition::getLocal, out);
    }
    int32_t GetAccess(int32_t* out) override { return number(&ScriptDefinition::getAccess, out); }
    int32_t GetThrownException(int32_t index, IKZITypeDef** out) override {
        return definition<TypeDefinition>(&ScriptDefinition::getException, out, index);
    }
    int32_t GetNumThrownExceptions(int32_t* out) override { return number(&ScriptDefinition::getExceptionCount, out); }
};

// Makes the face at the first request and keeps it in the description, so later requests give the
// same pointer and a description that nobody asks for has none.
template <class FaceKind, class Kind>
FaceKind* keptFace(Kind& definition) {
    if (!definition.face) definition.face = std::make_unique<FaceKind>(definition);
    // The cast isn't checked. It holds only while one description is asked for with the same
    // FaceKind every time, so the overloads of faceOf must agree on the face for a kind.
    return static_cast<FaceKind*>(definition.face.get());
}

// Needs a description that isn't null; callers test for that. Chooses by the dynamic type, and
// what is neither class nor enumeration is taken for a simple type without a check, so a further
// kind of type would need its own branch before the last line.
IKZITypeDef* faceOf(TypeDefinition* definition) {
    if (auto* type = dynamic_cast<ClassDefinition*>(definition)) return keptFace<ClassFace>(*type);
    if (auto* type = dynamic_cast<EnumerationDefinition*>(definition)) return keptFace<EnumFace>(*type);
    return keptFace<SimpleTypeFace>(static_cast<SimpleTypeDefinition&>(*definition));
}
// Must use the same face as the class branch above, since both reach the same kept object.
IKZIClassDef* faceOf(ClassDefinition* definition) {
    return keptFace<ClassFace>(*definition);
}
IKZIVariableDef* faceOf(VariableDefinition* definition) {
    return keptFace<VariableFace>(*definition);
}
IKZIVarCardinalityDef* faceOf(CardinalityDefinition* definition) {
    return keptFace<CardinalityFace>(*definition);
}
IKZIScriptDef* faceOf(ScriptDefinition* definition) {
    return keptFace<ScriptFace>(*definition);
}

// ---- finding

template <class Interface, class Find>
int32_t findIn(TypeInfoSession* types, const char* name, Find find, Interface** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    return attempt([&] {
        // Null types or a null name count as "not found", so they give definition_missing and not
        // KZRESULT_FAIL.
        auto* definition = types && name ? find(types, name) : nullptr;
        if (!definition) return definition_missing;
        *out = static_cast<Interface*>(faceOf(definition));
        return 0;
    });
}

// The libraries stay open for the description alone.
template <class Interface, class Find>
int32_t findInLibraries(IKZIString* name, IKZIString* libraries, Find find, Interface** out) {
    // Cleared before the arguments are checked, so a missing name or library list also leaves null
    // behind.
    if (out) *out = nullptr;
    const char *wanted = textOf(name), *list = textOf(libraries);
    // The template session is asked for only when all arguments are usable, as that may have to
    // create it. An empty library list is refused like a null one.
    obThis* owner = out && wanted && list && *list ? templateSession() : nullptr;
    if (!owner) return KZRESULT_FAIL;
    return attempt([&] {
        // The template session is made current for the search and for closing the libraries; the
        // thread's earlier session returns at the end of the lambda.
        const CurrentSession current(owner);
        const int32_t result = findIn(sessionFor(owner, splitLibraries(list)), wanted, find, out);
        // Has to come before the sessions are freed, since this reference is what keeps the
        // description once they let go of it. It relies on a non-negative result meaning that *out
        // is set, so definition_missing must be below 0.
        if (result >= 0) (*out)->AddRef();
        ob_free_typeinfo_sessions(owner);
        return result;
    });
}

// Returns a TypeDefinition*, so findIn gets an IKZITypeDef* from faceOf and casts it down to
// IKZIClassDef* unchecked. That is valid only because this finder is meant for classes; findType
// must not be used with that interface.
TypeDefinition* findClassOnly(TypeInfoSession* types, const char* name) {
    return findClass(types, name);
}

}   // namespace

// The elements are IKZITypeDef and not IKZIClassDef, because the list also carries nested types of
// other kinds.
int32_t CreateKZIClassDefList(IKZIClassDefList** out) {
    return create<List<IKZIClassDefList, IKZITypeDef>>(out);
}
int32_t CreateKZIVariableDefList(IKZIVariableDefList** out) {
    return create<List<IKZIVariableDefList, IKZIVariableDef>>(out);
}
int32_t CreateKZIScriptDefList(IKZIScriptDefList** out) {
    return create<List<IKZIScriptDefList, IKZIScriptDef>>(out);
}

// Searches what the given session already has open. A null session isn't an error of its own:
// findIn then gets no types and answers definition_missing. The second parameter is ignored.
int32_t OBFindClassDefinition(obThis* session, void*, const char* name, IKZIClassDef** out) {
    return findIn(session ? ob_get_typeinfo_session(session, nullptr, 0) : nullptr, name, findClassOnly, out);
}
// Accepts any kind of type; the face behind the IKZITypeDef is that of the kind found.
int32_t OBFindTypeDefinition(obThis* session, void*, const char* name, IKZITypeDef** out) {
    return findIn(session ? ob_get_typeinfo_session(session, nullptr, 0) : nullptr, name, findType, out);
}
int32_t OBFindScriptDefinition(obThis* session, void*, const char* name, IKZIScriptDef** out) {
    return findIn(session ? ob_get_typeinfo_session(session, nullptr, 0) : nullptr, name, findFunction, out);
}

// Works without a session of the caller's, unlike OBFindClassDefinition: the libraries are named
// as a text with ";" between them, and the caller owns a reference to the result and has to
// release it.
int32_t CreateKZIClassDef(IKZIString* name, IKZIString* libraries, IKZIClassDef** out) {
    return findInLibraries(name, libraries, findClassOnly, out);
}
int32_t CreateKZITypeDef(IKZIString* name, IKZIString* libraries, IKZITypeDef** out) {
    return findInLibraries(name, libraries, findType, out);
}
// Same route with findFunction, so the name is that of a function and the result has a ScriptFace.
int32_t CreateKZIScriptDef(IKZIString* name, IKZIString* libraries, IKZIScriptDef** out) {
    return findInLibraries(name, libraries, findFunction, out);
}
