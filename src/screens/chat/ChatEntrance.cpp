// The hall's chat corner: the way in, with its red point, and the latest broadcast beside it.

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
constexpr double kFirstUpdateSeconds = 0.5, kTapGapSeconds = 0.5;
constexpr double kFontSize = 22, kLineHeight = 30;
constexpr double kRestSeconds = 3, kScrollSpeed = 6;  // of a long broadcast: seconds, points a second
constexpr Color kNameColor{255, 255, 255}, kNewsColor{255, 243, 184};

bool unread(int channel) {
    return std::ranges::any_of(ChatHistory::chatContentData, [&](const auto& talk) {
        return talk.first.first == channel && talk.second.unread.count > 0;
    });
}

bool hasOpenEnvelopes(int channel) { return ChatHistory::getNewRedEnvelopeCount(channel) > 0; }

int preferredChannel() {
    if (hasOpenEnvelopes(Group::Server)) return Group::Server;
    return hasOpenEnvelopes(Group::Private) || unread(Group::Private) ? Group::Private : Group::Server;
}

class ChatEntrance : public BaseGame {
public:
    void onEnter() override {
        load("chat/broadcast/chatEntrance.csb")->setPosition({0, 0});  // the hall's corner is where it stands
        onTap(
            "chatBtn", [] { AM::openChatPanel(preferredChannel()); }, kTapGapSeconds);
        onTap(
            "buglebg", [] { AM::openChatPanel(Group::Notice); }, kTapGapSeconds);
        listen(TM::UPDATE_CHAT_NEW_REDENVELOPE_STATE, [this] { showBadges(); });
        listen(TM::UPDATE_CHAT_NEW_MESSAGE_COUNT, [this](const Event& event) {
            showBadges();
            if (updated_ && event.value["chatGroupType"].integer() == Group::Notice) showNewNoticeText();
        });
        after(kFirstUpdateSeconds, [this] {
            updated_ = true;
            showBadges();
            showNewNoticeText();
        });
    }

private:
    void showBadges() {
        setVisible("redPoint", unread(Group::Private) || unread(Group::Notice));
        setVisible("redEnvelope", hasOpenEnvelopes(Group::Server) || hasOpenEnvelopes(Group::Private));
    }

    // The latest broadcast. A long one stands a while, moves up to its end, rests there and begins again.
    void showNewNoticeText() {
        const auto& broadcasts = ChatHistory::chatContentData[{Group::Notice, ChatHistory::chatDefaultId}].entries;
        if (broadcasts.empty()) return;
        const ChatEntry& latest = broadcasts.back();
        auto text = node<RichText>("news");
        text->stopActions();
        text->clear();
        auto say = [&](const std::string& words, Color color) {
            text->push(
                {.color = color, .text = words, .size = kFontSize, .flags = RichText::outline, .outlineColor = color});
        };
        say(AM::fmtStrByte(ChatHistory::getPlayerInfo(latest.id).nickname) + "：", kNameColor);
        say(latest.content, kNewsColor);

        // What is a little too long for one line makes two of like length, unless a long word then needs a third.
        const double wide = node("bugleScroll")->width(), view = node("bugleScroll")->height();
        text->setBox({});
        const double all = text->width();
        text->setBox({all > wide ? std::min(wide, all / 2 + kFontSize) : wide, 0});
        if (text->height() > view) text->setBox({wide, 0});
        const double high = text->height();
        const bool oneLine = high < kLineHeight;
        const Vec2 top{0, oneLine ? (view + high) / 2 : view}, end{0, high};
        text->setPosition(top);
        node("bugle")->setY(node("buglebg")->height() / 2 + (oneLine ? 0 : (view - kLineHeight) / 2));
        if (high <= view) return;
        const auto pass = Act::sequence(
            {Act::moveTo((high - view) / kScrollSpeed, end), Act::wait(kRestSeconds), Act::moveTo(0, top)});
        text->run(Act::sequence(
            {Act::wait(kRestSeconds), Act::call([text = text.get(), pass] { text->run(Act::forever(pass)); })}));
    }

    bool updated_ = false;
};

Panels::Entry entrance("ChatEntrance", [](const Json&) { return make<ChatEntrance>(); });
}  // namespace
