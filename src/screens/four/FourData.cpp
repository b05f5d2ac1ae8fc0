/*
 * Turns table rows into stages and finds a stage's map file by its id. Times are converted from
 * milliseconds to the seconds that FourBoard expects.
 */
#include "src/screens/four/FourData.h"

#include "engine/io/Files.h"
#include "src/base/texts/Text.h"

namespace {
constexpr double kMillisPerSecond = 1000;
}

ClassicStage::ClassicStage(const Json& row, int64_t id)
    : id(id),
      nextLevel(row["nextLevel"].integer()),
      passPoint(int(row["passPoint"].integer())),
      picture(row["picture"].text()) {
    rules.deathDelay = row["deathDelay"].number() / kMillisPerSecond;
    const auto boost = AM::splitStrI(row["addSpeed"].text());  // FourBoard::Rules::boost, with times in milliseconds
    // With fewer than four values, the boost keeps the defaults of FourBoard::Rules.
    if (boost.size() < 4) return;
    auto valueAt = [&](size_t index) { return boost[index].value_or(0); };
    // The order is window, taps, step, duration: 500, 3, 100, 2000 means 3 taps within 0.5 seconds
    // give steps of 0.1 seconds for 2 seconds.
    rules.boost = {valueAt(0) / kMillisPerSecond, int(valueAt(1)), valueAt(2) / kMillisPerSecond,
                   valueAt(3) / kMillisPerSecond};
}

namespace FourData {
Table<ClassicStage> classicStage("classicStage");
Table<PlainRow> classicChapter("classicChapter");

FourMap map(int64_t stage) {
    const std::string file = "four/map/" + std::to_string(stage) + ".json";
    return FourMap(Files::isFile(Files::fullPath(file)) ? Files::readJson(file) : Json());
}
}  // namespace FourData
