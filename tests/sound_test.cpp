// Sounds made from notes, and what the players let through.
#include <gtest/gtest.h>

#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/sound/Sound.h"
#include "engine/sound/Synth.h"
#include "tests/disk.h"
#include "tests/waiting.h"

namespace {
constexpr int kRate = 44100;

std::vector<int> leftSide(const std::string& json) {
    const auto samples = synthesise(Json::parse(json), kRate, "test");
    std::vector<int> left;
    for (size_t i = 0; i < samples.size(); i += 2) left.push_back(samples[i]);
    return left;
}

// Hz, from how often the wave rises through zero.
double pitch(const std::vector<int>& wave, double from, double to) {
    int rises = 0;
    for (size_t i = size_t(from * kRate); i < size_t(to * kRate); ++i) rises += wave[i] < 0 && wave[i + 1] >= 0;
    return rises / (to - from);
}

int loudest(const std::vector<int>& wave, double from, double to) {
    int peak = 0;
    for (size_t i = size_t(from * kRate); i < size_t(to * kRate); ++i) peak = std::max(peak, std::abs(wave[i]));
    return peak;
}
}  // namespace

TEST(Synth, PlaysTheWrittenNotesForTheirTime) {
    // At 120 beats a minute a quarter lasts half a second.
    const auto wave = leftSide(R"({"notes": "A4/4 - | C5/2 Bb3/8.", "wave": "triangle", "volume": 0.5})");
    EXPECT_NEAR(pitch(wave, 0.05, 0.45), 440, 5);
    EXPECT_LT(loudest(wave, 0.7, 0.95), 10);
    EXPECT_NEAR(pitch(wave, 1.05, 1.95), 523, 5);
    EXPECT_NEAR(pitch(wave, 2.05, 2.35), 233, 5);
    EXPECT_NEAR(loudest(wave, 0, 2.3), 0.4 * 32767, 700);
    EXPECT_LT(loudest(wave, 2.5, 2.9), 10);
}

TEST(Synth, LoopsWithoutAGap) {
    const auto wave = leftSide(
        R"({"loop": true, "echo": 0.3, "voices": [{"notes": "C5/4 E5 G5 C6", "wave": "bell"}, {"notes": "C3/4"}]})");
    ASSERT_EQ(wave.size(), size_t(2 * kRate));
    int step = 0;
    for (size_t i = 1; i < wave.size(); ++i) step = std::max(step, std::abs(wave[i] - wave[i - 1]));
    EXPECT_LE(std::abs(wave.front() - wave.back()), step);
    EXPECT_GT(loudest(wave, 0, 0.004), 300);  // the last note still rings in the first milliseconds
}

TEST(Synth, SkipsWhatIsNoNote) {
    const int before = Log::warnings();
    EXPECT_GT(loudest(leftSide(R"({"notes": "H5/8 X C5"})"), 0.5, 0.7), 1000);
    EXPECT_EQ(Log::warnings(), before + 2);
    EXPECT_EQ(loudest(leftSide("{}"), 0, 0.5), 0);
}

TEST(Sound, KeepsTrackWhileSilent) {
    Files::setSearchPaths({"res"});
    Sound::open(true);
    Sound::playMusic("sound/bg.mp3");
    EXPECT_EQ(Sound::currentMusic(), "sound/bg.mp3");
    Sound::playMusic("sound/missing.mp3");
    EXPECT_EQ(Sound::currentMusic(), "");
    EXPECT_EQ(Sound::playEffect("sound/missing.mp3"), 0);
    EXPECT_NE(Sound::playEffect("sound/click_but.mp3"), 0);
    Sound::setEffectsOn(false);
    EXPECT_EQ(Sound::playEffect("sound/click_but.mp3"), 0);
    Sound::playMusic("sound/bg.mp3");
    Sound::setMusicOn(false);
    EXPECT_EQ(Sound::currentMusic(), "");
    Sound::playMusic("sound/bg.mp3");
    EXPECT_EQ(Sound::currentMusic(), "");
    Sound::close();
    Files::reset();
}

namespace {
// The loudspeaker is a file here, so that a test can listen.
class Loudspeaker : public testing::Test {
protected:
    Loudspeaker() {
        Clock::useDevice();
        Files::makeFolder(own_.path + "sounds");
        Files::write(own_.path + "sounds/hum.json", R"({"notes": "A3/8 A3", "loop": true})");  // made in no time
        Files::write(own_.path + "sounds/drone.json", R"({"notes": "A3/8 A3", "loop": true})");
        Files::write(own_.path + "sounds/halves.json",  // low, then high; the second voice is more on the left
                     R"({"loop": true, "voices": [{"notes": "-/1"}, {"notes": "C4/2 C6"}]})");
        Files::write(own_.path + "sounds/tunes.json",
                     R"([{"loop": true, "voices": [{"notes": "-/1"}, {"notes": "C4/2 C6"}]},
                         {"loop": true, "voices": [{"notes": "-/1"}, {"notes": "A4/2 A5"}]}])");
        Files::write(own_.path + "sounds/none.json", "[]");
        Files::write(own_.path + "sounds/slow.json",  // made in a second or more
                     R"({"loop": true, "tempo": 960, "voices": [{"notes": "-/0.01"},
                         {"notes": "C4+D4+E4+G4+A4/64", "wave": "bell"}]})");
        setenv("SDL_AUDIODRIVER", "disk", 1);
        setenv("SDL_DISKAUDIOFILE", speaker_.c_str(), 1);
        Files::setSearchPaths({own_.path, "res"});
        Sound::open(false);
    }
    ~Loudspeaker() override {
        Sound::close();
        unsetenv("SDL_AUDIODRIVER");
        Loop::reset();
    }
    std::string heard() const { return Files::read(speaker_).value_or(""); }
    const std::function<bool()> audible = [this] {
        const std::string all = heard();
        constexpr size_t kMoment = 8000;  // bytes
        return all.size() > kMoment && all.find_first_not_of('\0', all.size() - kMoment) != std::string::npos;
    };
    const std::function<bool()> silent = [this] { return !audible(); };
    // Plays a piece for a moment, and tells how high its beginning is.
    double begins(const std::string& piece, bool loop = true) {
        const size_t before = heard().size();
        Sound::playMusic("sound/" + piece + ".mp3", loop);
        std::string sound;
        constexpr size_t kHalfASecond = kRate * 2;
        EXPECT_TRUE(waitUntil([&] {
            const std::string all = heard();
            const size_t start = all.find_first_not_of('\0', before);
            if (start == std::string::npos || all.size() < start + kHalfASecond) return false;
            sound = all.substr(start / 4 * 4, kHalfASecond);
            return true;
        }));
        std::vector<int> left, right;
        for (size_t i = 0; i + 3 < sound.size(); i += 2)
            (i % 4 ? right : left).push_back(int16_t(uint8_t(sound[i]) | uint8_t(sound[i + 1]) << 8));
        EXPECT_GT(loudest(left, 0.1, 0.4), 1.2 * loudest(right, 0.1, 0.4));
        Sound::stopMusic();
        EXPECT_TRUE(waitUntil(silent));
        return pitch(left, 0.1, 0.4);
    }

