// What went wrong: exceptions with a message, and what a script's error said.

#include "native/cells.h"
#include "platform/text.h"

using namespace native;

namespace {

class Exception final : public Object<Exception, IKZIException> {
public:
    explicit Exception(Counted<IKZIString> message) : message_(std::move(message)) {}

    int32_t GetMessage(IKZIString** inOut) override {
        if (!inOut) return KZRESULT_FAIL;
        const Counted<IKZIString> message = message_;   // the caller may have the last reference
        if (*inOut) (*inOut)->Release();
        return handOut(message.get(), inOut);
    }
    int32_t SetMessage(IKZIString* message) override {
        if (!message) return KZRESULT_FAIL;
        message_ = Counted(message);
        return 0;
    }
    int32_t Clone(IKZIException** out) override { return create<Exception>(out, message_); }

    static constexpr bool is_shared = true;

private:
    Counted<IKZIString> message_;
};

class ErrorInfo final : public Object<ErrorInfo, IKZIErrorInfo> {
public:
    explicit ErrorInfo(std::string description) : description_(std::move(description)) {}

    int32_t GetDescription(IKZIString** out) override { return CreateKZIString(description_.c_str(), out); }
    int32_t GetSource(IKZIString** out) override { return CreateKZIString("Velmorandine Generated Component", out); }

private:
    const std::string description_;
};

constexpr size_t longest_description = 255;
thread_local Counted<IKZIErrorInfo> newestError;

}   // namespace

int32_t CreateKZIException(IKZIString* message, IKZIException** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    Counted<IKZIString> text(message);
    if (!message && CreateKZIString(nullptr, text.out()) < 0) return KZRESULT_FAIL;
    return create<Exception>(out, std::move(text));
}

void native::raiseErrorInfo(const std::string& text, int32_t number) {
    attempt([&] {
        std::string description = text.empty() ? "Unknown Signaled By Component" : text;
        const std::string end = " : " + std::to_string(number) + " :";
        const auto room = static_cast<uint32_t>(longest_description - end.size());
        if (description.size() > room) description.resize(platform::wholeCharacters(description.data(), room));
        return create<ErrorInfo>(newestError.out(), description + end);
    });
}

int32_t KZUtil_GetErrorInfo(IKZIErrorInfo** out) {
    return handOver(std::move(newestError), out);
}
