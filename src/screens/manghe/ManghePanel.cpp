// The blind boxes, on the stage of a theatre. Each box has a tab that looks like a ticket. Shadows on the stage show
// skins that may be in the box. The ten footlights count the draws until a rare prize is certain.

#include "engine/scene/Stage.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/Draws.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/IdempotentRequest.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/widgets/TextWithNumber.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/manghe/MangheAwardPanel.h"
#include "src/screens/manghe/Texts.h"

namespace {
constexpr int kLights = 10;
// kFlySeconds is both the length of the icon's flight and the wait before a paid draw is
// requested, so the request goes out as the icon lands.
constexpr double kFlySeconds = 0.5, kTapGapSeconds = 0.5, kCostSize = 60;
// until the shop or the activity centre opens, so that the player can read the toast
constexpr double kShopDelay = 0.5, kGoldDelay = 1;
constexpr double kShadowInterval = 3.2, kFadeSeconds = 0.25;
constexpr double kTabWidth = 182, kChosenTabWidth = 202, kTabListMargin = 25, kCurrencyDistance = 203;
constexpr double kCoveredEdge = 40;  // width of the screen's unsafe edge that the tabs may cover
constexpr Color kPlum{74, 18, 64};
constexpr const char* kGuide = "FirstInGuidePanel";

std::string amount(double value) { return Json(value).text(); }

// Player data flows one way: blindBoxes() yields the records, tabs_ keeps them, tab_ points at
// one, and the show methods draw that box. showBoxes() takes a freshly loaded list, refresh() only
// new counters. A draw runs from drawLots() through requestDraw() to showPrizes(), and drawing_
// stays set on the way, which blocks a second draw and a change of tab.
class ManghePanel : public BaseGame {
public:
    explicit ManghePanel(const Json& para)
        : theme_(para["themeID"].integer()), fromPopQueue_(para["waitNextPop"].flag()) {}

    void onEnter() override {
        using namespace PD;
        // The state is read before the next line raises it to End; the other way round,
        // guidePending_ could not become true.
        guidePending_ = getFuncState(funcEnums::ActManghe) < funcLockStateEnums::End;
        if (guidePending_) setFuncState(funcEnums::ActManghe, funcLockStateEnums::End);
        load("manghe/manghePanel.csb");
        AM::playMusicWhileOpen(this, "fair");
        build();
        listen(TM::UPDATE_DIAMOND, [this] { showMoney(); });
        listen(TM::UPDATE_COIN, [this] { showMoney(); });
        listen(TM::UPDATE_TICKET, [this] {
            setText("tickets/count", amount(PD::packet.ticket));
            showPrices();
        });
        onForeground([this](int64_t) { drawing_ = false; });
        for (const char* ad : {TM::AD_VIDMHMFHQ, TM::AD_VIDMHMFCPF}) AM::preloadAd(ad);
        // The second function reports that a draw is under way or that the prizes are still open.
        onOutdated([this] { requestBoxes(); }, [this] { return drawing_ || ::isValid(results_); });
        // Shows at once what is already loaded, then asks for new data. The visit is tracked after
        // the reply, because track() takes its page number from the chosen box and records nothing
        // without one.
        showBoxes();
        requestBoxes([this] { track(GPD::TYPE_SHOW); });
        every(kShadowInterval, [this](double) { changeShadow(); });
    }
    void onExit() override { Events::dispatch(TM::UPDATE_JUMP_PANEL_EXIT, "manghe"); }

private:
    void build() {
        AM::setPos(node("leftTop"), {-1, 1});
        AM::setPos(node("rightTop"), {1, 1});
        AM::setPos(node("bottom"), {0, -1});
        AM::setPos(node("rightBottom"), {1, -1});
        if (auto back = node("bg"); back->width() < Stage::size().width) AM::fitBg(back);
        // showDraws() places the money counter relative to this first position. Measured from the
        // current one, the shift would add up with each call.
        moneyX_ = node("ImageCoinBg")->x();
        setText("tickets/count", amount(PD::packet.ticket));

        auto column = node("ScrollView_1");  // as high as the screen
        // The margin is added twice, once for the top and once for the bottom.
        const double margin = Stage::marginBeyondDesign().height;
        column->setSize({column->width(), column->height() + 2 * margin});
        // Moves the column out to the screen's edge, then back by the part of the unsafe edge that
        // exceeds kCoveredEdge: an unsafe edge of 60 moves it back by 20, one of 30 not at all.
        column->setX(column->x() - Stage::marginBeyondDesign().width +
                     std::max(0.0, Stage::safeArea().x - kCoveredEdge));
        tabs_.build({.host = column,
                     .layout = "manghe/ticket.csb",
                     .startPadding = kTabListMargin,
                     .endPadding = kTabListMargin,
                     .muted = true},
                    [this](ListCell& cell, const BlindBox& box) { showTab(cell, box); });

        onTap("ButtonBack", [this] { leave(); });
        onTap("ImageCoinBg", [this] { openShop(); });
        onTap("ImageAddTip", [this] { claimFreeGold(); });
        onTap("ButtonJiangci", [this] { showPool(); });
        onTap("ImageFreeChou", [this] { drawUnpaid(); });
        onTap(
            "ButtonBuy1", [this] { drawLots(1, BlindBox::paid); }, kTapGapSeconds);
        onTap(
            "ButtonBuy10", [this] { drawLots(10, BlindBox::paid); }, kTapGapSeconds);
        AM::addSpine(node("ImageFreeChou/light"), "spine/fight/jiesuan/xydcj_anniu", {.playName = "animation_mh"});
    }

