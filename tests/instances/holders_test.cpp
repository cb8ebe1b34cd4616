// Who holds an object, and when it goes: with objects that have no class and run no scripts.

#include "objmgr/instances/holders.h"

#include <gtest/gtest.h>

#include <deque>
#include <random>

#include "objmgr/instances/local_instance.h"
#include "objmgr/session/session_parts.h"

namespace {

// Holds another object, as a field does, and lets go of it when it is destroyed.
struct Link final : OB_OBJECT {
    explicit Link(obThis* session) : session(session) { ++alive; }
    ~Link() { --alive; }
    void deleteThis(int32_t) override { delete this; }
    HRESULT clone(ob_obinst**) override { return ob_not_supported; }
    // The order matters: first the places that hold this object become null, then its own hold on
    // the next one ends, and only then is the memory freed. Nothing may use the object after
    // deleteThis.
    HRESULT destroy(int32_t, int32_t) override {
        ob_obinst_clear_references(this);
        ob_clear_instance_ref(session, &next);
        deleteThis(1);
        return 0;
    }
    obThis* session;
    Near<ob_obinst> next{};
    static inline int alive = 0;
};

class HoldersTest : public testing::Test {
protected:
    // Registers the address of the place, not just the object, so the place must not move while it
    // holds something.
    void hold(Near<ob_obinst>& place, ob_obinst* instance, bool local = true) {
        place = instance;
        ob_obinst_add_ref(instance, &place, local, nullptr, 0);
    }
    // Objects are counted before the session ends, so a test must have let go of its own by then.
    // The heap goes last because the session was made after it.
    ~HoldersTest() override {
        EXPECT_EQ(Link::alive, 0);
        session_parts::endSession(session);
        session_parts::freeSession(session);
        kzstg_end(heap_);
    }

    STG_CONTEXT* heap_ = kzstg_begin(0);
    obThis* session = session_parts::makeSession();
};

}   // namespace

TEST_F(HoldersTest, LastHolderTakesTheObjectAlongAndOthersDont) {
    auto* object = new Link(session);
    Near<ob_obinst> variable, field;
    hold(variable, object);
    hold(field, object);
    ob_clear_instance_ref(session, &variable);
    EXPECT_FALSE(variable);
    EXPECT_EQ(Link::alive, 1);
    EXPECT_EQ(ob_object_reference_count(session, object), 1);
    ob_clear_instance_ref(session, &field);
    EXPECT_EQ(Link::alive, 0);
}

TEST_F(HoldersTest, AnObjectThatAStackHasStays) {
    auto* object = new Link(session);
    Near<ob_obinst> variable;
    hold(variable, object);
    session->current_instance = object;
    ob_clear_instance_ref(session, &variable);
    EXPECT_EQ(Link::alive, 1);
    session->current_instance = nullptr;
    // No holder is left to take the object along, so it is destroyed by hand.
    object->destroy(1, 1);
}

// As many as there are: each place is registered and let go alone, and the rest becomes null at the end.
TEST_F(HoldersTest, ManyHoldersComeAndGoInAnyOrder) {
    auto* object = new Link(session);
    std::deque<Near<ob_obinst>> places(20000);
    // A fixed seed makes the order the same in each run.
    std::mt19937 random(1);
    uint32_t held = 0, external = 0;
    // Switches a place between held and empty, and keeps the expected counts beside it. Places 0,
    // 3, 6 and so on are external, the others local.
    auto change = [&](size_t i) {
        Near<ob_obinst>& place = places[i];
        const bool isExternal = i % 3 == 0;
        if (place) {
            EXPECT_EQ(ob_obinst_remove_ref(object, &place), 0);
            EXPECT_FALSE(place);
        } else {
            hold(place, object, !isExternal);
        }
        // After the change a filled place counts 1 and an empty one ~0u, which wraps around as
        // minus 1: 5 + 0xFFFFFFFF is 4.
        const uint32_t step = place ? 1 : ~0u;
        held += step;
        if (isExternal) external += step;
    };
    for (size_t i = 0; i < places.size(); ++i) change(i);
    for (int round = 0; round < 100000; ++round) change(random() % places.size());
    EXPECT_EQ(object->holders.count(), held);
    EXPECT_EQ(object->holders.externalCount(), external);

    // It points to the object but was never registered, so removal fails and leaves it as it was.
    Near<ob_obinst> stranger = object;
    EXPECT_EQ(ob_obinst_remove_ref(object, &stranger), E_FAIL);
    EXPECT_EQ(stranger, object);

    auto* other = new Link(session);
    object->moveReferences(other);
    EXPECT_EQ(object->holders.count(), 0u);
    EXPECT_EQ(other->holders.count(), held);
    for (size_t i = 0; i < places.size(); ++i) EXPECT_TRUE(!places[i] || places[i] == other);
    // The places belong to the other object now, so destroying this one must not touch them.
    object->destroy(1, 1);
    other->destroy(1, 1);
    for (const Near<ob_obinst>& place : places) EXPECT_FALSE(place);
}

// Link::destroy lets go of the next link while it is itself being destroyed. If that led straight
// into the next destroy, the calls would nest a million deep and exhaust the stack.
TEST_F(HoldersTest, ALongChainEndsWithoutDeepCalls) {
    Near<ob_obinst> first;
    hold(first, new Link(session));
    auto* last = static_cast<Link*>(first.get());
    for (int i = 0; i < 1000000; ++i) {
        auto* next = new Link(session);
        hold(last->next, next);
        last = next;
    }
    ob_clear_instance_ref(session, &first);
    EXPECT_EQ(Link::alive, 0);
}
