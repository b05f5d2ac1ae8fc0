/*
 * Shows the entries of the Notice conversation as a list whose records are indices, so fill()
 * looks an entry up again whenever its cell is filled. A new broadcast rebuilds the indices and
 * puts the old scroll offset back; depending on how much is then hidden above, the list jumps to
 * the top or a tip appears. While the tip is up, a timer watches the offset and takes the tip away
 * near the top.
 */
#include "src/screens/chat/BroadcastPanel.h"

#include <numeric>
#include <utility>

#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/chat/ChatProfiles.h"
#include "src/screens/chat/PlayerLine.h"

namespace {
using Group = ChatHistory::chatGroupType;
constexpr double kRowHeight = 200, kTopPadding = 10;
constexpr int kNameWidth = 18;  // a Chinese character counts 2
constexpr double kScrollCheckSeconds = 0.1;
constexpr int kCardPictures = 2;  // for older broadcasts; the newest has its own

const std::vector<ChatEntry>& broadcasts() {
    return ChatHistory::chatContentData[{Group::Notice, ChatHistory::chatDefaultId}].entries;
}

std::vector<size_t> newestFirst() {
    std::vector<size_t> indices(broadcasts().size());
    // Counts up from the back: three entries give 2, 1, 0.
    std::iota(indices.rbegin(), indices.rend(), 0);
    return indices;
}

// Replaces a character for which iOS has no glyph. Some players separate their words with it.
std::string replaceFiller(std::string text) {
    static const std::string kFiller = "\u3164";
    if (shell().platform() != Platform::ios) return text;
    for (size_t at; (at = text.find(kFiller)) != text.npos;) text.replace(at, kFiller.size(), " ");
    return text;
}
}  // namespace

void BroadcastPanel::onEnter() {
    load("chat/broadcast/broadcast.csb");
    setName("BroadcastPanel");
    AM::fitBg(node("backdrop"));
    const double extraHeight = AM::getGapSize().height;  // on a taller screen, the list reaches further down
    node("bg")->setSize({node("bg")->width(), node("bg")->height() + extraHeight});
    node("bg")->setY(-extraHeight);
    rows_.build({.host = node("bg"),
                 .layout = "chat/broadcast/item.csb",
                 .startPadding = kTopPadding,
                 .muted = true,
                 .emptyHint = node("Image_nullList")},
                [this](ListCell& cell, size_t index) { fill(cell, index); });
    onTap("newTip", [this] { showNewest(); });
    listen(TM::UPDATE_CHAT_NEW_MESSAGE, [this](const Event& event) {
        if (event.value["chatGroupType"].integer() == Group::Notice) onNewBroadcast();
    });
    for (const char* event : {TM::UPDATE_CHAT_INFO_SHOW, TM::GET_PLAYER_INFO_SUCCESS})
        listen(event, [this] { rows_.refresh(); });
    showNewest();
}

void BroadcastPanel::fill(ListCell& cell, size_t index) {
    // The indices date from the last show(), so one may lie past the end if the conversation has
    // become shorter since.
    if (index >= broadcasts().size()) return;
    const ChatEntry& entry = broadcasts()[index];
    const ChatPlayer& sender = ChatHistory::getPlayerInfo(entry.id);
    AM::showHead(cell.node("head"), AM::chatCard(entry.id));
    showPlayerLine(cell, sender, kNameWidth);
    cell.setText("richText", replaceFiller(entry.content));
    cell.setText("Text_time", AM::fmSystemTime(entry.time));
    // Depends on the entry and not on the row, so an older broadcast keeps its picture while it
    // moves down: entry 7 has card-3 in any row but the top one.
    cell.setPicture("card", "broadcasts/card-" + std::to_string(cell.idx == 0 ? 1 : 2 + index % kCardPictures));
    cell.setVisible("string", size_t(cell.idx) + 1 < rows_.records().size());
}

// If the player is reading older broadcasts, they stay in place, and a tip leads to the new one.
void BroadcastPanel::onNewBroadcast() {
    const bool own = !broadcasts().empty() && broadcasts().back().id == PD::user.accid;
    auto list = rows_.list();
    // Must be read before show(). The same offset then means the same rows, even with one more on
    // top.
    const Vec2 offset = list ? list->getContentOffset() : Vec2{};  // measured from the oldest broadcast
    rows_.show(newestFirst());
    if (list) list->setContentOffset(offset);
    // The new row already counts here: besides its 200 points, up to 200 more may be hidden before
    // the player counts as reading older broadcasts.
    if (own || hiddenAbove() <= 2 * kRowHeight) return showNewest();
    showNewTip(true);
}

void BroadcastPanel::showNewest() {
    rows_.show(newestFirst(), {.jumpTo = 0});
    showNewTip(false);
}

double BroadcastPanel::hiddenAbove() const {
    auto list = rows_.list();
    return list ? list->getContentOffset().y - list->getMinOffsetY() : 0;
}

void BroadcastPanel::showNewTip(bool on) {
    setVisible("newTip", on);
    // Without this, another broadcast under a visible tip would start a second timer and lose the
    // id of the first.
    if (scrollTimer_) cancel(std::exchange(scrollTimer_, 0));
    if (on)
        scrollTimer_ = every(kScrollCheckSeconds, [this](double) {
            // This call also cancels the timer it runs in.
            if (hiddenAbove() <= kRowHeight) showNewTip(false);
        });
}

static Panels::Entry panel("BroadcastPanel", [](const Json&) { return make<BroadcastPanel>(); });
