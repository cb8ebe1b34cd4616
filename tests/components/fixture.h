// Components as a server drives them: through the functions that it is given, with a stream in memory for each call.

#pragma once

#include <filesystem>
#include <map>
#include <memory>

#include "../compiler/fixture.h"
#include "appserver/client_library/memory_stream.h"
#include "appserver/client_library/stub_call.h"
#include "appserver/component/component.h"
#include "appserver/component/repository.h"
#include "foundation/memory/skzheap.h"
#include "objmgr/upper_layers.h"

// A call and its reply, which is read in the order in which it was written.
class Call {
public:
    // Arguments are taken by value, so a literal arrives as const char* and finds its own `write`
    // instead of the one for bool.
    template <class... Arguments>
    Call(CorvInstance* instance, const std::string& operation, int32_t code, Arguments... arguments)
        : stream_(open(instance, operation, code)) {
        (write(arguments), ...);
        // The stream is also the reply: the results are read from it afterwards.
        stream_->invoke(stream_.get());
        status = stream_->status;
        // `status` keeps the outcome for the test before the stream's own is reset, so that the
        // reply can be read after a failure too.
        stream_->status = corv_ok;   // an exception has members
    }

    // Only prepares the call: the caller writes the arguments and invokes the stream. The instance
    // is held as a bare pointer and must live until then.
    static std::unique_ptr<MemoryStream> open(CorvInstance* instance, const std::string& operation, int32_t code) {
        return std::make_unique<MemoryStream>(
            [instance, code](CorvStream& request, const char* name) {
                const CorvOperation called = {nullptr, name};
                instance->dispatch(instance, &request, &called, code);
            },
            operation);
    }

    int32_t number() {
        // Starts at -1, so that a read that stores nothing isn't taken for 0.
        int32_t value = -1;
        stream_->readLong(&value);
        return value;
    }
    std::string text() {
        corvane::ReceivedText read;
        // "none" tells a failed read from an empty text.
        return stream_->readString(read.out()) ? read.get() : "none";
    }
    std::string flags(int count) {
        std::string all;
        // Flags 0 and 1 become the characters '0' and '1'; a 9 at the start means that nothing was
        // read.
        for (uint8_t flag = 9; count--; all += static_cast<char>('0' + flag)) stream_->readBoolean(&flag);
        return all;
    }
    // Takes a byte if there is one, so it belongs after the other reads.
    bool isEmpty() {   // nothing is left to read
        uint8_t byte;
        return !stream_->readBoolean(&byte);
    }

    int32_t status;

private:
    // The C++ type of an argument chooses how it is sent: 3 goes as a long, false as a boolean and
    // "x" as a string.
    void write(int value) { stream_->writeLong(value); }
    void write(CorvObjectRef* value) { stream_->writeObjectRef(value); }
    void write(bool value) { stream_->writeBoolean(value); }
    void write(const char* value) { stream_->writeString(value); }

    std::unique_ptr<MemoryStream> stream_;
};

// What the server does with an instance, from the first to the last.
class Component {
public:
    explicit Component(CorvDefinition* definition) : instance_(definition->create(definition)) {
        EXPECT_TRUE(instance_);
    }
    // The source is left without an instance, so that its destructor doesn't destroy the same one
    // a second time.
    Component(Component&& other) noexcept : instance_(std::exchange(other.instance_, nullptr)) {}
    ~Component() {
        if (instance_) control("", component_destroy);
    }

    template <class... Arguments>
    Call call(const std::string& operation, Arguments... arguments) {
        return Call(instance_, operation, component_call, arguments...);
    }
    int32_t control(const char* name, int32_t code) { return send(name, code, {}); }
    // Sends the bytes as they are, without the typed writes of Call, so a test can send damaged
    // messages. Only the status is returned; the reply is dropped.
    int32_t send(const char* name, int32_t code, const std::string& message) {
        const CorvOperation operation = {nullptr, name};
        MemoryStream stream;
        stream.readable = message;
        instance_->dispatch(instance_, &stream, &operation, code);
        return stream.status;
    }
    std::unique_ptr<MemoryStream> open(const char* operation) {
        return Call::open(instance_, operation, component_call);
    }
    bool canReuse() { return Call(instance_, "$canreuse", component_can_reuse).flags(1) == "1"; }

private:
    CorvInstance* instance_;
};

