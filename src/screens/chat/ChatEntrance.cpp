// The chat corner of the hall: a button that opens the chat, with its badges, and the latest broadcast beside it.

#include <algorithm>

#include "engine/text/RichText.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/features/chat/ChatEnvelopes.h"
#include "src/features/chat/ChatHistory.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/chat/ChatProfiles.h"

namespace {
using Group = ChatHistory::chatGroupType;
constexpr double kFirstUpdateDelaySeconds = 0.5, kTapGapSeconds = 0.5;
constexpr double kFontSize = 22, kLineHeight = 30;
constexpr double kPauseSeconds = 3, kScrollSpeed = 6;  // of a long broadcast; the speed in points per second
constexpr Color kNameColor{255, 255, 255}, kBroadcastColor{255, 243, 184};

bool hasUnread(int channel) {
    return std::ranges::any_of(ChatHistory::chatContentData, [&](const auto& conversation) {
        return conversation.first.first == channel && conversation.second.unread.count > 0;
    });
}

bool hasOpenEnvelopes(int channel) { return ChatHistory::getNewRedEnvelopeCount(channel) > 0; }

int preferredChannel() {
    if (hasOpenEnvelopes(Group::Server)) return Group::Server;
    return hasOpenEnvelopes(Group::Private) || hasUnread(Group::Private) ? Group::Private : Group::Server;
}

class ChatEntrance : public BaseGame {
public:
    void onEnter() override {
        load("chat/broadcast/chatEntrance.csb")->setPosition({0, 0});  // the hall positions the whole panel
        onTap(
            "chatBtn", [] { AM::openChatPanel(preferredChannel()); }, kTapGapSeconds);
        onTap(
            "buglebg", [] { AM::openChatPanel(Group::Notice); }, kTapGapSeconds);
        listen(TM::UPDATE_CHAT_NEW_REDENVELOPE_STATE, [this] { showBadges(); });
        listen(TM::UPDATE_CHAT_NEW_MESSAGE_COUNT, [this](const Event& event) {
            showBadges();
            if (updated_ && event.value["chatGroupType"].integer() == Group::Notice) showNewNoticeText();
        });
        after(kFirstUpdateDelaySeconds, [this] {
            updated_ = true;
            showBadges();
            showNewNoticeText();
        });
    }

private:
    void showBadges() {
        setVisible("redPoint", hasUnread(Group::Private) || hasUnread(Group::Notice));
        setVisible("redEnvelope", hasOpenEnvelopes(Group::Server) || hasOpenEnvelopes(Group::Private));
    }

    // Shows the latest broadcast. A long one pauses, scrolls up to its end, pauses again, and starts over.
    void showNewNoticeText() {
        const auto& broadcasts = ChatHistory::chatContentData[{Group::Notice, ChatHistory::chatDefaultId}].entries;
        if (broadcasts.empty()) return;
        const ChatEntry& latest = broadcasts.back();
        auto text = node<RichText>("news");
        text->stopActions();
        text->clear();
        auto append = [&](const std::string& part, Color color) {
            text->push(
                {.color = color, .text = part, .size = kFontSize, .flags = RichText::outline, .outlineColor = color});
        };
        append(AM::fmtStrByte(ChatHistory::getPlayerInfo(latest.id).nickname) + "：", kNameColor);
        append(latest.content, kBroadcastColor);

        // A text that is slightly too long for one line is split into two lines of similar length, unless a long word
        // would then cause a third line.
        const double maxWidth = node("bugleScroll")->width(), viewHeight = node("bugleScroll")->height();
        text->setBox({});
        const double lineWidth = text->width();
        text->setBox({lineWidth > maxWidth ? std::min(maxWidth, lineWidth / 2 + kFontSize) : maxWidth, 0});
        if (text->height() > viewHeight) text->setBox({maxWidth, 0});
        const double textHeight = text->height();
        const bool oneLine = textHeight < kLineHeight;
        const Vec2 start{0, oneLine ? (viewHeight + textHeight) / 2 : viewHeight}, end{0, textHeight};
        text->setPosition(start);
        node("bugle")->setY(node("buglebg")->height() / 2 + (oneLine ? 0 : (viewHeight - kLineHeight) / 2));
        if (textHeight <= viewHeight) return;
        const auto scrollOnce = Act::sequence({Act::moveTo((textHeight - viewHeight) / kScrollSpeed, end),
                                               Act::wait(kPauseSeconds), Act::moveTo(0, start)});
        text->run(Act::sequence({Act::wait(kPauseSeconds),
                                 Act::call([text = text.get(), scrollOnce] { text->run(Act::forever(scrollOnce)); })}));
    }

    bool updated_ = false;
};

Panels::Entry entrance("ChatEntrance", [](const Json&) { return make<ChatEntrance>(); });
}  // namespace
