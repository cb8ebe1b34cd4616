/*
 * Keeps the component definitions by name, and with each of them the instances that wait for
 * another client. An instance comes from take and returns through giveBack, which stores or
 * destroys it as the instance itself answers. When there is no room for a new one, take ends
 * waiting instances of all components, and after them silent clients. The lock of a waiting list
 * is released before an instance is told anything, since that may run a component's code.
 */
#include "definition.h"

#include <strings.h>
#include <sys/stat.h>
#include <cstdlib>
#include <cstring>
#include <map>

#include "appserver/client_library/memory_stream.h"
#include "appserver/server_libraries.h"
#include "foundation/memory/skzheap.h"
#include "repository/repository.h"

namespace server {

namespace {

std::mutex guard;   // of the table
std::map<std::string, std::shared_ptr<Definition>> definitions;

// Copies the pointers, so that the caller can work without the table's lock and the definitions
// stay alive meanwhile.
std::vector<std::shared_ptr<Definition>> all() {
    std::vector<std::shared_ptr<Definition>> found;
    std::lock_guard lock(guard);
    for (const auto& [name, definition] : definitions) found.push_back(definition);
    return found;
}

int64_t timeOfChange(const std::string& component) {
    const char* folder = std::getenv("CORVANE");
    struct stat status = {};
    // When the file can't be examined, status stays zero and so does the time, which compares
    // equal until the file is there. Otherwise seconds and nanoseconds make one number: 5 s and 7
    // ns give 5'000'000'007.
    stat((std::string(folder ? folder : "") + "/Repository/Component/" + component + "/properties").c_str(), &status);
    return status.st_mtim.tv_sec * 1'000'000'000 + status.st_mtim.tv_nsec;
}

TransactionDemand demandOf(const std::string& component) {
    CorvProperty* properties;
    uint32_t count;
    TransactionDemand demand = TransactionDemand::none;
    // A component whose properties can't be read counts as one that demands no transaction.
    if (obGetCorvRepPropertyInfo(component.c_str(), &properties, &count) < 0) return demand;
    for (uint32_t i = 0; i < count; ++i) {
        if (strcasecmp(properties[i].name, "com.talvex.corvane.component.kz.transaction") == 0 &&
            strcasecmp(properties[i].value, "required") == 0)
            demand = TransactionDemand::required;
        // Names, values and the array are separate pieces of memory, and all of them are this
        // function's to free.
        KzHeap_free(properties[i].name);
        KzHeap_free(properties[i].value);
    }
    KzHeap_free(properties);
    return demand;
}

}   // namespace

int32_t control(CorvInstance* instance, ComponentControlOp code, bool* answer) {
    // Other codes go with an empty name. That is why ComponentObject::serve refuses an empty
    // operation from a client.
    const char* name = code == component_activate     ? "$activate"
                       : code == component_deactivate ? "$deactivate"
                       : code == component_can_reuse  ? "$canreuse"
                                                      : "";
    const CorvOperation operation = {nullptr, name};
    MemoryStream stream;
    instance->dispatch(instance, &stream, &operation, code);
    if (answer) {
        uint8_t byte = 0;
        stream.invoke(&stream);   // what was written can now be read
        stream.readBoolean(&byte);
        *answer = byte;
    }
    return stream.status;
}

// The members use name_, as the parameter has been moved from by then. The time is read before the
// properties: if the file changes in between, the older time stays here and the next find makes a
// new definition.
Definition::Definition(std::string name)
    : name_(std::move(name)), changed_(timeOfChange(name_)), demand_(demandOf(name_)) {
    const CorvComponentName wanted = {nullptr, name_.c_str()};
    definition_ = new_CorvComponent(&wanted);
}

std::shared_ptr<Definition> Definition::find(const std::string& name) {
    char* found = CorvRepository_find(name.c_str());
    if (!found) throw std::bad_alloc();
    // The name as the repository writes it is the key, so that spellings which it takes for the
    // same component share one definition.
    const std::string written = found;
    KzHeap_free(found);
    if (written.empty()) return nullptr;
    std::lock_guard lock(guard);
    std::shared_ptr<Definition>& place = definitions[written];
    // Objects that hold the replaced definition go on with it and give their instances back to it.
    // Its destructor ends those that still wait.
    if (!place || place->changed_ != timeOfChange(written)) place.reset(new Definition(written));
    return place;
}

void Definition::readAll() {
    char* names = CorvRepository_list();
    // The names stand one after another, each with its terminator, and an empty one closes the
    // list: "A", "B", "". The call is made for its effect on the table.
    for (const char* name = names; name && *name; name += std::strlen(name) + 1) find(name);
    KzHeap_free(names);
}

bool Definition::endUnused(std::chrono::seconds after) {
    bool hasEnded = false;
    for (const std::shared_ptr<Definition>& definition : all())
        hasEnded |= definition->endUnusedSince(Clock::now() - after);
    return hasEnded;
}

Definition::~Definition() {
    endUnusedSince(Clock::time_point::max());
}

bool Definition::endUnusedSince(Clock::time_point moment) {
    std::vector<CorvInstance*> ending;
    {
        std::lock_guard lock(guard_);
        // The copies are made before anything is erased: if memory runs out here, the list is
        // still whole. The same condition under the same lock then removes exactly those copied.
        for (const Waiting& each : waiting_)
            if (each.since <= moment) ending.push_back(each.instance);
        std::erase_if(waiting_, [moment](const Waiting& each) { return each.since <= moment; });
    }
    for (CorvInstance* instance : ending) control(instance, component_destroy);
    return !ending.empty();
}

CorvInstance* Definition::takeWaiting() {
    std::lock_guard lock(guard_);
    if (waiting_.empty()) return nullptr;
    // The one that came back last goes out first. With three waiting and one client at a time, the
    // other two stay untouched and grow old enough for endUnused.
    CorvInstance* instance = waiting_.back().instance;
    waiting_.pop_back();
    return instance;
}

CorvInstance* Definition::make(int32_t* status) {
    CorvInstance* made = definition_ ? definition_->create(definition_) : nullptr;
    *status = made ? control(made, component_initialise) : int32_t{corv_no_resources};
    if (*status == corv_ok) return made;
    if (made) control(made, component_destroy);
    return nullptr;
}

// Only corv_no_resources leads to another attempt; other failures return at once. Each round needs
// something to have been ended: first all waiting instances, by a time limit of zero, then the
// client silent for longest. What that client gives back may wait again, and the next round ends
// it. The loop stops when neither yields anything.
CorvInstance* Definition::take(int32_t* status) {
    *status = corv_ok;
    if (CorvInstance* found = takeWaiting()) return found;
    if (CorvInstance* made = make(status)) return made;
    // A process has room for so many sessions. First those go that are in nobody's use.
    for (bool hasEnded = endUnused({}); *status == corv_no_resources && (hasEnded || Client::endLongestSilent());
         hasEnded = endUnused({}))
        if (CorvInstance* made = make(status)) return made;
    return nullptr;
}

void Definition::giveBack(CorvInstance* instance) {
    bool canReuse = false;
    control(instance, component_can_reuse, &canReuse);
    // If there is no memory to store the instance, it falls through to its destruction instead of
    // being lost.
    if (canReuse) try {
            std::lock_guard lock(guard_);
            waiting_.push_back({instance, Clock::now()});
            return;
        } catch (const std::exception&) {
        }
    control(instance, component_destroy);
}

}   // namespace server
