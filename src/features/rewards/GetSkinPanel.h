#pragma once
// A new skin on its stage, beside it the set that it belongs to: which of its skins the player owns, and what a fuller
// set brings. The first skin of all also shows the way to the skin house.

#include "src/parts/snakes/Skins.h"
#include "src/parts/windows/BaseGame.h"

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
