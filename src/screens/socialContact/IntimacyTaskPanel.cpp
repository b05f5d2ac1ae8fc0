// Rewards for reaching a level in each kind of relation: a plain one, and another one for watching an ad.

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/rewards/Award.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/player/HallState.h"
#include "src/screens/socialContact/RelationKinds.h"
#include "src/screens/socialContact/SocialContactPanel.h"
#include "src/screens/socialContact/Texts.h"

namespace {
constexpr int kPage = 1601008;
enum ClickCode { go = 10000, plain = 20000, luxury = 30000 };  // added to `manageKey` in analytics
constexpr int kMaxItems = 4;
constexpr double kTapGapSeconds = 0.5, kCardGap = 5, kItemStep = 80, kFirstItemX = 48, kItemY = 46, kVipMarkScale = 0.7;

// One entry of the task list. It doesn't hold its kind, which follows from its place in the list.
// taskKey stays raw Json because claim sends it back unchanged.
struct Card {
    explicit Card(const Json& row)
        : level(row["lv"].text()),
          status(int(row["status"].integer())),
          plainClaimed(row["commonGet"].integer() == 1),
          luxuryClaimed(row["adGet"].integer() == 1),
          plainRewards(AM::rewardItems(row["commonReward"])),
          luxuryRewards(AM::rewardItems(row["adReward"])),
          taskKey(row["taskKey"]),
          manageKey(row["manageKey"].integer()) {}
    // The order gives the meaning of status in the reply: 0 unmet, 1 done, 2 claimable. Another
    // number matches none of them, and then fill hides the three buttons and the done mark.
    enum Status { unmet, done, claimable };
    std::string level;
    int status;
    bool plainClaimed, luxuryClaimed;
    std::vector<AM::RewardItem> plainRewards, luxuryRewards;
    Json taskKey;
    int64_t manageKey;
};

// request loads the list, show rebuilds the cards from it and fill wires their buttons. claim
// hands request over as its reload, so the cards change only through a new reply.
class IntimacyTaskPanel : public SocialPage {
public:
    using SocialPage::SocialPage;
    void onEnter() override {
        AM::preloadAd(TM::AD_VIDSJJL);
        load("socialContact/intimacyTask/intimacyTask.csb");
        // Kept detached as the pattern for clone, apart from the list that show empties.
        sample_ = node("card")->detach();
        sample_->setVisible(true);
        AM::setSize(node("cards"), 3, {2, 2});
        onOutdated([this] { request(); });
        after(0, [this] { request(); });
    }

private:
    void request() {
        // Requests can overlap, as a claim or outdated data starts a new one. Only the reply to
        // the latest is used: after requests 1 and 2, reply 1 is dropped, and so is its error
        // message.
        auto onReply = [this, number = ++requestNumber_](const Reply& reply) {
            if (number != requestNumber_) return;
            if (!reply.ok()) return TipMg::showTip(reply.message());
            std::vector<Card> cards;
            for (const Json& row : reply.data()["list"]) cards.emplace_back(row);
            show(cards);
            // Set before the event goes out, so that its listeners can read the new value.
            PD::socialAchievementTips = std::ranges::find(cards, int(Card::claimable), &Card::status) != cards.end();
            Events::dispatch(TM::UPDATE_SJ_TIMES);
        };
        loadWithRetry(this, [this, onReply] {
            Machine::requestMsg("achievement_task_list", Json::object(), ifValid(this, onReply));
        });
    }

    void show(const std::vector<Card>& cards) {
        setVisible("nothing", cards.empty());
        auto list = node<ScrollView>("cards");
        list->removeChildren();
        const double step = sample_->width() + kCardGap;
        // The place in the list decides the kind, so the first card is kind 1. Cards past the
        // fourth are left out, as the kinds end at kCount.
        const int count = std::min(int(cards.size()), RelationKinds::kCount);
        // With cards 195 wide the step is 200 and four need 800. A list 700 wide then gets an
        // inner width of 800 and can be dragged; one 900 wide keeps 900 and stays still.
        list->setInnerSize({std::max(list->width(), count * step), list->height()});
        list->setDraggable(count * step > list->width());
        for (int i = 0; i < count; ++i) {
            Ref<Node> cell = sample_->clone();
            cell->setName("cell" + std::to_string(i + 1));
            cell->setPosition({(i + 0.5) * step, list->height() / 2});
            list->addChild(cell);
            fill(ByName(cell), i + 1, cards[size_t(i)]);
        }
    }

    void fill(const ByName& cell, int kind, const Card& card) {
        cell.setPicture("icon", RelationKinds::iconOf(kind));
        cell.setPicture("name", "socialContact_gxName" + std::to_string(kind) + ".png");
        cell.setText("title", LG::socialContact::friendLevel[kind - 1] + card.level + LG::socialContact::ji);
        showItems(ByName(cell.node("plain")), card.plainRewards);
        showItems(ByName(cell.node("luxury")), card.luxuryRewards);
        // The two rewards are claimed apart, so one button can go while the other stays.
        const bool isClaimable = card.status == Card::claimable;
        cell.setVisible("btn_go", card.status == Card::unmet);
        cell.setVisible("btn_get", isClaimable && !card.plainClaimed);
        cell.setVisible("btn_ad", isClaimable && !card.luxuryClaimed);
        cell.setVisible("done", card.status == Card::done);
        AM::checkAdState(cell.node("btn_ad/line/icon"), [](Node* icon) { icon->setScale(kVipMarkScale); });
        // The stored handler copies the card, since the vector it comes from is gone once the
        // reply is handled. A tap is tracked before getButtonState can refuse it, so refused taps
        // count too.
        auto onButton = [&](const char* name, ClickCode code, std::function<void()> action) {
            cell.onTap(name, [card, code, action = std::move(action)] {
                // A manageKey of 12 with luxury is reported as "30012".
                Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(card.manageKey + code));
                if (AM::getButtonState(kTapGapSeconds)) action();
            });
        };
        onButton("btn_go", go, [this] {
            window_.clickLeft(SocialContactPanel::relations);
            window_.page(SocialContactPanel::relations)->setSelectTag(1);
        });
        onButton("btn_get", plain, [this, card, button = cell.node("btn_get").get()] { claim(button, card, false); });
        onButton("btn_ad", luxury, [this, card, button = cell.node("btn_ad").get()] { claim(button, card, true); });
    }

    void showItems(const ByName& row, const std::vector<AM::RewardItem>& rewards) {
        for (int i = 0; i < kMaxItems; ++i) {
            auto slot = row.node("goods_" + std::to_string(i + 1));
            slot->setVisible(i < int(rewards.size()));
            if (!slot->visible()) continue;
            // The slots sit at x 48, 128, 208 and 288.
            slot->setPosition({kFirstItemX + i * kItemStep, kItemY});
            AM::showItem(slot, rewards[size_t(i)].id, rewards[size_t(i)].num, &window_);
        }
    }

    // The type sent is 0 for the plain reward and 1 for the one with the ad, which uses the
    // placement preloaded in onEnter.
    void claim(Node* button, const Card& card, bool withAd) {
        AM::claimAward(button, "achievement_task_reward", {{"taskKey", card.taskKey}, {"type", int(withAd)}},
                       {.reload = [this] { request(); },
                        .alsoDisabled = node("cards"),
                        .adPlacement = withAd ? TM::AD_VIDSJJL : ""});
    }

    Ref<Node> sample_;
    int requestNumber_ = 0;
};
}  // namespace

Ref<SocialPage> makeIntimacyTaskPanel(SocialContactPanel& window) { return make<IntimacyTaskPanel>(window); }
