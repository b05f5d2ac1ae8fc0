#pragma once
// Shared by the screens of the season pass: their window, the check of replies, and nodes that show the level and the
// rewards. The player's progress is in shop/SeasonPass.h.

#include <vector>

#include "src/features/rewards/Award.h"
#include "src/parts/windows/BaseGame.h"

class Image;
class Reply;
class ScrollView;

class PassPortPanel : public BaseGame {
public:
    enum Tab { rewards = 1, tasks, exchange };
    explicit PassPortPanel(const Json& para);
    void onEnter() override;

    int selIndex() const { return selIndex_; }
    void clickTop(int tab);
    void openBuyPassPort();  // after a short delay

private:
    void showDots();
    int selIndex_;
    bool isKingEnter_;                  // offers the king pass, the one that costs money, at once
    Ref<BaseGame> tabs_[exchange + 1];  // each is created when it is first shown
};

namespace Pass {
// Returns whether a reply is a success of the running season. `checkReply` also handles all other replies: it begins
// the next season, closes the pass, or shows the reason in a toast.
bool isCurrentReply(const Reply& reply);
bool checkReply(const Reply& reply);

CheckedPtr<PassPortPanel> windowOf(Node* node);  // the window around `node`, or null
void showLevel(const ByName& view);              // fills the nodes `lvCount`, `score` and `lvBar`
void pinToEdges(const ByName& view);  // moves the nodes `left`, `right` and `sun` to the edges of a wide screen
void buyLevels(Node* node);           // opens the window that sells levels
void trackClick(int page, const std::string& material);
// Stores the new level after a task or a purchase. The list of rewards opens its lock at the next UPDATE_TXZ_UNLOCK.
void applyLevel(const Json& reply, int64_t level);

// The sunflower of the layout passPort/passPort/room: each tenth of a level opens a petal.
class Flower {
public:
    void build(const ByName& view);
    void show();  // animates the petals that have opened since the last call
    void show(int openPetals);
    // after a new level: all petals open, the flower turns once, and then shows the points in the new level
    void bloom();
    int openPetals() const { return openPetals_; }
    static constexpr int kPetals = 10;

private:
    std::vector<CheckedPtr<Image>> petals_;
    int openPetals_ = -1;  // -1: not shown yet
};

// Adds up the rewards, so that each item is listed once.
std::vector<AM::RewardItem> sumUp(const std::vector<Json>& rewards);

// Shows two groups of rewards on cards, the ordinary ones and those of the king pass. The layout needs the scroll view
// `preview`, the headings `baseHead` and `kingHead`, and the cells `item` and `kingItem`. Without their numbers, up to
// four rewards are shown large, and skins as snakes.
class RewardPreview {
public:
    void build(const ByName& view, Node* screen, bool showsNumbers);
    void show(const std::vector<AM::RewardItem>& base, const std::vector<AM::RewardItem>& king);

private:
    struct Section {
        Ref<Node> sample;
        CheckedPtr<Node> head;
        Node* grid;
        Node* card;
        std::vector<Ref<Node>> cells;  // kept for the next call of `show`
        bool isLarge = false;
    };
    double fill(Section& section, const std::vector<AM::RewardItem>& goods);  // returns the card's height
    std::vector<Section> sections_;
    CheckedPtr<ScrollView> view_;
    Node* screen_ = nullptr;
    bool showsNumbers_ = false;
};
}  // namespace Pass
