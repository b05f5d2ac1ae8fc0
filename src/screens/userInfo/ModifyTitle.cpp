// The window for titles and gongs. Players choose up to eight titles for the theatre's sign, and sort them by dragging.
// A gong announces the player to others.

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/draw/Pictures.h"
#include "engine/input/Touch.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"
#include "src/screens/userInfo/Texts.h"
#include "src/screens/userInfo/Titles.h"

namespace {
// The values are tab numbers and the ends of node names such as `list_1`; minus 1, they index
// `loaded_` and `lists_`.
enum Tab { kTitles = 1, kGongs };
// Sent to the server as `type`, so the numbers are part of the request.
enum Action { putUp = 1, takeDown };
constexpr int kGongPage = 1600110;
constexpr int kSlots = 8, kColumns = 5;
constexpr int kRightBubbleColumns = 3;   // the first columns, whose cards have the bubble at their right
constexpr double kMinDragDistance = 10;  // points that the finger moves before the title follows it
// Only matters for titles with an effect; see the end of `drag`.
constexpr double kMaxTapDistance = 100;  // points up to which a touch is still a tap
// Checked separately for each axis, as a box that reaches 125 to either side and 30 up and down.
constexpr Vec2 kDropDistance{125, 30};   // a title dropped this near to another one changes places with it
// The path of the player's snake on the sign, from tail to head.
const std::vector<Vec2> kSnakePath{{1150, 632}, {1142, 636}, {1132, 642}, {1118, 649}, {1107, 653},
                                   {1092, 654}, {1074, 652}, {1056, 648}, {1039, 646}, {1018, 646},
                                   {997, 649},  {974, 655},  {948, 664},  {922, 680}};
constexpr int64_t kHour = 3600;
constexpr double kBubbleTextWidth = 300, kBubblePadding = 50, kBlinkSeconds = 0.5;

// `endTime` carries three states: below 0 it never ends, 0 means that there is no time left, and
// above 0 it is a moment at which the decoration runs out.
struct Decoration {  // a title or a gong
    // Members are initialised in the order in which they are declared, and `owned` and
    // `shownTimeLeft` both read `endTime`. It therefore has to stay declared before them.
    explicit Decoration(const Json& record)
        : title(record),
          name(record["name"].text()),
          source(record["describe"].text()),
          endTime(PD::deadlineIn(record["surplus_time"].integer())),
          hasEffect(record["effect"].integer() == 1),
          inUse(record["showtime"].integer() > 0 || record["inuse"].integer() == 1),
          owned(record["owned"].integer() == 1 && endTime != 0),
          shownTimeLeft(timeLeft()) {}
    // Gives days and hours and drops the minutes: 90,000 seconds are 1 day and 1 hour, and 7,200
    // seconds are 2 hours without a day part. Less than an hour has one fixed text. The empty text
    // for 0 is also the sign by which `countDown` notices that something has expired.
    std::string timeLeft() const {
        using namespace LG::userinfoTip;
        const int64_t left = PD::secondsUntil(endTime);
        if (left < 0) return yongjiuYX;
        if (left == 0) return "";
        if (left < kHour) return xiaoyu1XS;
        const AM::DayTime time = AM::formatTime(double(left));
        return (time.days > 0 ? std::to_string(time.days) + tian : "") + std::to_string(time.hours) + xiaoshi;
    }
    Title title;
    std::string name, source;
    int64_t endTime;  // by the server's clock; below 0: never
    bool hasEffect, inUse, owned;
    std::string shownTimeLeft;  // `timeLeft` as the list shows it now
};
// Used both to draw a gong and to leave out gongs without a picture, so the two can't disagree
// about the name.
std::string gongPicture(const Title& gong) { return "prop_" + std::to_string(gong.id) + ".png"; }

// Keeps one list for each tab and the titles on the sign in `shownTitles_`. Putting up or taking
// down is sent to the server, and the list is then requested again rather than changed here.
// Dragging on the sign swaps two titles at once and asks the server afterwards. `applyTitles` and
// `applyGongs` take in what the server returns and pass it on to the rest of the game.
class ModifyTitle : public BaseGame {
public:
    // Anything other than the number of the gong tab opens the titles.
    explicit ModifyTitle(const Json& para) : tab_(para["selIndex"].integer() == kGongs ? kGongs : kTitles) {}

