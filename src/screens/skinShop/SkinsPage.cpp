#include "src/screens/skinShop/SkinsPage.h"
#include "src/parts/windows/LoadWithRetry.h"

#include <memory>

#include "engine/input/Touch.h"
#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "engine/widgets/Animation.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/family/Family.h"
#include "src/features/modes/Routing.h"
#include "src/features/rewards/GetSkinPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/features/shop/Shop.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ScrollGrid.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Fashion.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/skinShop/Texts.h"

namespace {
constexpr int kPage = 1200102, kBooths = 4;
constexpr double kWheelSide = 350, kThemeSeconds = 0.08, kSkinSeconds = 0.15, kSettleDelay = 0.1, kGuideDelay = 0.5;
constexpr double kSnakeScale = 1.9, kLengthScale = 0.9, kCentre = 0.95, kSpread = 30, kChosenIcon = 1.2;
constexpr double kBobSeconds = 1.3, kBobDistance = 9, kFoldSeconds = 0.2, kFoldDistance = 250;
constexpr double kSwitch = 100;  // where the light of a new skin plays, above its head

// How much further out the outermost skins stand on a wide screen.
double spread() { return std::max(0.0, std::floor(AM::getGapSize().width / kSpread) * kSpread); }

std::vector<StripPlace> skinPlaces() {
    const double wide = spread();
    const double x[] = {-25, -15, 75, 215, 435, 655, 795, 885, 895};
    std::vector<StripPlace> places;
    for (int i = 0; i < 9; ++i)
        places.push_back({{x[i] + std::clamp(i - 4, -3, 3) * wide / 3, 0}, std::pow(0.85, std::abs(i - 4))});
    return places;
}

}  // namespace

HouseSkin::HouseSkin(const Json& row)
    : id(row["id"].integer()),
      dress(row["dressNum"].integer()),
      endTime(row["expirationTime"].integer()),
      pieces{row["comDebris"].integer(), row["debris"].integer(), row["comdebrisCost"].integer()},
      own(row["own"].integer() == 1) {}

SkinStep::SkinStep(const Json& row) : need(row["need"].integer()), state(int(row["actState"].integer())) {
    for (const Json& one : row["addition"]) {
        const int id = int(one["id"].integer());
        bonusText += AM::getPropAttributeName(id) + AM::getPropAttributeType(id, one["val"]) + " ";
    }
}

HouseTheme::HouseTheme(const Json& row) : id(row["id"].integer()), name(row["name"].text()) {
    for (const Json& skin : row["skinLab"]) skins.emplace_back(skin);
    for (const Json& step : row["propAdd"]) steps.emplace_back(step);
}
int HouseTheme::owned() const {
    return int(std::ranges::count_if(skins, [](const HouseSkin& one) { return one.own && one.endTime == 0; }));
}
bool HouseTheme::ready() const {
    return std::ranges::any_of(skins, &HouseSkin::isMakeable) ||
           std::ranges::any_of(steps, [](const SkinStep& step) { return step.state == SkinStep::ready; });
}

