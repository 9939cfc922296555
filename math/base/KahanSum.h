// A sum that keeps what rounding would lose.

#pragma once

namespace ZEPH {

// Each addition's rounding error is computed exactly and summed on the side. Nothing waits for that
// side sum, so it costs little time; it also holds when a term is greater than the sum.
class KahanSum {
public:
    constexpr KahanSum& operator+=(double term) {
        const double sum = sum_ + term;
        const double added = sum - sum_;
        lost_ += (sum_ - (sum - added)) + (term - added);
        sum_ = sum;
        return *this;
    }

    constexpr double Value() const { return sum_ + lost_; }

private:
    double sum_ = 0;
    double lost_ = 0;
};

}  // namespace ZEPH
