/*
 * Plays the opening of a blind box and deals the won prizes as cards, one at a time. When the box
 * animation ends, showStage() fixes the order of the prizes and starts a timer, whose ticks call
 * dealNext(). A skin pauses the dealing until its own window calls back. After the last card,
 * showButtons() sets `ended_`, which makes later ticks do nothing. Both buttons hand control back
 * through `drawn_.onLeave`, with true to draw again.
 */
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
// After a tap on the stage, the button to draw again ignores taps for this time: they may still be meant for the cards.
constexpr double kStageTapSeconds = 1;
constexpr double kLightSize = 1.35;  // so large that its star is visible all around a card
constexpr int kColumns = 5, kPurpleQuality = 4, kGoldenQuality = 5, kBehindCard = -1;

const char* lightAnimation(int quality) {
    if (quality == kPurpleQuality) return "animation_zi";
    return quality == kGoldenQuality ? "animation_huang" : "";
}

// The card appears at twice its size, shrinks a little too far, and returns to its size.
void playLanding(Node* card) {
    // The scales are relative to the size that the card has on arrival: for 1, they go from 2 to
    // 0.9 and back to 1. Fading and scaling run side by side, for 12 and 8 frames (0.36 and 0.24
    // seconds).
    const double size = card->scaleX();
    card->setOpacity(0);
    card->setScale(size * 2);
    card->run(Act::sequence({Act::fadeIn(3 * kFrame), Act::fadeTo(5 * kFrame, 230), Act::fadeIn(4 * kFrame)}));
    card->run(Act::sequence({Act::scaleTo(5 * kFrame, size * 0.9), Act::scaleTo(3 * kFrame, size)}));
}
}  // namespace

void MangheAwardPanel::onEnter() {
    Skeleton::preload(kLight);
    // opening a box may have completed a task
    if (HallPanel* hall = HallPanel::current(); hall && PD::day7Icon.onoff) hall->refushHall();
    load("manghe/mangheAwardpanel.csb");
    AM::setPos(node("buttons"), {0, -1});
    setPicture("Button_chou10/line/Image_3", currencyPicture(drawn_.nextPrice.pay));
    setText("Button_chou10/line/Text_count", Json(drawn_.nextPrice.amount).text());
    setText("Button_chou10/line/BitmapFontLabel_1", AM::formatText(LG::choujiangBuyTip, {drawn_.draws}));
    node("Button_confirm")->setTag(KeyNavigation::dismissButton);
    onTap("Button_confirm", [this] {
        auto onLeave = drawn_.onLeave;  // a copy, because the call removes this panel
        onLeave(false);
        // The panel may be gone by now, so nothing after onLeave may use a member.
        AM::tryEvaluateSaveSurprisesGift(false);
    });
    node("touch")->onClick([this] { lastStageTap_ = Clock::uptime(); });
    onTap("Button_chou10", [this] {
        // Without an earlier tap on the stage, `lastStageTap_` is empty and the button works at
        // once.
        if (lastStageTap_ && Clock::uptime() - *lastStageTap_ < kStageTapSeconds) return;
        auto onLeave = drawn_.onLeave;
        onLeave(true);
    });
    after(kSoundDelay, [] { AM::playSound("sound/manghe/open.mp3"); });
    AM::addSpine(node("box"), "spine/manghe/qlv_manghe",
                 {.loop = false, .autoRemove = true, .func = ifValid(this, [this] { showStage(); })});
}

void MangheAwardPanel::showStage() {
    auto back = node("commonbg");
    // The larger ratio makes the background cover the stage in both directions. A 1280x720 picture
    // on a 1600x720 stage gets max(1.25, 1) = 1.25. It starts with no height and unfolds
    // vertically.
    const double scale = std::max(Stage::size().width / back->width(), Stage::size().height / back->height());
    back->setVisible(true);
    back->setScale(scale, 0);
    back->run(Act::scaleTo(kOpenSeconds, scale, scale));
    // Must come before the snake and the timer, since both depend on a filled `prizes_`.
    orderPrizes();
    if (auto cards = node("cards"); PrizeStage::fits(prizes_.size()))
        PrizeStage::addSnake(cards, {cards->width() / 2, cards->height() / 2}, int(prizes_.size()));
    after(kTitleDelay, [this] {
        node<Panel>("touch")->setFill({0, 0, 0, 0});
        AM::addSpine(node("title"), "spine/manghe/qlv_jiesuan_diban", {.loop = false, .thenLoop = "animation_xunhuan"});
    });
    every(kDealInterval, [this](double) { dealNext(); });
}

