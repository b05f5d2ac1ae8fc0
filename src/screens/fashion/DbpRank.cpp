// The dress contest before a match in a room: the best six come in one after the other, then the winner stands on the stage.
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
constexpr size_t kShown = 6;
constexpr double kNobody = 0.1, kStays = 3, kBetween = 0.2, kSlides = 0.1, kSlide = 50, kStreak = 0.6, kGlows = 0.35,
                 kFar = 1334;
constexpr double kFirstRow = 590, kRowStep = 94, kRowX = 356, kSnake = 1.8, kLength = 1.5;

struct Dressed {
    explicit Dressed(const Json& player)
        : card(player), value(player["dressVal"].integer()), skin(player["skinId"].integer(1)) {
        const Json more = Json::parse(player["extraInfo"].text());  // from other games: it may be anything
        card.accid.clear();                                         // a tap opens no profile here
        card.headUrl = player["headUrl"].text();
        card.dressLv = int(player["dressLv"].integer(1));
        card.picFrameId = more["picFrameId"].integer();
        pendant = more["pendant_id"].integer();
    }
    AM::PlayerCard card;
    int64_t value, skin, pendant = 0;
};

class DbpRank : public BaseGame {
public:
    void onEnter() override {
        for (const Json& player : PD::userList) players_.emplace_back(player);
        std::ranges::stable_sort(players_, std::greater{}, &Dressed::value);
        listen("dbpRankStop", [this] { tells_ = false; });
        load("fashion/csd/dbp/dbpRank.csb");
        sample_ = node("row")->detach();
        setVisible("tip", PM.fightMode != fightMode_devour);
        if (players_.empty()) return void(after(kNobody, [this] { end(); }));
        AM::playSound("four/sound/sprint.mp3");
        AM::addSpine(node("intro"), "spine/fashion/js_zqdbp",
                     {.pos = Vec2{}, .loop = false, .autoRemove = true, .func = alive(this, [this] { compete(); })});
    }

private:
    void compete() {
        AM::addSpine(node("title"), "spine/fashion/js_zbbpz",
                     {.pos = Vec2{}, .loop = false, .thenLoop = "animation_xunhuan"});
        for (size_t i = 0; i < std::min(kShown, players_.size()); ++i)
            after(double(i) * kBetween, [this, i] { comeIn(i); });
        after(kStays, [this] { showBest(); });
    }
    void comeIn(size_t i) {
        Ref<Node> row = sample_->clone();
        row->setPosition({kRowX - kSlide, kFirstRow - kRowStep * double(i)});
        node("rows")->addChild(row);
        const ByName view(row.get());
        AM::showPlayer(view, players_[i].card, 14);
        AM::showPlace(view, int64_t(i) + 1);
        view.setVisible("best", i == 0);
        view.setText("value", LG::dressValue + std::to_string(players_[i].value));
        row->run(Act::moveBy(kSlides, {kSlide, 0}));
        auto streak = view.node("streak");
        streak->run(Act::moveBy(kStreak, {1100, 0}));
        streak->run(Act::sequence({Act::fadeIn(kGlows), Act::fadeOut(kGlows)}));
        if (i == 0) {  // its gold sweeps in
            auto gold = view.node("best");
            gold->setX(gold->x() - kFar);
            gold->run(Act::sequence({Act::moveBy(kStreak, {kFar, 0}),
                                     Act::call([gold] { AM::addSpine(gold, "spine/fashion/js_zbbpz_hengtiao"); })}));
        }
        AM::addSpine(view.node("img_zhuangban"), "spine/fashion/js_zbbsz_sui", {.loop = false, .autoRemove = true});
        AM::playSound("sound/dld/dld_guang.mp3");
    }

    void showBest() {
        const Dressed& best = players_.front();
        load("fashion/csd/dbp/dbpBest.csb");
        AM::playSound("sound/chuxian.mp3");
        AM::showPlayer(*this, best.card, 12);
        AM::addSpine(node("img_zhuangban"), "spine/fashion/js_zbbsz_sui", {.loop = false});
        AM::addSpine(node("rays"), "spine/fashion/js_qczx",
                     {.pos = Vec2{}, .loop = false, .thenLoop = "animation_xunhuan"});
        AM::showSnake({.parent = node("snake"),
                       .skinID = best.skin,
                       .pos = {0, -16},
                       .scale = kSnake,
                       .countScale = kLength,
                       .swingStateLoop = true,
                       .pendantID = best.pendant});
        after(kStays, [this] { end(); });
    }

    // After a reconnection nobody waits for it any more.
    void end() {
        if (tells_) Events::dispatch("dbpRankFinish");
        remove();
    }

    std::vector<Dressed> players_;  // the best first
    Ref<Node> sample_;
    bool tells_ = true;
};

Panels::Entry entry("DbpRank", [](const Json&) { return make<DbpRank>(); });
}  // namespace