    void leave() {
        // Tracked first, while the chosen box is still at hand. The next pop-up follows only if
        // this panel was itself opened from that queue.
        track(GPD::TYPE_CLOSE);
        decide(Json::object());
        if (fromPopQueue_) AM::showNextPop();
    }

    // `buttonCode` is the button's code in analytics.
    void track(const std::string& action, const std::string& buttonCode = {}) {
        if (const BlindBox* box = chosen())
            Machine::trackPage(int((*box->look)["pointid"].integer()), action, buttonCode);
    }
    void trackClick(const char* buttonCode) { track(GPD::TYPE_CLICK, buttonCode); }

    // --- The tabs, one for each box

    const BlindBox* chosen() {
        // The result points into the records of tabs_, and showBoxes() and refresh() replace
        // those. Callers may use it at once but must not keep it for a callback; they copy the id
        // instead. It is null while the list is empty.
        const auto& boxes = tabs_.records();
        return size_t(tab_) < boxes.size() ? &boxes[size_t(tab_)] : nullptr;
    }

    // `onShown` runs after each successful load made through this call, once the boxes are on the
    // screen. ifValid() drops a reply that comes after the panel is gone.
    void requestBoxes(std::function<void()> onShown = {}) {
        auto onLoaded = [this, onShown = std::move(onShown)] {
            showBoxes();
            if (onShown) onShown();
        };
        auto request = [this, onLoaded] { AM::requstMangheData(ifValid(this, onLoaded)); };
        loadWithRetry(this, request, {}, [this] { return !tabs_.records().empty(); });
    }

    void showBoxes() {
        std::vector<BlindBox> boxes = blindBoxes();
        // From the pop-up queue and without a requested box, the first box with a free draw or an
        // ad draw is preferred. Its id is kept in theme_, so a later reload does not jump to
        // another box.
        if (fromPopQueue_ && !theme_) {
            const auto unpaid =
                std::ranges::find_if(boxes, [](const BlindBox& box) { return box.freeDraws + box.adDraws > 0; });
            if (unpaid != boxes.end()) theme_ = unpaid->id;
        }
        const auto requested =
            std::ranges::find_if(boxes, [this](const BlindBox& box) { return box.matchesTheme(theme_); });
        // Without a match tab_ keeps its value, which is 0 at first. The iterator is used here
        // because the next line moves the vector away.
        if (requested != boxes.end()) tab_ = int(requested - boxes.begin());
        tabs_.show(std::move(boxes), {.jumpTo = tab_});
        if (PD::mangheData.exists()) updateBlindBoxDot();
        showChosen();
    }

    // Updates the counters after a draw. The boxes stay the same.
    void refresh() {
        // Replaces the records in place, without a jump to a tab and without showChosen(), so the
        // list stays where the player scrolled it and the stage animation does not start again.
        // tab_ remains right only as long as the boxes and their order are the same.
        tabs_.records() = blindBoxes();
        tabs_.refresh();
        showDraws();
    }

