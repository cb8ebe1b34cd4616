// Bodies of functions that are compiled into one class and called several times. Afterwards no routine is open, the stack
// is empty, no memory more is in use, and no box was shown.

#pragma once

#include <span>

#include "../compiler/fixture.h"
#include "engine/loop/frames.h"
#include "foundation/memory/skzheap.h"
#include "objmgr/instances/collector.h"

struct Body {
    const char* name;
    const char* text;
    const char* result;
};

// Without what only waits for the collector. The heap tells it in its summary alone.
inline uint32_t blocksInUse(obThis* session) {
    static uint32_t blocks;
    ob_run_garbage_collection(session, 1);
    KzHeap_log(nullptr, [](const char* line) {
        if (std::strstr(line, "VM size")) std::sscanf(line, "%*u %u", &blocks);
    });
    KzHeap_dump(2);
    KzHeap_log(nullptr, nullptr);
    return blocks;
}

// The first source is that of the class, whose functions the bodies may use.
inline void runBodies(Compiled::Sources sources, std::span<const Body> bodies) {
    const std::string type = sources[0].first.substr(0, sources[0].first.find('.'));
    for (size_t i = 0; i < bodies.size(); ++i)
        sources[0].second +=
            "public function any Test" + std::to_string(i) + " ()\n" + bodies[i].text + "\nend function\n";
    Compiled application(sources);
    ASSERT_EQ(application.messages, "");
    obThis* session = rt_get_current_this();
    for (size_t i = 0; i < bodies.size(); ++i) {
        SCOPED_TRACE(bodies[i].name);
        const std::string name = "Test" + std::to_string(i);
        EXPECT_EQ(application.call(type, name), bodies[i].result);
        // Some things come to be once, whenever that is. What each call leaves behind counts.
        constexpr uint32_t calls = 8;
        application.call(type, name);
        const uint32_t blocks = blocksInUse(session);
        for (uint32_t call = 0; call < calls; ++call) application.call(type, name);
        const uint32_t after = blocksInUse(session);
        EXPECT_EQ(after > blocks ? (after - blocks) / calls : 0, 0u) << "blocks that each call leaves behind";
        EXPECT_EQ(session->active_calls, 0);
        EXPECT_EQ(session->interpreter->registers, nullptr);
        EXPECT_EQ(session->expr_top, session->expr_stack);
        EXPECT_TRUE(testing_platform::takeBoxes().empty());   // such as an internal error
    }
}
