// The diamond shop. Its lamp shines on the pack that was tapped last.

#include <cmath>

#include "engine/layout/Layouts.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/Shop.h"
#include "src/features/storeRating/Rating.h"
#include "src/parts/lists/OneByOne.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/shop/Texts.h"

namespace {
constexpr int kPage = 1300000;  // the next numbers are the packs' pages for choosing how to pay
constexpr int kColumns = 4, kPictures = 8, kLoweredPictures = 4;
constexpr double kFirstColumnX = 155, kColumnWidth = 257, kRowHeight = 305, kShelfOffset = 116, kLoweredBy = 30;
// `kBeamLength` is the length of the light in its picture, `kAimOffset` the distance from a pack's top to the lit point.
constexpr double kSwingSeconds = 0.4, kBeamLength = 740, kAimOffset = 94;
constexpr const char* kGems = "spine/shop/sc_jm_zs";
// Analytics codes of a payment: the way to pay plus the result.
constexpr int kWeChatClicks = 100, kOtherPayClicks = 200, kPaid = 1, kFailed = 2;
// Added to the price in analytics if the shop was opened in a match.
constexpr int kMatchTap = 10000, kMatchPaid = 20000, kEndless = 1000, kSurvival = 2000;

class ShopPanel : public BaseGame {
public:
    explicit ShopPanel(const Json& para) : fightMode_(int(para["fightMode"].integer())) { Skeleton::preload(kGems); }

    void onEnter() override {
        // A second shop closes itself here. Its isOnlyShop_ stays false, so its onExit() doesn't
        // clear the flag of the shop that is still open.
        if (PM.isOpenShopPanel) return close();
        PM.isOpenShopPanel = isOnlyShop_ = true;
        load("shop/shop.csb");
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        AM::nodeAction(node("bg"));
        AM::playMusicWhileOpen(this, "shop");
        onTap("close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
        });
        onTap("btn_dh", [this] { addChild(Panels::create("ShopColorCashPanel")); });
        // Exactly one of the two titles is visible. The comparison needs std::string, because
        // comparing the bare pointers wouldn't compare the text.
        for (const char* title : {"titlebg", "titlebgColor"})
            setVisible(title, PM.isColor == (title == std::string("titlebgColor")));
        setVisible("colourful", PM.isColor);
        if (!PM.isColor) AM::addSpine(node("aniNode"), "spine/shop/sc_jm");
        listen(TM::UPDATE_DIAMOND, [this] { showBalance(); });
        showBalance();
        if (PD::shopListData["list"].size() > 0) return showPacks();
        loadWithRetry(
            this,
            [this] {
                AM::getShopList(ifValid(this, [this](const Reply&) {
                    showBalance();
                    showPacks();
                }));
            },
            "packs");
    }
    void onExit() override {
        if (isOnlyShop_) PM.isOpenShopPanel = false;
    }

private:
    void showBalance() {
        setText("diamonds", PD::user.diamond_str);
        const std::string colourfulCount = Json(PM.colorfulDiamonds).text();
        setText("colour", colourfulCount);
        using namespace LG::shopColorCashData;
        // The button mentions the count only if there is something to exchange.
        setText("btn_dh/word", AM::formatText(PM.colorfulDiamonds > 0 ? canExchange : exchange, {colourfulCount}));
    }

    // --- The shelves

    void showPacks() {
        packs_ = PD::diamondPacks();
        auto view = node<ScrollView>("packs");
        // Rounds up: 9 packs give (9 + 3) / 4 = 3 rows, which need a height of 915.
        const int count = int(packs_.size()), rows = (count + kColumns - 1) / kColumns;
        const double height = std::max(view->height(), rows * kRowHeight);
        sample_ = Layouts::load("shop/shopCell.csb")->find("bg")->detach();
        cells_.show(view, count, [this, height](int index) { addPack(index, height); });
        // The cells and shelves are placed downwards from `height`, so the inner size has to match
        // it.
        view->setInnerSize({view->width(), height});
        view->setPercent({0, 0});
        // Only full rows are counted here: with 9 packs, two rows get a line.
        for (int row = 0; row < count / kColumns; ++row) {
            auto* shelf = view->add<Image>("shop/bg_line.png");
            shelf->setSize({view->width(), shelf->height()});
            shelf->setPosition({view->width() / 2, height - row * kRowHeight - kShelfOffset});
        }
    }

