#pragma once
// One parsed layout file. It is read once and kept, so building the screen again costs only its nodes. Everything that
// is wrong in it is told in one line with file and line number, once a run.

#include <memory>
#include <pugixml.hpp>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Geometry.h"

struct LayoutFile {
    std::string name;  // "hall/hall"
    std::string path;
    std::string text;  // for the line numbers
    pugi::xml_document xml;
    pugi::xml_node root;
    std::set<std::string, std::less<>> places;  // the x of each {x} or {x=default}

    int line(ptrdiff_t offset) const;
    void warn(pugi::xml_node at, std::string_view what) const;

    // "hall/hall", "hall/hall.csb" or "hall/hall.xml". Null when it is missing or malformed.
    static const LayoutFile* find(std::string_view name);
    static bool exists(std::string_view name);
    static const LayoutFile& styles();  // res/styles.xml: attributes that many elements share
    static void forgetAll();
};

std::string layoutName(std::string_view asked);  // without its ending

// The words of a text, separated by blanks.
std::vector<std::string_view> words(std::string_view text);
bool readNumber(std::string_view text, double& out);  // the whole text must be one
bool readColor(std::string_view text, Color& out);    // "#RRGGBB" or "#RRGGBBAA"

// A length that may follow the parent's: "120", "50%", "100%-20".
struct Measure {
    double share = 0, points = 0;
    double of(double whole) const { return share * whole + points; }
    static bool read(std::string_view text, Measure& out);
};
