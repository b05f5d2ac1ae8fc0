// Shows what a gift code contains, how long it is valid and how many are left, and claims the gift.

#include "engine/widgets/Scroll.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/Award.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ScrollGrid.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/parts/windows/SilentVisit.h"
#include "src/player/User.h"
#include "src/screens/exchangeCode/GiftCode.h"

namespace {
// Shows a gift from a preview that has already been fetched, and claims it on request. onEnter()
// lists the items once, and showState() chooses between the text with time and stock and the
// notices for a gift that can't be had. After a successful claim the window is removed; a reload
// fetches the gift again by its code and repeats showState(). The list of items and the decision
// about the ad stay as they were at the opening.
constexpr int kPage = 1616003;
constexpr double kItemStep = 150, kTextWidth = 600, kTextSize = 28;
constexpr int64_t kDay = 86400, kHour = 3600, kPlentyInStock = 100;
constexpr Color kTextColor{0x2A, 0x32, 0x57};
constexpr const char *kReceivedText = "你已领取过礼包码，不能重复领取", *kAmpleText = "充足";

std::string highlighted(const std::string& text) { return "<font color='#0DAE26' size='28'>" + text + "</font>"; }

class ExchangeCodePreview : public BaseGame {
public:
    explicit ExchangeCodePreview(const Json& para) : code_(para["exchangeCode"].text()), gift_(para["data"]) {}

    void onEnter() override {
        load("exchangeCode/exchangeCodePreview.csb");
        trackSilentVisit(this, node("Button_cancel"), kPage);
        AM::nodeAction(node("bg"));
        showItems();
        showState();
        // Decided once, so that the ad's icon, the preloading and the later claim agree. A VIP
        // claims without an ad.
        const bool mustWatchAd = gift_.needsAd && !PD::user.isVip;
        if (mustWatchAd) AM::preloadAd(TM::AD_DLYQMDH);
        setVisible("Image_ad", mustWatchAd);
        AM::sortChildren(node("Button_confirm"), {.gap = 10, .exceptNodes = {"Image_tipBg"}});
        if (mustWatchAd) AM::setNodeBubbling(node("Button_confirm"));
        onTap("Button_confirm", [this, mustWatchAd] { claim(mustWatchAd); });
    }

private:
    void showItems() {
        // The format is id,count with a bar between items: "1001,5|1002,1" gives two cells, with 5
        // and 1 pieces.
        const std::vector<std::string> items = AM::splitStr(gift_.props, "|");
        // An empty text is counted as no items explicitly, because splitting it may still give one
        // empty part.
        const int count = gift_.props.empty() ? 0 : int(items.size());
        fillRow(node<ScrollView>("scrollView"), node("cellNode").get(), count, kItemStep, [&](Node* cell, int index) {
            const std::vector<std::string> idAndCount = AM::splitStr(items[size_t(index)], ",");
            AM::showItem(ByName(cell).node("item"), Json(idAndCount.front()).integer(),
                         Json(idAndCount.back()).integer(), this);
        });
    }

    // The order matters: a gift already received is reported as such, even if it has also expired
    // or run out. Then come the valid gifts, and last the two notices.
    void showState() {
        constexpr int64_t kUnlimited = GiftCode::kUnlimited;
        const int64_t secondsLeft = PD::secondsUntil(gift_.expiresAt), remain = gift_.remain;
        // refreshGift() calls this method again, so whatever the previous state showed must be
        // hidden first.
        for (const char* tip : {"Node_enough", "tip_timeout", "tip_out_of_stock"}) setVisible(tip, false);
        if (gift_.received) {
            setVisible("Button_confirm", false);
            return showStateText(kReceivedText);
        }
        // Only a stock from 0 to 99 is shown as a number, so 42 reads 42. From 100 on, and for
        // negative values, the text says that there is plenty.
        const std::string stockText =
            highlighted(remain >= 0 && remain < kPlentyInStock ? std::to_string(remain) : kAmpleText);
        // Time and stock must both allow the claim, and each can be unlimited on its own.
        if ((secondsLeft > 0 || secondsLeft == kUnlimited) && (remain > 0 || remain == kUnlimited)) {
            if (secondsLeft == kUnlimited) return showStateText("当前库存：" + stockText);
            // Uses full days, or full hours on the last day: 200000 seconds give 2 days, and 7500
            // seconds give 2 hours.
            const std::string timeLeft = secondsLeft >= kDay ? std::to_string(secondsLeft / kDay) + "天"
                                                             : std::to_string(secondsLeft % kDay / kHour) + "小时";
            return showStateText("该礼包码在" + highlighted(timeLeft) + "后过期，当前库存：" + stockText);
        }
        // If the time is up and the stock is gone too, the player sees the notice about the time.
        setVisible(secondsLeft == 0 ? "tip_timeout" : "tip_out_of_stock", true);
    }

    // Removes the earlier text first, since a refresh would otherwise put the new one on top of
    // it.
    void showStateText(const std::string& text) {
        setVisible("Node_enough", true);
        node("Node_enough")->removeChildren();
        AM::addRichTextWithXml(node("Node_enough"), text, {.size = kTextSize, .color = kTextColor}, {},
                               {.width = kTextWidth, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
    }

    void claim(bool mustWatchAd) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, gift_.uniqueId.text());
        // The gift leaves through one of two callbacks: a success removes the window, while a
        // reload keeps it and updates its state.
        AM::claimAward(node("Button_confirm"), "wx_gift_bag", GiftCodes::claimParams(code_, gift_),
                       {.onSuccess = [this] { remove(); },
                        .reload = [this] { refreshGift(); },
                        .adPlacement = mustWatchAd ? TM::AD_DLYQMDH : ""});
    }

    // If this request fails, the old gift and its display simply stay, without a tip.
    void refreshGift() {
        GiftCodes::requestPreview(code_, ifValid(this, [this](const Reply& reply) {
                                      if (!reply.ok()) return;
                                      gift_ = GiftCode(reply.data());
                                      showState();
                                  }));
    }

    std::string code_;
    // Replaced as a whole by refreshGift(), so don't keep references to its fields across a
    // request.
    GiftCode gift_;
};

Panels::Entry entry("ExchangeCodePreview", [](const Json& para) { return make<ExchangeCodePreview>(para); });
}  // namespace
