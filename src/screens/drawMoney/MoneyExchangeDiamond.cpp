// Exchanges the tickets of a draw for diamonds or money, in fixed amounts. Also lists recent exchanges of other
// players.

#include <algorithm>

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/payment/Withdraw.h"
#include "src/parts/goods/Items.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/drawMoney/Texts.h"

namespace {
// Shows an exchange window in two variants, for money and for diamonds, from the data that its
// opener passes in. show() fills the header, the history and the amounts from data_, and runs
// again when newer data has been fetched. showGears() rebuilds gears_ and selects an amount,
// choose() stores its index in chosen_, and confirm() checks that amount before it acts. Diamonds
// are requested right here, while for money the same request goes on to MoneyWithdrawInput.
constexpr int kPlayGame = 1, kFollowed = 2;  // values of `taskType` and `followStatus`
// kEnoughPercent is slightly below 100 because the divisions in coveredPercent() can round down. A
// player who owns exactly enough would otherwise be refused now and then.
constexpr double kTicketScale = 0.62, kEnoughPercent = 99.9999, kListMargin = 5;
constexpr int64_t kMaxMinutesAgo = 5;  // shown for all earlier times
// Codes of taps in the analytics.
enum ClickCode { records = 1, notes, sent = 10000, done = 20000 };

// A fixed amount of diamonds or money for which tickets can be exchanged.
struct Gear {
    explicit Gear(const Json& row) : amount(row["amount"].number()), remain(row["remain"].integer()) {}
    double amount;
    int64_t remain;  // times left
};

class MoneyExchangeDiamond : public BaseGame {
public:
    // Only a type of 1 means money; other values give the diamond window. The activity's id is
    // kept as Json and goes back to the server as it came.
    explicit MoneyExchangeDiamond(const Json& para)
        : isMoney_(para["type"].integer() == 1),
          isMatchDraw_(para["taskType"].integer() == kPlayGame),
          activityId_(para["actId"]),
          data_(para["data"]) {}

    void onEnter() override {
        load(isMoney_ ? "drawMoney/moneyWithdraw.csb" : "drawMoney/moneyExchangeDiamond.csb");
        AM::nodeAction(node("bg"));
        track(GPD::TYPE_SHOW);
        node("btn_close")->onClick([this] {
            track(GPD::TYPE_CLOSE);
            close();
        });
        node("btn_notes")->onClick([this] {
            track(GPD::TYPE_CLICK, notes);
            const std::string text = isMatchDraw_ ? LG::drawMoney::withdrawDesc1 : LG::drawMoney::withdrawDesc2;
            DialogMg::showDialog(isMoney_ && !PD::serviceNotice.empty() ? text + "\n\n" + PD::serviceNotice : text,
                                 {.showType = DialogMg::notice, .title = LG::drawMoney::notice});
        });
        node("btn_record")->onClick([this] { openRecords(); });
        node("btn_confirm")->onClick([this] { confirm(); });
        // Gears, history and balance all come from data_, so one new reply refreshes the whole
        // window. The reply can come after the window has closed, hence ifValid.
        listen(TM::UPDATE_PLAYGAME_ATTENTION, [this] {
            AM::reqWithdrawGears(activityId_, ifValid(this, [this](const Json& data) {
                                     data_ = data;
                                     show();
                                 }));
        });
        // The first display uses the data from the opener and doesn't wait for a request.
        show();
    }

private:
    // The page depends on both flags. confirm() also passes it on as gpdIndex, so that taps in
    // MoneyWithdrawInput count for the same page.
    int page() const {
        if (isMoney_) return isMatchDraw_ ? 1619002 : 1620002;
        return isMatchDraw_ ? 1617003 : 1618003;
    }
    // A material of 0 stands for none and is sent as an empty text, so a real code must not be 0.
    void track(const std::string& action, int material = 0) const {
        Machine::trackPage(page(), action, material ? std::to_string(material) : "");
    }

    void show() {
        showHeader();
        showHistory();
        showGears();
    }

