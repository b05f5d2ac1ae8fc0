#pragma once
// The result of a search for a node: a pointer that may be null. Using `->` or `*` on null throws instead of crashing,
// and that ends only the running callback (Guard.h), since a resource pack may bring a layout that lacks a node. Store
// the result with `auto`, not with `auto*` or as a plain pointer, to keep this check.

#include "engine/base/Ref.h"

template <class T>
class CheckedPtr {
public:
    CheckedPtr(T* node) : node_(node) {}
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
