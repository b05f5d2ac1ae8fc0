// The theatre's front: the player's titles on its sign, in an order set by dragging, and all that there are below; on the
// second tab the gongs that announce a player.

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
enum Tab { kTitles = 1, kGongs };
enum Wish { putUp = 1, takeDown };
constexpr int kGongPage = 1600110;
constexpr int kSlots = 8, kColumns = 5,
              kRightColumns = 3;  // of a list's columns, those whose bubble stands at the right
constexpr double kFollows = 10,
                 kStillTap = 100;  // points a finger goes before the title follows; before it isn't a tap
constexpr Vec2 kNear{125, 30};     // a title dropped so near another one changes places with it
// The worn skin lies on the sign, from its tail to its head.
const std::vector<Vec2> kSnakePath{{1150, 632}, {1142, 636}, {1132, 642}, {1118, 649}, {1107, 653},
                                   {1092, 654}, {1074, 652}, {1056, 648}, {1039, 646}, {1018, 646},
                                   {997, 649},  {974, 655},  {948, 664},  {922, 680}};
constexpr int64_t kHour = 3600;
constexpr double kBubbleText = 300, kBubbleRoom = 50, kChaseSeconds = 0.5;

struct Decoration {  // a title or a gong
    explicit Decoration(const Json& record)
        : title(record),
          name(record["name"].text()),
          from(record["describe"].text()),
          endTime(PD::deadlineIn(record["surplus_time"].integer())),
          effect(record["effect"].integer() == 1),
          on(record["showtime"].integer() > 0 || record["inuse"].integer() == 1),
          owned(record["owned"].integer() == 1 && endTime != 0),
          shownTimeLeft(timeLeft()) {}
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
    std::string name, from;
    int64_t endTime;  // by the server's clock; below 0: never
    bool effect, on, owned;
    std::string shownTimeLeft;  // of the time left, as last shown
};
std::string gongPicture(const Title& gong) { return "prop_" + std::to_string(gong.id) + ".png"; }

class ModifyTitle : public BaseGame {
public:
    explicit ModifyTitle(const Json& para) : tab_(para["selIndex"].integer() == kGongs ? kGongs : kTitles) {}

    void onEnter() override {
        load("userinfo/homePage/modifyTitle.csb");
        AM::setPos(node("btn_close"), {1, 1});
        showSnakeAt(node("snake"), {.skinID = PD::user.skinID, .radius = 25, .headRadius = 40, .taperLength = 220},
                    kSnakePath);
        onTap("btn_close", [this] { close(); });
        tabs_.build({.host = *this, .pages = "page_"}, [this](int tab) { changeTab(Tab(tab)); });
        setText("starring", LG::userinfoTip::starring + AM::fmtStrByte(PD::user.nick));
        setText("arrives", AM::fmtStrByte(PD::user.nick) + LG::userinfoTip::arrives);
        for (size_t place = 0; place < kSlots; ++place) {
            Slot& slot = slots_[place];
            slot.node = node("slot_" + std::to_string(place + 1));
            slot.home = slot.node->position();
            slot.node->onTouch([this, place](TouchPhase phase, const Touch& touch) { drag(place, phase, touch); });
        }
        for (Tab tab : {kTitles, kGongs}) {
            const std::string number = std::to_string(tab);
            AM::setSize(node("list_" + number), 3, {0, 1});  // down to the lower edge
            AM::setPos(node("list_" + number), {0, -0.5});
            lists_[tab - 1].build(
                {.host = node("list_" + number),
                 .layout = tab == kTitles ? "userinfo/homePage/titleCell.csb" : "userinfo/homePage/gongCell.csb",
                 .columns = kColumns,
                 .empty = node("empty_" + number)},
                [this, tab](ListCell& cell, const Decoration& ware) { fill(cell, ware, tab); });
        }
        showSlots();
        every(1, [this](double) { countDown(); });
        for (const char* reason : {TM::NEW_DAY, TM::ACCOUNT_RELOADED}) listen(reason, [this] { requestList(tab_); });
        chaseBulbs();
        changeTab(tab_);
    }

private:
    void changeTab(Tab tab) {
        tab_ = tab;
        tabs_.choose(tab);
        if (!loaded_[tab - 1]) requestList(tab);
        if (tab == kGongs) Machine::trackPage(kGongPage, GPD::TYPE_SHOW);
    }

