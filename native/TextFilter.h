#pragma once
// The profanity filter, which hides unwanted words in texts of players. They are listed in
// res/tables/unwantedWords.json.

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class TextFilter {
public:
    explicit TextFilter(const std::vector<std::string>& words);
    static TextFilter fromTable();
    // Replaces each character of an unwanted word by "*". Upper and lower case count as the same.
    std::string filtered(std::string_view text) const;

private:
    std::unordered_map<char, std::vector<std::string>> words_;  // in lower case, by their first byte, the longest first
};
