// The scanner for the system's own textual syntaxes: names, numbers, quoted texts, dates.
//
// A parser asks for the kind of token it expects; what it does not take stays pending.

#pragma once

#include "foundation/memory/storage.h"

enum ShTokenKind : uint16_t {
    token_name = 0,
    token_operator = 1,
    token_backquote = 2,
    token_integer = 3,
    token_real = 4,
    token_string = 5,
    token_point = 6,
    token_colon = 7,
    token_open = 8,
    token_close = 9,
    token_end = 11,
    token_open_brace = 12,
    token_close_brace = 13,
    token_number_sign = 14,
    token_date = 15,
    token_time = 16,
    token_date_time = 17,
    token_error = 18,
    token_rest = 19,
};

struct SH_TOKEN {
    uint32_t references;   // the caller that lowers it to 0 frees the token with kzstg_fee
    char text[1];
};

struct SH_TOKEN_CTX;

// The text is read where it stands and must outlive the scanner.
KZ_API SH_TOKEN_CTX* shtokenInit(STG_CONTEXT* context, STG_POOL* pool, const char* text);
KZ_API int32_t shtokenEnd(SH_TOKEN_CTX* scanner);
KZ_API SH_TOKEN* shtoken(SH_TOKEN_CTX* scanner, int32_t kind);
KZ_API int32_t shtokenCheck(SH_TOKEN_CTX* scanner, int32_t kind);   // -1 takes any
// Takes the caller's reference over.
KZ_API void shtokenReject(SH_TOKEN_CTX* scanner, SH_TOKEN* token, int32_t kind);
KZ_API uint16_t shtokenLine(SH_TOKEN_CTX* scanner);
KZ_API uint16_t shtokenColumn(SH_TOKEN_CTX* scanner);
KZ_API const char* shtokenFile(SH_TOKEN_CTX* scanner);
