// The tab for themed skins, where the player unlocks, advances and awakens them. Also two panels about their forms.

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
// `kThemedNames` is the offset of these skins' rows in GD::skinTheme. `kFirstQuality` is the grade
// a list row shows while the player doesn't own the skin.
constexpr int kPage = 1602300, kThemedNames = 10000, kPetals = 5, kFirstQuality = 6;
// The layout has btn_road_1 and btn_road_2, so of a longer list of sources just the first two can
// be shown.
constexpr size_t kSourceButtons = 2;
constexpr double kSnakeScale = 1.6, kHeadScale = 1.1, kLengthScale = 1.05, kShadowScale = 1.9, kOpenSeconds = 0.5;
constexpr int64_t kThousand = 1000;
// The last three colour the amounts in showCosts(): `kShort` when the player has too little,
// `kEnough` for held items, `kPaid` for a gold price. `kPaid` is also the outline around a red
// amount.
constexpr Color kShade{255, 130, 200}, kShort{222, 53, 19}, kEnough{255, 226, 136}, kPaid{255, 255, 255};
// The values are sent as click codes, so they must not shift: `overview` is 2 and `preview` is 3
// by counting on from `advance`. `advance` and `awaken` are sent at the tap, `advanced` and
// `awoke` after a successful reply.
enum ClickCode { advance = 1, overview, preview, awaken = 5, advanced = 10, awoke = 50 };

// Keeps the order of the list, which matters because showAttributes() pairs current and next
// values by position.
ThemedSkin::Attributes attributesIn(const Json& list) {
    ThemedSkin::Attributes attributes;
    for (const Json& row : list) attributes.emplace_back(int(row["id"].integer()), row["val"]);
    return attributes;
}
}  // namespace

ThemedSkin::Form::Form(const Json& row)
    : id(row["id"].integer()),
      dress(row["dressNum"].integer()),
      quality(int(row["quality"].integer())),
      attributes(attributesIn(row["attr"])) {}

// The costs belong to the step the player is on and are the price of leaving it: isAffordable()
// and showCosts() read them from `current`, not from `next`. act() sends `number` back as the step
// to advance from.
ThemedSkin::Step::Step(const Json& row)
    : id(row["id"].integer()),
      dress(row["dressNum"].integer()),
      stepStones(row["cost_jinjie"].integer()),
      awakeningStones(row["cost_juexing"].integer()),
      gold(row["cost_gold"].integer()),
      quality(int(row["quality"].integer())),
      number(int(row["dan_id"].integer(1))),
      leadsToAwakening(row["isJueXing"].integer() != 0),
      attributes(attributesIn(row["attr"])) {}

// The end of a loan is read from the first form alone and then counts for the whole skin.
// `current` and `next` are parsed from rows of the same shape.
ThemedSkin::ThemedSkin(const Json& row)
    : id(row["id"].integer()),
      realId(row["realId"].integer()),
      endTime(row["skinLab"][0]["expirationTime"].integer()),
      own(row["own"].integer() == 1),
      pieces{row["debrisId"].integer(), row["debris"].integer(), row["debrisNeed"].integer()},
      current(row["current"]),
      next(row["next"]) {
    // These numbers serve twice: LG::way() turns them into button titles, and
    // AM::jumpSkinDebrisPanel() takes them as the place to go.
    for (const Json& source : row["way"]) sources.push_back(int(source.integer()));
    for (const Json& form : row["skinLab"]) forms.emplace_back(form);
    // Themed names sit 10000 rows further on, so skin 12 takes its name from row 10012. With no
    // such row the name is empty.
    const PlainRow* names = GD::skinTheme[kThemedNames + id];
    name = names ? (*names)["name"].text() : "";
}

// A skin on loan can still be unlocked for good.
ThemedSkin::State ThemedSkin::state() const {
    // The order of the tests matters. A borrowed skin has `own` set as well, so the loan is
    // checked here before its steps are looked at.
    if (!own || endTime > 0) return locked;
    // A next step without attributes marks the top of the ladder.
    if (next.attributes.empty()) return complete;
    return current.leadsToAwakening ? awakenNext : advanceNext;
}

