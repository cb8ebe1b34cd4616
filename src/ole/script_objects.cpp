/*
 * Lets other programs use a script's instances as COM automation objects. A program turns a name
 * into a number with GetIDsOfNames and passes it to Invoke, which reads a field, sets one or calls
 * a function. Arguments holds the converted values for the length of a call, and an answer is
 * converted back into the caller's VARIANT. Failures go back as an HRESULT, some with a filled
 * EXCEPINFO, and a script's own error also goes to the thread's error object. Call serveObjectsOf
 * before wrapScriptObject, since a wrapper takes its reference to the server when it is made.
 */
#include "ole/script_objects.h"

#include <algorithm>
#include <optional>

#include "engine/calls/calls.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/values/array_conversions.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"
#include "objmgr/values/script_variables.h"
#include "objmgr/values/values.h"
#include "ole/server/object_control.h"
#include "ole/type_libraries.h"
#include "ole/values.h"
#include "platform/components.h"
#include "platform/resources.h"
#include "platform/text.h"
#include "velmorandine/inspection.h"

using namespace ole;
using native::CurrentSession;
using native::Member;
using native::ScriptError;
using platform::Counted;

namespace {

// Kept per session. The pointer here is not counted; each ScriptObject takes a counted reference
// from it in its constructor.
struct Serving {
    IUnknown* server = nullptr;   // has the session, and so ends after it
};

// `value` still belongs to whoever passed it in and has to outlive the Arguments, whose destructor
// uses it again for references.
struct Argument {
    VARIANT* value = nullptr;
    Near<ob_obinst> object = nullptr;   // registered for the length of the call
};

// What a program has passed to a function, as the function gets it.
class Arguments : public native::ArgumentCells<Argument> {
public:
    using ArgumentCells::ArgumentCells;
    // Each kind of cell ends differently: a reference is cleaned up together with the VARIANT it
    // came from, an object gives back the reference registered in add, and a plain value is freed
    // here unless the routine was run.
    ~Arguments() {
        for (int32_t i = 0; i < count_; ++i) {
            OB_DATA_NODE& cell = cells_[i];
            if (cell.isReference())
                KZOLE_CleanUpOLEToKZCallArgument(session_, own_[i].value, &cell, 1);
            else if (own_[i].object)
                ob_clear_instance_ref(session_, &own_[i].object);
            else if (!wasRun && !cell.holdsObject())
                ot_free_out_node(session_, &cell);   // else the call has taken it over
        }
    }

    // `declared` has the types for it at a position; null when they make no difference.
    bool add(VARIANT* value, const DeclaredArguments* declared, uint32_t position) {
        // The order matters: whether a blob is wanted must be known before the conversion, while
        // settle adjusts the finished cell and its group, which by then stand at count_ - 1.
        if (!add(value, declared && declared->isBlob(position))) return false;
        if (declared) declared->settle(session_, cells_[count_ - 1], position, &groups_[count_ - 1]);
        return true;
    }
    // Any answer but 0 from KZOLE_VariantToObData means that the value could not be converted.
    bool add(VARIANT* value, bool asBlob) {
        OB_DATA_NODE& cell = cells_[count_];
        cell = {};
        if (KZOLE_VariantToObData(session_, value, &cell, asBlob)) return false;
        groups_[count_] = no_group;
        if (cell.isReference()) {
            OB_DATA_NODE* variable = references::target(session_, cell.reference);
            if (variable && variable->holdsObject()) cell.reference->group = calls::group_of_any_class;
            if (variable && variable->isArray() && !loseBounds(*variable)) return false;
        } else if (cell.holdsObject()) {
            groups_[count_] = calls::group_of_any_class;
            if (!cell.isNull() && cell.instance) {
                own_[count_].object = cell.instance;
                // The reference is registered under the address of own_[count_].object, so it has
                // to be cleared through that same address, as the destructor does.
                ob_insert_inst_ref_dbg(session_, cell.instance, &own_[count_].object, __FILE__, __LINE__);
            }
        }
        // The cell counts from here on, so the destructor visits just those cells whose conversion
        // succeeded.
        own_[count_++].value = value;
        return true;
    }

