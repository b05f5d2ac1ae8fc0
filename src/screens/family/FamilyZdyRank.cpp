// Four screens of the families' event: the rankings, the rewards for the ranks, the tiers of the families, and the
// totems.

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/family/FamilyIcon.h"

namespace {
using namespace FamilyService;
using FM::FamilyModel;
using Top = FM::Zdy_Rank_Top_Tab;
constexpr int kPage = 1630021, kTiersPage = 1630019, kGuidePage = 1630038, kNameWidth = 12;
// The first colour is for the texts of the player's own row, the second for those of the list.
constexpr Color kOwnTextColor{181, 111, 10}, kTextColor{106, 108, 165};
constexpr TabRow::TextColors kTabTextColors{{199, 97, 17}, {209, 219, 255}};

// One line of either ranking. Families and players arrive as records of different shape, and the
// constructor brings both to the same fields.
struct RankEntry {
    RankEntry(const Json& record, bool isFamily)
        : rank(record.has("rank") ? record["rank"] : record["rankId"]),
          id(isFamily ? record["family"]["familyIndex"].text() : record["baseInfo"]["roleId"].text()),
          name(isFamily ? record["family"]["familyName"].text() : record["baseInfo"]["nickname"].text()),
          score((isFamily ? record["val"] : record["score"]).number()),
          styles(FM::getFamilyStyleById(record["family"]["styles"])),
          finishedTasks(record["finishedCnt"].integer()),
          totalTasks(record["totalCnt"].integer()) {
        // For a family this is the family's index, not an account. That does no harm, as showRow
        // draws the player card only in the ranking of players.
        player.accid = id;
        player.headUrl = record["baseInfo"]["figureUrl"].text();
        player.picFrameId = record["baseInfo"]["picFrameId"].integer();
    }
    // Kept as Json so that showRow can tell a record without a rank from one whose rank is 0.
    Json rank;
    std::string id, name;
    double score;
    FM::StyleIds styles;
    // Read for both kinds of record but drawn only for players.
    int64_t finishedTasks, totalTasks;
    AM::PlayerCard player;
};

// A tap on a top tab goes through chooseTop to chooseSub, which sends the request; the reply comes
// back as an event and showRanking fills the list and the own row. The chosen tabs are the only
// record of which ranking is wanted, so replies are checked against them.
class FamilyZdyRankPanel : public BaseGame {
public:
    void onEnter() override {
        load("family/zdy/familyZdyRankPanel.csb");
        AM::setPos(node("btn_close"), {1, 1});
        AM::nodeAction(node("bg"));
        trackVisit(kPage);
        // The reward panel reads these two keys. They are put together at the tap, so they carry
        // the tab and myRank_ of that moment.
        onTap("btnReward", [this] {
            Panels::open("RankFamilyZdyRewardPanel",
                         {{"type", tops_.chosen() == Top::PERSONAL ? 1 : 2}, {"myRank", myRank_}}, this);
        });
        tops_.build({.host = *this, .tabPrefix = "top_", .textColors = kTabTextColors},
                    [this](int top) { chooseTop(top); });
        subs_.build({.host = *this, .tabPrefix = "sub_", .textColors = kTabTextColors},
                    [this](int sub) { chooseSub(sub); });
        // List cells and the own row go through the same showRow; the last argument tells them
        // apart, and a list cell always has an entry.
        rows_.build({.host = node("list"),
                     .layout = "family/zdy/familyZdyRankCell.csb",
                     .gap = {0, 6},
                     .muted = true,
                     .emptyHint = node("empty")},
                    [this](ListCell& cell, const RankEntry& entry) { showRow(cell, &entry, false); });
        // Each event belongs to one top tab. Passing that tab along lets showRanking drop a reply
        // for the tab that is no longer chosen.
        listen(FM::ZDY_GET_PUBLIC_RANK, [this](const Event& event) { showRanking(Top::FAMILY, event.value); });
        listen(FM::ZDY_GET_PERSONAL_RANK, [this](const Event& event) { showRanking(Top::PERSONAL, event.value); });
        // After a reconnection the ranking is asked for again with the tabs left as they are.
        listen(FM::CONNECTED, [this] { chooseSub(subs_.chosen()); });
        onOutdated([this] { chooseSub(subs_.chosen()); });
        for (const char* part : {"own", "empty"}) setVisible(part, false);
        // Comes last because it sends the first request: the tabs, the list and the listeners must
        // be in place by then.
        chooseTop(Top::FAMILY);
    }

private:
    bool showsFamilies() const { return tops_.chosen() == Top::FAMILY; }

