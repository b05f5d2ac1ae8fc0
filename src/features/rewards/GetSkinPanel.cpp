/*
 * Presents a skin that the player has received, on a stage that fades in over the reward popup.
 * `showSkinThemeInfo` is the way in and picks the panel: a skin of kind `SKIN_IN` gets its own at
 * once, an ordinary one only after the server has sent its set. Both panels begin with
 * `showStage`, which loads the layout, so nodes can be looked up only after it. Where no panel can
 * open, the caller's callback runs directly, so that what waits for it goes on.
 */
#include "src/features/rewards/GetSkinPanel.h"

#include "engine/draw/Pictures.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/PopupTexts.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/storeRating/Rating.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/KeyNavigation.h"

namespace LG::skinShowcase {
constexpr Words collected = "已集齐%d个：", activate = "，去皮肤屋激活";
}  // namespace LG::skinShowcase

namespace {
constexpr Color kOutline{20, 83, 161}, kReached{255, 227, 118};
constexpr int kHeadsInLine = 3, kHeadLines = 3, kCanActivate = 2;  // a bonus that waits for a tap in the skin house
constexpr double kHeadPitch = 166, kHeadLine = 140, kBonusLine = 40, kBonusIconX = 420, kTipAbove = 40;

constexpr double kSnake = 1.7, kDelaySeconds = 0.35, kFadeSeconds = 0.4;
constexpr double kGuideDelaySeconds = 2.5;  // the skin, its name and its set have come

std::string number(const Json& value) { return std::to_string(value.integer()); }

// The colour of the skin's body, as light has it: bright and clear. Black, white and grey shine golden.
Color lightOf(int64_t skin) {
    constexpr Color kGold{255, 190, 92};
    constexpr int kColourless = 36, kFaintest = 70;
    std::string part = FightTool::getSkinImg(skin, 2, false);
    // A path with folders is cut down to its last part: "a/b/c" becomes "fight_c".
    if (const size_t folder = part.rfind('/'); folder != part.npos)  // it moves, and is a picture, too
        part = "fight_" + part.substr(folder + 1);
    const Color body = Pictures::averageColor(Pictures::find(part));
    const auto [low, high] = std::minmax({int(body.r), int(body.g), int(body.b)});
    // Also protects the division below: with equal channels `high - low` would be 0. A body of
    // 120, 110, 100 has a spread of 20 and shines golden.
    if (high - low < kColourless) return kGold;
    auto clear = [low = low, high = high](int part) {
        // Stretches the channels so that the weakest becomes 70 and the strongest 255. A body of
        // 40, 100, 160 gives 70, 162, 255. The product must come before the division, because
        // whole numbers would otherwise turn each channel below the strongest into 70.
        return uint8_t(kFaintest + (255 - kFaintest) * (part - low) / (high - low));
    };
    return {clear(body.r), clear(body.g), clear(body.b)};
}
}  // namespace

// --- What both have in common

void SkinShowcase::showStage(const std::string& layout, bool nichang) {
    load(layout);
    AM::fitBg(node("Image_1"));
    AM::setPos(node("sureBtn"), {0, -1});
    node("sureBtn")->setTag(KeyNavigation::dismissButton);
    onTap("sureBtn", [this, nichang] {
        closeAfter([this, nichang] {
            // The caller's callback comes before the question for a rating, which is asked only if
            // `isEvaluate` is set.
            if (show_.callback) show_.callback();
            if (show_.isEvaluate) AM::tryEvaluateSaveSurprisesGift(nichang);
        });
    });
    auto stage = node("LNode/pan");
    stage->setPosition({10, -20});
    AM::playAction(stage, "common/snakeAni/pan.csb", {.loop = true});
    showSnakeAt(node("LNode/skin"), skinId_, kSnake);
    node("Image_1")->setTint(lightOf(skinId_));
    view()->setOpacity(0);  // the reward below it can still be seen for a moment
    // A skin that was converted, because `changeId` is set, appears without the sound. The flag is
    // copied, so the delayed call doesn't depend on `show_`.
    auto chime = [isNew = !show_.changeId] {
        if (isNew) AM::playSound("sound/chuxian.mp3");
    };
    // The stage stays invisible for 0.35 seconds, then the sound starts together with the fade,
    // and after 0.75 seconds it is fully there.
    view()->run(Act::sequence({Act::wait(kDelaySeconds), Act::call(chime), Act::fadeIn(kFadeSeconds)}));
    AM::playAction(view(), layout, {.actionName = "comes", .autoRemove = false});

    // Without a conversion, or with a `changeId` that the table doesn't know, there is no item and
    // the tip stays hidden.
    const Item* debris = GD::items[show_.changeId];
    setVisible("LNode/tip", debris);
    if (debris) setText("LNode/tip", LG::skinConvertTip + debris->itemName + "×" + std::to_string(show_.changeNum));
}