    void showTab(ListCell& cell, const BlindBox& box) {
        const bool isChosen = chosen() && chosen()->id == box.id;
        auto tab = cell.node<Button>("ButtonBase");
        tab->setPicture((*box.look)[isChosen ? "hightLightImage" : "normalImage"].text());
        tab->setSize({isChosen ? kChosenTabWidth : kTabWidth, tab->height()});
        tab->setTouchEnabled(!isChosen);
        // Has to follow setSize(), since the mark sits 3 short of the tab's right edge and the
        // chosen tab is 20 wider than the others.
        cell.node("Image_new")->setX(tab->x() + tab->width() - 3);
        cell.setVisible("Image_new", box.unpaidDraws() > 0);
        // Copies the id rather than holding on to `box`, because the records are replaced after
        // every draw and reload.
        cell.onTap("ButtonBase", [this, id = box.id, tab = tab.get()] {
            if (drawing_) return;  // the draw's reply belongs to the chosen box
            // Remembered as well as tab_, so that showBoxes() finds the same box again after a
            // reload, even if its position has changed.
            theme_ = id;
            const auto& boxes = tabs_.records();
            tab_ = int(std::ranges::find(boxes, id, &BlindBox::id) - boxes.begin());
            // Comes after the change of tab_, because showTab() asks chosen() which tab to draw
            // wide and highlighted. The frame's animation is added after that redraw.
            tabs_.refresh();
            showChosen();
            AM::addSpine(tab, "spine/rank/wjms_kuang", {.loop = false, .autoRemove = true});
            track(GPD::TYPE_SHOW);
        });
    }

    void showChosen() {
        if (const BlindBox* box = chosen()) {
            const PlainRow& look = *box->look;
            setPicture("bg", look["bgImage"].text());
            setPicture("title", look["titleImage"].text());
            // Takes away the previous box's animation; otherwise they would pile up with each
            // change of tab.
            node("box")->removeChildren();
            AM::addSpine(node("box"), look["spineAnimi"].text());
            AM::playAction(node("stage"), "manghe/manghePanel.csb", {.actionName = "change", .autoRemove = false});
        }
        // A new box starts with its best skins. This and the calls below also run without a box,
        // and then hide the shadows and clear the counters.
        firstShadow_ = 0;
        showShadows();
        showDraws();
    }

    // --- The shadows: skins that may be in the box, the best tier first

    std::vector<int64_t> skins() {
        // Goes through the tiers in order, which puts the best skins first. Ids that the item
        // table does not know and prizes other than skins are passed over, so the result can be
        // empty.
        std::vector<int64_t> found;
        if (const BlindBox* box = chosen())
            for (const auto& tier : box->tiers)
                for (int64_t id : tier)
                    if (const Item* item = GD::items[id]; item && item->itemTpye == BD::SKIN_FIGHT) found.push_back(id);
        return found;
    }
    void showShadows() {
        // The three places show neighbouring skins and wrap around at the end: with five skins and
        // firstShadow_ at 4 they are numbers 4, 0 and 1. A single skin fills all three. The checks
        // for an empty list also keep the remainder from dividing by zero.
        const std::vector<int64_t> skins = this->skins();
        for (int i = 0; i < 3; ++i) {
            const std::string place = "stage/shadow_" + std::to_string(i + 1);
            setVisible(place, !skins.empty());
            if (!skins.empty())
                node<Image>(place + "/head")
                    ->setMask("skin_head_" + std::to_string(skins[(firstShadow_ + size_t(i)) % skins.size()]) + ".png");
        }
    }
    void changeShadow() {
        if (!chosen()) return;
        // Moves each shadow on by one skin. The pictures change between the two fades, while the
        // stage cannot be seen. Both fades take 0.5 seconds together, well below kShadowInterval,
        // so one change is over before the next.
        ++firstShadow_;
        auto stage = node("stage");
        stage->run(Act::sequence(
            {Act::fadeOut(kFadeSeconds), Act::call([this] { showShadows(); }), Act::fadeIn(kFadeSeconds)}));
    }

    // --- Prices and free draws

    void showDraws() {
        // Redraws whatever depends on the chosen box's currency and counters. It is called after a
        // change of tab, a reload and a draw, and has to cope with there being no box.
        const BlindBox* box = chosen();
        const bool takesTickets = box && box->pay == BlindBox::diamonds;
        setVisible("tickets", takesTickets);
        // Boxes that are not paid for with diamonds take no tickets, so the money counter moves
        // over by the distance between the two.
        node("ImageCoinBg")->setX(moneyX_ + (takesTickets ? 0 : kCurrencyDistance));
        showMoney();
        showPrices();
        // Without a box the count is kLights, which leaves the lights off.
        showLights(box ? box->untilRare : kLights);
        showFreeGold();
        showUnpaid();
    }

