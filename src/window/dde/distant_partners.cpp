// What a conversation between processes goes through:
//
//   client   ─post→   hidden window   ─line→   hidden window   ─post→   server
//
// and the same way back. Over the line go the number of the message, a status, an item and a text. Atoms and blocks mean something within
// one process only, so each hidden window keeps those of its own side until the answer comes, and then does with them what a partner
// within the process would.
//
// Each hidden window has a thread, which lasts as long as the conversation. Nobody who asks another process is kept from being
// asked: the asking thread serves its own windows meanwhile (`SendMessageTimeoutA`), and a question from outside goes to
// windows of this process only.

#include "window/dde/distant_partners.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "platform/clock.h"
#include "platform/neighbours.h"
#include "platform/thread.h"
#include "platform/within_memory.h"
#include "toolkit/message.h"
#include "window/dde/links.h"
#include "window/dde/messages.h"
#include "window/dde/search.h"

namespace dde {

namespace {

using platform::Neighbour;

constexpr char class_name[] = "Distant partner";
constexpr uint32_t longest_question = 10'000, longest_farewell = 10'000, look_around = 60'000;   // milliseconds

struct Message {
    uint32_t number = 0, status = 0;   // flags of data, or whether an acknowledgement accepts
    std::string item, text;            // of a search: the application and the topic
};

std::string packed(const Message& message) {
    const uint32_t head[] = {message.number, message.status, static_cast<uint32_t>(message.item.size())};
    return std::string(reinterpret_cast<const char*>(head), sizeof head) + message.item + message.text;
}

std::optional<Message> next(Neighbour& line) {
    const std::optional<std::string> bytes = line.receive();
    if (!bytes) return {};
    uint32_t head[3] = {};
    std::memcpy(head, bytes->data(), std::min(sizeof head, bytes->size()));
    const std::string rest = bytes->size() > sizeof head ? bytes->substr(sizeof head) : "";
    const size_t length = std::min<size_t>(head[2], rest.size());
    return Message{head[0], head[1], rest.substr(0, length), rest.substr(length)};
}

// Its answer comes back with it, since a partner may be sent another command before it has answered the first one.
std::string nameOfCommand(HGLOBAL block) {
    return "command " + std::to_string(block);
}

class Partner {
public:
    Partner();
    ~Partner() {
        if (window_) DestroyWindow(window_);
    }
    Partner& operator=(Partner&&) = delete;

    HWND window() const { return window_; }
    // Both go on as long as the conversation lasts that they begin. The first sets the event once the window waits for a client's
    // search, the second looks for a server in this process.
    void askFor(HANDLE isReady, uint32_t milliseconds);
    void answer(Neighbour& caller);

private:
    struct Pending {   // waits for an acknowledgement, or for data
        uint32_t number;
        uint16_t atom;
        HGLOBAL block;
    };
    using List = std::vector<Pending>;

    static intptr_t procedure(HWND window, uint32_t number, uintptr_t word, intptr_t value);
    void takeSearch(HWND client, const std::string& application, const std::string& topic);
    bool findServer(const std::string& question, uint32_t limit);
    void talk();
    void takeFromWindow(uint32_t number, intptr_t value);
    void takeFromLine(const Message& message);
    void sendData(uint32_t number, intptr_t value);
    void sendAnswer(intptr_t value);
    void postData(const Message& message);
    void postAnswer(const Message& message);
    void send(const Message& message) { isOver_ |= !line_->send(packed(message)); }
    static std::optional<Pending> take(List& list, const std::function<bool(const Pending&)>& isIt);

