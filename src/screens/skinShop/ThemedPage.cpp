// Themed skins: unlocked with their pieces, advanced petal by petal, and awoken to the next form.

#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/Routing.h"
#include "src/features/rewards/GetSkinPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/features/shop/Shop.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/ScrollGrid.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Loading.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/skinShop/Texts.h"
#include "src/screens/skinShop/ThemedSkin.h"

namespace {
constexpr int kPage = 1602300, kThemedNames = 10000, kPetals = 5, kFirstQuality = 6;
constexpr int kGold = 6, kStone = 45023, kDrop = 45024;
constexpr size_t kMaxSources = 2;  // that are shown
constexpr double kSnakeScale = 1.6, kHeadScale = 1.1, kLengthScale = 1.05, kShadowScale = 1.9, kOpenSeconds = 0.5;
constexpr int64_t kThousand = 1000;
constexpr Color kShade{255, 130, 200}, kShort{222, 53, 19}, kEnough{255, 226, 136}, kPaid{255, 255, 255};
enum ClickCode { advance = 1, overview, preview, awaken = 5, advanced = 10, awoke = 50 };

ThemedSkin::Attributes attributesIn(const Json& list) {
    ThemedSkin::Attributes all;
    for (const Json& one : list) all.emplace_back(int(one["id"].integer()), one["val"]);
    return all;
}
}  // namespace

ThemedSkin::Form::Form(const Json& row)
    : id(row["id"].integer()),
      dress(row["dressNum"].integer()),
      quality(int(row["quality"].integer())),
      attributes(attributesIn(row["attr"])) {}

ThemedSkin::Step::Step(const Json& row)
    : id(row["id"].integer()),
      dress(row["dressNum"].integer()),
      stones(row["cost_jinjie"].integer()),
      drops(row["cost_juexing"].integer()),
      gold(row["cost_gold"].integer()),
      quality(int(row["quality"].integer())),
      number(int(row["dan_id"].integer(1))),
      leadsToAwakening(row["isJueXing"].integer() != 0),
      attributes(attributesIn(row["attr"])) {}

ThemedSkin::ThemedSkin(const Json& row)
    : id(row["id"].integer()),
      realId(row["realId"].integer()),
      endTime(row["skinLab"][0]["expirationTime"].integer()),
      own(row["own"].integer() == 1),
      pieces{row["debrisId"].integer(), row["debris"].integer(), row["debrisNeed"].integer()},
      current(row["current"]),
      next(row["next"]) {
    for (const Json& way : row["way"]) sources.push_back(int(way.integer()));
    for (const Json& form : row["skinLab"]) forms.emplace_back(form);
    const PlainRow* names = GD::skinTheme[kThemedNames + id];
    name = names ? (*names)["name"].text() : "";
}

// One that is only lent is still to be unlocked.
ThemedSkin::State ThemedSkin::state() const {
    if (!own || endTime > 0) return locked;
    if (next.attributes.empty()) return complete;
    return current.leadsToAwakening ? awakenNext : advanceNext;
}

bool ThemedSkin::ready() const {
    switch (state()) {
        case locked:
            return pieces.enough();
        case complete:
            return false;
        default:
            return PD::packet.stepstone >= double(current.stones) && PD::packet.awaken >= double(current.drops) &&
                   PD::user.coin >= double(current.gold);
    }
}

size_t ThemedSkin::reachedForm() const {
    const auto found = std::ranges::find(forms, current.id, &Form::id);
    return own && found != forms.end() ? size_t(found - forms.begin()) : 0;
}

