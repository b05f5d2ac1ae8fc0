// The themed skins' event: tasks about raising them, each on a scroll.

#include "engine/draw/Pictures.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/parts/goods/ClaimState.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/activityCenter/ActPage.h"
#include "src/screens/activityCenter/niChang/Texts.h"

namespace {
constexpr int kPage = 1602500, kTasks = 3;
// Shares its report with the claims, which use the number of the task from 1 to 3.
constexpr const char* kRulesRead = "4";
constexpr double kTextWidth = 216, kTextSize = 26;
constexpr Color kTextColor{122, 52, 38}, kMarked{210, 58, 72};

// tasks_ is the only state. A reply replaces it, a claim marks one of its rows, and both then call
// show(), which draws all scrolls and the red dot from it.
class NiChangSkinPanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        load("actCenter/niChang/tasks.csb");
        AM::setPos(node("corner"), {1, 1});
        setText("time", period("-"));
        onTap("corner/btn_rules", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK, kRulesRead);
            showActivityRules(LG::niChangSkin::niChangSkinTip);
        });
        request();
    }

    // Blank until the first reply has stored a list.
    bool isBlank() override { return !tasks_.exists(); }
    void reload() override { request(); }
    void onExit() override { Pictures::unload("wheel/back"); }

private:
    void request() {
        requestData("upgrade_task", {}, [this](const Json& data) {
            tasks_ = data["list"];
            show();
        });
    }

    void show() {
        for (int i = 0; i < kTasks; ++i) {
            // The layout has item1 to item3; with fewer tasks, the remaining scrolls are hidden.
            setVisible("item" + std::to_string(i + 1), i < int(tasks_.size()));
            if (i < int(tasks_.size())) showTask(i, tasks_[i]);
        }
        // Worked out from the whole list each time, so the dot goes out when the last claimable
        // task has been marked as claimed.
        showDot(tasks_.find("state", int(claimable)) != nullptr);
    }

    void showTask(int index, const Json& task) {
        const ByName cell(node("item" + std::to_string(index + 1)));
        // show() runs again after each claim and reload; without this, a new text would be laid
        // over the old one.
        cell.node("text")->removeChildren();
        auto text = AM::addRichText(cell.node("text"),
                                    {.width = kTextWidth, .anchor = {0.5, 0.5}, .textHAlignment = Align::centre});
        text->setPosition({cell.node("text")->width() / 2, cell.node("text")->height() / 2});
        // The description comes in parts. One with a colour of its own is drawn in kMarked,
        // whatever that colour is, the others in kTextColor; empty parts are skipped.
        for (const AM::TextPart& part : AM::getDecodeColorText(task["desc"].text()))
            if (!part.content.empty())
                text->push({.color = part.spColor ? kMarked : kTextColor, .text = part.content, .size = kTextSize});
        AM::showItem(cell.node("prize"), task["prop_id"].integer(), task["prop_num"], popups());
        // The three states exclude each other, so at most one of the nodes below is visible.
        const int64_t state = task["state"].integer();
        cell.setVisible("btn_claim", state == claimable);
        cell.setVisible("later", state == unmet);
        cell.setVisible("done", state == claimed);
        // The id finds the row again when the reply comes, even if a reload has replaced the list.
        // The index is only used for the report.
        cell.onTap("btn_claim", [this, index, id = task["id"], button = cell.node("btn_claim").get()] {
            auto taken = [this, id] {
                // Changes the row here without a new request. If the task is no longer in the
                // list, the scrolls are just drawn again.
                if (Json* row = tasks_.find("id", id)) row->set("state", int(claimed));
                show();
            };
            claim(button, "upgrade_act_reward", {{"taskId", id}},
                  {.onGranted =
                       [index](const Json&) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(index + 1)); },
                   .onSuccess = taken,
                   .reload = [this] { request(); }});
        });
    }

    Json tasks_;
};

Panels::Entry entry("NiChangSkinPanel", [](const Json& para) { return make<NiChangSkinPanel>(para); });
}  // namespace
