// The melee mode's difficulties: a comic page with a panel for each. A tap on an open one leads into the match.

#include <set>

#include "engine/base/Clock.h"
#include "engine/draw/Pictures.h"
#include "engine/input/Touch.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Scroll.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/TrialSkin.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/scuffle/Texts.h"

namespace GD {
Table<PlainRow> dld_difficulty("dld_difficulty");  // what each difficulty looks like
}

namespace {
constexpr int kPage = 1608002, kDefaultDifficulty = 2;
constexpr double kCardWide = 440, kCardUp = 270, kPressedScale = 1.04, kPressSeconds = 0.1;
constexpr double kRewardUp = 47, kRewardLess = 5;
constexpr int64_t kRoomRetrySeconds = 2;  // seconds for a room, before another one may be asked for
constexpr const char* kNoMap = "配置参数错误";

const PlainRow* difficultyRow(int64_t gear) {
    const PlainRow* row = GD::dld_difficulty[gear];
    return row ? row : GD::dld_difficulty[kDefaultDifficulty];
}

// How many computer snakes the mode's map has.
std::optional<int64_t> snakesOfMap() {
    for (const Json& row : Json::parse(PM.fight["fight_map"])) {
        if (row["id"].integer() == fightMode_melee) return row["aiNum"].integer();
    }
    return {};
}

class ScuffleDifficultyPanel : public BaseGame {
public:
    void onEnter() override {
        PD::IsDldNewDifficulty = false;
        load("scuffle/scuffleDifficultyPanel.csb");
        hideUntilFilled(view());  // white paper until the panels are there
        AM::playMusicWhileOpen(this, "fair");
        AM::nodeAction(node("pages"));
        AM::setSizeRefresh(node("bg_top"), 1);
        AM::setPos(node("pages"), {0, 1});
        AM::setPos(node("bg_top"), {0, 1});
        AM::setPos(node("title"), {-1, 1});
        AM::setPos(node("txt_rewardNum"), {1, 1});
        AM::setPos(node("btn_Close"), {1, 1});
        card_ = cloneSample("difficultyItem");
        reward_ = cloneSample("rewardItem");
        trackVisit(kPage, "btn_Close");
        onOutdated([this] { request(); }, [this] { return starting_; });
        request();
        listen(TM::UPDATE_BIGFIGHTBASICCONF, [this] { after(0, [this] { show(); }); });  // the rules came late
    }

private:
    void request() {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("big_fight_activityInfo", {}, ifValid(this, [this](const Reply& reply) {
                                    showFilled(view());
                                    if (!reply.ok()) return TipMg::showTip(reply.message());
                                    progress_ = reply.data();
                                    show();
                                }));
        });
    }

    Ref<Node> cloneSample(const char* name) {
        Ref<Node> sample = node(name)->clone();
        sample->setVisible(true);
        return sample;
    }

    void show() {
        if (!progress_.exists()) return;
        showLeft(progress_["rewardNum"].number());
        showCards(progress_["activityInfo"]);
    }

    void showLeft(double taken) {
        const int left = std::max(0, int(PD::big_fight_RewardLimit - taken));
        const std::string color = left > 0 ? "#2BFF62" : "#FF1616";
        node("txt_rewardNum")->removeChildren();
        AM::addRichTextWithXml(
            node("txt_rewardNum"),
            "<outline color='#2A1B4D' size='2'><font color='#E8FFFF'>今日还可以获得</font><font color='" + color +
                "'> " + std::to_string(left) + " </font><font color='#E8FFFF'>次奖励</font></outline>",
            {.size = 30}, {}, {.anchor = {1, 0.5}});
    }

    void showCards(const Json& gears) {
        std::vector<Json> all(gears.begin(), gears.end());
        std::stable_sort(all.begin(), all.end(),
                         [](const Json& a, const Json& b) { return a["gear"].number() < b["gear"].number(); });
        PD::big_fight_Difficultys = Json::list();
        auto view = node<ScrollView>("list");
        view->content()->removeChildren();
        view->setInnerSize({std::max(view->width(), kCardWide * double(all.size())), view->height()});
        for (size_t i = 0; i < all.size(); ++i) {
            PD::big_fight_Difficultys.push(all[i]);
            Ref<Node> card = card_->clone();
            card->setPosition({(double(i) + 0.5) * kCardWide, kCardUp});
            card->setOrder(int(i % 2));  // who fights in the second panel reaches into both its neighbours
            view->addChild(card);
            fill(card, all[i]["gear"].integer(), all[i]["unlock"].flag());
        }
    }

    void fill(const Ref<Node>& card, int64_t gear, bool open) {
        const PlainRow* look = difficultyRow(gear);
        if (!look) return;
        const ByName in(card);
        const std::string title = "scuffle/" + (*look)["titleUrl"].text(), back = "scuffle/" + (*look)["bgUrl"].text();
        const bool sketched = !open && Pictures::declared(back + "_lock");
        in.setPicture("title", title + (open ? "" : "_lock"));
        in.setPicture("bg", back + (sketched ? "_lock" : ""));
        in.node("bg")->setGrey(!open && !sketched);
        in.node("bg")->setX(in.node("bg")->x() +
                            (*look)["aside"].number());  // the first panels lean, the last ends upright
        in.setVisible("img_lock", !open);
        in.setVisible("lock", !open);
        in.setText("txt_lock", (*look)["lockTitle"].text());
        in.setVisible("go", open);
        in.setText("bang", open ? (*look)["bang"].text() : "");

        const auto known = PD::big_fight.find(int(gear));
        const FightGear* rules = known == PD::big_fight.end() ? nullptr : &known->second;
        in.setText("txt_condition", LG::SurviveData::killCountTitle + (rules ? std::to_string(rules->target) : ""));
        const auto parts = AM::splitStrI((*look)["textColor"].text());
        auto part = [&](size_t i) { return uint8_t(i < parts.size() ? parts[i].value_or(255) : 255); };
        in.node<Text>("txt_condition")->setShadow({part(0), part(1), part(2)}, {0, -2});
        if (rules) showRewards(in.node<ScrollView>("rewards"), AM::ParseItemByStr(rules->reward.text()));
        if (!open || !rules) return;
        card->onTouch([card = card.get()](TouchPhase phase, const Touch&) {
            if (phase == TouchPhase::moved) return;
            card->run(Act::scaleTo(kPressSeconds, phase == TouchPhase::began ? kPressedScale : 1));
        });
        card->onClick([this, gear, rules = *rules] { begin(gear, rules); });
    }

    void showRewards(ScrollView* strip, const std::vector<AM::ItemCount>& rewards) {
        const double step = reward_->width() - kRewardLess, wide = step * double(rewards.size());
        const bool fits = wide <= strip->width();
        strip->setDraggable(!fits);
        strip->setInnerSize({fits ? strip->width() : wide, strip->height()});
        const double shift = fits ? (strip->width() - wide) / 2 : 0;
        for (size_t i = 0; i < rewards.size(); ++i) {
            Ref<Node> cell = reward_->clone();
            cell->setPosition({(double(i) + 0.5) * step - kRewardLess + shift, kRewardUp});
            strip->addChild(cell);
            AM::setItemDataSimple(cell, rewards[i].id, rewards[i].num);
            cell->onClick([this, id = rewards[i].id] {
                AM::playSound(TM::CLICK_BUT);
                AM::awardDetails(this, id);
            });
        }
    }

    // --- Into the match: perhaps a skin on trial, then a room

    void begin(int64_t gear, const FightGear& rules) {
        AM::playSound(TM::CLICK_BUT);
        const auto snakes = snakesOfMap();
        if (!snakes) return TipMg::showTip(kNoMap);
        if (starting_ || Clock::seconds() - requestTime_ < kRoomRetrySeconds) return;
        starting_ = true;
        const TrialSkin road{.model = PD::model_before::bigFight,
                             .start = ifValid(this,
                                              [this, gear, rules, snakes](bool trial, std::function<void()> store) {
                                                  requestRoom(gear, rules, *snakes, trial, std::move(store));
                                              }),
                             .onStay = ifValid(this, [this] { starting_ = false; })};
        road.offer();
    }

    void requestRoom(int64_t gear, const FightGear& rules, int64_t snakes, bool trial, std::function<void()> store) {
        starting_ = true;
        requestTime_ = Clock::seconds();
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(gear + 1));
        store();
        auto answered = [this, gear, rules, snakes](const Reply& reply) {
            starting_ = false;
            requestTime_ = 0;
            if (!reply.ok()) return TipMg::showTip(reply.message());
            PM.fightMode = fightMode_melee;
            const PlainRow* look = difficultyRow(gear);
            PD::dldChangedData = {{"aiNum", snakes},
                                  {"difficulty", gear},
                                  {"difficultyImgUrl", "scuffle/" + (look ? (*look)["titleUrl"].text() : "") + ".png"},
                                  {"winTarget", rules.target},
                                  {"aiIds", reply.data()["aiIds"]},
                                  {"roomId", reply.data()["roomId"]},
                                  {"levelConfig", rules.levelConfig},
                                  {"aiAutoAddConf", rules.aiAutoAddConf},
                                  {"uiCloud", rules.uiCloud}};
            MainScene::switchLater(MainScene::skip);
        };
        Machine::requestMsg("big_fight_roomId",
                            {{"aiNum", snakes}, {"target", rules.target}, {"is_trial", trial ? 1 : 0}},
                            ifValid(this, answered));
    }

    Ref<Node> card_, reward_;
    Json progress_;
    bool starting_ = false;
    int64_t requestTime_ = 0;
};

Panels::Entry entry("ScuffleDifficultyPanel", [](const Json&) { return make<ScuffleDifficultyPanel>(); });
}  // namespace
