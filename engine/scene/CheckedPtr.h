#pragma once
// What a search by name gives: a pointer that may be null, but can't crash. `->` on nothing throws, which ends the
// running call alone (Guard.h), since a pack may bring a layout that lacks what a screen asks for. Keep it with `auto`,
// not with `auto*` or a plain pointer, and that holds for the kept one, too.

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
