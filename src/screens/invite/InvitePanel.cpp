// The rewards for inviting friends: three silk balls on a plum branch, one for each tier. The rewards arrive by mail.

#include <algorithm>
#include <array>

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/Share.h"
#include "src/base/texts/Languages.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"

namespace LG {
namespace invite {
inline constexpr Words count = "已邀请好友 ", team_1 = "好友完成", team_2 = "场组队排位，就算邀请成功";
}
}  // namespace LG

namespace {
constexpr int kPage = 1601701, kTiers = 3;
// The percentages are where the three points sit on the bar. They aren't evenly spaced, so
// showProgress interpolates between neighbours.
constexpr double kTierPercents[] = {17, 57, 100}, kSwingSeconds = 0.5, kStillDegrees = 3, kReachedDegrees = 5;
// getXY has distinct places for four items at most. With a higher limit, a fifth item would cover
// the third.
constexpr int kMaxItems[] = {2, 3, 4};
constexpr double kItemSpacing[] = {70, 60, 60};

struct Tier {
    double need = 0;  // number of friends to invite
    std::vector<AM::RewardItem> goods;
};

// Returns the position of the item `index` (from 1) of `count` in a ball.
Vec2 getXY(int index, int count, double offset) {
    // With an offset of 60, two items are at (-30, 0) and (30, 0). Of three, the first two are at
    // (-30, -30) and (30, -30) and the third is centred at (0, 30). Four form a square.
    const double half = offset / 2;
    if (count == 1) return {};
    if (count == 2) return {index == 1 ? -half : half, 0};
    if (count == 3 && index == 3) return {0, half};
    return {index % 2 ? -half : half, index <= 2 ? -half : half};
}

// Shows a simple layout until the server replies. Then showContent loads the real one and fills in
// the texts, and showProgress sets the bar, the points and the balls. A new day starts the same
// path again, so this must work more than once while the panel is open. A failed request or an
// ended event closes the panel with a tip.
class InvitePanel : public BaseGame {
public:
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("invite/inviteClose.csb");
        listen(TM::NEW_DAY, [this] { request(); });
        request();
    }

private:
    void request() {
        auto onReply = [this](const Reply& reply) {
            // A reply without "open" counts as running, because the default is 1. Only a 0 ends
            // the event.
            const bool ended = reply.ok() && reply.data()["open"].integer(1) == 0;
            if (reply.ok() && !ended) return showContent(reply.data());
            TipMg::showTip(ended ? LG::activeAlreadyEnd : reply.message());
            close();
        };
        Machine::requestMsg("invite_activity", Json::object(), ifValid(this, onReply));
    }

    void showContent(const Json& data) {
        // Must come first, because the nodes used below belong to this layout.
        load("invite/invite.csb");
        AM::fitBg(node("bgImg"));
        for (const char* corner : {"btn_close", "title"}) AM::setPos(node(corner), {-1, 1});
        AM::setPos(node("btn_help"), {1, 1});
        AM::setSize(node("help"));
        onTap("btn_close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
        });
        onTap("btn_help", [this] { setVisible("help", true); });
        node("help")->onClick([this] { setVisible("help", false); });
        onTap("btn_seen", [this] { setVisible("help", false); });
        for (auto [button, material, type] : {std::tuple{"btn_qq", "1", 2}, {"btn_wx", "2", 1}})
            onTap(button, [material = std::string(material), type = type] {
                Machine::trackPage(kPage, GPD::TYPE_CLICK, material);
                // The empty callback means that the panel doesn't react to the result of this
                // request.
                Machine::requestMsg("share", {{"f", Share::INVITE.f}, {"q", Share::INVITE.q}, {"shareType", type}}, {},
                                    {.withAnimi = false});
            });

