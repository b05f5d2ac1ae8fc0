// What one hears as the results of a match open, and what they show.

#include <gmock/gmock.h>

#include "engine/io/Files.h"
#include "engine/widgets/Widgets.h"
#include "native/NativeLayer.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Revive.h"
#include "src/parts/bag/Bag.h"
#include "src/player/Events.h"
#include "src/player/Honor.h"
#include "src/player/MatchStart.h"
#include "src/player/User.h"
#include "src/screens/fight/UseDiamondNotice.h"
#include "tests/harness.h"
#include "tests/looks.h"

namespace {
using Sounds = std::vector<std::string>;

class Results : public ScreenTest {
protected:
    Results() {
        PM.isPlayEffect = true;
        PD::user.accid = "me";
        PD::user.topScoreInDJ = 500;
    }
    Sounds heard(const std::string& panel, const Json& finish, double seconds) {
        house.sent();
        EXPECT_EQ(play("open " + panel + " " + finish.dump()), "");
        driver.wait(seconds);
        root->removeChildren();
        driver.wait(2);
        return played();
    }
    Sounds played() {  // since that was last asked
        Sounds all;
        const std::string played = "native " + std::to_string(NativeCommand::playAudio) + " sound/";
        for (const std::string& line : house.sent()) {
            if (line.starts_with(played)) all.push_back(line.substr(played.size()));
        }
        return all;
    }
    static Json teams(const char* first, const char* second) {
        auto team = [](const char* accid) { return Json::list({{{"accid", accid}, {"length", 9}}}); };
        return {{"matchList", Json::list({team(first), team(second), team("AI")})}};
    }
    static Json hole(const char* first, const char* second) {
        return {{"data", Json::list({{{"accid", first}}, {{"accid", second}}})}};
    }
};
}  // namespace

TEST_F(Results, SoundLikeWhatTheMatchHasBrought) {
    struct Case {
        const char* panel;
        Json finish;
        Sounds sounds;
        double seconds = 3;
    };
    for (const Case& c : {Case{"FinishPanel", teams("me", "AI"), {"fight/first.mp3"}},
                          {"FinishPanel", teams("AI", "me"), {"chuxian.mp3"}},
                          {"FinishPanel11", hole("me", "AI"), {"chuxian.mp3", "fight/first.mp3"}},
                          {"FinishPanel11", hole("me", "AI"), {"chuxian.mp3"}, 0.4},  // left before the winner comes
                          {"FinishPanel11", hole("AI", "me"), {"chuxian.mp3"}},
                          {"FinishPanel3", {{"len", 900}}, {"arena/milestone.mp3"}},
                          {"FinishPanel3", {{"len", 300}}, {}},
                          {"FinishPanel8", {{"success", true}, {"area", 100}}, {"dld/dld_win.mp3"}},
                          {"FinishPanel8", {{"area", 40}}, {}}})
        EXPECT_EQ(heard(c.panel, c.finish, c.seconds), c.sounds) << c.panel << c.finish.dump() << c.seconds;
}

TEST_F(Results, OfTeamsShowTheNewTierAndEachTeamsPlayers) {
    const int risen = PD::kFirstTier + 1;
    PD::setHonor(Json::list(
        {{{"id", PD::kFirstTier}, {"name", "海螺"}, {"icon", 101}}, {{"id", risen}, {"name", "珍珠"}, {"icon", 102}}}));
    auto team = [risen](std::initializer_list<const char*> names) {
        Json players = Json::list();
        for (const std::string name : names)
            players.push({{"accid", name == "小明" ? "me" : name},
                          {"nickname", name},
                          {"length", 9},
                          {"selfRank", {{"id", risen}, {"star", 1}}}});
        return players;
    };
    const Json teams = Json::list({team({"阿一"}), team({"小明", "阿二"}), team({"阿三", "阿四", "阿五"})});
    EXPECT_EQ(play("open FinishPanel " + Json{{"matchList", teams}}.dump()), "");
    EXPECT_EQ(play("expect text text_dw 珍珠"), "");
    playAll({"tap touch", "wait 1", "tap touch", "wait 1"});
    const auto players = [this] { return driver.text("list"); };
    EXPECT_THAT(players(), testing::AllOf(testing::HasSubstr("小明"), testing::HasSubstr("阿二")));
    for (const auto& [button, last] : {std::pair("team_3", "阿五"), {"team_1", "阿一"}, {"team_2", "阿二"}}) {
        tap(button);
        driver.wait(0.5);
        EXPECT_THAT(players(), testing::HasSubstr(last)) << button;
    }
}

