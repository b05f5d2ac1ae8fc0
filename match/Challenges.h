#pragma once
// The challenges of the game modes.

#include <map>
#include <set>

#include "match/Challenge.h"
#include "match/SnakeAi.h"

namespace arena {
struct Player;

// Survival: fireballs and bombs fall from the sky, and helmets save the player.
class Survival : public Challenge {
public:
    Survival(Field& field, uint64_t seed);
    void tick() override;
    void onPlayerRevived() override;

private:
    enum class Weather : uint8_t { none, rain, storm, feast };
    void dropGuideStrike();
    void updateWeather(double now);
    void dropStrike(bool nearPlayer, bool mayBeBomb);
    void dropHelmet();
    void collectHelmets();
    void strikeBack();

    const bool guided_;
    int fireballs_, bombs_;  // brought by the player and not used yet
    Weather weather_ = Weather::none;
    int droppedStrikes_ = 0;
    double secondsToGuideStrike_ = 1, secondsToHelmet_, secondsToAnswer_ = 0;
};

// Melee: each kill protects the player for a moment. A number of kills wins the match.
class Melee : public Challenge {
public:
    using Challenge::Challenge;
    void tick() override;
    void onPlayerKill(const Death& death) override;
    bool isWon() const override;

private:
    int reinforcements_ = 0;  // computer snakes that the match has added
};

// Screen domination: a snake that touches its own body captures the land inside the circle.
class Domination : public Challenge {
public:
    Domination(Field& field, uint64_t seed);
    void tick() override;
    double percentOf(const Snake& snake) const override;
    bool isWon() const override { return floodProgress_ > 1; }
    bool isEnding() const override { return floodProgress_ > 0; }

private:
    void transferLand();
    void checkCircle(Snake& snake);
    void captureLand(const Snake& snake, double along);
    bool announceGain(const std::string& words, int percentBefore);
    void flood();
    void teach();

    int squares_ = 0;                    // of land
    std::vector<int> captureCooldowns_;  // ticks until a snake can close another circle, by snake
    std::vector<int> rivalCircleTicks_;  // ticks until a computer snake draws its next circle, by snake
    // 0 until the player has won. Then their colour spreads over the field, and at 1 it covers all of it.
    double floodProgress_ = 0;
    bool hasCapturedLand_ = false;  // the player knows how, so the lesson ends
    double teachAt_ = 3;            // in match time
};

// Pipe: the player follows a spiral way between walls to the heart in the centre.
class Pipe : public Challenge {
public:
    Pipe(Field& field, uint64_t seed);
    void tick() override;
    double percentOf(const Snake& snake) const override;
    bool isWon() const override { return heartTouched_; }
    std::optional<SpawnPoint> playerSpawn() const override;

private:
    double angleOf(Vec2 at) const;  // with all turns of the way
    void warnOfWrongWay(double angle);
    bool heartTouched_ = false;
    int announcedPercent_ = 0;
};

// Ranked teams: the first team whose total length reaches the goal wins. From time to time, a golden dragon appears.
class RankedTeams : public Challenge {
public:
    RankedTeams(Field& field, uint64_t seed);
    void begin() override;
    void tick() override;
    bool isWon() const override;
    bool isCompetitor(const Snake& snake) const override { return snake.id != dragon_; }
    std::vector<int> titles(const Snake& snake) const override;

private:
    struct SnakeStats {
        int crashes = 0, dragons = 0;
        int streak = 0, longestStreak = 0;  // kills in quick succession
        int64_t lastKillTick = 0;
    };
    void onDeath(const Death& death);
    void onDragonKilled(int killer);
    void sumTeamLengths();
    void updatePlayersGrowth();
    void announceLead();
    void steerDragon();
    void sendHunter();
    bool inTeam(const Snake& snake) const;

    std::map<int, SnakeStats> snakeStats_;  // by snake
    double playersTeamGrowth_ = 0;          // share added to the growth of the players' teams, in the lowest tiers
    SnakeAi dragonAi_;
    int dragon_ = kNobody, dragonCount_ = 0;
    double nextDragonAt_, secondsToHunt_ = 0;             // in match time; until a random snake begins to hunt
    int announcedLeader_ = 1;                             // a team; its players have read that they lead
    int announcedLengthToGoal_ = Race::kSpurtLength + 1;  // the last length that was announced
};

// Black hole: the hole grows and pulls, and the best food lies at its rim. Beginners read how to win.
class BlackHole : public Challenge {
public:
    BlackHole(Field& field, uint64_t seed);
    void begin() override;
    void tick() override;
    std::vector<int> titles(const Snake& snake) const override;

private:
    struct Beginner {
        std::set<std::string> lessons;  // already shown
        int boostTicks = 0;
        bool fellIn = false;
        double nextLessonAt = 0, lastKillAt = -1e9;  // in match time
        bool knows(const std::string& lesson) const { return lessons.contains(lesson); }
    };
    void grow();
    void announce();
    void teach(const Player& player, Beginner& beginner);
    const std::string* dueLesson(const Player& player, const Beginner& beginner) const;
    bool isFallingIn(const Snake& snake) const;
    double remainsNear(Vec2 point) const;
    double distanceToRim(const Snake& snake) const { return snake.head.length() - world().hole.radius; }

    std::set<int> everDied_, reachedTon_;  // ids of snakes; `reachedTon_`: players who have read about their weight
    const bool guided_;                    // the player's first match
    std::map<int, Beginner> beginners_;    // by snake
    bool feastAnnounced_ = false;
};
}  // namespace arena
