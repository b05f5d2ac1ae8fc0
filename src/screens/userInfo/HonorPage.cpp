// The profile's page of honours: a player's tiers, totals, best results and medals, on a tab for each mode.

#include <algorithm>
#include <cstdio>

#include "engine/draw/Pictures.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Honor.h"
#include "src/screens/userInfo/ProfileWindow.h"
#include "src/screens/userInfo/Texts.h"

namespace GD {
extern Table<PlainRow> kda;  // medals that players win in matches
}

namespace {
// The values double as tab numbers, as the ends of the node names `page_1` to `page_4` and as
// indexes into `kPages`, so they have to stay in step with the layout.
enum Mode { team = 1, endless, survival, blackHole };
// Indexed by `Mode`. The modes start at 1, so entry 0 only fills the place.
constexpr int kPages[] = {0, 1600107, 1600108, 1600109, 1600109};
// The value is compared with the column in `medalsOf` and is also passed to the KDARulePanel when
// a medal is tapped.
enum MedalType { teamMedals = 1, blackHoleMedals };  // column `type` of GD::kda
// A medal's picture number is this base plus its id: the medal with id 7 is drawn with
// `rych2_4007.png`.
constexpr int kFirstMedalPicture = 4000, kMedalColumns = 4;
constexpr size_t kScrollableSeasons = 7;  // fewer seasons fit on the screen
// The light turns by 360 degrees in this time, which is 9 degrees a second.
constexpr double kTurnSeconds = 40;       // for one turn of the light
// The path of the player's snake on the stairs, from tail to head.
const std::vector<Vec2> kSnakePath{{204, 34},  {216, 33},  {231, 31},  {243, 30},  {258, 30},  {272, 34},  {289, 40},
                                   {303, 47},  {318, 57},  {328, 71},  {332, 88},  {329, 106}, {322, 123}, {306, 136},
                                   {287, 146}, {269, 156}, {249, 169}, {231, 181}, {216, 199}, {211, 222}, {216, 249},
                                   {230, 268}, {252, 283}, {271, 306}, {280, 331}, {274, 360}, {270, 416}};
constexpr double kLandStartScale = 0.6, kLandSeconds = 0.3;

// One cell of the medal list. `count` is already the finished text, such as "x3", while `id` gives
// both the picture and the sort order.
struct Medal {
    int64_t id;
    std::string name, count;
};
// One cell of the season list, used by both modes that have seasons. An empty `picture` means that
// the season has no tier to show. Team seasons leave `maxStars` at 0, and black hole seasons leave
// `rank` empty; `fillSeason` picks the parts of the cell from these values.
struct Season {
    std::string name, tier, picture, rank;
    int64_t stars = 0, maxStars = 0;  // `maxStars` is 0 if the tier has no maximum
};
struct TierShown {
    std::string name, picture;  // `picture` is empty if there is no tier
};

// Builds the file name from the column `icon` of a row. `showBlackHole` puts the name of the
// current tier's picture together in the same way, but from the icon that the server sends, so
// both have to change together.
std::string medalOf(const PlainRow& row) { return "dw_" + row["icon"].text() + ".png"; }
std::string seasonName(const Json& number) { return "s" + number.text() + LG::season; }

// Chooses the unit before it rounds the number: 999,999 grams are "1000.00千克".
std::string weightText(const Json& grams) {
    // 500 grams give "500.00克", 1,500 grams are divided once and give "1.50千克", and 2,500,000
    // grams are divided twice and give "2.50吨".
    double weight = grams.number();
    const char* unit = "克";
    if (weight > 1000) {
        weight /= 1000;
        unit = "千克";
        if (weight >= 1000) {
            weight /= 1000;
            unit = "吨";
        }
    }
    char text[48];
    // A text longer than the buffer would be cut off, not written past its end.
    std::snprintf(text, sizeof text, "%.2f%s", weight, unit);
    return text;
}

// Starts from the table and not from the earned records, so medals that the player has never won
// are listed too, with "x0". An earned id that has no row of this type is left out. If an id came
// twice in `earned`, the later number would count.
std::vector<Medal> medalsOf(MedalType type, const Json& earned) {
    std::vector<Medal> medals;
    for (const PlainRow& row : GD::kda.rows()) {
        if (row["type"].integer() != type) continue;
        int64_t count = 0;
        for (const Json& record : earned)
            if (record["id"].integer() == row.id) count = record["num"].integer();
        medals.push_back({row.id, row["name"].text(), "x" + std::to_string(count)});
    }
    std::ranges::sort(medals, {}, &Medal::id);
    return medals;
}

// Rank 0 stands for a season without a place and gets a text of its own. `maxStars` isn't set here
// and stays 0, which makes `fillSeason` show the stars as a plain count.
Season teamSeason(const Json& record) {
    const HonorTier& tier = PD::getHonorInfoById(int(record["id"].integer()));
    const int64_t rank = record["rank"].integer();
    return {seasonName(record["stage"]), tier.name, tier.icon_name,
            rank == 0 ? LG::notInRank : AM::formatText(LG::rankWithNum, {rank}), record["star"].integer()};
}
Season blackHoleSeason(const Json& record) {
    const PlainRow* tier = GD::hd_rank[record["id"].integer()];
    // An id without a row in the table still gives a cell, with the season's name only. Its empty
    // `picture` then hides the medal, the stars and the progress bar.
    if (!tier) return {.name = seasonName(record["season"])};
    return {.name = seasonName(record["season"]),
            .tier = (*tier)["name"].text(),
            .picture = medalOf(*tier),
            .stars = record["star"].integer(),
            .maxStars = (*tier)["star"].integer()};
}

// Builds its tabs and lists once, shows all four modes empty, and then waits for the records that
// the surrounding ProfileWindow loads. Each record has its own listener, which fills one page.
// Team and black hole go through `showLadder`, with tiers, medals and seasons; endless and
// survival go through `showBest`, with numbers and ranks. Switching tabs loads nothing: it only
// shows another page and replays the trophy's animation.
class HonorPage : public BaseGame {
public:
    // The order matters. The layout comes first because everything else looks up its nodes, and
    // the tabs and lists are built before the calls that choose a tab or fill a list. The empty
    // records are shown before the listeners are added, so that they can't overwrite loaded data.
    void onEnter() override {
        load("userinfo/honor/honor.csb");
        node("light")->run(Act::forever(Act::rotateBy(kTurnSeconds, 360)));
        tabs_.build({.host = *this, .count = 4, .tabPrefix = "mode_", .pagePrefix = "page_"},
                    [this](int mode) { honorChangeTab(Mode(mode)); });
        buildLists(team, teamMedals);
        buildLists(blackHole, blackHoleMedals);
        honorChangeTab(blackHole);
        showTeam({});
        showBlackHole({});
        showEndless({});
        showSurvival({});
        ProfileWindow* window = ProfileWindow::of(this);
        // Without a ProfileWindow there is nobody to ask for records, and the page stays in its
        // empty state.
        if (!window) return;
        // A card without a skin id falls back to skin 1.
        window->whenLoaded(this, "centIndex", [this](const Json& card) {
            showSnakeAt(node("snake"),
                        {.skinID = card["skinId"].integer(1), .radius = 25, .headRadius = 42, .taperLength = 450},
                        kSnakePath);
        });
        window->whenLoaded(this, "team_pattern", [this](const Json& record) { showTeam(record); });
        window->whenLoaded(this, "devour_pattern", [this](const Json& record) { showBlackHole(record); });
        window->whenLoaded(this, "endless_pattern", [this](const Json& record) { showEndless(record); });
        window->whenLoaded(this, "survival_pattern", [this](const Json& record) { showSurvival(record); });
        // Requested last, when the listeners for all the records are in place.
        loadWithRetry(this, [window] { window->requestRecords(); });
    }

private:
    // Only the team and black hole pages have these lists.
    struct Lists {
        ListOf<Medal> medals;
        ListOf<Season> seasons;
    };
    // Narrows the search for names to one page, because the pages use the same names for their
    // parts, such as `now` and `total_1`.
    ByName page(Mode mode) const { return ByName(node("page_" + std::to_string(mode))); }
    // Gives index 1 for black hole and 0 for every other mode, so it may only be called with
    // `team` or `blackHole`. Endless or survival would get the team's lists.
    Lists& lists(Mode mode) { return lists_[mode == blackHole]; }

