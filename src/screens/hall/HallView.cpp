// HallPanel: builds the hall, from the background to the pop-ups that are due.

#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/chat/ChatCards.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/shop/Catalogues.h"
#include "src/features/shop/SeasonPass.h"
#include "src/features/shop/Vip.h"
#include "src/features/start/Switches.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/Honor.h"
#include "src/player/User.h"
#include "src/screens/hall/Entrances.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/hall/Modes.h"
#include "src/screens/hall/RedMgr.h"
#include "src/screens/hall/Texts.h"
#include "src/screens/sign/SignDataMg.h"

namespace {
// High enough to draw `popPanel`, and so the windows inside it, above the hall's own nodes.
constexpr int kPopLayer = 100;
constexpr double kHeadSize = 74, kFadeSeconds = 0.5, kTapGapSeconds = 0.5;
// value of `realName_popup`: new players are asked after their first match
constexpr int kCheckAfterFirstMatch = 2;

// Groups of nodes that stay at an edge on larger screens. `edge`: see AM::setPos.
constexpr struct {
    const char* node;
    // A path with a slash names a child that has already moved with its parent, so the row for the
    // parent must come first and the child's edge is added to it. `funcUp/btn_gzyl` gets {1, 1} +
    // {-2, -1} = {-1, 0}, which keeps it at the left edge although its group is at the upper
    // right.
    Vec2 edge;
} kGroups[] = {{"funcUp", {1, 1}},
               {"head", {-1, 1}},
               {"skin", {-0.5, 0}},
               {"moon", {-0.5, 0}},
               {"clouds", {-0.5, 0}},
               {"Panel_right", {1, 0}},
               {"columns", {1, 0}},
               {"shadeLeft", {-1, 0}},
               {"play", {-0.5, 0}},
               {"funcUp/btn_gzyl", {-2, -1}},
               {"funcUp/btn_vipPrivilege", {-2, -1}},
               {"rightBottom", {1, -1}},
               {"leftBottom", {-1, -1}},
               {"btn_lenBox", {-1, 0}},
               {"possPortNode", {-1, 0}},
               {"Image_zdy_task", {-1, 0}}};

// The entrances at the right are arranged in columns of five, from the upper right corner.
constexpr double kColumnX = 1257, kColumnY = 580, kColumnStep = 110, kRowStep = 100;
constexpr int kButtonsPerColumn = 5, kColumnsBesideModes = 2;
constexpr double kShadeMargin = 160;  // how much wider the shade is than the columns
// the modes' right edge if the entrances have two columns
constexpr double kModesRight = 1084;
constexpr double kPlayGap = 10;  // between the modes and the golden button of the endless mode

constexpr Vec2 kMoonStartOffset{174, -29};  // from its final place
constexpr double kMoonGlideSeconds = 1.4;

// The buttons appear one after another.
constexpr double kPopUpSeconds = 0.28, kPopUpInterval = 0.025;
}  // namespace

// The order matters here. `bg` must be set before the other steps look up nodes, and `fitScreen`
// must come before the opening animation, which reads the moon's final place. The buttons are
// wired before the requests go out and before the locks are applied.
void HallPanel::showHall() {
    pops.checkMoneyPoster();
    load("hall/hall.csb");
    auto* popPanel = add<Node>();
    popPanel->setName("popPanel");
    popPanel->setAnchor({0, 0});
    popPanel->setSize(Stage::size());
    popPanel->setOrder(kPopLayer);
    bg = ByName(view()->child("bg"));
    fitScreen();
    showHeader();
    skin.updateSkin();
    showModes();
    showEntrances();
    showBar();
    playOpeningAnimation();

    // False only for a player who still has to finish a first match: the setting is 2, the hall
    // wasn't entered from the finish panel, and the player isn't an old one.
    const bool checksIdentity =
        PD::user.realName_popup != kCheckAfterFirstMatch || PM.isFinishPanelToHall || PD::user.oldPlayer;
    if (checksIdentity) refresh.requestReadName();
    SignDataMg::requestData();
    refushHall();
    sortBtns();
    // Reads and clears the flag in one step, so only the first hall after a login takes the second
    // branch. That branch uses the mail hint already in PD::user, while later visits ask for new
    // mail.
    const bool isAfterLogin = std::exchange(PD::user.fromLogin, false);
    if (!isAfterLogin) {
        AM::checkHaveNewMail();
    } else if (PD::user.mailTip) {
        PD::user.mailTip = false;
        Events::dispatch(TM::UPDATE_MAIL_RED_POINT, true);
    }
    if (Ref<BaseGame> news = Panels::create("PushUserMesPanel")) addChild(news);
    AM::getBagGiftList();
    // Must follow `showBar`, because it looks up the bar's buttons by their tags and keeps the
    // pointers.
    locks.addButtonLock();
    after(0, PD::notifyFuncState);
    queuePosters();
    reviveCards.initReviveCard();
    familyEvent.build();
}

