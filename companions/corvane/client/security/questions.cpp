/*
 * Puts questions to a component in a loaded module and turns its answers into plain values. One
 * component is kept for all connections, and it is made anew when the setting names another. Each
 * question takes its own share of it, so a component that is replaced meanwhile lives until its
 * last question has ended. Loading, asking and ending it happen outside the mutex. Without an
 * answer there is no label, no PIN and no trust.
 */
#include "questions.h"

#include <cstring>
#include <map>
#include <mutex>

#include "../references.h"
#include "appserver/client_library/memory_stream.h"
#include "appserver/security/callback_component.h"
#include "platform/module.h"
#include "replies.h"
#include "settings.h"

namespace security {

namespace {

class Component {
public:
    // For "module/package/component" this loads "module" and calls its function
    // "_sk_package_component", which registers the handlers. When a step fails, `handlers_` stays
    // empty and every `ask` returns false. An empty setting thus gives a component that answers
    // nothing.
    explicit Component(const std::string& text) : text_(text) {
        const size_t slash = text.find('/');
        if (slash == text.npos) return;
        std::string entry = "_sk_" + text.substr(slash + 1);
        for (char& c : entry)
            if (c == '/') c = '_';
        const HMODULE module = LoadLibraryA(text.substr(0, slash).c_str());
        const auto introduce =
            module ? reinterpret_cast<CorvCallbackSkeleton*>(GetProcAddress(module, entry.c_str())) : nullptr;
        if (!introduce) return;
        // The function pointer can't carry a capture, so the callback finds the map through the
        // registration that it gets back, cast to the derived type.
        Registration registration{{{},
                                   [](CorvCallbackRegistration* its, const char* operation, CorvCallbackHandler* call) {
                                       static_cast<Registration*>(its)->handlers[operation] = call;
                                   }},
                                  {}};
        introduce(&registration);
        handlers_ = std::move(registration.handlers);
        MemoryStream request;
        if (const auto create = handlers_.find("_create"); create != handlers_.end())
            create->second(&request, &servant_);
    }
    ~Component() {
        MemoryStream request;
        if (const auto destroy = handlers_.find("_destroy"); destroy != handlers_.end() && servant_)
            destroy->second(&request, servant_);
    }
    // This rules out copies as well; two owners would destroy the same servant twice.
    Component& operator=(Component&&) = delete;

    const std::string& text() const { return text_; }

    // False when there is no answer, for whatever reason.
    template <class Write, class Read>
    bool ask(const char* operation, const std::shared_ptr<LocalObject>& sessionInfo, Write write, Read read) const {
        const auto handler = handlers_.find(operation);
        if (handler == handlers_.end()) return false;
        MemoryStream question([&](CorvStream& request, const char*) { handler->second(&request, servant_); },
                              operation);
        // The session info always goes first, then whatever `write` adds. A handler must read them
        // in that order.
        question.copyReference = references::copy;
        CorvObjectRef* reference = references::make(sessionInfo);
        question.writeObjectRef(reference);
        delete_CorvObjectRef(reference);
        write(question);
        question.invoke(&question);
        if (question.isOk()) read(question);
        return question.isOk();
    }

private:
    struct Registration : CorvCallbackRegistration {
        std::map<std::string, CorvCallbackHandler*> handlers;
    };

    std::string text_;
    std::map<std::string, CorvCallbackHandler*> handlers_;
    void* servant_ = nullptr;
};

std::mutex guard;   // of the next; never held while the component runs
std::shared_ptr<Component>& answering() {
    static auto* made = new std::shared_ptr<Component>;   // it stays until the very end
    return *made;
}

// Two threads may both find nothing fitting and each make a component. The one stored last stays;
// the other still answers the question it was made for and ends after that.
std::shared_ptr<Component> componentNow() {
    const std::string wanted = valueOf(Setting::callback_component);
    {
        std::lock_guard lock(guard);
        if (answering() && answering()->text() == wanted) return answering();
    }
    const auto made = std::make_shared<Component>(wanted);
    // Declared before the lock, and so destroyed after it: the old component's "_destroy" may run
    // here, and must not run while `guard` is held.
    auto replaced = made;   // ends when the lock is free again
    std::lock_guard lock(guard);
    replaced.swap(answering());
    return made;
}

}   // namespace

void dismissComponent() {
    // Here, too, the order of these two lines lets the component end after the lock is released.
    // The next question makes a new one.
    std::shared_ptr<Component> dismissed;
    std::lock_guard lock(guard);
    dismissed.swap(answering());
}

std::string Questions::chooseCertificate(const std::vector<std::string>& labels) const {
    std::string chosen;
    componentNow()->ask(
        "getCertificateLabel", sessionInfo_,
        [&](CorvStream& question) {
            question.writeUnsignedLong(static_cast<uint32_t>(labels.size()));
            for (const std::string& label : labels) question.writeString(label.c_str());
        },
        [&](CorvStream& answer) { chosen = takeText(answer); });
    return chosen;
}

int Questions::pin(bool wasWrong, char* out, int size) const {
    uint32_t length = 0;
    componentNow()->ask(
        "getPin", sessionInfo_, [&](CorvStream& question) { question.writeBoolean(wasWrong); },
        [&](CorvStream& answer) {
            uint8_t* pin = nullptr;
            if (!answer.readOctets(&pin, &length)) return;
            // A PIN that doesn't fit counts as none and is not cut short. With a size of 8, a
            // length of 8 is copied and 9 becomes 0; no terminator is added.
            if (length > static_cast<uint32_t>(size)) length = 0;
            std::memcpy(out, pin, length);
            // Wiped by the size of its memory, because `length` may just have become 0.
            explicit_bzero(pin, CorvMemory_size(pin));
            CorvMemory__free(pin, 1);
        });
    return static_cast<int>(length);
}

bool Questions::trusts(Doubt doubt) const {
    // Zero is a refusal, so a question without an answer refuses.
    int32_t decision = 0;
    componentNow()->ask(
        "trustVerify", sessionInfo_, [&](CorvStream& question) { question.writeLong(doubt); },
        [&](CorvStream& answer) { answer.readLong(&decision); });
    return decision == trusted;
}

}   // namespace security
