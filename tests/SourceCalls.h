#pragma once
// The calls of a C++ source with the literal texts they are given: enough to see what content
// the code asks for by name.

#include <string>
#include <string_view>
#include <vector>

struct SourceCall {
    struct Literal {
        std::string text;
        int argument = 0;    // from 0
        std::string member;  // of a designated initialiser: `{.playName = "open"}`
        int line = 0;
        bool whole = true;   // not a part that is joined with others
        bool index = false;  // all that stands in a pair of brackets: `reply["data"]`
        bool key = false;    // a member's name: `{{"id", 7}}`; not in the rows of an array or a container
    };
    std::string function;    // with its qualifiers: "Pictures::find"; without template arguments
    bool onPointer = false;  // called with ->
    int arguments = 0;
    std::vector<Literal> literals;

    const Literal* literal(int argument) const;  // the whole argument, or null
};

// Lines that end in "// may be absent" are left out.
std::vector<SourceCall> callsIn(std::string_view source);
