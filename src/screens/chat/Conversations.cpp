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
constexpr int kPreviewWidth = 20, kNameWidth = 24;  // width; a Chinese character counts 2
constexpr int kPreviewFormat = TM::STRING_FORMAT_TYPE_CHAR | TM::STRING_FORMAT_TYPE_NUMBER | TM::STRING_FORMAT_TYPE_CN |
                               TM::STRING_FORMAT_TYPE_PUNCTUATION | TM::STRING_FORMAT_TYPE_EMOJI;
constexpr Color kChosenTextColor{199, 97, 17}, kTextColor{106, 108, 165}, kOnline{38, 140, 84}, kAway{140, 142, 165};
constexpr double kSwipeStart = 20, kSwipeToAsk = 50, kOpenShift = 100;  // points that a swipe goes
constexpr double kOpenSeconds = 0.1, kFadeSeconds = 0.2;
}  // namespace

void Conversations::build(Para para) {
    para_ = std::move(para);
    friends_.build({.host = para_.host, .layout = "chat/friend/friend.csb", .empty = para_.empty},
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
    cell.setText("state", unread.count > 0 ? AM::fmtStrByte(unread.content, kPreviewWidth, true, kPreviewFormat)
                          : online         ? "在线"
                                           : "离线");
    const Color ink = chosen ? kChosenTextColor : kTextColor;
    cell.node<Text>("txt_nickname")->setColor(ink);
    cell.node<Text>("state")->setColor(unread.count > 0 ? ink : online ? kOnline : kAway);

    const bool open = confirming_ && accid == swiped_;
    cell.node("slide")->stopActions();
    cell.node("slide")->setX(open ? -kOpenShift : 0);
    cell.setVisible("delete", open);
    cell.node("row")->onTouch(
        [this, &cell, accid](TouchPhase phase, const Touch& touch) { touched(cell, accid, phase, touch); });
}

void Conversations::touched(ListCell& cell, const std::string& accid, TouchPhase phase, const Touch& touch) {
    auto slide = cell.node("slide");
    const Vec2 moved = touch.point - touch.start;
    if (phase == TouchPhase::began) {
        swiped_ = accid;
        confirming_ = false;
        return refresh();
    }
    if (confirming_ || swiped_ != accid) return;  // another friend stands here now
    if (phase == TouchPhase::moved) {
        // The list goes along with the finger: one that goes rather up or down scrolls.
        const bool left = moved.x < -kSwipeStart && -moved.x > std::abs(moved.y) && cell.containsPoint(touch.point);
        slide->setX(left ? moved.x + kSwipeStart : 0);
        if (slide->position().x <= -kSwipeToAsk) askToClear(cell);
        return;
    }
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
    cell.node("row")->setTouchEnabled(false);  // it hears no more of this touch
    cell.node("row")->setTouchEnabled(true);
    cell.node("slide")->run(Act::moveTo(kOpenSeconds, {-kOpenShift, cell.node("slide")->position().y}));
    cell.setVisible("delete", true);
    cell.node("delete")->setOpacity(0);
    cell.node("delete")->run(Act::fadeIn(kFadeSeconds));
    auto closed = [this] {
        confirming_ = false;
        refresh();
    };
    auto clear = [this, accid = swiped_, closed] {
        const bool shown = accid == ChatHistory::privateCurChatId;
        closed();
        ChatHistory::removeChatTarget(Group::Private, accid);
        if (shown) para_.onChanged();
    };
    const std::string name =
        RichText::escaped(AM::fmtStrByte(ChatHistory::getPlayerInfo(swiped_).nickname, kNameWidth));
    DialogMg::showDialog(
        LG::chat::clearTalk[0] + name + LG::chat::clearTalk[1],
        {.showType = DialogMg::custom, .func = ifValid(para_.host, clear), .func2 = ifValid(para_.host, closed)});
}
