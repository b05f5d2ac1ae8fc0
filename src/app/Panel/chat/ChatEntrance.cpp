// The hall's chat corner: the way in, with its red point, and the latest broadcast beside it.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/app/Panel/chat/ChatProfiles.h"
#include "src/app/Player/ChatEnvelopes.h"
#include "src/app/Player/ChatHistory.h"
#include "src/app/Tools/AM/Text.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"

namespace {
using Group = ChatHistory::chatGroupType;
constexpr double kFirstLook = 0.5, kGuard = 0.5;

// A channel can hold several conversations, one for each friend, so every entry with this channel
// is looked at.
bool unread(int channel) {
    return std::ranges::any_of(ChatHistory::chatContentData, [&](const auto& talk) {
        return talk.first.first == channel && talk.second.unread.count > 0;
    });
}

bool openEnvelopes(int channel) { return ChatHistory::getNewRedEnvelopeCount(channel) > 0; }

// Red envelopes of the whole server come first, then anything waiting from friends. With an
// envelope in both it is Server; with only an unread private message it is Private; with nothing
// it is Server again.
int mostWanted() {
    if (openEnvelopes(Group::Server)) return Group::Server;
    return openEnvelopes(Group::Private) || unread(Group::Private) ? Group::Private : Group::Server;
}

// Keeps no state of its own: each of the three events redraws the whole corner from ChatHistory.
class ChatEntrance : public BaseGame {
public:
    void onEnter() override {
        load("chat/broadcast/chatEntrance.csb")->setPosition({0, 0});  // the hall's corner is where it stands
        onTap("chatBtn", [] { AM::openChatPanel(mostWanted()); }, kGuard);
        onTap("buglebg", [] { AM::openChatPanel(Group::Notice); }, kGuard);
        listen(TM::UPDATE_CHAT_NEW_MESSAGE_COUNT, [this] { showNews(); });
        listen(TM::UPDATE_CHAT_NEW_MESSAGE, [this] { showNews(); });
        listen(TM::UPDATE_CHAT_NEW_REDENVELOPE_STATE, [this] { showNews(); });
        // Draws the corner once without waiting for an event, which may not come for a while.
        after(kFirstLook, [this] { showNews(); });
    }

private:
    void showNews() {
        // Unread talk of the whole server or the family does not light the point.
        setVisible("redPoint", unread(Group::Private) || unread(Group::Notice));
        setVisible("redEnvelope", openEnvelopes(Group::Server) || openEnvelopes(Group::Private));
        // Uses find, because looking up with [] would add an empty conversation.
        auto talk = ChatHistory::chatContentData.find({Group::Notice, ChatHistory::chatDefaultId});
        const bool some = talk != ChatHistory::chatContentData.end() && !talk->second.entries.empty();
        setVisible("buglebg", some);
        // Must return here, as back() needs at least one entry.
        if (!some) return;
        const ChatEntry& latest = talk->second.entries.back();
        setText("name", AM::fmtStrByte(ChatHistory::getPlayerInfo(latest.id).nickname) + "：");
        setText("news", latest.content);
    }
};

Panels::Entry entrance("ChatEntrance", [](const Json&) { return make<ChatEntrance>(); });
}  // namespace
