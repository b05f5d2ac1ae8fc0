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
constexpr int kGuideRevivalTicks = kTicksPerSecond;
constexpr double kGuideKeptWeight = 0.8;  // the share that a death in the black hole's guide leaves

// Later revivals cost length. Otherwise, the player who is revived most would have the longest snake.
constexpr int kLosslessRevivals = 3, kKeptPercent = 80;

constexpr int kShowDeathTicks = kTicksPerSecond * 7 / 10;  // time to see the killer, before the game offers a revival

// The ending: the moment between the decision and the results
constexpr int kEndingTicks = kTicksPerSecond * 8 / 5;
constexpr int kStillSteeringTicks = kTicksPerSecond / 2;  // earlier taps were still meant for steering
constexpr Bonus kEndingBonus{.reach = -100, .speedPercent = -70, .growth = -1};
constexpr double kEndingSpeed = 0.3;  // of effects and of the black hole's pull

// In a room
constexpr int kMaxShownLag = 2 * kTicksPerSecond;  // a match that is further behind catches up without showing anything
constexpr int kMaxTicksPerFrame = 1500;
constexpr int kRevivalTimeoutTicks = 2 * kTicksPerSecond;
// After this silence of the server, a notice is shown, and then repeated.
constexpr int kSilenceNoticeTicks = kTicksPerSecond, kSilenceRepeatTicks = 3 * kTicksPerSecond;
constexpr int kConnectionGoneTicks = 30 * kTicksPerSecond;  // then the game offers to connect again
constexpr const char* kCatchingUpText = "网络不太给力，正在赶上对局";

// The events of several ticks of a world.
struct WorldEvents {
    std::vector<Bite> bites;
    std::vector<Death> deaths;
    std::vector<int> spared;

    void addFrom(const World& world) {
        bites.insert(bites.end(), world.bites.begin(), world.bites.end());
        deaths.insert(deaths.end(), world.deaths.begin(), world.deaths.end());
        spared.insert(spared.end(), world.sparedSnakes.begin(), world.sparedSnakes.end());
    }
    void moveTo(World& world) {
        world.bites = std::move(bites);
        world.deaths = std::move(deaths);
        world.sparedSnakes = std::move(spared);
    }
};
}  // namespace

Match::Match(const Mode& mode, const Json& start, const Roster& roster, GameCallbacks game, uint64_t seed)
    : Match(mode, start, std::move(game),
            std::make_unique<Field>(mode, start, roster, std::vector{Player(start)}, seed), nullptr, Clock::seconds()) {
}

Match::Match(const Mode& mode, const Json& start, GameCallbacks game, std::unique_ptr<Feed> feed, int64_t startDate)
    : Match(mode, start, std::move(game), nullptr, std::move(feed), startDate) {
    feed_->lookAhead(shownWorld_.emplace(field().world()));
    feed_->join();
}

Match::Match(const Mode& mode, const Json& start, GameCallbacks game, std::unique_ptr<Field> localField,
             std::unique_ptr<Feed> feed, int64_t startDate)
    : mode_(mode),
      startParams_(start),
      game_(std::move(game)),
      localField_(std::move(localField)),
      feed_(std::move(feed)),
      player_(self().snake),
      devourGuide_(mode.id == devour && start["needGuide"].flag()),
      firstLength_(player().length),
      startDate_(startDate) {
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
    return phase_ == Phase::dressContest || phase_ == Phase::finished || skipDialogOpen_ || leaveAsked_ ||
           (guide_ && guide_->isPaused());
}

void Match::tick() {
    news.clear();
    if (phase_ == Phase::ending) return playEnding();
    if (feed_) return followServer();
    if (isPaused()) return;
    // Played time stops while a revival is offered, except in room modes.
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
        // The weight is proportional to the cube of the length. Even the shortest snake comes back lighter.
        localField_->revive(localField_->players().front(), power(kGuideKeptWeight, 1.0 / 3), 0);
    } else if (decided()) {
        report(true);
    }
}

// Collects the texts and the player's kills from the last tick of the field.
void Match::handleFieldEvents() {
    for (const Field::News& message : field().news) {
        if (message.snake == kNobody || message.snake == player_) news.push_back(message.text);
    }
    if (streak_ > 0 && --streakTicks_ == 0) endStreak();
    for (const Death& death : field().world().deaths) {
        if (death.killer == player_) onPlayerKill(death);
    }
}

