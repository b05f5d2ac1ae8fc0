#include "src/screens/chat/MessageList.h"

#include <algorithm>

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/features/chat/ChatTexts.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/ByName.h"
#include "src/player/User.h"
#include "src/screens/chat/MessageRows.h"
#include "src/screens/chat/PlayerLine.h"

namespace {
using Type = ChatHistory::chatMsgType;
constexpr int kShowSender[] = {Type::Text, Type::Image, Type::Emogi, Type::Expression, Type::RedEnvelope};
constexpr double kNearTop = 100, kCorner = 92;
constexpr int kDamagedPages = 3;  // that are passed over at once
}  // namespace

void MessageList::build(TableView* table, Node* newTip, Node* layer) {
    layer_ = layer;
    table_ = table;
    newTip_ = newTip;
    rowTemplates_ = MessageRows::loadTemplates();
    table->setOwner({.count = [this] { return int(shownCount_) + gap_; },
                     .size =
                         [this](int index) {
                             return Size{table_->width(), size_t(index) == shownCount_
                                                              ? kCorner
                                                              : MessageRows::heightOf(entries()[size_t(index)])};
                         },
                     .cell =
                         [this](int index) {
                             Ref<TableCell> cell = make<TableCell>();
                             if (size_t(index) < shownCount_) cell->addChild(rowOf(index));
                             return cell;
                         },
                     .tapped = {},
                     .cellSize = {}});
    table->onScroll([this](ScrollView::Event event) {
        if (event == ScrollView::Event::moved && !growing_) scrolled();
    });
    newTip->onClick([this] {
        AM::playSound(TM::CLICK_BUT);
        showNewest();
    });
    showMissedCount(0);
}

const std::vector<ChatEntry>& MessageList::entries() const {
    return ChatHistory::chatContentData[conversation_].entries;
}

Ref<Node> MessageList::rowOf(int index) const {
    return MessageRows::make(entries()[size_t(index)], {.channel = conversation_.first,
                                                        .id = conversation_.second,
                                                        .width = table_->width(),
                                                        .layer = layer_,
                                                        .templates = rowTemplates_.get()});
}

void MessageList::show(int channel, const std::string& id) {
    conversation_ = {channel, id};
    ChatHistory::loadChatTargetBaseData(channel, id);
    showNewest();
}

void MessageList::count() {
    shownCount_ = entries().size();
    gap_ = corner_ && shownCount_ > 0 && entries().back().id == PD::user.accid;
}

void MessageList::keepCornerFree(bool on) {
    if (std::exchange(corner_, on) != on && shownCount_ > 0 && atNewest()) showNewest();
}

void MessageList::showNewest() {
    growing_ = true;
    count();
    table_->reload();
    table_->setOffset(table_->maxOffset());
    growing_ = false;
    showMissedCount(0);
}

bool MessageList::atNewest() const {
    const auto& rows = table_->cells();
    return rows.empty() || size_t(rows.back()->index()) + 1 >= shownCount_;
}

void MessageList::add() {
    const auto& all = entries();
    if (all.size() == shownCount_) return;
    if (all.size() < shownCount_ || all.back().id == PD::user.accid) return showNewest();
    const bool follows = atNewest();
    if (follows && gap_) return showNewest();
    growing_ = true;
    const double above = table_->innerSize().height + table_->offset().y;
    count();
    table_->notifyRowsAdded(0);
    table_->setOffset(follows ? table_->maxOffset() : Vec2{0, above - table_->innerSize().height});
    growing_ = false;
    if (!follows) showMissedCount(missed_ + 1);
}

void MessageList::redraw(const std::function<bool(const ChatEntry&)>& which) {
    for (const Ref<TableCell>& cell : table_->cells()) {
        if (size_t(cell->index()) >= entries().size() || cell->children().empty() ||
            (which && !which(entries()[size_t(cell->index())])))
            continue;
        cell->removeChildren();
        cell->addChild(rowOf(cell->index()));
    }
}

void MessageList::showSenderAgain(const std::string& accid) {
    for (const Ref<TableCell>& cell : table_->cells()) {
        if (size_t(cell->index()) >= entries().size() || cell->children().empty()) continue;
        const ChatEntry& entry = entries()[size_t(cell->index())];
        if (entry.id == accid && std::ranges::find(kShowSender, entry.msgType) != std::end(kShowSender))
            MessageRows::showSender(cell->children().front(), entry);
    }
}

void MessageList::scrolled() {
    if (missed_ > 0 && !table_->cells().empty()) {
        const int below = std::max(0, int(shownCount_) - 1 - table_->cells().back()->index());
        if (below < missed_) showMissedCount(below);
    }
    if (table_->offset().y > table_->minOffset().y + kNearTop) return;
    int earlier = 0;
    for (int tries = 0; earlier == 0 && tries < kDamagedPages; ++tries)
        earlier = ChatHistory::loadChatTargetPrePageData(conversation_.first, conversation_.second);
    if (earlier == 0) return;
    growing_ = true;
    count();
    table_->notifyRowsAdded(earlier);
    growing_ = false;
}

void MessageList::showMissedCount(int count) {
    missed_ = count;
    newTip_->setVisible(count > 0);
    ByName(newTip_).setText("count", LG::chat::newMsgCount + shortCount(count));
}