void SkinsPage::onEnter() {
    load("skinshop/csb/skins.csb");
    AM::fitBg(node("sky"));
    node("disc")->setScale(1 + 2 * spread() / node("disc")->width(), 1);
    AM::setPos(node("side"), {-1, 0});
    AM::setPos(node("corner"), {1, 1});
    AM::setPos(node("bottom"), {0, -1});
    setVisible("bottom", false);  // until there is a skin that its buttons are about
    skinCell_ = node("skinCell")->detach();
    themeCell_ = node("themeCell")->detach();
    headCell_ = node("headCell")->detach();
    stepCell_ = node("stepCell")->detach();
    totalCell_ = node("totalCell")->detach();
    // Where no skin stands, a wooden pony waits; the places at both ends are out of sight.
    const Ref<Node> seat = node("seat")->detach();
    const std::vector<StripPlace> places = skinPlaces();
    for (size_t i = 1; i + 1 < places.size(); ++i) {
        Ref<Node> waits = seat->clone();
        waits->setPosition(places[i].at);
        waits->setScale(places[i].scale);
        node("seats")->addChild(waits);
    }
    wheel_.build({.host = node("wheel"),
                  .places = {{{-350, 700}},
                             {{-350, 700}},
                             {{60, 590}},
                             {{115, 485}},
                             {{160, 375}},
                             {{115, 265}},
                             {{60, 160}},
                             {{-350, 23}},
                             {{-350, 23}}},
                  .seconds = kThemeSeconds,
                  .arrived = [this](int index) {
                      settleTimer_ = after(kSettleDelay, [this, index] { choose(index, false); });
                  }});
    carousel_.build({.host = node("carousel"),
                     .places = skinPlaces(),
                     .seconds = kSkinSeconds,
                     .arrived =
                         [this](int index) {
                             AM::playSound("sound/skinChange.mp3");
                             centre(index);
                             // The arch lights up for it.
                             node("light")->stopActions();
                             node("light")->run(Act::sequence({Act::fadeTo(0.15, 200), Act::fadeTo(0.7, 0)}));
                         },
                     .placed =
                         [this](int index, double scale) {
                             auto marks = ByName(cells_[size_t(index)]).node("marks");
                             marks->setVisible(scale < kCentre);  // those of the middle one stand below it
                             marks->setScale(1 / scale);
                         }});
    node("finger")->listenTouch({.began =
                                     [this](const Touch& touch) {
                                         finger_ = touch.point;
                                         dragged_ = false;
                                         return visibleInTree() && !cells_.empty();
                                     },
                                 .moved = [this](const Touch& touch) { drag(touch.point); }});
    onTap(
        "wear", [this] { wear(); }, 0.5);
    onTap(
        "make", [this] { makeSkin(); }, 0.5);
    onTap(
        "get",
        [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK, "101" + std::to_string(skin().id));
            AM::jumpSkinDebrisPanel(skin().id);
        },
        0.5);
    onTap(
        "activate",
        [this] {
            Machine::claim(node("activate"), "activation", {{"themeId", theme().id}},
                           {.show = [this](const Reply& reply) {
                               if (!reply.ok()) return TipMg::showTip(reply.message());
                               setVisible("activate", false);
                               request();
                               SkinHouse::loadTotals();
                           }});
        },
        0.5);
    onTap(
        "fold", [this] { fold(); }, 0.5);
    onTap(
        "help",
        [this] {
            SkinHouse::loadTotals();
            Machine::trackPage(kPage, GPD::TYPE_CLICK, "999");
            if (PD::tatolAddData["list"].isList()) Panels::open("TotalBonuses", {}, parent());
        },
        0.5);
    AM::setNodeBubbling(node("chest"));
    onTap("chest", [this] {
        Panels::open("SkinSelectedChestPanel", {{"chestId", (*GD::skinTheme[theme().id])["pram"]}, {"isShow", false}});
    });
    SkinHouse::bindDress(this, ByName(node("corner")), 1);
    for (const char* reason : {TM::UPDATE_THEMELIST, TM::ACCOUNT_RELOADED}) listen(reason, [this] { request(); });
    listen(TM::ACCOUNT_RELOADED, [] { SkinHouse::loadTotals(); });
    listen(SkinHouse::kTotalsLoaded, [this] { showTotals(); });
    listen(TM::UPDATE_SKIN, [this] { drawSnakes(); });
    listen(TM::UPDATE_PENDANT, [this] {
        if (skin_ >= 0 && skin().id == PD::user.skinID) drawSnake(skin_, false);
    });
    listen(TM::UPDATE_RECEIVE_BOX_REWARD_ALL, [this] {
        chests_.clear();
        if (theme_ >= 0) requestChests();
    });
    if (PD::skinThemeData["list"].size() > 0) showThemes();
    showTotals();
    request();
    Machine::trackPage(kPage, GPD::TYPE_SHOW);
    after(0, [this] { opening_ = false; });
}

void SkinsPage::onTabChosen() {
    if (opening_) return;
    Machine::trackPage(kPage, GPD::TYPE_SHOW);
    if (!themes_.empty()) showThemes();
}

void SkinsPage::request() {
    auto came = [this] {
        if (PD::skinThemeData["list"] != list_) showThemes();
    };
    auto ask = [this, came] { AM::getSkinThemeList(ifValid(this, came)); };
    loadWithRetry(this, ask, {}, [this] { return !themes_.empty(); });
}