// Drives the red dots as well as the check in act(). A locked skin needs only pieces; an owned one
// needs both kinds of stones and the gold at once, and a complete one has nothing left to buy.
bool ThemedSkin::isAffordable() const {
    switch (state()) {
        case locked:
            return pieces.enough();
        case complete:
            return false;
        default:
            return PD::packet.stepstone >= double(current.stepStones) &&
                   PD::packet.awaken >= double(current.awakeningStones) && PD::user.coin >= double(current.gold);
    }
}

// Returns an index into `forms`, found by the id of the current step. It is 0 if the skin isn't
// owned or no form has that id, so callers can't tell these cases from a skin in its first form.
size_t ThemedSkin::reachedForm() const {
    const auto found = std::ranges::find(forms, current.id, &Form::id);
    return own && found != forms.end() ? size_t(found - forms.begin()) : 0;
}

// Fills the view with one row per attribute, 40 apart. With `next`, each row also gets an arrow
// and the coming value. The lists are matched by index and not by id, so both must hold the same
// attributes in the same order.
void SkinHouse::showAttributes(ScrollView* view, const Ref<Node>& sample, const ThemedSkin::Attributes& current,
                               int64_t dress, const ThemedSkin::Attributes* next, int64_t nextDress) {
    // The dress value is shown as an ordinary row under the id 0.
    constexpr int kDress = 0;
    ThemedSkin::Attributes rows = current, nextRows = next ? *next : ThemedSkin::Attributes();
    if (dress > 0) rows.insert(rows.begin(), {kDress, dress});
    // The extra row goes into both lists or into neither. If only one got it, every later value
    // would stand beside the wrong attribute. With dress 30 and two attributes, both lists grow to
    // three rows and stay aligned.
    if (dress > 0 && next) nextRows.insert(nextRows.begin(), {kDress, nextDress});
    fillGrid(view, sample, int(rows.size()), {.step = {0, 40}, .left = 199}, [&](Node* root, int i) {
        const ByName cell(root);
        const auto& [id, value] = rows[size_t(i)];
        // `nextRows` is empty without `next` and may be shorter than `rows`, so this test also
        // guards the access by index below.
        const bool hasNext = size_t(i) < nextRows.size();
        cell.setVisible("line", i % 2 == 0);
        if (auto tag = cell.maybe<Image>("tag")) tag->setPicture("de_tag" + std::to_string(id));
        cell.setText("name", AM::getPropAttributeName(id) + ":");
        cell.setText("curValue", AM::getPropAttributeType(id, value));
        cell.setVisible("jiantou", hasNext);
        cell.setVisible("nextValue", hasNext);
        if (hasNext) cell.setText("nextValue", AM::getPropAttributeType(id, nextRows[size_t(i)].second));
        else cell.node("curValue")->setX(384);
    });
}

