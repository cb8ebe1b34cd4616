/*
 * Answers scripts that set or read a process-wide setting by name, as a local object that
 * dispatches on the operation's text. A request is read to its end before the settings are
 * touched, and an unknown name or unusable value goes back as an exception of the module. Setting
 * another callback component also dismisses the one that runs.
 */
#include "provider.h"

#include <cstring>

#include "../local_object.h"
#include "questions.h"
#include "replies.h"
#include "settings.h"

namespace security {

namespace {

class Provider final : public LocalObject {
public:
    bool isA(const char* repositoryId) const override {
        return std::strcmp(repositoryId, "IDL:KtxSecurity/SSLServiceProvider:1.0") == 0;
    }

    void call(CorvStream& stream, const char* operation) override {
        const bool sets = std::strcmp(operation, "setGlobalProperty") == 0;
        if (!sets && std::strcmp(operation, "getGlobalProperty") != 0) {
            stream.status = corv_bad_operation;
            return;
        }
        const std::string name = takeText(stream), value = sets ? takeText(stream) : "";
        stream.endRequest();
        if (!stream.isOk()) return;
        const std::optional<Setting> setting = settingOf(name);
        if (!setting) return throwException(stream, "InvalidPropertyException", {"Unknown property", name});
        if (sets) {
            // Compared before `set` overwrites the old value. Setting the same text again keeps
            // the running component and its state.
            const bool isOther = *setting == Setting::callback_component && valueOf(*setting) != value;
            if (!set(*setting, value)) return throwException(stream, "InvalidValueException", {name, value});
            if (isOther) dismissComponent();
            stream.writeString(value.c_str());
        } else {
            const std::string found = valueOf(*setting);
            // A count comes first: 0 alone when nothing is set, or 1 followed by the text.
            stream.writeUnsignedLong(found.empty() ? 0 : 1);
            if (!found.empty()) stream.writeString(found.c_str());
        }
    }
};

}   // namespace

void offerProvider() {
    local_objects::offer("SSLServiceProvider", [] { return references::make(std::make_shared<Provider>()); });
}

}   // namespace security
