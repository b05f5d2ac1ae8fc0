/*
 * Finds nodes of the current scene by name, class or visible text, and tells whether a finger
 * could reach them. A name is split into parts and an optional number, and compared with the whole
 * tree. The matches that can be seen come first, so the number counts those before covered and
 * hidden ones. Visibility, clipping, enabled state and the widgets that Input reports at a point
 * together decide about a tap, both for `tapPoint` and for the outline. Apart from class names,
 * nothing is remembered between calls, so each search walks the scene as it is now.
 */
#include "driver/Finder.h"

#include <cxxabi.h>

#include <typeindex>

#include "engine/input/Touch.h"
#include "engine/scene/Stage.h"
#include "engine/text/BitmapText.h"
#include "engine/text/Font.h"
#include "engine/text/RichText.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Widgets.h"

namespace {
// Empty parts in front or in the middle are kept, an empty one at the end is not: "a//b" gives
// three parts, "a/" gives one, and "" gives none.
std::vector<std::string> split(const std::string& text, char at) {
    std::vector<std::string> parts;
    std::istringstream rest(text);
    for (std::string part; std::getline(rest, part, at);) parts.push_back(part);
    return parts;
}

// Whether a visible child of the node shows exactly this text.
bool hasText(const Node& node, const std::string& text) {
    return std::ranges::any_of(node.children(), [&text](const Ref<Node>& child) {
        return child->visible() && Finder::ownText(*child) == text;
    });
}

// Whether the node has this name or class, or shows it as a text. Names and classes are never Chinese, so only a
// Chinese name is compared with texts.
bool isCalled(const Node& node, const std::string& name) {
    if (node.name() == name || Finder::kind(node) == name) return true;
    // In UTF-8, every byte of a character outside ASCII is at least 0x80. The parameter must be
    // unsigned, since a plain char can be negative there.
    const auto isNonAscii = [](unsigned char byte) { return byte >= 0x80; };
    return std::ranges::any_of(name, isNonAscii) && hasText(node, name);
}

// "a/b/c": the node is c, somewhere below a b, which is below an a.
bool matches(const Node& node, const std::vector<std::string>& names) {
    // The last part must fit the node itself. The check for an empty list also keeps the
    // subtraction below from wrapping around.
    if (names.empty() || !isCalled(node, names.back())) return false;
    size_t remaining = names.size() - 1;
    // Climbs once and takes the nearest ancestor that fits each part. This misses nothing, since
    // the nearest one leaves the most ancestors for the remaining parts. Others may lie in
    // between: "a/b" also finds a b in an x in an a.
    for (const Node* ancestor = node.parent(); ancestor && remaining > 0; ancestor = ancestor->parent()) {
        if (isCalled(*ancestor, names[remaining - 1])) --remaining;
    }
    return remaining == 0;
}

// Visits a node before its children, so "#2" counts in this order among equally visible nodes.
// `visit` must not add or remove children, because the loop is still running over them.
template <class F>
void walk(Node& node, F&& visit) {
    visit(node);
    for (const Ref<Node>& child : node.children()) walk(*child, visit);
}

// Whether the node's class belongs to the engine. Other classes are screens and their parts, which have telling names.
bool isEngineWidget(const Node& node) {
    // Compares the exact class. A class derived from one of these counts as a screen or a part of
    // one, unless it is listed too.
    static const std::set<std::string> kEngineWidgets{"Node",      "Panel",      "Image",     "Button",     "CheckBox",
                                                      "Bar",       "Slider",     "Text",      "BitmapText", "RichText",
                                                      "TextField", "ScrollView", "ListView",  "TableView",  "TableCell",
                                                      "PageView",  "Skeleton",   "FlowPanel", "Particles"};
    return kEngineWidgets.count(Finder::kind(node)) > 0;
}

std::string quoted(const Node& node) { return "'" + Finder::path(node) + "'"; }

// Returns why the node can't be seen at this point, or "" if it can.
std::string whyUnseen(const Node& node, Vec2 point) {
    // Starts at the node, so the reason names the nearest hidden one.
    for (const Node* at = &node; at; at = at->parent()) {
        if (!at->visible()) return at == &node ? "it is hidden" : quoted(*at) + " around it is hidden";
    }
    Rect screen{0, 0, Stage::size().width, Stage::size().height};
    if (!screen.contains(point)) return "it is outside the screen";
    // Starts at the parent, because a node's own clipping cuts off its children, not itself.
    for (const Node* at = node.parent(); at; at = at->parent()) {
        if (at->clipping() && !at->containsPoint(point)) return "it is out of the view of " + quoted(*at);
    }
    return {};
}

// Returns the node that receives touches of this one: the node itself or the nearest one above it. Null if there is
// none.
const Node* touchTarget(const Node& node) {
    const Node* at = &node;
    while (at && !at->touchEnabled()) at = at->parent();
    return at;
}

// Returns why a tap at this point doesn't reach the node, or "" if it does.
std::string obstacle(const Node& node, Vec2 point) {
    if (std::string why = whyUnseen(node, point); !why.empty()) return why;
    for (const Node* at = &node; at; at = at->parent()) {
        if (!at->enabled()) return at == &node ? "it is disabled" : quoted(*at) + " around it is disabled";
    }
    // Differs from the node if the node accepts no touches itself, such as a picture in a button.
    const Node* target = touchTarget(node);
    std::vector<Node*> widgets = Input::widgetsAt(point);
    for (const Node* widget : widgets) {
        // A node that accepts no touches itself can be tapped if it contains a widget at this point.
        if (widget == target || (target != &node && widget->isPartOf(&node))) return {};
    }
    // Only checked now, because a node without a target may still have passed above through a
    // widget inside it.
    if (!target) return "it accepts no touches";
    if (widgets.empty()) return "it has no area that can be touched";
    return quoted(*widgets.back()) + " covers it";
}

// Returns 0 if the node can be seen, 1 if it is covered or out of view, 2 if it is hidden.
int rank(const Node& node) {
    if (!node.visibleInTree()) return 2;
    Vec2 point = Finder::middle(node);
    // The node and all above it are visible here, so a reason can only be the edge of the screen
    // or a clipping ancestor.
    if (!whyUnseen(node, point).empty()) return 1;
    for (const Node* widget : Input::widgetsAt(point)) {
        // Neither a widget inside the node nor one around it counts as a cover. Only the middle is
        // tested, so a node covered just at its edge still has rank 0.
        if (!widget->isPartOf(&node) && !node.isPartOf(widget) && isDrawnAbove(*widget, node)) return 1;
    }
    return 0;
}

// A name that was split into its parts: "a/b#2" is the second b below an a.
struct ParsedName {
    std::vector<std::string> names;
    size_t index = 1;  // counted from 1