namespace {
// The page keeps the id of the chosen skin and the index of the form on view. A load goes through
// request() and applySkins() to choose(), and from there show() redraws the middle and the right
// side, ending with the costs and the snake. Taps on the list enter at choose(), the arrows at
// browse().
class ThemedPage : public HousePage {
public:
    void onEnter() override {
        load("skinshop/csb/niChang.csb");
        AM::fitBg(node("sky"));
        AM::setPos(node("left"), {-1, 0});
        AM::setPos(node("right"), {1, 0});
        // Stretches the side panel to the full height of the display: a panel 750 high on a
        // display of 900 gets the vertical scale 1.2.
        node("side")->setScale(1, AM::getDisplaySize().height / node("side")->height());
        SkinHouse::stretchList(node("list"));
        SkinHouse::bindDress(this, ByName(node("left")), 1);
        // Taken out of the layout to serve as templates: showCosts() clones the one, and
        // showAttributes() gets the other as its sample. Both are needed before the first show().
        cost_ = node("cost")->detach();
        attribute_ = node("attribute")->detach();
        skins_.build({.host = node("list"), .layout = "skinshop/csb/nc_themeCell.csb"},
                     [this](ListCell& cell, const ThemedSkin& record) { fill(cell, record); });
        // A tap on the chosen row is ignored, so it doesn't throw the player back from a form
        // reached with the arrows.
        skins_.onClick([this](const ThemedSkin& record, int) {
            if (record.id != chosen_) choose(record.id);
        });
        onTap(
            "btn_previous", [this] { browse(-1); }, 0.2);
        onTap(
            "btn_next", [this] { browse(1); }, 0.2);
        onTap(
            "setplayBtn",
            [this] {
                // Wears the form on view, which may be an earlier one than the form reached.
                // Afterwards showSnake() is enough, because it also swaps the two wear buttons.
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
        // `sources[i]` is read at the tap, for the skin chosen by then. The index is valid because
        // show() hides the button if the skin has no such source.
        for (size_t i = 0; i < kSourceButtons; ++i)
            onTap(
                "btn_road_" + std::to_string(i + 1), [this, i] { AM::jumpSkinDebrisPanel(0, skin().sources[i]); }, 0.2);
        onTap(
            "btn_act", [this] { act(); }, 0.2);
        // New coins can change the colour of the price and the red amounts. The test comes first
        // because skin() needs a chosen record, and there is none before the first load. The
        // redraw returns to the reached form.
        listen(TM::UPDATE_COIN, [this] {
            if (find()) show(skin().reachedForm());
        });
        // While the page is hidden only the flag is set; onTabChosen() makes the request later.
        listen(TM::UPDATE_NICHANGLIST, [this] {
            jumpToWorn_ = true;
            if (visibleInTree()) request();
        });
        listen(TM::ACCOUNT_RELOADED, [this] {
            if (visibleInTree()) request();
        });
        // Hidden until choose() has a skin to show, since the layout's own contents would appear
        // during the load.
        setVisible("mid", false);
        setVisible("right", false);
    }
    void onTabChosen() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        jumpToWorn_ = true;
        request();
    }

private:
    static void trackClick(int code) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(code)); }
    // Builds the argument for the preview panel, which reads `forms` with an `id` and a `dress` in
    // each.
    static Json formsOf(const ThemedSkin& themedSkin) {
        Json forms = Json::list();
        for (const auto& form : themedSkin.forms) forms.push({{"id", form.id}, {"dress", form.dress}});
        return {{"forms", forms}};
    }

    void request() {
        loadWithRetry(this, [this] { SkinHouse::loadThemed(this, [this] { applySkins(); }); });
    }
    // Rebuilds the page from SkinHouse::themedData, both after a load and after act() has stored a
    // new step there. It needs no request of its own.
    void applySkins() {
        std::vector<ThemedSkin> loaded;
        // Rows without forms are dropped, because show(), browse() and showSnake() index into
        // `forms` and rely on at least one.
        for (const Json& row : SkinHouse::themedData["list"])
            if (row["skinLab"].size() > 0) loaded.emplace_back(row);
        // Set before the event is sent and before the return for an empty list, so listeners find
        // the new value and an empty list clears the dot.
        PD::skinTips.niChang = std::ranges::any_of(loaded, &ThemedSkin::isAffordable);
        const int64_t worn = SkinHouse::themedData["fighting"].integer();
        // The worn id is that of a form, so each skin's forms are searched, not just the skin's
        // own id.
        auto includesWorn = [worn](const ThemedSkin& themedSkin) {
            return std::ranges::find(themedSkin.forms, worn, &ThemedSkin::Form::id) != themedSkin.forms.end();
        };
        Events::dispatch(TM::UPDATE_SKINSHOP);
        if (loaded.empty()) return;
        UpdatePara position;
        // The flag is used up here, so a reload after an upgrade keeps the chosen skin and gives
        // no position to jump to. If no themed skin is worn, the first one is chosen.
        if (jumpToWorn_) {
            jumpToWorn_ = false;
            const auto found = std::ranges::find_if(loaded, includesWorn);
            position.jumpTo = found == loaded.end() ? 0 : int(found - loaded.begin());
            chosen_ = loaded[size_t(*position.jumpTo)].id;
        }
        // `loaded` is moved away here, so everything that reads it must come before. find() below
        // already searches the new records; it gives null if the chosen skin is no longer among
        // them.
        skins_.show(std::move(loaded), position);
        if (find()) choose(chosen_);
    }

