// The player's relations, and the friends with whom he can begin one. His own snake and that of his closest partner
// form a heart. Each gift makes small hearts rise from it.

#include <algorithm>
#include <optional>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/friends/Relations.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/socialContact/RelationKinds.h"
#include "src/screens/socialContact/RelationPopups.h"
#include "src/screens/socialContact/SocialContactPanel.h"
#include "src/screens/socialContact/Texts.h"

namespace {
// The numbers are part of the node names, such as list_1 and null_2.
enum Tab { relationsTab = 1, friendsTab };
// The values without a number follow on: endDialog is 1601002 and friendsPage 1601003.
enum Page { relationsPage = 1601001, endDialog, friendsPage, forceDialog = 1601017 };
constexpr double kTapGapSeconds = 0.5, kShopDelay = 0.5, kRowGap = 5;
constexpr TabRow::TextColors kTabTextColors{{194, 42, 92}, {255, 255, 255}};

// Half of the heart, from the lower end to where the heads touch. The other half is its mirror image.
constexpr double kMirrorX = 210, kCrawlSeconds = 1.2;
const std::vector<Vec2> kHalfHeart{{202, 149}, {175, 183}, {141, 223}, {98, 265},  {58, 325},  {41, 373}, {40, 401},
                                   {45, 429},  {59, 457},  {83, 478},  {113, 484}, {140, 474}, {161, 449}};
constexpr SnakeShape kShape{.radius = 30, .headRadius = 55, .taperLength = 420};
constexpr int kHearts = 6, kHeartsAtRest = 2;
constexpr double kHeartInterval = 3;

// A friend in the second tab. The server counts kinds from 0, so an applyFriendType of 2 is kept
// as 3, and 0 is free to mean that nothing was asked.
struct Candidate {
    explicit Candidate(const Json& row)
        : player(RelationKinds::playerIn(row)),
          score(row["guardScore"].text("0")),
          appliedKind(row["isApply"].integer() == 1 ? int(row["applyFriendType"].integer()) + 1 : 0) {}
    AM::PlayerCard player;
    std::string score;
    int appliedKind;  // the relation for which the player has asked, from 1; 0: none
};

// Holds two lists, each with its own loader, a flag for "has been loaded" and a request number.
// Replies replace the records, and showEmpty and showHeart then derive the rest of the page from
// them. The popups report back through callbacks or events, which either reload the lists or
// change single records in place.
class IntimacyPanel : public SocialPage {
public:
    using SocialPage::SocialPage;
    int selIndex() const override { return tab_; }

    void onEnter() override {
        load("socialContact/intimacy/intimacy.csb");
        const double gapHeight = AM::getGapSize().height;
        for (const char* name : {"bar", "applyBtn", "list_1", "list_2"}) AM::setPos(node(name), {0, 1});
        // Both lists grow by twice the gap.
        for (const char* list : {"list_1", "list_2"})
            node(list)->setSize({node(list)->width(), node(list)->height() + 2 * gapHeight});
        // Must come before setSelectTag, which reads the records of both lists.
        buildLists();
        // The callback runs when the player accepts a request, which may begin or end a relation,
        // so both lists are due for a reload.
        onTap("applyBtn", [this] { window_.add<ApplyPanel>(ifValid(this, [this] { reloadBoth(); })); });
        // The first relation in the list counts as the closest, as in showHeart.
        onTap("btn_dearest", [this] {
            if (!relations_.records().empty()) openGiftPicker(relations_.records().front());
        });
        onTap("null_1/btn_go", [this] { setSelectTag(friendsTab); });
        onTap("null_2/btn_go", [this] {
            // The player may have made a new friend there.
            if (BaseGame* friends = Panels::open("FriendsPanel", {}, &window_))
                friends->whenExited(ifValid(this, [this] { loadCandidates(); }));
        });
        tabs_.build({.host = *this, .tabPrefix = "bar/tab", .pagePrefix = "list_", .textColors = kTabTextColors},
                    [this](int tab) { setSelectTag(tab); });
        listen(TM::UPDATE_SJ_TIMES, [this] { setVisible("applyBtn/redpoint", PD::friendRelationApplyTips); });
        listen(TM::UPDATE_INFO_CANCELFOCUS, [this] { loadCandidates(); });
        // The reload brings the partner's new level, and `true` has it compared with the one
        // before the gift.
        listen(TM::SEND_GIFT_SUCCESS, [this] {
            letHeartsRise();
            loadRelations(true);
        });
        listen(TM::ACCOUNT_RELOADED, [this] { reloadBoth(); });
        // Two hearts rise every three seconds, but only while the heads touch.
        every(kHeartInterval, [this](double) {
            if (node("touching")->visible()) letHeartsRise(kHeartsAtRest);
        });
        // Since nothing is loaded yet, this starts the first request for relations. The friends
        // are not requested until their tab is first opened.
        setSelectTag(relationsTab);
        // Sent once by the page itself, so that the listener above sets the red dot for the first
        // time.
        Events::dispatch(TM::UPDATE_SJ_TIMES);
        for (PD::RelationRequest type : {PD::toBegin, PD::toEnd}) {
            PD::relationRequests[type - 1].reset();  // from an earlier visit
            AM::getRelationRequests(type);
        }
        // Until this reply, and after an error, forceCost_ stays 0 and askToForce does nothing.
        auto onPrice = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            forceCost_ = reply.data()["diamonds"].number();
        };
        Machine::requestMsg("force_relieve_config", Json::object(), ifValid(this, onPrice));
    }

