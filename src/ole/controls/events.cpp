// A control's events run events of the script's object, and its properties tell of their changes.
//
// Which script belongs to which event is found out once, when the control is connected: by name and arguments, as a call in a script
// would. `Click` means `click`, or `OCX_Click` when the class has no such event. A control without events, or without a description of
// them, works all the same.

#include <algorithm>
#include <memory>

#include "engine/calls/error_event.h"
#include "engine/calls/routine_execution.h"
#include "objmgr/instances/holders.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/arguments.h"
#include "objmgr/values/references.h"
#include "objmgr/values/values.h"
#include "ole/controls/site_calls.h"
#include "ole/controls/sites.h"
#include "ole/script_objects.h"
#include "ole/source_events.h"
#include "ole/value_types.h"
#include "ole/values.h"
#include "platform/resources.h"

using namespace ole;
using platform::callOutside;
using platform::Counted;
using platform::query;

namespace {

// Connects a control's events and property notices to the routines of a script object. initControl
// reads the type description, lets findScripts fill events.events, and connects the sinks;
// setUpProperties finds the two property routines and the names they are given. Later fireEvent
// looks the event up by its id, turns the arguments into cells with EventArguments and runs the
// routine, while propertyChanged and mayEditProperty pass a property's name. An Error event
// without a script of its own goes to fireError. The rows found at connecting are used as they
// are, without another search.
OB_DATA_NODE emptyOf(const Parameter& parameter) {
    OB_DATA_NODE cell = {};
    cell.set(0, (parameter.isArray ? array_flags : pointer_flags) | cell_null, parameter.type);
    return cell;
}

// The event's row in the table of the class; `no_routine` for one without a script.
uint16_t findScript(obThis* session, ob_obinst* instance, const char* name, const std::vector<Parameter>& parameters) {
    // References in `cells` point into `variables`, so that vector is filled completely before the
    // first reference is made; a later push_back could move its elements.
    std::vector<OB_DATA_NODE> cells, variables;
    for (const Parameter& parameter : parameters) variables.push_back(emptyOf(parameter));
    for (size_t i = 0; i < parameters.size(); ++i) {
        cells.push_back(variables[i]);
        if (!parameters[i].isReference) continue;
        const RT_REFERENCE_TARGET target = {nullptr, &variables[i]};
        rtReferenceArgCreate(session, &cells[i], &target);
    }
    ob_vtable_id row = ob_vtable_id::none;
    // The cells are nulls that carry the declared types, so the search has a type for each
    // argument without any real values.
    rtRoutineSearch(session, no_class_id, instance, class_of_instance, 0, name, cells.data(),
                    static_cast<int32_t>(cells.size()), 1, &row);
    for (size_t i = 0; i < parameters.size(); ++i)
        if (parameters[i].isReference) rtReferenceArgFree(session, &cells[i]);
    return static_cast<uint16_t>(row);
}
// findScript cuts the row down to 16 bits. This makes sure that `none` still comes out as
// no_routine, which its callers compare with.
static_assert(static_cast<uint16_t>(ob_vtable_id::none) == no_routine);

// Changes ASCII letters only, so the bytes of other characters in UTF-8 stay whole.
std::string lowerCase(std::string text) {
    for (char& letter : text)
        if (letter >= 'A' && letter <= 'Z') letter = static_cast<char>(letter + ('a' - 'A'));
    return text;
}

// The arguments of a script's event, made of those that the control gives.
class EventArguments {
public:
    // Arguments beyond those the script declares are dropped, and declared ones that the control
    // doesn't give are left out: 3 given and 2 declared make 2.
    EventArguments(obThis* session, const RT_ROUTINE_INFO& event, DISPPARAMS& given)
        : session_(session), count_(std::min(given.count, event.argumentCount)), all_(std::make_unique<One[]>(count_)) {
        for (uint32_t i = 0; i < count_; ++i) {
            One& one = all_[i];
            // DISPPARAMS holds its arguments last to first. With 3 given, the script's first one
            // is arguments[2].
            one.given = &given.arguments[given.count - 1 - i];
            const OB_DATA_NODE& declared = event.arguments[i];
            one.isReference = declared.isReference();
            // Follows a reference and copies what is there, so conversion below works on our own
            // value. The control's argument stays as it was until the destructor writes to it.
            VariantCopyInd(&one.value, one.given);
            // VT_NULL stands for no conversion here. Arrays, variants, objects, blobs and decimals
            // stay as the control gave them; other types are changed to the one that the script
            // declares.
            const VARTYPE wanted = declared.isArray() ? VARTYPE{VT_NULL} : outgoingType(declared.type).type;
            const bool staysSo = wanted == VT_NULL || wanted == VT_VARIANT || wanted == VT_DISPATCH ||
                                 declared.type == type_blob || declared.type == type_decimal;
            if (!staysSo) VariantChangeType(&one.value, &one.value, wanted);
            OB_DATA_NODE cell = {};
            cell.type = declared.type;
            // Points at our copy, not at the control's variable, so what the script stores arrives
            // in `value` first.
            one.reference.type = VT_BYREF | VT_VARIANT;
            one.reference.variant = &one.value;
            if (KZOLE_VariantToObData(session, one.isReference ? &one.reference : &one.value, &cell,
                                      declared.type == type_blob))
                cell = null_any;
            settleMoment(session, cell, declared.type);
            // Holds the object as long as these arguments exist, so it lasts through the script's
            // run.
            if (cell.holdsObject() && !cell.isNull() && cell.instance)
                one.object = std::make_unique<HeldObject>(session, cell.instance);
            cells_.push_back(cell);
        }
    }
    // What the script has stored in its arguments goes to the control.
    ~EventArguments() {
        // Values go back in two steps: from the script's cell to `value`, then from `value` to the
        // control's variable. The second step needs a reference on the control's side as well; an
        // argument that it passed by value has nowhere to store the result.
        for (uint32_t i = 0; i < count_; ++i) {
            One& one = all_[i];
            if (cells_[i].isReference()) {
                KZOLE_CleanUpOLEToKZCallArgument(session_, &one.reference, &cells_[i], 1);
                if (one.given->type & VT_BYREF) VariantPutInd(one.given, &one.value);
            }
            VariantClear(&one.value);
        }
    }
    // Rules out copying, too. A second owner would write back and clear the same values again.
    EventArguments& operator=(EventArguments&&) = delete;