    void onEnter() override {
        load("userinfo/homePage/modifyTitle.csb");
        AM::setPos(node("btn_close"), {1, 1});
        showSnakeAt(node("snake"), {.skinID = PD::user.skinID, .radius = 25, .headRadius = 40, .taperLength = 220},
                    kSnakePath);
        onTap("btn_close", [this] { close(); });
        tabs_.build({.host = *this, .pagePrefix = "page_"}, [this](int tab) { changeTab(Tab(tab)); });
        setText("starring", LG::userinfoTip::starring + AM::fmtStrByte(PD::user.nick));
        setText("arrives", AM::fmtStrByte(PD::user.nick) + LG::userinfoTip::arrives);
        for (size_t index = 0; index < kSlots; ++index) {
            Slot& slot = slots_[index];
            slot.node = node("slot_" + std::to_string(index + 1));
            // Remembered before anything can move the slot, because `showSlots` and `drag` both
            // put it back there.
            slot.home = slot.node->position();
            slot.node->onTouch([this, index](TouchPhase phase, const Touch& touch) { drag(index, phase, touch); });
        }
        for (Tab tab : {kTitles, kGongs}) {
            const std::string suffix = std::to_string(tab);
            AM::setSize(node("list_" + suffix), 3, {0, 1});  // down to the lower edge
            AM::setPos(node("list_" + suffix), {0, -0.5});
            lists_[tab - 1].build(
                {.host = node("list_" + suffix),
                 .layout = tab == kTitles ? "userinfo/homePage/titleCell.csb" : "userinfo/homePage/gongCell.csb",
                 .columns = kColumns,
                 .emptyHint = node("empty_" + suffix)},
                [this, tab](ListCell& cell, const Decoration& decoration) { fill(cell, decoration, tab); });
        }
        // Shows eight empty slots until the titles arrive, and turns off their touch.
        showSlots();
        every(1, [this](double) { countDown(); });
        for (const char* reason : {TM::NEW_DAY, TM::ACCOUNT_RELOADED}) listen(reason, [this] { requestList(tab_); });
        blinkBulbs();
        // Comes last, because it uses the tabs and triggers the first request, whose reply fills
        // the lists built above.
        changeTab(tab_);
    }

private:
    // Loads a tab's list when the tab is first opened. `loaded_` is only set by a successful
    // reply, so after a failure the next visit to the tab asks again.
    void changeTab(Tab tab) {
        tab_ = tab;
        tabs_.choose(tab);
        if (!loaded_[tab - 1]) requestList(tab);
        if (tab == kGongs) Machine::trackPage(kGongPage, GPD::TYPE_SHOW);
    }

    // Lets the two sets of bulbs on the sign blink in turn.
    void blinkBulbs() {
        // Both sets run the same cycle of 1.2 seconds with opposite brightness: while one is at
        // 255, the other is at 60.
        for (int set : {1, 2})
            node("bulbs_" + std::to_string(set))
                ->run(Act::forever(Act::sequence({Act::fadeTo(0.1, set == 1 ? 255 : 60), Act::wait(kBlinkSeconds),
                                                  Act::fadeTo(0.1, set == 1 ? 60 : 255), Act::wait(kBlinkSeconds)})));
    }

    // --- The lists of all titles and gongs

    void requestList(Tab tab) {
        // Keeps the tab that was asked for, because the player may have switched to the other one
        // before the reply arrives.
        auto onReply = [this, tab](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            loaded_[tab - 1] = true;
            if (tab == kTitles) applyTitles(reply.data());
            else applyGongs(reply.data()["list"]);
        };
        // Holds a copy of `onReply`, as it may be called after `requestList` has returned.
        auto load = [=, this] {
            Machine::requestMsg(tab == kTitles ? "titleList" : "gong_list", Json::object(), ifValid(this, onReply));
        };
        loadWithRetry(this, load, "page_" + std::to_string(tab));
    }

