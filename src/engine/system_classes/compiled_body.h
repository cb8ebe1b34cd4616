// What the compiled bodies of scripts work in: the scripts that system classes come with, written as functions.
//
// A body is called like any built-in function. It works on the object of the call, calls its routines by row, so that a
// descendant's come first, and changes its fields through reference packets, as scripts do. While it runs, the calls in
// it are not the outermost: nothing is collected, since nobody may hold a new object yet.

#pragma once

#include "engine/calls/call_stack.h"
#include "objmgr/values/references.h"

inline namespace compiled_bodies {

class CompiledBody {
public:
    // `id` is the body's own, for traces.
    CompiledBody(obThis* session, OB_GROUP* group, uint32_t id)
        : session_(session), group_(session, group), counted_(session), id_(id) {}

    obThis* session() const { return session_; }
    // The object; null after error 20502. `mayGoOn` is false when the body has to end with 0 then.
    ob_obinst* object();
    bool mayGoOn() const { return mayGoOn_; }

    // Calls a routine of the object, or of its ancestor `type`. By-value arguments are given away. False when it failed;
    // without an object nothing is called, and the answer is `mayGoOn`.
    bool call(uint16_t row, OB_DATA_NODE* result, OB_DATA_NODE* arguments = nullptr, int32_t argumentCount = 0,
              OB_RUNTIME_CLASS* type = nullptr);

private:
    obThis* session_;
    CurrentGroup group_;
    CallInProgress counted_;
    uint32_t id_;
    bool mayGoOn_ = true;
};

// A field of the object as a place to store to.
class FieldPlace {
public:
    FieldPlace(obThis* session, ob_obinst* object, uint32_t field);
    ~FieldPlace() { references::release(session_, cell_.reference); }
    FieldPlace& operator=(FieldPlace&&) = delete;

    OT_REFPAK* packet() const { return cell_.reference; }
    OB_DATA_NODE argument() const { return cell_; }   // to pass the field by reference

private:
    obThis* session_;
    OB_DATA_NODE cell_;
};

// What a function does that only gives or sets a text field: twice the number of the field, and one more when it sets it. The
// first field is none of these. 0 for all others.
using TextAccess = uint32_t;
constexpr TextAccess gives_class_name = 1;
TextAccess textAccessOf(OB_NATIVE_FUNC function);

}   // namespace compiled_bodies
