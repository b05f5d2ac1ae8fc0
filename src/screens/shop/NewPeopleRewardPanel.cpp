// The window with two packs for newcomers. Each can be bought once. After the last one, the offer disappears from the
// hall.

#include <cmath>

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/UpDress.h"
#include "src/features/storeRating/Rating.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/HallState.h"
#include "src/screens/hall/HallPanel.h"

namespace {
// Shows two packs in swaying nests, sells them and lets the egg of a bought pack hatch. The
// layout's item cells are kept as samples, then request() loads the packs into packs_, and show()
// fills each nest. After a payment, the pack is marked as sold in packs_ at once. When the reward
// closes, the window either closes too, if it was the last pack, or loads the packs again, which
// starts the hatching.
constexpr int kPage = 1602001, kPaidFactor = 10;
constexpr double kTapGapSeconds = 0.5, kSwayDegrees = 1.2, kSwaySeconds[] = {2.3, 2.9};

struct Nest {
    const char* name;
    int columns;
    double stepX, stepY;  // distances from one item to the next
    double birdScale;     // of the bird that hatches when the pack is bought
};
// The order matters: packs_, samples_ and hatched_ use the same index as this table.
constexpr Nest kNests[] = {{"left_bag", 2, 130, 120, 0.55}, {"right_bag", 3, 100, 110, 1}};
constexpr double kShakeSeconds = 0.08, kShakeDegrees = 9, kLookOutSeconds = 0.4;
constexpr int kPacks = 2;

// Returns the items first and the money last.
std::vector<AM::RewardItem> contentOf(const Json& pack) {
    std::vector<AM::RewardItem> rewards;
    for (const Json& prop : pack["prop"]) rewards.push_back({prop["id"].integer(), prop["num"]});
    // Diamonds and gold are listed only if there are any, so an amount of 0 doesn't take up a
    // cell.
    if (pack["diamonds"].number() > 0) rewards.push_back({TM::ID_DIAMOND, pack["diamonds"]});
    if (pack["gold"].number() > 0) rewards.push_back({TM::ID_GOLD, pack["gold"]});
    return rewards;
}

// The flag and the button in the hall belong together and have to change together.
void closeOffer() {
    PD::newBagStatusOpen = false;
    HallPanel::setEntrance("btn_newPeopleReward", false, false);
}

class NewPeopleRewardPanel : public BaseGame {
public:
    void onEnter() override {
        load("newPeopleReward/NewPeopleRewardPanel.csb");
        AM::addSpine(node("ami"), "spine/newPeopleReward/tankuang_xinrenlibao_shu");
        AM::saveLocalData("newPeople_dot", AM::today());
        // There may be no hall at the moment, so the pointer is checked.
        if (HallPanel* hall = HallPanel::current()) hall->showDot("btn_newPeopleReward", false);
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        onTap("closeBtn", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
        });
        for (int i = 0; i < kPacks; ++i) {
            // Taken out before the request, because showContent() clones it. The buttons and the
            // mask stay hidden until it is known whether the pack is sold.
            samples_[i] = nest(i).node("item")->detach();
            for (const char* part : {"mask", "canBuyBtn", "notBuyBtn"}) nest(i).setVisible(part, false);
            // The different durations keep the two nests from swaying in step.
            sway(node(kNests[i].name), kSwaySeconds[i]);
        }
        onOutdated([this] { request(); });
        request();
    }

private:
    ByName nest(int index) const { return ByName(node(kNests[index].name)); }
    static void sway(CheckedPtr<Node> nest, double seconds) {
        auto to = [seconds](double degrees) { return Act::ease(Ease::sineInOut, Act::rotateTo(seconds, degrees)); };
        // The first swing starts upright; after that, the nest goes back and forth between 1.2 and
        // -1.2 degrees until it is removed.
        nest->run(Act::forever(Act::sequence({to(kSwayDegrees), to(-kSwayDegrees)})));
    }

