// Arrays of the broker have a limit, since strangers could take all memory with them (small_arrays.cpp).

#pragma once

namespace small_arrays {

// While one lives, the thread's arrays may have any size: they are made for values that are there already.
class Unlimited {
public:
    Unlimited();
    ~Unlimited();
    Unlimited(const Unlimited&) = delete;
    Unlimited& operator=(const Unlimited&) = delete;

private:
    const bool before_;
};

}   // namespace small_arrays
