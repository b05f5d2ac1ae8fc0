// The results of a melee match: won or lost, then the time, the kills and the kill streaks, and the reward for a win.

#include "engine/base/Clock.h"
#include "engine/io/Files.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Scroll.h"
#include "native/Messages.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/friends/ShareButton.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/MatchStart.h"
#include "src/player/User.h"
#include "src/screens/finish/ResultsPanel.h"
#include "src/screens/finish/Texts.h"
#include "src/screens/scuffle/Texts.h"

namespace GD {
extern Table<PlainRow> dld_difficulty;
}

namespace {
// Has to stay above `kMelee`, because static objects of one file are initialized in the order in
// which they are written.
const std::string kNoAd;
const ResultsRow kMelee{.dayKey = "settleAd_today_bf",
                        .countKey = "settleAd_count_bf",
                        .intervalKey = "settleAd_interval_bf",
                        .ad = PD::bigFightSettle_AD,
                        .novice = PD::surviveSettle_NoviceParam,
                        .fullAd = TM::AD_VIDDLDEND,
                        .feedAd = kNoAd,
                        .doubleAd = TM::AD_VIDDLDFB,
                        .settleLink = "big_fight_settle",
                        .claimLink = "big_fight_adSettle",
                        .page = 1608004,
                        .lastSeeAdFreeTime = &PD::user.lastSeeAdFreeTime_big,
                        .recordTipKey = "",
                        .recordButton = 0,
                        .recordActivity = 0,
                        .reportsPlayAgain = false,
                        .wallpaper = false};
// Only for the report that the screen was shown. Clicks are reported with the page in `kMelee`.
constexpr int kShownPage = 1608005;
// Codes that only the reply to `big_fight_settle` has.
enum Code : int { refusedWithToast = -1001, refusedSilently = -1002 };

constexpr double kIntroSeconds = 2, kBannerSeconds = 1.5, kHeadSize = 120;
// Each of these delays counts from `updateView`, not from the step before: the time at 0.2, the
// stamp at 0.6, the list at 0.8 and the buttons at 1 second.
constexpr double kTimeDelaySeconds = 0.2, kStreakInterval = 0.2, kStampDelaySeconds = 0.6, kListDelaySeconds = 0.8,
                 kButtonsDelaySeconds = 1, kFadeSeconds = 0.2;
// `kStreakWidth` is the largest distance between two streaks. `showStreaks` uses less if the row
// is too narrow.
constexpr double kHeroScale = 0.8, kStreakWidth = 170, kStreakHeight = 104, kCellGap = 20, kAboveName = 14,
                 kFlashOffset = 15;
const std::string kFolder = "finish/finish6/";
// Pictures for the kill streaks, from two kills on.
constexpr const char* kStreaks[] = {"img_js_ersha", "img_js_sans", "img_js_sis", "img_js_wus",
                                    "img_js_zzbs",  "img_js_rysz", "img_js_cs"};
// Has the computer players' avatars, in case the server has sent none.
constexpr const char* kDefaultAvatars = "config/djConfig_dld.json";

// Formats seconds as "01:05", or as "01:01:05" from one hour on.
std::string formatClock(double seconds) {
    // Drops fractions and turns negative times into zero: 65.9 gives "01:05", -3 gives "00:00" and
    // 3661 gives "01:01:01".
    const int total = int(std::max(0.0, std::floor(seconds)));
    char text[24];
    if (total >= 3600) std::snprintf(text, sizeof text, "0%d:%02d:%02d", total / 3600, total / 60 % 60, total % 60);
    else std::snprintf(text, sizeof text, "%02d:%02d", total / 60, total % 60);
    return text;
}

// `build` reports the end of the match and plays an intro for two seconds, then `showSettle` takes
// over. A win requests the settlement and its outcome leads to `updateView`; a loss goes there
// directly. `updateView` reveals the results once, and later calls only refresh the reward. An
// empty `settlement_` means that there is no reward to show or double.
class FinishPanel6 : public ResultsPanel {
public:
    explicit FinishPanel6(const Json& finish)
        : ResultsPanel(kMelee, finish),
          won_(finish["success"].flag()),
          gear_(finish["difficulty"].integer()),
          gameTime_(finish["gameTime"].number()) {}
    // A fallback that ensures the report has been sent. `reportEnd` does nothing if it already
    // ran.
    void onExit() override {
        ResultsPanel::onExit();
        reportEnd();
    }

private:
    // Matches `showSettle`, which also requests a settlement only for a win.
    bool hasSettlement() const override { return won_; }