    void request() {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("new_user_bag", {}, ifValid(this, [this](const Reply& reply) { onLoaded(reply); }));
        });
    }

    void onLoaded(const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        packs_ = reply.data()["list"];
        // With fewer packs than nests, the remaining nest keeps its buttons hidden. Further packs
        // are ignored.
        for (int i = 0; i < std::min(kPacks, int(packs_.size())); ++i) {
            show(i);
            // The packs are loaded repeatedly, but an egg may hatch only once per window. A pack
            // that was bought earlier hatches on the first load.
            if (packs_[i]["canBuy"].flag() || hatched_[i]) continue;
            hatched_[i] = true;
            hatch(i);
        }
    }

    // The egg of a bought pack hatches.
    void hatch(int index) {
        auto egg = nest(index).node<Image>("egg");
        // Swaps the egg for the bird at half its size and lets it grow. In the left nest it goes
        // from 0.275 to 0.55.
        auto lookOut = [egg, scale = kNests[index].birdScale] {
            egg->setPicture("newcomer/baby");
            egg->setScale(scale / 2);
            egg->run(Act::ease(Ease::backOut, Act::scaleTo(kLookOutSeconds, scale)));
        };
        const auto shake =
            Act::sequence({Act::rotateTo(kShakeSeconds, kShakeDegrees), Act::rotateTo(kShakeSeconds, -kShakeDegrees)});
        // Three shakes of 0.16 seconds and 0.08 seconds back to upright, so the bird appears after
        // 0.56 seconds. Without the turn back to 0, it would sit at an angle.
        egg->run(Act::sequence({Act::repeat(3, shake), Act::rotateTo(kShakeSeconds, 0), Act::call(lookOut)}));
    }

    void show(int index) {
        const Json& pack = packs_[index];
        const ByName view = nest(index);
        const bool sold = !pack["canBuy"].flag();
        // Both buttons get the prices, since either can be the visible one. The original price
        // appears only if it is higher: 12 next to 6 is shown, 6 next to 6 isn't.
        for (const char* button : {"canBuyBtn", "notBuyBtn"}) {
            view.setText(button + std::string("/buyMoney"), "￥" + pack["price"].text());
            view.setText(button + std::string("/buyMoney1"), "￥" + pack["oriPrice"].text());
            view.setVisible(button + std::string("/buyMoney1"), pack["oriPrice"].number() > pack["price"].number());
        }
        view.setVisible("canBuyBtn", !sold);
        view.setVisible("notBuyBtn", sold);
        view.setVisible("mask", sold);
        view.onTap(
            "canBuyBtn", [this, index] { buy(index); }, kTapGapSeconds);
        showContent(index, sold);
    }

    void showContent(int index, bool sold) {
        const std::vector<AM::RewardItem> rewards = contentOf(packs_[index]);
        const Nest& layout = kNests[index];
        auto list = nest(index).node<ScrollView>("itemList");
        // show() runs again after each load and purchase, so the old cells have to go first.
        list->removeChildren();
        // Five items in the left nest need 3 rows and a height of 360. If the list itself is
        // higher, its height is used, so that the rows still begin at the top.
        const double rows = std::ceil(double(rewards.size()) / layout.columns);
        const double height = std::max(list->height(), rows * layout.stepY);
        list->setInnerSize({list->width(), height});
        for (int i = 0; i < int(rewards.size()); ++i) {
            Ref<Node> item = samples_[index]->clone();
            // The columns are centred: -0.5 and 0.5 for two columns, -1, 0 and 1 for three.
            const double fromMiddle = i % layout.columns - (layout.columns - 1) / 2.0;
            // Rows are counted down from the top by integer division. Item 2 of the left nest is
            // in row 1, so its centre is 180 below the top.
            item->setPosition(
                {list->width() / 2 + fromMiddle * layout.stepX, height - (i / layout.columns + 0.5) * layout.stepY});
            list->addChild(item);
            const ByName parts(item);
            AM::showItem(parts.node("cell"), rewards[size_t(i)].id, rewards[size_t(i)].num, this);
            if (!sold) AM::addSpine(parts.node("amiNode"), "spine/newPeopleReward/tankuang_xinrenlibao_jiangpin");
        }
    }

    void buy(int index) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(index + 1));
        const Json pack = packs_[index];
        // With two packs, 1 - index is the other one. If it can't be bought, this purchase ends
        // the offer. The answer is fixed now, before packs_ changes.
        const bool isLastPack = !packs_[1 - index]["canBuy"].flag();
        auto onPaid = [=](NewPeopleRewardPanel* screen) {
            // Done first and without the window, so the hall is right even if the player has
            // closed it.
            if (isLastPack) closeOffer();
            auto onRewardClosed = [screen, isLastPack] {
                UpDressMg::askAfterPayment();
                AM::checkEvaluateSave(PD::evaluateType::recharge3);
                if (isLastPack) screen->close();
                else screen->request();
            };
            if (screen) {
                // Shows the pack as sold at once instead of waiting for the next load.
                screen->packs_.item(index).set("canBuy", false);
                screen->show(index);
                // A tap on the packs is reported as 1 or 2, their payment as 10 or 20.
                Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(kPaidFactor * (index + 1)));
                TipMg::showTip(LG::buySuccess);
            }
            // The callback uses the window, hence the guard.
            AM::showCommonAward(pack, {.callback = ifValid(screen, onRewardClosed), .hidden = !screen});
        };
        PMG::buy(this, Purchase::of(pack), onPaid, {.onUncertain = [this] { request(); }});
    }

    Json packs_;
    bool hatched_[kPacks] = {};
    Ref<Node> samples_[kPacks];
};

Panels::Entry entry("NewPeopleRewardPanel", [](const Json&) { return make<NewPeopleRewardPanel>(); });
}  // namespace
