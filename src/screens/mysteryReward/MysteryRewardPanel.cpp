// A surprise after some endless matches: taken as it is, or several times after an advert.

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
constexpr int kMinScrollCount = 4;  // from so many rewards on
constexpr Color kYellow{255, 223, 73}, kWhite{255, 255, 255};
constexpr double kTipSize = 24;
constexpr double kLowestMark = 109, kMarkGap = 155;  // points: of the ruler's numbers
constexpr int kMarks = 4;
constexpr double kSnakeAt = 176, kSnakeSway = 36, kSnakeWave = 44, kSnakeStep = 8, kSnakeSeconds = 0.8;
constexpr double kSnakeEnd = -260;  // below the edge of the highest screen

class MysteryRewardPanel : public BaseGame {
public:
    explicit MysteryRewardPanel(const Json& found) : found_(found) {}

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
    enum Type { plain, crit };

    // --- What it shows

    // It has grown up to here, and marvels. The ruler shows the part around its head.
    void showSnake() {
        const double length = found_["len"].number(), scale = scaleFor(length), grown = length / scale;
        const double first = std::max(0.0, std::floor(grown) - 1);
        for (int i = 0; i < kMarks; ++i) setText("mark_" + std::to_string(i + 1), AM::formatValue((first + i) * scale));
        const double top = kLowestMark + (grown - first) * kMarkGap;
        std::vector<Vec2> line;
        for (double y = kSnakeEnd; y < top; y += kSnakeStep)
            line.push_back({kSnakeAt + kSnakeSway * std::sin((y - top) / kSnakeWave), y});
        line.push_back({kSnakeAt, top});
        auto* snake = node("node_snake")
                          ->add<SnakeLine>(SnakeShape{.skinID = PD::user.skinID, .radius = 58, .headRadius = 88}, line);
        snake->crawl(snake->length(), kSnakeSeconds);
    }

    void showTip() {
        auto tip = AM::addRichText(node("tip"), {.anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
        const std::string length = AM::formatValue(found_["len"].number(), {.type = AM::Rounding::down});
        tip->push({.color = kWhite, .text = LG::mysteryRewardData::tipStr[0], .size = kTipSize});
        tip->push({.color = kYellow, .text = length, .size = kTipSize});
        tip->push({.color = kWhite, .text = LG::mysteryRewardData::tipStr[1], .size = kTipSize});
    }

    // A few stand in the middle; more can be scrolled. One comes in a frame.
    void showRewards() {
        auto list = node<ListView>("list");
        auto item = node("item");
        const Ref<Node> sample(item.get());
        item->remove();
        const int count = int(found_["rewards"].size());
        const double row = count * sample->width() + (count - 1) * kGap;
        const double inset = count < kMinScrollCount ? (list->width() - row) / 2 : kGap;
        list->setGap(kGap);
        list->setMargins(inset, inset);
        list->setBounce(count >= kMinScrollCount);
        list->onTick([this, list = list.get(), sample, count](double) {
            if (list->count() >= count) return list->onTick({});
            Ref<Node> cell = sample->clone();
            updateItem(cell, found_["rewards"][list->count()]);
            list->push(cell);
        });
    }

    static void updateItem(Node* cell, const Json& reward) {
        const ByName item(cell);
        item.setText("num", "x" + reward["num"].text());
        const auto icon = AM::getItemIcon(reward["id"].integer());
        item.setVisible("frame", icon.has_value());
        item.setVisible("icon", icon.has_value());
        if (!icon) return;
        item.setPicture("frame", icon->itemBg);
        AM::showItemIcon(item.node<Image>("icon"), *icon);
    }

    void showCritButton() {
        AM::checkAdState(node("btn_crit/line/icon"));
        AM::setNodeBubbling(node("btn_crit"));
        const int64_t most = found_["multi"].integer();
        setVisible("badge", most > 1);
        setText("badge/text",
                LG::mysteryRewardData::maxBei[0] + std::to_string(most) + LG::mysteryRewardData::maxBei[1]);
    }

    // --- The claim: one at a time, and one that succeeds

    void onClaimTapped(Type type) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, type == plain ? "1" : "2");
        if (claiming_) return;
        setClaiming(true);
        if (type == plain) return reqGetReward(type);
        Machine::watchAd(this, TM::AD_VIDHSJSBJ,
                         [this, type](bool seen) { seen ? reqGetReward(type) : setClaiming(false); });
    }

    // Nobody leaves meanwhile.
    void setClaiming(bool on) {
        claiming_ = on;
        node("btn_close")->setTouchEnabled(!on);
    }

    // What the server grants is credited even when the screen has gone meanwhile.
    void reqGetReward(Type type) {
        auto answered = [panel = Ref<MysteryRewardPanel>(this), type](const Reply& reply) {
            if (reply.ok()) {
                auto show = AM::creditCommonAward(
                    reply.data(), {.allEndCallback = ifValid(panel, [panel = panel.get()] { panel->close(); })});
                if (panel->isValid()) panel->onGranted(type == crit ? reply.data()["multiple"].integer() : 1, show);
            } else if (panel->isValid()) {
                panel->setClaiming(false);
                TipMg::showTip(reply.message());
            }
        };
        Machine::requestMsg("snake_feed_endless_reward", {{"type", int(type)}}, answered, {.changesAccount = true});
    }

    void onGranted(int64_t multiple, const std::function<bool()>& show) {
        auto award = [show](const Json&) { show(); };
        Ref<BaseGame> reels =
            multiple > 1 ? Panels::create("MysteryRewardCritPanel", {{"multiple", multiple}}) : nullptr;
        if (!reels) return award({});
        reels->whenDecided(ifValid(this, award));
        addChild(reels);
    }

    const Json found_;
    bool claiming_ = false;
};

Panels::Entry entry("MysteryRewardPanel", [](const Json& found) { return make<MysteryRewardPanel>(found); });
}  // namespace
