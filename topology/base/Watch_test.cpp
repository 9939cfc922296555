/*
 * Checks how long operations report progress and how they stop. The first test runs each job once
 * to record its figures, then again with a callback that refuses at a chosen call, and expects the
 * cancellation to come out as an exception. The second leaves the operations out and drives a
 * throttled watch by hand, with work that never raises its figure.
 */
#include "topology/base/Watch.h"

#include <gtest/gtest.h>

#include "topology/buffer/Buffer.h"
#include "topology/operations/Overlay.h"
#include "topology/operations/Relate.h"
#include "topology/testing/Samples.h"

namespace ZEPH::topology {

TEST(Watch, ProgressRisesAndStopsTheWorkAnywhere) {
    using samples::kFrame;
    const std::vector<samples::Polygon> blobPoints = samples::Blobs(200, 20, 80), parcelPoints = samples::Parcels(8, 2);
    const samples::Features blobs(blobPoints), parcels(parcelPoints);
    const Feature tangle{Kind::Area, blobs.paths}, lines{Kind::Lines, blobs.paths};
    const double distance = 30;
    // clang-format off
    const std::pair<const char*, std::function<void(const Progress&)>> jobs[] = {
        {"overlay", [&](auto& p) { Overlay(kFrame, Operation::Difference, blobs.all, parcels.all, Kind::Area, p); }},
        {"union", [&](auto& p) { Overlay(kFrame, Operation::Union, blobs.all, parcels.all, Kind::Area, p); }},
        {"cut", [&](auto& p) { Cut(kFrame, tangle, {&lines, 1}, p); }},
        {"auto-complete", [&](auto& p) { AutoComplete(kFrame, parcels.all, {&lines, 1}, p); }},
        {"simplify", [&](auto& p) { Simplify(kFrame, tangle, p); }},
        {"relate one pair", [&](auto& p) { Relate(kFrame, blobs.all, parcels.all, p); }},
        {"unite by levels", [&](auto& p) { Unite(kFrame, blobs.all, p); }},
        {"unite a coverage", [&](auto& p) { Unite(kFrame, parcels.all, p); }},
        {"relate all", [&](auto& p) { RelateAll(kFrame, blobs.all, blobs.all, p); }},
        {"integrate", [&](auto& p) { Integrate(kFrame, blobs.all, [](uint32_t, Shape&&) {}, p); }},
        {"bevels", [&](auto& p) { Buffers(kFrame, {.joins = BufferStyle::Join::Bevel}, p).Make(lines, 90); }},
        {"a band", [&](auto& p) { Buffers(kFrame, {.outsideOnly = true}, p).Make(tangle, -20); }},
        {"buffers", [&](auto& p) { Buffers(kFrame, {}, p).Unite(blobs.all, {&distance, 1}); }},
    };
    // clang-format on
    for (const auto& [name, job] : jobs) {
        SCOPED_TRACE(name);
        std::vector<double> told;
        job([&](double done) {
            told.push_back(done);
            return true;
        });
        // Steps of 0.005 give some 200 reports for the whole range; the upper bound leaves room
        // for figures that are told again.
        ASSERT_TRUE(told.size() > 10 && told.size() < 500) << told.size();
        // Equal neighbours pass, as they must: long work without headway repeats its last figure.
        EXPECT_TRUE(std::ranges::is_sorted(told));
        EXPECT_TRUE(told.front() >= 0 && told.back() > 0.4 && told.back() <= 1) << told.back();
        // Refuses the first, a middle and the very last report. The last one is reached only if a
        // job reports at least as often as in the recording run.
        for (size_t stopAt : {size_t{1}, told.size() / 2, told.size()}) {
            size_t calls = 0;
            try {
                job([&](double) { return ++calls < stopAt; });
                ADD_FAILURE() << "not stopped at " << stopAt;
            } catch (Status status) {
                EXPECT_EQ(status, kCancelled);
                // Once refused, a job must not report again, not even while it unwinds.
                EXPECT_EQ(calls, stopAt);
            }
        }
    }
}

TEST(Watch, WorkThatMakesNoHeadwayCanBeStopped) {
    int calls = 0;
    // The third call is refused. The throttled function refers to the first one and the watch
    // points to the throttled one, so both have to outlive the watch.
    const Progress progress = [&](double) { return ++calls < 3; }, throttled = Throttled(progress);
    const Watch watch(throttled);
    watch.At(0.5);
    const auto work = [&] {
        // More than 1,048,576 units make the watch repeat its figure, which takes 1,049 rounds of
        // 1,000. The call above was the first, so the second comes after 1,049 rounds and the
        // third, which throws, after 2,098. The throttle lets both through because 0.5 equals the
        // figure it heard last.
        for (int i = 0; i < 10'000; ++i) watch.Spend(1000);
    };
    EXPECT_THROW(work(), Status);
}

}  // namespace ZEPH::topology
