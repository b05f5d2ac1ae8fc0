// The player's relations, and the friends with whom one could begin. The closest partner's snake and the player's own
// form a heart; each gift lets hearts rise from it.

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
#include "src/parts/windows/FirstLoad.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/socialContact/Boxes.h"
#include "src/screens/socialContact/Kinds.h"
#include "src/screens/socialContact/SocialContactPanel.h"
#include "src/screens/socialContact/Texts.h"

namespace {
enum Tab { mine = 1, strangers };
enum Page { ofMine = 1601001, asksToEnd, ofStrangers, asksToForce = 1601017 };
constexpr double kGuard = 0.5, kToShop = 0.5, kRowGap = 5;
constexpr TabRow::Inks kInks{{194, 42, 92}, {255, 255, 255}};

// Half a heart, from its lower end to where the cheeks touch; the other half is its mirror image.
constexpr double kMiddle = 210, kCrawl = 1.2;
const std::vector<Vec2> kHalf{{202, 149}, {175, 183}, {141, 223}, {98, 265},  {58, 325},  {41, 373}, {40, 401},
                              {45, 429},  {59, 457},  {83, 478},  {113, 484}, {140, 474}, {161, 449}};
constexpr SnakeShape kShape{.radius = 30, .headRadius = 55, .slimFor = 420};
constexpr int kHearts = 6, kHeartsAtRest = 2;
constexpr double kBeat = 3;

struct Candidate {
    explicit Candidate(const Json& row)
        : player(Kinds::playerIn(row)),
          score(row["guardScore"].text("0")),
          applied(row["isApply"].integer() == 1 ? int(row["applyFriendType"].integer()) + 1 : 0) {}
    AM::PlayerCard player;
    std::string score;
    int applied;  // for this kind; 0: not yet
};

class IntimacyPanel : public SocialPage {
public:
    using SocialPage::SocialPage;
    int selIndex() const override { return tab_; }

    void onEnter() override {
        load("socialContact/intimacy/intimacy.csb");
        const double more = AM::getGapSize().height;
        for (const char* above : {"bar", "applyBtn", "list_1", "list_2"}) AM::setPos(node(above), {0, 1});
        for (const char* list : {"list_1", "list_2"})
            node(list)->setSize({node(list)->width(), node(list)->height() + 2 * more});
        buildLists();
        onTap("applyBtn", [this] { window_.add<ApplyPanel>(alive(this, [this] { loadBoth(); })); });
        onTap("btn_dearest", [this] {
            if (!relations_.records().empty()) give(relations_.records().front());
        });
        onTap("null_1/btn_go", [this] { setSelectTag(strangers); });
        onTap("null_2/btn_go", [this] {
            if (BaseGame* friends = Panels::open("FriendsPanel", {}, &window_))  // one may be made there
                friends->whenExited(alive(this, [this] { loadCandidates(); }));
        });
        tabs_.build({.host = *this, .tabs = "bar/tab", .pages = "list_", .inks = kInks},
                    [this](int tab) { setSelectTag(tab); });
        listen(TM::UPDATE_SJ_TIMES, [this] { setVisible("applyBtn/redpoint", PD::friendRelationApplyTips); });
        listen(TM::UPDATE_INFO_CANCELFOCUS, [this] { loadCandidates(); });
        listen(TM::SEND_GIFT_SUCCESS, [this] {
            letHeartsRise();
            loadRelations(true);
        });
        listen(TM::AFRESH, [this] { loadBoth(); });
        every(kBeat, [this](double) {
            if (node("touching")->visible()) letHeartsRise(kHeartsAtRest);
        });
        setSelectTag(mine);
        Events::dispatch(TM::UPDATE_SJ_TIMES);
        for (PD::RelationRequest type : {PD::toBegin, PD::toEnd}) {
            PD::relationRequests[type - 1].reset();  // of an earlier visit
            AM::getRelationRequests(type);
        }
        auto priced = [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            consume_ = reply.data()["diamonds"].number();
        };
        Machine::requestMsg("force_relieve_config", Json::object(), alive(this, priced));
    }