// The last one goes out, or the next one is lit.
TEST_F(Results, OfTeamsShowWhatBecomesOfTheStars) {
    PD::setHonor(Json::list({{{"id", PD::kFirstTier}, {"name", "海螺"}, {"icon", 101}, {"star", 5}}}));
    constexpr int kHad = 3;
    AM::saveLocalData("GRANDING_STAR", kHad);
    for (const int change : {1, 0, -1}) {
        SCOPED_TRACE(change);
        const Json own{
            {"accid", "me"}, {"starChange", change}, {"selfRank", {{"id", PD::kFirstTier}, {"star", kHad + change}}}};
        EXPECT_EQ(play("open FinishPanel " + Json{{"matchList", Json::list({Json::list({own})})}}.dump()), "");
        driver.wait(2);
        for (int slot = 1; slot <= 5; ++slot) {
            const Image* star = dynamic_cast<Image*>(driver.node("star_" + std::to_string(slot)));
            ASSERT_TRUE(star);
            EXPECT_EQ(star->picture().ends_with("star2.png"), slot <= kHad + std::min(0, change)) << slot;
            EXPECT_EQ(star->children().empty(), slot != kHad + std::max(0, change) || change == 0) << slot;
        }
        root->removeChildren();
        EXPECT_EQ(PD::user.star, kHad + change) << "what the hall shows";
    }
    // A king's are a number, also for who has just become one.
    constexpr int kKing = 30125;
    const auto king = [this] { return driver.shown("king") ? driver.text("king") : ""; };
    for (const auto& [before, after, number] :
         {std::tuple{kKing, kKing, "x4"}, {kKing - 1, kKing, "x4"}, {kKing, kKing - 1, ""}}) {
        AM::saveLocalData("GRANDING_RANKID", before);
        const Json own{{"accid", "me"}, {"starChange", 1}, {"selfRank", {{"id", after}, {"star", kHad + 1}}}};
        EXPECT_EQ(play("open FinishPanel " + Json{{"matchList", Json::list({Json::list({own})})}}.dump()), "");
        EXPECT_EQ(king(), before == kKing ? "x3" : "");
        driver.wait(1.5);
        EXPECT_EQ(king(), number);
        EXPECT_EQ(driver.shown("star_1"), !*number);
        root->removeChildren();
        EXPECT_EQ(PD::user.rankId, after);
    }
    AM::saveLocalData("GRANDING_RANKID", PD::kFirstTier);
    AM::saveLocalData("GRANDING_STAR", 1);
}

// What a match has earned, what the server hears of it, what a tap adds, and that both are in the purse. A VIP's lengths
// count for more; and who doesn't watch the advert gets nothing for it.
TEST_F(Results, TellWhatAMatchEarnsAndWhatIsClaimed) {
    PM.advOpen = true;
    PD::user.endlessPlayCount = 3;
    PD::VIPConfigInfo = Json::parse(
        R"({"lv": 1, "config": [{"lv": 1, "privilege": [{"type": 1, "value": 500}, {"type": 2, "value": 1000}]}]})");
    struct Case {
        const char *screen, *finish, *settle, *report, *settled, *claim, *claimed;
        const char *shown, *button, *prize, *taken, *after;
        double coins, diamonds;
    };
    for (const Case& c :
         {Case{
              "FinishPanel3", R"({"len": 900, "kill": 7, "rank": 4})", "settleWJ",
              R"("addedLen":945,"len":900,"rank":4,"kill":7,*)",
              R"({"cur_reward": {"nggold": 120, "diamonds": 3}, "luck_reward_dia": 4,
                   "family_rewards": {"nofamily_reward": "64:20", "joined_reward": "64:50"}})",
              "endlessSettleCurReward",
              R"({"nggold": 240, "diamonds": 6, "familyRewards": {"prop": "64:50"}, "familyProps": [{"userNum": 50}]})",
              "*长度 945 击杀 7 *x120 x3 x20 双倍领取 💎x8 *家族币 x50*", "btn_double",
              "rewardPanel 钻石 x6 金币 x240 家族币 x50 *", "btn_qr", "*x240 x6 x20 金币已翻倍领取 再来一局*", 240, 6},
          {"FinishPanel4", R"({"score": 479, "kill": 3, "serviveTime": 95})", "settleSC",
           R"("addedScore":526,"score":479,"time":95,"kill":3,*)", R"({"cur_reward": {"gold": 119, "diamonds": 1}})",
           "surviveSettleCurReward", R"({"gold": 119, "diamonds": 1})", "*526 击杀 3 *x119 双倍领取 💎1 *", "btn_double",
           "rewardPanel3 x238 金币 x1 钻石 *", "sureBtn", "*x238 x1 奖励已翻倍领取 再来一局*", 238, 1},
          {"FinishPanel3", R"({"len": 800})", "settleWJ", R"("len":800*)",
           R"({"cur_reward": {"nggold": 30, "diamonds": 2}, "layout_type": 2, "luck_reward": true, "luck_reward_dia": 4,
               "luck_reward_rate": 5})",
           "endlessSettleCurReward", R"({"nggold": 70, "diamonds": 22})", "*x30 x2 *💎x20*", "btn_lucky",
           "rewardPanel 钻石 x22 金币 x70 *", "btn_qr", "*x70 x22 金币已翻倍领取 *", 70, 22},
          {"FinishPanel4", R"({"score": 800})", "settleSC", R"("score":800*)",
           R"({"cur_reward": {"gold": 40}, "layout_type": 2, "luck_reward": true,
               "luck_reward_info": {"gold": 90, "diamonds": 7}})",
           "surviveSettleCurReward", R"({"gold": 90, "diamonds": 7})", "*x40 *x7 x90*", "btn_lucky",
           "rewardPanel3 x130 金币 x7 钻石 *", "sureBtn", "*x130 x7 奖励已翻倍领取 *", 130, 7},
          {"FinishPanel6",
           R"({"success": true, "kill": 12, "gameTime": 71, "difficulty": 1, "roomId": 44, "firstName": "阿呆"})",
           "big_fight_settle", R"("gear":1,"score":12,"roomId":44,"gameTime":71,*)",
           R"({"gold": 300, "diamonds": 4, "gameTime": 68})", "big_fight_adSettle", R"({"gold": 300, "diamonds": 4})",
           "击杀 12 用时 01:08 *x300 金币 x4 钻石*", "btn_double", "rewardPanel3 x600*x4*", "sureBtn",
           "*x600 金币 x4 钻石*", 600, 8},
          {"FinishPanel8", R"({"area": 85, "kill": 3, "len": 640, "gameTime": 84})", "more_model_settle",
           R"("len":640,"kill":3,"isWin":0,"gameTime":84,*)",
           R"({"gold": 55, "diamonds": 2, "gameTime": 83, "extraDiamond": 6})", "more_model_adSettle",
           R"({"gold": 110, "diamonds": 8})", "差一点就成功了 85% 击杀 3 用时 00:01:23 *x55 x2 双倍领取 💎+6 *",
           "btn_lucky", "rewardPanel3 x110 金币 x8 钻石 *", "sureBtn", "*x110 x8 已领取 再来一局*", 110, 8}}) {
        SCOPED_TRACE(c.screen);
        const double coins = PD::user.coin, diamonds = PD::user.diamond;
        auto answers = [&](const char* link, const char* data) {
            house.script(link, {.body = {{"code", 0}, {"data", Json::parse(data)}}});
        };
        auto reads = [&](const std::string& words) { EXPECT_EQ(play("expect text " + words), ""); };
        auto advertHides = [&, hides = false]() mutable {  // the one beside the results, which would lie over windows
            for (const std::string& line : house.sent())
                if (line.starts_with("phone settle_hideFeedAd")) hides = line.find("true") != std::string::npos;
            return hides;
        };
        const bool advert = std::string(c.screen) != "FinishPanel6";
        answers(c.settle, c.settled);
        answers(c.claim, c.claimed);
        house.sent();
        EXPECT_EQ(play(std::string("open ") + c.screen + " " + c.finish), "");
        driver.wait(4);
        EXPECT_EQ(play(std::string("expect sent ") + c.settle + "*" + c.report), "");
        reads(std::string(c.screen) + " " + c.shown);
        const double earned = PD::user.coin;
        house.script("AD", {.action = ServerScript::Action::fail, .times = 1});
        tap(c.button);
        driver.wait(1.5);
        EXPECT_EQ(PD::user.coin, earned);
        EXPECT_FALSE(house.takeSent(std::string("link ") + c.claim));
        tap(c.button);
        driver.wait(1.5);
        reads(c.prize);
        EXPECT_EQ(play(std::string("expect sent ") + c.claim), "");
        EXPECT_EQ(advertHides(), advert);
        tap(c.taken);
        driver.wait(0.5);
        EXPECT_FALSE(advertHides());
        reads(std::string(c.screen) + " " + c.after);
        EXPECT_FALSE(driver.shown(c.button));
        EXPECT_EQ(PD::user.coin, coins + c.coins);
        EXPECT_EQ(PD::user.diamond, diamonds + c.diamonds);
        root->removeChildren();
    }
    PD::VIPConfigInfo = {};
}

