// Questions that only the application can answer while a secured connection begins: which certificate to show, its PIN, whether to trust
// the other end.
//
// They go to the component that the setting `callbackImpl` names, as "module/package/component". The module is loaded, and its functions
// called on this thread.

#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "../local_object.h"
#include "verification.h"

namespace security {

// Of the answers to a question of trust.
inline constexpr int32_t trusted = 1;   // everything else refuses

class Questions {
public:
    explicit Questions(std::shared_ptr<LocalObject> sessionInfo) : sessionInfo_(std::move(sessionInfo)) {}

    std::string chooseCertificate(const std::vector<std::string>& labels) const;   // "" for none
    // Writes it there, and returns its length; 0 for none. `wasWrong`: the last one didn't fit.
    int pin(bool wasWrong, char* out, int size) const;
    bool trusts(Doubt doubt) const;

private:
    std::shared_ptr<LocalObject> sessionInfo_;
};

void dismissComponent();   // another one is to answer from now on

}   // namespace security
