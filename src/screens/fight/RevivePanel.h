#pragma once
// The base class of the revive offers in solo matches. Until a countdown ends, the player can revive by an ad, diamonds
// or revive cards, or give up. Each mode has its own `ReviveRow` and its own way to pay.

#include "src/features/modes/Revive.h"
#include "src/parts/windows/BaseGame.h"

class FightPanel;
class Reply;

struct ReviveRow {
    PD::ReviveCost& cost;
    const std::string& ad;  // the ad's placement
    const char* payLink;
    int page;                                   // number of the screen in analytics
    bool freeAtFirst;                           // no ad is needed in the first `PD::user.noAdTime` seconds of a match
    const double& seeAdFreeTime;                // seconds after an ad in which revivals need no other ad
    std::optional<int64_t>& lastSeeAdFreeTime;  // when the player last watched an ad
    const char* layout = "finish/revive2/revivePanel2.csb";
    int countdownSteps = 10;                    // length of the countdown
    const char* countdownClip = "animation0";   // animation that is played for each step of the countdown
    int task = 1;                               // number of the task for which the server counts an ad
    std::optional<double> refusalToastX = 325;  // x position of the toast after a refused payment; none: the usual one
};

class RevivePanel : public BaseGame {
public:
    RevivePanel(const ReviveRow& row, const Json& offer);
    void onEnter() override;
    void onExit() override;

protected:
    enum ReviveType { byAd, byDiamonds, byCards, byVipAd };  // values of `fuhuoType` in messages to the arena

    virtual Json paymentParams() = 0;  // parameters of `payLink`
    // Subtracts what the server has charged from the cards or diamonds that the game shows. Called once for each
    // payment, even if the panel has closed.
    virtual ReviveType applyPayment(const Json& data) = 0;
    virtual bool canPayByCard(int totalCards) const { return totalCards > 0; }
    virtual bool ensurePrice() { return true; }  // returns whether the price in diamonds is known; if not, requests it
    virtual void showTip();
    void showDistance(double reached, double best);  // shows how much is missing to the record `best`
    void showTipLine(const std::string& text, const Json& number = {});
    // The number of this revival in the match. The server executes a payment with the same number only once.
    virtual int64_t number() const { return number_; }

    enum ClickCode {
        cardTapped,
        freeTapped = 101,
        payTapped = 102,
        revivedByAd = 1011,
        revivedAsVip = 1012,
        skipped = 999
    };
    virtual void trackClick(ClickCode click) const;  // some modes don't report every click

    // Removes used revive cards from the bag. Cards that expire are used first, and the server itself updates their
    // number in the bag.
    void spendCards(double count);
    // For modes in which the server chooses between cards and diamonds.
    ReviveType applyChosenPayment(const Json& data);

    const ReviveRow& row_;
    const Json offer_;

private:
    int costOf(const char* field) const { return int(row_.cost.data[field].integer()); }
    int vipExtra() const;
    int adRevives() const;
    int revivesUsed() const { return costOf("times") + vipExtra() - reviveCount_; }
    int getMaxAdTimes() const;
    bool canPay() const;
    bool isInFreeWindow() const;
    bool isFreeNow() const;
    bool areFreeRevivesUsed() const;

    void fadeIn();
    void showBonus();
    void updateFreeFuhuoBtnShow();
    void centreButton(const char* name);
    void refresh();
    void count();

    void onFreeTapped();
    void onPayTapped();
    void onCardTapped();
    void onSkipTapped();
    void refusePayment();
    void offerVip();

    bool beginRevive();
    void watchAd();
    void reviveByAd(ReviveType type);
    void pay();
    void requestPayment(int attempts);
    void handlePaymentReply(const Reply& reply, ReviveType type);
    void revive(ReviveType type);
    void giveUp();
    void end(const std::string& event);

    int reviveCount_;   // revivals left in this match
    const int number_;  // of this revival in the match
    FightPanel* fight_;
    Weak<Node> notice_;  // the question whether to spend diamonds
    int countsLeft_;     // of the countdown
    // `free_`: the next revival needs no ad, and the buttons for payment are hidden.
    bool countdownStopped_ = false, free_ = false;
    bool busy_ = false, paying_ = false;    // `busy_`: an ad or a payment is running
    Json paymentRequest_;                   // parameters of the last payment
    bool paymentUnanswered_ = false;        // the last payment got no reply, so the next attempt repeats it
    std::optional<int64_t> expiringCards_;  // cards that expire, counted before the first payment
    std::array<double, 3> bonus_{};         // of this revival, see PD::ReviveCost
};
