#include "src/screens/fight/GuidePanel.h"

#include "engine/input/Touch.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/UpDress.h"
#include "src/parts/popups/RetryDialog.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/fight/Texts.h"
#include "src/screens/hall/HallPanel.h"

namespace {
constexpr Color kCover{46, 56, 98}, kDark{26, 26, 26, 217};
constexpr int kSkipChosen = 1;
constexpr int kBlackHoleRewardPage = 1650010;  // in analytics
constexpr double kNewSkinScale = 1.35;
constexpr double kFirstHintDelay = 1, kTipSeconds = 2, kHuntSeconds = 5, kEndDelay = 1, kTapGapSeconds = 0.5,
                 kLookAroundSeconds = 1.6;

// The nodes and the text of each step, in the order of GuidePanel::Step.
struct Hint {
    int page;  // for analytics
    const char* panel;
    const char* tip;              // shown after the step's task
    const char *handNode, *hand;  // the node for an animated hand, and its animation
};
constexpr Hint kHints[] = {
    {1200601, "Panel_1"},
    {1200602, "Panel_2", LG::newGuideTip1, "Node_left", "spine/fight/newPlayerGuide/xsys_shouzhi_left"},
    {1200603, "Panel_3", LG::newGuideTip2, "Node_right", "spine/fight/newPlayerGuide/xsys_shouzhi_right"},
    {1200604, "Panel_4", LG::newGuideTip3},
    {1200605, "Panel_5", LG::newGuideTip4},
    {1200606, "Panel_6"},
};

// Commands to the guide in the arena.
constexpr const char *kNext = "", *kPause = "-1", *kResume = "-2", *kSkipToEnd = "5";
void sendToArena(const char* command) { native().call(NativeCommand::guideNextStep, command); }

// --- The text on the last screen of a guide

struct Segment {
    std::string text;
    double size = 22;
    Color color{102, 103, 131};
};

void addLines(CheckedPtr<Node> parent, const std::vector<std::vector<Segment>>& lines) {
    constexpr double kFirstLine = -20, kLineHeight = 60;
    constexpr int kOrder = 20;
    Vec2 pen{0, kFirstLine};
    for (const auto& line : lines) {
        for (const Segment& segment : line) {
            auto label = make<Text>(segment.text, segment.size, segment.color);
            label->setAnchor({0, 0});
            label->setPosition(pen);
            label->setOrder(kOrder);
            parent->addChild(label);
            pen.x += label->width();
        }
        pen = {0, pen.y - kLineHeight};
    }
}

std::vector<std::vector<Segment>> farewellText() {
    constexpr Color kHighlight{255, 90, 73};
    constexpr double kLarge = 30;
    const auto& texts = LG::wujinGuideTips;
    return {{{texts[0], kLarge}, {AM::fmtStrByte(PD::user.nick), kLarge, kHighlight}, {"：", kLarge}},
            {{texts[1]}},
            {{texts[2]}, {texts[3], 22, kHighlight}, {texts[4]}}};
}

// Called when the player arrives in the hall after the guide. At first, he can look at the hall for a moment. Then
// popups show what the new skin adds to his dress value. The hall opens its own windows after them.
void arriveInHall() {
    auto allowPopups = [] {
        if (HallPanel* hall = HallPanel::current()) hall->pops.canDoPopLogic = true;
        AM::showNextPop();
        if (PD::endlessSettle_AD.close_wallpaper == 0)
            Machine::requestMsg("checkWallpaper", {}, {}, {.withAnimi = false});
    };
    const Json dressInfo = std::exchange(PD::user.dressInfo, Json::object());
    const auto showDressInfo = UpDressMg::storeAndShowLater(dressInfo, allowPopups);
    HallPanel* hall = HallPanel::current();
    if (hall) hall->pops.canDoPopLogic = false;
    if (!hall || dressInfo["add_dress"].number() <= 0) return showDressInfo();
    auto* cover = Panels::layer()->add<BaseGame>();  // blocks all touches and the back key
    cover->setTouchEnabled(true);
    cover->after(kLookAroundSeconds, [cover, showDressInfo] {
        cover->remove();
        showDressInfo();
    });
}

// Whether the reward for the black-hole guide has been shown.
bool guideRewarded = false;
PD::ResetAtLogin resetState([] { guideRewarded = false; });

// Handles the server's reply to the report that the black-hole guide is over. Sends the guide's screen the reason of a
// failure, or an empty text after a success and an absent value when the player has seen the reward.
//
// After a failure, the player can try again or leave. The first report is also repeated until the server answers, so
// there may be two successes.
void onDevourGuideEnded(const Reply& reply, int oldState) {
    auto notifyScreen = [](const Json& message) { Events::dispatch(TM::UPDATE_HD_GUIDE_STATE, message); };
    auto setLock = [](int state) {
        PD::setFuncState(PD::funcEnums::DEVOUR, state, {.notify = PD::funcLockNotifyEnums::DonotNotify});
    };
    if (!reply.ok()) {
        setLock(oldState);
        return notifyScreen(reply.message());
    }
    setLock(PD::funcLockStateEnums::End);
    const int64_t newSkin = PD::user.guideReward_hd[0]["id"].integer();
    for (const Json& grant : reply.data()["prop"])
        if (grant["id"].integer() == newSkin && !grant["changeId"].integer()) PD::recordFirstSkin(newSkin);
    if (guideRewarded) return;  // both reports have succeeded
    guideRewarded = true;
    notifyScreen("");  // closes the question whether to try again
    AM::showCommonAward(reply.data(),
                        {.allEndCallback = [notifyScreen] { notifyScreen({}); }, .alreadyShownSkin = newSkin});
}
}  // namespace