void HallPanel::fitScreen() {
    if (Node* cover = view()->child("swallowTouch")) AM::setSize(cover);
    for (const char* background : {"bgImg", "bgxia"}) AM::fitBg(bg.node(background));
    for (const auto& group : kGroups) AM::setPos(bg.node(group.node), group.edge);
    for (auto [place, file] : {std::pair{"ani_bg", "spine/hall/bg"}, {"ani_tower", "spine/hall/tower"}}) {
        // The scenery starts invisible and fades in. If the animation can't be added, the place
        // just stays empty.
        if (Skeleton* scenery = AM::addSpine(bg.node(place), file, {.pos = Vec2{}})) {
            scenery->setOpacity(0);
            scenery->run(Act::fadeIn(kFadeSeconds));
        }
    }
}

void HallPanel::showHeader() {
    bg.setText("head/name", AM::fmtStrByte(PD::user.nick));
    bg.setText("funcUp/coin/num", PD::user.coin_str);
    bg.setText("funcUp/diamond/num", PD::user.diamond_str);
    showHead();
    showHeadBox();
    bg.onTap("head/head", [] { AM::openUserInfoPanel(""); });
    showFriendDot();
    showBagDot();
    // The corner entrances are wired like the others, but their visibility isn't decided here. A
    // gap of 0 leaves the taps unlimited.
    for (const Entrance& corner : kCornerEntrances)
        wireEntrance(corner, corner.node, corner.limitsTaps ? kTapGapSeconds : 0);
}

void HallPanel::showHead() {
    AM::addHead(bg.node("head/head"), PD::user.headUrl, {.isClip = true, .clipSize = kHeadSize});
}

void HallPanel::showHeadBox() { AM::addHeadBox(bg.node("head/head"), PD::user.picFrameId, kHeadSize); }

// One dot stands for two reasons, so it goes out only when both flags are false.
void HallPanel::showFriendDot() { showDot("btn_friend", PD::user.hasNewFans || PD::user.hasShareReward); }

// `bagSeen` is a field of the hall, so a dot hidden by opening the bag can come back at the next
// visit if the limit check still asks for it.
void HallPanel::showBagDot() { showDot("btn_bag", !bagSeen && BD::GetBackPackItemLimit()); }

// --- Modes
const ModeButton* HallPanel::mode(int feature) const {
    const ModeButton* found = nullptr;
    // Several rows can share a feature, such as a small and a big card. The row whose button is
    // visible wins; if none is visible, the last matching row is returned, so callers still get a
    // usable row.
    for (const ModeButton& mode : kModes) {
        if (mode.feature != feature) continue;
        found = &mode;
        if (Node* button = bg.node(mode.button); button && button->visible()) break;
    }
    return found;
}

Skeleton* HallPanel::modeAnimation(const ModeButton& mode) const {
    // Relies on `showModes` having put the animation in as the first child of this node. Gives
    // null if the node is missing or empty, or if its first child is something else.
    auto place = button(mode.button).node(mode.animationNode);
    return place && !place->children().empty() ? dynamic_cast<Skeleton*>(place->children().front().get()) : nullptr;
}

void HallPanel::showModes() {
    for (const ModeButton& mode : kModes) {
        auto button = bg.node(mode.button);
        if (!button) continue;
        AM::addSpine(button->child(mode.animationNode), mode.spine, {.playName = mode.clip, .pos = Vec2{}});
        // The handler keeps a reference to the row, so the rows of `kModes` must outlive the hall.
        button->onClick([&mode] {
            // Only modes marked as silent stop here, before the sound and the tracking. A tap on
            // another locked mode still clicks, is tracked and reaches `enter`.
            if (mode.silentWhileLocked && Hall::isButtonLock(mode.feature)) return;
            AM::playSound(TM::CLICK_BUT);
            if (mode.trackedPage) Machine::trackPage(mode.trackedPage, GPD::TYPE_CLICK, mode.material);
            mode.enter();
        });
    }
    if (Node* more = bg.maybe("modeMore")) more->onClick([] { Panels::open("MorePanel"); });

    showSeason();
    AM::reqDevourInfo(this, [this](const Reply& reply) {
        if (reply.ok()) showBlackHoleSeason(reply.data()["seasonId"]);
    });
    showLenBox();
}

