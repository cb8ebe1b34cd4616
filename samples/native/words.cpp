// A module for scripts: takes a text apart and tells an object of each word. `words/` has an application that uses it.
//
//    g++ -std=c++20 -shared -fPIC -I include samples/native/words.cpp build/release/bin/rari80.dll -o samples/native/words/words.so
//    build/release/bin/kz run samples/native/words

#include <cctype>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "velmorandine/modules.h"
#include "velmorandine/native.h"

namespace {

// Objects of the run time, which are released in any event.
struct Release {
    // unique_ptr calls this only for a pointer that isn't null, so object needs no test.
    void operator()(KZIObject* object) const { object->Release(); }
};
template <class Interface>
using Held = std::unique_ptr<Interface, Release>;

// Takes over made at once, so that a later exception still releases it. A null pointer counts as a
// failure even if result doesn't.
template <class Interface>
Held<Interface> checked(int32_t result, Interface* made) {
    if (result < 0 || !made) throw std::runtime_error("The run time has no memory left.");
    return Held<Interface>(made);
}

Held<IKZIString> text(const std::string& characters) {
    IKZIString* made = nullptr;
    const int32_t result = CreateKZIString(characters.c_str(), &made);
    return checked(result, made);
}

// A word starts at a character that follows a blank or the start of the line: "  ab c " gives "ab"
// and "c", and a line of blanks gives nothing.
std::vector<std::string> wordsOf(const std::string& line) {
    std::vector<std::string> words;
    bool isWithin = false;
    for (const char character : line) {
        // isspace is undefined for most negative numbers, which char may hold for letters outside
        // ASCII.
        const bool isBlank = std::isspace(static_cast<unsigned char>(character));
        if (!isBlank && !isWithin) words.emplace_back();
        if (!isBlank) words.back() += character;
        isWithin = !isBlank;
    }
    return words;
}

// Calls `Found` of a script's object.
class Listener {
public:
    Listener(obThis* session, ob_obinst* object) {
        IKZISessionRuntime* runtime = nullptr;
        int32_t result = CreateKZISessionRuntime(session, &runtime);
        // The runtime object serves only to ask for the session and is released at the end of the
        // constructor.
        const auto held = checked(result, runtime);
        void* found = nullptr;
        result = runtime->QueryInterface(IKZISession::id, &found);
        session_ = checked(result, static_cast<IKZISession*>(found));
        IKZIInstance* instance = nullptr;
        result = CreateKZIInstanceByID(object, session_.get(), &instance);
        object_ = checked(result, instance);
    }

    // Wraps the word as a value and the value as a read-only argument, then calls the script with
    // that one argument. The holders release both, also when the call fails and this throws.
    void tell(const std::string& word) {
        IKZIValue* value = nullptr;
        int32_t result = CreateKZIValue(kzi_string, session_.get(), &value);
        const auto heldValue = checked(result, value);
        value->SetString(text(word).get());
        IKZIArgument* argument = nullptr;
        result = CreateKZIArgument(value, argument_readonly, &argument);
        const auto heldArgument = checked(result, argument);
        if (object_->InvokeByName(text("found").get(), &argument, 1, nullptr, nullptr, nullptr) < 0)
            throw std::runtime_error("The listener doesn't take the word '" + word + "'.");
    }

private:
    // Declared before object_ and so released after it, since object_ was made with this session.
    Held<IKZISession> session_;
    Held<IKZIInstance> object_;
};

}   // namespace

// function long split (readonly string line, ref string words[], NonVisualObject listener)
KZ_API int32_t split(obThis* session, int32_t) {
    // Used twice: first for the line, then, from ot_get_obinstarg on, for the listener.
    int32_t isNull = 0;
    const auto* line = static_cast<const char*>(ot_get_valptr_arg(session, &isNull));
    if (isNull) throw std::runtime_error("There is no text to split.");
    const OB_DATA_NODE* variable = ot_get_next_lvalue_arg(session, nullptr);
    ob_obinst* object = nullptr;
    ot_get_obinstarg(session, &object, &isNull);

    const std::vector<std::string> words = wordsOf(line);
    ob_narray* array = ot_array_create_unbounded(session, {no_group, type_string}, 0);
    if (!array) throw std::bad_alloc();
    for (uint32_t i = 0; i < words.size(); ++i) {
        OB_DATA_NODE* item = ot_array_index(session, array, i);
        rtDataFree(session, item);
        // The array needs a copy of the text, because words and its strings end with this
        // function.
        item->set(nearAddress(ob_dup_string(session, words[i].c_str())), pointer_flags, type_string);
    }
    ot_assign_ref_array(session, variable->reference, array, 0, type_string);   // belongs to the variable now

    // The listener may be left out. The array is already assigned by now, so a listener that
    // throws doesn't take it back.
    if (!isNull && object) {
        Listener listener(session, object);
        for (const std::string& word : words) listener.tell(word);
    }
    OB_DATA_NODE count;
    count.set(static_cast<uint32_t>(words.size()), long_flags, type_long);
    ot_set_return_val(session, &count);
    return 1;
}