    void setSelectTag(int tab) override {
        tab_ = tab;
        tabs_.choose(tab);
        Machine::trackPage(SocialContactPanel::analyticsPage(SocialContactPanel::relations, tab), GPD::TYPE_SHOW);
        showEmpty();
        // True if the player is still waiting for the answer of at least one friend in the loaded
        // list.
        const bool hasApplied =
            std::ranges::any_of(candidates_.records(), [](const Candidate& one) { return one.appliedKind > 0; });
        // A friend may have accepted meanwhile.
        if (tab == relationsTab && (hasApplied || !relationsLoaded_)) reloadBoth();
        // Loaded on the first visit only. Later reloads come from events, from closing the friends
        // window and from reloadBoth.
        if (tab == friendsTab && !candidatesLoaded_) loadCandidates();
    }

private:
    void buildLists() {
        relations_.build({.host = node("list_1"),
                          .layout = "socialContact/intimacy/relation.csb",
                          .gap = {0, kRowGap},
                          .muted = true},
                         [this](ListCell& cell, const Relation& relation) { showRelation(cell, relation); });
        candidates_.build({.host = node("list_2"),
                           .layout = "socialContact/intimacy/candidate.csb",
                           .gap = {0, kRowGap},
                           .muted = true},
                          [this](ListCell& cell, const Candidate& candidate) { showCandidate(cell, candidate); });
    }
    // The hints for an empty list wait until that list has been loaded, so a slow reply does not
    // look like having no friends. The apply button appears as soon as either list is there and is
    // not hidden again here.
    void showEmpty() {
        setVisible("null_1", tab_ == relationsTab && relationsLoaded_ && relations_.records().empty());
        setVisible("null_2", tab_ == friendsTab && candidatesLoaded_ && candidates_.records().empty());
        if (relationsLoaded_ || candidatesLoaded_) setVisible("applyBtn", true);
    }

    // When a relation begins or ends, the friend moves to the other list.
    void reloadBoth() {
        // The friends are left out if they were never loaded, because the first visit to their tab
        // fetches them anyway.
        loadRelations(false);
        if (candidatesLoaded_) loadCandidates();
    }

    // --- The player's relations

    void loadRelations(bool showsNewLevel) {
        // The number is taken once for each call, so retries of the same call share it. If calls 3
        // and 4 are both under way, the reply to 3 is dropped whether it comes before or after
        // that to 4.
        auto onReply = [this, showsNewLevel, number = ++requestNumbers_[0]](const Reply& reply) {
            if (number != requestNumbers_[0]) return;  // a newer request has been sent
            if (!reply.ok()) return TipMg::showTip(reply.message());
            std::vector<Relation> rows;
            for (const Json& row : reply.data()["list"]) rows.emplace_back(row);
            // The order matters: showLevel needs the relation remembered before the gift, which
            // the next line clears, and the rows, which are moved into the list further down.
            if (showsNewLevel) showLevel(rows);
            giftedRelation_.reset();
            relationsLoaded_ = true;
            relations_.show(std::move(rows));
            showEmpty();
            showHeart();
        };
        loadWithRetry(
            this, [=, this] { Machine::requestMsg("my_relationship", {}, ifValid(this, onReply)); }, "list_1");
    }

