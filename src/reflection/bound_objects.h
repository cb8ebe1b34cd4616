// Native objects behind objects of scripts: descriptions of classes, trace files and profiles.
//
// A built-in class such as ClassDefinition is the face of a C++ object. The session knows which script object belongs to which
// native one. Field 0 of the script object has a number that tells whether it has one at all. Scripts can write to that field, so
// it is never more than a question: a number that isn't the object's own stands for nothing.
//
// The native object makes its script object when somebody first asks for it. When that ends, or the session's run, `lostObject`
// tells the native one, which may delete itself then.

#pragma once

#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance.h"
#include "objmgr/session/session.h"

class ScriptBoundObject {
public:
    virtual ~ScriptBoundObject();
    ScriptBoundObject& operator=(ScriptBoundObject&&) = delete;

    virtual ob_class_hndl scriptClass() const = 0;   // the system class whose objects represent it

    // Made on first use; null when that fails. Nobody holds a new one, unless this object holds it firmly.
    ob_obinst* scriptObject(obThis* session);
    ob_obinst* boundObject() const { return object_; }   // null for none
    // Null lets go of the object. One that belongs to another native object leaves that.
    void bind(obThis* session, ob_obinst* instance);

protected:
    // Whoever holds its script object firmly keeps it alive, and only lets go of it by `bind`.
    explicit ScriptBoundObject(bool holdsFirmly = false) : holdsFirmly_(holdsFirmly) {}
    virtual void lostObject() {}   // the last thing that happens to it

private:
    friend struct BoundObjects;

    Near<ob_obinst> object_ = nullptr;
    ob_obinst* key_ = nullptr;    // by which the session knows the pair, also when the object has gone without telling
    obThis* session_ = nullptr;   // of the script object
    uint32_t number_ = 0;
    const bool holdsFirmly_;
};

namespace bound_objects {

ScriptBoundObject* nativeOf(obThis* session, ob_obinst* instance);   // null for none
// The script object ends: its native one loses it.
void release(obThis* session, ob_obinst* instance);
void releaseAll(obThis* session);   // the run ends

// Behind the object whose function is called; null when there is none, or one of another class.
template <class Native>
Native* current(obThis* session) {
    return dynamic_cast<Native*>(nativeOf(session, sysfunc::calledObject(session)));
}

}   // namespace bound_objects
