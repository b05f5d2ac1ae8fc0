// The window that offers the difficulties of the melee. It looks like a comic page with a card for each difficulty. A
// tap on an unlocked card starts the match.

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
Table<PlainRow> dld_difficulty("dld_difficulty");  // the look of each difficulty
}

namespace {
constexpr int kPage = 1608002, kDefaultDifficulty = 2;
constexpr double kCardWidth = 440, kCardY = 270, kPressedScale = 1.04, kPressSeconds = 0.1;
constexpr double kRewardY = 47, kRewardOverlap = 5;
constexpr int64_t kRoomRetrySeconds = 2;  // minimum time between two requests for a room
constexpr const char* kNoMap = "配置参数错误";

// An unknown gear borrows the look of the default difficulty. The result is null only if that row
// is missing too, so callers still have to check it.
const PlainRow* difficultyRow(int64_t gear) {
    const PlainRow* row = GD::dld_difficulty[gear];
    return row ? row : GD::dld_difficulty[kDefaultDifficulty];
}

// Returns how many computer snakes the mode's map has.
std::optional<int64_t> computerSnakeCount() {
    // The first row of the melee counts. Without one the result is empty, and begin then shows a
    // message instead of starting a match.
    for (const Json& row : Json::parse(PM.fight["fight_map"])) {
        if (row["id"].integer() == fightMode_melee) return row["aiNum"].integer();
    }
    return {};
}

// A reply to request fills progress_, and show builds the cards from it. A tap on a card goes
// through begin, which offers a trial skin, to requestRoom, whose reply stores the data of the
// match and switches the scene. starting_ is set along this path and blocks a second start until
// the reply arrives or the player stays.
class ScuffleDifficultyPanel : public BaseGame {
public:
    void onEnter() override {
        PD::IsDldNewDifficulty = false;
        load("scuffle/scuffleDifficultyPanel.csb");
        hideUntilFilled(view());  // without its cards, the page would be blank
        AM::playMusicWhileOpen(this, "fair");
        AM::nodeAction(node("pages"));
        AM::setSizeRefresh(node("bg_top"), 1);
        AM::setPos(node("pages"), {0, 1});
        AM::setPos(node("bg_top"), {0, 1});
        AM::setPos(node("title"), {-1, 1});
        AM::setPos(node("txt_rewardNum"), {1, 1});
        AM::setPos(node("btn_Close"), {1, 1});
        // Both samples are taken before the first request, because show clones its cards and
        // reward cells from them.
        cardSample_ = cloneSample("difficultyItem");
        rewardSample_ = cloneSample("rewardItem");
        trackVisit(kPage, "btn_Close");
        // The second function reports whether a start is under way.
        onOutdated([this] { request(); }, [this] { return starting_; });
        request();
        // The rules may arrive after the window has opened.
        listen(TM::UPDATE_BIGFIGHTBASICCONF, [this] { after(0, [this] { show(); }); });
    }

private:
    void request() {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("big_fight_activityInfo", {}, ifValid(this, [this](const Reply& reply) {
                                    // Comes before the check of the reply, because onEnter has
                                    // hidden the page. After a failed request the player sees the
                                    // page with the message.
                                    showFilled(view());
                                    if (!reply.ok()) return TipMg::showTip(reply.message());
                                    progress_ = reply.data();
                                    show();
                                }));
        });
    }

    // The copy has no parent. Only the Ref keeps it alive, and it stays unchanged while each show
    // makes new cards from it.
    Ref<Node> cloneSample(const char* name) {
        Ref<Node> sample = node(name)->clone();
        sample->setVisible(true);
        return sample;
    }

    void show() {
        // New rules may arrive before the first reply. Nothing is shown then, and the reply calls
        // show later, so both orders of arrival work.
        if (!progress_.exists()) return;
        showRemainingRewards(progress_["rewardNum"].number());
        showCards(progress_["activityInfo"]);
    }

    void showRemainingRewards(double claimed) {
        // With a limit of 10 and 3 rewards claimed, 7 are left. If more are claimed than the limit
        // allows, the result is 0 and not negative, and the number turns red.
        const int left = std::max(0, int(PD::big_fight_RewardLimit - claimed));
        const std::string color = left > 0 ? "#2BFF62" : "#FF1616";
        // show can run more than once, so the old text has to go before a new one is added.
        node("txt_rewardNum")->removeChildren();
        AM::addRichTextWithXml(
            node("txt_rewardNum"),
            "<outline color='#2A1B4D' size='2'><font color='#E8FFFF'>今日还可以获得</font><font color='" + color +
                "'> " + std::to_string(left) + " </font><font color='#E8FFFF'>次奖励</font></outline>",
            {.size = 30}, {}, {.anchor = {1, 0.5}});
    }

    void showCards(const Json& gears) {
        // The reply is constant, so a copy is sorted. Cards with the same gear keep the order of
        // the reply.
        std::vector<Json> sorted(gears.begin(), gears.end());
        std::stable_sort(sorted.begin(), sorted.end(),
                         [](const Json& a, const Json& b) { return a["gear"].number() < b["gear"].number(); });
        // This shared list is started anew at each show, so that it holds each card once, in the
        // order on the screen.
        PD::big_fight_Difficultys = Json::list();
        auto view = node<ScrollView>("list");
        view->content()->removeChildren();
        // Four cards need 1760. If the cards need less than the view has, the inner size stays as
        // wide as the view.
        view->setInnerSize({std::max(view->width(), kCardWidth * double(sorted.size())), view->height()});
        for (size_t i = 0; i < sorted.size(); ++i) {
            PD::big_fight_Difficultys.push(sorted[i]);
            Ref<Node> card = cardSample_->clone();
            // Half a card is added because the position is the card's centre: 220, 660, 1100 and
            // so on.
            card->setPosition({(double(i) + 0.5) * kCardWidth, kCardY});
            card->setOrder(int(i % 2));  // the pictures of every second card reach into both neighbours
            view->addChild(card);
            fill(card, sorted[i]["gear"].integer(), sorted[i]["unlock"].flag());
        }
    }

    // The look comes from the table of difficulties, the rules from PD::big_fight, and either can
    // be missing. Without a row the card stays as the sample is. Without rules it shows no rewards
    // and can't be tapped to start.
    void fill(const Ref<Node>& card, int64_t gear, bool isUnlocked) {
        const PlainRow* row = difficultyRow(gear);
        if (!row) return;
        const ByName view(card);
        const std::string title = "scuffle/" + (*row)["titleUrl"].text(),
                          background = "scuffle/" + (*row)["bgUrl"].text();
        // A locked background picture is optional. If none is declared, the normal picture is used
        // and turned grey. The title has no such fallback, it always takes its "_lock" picture on
        // a locked card.
        const bool hasLockedPicture = !isUnlocked && Pictures::isDeclared(background + "_lock");
        view.setPicture("title", title + (isUnlocked ? "" : "_lock"));
        view.setPicture("bg", background + (hasLockedPicture ? "_lock" : ""));
        view.node("bg")->setGrey(!isUnlocked && !hasLockedPicture);
        // The frames of some cards are slanted, so their pictures are shifted.
        view.node("bg")->setX(view.node("bg")->x() + (*row)["aside"].number());
        view.setVisible("img_lock", !isUnlocked);
        view.setVisible("lock", !isUnlocked);
        view.setText("txt_lock", (*row)["lockTitle"].text());
        view.setVisible("go", isUnlocked);
        view.setText("bang", isUnlocked ? (*row)["bang"].text() : "");

        const auto found = PD::big_fight.find(int(gear));
        const FightGear* rules = found == PD::big_fight.end() ? nullptr : &found->second;
        view.setText("txt_condition", LG::SurviveData::killCountTitle + (rules ? std::to_string(rules->target) : ""));
        const auto color = AM::splitStrI((*row)["textColor"].text());
        // A missing or unreadable channel counts as 255, so the two numbers 120 and 60 give the
        // colour (120, 60, 255). The numbers should lie between 0 and 255, because the conversion
        // to uint8_t wraps larger ones.
        auto channel = [&](size_t i) { return uint8_t(i < color.size() ? color[i].value_or(255) : 255); };
        view.node<Text>("txt_condition")->setShadow({channel(0), channel(1), channel(2)}, {0, -2});
        if (rules) showRewards(view.node<ScrollView>("rewards"), AM::ParseItemByStr(rules->reward.text()));
        // The rewards are already in place, so a locked card shows them too. It only gets no press
        // effect and no start.
        if (!isUnlocked || !rules) return;
        // The handler belongs to the card, so it holds a plain pointer: a counted one would keep
        // the card alive through itself. Moves are ignored so that they don't start the scaling
        // again, and each phase other than began brings the card back to its normal size.
        card->onTouch([card = card.get()](TouchPhase phase, const Touch&) {
            if (phase == TouchPhase::moved) return;
            card->run(Act::scaleTo(kPressSeconds, phase == TouchPhase::began ? kPressedScale : 1));
        });
        // The rules are copied, because PD::big_fight may be filled anew while the card is on the
        // screen, and a pointer into it could then be invalid.
        card->onClick([this, gear, rules = *rules] { begin(gear, rules); });
    }

    void showRewards(CheckedPtr<ScrollView> strip, const std::vector<AM::ItemCount>& rewards) {
        // Neighbouring cells overlap by 5. With cells 85 wide the step is 80, so three rewards
        // take 240. In a strip of 300 they fit, the shift is 30, and the centres are 65, 145 and
        // 225. Five rewards take 400, so the strip becomes draggable and the shift is 0.
        const double stepWidth = rewardSample_->width() - kRewardOverlap,
                     totalWidth = stepWidth * double(rewards.size());
        const bool fits = totalWidth <= strip->width();
        strip->setDraggable(!fits);
        strip->setInnerSize({fits ? strip->width() : totalWidth, strip->height()});
        const double shift = fits ? (strip->width() - totalWidth) / 2 : 0;
        for (size_t i = 0; i < rewards.size(); ++i) {
            Ref<Node> cell = rewardSample_->clone();
            cell->setPosition({(double(i) + 0.5) * stepWidth - kRewardOverlap + shift, kRewardY});
            strip->addChild(cell);
            AM::setItemDataSimple(cell, rewards[i].id, rewards[i].num);
            cell->onClick([this, id = rewards[i].id] {
                AM::playSound(TM::CLICK_BUT);
                AM::awardDetails(this, id);
            });
        }
    }

    // --- Start: offers a skin on trial, then requests a room

    void begin(int64_t gear, const FightGear& rules) {
        AM::playSound(TM::CLICK_BUT);
        const auto snakes = computerSnakeCount();
        // This check comes before starting_ is set. Otherwise a missing map would block all later
        // taps.
        if (!snakes) return TipMg::showTip(kNoMap);
        // starting_ covers the time until the reply or the player's decision to stay, and
        // requestTime_ adds the pause between two requests. At 0 it causes no wait.
        if (starting_ || Clock::seconds() - requestTime_ < kRoomRetrySeconds) return;
        starting_ = true;
        const TrialSkin trialSkin{
            .model = PD::model_before::bigFight,
            .start = ifValid(this,
                             [this, gear, rules, snakes](bool trial, std::function<void()> store) {
                                 requestRoom(gear, rules, *snakes, trial, std::move(store));
                             }),
            .onStay = ifValid(this, [this] { starting_ = false; })};
        trialSkin.offer();
    }

    void requestRoom(int64_t gear, const FightGear& rules, int64_t snakes, bool trial, std::function<void()> store) {
        // Set here as well, so that the block holds from the request on, even if onStay has
        // cleared it before.
        starting_ = true;
        requestTime_ = Clock::seconds();
        // The tracked number is one higher than the gear, so gear 0 is reported as "1".
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(gear + 1));
        // Called without a check, so whoever calls start must pass a function that is not empty.
        store();
        auto onReply = [this, gear, rules, snakes](const Reply& reply) {
            starting_ = false;
            // Clears the pause, so after a failure the player can try again at once.
            requestTime_ = 0;
            if (!reply.ok()) return TipMg::showTip(reply.message());
            PM.fightMode = fightMode_melee;
            const PlainRow* row = difficultyRow(gear);
            // The data of the match and the fight mode are stored before the switch is ordered, so
            // that the next scene finds both. The rules are the copy taken when the card was
            // filled, so the match uses what the player saw.
            PD::dldChangedData = {{"aiNum", snakes},
                                  {"difficulty", gear},
                                  {"difficultyImgUrl", "scuffle/" + (row ? (*row)["titleUrl"].text() : "") + ".png"},
                                  {"winTarget", rules.target},
                                  {"aiIds", reply.data()["aiIds"]},
                                  {"roomId", reply.data()["roomId"]},
                                  {"levelConfig", rules.levelConfig},
                                  {"aiAutoAddConf", rules.aiAutoAddConf},
                                  {"uiCloud", rules.uiCloud}};
            MainScene::switchLater(MainScene::skip);
        };
        // onReply is wrapped with ifValid because it uses fields of the window, which may be
        // closed before the reply arrives.
        Machine::requestMsg("big_fight_roomId",
                            {{"aiNum", snakes}, {"target", rules.target}, {"is_trial", trial ? 1 : 0}},
                            ifValid(this, onReply));
    }

    Ref<Node> cardSample_, rewardSample_;
    // The data of the last good reply. It doesn't exist before the first one, and a failed request
    // leaves it unchanged.
    Json progress_;
    bool starting_ = false;
    int64_t requestTime_ = 0;
};

Panels::Entry entry("ScuffleDifficultyPanel", [](const Json&) { return make<ScuffleDifficultyPanel>(); });
}  // namespace