    void showHeader() {
        const int64_t ticket = data_["ticketId"].integer();
        if (auto icon = AM::getItemIcon(ticket))
            for (const char* place : {"ticket_1", "ticket_2"})
                AM::showItemIcon(node<Image>(place), *icon, kTicketScale);
        // The table may not know the ticket's id. The title then consists of the first word only.
        const Item* item = GD::items[ticket];
        setText("bg/title", LG::drawMoney::mine + (item ? AM::plainName(item->itemName) : ""));
        setText("owned", data_["owned"].text("0"));
        setText("ratio", data_["ratio"].text() + (isMoney_ ? LG::drawMoney::perYuan : LG::drawMoney::perDiamond));
        const std::string expected = data_["estimateIncome"].text();
        setText("total", LG::drawMoney::soFar + data_["accumulative"].text("0") +
                             (expected.empty() ? "" : "  " + (LG::drawMoney::expected + expected)));
        // The rate is a fraction, so 0.06 is shown as 6. It is rounded because 0.29 * 100 is
        // slightly less than 29 in floating point, and cutting it off would show 28.
        setVisible("fee", data_["commissionRate"].isSet());
        setText("fee",
                AM::formatText(LG::drawMoney::wxCommissionRate, {std::lround(data_["commissionRate"].number() * 100)}));
    }

    // The latest first.
    void showHistory() {
        std::vector<Json> rows;
        for (const Json& row : data_["history"]) rows.push_back(row);
        // A stable sort keeps the server's order for rows with the same time.
        std::ranges::stable_sort(rows, std::ranges::greater{}, [](const Json& row) { return row["time"].number(); });
        auto list = node<ListView>("history");
        list->clear();
        for (const Json& row : rows) {
            Ref<Node> entry = node("bg/row")->clone();
            entry->setName("recent_" + std::to_string(list->count() + 1));
            entry->setVisible(true);
            list->push(entry);
            const ByName parts(entry);
            AM::addHead(parts.node("head"), row["figureurl"].text(),
                        {.isClip = true, .clipSize = parts.node("head")->width()});
            parts.setText("nickname", row["nickname"].text());
            parts.setText("amount", isMoney_ ? AM::formatText(LG::drawMoney::withdrawOk, {row["amount"].number()})
                                             : row["amount"].text());
            parts.setVisible("followed", row["followStatus"].integer() == kFollowed);
            // Both times are in milliseconds, while ago() expects seconds.
            parts.setText("time", ago((double(PD::getServerTime()) - row["time"].number()) / 1000));
        }
    }
    // The hours and days must be checked first, because the minutes are only the rest. 7260
    // seconds are 2 hours and 1 minute, which would read as just now without the check; they give
    // 5 minutes. 200 seconds give 3 minutes, and anything below 2 minutes gives the text for just
    // now.
    static std::string ago(double seconds) {
        const AM::DayTime time = AM::formatTime(seconds);
        const int64_t minutes = time.days || time.hours ? kMaxMinutesAgo : std::min(time.minutes, kMaxMinutesAgo);
        return minutes > 1 ? std::to_string(minutes) + LG::minuteAgo : LG::drawMoney::shortTime;
    }

    // --- The amounts

    // How much of the amount the player's tickets cover.
    double coveredPercent(const Gear& gear) const {
        // The ratio is the number of tickets for one yuan or one diamond. With 250 tickets, a
        // ratio of 100 and an amount of 5, the tickets are worth 2.5, which is 50 percent. The
        // result exceeds 100 if the player owns more than needed.
        return data_["owned"].number() / data_["ratio"].number() / gear.amount * 100;
    }

