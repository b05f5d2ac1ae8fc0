/*
 * Lays out the rows of a reward in a scroll view and lets the cells appear one by one.
 * `revealReward` finds the nodes in the panel's layout and hands them to a `Reveal`, which
 * prepares the list; an action on `itemPanel` then calls `showNextCell` once for each row.
 * `GridPlan` holds the arithmetic for lines and positions. The last cell triggers `finish`, which
 * unlocks the list and, if the scan found a skin, opens its panel. The caller makes the scan, so
 * it must describe the same rows.
 */
#include "src/features/rewards/RewardGrid.h"

#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/features/rewards/GetSkinPanel.h"
#include "src/parts/goods/RewardCell.h"
#include "src/parts/goods/RewardSnake.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"

namespace {
constexpr int kFewCells = 10, kFewInLine = 5, kManyInLine = 6, kLinesInView = 2;  // up to kFewCells, a line has 5 cells
constexpr double kCellLift = 10;
constexpr double kAppearSeconds = 0.2, kRestSeconds = 0.5, kSecondsPerLine = 0.5;
constexpr double kAppearScale = 1.8;
constexpr double kSwallowSeconds = 0.3;  // for each prize
constexpr int kBehindOrder = -1;

// The positions of the cells. Cells are counted from 0, lines from the top.
struct GridPlan {
    // Ten cells make 2 lines of 5; eleven switch to 6 in a line, which is still 2 lines; thirteen
    // need (13 + 5) / 6 = 3 lines, and the list scrolls. No cells give 0 lines.
    GridPlan(int cells, double pitch) : cells(cells), pitch(pitch) {
        inLine = cells <= kFewCells ? kFewInLine : kManyInLine;
        lines = (cells + inLine - 1) / inLine;
    }
    bool scrolls() const { return lines > kLinesInView; }
    int lineOf(int cell) const { return cell / inLine; }
    Vec2 positionOf(int cell, Size content, double lineHeight) const {
        // A single line is centred by its real number of cells: 3 cells with a pitch of 200 stand
        // at -200, 0 and +200 from the middle. With more lines, the last one is filled from the
        // left, so that its cells stand under those above.
        const int columns = lines == 1 ? cells : inLine;
        const double x = content.width / 2 + (cell % inLine - (columns - 1) / 2.0) * pitch;
        if (lines == 1) return {x, content.height / 2};
        return {x, content.height - lineHeight / 2 - lineOf(cell) * lineHeight + kCellLift};
    }

    int cells, inLine, lines;
    double pitch;
};

// Adds the cells to the list, one with each call of `showNextCell`.
class Reveal {
public:
    Reveal(BaseGame* panel, ScrollView* list, Node* sample, std::vector<RewardRow> rows, const RewardScan& scan,
           double pitch)
        : panel_(panel),
          list_(list),
          sample_(sample),
          rows_(std::move(rows)),
          scan_(scan),
          plan_(int(rows_.size()), pitch) {
        lineHeight_ = list_->height() / kLinesInView;
        list_->removeChildren();
        // At least the height of the view, so that a single line is centred in it. The positions
        // depend on this size, so it must be set before `addSnakes`.
        list_->setInnerSize({list_->width(), std::max(plan_.lines, kLinesInView) * lineHeight_});
        list_->setScrollBarVisible(plan_.scrolls());
        list_->setBounce(plan_.scrolls());
        list_->setClipping(false);
        list_->parent()->setClipping(plan_.scrolls());  // the parent leaves room above the first line
        list_->setDraggable(false);
        sample_->setVisible(false);
        if (sample_->find("glass")) addSnakes();
    }

