// Sells days without ads: 7 or 30, each as a subscription, as a single purchase, or both. Each of these days also
// brings a gift. The server says which packs a sales channel may sell.

#include <algorithm>
#include <cmath>

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/base/texts/TimeLeft.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/UpDress.h"
#include "src/features/storeRating/Rating.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/VipInfo.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/clock/GameDay.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/shop/Texts.h"

namespace {
// `kPage` counts every opening of the window. The other pages split the same events by whether the
// player was a VIP and by what led here.
constexpr int kPage = 1600001, kNotVipPage = 1600002, kVipPage = 1600003, kFromAdPage = 1600005,
              kFromRevivePage = 1600006;
// The opener passes one of these numbers as `openType`, so the values have to stay in step with
// the callers.
enum OpenReason { byPlayer = 1, afterAd, whileReviving };
enum Outcome { sold = 1, notSold };  // reported to the phone when the window closes
// Sent to the analytics as text, so a new order would change what the recorded numbers mean.
enum ClickCode { weekTapped = 1, monthTapped, claimTapped, helpTapped };
constexpr int kSubscription = 2;    // Purchase::priceType of a subscription
constexpr int kSubscribedMode = 2;  // mode of a pair of buttons: the player has the subscription

constexpr double kPaidDelay = 0.5, kPulseSeconds = 0.5, kPulseScale = 1.1, kRockDegrees = 2, kRockSeconds = 1.8,
                 kLightScale = 1.3;
constexpr int kSlideFromRight = 5;
// `kClosedScale` is the height of a closed suitcase.
constexpr double kClosedScale = 0.5, kCaseInterval = 0.15, kCaseOpenSeconds = 0.4;
// `kMaxItems` is also the number of nodes `place_1` to `place_3` that `showMonth` looks up in the
// layout.
constexpr size_t kMaxGifts = 4, kMaxItems = 3;
// Widths of the buttons; `kNarrowWidth` if the small suitcase has two.
constexpr double kWeekButtonWidth = 272, kNarrowWidth = 132, kMonthButtonWidth = 212;
constexpr Vec2 kNarrowBadgePosition{104, 90};  // position of the badge in a narrow button
// `kLineWidth` is the font size times the number of letters that fit into a line.
constexpr double kTipWidth = 140, kTipSize = 24, kTimeSize = 32, kLineWidth = 250;
constexpr double kSkinRow = 63, kSkinIconScale = 0.7;
constexpr Color kTextColor{58, 62, 123}, kRed{255, 64, 73};

// The four packs in the order of the server's list: two subscriptions, then the same as single purchases.
enum Position { weekly, monthly, weeklyOnce, monthlyOnce };
// Also the divisor that brings a position back to its suitcase: 1 and 3 both leave 1, the month.
constexpr int kOnceOffset = 2;  // from a subscription to its single purchase
struct PackButton {
    const char* button;
    bool isSubscription;
};
// Indexed by `Position`, and the same index is used for the server's list. A change of order here
// needs the same change in the enum and in the list.
constexpr PackButton kPackButtons[] = {
    {"Button_buy7Day", true}, {"Button_buy30Day", true}, {"Button_buy7Day_add", false}, {"Button_buy30Day_add", false}};
// Indexed by `weekly` and `monthly`, which are 0 and 1; the single purchases share the suitcase of
// their subscription.
constexpr const char* kPanels[] = {"Image_day_1", "Image_day_2"};

// Which of a pair's two buttons are visible. `subscribed`: the player has this subscription.
struct ButtonPair {
    bool subscription, once, disabled = false;  // `disabled`: the subscription's button
};
// Mode 1 shows the subscription alone and mode 2 shows both with the subscription disabled. Mode 3
// also shows both, but disables the subscription only if the player has it. Mode 5 shows one
// button: the subscription until the player has it, then the single purchase. Other values, such
// as 0 or 4, leave just the single purchase.
ButtonPair buttonsFor(int mode, bool subscribed) {
    switch (mode) {
        case 1:
            return {true, false};
        case kSubscribedMode:
            return {true, true, true};
        case 3:
            return {true, true, subscribed};
        case 5:
            return {!subscribed, subscribed};
        default:
            return {false, true};
    }
}
// Where this is false, `placeButtons` ignores the modes and offers the subscriptions alone.
bool hasChannelModes() {
    return shell().platform() == Platform::ios || PM.isChannel("huawei") || PM.isChannel("androidbase");
}
int modeOf(Position pair) { return pair == weekly ? PD::user.vipPanelBuyWeekType : PD::user.vipPanelBuyMonthType; }

bool isVipTime(int64_t item) {
    return item == TM::ID_VIP_DAY || item == TM::ID_VIP_WEEK || item == TM::ID_VIP_MONTH || item == TM::ID_VIP_FOREVER;
}
// Drops the VIP time from a pack's rewards, because the suitcase shows only the goods that come on
// top of it.
std::vector<AM::RewardItem> contentOf(const Json& pack) {
    std::vector<AM::RewardItem> rewards = AM::rewardItems(pack);
    std::erase_if(rewards, [](const AM::RewardItem& reward) { return isVipTime(reward.id); });
    return rewards;
}
// An id that the item table doesn't know counts as no chest, so callers may look up an accepted id
// without another check.
bool isChest(const AM::RewardItem& reward) {
    const Item* item = GD::items[reward.id];
    return item && item->itemTpye == BD::SELF_SELECTED_BOX;
}

// Draws itself first without prices, then fills in once `request` has stored the server's reply in
// `list_`. Gift, prices, suitcases and buttons are all read from that one reply. A sale or a
// claimed gift changes the local copy and redraws the parts concerned, without a new request.
// Because `list_` may be absent for a while, the methods that run before the reply have to work
// without it.
class VipFreeAdPanel : public BaseGame {
public:
    // A caller that passes no `openType` counts as the player opening the window.
    explicit VipFreeAdPanel(const Json& para) : openType_(int(para["openType"].integer(byPlayer))) {}

    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        track(GPD::TYPE_SHOW);
        // The account is part of the key, so that several accounts on one phone each keep their
        // own day.
        AM::saveLocalData("enter_vip_" + PD::user.accid, PD::gameTime().day);
        if (!wasVip_) Events::dispatch(TM::UPDATE_VIP_ENTER, false);
        using Lock = PD::funcLockStateEnums;
        // The comparison lets the state only rise; a state that is already at `End` or beyond
        // stays as it is.
        if (PD::getFuncState(PD::funcEnums::ActVip) < Lock::End) PD::setFuncState(PD::funcEnums::ActVip, Lock::End);
        load("vipFreeAd/vipFreeAd.csb");
        // The three samples leave the scene, so they aren't seen themselves, and the fields keep
        // them alive for cloning. This has to happen before anything adds a gift, an item or a
        // skin.
        giftSample_ = node("giftEveryDayBase")->detach();
        itemSample_ = node("giftDayBase")->detach();
        skinSample_ = node("chestPreviewItem")->detach();
        bindButtons();
        startAnimations();
        listen(TM::UPDATE_VIP_TIME_OVER, [this] { showVip(); });
        every(1, [this](double) { showTime(); });
        // Hidden until `showVip` finds both a VIP and a loaded list, as the state of the gift is
        // part of that list.
        setVisible("Button_get", false);
        showTime();
        // Hides the chest's parts until the month's pack is known.
        showChest(0);
        // Without a list no pack counts as subscribed, so this first layout depends on the channel
        // and the modes alone.
        placeButtons();
        onOutdated([this] { request(); });
        request();
    }

private:
    // --- Analytics: whether the player was a VIP when the window opened, and whether an ad or a revival led here