    explicit ParsedName(std::string name) {
        // Six digits always fit into the result of `stoul`, which would otherwise throw. A longer
        // number stays part of the name.
        constexpr size_t kMostDigits = 6;
        // For "a/b#2", `at` is 3 and `digits` is 1, which gives index 2 and the name "a/b". A "#"
        // with nothing or with other characters behind it stays in the name.
        size_t at = name.rfind('#'), digits = at == std::string::npos ? 0 : name.size() - at - 1;
        if (digits > 0 && digits <= kMostDigits && name.find_first_not_of("0123456789", at + 1) == std::string::npos) {
            index = std::stoul(name.substr(at + 1));
            name.erase(at);
        }
        names = split(name, '/');
    }
};

std::vector<Node*> everyNode() {
    std::vector<Node*> found;
    // Without a scene, the list is empty, so searches find nothing instead of failing.
    if (Stage::scene()) walk(*Stage::scene(), [&](Node& node) { found.push_back(&node); });
    return found;
}

// Returns all nodes with this name, those that can be seen first.
std::vector<Node*> allCalled(const std::vector<std::string>& names) {
    std::vector<Node*> found = everyNode();
    std::erase_if(found, [&](Node* node) { return !matches(*node, names); });
    // A single match needs no order, which saves asking Input for the widgets.
    if (found.size() < 2) return found;
    std::map<Node*, int> ranks;
    // Ranks each node once before sorting, rather than at every comparison.
    for (Node* node : found) ranks[node] = rank(*node);
    // Stable, so nodes of the same rank keep their order in the tree, and a number keeps its
    // meaning while the scene doesn't change.
    std::stable_sort(found.begin(), found.end(), [&](Node* a, Node* b) { return ranks[a] < ranks[b]; });
    return found;
}

// Returns how many letters must be inserted, deleted or replaced to turn one text into the other.
size_t distance(const std::string& a, const std::string& b) {
    // Keeps one row of the table of edit distances: `row[j]` is the distance between the part of
    // `a` read so far and the first j characters of `b`. At first, nothing of `a` is read, so j
    // insertions are needed.
    std::vector<size_t> row(b.size() + 1);
    for (size_t j = 0; j <= b.size(); ++j) row[j] = j;
    for (size_t i = 1; i <= a.size(); ++i) {
        // `corner` is the value of the previous row at j - 1, which is saved before it is
        // overwritten. From "ab" to "b", the row goes from 0, 1 to 1, 1 and then 2, 1, so the
        // distance is 1.
        size_t corner = std::exchange(row[0], i);
        for (size_t j = 1; j <= b.size(); ++j) {
            size_t change = corner + (a[i - 1] != b[j - 1]);
            corner = std::exchange(row[j], std::min({row[j] + 1, row[j - 1] + 1, change}));
        }
    }
    return row.back();
}

std::string number(double value) { return std::to_string(std::lround(value)); }

// Describes the node's state for the outline: "disabled, opacity 128".
std::string flags(const Node& node) {
    std::vector<std::string> found;
    if (!node.visible()) found.push_back("hidden");
    if (!node.enabled()) found.push_back("disabled");
    // Hidden nodes are left out, since "hidden" already explains why they can't be touched.
    if (node.touchEnabled() && node.visibleInTree()) {
        std::string why;
        bool reached = Finder::tapPoint(node, &why).has_value();
        // A disabled node gets no second reason, but an enabled one in a disabled parent does.
        if (reached) found.push_back("touch");
        else if (node.enabled()) found.push_back("no touch: " + why);
    }
    if (node.opacity() < 255) found.push_back("opacity " + std::to_string(node.opacity()));
    if (node.grey()) found.push_back("grey");
    if (node.globalOrder()) found.push_back("global " + std::to_string(node.globalOrder()));
    if (auto check = dynamic_cast<const CheckBox*>(&node); check && check->ticked()) found.push_back("ticked");
    if (auto bar = dynamic_cast<const Bar*>(&node)) found.push_back(number(bar->percent()) + " %");
    if (auto slider = dynamic_cast<const Slider*>(&node)) found.push_back(number(slider->percent()) + " %");
    std::string all;
    for (const std::string& flag : found) all += (all.empty() ? "" : ", ") + flag;
    return all;
}

std::string padded(std::string text, size_t width) {
    // Counts characters instead of bytes, so that Chinese names don't shift the columns.
    size_t length = Utf8::length(text);
    // A text that fills its column still gets a blank, so it never runs into the next one.
    return length < width ? text + std::string(width - length, ' ') : text + " ";
}

void outline(const Node& node, int depth, std::ostream& out) {
    // Widths of the columns.
    constexpr size_t kNames = 36, kKinds = 13, kPlaces = 10, kSizes = 10;
    // The middle is printed as "x,y", the form in which Driver accepts a point instead of a name.
    Vec2 at = Finder::middle(node);
    std::string line = padded(std::string(depth * 2, ' ') + (node.name().empty() ? "-" : node.name()), kNames);
    line += padded(Finder::kind(node), kKinds) + padded(number(at.x) + "," + number(at.y), kPlaces);
    line += padded(number(node.width()) + "x" + number(node.height()), kSizes) + flags(node);
    if (std::string text = Finder::ownText(node); !text.empty())
        line += (line.back() == ' ' ? "\"" : "  \"") + text + "\"";
    // A text with several lines would otherwise break the rule of one line for each node.
    std::replace(line.begin(), line.end(), '\n', ' ');
    out << line.substr(0, line.find_last_not_of(' ') + 1);

    // Lists nothing below a hidden node, unless the outline was asked for that node.
    if (!node.visible() && depth > 0 && !node.children().empty()) {
        // Starts at -1 because `walk` also visits the node itself, which isn't below.
        int below = -1;
        // `walk` takes a node that can be changed, but this function only counts.
        walk(const_cast<Node&>(node), [&](const Node&) { ++below; });
        out << " (" << below << " more below)\n";
        return;
    }
    out << "\n";
    for (const Ref<Node>& child : node.children()) outline(*child, depth + 1, out);
}
}  // namespace