    // Opens the level popup if the partner's level has risen, for example from 3 to 4. Nothing
    // happens if no gift picker was opened since the last successful load, if the partner is no
    // longer in the list, or if the level is the same.
    void showLevel(const std::vector<Relation>& rows) {
        if (!giftedRelation_) return;
        const auto updated = std::ranges::find(rows, giftedRelation_->player.accid,
                                               [](const Relation& row) { return row.player.accid; });
        if (updated != rows.end() && updated->level > giftedRelation_->level)
            window_.add<UpRelationLevel>(*giftedRelation_, *updated);
    }

    void showRelation(ListCell& cell, const Relation& relation) {
        AM::showPlayer(cell, relation.player);
        RelationKinds::show(cell, relation.kind, relation.score);
        cell.setText("level", std::to_string(relation.level));
        // A relation that is ending offers only the forced end and a waiting note, all others the
        // gift and the ordinary end. Both groups are set each time, so refresh() can switch a cell
        // over.
        for (const char* part : {"btn_gift", "btn_end"}) cell.setVisible(part, !relation.ending);
        for (const char* part : {"waits", "btn_force"}) cell.setVisible(part, relation.ending);
        // Keeps a copy of the relation, as the next reload replaces the records.
        cell.onTap("btn_gift", [this, relation] { openGiftPicker(relation); });
        cell.onTap("btn_end", [this, accid = relation.player.accid] { askToEnd(accid); });
        cell.onTap(
            "btn_force", [this, accid = relation.player.accid] { askToForce(accid); }, kTapGapSeconds);
    }

    // Remembers the relation with its present level, for showLevel to compare after the gift. It
    // is remembered even if the player then sends nothing.
    void openGiftPicker(const Relation& relation) {
        Machine::trackPage(relationsPage, GPD::TYPE_CLICK, "1");
        giftedRelation_ = relation;
        const AM::PlayerCard& receiver = relation.player;
        Panels::open("SendGiftPanel",
                     {{"accid", PD::user.accid},
                      {"isInChat", true},
                      {"source", 2},
                      {"skin", relation.skin},
                      {"toData",
                       {{"accid", receiver.accid},
                        {"nickName", receiver.nickname},
                        {"figure_url", receiver.headUrl},
                        {"picFrameId", receiver.picFrameId},
                        {"dress_lv", receiver.dressLv.value_or(1)},
                        {"sex", receiver.sex},
                        {"totalCharm", 0}}}},
                     &window_);
    }

    // Asks first and sends the request only if the player agrees. Agreeing, declining and closing
    // are each reported to analytics.
    void askToEnd(const std::string& accid) {
        Machine::trackPage(relationsPage, GPD::TYPE_CLICK, "2");
        Machine::trackPage(endDialog, GPD::TYPE_SHOW);
        auto sendRequest = [this, accid] {
            Machine::trackPage(endDialog, GPD::TYPE_CLICK, "1");
            auto showResult = [this, accid](const Reply& reply) {
                if (!reply.ok()) return TipMg::showTip(reply.message());
                if (reply.data()["ended"].flag()) {  // the partner has asked for it, too
                    TipMg::showTip(LG::socialContact::forceRelieveSucceed);
                    return reloadBoth();
                }
                // The partner has not agreed yet, so the relation stays in the list and is only
                // marked as ending. No reload is needed: refresh() redraws the cells with the
                // forced end, and showHeart hides the gift button if this is the closest partner.
                for (Relation& row : relations_.records())
                    if (row.player.accid == accid) row.ending = true;
                relations_.refresh();
                showHeart();
            };
            // There is no button to pass, since the tap came from a dialog. The list is named for
            // disabling instead.
            Machine::claim(nullptr, "relieve_establish_relation", {{"otherAccid", accid}},
                           {.show = showResult, .alsoDisabled = node("list_1")});
        };
        // The page may be gone by the time the player answers, hence ifValid around the request.
        // The other two callbacks use nothing of the page and can do without.
        DialogMg::showDialog(LG::socialContact::relievegx,
                             {.showType = DialogMg::custom,
                              .func = ifValid(this, sendRequest),
                              .func2 = [] { Machine::trackPage(endDialog, GPD::TYPE_CLICK, "2"); },
                              .func3 = [] { Machine::trackPage(endDialog, GPD::TYPE_CLOSE); },
                              .showClose = true});
    }

