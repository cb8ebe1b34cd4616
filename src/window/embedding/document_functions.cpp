// What scripts call of a document: activating, filling and saving it.
//
// Results are 0 or a negative number, and 1 when the person cancels a dialog. With a storage the document becomes a member of it, and
// the control's field `Storage` has the storage then.

#include <string>

#include "class_fields.h"
#include "objmgr/errors.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "ole/controls/control.h"
#include "ole/storages.h"
#include "sessions/runtime_data.h"
#include "window/embedding/ole_controls.h"

using namespace sysfunc;
using system_classes::OleDocumentControl;

namespace {

// Carries out script calls on a document by calling the KZROI functions of its control. A function
// reads its arguments first and then goes through Called, which finds the control, holds it and
// hands the status to the script. Those with a storage pass through callWith, which also updates
// the field `Storage`; insertInto adds the record shared by three kinds of insertion. Arguments
// have to be read before anyNull is asked, and in the order in which the script wrote them.
constexpr int32_t no_native_object = -99;

// The control whose function runs, held over the call with its script's object.
class Called {
public:
    explicit Called(obThis* session)
        : session_(session), object_(session, calledObject(session)), control_(ole::controlOf(session, object_)) {
        if (control_) control_->hold();
    }
    // The control is let go before the members are destroyed, so the script's object is still held
    // at that moment.
    ~Called() {
        if (control_) control_->letGo();
    }
    // Declaring this also rules out copies, so the control can't be let go twice for one hold.
    Called& operator=(Called&&) = delete;

    // The number that the call gives; nothing is called while an argument is null.
    template <class Call>
    int32_t give(bool isNull, Call call) {
        // Null goes before the missing control: a call with a null argument gives null even where
        // there is no control.
        if (isNull || !object_) return giveNull(session_, type_integer);
        if (!control_) return giveInteger(session_, no_native_object);
        // Only the low 16 bits of the status reach the script, with their sign: 65534 arrives as
        // -2.
        return giveInteger(session_, static_cast<int16_t>(call(control_)));
    }
    void keepStorage(ob_obinst* storage) {   // null for none
        if (object_) ob_set_obinst_field(session_, object_, OleDocumentControl::Storage, storage);
    }

private:
    // The order of these fields matters: control_ is found through object_, and members are
    // initialized as declared, whatever the constructor's list says.
    obThis* session_;
    const HeldObject object_;
    KZROICONTROL* control_;
};

// For functions without arguments, so nothing can be null. The temporary Called lives to the end
// of the statement and thus holds the control throughout the call.
template <class Call>
int32_t callPlain(obThis* session, Call call) {
    return Called(session).give(false, call);
}

// The last two arguments of many functions. Texts are copied: the call may run scripts.
struct Member {
    // With this many arguments left: a storage and a name in it, a name alone, or none.
    Member(Arguments& arguments, int32_t left)
        : object(left > 1 ? arguments.object() : nullptr), name(left > 0 ? arguments.text() : "") {}

    // Declared before `name` because reading moves through the arguments, and the storage comes
    // first. With 2 left both are read, with 1 only the name; with 0 or less nothing is.
    ob_obinst* const object;
    const std::string name;

    // Looked up at each use instead of being kept, so it gives what the object stands for at that
    // moment.
    KZROISTORAGE* storage(obThis* session) const { return object ? ole::storageOf(session, object) : nullptr; }
    // True only if a storage was passed that has nothing open behind it. A call without a storage
    // isn't closed.
    bool isClosed(obThis* session) const { return object && !storage(session); }
};

// What the call takes from the member's storage or leaves there. The control's field has that storage then.
template <class Call>
int32_t callWith(obThis* session, const Arguments& arguments, const Member& member, Call call, bool clearsField = false,
                 int32_t whenClosed = ole::status(ole::target_closed)) {
    Called called(session);
    // This runs only when no argument is null and there is a control, so it needn't check either.
    return called.give(arguments.anyNull(), [&](KZROICONTROL* control) {
        if (member.isClosed(session)) return whenClosed;
        // Holds the script's storage object over the call, which may run scripts that drop it.
        const HeldObject storage(session, member.object);
        const int32_t status = call(control, member.storage(session), member.name.c_str());
        // Only status 0 touches the field; a cancelled dialog (1) or an error leaves it as it was.
        // Without a storage the field is cleared if `clearsField` is set, and otherwise keeps its
        // old value.
        if (!status && (storage || clearsField)) called.keepStorage(storage);
        return status;
    });
}

// `info` is a copy that the lambda completes. Its texts belong to the calling function and must
// last until this returns.
int32_t insertInto(obThis* session, const Arguments& arguments, ROIINSERTINFO info, const Member& member,
                   bool clearsField) {
    const auto insert = [&](KZROICONTROL* control, KZROISTORAGE* storage, const char* name) {
        info.storage = storage;
        info.member = name;
        return KZROI_ControlInsert(control, &info);
    };
    return callWith(session, arguments, member, insert, clearsField);
}

}   // namespace

