// Text and byte routines over storage contexts: copies, growing buffers, edits in place, numbers.
//
// A null pool means the context's root. Names with "huge" come from a time of 64 KB segments; they are
// ordinary byte routines whose 16-bit results callers test as such.

#pragma once

#include "foundation/memory/storage.h"
#include "platform/global.h"
#include "platform/text.h"

KZ_API char* kzstg_strdup(STG_CONTEXT* context, const char* text, STG_POOL* pool);   // null for null
KZ_API char* kzstg_strdup_malloc(const char* text);                                  // freed with KzHeap_free
KZ_API char* kzstg_strtoansidup(STG_CONTEXT* context, const char* text, STG_POOL* pool);
KZ_API char* kzstg_ansitostrdup(STG_CONTEXT* context, const char* text, STG_POOL* pool);
KZ_API char16_t* kzstg_strtounicodedup(STG_CONTEXT* context, const char* text, STG_POOL* pool);
KZ_API char* kzstg_unicodetostrdup(STG_CONTEXT* context, const char16_t* text, STG_POOL* pool);
KZ_API char* kzstg_strtoprintable(char* out, const char* text);
KZ_API char* kzstg_printabletostr(char* out, const char* text);
KZ_API char* kzstg_strtoprintabledup(STG_CONTEXT* context, const char* text, STG_POOL* pool);
KZ_API char* kzstg_printabletostrdup(STG_CONTEXT* context, const char* text, STG_POOL* pool);

// Appends to a buffer that starts as null with capacity and position 0.
KZ_API int32_t kzstg_str_build(STG_CONTEXT* context, STG_POOL* pool, char** buffer, uint32_t* capacity,
                               uint32_t* position, const char* text);
KZ_API int32_t kzstg_str_build_huge(STG_CONTEXT* context, STG_POOL* pool, char** buffer, uint32_t* capacity,
                                    uint32_t* position, const char* text);
KZ_API int32_t kzstg_str_build_char(STG_CONTEXT* context, STG_POOL* pool, char** buffer, uint32_t* capacity,
                                    uint32_t* position, char character);
KZ_API uint32_t kzstg_fast_strlen(const char* blockText);   // text that fills its heap block

KZ_API char* kzstg_str_remove_char(char* text, char character);
KZ_API char* kzstg_str_trim_char(char* text, char character);
KZ_API char* kzstg_str_wordcap(char* text);

KZ_API int16_t kzstg_huge_memcmp(const void* a, const void* b, uint32_t length);
KZ_API void* kzstg_huge_memcpy(void* out, const void* data, uint32_t length);
KZ_API void* kzstg_huge_memmove(void* out, const void* data, uint32_t length);
KZ_API void* kzstg_huge_memset(void* out, int32_t byte, uint32_t length);
KZ_API char* kzstg_huge_strchr(const char* text, int32_t character);
KZ_API char* kzstg_huge_strcpy(char* out, const char* text);
KZ_API uint32_t kzstg_huge_strlen(const char* text);
KZ_API char* kzstg_huge_strncpy(char* out, const char* text, uint32_t length);   // `out` holds length + 1 bytes
KZ_API char* kzstg_huge_strstr(const char* text, const char* pattern);
KZ_API int32_t kzstg_remove_imp(const char* path);

KZ_API int32_t kzstg_strtol_imp(const char* text, char** end, int32_t base);
KZ_API uint32_t kzstg_strtoul_imp(const char* text, char** end, int32_t base);
KZ_API double kzstg_atof_imp(const char* text);
KZ_API double kzstg_strtod_imp(const char* text, char** end);
KZ_API int32_t kzstg_atoi_imp(const char* text);
KZ_API int32_t kzstg_atol_imp(const char* text);
KZ_API uint32_t kzstg_atou_imp(const char* text);   // digits only, no sign
KZ_API uint32_t kzstg_atoul_imp(const char* text);

KZ_API uint8_t kzstg_ansitolower(uint8_t character);
KZ_API uint8_t kzstg_ansitoupper(uint8_t character);
KZ_API int32_t kzstg_lchrcmp(uint8_t a, uint8_t b);
KZ_API int32_t kzstg_lchrcmpi(uint8_t a, uint8_t b);

using BSTR = char16_t*;                           // velmorandine/automation.h
KZ_API BSTR kzstg_ansitobstr(const char* text);   // freed with SysFreeString
KZ_API BSTR kzstg_strtobstr(const char* text);
KZ_API BSTR kzstg_unicodetobstr(const char16_t* text);

KZ_API void* kzstg_dde_alloc(uint32_t size);   // null for more than 65,535 bytes
KZ_API void kzstg_dde_free(void* block);
KZ_API HGLOBAL kzstg_dde_get_handle(void* block);
KZ_API void* kzstg_dde_lock(HGLOBAL handle);
KZ_API void kzstg_dde_unlock(HGLOBAL handle);