TEST_F(Results, SayWhyNothingWasEarned) {
    const char *limit = "今日奖励次数已达上限", *tooLittle = "再长一点，就有奖励啦";
    for (const auto& [panel, link, reward, why] :
         {std::tuple{"FinishPanel3", "settleWJ", R"({"no_reward": true, "diamonds": 9})", limit},
          {"FinishPanel3", "settleWJ", R"({"nggold": 0})", tooLittle},
          {"FinishPanel4", "settleSC", R"({"no_reward": true, "gold": 9})", limit},
          {"FinishPanel4", "settleSC", R"({"gold": 0})", tooLittle}}) {
        SCOPED_TRACE(std::string(panel) + reward);
        const double diamonds = PD::user.diamond;
        house.script(link, {.body = {{"code", 0}, {"data", {{"cur_reward", Json::parse(reward)}}}}});
        EXPECT_EQ(play(std::string("open ") + panel + R"( {"len": 9, "score": 9})"), "");
        driver.wait(2);
        EXPECT_EQ(play(std::string("expect text text_status ") + why), "");
        EXPECT_EQ(PD::user.diamond, diamonds);
        EXPECT_FALSE(driver.shown("btn_double"));
        root->removeChildren();
    }
    // A melee: refused aloud or quietly, the day has paid, or lost. Nobody asks again.
    for (const auto& [code, told, why] :
         {std::tuple{-1001, "成绩不对", ""}, {-1002, "", ""}, {-6008, "", limit}, {0, "", "热身完毕，再来一局！"}}) {
        SCOPED_TRACE(code);
        house.script("big_fight_settle", {.body = {{"code", code}, {"message", "成绩不对"}}});
        house.sent();
        EXPECT_EQ(play("open FinishPanel6 " + Json{{"success", code != 0}, {"kill", 9}}.dump()), "");
        driver.wait(3);
        EXPECT_EQ(driver.text("TipPanel"), told);
        driver.wait(3);
        EXPECT_EQ(driver.text("text_tip"), why);
        EXPECT_TRUE(driver.shown("btn_again2"));
        EXPECT_FALSE(driver.shown("btn_double"));
        expectSeen("stamp", code != 0 ? "*_gxgg.png *" : "*_cgsb.png *", looks(driver.node("stamp")));
        int asked = 0;
        for (const std::string& line : house.sent()) asked += line.starts_with("link big_fight_settle ");
        EXPECT_EQ(asked, code != 0);
        root->removeChildren();
    }
}

