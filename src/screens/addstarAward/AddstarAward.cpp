// The rewards for stars, which players win in ranked team matches. Each step has a plain reward, and a luxury reward
// for which the player watches an ad.

#include <algorithm>
#include <vector>

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/rewards/Award.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/hall/HallPanel.h"

namespace LG {
namespace addstarAwardTip {
constexpr Words huodongtime = "活动时间：", kexing = "颗星";
}
namespace addStarData {
constexpr Words tip = "看个视频，星星还能换豪华奖励";
}
}  // namespace LG

namespace {
// The page goes with the taps logged by this window. The second number is compared with the `code`
// of a refused reply, and a match closes the window.
constexpr int kPage = 1600601, kNotRunning = -40004;
constexpr int kItemsPerReward = 4;
constexpr double kTapGapSeconds = 0.5, kGuideDelaySeconds = 0.3, kTipOffsetY = 40, kVipMarkScale = 0.7;
constexpr Vec2 kPlainBesideLuxury{707, 62}, kPlainAlone{832, 62};  // positions of the button for the plain reward
constexpr double kHopSeconds = 0.35;

// Codes of taps in the analytics; `Step::material` adds the stars.
enum ClickCode { openModeTapped = 1, plainTapped, luxuryTapped, adWatched, adSkipped };

// A snapshot of one record from the reply. Nothing here changes it later, so a claimed reward
// shows up when the steps are requested again.
struct Step {
    // Members are initialised in the order of their declaration, not of this list, so `reached`
    // has to stay declared before the two flags that read it.
    Step(const Json& record, bool ofSeason)
        : season(ofSeason),
          stars(record["num"].integer()),
          reached(record["status"].integer() == 1),
          canClaimPlain(reached && record["rewardStatus"].integer() == 0),
          canClaimLuxury(reached && record["specialRewardStatus"].integer() == 0),
          plain(record["reward"]),
          luxury(record["specialReward"]) {}
    // For a step of 30 stars, luxuryTapped, which is 3, gives 3030 for a daily step and 30030 for
    // a season step. The code stays readable as the leading digit while a daily step needs fewer
    // than 1000 stars and a season step fewer than 10000.
    std::string material(ClickCode code) const { return std::to_string(stars + code * (season ? 10000 : 1000)); }

    bool season;
    int64_t stars;  // needed for the rewards
    bool reached, canClaimPlain, canClaimLuxury;
    Json plain, luxury;
};

// Returns "2026.12.01" for "2026-12-01 00:00:00".
std::string dayOf(const Json& time) {
    // Without a space, find gives npos and substr keeps the whole text, so a bare date passes
    // through as well.
    const std::string text = time.text();
    return AM::replaceStr(text.substr(0, text.find(' ')), "-", ".");
}

// The steps are requested on entering, after a successful claim and when onOutdated calls back,
// and an accepted reply replaces the whole list. The list fills its rows through show, whose
// buttons lead on to claim or openTeamMode.
class AddstarAward : public BaseGame {
public:
    AddstarAward() {
        using Lock = PD::funcLockStateEnums;
        // The state is read before it is raised to End, since the comparison would fail
        // afterwards. It is raised when the window is made, not when the guide appears, so the
        // visit counts even if no guide comes up.
        showFirstInGuide_ = PD::getFuncState(PD::funcEnums::ActStarWelfare) < Lock::End;
        if (showFirstInGuide_) PD::setFuncState(PD::funcEnums::ActStarWelfare, Lock::End);
    }

    void onEnter() override {
        load("addstarAward/addstarAward.csb");
        trackVisit(kPage, "closeBtn");
        AM::nodeAction(node("bg"));
        AM::preloadAd(TM::AD_VIDTZSXFL);
        AM::playMusicWhileOpen(this, "fair");
        // Comes before the list is built, so that the list gets a host that already has its final
        // height.
        fitScreen();
        steps_.build(
            {.host = node("scroll"), .layout = "addstarAward/item.csb", .muted = true, .emptyHint = node("default")},
            [this](ListCell& cell, const Step& step) { show(cell, step); });
        // Keeps the hint for an empty list out of sight while the first reply is still on its way.
        setVisible("default", false);
        onOutdated([this] { requestSteps(); });
        requestSteps();
    }

private:
    void fitScreen() {
        const Size gap = AM::getGapSize();
        AM::setPos(node("Text_time"), {0, 1});
        AM::setPos(node("valance"), {0, 1});
        AM::setPos(node("marquee"), {0, 1});
        AM::setPos(node("closeBtn"), {1, 1});
        auto list = node("scroll");  // fills the height of a taller screen
        // With a gap of 50, y drops by 50 and the height grows by 100.
        list->setY(list->y() - gap.height);
        list->setSize({list->width(), list->height() + gap.height * 2});
    }

