// The themed skins' event in the hall: a poster for the wheel, with its best prizes in bubbles, and one for the ladders.

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Text.h"
#include "src/parts/goods/Items.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/activityCenter/ActPage.h"
#include "src/screens/activityCenter/niChang/FloatingPrizes.h"
#include "src/screens/activityCenter/niChang/Texts.h"
#include "src/screens/hall/EventPoster.h"

namespace {
constexpr int kBubbles = 4;
constexpr double kBubbleIcons[] = {1.3, 0.85, 0.9, 1.5};
const std::vector<Vec2> kSnakePath{{560, 176}, {520, 140}, {552, 108}, {640, 110}, {716, 140},
                                   {742, 196}, {718, 250}, {660, 290}, {640, 340}, {667, 430}};
const SnakeShape kSnakeShape{.radius = 42, .headRadius = 84, .taperLength = 220};

ActivityPoster prizesOf(int actType) {
    const auto found = PD::actShow_propList.find(actType);
    return found == PD::actShow_propList.end() ? ActivityPoster{} : found->second;
}

class NiChangNoticePanel : public EventPoster {
public:
    NiChangNoticePanel() : EventPoster("niChangNoticePanel", 1602200) {}
    void onEnter() override {
        show("actCenter/niChang/wheelPoster.csb", activityPageOpener(ActKind::turntable));
        dress();
        const ActivityPoster held = prizesOf(ActKind::turntable);
        const bool any = !held.centerProps.empty() && !held.props.empty();
        setVisible("bg/bubbles", any);
        if (!any) return;
        showCentre(held.centerProps);
        for (int i = 0; i < kBubbles; ++i) showBubble(i, size_t(i) < held.props.size() ? held.props[size_t(i)] : 0);
    }

private:
    // The server names the pictures: a background, an animation behind and one in front of the prizes.
    void dress() {
        enum Part { background = 1, behind, before };
        const Activity* event = PD::getActivityByTypeData2(ActKind::turntable);
        for (const std::string& part : AM::splitStr(event ? event->data["popup_poster"].text() : "", ";")) {
            const std::vector<std::string> words = AM::splitStr(part, ",");
            if (words.size() != 2) continue;
            const int64_t key = Json(words[0]).integer();
            if (key == background) {
                setPicture("back", words[1]);
                setVisible("back", true);
            } else if (key == behind || key == before) {
                AM::addSpine(node(key == behind ? "behind" : "before"), words[1]);
            }
        }
    }

    // One skin dances itself; other prizes float over a chest.
    void showCentre(const std::vector<int64_t>& items) {
        const Item* first = GD::items[items[0]];
        const bool skin =
            items.size() == 1 && first && (first->itemTpye == BD::SKIN_FIGHT || first->itemTpye == BD::SKIN_IN);
        setVisible("bg/chest", !skin);
        if (!skin) return showFloatingPrizes(node("bg/chest/prizes"), items, this, true);
        SnakeShape shape = kSnakeShape;
        shape.skinID = first->id;
        showSnakeAt(node("bg/skin"), shape, kSnakePath);
    }

    void showBubble(int index, int64_t id) {
        const std::string name = "bubble_" + std::to_string(index + 1);
        const ByName bubble(node(name));
        const auto icon = AM::getItemIcon(id);
        if (icon) AM::showItemIcon(bubble.node<Image>("icon"), *icon, kBubbleIcons[index]);
        bubble.setText("name", icon ? AM::plainName(icon->item->itemName) : std::string(LG::niChangTurntable::unknown));
        onTap(name, [this, id] { AM::awardDetails(this, id); });
        floatOnAir(node(name));
    }
};

class NiChangLclxNoticePanel : public EventPoster {
public:
    NiChangLclxNoticePanel() : EventPoster("niChangLclxNoticePanel", 1602603) {}
    void onEnter() override {
        show("actCenter/niChang/laddersPoster.csb", activityPageOpener(ActKind::rewardLadders));
        showFloatingPrizes(node("bg/prizes"), prizesOf(ActKind::rewardLadders).centerProps, this);
    }
};

Panels::Entry entries[] = {
    {"NiChangNoticePanel", [](const Json&) { return make<NiChangNoticePanel>(); }},
    {"NiChangLclxNoticePanel", [](const Json&) { return make<NiChangLclxNoticePanel>(); }},
};
}  // namespace