    void setSelectTag(int tab) override {
        tab_ = tab;
        tabs_.choose(tab);
        Machine::pageDot(SocialContactPanel::dotOf(SocialContactPanel::relations, tab), GPD::TYPE_SHOW);
        showEmpty();
        const bool asked =
            std::ranges::any_of(candidates_.records(), [](const Candidate& one) { return one.applied > 0; });
        if (tab == mine && (asked || !relationsCame_)) loadBoth();  // they may have agreed meanwhile
        if (tab == strangers && !candidatesCame_) loadCandidates();
    }

private:
    void buildLists() {
        relations_.build({.host = node("list_1"),
                          .layout = "socialContact/intimacy/relation.csb",
                          .gap = {0, kRowGap},
                          .silent = true},
                         [this](ListCell& cell, const Relation& relation) { showRelation(cell, relation); });
        candidates_.build({.host = node("list_2"),
                           .layout = "socialContact/intimacy/candidate.csb",
                           .gap = {0, kRowGap},
                           .silent = true},
                          [this](ListCell& cell, const Candidate& candidate) { showCandidate(cell, candidate); });
    }
    void showEmpty() {
        setVisible("null_1", tab_ == mine && relationsCame_ && relations_.records().empty());
        setVisible("null_2", tab_ == strangers && candidatesCame_ && candidates_.records().empty());
        if (relationsCame_ || candidatesCame_) setVisible("applyBtn", true);
    }

    // A relation has begun or ended: the friend has changed lists.
    void loadBoth() {
        loadRelations(false);
        if (candidatesCame_) loadCandidates();
    }

    // --- The player's relations

    void loadRelations(bool withLevel) {
        auto answered = [this, withLevel, number = ++asked_[0]](const Reply& reply) {
            if (number != asked_[0]) return;  // a newer one is on its way
            if (!reply.ok()) return TipMg::showTip(reply.message());
            std::vector<Relation> rows;
            for (const Json& row : reply.data()["list"]) rows.emplace_back(row);
            if (withLevel) showLevel(rows);
            given_.reset();
            relationsCame_ = true;
            relations_.show(std::move(rows));
            showEmpty();
            showHeart();
        };
        firstLoad(
            this, [=, this] { Machine::requestMsg("my_relationship", {}, alive(this, answered)); }, "list_1");
    }

    void showLevel(const std::vector<Relation>& rows) {
        if (!given_) return;
        const auto now =
            std::ranges::find(rows, given_->player.accid, [](const Relation& row) { return row.player.accid; });
        if (now != rows.end() && now->level > given_->level) window_.add<UpRelationLevel>(*given_, *now);
    }

    void showRelation(ListCell& cell, const Relation& relation) {
        AM::showPlayer(cell, relation.player);
        Kinds::show(cell, relation.kind, relation.score);
        cell.setText("level", std::to_string(relation.level));
        for (const char* part : {"btn_gift", "btn_end"}) cell.setVisible(part, !relation.ending);
        for (const char* part : {"waits", "btn_force"}) cell.setVisible(part, relation.ending);
        cell.onTap("btn_gift", [this, relation] { give(relation); });
        cell.onTap("btn_end", [this, accid = relation.player.accid] { askToEnd(accid); });
        cell.onTap(
            "btn_force", [this, accid = relation.player.accid] { askToForce(accid); }, kGuard);
    }

    void give(const Relation& relation) {
        Machine::pageDot(ofMine, GPD::TYPE_CLICK, "1");
        given_ = relation;
        const AM::PlayerCard& to = relation.player;
        Panels::open("SendGiftPanel",
                     {{"accid", PD::user.accid},
                      {"isInChat", true},
                      {"source", 2},
                      {"skin", relation.skin},
                      {"toData",
                       {{"accid", to.accid},
                        {"nickName", to.nickname},
                        {"figure_url", to.headUrl},
                        {"picFrameId", to.picFrameId},
                        {"dress_lv", to.dressLv.value_or(1)},
                        {"sex", to.sex},
                        {"totalCharm", 0}}}},
                     &window_);
    }

