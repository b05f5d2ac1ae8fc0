// The revive offer of the black hole mode. A free revival keeps a part of the weight, and one for revive cards keeps
// more. Diamonds pay for missing cards. The player must choose one of the two, so the offer has no time limit.

#include "engine/base/Clock.h"
#include "engine/scene/Action.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/State.h"
#include "src/player/User.h"
#include "src/screens/fight/Texts.h"
#include "src/screens/fight/UseDiamondNotice.h"

namespace GD {
// the share of the weight that a revival keeps, in hundredths of a percent, for each range of weights
Table<PlainRow> hd_modelChange("hd_modelChange");
}  // namespace GD

namespace {
constexpr int kPage = 1650004;
constexpr int kAttempts = 2;  // how often a payment is sent if no reply comes before the timeout
constexpr double kFadeSeconds = 1, kContentFadeSeconds = 0.5, kHundredths = 100;
const std::string kModel = "black_hole";

struct Cost {
    explicit Cost(const Json& data)
        : price(data["cardCost"].integer()),
          owned(data["cardNum"].integer()),
          used(data.at("conf.card.resurrectionNum").integer()),
          maxTimes(data.at("conf.card.max").integer()) {
        for (const Json& entry : data["limitCardNum"]) expiringCards += entry["num"].integer();
        owned += expiringCards;
        diamonds = std::max<int64_t>(0, price - owned) * data.at("conf.card.diamond").integer();
    }
    // `price` and `owned` are numbers of revive cards. `used` and `maxTimes` are numbers of paid revivals in this
    // match, and a `maxTimes` of -1 means any number.
    int64_t price, owned, used, maxTimes;
    int64_t expiringCards = 0;  // the part of `owned` that expires
    int64_t diamonds = 0;       // price of the missing cards
};

// A way to revive: its number for the arena, and its code for analytics. The code is reported at the tap, and the next
// higher one after the revival.
struct PaymentWay {
    int fuhuoType, clickCode;
};
constexpr PaymentWay kFree{6, 100}, kCards{2, 200}, kBoth{5, 210}, kDiamonds{1, 220};

// Loads the price of the next revival. It is stored even if this offer has closed, because the next offer shows it.
void loadCost(std::function<void()> loaded = {}) {
    Machine::requestMsg("devour_resurrection_popup", {{"model", kModel}, {"roomId", PD::user.roomId}},
                        [loaded = std::move(loaded)](const Reply& reply) {
                            if (!reply.ok()) return TipMg::showTip(reply.message());
                            PD::setDevourRevive(reply.data());
                            if (loaded) loaded();
                        });
}

class FuhuoPanel11 : public BaseGame {
public:
    explicit FuhuoPanel11(const Json& offer) : offer_(offer), cost_(PD::devour_resurrection_data) {
        PM.inAdState = false;
    }

    void onEnter() override {
        PM.forceNoShowNet = false;
        load("finish/revive11/revivePanel11.csb");
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        showDeath();
        showKeptWeight();
        showCost();
        if (PD::devour_resurrection_data.empty()) reloadCost();
        showExpiringCards();
        every(1, [this](double) { showExpiringCards(); });
        onTap("btn_free", [this] { revive(false); });
        onTap("btn_pay", [this] {
            if (busy_) return;
            notice_ = AM::showUseDiamondNotice(double(cost_.diamonds), ifValid(this, [this] { revive(true); }));
        });
        auto background = node("basebg");
        background->setOpacity(0);
        background->run(Act::sequence({Act::fadeIn(kFadeSeconds), Act::call([this] { showContent(); })}));
    }

    void onExit() override {
        PM.forceNoShowNet = MainScene::status == MainScene::fight;
        if (::isValid(notice_)) notice_->remove();
    }

private:
    // While the offer fades in, neither taps nor keys reach its buttons. The mouse button and the space bar boost in the
    // match, and such a press would revive the player before the offer can be read.
    void showContent() {
        auto content = node("content");
        content->setVisible(true);
        content->setOpacity(0);
        content->setEnabled(false);
        content->run(Act::sequence(
            {Act::fadeIn(kContentFadeSeconds), Act::call([content = content.get()] { content->setEnabled(true); })}));
    }

    void showDeath() {
        const bool own = offer_["isOwn"].flag();
        setVisible("own", own);
        setVisible("killed", !own);
        setText("text_own", LG::fuhuoData::weight + offer_["lenName"].text());
        setText("text_killer", offer_["killName"].text());
        setText("text_rank", offer_["rank"].text());
        setText("text_weight", offer_["lenName"].text());
    }

