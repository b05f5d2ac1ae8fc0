#include "engine/sound/Sound.h"

#include <SDL.h>
#include <SDL_mixer.h>

#include <filesystem>
#include <future>
#include <map>

#include "engine/base/Log.h"
#include "engine/io/Fallback.h"
#include "engine/io/Files.h"
#include "engine/scene/Loop.h"
#include "engine/sound/Synth.h"

namespace {
constexpr int kRate = 44100, kChannels = 24, kBuffer = 1024;
// Of pieces that are played from notes, in turn, so that one can fade while the next begins. Recordings have a road of
// their own.
constexpr int kMusicChannels = 2;
constexpr double kFade = 0.3;  // seconds in which a piece ends that another one follows

// "sound/hc/getGold.mp3" is a file of that name in the search paths, or else declared in sounds/hc/getGold.json.
std::string declaration(const std::string& name) {
    const std::string folder = "sound/";
    const std::string inside = name.compare(0, folder.size(), folder) == 0 ? name.substr(folder.size()) : name;
    return "sounds/" + std::filesystem::path(inside).replace_extension(".json").string();
}

int volumeOf(double share) { return int(std::lround(share * MIX_MAX_VOLUME)); }

// A whole sound in memory.
class Clip {
public:
    explicit Clip(const std::string& file) : chunk_(Mix_LoadWAV(file.c_str())) {}
    explicit Clip(std::vector<int16_t> samples) : samples_(std::move(samples)) {
        chunk_ =
            Mix_QuickLoad_RAW(reinterpret_cast<Uint8*>(samples_.data()), Uint32(samples_.size() * sizeof(int16_t)));
    }
    ~Clip() {
        if (chunk_) Mix_FreeChunk(chunk_);  // silences it where it still plays
    }
    Clip(const Clip&) = delete;
    Clip& operator=(const Clip&) = delete;

    Mix_Chunk* chunk() const { return chunk_; }

private:
    std::vector<int16_t> samples_;
    Mix_Chunk* chunk_ = nullptr;
};

// A piece of music. A recording is read while it plays. From notes it takes a moment to make, so
// that is done on the side.
class Piece : public std::enable_shared_from_this<Piece> {
public:
    Piece(std::string name, bool loop, int channel)
        : name_(std::move(name)), repeats_(loop ? -1 : 0), channel_(channel) {}
    ~Piece() {
        if (recording_) Mix_FreeMusic(recording_);
    }
    Piece(const Piece&) = delete;
    Piece& operator=(const Piece&) = delete;

    void begin() {
        if (ended_) return;
        delayed_ = Mix_FadingMusic() == MIX_FADING_OUT && !Files::fullPath(name_).empty();
        if (delayed_) {  // the mixer would stop the game until the last one has ended
            return Loop::postAfter(kFade, [look = weak_from_this()] {
                if (const auto piece = look.lock()) piece->begin();
            });
        }
        for (std::string path = Files::fullPath(name_); !path.empty(); path = Files::fallbackFor(path)) {
            recording_ = Mix_LoadMUS(path.c_str());
            if (!recording_) continue;
            Mix_PlayMusic(recording_, repeats_ == 0 ? 1 : repeats_);
            return;
        }
        Json notes = Files::readJson(declaration(name_));
        const int begun = begun_[name_], all = notes.isList() ? std::max(1, int(notes.size())) : 1;
        if (notes.isList()) notes = Json(notes[begun % all]);
        const bool halfway = repeats_ != 0 && notes["loop"].flag() && begun / all % 2;
        making_ =
            std::async(std::launch::async, [look = weak_from_this(), name = name_, notes = std::move(notes), halfway] {
                std::vector<int16_t> samples = synthesise(notes, kRate, name);
                const auto middle = samples.begin() + std::ptrdiff_t(samples.size() / 4 * 2);  // of both sides
                if (halfway) std::rotate(samples.begin(), middle, samples.end());
                Loop::post([look, samples = std::move(samples)]() mutable {
                    if (const auto piece = look.lock()) piece->play(std::move(samples));
                });
            });
    }

    bool playing() const {
        if (delayed_) return true;
        return recording_ ? Mix_PlayingMusic() : making_.valid() && (!notes_ || Mix_Playing(channel_));
    }
    // Whoever lets it go now waits until that has ended.
    bool beingMade() const {
        return making_.valid() && making_.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
    }
    // For good, also when it has not begun yet.
    void fadeOut() {
        constexpr int kMilliseconds = int(kFade * 1000);
        ended_ = true;
        if (recording_) Mix_FadeOutMusic(kMilliseconds);
        else if (notes_) Mix_FadeOutChannel(channel_, kMilliseconds);
    }

private:
    void play(std::vector<int16_t> samples) {
        if (ended_) return;
        if (repeats_ != 0) ++begun_[name_];
        notes_ = std::make_unique<Clip>(std::move(samples));
        if (!notes_->chunk()) return;
        Mix_HaltChannel(channel_);  // it may still fade, and would stay as low as it is by then
        Mix_Volume(channel_, volumeOf(Sound::musicVolume()));
        Mix_PlayChannel(channel_, notes_->chunk(), repeats_);
    }

    // How often each loop has begun. Each time a list's next tune is heard, and when all have been, they begin in their
    // middle, so that their second half is heard, too, where nobody stays for long.
    static inline std::map<std::string, int> begun_;