void SkinsPage::showThemes() {
    const int64_t before = themes_.empty() ? 0 : theme().id;  // it stays, wherever it stands now
    list_ = PD::skinThemeData["list"];
    std::vector<HouseTheme> all;
    for (const Json& row : list_)
        if (GD::skinTheme[row["id"].integer()] && row["skinLab"].size() > 0) all.emplace_back(row);
    if (all.empty()) return;
    cancel(settleTimer_);
    themes_ = std::move(all);
    setVisible("bottom", true);
    PD::skinTips.theme = std::ranges::any_of(themes_, &HouseTheme::ready);
    if (theme_ < 0) {
        const int64_t wanted = first_ ? first_ : PD::user.skinID;
        auto holds = [wanted](const HouseTheme& one) {
            return std::ranges::find(one.skins, wanted, &HouseSkin::id) != one.skins.end();
        };
        const auto found = std::ranges::find_if(themes_, holds);
        theme_ = found == themes_.end() ? 0 : int(found - themes_.begin());
    }
    std::vector<int64_t> ends;
    for (const HouseTheme& one : themes_)
        for (const HouseSkin& skin : one.skins) ends.push_back(skin.endTime);
    onFirstExpiry(ends, [this] { request(); });
    if (const auto same = std::ranges::find(themes_, before, &HouseTheme::id); before)
        theme_ = same == themes_.end() ? 0 : int(same - themes_.begin());
    for (; booths_.size() > themes_.size(); booths_.pop_back()) booths_.back()->remove();
    for (int i = int(booths_.size()); i < int(themes_.size()); ++i) {
        Ref<Node> booth = themeCell_->clone();
        booth->setName("theme_" + std::to_string(i));
        node("wheel")->addChild(booth);
        booths_.push_back(booth.get());
        ByName(booth.get())
            .onTap(
                "tap",
                [this, i] {
                    if (!dragged_) wheel_.moveTo(i);
                },
                0.2);
    }
    wheel_.show(booths_, theme_);
    choose(theme_, true);
    Events::dispatch(TM::UPDATE_SKINSHOP);
}

void SkinsPage::choose(int index, bool again) {
    theme_ = index;
    if (visibleInTree()) AM::playSound("sound/skinChange.mp3");
    for (size_t i = 0; i < booths_.size(); ++i) {
        const HouseTheme& one = themes_[i];
        const ByName booth(booths_[i]);
        booth.node("icon")->setScale(int(i) == theme_ ? kChosenIcon : 1);
        auto picture = booth.node<Image>("booth");
        picture->setPicture(int(i) == theme_ ? "skinhouse/booth-chosen"
                                             : "skinhouse/booth-" + std::to_string((one.id - 1) % kBooths + 1));
        picture->useNaturalSize();
        booth.setPicture("icon", "sk_themeIcon" + std::to_string(one.id) + ".png");
        booth.setText("count", std::to_string(one.owned()) + "/" + std::to_string(one.skins.size()));
        booth.setText("title", one.name);
        booth.setVisible("dot", one.ready());
    }

    const auto& skins = theme().skins;
    auto placeOf = [&](int64_t id) { return int(std::ranges::find(skins, id, &HouseSkin::id) - skins.begin()); };
    const int count = int(skins.size());
    int middle = 3;
    if (again && first_ && placeOf(first_) < count) middle = placeOf(first_);
    else if (again && !first_ && skin_ >= 0) middle = skin_;
    else if (count <= 4) middle = count <= 2 ? 0 : 1;
    else if (placeOf(PD::user.skinID) < count) middle = placeOf(PD::user.skinID);
    if (again) first_ = 0;
    middle = std::min(middle, count - 1);

    for (; int(cells_.size()) > count; cells_.pop_back()) cells_.back()->remove();
    for (int i = int(cells_.size()); i < count; ++i) {
        Ref<Node> cell = skinCell_->clone();
        cell->setName("skin_" + std::to_string(i));
        node("carousel")->addChild(cell);
        cells_.push_back(cell.get());
        const ByName view(cell.get());
        view.onTap(
            "tap",
            [this, i] {
                if (!dragged_) carousel_.moveTo(i);
            },
            0.2);
        // Up and down, as on any merry-go-round, by turns.
        auto bob = [i](double by) {
            return Act::ease(Ease::sineInOut, Act::moveBy(kBobSeconds, {0, i % 2 ? by : -by}));
        };
        view.node("ride")->run(Act::forever(Act::sequence({bob(kBobDistance), bob(-kBobDistance)})));
    }
    for (Node* cell : cells_) ByName(cell).node("skin")->removeChildren();
    skin_ = -1;
    carousel_.show(cells_, middle);
    centre(middle);
    drawSnakes();
    showTheme();
    showCollection();
    if (needsGuide_) after(kGuideDelay, [this] { guide(); });
}

void SkinsPage::showTheme() {
    SkinHouse::showThemeSky(*this, theme().id);
    requestChests();
}

