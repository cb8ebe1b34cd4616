// Calls between C++ and scripts, beside those between C and Lua.
//
//   a program calls a function of a script with a number, and reads the number that it returns; the same with a text
//   a script calls a function of a module in a loop; the time of the same loop without the call is taken off
//   a script calls a method of an object by its name, in such a loop; in Lua the object is a userdata
//   a program calls a function of a script through IDispatch, beside the first way

#include <lua.hpp>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>

#include "bench/measure.h"
#include "velmorandine/automation_objects.h"
#include "velmorandine/native.h"

namespace {

// Both the number of calls in a round and the value that every counting function must reach, since
// each call adds one.
constexpr int32_t calls = 200'000;
constexpr int rounds = 15;

constexpr const char* application = "global type calls from Application\nend type\n";
// Outside, Driven and Alone have the same loop. Alone adds the one itself, and its time is later
// taken from those of the other two. Driven returns -1 if it gets no object, which the check for
// 200,000 in main then rejects.
constexpr const char* script = R"(global type n_calls from NonVisualObject
end type
external prototypes
   function long next (long n) native "bench_native.so"
end prototypes
public function long Step (long n)
   return n + 1
end function
public function string Same (readonly string text)
   return text
end function
public function long Outside (long times)
   long i, n
   for i = 1 to times
      n = next(n)
   end for
   return n
end function
public function long Driven (long times)
   OleObject counter
   long i, n
   counter = create OleObject
   if counter.NewObject("{00000001-0000-0000-0000-000000000000}") <> 0 then return -1
   for i = 1 to times
      n = counter.Next(n)
   end for
   return n
end function
public function long Alone (long times)
   long i, n
   for i = 1 to times
      n = n + 1
   end for
   return n
end function
)";
// The counterparts of the script above, function for function. The names following and counter are
// globals that are looked up while the loops run, so main sets them before it calls anything here.
constexpr const char* lua_script = R"(
function step(n) return n + 1 end
function same(text) return text end
function outside(times) local n = 0 for i = 1, times do n = following(n) end return n end
function driven(times) local n = 0 for i = 1, times do n = counter:next(n) end return n end
function alone(times) local n = 0 for i = 1, times do n = n + 1 end return n end
)";

// The argument is at index 1 of the Lua stack; the returned 1 is the number of results, not a
// value.
int following(lua_State* lua) {
    lua_pushinteger(lua, lua_tointeger(lua, 1) + 1);
    return 1;
}

// One C++ method serves both sides: scripts reach it by the name Next through automation, and Lua
// through nextOfCounter. What differs between the times is thus the way to the method and not its
// work.
class Counter final : public automation::Automated<Counter> {
public:
    int32_t next(int32_t number) { return number + 1; }
    static std::span<const automation::Member> members() {
        // Static, because the returned span only points to the array and has to stay valid after
        // the return.
        static constexpr automation::Member all[] = {automation::method<&Counter::next>("Next")};
        return all;
    }
};

int nextOfCounter(lua_State* lua) {
    // Raises a Lua error unless the first argument is a userdata with the metatable named
    // "counter", so this check is a part of each measured call.
    auto* counter = static_cast<Counter*>(luaL_checkudata(lua, 1, "counter"));
    lua_pushinteger(lua, counter->next(static_cast<int32_t>(luaL_checkinteger(lua, 2))));
    return 1;
}

// Makes the counter known to both sides. The class id registered here is the one that Driven in
// the script passes to NewObject as text, so the two have to change together.
void makeCounters(lua_State* lua) {
    // Static, as the registration keeps being used after this function has returned.
    static automation::Factory<Counter> factory;
    uint32_t number;
    CoRegisterClassObject({1, 0, 0, {}}, &factory, &number);

    // The object is built within memory that belongs to Lua. The userdata stays at the bottom of
    // the stack while its metatable is made above it.
    new (lua_newuserdatauv(lua, sizeof(Counter), 0)) Counter;
    luaL_newmetatable(lua, "counter");
    // The metatable becomes its own __index, so that counter:next finds the function stored in it.
    lua_pushvalue(lua, -1);
    lua_setfield(lua, -2, "__index");
    lua_pushcfunction(lua, nextOfCounter);
    lua_setfield(lua, -2, "next");
    // Takes the metatable off the stack, which leaves the userdata on top for lua_setglobal; after
    // that the stack is as it was before.
    lua_setmetatable(lua, -2);
    lua_setglobal(lua, "counter");
}

IKZIString* text(const std::string& characters) {   // these stay until the end
    IKZIString* made = nullptr;
    CreateKZIString(characters.c_str(), &made);
    return made;
}

[[noreturn]] void fail(const char* what) {
    std::fprintf(stderr, "%s\n", what);
    std::exit(EXIT_FAILURE);
}

