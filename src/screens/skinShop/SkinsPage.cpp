/*
 * Lets a player browse skins by theme, and wear, make or look for the skin in the middle. The
 * server's list goes from request() through showThemes() into `themes_` and onto the wheel of
 * booths; choose() then fills the carousel with one theme, and centre() selects a skin for the
 * labels and buttons. `theme_` and `skin_` are the indices that nearly everything reads through
 * theme() and skin(), and both are negative until something is chosen. Booths and cells are
 * matched to themes and skins by index, so they have to be brought in line whenever a list
 * changes. Changes made elsewhere arrive as events, which reload or redraw the page.
 */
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
// A finger at x up to kWheelSide turns the wheel, and one further right turns the carousel.
constexpr double kWheelSide = 350, kThemeSeconds = 0.08, kSkinSeconds = 0.15, kSettleDelay = 0.1, kGuideDelay = 0.5;
// kCentre lies between 1, the scale of the middle place, and 0.85, that of its neighbours, so it
// tells whether a cell is in the middle.
constexpr double kSnakeScale = 1.9, kLengthScale = 0.9, kCentre = 0.95, kSpread = 30, kChosenIcon = 1.2;
constexpr double kBobSeconds = 1.3, kBobDistance = 9, kFoldSeconds = 0.2, kFoldDistance = 250;
constexpr double kFlashHeight = 100;  // height at which the flash for a newly worn skin plays

// Returns how far the outermost skins move outwards on a wide screen.
double spread() { return std::max(0.0, std::floor(AM::getGapSize().width / kSpread) * kSpread); }

// Nine places, with the middle one at index 4. The outward shift grows by a third per place and is
// full from the third on. With a spread of 90, index 4 stays at 435, index 5 moves from 655 to
// 685, and index 7 from 885 to 975. The scales go 1, 0.85, 0.7225 and so on.
std::vector<StripPlace> skinPlaces() {
    const double outward = spread();
    const double x[] = {-25, -15, 75, 215, 435, 655, 795, 885, 895};
    std::vector<StripPlace> places;
    for (int i = 0; i < 9; ++i)
        places.push_back({{x[i] + std::clamp(i - 4, -3, 3) * outward / 3, 0}, std::pow(0.85, std::abs(i - 4))});
    return places;
}

}  // namespace

// The values for `pieces` follow the order of the fields in Pieces: item, held, need.
HouseSkin::HouseSkin(const Json& row)
    : id(row["id"].integer()),
      dress(row["dressNum"].integer()),
      endTime(row["expirationTime"].integer()),
      pieces{row["comDebris"].integer(), row["debris"].integer(), row["comdebrisCost"].integer()},
      own(row["own"].integer() == 1) {}

// Joins all bonuses of the step into one text, each followed by a space.
SkinStep::SkinStep(const Json& row) : need(row["need"].integer()), state(int(row["actState"].integer())) {
    for (const Json& bonus : row["addition"]) {
        const int id = int(bonus["id"].integer());
        bonusText += AM::getPropAttributeName(id) + AM::getPropAttributeType(id, bonus["val"]) + " ";
    }
}

HouseTheme::HouseTheme(const Json& row) : id(row["id"].integer()), name(row["name"].text()) {
    for (const Json& skin : row["skinLab"]) skins.emplace_back(skin);
    for (const Json& step : row["propAdd"]) steps.emplace_back(step);
}
// Skins on loan have an end time and don't count. With five owned skins, one of them lent, the
// result is 4.
int HouseTheme::ownedCount() const {
    return int(std::ranges::count_if(skins, [](const HouseSkin& one) { return one.own && one.endTime == 0; }));
}
// The dot means that the player can do something here now: make a skin from pieces, or activate a
// step.
bool HouseTheme::hasDot() const {
    return std::ranges::any_of(skins, &HouseSkin::isMakeable) ||
           std::ranges::any_of(steps, [](const SkinStep& step) { return step.state == SkinStep::ready; });
}

