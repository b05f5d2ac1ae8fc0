/*
 * Collects the functions that close ended periods, runs them for a player, and mails unclaimed
 * goods.
 */
#include "server/features/Letters.h"

#include <vector>

#include "server/features/Mail.h"

namespace {
std::vector<void (*)(Call&)>& endings() {
    // Created at first use, because Ending objects in other files may register before this file's
    // globals exist.
    static std::vector<void (*)(Call&)> all;
    return all;
}
}  // namespace

Ending::Ending(void (*close)(Call&)) { endings().push_back(close); }

void closeEnded(Call& call) {
    for (auto close : endings()) close(call);
}

void sendUnclaimed(Call& call, const std::string& feature, const Goods& goods) {
    if (goods.gold || goods.diamonds || !goods.props.empty())
        addToMail(call, feature + "奖励", "“" + feature + "”已经结束，还没领的奖励都在这封信里。", goods);
}