    void build() override {
        load("finish/finish6/finish6.csb");
        Machine::trackPage(kShownPage, GPD::TYPE_SHOW, won_ ? "1" : "2");
        wireExits();
        AM::setPos(node("btn_close"), {1, 1});
        setPicture("back", won_ ? "finish/finish6/img_dld_bg01.jpg" : "finish/finish6/img_dld_bg02.jpg");
        AM::fitBg(node("back"));
        node("btn_double")->onClick([this] { clickDouble(doubled); });
        PD::showShareByType({.inviteBtn = node("node_share"),
                             .gameType = PD::funcEnums::GameDld,
                             .codes = Share::DLD_FINISH,
                             .actentryid = GPD::ID(1614003),
                             .shareType = "",
                             .actentryid2 = GPD::ID(1615003),
                             .addData = {{"snakeLength", finish_["kill"]}}});
        // Both nodes serve as templates. The copies are taken before the originals are hidden, and
        // `showRewards` and `showStreaks` clone them for each entry.
        cell_ = node("reward")->clone();
        streak_ = node("streak")->clone();
        for (const char* name : {"results", "first", "target", "reward", "streak"}) setVisible(name, false);
        // Sent at once and not after the intro, so that leaving early does not lose the report.
        reportEnd();
        // Gives the intro its time. The settlement of a win is requested only after this delay
        // too.
        after(kIntroSeconds, [this] { showSettle(); });
        Machine::errorLog("fight melee finish anim  roomId:" + finish_["roomId"].text(), "100010", "fight_log", "");
        showIntro();
    }

    void reportOnQuit() override {
        ResultsPanel::reportOnQuit();
        reportEnd();
    }

    // Reports the end of the match, won or lost. A win unlocks the next difficulty.
    void reportEnd() {
        // `build`, `onExit` and `reportOnQuit` all call this, and only the first call sends
        // something. The flag is set before sending and the reply is ignored, so a failed report
        // is not repeated.
        if (endReported_) return;
        endReported_ = true;
        AM::sendResult("big_fight_settleInfo", withMatchId(settlementParams()), [](const Reply&) {});
    }

    // Used for the report in `reportEnd` as well. The difficulty goes out as `gear` and the number
    // of kills as `score`.
    Json settlementParams() const override {
        return {{"gear", finish_["difficulty"]},
                {"score", finish_["kill"]},
                {"roomId", finish_["roomId"]},
                {"gameTime", finish_["gameTime"].number()},
                {"abnormalTime", finish_["backTime"].number()}};
    }

    // --- Won or lost

    void showIntro() {
        AM::addSpine(node("outcome"), won_ ? "spine/dld/dld_victory" : "spine/dld/dld_failure", {.loop = false});
        AM::playSound(won_ ? "sound/dld/dld_win.mp3" : "sound/dld/dld_fail.mp3");
        setPicture("title", won_ ? "finish/finish6/img_dld_tzjs01.png" : "finish/finish6/img_dld_tzjs02.png");
        setPicture("stamp", won_ ? "finish/finish6/img_dld_gxgg.png" : "finish/finish6/img_dld_cgsb.png");
        if (won_) {
            // The banner fades in for one second and disappears after 1.5, before the results
            // replace the intro at two seconds.
            auto banner = node("target");
            setText("text_target", PD::dldChangedData["winTarget"].text("0"));
            banner->setVisible(true);
            banner->setOpacity(0);
            banner->run(Act::fadeIn(1));
            after(kBannerSeconds, [this] { setVisible("target", false); });
        }
        showWinner();
    }