namespace Finder {
std::string kind(const Node& node) {
    // Demangling allocates memory, so each class is demangled once and then looked up by its type.
    static std::map<std::type_index, std::string> names;
    auto [found, isNew] = names.try_emplace(typeid(node));
    if (isNew) {
        int status = 0;
        // The result comes from `malloc`, so it must be released with `free`, not `delete`.
        std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(typeid(node).name(), nullptr, nullptr, &status),
                                                    std::free);
        // If demangling fails, the result is null, and the raw name is used.
        found->second = name ? name.get() : typeid(node).name();
        // Drops namespaces and enclosing classes: "ui::Shop" becomes "Shop".
        if (size_t at = found->second.rfind("::"); at != std::string::npos) found->second.erase(0, at + 2);
    }
    return found->second;
}

Node* find(const std::string& name) {
    ParsedName parsed(name);
    std::vector<Node*> found = allCalled(parsed.names);
    // Numbers count from 1, so "#0" finds nothing, like a number beyond the last match.
    return parsed.index >= 1 && parsed.index <= found.size() ? found[parsed.index - 1] : nullptr;
}

std::string notFoundText(const std::string& name) {
    constexpr int kMaxSuggestions = 4;
    ParsedName parsed(name);
    // The name itself exists, so only the number was wrong: with two nodes b, "b#3" gives "only 2
    // of that name".
    if (size_t count = allCalled(parsed.names).size()) {
        return "there is no '" + name + "', only " + std::to_string(count) + " of that name";
    }
    std::string last = parsed.names.empty() ? "" : parsed.names.back();
    // The set sorts by difference and then by name, and lists a name shared by many nodes just
    // once.
    std::set<std::pair<size_t, std::string>> similar;
    for (Node* node : everyNode()) {
        for (const std::string& other : {node->name(), kind(*node)}) {
            if (other.empty()) continue;
            // A name that contains the wanted one counts as a single mistake, however much longer
            // it is. Up to two letters occur in too many names for that.
            bool inside = last.size() > 2 && other.find(last) != std::string::npos;
            size_t difference = inside ? 1 : distance(last, other);
            // Longer names may differ more: 4 letters allow 2 mistakes, 8 allow 3. If the last
            // part fits exactly, the parts before it were wrong, so the path shows where such a
            // node really is.
            if (difference <= 1 + last.size() / 4) similar.emplace(difference, other == last ? path(*node) : other);
        }
    }
    std::string text = "there is no '" + name + "'";
    int listed = 0;
    for (const auto& [difference, other] : similar) {
        if (++listed > kMaxSuggestions) break;
        text += (listed == 1 ? "; similar: " : ", ") + other;
    }
    return text;
}

