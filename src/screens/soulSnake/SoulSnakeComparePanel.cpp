// Shows the pets of two players side by side, both from the same distance. A tap on a pet changes to the distance that
// suits it.

#include <array>

#include "src/parts/players/PlayerRow.h"
#include "src/parts/snakes/Soul.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/soulSnake/PetView.h"

namespace {
constexpr int kPage = 1600905;
constexpr double kPetScale = 0.7, kNameGap = 16;

class SoulSnakeComparePanel : public BaseGame {
public:
    // Expects the records of the two players at indexes 0 and 1.
    explicit SoulSnakeComparePanel(const Json& records) : records_(records) {}

    void onEnter() override {
        load("soulSnake/soulSnakeCompare.csb");
        AM::nodeAction(node("bg"));
        trackVisit(kPage);
        for (size_t i = 0; i < pets_.size(); ++i) pets_[i] = Pet(records_[int(i)]);
        // Begins with the distance for the higher level: with levels 5 and 30, both pets are seen
        // from 30.
        distance_ = std::max(pets_[0].lv, pets_[1].lv);
        for (size_t i = 0; i < pets_.size(); ++i) {
            const ByName side(node("side_" + std::to_string(i + 1)));
            auto place = side.node("area");
            // Copies the level, since the handler outlives this loop.
            place->onClick([this, lv = pets_[i].lv] { watchFrom(lv); });
            AM::addSpine(side.node("stars"), "spine/soulSnake/qlv_shehunbg");
            views_[i] = PetView(place, kPetScale);
            views_[i].show(pets_[i], distance_);
            showOwner(side, records_[int(i)], pets_[i]);
        }
    }

private:
    static void showOwner(const ByName& side, const Json& record, const Pet& pet) {
        AM::PlayerCard owner(record);
        if (!owner.dressLv) owner.dressLv = 1;
        AM::showPlayer(side, owner);
        side.setText("length", AM::getSoulSnakeShowLen(pet.length));
        // Puts the length right behind the nickname, so the nickname needs its final text and
        // width before this line.
        side.node("length")->setX(side.node("txt_nickname")->x() + side.node("txt_nickname")->width() + kNameGap);
    }

    // Both views change together, so that the pets stay comparable. If the two levels share a
    // planet scale, there is nothing to zoom and the views are left alone, but the new distance is
    // still remembered.
    void watchFrom(int lv) {
        if (lv == distance_) return;
        // Has to be worked out before distance_ is overwritten, or it would compare the new level
        // with itself.
        const bool same = AM::getSoulSnakeScale(lv).planet == AM::getSoulSnakeScale(distance_).planet;
        distance_ = lv;
        for (size_t i = 0; i < pets_.size() && !same; ++i) views_[i].show(pets_[i], lv);
    }

    Json records_;
    std::array<Pet, 2> pets_;
    std::array<PetView, 2> views_;
    int distance_ = 1;
};

Panels::Entry entry("SoulSnakeComparePanel", [](const Json& records) { return make<SoulSnakeComparePanel>(records); });
}  // namespace
