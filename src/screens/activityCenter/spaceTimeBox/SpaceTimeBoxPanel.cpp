// The space-time boxes in the cellar of the clock tower. They open for red keys, blue keys or both. Red keys are sold
// for money, blue ones for diamonds.

#include <algorithm>

#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/activityCenter/ActPage.h"
#include "src/screens/activityCenter/ClockTower.h"
#include "src/screens/activityCenter/common/BoxPopups.h"
#include "src/screens/activityCenter/Texts.h"

namespace {
// The total amount that must be reached for the keys and boxes. A player with `niSkin` above 0
// qualifies without it, see request().
constexpr int64_t kQualifyingAmount = 598;
// The codes count up from the first one, so contents is 1607002 and opened 1607009. A new code
// belongs at the end, or the ones after it change their meaning in the analytics.
enum PageCode { page = 1607001, contents, unqualified, redShort, blueShort, confirm, blueKeys, redKeys, opened };

void track(int page, const std::string& type, const std::string& material = {}) {
    Machine::trackPage(page, type, material);
}
// For callbacks that run later: the page and the type are stored in the function, and nothing is
// tracked until it is called.
std::function<void()> makeTracker(int page, const std::string& type) {
    return [page, type] { track(page, type); };
}

std::string nameOf(const Item& item) {
    // If the suffix isn't found, find() returns npos and substr() keeps the whole name. Otherwise
    // the suffix and whatever follows it are cut off.
    return AM::plainName(item.itemName.substr(0, item.itemName.find("(霓裳宝箱)")));
}

struct Box {
    // A missing status becomes -1, for which fill() shows neither the button to open the box nor
    // the mark that it was opened.
    explicit Box(const Json& from)
        : id(from["id"]), item(from["packageId"].integer()), status(int(from["status"].integer(-1))) {
        // `param` lists the price as "key-count;key-count", with the id of a key before each dash.
        // A colour that isn't listed keeps the price 0.
        for (const std::string& entry : AM::splitStr(from["param"].text(), ";")) {
            const auto cost = AM::splitStr(entry, "-");
            if (cost.size() < 2) continue;
            // Every id other than that of the red key counts as blue. The count is assigned, not
            // added, so the last entry for a colour wins.
            int64_t& keys = Json(cost[0]).integer() == TM::ID_RED_KEY ? red : blue;
            keys = Json(cost[1]).integer();
        }
    }
    Json id;
    int64_t item;
    int status;                 // 0: can be opened, 1: was opened
    int64_t red = 0, blue = 0;  // the price in keys
};

// Asks whether to buy the missing keys, or whether to open a box.
struct KeyQuestion : BaseGame {
    struct Para {
        // Decides what `red` and `blue` mean: the number of missing keys if true, the full price
        // of the box if false. A colour with 0 isn't shown.
        bool missing;
        int64_t red, blue;
        std::string name;  // of the box
        // The same code is used for showing, confirming and closing; the type of the event tells
        // them apart.
        int analyticsPage;
        std::function<void()> onConfirmed;
    } para;
    explicit KeyQuestion(Para initialPara) : para(std::move(initialPara)) { setName("spaceTimeBoxTips"); }
    void onEnter() override {
        load("actCenter/spaceTimeBox/spaceTimeBoxTips.csb");
        AM::nodeAction(node("bg"));
        track(para.analyticsPage, GPD::TYPE_SHOW);
        setText("question", para.missing ? "还差这些钥匙，去买吗？" : "用钥匙兑换" + para.name + "？");
        setVisible("red", para.red > 0);
        setVisible("blue", para.blue > 0);
        setText("red/num", "x" + std::to_string(para.red));
        setText("blue/num", "x" + std::to_string(para.blue));
        setText("btn_sure/Text", LG::actCenter::buy);
        onTap("btn_sure", [this] {
            track(para.analyticsPage, GPD::TYPE_CLICK);
            closeAfter(para.onConfirmed);
        });
        onTap("btn_close", [this] {
            track(para.analyticsPage, GPD::TYPE_CLOSE);
            close();
        });
    }
};

// request() loads the key counts, the prices and the boxes, and fill() draws each box from them. A
// tap on a box leads through tryExchange() and a KeyQuestion either to buying keys or to
// exchange(). After an exchange or a payment the page loads everything again instead of working
// out the new counts itself.
class SpaceTimeBoxPanel : public ActPage {
public:
    explicit SpaceTimeBoxPanel(const Json& para) : ActPage(para, BackKey::asksToExit) {}
    void onEnter() override {
        load("actCenter/spaceTimeBox.csb");
        AM::fitBg(node("xbg"));
        AM::setPos(node("corner"), {1, 1});
        for (const char* button : {"corner/red", "corner/red/btn_add"}) onTap(button, [this] { buyRedKey(); });
        for (const char* button : {"corner/blue", "corner/blue/btn_add"}) onTap(button, [this] { buyBlueKey(); });
        // The list must be built before request() is called, because the reply puts the boxes into
        // it.
        boxes_.build({.host = extendToBottom("listItem"),
                      .layout = "actCenter/spaceTimeBox/box.csb",
                      .columns = 3,
                      .fillsWideScreen = true,
                      .endPadding = 10,
                      .muted = true},
                     [this](ListCell& cell, const Box& box) { fill(cell, box); });
        listen(TM::UPDATE_BLUE_KEY, [this](const Event& event) {
            if (!event.value.integer()) return request();  // the number is unknown
            // The event carries the number of added keys, not the new total. The boxes are redrawn
            // too, since their buttons depend on the count.
            blueKeys_ += event.value.integer();
            showKeys();
            boxes_.refresh();
        });
        request();
    }
    void onExit() override {
        track(page, GPD::TYPE_CLOSE);
        ClockTower::unloadPictures();
    }
    // Also true if the server sent no boxes at all, not only before the first reply.
    bool isBlank() override { return boxes_.records().empty(); }
    void reload() override { request(); }

private:
    void request() {
        auto onReply = [this](const Reply& reply) {
            if (!checkReply(reply)) return;
            const Json& data = reply.data();
            // The counts must be set before boxes_.show() below, because fill() compares them with
            // the prices.
            redKeys_ = data["redKeys"].integer();
            blueKeys_ = data["blueKeys"].integer();
            bluePrice_ = data["exchangeBlueKeys"].text("0");
            // Either condition is enough: the amount of 598 reached, or `niSkin` above 0.
            qualified_ = data["totalAmount"].number() >= kQualifyingAmount || data["niSkin"].integer() > 0;
            redKeyOffer_ = data["shop"][0];
            setText("time", LG::actCenter::time + data["startTime"].text() + "-" + data["endTime"].text());
            setText("about", data["textarea"].text());
            showKeys();
            std::vector<Box> boxes;
            for (const Json& row : data["reward"]) boxes.emplace_back(row);
            boxes_.show(std::move(boxes));
        };
        Machine::requestMsg("space_time_box", {}, ifValid(this, onReply),
                            {.withAnimi = isBlank(), .forceCallBack = true});
    }
    void showKeys() {
        setText("corner/red/count", std::to_string(redKeys_));
        setText("corner/blue/count", std::to_string(blueKeys_));
        // An open exchange pop-up shows the blue keys as well, so it is kept up to date from here.
        if (exchangePopup_) exchangePopup_->setOwnedCount(blueKeys_);
    }