    void fill(ListCell& cell, const ThemedSkin& themedSkin) {
        const auto state = themedSkin.state();
        const bool chosen = themedSkin.id == chosen_;
        // An owned skin shows the head and grade of its current form, any other the skin's own id
        // and the first grade.
        const int64_t head = themedSkin.own ? themedSkin.current.id : themedSkin.id;
        const int quality = themedSkin.own ? themedSkin.current.quality : kFirstQuality;
        cell.setPicture("bg", chosen ? "lotus/row-chosen" : "lotus/row");
        for (const char* part : {"glow", "glint"}) cell.setVisible(part, chosen);
        cell.setPicture("icon", "skin_head_" + std::to_string(head) + ".png");
        cell.node("icon")->setGrey(!themedSkin.own);
        cell.setPicture("grade", "de_titlebg" + std::to_string(quality) + ".png");
        cell.setText("grade/word", LG::niChangQuality::name(quality));
        cell.setText("name", themedSkin.name);
        cell.node<Text>("name")->setColor(chosen ? Color{138, 31, 68} : Color{255, 255, 255});
        cell.node<Text>("name")->setOutline(Color::hex(chosen ? 0xFFF6DC : 0x0B3347), 2);
        cell.setVisible("lacks", !themedSkin.own);
        cell.node<Text>("lacks")->setColor(chosen ? Color{122, 74, 96} : Color{189, 238, 221});
        cell.setVisible("mask", !themedSkin.own);
        // On loan a skin is owned but state() calls it locked, so `own` and the end time are
        // tested here instead of the state.
        cell.setVisible("validTime", themedSkin.own && themedSkin.endTime > 0);
        cell.setVisible("redPoint", themedSkin.isAffordable());
        // A complete skin lights all five pips whatever its step says. With two petals on another
        // skin, pips 1 and 2 are lit and 3 to 5 are not.
        const int petals = state == ThemedSkin::complete ? kPetals : themedSkin.current.petals();
        for (int i = 1; i <= kPetals; ++i) {
            const std::string pip = "level_" + std::to_string(i);
            cell.setVisible(pip, themedSkin.own);
            cell.setPicture(pip, i <= petals ? "lotus/pip" : "lotus/pipo");
        }
    }

    // The pointer leads into the list's own records, so don't keep it across applySkins(), which
    // replaces them.
    const ThemedSkin* find() {
        const auto& all = skins_.records();
        const auto found = std::ranges::find(all, chosen_, &ThemedSkin::id);
        return found == all.end() ? nullptr : &*found;
    }
    // May be called only while `chosen_` is in the list. Handlers that can run earlier test find()
    // first.
    const ThemedSkin& skin() { return *find(); }
    const ThemedSkin::Form& shownForm() { return skin().forms[form_]; }

    // `chosen_` is set before the refresh because fill() compares each row with it to draw the
    // highlight.
    void choose(int64_t id) {
        chosen_ = id;
        skins_.refresh();
        setVisible("mid", true);
        setVisible("right", true);
        show(skin().reachedForm());
    }
    void browse(int step) {
        // Computed as int because `form_` is unsigned: at form 0 a step of -1 gives -1, which is
        // clamped to 0, where size_t would wrap round to a huge index.
        form_ = size_t(std::clamp(int(form_) + step, 0, int(skin().forms.size()) - 1));
        show(form_);
        AM::addSpine(node("ring"), "spine/skinShop/niChang/nishang_taizi",
                     {.playName = "animation_shengji", .pos = Vec2{}, .loop = false, .autoRemove = true});
    }

