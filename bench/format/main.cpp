// Numbers through a mask that is compiled once, beside `snprintf` of a double with "%.2f".
//
// Each line formats the same values with both, in turns, and prints the median of the rounds: nanoseconds a
// value, and the ratio. Below 1 the mask is the faster way.

#include <cstdio>
#include <random>
#include <vector>

#include "../measure.h"
#include "foundation/formats/display_format.h"

namespace {

constexpr int rounds = 31, repetitions = 20;
constexpr uint32_t limit = 60;

std::vector<double> amounts() {
    std::mt19937 random(1);
    std::vector<double> values(4096);
    for (double& value : values) value = static_cast<int32_t>(random() >> random() % 24) / 100.0;
    return values;
}

uint32_t written;   // keeps the work from being left out

template <class Value, class Format>
void compare(const char* name, const char* mask, const std::vector<Value>& values, Format format) {
    char compiled[100], out[limit + 1];
    if (shformatCmplNumericMask(compiled, mask, sizeof compiled)) return;
    const std::vector<double> same = amounts();
    auto throughMask = [&] {
        for (int i = 0; i < repetitions; ++i)
            for (const Value& value : values) written += format(out, limit, compiled, value) + out[0];
    };
    auto throughPrintf = [&] {
        for (int i = 0; i < repetitions; ++i)
            for (double value : same) written += std::snprintf(out, sizeof out, "%.2f", value) + out[0];
    };
    Compared times = compareInTurns(rounds, double{repetitions} * same.size(), throughMask, throughPrintf);
    std::printf("%-8s %-22s %6.0f ns %6.0f ns %6.2f\n", name, mask, times.ours, times.rival, times.ratio());
}

}   // namespace

int main() {
    const std::vector<double> doubles = amounts();
    std::vector<SH_DEC> decimals(doubles.size());
    for (size_t i = 0; i < doubles.size(); ++i) ConvDoubleToDecimalRound(&decimals[i], doubles[i], 2);
    auto showDouble = [](char* out, uint32_t room, const char* compiled, double value) {
        return shformatDouble(out, room, compiled, value, format_by_value);
    };
    auto showDecimal = [](char* out, uint32_t room, const char* compiled, const SH_DEC& value) {
        return shformatDecimal(out, room, compiled, &value, format_by_value);
    };

    std::printf("%-8s %-22s %9s %9s %6s\n", "value", "mask", "mask", "snprintf", "ratio");
    for (const char* mask : {"0.00", "#,##0.00", "#,##0.00;(#,##0.00)", "[GENERAL]"}) {
        compare("double", mask, doubles, showDouble);
        compare("decimal", mask, decimals, showDecimal);
    }
    return written == 0;
}