// Plays a room's match up to the tick that the server has reached. The view gets all events since the last frame,
// unless the match is far behind.
void Match::followServer() {
    if (phase_ == Phase::finished) return;
    const bool isFarBehind = feed_->pendingTicks() > kMaxShownLag;
    WorldEvents events;
    for (int ticks = 0; ticks < kMaxTicksPerFrame && !field().isDecided() && feed_->playTick(); ++ticks) {
        for (const Death& death : field().world().deaths) {
            if (death.snake == player_) lastDeath_ = death;
        }
        if (isFarBehind) continue;
        handleFieldEvents();
        events.addFrom(field().world());
    }
    reportConnection();
    if (field().isDecided() || feed_->isFinished()) {
        *shownWorld_ = field().world();
        report(field().isDecided() && !isFarBehind);
        events.moveTo(*shownWorld_);
        return;
    }
    // If the feed has restarted the match, the old picture stays until the match has caught up.
    if (feed_->pendingTicks() > kMaxShownLag || field().world().ticks() + kMaxShownLag < shownWorld_->ticks()) return;
    feed_->lookAhead(*shownWorld_);
    events.moveTo(*shownWorld_);

    const bool isDead = !field().snakeOf(self()).alive;
    if (phase_ == Phase::playing && isDead) onPlayerDeath(lastDeath_);
    else if (phase_ == Phase::revivalOffered && !isDead && (offerAnswered_ || mode_.id == team)) withdrawOffer();
    else if (revivalTimeoutTicks_ > 0 && --revivalTimeoutTicks_ == 0 && isDead)
        offerRevival(lastDeath_);  // the server has not revived the snake, so a message was lost
}

// Tells the game if the match differed from the server's, or if the server is silent.
void Match::reportConnection() {
    const bool hasDiffered = feed_->mismatchCount() > mismatchCount_;
    mismatchCount_ = feed_->mismatchCount();
    if (hasDiffered)
        game_.notify(postErrorLog, "match " + startParams_["roomId"].text() + " differs from the server's");

    const int silentMatchTicks = feed_->silentMatchTicks();
    if (silentMatchTicks % kSilenceRepeatTicks == kSilenceNoticeTicks) {
        game_.notify(showTip, kCatchingUpText);
        game_.notify(silent, silentMatchTicks * 1000 / kTicksPerSecond);
    }

    const int before = silentTicks_;
    silentTicks_ = feed_->silentTicks();
    const bool isGone = silentTicks_ >= kConnectionGoneTicks;
    if (isGone && silentTicks_ % kConnectionGoneTicks == 0) game_.notify(connectionGone, "1");
    else if (silentTicks_ < before && before >= kConnectionGoneTicks) game_.notify(connectionGone, "");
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
    if (autopilot_ && player().alive) {  // steers as a player would
        Snake me = player();
        autopilot_->steer(world(), me);
        heading = me.targetHeading;
        boost = me.wantsBoost;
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

bool Match::decided() const { return !guide_ && field().isDecided(); }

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
        reviveTicks_ = kGuideRevivalTicks;
        return;
    }
    bestPastLength_ = std::max(bestPastLength_, death.length);
    offerAnswered_ = false;
    if (!isEnding()) offerRevival(death);
}

void Match::offerRevival(const Death& death) {
    phase_ = Phase::revivalOffered;
    revivalOffer_ = revivalOffer(death).set("fell", Clock::seconds());
    // In room modes, the match continues while the snake is dead, so the offer is sent at once.
    offerTicks_ = mode_.revival == Revival::withBonus ? 0 : kShowDeathTicks;
    if (!isShowingDeath()) sendOffer();
}

void Match::sendOffer() { game_.notify(showFuHuo, std::exchange(revivalOffer_, {})); }

// The snake is alive again, so the game closes the offer.
void Match::withdrawOffer() {
    phase_ = Phase::playing;
    game_.notify(showFuHuo, "");
}

void Match::revivePlayer(double keptShare) {
    localField_->revive(localField_->players().front(), keptShare);
    phase_ = Phase::playing;
}

// --- Commands of the game

void Match::endDressContest() {
    if (phase_ != Phase::dressContest) return;
    phase_ = Phase::playing;
}

// Called after the connection was lost. By then, the dress contest can't report its end any more.
void Match::reload() {
    endDressContest();
    if (localField_ && phase_ == Phase::playing && player().alive)
        ownSnake().safeTicks = int(kSafeSecondsAfterRevival * kTicksPerSecond);
}

