/*
 * Runs a New Year lottery in which gems buy one or ten draws, and keeps the page's numbers in one
 * shared `state`. Each reply to request() replaces that state as a whole; the first one also
 * builds the fixed parts of the page, and later ones only refresh time and counters. The gift and
 * market popups get a pointer to the page and open only once the state is loaded. A draw takes its
 * price at once, plays fireworks, then adds the prizes and loads the state again. While the
 * fireworks run, replies with new state are ignored, so that no prize is counted twice.
 */
#include "src/screens/activityCenter/actNewYear/ActNewYear.h"

#include "engine/draw/Pictures.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/activityCenter/actNewYear/Texts.h"
#include "src/screens/activityCenter/niChang/FloatingPrizes.h"

namespace {
// kOne and kTen are sent to the server as the number of draws. kLanternRow only sets how the
// floating of the lanterns is staggered.
constexpr int kPage = 1611001, kOne = 1, kTen = 10, kLanterns = 4, kLanternRow = 3;
// Sent as analytics codes, 1 to 4 in this order, so a new entry belongs at the end.
enum ClickCode { drewOne = 1, drewTen, gifts, market };
constexpr double kLanternDelay = 0.5, kRiseSeconds = 1, kIconScale = 0.86;

// The curve along which the snake with the event's skin lies on its drum.
const std::vector<Vec2> kSnakePath{{560, 214}, {590, 186}, {650, 178}, {716, 182}, {748, 214},
                                   {736, 258}, {690, 290}, {648, 322}, {640, 366}, {667, 450}};
const SnakeShape kSnakeShape{.radius = 42, .headRadius = 84, .taperLength = 220};

// Fireworks: seconds of the rocket's climb and of the burst, between two rockets, and until the player sees the prizes.
constexpr double kClimbSeconds = 0.35, kBurstSeconds = 0.3, kRocketInterval = 0.06, kSeenDelay = 0.75;
// Where the rockets burst. The first place is beside the skin's head, where a single one is easy to see.
constexpr Vec2 kBurstPositions[] = {{890, 650}, {400, 600},  {930, 560}, {520, 690}, {820, 690},
                                    {330, 690}, {1010, 690}, {600, 560}, {740, 560}, {667, 640}};
}  // namespace

NewYearOffer::NewYearOffer(const Json& row)
    : id(row["id"].integer()),
      num(row["num"].integer()),
      cost(row["cost"].integer()),
      done(row["exchangeNum"].integer()),
      limit(row["limit"].integer()) {}

// Builds the whole state from one reply and sets `loaded`, which the buttons check before they use
// prices or open a popup.
NewYearState::NewYearState(const Json& data) {
    const Json& rules = data["actConf"]["actParam"];
    loaded = true;
    freeClaimed = data["dailyFree"].flag();
    gems = data["greenGem"].integer();
    clovers = data["fourLeafClover"].integer();
    singlePrice = rules["cost"].integer();
    tenPrice = rules["cost10"].integer();
    // Without an "exchangeId" the swap gives gems.
    swapItem = data["exchangeId"].integer(gem);
    swapNum = rules["token"].integer();
    swapPrice = rules["diamond"].integer();
    time = data["startTime"].text() + "-" + data["endTime"].text();
    dressValue = data["dressNum"].text();
    prizes = rules["bubble"].text();
    skin = rules["posterCenterId"].integer();
    // The free daily gift is made into a pack of its own, shaped like a shop row with price 0. It
    // must stay the first, because markFreeClaimed() changes packs[0].
    packs = {{.row = {{"id", rules["freeId"]},
                      {"name", LG::newYear::dailyName},
                      {"price", 0},
                      {"prop", Json::list({{{"id", rules["freeId"]}, {"num", rules["freeNum"]}}})}},
              .free = true,
              .bought = freeClaimed}};
    for (const Json& row : data["shop"])
        packs.push_back(
            {.row = row, .bought = data["buyNum"][row["id"].text()].integer(), .limit = data["limitNum"].integer(1)});
    for (const Json& row : data["actConf"]["exchangeShopConf"]) offers.emplace_back(row);
}

// Counts only gems and clovers; other prizes are skipped. Each event follows its change, because
// the listeners read the new total from the state.
void NewYearState::addProps(const Json& props) {
    for (const Json& prop : props) {
        if (prop["id"].integer() == gem) {
            gems += prop["num"].integer();
            Events::dispatch(TM::UPDATE_GREENGEM);
        } else if (prop["id"].integer() == clover) {
            clovers += prop["num"].integer();
            Events::dispatch(TM::UPDATE_FOURLEAFCLOVER);
        }
    }
}

