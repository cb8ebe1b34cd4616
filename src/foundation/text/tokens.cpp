// A token is a piece of the source text, so it is found first and copied once. Only in quoted texts does
// the copy differ: their escapes are resolved in place, where they take less room than before.
//
// The source text stays the caller's and must outlive the scanner. A token that waits to be taken has one
// reference, which passes to the caller that takes it.

#include "foundation/text/tokens.h"

#include <cstring>
#include <string_view>

#include "foundation/dates/datetime.h"
#include "foundation/text/multibyte.h"
#include "platform/hex_digits.h"

using namespace text;

struct SH_TOKEN_CTX {
    static constexpr int32_t most_pending = 5;

    struct Pending {
        SH_TOKEN* token;
        uint16_t kind;
    };

    STG_CONTEXT* context;
    STG_POOL* pool;
    const char* at;          // the character that is read next
    uint16_t line, column;   // of that character; the column from 0
    int32_t pendingCount;
    Pending pending[most_pending];   // the newest last

    Pending& newest() { return pending[pendingCount - 1]; }
    void scan();            // makes the next token the only pending one
    SH_TOKEN* takeRest();   // what is pending, and all of the text after it
    void add(SH_TOKEN* token, uint16_t kind);
    void release(SH_TOKEN* token);
    void releasePending();

private:
    void skip(int32_t count = 1);
    void skipBlanks();
    int32_t skipDigits();
    bool skipInclude();
    bool isComment(char second) const { return at[0] == '/' && at[1] == second; }

    uint16_t findEnd();
    uint16_t findEndOfName();
    uint16_t findEndOfOperator();
    uint16_t findEndOfString();
    uint16_t findEndOfNumber();
    uint16_t findEndOfReal();
    uint16_t findEndOfDate();
    bool skipTwoDigits(char separator);
    bool skipMinutes();

    SH_TOKEN* newToken(uint32_t length);
};

namespace {

constexpr uint16_t included = 0xFFFF;   // no token: the scan goes on

bool isNameStart(char byte) {
    return static_cast<uint8_t>(byte) >= 128 || isLetter(byte);
}
bool isOneOf(char byte, const char* set) {
    return byte && std::strchr(set, byte);
}

constexpr struct {
    char letter;
    uint16_t kind;
} single_characters[] = {
    {'(', token_open},        {')', token_close},     {'.', token_point},
    {':', token_colon},       {'=', token_operator},  {'{', token_open_brace},
    {'}', token_close_brace}, {'`', token_backquote}, {0, token_end},
};

constexpr std::string_view letter_escapes = "abfnrtv?~\\\"'", letter_bytes = "\a\b\f\n\r\t\v?~\\\"'";

// Reads so many digits and goes past them; 0 when one is missing or the value is no byte.
char numberedByte(const char*& text, int32_t base, int32_t digits) {
    int32_t value = 0;
    for (; digits; --digits, ++text) {
        const int32_t digit = platform::hexDigit(*text);
        if (digit < 0 || digit >= base) return 0;
        value = value * base + digit;
    }
    return value <= 255 ? static_cast<char>(value) : 0;
}

// False for a number that is no byte.
bool resolveEscapes(char* text) {
    const char* from = text;
    while (*from) {
        if (*from != '~') {
            *text++ = *from++;
            continue;
        }
        char letter = *++from;
        size_t known = letter ? letter_escapes.find(letter) : letter_escapes.npos;
        if (known != letter_escapes.npos) {
            *text++ = letter_bytes[known];
            ++from;
        } else if (isOneOf(letter, "hHoO012")) {
            bool isHex = isOneOf(letter, "hH"), isOctal = isOneOf(letter, "oO");
            if (isHex || isOctal) ++from;
            char byte = numberedByte(from, isHex ? 16 : isOctal ? 8 : 10, isHex ? 2 : 3);
            if (!byte) return false;
            *text++ = byte;
        } else {
            *text++ = '~';
        }
    }
    *text = 0;
    return true;
}

// True for a token of any other kind.
bool isValidDate(const char* text, uint16_t kind) {
    SH_TIME value;
    switch (kind) {
    case token_date: return shdtParse(&value, text, parse_date) == 0;
    case token_time: return shdtParse(&value, text, parse_time) == 0;
    case token_date_time: return shdtParse(&value, text, parse_date_time) == 0;
    default: return true;
    }
}

}   // namespace