void Match::setBonus(const Json& revival) {
    if (feed_) {  // the server revives the snake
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
    return mode_.revival == Revival::unlimited && revivalsUsed_ >= kLosslessRevivals ? kKeptPercent : 100;
}

void Match::finish() {
    if (skipEnding()) return;
    if (phase_ != Phase::finished && !feed_ && !guide_ && !devourGuide_) report();
}

void Match::guideStep(const std::string& command) {
    if (guide_) guide_->handleCommand(command);
}

// Fixes the result and sends it. With `showEnding`, the player first sees the ending, unless a dialog covers it or the
// mode has shown its own.
void Match::report(bool showEnding) {
    endStreak();
    if (filming_) toggleFilming();
    game_.notify(gameLog, logRecord("1"));
    results_ = result();
    if (!showEnding || phase_ != Phase::playing || leaveAsked_ || isEnding()) return sendResults();
    startEnding();
}

void Match::sendResults() {
    phase_ = Phase::finished;
    for (const auto& [name, value] : resultOverrides_.members()) results_.set(name, value);
    game_.notify(showFinish, std::move(results_));
}

// The field stops. A copy is shown instead, in which all snakes slow down and none eats, grows or dies.
void Match::startEnding() {
    phase_ = Phase::ending;
    if (!shownWorld_) shownWorld_ = field().world();
    if (feed_) feed_->lookAhead(*shownWorld_);  // as far ahead as in the last frame
    shownWorld_->hole.pull *= kEndingSpeed;
    auto result = field().world().snakes().begin();
    for (Snake& snake : shownWorld_->snakes()) {
        snake.length = (result++)->length;  // the copy has eaten ahead, but the result counts the field's length
        snake.bonus = kEndingBonus;
        snake.targetHeading = snake.heading;
        snake.wantsBoost = false;
        snake.deathless = true;
    }
}

void Match::playEnding() {
    if (++endingTicks_ == kEndingTicks) return sendResults();
    shownWorld_->bites.clear();
    shownWorld_->deaths.clear();
    shownWorld_->sparedSnakes.clear();
    shownWorld_->tickWithoutDeaths();
}

bool Match::skipEnding() {
    if (phase_ == Phase::finished || !isEnding()) return false;
    if (phase_ == Phase::ending) sendResults();
    else report();
    return true;
}

double Match::secondsLeft() const {
    if (!devourGuide_) return field().secondsLeft();
    return std::max(0.0, double(kDevourGuideTicks) / kTicksPerSecond - playedSeconds());
}

double Match::effectSpeed() const { return phase_ == Phase::ending ? kEndingSpeed : 1; }

double Match::endingProgress() const { return phase_ == Phase::finished ? 1 : double(endingTicks_) / kEndingTicks; }

bool Match::isBehind() const { return challenge() && challenge()->race && challenge()->race->place(player().team) > 1; }

// --- The player's input

void Match::leave() {
    if (skipEnding() || !canLeave() || phase_ == Phase::finished) return;
    game_.notify(leaveAsked, "");
}

// If the player has gained anything, leaving leads to the results, except in the black hole.
void Match::onLeaveDialog(const std::string& event) {
    if (skipEnding() || !canLeave() || phase_ == Phase::finished) return;
    pausedUntilSteered_ = localField_ && leaveAsked_ && event == "stay" && phase_ == Phase::playing;
    leaveAsked_ = event == "ask";
    if (event != "go" && event != "close") return;
    if (mode_.id == devour) {
        phase_ = Phase::finished;
        game_.notify(gameLog, logRecord("2"));
        return game_.notify(devour_exitRoot, {{"isTimeOver", 0}});
    }
    if (bestPastLength_ > 0 || player().length > firstLength_ || player().kills > 0) return report();
    if (event == "close") return;
    if (filming_) toggleFilming();
    phase_ = Phase::finished;
    game_.notify(gameLog, logRecord("2"));
    game_.notify(gotoHall, "");
}

// The game asks the player whether to skip the guide, but doesn't report the answer. So the match waits until nothing
// covers it (`ArenaView::tick`). If the player skips the guide, the guide's last screen covers it.
void Match::skipGuide() {
    if (!canSkipGuide()) return;
    skipDialogOpen_ = true;
    game_.notify(devour_skip, "");
}

void Match::onPlayerTouch() {
    skipDialogOpen_ = pausedUntilSteered_ = false;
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
    } else if (canFilm() && !filmAsked_) {
        filmAsked_ = true;
        game_.notify(startLuping, "");
    }
}

void Match::onFilmingStarted() { filming_ = filmed_ = true; }

// --- Play scripts and tests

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

int Match::helmets() const {
    return mode_.id == survival ? std::max(0, player().armour - int(self().hasFirstHelmet)) : 0;
}

// --- Scores and names

std::string Match::scoreText(const Snake& snake) const {
    const double score = scoreOf(snake);
    if (mode_.score == Score::percent) return std::to_string(int(score)) + "%";
    if (mode_.score != Score::weight) return std::to_string(int64_t(score));
    constexpr std::pair<double, const char*> kUnits[] = {{1e9, "千吨"}, {1e6, "吨"}, {1e3, "千克"}, {1, "克"}};
    for (const auto& [grams, word] : kUnits) {
        if (score < grams && grams > 1) continue;
        char number[32];
        const double value = score / grams;
        int decimals = 2;  // three digits in all
        if (grams == 1 || value >= 100) decimals = 0;
        else if (value >= 10) decimals = 1;
        std::snprintf(number, sizeof number, "%.*f", decimals, value);
        return std::string(number) + word;
    }
    return "";
}

int Match::rank() const {
    const auto ranked = ranking();
    return int(std::find(ranked.begin(), ranked.end(), &player()) - ranked.begin()) + 1;
}

const std::string& Match::shortName(const Snake& snake) {
    constexpr int kWidth = 12;  // the name's width in the ranking: six Chinese characters
    std::string& name = shortNames_[snake.name];
    if (name.empty()) name = game_.askText(fmtByteStr, Json{{"str", snake.name}, {"byteCount", kWidth}}.dump());
    return name;
}

std::string Match::nameOf(int snake) const {
    return snake == kNobody ? std::string() : world().snakes()[size_t(snake)].name;
}
}  // namespace arena