private:
    OwnFolder own_;
    const std::string speaker_ = own_.path + "speaker";
};
}  // namespace

TEST_F(Loudspeaker, PlaysMusicAndEffects) {
    const int effect = Sound::playEffect("sound/bg.mp3", true);
    EXPECT_TRUE(waitUntil(audible));
    Sound::stopEffect(effect);
    EXPECT_TRUE(waitUntil(silent));
    Sound::playMusic("sound/bgfight.mp3");
    EXPECT_TRUE(waitUntil(audible));
    Sound::pause(true);
    EXPECT_TRUE(waitUntil(silent));
    Sound::pause(false);
    EXPECT_TRUE(waitUntil(audible));
    Sound::setMusicVolume(0);
    EXPECT_TRUE(waitUntil(silent));
}

// A wave that is cut off clicks.
TEST_F(Loudspeaker, MusicFadesWhenItEnds) {
    Sound::playMusic("sound/hum.mp3");
    EXPECT_TRUE(waitUntil(audible));
    const size_t before = heard().size();
    Sound::stopMusic();
    EXPECT_EQ(Sound::currentMusic(), "");
    EXPECT_TRUE(waitUntil(silent));
    const std::string all = heard();
    const size_t end = all.find_last_not_of('\0');
    constexpr size_t kBytesASecond = 44100 * 4;
    EXPECT_GT(end, before + kBytesASecond / 20);  // a busy machine writes less in the same time

    // One that has been left before it was ready is never heard.
    Sound::playMusic("sound/hum.mp3");
    Sound::stopMusic();
    EXPECT_FALSE(waitUntil(audible, 1));
}

TEST_F(Loudspeaker, TheGameGoesOnWhileAPieceIsMadeThatHasBeenLeft) {
    auto threads = [] { return std::ranges::distance(std::filesystem::directory_iterator("/proc/self/task")); };
    Sound::playMusic("sound/slow.mp3");
    Sound::stopMusic();
    const double faded = Clock::uptime() + 0.7;
    EXPECT_TRUE(waitUntil([&] { return Clock::uptime() > faded; }));
    const auto busy = threads();
    EXPECT_TRUE(waitUntil([&] { return threads() < busy; }));  // one still made it
}

// Nobody stays in the hall for as long as its piece.
TEST_F(Loudspeaker, ALoopBeginsByTurnsAtItsStartAndInItsMiddle) {
    EXPECT_NEAR(begins("halves"), 262, 10);
    EXPECT_NEAR(begins("halves"), 1047, 20);
    EXPECT_NEAR(begins("halves", false), 262, 10);
}

TEST_F(Loudspeaker, EachTimeAnotherTuneOfAListIsHeard) {
    EXPECT_NEAR(begins("tunes"), 262, 10);
    EXPECT_NEAR(begins("tunes"), 440, 10);
    EXPECT_NEAR(begins("tunes", false), 262, 10);
    Sound::playMusic("sound/tunes.mp3");  // nobody has heard it
    Sound::stopMusic();
    EXPECT_NEAR(begins("tunes"), 1047, 20);
    EXPECT_NEAR(begins("tunes"), 880, 20);
    Sound::playMusic("sound/none.mp3");
    EXPECT_FALSE(waitUntil(audible, 0.3));
}

// The place changes often, and each piece begins where another may still fade.
TEST_F(Loudspeaker, EachPieceIsAsLoudAsTheFirst) {
    auto peak = [this] {
        const std::string all = heard();
        const size_t from = all.size() - std::min(all.size(), size_t(40000));
        int loudest = 0;
        for (size_t i = from / 2 * 2; i + 1 < all.size(); i += 2)
            loudest = std::max(loudest, std::abs(int(int16_t(uint8_t(all[i]) | uint8_t(all[i + 1]) << 8))));
        return loudest;
    };
    auto wait = [](double seconds) { waitUntil([] { return false; }, seconds); };
    Sound::playMusic("sound/hum.mp3");
    ASSERT_TRUE(waitUntil(audible));
    wait(0.7);
    const int first = peak();
    for (int i = 0; i < 30; ++i) {
        Sound::playMusic(i % 2 ? "sound/hum.mp3" : "sound/drone.mp3");
        wait(0.1);
    }
    wait(0.7);
    EXPECT_GT(peak(), first * 0.8);
}