    // Takes over both lists in one go: `showList` becomes the sign, in the server's order, and
    // `list` fills the tab. Titles that can't be drawn are left out of both. The two events then
    // tell the rest of the game which titles are up and which effect plays.
    void applyTitles(const Json& data) {
        auto drawable = [](const Json& list) {
            std::vector<Decoration> decorations;
            for (const Json& record : list)
                if (Decoration decoration(record); decoration.title.isDrawable()) decorations.push_back(decoration);
            return decorations;
        };
        shownTitles_ = drawable(data["showList"]);
        effectTitle_ = data["effectTitleId"].integer();
        lists_[0].show(drawable(data["list"]));
        // Has to follow both assignments above, since the slots show the titles and mark the one
        // whose id is `effectTitle_`.
        showSlots();
        Json list = Json::list();
        for (const Decoration& decoration : shownTitles_)
            list.push({{"id", decoration.title.id}, {"icon", decoration.title.icon}});
        Events::dispatch(TM::UPDATE_TITLE, list);
        announceEffect();
    }
    void announceEffect() {
        Events::dispatch(TM::UPDATE_TITLE_EFF, Json{{"titleId", effectTitle_}, {"accid", PD::user.accid}});
    }

    // Stores the gong that is in use, even if this version of the game has no picture for it.
    void applyGongs(const Json& list) {
        std::vector<Decoration> drawable;
        // Id 0 stands for no gong in use and is passed on as well, so a gong that was taken down
        // is cleared.
        Json gongInUse{{"id", 0}};
        for (const Json& record : list) {
            const Decoration gong(record);
            // The first gong in use wins. The record is read directly, because `Decoration::inUse`
            // is also true for a `showtime` above 0.
            if (gongInUse["id"].integer() == 0 && record["owned"].integer() == 1 && record["inuse"].integer() == 1)
                gongInUse = {{"id", gong.title.id}};
            if (Pictures::exists(gongPicture(gong.title))) drawable.push_back(gong);
        }
        lists_[1].show(std::move(drawable));
        PD::updateGongData(gongInUse);
    }

    // Draws one card. Only owned decorations get a button, and `inUse` decides which of the two it
    // is. Cards that aren't owned turn grey; titles among them also become half transparent, while
    // gongs stay opaque.
    void fill(ListCell& cell, const Decoration& decoration, Tab tab) {
        if (tab == kTitles) {
            showTitle(cell.node("icon"), decoration.title, decoration.owned && decoration.endTime > 0);
        } else {
            cell.setPicture("icon", gongPicture(decoration.title));
            cell.setText("name", decoration.name);
        }
        cell.setText("time", decoration.timeLeft());
        cell.node("icon")->setGrey(!decoration.owned);
        cell.node("icon")->setOpacity(decoration.owned || tab == kGongs ? 255 : 127);
        cell.node("card")->setTint(decoration.owned ? Color() : Color{180, 180, 180});
        cell.setVisible("notOwned", !decoration.owned);
        cell.setVisible("btn_put", decoration.owned && !decoration.inUse);
        cell.setVisible("btn_take", decoration.owned && decoration.inUse);
        // The handlers copy the id and don't hold on to `decoration`, whose record may be replaced
        // when the list is loaded again.
        cell.onTap("btn_put", [this, tab, id = decoration.title.id] { change(tab, id, putUp); });
        cell.onTap("btn_take", [this, tab, id = decoration.title.id] { change(tab, id, takeDown); });
        auto card = cell.node("card");
        // With five columns, the card at index 7 is in column 2 and has its bubble at the right;
        // the card at index 8 is in column 3 and has it at the left, where there is room.
        card->onTouch([this, card = card.get(), source = decoration.source,
                       atRight = cell.idx % kColumns < kRightBubbleColumns](TouchPhase phase, const Touch&) {
            if (phase == TouchPhase::began) showSource(source, card, atRight);
            else if (phase != TouchPhase::moved) setVisible("bubble", false);
        });
        // An owned gong doesn't react to touch, so its bubble never appears. Titles show theirs
        // whether they are owned or not.
        card->setTouchEnabled(tab == kTitles || !decoration.owned);
    }

