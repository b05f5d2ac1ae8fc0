#pragma once
// Finds the declarations of pictures and sheets in res/pictures.json and res/pictures/. A picture is parsed only when
// it is needed. So thousands cost little, and an error in one doesn't affect the others.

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

    // Adds the declarations of a file and logs errors. Returns false if nothing can be read.
    bool read(const std::string& file, std::string_view text);
    // The parts of the drawing are pictures named "name/id".
    void addDrawing(const std::string& name, const std::string& file);

    bool declares(std::string_view name) const { return isInDrawing(name) || find(name).entry; }
    bool isInDrawing(std::string_view name) const { return bool(part(name)); }
    // Returns the declaration with its placeholders ({n}, {color}) filled in. It is absent if it is missing or
    // malformed.
    Json picture(std::string_view name) const;
    Source source(std::string_view name) const;
    std::vector<std::string> names() const;  // only the first one of a range

    bool isSheet(std::string_view name) const { return sheets_.count(std::string(name)) > 0; }
    const std::vector<std::string>& sheetsOf(std::string_view frame) const;
    const Json& section(std::string_view name) const;  // another object, such as "letters"

private:
    // "{1-40}" or "{red,blue}" in a name.
    struct Range {
        std::vector<std::string> words;  // empty: numbers
        long first = 0, last = -1;
        std::string at(size_t index) const;
        std::optional<size_t> indexOf(std::string_view text) const;
        bool operator==(const Range&) const = default;
    };
    // "skin_{1-40}_{red,blue}" has two ranges, and the texts "skin_", "_" and "".
    struct Entry {
        std::string value;  // JSON
        Source source;
        std::vector<std::string> texts;
        std::vector<Range> ranges;
    };
    struct Found {
        const Entry* entry = nullptr;
        std::vector<size_t> indexes;  // of the name in each range
    };
    struct Part {
        const Drawing* drawing = nullptr;
        const Drawing::Part* found = nullptr;
        explicit operator bool() const { return found; }
        const Drawing::Part* operator->() const { return found; }
    };
    class Scanner;

    bool readPictures(Scanner& scanner);  // false if the rest of the file can't be read
    void declare(const std::string& name, std::string_view value, Source source);
    Found find(std::string_view name) const;
    Part part(std::string_view name) const;
    static bool matches(const Entry& entry, std::string_view rest, size_t rangeIndex, std::vector<size_t>& indexes);

    std::multimap<std::string, Entry, std::less<>> entries_;  // by the text before the first range
    std::map<std::string, Drawing, std::less<>> drawings_;
    // Patterns of frame names, in which "*" is any text, by sheet.
    std::map<std::string, std::vector<std::string>> sheets_;
    mutable std::unordered_map<std::string, std::vector<std::string>> sheetsOf_;  // cache of sheetsOf()
    Json sections_ = Json::object();
};
