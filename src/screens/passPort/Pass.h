#pragma once
// What the screens of the season pass share: the window that holds them, the guard that keeps seasons apart, the level.
// The pass itself is the player's data (shop/SeasonPass.h).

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
    void openBuyPassPort();  // soon

private:
    void showDots();
    int selIndex_;
    bool isKingEnter_;
    Ref<BaseGame> tabs_[exchange + 1];  // made when they are first looked at
};

namespace Pass {
// True for a reply of the running season that went well. `accept` also acts on the others: the season changes or ends,
// or the player reads why not.
bool isCurrentReply(const Reply& reply);
bool checkReply(const Reply& reply);

CheckedPtr<PassPortPanel> windowOf(Node* node);  // that it stands in
void showLevel(const ByName& in);                // lvCount, score, lvBar
void pinToEdges(const ByName& in);               // on a wide screen: what is called "left", "right" and "sun"
void buyLevels(Node* from);                      // or the player has them all
void trackClick(int page, const std::string& material);
void applyLevel(const Json& reply, int64_t level);  // after a task or a purchase: what was unlocked is shown later

// The sunflower of the layout passPort/passPort/room: each tenth of a level opens a petal.
class Flower {
public:
    void build(const ByName& in);
    void show();  // what has opened since the last time does so now
    void show(int open);
    void bloom();  // a level is full: all petals open, it turns round once, and the next level begins
    int open() const { return open_; }
    static constexpr int kPetals = 10;

private:
    std::vector<CheckedPtr<Image>> petals_;
    int open_ = -1;  // none shown yet
};

// All that some levels bring, an item once.
std::vector<AM::RewardItem> sumUp(const std::vector<Json>& rewards);

// Two lots of goods in rows of eight, each on its card: what a layout has as "preview", with the heads "baseHead" and
// "kingHead" and the cells "item" and "kingItem". Few that aren't counted are grand prizes: they fill the card, skins as living snakes.
class RewardPreview {
public:
    void build(const ByName& in, Node* screen, bool counted);
    void show(const std::vector<AM::RewardItem>& base, const std::vector<AM::RewardItem>& king);

private:
    struct Section {
        Ref<Node> sample;
        Node *head, *grid;
        Node* card;
        std::vector<Ref<Node>> cells;  // as many as were ever needed
        bool grand = false;
    };
    double fill(Section& lot, const std::vector<AM::RewardItem>& goods);  // gives the height
    std::vector<Section> sections_;
    ScrollView* view_ = nullptr;
    Node* screen_ = nullptr;
    bool counted_ = false;
};
}  // namespace Pass