    // Changes the texts to suit the ranking and always goes back to the first sub tab, since
    // players have no second one. tops_.choose must run first, as showsFamilies() reads the chosen
    // tab.
    void chooseTop(int top) {
        tops_.choose(top);
        setText("sub_1/text", showsFamilies() ? "家族本次排名" : "个人排名");
        setVisible("sub_2", showsFamilies());
        setText("titleTasks", showsFamilies() ? "" : "完成任务");
        chooseSub(1);
    }
    void chooseSub(int sub) {
        subs_.choose(sub);
        // The choice is captured by value, so the request keeps asking for the same ranking even
        // if the player changes tabs before it runs again.
        auto request = [sub, showsFamilies = showsFamilies()] {
            if (showsFamilies) c2sFamilyActivityPublicRank(sub);
            else c2sFamilyActivityPersonalRank();
        };
        // Gives each ranking its own name: list#1 and list#2 for the families' sub tabs, list#0
        // for players, whose request takes no sub tab.
        loadWithRetry(this, request, "list#" + std::to_string(showsFamilies() ? sub : 0));
    }

    void showRanking(int topTab, const Json& reply) {
        // A reply without a season counts as one for the chosen sub tab. With sub tab 2 chosen, a
        // late reply of season 1 is dropped.
        if (topTab != tops_.chosen() || reply["season"].integer(subs_.chosen()) != subs_.chosen())
            return;  // the player has chosen another ranking meanwhile
        std::vector<RankEntry> list;
        for (const Json& record : reply["list"]) list.emplace_back(record, showsFamilies());
        // Empty for a player without a family, in which case no entry is taken as the own one.
        const std::string ownId = showsFamilies() ? FamilyModel.zdyActivityInfo.getFamilyIndex() : PD::user.accid;
        std::optional<RankEntry> ownEntry;
        myRank_ = 0;
        for (size_t i = 0; i < list.size(); ++i) {
            if (ownId.empty() || list[i].id != ownId) continue;
            // Copied, not pointed to, because the list is moved into rows_ before the own row is
            // drawn.
            ownEntry = list[i];
            // The place in the list counted from 1, not the rank in the record: a match at index 2
            // gives 3. It stays 0 if the player or family isn't listed.
            myRank_ = int(i) + 1;
        }
        setVisible("own", !list.empty());
        rows_.show(std::move(list), {.jumpTo = 0});
        // A null entry empties the own row's texts and hides its icon and head, so nothing from an
        // earlier ranking remains.
        showRow(ByName(node("own")), ownEntry ? &*ownEntry : nullptr, true);
    }

    // One layout serves both rankings, so the parts of the other kind are hidden or emptied on
    // each call as well as the right ones filled.
    void showRow(const ByName& row, const RankEntry* entry, bool isOwnRow) const {
        row.setPicture("back", isOwnRow ? "kit/row-own" : "kit/row");
        // Three cases: 0 without an entry, the number if the record has a rank, and nullopt if the
        // record has none.
        std::optional<int64_t> rank = 0;
        if (entry) rank = entry->rank.exists() ? std::optional(entry->rank.integer()) : std::nullopt;
        AM::showBoardRank(ByName(row.node("place")), rank);
        row.setText("name", entry ? AM::fmtStrByte(entry->name, kNameWidth) : "");
        row.setText("score", entry ? AM::formatValue(entry->score) : "");
        row.setText("tasks", entry && !showsFamilies()
                                 ? std::to_string(entry->finishedTasks) + "/" + std::to_string(entry->totalTasks)
                                 : "");
        for (const char* text : {"name", "score", "tasks"})
            row.node<Text>(text)->setColor(isOwnRow ? kOwnTextColor : kTextColor);
        row.setVisible("familyIcon", entry && showsFamilies());
        row.setVisible("headBack", entry && !showsFamilies());
        if (entry && showsFamilies()) showFamilyIcon(row.node("familyIcon"), FM::getFamilyStyle(entry->styles));
        if (entry && !showsFamilies()) AM::showHead(row.node("head"), entry->player);
    }