// --- An ordinary skin, with its set

void GetSkinPanel::onEnter() {
    // The order of the two tests matters: a converted skin must not reach `recordFirstSkin`, or it
    // would be recorded as the player's first.
    const bool first = !show_.changeId && PD::recordFirstSkin(skinId_);
    showStage("getSkin/getSkin.csb", false);
    AM::setPos(node("set"), {0, -1});
    auto name = node<Text>("label/name");
    name->setOutline(kOutline, 2);
    if (const Item* item = GD::items[skinId_]) name->setText(AM::removePattern(item->itemName, LG::skinSplitStr));
    setPicture("RNode/Image_title", "title_" + number(theme_["id"]) + ".png");
    // The inner call draws the heads and returns how many skins count for the set; the bonuses are
    // measured against that number.
    showBonuses(showThemeSkins());
    if (first) after(kGuideDelaySeconds, [this] { showWayToSkinHouse(); });
}

int GetSkinPanel::showThemeSkins() {
    auto sample = node("RNode/headImg");
    // Rounds up, so 7 skins take 3 lines.
    const int lines = (int(theme_["skinLab"].size()) + kHeadsInLine - 1) / kHeadsInLine;
    // Four skins fill 2 of the 3 lines and start 70 lower than the sample. With 3 lines or more
    // the shift is 0, and further lines simply continue downwards.
    const double top = sample->y() - std::max(0, kHeadLines - lines) * kHeadLine / 2;  // few stand in the middle
    int owned = 0, place = 0;
    for (const Json& skin : theme_["skinLab"]) {
        Ref<Node> copy = sample->clone();
        sample->parent()->addChild(copy);
        // Place 4, for example, is the second column of the second line: 166 to the right and 140
        // below the first head.
        copy->setPosition({sample->x() + place % kHeadsInLine * kHeadPitch, top - (place / kHeadsInLine) * kHeadLine});
        // Counted before the `continue` below, so that a skin the player lacks still takes up its
        // place.
        ++place;
        auto head = copy->find<Image>("head");
        head->setPicture("skin_head_" + number(skin["id"]) + ".png");
        head->useNaturalSize();
        if (skin["own"].integer() == 0) {
            copy->setGrey(true);
            continue;
        }
        // A skin with an expiry time is still drawn in colour and with its frame, although it
        // isn't counted.
        owned += skin["expirationTime"].integer() == 0;  // a lent one counts for no set
        const Item* item = GD::items[skin["id"].integer()];
        auto* frame = dynamic_cast<Image*>(copy.get());
        if (item && frame) frame->setPicture("dayuan" + std::to_string(item->quality) + ".png");
        // Marks the skin that this panel is about, among the others of its set.
        if (skin["id"].integer() == skinId_)
            copy->add<Image>("dayuan_outline.png")->setPosition({copy->width() / 2 + 0.5, copy->height() / 2 - 1.5});
    }
    // The sample gives each copy its look, position and parent, so it can go only after the loop.
    // With an empty set it goes as well, and no head remains.
    sample->remove();
    return owned;
}