// Fills four lanterns from separated lists of ids and names. A name from the list wins over the
// item's own. With fewer than four ids, the remaining lanterns get id 0; a lantern without an icon
// cannot be tapped.
void showLanterns(Node* host, const std::string& ids, const std::string& names, Node* screen) {
    const auto items = AM::splitStrI(ids);
    const auto itemNames = AM::splitStr(names);
    for (int i = 0; i < kLanterns; ++i) {
        const std::string name = "lantern_" + std::to_string(i + 1);
        const ByName lantern(ByName(host).node(name));
        const int64_t id = size_t(i) < items.size() ? int64_t(items[size_t(i)].value_or(0)) : 0;
        const auto icon = AM::getItemIcon(id);
        lantern.setVisible("icon", icon.has_value());
        if (icon) AM::showItemIcon(lantern.node<Image>("icon"), *icon, kIconScale);
        const std::string ownName = icon ? AM::plainName(icon->item->itemName) : "";
        lantern.setText("name", size_t(i) < itemNames.size() ? itemNames[size_t(i)] : ownName);
        // The tap may come much later, so the handler holds the screen weakly.
        if (icon) ByName(host).onTap(name, [id, screen = Weak<Node>(screen)] { AM::awardDetails(screen.get(), id); });
        // The delays are 0, 0.5, 1 and again 0 seconds, so neighbouring lanterns do not rise
        // together.
        floatOnAir(ByName(host).node(name), kLanternDelay * (i % kLanternRow), kRiseSeconds);
    }
}

void ActNewYear::onEnter() {
    Machine::trackPage(kPage, GPD::TYPE_SHOW);
    load("actCenter/actNewYear/actNewYear.csb");
    AM::fitBg(node("back"));
    AM::setPos(node("corner"), {1, 1});
    showDiamonds();
    onTap("corner/btn_rules", [this] { showRules(popups(), LG::newYear::helpTip); });
    for (const char* button : {"btn_gift", "corner/gem", "corner/gem/btn_add"}) onTap(button, [this] { openGifts(); });
    onTap("btn_market", [this] {
        if (!state.loaded) return;
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(market));
        popups()->addChild(makeNewYearMarket(this));
    });
    onTap("btn_one", [this] { drawLots(kOne); });
    onTap("btn_ten", [this] { drawLots(kTen); });
    // The counters follow these events, so code that changes the state has only to dispatch one.
    listen(TM::UPDATE_GREENGEM, [this] { setText("corner/gem/count", std::to_string(state.gems)); });
    listen(TM::UPDATE_FOURLEAFCLOVER, [this] { setText("corner/clover/count", std::to_string(state.clovers)); });
    listen(TM::UPDATE_ACTCENTER_REDPOINT, [this] { showDots(); });
    request();
}

void ActNewYear::onExit() { Pictures::unload("podium/night"); }

// Replaces the state with the server's. `onLoaded` runs after the page is up to date, but not if
// the reply is dropped during a draw.
void ActNewYear::request(std::function<void()> onLoaded) {
    requestData("newYearInfo", {}, [this, onLoaded = std::move(onLoaded)](const Json& data) {
        if (drawing_) return;  // the reply may or may not count the prizes of this draw
        const bool first = !state.loaded;
        state = NewYearState(data);
        if (first) show();
        setText("time", state.time);
        showCounts();
        if (onLoaded) onLoaded();
    });
}

// Runs once, after the first reply, for what later replies do not redraw: skin, lanterns and
// prices.
void ActNewYear::show() {
    const SkinClient* shown = AM::skinOrDefault(state.skin);
    const Item* skin = shown ? GD::items[shown->id] : nullptr;
    SnakeShape shape = kSnakeShape;
    shape.skinID = shown ? shown->id : 0;
    showSnakeAt(node("skin"), shape, kSnakePath);
    setText("plate/line/name", skin ? AM::plainName(skin->itemName) : "");
    setText("plate/line/dress", "+" + state.dressValue);
    showLanterns(node("lanterns"), state.prizes, "", popups());
    setText("btn_one/line/count", std::to_string(state.singlePrice));
    setText("btn_ten/line/count", std::to_string(state.tenPrice));
    // The price of ten draws in tenths of ten single ones. With 100 for one and 900 for ten it is
    // 9 and the tag appears; with 1000 it is 10 and there is no saving to show. A single price of
    // 0 gives 0, which avoids the division and hides the tag.
    const double priceInTenths = state.singlePrice > 0 ? double(state.tenPrice) / double(state.singlePrice) : 0;
    setVisible("btn_ten/tag", priceInTenths > 0 && priceInTenths < kTen);
    setText("btn_ten/tag/text", AM::formatText(LG::newYear::discount, {AM::roundOff(priceInTenths, 1)}));
}

