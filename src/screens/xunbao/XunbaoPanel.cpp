// The treasure hunt. The player turns a ship's helm, which is a wheel with prizes. Each turn moves a boat towards the
// next chest.

#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/TooExpensive.h"
#include "src/features/shop/Treasure.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/IdempotentRequest.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/widgets/PrizeWheel.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/xunbao/Texts.h"
#include "src/screens/xunbao/XunbaoItemTipPanel.h"

namespace {
// `kChestOffset` is added to a chest's value in the analytics.
constexpr int kPage = 1600702, kChestOffset = 1000;
// The layout names its slots Image_item_1 to Image_item_8, while the prizes and the server's "idx"
// count from 0.
constexpr int kSlots = 8, kChestLevels = 4;
// Animations of claimable chests, by level.
constexpr const char* kChestAnimations[kChestLevels] = {"animation0", "animation1", "animation2", "animation3"};
constexpr double kStopDelay = 0.1, kSailSeconds = 0.6, kBoatOffset = 30, kPulseScale = 2;
constexpr double kRulesWidth = 321, kRulesLineSpace = 10;
constexpr Color kMarkedColor{255, 161, 8}, kBrown{200, 118, 40}, kRed{242, 77, 90};

// The positions of the chests on the bar, and of the boat. Each chest takes a fixed width. The rest of the bar is
// divided in proportion to the chests' values.
struct Route {
    // On a bar 600 wide with chests at 5, 10 and 20 draws, the shared width is 600 - 20 - 20 - 2 *
    // 40 = 480. The chests' centres are then at 160, 320 and 600, so the last one sits on the
    // bar's right end.
    static constexpr double kStartWidth = 40, kChestWidth = 40;
    Route(double width, const std::vector<HuntChest>& chests)
        : width(width),
          sharedWidth(width - kStartWidth / 2 - kChestWidth / 2 - (double(chests.size()) - 1) * kChestWidth),
          chests(chests) {}

    // Needs at least one chest, and takes the last one's value as the greatest. The 1 prevents a
    // division by zero.
    double widthOf(int64_t value) const {
        return double(value) / double(std::max<int64_t>(1, chests.back().value)) * sharedWidth;
    }
    double chestX(size_t index) const {
        return kStartWidth / 2 + widthOf(chests[index].value) + double(index) * kChestWidth + kChestWidth / 2;
    }
    // Each chest reached adds its whole width, so the boat jumps from a chest's left edge to its
    // right edge. In the example above, 4 draws give 20 + 96 = 116 and 5 draws give 20 + 40 + 120
    // = 180, just past the chest at 160. At 20 draws the sum is 620, which is cut to the bar's
    // 600.
    double boatX(int64_t value) const {
        const auto reached =
            std::ranges::count_if(chests, [&](const HuntChest& chest) { return chest.value <= value; });
        return std::min(width, kStartWidth / 2 + double(reached) * kChestWidth + widthOf(value));
    }