void HallPanel::showSeason() {
    const std::string season = LG::hallTip::di + std::to_string(PD::matchStage) + LG::hallTip::saiji;
    // Both sizes of the card get the text, because either one may be the visible one.
    for (const char* team : {"modeZd", "modeZd_big"}) button(team).setText("saiji_num", season);
}
void HallPanel::showBlackHoleSeason(const Json& id) {
    // Without a season in the reply, the caption keeps the text it had.
    if (id.isSet()) bg.setText("devour_saiji_num", AM::formatText(LG::devourSeason, {id}));
}

void HallPanel::showLenBox() {
    auto box = bg.node("btn_lenBox");
    if (!box) return;
    // Up 20, down 40 and up 20 add up to zero, so the box is back at its start after each round of
    // two seconds and doesn't drift.
    box->run(
        Act::forever(Act::sequence({Act::moveBy(0.5, {0, 20}), Act::moveBy(1, {0, -40}), Act::moveBy(0.5, {0, 20})})));
    if (Skeleton* chest = AM::addSpine(box, "spine/hall/lenBox")) {
        // `setDailyRewards` finds the chest by this name. The order of -1 draws it behind the
        // other parts of the box.
        chest->setName("lenBoxEff");
        chest->setOrder(-1);
        chest->setOpacity(0);
        chest->run(Act::fadeIn(kFadeSeconds));
    }
    bg.onTap(
        "btn_lenBox",
        [this] {
            // The two fields are read at the tap, not when the handler is made, so the window gets
            // the latest values from `setDailyRewards`.
            Panels::open("LenRewardPanel", {{"endlessState", endlessDailyReward_}, {"surviveState", liveDailyReward_}});
        },
        kTapGapSeconds);
}

void HallPanel::setDailyRewards(int endless, int live) {
    endlessDailyReward_ = endless;
    liveDailyReward_ = live;
    // One claimable reward is enough for the attracting animation: 0 and 1 play "animation1",
    // while 0 and 0, or any other values without a 1, play "animation0".
    AM::playSpine(button("btn_lenBox").node<Skeleton>("lenBoxEff"),
                  {.playName = endless == 1 || live == 1 ? "animation1" : "animation0"});
}

// --- Entrances
// If the game doesn't have the entrance's panel, removes the marks that attract the player.
void HallPanel::wireEntrance(const Entrance& entrance, const char* button, double gapSeconds) {
    // The handler holds a reference to the entrance, so pass only rows of the tables, not a
    // temporary.
    bg.onTap(
        button, [this, &entrance] { openEntrance(entrance); }, gapSeconds);
    // An entrance without a panel has its own `open` function and keeps its marks. Once the marks
    // are removed, later calls of `showDot` find nothing and do nothing.
    if (!entrance.panel || Panels::has(entrance.panel)) return;
    for (const char* mark : {"redpoint", "Image_newState", "Image_new"})
        if (Node* found = this->button(button).maybe(mark)) found->remove();
}

void HallPanel::showDot(const char* button, bool on) {
    // A button may have either mark, both or none, so missing ones are skipped. `this->` is needed
    // because the parameter hides the method `button`.
    for (const char* mark : {"redpoint", "Image_newState"})
        if (Node* dot = this->button(button).maybe(mark)) dot->setVisible(on);
}

void HallPanel::openEntrance(const Entrance& entrance) {
    // A locked entrance stops before the tracking, so taps on it aren't counted.
    if (entrance.lock && Hall::isButtonLock(entrance.lock)) return;
    if (entrance.trackedPage) Machine::trackPage(entrance.trackedPage, GPD::TYPE_CLICK);
    // An entrance's own `open` goes before its panel. The parameters are made at the tap, so they
    // reflect the data of that moment.
    if (entrance.open) entrance.open(*this);
    else Panels::open(entrance.panel, entrance.para ? entrance.para() : Json());
}

