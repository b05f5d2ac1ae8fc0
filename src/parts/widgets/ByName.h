#pragma once
// Reaches what a layout holds by the names it gives there. Panels and the cells of lists are one; for any other node:
//
//     ByName(row).setText("title", mail.title);
//
// A name that the layout lacks is reported once, and nothing happens (CheckedPtr.h).

#include <functional>
#include <string>
#include <string_view>

#include "engine/scene/Node.h"

class ByName {
public:
    explicit ByName(Node* root) : root_(root) {}

    CheckedPtr<Node> node(std::string_view name) const;
    template <class T>
    CheckedPtr<T> node(std::string_view name) const {
        return dynamic_cast<T*>(node(name).get());
    }
    CheckedPtr<Node> maybe(std::string_view name) const;  // one that only some layouts have
    template <class T>
    CheckedPtr<T> maybe(std::string_view name) const {
        return dynamic_cast<T*>(maybe(name).get());
    }

    void setText(std::string_view name, const std::string& text) const;
    void setPicture(std::string_view name, const std::string& picture) const;
    void setVisible(std::string_view name, bool on) const;
    // Plays the click sound, then calls. `gap`: seconds in which further taps anywhere on guarded buttons are dropped;
    // 0: unguarded.
    void onTap(std::string_view name, std::function<void()> fn, double gap = 0) const;

protected:
    void setRoot(Node* root) { root_ = root; }

private:
    Node* root_;
};