// If the last prize is a skin, moves it to a random earlier place, so that the player can't guess when it comes.
void MangheAwardPanel::orderPrizes() {
    for (const Json& prize : drawn_.won["prop"]) prizes_.push_back(prize);
    const int count = int(prizes_.size());
    if (count < 3) return;
    const Item* last = GD::items[prizes_.back()["id"].integer()];
    if (!last || last->itemTpye != BD::SKIN_FIGHT) return;
    const auto skin = prizes_.end() - 1;
    // The skin lands at an index from 0 to count - 3, so at least two cards follow it; with fewer
    // than three prizes, nothing moves. The others keep their order: if the last of ten goes to
    // index 4, the old 4 to 8 become 5 to 9.
    std::rotate(prizes_.begin() + Random::between(0, count - 3), skin, prizes_.end());
}

void MangheAwardPanel::dealNext() {
    if (paused_ || ended_) return;
    // This is checked on the tick after the last card, so the buttons come one interval later, or
    // after the skin's window if that card was a skin.
    if (dealt_ == prizes_.size()) return showButtons();
    const Json prize = prizes_[dealt_];
    // addCard() places the card by `dealt_`, so the count may only go up afterwards.
    addCard(prize);
    ++dealt_;
}

// Up to five cards form one centred row: three of them stand at -1, 0 and 1 times the pitch. More
// cards use two rows of five columns: index 3 is at (200, 110) from the middle, index 7 at (0,
// -110).
Vec2 MangheAwardPanel::positionOf(int index) const {
    const int count = int(prizes_.size());
    const Vec2 middle{node("cards")->width() / 2, node("cards")->height() / 2};
    if (count <= kColumns) {
        const double pitch = PrizeStage::fits(prizes_.size()) ? PrizeStage::spacing : kColumnStep;
        return middle + Vec2{(index - (count - 1) / 2.0) * pitch, 0};
    }
    return middle +
           Vec2{(index % kColumns - (kColumns - 1) / 2.0) * kColumnStep, index < kColumns ? kRowStep : -kRowStep};
}

void MangheAwardPanel::addCard(const Json& prize) {
    const int64_t id = prize["id"].integer();
    const Item* item = GD::items[id];
    // The slot carries both the light and the icon, so its position and scale apply to the two
    // together.
    auto slot = node("cards")->add<Node>();
    slot->setPosition(positionOf(int(dealt_)));
    if (PrizeStage::fits(prizes_.size())) slot->setScale(PrizeStage::size);
    const int quality = item ? item->quality : 0;
    Skeleton* light = AM::addSpine(slot, kLight, {.loop = false, .thenLoop = lightAnimation(quality)});
    if (light) {
        light->setOrder(kBehindCard);
        light->setScale(kLightSize);
    }
    // An item missing from the table shows its id as text, and the dealing goes on.
    if (!item) {
        slot->add<Text>(std::to_string(id), 24, Color{});
        return;
    }
    // Without an icon, the card keeps only its light, but a skin still opens its window below.
    if (AM::getItemIcon(id)) showPrize(slot, *item, prize);
    if (item->itemTpye != BD::SKIN_FIGHT) return;
    // Set before the window opens, so that it can't overwrite the callback's reset. Until then,
    // ticks return early and `dealt_` stays where it is.
    paused_ = true;
    AM::showSkinThemeInfo(this, id,
                          {.callback = ifValid(this, [this] { paused_ = false; }),
                           .changeId = prize["changeId"].integer(),
                           .changeNum = prize["changeNum"].integer(),
                           .isEvaluate = false});
}

void MangheAwardPanel::showPrize(Node* slot, const Item& item, const Json& prize) {
    auto* icon = slot->add<Image>();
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
    // The bars stay hidden during the dealing and are collected here, so that showButtons() can
    // reveal them all at once.
    if (auto bar = icon->find("progressBg")) {
        bar->setVisible(false);
        progressBars_.push_back(bar);
    }
    playLanding(icon);
    // Adds up over all cards: one skin or one piece of a skin is enough to have the theme list
    // updated at the end.
    hasSkinItems_ |= item.itemTpye == BD::SKIN_FIGHT || item.itemTpye == BD::SKIN_FIGHT_DEBRIS ||
                     item.itemTpye == BD::SKIN_KILL_DEBRIS;
}

void MangheAwardPanel::showButtons() {
    ended_ = true;
    setVisible("buttons", true);
    for (Node* bar : progressBars_) bar->setVisible(true);
    if (hasSkinItems_) Events::dispatch(TM::UPDATE_THEMELIST, "");
    UpDressMg::showUpDress(drawn_.won["dressInfo"]);
}
