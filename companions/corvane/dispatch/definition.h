// A component of the repository, and the instances that wait for their next client.

#pragma once

#include <memory>
#include <string>
#include <vector>

#include "appserver/component/component.h"
#include "client.h"
#include "transactions.h"

namespace server {

class Definition {
public:
    // Null when there is no such component, whoever asks. A changed file "properties" makes a new one for those who come after.
    static std::shared_ptr<Definition> find(const std::string& name);
    static void readAll();                               // so that the log tells at once which ones are damaged
    static bool endUnused(std::chrono::seconds after);   // false when none has waited for so long

    ~Definition();
    Definition& operator=(Definition&&) = delete;

    const std::string& name() const { return name_; }   // "Sales/Cart"
    TransactionDemand demand() const { return demand_; }

    CorvInstance* take(int32_t* status);     // null when no further one can be made
    void giveBack(CorvInstance* instance);   // which has been deactivated

private:
    explicit Definition(std::string name);
    CorvInstance* takeWaiting();
    bool endUnusedSince(Clock::time_point moment);
    CorvInstance* make(int32_t* status);

    std::string name_;
    int64_t changed_ = 0;
    TransactionDemand demand_ = TransactionDemand::none;
    CorvDefinition* definition_ = nullptr;   // stays until the process ends

    struct Waiting {
        CorvInstance* instance;
        Clock::time_point since;
    };
    std::mutex guard_;   // of those
    std::vector<Waiting> waiting_;
};

// One of the operations that a component's host has beside the component's own. The status of its stream; the answer may be null.
int32_t control(CorvInstance* instance, ComponentControlOp code, bool* answer = nullptr);

}   // namespace server