    const OB_DATA_NODE* cells() const { return cells_.data(); }
    int32_t count() const { return static_cast<int32_t>(count_); }

private:
    struct One {
        VARIANT* given = nullptr;
        VARIANT value = {}, reference = {};
        bool isReference = false;
        std::unique_ptr<HeldObject> object;
    };
    obThis* session_;
    const uint32_t count_;
    // An array of fixed size, since each `reference` points at the `value` beside it and the
    // elements must not move.
    std::unique_ptr<One[]> all_;
    std::vector<OB_DATA_NODE> cells_;
};

int32_t run(KZROICONTROL& control, uint16_t routine, const OB_DATA_NODE* arguments, int32_t count) {
    control.becomeCurrent();
    const int32_t status = rtRoutineExec(control.session, no_class_id, control.instance, class_of_instance, 0,
                                         arguments, count, ob_vtable_id{routine}, 1, 1);
    control.becomeCurrent();
    return status;
}

OB_DATA_NODE textCell(obThis* session, const std::string& text) {
    OB_DATA_NODE cell = {};
    // The cell gets a copy made by the session, not the caller's text. If there is no copy, the
    // cell is a null string.
    char* copy = ob_dup_string(session, text.c_str());
    cell.set(nearAddress(copy), copy ? pointer_flags : pointer_flags | cell_null, type_string);
    return cell;
}

// The standard event Error of controls: number, description, code, source, help file, help context, and whether the control shows
// nothing itself.
class ErrorArguments {
public:
    explicit ErrorArguments(DISPPARAMS& given) : given_(given) {}
    // Counts from the first argument although the array runs backwards. With 7 given, number 0 is
    // arguments[6] and number 6 is arguments[0]; past the end it is null.
    VARIANT* at(uint32_t number) {
        return number < given_.count ? &given_.arguments[given_.count - 1 - number] : nullptr;
    }
    uint32_t numberAt(uint32_t number, uint32_t usual) {
        VARIANT value = {};
        const VARIANT* one = at(number);
        if (!one) return usual;
        // Converted in a copy, so the control's argument keeps its type. Where that fails, as it
        // does for VT_ERROR, the raw 32 bits serve as the number. A reference holds an address
        // there, so it gets `usual` instead.
        const bool isNumber = VariantCopyInd(&value, one) >= 0 && VariantChangeType(&value, &value, VT_I4) >= 0;
        const uint32_t result = isNumber ? value.uint32 : one->type & VT_BYREF ? usual : one->uint32;
        VariantClear(&value);
        return result;
    }
    // An argument that is missing or can't become text gives an empty string.
    std::string textAt(uint32_t number) {
        VARIANT value = {};
        std::string text;
        if (const VARIANT* one = at(number);
            one && VariantCopyInd(&value, one) >= 0 && VariantChangeType(&value, &value, VT_BSTR) >= 0)
            text = platform::utf8Of(value.text);
        VariantClear(&value);
        return text;
    }

private:
    DISPPARAMS& given_;
};

HRESULT fireError(KZROICONTROL& control, DISPPARAMS& parameters) {
    // The places of the arguments as the control passes them. The script's event gets them in
    // another order, with the code before the number and the source before the description.
    enum { number, description, code, source, help_file, help_context, cancel_display };
    // DISPID_ERROREVENT is -608, so its lower 16 bits give 64928.
    constexpr uint32_t without_number = static_cast<uint16_t>(DISPID_ERROREVENT);
    obThis* session = control.session;
    ErrorArguments given(parameters);
    ErrorEvent event(session, nullptr);
    event.addLong(given.numberAt(code, without_number));
    event.addLong(given.numberAt(number, without_number));
    for (const uint32_t text : {source, description, help_file}) event.add(given.textAt(text).c_str());
    event.addLong(given.numberAt(help_context, 0));
    control.becomeCurrent();
    const bool wasRun = event.run(control.instance, "externalexception");
    VARIANT* cancel = given.at(cancel_display);
    HRESULT result = DISP_E_EXCEPTION;
    // Only a script that ran and chose to substitute a value decides about the control's own
    // message. Otherwise the control gets DISP_E_EXCEPTION and its argument stays untouched.
    if (wasRun && event.action() == ErrorAction::substitute && cancel) {
        VARIANT value = {};
        KZOLE_ObDataToVariant(session, &event.value(), &value, 0);
        // A null, or a value that doesn't convert to a boolean, counts as false: the display isn't
        // cancelled.
        if (value.type == VT_NULL || VariantChangeType(&value, &value, VT_BOOL) < 0) {
            VariantClear(&value);
            value.type = VT_BOOL;
            value.boolean = VARIANT_FALSE;
        }
        // A reference is written through to the control's variable. Otherwise the argument itself
        // in the caller's array is replaced.
        if (cancel->type & VT_BYREF)
            VariantPutInd(cancel, &value);
        else
            VariantCopy(cancel, &value);
        VariantClear(&value);
        result = S_OK;
    }
    control.becomeCurrent();
    return result;
}

void findScripts(KZROICONTROL& control, ITypeInfo* type, const TYPEATTR& attributes) {
    if (!control.session || !control.instance) return;
    const std::string prefix = platform::findString(8042);   // OCX_
    for (uint32_t i = 0; i < attributes.functionCount; ++i) {
        const FUNCDESC* function = nullptr;
        BSTR text = nullptr;
        uint32_t count = 0;
        // A function that can't be described ends the search; the events found before it stay
        // connected.
        if (type->GetFuncDesc(i, &function) < 0 || type->GetNames(function->member, &text, 1, &count) < 0) return;
        const std::string name = platform::takeUtf8(text);
        std::vector<Parameter> parameters;
        for (uint32_t k = 0; k < function->parameterCount; ++k)
            parameters.push_back(parameterOf(type, function->parameters[k]));
        // The plain name goes first and the first match wins, so a class with both events gets
        // only that one run. The prefix goes before the name as the control spells it, not before
        // the lower-case one.
        for (const std::string& tried : {lowerCase(name), prefix + name}) {
            const uint16_t routine = findScript(control.session, control.instance, tried.c_str(), parameters);
            if (routine == no_routine) continue;
            // Only events with a script are listed. For others fireEvent finds nothing and answers
            // DISP_E_MEMBERNOTFOUND, except for the Error event.
            control.events.events.push_back({function->member, tried, routine});
            break;
        }
    }
}

}   // namespace

