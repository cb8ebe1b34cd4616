// Descriptions of classes, variables, functions and enumerations.
//
// A session finds them by name (native.h), or one of the functions at the end in libraries that no session has. Operations return 0
// or more, or why there is no answer: `definition_…` below. Whatever they hand out comes with a reference.
//
// Only `QueryInterface` differs from that of other objects: it returns 1 for an interface that a description has and adds no
// reference, and 0 for all others. A type's description answers `IKZITypeDef::id` and that of its kind.
//
// A description that is held while its session ends knows nothing more, and is still to be released.

#pragma once

#include "velmorandine/native.h"

inline constexpr int32_t definition_unsupported = static_cast<int32_t>(0x80040C80);   // by this kind of description
inline constexpr int32_t definition_not_applicable = static_cast<int32_t>(0x80040C82);
inline constexpr int32_t definition_missing = static_cast<int32_t>(0x80040C83);
inline constexpr int32_t definition_without_items = static_cast<int32_t>(0x80040C86);

class IKZIClassDefList;
class IKZIScriptDefList;
class IKZIVarCardinalityDef;
class IKZIVariableDef;
class IKZIVariableDefList;

// ---- types

enum KZITypeCategory : int32_t { type_is_simple = 0, type_is_enumeration = 1, type_is_class = 2 };

class IKZITypeDef : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(18);
    virtual int32_t GetName(IKZIString** out) = 0;   // of a class within another one, with that: "main`settings"
    virtual int32_t GetLibraryName(IKZIString** out) = 0;
    virtual int32_t GetDataTypeOf(IKZIString** out) = 0;   // of a class: the system class that it descends from
    virtual int32_t GetCategory(int32_t* out) = 0;
    virtual int32_t GetIsVariableLength(int32_t* out) = 0;
    virtual int32_t GetIsSystemType(int32_t* out) = 0;
    virtual int32_t GetIsVisualType(int32_t* out) = 0;
    virtual int32_t GetIsStructure(int32_t* out) = 0;
};

class IKZISimpleTypeDef : public IKZITypeDef {
public:
    static constexpr KZIID id = native_ids::of(19);
};

class IKZIEnumDef : public IKZITypeDef {
public:
    static constexpr KZIID id = native_ids::of(20);
    virtual int32_t GetItemValue(int32_t index /* from 1, as the next */, int32_t* out) = 0;
    virtual int32_t GetItemName(int32_t index, IKZIString** out) = 0;
    virtual int32_t GetItemCount(int32_t* out) = 0;
};

// Members of ancestors come first. Indexes count from 0 unless told.
class IKZIClassDef : public IKZITypeDef {
public:
    static constexpr KZIID id = native_ids::of(21);
    virtual int32_t GetAncestor(IKZIClassDef** out) = 0;
    virtual int32_t GetWithinClass(IKZIClassDef** out) = 0;
    virtual int32_t GetIsAutoinstantiate(int32_t* out) = 0;
    virtual int32_t GetNestedClass(int32_t index, IKZITypeDef** out) = 0;
    virtual int32_t GetNestedClassList(IKZIClassDefList** out) = 0;
    virtual int32_t GetVariable(int32_t index, IKZIVariableDef** out) = 0;
    virtual int32_t GetVariableList(IKZIVariableDefList** out) = 0;
    virtual int32_t GetScript(int32_t index, IKZIScriptDef** out) = 0;
    virtual int32_t GetScriptList(IKZIScriptDefList** out) = 0;
    // What a call with such arguments means, written as in declarations: "ref long". Null for none.
    virtual int32_t FindMatchingFunction(IKZIString* name, IKZIString* const* arguments, int32_t count,
                                         IKZIScriptDef** out) = 0;
    virtual int32_t GetEntryHexText(IKZIString** out) = 0;   // the compiled class
    virtual int32_t GetNumNestedClasses(int32_t* out) = 0;
    virtual int32_t GetNumVariables(int32_t* out) = 0;
    virtual int32_t GetNumScripts(int32_t* out) = 0;
    // What development tools have attached to it. An index beyond the last one means that; where there is none, the text is empty
    // and the index 0.
    virtual int32_t GetPropertyName(int32_t index, IKZIString** out) = 0;
    virtual int32_t GetPropertyValue(int32_t index, IKZIString** out) = 0;
    virtual int32_t FindProperty(int32_t* index, IKZIString* name, IKZIString** value) = 0;
    virtual int32_t GetPropertyCount(int32_t* out) = 0;
};

// ---- variables, fields and arguments

class IKZIVarCardinalityDef : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(22);
    virtual int32_t GetCardinality(int32_t* out) = 0;   // 0 no array, 1 an unbounded one, 2 a bounded one
    virtual int32_t GetLowerBoundAt(int32_t index /* from 1, as the next */, int32_t* out) = 0;
    virtual int32_t GetUpperBoundAt(int32_t index, int32_t* out) = 0;
    virtual int32_t GetNumDimensions(int32_t* out) = 0;
};