    // Shows the winner. For a computer player, picks an avatar at random.
    void showWinner() {
        const std::string name = finish_["firstName"].text();
        // Without a name the winner's part stays hidden, as `build` left it.
        if (name.empty()) return;
        std::string head = PD::user.headUrl;
        int64_t frame = PD::user.picFrameId;
        // The player's own picture and frame are the defaults. They are replaced only if somebody
        // else has won.
        if (!finish_["isOwn"].flag()) {
            const Json config = Json::parse(PM.fight["fight_djConfig_dld"])[0];
            // Both lists have to be present. Otherwise both come from the local file, so that
            // pictures and frames are never mixed from two sources.
            const bool isComplete = config.has("aiAvatar") && config.has("aiAvatarframe");
            const Json avatars = isComplete ? config : Json(Files::readJson(kDefaultAvatars)[0]);
            const auto heads = AM::splitStrI(avatars["aiAvatar"].text()),
                       frames = AM::splitStrI(avatars["aiAvatarframe"].text());
            // `pickRandom` needs at least one entry, since its highest index is the size minus
            // one. Returning here also keeps the winner hidden.
            if (heads.empty() || frames.empty()) return;
            // An entry without a number counts as 1.
            auto pickRandom = [](const auto& values) {
                return int64_t(values[size_t(Random::between(0, int(values.size()) - 1))].value_or(1));
            };
            // The number picked is the file name: 7 leads to "7.png". The frame is picked
            // separately, so the two need not have the same position in their lists.
            head = SET::host + SET::computerHeads + std::to_string(pickRandom(heads)) + ".png";
            frame = pickRandom(frames);
        }
        setVisible("first", true);
        setText("text_first", name);
        AM::addHead(node("head"), head, {.isClip = true, .clipSize = kHeadSize});
        AM::addHeadBox(node("head"), frame, kHeadSize);
    }

    // --- Settlement, only after a win

    void showSettle() {
        // A lost match has nothing to settle, so the results appear without any request.
        if (won_) settle();
        else updateView(LG::SurviveData::FinishTips1);
    }

    // A refusal by the server is a final answer too. Accepting these codes brings them to
    // `onSettled`, which chooses the message for each.
    bool isSettledBy(const Reply& reply) const override {
        const int64_t code = reply["code"].integer();
        return reply.ok() || code == refusedWithToast || code == refusedSilently || code == ReplyCode::matchNotPaid;
    }
    void creditSettlement(const Reply& reply) override {
        // Comes before the check for success because a refused reply can also carry the time. It
        // replaces the time from the match data, and `updateView` shows it.
        if (reply.data().isObject()) gameTime_ = reply.data()["gameTime"].number();
        // After a refusal `settlement_` stays empty, which `showReward` takes as no reward.
        if (!reply.ok()) return;
        settlement_ = reply.data();
        // The hidden popup is used only to credit the reward, as the list on this screen shows the
        // items.
        AM::showCommonAward(settlement_, {.hidden = true});
    }
    void onSettled(const Reply& reply) override {
        const int64_t code = reply["code"].integer();
        // Only this code brings a toast. `refusedSilently` shows the results without any message.
        if (code == refusedWithToast) TipMg::showTip(reply.message());
        updateView(code == ReplyCode::matchNotPaid ? LG::SurviveData::FinishTips2 : "");
    }
    // The player still gets to see the results, only without a reward and without a tip.
    void onSettleFailed() override { updateView(""); }

    // --- The results

    void updateView(const std::string& tip) {
        showReward();  // a late reply only changes the reward
        // The reveal below must run only once: a second run would add the streaks again and
        // restart the fades.
        if (shown_) return;
        shown_ = true;
        setVisible("intro", false);
        setVisible("results", true);
        setVisible("btn_close", true);
        if (won_) setPicture("title", kFolder + "img_js_shengli.png");
        setVisible("losers", won_);
        showSnakeAt(node("hero"), PD::user.skinID, kHeroScale);
        setText("text_time", formatClock(gameTime_));
        setText("text_kill", finish_["kill"].text("0"));
        // Both texts start empty and are filled together with the appearance of the list.
        setText("text_unlock", "");
        setText("text_tip", "");
        // The order of -1 puts the glow behind the other children of the button. The animation may
        // be missing, hence the check.
        if (Skeleton* glow = AM::addSpine(node("btn_double"), "spine/fight/jiesuan/guanggaoanniu")) glow->setOrder(-1);
        AM::checkAdState(node("btn_double/line/icon"));
        reveal("kills", 0);
        reveal("time", kTimeDelaySeconds);
        showStreaks();
        stamp();
        fadeIn("list", kListDelaySeconds);
        fadeIn("buttons", kButtonsDelaySeconds);
        // The tip is captured by value, since the timer runs long after `updateView` has returned.
        after(kListDelaySeconds, [this, tip] {
            if (won_) findNewDifficulty();
            if (settlement_.exists()) flashList();
            setText("text_tip", tip);
        });
    }

