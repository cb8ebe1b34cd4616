// Cells that objects of the native interface have: copies of variables, fields, items and results.
//
// A program may keep such a cell as long as it likes. So an object in it counts as used, whatever the collector finds.

#pragma once

#include <atomic>
#include <string>
#include <vector>

#include "native/object.h"
#include "objmgr/values/cell.h"
#include "velmorandine/native.h"

namespace native {

// A copy with data of its own, for a script's variable. A reference packet is followed. False when it leads nowhere or memory runs out: then
// the copy is null.
bool copyValue(obThis* session, OB_DATA_NODE* to, const OB_DATA_NODE* from);
// The same for a cell that a program keeps.
bool copyCell(obThis* session, OB_DATA_NODE* to, const OB_DATA_NODE* from);
void freeCell(obThis* session, OB_DATA_NODE* cell);   // its word becomes 0
// The cell holds the object from now on.
void holdObject(obThis* session, OB_DATA_NODE* cell, ob_obinst* instance);

// Learns that a session ends, from which it has data: a program may keep its objects longer.
class Follower {
public:
    Follower& operator=(Follower&&) = delete;

protected:
    explicit Follower(obThis* session);
    ~Follower() { leave(); }
    virtual void sessionEnds() = 0;   // its objects are gone; the data in its memory goes now

private:
    friend struct Followers;
    void leave();

    struct Followers* list_ = nullptr;
    Follower *next_ = nullptr, **place_ = nullptr;
};

// What the objects of a session have in common. They share it, and count it without a lock, since all of them are used on the
// session's thread.
class Place {
public:
    Place() = default;
    Place(Counted<IKZISession> session, IKZISessionRuntime* runtimeOf, obThis* runtime)
        : shared_(new Shared{std::move(session), runtimeOf}), runtime(runtime) {}
    Place(const Place& other) : shared_(other.shared_), runtime(other.runtime) {
        if (shared_) ++shared_->users;
    }
    Place& operator=(Place other) {
        std::swap(shared_, other.shared_);
        std::swap(runtime, other.runtime);
        return *this;
    }
    ~Place() {
        if (shared_ && --shared_->users == 0) delete shared_;
    }

    explicit operator bool() const { return runtime; }
    // The memory of a value that has ended, for the next one: most of them live as long as a call. Null for none.
    void* takeSpare() const { return std::exchange(shared_->spare, nullptr); }
    void keepSpare(void* block) const { ::operator delete(std::exchange(shared_->spare, block)); }

    IKZISession* session() const { return shared_->session.get(); }
    IKZISessionRuntime* runtimeOf() const { return shared_->runtimeOf; }

private:
    struct Shared {
        Counted<IKZISession> session;
        IKZISessionRuntime* runtimeOf;   // the same object
        int32_t users = 1;
        void* spare = nullptr;

        ~Shared() { ::operator delete(spare); }
    };
    Shared* shared_ = nullptr;

public:
    obThis* runtime = nullptr;   // null when it has ended
};
Place placeOf(IKZISession* session);   // starts the run time; false when that fails

// A copy. `group` is that in which the type of the cell counts.
int32_t wrapValue(const Place& place, const OB_DATA_NODE& cell, uint16_t group, IKZIValue** out);
// The same with what a call has returned. A text is taken over, and the cell is null then.
int32_t wrapResult(const Place& place, OB_DATA_NODE& result, uint16_t group, IKZIValue** out);
bool cellOf(IKZIValue* value, OB_DATA_NODE** out);

// What our own values tell beside their cell.
class TypedCell : public KZIObject {
public:
    static constexpr KZIID id = native_ids::of(8, 6);
    virtual uint16_t groupOfType() = 0;   // also `calls::group_of_any_class`
};
uint16_t groupOfType(IKZIValue* value, const OB_DATA_NODE& cell);

// An argument of ours, whose cell is read without asking. A program may have arguments and values that it has made itself.
class OwnArgument : public IKZIArgument {
public:
    // Null for others. It is known by its table of methods, since each call asks.
    static const OwnArgument* of(const IKZIArgument* argument) {
        return argument && methodsOf(argument) == methods_.load(std::memory_order_relaxed)
                   ? static_cast<const OwnArgument*>(argument)
                   : nullptr;
    }
    IKZIValue* value() const { return value_.get(); }
    OB_DATA_NODE* cell() const { return cell_; }   // of the value: it never moves. Null when that isn't one of ours
    int32_t mode() const { return mode_; }

protected:
    explicit OwnArgument(int32_t mode) : mode_(mode) {}
    void isMade() const { methods_.store(methodsOf(this), std::memory_order_relaxed); }

    Counted<IKZIValue> value_;
    OB_DATA_NODE* cell_ = nullptr;
    const int32_t mode_;

private:
    static const void* methodsOf(const IKZIArgument* argument) {
        return *reinterpret_cast<const void* const*>(argument);
    }
    static inline std::atomic<const void*> methods_;
};

obThis* templateSession();                                   // an empty one, which lasts; null when it can't be made
bool hasTemplateSessions();                                  // whether one was made for any session
std::vector<std::string> splitLibraries(const char* list);   // at each ";"

void raiseErrorInfo(const std::string& text, int32_t number);   // for `KZUtil_GetErrorInfo`

// Makes a session the thread's current one for a while.
class CurrentSession {
public:
    explicit CurrentSession(obThis* session);
    ~CurrentSession();
    CurrentSession& operator=(CurrentSession&&) = delete;

private:
    obThis* before_;
    bool isOther_;
};

}   // namespace native
