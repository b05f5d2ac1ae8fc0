/*
 * Feeds a table from the stored entries of one conversation and decides where the view stands when
 * they change. The table asks for its rows through callbacks that read shown_, channel_ and id_,
 * so new entries reach the screen only once shown_ is raised and the table reloaded. build() has
 * to run before show(), which sets the conversation and jumps to its end. update() and
 * readEarlier() instead work out an offset that keeps the same messages under the reader's eyes.
 */
#include "src/app/Panel/chat/MessageList.h"

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/app/Panel/chat/MessageRows.h"
#include "src/app/Player/User.h"
#include "src/ui_extends/ByName.h"

namespace {
constexpr double kNear = 60;  // so close to the end, the list follows the newest
constexpr int kMostCounted = 99;
}  // namespace

void MessageList::build(TableView* table, Node* newTip, Node* layer) {
    layer_ = layer;
    table_ = table;
    newTip_ = newTip;
    // The table gets shown_ and not entries().size(): until update() runs, its rows and offsets
    // must match the last reload.
    table->setOwner({.count = [this] { return int(shown_); },
                     .size = [this](int index) { return Size{table_->width(), MessageRows::heightOf(entries()[size_t(index)])}; },
                     .cell =
                         [this](int index) {
                             Ref<TableCell> cell = make<TableCell>();
                             cell->addChild(MessageRows::make(entries()[size_t(index)], channel_, id_, table_->width(), layer_));
                             return cell;
                         },
                     .tapped = {},
                     .each = {}});
    table->onScroll([this](ScrollView::Event event) {
        if (event != ScrollView::Event::atRest) return;
        if (table_->offset().y >= table_->maxOffset().y - kNear) tellMissed(0);
        if (table_->offset().y <= table_->minOffset().y + 1) readEarlier();
    });
    newTip->onClick([this] { showNewest(); });
    tellMissed(0);
}

const std::vector<ChatEntry>& MessageList::entries() const { return ChatHistory::chatContentData[{channel_, id_}].entries; }

void MessageList::show(int channel, const std::string& id) {
    channel_ = channel;
    id_ = id;
    ChatHistory::loadChatTargetBaseData(channel, id);
    showNewest();
}

void MessageList::showNewest() {
    shown_ = entries().size();
    table_->reload();
    table_->setOffset(table_->maxOffset());
    tellMissed(0);
}

void MessageList::update() {
    const auto& all = entries();
    const Vec2 offset = table_->offset();
    const bool reading = offset.y < table_->maxOffset().y - kNear;
    // With fewer entries than shown_ the table would ask for rows past the end, so the list starts
    // afresh. The player's own message also leads to the end, even from further up.
    if (all.size() < shown_ || !reading || (all.size() > shown_ && all.back().id == PD::user.accid)) return showNewest();
    double more = 0;
    for (size_t i = shown_; i < all.size(); ++i) more += MessageRows::heightOf(all[i]);
    const int news = int(all.size() - shown_);
    shown_ = all.size();
    table_->reload();
    // Offsets count from the newest, so a new text row of 98 points turns -500 into -598 for the
    // same view.
    table_->setOffset({offset.x, offset.y - more});
    if (news > 0) tellMissed(missed_ + 1);
}

void MessageList::readEarlier() {
    if (ChatHistory::loadChatTargetPrePageData(channel_, id_) == 0) return;
    const Vec2 offset = table_->offset();  // it counts from the newest, which stays where it is
    shown_ = entries().size();
    table_->reload();
    table_->setOffset(offset);
}

void MessageList::tellMissed(int count) {
    missed_ = count;
    newTip_->setVisible(count > 0);
    const std::string number = count > kMostCounted ? "99+" : std::to_string(count);
    ByName(newTip_).setText("count", number + "条新消息");
}
