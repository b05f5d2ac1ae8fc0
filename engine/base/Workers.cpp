#include "engine/base/Workers.h"

#include <SDL.h>

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#ifdef __SANITIZE_THREAD__  // the thread sanitizer doesn't see SDL's own locks
extern "C" const char* __tsan_default_suppressions() { return "called_from_lib:libSDL2-2.0.so"; }
#endif

namespace {
class Pool {
public:
    Pool() {
        int count = int(std::clamp(std::thread::hardware_concurrency(), 2u, 8u)) - 1;
        for (int i = 0; i < count; ++i) {
            threads_.emplace_back([this] {
                work();
                SDL_TLSCleanup();  // frees the memory in which SDL keeps the thread's last error
            });
        }
    }
    ~Pool() {
        {
            std::lock_guard lock(mutex_);
            stopping_ = true;
            jobs_.clear();
        }
        jobAdded_.notify_all();
        for (std::thread& thread : threads_) thread.join();
    }
    void add(std::function<void()> job) {
        {
            std::lock_guard lock(mutex_);
            jobs_.push_back(std::move(job));
        }
        jobAdded_.notify_one();
    }
    void waitUntilIdle() {
        while (runQueuedJob()) {
        }
        std::unique_lock lock(mutex_);
        idle_.wait(lock, [this] { return busy_ == 0; });
    }
    bool runQueuedJob() {
        std::unique_lock lock(mutex_);
        if (jobs_.empty()) return false;
        auto job = std::move(jobs_.front());
        jobs_.pop_front();
        lock.unlock();
        job();
        return true;
    }

private:
    void work() {
        for (;;) {
            std::unique_lock lock(mutex_);
            jobAdded_.wait(lock, [this] { return stopping_ || !jobs_.empty(); });
            if (stopping_) return;
            auto job = std::move(jobs_.front());
            jobs_.pop_front();
            ++busy_;
            lock.unlock();
            job();
            job = {};
            lock.lock();
            if (--busy_ == 0) idle_.notify_all();
        }
    }
    std::mutex mutex_;
    std::condition_variable jobAdded_, idle_;
    int busy_ = 0;
    std::deque<std::function<void()>> jobs_;
    bool stopping_ = false;
    std::vector<std::thread> threads_;
};
Pool& pool() {
    static Pool instance;
    return instance;
}
bool synchronous = false;
}  // namespace

void Workers::run(std::function<void()> work) {
    if (synchronous) work();
    else pool().add(std::move(work));
}
void Workers::waitUntilIdle() { pool().waitUntilIdle(); }
void Workers::runSynchronously() { synchronous = true; }
bool Workers::runQueuedJob() { return pool().runQueuedJob(); }
