// The ranking by carnival points: the players, the carnival coins for each place, the player's own place, and the grand
// prize.

#include <algorithm>
#include <optional>

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/requests/Machine.h"
#include "src/player/User.h"
#include "src/screens/snakeCarnival/SnakeCarnival.h"
#include "src/screens/snakeCarnival/Texts.h"

namespace {
// Shows the ranking as a podium for the first three places, a list for the others and a separate
// row for the player himself. loadData builds one Place for each number in the ranking, adds
// rewards and players from the server's data, and passes the places on to showPodium, showRow and
// showOwn. onEnter calls it once with empty data, after the list has been built, so every field it
// reads may be missing.
constexpr int kPage = 1600202;
// At least three places must exist, because the podium reads three and loadData then erases them.
// The upper limit keeps an excessive number from the server from creating a huge list.
constexpr int64_t kPodium = 3, kDefaultPlaces = 50, kMaxPlaces = 1000;
constexpr int kDiscs = 5;
// Font sizes and x positions.
constexpr double kTipSize = 20, kRankSize = 30, kNotRankedSize = 20, kAvatarWidth = 47, kNameX = 140;
constexpr Color kBody{201, 223, 255}, kHighlight{255, 201, 19};

class Rank : public CarnivalPage {
public:
    Rank() { setName("snakeCarnivalRank"); }

    void onEnter() override {
        load("snakeCarnival/rank.csb");
        auto tip = AM::addRichText(node("Node_tip"), {.anchor = {0, 0.5}});
        for (int i = 0; i < 3; ++i)
            tip->push({.color = i == 1 ? kHighlight : kBody, .text = LG::carnival::scRankTip[i], .size = kTipSize});
        tip->setPosition({0, node("Node_tip")->height() / 2});
        rows_.build({.host = node("ListView_rank"),
                     .layout = "snakeCarnival/rankRow.csb",
                     .startPadding = 6,
                     .endPadding = 6,
                     .muted = true},
                    [](ListCell& cell, const Place& place) { showRow(cell, place); });
        onTap("Button_getScore", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK);
            SnakeCarnival::of(this)->changeTab(SnakeCarnival::task);
        });
        loadData({});  // shows empty places until the data are loaded
    }

    // The server sends the rewards for ranges of places, in any order. A place outside these ranges has no player and
    // no reward.
    void loadData(const Json& data) override {
        // A "totalNum" of 2 gives 3 places, 5000 gives 1000, and a missing one gives 50.
        std::vector<Place> places(size_t(std::clamp(data["totalNum"].integer(kDefaultPlaces), kPodium, kMaxPlaces)));
        for (size_t i = 0; i < places.size(); ++i) places[i].rank = int64_t(i) + 1;
        // Places count from 1, so -1 stands for a player who is not ranked.
        const int64_t ownPlace = data["curRank"].integer(-1);
        int64_t coins = 0;
        for (const Json& range : data["rewardList"]) {
            // Starting at 1 or later keeps the index `number - 1` from going below zero, whatever
            // the server sends.
            const int64_t first = std::max<int64_t>(1, range["rank"][0].integer()), last = range["rank"][1].integer();
            // The player's own reward is read from the range and not from `places`, because his
            // place may lie beyond the last one listed.
            if (ownPlace >= first && ownPlace <= last) coins = range["carnivalCoin"].integer();
            // With 8 places and 6 players, a range from 4 to 10 gives coins to places 4 to 8 and
            // players to places 4 to 6. Where ranges overlap, the later one in the data wins.
            for (int64_t number = first; number <= std::min(last, int64_t(places.size())); ++number) {
                Place& place = places[size_t(number) - 1];
                place.coins = range["carnivalCoin"].integer();
                // The ranked players are read in the order of their places, with place 1 at index
                // 0. Places beyond the last player keep their coins but stay without a player.
                if (number > int64_t(data["rankList"].size())) continue;
                const Json& player = data["rankList"][int(number) - 1];
                place.player = AM::PlayerCard(player);
                place.score = player["score"];
            }
        }
        for (int64_t i = 0; i < kPodium; ++i) showPodium(places[size_t(i)]);
        // The podium has been filled by now, so its places can go. The list then begins with place
        // 4.
        places.erase(places.begin(), places.begin() + kPodium);
        rows_.show(std::move(places));
        showOwn(ownPlace, data["selfScore"], coins);

        setText("Text_currAwardTitle", data["grandPrize"]["name"].text());
        const std::string picture = data["grandPrize"]["picUrl"].text();
        if (!picture.empty()) AM::loadImage(node<Image>("Image_currAwardIcon"), picture);
    }

