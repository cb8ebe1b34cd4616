#include "foundation/text/template_expander.h"

#include <strings.h>

#include <algorithm>
#include <cstring>
#include <new>
#include <string_view>

#include "foundation/memory/skzheap.h"

namespace {

bool isInName(char character) {
    return (character >= '0' && character <= '9') || (character >= 'a' && character <= 'z') ||
           (character >= 'A' && character <= 'Z') || character == '_';
}

bool append(SH_TEMPLATE_OUTPUT& output, std::string_view text, size_t growth) {
    if (text.size() + 1 > output.capacity - output.length) {
        const size_t capacity = output.capacity + growth;
        if (capacity > INT32_MAX) return false;
        void* longer = KzHeap_realloc(output.text, static_cast<uint32_t>(capacity));
        if (!longer) return false;
        output.text = static_cast<char*>(longer);
        output.capacity = static_cast<uint32_t>(capacity);
    }
    std::memcpy(output.text + output.length, text.data(), text.size());
    output.length += static_cast<uint32_t>(text.size());
    output.text[output.length] = 0;
    return true;
}

bool append(SH_TEMPLATE_OUTPUT& output, std::string_view text) {
    return append(output, text, text.size() + std::max(output.capacity / 4, 512u));
}
bool append(SH_TEMPLATE_OUTPUT& output, char character) {
    return append(output, {&character, 1}, 501);
}

class Expansion {
public:
    Expansion(const char* text, SH_TEMPLATE_OUTPUT& output, SH_TEMPLATE_ANSWERER* answerer)
        : at_(text), output_(output), answerer_(answerer) {}

    void run() {
        while (*at_) {
            if (!std::strchr("\r\n$#", *at_)) {
                if (!append(output_, *at_++)) return;
            } else if (*at_ == '\r' || *at_ == '\n') {
                skipBreak();
                append(output_, "\r\n");
            } else if (*at_ == '$') {
                variable();
            } else if (*at_ == '#' && !marker()) {
                return;
            }
        }
    }

private:
    bool is(const char* marker) const { return std::strncmp(at_, marker, std::strlen(marker)) == 0; }
    bool holds(const char* name) const { return answerer_ && answerer_->condition(name); }
    void skipBreak() {
        if (*at_ == '\r') ++at_;
        if (*at_ == '\n') ++at_;
    }
    void skipLine() {
        at_ += std::strcspn(at_, "\r\n");
        skipBreak();
    }
    void skipBehind(const char* marker) {
        const char* found = std::strstr(at_, marker);
        at_ = found ? found + std::strlen(marker) : at_ + std::strlen(at_);
    }

    void variable() {
        const char name = *++at_;
        if (!name) return;
        ++at_;
        if (name == '#' || name == '$') {
            append(output_, name);
            return;
        }
        const char* value = answerer_ ? answerer_->value(name) : nullptr;
        append(output_, std::string_view(value ? value : ""));
    }

    // False at the end of a section. What is no marker stands for itself.
    bool marker() {
        if (is("#es")) return false;
        if (is("#eif")) {
            at_ += 4;
        } else if (is("#ifdef ")) {
            if (!holds(at_ + 7)) skipBehind("#endif");
            skipLine();
        } else if (is("#if ")) {
            if (holds(at_ + 4))
                for (at_ += 4; isInName(*at_);) ++at_;
            else
                skipBehind("#eif");
        } else if (is("#en") || is("#s")) {
            skipLine();
        } else {
            append(output_, *at_++);
        }
        return true;
    }

    const char* at_;
    SH_TEMPLATE_OUTPUT& output_;
    SH_TEMPLATE_ANSWERER* answerer_;
};

// Behind the section's name, or null.
const char* findSection(const char* text, const char* name) {
    const size_t length = std::strlen(name);
    while ((text = std::strstr(text, "#s"))) {
        if (!text[2]) return nullptr;
        text += 3;
        if (strncasecmp(text, name, length) == 0 && (!isInName(text[length]) || text[length] == '_'))
            return text + length;
    }
    return nullptr;
}

struct Expander final : SH_TEMPLATE_EXPANDER {
    void destroy(int32_t frees) override {
        if (frees) KzHeap_free(this);
    }
    void expand(const char* text, SH_TEMPLATE_OUTPUT* output, SH_TEMPLATE_ANSWERER* answerer) override {
        if (text && output) Expansion(text, *output, answerer).run();
    }
    void expandSection(const char* text, const char* name, SH_TEMPLATE_OUTPUT* output,
                       SH_TEMPLATE_ANSWERER* answerer) override {
        if (text && name && output) expand(findSection(text, name), output, answerer);
    }
};

}   // namespace

SH_TEMPLATE_EXPANDER* shCreateTemplateExpander() {
    void* block = KzHeap_malloc(sizeof(Expander));
    return block ? new (block) Expander : nullptr;
}
void shDestroyTemplateExpander(SH_TEMPLATE_EXPANDER* expander) {
    if (expander) expander->destroy(1);
}
