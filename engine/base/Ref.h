#pragma once
// Counted objects (smart pointers). Ref<T> owns a share, Weak<T> only looks and reads as null once the object has gone.
// One thread only: counts are plain integers. `->` on nothing throws: that ends the running call alone (Guard.h).

#include <cstddef>
#include <stdexcept>
#include <utility>

[[noreturn]] inline void nothingThere() { throw std::logic_error("used what is not there"); }

// What a Weak keeps in place of the object itself; it outlives the object while anybody looks.
struct LifeMark {
    int lookers = 0;
    bool alive = true;
};

class Counted {
public:
    Counted() = default;
    Counted(const Counted&) = delete;
    Counted& operator=(const Counted&) = delete;

    void retain() const { ++refs_; }
    void release() const {
        if (--refs_ == 0) delete this;
    }
    LifeMark* lifeMark() const {
        if (!mark_) mark_ = new LifeMark;
        return mark_;
    }

protected:
    virtual ~Counted() {
        if (!mark_) return;
        mark_->alive = false;
        if (mark_->lookers == 0) delete mark_;
    }

private:
    mutable int refs_ = 0;
    mutable LifeMark* mark_ = nullptr;
};

template <class T>
class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* p) : p_(p) {
        if (p_) p_->retain();
    }
    Ref(const Ref& o) : Ref(o.p_) {}
    Ref(Ref&& o) noexcept : p_(std::exchange(o.p_, nullptr)) {}
    template <class U>
    Ref(const Ref<U>& o) : Ref(o.get()) {}
    ~Ref() {
        if (p_) p_->release();
    }
    Ref& operator=(Ref o) noexcept {
        std::swap(p_, o.p_);
        return *this;
    }
    T* get() const { return p_; }
    T* operator->() const {
        if (!p_) [[unlikely]]
            nothingThere();
        return p_;
    }
    T& operator*() const { return *operator->(); }
    operator T*() const { return p_; }

private:
    T* p_ = nullptr;
};

template <class T, class... Args>
Ref<T> make(Args&&... args) {
    return Ref<T>(new T(std::forward<Args>(args)...));
}

template <class T>
class Weak {
public:
    Weak() = default;
    Weak(T* p) : p_(p), mark_(p ? p->lifeMark() : nullptr) {
        if (mark_) ++mark_->lookers;
    }
    Weak(const Ref<T>& r) : Weak(r.get()) {}
    Weak(const Weak& o) : p_(o.p_), mark_(o.mark_) {
        if (mark_) ++mark_->lookers;
    }
    Weak(Weak&& o) noexcept : p_(std::exchange(o.p_, nullptr)), mark_(std::exchange(o.mark_, nullptr)) {}
    ~Weak() {
        if (mark_ && --mark_->lookers == 0 && !mark_->alive) delete mark_;
    }
    Weak& operator=(Weak o) noexcept {
        std::swap(p_, o.p_);
        std::swap(mark_, o.mark_);
        return *this;
    }
    T* get() const { return mark_ && mark_->alive ? p_ : nullptr; }
    T* operator->() const {
        T* p = get();
        if (!p) [[unlikely]]
            nothingThere();
        return p;
    }
    explicit operator bool() const { return get() != nullptr; }

private:
    T* p_ = nullptr;
    LifeMark* mark_ = nullptr;
};
