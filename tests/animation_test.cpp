// Animations by name: their clips last as long as they say, and every end is told.
#include "engine/widgets/Animation.h"

#include <filesystem>

#include "engine/base/Log.h"
#include "engine/draw/Pictures.h"
#include "engine/widgets/Skeleton.h"
#include "tests/disk.h"
#include "tests/on_stage.h"

namespace {
class SkeletonTest : public OnStage {
protected:
    SkeletonTest() {
        Files::setSearchPaths({own.path});
        Files::makeFolder(own.path + "animations/spine");
        Files::write(own.path + "animations/spine/box.json",
                     R"({"clips": {"animation0": "6 pop", "open": "3 still", "sway": "4 swing"}})");
        Files::write(own.path + "animations/spine/bad.json", "{\n\"clips\": }");
        Log::reset();
        Log::setSink([this](std::string_view line) { told += std::string(line) + "\n"; });
        start = Clock::ticks();
    }
    ~SkeletonTest() override { Log::setSink({}); }
    Skeleton* box() {
        Ref<Skeleton> skeleton = Skeleton::create("spine/box");
        root->addChild(skeleton);
        skeleton->onEnd(
            [this](const std::string& clip) { heard += clip + std::to_string(Clock::ticks() - start) + " "; });
        return skeleton;
    }
    OwnFolder own;
    std::string told, heard;
    uint64_t start = 0;
};
}  // namespace

TEST_F(SkeletonTest, ClipsLastAsLongAsTheySay) {
    Skeleton* skeleton = box();
    skeleton->play("animation0", false);
    skeleton->queue("sway", true);
    ticks(15);
    EXPECT_EQ(heard, "animation06 sway10 sway14 ");
    EXPECT_EQ(skeleton->currentClip(), "sway");

    heard.clear();
    skeleton->play("animation0", false);
    skeleton->advance(2 / 60.0);
    skeleton->setTimeScale(2);
    ticks(1);
    skeleton->setTimeScale(0);
    ticks(20);
    EXPECT_EQ(heard, "");
    skeleton->setTimeScale(1);
    ticks(5);
    EXPECT_EQ(heard, "animation038 ");
}

TEST_F(SkeletonTest, AnActionsClipBeginsWithTheNextTickAndAHiddenOneGoesOn) {
    Skeleton* skeleton = box();
    skeleton->setVisible(false);
    root->after(0, [&] { skeleton->play("open", false); });  // in the next tick
    ticks(5);
    EXPECT_EQ(heard, "open4 ");
}

TEST_F(SkeletonTest, EveryEndIsToldAndMayPlayOn) {
    Skeleton* skeleton = box();
    skeleton->play("nothing", false);
    ticks(3);
    EXPECT_EQ(heard, "nothing1 ");
    EXPECT_EQ(std::count(told.begin(), told.end(), '\n'), 1) << told;

    skeleton->onEnd([&](const std::string&) {
        skeleton->onEnd(nullptr);
        skeleton->play("open", false);
        heard += "on ";
    });
    skeleton->play("open", false);
    ticks(10);
    EXPECT_EQ(heard, "nothing1 on ");
}

TEST_F(SkeletonTest, MissingAndMalformedOnesAreToldOnce) {
    for (int i = 0; i < 2; ++i) {
        EXPECT_FALSE(Skeleton::create("spine/gone"));
        EXPECT_FALSE(Skeleton::create("spine/bad"));
    }
    EXPECT_NE(told.find("spine/gone"), told.npos);
    EXPECT_NE(told.find("bad.json:2: "), told.npos) << told;
    EXPECT_EQ(std::count(told.begin(), told.end(), '\n'), 2) << told;
    for (const char* ending : {"", ".skel", ".json", ".atlas"})
        EXPECT_TRUE(Skeleton::exists(std::string("spine/box") + ending)) << ending;
    EXPECT_FALSE(Skeleton::exists("spine/gone.atlas"));
    EXPECT_FALSE(Skeleton::loaded("spine/box"));
    Skeleton::preload("spine/box");
    EXPECT_TRUE(Skeleton::loaded("spine/box"));
}

