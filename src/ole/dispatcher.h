// Dispatchers: what stands behind each OleObject of a script.
//
// A dispatcher is connected to an object of another module, finds its members by name, and calls them. The script's object has its
// number in a field, and both end together, but for a call in progress: that holds the dispatcher, so a script may destroy the object
// in an event of the call.
//
// Each call to the outside may run other scripts. Afterwards the session is the thread's current one again, and whatever a script can
// change is looked up anew.
//
// Operations return 0 or a code (status.h). They are used on the session's thread.

#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "objmgr/instances/instance.h"
#include "ole/status.h"
#include "platform/counted.h"
#include "velmorandine/automation.h"

namespace ole {

// What a script's `OleObject.Name(…)` says.
struct MemberUse {
    const char* name;
    std::span<const int32_t> subscripts;                     // of a property
    ob_narray* arguments = nullptr;                          // of a method
    OB_DATA_NODE* value = nullptr;                           // that a property gets
    const std::span<OB_DATA_NODE* const>* cells = nullptr;   // of a method in place of `arguments`: each where it lies
};

}   // namespace ole

class KZROICONTROL;

class KZROIDISPATCHER {
public:
    // Both may be null, for a program that has no script.
    KZROIDISPATCHER(obThis* session, ob_obinst* instance) : session_(session), instance_(instance) {}
    KZROIDISPATCHER& operator=(KZROIDISPATCHER&&) = delete;

    void hold() { ++uses_; }
    void letGo() {
        if (--uses_ == 0) delete this;
    }

    // ---- connecting. Whatever was connected before is closed first

    int32_t openNew(const char* className);
    int32_t open(const char* fileName, const char* className);   // one of them may be null
    int32_t newRemote(const char* serverName, const char* className);
    int32_t openRemote(const char* serverName, const char* fileName, const char* className);
    int32_t assign(IUnknown* object);
    void close();
    bool isAlive();   // whether it still answers

    // ---- calling. What a member gives becomes the result of the function that the script has called

    int32_t callMethod(const ole::MemberUse& use);
    int32_t getProperty(const ole::MemberUse& use);
    int32_t setProperty(const ole::MemberUse& use);
    // Raises the error for a call that has failed, unless the script's event Error wants something else.
    enum class Report { goOn, failed, retry };
    Report reportError(int32_t number, const char* name, bool wantsValue, int32_t& failures);

    // ----

    IDispatch* dispatch() const { return dispatch_.get(); }   // null when not connected
    IUnknown* object() const { return object_.get(); }
    ob_obinst* instance() const { return instance_; }
    void loseInstance() { instance_ = nullptr; }                                  // the script's object ends
    obThis* serve(obThis* session) { return std::exchange(session_, session); }   // returns the one before
    void loseSession() { session_ = nullptr, instance_ = nullptr; }

    LCID language = LOCALE_SYSTEM_DEFAULT;   // in which members are asked for
    // Whose object it drives, or what that object has given, and nothing else. Errors are events of the control. Or null.
    KZROICONTROL* control() const { return control_ ? *control_ : nullptr; }
    void setControl(KZROICONTROL* control);   // null when it ends, for all that belong to it

private:
    ~KZROIDISPATCHER() { close(); }

    struct Member {   // held by who uses it: a script may close the dispatcher meanwhile
        DISPID id;
        bool isDescribed = false;   // whether the object was asked for its parameters
        std::vector<ELEMDESC> parameters;
        platform::Counted<ITypeInfo> info;   // that the parameters belong to
    };
    enum class Outcome { done, substituted, failed };

    int32_t connect(platform::Counted<IUnknown> object, int32_t failure);
    bool isOfTransaction() const;   // of the class OleTransaction
    HRESULT idOf(const char* name, DISPID* out);
    // Null for none, and when the object itself is gone.
    std::shared_ptr<Member> findMember(const char* name, bool* isGone);
    void describe(Member& member);
    HRESULT invoke(DISPID member, uint16_t flags, DISPPARAMS& arguments, VARIANT* result, EXCEPINFO* error);
    // The same in one of several forms, until one fits, and with the event ExternalException.
    struct Form {
        uint16_t flags;
        bool wantsResult;
    };
    Outcome invokeAs(std::span<const Form> forms, DISPID member, DISPPARAMS& arguments, VARIANT* result,
                     HRESULT* failure);
    void becomeCurrent() const;
    int32_t giveResult(const VARIANT& value);
    bool isOfControl() const;      // drives its object itself, which can be asked for again
    bool isConnected();            // also by asking the control
    ob_obinst* listener() const;   // who has the events for errors

    int32_t uses_ = 1;
    obThis* session_;
    ob_obinst* instance_;
    platform::Counted<IUnknown> object_;
    platform::Counted<IDispatch> dispatch_;
    std::shared_ptr<KZROICONTROL*> control_;
    struct Hash {
        using is_transparent = void;
        size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };
    std::unordered_map<std::string, std::shared_ptr<Member>, Hash, std::equal_to<>> members_;
};

namespace ole {

KZROIDISPATCHER* dispatcherOf(obThis* session, ob_obinst* instance);   // null for an object that has none

// A new OleObject for an object of another module. Nobody holds it yet. Null without memory.
ob_obinst* newOleObject(obThis* session, IUnknown* object);

}   // namespace ole