    // If the player hasn't reached the form, shows the bonuses that it will bring.
    void show(size_t form) {
        // Stored first, since shownForm() and showSnake() read the member and not the parameter.
        form_ = form;
        const ThemedSkin& themedSkin = skin();
        const auto state = themedSkin.state();
        // For a locked skin even the first form is still to come. With three forms and the second
        // reached, only the third is in the future; going back to the first still shows the grade
        // and attributes of the current step, while the snake is that of the first.
        const bool hasForms = themedSkin.forms.size() > 1,
                   isFuture = state == ThemedSkin::locked || form_ > themedSkin.reachedForm();
        for (const char* arrow : {"btn_previous", "btn_next"}) setVisible(arrow, hasForms);
        node("btn_previous")->setEnabled(form_ > 0);
        node("btn_next")->setEnabled(form_ + 1 < themedSkin.forms.size());
        setVisible("btn_forms", hasForms && state != ThemedSkin::complete);
        setVisible("btn_sum", state == ThemedSkin::advanceNext || state == ThemedSkin::complete);
        setVisible("noRoadTip", state == ThemedSkin::locked && themedSkin.sources.empty());
        for (size_t i = 0; i < kSourceButtons; ++i) {
            const std::string button = "btn_road_" + std::to_string(i + 1);
            setVisible(button, state == ThemedSkin::locked && i < themedSkin.sources.size());
            // The index is checked again because this loop runs over the buttons, and the skin may
            // have fewer sources.
            if (i < themedSkin.sources.size()) node<Button>(button)->setTitle(LG::way(themedSkin.sources[i]));
        }

        auto showGrade = [this](const char* picture, const char* title, int64_t id, int quality) {
            const Item* item = GD::items[id];
            setPicture(picture, "basewz" + std::to_string(quality) + ".png");
            setText(title, item ? AM::plainName(item->itemName) : "");
        };
        // The form's own data is used for what lies ahead, and the current step's for the rest,
        // since the player may have advanced within the form.
        if (isFuture) showGrade("shownGrade", "title", shownForm().id, shownForm().quality);
        else showGrade("shownGrade", "title", themedSkin.current.id, themedSkin.current.quality);
        if (state == ThemedSkin::awakenNext)
            showGrade("nextGrade", "nextTitle", themedSkin.next.id, themedSkin.next.quality);
        setVisible("awakening", state == ThemedSkin::awakenNext && !isFuture);
        const bool canAdvance = state == ThemedSkin::advanceNext && !isFuture;
        setVisible("pips", canAdvance);
        setVisible("left_", canAdvance);
        // The last form can't awaken any more.
        const bool isLastForm = themedSkin.reachedForm() + 1 == themedSkin.forms.size();
        setText("leadsTo", isLastForm ? LG::skinHouse::untilTop : LG::skinHouse::untilAwakening);
        // Steps left within this form: with 2 petals open it reads "3次".
        setText("upLevelNum", std::to_string(kPetals - themedSkin.current.petals()) + "次");
        for (int i = 1; i <= kPetals; ++i) {
            // Borrowed skins are owned too, so their open petals show although the state is
            // locked.
            const bool isOpen = state == ThemedSkin::complete || (themedSkin.own && i <= themedSkin.current.petals());
            setPicture("pip_" + std::to_string(i), isOpen ? "lotus/pip" : "lotus/pipo");
            setPicture("petal_" + std::to_string(i), isOpen ? "lotus/petal" : "lotus/bud");
        }

        setVisible("rule", !isFuture);  // no room beside the longer heading
        if (isFuture)
            setText("heading",
                    std::string(LG::niChangQuality::tip) + "(" + LG::niChangQuality::name(shownForm().quality) + ")");
        else if (state == ThemedSkin::complete) setText("heading", LG::skinHouse::currentAttributes);
        else setText("heading", LG::skinHouse::afterAdvancing);
        // Only the last case passes a next step and so gets arrows. A future form has no step to
        // compare with, and a complete skin has none left.
        if (isFuture)
            SkinHouse::showAttributes(node<ScrollView>("attributes"), attribute_, shownForm().attributes,
                                      shownForm().dress);
        else if (state == ThemedSkin::complete)
            SkinHouse::showAttributes(node<ScrollView>("attributes"), attribute_, themedSkin.current.attributes,
                                      themedSkin.current.dress);
        else
            SkinHouse::showAttributes(node<ScrollView>("attributes"), attribute_, themedSkin.current.attributes,
                                      themedSkin.current.dress, &themedSkin.next.attributes, themedSkin.next.dress);
        // Both read the chosen skin and the second also `form_`, so they come after these are
        // settled.
        showCosts();
        showSnake();
    }

