#pragma once
// Shows one rank board: its rows, which it loads page by page, and the player's own row below them. Replies to requests
// from before a change of the tabs are dropped.

#include <functional>

#include "src/parts/lists/ListOf.h"
#include "src/screens/rank/Boards.h"

class Reply;

class BoardView {
public:
    struct Handlers {
        std::function<void(BoardView&, bool hasRewards)> onFirstPage;
        std::function<void(const std::string& province)> onProvince;
    };
    BoardView(BaseGame& screen, CheckedPtr<Node> parent, const Ranks::Choice& choice, Handlers handlers);
    void show(bool on) { panel_->setVisible(on); }
    void load();  // loads the next page, unless all are loaded or a request is running
    // Call this when the tabs have changed, and then `load`, which begins with the first page again. The old rows stay
    // until it has arrived.
    void reset();
    int number() const { return number_; }
    bool isDirty() const { return dirty_; }  // the rows for the current tabs haven't been loaded yet
    bool isLoading() const { return loading_; }
    const std::vector<Ranks::Row>& rows() { return rows_.records(); }
    const std::optional<Ranks::Row>& own() const { return own_; }  // the player's own row

private:
    void requestPage();
    void onReply(const Reply& reply, int page, int resetCount);
    void showFirstPage(const Json& data, const Json& rows);
    void showOwn(const Json& data);
    void fitList(bool ownRow);
    Ranks::RowContext rowContext(bool own) const {
        return {.own = own, .maxPetLength = maxPetLength_, .ownPet = own_ ? own_->pet : Json()};
    }

    BaseGame& screen_;
    const Ranks::Choice& choice_;  // of the window, changes with its tabs
    const int number_;
    const Ranks::Board& board_;
    Handlers handlers_;
    Node* panel_;
    ByName view_;
    double listHeight_ = 0;  // of the list while the player's own row is below it
    ListOf<Ranks::Row> rows_;
    std::optional<Ranks::Row> own_;
    bool dirty_ = true, loading_ = false, allLoaded_ = false, hasRewards_ = false;
    int page_ = 0, resetCount_ = 0;
    double maxPetLength_ = 0;
};