        const std::string endDate = data["endDate"].text();
        // Splits date and time at the first space: "2030-05-01 23:59" gives "2030-05-01" and
        // "23:59". Without a space, find() returns npos, which std::min turns into the length, so
        // the first text gets everything and the second stays empty.
        const size_t space = std::min(endDate.find(' '), endDate.size());
        setText("time/value1", endDate.substr(0, space));
        setText("time/value2", space < endDate.size() ? endDate.substr(space + 1) : "");
        setText("teamTip", LG::invite::team_1 + data["matchCount"].text("0") + LG::invite::team_2);
        const Json& info = data["rewardInfo"];
        setText("count/name", LG::invite::count + info["inviteNum"].text("0"));
        std::vector<Tier> tiers;
        // Rows after the third are ignored, since the layout and the constants above cover three
        // tiers. The rows should come in order of rising need, because showProgress relies on it.
        for (const Json& row : info["rewardConfig"])
            if (tiers.size() < kTiers) {
                tiers.push_back({row["need"].number(), {}});
                for (const Json& goods : row["reward"])
                    tiers.back().goods.push_back({goods["id"].integer(), goods["num"]});
            }
        showProgress(tiers, info["inviteNum"].number());
    }

    void showProgress(const std::vector<Tier>& tiers, double invited) {
        // Number of the highest tier reached, counted from 1, or 0 if there is none yet.
        int reached = 0;
        for (size_t i = 0; i < tiers.size(); ++i)
            if (tiers[i].need <= invited) reached = int(i) + 1;
        double percent = reached > 0 ? kTierPercents[reached - 1] : 0;
        // After the last tier there is no next one to read, so the bar stays at that tier's point.
        // With only two tiers it stops at 57 percent.
        if (size_t(reached) < tiers.size()) {
            const double lastNeed = reached > 0 ? tiers[size_t(reached) - 1].need : 0,
                         nextNeed = tiers[size_t(reached)].need;
            // Fills the stretch between two points in proportion. With needs of 1, 5 and 10 and 3
            // friends invited, tier 1 is reached, and the bar is at 17 + (57 - 17) * (3 - 1) / (5
            // - 1) = 37 percent. The check also keeps the divisor above zero.
            if (nextNeed > lastNeed)
                percent += (kTierPercents[reached] - percent) * (invited - lastNeed) / (nextNeed - lastNeed);
        }
        node<Bar>("progress_2")->setPercent(percent);
        auto head = node("progress-head");
        // Moves the head along with the bar's fill: at 37 percent of a width of 600 it is 222 to
        // the right of the bar's x.
        head->setX(node("progress_2")->x() + node("progress_2")->width() * percent / 100);
        for (int i = 1; i <= kTiers; ++i) {
            // The nodes are numbered from 1 and the vector from 0. Points and balls without a tier
            // are hidden, and their tier is never read.
            const bool exists = size_t(i) <= tiers.size();
            const ByName point(node("point_" + std::to_string(i)));
            const ByName ball(node("qiu_" + std::to_string(i)));
            node("point_" + std::to_string(i))->setVisible(exists);
            node("qiu_" + std::to_string(i))->setVisible(exists);
            if (!exists) continue;
            const Tier& tier = tiers[size_t(i) - 1];
            point.setText("t1", Json(tier.need).text() + "人");
            point.setVisible("open", tier.need <= invited);
            point.setVisible("close", tier.need > invited);
            // Only the ball of the highest tier reached shines, not those of the tiers before it.
            if (i == reached) shine(ball);
            playBall(node("qiu_" + std::to_string(i)), i == 2 ? -1 : 1,
                     reached == 0 || i < reached ? kStillDegrees : kReachedDegrees);
            setBall(ball.node("reward"), tier.goods, i - 1);
        }
    }

    static void shine(const ByName& ball) {
        for (auto [part, animation] : {std::pair{"ball", "animation_lan_qiu"}, {"light", "animation_lan_guang"}})
            AM::addSpine(ball.node(part), "spine/invite/yqyl_jiemian_lanqiu", {.playName = animation});
    }

    static void playBall(CheckedPtr<Node> ball, int dir, double swing) {
        std::vector<Ref<Action>> steps;
        // The turns are relative and add up to zero. With a swing of 3 the ball goes to 3, 0, -3
        // and back to 0 degrees in two seconds. If the sum weren't zero, the ball would turn
        // further with each round. A `dir` of -1 mirrors the movement.
        for (int turn : {1, -1, -1, 1})
            steps.push_back(Act::ease(Ease::sineInOut, Act::rotateBy(kSwingSeconds, swing * dir * turn)));
        ball->run(Act::forever(Act::sequence(std::move(steps))));
    }

    void setBall(CheckedPtr<Node> ballNode, const std::vector<AM::RewardItem>& goods, int ball) {
        // `ball` counts from 0 here. Goods beyond the limit aren't shown: with five goods, the
        // first ball shows two.
        const int count = std::min(int(goods.size()), kMaxItems[ball]);
        for (int i = 1; i <= count; ++i) {
            // "slot" is a template. Each item gets its own copy, and the template itself stays
            // unchanged.
            Ref<Node> slot = node("slot")->clone();
            slot->setVisible(true);
            // Items shrink with their spacing: scale 1 in the first ball, and 60 / 70, about 0.86,
            // in the others.
            slot->setScale(kItemSpacing[ball] / kItemSpacing[0]);
            slot->setPosition(getXY(i, count, kItemSpacing[ball]));
            ballNode->addChild(slot);
            AM::showItem(slot.get(), goods[size_t(i) - 1].id, goods[size_t(i) - 1].num, this);
        }
    }
};

Panels::Entry entry("InvitePanel", [](const Json&) { return make<InvitePanel>(); });
}  // namespace
