#include "native/arena/Match.h"

#include <array>
#include <sstream>
#include <utility>

#include "engine/base/Clock.h"
#include "engine/io/Files.h"
#include "native/arena/Guide.h"
#include "native/arena/Texts.h"

namespace arena {
namespace {
constexpr double kUsualTurning = 9000;  // the game's number for it
constexpr double kFirstLength = 100;
constexpr double kPercent = 100, kWhole = 10000;
constexpr double kRespectAtFirst = 1.2, kRespectLater = 0.4,
                 kRespectFades = 0.005;  // seconds before the head; a second
constexpr double kUnbreakableSeconds = 15, kFirstHelmetSeconds = 40, kLongestSafe = 10;
constexpr double kGrams = 1000;  // the cube of a length is so many times its weight
constexpr int kDefaultTarget = 10;
constexpr int kDevourGuideTicks = 40 * kTicksPerSecond;
constexpr int kGuideBackTicks = kTicksPerSecond;

// What skins, their sets and the family add, as the game's texts number it. Gold and survival points count in what the
// server makes of the results.
enum Attribute : int {
    addsFirstLength = 1,
    addsGrowth,
    addsKillShare = 4,
    savesBoost,
    addsReachPercent,
    addsSafeTime,
    addsRevivalShare,
    addsShieldTime,
};
// What a bonus row of the game's tables adds to.
enum Potential : int { addsReach = 1, addsAbsorption, addsSpeed, addsLength };

constexpr int kGuideSnakes = 9;  // short ones, who hunt nobody
constexpr double kGuideLongest = 150;
}  // namespace

Match::Match(const Mode& mode, const Json& start, const Cast& cast, Game game, uint64_t seed)
    : mode_(mode),
      start_(start),
      game_(std::move(game)),
      chance_(seed),
      devourGuide_(mode.id == devour && start["needGuide"].flag()),
      began_(Clock::seconds()) {
    const bool newPlayer = mode.id == endless && start["newPlayer"].flag();
    const double turning = start["wjSpecial_turnspeed"].number(start["turnspeed"].number(kUsualTurning));
    world_ =
        std::make_unique<World>(WorldRules{mode.radius, turning > 0 ? std::clamp(turning / kUsualTurning, 0.5, 2.0) : 1,
                                           mode.food, mode.absorbed, mode.remains},
                                chance_.next());
    if (!newPlayer) challenge_ = Challenge::of(*this, chance_.next());
    enterPlayer(newPlayer);
    enterOthers(cast, newPlayer || devourGuide_);
    if (challenge_) challenge_->begin();

    revivals_ = int(start["fuhuoTimes"].integer());
    if (mode.revival == Revival::counted && game_.askNumber(checkVipState) != 0) moreRevivals();
    if (mode.contest) {
        phase_ = Phase::contest;
        game_.notify(DbpRank, "");
    }
    if (newPlayer) {
        guide_ = std::make_unique<Guide>(*this);
        guide_->begin();
    }
}

void Match::enterPlayer(bool inTheMiddle) {
    Snake& me = world_->add(start_["nick"].text(texts::kMe), int(start_["skinID"].integer(1)));
    player_ = me.id;
    me.length = std::clamp(start_["wjSpecial_initCount"].number(kFirstLength), 10.0, 10 * kFirstLength);
    addBonus(start_["gamePotentialAdd"]);
    addAttributes(start_["gameThemeAdd"]);
    addAttributes(start_["gameSkinAdd"]);
    me.bonus = startBonus_;
    me.armour = int(start_["helmetNum"].integer()) + 1;
    appear(inTheMiddle ? std::optional(Vec2{}) : std::nullopt);
    const double notDead = std::clamp(start_["wjSpecial_notDead"].number(), 0.0, kLongestSafe);
    me.safeTicks = std::max(me.safeTicks, int(notDead * kTicksPerSecond)) +
                   int(std::min(safeAtStart_, kLongestSafe) * kTicksPerSecond);
    firstLength_ = me.length;
}

void Match::enterOthers(const Cast& cast, bool few) {
    CrowdRules rules{.snakes = mode_.snakes, .skins = cast.skins, .names = cast.names};
    rules.goneTicks = int(mode_.gone * kTicksPerSecond);
    rules.away = mode_.away;
    rules.kept = mode_.kept;
    rules.longest = mode_.longest;
    rules.timid = mode_.timid;
    rules.greedy = mode_.greedy;
    addTempers(rules);
    if (few) rules.snakes = kGuideSnakes, rules.longest = kGuideLongest, rules.calm = 1e9;
    if (rules.skins.size() > 1) std::erase(rules.skins, player().skin);  // nobody else looks like the player
    if (mode_.contest) seat(rules, cast.room);
    crowd_ = std::make_unique<Crowd>(std::move(rules), *world_, player_, chance_.next());
}

Match::~Match() = default;

// Who is how dangerous, where the game says so: "1,30;2,70" are 30 % timid and 70 % greedy ones; 3 hunts.
void Match::addTempers(CrowdRules& crowd) const {
    std::array<double, 4> shares{};
    std::istringstream rows(start_["levelConfig"].text());
    for (std::string row; std::getline(rows, row, ';');) {
        int temper = 0;
        double percent = 0;
        if (std::sscanf(row.c_str(), "%d,%lf", &temper, &percent) == 2 && temper > 0 && temper < 4)
            shares[size_t(temper)] = std::max(0.0, percent / kPercent);
    }
    if (shares != std::array<double, 4>{}) crowd.timid = shares[1], crowd.greedy = shares[2];
}

void Match::addBonus(const Json& rows) {
    for (const Json& row : rows) {
        const double value = row["val"].number();
        switch (row["id"].integer()) {
            case addsReach:
                startBonus_.reach += value;
                break;
            case addsAbsorption:
                startBonus_.absorb += value / kPercent;
                break;
            case addsSpeed:
                startBonus_.speed += value;
                break;
            case addsLength:
                own().length += value;
                break;
            default:
                break;
        }
    }
}

// Lengths as they are, times in milliseconds, shares in hundredths of a percent, but for the reach.
void Match::addAttributes(const Json& rows) {
    constexpr double kMillis = 1000, kMostLength = 500, kMostSaved = 0.8;
    for (const Json& row : rows) {
        const double value = std::max(0.0, row["val"].number()), share = std::min(1.0, value / kWhole);
        switch (row["id"].integer()) {
            case addsFirstLength:
                own().length += std::min(value, kMostLength);
                break;
            case addsGrowth:
                startBonus_.growth += share;
                break;
            case addsKillShare:
                startBonus_.absorb += share;
                break;
            case savesBoost:
                startBonus_.thrift = std::min(kMostSaved, startBonus_.thrift + share);
                break;
            case addsReachPercent:
                startBonus_.reach += value;
                break;
            case addsSafeTime:
                safeAtStart_ += value / kMillis;
                break;
            case addsRevivalShare:
                revivalShare_ += share;
                break;
            case addsShieldTime:
                startBonus_.shield = std::min(kLongestSafe, startBonus_.shield + value / kMillis);
                break;
            default:
                break;
        }
    }
}

// Who plays in a room. The server has named them; where nobody has, computer players take the seats.
void Match::seat(CrowdRules& crowd, const Json& room) {
    const std::string accid = start_["accid"].text();
    int ownTeam = 1;
    std::vector<Json> others;
    for (const Json& player : room) {
        if (player["accid"].text() != accid) {
            others.push_back(player);
            continue;
        }
        room_[player_] = player;
        own().name = player["nickname"].text(own().name);
        ownTeam = int(player["teamId"].integer(1));
    }
    const int seats = others.empty() ? mode_.snakes : int(others.size());
    for (int i = 0; i < seats; ++i) {
        CrowdRules::Face face;
        if (!others.empty()) {
            face = {others[size_t(i)]["nickname"].text(), int(others[size_t(i)]["skinId"].integer(1)),
                    int(others[size_t(i)]["teamId"].integer())};
            room_[player_ + 1 + i] = others[size_t(i)];
        } else {
            if (!crowd.names.empty()) face.name = crowd.names[size_t(chance_.below(int(crowd.names.size())))];
            if (!crowd.skins.empty()) face.skin = crowd.skins[size_t(chance_.below(int(crowd.skins.size())))];
            face.team = 1 + (i + 1) * mode_.teams / (seats + 1);
        }
        if (mode_.teams == 0) face.team = 0;
        crowd.room.push_back(std::move(face));
    }
    if (mode_.teams > 0) own().team = ownTeam;
}

// --- Time

bool Match::paused() const {
    return phase_ == Phase::contest || phase_ == Phase::over || skipAsked_ || leaveAsked_ ||
           (guide_ && guide_->paused());
}

void Match::tick() {
    news.clear();
    if (paused()) return;
    // Whoever plays alone plays no time while the game decides about a revival. A room's clock stops for nobody.
    if (phase_ == Phase::playing || mode_.revival == Revival::told) ++playedTicks_;
    if (autopilot_ && player().alive) autopilot_->steer(*world_, own());
    crowd_->tick();
    if (guide_) guide_->tick();
    world_->tick();
    if (challenge_) challenge_->tick();
    ease();
    if (streak_ > 0 && --streakTicks_ == 0) endStreak();
    for (const Death& death : std::vector(world_->deaths)) {
        if (death.killer == player_) killed(death);
        if (death.snake == player_) died(death);
    }
    if (devourGuide_ && playedTicks_ >= kDevourGuideTicks) {
        phase_ = Phase::over;
        game_.notify(showHdGuideFinish, "");
    } else if (backTicks_ > 0 && --backTicks_ == 0) {
        comeBack(1);
    } else if (decided()) {
        report();
    }
}

// Who has just begun is spared a little: every crash at first, then one more, and others that come too near.
void Match::ease() {
    Snake& me = own();
    me.respect = std::max(kRespectLater, kRespectAtFirst - played() * kRespectFades);
    if (std::find(world_->spared.begin(), world_->spared.end(), player_) != world_->spared.end()) {
        firstHelmet_ = played() < kUnbreakableSeconds;
        if (firstHelmet_) ++me.armour;
    }
    if (!firstHelmet_ || played() < kFirstHelmetSeconds) return;
    firstHelmet_ = false;
    me.armour = std::max(0, me.armour - 1);
}

void Match::steer(std::optional<double> heading, bool boost) {
    if (autopilot_) return;
    if (heading) own().wanted = *heading;
    own().wantsBoost = boost;
}

double Match::played() const { return double(playedTicks_) / kTicksPerSecond; }
double Match::secondsLeft() const { return std::max(0.0, mode_.seconds - double(playedTicks_) / kTicksPerSecond); }

int Match::target() const {
    const int target = int(start_["winTarget"].integer());
    return target > 0 ? target : kDefaultTarget;
}

bool Match::won() const { return challenge_ && challenge_->won(); }

bool Match::decided() const { return !guide_ && (won() || (mode_.seconds > 0 && secondsLeft() <= 0)); }

// --- Kills and deaths

void Match::killed(const Death& death) {
    ++streak_;
    streakTicks_ = mode_.streakSeconds * kTicksPerSecond;
    game_.notify(VibratorOneShot, "30");
    if (challenge_) challenge_->killed(death);
    if (mode_.id != melee) return;
    const Json& ids = start_["aiIds"];
    const int place = death.snake - player_ - 1;
    game_.notify(dldKillLog, {{"difficulty", start_["difficulty"]},
                              {"roomId", start_["roomId"]},
                              {"aiId", ids.size() ? ids[place % int(ids.size())] : Json(death.snake)}});
}

void Match::endStreak() {
    if (streak_ > 0) ++streaks_[size_t(std::min(streak_, int(streaks_.size())) - 1)];
    streak_ = 0;
}

void Match::died(const Death& death) {
    endStreak();
    game_.notify(VibratorOneShot, "80");
    if (guide_) return guide_->playerDied(death);
    if (devourGuide_) {
        backTicks_ = kGuideBackTicks;
        return;
    }
    phase_ = Phase::offered;
    game_.notify(showFuHuo, offer(death));
}

void Match::comeBack(double keptLength) {
    Snake& me = own();
    me.length = std::max(kFirstLength, me.length * keptLength) * (1 + revivalShare_);
    me.safeTicks = int((kSafeAfterRevival + me.bonus.shield) * kTicksPerSecond);
    appear();
    phase_ = Phase::playing;
    if (challenge_) challenge_->back();
}

// Off into the field, never towards the border.
void Match::appear(std::optional<Vec2> middle) {
    const auto spot = challenge_ ? challenge_->spot() : std::nullopt;
    if (!middle && spot) return world_->place(own(), spot->at, spot->heading);
    const Vec2 at = middle.value_or(world_->freeSpot());
    world_->place(own(), at, headingOf(-at));
}

// --- The game's word

void Match::contestOver() {
    if (phase_ != Phase::contest) return;
    phase_ = Phase::playing;
    catchUp(start_["played"].number());
}

// Who comes back into a room finds its match as far on as it is. The own snake has steered itself meanwhile, and is at
// best as long as most of the others.
void Match::catchUp(double seconds) {
    if (seconds <= 0) return;
    playItself(true);
    while (!won() && playedTicks_ < int64_t(seconds * kTicksPerSecond) && secondsLeft() > 1) {
        ++playedTicks_;
        autopilot_->steer(*world_, own());
        crowd_->tick();
        world_->tick();
        if (challenge_) challenge_->tick();
    }
    playItself(false);
    const auto all = ranking();
    own().length = std::min(own().length, std::max(kFirstLength, all[all.size() / 2]->length));
    own().safeTicks = int(kSafeAfterRevival * kTicksPerSecond);
    news.clear();
}

// The dress contest will not report its end any more.
void Match::reload() {
    contestOver();
    if (phase_ == Phase::playing && player().alive) own().safeTicks = int(kSafeAfterRevival * kTicksPerSecond);
}

void Match::setBonus(const Json& revival) {
    const Json& totals = revival["fuhuoAttr"];
    if (totals.size() > 0) {
        Bonus& bonus = own().bonus = startBonus_;
        bonus.reach += totals[0].number();
        bonus.absorb += totals[1].number() / kWhole;
        bonus.speed += totals[2].number();
    }
    if (mode_.revival == Revival::told && phase_ == Phase::offered)
        comeBack(keptShare(int(revival["fuhuoType"].integer())));
}

// How much a devour revival leaves: the table, which the revival's screen reads, too, tells it of the weight.
double Match::keptShare(int type) const {
    constexpr int kFree = 6;
    constexpr const char* kTable = "tables/hd_modelChange.json";
    if (mode_.id != devour) return 1;
    double kept = type == kFree ? 0.5 : 0.9;
    const double weight = scoreOf(player());
    for (const Json& row : Files::exists(kTable) ? Files::readJson(kTable) : Json()) {
        if (weight < row["qualityFloor"].number() || weight > row["qualityUpper"].number()) continue;
        kept =
            row[type == kFree ? "rebirthQualityPercent" : "rebirthCardQualityPercent"].number(kept * kWhole) / kWhole;
    }
    return std::cbrt(kept);
}

void Match::moreRevivals() { revivals_ += int(start_["vipAddFuhuoTimes"].integer()); }

void Match::revive() {
    if (guide_) return guide_->revive();
    if (phase_ != Phase::offered || mode_.revival == Revival::told) return;
    --revivals_;
    comeBack(1);
}

void Match::finish() {
    if (phase_ != Phase::over && !guide_ && !devourGuide_) report();
}

void Match::guideStep(const std::string& word) {
    if (guide_) guide_->hear(word);
}

void Match::report() {
    endStreak();
    if (filming_) film();
    phase_ = Phase::over;
    game_.notify(gameLog, log("1"));
    Json report = result();
    for (const auto& [name, value] : given_.members()) report.set(name, value);
    game_.notify(showFinish, std::move(report));
}

// --- The player's wishes

void Match::leave() {
    if (!leavable() || phase_ == Phase::over) return;
    if (mode_.id != devour) return game_.notify(leaveAsked, "");
    phase_ = Phase::over;
    game_.notify(gameLog, log("2"));
    game_.notify(devour_exitRoot, {{"isTimeOver", 0}});
}

// It ends like any other, unless there is nothing yet to show.
void Match::leaving(const std::string& word) {
    if (!leavable() || phase_ == Phase::over) return;
    leaveAsked_ = word == "ask";
    if (word != "go") return;
    if (player().length > firstLength_ || player().kills > 0) return report();
    if (filming_) film();
    phase_ = Phase::over;
    game_.notify(gameLog, log("2"));
    game_.notify(gotoHall, "");
}

// The game asks once more, and does not tell the answer: the match waits for the next touch. There is none below the
// screen that ends the guide.
void Match::skipGuide() {
    if (!skippable()) return;
    skipAsked_ = true;
    game_.notify(devour_skip, "");
}

void Match::touched() { skipAsked_ = false; }

bool Match::filmable() const {
    return start_["lupingOpen"].flag() && !guide_ && (mode_.id == endless || mode_.id == survival);
}

void Match::film() {
    if (filming_) {
        filming_ = filmAsked_ = false;
        game_.notify(stopLuping, "");
    } else if (filmable() && !std::exchange(filmAsked_, true)) {
        game_.notify(startLuping, "");
    }
}

void Match::filmBegins() { filming_ = filmed_ = true; }

// --- A play script's word

void Match::die(const std::string& killer) {
    Snake& me = own();
    if (!me.alive) return;
    me.deathless = false;
    me.armour = 0;
    if (killer.empty()) return world_->kill(me);
    for (Snake& other : world_->snakes()) {
        if (!other.alive || other.id == player_) continue;
        other.name = killer;
        return world_->kill(me, other.id);
    }
}

void Match::end(const Json& fields) {
    given_ = fields;
    finish();
}

void Match::taskDone() {
    if (guide_) guide_->taskDone();
    if (devourGuide_) playedTicks_ = kDevourGuideTicks;
}

void Match::playItself(bool on) {
    autopilot_ = on ? std::make_unique<Mind>(Temper::greedy, chance_.next()) : nullptr;
    own().deathless = on;
}

// --- Who is ahead

double Match::scoreOf(const Snake& snake) const {
    switch (mode_.score) {
        case Score::kills:
            return snake.kills;
        case Score::share:
            return challenge_ ? challenge_->share(snake) : 0;
        case Score::weight:
            return std::floor(std::pow(snake.length, 3) / kGrams);
        default:
            return std::floor(snake.length);
    }
}

std::string Match::scoreText(const Snake& snake) const {
    const double score = scoreOf(snake);
    if (mode_.score == Score::share) return std::to_string(int(score)) + "%";
    if (mode_.score != Score::weight) return std::to_string(int64_t(score));
    constexpr std::pair<double, const char*> kUnits[] = {{1e9, "千吨"}, {1e6, "吨"}, {1e3, "千克"}, {1, "克"}};
    for (const auto& [grams, word] : kUnits) {
        if (score < grams && grams > 1) continue;
        char number[32];
        const double value = score / grams;  // three figures
        std::snprintf(number, sizeof number, "%.*f", grams == 1 || value >= 100 ? 0 : value >= 10 ? 1 : 2, value);
        return std::string(number) + word;
    }
    return "";
}

std::vector<const Snake*> Match::ranking() const {
    std::vector<const Snake*> all;
    for (const Snake& snake : world_->snakes()) {
        if (snake.id != kNobody && (snake.alive || snake.id == player_ || mode_.contest) &&
            (!challenge_ || challenge_->plays(snake)))
            all.push_back(&snake);
    }
    std::stable_sort(all.begin(), all.end(), [&](const Snake* a, const Snake* b) {
        const double scoreA = scoreOf(*a), scoreB = scoreOf(*b);
        return scoreA != scoreB ? scoreA > scoreB : a->length > b->length;
    });
    return all;
}

int Match::rank() const {
    const auto all = ranking();
    return int(std::find(all.begin(), all.end(), &player()) - all.begin()) + 1;
}

const std::string& Match::shortName(const Snake& snake) {
    constexpr int kWidth = 10;
    std::string& name = shortNames_[snake.name];
    if (name.empty()) name = game_.askText(fmtByteStr, Json{{"str", snake.name}, {"byteCount", kWidth}}.dump());
    return name;
}

const Json& Match::seatOf(int snake) const {
    static const Json nothing;
    const auto known = room_.find(snake);
    return known == room_.end() ? nothing : known->second;
}

std::string Match::nameOf(int snake) const {
    return snake == kNobody ? std::string() : world_->snakes()[size_t(snake)].name;
}
}  // namespace arena
