// Shows the player's dress value: the level, and how much skins, effects and pendants contribute. Its buttons lead to
// places to get more of them.

#include "engine/draw/Pictures.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Fashion.h"
#include "src/player/User.h"
#include "src/screens/fashion/Fashion.h"
#include "src/screens/fashion/Texts.h"

namespace {
// Asks the server for the dress data, draws it, and passes the same reply on as an event so that
// an open award screen follows along. The control path is request(), then show(), then
// UPDATE_FASHION_MAIN; UPDATE_REQ_FASHION starts it again, for instance after a claim. data_ holds
// the last good reply and is what the award screen is opened with. The buttons for more skins and
// effects go through a small popup whose callbacks lead back into this page, while the one for
// pendants goes straight to the skin house. The Fashion helpers at the end serve both screens.
constexpr int kPage = 1200902, kSkinWaysPage = 1200903, kEffectWaysPage = 1200904, kRulesPage = 1200905;
// The numbers go to analytics as text, from 1 for rewards to 5 for morePendants. A new button
// belongs at the end, because inserting it earlier would shift the codes after it.
enum ClickCode { rewards = 1, moreSkins, moreEffects, rules, morePendants };
// How the player wants to raise the dress value. The skin house gets it as this page's decision.
enum Raise { byPendants = 1, byEffects };
enum Tab { effects = 2, pendants = 4 };  // in the skin house
constexpr double kSnakeScale = 2.4;

// Picks one of the pictures tip1 to tip5 by counting the limits that the percentage exceeds. A
// limit itself still belongs to the lower step: 10 gives 1, 11 gives 2, 45 gives 3 and 95 gives 5.
int tipNumber(int64_t percent) {
    int number = 1;
    for (int limit : {10, 30, 60, 90}) number += percent > limit;
    return number;
}

class FashionPanel : public BaseGame {
public:
    explicit FashionPanel(const Json& para) : fromSkinHouse_(para["type"].integer() > 0) {}
    void onEnter() override {
        load("fashion/csd/fashionPanel.csb");
        AM::fitBg(node("room"));
        AM::setPos(node("corner"), {1, 1});
        AM::showSnake({.parent = node("snake"),
                       .skinID = PD::user.skinID,
                       .scale = kSnakeScale,
                       .countScale = 0.6,
                       .swingStateLoop = true,
                       .pendantID = PD::user.pendantID});
        trackVisit(kPage);
        onTap(
            "wenhao",
            [this] {
                trackClick(rules);
                Fashion::showRules(this);
            },
            0.5);
        onTap(
            "getJLBtn",
            [this] {
                trackClick(rewards);
                // Before the first reply there is nothing to list, so the tap is only tracked.
                if (data_.isObject()) Panels::open("FashionAward", data_, this);
            },
            0.5);
        onTap(
            "skinWay/upBtn",
            [this] {
                trackClick(moreSkins);
                showWays(false);
            },
            0.5);
        onTap(
            "killlWay/upBtn",
            [this] {
                trackClick(moreEffects);
                showWays(true);
            },
            0.5);
        onTap(
            "pendantWay/upBtn",
            [this] {
                trackClick(morePendants);
                goToSkinHouse(byPendants, pendants);
            },
            0.5);
        // The award screen sends this after a claim, as it relies on this page to fetch the new
        // state.
        listen(TM::UPDATE_REQ_FASHION, [this] { request(); });
        request();
    }

