#pragma once
// The challenges of the single modes.

#include <map>
#include <set>

#include "match/Challenge.h"
#include "match/SnakeAi.h"

namespace arena {
class Survival : public Challenge {
public:
    Survival(Field& field, uint64_t seed);
    void tick() override;
    void onPlayerRevived() override;

private:
    enum class Weather : uint8_t { none, rain, storm, feast };
    void dropGuideStrike();
    void updateWeather(double now);
    void dropStrike(bool onTheWay, bool mayBeBomb);
    void dropHelmet();
    void collectHelmets();
    void strikeBack();

    const bool guided_;
    int fireballs_, bombs_;  // the player's own, still unused
    Weather weather_ = Weather::none;
    int droppedStrikes_ = 0;
    double secondsToGuideStrike_ = 1, secondsToHelmet_, secondsToAnswer_ = 0;  // seconds
};

// Melee: each kill makes furious for a moment. The match is won with so many kills.
class Melee : public Challenge {
public:
    using Challenge::Challenge;
    void tick() override;
    void onPlayerKill(const Death& death) override;
    bool won() const override;

private:
    int added_ = 0;  // more snakes, that came later
};

// Screen domination: who touches the own body has circled a piece of land.
class Domination : public Challenge {
public:
    Domination(Field& field, uint64_t seed);
    void tick() override;
    double percentOf(const Snake& snake) const override;
    bool won() const override { return floodProgress_ > 1; }
    bool isEnding() const override { return floodProgress_ > 0; }

private:
    void onDeath(const Death& death);
    void checkCircle(Snake& snake);
    void captureLand(const Snake& snake, double along);
    void flood();
    void teach();

    int squares_ = 0;                    // inside the border
    std::vector<int> captureCooldowns_;  // ticks, by snake, until it can close the next circle
    std::vector<int> rivalCircleTicks_;  // ticks, by snake, until a rival draws one
    double floodProgress_ = 0;           // 0..1: how far the rest has taken the player's colour; above: all
    bool hasCapturedLand_ = false;       // the player, how land is won
    double teachAt_ = 10;                // seconds
};

// Pipe: a winding way between walls, to its heart.
class Pipe : public Challenge {
public:
    Pipe(Field& field, uint64_t seed);
    void tick() override;
    double percentOf(const Snake& snake) const override;
    bool won() const override { return heartTouched_; }
    std::optional<SpawnPoint> playerSpawn() const override;

private:
    double angleOf(Vec2 at) const;  // with all its turns
    bool heartTouched_ = false;     // the heart
    int announcedPercent_ = 0;
};

// Ranked teams: the first whose lengths add up to the goal wins. Now and then a golden dragon roams the field.
class RankedTeams : public Challenge {
public:
    RankedTeams(Field& field, uint64_t seed);
    void begin() override;
    void tick() override;
    bool won() const override;
    bool isCompetitor(const Snake& snake) const override { return snake.id != dragon_; }
    std::vector<int> titles(const Snake& snake) const override;

private:
    struct SnakeStats {
        int crashes = 0, dragons = 0;
        int row = 0, longestRow = 0;  // of kills
        int64_t lastKill = 0;
    };
    void onDeath(const Death& death);
    void onDragonKilled(int killer);
    void sumTeamLengths();
    void announceLead();
    void steerDragon();
    void sendHunter();
    bool inTeam(const Snake& snake) const;

    std::map<int, SnakeStats> snakeStats_;  // by snake
    SnakeAi dragonAi_;                      // the dragon's
    int dragon_ = kNobody, dragonCount_ = 0;
    double nextDragonAt_, secondsToHunt_ = 0;             // seconds
    int announcedLeader_ = 1;                             // the team that was told last
    int announcedLengthToGoal_ = Race::kSpurtLength + 1;  // points, as they were called out last
};

// Black hole: it grows and pulls, and the best sweets lie at its rim.
class BlackHole : public Challenge {
public:
    BlackHole(Field& field, uint64_t seed);
    void tick() override;
    std::vector<int> titles(const Snake& snake) const override;

private:
    void teach();
    std::set<int> everDied_, reachedTon_;  // snakes that have died; that have been told of their weight
    const bool guided_;                    // for whoever plays for the first time
    int lessonsShown_ = 0;                 // of the words that such a one reads
    double teachAt_ = 0;                   // when the last of them has been read, in seconds
    bool pullExplained_ = false, fellIn_ = false, lossExplained_ = false;
    bool feastAnnounced_ = false;
};
}  // namespace arena
