// Sessions of C++ programs: what they begin with, how they end, and what is left of them.

#include <fstream>

#include "fixture.h"
#include "platform/testing.h"
#include "sessions/process_manager.h"
#include "velmorandine/definitions.h"
#include "velmorandine/sessions.h"

namespace {

using NativeSessions = NativeSession;

TEST_F(NativeSessions, KeepTheOneThatWasCurrent) {
    obThis *first = nullptr, *second = nullptr;
    ASSERT_EQ(session->GetRuntime(&first), 0);
    // Makes the fixture's session the current one of this thread. Creating another session and
    // calling into it may switch for a while, but has to switch back, which is checked after each
    // of these steps.
    rt_add_task(first);
    {
        Counted<IKZISession> other;
        Counted<IKZIInstance> theirs;
        ASSERT_EQ(CreateKZISession(nullptr, text(compiledLibrary()).get(), session_pcode, nullptr, other.out()), 0);
        ASSERT_EQ(other->GetRuntime(&second), 0);
        EXPECT_NE(first, second);
        EXPECT_EQ(rt_get_current_this(), first);
        ASSERT_EQ(other->CreateInstance(text("n_account").get(), theirs.out()), 0);
        EXPECT_EQ(theirs->InvokeByName(text("forget").get(), nullptr, 0, nullptr, nullptr, nullptr), 0);
        EXPECT_EQ(rt_get_current_this(), first);
        // Objects stay with their session.
        Counted<IKZIValue> next;
        EXPECT_EQ(instance->GetPropertyByName(text("next").get(), next.out()), 0);
        // A value of one session refuses an instance of another. The refusal doesn't spoil the
        // value, for it takes an instance of its own session right afterwards.
        EXPECT_EQ(next->SetObject(theirs.get()), KZRESULT_FAIL);
        EXPECT_EQ(next->SetObject(instance.get()), 0);
        EXPECT_EQ(instance->SetPropertyByName(text("next").get(), next.get()), 0);
    }
    // The other session ended with the block above, and its end must not change which one is
    // current either.
    EXPECT_EQ(rt_get_current_this(), first);
    rt_add_task(nullptr);
}

// Hosts know the process manager's operations by their places.
TEST_F(NativeSessions, AreMadeAndEndedByTheProcessManager) {
    // What was current before is put back at the end, so that later tests find the thread as it
    // was.
    obThis *first = nullptr, *before = rt_get_current_this();
    ob_process_mgr* manager = nullptr;
    ob_session_object* made = nullptr;
    ASSERT_EQ(session->GetRuntime(&first), 0);
    ASSERT_EQ(ob_get_process_mgr(&manager), 0);
    rt_add_task(first);
    // The first word of the object points to the table of its operations. They are called by
    // number with the manager as first argument, as a host does, so moving a virtual function in
    // the class breaks this test.
    void* const* operations = *reinterpret_cast<void***>(manager);
    ASSERT_EQ(reinterpret_cast<HRESULT (*)(ob_process_mgr*, ob_session_object**)>(operations[4])(manager, &made), 0);
    // The session that was current at the time becomes the parent of the new one.
    EXPECT_EQ(made->getSession()->parent, first);
    EXPECT_EQ(made->activate(), 0);
    EXPECT_EQ(reinterpret_cast<HRESULT (*)(ob_process_mgr*)>(operations[8])(manager), 0);
    // The object outlives its session: after the shutdown it answers with null, and it still has
    // to be released by whoever got it.
    EXPECT_EQ(made->getSession(), nullptr);
    made->Release();

    // One without a thread answers nobody, so nobody waits for it: that would take for ever here.
    ASSERT_EQ(manager->createSession(&made), 0);
    // From here the clock stands still, so a wait that ends after some time would never end. It
    // must run again before the test is over, because other tests need it.
    testing_platform::setClock(2026, 1, 1);
    EXPECT_EQ(manager->shutdown(), 0);
    testing_platform::releaseClock();
    EXPECT_EQ(made->getSession(), nullptr);
    made->Release();
    rt_add_task(before);
}

// Each has its own names for them.
TEST_F(NativeSessions, HaveSharedObjects) {
    Counted<IKZISession> other;
    Counted<IKZIInstance> theirs;
    ASSERT_EQ(CreateKZISession(nullptr, text(compiledLibrary()).get(), session_pcode, nullptr, other.out()), 0);
    ASSERT_EQ(other->CreateInstance(text("n_account").get(), theirs.out()), 0);
    // Both sessions come from the same library and are alive together. The second must get the
    // same answer as the first, whatever the first has already done with its shared objects.
    for (IKZIInstance* each : {instance.get(), theirs.get()}) {
        Counted<IKZIValue> result;
        Counted<IKZIString> joined;
        ASSERT_EQ(each->InvokeByName(text("shared").get(), nullptr, 0, result.out(), nullptr, nullptr), 0);
        result->GetString(joined.out());
        EXPECT_EQ(read(joined), "ab");
    }
}

TEST_F(NativeSessions, HaveLibrariesAndOptions) {
    Counted<IKZISession> none, two;
    Counted<IKZIString> list;
    int32_t value = 0;
    // An empty list of libraries and a missing one are both refused, whereas the name of the
    // application may be missing.
    EXPECT_EQ(CreateKZISession(nullptr, text("").get(), session_pcode, nullptr, none.out()), KZRESULT_FAIL);
    EXPECT_EQ(CreateKZISession(nullptr, nullptr, session_pcode, nullptr, none.out()), KZRESULT_FAIL);
    obThis* started = nullptr;
    CreateKZIString(nullptr, list.out());   // no name: an empty application
    ASSERT_EQ(CreateKZISession(list.get(), text(compiledLibrary()).get(), session_pcode, nullptr, two.out()), 0);
    EXPECT_EQ(two->GetRuntime(&started), 0);
    const auto options = query<IKZISessionOptions>(session.get());
    // Options are kept as yes or no: 5 is stored and comes back as 1. Numbers outside the known
    // options, such as 7 and -1, are refused.
    EXPECT_EQ(options->SetOption(3, 5), 0);
    EXPECT_EQ(options->GetOption(3, &value), 0);
    EXPECT_EQ(value, 1);
    EXPECT_EQ(options->GetOption(7, &value), KZRESULT_FAIL);
    EXPECT_EQ(options->SetOption(-1, 1), KZRESULT_FAIL);

    obThis* runtime = nullptr;
    session->GetRuntime(&runtime);
    Counted<IKZISessionRuntime> wrapped;
    // This wraps a runtime that the fixture's session started. End succeeds without ending it,
    // which the list of libraries shows, as it can still be read afterwards.
    ASSERT_EQ(CreateKZISessionRuntime(runtime, wrapped.out()), 0);
    EXPECT_EQ(wrapped->End(), 0);   // it isn't its own
    EXPECT_EQ(query<IKZISession>(wrapped.get())->GetLibraryList(list.out()), 0);
    EXPECT_EQ(read(list), compiledLibrary());
}

TEST_F(NativeSessions, AnswerWhatSurroundsThem) {
    Counted<IKZIContext> surroundings;
    Counted<IKZIInstance> keywords;
    ASSERT_EQ(session->GetContext(surroundings.out()), 0);
    EXPECT_EQ(surroundings->GetContextService(session.get(), text("Keyword").get(), instance.get(), keywords.out()), 0);
    // An unknown name of a service is an error.
    EXPECT_EQ(surroundings->GetContextService(session.get(), text("nonsense").get(), instance.get(), keywords.out()),
              KZRESULT_FAIL);
}

// A program may keep everything beyond the end of the run time that it came from.
TEST_F(NativeSessions, EndBeforeTheirObjects) {
    Counted<IKZIValue> owner, next;
    Counted<IKZIArrayBounds> bounds;
    Counted<IKZIArrayBoundsList> dimensions;
    Counted<IKZIArray> array, copy;
    Counted<IKZIClassDef> type;
    Counted<IKZIVariableDef> variable;
    Counted<IKZIString> name;
    // One object of each kind is collected while the session runs. Everything below asks them
    // again after End, when the runtime behind them is gone.
    instance->GetPropertyByName(text("owner").get(), owner.out());
    ASSERT_EQ(instance->InvokeByName(text("make").get(), nullptr, 0, next.out(), nullptr, nullptr), 0);
    ASSERT_EQ(session->FindClassDefinition(text("n_account").get(), type.out()), 0);
    ASSERT_EQ(type->GetVariable(0, variable.out()), 0);
    // One dimension from 1 to 3, enough to have a real array whose Clone would need the runtime.
    CreateKZIArrayBounds(1, 3, session.get(), bounds.out());
    CreateKZIArrayBoundsList(dimensions.out());
    dimensions->Add(bounds.get());
    ASSERT_EQ(CreateKZIArray(dimensions.get(), kzi_string, session.get(), array.out()), 0);
    // Ends the runtime while the session object itself stays usable.
    ASSERT_EQ(query<IKZISessionRuntime>(session.get())->End(), 0);

    // Starts at 0, so the 1 below must have been written by the call. The value held a text before
    // End and is null after it.
    int32_t isNull = 0;
    EXPECT_EQ(owner->IsNull(&isNull), 0);
    EXPECT_EQ(isNull, 1);
    EXPECT_EQ(owner->SetString(text("x").get()), KZRESULT_FAIL);
    // Instances, arrays and definitions have to notice the end by themselves and answer with an
    // error instead of reaching into freed memory.
    EXPECT_EQ(instance->InvokeByName(text("make").get(), nullptr, 0, next.out(), nullptr, nullptr), KZRESULT_FAIL);
    EXPECT_EQ(instance->BeginCall(), KZRESULT_FAIL);
    EXPECT_EQ(array->Clone(copy.out()), KZRESULT_FAIL);
    // Definitions have several codes for failure, all of them below 0, so only the sign is looked
    // at.
    EXPECT_LT(variable->GetName(name.out()), 0);
    EXPECT_LT(type->GetName(name.out()), 0);
    Counted<IKZIScriptDefList> scripts;
    // Even with an error the caller gets a list, so a loop over it needs no check for null.
    EXPECT_EQ(type->GetScriptList(scripts.out()), definition_missing);
    EXPECT_TRUE(scripts);   // without items

    // Lets go of the instance of the ended runtime before a new one is made in its place.
    instance.out();
    EXPECT_EQ(session->CreateInstance(text("n_account").get(), instance.out()), 0);   // which starts it again
}

#ifndef KZ_SANITIZE   // which keeps what was freed
// Pages of this process.
size_t residentPages() {
    size_t whole = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> whole >> resident;
    return resident;
}

TEST_F(NativeSessions, LeaveNoMemoryBehind) {
    size_t before = 0;
    for (int i = 0; i < 2000; ++i) {
        Counted<IKZISession> one;
        Counted<IKZIInstance> made;
        CreateKZISession(nullptr, text(compiledLibrary()).get(), session_pcode, nullptr, one.out());
        ASSERT_EQ(one->CreateInstance(text("n_account").get(), made.out()), 0);
        // The first hundred rounds fill caches and pools that stay. Measuring only after them
        // leaves the growth of the 1899 rounds that follow.
        if (i == 100) before = residentPages();
    }
    // A leak of one page in each session would add 1899 pages. Fifty leave room for chance, and
    // less than one page for every 37 sessions.
    EXPECT_LT(residentPages(), before + 50);
}
#endif

// ---- descriptions

using NativeDefinitions = NativeSession;

TEST_F(NativeDefinitions, DescribeAClass) {
    Counted<IKZIClassDef> type, ancestor;
    ASSERT_EQ(CreateKZIClassDef(text("n_account").get(), text(compiledLibrary()).get(), type.out()), 0);
    Counted<IKZIString> name;
    EXPECT_EQ(type->GetAncestor(ancestor.out()), 0);
    EXPECT_EQ(ancestor->GetName(name.out()), 0);
    EXPECT_EQ(read(name), "nonvisualobject");

    void* same = nullptr;
    // AddRef tells the new count. If the queries below added references of their own, Release
    // would not come back to one less than this.
    const int32_t references = type->AddRef();
    // Descriptions answer queries the other way round from the other objects: 1 means found and 0
    // means not. The pointer is lent without a reference, so it must not be released.
    EXPECT_EQ(type->QueryInterface(IKZITypeDef::id, &same), 1);
    EXPECT_EQ(same, type.get());
    EXPECT_EQ(type->QueryInterface(IKZIScriptDef::id, &same), 0);
    EXPECT_EQ(type->Release(), references - 1);

    Counted<IKZIVariableDefList> variables;
    Counted<IKZIVariableDef> variable;
    std::string all;
    ASSERT_EQ(type->GetVariableList(variables.out()), 0);
    // First and Next return a negative code at the end of the list, which ends the loop. Codes
    // above 0 are no failure.
    for (int32_t found = variables->First(variable.out()); found >= 0; found = variables->Next(variable.out())) {
        int32_t isOurs = 0;
        Counted<IKZITypeDef> kind;
        Counted<IKZIString> kindName;
        variable->GetIsUserDefined(&isOurs);
        // The list also has variables that come from the system's own classes; those are left out
        // of the comparison.
        if (!isOurs) continue;
        ASSERT_EQ(variable->GetName(name.out()), 0);
        ASSERT_EQ(variable->GetTypeInfo(kind.out()), 0);
        ASSERT_GE(kind->GetName(kindName.out()), 0);
        all += read(kindName) + " " + read(name) + "\n";
        Counted<IKZIValue> initial;
        if (read(name) == "seal") {
            Counted<IKZIBlob> bytes;
            // Starts at 1, so the check fails if there is no blob at all, and passes only if an
            // empty one reports its length.
            uint32_t length = 1;
            EXPECT_EQ(variable->GetInitialValue(initial.out()), 0);
            EXPECT_EQ(initial->GetBlob(bytes.out()), 0);
            if (bytes) bytes->GetLength(&length);
            EXPECT_EQ(length, 0u);
        }
        if (read(name) != "owner") continue;
        EXPECT_EQ(variable->GetInitialValue(initial.out()), 0);
        // The name is overwritten by the initial value here, so this has to come after everything
        // that still compares the name.
        EXPECT_EQ(initial->GetString(name.out()), 0);
        EXPECT_EQ(read(name), "Anna");
    }
    // The order is that of the list, and a variable of a class type shows the name of its class.
    EXPECT_EQ(all, "long secret\nstring owner\ndecimal balance\nn_account next\nblob seal\n");

    // A place of 5 could not come from the call, so the joined text "0" proves both an empty name
    // and a place that was written.
    int32_t place = 5;   // nobody has attached a property
    EXPECT_EQ(type->GetPropertyName(0, name.out()), 0);
    EXPECT_EQ(read(name), "");
    EXPECT_EQ(type->FindProperty(&place, text("Label").get(), name.out()), 0);
    EXPECT_EQ(read(name) + std::to_string(place), "0");

    Counted<IKZIScriptDef> script;
    Counted<IKZIVariableDef> argument;
    Counted<IKZIValue> initial;
    // The array below holds bare pointers, so this string has to live until the search is done.
    const auto wanted = text("string");
    IKZIString* types[] = {wanted.get()};
    ASSERT_EQ(type->FindMatchingFunction(text("Count").get(), types, 1, script.out()), 0);
    ASSERT_TRUE(script);
    EXPECT_EQ(script->GetArgument(0, argument.out()), 0);
    type.out();   // the description of the argument keeps the libraries
    EXPECT_EQ(argument->GetName(name.out()), 0);
    EXPECT_EQ(read(name), "text");
    // Initial values are given for variables but not for arguments, which have a code of their own
    // for that.
    EXPECT_EQ(argument->GetInitialValue(initial.out()), definition_unsupported);
}

// What isn't there is 0, so that nobody goes on with what stood in the variable before.
TEST_F(NativeDefinitions, HaveNoBoundsBeyondTheirDimensions) {
    Counted<IKZIClassDef> type;
    Counted<IKZIVariableDef> variable;
    Counted<IKZIVarCardinalityDef> array;
    ASSERT_EQ(session->FindClassDefinition(text("n_account").get(), type.out()), 0);
    ASSERT_EQ(type->GetVariable(0, variable.out()), 0);
    ASSERT_EQ(variable->GetCardinality(array.out()), 0);
    // Both start at -1, so that a 0 afterwards was surely written by the failing calls.
    int32_t lower = -1, upper = -1;
    // The variable is no array. Asked directly it says that bounds don't apply; its cardinality
    // says that the dimension is missing.
    EXPECT_EQ(variable->GetBounds(1, &lower, &upper), definition_not_applicable);
    EXPECT_EQ(lower, 0);
    EXPECT_EQ(upper, 0);
    lower = upper = -1;
    EXPECT_EQ(array->GetLowerBoundAt(1, &lower), definition_missing);
    EXPECT_EQ(array->GetUpperBoundAt(0, &upper), definition_missing);
    EXPECT_EQ(lower, 0);
    EXPECT_EQ(upper, 0);
}

TEST_F(NativeDefinitions, FindTypesOfEveryKind) {
    Counted<IKZITypeDef> type;
    Counted<IKZIClassDef> asClass;
    Counted<IKZIScriptDef> function;
    int32_t category = -1, count = 0;
    EXPECT_EQ(session->FindTypeDefinition(text("long").get(), type.out()), 0);
    EXPECT_EQ(type->GetCategory(&category), 0);
    EXPECT_EQ(category, type_is_simple);
    ASSERT_EQ(session->FindTypeDefinition(text("alignment").get(), type.out()), 0);
    EXPECT_EQ(type->GetCategory(&category), 0);
    EXPECT_EQ(category, type_is_enumeration);
    void* items = nullptr;
    // The pointer is lent by the type and has no reference of its own, so the type must be kept
    // for as long as the items are used.
    ASSERT_EQ(type->QueryInterface(IKZIEnumDef::id, &items), 1);
    auto* const alignment = static_cast<IKZIEnumDef*>(items);
    EXPECT_EQ(alignment->GetItemCount(&count), 0);
    EXPECT_GT(count, 2);
    // Items count from 1, so these are the places just before the first and just behind the last.
    for (const int32_t index : {0, count + 1}) {
        int32_t value = -1;
        EXPECT_EQ(alignment->GetItemValue(index, &value), definition_missing);
        EXPECT_EQ(value, 0);
    }
    // A type is found as a class only if it is one: the same name was found as an enumeration
    // above.
    EXPECT_EQ(session->FindClassDefinition(text("alignment").get(), asClass.out()), definition_missing);
    EXPECT_EQ(session->FindScriptDefinition(text("nothing").get(), function.out()), definition_missing);
    EXPECT_EQ(CreateKZIClassDef(text("n_account").get(), nullptr, asClass.out()), KZRESULT_FAIL);
}

}   // namespace
