#pragma once
// Queues work for the server's thread. It takes one task from each address in turn, so that a client with many requests
// can't hold up the others. Any thread may call `enqueue`. The tasks run on the thread of the context.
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
            std::deque<std::function<void()>>& queue = waiting_[from];
            if (queue.empty()) order_.push_back(from);
            queue.push_back(std::move(work));
            if (busy_) return;
            busy_ = true;
            next();
        });
    }

private:
    void next() {
        asio::post(context_, [this] {
            const auto queue = waiting_.find(order_.front());
            order_.pop_front();
            const std::function<void()> task = std::move(queue->second.front());
            queue->second.pop_front();
            if (queue->second.empty()) waiting_.erase(queue);
            else order_.push_back(queue->first);
            busy_ = !order_.empty();
            if (busy_) next();
            task();
        });
    }

    asio::io_context& context_;
    std::map<asio::ip::address, std::deque<std::function<void()>>> waiting_;
    std::deque<asio::ip::address> order_;
    bool busy_ = false;
};
