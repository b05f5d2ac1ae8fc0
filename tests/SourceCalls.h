#pragma once
// Finds the function calls in C++ source code, with their string literals. Tests use it to check the names that the
// code refers to.

#include <string>
#include <string_view>
#include <vector>

struct SourceCall {
    struct Literal {
        std::string text;
        int argument = 0;    // index of the argument, from 0
        std::string member;  // name of the field in `{.playName = "open"}`
        int line = 0;
        bool whole = true;   // not joined with other texts
        bool index = false;  // the only thing in square brackets: `reply["data"]`
        bool key = false;    // the name of a field: `{{"id", 7}}`. False in the rows of an array or a container.
    };
    std::string function;    // with its qualifiers: "Pictures::find"; without template arguments
    bool onPointer = false;  // called with ->
    int arguments = 0;
    std::vector<Literal> literals;

    const Literal* literal(int argument) const;  // returns null unless the whole argument is a literal
};

// Ignores literals on lines that end in "// may be absent".
std::vector<SourceCall> callsIn(std::string_view source);