void GuidePanelBase::showEnd(int64_t skin, std::function<void()> onClaim) {
    auto cover = node<Panel>("touch");
    cover->setVisible(true);
    cover->setFill(kDark);
    setVisible("Panel_6", true);
    AM::nodeAction(node("Panel_6"));
    AM::playSound("sound/chuxian.mp3");
    if (skin > 0) {
        showSnakeAt(node("Node_skin"), skin, kNewSkinScale);
        if (const Item* item = GD::items[skin])
            setText("Text_name", AM::removePattern(item->itemName, LG::skinSplitStr));
    }
    addLines(node("Node_text"), farewellText());
    onTap("Button_get", [this, onClaim = std::move(onClaim)] {
        node("Button_get")->setEnabled(false);
        onClaim();
    });
}

// --- The guide in the first match

void GuidePanel::onEnter() {
    load("fight/guide/guidePanel.csb");
    for (const char* topNode : {"Image_commonTipBg", "hints"}) AM::setPos(node(topNode), {0, 1});
    AM::setPos(node("Button_jumpOver"), {-1, 1});
    AM::setPos(node("Node_left"), {-1, -1});
    onTap(
        "Button_jumpOver", [this] { askToSkip(); }, kTapGapSeconds);
    setCurStep(intro);
}

void GuidePanel::setCurStep(int step, const Json& report) {
    if (step < intro || step > theEnd || step_ == theEnd) return;
    step_ = step;
    cancel(std::exchange(hintTimer_, 0));
    if (report["over"].flag()) return praise();
    for (const Hint& hint : kHints) setVisible(hint.panel, false);
    for (const char* hand : {"Node_left", "Node_right"}) node(hand)->removeChildren();
    setVisible("Image_commonTipBg", false);
    if (step == intro) showIntro();
    else if (step == theEnd) finish();
    else showHint(report);
}

void GuidePanel::showIntro() {
    auto cover = node<Panel>("touch");
    cover->setFill(kCover);
    setVisible("Panel_1", true);
    AM::fitBg(node("pond"));
    setVisible("Button_jumpOver", false);
    Machine::trackPage(kHints[intro].page, GPD::TYPE_SHOW);
    cover->onClick([this] {
        if (step_ != intro) return;
        Machine::trackPage(kHints[intro].page, GPD::TYPE_CLICK);
        sendToArena(kNext);
    });
}

