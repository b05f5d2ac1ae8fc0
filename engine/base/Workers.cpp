#include "engine/base/Workers.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace {
class Pool {
public:
    Pool() {
        int count = int(std::clamp(std::thread::hardware_concurrency(), 2u, 8u)) - 1;
        for (int i = 0; i < count; ++i) threads_.emplace_back([this] { work(); });
    }
    ~Pool() {
        {
            std::lock_guard hold(lock_);
            ends_ = true;
            jobs_.clear();
        }
        more_.notify_all();
        for (std::thread& thread : threads_) thread.join();
    }
    void add(std::function<void()> job) {
        {
            std::lock_guard hold(lock_);
            jobs_.push_back(std::move(job));
        }
        more_.notify_one();
    }
    bool help() {
        std::unique_lock hold(lock_);
        if (jobs_.empty()) return false;
        auto job = std::move(jobs_.front());
        jobs_.pop_front();
        hold.unlock();
        job();
        return true;
    }

private:
    void work() {
        for (;;) {
            std::unique_lock hold(lock_);
            more_.wait(hold, [this] { return ends_ || !jobs_.empty(); });
            if (ends_) return;
            auto job = std::move(jobs_.front());
            jobs_.pop_front();
            hold.unlock();
            job();
        }
    }
    std::mutex lock_;
    std::condition_variable more_;
    std::deque<std::function<void()>> jobs_;
    bool ends_ = false;
    std::vector<std::thread> threads_;
};
Pool& pool() {
    static Pool one;
    return one;
}
}  // namespace

void Workers::run(std::function<void()> work) { pool().add(std::move(work)); }
bool Workers::help() { return pool().help(); }