    void showCosts() {
        const ThemedSkin& themedSkin = skin();
        const auto state = themedSkin.state();
        auto costs = node("costs");
        // The cells are built anew each time, so the old ones must go first or they would pile up
        // with every redraw.
        costs->removeChildren();
        auto add = [&](int64_t item, double held, int64_t need) {
            // A step that doesn't use this item gets no cell.
            if (need <= 0) return;
            Ref<Node> cell = cost_->clone();
            const ByName view(cell.get());
            view.node<Button>("tap")->setPicture(item == TM::ID_GOLD ? "lotus/gold-cell" : "lotus/cell");
            if (auto icon = AM::getItemIcon(item)) {
                view.setPicture("icon", icon->icon);
                view.node("icon")->setSize({54, 54});
            }
            // Shortens large needs by whole thousands: 2000 becomes "2k", while exactly 1000 stays
            // as it is. Gold is written in full.
            const std::string needText =
                item != TM::ID_GOLD && need > kThousand ? std::to_string(need / kThousand) + "k" : std::to_string(need);
            const bool isGold = item == TM::ID_GOLD, enough = held >= double(need);
            // For gold only the price is shown; for other items it reads held/need, such as 30/50.
            view.setText("held", isGold ? "" : Json(held).text());
            view.setText("need", isGold ? needText : "/" + needText);
            // The colour goes on the price for gold and on the held amount for the rest, because
            // that is the text that tells whether it is enough.
            auto amountText = view.node<Text>(isGold ? "need" : "held");
            amountText->setColor(isGold ? kPaid : kEnough);
            if (!enough) amountText->setColor(kShort);
            if (!enough) amountText->setOutline(kPaid, 2);  // makes red readable on the dark ground
            view.onTap("tap", [this, item] { AM::awardDetails(parent(), item); });
            costs->addChild(cell);
        };
        // Unlocking costs pieces alone. Stones and gold are asked for only once the skin is owned
        // for good.
        if (state == ThemedSkin::locked)
            add(themedSkin.pieces.item, double(themedSkin.pieces.held), themedSkin.pieces.need);
        if (state == ThemedSkin::advanceNext || state == ThemedSkin::awakenNext) {
            add(TM::ID_STEPSTONE, PD::packet.stepstone, themedSkin.current.stepStones);
            add(TM::ID_AWAKEN, PD::packet.awaken, themedSkin.current.awakeningStones);
            add(TM::ID_GOLD, PD::user.coin, themedSkin.current.gold);
        }
        setVisible("btn_act", state != ThemedSkin::complete);
        setVisible("done", state == ThemedSkin::complete);
        const char* action = LG::skinHouse::advance;
        if (state == ThemedSkin::locked) action = LG::skinHouse::unlock;
        if (state == ThemedSkin::awakenNext) action = LG::skinHouse::awaken;
        node<Button>("btn_act")->setTitle(action);
    }

    void showSnake() {
        const ThemedSkin& themedSkin = skin();
        const int64_t id = shownForm().id, worn = PD::user.skinID;
        // True only for the form the player is in now. An earlier form is drawn without the
        // pendant, even if it is the worn one.
        const bool reached = themedSkin.own && id == themedSkin.current.id;
        AM::showSnake({.parent = node("skin"),
                       .skinID = id,
                       .scale = kSnakeScale,
                       .countScale = kLengthScale,
                       .headScale = kHeadScale,
                       .swingStateLoop = true,
                       .pendantID = reached && id == worn ? PD::user.pendantID : 0});
        // The shadow behind the snake previews the following form. At the last of three forms
        // min(3, 2) gives 2, so it repeats the form on view and never runs past the end.
        const ThemedSkin::Form& next = themedSkin.forms[std::min(form_ + 1, themedSkin.forms.size() - 1)];
        AM::showSnake({.parent = node("shadow"),
                       .skinID = next.id,
                       .scale = kShadowScale,
                       .countScale = kLengthScale,
                       .headScale = kHeadScale,
                       .stop = true});
        node("shadow")->setTint(kShade);
        setVisible("silk", form_ > 0);
        AM::setQuality(node<Image>("skinTag"), node<Image>("tagName"), node<Text>("skinName"), id);
        SkinHouse::showLentTime(*this, themedSkin.endTime);
        // The current step's dress value is used for the form the player is in; other forms have
        // just their own.
        setText("dress", "👗 +" + std::to_string(reached ? themedSkin.current.dress : shownForm().dress));
        // Forms are compared by id, so this counts on later forms having higher ids. At most one
        // of the two buttons below is visible, and neither for a form that can't be worn.
        const bool wearable = themedSkin.own && id <= themedSkin.realId;
        setVisible("playingBtn", wearable && id == worn);
        setVisible("setplayBtn", wearable && id != worn);
    }

