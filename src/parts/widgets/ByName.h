#pragma once
// Finds the nodes of a layout by their names. Panels and the cells of lists are derived from this class. For any other
// node:
//
//     ByName(row).setText("title", mail.title);
//
// If the layout has no such node, this is logged once and nothing happens (CheckedPtr.h).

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
    CheckedPtr<Node> maybe(std::string_view name) const;  // for a node that only some layouts have; isn't logged
    template <class T>
    CheckedPtr<T> maybe(std::string_view name) const {
        return dynamic_cast<T*>(maybe(name).get());
    }

    void setText(std::string_view name, const std::string& text) const;
    void setPicture(std::string_view name, const std::string& picture) const;
    void setVisible(std::string_view name, bool on) const;
    // Plays the click sound before it calls `fn`. With a `gap`, taps on all guarded buttons are ignored for so many
    // seconds (AM::getButtonState). 0: the button isn't guarded.
    void onTap(std::string_view name, std::function<void()> fn, double gap = 0) const;

protected:
    void setRoot(Node* root) { root_ = root; }

private:
    Node* root_;
};