    void showReward() {
        const bool rewarded = settlement_.exists();
        const auto known = PD::big_fight.find(int(gear_));
        // A difficulty that is not in the table simply has no extra reward, and the bubble stays
        // hidden.
        const auto extra = known == PD::big_fight.end() ? std::vector<AM::ItemCount>{}
                                                        : AM::ParseItemByStr(known->second.adExtraReward.text());
        setVisible("btn_double", rewarded);
        // `btn_again` accompanies the button for doubling, and `btn_again2` replaces both when
        // there is no reward.
        setVisible("btn_again", rewarded);
        setVisible("btn_again2", !rewarded);
        setVisible("bubble", rewarded && !extra.empty());
        // The bubble has room for one item, so only the first extra reward is shown.
        if (!extra.empty()) AM::setItemDataSimple(node("bubble/item"), extra[0].id, extra[0].num);
        showRewards(settlement_, false);
    }

    void fadeIn(const char* name, double delay) {
        auto part = node(name);
        // Set at once, so that the part stays invisible during the delay as well.
        part->setOpacity(0);
        part->run(Act::sequence({Act::wait(delay), Act::fadeIn(kFadeSeconds)}));
    }
    void flash(Node* target) {
        AM::addSpine(target, "spine/dld/dld_jiesuan1", {.loop = false, .autoRemove = true});
        AM::playSound("sound/dld/dld_guang.mp3");
    }
    // The timer keeps only the pointer to the name, so callers have to pass a string that lives
    // on, such as a literal.
    void reveal(const char* name, double delay) {
        fadeIn(name, delay);
        after(delay, [this, name] { flash(node(name)); });
    }

    // Shows the kill streaks, the longest first. More than four need two lines.
    void showStreaks() {
        std::vector<std::pair<int, int64_t>> streaks;  // length of the streak, and how often the player had it
        // With seven pictures this runs from 8 down to 2. The count for a streak is stored one
        // position lower: streaks of 8 are at index 7.
        for (int length = int(std::size(kStreaks)) + 1; length >= 2; --length) {
            if (const int64_t count = finish_["sustain"][length - 1].integer(); count > 0)
                streaks.push_back({length, count});
        }
        setVisible("text_none", streaks.empty());
        if (streaks.empty()) return;
        auto row = node("streaks");
        // The division rounds up, so the first line is never shorter than the second. Five streaks
        // give lines of 3 and 2, seven give 4 and 3, and four stay on one line.
        const size_t lines = streaks.size() > 4 ? 2 : 1, longest = (streaks.size() + lines - 1) / lines;
        // Four streaks in a row 480 wide are 120 apart, and in a row of 800 they are 170 apart.
        const double step = std::min(kStreakWidth, row->width() / double(longest));
        for (size_t i = 0; i < streaks.size(); ++i) {
            // The last line may have fewer entries and is centered by its own count. With five
            // streaks, the second line has min(3, 5 - 3) = 2.
            const size_t line = i / longest, inLine = std::min(longest, streaks.size() - line * longest);
            Ref<Node> item = streak_->clone();
            const ByName cell(item);
            // The pictures begin with two kills, so a streak of 2 uses index 0 and one of 8 uses
            // index 6.
            cell.setPicture("word", kFolder + kStreaks[streaks[i].first - 2] + ".png");
            cell.setText("times", std::to_string(streaks[i].second) + "次");
            // Positions spread evenly around the middle of the row. At a step of 170, three
            // entries are at -170, 0 and 170, and two are at -85 and 85. Two lines are 52 above
            // and 52 below the middle.
            item->setPosition({row->width() / 2 + (double(i % longest) - double(inLine - 1) / 2) * step,
                               row->height() / 2 + (double(lines - 1) / 2 - double(line)) * kStreakHeight});
            item->setVisible(false);
            row->addChild(item);
            // The streaks appear one by one, 0.2 seconds apart. The captured reference keeps each
            // item alive until its timer runs.
            after(kStreakInterval * double(i), [this, item] {
                item->setVisible(true);
                item->setScale(0.8);
                item->run(Act::sequence({Act::scaleTo(0.1, 1.2), Act::scaleTo(0.2, 1)}));
                flash(item.get());
            });
        }
    }

    void stamp() {
        auto mark = node("stamp");
        mark->setVisible(false);
        // The stamp appears at three times its size and shrinks to normal within 0.1 seconds, as
        // if it were pressed onto the page.
        after(kStampDelaySeconds, [this] {
            auto mark = node("stamp");
            mark->setVisible(true);
            mark->setScale(3);
            mark->run(Act::scaleTo(0.1, 1));
            AM::playSound("sound/dld/dld_score.mp3");
        });
    }