    void requestSteps() {
        loadWithRetry(this, [=, this] {
            // The reply can arrive after the window has gone. The callback uses `this`, so ifValid
            // ties it to the window.
            Machine::requestMsg("star_index", {}, ifValid(this, [this](const Reply& reply) {
                                    if (!reply.ok()) return handleRefusal(reply);
                                    applySteps(reply.data());
                                }));
        });
    }

    // Serves both the request for the steps and the claims. The server's message is shown for any
    // refusal, but the window stays open unless the code is kNotRunning.
    void handleRefusal(const Reply& reply) {
        TipMg::showTip(reply.message());
        if (reply["code"].integer() == kNotRunning) close();
    }

    void applySteps(const Json& data) {
        // Daily steps go in before those of the season. The order matters to show, which gives the
        // guide to the first record.
        std::vector<Step> steps;
        for (const Json& step : data["dailyTask"]) steps.emplace_back(step, false);
        for (const Json& step : data["seasonTask"]) steps.emplace_back(step, true);
        setText("Text_time/text",
                LG::addstarAwardTip::huodongtime + dayOf(data["beginTime"]) + " - " + dayOf(data["endTime"]));
        setText("Text_starCount", data["seasonStar"].text("0"));
        AM::adaptiveLabel({node("Text_tip1"), node("Text_starCount")},
                          {.relValue = node("plate")->width() / 2, .offset = 16});
        // Runs before `steps` is moved into the list, which would leave nothing to test. The event
        // also goes out with false, so that the dot can disappear after the last claim.
        Events::dispatch(TM::UPDATE_ADDSTAR_RED_POINT, std::ranges::any_of(steps, [](const Step& step) {
                             return step.canClaimPlain || step.canClaimLuxury;
                         }));
        steps_.show(std::move(steps));
    }

    // Pictures, rotation and visibility are set for both outcomes, because a cell may be filled
    // again after a claim and must not keep its former look.
    void show(ListCell& cell, const Step& step) {
        const std::string kind = step.season ? "season" : "day";
        // A daily step with something to claim gets stars/day-lit here and stars/day-stub-lit
        // below. Otherwise it gets stars/day and stars/day-stub.
        cell.setPicture("ticket", "stars/" + kind + (step.canClaimPlain || step.canClaimLuxury ? "-lit" : ""));
        cell.setPicture("stub", "stars/" + kind + "-stub" + (step.canClaimPlain || step.canClaimLuxury ? "-lit" : ""));
        cell.setPicture("star", step.reached ? "stars/star-on" : "stars/star-" + kind);
        cell.setText("span", step.season ? "赛\n季" : "今\n日");
        cell.setText("Text_star", std::to_string(step.stars) + LG::addstarAwardTip::kexing);
        // `reached` has to be part of the test, since both flags are also false for a step that is
        // not reached yet. Such a step shows qwc_btn instead.
        const bool allClaimed = step.reached && !step.canClaimPlain && !step.canClaimLuxury;
        cell.node("stub")->setRotation(allClaimed ? -5 : 0);  // looks torn off
        cell.setVisible("lq_btn", step.canClaimPlain);
        // If the luxury reward is claimed first, its button disappears and the plain one moves
        // from x 707 to 832.
        cell.node("lq_btn")->setPosition(step.canClaimLuxury ? kPlainBesideLuxury : kPlainAlone);
        cell.setVisible("hh_btn", step.canClaimLuxury);
        cell.setVisible("qwc_btn", !step.reached);
        cell.setVisible("ywc_btn", allClaimed);
        showItems(cell, "Image_normal/item_", step.plain);
        showItems(cell, "Image_double/item_", step.luxury);
        AM::checkAdState(cell.node("Image_2"), [button = cell.node("hh_btn/line").get()](Node* icon) {
            icon->setScale(kVipMarkScale);
            AM::sortChildren(button, {.gap = 6});
        });
        // The handlers copy the step, so they keep its stars and season even when a later reply
        // replaces the list's records.
        cell.onTap(
            "lq_btn", [this, &cell, step] { claim(cell, step, false); }, kTapGapSeconds);
        cell.onTap(
            "hh_btn", [this, &cell, step] { claim(cell, step, true); }, kTapGapSeconds);
        cell.onTap(
            "qwc_btn", [this, step] { openTeamMode(step); }, kTapGapSeconds);
        // A daily and a season step may need the same number of stars, so it takes both values to
        // recognise the first record. Other rows get no guide.
        if (showFirstInGuide_ && step.canClaimLuxury && steps_.records().front().stars == step.stars &&
            steps_.records().front().season == step.season)
            showClaimGuide(cell.node("hh_btn"));
    }