// Not each shop has more games or an advert to look at. Where one lies beside the results, the screen holds all of it.
TEST_F(Results, OfferWhatTheShopHas) {
    for (const char* panel : {"FinishPanel3", "FinishPanel4"}) {
        for (const std::string shop : {"oppo", "vivo", "tiktok"}) {
            SCOPED_TRACE(panel + shop);
            PM.phoneType = Parameters::package(shop);
            house.sent();
            EXPECT_EQ(play(std::string("open ") + panel + R"( {"len": 900, "score": 900})"), "");
            driver.wait(3);
            EXPECT_EQ(driver.shown("btn_morefun"), shop == "oppo");
            Json advert;
            const std::string_view asked = "phone settle_feedAD ";
            for (const std::string& line : house.sent())
                if (line.starts_with(asked)) advert = Json::parse(line.substr(asked.size()));
            EXPECT_EQ(advert.exists(), shop != "tiktok");
            for (const auto& [from, size] : {std::pair("fx", "fw"), {"fy", "fh"}}) {
                EXPECT_GE(advert[from].number(), 0);
                EXPECT_LE(advert[from].number() + advert[size].number(), 1);
            }
            if (shop == "oppo") {
                tap("btn_morefun");
                EXPECT_TRUE(house.takeSent("phone jumpLeisure"));
            }
            root->removeChildren();
            EXPECT_EQ(house.takeSent("phone settle_removeFeedAd"), shop != "tiktok") << "it would lie over the hall";
        }
    }
}

// The longest first.
TEST_F(Results, OfAMeleeNameEachStreak) {
    playAll({R"(open FinishPanel6 {"kill": 9, "sustain": [4, 2, 0, 1, 0, 0, 0, 3]})", "wait 4",
             "expect text streaks 3次 1次 2次"});
    expectSeen("streaks", "*js_cs.png *js_sis.png *js_ersha.png ", looks(driver.node("streaks")));
}

TEST_F(Results, OfAMeleeHaveRoomForEveryKindOfStreak) {
    constexpr double kWide = 104, kHigh = 52;  // of the two signs that name one
    playAll({R"(open FinishPanel6 {"kill": 9, "sustain": [0, 1, 1, 1, 1, 1, 1, 1]})", "wait 4"});
    const Node* room = driver.node("streaks");
    std::vector<Vec2> words;
    for (const auto& kind : room->children()) {
        const Node* word = kind->child("word");
        if (!word) continue;
        const Vec2 at = room->localPoint(word->worldPoint({word->width() / 2, word->height() / 2}));
        EXPECT_LE(std::abs(at.x - room->width() / 2) + kWide / 2, room->width() / 2) << words.size();
        EXPECT_LE(std::abs(at.y - room->height() / 2) + kHigh / 2, room->height() / 2) << words.size();
        for (const Vec2 other : words)
            EXPECT_TRUE(std::abs(at.x - other.x) >= kWide || std::abs(at.y - other.y) >= kHigh) << words.size();
        words.push_back(at);
    }
    EXPECT_EQ(words.size(), 7u);
}

// Who has a family is not asked to join one; and a day pays for so many matches of the small modes.
TEST_F(Results, OfferNothingThatOneHasOrCannotHave) {
    for (const bool joined : {false, true}) {
        house.script("settleWJ", {.body = {{"code", 0}, {"data", {{"family_rewards", {{"joined", joined}}}}}}});
        playAll({R"(open FinishPanel3 {"len": 900})", "wait 2"});
        EXPECT_EQ(driver.shown("btn_join"), !joined);
        EXPECT_EQ(driver.shown("text_joined"), joined);
        root->removeChildren();
    }
    house.script("more_model_settle",
                 {.body = {{"code", -6008}, {"message", "明天再来"}, {"data", {{"gameTime", 61}}}}});
    playAll({R"(open FinishPanel8 {"area": 40})", "expect text text_tip 明天再来",
             "expect text text_time 用时 00:01:01", "expect no btn_lucky", "wait for btn_again2"});
}

// A team's place, the best three, and what each has done for the team.
TEST_F(Results, OfTeamsTellWhoHasDoneWhat) {
    PD::user.rankId = PD::kFirstTier;
    PD::userList = Json::parse(R"([{"index": 4, "dressLv": 31}, {"index": 5, "dressLv": 32}])");
    for (const bool first : {true, false}) {
        Json teams = Json::list();
        const Json own =
            Json::parse(R"([{"accid": "me", "nickname": "小明", "length": 60, "kill": 2, "index": 4, "selfIsMvp": true},
                                         {"accid": "9", "nickname": "阿二", "length": 20, "kill": 1, "index": 5}])");
        const Json other = Json::parse(R"([{"accid": "8", "nickname": "阿三", "length": 9}])");
        for (const bool ours : {first, !first}) teams.push(ours ? own : other);
        const Json best = Json::list({own[0], own[1]});
        EXPECT_EQ(play("open FinishPanel " + Json{{"matchList", teams}, {"topThree", best}, {"duration", 125}}.dump()),
                  "");
        playAll({first ? "expect text text_place *第1名" : "expect text text_place *第2名",
                 first ? "expect text text_star 胜利！段位加1颗星" : "expect text text_star 下一局，目标第一名！",
                 "wait 1", "tap touch", "expect text place_1 *小明*60*2*", "expect text place_2 *阿二*20*1*",
                 "expect no place_3", "wait 1", "tap touch", "wait 0.5", "expect text text_time *02:05*",
                 "expect text cell_0 1 *小明*60*2 75.00%*", "expect text cell_1 2 *阿二*20*1 25.00%*",
                 "expect text cell_0/levelText 31", "expect text cell_1/levelText 32", "wait for cell_0/mvp",
                 "expect no cell_1/mvp"});
        root->removeChildren();
    }
}