    void askToEnd(const std::string& accid) {
        Machine::pageDot(ofMine, GPD::TYPE_CLICK, "2");
        Machine::pageDot(asksToEnd, GPD::TYPE_SHOW);
        auto confirmed = [this, accid] {
            Machine::pageDot(asksToEnd, GPD::TYPE_CLICK, "1");
            auto ended = [this, accid](const Reply& reply) {
                if (!reply.ok()) return TipMg::showTip(reply.message());
                if (reply.data()["ended"].flag()) {  // the other has asked for it, too
                    TipMg::showTip(LG::socialContact::forceRelieveSucceed);
                    return loadBoth();
                }
                for (Relation& row : relations_.records())
                    if (row.player.accid == accid) row.ending = true;
                relations_.refresh();
                showHeart();
            };
            Machine::claim(nullptr, "relieve_establish_relation", {{"otherAccid", accid}},
                           {.show = ended, .others = node("list_1")});
        };
        DialogMg::showDialog(LG::socialContact::relievegx,
                             {.showType = DialogMg::custom,
                              .func = alive(this, confirmed),
                              .func2 = [] { Machine::pageDot(asksToEnd, GPD::TYPE_CLICK, "2"); },
                              .func3 = [] { Machine::pageDot(asksToEnd, GPD::TYPE_CLOSE); },
                              .showClose = true});
    }

    // Without the other's consent, for diamonds.
    void askToForce(const std::string& accid) {
        if (consume_ <= 0) return;
        Machine::pageDot(asksToForce, GPD::TYPE_SHOW);
        MainScene::root()->add<forceTipPanel>(
            ForceTip{.payNum = consume_, .func = alive(this, [this, accid] { force(accid); }), .func2 = [] {
                         Machine::pageDot(asksToForce, GPD::TYPE_CLICK, "2");
                     }});
    }
    void force(const std::string& accid) {
        if (PD::user.diamond < consume_) {
            TipMg::showTip(LG::socialContact::forceRelieveBuzu);
            after(kToShop, [this] { Panels::open("ShopPanel", {}, &window_); });
            return;
        }
        auto book = [cost = consume_](const Reply& reply) {
            if (!reply.ok()) return;
            Machine::pageDot(asksToForce, GPD::TYPE_CLICK, "1");
            PD::setDiamond(-reply.data()["costDiamonds"].number(cost), true);
        };
        auto ended = [this](const Reply& reply) {
            TipMg::showTip(reply.ok() ? LG::socialContact::forceRelieveSucceed : reply.message());
            loadBoth();
        };
        Machine::claim(nullptr, "force_relieve", {{"otherAccid", accid}},
                       {.book = book, .show = ended, .others = node("list_1")});
    }

    // --- Friends with whom there is none yet

    void loadCandidates() {
        auto answered = [this, number = ++asked_[1]](const Reply& reply) {
            if (number != asked_[1]) return;
            if (!reply.ok()) return TipMg::showTip(reply.message());
            std::vector<Candidate> rows;
            for (const Json& row : reply.data()["list"]) rows.emplace_back(row);
            candidatesCame_ = true;
            candidates_.show(std::move(rows));
            showEmpty();
        };
        firstLoad(
            this, [=, this] { Machine::requestMsg("can_engage_list", Json::object(), alive(this, answered)); },
            "list_2");
    }