    ListOf<RankEntry> rows_;
    TabRow tops_, subs_;
    // Handed to the reward panel, where 0 means unranked.
    int myRank_ = 0;
};

// --- The rewards for the ranks

struct RewardTier {
    explicit RewardTier(const Json& record)
        : from(record["from"].integer()),
          to(record["to"].integer()),
          minScore(record["score"].integer()),
          rewards(ItemVO::decodeList(record["rewards"])) {}
    int64_t from, to;  // ranks `to` to `from` get the rewards; `from` is the larger number
    int64_t minScore;  // needed for a reward
    std::vector<ItemVO> rewards;
};

// Lists the rewards for each range of ranks, with a row on top for the player's own. The reply is
// not asked for the own rank; it comes from whoever opens the panel.
class RankFamilyZdyRewardPanel : public BaseGame {
public:
    RankFamilyZdyRewardPanel(int type, int64_t myRank) : type_(type), myRank_(myRank) {}
    void onEnter() override {
        load("rank/csb/rankJiazuRankReward_zdy.csb");
        AM::nodeAction(node("bg"));
        setText("title", type_ == 1 ? "个人排名奖励" : "家族排名奖励");
        setVisible("own", false);
        onTap("btn_close", [this] { close(); });
        rows_.build({.host = node("list"), .layout = "family/zdy/rankRewardRow.csb", .gap = {0, 8}, .muted = true},
                    [this](ListCell& cell, const RewardTier& tier) {
                        // Tested on `from`, the larger number, so a tier gets the rank picture
                        // only if it lies wholly in the top three.
                        AM::showBoardRank(ByName(cell.node("place")), tier.from <= 3 ? tier.from : 0);
                        cell.setVisible("place", tier.from <= 3);
                        // A tier of a single rank shows one number. With to = 4 and from = 10 the
                        // text is 4-10.
                        cell.setText("range", tier.from == tier.to
                                                  ? std::to_string(tier.from)
                                                  : std::to_string(tier.to) + "-" + std::to_string(tier.from));
                        showRewards(cell, tier.rewards);
                    });
        // This event carries the reply as text, so it is parsed here before showTiers can read it.
        listen(TM::getID(Messages::FAMILY_RANK_REWARD_CONF),
               [this](const Event& event) { showTiers(Json::parse(event.value.text())); });
        // Used both now and after each reconnection. The inner function copies the type, so it
        // doesn't need the panel.
        auto request = [this] { loadWithRetry(this, [type = type_] { c2sFamilyRankRewardConf(type); }); };
        listen(FM::CONNECTED, request);
        request();
    }

private:
    // The first reward is at the right end.
    void showRewards(const ByName& row, const std::vector<ItemVO>& rewards) {
        constexpr int kSlots = 4;
        for (int i = 0; i < kSlots; ++i) {
            // Slots are numbered from the left, so the index is turned round: two rewards fill
            // item_4 and item_3, while item_2 and item_1 are hidden.
            const std::string slot = "item_" + std::to_string(kSlots - i);
            row.setVisible(slot, i < int(rewards.size()));
            if (i < int(rewards.size()))
                AM::showItem(row.node(slot), rewards[size_t(i)].itemId, rewards[size_t(i)].itemNum, this);
        }
    }