    void findNewDifficulty() {
        for (const Json& gear : PD::big_fight_Difficultys) {
            // After a win at difficulty 2 this looks for 3. If 3 is already unlocked or does not
            // exist, the loop ends without a message.
            if (gear["gear"].integer() != gear_ + 1 || gear["unlock"].flag()) continue;
            const PlainRow* next = GD::dld_difficulty[gear_ + 1];
            // The table may have no row for the next difficulty, and its title is needed below.
            if (!next) return;
            // Stored in the shared player data, so it outlasts this panel.
            PD::IsDldNewDifficulty = true;
            return setText("text_unlock",
                           LG::SurviveData::unlockTips1 + (*next)["title"].text() + LG::SurviveData::unlockTips2);
        }
    }

    void flashList() {
        AM::addSpine(node("list"), "spine/dld/dld_jiesuan2",
                     {.pos = Vec2{node("list")->width() / 2, node("list")->height() / 2 + kFlashOffset},
                      .loop = false,
                      .autoRemove = true});
        AM::playSound("sound/dld/dld_guang.mp3");
    }

    // Shows the items of a reward. With `twice`, their numbers are doubled, except that of the diamonds.
    void showRewards(const Json& data, bool twice) {
        auto list = node<ScrollView>("list");
        // The list is rebuilt after a late settlement reply and after the claim, so the old cells
        // have to go.
        list->removeChildren();
        const std::vector<AM::RewardItem> goods = AM::rewardItems(data);
        // A cell of 100 gives a step of 120, so three items need 360. A list 500 wide then starts
        // at 70, with the centers at 130, 250 and 370.
        const double step = cell_->width() + kCellGap, totalWidth = step * double(goods.size());
        const bool fits = totalWidth <= list->width();
        list->setDraggable(!fits);
        // If the items do not fit, the content gets wider than the list and can be dragged,
        // starting at the left edge.
        list->setInnerSize({fits ? list->width() : totalWidth + 10, list->height()});
        const double left = fits ? (list->width() - totalWidth) / 2 : 0;
        for (size_t i = 0; i < goods.size(); ++i) {
            Ref<Node> cell = cell_->clone();
            cell->setVisible(true);
            cell->setPosition({left + (double(i) + 0.5) * step, list->height() / 2 + kAboveName});
            list->addChild(cell);
            // With `twice`, 10 gold appear as 20, while 10 diamonds stay 10.
            const double times = twice && goods[i].id != TM::ID_DIAMOND ? 2 : 1;
            AM::showItem(cell, goods[i].id, goods[i].num.number() * times, this);
            // An item that is not in the table is shown without a name.
            const Item* item = GD::items[goods[i].id];
            ByName(cell).setText("name", item ? AM::plainName(item->itemName) : "");
        }
    }

    // --- The claim

    Json claimParams() const override { return {{"gear", finish_["difficulty"]}}; }
    // Nothing from the settlement is taken back here: the claim reply is credited in addition to
    // it. If the panel is gone, the popup stays hidden and the flash is skipped.
    void creditClaim(const Reply& reply) override {
        Json reward = reply.data();
        reward.set("showDouble", true).set("filterDouble", Json::list({int(TM::HEART_DIAMOND)}));
        AM::showCommonAward(reward, {.callback = ifValid(this, [this] { flashList(); }), .hidden = !isValid()});
    }
    // Redraws the list from the claim reply with doubled numbers and removes the button, so that
    // no second claim can be started from it.
    void onClaimed(const Reply& reply) override {
        setVisible("btn_double", false);
        showLargeAgainButton();
        showRewards(reply.data(), true);
    }

    void track(Moment moment, ClaimKind) const override {
        // The code combines difficulty, outcome and action. For a stored difficulty of 2, the base
        // is 30100 after a win and 30200 after a loss, so closing is reported as 30102 or 30202.
        const int64_t base = (PD::dldChangedData["difficulty"].integer() + 1) * 10000 + (won_ ? 100 : 200);
        const std::map<Moment, int> codes{{Moment::again, 1}, {Moment::closed, 2}, {Moment::claimTapped, 3}};
        const auto code = codes.find(moment);
        // Moments without a code are not reported, and the base class is not asked about them
        // either.
        if (code != codes.end()) Machine::trackPage(row_.page, GPD::TYPE_CLICK, std::to_string(base + code->second));
    }

    const bool won_;
    const int64_t gear_;
    // Starts with the time from the match data. The settlement reply may replace it before the
    // results are shown.
    double gameTime_;
    Json settlement_;
    Ref<Node> cell_, streak_;
    bool shown_ = false, endReported_ = false;
};

Panels::Entry entry("FinishPanel6", [](const Json& finish) { return make<FinishPanel6>(finish); });
}  // namespace
