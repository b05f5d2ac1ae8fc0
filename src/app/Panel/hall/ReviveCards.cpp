/*
 * Fetches the revive card offers and derives from them the hall button, its red dot and a
 * countdown. When a wait runs out, or UPDATE_REVIVE_CARD arrives, the offers are fetched anew
 * instead of being corrected here.
 */
#include "src/app/Panel/hall/ReviveCards.h"

#include "src/app/Panel/HallPanel.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/Switches.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/TagMg.h"

namespace {
constexpr int kForAdvert = 1;
constexpr double kAsksAgain = 3;
constexpr int64_t kUnlimited = -1;

bool claimsLeft(const Json& offer) {
    // A limit of 3 with exchangeNum 2 leaves one claim, with 3 none; -1 never runs out.
    const int64_t limit = offer["limit"].integer();
    return limit == kUnlimited || limit > offer["exchangeNum"].integer();
}
}  // namespace

void ReviveCards::initReviveCard() {
    AM::addSpine(hall_.button("btn_reviveCard").node("eff"), "spine/revive/icon_zhulidali", {.pos = Vec2{}});
    getReviveConf();
    Events::listen(&hall_, TM::UPDATE_REVIVE_CARD, [this](const Event&) { getReviveConf(); });
}

void ReviveCards::getReviveConf(bool again) {
    auto answered = [this, again](const Reply& reply) {
        if (reply.ok()) return show(reply.data());
        // Retries show no tip and no waiting animation. Only a request without an answer is
        // repeated; a refusal ends here.
        if (!again) TipMg::showTip(reply.message());
        if (reply.unanswered()) hall_.after(kAsksAgain, [this] { getReviveConf(true); });
    };
    Machine::requestMsg("getConf", {}, alive(&hall_, answered), {.withAnimi = !again});
}

void ReviveCards::show(const Json& offers) {
    bool open = false, free = false;
    std::vector<int64_t> cooling;
    for (const Json& offer : offers) {
        if (offer["isOpen"].text() != "1") continue;
        open = true;
        // Such an offer still keeps the button visible, but adds neither a dot nor a wait.
        if (!offer["exchangeTime"].given() || !claimsLeft(offer)) continue;
        const int64_t left = offer["exchangeTime"].integer();
        if (left > 0) cooling.push_back(left);
        else if (offer["type"].integer() == kForAdvert) free = true;
    }
    hall_.showDot("btn_reviveCard", free);
    if (!cooling.empty()) reviveDownTime(std::move(cooling));
    hall_.bg.setVisible("btn_reviveCard", open && PD::isReviveCard);
    hall_.sortBtns();
}

void ReviveCards::reviveDownTime(std::vector<int64_t> left) {
    // One countdown at a time: the new answer replaces the old one.
    hall_.cancel(timer_);
    timer_ = hall_.every(1, [this, left = std::move(left)](double) mutable {
        for (int64_t& seconds : left) {
            // With 5 and 90 seconds left, the fifth tick asks again, and the answer brings a new
            // list.
            if (--seconds > 0) continue;
            hall_.cancel(std::exchange(timer_, 0));
            return getReviveConf();
        }
    });
}
