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
// Channels for synthesised music. Pieces use them in turn, so that one can fade out while the next begins. Audio files
// don't need them.
constexpr int kMusicChannels = 2;
constexpr double kFade = 0.3;  // seconds in which a piece fades out

// Returns sounds/hc/getGold.json for "sound/hc/getGold.mp3".
std::string notesFile(const std::string& name) {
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
        if (chunk_) Mix_FreeChunk(chunk_);  // also stops it where it is still playing
    }
    Clip(const Clip&) = delete;
    Clip& operator=(const Clip&) = delete;

    Mix_Chunk* chunk() const { return chunk_; }

private:
    std::vector<int16_t> samples_;
    Mix_Chunk* chunk_ = nullptr;
};

// A piece of music. An audio file is read while it plays. Notes are first synthesised in a thread of their own.
class Piece : public std::enable_shared_from_this<Piece> {
public:
    Piece(std::string name, bool loop, int channel)
        : name_(std::move(name)), repeats_(loop ? -1 : 0), channel_(channel) {}
    ~Piece() {
        if (audioFile_) Mix_FreeMusic(audioFile_);
    }
    Piece(const Piece&) = delete;
    Piece& operator=(const Piece&) = delete;

    void begin() {
        if (ended_) return;
        delayed_ = Mix_FadingMusic() == MIX_FADING_OUT && !Files::fullPath(name_).empty();
        if (delayed_) {  // the mixer would block the game until the previous piece has faded out
            return Loop::postAfter(kFade, [weakThis = weak_from_this()] {
                if (const auto piece = weakThis.lock()) piece->begin();
            });
        }
        for (std::string path = Files::fullPath(name_); !path.empty(); path = Files::fallbackFor(path)) {
            audioFile_ = Mix_LoadMUS(path.c_str());
            if (!audioFile_) continue;
            Mix_PlayMusic(audioFile_, repeats_ == 0 ? 1 : repeats_);
            return;
        }
        Json notes = Files::readJson(notesFile(name_));
        const int playCount = playCounts_[name_], tuneCount = notes.isList() ? std::max(1, int(notes.size())) : 1;
        if (notes.isList()) notes = Json(notes[playCount % tuneCount]);
        const bool fromMiddle = repeats_ != 0 && notes["loop"].flag() && playCount / tuneCount % 2;
        synthesis_ =
            std::async(std::launch::async, [weakThis = weak_from_this(), name = name_, notes = std::move(notes),
                                            fromMiddle] { synthesiseAndPlay(weakThis, name, notes, fromMiddle); });
    }

    bool playing() const {
        if (delayed_) return true;
        return audioFile_ ? Mix_PlayingMusic() : synthesis_.valid() && (!clip_ || Mix_Playing(channel_));
    }
    // Destroying a piece while it is being synthesised would block the game.
    bool isBeingSynthesised() const {
        return synthesis_.valid() && synthesis_.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
    }
    // Ends the piece, even if it hasn't begun yet.
    void fadeOut() {
        constexpr int kMilliseconds = int(kFade * 1000);
        ended_ = true;
        if (audioFile_) Mix_FadeOutMusic(kMilliseconds);
        else if (clip_) Mix_FadeOutChannel(channel_, kMilliseconds);
    }

private:
    // Runs in the piece's own thread. The main thread then plays the samples.
    static void synthesiseAndPlay(const std::weak_ptr<Piece>& weakPiece, const std::string& name, const Json& notes,
                                  bool fromMiddle) {
        std::vector<int16_t> samples = synthesise(notes, kRate, name);
        const auto middle =
            samples.begin() + std::ptrdiff_t(samples.size() / 4 * 2);  // even: begins with a left sample
        if (fromMiddle) std::rotate(samples.begin(), middle, samples.end());
        Loop::post([weakPiece, samples = std::move(samples)]() mutable {
            if (const auto piece = weakPiece.lock()) piece->play(std::move(samples));
        });
    }
    void play(std::vector<int16_t> samples) {
        if (ended_) return;
        if (repeats_ != 0) ++playCounts_[name_];
        clip_ = std::make_unique<Clip>(std::move(samples));
        if (!clip_->chunk()) return;
        Mix_HaltChannel(channel_);  // it may still be fading out, and would keep its low volume
        Mix_Volume(channel_, volumeOf(Sound::musicVolume()));
        Mix_PlayChannel(channel_, clip_->chunk(), repeats_);
    }

    // How often each looping piece has been played. The tunes of a list are played in turn, and in every second round
    // from their middle. So players who never stay for long hear both halves.
    static inline std::map<std::string, int> playCounts_;

    std::string name_;
    int repeats_;  // -1: plays for ever
    int channel_;
    bool delayed_ = false, ended_ = false;
    Mix_Music* audioFile_ = nullptr;
    std::unique_ptr<Clip> clip_;
    std::future<void> synthesis_;
};

