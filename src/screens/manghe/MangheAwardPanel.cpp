#include "src/screens/manghe/MangheAwardPanel.h"

#include "engine/base/Clock.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/GetSkinPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/features/storeRating/Rating.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/RewardSnake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/KeyNavigation.h"
#include "src/player/HallState.h"
#include "src/screens/hall/HallPanel.h"

namespace {
constexpr const char* kLight = "spine/manghe/qlv_jiesuan_jiangpin";
constexpr double kSoundDelay = 0.23, kOpenSeconds = 0.07, kTitleDelay = 0.1, kDealInterval = 0.35;
constexpr double kColumnStep = 200, kRowStep = 110, kFrame = 0.03;
constexpr double kStageTapSeconds =
    1;                               // seconds in which a tap may still be meant for the cards, with whichever finger
constexpr double kLightSize = 1.35;  // its star is seen all around a card
constexpr int kInLine = 5, kPurple = 4, kGolden = 5, kBehind = -1;

// The frame comes in large and opaque, shrinks a little too far, and rests.
void playLanding(Node* card) {
    const double size = card->scaleX();
    card->setOpacity(0);
    card->setScale(size * 2);
    card->run(Act::sequence({Act::fadeIn(3 * kFrame), Act::fadeTo(5 * kFrame, 230), Act::fadeIn(4 * kFrame)}));
    card->run(Act::sequence({Act::scaleTo(5 * kFrame, size * 0.9), Act::scaleTo(3 * kFrame, size)}));
}
}  // namespace

void MangheAwardPanel::onEnter() {
    Skeleton::preload(kLight);
    if (HallPanel* hall = HallPanel::current(); hall && PD::day7Icon.onoff) hall->refushHall();  // a task may be done
    load("manghe/mangheAwardpanel.csb");
    AM::setPos(node("buttons"), {0, -1});
    setPicture("Button_chou10/line/Image_3", drawn_.nextPrice.pay == BlindBox::tickets ? "prop_45002.png"
                                             : drawn_.nextPrice.pay == BlindBox::gold  ? "hall/money_1.png"
                                                                                       : "hall/money_2.png");
    setText("Button_chou10/line/Text_count", Json(drawn_.nextPrice.amount).text());
    setText("Button_chou10/line/BitmapFontLabel_1", AM::formatText(LG::choujiangBuyTip, {drawn_.draws}));
    node("Button_confirm")->setTag(KeyNavigation::dismissButton);
    onTap("Button_confirm", [this] {
        auto left = drawn_.left;
        left(false);
        AM::tryEvaluateSaveSurprisesGift(false);
    });
    node("touch")->onClick([this] { lastStageTap_ = Clock::uptime(); });
    onTap("Button_chou10", [this] {
        if (lastStageTap_ && Clock::uptime() - *lastStageTap_ < kStageTapSeconds) return;
        auto left = drawn_.left;
        left(true);
    });
    after(kSoundDelay, [] { AM::playSound("sound/manghe/open.mp3"); });
    AM::addSpine(node("box"), "spine/manghe/qlv_manghe",
                 {.loop = false, .autoRemove = true, .func = ifValid(this, [this] { showStage(); })});
}

void MangheAwardPanel::showStage() {
    auto back = node("commonbg");
    const double whole = std::max(Stage::size().width / back->width(), Stage::size().height / back->height());
    back->setVisible(true);
    back->setScale(whole, 0);
    back->run(Act::scaleTo(kOpenSeconds, whole, whole));
    orderPrizes();
    if (auto cards = node("cards"); PrizeStage::fits(prizes_.size()))
        PrizeStage::addSnake(cards, {cards->width() / 2, cards->height() / 2}, int(prizes_.size()));
    after(kTitleDelay, [this] {
        node<Panel>("touch")->setFill({0, 0, 0, 0});
        AM::addSpine(node("title"), "spine/manghe/qlv_jiesuan_diban", {.loop = false, .thenLoop = "animation_xunhuan"});
    });
    every(kDealInterval, [this](double) { dealNext(); });
}