    void addPack(int index, double height) {
        const PD::DiamondPack& pack = packs_[size_t(index)];
        Ref<Node> cell = sample_->clone();
        // light() finds the pack by this name.
        cell->setName(nameOf(index));
        // Wide screens have more space between the packs.
        const double column = kColumnWidth + AM::getGapSize().width / kColumns;
        // Pack 5 is in column 1 and row 1. Without extra space, its x is 155 + 257 = 412, and its
        // centre is 457.5 below the top.
        cell->setPosition({kFirstColumnX + index % kColumns * column, height - (index / kColumns + 0.5) * kRowHeight});
        const ByName view(cell);
        // There are eight pictures; a ninth pack and those after it reuse the last one.
        const std::string number = std::to_string(std::min(index + 1, kPictures)), clip = "animation" + number;
        if (PM.isColor) {
            view.setPicture("color", "cz_" + number + ".png");
            view.setVisible("color", true);
        } else {
            Skeleton* gems = AM::addSpine(view.node("goodImg"), kGems, {.playName = clip});
            if (gems && index < kLoweredPictures) gems->setY(gems->y() - kLoweredBy);
        }
        view.setText("diamond", Json(pack.amount).text() + (PM.isColor ? "" : "zs"));
        view.setText("giveDiamond", "z" + Json(pack.gift).text());
        view.setVisible("gift", pack.gift > 0);
        AM::adaptiveLabel({view.node("giveDiamond")}, {.fitParent = true});
        view.setText("buyBtn/num", "￥" + pack.goods.price.text());
        view.onTap("buyBtn", [this, index] { choose(index); });
        // The cell must be in the list before light() is called, which looks it up there. The
        // first pack is lit without a swing.
        node("packs")->addChild(cell);
        if (index == 0) light(index, 0);
    }

    static std::string nameOf(int index) { return "pack_" + std::to_string(index + 1); }
    void light(int index, double seconds) {
        auto setButtonPicture = [this](int which, const std::string& picture) {
            node<Button>(nameOf(which) + "/buyBtn")->setPictures(picture, picture + "-down");
        };
        // The old button is reset before the new one is coloured. In the opposite order, a second
        // tap on the same pack would leave it cream.
        if (litPack_ >= 0) setButtonPicture(litPack_, "kit/button-cream");
        setButtonPicture(index, "kit/button-yellow");
        litPack_ = index;
        auto lamp = node("lamp"), pack = node(nameOf(index));
        // The lit point is in the middle of the pack, 94 below its top. It is converted to the
        // coordinates of the lamp's parent, since the lamp's own position is given in those.
        const Vec2 aim = lamp->parent()->localPoint(pack->worldPoint({pack->width() / 2, pack->height() - kAimOffset}));
        const Vec2 direction{aim.x - lamp->x(), aim.y - lamp->y()};
        // atan2 counts counterclockwise, the node's rotation clockwise, hence the minus. For a
        // pack 370 straight below the lamp, the angle is 90 degrees and the length 370 / 740 =
        // 0.5.
        const double angle = -std::atan2(direction.y, direction.x) * 180 / M_PI,
                     length = std::hypot(direction.x, direction.y) / kBeamLength;
        node("sparks")->removeChildren();
        AM::addSpine(node("sparks"), "spine/shop/sparkle", {.pos = aim});
        lamp->stopActions();
        // Only the x scale changes, so the beam gets longer or shorter but keeps its width.
        lamp->run(Act::together({Act::ease(Ease::sineInOut, Act::rotateTo(seconds, angle)),
                                 Act::ease(Ease::sineInOut, Act::scaleTo(seconds, length, 1))}));
    }

