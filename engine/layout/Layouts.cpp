#include "engine/layout/Layouts.h"

#include <algorithm>
#include <sstream>
#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/draw/Pictures.h"
#include "engine/io/Files.h"
#include "engine/layout/Attributes.h"
#include "engine/layout/Elements.h"
#include "engine/layout/FlowPanel.h"
#include "engine/layout/LayoutData.h"
#include "engine/scene/Stage.h"
#include "engine/text/RichText.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"

namespace {
// Attributes of every element. An including element passes them to the layout's root, even if the layout has such a
// placeholder.
constexpr std::string_view kCommonAttributes[] = {
    "name",    "tag",   "at",     "x",    "y",     "size",    "anchor",  "scale", "rotate", "opacity", "tint",
    "visible", "order", "global", "clip", "touch", "swallow", "enabled", "grey",  "final",  "corner"};
// Attributes that decide whether, how often and from what an element is built.
constexpr std::string_view kBuildAttributes[] = {"if", "repeat", "each", "layout", "is", "sheets", "inside"};

template <size_t N>
bool contains(const std::string_view (&list)[N], std::string_view name) {
    return std::find(std::begin(list), std::end(list), name) != std::end(list);
}

// Removes the line breaks and the indentation of the file.
std::string joinedLines(std::string_view text) {
    std::string out;
    for (size_t at = 0; at < text.size();) {
        size_t end = text.find_first_not_of(" \t\r\n", at);
        if (end == text.npos) end = text.size();
        std::string_view blanks = text.substr(at, end - at);
        bool edge = at == 0 || end == text.size();
        if (!edge && blanks.find('\n') == blanks.npos) out += blanks;
        at = std::min(text.find_first_of(" \t\r\n", end), text.size());
        out += text.substr(end, at - end);
    }
    return out;
}

std::string contentOf(pugi::xml_node element) {
    struct Writer : pugi::xml_writer {
        void write(const void* data, size_t size) override { text.append(static_cast<const char*>(data), size); }
        std::string text;
    } writer;
    for (pugi::xml_node part : element.children()) {
        if (part.type() == pugi::node_pcdata || part.type() == pugi::node_cdata) {
            if (!holdsMarkup(element.name()) || part.type() == pugi::node_cdata) writer.text += part.value();
            else part.print(writer, "", pugi::format_raw);
        } else if (part.type() == pugi::node_element && holdsMarkup(element.name())) {
            part.print(writer, "", pugi::format_raw);
        }
    }
    return joinedLines(writer.text);
}

// Returns a word for each copy: the words of `each`, or empty ones for `repeat`.
std::vector<std::string> copiesOf(pugi::xml_node at, const Scope& scope) {
    constexpr int kMaxCopies = 1000;
    std::vector<std::string> copies;
    if (pugi::xml_attribute each = at.attribute("each")) {
        std::istringstream words(scope.expand(each.value(), at));
        for (std::string word; std::getline(words, word, '|');) copies.push_back(word);
        return copies;
    }
    double count = 0;
    if (!readNumber(scope.expand(at.attribute("repeat").value(), at), count) || count < 0 || count > kMaxCopies) {
        scope.file->warn(at, "repeat should be a number up to " + std::to_string(kMaxCopies));
    }
    copies.resize(size_t(std::clamp(count, 0.0, double(kMaxCopies))));
    return copies;
}

class Builder {
public:
    Ref<Node> buildRoot(const LayoutFile& file, const Attributes* given, Size parent);

private:
    void buildChildren(Node& parent, pugi::xml_node of, const Scope& scope);
    void buildElement(Node& parent, pugi::xml_node at, const Scope& scope);
    Ref<Node> includeLayout(const Attributes& a, const Scope& scope, Size parent);
    Ref<Node> buildWidget(std::string_view kind, Attributes& a, const Scope& scope, Size parent);
    void applyAttributes(Node& node, std::string_view kind, const Attributes& a, Size parent);

