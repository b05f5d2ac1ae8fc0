#pragma once
// The attributes of one layout element, with the {placeholders} of the layout filled in. They are read by name and
// type. An attribute that nobody has read is unknown to the element, and is reported.

#include <initializer_list>

#include "engine/layout/LayoutFile.h"

class Attributes;

// The values for the placeholders of a layout: the attributes of the element that includes it, and the number and word
// of a repeated element.
struct Scope {
    const LayoutFile* file = nullptr;
    const Attributes* given = nullptr;
    std::string copyNumber, word;  // the values of {n} and {each}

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
    void set(const Item& item);  // replaces an attribute with the same name
    // Adds the attributes that the element doesn't set itself: first from the styles that it names, in their order,
    // then from the style that has the element's own name.
    void addStyles(std::string_view element);
    const std::vector<Item>& items() const { return items_; }
    pugi::xml_node element() const { return element_; }
    std::string content;  // the text between the tags

    const Item* peek(std::string_view name) const;  // doesn't mark the attribute as read
    const Item* find(std::string_view name) const;  // marks the attribute as read; null also for an empty value
    bool has(std::string_view name) const { return find(name); }
    std::string text(std::string_view name, std::string_view otherwise = {}) const;
    double number(std::string_view name, double otherwise = 0) const;
    // Returns nothing if the attribute is missing. A single number is used `count` times.
    std::vector<double> numbers(std::string_view name, size_t count) const;
    bool flag(std::string_view name, bool otherwise = false) const;
    Color color(std::string_view name, Color otherwise = {}) const;
    int choice(std::string_view name, std::initializer_list<std::string_view> values, int otherwise = 0) const;
    // Both leave `value` unchanged if the attribute is missing or wrong.
    bool measure(std::string_view name, Measure& value) const;
    bool place(std::string_view name, Place& value) const;

    void reportWrong(const Item& item, std::string_view expected) const;
    void reportUnread() const;

private:
    bool addStyle(std::string_view name);

    std::vector<Item> items_;
    pugi::xml_node element_;
};
