#pragma once
// What makes the arena feel alive: sparks where something was eaten, foam behind who boosts, dizzy heads of the fallen,
// a bulge that runs down the player's body after a good bite.

#include <string>
#include <vector>

#include "native/arena/Art.h"
#include "native/arena/Match.h"

namespace arena {
struct Spark {
    enum class Kind : uint8_t { spark, crumb, ring, glow, foam, sweet } kind;  // a crumb lies below the snakes
    Vec2 at, speed;
    Color color;
    double size, growth;  // points, and points a second
    double life, age = 0;
    int foodVariant = 0;  // of a sweet, as food has it
    double progress() const { return age / life; }
};

// The head of a snake that has just crashed.
struct CrashedHead {
    int skin;
    Vec2 at;
    double radius, age = 0;
};
inline constexpr double kCrashedHeadSeconds = 1.3;

class Effects {
public:
    Effects(Match& match, Art& art) : match_(match), art_(art), chance_(1) {}

    void tick();
    const std::vector<Spark>& sparks() const { return sparks_; }
    const std::vector<CrashedHead>& crashedHeads() const { return crashedHeads_; }
    double pulse(int snake) const;     // 0..1: its head has just snapped at something
    double bulge(double along) const;  // of the player's body: how much thicker, so far behind the head
    double lotusProgress() const { return lotusProgress_; }  // 0..1: a lotus opens below the player, who is back
    int culprit() const { return culprit_; }                 // whom the player has run into, until it is back

private:
    void moveSparks(double tick);
    void moveBites();
    void showWorldEvents();
    void onBite(const Bite& bite);
    void onDeath(const Death& death);
    void triumph(Vec2 at, double size);
    void celebrate();
    void showPlayerEvents();
    void onSpared(const Snake& snake);
    void addFoam(const Snake& snake);
    void playBiteSound(const Bite& bite);
    void addBurst(Vec2 at, Color color, int count, double speed, double size, Spark::Kind kind = Spark::Kind::spark,
                  int look = 0);

    Match& match_;
    Art& art_;
    Chance chance_;
    std::vector<Spark> sparks_;
    std::vector<CrashedHead> crashedHeads_;
    std::vector<double> pulses_, bulges_;
    int note_ = 0;  // of the tune that eating plays
    int64_t lastBite_ = 0, lastSound_ = 0, lastFeast_ = 0;
    bool hunted_ = false, boosted_ = false, wasAlive_ = true, ended_ = false;
    int culprit_ = kNobody;
    double lotusProgress_ = 1;
};
}  // namespace arena