    // Runs when the player picks a tab and once from `onEnter`. It looks up `now` on whichever
    // page is chosen, so the pages of endless and survival need a node of that name too.
    void honorChangeTab(Mode mode) {
        tabs_.choose(mode);
        auto trophy = page(mode).node("now");  // the trophy of the current tier
        // Ends a landing that is still running from an earlier visit to the tab; otherwise two
        // actions would change the scale at the same time.
        trophy->stopActions();
        trophy->setScale(kLandStartScale);
        // The ease lets the trophy grow slightly beyond its full size before it settles at scale
        // 1.
        trophy->run(Act::ease(Ease::backOut, Act::scaleTo(kLandSeconds, 1)));
        Machine::trackPage(kPages[mode], GPD::TYPE_SHOW);
    }

    // Builds the lists without any records; `showLadder` fills them later, and may do so
    // repeatedly. It has to run once for each mode that `showLadder` is used with.
    void buildLists(Mode mode, MedalType medalType) {
        const ByName parts = page(mode);
        AM::setSize(parts.node("seasons"), 3, {1, 0});
        AM::setPos(parts.node("seasons"), {0.5, 0});
        lists(mode).medals.build(
            {.host = parts.node("medals"), .layout = "userinfo/honor/medal.csb", .columns = kMedalColumns},
            [](ListCell& cell, const Medal& medal) {
                cell.setPicture("icon", "rych2_" + std::to_string(kFirstMedalPicture + medal.id) + ".png");
                cell.setText("name", medal.name);
                cell.setText("count", medal.count);
            });
        // The panel is told the type of the medals and not which one was tapped, so every medal of
        // a page opens the same rules.
        lists(mode).medals.onClick([this, medalType](const Medal&, int) {
            Panels::open("KDARulePanel", {{"type", int(medalType)}}, ProfileWindow::popupParent(this));
        });
        lists(mode).seasons.build({.host = parts.node("seasons"),
                                   .layout = "userinfo/honor/season.csb",
                                   .isVertical = false,
                                   .muted = true,
                                   .emptyHint = parts.node("noSeasons")},
                                  [](ListCell& cell, const Season& season) { fillSeason(cell, season); });
    }