// Each by the own face and snake; who has titles shows them, and who is no friend yet can become one.
TEST_F(Results, OfRoomsShowWhoHasPlayed) {
    Files::makeFolder(Files::writablePath() + "head/");
    Json players = Json::list();
    for (const auto& [accid, skin] : {std::pair("me", 2), {"9", 3}, {"AI", 9}})
        players.push({{"accid", accid},
                      {"nickname", accid},
                      {"length", 9},
                      {"index", skin},
                      {"skinId", skin},
                      {"headUrl", "http://127.0.0.1:7000/portrait/3.png"}});
    players.item(0).set("endShowMessages", Json::list({1, 3}));
    PD::userList = players;
    const auto shows = [this](const char* place, const std::string& picture) {
        EXPECT_THAT(looks(driver.node(place)), testing::HasSubstr(picture)) << place;
    };
    const auto podium = [&] {
        driver.wait(1);
        for (const auto& [place, snake] :
             {std::pair("place_1", "fight_skin_2_"), {"place_2", "fight_skin_3_"}, {"place_3", "fight_skin_9_"}}) {
            shows(place, snake);
            EXPECT_TRUE(driver.node(std::string(place) + "/head/touxiangkuang")) << "without a frame";
            EXPECT_THAT(looks(driver.node(place)), testing::Not(testing::HasSubstr("hall/head_yuan")));
        }
        tap("touch");
        driver.wait(1);
    };
    EXPECT_EQ(play("open FinishPanel " + Json{{"matchList", Json::list({players})}, {"topThree", players}}.dump()), "");
    driver.wait(1);
    shows("img_place", "js3_rank_1.png");
    tap("touch");
    podium();
    shows("cell_0", "podium/row-own");
    shows("cell_0/titles", "rych1_4001.png rych1_4003.png");
    for (const auto& [cell, stranger] : {std::pair("cell_0", false), {"cell_1", true}, {"cell_2", false}}) {
        EXPECT_EQ(driver.shown(std::string(cell) + "/btn_follow"), stranger) << cell;
        EXPECT_THAT(looks(driver.node(cell)), testing::Not(testing::HasSubstr("hall/head_yuan")));
    }
    root->removeChildren();
    players.item(0).set("mvpStar", 1).set("newSeason", {{"rankId", 30107}});
    EXPECT_EQ(play("open FinishPanel11 " + Json{{"data", players}}.dump()), "");
    podium();
    shows("season/img_dw", "dw_10003.png");
    shows("cell_0", "sated/row-own hall/rank_1.png");
    EXPECT_TRUE(driver.shown("cell_0/mvp"));
    EXPECT_FALSE(driver.shown("cell_1/mvp"));
    PD::user.headUrl = players[0]["headUrl"].text();
    playAll({"open SuccessBapingPanel", "wait 0.5"});
    shows("SuccessBapingPanel/head", "avatar 3");
}

// The points of the black hole add up, and one's own row is in view.
TEST_F(Results, OfTheBlackHoleAddUp) {
    Json rows = Json::list();
    for (int place = 1; place <= 9; ++place)
        rows.push({{"accid", std::to_string(place)}, {"nickname", "小红"}, {"weight", 9000}, {"addStar", 5}});
    rows.push(Json::parse(R"({"accid": "me", "nickname": "小明", "weight": 700, "kill": 2, "addStar": 7, "dressStar": 1,
                              "mvpStar": 2, "newSeason": {"rankId": 30107, "star": 2}, "gameTime": "03:59"})"));
    EXPECT_EQ(play("open FinishPanel11 " + Json{{"data", rows}}.dump()), "");
    playAll({"expect text place_1 小红 体重 9.00千克", "wait 1", "tap touch", "wait 0.5", "expect text text_place *10*",
             "expect text text_time *03:59", "expect text score_1 *+7", "expect text score_2 *10*+4",
             "expect text score_3 *+1", "expect text score_4 *+2", "expect text text_star 2/*",
             "expect text cell_9 10 *小明*700*2 7"});
}

TEST_F(Results, TellWhoWasAwayWhyNothingIsPaid) {
    PD::devourPenalty = 0;
    const Json own{{"accid", "me"}, {"length", 9}, {"weight", 9}, {"unpaid", true}};
    EXPECT_EQ(play("open FinishPanel " + Json{{"matchList", Json::list({Json::list({own})})}}.dump()), "");
    playAll({"expect text text_star 大半局你都不在*", "wait 1", "tap touch", "wait 1", "tap touch",
             "expect text text_prize 大半局你都不在*"});
    root->removeChildren();
    EXPECT_EQ(play("open FinishPanel11 " + Json{{"data", Json::list({own})}}.dump()), "");
    playAll({"wait 1", "tap touch", "expect text text_prize 大半局你都不在*", "expect no btn_reduce"});
}

// An advert gives back what leaving another match has cost.
TEST_F(Results, OfTheBlackHoleOfferPointsBackForAnAdvert) {
    PD::devourPenalty = 1;
    house.script("seeAdRunPunishment", {.body = {{"code", 0}}});
    EXPECT_EQ(play(R"(open FinishPanel11 {"data": [{"accid": "me", "weight": 9}]})"), "");
    playAll({"wait 1", "tap touch", "wait 1"});
    for (const bool seen : {false, true}) {
        if (!seen) house.script("AD", {.action = ServerScript::Action::fail, .times = 1});
        tap("btn_reduce");
        driver.wait(1);
        EXPECT_EQ(house.takeSent("link seeAdRunPunishment"), seen);
        EXPECT_EQ(driver.shown("btn_reduce"), !seen);
    }
}

