// How the compiler leaves a statement of embedded SQL in the constant pool of its group.
//
// Positions count from the pool's beginning. The records are read only: sessions share them.

#pragma once

#include <cstdint>

struct RTDB_STATEMENT {   // also the declaration of a cursor or procedure
    uint32_t unused1[3];
    uint32_t name;           // of a cursor or procedure
    uint32_t placeholders;   // begin and end of each variable in the text, 16 bits each
    uint32_t scrolls;        // 1: the cursor is also fetched from first, prior or last
    uint32_t text;
    uint32_t staging;   // 0xFFFF: declared for a staging object
    uint32_t unused3[2];
    uint16_t inputCount;
    uint16_t unused4;
    uint16_t columnCount;
    uint16_t unused5;
    uint32_t key;     // with the name, tells a cursor from others
    uint32_t group;   // of a copied record: where its parts lie
};
static_assert(sizeof(RTDB_STATEMENT) == 56);
inline constexpr uint32_t for_staging_object = 0xFFFF;

struct RTDB_RESULT {   // of SELECT and FETCH
    uint32_t unused1;
    uint32_t flags;   // of each variable: bits as below, 16 bits each
    uint32_t statement;
    uint32_t unused2[6];
    uint16_t direction;   // of FETCH
    uint16_t unused3[3];
    uint16_t count;   // of variables without their indicators
    uint16_t unused4;
    uint32_t unused5;
    uint32_t group;
};
static_assert(sizeof(RTDB_RESULT) == 56);
inline constexpr uint16_t output_has_indicator = 1, output_packet_is_ours = 2, output_is_any = 4;
inline constexpr uint16_t fetches_next = 1, fetches_first = 2, fetches_prior = 3, fetches_last = 4;