void HallPanel::showEntrances() {
    constexpr int kVipPage = 1600000;
    for (const Entrance& entrance : kEntrances) {
        // An entrance without `isShown` keeps the visibility it has in the layout.
        if (entrance.isShown) bg.setVisible(entrance.node, entrance.isShown());
        wireEntrance(entrance, entrance.node, entrance.limitsTaps ? kTapGapSeconds : 0);
    }
    // Checked after the loop, since the loop may have hidden this button, and only a visible one
    // counts as shown.
    if (bg.node("btn_vipFreeAd")->visible()) Machine::trackPage(kVipPage, GPD::TYPE_SHOW);
    showDot("btn_newPeopleReward", hasUnseenNewcomerPacks());
    // Variants above 1 have their own icon: 2 loads "spine/hall/icon_qitian_2". The new icon takes
    // over the place, name and scale of the default one, which is removed last because these
    // values are read from it. If the new icon can't be added, the default stays.
    if (const int look = day7Variant(); look > 1) {
        auto button = bg.node("btn_7day");
        auto defaultIcon = button->child("spineEff");
        if (Skeleton* icon = AM::addSpine(button, "spine/hall/icon_qitian_" + std::to_string(look),
                                          {.pos = defaultIcon->position()})) {
            icon->setName("spineEff");
            icon->setOrder(-1);
            icon->setScale(defaultIcon->scaleX());
            defaultIcon->remove();
        }
    }
    // This also sorts the entrances, so it stays after the changes of visibility above.
    updateMoreBtnShow();
}

void HallPanel::showBar() {
    bar.build(bg.node("rightBottom/Image_bg"));
    for (const BarEntrance& entrance : kBarEntrances) {
        Node* button = bar.addRBBtn(entrance.tag);
        if (!button) continue;
        // The name must be set before `wireEntrance`, which finds the button by it.
        button->setName(entrance.name);
        const ByName parts(button);
        parts.setText("text", entrance.text);
        if (Skeleton* icon = AM::addSpine(button, entrance.icon, {.pos = parts.node("Node_lock")->position()})) {
            // `Locks` looks for the icon under this name to dim it and to stop its animation.
            icon->setName("spineEff");
            icon->setOrder(-1);
        }
        wireEntrance(entrance.entrance, entrance.name, kTapGapSeconds);
    }
    if (Node* family = bar.getRBBtnBytag(ButtonBar::family))
        familyDotNumber_ = RedMgr::Register(RedMgr::ID_100301, family->find("redpoint"));

    bg.setVisible("leftBottom", PM.openChat);
    if (Ref<BaseGame> chat = Panels::create("ChatEntrance")) bg.node("leftBottom")->addChild(chat);
    auto pass = bg.node("possPortNode");
    // Moves the node inside the safe area of the screen. The shift is added to the current place,
    // so it must be done only once for each loaded layout.
    pass->setX(pass->x() + Stage::safeArea().x);
    // Without the pass the method ends here, so steps for the bar or the chat belong above this
    // line.
    if (!PD::passCheckConfig.onoff) return;
    if (Ref<BaseGame> entrance = Panels::create("PassEntrance")) pass->addChild(entrance);
}

// If there are more than two columns, the modes move to the left, and the golden button beside them shrinks.
void HallPanel::sortBtns() {
    int count = 0;
    // Hidden buttons take no place, so the visible ones close up without gaps, in the order of the
    // children.
    for (const Ref<Node>& button : bg.node("Panel_right")->children()) {
        if (!button->visible()) continue;
        // Fills each column downwards, then starts the next one to its left. The eighth visible
        // button has count 7, so column 1 and row 2: x = 1257 - 110 = 1147 and y = 580 - 200 =
        // 380.
        button->setPosition(
            {kColumnX - kColumnStep * (count / kButtonsPerColumn), kColumnY - kRowStep * (count % kButtonsPerColumn)});
        ++count;
    }
    // A column with only one button doesn't count, because the button is above the modes.
    const int extraColumns = std::max(0, (count - kButtonsPerColumn - 2) / kButtonsPerColumn);
    // With 11 buttons, (11 - 7) / 5 is 0, so the single button in the third column changes
    // nothing. With 12 it is 1, and the shade grows from 160 + 220 = 380 to 490. The maximum with
    // 0 covers fewer than seven buttons, where the difference is negative.
    auto shade = bg.node("columns/shade");
    shade->setSize({kShadeMargin + kColumnStep * (kColumnsBesideModes + extraColumns), shade->height()});
    auto modes = bg.node("modes");
    modes->setX(kModesRight - kColumnStep * extraColumns + Stage::marginBeyondDesign().width);
    auto play = bg.node("play");
    // Uses the modes' box, so it must come after they have moved. The golden button only shrinks:
    // with 300 of free width and a button 400 wide the scale is 0.75, and with more room than it
    // needs it stays at 1.
    play->setScale(std::min(1.0, (modes->box().x - kPlayGap - play->x()) / play->width()));
    familyEvent.onEntrancesSorted();
}