void SkinsPage::onEnter() {
    load("skinshop/csb/skins.csb");
    AM::fitBg(node("sky"));
    // The disc grows on both sides by as much as the outermost skins move. With a width of 900 and
    // a spread of 90, its scale is 1.2.
    node("disc")->setScale(1 + 2 * spread() / node("disc")->width(), 1);
    AM::setPos(node("side"), {-1, 0});
    AM::setPos(node("corner"), {1, 1});
    AM::setPos(node("bottom"), {0, -1});
    setVisible("bottom", false);  // until the skins are loaded
    // The five cells are only patterns. They leave the layout here and are cloned for each entry
    // later.
    skinCell_ = node("skinCell")->detach();
    themeCell_ = node("themeCell")->detach();
    headCell_ = node("headCell")->detach();
    stepCell_ = node("stepCell")->detach();
    totalCell_ = node("totalCell")->detach();
    // A wooden pony stands in each place, for places without a skin. The first and the last place are invisible.
    const Ref<Node> pony = node("seat")->detach();
    const std::vector<StripPlace> places = skinPlaces();
    for (size_t i = 1; i + 1 < places.size(); ++i) {
        Ref<Node> copy = pony->clone();
        copy->setPosition(places[i].at);
        copy->setScale(places[i].scale);
        node("seats")->addChild(copy);
    }
    // Index 4 is the chosen place, furthest to the right. The two places at each end coincide at
    // the far left, where booths come in and go out.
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
                  .onStopped = [this](int index) {
                      // The theme is built a moment after the wheel stops. The timer is kept
                      // because showThemes() has to cancel it: its index belongs to the old list.
                      settleTimer_ = after(kSettleDelay, [this, index] { choose(index, false); });
                  }});
    carousel_.build({.host = node("carousel"),
                     .places = skinPlaces(),
                     .seconds = kSkinSeconds,
                     .onStopped =
                         [this](int index) {
                             AM::playSound("sound/skinChange.mp3");
                             centre(index);
                             // The arch lights up.
                             node("light")->stopActions();
                             // Earlier fades are stopped first, so that two quick changes don't
                             // leave two fades working on the same light.
                             node("light")->run(Act::sequence({Act::fadeTo(0.15, 200), Act::fadeTo(0.7, 0)}));
                         },
                     .onCellMoved =
                         [this](int index, double scale) {
                             auto marks = ByName(cells_[size_t(index)]).node("marks");
                             // The skin in the middle has its marks below the carousel.
                             marks->setVisible(scale < kCentre);
                             // Undoes the scale of the cell, so the marks have the same size in
                             // every place. At 0.85, they are enlarged to about 1.18.
                             marks->setScale(1 / scale);
                         }});
    // Each touch starts with `dragged_` false, and drag() sets it once something has turned. The
    // tap handlers of booths and skins check it, so that the end of a drag doesn't count as a tap.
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
            // The detail is a code for the action followed by the skin: 100 for wearing, 101 for
            // getting, 102 for making. For skin 25, this sends 10125.
            Machine::trackPage(kPage, GPD::TYPE_CLICK, "101" + std::to_string(skin().id));
            AM::jumpSkinDebrisPanel(skin().id);
        },
        0.5);
    onTap(
        "activate",
        [this] {
            // The button is hidden as soon as the reply is good, since the reloaded list that
            // would hide it arrives later. The totals are loaded again because a bonus has been
            // added.
            Machine::claim(node("activate"), "activation", {{"themeId", theme().id}},
                           {.show = [this](const Reply& reply) {
                               if (!reply.ok()) return TipMg::showTip(reply.message());
                               setVisible("activate", false);
                               request();
                               SkinHouse::loadTotalBonuses();
                           }});
        },
        0.5);
    onTap(
        "fold", [this] { fold(); }, 0.5);
    onTap(
        "help",
        [this] {
            // The panel opens with the totals that are loaded already. If there are none yet, the
            // tap only starts loading them.
            SkinHouse::loadTotalBonuses();
            Machine::trackPage(kPage, GPD::TYPE_CLICK, "999");
            if (PD::tatolAddData["list"].isList()) Panels::open("TotalBonuses", {}, parent());
        },
        0.5);
    AM::setNodeBubbling(node("chest"));
    onTap("chest", [this] {
        Panels::open("SkinSelectedChestPanel", {{"chestId", (*GD::skinTheme[theme().id])["pram"]}, {"isShow", false}});
    });
    SkinHouse::bindDress(this, ByName(node("corner")), 1);
    for (const char* eventKey : {TM::UPDATE_THEMELIST, TM::ACCOUNT_RELOADED}) listen(eventKey, [this] { request(); });
    listen(TM::ACCOUNT_RELOADED, [] { SkinHouse::loadTotalBonuses(); });
    listen(SkinHouse::kTotalsLoaded, [this] { showTotals(); });
    // The pendant is drawn only on the worn skin, so after a change both the old and the new one
    // need drawing again, together with their marks.
    listen(TM::UPDATE_SKIN, [this] { drawSnakes(); });
    // Only the worn skin carries the pendant. It is redrawn at once if it is in the middle.
    listen(TM::UPDATE_PENDANT, [this] {
        if (skin_ >= 0 && skin().id == PD::user.skinID) drawSnake(skin_, false);
    });
    // The stored answers are out of date once mail has been collected, so the server is asked
    // again.
    listen(TM::UPDATE_RECEIVE_BOX_REWARD_ALL, [this] {
        chests_.clear();
        if (theme_ >= 0) requestChests();
    });
    // A list from earlier is shown at once. The request below then rebuilds the page only if the
    // reply differs.
    if (PD::skinThemeData["list"].size() > 0) showThemes();
    showTotals();
    request();
    Machine::trackPage(kPage, GPD::TYPE_SHOW);
    // The window calls onTabChosen right after it has created the chosen page. `opening_` makes
    // that call do nothing, as onEnter has just done the same work.
    after(0, [this] { opening_ = false; });
}

