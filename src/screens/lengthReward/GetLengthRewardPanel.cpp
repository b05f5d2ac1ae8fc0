// One reward of the length event, and how it is had: at once, or after so many adverts, one a tap. A VIP needs none.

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
constexpr double kSnake = 1.05;
constexpr const char *kFree = "30", *kByAdverts = "20";  // before the item, in what is counted

class GetLengthRewardPanel : public BaseGame {
public:
    GetLengthRewardPanel(const LengthReward& reward, std::function<void(const LengthReward&)> changed)
        : reward_(reward), changed_(std::move(changed)) {
        setName("GetLengthRewardPanel");
    }

    void onEnter() override {
        AM::preloadAd(TM::AD_VODZPCJ);
        load("lengthReward/getLengthReward.csb");
        setVisible("dress", reward_.dressNum > 0);
        setText("dress/line/num", "+" + Json(reward_.dressNum).text());
        reward_.show(node("icon"), node("skin"), kSnake, true);
        setText("name", reward_.title());

        const bool free = reward_.adNeed == 0 || PD::user.isVip;
        setVisible("btn_free", free);
        setVisible("adverts", !free);
        showAdverts();
        onTap("btn_close", [this] {
            dot(GPD::TYPE_CLOSE);
            close();
        });
        onTap("btn_free", [this] {
            dot(GPD::TYPE_CLICK);
            claim("btn_free", kFree);
        });
        onTap("btn_ad", [this] { watch(); });
        dot(GPD::TYPE_SHOW);
    }

private:
    void dot(const std::string& action, const std::string& before = {}) const {
        Machine::pageDot(kPage, action, before + std::to_string(reward_.propId));
    }
    void showAdverts() {
        setText("adverts/count", std::to_string(reward_.adNum) + "/" + std::to_string(reward_.adNeed));
    }

    // One more, or all of them when the server says so.
    static LengthReward counted(LengthReward reward, const Reply& reply) {
        const bool all = reply.data()["num"].integer() >= reward.adNeed;
        reward.adNum = all ? reward.adNeed : std::min(reward.adNum + 1, reward.adNeed - 1);
        return reward;
    }

    void watch() {
        // All were watched, and only the claim failed.
        if (reward_.adNum >= reward_.adNeed) return claim("btn_ad", kByAdverts);
        auto book = [reward = reward_](const Reply& reply) {
            if (reply.ok()) LengthAct::keep(PD::lengthActData, counted(reward, reply));
        };
        auto show = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            reward_ = counted(reward_, reply);
            changed_(reward_);
            showAdverts();
            if (reward_.adNum >= reward_.adNeed) claim("btn_ad", kByAdverts);
        };
        Machine::claim(node("btn_ad"), "length_act_video", {{"id", reward_.id}},
                       {.book = book, .show = show, .others = node("bg"), .ad = TM::AD_VODZPCJ, .watched = [this] {
                            dot(GPD::TYPE_CLICK);
                        }});
    }

    void claim(const char* button, const char* way) {
        LengthReward claimed = reward_;
        claimed.status = LengthReward::claimed;
        auto shown = [this, way] {
            dot(GPD::TYPE_CLICK, way);
            for (const char* done : {"btn_free", "adverts"}) setVisible(done, false);
        };
        auto seen = [this, claimed] {
            reward_ = claimed;
            changed_(reward_);
            dot(GPD::TYPE_CLOSE);
            close();
        };
        AM::claimAward(node(button), "length_act_reward", {{"id", reward_.id}},
                       {.booked = [claimed](const Json&) { LengthAct::keep(PD::lengthActData, claimed); },
                        .shown = shown,
                        .afresh = [this] { dot(GPD::TYPE_CLICK); },
                        .lookedAt = seen,
                        .others = node("bg")});
    }

    LengthReward reward_;
    std::function<void(const LengthReward&)> changed_;
};
}  // namespace

Ref<BaseGame> LengthAct::claimPanel(const LengthReward& reward, std::function<void(const LengthReward&)> changed) {
    return make<GetLengthRewardPanel>(reward, std::move(changed));
}