void GetSkinPanel::showBonuses(int owned) {
    auto sample = node<Text>("RNode/itemText");
    int line = 0;
    for (const Json& bonus : theme_["propAdd"]) {
        Ref<Node> copy = sample->clone();
        auto* text = dynamic_cast<Text*>(copy.get());
        // The line names the first addition of the bonus only.
        const Json& first = bonus["addition"][0];
        const int id = int(first["id"].integer());
        // With 5 skins needed, 3 owned show the icon for a bonus not reached. With 5 owned the
        // line is coloured and has the other icon, unless `actState` says that it waits: then the
        // text sends the player to the skin house and no icon is added.
        const bool reached = owned >= bonus["need"].integer(),
                   waits = reached && bonus["actState"].integer() == kCanActivate;
        text->setText(
            AM::formatText(waits ? LG::skinShowcase::collected : LG::collectNCount, {bonus["need"].integer()}) +
            AM::getPropAttributeName(id) + AM::getPropAttributeType(id, first["val"]) +
            (waits ? LG::skinShowcase::activate : ""));
        if (reached) text->setColor(kReached);
        if (!waits)
            text->add<Image>(reached ? "gs_YJH.png" : "gs_wJH.png")->setPosition({kBonusIconX, text->height() / 2});
        // Each line stands 40 below the one before; the first keeps the height of the sample.
        text->setY(sample->y() - line++ * kBonusLine);
        sample->parent()->addChild(copy);
    }
    sample->remove();
}

void GetSkinPanel::showWayToSkinHouse() {
    auto button = node("sureBtn");
    // The middle of the button in world coordinates, because the guide is laid out apart from the
    // button's own parent. The guide shows a clone there, and the button itself stays where it is.
    const Vec2 middle = button->worldPoint({button->width() / 2, button->height() / 2});
    GameGuidePanel* guide = AM::createGuide({.parent = this,
                                             .pos = middle,
                                             .createWidget = [button] { return button->clone(); },
                                             .tipStr = LG::getSkinData::tip,
                                             .tipPos = middle + Vec2{0, kTipAbove}});
    guide->setName("FirstInGuidePanel");
}

// --- A themed skin

void GetNiChangSkinPanel::onEnter() {
    // Comes first, because the nodes used below belong to the layout that it loads.
    showStage("getSkin/getNiChangSkin.csb", true);
    Skeleton* light =
        AM::addSpine(node("Node_1"), "spine/reward/qlv_jiesuan_diban",
                     {.playName = "animation_nishang", .pos = Vec2{0, -20}, .thenLoop = "animation_xunhuan_nishang"});
    if (light) light->setOrder(-1);
    AM::setQuality(node<Image>("skinTag"), node<Image>("tagName"), node<Text>("label/name"), skinId_);
}

namespace AM {
void showSkinThemeInfo(Node* parent, int64_t skinId, SkinShow show) {
    const Item* item = GD::items[skinId];
    const bool nichang = item && item->itemTpye == BD::SKIN_IN;
    // No parent, an unknown skin, or an ordinary skin without a theme: there is nothing to show,
    // and the callback runs at once.
    if (!parent || !item || (!nichang && !item->theme)) {
        if (show.callback) show.callback();
        return;
    }
    if (nichang) return parent->addChild(make<GetNiChangSkinPanel>(skinId, std::move(show)));
    // The parent may be gone when the reply comes, so it is held weakly and tested then.
    Machine::requestMsg("skinThemeInfo", {{"skinId", skinId}, {"themeId", item->theme}},
                        [look = Weak<Node>(parent), skinId, show = std::move(show)](const Reply& reply) {
                            // From here on the callback belongs to the panel, which runs it when
                            // its button closes it. The lines below run it for the cases without a
                            // panel, so it must not be called here as well.
                            if (reply.ok() && isValid(look))
                                return look->addChild(make<GetSkinPanel>(skinId, reply.data(), show));
                            // A refusal is told in a toast. If only the parent has gone, the
                            // callback runs without one.
                            if (!reply.ok()) TipMg::showTip(reply.message());
                            if (show.callback) show.callback();
                        },
                        {.forceCallBack = true});
}
}  // namespace AM
