// Sessions of the native interface.
//
// A session starts its run time with the first call that needs it. All of them have the system classes from a template, an empty
// run time that stays until the process ends: so a session starts in a fraction of the time.

#include <string>
#include <vector>

#include "foundation/memory/storage.h"
#include "foundation/process/tasks.h"
#include "native/instance.h"
#include "native/subject.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/session/parents.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/upper_layers.h"
#include "platform/module.h"
#include "platform/near_stack.h"
#include "sessions/context_services.h"
#include "velmorandine/definitions.h"

using namespace native;

namespace {

// Options are the bits 0 to 6 of the run time's `secured`.
constexpr uint32_t restriction_count = 7;

// Creates a run time in the given memory, on top of `base` if there is one. Null means failure,
// and then the memory is still the caller's to end.
obThis* newRuntime(const char* application, const std::vector<const char*>& libraries, STG_CONTEXT* memory,
                   int32_t machineCode, obThis* base) {
    obThis* runtime = nullptr;
    onNearStack([&] {
        int32_t done = 0;
        runtime = FN_RuntimeCreate(GetModuleHandleA("rari80.dll"), application, libraries.data(),
                                   static_cast<int32_t>(libraries.size()), memory, machineCode, base, &done);
    });
    return runtime;
}

obThis* templates[2] = {};   // by machine code or not

// Sessions are started on one thread at a time.
obThis* templateFor(int32_t machineCode) {
    // A failed attempt leaves the entry null, so the next call tries again. Creating a template
    // may change the thread's current session, which is why both callers note it before and set it
    // again afterwards.
    obThis*& found = templates[machineCode];
    if (found) return found;
    STG_CONTEXT* memory = kzstg_begin(0);
    if (!memory) return nullptr;
    found = newRuntime(nullptr, {}, memory, machineCode, nullptr);
    if (found)
        partOf<Parentage>(found).isTemplate = true;
    else
        kzstg_end(memory);
    return found;
}

// A session is one of two sorts. An owner keeps its settings, creates the run time in Start and
// destroys it in End; as the settings stay, it can be started again after that. The other sort
// follows a run time that somebody else owns: End leaves that one alone, and once it is gone Start
// fails.
class Session final : public Object<Session, IKZISession, IKZISessionOptions, IKZISessionRuntime>, Follower {
public:
    // Nothing is started here. The references keep the settings alive until Start reads them.
    Session(Counted<IKZIString> application, Counted<IKZIString> libraries, int32_t mode, Counted<IKZIContext> context)
        : Follower(nullptr),
          application_(std::move(application)),
          libraries_(std::move(libraries)),
          mode_(mode),
          context_(std::move(context)) {}
    // The run time is there from the beginning, so Start has nothing to do until sessionEnds
    // clears it.
    Session(obThis* runtime, Counted<IKZIString> libraries)
        : Follower(runtime),
          runtime_(runtime),
          libraries_(std::move(libraries)),
          mode_(session_pcode),
          isOwner_(false) {}
    ~Session() { End(); }

    // ---- the session

    int32_t CreateInstance(IKZIString* className, IKZIInstance** out) override {
        return CreateKZIInstanceByName(className, this, out);
    }
    int32_t FindClassDefinition(IKZIString* name, IKZIClassDef** out) override;
    int32_t FindTypeDefinition(IKZIString* name, IKZITypeDef** out) override;
    int32_t FindScriptDefinition(IKZIString* name, IKZIScriptDef** out) override;
    int32_t GetContext(IKZIContext** out) override {
        Counted<IKZIContextRuntime> made;
        // Start comes before providerOf, which needs the run time. The query result already holds
        // a reference, so it is handed over rather than counted once more.
        if (!out || Start() < 0 || CreateKZIContextRuntime(context::providerOf(runtime_), made.out()) < 0)
            return KZRESULT_FAIL;
        return handOver(query<IKZIContext>(made.get()), out);
    }
    int32_t GetLibraryList(IKZIString** out) override { return handOut(libraries_.get(), out); }
    int32_t GetRuntime(obThis** out) override {
        // Tested first, so that a call that has nowhere to put its answer starts no run time.
        if (!out) return KZRESULT_FAIL;
        return Start() < 0 ? KZRESULT_FAIL : answer(runtime_, out);
    }

    // ---- its options

    int32_t GetOption(int32_t kind, int32_t* out) override {
        // The shift binds before the `&`: with `secured` at 5, kind 2 gives 1 and kind 1 gives 0.
        return hasOption(kind) ? answer(runtime_->secured >> kind & 1, out) : KZRESULT_FAIL;
    }
    int32_t SetOption(int32_t kind, int32_t isSet) override {
        if (!hasOption(kind)) return KZRESULT_FAIL;
        const uint32_t bit = 1u << kind;
        runtime_->secured = isSet ? runtime_->secured | bit : runtime_->secured & ~bit;
        return 0;
    }

    // ---- its run time

    int32_t WrapInstance(ob_obinst* instance, IKZIInstance** out) override {
        if (!out || Start() < 0) return KZRESULT_FAIL;
        return wrapInstance(placeOf(this), instance, out);
    }
    int32_t Start() override {
        return runtime_ ? 0 : attempt([&] { return start(); });
    }
    int32_t End() override {
        if (!isOwner_ || !runtime_) return 0;
        // The field is cleared before the run time is destroyed, so a call of End that arrives
        // meanwhile finds nothing to do.
        obThis* ended = std::exchange(runtime_, nullptr);
        obThis* current = rt_get_current_this();
        // The run time is made current for its own destruction. Its memory may end only after it,
        // for it was created there.
        rt_add_task(ended);
        onNearStack([&] { FN_RuntimeDestroy(ended); });
        kzstg_end(std::exchange(memory_, nullptr));
        // Whatever was current before is current again, except the run time that has just gone.
        rt_add_task(current == ended ? nullptr : current);
        return 0;
    }