    // Chooses between three looks. Without a tier, medal, stars and progress are hidden. With a
    // tier but no maximum, 12 stars appear as "×12". With a maximum of 5, 3 stars appear as "3/5"
    // beside a bar. The texts are written in all cases, and visibility alone decides which of them
    // is seen.
    static void fillSeason(ListCell& cell, const Season& season) {
        const bool hasTier = !season.picture.empty(), showsCount = hasTier && season.maxStars == 0;
        cell.setText("season", season.name);
        cell.setText("tier", season.tier);
        cell.setVisible("medal", hasTier);
        cell.setVisible("stars", showsCount);
        cell.setText("star", "×" + std::to_string(season.stars));
        cell.setText("rank", season.rank);
        cell.setVisible("progress", hasTier && !showsCount);
        cell.setText("progress/text", std::to_string(season.stars) + "/" + std::to_string(season.maxStars));
        // The check keeps a maximum of 0 out of the division; the bar is hidden in that case
        // anyway.
        cell.node<Bar>("progress/bar")
            ->setPercent(season.maxStars > 0 ? AM::percent(double(season.stars), double(season.maxStars)) : 0);
        // An empty name can't be used to look up a picture, so the medal and the tile's colour are
        // left as they are.
        if (!hasTier) return;
        cell.setPicture("medal", season.picture);
        // Colours the tile to match its medal. If the picture isn't found, the tile keeps its
        // tint.
        if (FrameRef medal = Pictures::find(season.picture)) cell.node("tile")->setTint(Pictures::averageColor(medal));
    }

    // Fills the page of a mode with tiers and seasons.
    void showLadder(Mode mode, const TierShown& now, const TierShown& best, const std::vector<std::string>& totals,
                    std::vector<Medal> medals, std::vector<Season> seasons) {
        const ByName parts = page(mode);
        // Handles the current and the best tier alike: the picture is in `now` or `best`, the name
        // in `nowName` or `bestName`. Without a picture the medal is hidden, but the name is still
        // written, so that an old one doesn't remain.
        for (const auto& [part, tier] : {std::pair{"now", &now}, {"best", &best}}) {
            parts.setVisible(part, !tier->picture.empty());
            if (!tier->picture.empty()) parts.setPicture(part, tier->picture);
            parts.setText(part + std::string("Name"), tier->name);
        }
        // The nodes count from 1: `totals[0]` goes to `total_1`. The order in which the callers
        // list the totals therefore decides which label each number stands beside.
        for (size_t i = 0; i < totals.size(); ++i) parts.setText("total_" + std::to_string(i + 1), totals[i]);
        // Has to be read before `seasons` is moved into the list below, after which its size can't
        // be relied on.
        const bool isScrollable = seasons.size() >= kScrollableSeasons;
        lists(mode).medals.show(std::move(medals));
        lists(mode).seasons.show(std::move(seasons));
        // Touch is switched again each time, because a first call with no seasons turns it off and
        // a later one with 7 or more has to turn it on.
        if (auto list = lists(mode).seasons.list()) list->setTouchEnabled(isScrollable);
    }