void HallPanel::setEntrance(const char* name, bool shown, bool dot) {
    HallPanel* hall = current();
    // Features may call this after the player has left the hall.
    if (!hall) return;
    hall->bg.setVisible(name, shown);
    // Sets only "redpoint", whereas `showDot` also switches "Image_newState".
    hall->button(name).setVisible("redpoint", dot);
    hall->sortBtns();
}

void HallPanel::updateMoreBtnShow() {
    bg.setVisible("btn_moreGame",
                  PD::moreGameData["show_status"].integer() == 1 && PD::moreGameData["games"].size() > 0);
    // The button's visibility may just have changed, so the columns are arranged again.
    sortBtns();
}

void HallPanel::showDay7() {
    constexpr int kDay7Page = 1510001;
    bg.setVisible("btn_7day", PD::day7Icon.onoff);
    showDot("btn_7day", PD::day7Icon.tips);
    sortBtns();
    // The icon is tracked once per visit, at the first call that finds it switched on, however
    // often the data is refreshed.
    if (!PD::day7Icon.onoff || day7Tracked_) return;
    day7Tracked_ = true;
    Machine::trackPage(kDay7Page, GPD::TYPE_SHOW);
}

void HallPanel::showOneYuanTime(std::optional<int64_t> ends) {
    const ByName offer = button("btn_oneYuan");
    offer.setVisible("timeBg", ends.has_value());
    auto* time = offer.node<Text>("timeText").get();
    // Also stops a countdown from an earlier call, which would otherwise go on for an offer that
    // is gone.
    if (!ends) return stopCountDown(time);
    startCountDown(time, *ends,
                   {.callback = [offer] { offer.setVisible("timeBg", false); },
                    .formatTime = [](int64_t left) { return AM::fmTime2(double(left)); }});
}

void HallPanel::showVipPrivilege() {
    const Json& level = PD::VIPConfigInfo;
    // Anything but an object with content counts as no level, and the button is hidden.
    const bool hasLevel = level.isObject() && level.size() > 0;
    bg.setVisible("funcUp/btn_vipPrivilege", hasLevel);
    if (!hasLevel) return;
    PD::setVIPIcon(bg.node("funcUp/btn_vipPrivilege/icon"), int(level["lv"].integer()));
    showDot("btn_vipPrivilege", level["tips"].flag());
    ChatHistory::updateSelfInfo();  // the chat shows the level to other players
}

// Queues the posters of activities that haven't been shown often enough today. Only at the first visit after a login.
void HallPanel::queuePosters() {
    if (PD::actShow_propRegister) return;
    PD::actShow_propRegister = true;
    // Activity types that aren't in this table have no poster here and are skipped.
    static const std::map<int, int> kPosters{
        {16, Pop::NishangTurntable}, {17, Pop::NishangLCLX}, {24, Pop::NewYear}};  // by activity type
    for (const auto& [actType, poster] : PD::actShow_propList) {
        auto pop = kPosters.find(actType);
        // The limit itself is excluded: with a maximum of 2, a poster shown once is queued, and
        // one shown twice isn't.
        if (pop != kPosters.end() && poster.popupCur < poster.popupMax) pops.addPopQueueLayer(pop->second);
    }
}

void HallPanel::playOpeningAnimation() {
    if (auto moon = bg.node("moon"); moon && PM.isFirstToHall) {  // continues from the moon's place on the login screen
        // The place is read before the offset is applied, so the glide ends exactly where
        // `fitScreen` put the moon.
        const Vec2 here = moon->position();
        moon->setPosition(here + kMoonStartOffset);
        moon->run(Act::ease(Ease::sineInOut, Act::moveTo(kMoonGlideSeconds, here)));
    }
    // The delay is shared by all groups and grows only for visible buttons, so hidden ones leave
    // no pause. The third visible button starts after 0.05 seconds and is full size at 0.33.
    double delay = 0;
    auto pop = [&delay](Node* node) {
        if (!node || !node->visible()) return;
        // Each button ends at scale 1, whatever scale it had before. While it is smaller,
        // `Locks::lock` takes this as the sign that the hall has just opened.
        node->setScale(0);
        node->run(Act::sequence({Act::wait(delay), Act::ease(Ease::backOut, Act::scaleTo(kPopUpSeconds, 1))}));
        delay += kPopUpInterval;
    };
    for (const char* group : {"play", "modes", "Panel_right", "rightBottom/Image_bg"}) {
        for (const Ref<Node>& button : bg.node(group)->children()) pop(button);
    }
}