    // Unlocks, advances or awakens the chosen skin, depending on its state. The state is fixed at
    // the tap, and the reply is handled by that old state, because the stored data has moved on by
    // then.
    void act() {
        // A copy, not a reference: the reply handlers need the skin as it was at the tap, and
        // applySkins() replaces the records.
        const ThemedSkin themedSkin = skin();
        const auto state = themedSkin.state();
        // Counted before the check for materials, so taps without enough of them are counted too.
        // Unlocking isn't counted.
        if (state != ThemedSkin::locked) trackClick(state == ThemedSkin::awakenNext ? awaken : advance);
        if (!themedSkin.isAffordable()) return TipMg::showTip(LG::skinHouse::propBuzu);
        const bool unlocks = state == ThemedSkin::locked;
        // Shared by the two handlers: `apply` fills it in and `show` calls it or passes it on.
        // `apply` must therefore run first, as calling an empty std::function throws.
        auto showDressGain = std::make_shared<std::function<void()>>();
        std::function<void()> onPopupsClosed;  // the popups about the dress value
        // The row is copied now, before the reply overwrites the step. The panel needs the old
        // row, whose `next` is the form just gained.
        if (state == ThemedSkin::awakenNext)
            onPopupsClosed =
                ifValid(this, [this, data = themedRow(themedSkin.id)] { Panels::open("qualityUp", data, parent()); });
        // The petal to open is the one after those open at the tap: with 2 open, number 3. With
        // all five open it is 6, which openPetal() ignores.
        if (state == ThemedSkin::advanceNext)
            onPopupsClosed = ifValid(this, [this, number = themedSkin.current.petals() + 1] { openPetal(number); });
        // The two requests name the skin differently: unlocking sends `realId`, an upgrade sends
        // the theme's id with the step it starts from.
        Machine::claim(
            node("btn_act"), unlocks ? "ni_skin_upgrade" : "ni_theme_upgrade",
            unlocks ? Json{{"skinId", themedSkin.realId}, {"lv", 0}}
                    : Json{{"themeId", themedSkin.id}, {"step", themedSkin.current.number}},
            {.apply =
                 [showDressGain, onPopupsClosed, id = themedSkin.id, unlocks](const Reply& reply) {
                     if (!reply.ok()) return;
                     // After unlocking, the steps are nested in `niThemeAttr`; after an upgrade
                     // they are at the top. The dress gain and the costs are read from the top in
                     // both cases.
                     const Json &data = reply.data(), &step = unlocks ? data["niThemeAttr"] : data;
                     SkinHouse::setThemedStep(id, step["current"], step["next"]);
                     *showDressGain = UpDressMg::storeAndShowLater(data["dressInfo"], onPopupsClosed);
                     // The amounts spent come from the reply, not from the step that was shown.
                     // The gold is passed as a negative change.
                     PD::packet.stepstone -= data["cost_jinjie"].number();
                     PD::packet.awaken -= data["cost_juexing"].number();
                     PD::setCoin(-data["cost_gold"].number(), true);
                     // If the upgraded skin is the worn one, the worn id has to follow to the new
                     // current form, or the page would go on treating the old form as worn.
                     if (data["isFighting"].integer() == 1) {
                         PD::skinThemeData.set("fighting", data["current"]["id"]);
                         PD::setSkinID(data["current"]["id"].integer());
                     }
                     PD::requestSkinDatas();
                 },
             .show =
                 [this, themedSkin, state, showDressGain](const Reply& reply) {
                     // On failure the list is loaded again, as the page may be out of step with
                     // the server.
                     if (!reply.ok()) request();
                     if (!reply.ok()) return TipMg::showTip(reply.message());
                     if (state == ThemedSkin::locked) {
                         TipMg::showTip(LG::conJsSuccess);
                         // The dress gain waits for this popup and is handed over as its callback.
                         // After an upgrade there is no such popup, so it is called directly.
                         AM::showSkinThemeInfo(parent(), themedSkin.realId, {.callback = *showDressGain});
                     } else {
                         trackClick(state == ThemedSkin::awakenNext ? awoke : advanced);
                         TipMg::showTip(state == ThemedSkin::awakenNext ? LG::conJxSuccess : LG::conJjSuccess);
                         (*showDressGain)();
                     }
                     // Redraws from the stored rows, which `apply` has already changed.
                     // `jumpToWorn_` is normally false by now, so the same skin stays chosen.
                     applySkins();
                     SkinHouse::loadTotalBonuses();
                 }});
    }
    // Looks in the raw rows because the panel takes Json and not a ThemedSkin. An unknown id gives
    // an empty Json.
    static Json themedRow(int64_t id) {
        for (const Json& row : SkinHouse::themedData["list"])
            if (row["id"].integer() == id) return row;
        return {};
    }
    void openPetal(int number) {
        // There are nodes for petals 1 to 5 only.
        if (number > kPetals) return;
        auto petal = node<Image>("petal_" + std::to_string(number));
        // The layout's own scale is the target, so the petal starts at half of it and grows back
        // in half a second, swinging slightly past it because of backOut.
        const double scale = petal->scaleX();
        petal->setScale(scale * 0.5);
        petal->run(Act::ease(Ease::backOut, Act::scaleTo(kOpenSeconds, scale)));
        AM::addSpine(node("ring"), "spine/skinShop/pf_qiehuan", {.pos = Vec2{}, .loop = false, .autoRemove = true});
    }