    // Also runs again for boxes already shown, after the counts have changed. Therefore each part
    // is set for both cases and not only switched on.
    void fill(ListCell& cell, const Box& box) {
        const auto icon = AM::getItemIcon(box.item);
        cell.setVisible("icon", icon.has_value());
        if (icon) AM::showItemIcon(cell.node<Image>("icon"), *icon);
        cell.setText("Text_name", icon ? nameOf(*icon->item) : "");
        cell.setVisible("red", box.red > 0);
        cell.setVisible("blue", box.blue > 0);
        cell.setText("red/num", std::to_string(box.red));
        cell.setText("blue/num", std::to_string(box.blue));
        cell.setVisible("Button_buy", box.status == 0);
        // This changes only the look of the button. It can be tapped with too few keys as well,
        // and tryExchange() then offers the missing ones.
        const bool enough = redKeys_ >= box.red && blueKeys_ >= box.blue;
        const std::string key = enough ? "kit/button-green" : "kit/button-cream";
        cell.node<Button>("Button_buy")->setPictures(key, key + "-down");
        cell.setVisible("Button_buy/ready", enough);
        cell.setVisible("Button_buy/short", !enough);
        cell.setVisible("Button_received", box.status == 1);
        // The box is captured by value, because the next reply replaces the records of the list.
        cell.onTap("touch", [this, box] { showContents(box); });
        cell.onTap("Button_buy", [this, box] { tryExchange(box); });
    }

    void showContents(const Box& box) {
        const Item* item = GD::items[box.item];
        std::vector<RewardRow> rows;
        // An unknown item leaves the rows empty, and the pop-up opens without contents.
        if (item)
            for (const AM::ItemCount& content : contentsOf(*item))
                rows.push_back(Json::list({TM::COMMON_TYPE, content.id, content.num}));
        popups()->add<BoxItemPanel>(BoxItemPanel::Para{std::move(rows),
                                                       ifValid(this,
                                                               [this, box] {
                                                                   tryExchange(box);
                                                                   track(contents, GPD::TYPE_CLICK);
                                                               }),
                                                       makeTracker(contents, GPD::TYPE_CLOSE)});
    }

