/*
 * Draws one row for each private conversation and turns touches on it into a choice or a question
 * about deleting it. build must run first; then show passes the ids to the list, whose rows fill
 * draws and connects to onRowTouch. That leads to choose after a tap and to askToClear after a
 * long enough swipe. The gesture is remembered as a friend's id and a flag, not as a cell, so a
 * refresh can draw the opened row wherever it then stands.
 */
#include "src/screens/chat/Conversations.h"

#include <algorithm>
#include <cmath>

#include "engine/input/Touch.h"
#include "engine/scene/Action.h"
#include "engine/text/RichText.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/features/chat/ChatTexts.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/screens/chat/ChatProfiles.h"
#include "src/screens/chat/PlayerLine.h"

namespace {
using Group = ChatHistory::chatGroupType;
constexpr int kPreviewWidth = 20, kNameWidth = 24;  // a Chinese character counts 2
constexpr int kPreviewFormat = TM::STRING_FORMAT_TYPE_CHAR | TM::STRING_FORMAT_TYPE_NUMBER | TM::STRING_FORMAT_TYPE_CN |
                               TM::STRING_FORMAT_TYPE_PUNCTUATION | TM::STRING_FORMAT_TYPE_EMOJI;
constexpr Color kChosenColor{199, 97, 17}, kTextColor{106, 108, 165}, kOnlineColor{38, 140, 84},
    kOfflineColor{140, 142, 165};
constexpr double kSwipeStart = 20, kSwipeToAsk = 50, kOpenShift = 100;  // swipe distances in points
constexpr double kOpenSeconds = 0.1, kFadeSeconds = 0.2;
}  // namespace

void Conversations::build(Para para) {
    para_ = std::move(para);
    friends_.build({.host = para_.host, .layout = "chat/friend/friend.csb", .emptyHint = para_.empty},
                   [this](ListCell& cell, const std::string& accid) { fill(cell, accid); });
}

void Conversations::show() { friends_.show(ChatHistory::privateChatList); }

void Conversations::fill(ListCell& cell, const std::string& accid) {
    const AM::PlayerCard card = AM::chatCard(accid);
    AM::showPlayer(cell, card);
    const bool chosen = accid == ChatHistory::privateCurChatId;
    const ChatHistory::Unread& unread = ChatHistory::chatContentData[{Group::Private, accid}].unread;
    cell.setVisible("chosen", chosen);
    cell.setVisible("unread", unread.count > 0);
    showBadge(cell.node("unread"), unread.count);
    const bool online = ChatHistory::checkOnline(accid);
    const Color textColor = chosen ? kChosenColor : kTextColor;
    cell.node<Text>("txt_nickname")->setColor(textColor);
    if (unread.count > 0) {
        cell.setText("state", AM::fmtStrByte(unread.content, kPreviewWidth, true, kPreviewFormat));
        cell.node<Text>("state")->setColor(textColor);
    } else {
        cell.setText("state", online ? "在线" : "离线");
        cell.node<Text>("state")->setColor(online ? kOnlineColor : kOfflineColor);
    }

    const bool open = confirming_ && accid == swiped_;
    // Actions stop first, as a move begun by askToClear would otherwise go on and shift a row that
    // may now show another friend.
    cell.node("slide")->stopActions();
    cell.node("slide")->setX(open ? -kOpenShift : 0);
    cell.setVisible("delete", open);
    cell.node("row")->onTouch(
        [this, &cell, accid](TouchPhase phase, const Touch& touch) { onRowTouch(cell, accid, phase, touch); });
}

void Conversations::onRowTouch(ListCell& cell, const std::string& accid, TouchPhase phase, const Touch& touch) {
    auto slide = cell.node("slide");
    const Vec2 moved = touch.point - touch.start;
    // A new touch closes a row left open: refresh lets fill draw it again with `confirming_` off.
    if (phase == TouchPhase::began) {
        swiped_ = accid;
        confirming_ = false;
        return refresh();
    }
    if (confirming_ || swiped_ != accid) return;  // the row shows another friend now
    if (phase == TouchPhase::moved) {
        // A finger that moves mainly up or down scrolls the list instead.
        const bool isSwipe = moved.x < -kSwipeStart && -moved.x > std::abs(moved.y) && cell.containsPoint(touch.point);
        // Adding the 20 points of the threshold lets the row start from 0 without a jump. At
        // moved.x = -70 it stands at -50, where askToClear takes over.
        slide->setX(isSwipe ? moved.x + kSwipeStart : 0);
        if (slide->position().x <= -kSwipeToAsk) askToClear(cell);
        return;
    }
    // Any other phase ends the gesture: the row returns, and only a touch that ended less than 20
    // points from its start counts as a tap.
    slide->setX(0);
    if (phase == TouchPhase::ended && AM::getLineSize(touch.start, touch.point) < kSwipeStart) choose(accid);
}

void Conversations::choose(const std::string& accid) {
    AM::playSound(TM::CLICK_BUT);
    if (accid == ChatHistory::privateCurChatId) return;
    ChatHistory::setPrivateCurChatId(accid);
    para_.onChanged();
}

void Conversations::askToClear(ListCell& cell) {
    confirming_ = true;
    cell.node("row")->setTouchEnabled(false);  // the row gets no more events of this touch
    cell.node("row")->setTouchEnabled(true);
    cell.node("slide")->run(Act::moveTo(kOpenSeconds, {-kOpenShift, cell.node("slide")->position().y}));
    cell.setVisible("delete", true);
    cell.node("delete")->setOpacity(0);
    cell.node("delete")->run(Act::fadeIn(kFadeSeconds));
    // The flag is cleared before the refresh, because fill reads it to decide which row stays
    // open.
    auto onDialogClosed = [this] {
        confirming_ = false;
        refresh();
    };
    // The id is copied, since `swiped_` may name another friend by the time the dialog is
    // answered. `wasOpen` is read before the removal, so it tells what was open until then.
    auto onConfirmed = [this, accid = swiped_, onDialogClosed] {
        const bool wasOpen = accid == ChatHistory::privateCurChatId;
        onDialogClosed();
        ChatHistory::removeChatTarget(Group::Private, accid);
        if (wasOpen) para_.onChanged();
    };
    // The name is shortened before escaping; the other way round, the cut could fall inside an
    // escape sequence.
    const std::string name =
        RichText::escaped(AM::fmtStrByte(ChatHistory::getPlayerInfo(swiped_).nickname, kNameWidth));
    // Both callbacks capture `this` and are therefore bound to the host through ifValid.
    DialogMg::showDialog(LG::chat::clearTalk[0] + name + LG::chat::clearTalk[1],
                         {.showType = DialogMg::custom,
                          .func = ifValid(para_.host, onConfirmed),
                          .func2 = ifValid(para_.host, onDialogClosed)});
}
