/*
 * Masks listed words in a text. The constructor groups the words by their first byte, and
 * `filtered` looks up each position of a lower-case copy there, tries the longest words first and
 * writes stars for a match. Positions in the copy and the original must agree, which is why only
 * ASCII letters change case.
 */
#include "native/TextFilter.h"

#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "engine/io/Json.h"

namespace {
constexpr const char* kTable = "tables/unwantedWords.json";

std::string lowerCase(std::string_view text) {
    std::string lower(text);
    for (char& c : lower) {
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    }
    return lower;
}

bool letter(char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); }
// Continuation bytes in UTF-8 have the form 10xxxxxx, so a character of three bytes gives one
// star.
bool startsCharacter(char c) { return (uint8_t(c) & 0xC0) != 0x80; }

// "ass" is none in "class": Latin words count only as a whole.
bool isWholeWord(std::string_view text, size_t begin, size_t end) {
    // Bytes of other scripts aren't letters here, so Chinese words, for example, are also found
    // inside running text.
    const bool joinedBefore = begin > 0 && letter(text[begin]) && letter(text[begin - 1]);
    const bool joinedAfter = end < text.size() && letter(text[end - 1]) && letter(text[end]);
    return !joinedBefore && !joinedAfter;
}
}  // namespace

TextFilter::TextFilter(const std::vector<std::string>& words) {
    for (const std::string& word : words) {
        if (!word.empty()) words_[lowerCase(word)[0]].push_back(lowerCase(word));
    }
    for (auto& [first, alike] : words_) {
        // `filtered` takes the first match, so a short word must not hide a longer one that begins
        // with it.
        std::sort(alike.begin(), alike.end(), [](const auto& a, const auto& b) { return a.size() > b.size(); });
    }
}

TextFilter TextFilter::fromTable() {
    const Json table = Files::readJson(kTable);
    if (!table.isList()) Log::warn("the unwanted words are missing or no list: players' texts are not filtered");
    std::vector<std::string> words;
    for (const Json& word : table) words.push_back(word.text());
    return TextFilter(words);
}

std::string TextFilter::filtered(std::string_view text) const {
    const std::string lower = lowerCase(text);
    std::string out;
    for (size_t at = 0; at < text.size();) {
        const auto alike = words_.find(lower[at]);
        size_t end = at;
        if (alike != words_.end()) {
            for (const std::string& word : alike->second) {
                if (lower.compare(at, word.size(), word) != 0 || !isWholeWord(lower, at, at + word.size())) continue;
                end = at + word.size();
                break;
            }
        }
        // Without a match, `end` is still `at`: one byte is copied, and the loop below is skipped.
        if (end == at) out += text[at++];
        while (at < end) {
            if (startsCharacter(text[at++])) out += '*';
        }
    }
    return out;
}