void SH_TOKEN_CTX::skip(int32_t count) {
    for (; count && *at; --count, ++at) {
        ++column;
        if (*at != '\n') continue;
        ++line;
        column = 0;
    }
}

void SH_TOKEN_CTX::skipBlanks() {
    for (;;) {
        if (isOneOf(*at, " \t\r\n")) {
            skip();
        } else if (isComment('*')) {
            skip(2);
            while (*at && !(at[0] == '*' && at[1] == '/')) skip();
            skip(2);
        } else if (isComment('/')) {
            while (*at && *at != '\n') skip();
        } else {
            return;
        }
    }
}

int32_t SH_TOKEN_CTX::skipDigits() {
    const char* first = at;
    while (isDigit(*at)) skip();
    return at - first;
}

// An included text is empty, so the scan goes on after its name.
bool SH_TOKEN_CTX::skipInclude() {
    const char* word = at;
    while (isLetter(*at)) skip();
    if (std::string_view(word, at) != "include") return false;
    while (*at && !isLetter(*at) && !isDigit(*at)) skip();
    if (!*at) return false;
    while (*at && !isOneOf(*at, " \r\n")) skip();
    return true;
}

uint16_t SH_TOKEN_CTX::findEnd() {
    if (isNameStart(*at)) return findEndOfName();
    if (isDigit(*at)) return findEndOfNumber();
    if (*at == '.' && isDigit(at[1])) return findEndOfReal();
    if (*at == '"' || *at == '\'') return findEndOfString();
    if (*at == '#') {
        skip();
        if (skipDigits()) return token_number_sign;
        return skipInclude() ? included : uint16_t{token_error};
    }
    for (auto [letter, kind] : single_characters)
        if (*at == letter) {
            skip();
            return kind;
        }
    return findEndOfOperator();
}

uint16_t SH_TOKEN_CTX::findEndOfName() {
    while (isNameStart(*at) || isDigit(*at) || isOneOf(*at, "#$_") ||
           (*at == '.' && (isLetter(at[1]) || isDigit(at[1]))))
        skip();
    return token_name;
}

uint16_t SH_TOKEN_CTX::findEndOfOperator() {
    do skip();
    while (*at && !isNameStart(*at) && !isDigit(*at) && !isSpace(*at) && !isOneOf(*at, "\"'(),.{}") &&
           !isComment('*') && !isComment('/'));
    return token_operator;
}

uint16_t SH_TOKEN_CTX::findEndOfString() {
    char quote = *at;
    skip();
    while (*at && *at != quote) {
        if (*at == '~') skip();
        skip();
    }
    if (!*at) return token_error;
    skip();
    return token_string;
}

uint16_t SH_TOKEN_CTX::findEndOfNumber() {
    int32_t digits = skipDigits();
    if (digits == 4 && *at == '-' && isDigit(at[1])) return findEndOfDate();
    if (digits <= 2 && *at == ':' && isDigit(at[1])) return skipMinutes() ? token_time : token_error;
    return findEndOfReal();
}

uint16_t SH_TOKEN_CTX::findEndOfReal() {
    uint16_t kind = token_integer;
    if (*at == '.') {
        skip();
        skipDigits();
        kind = token_real;
    }
    if (*at != 'e' && *at != 'E') return kind;
    skip();
    if (*at == '+' || *at == '-') skip();
    return skipDigits() ? token_real : token_error;
}

uint16_t SH_TOKEN_CTX::findEndOfDate() {
    if (!skipTwoDigits('-') || !skipTwoDigits('-')) return token_error;
    if (*at != ' ' || !isDigit(at[1]) || !isDigit(at[2]) || at[3] != ':') return token_date;
    skip(3);
    return skipMinutes() ? token_date_time : token_error;
}

bool SH_TOKEN_CTX::skipTwoDigits(char separator) {
    if (*at != separator) return false;
    skip();
    return skipDigits() == 2;
}

