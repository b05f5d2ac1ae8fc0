#pragma once
// A fair queue for the server's attention. Each address has its turn with one thing at a time, so that nobody who asks for
// much holds up the others. Any thread may ask; the work is done on the context's own.
#define ASIO_STANDALONE
#include <asio.hpp>
#include <deque>
#include <functional>
#include <map>
#include <utility>

class FairQueue {
public:
    explicit FairQueue(asio::io_context& context) : context_(context) {}

    void enqueue(const asio::ip::address& from, std::function<void()> work) {
        asio::dispatch(context_, [this, from, work = std::move(work)]() mutable {
            std::deque<std::function<void()>>& theirs = waiting_[from];
            if (theirs.empty()) order_.push_back(from);
            theirs.push_back(std::move(work));
            if (!std::exchange(busy_, true)) next();
        });
    }

private:
    void next() {
        asio::post(context_, [this] {
            const auto theirs = waiting_.find(order_.front());
            order_.pop_front();
            const std::function<void()> work = std::move(theirs->second.front());
            theirs->second.pop_front();
            if (theirs->second.empty()) waiting_.erase(theirs);
            else order_.push_back(theirs->first);
            busy_ = !order_.empty();
            if (busy_) next();
            work();
        });
    }

    asio::io_context& context_;
    std::map<asio::ip::address, std::deque<std::function<void()>>> waiting_;
    std::deque<asio::ip::address> order_;
    bool busy_ = false;
};