    HWND window_ = 0;
    HWND near_ = 0;                     // the partner in this process
    std::string application_, topic_;   // which it uses; empty when it serves
    Neighbour* line_ = nullptr;         // to the other one
    std::unique_ptr<Neighbour> called_;
    List fromNear_, fromLine_;
    uint32_t timeToAsk_ = 0;   // 0: it waits for no search, or no more
    bool hasSaidEnd_ = false, hasHeardEnd_ = false, isOver_ = false;
};

thread_local Partner* own_partner;

Partner::Partner() {
    own_partner = this;
    const WNDCLASSA windowClass{class_name, procedure};
    RegisterClassA(&windowClass);   // the first one does
    window_ = CreateWindowA(class_name, "", 0, nullptr);
}

intptr_t Partner::procedure(HWND window, uint32_t number, uintptr_t word, intptr_t value) {
    if (number < WM_DDE_INITIATE || number > WM_DDE_EXECUTE) return DefWindowProcA(window, number, word, value);
    return withinMemory(0, [&] {
        Partner& partner = *own_partner;
        const auto from = static_cast<HWND>(word);
        const uint16_t first = platform::lowHalf(value), second = platform::highHalf(value);
        if (number == WM_DDE_INITIATE) {
            partner.takeSearch(from, nameOf(first).value_or(""), nameOf(second).value_or(""));
        } else if (number == WM_DDE_ACK && !partner.near_) {   // of a search, which `answer` began
            partner.near_ = from;
            GlobalDeleteAtom(first);
            GlobalDeleteAtom(second);
        } else if (from == partner.near_ && partner.line_) {
            partner.takeFromWindow(number, value);
        }
        return 0;
    });
}

// ---- finding each other

void Partner::askFor(HANDLE isReady, uint32_t milliseconds) {
    timeToAsk_ = milliseconds;
    SetEvent(isReady);
    MSG message;
    while (timeToAsk_ && MsgWaitForMultipleObjects(0, nullptr, milliseconds) != WAIT_TIMEOUT)
        while (PeekMessageA(&message, 0, 0, 0, PM_REMOVE)) DispatchMessageA(&message);
    if (line_) talk();
}

bool Partner::findServer(const std::string& question, uint32_t limit) {
    const uint32_t start = GetTickCount();
    std::vector<std::unique_ptr<Neighbour>> asked = platform::callNeighbours();
    std::erase_if(asked, [&](const auto& each) { return !each->send(question); });
    while (!asked.empty() && !called_) {
        std::vector<HANDLE> arrivals;
        for (const auto& each : asked) arrivals.push_back(each->arrival());
        arrivals.resize(std::min<size_t>(arrivals.size(), 64));   // the others come when some of these have answered
        const uint32_t passed = std::min(GetTickCount() - start, limit);
        const uint32_t ended =
            WaitForMultipleObjects(static_cast<uint32_t>(arrivals.size()), arrivals.data(), limit - passed);
        if (ended >= arrivals.size()) break;
        if (next(*asked[ended])) called_ = std::move(asked[ended]);
        std::erase_if(asked, [](const auto& each) { return !each || each->hasGone(); });
    }
    return called_ != nullptr;
}

// A client that searches for what it uses already goes on with this conversation.
void Partner::takeSearch(HWND client, const std::string& application, const std::string& topic) {
    const uint32_t limit = std::exchange(timeToAsk_, 0);
    if (limit) {
        if (!findServer(packed({WM_DDE_INITIATE, 0, application, topic}), limit)) {
            DestroyWindow(std::exchange(window_, 0));   // before the client goes on
            return;
        }
        line_ = called_.get();
        near_ = client;
        application_ = application;
        topic_ = topic;
    } else if (client != near_ || application_.empty() || hasSaidEnd_ || !isSameName(application, application_) ||
               !isSameName(topic, topic_)) {
        return;
    }
    noteConversation(client, !limit);
    intptr_t unused;
    const uint32_t names = platform::halves(GlobalAddAtomA(application.c_str()), GlobalAddAtomA(topic.c_str()));
    if (!SendMessageTimeoutA(client, WM_DDE_ACK, window_, names, limit ? limit : longest_question, &unused))
        isOver_ = true;
}

void Partner::answer(Neighbour& caller) {
    const uint32_t start = GetTickCount();
    const auto left = [&] { return longest_question - std::min(GetTickCount() - start, longest_question); };
    std::optional<Message> question;
    while (!question && !caller.hasGone() && WaitForSingleObject(caller.arrival(), left()) == WAIT_OBJECT_0)
        question = next(caller);
    if (!question || question->number != WM_DDE_INITIATE) return;
    const uint16_t application = GlobalAddAtomA(question->item.c_str()), topic = GlobalAddAtomA(question->text.c_str());
    for (const HWND each : application&& topic ? windowsToAsk() : std::vector<HWND>()) {
        intptr_t unused;
        SendMessageTimeoutA(each, WM_DDE_INITIATE, window_, platform::halves(application, topic), left(), &unused);
        if (near_) break;
    }
    GlobalDeleteAtom(application);
    GlobalDeleteAtom(topic);
    if (!near_) return;
    line_ = &caller;
    send({WM_DDE_ACK, accepted, "", ""});
    talk();
}

void Partner::talk() {
    while (!isOver_) {
        MSG message;
        while (PeekMessageA(&message, 0, 0, 0, PM_REMOVE)) DispatchMessageA(&message);
        while (const std::optional<Message> received = next(*line_)) takeFromLine(*received);
        if (hasSaidEnd_ && hasHeardEnd_) return;
        if (line_->hasGone() || isOver_ || !IsWindow(near_)) break;
        const HANDLE arrival = line_->arrival();
        const bool isEnding = hasSaidEnd_ || hasHeardEnd_;
        const uint32_t ended = MsgWaitForMultipleObjects(1, &arrival, isEnding ? longest_farewell : look_around);
        if (ended == WAIT_TIMEOUT && isEnding) break;
    }
    if (!hasHeardEnd_) postEnd(near_, window_);
}

// ---- from the partner in this process to the other one

std::optional<Partner::Pending> Partner::take(List& list, const std::function<bool(const Pending&)>& isIt) {
    const auto found = std::ranges::find_if(list, isIt);
    if (found == list.end()) return {};
    const Pending taken = *found;
    list.erase(found);
    return taken;
}

void Partner::takeFromWindow(uint32_t number, intptr_t value) {
    const uint16_t atom = platform::highHalf(value);
    switch (number) {
    case WM_DDE_TERMINATE:
        hasSaidEnd_ = true;
        send({number, static_cast<uint32_t>(value), "", ""});
        break;
    case WM_DDE_REQUEST:
    case WM_DDE_UNADVISE:
        if (number == WM_DDE_REQUEST && platform::lowHalf(value) != as_text) {
            acknowledge(near_, window_, false, atom);
            break;
        }
        fromNear_.push_back({number, atom, 0});
        send({number, 0, nameOf(atom).value_or(""), ""});
        break;
    case WM_DDE_EXECUTE: {
        const auto block = static_cast<HGLOBAL>(value);
        fromNear_.push_back({number, 0, block});
        send({number, 0, nameOfCommand(block), commandIn(block).value_or("")});
        break;
    }
    case WM_DDE_ACK: sendAnswer(value); break;
    default: sendData(number, value);
    }
}

void Partner::sendData(uint32_t number, intptr_t value) {
    const Values values = dde::take(number, value);
    const auto block = static_cast<HGLOBAL>(values.first);
    const auto atom = static_cast<uint16_t>(values.second);
    const std::string item = nameOf(atom).value_or("");
    const std::optional<Data> data = dataIn(block);
    if (!data || data->format != as_text) {
        acknowledge(near_, window_, false, atom);
        return;
    }
    const bool isAwaited = number != WM_DDE_DATA || data->flags & wants_acknowledgement;
    if (isAwaited) {
        fromNear_.push_back({number, atom, block});
    } else {
        if (data->flags & receiver_frees) GlobalFree(block);
        GlobalDeleteAtom(atom);
    }
    if (number == WM_DDE_DATA && data->flags & answers_request) {
        const auto asked = take(fromLine_, [&](const Pending& each) {
            return each.number == WM_DDE_REQUEST && isSameName(nameOf(each.atom).value_or(""), item);
        });
        if (asked) GlobalDeleteAtom(asked->atom);
    }
    send({number, data->flags, item, data->text});
}

void Partner::sendAnswer(intptr_t value) {
    const Values values = dde::take(WM_DDE_ACK, value);
    const auto asked = take(fromLine_, [&](const Pending& each) {
        return values.second == (each.number == WM_DDE_EXECUTE ? each.block : each.atom);
    });
    if (!asked) return;
    const bool isAccepted = static_cast<uint16_t>(values.first) != 0;
    if (asked->block && (!isAccepted || asked->number == WM_DDE_EXECUTE)) GlobalFree(asked->block);
    const std::string item = nameOf(asked->atom).value_or("");
    GlobalDeleteAtom(asked->atom);
    send({WM_DDE_ACK, isAccepted ? accepted : 0u, item, ""});
}

// ---- and back

void Partner::takeFromLine(const Message& message) {
    switch (message.number) {
    case WM_DDE_TERMINATE:
        hasHeardEnd_ = true;
        PostMessageA(near_, WM_DDE_TERMINATE, window_, message.status);
        break;
    case WM_DDE_REQUEST:
    case WM_DDE_UNADVISE: {
        const uint16_t atom = message.item.empty() ? 0 : GlobalAddAtomA(message.item.c_str());
        fromLine_.push_back({message.number, atom, 0});
        PostMessageA(near_, message.number, window_,
                     platform::halves(message.number == WM_DDE_REQUEST ? as_text : 0, atom));
        break;
    }
    case WM_DDE_EXECUTE: {
        const HGLOBAL block = newCommand(message.text);
        fromLine_.push_back({message.number, GlobalAddAtomA(message.item.c_str()), block});
        PostMessageA(near_, message.number, window_, block);
        break;
    }
    case WM_DDE_ACK: postAnswer(message); break;
    case WM_DDE_ADVISE:
    case WM_DDE_POKE:
    case WM_DDE_DATA: postData(message); break;
    default: break;
    }
}

void Partner::postData(const Message& message) {
    const uint16_t atom = GlobalAddAtomA(message.item.c_str());
    const auto flags = static_cast<uint16_t>(message.status);
    const HGLOBAL block = newData(flags, message.text);
    if (message.number == WM_DDE_DATA && flags & answers_request)   // the request's atom is its sender's again
        take(fromNear_, [&](const Pending& each) {
            return each.number == WM_DDE_REQUEST && isSameName(nameOf(each.atom).value_or(""), message.item);
        });
    if (message.number != WM_DDE_DATA || flags & wants_acknowledgement)
        fromLine_.push_back({message.number, atom, block});
    post(near_, message.number, window_, block, atom);
}

void Partner::postAnswer(const Message& message) {
    const auto asked = take(fromNear_, [&](const Pending& each) {
        if (each.number != WM_DDE_EXECUTE) return isSameName(nameOf(each.atom).value_or(""), message.item);
        return message.item.empty() || message.item == nameOfCommand(each.block);   // older partners don't name it
    });
    if (!asked) return;
    const bool isAccepted = message.status != 0;
    if (asked->number == WM_DDE_EXECUTE) {
        acknowledge(near_, window_, isAccepted, asked->block);
        return;
    }
    if (isAccepted) GlobalFree(asked->block);
    acknowledge(near_, window_, isAccepted, asked->atom);
}

struct Question {
    HANDLE isReady;
    uint32_t milliseconds;
    HWND window = 0;
};

uint32_t runQuestion(void* argument) {
    Question& question = *static_cast<Question*>(argument);   // gone once it is ready
    return withinMemory(0u, [&] {
        Partner partner;
        question.window = partner.window();
        partner.askFor(question.isReady, question.milliseconds);
        return 0u;
    });
}

}   // namespace

void answerOtherProcesses() {
    platform::listenToNeighbours([](Neighbour& caller) { Partner().answer(caller); });
}

HWND askerOfOtherProcesses(uint32_t milliseconds) {
    Question question{CreateEventA(0, 0), milliseconds};
    const HANDLE thread = question.isReady ? platform::beginThread(runQuestion, &question) : 0;
    const HANDLE either[] = {question.isReady, thread};
    if (thread) WaitForMultipleObjects(2, either, INFINITE);   // without memory the thread ends at once
    CloseHandle(thread);
    CloseHandle(question.isReady);
    return question.window;
}

bool isDistant(HWND window) {
    char name[sizeof class_name + 1] = "";
    GetClassNameA(window, name, sizeof name);
    return std::strcmp(name, class_name) == 0;
}

}   // namespace dde