void SkinHouse::showAttributes(ScrollView* view, const Ref<Node>& sample, const ThemedSkin::Attributes& now,
                               int64_t dress, const ThemedSkin::Attributes* then, int64_t thenDress) {
    constexpr int kDress = 0;
    ThemedSkin::Attributes rows = now, more = then ? *then : ThemedSkin::Attributes();
    if (dress > 0) rows.insert(rows.begin(), {kDress, dress});
    if (dress > 0 && then) more.insert(more.begin(), {kDress, thenDress});
    fillGrid(view, sample, int(rows.size()), {.step = {0, 40}, .left = 199}, [&](Node* root, int i) {
        const ByName cell(root);
        const auto& [id, value] = rows[size_t(i)];
        const bool grows = size_t(i) < more.size();
        cell.setVisible("line", i % 2 == 0);
        if (auto tag = cell.maybe<Image>("tag")) tag->setPicture("de_tag" + std::to_string(id));
        cell.setText("name", AM::getPropAttributeName(id) + ":");
        cell.setText("curValue", AM::getPropAttributeType(id, value));
        cell.setVisible("jiantou", grows);
        cell.setVisible("nextValue", grows);
        if (grows) cell.setText("nextValue", AM::getPropAttributeType(id, more[size_t(i)].second));
        else cell.node("curValue")->setX(384);
    });
}

