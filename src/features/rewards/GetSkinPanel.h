#pragma once
// A new skin on its stage, beside it the set that it belongs to: which of its skins the player owns, and what a fuller
// set brings. The first skin of all also shows the way to the skin house.

#include "src/parts/windows/BaseGame.h"

namespace AM {
struct SkinShow {
    std::function<void()> callback;       // the player has left it, or there was nothing to show
    int64_t changeId = 0, changeNum = 0;  // the player owned it already: the pieces that it became
    bool isEvaluate = true;               // may ask for a rating afterwards
};
void showSkinThemeInfo(Node* parent, int64_t skinId, SkinShow show = {});
}  // namespace AM

// What both showcases of a new skin have in common.
class SkinShowcase : public BaseGame {
protected:
    SkinShowcase(int64_t skinId, AM::SkinShow show) : skinId_(skinId), show_(std::move(show)) {}
    void showStage(const std::string& layout, bool nichang);

    int64_t skinId_;
    AM::SkinShow show_;
};

class GetSkinPanel : public SkinShowcase {
public:
    // `theme`: `id`; `skinLab`, its skins with `id` and `own`; `propAdd`, its bonuses with `need` and `addition`.
    GetSkinPanel(int64_t skinId, Json theme, AM::SkinShow show)
        : SkinShowcase(skinId, std::move(show)), theme_(std::move(theme)) {}
    void onEnter() override;

private:
    void showWayToSkinHouse();
    int showThemeSkins();  // how many the player owns
    void showBonuses(int owned);

    Json theme_;
};

// A themed skin ("nichang"): no set, but its quality in full splendour.
class GetNiChangSkinPanel : public SkinShowcase {
public:
    GetNiChangSkinPanel(int64_t skinId, AM::SkinShow show) : SkinShowcase(skinId, std::move(show)) {}
    void onEnter() override;
};
