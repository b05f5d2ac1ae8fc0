// Days without adverts: 7 or 30, each as a subscription, as a single purchase, or both; and the gift that every such
// day brings. The server says which of them a channel may sell.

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
constexpr int kPage = 1600001, kNotVip = 1600002, kVip = 1600003, kFromAd = 1600005, kFromRevive = 1600006;
enum OpenReason { byPlayer = 1, afterAd, whileReviving };
enum Outcome { sold = 1, notSold };  // what the phone is told in the end
enum ClickCode { weekTapped = 1, monthTapped, claimTapped, helpTapped };
constexpr int kSubscription = 2;    // the kind of price, by the store's own rules
constexpr int kSubscribedMode = 2;  // of a pair: the player has the one that renews itself

constexpr double kPaidDelay = 0.5, kPulseSeconds = 0.5, kPulseScale = 1.1, kRockDegrees = 2, kRockSeconds = 1.8,
                 kLightScale = 1.3;
constexpr int kFromRight = 5;
constexpr double kShut = 0.5, kCaseInterval = 0.15, kClackSeconds = 0.4;  // the height of a closed suitcase; seconds
constexpr size_t kGifts = 4, kGoods = 3;
constexpr double kWeekWidth = 272, kNarrow = 132, kMonthWidth = 212;              // of the buttons
constexpr Vec2 kCorner{104, 90};                                                  // of a narrow one
constexpr double kTipWidth = 140, kTipSize = 24, kTimeSize = 32, kOneLine = 250;  // the last: size by letters
constexpr double kSkinRow = 63, kSkinIconScale = 0.7;
constexpr Color kTextColor{58, 62, 123}, kRed{255, 64, 73};

// The four packs, as the server lists them: those that renew themselves, then the same to be bought once.
enum Position { weekly, monthly, weeklyOnce, monthlyOnce };
constexpr int kOnceOffset = 2;  // from one to the other
struct PackButton {
    const char* button;
    bool isSubscription;
};
constexpr PackButton kPackButtons[] = {
    {"Button_buy7Day", true}, {"Button_buy30Day", true}, {"Button_buy7Day_add", false}, {"Button_buy30Day_add", false}};
constexpr const char* kPanels[] = {"Image_day_1", "Image_day_2"};

// Which of a pair's two buttons stand there. `subscribed`: to the one that renews itself.
struct ButtonPair {
    bool subscription, once, disabled = false;  // dead: the subscription, which the player has
};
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
bool hasChannelModes() {
    return shell().platform() == Platform::ios || PM.isChannel("huawei") || PM.isChannel("androidbase");
}
int modeOf(Position pair) { return pair == weekly ? PD::user.vipPanelBuyWeekType : PD::user.vipPanelBuyMonthType; }

bool isVipTime(int64_t item) {
    return item == TM::ID_VIP_DAY || item == TM::ID_VIP_WEEK || item == TM::ID_VIP_MONTH || item == TM::ID_VIP_FOREVER;
}
std::vector<AM::RewardItem> contentOf(const Json& pack) {
    std::vector<AM::RewardItem> goods = AM::rewardItems(pack);
    std::erase_if(goods, [](const AM::RewardItem& one) { return isVipTime(one.id); });
    return goods;
}
bool isChest(const AM::RewardItem& goods) {
    const Item* item = GD::items[goods.id];
    return item && item->itemTpye == BD::SELF_SELECTED_BOX;
}

class VipFreeAdPanel : public BaseGame {
public:
    explicit VipFreeAdPanel(const Json& para) : openType_(int(para["openType"].integer(byPlayer))) {}

    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        track(GPD::TYPE_SHOW);
        AM::saveLocalData("enter_vip_" + PD::user.accid, PD::gameTime().day);
        if (!wasVip_) Events::dispatch(TM::UPDATE_VIP_ENTER, false);
        using Lock = PD::funcLockStateEnums;
        if (PD::getFuncState(PD::funcEnums::ActVip) < Lock::End) PD::setFuncState(PD::funcEnums::ActVip, Lock::End);
        load("vipFreeAd/vipFreeAd.csb");
        gift_ = node("giftEveryDayBase")->detach();
        goods_ = node("giftDayBase")->detach();
        skin_ = node("chestPreviewItem")->detach();
        bindButtons();
        animate();
        listen(TM::UPDATE_VIP_TIME_OVER, [this] { showVip(); });
        every(1, [this](double) { showTime(); });
        setVisible("Button_get", false);
        showTime();
        showChest(0);
        placeButtons();
        onOutdated([this] { request(); });
        request();
    }