    // For a function: a null has no type of its own, and fits every parameter.
    void generalizeNulls() {
        // Called for routines but not when a field is set directly: there a null object keeps the
        // type it was converted to.
        for (int32_t i = 0; i < count_; ++i)
            if (cells_[i].holdsObject() && cells_[i].isNull()) {
                cells_[i] = null_any;
                groups_[i] = no_group;
            }
    }

private:
    // A function takes a variable only with the bounds that it declares, and most declare none: items count from 1 then.
    bool loseBounds(OB_DATA_NODE& variable) const {
        // Touches bounded arrays of one dimension and leaves the others as they are. Items with
        // the subscripts 0 to 4 are reached as 1 to 5 afterwards. The old array is freed once the
        // new one exists, so a failed conversion leaves the variable unchanged.
        ob_narray* array = variable.isNull() ? nullptr : variable.array.get();
        if (!array || !array->isBounded() || array->dimensions != 1) return true;
        ob_narray* made = values::converted(session_, array, array->type.handle, {});
        if (!made) return false;
        native::freeCell(session_, &variable);
        variable.array = made;
        return true;
    }
};

// How a program uses a member.
struct Use {
    // The flags can ask for several uses at once, such as reading and calling. `result`,
    // `exception` and `badArgument` may be null, and `given` has the last argument first.
    uint16_t flags;
    DISPPARAMS& given;
    VARIANT* result;
    EXCEPINFO* exception;
    uint32_t* badArgument;
    // Set by answerFor through a const Use and read at the end of Invoke, which must not wipe the
    // error object that tellError has just filled.
    mutable bool hasError = false;   // of a script, which is told beside the answer

    bool isPut() const { return flags & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF); }
};

