// The booth where tickets become diamonds or money, in steps of fixed sizes. Beside them, who has just done so.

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
constexpr int kPlayGame = 1, kFollowed = 2;
constexpr double kTicket = 0.62, kCovered = 99.9999, kBeside = 5;
constexpr int64_t kOldest = 5;  // minutes: older ones all read so
enum ClickCode { records = 1, notes, sent = 10000, done = 20000 };

struct Gear {
    explicit Gear(const Json& row) : amount(row["amount"].number()), remain(row["remain"].integer()) {}
    double amount;
    int64_t remain;
};

class MoneyExchangeDiamond : public BaseGame {
public:
    explicit MoneyExchangeDiamond(const Json& para)
        : cash_(para["type"].integer() == 1),
          plays_(para["taskType"].integer() == kPlayGame),
          activity_(para["actId"]),
          data_(para["data"]) {}

    void onEnter() override {
        load(cash_ ? "drawMoney/moneyWithdraw.csb" : "drawMoney/moneyExchangeDiamond.csb");
        AM::nodeAction(node("bg"));
        track(GPD::TYPE_SHOW);
        node("btn_close")->onClick([this] {
            track(GPD::TYPE_CLOSE);
            close();
        });
        node("btn_notes")->onClick([this] {
            track(GPD::TYPE_CLICK, notes);
            const std::string text = plays_ ? LG::drawMoney::withdrawDesc1 : LG::drawMoney::withdrawDesc2;
            DialogMg::showDialog(cash_ && !PD::serviceNotice.empty() ? text + "\n\n" + PD::serviceNotice : text,
                                 {.showType = DialogMg::notice, .title = LG::drawMoney::notice});
        });
        node("btn_record")->onClick([this] { openRecords(); });
        node("btn_confirm")->onClick([this] { confirm(); });
        listen(TM::UPDATE_PLAYGAME_ATTENTION, [this] {
            AM::reqWithdrawGears(activity_, ifValid(this, [this](const Json& data) {
                                     data_ = data;
                                     show();
                                 }));
        });
        show();
    }

private:
    int page() const { return cash_ ? (plays_ ? 1619002 : 1620002) : (plays_ ? 1617003 : 1618003); }
    void track(const std::string& what, int material = 0) const {
        Machine::trackPage(page(), what, material ? std::to_string(material) : "");
    }

    void show() {
        showHeader();
        showHistory();
        showGears();
    }

    void showHeader() {
        const int64_t ticket = data_["ticketId"].integer();
        if (auto icon = AM::getItemIcon(ticket))
            for (const char* place : {"ticket_1", "ticket_2"}) AM::showItemIcon(node<Image>(place), *icon, kTicket);
        const Item* item = GD::items[ticket];
        setText("bg/title", LG::drawMoney::mine + (item ? AM::plainName(item->itemName) : ""));
        setText("owned", data_["owned"].text("0"));
        setText("ratio", data_["ratio"].text() + (cash_ ? LG::drawMoney::perYuan : LG::drawMoney::perDiamond));
        const std::string expected = data_["estimateIncome"].text();
        setText("total", LG::drawMoney::soFar + data_["accumulative"].text("0") +
                             (expected.empty() ? "" : "  " + (LG::drawMoney::expected + expected)));
        setVisible("fee", data_["commissionRate"].isSet());
        setText("fee",
                AM::formatText(LG::drawMoney::wxCommissionRate, {std::lround(data_["commissionRate"].number() * 100)}));
    }

    // The newest on top.
    void showHistory() {
        std::vector<Json> rows;
        for (const Json& row : data_["history"]) rows.push_back(row);
        std::ranges::stable_sort(rows, std::ranges::greater{}, [](const Json& row) { return row["time"].number(); });
        auto list = node<ListView>("history");
        list->clear();
        for (const Json& row : rows) {
            Ref<Node> look = node("bg/row")->clone();
            look->setName("recent_" + std::to_string(list->count() + 1));
            look->setVisible(true);
            list->push(look);
            const ByName in(look);
            AM::addHead(in.node("head"), row["figureurl"].text(),
                        {.isClip = true, .clipSize = in.node("head")->width()});
            in.setText("nickname", row["nickname"].text());
            in.setText("amount", cash_ ? AM::formatText(LG::drawMoney::withdrawOk, {row["amount"].number()})
                                       : row["amount"].text());
            in.setVisible("followed", row["followStatus"].integer() == kFollowed);
            in.setText("time", ago((double(PD::getServerTime()) - row["time"].number()) / 1000));
        }
    }
    static std::string ago(double seconds) {
        const AM::DayTime time = AM::formatTime(seconds);
        const int64_t minutes = time.days || time.hours ? kOldest : std::min(time.minutes, kOldest);
        return minutes > 1 ? std::to_string(minutes) + LG::minuteAgo : LG::drawMoney::shortTime;
    }

