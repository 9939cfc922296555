/*
 * These tests run the least-squares solver, the singular value decomposition and a bit set on
 * small inputs. The solver uses its rows as working space, so each case hands over rows of its
 * own. The decomposition is judged by its properties, not by fixed factors: its parts must
 * multiply back to the matrix, and both outer ones must have orthogonal unit columns.
 */
#include "math/base/Matrix.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

#include "platform/base/BitSet.h"

namespace ZEPH {

TEST(LeastSquares, Cases) {
    using Rows = std::vector<std::array<double, 3>>;
    Rows square{{2, 1, 7}, {4, 0, 12}};
    // Exact equality holds since a square system is eliminated, here with factors that are powers
    // of two: 4x = 12 gives 3, then 2x + y = 7 gives 1.
    EXPECT_EQ(LeastSquares<2>(square), (std::array{3.0, 1.0}));
    Rows line{{0, 1, 1}, {1, 1, 3}, {2, 1, 4}, {3, 1, 4}};  // the line through four points: y = x + 1.5
    const auto fit = LeastSquares<2>(line);
    ASSERT_TRUE(fit);
    EXPECT_NEAR((*fit)[0], 1, 1e-15);
    EXPECT_NEAR((*fit)[1], 1.5, 1e-15);

    // Unbalanced, the first column would be about 1e-18 of the second and fall below the rank
    // limit.
    Rows unlike{{1e-9, 1e9, 3e9 + 2e-9}, {1e-9, -1e9, -3e9 + 2e-9}, {2e-9, 0, 4e-9}};  // columns of unlike size
    EXPECT_TRUE(LeastSquares<2>(unlike));
    // The second column is three times the first; one equation cannot fix two unknowns.
    Rows dependent{{0.1, 0.3, 1}, {0.2, 0.6, 2}, {0.7, 2.1, 3}}, few{{1, 2, 3}}, missing{{1, 2, 3}, {1, NAN, 3}};
    EXPECT_FALSE(LeastSquares<2>(dependent));
    EXPECT_FALSE(LeastSquares<2>(few));
    EXPECT_FALSE(LeastSquares<2>(missing));
}

TEST(SingularValues, PutTheMatrixTogetherAgain) {
    std::vector<Matrix3> matrices{
        kIdentity3,
        {},
        {{{1, 2, 3}, {2, 4, 6}, {3, 6, 9}}},
        {{{0, 0, 0}, {0, 5, 0}, {0, 0, 0}}},
        {{{1, 0, 0}, {0, 1, 0}, {0, 0, 0}}},
        {{{1e-9, 1, 0}, {0, 1e-9, 1}, {1, 0, 1e9}}},
    };
    // The fixed seed repeats the same matrices in every run. Elements are whole numbers from -4 to
    // 4.
    std::mt19937 random(7);
    for (int i = 0; i < 50; ++i) {
        Matrix3 m;
        for (auto& row : m)
            for (double& element : row) element = static_cast<int>(random() % 9) - 4;
        matrices.push_back(m);
    }
    for (const Matrix3& m : matrices) {
        const auto parts = Decompose(m);
        ASSERT_TRUE(parts);
        const auto& [left, values, right] = *parts;
        const Matrix3 scale{{{values[0], 0, 0}, {0, values[1], 0}, {0, 0, values[2]}}};
        const Matrix3 again = left * scale * Transposed(right);
        const Matrix3 unitLeft = Transposed(left) * left, unitRight = Transposed(right) * right;
        // At least 1, so that the zero matrix keeps a tolerance too.
        const double size = std::max({1.0, values[0], values[1], values[2]});
        for (size_t i = 0; i < 3; ++i) {
            EXPECT_GE(values[i], 0);
            for (size_t j = 0; j < 3; ++j) {
                EXPECT_NEAR(again[i][j], m[i][j], 1e-14 * size);
                EXPECT_NEAR(unitLeft[i][j], i == j, 1e-14);
                EXPECT_NEAR(unitRight[i][j], i == j, 1e-14);
            }
        }
    }
    EXPECT_FALSE(Decompose({{{1, 2, 3}, {NAN, 0, 0}, {0, 0, 1}}}));
}

TEST(BitSet, KeepsItsMembersInOrder) {
    BitSet set(130);
    for (size_t i : {129, 3, 64, 63}) set.Add(i);
    set.Remove(64);
    std::vector<size_t> members;
    set.ForEach([&](size_t i) { members.push_back(i); });
    EXPECT_EQ(members, (std::vector<size_t>{3, 63, 129}));
    EXPECT_EQ(set.Count(), 3u);
    EXPECT_TRUE(set.Has(63) && !set.Has(64) && !set.Has(1000));
}

}  // namespace ZEPH
