// The scanner: what becomes which token, and what stays pending.

#include "foundation/text/tokens.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

class Tokens : public testing::Test {
protected:
    ~Tokens() override { kzstg_end(context); }

    // The tokens as "kind:text", up to the end or the first fault.
    std::string scan(const char* text) {
        SH_TOKEN_CTX* scanner = shtokenInit(context, nullptr, text);
        std::string all;
        for (int32_t kind = 0; kind != token_end && kind != token_error;) {
            kind = 0;
            SH_TOKEN* token;
            while (!(token = shtoken(scanner, kind))) ++kind;
            if (kind != token_end)
                all += (all.empty() ? "" : " ") + std::to_string(kind) + (kind == token_error ? "" : ":");
            if (kind != token_end && kind != token_error) all += token->text;
            release(token);
        }
        shtokenEnd(scanner);
        return all;
    }

    std::string take(SH_TOKEN_CTX* scanner, int32_t kind) {
        SH_TOKEN* token = shtoken(scanner, kind);
        std::string text = token ? token->text : "(none)";
        if (token) release(token);
        return text;
    }

    void release(SH_TOKEN* token) {
        EXPECT_EQ(token->references, 1u);
        kzstg_fee(context, token);
    }

    STG_CONTEXT* context = kzstg_begin(0);
};

}   // namespace

TEST_F(Tokens, AreToldApart) {
    struct Case {
        const char* text;
        const char* tokens;
    };
    for (auto [text, tokens] : {
             Case{"a=1", "0:a 1:= 3:1"},
             Case{" a.b$c_1# .x /* 1 */ // 2\n`(){}:", "0:a.b$c_1# 6:. 0:x 2:` 8:( 9:) 12:{ 13:} 7::"},
             Case{"a<>-1,b <=/**/2", "0:a 1:<>- 3:1 1:, 0:b 1:<= 3:2"},
             Case{"12 1.5 .5 1e5 2.5E-3 #17", "3:12 4:1.5 4:.5 4:1e5 4:2.5E-3 14:#17"},
             Case{"1998-12-31 x", "15:1998-12-31 0:x"},
             Case{"1998-12-31 10:20:30", "17:1998-12-31 10:20:30"},
             Case{"10:20:30.5 7:05", "16:10:20:30.5 16:7:05"},
             Case{"1998-12", "18"},
             Case{"1998-13-45", "18"},
             Case{"1.5e", "18"},
             Case{"'open", "18"},
             Case{"'open~", "18"},
             Case{"#include <other.h>\na", "0:a"},
             Case{"#include ", "18"},
             Case{"#define a", "18"},
             Case{"/* open", ""},
         })
        EXPECT_EQ(scan(text), tokens) << text;
}

TEST_F(Tokens, ResolveEscapes) {
    struct Case {
        const char* text;
        const char* token;
    };
    for (auto [text, token] : {
             Case{R"("a~n~"b'")", "5:a\n\"b'"},
             Case{"'~h41~H7e~o102~067~~~\\~?~''", "5:A~BC~\\?'"},
             Case{"'~x~9'", "5:~x~9"},
             Case{"'~000'", "18"},
             Case{"'~256'", "18"},
             Case{"'~o400'", "18"},
             Case{"'~h4'", "18"},
         })
        EXPECT_EQ(scan(text), token) << text;
}

TEST_F(Tokens, StayPendingUntilTheirKindIsAskedFor) {
    const char* text = "one 2\n  three 'four' rest of it";
    SH_TOKEN_CTX* scanner = shtokenInit(context, nullptr, text);
    EXPECT_EQ(shtokenLine(scanner), 1);
    EXPECT_EQ(shtokenColumn(scanner), 0);
    EXPECT_EQ(take(scanner, token_integer), "(none)");
    EXPECT_EQ(shtokenCheck(scanner, token_integer), 0);
    SH_TOKEN* one = shtoken(scanner, token_name);
    SH_TOKEN* two = shtoken(scanner, token_integer);
    shtokenReject(scanner, two, token_integer);
    shtokenReject(scanner, one, token_name);
    EXPECT_EQ(take(scanner, token_name), "one");
    EXPECT_EQ(shtokenCheck(scanner, -1), 1);
    EXPECT_EQ(take(scanner, token_name), "three");
    EXPECT_EQ(shtokenLine(scanner), 2);
    EXPECT_EQ(shtokenColumn(scanner), 7);
    EXPECT_EQ(take(scanner, token_rest), "four rest of it");
    EXPECT_EQ(shtokenCheck(scanner, token_end), 1);
    shtokenEnd(scanner);
}

TEST_F(Tokens, KeepFivePendingAtMost) {
    SH_TOKEN_CTX* scanner = shtokenInit(context, nullptr, "a b c d e f");
    std::vector<SH_TOKEN*> taken;
    for (int i = 0; i < 6; ++i) taken.push_back(shtoken(scanner, token_name));
    for (SH_TOKEN* token : taken) shtokenReject(scanner, token, token_name);
    for (const char* text : {"e", "d", "c", "b", "a"}) EXPECT_EQ(take(scanner, token_name), text);
    EXPECT_EQ(shtokenCheck(scanner, token_end), 1);
    shtokenEnd(scanner);
}
