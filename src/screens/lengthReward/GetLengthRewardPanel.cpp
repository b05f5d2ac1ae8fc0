// The window that claims a reward of the length event: at once, or after a number of ads, one for each tap. VIP players
// need no ads.

#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/rewards/Award.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/lengthReward/LengthAct.h"

namespace {
constexpr int kPage = 1602801;
constexpr double kSnakeScale = 1.05;
constexpr const char *kFree = "30", *kByAds = "20";  // prefixes of the item's id in analytics

// reward_ is the window's own copy. The caller learns of each change through onChanged_, while
// PD::lengthActData is updated separately by handlers that don't need the window. No count or
// status changes before the server has replied.
class GetLengthRewardPanel : public BaseGame {
public:
    // onChanged is called without a check, so it must not be empty.
    GetLengthRewardPanel(const LengthReward& reward, std::function<void(const LengthReward&)> onChanged)
        : reward_(reward), onChanged_(std::move(onChanged)) {
        setName("GetLengthRewardPanel");
    }

    void onEnter() override {
        AM::preloadAd(TM::AD_VODZPCJ);
        load("lengthReward/getLengthReward.csb");
        setVisible("dress", reward_.dressNum > 0);
        setText("dress/line/num", "+" + Json(reward_.dressNum).text());
        reward_.show(node("icon"), node("skin"), kSnakeScale, true);
        setText("name", reward_.title());

        // Exactly one of the two groups is shown. A reward with adNeed 0 is free for everyone, any
        // other for VIP players alone.
        const bool free = reward_.adNeed == 0 || PD::user.isVip;
        setVisible("btn_free", free);
        setVisible("adverts", !free);
        showAdCount();
        onTap("btn_close", [this] {
            track(GPD::TYPE_CLOSE);
            close();
        });
        onTap("btn_free", [this] {
            track(GPD::TYPE_CLICK);
            claim("btn_free", kFree);
        });
        onTap("btn_ad", [this] { watchAd(); });
        track(GPD::TYPE_SHOW);
    }

private:
    void track(const std::string& action, const std::string& prefix = {}) const {
        // The id follows the prefix directly: propId 1234 is tracked as 301234 when it was claimed
        // free, as 201234 after ads, and as 1234 where no prefix is given.
        Machine::trackPage(kPage, action, prefix + std::to_string(reward_.propId));
    }
    void showAdCount() {
        setText("adverts/count", std::to_string(reward_.adNum) + "/" + std::to_string(reward_.adNeed));
    }

    // Counts one more ad. Only the server decides when all have been watched.
    static LengthReward withAdCounted(LengthReward reward, const Reply& reply) {
        const bool all = reply.data()["num"].integer() >= reward.adNeed;
        // While the server's number is below adNeed, the count stops one short of it. With adNeed
        // 3, a count of 1 becomes 2, and 2 stays 2 until the server reports 3.
        reward.adNum = all ? reward.adNeed : std::min(reward.adNum + 1, reward.adNeed - 1);
        return reward;
    }

    void watchAd() {
        // All ads have been watched, but the reward isn't claimed yet.
        if (reward_.adNum >= reward_.adNeed) return claim("btn_ad", kByAds);
        // Works on a copy of the reward and doesn't touch the window, so storing the result
        // doesn't depend on the window being open.
        auto store = [reward = reward_](const Reply& reply) {
            if (reply.ok()) LengthAct::storeReward(PD::lengthActData, withAdCounted(reward, reply));
        };
        auto show = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            // Comes before the rest, because showAdCount() and claim() read reward_.
            reward_ = withAdCounted(reward_, reply);
            onChanged_(reward_);
            showAdCount();
            // After the last ad the claim follows without another tap. If it fails, the check at
            // the top of watchAd() lets the next tap claim without an ad.
            if (reward_.adNum >= reward_.adNeed) claim("btn_ad", kByAds);
        };
        Machine::claim(node("btn_ad"), "length_act_video", {{"id", reward_.id}},
                       {.apply = store,
                        .show = show,
                        .alsoDisabled = node("bg"),
                        .adPlacement = TM::AD_VODZPCJ,
                        .onAdWatched = [this] { track(GPD::TYPE_CLICK); }});
    }

    void claim(const char* button, const char* prefix) {
        // The claimed state is prepared in a copy. reward_ takes it over when the popup closes, so
        // a refused claim leaves it as it was.
        LengthReward claimed = reward_;
        claimed.status = LengthReward::claimed;
        auto onSuccess = [this, prefix] {
            track(GPD::TYPE_CLICK, prefix);
            // Both ways to claim disappear, so that no second claim can start from them before the
            // window closes.
            for (const char* part : {"btn_free", "adverts"}) setVisible(part, false);
        };
        auto onRefused = [this](const Reply& reply) {
            track(GPD::TYPE_CLICK);
            TipMg::showTip(reply.message());
            return false;
        };
        auto onPopupClosed = [this, claimed] {
            reward_ = claimed;
            onChanged_(reward_);
            track(GPD::TYPE_CLOSE);
            close();
        };
        AM::claimAward(node(button), "length_act_reward", {{"id", reward_.id}},
                       {.onGranted = [claimed](const Json&) { LengthAct::storeReward(PD::lengthActData, claimed); },
                        .onSuccess = onSuccess,
                        .onPopupClosed = onPopupClosed,
                        .onRefused = onRefused,
                        .alsoDisabled = node("bg")});
    }

    LengthReward reward_;
    std::function<void(const LengthReward&)> onChanged_;
};
}  // namespace

// The class is local to this source, so other code gets the window from here as a plain BaseGame.
Ref<BaseGame> LengthAct::claimPanel(const LengthReward& reward, std::function<void(const LengthReward&)> onChanged) {
    return make<GetLengthRewardPanel>(reward, std::move(onChanged));
}