struct State {
    bool deviceOpen = false;  // false without an audio device, or if all is silent
    bool musicOn = true, effectsOn = true;
    double musicVolume = 1, effectVolume = 1;
    std::string music;
    int channel = 0;  // of the current piece
    std::shared_ptr<Piece> piece;
    std::vector<std::shared_ptr<Piece>> fading;
    std::map<std::string, std::unique_ptr<Clip>> effects;
    int searchPathVersion = 0;             // `Files::searchPathChanges()` when the effects were loaded
    std::array<int, kChannels> playing{};  // the number of the effect on each channel
    int lastEffect = 0;
};
State state;

// Frees a piece after it has faded out, and not before it has been synthesised.
void releaseLater(const std::weak_ptr<Piece>& weakPiece) {
    Loop::postAfter(2 * kFade, [weakPiece] {
        const auto piece = weakPiece.lock();
        if (piece && piece->isBeingSynthesised()) releaseLater(weakPiece);
        else std::erase(state.fading, piece);
    });
}

std::unique_ptr<Clip> load(const std::string& name) {
    for (std::string path = Files::fullPath(name); !path.empty(); path = Files::fallbackFor(path)) {
        if (auto clip = std::make_unique<Clip>(path); clip->chunk()) return clip;
    }
    return std::make_unique<Clip>(synthesise(Files::readJson(notesFile(name)), kRate, name));
}

Mix_Chunk* effectChunk(const std::string& file) {
    if (state.searchPathVersion != Files::searchPathChanges()) state.effects.clear();
    state.searchPathVersion = Files::searchPathChanges();
    auto& clip = state.effects[file];
    if (!clip) clip = load(file);
    return clip->chunk();
}
}  // namespace

namespace Sound {
bool exists(const std::string& name) {
    return !Files::fullPath(name).empty() || !Files::fullPath(notesFile(name)).empty();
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
    state.deviceOpen = true;
}

void close() {
    const bool opened = state.deviceOpen;
    if (opened) Mix_HaltChannel(-1);
    state = {};
    if (!opened) return;
    Mix_CloseAudio();
    Mix_Quit();
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

void playMusic(const std::string& file, bool loop) {
    if (!state.musicOn || file == currentMusic()) return;
    stopMusic();
    if (!exists(file)) return;
    state.music = file;
    if (!state.deviceOpen) return;
    state.channel = (state.channel + 1) % kMusicChannels;
    state.piece = std::make_shared<Piece>(file, loop, state.channel);
    state.piece->begin();
}

void stopMusic() {
    state.music.clear();
    const auto piece = std::exchange(state.piece, nullptr);
    if (!piece) return;
    piece->fadeOut();
    state.fading.push_back(piece);
    releaseLater(piece);
}

int playEffect(const std::string& file, bool loop) {
    if (!state.effectsOn || !exists(file)) return 0;
    if (!state.deviceOpen) return ++state.lastEffect;
    Mix_Chunk* chunk = effectChunk(file);
    const int channel = chunk ? Mix_PlayChannel(-1, chunk, loop ? -1 : 0) : -1;
    if (channel < 0) return 0;
    return state.playing[size_t(channel)] = ++state.lastEffect;
}

void stopEffect(int effect) {
    const auto channel = std::find(state.playing.begin(), state.playing.end(), effect);
    if (state.deviceOpen && effect && channel != state.playing.end())
        Mix_HaltChannel(int(channel - state.playing.begin()));
}

void stopEffects() {
    for (int channel = kMusicChannels; state.deviceOpen && channel < kChannels; ++channel) Mix_HaltChannel(channel);
}

double musicVolume() { return state.musicVolume; }
double effectVolume() { return state.effectVolume; }

void setMusicVolume(double volume) {
    state.musicVolume = std::clamp(volume, 0.0, 1.0);
    if (!state.deviceOpen) return;
    for (int channel = 0; channel < kMusicChannels; ++channel) Mix_Volume(channel, volumeOf(state.musicVolume));
    Mix_VolumeMusic(volumeOf(state.musicVolume));
}

void setEffectVolume(double volume) {
    state.effectVolume = std::clamp(volume, 0.0, 1.0);
    for (int channel = kMusicChannels; state.deviceOpen && channel < kChannels; ++channel) {
        Mix_Volume(channel, volumeOf(state.effectVolume));
    }
}

void setMusicOn(bool on) {
    state.musicOn = on;
    if (!on) stopMusic();
}

void setEffectsOn(bool on) {
    state.effectsOn = on;
    if (!on) stopEffects();
}

void pause(bool paused) {
    if (!state.deviceOpen) return;
    if (paused) {
        Mix_Pause(-1);
        Mix_PauseMusic();
    } else {
        Mix_Resume(-1);
        Mix_ResumeMusic();
    }
}

std::string currentMusic() { return state.piece && !state.piece->playing() ? "" : state.music; }
}  // namespace Sound