    void track(const std::string& action, const std::string& code = {}) const {
        // Uses the status from the opening of the window, so a purchase in between doesn't move
        // the later events to the other page.
        Machine::trackPage(wasVip_ ? kVipPage : kNotVipPage, action, code);
        trackOrigin(action, code);
    }
    // Reports nothing for a VIP or for a window that the player opened directly.
    void trackOrigin(const std::string& action, const std::string& code = {}) const {
        if (wasVip_) return;
        if (openType_ == afterAd) Machine::trackPage(kFromAdPage, action, code);
        if (openType_ == whileReviving) Machine::trackPage(kFromRevivePage, action, code);
    }
    void trackClick(ClickCode click) const {
        const std::string number = std::to_string(click);
        // A tap on the help is left out of `kPage` and counted on the status and origin pages
        // only.
        if (click != helpTapped) Machine::trackPage(kPage, GPD::TYPE_CLICK, number);
        track(GPD::TYPE_CLICK, number);
    }
    void trackSale(int position) const {
        const int pack = position % 2 + 1;  // 1: 7 days, 2: 30 days
        // The week gives 11 and 101, the month 21 and 201.
        const std::string usual = std::to_string(pack * 10 + 1), fromAd = std::to_string(pack * 100 + 1);
        // Single purchases and sales while reviving skip this page. After an ad, a month's
        // subscription is recorded here as 201, while the origin page below still gets 21.
        if (kPackButtons[position].isSubscription && openType_ != whileReviving)
            Machine::trackPage(wasVip_ ? kVipPage : kNotVipPage, GPD::TYPE_CLICK,
                               openType_ == afterAd ? fromAd : usual);
        trackOrigin(GPD::TYPE_CLICK, usual);
    }

