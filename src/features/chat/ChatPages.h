#pragma once
// Stores a private conversation on disk, in pages of up to 50 entries. Earlier pages are read only when the player
// scrolls up to them. The number of pages is taken from the file names. A separate count could get lost, and pages
// would then be overwritten.

#include <map>
#include <string>
#include <vector>

#include "src/player/ChatEntry.h"

class ChatPages {
public:
    static constexpr size_t kEntries = 50;

    explicit ChatPages(std::string folder);  // ends in "/"

    bool empty() const { return last_ == 0; }         // no entry was ever stored
    bool atTop() const { return lowest_ <= 1; }       // no earlier page is left to read
    std::vector<ChatEntry> loadPrevious();            // the next earlier page; empty if it can't be read
    void add(const std::vector<ChatEntry>& entries);  // also writes the changed pages
    void update(const ChatEntry& envelope);           // updates the stored red envelope, if its page is loaded

private:
    std::string file(int page) const;
    void write(int page) const;

    std::string folder_;
    int last_ = 0;    // newest page; 0: none
    int lowest_ = 1;  // earliest page that was read
    std::map<int, std::vector<ChatEntry>> pages_;
};
