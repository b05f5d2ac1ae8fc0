// Stamina for the classic mode: free at a certain hour of the day, or for diamonds.

#include "engine/widgets/Widgets.h"
#include "src/base/texts/Text.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"
#include "src/screens/four/FourShared.h"
#include "src/screens/four/Texts.h"

namespace {
// Offers free and bought stamina, and redraws itself from FourPlayer::powerDes. Both buttons end
// in requestPower, which sends the request, lets the caller's function update powerDes, and then
// sets the new stamina. That sends UPDATE_POWER, which this window listens to, so a change made
// elsewhere through setPower shows up here too. A failed request loads the chapter again instead
// of changing the data by hand.
constexpr int kPage = 1604001;
// For the analytics.
enum ClickCode { claimDone = 10000, buyTapped, buyDone };

class FourPowerPanel : public BaseGame {
public:
    void onEnter() override {
        load("four/power/FourPower.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        node("btn_free")->onClick([this] { claim(); });
        node("btn_buy")->onClick([this] { buy(); });
        listen(TM::UPDATE_POWER, [this] { updateUI(); });
        // The new chapter ends in setPower, so the window is redrawn by the listener above.
        onOutdated([] { FourPlayer::requestChapter(FourPlayer::chapterInfo.id); });
        updateUI();
    }

private:
    // The free part has three states. A portion that can be claimed shows the active button, one
    // that is not claimable yet shows its time and no button, and if none is left the button
    // appears disabled.
    void updateUI() {
        const FourPlayer::PowerInfo& info = FourPlayer::powerDes;
        const bool hasFree = info.nextFree.has_value(), claimable = hasFree && info.nextFree->claimable;
        if (hasFree) {
            setText("free/power", std::to_string(info.nextFree->power) + LG::four::power);
            // The server names an hour of the game day, which is turned into local time. Minutes
            // below 10 get a leading zero, so 5 becomes 05.
            const LocalTime at = PD::atGameHour(info.nextFree->hour);
            setText("free/time", AM::formatText(LG::four::powerAt,
                                                {at.hour, (at.minute < 10 ? "0" : "") + std::to_string(at.minute)}));
        }
        setVisible("free/time", hasFree && !claimable);
        showButton("btn_free", claimable);
        setVisible("btn_free", claimable || !hasFree);

        // With 3 purchases allowed and 1 made, 2 are left. The text stops at 0 even if more were
        // made than allowed, and the button is active only above 0.
        const int left = info.times - info.buyTimes;
        setText("buy/left", LG::four::buysLeft[0] + std::to_string(std::max(0, left)) + LG::four::buysLeft[1]);
        setText("buy/power", std::to_string(info.buyPower) + LG::four::power);
        setText("btn_buy/have/price", std::to_string(info.price));
        showButton("btn_buy", left > 0);
    }
    // Switches the look and the touch together, so a button that looks disabled cannot be tapped.
    void showButton(const std::string& button, bool enabled) {
        setVisible(button + "/have", enabled);
        setVisible(button + "/no", !enabled);
        node(button)->setTouchEnabled(enabled);
        node<Button>(button)->setBright(enabled);
    }

    void claim() {
        requestPower("btn_free", "classic_free_power", {}, LG::four::powerClaimed, [](const Json& data) {
            Four::trackClick(kPage, claimDone);
            // The claimed portion is removed first; the reply brings the next one only if there is
            // another. Without the reset, the old portion would still look claimable.
            FourPlayer::powerDes.nextFree.reset();
            if (data["nextFree"].has("power")) FourPlayer::powerDes.nextFree.emplace(data["nextFree"]);
        });
    }

    void buy() {
        // Kept by value because the reply overwrites info.price with the price of the next
        // purchase, while this one is needed if the reply does not say what was spent.
        const int64_t price = FourPlayer::powerDes.price;
        // Too few diamonds lead to the shop, and no request is sent. Exactly enough is sufficient.
        if (double(price) > PD::user.diamond) {
            Panels::open("ShopPanel", {}, this);
            return;
        }
        Four::trackClick(kPage, buyTapped);
        requestPower("btn_buy", "classic_buy_power", price, LG::four::powerBought, [price](const Json& data) {
            Four::trackClick(kPage, buyDone);
            PD::setDiamond(-data["spend"].number(double(price)), true);
            FourPlayer::PowerInfo& info = FourPlayer::powerDes;
            info.buyPower = data["next"]["power"].integer();
            info.price = data["next"]["price"].integer();
            info.buyTimes = int(data["next"]["buyTimes"].integer());
        });
    }

    // The reply updates the player's data even if this window has closed.
    void requestPower(const char* button, const char* link, const Json& price, const char* successText,
                      std::function<void(const Json&)> onGranted) {
        // The price goes along with the request; for the free portion it is empty.
        Machine::claim(node(button), link, {{"chapter", FourPlayer::chapter}, {"price", price}},
                       {.apply =
                            [onGranted](const Reply& reply) {
                                // The window was outdated, or no reply came: load the current data.
                                if (!reply.ok()) return FourPlayer::requestChapter(FourPlayer::chapterInfo.id);
                                // Must run before setPower: the event redraws the window, which
                                // would otherwise show the old portion, price and count.
                                onGranted(reply.data());
                                FourPlayer::setPower(reply.data()["power"].integer());
                            },
                        .show =
                            [this, successText](const Reply& reply) {
                                updateUI();
                                TipMg::showTip(reply.ok() ? successText : reply.message());
                            },
                        .alsoDisabled = node("bg")});
    }
};
Panels::Entry entry("FourPowerPanel", [](const Json&) { return make<FourPowerPanel>(); });
}  // namespace
