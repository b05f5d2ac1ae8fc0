/*
 * Judges the replies of the season pass, stores a new level, and draws the level and the rewards
 * for several screens. The progress is in the shared `PD::passCheckConfig`: `applyLevel` writes it
 * and then dispatches UPDATE_TXZ_LEVEL, while `showLevel` and `Flower` read it afresh at each
 * call. `applyLevel` doesn't check its reply, so that has to happen first. `Flower` and
 * `RewardPreview` take their nodes from a layout in `build`, which must run once before they are
 * shown.
 */
#include "src/screens/passPort/Pass.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Text.h"
#include "src/features/shop/SeasonPass.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/passPort/Texts.h"

namespace {
// Cells stand at x 80, 220 and so on up to 1060 for the eighth column.
constexpr int kColumns = 8;
constexpr double kColumnWidth = 140, kFirstX = 80, kRowHeight = 190, kHeaderHeight = 59, kHeadingOffset = 37;
constexpr size_t kMaxLarge = 4;
constexpr double kLargeCardHeight = 280, kLargeRewardsX = 290, kLargeScale = 1.3, kSnakeScale = 0.62,
                 kPiecesScale = 0.6, kLargeNameY = 22;
constexpr Vec2 kPiecesPosition{134, 76};  // of the icon for a skin's pieces, beside the snake with the skin
constexpr double kBarSeconds = 0.5;
constexpr int kAboveCardOrder = 1;
constexpr double kFirstPetalAngle = 342, kPetalStartScale = 0.7, kPetalSeconds = 0.5, kFlowerTurnSeconds = 0.8;
// To avoid a notch, the left edge moves by up to `kMaxNotchShift`. The notch may cover `kNotchOverlap` of it.
constexpr double kNotchOverlap = 10, kMaxNotchShift = 60;

// Shows a reward large. A skin, or the skin of some pieces, is a snake.
void showLarge(Node* cell, const Item* item) {
    const ByName view(cell);
    cell->setScale(kLargeScale);
    view.node("name")->setY(kLargeNameY);
    const bool isSkin = item && item->itemTpye == BD::SKIN_FIGHT;
    if (!isSkin && !(item && item->skin)) return;
    showSnakeAt(view.node("snake"), isSkin ? item->id : item->skin, kSnakeScale);
    auto icon = view.node("cell");
    // Cells are kept for later calls, so the opacity is set both ways: an icon hidden for a whole
    // skin must come back for pieces.
    icon->setOpacity(isSkin ? 0 : 255);
    if (isSkin) return;
    icon->setScale(kPiecesScale);
    icon->setPosition(kPiecesPosition);
}
}  // namespace

