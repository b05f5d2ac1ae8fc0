#include "src/screens/passPort/Pass.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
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
constexpr int kSeasonOverCode = -4001;
constexpr int kColumns = 8;
constexpr double kColumn = 140, kFirst = 80, kRowHeight = 190, kHeaderHeight = 59, kHeadMiddle = 37;
constexpr size_t kGrand = 4;
constexpr double kGrandCard = 280, kBesideHead = 290, kGrandSize = 1.3, kSnakeScale = 0.62, kPiecesScale = 0.6,
                 kNameLow = 22;
constexpr Vec2 kPiecesAt{134, 76};   // beside their skin
constexpr double kBarSeconds = 0.5;  // seconds
constexpr int kAboveCard = 1;
constexpr double kFirstPetal = 342, kPetalStartScale = 0.7, kPetalSeconds = 0.5,
                 kFlowerTurnSeconds = 0.8;           // degrees, scale, seconds
constexpr double kUnderNotch = 10, kMostNotch = 60;  // the left edge goes so far below a notch, and moves so far

void showGrand(Node* cell, const Item* item) {
    const ByName in(cell);
    cell->setScale(kGrandSize);
    in.node("name")->setY(kNameLow);
    const bool skin = item && item->itemTpye == BD::SKIN_FIGHT;
    if (!skin && !(item && item->skin)) return;
    showSnakeAt(in.node("snake"), skin ? item->id : item->skin, kSnakeScale);
    auto icon = in.node("cell");
    icon->setOpacity(skin ? 0 : 255);
    if (skin) return;
    icon->setScale(kPiecesScale);
    icon->setPosition(kPiecesAt);
}
}  // namespace