    // The sign's lamps run round it.
    void chaseBulbs() {
        for (int set : {1, 2})
            node("bulbs_" + std::to_string(set))
                ->run(Act::forever(Act::sequence({Act::fadeTo(0.1, set == 1 ? 255 : 60), Act::wait(kChaseSeconds),
                                                  Act::fadeTo(0.1, set == 1 ? 60 : 255), Act::wait(kChaseSeconds)})));
    }

    // --- What there is

    void requestList(Tab tab) {
        auto answered = [this, tab](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            loaded_[tab - 1] = true;
            tab == kTitles ? applyTitles(reply.data()) : applyGongs(reply.data()["list"]);
        };
        auto load = [=, this] {
            Machine::requestMsg(tab == kTitles ? "titleList" : "gong_list", Json::object(), ifValid(this, answered));
        };
        loadWithRetry(this, load, "page_" + std::to_string(tab));
    }

    void applyTitles(const Json& data) {
        auto wares = [](const Json& list) {
            std::vector<Decoration> drawn;
            for (const Json& record : list)
                if (Decoration ware(record); ware.title.isDrawable()) drawn.push_back(ware);
            return drawn;
        };
        shownTitles_ = wares(data["showList"]);
        effect_ = data["effectTitleId"].integer();
        lists_[0].show(wares(data["list"]));
        showSlots();
        Json list = Json::list();
        for (const Decoration& ware : shownTitles_) list.push({{"id", ware.title.id}, {"icon", ware.title.icon}});
        Events::dispatch(TM::UPDATE_TITLE, list);
        announceEffect();
    }
    void announceEffect() {
        Events::dispatch(TM::UPDATE_TITLE_EFF, Json{{"titleId", effect_}, {"accid", PD::user.accid}});
    }

    // The first one that is switched on announces the player, also one that this version can't draw.
    void applyGongs(const Json& list) {
        std::vector<Decoration> drawn;
        Json used{{"id", 0}};
        for (const Json& record : list) {
            const Decoration gong(record);
            if (used["id"].integer() == 0 && record["owned"].integer() == 1 && record["inuse"].integer() == 1)
                used = {{"id", gong.title.id}};
            if (Pictures::exists(gongPicture(gong.title))) drawn.push_back(gong);
        }
        lists_[1].show(std::move(drawn));
        PD::updateGongData(used);
    }

    void fill(ListCell& cell, const Decoration& ware, Tab tab) {
        if (tab == kTitles) showTitle(cell.node("icon"), ware.title, ware.owned && ware.endTime > 0);
        else cell.setPicture("icon", gongPicture(ware.title)), cell.setText("name", ware.name);
        cell.setText("time", ware.timeLeft());
        cell.node("icon")->setGrey(!ware.owned);
        cell.node("icon")->setOpacity(ware.owned || tab == kGongs ? 255 : 127);
        cell.node("card")->setTint(ware.owned ? Color() : Color{180, 180, 180});
        cell.setVisible("notOwned", !ware.owned);
        cell.setVisible("btn_put", ware.owned && !ware.on);
        cell.setVisible("btn_take", ware.owned && ware.on);
        cell.onTap("btn_put", [this, tab, id = ware.title.id] { change(tab, id, putUp); });
        cell.onTap("btn_take", [this, tab, id = ware.title.id] { change(tab, id, takeDown); });
        auto card = cell.node("card");
        card->onTouch([this, card = card.get(), from = ware.from, right = cell.idx % kColumns < kRightColumns](
                          TouchPhase phase, const Touch&) {
            if (phase == TouchPhase::began) showSource(from, card, right);
            else if (phase != TouchPhase::moved) setVisible("bubble", false);
        });
        card->setTouchEnabled(tab == kTitles || !ware.owned);
    }

    // Where it comes from, beside its card while a finger rests on it.
    void showSource(const std::string& from, Node* card, bool right) {
        auto bubble = node("bubble");
        auto text = node<Text>("bubbleText");
        text->setText(from);
        bubble->setSize({kBubbleText + kBubbleRoom, text->height() + kBubbleRoom});
        text->setPosition({bubble->width() / 2, bubble->height() / 2});
        bubble->setAnchor({right ? 0. : 1., 0.5});
        bubble->setPosition(
            bubble->parent()->localPoint(card->worldPoint({right ? card->width() : 0, card->height() / 2})));
        bubble->setVisible(true);
    }

