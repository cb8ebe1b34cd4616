// Services found through nested contexts, and what happens when a context clears them.

#include <gtest/gtest.h>

#include "fixture.h"

using namespace objects;

namespace {

GUID service(uint32_t number) {
    return {number, 0, 0, {}};
}

Counted<IServiceContext> context(IServiceContext* parent = nullptr) {
    Counted<IServiceContext> made;
    KZ_CreateNestedContext(parent, made.out());
    return made;
}

}   // namespace

TEST(ServiceContext, AsksItsParentForWhatItLacks) {
    auto parent = context(), child = context(parent.get());
    auto first = probe(), second = probe();
    Counted<IUnknown> found = Counted<IUnknown>(first.get());
    EXPECT_EQ(child->GetService(service(1), found.out()), E_FAIL);
    EXPECT_FALSE(found);
    EXPECT_EQ(parent->SetService(service(1), first.get()), S_OK);
    EXPECT_EQ(child->GetService(service(1), found.out()), S_OK);
    EXPECT_EQ(found.get(), first.get());
    EXPECT_EQ(child->RemoveService(service(1)), E_FAIL);

    EXPECT_EQ(child->SetService(service(1), second.get()), S_OK);
    EXPECT_EQ(child->GetService(service(1), found.out()), S_OK);
    EXPECT_EQ(found.get(), second.get());
    EXPECT_EQ(child->RemoveService(service(1)), S_OK);
    EXPECT_EQ(child->GetService(service(1), found.out()), S_OK);
    EXPECT_EQ(found.get(), first.get());
}

TEST(ServiceContext, HoldsOneServiceForEachIdAndAnyNumberOfIds) {
    auto holder = context();
    Counted<IUnknown> found;
    for (uint32_t i = 0; i < 40; ++i) EXPECT_EQ(holder->SetService(service(i), probe().get()), S_OK);
    EXPECT_EQ(holder->SetService(service(7), probe().get()), S_OK);
    EXPECT_EQ(Probe::alive, 40);
    for (uint32_t i = 0; i < 40; ++i) EXPECT_EQ(holder->GetService(service(i), found.out()), S_OK) << i;
    found = {};
    EXPECT_EQ(holder->ClearServices(), S_OK);
    EXPECT_EQ(Probe::alive, 0);
    EXPECT_EQ(holder->GetService(service(7), found.out()), E_FAIL);
}

TEST(ServiceContext, TellsObjectsThatLeaveMeanwhile) {
    auto holder = context();
    auto first = probe(), second = probe();
    first->whenTold = [&] {
        EXPECT_EQ(holder->RemoveObject(first.get()), S_OK);
        EXPECT_EQ(holder->RemoveObject(second.get()), S_OK);
        second = {};
    };
    holder->AddObject(first.get());
    holder->AddObject(second.get());
    EXPECT_EQ(holder->ClearServices(), S_OK);
    EXPECT_EQ(holder->ClearServices(), S_OK);
    EXPECT_EQ(first->told, 1);
    EXPECT_EQ(Probe::alive, 1);
}

TEST(ServiceContext, TellsItsObjectsBeforeItLeavesItsParent) {
    auto child = context(context().get());
    auto observer = probe();
    IServiceContext* ending = child.get();
    Counted<IUnknown> found;
    {
        Counted<IServiceContext> parent;
        ASSERT_EQ(child->GetParent(parent.out()), S_OK);
        parent->SetService(service(1), observer.get());
    }
    child->AddObject(observer.get());
    observer->whenTold = [&] {
        Counted<IServiceContext> held(ending);   // must not end the context a second time
        EXPECT_EQ(held->GetService(service(1), found.out()), S_OK);
    };
    child = {};
    EXPECT_EQ(observer->told, 1);
    EXPECT_EQ(found.get(), observer.get());
}
