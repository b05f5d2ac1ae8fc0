#pragma once
// The profanity filter: hides unwanted words in what players write. The words stand in res/tables/unwantedWords.json.

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class TextFilter {
public:
    explicit TextFilter(const std::vector<std::string>& words);
    static TextFilter fromTable();
    std::string filtered(
        std::string_view text) const;  // each letter of such a word becomes "*"; capitals make no difference

private:
    std::unordered_map<char, std::vector<std::string>> words_;  // in lower case, by their first byte, longest first
};