private:
    // --- What analytics hear: whether a VIP looked, and who came here from an advert or a revival

    void track(const std::string& action, const std::string& what = {}) const {
        Machine::trackPage(wasVip_ ? kVip : kNotVip, action, what);
        trackOrigin(action, what);
    }
    void trackOrigin(const std::string& action, const std::string& what = {}) const {
        if (wasVip_) return;
        if (openType_ == afterAd) Machine::trackPage(kFromAd, action, what);
        if (openType_ == whileReviving) Machine::trackPage(kFromRevive, action, what);
    }
    void trackClick(ClickCode what) const {
        const std::string number = std::to_string(what);
        if (what != helpTapped) Machine::trackPage(kPage, GPD::TYPE_CLICK, number);
        track(GPD::TYPE_CLICK, number);
    }
    void trackSale(int position) const {
        const int pack = position % 2 + 1;  // 7 days, 30 days
        const std::string usual = std::to_string(pack * 10 + 1), fromAd = std::to_string(pack * 100 + 1);
        if (kPackButtons[position].isSubscription && openType_ != whileReviving)
            Machine::trackPage(wasVip_ ? kVip : kNotVip, GPD::TYPE_CLICK, openType_ == afterAd ? fromAd : usual);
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
            auto tick = [this, panel](bool on) {
                const ByName box(node(panel + "/term"));
                box.setVisible("btn_normal", !on);
                box.setVisible("btn_select", on);
            };
            term.onTap("btn_normal", [tick] { tick(true); });
            term.onTap("btn_select", [tick] { tick(false); });
            term.onTap("txt_link", [] { notice(LG::vipFreeTip::xufeiTitle, LG::vipFreeTip::xufeiTip); });
        }
    }
    static void notice(const char* title, const char* text) {
        DialogMg::showDialog(text, {.showType = DialogMg::notice, .title = title});
    }

    void animate() {
        AM::nodeAction(node("Image_1"));
        AM::nodeAction(node("banner"), kFromRight);
        auto turn = [](double degrees) { return Act::ease(Ease::sineInOut, Act::rotateTo(kRockSeconds, degrees)); };
        node("hammock")->run(Act::forever(Act::sequence({turn(kRockDegrees), turn(-kRockDegrees)})));
        for (int i : {0, 1}) {
            auto suitcase = node(kPanels[i]);
            suitcase->setScale(1, kShut);
            suitcase->run(Act::sequence(
                {Act::wait((i + 1) * kCaseInterval), Act::ease(Ease::backOut, Act::scaleTo(kClackSeconds, 1, 1))}));
        }
        for (const char* effect : {"tjtq", "xingxingdi", "caidai"})
            AM::addSpine(node(effect), "spine/vipFreeAd/tianjiangtequan", {.playName = effect});
        for (const PackButton& place : kPackButtons)
            AM::addSpine(node(place.button), "spine/vipFreeAd/tianjiangtequan", {.playName = "button_dingyue"});
        for (Position month : {monthly, monthlyOnce}) {
            node(kPackButtons[month].button)
                ->run(Act::forever(
                    Act::sequence({Act::scaleTo(kPulseSeconds, kPulseScale), Act::scaleTo(kPulseSeconds, 1)})));
        }
    }

    // Told to the phone, which may have opened it.
    void leave() {
        Machine::requestMsg("buyVipFinishCallback", {{"chargeStatus", int(outcome_)}}, {},
                            {.withAnimi = false, .withLog = false});
        close();
    }

    void help() {
        trackClick(helpTapped);
        if (shell().platform() == Platform::ios) Machine::requestMsg("vipTip", {}, {}, {.withAnimi = false});
        else if (PM.isChannel("huawei")) notice(LG::vipFreeTip::huaweiVipTitle, LG::vipFreeTip::huaweiVipTip);
        else DialogMg::showDialog(LG::vipAndroidTip);
    }

    // --- The time that is left

    void showVip() {
        setVisible("Button_get", PD::user.isVip && list_.exists());
        showTime();
    }

    void showTime() {
        using namespace LG::vipData;
        auto place = node("Node_tipBg");
        const int64_t left = PD::secondsUntil(PD::user.vipEndTime);
        place->removeChildren();
        auto text = AM::addRichText(place, {.width = kTipWidth, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
        auto write = [&](const std::string& words, Color ink = kTextColor, double size = kTipSize) {
            text->push({.color = ink, .text = words, .size = size});
        };
        if (left <= 0) return write(left < 0 ? loneVip : LG::vipNoSpecialAward);
        write(tequan);
        text->push({.kind = RichText::Element::Kind::lineBreak});
        const std::string time = AM::timeLeft(left);
        write(time, kRed, std::min(kTimeSize, kOneLine / AM::utf8len(time, true)));
        text->push({.kind = RichText::Element::Kind::lineBreak});
        write(LG::vipFreeTip::houguoqi);
    }

    // --- The packs

    void request() {
        if (PD::user.isVip) AM::askVipTime();  // what renews itself may have been paid again
        Machine::requestMsg("privilege_goods", {}, ifValid(this, [this](const Reply& reply) {
                                if (!reply.ok()) return offerRetry();
                                list_ = reply.data();
                                showGift();
                                const size_t packs = std::min(list_["list"].size(), std::size(kPackButtons));
                                for (int position = 0; position < int(packs); ++position) showPrice(position);
                                showWeek(contentOf(list_["list"][weekly]));
                                showMonth(contentOf(list_["list"][monthly]));
                                setText("BitmapFontLabel_addTimes", "+" + list_["vip_video_times"].text("0"));
                                placeButtons();
                            }));
    }

    // Without prices the buttons ask for them again.
    void offerRetry() {
        if (list_.exists()) return;
        for (const PackButton& place : kPackButtons)
            ByName(node(place.button)).setText("Text_cost", LG::vipData::askPrice);
    }

    void addItem(Node* place, const Ref<Node>& sample, const AM::RewardItem& goods) {
        Ref<Node> cell = sample->clone();
        cell->setPosition({});
        place->addChild(cell);
        AM::showItem(cell, goods.id, goods.num, this);
    }

    void showGift() {
        auto row = node("gifts");
        row->removeChildren();
        const std::vector<AM::RewardItem> gifts = AM::rewardItems(list_);
        for (size_t i = 0; i < std::min(gifts.size(), kGifts); ++i) {
            addItem(row, gift_, gifts[i]);
            Skeleton* light =
                AM::addSpine(row->children().back(), "spine/vipFreeAd/tianjiangtequan", {.playName = "button_fang"});
            if (!light) continue;
            light->setScale(kLightScale);
            light->setOrder(-1);  // the amounts stay readable
        }
        showVip();
        showClaimed();
    }
    bool hasUnclaimedGift() const { return list_["isGetReward"].integer() != 1; }
    void showClaimed() {
        node("Button_get")->setEnabled(hasUnclaimedGift());
        setText("Button_get", hasUnclaimedGift() ? LG::vipFreeTip::claim : LG::vipFreeTip::claimed);
    }

    void showWeek(const std::vector<AM::RewardItem>& goods) {
        auto row = node("day7GiftBg");
        row->removeChildren();
        for (size_t i = 0; i < std::min(goods.size(), kGoods); ++i) addItem(row, goods_, goods[i]);
    }

    // A chest has a place of its own, and leaves its cell empty.
    void showMonth(const std::vector<AM::RewardItem>& goods) {
        for (size_t i = 0; i < kGoods; ++i) {
            auto place = node("day30GiftBg/place_" + std::to_string(i + 1));
            place->removeChildren();
            if (i < goods.size() && !isChest(goods[i]) && GD::items[goods[i].id]) addItem(place, goods_, goods[i]);
        }
        const auto chest = std::ranges::find_if(goods, isChest);
        showChest(chest == goods.end() ? 0 : chest->id);
    }

    void showChest(int64_t id) {
        for (const char* part : {"ChestItem", "ChestPreview"}) setVisible(part, id > 0);
        if (id <= 0) return;
        if (node("glow")->children().empty())
            AM::addSpine(node("glow"), "spine/vipFreeAd/tianjiangtequan_baoxiangguang");
        onTap("ChestItem/btn", [id] {
            if (HallPanel::current()) Panels::open("SkinSelectedChestPanel", {{"chestId", id}, {"isShow", true}});
        });
        std::vector<const Item*> skins;
        for (const AM::ItemCount& one : AM::ParseItemByStr(GD::items[id]->pram)) {
            const Item* item = GD::items[one.id];
            if (item->itemTpye == BD::SKIN_FIGHT || item->itemTpye == BD::SKIN_IN) skins.push_back(item);
        }
        setText("Text_3", LG::vipFreeTip::rareSkins + std::to_string(skins.size()) + LG::vipFreeTip::chooseOne);
        auto view = node<ScrollView>("ChestScrollView");
        const double height = std::max(view->height(), kSkinRow * double(skins.size()));
        view->removeChildren();
        view->setInnerSize({view->width(), height});
        view->setDraggable(height > view->height());
        for (size_t i = 0; i < skins.size(); ++i) addSkin(view, *skins[i], height - (double(i) + 0.5) * kSkinRow);
    }

    void addSkin(Node* view, const Item& item, double y) {
        const auto icon = AM::getItemIcon(item.id);
        if (!icon) return;
        Ref<Node> row = skin_->clone();
        row->setPosition({view->width() / 2, y});
        view->addChild(row);
        const ByName in(row);
        in.setText("title", AM::plainName(item.itemName));
        in.setPicture("frame", icon->itemBg);
        AM::showItemIcon(in.node<Image>("icon"), *icon, kSkinIconScale);
        row->onClick([this, id = item.id] { AM::awardDetails(this, id); });
    }

    void showPrice(int position) {
        const Json& pack = list_["list"][position];
        const ByName button(node(kPackButtons[position].button));
        const double price = pack["price"].number(), before = pack["oriPrice"].number();
        button.setText("Text_cost",
                       pack["price"].text() +
                           (kPackButtons[position].isSubscription ? LG::vipData::moneyDingyue : LG::vipData::moneyBuy));
        button.setText("Text_yuanjia", AM::formatText(LG::yuanjia, {pack["oriPrice"]}));
        for (const char* part : {"Text_yuanjia", "Image_4"}) button.setVisible(part, before > price);
        if (before > price)
            button.setText("Text_zhekou",
                           Json(std::round(price / before * 100) / 10).text() + LG::vipFreeTip::discount);
    }

    void placeButtons() {
        for (Position pair : {weekly, monthly}) {
            const bool subscribed = list_["list"][pair]["subscribeStatus"].integer() == 1;
            const ButtonPair shown = hasChannelModes() ? buttonsFor(modeOf(pair), subscribed) : ButtonPair{true, false};
            auto subscription = node(kPackButtons[pair].button), once = node(kPackButtons[pair + kOnceOffset].button);
            subscription->setVisible(shown.subscription);
            once->setVisible(shown.once);
            subscription->setEnabled(!shown.disabled);
            if (subscribed) ByName(subscription).setText("Text_cost", LG::vipData::dingyue);
            const bool narrow = pair == weekly && shown.subscription && shown.once;  // two in the small suitcase
            for (auto button : {subscription, once}) {
                button->setSize({pair == monthly ? kMonthWidth : narrow ? kNarrow : kWeekWidth, button->height()});
                Layouts::refresh(*button);
                const ByName in(button);
                if (!in.node("Text_yuanjia")->visible()) in.node("Text_cost")->setY(button->height() / 2);
                if (narrow) squeeze(button, button == once ? LG::vipData::once : LG::vipData::renews);
            }
            const bool terms = PM.isChannel("huawei") && shown.subscription;
            setVisible(kPanels[pair] + std::string("/term"), terms);
            ByName(subscription).setVisible("note", !terms);
            ByName(once).setVisible("note", !terms || !narrow);
        }
    }
    static void squeeze(Node* button, const char* note) {
        const ByName in(button);
        auto badge = in.node("Image_4");
        badge->reparent(button);
        badge->setPosition(kCorner);
        in.setText("note", note);
    }

    // --- Buying

    void onPackTapped(int position) {
        if (!kPackButtons[position].isSubscription) return buy(position);
        const Position pair = Position(position);
        trackClick(pair == weekly ? weekTapped : monthTapped);
        if (hasChannelModes() && modeOf(pair) == kSubscribedMode) return TipMg::showTip(LG::vipData::alreadyDingyue);
        const bool agreed = node(kPanels[pair] + std::string("/term/btn_select"))->visible();
        if (PM.isChannel("huawei") && !agreed) return TipMg::showTip(LG::vipFreeTip::xufeiTip2);
        buy(position);
    }

    void buy(int position) {
        if (!list_.exists()) return request();
        const Json& packs = list_["list"];
        if (size_t(position) >= packs.size()) return;
        const bool subscribes = kPackButtons[position].isSubscription;
        Purchase goods = Purchase::of(packs[position]);
        goods.fromAdv = openType_ == afterAd;
        if (subscribes) {
            goods.weChatProductId = Purchase::of(packs[position + kOnceOffset]).id;
            if (PM.isChannel("huawei")) goods.priceType = kSubscription;
        }
        auto told = [this](PMG::PayStep step, Purchase::PayType type) {
            if (step == PMG::PayStep::paid) outcome_ = sold;
            soldAsSubscription_ = type != Purchase::weChat;
            if (step == PMG::PayStep::failed) outcome_ = notSold;
        };
        PMG::buy(this, goods,
                 [position, pack = packs[position], waits = hasUnclaimedGift(),
                  revives = openType_ == whileReviving](VipFreeAdPanel* here) {
                     if (here) here->trackSale(position);
                     if (position != weekly)
                         AM::checkEvaluateSave(position == weeklyOnce ? PD::evaluateType::recharge6
                                                                      : PD::evaluateType::recharge5);
                     Events::dispatch(TM::UPDATE_VIP_GET_AWARD, here ? here->hasUnclaimedGift() : waits);
                     const bool chest = std::ranges::any_of(contentOf(pack), isChest);
                     AM::showCommonAward(
                         pack,
                         {.tipStr = chest ? LG::vipFreeTip::chestInMail : "", .chestsByMail = true, .hidden = !here});
                     Events::dispatch(TM::UPDATE_RECEIVE_BOX_REWARD_ALL);
                     if (here) here->showSold(position);
                     if (revives) Events::dispatch("vipBought");
                     if (revives && here) here->leave();
                 },
                 {.creditDelay = kPaidDelay, .isSubscription = true, .onStep = told, .onUncertain = AM::askVipTime});
    }

    void showSold(int position) {
        if (soldAsSubscription_) list_.ensure("list").item(position).set("subscribeStatus", 1);
        flyBox_ |= position % kOnceOffset == monthly;
        placeButtons();
        showTime();
    }

    // --- The day's gift

    void claim() {
        trackClick(claimTapped);
        auto book = [](const Reply& reply) {
            if (!reply.ok()) return;
            const Json& gift = reply.data();
            std::vector<RewardRow> rows = AM::setAwardData(gift, true);
            std::swap(rows[0], rows[1]);  // gold first, as on the towel
            RewardMg::showReward(std::move(rows), {.frame = RewardMg::grid,
                                                   .callback = UpDressMg::storeAndShowLater(gift["dressInfo"])});
            Events::dispatch(TM::UPDATE_VIP_GET_AWARD, false);
        };
        auto show = [this](const Reply& reply) {
            if (!reply.ok()) {
                TipMg::showTip(reply.message());
                return request();
            }
            list_.set("isGetReward", 1);
            showClaimed();
        };
        Machine::claim(node("Button_get"), "vip_daily_reward", {}, {.apply = book, .show = show});
    }

    const int openType_;
    const bool wasVip_ = PD::user.isVip;
    Outcome outcome_ = notSold;
    bool flyBox_ = false;             // a chest is on its way to the mail
    bool soldAsSubscription_ = true;  // what was sold last; WeChat knows no subscriptions
    Json list_;                       // as loaded; absent until then
    Ref<Node> gift_, goods_, skin_;
};

Panels::Entry entry("VipFreeAdPanel", [](const Json& para) { return make<VipFreeAdPanel>(para); });
}  // namespace
