#include "src/screens/chat/MessageRows.h"

#include <algorithm>
#include <cctype>

#include "engine/base/Clock.h"
#include "engine/layout/Layouts.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/chat/ChatHistory.h"
#include "src/features/chat/ChatSending.h"
#include "src/features/chat/ChatTexts.h"
#include "src/features/family/Family.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/chat/ChatLooks.h"
#include "src/screens/chat/ChatProfiles.h"
#include "src/screens/chat/PlayerLine.h"
#include "src/screens/chat/RedEnvelopes.h"
#include "src/screens/family/FamilyIcon.h"

namespace {
using Group = ChatHistory::chatGroupType;
using Type = ChatHistory::chatMsgType;
constexpr double kNoteHeight = 44, kGreetedHeight = 40, kGreetingsHeight = 114, kMessageHeight = 98,
                 kPictureHeight = 180, kCardHeight = 140;
constexpr double kFaceWidth = 55;                      // the room for one beside a text
constexpr double kPauseSeconds = 2, kSlideSpeed = 50;  // a text too long for its bubble: seconds, points a second
constexpr Color kOwnBubble{129, 148, 244};
constexpr double kNoteWidth = 700, kInvitationWidth = 400;
const AM::RichDefaults kTextStyle{.size = 24, .color = {106, 108, 165}};
constexpr int kWholeNameWidth = 60, kMinute = 60, kHour = 3600, kHasFamily = 10048;
constexpr int kGreetingPage = 1630035, kInvitationPage = 1630034;
constexpr const char* kPositions[] = {"", " (族长)", " (副族长)", " (长老)", " (成员)"};

struct Greeting {
    const char *button, *face, *clickCode;
    int text;
};
constexpr Greeting kWelcomes[] = {
    {"hello", "101", "1", 10042}, {"heart", "107", "2", 10043}, {"flower", "113", "3", 10044}};

const char* templateName(const ChatEntry& entry) {
    switch (entry.msgType) {
        case Type::Text:
        case Type::Emogi_Text:
        case Type::Emogi:
            return "Text";
        case Type::Image:
            return "Image";
        case Type::Expression:
            return "Expression";
        case Type::RedEnvelope:
            return "RedEnvelope";
        case Type::Family_Invite:
        case Type::Family_created:
            return "FamilyInvite";
        default:
            return nullptr;
    }
}

Ref<Node> cloneTemplate(const Node* all, const std::string& name) {
    Node* found = all ? all->find(name) : nullptr;
    Ref<Node> row = found ? found->clone() : make<Node>();
    row->setVisible(true);
    return row;
}

// --- What is said

void playFace(Node* holder, const char* animation, const PlainRow* row) {
    if (row) AM::addSpine(holder, animation, {.playName = (*row)["icon"].text(), .pos = Vec2{}});
}

void showBubble(const ByName& row, const ChatEntry& entry, int channel, bool own) {
    const TalkBox* box = talkBoxOf(ChatHistory::getPlayerInfo(entry.id).talkboxId);
    if (!box) return;
    const PlainRow* face = entry.msgType == Type::Text ? nullptr : GD::emoji[entry.animiId];
    const bool usual = own && box->id == ChatHistory::defaultTalkBoxId;
    auto text = row.node<Text>("content");
    text->setText(entry.msgType == Type::Emogi ? "" : entry.content);
    text->setColor(usual ? Color{} : box->color);
    const double room = face || entry.msgType == Type::Emogi ? kFaceWidth : 0;
    const BubblePlan plan = planBubble(*box, text->width(), room, own, channel == Group::Private);

    auto bubble = row.node("bubble");
    bubble->setSize({plan.width, bubble->height()});
    auto ground = row.node<Image>("ground");
    ground->setPicture(box->icon);
    ground->setSliced(box->middle);
    ground->setFlip(own, false);
    ground->setSize(bubble->size());
    if (usual) ground->setTint(kOwnBubble);
    const double middle = bubble->height() / 2 + box->lift;
    auto strip = row.node("strip");
    strip->setSize({plan.strip, strip->height()});
    strip->setPosition({plan.text, middle});
    row.node("face")->setPosition({plan.face, middle});
    playFace(row.node("face"), kFaces, face);
    if (!plan.slides) return;
    const double hidden = text->width() - plan.strip;
    const Vec2 start = text->position();
    text->run(Act::forever(Act::sequence({Act::wait(kPauseSeconds), Act::moveBy(hidden / kSlideSpeed, {-hidden, 0}),
                                          Act::wait(kPauseSeconds), Act::moveTo(0, start)})));
}

void showEnvelope(const ByName& row, const ChatEntry& entry, const MessageRows::RowContext& place, bool own) {
    row.setText("tip", entry.tip);
    const bool waits = own && place.channel == Group::Private && entry.over == 0;
    row.setText("state", waits ? LG::chat::waitOtherLingqu : LG::chat::redbagTip[size_t(std::clamp(entry.over, 0, 3))]);
    if (entry.over != 0) {
        row.node<Button>("card")->setPicture("chat/envelope-taken");
        row.setVisible("open", false);
    }
    row.onTap("card",
              ifValid(place.layer, [place, entry] { openRedEnvelope(place.layer, place.channel, place.id, entry); }));
}

// --- Families

void writeRich(const ByName& row, const std::string& content, const AM::RichPara& para) {
    auto place = row.node("content");
    auto text = AM::addRichTextWithXml(place, MessageRows::sanitizeMarkup(content), kTextStyle, {}, para);
    text->setPosition({place->width() * para.anchor.x, place->height() / 2});
}

// Somebody new, to whom the player may say hello once.
// Nobody welcomes themselves.
bool isGreeted(const ChatEntry& entry) {
    return entry.id == PD::user.accid || ChatHistory::checkFamilySayHello(entry.time);
}

void showArrival(const ByName& row, const ChatEntry& entry) {
    writeRich(row, entry.content, {.width = kNoteWidth, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
    const bool greeted = isGreeted(entry);
    row.setVisible("greetings", !greeted);
    if (greeted) return row.node("content")->setY(kGreetedHeight / 2);
    for (const Greeting& one : kWelcomes)
        row.onTap(one.button, [greetings = row.node("greetings").get(), one, time = entry.time] {
            if (!ChatHistory::checkConnected()) return;
            ChatHistory::checkFamilySayHello(time, true);
            greetings->setVisible(false);
            Events::dispatch(
                TM::UPDATE_CHAT_SEND_MSG,
                Json{{"msgType", Type::Emogi_Text}, {"animiId", one.face}, {"content", AM::setLanguage(one.text)}});
            Machine::trackPage(kGreetingPage, GPD::TYPE_CLICK, one.clickCode);
        });
}

void showInvitation(const ByName& row, const ChatEntry& entry, bool own) {
    row.setText("title", entry.title);
    writeRich(row, entry.content,
              {.width = kInvitationWidth, .anchor = {0, 0.5}, .textHAlignment = own ? Align::right : Align::left});
    showFamilyIcon(row.node("badge"), FM::getFamilyStyle(entry.styles));
    row.onTap("card", [entry] {
        if (PD::ownFamily()) return TipMg::showTip(AM::setLanguage(kHasFamily));
        if (Hall::isButtonLock(PD::funcEnums::FAMILY)) return;
        Machine::trackPage(kInvitationPage, GPD::TYPE_CLICK);
        Panels::open("ApplyFamilyPanel", {{"fromChat", true}, {"chatData", entry.record()}}, MainScene::root());
    });
}

void showNote(const ByName& row, const ChatEntry& entry) {
    const bool known = entry.msgType == Type::SysTip;
    row.setText("content", entry.msgType == Type::Time ? MessageRows::timeText(entry.time, Clock::seconds())
                           : known                     ? entry.content
                                                       : std::to_string(entry.msgType));
}
}  // namespace

namespace MessageRows {
Ref<Node> loadTemplates() { return Layouts::load("chat/chat/ChatWidget.csb"); }

double heightOf(const ChatEntry& entry) {
    switch (entry.msgType) {
        case Type::Text:
        case Type::Emogi_Text:
        case Type::Emogi:
            return kMessageHeight;
        case Type::Expression:
        case Type::Image:
            return kPictureHeight;
        case Type::JoinFamilySuccess:
            return isGreeted(entry) ? kGreetedHeight : kGreetingsHeight;
        default:
            return templateName(entry) ? kCardHeight : kNoteHeight;
    }
}

std::string timeText(int64_t time, int64_t now) {
    const LocalTime then = Clock::local(time), today = Clock::local(now);
    const std::string clock = AM::fmTime(then.hour * 60 + then.minute);
    if (then.year != today.year || then.month != today.month || then.day != today.day)
        return std::to_string(then.month) + LG::monty + std::to_string(then.day) + LG::mday + " " + clock;
    if (now - time < kMinute) return "刚刚";
    return now - time <= kHour ? std::to_string((now - time) / kMinute) + "分钟前" : clock;
}

std::string sanitizeMarkup(const std::string& markup) {
    constexpr std::string_view kAllowed[] = {"<font>", "</font>", "<br/>", "<br>"}, kFont = "<font ",
                               kColour = "color=";
    std::string safe;
    for (size_t i = 0; i < markup.size(); ++i) {
        const std::string_view rest = std::string_view(markup).substr(i), tag = rest.substr(0, rest.find('>'));
        if (rest.starts_with(kFont) && tag.size() < rest.size()) {  // of what it says, the colour counts
            const size_t at = tag.find(kColour);
            std::string colour;
            for (size_t j = at + kColour.size() + 1;
                 at != tag.npos && j < tag.size() && (std::isalnum(uint8_t(tag[j])) || tag[j] == '#'); ++j)
                colour += tag[j];
            safe += colour.empty() ? "<font>" : "<font color='" + colour + "'>";
            i += tag.size();
            continue;
        }
        const bool plain = rest[0] != '<' ||
                           std::ranges::any_of(kAllowed, [&](std::string_view one) { return rest.starts_with(one); });
        safe += plain ? std::string(1, rest[0]) : "&lt;";
    }
    return safe;
}

void showSender(Node* row, const ChatEntry& entry) {
    const ByName parts(row);
    const ChatPlayer& sender = ChatHistory::getPlayerInfo(entry.id);
    showPlayerLine(parts, sender, kWholeNameWidth);
    if (entry.pos > 0 && size_t(entry.pos) < std::size(kPositions))
        parts.setText("txt_nickname", AM::fmtStrByte(sender.nickname, kWholeNameWidth) + kPositions[entry.pos]);
}

Ref<Node> make(const ChatEntry& entry, const RowContext& place) {
    if (entry.msgType == Type::JoinFamilySuccess) {
        Ref<Node> row = cloneTemplate(place.templates, "JoinFamilyWidget");
        row->setPosition({place.width / 2, 0});
        showArrival(ByName(row.get()), entry);
        return row;
    }
    const char* name = templateName(entry);
    const bool own = entry.id == PD::user.accid;
    Ref<Node> row =
        cloneTemplate(place.templates, name ? std::string(own ? "Own" : "") + name + "Widget" : "SysTipWidget");
    const ByName parts(row.get());
    row->setPosition({name ? own ? place.width : 0 : place.width / 2, 0});
    if (!name) return showNote(parts, entry), row;
    AM::showHead(parts.node("head"), AM::chatCard(entry.id));
    showSender(row, entry);
    switch (entry.msgType) {
        case Type::Text:
        case Type::Emogi_Text:
        case Type::Emogi:
            showBubble(parts, entry, place.channel, own);
            break;
        case Type::Expression:
            playFace(parts.node("expression"), kExpressions, GD::specialEmoji[entry.animiId]);
            break;
        case Type::Image:
            parts.setPicture("picture", entry.imagePath);
            break;
        case Type::RedEnvelope:
            showEnvelope(parts, entry, place, own);
            break;
        default:
            showInvitation(parts, entry, own);
    }
    return row;
}
}  // namespace MessageRows