namespace {
class ThemedPage : public HousePage {
public:
    void onEnter() override {
        load("skinshop/csb/niChang.csb");
        AM::fitBg(node("sky"));
        AM::setPos(node("left"), {-1, 0});
        AM::setPos(node("right"), {1, 0});
        node("side")->setScale(1, AM::getDisplaySize().height / node("side")->height());
        SkinHouse::stretchList(node("list"));
        SkinHouse::bindDress(this, ByName(node("left")), 1);
        cost_ = node("cost")->detach();
        attribute_ = node("attribute")->detach();
        skins_.build({.host = node("list"), .layout = "skinshop/csb/nc_themeCell.csb"},
                     [this](ListCell& cell, const ThemedSkin& one) { fill(cell, one); });
        skins_.onClick([this](const ThemedSkin& one, int) {
            if (one.id != chosen_) choose(one.id);
        });
        onTap(
            "btn_previous", [this] { browse(-1); }, 0.2);
        onTap(
            "btn_next", [this] { browse(1); }, 0.2);
        onTap(
            "setplayBtn",
            [this] {
                SkinHouse::wear(
                    node("setplayBtn"), shownForm().id,
                    [this] {
                        showSnake();
                        AM::addSpine(node("switch"), "spine/skinShop/pf_qiehuan",
                                     {.pos = Vec2{}, .loop = false, .autoRemove = true});
                    },
                    "set_ni_skin");
            },
            0.2);
        onTap(
            "btn_sum",
            [this] {
                trackClick(overview);
                if (PD::tatolAddData["list"].isList()) Panels::open("TotalBonuses", {}, parent());
            },
            0.2);
        onTap(
            "btn_forms",
            [this] {
                trackClick(preview);
                Panels::open("qualityPreview", formsOf(skin()), parent());
            },
            0.2);
        for (size_t i = 0; i < kMaxSources; ++i)
            onTap(
                "btn_road_" + std::to_string(i + 1), [this, i] { AM::jumpSkinDebrisPanel(0, skin().sources[i]); }, 0.2);
        onTap(
            "btn_act", [this] { act(); }, 0.2);
        listen(TM::UPDATE_COIN, [this] {
            if (find()) show(skin().reachedForm());
        });
        listen(TM::UPDATE_NICHANGLIST, [this] {
            jumpToWorn_ = true;
            if (visibleInTree()) request();
        });
        listen(TM::ACCOUNT_RELOADED, [this] {
            if (visibleInTree()) request();
        });
        setVisible("mid", false);
        setVisible("right", false);
    }
    void onTabChosen() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        jumpToWorn_ = true;
        request();
    }

private:
    static void trackClick(int tapped) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(tapped)); }
    static Json formsOf(const ThemedSkin& one) {
        Json forms = Json::list();
        for (const auto& form : one.forms) forms.push({{"id", form.id}, {"dress", form.dress}});
        return {{"forms", forms}};
    }

    void request() {
        loadWithRetry(this, [this] { SkinHouse::loadThemed(this, [this] { applySkins(); }); });
    }
    void applySkins() {
        std::vector<ThemedSkin> all;
        for (const Json& row : SkinHouse::themedData["list"])
            if (row["skinLab"].size() > 0) all.emplace_back(row);
        PD::skinTips.niChang = std::ranges::any_of(all, &ThemedSkin::ready);
        const int64_t worn = SkinHouse::themedData["fighting"].integer();
        auto holds = [worn](const ThemedSkin& one) {
            return std::ranges::find(one.forms, worn, &ThemedSkin::Form::id) != one.forms.end();
        };
        Events::dispatch(TM::UPDATE_SKINSHOP);
        if (all.empty()) return;
        UpdatePara view;
        if (std::exchange(jumpToWorn_, false)) {
            const auto found = std::ranges::find_if(all, holds);
            view.jumpTo = found == all.end() ? 0 : int(found - all.begin());
            chosen_ = all[size_t(*view.jumpTo)].id;
        }
        skins_.show(std::move(all), view);
        if (find()) choose(chosen_);
    }

    void fill(ListCell& cell, const ThemedSkin& one) {
        const auto state = one.state();
        const bool chosen = one.id == chosen_;
        const int64_t head = one.own ? one.current.id : one.id;
        const int quality = one.own ? one.current.quality : kFirstQuality;
        cell.setPicture("bg", chosen ? "lotus/row-chosen" : "lotus/row");
        for (const char* light : {"glow", "glint"}) cell.setVisible(light, chosen);
        cell.setPicture("icon", "skin_head_" + std::to_string(head) + ".png");
        cell.node("icon")->setGrey(!one.own);
        cell.setPicture("grade", "de_titlebg" + std::to_string(quality) + ".png");
        cell.setText("grade/word", LG::niChangQuality::name(quality));
        cell.setText("name", one.name);
        cell.node<Text>("name")->setColor(chosen ? Color{138, 31, 68} : Color{255, 255, 255});
        cell.node<Text>("name")->setOutline(Color::hex(chosen ? 0xFFF6DC : 0x0B3347), 2);
        cell.setVisible("lacks", !one.own);
        cell.node<Text>("lacks")->setColor(chosen ? Color{122, 74, 96} : Color{189, 238, 221});
        cell.setVisible("mask", !one.own);
        cell.setVisible("validTime", one.own && one.endTime > 0);
        cell.setVisible("redPoint", one.ready());
        const int petals = state == ThemedSkin::complete ? kPetals : one.current.petals();
        for (int i = 1; i <= kPetals; ++i) {
            const std::string pip = "level_" + std::to_string(i);
            cell.setVisible(pip, one.own);
            cell.setPicture(pip, i <= petals ? "lotus/pip" : "lotus/pipo");
        }
    }

    const ThemedSkin* find() {
        const auto& all = skins_.records();
        const auto found = std::ranges::find(all, chosen_, &ThemedSkin::id);
        return found == all.end() ? nullptr : &*found;
    }
    const ThemedSkin& skin() { return *find(); }
    const ThemedSkin::Form& shownForm() { return skin().forms[form_]; }

    void choose(int64_t id) {
        chosen_ = id;
        skins_.refresh();
        setVisible("mid", true);
        setVisible("right", true);
        show(skin().reachedForm());
    }
    void browse(int by) {
        form_ = size_t(std::clamp(int(form_) + by, 0, int(skin().forms.size()) - 1));
        show(form_);
        AM::addSpine(node("ring"), "spine/skinShop/niChang/nishang_taizi",
                     {.playName = "animation_shengji", .pos = Vec2{}, .loop = false, .autoRemove = true});
    }

    // The form at this place of the ladder. Beyond what is reached, it tells what that form will add.
    void show(size_t form) {
        form_ = form;
        const ThemedSkin& one = skin();
        const auto state = one.state();
        const bool several = one.forms.size() > 1, ahead = state == ThemedSkin::locked || form_ > one.reachedForm();
        for (const char* arrow : {"btn_previous", "btn_next"}) setVisible(arrow, several);
        node("btn_previous")->setEnabled(form_ > 0);
        node("btn_next")->setEnabled(form_ + 1 < one.forms.size());
        setVisible("btn_forms", several && state != ThemedSkin::complete);
        setVisible("btn_sum", state == ThemedSkin::advanceNext || state == ThemedSkin::complete);
        setVisible("noRoadTip", state == ThemedSkin::locked && one.sources.empty());
        for (size_t i = 0; i < kMaxSources; ++i) {
            const std::string road = "btn_road_" + std::to_string(i + 1);
            setVisible(road, state == ThemedSkin::locked && i < one.sources.size());
            if (i < one.sources.size()) node<Button>(road)->setTitle(LG::way(one.sources[i]));
        }

        auto showGrade = [this](const char* word, const char* title, int64_t id, int quality) {
            const Item* item = GD::items[id];
            setPicture(word, "basewz" + std::to_string(quality) + ".png");
            setText(title, item ? AM::plainName(item->itemName) : "");
        };
        if (ahead) showGrade("shownGrade", "title", shownForm().id, shownForm().quality);
        else showGrade("shownGrade", "title", one.current.id, one.current.quality);
        if (state == ThemedSkin::awakenNext) showGrade("nextGrade", "nextTitle", one.next.id, one.next.quality);
        setVisible("awakening", state == ThemedSkin::awakenNext && !ahead);
        const bool counts = state == ThemedSkin::advanceNext && !ahead;
        setVisible("pips", counts);
        setVisible("left_", counts);
        const bool last = one.reachedForm() + 1 == one.forms.size();  // nothing is left to awaken to
        setText("leadsTo", last ? LG::skinHouse::untilTop : LG::skinHouse::untilAwakening);
        setText("upLevelNum", std::to_string(kPetals - one.current.petals()) + "次");
        for (int i = 1; i <= kPetals; ++i) {
            const bool open = state == ThemedSkin::complete || (one.own && i <= one.current.petals());
            setPicture("pip_" + std::to_string(i), open ? "lotus/pip" : "lotus/pipo");
            setPicture("petal_" + std::to_string(i), open ? "lotus/petal" : "lotus/bud");
        }

        setVisible("rule", !ahead);  // its gap is too short for more words
        setText("heading",
                ahead ? std::string(LG::niChangQuality::tip) + "(" + LG::niChangQuality::name(shownForm().quality) + ")"
                : state == ThemedSkin::complete ? LG::skinHouse::currentAttributes
                                                : LG::skinHouse::afterAdvancing);
        if (ahead)
            SkinHouse::showAttributes(node<ScrollView>("attributes"), attribute_, shownForm().attributes,
                                      shownForm().dress);
        else if (state == ThemedSkin::complete)
            SkinHouse::showAttributes(node<ScrollView>("attributes"), attribute_, one.current.attributes,
                                      one.current.dress);
        else
            SkinHouse::showAttributes(node<ScrollView>("attributes"), attribute_, one.current.attributes,
                                      one.current.dress, &one.next.attributes, one.next.dress);
        showCosts();
        showSnake();
    }

    void showCosts() {
        const ThemedSkin& one = skin();
        const auto state = one.state();
        auto costs = node("costs");
        costs->removeChildren();
        auto add = [&](int64_t item, double held, int64_t need) {
            if (need <= 0) return;
            Ref<Node> cell = cost_->clone();
            const ByName view(cell.get());
            view.node<Button>("tap")->setPicture(item == kGold ? "lotus/gold-cell" : "lotus/cell");
            if (auto icon = AM::getItemIcon(item)) {
                view.setPicture("icon", icon->icon);
                view.node("icon")->setSize({54, 54});
            }
            const std::string needed =
                item != kGold && need > kThousand ? std::to_string(need / kThousand) + "k" : std::to_string(need);
            const bool gold = item == kGold, enough = held >= double(need);
            view.setText("held", gold ? "" : Json(held).text());
            view.setText("need", gold ? needed : "/" + needed);
            auto counted = view.node<Text>(gold ? "need" : "held");
            counted->setColor(!enough ? kShort : gold ? kPaid : kEnough);
            if (!enough) counted->setOutline(kPaid, 2);  // red on the dark scroll
            view.onTap("tap", [this, item] { AM::awardDetails(parent(), item); });
            costs->addChild(cell);
        };
        if (state == ThemedSkin::locked) add(one.pieces.item, double(one.pieces.held), one.pieces.need);
        if (state == ThemedSkin::advanceNext || state == ThemedSkin::awakenNext) {
            add(kStone, PD::packet.stepstone, one.current.stones);
            add(kDrop, PD::packet.awaken, one.current.drops);
            add(kGold, PD::user.coin, one.current.gold);
        }
        setVisible("btn_act", state != ThemedSkin::complete);
        setVisible("done", state == ThemedSkin::complete);
        node<Button>("btn_act")->setTitle(state == ThemedSkin::locked       ? LG::skinHouse::unlock
                                          : state == ThemedSkin::awakenNext ? LG::skinHouse::awaken
                                                                            : LG::skinHouse::advance);
    }

    void showSnake() {
        const ThemedSkin& one = skin();
        const int64_t id = shownForm().id, worn = PD::user.skinID;
        const bool reached = one.own && id == one.current.id;
        AM::showSnake({.parent = node("skin"),
                       .skinID = id,
                       .scale = kSnakeScale,
                       .countScale = kLengthScale,
                       .headScale = kHeadScale,
                       .swingStateLoop = true,
                       .pendantID = reached && id == worn ? PD::user.pendantID : 0});
        const ThemedSkin::Form& next = one.forms[std::min(form_ + 1, one.forms.size() - 1)];
        AM::showSnake({.parent = node("shadow"),
                       .skinID = next.id,
                       .scale = kShadowScale,
                       .countScale = kLengthScale,
                       .headScale = kHeadScale,
                       .stop = true});
        node("shadow")->setTint(kShade);
        setVisible("silk", form_ > 0);
        AM::setQuality(node<Image>("skinTag"), node<Image>("tagName"), node<Text>("skinName"), id);
        SkinHouse::showLentTime(*this, one.endTime);
        setText("dress", "👗 +" + std::to_string(reached ? one.current.dress : shownForm().dress));
        const bool wearable = one.own && id <= one.realId;
        setVisible("playingBtn", wearable && id == worn);
        setVisible("setplayBtn", wearable && id != worn);
    }

    void act() {
        const ThemedSkin one = skin();
        const auto state = one.state();
        if (state != ThemedSkin::locked) trackClick(state == ThemedSkin::awakenNext ? awaken : advance);
        if (!one.ready()) return TipMg::showTip(LG::skinHouse::propBuzu);
        const bool unlocks = state == ThemedSkin::locked;
        auto risen = std::make_shared<std::function<void()>>();
        std::function<void()> seen;  // once nothing lies over the page any more
        if (state == ThemedSkin::awakenNext)
            seen = ifValid(this, [this, data = themedRow(one.id)] { Panels::open("qualityUp", data, parent()); });
        if (state == ThemedSkin::advanceNext)
            seen = ifValid(this, [this, number = one.current.petals() + 1] { openPetal(number); });
        Machine::claim(
            node("btn_act"), unlocks ? "ni_skin_upgrade" : "ni_theme_upgrade",
            unlocks ? Json{{"skinId", one.realId}, {"lv", 0}} : Json{{"themeId", one.id}, {"step", one.current.number}},
            {.apply =
                 [risen, seen, id = one.id, unlocks](const Reply& reply) {
                     if (!reply.ok()) return;
                     const Json &data = reply.data(), &step = unlocks ? data["niThemeAttr"] : data;
                     SkinHouse::setThemedStep(id, step["current"], step["next"]);
                     *risen = UpDressMg::storeAndShowLater(data["dressInfo"], seen);
                     PD::packet.stepstone -= data["cost_jinjie"].number();
                     PD::packet.awaken -= data["cost_juexing"].number();
                     PD::setCoin(-data["cost_gold"].number(), true);
                     if (data["isFighting"].integer() == 1) {
                         PD::skinThemeData.set("fighting", data["current"]["id"]);
                         PD::setSkinID(data["current"]["id"].integer());
                     }
                     PD::requestSkinDatas();
                 },
             .show =
                 [this, one, state, risen](const Reply& reply) {
                     if (!reply.ok()) request();
                     if (!reply.ok()) return TipMg::showTip(reply.message());
                     if (state == ThemedSkin::locked) {
                         TipMg::showTip(LG::conJsSuccess);
                         AM::showSkinThemeInfo(parent(), one.realId, {.callback = *risen});
                     } else {
                         trackClick(state == ThemedSkin::awakenNext ? awoke : advanced);
                         TipMg::showTip(state == ThemedSkin::awakenNext ? LG::conJxSuccess : LG::conJjSuccess);
                         (*risen)();
                     }
                     applySkins();
                     SkinHouse::loadTotals();
                 }});
    }
    static Json themedRow(int64_t id) {
        for (const Json& row : SkinHouse::themedData["list"])
            if (row["id"].integer() == id) return row;
        return {};
    }
    void openPetal(int number) {
        if (number > kPetals) return;
        auto petal = node<Image>("petal_" + std::to_string(number));
        const double size = petal->scaleX();
        petal->setScale(size * 0.5);
        petal->run(Act::ease(Ease::backOut, Act::scaleTo(kOpenSeconds, size)));
        AM::addSpine(node("ring"), "spine/skinShop/pf_qiehuan", {.pos = Vec2{}, .loop = false, .autoRemove = true});
    }

    ListOf<ThemedSkin> skins_;
    int64_t chosen_ = 0;
    bool jumpToWorn_ = true;  // the next list begins with the worn skin
    size_t form_ = 0;         // on show
    Ref<Node> cost_, attribute_;
};