void SkinsPage::onTabChosen() {
    if (opening_) return;
    Machine::trackPage(kPage, GPD::TYPE_SHOW);
    // Shows the list again with the same theme and skin, which brings in changes from other tabs.
    // It also gives guide() another try if the page was hidden before.
    if (!themes_.empty()) showThemes();
}

void SkinsPage::request() {
    auto showIfChanged = [this] {
        // `list_` is a copy of what is on screen. If the reply is equal, the wheel and the
        // carousel are left alone.
        if (PD::skinThemeData["list"] != list_) showThemes();
    };
    auto load = [this, showIfChanged] { AM::getSkinThemeList(ifValid(this, showIfChanged)); };
    loadWithRetry(this, load, {}, [this] { return !themes_.empty(); });
}

void SkinsPage::showThemes() {
    // Must be read before `themes_` is replaced below.
    const int64_t shownTheme = themes_.empty() ? 0 : theme().id;  // stays chosen, even if its index changes
    list_ = PD::skinThemeData["list"];
    std::vector<HouseTheme> loaded;
    // Themes without a table row or without skins are dropped. So theme().skins has at least one
    // entry, which choose() relies on.
    for (const Json& row : list_)
        if (GD::skinTheme[row["id"].integer()] && row["skinLab"].size() > 0) loaded.emplace_back(row);
    // With nothing to show, the old themes stay on screen.
    if (loaded.empty()) return;
    cancel(settleTimer_);
    themes_ = std::move(loaded);
    setVisible("bottom", true);
    PD::skinTips.theme = std::ranges::any_of(themes_, &HouseTheme::hasDot);
    // Only for the first list: starts with the theme of the wanted skin, or with the first theme
    // if no theme has it.
    if (theme_ < 0) {
        const int64_t wantedSkin = firstSkin_ ? firstSkin_ : PD::user.skinID;
        auto hasWantedSkin = [wantedSkin](const HouseTheme& houseTheme) {
            return std::ranges::find(houseTheme.skins, wantedSkin, &HouseSkin::id) != houseTheme.skins.end();
        };
        const auto found = std::ranges::find_if(themes_, hasWantedSkin);
        theme_ = found == themes_.end() ? 0 : int(found - themes_.begin());
    }
    std::vector<int64_t> endTimes;
    for (const HouseTheme& houseTheme : themes_)
        for (const HouseSkin& skin : houseTheme.skins) endTimes.push_back(skin.endTime);
    // The end of a loan changes what the player owns, so the list is loaded again then.
    onFirstExpiry(endTimes, [this] { request(); });
    // Finds the shown theme by its id. If a new theme was put before it, its index goes from 2 to
    // 3. If it is gone, the first theme is chosen. On the first list `shownTheme` is 0, and the
    // choice above stands.
    if (const auto same = std::ranges::find(themes_, shownTheme, &HouseTheme::id); shownTheme)
        theme_ = same == themes_.end() ? 0 : int(same - themes_.begin());
    // Booths are reused, and the surplus is taken from the end. A booth thus keeps its index,
    // which its tap handler has captured.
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
    // Makes the window update its dots, one of which was set above.
    Events::dispatch(TM::UPDATE_SKINSHOP);
}

