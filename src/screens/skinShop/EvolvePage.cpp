// Skins evolve by their pieces, and what their slots hold is recast: the owned ones stand at the left as tiles.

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
constexpr int kPage = 1200104, kRecastPage = 1200106, kSlots = 4, kLegend = 4, kFirstSkin = 1, kRolled = 10000,
              kSaved = 20000;
constexpr double kSnakeScale = 1.6, kHeadScale = 1.15, kLengthScale = 1.15, kSlotStep = 56, kFirstSlot = 502,
                 kPopSeconds = 0.25, kUnderEdge = 40;
constexpr Color kUnknown{79, 81, 147}, kShort{222, 53, 19};
constexpr const char *kNoValue = "+??", *kNoText = "????";
enum StoneSource { ad = 1, blackMarket, shop };

Color paler(Color color) {
    auto half = [](uint8_t part) { return uint8_t((part + 255) / 2); };
    return {half(color.r), half(color.g), half(color.b)};
}

struct FightSkin {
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
        for (const Json& one : row["curAttr"]) now.emplace_back(int(one["id"].integer()), one["addition"]);
        for (const Json& one : row["nextAttr"]) then.emplace_back(int(one["id"].integer()), one["addition"]);
    }
    bool isFullyEvolved() const { return level >= maxLevel; }
    bool ready() const {
        return !isFullyEvolved() && pieces.held >= pieces.need && PD::user.coin >= double(gold) &&
               PD::user.diamond >= double(diamonds);
    }
    int64_t id, shownId, gold, diamonds, endTime;  // shown: the form of a themed skin that is worn
    int level, maxLevel;
    bool themed;
    SkinHouse::Pieces pieces;
    ThemedSkin::Attributes now, then;
    Json slots;  // by their number
    double recastLevel, maxRecastLevel;
    bool outdated = false;  // it has evolved since, and costs more now
};

class EvolvePage : public HousePage {
public:
    void onEnter() override {
        load("skinshop/csb/develop.csb");
        AM::fitBg(node("sky"));
        AM::setPos(node("left"), {-1, 0});
        AM::setPos(node("right"), {1, 0});
        node("side")->setScale(1, AM::getDisplaySize().height / node("side")->height());
        SkinHouse::stretchList(node("list"));
        SkinHouse::avoidNotch(node("side"), node("list"), Stage::safeArea().x - kUnderEdge);
        attribute_ = node("attribute")->detach();
        slot_ = node("slot")->detach();
        skins_.build({.host = node("list"),
                      .layout = "skinshop/csb/jh_unlockCell.csb",
                      .columns = 2,
                      .gap = {21, 25},
                      .first = 14,
                      .last = 14},
                     [this](ListCell& cell, const FightSkin& one) { fill(cell, one); });
        skins_.onClick([this](const FightSkin& one, int) {
            if (one.id != chosen_) choose(one.id);
        });
        // But for evolving, these make no click.
        node("jhbtn")->onClick([this] { showRecasting(false); });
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
        for (int i = 1; i <= kSlots; ++i)
            node("bubble_" + std::to_string(i))
                ->run(Act::forever(Act::sequence({Act::ease(Ease::sineInOut, Act::moveBy(1.4 + 0.2 * i, {0, 10})),
                                                  Act::ease(Ease::sineInOut, Act::moveBy(1.4 + 0.2 * i, {0, -10}))})));
        listen(TM::UPDATE_SKIN, [this] {
            if (find()) showSnake();
        });
        listen(TM::ACCOUNT_RELOADED, [this] {
            if (visibleInTree()) request(true);
        });
        listen(BD::KEY::BAG_ITEM_REFRESH_COUNT, [this] { showStones(); });
        showRecasting(false);
        setVisible("mid", false);
        setVisible("right", false);
        Machine::requestMsg("holeConf", {},
                            ifValid(this,
                                    [this](const Reply& reply) {
                                        if (!reply.ok()) return TipMg::showTip(reply.message());
                                        const auto ways = AM::splitStrI(reply.data()["type"].text());
                                        onlySource_ = ways.size() == 1 ? int(ways.front().value_or(0)) : 0;
                                    }),
                            {.withAnimi = false});
    }
    void onTabChosen() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        const int64_t first = SkinHouse::centredSkin ? SkinHouse::centredSkin : PD::user.skinID;
        const Item* item = GD::items[first];
        const int64_t family = item ? item->fields["nitheme"].integer() : 0;
        nextChosen_ = family ? family : first;
        request(false);
    }