    // More than a test: on failure it tracks the refusal and opens a dialog, so it should be
    // called only in answer to a tap. Before the first reply it fails for everyone.
    bool checkQualified() const {
        if (qualified_) return true;
        track(unqualified, GPD::TYPE_SHOW);
        DialogMg::showDialog(LG::actCenter::notQualified);
        return false;
    }

    // If keys of both colours are missing, first offers the red ones. The player then has to tap again.
    void tryExchange(const Box& box) {
        if (!checkQualified()) return;
        // Example: a box costs 3 red and 2 blue keys, and the player has 1 and 0. The first tap
        // offers 2 red keys. Once he has them, the next tap offers 2 blue ones, and the one after
        // that asks whether to open the box.
        if (redKeys_ < box.red)
            return openQuestion({true, box.red - redKeys_, 0, "", redShort, ifValid(this, [this] { buyRedKey(); })});
        if (blueKeys_ < box.blue)
            return openQuestion(
                {true, 0, box.blue - blueKeys_, "", blueShort, ifValid(this, [this] { buyBlueKey(); })});
        const Item* item = GD::items[box.item];
        // Here the question shows the full price and the name of the box, and nothing is spent
        // until it is confirmed.
        openQuestion({false, box.red, box.blue, item ? item->itemName : "", confirm,
                      ifValid(this, [this, box] { exchange(box); })});
    }
    void openQuestion(KeyQuestion::Para para) { popups()->add<KeyQuestion>(std::move(para)); }

    void exchange(const Box& box) {
        track(page, GPD::TYPE_CLICK, box.id.text());
        // Only the id of the box is sent. The keys aren't subtracted here; the new counts come
        // with the reload.
        AM::claimAward(
            nullptr, "space_time_box_receive_reward", {{"id", box.id}},
            {.onGranted = [item = box.item](const Json&) { track(opened, GPD::TYPE_SHOW, std::to_string(item)); },
             .reload = [this] { request(); },
             .alsoDisabled = node("listItem")});
    }

    void buyRedKey() {
        // The offer is empty before the first reply, and stays so if the server sells no red keys.
        if (!redKeyOffer_["id"].isSet()) return TipMg::showTip(LG::willCome);
        popups()->add<PayPanel>(KeyOffer{.item = TM::ID_RED_KEY,
                                         .owned = redKeys_,
                                         .price = redKeyOffer_["price"].text(),
                                         .onShown = makeTracker(redKeys, GPD::TYPE_SHOW),
                                         .onClosed = makeTracker(redKeys, GPD::TYPE_CLOSE)},
                                ifValid(this, [this] {
                                    track(redKeys, GPD::TYPE_CLICK);
                                    payForKeys();
                                }));
    }
    void payForKeys() {
        // Checked only now, so a player who doesn't qualify can still look at the offer. For blue
        // keys the check comes before the pop-up opens.
        if (!checkQualified()) return;
        PMG::buy(this, Purchase::of(redKeyOffer_),
                 [offer = redKeyOffer_](SpaceTimeBoxPanel* screen) {
                     AM::showCommonAward(offer, {.hidden = !screen});
                     if (screen) screen->request();
                 },
                 {.onUncertain = [this] { request(); }});
    }

    void buyBlueKey() {
        // This has to come before checkQualified(), which would turn everyone away while nothing
        // is loaded. The tap only starts the loading, so the player has to tap again.
        if (isBlank()) return request();  // the price isn't loaded yet
        if (!checkQualified()) return;
        // Kept so that showKeys() can update the count in the pop-up when UPDATE_BLUE_KEY arrives
        // while it is open.
        exchangePopup_ =
            popups()->add<CurrencyExchangePanel>(KeyOffer{.item = TM::ID_BLUE_KEY,
                                                          .owned = blueKeys_,
                                                          .price = bluePrice_,
                                                          .onShown = makeTracker(blueKeys, GPD::TYPE_SHOW),
                                                          .onClosed = makeTracker(blueKeys, GPD::TYPE_CLOSE)});
    }

    int64_t redKeys_ = 0, blueKeys_ = 0;
    std::string bluePrice_ = "0";
    bool qualified_ = false;
    Json redKeyOffer_;
    ListOf<Box> boxes_;
    Weak<CurrencyExchangePanel> exchangePopup_;  // while it is open
};

Panels::Entry entry("SpaceTimeBoxPanel", [](const Json& para) { return make<SpaceTimeBoxPanel>(para); });
}  // namespace