// `keepsSkin` is true when the list is shown again, and false when the player turns to another
// theme. `theme_` is set first because theme() reads it.
void SkinsPage::choose(int index, bool keepsSkin) {
    theme_ = index;
    if (visibleInTree()) AM::playSound("sound/skinChange.mp3");
    for (size_t i = 0; i < booths_.size(); ++i) {
        const HouseTheme& boothTheme = themes_[i];
        const ByName booth(booths_[i]);
        booth.node("icon")->setScale(int(i) == theme_ ? kChosenIcon : 1);
        auto picture = booth.node<Image>("booth");
        // The four booth pictures repeat by the theme's id: 4 gets picture 4, 5 gets 1, and 6 gets
        // 2.
        picture->setPicture(int(i) == theme_ ? "skinhouse/booth-chosen"
                                             : "skinhouse/booth-" + std::to_string((boothTheme.id - 1) % kBooths + 1));
        picture->useNaturalSize();
        booth.setPicture("icon", "sk_themeIcon" + std::to_string(boothTheme.id) + ".png");
        booth.setText("count", std::to_string(boothTheme.ownedCount()) + "/" + std::to_string(boothTheme.skins.size()));
        booth.setText("title", boothTheme.name);
        booth.setVisible("dot", boothTheme.hasDot());
    }

    const auto& skins = theme().skins;
    // Gives `count` for a skin that isn't in the theme, hence the comparisons with `count` below.
    auto indexOf = [&](int64_t id) { return int(std::ranges::find(skins, id, &HouseSkin::id) - skins.begin()); };
    const int count = int(skins.size());
    int middle = 3;  // index of the skin in the middle; by default, there are three skins at its left
    if (keepsSkin && firstSkin_ && indexOf(firstSkin_) < count) middle = indexOf(firstSkin_);
    else if (keepsSkin && !firstSkin_ && skin_ >= 0) middle = skin_;
    else if (count <= 4) middle = count <= 2 ? 0 : 1;
    else if (indexOf(PD::user.skinID) < count) middle = indexOf(PD::user.skinID);
    // The wanted skin applies to the first showing only. From then on, `skin_` is what is kept.
    if (keepsSkin) firstSkin_ = 0;
    // A kept index may be too high if the theme has lost skins: index 6 of now five skins becomes
    // 4.
    middle = std::min(middle, count - 1);

    // Cells are reused in the same way as booths, so the index captured by a tap handler stays
    // right.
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
        // Neighbours on the carousel move in opposite directions.
        auto bob = [i](double distance) {
            return Act::ease(Ease::sineInOut, Act::moveBy(kBobSeconds, {0, i % 2 ? distance : -distance}));
        };
        view.node("ride")->run(Act::forever(Act::sequence({bob(kBobDistance), bob(-kBobDistance)})));
    }
    // The cells may still hold snakes of the theme shown before.
    for (Node* cell : cells_) ByName(cell).node("skin")->removeChildren();
    // The old index may not exist in this theme. With -1, centre() draws no snake, and
    // drawSnakes() below draws them all. That call needs `skin_`, so it comes after centre().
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

// Asks the server, once for each theme, whether the player has mail with a chest from which he can choose a skin.
void SkinsPage::requestChests() {
    const int64_t id = theme().id;
    const PlainRow* row = GD::skinTheme[id];
    // A theme without a chest is not asked about, nor is one whose answer is stored.
    if (const int64_t chest = row ? (*row)["pram"].integer() : 0; chest > 0 && !chests_.contains(id))
        Machine::requestMsg("checkMailBoxSkinTheme", {{"boxId", chest}},
                            ifValid(this,
                                    [this, id](const Reply& reply) {
                                        if (!reply.ok()) return TipMg::showTip(reply.message());
                                        // Stored under the id from the time of the request, as the
                                        // player may have turned to another theme. showChest()
                                        // then looks up the theme that is chosen now.
                                        chests_[id] = reply.data()["mail"].size() > 0;
                                        showChest();
                                    }),
                            {.withAnimi = false});
    showChest();
}
void SkinsPage::showChest() {
    const auto found = chests_.find(theme().id);
    setVisible("chest", found != chests_.end() && found->second);
}

// Draws into the cell, unless guide() passes a host of its own. `still` is true for the skins
// beside the middle.
void SkinsPage::drawSnake(int index, bool still, Node* host) {
    const int64_t id = theme().skins[size_t(index)].id;
    AM::showSnake({.parent = host ? host : ByName(cells_[size_t(index)]).node("skin").get(),
                   .skinID = id,
                   .pos = {0, -16},
                   .scale = kSnakeScale,
                   .countScale = kLengthScale,
                   .stop = still,
                   .swingStateLoop = true,
                   .pendantID = id == PD::user.skinID ? PD::user.pendantID : 0});
}

