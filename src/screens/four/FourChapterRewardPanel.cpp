// Shows the reward for passing all ten stages of a chapter. It can be claimed once.

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/features/rewards/Award.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/four/FourShared.h"
#include "src/screens/four/Texts.h"

namespace {
// For the analytics. `kChapter` times the chapter's number is added to a code.
constexpr int kPage = 1604001, kTapped = 20001, kClaimed = 20002, kChapter = 1000;
constexpr size_t kBadges = 10;
constexpr int kPaleOpacity = 110;
using Reward = FourPlayer::ChapterReward;

class FourChapterRewardPanel : public BaseGame {
public:
    void onEnter() override {
        // The same placement that claim() passes on if the reward needs a video.
        AM::preloadAd(TM::AD_VIDZJJL);
        load("four/reward/FourReward.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        const auto& stages = FourPlayer::chapterInfo.stages;
        for (size_t i = 0; i < kBadges; ++i) {  // only passed stages have a coloured badge
            // The size is checked first, so a chapter with fewer loaded stages shows the remaining
            // badges as not passed.
            const bool passed = i < stages.size() && stages[i].firstPass;
            auto badge = node("step_" + std::to_string(i + 1));
            badge->setGrey(!passed);
            badge->setOpacity(passed ? 255 : kPaleOpacity);
        }
        Four::showRewards(this, reward_.reward);
        // An unmet reward shows `ahead` in place of the button. A claimable one shows the button
        // with `red`, and with `ad` if it needs a video. A claimed one keeps the button with
        // another text.
        setVisible("btn_qd", reward_.status != Reward::unmet);
        setVisible("ahead", reward_.status == Reward::unmet);
        setVisible("btn_qd/red", reward_.status == Reward::claimable);
        setVisible("btn_qd/ad", reward_.status == Reward::claimable && reward_.video);
        if (reward_.status == Reward::claimed) setText("btn_qd/msg", LG::four::claimed);
        // The button has two uses: it claims a claimable reward, and otherwise just closes the
        // panel.
        node("btn_qd")->onClick([this] {
            if (reward_.status == Reward::claimable) return claim();
            AM::playSound(TM::CLICK_BUT);
            close();
        });
    }

private:
    void claim() {
        // For chapter 3, the tap is reported as 23001 and the granted reward as 23002.
        Four::trackClick(kPage, kTapped + kChapter * chapter_);
        // Captures the chapter's number instead of the panel, so it doesn't need the panel to be
        // open. The id is compared because `chapterInfo` may hold another chapter by the time the
        // answer arrives.
        auto onGranted = [chapter = chapter_](const Json&) {
            if (FourPlayer::chapterInfo.id == chapter) FourPlayer::chapterInfo.reward.status = Reward::claimed;
            Four::trackClick(kPage, kClaimed + kChapter * chapter);
        };
        auto onPopupClosed = [this] {
            close();
            Events::dispatch(TM::UPDATE_CHAPTERREWARD);
        };
        AM::claimAward(node("btn_qd"), "classic_chapter_reward", {{"chapter", chapter_}},
                       {.onGranted = onGranted,
                        .onPopupClosed = onPopupClosed,
                        .adPlacement = reward_.video ? TM::AD_VIDZJJL : ""});
    }

    // A copy, so the status set in onGranted doesn't change what this panel works with.
    const Reward reward_ = FourPlayer::chapterInfo.reward;
    // the chapter shown; loading `FourPlayer::chapter` may have failed
    const int chapter_ = FourPlayer::chapterInfo.id;
};
// The argument is ignored. The panel reads `chapterInfo` while it is being made, so that must be
// filled before.
Panels::Entry entry("FourChapterRewardPanel", [](const Json&) { return make<FourChapterRewardPanel>(); });
}  // namespace
