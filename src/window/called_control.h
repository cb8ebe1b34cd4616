// The control whose function a script calls, as the functions of fields and lists see it: by its messages.
//
// A message may run an event, and that may close the window. So the descriptor is used only before the first one that does.

#pragma once

#include "objmgr/handlers/call.h"
#include "toolkit/message.h"
#include "toolkit/window.h"
#include "window/active_objects.h"

class CalledControl {
public:
    explicit CalledControl(obThis* session) : session_(session) {
        ob_obinst* object = sysfunc::calledObject(session);
        isNull_ = !object;
        control_ = object ? FN_CtlFromInst(session, object) : nullptr;
        if (control_) window_ = control_->window;
    }

    bool isNull() const { return isNull_; }   // the reference through which it was called
    bool isOpen() const { return control_; }
    FN_CTLDATA* operator->() const { return control_; }
    FN_CTLDATA& operator*() const { return *control_; }
    HWND window() const { return window_; }
    uint32_t style() const { return platform::styleOf(window_); }

    // -1 while it isn't open, like the error of most messages.
    intptr_t send(uint32_t message, intptr_t word = 0, intptr_t value = 0) const {
        return window_ ? SendMessageA(window_, message, static_cast<uintptr_t>(word), value) : -1;
    }
    template <class Record>
    intptr_t send(uint32_t message, intptr_t word, Record* record) const {   // or a text
        return send(message, word, reinterpret_cast<intptr_t>(record));
    }

    // Null when an argument was null, or the control. Else what `value` answers.
    template <class Value>
    int32_t giveInteger(const sysfunc::Arguments& arguments, Value value) const {
        if (isNull_ || arguments.anyNull()) return sysfunc::giveNull(session_, type_integer);
        return sysfunc::giveInteger(session_, static_cast<int32_t>(value()));
    }
    template <class Value>
    int32_t giveLong(const sysfunc::Arguments& arguments, Value value) const {
        if (isNull_ || arguments.anyNull()) return sysfunc::giveNull(session_, type_long);
        return sysfunc::giveLong(session_, value());
    }

private:
    obThis* session_;
    FN_CTLDATA* control_;
    HWND window_ = 0;
    bool isNull_;
};
