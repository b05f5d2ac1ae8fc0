// The diamond shop, which all ways to more diamonds lead to. Its lamp shines on the pack last chosen.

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
constexpr int kPage = 1300000;  // those of how to pay follow, one a pack
constexpr int kColumns = 4, kPictures = 8, kLowPictures = 4;
constexpr double kFirstColumn = 155, kColumn = 257, kRow = 305, kShelf = 116, kLower = 30;
constexpr double kSwing = 0.4, kBeam = 740, kLampAim = 94;  // seconds; how long the light is drawn; below a row's top
constexpr const char* kGems = "spine/shop/sc_jm_zs";
constexpr int kWeChatClicks = 100, kOtherPayClicks = 200, kPaid = 1, kFailed = 2;  // what dots tell of the way to pay
constexpr int kMatchTap = 10000, kMatchPaid = 20000, kEndless = 1000, kSurvival = 2000;  // and of a match

class ShopPanel : public BaseGame {
public:
    explicit ShopPanel(const Json& para) : fightMode_(int(para["fightMode"].integer())) { Skeleton::preload(kGems); }

    void onEnter() override {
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
        for (const char* title : {"titlebg", "titlebgColor"})
            setVisible(title, PM.isColor == (title == std::string("titlebgColor")));
        setVisible("colourful", PM.isColor);
        if (!PM.isColor) AM::addSpine(node("aniNode"), "spine/shop/sc_jm");
        listen(TM::UPDATE_DIAMOND, [this] { showBalance(); });
        showBalance();
        if (PD::shopListData["list"].size() > 0) return showPacks();
        loadWithRetry(
            this, [this] { AM::getShopList(ifValid(this, [this](const Reply&) { showBalance(), showPacks(); })); },
            "packs");
    }
    void onExit() override {
        if (isOnlyShop_) PM.isOpenShopPanel = false;
    }

private:
    void showBalance() {
        setText("diamonds", PD::user.diamond_str);
        const std::string colour = Json(PM.colorfulDiamonds).text();
        setText("colour", colour);
        using namespace LG::shopColorCashData;
        setText("btn_dh/word", AM::formatText(PM.colorfulDiamonds > 0 ? canExchange : exchange, {colour}));
    }

    // --- The shelves

    void showPacks() {
        packs_ = PD::diamondPacks();
        auto view = node<ScrollView>("packs");
        const int count = int(packs_.size()), rows = (count + kColumns - 1) / kColumns;
        const double height = std::max(view->height(), rows * kRow);
        sample_ = Layouts::load("shop/shopCell.csb")->find("bg")->detach();
        cells_.show(view, count, [this, height](int index) { addPack(index, height); });
        view->setInnerSize({view->width(), height});
        view->setPercent({0, 0});
        for (int row = 0; row < count / kColumns; ++row) {
            auto* line = view->add<Image>("shop/bg_line.png");
            line->setSize({view->width(), line->height()});
            line->setPosition({view->width() / 2, height - row * kRow - kShelf});
        }
    }

    void addPack(int index, double height) {
        const PD::DiamondPack& pack = packs_[size_t(index)];
        Ref<Node> cell = sample_->clone();
        cell->setName(nameOf(index));
        const double column = kColumn + AM::getGapSize().width / kColumns;  // a wide screen has more room between them
        cell->setPosition({kFirstColumn + index % kColumns * column, height - (index / kColumns + 0.5) * kRow});
        const ByName in(cell);
        const std::string number = std::to_string(std::min(index + 1, kPictures)), clip = "animation" + number;
        if (PM.isColor) {
            in.setPicture("color", "cz_" + number + ".png");
            in.setVisible("color", true);
        } else {
            Skeleton* gems = AM::addSpine(in.node("goodImg"), kGems, {.playName = clip});
            if (gems && index < kLowPictures) gems->setY(gems->y() - kLower);
        }
        in.setText("diamond", Json(pack.amount).text() + (PM.isColor ? "" : "zs"));
        in.setText("giveDiamond", "z" + Json(pack.gift).text());
        in.setVisible("gift", pack.gift > 0);
        AM::adaptiveLabel({in.node("giveDiamond")}, {.fitParent = true});
        in.setText("buyBtn/num", "￥" + pack.goods.price.text());
        in.onTap("buyBtn", [this, index] { choose(index); });
        node("packs")->addChild(cell);
        if (index == 0) light(index, 0);
    }