TEST_F(SkeletonTest, WhatIsWrongInOneIsToldWithItsLine) {
    Files::write(own.path + "animations/spine/odd.json",
                 "{\"parts\": [{\"emoji\": \"🎁\", \"motion\": \"pop\"},\n{\"emoji\": \"🎁\", \"also\": \"wobble\"}],\n"
                 "\"clips\": {\"animation0\": \"60 pop\",\n\"pop\": \"60 pop jiggle\",\n\"short\": \"pop\"}}");
    EXPECT_TRUE(Skeleton::create("spine/odd"));
    for (const char* line : {"odd.json:2: there is no motion \"wobble\"", "odd.json:4: there is no motion \"jiggle\"",
                             "odd.json:5: clip \"short\""})
        EXPECT_NE(told.find(line), told.npos) << line << "\n" << told;
}

TEST_F(SkeletonTest, AResourcePackBringsANewerOne) {
    Ref<Skeleton> old = Skeleton::create("spine/box");
    OwnFolder pack;
    Files::makeFolder(pack.path + "animations/spine");
    Files::write(pack.path + "animations/spine/box.json", R"({"clips": {"animation0": "12 pop"}})");
    Files::addSearchPath(pack.path, true);
    EXPECT_DOUBLE_EQ(Skeleton::create("spine/box")->clipSeconds("animation0"), 0.2);
    EXPECT_DOUBLE_EQ(old->clipSeconds("animation0"), 0.1);
}

TEST_F(SkeletonTest, NumberedOnesMayShareAPicture) {
    Files::write(own.path + "pictures.json",
                 R"({"pictures": {"spine/skin_12": {"size": [8, 8], "circle": [4, 4, 4], "fill": "#FF0000"}}})");
    for (const char* name : {"skin_12", "skin_12_3", "skin_13_3"}) {
        Files::write(own.path + "animations/spine/" + name + ".json", R"({"clips": {"animation0": "9 still"}})");
    }
    Pictures::reset();
    auto pictureOf = [](const char* name) { return Animation::find(name)->partPictures()->at(0); };
    EXPECT_TRUE(pictureOf("spine/skin_12_3"));
    EXPECT_EQ(pictureOf("spine/skin_12"), pictureOf("spine/skin_12_3"));
    EXPECT_FALSE(pictureOf("spine/skin_13_3"));
    Pictures::reset();
}

TEST(Motions, LoopWithoutAJump) {
    for (const char* name : {"still", "swing", "bounce", "roll", "spin", "pulse", "float", "shake", "wave", "blink"}) {
        Motion motion = findMotion(name);
        ASSERT_TRUE(motion) << name;
        const double alike = name == std::string_view("spin") ? 45 : 360;  // rays: after each eighth
        for (double length : {0.5, 1.0, 3.7}) {
            Pose first = motion(0, length), last = motion(length * (1 - 1e-9), length);
            EXPECT_NEAR(first.shift.y, last.shift.y, 1e-3) << name;
            EXPECT_NEAR(first.scale.x, last.scale.x, 1e-3) << name;
            EXPECT_NEAR(std::remainder(first.turn - last.turn, alike), 0, 1e-2) << name;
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

// With each ray that passes, what lies under it gets bright and dark: more than three times a second make some people ill.
TEST(Motions, NoRaysFlicker) {
    constexpr double kRays = 16, kTick = 1 / 60.0;
    const Motion burst = findMotion("burst");  // is over before much has passed
    Files::setSearchPaths({"res"});
    for (const auto& entry : std::filesystem::recursive_directory_iterator("res/animations")) {
        if (!entry.is_regular_file()) continue;
        const std::string name = std::filesystem::relative(entry.path(), "res/animations").replace_extension().string();
        const auto animation = Animation::find(name);
        ASSERT_TRUE(animation) << name;
        for (const Animation::Part& part : animation->parts) {
            if (!part.picture.ends_with("/rays")) continue;
            for (const auto& [called, clip] : animation->clips) {
                auto turned = [&, length = clip.seconds](double seconds) {
                    double turn = 0;
                    for (const Motions& some : {part.motions.empty() ? clip.motions : part.motions, part.extraMotions})
                        for (Motion motion : some)
                            if (motion != burst) turn += motion(seconds, length).turn;
                    return turn;
                };
                double fastest = 0;
                for (double at = 0; at + kTick < clip.seconds; at += kTick)
                    fastest = std::max(fastest, std::abs(turned(at + kTick) - turned(at)) / kTick);
                EXPECT_LE(fastest / 360 * kRays, 3) << name << ", " << called;
            }
        }
    }
}