// The program's side of the calls into a script. The values and arguments are made once and used
// again for every call: a call sets the value, and the argument made around it passes it on.
// Creating them is therefore no part of the times.
class Script {
public:
    explicit Script(const std::string& library) {
        // The order matters: the instance and the values need the session, and an argument needs
        // its value. The first failure ends the chain, so nothing after it works with a null
        // pointer.
        if (CreateKZISession(nullptr, text(library), session_pcode, nullptr, &session_) < 0 ||
            session_->CreateInstance(text("n_calls"), &instance_) < 0 ||
            CreateKZIValue(kzi_long, session_, &value_) < 0 ||
            CreateKZIArgument(value_, argument_readonly, &argument_) < 0 ||
            CreateKZIValue(kzi_string, session_, &text_) < 0 ||
            CreateKZIArgument(text_, argument_readonly, &textArgument_) < 0)
            fail("The application can't be started.");
    }
    // Gives the number that stands for a function. main asks for it once, before the timing, so
    // the measured calls involve no search by name.
    int32_t member(const char* name) {
        IKZIString* wanted = text(name);
        int32_t number = 0;
        if (instance_->GetIdsOfNames(&wanted, 1, &number) < 0) fail(name);
        return number;
    }
    // The parameter is used again for the result. InvokeById hands over a new result value, which
    // is released here, so its making and its release count in the time of a call.
    int32_t call(int32_t function, int32_t number) {
        IKZIValue* result = nullptr;
        value_->SetLong(number);
        if (instance_->InvokeById(function, &argument_, 1, &result, nullptr, nullptr) < 0) fail("A call has failed.");
        result->GetLong(&number);
        result->Release();
        return number;
    }

    size_t call(int32_t function, IKZIString* given) {   // the length of what it returns
        IKZIValue* result = nullptr;
        IKZIString* returned = nullptr;
        const char* characters = nullptr;
        text_->SetString(given);
        if (instance_->InvokeById(function, &textArgument_, 1, &result, nullptr, nullptr) < 0 ||
            result->GetString(&returned) < 0 || returned->GetText(&characters) < 0)
            fail("A call has failed.");
        // Measured while the string is still held, as the characters may go with it.
        const size_t length = std::strlen(characters);
        returned->Release();
        result->Release();
        return length;
    }

private:
    IKZISession* session_ = nullptr;
    IKZIInstance* instance_ = nullptr;
    IKZIValue* value_ = nullptr;
    IKZIArgument* argument_ = nullptr;
    IKZIValue* text_ = nullptr;
    IKZIArgument* textArgument_ = nullptr;
};

// The same function, as a program sees it that knows nothing of the run time.
class Driven {
public:
    explicit Driven(const std::string& library) {
        const automation::Object velmorandine = automation::Object::create("Velmorandine.Application");
        // Set before CreateObject, so that n_calls can be found in the library.
        velmorandine.set("LibraryList", library);
        object_ = velmorandine.call("CreateObject", "n_calls").as<automation::Object>();
        // The name is resolved once and its number kept, so step measures Invoke alone, as Script
        // does with InvokeById.
        const char16_t* name = u"Step";
        if (!object_ || object_.get()->GetIDsOfNames(IID_NULL, &name, 1, LOCALE_NEUTRAL, &step_) < 0)
            fail("The object can't be driven.");
    }
    int32_t step(int32_t number) {
        VARIANT argument = {}, result;
        argument.type = VT_I4;
        argument.int32 = number;
        // One argument by position and none by name.
        DISPPARAMS arguments = {&argument, nullptr, 1, 0};
        if (object_.get()->Invoke(step_, IID_NULL, LOCALE_NEUTRAL, DISPATCH_METHOD, &arguments, &result, nullptr,
                                  nullptr) < 0)
            fail("A call has failed.");
        return result.int32;
    }

private:
    automation::Object object_;
    DISPID step_ = 0;
};

// lua_pcall takes the function and its argument off the stack and leaves one result, or the
// message if it fails. Popping that keeps the stack level; without it 200,000 calls would pile up
// their results.
int32_t call(lua_State* lua, const char* function, int32_t number) {
    lua_getglobal(lua, function);
    lua_pushinteger(lua, number);
    if (lua_pcall(lua, 1, 1, 0) != LUA_OK) fail(lua_tostring(lua, -1));
    const auto result = static_cast<int32_t>(lua_tointeger(lua, -1));
    lua_pop(lua, 1);
    return result;
}

size_t call(lua_State* lua, const char* function, const char* given) {
    lua_getglobal(lua, function);
    lua_pushstring(lua, given);
    if (lua_pcall(lua, 1, 1, 0) != LUA_OK) fail(lua_tostring(lua, -1));
    // The length is read before the pop, since Lua may collect a string that is no longer on the
    // stack.
    const size_t length = std::strlen(lua_tostring(lua, -1));
    lua_pop(lua, 1);
    return length;
}

