// Bodies of functions that are compiled into one class and called several times. Afterwards no routine is open, the stack
// is empty, and no memory more is in use.

#pragma once

#include <span>

#include "../compiler/fixture.h"
#include "engine/loop/frames.h"

struct Body {
    const char* name;
    const char* text;
    const char* result;
};

inline uint32_t blocksOf(const obThis* session) {
    STG_STATISTICS statistics{};
    kzstg_stat(session->heap, &statistics);
    return statistics.usedBlocks;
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
        application.call(type, name);
        const uint32_t blocks = blocksOf(session);
        application.call(type, name);
        EXPECT_EQ(blocksOf(session), blocks);
        EXPECT_EQ(session->active_calls, 0);
        EXPECT_EQ(session->interpreter->registers, nullptr);
        EXPECT_EQ(session->expr_top, session->expr_stack);
    }
}
