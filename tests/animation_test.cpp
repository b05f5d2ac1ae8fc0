// Tests the length of clips, their end handlers, and messages about mistakes in files.
#include "engine/widgets/Animation.h"

#include <filesystem>

#include "engine/base/Log.h"
#include "engine/draw/Pictures.h"
#include "engine/widgets/Skeleton.h"
#include "tests/disk.h"
#include "tests/on_stage.h"

namespace {
// Writes small animation files to a temporary folder, plays them tick by tick and compares what
// was recorded. End handlers append to one string and log lines to another, so a single comparison
// covers order, number and time. The motions are also tested by themselves, as functions of time
// and clip length, and the last test measures the real animations in res.
class Animations : public OnStage {
protected:
    Animations() {
        Files::setSearchPaths({folder.path});
        Files::makeFolder(folder.path + "animations/spine");
        Files::write(folder.path + "animations/spine/box.json",
                     R"({"clips": {"animation0": "6 pop", "open": "3 still", "sway": "4 swing"}})");
        Files::write(folder.path + "animations/spine/bad.json", "{\n\"clips\": }");
        Log::reset();
        Log::setSink([this](std::string_view line) { warnings += std::string(line) + "\n"; });
        startTick = Clock::ticks();
    }
    // The sink writes to a member of this fixture, so it must be gone before the members are.
    ~Animations() override { Log::setSink({}); }
    Skeleton* addBox() {
        Ref<Skeleton> skeleton = Skeleton::create("spine/box");
        root->addChild(skeleton);
        // Records the clip's name followed directly by the ticks since the start: "animation06" is
        // animation0 ending at tick 6.
        skeleton->onEnd(
            [this](const std::string& clip) { ends += clip + std::to_string(Clock::ticks() - startTick) + " "; });
        return skeleton;
    }
    WritableTempFolder folder;
    std::string warnings, ends;
    uint64_t startTick = 0;
};
}  // namespace

TEST_F(Animations, ClipsLastAsLongAsTheirFileSays) {
    Skeleton* skeleton = addBox();
    skeleton->play("animation0", false);
    skeleton->queue("sway", true);
    ticks(15);
    // animation0 takes 6 ticks, then the queued sway ends every 4, at 10 and 14. The next end, at
    // 18, is beyond the 15 ticks played.
    EXPECT_EQ(ends, "animation06 sway10 sway14 ");
    EXPECT_EQ(skeleton->currentClip(), "sway");

    ends.clear();
    skeleton->play("animation0", false);
    // Of 6 ticks, advance() plays 2 and one tick at double speed 2 more. The 20 ticks at scale 0
    // add nothing, so the last 2 end the clip at 15 + 1 + 20 + 2 = 38.
    skeleton->advance(2 / 60.0);
    skeleton->setTimeScale(2);
    ticks(1);
    skeleton->setTimeScale(0);
    ticks(20);
    EXPECT_EQ(ends, "");
    skeleton->setTimeScale(1);
    ticks(5);
    EXPECT_EQ(ends, "animation038 ");
}

TEST_F(Animations, HiddenSkeletonsPlayFromTheNextTickOn) {
    Skeleton* skeleton = addBox();
    skeleton->setVisible(false);
    // The clip starts during tick 1 and must not move on in that same tick. Its 3 ticks are then
    // 2, 3 and 4, hence "open4".
    root->after(0, [&] { skeleton->play("open", false); });  // in the next tick
    ticks(5);
    EXPECT_EQ(ends, "open4 ");
}

