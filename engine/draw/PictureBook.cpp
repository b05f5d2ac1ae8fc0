#include "engine/draw/PictureBook.h"

#include <algorithm>
#include <cstring>
#include <charconv>
#include <pugixml.hpp>
#include <sstream>

#include "engine/base/Log.h"

// Walks through a file member by member, without reading the values.
class PictureBook::Scanner {
public:
    Scanner(std::string file, std::string_view text) : file_(std::move(file)), text_(text) {}

    Source here() const { return {file_, line_}; }
    bool atEnd() { return blank(), at_ >= text_.size(); }
    bool take(char c) {
        blank();
        if (at_ >= text_.size() || text_[at_] != c) return false;
        ++at_;
        return true;
    }
    std::optional<std::string> key() {
        blank();
        size_t from = at_;
        if (at_ >= text_.size() || text_[at_] != '"' || !skipText()) return {};
        return Json::parse(text_.substr(from, at_ - from)).text();
    }
    // The whole of the next value; nothing when its brackets do not match. `member`: where its name stands. Its lines
    // are indented deeper than that, so a missing bracket does not swallow the members that follow.
    std::optional<std::string_view> value(size_t member) {
        blank();
        size_t from = at_;
        int depth = 0;
        std::string_view indent = indentOf(member);
        while (at_ < text_.size()) {
            char c = text_[at_];
            if (depth == 0 && at_ > from && (c == ',' || c == '}' || c == ']')) break;
            if (c == '"') {
                if (!skipText()) return {};
                if (depth == 0) break;
                continue;
            }
            if (c == '\n') {
                ++line_;
                if (beginsMember(at_ + 1, indent)) return {};
            }
            if (c == '{' || c == '[') ++depth;
            ++at_;
            if ((c == '}' || c == ']') && --depth <= 0) break;
        }
        if (depth != 0) return {};
        return text_.substr(from, at_ - from);
    }

    size_t mark() { return blank(), at_; }
    // After a slip in the member that began at `mark`: on to the next line that begins a member of the same depth.
    bool recover(size_t mark, int line) {
        std::string_view indent = indentOf(mark);
        at_ = mark;
        line_ = line;
        while ((at_ = text_.find('\n', at_)) != std::string_view::npos) {
            ++at_;
            ++line_;
            if (beginsMember(at_, indent)) return true;
        }
        at_ = text_.size();
        return false;
    }

private:
    std::string_view indentOf(size_t at) const {
        size_t start = text_.rfind('\n', at);
        start = start == std::string_view::npos ? 0 : start + 1;
        return text_.substr(start, text_.find_first_not_of(" \t", start) - start);
    }
    bool beginsMember(size_t line, std::string_view indent) const {
        return text_.substr(line).starts_with(indent) && text_.substr(line + indent.size()).starts_with('"');
    }
    void blank() {
        for (; at_ < text_.size() && std::string_view(" \t\r\n").find(text_[at_]) != std::string_view::npos; ++at_) {
            if (text_[at_] == '\n') ++line_;
        }
    }
    bool skipText() {
        for (++at_; at_ < text_.size() && text_[at_] != '\n'; ++at_) {
            if (text_[at_] == '\\') ++at_;
            else if (text_[at_] == '"') return ++at_, true;
        }
        return false;
    }

    std::string file_;
    std::string_view text_;
    size_t at_ = 0;
    int line_ = 1;
};

void PictureBook::read(const std::string& file, std::string_view text) {
    Scanner scanner(file, text);
    auto slip = [&](const Source& at, const std::string& what) { Log::warn(at.where() + ": " + what); };
    if (!scanner.take('{')) return slip(scanner.here(), "the file does not begin with {");
    while (!scanner.atEnd() && !scanner.take('}')) {
        Source part = scanner.here();
        size_t start = scanner.mark();
        auto name = scanner.key();
        if (!name || !scanner.take(':')) return slip(part, "cannot be read from here on");
        if (*name != "pictures") {
            auto value = scanner.value(start);
            Json json = value ? Json::parse(*value) : Json();
            if (!json.exists()) return slip(part, "\"" + *name + "\" cannot be read");
            if (*name == "sheets") {
                for (const auto& [sheet, frames] : json.members()) {
                    for (const Json& frame : frames) sheets_[sheet].push_back(frame.text());
                }
            } else {
                for (const auto& [key, member] : json.members()) sections_.put(*name).set(key, member);
            }
        } else if (scanner.take('{')) {
            while (!scanner.atEnd() && !scanner.take('}')) {
                Source entry = scanner.here();
                size_t mark = scanner.mark();
                auto picture = scanner.key();
                std::optional<std::string_view> value;
                if (picture && scanner.take(':')) value = scanner.value(mark);
                if (value) {
                    declare(*picture, *value, entry);
                    if (scanner.take(',')) continue;
                    if (scanner.take('}')) break;
                    slip(scanner.here(), "a comma is missing after the picture \"" + *picture + "\"");
                    continue;
                }
                slip(entry, "the picture " + (picture ? "\"" + *picture + "\" " : std::string()) + "cannot be read");
                if (!scanner.recover(mark, entry.line)) return;
            }
        }
        scanner.take(',');
    }
}