// Draws the middle snake at once and the others one each tick, standing still, so that a large
// theme doesn't hold up a frame. With four cells and the second in the middle, the ticks draw 0, 2
// and 3, and the fourth ends the timer. A new call drops a round that is still running.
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
    // The skin that leaves the middle is drawn standing still, and the new one moving.
    if (skin_ >= 0 && skin_ != index) drawSnake(skin_, true);
    if (skin_ >= 0) drawSnake(index, false);
    skin_ = index;
    AM::setQuality(node<Image>("skinTag"), node<Image>("tagName"), node<Text>("skinName"), skin().id);
    // The evolve tab begins with this skin, so one that the player doesn't own is passed as 0.
    SkinHouse::centredSkin = skin().own ? skin().id : 0;
    setText("dress", "👗 +" + std::to_string(skin().dress));
    SkinHouse::showLentTime(*this, skin().endTime);
    showMarks();
}

// Reads skins by the index of their cells, so it may run only while `cells_` matches the chosen
// theme.
void SkinsPage::showMarks() {
    for (size_t i = 0; i < cells_.size(); ++i) {
        const HouseSkin& houseSkin = theme().skins[i];
        const ByName cell(cells_[i]);
        cell.setVisible("worn", houseSkin.own && houseSkin.id == PD::user.skinID);
        cell.setVisible("pieces", !houseSkin.own);
        SkinHouse::showPieces(ByName(cell.node("pieces")), houseSkin.pieces);
    }
    showButtons();
}

// An owned skin shows either that it is worn or the button to wear it. One that isn't owned offers
// making it if it can be made, and otherwise getting it.
void SkinsPage::showButtons() {
    const HouseSkin& houseSkin = skin();
    const bool worn = houseSkin.id == PD::user.skinID;
    setVisible("inBattle", houseSkin.own && worn);
    setVisible("wear", houseSkin.own && !worn);
    setVisible("make", houseSkin.isMakeable());
    setVisible("get", !houseSkin.own && !houseSkin.isMakeable());
    setVisible("held", !houseSkin.own);
    SkinHouse::showPieces(ByName(node("held")), houseSkin.pieces);
}

