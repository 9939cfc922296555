// A sum that keeps what rounding would lose.

#pragma once

namespace ZEPH {

// Each addition's rounding error is computed exactly and summed on the side. Nothing waits for that
// side sum, so it costs little time; it also holds when a term is greater than the sum.
template <class Number>
class KahanSumOf {
public:
    constexpr KahanSumOf& operator+=(Number term) {
        const Number sum = sum_ + term;
        const Number added = sum - sum_;
        lost_ += (sum_ - (sum - added)) + (term - added);
        sum_ = sum;
        return *this;
    }

    constexpr Number Value() const { return sum_ + lost_; }

private:
    Number sum_{};
    Number lost_{};
};
using KahanSum = KahanSumOf<double>;

}  // namespace ZEPH