// Doesn't check for covers, so a node in this list may still have no `tapPoint`.
std::vector<Node*> touchables() {
    std::vector<Node*> found = everyNode();
    std::erase_if(found, [](Node* node) { return !node->touchEnabled() || !node->visibleInTree(); });
    return found;
}

Vec2 middle(const Node& node) { return node.worldPoint({node.width() / 2, node.height() / 2}); }

// Tries nine points, the middle first, so a partly covered node can still be tapped. In a node of
// 100 x 50, these are 50,25, then 50,10 and 50,40, then the same heights at 20 and at 80.
std::optional<Vec2> tapPoint(const Node& node, std::string* why) {
    std::string firstReason;
    for (double x : {0.5, 0.2, 0.8}) {
        for (double y : {0.5, 0.2, 0.8}) {
            Vec2 point = node.worldPoint({node.width() * x, node.height() * y});
            std::string reason = obstacle(node, point);
            if (reason.empty()) return point;
            // Keeps the reason for the middle, which describes the node better than one for a
            // point near its edge.
            if (firstReason.empty()) firstReason = reason;
        }
    }
    if (why) *why = firstReason;
    return {};
}

// Prefers the nearest screen or part around the node: a button "ok" in a picture in a Shop becomes
// "Shop/ok". Such a path can be used as a name again.
std::string path(const Node& node) {
    std::string own = node.name().empty() ? kind(node) : node.name();
    if (!isEngineWidget(node)) return own;
    std::string parentName;
    // Stops below the topmost node, whose name would tell nothing about the place.
    for (const Node* at = node.parent(); at && at->parent(); at = at->parent()) {
        if (!isEngineWidget(*at)) return kind(*at) + "/" + own;
        // Remembers the nearest ancestor that has a name, in case there are only engine widgets up
        // to the top.
        if (parentName.empty()) parentName = at->name();
    }
    return parentName.empty() ? own : parentName + "/" + own;
}

std::string ownText(const Node& node) {
    if (auto text = dynamic_cast<const Text*>(&node)) return text->text();
    if (auto bitmapText = dynamic_cast<const BitmapText*>(&node)) return bitmapText->text();
    if (auto field = dynamic_cast<const TextField*>(&node)) return field->text();
    if (auto rich = dynamic_cast<const RichText*>(&node)) return rich->plainText();
    return {};
}

std::vector<std::string> texts(const Node& node) {
    std::vector<std::string> found;
    if (std::string own = ownText(node); !own.empty()) found.push_back(own);
    for (const Ref<Node>& child : node.children()) {
        // Skips everything below a hidden child. The node itself isn't checked, so a hidden one
        // still returns its texts.
        if (!child->visible()) continue;
        for (std::string& text : texts(*child)) found.push_back(std::move(text));
    }
    return found;
}

std::string allText(const Node& node) {
    std::string all;
    for (const std::string& text : texts(node)) all += (all.empty() ? "" : " ") + text;
    return all;
}

std::string outline(const Node& top) {
    // Starts at depth 0, so a hidden node is listed with its children if it was asked for. The
    // leading "::" in the next line selects the helper above instead of this function.
    std::ostringstream out;
    ::outline(top, 0, out);
    return out.str();
}
}  // namespace Finder