    void showMoney() {
        const bool diamonds = chosen() && chosen()->pay == BlindBox::diamonds;
        setPicture("ImageCoinBg/icon", diamonds ? "hall/money_2.png" : "hall/money_1.png");
        setText("ImageCoinBg/count", diamonds ? PD::user.diamond_str : PD::user.coin_str);
    }

    void showPrices() {
        showPrice("ButtonBuy1", 1);
        showPrice("ButtonBuy10", 10);
    }
    void showPrice(const std::string& button, int draws) {
        const BlindBox* box = chosen();
        if (!box) return;
        const BlindBox::Price price = box->price(draws);
        setPicture(button + "/line/Image_icon", currencyPicture(price.pay));
        setText(button + "/line/Text_count", amount(price.amount));
        // A single draw cannot be paid for partly with tickets, so the second line of text
        // concerns the button for ten alone.
        if (draws == 1) return;
        // With 3 tickets for ten draws the button names the 3 tickets on a line of its own, and
        // the price moves up from 3 to 14 above the middle to make room. With 0 or 10 there is
        // nothing to split.
        const bool usesSomeTickets = price.tickets > 0 && price.tickets < draws;
        setVisible(button + "/taken", usesSomeTickets);
        node(button + "/line")->setY(node(button)->height() / 2 + (usesSomeTickets ? 14 : 3));
        setText(button + "/taken/line/Text_dilouCount", AM::formatText(LG::mangheData::ticketsTaken, {price.tickets}));
    }

    void showLights(int untilRare) {
        // A light is on for each draw already made towards the rare prize: with 3 draws to go, 10
        // - 3 = 7 lights are on. The loop ends at the ninth; the tenth light is not switched here.
        for (int light = 1; light < kLights; ++light)
            setVisible("light_" + std::to_string(light) + "/on", light <= kLights - untilRare);
        showTextWithNumber(node("Text_tip"), LG::reChouWillGet, untilRare, {.outlineColor = kPlum, .fromLeft = true});
    }

    void showUnpaid() {
        const BlindBox* box = chosen();
        const bool hasDraw = box && box->unpaidDraws() > 0;
        // Free draws are used up before draws for an ad, as in drawUnpaid(), so the ad's icon
        // appears only when no free draw is left.
        const bool needsAd = PM.advOpen && !(box && box->freeDraws > 0);
        node("ImageFreeChou")->setGrey(!hasDraw);  // a tap still shows a toast with the reason
        setVisible("ImageFreeChou/Image_count", hasDraw);
        setVisible("ImageFreeChou/light", hasDraw);
        setVisible("ImageFreeChou/line/Image_ad", needsAd);
        if (needsAd) AM::checkAdState(node("ImageFreeChou/line/Image_ad"));
        // Runs at every redraw until the guide has been closed, since the first draw to point at
        // may only arrive with the server's reply.
        if (guidePending_ && hasDraw) showGuide();
    }

    // Points at the button for a free draw. The first touch anywhere closes the guide, and still reaches the button.
    void showGuide() {
        // showUnpaid() can come here several times while the guide is pending, at the least for
        // the loaded and then the new data. Finding the old guide by name keeps them from lying on
        // top of each other.
        if (Node* old = child(kGuide)) old->remove();
        auto button = node("ImageFreeChou");
        const Vec2 middle = button->worldPoint({button->width() / 2, button->height() / 2});
        GameGuidePanel* guide =
            AM::createGuide({.parent = this,
                             .pos = middle,
                             .createWidget = [button] { return button->clone(); },
                             .closeCallback = ifValid(this, [this](bool) { guidePending_ = false; }),
                             .tipStr = LG::mangheData::tip,
                             .tipPos = middle + Vec2{0, 40}});
        if (guide) guide->setName(kGuide);
    }

    // --- Drawing

    void drawUnpaid() {
        const BlindBox* box = chosen();
        if (!box) return;
        if (!box->unpaidDraws()) return TipMg::showTip(LG::todayFreeChouOver);
        drawLots(1, box->freeDraws > 0 ? BlindBox::free : BlindBox::ad);
    }

