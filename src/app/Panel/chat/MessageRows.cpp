/*
 * Builds a chat row by cloning a template from one layout and filling in its named parts. lookOf()
 * sorts the kinds of message: null means a plain centred note, a name leads to a template that
 * shows the sender as well. The table asks for heights and rows separately, so heightOf() and
 * make() both go through lookOf() and have to agree on each kind. Texts, emojis, red envelopes and
 * invitations then part ways in make().
 */
#include "src/app/Panel/chat/MessageRows.h"

#include <ctime>

#include "engine/base/Clock.h"
#include "engine/layout/Layouts.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/app/Panel/chat/ChatProfiles.h"
#include "src/app/Panel/chat/RedEnvelopes.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/ChatHistory.h"
#include "src/app/Player/ChatTexts.h"
#include "src/app/Player/Family.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/ItemTexts.h"
#include "src/app/Tools/AM/PlayerRow.h"
#include "src/app/Tools/Languages.h"
#include "src/app/Tools/Panels.h"
#include "src/app/views/MainScene.h"

namespace {
using Group = ChatHistory::chatGroupType;
using Type = ChatHistory::chatMsgType;
constexpr double kNote = 44, kMessage = 98, kEmoji = 118, kCard = 140;
constexpr double kMargins = 70, kNarrowest = 120, kWidest = 748;  // of a bubble
constexpr double kPause = 2, kSlide = 50;                         // a text too long for it: seconds, points a second
constexpr int kWholeName = 60, kMinute = 60, kHour = 3600, kHasFamily = 10048;
constexpr const char* kPositions[] = {"", " (族长)", " (副族长)", " (长老)", " (成员)"};

const char* lookOf(const ChatEntry& entry) {
    switch (entry.msgType) {
        case Type::Text:
        case Type::Emogi_Text:
            return "Text";
        case Type::Emogi:
        case Type::Expression:
            return "Emogi";
        case Type::RedEnvelope:
            return "RedEnvelope";
        case Type::Family_Invite:
        case Type::Family_created:
            return "FamilyInvite";
        // A kind that isn't listed above becomes a note, 44 points high, with its content as plain
        // text.
        default:
            return nullptr;
    }
}

Ref<Node> look(const std::string& name) {
    // The layout is loaded once and kept, and rows get clones, so filling one leaves the template
    // as it was. A name it lacks gives an empty node instead of null.
    static Ref<Node> all;
    if (!all) all = Layouts::load("chat/chat/ChatWidget.csb");
    Node* found = all ? all->find(name) : nullptr;
    Ref<Node> row = found ? found->clone() : make<Node>();
    row->setVisible(true);
    return row;
}

void showSender(const ByName& row, const ChatEntry& entry) {
    const AM::PlayerCard card = AM::chatCard(entry.id);
    AM::showPlayer(row, card, kWholeName);
    // Only pos 1 to 4 add a title; with other values the name stays as showPlayer() wrote it.
    if (entry.pos > 0 && size_t(entry.pos) < std::size(kPositions))
        row.setText("txt_nickname", card.nickname + kPositions[entry.pos]);
}

// The bubble is as wide as its text; in a private conversation a longer one slides through it.
void showText(const ByName& row, const ChatEntry& entry, int channel) {
    auto text = row.node<Text>("content");
    text->setText(entry.content);
    // In a private conversation a text 800 wide gets a strip of 678 and a bubble of 748, and the
    // remaining 122 points slide by in 2.44 seconds. Elsewhere strip equals wide and the text
    // stays still.
    const double wide = text->width(), most = channel == Group::Private ? kWidest - kMargins : wide;
    const double strip = std::min(wide, most);
    row.node("strip")->setSize({strip, row.node("strip")->height()});
    auto bubble = row.node("bubble");
    bubble->setSize({std::max(kNarrowest, strip + kMargins), bubble->height()});
    if (strip >= wide) return;
    const Vec2 start = text->position();
    // The last step jumps back to the saved start, since moveBy() leaves the text shifted to the
    // left.
    text->run(Act::forever(Act::sequence({Act::wait(kPause), Act::moveBy((wide - strip) / kSlide, {strip - wide, 0}),
                                          Act::wait(kPause), Act::moveTo(0, start)})));
}

void showInvitation(const ByName& row, const ChatEntry& entry) {
    row.setText("title", entry.title);
    row.setText("content", entry.content);
    row.onTap("card", [entry] {
        if (PD::ownFamily()) return TipMg::showTip(AM::setLanguage(kHasFamily));
        Panels::open("ApplyFamilyPanel", {{"fromChat", true}, {"chatData", entry.record()}}, MainScene::root());
    });
}
}  // namespace

namespace MessageRows {
double heightOf(const ChatEntry& entry) {
    const char* name = lookOf(entry);
    if (!name) return kNote;
    if (entry.msgType == Type::Text || entry.msgType == Type::Emogi_Text) return kMessage;
    return entry.msgType == Type::Emogi || entry.msgType == Type::Expression ? kEmoji : kCard;
}

std::string timeText(int64_t time, int64_t now) {
    auto local = [](int64_t seconds) {
        const std::time_t at = seconds;
        std::tm parts{};
        // localtime_r() fills the caller's own struct; localtime() could hand out the same one for
        // both then and today.
        localtime_r(&at, &parts);
        return parts;
    };
    const std::tm then = local(time), today = local(now);
    char clock[8];
    std::strftime(clock, sizeof clock, "%H:%M", &then);
    // The calendar day counts, not 24 hours: at 00:01 a message from 23:59 shows its date and
    // clock time rather than two minutes.
    if (then.tm_year != today.tm_year || then.tm_yday != today.tm_yday)
        return std::to_string(then.tm_mon + 1) + "月" + std::to_string(then.tm_mday) + "日 " + clock;
    if (now - time < kMinute) return "刚刚";
    // 150 seconds give 2 minutes and exactly 3600 still give 60; from 3601 on the clock time
    // stands here.
    return now - time <= kHour ? std::to_string((now - time) / kMinute) + "分钟前" : clock;
}

Ref<Node> make(const ChatEntry& entry, int channel, const std::string& id, double width, Node* layer) {
    const char* name = lookOf(entry);
    const bool own = entry.id == PD::user.accid;
    // The player's own text asks for "OwnTextWidget", another player's for "TextWidget".
    Ref<Node> row = look(name ? std::string(own ? "Own" : "") + name + "Widget" : "SysTipWidget");
    const ByName parts(row.get());
    if (!name) {
        const bool mark = entry.msgType == Type::Time;
        parts.setText("content", mark ? timeText(entry.time, Clock::seconds()) : entry.content);
        row->setPosition({width / 2, 0});
        return row;
    }
    row->setPosition({own ? width : 0, 0});
    showSender(parts, entry);
    switch (entry.msgType) {
        case Type::Text:
        case Type::Emogi_Text:
            showText(parts, entry, channel);
            break;
        case Type::Emogi:
        case Type::Expression:
            parts.setPicture("emoji", "chat/emoji-" + std::to_string(entry.animiId));
            break;
        case Type::RedEnvelope:
            parts.setText("tip", entry.tip);
            // The state comes with the entry and serves as an index, so it is held between 0 and
            // 3.
            parts.setText("state", LG::chat::redbagTip[size_t(std::clamp(entry.over, 0, 3))]);
            parts.onTap("card", alive(layer, [layer, channel, id, entry] { openRedEnvelope(layer, channel, id, entry); }));
            break;
        default:
            showInvitation(parts, entry);
    }
    return row;
}
}  // namespace MessageRows