    static std::string nameOf(int index) { return "pack_" + std::to_string(index + 1); }
    void light(int index, double seconds) {
        auto colour = [this](int which, const std::string& picture) {
            node<Button>(nameOf(which) + "/buyBtn")->setPictures(picture, picture + "-down");
        };
        if (lit_ >= 0) colour(lit_, "kit/button-cream");
        colour(index, "kit/button-yellow");
        lit_ = index;
        auto lamp = node("lamp"), pack = node(nameOf(index));
        const Vec2 aim = lamp->parent()->localPoint(pack->worldPoint({pack->width() / 2, pack->height() - kLampAim}));
        const Vec2 way{aim.x - lamp->x(), aim.y - lamp->y()};
        const double angle = -std::atan2(way.y, way.x) * 180 / M_PI, length = std::hypot(way.x, way.y) / kBeam;
        node("sparks")->removeChildren();
        AM::addSpine(node("sparks"), "spine/shop/sparkle", {.pos = aim});
        lamp->stopActions();
        lamp->run(Act::together({Act::ease(Ease::sineInOut, Act::rotateTo(seconds, angle)),
                                 Act::ease(Ease::sineInOut, Act::scaleTo(seconds, length, 1))}));
    }

    // --- Buying

    void choose(int index) {
        light(index, kSwing);
        const PD::DiamondPack pack = packs_[size_t(index)];
        trackClick(pack, 0);
        trackMatchClick(pack, kMatchTap);
        PMG::buy(this, pack.goods,
                 [sum = pack.sum(), colourful = PM.isColor](ShopPanel* here) {
                     if (!colourful) {
                         AM::showCommonAward(
                             {{"diamonds", sum}},
                             {.callback = [] { AM::checkEvaluateSave(PD::evaluateType::recharge1); }, .hidden = !here});
                         return;
                     }
                     PM.colorfulDiamonds += sum;
                     if (!here) return;
                     here->showBalance();
                     TipMg::showTip(LG::buySuccess);
                 },
                 {.onStep = [this, pack](PMG::PayStep step, Purchase::PayType type) { trackPayment(pack, step, type); },
                  .onUncertain = [this] { AM::getShopList(ifValid(this, [this](const Reply&) { showBalance(); })); }});
    }

    // --- What analytics hear

    static void trackClick(const PD::DiamondPack& pack, int more) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, Json(pack.goods.price.number() + more).text());
    }
    void trackMatchClick(const PD::DiamondPack& pack, int what) const {
        if (fightMode_ == fightMode_dj) trackClick(pack, what + kEndless);
        if (fightMode_ == fightMode_survival) trackClick(pack, what + kSurvival);
    }

    void trackPayment(const PD::DiamondPack& pack, PMG::PayStep step, Purchase::PayType type) const {
        using enum PMG::PayStep;
        const int page = kPage + 1 + std::clamp(pack.slot, 0, kPictures - 1);
        if (step == choosing) return Machine::trackPage(page, GPD::TYPE_SHOW);
        if (step == closed) return Machine::trackPage(page, GPD::TYPE_CLOSE);
        if (step == paid) trackMatchClick(pack, kMatchPaid);
        if (type == Purchase::channel) return;
        if (step == paid) Machine::trackPage(page, GPD::TYPE_CLOSE);
        const int end = step == paid ? kPaid : step == failed ? kFailed : 0;
        Machine::trackPage(page, GPD::TYPE_CLICK,
                           std::to_string((type == Purchase::weChat ? kWeChatClicks : kOtherPayClicks) + end));
    }

    const int fightMode_;  // of the match that it was opened in; 0: none
    bool isOnlyShop_ = false;
    std::vector<PD::DiamondPack> packs_;
    Ref<Node> sample_;
    OneByOne cells_;
    int lit_ = -1;
};

Panels::Entry entry("ShopPanel", [](const Json& para) { return make<ShopPanel>(para); });
}  // namespace