    double width, sharedWidth;
    // Refers to the caller's vector, so a Route must not outlive it or be kept while `hunt_` is
    // replaced.
    const std::vector<HuntChest>& chests;
};

class XunbaoPanel : public BaseGame {
public:
    void onEnter() override {
        using namespace PD;
        for (const char* ad : {TM::AD_VIDXBZP, TM::AD_VIDXBLJJL}) AM::preloadAd(ad);
        if (getFuncState(funcEnums::ActXunbao) < funcLockStateEnums::End)
            setFuncState(funcEnums::ActXunbao, funcLockStateEnums::End);
        load("xunbao/Xunbao.csb");
        AM::playMusicWhileOpen(this, "boat");
        trackVisit(kPage, "Button_back");
        AM::setPos(node("Node_leftTop"), {-1, 1});
        AM::setPos(node("Node_rightTop"), {1, 1});
        listen(TM::UPDATE_DIAMOND, [this] { showMoney(); });
        listen(TM::UPDATE_COIN, [this] { showMoney(); });
        showMoney();
        onTap("Button_chou", [this] {
            // No prizes means that no hunt has been loaded yet. The other methods use the same
            // test.
            if (hunt_.prizes.empty()) return;
            // Counts the tap under the number of the coming draw, even if drawLot() then turns it
            // down.
            Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(hunt_.value + 1));
            drawLot();
        });
        listen(TM::UPDATE_XUNBAO_OPEN_STATE, [this] {  // there may be another hunt
            if (PD::treasureData.data["activity_id"] != PD::treasureData.baseData["activity_id"]) loadHunt();
        });
        startPulsing();
        // Shows what is already stored, which may be nothing; loadHunt() below shows it again with
        // new data.
        show();
        onOutdated([this] { loadHunt(); }, [this] { return turning_ || requesting_; });
        loadHunt();
    }
    // If the player leaves while the wheel turns, the popup with the prize is handed on to be
    // shown over the hall. The exchange empties the member, so the same popup can't be handed out
    // twice.
    void onExit() override { AM::showOverHall(std::exchange(showAward_, {})); }

private:
    void showMoney() {
        if (turning_) return;  // the new balance would reveal the prize
        setText("diamond/num", PD::user.diamond_str);
        setText("coin/num", PD::user.coin_str);
    }
    void startPulsing() { AM::setNodeBubbling(node("Button_chou"), kPulseScale); }

    // Data that arrives while the wheel turns is stored but not shown, since show() would move the
    // boat and the chests ahead of the wheel. stop() reads the stored data later.
    void loadHunt() {
        auto onLoaded = [this] {
            if (!turning_) show();
        };
        auto load = [this, onLoaded] { AM::getTreasureData(ifValid(this, onLoaded)); };
        loadWithRetry(this, load, {}, [this] { return !hunt_.prizes.empty(); });
    }

    // `hunt_` is replaced first, because the methods called below read it. Runs again after each
    // load, so each of them must clear or overwrite what it showed before.
    void show() {
        hunt_ = TreasureHunt(PD::treasureData.data);
        const Json& base = PD::treasureData.baseData;
        setText("Text_activeTime", LG::activeTime + base["startTime"].text() + "-" + base["endTime"].text());
        showRules();
        showPrizes();
        showButton();
        buildRoute();
    }

    void showRules() {
        auto host = node("Node_tip");
        host->removeChildren();
        if (hunt_.prizes.empty()) return;
        RichText* text = AM::addRichText(host, {.width = kRulesWidth, .lineSpace = kRulesLineSpace});
        for (const auto& part : AM::getDecodeColorText(hunt_.rules))
            text->push({.color = part.spColor ? kMarkedColor : Color{}, .text = part.content, .size = 24});
    }

    // Slots without a prize, or whose prize has no icon, are hidden: with 6 prizes, slots 7 and 8
    // vanish.
    void showPrizes() {
        for (int i = 0; i < kSlots; ++i) {
            auto slot = node("Image_item_" + std::to_string(i + 1));
            const TreasureHunt::Prize* prize = size_t(i) < hunt_.prizes.size() ? &hunt_.prizes[size_t(i)] : nullptr;
            const auto icon = prize ? AM::getItemIcon(prize->id) : std::nullopt;
            slot->setVisible(bool(icon));
            if (!icon) continue;
            const ByName cell(slot);
            AM::showItemIcon(cell.node<Image>("icon"), *icon, 0.66);
            cell.setText("num", "x" + prize->num.text());
            slot->setTouchEnabled(true);
            // Captures the id and not `prize`, which points into `hunt_` and dangles as soon as
            // that is replaced.
            slot->onClick([this, id = prize->id] {
                AM::playSound(TM::CLICK_BUT);
                AM::awardDetails(this, id);
            });
        }
    }

