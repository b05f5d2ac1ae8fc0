// The profile's page of relations: the player in the middle, their partner on the balcony, and ten places for friends.
// On their own profile, players choose who is shown in these places.

#include <algorithm>
#include <optional>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/socialContact/RelationKinds.h"
#include "src/screens/socialContact/Texts.h"
#include "src/screens/userInfo/ProfileWindow.h"
#include "src/screens/userInfo/Texts.h"

namespace {
// Place 0 belongs to the partner and the friends have 1 to 10, so loops over the places run up to
// and including `kPlaces`.
constexpr int kPage = 1601013, kChooserPage = 1601014, kPlaces = 10, kPartnerPlace = 0;
constexpr int kClearOffset = 100;  // added to a place's number in the analytics
constexpr int kNameWidth = 10;
constexpr double kTapGapSeconds = 0.5, kRowGap = 5;
constexpr Color kKindColors[] = {{194, 42, 92}, {106, 50, 192}, {27, 98, 170}, {15, 107, 84}};
constexpr const char* kFriendsLink = "ucenter_friends";
constexpr const char* kEffects = "spine/userinfo/renwuguanxi";

// The path of the player's snake around the portrait, from tail to head.
const std::vector<Vec2> kSnakePath{{-6, 60},   {2, 38},    {8, 27},    {18, 21},  {34, 19},  {50, 21},   {60, 27},
                                   {72, 39},   {83, 50},   {100, 55},  {111, 44}, {126, 39}, {146, 35},  {166, 34},
                                   {186, 37},  {205, 43},  {223, 52},  {241, 67}, {254, 82}, {265, 104}, {271, 127},
                                   {271, 155}, {265, 178}, {250, 202}, {248, 220}};

// The window in which the player chooses which relation is shown in a place.
class RelationShowPanel : public BaseGame {
public:
    explicit RelationShowPanel(const Json& para) : location_(para["location"].integer()), candidates_(para["list"]) {}
    void onEnter() override {
        load("userinfo/relation/relationShow.csb");
        AM::nodeAction(node("bg"));
        Machine::trackPage(kChooserPage, GPD::TYPE_SHOW);
        onTap("closeBtn", [this] {
            Machine::trackPage(kChooserPage, GPD::TYPE_CLOSE);
            // Decides without a value, unlike `decide(true)` after a successful choice, which
            // makes the page behind load its relations again.
            decide();
        });
        rows_.build({.host = node("scroll"),
                     .layout = "userinfo/relation/showRow.csb",
                     .gap = {0, kRowGap},
                     .muted = true,
                     .emptyHint = node("Panel_null"),
                     .window = node("bg")},
                    [this](ListCell& cell, const Json& row) {
                        AM::showPlayer(cell, RelationKinds::playerIn(row));
                        RelationKinds::show(cell, RelationKinds::of(row), row["guardScore"].text("0"));
                        // `accid` is kept as its own value, because `row` is a reference that
                        // belongs to this call.
                        cell.onTap("showBtn",
                                   [this, &cell, accid = row["accid"]] { assignPlace(cell.node("showBtn"), accid); });
                    });
        std::vector<Json> rows;
        for (const Json& row : candidates_) rows.push_back(row);
        rows_.show(std::move(rows));
    }

private:
    // The tap is tracked before the click guard, so a tap that comes too soon is counted but sends
    // nothing. If the request fails, the message is shown and the panel stays open for another
    // choice.
    void assignPlace(Node* button, const Json& accid) {
        Machine::trackPage(kChooserPage, GPD::TYPE_CLICK, "1");
        if (!AM::getButtonState(kTapGapSeconds)) return;
        auto onReply = [this](const Reply& reply) {
            TipMg::showTip(reply.ok() ? LG::userinfoTip::showSucceed : reply.message());
            if (reply.ok()) decide(true);
        };
        // The list is named along with the button, since the button of another row would set the
        // same place.
        Machine::claim(button, "ucenter_set_location", {{"location", location_}, {"otherAccid", accid}},
                       {.show = onReply, .alsoDisabled = node("scroll")});
    }

    const int64_t location_;
    const Json candidates_;
    ListOf<Json> rows_;
};

// `shown_` holds what the places display: a cached or new reply replaces it, clearing a place
// removes one entry, and `showAll` then redraws the places from it. The choosable relations are
// loaded separately into `candidates_`. After a choice, the page loads the relations again instead
// of changing `shown_` itself.
class RelationPanel : public BaseGame {
public:
    // Without an `accid`, the page shows the player's own relations.
    explicit RelationPanel(const Json& para) : accid_(para["accid"].text(PD::user.accid)) {}

