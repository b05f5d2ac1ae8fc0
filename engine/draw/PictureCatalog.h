#pragma once
// What res/pictures.json and the files in res/pictures/ declare: frame names with the lines or drawings they come from,
// and the sheets. Each picture is read on its own when it is first asked for, so thousands cost nothing at start and a
// slip in one leaves the others alone.

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/draw/Drawing.h"
#include "engine/io/Json.h"

class PictureCatalogue {
public:
    struct Source {
        std::string file;
        int line = 0;
        std::string where() const { return file + ":" + std::to_string(line); }
    };

    bool read(const std::string& file, std::string_view text);  // false when there is nothing in it to be read
    // The parts of the drawing are pictures, "name/id". The first drawing of a name counts.
    void addDrawing(const std::string& name, const std::string& file);

    bool declares(std::string_view name) const { return isInDrawing(name) || find(name).entry; }
    bool isInDrawing(std::string_view name) const { return bool(part(name)); }  // it is a part of a drawing, not a line
    // The picture's own object, its places ({n}, {color}) filled in. Absent when there is none or it is malformed,
    // which is told.
    Json picture(std::string_view name) const;
    Source source(std::string_view name) const;
    std::vector<std::string> names() const;  // one for each declaration: the first of a range

    bool isSheet(std::string_view name) const { return sheets_.count(std::string(name)) > 0; }
    const std::vector<std::string>& sheetsOf(std::string_view frame) const;
    const Json& section(std::string_view name) const;  // any other part of the files: "letters"

private:
    // "skin_{1-40}_{red,blue}": texts between the ranges, and the ranges.
    struct Range {
        std::vector<std::string> words;
        long first = 0, last = -1;
        std::string at(size_t index) const;
        std::optional<size_t> indexOf(std::string_view text) const;
        bool operator==(const Range&) const = default;
    };
    struct Entry {
        std::string value;
        Source source;
        std::vector<std::string> texts;
        std::vector<Range> ranges;
    };
    struct Found {
        const Entry* entry = nullptr;
        std::vector<size_t> picks;  // which of each range
    };
    struct Part {
        const Drawing* drawing = nullptr;
        const Drawing::Part* found = nullptr;
        explicit operator bool() const { return found; }
        const Drawing::Part* operator->() const { return found; }
    };
    class Scanner;

    void declare(const std::string& name, std::string_view value, Source source);
    Found find(std::string_view name) const;
    Part part(std::string_view name) const;  // goes before the lines
    static bool matches(const Entry& entry, std::string_view rest, size_t part, std::vector<size_t>& picks);

    std::multimap<std::string, Entry, std::less<>> entries_;  // under the text before the first range
    std::map<std::string, Drawing, std::less<>> drawings_;
    std::map<std::string, std::vector<std::string>> sheets_;                      // patterns, "*" for any text
    mutable std::unordered_map<std::string, std::vector<std::string>> sheetsOf_;  // as far as asked
    Json sections_ = Json::object();
};
