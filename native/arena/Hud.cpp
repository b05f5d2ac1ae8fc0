#include "native/arena/Hud.h"

#include "engine/draw/Canvas.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/sound/Sound.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "native/arena/Texts.h"

namespace arena {
namespace {
constexpr int kWriteTicks = 12;
constexpr int kRows = 6;
constexpr size_t kMostNames = 14;
constexpr double kSayAt = 0.83, kSayRises = 22;       // a share of the height; points
constexpr double kSayLargeAt = 0.68;                  // above the player's head
constexpr double kSayBelowFace = 0.656;               // where the hole peeps in above it (Marks::atTheEdge)
constexpr double kBelowRace = 205, kBelowGoal = 162;  // points from the top: figures reach down to there
constexpr double kPraiseAfter = 15;                   // seconds: before that a rank means little
constexpr double kNewsStay = 1.6;                     // seconds
constexpr int kNewsTicks = kTicksPerSecond;           // so long no kill takes their place
constexpr double kUntilOffer = 0.13;                  // seconds: gone when the game offers a revival in the same place
constexpr double kFadeDelay = 0.1, kFadeSeconds = 0.3;  // ... as soon as it is about to
constexpr double kJump = 1.15, kHighJump = 1.9;         // times as large
constexpr int kLastSeconds = 10, kVeryLast = 3;         // the clock is pink; it stands above the head, too
constexpr double kSecondStays = 0.5, kEndStays = 1.25;  // it is gone as the results come
constexpr int kLastKills = 3;
constexpr int kFirstTen = 10, kFirstThree = 3;
constexpr double kHuge = 1.7, kHugeDown = 12;      // the share that has been taken, where the clock is else
constexpr double kAboveBar = 4, kBesideLand = 38;  // points that a figure gives way
constexpr double kBesideWhole = 8;                 // ... and that a name does, for 100%
constexpr double kAloneOnPlate = 174;              // points for a figure without a name beside it
constexpr Color kGood = Color::hex(0xFFE27A), kBad = Color::hex(0xFFA9BC);
constexpr Color kBoostingColor = Color::hex(0xFFB070);  // the length, while a boost eats it up
constexpr Color kOwnRow = Color::hex(0x6B3A00), kRow = Color::hex(0xFFFFFF), kOnMedal = Color::hex(0x3A2A4A);
constexpr int kMedals = 3;
constexpr double kWhole = 100;    // percent
constexpr double kPastBoat = 24;  // points from the end of a course to its words: a boat that arrives lies between them
constexpr Color kNameRim = Color::hex(0x12305F);
constexpr Color kStranger = Color::hex(0xFFFFFF);
constexpr Color kOnMap = Color::hex(0xD6E6FF), kOwnOnMap = Color::hex(0xFFB52E), kPlate{0x0D, 0x1C, 0x46, 178};
constexpr Color kDragonOnMap = Color::hex(0xFFE04A);
constexpr double kMarked = 1.6;  // times as large on the map: mates, and the dragon

// The whole world in a small disc: the border, the others, who leads, the player.
class Map : public Node {
public:
    Map(Match& match, const MatchRenderer& look)
        : match_(match),
          scenery_(look.scenery()),
          challengeRenderer_(look.challengeRenderer()),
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
            const bool friendly = snake.isTeammateOf(player), dragon = player.team && !snake.team;
            drawSprite(canvas, disc_, middle + snake.head * scale,
                       (3.6 + snake.radius() * 0.06) * (friendly || dragon ? kMarked : 1),
                       friendly ? kTeammateColor
                       : dragon ? kDragonOnMap
                                : kOnMap);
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

void jump(Text* figure, double size) {
    figure->stopActions();
    figure->setScale(size);
    figure->run(Act::scaleTo(0.25, 1));
}

std::string sparedText(const Match& match) {
    const Snake& player = match.player();
    const bool atBorder = player.head.length() > match.world().radius() - 2 * player.radius();
    return atBorder ? texts::kSparedAtBorder : texts::kSpared;
}

std::string deathText(const Match& match, const Death& death) {
    const auto burns = [&](const Strike& strike) { return (strike.at - death.at).length() < strike.radius; };
    if (std::ranges::any_of(match.world().landed, burns)) return texts::kBurnt;
    if (death.at.length() < match.world().hole.radius) return texts::kSwallowed;
    return death.killer == kNobody ? texts::kHitBorder : texts::kHit + match.nameOf(death.killer);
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

std::string clockText(double seconds) {
    char text[16];
    std::snprintf(text, sizeof text, "%d:%02d", int(seconds) / 60, int(seconds) % 60);
    return text;
}
}  // namespace

Hud::Hud(Match& match, const MatchRenderer& look, Node& names) : match_(match), renderer_(look), names_(names) {
    setAnchor({0, 0});
}

Text* Hud::text(const char* name) const { return find<Text>(name); }

void Hud::onEnter() {
    Ref<Node> view = Layouts::load("fight/arena");
    if (!view) return;
    view->setAnchor({0, 0});
    view->setPosition({0, 0});
    addChild(view);
    view->setSize(size());
    Layouts::refresh(*view);

    const bool guided = match_.guided();
    find("figures")->setVisible(!guided);
    const bool byShare = match_.mode().score == Score::percent;
    Node* clock = find("clock");
    clock->setVisible(match_.mode().matchSeconds > 0 || match_.mode().showsTime || byShare);
    if (byShare) {
        clock->setScale(kHuge);
        clock->setY(clock->y() - kHugeDown);
        text("time")->setColor(kGood);
        text("time")->setY(text("time")->y() + kAboveBar);
        find("share")->setVisible(true);
    }
    find("btn_leave")->setVisible(match_.canLeave());
    find("btn_skip")->onClick([this] { match_.skipGuide(); });
    find("btn_leave")->onClick([this] { match_.leave(); });
    find("btn_film")->setVisible(match_.canFilm());
    find("btn_film")->onClick([this] { match_.toggleFilming(); });
    find("ranking")->setVisible(!guided && !match_.mode().isPipe);
    for (int row = 1; row <= kRows && match_.challenge() && match_.challenge()->land; ++row) {
        auto line = find("rank_" + std::to_string(row)), points = line->find("points"), name = line->find("name");
        line->find("land")->setVisible(true);
        points->setX(points->x() - kBesideLand);
        name->setSize({name->width() - kBesideWhole, 0});
    }
    text("score_name")->setText(texts::scoreName(byShare ? Score::length : match_.mode().score));
    if (match_.mode().score == Score::weight) {  // its unit says it, and needs the room
        text("score_name")->setVisible(false);
        text("score")->setSize({kAloneOnPlate, 0});
    }
    showGoal();
    for (const char* one : {"say", "word"}) text(one)->setOpacity(0);
    auto place = find("map");
    Node* map = place->add<Map>(match_, renderer_);
    map->setSize(place->size());
    map->setPosition({place->width() / 2, place->height() / 2});
    countDown();
    length_ = int(match_.player().length);
    todaysBest_ = match_.mode().score == Score::length ? match_.startParams()["toadyBest"]["len"].number() : 0;
    write();
}

void Hud::tick() {
    if (!text("say")) return;
    countDown();
    showNews();
    if (match_.isEnding() && !std::exchange(ended_, true)) showEnd();
    if (std::exchange(showingDeath_, match_.isShowingDeath()) && !showingDeath_) fadeMessage();
    writeNames();
    updateFigures();
    if (++ticks_ % kWriteTicks == 0) write();
}

// The player's own figures jump at each gain.
void Hud::updateFigures() {
    const Snake& player = match_.player();
    const Score counted = match_.mode().score;
    Text *score = text("score"), *kills = text("kills");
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

// The clock of a timed match rounds up: 0:00 is its end. The last seconds are felt, and so are a race's last points.
void Hud::countDown() {
    if (match_.mode().matchSeconds == 0) return;
    const int left = int(std::ceil(match_.secondsLeft()));
    if (std::exchange(secondsLeft_, left) == left) return;
    text("time")->setText(clockText(left));
    const Challenge* challenge = match_.challenge();
    const bool last = left <= kLastSeconds;
    if (last) {
        text("time")->setColor(kBad);
        jump(text("time"), kHighJump);
    }
    if (left == 0 || match_.isEnding()) return;
    if (isCountingDown()) sayLarge(std::to_string(left), kBad, kSecondStays);
    if (last || (challenge && challenge->race && challenge->race->lengthToGoal() < Race::kSpurtLength))
        Sound::playEffect("sound/fight/beat.mp3");
}

// The very last seconds stand above the player's head.
bool Hud::isCountingDown() const {
    return secondsLeft_ > 0 && secondsLeft_ <= kVeryLast && match_.phase() == Match::Phase::playing &&
           match_.player().alive;
}

// So many kills, in less time than ever before.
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

// A word of the comic, where somebody was knocked out.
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
    find("filming")->setVisible(match_.filming());
    find("btn_skip")->setVisible(match_.canSkipGuide());
    if (match_.mode().showsTime) text("time")->setText(clockText(match_.playedSeconds()));
    writeRanking();
    writeRace();
    if (match_.phase() == Match::Phase::playing && !match_.guided() && !ended_ && !isCountingDown())
        announceMilestone();
}

// Something to reach for, all the time: today's best, the next length, the top of the ranking. Each waits until nothing
// else is said.
void Hud::announceMilestone() {
    if (text("say")->opacity() > 0) return;
    const double length = match_.player().length;
    const int rank = match_.rank(), most = int(match_.ranking().size()) > kFirstTen ? kFirstTen : kFirstThree;
    std::string words;
    if (todaysBest_ > 0 && length > todaysBest_) {
        words = texts::kBest;
        todaysBest_ = 0;
    } else if (match_.mode().score == Score::length && length >= milestone_) {
        for (; length >= milestone_; milestone_ *= 2) words = texts::kReached + std::to_string(int(milestone_)) + "！";
    } else if (rank <= std::min(placeMilestone_, most) && match_.playedSeconds() > kPraiseAfter &&
               !match_.mode().isPipe) {
        words = rank == 1
                    ? texts::kFirst
                    : texts::kAmong + std::to_string(rank <= kFirstThree ? kFirstThree : kFirstTen) + texts::kPlaces;
        while (rank <= placeMilestone_)
            placeMilestone_ = placeMilestone_ > kFirstThree ? kFirstThree : placeMilestone_ > 1 ? 1 : 0;
    }
    if (words.empty()) return;
    say(words);
    Sound::playEffect("sound/arena/milestone.mp3");
}

// The best, and at the end the player, wherever that is.
void Hud::writeRanking() {
    const auto all = match_.ranking();
    const int own = match_.rank();
    for (int row = 1; row <= kRows; ++row) {
        const int place = row == kRows && own > kRows ? own : row;
        auto line = find("rank_" + std::to_string(row));
        line->setVisible(place <= int(all.size()));
        if (!line->visible()) continue;
        const Snake& snake = *all[size_t(place) - 1];
        const bool mine = &snake == &match_.player();
        auto write = [&](const char* name, const std::string& words, Color color) {
            auto cell = line->find<Text>(name);
            cell->setText(words);
            cell->setColor(color);
        };
        line->find("mine")->setVisible(mine);
        write("place", std::to_string(place), row <= kMedals ? kOnMedal : mine ? kOwnRow : kRow);
        write("name", match_.shortName(snake),
              mine                                  ? kOwnRow
              : snake.isTeammateOf(match_.player()) ? kTeammateColor
                                                    : kRow);
        // With less than half of the land one has won: the shares of all would add up to more than a whole.
        const bool told = mine || match_.mode().score != Score::percent;
        write("points", told ? match_.scoreText(snake) : "", mine ? kOwnRow : kRow);
        if (auto land = line->find("land"); land->visible()) {
            land->find("own")->setVisible(mine);  // a white line, as on the field
            land->find("color")->setTint(renderer_.challengeRenderer().landColor(snake));
        }
    }
}

// Three boats on their course, the player's own first.
void Hud::writeRace() {
    const Challenge* challenge = match_.challenge();
    if (!challenge || !challenge->race) return;
    const Race& race = *challenge->race;
    const int teams = int(race.teamLengths.size()), own = match_.player().team - 1;
    find("race")->setVisible(true);
    for (int i = 0; i < teams; ++i) {
        const double sum = race.teamLengths[size_t((own + i) % teams)], share = std::min(1.0, sum / race.goal);
        auto course = find("course_" + std::to_string(i + 1));
        course->find<Bar>("bar")->setPercent(kWhole * share);
        auto words = course->find<Text>("text");
        words->setText(i == 0 ? texts::kOurs + std::to_string(int(sum)) + "/" + std::to_string(int(race.goal))
                              : texts::kTheirs + std::to_string(int(sum)));
        words->setAnchor({0, 0.5});
        words->setX(course->width() + kPastBoat);
        course->find("boat")->setX(course->width() * share);
    }
}

void Hud::writeNames() {
    size_t used = 0;
    for (const Snake& snake : match_.world().snakes()) {
        if (!snake.alive || &snake == &match_.player() || !renderer_.camera().sees(snake.head, 40) ||
            used == kMostNames)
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

// What one should know stands for a while, then the last kill is told.
void Hud::showNews() {
    if (newsTicks_ > 0) --newsTicks_;
    if (match_.paused() || ended_) return;
    // Who has fallen reads by whom, and then an offer lies there, even when the snake has come back by itself.
    const bool offered = match_.phase() == Match::Phase::revivalOffered;
    const bool busy = offered || isCountingDown();
    const Snake& player = match_.player();
    if (!busy) {
        for (const std::string& words : match_.news) say(words, {}, kNewsStay), newsTicks_ = kNewsTicks;
        if (std::ranges::count(match_.world().spared, player.id)) say(sparedText(match_)), newsTicks_ = kNewsTicks;
    }
    for (const Death& death : match_.world().deaths) {
        if (death.snake == player.id)
            say(deathText(match_, death), kBad, match_.isShowingDeath() ? kNewsStay : kUntilOffer);
        if (death.killer != player.id) continue;
        if (match_.mode().score == Score::kills) showBang(death);
        killNews_ = killText(match_, death);
    }
    if (offered || !player.alive) killNews_.clear();
    if (!killNews_.empty() && !busy && newsTicks_ == 0) say(std::exchange(killNews_, {}), kGood);
}

// What has decided the match, in a word.
void Hud::showEnd() {
    const Mode& mode = match_.mode();
    const bool won = match_.field().won() || mode.score == Score::percent, behind = match_.isBehind();
    const std::string word = mode.score == Score::kills     ? std::to_string(match_.field().killsToWin()) + texts::kDone
                             : mode.isPipe                  ? texts::kArrived
                             : mode.score == Score::percent ? texts::kFilled
                             : !won                         ? texts::kTimeIsUp
                             : behind                       ? texts::kTheyCrossed
                                                            : texts::kCrossed;
    sayLarge(word, behind ? kBad : kGood, kEndStays);
    Sound::playEffect(won && !behind ? "sound/fight/decided.mp3" : "sound/fight/over.mp3");
}

void Hud::fadeMessage() {
    Text* line = text("say");
    line->stopActions();
    line->setScale(1);
    line->run(Act::sequence({Act::wait(kFadeDelay), Act::fadeOut(kFadeSeconds)}));
}

void Hud::say(const std::string& words, Color color, double seconds) {
    const bool race = match_.challenge() && match_.challenge()->race, goal = match_.mode().score == Score::kills;
    const double share = match_.world().hole.radius > 0 ? kSayBelowFace : kSayAt;
    text("say")->setY(std::min(height() * share, height() - (race ? kBelowRace : goal ? kBelowGoal : 0)));
    show(text("say"), words, color, seconds);
}

void Hud::sayLarge(const std::string& words, Color color, double seconds) {
    text("word")->setY(height() * kSayLargeAt);
    show(text("word"), words, color, seconds);
}

void Hud::show(Text* line, const std::string& words, Color color, double seconds) {
    for (const char* one : {"say", "word"}) text(one)->stopActions(), text(one)->setOpacity(0);
    line->setText(words);
    line->setColor(color);
    line->setOpacity(255);
    line->setScale(0.7);
    const double fades = std::min(0.35, seconds);
    line->run(Act::sequence({Act::ease(Ease::backOut, Act::scaleTo(0.22, 1)), Act::wait(seconds),
                             Act::together({Act::fadeOut(fades), Act::moveBy(fades, {0, kSayRises})})}));
}
}  // namespace arena
