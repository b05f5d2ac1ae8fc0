#pragma once
// ChatPages: a private conversation on disk, in pages of up to 50 entries. The last page grows; the earlier ones are read
// only when somebody scrolls up to them. The page files themselves tell how many there are, so that a lost count
// overwrites nothing.

#include <map>
#include <string>
#include <vector>

#include "src/player/ChatEntry.h"

class ChatPages {
public:
    static constexpr size_t kEntries = 50;

    explicit ChatPages(std::string folder);  // ends in "/"

    bool empty() const { return last_ == 0; }      // nothing was ever stored
    bool atTop() const { return lowest_ <= 1; }    // there is no page before those that were read
    std::vector<ChatEntry> loadPrevious();         // the page before them; nothing when it can't be read
    void add(const std::vector<ChatEntry>& news);  // writes every page that gains something
    void update(const ChatEntry& envelope);        // and writes the page that holds it

private:
    std::string file(int page) const;
    void write(int page) const;

    std::string folder_;
    int last_ = 0;
    int lowest_ = 1;  // that was read
    std::map<int, std::vector<ChatEntry>> pages_;
};
