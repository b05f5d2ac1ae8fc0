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
constexpr double kGuideKept = 0.8;  // of the weight, after a fall in the first black-hole match

// Where revivals have no end, the later ones cost length: the longest is who plays best, not who is revived most.
constexpr int kWholeRevivals = 3, kKeptLater = 80;  // percent

constexpr int kFallTicks = kTicksPerSecond * 7 / 10;  // to see who it was, before the game offers a revival

// The last moment of a match that is decided
constexpr int kClosingTicks = kTicksPerSecond * 8 / 5;
constexpr int kStillSteers = kTicksPerSecond / 2;                  // a tap in it: it was meant for the match
constexpr Bonus kSlow{.reach = -100, .speed = -70, .growth = -1};  // nobody eats, either
constexpr double kSlowPace = 0.3;

// In a room
constexpr int kLongPast = 2 * kTicksPerSecond;  // what is played after so long a time is told to nobody
constexpr int kMostAtOnce = 1500;               // ticks, while it catches up
constexpr int kRevivalTakes = 2 * kTicksPerSecond;
constexpr int kToldAfter = kTicksPerSecond, kToldEach = 3 * kTicksPerSecond;  // that the server is silent
constexpr int kGone = 30 * kTicksPerSecond;                                   // ... for too long to only wait
constexpr const char* kSilent = "网络不太给力，正在赶上对局";
}  // namespace

Match::Match(const Mode& mode, const Json& start, const Cast& cast, Game game, uint64_t seed)
    : Match(mode, start, std::move(game), std::make_unique<Field>(mode, start, cast, std::vector{Player(start)}, seed),
            nullptr, Clock::seconds()) {}

Match::Match(const Mode& mode, const Json& start, Game game, std::unique_ptr<Feed> feed, int64_t began)
    : Match(mode, start, std::move(game), nullptr, std::move(feed), began) {
    feed_->lookAhead(shown_.emplace(field().world()));
    feed_->join();
}