    // Each way out after drawing_ is set has to clear it again, or the buttons stay dead: the
    // reply does so in requestDraw(), an ad not watched to its end in the callback below, and too
    // little money once the shop opens.
    void drawLots(int draws, BlindBox::DrawKind kind) {
        const BlindBox* box = chosen();
        if (!box || drawing_) return;
        drawing_ = true;
        // Takes copies of the id and the number of tickets now. The request may run only after an
        // ad or the icon's flight, when `box` may no longer be valid.
        auto request = [=, this, id = box->id, tickets = box->price(draws).tickets] {
            requestDraw(id, draws, kind, tickets);
        };
        if (kind == BlindBox::free) {
            trackClick("6");
            return request();
        }
        if (kind == BlindBox::ad) {
            trackClick("4");
            // An earlier ad draw with the same parameters is still without an answer. It is sent
            // again straight away, so the player need not watch a second ad for it.
            if (IdempotentRequest::isUnanswered("manghe_choujiang", drawParams(box->id, draws, kind))) return request();
            return Machine::watchAd(this, TM::AD_VIDMHMFCPF, [this, request](bool seen) {
                drawing_ = seen;
                if (!seen) return;
                trackClick(PD::user.isVip ? "42" : "41");
                request();
            });
        }
        trackClick(draws == 1 ? "1" : "2");
        const BlindBox::Price price = box->price(draws);
        const bool gold = price.pay == BlindBox::gold;
        // A price in tickets skips this check, which knows only gold and diamonds.
        if (price.pay != BlindBox::tickets &&
            AM::isTooExpensive(gold ? AM::Money::gold : AM::Money::diamonds, price.amount)) {
            TipMg::showTip(gold ? LG::coinbuzu : LG::diamondbuzu);
            // drawing_ stays set during the wait, so more taps cannot open the shop several times.
            after(gold ? kGoldDelay : kShopDelay, [this] {
                openShop();
                drawing_ = false;
            });
            return;
        }
        flyPriceTo(draws == 1 ? "ButtonBuy1" : "ButtonBuy10", price);
        after(kFlySeconds, request);
    }

    // Lets an icon of the currency fly from the player's money to the button.
    void flyPriceTo(const std::string& button, const BlindBox::Price& price) {
        const bool ticket = price.pay == BlindBox::tickets;
        auto target = node(button + "/line/Image_icon"), source = node(ticket ? "tickets/icon" : "ImageCoinBg/icon");
        // The two icons have different parents, so their middles are turned into world positions
        // first and then into the panel's own coordinates.
        auto middle = [](CheckedPtr<Node> node) { return node->worldPoint({node->width() / 2, node->height() / 2}); };
        auto* flyingIcon = add<Image>(currencyPicture(price.pay));
        flyingIcon->setSize({kCostSize, kCostSize});
        flyingIcon->setPosition(localPoint(middle(source)));
        flyingIcon->run(Act::sequence({Act::moveTo(kFlySeconds, localPoint(middle(target))), Act::removeSelf()}));
    }

    // Shared by requestDraw() and the question whether a draw is unanswered. Both have to build
    // the same parameters, or a lost draw would not be recognised. Ten paid draws give type 2,
    // isVideo 0 and lotType 1; one free draw gives type 1, isVideo 0 and lotType 2.
    static Json drawParams(int64_t id, int draws, BlindBox::DrawKind kind) {
        return {{"themeId", id},
                {"type", draws == 1 ? 1 : 2},
                {"isVideo", int(kind == BlindBox::ad)},
                {"lotType", kind == BlindBox::free ? 2 : 1}};
    }

    void requestDraw(int64_t id, int draws, BlindBox::DrawKind kind, int tickets) {
        // Only this part needs the panel, and ifValid() skips it once the panel is gone.
        auto showResult = ifValid(this, [this, draws, kind](const Reply& reply) {
            drawing_ = false;
            if (!reply.ok()) {
                TipMg::showTip(reply.message());
                // the server may have drawn all the same, or a new day has changed the free draws
                return requestBoxes();
            }
            // Before showPrizes(), which works out the price of the next draws from the new
            // counters.
            refresh();
            showPrizes(reply.data(), draws);
        });
        Machine::requestMsg("manghe_choujiang", drawParams(id, draws, kind),
                            [=](const Reply& reply) mutable {
                                // Runs even if the panel has been closed, because the player's
                                // data must take in the draw in any case. It comes before
                                // showResult(), whose refresh() reads that data.
                                if (reply.ok()) applyBlindBoxDraw(id, kind, draws, reply.data());
                                showResult(reply);
                            },
                            {.changesAccount = true, .shownValues = {{"tickets", tickets}}});
    }