// --- Drawings

namespace {
struct Writer : pugi::xml_writer {
    void write(const void* data, size_t size) override { text.append(static_cast<const char*>(data), size); }
    std::string text;
};

// What holds for a shape because it stands above it in the file.
struct Inherited {
    double opacity = 1;
    bool stroked = false, strokeFirst = false;  // strokeFirst: the fill lies over the inner half of the outline

    Inherited with(pugi::xml_node node) const {
        Inherited all = *this;
        all.opacity *= node.attribute("opacity").as_double(1);
        if (auto stroke = node.attribute("stroke")) all.stroked = stroke.value() != std::string_view("none");
        if (auto order = node.attribute("paint-order")) all.strokeFirst = std::string_view(order.value()).starts_with("stroke");
        return all;
    }
};

// What the SVG library does not know: <use>, paint-order, ends of gradients as shares of 1. Texts belong into the layout.
void simplify(pugi::xml_node node, pugi::xml_node all, Inherited above) {
    for (pugi::xml_node child = node.first_child(); child;) {
        pugi::xml_node next = child.next_sibling();
        std::string_view kind = child.name();
        const Inherited own = above.with(child);
        if (kind != "g" && kind != "use" && above.opacity < 1) {
            child.remove_attribute("opacity");
            child.append_attribute("opacity").set_value(own.opacity);
        }
        // A soft light in an ellipse is one in a circle, stretched.
        if (kind == "ellipse" && std::string_view(child.attribute("fill").value()).starts_with("url")) {
            double high = child.attribute("ry").as_double(1);
            std::ostringstream moved;
            moved << child.attribute("transform").value() << "translate(" << child.attribute("cx").value() << " "
                  << child.attribute("cy").as_double() << ") scale(" << child.attribute("rx").as_double() / high << " 1)";
            for (const char* gone : {"cx", "cy", "rx", "ry", "transform"}) child.remove_attribute(gone);
            child.set_name("circle");
            child.append_attribute("r").set_value(high);
            child.append_attribute("transform").set_value(moved.str().c_str());
        }
        if (kind == "text" || kind == "title") {
            node.remove_child(child);
        } else if (kind == "use") {
            std::string id = child.attribute(child.attribute("href") ? "href" : "xlink:href").value();
            pugi::xml_node meant = all.find_node([&](pugi::xml_node n) { return id == "#" + std::string(n.attribute("id").value()); });
            child.set_name("g");
            if (meant) child.append_copy(meant);
            simplify(child, all, own);
        } else {
            simplify(child, all, own);
            if (kind != "g" && own.stroked && own.strokeFirst && child.attribute("fill").value() != std::string_view("none")) {
                pugi::xml_node outline = node.insert_copy_before(child, child);
                for (auto [shape, without] : {std::pair{outline, "fill"}, std::pair{child, "stroke"}}) {
                    shape.remove_attribute(without);
                    shape.append_attribute(without).set_value("none");
                }
            }
        }
        child = next;
    }
}
}  // namespace

void PictureBook::readDrawing(const std::string& name, const std::string& file, std::string text) {
    drawings_[name] = {file, std::move(text)};
}

