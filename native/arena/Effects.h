#pragma once
// Shows what happens in a match, and plays its sounds: sparks at a bite, foam beside boosting snakes, dizzy heads of
// dead ones, and a bulge that runs down the player's body after a bite.

#include <string>
#include <vector>

#include "native/arena/Art.h"
#include "native/arena/Match.h"

namespace arena {
struct Spark {
    // Crumbs, rings and foam are drawn below the snakes.
    enum class Kind : uint8_t { spark, crumb, ring, glow, foam, sweet } kind;
    Vec2 at, speed;
    Color color;
    double size, growth;  // points, and points per second
    double life, age = 0;
    int foodVariant = 0;  // of a sweet: an index into `Art::food`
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
    double pulse(int snake) const;        // 0..1: its head has just bitten something
    double bulge(double distance) const;  // how much thicker the player's body is, at this distance behind the head
    double lotusProgress() const { return lotusProgress_; }  // 0..1: a lotus opens below the player after a revival
    int playerKiller() const { return playerKiller_; }       // until the player revives

private:
    void moveSparks(double seconds);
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
                  int foodVariant = 0);

    Match& match_;
    Art& art_;
    Chance chance_;
    std::vector<Spark> sparks_;
    std::vector<CrashedHead> crashedHeads_;
    std::vector<double> pulses_, bulges_;
    int note_ = 0;  // index into the tune that plays while the player eats
    int64_t lastBite_ = 0, lastSound_ = 0, lastFeast_ = 0;
    bool hunted_ = false, boosted_ = false, wasAlive_ = true, ended_ = false;
    int playerKiller_ = kNobody;
    double lotusProgress_ = 1;
};
}  // namespace arena