// And what finer parts follow.
bool SH_TOKEN_CTX::skipMinutes() {
    if (!skipTwoDigits(':')) return false;
    while ((*at == ':' || *at == '.') && isDigit(at[1])) {
        skip();
        skipDigits();
    }
    return true;
}

SH_TOKEN* SH_TOKEN_CTX::newToken(uint32_t length) {
    auto* token = static_cast<SH_TOKEN*>(kzstg_alc(context, sizeof(SH_TOKEN::references) + length + 1, pool));
    if (!token) return nullptr;
    token->references = 1;
    token->text[length] = 0;
    return token;
}

void SH_TOKEN_CTX::scan() {
    const char* first;
    uint16_t kind;
    do {
        skipBlanks();
        first = at;
        kind = findEnd();
    } while (kind == included);

    bool quoted = kind == token_string;
    uint32_t length = at - first - 2 * quoted;
    SH_TOKEN* token = newToken(length);
    if (!token) return;
    std::memcpy(token->text, first + quoted, length);
    if ((quoted && !resolveEscapes(token->text)) || !isValidDate(token->text, kind)) kind = token_error;
    add(token, kind);
}

void SH_TOKEN_CTX::add(SH_TOKEN* token, uint16_t kind) {
    if (pendingCount < most_pending)
        pending[pendingCount++] = {token, kind};
    else
        release(token);
}

void SH_TOKEN_CTX::release(SH_TOKEN* token) {
    if (--token->references == 0) kzstg_fee(context, token);
}

void SH_TOKEN_CTX::releasePending() {
    while (pendingCount) release(pending[--pendingCount].token);
}

SH_TOKEN* SH_TOKEN_CTX::takeRest() {
    uint32_t length = std::strlen(at);
    for (int32_t i = 0; i < pendingCount; ++i) length += std::strlen(pending[i].token->text);
    SH_TOKEN* rest = newToken(length);
    if (!rest) return nullptr;
    rest->text[0] = 0;
    for (int32_t i = pendingCount; i; --i) std::strcat(rest->text, pending[i - 1].token->text);
    std::strcat(rest->text, at);
    releasePending();
    while (*at) skip();
    return rest;
}

SH_TOKEN_CTX* shtokenInit(STG_CONTEXT* context, STG_POOL* pool, const char* text) {
    auto* scanner = newRecord<SH_TOKEN_CTX>(context, pool);
    if (!scanner) return nullptr;
    scanner->context = context;
    scanner->pool = pool;
    scanner->at = text ? text : "";
    scanner->line = 1;
    return scanner;
}

int32_t shtokenEnd(SH_TOKEN_CTX* scanner) {
    if (!scanner) return 0;
    scanner->releasePending();
    return kzstg_fee(scanner->context, scanner);
}

SH_TOKEN* shtoken(SH_TOKEN_CTX* scanner, int32_t kind) {
    if (!scanner->pendingCount) scanner->scan();
    if (!scanner->pendingCount) return nullptr;
    if (kind == token_rest) return scanner->takeRest();
    if (scanner->newest().kind != kind) return nullptr;
    return scanner->pending[--scanner->pendingCount].token;
}

int32_t shtokenCheck(SH_TOKEN_CTX* scanner, int32_t kind) {
    constexpr int32_t any = -1;
    if (!scanner->pendingCount) scanner->scan();
    if (!scanner->pendingCount || (kind != any && scanner->newest().kind != kind)) return 0;
    scanner->release(scanner->pending[--scanner->pendingCount].token);
    return 1;
}

void shtokenReject(SH_TOKEN_CTX* scanner, SH_TOKEN* token, int32_t kind) {
    if (token) scanner->add(token, static_cast<uint16_t>(kind));
}

uint16_t shtokenLine(SH_TOKEN_CTX* scanner) {
    return scanner->line;
}
uint16_t shtokenColumn(SH_TOKEN_CTX* scanner) {
    return scanner->column;
}

// An included text, which would have a name, is over before anyone can ask.
const char* shtokenFile(SH_TOKEN_CTX*) {
    return nullptr;
}