// A skin that came last would give itself away: it goes somewhere before the last two.
void MangheAwardPanel::orderPrizes() {
    for (const Json& prize : drawn_.won["prop"]) prizes_.push_back(prize);
    const int count = int(prizes_.size());
    if (count < 3) return;
    const Item* last = GD::items[prizes_.back()["id"].integer()];
    if (!last || last->itemTpye != BD::SKIN_FIGHT) return;
    const auto skin = prizes_.end() - 1;
    std::rotate(prizes_.begin() + Random::between(0, count - 3), skin, prizes_.end());
}

void MangheAwardPanel::dealNext() {
    if (paused_ || ended_) return;
    if (dealt_ == prizes_.size()) return end();
    const Json prize = prizes_[dealt_];
    addCard(prize);
    ++dealt_;
}

Vec2 MangheAwardPanel::placeOf(int card) const {
    const int count = int(prizes_.size());
    const Vec2 middle{node("cards")->width() / 2, node("cards")->height() / 2};
    if (count <= kInLine) {
        const double pitch = PrizeStage::fits(prizes_.size()) ? PrizeStage::pitch : kColumnStep;
        return middle + Vec2{(card - (count - 1) / 2.0) * pitch, 0};
    }
    return middle + Vec2{(card % kInLine - (kInLine - 1) / 2.0) * kColumnStep, card < kInLine ? kRowStep : -kRowStep};
}

void MangheAwardPanel::addCard(const Json& prize) {
    const int64_t id = prize["id"].integer();
    const Item* item = GD::items[id];
    auto place = node("cards")->add<Node>();
    place->setPosition(placeOf(int(dealt_)));
    if (PrizeStage::fits(prizes_.size())) place->setScale(PrizeStage::size);
    const int quality = item ? item->quality : 0;
    Skeleton* light = AM::addSpine(place, kLight,
                                   {.loop = false,
                                    .thenLoop = quality == kPurple   ? "animation_zi"
                                                : quality == kGolden ? "animation_huang"
                                                                     : ""});
    if (light) light->setOrder(kBehind), light->setScale(kLightSize);
    if (!item) return void(place->add<Text>(std::to_string(id), 24, Color{}));
    if (AM::getItemIcon(id)) showPrize(place, *item, prize);
    if (item->itemTpye != BD::SKIN_FIGHT) return;
    paused_ = true;
    AM::showSkinThemeInfo(this, id,
                          {.callback = ifValid(this, [this] { paused_ = false; }),
                           .changeId = prize["changeId"].integer(),
                           .changeNum = prize["changeNum"].integer(),
                           .isEvaluate = false});
}

void MangheAwardPanel::showPrize(Node* place, const Item& item, const Json& prize) {
    auto* icon = place->add<Image>();
    AM::setItemIcon({.imageView = icon,
                     .itemId = item.id,
                     .showBg = true,
                     .showName = true,
                     .count = prize["num"],
                     .changeId = prize["changeId"].integer(),
                     .changeNum = prize["changeNum"],
                     .ownSkin = prize["ownSkin"].integer() != 0,
                     .afterNum = prize["afterNum"].number(),
                     .comDebrisNeed = prize["comDebrisNeed"].number()});
    AM::playSound("sound/manghe/getAward.mp3");
    if (auto bar = icon->find("progressBg")) {
        bar->setVisible(false);
        progress_.push_back(bar);
    }
    playLanding(icon);
    hasSkinItems_ |= item.itemTpye == BD::SKIN_FIGHT || item.itemTpye == BD::SKIN_FIGHT_DEBRIS ||
                     item.itemTpye == BD::SKIN_KILL_DEBRIS;
}

void MangheAwardPanel::end() {
    ended_ = true;
    setVisible("buttons", true);
    for (Node* bar : progress_) bar->setVisible(true);
    if (hasSkinItems_) Events::dispatch(TM::UPDATE_THEMELIST, "");
    UpDressMg::showUpDress(drawn_.won["dressInfo"]);
}
