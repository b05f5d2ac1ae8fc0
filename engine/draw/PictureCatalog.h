#pragma once
// Knows all pictures that res/pictures.json and the files in res/pictures/ declare: how to draw each one, and which
// sheets contain it.
// A picture's JSON is parsed only when it is needed. So thousands of pictures cost little at the start, and an error in
// one doesn't affect the others.

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/draw/Drawing.h"
#include "engine/io/Json.h"

class PictureCatalog {
public:
    struct Source {
        std::string file;
        int line = 0;
        std::string where() const { return file + ":" + std::to_string(line); }
    };

    // Adds the declarations of a JSON file and warns about errors in it. Returns false if it can't be read at all.
    bool read(const std::string& file, std::string_view text);
    // Adds an SVG drawing, whose parts are pictures named "name/id". A second drawing with the same name is ignored.
    void addDrawing(const std::string& name, const std::string& file);

    bool declares(std::string_view name) const { return isInDrawing(name) || find(name).entry; }
    // Whether the picture is part of a drawing, not declared in JSON.
    bool isInDrawing(std::string_view name) const { return bool(part(name)); }
    // Returns the picture's declaration with its placeholders ({n}, {color}) filled in. Returns an absent value if
    // there is none, or if it is malformed; the latter is logged.
    Json picture(std::string_view name) const;
    Source source(std::string_view name) const;
    std::vector<std::string> names() const;  // one for each declaration; for a range, its first name

    bool isSheet(std::string_view name) const { return sheets_.count(std::string(name)) > 0; }
    const std::vector<std::string>& sheetsOf(std::string_view frame) const;
    Json section(std::string_view name) const;  // another object of the JSON files, such as "letters"

private:
    // One range in the name of a declaration: "{1-40}" or "{red,blue}".
    struct Range {
        std::vector<std::string> words;  // empty for a range of numbers
        long first = 0, last = -1;
        // Returns the text that stands for this index in a name.
        std::string at(size_t index) const;
        std::optional<size_t> indexOf(std::string_view text) const;
        bool operator==(const Range&) const = default;
    };
    // A declaration. "skin_{1-40}_{red,blue}" has two ranges, and the texts "skin_", "_" and "" around them.
    struct Entry {
        std::string value;  // its JSON, not parsed yet
        Source source;
        std::vector<std::string> texts;
        std::vector<Range> ranges;
    };
    struct Found {
        const Entry* entry = nullptr;
        std::vector<size_t> indexes;  // for each range, the index of the value in the name
    };
    struct Part {
        const Drawing* drawing = nullptr;
        const Drawing::Part* found = nullptr;
        explicit operator bool() const { return found; }
        const Drawing::Part* operator->() const { return found; }
    };
    class Scanner;

    bool readPictures(Scanner& scanner);  // false if an error spoils the rest of the file
    void declare(const std::string& name, std::string_view value, Source source);
    Found find(std::string_view name) const;
    Part part(std::string_view name) const;  // empty if the picture isn't part of a drawing
    static bool matches(const Entry& entry, std::string_view rest, size_t rangeIndex, std::vector<size_t>& indexes);

    std::multimap<std::string, Entry, std::less<>> entries_;  // by the text before the first range
    std::map<std::string, Drawing, std::less<>> drawings_;
    // Patterns of frame names, by sheet. "*" stands for any text.
    std::map<std::string, std::vector<std::string>> sheets_;
    mutable std::unordered_map<std::string, std::vector<std::string>> sheetsOf_;  // cache of sheetsOf()
    Json sections_ = Json::object();
};
