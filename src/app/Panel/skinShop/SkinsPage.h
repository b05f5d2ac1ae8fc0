#pragma once
// The skins of the skin house: a wheel of themes, and the skins of one on a merry-go-round. There they are put on, made
// of their pieces or bought.

#include <vector>

#include "src/app/PanelTools/BaseGame.h"
#include "src/ui_extends/SlotStrip.h"

struct HouseSkin {
    explicit HouseSkin(const Json& row);
    bool makeable() const { return !own && need > 0 && pieces >= need; }
    int64_t id, pieces, need, dress, diamonds, secondsLeft;  // diamonds: its price, 0 where it is not sold
    bool own;
};
struct SkinStep {  // what so many skins of a theme bring
    enum State { ahead, active, ready };
    explicit SkinStep(const Json& row);
    int64_t need;
    std::string brings;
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

class SkinsPage : public BaseGame {
public:
    SkinsPage(int64_t first, bool guides) : first_(first), guides_(guides) {}
    void onEnter() override;

private:
    void request();
    void requestTotals();
    void showThemes();
    void choose(int theme, bool again);
    void centre(int skin);
    void showMarks();
    void showButtons();
    void showCollection();
    void showTotals();
    void guide();
    void fold();  // the wheel away, or back
    void drag(Vec2 to);
    void wear();
    void unlock(bool pay);
    const HouseTheme& theme() const { return themes_[size_t(theme_)]; }
    const HouseSkin& skin() const { return theme().skins[size_t(skin_)]; }

    std::vector<HouseTheme> themes_;
    SlotStrip wheel_, carousel_;
    std::vector<Node*> booths_, cells_;
    Ref<Node> skinCell_, themeCell_, headCell_, stepCell_, totalCell_;
    int theme_ = -1, skin_ = -1;
    int64_t first_;  // the skin to begin with
    bool guides_, dragged_ = false, folded_ = false;
    Vec2 finger_;
};
