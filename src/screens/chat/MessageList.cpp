/*
 * Keeps a table of message rows in step with the entries of one conversation. build connects the
 * table to the row callbacks, and show chooses the conversation. The table works with
 * `entryCount_`, a count taken from ChatHistory that may lag behind the entries, so showNewest,
 * showAdded and onScrolled first renew it and then tell the table. They do so with `isUpdating_`
 * set, which keeps the scroll events they cause away from onScrolled.
 */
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
constexpr int kTypesWithSender[] = {Type::Text, Type::Image, Type::Emogi, Type::Expression, Type::RedEnvelope};
constexpr double kLoadDistance = 100, kEmptyRowHeight = 92;
constexpr int kMaxDamagedPages = 3;  // skipped at a time
}  // namespace

void MessageList::build(CheckedPtr<TableView> table, CheckedPtr<Node> newTip, Node* layer) {
    layer_ = layer;
    table_ = table;
    newTip_ = newTip;
    rowTemplates_ = MessageRows::loadTemplates();
    // The callbacks hold `this`, so the list must stay in place as long as the table calls them.
    // `hasEmptyRow_` counts as 0 or 1: 30 entries and the empty row make 31 table rows.
    table->setOwner({.count = [this] { return int(entryCount_) + hasEmptyRow_; },
                     .size =
                         [this](int index) {
                             return Size{table_->width(), heightOf(index)};
                         },
                     .cell = [this](int index) { return createCell(index); },
                     .tapped = {},
                     .cellSize = {}});
    // Without the check, setting the offset during an update could lead back into onScrolled and
    // load another page halfway through.
    table->onScroll([this](ScrollView::Event event) {
        if (event == ScrollView::Event::moved && !isUpdating_) onScrolled();
    });
    newTip->onClick([this] {
        AM::playSound(TM::CLICK_BUT);
        showNewest();
    });
    showMissedCount(0);
}

double MessageList::heightOf(int index) const {
    return size_t(index) == entryCount_ ? kEmptyRowHeight : MessageRows::heightOf(entries()[size_t(index)]);
}

Ref<TableCell> MessageList::createCell(int index) const {
    Ref<TableCell> cell = make<TableCell>();
    // The empty row stays without a child, which is how redraw and refreshSender recognise it.
    if (size_t(index) < entryCount_) cell->addChild(rowOf(index));
    return cell;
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

void MessageList::updateRowCount() {
    entryCount_ = entries().size();
    hasEmptyRow_ = isCornerFree_ && entryCount_ > 0 && entries().back().id == PD::user.accid;
}

void MessageList::keepCornerFree(bool on) {
    if (isCornerFree_ == on) return;
    isCornerFree_ = on;
    // A player who reads earlier messages isn't moved; the empty row then comes or goes with the
    // next updateRowCount.
    if (entryCount_ > 0 && atNewest()) showNewest();
}

void MessageList::showNewest() {
    isUpdating_ = true;
    updateRowCount();
    table_->reload();
    table_->setOffset(table_->maxOffset());
    isUpdating_ = false;
    showMissedCount(0);
}

bool MessageList::atNewest() const {
    const auto& rows = table_->cells();
    // With 30 entries, a last cell of 29, or the empty row at 30, counts as newest. So does a
    // table without cells.
    return rows.empty() || size_t(rows.back()->index()) + 1 >= entryCount_;
}

void MessageList::showAdded() {
    const auto& messages = entries();
    if (messages.size() == entryCount_) return;
    // back() is reached only when there are more messages than before, so the vector isn't empty.
    if (messages.size() < entryCount_ || messages.back().id == PD::user.accid) return showNewest();
    const bool wasAtNewest = atNewest();
    // A message from someone else takes the place of the empty row: 30 + 1 rows become 31 + 0, so
    // the count shows no added row and the table is loaded afresh.
    if (wasAtNewest && hasEmptyRow_) return showNewest();
    isUpdating_ = true;
    // Measured before the rows are added, to keep the view still: a height of 1000 and an offset
    // of -400 give 600; a new row of 98 makes the height 1098 and the offset -498.
    const double distanceFromTop = table_->innerSize().height + table_->offset().y;
    updateRowCount();
    table_->notifyRowsAdded(0);
    table_->setOffset(wasAtNewest ? table_->maxOffset() : Vec2{0, distanceFromTop - table_->innerSize().height});
    isUpdating_ = false;
    if (!wasAtNewest) showMissedCount(missedCount_ + 1);
}

void MessageList::redraw(const std::function<bool(const ChatEntry&)>& filter) {
    for (const Ref<TableCell>& cell : table_->cells()) {
        if (size_t(cell->index()) >= entries().size() || cell->children().empty() ||
            (filter && !filter(entries()[size_t(cell->index())])))
            continue;
        cell->removeChildren();
        cell->addChild(rowOf(cell->index()));
    }
}

void MessageList::refreshSender(const std::string& accid) {
    for (const Ref<TableCell>& cell : table_->cells()) {
        if (size_t(cell->index()) >= entries().size() || cell->children().empty()) continue;
        const ChatEntry& entry = entries()[size_t(cell->index())];
        // Only the sender's parts are drawn again, so a text that scrolls in its bubble goes on.
        if (entry.id == accid && std::ranges::find(kTypesWithSender, entry.msgType) != std::end(kTypesWithSender))
            MessageRows::showSender(cell->children().front(), entry);
    }
}

void MessageList::onScrolled() {
    if (missedCount_ > 0 && !table_->cells().empty()) {
        // With 30 entries and cell 26 last in view, 3 messages are below. The empty row would give
        // -1, hence the max. The count can only fall here.
        const int below = std::max(0, int(entryCount_) - 1 - table_->cells().back()->index());
        if (below < missedCount_) showMissedCount(below);
    }
    if (table_->offset().y > table_->minOffset().y + kLoadDistance) return;
    int addedCount = 0;
    for (int tries = 0; addedCount == 0 && tries < kMaxDamagedPages; ++tries)
        addedCount = ChatHistory::loadChatTargetPrePageData(conversation_.first, conversation_.second);
    if (addedCount == 0) return;
    isUpdating_ = true;
    updateRowCount();
    // The earlier messages stand before the old ones, whose indexes grow by addedCount; showAdded
    // passes 0, as its rows come last.
    table_->notifyRowsAdded(addedCount);
    isUpdating_ = false;
}

void MessageList::showMissedCount(int count) {
    missedCount_ = count;
    newTip_->setVisible(count > 0);
    ByName(newTip_).setText("count", LG::chat::newMsgCount + shortCount(count));
}