    void showItems(const ListCell& cell, const std::string& name, const Json& items) {
        // With two items, item_1 and item_2 are filled, and item_3 and item_4 are hidden. Items
        // after the fourth are not shown.
        for (int i = 0; i < kItemsPerReward; ++i) {
            auto icon = cell.node(name + std::to_string(i + 1));
            icon->setVisible(i < int(items.size()));
            if (i < int(items.size())) AM::setItemDataSimple(icon, items[i]["id"].integer(), items[i]["num"]);
        }
    }

    void showClaimGuide(Node* button) {
        // The first row can be filled again while the guide is still due. Cancelling the earlier
        // timer, and removing an older guide below, keeps it to one guide.
        cancel(guideTimer_);
        guideTimer_ = after(kGuideDelaySeconds, [this, button = Weak<Node>(button)] {
            // The button belongs to a row of the list and may be gone when the timer fires, hence
            // the weak reference.
            if (!::isValid(button)) return;
            if (Node* old = child("FirstInGuidePanel")) old->remove();
            const Vec2 middle = button->worldPoint({button->width() / 2, button->height() / 2});
            GameGuidePanel* guide =
                AM::createGuide({.parent = this,
                                 .pos = middle,
                                 .createWidget = [button] { return ::isValid(button) ? button->clone() : nullptr; },
                                 .closeCallback = ifValid(this, [this](bool) { showFirstInGuide_ = false; }),
                                 .tipStr = LG::addStarData::tip,
                                 .tipPos = middle + Vec2{0, kTipOffsetY}});
            // The lookup above finds an older guide by this name, so the two strings must match.
            if (guide) guide->setName("FirstInGuidePanel");
        });
    }

    // The window closes even when there is no current hall or the team mode may not be entered.
    // The tap is logged in either case.
    void openTeamMode(const Step& step) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, step.material(openModeTapped));
        if (HallPanel::current() && Hall::mayEnter(PD::funcEnums::GameTeam)) Hall::openGroupPanel();
        close();
    }

    void claim(const ListCell& cell, const Step& step, bool luxury) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, step.material(luxury ? luxuryTapped : plainTapped));
        // Captures copies and not `this`, so the logging does not depend on the window. A daily
        // luxury claim of 30 stars logs 3030 on the tap and, once granted, 4030, or 5030 for a
        // VIP.
        auto onGranted = [step, luxury](const Json&) {
            if (luxury)
                Machine::trackPage(kPage, GPD::TYPE_CLICK, step.material(PD::user.isVip ? adSkipped : adWatched));
        };
        // The flags of the steps are not changed locally. The new request brings them, along with
        // the state of the red dot.
        auto onSuccess = [this] {
            hopStar();
            requestSteps();
        };
        // Stars alone do not identify a reward: `type` is 1 for the season and 0 for the day, and
        // `special` is 1 for luxury.
        AM::claimAward(cell.node(luxury ? "hh_btn" : "lq_btn"), "star_reward",
                       {{"num", step.stars}, {"type", int(step.season)}, {"special", int(luxury)}},
                       {.onGranted = onGranted,
                        .onSuccess = onSuccess,
                        .reload = [this] { requestSteps(); },
                        .onRefused =
                            [this](const Reply& reply) {
                                handleRefusal(reply);
                                return true;
                            },
                        .alsoDisabled = node("scroll"),
                        .adPlacement = luxury ? TM::AD_VIDTZSXFL : ""});
    }

    // Lets the star in the background hop.
    void hopStar() {
        auto star = node("star");
        // A hop in progress is left to finish. It lasts 0.175 seconds up and 0.35 down, and the
        // two relative moves cancel out, so the star ends where it began.
        if (star->hasActions()) return;
        star->run(Act::sequence({Act::ease(Ease::out2, Act::moveBy(kHopSeconds / 2, {0, 24})),
                                 Act::ease(Ease::bounceOut, Act::moveBy(kHopSeconds, {0, -24}))}));
    }

    ListOf<Step> steps_;
    // Set by the constructor. It is cleared when the guide closes, so until then a refilled first
    // row brings the guide up again.
    bool showFirstInGuide_;
    int guideTimer_ = 0;
};

// The class sits in an unnamed namespace, so code elsewhere opens the window through this name.
Panels::Entry entry("AddstarAward", [](const Json&) { return make<AddstarAward>(); });
}  // namespace