void ActNewYear::showCounts() {
    setText("corner/gem/count", std::to_string(state.gems));
    setText("corner/clover/count", std::to_string(state.clovers));
    showDot(!state.freeClaimed);  // also updates the dot of the gifts, through the listener
}

void ActNewYear::showDots() { setVisible("btn_gift/dot", state.loaded && !state.freeClaimed); }

// Records the claim locally in both places that hold it, the flag for the dots and the count of
// the first pack, without waiting for a new reply.
void ActNewYear::markFreeClaimed() {
    state.freeClaimed = true;
    if (!state.packs.empty()) state.packs[0].bought = 1;
    showDot(false);
}

void ActNewYear::openGifts() {
    if (!state.loaded) return;
    Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(gifts));
    popups()->addChild(makeNewYearGifts(this));
}

// Without enough gems the player is sent to the gifts instead; exactly the price is enough. The
// reply is handled in two steps: `apply` credits the award and keeps the function that shows it,
// and `show` calls that function after the fireworks.
void ActNewYear::drawLots(int count) {
    if (!state.loaded) return;
    const int64_t price = count == kOne ? state.singlePrice : state.tenPrice;
    if (state.gems < price) return openGifts();
    // Shared, because `apply` fills it and the callback of the fireworks reads it after both
    // handlers have returned.
    auto showPrizes = std::make_shared<std::function<bool()>>();
    auto apply = [showPrizes](const Reply& reply) {
        if (reply.ok()) *showPrizes = AM::creditCommonAward(reply.data());
    };
    auto show = [this, showPrizes, price, count](const Reply& reply) {
        if (!checkReply(reply)) {
            // Without an answer it is unknown whether the draw took place, so the true numbers are
            // loaded. An answered refusal leaves the state as it is.
            if (reply.unanswered()) request();
            return;
        }
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(count == kOne ? drewOne : drewTen));
        // The price goes at once, but the prizes are added only after the fireworks; otherwise a
        // jump in the counters would give them away.
        state.gems -= price;
        Events::dispatch(TM::UPDATE_GREENGEM);
        launchFireworks(count, [this, showPrizes, props = reply.data()["prop"]] {
            state.addProps(props);
            (*showPrizes)();
        });
    };
    Machine::claim(node(count == kOne ? "btn_one" : "btn_ten"), "newYear_lottery",
                   {{"num", count}, {"actId", activityId()}},
                   {.apply = apply, .show = show, .alsoDisabled = node("buttons")});
}

// Starts one rocket per draw and calls `onSeen` after a fixed delay, not when the last animation
// ends. Touches stay blocked until then.
void ActNewYear::launchFireworks(int count, std::function<void()> onSeen) {
    blockTouches(true);
    drawing_ = true;
    auto sky = node("fireworks");
    for (int i = 0; i < count; ++i) {
        // Ten rockets use each of the ten places once; more would start again from the first.
        const Vec2 target = kBurstPositions[i % int(std::size(kBurstPositions))];
        auto* rocket = sky->add<Image>("newyear/rocket");
        rocket->setPosition({target.x, 60});
        rocket->setScale(0.7);
        // Runs when the rocket arrives, by which time the sky may be gone, so it is held weakly
        // and tested.
        auto burst = [sky = Weak<Node>(sky.get()), target] {
            if (!::isValid(sky)) return;
            auto* stars = sky->add<Image>("newyear/burst");
            stars->setPosition(target);
            stars->setScale(0.2);
            stars->run(Act::sequence({Act::ease(Ease::out4, Act::scaleTo(kBurstSeconds, 1.3)),
                                      Act::fadeOut(kBurstSeconds), Act::removeSelf()}));
        };
        // Rockets start 0.06 seconds apart: the first at once, the tenth after 0.54, so that one
        // bursts at about 0.89.
        rocket->run(
            Act::sequence({Act::wait(i * kRocketInterval), Act::ease(Ease::out2, Act::moveTo(kClimbSeconds, target)),
                           Act::call(burst), Act::removeSelf()}));
    }
    AM::playSound("sound/manghe/open.mp3");
    // One draw waits 0.78 seconds and ten wait 1.05, in both cases until after the last rocket has
    // burst.
    after(kSeenDelay + count * kRocketInterval / 2, [this, onSeen = std::move(onSeen)] {
        blockTouches(false);
        // Must be cleared before the reply to the request below, or that reply would be dropped.
        // The prizes are added first, and the reply then replaces the local sums with the
        // server's.
        drawing_ = false;
        onSeen();
        request();
    });
}

namespace {
Panels::Entry entry("actNewYear", [](const Json& para) { return make<ActNewYear>(para); });
}
