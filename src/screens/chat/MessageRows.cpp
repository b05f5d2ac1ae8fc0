/*
 * Builds the node for each chat message and tells how high its row is. make clones a template
 * chosen by message type and by whether the player is the sender, then hands it to the function
 * that fills that kind of row; types without a template become centred notes. Heights are worked
 * out separately from the entry alone, so heightOf and make have to sort the types alike, for
 * which they share templateName and isGreeted. Texts of family messages pass through
 * sanitizeMarkup before they are laid out as rich text.
 */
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
constexpr double kFaceWidth = 55;
// A text that is too long for its bubble scrolls: the pause at each end, and the speed in points per second.
constexpr double kPauseSeconds = 2, kScrollSpeed = 50;
constexpr Color kOwnBubble{129, 148, 244};
constexpr double kNoteWidth = 700, kInvitationWidth = 400;
const AM::RichDefaults kTextStyle{.size = 24, .color = {106, 108, 165}};
constexpr int kWholeNameWidth = 60, kMinute = 60, kHour = 3600, kHasFamilyTextId = 10048;
constexpr int kGreetingPage = 1630035, kInvitationPage = 1630034;
// By the sender's rank in the family.
constexpr const char* kFamilyRanks[] = {"", " (族长)", " (副族长)", " (长老)", " (成员)"};

// A button to greet a new family member.
struct Greeting {
    // `button` names the node to tap, `face` is sent as the animation id, and `clickCode` goes
    // along with the tracked click. `textId` below selects the words sent with the face.
    const char *button, *face, *clickCode;
    int textId;
};
constexpr Greeting kWelcomes[] = {
    {"hello", "101", "1", 10042}, {"heart", "107", "2", 10043}, {"flower", "113", "3", 10044}};

// Gives the middle part of a template's name, to which make adds "Own" and "Widget". Null stands
// for a note, and also for JoinFamilySuccess, which make handles before it asks. heightOf relies
// on the same null.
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

Ref<Node> cloneTemplate(const Node* templates, const std::string& name) {
    Node* original = templates ? templates->find(name) : nullptr;
    // A missing template gives an empty node, so make returns a row in any case. The clone is made
    // visible even if its template is hidden.
    Ref<Node> row = original ? original->clone() : make<Node>();
    row->setVisible(true);
    return row;
}

// --- Messages of players

void playFace(Node* holder, const char* animation, const PlainRow* face) {
    if (face) AM::addSpine(holder, animation, {.playName = (*face)["icon"].text(), .pos = Vec2{}});
}

void showBubble(const ByName& row, const ChatEntry& entry, int channel, bool own) {
    const TalkBox* box = talkBoxOf(ChatHistory::getPlayerInfo(entry.id).talkboxId);
    if (!box) return;
    const PlainRow* face = entry.msgType == Type::Text ? nullptr : GD::emoji[entry.animiId];
    const bool isDefault = own && box->id == ChatHistory::defaultTalkBoxId;
    auto text = row.node<Text>("content");
    // The content goes in before planBubble, which needs the measured width. Emogi shows its face
    // without words, while Emogi_Text can show both.
    text->setText(entry.msgType == Type::Emogi ? "" : entry.content);
    text->setColor(isDefault ? Color{} : box->color);
    // An Emogi keeps room for the face even if the table has no row for its id.
    const double faceWidth = face || entry.msgType == Type::Emogi ? kFaceWidth : 0;
    const BubblePlan plan = planBubble(*box, text->width(), faceWidth, own, channel == Group::Private);

    auto bubble = row.node("bubble");
    bubble->setSize({plan.width, bubble->height()});
    auto background = row.node<Image>("ground");
    background->setPicture(box->icon);
    background->setSliced(box->middle);
    background->setFlip(own, false);
    background->setSize(bubble->size());
    if (isDefault) background->setTint(kOwnBubble);
    const double middle = bubble->height() / 2 + box->textOffsetY;
    auto strip = row.node("strip");
    strip->setSize({plan.textRoom, strip->height()});
    strip->setPosition({plan.textX, middle});
    row.node("face")->setPosition({plan.faceX, middle});
    playFace(row.node("face"), kFaceAnimations, face);
    if (!plan.scrolls) return;
    // The part of the text that doesn't fit. A text of 500 points in a room of 400 hides 100: it
    // waits 2 seconds, moves left for 100 / 50 = 2 seconds, waits 2 more and jumps back to the
    // start, over and over.
    const double hidden = text->width() - plan.textRoom;
    const Vec2 start = text->position();
    text->run(Act::forever(Act::sequence({Act::wait(kPauseSeconds), Act::moveBy(hidden / kScrollSpeed, {-hidden, 0}),
                                          Act::wait(kPauseSeconds), Act::moveTo(0, start)})));
}