private:
    void request(bool stays) {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("fight_list", {}, ifValid(this, [this, stays](const Reply& reply) {
                                    if (!reply.ok()) return TipMg::showTip(reply.message());
                                    PD::clearSkinDatas();
                                    PD::addSkinList(reply.data()["list"], "skinShop_develop");
                                    std::vector<FightSkin> all;
                                    for (const Json& row : reply.data()["list"]) all.emplace_back(row);
                                    PD::skinTips.skin = std::ranges::any_of(all, &FightSkin::ready);
                                    Events::dispatch(TM::UPDATE_SKINSHOP);
                                    if (all.empty()) return;
                                    // The skin that everybody has is chosen only where it stands first.
                                    const int64_t next = nextChosen_ ? std::exchange(nextChosen_, 0) : chosen_;
                                    const auto found =
                                        next == kFirstSkin ? all.end() : std::ranges::find(all, next, &FightSkin::id);
                                    const int place = found == all.end() ? 0 : int(found - all.begin());
                                    chosen_ = all[size_t(place)].id;
                                    skins_.show(std::move(all), stays ? UpdatePara{} : UpdatePara{.jumpTo = place});
                                    choose(chosen_);
                                }));
        });
    }

    // What was on the page is no longer so, or nobody knows.
    void handleRefusal(const Reply& reply) {
        TipMg::showTip(reply.message());
        request(true);
    }

    void fill(ListCell& cell, const FightSkin& one) {
        const Item* item = GD::items[one.shownId];
        const std::string quality = std::to_string(item ? item->quality : 1);
        cell.setPicture("frame", "fang" + quality + ".png");
        cell.setPicture("tou", "skin_head_" + std::to_string(one.shownId) + ".png");
        cell.setPicture("level", "de_titlebg" + quality + ".png");
        cell.setText("level/num", std::to_string(one.level) + "级");
        cell.setVisible("chosen", one.id == chosen_);
        cell.setVisible("validTime", one.endTime > 0);
        cell.setVisible("redPoint", one.ready());
        cell.setVisible("pool", one.maxRecastLevel > 0);
        const double share = one.maxRecastLevel > 0 ? one.recastLevel / one.maxRecastLevel : 0;
        cell.node<Bar>("water")->setPercent(100 * share);
        cell.setVisible("full", share >= 1);
    }

    FightSkin* find() {
        auto& all = skins_.records();
        const auto found = std::ranges::find(all, chosen_, &FightSkin::id);
        return found == all.end() ? nullptr : &*found;
    }
    FightSkin& skin() { return *find(); }

    void choose(int64_t id) {
        if (id != std::exchange(slotSkin_, id)) number_ = 1;
        chosen_ = id;
        skins_.refresh();
        setVisible("mid", true);
        setVisible("right", true);
        showLevel();
        node("recast")->visible() ? openSlots() : showSlots();
        showSnake();
    }

    void showSnake() {
        const FightSkin& one = skin();
        const bool worn = one.shownId == PD::user.skinID;
        AM::showSnake({.parent = node("skin"),
                       .skinID = one.shownId,
                       .scale = kSnakeScale,
                       .countScale = kLengthScale,
                       .headScale = kHeadScale,
                       .swingStateLoop = true,
                       .pendantID = worn ? PD::user.pendantID : 0});
        AM::setQuality(node<Image>("skinTag"), node<Image>("tagName"), node<Text>("skinName"), one.shownId);
        SkinHouse::showLentTime(*this, one.endTime);
        setVisible("playing", worn);
        setVisible("btn_setplay", !worn);
    }

    // --- Evolving
    void showRecasting(bool recast) {
        setVisible("evolve", !recast);
        setVisible("recast", recast);
        setVisible("bubbles", recast);
        node("switched")->setX(node(recast ? "xlbtn" : "jhbtn")->x());
        const Color on{11, 90, 85}, off{189, 238, 221};
        node<Text>("jhbtn/word")->setColor(recast ? off : on);
        node<Text>("xlbtn/word")->setColor(recast ? on : off);
    }

    void showLevel() {
        const FightSkin& one = skin();
        setText("evolve/level", std::to_string(one.level) +
                                    (one.isFullyEvolved() ? "级" : "级 → " + std::to_string(one.level + 1) + "级"));
        setText("heading", one.isFullyEvolved() ? LG::skinHouse::currentAttributes : LG::skinHouse::afterEvolving);
        SkinHouse::showAttributes(node<ScrollView>("attributes"), attribute_, one.now, 0,
                                  one.isFullyEvolved() ? nullptr : &one.then);
        setVisible("maxText", one.isFullyEvolved());
        setVisible("JHNode", !one.isFullyEvolved());
        setVisible("JHNode/pieces", one.pieces.need > 0);
        SkinHouse::showPieces(ByName(node("JHNode/pieces")), one.pieces);
        node<Text>("JHNode/pieces/count")->setColor(one.pieces.enough() ? kUnknown : kShort);
        const bool gold = one.gold > 0;
        setVisible("price", gold || one.diamonds > 0);
        setPicture("coin", gold ? "hall/money_1.png" : "hall/money_2.png");
        setText("price/num", std::to_string(gold ? one.gold : one.diamonds));
    }

    void evolve() {
        const FightSkin one = skin();
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(one.id));
        if (!AM::getButtonState()) return;
        if (one.outdated) return request(true);
        if (one.endTime > 0) return TipMg::showTip(LG::skinHouse::tipDevelop);
        if (AM::moneyNoEnoughTip(parent(), AM::Money::gold, double(one.gold)) ||
            AM::moneyNoEnoughTip(parent(), AM::Money::diamonds, double(one.diamonds)))
            return;
        const Item* pieces = GD::items[one.pieces.item];
        if (one.pieces.held < one.pieces.need) return TipMg::showTip((pieces ? pieces->itemName : "") + LG::noJinhua);
        AM::playSound("sound/skinEvolve.mp3");
        Machine::claim(
            node("developBtn"), one.themed ? "ni_skin_upgrade" : "skinUpgrade", {{"skinId", one.id}, {"lv", one.level}},
            {.apply =
                 [one](const Reply& reply) {
                     if (!reply.ok()) return;
                     PD::setCoin(-double(one.gold), true);
                     PD::setDiamond(-double(one.diamonds), true);
                     UpDressMg::storeAndShowLater(reply.data()["dressInfo"]);  // booked; no popup follows an evolution
                 },
             .show =
                 [this, one](const Reply& reply) {
                     if (!reply.ok()) return handleRefusal(reply);
                     const Item* item = GD::items[one.shownId];
                     TipMg::showTip(AM::formatText(LG::skinHouse::evolved,
                                                   {item ? AM::plainName(item->itemName) : "", one.level + 1}));
                     for (const auto& [place, clip] :
                          {std::pair{"glow", "animation_xia"}, {"shine", "animation_shang"}})
                         AM::addSpine(node(place), "spine/skinShop/upgradeSkin/pfsj_sj",
                                      {.playName = clip, .pos = Vec2{}, .loop = false, .autoRemove = true});
                     if (reply.data()["is_new"].flag())
                         AM::checkEvaluateSave(one.themed ? PD::evaluateType::nichang : PD::evaluateType::skin);
                     for (FightSkin& each : skins_.records()) each.outdated |= each.id == one.id;
                     request(true);
                 }});
    }

    // --- Recasting
    const Recast::Slot* slot() const {
        const auto found = std::ranges::find(slots_, number_, &Recast::Slot::number);
        return found == slots_.end() ? nullptr : &*found;
    }
    static const PlainRow* attributeOf(const Json& id) {
        return id.exists() ? GD::skinRecasting[id.integer()] : nullptr;
    }

    void openSlots() {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(chosen_));
        showSlots();
    }
    void showSlots() {
        slots_ = Recast::slotsOf(chosen_, skin().slots);
        setVisible("none", slots_.empty());
        setVisible("casting", !slots_.empty());
        auto host = node("slots");
        host->removeChildren();
        for (int i = 1; i <= kSlots; ++i) setVisible("bubble_" + std::to_string(i), i <= int(slots_.size()));
        for (const Recast::Slot& one : slots_) {
            Ref<Node> row = slot_->clone();
            row->setName("slot_" + std::to_string(one.number));
            row->setPosition({0, kFirstSlot + 20 - kSlotStep * (one.number - 1)});
            host->addChild(row);
            fillSlot(ByName(row.get()), one);
            const PlainRow* held = attributeOf(one.entry["id"]);
            const ByName bubble(node("bubble_" + std::to_string(one.number)));
            bubble.setPicture("icon", held ? (*held)["icon"].text() : "lotus/padlock");
            bubble.node("ring")->setTint(held ? paler(Recast::quality(*held).color) : Color{200, 220, 230});
            if (one.open())
                row->onClick([this, number = one.number] {
                    after(0, [this, number] {
                        number_ = number;
                        showSlots();
                    });
                });
        }
        showBoxes();
    }
    void fillSlot(const ByName& row, const Recast::Slot& one) const {
        const PlainRow* held = attributeOf(one.entry["id"]);
        row.setVisible("open", held);
        row.setVisible("closed", !held);
        row.setPicture("bg", !held ? "lotus/slot-closed" : one.number == number_ ? "lotus/slot-chosen" : "lotus/slot");
        if (!held) return row.setText("lockTxt", AM::formatText(LG::skinHouse::opensAt, {one.unlockLevel}));
        row.setPicture("quality", "img_xl_quality_" + (*held)["type"].text() + ".png");
        row.setPicture("icon", (*held)["icon"].text() + ".png");
        row.setText("desc", (*held)["describe"].text());
        row.setText("value", Recast::value(*held, one.entry["picture"]));
        row.setText("dvalue", "👗 +" + (*held)["totalDressNum"].text());
        for (const char* text : {"desc", "value"}) row.node<Text>(text)->setColor(Recast::quality(*held).color);
    }

    void showBox(const std::string& box, const PlainRow* attribute, const Json& amount) {
        setVisible(box + "Icon", attribute);
        setText(box + "Val", attribute ? Recast::value(*attribute, amount) : kNoValue);
        setText(box + "Desc", attribute ? (*attribute)["describe"].text() : kNoText);
        setText(box + "Dvalue", "👗 " + (attribute ? "+" + (*attribute)["totalDressNum"].text() : std::string(kNoText)));
        if (attribute) setPicture(box + "Icon", (*attribute)["icon"].text() + ".png");
        for (const char* text : {"Val", "Desc"})
            node<Text>(box + text)->setColor(attribute ? Recast::quality(*attribute).color : kUnknown);
    }
    void showBoxes() {
        const Recast::Slot* one = slot();
        const Json entry = one ? one->entry : Json();
        const PlainRow *now = attributeOf(entry["id"]), *then = attributeOf(entry["upgradeId"]);
        showBox("cur", now, entry["picture"]);
        showBox("new", then, entry["upgradePicture"]);
        const bool legend = then && (*then)["type"].integer() == kLegend;  // shines on dark ground
        setPicture("new", legend ? "lotus/then" : "lotus/then-plain");
        for (const char* text : {"newTitle", "newDvalue"})
            node<Text>(text)->setColor(legend ? Color{255, 233, 192} : Color{11, 90, 85});
        const int64_t better = now && then ? (*then)["type"].integer() - (*now)["type"].integer() : 0;
        setVisible("upImg", better > 0);
        setVisible("downImg", better < 0);
        setVisible("refreshBtn", !then);
        setVisible("goRefreshBtn", then);
        setVisible("changeBtn", then);
        showStones();
    }
    void showStones() {
        const Recast::Slot* one = find() ? slot() : nullptr;
        const PlainRow* now = one ? attributeOf(one->entry["id"]) : nullptr;
        if (!now) return;
        const auto cost = AM::splitStrI((*now)["CostItem"].text(), "|");
        setText("owned", std::to_string(BD::GetBackpackCountByItemId(int64_t(cost.front().value_or(0)))) + "/" +
                             Json(cost.back().value_or(0)).text());
    }

    // A better candidate is not thrown away without a question.
    void askToRoll() {
        Machine::trackPage(kRecastPage, GPD::TYPE_CLICK, std::to_string(kRolled + chosen_));
        if (skin().endTime > 0) return TipMg::showTip(LG::skinHouse::tipDevelop);
        const Recast::Slot* one = slot();
        if (!one || !one->open()) return TipMg::showTip(LG::skinHouse::opensFirst);
        const PlainRow *now = attributeOf(one->entry["id"]), *then = attributeOf(one->entry["upgradeId"]);
        if (!now || !then || (*then)["type"].integer() <= (*now)["type"].integer()) return roll();
        DialogMg::showDialog(LG::skinHouse::dropBetter, {.showType = DialogMg::custom,
                                                         .func = ifValid(this, [this] { save(); }),
                                                         .func2 = ifValid(this, [this] { roll(); }),
                                                         .cofirmText = LG::skinHouse::replace,
                                                         .cancelText = LG::skinHouse::continueRolling});
    }
    // A reply belongs to the skin and the slot that it was asked for.
    void storeSlot(int64_t id, int number, const Json& entry) {
        auto& all = skins_.records();
        if (auto found = std::ranges::find(all, id, &FightSkin::id); found != all.end())
            found->slots.set(std::to_string(number), entry);
    }
    // The chosen slot, and the offer that the player decides about.
    Json slotRequest() const {
        const Json entry = slot() ? slot()->entry : Json();
        return {{"skinId", chosen_},
                {"res", number_},
                {"upgradeId", entry["upgradeId"].integer()},
                {"upgradePicture", entry["upgradePicture"].integer()}};
    }
    void roll() {
        Machine::claim(node(node("refreshBtn")->visible() ? "refreshBtn" : "goRefreshBtn"), "upgradeEntry",
                       slotRequest(), {.show = [this, id = chosen_, number = number_](const Reply& reply) {
                           if (!reply.ok()) return handleRefusal(reply);
                           storeSlot(id, number, reply.data());
                           if (id != chosen_) return;
                           showSlots();
                           AM::addSpine(node("eff"), "spine/skinShop/attribute/xl_fuguang",
                                        {.pos = Vec2{}, .loop = false, .autoRemove = true});
                           for (const std::string& one : {std::string("new"), "bubble_" + std::to_string(number)}) {
                               const double size = node(one)->scaleX();
                               node(one)->setScale(size * 0.6);
                               node(one)->run(Act::ease(Ease::backOut, Act::scaleTo(kPopSeconds, size)));
                           }
                       }});
    }
    void save() {
        Machine::trackPage(kRecastPage, GPD::TYPE_CLICK, std::to_string(kSaved + chosen_));
        auto risen = std::make_shared<std::function<void()>>();
        Machine::claim(node("changeBtn"), "replaceEntry", slotRequest(),
                       {.apply =
                            [risen](const Reply& reply) {
                                if (reply.ok()) *risen = UpDressMg::storeAndShowLater(reply.data()["dressInfo"]);
                            },
                        .show =
                            [this, id = chosen_, number = number_, risen](const Reply& reply) {
                                if (!reply.ok()) return handleRefusal(reply);
                                storeSlot(id, number, reply.data());
                                auto& all = skins_.records();
                                if (auto found = std::ranges::find(all, id, &FightSkin::id); found != all.end())
                                    found->recastLevel = reply.data()["holeLevel"].number();
                                skins_.refresh();
                                if (id == chosen_) openSlots();
                                (*risen)();
                                TipMg::showTip(LG::skinHouse::saved);
                                auto row = node("slots")->child("slot_" + std::to_string(number));
                                if (row)
                                    AM::addSpine(row, "spine/skinShop/attribute/xl_saoguang",
                                                 {.loop = false, .autoRemove = true});
                            }});
    }
    void openStoneSource() {
        constexpr int kMarket = 7;
        if (!onlySource_) return void(Panels::open("AttributeAcquire", {}, parent()));
        AM::playSound(TM::CLICK_BUT);
        if (onlySource_ == blackMarket) AM::jumpSkinDebrisPanel(0, kMarket);
        if (onlySource_ == shop) Panels::open("revivePanel", {}, parent());
    }

    ListOf<FightSkin> skins_;
    int64_t chosen_ = 0, nextChosen_ = 0,
            slotSkin_ = 0;             // wanted: to be chosen in the next list; numbered: whose slot is chosen
    std::vector<Recast::Slot> slots_;  // of the chosen skin
    int number_ = 1, onlySource_ = 0;  // the chosen slot; the one way to more stones, when there is only one
    Ref<Node> attribute_, slot_;
};
}  // namespace

Ref<HousePage> makeEvolvePage() { return make<EvolvePage>(); }
