#pragma once
// One board of the window: its list, the player's own row below it, and how far its pages have come. What was asked for
// before the tabs were changed is dropped when it comes.

#include <functional>

#include "src/parts/lists/ListOf.h"
#include "src/screens/rank/Boards.h"

class Reply;

class BoardView {
public:
    struct Heard {
        std::function<void(BoardView&, bool paid)> firstPage;  // paid: its rows carry rewards
        std::function<void(const std::string& province)> province;
    };
    BoardView(BaseGame& screen, Node* place, const Ranks::Choice& choice, Heard heard);
    void show(bool on) { panel_->setVisible(on); }
    void load();   // the next page, if there is one and none is on its way
    void reset();  // the tabs were changed: begins with the first page again. The old rows stay until it is there
    int number() const { return number_; }
    bool dirty() const { return dirty_; }
    bool loading() const { return loading_; }
    const std::vector<Ranks::Row>& rows() { return rows_.records(); }
    const std::optional<Ranks::Row>& own() const { return own_; }

private:
    void ask();
    void answered(const Reply& reply, int page, int asked);
    void showFirstPage(const Json& data, const Json& rows);
    void showOwn(const Json& data);
    void makeRoom(bool ownRow);
    Ranks::Look look(bool own) const { return {.own = own, .longest = longest_, .ownPet = own_ ? own_->pet : Json()}; }

    BaseGame& screen_;
    const Ranks::Choice& choice_;
    const int number_;
    const Ranks::Board& board_;
    Heard heard_;
    Node* panel_;
    ByName view_;
    double high_ = 0;  // of the list beside an own row
    ListOf<Ranks::Row> rows_;
    std::optional<Ranks::Row> own_;
    bool dirty_ = true, loading_ = false, over_ = false, awards_ = false;
    int page_ = 0, resets_ = 0;
    double longest_ = 0;
};
