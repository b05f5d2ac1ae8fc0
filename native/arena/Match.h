#pragma once
// One player's part in a match. It offers revivals, counts streaks, leads the new player's guide, and reports how it ended.
// It hears the game's commands and speaks to it in notices only, and knows nothing of how it is shown. Who plays alone has
// the field in hand; a room's is the server's, and comes by a feed.

#include <functional>
#include <map>
#include <memory>

#include "match/Field.h"
#include "native/arena/Feed.h"

namespace arena {
class Guide;

// The game around the match.
struct Game {
    std::function<void(int key, Json value)> notify;
    std::function<int64_t(int key)> askNumber;
    std::function<std::string(int key, const std::string& value)> askText;
};

// Keys of notices and questions.
enum Notice : int {
    showFuHuo = 1,
    showFinish = 2,
    gameLog = 5,
    playerGuide = 7,
    guideFuhuo = 8,
    showTip = 9,
    gotoHall = 10,
    DbpRank = 12,
    postErrorLog = 13,
    startLuping = 14,
    stopLuping = 15,
    dldKillLog = 24,
    VibratorOneShot = 25,
    showHdGuideFinish = 27,
    devour_exitRoot = 28,
    devour_skip = 29,
    leaveAsked = 31,
    silent = 32,
    connectionGone = 33,
};
enum Question : int { checkVipState = 17, fmtByteStr = 18 };

class Match {
public:
    enum class Phase : uint8_t {
        dressContest,  // waits for the dress contest
        playing,
        revivalOffered,  // the player's snake is dead, and the game decides
        ending,          // it is decided and booked: for a moment one sees how, and nothing counts any more
        finished,
    };

    Match(const Mode& mode, const Json& start, const Roster& cast, Game game, uint64_t seed);
    Match(const Mode& mode, const Json& start, Game game, std::unique_ptr<Feed> feed, int64_t began);  // in a room
    ~Match();

    void tick();
    void steer(std::optional<double> heading, bool boost);                           // none: straight on
    bool isSteeredByComputer() const { return feed_ && !feed_->steeredByPlayer(); }  // until the player's hand turns it

    // --- From a room's server
    void receiveTicks(const Json& ticks);
    void rejoin();           // the connection is there again
    void onRejoinRefused();  // ... and leads into no match

    // --- The game's commands and events
    void endDressContest();
    void reload();                       // a room match after its connection was lost
    void setBonus(const Json& revival);  // what the revivals of this match add up to
    void addRevivals();
    void revive();
    void finish();
    void guideStep(const std::string& word);
    void onLeaveDialog(const std::string& word);  // "ask", "stay", "go" or "close"

    // --- Asked for by the player
    void leave();  // before the time is up: the game asks first
    void skipGuide();
    void onPlayerTouch();  // steers again after that; after a fall or at the end, is in a hurry
    void toggleFilming();  // begins a film of the match, or ends it; the results offer to keep it

    // --- A play script's word
    void die(const std::string& killer);
    void finishWith(const Json& fields);  // these fields of the report are as given
    void completeTask();
    void setAutopilot(bool on);  // steers by itself, and lives until it is told to die

    // What the match cannot see by itself
    void onFilmingStarted();
    double backgroundSeconds = 0;  // seconds in the background

    // --- For the view
    Vec2 boostButton;  // where it is on the screen: the guide points at it
    const Mode& mode() const { return mode_; }
    const Json& startParams() const { return startParams_; }
    Phase phase() const { return phase_; }
    bool paused() const { return isBlockedByDialog() || pausedUntilSteered_; }
    bool isShowingDeath() const {
        return phase_ == Phase::revivalOffered && offerTicks_ > 0;
    }                                 // and the game does not know yet
    bool isSteeringBlocked() const {  // nothing is there to be steered, or a question lies over it
        return phase_ != Phase::playing || !player().alive || isBlockedByDialog();
    }
    // In its last moment, or while the mode itself shows that it is won.
    bool isEnding() const { return phase_ == Phase::ending || (challenge() && challenge()->isEnding()); }
    double endingProgress() const;  // 0..1: how much of its last moment has been seen
    bool isBehind() const;          // the others, in a race
    double effectSpeed() const;     // of what sparkles and blooms, against the usual
    const Field& field() const { return feed_ ? feed_->field() : *localField_; }
    Field* localField() { return localField_.get(); }  // for a test's own hands; null in a room
    const World& world() const {
        return shownWorld_ ? *shownWorld_ : field().world();
    }  // as it is shown: in a room, a little ahead; at the end, slower and slower
    const Snake& player() const { return world().snakes()[size_t(player_)]; }
    bool isHuntingPlayer(const Snake& snake) const {  // the player
        return phase_ != Phase::finished && !isEnding() && field().crowd().isHunting(snake.id, player_);
    }
    const Challenge* challenge() const { return field().challenge(); }  // null: the mode has none
    std::vector<std::string> news;                                      // what the player should read, of the last tick
    bool guided() const { return guide_ != nullptr; }
    bool canSkipGuide() const { return devourGuide_ && phase_ == Phase::playing; }
    bool skipAsked() const { return skipAsked_; }
    bool canLeave() const { return !guide_ && !devourGuide_ && mode_.id != team; }
    bool canFilm() const;
    bool filming() const { return filming_; }
    double playedSeconds() const { return field().playedSeconds(); }  // seconds
    double secondsLeft() const { return field().secondsLeft(); }
    int streak() const { return streak_; }
    int helmets() const;  // on the player's head: so many blows it is known to survive

