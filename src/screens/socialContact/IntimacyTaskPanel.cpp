// What the levels of each kind of relation pay: once as it is, and once more for an advert.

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
#include "src/parts/windows/FirstLoad.h"
#include "src/player/HallState.h"
#include "src/screens/socialContact/Kinds.h"
#include "src/screens/socialContact/SocialContactPanel.h"
#include "src/screens/socialContact/Texts.h"

namespace {
constexpr int kPage = 1601008;
enum Tapped { go = 10000, plain = 20000, luxury = 30000 };  // added to a card's number in the analytics
constexpr int kMostGoods = 4;
constexpr double kGuard = 0.5, kCardGap = 5, kGoodsStep = 80, kFirstGoods = 48, kGoodsY = 46, kVipMark = 0.7;

struct Card {
    explicit Card(const Json& row)
        : level(row["lv"].text()),
          status(int(row["status"].integer())),
          plainTaken(row["commonGet"].integer() == 1),
          luxuryTaken(row["adGet"].integer() == 1),
          forPlain(AM::goodsOf(row["commonReward"])),
          forLuxury(AM::goodsOf(row["adReward"])),
          taskKey(row["taskKey"]),
          manageKey(row["manageKey"].integer()) {}
    enum Status { ahead, done, pays };
    std::string level;
    int status;
    bool plainTaken, luxuryTaken;
    std::vector<AM::Goods> forPlain, forLuxury;
    Json taskKey;
    int64_t manageKey;
};

class IntimacyTaskPanel : public SocialPage {
public:
    using SocialPage::SocialPage;
    void onEnter() override {
        AM::preloadAd(TM::AD_VIDSJJL);
        load("socialContact/intimacyTask/intimacyTask.csb");
        sample_ = node("card")->detach();
        sample_->setVisible(true);
        AM::setSize(node("cards"), 3, {2, 2});
        onNewDay([this] { request(); });
        after(0, [this] { request(); });
    }

private:
    void request() {
        auto answered = [this, number = ++asked_](const Reply& reply) {
            if (number != asked_) return;
            if (!reply.ok()) return TipMg::showTip(reply.message());
            std::vector<Card> cards;
            for (const Json& row : reply.data()["list"]) cards.emplace_back(row);
            show(cards);
            PD::socialAchievementTips = std::ranges::find(cards, int(Card::pays), &Card::status) != cards.end();
            Events::dispatch(TM::UPDATE_SJ_TIMES);
        };
        firstLoad(this, [this, answered] {
            Machine::requestMsg("achievement_task_list", Json::object(), alive(this, answered));
        });
    }

    void show(const std::vector<Card>& cards) {
        setVisible("nothing", cards.empty());
        auto strip = node<ScrollView>("cards");
        strip->removeChildren();
        const double step = sample_->width() + kCardGap;
        const int count = std::min(int(cards.size()), Kinds::kCount);
        strip->setInnerSize({std::max(strip->width(), count * step), strip->height()});
        strip->setDraggable(count * step > strip->width());
        for (int i = 0; i < count; ++i) {
            Ref<Node> cell = sample_->clone();
            cell->setName("cell" + std::to_string(i + 1));
            cell->setPosition({(i + 0.5) * step, strip->height() / 2});
            strip->addChild(cell);
            fill(ByName(cell), i + 1, cards[size_t(i)]);
        }
    }

    void fill(const ByName& cell, int kind, const Card& card) {
        cell.setPicture("icon", Kinds::iconOf(kind));
        cell.setPicture("name", "socialContact_gxName" + std::to_string(kind) + ".png");
        cell.setText("title", LG::socialContact::friendLevel[kind - 1] + card.level + LG::socialContact::ji);
        showGoods(ByName(cell.node("plain")), card.forPlain);
        showGoods(ByName(cell.node("luxury")), card.forLuxury);
        const bool pays = card.status == Card::pays;
        cell.setVisible("btn_go", card.status == Card::ahead);
        cell.setVisible("btn_get", pays && !card.plainTaken);
        cell.setVisible("btn_ad", pays && !card.luxuryTaken);
        cell.setVisible("done", card.status == Card::done);
        AM::checkAdState(cell.node("btn_ad/line/icon"), [](Node* icon) { icon->setScale(kVipMark); });
        auto onButton = [&](const char* name, Tapped what, std::function<void()> then) {
            cell.onTap(name, [card, what, then = std::move(then)] {
                Machine::pageDot(kPage, GPD::TYPE_CLICK, std::to_string(card.manageKey + what));
                if (AM::getButtonState(kGuard)) then();
            });
        };
        onButton("btn_go", go, [this] {
            window_.clickLeft(SocialContactPanel::relations);
            window_.page(SocialContactPanel::relations)->setSelectTag(1);
        });
        onButton("btn_get", plain, [this, card, button = cell.node("btn_get").get()] { claim(button, card, false); });
        onButton("btn_ad", luxury, [this, card, button = cell.node("btn_ad").get()] { claim(button, card, true); });
    }

    void showGoods(const ByName& row, const std::vector<AM::Goods>& goods) {
        for (int i = 0; i < kMostGoods; ++i) {
            auto slot = row.node("goods_" + std::to_string(i + 1));
            slot->setVisible(i < int(goods.size()));
            if (!slot->visible()) continue;
            slot->setPosition({kFirstGoods + i * kGoodsStep, kGoodsY});
            AM::showGoods(slot, goods[size_t(i)].id, goods[size_t(i)].num, &window_);
        }
    }

    void claim(Node* button, const Card& card, bool withAd) {
        AM::claimAward(button, "achievement_task_reward", {{"taskKey", card.taskKey}, {"type", int(withAd)}},
                       {.afresh = [this] { request(); }, .others = node("cards"), .ad = withAd ? TM::AD_VIDSJJL : ""});
    }

    Ref<Node> sample_;
    int asked_ = 0;
};
}  // namespace

Ref<SocialPage> makeIntimacyTaskPanel(SocialContactPanel& window) { return make<IntimacyTaskPanel>(window); }
