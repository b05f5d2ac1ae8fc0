// The window in which the player chooses the region for the regional boards. It also offers the two regions that were
// chosen before.

#include <algorithm>
#include <array>

#include "engine/scene/Events.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/screens/rank/Texts.h"

namespace {
// Changes the player's region on the server and remembers the last three regions with which the
// window was left. Taps on the list and on the two buttons meet in selectArea, which changes
// current_ only after the server has agreed. Closing goes through leave, which saves the history
// and hands current_ to RankPanel as an event.
constexpr const char* kRecentKey = "detalyArea";
constexpr const char* kRegions[] = {"北京",   "天津", "上海", "重庆", "河北", "山西", "辽宁", "吉林", "黑龙江",
                                    "江苏",   "浙江", "安徽", "福建", "江西", "山东", "河南", "湖北", "湖南",
                                    "广东",   "海南", "四川", "贵州", "云南", "陕西", "甘肃", "青海", "台湾",
                                    "内蒙古", "广西", "西藏", "宁夏", "新疆", "香港", "澳门"};

class RankchangeAreaPanel : public BaseGame {
public:
    explicit RankchangeAreaPanel(const Json& para) : current_(para["area"].text(kRegions[0])) {}

    void onEnter() override {
        const std::vector<std::string> saved = AM::splitStr(AM::getLocalData(kRecentKey, ""), "-");
        // Takes at most three regions, so a longer saved text can't run past the array.
        for (size_t i = 0; i < std::min(saved.size(), recent_.size()); ++i) recent_[i] = saved[i];
        load("rank/csb/changeArea.csb");
        AM::nodeAction(node("bg"));
        onTap("close", [this] { leave(); });
        // Index 0 is left out, because it holds the region with which the window was last left.
        // The buttons offer the two before it.
        for (size_t i : {1, 2}) {
            const std::string button = "zjSelect" + std::to_string(i);
            setVisible(button, !recent_[i].empty());
            setText(button, recent_[i]);
            onTap(button, [this, i] { selectArea(recent_[i]); });
        }
        regions_.build({.host = node("scroll"), .columns = 4, .gap = {10, 20}, .startPadding = 5, .endPadding = 15},
                       [](ListCell& cell, const std::string& region) { cell.setText("txt", region); });
        regions_.onClick([this](const std::string& region, int) { selectArea(region); });
        regions_.show({std::begin(kRegions), std::end(kRegions)});
        showCurrent();
    }

private:
    void showCurrent() { setText("curSelect", current_ + LG::dangqian); }

    void selectArea(const std::string& region) {
        if (region == current_) return;
        // region is copied, because the reply may come after this call has returned.
        auto onReply = [this, region](const Reply& reply) {
            TipMg::showTip(reply.ok() ? LG::qihuanchenggong : reply.message());
            if (!reply.ok()) return;
            current_ = region;
            showCurrent();
        };
        Machine::requestMsg("change_location", {{"new_province", region}}, ifValid(this, onReply));
    }

    void leave() {
        std::vector<std::string> recent(recent_.begin(), recent_.end());
        // Moves current_ to the front without a duplicate. From 浙江, 上海, 北京 and the choice 上海 come
        // 上海, 浙江, 北京. With 广东 the result is 广东, 浙江, 上海, because resize drops the oldest.
        if (auto found = std::ranges::find(recent, current_); found != recent.end()) recent.erase(found);
        recent.insert(recent.begin(), current_);
        recent.resize(recent_.size());
        std::string text;
        // A region's name must not contain the hyphen, because onEnter splits the saved text at
        // it.
        for (const std::string& region : recent)
            if (!region.empty()) text += region + "-";
        AM::saveLocalData(kRecentKey, text);
        closeAfter([this] { Events::dispatch(TM::UPDATE_RANK_AREA, current_); });
    }

    std::string current_;
    std::array<std::string, 3> recent_;  // the latest first; empty strings if there are fewer
    ListOf<std::string> regions_;
};

Panels::Entry entry("RankchangeAreaPanel", [](const Json& para) { return make<RankchangeAreaPanel>(para); });
}  // namespace