    // The button shows either the price in diamonds or the tries left, and neither until a hunt is
    // known.
    void showButton() {
        const bool known = !hunt_.prizes.empty(), diamonds = hunt_.price > 0;
        setVisible("Node_diamonds", known && diamonds);
        setVisible("Node_times", known && !diamonds);
        setText("Node_diamonds/Text_num", Json(hunt_.price).text());
        auto times = node("Node_times/line");
        times->removeChildren();
        RichText* text = AM::addRichText(times, {.anchor = {0.5, 0.5}});
        text->push({.color = kBrown, .text = LG::xunbaoData::leftTip[0], .size = 22});
        text->push({.color = kRed, .text = std::to_string(hunt_.triesLeft), .size = 22});
        text->push({.color = kBrown, .text = LG::xunbaoData::leftTip[1], .size = 22});
        setVisible("Node_textCenter/Image_ad", known && hunt_.needsAd());
        if (known && hunt_.needsAd()) AM::checkAdState(node("Node_textCenter/Image_ad"));
    }

    // --- A draw

    void drawLot() {
        // `requesting_` covers the ad and the request, `turning_` the time from the request until
        // the wheel has stopped. Together they keep a second tap, or the popup's button, from
        // starting another draw in between.
        if (turning_ || requesting_) return;
        if (hunt_.price > 0 && AM::moneyNoEnoughTip(this, AM::Money::diamonds, hunt_.price)) return;
        if (hunt_.price <= 0 && hunt_.triesLeft <= 0) return TipMg::showTip(LG::xunbaoData::timesNotEnough);
        requesting_ = true;
        // A draw whose reply never came is sent again without another ad, since the player has
        // already watched one for it.
        if (!hunt_.needsAd() || IdempotentRequest::isUnanswered("treasure_lottery", drawParams())) return request();
        Machine::watchAd(this, TM::AD_VIDXBZP, [this](bool seen) {
            // An ad that was not seen to its end frees the button again; otherwise the lock stays
            // on until the reply.
            requesting_ = seen;
            if (seen) request();
        });
    }

    // Used for both the check for an unanswered draw and the request itself. The two must agree,
    // or the check would look for a different request.
    static Json drawParams() { return {{"actId", PD::treasureData.data["activity_id"]}}; }

    void request() {
        // The prize is credited and the price is charged at once. The popup opens when the wheel has stopped.
        auto showAward = std::make_shared<std::function<bool()>>();
        // Made before the popup exists, so it reads it through the shared pointer, which onReply
        // fills before it calls this. On success `turning_` stays true until stop().
        auto showResult = ifValid(this, [this, showAward](const Reply& reply) {
            requesting_ = false;
            if (reply.ok()) {
                showAward_ = *showAward;
                return turn(reply.data());
            }
            TipMg::showTip(reply.message());
            if (reply["code"].integer() == ReplyCode::eventOver) endHunt();
            if (reply.unanswered()) loadHunt();  // the server may have drawn nevertheless
        });
        // The popup can outlive this panel, hence the weak reference. If the panel is gone, the
        // button opens a new one and draws nothing yet.
        auto drawAgain = [self = Weak<XunbaoPanel>(this)] {
            if (self && self->isValid()) self->drawLot();
            else Panels::open("XunbaoPanel");
        };
        // Must be set before the reply arrives: the reply changes the balances, and showMoney()
        // holds them back while this is true.
        turning_ = true;
        // Does the bookkeeping even if the panel has closed, so it touches members of the panel
        // just after a check of `self`. The price is captured now because `hunt_` may be replaced
        // or gone by then.
        auto onReply = [=, this, self = Weak<Node>(this), price = hunt_.price](const Reply& reply) mutable {
            if (reply.ok()) {
                if (price > 0) PD::setDiamond(-price, true);
                storeHuntDraw(reply.data());
                // Without the panel, the prize is still credited, but the popup is marked as
                // hidden.
                AM::AwardPara para{.hidden = !::isValid(self)};
                if (reply.data()["surplus"].integer() > 0)
                    para.addBtnData = RewardPara::Button{LG::xunbaoData::chouAgain, drawAgain};
                *showAward = AM::creditCommonAward(reply.data(), para);
            } else if (::isValid(self)) {
                // Has to come before showResult(), whose loadHunt() would otherwise load the data
                // without showing it.
                turning_ = false;
            }
            showResult(reply);
        };
        Machine::requestMsg("treasure_lottery", drawParams(), onReply, {.changesAccount = true});
    }

