#pragma once
// The skins of the skin house: a wheel of themes, and the skins of one on a merry-go-round. There they are put on and made
// of their pieces.

#include <map>
#include <vector>

#include "src/parts/lists/SlotStrip.h"
#include "src/screens/skinShop/SkinHouse.h"

struct HouseSkin {
    explicit HouseSkin(const Json& row);
    bool isMakeable() const { return !own && pieces.enough(); }
    int64_t id, dress, endTime;
    SkinHouse::Pieces pieces;
    bool own;
};
struct SkinStep {  // what so many skins of a theme bring
    enum State { notReached, active, ready };
    explicit SkinStep(const Json& row);
    int64_t need;
    std::string bonusText;
    int state;
};
struct HouseTheme {
    explicit HouseTheme(const Json& row);
    int owned() const;
    bool ready() const;  // something can be made or activated
    int64_t id;
    std::string name;
    std::vector<HouseSkin> skins;
    std::vector<SkinStep> steps;
};

class SkinsPage : public HousePage {
public:
    SkinsPage(int64_t first, bool guides) : first_(first), needsGuide_(guides) {}
    void onEnter() override;
    void onTabChosen() override;

private:
    void request();
    void showThemes();
    void choose(int theme, bool again);
    void showTheme();                                            // the place, for the theme
    void drawSnakes();                                           // one a tick, the middle one first
    void drawSnake(int skin, bool still, Node* onto = nullptr);  // else in its place
    void centre(int skin);
    void showMarks();
    void showButtons();
    void showCollection();
    void showTotals();
    void guide();
    void fold();  // the wheel away, or back
    void drag(Vec2 to);
    void wear();
    void makeSkin();
    void requestChests();
    void showChest();
    const HouseTheme& theme() const { return themes_[size_t(theme_)]; }
    const HouseSkin& skin() const { return theme().skins[size_t(skin_)]; }

    Json list_;  // as it came
    std::vector<HouseTheme> themes_;
    SlotStrip wheel_, carousel_;
    std::vector<Node*> booths_, cells_;
    Ref<Node> skinCell_, themeCell_, headCell_, stepCell_, totalCell_;
    int theme_ = -1, skin_ = -1, settleTimer_ = 0, drawTimer_ = 0;  // the last two: schedules
    std::map<int64_t, bool> chests_;                                // by theme: the player's mail has some of it
    int64_t first_;                                                 // the skin to begin with
    bool needsGuide_, opening_ = true, dragged_ = false, folded_ = false;
    Vec2 finger_;
};
