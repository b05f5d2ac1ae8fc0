// Tests of synthesised sounds, and of what is sent to the audio device.

#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <future>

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

// Returns the pitch in Hz. It counts how often the wave rises through zero.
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

TEST(Synth, PlaysNotesForTheirLength) {
    // At 120 beats per minute, a quarter lasts half a second.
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
    int largestStep = 0;
    for (size_t i = 1; i < wave.size(); ++i) largestStep = std::max(largestStep, std::abs(wave[i] - wave[i - 1]));
    EXPECT_LE(std::abs(wave.front() - wave.back()), largestStep);
    EXPECT_GT(loudest(wave, 0, 0.004), 300);  // the end of the last note sounds in the first milliseconds
}

TEST(Synth, SkipsInvalidNotes) {
    const int before = Log::warningCount();
    EXPECT_GT(loudest(leftSide(R"({"notes": "H5/8 X C5"})"), 0.5, 0.7), 1000);
    EXPECT_EQ(Log::warningCount(), before + 2);
    EXPECT_EQ(loudest(leftSide("{}"), 0, 0.5), 0);
}

TEST(Synth, LimitsAbsurdLengths) {
    // The short voice is repeated until the long one has ended.
    for (const char* length : {"99999999", "1e999"}) {
        const std::string voices = std::string(R"([{"notes": "C5/)") + length + R"("}, {"notes": "C3/4"}])";
        EXPECT_EQ(leftSide(R"({"loop": true, "voices": )" + voices + "}").size(), size_t(kRate / 2)) << length;
    }
    EXPECT_EQ(leftSide(R"({"loop": true, "notes": "C5/0.0000001"})").size(), size_t(60 * kRate));
    // A voice ends after five minutes.
    std::string notes = "C5/0.0000001";
    for (int i = 0; i < 20; ++i) notes += " D5";
    EXPECT_EQ(leftSide(R"({"loop": true, "notes": ")" + notes + "\"}").size(), size_t(300 * kRate));
    // Because of rounding, these rests are a little shorter than that. The note behind them is still left out.
    std::string rests;
    for (int i = 0; i < 500; ++i) rests += "- ";
    EXPECT_EQ(loudest(leftSide(R"({"loop": true, "tempo": 100, "notes": ")" + rests + "C5\"}"), 0, 1), 0);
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
// Here, the audio device writes into a file, which the tests read.
class SoundOutput : public testing::Test {
protected:
    SoundOutput() {
        Clock::useDevice();
        Files::makeFolder(own_.path + "sounds");
        Files::write(own_.path + "sounds/hum.json", R"({"notes": "A3/8 A3", "loop": true})");  // synthesised in no time
        Files::write(own_.path + "sounds/drone.json", R"({"notes": "A3/8 A3", "loop": true})");
        // A low note, then a high one; the second voice is louder on the left.
        Files::write(own_.path + "sounds/halves.json",
                     R"({"loop": true, "voices": [{"notes": "-/1"}, {"notes": "C4/2 C6"}]})");
        Files::write(own_.path + "sounds/tunes.json",
                     R"([{"loop": true, "voices": [{"notes": "-/1"}, {"notes": "C4/2 C6"}]},
                         {"loop": true, "voices": [{"notes": "-/1"}, {"notes": "A4/2 A5"}]}])");
        Files::write(own_.path + "sounds/none.json", "[]");
        Files::write(own_.path + "sounds/wrong.json", R"({"notes": "H3 A3/8"})");
        setenv("SDL_AUDIODRIVER", "disk", 1);
        setenv("SDL_DISKAUDIOFILE", outputFile_.c_str(), 1);
        Files::setSearchPaths({own_.path, "res"});
        Sound::open(false);
    }
    ~SoundOutput() override {
        Sound::close();
        unsetenv("SDL_AUDIODRIVER");
        Loop::reset();
    }
    std::string output() const { return Files::read(outputFile_).value_or(""); }
    const std::function<bool()> isAudible = [this] {
        const std::string bytes = output();
        constexpr size_t kMoment = 8000;  // bytes
        return bytes.size() > kMoment && bytes.find_first_not_of('\0', bytes.size() - kMoment) != std::string::npos;
    };
    const std::function<bool()> isSilent = [this] { return !isAudible(); };
    // Plays a piece for a moment, and returns the pitch of its beginning.
    double playBeginning(const std::string& piece, bool loop = true) {
        const size_t before = output().size();
        Sound::playMusic("sound/" + piece + ".mp3", loop);
        std::string sound;
        constexpr size_t kHalfASecond = kRate * 2;
        EXPECT_TRUE(waitUntil([&] {
            const std::string bytes = output();
            const size_t start = bytes.find_first_not_of('\0', before);
            if (start == std::string::npos || bytes.size() < start + kHalfASecond) return false;
            sound = bytes.substr(start / 4 * 4, kHalfASecond);
            return true;
        }));
        std::vector<int> left, right;
        for (size_t i = 0; i + 3 < sound.size(); i += 2)
            (i % 4 ? right : left).push_back(int16_t(uint8_t(sound[i]) | uint8_t(sound[i + 1]) << 8));
        EXPECT_GT(loudest(left, 0.1, 0.4), 1.2 * loudest(right, 0.1, 0.4));
        Sound::stopMusic();
        EXPECT_TRUE(waitUntil(isSilent));
        return pitch(left, 0.1, 0.4);
    }