    // Ends in stop() in every case, as that alone clears `turning_` and opens the popup after a
    // successful draw.
    void turn(const Json& draw) {
        auto button = node("Button_chou");
        button->stopActions();
        // The pulsing may have been cut off halfway, which would leave the button too large.
        button->setScale(1);
        setVisible("Button_chou/ring", false);
        const int prize = int(draw["idx"].integer(-1));
        auto onStopped = [this] { after(kStopDelay, [this] { stop(); }); };
        // A missing "idx" reads as -1. Without a slot to turn to, the wheel stays still and the
        // result is shown after the usual delay.
        if (prize < 0 || prize >= kSlots) return onStopped();
        turnWheel(node("Node_items"),
                  {.prize = prize, .prizes = kSlots, .keepsPrizesUpright = true, .stopped = onStopped});
    }

    // `turning_` is cleared first, or showMoney() would return at once. The route is not rebuilt:
    // the chests' nodes stay, and the boat sails on from where it was.
    void stop() {
        turning_ = false;
        setVisible("Button_chou/ring", true);
        startPulsing();
        AM::addSpine(node("Button_chou"), "spine/xunbao/zhuanpan_g", {.loop = false, .autoRemove = true});
        hunt_ = TreasureHunt(PD::treasureData.data);
        showMoney();
        showButton();
        sail(kSailSeconds);
        for (const HuntChest& chest : hunt_.chests) showChest(chest);
        // Empties the member before the popup opens, so that onExit() doesn't show the same prize
        // again.
        std::exchange(showAward_, {})();
        updateRedDot();
    }

    // Reads the panel's own copy, so after a draw the dot changes once stop() has refreshed
    // `hunt_`, and not while the wheel turns.
    void updateRedDot() const { Events::dispatch(TM::UPDATE_XUNBAO_TIMES_STATE, hunt_.hasRedDot()); }

    // --- The chests

    static std::string nameOf(const HuntChest& chest) { return "awardItem" + std::to_string(chest.value); }

    void buildRoute() {
        auto bar = node("LoadingBar_1");
        // The old nodes are removed by their remembered names, because a new hunt may have chests
        // at other values. The exchange leaves the list empty for the loop below.
        for (const std::string& name : std::exchange(chestNames_, {}))
            if (auto old = bar->child(name)) old->remove();
        setVisible("awardItem", false);
        setVisible("boat", !hunt_.chests.empty());
        if (hunt_.chests.empty()) return;
        const Route route(bar->width(), hunt_.chests);
        for (size_t i = 0; i < hunt_.chests.size(); ++i) {
            const HuntChest& chest = hunt_.chests[i];
            // The hidden sample stays in the layout for the next rebuild, so each clone has to be
            // renamed and made visible.
            Ref<Node> cell = node("awardItem")->clone();
            cell->setName(nameOf(chest));
            cell->setVisible(true);
            cell->setX(route.chestX(i));
            bar->addChild(cell);
            chestNames_.push_back(nameOf(chest));
            showChest(chest);
        }
        sail(0);
    }

    // Fills the bar up to the route's position and keeps the boat a fixed distance ahead. On a bar
    // 600 wide, a position of 180 gives 30 percent and a boat at x = 210. With 0 seconds both jump
    // there.
    void sail(double seconds) {
        setText("Text_lingjiangValue", std::to_string(hunt_.value));
        // Route reads the last chest, so an empty list must not reach it.
        if (hunt_.chests.empty()) return;
        auto bar = node<Bar>("LoadingBar_1");
        const double progressX = Route(bar->width(), hunt_.chests).boatX(hunt_.value);
        auto boat = node("boat");
        if (seconds > 0) {
            bar->animateTo(progressX / bar->width() * 100, seconds);
            boat->run(Act::moveTo(seconds, {progressX + kBoatOffset, boat->y()}));
        } else {
            bar->setPercent(progressX / bar->width() * 100);
            boat->setX(progressX + kBoatOffset);
        }
    }