    void onExit() override { Pictures::unload("closet/room"); }

private:
    static void trackClick(int tapped) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(tapped)); }

    void request() {
        loadWithRetry(this, [=, this] {
            // The page may be closed before the reply arrives; ifValid then keeps the handler from
            // touching it. A failed reply only shows its message and leaves data_ and the page as
            // they were.
            Machine::requestMsg("fashionMain", {}, ifValid(this, [this](const Reply& reply) {
                                    if (!reply.ok()) return TipMg::showTip(reply.message());
                                    data_ = reply.data();
                                    show();
                                    Events::dispatch(TM::UPDATE_FASHION_MAIN, Json(data_));
                                }));
        });
    }

    // Reached only with a successful reply in data_, which is why the two halves are made visible
    // here and not in onEnter().
    void show() {
        const Fashion::Level level(data_);
        setVisible("leftNode", true);
        setVisible("rightNode", true);
        setPicture("badge", Fashion::badge(level.level));
        setText("level", std::to_string(level.level) + "级");
        // The highest level has no next one to progress towards, so the bar is emptied and the
        // numbers are hidden; the hint says that the top is reached.
        node<Bar>("leftNode/bar")->setPercent(level.top ? 0 : level.percent());
        setVisible("progress", !level.top);
        setText("progress", level.progress());
        setText("hint", level.hint());
        bool ready = false;
        for (const Json& row : data_["rewardList"]) ready |= row["state"].integer() == Fashion::ready;
        setVisible("getJLBtn/dot", ready);
        showShare("skinWay", data_["skinOwnDre"].integer(), data_["skinTotalDre"].integer());
        showShare("killlWay", data_["killOwnDre"].integer(), data_["killSkinTotalDre"].integer());
        showShare("pendantWay", data_["pendantOwnDre"].integer(), data_["pendantTotalDre"].integer());
    }
    void showShare(const std::string& source, int64_t own, int64_t total) {
        // Integer division rounds down, and a total of 0 gives 0 instead of a division by zero.
        // For example, 37 of 120 is 3700 / 120 = 30, shown as "30%" with picture tip2, since 30
        // exceeds only the limit 10.
        const int64_t percent = total > 0 ? own * 100 / total : 0;
        setText(source + "/own", "👗 " + std::to_string(own));
        setText(source + "/share", std::to_string(percent) + "%");
        node<Bar>(source + "/bar")->setPercent(double(percent));
        setPicture(source + "/tip", "fashion/tip" + std::to_string(tipNumber(percent)));
    }

    // Shows a tab of the skin house. If the skin house has opened this page, only closes it. Otherwise also closes the
    // screens below.
    void goToSkinHouse(Raise raise, Tab tab) {
        // Here only the decision counts and the tab is ignored; on the other path it is the
        // reverse.
        if (fromSkinHouse_) return decide(int(raise));
        Panels::open("SkinShop", {{"tab", int(tab)}});
        leave();
    }
    void leave() {  // also closes the screens on which this page is open, such as the profile
        BaseGame* lowest = this;
        // Walks from this page up to the panel layer and remembers the last screen on the way.
        // With layer, profile, this page, it ends at the profile, and closing that takes this page
        // along. Without a screen in between, it closes just this page.
        for (Node* up = parent(); up && up != Panels::layer(); up = up->parent())
            if (auto* screen = dynamic_cast<BaseGame*>(up)) lowest = screen;
        lowest->close();
    }

    void showWays(bool forEffects) {
        const int page = forEffects ? kEffectWaysPage : kSkinWaysPage;
        auto* ways = add<Ways>();
        ways->open(forEffects, page);
        // The callbacks are set after open() has drawn the popup. That is early enough, as they
        // are called only from taps, but both must be set because the popup calls them without a
        // check.
        ways->onBlindBox = [this, forEffects, page] {
            // For skins the popup offers just one way, so its click needs no number; for effects 1
            // and 2 tell the ways apart.
            Machine::trackPage(page, GPD::TYPE_CLICK, forEffects ? "1" : "");
            // If the other panel doesn't open, this page stays and no closing is tracked.
            if (!Panels::open("ManghePanel")) return;
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            leave();
        };
        ways->onSkinHouse = [this, page] {
            Machine::trackPage(page, GPD::TYPE_CLICK, "2");
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            goToSkinHouse(byEffects, effects);
        };
    }

    // The popup knows nothing of where its buttons lead: it draws itself, tracks its own showing
    // and closing under the page number it is given, and leaves the rest to the two callbacks.
    struct Ways : BaseGame {
        std::function<void()> onBlindBox, onSkinHouse;
        void open(bool forEffects, int page) {
            load("fashion/csd/getWay.csb");
            AM::nodeAction(node("bg"));
            Machine::trackPage(page, GPD::TYPE_SHOW);
            setPicture("icon", forEffects ? "fashion/way-effect" : "fashion/way-skin");
            setText("hint", forEffects ? LG::skillSupplyDress : LG::skinSupplyDress);
            // The second way leads to the effects tab of the skin house, so it is offered for
            // effects only.
            setVisible("way_2", forEffects);
            onTap("btn_close", [this, page] {
                Machine::trackPage(page, GPD::TYPE_CLOSE);
                close();
            });
            onTap(
                "way_1/go", [this] { onBlindBox(); }, 0.5);
            onTap(
                "way_2/go", [this] { onSkinHouse(); }, 0.5);
        }
    };

    bool fromSkinHouse_;
    Json data_;  // null until the first reply
};

Panels::Entry entry("FashionPanel", [](const Json& para) { return make<FashionPanel>(para); });
}  // namespace

namespace Fashion {
// The number in the name comes from a lookup by level and isn't the level itself. The form goes
// between number and extension: number 3 with "_2" gives "fashionIcon3_2.png".
std::string badge(int64_t level, const char* form) {
    return "fashionIcon" + std::to_string(PD::getFashionIcon(int(level))) + form + ".png";
}
Level::Level(const Json& data)
    : level(data["dress_lv"].integer()),
      value(data["dress_val"].integer()),
      need(data["upgradeNeed"].integer()),
      top(data["isMaxLv"].flag()) {}
double Level::percent() const { return AM::percent(double(value), double(need)); }
// Without a next level, need is 0 and only the value is shown: "1200/1500" becomes "1200".
std::string Level::progress() const { return std::to_string(value) + (need > 0 ? "/" + std::to_string(need) : ""); }
// Tells how much is still needed: 1200 of 1500 gives 300. A value that already exceeds need gives
// 0, not a negative number.
std::string Level::hint() const {
    return top ? LG::haveFullLevel : AM::formatText(LG::dressValueUpTip, {std::max<int64_t>(0, need - value)});
}

// The leading :: calls the general rules popup, not this function of the same name. This wrapper
// adds the tracking of showing and closing.
void showRules(Node* screen) {
    Machine::trackPage(kRulesPage, GPD::TYPE_SHOW);
    ::showRules(screen, {{LG::dressRulesTitle, LG::dressRules}},
                [] { Machine::trackPage(kRulesPage, GPD::TYPE_CLOSE); });
}
}  // namespace Fashion
