#include "native/arena/Hud.h"

#include "engine/draw/Canvas.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/sound/Sound.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "match/Texts.h"
#include "native/arena/Texts.h"

namespace arena {
namespace {
constexpr int kUpdateTicks = 12;
constexpr int kRows = 6;    // of the ranking
constexpr int kMedals = 3;  // for the first rows
constexpr size_t kMaxNames = 14;

// Where messages are shown: shares of the screen's height, and points from the top
constexpr double kMessageY = 0.83, kLargeMessageY = 0.68;
constexpr double kMessageBelowHoleY = 0.656;  // below the hint that shows where the black hole is
constexpr double kBelowRace = 205, kBelowGoal = 162;

// How long they are shown. News and messages of the shield stay until they have been read.
constexpr double kCountdownTextSeconds = 0.5;
constexpr double kEndTextSeconds = 1.25;                // until the results come
constexpr double kLongDeathTextSeconds = 1.6;           // if the player can see the death
constexpr double kDeathTextSeconds = 0.13;              // if a revival offer covers the message at once
constexpr double kBlackHoleDeathTextSeconds = 1.13;     // the black hole's offer fades in for a second
constexpr double kFadeDelay = 0.1, kFadeSeconds = 0.3;  // before an offer covers the message
constexpr double kFadeRise = 22;                        // points
constexpr int kKillTicks = kTicksPerSecond * 17 / 10;   // until news may replace a message about a kill
constexpr double kMaxWaitSeconds = 8;                   // a message that has waited longer is out of date

constexpr double kFirstPraiseSeconds = 15;  // earlier, a place in the ranking means little
constexpr int kFirstTen = 10, kFirstThree = 3;
constexpr int kLastKills = 3;                    // if so few are missing, the message about a kill says how many
constexpr int kLastSeconds = 10;                 // the clock turns pink
constexpr int kCountdownSeconds = 3;             // large numbers count down
constexpr double kJump = 1.15, kHighJump = 1.9;  // scales of a figure that has grown

// Modes with a score in percent show it in place of the clock. Modes with land also show colours in the ranking. The
// other figures make room.
constexpr double kShareScale = 1.7, kShareShift = 12, kAboveBar = 4, kBesideLand = 38, kBesideWhole = 8;
constexpr double kWhole = 100;         // percent
constexpr double kWideScore = 174;     // width of the score if its name is hidden
constexpr double kCourseTextGap = 24;  // between a course and its text, for the boat that arrives there

constexpr Color kGood = Color::hex(0xFFE27A), kBad = Color::hex(0xFFA9BC);
constexpr Color kBoostingColor = Color::hex(0xFFB070);  // the length, while a boost uses it up
constexpr Color kOwnRow = Color::hex(0x6B3A00), kRow = Color::hex(0xFFFFFF), kOnMedal = Color::hex(0x3A2A4A);
constexpr Color kNameRim = Color::hex(0x12305F), kStranger = Color::hex(0xFFFFFF);
constexpr Color kOnMap = Color::hex(0xD6E6FF), kOwnOnMap = Color::hex(0xFFB52E), kPlate{0x0D, 0x1C, 0x46, 178};
constexpr Color kDragonOnMap = Color::hex(0xFFE04A);
constexpr double kMarkedScale = 1.6;  // on the map, for teammates and the dragon

// Shows the whole world in a small disc: land or walls, all snakes, the leader's crown, and the player.
class Map : public Node {
public:
    Map(Match& match, const MatchRenderer& renderer)
        : match_(match),
          scenery_(renderer.scenery()),
          challengeRenderer_(renderer.challengeRenderer()),
          disc_(Pictures::find("arena/disc")),
          crown_(Pictures::find("arena/crown")) {}