class ComponentTest : public testing::Test {
protected:
    ComponentTest() {
        // The handle is kept because `log` looks up a function in this library.
        server_ = LoadLibraryA((platform::programFolder() + "in_place/libcvdispatch.dll").c_str());
        EXPECT_TRUE(server_);
        // Only the lookup is supplied. It is passed as a plain function and can't capture the
        // fixture, which is why `repository` is static.
        corvane::useRepository({[](const char* name, CorvProperty** out, uint32_t* count) -> int32_t {
                                    const auto known = repository.find(name);
                                    if (known == repository.end()) return E_FAIL;
                                    *count = 0;
                                    *out = static_cast<CorvProperty*>(KzHeap_malloc(
                                        static_cast<uint32_t>(known->second.size() * sizeof(CorvProperty)) + 1));
                                    // The properties are handed out as copies on the heap, so
                                    // later changes to `repository` don't reach a definition that
                                    // has read them.
                                    for (const auto& [key, value] : known->second)
                                        (*out)[(*count)++] = {copyOf(key), copyOf(value)};
                                    return S_OK;
                                },
                                nullptr, nullptr});
    }

    // The definition of Sales/Cart, whose class is `cart` of the application `shop`.
    CorvDefinition* define(const Compiled::Sources& classes, std::map<std::string, std::string> more = {}) {
        // Set before compiling, as `compile` copies its result to this path.
        library = folder_.path() + "/shop.kzl";
        compile(classes);
        // insert leaves keys that are there already, so what a test passes wins over the defaults:
        // {"class", ""} stays empty.
        more.insert({{"appname", "shop"}, {"class", "cart"}, {"librarylist", library}});
        // The map is static and would otherwise keep the properties of an earlier definition or
        // test.
        repository.clear();
        for (const auto& [name, value] : more) set(name, value);
        const CorvComponentName name = {nullptr, "Sales/Cart"};
        return new_CorvComponent(&name);
    }
    static void set(const std::string& name, const std::string& value) {
        repository["Sales/Cart"]["com.talvex.corvane.component.kz." + name] = value;
    }
    // `members` has to contain the `end type` of the class.
    Component make(const std::string& members) {
        return Component(define({{"cart.sru", "global type cart from NonVisualObject\n" + members}}));
    }
    // Adds the application object itself, so tests pass only their own classes. Called again, it
    // replaces the library at the same path, and definitions that name the path needn't change.
    void compile(Compiled::Sources classes) {
        classes.emplace_back("shop.sra", "global type shop from Application\nend type\n");
        Application application(classes);
        EXPECT_EQ(application.messages, "");
        application.copyTo(library);
    }
    // What was added to it since the last time.
    std::string log() {
        const std::string all = reinterpret_cast<const char* (*)()>(GetProcAddress(server_, "logOfServer"))();
        // exchange returns the old length and stores the new one: if 100 characters were read
        // before and there are 130 now, the last 30 are returned.
        return all.substr(std::exchange(logged_, all.size()));
    }

    static inline std::map<std::string, std::map<std::string, std::string>> repository;
    std::string library;

private:
    struct Application : Compiled {
        using Compiled::Compiled;
        void copyTo(const std::string& file) {
            std::filesystem::copy_file(library(), file, std::filesystem::copy_options::overwrite_existing);
        }
    };
    static char* copyOf(const std::string& text) {
        // One more byte for the closing zero, which memcpy takes along.
        auto* copy = static_cast<char*>(KzHeap_malloc(static_cast<uint32_t>(text.size()) + 1));
        std::memcpy(copy, text.c_str(), text.size() + 1);
        return copy;
    }

    testing_platform::TemporaryFolder folder_;
    HMODULE server_;
    size_t logged_ = 0;
};