    // Ends the relation without the partner's consent, for diamonds.
    void askToForce(const std::string& accid) {
        // The price has not been received, so there is nothing to show in the dialog.
        if (forceCost_ <= 0) return;
        Machine::trackPage(forceDialog, GPD::TYPE_SHOW);
        // The dialog belongs to the main scene and can outlast this page, so the callback that
        // uses the page is wrapped in ifValid.
        MainScene::root()->add<forceTipPanel>(
            ForceTip{.payNum = forceCost_, .func = ifValid(this, [this, accid] { force(accid); }), .func2 = [] {
                         Machine::trackPage(forceDialog, GPD::TYPE_CLICK, "2");
                     }});
    }
    void force(const std::string& accid) {
        // Having exactly the price is enough. If diamonds are short, the tip is shown first and
        // the shop opens half a second later.
        if (PD::user.diamond < forceCost_) {
            TipMg::showTip(LG::socialContact::forceRelieveBuzu);
            after(kShopDelay, [this] { Panels::open("ShopPanel", {}, &window_); });
            return;
        }
        // Uses a copy of the price and nothing of the page. The amount in the reply goes before
        // the price shown: with a price of 100 and no amount sent, 100 diamonds are taken off.
        auto applyReply = [cost = forceCost_](const Reply& reply) {
            if (!reply.ok()) return;
            Machine::trackPage(forceDialog, GPD::TYPE_CLICK, "1");
            PD::setDiamond(-reply.data()["costDiamonds"].number(cost), true);
        };
        auto showResult = [this](const Reply& reply) {
            TipMg::showTip(reply.ok() ? LG::socialContact::forceRelieveSucceed : reply.message());
            // Reloads after an error as well, since the relation may have changed on the server
            // meanwhile.
            reloadBoth();
        };
        Machine::claim(nullptr, "force_relieve", {{"otherAccid", accid}},
                       {.apply = applyReply, .show = showResult, .alsoDisabled = node("list_1")});
    }

    // --- Friends with whom the player has no relation

    void loadCandidates() {
        // Works like the loader for relations, but with its own counter, so that a request for one
        // list does not make a reply for the other look old.
        auto onReply = [this, number = ++requestNumbers_[1]](const Reply& reply) {
            if (number != requestNumbers_[1]) return;
            if (!reply.ok()) return TipMg::showTip(reply.message());
            std::vector<Candidate> rows;
            for (const Json& row : reply.data()["list"]) rows.emplace_back(row);
            candidatesLoaded_ = true;
            candidates_.show(std::move(rows));
            showEmpty();
        };
        loadWithRetry(
            this, [=, this] { Machine::requestMsg("can_engage_list", Json::object(), ifValid(this, onReply)); },
            "list_2");
    }

    void showCandidate(ListCell& cell, const Candidate& candidate) {
        AM::showPlayer(cell, candidate.player);
        cell.setText("score", candidate.score);
        cell.setVisible("btn_build", candidate.appliedKind == 0);
        cell.setVisible("btn_wait", candidate.appliedKind > 0);
        // friendName counts from 0, so kind 3 reads entry 2. The clamp keeps a kind above kCount
        // from reading past the end of the names.
        if (candidate.appliedKind > 0)
            cell.setText(
                "btn_wait",
                std::string(
                    LG::socialContact::friendName[std::clamp(candidate.appliedKind, 1, RelationKinds::kCount) - 1]) +
                    LG::socialContact::applyWait);
        cell.onTap("btn_build", [this, player = candidate.player] {
            Machine::trackPage(friendsPage, GPD::TYPE_CLICK, "1");
            // BuildPanel calls this with a kind counted from 1, the same as appliedKind. The row
            // is looked up by the player's id, because the list may have been reloaded while the
            // popup was open. The mark also makes setSelectTag reload when the player goes back to
            // his relations.
            auto onApplied = [this, accid = player.accid](int kind) {
                for (Candidate& row : candidates_.records())
                    if (row.player.accid == accid) row.appliedKind = kind;
                candidates_.refresh();
            };
            window_.add<BuildPanel>(player.accid, player.nickname, ifValid(this, onApplied));
        });
    }

    // --- The heart