    std::vector<const LayoutFile*> open_;  // the layout that is being built, and those that include it
};

Ref<Node> Builder::buildRoot(const LayoutFile& file, const Attributes* given, Size parent) {
    open_.push_back(&file);
    Scope scope{&file, given};
    Attributes a(file.root, scope);
    const std::string sheets = a.text("sheets");
    for (std::string_view sheet : splitWords(sheets)) Pictures::loadSheet(std::string(sheet));
    std::string kind = a.text("is", "node");
    if (given) {
        for (const Attributes::Item& item : given->items()) {
            bool fillsPlace = file.placeholders.contains(item.name) && !contains(kCommonAttributes, item.name);
            if (!fillsPlace && !contains(kBuildAttributes, item.name)) a.set(item);
        }
    }
    if (kind == "node" && !a.has("size")) {
        a.set({"size",
               std::to_string(int(Stage::kDesignSize.width)) + " " + std::to_string(int(Stage::kDesignSize.height)),
               &file, file.root});
    }
    a.content = scope.expand(contentOf(file.root), file.root);
    Ref<Node> node = buildWidget(kind, a, scope, parent);
    buildChildren(*node, file.root, scope);
    for (const auto& clip : file.clips) {
        if (clip->automatic) Timelines::play(node, file.name, clip->name, true);
    }
    open_.pop_back();
    return node;
}

void Builder::buildChildren(Node& parent, pugi::xml_node of, const Scope& scope) {
    if (holdsMarkup(of.name())) return;
    for (pugi::xml_node at : of.children()) {
        if (at.type() != pugi::node_element || std::string_view(at.name()) == "clip") continue;
        if (!at.attribute("repeat") && !at.attribute("each")) {
            buildElement(parent, at, scope);
            continue;
        }
        Scope copy = scope;
        int number = 0;
        for (const std::string& word : copiesOf(at, scope)) {
            copy.copyNumber = std::to_string(++number);
            copy.word = word;
            buildElement(parent, at, copy);
        }
    }
    if (auto* flowPanel = dynamic_cast<FlowPanel*>(&parent)) flowPanel->arrange();
}

void Builder::buildElement(Node& parent, pugi::xml_node at, const Scope& scope) {
    if (pugi::xml_attribute condition = at.attribute("if")) {
        std::string value = scope.expand(condition.value(), at);
        if (value.empty() || value == "false") return;
    }
    Attributes a(at, scope);
    Ref<Node> node;
    if (std::string_view(at.name()) == "use") {
        node = includeLayout(a, scope, parent.contentNode()->size());
    } else {
        a.content = scope.expand(contentOf(at), at);
        node = buildWidget(at.name(), a, scope, parent.contentNode()->size());
        buildChildren(*node, at, scope);
    }
    if (at.attribute("repeat") || at.attribute("each")) node->setName(node->name() + scope.copyNumber);
    parent.addChild(node);
}

Ref<Node> Builder::includeLayout(const Attributes& a, const Scope& scope, Size parent) {
    std::string name = a.text("layout");
    const LayoutFile* file = LayoutFile::find(name);
    bool isCircular = std::find(open_.begin(), open_.end(), file) != open_.end();
    if (!file || isCircular) {
        scope.file->warn(a.element(),
                         isCircular ? "layout " + name + " includes itself" : "there is no layout \"" + name + "\"");
        auto substitute = make<Node>();
        applyAttributes(*substitute, "node", a, parent);
        buildChildren(*substitute, a.element(), scope);
        return substitute;
    }
    Ref<Node> node = buildRoot(*file, &a, parent);
    std::string containerName = file->root.attribute("inside").value();
    Node* container = containerName.empty() ? node.get() : node->find(containerName).get();
    if (!container) file->warn(file->root, "there is no node \"" + containerName + "\" to take children");
    buildChildren(container ? *container : *node, a.element(), scope);
    return node;
}

Ref<Node> Builder::buildWidget(std::string_view kind, Attributes& a, const Scope& scope, Size parent) {
    a.addStyles(kind);
    Ref<Node> node = makeWidget(kind, a);
    if (!node) {
        scope.file->warn(a.element(), "there is no element <" + std::string(kind) + ">");
        node = make<Node>();
    }
    applyAttributes(*node, kind, a, parent);
    for (std::string_view name : kBuildAttributes) a.find(name);
    a.reportUnread();
    return node;
}

void Builder::applyAttributes(Node& node, std::string_view kind, const Attributes& a, Size parent) {
    auto data = make<LayoutData>();

    Place size{{1, 0}, {1, 0}};
    if (a.place("size", size) || fillsParent(kind)) {
        Vec2 points = size.inPoints(parent);
        resize(node, {points.x, points.y});
        if (size.isRelative()) data->size = size;
    }
    if (auto* view = dynamic_cast<ScrollView*>(&node)) {
        Place inner{{1, 0}, {1, 0}};
        a.place("inner", inner);
        Vec2 points = inner.inPoints(node.size());
        view->setInnerSize({points.x, points.y});
    }
    if (auto anchor = a.numbers("anchor", 2); !anchor.empty()) node.setAnchor({anchor[0], anchor[1]});
    Place at{{0.5, 0}, {0.5, 0}};
    FrameRef drawn = a.text("at") == "drawn" ? Pictures::find(a.text("picture")) : nullptr;
    if (drawn && drawn->drawingCentre != Vec2{}) at = {{0, drawn->drawingCentre.x}, {0, drawn->drawingCentre.y}};
    else a.place("at", at);
    a.measure("x", at.x);
    a.measure("y", at.y);
    // Decorations above a high window must not be cut off at the screen's edge.
    if (double above = a.number("above"); above > 0 && !a.has("at") && !a.has("y")) {
        at.y.points = std::min(0.0, (parent.height - node.height()) / 2 - above);
    }
    if (auto corner = a.numbers("corner", 2); !corner.empty()) {
        at.x.points += corner[0] * Stage::marginBeyondDesign().width;
        at.y.points += corner[1] * Stage::marginBeyondDesign().height;
    }
    node.setPosition(at.inPoints(parent));
    if (at.isRelative()) data->at = at;
    if (auto scale = a.numbers("scale", 2); !scale.empty()) {
        data->scale = {scale[0], scale[1]};
        node.setScale(scale[0], scale[1]);
    }

    if (const auto name = a.find("name"); name && !name->value.empty()) {
        // Code would not find such a name, and nobody would see why.
        if (name->value.front() == ' ' || name->value.back() == ' ') {
            if (Layouts::strict && name->value.size() > 1)
                throw std::runtime_error("名字两边有空格,容易出现问题:" + name->value);
            a.reportWrong(*name, "a name without blanks around it");
        }
        node.setName(name->value);
    }
    node.setTag(int(a.number("tag")));
    node.setRotation(a.number("rotate"));
    node.setOpacity(int(a.number("opacity", node.opacity())));
    node.setTint(a.color("tint"));
    node.setVisible(a.flag("visible", true));
    node.setOrder(int(a.number("order")));
    if (a.has("global")) node.setGlobalOrder(int(a.number("global")));
    if (a.has("clip")) node.setClipping(a.flag("clip"));
    if (a.has("touch")) node.setTouchEnabled(a.flag("touch"));
    if (a.has("swallow")) node.setSwallowTouches(a.flag("swallow"));
    if (a.has("enabled")) node.setEnabled(a.flag("enabled"));
    if (a.has("grey")) node.setGrey(a.flag("grey"));
    if (a.has("final")) node.setFinal(a.flag("final"));
    node.setLayoutData(data);
}

void updateInParent(Node& node, Size parent) {
    const LayoutData* data = LayoutData::of(node);
    if (data && data->size) {
        Vec2 size = data->size->inPoints(parent);
        resize(node, {size.x, size.y});
    }
    if (data && data->at) node.setPosition(data->at->inPoints(parent));
}

void checkClips(const LayoutFile& file, const Node& root) {
    for (const auto& clip : file.clips) {
        for (const ClipTrack& track : clip->tracks) {
            if (!track.node.empty() && !root.find(track.node))
                file.warn(track.at, "there is no node \"" + track.node + "\" to move");
        }
    }
}

void listFolder(const std::string& folder, const std::string& below, std::vector<std::string>& found) {
    for (const std::string& entry : Files::list(folder + below)) {
        if (entry.ends_with("/")) listFolder(folder, below + entry, found);
        else if (entry.ends_with(".xml")) found.push_back(layoutName(below + entry));
    }
}
}  // namespace