// The wrapper that a program holds. Its member numbers are places in the class's member list,
// counted from 1, whereas the functions for fields take them from 0.
class ScriptObject final
    : public platform::CountedObject<ScriptObject, IDispatch, IScriptObject, ISupportErrorInfo, IObjectControl> {
public:
    ScriptObject(obThis* session, ob_obinst* instance, const GUID& classId)
        : server_(partOf<Serving>(session).server), subject_(session, instance), classId_(classId) {}

    HRESULT GetTypeInfoCount(uint32_t* out) override {
        if (!out) return E_INVALIDARG;
        *out = typeInfo() != nullptr;
        return S_OK;
    }
    // Index and locale make no difference, as there is one description at most. The caller gets a
    // reference of its own, besides the one in typeInfo_.
    HRESULT GetTypeInfo(uint32_t, LCID, ITypeInfo** out) override {
        if (!out) return E_INVALIDARG;
        *out = Counted(typeInfo()).detach();
        return *out ? S_OK : E_NOTIMPL;
    }
    HRESULT GetIDsOfNames(const GUID& reserved, const char16_t* const* names, uint32_t count, LCID,
                          DISPID* out) override {
        // Names are compared without regard to case. The search doesn't stop at a match, so of two
        // equal names the one with the higher number wins.
        if (reserved != IID_NULL) return DISP_E_UNKNOWNINTERFACE;
        if (!names || !count || !out) return E_INVALIDARG;
        return withinMemory([&] {
            const native::Members* members = subject_.members();
            const std::string name = platform::takeUtf8(SysAllocString(names[0]));
            out[0] = DISPID_UNKNOWN;
            for (int32_t number = 1; members && number <= members->count(); ++number)
                if (const Member* member = members->at(number);
                    member && _stricmp(member->name.c_str(), name.c_str()) == 0)
                    out[0] = number;
            // Names after the first are those of arguments. They get 3, 4 and so on, and Invoke
            // refuses named arguments other than the mark of a put.
            for (uint32_t i = 1; i < count; ++i) out[i] = static_cast<DISPID>(i) + 2;   // never looked at
            return out[0] == DISPID_UNKNOWN ? DISP_E_MEMBERNOTFOUND : S_OK;
        });
    }
    HRESULT Invoke(DISPID id, const GUID& reserved, LCID, uint16_t flags, DISPPARAMS* given, VARIANT* result,
                   EXCEPINFO* exception, uint32_t* badArgument) override {
        if (reserved != IID_NULL || !given) return E_INVALIDARG;
        if (result) VariantInit(result);
        Use use = {flags, *given, result, exception, badArgument};
        // isPut counts as 0 or 1 here: a read or a call may have no named argument, and a put may
        // have one, which must be DISPID_PROPERTYPUT.
        if (given->nameCount > use.isPut() || (given->nameCount && given->names[0] != DISPID_PROPERTYPUT))
            return DISP_E_NONAMEDARGS;
        // A script run by this call may release the last outside reference to the object, so it
        // holds itself until the answer is ready.
        const Counted<IDispatch> held(this);
        // This answer stands if the function handed to onNearStack doesn't get to run.
        HRESULT answer = E_OUTOFMEMORY;
        onNearStack([&] { answer = withinMemory([&] { return useMember(memberOf(id), use); }); });
        if (answer < 0 && !use.hasError) SetErrorInfo(nullptr);   // nobody takes an older one for this
        return answer;
    }

    // Another session gets null, so an instance is handed out just within the session it belongs
    // to.
    ob_obinst* instanceIn(obThis* session) override {
        return session == subject_.session() ? subject_.instance() : nullptr;
    }
    native::Subject& subject() override { return subject_; }
    HRESULT InterfaceSupportsErrorInfo(const GUID&) override { return S_OK; }

    HRESULT Activate() override {
        // What the event returns makes no difference: activation succeeds either way.
        fireComponentEvent(subject_, "kzm_component_activate");
        return S_OK;
    }
    void Deactivate() override {
        // The event comes first, so that its script still finds the instance's transactions open.
        fireComponentEvent(subject_, "kzm_component_deactivate");
        endTransactionsOf(subject_);
    }
    int32_t CanBePooled() override { return fireComponentEvent(subject_, "kzm_component_canbepooled"); }

private:
    ITypeInfo* typeInfo() {   // null for none
        // Looked up once. A failed search is remembered too, and a class id of IID_NULL is not
        // searched for at all. The pointer is borrowed from typeInfo_.
        if (!wasDescribed_ && classId_ != IID_NULL) typeInfo_ = describedClass(classId_);
        wasDescribed_ = true;
        return typeInfo_.get();
    }

    HRESULT useMember(int32_t number, const Use& use) {
        const native::Members* members = subject_.members();
        const Member* member = members ? members->at(number) : nullptr;
        // The wrapper can outlive its instance; its members then count as not found.
        if (!member || !subject_.instance()) return DISP_E_MEMBERNOTFOUND;
        const CurrentSession current(subject_.session());
        const bool isCall = use.flags & DISPATCH_METHOD && member->isMethod;
        // A caller that can't tell a property from a function sends both flags, and reading is
        // tried first. If a member is also a method and a subscript is no number, get answers
        // DISP_E_TYPEMISMATCH and the same arguments go to the function instead. Any other failure
        // of get is final.
        if (use.flags & DISPATCH_PROPERTYGET && member->isReadable) {
            const HRESULT answer = get(*member, number - 1, use);
            if (answer != DISP_E_TYPEMISMATCH || !isCall) return answer;
        }
        if (use.isPut() && member->isWritable) return put(*member, number - 1, use);
        return isCall ? callFunction(*member, use) : DISP_E_MEMBERNOTFOUND;
    }

    HRESULT problem(const Use& use, Problem problem) const {
        const char* name = ob_get_obinst_class_name(subject_.session(), subject_.instance());
        return tellProblem(use.exception, name ? name : "", problem);
    }
    // What a call of a script has come to.
    HRESULT answerFor(int32_t status, const ScriptError& error, const Use& use) const {
        // The two statuses for a call that found nothing to run become noSuchFunction, and
        // everything else becomes failed. The script's own text goes to the error object, while
        // EXCEPINFO carries the general problem.
        if (status == call_done) return S_OK;
        if (status == call_nothing_ran || status == call_bad_arguments) return problem(use, Problem::noSuchFunction);
        use.hasError = error.hasHappened;
        if (error.hasHappened) tellError(error);
        return problem(use, Problem::failed);
    }
    auto takeInto(const Use& use) const {
        // The function keeps a reference to `use`, so it must not outlast the call it is made for.
        // Without a place for the result, the value is dropped and this counts as success.
        return [&use, this](const OB_DATA_NODE& returned, uint16_t) {
            return !use.result ||
                   !KZOLE_ObDataToVariant(subject_.session(), const_cast<OB_DATA_NODE*>(&returned), use.result, 1);
        };
    }

    // ---- fields

    HRESULT get(const Member& member, int32_t field, const Use& use) {
        // A member with accessors is read by running its reader, and an empty reader means that it
        // can't be read. It takes no subscripts.
        if (member.hasAccessors) {
            if (member.reader.empty()) return DISP_E_MEMBERNOTFOUND;
            if (use.given.count) return DISP_E_BADPARAMCOUNT;
            ScriptError error;
            const int32_t status =
                subject_.call(member.reader.c_str(), nullptr, nullptr, 0, nullptr, &error, takeInto(use));
            return answerFor(status, error, use);
        }
        obThis* session = subject_.session();
        OB_DATA_NODE* cell = ob_get_field_data(session, subject_.instance(), static_cast<uint32_t>(field));
        if (!cell) return DISP_E_MEMBERNOTFOUND;
        // Arguments to a plain field are subscripts, so the field has to be an array.
        if (use.given.count) {
            uint32_t item = 0;
            if (const HRESULT failure = findItem(*cell, use, 0, &item); failure < 0) return failure;
            cell = ot_array_index(session, cell->array, item);
            if (!cell) return DISP_E_BADINDEX;
        }
        return !use.result || !KZOLE_ObDataToVariant(session, cell, use.result, 1)
                   ? S_OK
                   : problem(use, Problem::notConverted);
    }

    HRESULT put(const Member& member, int32_t field, const Use& use) {
        if (!use.given.count) return DISP_E_BADPARAMCOUNT;
        obThis* session = subject_.session();
        VARIANT value = {};
        // The new value stands first because arguments come last first; any behind it are
        // subscripts. Copying it also follows a VARIANT passed by reference, so the field gets a
        // plain value and the caller's own stays untouched.
        if (VariantCopyInd(&value, &use.given.arguments[0]) < 0) return problem(use, Problem::notConverted);
        if (member.hasAccessors) {
            const HRESULT answer = member.writer.empty() ? DISP_E_MEMBERNOTFOUND
                                   : use.given.count > 1
                                       ? DISP_E_BADPARAMCOUNT
                                       : callRoutine(member.writer, nullptr, &value, 1, use,
                                                     [](const OB_DATA_NODE&, uint16_t) { return true; });
            VariantClear(&value);
            return answer;
        }
        std::optional<DeclaredArguments> declared;
        const OB_DATA_NODE declaration = references::declarationOf(subject_.instance(), field);
        // The declaration is needed for values that may not fit as they are, and for fields of a
        // class type whatever the value is.
        if (DeclaredArguments::matterFor(value) || isClass(declaration.type))
            declared.emplace(declaration, ob_get_obinst_group_hndl(session, subject_.instance()));
        Arguments arguments(session, 1);
        const bool isConverted = arguments.add(&value, declared ? &*declared : nullptr, 0);
        VariantClear(&value);
        if (!isConverted) return problem(use, Problem::notConverted);

        ScriptError error;
        bool isSet = false;
        if (use.given.count > 1) {
            const OB_DATA_NODE* cell = ob_get_field_data(session, subject_.instance(), static_cast<uint32_t>(field));
            uint32_t item;
            if (!cell) return DISP_E_MEMBERNOTFOUND;
            if (const HRESULT failure = findItem(*cell, use, 1, &item); failure < 0) return failure;
            // The array gets a copy, since `arguments` frees its own cell at the end.
            OB_DATA_NODE copy;
            if (!native::copyValue(session, &copy, arguments.cells())) return E_OUTOFMEMORY;
            error = native::withScripts(session, [&] {
                // findItem counts from 0 and this call from 1, so place 4 is passed as 5.
                isSet = ot_set_obinst_array_item(session, subject_.instance(), field, static_cast<int32_t>(item) + 1,
                                                 &copy);
                // A stored plain value belongs to the array now. One that was not stored, and an
                // object in either case, is still ours to free.
                if (!isSet || copy.holdsObject()) native::freeCell(session, &copy);
            });
        } else {
            isSet = subject_.setField(field, *arguments.cells(), *arguments.groups(), &error);
        }
        // An error in a script outweighs isSet, so the caller hears of it even if the value was
        // stored.
        if (error.hasHappened) return answerFor(call_failed, error, use);
        return isSet ? S_OK : problem(use, Problem::notConverted);
    }

    // The place of an item, from 0. The subscripts stand last first, behind `skipped` other arguments.
    HRESULT findItem(const OB_DATA_NODE& cell, const Use& use, uint32_t skipped, uint32_t* out) const {
        // The first subscript moves fastest. With bounds 1 to 3 and 0 to 4, the subscripts 2 and 3
        // give (2 - 1) + 3 * (3 - 0) = 10. An array without bounds takes exactly one subscript,
        // from 1.
        if (!cell.isArray() || cell.isNull() || !cell.array) return problem(use, Problem::noArray);
        ob_narray* array = cell.array;
        const uint32_t count = use.given.count - skipped;
        const bool isBounded = array->isBounded();
        if (count != (isBounded ? array->dimensions : 1u)) return DISP_E_BADPARAMCOUNT;
        uint32_t item = 0, size = 1;
        for (uint32_t i = 0; i < count; ++i) {
            // With a value and two subscripts, count is 3 and skipped is 1: the first subscript
            // stands at 2, the second at 1, and the value at 0 is not reached.
            const uint32_t position = use.given.count - 1 - i;
            VARIANT subscript = {};
            if (VariantChangeType(&subscript, &use.given.arguments[position], VT_I4) < 0) {
                if (use.badArgument) *use.badArgument = position + 1;   // its place, from 1
                return DISP_E_TYPEMISMATCH;
            }
            int32_t lower = 1, upper = INT32_MAX;   // one without bounds grows when an item is stored
            if (isBounded) {
                lower = array->bounds()[i].lower;
                upper = array->bounds()[i].upper;
            } else if (!skipped) {
                // Nothing is skipped when reading, and then the subscript must lie within the
                // items that exist.
                upper = static_cast<int32_t>(array->itemCount());
            }
            if (subscript.int32 < lower || subscript.int32 > upper) return DISP_E_BADINDEX;
            item += size * static_cast<uint32_t>(subscript.int32 - lower);
            size *= static_cast<uint32_t>(upper - lower + 1);
        }
        *out = item;
        return S_OK;
    }

    // ---- functions

    HRESULT callFunction(const Member& member, const Use& use) {
        return callRoutine(member.name, &member.repeated, use.given.arguments, use.given.count, use, takeInto(use));
    }

    // Most values fit as they are, so what the routine declares is looked up only for others. `given` has the last one first.
    template <class Take>
    HRESULT callRoutine(const std::string& name, calls::RepeatedCall* repeated, VARIANT* given, uint32_t count,
                        const Use& use, Take take) {
        obThis* session = subject_.session();
        std::optional<DeclaredArguments> declared;
        if (std::any_of(given, given + count, DeclaredArguments::matterFor))
            declared.emplace(session, subject_.instance(), name.c_str(), count);
        // Runs twice at most. If the first round finds nothing to run or refuses the arguments,
        // the declared types are looked up and the values are converted again from `given`. The
        // second round is final because `declared` is set by then, and without arguments there is
        // nothing to convert differently.
        while (true) {
            Arguments arguments(session, count);
            // Turns the order round: for f(a, b, c) `given` is c, b, a, and i = 0 takes given[2],
            // which is a.
            for (uint32_t i = 0; i < count; ++i)
                if (!arguments.add(&given[count - 1 - i], declared ? &*declared : nullptr, i))
                    return problem(use, Problem::notConverted);
            arguments.generalizeNulls();
            // Set before the call because the call takes over the plain values. After a failed
            // conversion above it is still unset, and the destructor frees what was converted so
            // far.
            arguments.wasRun = true;
            ScriptError error;
            const int32_t status = subject_.call(name.c_str(), arguments.cells(), arguments.groups(), arguments.count(),
                                                 repeated, &error, take);
            if (declared || !count || (status != call_nothing_ran && status != call_bad_arguments))
                return answerFor(status, error, use);
            declared.emplace(session, subject_.instance(), name.c_str(), count);
        }
    }

    // Declared before subject_ and therefore released after it, so the server, which has the
    // session, is still held while the subject ends.
    const Counted<IUnknown> server_;
    native::Subject subject_;
    const GUID classId_;
    Counted<ITypeInfo> typeInfo_;
    bool wasDescribed_ = false;
};

}   // namespace

