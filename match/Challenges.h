#pragma once
// The challenges of the single modes.

#include <map>
#include <set>

#include "match/Challenge.h"
#include "match/Mind.h"

namespace arena {
class FireRain : public Challenge {
public:
    FireRain(Field& field, uint64_t seed);
    void tick() override;
    void back() override;

private:
    enum class Weather : uint8_t { none, rain, storm, feast };
    void guide();
    void rain(double now);
    void fall(bool onTheWay, bool mayBeBomb);
    void dropGift();
    void takeGifts();
    void answer();

    const bool guided_;
    int fire_, bombs_;  // the player's own, still unused
    Weather weather_ = Weather::none;
    int fallen_ = 0;
    double due_ = 1, giftDue_, answerDue_ = 0;  // seconds
};

// Melee: each kill makes furious for a moment. The match is won with so many kills.
class Brawl : public Challenge {
public:
    using Challenge::Challenge;
    void tick() override;
    void killed(const Death& death) override;
    bool won() const override;

private:
    int added_ = 0;  // more snakes, that came later
};

// Screen domination: who touches the own body has circled a piece of land.
class Conquest : public Challenge {
public:
    Conquest(Field& field, uint64_t seed);
    void tick() override;
    double share(const Snake& snake) const override;
    bool won() const override { return flood_ > 1; }
    bool closes() const override { return flood_ > 0; }

private:
    void fallen(const Death& death);
    void touches(Snake& snake);
    void take(const Snake& snake, double along);
    void flood();
    void teach();

    int squares_ = 0;           // inside the border
    std::vector<int> pauses_;   // ticks, by snake, until it can close the next circle
    std::vector<int> circles_;  // ticks, by snake, until a rival draws one
    double flood_ = 0;          // 0..1: how far the rest has taken the player's colour; above: all
    bool knows_ = false;        // the player, how land is won
    double teachAt_ = 10;       // seconds
};

// Pipe: a winding way between walls, to its heart.
class Pipe : public Challenge {
public:
    Pipe(Field& field, uint64_t seed);
    void tick() override;
    double share(const Snake& snake) const override;
    bool won() const override { return touched_; }
    std::optional<Spot> spot() const override;

private:
    double angleOf(Vec2 at) const;  // with all its turns
    bool touched_ = false;          // the heart
    int told_ = 0;
};

// Ranked teams: the first whose lengths add up to the goal wins. Now and then a golden dragon roams the field.
class Regatta : public Challenge {
public:
    Regatta(Field& field, uint64_t seed);
    void begin() override;
    void tick() override;
    bool won() const override;
    bool plays(const Snake& snake) const override { return snake.id != dragon_; }
    std::vector<int> titles(const Snake& snake) const override;

private:
    struct Deeds {
        int crashes = 0, dragons = 0;
        int row = 0, longestRow = 0;  // of kills
        int64_t lastKill = 0;
    };
    void fallen(const Death& death);
    void felled(int killer);
    void count();
    void tellLead();
    void roam();
    void sendHunter();
    bool inTeam(const Snake& snake) const;

    std::map<int, Deeds> deeds_;  // by snake
    Mind mind_;                   // the dragon's
    int dragon_ = kNobody, dragons_ = 0;
    double dragonDue_, huntDue_ = 0;  // seconds
    int lead_ = 1;                    // the team that was told last
    int missing_ = Race::kSpurt + 1;  // points, as they were called out last
};

// Black hole: it grows and pulls, and the best sweets lie at its rim.
class Pit : public Challenge {
public:
    Pit(Field& field, uint64_t seed);
    void tick() override;
    std::vector<int> titles(const Snake& snake) const override;

private:
    void teach();
    std::set<int> fallen_, tons_;  // snakes that have died; that have been told of their weight
    const bool still_;             // for whoever plays for the first time
    int taught_ = 0;               // of the words that such a one reads
    double readAt_ = 0;            // when the last of them has been read, in seconds
    bool pulled_ = false, sank_ = false, lighter_ = false;
    bool last_ = false;
};
}  // namespace arena
