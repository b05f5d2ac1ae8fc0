#pragma once
// Reference-counted smart pointers. `Ref<T>` keeps its object alive. `Weak<T>` doesn't, and becomes null when the
// object is deleted. Use them in one thread only: the counters are plain integers. `->` on a null pointer throws an
// exception, which ends only the running callback (Guard.h).

#include <cstddef>
#include <stdexcept>
#include <utility>

[[noreturn]] inline void throwNullAccess() { throw std::logic_error("a null pointer was used"); }

// Tells each `Weak` whether its object is still alive. It is deleted after the object, with the last `Weak`.
struct ControlBlock {
    int weakRefs = 0;
    bool alive = true;
};

class RefCounted {
public:
    RefCounted() = default;
    RefCounted(const RefCounted&) = delete;
    RefCounted& operator=(const RefCounted&) = delete;

    void retain() const { ++refs_; }
    void release() const {
        if (--refs_ == 0) delete this;
    }
    ControlBlock* controlBlock() const {
        if (!control_) control_ = new ControlBlock;
        return control_;
    }

protected:
    virtual ~RefCounted() {
        if (!control_) return;
        control_->alive = false;
        if (control_->weakRefs == 0) delete control_;
    }

private:
    mutable int refs_ = 0;
    mutable ControlBlock* control_ = nullptr;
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
            throwNullAccess();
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
    Weak(T* p) : p_(p), control_(p ? p->controlBlock() : nullptr) {
        if (control_) ++control_->weakRefs;
    }
    Weak(const Ref<T>& r) : Weak(r.get()) {}
    Weak(const Weak& o) : p_(o.p_), control_(o.control_) {
        if (control_) ++control_->weakRefs;
    }
    Weak(Weak&& o) noexcept : p_(std::exchange(o.p_, nullptr)), control_(std::exchange(o.control_, nullptr)) {}
    ~Weak() {
        if (control_ && --control_->weakRefs == 0 && !control_->alive) delete control_;
    }
    Weak& operator=(Weak o) noexcept {
        std::swap(p_, o.p_);
        std::swap(control_, o.control_);
        return *this;
    }
    T* get() const { return control_ && control_->alive ? p_ : nullptr; }
    T* operator->() const {
        T* p = get();
        if (!p) [[unlikely]]
            throwNullAccess();
        return p;
    }
    explicit operator bool() const { return get() != nullptr; }

private:
    T* p_ = nullptr;
    ControlBlock* control_ = nullptr;
};