    // --- Buying

    void choose(int index) {
        light(index, kSwingSeconds);
        // A copy, because the payment's callbacks use the pack later.
        const PD::DiamondPack pack = packs_[size_t(index)];
        trackClick(pack, 0);
        trackMatchClick(pack, kMatchTap);
        PMG::buy(this, pack.goods,
                 [sum = pack.sum(), isColourful = PM.isColor](ShopPanel* screen) {
                     // The kind of shop is captured when the purchase starts, so the payment is
                     // credited as what was bought.
                     if (!isColourful) {
                         AM::showCommonAward({{"diamonds", sum}},
                                             {.callback = [] { AM::checkEvaluateSave(PD::evaluateType::recharge1); },
                                              .hidden = !screen});
                         return;
                     }
                     // Credited before the window is checked, so the balance is right even if the
                     // shop has been closed. Nothing else refreshes the display here, hence the
                     // call of showBalance().
                     PM.colorfulDiamonds += sum;
                     if (!screen) return;
                     screen->showBalance();
                     TipMg::showTip(LG::buySuccess);
                 },
                 {.onStep = [this, pack](PMG::PayStep step, Purchase::PayType type) { trackPayment(pack, step, type); },
                  .onUncertain = [this] { AM::getShopList(ifValid(this, [this](const Reply&) { showBalance(); })); }});
    }

    // --- Analytics

    static void trackClick(const PD::DiamondPack& pack, int offset) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, Json(pack.goods.price.number() + offset).text());
    }
    void trackMatchClick(const PD::DiamondPack& pack, int offset) const {
        // At a price of 6, a tap in an endless match is reported as 11006 and a payment in a
        // survival match as 22006. In other modes, nothing is added to the normal report.
        if (fightMode_ == fightMode_dj) trackClick(pack, offset + kEndless);
        if (fightMode_ == fightMode_survival) trackClick(pack, offset + kSurvival);
    }

    void trackPayment(const PD::DiamondPack& pack, PMG::PayStep step, Purchase::PayType type) const {
        using enum PMG::PayStep;
        // Slot 0 has page 1300001. Slots from 7 on share page 1300008, and negative ones count as
        // 0.
        const int page = kPage + 1 + std::clamp(pack.slot, 0, kPictures - 1);
        if (step == choosing) return Machine::trackPage(page, GPD::TYPE_SHOW);
        if (step == closed) return Machine::trackPage(page, GPD::TYPE_CLOSE);
        // Comes before the check of the payment type, so that purchases in a match are counted for
        // every way to pay.
        if (step == paid) trackMatchClick(pack, kMatchPaid);
        if (type == Purchase::channel) return;
        if (step == paid) Machine::trackPage(page, GPD::TYPE_CLOSE);
        // Stays 0 for steps that are neither paid nor failed. For WeChat, this gives 100, with 101
        // for paid and 102 for failed; other ways use 200, 201 and 202.
        int result = 0;
        if (step == paid) result = kPaid;
        if (step == failed) result = kFailed;
        Machine::trackPage(page, GPD::TYPE_CLICK,
                           std::to_string((type == Purchase::weChat ? kWeChatClicks : kOtherPayClicks) + result));
    }

    const int fightMode_;  // mode of the match in which the shop was opened; 0: none
    // True only for the shop that set PM.isOpenShopPanel and therefore has to clear it.
    bool isOnlyShop_ = false;
    std::vector<PD::DiamondPack> packs_;
    Ref<Node> sample_;
    OneByOne cells_;
    // Index of the pack with the yellow button; -1 until the first cell is added.
    int litPack_ = -1;
};

Panels::Entry entry("ShopPanel", [](const Json& para) { return make<ShopPanel>(para); });
}  // namespace
