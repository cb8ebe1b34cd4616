#include "distrib/transport/option_list.h"

OptionList::OptionList(const char* text)
    : heap_(kzstg_begin(0)), scanner_(heap_ ? shtokenInit(heap_, nullptr, text) : nullptr), isFaulty_(!scanner_) {}

OptionList::~OptionList() {
    if (scanner_) shtokenEnd(scanner_);
    if (heap_) kzstg_end(heap_);
}

bool OptionList::fail() {
    isFaulty_ = true;
    return false;
}

bool OptionList::take(int32_t kind, std::string* out) {
    SH_TOKEN* token = shtoken(scanner_, kind);   // freed with the heap
    if (!token) return false;
    *out = token->text;
    kind_ = kind;
    return true;
}

bool OptionList::next() {
    if (isFaulty_) return false;
    std::string sign;
    if (!isFirst_ && take(token_operator, &sign) && sign != ",") return fail();
    isFirst_ = false;
    if (shtokenCheck(scanner_, token_end)) return false;
    if (!take(token_name, &name_) || !take(token_operator, &sign) || sign != "=") return fail();
    for (int32_t kind : {token_integer, token_real, token_string, token_name})
        if (take(kind, &value_)) return true;
    return fail();
}