TEST_F(Animations, EndHandlersAreCalledForEachClipAndMayPlayAnother) {
    Skeleton* skeleton = addBox();
    // The file has no such clip. It must still end, one tick later, or code waiting for the end
    // would hang.
    skeleton->play("nothing", false);
    ticks(3);
    EXPECT_EQ(ends, "nothing1 ");
    EXPECT_EQ(std::count(warnings.begin(), warnings.end(), '\n'), 1) << warnings;

    skeleton->onEnd([&](const std::string&) {
        // Replaces the handler while it is running, so the skeleton has to keep it alive until it
        // returns. The second "open" then ends unheard, which leaves a single "on".
        skeleton->onEnd(nullptr);
        skeleton->play("open", false);
        ends += "on ";
    });
    skeleton->play("open", false);
    ticks(10);
    EXPECT_EQ(ends, "nothing1 on ");
}

TEST_F(Animations, ReportsMissingAndMalformedFilesOnce) {
    for (int i = 0; i < 2; ++i) {
        EXPECT_FALSE(Skeleton::create("spine/gone"));
        EXPECT_FALSE(Skeleton::create("spine/bad"));
    }
    EXPECT_NE(warnings.find("spine/gone"), warnings.npos);
    EXPECT_NE(warnings.find("bad.json:2: "), warnings.npos) << warnings;
    // Four failed attempts, but one message for each of the two files.
    EXPECT_EQ(std::count(warnings.begin(), warnings.end(), '\n'), 2) << warnings;
    for (const char* ending : {"", ".skel", ".json", ".atlas"})
        EXPECT_TRUE(Skeleton::exists(std::string("spine/box") + ending)) << ending;
    EXPECT_FALSE(Skeleton::exists("spine/gone.atlas"));
    EXPECT_FALSE(Skeleton::isLoaded("spine/box"));
    Skeleton::preload("spine/box");
    EXPECT_TRUE(Skeleton::isLoaded("spine/box"));
}

TEST_F(Animations, ReportsMistakesWithTheirLineNumber) {
    Files::write(folder.path + "animations/spine/odd.json",
                 "{\"parts\": [{\"emoji\": \"🎁\", \"motion\": \"pop\"},\n{\"emoji\": \"🎁\", \"also\": \"wobble\"}],\n"
                 "\"clips\": {\"animation0\": \"60 pop\",\n\"pop\": \"60 pop jiggle\",\n\"short\": \"pop\"}}");
    // Mistakes in parts or clips don't stop the file from loading. "short" is reported because it
    // gives no length before its motion.
    EXPECT_TRUE(Skeleton::create("spine/odd"));
    for (const char* line : {"odd.json:2: there is no motion \"wobble\"", "odd.json:4: there is no motion \"jiggle\"",
                             "odd.json:5: clip \"short\""})
        EXPECT_NE(warnings.find(line), warnings.npos) << line << "\n" << warnings;
}

TEST_F(Animations, UsesNewerFilesOfResourcePacks) {
    Ref<Skeleton> oldSkeleton = Skeleton::create("spine/box");
    WritableTempFolder pack;
    Files::makeFolder(pack.path + "animations/spine");
    Files::write(pack.path + "animations/spine/box.json", R"({"clips": {"animation0": "12 pop"}})");
    Files::addSearchPath(pack.path, true);
    // Lengths are in sixtieths of a second: 12 gives 0.2 and 6 gives 0.1. The skeleton made
    // earlier keeps the animation it started with.
    EXPECT_DOUBLE_EQ(Skeleton::create("spine/box")->clipSeconds("animation0"), 0.2);
    EXPECT_DOUBLE_EQ(oldSkeleton->clipSeconds("animation0"), 0.1);
}