    void onEnter() override {
        load("userinfo/relation/relation.csb");
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        // Has to be set before the first `cachedReply`, which looks in this window.
        window_ = ProfileWindow::of(this);
        const Json card = cachedReply("centIndex");
        const ByName self(node("Image_player_self"));
        // Drawn even if the profile's data isn't cached yet, then with skin 1.
        showSnakeAt(self.node("skin"),
                    {.skinID = card["skinId"].integer(1), .radius = 24, .headRadius = 40, .taperLength = 300},
                    kSnakePath);
        if (card.exists()) {
            AM::PlayerCard player(card);
            player.accid.clear();  // a tap must not open this profile again
            AM::showHead(self.node("head"), player);
            self.setText("Text_nickname", AM::fmtStrByte(player.nickname, kNameWidth, true));
        }
        // This loop includes the partner's place, which answers a tap with a tip. The next one
        // starts at 1, because the partner can't be removed here.
        for (int place = kPartnerPlace; place <= kPlaces; ++place)
            node(nameOf(place))->onClick([this, place] { onPlaceTapped(place); });
        for (int place = 1; place <= kPlaces; ++place)
            at(place).node("Button_cancel")->onClick([this, place] { clear(place); });
        if (const Json friends = cachedReply(kFriendsLink); friends.exists()) applyFriends(friends);
        else {
            // Draws the places as empty until the reply arrives.
            showAll();
            loadShown();
        }
        // Loaded ahead without an overlay, so that the chooser can usually open at once on the
        // first tap.
        loadCandidates({});
        AM::addSpine(node("Node_eff1"), kEffects, {.playName = "aixing", .pos = Vec2{}});
        AM::addSpine(node("Node_eff2"), kEffects, {.playName = "shandian", .pos = Vec2{}});
    }

private:
    static std::string nameOf(int place) { return "Image_player_" + std::to_string(place); }
    ByName at(int place) const { return ByName(node(nameOf(place))); }
    bool isOwn() const { return accid_ == PD::user.accid; }
    // The pointer leads into `shown_` and is valid until that vector changes. A relation without a
    // location counts as -1, which matches no place. Returns null for a free place.
    const Json* shownAt(int place) const {
        const auto found =
            std::ranges::find(shown_, place, [](const Json& relation) { return relation["location"].integer(-1); });
        return found == shown_.end() ? nullptr : &*found;
    }

    // Returns a copy, so that an absent value can be returned when there is no window.
    Json cachedReply(const char* link) const { return window_ ? window_->cachedReply(link) : Json(); }
    void applyFriends(const Json& data) {
        shown_.clear();
        for (const Json& relation : data["list"]) shown_.push_back(relation);
        showAll();
    }
    void loadShown() {
        // Each call takes the next number, and a reply whose number is no longer the latest is
        // dropped. If the first load is still running when a choice starts load 2, the late reply
        // 1 can't overwrite the newer relations.
        auto onReply = [this, number = ++requestNumber_](const Reply& reply) {
            if (number != requestNumber_) return;
            if (!reply.ok()) return TipMg::showTip(reply.message());
            // Puts the relations in the window's cache, where `onEnter` looks before it sends a
            // request.
            if (window_) window_->storeReply(kFriendsLink, reply.data());
            applyFriends(reply.data());
        };
        // Captures a copy of `onReply`, so the request can be sent again after this method has
        // returned.
        auto request = [=, this] {
            Machine::requestMsg(kFriendsLink, {{"other_accid", accid_}}, ifValid(this, onReply));
        };
        loadWithRetry(this, request, {}, [this] { return cachedReply(kFriendsLink).exists(); });
    }
    // If `then` is set, shows a loading overlay, and calls `then` when the relations have arrived.
    void loadCandidates(std::function<void()> then) {
        // Must be read before `then` is moved into the callback below, which leaves it without a
        // reliable value.
        const bool awaited = bool(then);
        auto onReply = [this, then = std::move(then)](const Reply& reply) {
            // A failure leaves `candidates_` without a value, so the next tap on a place loads
            // them again.
            if (!reply.ok()) return;
            // A missing or empty list is stored as an empty list. It then counts as arrived, and a
            // tap shows the tip about missing relations instead of sending another request.
            candidates_ = reply.data()["list"].size() > 0 ? reply.data()["list"] : Json::list();
            if (then) then();
        };
        Machine::requestMsg("ucenter_friend_select", Json::object(), ifValid(this, onReply), {.withAnimi = awaited});
    }