    void showNextCell() {
        const int cell = shown_++;
        AM::playSound("sound/manghe/getAward.mp3");
        const int line = plan_.lineOf(cell);
        // From the third line on, the first cell of a line moves the content by one line height,
        // so that the new line is in view: with 6 in a line, this happens at cells 12, 18 and so
        // on.
        if (cell % plan_.inLine == 0 && line >= kLinesInView) list_->setOffset(list_->offset() + Vec2{0, lineHeight_});
        Ref<Node> node = sample_->clone();
        node->setVisible(true);
        node->setPosition(plan_.positionOf(cell, list_->innerSize(), lineHeight_));
        node->setScale(kAppearScale);
        list_->addChild(node);
        node->run(Act::scaleTo(kAppearSeconds, 1));
        if (Node* bar = fillRewardCell(node, rows_[size_t(cell)])) progress_.push_back(bar);
        if (!snakes_.empty()) snakes_[size_t(line)]->swallow(cell % plan_.inLine, kSwallowSeconds);
        if (shown_ == plan_.cells) finish();
    }

private:
    // One snake for each line. They look like a single snake that comes back in the next line.
    void addSnakes() {
        const double margin = (Stage::size().width - list_->width()) / 2;
        for (int line = 0; line < plan_.lines; ++line) {
            const int first = line * plan_.inLine;
            auto* snake =
                list_->add<RewardSnake>(PrizeLine{.first = plan_.positionOf(first, list_->innerSize(), lineHeight_),
                                                  .prizes = std::min(plan_.inLine, plan_.cells - first),
                                                  .spacing = plan_.pitch,
                                                  .left = -margin,
                                                  .right = list_->width() + margin,
                                                  .entersFromLeft = line > 0,
                                                  .exitsRight = line + 1 < plan_.lines});
            snake->setOrder(kBehindOrder);
            snakes_.push_back(snake);
        }
    }

    void finish() {
        const double seconds = plan_.lines * kSecondsPerLine;
        // Captures copies instead of `this`: the action that owns this object ends with the last
        // cell, so the object may be gone when the rest is over.
        list_->after(kRestSeconds, [list = list_, seconds, progress = progress_] {
            for (Node* bar : progress) bar->setVisible(true);
            list->setDraggable(true);
            list->scrollToPercent({0, 0}, seconds);
        });
        if (!scan_.skin) return;
        AM::SkinShow show;
        const Item* debris = scan_.skinDebris > 0 ? AM::getDebrisDataBySkinId(scan_.skin) : nullptr;
        if (debris) {
            show.changeId = debris->id;
            show.changeNum = scan_.skinDebris;
        }
        AM::showSkinThemeInfo(panel_, scan_.skin, show);
    }

    BaseGame* panel_;
    ScrollView* list_;
    Node* sample_;
    std::vector<RewardRow> rows_;
    RewardScan scan_;
    // Must stay declared after `rows_`: the constructor takes the number of cells from the member,
    // because the parameter has been moved from by then.
    GridPlan plan_;
    double lineHeight_ = 0;
    int shown_ = 0;
    std::vector<RewardSnake*> snakes_;
    std::vector<Node*> progress_;  // progress bars of skin pieces; hidden until all cells are there
};

ScrollView* listIn(Node* itemPanel) {
    for (const Ref<Node>& child : itemPanel->children()) {
        if (auto* list = dynamic_cast<ScrollView*>(child.get())) return list;
    }
    return nullptr;
}
}  // namespace

RewardScan scanReward(const std::vector<RewardRow>& rows) {
    RewardScan scan;
    for (const RewardRow& row : rows) {
        const int64_t kind = row[0].integer();
        if (kind == TM::SKIN_TYPE) {
            scan.skin = row[1].integer();
            scan.skinDebris = row[2].integer();
        }
        scan.hasSkinGoods |= kind == TM::SKIN_TYPE || kind == TM::SKILL_SKIN_TYPE || kind == TM::DEBRIS_TYPE;
        // Without this, 500 coins would be looked up as the item with the id 500, which might be a
        // chest.
        if (kind == TM::HEART_COIN || kind == TM::HEART_DIAMOND || kind == TM::HEART_ACTCOIN) continue;  // an amount
        const Item* item = GD::items[row[1].integer()];
        if (item && BD::isBox(item->itemTpye)) {
            scan.chest = item->id;
            scan.chestCount = row[2].integer();
        }
    }
    return scan;
}

void revealReward(BaseGame* panel, std::vector<RewardRow> rows, const RewardScan& scan, RevealPace pace) {
    auto itemPanel = AM::getNode(panel, "itemPanel");
    auto sample = AM::getNode(panel, "item");
    ScrollView* list = itemPanel ? listIn(itemPanel) : nullptr;
    if (!list || !sample) return;
    const int count = int(rows.size());
    // Made even for an empty reward, so that the list is cleared and the sample hidden. `count` is
    // read earlier because `rows` is moved here.
    auto reveal = std::make_shared<Reveal>(panel, list, sample, std::move(rows), scan, pace.spacing);
    if (count == 0) return;
    // The callback shares ownership of the `Reveal` and keeps it alive between the cells. The wait
    // comes before each cell, the first too: 10 cells at 0.2 seconds are there after about 2
    // seconds.
    itemPanel->run(Act::repeat(
        count, Act::sequence({Act::wait(pace.secondsPerCell), Act::call([reveal] { reveal->showNextCell(); })})));
}
