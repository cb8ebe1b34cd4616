// Code for checked expressions.
//
// Texts, dates, blobs and arrays lie at an address, and their data belongs to somebody. A pushed variable shares its
// data with the stack, a constant lies in a pool, and what an operation made belongs to the stack entry. Whoever stores
// or hands on a value wants data of its own, so it is copied then; whoever only reads frees what was temporary.

#pragma once

#include <functional>

#include "code_writer.h"
#include "group_names.h"
#include "value.h"

namespace compiler {

enum class Holds : uint8_t {
    nothing,     // the value is in the entry; also an object
    constant,    // data in a constant pool
    borrowed,    // data of a variable
    temporary,   // data of the entry's own
};

class ValueCode {
public:
    // `hidden` declares a variable of the routine that has no name in the source.
    using Hidden = std::function<ValuePtr(const ValueType& type)>;
    ValueCode(GroupNames& names, CodeWriter& code, Hidden hidden)
        : names_(names), session_(names.session), code_(code), hidden_(std::move(hidden)) {}

    Holds push(const Value& value);
    void pushOwn(const Value& value);   // with data that may be stored or handed on

    // Pushes the place to store into; the result is the target mode of the stores.
    uint16_t pushPlace(const Value& place);
    void assign(const Value& place, const Value& value);
    void store(const ValueType& type, const ValueType& from, uint16_t mode);   // place and value are pushed
    void change(const Value& place, uint16_t intOpcode, const Value* value);   // SM_INCR_INT and the like
    void pushReference(const Value& place);
    // Whether the value must be worked out before the place is. An item's address is only good while nobody clears the
    // array, and the array grows to reach it, which neither the value nor a function that gives it may see.
    static bool comesFirst(const Value& value, const Value& place);
    // A hidden variable is no longer needed, which has got a value of the type. It would keep an object until the routine ends.
    void letGo(const Value& hidden, const ValueType& type);

    uint32_t constant(const void* data, uint16_t kind, uint32_t length);   // in the group's pool
    uint32_t constantText(const std::string& text);

private:
    Holds pushLiteral(const Value& value);
    Holds pushVariable(const Value& value, bool peek);
    Holds pushField(const Value& value, bool peek);
    Holds pushItem(const Value& value, bool peek);
    Holds pushOperation(const Value& value);
    Holds join(uint16_t opcode, Holds left, Holds right);
    Holds pushJoin(const Value& value);
    bool pushGrowth(const Value& place, const Value& value);
    Holds pushConversion(const Value& value);
    Holds pushCall(const Value& value);
    // Notes what the code names by a number that may be another one in another version of a library.
    void note(uint16_t kind, uint32_t place, ob_class_hndl type, const std::string& name,
              const char* signature = nullptr);
    void noteVariable(const Value& variable);
    uint32_t nextWord() const { return static_cast<uint32_t>(code_.words().size()); }
    void setOwnType(const Value& item);
    Holds pushList(const Value& value);
    // Without the copy that any values are pushed with: for those who only look.
    Holds peek(const Value& value);
    template <class PushArray>
    void pushArrayAndIndex(const Value& item, PushArray pushArray);
    void pushIndex(const std::vector<OB_ARRAY_DIM>& bounds, const std::vector<const Value*>& subscripts);
    void pushPlaceOfItem(const Value& item);
    Holds pushKept(const Value& value);
    void pushDescriptor(const Value& field, bool isPlace = false);
    void pushHolder(const Value& holder);
    void own(const Value& value, Holds holds);
    void pushBounds(const ValueType& array);   // for the conversions of arrays
    bool tellsOfChanges(const Value& field);
    // An operand that must outlive the next one's evaluation, which may change the variable.
    Holds pushBefore(const Value& value, const Value& next);

    GroupNames& names_;
    obThis* session_;
    CodeWriter& code_;
    Hidden hidden_;
};

}   // namespace compiler