void GuidePanel::showHint(const Json& report) {
    setVisible("touch", false);
    Machine::trackPage(kHints[step_].page, GPD::TYPE_SHOW);
    auto show = [this, report] {
        setVisible("Button_jumpOver", true);
        setVisible(kHints[step_].panel, true);
        showHand(report);
    };
    if (step_ == direction) hintTimer_ = after(kFirstHintDelay, show);
    else show();
    if (step_ == kill) hintTimer_ = after(kHuntSeconds, [this] { praise(); });
}

void GuidePanel::showHand(const Json& report) {
    const Hint& hint = kHints[step_];
    if (!hint.hand) return;
    const bool byMouse = Input::mousePoint().has_value();  // a mouse needs neither the stick nor the button
    const ByName hintPanel(node(hint.panel));
    hintPanel.setVisible("by_mouse", byMouse);
    hintPanel.setVisible("by_touch", !byMouse);
    if (byMouse) return;
    auto handParent = node(hint.handNode);
    const Size gap = Stage::marginBeyondDesign();
    if (step_ == boost) handParent->setPosition({report["x"].number() - gap.width, report["y"].number() - gap.height});
    AM::addSpine(handParent, hint.hand, {.pos = Vec2{}});
}

// Shows the step's tip, and then asks the arena for the next step. Called when the task is done, or when the hint has
// been shown for long enough. The arena ends the step `kill` by itself.
void GuidePanel::praise() {
    const Hint& hint = kHints[step_];
    if (!hint.tip) return;
    if (hint.handNode) node(hint.handNode)->removeChildren();
    setVisible("Button_jumpOver", true);
    setVisible(hint.panel, false);
    setVisible("Image_commonTipBg", true);
    setText("Text_tip", hint.tip);
    if (step_ != kill) hintTimer_ = after(kTipSeconds, [] { sendToArena(kNext); });
}

void GuidePanel::finish() {
    setVisible("Button_jumpOver", false);
    hintTimer_ = after(kEndDelay, [this] {
        Machine::trackPage(kHints[theEnd].page, GPD::TYPE_SHOW);
        showEnd(PD::user.guideSkin, [] {
            Machine::trackPage(kHints[theEnd].page, GPD::TYPE_CLICK);
            MainScene::switchLater(MainScene::hall, 0, arriveInHall);
        });
    });
}

void GuidePanel::askToSkip() {
    Ref<BaseGame> question = Panels::create("GuideJumpOverPanel", {{"step", step_}});
    sendToArena(kPause);
    question->whenDecided([](const Json& decision) {
        sendToArena(kResume);
        if (decision.integer() == kSkipChosen) sendToArena(kSkipToEnd);
    });
    addChild(question);
}

// --- The end of the guide in the first black-hole match

void GuidePanel_HD::onEnter() {
    load("fight/guide/guidePanel_hd.csb");
    listen(TM::UPDATE_HD_GUIDE_STATE, [this](const Event& message) {
        if (question_) question_->close();
        if (!message.hasValue()) return leave();
        const std::string reason = message.value.text();
        if (!reason.empty())
            question_ = Weak<BaseGame>(showRetryDialog(reason, ifValid(this, [this] { claimReward(); })));
    });
    showEnd(PD::user.guideReward_hd[0]["id"].integer(), [this] { claimReward(); });
}

void GuidePanel_HD::claimReward() {
    using namespace PD;
    Machine::trackPage(kBlackHoleRewardPage, GPD::TYPE_SHOW, "999");
    const int oldState = getFuncState(funcEnums::DEVOUR);
    if (oldState == funcLockStateEnums::End) return leave();  // has got the reward already
    setFuncState(funcEnums::DEVOUR, funcLockStateEnums::End,
                 {.onReply = [oldState](const Reply& reply) { onDevourGuideEnded(reply, oldState); }});
}

void GuidePanel_HD::leave() {
    MainScene::switchLater(MainScene::hall, 0, [] { Hall::openDevourPanel(); });
}