    // Can be called again for the same chest, and must be after a change of status, since its tap
    // handler keeps a copy of the chest. The chest's node must exist already.
    void showChest(const HuntChest& chest) {
        const ByName cell(node("LoadingBar_1/" + nameOf(chest)));
        const bool claimable = chest.status == HuntChest::claimable, claimed = chest.status == HuntChest::claimed;
        cell.setText("numCenter/Text_num", std::to_string(chest.value));
        cell.setVisible("numCenter/Image_ad", chest.needsAd && !claimed);
        if (chest.needsAd && !claimed)
            AM::checkAdState(cell.node("numCenter/Image_ad"), [](Node* mark) { mark->setScale(0.6); });
        cell.setPicture("Image_bg", (claimed ? "xunbao/xb_item_open_" : "xunbao/xb_item_close_") +
                                        std::to_string(chest.level) + ".png");
        // A claimable chest shows its animation in place of the picture.
        cell.setVisible("Image_bg", !claimable);
        cell.setVisible("Image_get", claimed);
        cell.setVisible("Image_red", claimable);
        auto animation = cell.node("animi");
        // Removes the animation of an earlier call, which would otherwise stay after the claim or
        // pile up.
        animation->removeChildren();
        // Levels above 4 use the last animation: level 6 gives min(6, 4) - 1 = 3. HuntChest keeps
        // levels at 1 or more, so the index can't be negative.
        if (claimable)
            AM::addSpine(animation, "spine/xunbao/zhuanpan_jiangpin",
                         {.playName = kChestAnimations[std::min(chest.level, kChestLevels) - 1]});
        cell.onTap("touch", [this, chest] { onChestTapped(chest); });
    }

    void onChestTapped(const HuntChest& chest) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(kChestOffset + chest.value));
        auto cell = node("LoadingBar_1/" + nameOf(chest) + "/touch");
        if (chest.status != HuntChest::claimable) {
            // The tip gets the middle of the chest's upper edge in world coordinates, because it
            // lies under another parent.
            auto tip = make<XunbaoItemTipPanel>(chest, cell->worldPoint({cell->width() / 2, cell->height()}));
            return node("popPanel")->addChild(tip);
        }
        // Reads the stored data, so it relies on storeClaimedChest() having run before it.
        auto onSuccess = [this] {
            hunt_ = TreasureHunt(PD::treasureData.data);
            for (const HuntChest& updated : hunt_.chests) showChest(updated);
            updateRedDot();
        };
        // Gives false when the hunt is over, which endHunt() has then dealt with, and true for
        // other refusals.
        auto onRefused = [](const Reply& reply) {
            TipMg::showTip(reply.message());
            if (reply["code"].integer() == ReplyCode::eventOver) endHunt();
            return reply["code"].integer() != ReplyCode::eventOver;
        };
        AM::claimAward(cell, "treasure_cumulative",
                       {{"actId", PD::treasureData.data["activity_id"]}, {"num", chest.value}},
                       {.onGranted = [value = chest.value](const Json&) { storeClaimedChest(value); },
                        .onSuccess = onSuccess,
                        .reload = [this] { loadHunt(); },
                        .onRefused = onRefused,
                        .adPlacement = chest.needsAd ? TM::AD_VIDXBLJJL : ""});
    }

    // A copy of the stored hunt, replaced as a whole by show(), stop() and a successful claim.
    // Pointers into it don't last.
    TreasureHunt hunt_{Json()};
    bool turning_ = false;  // from the request until the wheel has stopped
    // From the tap on the button, through the ad, until the reply.
    bool requesting_ = false;
    std::function<bool()> showAward_;      // opens the popup with the prize; empty if there is none to show
    std::vector<std::string> chestNames_;  // names of the chests' nodes
};

Panels::Entry entry("XunbaoPanel", [](const Json&) { return make<XunbaoPanel>(); });
}  // namespace