void PictureBook::open(std::string_view picture) const {
    auto found = drawings_.find(picture.substr(0, picture.find('/')));
    if (found == drawings_.end()) return;
    auto [name, drawing] = std::move(*found);
    drawings_.erase(found);
    pugi::xml_document xml;
    if (auto read = xml.load_buffer(drawing.text.data(), drawing.text.size()); !read)
        return Log::warn(drawing.file + ": " + read.description());
    pugi::xml_node root = xml.child("svg");
    double high = root.attribute("height").as_double(750);
    std::map<std::string, std::string> paints;
    for (auto& found : root.select_nodes("//linearGradient|//radialGradient")) {
        pugi::xml_node paint = found.node();
        if (paint.attribute("gradientUnits").value() != std::string_view("userSpaceOnUse")) {
            for (const char* end : {"x1", "y1", "x2", "y2", "cx", "cy", "fx", "fy", "r"}) {
                pugi::xml_attribute at = paint.attribute(end);
                if (at && !std::strchr(at.value(), '%')) at.set_value((std::to_string(at.as_double() * 100) + "%").c_str());
            }
        }
        Writer out;
        paint.print(out, "", pugi::format_raw);
        paints["#" + std::string(paint.attribute("id").value())] = out.text;
    }
    for (auto& found : root.select_nodes("//g[@id][@data-box]")) {
        pugi::xml_node group = found.node();
        double x = 0, y = 0, wide = 0, tall = 0;
        std::istringstream(group.attribute("data-box").value()) >> x >> y >> wide >> tall;
        pugi::xml_document copy;
        copy.append_copy(group);
        // What stands above the group in the file holds for it: strokes and colours that are passed on, moves, opacity.
        std::vector<std::string> wraps;
        std::vector<pugi::xml_node> line;
        for (pugi::xml_node above = group.parent(); above; above = above.parent()) {
            line.push_back(above);
            std::string wrap;
            for (const char* name : {"transform", "fill", "stroke", "stroke-width", "stroke-linejoin", "stroke-linecap"}) {
                if (auto given = above.attribute(name)) wrap += " " + std::string(name) + "='" + given.value() + "'";
            }
            if (!wrap.empty()) wraps.push_back("<g" + wrap + ">");
        }
        Inherited inherited;
        for (auto above = line.rbegin(); above != line.rend(); ++above) inherited = inherited.with(*above);
        simplify(copy, root, inherited);
        Writer out;
        copy.print(out, "", pugi::format_raw);
        std::string shapes = out.text, defs;
        for (const std::string& wrap : wraps) shapes = wrap + shapes + "</g>";
        for (const auto& [id, text] : paints) {
            if (shapes.find("(" + id + ")") != std::string::npos) defs += text;
        }
        std::ostringstream move;
        move << "<g transform='translate(" << -x << " " << -y << ")'>";
        Json picture = Json::object();
        picture.set("size", Json::list({wide, tall})).set("svg", defs + move.str() + shapes + "</g>");
        picture.set("home", Json::list({x + wide / 2, high - y - tall / 2}));
        Source source{drawing.file, 1 + int(std::count(drawing.text.begin(), drawing.text.begin() + group.offset_debug(), '\n'))};
        const_cast<PictureBook*>(this)->declare(name + "/" + group.attribute("id").value(), picture.dump(), source);
    }
}

// --- Ranges

std::string PictureBook::Range::at(size_t index) const {
    return words.empty() ? std::to_string(first + long(index)) : words[index];
}

std::optional<size_t> PictureBook::Range::indexOf(std::string_view text) const {
    if (!words.empty()) {
        auto at = std::find(words.begin(), words.end(), text);
        return at == words.end() ? std::nullopt : std::optional(size_t(at - words.begin()));
    }
    long number = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    bool plain = error == std::errc() && end == text.data() + text.size() && (text[0] != '0' || text == "0");
    if (!plain || number < first || number > last) return {};
    return size_t(number - first);
}

void PictureBook::declare(const std::string& name, std::string_view value, Source source) {
    Entry entry{std::string(value), std::move(source), {}, {}};
    size_t at = 0;
    for (size_t open; (open = name.find('{', at)) != std::string::npos;) {
        size_t close = name.find('}', open);
        if (close == std::string::npos) break;
        entry.texts.push_back(name.substr(at, open - at));
        std::string inner = name.substr(open + 1, close - open - 1);
        Range range;
        if (std::sscanf(inner.c_str(), "%ld-%ld", &range.first, &range.last) != 2) {
            for (size_t from = 0; from <= inner.size();) {
                size_t comma = std::min(inner.find(',', from), inner.size());
                range.words.push_back(inner.substr(from, comma - from));
                from = comma + 1;
            }
        }
        entry.ranges.push_back(std::move(range));
        at = close + 1;
    }
    entry.texts.push_back(name.substr(at));
    std::string key = entry.texts[0];
    if (entry.ranges.empty()) {
        auto [from, to] = entries_.equal_range(key);
        auto same = std::find_if(from, to, [](const auto& other) { return other.second.ranges.empty(); });
        if (same != to) {
            Log::warn(entry.source.where() + ": the picture \"" + name + "\" already stands in " +
                      same->second.source.where());
            return;
        }
    }
    entries_.emplace(std::move(key), std::move(entry));
}