namespace Pass {
bool isCurrentReply(const Reply& reply) { return reply.ok() && !AM::isOtherSeason(reply); }

// The order of the cases matters: a reply from another season moves on to that season without a
// toast. The end of the event is also dispatched, which closes the window and the entrance in the
// hall. Without an answer it's unknown whether the server carried out the request, so the pass is
// refreshed.
bool checkReply(const Reply& reply) {
    if (isCurrentReply(reply)) return true;
    const int64_t code = reply["code"].integer();
    if (AM::isOtherSeason(reply)) AM::nextPassPort();
    else TipMg::showTip(code == ReplyCode::eventOver ? LG::txzData::saijiIsOver : reply.message());
    if (code == ReplyCode::eventOver) Events::dispatch(TM::UPDATE_TXZ_TIMEEND);
    if (reply.unanswered()) AM::refreshPassPort();
    return false;
}

// The search starts with `node` itself, so a window finds itself. A null `node` gives null.
CheckedPtr<PassPortPanel> windowOf(Node* node) {
    for (; node; node = node->parent()) {
        if (auto* window = dynamic_cast<PassPortPanel*>(node)) return window;
    }
    return nullptr;
}

void trackClick(int page, const std::string& material) { Machine::trackPage(page, GPD::TYPE_CLICK, material); }

void showLevel(const ByName& view) {
    const PassCheckConfig& pass = PD::passCheckConfig;
    view.setText("lvCount", "LV." + std::to_string(pass.level));
    if (view.maybe("score"))
        view.setText("score", LG::txzData::score + Json(pass.integral).text() + "/" + Json(pass.upgradeCost).text());
    if (auto bar = view.node<Bar>("lvBar")) bar->animateTo(AM::percent(pass.integral, pass.upgradeCost), kBarSeconds);
}

// The notch shift is the safe area less the allowed overlap, from 0 to 60: a safe area of 44 gives
// 34, and one of 100 gives 60. The x values are set, not added, so a second call changes nothing.
void pinToEdges(const ByName& view) {
    const double gap = AM::getGapSize().width,
                 notch = std::clamp(Stage::safeArea().x - kNotchOverlap, 0.0, kMaxNotchShift);
    view.node("left")->setX(notch - gap);
    for (const char* name : {"right", "sun"})
        if (auto part = view.maybe(name)) part->setX(gap);
}

void buyLevels(Node* node) {
    PassPortPanel* window = windowOf(node);
    if (PD::passCheckConfig.level >= PD::passCheckConfig.maxLv) return TipMg::showTip(LG::txzData::maxLevel);
    // The panel is a child of the window because TXZAward looks for it there to hold its snake
    // while the track is covered.
    if (Ref<BaseGame> panel = window ? Panels::create("TXZBuyLevel") : nullptr) window->addChild(panel);
}

void applyLevel(const Json& reply, int64_t level) {
    PassCheckConfig& pass = PD::passCheckConfig;
    const bool isNewLevel = level > pass.level;
    // Queues each level gained, so a step from 5 to 8 adds 6, 7 and 8. This and `isNewLevel` need
    // the old level, so they come before the assignment.
    for (int newLevel = pass.level + 1; newLevel <= level; ++newLevel) PD::unlockLvNode.push_back(newLevel);
    pass.level = int(level);
    pass.integral = reply["integral"].number();
    pass.upgradeCost = reply["upgradeCost"].number();
    // Comes last, since the listeners read the new values from `pass`.
    Events::dispatch(TM::UPDATE_TXZ_LEVEL, Json{{"upLevel", isNewLevel}});
}

void Flower::build(const ByName& view) {
    for (int i = 0; i < kPetals; ++i) {
        petals_.push_back(view.node<Image>("petal_" + std::to_string(i + 1)));
        // The petals are 36 degrees apart, from 342 for the first down to 18 for the tenth.
        petals_.back()->setRotation(kFirstPetalAngle - i * 360.0 / kPetals);
    }
}
void Flower::show() {
    const PassCheckConfig& pass = PD::passCheckConfig;
    // Rounds down: at 57 percent five petals are open.
    show(int(AM::percent(pass.integral, pass.upgradeCost) / 100 * kPetals));
}
void Flower::show(int openPetals) {
    for (int i = 0; i < kPetals; ++i) {
        const CheckedPtr<Image>& petal = petals_[size_t(i)];
        // The petal after the last open one gets its own picture. With all ten open there is no
        // such petal.
        const char* closed = i == openPetals ? "passtasks/next" : "passtasks/bud";
        petal->setPicture(i < openPetals ? "passtasks/petal" : closed);
        // Only petals opened since the last call pop up: going from 3 to 5 animates the fourth and
        // fifth. At the first call `openPetals_` is -1, and none is animated.
        if (i >= openPetals || i < openPetals_ || openPetals_ < 0) continue;
        petal->setScale(kPetalStartScale);
        petal->run(Act::ease(Ease::backOut, Act::scaleTo(kPetalSeconds, 1)));
    }
    openPetals_ = openPetals;
}

void Flower::bloom() {
    show(kPetals);
    // Each petal waits for the opening to end. A full turn brings it back to its own angle.
    for (const CheckedPtr<Image>& petal : petals_)
        petal->run(
            Act::sequence({Act::wait(kPetalSeconds), Act::ease(Ease::inOut2, Act::rotateBy(kFlowerTurnSeconds, 360))}));
    // The callback holds a plain pointer, so the flower must still exist after these 1.3 seconds.
    petals_.front()->after(kPetalSeconds + kFlowerTurnSeconds, [this] { show(); });
}

// Items keep the order in which they first appear: 5 of A, 3 of B and 2 of A become 7 of A and 3
// of B.
std::vector<AM::RewardItem> sumUp(const std::vector<Json>& rewards) {
    std::vector<AM::RewardItem> total;
    for (const Json& reward : rewards) {
        for (const AM::RewardItem& item : AM::rewardItems(reward)) {
            auto existing = std::ranges::find(total, item.id, &AM::RewardItem::id);
            if (existing == total.end()) total.push_back(item);
            else existing->num = existing->num.number() + item.num.number();
        }
    }
    return total;
}

void RewardPreview::build(const ByName& layout, Node* screen, bool showsNumbers) {
    view_ = layout.node<ScrollView>("preview");
    screen_ = screen;
    showsNumbers_ = showsNumbers;
    // Without a scroll view no section is made, and `show` then does nothing.
    if (!view_) return;
    // `show` relies on this order: section 0 is for everybody, section 1 for the king pass.
    for (const auto& [head, item, card] :
         {std::tuple{"baseHead", "item", "passlevels/base"}, {"kingHead", "kingItem", "passlevels/king"}}) {
        Node* grid = view_->add<Node>();
        // The sample leaves the layout and lives on in its `Ref`, to be cloned for each cell.
        Section& section = sections_.emplace_back(
            Section{layout.node(item)->detach(), layout.node(head), grid, grid->add<Image>(card)});
        section.grid->setAnchor({0, 0});
        section.head->reparent(view_->content());
        section.head->setOrder(kAboveCardOrder);
    }
}

void RewardPreview::show(const std::vector<AM::RewardItem>& base, const std::vector<AM::RewardItem>& king) {
    if (sections_.empty()) return;
    const double heights[] = {fill(sections_[0], base), fill(sections_[1], king)};
    // The cards are stacked down from the top. Heights of 439 and 249 give 688, so the grids lie
    // at y 249 and 0. In a taller view the spare space stays at the bottom.
    double top = std::max(view_->height(), heights[0] + heights[1]);
    view_->setInnerSize({view_->width(), top});
    for (size_t i = 0; i < sections_.size(); ++i) {
        sections_[i].head->setY(top - (sections_[i].isLarge ? heights[i] / 2 : kHeadingOffset));
        top -= heights[i];
        sections_[i].grid->setPosition({0, top});
    }
    view_->setPercent({0, 0});
}

double RewardPreview::fill(Section& section, const std::vector<AM::RewardItem>& goods) {
    // An empty list isn't large, and takes the height of one row of the grid.
    section.isLarge = !showsNumbers_ && !goods.empty() && goods.size() <= kMaxLarge;
    const double height = section.isLarge
                              ? kLargeCardHeight
                              : kHeaderHeight + kRowHeight * std::max(1.0, std::ceil(double(goods.size()) / kColumns));
    // Used for large sections alone, which have at least one reward.
    const double columnWidth = (view_->width() - kLargeRewardsX) / double(goods.size());
    section.card->setSize({view_->width(), height});
    section.card->setPosition({view_->width() / 2, height / 2});
    // Cells are added but not removed. The loop below hides the surplus of an earlier, longer
    // list.
    while (section.cells.size() < goods.size())
        section.grid->addChild(section.cells.emplace_back(section.sample->clone()));
    for (size_t i = 0; i < section.cells.size(); ++i) {
        Node* cell = section.cells[i];
        cell->setVisible(i < goods.size());
        if (i >= goods.size()) continue;
        // In the grid, y counts down from the card's top. With ten rewards the height is 439, and
        // index 9 lands in the second column and row, at x 220 and y 95.
        cell->setPosition(section.isLarge ? Vec2{kLargeRewardsX + (double(i) + 0.5) * columnWidth, height / 2}
                                          : Vec2{kFirstX + double(i % kColumns) * kColumnWidth,
                                                 height - kHeaderHeight - (double(i / kColumns) + 0.5) * kRowHeight});
        const ByName view(cell);
        AM::showItem(view.node("cell"), goods[i].id, goods[i].num, screen_);
        view.setVisible("cell/num", showsNumbers_);
        const Item* item = GD::items[goods[i].id];
        view.setText("name", item ? AM::plainName(item->itemName) : "");
        if (section.isLarge) showLarge(cell, item);
    }
    return height;
}
}  // namespace Pass
