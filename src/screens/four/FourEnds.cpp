// The four screens that end a run of the classic mode. Each reports the result, repeatedly if the server doesn't
// answer, even after it has closed.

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
constexpr double kPassTextGap = 5, kRewardGap = 140;
constexpr double kStampStartScale = 2.6, kStampSeconds = 0.16;  // the badge shrinks, like a stamp
// Codes for the analytics. The stage's number is added. Names with `Back` are for the back button of each screen.
enum ClickCode {
    limit = 11000,
    next = 12000,
    passedBack = 13000,
    limitBack = 21000,
    failedBack = 31000,
    again = 32000,
    topBack = 41000
};

class FourEnd : public BaseGame {
protected:
    void open(const std::string& layout, ClickCode backCode) {
        load(layout);
        AM::fitBg(node("bgimg"));
        for (const char* part : {"bgimg", "bg"}) AM::nodeAction(node(part));
        setText("stage", Four::stageName(FourPlayer::layer));
        node("btn_back")->onClick([this, backCode] {
            trackClick(backCode);
            MiniPanel::gotoScene(MiniPanel::hall);
        });
    }
    void trackClick(ClickCode code) { Four::trackClick(kPage, code + FourPlayer::layer); }

    // Shows the score that passes the stage, followed by a text.
    void showPassScore() {
        setText("pass", std::to_string(FourPlayer::stage.passCondition));
        auto number = node("pass"), text = node("pass_text");
        text->setX(number->box().x + number->width() + kPassTextGap);
    }

    // Reports the result. After a success, calls `onSuccess` even if this screen has closed.
    void report(const std::string& link, std::function<void(const Json& data, bool isOpen)> onSuccess = {}) {
        auto onReply = [onSuccess = std::move(onSuccess), screen = Weak<Node>(this)](const Reply& reply) {
            const bool isOpen = ::isValid(screen);
            if (isOpen) static_cast<FourEnd*>(screen.get())->reportError_ = reply.unanswered() ? reply.message() : "";
            if (!reply.ok()) {
                if (isOpen) TipMg::showTip(reply.message());
                return;
            }
            if (onSuccess) onSuccess(reply.data(), isOpen);
            if (!isOpen) Events::dispatch(TM::UPDATE_STAGES);
        };
        AM::sendResult(link, FourPlayer::result(), onReply);
    }

    // why the server hasn't answered yet; empty once it has
    std::string reportError_ = LG::serverDataLoadFailed;
};

// Shown after a failed or abandoned run. The decision is true if the player tries the stage again.
class FourFailPanel : public FourEnd {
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

// Shown after a passed stage. The decision is "next" to play the next stage, or "limit" to continue with the same snake
// for a high score.
class FourSuccessPanel : public FourEnd {
public:
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        open("four/success/FourSuccess.csb", passedBack);
        showPassScore();
        Four::showRewards(this, FourPlayer::stage.reward, {.gap = kRewardGap});
        report("classic_stage_reward",
               [onPopupClosed = ifValid(this, [this] { stampReward(); })](const Json& data, bool isOpen) {
                   AM::showCommonAward(data, {.callback = onPopupClosed, .hidden = !isOpen});
               });
        const ClassicStage* row = FourData::classicStage[FourPlayer::layer];
        setVisible("btn_next", row && row->nextLevel > 0);
        onTap("btn_next", [this, row] {
            trackClick(next);
            // the next stage is locked until the server has the result
            if (!reportError_.empty()) return TipMg::showTip(reportError_);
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

// Highest possible score reached.
class FourGxtgPanel : public FourEnd {
public:
    void onEnter() override {
        open("four/jxtz/FourGxtg.csb", topBack);
        report("classic_settle", [this](const Json&, bool isOpen) {
            if (isOpen) setText("own", Four::rankText(1, FourPlayer::run.score));
        });
    }
};

// End of a run for a high score.
class FourJxtzPanel : public FourEnd {
public:
    void onEnter() override {
        open("four/jxtz/FourJxtz.csb", limitBack);
        setText("score", std::to_string(FourPlayer::run.score));
        report("classic_settle", [this](const Json& data, bool isOpen) {
            if (!isOpen) return;
            if (data["first"].has("score")) setText("top", Four::rankText(1, data["first"]["score"].integer()));
            const Json& own = data["info"];
            setVisible("new", own["isNew"].flag());
            if (own.has("score")) setText("own", Four::rankText(own["rank"].integer(-1), own["score"].integer()));
        });
    }
};

template <class Screen>
Ref<BaseGame> makeScreen(const Json&) {
    return make<Screen>();
}
Panels::Entry failed("FourFailPanel", makeScreen<FourFailPanel>);
Panels::Entry passed("FourSuccessPanel", makeScreen<FourSuccessPanel>);
Panels::Entry top("FourGxtgPanel", makeScreen<FourGxtgPanel>);
Panels::Entry limitEnded("FourJxtzPanel", makeScreen<FourJxtzPanel>);
}  // namespace
