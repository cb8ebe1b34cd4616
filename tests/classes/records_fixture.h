// A session with memory, an empty group, and a library whose one entry takes what a test stores.

#pragma once

#include <gtest/gtest.h>

#include <new>
#include <string>

#include "objmgr/classes/class_tables.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/groups/global_symbols.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session_parts.h"
#include "platform/testing.h"

class RecordsTest : public testing::Test {
protected:
    RecordsTest() : context_(kzstg_begin(0)), session(session_parts::makeSession()), pool(kzstg_new_pool(context_)) {
        session->session = session->runtime = session;
        session->heap = context_;
        session->work_pool = kzstg_new_pool(context_);
        session->lvalue_pool = kzstg_new_pool(context_);
        session->result_pool = kzstg_new_pool(context_);
        session->symtab_keyfn = ob_looksym_keyfunc;
        session->mode = mode_idle;
        group = newGroup();
        EXPECT_EQ(LMI_CreateLibrary(context_, library_.c_str(), ""), 0);
    }
    ~RecordsTest() override {
        session_parts::endSession(session);
        kzstg_end(context_);
    }

    OB_GROUP* newGroup() {
        auto* made = newRecord<OB_GROUP>(context_, pool);
        made->pool = pool;
        made->constants = ob_init_conpool(session, 200, pool);
        made->globals = ob_init_glbsym(session, 10, pool);
        ob_looksym_init(session, &made->sharedVariables, 17, 10, 120, pool);
        made->id = no_group;
        made->types = ob_init_typedef(session, 10, 20, pool);
        return made;
    }

    // Stores through the library, as groups are, and gives back what it holds then.
    template <class Write>
    std::string stored(Write write) {
        EXPECT_EQ(ob_open_lib_for_write(session, library_.c_str()), status_done);
        EXPECT_EQ(ob_open_entry_for_write(session, "records.grp", nullptr), status_done);
        EXPECT_EQ(write(), status_done);
        EXPECT_EQ(ob_close_entry(session), status_done);
        EXPECT_EQ(ob_open_entry_for_read(session, "records.grp"), status_done);
        std::string bytes(reinterpret_cast<char*>(session->read_buffer), session->read_length);
        ob_close_entry(session);
        ob_close_lib(session);
        return bytes;
    }

    // Reads from these bytes as from an entry. They must all be used.
    template <class Read>
    auto from(std::string bytes, Read read) {
        session->read_buffer = reinterpret_cast<uint8_t*>(bytes.data());
        session->read_length = static_cast<uint32_t>(bytes.size());
        session->read_pos = 0;
        auto result = read();
        rest = session->read_length - session->read_pos;
        session->read_buffer = nullptr;
        session->read_length = session->read_pos = 0;
        return result;
    }

    uint32_t addText(OB_CONPOOL* constants, const std::string& text) {
        return ob_add_const_data(session, constants, text.c_str(), constant_text, 1,
                                 static_cast<uint32_t>(text.size() + 1));
    }

    template <class Number>
    static void append(std::string& out, Number number) {
        out.append(reinterpret_cast<const char*>(&number), sizeof number);
    }

    uint32_t rest = 0;   // bytes that the last reader left

private:
    testing_platform::TemporaryFolder folder_;
    std::string library_ = folder_.path() + "/records.kzl";
    STG_CONTEXT* context_;

protected:
    obThis* session;
    STG_POOL* pool;
    OB_GROUP* group;
};
