#pragma once
// Shows a new skin on a stage. Beside it is the set to which it belongs: the skins that the player owns, and the
// bonuses of the set. For the player's very first skin, it also shows the way to the skin house.

#include "src/parts/windows/BaseGame.h"

namespace AM {
struct SkinShow {
    std::function<void()> callback;  // called when the player has closed it, or at once if there is nothing to show
    // If the player already owned the skin: the pieces into which it was converted.
    int64_t changeId = 0, changeNum = 0;
    bool isEvaluate = true;  // may ask for a rating of the game afterwards
};
void showSkinThemeInfo(Node* parent, int64_t skinId, SkinShow show = {});
}  // namespace AM

// Base class of both panels for a new skin.
class SkinShowcase : public BaseGame {
protected:
    SkinShowcase(int64_t skinId, AM::SkinShow show) : skinId_(skinId), show_(std::move(show)) {}
    void showStage(const std::string& layout, bool nichang);

    int64_t skinId_;
    AM::SkinShow show_;
};

class GetSkinPanel : public SkinShowcase {
public:
    // `theme`: the set, as the link `skinThemeInfo` sends it: `id`; `skinLab`, its skins with `id` and `own`;
    // `propAdd`, its bonuses with `need` and `addition`.
    GetSkinPanel(int64_t skinId, Json theme, AM::SkinShow show)
        : SkinShowcase(skinId, std::move(show)), theme_(std::move(theme)) {}
    void onEnter() override;

private:
    void showWayToSkinHouse();
    int showThemeSkins();  // returns how many the player owns
    void showBonuses(int owned);

    Json theme_;
};

// Shows a new themed skin ("nichang"). These skins belong to no set, so it shows the quality instead.
class GetNiChangSkinPanel : public SkinShowcase {
public:
    GetNiChangSkinPanel(int64_t skinId, AM::SkinShow show) : SkinShowcase(skinId, std::move(show)) {}
    void onEnter() override;
};
