// The farm's handbook. It has a group of dishes for each cuisine, divided into stages. A stage pays food value once the
// player has made all of its dishes, and the same again for an ad.

#include "engine/base/Whole.h"
#include "server/Economy.h"
#include "server/features/Farm.h"
#include "server/Tables.h"

namespace {
// Computes the stages from the tables on each request and stores only how often each one has been
// paid: 0 for never, 1 after the normal claim, 2 after the one for an ad. The listing and the
// claim share the same division, keys and status rules, so a stage shown as claimable can also be
// claimed.
enum Status { incomplete, claimable, claimed };
constexpr int kNotDue = 2;

struct Stage {
    std::vector<int64_t> grades;
    int64_t value = 0;
};

std::vector<Stage> stagesOf(int64_t cuisine) {
    std::vector<int64_t> grades;
    // Stops at the first grade without a row, so a gap in the table would hide all later dishes.
    // The grades come out in ascending order, which `statusOf` relies on.
    for (int64_t grade = 1; dishRow(grade).exists(); ++grade)
        if (dishRow(grade)["cuisineType"].integer() == cuisine) grades.push_back(grade);
    const Json& values = Economy::at("farm.handbook.stages");
    // With 7 dishes and 3 stages, i * 3 / 7 puts 3, 2 and 2 dishes into them. With fewer dishes
    // than stages, some stages stay empty.
    std::vector<Stage> stages(values.size());
    // The dishes are spread evenly over the stages.
    for (size_t i = 0; i < grades.size(); ++i) stages[i * stages.size() / grades.size()].grades.push_back(grades[i]);
    // Later cuisines pay more: a table value of 500 gives 1500 for cuisine 3.
    for (int i = 0; i < int(stages.size()); ++i)
        stages[size_t(i)].value = Whole::clampedProduct(values[i].integer(), cuisine);
    return stages;
}

std::string keyOf(int64_t cuisine, int64_t stage) { return std::to_string(cuisine) + "_" + std::to_string(stage); }

Status statusOf(Call& call, const Stage& stage, const std::string& key) {
    if (farmOf(call)["handbook"][key].integer() > 0) return claimed;
    // The last grade is the highest, so reaching it means that the others are made too. Grades 4,
    // 9 and 12 at level 11 are incomplete. An empty stage can't be claimed.
    return !stage.grades.empty() && stage.grades.back() <= farmOf(call)["level"].integer() ? claimable : incomplete;
}

Json groups(Call& call) {
    const Json& names = Economy::at("farm.handbook.cuisines");
    Json rows = Json::list();
    for (int i = 0; i < int(names.size()); ++i) {
        Json list = Json::list();
        // The size of `list` before the push is the index of the stage, counted from 0 as in
        // `claim`.
        for (const Stage& stage : stagesOf(i + 1))
            list.push({{"lvList", stage.grades},
                       {"food_value", stage.value},
                       {"status", statusOf(call, stage, keyOf(i + 1, int64_t(list.size())))}});
        rows.push({{"id", i + 1}, {"name", names[i]}, {"list", list}});
    }
    return rows;
}

Json claim(Call& call) {
    const int64_t cuisine = call.params["id"].integer(), index = call.params["idx"].integer();
    const std::vector<Stage> stages = stagesOf(cuisine);
    if (index < 0 || index >= int64_t(stages.size())) return refused(kNotDue, "图鉴里没有这一席");
    const Stage& stage = stages[size_t(index)];
    const std::string key = keyOf(cuisine, index);
    const int64_t timesPaid = farmOf(call)["handbook"][key].integer();
    const bool isForAd = call.params["double"].integer() == 1;
    // The ad claim needs exactly one earlier payment, so it can't come first or be repeated. An
    // unknown cuisine has stages without dishes and is refused here.
    if (isForAd ? timesPaid != 1 : statusOf(call, stage, key) != claimable)
        return refused(kNotDue, timesPaid ? "奖励已领取" : "还有菜没做出来");
    farmOf(call).ensure("handbook").set(key, timesPaid + 1);
    if (isForAd) countFarmTask(call, watchAds);
    addFoodValue(call, stage.value);
    return ok({{"food_value", stage.value}});
}

Feature handbook("farmHandbook", [](Handlers& on) {
    farmLink(on, "pig_handbook_receive", claim);
    on.farm("handbook", groups);
});
}  // namespace