    // --- The steps

    // In percent. Short of tickets: less than all of it.
    double coveredPercent(const Gear& gear) const {
        return data_["owned"].number() / data_["ratio"].number() / gear.amount * 100;
    }

    void showGears() {
        const double before = chosen_ >= 0 ? gears_[size_t(chosen_)].amount : 0;
        gears_.clear();
        for (const Json& row : data_["gears"]) gears_.emplace_back(row);
        std::ranges::stable_sort(gears_, {}, &Gear::amount);
        auto list = node<ListView>("gears");
        list->clear();
        for (size_t i = 0; i < gears_.size(); ++i) {
            const Gear& gear = gears_[i];
            Ref<Node> look = node("bg/gear")->clone();
            look->setName("gear_" + std::to_string(i + 1));
            look->setVisible(true);
            list->push(look);
            const ByName in(look);
            in.setText("amount", Json(gear.amount).text() + (cash_ ? LG::drawMoney::yuan : ""));
            in.setText("remain", LG::drawMoney::remain + std::to_string(gear.remain) + LG::ci);
            const double value = coveredPercent(gear);
            in.setVisible("progress", value < kCovered);
            in.node<Bar>("bar")->setPercent(value);
            char percent[32];
            std::snprintf(percent, sizeof percent, "%.02f%%", value);
            in.setText("percent", percent);
            in.node("bg")->onClick([this, i] { choose(int(i)); });
        }
        const double needed = double(gears_.size()) * node("bg/gear")->width() + kBeside;
        if (wide_ == 0) wide_ = list->width();
        list->setSize({std::min(wide_, needed), list->height()});
        auto free = std::ranges::find_if(
            gears_, [before](const Gear& gear) { return gear.remain > 0 && gear.amount == before; });
        if (free == gears_.end()) free = std::ranges::find_if(gears_, [](const Gear& gear) { return gear.remain > 0; });
        setVisible("available", free != gears_.end());
        setVisible("unavailable", free == gears_.end());
        choose(free == gears_.end() ? -1 : int(free - gears_.begin()));
    }

    void choose(int index) {
        chosen_ = index;
        for (size_t i = 0; i < gears_.size(); ++i)
            setVisible("gear_" + std::to_string(i + 1) + "/bg/chosen", int(i) == index);
    }

    void confirm() {
        if (chosen_ < 0) return TipMg::showTip(LG::drawMoney::chooseOneGear);
        const Gear& gear = gears_[size_t(chosen_)];
        if (gear.remain <= 0) return TipMg::showTip(LG::drawMoney::noTimes);
        if (coveredPercent(gear) < kCovered) return TipMg::showTip(LG::drawMoney::ticketNotEnough[cash_]);
        const int place = chosen_ + 1;
        const Json request{
            {"actId", activity_}, {"amount", gear.amount}, {"selectIndex", place}, {"gpdIndex", GPD::ID(page())}};
        if (cash_) {
            Panels::open("MoneyWithdrawInput", request, parent());
            return;
        }
        track(GPD::TYPE_CLICK, sent + place);
        AM::reqWithdraw(request, ifValid(this, [this, place](const Json&) { track(GPD::TYPE_CLICK, done + place); }),
                        node("btn_confirm"));
    }

    void openRecords() {
        Machine::requestMsg(
            "withdrawHistory", {{"actId", activity_}}, ifValid(this, [this](const Reply& reply) {
                track(GPD::TYPE_CLICK, records);
                if (!reply.ok()) return TipMg::showTip(reply.message());
                Panels::open("RecordDetail",
                             {{"dataList", reply.data()["ticketRecords"]}, {"lastMoneyItemId", reply.data()["itemId"]}},
                             parent());
            }));
    }

    bool cash_, plays_;
    Json activity_, data_;
    std::vector<Gear> gears_;
    int chosen_ = -1;
    double wide_ = 0;  // of the row of steps, at most
};

Panels::Entry entry("MoneyExchangeDiamond", [](const Json& para) { return make<MoneyExchangeDiamond>(para); });
}  // namespace
