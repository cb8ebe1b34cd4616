// A component as its client has it: between two calls it may have another instance, or none.

#pragma once

#include "client.h"
#include "definition.h"
#include "turn.h"

namespace server {

class ComponentObject final : public ClientObject {
public:
    // Gives a new one to the client. The stream has the status when there is no room for it.
    static void create(const std::shared_ptr<Client>& client, const std::shared_ptr<Definition>& definition,
                       CorvStream* stream);
    ~ComponentObject() override;

private:
    ComponentObject(const std::shared_ptr<Client>& client, const std::shared_ptr<Definition>& definition,
                    std::string repositoryId);
    void serve(CorvStream* stream, std::string_view operation) override;
    void close() override;

    int32_t prepare();       // a status: an instance is there and active
    bool hasEnded() const;   // a script has ended the instance, and the object with it
    void finish();           // the instance may serve others
    void leave();            // the same, when the client is done

    const std::string id_;
    const std::shared_ptr<Definition> definition_;
    Turn turn_;
    CorvInstance* instance_ = nullptr;
    bool isActive_ = false, isDone_ = false, isClosed_ = false;
};

}   // namespace server
