// Shows where a parcel is: its carrier, and all stops up to the latest one.

#include <algorithm>

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "src/base/texts/Text.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Phone.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/snakeCarnival/Texts.h"

namespace {
// Asks the server for the parcel news of one order and fills the window with the carrier, the
// parcel's number and one row for each stop. If the server refuses, a toast gives the reason
// instead. Reply codes and parcel states each pass through a lookup with a fallback, so that an
// unknown value still yields a text.
enum StatusText { notFound, notSent, noNews, failed, onItsWay };  // indexes in LG::wuliuChaxuntip

StatusText statusTextOf(int64_t code) {
    switch (code) {
        case ReplyCode::noSuchOrder:
            return notFound;
        case ReplyCode::noParcelNews:
            return noNews;
        case ReplyCode::parcelNotSent:
            return notSent;
        default:
            return failed;
    }
}

// A state that the table lacks reads as a parcel on its way.
std::string stateName(const std::string& key) {
    auto found = std::ranges::find(LG::wuliuStateData, key, [](const auto& state) { return std::string(state.key); });
    return found == std::end(LG::wuliuStateData) ? LG::wuliuChaxuntip[onItsWay] : found->name;
}

class Logistics : public BaseGame {
public:
    explicit Logistics(Json order) : order_(std::move(order)) {}

    void onEnter() override {
        load("snakeCarnival/snakeCarnivalLogistics.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        after(0, [this] {
            // The reply can arrive after the window has been closed, so the callback, which uses
            // this, is wrapped in ifValid.
            Machine::requestMsg("carnival_getLogistics", {{"order_id", order_}},
                                ifValid(this, [this](const Reply& reply) {
                                    if (reply.ok()) return show(reply.data());
                                    TipMg::showTip(LG::wuliuChaxuntip[statusTextOf(reply["code"].integer())]);
                                }));
        });
    }

private:
    void show(const Json& data) {
        // A successful reply may still be empty. The window then keeps the look of its layout,
        // without rows.
        if (data.size() == 0) return;
        const std::string number = data["logistics_number"].text();
        setText("Text_heading", data["logistics_company"].text() + " " + number);
        setVisible("btn_copy", true);
        // The number is copied into the handler, because a tap comes long after this call, when
        // the reply may be gone.
        onTap("btn_copy", [number] { AM::copyToClipBoard(number); });

        auto view = node<ScrollView>("ScrollView_1");
        const Json& steps = data["logistics_info"];
        const double rowHeight = node("step")->height();
        const int count = int(steps.size());
        // Three stops with rows 80 high in a view 400 high give max(400, 240) = 400, and the rows
        // are placed at 360, 280 and 200.
        view->setInnerSize({view->width(), std::max(view->height(), count * rowHeight)});
        for (int i = 0; i < count; ++i) {
            Ref<Node> row = node("bg/step")->clone();
            row->setName("step_" + std::to_string(i + 1));
            row->setVisible(true);
            row->setPosition({view->width() / 2, view->innerSize().height - (i + 0.5) * rowHeight});
            view->addChild(row);
            // The reply is read as having the latest stop first, while the rows run from the
            // oldest at the top to the latest at the bottom. Of three stops, row 0 takes steps[2]
            // and row 2 takes steps[0].
            const Json& step = steps[count - 1 - i];
            std::vector<std::string> dateAndTime = AM::splitStr(step["datetime"].text(), " ");
            // Ensures that both parts exist: a text without a space leaves the time empty.
            dateAndTime.resize(2);
            // From here to the end of the loop body, `view` means the new row and hides the scroll
            // view of the same name.
            const ByName view(row);
            view.setText("Text_date", dateAndTime[0]);
            view.setText("Text_time", dateAndTime[1]);
            view.setText("Text_remark", step["remark"].text());
            const bool isLatest = i == count - 1;
            view.setVisible("head", isLatest);
            view.setVisible("bead", !isLatest);
            view.setVisible("line", !isLatest);
            view.setVisible("Text_state", isLatest);
            // The state belongs to the parcel as a whole, not to a stop, so it stands in the
            // latest row alone.
            if (isLatest) view.setText("Text_state", stateName(data["status_detail"].text()));
        }
        view->setPercent({0, 0});
        // Passes the height of the rows themselves, not the inner height, which is never less than
        // the view's.
        AM::fitWindow(node("bg"), view, count * rowHeight);
    }

    Json order_;
};

Panels::Entry entry("snakeCarnivalLogistics", [](const Json& para) { return make<Logistics>(para["order_id"]); });
}  // namespace
