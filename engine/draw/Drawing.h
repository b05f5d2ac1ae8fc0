#pragma once
// An SVG file with many pictures. Each group with an `id` and a `data-box` is one. `tools/parts` writes the boxes.

#include <map>
#include <optional>
#include <string>

#include "engine/io/Json.h"

class Drawing {
public:
    struct Part {
        int line = 0;
        // A declaration like those in res/pictures.json, with "home": the centre of the part on the drawing.
        Json picture;
    };
    using Parts = std::map<std::string, Part, std::less<>>;

    explicit Drawing(std::string file) : file_(std::move(file)) {}

    const std::string& file() const { return file_; }
    const Parts& parts() const;  // by id; the first call reads the file

private:
    std::string file_;
    mutable std::optional<Parts> parts_;
};
