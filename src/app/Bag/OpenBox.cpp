/*
 * Sends the request that opens boxes and splits its answer: a good reply goes to the caller's
 * opened, a bad one shows its message as a tip and then calls failed, if there is one.
 */
#include "src/app/Bag/OpenBox.h"

#include "src/app/PanelTools/TipPanel.h"

namespace BD {
void reqOpenBox(int64_t boxId, int64_t count, Json choice, std::function<void(const Reply&)> opened,
                std::function<void()> failed) {
    auto answered = [opened = std::move(opened), failed = std::move(failed)](const Reply& reply) {
        if (reply.ok()) return opened(reply);
        TipMg::showTip(reply.message());
        if (failed) failed();
    };
    Machine::requestMsg("openBox", {{"box_id", boxId}, {"num", count}, {"reward", std::move(choice)}}, answered,
                        {.books = true});
}
}  // namespace BD
