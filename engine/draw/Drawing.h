#pragma once
// A drawing: an SVG file of many pictures. Each group with an id and a box is one; tools/parts writes the boxes.

#include <map>
#include <optional>
#include <string>

#include "engine/io/Json.h"

class Drawing {
public:
    struct Part {
        int line = 0;
        Json picture;  // as a line of res/pictures.json, with "home": where its middle stands on the drawing
    };
    using Parts = std::map<std::string, Part, std::less<>>;

    explicit Drawing(std::string file) : file_(std::move(file)) {}

    const std::string& file() const { return file_; }
    const Parts& parts() const;  // by id; the file is read when somebody first asks

private:
    std::string file_;
    mutable std::optional<Parts> parts_;
};