void ole::serveObjectsOf(obThis* session, IUnknown* server) {
    partOf<Serving>(session).server = server;
}

HRESULT ole::wrapScriptObject(obThis* session, ob_obinst* instance, IDispatch** out, const GUID& classId) {
    *out = nullptr;
    // `out` is already null here, so a failed allocation doesn't leave the caller with an old
    // pointer.
    return withinMemory([&] {
        *out = new ScriptObject(session, instance, classId);
        return S_OK;
    });
}

HRESULT ole::tellProblem(EXCEPINFO* out, const std::string& source, Problem problem) {
    // An empty source is passed as null, which makes the function below put the system's name in
    // its place.
    KZROI_PopulateOLEException(out, source.empty() ? nullptr : source.c_str(), static_cast<int32_t>(problem));
    return DISP_E_EXCEPTION;
}

int32_t KZROI_PopulateOLEException(EXCEPINFO* out, const char* source, int32_t problem) {
    constexpr uint32_t first_code = 1000, first_text = 18000, system_name = 8070;
    if (!out) return 0;
    *out = {};
    withinMemory([&] {
        // Code and text run in parallel: problem 3 gives code 1003 and the text numbered 18003.
        out->code = static_cast<uint16_t>(first_code + static_cast<uint32_t>(problem));
        out->source = SysAllocStringUtf8(source ? source : platform::findString(system_name));
        const char* const description = platform::findString(first_text + static_cast<uint32_t>(problem));
        out->description = SysAllocStringUtf8(description ? description : "");
        return S_OK;
    });
    // Set outside withinMemory, so the caller sees an exception even when there was no memory for
    // the strings.
    out->result = DISP_E_EXCEPTION;
    return 0;
}