    void showTiers(const Json& reply) {
        std::vector<RewardTier> tiers;
        for (const Json& record : reply["list"]) tiers.emplace_back(record);
        // The score shown is that of the first tier in the reply. An empty reply leaves the text
        // untouched.
        if (!tiers.empty()) setText("least", AM::formatText("(最低领取积分标准：%d)", {tiers.front().minScore}));
        std::vector<ItemVO> ownRewards;
        // Membership is required for both types: without a family even a listed player is treated
        // as unranked.
        const bool isMember = PD::ownFamily(), isRanked = isMember && myRank_ > 0;
        // Both ends count: rank 7 falls in the tier with to = 4 and from = 10. If tiers overlap
        // the last one wins, and a rank outside all of them leaves the rewards empty.
        for (const RewardTier& tier : tiers)
            if (isRanked && tier.to <= myRank_ && myRank_ <= tier.from) ownRewards = tier.rewards;
        const ByName ownRow(node("own"));
        AM::showBoardRank(ByName(ownRow.node("place")), isRanked ? myRank_ : 0);
        ownRow.setVisible("place", isRanked);
        std::string range, hint;
        // Membership is tested first because isRanked is false in both cases. For a ranked player
        // range and hint stay empty, which clears the two texts.
        if (!isMember) {
            range = "无家族";
            hint = "请先加入一个家族";
        } else if (!isRanked) {
            range = "未上榜";
            hint = "家族在上榜后才能在结算时获得对应的排名奖励";
        }
        ownRow.setText("range", range);
        ownRow.setText("hint", hint);
        showRewards(ownRow, ownRewards);
        setVisible("own", true);
        // Moves the tiers away, so it must come after the score and the own rewards have been
        // taken from them.
        rows_.show(std::move(tiers));
    }

    int type_;  // 1: ranks of players; 2: ranks of families
    int64_t myRank_;
    ListOf<RewardTier> rows_;
};

// --- The tiers

// Shows up to four bonuses that a totem gives in matches. Their values are hundredths of a percent.
void showTotemAttributes(const ByName& view, const std::vector<BuffAttrbuteVO>& attributes) {
    // Attributes past the fourth are not drawn, and unused lines are hidden.
    constexpr int kLines = 4;
    for (int i = 0; i < kLines; ++i) {
        const std::string line = "attr_" + std::to_string(i + 1);
        const bool has = i < int(attributes.size());
        view.setVisible(line, has);
        // A value of 1250 is multiplied by 0.01 and shown as 12.5 percent.
        if (has)
            view.setText(line, "·" + attributes[size_t(i)].name() + " +" +
                                   AM::formatTwoPoint(attributes[size_t(i)].value.number() * 0.01, 2) + "%");
    }
    view.setVisible("noAttr", attributes.empty());
}

// Sends no request: the tiers come from the activity data already in the model and are read once,
// on entering. Taps on the slots all fill the same popup.
class FamilyZdyRankDetail : public BaseGame {
public:
    void onEnter() override {
        load("family/zdy/familyZdyRankDetail.csb");
        AM::setPos(node("btn_close"), {1, 1});
        AM::nodeAction(node("bg"));
        setVisible("popup", false);
        trackVisit(kTiersPage);
        onTap("popup/touch", [this] { setVisible("popup", false); });
        const auto& info = FamilyModel.zdyActivityInfo.data;
        constexpr int kSlots = 5;
        for (int i = 0; i < kSlots; ++i) {
            const std::string slot = "Node_item" + std::to_string(i + 1);
            // Without activity data, or with fewer than five gears, the slots left over are hidden
            // and get no tap.
            const bool has = info && i < int(info->gears.size());
            setVisible(slot, has);
            if (!has) continue;
            // A copy, because the tap handler below keeps it after this loop and must not depend
            // on the model's list.
            const FamilyZdyInfo::Gear gear = info->gears[size_t(i)];
            showTierBadge(node(slot + "/badge"), i + 1, 1.4);
            setText(slot + "/name", gear.rankName);
            setVisible(slot + "/lock", !gear.isOpen);
            // Puts the flag 106 above the slot of the family's current tier. If no gear has that
            // rank, it stays where it was.
            if (gear.rank == info->rank) node("flag")->setPosition({node(slot)->x(), node(slot)->y() + 106});
            onTap(slot, [this, gear] {
                // A closed tier still takes taps, but answers with a tip in place of the popup.
                if (!gear.isOpen) return TipMg::showTip("暂未开放");
                showTierInfo(gear);
            });
        }
        guide();
    }

private:
    void showTierInfo(const FamilyZdyInfo::Gear& gear) {
        setText("popup/name", gear.rankName);
        setText("popup/condition", "在小组排名前" + std::to_string(gear.riseCondition));
        showTotemAttributes(ByName(node("popup")), gear.totem);
        setVisible("popup", true);
    }

