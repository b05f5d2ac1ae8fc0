// Offers a revival after the snake has died: for an ad or diamonds, it returns to the start of the board. Otherwise,
// the run ends. There is no time limit.

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/IdempotentRequest.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/four/FourShared.h"
#include "src/screens/four/Texts.h"

namespace {
// Sells a revival and reports the outcome as the window's decision. Two buttons lead to `revive`,
// which sends the request and decides true when the server agrees; the skip button decides without
// a value, and the caller then finishes the run. The texts come from `FourPlayer`, apart from the
// distance to the next rank, which is requested separately. `reviving_` is shared by the buttons
// and allows one request at a time.
constexpr int kPage = 1604003;
// The value is sent to the server as the type of the revival, so the order matters.
enum Type { byDiamonds, byAd };
enum ClickCode { revivedByAd = 1, revivedByDiamonds, skipped };

// Offers a revival. The decision is true if the snake was revived.
class FourFuhuoPanel : public BaseGame {
public:
    void onEnter() override {
        AM::preloadAd(TM::AD_VIDDJFH);
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("four/fuhuo/FourFuhuo.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_skip", [this] {
            // While a request is on its way the window has to stay, because the reply may still
            // bring the revival.
            if (reviving_) return;
            Four::trackClick(kPage, skipped);
            decide();
        });
        node("btn_ad")->onClick([this] {
            // If an earlier request for an ad revival got no answer, the same request is sent
            // again, and the player needn't watch a second ad.
            if (IdempotentRequest::isUnanswered("classic_revive", reviveParams(byAd))) return revive(byAd);
            Machine::watchAd(this, TM::AD_VIDDJFH, [this](bool seen) {
                if (seen) revive(byAd);
            });
        });
        onTap("btn_diamond", [this] {
            // Without enough diamonds the shop opens on top. The offer stays open below it.
            if (price_ > PD::user.diamond) Panels::open("ShopPanel", {}, this);
            else revive(byDiamonds);
        });
        const FourPlayer::ReviveInfo& rules = FourPlayer::reviveInfo;
        setVisible("btn_ad", rules.adPram);
        if (!rules.adPram) node("btn_diamond")->setX(node("bg")->width() / 2);
        setText("btn_diamond/count", std::to_string(price_));
        showCount();
        showMissingScore();
    }

private:
    void showCount() {
        const FourPlayer::ReviveInfo& rules = FourPlayer::reviveInfo;
        // With a total of 3 and one used revival, 2 are shown.
        setText("times/count", std::to_string(rules.total - FourPlayer::run.fuhuoCount));
        for (const char* part : {"vvip_name", "vvip", "vvip_gap"}) setVisible(part, rules.vvip > 0);
        for (const char* part : {"vip_name", "vip", "vip_gap"}) setVisible(part, rules.vip > 0);
        setText("vvip", "+" + std::to_string(rules.vvip));
        if (rules.isVip) setText("vip", "+" + std::to_string(rules.vip));
        AM::sortChildren(node("times"));
    }

    // Shows how many points are missing to pass the stage, or to reach a better rank on its board.
    void showMissingScore() {
        const FourPlayer::Run& run = FourPlayer::run;
        setVisible("pass", !run.isJXTZ);
        setVisible("place", run.isJXTZ);
        // With a condition of 20 and a score of 14, 6 points are missing. The text is hidden once
        // `isJXTZ` is set, when the difference would be zero or negative.
        setText("pass/score", std::to_string(FourPlayer::stage.passCondition - run.score));
        AM::sortChildren(node("pass"));
        if (!run.isJXTZ) return;
        auto onReply = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            const Json& desc = reply.data()["descInfo"];
            const std::string score = desc["score"].text();
            // The numbers are the server's. For `record` and unknown types the layout's own text
            // stays.
            enum { record = 1, toBoard, toOvertake, history };
            switch (desc["type"].integer()) {
                case toBoard:
                    return setText("place", LG::four::toBoard[0] + score + LG::four::toBoard[1]);
                case toOvertake:
                    return setText("place", LG::four::toOvertake[0] + score + LG::four::toOvertake[1] +
                                                desc["before"].text() + LG::four::toOvertake[2]);
                case history:
                    return setText("place", LG::four::history);
                default:
                    return;
            }
        };
        // The reply is dropped if the window has been closed, since it only changes a text.
        Machine::requestMsg("classic_revive_info", {{"stage", FourPlayer::layer}, {"score", run.score}},
                            ifValid(this, onReply));
    }

    // Used for the request and for the question whether one is unanswered, so both describe the
    // same revival.
    static Json reviveParams(Type type) { return FourPlayer::result().set("type", int(type)); }

    // Does nothing if a revival is already requested.
    void revive(Type type) {
        if (reviving_) return;
        reviving_ = true;
        // Not wrapped in `ifValid`, because spent diamonds must be booked even if the window has
        // gone. For that case the price is copied, and `this` is used only after the check of
        // `panel`.
        auto onReply = [type, price = price_, panel = Weak<Node>(this), this](const Reply& reply) {
            const bool isOpen = ::isValid(panel);
            if (reply.ok()) {
                Four::trackClick(kPage, type == byAd ? revivedByAd : revivedByDiamonds);
                // The amount reported by the server takes precedence. The price shown is used only
                // if the reply has none.
                if (type == byDiamonds) PD::setDiamond(-reply.data()["spend"].number(price), true);
                // A late reply must not replace the id of a run that may have begun since.
                if (isOpen) FourPlayer::gameId = reply.data()["gameId"].text();
            }
            if (!isOpen) return;
            // After a failure the buttons work again, and the player can retry or skip.
            reviving_ = false;
            if (reply.ok()) decide(true);
            else TipMg::showTip(reply.message());
        };
        Machine::requestMsg("classic_revive", reviveParams(type), onReply, {.changesAccount = true});
    }

    // Depends on the revivals already used in this run. It is fixed when the window is created, so
    // the price shown is also the one compared with the player's diamonds.
    const int price_ = FourPlayer::reviveInfo.priceOf(FourPlayer::run.fuhuoCount);
    bool reviving_ = false;
};
Panels::Entry entry("FourFuhuoPanel", [](const Json&) { return make<FourFuhuoPanel>(); });
}  // namespace
