/*
 * Reads ids from a comma-separated text in their order, leaving out parts that yield no value.
 */
#include "src/player/Given.h"

#include "src/base/texts/Text.h"

std::vector<int64_t> PD::given::itemIds(const Json& commaSeparated) {
    std::vector<int64_t> ids;
    for (const auto& id : AM::splitStrI(commaSeparated.text())) {
        if (id) ids.push_back(int64_t(*id));
    }
    return ids;
}
