// Measures two ways of doing the same work beside each other: in turns, and by the median of the rounds.

#pragma once

#include <algorithm>
#include <chrono>
#include <vector>

struct Compared {
    double ours, rival;   // nanoseconds for one operation

    double ratio() const { return ours / rival; }   // below 1 ours is the faster one
};

template <class Work>
double nanoseconds(const Work& work) {
    auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count();
}

inline double median(std::vector<double> values) {
    auto middle = values.begin() + values.size() / 2;
    std::nth_element(values.begin(), middle, values.end());
    return *middle;
}

template <class Ours, class Rival>
Compared compareInTurns(int rounds, double operations, const Ours& ours, const Rival& rival) {
    std::vector<double> first, second;
    for (int round = 0; round < rounds; ++round) {
        first.push_back(nanoseconds(ours) / operations);
        second.push_back(nanoseconds(rival) / operations);
    }
    return {median(first), median(second)};
}
