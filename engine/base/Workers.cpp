#include "engine/base/Workers.h"

#include <SDL.h>

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#ifdef __SANITIZE_THREAD__  // which doesn't see that library's own locks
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
                SDL_TLSCleanup();  // that library keeps its last error for each thread
            });
        }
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
    void rest() {
        while (help()) {
        }
        std::unique_lock hold(lock_);
        idle_.wait(hold, [this] { return busy_ == 0; });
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
            ++busy_;
            hold.unlock();
            job();
            job = {};
            hold.lock();
            if (--busy_ == 0) idle_.notify_all();
        }
    }
    std::mutex lock_;
    std::condition_variable more_, idle_;
    int busy_ = 0;
    std::deque<std::function<void()>> jobs_;
    bool ends_ = false;
    std::vector<std::thread> threads_;
};
Pool& pool() {
    static Pool one;
    return one;
}
bool alone = false;
}  // namespace

void Workers::run(std::function<void()> work) { alone ? work() : pool().add(std::move(work)); }
void Workers::rest() { pool().rest(); }
void Workers::goAlone() { alone = true; }
bool Workers::help() { return pool().help(); }
