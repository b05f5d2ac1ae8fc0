#include "src/parts/bag/OpenBox.h"

#include "src/parts/popups/TipPanel.h"

namespace {
using Opened = std::function<void(const Reply&)>;

// Silence may mean that the chests are open: asked once more at once, under the same number, the server tells what was in
// them. With the last chest gone nobody could ask again.
void ask(const Json& params, const Opened& opened, const std::function<void()>& failed, bool again) {
    auto answered = [=](const Reply& reply) {
        if (reply.ok()) return opened(reply);
        if (reply.unanswered() && !again) return ask(params, opened, failed, true);
        TipMg::showTip(reply.message());
        if (failed) failed();
    };
    Machine::requestMsg("openBox", params, answered, {.changesAccount = true});
}
}  // namespace

void BD::reqOpenBox(int64_t boxId, int64_t count, Json choice, Opened opened, std::function<void()> failed) {
    ask({{"box_id", boxId}, {"num", count}, {"reward", std::move(choice)}}, opened, failed, false);
}