private:
    WritableTempFolder own_;
    const std::string outputFile_ = own_.path + "speaker";
};
}  // namespace

TEST_F(SoundOutput, PlaysMusicAndEffects) {
    const int effect = Sound::playEffect("sound/bg.mp3", true);
    EXPECT_TRUE(waitUntil(isAudible));
    Sound::stopEffect(effect);
    EXPECT_TRUE(waitUntil(isSilent));
    Sound::playMusic("sound/bgfight.mp3");
    EXPECT_TRUE(waitUntil(isAudible));
    Sound::pause(true);
    EXPECT_TRUE(waitUntil(isSilent));
    Sound::pause(false);
    EXPECT_TRUE(waitUntil(isAudible));
    Sound::setMusicVolume(0);
    EXPECT_TRUE(waitUntil(isSilent));
}

// Music that ends suddenly clicks.
TEST_F(SoundOutput, MusicFadesOut) {
    Sound::playMusic("sound/hum.mp3");
    EXPECT_TRUE(waitUntil(isAudible));
    const size_t before = output().size();
    Sound::stopMusic();
    EXPECT_EQ(Sound::currentMusic(), "");
    EXPECT_TRUE(waitUntil(isSilent));
    const std::string bytes = output();
    const size_t end = bytes.find_last_not_of('\0');
    constexpr size_t kBytesASecond = 44100 * 4;
    EXPECT_GT(end, before + kBytesASecond / 20);  // a busy machine writes less in the same time

    // A piece that is stopped while it is still being synthesised is never played.
    Sound::playMusic("sound/hum.mp3");
    Sound::stopMusic();
    EXPECT_FALSE(waitUntil(isAudible, 1));
}

TEST_F(SoundOutput, StoppingMusicDoesNotWaitForItsSynthesis) {
    auto threadCount = [] { return std::ranges::distance(std::filesystem::directory_iterator("/proc/self/task")); };
    std::promise<void> release;
    std::atomic<bool> isHeld = false;
    // The synthesis warns about a wrong note, and is held up there.
    Log::reset();
    Log::setSink([&, released = release.get_future().share()](std::string_view) {
        isHeld = true;
        released.wait_for(std::chrono::seconds(10));
        isHeld = false;
    });
    Sound::playMusic("sound/wrong.mp3");
    EXPECT_TRUE(waitUntil([&] { return isHeld.load(); }));
    Sound::stopMusic();
    const double fadedTime = Clock::uptime() + 0.7;
    EXPECT_TRUE(waitUntil([&] { return Clock::uptime() > fadedTime; }));
    EXPECT_TRUE(isHeld);
    const auto before = threadCount();
    release.set_value();
    EXPECT_TRUE(waitUntil([&] { return threadCount() < before; }));  // the thread that synthesised it has ended
    Log::setSink({});
}

// Players don't stay in the hall for as long as its music.
TEST_F(SoundOutput, LoopAlternatelyBeginsAtItsStartAndInItsMiddle) {
    EXPECT_NEAR(playBeginning("halves"), 262, 10);
    EXPECT_NEAR(playBeginning("halves"), 1047, 20);
    EXPECT_NEAR(playBeginning("halves", false), 262, 10);
}

TEST_F(SoundOutput, PlaysTheTunesOfAListInTurn) {
    EXPECT_NEAR(playBeginning("tunes"), 262, 10);
    EXPECT_NEAR(playBeginning("tunes"), 440, 10);
    EXPECT_NEAR(playBeginning("tunes", false), 262, 10);
    Sound::playMusic("sound/tunes.mp3");  // doesn't count, as it isn't played
    Sound::stopMusic();
    EXPECT_NEAR(playBeginning("tunes"), 1047, 20);
    EXPECT_NEAR(playBeginning("tunes"), 880, 20);
    Sound::playMusic("sound/none.mp3");
    EXPECT_FALSE(waitUntil(isAudible, 0.3));
}

// Players often change between places, and each piece begins while another may still be fading out.
TEST_F(SoundOutput, MusicKeepsItsVolumeAfterManyChanges) {
    auto peak = [this] {
        const std::string bytes = output();
        const size_t from = bytes.size() - std::min(bytes.size(), size_t(40000));
        int loudest = 0;
        for (size_t i = from / 2 * 2; i + 1 < bytes.size(); i += 2)
            loudest = std::max(loudest, std::abs(int(int16_t(uint8_t(bytes[i]) | uint8_t(bytes[i + 1]) << 8))));
        return loudest;
    };
    auto wait = [](double seconds) { waitUntil([] { return false; }, seconds); };
    Sound::playMusic("sound/hum.mp3");
    ASSERT_TRUE(waitUntil(isAudible));
    wait(0.7);
    const int first = peak();
    for (int i = 0; i < 30; ++i) {
        Sound::playMusic(i % 2 ? "sound/hum.mp3" : "sound/drone.mp3");
        wait(0.1);
    }
    wait(0.7);
    EXPECT_GT(peak(), first * 0.8);
}
