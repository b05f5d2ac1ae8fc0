// The hall's posters for the themed skins' event. One is for the wheel, with the main prize in the middle and others in
// bubbles. The other one is for the reward ladders.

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
constexpr int kWheelPage = 1602200, kLaddersPage = 1602603;
constexpr int kBubbles = 4;
// One scale for each bubble: showBubble() uses its index here, so a larger kBubbles needs more
// entries.
constexpr double kBubbleIconScales[] = {1.3, 0.85, 0.9, 1.5};
const std::vector<Vec2> kSnakePath{{560, 176}, {520, 140}, {552, 108}, {640, 110}, {716, 140},
                                   {742, 196}, {718, 250}, {660, 290}, {640, 340}, {667, 430}};
const SnakeShape kSnakeShape{.radius = 42, .headRadius = 84, .taperLength = 220};

// For an unknown activity the result is an empty poster, so callers check for empty lists instead
// of a missing entry.
ActivityPoster posterOf(int actType) {
    const auto found = PD::actShow_propList.find(actType);
    return found == PD::actShow_propList.end() ? ActivityPoster{} : found->second;
}

// Loads its layout first, because the later steps look up nodes in it. The server's pictures are
// added even if the poster has no prizes.
class NiChangNoticePanel : public EventPoster {
public:
    NiChangNoticePanel() : EventPoster("niChangNoticePanel", kWheelPage) {}
    void onEnter() override {
        show("actCenter/niChang/wheelPoster.csb", activityPageOpener(ActKind::turntable));
        showServerPictures();
        const ActivityPoster poster = posterOf(ActKind::turntable);
        // Both lists are needed. This check also protects showCentre(), which reads the first item
        // without looking at the size.
        const bool hasPrizes = !poster.centerProps.empty() && !poster.props.empty();
        setVisible("bg/bubbles", hasPrizes);
        if (!hasPrizes) return;
        showCentre(poster.centerProps);
        // All four bubbles are filled. If there are fewer prizes, the rest get the id 0, and
        // prizes after the fourth are left out.
        for (int i = 0; i < kBubbles; ++i) showBubble(i, size_t(i) < poster.props.size() ? poster.props[size_t(i)] : 0);
    }

private:
    // Shows the pictures that the server names: a background, and an animation behind and in front of the prizes.
    void showServerPictures() {
        // The numbers are the keys in the server's text, which has the form "key,name;key,name".
        // From "1,a;2,b;3,c" the picture a becomes the background, b plays behind the prizes and c
        // in front of them.
        enum Part { background = 1, behind, inFront };
        const Activity* activity = PD::getActivityByTypeData2(ActKind::turntable);
        // Without an activity the text is empty, which leaves the layout's own pictures in place.
        for (const std::string& part : AM::splitStr(activity ? activity->data["popup_poster"].text() : "", ";")) {
            const std::vector<std::string> fields = AM::splitStr(part, ",");
            // Skips every part that isn't exactly a key and a name, so a name can't contain a
            // comma.
            if (fields.size() != 2) continue;
            const int64_t key = Json(fields[0]).integer();
            if (key == background) {
                setPicture("back", fields[1]);
                setVisible("back", true);
            } else if (key == behind || key == inFront) {
                AM::addSpine(node(key == behind ? "behind" : "before"), fields[1]);
            }
        }
    }

    // Shows a single skin as a snake, and other prizes over a chest.
    void showCentre(const std::vector<int64_t>& items) {
        const Item* first = GD::items[items[0]];
        // The snake appears only for exactly one item that is known and is a skin. Two skins go
        // over the chest like other prizes. The order of the tests matters, as `first` may be
        // null.
        const bool isSkin =
            items.size() == 1 && first && (first->itemTpye == BD::SKIN_FIGHT || first->itemTpye == BD::SKIN_IN);
        setVisible("bg/chest", !isSkin);
        if (!isSkin) return showFloatingPrizes(node("bg/chest/prizes"), items, this, true);
        // A copy of the common shape, in which only the skin differs.
        SnakeShape shape = kSnakeShape;
        shape.skinID = first->id;
        showSnakeAt(node("bg/skin"), shape, kSnakePath);
    }

    void showBubble(int index, int64_t id) {
        // The nodes are numbered from 1 while the index starts at 0, so index 0 fills "bubble_1".
        const std::string name = "bubble_" + std::to_string(index + 1);
        const ByName bubble(node(name));
        // An item without an icon keeps the picture of the layout and gets the name for an unknown
        // prize.
        const auto icon = AM::getItemIcon(id);
        if (icon) AM::showItemIcon(bubble.node<Image>("icon"), *icon, kBubbleIconScales[index]);
        bubble.setText("name", icon ? AM::plainName(icon->item->itemName) : std::string(LG::niChangTurntable::unknown));
        onTap(name, [this, id] { AM::awardDetails(this, id); });
        floatOnAir(node(name));
    }
};

class NiChangLclxNoticePanel : public EventPoster {
public:
    NiChangLclxNoticePanel() : EventPoster("niChangLclxNoticePanel", kLaddersPage) {}
    void onEnter() override {
        show("actCenter/niChang/laddersPoster.csb", activityPageOpener(ActKind::rewardLadders));
        // The list is passed on even when it is empty, because there is no check as on the wheel's
        // poster.
        showFloatingPrizes(node("bg/prizes"), posterOf(ActKind::rewardLadders).centerProps, this);
    }
};

// Both posters do without parameters, so the given Json is ignored.
Panels::Entry entries[] = {
    {"NiChangNoticePanel", [](const Json&) { return make<NiChangNoticePanel>(); }},
    {"NiChangLclxNoticePanel", [](const Json&) { return make<NiChangLclxNoticePanel>(); }},
};
}  // namespace