void showForm(const ByName& place, int64_t id, double scale) {
    AM::showSnake(
        {.parent = place.node("skin"), .skinID = id, .scale = scale, .headScale = kHeadScale, .swingStateLoop = true});
}

class QualityPreview : public BaseGame {
public:
    explicit QualityPreview(const Json& para) : forms_(para["forms"]) {}
    void onEnter() override {
        load("skinshop/csb/qualityPreview.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        for (int i = 0; i < 3; ++i) {
            auto place = node("skin_" + std::to_string(i + 1));
            place->setVisible(i < int(forms_.size()));
            if (i >= int(forms_.size())) continue;
            const ByName view(place);
            const int64_t id = forms_[size_t(i)]["id"].integer();
            showForm(view, id, 1.3);
            AM::setQuality(view.node<Image>("skinTag"), view.node<Image>("tagName"), view.node<Text>("name"), id);
            view.setText("dress", "👗 +" + forms_[size_t(i)]["dress"].text());
        }
    }

private:
    Json forms_;
};

// `before`: the record from before it awoke, so its next step is the one reached.
class QualityUp : public BaseGame {
public:
    explicit QualityUp(const Json& before) : before_(before) {}
    void onEnter() override {
        load("skinshop/csb/qualityUp.csb");
        onTap("touch", [this] { close(); });
        Ref<Node> attribute = node("attribute")->detach();
        AM::addSpine(node("rays"), "spine/reward/qlv_jiesuan_diban",
                     {.playName = "animation_pifupinzhi",
                      .pos = Vec2{},
                      .loop = false,
                      .thenLoop = "animation_xunhuan_pifupinzhi"});
        showForm(*this, before_.next.id, 1.7);
        for (const auto& [grade, id] : {std::pair{"grade1", before_.current.id}, {"grade2", before_.next.id}}) {
            const ByName badge(node(grade));
            AM::setQuality(badge.node<Image>("skinTag"), badge.node<Image>("tagName"), badge.node<Text>("name"), id);
        }
        SkinHouse::showAttributes(node<ScrollView>("attributes"), attribute, before_.current.attributes,
                                  before_.current.dress, &before_.next.attributes, before_.next.dress);
        AM::playSound("sound/skinEvolve.mp3");
    }

private:
    ThemedSkin before_;
};

Panels::Entry previewEntry("qualityPreview", [](const Json& para) { return make<QualityPreview>(para); });
Panels::Entry upEntry("qualityUp", [](const Json& para) { return make<QualityUp>(para); });
}  // namespace

Ref<HousePage> makeThemedPage() { return make<ThemedPage>(); }
