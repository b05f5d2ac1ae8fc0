#pragma once
// The result of a search for a node: a pointer that may be null. Using `->` or `*` on null throws instead of crashing,
// and that ends only the running callback (Guard.h), since a resource pack may bring a layout that lacks a node. To keep
// this check, store the result with `auto` or as a CheckedPtr, and pass it to functions that take a CheckedPtr. Use a
// plain pointer only where null is tested.

#include <type_traits>

#include "engine/base/Ref.h"

template <class T>
class CheckedPtr {
public:
    CheckedPtr(T* node = nullptr) : node_(node) {}
    // also from a pointer to a derived class, and from a `Ref`
    template <class Pointer>
    requires std::is_convertible_v<Pointer, T*> CheckedPtr(const Pointer& node) : node_(node) {}
    operator T*() const { return node_; }
    T* get() const { return node_; }
    T* operator->() const {
        if (!node_) [[unlikely]]
            throwNullAccess();
        return node_;
    }
    T& operator*() const { return *operator->(); }

private:
    T* node_;
};
