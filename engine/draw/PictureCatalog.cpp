#include "engine/draw/PictureCatalog.h"

#include <algorithm>
#include <charconv>

#include "engine/base/Log.h"

// Splits a JSON file into its members without parsing their values.
class PictureCatalog::Scanner {
public:
    Scanner(std::string file, std::string_view text) : file_(std::move(file)), text_(text) {}

    Source here() const { return {file_, line_}; }
    bool atEnd() {
        skipBlanks();
        return at_ >= text_.size();
    }
    bool take(char c) {
        skipBlanks();
        if (at_ >= text_.size() || text_[at_] != c) return false;
        ++at_;
        return true;
    }
    std::optional<std::string> key() {
        skipBlanks();
        size_t from = at_;
        if (at_ >= text_.size() || text_[at_] != '"' || !skipString()) return {};
        return Json::parse(text_.substr(from, at_ - from)).text();
    }
    // Returns the text of the next value, or nothing if its brackets don't match. A line that is indented like the name
    // at `memberStart` begins another member.
    std::optional<std::string_view> value(size_t memberStart) {
        skipBlanks();
        size_t from = at_;
        int depth = 0;
        std::string_view indent = indentOf(memberStart);
        while (at_ < text_.size()) {
            char c = text_[at_];
            if (depth == 0 && at_ > from && (c == ',' || c == '}' || c == ']')) break;
            if (c == '"') {
                if (!skipString()) return {};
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

    size_t position() {
        skipBlanks();
        return at_;
    }
    // After an error in the member that began at `position`, continues with the next member that is indented alike.
    // Returns false if there is none.
    bool recover(size_t position, int line) {
        std::string_view indent = indentOf(position);
        at_ = position;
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
    void skipBlanks() {
        for (; at_ < text_.size() && std::string_view(" \t\r\n").find(text_[at_]) != std::string_view::npos; ++at_) {
            if (text_[at_] == '\n') ++line_;
        }
    }
    bool skipString() {
        for (++at_; at_ < text_.size() && text_[at_] != '\n'; ++at_) {
            if (text_[at_] == '\\') {
                ++at_;
            } else if (text_[at_] == '"') {
                ++at_;
                return true;
            }
        }
        return false;
    }

    std::string file_;
    std::string_view text_;
    size_t at_ = 0;
    int line_ = 1;
};

namespace {
void warn(const PictureCatalog::Source& source, const std::string& problem) {
    Log::warn(source.where() + ": " + problem);
}
}  // namespace

bool PictureCatalog::read(const std::string& file, std::string_view text) {
    Scanner scanner(file, text);
    if (!scanner.take('{')) {
        warn(scanner.here(), "the file does not begin with {");
        return false;
    }
    while (!scanner.atEnd() && !scanner.take('}')) {
        Source memberSource = scanner.here();
        size_t start = scanner.position();
        auto name = scanner.key();
        if (!name || !scanner.take(':')) {
            warn(memberSource, "cannot be read from here on");
            return true;
        }
        if (*name != "pictures") {
            auto value = scanner.value(start);
            Json json = value ? Json::parse(*value) : Json();
            if (!json.exists()) {
                warn(memberSource, "\"" + *name + "\" cannot be read");
                return true;
            }
            if (*name == "sheets") {
                for (const auto& [sheet, frames] : json.members()) {
                    for (const Json& frame : frames) sheets_[sheet].push_back(frame.text());
                }
            } else {
                for (const auto& [key, member] : json.members()) sections_.ensure(*name).set(key, member);
            }
        } else if (scanner.take('{') && !readPictures(scanner)) {
            return true;
        }
        scanner.take(',');
    }
    return true;
}

bool PictureCatalog::readPictures(Scanner& scanner) {
    while (!scanner.atEnd() && !scanner.take('}')) {
        Source source = scanner.here();
        size_t position = scanner.position();
        auto name = scanner.key();
        std::optional<std::string_view> value;
        if (name && scanner.take(':')) value = scanner.value(position);
        if (value) {
            declare(*name, *value, source);
            if (scanner.take(',')) continue;
            if (scanner.take('}')) break;
            warn(scanner.here(), "a comma is missing after the picture \"" + *name + "\"");
            continue;
        }
        warn(source, "the picture " + (name ? "\"" + *name + "\" " : std::string()) + "cannot be read");
        if (!scanner.recover(position, source.line)) return false;
    }
    return true;
}

// --- Drawings

void PictureCatalog::addDrawing(const std::string& name, const std::string& file) { drawings_.try_emplace(name, file); }

PictureCatalog::Part PictureCatalog::part(std::string_view name) const {
    size_t slash = std::min(name.find('/'), name.size() - 1);
    auto drawing = drawings_.find(name.substr(0, slash));
    if (drawing == drawings_.end()) return {};
    const Drawing::Parts& parts = drawing->second.parts();
    auto found = parts.find(name.substr(slash + 1));
    return found == parts.end() ? Part{} : Part{&drawing->second, &found->second};
}

// --- Ranges

std::string PictureCatalog::Range::at(size_t index) const {
    return words.empty() ? std::to_string(first + long(index)) : words[index];
}

std::optional<size_t> PictureCatalog::Range::indexOf(std::string_view text) const {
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

void PictureCatalog::declare(const std::string& name, std::string_view value, Source source) {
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
    auto [from, to] = entries_.equal_range(key);
    auto same = std::find_if(from, to, [&](const auto& other) {
        return other.second.texts == entry.texts && other.second.ranges == entry.ranges;
    });
    if (same != to) {
        Log::warn(entry.source.where() + ": the picture \"" + name + "\" is already declared in " +
                  same->second.source.where());
        return;
    }
    entries_.emplace(std::move(key), std::move(entry));
}

// Compares `rest` with the name from a range on, and adds the index in each range.
bool PictureCatalog::matches(const Entry& entry, std::string_view rest, size_t rangeIndex,
                             std::vector<size_t>& indexes) {
    if (rangeIndex == entry.ranges.size()) return rest.empty();
    const std::string& next = entry.texts[rangeIndex + 1];
    for (size_t length = 1; length + next.size() <= rest.size(); ++length) {
        if (rest.substr(length, next.size()) != next) continue;
        auto index = entry.ranges[rangeIndex].indexOf(rest.substr(0, length));
        if (!index) continue;
        indexes.push_back(*index);
        if (matches(entry, rest.substr(length + next.size()), rangeIndex + 1, indexes)) return true;
        indexes.pop_back();
    }
    return false;
}

// Prefers a full name to a range.
PictureCatalog::Found PictureCatalog::find(std::string_view name) const {
    for (size_t length = name.size() + 1; length-- > 0;) {
        auto [from, to] = entries_.equal_range(name.substr(0, length));
        for (auto at = from; at != to; ++at) {
            Found found{&at->second, {}};
            if (matches(at->second, name.substr(length), 0, found.indexes)) return found;
        }
    }
    return {};
}

namespace {
void replaceAll(std::string& text, const std::string& placeholder, const std::string& value) {
    for (size_t at = 0; (at = text.find(placeholder, at)) != std::string::npos; at += value.size()) {
        text.replace(at, placeholder.size(), value);
    }
}
}  // namespace

Json PictureCatalog::picture(std::string_view name) const {
    if (Part part = this->part(name)) return part->picture;
    Found found = find(name);
    if (!found.entry) return {};
    std::string text = found.entry->value;
    for (size_t i = 0; i < found.indexes.size(); ++i) {
        replaceAll(text, i == 0 ? "{n}" : "{n" + std::to_string(i + 1) + "}",
                   found.entry->ranges[i].at(found.indexes[i]));
    }
    Json picture = Json::parse(text);
    if (const Json& picks = picture["pick"]; picks.exists() && !found.indexes.empty()) {
        for (const auto& [place, choices] : picks.members()) {
            if (choices.size())
                replaceAll(text, "{" + place + "}", choices[int(found.indexes[0] % choices.size())].text());
        }
        picture = Json::parse(text);
    }
    if (picture.isObject()) return picture;
    Log::warnOnce(found.entry->source.where(),
                  found.entry->source.where() + ": the picture \"" + std::string(name) + "\" is malformed");
    return {};
}

PictureCatalog::Source PictureCatalog::source(std::string_view name) const {
    if (Part part = this->part(name)) return {part.drawing->file(), part->line};
    Found found = find(name);
    return found.entry ? found.entry->source : Source{};
}

std::vector<std::string> PictureCatalog::names() const {
    std::vector<std::string> result;
    for (const auto& [key, entry] : entries_) {
        std::string name = entry.texts[0];
        for (size_t i = 0; i < entry.ranges.size(); ++i) name += entry.ranges[i].at(0) + entry.texts[i + 1];
        result.push_back(std::move(name));
    }
    for (const auto& [name, drawing] : drawings_) {
        for (const auto& part : drawing.parts()) result.push_back(name + "/" + part.first);
    }
    return result;
}

// --- Sheets

namespace {
bool matchesPattern(std::string_view pattern, std::string_view name) {
    size_t star = pattern.find('*');
    if (star == std::string_view::npos) return pattern == name;
    std::string_view before = pattern.substr(0, star), after = pattern.substr(star + 1);
    return name.size() >= before.size() + after.size() && name.starts_with(before) && name.ends_with(after);
}
}  // namespace

const std::vector<std::string>& PictureCatalog::sheetsOf(std::string_view frame) const {
    auto [cached, isNew] = sheetsOf_.try_emplace(std::string(frame));
    if (!isNew) return cached->second;
    for (const auto& [sheet, patterns] : sheets_) {
        if (std::any_of(patterns.begin(), patterns.end(),
                        [&](const std::string& p) { return matchesPattern(p, frame); })) {
            cached->second.push_back(sheet);
        }
    }
    return cached->second;
}

const Json& PictureCatalog::section(std::string_view name) const { return sections_[name]; }