    void showCandidate(ListCell& cell, const Candidate& candidate) {
        AM::showPlayer(cell, candidate.player);
        cell.setText("score", candidate.score);
        cell.setVisible("btn_build", candidate.applied == 0);
        cell.setVisible("btn_wait", candidate.applied > 0);
        if (candidate.applied > 0)
            cell.setText(
                "btn_wait",
                std::string(LG::socialContact::friendName[std::clamp(candidate.applied, 1, Kinds::kCount) - 1]) +
                    LG::socialContact::applyWait);
        cell.onTap("btn_build", [this, player = candidate.player] {
            Machine::pageDot(ofStrangers, GPD::TYPE_CLICK, "1");
            auto applied = [this, accid = player.accid](int kind) {
                for (Candidate& row : candidates_.records())
                    if (row.player.accid == accid) row.applied = kind;
                candidates_.refresh();
            };
            window_.add<BuildPanel>(player.accid, player.nickname, alive(this, applied));
        });
    }

    // --- The heart

    void showHeart() {
        const std::vector<Relation>& all = relations_.records();
        const bool alone = all.empty();
        setVisible("dearest", !alone);
        setVisible("alone", alone);
        lay(alone ? 0 : all.front().skin);
        if (alone) return;
        const Relation& first = all.front();
        const ByName hero(node("dearest"));
        hero.setPicture("kind", "socialContact_gxName" + std::to_string(first.kind) + ".png");
        hero.setPicture("kindIcon", "socialContact_gxIcon" + std::to_string(first.kind) + "_2.png");
        hero.setPicture("next", "socialContact_gxLev" + std::to_string(first.kind) + ".png");
        hero.setText("level", "Lv." + std::to_string(first.level));
        hero.setText("score", first.score);
        hero.setText("names", AM::fmtStrByte(PD::user.nick) + " 和 " + AM::fmtStrByte(first.player.nickname));
        hero.node<Bar>("progress")->setPercent(first.percent());
        hero.setText("share", first.share(first.progress));
        hero.setVisible("next", first.need > 0);
        hero.setVisible("btn_dearest", !first.ending);
        hero.setText("nextLevel", std::to_string(first.level + 1));
    }

    // Both crawl up from the heart's lower end until their cheeks touch. `partner`: the other's skin; 0: none.
    void lay(int64_t partner) {
        const std::pair skins(PD::user.skinID, partner);
        if (laid_ == skins) return;
        laid_ = skins;
        auto place = node("snakes");
        place->removeChildren();
        setVisible("touching", false);
        std::vector<Vec2> mirrored;
        for (Vec2 at : kHalf) mirrored.push_back({2 * kMiddle - at.x, at.y});
        auto add = [place = place.get()](int64_t skin, const std::vector<Vec2>& line) {
            SnakeShape shape = kShape;
            shape.skinID = skin;
            auto* snake = place->add<SnakeLine>(shape, line);
            snake->crawl(snake->length(), kCrawl);
        };
        add(skins.first, kHalf);
        if (partner) add(partner, mirrored);
        if (partner) after(kCrawl, [this] { setVisible("touching", laid_->second > 0); });
    }

    void letHeartsRise(int count = kHearts) {
        auto sample = node("touching");
        for (int i = 0; i < count; ++i) {
            Ref<Node> heart = sample->clone();
            heart->setName("");
            heart->setVisible(true);
            heart->setScale(0.5 + 0.1 * (i % 3));
            sample->parent()->addChild(heart);
            heart->run(Act::sequence(
                {Act::wait(0.12 * i),
                 Act::together({Act::moveBy(1.4, {(i % 2 ? 1 : -1) * 24. * (1 + i / 2), 150}), Act::fadeOut(1.4)}),
                 Act::removeSelf()}));
        }
    }

    int tab_ = mine;
    TabRow tabs_;
    ListOf<Relation> relations_;
    ListOf<Candidate> candidates_;
    bool relationsCame_ = false, candidatesCame_ = false;
    int asked_[2]{};
    std::optional<Relation> given_;                    // a gift was begun for this one, who had this level
    double consume_ = 0;                               // diamonds to end one at once; 0: not told yet
    std::optional<std::pair<int64_t, int64_t>> laid_;  // the skins that form the heart
};
}  // namespace

Ref<SocialPage> makeIntimacyPanel(SocialContactPanel& window) { return make<IntimacyPanel>(window); }
