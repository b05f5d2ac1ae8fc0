#pragma once
// The results of the matches played on the device: first perhaps an advert, then the screen, the settlement with the
// server, and one claim of more reward by advert. Each mode is a row of names and its own screen.

#include "src/parts/windows/BaseGame.h"

class Reply;
struct SettleAd;
namespace PD {
struct NoviceParam;
}

struct ResultsRow {
    const char *dayKey, *countKey, *intervalKey;  // in storage; the count is the account's, the others the device's
    const SettleAd& ad;
    const PD::NoviceParam& novice;
    std::string fullAd, feedAd, doubleAd;  // placements
    const char *settleLink, *claimLink;
    int page;                                   // of analytics dots
    std::optional<int64_t>* lastSeeAdFreeTime;  // free revives end with the match; null: the mode has none
    const char* recordTipKey;
    int recordButton, recordActivity;  // of dots; 0: none
    bool reportsPlayAgain = true;      // the hall learns that the player goes on from here
    bool wallpaper = true;             // may be asked for where no advert is shown
    bool toastsAtOnce = false;         // why an advert failed, in the toast's usual place
    bool preloadsFirst = false;        // the claim's advert, before the one that is shown
};

class ResultsPanel : public BaseGame {
public:
    ResultsPanel(const ResultsRow& row, const Json& finish);
    void onEnter() override;  // the advert, if one is due
    void onExit() override;

protected:
    virtual void build() = 0;                            // the screen, once
    virtual Json settlementParams() const = 0;           // what the server is told
    virtual bool isSettledBy(const Reply& reply) const;  // or is the server asked again?
    virtual bool hasSettlement() const { return true; }  // else there is no settlement
    virtual void reportOnQuit();                         // the program ends
    virtual Json claimParams() const { return {{"type", 1}}; }
    // What an answer grants is credited first, once, even when the screen has gone; then it is shown.
    virtual void creditSettlement(const Reply& reply) = 0;
    virtual void onSettled(const Reply& reply) = 0;
    virtual void onSettleFailed() {}  // no answer came: the player has been told, and may go on
    virtual void creditClaim(const Reply& reply) = 0;
    virtual void onClaimed(const Reply& reply) = 0;
    virtual bool claimsWithoutAd() const { return false; }
    virtual bool canShowAd() const { return true; }  // before the results

    // What analytics hears.
    enum ClaimKind { doubled = 1, lucky };
    enum class Moment : uint8_t { shown, closed, again, claimTapped, adWatched };
    virtual void track(Moment moment, ClaimKind kind = doubled) const;

    // For `build`:
    void wireExits();  // btn_close, btn_again...
    void wireRecording();
    void wireMoreFun();
    void requestFeedAd(Vec2 corner = {632, 584});  // its upper left one, in the phone's way of counting
    void settle();
    void checkRecordingTip();
    // No claim where adverts are off, or where the settlement has none; but for its lucky prize.
    void setHideADUI(const Json& data);
    // There are two again buttons: a small one beside the claim, and a large one without it.
    void showLargeAgainButton();
    void setHideFeedAd(bool hide);  // counted
    void clickDouble(ClaimKind kind);
    bool canClaim() const { return settled_ && !claimed_ && !claiming_; }

    // So that the server knows which match it is about.
    Json withMatchId(Json params) const { return params.set("match", match_); }

    const ResultsRow& row_;
    const Json finish_;
    const std::string match_;

private:
    static constexpr int kAttempts = 2;  // each takes as long as the phone waits
    void requestFullAd();
    void open();
    void settleAgain();
    void settleInBackground();
    void applySettlement(const Reply& reply);
    void showExits(bool failed);
    void toast(const std::string& words) const;
    void leave(bool again);
    void requestClaim(int times = kAttempts);

    bool readyToOpen_ = false, built_ = false, wallpaper_ = false;
    bool settled_ = false, claimed_ = false, claiming_ = false;
    bool adSeen_ = false;        // the advert, for a claim that nobody has answered yet
    Json report_;                // the settlement, as it is told each time
    bool inBackground_ = false;  // ... now without the player
    int retries_ = 0, feedHideCount_ = 0;
};