    void guide() {
        const std::string key = "familyDzyGuide_" + PD::user.accid + "6";
        // The key holds the account, so each account on a device has its own guide state. When the
        // guide ends, the click is tracked and the whole screen closes.
        if (!isFamilyGuideDue(key, true)) return;
        constexpr int kText = 10065;
        showFamilyGuide(this,
                        {.key = key,
                         .text = AM::setLanguage(kText),
                         .voice = "mobilize_6",
                         .ended =
                             [this] {
                                 Machine::trackPage(kGuidePage, GPD::TYPE_CLICK, "6");
                                 close();
                             },
                         .wholeKey = true},
                        {.alphaBgNum = 0, .noTargetTipPos = Vec2{1120, 150}, .noTargetTipScale = 0.75});
    }
};

// --- The totems. Each group has a card that shows one of its totems, with arrows to the others

struct Totem {
    explicit Totem(const Json& record)
        : name(record["name"].text()),
          title(record["title"].text()),
          desc(record["desc"].text()),
          owned(record["status"].integer() == 1),
          validType(int(record["validType"].integer())),
          attributes(decodeAll<BuffAttrbuteVO>(record["attributes"])) {}
    std::string name, title, desc;
    bool owned;
    // Index into kValid in show(); values outside 1 to 3 give no text.
    int validType;
    std::vector<BuffAttrbuteVO> attributes;
};

// showTotems stores the totems of each group, and show() redraws one card from that store. The
// arrows need no request: they move the group's shownIndex and call show() again.
class FamilyZdyTotemPanel : public BaseGame {
public:
    void onEnter() override {
        constexpr int kTotemPage = 1630039, kHelp = 10066;
        load("family/zdy/familyZdyTotemPanel.csb");
        for (const char* corner : {"btn_help", "btn_close"}) AM::setPos(node(corner), {1, 1});
        for (const char* corner : {"heading", "count"}) AM::setPos(node(corner), {-1, 1});
        AM::nodeAction(node("bg"));
        setText("help/text", AM::setLanguage(kHelp));
        setVisible("help", false);
        onTap("btn_help", [this] { setVisible("help", true); });
        for (const char* button : {"help/touch", "btn_seen"}) onTap(button, [this] { setVisible("help", false); });
        trackVisit(kTotemPage);
        // Cards stay hidden until a reply names their group.
        for (int group = 1; group <= kGroups; ++group) setVisible(slot(group), false);
        listen(FM::ZDY_GET_TOTEM_LIST, [this](const Event& event) { showTotems(event.value); });
        auto request = [this] { loadWithRetry(this, c2sFamilyTotemList); };
        listen(FM::CONNECTED, request);
        request();
    }

private:
    // Sets both the number of cards and the size of groups_. Groups are numbered from 1, as in
    // Image_group1, while the array starts at 0.
    static constexpr int kGroups = 5;
    static constexpr double kMaxFaceScale = 0.8, kMaxFaceWidth = 200;
    static std::string slot(int group) { return "Image_group" + std::to_string(group); }

