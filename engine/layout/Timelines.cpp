// Plays the clips of layout files.
#include <algorithm>
#include <cmath>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/layout/LayoutFile.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Loop.h"

namespace {
constexpr double kFramesPerSecond = 60;
// Sixty steps of 1/60 s may add up to slightly less than 60 frames. Without this allowance such a
// clip would take one more tick.
constexpr double kTolerance = 1e-4;  // in frames, for rounding errors of the added steps

// A clip that plays on a node.
struct Player : RefCounted {
    struct Mover {
        // Points into the tracks of `clip`, so the player has to hold the clip for as long as it
        // has movers.
        const ClipTrack* track;
        Weak<Node> node;
    };
    Weak<Node> root;
    std::shared_ptr<const ClipData> clip;
    std::vector<Mover> movers;
    double frame = 0;
    bool loop = false;
    std::function<void()> ended;

    void showFrame() const {
        for (const Mover& mover : movers) {
            if (mover.node) mover.track->applyTo(*mover.node.get(), frame);
        }
    }
};

std::vector<Ref<Player>>& players() {
    static std::vector<Ref<Player>> all;
    return all;
}

std::shared_ptr<const ClipData> findClip(const std::string& layout, const std::string& name) {
    if (const LayoutFile* file = LayoutFile::find(layout)) {
        for (const auto& clip : file->clips) {
            if (clip->name == name) return clip;
        }
    }
    return nullptr;
}

Ref<Player> playerFor(Node* node, const std::string& layout, const std::string& name) {
    auto player = make<Player>();
    player->root = node;
    player->clip = findClip(layout, name);
    if (!player->clip) {
        Log::warnOnce("clip " + layout + name, "layout " + layoutName(layout) + " has no clip \"" + name + "\"");
        // The empty clip takes the normal way through `step`, so `ended` is called even though
        // nothing moves.
        player->clip = std::make_shared<ClipData>();
    }
    for (const ClipTrack& track : player->clip->tracks) {
        // A track without a node name moves the root itself. A track whose node isn't found is
        // left out, and the others still play.
        if (Node* moved = track.node.empty() ? node : node->find(track.node).get())
            player->movers.push_back({&track, moved});
    }
    player->frame = player->clip->start;
    return player;
}

// A looping clip that has started by itself continues beside another clip, unless both change the same property of a
// node.
bool canPlayTogether(const Player& automatic, const Player& other) {
    return automatic.clip->automatic && automatic.loop &&
           std::ranges::none_of(other.movers, [&](const Player::Mover& mover) {
               return std::ranges::any_of(automatic.movers, [&](const Player::Mover& automaticMover) {
                   return mover.node.get() == automaticMover.node.get() &&
                          mover.track->property == automaticMover.track->property;
               });
           });
}

// The motion is only marked as ended here. Callers hold their own reference, because this one
// gives up the list's.
void drop(const Player* player) {
    Loop::removeMotion(player);
    std::erase_if(players(), [&](const Ref<Player>& entry) { return entry == player; });
}

void step(const Ref<Player>& player, double seconds) {
    if (!isValid(player->root)) return drop(player);
    // Outside the scene the frame doesn't advance, so the clip pauses and later goes on from the
    // same place.
    if (!player->root->isInScene()) return;
    double start = player->clip->start, end = player->clip->end;
    player->frame += seconds * kFramesPerSecond;
    if (player->frame < end - kTolerance) return player->showFrame();
    if (player->loop && end > start) {
        // Keeps the time that went past the end: with start 10 and end 70, frame 71.5 becomes
        // 11.5. `max` covers a frame that lies within the tolerance just before the end, which
        // would otherwise land before the start.
        player->frame = start + std::fmod(std::max(0.0, player->frame - end), end - start);
        return player->showFrame();
    }
    player->frame = end;
    player->showFrame();
    // The player leaves the list before `ended` runs, so the callback can play a new clip on the
    // node and `isPlaying` no longer counts this one.
    drop(player);
    if (player->ended) player->ended();
}
}  // namespace

namespace Timelines {

const ClipData* clip(const std::string& layout, const std::string& name) { return findClip(layout, name).get(); }

void play(Node* node, const std::string& layout, const std::string& clip, bool loop, std::function<void()> ended) {
    if (!node) return;
    Ref<Player> player = playerFor(node, layout, clip);
    // Goes through a copy, since `drop` erases from the list.
    for (const Ref<Player>& playing : std::vector(players())) {
        if (playing->root.get() == node && !canPlayTogether(*playing, *player)) drop(playing);
    }
    player->loop = loop;
    player->ended = std::move(ended);
    // The motion gets its first step in a later tick, so the first frame is shown at once. Until
    // then the node would stay in its old state.
    player->showFrame();
    players().push_back(player);
    Loop::addMotion(player, [player](double seconds) { step(player, seconds); });
}

bool isPlaying(const Node* node) {
    return std::any_of(players().begin(), players().end(),
                       [&](const Ref<Player>& player) { return player->root.get() == node; });
}

void reset() {
    for (const Ref<Player>& player : std::vector(players())) drop(player);
}
}  // namespace Timelines
