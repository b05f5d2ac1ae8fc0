#include "native/arena/Match.h"

#include <utility>

#include "engine/base/Clock.h"
#include "engine/io/Files.h"
#include "native/arena/Guide.h"
#include "native/arena/Texts.h"

namespace arena {
namespace {
constexpr double kPerTenThousand = 10000;
constexpr int kDevourGuideTicks = 40 * kTicksPerSecond;
constexpr int kGuideBackTicks = kTicksPerSecond;
constexpr double kGuideKept = 0.8;  // of the weight, after a fall in the first black-hole match

// Where revivals have no end, the later ones cost length: the longest is who plays best, not who is revived most.
constexpr int kWholeRevivals = 3, kKeptLater = 80;  // percent

constexpr int kShowDeathTicks = kTicksPerSecond * 7 / 10;  // to see who it was, before the game offers a revival

// The last moment of a match that is decided
constexpr int kEndingTicks = kTicksPerSecond * 8 / 5;
constexpr int kStillSteeringTicks = kTicksPerSecond / 2;                  // a tap in it: it was meant for the match
constexpr Bonus kSlow{.reach = -100, .speedPercent = -70, .growth = -1};  // nobody eats, either
constexpr double kSlowPace = 0.3;

// In a room
constexpr int kLongPast = 2 * kTicksPerSecond;  // what is played after so long a time is told to nobody
constexpr int kMostAtOnce = 1500;               // ticks, while it catches up
constexpr int kRevivalTimeoutTicks = 2 * kTicksPerSecond;
constexpr int kSilenceNoticeTicks = kTicksPerSecond,
              kSilenceRepeatTicks = 3 * kTicksPerSecond;    // that the server is silent
constexpr int kConnectionGoneTicks = 30 * kTicksPerSecond;  // ... for too long to only wait
constexpr const char* kSilent = "网络不太给力，正在赶上对局";
}  // namespace

Match::Match(const Mode& mode, const Json& start, const Roster& cast, Game game, uint64_t seed)
    : Match(mode, start, std::move(game), std::make_unique<Field>(mode, start, cast, std::vector{Player(start)}, seed),
            nullptr, Clock::seconds()) {}

Match::Match(const Mode& mode, const Json& start, Game game, std::unique_ptr<Feed> feed, int64_t began)
    : Match(mode, start, std::move(game), nullptr, std::move(feed), began) {
    feed_->lookAhead(shownWorld_.emplace(field().world()));
    feed_->join();
}

Match::Match(const Mode& mode, const Json& start, Game game, std::unique_ptr<Field> alone, std::unique_ptr<Feed> feed,
             int64_t began)
    : mode_(mode),
      startParams_(start),
      game_(std::move(game)),
      localField_(std::move(alone)),
      feed_(std::move(feed)),
      player_(self().snake),
      devourGuide_(mode.id == devour && start["needGuide"].flag()),
      firstLength_(player().length),
      began_(began) {
    revivalsLeft_ = int(start["fuhuoTimes"].integer());
    if (mode.revival == Revival::limited && game_.askNumber(checkVipState) != 0) addRevivals();
    if (mode.isRoomMode) {
        phase_ = Phase::dressContest;
        game_.notify(DbpRank, "");
    }
    if (mode.id == endless && start["newPlayer"].flag()) {
        guide_ = std::make_unique<Guide>(*this);
        guide_->begin();
    }
}

Match::~Match() = default;

// --- Time

bool Match::isBlockedByDialog() const {
    return phase_ == Phase::dressContest || phase_ == Phase::finished || skipAsked_ || leaveAsked_ ||
           (guide_ && guide_->paused());
}

void Match::tick() {
    news.clear();
    if (phase_ == Phase::ending) return playEnding();
    if (feed_) return followServer();
    if (paused()) return;
    // No time is played while the game decides about a revival, but for a room that the computer fills.
    localField_->think(phase_ == Phase::playing || mode_.revival == Revival::withBonus);
    if (guide_) guide_->tick();
    localField_->move();
    handleFieldEvents();
    if (isShowingDeath() && --offerTicks_ == 0) sendOffer();
    for (const Death& death : std::vector(world().deaths)) {
        if (death.snake == player_) onPlayerDeath(death);
    }
    if (devourGuide_ && localField_->playedTicks >= kDevourGuideTicks) {
        phase_ = Phase::finished;
        game_.notify(showHdGuideFinish, "");
    } else if (reviveTicks_ > 0 && --reviveTicks_ == 0) {
        revivePlayer(power(kGuideKept, 1.0 / 3));  // a weight is the length's cube
    } else if (decided()) {
        report(true);
    }
}

// What a tick of the field has brought for the player.
void Match::handleFieldEvents() {
    for (const Field::News& one : field().news) {
        if (one.snake == kNobody || one.snake == player_) news.push_back(one.words);
    }
    if (streak_ > 0 && --streakTicks_ == 0) endStreak();
    for (const Death& death : field().world().deaths) {
        if (death.killer == player_) onPlayerKill(death);
    }
}

// A room's match, as far as the server has come. The view hears of all that happened since the last picture, unless it is
// long past.
void Match::followServer() {
    if (phase_ == Phase::finished) return;
    const bool past = feed_->pendingTicks() > kLongPast;
    std::vector<Bite> bites;
    std::vector<Death> deaths;
    std::vector<int> spared;
    auto add = [](auto& all, const auto& more) { all.insert(all.end(), more.begin(), more.end()); };
    for (int ticks = 0; ticks < kMostAtOnce && !field().decided() && feed_->playTick(); ++ticks) {
        const World& world = field().world();
        for (const Death& death : world.deaths) {
            if (death.snake == player_) lastDeath_ = death;
        }
        if (past) continue;
        handleFieldEvents();
        add(bites, world.bites), add(deaths, world.deaths), add(spared, world.spared);
    }
    if (feed_->mismatchCount() > std::exchange(mismatchCount_, feed_->mismatchCount()))
        game_.notify(postErrorLog, "match " + startParams_["roomId"].text() + " differs from the server's");
    if (const int silence = feed_->silentMatchTicks(); silence % kSilenceRepeatTicks == kSilenceNoticeTicks) {
        game_.notify(showTip, kSilent);
        game_.notify(silent, silence * 1000 / kTicksPerSecond);
    }
    const int lonely = feed_->silentTicks(), before = std::exchange(silentTicks_, lonely);
    if (lonely >= kConnectionGoneTicks && lonely % kConnectionGoneTicks == 0) game_.notify(connectionGone, "1");
    else if (lonely < before && before >= kConnectionGoneTicks) game_.notify(connectionGone, "");
    if (field().decided() || feed_->finished()) {
        *shownWorld_ = field().world();
        report(field().decided() && !past);
        shownWorld_->bites = std::move(bites), shownWorld_->deaths = std::move(deaths),
        shownWorld_->spared = std::move(spared);
        return;
    }
    // After it was begun anew, the old picture stays until the match has come as far again.
    if (feed_->pendingTicks() > kLongPast || field().world().ticks() + kLongPast < shownWorld_->ticks()) return;
    feed_->lookAhead(*shownWorld_);
    shownWorld_->bites = std::move(bites), shownWorld_->deaths = std::move(deaths),
    shownWorld_->spared = std::move(spared);

    const bool lies = !field().snakeOf(self()).alive;
    if (phase_ == Phase::playing && lies) onPlayerDeath(lastDeath_);
    else if (phase_ == Phase::revivalOffered && !lies && (offerAnswered_ || mode_.id == team)) withdrawOffer();
    else if (revivalTimeoutTicks_ > 0 && --revivalTimeoutTicks_ == 0 && lies)
        offerRevival(lastDeath_);  // its message was lost
}

void Match::steer(std::optional<double> heading, bool boost) {
    if (phase_ == Phase::ending) return;
    if (!feed_) {
        if (heading || boost || self().autopilot) pausedUntilSteered_ = false;
        if (self().autopilot) return;
        if (heading) ownSnake().targetHeading = *heading;
        ownSnake().wantsBoost = boost;
        return;
    }
    if (phase_ == Phase::dressContest) return feed_->steer({}, false);
    if (autopilot_ && player().alive) {  // with the player's own means
        Snake me = player();
        autopilot_->steer(world(), me);
        heading = me.targetHeading, boost = me.wantsBoost;
    }
    feed_->steer(heading, boost);
}

void Match::receiveTicks(const Json& ticks) {
    if (feed_) feed_->receiveTicks(ticks);
}
void Match::rejoin() {
    if (feed_ && phase_ < Phase::ending) feed_->join();
}

void Match::onRejoinRefused() {
    if (feed_) feed_->onRejoinRefused();
}

bool Match::decided() const { return !guide_ && field().decided(); }

// --- Kills and deaths

void Match::onPlayerKill(const Death& death) {
    ++streak_;
    streakTicks_ = mode_.streakSeconds * kTicksPerSecond;
    game_.notify(VibratorOneShot, "30");
    if (mode_.id != melee) return;
    const Json& ids = startParams_["aiIds"];
    const int place = death.snake - player_ - 1;
    game_.notify(dldKillLog, {{"difficulty", startParams_["difficulty"]},
                              {"roomId", startParams_["roomId"]},
                              {"aiId", ids.size() ? ids[place % int(ids.size())] : Json(death.snake)}});
}

void Match::endStreak() {
    if (streak_ > 0) ++streaks_[size_t(std::min(streak_, int(streaks_.size())) - 1)];
    streak_ = 0;
}

void Match::onPlayerDeath(const Death& death) {
    endStreak();
    game_.notify(VibratorOneShot, "80");
    if (guide_) return guide_->playerDied(death);
    if (devourGuide_) {
        reviveTicks_ = kGuideBackTicks;
        return;
    }
    bestPastLength_ = std::max(bestPastLength_, death.length);
    offerAnswered_ = false;
    if (!isEnding()) offerRevival(death);
}

void Match::offerRevival(const Death& death) {
    phase_ = Phase::revivalOffered;
    revivalOffer_ = revivalOffer(death).set("fell", Clock::seconds());
    // Where time goes on meanwhile, the player is not kept from coming back.
    offerTicks_ = mode_.revival == Revival::withBonus ? 0 : kShowDeathTicks;
    if (!isShowingDeath()) sendOffer();
}

void Match::sendOffer() { game_.notify(showFuHuo, std::exchange(revivalOffer_, {})); }

// The snake is back, and nothing is left to be decided.
void Match::withdrawOffer() {
    phase_ = Phase::playing;
    game_.notify(showFuHuo, "");
}

void Match::revivePlayer(double kept) {
    localField_->revive(localField_->players().front(), kept);
    phase_ = Phase::playing;
}

// --- The game's word

void Match::endDressContest() {
    if (phase_ != Phase::dressContest) return;
    phase_ = Phase::playing;
}

// The dress contest will not report its end any more.
void Match::reload() {
    endDressContest();
    if (localField_ && phase_ == Phase::playing && player().alive)
        ownSnake().safeTicks = int(kSafeAfterRevival * kTicksPerSecond);
}

void Match::setBonus(const Json& revival) {
    if (feed_) {  // the server gives it
        revivalTimeoutTicks_ = kRevivalTimeoutTicks;
        offerAnswered_ = true;
        return;
    }
    const Json& totals = revival["fuhuoAttr"];
    if (totals.size() > 0) {
        Bonus& bonus = ownSnake().bonus = self().bonus;
        bonus.reach += totals[0].number();
        bonus.absorb += totals[1].number() / kPerTenThousand;
        bonus.speedPercent += totals[2].number();
    }
    if (mode_.revival != Revival::withBonus || phase_ != Phase::revivalOffered) return;
    constexpr int kFree = 6;
    constexpr const char* kShares = "tables/hd_modelChange.json";
    const Json shares = Files::exists(kShares) ? Files::readJson(kShares) : Json();
    revivePlayer(double(field().keptPerMille(shares, player(), revival["fuhuoType"] == kFree)) / Order::kWholeLength);
}

void Match::addRevivals() { revivalsLeft_ += int(startParams_["vipAddFuhuoTimes"].integer()); }

void Match::revive() {
    if (guide_) return guide_->revive();
    if (phase_ != Phase::revivalOffered || mode_.revival == Revival::withBonus) return;
    --revivalsLeft_;
    revivePlayer(keptPercent() / 100.0);
    ++revivalsUsed_;
}

int Match::keptPercent() const {
    return mode_.revival == Revival::unlimited && revivalsUsed_ >= kWholeRevivals ? kKeptLater : 100;
}

void Match::finish() {
    if (skipEnding()) return;
    if (phase_ != Phase::finished && !feed_ && !guide_ && !devourGuide_) report();
}

void Match::guideStep(const std::string& word) {
    if (guide_) guide_->handleCommand(word);
}

// What the match comes to is fixed here. Where its end is `seen`, the results come a moment later, unless an offer or a
// question lies over it, or the mode has shown it already.
void Match::report(bool seen) {
    endStreak();
    if (filming_) toggleFilming();
    game_.notify(gameLog, logRecord("1"));
    results_ = result();
    if (!seen || phase_ != Phase::playing || leaveAsked_ || isEnding()) return sendResults();
    startClosing();
}

void Match::sendResults() {
    phase_ = Phase::finished;
    for (const auto& [name, value] : resultOverrides_.members()) results_.set(name, value);
    game_.notify(showFinish, std::move(results_));
}

// The field stands still. What is shown is a copy in which all slow down, and nobody eats, grows or dies.
void Match::startClosing() {
    phase_ = Phase::ending;
    if (!shownWorld_) shownWorld_ = field().world();
    if (feed_) feed_->lookAhead(*shownWorld_);  // as far as before
    shownWorld_->hole.pull *= kSlowPace;
    auto last = field().world().snakes().begin();
    for (Snake& snake : shownWorld_->snakes()) {
        snake.length = (last++)->length;  // as in the results: a look ahead eats more
        snake.bonus = kSlow;
        snake.targetHeading = snake.heading;
        snake.wantsBoost = false;
        snake.deathless = true;
    }
}

void Match::playEnding() {
    if (++endingTicks_ == kEndingTicks) return sendResults();
    shownWorld_->bites.clear(), shownWorld_->deaths.clear(), shownWorld_->spared.clear();
    shownWorld_->tickWithoutDeaths();
}

bool Match::skipEnding() {
    if (phase_ == Phase::finished || !isEnding()) return false;
    phase_ == Phase::ending ? sendResults() : report();
    return true;
}

double Match::effectSpeed() const { return phase_ == Phase::ending ? kSlowPace : 1; }

double Match::endingProgress() const { return phase_ == Phase::finished ? 1 : double(endingTicks_) / kEndingTicks; }

bool Match::isBehind() const { return challenge() && challenge()->race && challenge()->race->place(player().team) > 1; }

// --- The player's wishes

void Match::leave() {
    if (skipEnding() || !canLeave() || phase_ == Phase::finished) return;
    game_.notify(leaveAsked, "");
}

// A match played alone ends like any other, unless there is nothing yet to show.
void Match::onLeaveDialog(const std::string& word) {
    if (skipEnding() || !canLeave() || phase_ == Phase::finished) return;
    pausedUntilSteered_ = localField_ && leaveAsked_ && word == "stay" && phase_ == Phase::playing;
    leaveAsked_ = word == "ask";
    if (word != "go" && word != "close") return;
    if (mode_.id == devour) {
        phase_ = Phase::finished;
        game_.notify(gameLog, logRecord("2"));
        return game_.notify(devour_exitRoot, {{"isTimeOver", 0}});
    }
    if (bestPastLength_ > 0 || player().length > firstLength_ || player().kills > 0) return report();
    if (word == "close") return;
    if (filming_) toggleFilming();
    phase_ = Phase::finished;
    game_.notify(gameLog, logRecord("2"));
    game_.notify(gotoHall, "");
}

// The game asks once more, and does not tell the answer: the match waits until its question has gone. The screen that ends
// the guide lies over the match by then.
void Match::skipGuide() {
    if (!canSkipGuide()) return;
    skipAsked_ = true;
    game_.notify(devour_skip, "");
}

void Match::onPlayerTouch() {
    skipAsked_ = pausedUntilSteered_ = false;
    offerTicks_ = std::min(offerTicks_, 1);
    if (phase_ == Phase::ending && endingTicks_ >= kStillSteeringTicks) sendResults();
}

bool Match::canFilm() const {
    return startParams_["lupingOpen"].flag() && !guide_ && (mode_.id == endless || mode_.id == survival);
}

void Match::toggleFilming() {
    if (filming_) {
        filming_ = filmAsked_ = false;
        game_.notify(stopLuping, "");
    } else if (canFilm() && !std::exchange(filmAsked_, true)) {
        game_.notify(startLuping, "");
    }
}

void Match::onFilmingStarted() { filming_ = filmed_ = true; }

// --- A play script's word

void Match::die(const std::string& killer) {
    if (!localField_) return;
    Snake& me = ownSnake();
    if (!me.alive) return;
    me.deathless = false;
    me.armour = 0;
    World& world = localField_->world();
    if (killer.empty()) return world.kill(me);
    for (Snake& other : world.snakes()) {
        if (!other.alive || other.id == player_) continue;
        other.name = killer;
        return world.kill(me, other.id);
    }
}

void Match::finishWith(const Json& fields) {
    resultOverrides_ = fields;
    finish();
}

void Match::completeTask() {
    if (guide_) guide_->completeTask();
    if (localField_ && devourGuide_) localField_->playedTicks = kDevourGuideTicks;
}

void Match::setAutopilot(bool on) {
    if (feed_) {
        autopilot_ = on ? std::optional<SnakeAi>(std::in_place, Temper::greedy, 1) : std::nullopt;
        return;
    }
    if (on) localField_->steerByComputer(localField_->players().front(), Temper::greedy);
    else localField_->players().front().autopilot.reset();
    ownSnake().deathless = on;
}

// The one that everybody begins with is a secret.
int Match::helmets() const {
    return mode_.id == survival ? std::max(0, player().armour - int(self().hasFirstHelmet)) : 0;
}

// --- Who is ahead

std::string Match::scoreText(const Snake& snake) const {
    const double score = scoreOf(snake);
    if (mode_.score == Score::percent) return std::to_string(int(score)) + "%";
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
    constexpr int kWidth = 12;  // six letters, as wide as a name may be
    std::string& name = shortNames_[snake.name];
    if (name.empty()) name = game_.askText(fmtByteStr, Json{{"str", snake.name}, {"byteCount", kWidth}}.dump());
    return name;
}

std::string Match::nameOf(int snake) const {
    return snake == kNobody ? std::string() : world().snakes()[size_t(snake)].name;
}
}  // namespace arena
