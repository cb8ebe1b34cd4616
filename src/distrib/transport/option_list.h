// Texts such as "BufSize=4096, Log='smi.log'": names with values, which commas may part.

#pragma once

#include <cstdint>
#include <string>

#include "foundation/text/tokens.h"

class OptionList {
public:
    explicit OptionList(const char* text);   // which must outlive it
    ~OptionList();
    OptionList& operator=(OptionList&&) = delete;

    bool next();                                  // false at the end, and at a fault
    bool isFaulty() const { return isFaulty_; }   // what came before it has been read
    const std::string& name() const { return name_; }
    const std::string& value() const { return value_; }
    bool isNumber() const { return kind_ == token_integer || kind_ == token_real; }
    bool isQuoted() const { return kind_ == token_string; }

private:
    bool take(int32_t kind, std::string* out);
    bool fail();

    STG_CONTEXT* heap_;
    SH_TOKEN_CTX* scanner_;
    bool isFaulty_ = false, isFirst_ = true;
    std::string name_, value_;
    int32_t kind_ = token_end;
};