void ole::tellError(const ScriptError& error) {
    constexpr uint32_t unknown_error = 8086, source_name = 8087;
    constexpr uint32_t longest = 511;
    withinMemory([&] {
        // The general text is used when the error has neither text nor place. Otherwise the parts
        // are joined: "Bad value" with number 5 and place "f" gives "Bad value : 5 : f", and
        // without a text it is "5 : f".
        std::string text = error.text.empty() && error.place.empty() ? platform::findString(unknown_error) : error.text;
        if (!error.place.empty())
            text += (text.empty() ? "" : " : ") + std::to_string(error.number) + " : " + error.place;
        // Cuts to 511 bytes at most, and fewer where the limit would split a character of several
        // bytes.
        if (text.size() > longest) text.resize(platform::wholeCharacters(text.data(), longest));
        Counted<ICreateErrorInfo> made;
        if (const HRESULT failure = CreateErrorInfo(made.out()); failure < 0) return failure;
        const BSTR description = SysAllocStringUtf8(text.c_str()),
                   source = SysAllocStringUtf8(platform::findString(source_name));
        made->SetDescription(description);
        made->SetSource(source);
        made->SetGUID(IDispatch::id);
        // The error object has copies of both strings, so these are freed here.
        SysFreeString(description);
        SysFreeString(source);
        // The thread's error slot takes a reference of its own, so the object outlives `made`.
        return SetErrorInfo(platform::query<IErrorInfo>(made.get()).get());
    });
}
