#include "native/arena/Match.h"

#include <utility>

#include "engine/base/Clock.h"
#include "engine/io/Files.h"
#include "native/arena/Guide.h"
#include "native/arena/Texts.h"

namespace arena {
namespace {
constexpr double kWhole = 10000;
constexpr int kDevourGuideTicks = 40 * kTicksPerSecond;
constexpr int kGuideBackTicks = kTicksPerSecond;
}  // namespace

Match::Match(const Mode& mode, const Json& start, const Cast& cast, Game game, uint64_t seed)
    : mode_(mode),
      start_(start),
      game_(std::move(game)),
      alone_(std::make_unique<Field>(mode, start, cast, std::vector{Player(start)}, seed)),
      player_(self().snake),
      devourGuide_(mode.id == devour && start["needGuide"].flag()),
      firstLength_(own().length),
      began_(Clock::seconds()) {
    revivals_ = int(start["fuhuoTimes"].integer());
    if (mode.revival == Revival::counted && game_.askNumber(checkVipState) != 0) moreRevivals();
    if (mode.contest) {
        phase_ = Phase::contest;
        game_.notify(DbpRank, "");
    }
    if (mode.id == endless && start["newPlayer"].flag()) {
        guide_ = std::make_unique<Guide>(*this);
        guide_->begin();
    }
}

Match::~Match() = default;

// --- Time

bool Match::paused() const {
    return phase_ == Phase::contest || phase_ == Phase::over || skipAsked_ || leaveAsked_ ||
           (guide_ && guide_->paused());
}

void Match::tick() {
    news.clear();
    if (paused()) return;
    // Whoever plays alone plays no time while the game decides about a revival. A room's clock stops for nobody.
    alone_->think(phase_ == Phase::playing || mode_.revival == Revival::told);
    if (guide_) guide_->tick();
    alone_->move();
    for (const Field::News& one : field().news) {
        if (one.snake == kNobody || one.snake == player_) news.push_back(one.words);
    }
    if (streak_ > 0 && --streakTicks_ == 0) endStreak();
    for (const Death& death : std::vector(world().deaths)) {
        if (death.killer == player_) killed(death);
        if (death.snake == player_) died(death);
    }
    if (devourGuide_ && alone_->playedTicks >= kDevourGuideTicks) {
        phase_ = Phase::over;
        game_.notify(showHdGuideFinish, "");
    } else if (backTicks_ > 0 && --backTicks_ == 0) {
        comeBack(1);
    } else if (decided()) {
        report();
    }
}

void Match::steer(std::optional<double> heading, bool boost) {
    if (self().mind) return;
    if (heading) own().wanted = *heading;
    own().wantsBoost = boost;
}

bool Match::decided() const { return !guide_ && field().decided(); }

// --- Kills and deaths

void Match::killed(const Death& death) {
    ++streak_;
    streakTicks_ = mode_.streakSeconds * kTicksPerSecond;
    game_.notify(VibratorOneShot, "30");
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

void Match::comeBack(double kept) {
    alone_->comeBack(self(), kept);
    phase_ = Phase::playing;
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
    while (!field().won() && played() < seconds && secondsLeft() > 1) alone_->think(), alone_->move();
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
        Bonus& bonus = own().bonus = self().bonus;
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
    World& world = alone_->world();
    if (killer.empty()) return world.kill(me);
    for (Snake& other : world.snakes()) {
        if (!other.alive || other.id == player_) continue;
        other.name = killer;
        return world.kill(me, other.id);
    }
}

void Match::end(const Json& fields) {
    given_ = fields;
    finish();
}

void Match::taskDone() {
    if (guide_) guide_->taskDone();
    if (devourGuide_) alone_->playedTicks = kDevourGuideTicks;
}

void Match::playItself(bool on) {
    if (on) alone_->leadItself(self(), Temper::greedy);
    else self().mind.reset();
    own().deathless = on;
}

// --- Who is ahead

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

std::string Match::nameOf(int snake) const {
    return snake == kNobody ? std::string() : world().snakes()[size_t(snake)].name;
}
}  // namespace arena