void showEnvelope(const ByName& row, const ChatEntry& entry, const MessageRows::RowContext& context, bool own) {
    row.setText("tip", entry.tip);
    const bool isUnclaimed = own && context.channel == Group::Private && entry.over == 0;
    // The clamp keeps the index between 0 and 3: a value of 5 shows text 3. The player's own
    // private envelope has a separate text while `over` is 0.
    row.setText("state",
                isUnclaimed ? LG::chat::waitOtherLingqu : LG::chat::redbagTip[size_t(std::clamp(entry.over, 0, 3))]);
    if (entry.over != 0) {
        row.node<Button>("card")->setPicture("chat/envelope-taken");
        row.setVisible("open", false);
    }
    // The handler keeps copies, since both parameters are references and the conversation's
    // entries may change before the tap.
    row.onTap("card", ifValid(context.layer, [context, entry] {
                  openRedEnvelope(context.layer, context.channel, context.id, entry);
              }));
}

// --- Families

void writeRich(const ByName& row, const std::string& content, const AM::RichPara& para) {
    auto holder = row.node("content");
    auto text = AM::addRichTextWithXml(holder, MessageRows::sanitizeMarkup(content), kTextStyle, {}, para);
    // An anchor of 0 puts the text at the left edge of the holder, 0.5 in its centre.
    text->setPosition({holder->width() * para.anchor.x, holder->height() / 2});
}

// Players can't greet themselves.
bool isGreeted(const ChatEntry& entry) {
    // Asked both for the height and for the content of a row, so that the two agree.
    return entry.id == PD::user.accid || ChatHistory::checkFamilySayHello(entry.time);
}

void showNewMember(const ByName& row, const ChatEntry& entry) {
    writeRich(row, entry.content, {.width = kNoteWidth, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
    const bool greeted = isGreeted(entry);
    row.setVisible("greetings", !greeted);
    // Without the buttons the row is 40 points high, so the text is centred at 20.
    if (greeted) return row.node("content")->setY(kGreetedHeight / 2);
    for (const Greeting& greeting : kWelcomes)
        row.onTap(greeting.button, [greetings = row.node("greetings"), greeting, time = entry.time] {
            // The order matters: without a connection nothing is marked as greeted, and the
            // buttons are hidden before the message goes out, so that one member gets one greeting
            // from this row.
            if (!ChatHistory::checkConnected()) return;
            ChatHistory::checkFamilySayHello(time, true);
            greetings->setVisible(false);
            Events::dispatch(TM::UPDATE_CHAT_SEND_MSG, Json{{"msgType", Type::Emogi_Text},
                                                            {"animiId", greeting.face},
                                                            {"content", AM::setLanguage(greeting.textId)}});
            Machine::trackPage(kGreetingPage, GPD::TYPE_CLICK, greeting.clickCode);
        });
}

void showInvitation(const ByName& row, const ChatEntry& entry, bool own) {
    row.setText("title", entry.title);
    writeRich(row, entry.content,
              {.width = kInvitationWidth, .anchor = {0, 0.5}, .textHAlignment = own ? Align::right : Align::left});
    showFamilyIcon(row.node("badge"), FM::getFamilyStyle(entry.styles));
    row.onTap("card", [entry] {
        // Both checks come before the tracking, so only taps that go on to the panel are counted.
        if (PD::ownFamily()) return TipMg::showTip(AM::setLanguage(kHasFamilyTextId));
        if (Hall::isButtonLock(PD::funcEnums::FAMILY)) return;
        Machine::trackPage(kInvitationPage, GPD::TYPE_CLICK);
        Panels::open("ApplyFamilyPanel", {{"fromChat", true}, {"chatData", entry.record()}}, MainScene::root());
    });
}

void showNote(const ByName& row, const ChatEntry& entry) {
    // The words are fixed when the row is built: "刚刚" stays until the row is made again.
    if (entry.msgType == Type::Time) row.setText("content", MessageRows::timeText(entry.time, Clock::seconds()));
    else if (entry.msgType == Type::SysTip) row.setText("content", entry.content);
    else row.setText("content", std::to_string(entry.msgType));  // an unknown kind of message
}
}  // namespace

namespace MessageRows {
// Rows are cloned through a plain pointer to this tree, so the caller has to keep the Ref for as
// long as it makes rows.
Ref<Node> loadTemplates() { return Layouts::load("chat/chat/ChatWidget.csb"); }

// A new message type needs its place here as well as in make, or its content won't fit the space
// the table gives it.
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
            // The height falls from 114 to 40 once the member is greeted, but the table learns of
            // it only when it asks again.
            return isGreeted(entry) ? kGreetedHeight : kGreetingsHeight;
        default:
            return templateName(entry) ? kCardHeight : kNoteHeight;
    }
}

