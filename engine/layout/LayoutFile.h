#pragma once
// One parsed layout file. It is read once and kept, so building the screen again costs only its nodes. Everything that
// is wrong in it is told in one line with file and line number, once a run.

#include <memory>
#include <pugixml.hpp>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "engine/layout/Clips.h"

struct LayoutFile {
    std::string name;  // "hall/hall"
    std::string path;
    std::string text;  // for the line numbers
    pugi::xml_document xml;
    pugi::xml_node root;
    std::set<std::string, std::less<>> placeholders;  // the x of each {x} or {x=default}

    std::vector<std::shared_ptr<const ClipData>> clips;

    int line(ptrdiff_t offset) const;
    void warn(pugi::xml_node at, std::string_view what) const;

    // "hall/hall", "hall/hall.csb" or "hall/hall.xml". Null when it is missing or malformed.
    static const LayoutFile* find(std::string_view name);
    static bool exists(std::string_view name);
    static const LayoutFile& styles();  // res/styles.xml: attributes that many elements share
    static void forgetAll();

private:
    static const LayoutFile* open(const std::string& name, const char* rootName);
};

std::string layoutName(std::string_view asked);  // without its ending