// `rest`: what follows text `part` in the name.
bool PictureBook::matches(const Entry& entry, std::string_view rest, size_t part, std::vector<size_t>& picks) {
    if (part == entry.ranges.size()) return rest.empty();
    const std::string& next = entry.texts[part + 1];
    for (size_t length = 1; length + next.size() <= rest.size(); ++length) {
        if (rest.substr(length, next.size()) != next) continue;
        auto pick = entry.ranges[part].indexOf(rest.substr(0, length));
        if (!pick) continue;
        picks.push_back(*pick);
        if (matches(entry, rest.substr(length + next.size()), part + 1, picks)) return true;
        picks.pop_back();
    }
    return false;
}

// A name of its own goes before a range.
PictureBook::Found PictureBook::find(std::string_view name) const {
    if (!drawings_.empty()) open(name);
    for (size_t length = name.size() + 1; length-- > 0;) {
        auto [from, to] = entries_.equal_range(name.substr(0, length));
        for (auto at = from; at != to; ++at) {
            Found found{&at->second, {}};
            if (matches(at->second, name.substr(length), 0, found.picks)) return found;
        }
    }
    return {};
}

namespace {
void fill(std::string& text, const std::string& place, const std::string& value) {
    for (size_t at = 0; (at = text.find(place, at)) != std::string::npos; at += value.size()) {
        text.replace(at, place.size(), value);
    }
}
}  // namespace

Json PictureBook::picture(std::string_view name) const {
    Found found = find(name);
    if (!found.entry) return {};
    std::string text = found.entry->value;
    for (size_t i = 0; i < found.picks.size(); ++i) {
        fill(text, i == 0 ? "{n}" : "{n" + std::to_string(i + 1) + "}", found.entry->ranges[i].at(found.picks[i]));
    }
    Json picture = Json::parse(text);
    if (const Json& picks = picture["pick"]; picks.exists() && !found.picks.empty()) {
        for (const auto& [place, choices] : picks.members()) {
            if (choices.size()) fill(text, "{" + place + "}", choices[int(found.picks[0] % choices.size())].text());
        }
        picture = Json::parse(text);
    }
    if (picture.isObject()) return picture;
    Log::warnOnce(found.entry->source.where(),
                  found.entry->source.where() + ": the picture \"" + std::string(name) + "\" is malformed");
    return {};
}

PictureBook::Source PictureBook::source(std::string_view name) const {
    Found found = find(name);
    return found.entry ? found.entry->source : Source{};
}

std::vector<std::string> PictureBook::names() const {
    std::vector<std::string> result;
    for (const auto& [key, entry] : entries_) {
        std::string name = entry.texts[0];
        for (size_t i = 0; i < entry.ranges.size(); ++i) name += entry.ranges[i].at(0) + entry.texts[i + 1];
        result.push_back(std::move(name));
    }
    return result;
}

// --- Sheets

namespace {
bool fits(std::string_view pattern, std::string_view name) {
    size_t star = pattern.find('*');
    if (star == std::string_view::npos) return pattern == name;
    std::string_view before = pattern.substr(0, star), after = pattern.substr(star + 1);
    return name.size() >= before.size() + after.size() && name.starts_with(before) && name.ends_with(after);
}
}  // namespace

const std::vector<std::string>& PictureBook::sheetsOf(std::string_view frame) const {
    auto [known, fresh] = sheetsOf_.try_emplace(std::string(frame));
    if (!fresh) return known->second;
    for (const auto& [sheet, patterns] : sheets_) {
        if (std::any_of(patterns.begin(), patterns.end(), [&](const std::string& p) { return fits(p, frame); })) {
            known->second.push_back(sheet);
        }
    }
    return known->second;
}

Json PictureBook::section(std::string_view name) const { return sections_[name]; }
