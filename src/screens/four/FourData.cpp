#include "src/screens/four/FourData.h"

#include "engine/io/Files.h"
#include "src/base/texts/Text.h"

namespace {
constexpr double kMillis = 1000;
}

ClassicStage::ClassicStage(const Json& row, int64_t id)
    : id(id),
      nextLevel(row["nextLevel"].integer()),
      passPoint(int(row["passPoint"].integer())),
      picture(row["picture"].text()) {
    rules.deathDelay = row["deathDelay"].number() / kMillis;
    const auto boost = AM::splitStrI(row["addSpeed"].text());
    if (boost.size() < 4) return;
    auto number = [&](size_t place) { return boost[place].value_or(0); };
    rules.boost = {number(0) / kMillis, int(number(1)), number(2) / kMillis, number(3) / kMillis};
}

namespace FourData {
Table<ClassicStage> classicStage("classicStage");
Table<PlainRow> classicChapter("classicChapter");

FourMap map(int64_t stage) {
    const std::string file = "four/map/" + std::to_string(stage) + ".json";
    return FourMap(Files::isFile(Files::fullPath(file)) ? Files::readJson(file) : Json());
}
}  // namespace FourData