TEST_F(Animations, NumberedAnimationsMayShareAPicture) {
    Files::write(folder.path + "pictures.json",
                 R"({"pictures": {"spine/skin_12": {"size": [8, 8], "circle": [4, 4, 4], "fill": "#FF0000"}}})");
    for (const char* name : {"skin_12", "skin_12_3", "skin_13_3"}) {
        Files::write(folder.path + "animations/spine/" + name + ".json", R"({"clips": {"animation0": "9 still"}})");
    }
    Pictures::reset();
    auto pictureOf = [](const char* name) { return Animation::find(name)->partPictures()->at(0); };
    // skin_12_3 has no picture of its own and falls back to that of skin_12. For skin_13_3 there
    // is no skin_13 to fall back to.
    EXPECT_TRUE(pictureOf("spine/skin_12_3"));
    EXPECT_EQ(pictureOf("spine/skin_12"), pictureOf("spine/skin_12_3"));
    EXPECT_FALSE(pictureOf("spine/skin_13_3"));
    Pictures::reset();
}

TEST(Motions, LoopWithoutAJump) {
    for (const char* name : {"still", "swing", "bounce", "roll", "spin", "pulse", "float", "shake", "wave", "blink"}) {
        Motion motion = findMotion(name);
        ASSERT_TRUE(motion) << name;
        // After this rotation, in degrees, the part looks the same.
        const double symmetry = name == std::string_view("spin") ? 45 : 360;
        for (double length : {0.5, 1.0, 3.7}) {
            // The last pose is taken just before the end, since a motion may start over at exactly
            // its length.
            Pose first = motion(0, length), last = motion(length * (1 - 1e-9), length);
            EXPECT_NEAR(first.shift.y, last.shift.y, 1e-3) << name;
            EXPECT_NEAR(first.scale.x, last.scale.x, 1e-3) << name;
            // The remainder is the distance to the nearest multiple, so a turn of 359.995 degrees
            // counts as -0.005 and not as a jump.
            EXPECT_NEAR(std::remainder(first.turn - last.turn, symmetry), 0, 1e-2) << name;
            EXPECT_NEAR(std::remainder(motion(length, length).turn - last.turn, 360), 0, 1e-2) << name;
        }
    }
    for (const char* name : {"pop", "rise"}) {
        Pose last = findMotion(name)(2, 2);
        EXPECT_NEAR(last.scale.x, 1, 1e-9) << name;
        EXPECT_NEAR(last.scale.y, 1, 1e-9) << name;
        EXPECT_NEAR(last.shift.y, 0, 1e-9) << name;
    }
}

// Each ray that passes makes the picture under it brighter and darker. More than three times a second, this makes some
// people ill.
TEST(Motions, RaysNeverFlickerFast) {
    constexpr double kRays = 16, kTick = 1 / 60.0;
    const Motion burst = findMotion("burst");  // ends before many rays have passed
    Files::setSearchPaths({"res"});
    for (const auto& entry : std::filesystem::recursive_directory_iterator("res/animations")) {
        if (!entry.is_regular_file()) continue;
        const std::string name = std::filesystem::relative(entry.path(), "res/animations").replace_extension().string();
        const auto animation = Animation::find(name);
        ASSERT_TRUE(animation) << name;
        for (const Animation::Part& part : animation->parts) {
            if (!part.picture.ends_with("/rays")) continue;
            for (const auto& [clipName, clip] : animation->clips) {
                auto rotationAt = [&, length = clip.seconds](double seconds) {
                    double rotation = 0;
                    // A part's own motions replace those of the clip, while its extra motions are
                    // added in either case. Turns are summed, so opposite ones cancel out.
                    for (const Motions& motions :
                         {part.motions.empty() ? clip.motions : part.motions, part.extraMotions})
                        for (Motion motion : motions)
                            if (motion != burst) rotation += motion(seconds, length).turn;
                    return rotation;
                };
                double maxSpeed = 0;
                // Stops before the clip's end, because the restart could look like a very fast
                // turn.
                for (double seconds = 0; seconds + kTick < clip.seconds; seconds += kTick)
                    maxSpeed = std::max(maxSpeed, std::abs(rotationAt(seconds + kTick) - rotationAt(seconds)) / kTick);
                // With 16 rays, one passes every 22.5 degrees, so the limit of 3 a second allows
                // 67.5 degrees a second.
                EXPECT_LE(maxSpeed / 360 * kRays, 3) << name << ", " << clipName;
            }
        }
    }
}
