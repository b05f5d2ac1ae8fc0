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
    looks_ = MessageRows::looks();
    table->setOwner({.count = [this] { return int(shown_) + gap_; },
                     .size =
                         [this](int index) {
                             return Size{table_->width(), size_t(index) == shown_
                                                              ? kCorner
                                                              : MessageRows::heightOf(entries()[size_t(index)])};
                         },
                     .cell =
                         [this](int index) {
                             Ref<TableCell> cell = make<TableCell>();
                             if (size_t(index) < shown_) cell->addChild(rowOf(index));
                             return cell;
                         },
                     .tapped = {},
                     .each = {}});
    table->onScroll([this](ScrollView::Event event) {
        if (event == ScrollView::Event::moved && !growing_) scrolled();
    });
    newTip->onClick([this] {
        AM::playSound(TM::CLICK_BUT);
        showNewest();
    });
    tellMissed(0);
}

const std::vector<ChatEntry>& MessageList::entries() const { return ChatHistory::chatContentData[talk_].entries; }

Ref<Node> MessageList::rowOf(int index) const {
    return MessageRows::make(
        entries()[size_t(index)],
        {.channel = talk_.first, .id = talk_.second, .width = table_->width(), .layer = layer_, .looks = looks_.get()});
}

void MessageList::show(int channel, const std::string& id) {
    talk_ = {channel, id};
    ChatHistory::loadChatTargetBaseData(channel, id);
    showNewest();
}

void MessageList::count() {
    shown_ = entries().size();
    gap_ = corner_ && shown_ > 0 && entries().back().id == PD::user.accid;
}

void MessageList::keepCornerFree(bool on) {
    if (std::exchange(corner_, on) != on && shown_ > 0 && atNewest()) showNewest();
}

void MessageList::showNewest() {
    growing_ = true;
    count();
    table_->reload();
    table_->setOffset(table_->maxOffset());
    growing_ = false;
    tellMissed(0);
}

bool MessageList::atNewest() const {
    const auto& rows = table_->cells();
    return rows.empty() || size_t(rows.back()->index()) + 1 >= shown_;
}

void MessageList::add() {
    const auto& all = entries();
    if (all.size() == shown_) return;
    if (all.size() < shown_ || all.back().id == PD::user.accid) return showNewest();
    const bool follows = atNewest();
    if (follows && gap_) return showNewest();
    growing_ = true;
    const double above = table_->innerSize().height + table_->offset().y;
    count();
    table_->grown(0);
    table_->setOffset(follows ? table_->maxOffset() : Vec2{0, above - table_->innerSize().height});
    growing_ = false;
    if (!follows) tellMissed(missed_ + 1);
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
        const int below = std::max(0, int(shown_) - 1 - table_->cells().back()->index());
        if (below < missed_) tellMissed(below);
    }
    if (table_->offset().y > table_->minOffset().y + kNearTop) return;
    int earlier = 0;
    for (int tries = 0; earlier == 0 && tries < kDamagedPages; ++tries)
        earlier = ChatHistory::loadChatTargetPrePageData(talk_.first, talk_.second);
    if (earlier == 0) return;
    growing_ = true;
    count();
    table_->grown(earlier);
    growing_ = false;
}

void MessageList::tellMissed(int count) {
    missed_ = count;
    newTip_->setVisible(count > 0);
    ByName(newTip_).setText("count", LG::chat::newMsgCount + shortCount(count));
}