    void showHeart() {
        const std::vector<Relation>& relations = relations_.records();
        const bool isAlone = relations.empty();
        setVisible("dearest", !isAlone);
        setVisible("alone", isAlone);
        // Comes before the early return, because a player without relations still sees his own
        // snake.
        drawHeart(isAlone ? 0 : relations.front().skin);
        if (isAlone) return;
        const Relation& closest = relations.front();
        const ByName view(node("dearest"));
        view.setPicture("kind", "socialContact_gxName" + std::to_string(closest.kind) + ".png");
        view.setPicture("kindIcon", "socialContact_gxIcon" + std::to_string(closest.kind) + "_2.png");
        view.setPicture("next", "socialContact_gxLev" + std::to_string(closest.kind) + ".png");
        view.setText("level", "Lv." + std::to_string(closest.level));
        view.setText("score", closest.score);
        view.setText("names", AM::fmtStrByte(PD::user.nick) + " 和 " + AM::fmtStrByte(closest.player.nickname));
        view.node<Bar>("progress")->setPercent(closest.percent());
        view.setText("share", closest.progressText(closest.progress));
        // The picture for the next level is shown only if points are still needed for one.
        view.setVisible("next", closest.need > 0);
        view.setVisible("btn_dearest", !closest.ending);
        view.setText("nextLevel", std::to_string(closest.level + 1));
    }

    // Two snakes crawl up until their heads touch. `partner` is the skin of the other one; 0: none.
    void drawHeart(int64_t partner) {
        // Most reloads bring the same two skins. Returning here keeps the finished heart and does
        // not start the crawl again.
        const std::pair skins(PD::user.skinID, partner);
        if (heartSkins_ == skins) return;
        heartSkins_ = skins;
        auto place = node("snakes");
        place->removeChildren();
        // Hidden until the new snakes meet, which also pauses the hearts that rise at rest.
        setVisible("touching", false);
        std::vector<Vec2> mirrored;
        // Reflects x at kMirrorX: 202 becomes 2 * 210 - 202 = 218. The last points, where the
        // heads end up, are at 161 and 259. They are 98 apart, so two heads of radius 55 just
        // meet.
        for (Vec2 point : kHalfHeart) mirrored.push_back({2 * kMirrorX - point.x, point.y});
        auto addSnake = [place = place.get()](int64_t skin, const std::vector<Vec2>& line) {
            SnakeShape shape = kShape;
            shape.skinID = skin;
            auto* snake = place->add<SnakeLine>(shape, line);
            // Both snakes crawl their whole length in the same time, so they arrive together.
            snake->crawl(snake->length(), kCrawlSeconds);
        };
        addSnake(skins.first, kHalfHeart);
        if (partner) addSnake(partner, mirrored);
        // The skins are read again when the time is up, because the heart may have been redrawn
        // without a partner meanwhile.
        if (partner) after(kCrawlSeconds, [this] { setVisible("touching", heartSkins_->second > 0); });
    }

    // Makes small copies of `touching` rise and fade. After a gift this runs even if the original
    // is hidden, so each copy is made visible.
    void letHeartsRise(int count = kHearts) {
        auto sample = node("touching");
        for (int i = 0; i < count; ++i) {
            Ref<Node> heart = sample->clone();
            // Without this, a copy would share the name by which the original is looked up.
            heart->setName("");
            heart->setVisible(true);
            heart->setScale(0.5 + 0.1 * (i % 3));
            sample->parent()->addChild(heart);
            // The copies go left and right by turns, and each pair goes further: -24, 24, -48, 48,
            // -72, 72. The integer division i / 2 forms the pairs. The sixth starts after 0.6
            // seconds and is gone after 2, before the next hearts at rest are due.
            heart->run(Act::sequence(
                {Act::wait(0.12 * i),
                 Act::together({Act::moveBy(1.4, {(i % 2 ? 1 : -1) * 24. * (1 + i / 2), 150}), Act::fadeOut(1.4)}),
                 Act::removeSelf()}));
        }
    }

    int tab_ = relationsTab;
    TabRow tabs_;
    ListOf<Relation> relations_;
    ListOf<Candidate> candidates_;
    bool relationsLoaded_ = false, candidatesLoaded_ = false;
    // Number of the latest request, at 0 for the relations and at 1 for the friends.
    int requestNumbers_[2]{};
    // The partner for whom the gift picker was opened, with the level before the gift.
    std::optional<Relation> giftedRelation_;
    double forceCost_ = 0;  // diamonds for ending a relation at once; 0 until loaded
    // The player's skin and the partner's as last drawn. Empty before the first drawing, so the
    // first call of drawHeart does not return early.
    std::optional<std::pair<int64_t, int64_t>> heartSkins_;
};
}  // namespace

Ref<SocialPage> makeIntimacyPanel(SocialContactPanel& window) { return make<IntimacyPanel>(window); }