    void change(Tab tab, int64_t id, Wish wish) {
        if (tab == kTitles && wish == putUp && shownTitles_.size() >= kSlots)
            return TipMg::showTip(LG::userinfoTip::chenghaoDSX);
        auto answered = [this, tab, wish](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            if (tab == kTitles) TipMg::showTip(wish == putUp ? LG::titleShowSuc : LG::titleUnShowSuc);
            else TipMg::showTip(wish == putUp ? LG::gongShowSuc : LG::gongUnShowSuc);
            requestList(tab);
        };
        Machine::requestMsg(tab == kTitles ? "title_set_up" : "set_gong",
                            {{tab == kTitles ? "titleId" : "id", id}, {"type", int(wish)}}, ifValid(this, answered));
    }

    // When one has run out, the list that is shown is asked for again. Only new words fill the cells anew: what moves in
    // them would begin again each second.
    void countDown() {
        bool over = false;
        for (auto& list : lists_) {
            bool changed = false;
            for (Decoration& ware : list.records()) {
                std::string words = ware.timeLeft();
                over |= ware.endTime > 0 && words.empty() && !ware.shownTimeLeft.empty();
                changed |= words != std::exchange(ware.shownTimeLeft, words);
            }
            if (changed) list.refresh();
        }
        if (over) requestList(tab_);
    }

    // --- The titles on the sign

    void showSlots() {
        for (size_t i = 0; i < kSlots; ++i) {
            Node* slot = slots_[i].node;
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
    void showEffect() {
        for (size_t i = 0; i < kSlots; ++i) {
            const bool has = i < shownTitles_.size() && shownTitles_[i].effect,
                       plays = has && shownTitles_[i].title.id == effect_;
            slots_[i].node->child("effectOn")->setVisible(plays);
            slots_[i].node->child("effect")->setVisible(has && !plays);
        }
    }

    // A slot always returns to its own place; what changes places is the title in it. The list may come anew meanwhile.
    void drag(size_t place, TouchPhase phase, const Touch& touch) {
        Slot& slot = slots_[place];
        if (phase == TouchPhase::began) {
            slot.moved = 0;
            slot.node->setOrder(1);
            return;
        }
        if (phase == TouchPhase::moved) {
            const Vec2 finger = slot.node->parent()->localPoint(touch.point);
            slot.moved = AM::getLineSize(slot.home, finger);
            if (slot.moved > kFollows) slot.node->setPosition(finger);
            return;
        }
        const Vec2 at = slot.node->position();
        slot.node->setPosition(slot.home);
        slot.node->setOrder(0);
        if (phase != TouchPhase::ended || place >= shownTitles_.size()) return;
        if (slot.moved > kStillTap || !shownTitles_[place].effect) return drop(place, at);
        AM::playSound(TM::CLICK_BUT);
        chooseEffect(shownTitles_[place].title.id);
    }

    void chooseEffect(int64_t id) {
        if (id == effect_) return;
        auto answered = [this, id](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            effect_ = id;
            showEffect();
            announceEffect();
        };
        Machine::requestMsg("set_title_effect", {{"titleId", id}}, ifValid(this, answered));
    }

    void drop(size_t from, Vec2 at) {
        for (size_t to = 0; to < shownTitles_.size(); ++to) {
            const Vec2 away = at - slots_[to].home;
            if (to == from || std::abs(away.x) > kNear.x || std::abs(away.y) > kNear.y) continue;
            std::swap(shownTitles_[from], shownTitles_[to]);
            showSlots();
            std::string order;
            for (const Decoration& ware : shownTitles_)
                order += (order.empty() ? "" : ",") + std::to_string(ware.title.id);
            return Machine::requestMsg("sort_show_title", {{"titleIds", order}},
                                       ifValid(this, [this](const Reply&) { requestList(kTitles); }),
                                       {.withAnimi = false});
        }
    }

    struct Slot {
        CheckedPtr<Node> node = nullptr;
        Vec2 home;
        double moved = 0;  // how far the finger is from there
    };

    Tab tab_;
    TabRow tabs_;
    bool loaded_[2] = {};
    ListOf<Decoration> lists_[2];
    std::vector<Decoration> shownTitles_;
    int64_t effect_ = 0;  // the title whose scene the profile plays
    std::array<Slot, kSlots> slots_;
};

Panels::Entry entry("ModifyTitle", [](const Json& para) { return make<ModifyTitle>(para); });
}  // namespace