// ---- connecting

void KZROICONTROL::readControlInfo() {
    const Counted<IOleControl> own = control;
    // Emptied first, so that a control which doesn't answer isn't left with the information of an
    // earlier call.
    controlInfo = {};
    hasControlInfo = own && callOutside(E_UNEXPECTED, [&] { return own->GetControlInfo(&controlInfo); }) >= 0;
}

void KZROICONTROL::initControl() {
    const Counted<IOleObject> own = object;
    readControlInfo();
    displayType = display_content;
    callOutside(E_UNEXPECTED, [&] {
        Counted<ITypeInfo> whole;
        const TYPEATTR* attributes = nullptr;
        const auto described = query<IProvideClassInfo>(own.get());
        // A missing description isn't a failure: events.interface stays as it is and the rest of
        // the connecting goes on.
        if (!described || described->GetClassInfo(whole.out()) < 0 || !whole) return S_OK;
        const Counted<ITypeInfo> type = eventsOf(whole.get());
        if (!type || type->GetTypeAttr(&attributes) < 0) return S_OK;
        events.interface = attributes->guid;
        findScripts(*this, type.get(), *attributes);
        return S_OK;
    });
    const auto points = query<IConnectionPointContainer>(own.get());
    // Uses `points` without a check, so it may be called only after the test for null below.
    const auto connect = [&](const GUID& interface, IUnknown* sink, uint32_t* connection) {
        callOutside(E_UNEXPECTED, [&] {
            Counted<IConnectionPoint> point;
            const HRESULT found = points->FindConnectionPoint(interface, point.out());
            return found < 0 || !point ? E_FAIL : point->Advise(sink, connection);
        });
    };
    if (!points) return;
    // Events need the interface that the description names. Property notices have a fixed one and
    // are tried in any case.
    if (events.interface != IID_NULL) connect(events.interface, objectSite->eventSink(), &events.eventConnection);
    connect(IPropertyNotifySink::id, objectSite->propertySink(), &events.propertyConnection);
    becomeCurrent();
}