SYSTEM_FUNCTION(fnOLEActivate) {
    Arguments arguments(session, count);
    const int32_t kind = arguments.item();
    return Called(session).give(arguments.anyNull(),
                                [&](KZROICONTROL* control) { return FN_OleActivate(control, kind); });
}
SYSTEM_FUNCTION(fnOLEDoVerb) {
    Arguments arguments(session, count);
    ROIACTIVATEINFO info;
    info.kind = activation_verb;
    // The cut to 16 bits keeps the sign, which verbs need: OLEIVERB_HIDE is -3.
    info.verb = static_cast<int16_t>(arguments.shortNumber());
    return Called(session).give(arguments.anyNull(),
                                [&](KZROICONTROL* control) { return KZROI_ControlActivate(control, &info); });
}
SYSTEM_FUNCTION(fnOLEClear) {
    return callPlain(session, KZROI_ControlClear);
}
SYSTEM_FUNCTION(fnOLECopy) {
    return callPlain(session, KZROI_ControlClipboardCopy);
}
SYSTEM_FUNCTION(fnOLECut) {
    return callPlain(session, KZROI_ControlClipboardCut);
}
SYSTEM_FUNCTION(fnOLEPaste) {
    return callPlain(session, KZROI_ControlClipboardPaste);
}
SYSTEM_FUNCTION(fnOLEPasteLink) {
    return callPlain(session, KZROI_ControlClipboardPasteLink);
}
SYSTEM_FUNCTION(fnOLESave) {
    return callPlain(session, KZROI_ControlSave);
}
SYSTEM_FUNCTION(fnOLEPasteSpecial) {
    return callPlain(session, [&](KZROICONTROL* control) {
        const ROIPASTEINFO info{session->window_data ? session->window_data->activeWindow : 0};
        return KZROI_ControlClipboardPasteSpecial(control, &info);
    });
}

SYSTEM_FUNCTION(fnOLEInsertClass) {
    Arguments arguments(session, count);
    // Has to stand before `member`, which takes the arguments that follow; hence count - 1 there.
    const std::string className(arguments.text());
    const Member member(arguments, count - 1);
    return callWith(session, arguments, member, [&](KZROICONTROL* control, KZROISTORAGE* storage, const char* name) {
        const ROIINSERTCLASSINFO info{className.c_str(), storage, name};
        return KZROI_ControlInsertClass(control, &info);
    });
}

SYSTEM_FUNCTION(fnOLEInsertObject) {
    Arguments arguments(session, count);
    const Member member(arguments, count);
    const HWND owner = session->window_data ? session->window_data->activeWindow : 0;
    return insertInto(session, arguments, {.owner = owner}, member, false);
}

SYSTEM_FUNCTION(fnOLEInsertFile) {
    Arguments arguments(session, count);
    const std::string file(arguments.text());
    const Member member(arguments, count - 1);
    // `true` clears the field `Storage` after a file was inserted without a storage.
    return insertInto(session, arguments, {.file = file.c_str()}, member, true);
}

SYSTEM_FUNCTION(fnOLELinkTo) {
    Arguments arguments(session, count);
    // Declarators are initialized from left to right, so the file is read before the item.
    const std::string file(arguments.text()), item(arguments.hasMore() ? arguments.text() : "");
    // With one argument this passes -1, and Member reads nothing.
    const Member member(arguments, count - 2);
    return insertInto(session, arguments, {.isLink = 1, .file = file.c_str(), .item = item.c_str()}, member, false);
}

SYSTEM_FUNCTION(fnOLEOpen) {
    Arguments arguments(session, count);
    const Member member(arguments, count);
    // Fewer than two arguments mean a name without a storage. If that is refused, the control
    // isn't called.
    if (count < 2 && refuses(session, "Open")) return 0;   // a file
    const auto open = [](KZROICONTROL* control, KZROISTORAGE* storage, const char* name) {
        const ROIOPENINFO info{.name = name, .storage = storage};
        return KZROI_ControlOpen(control, &info);
    };
    // A closed storage gets a status of its own here instead of callWith's default.
    return callWith(session, arguments, member, open, false, ole::status(ole::target_closed, -2));
}

SYSTEM_FUNCTION(fnOLESaveAs) {
    Arguments arguments(session, count);
    const Member member(arguments, count);
    return callWith(session, arguments, member, [](KZROICONTROL* control, KZROISTORAGE* storage, const char* name) {
        const ROISAVEASINFO info{storage, name};
        return KZROI_ControlSaveAs(control, &info);
    });
}

SYSTEM_FUNCTION(fnOLESelectObject) {
    Arguments arguments(session, count);
    // The argument is read while this record is built, hence before anyNull is asked below.
    const ROIVERBMENUINFO info{.isSelected = arguments.item()};
    return Called(session).give(arguments.anyNull(),
                                [&](KZROICONTROL* control) { return KZROI_ControlSelect(control, &info); });
}
