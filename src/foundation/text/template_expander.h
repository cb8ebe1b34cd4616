// Texts from templates: variables of one letter, conditions and named sections.
//
//     #s letter                 a section, up to #es
//     Dear $n,
//     #ifdef paid               lines that count only when the condition holds, up to #endif
//     Thank you#if late, at last#eif.
//     #endif
//     #es
//
// "$$" and "$#" stand for the signs themselves. Conditions don't lie within each other.

#pragma once

#include "foundation/export.h"

#include <cstdint>

struct SH_TEMPLATE_OUTPUT {   // it grows; the caller frees the text with `KzHeap_free`
    char* text;
    uint32_t capacity, length;
};

struct SH_TEMPLATE_ANSWERER {
    virtual int32_t condition(const char* name) = 0;   // where its name begins in the template
    virtual const char* value(char variable) = 0;      // null for none

protected:
    ~SH_TEMPLATE_ANSWERER() = default;
};

struct SH_TEMPLATE_EXPANDER {
    virtual void destroy(int32_t frees) = 0;
    // Both append. Without an answerer no condition holds, and variables are empty.
    virtual void expand(const char* text, SH_TEMPLATE_OUTPUT* output, SH_TEMPLATE_ANSWERER* answerer) = 0;
    virtual void expandSection(const char* text, const char* name, SH_TEMPLATE_OUTPUT* output,
                               SH_TEMPLATE_ANSWERER* answerer) = 0;

protected:
    ~SH_TEMPLATE_EXPANDER() = default;
};

KZ_API SH_TEMPLATE_EXPANDER* shCreateTemplateExpander();   // null without memory
KZ_API void shDestroyTemplateExpander(SH_TEMPLATE_EXPANDER* expander);
