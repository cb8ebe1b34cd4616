#include "foundation/text/template_expander.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "foundation/memory/skzheap.h"

namespace {

struct Answers final : SH_TEMPLATE_ANSWERER {
    int32_t condition(const char* name) override { return std::strncmp(name, "yes", 3) == 0; }
    const char* value(char variable) override {
        return variable == 'n' ? "Ann" : variable == 'l' ? letters.c_str() : nullptr;
    }
    std::string letters = std::string(3000, 'x');
};

std::string expanded(const char* text, const char* section = nullptr, bool answers = true) {
    SH_TEMPLATE_EXPANDER* expander = shCreateTemplateExpander();
    SH_TEMPLATE_OUTPUT output{};
    Answers answerer;
    if (section)
        expander->expandSection(text, section, &output, answers ? &answerer : nullptr);
    else
        expander->expand(text, &output, answers ? &answerer : nullptr);
    const std::string result = output.text ? output.text : "(none)";
    KzHeap_free(output.text);
    shDestroyTemplateExpander(expander);
    return result;
}

TEST(Template, ExpandsVariablesConditionsAndSections) {
    const struct {
        const char *text, *expected;
    } cases[] = {
        {"a$$b$#c$z.$n", "a$b#c.Ann"},
        {"a\nb\r\nc\rd", "a\r\nb\r\nc\r\nd"},
        {"x#if yes, at last#eif.", "x, at last."},
        {"x#if no, at last#eif.", "x."},
        {"#ifdef yes\none\n#endif\ntwo", "one\r\ntwo"},
        {"#ifdef no\none\n#endif now\ntwo", "two"},
        {"a#es b", "a"},
        {"#ifdef no\nwithout an end", ""},
        {"#if no", ""},
        {"$", ""},
        {"#1 50", "#1 50"},
    };
    for (const auto& [text, expected] : cases) {
        const std::string result = expanded(text);
        EXPECT_EQ(result == "(none)" ? "" : result, expected) << text;
    }
    EXPECT_EQ(expanded("$l$l").size(), 6000u);
    EXPECT_EQ(expanded("$n#if yes!#eif", nullptr, false), "");
    const char sections[] = "#s letters\nno\n#es\n#s Letter\nDear $n\n#es\n#s other\n";
    EXPECT_EQ(expanded(sections, "letter"), "\r\nDear Ann\r\n");
    EXPECT_EQ(expanded(sections, "none"), "(none)");
}

TEST(Template, GrowsItsOutputAsCallersKnowIt) {
    SH_TEMPLATE_EXPANDER* expander = shCreateTemplateExpander();
    Answers answerer;
    for (const auto& [text, capacity] : {std::pair{"a", 501u}, {"$n", 515u}, {"$$$l", 501u + 3000 + 512}}) {
        SH_TEMPLATE_OUTPUT output{};
        expander->expand(text, &output, &answerer);
        EXPECT_EQ(output.capacity, capacity) << text;
        KzHeap_free(output.text);
    }
    shDestroyTemplateExpander(expander);
}

}   // namespace