void resize(Node& node, Size size) {
    if (auto* text = dynamic_cast<Text*>(&node)) return text->setBox(size);
    if (auto* rich = dynamic_cast<RichText*>(&node)) return rich->setBox(size);
    auto* image = dynamic_cast<Image*>(&node);
    if (image && (size.width == 0) != (size.height == 0)) return image->setProportionalSize(size);
    node.setSize(size);
}

namespace Layouts {
Ref<Node> load(const std::string& name) {
    const LayoutFile* file = LayoutFile::find(name);
    if (!file) {
        if (strict && !exists(name)) throw std::runtime_error("ERROR lose csb url:" + name);
        if (!exists(name))
            Log::warnOnce("layout " + name, "there is no layout res/layouts/" + layoutName(name) + ".xml");
        return nullptr;
    }
    Ref<Node> node = Builder().buildRoot(*file, nullptr, Stage::kDesignSize);
    node->setPosition({node->width() * node->anchor().x, node->height() * node->anchor().y});
    checkClips(*file, *node);
    return node;
}

bool exists(const std::string& name) { return LayoutFile::exists(name); }

void refresh(Node& node) {
    for (const Ref<Node>& child : node.children()) {
        updateInParent(*child, node.size());
        refresh(*child);
    }
    if (auto* flowPanel = dynamic_cast<FlowPanel*>(&node)) flowPanel->arrange();
}

std::vector<std::string> allNames() {
    std::vector<std::string> found;
    for (const std::string& path : Files::searchPaths()) listFolder(path + "layouts/", "", found);
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    return found;
}

void reset() { LayoutFile::forgetAll(); }
}  // namespace Layouts