    void showGears() {
        // Remembers the chosen amount itself, since its index can mean another gear after the
        // refresh. This must happen before gears_ is cleared. 0 stands for no earlier choice.
        const double previousAmount = chosen_ >= 0 ? gears_[size_t(chosen_)].amount : 0;
        gears_.clear();
        for (const Json& row : data_["gears"]) gears_.emplace_back(row);
        // From here on, a gear's position is its identity: it gives the node's name, the index in
        // chosen_ and, plus one, the selectIndex of the request.
        std::ranges::stable_sort(gears_, {}, &Gear::amount);
        auto list = node<ListView>("gears");
        list->clear();
        for (size_t i = 0; i < gears_.size(); ++i) {
            const Gear& gear = gears_[i];
            Ref<Node> entry = node("bg/gear")->clone();
            // choose() finds the entries by these names, which count from 1.
            entry->setName("gear_" + std::to_string(i + 1));
            entry->setVisible(true);
            list->push(entry);
            const ByName parts(entry);
            parts.setText("amount", Json(gear.amount).text() + (isMoney_ ? LG::drawMoney::yuan : ""));
            parts.setText("remain", LG::drawMoney::remain + std::to_string(gear.remain) + LG::ci);
            const double covered = coveredPercent(gear);
            parts.setVisible("progress", covered < kEnoughPercent);
            parts.node<Bar>("bar")->setPercent(covered);
            char percent[32];
            std::snprintf(percent, sizeof percent, "%.02f%%", covered);
            parts.setText("percent", percent);
            parts.node("bg")->onClick([this, i] { choose(int(i)); });
        }
        // Makes the list only as wide as its entries, up to the width in the layout. With entries
        // 200 wide and a layout width of 700, three entries need 605, while four need 805 and are
        // cut to 700.
        const double needed = double(gears_.size()) * node("bg/gear")->width() + kListMargin;
        // Read only once, because setSize below changes the width. A later refresh with more gears
        // would otherwise be held to the narrowed list.
        if (listWidth_ == 0) listWidth_ = list->width();
        list->setSize({std::min(listWidth_, needed), list->height()});
        // Keeps the player's choice across a refresh if that amount still has times left.
        // Otherwise the first gear with times left is taken, which is the smallest amount because
        // of the sorting.
        auto available = std::ranges::find_if(
            gears_, [previousAmount](const Gear& gear) { return gear.remain > 0 && gear.amount == previousAmount; });
        if (available == gears_.end())
            available = std::ranges::find_if(gears_, [](const Gear& gear) { return gear.remain > 0; });
        setVisible("available", available != gears_.end());
        setVisible("unavailable", available == gears_.end());
        choose(available == gears_.end() ? -1 : int(available - gears_.begin()));
    }

    // An index of -1 matches no entry and so removes the mark from all of them. A gear that can't
    // be exchanged may still be chosen by a tap; confirm() turns it down.
    void choose(int index) {
        chosen_ = index;
        for (size_t i = 0; i < gears_.size(); ++i)
            setVisible("gear_" + std::to_string(i + 1) + "/bg/chosen", int(i) == index);
    }

    // The order of the checks decides which tip the player sees: no choice, then no times left,
    // then too few tickets. The first check also protects the access to gears_ from an index of
    // -1.
    void confirm() {
        if (chosen_ < 0) return TipMg::showTip(LG::drawMoney::chooseOneGear);
        const Gear& gear = gears_[size_t(chosen_)];
        if (gear.remain <= 0) return TipMg::showTip(LG::drawMoney::noTimes);
        if (coveredPercent(gear) < kEnoughPercent) return TipMg::showTip(LG::drawMoney::ticketNotEnough[isMoney_]);
        // Counts from 1 and is added to the analytics codes. The second gear gives 10002 when the
        // request is sent and 20002 when it has succeeded.
        const int number = chosen_ + 1;
        const Json request{
            {"actId", activityId_}, {"amount", gear.amount}, {"selectIndex", number}, {"gpdIndex", GPD::ID(page())}};
        if (isMoney_) {
            // The tap isn't tracked here, since MoneyWithdrawInput does so when the player sends
            // the form.
            Panels::open("MoneyWithdrawInput", request, parent());
            return;
        }
        track(GPD::TYPE_CLICK, sent + number);
        AM::reqWithdraw(request, ifValid(this, [this, number](const Json&) { track(GPD::TYPE_CLICK, done + number); }),
                        node("btn_confirm"));
    }

    void openRecords() {
        Machine::requestMsg(
            "withdrawHistory", {{"actId", activityId_}}, ifValid(this, [this](const Reply& reply) {
                // Comes before the check of the reply, so failed requests are counted too.
                track(GPD::TYPE_CLICK, records);
                if (!reply.ok()) return TipMg::showTip(reply.message());
                Panels::open("RecordDetail",
                             {{"dataList", reply.data()["ticketRecords"]}, {"lastMoneyItemId", reply.data()["itemId"]}},
                             parent());
            }));
    }

    bool isMoney_, isMatchDraw_;
    Json activityId_, data_;
    std::vector<Gear> gears_;
    // An index into gears_, or -1 if no gear can be exchanged. It must be set anew whenever gears_
    // is rebuilt.
    int chosen_ = -1;
    double listWidth_ = 0;  // in the layout
};

Panels::Entry entry("MoneyExchangeDiamond", [](const Json& para) { return make<MoneyExchangeDiamond>(para); });
}  // namespace
