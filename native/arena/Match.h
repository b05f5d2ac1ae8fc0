#pragma once
// One player's part in a match: offers revivals, counts kill streaks, runs the guide for new players and reports the
// result. It takes commands from the game, sends it notices, and doesn't know how the match is drawn. If the player is
// alone, the match simulates its own field. In a room, the server leads the match, and a `Feed` follows it.

#include <functional>
#include <map>
#include <memory>

#include "match/Field.h"
#include "native/arena/Feed.h"

namespace arena {
class Guide;

// How a match reaches the game around it.
struct GameCallbacks {
    std::function<void(int key, Json value)> notify;
    std::function<int64_t(int key)> askNumber;
    std::function<std::string(int key, const std::string& value)> askText;
};

// Keys of notices to the game and of questions to it. The game lists the same keys in `TM::NativeEventKey`.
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
        dressContest,  // waits for the end of the dress contest
        playing,
        revivalOffered,  // the player's snake is dead, and the game decides whether it revives
        ending,          // the result is fixed; for a moment, the player sees how the match was decided
        finished,
    };

    Match(const Mode& mode, const Json& start, const Roster& roster, GameCallbacks game, uint64_t seed);
    Match(const Mode& mode, const Json& start, GameCallbacks game, std::unique_ptr<Feed> feed,
          int64_t startDate);  // of a room
    ~Match();

    void tick();
    void steer(std::optional<double> heading, bool boost);  // without a heading, the snake keeps its last one
    bool isSteeredByComputer() const { return feed_ && !feed_->isSteeredByPlayer(); }  // until the player steers

    // --- Called for messages of the match's server, in a room
    void receiveTicks(const Json& ticks);
    void rejoin();           // after the connection was restored
    void onRejoinRefused();  // the server has no match to return to

    // --- The game's commands and events
    void endDressContest();
    void reload();  // continues after a lost connection
    // Called when the player has chosen a revival. `revival` has the sum of all bonuses from revivals.
    void setBonus(const Json& revival);
    void addRevivals();  // the extra ones of a VIP
    void revive();
    void finish();
    void guideStep(const std::string& command);
    // "ask": the dialog has opened. "stay" and "go": the player's answer. "close": the game is being closed.
    void onLeaveDialog(const std::string& event);
    void onFilmingStarted();
    double backgroundSeconds = 0;  // of the app

    // --- Called for the player's input
    void leave();  // asks the game for the leave dialog
    void skipGuide();
    // Resumes a match that waits for the player. Skips the wait for a revival offer or for the results.
    void onPlayerTouch();
    void toggleFilming();  // starts or stops a video of the match, which the results offer to save

    // --- Called by play scripts and tests
    void die(const std::string& killer);
    void finishWith(const Json& fields);  // `fields` replace those of the result
    void completeTask();                  // of the guide
    void setAutopilot(bool on);  // the computer steers; if the player is alone, the snake then dies only by `die`

    // --- For the view
    Vec2 boostButton;  // its position on the screen, to which the guide points
    const Mode& mode() const { return mode_; }
    const Json& startParams() const { return startParams_; }  // from the game
    Phase phase() const { return phase_; }
    bool isPaused() const { return isBlockedByDialog() || pausedUntilSteered_; }
    // True in the moment between a death and the revival offer.
    bool isShowingDeath() const { return phase_ == Phase::revivalOffered && offerTicks_ > 0; }
    bool isSteeringBlocked() const { return phase_ != Phase::playing || !player().alive || isBlockedByDialog(); }
    // True in the last moment before the results, and while the mode itself shows that the match is won.
    bool isEnding() const { return phase_ == Phase::ending || (challenge() && challenge()->isEnding()); }
    double endingProgress() const;  // 0..1
    bool isBehind() const;          // another team leads the race
    double effectSpeed() const;     // a factor: effects slow down in the ending
    const Field& field() const { return feed_ ? feed_->field() : *localField_; }
    Field* localField() { return localField_.get(); }  // for tests; null in a room that the server leads
    // The world as it is drawn: in a room, some ticks ahead of the server; in the ending, in slow motion.
    const World& world() const { return shownWorld_ ? *shownWorld_ : field().world(); }
    const Snake& player() const { return world().snakes()[size_t(player_)]; }
    bool isHuntingPlayer(const Snake& snake) const {
        return phase_ != Phase::finished && !isEnding() && field().crowd().isHunting(snake.id, player_);
    }
    const Challenge* challenge() const { return field().challenge(); }  // null if the mode has none
    std::vector<std::string> news;                                      // texts for the player, from the last tick
    bool isGuided() const { return guide_ != nullptr; }                 // by the guide in the endless mode
    bool canSkipGuide() const { return devourGuide_ && phase_ == Phase::playing; }
    bool isSkipDialogOpen() const { return skipDialogOpen_; }  // about skipping the black hole's guide
    bool canLeave() const { return !guide_ && !devourGuide_ && mode_.id != team; }
    bool canFilm() const;
    bool isFilming() const { return filming_; }
    double playedSeconds() const { return field().playedSeconds(); }
    double secondsLeft() const;
    int streak() const { return streak_; }
    int helmets() const;  // without the hidden one that every player begins with

    double scoreOf(const Snake& snake) const { return field().scoreOf(snake); }
    std::string scoreText(const Snake& snake) const;
    std::vector<const Snake*> ranking() const { return field().ranking(world()); }
    int rank() const;
    const std::string& shortName(const Snake& snake);
    std::string nameOf(int snake) const;