    ListOf<ThemedSkin> skins_;
    // An id and not an index, so the choice survives a reload that reorders the list.
    int64_t chosen_ = 0;
    bool jumpToWorn_ = true;  // scrolls to the worn skin when the list is loaded
    // Must stay below the number of forms of the chosen skin; show() takes it from reachedForm(),
    // browse() clamps it.
    size_t form_ = 0;         // index of the shown form
    Ref<Node> cost_, attribute_;
};

void showForm(const ByName& view, int64_t id, double scale) {
    AM::showSnake(
        {.parent = view.node("skin"), .skinID = id, .scale = scale, .headScale = kHeadScale, .swingStateLoop = true});
}

// Shows all forms side by side.
class QualityPreview : public BaseGame {
public:
    // Expects the Json that formsOf() builds.
    explicit QualityPreview(const Json& para) : forms_(para["forms"]) {}
    void onEnter() override {
        load("skinshop/csb/qualityPreview.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        // The layout has three places, skin_1 to skin_3. Unused ones are hidden, and a fourth form
        // would not appear.
        for (int i = 0; i < 3; ++i) {
            auto formNode = node("skin_" + std::to_string(i + 1));
            formNode->setVisible(i < int(forms_.size()));
            if (i >= int(forms_.size())) continue;
            const ByName view(formNode);
            const int64_t id = forms_[size_t(i)]["id"].integer();
            showForm(view, id, 1.3);
            AM::setQuality(view.node<Image>("skinTag"), view.node<Image>("tagName"), view.node<Text>("name"), id);
            view.setText("dress", "👗 +" + forms_[size_t(i)]["dress"].text());
        }
    }

private:
    Json forms_;
};

// Presents a new form. `before` is the skin's row from before the awakening, so `before.next` is the new step.
class QualityUp : public BaseGame {
public:
    // Parses the raw row that act() copied, so the panel doesn't depend on the page's records,
    // which have changed by the time it opens.
    explicit QualityUp(const Json& before) : before_(before) {}
    void onEnter() override {
        load("skinshop/csb/qualityUp.csb");
        onTap("touch", [this] { close(); });
        // Detached so that the sample itself doesn't stay visible in the panel.
        Ref<Node> attribute = node("attribute")->detach();
        AM::addSpine(node("rays"), "spine/reward/qlv_jiesuan_diban",
                     {.playName = "animation_pifupinzhi",
                      .pos = Vec2{},
                      .loop = false,
                      .thenLoop = "animation_xunhuan_pifupinzhi"});
        showForm(*this, before_.next.id, 1.7);
        // The two badges show the step from old to new: the form before the awakening in `grade1`,
        // the one after it in `grade2`.
        for (const auto& [grade, id] : {std::pair{"grade1", before_.current.id}, {"grade2", before_.next.id}}) {
            const ByName badge(node(grade));
            AM::setQuality(badge.node<Image>("skinTag"), badge.node<Image>("tagName"), badge.node<Text>("name"), id);
        }
        // Passing both steps makes each row show the old value, an arrow and the new one.
        SkinHouse::showAttributes(node<ScrollView>("attributes"), attribute, before_.current.attributes,
                                  before_.current.dress, &before_.next.attributes, before_.next.dress);
        AM::playSound("sound/skinEvolve.mp3");
    }

private:
    ThemedSkin before_;
};

// The names must match the strings given to Panels::open() in ThemedPage. The entries are globals,
// so they are set up without a call from the page.
Panels::Entry previewEntry("qualityPreview", [](const Json& para) { return make<QualityPreview>(para); });
Panels::Entry upEntry("qualityUp", [](const Json& para) { return make<QualityUp>(para); });
}  // namespace

// The page class is local to this file, so this function is the way for others to create it.
Ref<HousePage> makeThemedPage() { return make<ThemedPage>(); }
