/*
 * Reads item ids from a comma-separated text, leaving out the pieces that give no number.
 */
#include "src/app/Player/Given.h"

#include "src/app/Tools/AM/Text.h"

std::vector<int64_t> PD::given::itemIds(const Json& commaSeparated) {
    std::vector<int64_t> ids;
    for (const auto& id : AM::splitStrI(commaSeparated.text())) {
        if (id) ids.push_back(int64_t(*id));
    }
    return ids;
}