void SkinsPage::showCollection() {
    // Works on a copy, because the carousel depends on the order in the theme. Owned skins come
    // first and otherwise keep their order: of A, B, C and D with B and D owned, the grid shows B,
    // D, A, C.
    std::vector<HouseSkin> skins = theme().skins;
    std::stable_partition(skins.begin(), skins.end(), std::mem_fn(&HouseSkin::own));
    setText("owned", AM::formatText(LG::skinHouse::collected, {theme().ownedCount(), int(skins.size())}));
    fillGrid(node<ScrollView>("heads"), headCell_, int(skins.size()), {.columns = 3, .step = {70, 60}, .left = 40},
             [&](Node* root, int i) {
                 const ByName cell(root);
                 const HouseSkin& houseSkin = skins[size_t(i)];
                 const Item* item = GD::items[houseSkin.id];
                 // Skins that aren't owned, or have no row in the item table, get the frame of
                 // quality 1.
                 dynamic_cast<Image*>(root)->setPicture(
                     "dayuan" + std::to_string(houseSkin.own && item ? item->quality : 1) + ".png");
                 cell.setPicture("head", "skin_head_" + std::to_string(houseSkin.id) + ".png");
                 cell.node("head")->setGrey(!houseSkin.own);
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
    // One button serves the whole theme, and its request names only the theme, not a step.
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
    // One source with the value 2 in any of the totals is enough. The text depends on it only
    // while the season is switched on.
    bool hasSeasonBonus = false;
    for (const Json& row : list)
        for (const Json& source : row["suitList"]) hasSeasonBonus |= source["isNi"].integer() == 2;
    setVisible("family", PD::ownFamily());
    if (!PD::user.seasonSwitch) setText("buff", LG::skinHouse::buffWaits);
    else setText("buff", hasSeasonBonus ? LG::skinHouse::buffOn : LG::skinHouse::buffOff);
}

// On the first visit, shows how to put on the skin that the player has just got. Waits until nothing covers the page.
void SkinsPage::guide() {
    auto button = node("wear");
    // The button is hidden if the middle skin is already worn or isn't owned. `needsGuide_` then
    // stays set, so the next choose() tries again.
    if (!needsGuide_ || !visibleInTree() || !button->visibleInTree()) return;
    if (isCovered()) {
        after(Panels::kIdleCheckSeconds, [this] { guide(); });
        return;
    }
    // Cleared only now that the guide really appears, so waiting for other windows doesn't use it
    // up.
    needsGuide_ = false;
    const Vec2 buttonCentre = button->worldPoint({button->width() / 2, button->height() / 2});
    GameGuidePanel* guide = AM::createGuide({.parent = parent(),
                                             .pos = buttonCentre,
                                             .createWidget = [button] { return button->clone(); },
                                             .tipStr = LG::skinHouse::tryIt,
                                             .tipPos = buttonCentre + Vec2{0, 40}});
    // Draws the snake once more in a node of the guide, in the place of the one in its cell.
    drawSnake(skin_, false, guide->addLitStandIn(ByName(cells_[size_t(skin_)]).node("skin")));
}

// The part on screen leaves first, and the other follows when it has gone. Folding moves both by
// -250 and unfolding by +250, so each ends where it began.
void SkinsPage::fold() {
    folded_ = !folded_;
    const Vec2 distance{folded_ ? -kFoldDistance : kFoldDistance, 0};
    node(folded_ ? "wheel" : "rim")->run(Act::moveBy(kFoldSeconds, distance));
    node(folded_ ? "rim" : "wheel")->run(Act::sequence({Act::wait(kFoldSeconds), Act::moveBy(kFoldSeconds, distance)}));
    node<Button>("fold")->setPicture(folded_ ? "kit/arrow-right" : "kit/arrow-left");
}

void SkinsPage::drag(Vec2 to) {
    if (folded_ && finger_.x <= kWheelSide) return;
    // The wheel follows the finger vertically, the carousel horizontally.
    const bool moved = finger_.x <= kWheelSide ? wheel_.drag(finger_.y - to.y) : carousel_.drag(to.x - finger_.x);
    // `finger_` stays where it was if nothing turned, so small movements add up until they are
    // enough.
    if (!moved) return;
    finger_ = to;
    dragged_ = true;
}

void SkinsPage::wear() {
    // The id is kept for the reply, since the player may have turned the carousel by then. The
    // marks and buttons change through TM::UPDATE_SKIN, which SkinHouse::wear dispatches.
    const int64_t id = skin().id;
    AM::playSound("sound/skinFight.mp3");
    SkinHouse::wear(node("wear"), id, [this, id] {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, "100" + std::to_string(id));
        AM::addSpine(node("switch"), "spine/skinShop/pf_qiehuan",
                     {.pos = Vec2{0, kFlashHeight}, .loop = false, .autoRemove = true});
    });
}

void SkinsPage::makeSkin() {
    const int64_t id = skin().id;
    // Carries a function from `apply`, which fills it from the reply, to `show`, which passes it
    // on to the panel for the new skin.
    auto showDressGain = std::make_shared<std::function<void()>>();
    Machine::claim(node("make"), "skinUpgrade", {{"skinId", id}, {"lv", 0}},
                   {.apply =
                        [id, showDressGain](const Reply& reply) {
                            if (!reply.ok()) return;
                            // Changes the loaded list, from which showThemes() below then shows
                            // the skin as owned without waiting for the server.
                            SkinHouse::markOwned(id);
                            *showDressGain = UpDressMg::storeAndShowLater(reply.data()["dressInfo"]);
                            PD::requestSkinDatas();
                        },
                    .show =
                        [this, id, showDressGain](const Reply& reply) {
                            // After a failure, the list is loaded again, as the shown pieces may
                            // be out of date.
                            if (!reply.ok()) request();
                            if (!reply.ok()) return TipMg::showTip(reply.message());
                            showThemes();
                            Machine::trackPage(kPage, GPD::TYPE_CLICK, "102" + std::to_string(id));
                            TipMg::showTip(LG::conHcSuccess);
                            AM::showSkinThemeInfo(parent(), id, {.callback = *showDressGain});
                            // This page listens to the event too, so it also loads the list from
                            // the server.
                            Events::dispatch(TM::UPDATE_THEMELIST, "");
                        }});
}

Ref<HousePage> makeSkinsPage(int64_t firstSkin, bool needsGuide) { return ::make<SkinsPage>(firstSkin, needsGuide); }