std::string timeText(int64_t time, int64_t now) {
    const LocalTime then = Clock::local(time), today = Clock::local(now);
    // The time is passed as minutes since midnight: 14:05 gives 845.
    const std::string clock = AM::fmTime(then.hour * 60 + then.minute);
    // The day is compared first, so a message of 23:59 read at 00:01 shows its date although it is
    // only two minutes old.
    if (then.year != today.year || then.month != today.month || then.day != today.day)
        return std::to_string(then.month) + LG::monty + std::to_string(then.day) + LG::mday + " " + clock;
    // A time ahead of `now` gives a negative difference and lands here too. After that, 150
    // seconds give 2 minutes by integer division, 3600 still give 60, and 3601 show the clock.
    if (now - time < kMinute) return "刚刚";
    return now - time <= kHour ? std::to_string((now - time) / kMinute) + "分钟前" : clock;
}

// Copies the text byte by byte and lets through only the listed tags and a reduced font tag. A
// font tag with size and colour comes out with the colour alone; the opening bracket of any other
// tag becomes an entity, so it is shown as text.
std::string sanitizeMarkup(const std::string& markup) {
    constexpr std::string_view kAllowed[] = {"<font>", "</font>", "<br/>", "<br>"}, kFont = "<font ",
                               kColour = "color=";
    std::string safe;
    for (size_t i = 0; i < markup.size(); ++i) {
        // `tag` ends before the closing bracket. If there is none, it is as long as `rest`, and an
        // unfinished font tag falls through to the escaping below.
        const std::string_view rest = std::string_view(markup).substr(i), tag = rest.substr(0, rest.find('>'));
        if (rest.starts_with(kFont) && tag.size() < rest.size()) {  // only the colour of the tag is kept
            const size_t start = tag.find(kColour);
            std::string colour;
            // Starts behind "color=" and the opening quote. If there is no colour, the sum wraps
            // around, but npos is tested before `j` is used. The value ends at the first character
            // that is no letter, digit or '#', such as the closing quote.
            for (size_t j = start + kColour.size() + 1;
                 start != tag.npos && j < tag.size() && (std::isalnum(uint8_t(tag[j])) || tag[j] == '#'); ++j)
                colour += tag[j];
            safe += colour.empty() ? "<font>" : "<font color='" + colour + "'>";
            // Lands on the closing bracket, which the loop's own ++i then steps over.
            i += tag.size();
            continue;
        }
        // For an allowed tag it is enough to keep the opening bracket; its other characters follow
        // one by one as plain text.
        const bool plain = rest[0] != '<' || std::ranges::any_of(kAllowed, [&](std::string_view allowed) {
                               return rest.starts_with(allowed);
                           });
        safe += plain ? std::string(1, rest[0]) : "&lt;";
    }
    return safe;
}

void showSender(Node* row, const ChatEntry& entry) {
    const ByName parts(row);
    const ChatPlayer& sender = ChatHistory::getPlayerInfo(entry.id);
    showPlayerLine(parts, sender, kWholeNameWidth);
    // Written after showPlayerLine, so that the name with the rank is the one that stays. Position
    // 2 adds " (副族长)"; 0 or a number beyond the table adds nothing.
    if (entry.pos > 0 && size_t(entry.pos) < std::size(kFamilyRanks))
        parts.setText("txt_nickname", AM::fmtStrByte(sender.nickname, kWholeNameWidth) + kFamilyRanks[entry.pos]);
}

Ref<Node> make(const ChatEntry& entry, const RowContext& context) {
    // Comes before templateName, whose null would turn this message into a note.
    if (entry.msgType == Type::JoinFamilySuccess) {
        Ref<Node> row = cloneTemplate(context.templates, "JoinFamilyWidget");
        row->setPosition({context.width / 2, 0});
        showNewMember(ByName(row.get()), entry);
        return row;
    }
    const char* name = templateName(entry);
    if (!name) {
        Ref<Node> row = cloneTemplate(context.templates, "SysTipWidget");
        row->setPosition({context.width / 2, 0});
        showNote(ByName(row.get()), entry);
        return row;
    }
    const bool own = entry.id == PD::user.accid;
    // The player's own text uses "OwnTextWidget", another player's "TextWidget".
    Ref<Node> row = cloneTemplate(context.templates, std::string(own ? "Own" : "") + name + "Widget");
    const ByName parts(row.get());
    // Own rows are placed at the right edge of the table, the others at the left.
    row->setPosition({own ? context.width : 0, 0});
    AM::showHead(parts.node("head"), AM::chatCard(entry.id));
    showSender(row, entry);
    switch (entry.msgType) {
        case Type::Text:
        case Type::Emogi_Text:
        case Type::Emogi:
            showBubble(parts, entry, context.channel, own);
            break;
        case Type::Expression:
            playFace(parts.node("expression"), kExpressionAnimations, GD::specialEmoji[entry.animiId]);
            break;
        case Type::Image:
            parts.setPicture("picture", entry.imagePath);
            break;
        case Type::RedEnvelope:
            showEnvelope(parts, entry, context, own);
            break;
        // Only the two family types get here, since types without a template have returned above.
        default:
            showInvitation(parts, entry, own);
    }
    return row;
}
}  // namespace MessageRows
