#pragma once
// A parsed layout file. It is cached, so opening a screen again only creates its nodes. Each fault in the file is
// logged once in a run, with file and line.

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
    std::string text;  // needed for line numbers
    pugi::xml_document xml;
    pugi::xml_node root;
    std::set<std::string, std::less<>> placeholders;  // the names in {name} and {name=default}

    std::vector<std::shared_ptr<const ClipData>> clips;

    int line(ptrdiff_t offset) const;  // line number for an offset in `text`
    void warn(pugi::xml_node at, std::string_view what) const;

    // Accepts "hall/hall", "hall/hall.csb" and "hall/hall.xml". Returns null if the layout is missing or malformed.
    static const LayoutFile* find(std::string_view name);
    static bool exists(std::string_view name);
    static const LayoutFile& styles();  // res/styles.xml: attributes that many elements share
    static void forgetAll();            // clears the cache

private:
    static const LayoutFile* open(const std::string& name, const char* rootName);
};

std::string layoutName(std::string_view name);  // without ".csb" or ".xml"