    void draw(Canvas& canvas) override {
        const Vec2 middle{width() / 2, height() / 2};
        const double scale = width() / 2 / match_.mode().radius;
        drawSprite(canvas, disc_, middle, width() + 10, kPlate);
        drawSprite(canvas, scenery_.map, middle, 2 * match_.world().radius() * scale);
        challengeRenderer_.drawMap(canvas, middle, scale);
        const Snake &player = match_.player(), &leader = *match_.ranking().front();
        for (const Snake& snake : match_.world().snakes()) {
            if (!snake.alive || &snake == &player || &snake == &leader) continue;
            const bool isTeammate = snake.isTeammateOf(player), isDragon = player.team && !snake.team;
            Color color = kOnMap;
            if (isTeammate) color = kTeammateColor;
            if (isDragon) color = kDragonOnMap;
            drawSprite(canvas, disc_, middle + snake.head * scale,
                       (3.6 + snake.radius() * 0.06) * (isTeammate || isDragon ? kMarkedScale : 1), color);
        }
        if (&leader != &player && leader.alive) drawSprite(canvas, crown_, middle + leader.head * scale, 17);
        drawSprite(canvas, disc_, middle + player.head * scale, 14);
        drawSprite(canvas, disc_, middle + player.head * scale, 10, kOwnOnMap);
    }

private:
    Match& match_;
    const Scenery& scenery_;
    const ChallengeRenderer& challengeRenderer_;
    FrameRef disc_, crown_;
};

void jump(CheckedPtr<Text> text, double size) {
    text->stopActions();
    text->setScale(size);
    text->run(Act::scaleTo(0.25, 1));
}

// Uses the field, because the picture of a room's match is ahead of it.
std::string sparedText(const Match& match) {
    const World& world = match.field().world();
    const Snake& player = world.snakes()[size_t(match.player().id)];
    const double distance = player.head.length();
    if (distance < world.hole.radius) return texts::kSparedAtHole;
    return distance > world.radius() - 2 * player.radius() ? texts::kSparedAtBorder : texts::kSpared;
}

std::string deathText(const Match& match, const Death& death) {
    const auto burnt = [&](const Strike& strike) { return (strike.at - death.at).length() < strike.radius; };
    if (std::ranges::any_of(match.world().landedStrikes, burnt)) return texts::kBurnt;
    if (death.at.length() < match.world().hole.radius) return texts::kSwallowed;
    return death.killer == kNobody ? texts::kHitBorder : texts::kHit + match.nameOf(death.killer);
}

double deathTextSeconds(const Match& match) {
    if (match.isShowingDeath()) return kLongDeathTextSeconds;
    return match.mode().id == devour ? kBlackHoleDeathTextSeconds : kDeathTextSeconds;
}

std::string killText(const Match& match, const Death& death) {
    std::string words = texts::kBeat + match.nameOf(death.snake);
    if (match.streak() > 1) words = std::to_string(match.streak()) + texts::kInARow + "  " + words;
    if (death.absorbed >= 1)
        words += "  " + match.startParams()["nativeTexts"]["killResorve"].text(texts::kAbsorbed) + "+" +
                 std::to_string(int(death.absorbed));
    const int missing = match.field().killsToWin() - match.player().kills;
    if (match.mode().score == Score::kills && missing <= kLastKills)
        words += "  " + texts::kMissing + std::to_string(missing) + texts::kMore;
    return words;
}

// Tells what has decided the match.
std::string endText(const Match& match) {
    const Mode& mode = match.mode();
    if (mode.score == Score::kills) return std::to_string(match.field().killsToWin()) + texts::kDone;
    if (mode.isPipe) return texts::kArrived;
    if (mode.score == Score::percent) return texts::kFilled;
    if (!match.field().isWon()) return texts::kTimeIsUp;
    return match.isBehind() ? texts::kTheyCrossed : texts::kCrossed;
}

std::string clockText(double seconds) {
    char text[16];
    std::snprintf(text, sizeof text, "%d:%02d", int(seconds) / 60, int(seconds) % 60);
    return text;
}
}  // namespace

Hud::Hud(Match& match, const MatchRenderer& renderer, Node& names) : match_(match), renderer_(renderer), names_(names) {
    setAnchor({0, 0});
}

CheckedPtr<Text> Hud::text(const char* name) const { return find<Text>(name); }

void Hud::onEnter() {
    Ref<Node> view = Layouts::load("fight/arena");
    if (!view) return;
    view->setAnchor({0, 0});
    view->setPosition({0, 0});
    addChild(view);
    view->setSize(size());
    Layouts::refresh(*view);

    const bool isGuided = match_.isGuided();
    find("figures")->setVisible(!isGuided);
    const bool showsPercent = match_.mode().score == Score::percent;
    auto clock = find("clock");
    clock->setVisible(match_.mode().matchSeconds > 0 || match_.mode().showsTime || showsPercent);
    if (showsPercent) {
        clock->setScale(kShareScale);
        clock->setY(clock->y() - kShareShift);
        text("time")->setColor(kGood);
        text("time")->setY(text("time")->y() + kAboveBar);
        find("share")->setVisible(true);
    }
    find("btn_leave")->setVisible(match_.canLeave());
    find("btn_skip")->onClick([this] { match_.skipGuide(); });
    find("btn_leave")->onClick([this] { match_.leave(); });
    find("btn_film")->setVisible(match_.canFilm());
    find("btn_film")->onClick([this] { match_.toggleFilming(); });
    find("ranking")->setVisible(!isGuided && !match_.mode().isPipe);
    for (int row = 1; row <= kRows && match_.challenge() && match_.challenge()->land; ++row) {
        auto line = find("rank_" + std::to_string(row)), points = line->find("points"), name = line->find("name");
        line->find("land")->setVisible(true);
        points->setX(points->x() - kBesideLand);
        name->setSize({name->width() - kBesideWhole, 0});
    }
    text("score_name")->setText(texts::scoreName(showsPercent ? Score::length : match_.mode().score));
    if (match_.mode().score == Score::weight) {  // the unit already shows what the score is, and needs the room
        text("score_name")->setVisible(false);
        text("score")->setSize({kWideScore, 0});
    }
    showGoal();
    for (const char* name : {"say", "word"}) text(name)->setOpacity(0);
    auto frame = find("map");
    Node* map = frame->add<Map>(match_, renderer_);
    map->setSize(frame->size());
    map->setPosition({frame->width() / 2, frame->height() / 2});
    countDown();
    length_ = int(match_.player().length);
    todaysBest_ = match_.mode().score == Score::length ? match_.startParams()["toadyBest"]["len"].number() : 0;
    write();
}

void Hud::tick() {
    if (!text("say")) return;
    countDown();
    showNews();
    if (match_.isEnding() && !ended_) {
        ended_ = true;
        showEnd();
    }
    if (showingDeath_ && !match_.isShowingDeath()) fadeMessage();
    showingDeath_ = match_.isShowingDeath();
    writeNames();
    updateFigures();
    if (++ticks_ % kUpdateTicks == 0) write();
}

// The player's own figures grow for a moment with each gain.
void Hud::updateFigures() {
    const Snake& player = match_.player();
    const Score counted = match_.mode().score;
    auto score = text("score"), kills = text("kills");
    if (int(player.length) > length_) jump(score, kJump);
    if (player.kills > kills_) jump(kills, kHighJump);
    length_ = int(player.length);
    kills_ = player.kills;
    score->setColor(player.boosting ? kBoostingColor : Color());
    score->setText(counted == Score::weight ? match_.scoreText(player) : std::to_string(length_));
    kills->setText(std::to_string(kills_));
    if (counted != Score::percent) return;
    const int share = int(match_.scoreOf(player));
    if (share > percent_) jump(text("time"), kJump);
    percent_ = share;
    text("time")->setText(match_.scoreText(player));
    find<Bar>("share/bar")->setPercent(share);
}

// The clock of a timed match rounds up, so 0:00 is the end. A heartbeat sounds in the last seconds, and in the final
// spurt of a race.
void Hud::countDown() {
    if (match_.mode().matchSeconds == 0) return;
    const int seconds = int(std::ceil(match_.secondsLeft()));
    if (seconds == secondsLeft_) return;
    secondsLeft_ = seconds;
    text("time")->setText(clockText(seconds));
    const Challenge* challenge = match_.challenge();
    const bool isLast = seconds <= kLastSeconds;
    if (isLast) {
        text("time")->setColor(kBad);
        jump(text("time"), kHighJump);
    }
    if (seconds == 0 || match_.isEnding()) return;
    if (isCountingDown()) sayLarge(std::to_string(seconds), kBad, kCountdownTextSeconds);
    if (isLast || (challenge && challenge->race && challenge->race->lengthToGoal() < Race::kSpurtLength))
        Sound::playEffect("sound/fight/beat.mp3");
}

// True while large numbers above the player's head count down the last seconds.
bool Hud::isCountingDown() const {
    return secondsLeft_ > 0 && secondsLeft_ <= kCountdownSeconds && match_.phase() == Match::Phase::playing &&
           match_.player().alive;
}

// Shows how many kills win, and the best time in which somebody did it.
void Hud::showGoal() {
    const Json& start = match_.startParams();
    if (match_.mode().score != Score::kills) return;
    auto plate = [&](const char* name, const std::string& title, const std::string& value) {
        text((std::string(name) + "_name").c_str())->setText(title);
        text(name)->setText(value);
        find((std::string(name) + "_plate").c_str())->setVisible(!value.empty());
    };
    text("kill_name")->setText(start["dld_t1"].text(texts::kKills));
    plate("goal", start["dld_t2"].text(texts::kGoal), std::to_string(match_.field().killsToWin()));
    const double best = Json(start["bestScore"].text()).number();
    const std::string holder = start["bestName"].text();
    plate("best", start["dld_t3"].text(texts::kRecord) + (holder.empty() ? "" : " " + holder),
          best > 0 ? clockText(best) : "");
}

// Shows the sound of a punch, as in a comic, where the player has killed a snake.
void Hud::showBang(const Death& death) {
    const std::string word = match_.streak() % 2 ? texts::kBang : texts::kBoom;
    Ref<Image> star = make<Image>("places/burst");
    Text* inside = star->add<Text>(word, 34);
    inside->setColor(Color::hex(0xE8175D));
    inside->setOutline(Color::hex(0xFFFFFF), 4);
    inside->setPosition({star->width() / 2, star->height() / 2});
    star->setPosition(renderer_.camera().toScreen(death.at));
    star->setScale(0.3);
    star->setRotation(match_.streak() % 2 ? -8 : 10);
    star->run(Act::sequence(
        {Act::ease(Ease::backOut, Act::scaleTo(0.18, 1)), Act::wait(0.5), Act::fadeOut(0.2), Act::removeSelf()}));
    addChild(star, -1);  // below all words
}

void Hud::write() {
    find("filming")->setVisible(match_.isFilming());
    find("btn_skip")->setVisible(match_.canSkipGuide());
    if (match_.mode().showsTime) text("time")->setText(clockText(match_.playedSeconds()));
    writeRanking();
    writeRace();
    if (match_.phase() == Match::Phase::playing && !match_.isGuided() && !ended_ && !isCountingDown())
        announceMilestone();
}

// Announces what the player has reached: today's best, the next length or a place at the top of the ranking. Waits
// until no other message is shown.
void Hud::announceMilestone() {
    if (text("say")->opacity() > 0) return;
    const double length = match_.player().length;
    const int rank = match_.rank(), topPlaces = int(match_.ranking().size()) > kFirstTen ? kFirstTen : kFirstThree;
    std::string words;
    if (todaysBest_ > 0 && length > todaysBest_) {
        words = texts::kBest;
        todaysBest_ = 0;
    } else if (match_.mode().score == Score::length && length >= milestone_) {
        while (length >= milestone_) {
            words = texts::kReached + std::to_string(int(milestone_)) + "！";
            milestone_ *= 2;
        }
    } else if (rank <= std::min(placeMilestone_, topPlaces) && match_.playedSeconds() > kFirstPraiseSeconds &&
               !match_.mode().isPipe) {
        if (rank == 1) {
            words = texts::kFirst;
            placeMilestone_ = 0;
        } else if (rank <= kFirstThree) {
            words = texts::kAmong + std::to_string(kFirstThree) + texts::kPlaces;
            placeMilestone_ = 1;
        } else {
            words = texts::kAmong + std::to_string(kFirstTen) + texts::kPlaces;
            placeMilestone_ = kFirstThree;
        }
    }
    if (words.empty()) return;
    say(words);
    Sound::playEffect("sound/arena/milestone.mp3");
}

// Shows the longest snakes. If the player is further behind, the last row shows the player.
void Hud::writeRanking() {
    const auto ranked = match_.ranking();
    const int own = match_.rank();
    for (int row = 1; row <= kRows; ++row) {
        const int place = row == kRows && own > kRows ? own : row;
        auto line = find("rank_" + std::to_string(row));
        line->setVisible(place <= int(ranked.size()));
        if (!line->visible()) continue;
        const Snake& snake = *ranked[size_t(place) - 1];
        const bool mine = &snake == &match_.player();
        auto writeCell = [&](const char* name, const std::string& words, Color color) {
            auto cell = line->find<Text>(name);
            cell->setText(words);
            cell->setColor(color);
        };
        const bool isTeammate = !mine && snake.isTeammateOf(match_.player());
        const Color color = mine ? kOwnRow : kRow;
        line->find("mine")->setVisible(mine);
        writeCell("place", std::to_string(place), row <= kMedals ? kOnMedal : color);
        writeCell("name", match_.shortName(snake), isTeammate ? kTeammateColor : color);
        // Less than half of the land counts as 100%, so the shares of all snakes could add up to more.
        const bool showsPoints = mine || match_.mode().score != Score::percent;
        writeCell("points", showsPoints ? match_.scoreText(snake) : "", color);
        if (auto land = line->find("land"); land->visible()) {
            land->find("own")->setVisible(mine);  // a white outline, as on the field
            land->find("color")->setTint(renderer_.challengeRenderer().landColor(snake));
        }
    }
}

// Shows how far each team has come in the race, as boats. The player's own team is first.
void Hud::writeRace() {
    const Challenge* challenge = match_.challenge();
    if (!challenge || !challenge->race) return;
    const Race& race = *challenge->race;
    const int teams = int(race.teamLengths.size()), own = match_.player().team - 1;
    find("race")->setVisible(true);
    for (int i = 0; i < teams; ++i) {
        const double length = race.teamLengths[size_t((own + i) % teams)], share = std::min(1.0, length / race.goal);
        auto course = find("course_" + std::to_string(i + 1));
        course->find<Bar>("bar")->setPercent(kWhole * share);
        auto words = course->find<Text>("text");
        words->setText(i == 0 ? texts::kOurs + std::to_string(int(length)) + "/" + std::to_string(int(race.goal))
                              : texts::kTheirs + std::to_string(int(length)));
        words->setAnchor({0, 0.5});
        words->setX(course->width() + kCourseTextGap);
        course->find("boat")->setX(course->width() * share);
    }
}

void Hud::writeNames() {
    size_t used = 0;
    for (const Snake& snake : match_.world().snakes()) {
        if (!snake.alive || &snake == &match_.player() || !renderer_.camera().sees(snake.head, 40) || used == kMaxNames)
            continue;
        if (used == names_.children().size()) {
            Text* name = names_.add<Text>("", 20);
            name->setOutline(kNameRim, 2.2);
        }
        Text* name = static_cast<Text*>(names_.children()[used++].get());
        name->setVisible(true);
        if (name->text() != snake.name) name->setText(snake.name);
        name->setColor(snake.isTeammateOf(match_.player()) ? kTeammateColor : kStranger);
        name->setPosition(renderer_.camera().toScreen(snake.head) +
                          Vec2{0, snake.radius() * renderer_.camera().zoom() * 1.9 + 16});
    }
    for (size_t i = used; i < names_.children().size(); ++i) names_.children()[i]->setVisible(false);
}

// Shows the news of a match and the shield's messages, and then the last kill.
void Hud::showNews() {
    if (readingTicks_ > 0) --readingTicks_;
    if (match_.isPaused() || ended_) return;
    // After a death, the player reads the cause. Then an offer covers this place, even if the snake has already been
    // revived.
    const bool offered = match_.phase() == Match::Phase::revivalOffered;
    const bool busy = offered || isCountingDown();
    const Snake& player = match_.player();
    if (!busy) {
        for (const std::string& words : match_.news) addNews(words);
        const bool isSpared = std::ranges::count(match_.world().sparedSnakes, player.id) > 0;
        if (isSpared && nextNews_.words.empty()) addNews(sparedText(match_));
    }
    for (const Death& death : match_.world().deaths) {
        if (death.snake == player.id) {
            say(deathText(match_, death), kBad, deathTextSeconds(match_));
            readingTicks_ = 0;
        }
        if (death.killer != player.id) continue;
        if (match_.mode().score == Score::kills) showBang(death);
        killNews_ = {killText(match_, death), match_.playedSeconds()};
    }
    for (WaitingMessage* message : {&nextNews_, &killNews_}) {
        const bool isOutdated = match_.playedSeconds() > message->since + kMaxWaitSeconds;
        if (offered || !player.alive || isOutdated) message->words.clear();
    }
    if (!busy) showWaitingMessage();
}

// News comes first. Only if none waits, a kill replaces the message about the last kill at once.
void Hud::showWaitingMessage() {
    const bool hasNews = !nextNews_.words.empty();
    if (hasNews && readingTicks_ == 0) {
        sayNews(nextNews_.words);
        nextNews_.words.clear();
    } else if (!killNews_.words.empty() && (readingTicks_ == 0 || (isKillShown_ && !hasNews))) {
        say(killNews_.words, kGood);
        readingTicks_ = kKillTicks;
        isKillShown_ = true;
        killNews_.words.clear();
    }
}

// While the player reads a message, only a warning replaces it. Other news waits, but only the latest, and frequent news
// only if no other waits.
void Hud::addNews(const std::string& words) {
    if (readingTicks_ == 0 || texts::isWarning(words)) return sayNews(words);
    if (nextNews_.words.empty() || !texts::isFrequent(words)) nextNews_ = {words, match_.playedSeconds()};
}

void Hud::sayNews(const std::string& words) {
    const double seconds = texts::secondsToRead(words);
    say(words, {}, seconds);
    readingTicks_ = int(seconds * kTicksPerSecond);
    isKillShown_ = false;
}

void Hud::showEnd() {
    const bool won = match_.field().isWon() || match_.mode().score == Score::percent, behind = match_.isBehind();
    sayLarge(endText(match_), behind ? kBad : kGood, kEndTextSeconds);
    Sound::playEffect(won && !behind ? "sound/fight/decided.mp3" : "sound/fight/over.mp3");
}

void Hud::fadeMessage() {
    auto line = text("say");
    line->stopActions();
    line->setScale(1);
    line->run(Act::sequence({Act::wait(kFadeDelay), Act::fadeOut(kFadeSeconds)}));
}

void Hud::say(const std::string& words, Color color, double seconds) {
    const double share = match_.world().hole.radius > 0 ? kMessageBelowHoleY : kMessageY;
    double top = height();
    if (match_.challenge() && match_.challenge()->race) top -= kBelowRace;
    else if (match_.mode().score == Score::kills) top -= kBelowGoal;
    text("say")->setY(std::min(height() * share, top));
    show(text("say"), words, color, seconds);
}

void Hud::sayLarge(const std::string& words, Color color, double seconds) {
    text("word")->setY(height() * kLargeMessageY);
    show(text("word"), words, color, seconds);
}

void Hud::show(CheckedPtr<Text> line, const std::string& words, Color color, double seconds) {
    for (const char* name : {"say", "word"}) {
        text(name)->stopActions();
        text(name)->setOpacity(0);
    }
    line->setText(words);
    line->setColor(color);
    line->setOpacity(255);
    line->setScale(0.7);
    const double fadeSeconds = std::min(0.35, seconds);
    line->run(Act::sequence({Act::ease(Ease::backOut, Act::scaleTo(0.22, 1)), Act::wait(seconds),
                             Act::together({Act::fadeOut(fadeSeconds), Act::moveBy(fadeSeconds, {0, kFadeRise})})}));
}
}  // namespace arena