    void showTotems(const Json& reply) {
        int64_t owned = 0;
        for (const Json& record : reply["totemGroups"]) {
            std::vector<Totem> totems;
            for (const Json& totem : record["totems"]) totems.emplace_back(totem);
            // Must come before the move below, which empties the local list. It also counts groups
            // that have no card here.
            owned += std::ranges::count_if(totems, &Totem::owned);
            const int group = int(record["type"].integer());
            // The number comes from the reply and is used as an array index, so anything outside 1
            // to 5 is passed over.
            if (group < 1 || group > kGroups) continue;
            Group& totemGroup = groups_[size_t(group - 1)];
            // Only the totems are replaced. shownIndex is kept, so a new reply leaves the card on
            // the totem the player was looking at.
            totemGroup.totems = std::move(totems);
            setVisible(slot(group), true);
            for (const auto& [arrow, step] : {std::pair{"left", -1}, {"right", 1}})
                onTap(slot(group) + "/" + arrow, [this, group, step = step] {
                    // There is no range check because show() hides the left arrow at the first
                    // totem and the right one at the last.
                    groups_[size_t(group - 1)].shownIndex += step;
                    show(group);
                });
            show(group);
        }
        // The text is added as a new child, so without this a second reply would draw over the
        // first.
        node("count")->removeChildren();
        AM::addRichTextWithXml(node("count"),
                               AM::formatText("(已拥有<font color='#00FF54' size='24'>%d</font>/%d)",
                                              {owned, int64_t(reply["totemGroups"].size())}),
                               {.size = 24, .color = {255, 255, 255}}, {},
                               {.width = 300, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
    }

    void show(int group) {
        Group& totemGroup = groups_[size_t(group - 1)];
        const ByName card(node(slot(group)));
        const int count = int(totemGroup.totems.size());
        card.setVisible("left", totemGroup.shownIndex > 0);
        card.setVisible("right", totemGroup.shownIndex + 1 < count);
        // Happens for an empty group, or when a new reply has fewer totems than the index kept
        // from before. The texts are emptied and the attributes cleared, as there is no totem to
        // read.
        if (totemGroup.shownIndex >= count) {
            for (const char* text : {"name", "title", "desc", "state", "valid"}) card.setText(text, "");
            return showTotemAttributes(card, {});
        }
        const Totem& totem = totemGroup.totems[size_t(totemGroup.shownIndex)];
        constexpr const char* kValid[] = {"", "拥有期有效", "永久有效", "限时有效"};
        card.setText("name", totem.name);
        card.setText("title", totem.title);
        card.setText("desc", totem.desc);
        card.setText("state", totem.owned ? "拥有" : "未拥有");
        card.node<Text>("state")->setColor(totem.owned ? Color{0, 176, 16} : Color{173, 173, 173});
        card.setText("valid",
                     AM::formatText("有效期(%s)", {totem.validType > 0 && totem.validType < int(std::size(kValid))
                                                       ? kValid[totem.validType]
                                                       : ""}));
        // Depends on the group and on ownership, not on the single totem: group 2 uses awake-2 or
        // asleep-2.
        card.setPicture("face",
                        "familyevent/" + std::string(totem.owned ? "awake-" : "asleep-") + std::to_string(group));
        auto face = card.node<Image>("face");
        // The natural size must be set before the scale, which is worked out from the picture's
        // width.
        face->useNaturalSize();
        // Shrinks wide pictures to 200 and limits the rest to 0.8: a width of 400 gives 0.5, while
        // 100 would give 2 and is held at 0.8.
        face->setScale(std::min(kMaxFaceScale, kMaxFaceWidth / face->width()));
        // The old badge is removed first, or badges would pile up with each tap on an arrow.
        card.node("badge")->removeChildren();
        showTierBadge(card.node("badge"), totemGroup.shownIndex + 1, 0.5);
        showTotemAttributes(card, totem.attributes);
    }

    struct Group {
        std::vector<Totem> totems;
        // Starts at the first totem and changes only through the arrows.
        int shownIndex = 0;
    };
    std::array<Group, kGroups> groups_;
};

Panels::Entry rank("FamilyZdyRankPanel", [](const Json&) { return make<FamilyZdyRankPanel>(); });
// The keys must match those the ranking panel sends. Without a type the panel shows the rewards
// for players.
Panels::Entry reward("RankFamilyZdyRewardPanel", [](const Json& para) {
    return make<RankFamilyZdyRewardPanel>(int(para["type"].integer(1)), para["myRank"].integer());
});
Panels::Entry tiers("FamilyZdyRankDetail", [](const Json&) { return make<FamilyZdyRankDetail>(); });
Panels::Entry totems("FamilyZdyTotemPanel", [](const Json&) { return make<FamilyZdyTotemPanel>(); });
}  // namespace
