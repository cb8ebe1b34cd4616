// A connection to a database as components have it, and what tests keep there: items, some with an owner that must exist in the end.

#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>
#include <utility>

#include "database/connection.h"
#include "database/statements.h"

struct Login {
    explicit Login(const std::string& database, bool autoCommit = true)
        : storage(kzstg_begin(0)), checksLater(database.find("MariaDB") == std::string::npos) {
        DBI_LogIn(storage, "ODBC", "", "", "", ("ConnectString='" + database + "'").c_str(), 0, &block);
        EXPECT_EQ(block->databaseCode, 0) << block->message;
        DBI_Connect(block, "", "", "", "");
        EXPECT_EQ(block->databaseCode, 0) << block->message;
        if (!autoCommit) DBI_StartTran(block);
    }
    ~Login() { disconnect(); }
    void disconnect() {
        if (!storage) return;
        DBI_Disconnect(block);
        kzstg_end(std::exchange(storage, nullptr));
    }
    void run(const std::string& sql) {
        DBI_Step(block, sql.c_str());
        EXPECT_EQ(block->databaseCode, 0) << sql << ": " << block->message;
    }
    void open(const char* sql) {
        DBI_Prepare(block, sql, 0);
        DBI_Execute(block, 0, nullptr);
        EXPECT_EQ(block->databaseCode, 0) << sql << ": " << block->message;
    }
    int32_t items() {
        int32_t rows = 0;
        open("select * from item");
        for (DBI_RuntimeFetchNext(block); !block->databaseCode; DBI_RuntimeFetchNext(block)) ++rows;
        EXPECT_EQ(block->databaseCode, database_code_no_more_rows) << block->message;
        DBI_Cancel(block);
        return rows;
    }
    void makeTables() {
        run("drop table if exists item");
        run("drop table if exists owner");
        run("create table owner (id integer primary key)");
        run(std::string("create table item (id integer, owner integer references owner (id)") +
            (checksLater ? " deferrable initially deferred)" : ")"));
    }
    STG_CONTEXT* storage;
    bool checksLater;   // a reference, at the end of a transaction
    DBI_TRANS_BLOCK* block = nullptr;
};

inline std::string fileDatabase(const std::string& path) {
    return "Driver=SQLite3;Database=" + path + ";StepAPI=1;FKSupport=1;JournalMode=WAL;BigInt=1;Timeout=1000";
}
// Where VELMORANDINE_SERVER tells of a database server, the second database is there, so that two kinds take part.
inline std::string secondDatabase(const std::string& path) {
    const char* server = std::getenv("VELMORANDINE_SERVER");
    return server ? server : fileDatabase(path);
}