// Chests from which a skin of this theme can be chosen, in the player's mail. Asked for once a theme.
void SkinsPage::requestChests() {
    const int64_t id = theme().id;
    const PlainRow* row = GD::skinTheme[id];
    if (const int64_t chest = row ? (*row)["pram"].integer() : 0; chest > 0 && !chests_.contains(id))
        Machine::requestMsg("checkMailBoxSkinTheme", {{"boxId", chest}},
                            ifValid(this,
                                    [this, id](const Reply& reply) {
                                        if (!reply.ok()) return TipMg::showTip(reply.message());
                                        chests_[id] = reply.data()["mail"].size() > 0;
                                        showChest();
                                    }),
                            {.withAnimi = false});
    showChest();
}
void SkinsPage::showChest() {
    const auto known = chests_.find(theme().id);
    setVisible("chest", known != chests_.end() && known->second);
}

void SkinsPage::drawSnake(int which, bool still, Node* onto) {
    const int64_t id = theme().skins[size_t(which)].id;
    AM::showSnake({.parent = onto ? onto : ByName(cells_[size_t(which)]).node("skin").get(),
                   .skinID = id,
                   .pos = {0, -16},
                   .scale = kSnakeScale,
                   .countScale = kLengthScale,
                   .stop = still,
                   .swingStateLoop = true,
                   .pendantID = id == PD::user.skinID ? PD::user.pendantID : 0});
}

void SkinsPage::drawSnakes() {
    cancel(drawTimer_);
    if (skin_ < 0) return;
    drawSnake(skin_, false);
    showMarks();
    drawTimer_ = every(0, [this, next = 0](double) mutable {
        if (next == skin_) ++next;
        if (next >= int(cells_.size())) return cancel(drawTimer_);
        drawSnake(next++, true);
    });
}

void SkinsPage::centre(int index) {
    if (skin_ >= 0 && skin_ != index) drawSnake(skin_, true);
    if (skin_ >= 0) drawSnake(index, false);
    skin_ = index;
    AM::setQuality(node<Image>("skinTag"), node<Image>("tagName"), node<Text>("skinName"), skin().id);
    SkinHouse::centredSkin = skin().own ? skin().id : 0;
    setText("dress", "👗 +" + std::to_string(skin().dress));
    SkinHouse::showLentTime(*this, skin().endTime);
    showMarks();
}

void SkinsPage::showMarks() {
    for (size_t i = 0; i < cells_.size(); ++i) {
        const HouseSkin& one = theme().skins[i];
        const ByName cell(cells_[i]);
        cell.setVisible("worn", one.own && one.id == PD::user.skinID);
        cell.setVisible("pieces", !one.own);
        SkinHouse::showPieces(ByName(cell.node("pieces")), one.pieces);
    }
    showButtons();
}

void SkinsPage::showButtons() {
    const HouseSkin& one = skin();
    const bool worn = one.id == PD::user.skinID;
    setVisible("inBattle", one.own && worn);
    setVisible("wear", one.own && !worn);
    setVisible("make", one.isMakeable());
    setVisible("get", !one.own && !one.isMakeable());
    setVisible("held", !one.own);
    SkinHouse::showPieces(ByName(node("held")), one.pieces);
}

void SkinsPage::showCollection() {
    std::vector<HouseSkin> skins = theme().skins;
    std::stable_partition(skins.begin(), skins.end(), std::mem_fn(&HouseSkin::own));
    setText("owned", AM::formatText(LG::skinHouse::collected, {theme().owned(), int(skins.size())}));
    fillGrid(node<ScrollView>("heads"), headCell_, int(skins.size()), {.columns = 3, .step = {70, 60}, .left = 40},
             [&](Node* root, int i) {
                 const ByName cell(root);
                 const HouseSkin& one = skins[size_t(i)];
                 const Item* item = GD::items[one.id];
                 dynamic_cast<Image*>(root)->setPicture("dayuan" + std::to_string(one.own && item ? item->quality : 1) +
                                                        ".png");
                 cell.setPicture("head", "skin_head_" + std::to_string(one.id) + ".png");
                 cell.node("head")->setGrey(!one.own);
             });
    const auto& steps = theme().steps;
    fillGrid(node<ScrollView>("steps"), stepCell_, int(steps.size()), {.step = {0, 35}, .left = 12},
             [&](Node* root, int i) {
                 const ByName cell(root);
                 const SkinStep& step = steps[size_t(i)];
                 const bool active = step.state == SkinStep::active;
                 cell.setPicture("point", active ? "skinhouse/step-on" : "skinhouse/step-off");
                 cell.setText("step", active ? step.bonusText + LG::yijihuo
                                             : AM::formatText(LG::collectNCount, {step.need}) + step.bonusText);
                 if (active) cell.node<Text>("step")->setColor({31, 181, 112});
             });
    setVisible("activate", std::ranges::any_of(steps, [](const SkinStep& s) { return s.state == SkinStep::ready; }));
}

