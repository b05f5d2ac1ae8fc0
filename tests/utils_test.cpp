// Tests helper functions for files and timers.
#include <gmock/gmock.h>

#include "engine/io/Files.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/io/FileUtils.h"
#include "tests/disk.h"
#include "tests/on_stage.h"

using testing::ElementsAre;

TEST(FileUtils, SplitsPaths) {
    struct Case {
        const char *path, *withoutSuffix, *baseName, *folder;
    };
    // The suffix starts at the last dot, even one in a folder's name: "a.b/c" becomes "a". The
    // folder keeps its final slash. A path with a slash but no dot counts as a folder itself, so
    // "a/b" comes back whole.
    for (const Case& c :
         {Case{"a/b/c.txt", "a/b/c", "c", "a/b/"}, Case{"c.tar.gz", "c.tar", "c.tar", ""},
          Case{"a.b/c", "a", "c", "a.b/"}, Case{"a/b", "a/b", "b", "a/b"}, Case{"/x.txt", "/x", "x", "/"},
          Case{"a/../", "a/.", "", "a/"}, Case{"a/./", "a/", "", "a/"}, Case{"", "", "", ""}}) {
        EXPECT_EQ(FileUtils::removeFileSuffix(c.path), c.withoutSuffix);
        EXPECT_EQ(FileUtils::getFileBaseName(c.path), c.baseName);
        EXPECT_EQ(FileUtils::getFileDirectory(c.path), c.folder);
    }
}

TEST(FileUtils, ListsAndEditsFiles) {
    const WritableTempFolder ownFolder;
    const std::string top = ownFolder.path;
    for (const char* folder : {"s_1", "odd."}) Files::makeFolder(top + folder);
    Files::write(top + "x.png", "old old");
    Files::write(top + "s_1/y.png", "");
    Files::write(top + "odd./z.png", "");
    // The search enters s_1, but a folder with a dot in its name is listed as an entry itself, and
    // z.png inside it does not appear.
    EXPECT_THAT(FileUtils::listFilesRecursively(top),
                testing::UnorderedElementsAre(top + "x.png", top + "s_1/y.png", top + "odd./"));
    EXPECT_THAT(FileUtils::listFilesRecursively(top + "none"), testing::IsEmpty());
    EXPECT_TRUE(FileUtils::replaceFileString(top + "x.png", "old", "new"));
    EXPECT_EQ(Files::read(top + "x.png"), "new new");
    EXPECT_FALSE(FileUtils::replaceFileString(top + "none", "old", "new"));
    // A name may hold a plus sign and loses its leading space. Lines without .png, and a bare .png
    // with no name before it, are skipped.
    Files::write(top + "a.atlas", "\nskin_1.png\nsize: 4,4\n b+2.png\n.png");
    EXPECT_THAT(FileUtils::parseAtlasPngFiles(top + "a.atlas"), ElementsAre("skin_1.png", "b+2.png"));
}

using SchedulerUtilsTest = OnStage;

TEST_F(SchedulerUtilsTest, CountsDownInSteps) {
    std::vector<std::string> calls;
    auto start = [&](double total, double interval) {
        return SchedulerUtils::newCountdown(
            {.totalTime = total,
             .interval = interval,
             .stepFun = [&](double, double remain,
                            const std::string&) { calls.push_back(std::to_string(remain).substr(0, 3)); },
             .stepOverFun = [&](const std::string& key) { calls.push_back("over " + key); },
             .key = "k"});
    };
    // A total of zero reports the end at once and returns 0 as the key.
    EXPECT_EQ(start(0, 0), 0);
    EXPECT_THAT(std::exchange(calls, {}), ElementsAre("over k"));
    // An interval longer than the total is refused.
    EXPECT_THROW(start(3, 5), std::invalid_argument);
    start(3, 1);
    // The remaining time is cut to three characters, not rounded, so a value just under 2 reads
    // 1.9. The last step reports the end instead of a remainder.
    ticks(200);
    EXPECT_THAT(std::exchange(calls, {}), ElementsAre("1.9", "0.9", "over k"));
    // Stopping the countdown also suppresses the call at its end.
    SchedulerUtils::unschedule(start(1, 0));
    ticks(100);
    EXPECT_TRUE(calls.empty());
}