    // --- The window

    void bindButtons() {
        onTap("Button_close", [this] {
            trackOrigin(GPD::TYPE_CLOSE);
            leave();
            if (flyBox_) Events::dispatch(TM::UPDATE_FLYBOX);
        });
        onTap("Button_help", [this] { help(); });
        onTap("Button_get", [this] { claim(); });
        for (int position = 0; position < int(std::size(kPackButtons)); ++position)
            onTap(kPackButtons[position].button, [this, position] { onPackTapped(position); });
        for (const std::string panel : kPanels) {
            const ByName term(node(panel + "/term"));
            // The tick has no variable of its own: exactly one of the two pictures is visible
            // after a tap, and `onPackTapped` reads the consent from the visibility of
            // `btn_select`.
            auto setTicked = [this, panel](bool ticked) {
                const ByName box(node(panel + "/term"));
                box.setVisible("btn_normal", !ticked);
                box.setVisible("btn_select", ticked);
            };
            term.onTap("btn_normal", [setTicked] { setTicked(true); });
            term.onTap("btn_select", [setTicked] { setTicked(false); });
            term.onTap("txt_link", [] { showNotice(LG::vipFreeTip::xufeiTitle, LG::vipFreeTip::xufeiTip); });
        }
    }
    static void showNotice(const char* title, const char* text) {
        DialogMg::showDialog(text, {.showType = DialogMg::notice, .title = title});
    }

    void startAnimations() {
        AM::nodeAction(node("Image_1"));
        AM::nodeAction(node("banner"), kSlideFromRight);
        auto turn = [](double degrees) { return Act::ease(Ease::sineInOut, Act::rotateTo(kRockSeconds, degrees)); };
        node("hammock")->run(Act::forever(Act::sequence({turn(kRockDegrees), turn(-kRockDegrees)})));
        for (int i : {0, 1}) {
            auto suitcase = node(kPanels[i]);
            suitcase->setScale(1, kClosedScale);
            // The first suitcase starts to open after 0.15 seconds and the second after 0.3, so
            // they open one after the other.
            suitcase->run(Act::sequence(
                {Act::wait((i + 1) * kCaseInterval), Act::ease(Ease::backOut, Act::scaleTo(kCaseOpenSeconds, 1, 1))}));
        }
        // Each string is both the name of the node and the name of the animation that plays in it,
        // so renaming one means renaming the other.
        for (const char* effect : {"tjtq", "xingxingdi", "caidai"})
            AM::addSpine(node(effect), "spine/vipFreeAd/tianjiangtequan", {.playName = effect});
        for (const PackButton& pack : kPackButtons)
            AM::addSpine(node(pack.button), "spine/vipFreeAd/tianjiangtequan", {.playName = "button_dingyue"});
        // Both month buttons pulse, because which of them is visible may change while the window
        // is open.
        for (Position month : {monthly, monthlyOnce}) {
            node(kPackButtons[month].button)
                ->run(Act::forever(
                    Act::sequence({Act::scaleTo(kPulseSeconds, kPulseScale), Act::scaleTo(kPulseSeconds, 1)})));
        }
    }