// Not too often, not after a short match, and not while somebody is new.
TEST_F(Results, ComeAfterAnAdvertOnlyWhereOneIsDue) {
    const auto asks = [this](const char* finish) {
        house.sent();
        EXPECT_EQ(play(std::string("open FinishPanel3 ") + finish), "");
        driver.wait(0.3);
        root->removeChildren();
        return house.takeSent("phone settle_QPAD");
    };
    const PD::NoviceParam novice = std::exchange(PD::endlessSettle_NoviceParam, {.isNew = 1, .totalPlay = 2});
    PD::endlessSettle_AD.time = 60, PD::endlessSettle_AD.interval = 2, PD::endlessSettle_AD.daily_limit = 2;
    PD::endlessSettle_AD.new_no_ad = 3;
    AM::saveLocalData("settleAd_interval", 9);
    EXPECT_FALSE(asks(R"({"gameTime": 61})"));
    PD::endlessSettle_NoviceParam.totalPlay = 3;
    EXPECT_FALSE(asks(R"({"gameTime": 59})"));
    PM.specialAdvSkip = true;  // the server spares this player
    EXPECT_FALSE(asks(R"({"gameTime": 61})"));
    PM.specialAdvSkip = false;
    playAll({"clock \"2026-12-27 12:00:00\""});
    for (const bool due : {true, false, true, false, false}) EXPECT_EQ(asks(R"({"gameTime": 61})"), due);
    playAll({"clock \"2026-12-28 12:00:00\""});
    EXPECT_TRUE(asks(R"({"gameTime": 61})")) << "on the next day";
    PD::endlessSettle_AD = {};
    PD::endlessSettle_NoviceParam = novice;
}

// After a fall one reads how far one has come, and what another life would keep.
TEST_F(Results, OfALifeStandOnTheOfferOfTheNext) {
    PD::user.topScoreInSC = 1000;
    for (const auto& [offer, words] :
         {std::pair{R"(FuhuoPanel3 {"reviveCount": 3, "len": 380})", "*再长 120 *"},
          {R"(FuhuoPanel3 {"reviveCount": 3, "len": 501})", "*超过最高纪录啦*"},
          {R"(FuhuoPanel4 {"score": 800, "hitTime": 3, "kept": 80})", "*复活后3秒内不怕火球，长度保留80% *再长 200 *"},
          {R"(FuhuoPanel8 {"reviveCount": 3, "area": 90})", "*只差 10% 就赢了*"},
          {R"(FuhuoPanel11 {"killName": "阿呆", "lenName": "1吨", "len": 1000000, "rank": 7})",
           "*阿呆 *第 7 名 *1吨 *40% *85%*"}}) {
        const std::string panel(offer, std::string(offer).find(' '));
        EXPECT_EQ(play(std::string("open ") + offer), "");
        EXPECT_EQ(play("expect text " + panel + " " + words), "");
        root->removeChildren();
    }
}

// Its few lines are read and one of three ways is chosen; who wants none isn't kept.
TEST_F(Results, OfALifeGiveTimeToChoose) {
    for (const auto& [offer, seconds] :
         {std::pair{R"(FuhuoPanel3 {"reviveCount": 3, "len": 380})", 10}, {R"(FuhuoPanel4 {"score": 800})", 6}}) {
        const std::string open = std::string("open ") + offer, panel(offer, std::string(offer).find(' '));
        EXPECT_EQ(play(open), "");
        driver.wait(seconds - 0.5);
        EXPECT_TRUE(driver.shown(panel));
        driver.wait(1);
        EXPECT_FALSE(driver.shown(panel));
        EXPECT_EQ(play(open), "");
        driver.wait(0.4);
        playAll({"tap text_skip", ("expect no " + panel).c_str()});
    }
}

// A VIP has more of them; the second one brings the same to both.
TEST_F(Results, OfALifeTellWhichRevivalIsNext) {
    PD::endlessFuhuoData.data = Json::parse(R"({"times": 3, "video_times": 2, "vip_video_times": 4, "spend": 20,
                                                "addition_attribute": [[0, 0, 0], [10, 500, 5], [30, 900, 7]]})");
    PM.advOpen = true;
    PD::user.noAdTime = 0;
    house.script("backpack", {.body = {{"code", 0}, {"data", Json::list()}}});
    BD::init();  // no cards
    for (const bool vip : {false, true}) {
        PD::user.isVip = vip;
        EXPECT_EQ(play(std::string("open FuhuoPanel3 ") + (vip ? R"({"reviveCount": 6})" : R"({"reviveCount": 2})")),
                  "");
        playAll({"expect text FuhuoPanel3 *吸收范围+10 击杀吸收+5% 加速+5 *",
                 vip ? "expect text text_count (0/6)" : "expect text text_count (0/2)"});
        root->removeChildren();
    }
    PD::user.isVip = false;
    playAll({R"(open FuhuoPanel3 {"reviveCount": 0})", "wait 0.5", "tap btn_pay", "wait for VipFreeAdPanel"});
    root->removeChildren();
    house.sent();
    playAll({R"(open FuhuoPanel3 {"reviveCount": 2})", "wait 0.5", "fail AD", "tap btn_free", "wait 3", "clear",
             "expect no FuhuoPanel3"});
    EXPECT_FALSE(house.takeSent("native 12018")) << "nobody is back for an advert that was not seen";
    PD::user.surviveReviveDiamond = 10;
    house.script("survive_resurrection", {.body = {{"code", 0}, {"data", {{"spend", 10}, {"nextSpend", 35}}}}});
    for (const char* price : {"10", "35"}) {
        playAll({R"(open FuhuoPanel4 {"score": 9})", "wait 0.5"});
        EXPECT_EQ(driver.text("text_diamond"), price);
        playAll({"tap btn_pay", "try tap btn_confirm", "wait 1", "expect no FuhuoPanel4"});
    }
}