    void reloadCost() {
        loadCost(ifValid(this, [this] {
            cost_ = Cost(PD::devour_resurrection_data);
            showCost();
        }));
    }

    void showCost() {
        setVisible("card", cost_.owned > 0);
        setText("text_card", std::to_string(cost_.owned < cost_.price ? cost_.owned : cost_.price));
        setVisible("diamond", cost_.diamonds > 0);
        setText("text_diamond", std::to_string(cost_.diamonds));
        setText("text_owned", std::to_string(cost_.owned));
        setText("text_purse", PD::user.diamond_str);
        setText("text_used", cost_.maxTimes < 0 ? "" : AM::formatText("(%s/%s)", {cost_.used, cost_.maxTimes}));
    }

    void showKeptWeight() {
        const double weight = offer_["len"].number();
        const PlainRow* kept = nullptr;
        for (const PlainRow& row : GD::hd_modelChange.rows()) {
            if (weight >= row["qualityFloor"].number() && weight <= row["qualityUpper"].number()) kept = &row;
        }
        if (!kept) return;
        auto showPercent = [&](const char* name, const char* field) {
            setText(name,
                    AM::formatText(LG::fuhuoData::keeps, {Json((*kept)[field].number() / kHundredths).text() + "%"}));
        };
        showPercent("text_free", "rebirthQualityPercent");
        showPercent("text_pay", "rebirthCardQualityPercent");
    }

    void showExpiringCards() {
        const std::string text = BD::GetReviveCardInfo().text;
        setVisible("text_limited", !text.empty());
        setText("text_limited", text);
    }

    // --- Revive. `busy_` allows one request at a time, even while no loading overlay blocks the taps.

    PaymentWay paymentWay(bool paid) const {
        if (!paid) return kFree;
        if (cost_.diamonds <= 0) return kCards;
        return cost_.owned > 0 ? kBoth : kDiamonds;
    }

    void revive(bool paid) {
        if (busy_ || !AM::getButtonState()) return;
        busy_ = true;
        const PaymentWay way = paymentWay(paid);
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(way.clickCode));
        requestRevive(way, paid, kAttempts);
    }

    // If no reply comes, the server may still have charged the player. So the request is repeated with the same number,
    // which the server executes only once.
    void requestRevive(PaymentWay way, bool paid, int attempts) {
        auto onReply = [panel = Ref<FuhuoPanel11>(this), way, paid, attempts,
                        expiringCards = cost_.expiringCards](const Reply& reply) {
            if (reply.ok()) applyPayment(reply.data(), expiringCards);
            if (!panel->isValid()) return;
            if (reply.unanswered() && attempts > 1) return panel->requestRevive(way, paid, attempts - 1);
            panel->handleReply(reply, way, paid);
        };
        Machine::requestMsg(
            "devour_resurrection",
            {{"model", kModel}, {"roomId", PD::user.roomId}, {"type", int(paid)}, {"number", openedAt_}}, onReply,
            {.changesAccount = true, .shownValues = {{"cards", cost_.price}, {"diamonds", cost_.diamonds}}});
    }

    static void applyPayment(const Json& data, int64_t expiringCards) {
        PD::setDiamond(-data["diamond"].number(), true);
        BD::deductReviveCards(data["costPropNum"].number(), expiringCards);
    }

    void handleReply(const Reply& reply, PaymentWay way, bool paid) {
        busy_ = false;
        if (!reply.ok()) {
            if (paid) reloadCost();  // the price may have changed
            return TipMg::showTip(reply.message());
        }
        native().call(NativeCommand::updateEndlessFuhuoAdd,
                      Json{{"fuhuoAttr", Json::object()}, {"fuhuoType", way.fuhuoType}}.dump());
        SocketClient::sendData(
            {.key = Messages::BattleResurrection, .value = {{"type", paid ? 2 : 1}}, .noLoad = true});
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(way.clickCode + 1));
        loadCost();
        Machine::trackPage(kPage, GPD::TYPE_CLOSE);
        close();
    }

    const Json offer_;
    Cost cost_;
    const int64_t openedAt_ = Clock::seconds();  // also the number of the payment
    bool busy_ = false;
    Weak<Node> notice_;  // the question whether to spend diamonds
};

Panels::Entry entry("FuhuoPanel11", [](const Json& offer) { return make<FuhuoPanel11>(offer); });
}  // namespace
