#include "src/parts/bag/OpenBox.h"

#include "src/parts/popups/TipPanel.h"

namespace {
using Opened = std::function<void(const Reply&)>;

// If no reply comes, the server may still have opened the chests. So the request is repeated once with the same number,
// and the server repeats its reply. The player couldn't repeat it after opening the last chest.
void requestOpening(const Json& params, const Opened& opened, const std::function<void()>& failed, bool isRetry) {
    auto onReply = [=](const Reply& reply) {
        if (reply.ok()) return opened(reply);
        if (reply.unanswered() && !isRetry) return requestOpening(params, opened, failed, true);
        TipMg::showTip(reply.message());
        if (failed) failed();
    };
    Machine::requestMsg("openBox", params, onReply, {.changesAccount = true});
}
}  // namespace

void BD::reqOpenBox(int64_t boxId, int64_t count, Json choice, Opened opened, std::function<void()> failed) {
    requestOpening({{"box_id", boxId}, {"num", count}, {"reward", std::move(choice)}}, opened, failed, false);
}
