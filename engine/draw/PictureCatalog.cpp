#include "engine/draw/PictureCatalog.h"

#include <algorithm>
#include <charconv>

#include "engine/base/Log.h"

// Walks through a file member by member, without reading the values.
class PictureCatalogue::Scanner {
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

bool PictureCatalogue::read(const std::string& file, std::string_view text) {
    Scanner scanner(file, text);
    auto slip = [&](const Source& at, const std::string& what) { Log::warn(at.where() + ": " + what); };
    if (!scanner.take('{')) return slip(scanner.here(), "the file does not begin with {"), false;
    while (!scanner.atEnd() && !scanner.take('}')) {
        Source part = scanner.here();
        size_t start = scanner.mark();
        auto name = scanner.key();
        if (!name || !scanner.take(':')) return slip(part, "cannot be read from here on"), true;
        if (*name != "pictures") {
            auto value = scanner.value(start);
            Json json = value ? Json::parse(*value) : Json();
            if (!json.exists()) return slip(part, "\"" + *name + "\" cannot be read"), true;
            if (*name == "sheets") {
                for (const auto& [sheet, frames] : json.members()) {
                    for (const Json& frame : frames) sheets_[sheet].push_back(frame.text());
                }
            } else {
                for (const auto& [key, member] : json.members()) sections_.ensure(*name).set(key, member);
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
                if (!scanner.recover(mark, entry.line)) return true;
            }
        }
        scanner.take(',');
    }
    return true;
}

// --- Drawings

void PictureCatalogue::addDrawing(const std::string& name, const std::string& file) {
    drawings_.try_emplace(name, file);
}

PictureCatalogue::Part PictureCatalogue::part(std::string_view name) const {
    size_t slash = std::min(name.find('/'), name.size() - 1);
    auto drawing = drawings_.find(name.substr(0, slash));
    if (drawing == drawings_.end()) return {};
    const Drawing::Parts& parts = drawing->second.parts();
    auto found = parts.find(name.substr(slash + 1));
    return found == parts.end() ? Part{} : Part{&drawing->second, &found->second};
}

// --- Ranges

std::string PictureCatalogue::Range::at(size_t index) const {
    return words.empty() ? std::to_string(first + long(index)) : words[index];
}

std::optional<size_t> PictureCatalogue::Range::indexOf(std::string_view text) const {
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

void PictureCatalogue::declare(const std::string& name, std::string_view value, Source source) {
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
        Log::warn(entry.source.where() + ": the picture \"" + name + "\" already stands in " +
                  same->second.source.where());
        return;
    }
    entries_.emplace(std::move(key), std::move(entry));
}

// `rest`: what follows text `part` in the name.
bool PictureCatalogue::matches(const Entry& entry, std::string_view rest, size_t part, std::vector<size_t>& picks) {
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
PictureCatalogue::Found PictureCatalogue::find(std::string_view name) const {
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

Json PictureCatalogue::picture(std::string_view name) const {
    if (Part part = this->part(name)) return part->picture;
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

PictureCatalogue::Source PictureCatalogue::source(std::string_view name) const {
    if (Part part = this->part(name)) return {part.drawing->file(), part->line};
    Found found = find(name);
    return found.entry ? found.entry->source : Source{};
}

std::vector<std::string> PictureCatalogue::names() const {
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
bool fits(std::string_view pattern, std::string_view name) {
    size_t star = pattern.find('*');
    if (star == std::string_view::npos) return pattern == name;
    std::string_view before = pattern.substr(0, star), after = pattern.substr(star + 1);
    return name.size() >= before.size() + after.size() && name.starts_with(before) && name.ends_with(after);
}
}  // namespace

const std::vector<std::string>& PictureCatalogue::sheetsOf(std::string_view frame) const {
    auto [known, fresh] = sheetsOf_.try_emplace(std::string(frame));
    if (!fresh) return known->second;
    for (const auto& [sheet, patterns] : sheets_) {
        if (std::any_of(patterns.begin(), patterns.end(), [&](const std::string& p) { return fits(p, frame); })) {
            known->second.push_back(sheet);
        }
    }
    return known->second;
}

const Json& PictureCatalogue::section(std::string_view name) const { return sections_[name]; }