private:
    friend class Guide;
    bool isBlockedByDialog() const;
    Match(const Mode& mode, const Json& start, GameCallbacks game, std::unique_ptr<Field> localField,
          std::unique_ptr<Feed> feed, int64_t startDate);
    const Player& self() const { return feed_ ? feed_->self() : localField_->players().front(); }
    Snake& ownSnake() { return localField_->snakeOf(self()); }
    void followServer();
    void reportConnection();
    void handleFieldEvents();
    void onPlayerDeath(const Death& death);
    void offerRevival(const Death& death);
    void sendOffer();
    void withdrawOffer();
    void onPlayerKill(const Death& death);
    void endStreak();
    void revivePlayer(double keptShare);
    int keptPercent() const;  // of the length, after the next revival
    void report(bool showEnding = false);
    void startEnding();
    void playEnding();
    void sendResults();
    bool skipEnding();  // false if the match isn't in its ending
    bool decided() const;
    // In a room, only players who have steered long enough earn a reward. The server uses the same rule.
    bool earnsReward() const { return localField_ || !field().isDecided() || field().hasPlayedEnough(self()); }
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
    GameCallbacks game_;
    const std::unique_ptr<Field> localField_;  // null in a room that the server leads
    const std::unique_ptr<Feed> feed_;         // null if the player is alone
    std::optional<World> shownWorld_;          // if something else than the field's world is drawn
    std::optional<SnakeAi> autopilot_;         // steers for a play script, in a room
    Death lastDeath_{};                        // of the player's snake, in a room
    Json revivalOffer_;                        // waits until the player has seen the death
    int offerTicks_ = 0;                       // until the offer is sent
    int revivalTimeoutTicks_ = 0;              // in a room: until a revival is offered again
    // Until the player has answered, an offer in the black hole stays open, even if the server revives the snake.
    bool offerAnswered_ = false;
    int mismatchCount_ = 0, silentTicks_ = 0;  // as the feed last reported them
    const int player_;                         // the player's snake
    std::unique_ptr<Guide> guide_;
    Phase phase_ = Phase::playing;
    int revivalsLeft_ = 0;  // in modes that limit them
    int revivalsUsed_ = 0;
    int reviveTicks_ = 0;  // in a guide: until the snake revives by itself
    int streak_ = 0, streakTicks_ = 0;
    // Element k - 1 counts the streaks of k kills. The last element also counts longer ones.
    std::vector<int> streaks_ = std::vector<int>(8);
    const bool devourGuide_;
    bool skipDialogOpen_ = false, leaveAsked_ = false;
    bool pausedUntilSteered_ = false;  // after the leave dialog, the match waits until the player steers
    bool filmAsked_ = false, filming_ = false, filmed_ = false;
    const double firstLength_;
    double bestPastLength_ = 0;  // the greatest length with which the snake has died
    int endingTicks_ = 0;
    Json results_;             // kept until the ending is over
    Json resultOverrides_;     // of a play script
    const int64_t startDate_;  // seconds since 1970
    std::map<std::string, std::string> shortNames_;
};
}  // namespace arena