    void showPrizes(const Json& won, int draws) {
        const BlindBox* box = chosen();
        if (!box) return;
        Ref<Node> results = make<MangheAwardPanel>(DrawnBox{.won = won,
                                                            .nextPrice = box->price(draws),
                                                            .draws = draws,
                                                            .onLeave = ifValid(this, [this, draws](bool again) {
                                                                // The old prizes go before a new draw starts.
                                                                // Drawing again is always paid for, even if these
                                                                // prizes came from a free draw or an ad.
                                                                if (results_) results_->remove();
                                                                if (again) drawLots(draws, BlindBox::paid);
                                                            })});
        results->setName("MangheAwardPanel");
        // Weak, because the panel owns the window as its child. The reference becomes invalid when
        // the window is removed, which is what the check in onEnter() relies on.
        results_ = Weak<Node>(results.get());
        addChild(results);
    }

    // --- Other windows

    void openShop() {
        const BlindBox* box = chosen();
        if (!box) return;
        // The box's currency decides where more of it is to be had: the shop for diamonds, the
        // activity centre for gold.
        if (box->pay == BlindBox::diamonds) Panels::open("ShopPanel", {}, this);
        else Panels::open("ActCenterPanel", {{"selType", -1}}, this);
    }

    void showPool() {
        const BlindBox* box = chosen();
        if (!box) return;
        trackClick("3");
        Json groups = Json::list();
        for (int tier = 0; tier < 3; ++tier) {
            // The tiers that remain keep their own number: if the first is empty, the list starts
            // with type 2, and the other panel still shows the right chance beside it.
            if (box->tiers[tier].empty()) continue;
            Json items = Json::list();
            for (int64_t id : box->tiers[tier]) items.push(id);
            groups.push({{"type", tier + 1}, {"data", items}});
        }
        Panels::open("MangheJiangchiPanel", {{"titleImage", (*box->look)["titleImage"]}, {"data", groups}}, this);
    }

    // --- Gold for watching an ad

    static int goldLeft() {
        // For example, 5 ads a day with 2 watched leave 3. The result may fall below zero, so
        // showFreeGold() cuts it off at 0 and claimFreeGold() tests for <= 0.
        const Json& offer = PD::mangheData["advInfo"];
        return int(offer["advTimes"].integer() - offer["dailyAdvTimes"].integer());
    }
    void showFreeGold() {
        const BlindBox* box = chosen();
        setVisible("ImageAddTip",
                   box && box->pay == BlindBox::gold && PM.advOpen && PD::mangheData["advInfo"]["advSwitch"].flag());
        setText("ImageAddTip/line/TextCount", "x" + std::to_string(std::max(0, goldLeft())));
        AM::checkAdState(node("ImageAddTip/line/icon"));
    }
    void claimFreeGold() {
        trackClick("5");
        // Checked before claimAward(), so that nobody watches an ad for which there is no gold
        // left. The granted reward raises dailyAdvTimes in the player's data without using the
        // panel, and the button is then redrawn from that data.
        if (goldLeft() <= 0) return TipMg::showTip(LG::todayFreeGoldTimesEnd);
        AM::claimAward(node("ImageAddTip"), "manghe_freeGold", {},
                       {.onGranted = [](const Json&) { PD::mangheData.ensure("advInfo").addTo("dailyAdvTimes", 1); },
                        .onSuccess = [this] { showFreeGold(); },
                        .reload = [this] { requestBoxes(); },
                        .adPlacement = TM::AD_VIDMHMFHQ,
                        .onAdWatched = [this] { trackClick(PD::user.isVip ? "52" : "51"); },
                        .frame = RewardMg::stage});
    }

    int64_t theme_;  // the id or the theme of the requested or chosen box; 0: none
    bool fromPopQueue_, guidePending_ = false, drawing_ = false;
    double moneyX_ = 0;
    ListOf<BlindBox> tabs_;
    // Index into the records of tabs_, meaningful only through chosen(), which checks it against
    // their number.
    int tab_ = 0;
    size_t firstShadow_ = 0;
    Weak<Node> results_;
};

Panels::Entry entry("ManghePanel", [](const Json& para) { return make<ManghePanel>(para); });
}  // namespace
