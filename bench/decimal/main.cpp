// Decimal arithmetic beside other decimal types: the compiler's own of 34 digits, and the mpdecimal library.
//
// All work on the same pairs of operands, in turns; mpdecimal keeps 19 digits, about what a result has here. Each
// line prints the median nanoseconds for one operation and the ratio: below 1 this library is the faster one.

#include <array>
#include <cstdio>
#include <random>
#include <string>

#include "../measure.h"
#include "foundation/decimals/decimal.h"

#ifdef MPDECIMAL
#include <mpdecimal.h>
#endif

namespace {

constexpr int pairs = 1024, repeat = 200, rounds = 15;

enum Operation { add, multiply, divide };
constexpr const char* names[] = {"add", "multiply", "divide"};

using Texts = std::array<std::string, 2 * pairs>;

// Numbers of up to so many digits, with so many places or, if mixed, up to as many.
Texts numbers(int digits, int places, bool mixed) {
    std::mt19937 random(1);
    Texts texts;
    for (std::string& text : texts) {
        int size = digits / 2 + static_cast<int>(random() % (digits - digits / 2)) + 1;
        text = random() % 4 ? "" : "-";
        text += static_cast<char>('1' + random() % 9);
        for (int i = 1; i < size; ++i) text += static_cast<char>('0' + random() % 10);
        int scale = std::min<int>(mixed ? random() % (places + 1) : places, size - 1);
        if (scale > 0) text.insert(text.size() - scale, ".");
    }
    return texts;
}

class Ours {
public:
    explicit Ours(Texts texts) {
        for (int i = 0; i < 2 * pairs; ++i) ConvAsciiToDecimal(&operands_[i], texts[i].data());
    }
    void run(Operation operation) {
        constexpr decltype(&AddDecimal) operations[] = {AddDecimal, MultiplyDecimal, DivideDecimal};
        for (int i = 0; i < pairs; ++i) operations[operation](&results_[i], &operands_[2 * i], &operands_[2 * i + 1]);
    }

private:
    SH_DEC operands_[2 * pairs], results_[pairs];
};

class CompilersOwn {
public:
    explicit CompilersOwn(const Texts& texts) {
        for (int i = 0; i < 2 * pairs; ++i) operands_[i] = parse(texts[i]);
    }
    void run(Operation operation) {
        for (int i = 0; i < pairs; ++i) {
            Number a = operands_[2 * i], b = operands_[2 * i + 1];
            results_[i] = operation == add ? a + b : operation == multiply ? a * b : a / b;
        }
    }

private:
    typedef float Number __attribute__((mode(TD)));

    static Number parse(const std::string& text) {
        Number value = 0, unit = 1;
        bool fraction = false;
        for (char c : text) {
            if (c == '.') fraction = true;
            if (c < '0') continue;
            value = value * 10 + (c - '0');
            if (fraction) unit = unit * 10;
        }
        return text[0] == '-' ? -value / unit : value / unit;
    }

    Number operands_[2 * pairs];
    volatile Number results_[pairs];
};

#ifdef MPDECIMAL
class Mpdecimal {
public:
    explicit Mpdecimal(const Texts& texts) {
        mpd_init(&context_, 19);
        context_.round = MPD_ROUND_HALF_UP;
        for (int i = 0; i < 2 * pairs; ++i) {
            operands_[i] = mpd_qnew();
            mpd_set_string(operands_[i], texts[i].c_str(), &context_);
        }
        for (mpd_t*& result : results_) result = mpd_qnew();
    }
    ~Mpdecimal() {
        for (mpd_t* operand : operands_) mpd_del(operand);
        for (mpd_t* result : results_) mpd_del(result);
    }
    void run(Operation operation) {
        constexpr decltype(&mpd_qadd) operations[] = {mpd_qadd, mpd_qmul, mpd_qdiv};
        uint32_t status = 0;
        for (int i = 0; i < pairs; ++i)
            operations[operation](results_[i], operands_[2 * i], operands_[2 * i + 1], &context_, &status);
    }

private:
    mpd_context_t context_;
    mpd_t *operands_[2 * pairs], *results_[pairs];
};
#endif

template <class Rival>
void compare(const char* rivalName) {
    struct {
        const char* name;
        Texts texts;
    } kinds[] = {
        {"amounts: up to 7 digits, 2 places", numbers(7, 2, false)},
        {"up to 9 digits, 0 to 4 places", numbers(9, 4, true)},
        {"up to 18 digits, 4 before the point", numbers(18, 14, false)},
    };
    std::printf("%-46s %10s %12s   ratio\n", "", "ours", rivalName);
    for (auto& kind : kinds) {
        Ours ours(kind.texts);
        Rival rival(kind.texts);
        for (Operation operation : {add, multiply, divide}) {
            auto repeated = [&](auto& side) {
                return [&] {
                    for (int i = 0; i < repeat; ++i) side.run(operation);
                };
            };
            Compared times = compareInTurns(rounds, pairs * repeat, repeated(ours), repeated(rival));
            std::printf("%-9s %-36s %7.1f ns %9.1f ns   %.2f\n", names[operation], kind.name, times.ours, times.rival,
                        times.ratio());
        }
    }
}

}   // namespace

int main() {
#ifdef MPDECIMAL
    compare<Mpdecimal>("mpdecimal");
#endif
    compare<CompilersOwn>("decimal128");
}