    // Shows how to get a title or gong, in a bubble beside its card, while a finger rests on the card.
    void showSource(const std::string& source, Node* card, bool atRight) {
        auto bubble = node("bubble");
        auto text = node<Text>("bubbleText");
        // Set before the bubble is sized, because the bubble's height follows from the height of
        // the text.
        text->setText(source);
        bubble->setSize({kBubbleTextWidth + kBubblePadding, text->height() + kBubblePadding});
        text->setPosition({bubble->width() / 2, bubble->height() / 2});
        // The anchor is the edge that touches the card: the left edge if the bubble is at the
        // right, otherwise the right edge.
        bubble->setAnchor({atRight ? 0. : 1., 0.5});
        // The card and the bubble have different parents, so the point goes through world
        // coordinates.
        bubble->setPosition(
            bubble->parent()->localPoint(card->worldPoint({atRight ? card->width() : 0, card->height() / 2})));
        bubble->setVisible(true);
    }

    void change(Tab tab, int64_t id, Action action) {
        // Checked here so that a ninth title isn't even requested. Taking down and gongs have no
        // such limit.
        if (tab == kTitles && action == putUp && shownTitles_.size() >= kSlots)
            return TipMg::showTip(LG::userinfoTip::chenghaoDSX);
        auto onReply = [this, tab, action](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            if (tab == kTitles) TipMg::showTip(action == putUp ? LG::titleShowSuc : LG::titleUnShowSuc);
            else TipMg::showTip(action == putUp ? LG::gongShowSuc : LG::gongUnShowSuc);
            // Fetches the list again instead of changing it here, so that buttons, times and sign
            // all follow the server's answer.
            requestList(tab);
        };
        Machine::requestMsg(tab == kTitles ? "title_set_up" : "set_gong",
                            {{tab == kTitles ? "titleId" : "id", id}, {"type", int(action)}}, ifValid(this, onReply));
    }

    // Updates the time left. If something has expired, the list of the open tab is loaded again. A list is only
    // refreshed if a text has changed, because that restarts the animations in its cells.
    void countDown() {
        bool hasExpired = false;
        for (auto& list : lists_) {
            bool changed = false;
            for (Decoration& decoration : list.records()) {
                std::string text = decoration.timeLeft();
                // True only in the second in which the text becomes empty. After that
                // `shownTimeLeft` is empty as well, so an expired entry doesn't cause a request
                // every second.
                hasExpired |= decoration.endTime > 0 && text.empty() && !decoration.shownTimeLeft.empty();
                // The text has whole hours, so it rarely changes: at 7,200 seconds it says 2
                // hours, at 7,199 it says 1 hour, and that stays for the next hour.
                changed |= text != decoration.shownTimeLeft;
                decoration.shownTimeLeft = text;
            }
            if (changed) list.refresh();
        }
        if (hasExpired) requestList(tab_);
    }

    // --- The titles on the sign

    void showSlots() {
        // Slot `i` shows `shownTitles_[i]`, and the rest are empty. Positions are reset too, even
        // for a slot under the finger; the next movement brings that one back to it. Empty slots
        // don't take touches, so no drag can start there.
        for (size_t i = 0; i < kSlots; ++i) {
            auto slot = slots_[i].node;
            const bool filled = i < shownTitles_.size();
            const ByName parts(slot);
            slot->setPosition(slots_[i].home);
            slot->setTouchEnabled(filled);
            parts.setVisible("empty", !filled);
            parts.setVisible("icon", filled);
            if (filled) showTitle(parts.node("icon"), shownTitles_[i].title);
        }
        showEffect();
    }
    // Marks each title that has an effect: `effectOn` for the one that plays, `effect` for those
    // that could be chosen. It is separate from `showSlots` because choosing an effect changes
    // nothing else.
    void showEffect() {
        for (size_t i = 0; i < kSlots; ++i) {
            const bool hasEffect = i < shownTitles_.size() && shownTitles_[i].hasEffect,
                       plays = hasEffect && shownTitles_[i].title.id == effectTitle_;
            slots_[i].node->child("effectOn")->setVisible(plays);
            slots_[i].node->child("effect")->setVisible(hasEffect && !plays);
        }
    }