    static constexpr bool is_shared = true;

private:
    // Options live in the run time, so before the first start both getting and setting them fail.
    // The cast also turns away negative kinds, as -1 becomes 4294967295.
    bool hasOption(int32_t kind) const { return runtime_ && static_cast<uint32_t>(kind) < restriction_count; }

    void sessionEnds() override { runtime_ = nullptr; }   // of another owner

    int32_t start() {
        if (!isOwner_) return KZRESULT_FAIL;   // it has ended
        const char* application = nullptr;     // as a string object without a text has it, too
        if (application_ && application_->GetText(&application) < 0) return KZRESULT_FAIL;
        const int32_t machineCode = mode_ == session_machine_code;
        // Noted before the template and the new run time are made, and set again below even when
        // one of them fails.
        obThis* current = rt_get_current_this();
        obThis* base = templateFor(machineCode);
        // Each run time gets memory of its own, which End gives back as a whole. Without a
        // template there is no start.
        STG_CONTEXT* memory = base ? kzstg_begin(0) : nullptr;
        if (memory) {
            // Kept in a variable because the pointers passed on in the next line lead into these
            // strings.
            const std::vector<std::string> libraries = splitLibraries(textOf(libraries_.get()));
            runtime_ = newRuntime(application, pointersTo(libraries), memory, machineCode, base);
            if (runtime_)
                memory_ = memory;
            else
                kzstg_end(memory);
        }
        rt_add_task(current);
        if (!runtime_) return KZRESULT_FAIL;
        // From here on, script errors reach the newest RunningCall of this session.
        runtime_->error_hook = tellRunningCall;
        context::Provider* provider = nullptr;
        // A context is optional, and one without the runtime interface is passed over. The
        // provider comes with a reference, which is returned once the session has been given it.
        if (const auto given = query<IKZIContextRuntime>(context_.get())) given->GetInternalContext(&provider);
        if (provider) {
            ob_set_session_icontext(runtime_, provider);
            provider->Release();
        }
        return 0;
    }

    obThis* runtime_ = nullptr;
    STG_CONTEXT* memory_ = nullptr;
    const Counted<IKZIString> application_;
    const Counted<IKZIString> libraries_;
    const int32_t mode_;
    const Counted<IKZIContext> context_;
    const bool isOwner_ = true;
};

// Each is the description with a reference.
template <class Interface>
int32_t find(Session& session, int32_t (*find)(obThis*, void*, const char*, Interface**), IKZIString* name,
             Interface** out) {
    // In here `find` is the parameter, the finder to call, and not this template.
    const char* wanted = textOf(name);
    obThis* runtime = nullptr;
    // Name and result are tested before GetRuntime, which may have to start the session.
    if (!wanted || !out || session.GetRuntime(&runtime) < 0) return KZRESULT_FAIL;
    const int32_t result = find(runtime, &session, wanted, out);
    // The finder's result carries no reference for the receiver, so one is added here.
    if (result >= 0) (*out)->AddRef();
    return result;
}

int32_t Session::FindClassDefinition(IKZIString* name, IKZIClassDef** out) {
    return find(*this, OBFindClassDefinition, name, out);
}
int32_t Session::FindTypeDefinition(IKZIString* name, IKZITypeDef** out) {
    return find(*this, OBFindTypeDefinition, name, out);
}
int32_t Session::FindScriptDefinition(IKZIString* name, IKZIScriptDef** out) {
    return find(*this, OBFindScriptDefinition, name, out);
}

}   // namespace

obThis* native::templateSession() {
    // Making the template must not change which session is current for the caller.
    obThis* before = rt_get_current_this();
    obThis* found = templateFor(runtime_pcode);
    rt_add_task(before);
    return found;
}

bool native::hasTemplateSessions() {
    return templates[0] || templates[1];
}

// Empty names are kept: "a;;b" gives a, an empty name and b, and an empty list gives one empty
// name. The list must not be null.
std::vector<std::string> native::splitLibraries(const char* list) {
    std::vector<std::string> names(1);
    for (; *list; ++list)
        if (*list == ';')
            names.emplace_back();
        else
            names.back() += *list;
    return names;
}

int32_t CreateKZISession(IKZIString* application, IKZIString* libraries, int32_t mode, IKZIContext* context,
                         IKZISession** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    const char* list = textOf(libraries);
    // The library list is the one setting that must have a text. Whether its libraries can be used
    // shows at the first start.
    if (!list || !*list) return KZRESULT_FAIL;
    return create<Session>(out, Counted(application), Counted(libraries), mode, Counted(context));
}

// Wraps a run time that is already going and stays with its owner.
int32_t CreateKZISessionRuntime(obThis* session, IKZISessionRuntime** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    return attempt([&] {
        int32_t count = 0;
        char** names = session ? ob_get_liblist(session, &count) : nullptr;
        std::string joined;
        // The inverse of splitLibraries: the names a and b become "a;b".
        for (int32_t i = 0; names && i < count; ++i) joined += (i ? ";" : "") + std::string(names[i]);
        if (names) ob_free_memory(session, names);
        Counted<IKZIString> libraries;
        // No session, no list and a list without any text all end here as failures.
        if (joined.empty() || CreateKZIString(joined.c_str(), libraries.out()) < 0) return KZRESULT_FAIL;
        return create<Session>(out, session, std::move(libraries));
    });
}
