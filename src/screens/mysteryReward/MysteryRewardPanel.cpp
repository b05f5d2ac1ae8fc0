// A reward after some endless matches. The player takes it as it is, or watches an ad to multiply it.

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/Award.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/IdempotentRequest.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/finish/HeightChart.h"
#include "src/screens/mysteryReward/Texts.h"

namespace {
constexpr int kPage = 1600904;
constexpr double kGap = 10;
// Below this count showRewards centres the row and turns the bounce off.
constexpr int kMinScrollCount = 4;  // with at least this many rewards, the list scrolls
constexpr Color kYellow{255, 223, 73}, kWhite{255, 255, 255};
constexpr double kTipSize = 24;
constexpr double kLowestMark = 109, kMarkGap = 155;  // y of the ruler's lowest mark, and the distance between two marks
constexpr int kMarks = 4;
constexpr double kSnakeX = 176, kSnakeSway = 36, kSnakeWave = 44, kSnakeStep = 8, kSnakeSeconds = 0.8;
constexpr double kTailY = -260;  // below the screen's edge, even on the highest screen

// A tap on either button leads to onClaimTapped, which asks for an ad first if the reward is to be
// multiplied. reqGetReward then sends the claim and credits the reply, and onGranted shows the
// multiple, if there is one, before the reward itself. The panel closes when the award display
// ends.
class MysteryRewardPanel : public BaseGame {
public:
    explicit MysteryRewardPanel(const Json& offer) : offer_(offer) {}

    void onEnter() override {
        AM::preloadAd(TM::AD_VIDHSJSBJ);
        load("mysteryReward/mysteryReward.csb");
        AM::nodeAction(node("bg"));
        AM::addSpine(node("art"), "spine/mysteryReward/qlv_shenmijiangli");
        showTip();
        showRewards();
        showCritButton();
        trackVisit(kPage);
        onTap("btn_get", [this] { onClaimTapped(plain); });
        onTap("btn_crit", [this] { onClaimTapped(crit); });
        AM::setPos(node("grown"), {-1, 0});
        AM::setPos(node("title"), {-1, 1});
        AM::setPos(node("btn_close"), {1, 1});
        showSnake();
    }

private:
    // The number is sent to the server as the claim's type, plain as 0 and crit as 1, so the order
    // must not change.
    enum Type { plain, crit };

    // --- The reward

    // Shows the player's snake beside a ruler. Its head is at the length that it has reached in the match, and the
    // ruler shows the marks around it.
    void showSnake() {
        // The head's place is counted in marks, not in units of length. If a mark stands for 100,
        // a length of 730 gives a headMark of 7.3.
        const double length = offer_["len"].number(), lengthPerMark = rulerScaleFor(length),
                     headMark = length / lengthPerMark;
        // Starts one mark below the head, but not below zero. A headMark of 7.3 gives 6, so the
        // marks read 600 to 900; a headMark of 0.5 gives 0.
        const double firstMark = std::max(0.0, std::floor(headMark) - 1);
        for (int i = 0; i < kMarks; ++i)
            setText("mark_" + std::to_string(i + 1), AM::formatValue((firstMark + i) * lengthPerMark));
        // For a headMark of 7.3 and a first mark of 6, the head is at 109 + 1.3 * 155 = 310.5,
        // between the second and the third mark.
        const double headY = kLowestMark + (headMark - firstMark) * kMarkGap;
        std::vector<Vec2> line;
        // The wave is measured from the head, so the sway shrinks to zero there and the body meets
        // the last point at kSnakeX without a kink. The strict comparison keeps the head's point
        // from being added twice.
        for (double y = kTailY; y < headY; y += kSnakeStep)
            line.push_back({kSnakeX + kSnakeSway * std::sin((y - headY) / kSnakeWave), y});
        line.push_back({kSnakeX, headY});
        auto* snake = node("node_snake")
                          ->add<SnakeLine>(SnakeShape{.skinID = PD::user.skinID, .radius = 58, .headRadius = 88}, line);
        // The distance is the snake's own length, covered in 0.8 seconds.
        snake->crawl(snake->length(), kSnakeSeconds);
    }