    std::string name_;
    int repeats_;  // as the mixer counts them; -1: for ever
    int channel_;
    bool delayed_ = false, ended_ = false;
    Mix_Music* recording_ = nullptr;
    std::unique_ptr<Clip> notes_;
    std::future<void> making_;
};

struct Player {
    bool deviceOpen = false;  // there is a device, and it is wanted
    bool musicOn = true, effectsOn = true;
    double musicVolume = 1, effectVolume = 1;
    std::string music;
    int channel = 0;  // of the last piece
    std::shared_ptr<Piece> piece;
    std::vector<std::shared_ptr<Piece>> fading;
    std::map<std::string, std::unique_ptr<Clip>> effects;
    int searchPaths = 0;  // the state of the search paths that the effects were found in
    std::array<int, kChannels> playing{};
    int lastEffect = 0;
};
Player player;

void releaseLater(const std::weak_ptr<Piece>& look) {
    Loop::postAfter(2 * kFade, [look] {
        const auto piece = look.lock();
        if (piece && piece->beingMade()) releaseLater(look);
        else std::erase(player.fading, piece);
    });
}

std::unique_ptr<Clip> load(const std::string& name) {
    for (std::string path = Files::fullPath(name); !path.empty(); path = Files::fallbackFor(path)) {
        if (auto clip = std::make_unique<Clip>(path); clip->chunk()) return clip;
    }
    return std::make_unique<Clip>(synthesise(Files::readJson(declaration(name)), kRate, name));
}

Mix_Chunk* effectChunk(const std::string& file) {
    if (player.searchPaths != Files::searchPathChanges()) player.effects.clear();
    player.searchPaths = Files::searchPathChanges();
    auto& clip = player.effects[file];
    if (!clip) clip = load(file);
    return clip->chunk();
}
}  // namespace

namespace Sound {
bool exists(const std::string& name) {
    return !Files::fullPath(name).empty() || !Files::fullPath(declaration(name)).empty();
}

void open(bool silent) {
    close();
    if (silent) return;
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0 || Mix_OpenAudio(kRate, AUDIO_S16SYS, 2, kBuffer) != 0) {
        Log::info(std::string("no sound: ") + SDL_GetError());
        return;
    }
    Mix_Init(MIX_INIT_MP3 | MIX_INIT_OGG);
    Mix_AllocateChannels(kChannels);
    Mix_ReserveChannels(kMusicChannels);
    player.deviceOpen = true;
}

void close() {
    const bool opened = player.deviceOpen;
    if (opened) Mix_HaltChannel(-1);
    player = {};
    if (!opened) return;
    Mix_CloseAudio();
    Mix_Quit();
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

void playMusic(const std::string& file, bool loop) {
    if (!player.musicOn || file == currentMusic()) return;
    stopMusic();
    if (!exists(file)) return;
    player.music = file;
    if (!player.deviceOpen) return;
    player.channel = (player.channel + 1) % kMusicChannels;
    player.piece = std::make_shared<Piece>(file, loop, player.channel);
    player.piece->begin();
}

void stopMusic() {
    player.music.clear();
    const auto piece = std::exchange(player.piece, nullptr);
    if (!piece) return;
    piece->fadeOut();
    player.fading.push_back(piece);
    releaseLater(piece);
}

int playEffect(const std::string& file, bool loop) {
    if (!player.effectsOn || !exists(file)) return 0;
    if (!player.deviceOpen) return ++player.lastEffect;
    Mix_Chunk* chunk = effectChunk(file);
    const int channel = chunk ? Mix_PlayChannel(-1, chunk, loop ? -1 : 0) : -1;
    if (channel < 0) return 0;
    return player.playing[size_t(channel)] = ++player.lastEffect;
}

void stopEffect(int effect) {
    const auto channel = std::find(player.playing.begin(), player.playing.end(), effect);
    if (player.deviceOpen && effect && channel != player.playing.end())
        Mix_HaltChannel(int(channel - player.playing.begin()));
}

void stopEffects() {
    for (int channel = kMusicChannels; player.deviceOpen && channel < kChannels; ++channel) Mix_HaltChannel(channel);
}

double musicVolume() { return player.musicVolume; }
double effectVolume() { return player.effectVolume; }

void setMusicVolume(double volume) {
    player.musicVolume = std::clamp(volume, 0.0, 1.0);
    if (!player.deviceOpen) return;
    for (int channel = 0; channel < kMusicChannels; ++channel) Mix_Volume(channel, volumeOf(player.musicVolume));
    Mix_VolumeMusic(volumeOf(player.musicVolume));
}

void setEffectVolume(double volume) {
    player.effectVolume = std::clamp(volume, 0.0, 1.0);
    for (int channel = kMusicChannels; player.deviceOpen && channel < kChannels; ++channel) {
        Mix_Volume(channel, volumeOf(player.effectVolume));
    }
}

void setMusicOn(bool on) {
    player.musicOn = on;
    if (!on) stopMusic();
}

void setEffectsOn(bool on) {
    player.effectsOn = on;
    if (!on) stopEffects();
}

void pause(bool paused) {
    if (!player.deviceOpen) return;
    paused ? Mix_Pause(-1) : Mix_Resume(-1);
    paused ? Mix_PauseMusic() : Mix_ResumeMusic();
}

std::string currentMusic() { return player.piece && !player.piece->playing() ? "" : player.music; }
}  // namespace Sound