// The last column is ours divided by the rival's time, so below 1 ours is the faster one.
void print(const char* what, double ours, double rival, const char* beside = "in Lua") {
    std::printf("%-42s %7.1f ns %7.1f ns %-14s %5.2f\n", what, ours, rival, beside, ours / rival);
}

}   // namespace

int main() {
    // The link leads to this program itself, so kz is found in the same folder, whatever the
    // current directory is.
    const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const auto folder = std::filesystem::temp_directory_path() / "velmorandine_calls";
    std::filesystem::create_directories(folder / "calls");
    // The stream is a temporary that closes at the end of the statement, so both sources are
    // completely written before the build reads them.
    std::ofstream(folder / "calls/calls.sra") << application;
    std::ofstream(folder / "calls/n_calls.sru") << script;
    const std::string build = (programs / "kz").string() + " build " + (folder / "calls").string() + " -o " +
                              (folder / "built/calls").string() + " >/dev/null";
    if (std::system(build.c_str()) != 0) fail("The application can't be built.");

    Script ours((folder / "built/calls.kzd").string());
    lua_State* lua = luaL_newstate();
    lua_register(lua, "following", following);
    makeCounters(lua);
    if (luaL_dostring(lua, lua_script) != LUA_OK) fail(lua_tostring(lua, -1));

    const int32_t step = ours.member("step"), outside = ours.member("outside"), alone = ours.member("alone"),
                  driven = ours.member("driven");
    // Each call gets the result of the one before: 0 gives 1, 1 gives 2, and so on up to 200,000.
    // A lost or wrong call therefore shows in the final number, and no result goes unused.
    const Compared called = compareInTurns(
        rounds, calls,
        [&] {
            int32_t number = 0;
            for (int32_t i = 0; i < calls; ++i) number = ours.call(step, number);
            if (number != calls) fail("A script has counted wrongly.");
        },
        [&] {
            int32_t number = 0;
            for (int32_t i = 0; i < calls; ++i) number = call(lua, "step", number);
            if (number != calls) fail("Lua has counted wrongly.");
        });
    print("a program calls a script", called.ours, called.rival);

    constexpr const char* sentence = "a text of some length";
    const int32_t same = ours.member("same");
    IKZIString* const given = text(sentence);
    // Adds up the lengths that come back: 21 characters by 200,000 calls must make 4,200,000. Only
    // the length is checked, not the characters.
    const auto repeated = [](const auto& one) {
        size_t length = 0;
        for (int32_t i = 0; i < calls; ++i) length += one();
        if (length != calls * std::strlen(sentence)) fail("A text has changed on its way.");
    };
    const Compared withText = compareInTurns(
        rounds, calls, [&] { repeated([&] { return ours.call(same, given); }); },
        [&] { repeated([&] { return call(lua, "same", sentence); }); });
    print("the same with a text", withText.ours, withText.rival);

    // The program makes a single call, and the script does the 200,000 turns within it. Divided by
    // the turns, the cost of that one call almost vanishes.
    const auto loops = [&](int32_t function, const char* rival) {
        return compareInTurns(
            rounds, calls,
            [&] {
                if (ours.call(function, calls) != calls) fail("A script has counted wrongly.");
            },
            [&] {
                if (call(lua, rival, calls) != calls) fail("Lua has counted wrongly.");
            });
    };
    const Compared with = loops(outside, "outside"), without = loops(alone, "alone");
    // If a turn takes 30 ns with the call and 5 ns without, 25 ns are printed. The ratio is also
    // that of the differences, not of the whole loops.
    print("a script calls a function of a module", with.ours - without.ours, with.rival - without.rival);
    const Compared byName = loops(driven, "driven");
    print("a script calls a method of an object", byName.ours - without.ours, byName.rival - without.rival);

    Driven driver((folder / "built/calls.kzd").string());
    const auto counted = [](const auto& next) {
        int32_t number = 0;
        for (int32_t i = 0; i < calls; ++i) number = next(number);
        if (number != calls) fail("A script has counted wrongly.");
    };
    // The rival here is InvokeById on the same function and not Lua, so the ratio shows what the
    // way through IDispatch costs beside it.
    const Compared throughDispatch = compareInTurns(
        rounds, calls, [&] { counted([&](int32_t number) { return driver.step(number); }); },
        [&] { counted([&](int32_t number) { return ours.call(step, number); }); });
    print("a program drives a script", throughDispatch.ours, throughDispatch.rival, "by InvokeById");
    lua_close(lua);
    std::filesystem::remove_all(folder);
}