    // The phone gets the result, because it may have opened the window.
    void leave() {
        // `chargeStatus` is 1 after a paid purchase and 2 otherwise, also if the player bought
        // nothing.
        Machine::requestMsg("buyVipFinishCallback", {{"chargeStatus", int(outcome_)}}, {},
                            {.withAnimi = false, .withLog = false});
        close();
    }

    void help() {
        trackClick(helpTapped);
        if (shell().platform() == Platform::ios) Machine::requestMsg("vipTip", {}, {}, {.withAnimi = false});
        else if (PM.isChannel("huawei")) showNotice(LG::vipFreeTip::huaweiVipTitle, LG::vipFreeTip::huaweiVipTip);
        else DialogMg::showDialog(LG::vipAndroidTip);
    }

    // --- The time that is left

    void showVip() {
        // `Button_get` needs both conditions, so this runs when the VIP time changes and again
        // when the list arrives.
        setVisible("Button_get", PD::user.isVip && list_.exists());
        showTime();
    }

    void showTime() {
        using namespace LG::vipData;
        auto parent = node("Node_tipBg");
        const int64_t secondsLeft = PD::secondsUntil(PD::user.vipEndTime);
        // The text is built anew every second; without this the old ones would pile up beneath it.
        parent->removeChildren();
        auto richText =
            AM::addRichText(parent, {.width = kTipWidth, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
        auto write = [&](const std::string& words, Color color = kTextColor, double size = kTipSize) {
            richText->push({.color = color, .text = words, .size = size});
        };
        // A negative value stands for VIP time without an end, and zero for none. Both get a fixed
        // text without a countdown.
        if (secondsLeft <= 0) return write(secondsLeft < 0 ? loneVip : LG::vipNoSpecialAward);
        write(tequan);
        richText->push({.kind = RichText::Element::Kind::lineBreak});
        const std::string time = AM::timeLeft(secondsLeft);
        // Shrinks the font for long times to keep them on one line: a length of 7 would allow 35.7
        // and is capped at 32, a length of 10 gives 25.
        write(time, kRed, std::min(kTimeSize, kLineWidth / AM::utf8len(time, true)));
        richText->push({.kind = RichText::Element::Kind::lineBreak});
        write(LG::vipFreeTip::houguoqi);
    }

    // --- The packs

    void request() {
        if (PD::user.isVip) AM::askVipTime();  // a subscription may have been renewed
        Machine::requestMsg("privilege_goods", {}, ifValid(this, [this](const Reply& reply) {
                                if (!reply.ok()) return offerRetry();
                                // Has to come first, because the methods called below read `list_`
                                // and not the reply.
                                list_ = reply.data();
                                showGift();
                                // With a shorter list the remaining buttons get no price; entries
                                // beyond the fourth have no button and are ignored.
                                const size_t packs = std::min(list_["list"].size(), std::size(kPackButtons));
                                for (int position = 0; position < int(packs); ++position) showPrice(position);
                                showWeek(contentOf(list_["list"][weekly]));
                                showMonth(contentOf(list_["list"][monthly]));
                                setText("BitmapFontLabel_addTimes", "+" + list_["vip_video_times"].text("0"));
                                // Has to follow `showPrice`: it replaces the price of an active
                                // subscription with its status, and it centres a price according
                                // to whether the old price is visible.
                                placeButtons();
                            }));
    }

    // Until the prices have been loaded, a tap on a button loads them.
    void offerRetry() {
        // After a failed refresh the earlier prices stay, as the packs behind them can still be
        // bought.
        if (list_.exists()) return;
        for (const PackButton& pack : kPackButtons)
            ByName(node(pack.button)).setText("Text_cost", LG::vipData::askPrice);
    }

    void addItem(CheckedPtr<Node> parent, const Ref<Node>& sample, const AM::RewardItem& reward) {
        Ref<Node> cell = sample->clone();
        // The clone keeps the sample's place in the layout, so it is moved to the origin of its
        // new parent.
        cell->setPosition({});
        parent->addChild(cell);
        AM::showItem(cell, reward.id, reward.num, this);
    }

    void showGift() {
        auto row = node("gifts");
        row->removeChildren();
        // The daily gift stands at the top level of the reply, beside the packs and not inside one
        // of them.
        const std::vector<AM::RewardItem> gifts = AM::rewardItems(list_);
        for (size_t i = 0; i < std::min(gifts.size(), kMaxGifts); ++i) {
            addItem(row, giftSample_, gifts[i]);
            // `addItem` appends its cell, so the last child is the gift that was just added.
            Skeleton* light =
                AM::addSpine(row->children().back(), "spine/vipFreeAd/tianjiangtequan", {.playName = "button_fang"});
            if (!light) continue;
            light->setScale(kLightScale);
            light->setOrder(-1);  // behind the amounts
        }
        // The button depends on the list, which may have arrived only now.
        showVip();
        showClaimed();
    }
    // Only the value 1 means claimed; with other values the button stays enabled.
    bool hasUnclaimedGift() const { return list_["isGetReward"].integer() != 1; }
    void showClaimed() {
        node("Button_get")->setEnabled(hasUnclaimedGift());
        setText("Button_get", hasUnclaimedGift() ? LG::vipFreeTip::claim : LG::vipFreeTip::claimed);
    }

    void showWeek(const std::vector<AM::RewardItem>& rewards) {
        auto row = node("day7GiftBg");
        row->removeChildren();
        for (size_t i = 0; i < std::min(rewards.size(), kMaxItems); ++i) addItem(row, itemSample_, rewards[i]);
    }

    // A chest is shown in a place of its own, so its cell stays empty.
    void showMonth(const std::vector<AM::RewardItem>& rewards) {
        // Goes through all the places and not just the rewards, so that a shorter new list also
        // clears the old items. A reward keeps the place of its index: if the second is a chest,
        // the third still goes to `place_3`.
        for (size_t i = 0; i < kMaxItems; ++i) {
            auto place = node("day30GiftBg/place_" + std::to_string(i + 1));
            place->removeChildren();
            if (i < rewards.size() && !isChest(rewards[i]) && GD::items[rewards[i].id])
                addItem(place, itemSample_, rewards[i]);
        }
        // Only the first chest gets the preview; without one, the id 0 hides it.
        const auto chest = std::ranges::find_if(rewards, isChest);
        showChest(chest == rewards.end() ? 0 : chest->id);
    }

    void showChest(int64_t id) {
        for (const char* part : {"ChestItem", "ChestPreview"}) setVisible(part, id > 0);
        if (id <= 0) return;
        // This method runs again with each loaded list, and the check keeps the glow from being
        // added twice.
        if (node("glow")->children().empty())
            AM::addSpine(node("glow"), "spine/vipFreeAd/tianjiangtequan_baoxiangguang");
        // The preview opens only while the hall exists.
        onTap("ChestItem/btn", [id] {
            if (HallPanel::current()) Panels::open("SkinSelectedChestPanel", {{"chestId", id}, {"isShow", true}});
        });
        std::vector<const Item*> skins;
        // `id` has to be in the item table here. `isChest` has ensured that for the id that
        // `showMonth` passes. Contents other than the two kinds of skin are neither listed nor
        // counted.
        for (const AM::ItemCount& skin : AM::ParseItemByStr(GD::items[id]->pram)) {
            const Item* item = GD::items[skin.id];
            if (item->itemTpye == BD::SKIN_FIGHT || item->itemTpye == BD::SKIN_IN) skins.push_back(item);
        }
        // With five skins this reads 绝版皮肤5选1, one of five.
        setText("Text_3", LG::vipFreeTip::rareSkins + std::to_string(skins.size()) + LG::vipFreeTip::chooseOne);
        auto view = node<ScrollView>("ChestScrollView");
        // The content is at least as high as the view, so a short list starts at the top and can't
        // be dragged.
        const double height = std::max(view->height(), kSkinRow * double(skins.size()));
        view->removeChildren();
        view->setInnerSize({view->width(), height});
        view->setDraggable(height > view->height());
        // Heights count from the bottom, so the first skin gets the largest. Five skins in a view
        // lower than 315 make a height of 315, with the first row centred at 283.5 and the last at
        // 31.5.
        for (size_t i = 0; i < skins.size(); ++i) addSkin(view, *skins[i], height - (double(i) + 0.5) * kSkinRow);
    }

    void addSkin(CheckedPtr<Node> parent, const Item& item, double y) {
        const auto icon = AM::getItemIcon(item.id);
        // A skin without an icon leaves its row empty, because the others are placed by their
        // index.
        if (!icon) return;
        Ref<Node> row = skinSample_->clone();
        row->setPosition({parent->width() / 2, y});
        parent->addChild(row);
        const ByName view(row);
        view.setText("title", AM::plainName(item.itemName));
        view.setPicture("frame", icon->itemBg);
        AM::showItemIcon(view.node<Image>("icon"), *icon, kSkinIconScale);
        // Copies the id, so that the tap doesn't depend on the reference to the item.
        row->onClick([this, id = item.id] { AM::awardDetails(this, id); });
    }

    void showPrice(int position) {
        const Json& pack = list_["list"][position];
        const ByName button(node(kPackButtons[position].button));
        const double price = pack["price"].number(), oldPrice = pack["oriPrice"].number();
        button.setText("Text_cost",
                       pack["price"].text() +
                           (kPackButtons[position].isSubscription ? LG::vipData::moneyDingyue : LG::vipData::moneyBuy));
        button.setText("Text_yuanjia", AM::formatText(LG::yuanjia, {pack["oriPrice"]}));
        // The old price and the badge appear only if the pack really costs less now.
        for (const char* part : {"Text_yuanjia", "Image_4"}) button.setVisible(part, oldPrice > price);
        // Rounds to whole percent and writes tenths: 30 instead of 40 is 0.75, then 75, then 7.5折.
        // For prices from zero up, the condition also rules out a division by zero.
        if (oldPrice > price)
            button.setText("Text_zhekou",
                           Json(std::round(price / oldPrice * 100) / 10).text() + LG::vipFreeTip::discount);
    }

    // Runs at the opening, after each loaded list and after a sale, so it sets visibility, state
    // and width anew for both buttons of each pair.
    void placeButtons() {
        for (Position pair : {weekly, monthly}) {
            // The status is read from the subscription's entry, never from that of the single
            // purchase.
            const bool subscribed = list_["list"][pair]["subscribeStatus"].integer() == 1;
            const ButtonPair shown = hasChannelModes() ? buttonsFor(modeOf(pair), subscribed) : ButtonPair{true, false};
            auto subscription = node(kPackButtons[pair].button), once = node(kPackButtons[pair + kOnceOffset].button);
            subscription->setVisible(shown.subscription);
            once->setVisible(shown.once);
            subscription->setEnabled(!shown.disabled);
            if (subscribed) ByName(subscription).setText("Text_cost", LG::vipData::dingyue);
            // The month's buttons keep their full width of 212 even if both are visible.
            const bool narrow =
                pair == weekly && shown.subscription && shown.once;  // two buttons in the small suitcase
            double width = pair == monthly ? kMonthButtonWidth : kWeekButtonWidth;
            if (narrow) width = kNarrowWidth;
            for (auto button : {subscription, once}) {
                button->setSize({width, button->height()});
                // The content is laid out for the new width before single parts are moved by hand
                // below.
                Layouts::refresh(*button);
                const ByName view(button);
                // Without an old price beside it, the price moves to the middle of the button's
                // height.
                if (!view.node("Text_yuanjia")->visible()) view.node("Text_cost")->setY(button->height() / 2);
                if (narrow) useNarrowLayout(button, button == once ? LG::vipData::once : LG::vipData::renews);
            }
            // Only these subscriptions need the consent box, and it replaces the note of the
            // subscription's button. The single purchase loses its note only if it also stands in
            // the narrow pair.
            const bool terms = PM.isChannel("huawei") && shown.subscription;
            setVisible(kPanels[pair] + std::string("/term"), terms);
            ByName(subscription).setVisible("note", !terms);
            ByName(once).setVisible("note", !terms || !narrow);
        }
    }
    static void useNarrowLayout(Node* button, const char* note) {
        const ByName view(button);
        auto badge = view.node("Image_4");
        // Makes the badge a direct child of the button, so that the position below counts from the
        // button itself.
        badge->reparent(button);
        badge->setPosition(kNarrowBadgePosition);
        view.setText("note", note);
    }

    // --- Buying

    void onPackTapped(int position) {
        // A single purchase doesn't renew, so it needs neither the consent nor the check for an
        // active subscription.
        if (!kPackButtons[position].isSubscription) return buy(position);
        const Position pair = Position(position);
        trackClick(pair == weekly ? weekTapped : monthTapped);
        // Comes before the consent, so that a subscriber isn't asked to accept the terms first.
        if (hasChannelModes() && modeOf(pair) == kSubscribedMode) return TipMg::showTip(LG::vipData::alreadyDingyue);
        const bool agreed = node(kPanels[pair] + std::string("/term/btn_select"))->visible();
        if (PM.isChannel("huawei") && !agreed) return TipMg::showTip(LG::vipFreeTip::xufeiTip2);
        buy(position);
    }

    void buy(int position) {
        // Completes `offerRetry`: without a list the tap only loads the prices, and the player has
        // to tap again to buy.
        if (!list_.exists()) return request();
        const Json& packs = list_["list"];
        // The server may have sent fewer packs than there are buttons; such a tap does nothing.
        if (size_t(position) >= packs.size()) return;
        const bool subscribes = kPackButtons[position].isSubscription;
        Purchase goods = Purchase::of(packs[position]);
        goods.fromAdv = openType_ == afterAd;
        if (subscribes) {
            // WeChat sells no subscriptions, so the order also carries the id of the matching
            // single purchase: position 0 takes it from 2, and 1 from 3.
            goods.weChatProductId = Purchase::of(packs[position + kOnceOffset]).id;
            if (PM.isChannel("huawei")) goods.priceType = kSubscription;
        }
        auto onStep = [this](PMG::PayStep step, Purchase::PayType type) {
            // The latest result counts: a failure after an earlier payment sets the outcome back
            // to `notSold`.
            if (step == PMG::PayStep::paid) outcome_ = sold;
            soldAsSubscription_ = type != Purchase::weChat;
            if (step == PMG::PayStep::failed) outcome_ = notSold;
        };
        // The window may be gone when the purchase is credited, and `screen` is then null. The
        // callback therefore holds copies of the pack, the state of the gift and the reason, so
        // that the rewards and events still go out without the window.
        PMG::buy(this, goods,
                 [position, pack = packs[position], hadUnclaimedGift = hasUnclaimedGift(),
                  isReviving = openType_ == whileReviving](VipFreeAdPanel* screen) {
                     if (screen) screen->trackSale(position);
                     // The week's subscription asks for no rating. The week's single purchase
                     // counts as `recharge6`, both month packs as `recharge5`.
                     if (position != weekly)
                         AM::checkEvaluateSave(position == weeklyOnce ? PD::evaluateType::recharge6
                                                                      : PD::evaluateType::recharge5);
                     // Prefers the present state, because the gift may have been claimed while the
                     // payment was running; the copy serves only if the window is gone.
                     Events::dispatch(TM::UPDATE_VIP_GET_AWARD, screen ? screen->hasUnclaimedGift() : hadUnclaimedGift);
                     const bool hasChest = std::ranges::any_of(contentOf(pack), isChest);
                     AM::showCommonAward(pack, {.tipStr = hasChest ? LG::vipFreeTip::chestInMail : "",
                                                .chestsByMail = true,
                                                .hidden = !screen});
                     Events::dispatch(TM::UPDATE_RECEIVE_BOX_REWARD_ALL);
                     if (screen) screen->showSold(position);
                     if (isReviving) Events::dispatch("vipBought");
                     // Comes last, because `showSold` and the calls above still use the window
                     // that this closes.
                     if (isReviving && screen) screen->leave();
                 },
                 {.creditDelay = kPaidDelay, .isSubscription = true, .onStep = onStep, .onUncertain = AM::askVipTime});
    }

    void showSold(int position) {
        // A payment through WeChat bought the single pack, so the subscription must not be marked
        // as active. For a single purchase the mark changes nothing on the buttons, as
        // `placeButtons` reads only the first two entries.
        if (soldAsSubscription_) list_.ensure("list").item(position).set("subscribeStatus", 1);
        // True for positions 1 and 3, the month in both forms. A later purchase of a week doesn't
        // clear it.
        flyBox_ |= position % kOnceOffset == monthly;
        placeButtons();
        showTime();
    }

    // --- The daily gift

    void claim() {
        trackClick(claimTapped);
        // Captures nothing of the window, unlike `showReply`, so the reward can be stored and
        // shown independently of it.
        auto applyReply = [](const Reply& reply) {
            if (!reply.ok()) return;
            const Json& gift = reply.data();
            std::vector<RewardRow> rows = AM::setAwardData(gift, true);
            std::swap(rows[0], rows[1]);  // gold first, as in the window
            RewardMg::showReward(std::move(rows), {.frame = RewardMg::grid,
                                                   .callback = UpDressMg::storeAndShowLater(gift["dressInfo"])});
            // Reports that no unclaimed gift is left, the same event that a purchase sends with
            // the current state.
            Events::dispatch(TM::UPDATE_VIP_GET_AWARD, false);
        };
        auto showReply = [this](const Reply& reply) {
            if (!reply.ok()) {
                TipMg::showTip(reply.message());
                // Loads the list again after a refusal, so that the button follows the server's
                // state.
                return request();
            }
            // Records the claim in the local copy, which is enough for `showClaimed` to disable
            // the button without a new request.
            list_.set("isGetReward", 1);
            showClaimed();
        };
        Machine::claim(node("Button_get"), "vip_daily_reward", {}, {.apply = applyReply, .show = showReply});
    }

    const int openType_;
    // Taken once at the opening; the current status is in `PD::user.isVip`.
    const bool wasVip_ = PD::user.isVip;
    Outcome outcome_ = notSold;
    bool flyBox_ = false;             // the month's chest was bought, and the hall shows how it flies to the mail
    bool soldAsSubscription_ = true;  // true if the last purchase may be a subscription, which WeChat doesn't sell
    Json list_;                       // the reply with the gift and the packs; absent until loaded
    Ref<Node> giftSample_, itemSample_, skinSample_;
};

Panels::Entry entry("VipFreeAdPanel", [](const Json& para) { return make<VipFreeAdPanel>(para); });
}  // namespace
