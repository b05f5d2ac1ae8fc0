#pragma once
// One board of the window: its list, the player's own row below it, and how far its pages have come. What was asked for
// before the tabs were changed is dropped when it comes.

#include <functional>

#include "src/parts/lists/ListOf.h"
#include "src/screens/rank/Boards.h"

class Reply;

class BoardView {
public:
    struct Handlers {
        std::function<void(BoardView&, bool paid)> onFirstPage;  // paid: its rows carry rewards
        std::function<void(const std::string& province)> province;
    };
    BoardView(BaseGame& screen, Node* place, const Ranks::Choice& choice, Handlers heard);
    void show(bool on) { panel_->setVisible(on); }
    void load();   // the next page, if there is one and none is on its way
    void reset();  // the tabs were changed: begins with the first page again. The old rows stay until it is there
    int number() const { return number_; }
    bool dirty() const { return dirty_; }
    bool loading() const { return loading_; }
    const std::vector<Ranks::Row>& rows() { return rows_.records(); }
    const std::optional<Ranks::Row>& own() const { return own_; }

private:
    void requestPage();
    void answered(const Reply& reply, int page, int asked);
    void showFirstPage(const Json& data, const Json& rows);
    void showOwn(const Json& data);
    void fitList(bool ownRow);
    Ranks::RowContext rowContext(bool own) const {
        return {.own = own, .maxPetLength = maxPetLength_, .ownPet = own_ ? own_->pet : Json()};
    }

    BaseGame& screen_;
    const Ranks::Choice& choice_;
    const int number_;
    const Ranks::Board& board_;
    Handlers handlers_;
    Node* panel_;
    ByName view_;
    double listHeight_ = 0;  // of the list beside an own row
    ListOf<Ranks::Row> rows_;
    std::optional<Ranks::Row> own_;
    bool dirty_ = true, loading_ = false, over_ = false, hasRewards_ = false;
    int page_ = 0, resetCount_ = 0;
    double maxPetLength_ = 0;
};
