// The page of a streamer's gift code: the streamer, the items, and a prize that no other code has. If the code can't be
// claimed now, the page tells the reason.

#include <algorithm>

#include "engine/text/BitmapText.h"
#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/features/rewards/Award.h"
#include "src/features/storeRating/Evaluate.h"
#include "src/features/storeRating/Rating.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ScrollGrid.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Phone.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/exchangeCode/GiftCode.h"

namespace {
constexpr int kPage = 1616004, kAlreadyClaimedCode = -4001;
constexpr int64_t kDay = 86400, kHour = 3600, kMinute = 60, kDayMinutes = 1440;
constexpr double kCodeWidth = 300, kCodeSize = 30, kCodeLower = -25, kCopyBeside = 10, kItemGap = 10,
                 kStageItemScale = 1.5;
constexpr int kTitles = 5;  // the last title says that the code has expired
constexpr Color kCodeColor{255, 127, 2};

// Adding `unit - 1` makes any remainder count as a whole unit: 61 seconds in minutes give (61 +
// 59) / 60 = 2, and 60 seconds give 1. The amount must not be negative.
int64_t divideRoundingUp(int64_t amount, int64_t unit) { return (amount + unit - 1) / unit; }

// Uses the largest unit that fits and rounds up, so the text never names a shorter wait than the
// real one. 86400 seconds give 1 day, 3601 seconds give 2 hours, and 59 seconds stay seconds.
std::string cooldownText(int64_t seconds) {
    std::string time = std::to_string(seconds) + "秒";
    if (seconds >= kDay) time = std::to_string(divideRoundingUp(seconds, kDay)) + "天";
    else if (seconds >= kHour) time = std::to_string(divideRoundingUp(seconds, kHour)) + "小时";
    else if (seconds >= kMinute) time = std::to_string(divideRoundingUp(seconds, kMinute)) + "分钟";
    return "因您之前已兑换的礼包码使得账号处在冷却期，" + time + "后才可兑换本页礼包码";
}

class NewLiveGiftPanel : public BaseGame {
public:
    // `gift_` is built from `record_`, not from `para`, so `record_` must stay declared before
    // `gift_`.
    explicit NewLiveGiftPanel(const Json& para)
        : code_(para["exchangeCode"].text()), record_(para["data"]), gift_(record_) {}

    void onEnter() override {
        // Uses the same placement as `claim`, so that the ad can be loading while the player still
        // reads the page.
        AM::preloadAd(TM::AD_ZBYQMDH);
        onForeground([this](int64_t) {
            if (PD::evaluate_from_code) Panels::open("EvaluateSaveSurprisesGiftTips", {}, this);
        });
        load("LiveGift/newLiveGift.csb");
        trackVisit(kPage, "Button_close");
        AM::nodeAction(node("bg"));
        showStreamer();
        // Must come before `showState`, which moves the text that is created here.
        showCode();
        showButton();
        showExclusive();
        showItems();
        showState();
        // The state depends on the clock, so it is worked out anew each second. This also brings
        // the results of `refresh` to the screen, since `refresh` only changes the fields and
        // draws nothing.
        every(1, [this](double) { showState(); });
    }

private:
    // For these two platforms the page shows a fixed official name instead of the streamer and his
    // id, hides the copy button and the stock, and names another sender in the reasons.
    bool isOfficial() const { return record_["platform"].integer() == 4 || record_["platform"].integer() == 5; }
    std::string streamer() const { return record_["anchorName"].text(); }

    void showStreamer() {
        const std::string id = record_["anchorCode"].text();
        setVisible("liveNode", !id.empty());
        setText("liveNode/liveName", isOfficial() ? "" : "[主播]" + streamer());
        setText("liveNode/liveId", isOfficial() ? "【Morvane官方】" : "[ID]" + id);
        auto copy = node("liveNode/btn_copy"), label = node("liveNode/liveId");
        // The name is empty for an official code, so the second label moves to the place where the
        // name would start.
        if (isOfficial()) label->setX(node("liveNode/liveName")->x());
        copy->setVisible(!isOfficial());
        // Needs the label's final text and position, so it comes after both are set. The button
        // then stands 10 to the right of the text, however long the id is.
        copy->setX(label->x() + label->width() + kCopyBeside);
        onTap("liveNode/btn_copy", [id] { AM::copyToClipBoard(id); });
    }