int32_t KZROICONTROL::setUpProperties() {
    if (!isDesigned && session && instance) {
        // The types must match what mayEditProperty passes: the name, and a boolean by reference
        // in which the script can refuse.
        events.propertyRequestEdit = findScript(session, instance, "propertyrequestedit",
                                                {{type_string, false, false}, {type_boolean, true, false}});
        events.propertyChanged = findScript(session, instance, "propertychanged", {{type_string, false, false}});
    }
    if (!isControl) return done;
    const auto functions = query<IDispatch>(object.get());
    if (!functions) return properties_unavailable;
    int32_t failed = done;
    callOutside(E_UNEXPECTED, [&] {
        Counted<ITypeInfo> type;
        const TYPEATTR* attributes = nullptr;
        const HRESULT told = functions->GetTypeInfo(0, LOCALE_USER_DEFAULT, type.out());
        // These three mean that the object simply has no description, and `failed` stays `done`.
        // Another failure, such as E_FAIL, is told as properties_not_told. In both cases no
        // properties are read.
        if (told < 0 && told != TYPE_E_LIBNOTREGISTERED && told != E_NOTIMPL && told != TYPE_E_ELEMENTNOTFOUND)
            failed = properties_not_told;
        if (told < 0 || !type) return S_OK;
        if (type->GetTypeAttr(&attributes) < 0) return failed = properties_not_described, S_OK;
        // Names are gathered only when a script wants to hear of properties. The loops below run
        // all the same, because noteKindOfValue needs the type of the value.
        const bool areWanted = events.propertyChanged != no_routine || events.propertyRequestEdit != no_routine;
        const auto add = [&](DISPID member) {
            if (!areWanted) return;
            // A control uses DISPID_UNKNOWN to tell that several properties have changed at once.
            // Without an entry for it, propertyChanged would drop that notice.
            if (events.properties.empty()) events.properties.push_back({DISPID_UNKNOWN, ""});
            BSTR name = nullptr;
            type->GetDocumentation(member, &name, nullptr, nullptr, nullptr);
            events.properties.push_back({member, platform::takeUtf8(name)});
        };
        for (uint32_t i = 0; i < attributes->variableCount; ++i) {
            const VARDESC* variable = nullptr;
            if (type->GetVarDesc(i, &variable) < 0) break;
            add(variable->member);
            if (variable->member == DISPID_VALUE) noteKindOfValue(type.get(), variable->element.type);
        }
        // Others describe properties by the functions that read them.
        for (uint32_t i = 0; i < attributes->functionCount; ++i) {
            const FUNCDESC* function = nullptr;
            if (type->GetFuncDesc(i, &function) < 0) break;
            // A property may have one function to read it and others to set it. Taking only the
            // first kind lists it once.
            if (function->invokeKind != DISPATCH_PROPERTYGET) continue;
            add(function->member);
            if (function->member == DISPID_VALUE) noteKindOfValue(type.get(), function->result.type);
        }
        return S_OK;
    });
    becomeCurrent();
    return failed;
}

// Option buttons and boxes with a third state say so by the type of their value.
void KZROICONTROL::noteKindOfValue(ITypeInfo* type, const TYPEDESC& value) {
    Counted<ITypeInfo> named;
    const TYPEATTR* attributes = nullptr;
    // The two kinds are told by the GUID of a named type, so a plain type such as VT_BOOL says
    // nothing here.
    if (value.type != VT_USERDEFINED || type->GetRefTypeInfo(value.reference, named.out()) < 0 || !named ||
        named->GetTypeAttr(&attributes) < 0)
        return;
    // Added to what is known already, as variables and functions can each describe the value; a
    // later call doesn't take back an earlier finding.
    isExclusive |= attributes->guid == GUID_OPTIONVALUEEXCLUSIVE;
    isTriState |= attributes->guid == GUID_TRISTATE;
}

