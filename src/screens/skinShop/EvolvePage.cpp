// The tab where the player evolves his skins, and recasts the attributes in their slots.

#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/Routing.h"
#include "src/features/rewards/UpDress.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/features/shop/Shop.h"
#include "src/features/shop/TooExpensive.h"
#include "src/features/storeRating/Rating.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/ScrollGrid.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/clock/GameDay.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/skinShop/Recasting.h"
#include "src/screens/skinShop/Texts.h"
#include "src/screens/skinShop/ThemedSkin.h"

namespace {
// kRolled and kSaved are added to the skin's id in analytics.
constexpr int kPage = 1200104, kRecastPage = 1200106, kSlots = 4, kLegendaryQuality = 4, kFirstSkin = 1,
              kRolled = 10000, kSaved = 20000;
// Slot rows are placed downwards from kFirstSlot in steps of kSlotStep.
constexpr double kSnakeScale = 1.6, kHeadScale = 1.15, kLengthScale = 1.15, kSlotStep = 56, kFirstSlot = 502,
                 kPopSeconds = 0.25, kLeftMargin = 40;
constexpr Color kTextColor{79, 81, 147}, kShort{222, 53, 19};
constexpr const char *kNoValue = "+??", *kNoText = "????";
// The values continue as 2 and 3. They are compared with the number in the "type" field of the
// "holeConf" reply, so the order matters.
enum StoneSource { ad = 1, blackMarket, shop };

// Moves each channel halfway to white: {79, 81, 147} becomes {167, 168, 201}. The sum is computed
// as an int, so it can't overflow the 8 bits.
Color paler(Color color) {
    auto half = [](uint8_t channel) { return uint8_t((channel + 255) / 2); };
    return {half(color.r), half(color.g), half(color.b)};
}

// One row of the "fight_list" reply. The records are replaced as a whole by each load; between
// loads only `slots`, `recastLevel` and `outdated` are changed in place.
struct FightSkin {
    // Members are initialized in the order of their declaration, so `id` has to stay declared
    // before `shownId`, which falls back on it.
    explicit FightSkin(const Json& row)
        : id(row["id"].integer()),
          shownId(row["isNi"].integer() == 1 ? row["showId"].integer() : id),
          gold(row["upgradeNeed"]["gold"].integer()),
          diamonds(row["upgradeNeed"]["diamonds"].integer()),
          endTime(PD::deadlineIn(row["expirationTime"].integer())),
          level(int(row["lv"].integer(1))),
          maxLevel(int(row["maxLv"].integer(1))),
          themed(row["isNi"].integer() == 1),
          pieces{row["upgradeNeed"]["debrisId"].integer(), row["debris"].integer(),
                 row["upgradeNeed"]["debris"].integer()},
          slots(row["holeEntry"]),
          recastLevel(row["holeLevel"]["current_level"].number()),
          maxRecastLevel(row["holeLevel"]["max_level"].number()) {
        for (const Json& attribute : row["curAttr"])
            attributes.emplace_back(int(attribute["id"].integer()), attribute["addition"]);
        for (const Json& attribute : row["nextAttr"])
            nextAttributes.emplace_back(int(attribute["id"].integer()), attribute["addition"]);
    }
    // Uses >=, so a level above the maximum counts as fully evolved too.
    bool isFullyEvolved() const { return level >= maxLevel; }
    // Compares what the player has now, so the result can change without a new list. A price of 0
    // in one currency is met by any balance that isn't negative.
    bool canEvolve() const {
        return !isFullyEvolved() && pieces.held >= pieces.need && PD::user.coin >= double(gold) &&
               PD::user.diamond >= double(diamonds);
    }
    // `shownId` is the form that a themed skin has reached, otherwise the same as `id`.
    int64_t id, shownId, gold, diamonds, endTime;
    int level, maxLevel;
    bool themed;
    SkinHouse::Pieces pieces;
    ThemedSkin::Attributes attributes, nextAttributes;
    // Kept as the server sent it. storeSlot() overwrites single entries, and showSlots() parses
    // the whole again.
    Json slots;  // by slot number
    double recastLevel, maxRecastLevel;
    bool outdated = false;  // has evolved, but the list with the new price hasn't been loaded yet
};

// The flow is: request() loads the skins, applyList() stores them in skins_ and settles chosen_,
// and choose() redraws the rest from the chosen record. The evolving and recasting halves share
// that record, and only one half is visible at a time. Replies to roll() and save() are written
// into the record first, and then the slots are drawn from it again. Records are looked up by id
// each time, because a load replaces them.
class EvolvePage : public HousePage {
public:
    void onEnter() override {
        load("skinshop/csb/develop.csb");
        AM::fitBg(node("sky"));
        AM::setPos(node("left"), {-1, 0});
        AM::setPos(node("right"), {1, 0});
        // Stretches only the height: a node 750 high on a display 900 high gets a vertical scale
        // of 1.2.
        node("side")->setScale(1, AM::getDisplaySize().height / node("side")->height());
        SkinHouse::stretchList(node("list"));
        SkinHouse::avoidNotch(node("side"), node("list"), Stage::safeArea().x - kLeftMargin);
        // Both nodes serve as templates, for the attribute list and for the slot rows, so they are
        // taken out of the layout before anything is shown.
        attribute_ = node("attribute")->detach();
        slot_ = node("slot")->detach();
        skins_.build({.host = node("list"),
                      .layout = "skinshop/csb/jh_unlockCell.csb",
                      .columns = 2,
                      .gap = {21, 25},
                      .startPadding = 14,
                      .endPadding = 14},
                     [this](ListCell& cell, const FightSkin& skin) { fill(cell, skin); });
        skins_.onClick([this](const FightSkin& skin, int) {
            // A second tap on the chosen skin is ignored; choose() would restart the snake and,
            // with recasting shown, count another click.
            if (skin.id != chosen_) choose(skin.id);
        });
        // Except for "developBtn", these buttons make no sound.
        node("jhbtn")->onClick([this] { showRecasting(false); });
        // The half is switched even while no skin is loaded. The slots and the page view have to
        // wait for one, since showSlots() needs a chosen record.
        node("xlbtn")->onClick([this] {
            showRecasting(true);
            if (!find()) return;
            openSlots();
            Machine::trackPage(kRecastPage, GPD::TYPE_SHOW);
        });
        onTap("developBtn", [this] { evolve(); });
        node("btn_setplay")->onClick([this] { SkinHouse::wear(node("btn_setplay"), skin().shownId, {}); });
        node("descImgBtn")->onClick([this] { Panels::open("AttributeDesc", {}, parent()); });
        for (const char* button : {"refreshBtn", "goRefreshBtn"}) node(button)->onClick([this] { askToRoll(); });
        node("changeBtn")->onClick([this] { save(); });
        node("txtNum")->onClick([this] { openStoneSource(); });
        // Each bubble rises and sinks by the same 10 units, so it never drifts. The duration grows
        // with the number, from 1.6 seconds to 2.2 each way, which keeps the four out of step.
        for (int i = 1; i <= kSlots; ++i)
            node("bubble_" + std::to_string(i))
                ->run(Act::forever(Act::sequence({Act::ease(Ease::sineInOut, Act::moveBy(1.4 + 0.2 * i, {0, 10})),
                                                  Act::ease(Ease::sineInOut, Act::moveBy(1.4 + 0.2 * i, {0, -10}))})));
        // The event may arrive before the first list does, when there is no record for showSnake()
        // to read.
        listen(TM::UPDATE_SKIN, [this] {
            if (find()) showSnake();
        });
        listen(TM::ACCOUNT_RELOADED, [this] {
            if (visibleInTree()) request(true);
        });
        listen(BD::KEY::BAG_ITEM_REFRESH_COUNT, [this] { showStones(); });
        // Sets a definite half from the start, as choose() reads the visibility of "recast". The
        // "mid" and "right" parts stay hidden until choose() has a skin to show.
        showRecasting(false);
        setVisible("mid", false);
        setVisible("right", false);
        Machine::requestMsg("holeConf", {},
                            ifValid(this,
                                    [this](const Reply& reply) {
                                        if (!reply.ok()) return TipMg::showTip(reply.message());
                                        const auto sources = AM::splitStrI(reply.data()["type"].text());
                                        // A single entry such as 2 is kept and means blackMarket.
                                        // An empty list, several entries or an entry that isn't a
                                        // number all give 0.
                                        onlySource_ = sources.size() == 1 ? int(sources.front().value_or(0)) : 0;
                                    }),
                            {.withAnimi = false});
    }
    void onTabChosen() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        // A skin set in SkinHouse::centredSkin takes precedence over the one the player wears.
        const int64_t first = SkinHouse::centredSkin ? SkinHouse::centredSkin : PD::user.skinID;
        const Item* item = GD::items[first];
        // The id may belong to one form of a themed skin, while the list is searched by the id of
        // the theme. If form 5012 had `nitheme` 501, for example, 501 would be looked up.
        const int64_t themedSkin = item ? item->fields["nitheme"].integer() : 0;
        nextChosen_ = themedSkin ? themedSkin : first;
        // false makes the list scroll to that skin. The other callers pass true, so that the
        // player keeps his place.
        request(false);
    }

private:
    void request(bool keepsPlace) {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("fight_list", {}, ifValid(this, [this, keepsPlace](const Reply& reply) {
                                    if (!reply.ok()) return TipMg::showTip(reply.message());
                                    applyList(reply.data()["list"], keepsPlace);
                                }));
        });
    }
    void applyList(const Json& list, bool keepsPlace) {
        // The stored skins are cleared first, so that skins missing from the new list don't
        // linger.
        PD::clearSkinDatas();
        PD::addSkinList(list, "skinShop_develop");
        std::vector<FightSkin> loaded;
        for (const Json& row : list) loaded.emplace_back(row);
        PD::skinTips.skin = std::ranges::any_of(loaded, &FightSkin::canEvolve);
        Events::dispatch(TM::UPDATE_SKINSHOP);
        // Leaves before nextChosen_ is reset, so the wish is still there for the next load. The
        // page keeps what it showed.
        if (loaded.empty()) return;
        const int64_t next = nextChosen_ ? nextChosen_ : chosen_;
        nextChosen_ = 0;
        // The default skin is chosen only if it is first in the list.
        const auto found = next == kFirstSkin ? loaded.end() : std::ranges::find(loaded, next, &FightSkin::id);
        // The first skin stands in when the wanted one isn't in the list. It exists, because an
        // empty list has been ruled out above.
        const int index = found == loaded.end() ? 0 : int(found - loaded.begin());
        // Must precede show(): fill() compares with chosen_ to mark the cell, and `loaded` is
        // moved away by the next line.
        chosen_ = loaded[size_t(index)].id;
        skins_.show(std::move(loaded), keepsPlace ? UpdatePara{} : UpdatePara{.jumpTo = index});
        choose(chosen_);
    }

    // Loads the skins again, because the page may be outdated.
    void handleRefusal(const Reply& reply) {
        TipMg::showTip(reply.message());
        request(true);
    }

    void fill(ListCell& cell, const FightSkin& skin) {
        const Item* item = GD::items[skin.shownId];
        // A skin without an item in the table gets the frame of quality 1.
        const std::string quality = std::to_string(item ? item->quality : 1);
        cell.setPicture("frame", "fang" + quality + ".png");
        cell.setPicture("tou", "skin_head_" + std::to_string(skin.shownId) + ".png");
        cell.setPicture("level", "de_titlebg" + quality + ".png");
        cell.setText("level/num", std::to_string(skin.level) + "级");
        cell.setVisible("chosen", skin.id == chosen_);
        cell.setVisible("validTime", skin.endTime > 0);
        cell.setVisible("redPoint", skin.canEvolve());
        cell.setVisible("pool", skin.maxRecastLevel > 0);
        // The check avoids a division by zero for skins that can't be recast. A level of 3 out of
        // 4 gives 0.75, so the bar stands at 75.
        const double share = skin.maxRecastLevel > 0 ? skin.recastLevel / skin.maxRecastLevel : 0;
        cell.node<Bar>("water")->setPercent(100 * share);
        cell.setVisible("full", share >= 1);
    }

    // Points into the list's records, so the result must not be kept past a load. It is null
    // before the first list arrives.
    FightSkin* find() {
        auto& all = skins_.records();
        const auto found = std::ranges::find(all, chosen_, &FightSkin::id);
        return found == all.end() ? nullptr : &*found;
    }
    // Requires that chosen_ is in the list, as null would be dereferenced. Code that may run
    // before the first load checks find() instead.
    FightSkin& skin() { return *find(); }

    void choose(int64_t id) {
        // Compares with slotSkin_, not chosen_, because applyList() has already overwritten
        // chosen_ when it calls this. A reload of the same skin thus keeps the slot, while another
        // skin starts at slot 1.
        if (id != slotSkin_) slotNumber_ = 1;
        slotSkin_ = id;
        chosen_ = id;
        skins_.refresh();
        setVisible("mid", true);
        setVisible("right", true);
        showLevel();
        // With recasting in view, choosing a skin counts as opening its slots and is tracked.
        // Otherwise the slots are only kept up to date for a later switch.
        if (node("recast")->visible()) openSlots();
        else showSlots();
        showSnake();
    }

    void showSnake() {
        const FightSkin& shownSkin = skin();
        // Compares the shown form, since PD::user.skinID holds what is worn, not the id of the
        // theme. The pendant is drawn only on the worn skin.
        const bool worn = shownSkin.shownId == PD::user.skinID;
        AM::showSnake({.parent = node("skin"),
                       .skinID = shownSkin.shownId,
                       .scale = kSnakeScale,
                       .countScale = kLengthScale,
                       .headScale = kHeadScale,
                       .swingStateLoop = true,
                       .pendantID = worn ? PD::user.pendantID : 0});
        AM::setQuality(node<Image>("skinTag"), node<Image>("tagName"), node<Text>("skinName"), shownSkin.shownId);
        SkinHouse::showLentTime(*this, shownSkin.endTime);
        setVisible("playing", worn);
        setVisible("btn_setplay", !worn);
    }

    // --- Evolving
    void showRecasting(bool recast) {
        // The visibility set here is the only record of which half is open; choose() reads it back
        // from "recast".
        setVisible("evolve", !recast);
        setVisible("recast", recast);
        setVisible("bubbles", recast);
        node("switched")->setX(node(recast ? "xlbtn" : "jhbtn")->x());
        const Color on{11, 90, 85}, off{189, 238, 221};
        node<Text>("jhbtn/word")->setColor(recast ? off : on);
        node<Text>("xlbtn/word")->setColor(recast ? on : off);
    }

    void showLevel() {
        const FightSkin& shownSkin = skin();
        // At level 3 this reads "3级 → 4级", and at the last level just "3级".
        setText("evolve/level",
                std::to_string(shownSkin.level) +
                    (shownSkin.isFullyEvolved() ? "级" : "级 → " + std::to_string(shownSkin.level + 1) + "级"));
        setText("heading",
                shownSkin.isFullyEvolved() ? LG::skinHouse::currentAttributes : LG::skinHouse::afterEvolving);
        // A null pointer tells showAttributes() that there is no next level to compare with.
        SkinHouse::showAttributes(node<ScrollView>("attributes"), attribute_, shownSkin.attributes, 0,
                                  shownSkin.isFullyEvolved() ? nullptr : &shownSkin.nextAttributes);
        setVisible("maxText", shownSkin.isFullyEvolved());
        setVisible("JHNode", !shownSkin.isFullyEvolved());
        setVisible("JHNode/pieces", shownSkin.pieces.need > 0);
        SkinHouse::showPieces(ByName(node("JHNode/pieces")), shownSkin.pieces);
        node<Text>("JHNode/pieces/count")->setColor(shownSkin.pieces.enough() ? kTextColor : kShort);
        // There is room for one currency only. Gold is shown if any is needed, otherwise diamonds;
        // with neither, the price is hidden.
        const bool gold = shownSkin.gold > 0;
        setVisible("price", gold || shownSkin.diamonds > 0);
        setPicture("coin", gold ? "hall/money_1.png" : "hall/money_2.png");
        setText("price/num", std::to_string(gold ? shownSkin.gold : shownSkin.diamonds));
    }

    void evolve() {
        // A copy, because the reply handlers need the level and price that were paid, and the
        // record may be replaced by a load before they run.
        const FightSkin evolvedSkin = skin();
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(evolvedSkin.id));
        if (!AM::getButtonState()) return;
        // The price in this record belongs to the previous level, so a tap only loads the list
        // again.
        if (evolvedSkin.outdated) return request(true);
        if (evolvedSkin.endTime > 0) return TipMg::showTip(LG::skinHouse::tipDevelop);
        // || stops at the first shortage, so the player gets one tip even if both currencies are
        // short. The pieces are checked last.
        if (AM::moneyNoEnoughTip(parent(), AM::Money::gold, double(evolvedSkin.gold)) ||
            AM::moneyNoEnoughTip(parent(), AM::Money::diamonds, double(evolvedSkin.diamonds)))
            return;
        const Item* pieces = GD::items[evolvedSkin.pieces.item];
        if (evolvedSkin.pieces.held < evolvedSkin.pieces.need)
            return TipMg::showTip((pieces ? pieces->itemName : "") + LG::noJinhua);
        AM::playSound("sound/skinEvolve.mp3");
        // Themed skins use a request of their own. The level is sent along with the id, so the
        // request says which step was meant.
        Machine::claim(
            node("developBtn"), evolvedSkin.themed ? "ni_skin_upgrade" : "skinUpgrade",
            {{"skinId", evolvedSkin.id}, {"lv", evolvedSkin.level}},
            {.apply =
                 [evolvedSkin](const Reply& reply) {
                     if (!reply.ok()) return;
                     // The costs are passed as negative amounts, taken from the copy: an evolution
                     // for 500 gold passes -500.
                     PD::setCoin(-double(evolvedSkin.gold), true);
                     PD::setDiamond(-double(evolvedSkin.diamonds), true);
                     // An evolution shows no popup about the dress value.
                     UpDressMg::storeAndShowLater(reply.data()["dressInfo"]);
                 },
             .show =
                 [this, evolvedSkin](const Reply& reply) {
                     if (!reply.ok()) return handleRefusal(reply);
                     const Item* item = GD::items[evolvedSkin.shownId];
                     TipMg::showTip(AM::formatText(LG::skinHouse::evolved,
                                                   {item ? AM::plainName(item->itemName) : "", evolvedSkin.level + 1}));
                     for (const auto& [place, clip] :
                          {std::pair{"glow", "animation_xia"}, {"shine", "animation_shang"}})
                         AM::addSpine(node(place), "spine/skinShop/upgradeSkin/pfsj_sj",
                                      {.playName = clip, .pos = Vec2{}, .loop = false, .autoRemove = true});
                     if (reply.data()["is_new"].flag())
                         AM::checkEvaluateSave(evolvedSkin.themed ? PD::evaluateType::nichang : PD::evaluateType::skin);
                     // Covers the time until the request below is answered, or longer if it fails.
                     // New records start with the flag off, so a successful load clears it.
                     for (FightSkin& each : skins_.records()) each.outdated |= each.id == evolvedSkin.id;
                     request(true);
                 }});
    }

    // --- Recasting
    const Recast::Slot* slot() const {
        // Points into slots_, which showSlots() replaces, so the result must not be kept across a
        // redraw. It is null if the skin has no slot with this number.
        const auto found = std::ranges::find(slots_, slotNumber_, &Recast::Slot::number);
        return found == slots_.end() ? nullptr : &*found;
    }
    static const PlainRow* attributeOf(const Json& id) {
        // Callers take null to mean that there is no attribute, which is how closed slots and
        // missing offers are drawn.
        return id.exists() ? GD::skinRecasting[id.integer()] : nullptr;
    }

    // For slots opened by the player. A roll and a tap on a row call showSlots() directly and
    // aren't tracked as a click on the skin.
    void openSlots() {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(chosen_));
        showSlots();
    }
    void showSlots() {
        // Parsed again each time, so entries written by storeSlot() show up. This invalidates
        // pointers obtained from slot().
        slots_ = Recast::slotsOf(chosen_, skin().slots);
        setVisible("none", slots_.empty());
        setVisible("casting", !slots_.empty());
        auto host = node("slots");
        // All rows are built anew, so a node found earlier under "slots" is stale after this.
        host->removeChildren();
        for (int i = 1; i <= kSlots; ++i) setVisible("bubble_" + std::to_string(i), i <= int(slots_.size()));
        for (const Recast::Slot& recastSlot : slots_) {
            Ref<Node> row = slot_->clone();
            row->setName("slot_" + std::to_string(recastSlot.number));
            // Slot 1 lies at y = 502 + 20 = 522, slot 2 at 466 and slot 4 at 354.
            row->setPosition({0, kFirstSlot + 20 - kSlotStep * (recastSlot.number - 1)});
            host->addChild(row);
            fillSlot(ByName(row.get()), recastSlot);
            const PlainRow* attribute = attributeOf(recastSlot.entry["id"]);
            const ByName bubble(node("bubble_" + std::to_string(recastSlot.number)));
            bubble.setPicture("icon", attribute ? (*attribute)["icon"].text() : "lotus/padlock");
            bubble.node("ring")->setTint(attribute ? paler(Recast::quality(*attribute).color) : Color{200, 220, 230});
            // A closed slot gets no handler, so a tap can't choose it.
            if (recastSlot.isOpen())
                row->onClick([this, number = recastSlot.number] {
                    // showSlots() removes the very row whose handler is running, so the redraw is
                    // put off until the handler has returned. The number is copied for the same
                    // reason.
                    after(0, [this, number] {
                        slotNumber_ = number;
                        showSlots();
                    });
                });
        }
        showBoxes();
    }
    void fillSlot(const ByName& row, const Recast::Slot& recastSlot) const {
        const PlainRow* attribute = attributeOf(recastSlot.entry["id"]);
        row.setVisible("open", attribute);
        row.setVisible("closed", !attribute);
        if (!attribute) {
            row.setPicture("bg", "lotus/slot-closed");
            row.setText("lockTxt", AM::formatText(LG::skinHouse::opensAt, {recastSlot.unlockLevel}));
            // Everything below dereferences `attribute`.
            return;
        }
        row.setPicture("bg", recastSlot.number == slotNumber_ ? "lotus/slot-chosen" : "lotus/slot");
        row.setPicture("quality", "img_xl_quality_" + (*attribute)["type"].text() + ".png");
        row.setPicture("icon", (*attribute)["icon"].text() + ".png");
        row.setText("desc", (*attribute)["describe"].text());
        row.setText("value", Recast::valueText(*attribute, recastSlot.entry["picture"]));
        row.setText("dvalue", "👗 +" + (*attribute)["totalDressNum"].text());
        for (const char* text : {"desc", "value"}) row.node<Text>(text)->setColor(Recast::quality(*attribute).color);
    }

    // The prefix "cur" or "new" selects the box, whose nodes share the same endings, such as
    // "curVal" and "newVal". Without an attribute the placeholders replace the text, and the
    // colour is reset, as a previous attribute may have changed it.
    void showBox(const std::string& prefix, const PlainRow* attribute, const Json& amount) {
        setVisible(prefix + "Icon", attribute);
        setText(prefix + "Val", attribute ? Recast::valueText(*attribute, amount) : kNoValue);
        setText(prefix + "Desc", attribute ? (*attribute)["describe"].text() : kNoText);
        setText(prefix + "Dvalue",
                "👗 " + (attribute ? "+" + (*attribute)["totalDressNum"].text() : std::string(kNoText)));
        if (attribute) setPicture(prefix + "Icon", (*attribute)["icon"].text() + ".png");
        for (const char* text : {"Val", "Desc"})
            node<Text>(prefix + text)->setColor(attribute ? Recast::quality(*attribute).color : kTextColor);
    }
    void showBoxes() {
        const Recast::Slot* chosenSlot = slot();
        // Without a chosen slot an empty entry is used, so both boxes fall back to their
        // placeholders.
        const Json entry = chosenSlot ? chosenSlot->entry : Json();
        const PlainRow *current = attributeOf(entry["id"]), *offered = attributeOf(entry["upgradeId"]);
        showBox("cur", current, entry["picture"]);
        showBox("new", offered, entry["upgradePicture"]);
        const bool isLegendary = offered && (*offered)["type"].integer() == kLegendaryQuality;  // has a dark background
        setPicture("new", isLegendary ? "lotus/then" : "lotus/then-plain");
        for (const char* text : {"newTitle", "newDvalue"})
            node<Text>(text)->setColor(isLegendary ? Color{255, 233, 192} : Color{11, 90, 85});
        // From quality 2 to 4 the gain is 2 and the up arrow shows; from 4 to 3 it is -1 and the
        // down arrow shows. With equal qualities, or with one attribute missing, both are hidden.
        const int64_t qualityGain =
            current && offered ? (*offered)["type"].integer() - (*current)["type"].integer() : 0;
        setVisible("upImg", qualityGain > 0);
        setVisible("downImg", qualityGain < 0);
        // Exactly one of the two rolling buttons is visible, and roll() relies on that to find the
        // one that was tapped. Saving is possible only while something is offered.
        setVisible("refreshBtn", !offered);
        setVisible("goRefreshBtn", offered);
        setVisible("changeBtn", offered);
        showStones();
    }
    void showStones() {
        // A change in the bag can trigger this before any skin is loaded, hence the check of
        // find().
        const Recast::Slot* chosenSlot = find() ? slot() : nullptr;
        const PlainRow* attribute = chosenSlot ? attributeOf(chosenSlot->entry["id"]) : nullptr;
        if (!attribute) return;
        // The field holds the item and the amount needed, split by "|". For "1234|3" and 5 such
        // items in the bag, the text is "5/3".
        const auto cost = AM::splitStrI((*attribute)["CostItem"].text(), "|");
        setText("owned", std::to_string(BD::GetBackpackCountByItemId(int64_t(cost.front().value_or(0)))) + "/" +
                             Json(cost.back().value_or(0)).text());
    }

    // Asks first if the roll would discard a better attribute.
    void askToRoll() {
        // The offset tells the actions apart: for skin 57 a roll is tracked as 10057 and a save as
        // 20057.
        Machine::trackPage(kRecastPage, GPD::TYPE_CLICK, std::to_string(kRolled + chosen_));
        if (skin().endTime > 0) return TipMg::showTip(LG::skinHouse::tipDevelop);
        const Recast::Slot* chosenSlot = slot();
        if (!chosenSlot || !chosenSlot->isOpen()) return TipMg::showTip(LG::skinHouse::opensFirst);
        const PlainRow *current = attributeOf(chosenSlot->entry["id"]),
                       *offered = attributeOf(chosenSlot->entry["upgradeId"]);
        // Only a strictly better offer is worth a question. With quality 2 and an offer of 3 the
        // dialog appears; with 3 and 3 the roll starts at once.
        if (!current || !offered || (*offered)["type"].integer() <= (*current)["type"].integer()) return roll();
        // Both answers act: confirming saves the offer, and the other button rolls again and gives
        // it up.
        DialogMg::showDialog(LG::skinHouse::dropBetter, {.showType = DialogMg::custom,
                                                         .func = ifValid(this, [this] { save(); }),
                                                         .func2 = ifValid(this, [this] { roll(); }),
                                                         .cofirmText = LG::skinHouse::replace,
                                                         .cancelText = LG::skinHouse::continueRolling});
    }
    // The player may have chosen another skin or slot since the request.
    void storeSlot(int64_t id, int number, const Json& entry) {
        // Found by the id from the time of the request, not by chosen_. If a load has since
        // removed the skin, the entry is dropped.
        auto& all = skins_.records();
        if (auto found = std::ranges::find(all, id, &FightSkin::id); found != all.end())
            found->slots.set(std::to_string(number), entry);
    }
    // The rolled attribute is included, so that the server can refuse a tap on an outdated page.
    Json slotRequest() const {
        // Rolling and saving send the same fields. They come from slots_, so they describe what
        // the player sees.
        const Json entry = slot() ? slot()->entry : Json();
        return {{"skinId", chosen_},
                {"res", slotNumber_},
                {"upgradeId", entry["upgradeId"].integer()},
                {"upgradePicture", entry["upgradePicture"].integer()}};
    }
    void roll() {
        Machine::claim(node(node("refreshBtn")->visible() ? "refreshBtn" : "goRefreshBtn"), "upgradeEntry",
                       slotRequest(), {.show = [this, id = chosen_, number = slotNumber_](const Reply& reply) {
                           if (!reply.ok()) return handleRefusal(reply);
                           // Stored before the check below, so the result isn't lost when the
                           // player has moved on to another skin; it appears when he returns.
                           storeSlot(id, number, reply.data());
                           if (id != chosen_) return;
                           showSlots();
                           AM::addSpine(node("eff"), "spine/skinShop/attribute/xl_fuguang",
                                        {.pos = Vec2{}, .loop = false, .autoRemove = true});
                           for (const std::string& name : {std::string("new"), "bubble_" + std::to_string(number)}) {
                               // The node's own scale is read first, and the animation ends there.
                               // At a scale of 1 it starts from 0.6 and grows back in 0.25
                               // seconds.
                               const double size = node(name)->scaleX();
                               node(name)->setScale(size * 0.6);
                               node(name)->run(Act::ease(Ease::backOut, Act::scaleTo(kPopSeconds, size)));
                           }
                       }});
    }
    void save() {
        Machine::trackPage(kRecastPage, GPD::TYPE_CLICK, std::to_string(kSaved + chosen_));
        // `apply` creates the function and `show` calls it. The two lambdas are separate objects,
        // so they share it through this pointer.
        auto showDressGain = std::make_shared<std::function<void()>>();
        Machine::claim(node("changeBtn"), "replaceEntry", slotRequest(),
                       {.apply =
                            [showDressGain](const Reply& reply) {
                                // Calling an empty std::function throws, so the conditions have to
                                // match: it is filled on success only, and `show` returns on
                                // failure before the call.
                                if (reply.ok())
                                    *showDressGain = UpDressMg::storeAndShowLater(reply.data()["dressInfo"]);
                            },
                        .show =
                            [this, id = chosen_, number = slotNumber_, showDressGain](const Reply& reply) {
                                if (!reply.ok()) return handleRefusal(reply);
                                storeSlot(id, number, reply.data());
                                auto& all = skins_.records();
                                // Updated before refresh(), so that the bar in the skin's cell is
                                // drawn with the new level.
                                if (auto found = std::ranges::find(all, id, &FightSkin::id); found != all.end())
                                    found->recastLevel = reply.data()["holeLevel"].number();
                                skins_.refresh();
                                // If another skin has been chosen meanwhile, its slots are already
                                // on screen and aren't redrawn.
                                if (id == chosen_) openSlots();
                                (*showDressGain)();
                                TipMg::showTip(LG::skinHouse::saved);
                                // Looked up only now, because openSlots() has replaced the rows.
                                // The result is null if the shown skin has no slot with this
                                // number.
                                auto row = node("slots")->child("slot_" + std::to_string(number));
                                if (row)
                                    AM::addSpine(row, "spine/skinShop/attribute/xl_saoguang",
                                                 {.loop = false, .autoRemove = true});
                            }});
    }
    void openStoneSource() {
        constexpr int kMarket = 7;
        // 0 also holds until the "holeConf" reply arrives, so the panel with the choice of sources
        // opens in that case too.
        if (!onlySource_) {
            Panels::open("AttributeAcquire", {}, parent());
            return;
        }
        AM::playSound(TM::CLICK_BUT);
        if (onlySource_ == blackMarket) AM::jumpSkinDebrisPanel(0, kMarket);
        if (onlySource_ == shop) Panels::open("revivePanel", {}, parent());
    }

    ListOf<FightSkin> skins_;
    // The `id` of a record, not its `shownId`; 0 until a list has been loaded.
    int64_t chosen_ = 0;
    int64_t nextChosen_ = 0;  // the skin to choose when the list is loaded; 0: chosen_ stays
    int64_t slotSkin_ = 0;    // the skin to which slotNumber_ belongs
    // Parsed from the chosen record by showSlots(). Changes belong in the record, as the next
    // redraw overwrites this.
    std::vector<Recast::Slot> slots_;
    // Counts from 1, like the names of the rows and bubbles.
    int slotNumber_ = 1;
    int onlySource_ = 0;  // a StoneSource, if there is only one; otherwise 0
    // These references keep the detached templates alive.
    Ref<Node> attribute_, slot_;
};
}  // namespace

Ref<HousePage> makeEvolvePage() { return make<EvolvePage>(); }
