#pragma once
// The attributes of one element, with the layout's {placeholders} filled in. An attribute that the element never reads
// is unknown to it, and is reported as a mistake.

#include <initializer_list>

#include "engine/layout/LayoutFile.h"

class Attributes;

// The values for a layout's placeholders: the attributes of the including element, and the number and word of a
// repeated element.
struct Scope {
    const LayoutFile* file = nullptr;
    const Attributes* given = nullptr;  // of the including element; null if there is none
    std::string copyNumber, word;       // {n} and {each}

    std::string expand(std::string_view text, pugi::xml_node at) const;
};

class Attributes {
public:
    struct Item {
        std::string_view name;
        std::string value;
        const LayoutFile* file = nullptr;
        pugi::xml_node at;  // the element in the file, for messages
        mutable bool read = false;
    };

    Attributes() = default;
    Attributes(pugi::xml_node element, const Scope& scope);
    void set(const Item& item);  // replaces one with the same name
    // Adds attributes that the element doesn't set itself: first from the styles that it names, then from the style
    // with the element's own name.
    void addStyles(std::string_view element);
    const std::vector<Item>& items() const { return items_; }
    pugi::xml_node element() const { return element_; }
    std::string content;  // the text between the tags

    const Item* peek(std::string_view name) const;  // doesn't mark it as read
    const Item* find(std::string_view name) const;  // marks it as read; null also for an empty value
    bool has(std::string_view name) const { return find(name); }
    std::string text(std::string_view name, std::string_view otherwise = {}) const;
    double number(std::string_view name, double otherwise = 0) const;
    // Empty if the attribute is missing. A single number is repeated.
    std::vector<double> numbers(std::string_view name, size_t count) const;
    bool flag(std::string_view name, bool otherwise = false) const;
    Color color(std::string_view name, Color otherwise = {}) const;
    int choice(std::string_view name, std::initializer_list<std::string_view> values, int otherwise = 0) const;
    // Both return false, and leave `value` unchanged, if the attribute is missing or wrong.
    bool measure(std::string_view name, Measure& value) const;
    bool place(std::string_view name, Place& value) const;

    void reportWrong(const Item& item, std::string_view expected) const;
    void reportUnread() const;

private:
    bool addStyle(std::string_view name);

    std::vector<Item> items_;
    pugi::xml_node element_;
};