    void showAll() {
        for (int place = kPartnerPlace; place <= kPlaces; ++place) show(place, shownAt(place));
    }
    // A null `relation` means that the place is free. The partner's place uses the first half of
    // this method; the open and closed pictures, the kind and the cancel button belong to friends.
    void show(int place, const Json* relation) {
        const ByName slot = at(place);
        const bool isPartner = place == kPartnerPlace;
        // A place takes taps while it is free on the player's own profile, so a relation has to be
        // cleared before another can be chosen for its place.
        node(nameOf(place))->setTouchEnabled(!relation && isOwn());
        slot.setVisible("head", relation);
        slot.setVisible("yuan_add", !relation && isOwn());
        slot.setVisible("yuan_other", !relation && !isOwn());
        // On the player's own profile, the partner's plate stays visible without a partner,
        // because it goes with the text that says so.
        slot.setVisible("Image_di", relation || (isPartner && isOwn()));
        if (relation) {
            const AM::PlayerCard player(*relation);
            AM::showHead(slot.node("head"), player);
            slot.setText("Text_nickname", AM::fmtStrByte(player.nickname, kNameWidth, true));
        } else if (isPartner) {
            slot.setText("Text_nickname", LG::noPlayer);
        }
        if (isPartner) return;
        slot.setVisible("open", relation);
        slot.setVisible("closed", !relation);
        slot.setVisible("Image_empty", !relation);
        slot.setVisible("Text_empty", !relation && isOwn());
        slot.setVisible("Button_cancel", relation && isOwn());
        if (!relation) return;
        // Kinds count from 1, while the arrays count from 0: kind 2 uses entry 1 of `kKindColors`.
        // With four colours there, the kind has to be 1 to 4.
        const int kind = RelationKinds::of(*relation);
        slot.setPicture("Image_di", "relation_namebg_" + std::to_string(kind) + ".png");
        slot.setText("Text_type", LG::socialContact::friendName[kind - 1]);
        slot.node<Text>("Text_type")->setColor(kKindColors[kind - 1]);
    }

    // Reports the tap to the analytics even if the click guard blocks it.
    static bool acceptTap(int trackId) {
        AM::playSound(TM::CLICK_BUT);
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(trackId));
        return AM::getButtonState(kTapGapSeconds);
    }

    void onPlaceTapped(int place) {
        if (!acceptTap(place)) return;
        if (place == kPartnerPlace) return TipMg::showTip(LG::userinfoTip::noLover);
        // If the candidates haven't arrived, they are loaded with an overlay and the chooser then
        // opens for the same place.
        if (candidates_) openChooser(place);
        else loadCandidates([this, place] { openChooser(place); });
    }
    // `candidates_` must have a value here, as it is read without a check.
    void openChooser(int place) {
        if (candidates_->size() == 0) return TipMg::showTip(LG::userinfoTip::noEveryrelation);
        auto onDecided = [this](const Json& isPlaced) {
            // Loads the relations again if a place was set. Closing the chooser leaves the page as
            // it is.
            if (isPlaced.flag()) loadShown();
        };
        if (auto* chooser = Panels::open("RelationShowPanel", {{"location", place}, {"list", *candidates_}},
                                         ProfileWindow::popupParent(this)))
            chooser->whenDecided(ifValid(this, onDecided));
    }

    void clear(int place) {
        // Clearing place 3 is tracked as 103, so it can't be confused with a tap on places 0 to
        // 10.
        if (!acceptTap(kClearOffset + place)) return;
        auto onReply = [this, place](const Reply& reply) {
            TipMg::showTip(reply.ok() ? LG::userinfoTip::cancelshowSucceed : reply.message());
            if (!reply.ok()) return;
            // The pointer's distance from the start of the vector is the index: the third relation
            // gives 2. The place is looked up when the reply arrives, since `shown_` may have been
            // replaced in the meantime, and nothing is erased if it is already free.
            if (const Json* relation = shownAt(place)) shown_.erase(shown_.begin() + (relation - shown_.data()));
            showAll();
        };
        Machine::claim(at(place).node("Button_cancel"), "ucenter_set_location",
                       {{"location", place}, {"otherAccid", ""}}, {.show = onReply});
    }

    const std::string accid_;
    ProfileWindow* window_ = nullptr;  // null if the page is not in a profile
    std::vector<Json> shown_;          // the relations in the places, with their `location`
    std::optional<Json> candidates_;   // relations that the player can choose from; no value until they have arrived
    int requestNumber_ = 0;
};

// `Panels::open` uses these names, so they have to match the strings passed to it.
Panels::Entry entries[] = {{"RelationPanel", [](const Json& para) { return make<RelationPanel>(para); }},
                           {"RelationShowPanel", [](const Json& para) { return make<RelationShowPanel>(para); }}};
}  // namespace