void SkinsPage::showTotals() {
    const Json list = PD::tatolAddData["list"];
    setVisible("sums", list.size() > 0);
    fillGrid(node<ScrollView>("totals"), totalCell_, int(list.size()), {.step = {0, 30}, .left = 4},
             [&](Node* root, int i) {
                 const ByName cell(root);
                 const int id = int(list[size_t(i)]["additionId"].integer());
                 cell.setText("attribute", AM::getPropAttributeName(id));
                 cell.setText("sum", AM::getPropAttributeType(id, list[size_t(i)]["totalAdd"]));
             });
    bool buff = false;
    for (const Json& row : list)
        for (const Json& source : row["suitList"]) buff |= source["isNi"].integer() == 2;
    setVisible("family", PD::ownFamily());
    setText("buff", !PD::user.seasonSwitch ? LG::skinHouse::buffWaits
                    : buff                 ? LG::skinHouse::buffOn
                                           : LG::skinHouse::buffOff);
}

// The first visit: the player is shown how to put on the skin that was just won, once its showcase has closed.
void SkinsPage::guide() {
    auto button = node("wear");
    if (!needsGuide_ || !visibleInTree() || !button->visibleInTree()) return;
    if (isCovered()) return void(after(Panels::kIdleCheckSeconds, [this] { guide(); }));
    needsGuide_ = false;
    const Vec2 middle = button->worldPoint({button->width() / 2, button->height() / 2});
    GameGuidePanel* guide = AM::createGuide({.parent = parent(),
                                             .pos = middle,
                                             .createWidget = [button] { return button->clone(); },
                                             .tipStr = LG::skinHouse::tryIt,
                                             .tipPos = middle + Vec2{0, 40}});
    drawSnake(skin_, false, guide->addLitStandIn(ByName(cells_[size_t(skin_)]).node("skin")));
}

void SkinsPage::fold() {
    folded_ = !folded_;
    const Vec2 by{folded_ ? -kFoldDistance : kFoldDistance, 0};
    node(folded_ ? "wheel" : "rim")->run(Act::moveBy(kFoldSeconds, by));
    node(folded_ ? "rim" : "wheel")->run(Act::sequence({Act::wait(kFoldSeconds), Act::moveBy(kFoldSeconds, by)}));
    node<Button>("fold")->setPicture(folded_ ? "kit/arrow-right" : "kit/arrow-left");
}

void SkinsPage::drag(Vec2 to) {
    if (folded_ && finger_.x <= kWheelSide) return;
    const bool steps = finger_.x <= kWheelSide ? wheel_.drag(finger_.y - to.y) : carousel_.drag(to.x - finger_.x);
    if (!steps) return;
    finger_ = to;
    dragged_ = true;
}

void SkinsPage::wear() {
    const int64_t id = skin().id;
    AM::playSound("sound/skinFight.mp3");
    SkinHouse::wear(node("wear"), id, [this, id] {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, "100" + std::to_string(id));
        AM::addSpine(node("switch"), "spine/skinShop/pf_qiehuan",
                     {.pos = Vec2{0, kSwitch}, .loop = false, .autoRemove = true});
    });
}

void SkinsPage::makeSkin() {
    const int64_t id = skin().id;
    auto risen = std::make_shared<std::function<void()>>();
    Machine::claim(node("make"), "skinUpgrade", {{"skinId", id}, {"lv", 0}},
                   {.apply =
                        [id, risen](const Reply& reply) {
                            if (!reply.ok()) return;
                            SkinHouse::markOwned(id);
                            *risen = UpDressMg::storeAndShowLater(reply.data()["dressInfo"]);
                            PD::requestSkinDatas();
                        },
                    .show =
                        [this, id, risen](const Reply& reply) {
                            if (!reply.ok()) request();
                            if (!reply.ok()) return TipMg::showTip(reply.message());
                            showThemes();
                            Machine::trackPage(kPage, GPD::TYPE_CLICK, "102" + std::to_string(id));
                            TipMg::showTip(LG::conHcSuccess);
                            AM::showSkinThemeInfo(parent(), id, {.callback = *risen});
                            Events::dispatch(TM::UPDATE_THEMELIST, "");
                        }});
}

Ref<HousePage> makeSkinsPage(int64_t first, bool guides) { return ::make<SkinsPage>(first, guides); }
