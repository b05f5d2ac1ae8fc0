#pragma once
// The attributes of one element, read by name and kind, with the layout's {places} filled in. What nobody read is
// unknown to the element, and is reported.

#include <initializer_list>

#include "engine/layout/LayoutFile.h"

class Attributes;

// What the places of a layout stand for: what the including element gave, and the number and
// word of a repeated element.
struct Scope {
    const LayoutFile* file = nullptr;
    const Attributes* given = nullptr;
    std::string copyNumber, word;  // {n}, {each}

    std::string expand(std::string_view text, pugi::xml_node at) const;
};

class Attributes {
public:
    struct Item {
        std::string_view name;
        std::string value;
        const LayoutFile* file = nullptr;
        pugi::xml_node at;
        mutable bool read = false;
    };

    Attributes() = default;
    Attributes(pugi::xml_node element, const Scope& scope);
    void set(const Item& item);  // replaces one of the same name
    // What the element itself leaves open: from the styles it names, in their order, then from the one named after the element.
    void addStyles(std::string_view element);
    const std::vector<Item>& items() const { return items_; }
    pugi::xml_node element() const { return element_; }
    std::string content;  // the text between the tags

    const Item* peek(std::string_view name) const;  // also an empty one
    const Item* find(std::string_view name) const;  // marks it as read; an empty value counts as absent
    bool has(std::string_view name) const { return find(name); }
    std::string text(std::string_view name, std::string_view otherwise = {}) const;
    double number(std::string_view name, double otherwise = 0) const;
    std::vector<double> numbers(std::string_view name, size_t count) const;  // none when absent; one stands for all
    bool flag(std::string_view name, bool otherwise = false) const;
    Color color(std::string_view name, Color otherwise = {}) const;
    int choice(std::string_view name, std::initializer_list<std::string_view> values, int otherwise = 0) const;
    bool measure(std::string_view name, Measure& value) const;  // left as it is when absent or wrong
    bool place(std::string_view name, Place& value) const;

    void reportWrong(const Item& item, std::string_view expected) const;
    void reportUnread() const;

private:
    bool addStyle(std::string_view name);

    std::vector<Item> items_;
    pugi::xml_node element_;
};