// What the lives have brought adds up.
TEST_F(Results, OfALifeTellWhatAllRevivalsBring) {
    PD::endlessFuhuoData.data = Json::parse(
        R"({"times": 3, "video_times": 3, "spend": 20, "addition_attribute": [[0, 0, 0], [10, 500, 5], [30, 900, 7]]})");
    PD::endlessFuhuoData.totalAddData = {};
    PM.advOpen = true;
    PD::user.noAdTime = 0;
    for (const auto& [left, words, told] :
         {std::tuple{3, "*免费复活 (0/3) *", "[0,0,0]"},
          {2, "复活加成 *吸收范围+10 击杀吸收+5% 加速+5 *", "[10,500,5]"},
          {1, "复活加成 *吸收范围+30 击杀吸收+9% 加速+7 *已获得加成 *+10 *+5% *+5 *", "[40,1400,12]"}}) {
        EXPECT_EQ(play("open FuhuoPanel3 " + Json{{"reviveCount", left}}.dump()), "");
        driver.wait(0.5);
        EXPECT_EQ(play(std::string("expect text FuhuoPanel3 ") + words), "");
        playAll({"tap btn_free", "wait 1", "expect no FuhuoPanel3"});
        EXPECT_TRUE(house.takeSent(std::string("native 12018 {\"fuhuoAttr\":") + told + ",\"fuhuoType\":0}"));
    }
    PD::endlessFuhuoData.totalAddData = {};
}

// Who wishes so isn't asked any more that day.
TEST_F(Results, OfALifeAskWhetherDiamondsMayGoOnceADay) {
    int paid = 0;
    const auto pays = [&] { AM::showUseDiamondNotice(20, [&] { ++paid; }), driver.wait(0.5); };
    for (const char* day : {"clock \"2026-12-24 12:00:00\"", "clock \"2026-12-25 12:00:00\""}) {
        paid = 0;
        playAll({day});
        pays();
        playAll({"expect text UseDiamondNotice *20*", "tap UseDiamondNotice/CheckBox", "tap btn_confirm", "wait 0.5"});
        EXPECT_EQ(paid, 1);
        pays();
        playAll({"tap UseDiamondNotice/CheckBox", "tap btn_confirm", "wait 0.5"});
        EXPECT_EQ(paid, 2);
        pays();
        EXPECT_FALSE(driver.shown("UseDiamondNotice"));
        EXPECT_EQ(paid, 3);
    }
}

// Who lacks diamonds is led to more; any other refusal ends the match.
TEST_F(Results, OfALifeFollowEachRefusalOfAnother) {
    PD::endlessFuhuoData.data = Json::parse(R"({"times": 3, "video_times": 2, "vip_video_times": 4, "spend": 20})");
    PD::user.noAdTime = 0;
    house.script("backpack", {.body = {{"code", 0}, {"data", Json::list()}}});
    BD::init();
    int ended = 0;
    Events::listen(root, TM::UPDATE_FINISH, [&](const Event&) { ++ended; });
    for (const bool poor : {true, false}) {
        house.script("fight_resurrection", {.body = {{"code", poor ? -6001 : 5}, {"message", "不行"}}});
        playAll({R"(open FuhuoPanel3 {"reviveCount": 2})", "wait 0.5", "tap btn_pay"});
        driver.tap("btn_confirm");  // the question whether diamonds may go, unless it has been answered for the day
        playAll({"expect text TipPanel 不行", "wait 1"});
        EXPECT_EQ(driver.shown("ShopPanel"), poor);
        EXPECT_EQ(driver.shown("FuhuoPanel3"), poor);
        EXPECT_EQ(ended, !poor);
        root->removeChildren();
    }
    // A price that comes late is the one that is asked for.
    PD::user.surviveReviveDiamond.reset();
    house.script(
        "survival_resurrection_popup",
        {.action = ServerScript::Action::delay, .body = {{"code", 0}, {"data", {{"spend", 25}}}}, .seconds = 1});
    AM::saveLocalData("Skip_Use_Diamond_Notice_" + PD::user.accid, 0);
    playAll({R"(open FuhuoPanel4 {"score": 9})", "wait 0.5"});
    EXPECT_EQ(driver.text("text_diamond"), "");
    playAll({"expect text text_diamond 25", "tap btn_pay", "expect text UseDiamondNotice *25*"});
    root->removeChildren();
    driver.wait(0.1);
    PD::user.surviveReviveDiamond.reset();

    PD::user.isVip = true;  // has more free ones than paid ones
    playAll(
        {R"(open FuhuoPanel3 {"reviveCount": 3})", "wait 0.5", "tap btn_pay", "expect text TipPanel 请使用免费复活"});
    PD::user.isVip = false;
}