// ---- events

HRESULT KZROICONTROL::fireEvent(DISPID id, DISPPARAMS& parameters, VARIANT* result, EXCEPINFO* exception) {
    // While events are frozen the control is told that all went well, though no script runs.
    if (events.freezes > 0) return S_OK;
    if (!session || !instance) return DISP_E_MEMBERNOTFOUND;
    const HeldControl held(*this);
    const auto found = std::ranges::find(events.events, id, &ControlEvents::Event::id);
    if (found == events.events.end())
        return id == DISPID_ERROREVENT ? fireError(*this, parameters) : DISP_E_MEMBERNOTFOUND;
    // Copied out of the list, so that the number stays good whatever the script does to the
    // control's events.
    const uint16_t routine = found->routine;
    RT_ROUTINE_INFO info;
    if (!rtRoutineInfo(session, no_class_id, instance, class_of_instance, 0, ob_vtable_id{routine}, &info))
        return tellProblem(exception, "", Problem::noSuchFunction);
    // Frees the description of the routine on every way out. It is made before `arguments` and so
    // ends after it, once the script's results have been written back.
    struct Description {
        obThis* session;
        RT_ROUTINE_INFO& info;
        ~Description() { rt_free_call_info_values(session, &info); }
    } description{session, info};
    const EventArguments arguments(session, info, parameters);
    obThis* const used = session;   // a script may end the session's window, not the session
    const int32_t status = run(*this, routine, arguments.cells(), arguments.count());
    if (status == call_done) {
        // The answer belongs to the session and is freed after conversion, even if the control
        // didn't ask for a result.
        OB_DATA_NODE* answer = used->return_set ? rtReturnValGet(used) : nullptr;
        if (answer && result) {
            VariantClear(result);
            KZOLE_ObDataToVariant(used, answer, result, 1);
        }
        if (answer) rtReturnValFree(used);
        return S_OK;
    }
    // A routine that couldn't be called is told apart from one that ran and failed.
    const bool wasRefused = status == call_nothing_ran || status == call_bad_arguments;
    return tellProblem(exception, "", wasRefused ? Problem::noSuchFunction : Problem::failed);
}

void KZROICONTROL::propertyChanged(DISPID property) {
    if (events.propertyChanged == no_routine || !session || !instance) return;
    const auto found = std::ranges::find(events.properties, property, &ControlEvents::Property::id);
    // Properties that setUpProperties didn't list are passed over in silence.
    if (found == events.properties.end()) return;
    const OB_DATA_NODE name = textCell(session, found->name);
    run(*this, events.propertyChanged, &name, 1);
    // Nobody looks at what this script returns, so it is freed here and not left in the session.
    rtReturnValFree(session);
}

bool KZROICONTROL::mayEditProperty(DISPID property) {
    // Without a script to ask, or for a property that isn't listed, the change is allowed.
    if (events.propertyRequestEdit == no_routine || !session || !instance) return true;
    const auto found = std::ranges::find(events.properties, property, &ControlEvents::Property::id);
    if (found == events.properties.end()) return true;
    OB_DATA_NODE cells[2] = {textCell(session, found->name), {}}, cancel = {};
    // Starts as false and not null, so a script that leaves it alone allows the change. Setting it
    // to true makes this method return false.
    cancel.set(0, short_flags, type_boolean);
    const RT_REFERENCE_TARGET target = {nullptr, &cancel};
    rtReferenceArgCreate(session, &cells[1], &target);
    run(*this, events.propertyRequestEdit, cells, 2);
    // The reference points at the local `cancel`, so it is given back before that goes.
    rtReferenceArgFree(session, &cells[1]);
    rtReturnValFree(session);
    return !cancel.unsignedInteger;
}

int32_t KZROICONTROL::freezeEvents(bool flag) {
    const Counted<IOleControl> own = control;
    if (!isControl) return done;
    // Freezing is counted: after two freezes and one release the count is 1 and fireEvent still
    // runs nothing. A release too many leaves it at 0. The control itself is told each time,
    // whatever the count.
    if (flag)
        ++events.freezes;
    else if (events.freezes)
        --events.freezes;
    if (own) callOutside(E_UNEXPECTED, [&] { return own->FreezeEvents(flag); });
    becomeCurrent();
    return done;
}
