// Shows the dress contest before a match in a room: up to six players by dress value, and then the winner on a stage.
// The arena waits until the contest reports its end.

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/settings/ParMg.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/NextMatch.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/fashion/Texts.h"

namespace {
constexpr size_t kRows = 6;
constexpr double kNoPlayersSeconds = 0.1, kShownSeconds = 3, kRowInterval = 0.2, kSlideSeconds = 0.1,
                 kSlideDistance = 50, kStreakSeconds = 0.6, kGlowSeconds = 0.35, kSweepDistance = 1334;
constexpr double kFirstRow = 590, kRowStep = 94, kRowX = 356, kSnakeScale = 1.8, kLengthScale = 1.5;

// Holds what the contest shows of one player: the card for the row, the value to sort by, and the
// skin and pendant for the snake on the stage.
struct Contestant {
    explicit Contestant(const Json& player)
        : card(player), value(player["dressVal"].integer()), skin(player["skinId"].integer(1)) {
        // This text comes from the players' own games, so it may be anything.
        const Json extraInfo = Json::parse(player["extraInfo"].text());
        card.accid.clear();  // a tap on the row opens no profile
        card.headUrl = player["headUrl"].text();
        card.dressLv = int(player["dressLv"].integer(1));
        card.picFrameId = extraInfo["picFrameId"].integer();
        pendant = extraInfo["pendant_id"].integer();
    }
    AM::PlayerCard card;
    int64_t value, skin, pendant = 0;
};

class DbpRank : public BaseGame {
public:
    void onEnter() override {
        for (const Json& player : PD::userList) players_.emplace_back(player);
        // The sort is stable, so players with equal values keep their order from PD::userList. The
        // first one is the winner, and an index plus 1 is the rank.
        std::ranges::stable_sort(players_, std::greater{}, &Contestant::value);
        // Stopping the contest only silences the report in finish(); the animations run to their
        // end and the panel still removes itself.
        listen("dbpRankStop", [this] { reportsEnd_ = false; });
        load("fashion/csd/dbp/dbpRank.csb");
        // The layout's row is a template. It is taken out of the scene so that it isn't seen
        // itself, and sample_ keeps it alive for slideRowIn to clone.
        sample_ = node("row")->detach();
        setVisible("tip", PM.fightMode != fightMode_devour);
        // This exit also protects showWinner, which takes the first player without checking that
        // there is one.
        if (players_.empty()) {
            after(kNoPlayersSeconds, [this] { finish(); });
            return;
        }
        AM::playSound("four/sound/sprint.mp3");
        // The ranking is the intro's callback, so the rows wait for it. ifValid ties the callback
        // to this panel, which may be removed earlier.
        AM::addSpine(
            node("intro"), "spine/fashion/js_zqdbp",
            {.pos = Vec2{}, .loop = false, .autoRemove = true, .func = ifValid(this, [this] { showRanking(); })});
    }

private:
    void showRanking() {
        AM::addSpine(node("title"), "spine/fashion/js_zbbpz",
                     {.pos = Vec2{}, .loop = false, .thenLoop = "animation_xunhuan"});
        // Rows start 0.2 seconds apart, so six of them start between 0 and 1 second and the last
        // one is in place at 1.1. The winner follows at 3 seconds, counted from the same moment; a
        // longer interval or more rows would eat into the time for reading.
        for (size_t i = 0; i < std::min(kRows, players_.size()); ++i)
            after(double(i) * kRowInterval, [this, i] { slideRowIn(i); });
        after(kShownSeconds, [this] { showWinner(); });
    }
    void slideRowIn(size_t index) {
        Ref<Node> row = sample_->clone();
        // The row starts 50 to the left of its place and slides to x 356. Rows are 94 apart: index
        // 0 lies at y 590 and index 5 at 590 - 470 = 120.
        row->setPosition({kRowX - kSlideDistance, kFirstRow - kRowStep * double(index)});
        node("rows")->addChild(row);
        const ByName view(row.get());
        AM::showPlayer(view, players_[index].card, 14);
        AM::showBoardRank(view, int64_t(index) + 1);
        view.setVisible("best", index == 0);
        view.setText("value", LG::dressValue + std::to_string(players_[index].value));
        row->run(Act::moveBy(kSlideSeconds, {kSlideDistance, 0}));
        auto streak = view.node("streak");
        // Both actions run on the streak at once. It travels for 0.6 seconds while the glow takes
        // 0.35 + 0.35 = 0.7, so it finishes fading just after it stops.
        streak->run(Act::moveBy(kStreakSeconds, {1100, 0}));
        streak->run(Act::sequence({Act::fadeIn(kGlowSeconds), Act::fadeOut(kGlowSeconds)}));
        if (index == 0) {  // a golden stripe sweeps over the row
            auto stripe = view.node("best");
            // The stripe is moved back by the same distance that it then travels, so it ends where
            // the layout placed it. Its spine effect is added only on arrival.
            stripe->setX(stripe->x() - kSweepDistance);
            stripe->run(Act::sequence({Act::moveBy(kStreakSeconds, {kSweepDistance, 0}), Act::call([stripe] {
                                           AM::addSpine(stripe, "spine/fashion/js_zbbpz_hengtiao");
                                       })}));
        }
        AM::addSpine(view.node("img_zhuangban"), "spine/fashion/js_zbbsz_sui", {.loop = false, .autoRemove = true});
        AM::playSound("sound/dld/dld_guang.mp3");
    }

    void showWinner() {
        const Contestant& winner = players_.front();
        // The stage has its own layout, which must be loaded before the nodes below are looked up.
        load("fashion/csd/dbp/dbpBest.csb");
        AM::playSound("sound/chuxian.mp3");
        AM::showPlayer(*this, winner.card, 12);
        AM::addSpine(node("img_zhuangban"), "spine/fashion/js_zbbsz_sui", {.loop = false});
        AM::addSpine(node("rays"), "spine/fashion/js_qczx",
                     {.pos = Vec2{}, .loop = false, .thenLoop = "animation_xunhuan"});
        AM::showSnake({.parent = node("snake"),
                       .skinID = winner.skin,
                       .pos = {0, -16},
                       .scale = kSnakeScale,
                       .countScale = kLengthScale,
                       .swingStateLoop = true,
                       .pendantID = winner.pendant});
        after(kShownSeconds, [this] { finish(); });
    }

    // Reports the end to the arena, unless the arena has ended the contest itself after a reconnection.
    void finish() {
        if (reportsEnd_) Events::dispatch("dbpRankFinish");
        remove();
    }

    std::vector<Contestant> players_;  // by dress value, the highest first
    Ref<Node> sample_;
    bool reportsEnd_ = true;
};

// The parameter is ignored, because the contestants come from PD::userList.
Panels::Entry entry("DbpRank", [](const Json&) { return make<DbpRank>(); });
}  // namespace