// Who has beaten the record stands above its flag, with room for a crown. One that the ruler doesn't reach is above it.
TEST_F(Results, OfAnEndlessMatchAreMeasuredByTheRecord) {
    for (const auto& [length, scale] : {std::pair(170, "50"), {400, "150"}, {480, "150"}, {590, "200"}, {900, "300"}}) {
        for (const int record : {500, 585}) {
            SCOPED_TRACE(std::to_string(length) + " after " + std::to_string(record));
            PD::user.topScoreInDJ = record;
            EXPECT_EQ(play("open FinishPanel3 " + Json{{"len", length}}.dump()), "");
            driver.wait(2.5);
            EXPECT_EQ(driver.text("mark_1"), scale);
            EXPECT_EQ(driver.text("best"), std::to_string(record));
            const double head = driver.node("rays")->y(), flag = driver.node("best")->y();
            EXPECT_EQ(head > flag, length > record);
            EXPECT_EQ(driver.shown("crown"), length > record);
            EXPECT_EQ(driver.shown("ribbon"), length > record);
            EXPECT_EQ(driver.shown("torn"), record > 2 * length);
            for (const char* high : {"best", "crown"})
                EXPECT_LT(driver.node(high)->y() + driver.node(high)->height() / 2, 750) << high;
            root->removeChildren();
        }
    }
}

// After a round of them each theme's next skin, but for the one that is worn.
TEST_F(Results, TheStageShowsAnotherThemeOfTheSkinHouseEachTime) {
    std::string skin;
    auto shown = [&](int matches) {
        PD::user.endlessPlayCount = matches;
        EXPECT_EQ(play(R"(open FinishPanel3 {"len": 900})"), "");
        driver.wait(0.5);
        const std::string theme = driver.text("text_theme");
        skin = looks(driver.node("seat_1"));
        root->removeChildren();
        return theme;
    };
    std::set<std::string> themes;
    for (int matches = 0; matches < 10; ++matches) themes.insert(shown(matches));
    EXPECT_EQ(themes.size(), 10u);
    EXPECT_EQ(shown(12), "皮肤屋 · 星际漫游");
    EXPECT_EQ(shown(-1), shown(0));
    for (const int worn : {2, 1}) {
        PD::user.skinID = worn;
        std::set<std::string> skins;
        std::string all;
        for (int round = 0; round < 3; ++round) {
            EXPECT_EQ(shown(1 + 10 * round), "皮肤屋 · 甜品小镇");
            EXPECT_TRUE(skins.insert(skin).second);
            all += skin;
        }
        EXPECT_EQ(all.find("fight_skin_1_") == std::string::npos, worn == 1);
    }
}

// Two windows open over the results once the server has answered. What they have hidden is shown behind the last one.
TEST_F(Results, ARecordIsSeenOnceWhateverOpensOverIt) {
    const Json settled{{"lengthAct", {{"status", 1}, {"loginDays", 1}, {"rewards", Json::list()}}},
                       {"snake_feed_reward", {{"len", 900}, {"rewards", Json::list({{{"id", 6}, {"num", 1}}})}}}};
    PD::user.endlessPlayCount = 3;
    for (const bool late : {false, true}) {
        SCOPED_TRACE(late);
        house.clearScripts();
        house.script("settleWJ", {.body = {{"code", 0}, {"data", settled}}, .seconds = late ? 3.0 : 0});
        house.sent();
        EXPECT_EQ(play(R"(open FinishPanel3 {"len": 900})"), "");
        ASSERT_TRUE(driver.waitFor("LengthRewardPanel", 5));
        driver.wait(2);
        tap("LengthRewardPanel/btn_close");
        ASSERT_TRUE(driver.waitFor("MysteryRewardPanel", 1));
        driver.wait(2);
        const Sounds crowned{"arena/milestone.mp3"};
        auto crowns = [this] {
            Sounds all = played();
            std::erase_if(all, [](const std::string& sound) { return !sound.starts_with("arena/"); });
            return all;
        };
        EXPECT_EQ(crowns(), late ? crowned : Sounds{});
        EXPECT_EQ(root->find("crown")->visible(), late);
        tap("MysteryRewardPanel/btn_close");
        driver.wait(0.2);
        const std::string soon = driver.text("text_len");
        driver.wait(3);
        EXPECT_EQ(driver.text("text_len") == soon, late);
        EXPECT_TRUE(driver.shown("crown"));
        EXPECT_EQ(crowns(), late ? Sounds{} : crowned);
        root->removeChildren();
    }
}

// The only way on is the claim, from the first moment on; but the screen turns dark only when the result has been seen.
TEST_F(Results, TheFirstOneIsSeenBeforeItsGuide) {
    PD::user.endlessPlayCount = 0;
    PM.advOpen = true;
    house.script("endlessSettleCurReward", {.body = {{"code", 0}, {"data", {{"nggold", 200}, {"diamonds", 2}}}}});
    for (const auto& [looks, dark, claim] : {std::tuple{0.5, 0, "btn_double"}, {3.0, 255, "btn_lucky"}}) {
        SCOPED_TRACE(claim);
        const double coins = PD::user.coin;
        const Json reward{{"nggold", 100}, {"diamonds", 1}};
        house.script("settleWJ",
                     {.body = {{"code", 0}, {"data", {{"cur_reward", reward}, {"luck_reward", dark > 0}}}}});
        EXPECT_EQ(play(R"(open FinishPanel3 {"len": 900})"), "");
        ASSERT_TRUE(driver.waitFor("GameGuidePanel", 5));
        driver.wait(looks);
        EXPECT_EQ(root->find("GameGuidePanel")->opacity(), dark);
        for (const char* other : {"btn_close", "btn_again"}) EXPECT_FALSE(driver.tap(other)) << other;
        house.sent();
        tap(std::string("GameGuidePanel/") + claim);
        driver.wait(1);
        EXPECT_FALSE(there("GameGuidePanel"));
        EXPECT_TRUE(driver.shown("btn_qr"));
        EXPECT_EQ(PD::user.coin, coins + 200);
        EXPECT_FALSE(house.takeSent("phone AD*"));
        root->removeChildren();
    }
}
