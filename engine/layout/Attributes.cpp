/*
 * Turns the attributes of an XML element into typed values, and warns about those that can't be
 * read. The constructor fills in the placeholders of each value, and `addStyles` then appends what
 * the element leaves open. The typed readers go through `find`, which marks an attribute as read,
 * so `reportUnread` makes sense only after the last of them. `peek` and `find` return pointers
 * into the list, which may dangle once `set` or `addStyles` has added to it.
 */
#include "engine/layout/Attributes.h"

#include <algorithm>

namespace {
// Replaces a backslash followed by an n, as typed in the layout, with one line break.
std::string withLineBreaks(std::string text) {
    for (size_t at = text.find("\\n"); at != text.npos; at = text.find("\\n", at)) text.replace(at, 2, "\n");
    return text;
}
}  // namespace

// Looks for a value in a fixed order: copy number, word, attribute of the including element,
// default after the equals sign. With no `w` given, {w=120} becomes 120, while {w} becomes nothing
// and causes a warning. Inserted values go straight to the output, so placeholders inside them
// aren't expanded again.
std::string Scope::expand(std::string_view text, pugi::xml_node at) const {
    std::string out;
    while (true) {
        size_t start = text.find('{'), end = text.find('}', start);
        // An opening brace that is never closed isn't a placeholder, and stays in the text as it
        // is.
        if (start == text.npos || end == text.npos) return withLineBreaks(out.append(text));
        out.append(text.substr(0, start));
        std::string_view placeholder = text.substr(start + 1, end - start - 1);
        text.remove_prefix(end + 1);
        size_t equals = placeholder.find('=');
        std::string_view name = placeholder.substr(0, equals);
        if (name == "n" && !copyNumber.empty()) {
            out += copyNumber;
        } else if (name == "each" && !word.empty()) {
            // `peek` also finds an empty value. So an attribute that was given as empty replaces
            // the default.
            out += word;
        } else if (const Attributes::Item* item = given ? given->peek(name) : nullptr) {
            out += item->value;
        } else if (equals != placeholder.npos) {
            out += placeholder.substr(equals + 1);
        } else {
            file->warn(at, "nothing was given for {" + std::string(name) + "}, and it has no default");
        }
    }
}

Attributes::Attributes(pugi::xml_node element, const Scope& scope) : element_(element) {
    for (pugi::xml_attribute attribute : element.attributes()) {
        // The name is only a view into the XML document, which must therefore outlive this list.
        // The value is a copy.
        items_.push_back({attribute.name(), scope.expand(attribute.value(), element), scope.file, element});
    }
}

void Attributes::set(const Item& item) {
    for (Item& old : items_) {
        if (old.name == item.name) {
            old = item;
            return;
        }
    }
    items_.push_back(item);
}

void Attributes::addStyles(std::string_view element) {
    if (const Item* style = find("style")) {
        const Item item = *style;  // a copy, because `addStyle` adds to the list
        for (std::string_view name : splitWords(item.value)) {
            if (!addStyle(name)) reportWrong(item, "names of styles in res/styles.xml");
        }
    }
    // The element's own style comes last, because `addStyle` never replaces an attribute that is
    // already there. For the same reason the first of several named styles wins.
    addStyle(element);
}

bool Attributes::addStyle(std::string_view name) {
    const LayoutFile& styles = LayoutFile::styles();
    for (pugi::xml_node style : styles.root.children("style")) {
        if (name != style.attribute("name").value()) continue;
        for (pugi::xml_attribute attribute : style.attributes()) {
            std::string_view attributeName = attribute.name();
            constexpr bool kRead = true;  // a style may have attributes that this element doesn't know
            // `peek` finds empty attributes too. An element can thus set an attribute to "" to
            // keep out the style's value, and the readers then use their own default.
            if (attributeName != "name" && !peek(attributeName))
                items_.push_back({attributeName, attribute.value(), &styles, style, kRead});
        }
        return true;
    }
    return false;
}

const Attributes::Item* Attributes::peek(std::string_view name) const {
    for (const Item& item : items_) {
        if (item.name == name) return &item;
    }
    return nullptr;
}

const Attributes::Item* Attributes::find(std::string_view name) const {
    const Item* item = peek(name);
    if (!item) return nullptr;
    // Marked before the test for an empty value, so that an attribute left empty isn't reported as
    // unknown.
    item->read = true;
    return item->value.empty() ? nullptr : item;
}

std::string Attributes::text(std::string_view name, std::string_view otherwise) const {
    const Item* item = find(name);
    return item ? item->value : std::string(otherwise);
}

double Attributes::number(std::string_view name, double otherwise) const {
    const Item* item = find(name);
    double value = otherwise;
    if (item && !readNumber(item->value, value)) {
        reportWrong(*item, "a number");
        return otherwise;
    }
    return value;
}

std::vector<double> Attributes::numbers(std::string_view name, size_t count) const {
    const Item* item = find(name);
    if (!item) return {};
    std::vector<double> values;
    for (std::string_view word : splitWords(item->value)) {
        if (!readNumber(word, values.emplace_back())) values.clear();
    }
    // With a count of 4, "12" becomes 12 12 12 12. Two or three numbers would be reported, and the
    // result would be empty.
    if (values.size() == 1) values.resize(count, values[0]);
    if (values.size() == count) return values;
    reportWrong(*item, std::to_string(count) + (count == 1 ? " number" : " numbers"));
    return {};
}

bool Attributes::flag(std::string_view name, bool otherwise) const {
    const Item* item = find(name);
    if (!item) return otherwise;
    if (item->value != "true" && item->value != "false") reportWrong(*item, "true or false");
    return item->value == "true";
}

Color Attributes::color(std::string_view name, Color otherwise) const {
    const Item* item = find(name);
    Color value = otherwise;
    if (item && !readColor(item->value, value)) reportWrong(*item, "a colour such as #6A6CA5");
    return value;
}

// Returns the position in `values`: for left, centre, right, the word "right" gives 2. Callers
// cast this to an enum, so their words must stand in the enum's order.
int Attributes::choice(std::string_view name, std::initializer_list<std::string_view> values, int otherwise) const {
    const Item* item = find(name);
    if (!item) return otherwise;
    auto found = std::find(values.begin(), values.end(), item->value);
    if (found != values.end()) return int(found - values.begin());
    std::string list;
    for (std::string_view value : values) list.append(list.empty() ? "" : ", ").append(value);
    reportWrong(*item, "one of " + list);
    return otherwise;
}

bool Attributes::measure(std::string_view name, Measure& value) const {
    const Item* item = find(name);
    Measure read;
    if (!item) return false;
    if (!Measure::read(item->value, read)) {
        reportWrong(*item, "a measure such as 120 or 50%-20");
        return false;
    }
    value = read;
    return true;
}

bool Attributes::place(std::string_view name, Place& value) const {
    const Item* item = find(name);
    Place read;
    if (!item) return false;
    if (!Place::read(item->value, read)) {
        reportWrong(*item, "two measures such as 120 50%-20");
        return false;
    }
    value = read;
    return true;
}

// Uses `item.file` without a test, so an item that is passed to `set` needs its file. The warning
// names the place where the attribute was written, which for a style is the style's element.
void Attributes::reportWrong(const Item& item, std::string_view expected) const {
    item.file->warn(item.at, std::string(item.name) + "=\"" + item.value + "\" should be " + std::string(expected));
}

void Attributes::reportUnread() const {
    for (const Item& item : items_) {
        if (!item.read) {
            item.file->warn(item.at,
                            "<" + std::string(item.at.name()) + "> knows no attribute " + std::string(item.name));
        }
    }
}