namespace Pass {
bool isCurrentReply(const Reply& reply) { return reply.ok() && !AM::isOtherSeason(reply); }

bool checkReply(const Reply& reply) {
    if (isCurrentReply(reply)) return true;
    const int64_t code = reply["code"].integer();
    if (AM::isOtherSeason(reply)) AM::nextPassPort();
    else TipMg::showTip(code == kSeasonOverCode ? LG::txzData::saijiIsOver : reply.message());
    if (code == kSeasonOverCode) Events::dispatch(TM::UPDATE_TXZ_TIMEEND);
    if (reply.unanswered()) AM::refreshPassPort();
    return false;
}

CheckedPtr<PassPortPanel> windowOf(Node* node) {
    for (; node; node = node->parent()) {
        if (auto* window = dynamic_cast<PassPortPanel*>(node)) return window;
    }
    return nullptr;
}

void trackClick(int page, const std::string& material) { Machine::trackPage(page, GPD::TYPE_CLICK, material); }

void showLevel(const ByName& in) {
    const PassCheckConfig& pass = PD::passCheckConfig;
    in.setText("lvCount", "LV." + std::to_string(pass.level));
    if (in.maybe("score"))
        in.setText("score", LG::txzData::score + Json(pass.integral).text() + "/" + Json(pass.upgradeCost).text());
    if (auto bar = in.node<Bar>("lvBar")) bar->animateTo(AM::percent(pass.integral, pass.upgradeCost), kBarSeconds);
}

void pinToEdges(const ByName& in) {
    const double gap = AM::getGapSize().width, notch = std::clamp(Stage::safeArea().x - kUnderNotch, 0.0, kMostNotch);
    in.node("left")->setX(notch - gap);
    for (const char* name : {"right", "sun"})
        if (auto part = in.maybe(name)) part->setX(gap);
}

void buyLevels(Node* from) {
    PassPortPanel* window = windowOf(from);
    if (PD::passCheckConfig.level >= PD::passCheckConfig.maxLv) return TipMg::showTip(LG::txzData::maxLevel);
    if (Ref<BaseGame> panel = window ? Panels::create("TXZBuyLevel") : nullptr) window->addChild(panel);
}

void applyLevel(const Json& reply, int64_t level) {
    PassCheckConfig& pass = PD::passCheckConfig;
    const bool risen = level > pass.level;
    for (int reached = pass.level + 1; reached <= level; ++reached) PD::unlockLvNode.push_back(reached);
    pass.level = int(level);
    pass.integral = reply["integral"].number();
    pass.upgradeCost = reply["upgradeCost"].number();
    Events::dispatch(TM::UPDATE_TXZ_LEVEL, Json{{"upLevel", risen}});
}

void Flower::build(const ByName& in) {
    for (int i = 0; i < kPetals; ++i) {
        petals_.push_back(in.node<Image>("petal_" + std::to_string(i + 1)));
        petals_.back()->setRotation(kFirstPetal - i * 360.0 / kPetals);
    }
}
void Flower::show() {
    const PassCheckConfig& pass = PD::passCheckConfig;
    show(int(AM::percent(pass.integral, pass.upgradeCost) / 100 * kPetals));
}
void Flower::show(int open) {
    for (int i = 0; i < kPetals; ++i) {
        const CheckedPtr<Image>& petal = petals_[size_t(i)];
        petal->setPicture(i < open ? "passtasks/petal" : i == open ? "passtasks/next" : "passtasks/bud");
        if (i >= open || i < open_ || open_ < 0) continue;
        petal->setScale(kPetalStartScale);
        petal->run(Act::ease(Ease::backOut, Act::scaleTo(kPetalSeconds, 1)));
    }
    open_ = open;
}

void Flower::bloom() {
    show(kPetals);
    for (const CheckedPtr<Image>& petal : petals_)
        petal->run(
            Act::sequence({Act::wait(kPetalSeconds), Act::ease(Ease::inOut2, Act::rotateBy(kFlowerTurnSeconds, 360))}));
    petals_.front()->after(kPetalSeconds + kFlowerTurnSeconds, [this] { show(); });
}

std::vector<AM::RewardItem> sumUp(const std::vector<Json>& rewards) {
    std::vector<AM::RewardItem> all;
    for (const Json& reward : rewards) {
        for (const AM::RewardItem& one : AM::rewardItems(reward)) {
            auto same = std::ranges::find(all, one.id, &AM::RewardItem::id);
            if (same == all.end()) all.push_back(one);
            else same->num = same->num.number() + one.num.number();
        }
    }
    return all;
}

void RewardPreview::build(const ByName& in, Node* screen, bool counted) {
    view_ = in.node<ScrollView>("preview");
    screen_ = screen;
    counted_ = counted;
    if (!view_) return;
    for (const auto& [head, item, card] :
         {std::tuple{"baseHead", "item", "passlevels/base"}, {"kingHead", "kingItem", "passlevels/king"}}) {
        Node* grid = view_->add<Node>();
        Section& lot =
            sections_.emplace_back(Section{in.node(item)->detach(), in.node(head), grid, grid->add<Image>(card)});
        lot.grid->setAnchor({0, 0});
        lot.head->reparent(view_->content());
        lot.head->setOrder(kAboveCard);
    }
}

void RewardPreview::show(const std::vector<AM::RewardItem>& base, const std::vector<AM::RewardItem>& king) {
    if (sections_.empty()) return;
    const double heights[] = {fill(sections_[0], base), fill(sections_[1], king)};
    double top = std::max(view_->height(), heights[0] + heights[1]);
    view_->setInnerSize({view_->width(), top});
    for (size_t i = 0; i < sections_.size(); ++i) {
        sections_[i].head->setY(top - (sections_[i].grand ? heights[i] / 2 : kHeadMiddle));
        top -= heights[i];
        sections_[i].grid->setPosition({0, top});
    }
    view_->setPercent({0, 0});
}

double RewardPreview::fill(Section& lot, const std::vector<AM::RewardItem>& goods) {
    lot.grand = !counted_ && !goods.empty() && goods.size() <= kGrand;
    const double height =
        lot.grand ? kGrandCard : kHeaderHeight + kRowHeight * std::max(1.0, std::ceil(double(goods.size()) / kColumns));
    const double grandColumn = (view_->width() - kBesideHead) / double(goods.size());
    lot.card->setSize({view_->width(), height});
    lot.card->setPosition({view_->width() / 2, height / 2});
    while (lot.cells.size() < goods.size()) lot.grid->addChild(lot.cells.emplace_back(lot.sample->clone()));
    for (size_t i = 0; i < lot.cells.size(); ++i) {
        Node* cell = lot.cells[i];
        cell->setVisible(i < goods.size());
        if (i >= goods.size()) continue;
        cell->setPosition(lot.grand ? Vec2{kBesideHead + (double(i) + 0.5) * grandColumn, height / 2}
                                    : Vec2{kFirst + double(i % kColumns) * kColumn,
                                           height - kHeaderHeight - (double(i / kColumns) + 0.5) * kRowHeight});
        const ByName in(cell);
        AM::showItem(in.node("cell"), goods[i].id, goods[i].num, screen_);
        in.setVisible("cell/num", counted_);
        const Item* item = GD::items[goods[i].id];
        in.setText("name", item ? AM::plainName(item->itemName) : "");
        if (lot.grand) showGrand(cell, item);
    }
    return height;
}
}  // namespace Pass