private:
    // `rank` counts from 1. An empty `player` marks a place that nobody holds, and its score is
    // then shown as "-".
    struct Place {
        int64_t rank = 0;
        std::optional<AM::PlayerCard> player;
        Json score;
        int64_t coins = 0;
    };

    void showPodium(const Place& place) {
        const ByName view(node("Node_rank_" + std::to_string(place.rank)));
        view.setText("Text_nickName", place.player ? AM::fmtStrByte(place.player->nickname) : LG::carnival::noPlayer);
        view.setText("Text_score", LG::carnival::integral + (place.player ? place.score.text("0") : "-"));
        view.setText("Text_hpGold", std::to_string(place.coins));
        view.setVisible("Image_headBg", place.player.has_value());
        if (place.player) AM::showHead(view.node("Image_headBg"), *place.player);
    }

    static void showRow(const ByName& row, const Place& place) {
        // The five discs repeat down the list: place 4 has disc-0, place 8 has disc-4, and place 9
        // has disc-0 again.
        row.setPicture("disc", "elephant/disc-" + std::to_string((place.rank - kPodium - 1) % kDiscs));
        row.setText("Text_rank", std::to_string(place.rank));
        for (const char* part : {"head", "ring", "img_zhuangban"}) row.setVisible(part, place.player.has_value());
        if (place.player) AM::showPlayer(row, *place.player);
        else row.setText("txt_nickname", LG::carnival::noPlayer);
        // Without a player the avatar is hidden, and the name moves left by its width, to 140 - 47
        // = 93.
        row.node("who")->setX(place.player ? kNameX : kNameX - kAvatarWidth);
        row.setText("txt_score", place.player ? place.score.text("0") : "-");
        row.setText("Text_count", std::to_string(place.coins));
    }

    // Place 2 shows the medal rank_2.png without a number, place 12 shows its number with the
    // disc, and a place below 1 shows LG::notInRank in the smaller font.
    void showOwn(int64_t place, const Json& score, int64_t coins) {
        const ByName row(node("Image_myRankBg"));
        // The card is put together from the player's local data, so the row can show him even if
        // he is not among the ranked players.
        AM::showPlayer(row, AM::PlayerCard(Json{{"accid", PD::user.accid},
                                                {"nickname", PD::user.nick},
                                                {"figure_url", PD::user.headUrl},
                                                {"picFrameId", PD::user.picFrameId},
                                                {"dress_lv", PD::user.dressLv}}));
        const bool hasMedal = place >= 1 && place <= kPodium;
        row.setVisible("disc", place > kPodium);
        row.setVisible("Image_rank", hasMedal);
        if (hasMedal) row.setPicture("Image_rank", "hall/rank_" + std::to_string(place) + ".png");
        if (hasMedal) row.setText("Text_rank", "");
        else row.setText("Text_rank", place < 1 ? LG::notInRank : std::to_string(place));
        row.node<Text>("Text_rank")->setFontSize(place < 1 ? kNotRankedSize : kRankSize);
        row.setText("txt_score", score.text("0"));
        row.setText("Text_count", std::to_string(coins));
    }

    ListOf<Place> rows_;
};
}  // namespace

Ref<CarnivalPage> makeCarnivalRank() { return make<Rank>(); }
