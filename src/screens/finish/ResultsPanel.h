#pragma once
// The base class of the results screens of solo matches. It first shows an ad if one is due. Then it opens the screen
// and reports the match to the server, which replies with the reward. Once, the player can watch an ad for a larger
// reward. Each mode has its own `ResultsRow` and its own screen.

#include "src/parts/windows/BaseGame.h"

class Reply;
struct SettleAd;
namespace PD {
struct NoviceParam;
}

struct ResultsRow {
    // storage keys; the count belongs to the account, the other two to the device
    const char *dayKey, *countKey, *intervalKey;
    const SettleAd& ad;
    const PD::NoviceParam& novice;
    std::string fullAd, feedAd, doubleAd;  // ad placements: before the results, beside them, and for the claim
    const char *settleLink, *claimLink;
    int page;  // number of the screen in analytics
    // cleared by the results, because revivals need an ad again; null: the mode has no time without ads
    std::optional<int64_t>* lastSeeAdFreeTime;
    const char* recordTipKey;
    int recordButton, recordActivity;  // numbers in analytics; 0: not reported
    bool reportsPlayAgain = true;      // sets `PD::fightAgain` if the player plays again
    bool wallpaper = true;             // offers a live wallpaper if there was no ad
    bool toastsAtOnce = false;         // after a failed ad, the toast appears at once, and in the usual position
    bool preloadsFirst = false;        // preloads the ad for the claim before the ad that is shown first
};

class ResultsPanel : public BaseGame {
public:
    ResultsPanel(const ResultsRow& row, const Json& finish);
    void onEnter() override;  // requests the ad before the results, if one is due
    void onExit() override;

protected:
    virtual void build() = 0;                            // loads the screen; called once
    virtual Json settlementParams() const = 0;           // parameters of `settleLink`
    virtual bool isSettledBy(const Reply& reply) const;  // if false, the match is reported again
    virtual bool hasSettlement() const { return true; }  // false if the server doesn't settle this match
    virtual void reportOnQuit();                         // called when the game closes
    virtual Json claimParams() const { return {{"type", 1}}; }
    // `creditSettlement` and `creditClaim` add the reward to what the player owns. Each is called once, even if the
    // screen has closed. `onSettled` and `onClaimed` then show the reward if the screen is still open.
    virtual void creditSettlement(const Reply& reply) = 0;
    virtual void onSettled(const Reply& reply) = 0;
    virtual void onSettleFailed() {}  // no reply came for some time, or the report has failed
    virtual void creditClaim(const Reply& reply) = 0;
    virtual void onClaimed(const Reply& reply) = 0;
    virtual bool claimsWithoutAd() const { return false; }
    virtual bool canShowAd() const { return true; }  // before the results

    // For analytics.
    enum ClaimKind { doubled = 1, lucky };
    enum class Moment : uint8_t { shown, closed, again, claimTapped, adWatched };
    virtual void track(Moment moment, ClaimKind kind = doubled) const;

    // For `build`:
    void wireExits();  // btn_close, btn_again ...
    void wireRecording();
    void wireMoreFun();
    void requestFeedAd(Vec2 corner = {632, 584});  // `corner`: the upper left corner of the ad
    void settle();
    void checkRecordingTip();
    // Hides the claim buttons if ads are off or the settlement offers no claim. In the second case, a lucky prize can
    // still be claimed.
    void setHideADUI(const Json& data);
    // There are two again buttons: a small one beside the claim, and a large one without it.
    void showLargeAgainButton();
    void setHideFeedAd(bool hide);  // every true needs a false: several windows can hide the ad
    void clickDouble(ClaimKind kind);
    bool canClaim() const { return settled_ && !claimed_ && !claiming_; }

    // Adds the name of the match, by which the server knows it.
    Json withMatchId(Json params) const { return params.set("match", match_); }

    const ResultsRow& row_;
    const Json finish_;
    const std::string match_;

private:
    static constexpr int kAttempts = 2;  // how often a claim is sent if no reply comes before the timeout
    void requestFullAd();
    void open();
    void settleAgain();
    void settleInBackground();
    void applySettlement(const Reply& reply);
    void showExits(bool failed);
    void toast(const std::string& text) const;
    void leave(bool again);
    void onAdEnded(const Reply& reply, ClaimKind kind);
    void requestClaim(int attempts = kAttempts);

    bool readyToOpen_ = false, built_ = false, wallpaper_ = false;
    bool settled_ = false, claimed_ = false, claiming_ = false;
    bool adSeen_ = false;        // the player has watched the ad, but the claim got no reply
    Json report_;                // parameters of `settleLink`, the same each time
    std::string storedResult_;   // its number on the device, see AM::storeResult
    bool inBackground_ = false;  // settleInBackground() was called
    int retries_ = 0, feedHideCount_ = 0;
};
