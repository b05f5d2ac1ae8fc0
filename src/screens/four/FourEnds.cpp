// The four ends of a classic run. Each tells the server of the run as soon as it opens: given up or failed, stage passed,
// a run for the highest score over, and the highest score there is. It is told until it is heard, wherever the player is by then.

#include "engine/scene/Action.h"
#include "engine/scene/Events.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/features/rewards/Award.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/four/FourData.h"
#include "src/screens/four/FourShared.h"
#include "src/screens/four/MiniPanel.h"

namespace {
constexpr int kPage = 1604004;
constexpr double kBehindScore = 5, kRewardGap = 140;
constexpr double kStampStartScale = 2.6, kStampSeconds = 0.16;  // the badge, before it stamps the reward
enum ClickCode {
    limit = 11000,
    next = 12000,
    passedBack = 13000,
    limitOver = 21000,
    failedBack = 31000,
    again = 32000,
    topOver = 41000
};

class FourEnd : public BaseGame {
protected:
    void open(const std::string& layout, ClickCode back) {
        load(layout);
        AM::fitBg(node("bgimg"));
        for (const char* part : {"bgimg", "bg"}) AM::nodeAction(node(part));
        setText("stage", Four::stageName(FourPlayer::layer));
        node("btn_back")->onClick([this, back] {
            trackClick(back);
            MiniPanel::gotoScene(MiniPanel::hall);
        });
    }
    void trackClick(ClickCode what) { Four::trackClick(kPage, what + FourPlayer::layer); }

    // The score that passes the stage, and what stands behind it.
    void showPassScore() {
        setText("pass", std::to_string(FourPlayer::stage.passCondition));
        auto number = node("pass"), text = node("pass_text");
        text->setX(number->box().x + number->width() + kBehindScore);
    }

    // `then` hears whether this screen is still there.
    void report(const std::string& link, std::function<void(const Json& data, bool here)> then = {}) {
        auto answered = [then = std::move(then), screen = Weak<Node>(this)](const Reply& reply) {
            const bool here = ::isValid(screen);
            if (here) static_cast<FourEnd*>(screen.get())->reportError_ = reply.unanswered() ? reply.message() : "";
            if (!reply.ok()) return here ? TipMg::showTip(reply.message()) : void();
            if (then) then(reply.data(), here);
            if (!here) Events::dispatch(TM::UPDATE_STAGES);
        };
        AM::sendUntilAnswered(link, FourPlayer::result(), answered);
    }

    // Why the server doesn't know yet how the run has ended; "": it does.
    std::string reportError_ = LG::serverDataLoadFailed;
};

class FourFailPanel : public FourEnd {  // decides: once more
public:
    void onEnter() override {
        open("four/fail/FourFail.csb", failedBack);
        report("classic_fail");
        showPassScore();
        setText("score", std::to_string(FourPlayer::run.score));
        const int64_t cost = FourPlayer::stage.startCost();
        setVisible("btn_again/cost", cost > 0);
        setText("cost/count", std::to_string(cost));
        onTap("btn_again", [this, cost] {
            trackClick(again);
            if (cost > FourPlayer::power) Panels::open("FourPowerPanel", {}, this);
            else FourUtils::requestStart(node("btn_again"), FourPlayer::layer, [this] { decide(true); });
        });
    }
};

class FourSuccessPanel : public FourEnd {  // decides: "next" stage, or "limit": on with the same snake
public:
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        open("four/success/FourSuccess.csb", passedBack);
        showPassScore();
        Four::showRewards(this, FourPlayer::stage.reward, {.gap = kRewardGap});
        report("classic_stage_reward", [stamp = ifValid(this, [this] { stampReward(); })](const Json& data, bool here) {
            AM::showCommonAward(data, {.callback = stamp, .hidden = !here});
        });
        const ClassicStage* row = FourData::classicStage[FourPlayer::layer];
        setVisible("btn_next", row && row->nextLevel > 0);
        onTap("btn_next", [this, row] {
            trackClick(next);
            if (!reportError_.empty()) return TipMg::showTip(reportError_);  // the next stage is still locked there
            FourUtils::requestStart(node("btn_next"), row->nextLevel, [this] { decide("next"); });
        });
        onTap("btn_limit", [this] {
            trackClick(limit);
            decide("limit");
        });
    }

private:
    void stampReward() {
        auto badge = node("badge");
        badge->setScale(kStampStartScale);
        badge->run(Act::sequence(
            {Act::ease(Ease::in2, Act::scaleTo(kStampSeconds, 1)), Act::scaleTo(0.06, 1.12), Act::scaleTo(0.06, 1)}));
    }
};

class FourGxtgPanel : public FourEnd {
public:
    void onEnter() override {
        open("four/jxtz/FourGxtg.csb", topOver);
        report("classic_settle", [this](const Json&, bool here) {
            if (here) setText("own", Four::rankText(1, FourPlayer::run.score));
        });
    }
};

class FourJxtzPanel : public FourEnd {
public:
    void onEnter() override {
        open("four/jxtz/FourJxtz.csb", limitOver);
        setText("score", std::to_string(FourPlayer::run.score));
        report("classic_settle", [this](const Json& data, bool here) {
            if (!here) return;
            if (data["first"].has("score")) setText("top", Four::rankText(1, data["first"]["score"].integer()));
            const Json& own = data["info"];
            setVisible("new", own["isNew"].flag());
            if (own.has("score")) setText("own", Four::rankText(own["rank"].integer(-1), own["score"].integer()));
        });
    }
};

template <class Screen>
Ref<BaseGame> made(const Json&) {
    return make<Screen>();
}
Panels::Entry failed("FourFailPanel", made<FourFailPanel>);
Panels::Entry passed("FourSuccessPanel", made<FourSuccessPanel>);
Panels::Entry top("FourGxtgPanel", made<FourGxtgPanel>);
Panels::Entry limitEnded("FourJxtzPanel", made<FourJxtzPanel>);
}  // namespace