    void showTip() {
        auto tip = AM::addRichText(node("tip"), {.anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
        // Rounded down, so the text doesn't claim more than the player has reached.
        const std::string length = AM::formatValue(offer_["len"].number(), {.type = AM::Rounding::down});
        tip->push({.color = kWhite, .text = LG::mysteryRewardData::tipStr[0], .size = kTipSize});
        tip->push({.color = kYellow, .text = length, .size = kTipSize});
        tip->push({.color = kWhite, .text = LG::mysteryRewardData::tipStr[1], .size = kTipSize});
    }

    // Centres up to three rewards; if there are more, the list scrolls. Adds one reward per tick.
    void showRewards() {
        auto list = node<ListView>("list");
        auto item = node("item");
        // This reference keeps the sample alive once it is taken out of the layout, so it has to
        // be made before remove().
        const Ref<Node> sample(item.get());
        item->remove();
        const int count = int(offer_["rewards"].size());
        // Three rewards 100 wide take 3 * 100 + 2 * 10 = 320. In a list 500 wide the inset is then
        // 90 on both sides.
        const double rowWidth = count * sample->width() + (count - 1) * kGap;
        const double inset = count < kMinScrollCount ? (list->width() - rowWidth) / 2 : kGap;
        list->setGap(kGap);
        list->setMargins(inset, inset);
        list->setBounce(count >= kMinScrollCount);
        list->onTick([this, list = list.get(), sample, count](double) {
            // The number of cells already in the list is also the index of the next reward. When
            // all are there, or if there are none, the empty handler ends the ticking.
            if (list->count() >= count) return list->onTick({});
            Ref<Node> cell = sample->clone();
            updateItem(cell, offer_["rewards"][list->count()]);
            list->push(cell);
        });
    }

    static void updateItem(Node* cell, const Json& reward) {
        const ByName item(cell);
        item.setText("num", "x" + reward["num"].text());
        const auto icon = AM::getItemIcon(reward["id"].integer());
        item.setVisible("frame", icon.has_value());
        item.setVisible("icon", icon.has_value());
        // An item without an icon keeps only its number; the frame and the picture stay hidden.
        if (!icon) return;
        item.setPicture("frame", icon->itemBg);
        AM::showItemIcon(item.node<Image>("icon"), *icon);
    }

    void showCritButton() {
        AM::checkAdState(node("btn_crit/line/icon"));
        AM::setNodeBubbling(node("btn_crit"));
        const int64_t maxMultiple = offer_["multi"].integer();
        // A highest multiple of 1 would promise nothing, so the badge is hidden.
        setVisible("badge", maxMultiple > 1);
        setText("badge/text",
                LG::mysteryRewardData::maxBei[0] + std::to_string(maxMultiple) + LG::mysteryRewardData::maxBei[1]);
    }

    // --- Claiming. Only one request runs at a time

    Json claimParams(Type type) const { return {{"type", int(type)}, {"match", offer_["match"]}}; }

    void onClaimTapped(Type type) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, type == plain ? "1" : "2");
        if (claiming_) return;
        setClaiming(true);
        // A multiplied claim that was sent earlier but got no answer is sent again with the same
        // parameters, and the player doesn't have to watch a second ad for it.
        if (type == plain || IdempotentRequest::isUnanswered("snake_feed_endless_reward", claimParams(type)))
            return reqGetReward(type);
        Machine::watchAd(this, TM::AD_VIDHSJSBJ, [this, type](bool seen) {
            // An ad that wasn't seen to the end sends nothing and only makes the buttons usable
            // again.
            if (seen) reqGetReward(type);
            else setClaiming(false);
        });
    }

    // The player can't close the panel while a claim is running.
    void setClaiming(bool on) {
        claiming_ = on;
        node("btn_close")->setTouchEnabled(!on);
    }

    // Credits the reward even if the panel has closed meanwhile.
    void reqGetReward(Type type) {
        // Holds the panel strongly, so that it still exists when the reply comes. Being alive
        // doesn't mean being open, hence the isValid checks before the panel is touched.
        auto onReply = [panel = Ref<MysteryRewardPanel>(this), type](const Reply& reply) {
            if (reply.ok()) {
                // The account is credited here, at once. What comes back is a function that shows
                // the award later, after the multiple has been revealed.
                auto show = AM::creditCommonAward(
                    reply.data(), {.allEndCallback = ifValid(panel, [panel = panel.get()] { panel->close(); })});
                // After a success claiming_ stays true on purpose: the reward is taken, and the
                // panel stays locked until the award display closes it.
                if (panel->isValid()) panel->onGranted(type == crit ? reply.data()["multiple"].integer() : 1, show);
            } else if (panel->isValid()) {
                panel->setClaiming(false);
                TipMg::showTip(reply.message());
            }
        };
        Machine::requestMsg("snake_feed_endless_reward", claimParams(type), onReply, {.changesAccount = true});
    }

    // If there is nothing to multiply, or the panel for the multiple can't be created, the award
    // is shown straight away, so it isn't lost from view.
    void onGranted(int64_t multiple, const std::function<bool()>& show) {
        // Copies show, because the parameter is a reference and the multiple's panel decides only
        // after its reels have turned.
        auto showReward = [show](const Json&) { show(); };
        Ref<BaseGame> multiplePanel =
            multiple > 1 ? Panels::create("MysteryRewardCritPanel", {{"multiple", multiple}}) : nullptr;
        if (!multiplePanel) return showReward({});
        multiplePanel->whenDecided(ifValid(this, showReward));
        addChild(multiplePanel);
    }

    // Kept for the panel's whole life: the list reads it tick by tick, and each claim takes its
    // match from it.
    const Json offer_;
    bool claiming_ = false;
};

Panels::Entry entry("MysteryRewardPanel", [](const Json& offer) { return make<MysteryRewardPanel>(offer); });
}  // namespace