    // A slot always returns to its own position: only the titles change places. The list may be reloaded during a drag.
    void drag(size_t index, TouchPhase phase, const Touch& touch) {
        Slot& slot = slots_[index];
        if (phase == TouchPhase::began) {
            slot.distance = 0;
            // Draws the held slot above its neighbours while it moves across them.
            slot.node->setOrder(1);
            return;
        }
        if (phase == TouchPhase::moved) {
            // Converted to the parent's coordinates, in which `home` and the slot's position are
            // given.
            const Vec2 finger = slot.node->parent()->localPoint(touch.point);
            slot.distance = AM::getLineSize(slot.home, finger);
            if (slot.distance > kMinDragDistance) slot.node->setPosition(finger);
            return;
        }
        // Has to be read before the next line sends the slot home.
        const Vec2 dropPosition = slot.node->position();
        slot.node->setPosition(slot.home);
        slot.node->setOrder(0);
        // A cancelled touch changes nothing. The index is checked again because a reload during
        // the drag may have left fewer titles.
        if (phase != TouchPhase::ended || index >= shownTitles_.size()) return;
        // A title with an effect, let go 60 points from home, counts as tapped although it has
        // visibly moved; beyond 100 points it is dropped. A title without an effect has nothing to
        // choose, so it is dropped at any distance.
        if (slot.distance > kMaxTapDistance || !shownTitles_[index].hasEffect) return drop(index, dropPosition);
        AM::playSound(TM::CLICK_BUT);
        chooseEffect(shownTitles_[index].title.id);
    }

    void chooseEffect(int64_t id) {
        if (id == effectTitle_) return;
        auto onReply = [this, id](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            // Set only once the server has agreed, so a refused choice leaves the marks as they
            // were.
            effectTitle_ = id;
            showEffect();
            announceEffect();
        };
        Machine::requestMsg("set_title_effect", {{"titleId", id}}, ifValid(this, onReply));
    }

    // Looks for the first other slot whose home is near enough. A title let go 100 points beside
    // and 20 below a slot's home swaps with it; at 130 points beside it doesn't. If no slot fits,
    // nothing is sent, and `drag` has already put the slot back.
    void drop(size_t from, Vec2 position) {
        for (size_t to = 0; to < shownTitles_.size(); ++to) {
            const Vec2 offset = position - slots_[to].home;
            if (to == from || std::abs(offset.x) > kDropDistance.x || std::abs(offset.y) > kDropDistance.y) continue;
            // Only these two titles change places; those between them don't move up.
            std::swap(shownTitles_[from], shownTitles_[to]);
            showSlots();
            std::string order;
            for (const Decoration& decoration : shownTitles_)
                order += (order.empty() ? "" : ",") + std::to_string(decoration.title.id);
            // The new order is already on screen. The list is requested whatever the reply says,
            // so if the server refuses, its own order comes back.
            return Machine::requestMsg("sort_show_title", {{"titleIds", order}},
                                       ifValid(this, [this](const Reply&) { requestList(kTitles); }),
                                       {.withAnimi = false});
        }
    }

    struct Slot {
        CheckedPtr<Node> node = nullptr;
        Vec2 home;
        double distance = 0;  // of the finger from `home`
    };

    Tab tab_;
    TabRow tabs_;
    // Indexed by tab minus 1, like `lists_`.
    bool loaded_[2] = {};
    ListOf<Decoration> lists_[2];
    // The order is the order of the slots, and `drop` sends it to the server as it stands.
    std::vector<Decoration> shownTitles_;
    int64_t effectTitle_ = 0;  // id of the title whose animation the profile plays
    std::array<Slot, kSlots> slots_;
};

Panels::Entry entry("ModifyTitle", [](const Json& para) { return make<ModifyTitle>(para); });
}  // namespace
