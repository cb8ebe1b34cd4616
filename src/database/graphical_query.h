// Queries as graphical tools keep them, turned into SQL:
//
//     KZSELECT(VERSION(400) TABLE(NAME="orders") COLUMN(NAME="orders.id") WHERE(EXP1="orders.id" OP=">" EXP2=":least"))
//     ORDER(NAME="orders.id" ASC=yes) ARG(NAME="least" TYPE=number)

#pragma once

#include "database/driver.h"

// A new text in the storage and pool. A SELECT comes back as it is, and so does what can't be read: the block tells then.
KZ_API int32_t DBI_KZToSQL(const char* text, STG_CONTEXT* storage, STG_POOL* pool, DBI_TRANS_BLOCK* block, char** sql);

struct DBI_QUERY_ARGUMENTS {
    struct Argument {
        char name[41];
        uint8_t type;   // 1 number, 3 text, 5 date and time, 7 date, 9 time; one more for a list of them
    };
    int16_t capacity, count;
    Argument* items;
};
// Null when there are none, or the text can't be read.
KZ_API int32_t DBI_KZToArgs(char* text, STG_CONTEXT* storage, STG_POOL* pool, DBI_QUERY_ARGUMENTS** arguments);