Match::Match(const Mode& mode, const Json& start, Game game, std::unique_ptr<Field> alone, std::unique_ptr<Feed> feed,
             int64_t began)
    : mode_(mode),
      start_(start),
      game_(std::move(game)),
      alone_(std::move(alone)),
      feed_(std::move(feed)),
      player_(self().snake),
      devourGuide_(mode.id == devour && start["needGuide"].flag()),
      firstLength_(player().length),
      began_(began) {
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

bool Match::asks() const {
    return phase_ == Phase::contest || phase_ == Phase::over || skipAsked_ || leaveAsked_ ||
           (guide_ && guide_->paused());
}

void Match::tick() {
    news.clear();
    if (phase_ == Phase::closing) return glideOn();
    if (feed_) return follow();
    if (paused()) return;
    // No time is played while the game decides about a revival, but for a room that the computer fills.
    alone_->think(phase_ == Phase::playing || mode_.revival == Revival::told);
    if (guide_) guide_->tick();
    alone_->move();
    hear();
    if (falls() && --offerTicks_ == 0) tellOffer();
    for (const Death& death : std::vector(world().deaths)) {
        if (death.snake == player_) died(death);
    }
    if (devourGuide_ && alone_->playedTicks >= kDevourGuideTicks) {
        phase_ = Phase::over;
        game_.notify(showHdGuideFinish, "");
    } else if (backTicks_ > 0 && --backTicks_ == 0) {
        comeBack(power(kGuideKept, 1.0 / 3));  // a weight is the length's cube
    } else if (decided()) {
        report(true);
    }
}

// What a tick of the field has brought for the player.
void Match::hear() {
    for (const Field::News& one : field().news) {
        if (one.snake == kNobody || one.snake == player_) news.push_back(one.words);
    }
    if (streak_ > 0 && --streakTicks_ == 0) endStreak();
    for (const Death& death : field().world().deaths) {
        if (death.killer == player_) killed(death);
    }
}

// A room's match, as far as the server has come. The view hears of all that happened since the last picture, unless it is
// long past.
void Match::follow() {
    if (phase_ == Phase::over) return;
    const bool past = feed_->due() > kLongPast;
    std::vector<Bite> bites;
    std::vector<Death> deaths;
    std::vector<int> spared;
    auto add = [](auto& all, const auto& more) { all.insert(all.end(), more.begin(), more.end()); };
    for (int ticks = 0; ticks < kMostAtOnce && !field().decided() && feed_->next(); ++ticks) {
        const World& world = field().world();
        for (const Death& death : world.deaths) {
            if (death.snake == player_) fell_ = death;
        }
        if (past) continue;
        hear();
        add(bites, world.bites), add(deaths, world.deaths), add(spared, world.spared);
    }
    if (feed_->differed() > std::exchange(differed_, feed_->differed()))
        game_.notify(postErrorLog, "match " + start_["roomId"].text() + " differs from the server's");
    if (const int silence = feed_->silence(); silence % kToldEach == kToldAfter) {
        game_.notify(showTip, kSilent);
        game_.notify(silent, silence * 1000 / kTicksPerSecond);
    }
    const int lonely = feed_->lonely(), before = std::exchange(lonely_, lonely);
    if (lonely >= kGone && lonely % kGone == 0) game_.notify(lineGone, "1");
    else if (lonely < before && before >= kGone) game_.notify(lineGone, "");
    if (field().decided() || feed_->over()) {
        *shown_ = field().world();
        report(field().decided() && !past);
        shown_->bites = std::move(bites), shown_->deaths = std::move(deaths), shown_->spared = std::move(spared);
        return;
    }
    // After it was begun anew, the old picture stays until the match has come as far again.
    if (feed_->due() > kLongPast || field().world().ticks() + kLongPast < shown_->ticks()) return;
    feed_->lookAhead(*shown_);
    shown_->bites = std::move(bites), shown_->deaths = std::move(deaths), shown_->spared = std::move(spared);

    const bool lies = !field().snakeOf(self()).alive;
    if (phase_ == Phase::playing && lies) died(fell_);
    else if (phase_ == Phase::offered && !lies && (answered_ || mode_.id == team)) takeOfferBack();
    else if (awaited_ > 0 && --awaited_ == 0 && lies) offerRevival(fell_);  // its message was lost
}

void Match::steer(std::optional<double> heading, bool boost) {
    if (phase_ == Phase::closing) return;
    if (!feed_) {
        if (heading || boost || self().mind) awaitsHand_ = false;
        if (self().mind) return;
        if (heading) own().wanted = *heading;
        own().wantsBoost = boost;
        return;
    }
    if (phase_ == Phase::contest) return feed_->steer({}, false);
    if (autopilot_ && player().alive) {  // with the player's own means
        Snake me = player();
        autopilot_->steer(world(), me);
        heading = me.wanted, boost = me.wantsBoost;
    }
    feed_->steer(heading, boost);
}

void Match::heard(const Json& ticks) {
    if (feed_) feed_->hear(ticks);
}
void Match::rejoin() {
    if (feed_ && phase_ < Phase::closing) feed_->join();
}

void Match::refused() {
    if (feed_) feed_->refused();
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
    longest_ = std::max(longest_, death.length);
    answered_ = false;
    if (!ends()) offerRevival(death);
}

void Match::offerRevival(const Death& death) {
    phase_ = Phase::offered;
    offer_ = offer(death).set("fell", Clock::seconds());
    // Where time goes on meanwhile, the player is not kept from coming back.
    offerTicks_ = mode_.revival == Revival::told ? 0 : kFallTicks;
    if (!falls()) tellOffer();
}

void Match::tellOffer() { game_.notify(showFuHuo, std::exchange(offer_, {})); }

// The snake is back, and nothing is left to be decided.
void Match::takeOfferBack() {
    phase_ = Phase::playing;
    game_.notify(showFuHuo, "");
}

void Match::comeBack(double kept) {
    alone_->comeBack(alone_->players().front(), kept);
    phase_ = Phase::playing;
}

// --- The game's word

void Match::contestOver() {
    if (phase_ != Phase::contest) return;
    phase_ = Phase::playing;
}

// The dress contest will not report its end any more.
void Match::reload() {
    contestOver();
    if (alone_ && phase_ == Phase::playing && player().alive)
        own().safeTicks = int(kSafeAfterRevival * kTicksPerSecond);
}

void Match::setBonus(const Json& revival) {
    if (feed_) {  // the server gives it
        awaited_ = kRevivalTakes;
        answered_ = true;
        return;
    }
    const Json& totals = revival["fuhuoAttr"];
    if (totals.size() > 0) {
        Bonus& bonus = own().bonus = self().bonus;
        bonus.reach += totals[0].number();
        bonus.absorb += totals[1].number() / kWhole;
        bonus.speed += totals[2].number();
    }
    if (mode_.revival != Revival::told || phase_ != Phase::offered) return;
    constexpr int kFree = 6;
    constexpr const char* kShares = "tables/hd_modelChange.json";
    const Json shares = Files::exists(kShares) ? Files::readJson(kShares) : Json();
    comeBack(double(field().keptBy(shares, player(), revival["fuhuoType"] == kFree)) / Order::kWhole);
}

void Match::moreRevivals() { revivals_ += int(start_["vipAddFuhuoTimes"].integer()); }

void Match::revive() {
    if (guide_) return guide_->revive();
    if (phase_ != Phase::offered || mode_.revival == Revival::told) return;
    --revivals_;
    comeBack(keptPercent() / 100.0);
    ++comebacks_;
}

int Match::keptPercent() const {
    return mode_.revival == Revival::any && comebacks_ >= kWholeRevivals ? kKeptLater : 100;
}

void Match::finish() {
    if (cutShort()) return;
    if (phase_ != Phase::over && !feed_ && !guide_ && !devourGuide_) report();
}

void Match::guideStep(const std::string& word) {
    if (guide_) guide_->hear(word);
}

// What the match comes to is fixed here. Where its end is `seen`, the results come a moment later, unless an offer or a
// question lies over it, or the mode has shown it already.
void Match::report(bool seen) {
    endStreak();
    if (filming_) film();
    game_.notify(gameLog, log("1"));
    results_ = result();
    if (!seen || phase_ != Phase::playing || leaveAsked_ || ends()) return tellResults();
    close();
}

void Match::tellResults() {
    phase_ = Phase::over;
    for (const auto& [name, value] : given_.members()) results_.set(name, value);
    game_.notify(showFinish, std::move(results_));
}

// The field stands still. What is shown is a copy in which all slow down, and nobody eats, grows or dies.
void Match::close() {
    phase_ = Phase::closing;
    if (!shown_) shown_ = field().world();
    if (feed_) feed_->lookAhead(*shown_);  // as far as before
    shown_->hole.pull *= kSlowPace;
    auto last = field().world().snakes().begin();
    for (Snake& snake : shown_->snakes()) {
        snake.length = (last++)->length;  // as in the results: a look ahead eats more
        snake.bonus = kSlow;
        snake.wanted = snake.heading;
        snake.wantsBoost = false;
        snake.deathless = true;
    }
}

void Match::glideOn() {
    if (++closingTicks_ == kClosingTicks) return tellResults();
    shown_->bites.clear(), shown_->deaths.clear(), shown_->spared.clear();
    shown_->glide();
}

bool Match::cutShort() {
    if (phase_ == Phase::over || !ends()) return false;
    phase_ == Phase::closing ? tellResults() : report();
    return true;
}

double Match::pace() const { return phase_ == Phase::closing ? kSlowPace : 1; }

double Match::endSeen() const { return phase_ == Phase::over ? 1 : double(closingTicks_) / kClosingTicks; }

bool Match::behind() const { return challenge() && challenge()->race && challenge()->race->place(player().team) > 1; }

// --- The player's wishes

void Match::leave() {
    if (cutShort() || !leavable() || phase_ == Phase::over) return;
    game_.notify(leaveAsked, "");
}

// A match played alone ends like any other, unless there is nothing yet to show.
void Match::leaving(const std::string& word) {
    if (cutShort() || !leavable() || phase_ == Phase::over) return;
    awaitsHand_ = alone_ && leaveAsked_ && word == "stay" && phase_ == Phase::playing;
    leaveAsked_ = word == "ask";
    if (word != "go" && word != "close") return;
    if (mode_.id == devour) {
        phase_ = Phase::over;
        game_.notify(gameLog, log("2"));
        return game_.notify(devour_exitRoot, {{"isTimeOver", 0}});
    }
    if (longest_ > 0 || player().length > firstLength_ || player().kills > 0) return report();
    if (word == "close") return;
    if (filming_) film();
    phase_ = Phase::over;
    game_.notify(gameLog, log("2"));
    game_.notify(gotoHall, "");
}

// The game asks once more, and does not tell the answer: the match waits until its question has gone. The screen that ends
// the guide lies over the match by then.
void Match::skipGuide() {
    if (!skippable()) return;
    skipAsked_ = true;
    game_.notify(devour_skip, "");
}

void Match::touched() {
    skipAsked_ = awaitsHand_ = false;
    offerTicks_ = std::min(offerTicks_, 1);
    if (phase_ == Phase::closing && closingTicks_ >= kStillSteers) tellResults();
}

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
    if (!alone_) return;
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
    if (alone_ && devourGuide_) alone_->playedTicks = kDevourGuideTicks;
}

void Match::playItself(bool on) {
    if (feed_) {
        autopilot_ = on ? std::optional<Mind>(std::in_place, Temper::greedy, 1) : std::nullopt;
        return;
    }
    if (on) alone_->leadItself(alone_->players().front(), Temper::greedy);
    else alone_->players().front().mind.reset();
    own().deathless = on;
}

// The one that everybody begins with is a secret.
int Match::helmets() const { return mode_.id == survival ? std::max(0, player().armour - int(self().firstHelmet)) : 0; }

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
    constexpr int kWidth = 12;  // six letters, as wide as a name may be
    std::string& name = shortNames_[snake.name];
    if (name.empty()) name = game_.askText(fmtByteStr, Json{{"str", snake.name}, {"byteCount", kWidth}}.dump());
    return name;
}

std::string Match::nameOf(int snake) const {
    return snake == kNobody ? std::string() : world().snakes()[size_t(snake)].name;
}
}  // namespace arena