class IKZIVariableDef : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(23);
    virtual int32_t GetName(IKZIString** out) = 0;
    virtual int32_t GetTypeInfo(IKZITypeDef** out) = 0;
    virtual int32_t GetCardinalityKind(int32_t* out) = 0;
    virtual int32_t GetCardinality(IKZIVarCardinalityDef** out) = 0;
    virtual int32_t GetInitialValue(IKZIValue** out) = 0;
    virtual int32_t GetOverridesAncestorValue(int32_t* out) = 0;
    virtual int32_t GetReadAccess(int32_t* out) = 0;   // 0 private, 1 public, 2 protected, 3 the system's; as the next
    virtual int32_t GetWriteAccess(int32_t* out) = 0;
    virtual int32_t GetIsConstant(int32_t* out) = 0;
    virtual int32_t GetArgumentKind(int32_t* out) = 0;
    virtual int32_t GetKind(int32_t* out) = 0;   // 0 global, 1 shared, 2 of an object, 3 an argument, 4 local
    virtual int32_t GetIsLocallyDefined(int32_t* out) = 0;
    virtual int32_t GetIsUserDefined(int32_t* out) = 0;
    virtual int32_t GetNumDimensions(int32_t* out) = 0;
    virtual int32_t GetBounds(int32_t dimension /* from 1 */, int32_t* lower, int32_t* upper) = 0;
    virtual int32_t GetPropertyName(int32_t index, IKZIString** out) = 0;
    virtual int32_t GetPropertyValue(int32_t index, IKZIString** out) = 0;
    virtual int32_t FindProperty(int32_t* index, IKZIString* name, IKZIString** value) = 0;
    virtual int32_t GetPropertyCount(int32_t* out) = 0;
};

// ---- functions and events

class IKZIScriptDef : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(24);
    virtual int32_t GetName(IKZIString** out) = 0;
    virtual int32_t GetSignature(IKZIString** out) = 0;
    virtual int32_t GetKind(int32_t* out) = 0;   // 1 for a function, 0 for an event
    virtual int32_t GetReturnType(IKZITypeDef** out) = 0;
    virtual int32_t GetCardinality(IKZIVarCardinalityDef** out) = 0;   // of the result
    virtual int32_t GetSlotKey(int32_t* out) = 0;                      // its row in the class's function table
    virtual int32_t GetSource(IKZIString** out) = 0;
    virtual int32_t GetIsScripted(int32_t* out) = 0;
    virtual int32_t GetIsLocallyDefined(int32_t* out) = 0;
    virtual int32_t GetIsLocallyScripted(int32_t* out) = 0;
    virtual int32_t GetExternalUserFunction(IKZIString** out) = 0;   // the library of a C function
    virtual int32_t GetSystemFunction(IKZIString** out) = 0;         // the module of a native one
    virtual int32_t GetAliasName(IKZIString** out) = 0;
    virtual int32_t GetEventIdName(IKZIString** out) = 0;
    virtual int32_t GetEventId(int32_t* out) = 0;
    virtual int32_t GetIsRPCFunction(int32_t* out) = 0;
    virtual int32_t GetIsExternalEvent(int32_t* out) = 0;
    virtual int32_t GetNumArguments(int32_t* out) = 0;
    virtual int32_t GetArgument(int32_t index, IKZIVariableDef** out) = 0;
    virtual int32_t GetArgumentList(IKZIVariableDefList** out) = 0;
    virtual int32_t GetNumLocals(int32_t* out) = 0;
    virtual int32_t GetLocalVariable(int32_t index, IKZIVariableDef** out) = 0;
    virtual int32_t GetLocalVariableList(IKZIVariableDefList** out) = 0;
    virtual int32_t GetAccess(int32_t* out) = 0;
    virtual int32_t GetPropertyName(int32_t index, IKZIString** out) = 0;
    virtual int32_t GetPropertyValue(int32_t index, IKZIString** out) = 0;
    virtual int32_t FindProperty(int32_t* index, IKZIString* name, IKZIString** value) = 0;
    virtual int32_t GetPropertyCount(int32_t* out) = 0;
    virtual int32_t GetThrownException(int32_t index, IKZITypeDef** out) = 0;
    virtual int32_t GetNumThrownExceptions(int32_t* out) = 0;
};

// ---- lists, with a cursor as that of IKZIStringList

template <class Item>
class IKZIDefinitionList : public KZIObject {
public:
    static constexpr KZIID common_id = native_ids::of(32);   // which all of them answer
    virtual int32_t Add(Item* item) = 0;
    virtual int32_t Remove(Item* item) = 0;
    virtual int32_t GetCount(int32_t* out) = 0;
    virtual int32_t First(Item** out) = 0;
    virtual int32_t Next(Item** out) = 0;
    virtual int32_t Last(Item** out) = 0;
    virtual int32_t Prev(Item** out) = 0;
};
class IKZIClassDefList : public IKZIDefinitionList<IKZITypeDef> {
public:
    static constexpr KZIID id = native_ids::of(25);
};
class IKZIVariableDefList : public IKZIDefinitionList<IKZIVariableDef> {
public:
    static constexpr KZIID id = native_ids::of(26);
};
class IKZIScriptDefList : public IKZIDefinitionList<IKZIScriptDef> {
public:
    static constexpr KZIID id = native_ids::of(27);
};
KZ_API int32_t CreateKZIClassDefList(IKZIClassDefList** out);
KZ_API int32_t CreateKZIVariableDefList(IKZIVariableDefList** out);
KZ_API int32_t CreateKZIScriptDefList(IKZIScriptDefList** out);

// ---- finding by name: classes without enumerations, all types, and functions that belong to no class
//
// In the libraries of a session. What is found has no reference yet: add one, and release it.
KZ_API int32_t OBFindClassDefinition(obThis* session, void* unused, const char* name, IKZIClassDef** out);
KZ_API int32_t OBFindTypeDefinition(obThis* session, void* unused, const char* name, IKZITypeDef** out);
KZ_API int32_t OBFindScriptDefinition(obThis* session, void* unused, const char* name, IKZIScriptDef** out);
// In libraries with ";" between their names. They stay open until the last description of them is released.
KZ_API int32_t CreateKZIClassDef(IKZIString* name, IKZIString* libraries, IKZIClassDef** out);
KZ_API int32_t CreateKZITypeDef(IKZIString* name, IKZIString* libraries, IKZITypeDef** out);
KZ_API int32_t CreateKZIScriptDef(IKZIString* name, IKZIString* libraries, IKZIScriptDef** out);