    void showCode() {
        // Clears the layout's own text, because the node now serves only as the parent of the rich
        // text.
        setText("giftNode/giftId", "");
        codeText_ = AM::addRichText(node("giftNode/giftId"),
                                    {.width = kCodeWidth, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
        if (!codeText_) return;
        codeText_->setOnPaper();
        codeText_->push({.color = kCodeColor, .text = "礼包码  " + code_, .size = kCodeSize});
    }

    void showButton() {
        // A gift that needs an ad shows either the ad mark or the VIP mark, never both. A gift
        // without one shows the plain face for everybody.
        const bool ad = gift_.needsAd, vip = PD::user.isVip;
        setVisible("Button_double/plain", !ad);
        setVisible("Button_double/forAd", ad);
        setVisible("Button_double/ad", ad && !vip);
        setVisible("Button_double/vip", ad && vip);
        AM::setNodeBubbling(node("Button_double"));
        onTap("Button_double", [this] { claim(); });
    }

    // --- The items

    // Shows the first prize in its own cell, and the first skin among the prizes as a snake.
    void showExclusive() {
        setText("zxTxt", "");
        const std::vector<AM::ItemCount> prizes = AM::ParseItemByStr2(record_["advancedprops"].text());
        // The loop stops at the first skin, wherever it stands in the list. With an ordinary item
        // first and a skin second, the snake and `zxTxt` show the second prize while the cell
        // below shows the first.
        for (const AM::ItemCount& prize : prizes) {
            const auto skin = AM::GetSkinById(prize.id);
            if (!skin) continue;
            AM::showSnake(
                {.parent = node("skin"), .skinID = skin->skinId, .pos = {0, 10}, .scale = 1.6, .swingStateLoop = true});
            setText("zxTxt", AM::plainName(GD::items[prize.id]->itemName));
            break;
        }
        setVisible("gift", prizes.empty());
        setVisible("only", !prizes.empty());
        if (prizes.empty()) return;
        // Kept for `claim`, which passes it on when the reward popup closes. It stays 0 if there
        // is no exclusive prize, and `claim` then passes an empty value.
        exclusiveItem_ = prizes.front().id;
        auto slot = node("Item_Zx");
        slot->setVisible(true);
        fill(slot, prizes.front(), false);
        // The loop above adds the snake under this node, so an empty node means that no skin was
        // found. The test must therefore stay after the loop.
        if (node("skin")->children().empty()) {  // without a skin, the prize takes its place
            slot->setPosition(node("skin")->position());
            slot->setScale(kStageItemScale);
        }
        if (Skeleton* light = AM::addSpine(slot.get(), "spine/liveGift/jiemian_zhunxiangdali")) light->setOrder(-1);
    }

    void showItems() {
        const std::vector<AM::ItemCount> goods = AM::ParseItemByStr2(gift_.props);
        auto sample = node("Item_Base");
        fillRow(node<ScrollView>("ListView_1"), sample.get(), int(goods.size()), sample->width() + kItemGap,
                [&](Node* cell, int index) { fill(cell, goods[size_t(index)], true); });
    }

    // Fills one cell, for the exclusive prize and for the row alike. With `framed` false the cell
    // keeps the background of its layout. An id without an icon gets only its count, and no tap
    // handler.
    void fill(CheckedPtr<Node> cell, const AM::ItemCount& goods, bool framed) {
        const ByName view(cell);
        if (const auto icon = AM::getItemIcon(goods.id)) {
            if (framed) view.setPicture("Image_bg", icon->itemBg);
            AM::showItemIcon(view.node<Image>("Image_icon"), *icon);
            const auto skin = AM::GetSkinById(goods.id);
            // The skin's time is in minutes, and 0 hides the label, as for goods that aren't
            // skins. From 1440 minutes on it is told in days, rounded up: 1500 minutes give 2
            // days, and 90 minutes give 2 hours.
            const int64_t minutes = skin ? skin->validtime : 0;
            view.setVisible("time", minutes > 0);
            view.setText("time/timeTxt", minutes >= kDayMinutes
                                             ? std::to_string(divideRoundingUp(minutes, kDayMinutes)) + "天"
                                             : std::to_string(divideRoundingUp(minutes, kMinute)) + "小时");
            // The id is copied because `goods` is a reference that may be gone by the time of the
            // tap.
            cell->onClick([this, id = goods.id] {
                AM::playSound(TM::CLICK_BUT);
                AM::awardDetails(this, id);
            });
        }
        view.setText("count", "x" + std::to_string(goods.num));
    }

    // --- Whether it can be claimed now

    void showState() {
        const std::string sender = isOfficial() ? "官方" : "主播";
        const int64_t waitSeconds = PD::secondsUntil(gift_.nextClaimAt);
        const bool hasExpired = PD::secondsUntil(gift_.expiresAt) == 0, isUsedUp = gift_.remain == 0,
                   isCoolingDown = waitSeconds > 0;
        // Hides all five titles except the last one, which shows only for an expired code.
        for (int i = 1; i <= kTitles; ++i)
            setVisible("giftNode/giftTimeTitle" + std::to_string(i), hasExpired && i == kTitles);
        setVisible("giftNode/giftTime", false);
        if (codeText_) codeText_->setY(hasExpired ? 0 : kCodeLower);

        std::string reason;
        // The order is the priority: a code that is both expired and used up is reported as
        // expired. A waiting time is told only if nothing worse applies and `hideCd_` is off.
        if (hasExpired) reason = "该礼包码已失效！\n请联系" + sender + "以获得更多奖励！";
        else if (isUsedUp)
            reason = "当前" + record_["allremain"].text("0") + "个礼包码已全部领完，\n请联系" + sender +
                     "以获得更多的奖励！";
        else if (isCoolingDown && !hideCd_) reason = cooldownText(waitSeconds);
        const bool ready = !hasExpired && !isUsedUp && !isCoolingDown;
        setVisible("Button_double", ready);
        setVisible("img_State", !reason.empty());
        // Reached only while cooling down with `hideCd_` set, because the other obstacles give a
        // reason. So exactly one of the button, the reason and this mark is visible.
        setVisible("claimed", reason.empty() && !ready);
        setText("img_State/giftState", reason);
        // A negative `remain` doesn't count as used up above, and it shows no number here either.
        setText("giftNum",
                ready && !isOfficial() && gift_.remain > 0 ? "当前礼包码库存 " + std::to_string(gift_.remain) : "");
    }

    // --- The claim

    void claim() {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, streamer());
        // Holds a copy of the name and doesn't touch the page, unlike the callbacks below.
        auto onGranted = [name = streamer()](const Json&) {
            Machine::trackPage(kPage, GPD::TYPE_CLICK, name + "[成功]");
            Events::dispatch(TM::UPDATE_THEMELIST, "");
            Events::dispatch(TM::UPDATE_NICHANGLIST, "");
        };
        auto onPopupClosed = [this] {
            AM::checkEvaluateSave(PD::evaluateType::code, exclusiveItem_ ? Json(exclusiveItem_) : Json(), this);
        };
        // The reward flow reports back through these callbacks: `onClaimed` marks the gift as
        // taken, and `refresh` asks the server again. An empty placement means that no ad is
        // needed.
        AM::claimAward(node("Button_double"), "wx_gift_bag", GiftCodes::claimParams(code_, gift_),
                       {.onGranted = onGranted,
                        .onSuccess = [this] { onClaimed(); },
                        .reload = [this] { refresh(); },
                        .onPopupClosed = onPopupClosed,
                        .adPlacement = gift_.needsAd ? TM::AD_ZBYQMDH : ""});
    }

    // Shows the claimed mark without waiting for the server: a wait of one day removes the button,
    // and `hideCd_` keeps the waiting time from being told as the reason. The answer to `refresh`
    // then replaces both values.
    void onClaimed() {
        gift_.nextClaimAt = PD::deadlineIn(kDay);
        hideCd_ = true;
        refresh();
    }

    // Asks for the code's current data. The reply is ignored if the page has been closed
    // meanwhile.
    void refresh() {
        GiftCodes::requestPreview(code_, ifValid(this, [this](const Reply& reply) {
                                      // Without an answer, the page stays as it is. The player can then try again.
                                      if (reply.unanswered()) return TipMg::showTip(reply.message());
                                      // Any answer overrides what `onClaimed` assumed. The flag is
                                      // set again below only if the server says that the gift was
                                      // already claimed.
                                      hideCd_ = false;
                                      if (reply.ok()) {
                                          record_ = reply.data();
                                          gift_ = GiftCode(record_);
                                          return;
                                      }
                                      // A refused code can't be claimed now, so a wait of one day
                                      // takes the button away. For code -4001 the page shows the
                                      // claimed mark; for other codes it shows the waiting time,
                                      // and a tip gives the server's message.
                                      gift_.nextClaimAt = PD::deadlineIn(kDay);
                                      hideCd_ = reply["code"].integer() == kAlreadyClaimedCode;
                                      if (!hideCd_) TipMg::showTip(reply.message());
                                  }));
    }

    std::string code_;
    Json record_;
    GiftCode gift_;
    CheckedPtr<RichText> codeText_{nullptr};
    int64_t exclusiveItem_ = 0;
    bool hideCd_ = false;  // the player already has this gift, so the waiting time is hidden
};

Panels::Entry entry("NewLiveGiftPanel", [](const Json& para) { return make<NewLiveGiftPanel>(para); });
}  // namespace
