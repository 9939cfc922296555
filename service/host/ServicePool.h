// Runs jobs on threads that each own one service object.

#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

#include "Service.h"

class ServicePool {
public:
    using Job = std::function<void(Service&)>;  // throws nothing

    ServicePool(unsigned threads, const ServiceLimits& limits) {
        for (unsigned i = 0; i < threads; ++i) {
            workers_.emplace_back([this, &limits](std::stop_token stop) { Work(stop, limits); });
        }
    }

    // Does what has been posted, then ends.
    ~ServicePool() {
        for (auto& worker : workers_) worker.request_stop();
    }

    // False when as many jobs wait as may.
    bool TryPost(Job job) {
        constexpr size_t kMostWaiting = 64;
        {
            const std::lock_guard lock(mutex_);
            if (jobs_.size() >= kMostWaiting) return false;
            jobs_.push_back(std::move(job));
        }
        hasJobs_.notify_one();
        return true;
    }

private:
    void Work(const std::stop_token& stop, const ServiceLimits& limits) {
        Service service(limits);
        while (true) {
            std::unique_lock lock(mutex_);
            hasJobs_.wait(lock, stop, [&] { return !jobs_.empty(); });
            if (jobs_.empty()) return;
            const Job job = std::move(jobs_.front());
            jobs_.pop_front();
            lock.unlock();
            job(service);
        }
    }

    std::mutex mutex_;
    std::condition_variable_any hasJobs_;
    std::deque<Job> jobs_;
    std::vector<std::jthread> workers_;
};
