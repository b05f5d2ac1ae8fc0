#pragma once
// The offer to come back to life in a match that is played on the device: ten counts to do so by advert, diamonds or
// cards, or to let go. Each mode is a row of data and its way to pay.

#include "src/features/modes/Revive.h"
#include "src/parts/windows/BaseGame.h"

class FightPanel;
class Reply;

struct ReviveRow {
    PD::ReviveCost& cost;
    const std::string& ad;  // placement
    const char* payLink;
    int page;                     // of analytics dots
    bool freeAtFirst;             // who dies soon after the start comes back without an advert
    const double& seeAdFreeTime;  // and whoever has seen one, for so many seconds
    std::optional<int64_t>& lastSeeAdFreeTime;
    const char* layout = "finish/revive2/revivePanel2.csb";
    int countdownSteps = 10;                    // to decide
    const char* countdownClip = "animation0";   // of the counts: a clip of the countdown
    int task = 1;                               // what an advert counts for
    std::optional<double> refusalToastX = 325;  // where a refused payment is told; none: in the toasts' usual place
};

class RevivePanel : public BaseGame {
public:
    RevivePanel(const ReviveRow& row, const Json& offer);
    void onEnter() override;
    void onExit() override;

protected:
    enum ReviveType { byAd, byDiamonds, byCards, byVipAd };  // as the arena knows them

    virtual Json paymentParams() = 0;  // what the server is told
    // What the server took is booked once, also when the panel has gone.
    virtual ReviveType applyPayment(const Json& data) = 0;
    virtual bool canPayByCard(int held) const { return held > 0; }
    virtual bool ensurePrice() { return true; }  // in diamonds; else it is asked for, and nothing is paid yet
    virtual void showTip();
    void showDistance(double reached, double best);  // to the best so far
    void showTipLine(const std::string& words, const Json& number = {});
    // Of this revival in the match: a payment that is asked for again is the same one.
    virtual int64_t number() const { return number_; }

    enum ClickCode {
        cardTapped,
        freeTapped = 101,
        payTapped = 102,
        revivedByAd = 1011,
        revivedAsVip = 1012,
        skipped = 999
    };
    virtual void trackClick(ClickCode what) const;  // analytics; not every mode tells each of them

    // Those that run out go before the others, and the bag tells of them by itself.
    void spendCards(double count);
    ReviveType applyChosenPayment(const Json& data);  // where the server decides whether cards or diamonds pay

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
    void requestPayment(int times);
    void handlePaymentReply(const Reply& reply, ReviveType type);
    void revive(ReviveType type);
    void giveUp();
    void end(const std::string& event);

    int reviveCount_;   // that the arena still grants
    const int number_;  // of this revival in the match
    FightPanel* fight_;
    Weak<Node> notice_;  // asks whether diamonds may go
    int left_;           // counts
    bool countdownStopped_ = false, free_ = false;
    bool busy_ = false, paying_ = false;    // a way back has begun; it is being paid for
    Json paymentRequest_;                   // the payment
    bool paymentUnanswered_ = false;        // ... that nobody has answered: the next try is the same
    std::optional<int64_t> expiringCards_;  // cards that run out and were there when it was first asked for
    std::array<double, 3> bonus_{};
};