    static std::string count(const Json& number) { return std::to_string(number.integer()); }

    void showTeam(const Json& record) {
        const Json &info = record["matchInfo"], &best = record["highestMatch"];
        // Without a record it returns an empty tier instead of looking up an id that isn't there,
        // and `showLadder` then hides the picture.
        auto tier = [&record](const Json& from) -> TierShown {
            if (!record.exists()) return {};
            const HonorTier& tier = PD::getHonorInfoById(int(from["id"].integer()));
            return {tier.name, tier.icon_name};
        };
        std::vector<Season> seasons;
        for (const Json& season : record["historySeason"]) seasons.push_back(teamSeason(season));
        showLadder(team, tier(info), tier(best),
                   {count(info["totalPlay"]), count(info["totalMvp"]), count(info["totalKill"]), count(info["maxLen"]),
                    count(info["maxKill"])},
                   record.exists() ? medalsOf(teamMedals, record["honorList"]) : std::vector<Medal>(),
                   std::move(seasons));
    }

    // The current tier comes with its own name and icon in `matchInfo`, while the best tier is
    // only an id, looked up in the table. If the id has no row, no best tier is shown. Without a
    // record the medal list stays empty, where `medalsOf` would fill it with "x0" medals.
    void showBlackHole(const Json& record) {
        const Json& info = record["matchInfo"];
        const PlainRow* best = GD::hd_rank[record["highestMatch"]["id"].integer()];
        std::vector<Season> seasons;
        for (const Json& season : record["historySeason"]) seasons.push_back(blackHoleSeason(season));
        showLadder(
            blackHole,
            info["icon"].isSet() ? TierShown{info["name"].text(), "dw_" + info["icon"].text() + ".png"} : TierShown(),
            best ? TierShown{(*best)["name"].text(), medalOf(*best)} : TierShown(),
            {count(info["totalPlay"]), count(info["totalMVP"]), count(info["totalKill"]),
             record.exists() ? weightText(info["maxWeight"]) : "0", count(info["maxKill"])},
            record.exists() ? medalsOf(blackHoleMedals, record["honorList"]) : std::vector<Medal>(),
            std::move(seasons));
    }

    // Fills the pages that have no tiers. As in `showLadder`, the place of a number in `numbers`
    // decides its node.
    void showBest(Mode mode, const std::vector<Json>& numbers, const Json& lengthRank, const Json& killRank) {
        const ByName parts = page(mode);
        for (size_t i = 0; i < numbers.size(); ++i) parts.setText("total_" + std::to_string(i + 1), count(numbers[i]));
        auto rank = [](const Json& place) {
            // A missing rank becomes -1 and reads as not ranked. This differs from `teamSeason`,
            // where 0 has that meaning.
            const int64_t number = place.integer(-1);
            return number == -1 ? std::string(LG::notInRank1) : AM::formatText(LG::rankWithNum1, {number});
        };
        parts.setText("rank_1", rank(lengthRank));
        parts.setText("rank_2", rank(killRank));
    }
    void showEndless(const Json& record) {
        showBest(endless,
                 {record["maxLen"], record["maxKill"], record["totalPlay"], record["oneTimes"], record["threeTimes"]},
                 record["maxLenRank"], record["maxKillRank"]);
    }
    // This mode is ranked by score, so the score and its rank take the places that the length has
    // in `showEndless`.
    void showSurvival(const Json& record) {
        showBest(
            survival,
            {record["maxScore"], record["maxKill"], record["totalPlay"], record["liveTime20"], record["liveTime10"]},
            record["maxScoreRank"], record["maxKillRank"]);
    }

    // Index 0 is team and index 1 is black hole; see `lists()`.
    Lists lists_[2];
    TabRow tabs_;
};

Panels::Entry entry("HonorPage", [](const Json&) { return make<HonorPage>(); });
}  // namespace
