#include "src/app/Bag/OpenBox.h"

#include "src/app/PanelTools/TipPanel.h"

namespace BD {
void reqOpenBox(int64_t boxId, int64_t count, Json choice, std::function<void(const Reply&)> opened) {
    auto answered = [opened = std::move(opened)](const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        if (opened) opened(reply);
    };
    Machine::requestMsg("openBox", {{"box_id", boxId}, {"num", count}, {"reward", std::move(choice)}}, answered,
                        {.books = true});
}
}  // namespace BD