    double scoreOf(const Snake& snake) const { return field().scoreOf(snake); }
    std::string scoreText(const Snake& snake) const;
    std::vector<const Snake*> ranking() const { return field().ranking(world()); }
    int rank() const;
    const std::string& shortName(const Snake& snake);
    std::string nameOf(int snake) const;

private:
    friend class Guide;
    bool isBlockedByDialog() const;
    Match(const Mode& mode, const Json& start, Game game, std::unique_ptr<Field> alone, std::unique_ptr<Feed> feed,
          int64_t began);
    const Player& self() const { return feed_ ? feed_->self() : localField_->players().front(); }
    Snake& ownSnake() { return localField_->snakeOf(self()); }
    void followServer();
    void handleFieldEvents();
    void onPlayerDeath(const Death& death);
    void offerRevival(const Death& death);
    void sendOffer();
    void withdrawOffer();
    void onPlayerKill(const Death& death);
    void endStreak();
    void revivePlayer(double kept);
    int keptPercent() const;  // of the length, by the next revival
    void report(bool seen = false);
    void startClosing();
    void playEnding();
    void sendResults();
    bool skipEnding();  // the last moment, if this is it
    bool decided() const;
    bool earnsReward() const {
        return localField_ || !field().decided() || field().hasPlayedEnough(self());
    }  // as the server sees it
    void addStars(Json& own, int place) const;

    int64_t bestLength() const;
    Json revivalOffer(const Death& death) const;
    Json logRecord(const char* status) const;
    Json result() const;
    Json teamResult() const;
    Json devourResult() const;
    Json resultRow(const Snake& snake) const;

    const Mode& mode_;
    Json startParams_;
    Game game_;
    const std::unique_ptr<Field> localField_;  // null in a room
    const std::unique_ptr<Feed> feed_;         // null for who plays alone
    std::optional<World> shownWorld_;          // else it is the field's
    std::optional<SnakeAi> autopilot_;         // a play script's, in a room
    Death lastDeath_{};                        // how the own snake died last
    Json revivalOffer_;                        // of a revival
    int offerTicks_ = 0;                       // until the game hears of it
    int revivalTimeoutTicks_ = 0;              // ticks until a revival must have come
    bool offerAnswered_ = false;  // the offer; until then the black hole's stands, though the snake may be back
    int mismatchCount_ = 0, silentTicks_ = 0;
    const int player_;  // the own snake
    std::unique_ptr<Guide> guide_;
    Phase phase_ = Phase::playing;
    int revivalsLeft_ = 0;  // that are left, where they are counted
    int revivalsUsed_ = 0;  // how often the player was revived
    int reviveTicks_ = 0;   // until the snake comes back by itself
    int streak_ = 0, streakTicks_ = 0;
    std::vector<int> streaks_ = std::vector<int>(8);  // element k - 1: how many streaks of k kills
    const bool devourGuide_;
    bool skipAsked_ = false, leaveAsked_ = false;
    bool pausedUntilSteered_ = false;  // who stays has still to find the way back to the snake
    bool filmAsked_ = false, filming_ = false, filmed_ = false;
    const double firstLength_;
    double bestPastLength_ = 0;  // with which a life of the player's has ended
    int endingTicks_ = 0;
    Json results_;          // while they wait for the match to be seen to its end
    Json resultOverrides_;  // fields of the report that a play script has set
    const int64_t began_;   // seconds since 1970
    std::map<std::string, std::string> shortNames_;
};
}  // namespace arena
