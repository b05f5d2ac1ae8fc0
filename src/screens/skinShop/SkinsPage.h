#pragma once
// The tab for skins: a wheel of themes, and a carousel with the skins of the chosen one.

#include <map>
#include <vector>

#include "src/parts/lists/SlotStrip.h"
#include "src/screens/skinShop/SkinHouse.h"

struct HouseSkin {
    explicit HouseSkin(const Json& row);
    bool isMakeable() const { return !own && pieces.enough(); }
    int64_t id, dress, endTime;  // endTime: when a loan ends; 0: not on loan
    SkinHouse::Pieces pieces;
    bool own;
};
struct SkinStep {  // a bonus for owning `need` skins of a theme
    enum State { notReached, active, ready };
    explicit SkinStep(const Json& row);
    int64_t need;
    std::string bonusText;
    int state;
};
struct HouseTheme {
    explicit HouseTheme(const Json& row);
    int ownedCount() const;  // number of skins, without those on loan
    bool hasDot() const;     // a skin can be made or a bonus activated
    int64_t id;
    std::string name;
    std::vector<HouseSkin> skins;
    std::vector<SkinStep> steps;
};

class SkinsPage : public HousePage {
public:
    SkinsPage(int64_t firstSkin, bool needsGuide) : firstSkin_(firstSkin), needsGuide_(needsGuide) {}
    void onEnter() override;
    void onTabChosen() override;

private:
    void request();
    void showThemes();
    // With `keepsSkin`, firstSkin_ or the previous skin is in the middle.
    void choose(int theme, bool keepsSkin);
    void showTheme();
    void drawSnakes();                                           // the middle one now, the others one each tick
    void drawSnake(int skin, bool still, Node* host = nullptr);  // host: by default, the skin's cell
    void centre(int skin);
    void showMarks();
    void showButtons();
    void showCollection();
    void showTotals();
    void guide();
    void fold();  // hides or shows the wheel
    void drag(Vec2 to);
    void wear();
    void makeSkin();
    void requestChests();
    void showChest();
    const HouseTheme& theme() const { return themes_[size_t(theme_)]; }
    const HouseSkin& skin() const { return theme().skins[size_t(skin_)]; }

    Json list_;  // the rows from which themes_ was made
    std::vector<HouseTheme> themes_;
    SlotStrip wheel_, carousel_;
    std::vector<Node*> booths_, cells_;  // the themes on the wheel, the skins on the carousel
    Ref<Node> skinCell_, themeCell_, headCell_, stepCell_, totalCell_;
    int theme_ = -1, skin_ = -1;  // indexes of the chosen theme and of the skin in the middle
    int settleTimer_ = 0, drawTimer_ = 0;
    std::map<int64_t, bool> chests_;  // by theme: whether the player's mail has a chest of it
    int64_t firstSkin_;               // in the middle at first; 0: the worn one
    bool needsGuide_, opening_ = true, dragged_ = false, folded_ = false;
    Vec2 finger_;
};
