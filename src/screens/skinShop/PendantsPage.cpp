// The tab for pendants: a list of them, and a snake that tries them on in any skin.

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/Routing.h"
#include "src/features/modes/Team.h"
#include "src/features/rewards/GetSkinPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/features/shop/OwnedSkins.h"
#include "src/features/shop/Shop.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/ScrollGrid.h"
#include "src/parts/popups/Effects.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/skinShop/SkinHouse.h"
#include "src/screens/skinShop/Texts.h"

namespace {
// kThemedNames is added to a themed skin's id to find its name in GD::skinTheme, so id 3 is looked
// up as 10003.
constexpr int kPage = 1200105, kThemedNames = 10000, kFirstRows = 9, kFirstTiles = 6;
constexpr double kSnakeScale = 1.5, kHeadScale = 1.1, kLengthScale = 1.4, kPendantScale = 2, kTileScale = 0.78,
                 kTileStep = 100, kTilesWide = 480, kThemeStep = 70;
constexpr int64_t kMinute = 60, kHour = 60 * kMinute, kDay = 24 * kHour;
// The values go to the server as the "type" of "set_pendant".
enum WearAction { putOn = 1, takeOff };

// Rounds down, but shows at least one minute.
std::string timeLeft(int64_t seconds) {
    using namespace LG::userinfoTime;
    // 90000 seconds give 1 day and 1 hour. Below a day only hours are shown, so 7199 seconds give
    // 1 hour, and 30 seconds give 1 minute.
    if (seconds >= kDay)
        return std::to_string(seconds / kDay) + tian + std::to_string(seconds % kDay / kHour) + xiaoshi;
    if (seconds >= kHour) return std::to_string(seconds / kHour) + xiaoshi;
    return std::to_string(std::max<int64_t>(1, seconds / kMinute)) + fenzhong;
}

// For a themed skin, `id` is the form that the player has reached.
struct SkinOption {
    int64_t id;
    bool own, themed;
    SkinHouse::Pieces pieces;
};
// One entry of the theme list. A normal theme holds several skins to choose from; a themed skin
// forms a set of its own with a single option.
struct Set {
    std::string name;
    int64_t theme;       // 0 for a themed skin
    int64_t themedSkin;  // its first form, otherwise 0
    std::vector<SkinOption> skins;
};
// Joins the two loaded lists, normal themes first and themed skins after them. `set_` is an index
// into this result, so the order has to stay the same between calls for a choice to survive a
// reload.
std::vector<Set> allSets() {
    std::vector<Set> sets;
    for (const Json& theme : PD::skinThemeData["list"]) {
        // Themes without a row in the client's table are left out.
        if (!GD::skinTheme[theme["id"].integer()]) continue;
        Set set{theme["name"].text(), theme["id"].integer(), 0, {}};
        for (const Json& skin : theme["skinLab"])
            set.skins.push_back(
                {skin["id"].integer(),
                 skin["own"].integer() == 1,
                 false,
                 {skin["comDebris"].integer(), skin["debris"].integer(), skin["comdebrisCost"].integer()}});
        // Sets without skins are dropped here, because showSet() clamps its index to size - 1 and
        // chosenSkin() reads an element unchecked.
        if (!set.skins.empty()) sets.push_back(std::move(set));
    }
    for (const Json& theme : SkinHouse::themedData["list"]) {
        const PlainRow* names = GD::skinTheme[kThemedNames + theme["id"].integer()];
        // An owned themed skin is shown in the form reached, `realId`; one not owned yet is shown
        // under its base `id`.
        const bool isOwned = theme["own"].integer() == 1;
        sets.push_back({names ? (*names)["name"].text() : "",
                        0,
                        theme["id"].integer(),
                        {{(isOwned ? theme["realId"] : theme["id"]).integer(),
                          isOwned,
                          true,
                          {theme["debrisId"].integer(), theme["debris"].integer(), theme["debrisNeed"].integer()}}}});
    }
    return sets;
}

// Two choices are kept apart: `triedPendant_` for the pendant, `set_` and `skin_` for the skin.
// request() leads through applyList() to the pendant list, requestSkins() through applySkins() and
// showSet() to the tiles, and both end by drawing the same snake. showSkin() draws the whole snake
// and the skin's buttons, showPendant() just the pendant.
class PendantsPage : public HousePage {
public:
    void onEnter() override {
        load("skinshop/csb/pendant.csb");
        AM::fitBg(node("sky"));
        AM::setPos(node("tree"), {1, -1});
        node("tree")->setScale(AM::getDisplaySize().height / node("tree")->height());
        AM::setPos(node("left"), {-1, 0});
        AM::setPos(node("right"), {0.5, -1});
        AM::setPos(node("corner"), {1, 1});
        node("stall")->setScale(1, AM::getDisplaySize().height / node("stall")->height());
        SkinHouse::stretchList(node("list"));
        SkinHouse::avoidNotch(node("stall"), node("list"), Stage::safeArea().x);
        SkinHouse::bindDress(this, ByName(node("corner")), 2);
        // Taken out of the layout to serve as the template for the rows that showThemes() makes.
        themeRow_ = node("themeRow")->detach();
        for (const Ref<Node>& charm : node("charms")->children()) swing(charm.get());

        pendants_.build(
            {.host = node("list"), .layout = "skinshop/csb/gj_pendantCell.csb", .columns = 3, .muted = true},
            [this](ListCell& cell, const SkinHouse::Ornament& pendant) { fill(cell, pendant); });
        pendants_.onClick([this](const SkinHouse::Ornament& pendant, int) {
            // Placeholders have id 0 and can't be tried on.
            if (!pendant.id) return;
            AM::playSound(TM::CLICK_BUT);
            tryOn(pendant.wornId);
        });
        pendants_.show(std::vector<SkinHouse::Ornament>(kFirstRows));  // placeholders until the pendants are loaded
        // If the themes aren't loaded yet, a tap loads them again.
        node("btn_theme")->onClick([this] {
            if (sets_.empty()) requestSkins();
            else showThemes(!node("themeList")->visible());
        });
        node("themeList")->onClick([this] { showThemes(false); });
        node("btn_view")->onClick([this] {
            Panels::open("PendantPreview", {{"skin", shownSkinId()}, {"pendant", triedPendant_}}, parent());
        });
        // The handler reads chosenSkin(), which needs a chosen set. showSkin() shows this button
        // only for an owned skin of such a set.
        onTap(
            "setplayBtn",
            [this] {
                AM::playSound("sound/skinFight.mp3");
                SkinHouse::wear(node("setplayBtn"), chosenSkin().id, [this] {
                    AM::addSpine(node("switch"), "spine/skinShop/pf_qiehuan",
                                 {.pos = Vec2{}, .loop = false, .autoRemove = true});
                });
            },
            0.5);
        onTap(
            "hqBtn", [this] { AM::jumpSkinDebrisPanel(chosenSkin().id); }, 0.5);
        onTap(
            "hcBtn", [this] { makeSkin(); }, 0.5);
        // While no set is chosen the snake has the worn skin, so it must be redrawn when that
        // changes. No list is loaded for this.
        listen(TM::UPDATE_SKIN, [this] { showSkin(); });
        // A hidden page skips the reload; onTabChosen() loads both lists when the player comes to
        // the tab.
        for (const char* eventKey : {TM::UPDATE_THEMELIST, TM::ACCOUNT_RELOADED})
            listen(eventKey, [this] {
                if (visibleInTree()) requestSkins();
            });
        const auto reload = [this] {
            if (visibleInTree()) request();
        };
        listen(TM::ACCOUNT_RELOADED, reload);
        onForeground([reload](int64_t) { reload(); });
        // Empty tiles fill the row until the skins are loaded; showSet() removes them.
        for (int i = 0; i < kFirstTiles; ++i) addTile(i, kFirstTiles);
        showSkin();
    }
    void onTabChosen() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        showThemes(false);
        request();
        requestSkins();
    }
    // Puts the worn skin back on the snake but leaves the tried pendant. The loaded sets stay too;
    // with `set_` at -1 the next applySkins() looks for the worn skin again.
    void endTryOn() override {
        if (set_ < 0) return;
        set_ = -1;
        showSkin();
    }

private:
    static void swing(Node* charm) {  // charms further to the right begin later
        // A charm at x = 667 gives 0.5 and waits 1.5 s, so the charms swing one after another like
        // a wave. The wait stands outside the endless part and happens once.
        const double x = charm->x() / 1334;
        charm->run(Act::sequence(
            {Act::wait(3 * x), Act::forever(Act::sequence({Act::ease(Ease::sineInOut, Act::rotateTo(1.1, 9)),
                                                           Act::ease(Ease::sineInOut, Act::rotateTo(1.1, -9))}))}));
    }
    // The code and the id are joined as text: "104" and 57 become "10457".
    static void trackClick(const char* what, int64_t id) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, what + std::to_string(id));
    }

    // The codes tell the ways of obtaining apart: 102 for pieces, 104 for gold, 103 for the rest.
    // The callers of trackClick() also use 100 for putting on and 101 for looking at the source.
    static const char* obtainCode(const SkinHouse::Ornament& pendant) {
        if (pendant.unlock == SkinHouse::Ornament::byPieces) return "102";
        return pendant.unlock == SkinHouse::Ornament::byGold ? "104" : "103";
    }

    // A refused request shows the server's message and leaves the present list as it is.
    void request() {
        loadWithRetry(
            this,
            [=, this] {
                Machine::requestMsg("pendant_list", {}, ifValid(this, [this](const Reply& reply) {
                                        if (!reply.ok()) return TipMg::showTip(reply.message());
                                        applyList(reply.data()["list"]);
                                    }));
            },
            "list");
    }
    // Runs after each load, also after obtaining a pendant or when a loan ends. The order matters:
    // the worn pendant is corrected first, then copied to `triedPendant_`, and only then are the
    // cells and the snake drawn from it.
    void applyList(const Json& list) {
        std::vector<SkinHouse::Ornament> pendants;
        for (const Json& row : list) pendants.emplace_back(row);
        PD::skinTips.pendant = std::ranges::any_of(pendants, &SkinHouse::Ornament::isMakeable);
        // A pendant comes off when its loan has expired.
        if (std::ranges::any_of(
                pendants, [](const auto& pendant) { return !pendant.own && pendant.wornId == PD::user.pendantID; }))
            setWornPendant(0);
        // A reload ends the trying on: the snake goes back to the pendant that is really worn.
        triedPendant_ = PD::user.pendantID;
        std::vector<int64_t> endTimes;
        for (const auto& pendant : pendants) endTimes.push_back(pendant.endTime);
        // When the first loan runs out the list is loaded again, which leads back here and takes
        // an expired pendant off. The end times are collected before the list is moved away below.
        onFirstExpiry(endTimes, [this] { request(); });
        pendants_.show(std::move(pendants));
        showPendant();
        // Sent last, so listeners find the new PD::skinTips.pendant and the corrected worn
        // pendant.
        Events::dispatch(TM::UPDATE_SKINSHOP);
    }

    // Fills a cell for a pendant or a placeholder. Whatever depends on the pendant is set both
    // ways, shown or hidden, so nothing remains from what the cell showed before.
    void fill(ListCell& cell, const SkinHouse::Ornament& pendant) {
        const bool worn = pendant.own && pendant.wornId == PD::user.pendantID, isLoaded = pendant.id != 0;
        for (const char* part : {"title", "dress", "actions"}) cell.setVisible(part, isLoaded);
        cell.setPicture("card", isLoaded && pendant.wornId == triedPendant_ ? "fair/charm-chosen" : "fair/charm");
        cell.setText("title", pendant.name);
        // A pendant without an item of its own gets the icon of the default one from the settings.
        const Item* item = GD::items[pendant.id];
        if (!item) item = GD::items[GD::setting["pendantDefault"].integer()];
        // Placeholders take a picture by their place in the list, starting at 1, and are drawn
        // faint by the opacity below.
        if (!isLoaded) cell.setPicture("icon", "pendantIcon_" + std::to_string(cell.idx + 1) + ".png");
        else if (item) cell.setPicture("icon", item->icon + ".png");
        cell.node("icon")->setOpacity(isLoaded ? 255 : 90);
        cell.setText("dress", "+" + std::to_string(pendant.dress));
        cell.setVisible("time", pendant.endTime > 0);
        auto time = cell.node<Text>("time/num");
        // The count down must be stopped explicitly for a pendant without an end time, as the
        // cell's text may still be counting for another one.
        if (pendant.endTime > 0) startCountDown(time, pendant.endTime, {.formatTime = timeLeft});
        else stopCountDown(time);
        cell.setVisible("ticked", worn);
        SkinHouse::showActions(cell, pendant, worn);
        // The handlers copy the pendant, because the reference passed to fill() need not last
        // until the tap.
        cell.onTap(
            "btn_use", [this, pendant, button = cell.node("btn_use")] { wear(button, pendant, true); }, 0.5);
        cell.onTap(
            "btn_worn", [this, pendant, button = cell.node("btn_worn")] { wear(button, pendant, false); }, 0.5);
        for (const char* button : {"btn_buy", "btn_make"})
            cell.onTap(
                button,
                [this, pendant, button = cell.node(button)] {
                    // The tap is tracked only if obtain() reports that it sent something. The list
                    // is loaded again whether or not the pendant was got, but it jumps to the top
                    // only on success.
                    const bool isSent = SkinHouse::obtain(button, pendants_, "pendant_obtain", pendant,
                                                          TM::PENDANT_TYPE, [this](bool got) {
                                                              if (got) pendants_.list()->jumpTo(0);
                                                              request();
                                                          });
                    if (isSent) trackClick(obtainCode(pendant), pendant.id);
                },
                0.5);
        for (const char* button : {"btn_pieces", "btn_source"})
            cell.onTap(
                button,
                [this, pendant] {
                    // The snake puts the pendant on first, so the player sees it along with the
                    // ways to get it.
                    tryOn(pendant.wornId);
                    trackClick("101", pendant.id);
                    const Item* item = GD::items[pendant.id];
                    AM::propGetway({.name = pendant.name,
                                    .wayStr = pendant.sourceText,
                                    .dressNum = pendant.dress,
                                    .icon = item ? item->icon + ".png" : "",
                                    .go = SkinHouse::sourceOpener(pendant)});
                },
                0.5);
    }

    // Changes nothing on the server. The refresh moves the highlighted card, which fill() picks by
    // comparing with `triedPendant_`, so the field must be set first.
    void tryOn(int64_t pendantId) {
        triedPendant_ = pendantId;
        pendants_.refresh();
        showPendant();
    }
    void showPendant() {
        const SkinClient* skin = AM::skinOrDefault(shownSkinId());
        AM::showPendant(node("skin"), triedPendant_, skin ? std::optional(AM::directionOf(*skin)) : std::nullopt);
        // Visible only while the snake wears a pendant that the player doesn't wear; showSkin()
        // keeps the same rule.
        setVisible("scz", triedPendant_ && triedPendant_ != PD::user.pendantID);
    }

    // Used for putting on, for taking off (0) and for an expired loan. The local value is set
    // first, then the player's extra info goes out over the socket. "pendant_id" is set by hand so
    // that a 0 is sent too and the pendant comes off for others.
    static void setWornPendant(int64_t pendantId) {
        PD::setPendantID(pendantId);
        Json extraInfo = Json::parse(PD::getSelfExtraInfo());
        extraInfo.set("pendant_id", pendantId);  // getSelfExtraInfo leaves out 0
        SocketClient::sendData({.key = Messages::ChangeUserParams,
                                .value = {{"extraInfo", extraInfo.dump()}},
                                .tip = LG::xiugaiTXK,
                                .noLoad = true});
    }
    // The server is asked by `id`, but what is worn and compared everywhere else is `wornId`.
    void wear(Node* button, const SkinHouse::Ornament& pendant, bool putsOn) {
        Machine::claim(button, "set_pendant", {{"skinId", pendant.id}, {"type", int(putsOn ? putOn : takeOff)}},
                       {.apply =
                            [pendant, putsOn](const Reply& reply) {
                                if (reply.ok()) setWornPendant(putsOn ? pendant.wornId : 0);
                            },
                        .show =
                            [this, pendant, putsOn](const Reply& reply) {
                                if (!reply.ok()) return TipMg::showTip(reply.message());
                                if (putsOn) trackClick("100", pendant.id);
                                tryOn(putsOn ? pendant.wornId : 0);
                            },
                        .alsoDisabled = node("list")});
    }

    // --- The snake's skin
    void requestSkins() {
        // The themed skins are loaded after the themes, and the sets are built only when both are
        // there, since allSets() reads both lists.
        AM::getSkinThemeList(ifValid(this, [this] { SkinHouse::loadThemed(this, [this] { applySkins(); }); }));
    }
    // Keeps the player's choice over a reload and looks for the worn skin only if nothing is
    // chosen. An empty result leaves the old sets in place, so once filled, `sets_` is never empty
    // again.
    void applySkins() {
        std::vector<Set> sets = allSets();
        if (sets.empty()) return;
        sets_ = std::move(sets);
        if (set_ < 0) findWorn();
        // The new list may be shorter: index 7 with 5 sets becomes 4. showSet() does the same for
        // the skin.
        set_ = std::min(set_, int(sets_.size()) - 1);
        showSet(set_, skin_);
    }
    // Starts from the first skin of the first set, which remains if nothing matches. A themed skin
    // is also found through its item's "nitheme", since the worn form's id may differ from the one
    // in the set.
    void findWorn() {
        set_ = skin_ = 0;
        const Item* worn = GD::items[PD::user.skinID];
        const int64_t themedSkin = worn ? worn->fields["nitheme"].integer() : 0;
        for (int i = 0; i < int(sets_.size()); ++i) {
            const Set& set = sets_[size_t(i)];
            if (themedSkin && set.themedSkin == themedSkin) set_ = i;
            for (int k = 0; k < int(set.skins.size()); ++k)
                if (set.skins[size_t(k)].id == PD::user.skinID) {
                    set_ = i;
                    skin_ = k;
                }
        }
    }
    bool hasChosenSet() const { return set_ >= 0 && set_ < int(sets_.size()); }
    // Goes by the worn skin until the sets are loaded and again after endTryOn().
    int64_t shownSkinId() const { return hasChosenSet() ? chosenSkin().id : PD::user.skinID; }
    // Call only if hasChosenSet() is true; the indexes aren't checked here.
    const SkinOption& chosenSkin() const { return sets_[size_t(set_)].skins[size_t(skin_)]; }

    // Draws the tiles anew for the chosen set and ends with showSkin(). `skin` may be out of
    // range: 5 in a set of 3 skins becomes 2.
    void showSet(int index, int skin) {
        set_ = index;
        const Set& set = sets_[size_t(index)];
        skin_ = std::clamp(skin, 0, int(set.skins.size()) - 1);
        setText("btn_theme/name", set.name);
        SkinHouse::showThemeSky(*this, set.theme);
        node("skins")->removeChildren();
        // A themed skin has a single option, so the loop makes no tiles for it.
        for (int i = 0; !set.themedSkin && i < int(set.skins.size()); ++i) {
            Ref<Node> tile = addTile(i, int(set.skins.size()));
            if (!tile) break;
            const ByName view(tile.get());
            const Item* item = GD::items[set.skins[size_t(i)].id];
            view.setPicture("frame", "fang" + std::to_string(item ? item->quality : 1) + ".png");
            view.setPicture("tou", "skin_head_" + std::to_string(set.skins[size_t(i)].id) + ".png");
            view.setVisible("tou", true);
            view.setVisible("chosen", i == skin_);
            tile->onClick([this, index, i] {  // endTryOn may have reset set_ since
                if (i == skin_ && index == set_) return;
                // showSet() removes all tiles, including the tapped one whose handler is still
                // running, so it waits until the handler is done. The index is limited once more
                // because the sets may have been replaced in the meantime.
                after(0, [this, index, i] { showSet(std::min(index, int(sets_.size()) - 1), i); });
            });
        }
        showSkin();
    }
    // Returns null if the layout is missing.
    Ref<Node> addTile(int index, double count) {
        Ref<Node> tile = Layouts::load("skinshop/csb/jh_unlockCell.csb");
        if (!tile) return tile;
        for (const char* part : {"tou", "chosen", "level", "pool", "validTime", "redPoint"})
            ByName(tile.get()).setVisible(part, false);
        // Up to 4 tiles stand 100 apart. With 6 the step shrinks to 80 and the scale to 0.624, and
        // they stand from -200 to 200, centred on 0. `count` is a double so that these divisions
        // keep their fractions.
        const double step = std::min(kTileStep, kTilesWide / count);
        tile->setScale(kTileScale * step / kTileStep);
        tile->setPosition({(index - (count - 1) / 2) * step, 0});
        node("skins")->addChild(tile);
        return tile;
    }
    // Draws the snake with the tried pendant and sets the buttons for its skin. An owned skin gets
    // either "playingBtn" or "setplayBtn", one not owned gets "xbg", and without a chosen set all
    // three are hidden.
    void showSkin() {
        const int64_t id = shownSkinId();
        AM::showSnake({.parent = node("skin"),
                       .skinID = id,
                       .scale = kSnakeScale,
                       .countScale = kLengthScale,
                       .headScale = kHeadScale,
                       .swingStateLoop = true,
                       .pendantID = triedPendant_,
                       .pendantScale = kPendantScale});
        setVisible("scz", triedPendant_ && triedPendant_ != PD::user.pendantID);
        AM::setQuality(node<Image>("skinTag"), node<Image>("tagName"), node<Text>("skinName"), id);
        const bool own = hasChosenSet() && chosenSkin().own;
        setVisible("playingBtn", own && id == PD::user.skinID);
        setVisible("setplayBtn", own && id != PD::user.skinID);
        setVisible("xbg", hasChosenSet() && !own);
        // The lines below read chosenSkin() and concern just skins still to be made from pieces.
        if (!hasChosenSet() || own) return;
        SkinHouse::showPieces(ByName(node("xbg/pieces")), chosenSkin().pieces);
        // Exactly one of the two shows: "hcBtn" makes the skin if there are enough pieces, "hqBtn"
        // leads to where more can be had.
        setVisible("hcBtn", chosenSkin().pieces.enough());
        setVisible("hqBtn", !chosenSkin().pieces.enough());
    }

    void showThemes(bool isVisible) {
        setVisible("themeList", isVisible);
        if (!isVisible) return;
        // The rows are made each time the list opens, so the highlighted one matches the present
        // `set_`.
        fillGrid(node<ScrollView>("themes"), themeRow_, int(sets_.size()), {.step = {0, kThemeStep}, .left = 115},
                 [this](Node* row, int i) {
                     auto button = dynamic_cast<Button*>(row);
                     button->setTitle(sets_[size_t(i)].name);
                     if (i == set_) button->setPicture("kit/button-yellow");
                     button->onClick([this, i] {
                         showThemes(false);
                         // Another set starts with its first skin; choosing the present one again
                         // keeps the skin.
                         if (i != set_) showSet(i, 0);
                     });
                 });
    }

    void makeSkin() {
        // A copy, because `sets_` may be replaced before the reply comes.
        const SkinOption skin = chosenSkin();
        // Passes a value between the two callbacks: `apply` stores the function that shows the
        // gain, `show` hands it to the skin's window as a callback. Both return early on failure,
        // so an empty function isn't used.
        auto showDressGain = std::make_shared<std::function<void()>>();
        Machine::claim(node("hcBtn"), skin.themed ? "ni_skin_upgrade" : "skinUpgrade", {{"skinId", skin.id}, {"lv", 0}},
                       {.apply =
                            [showDressGain, skin](const Reply& reply) {
                                if (!reply.ok()) return;
                                const Json& step = reply.data()["niThemeAttr"];
                                // Updates the local lists, so that applySkins() in `show` can
                                // rebuild the sets without waiting for another request.
                                if (skin.themed) SkinHouse::setThemedStep(skin.id, step["current"], step["next"]);
                                else SkinHouse::markOwned(skin.id);
                                *showDressGain = UpDressMg::storeAndShowLater(reply.data()["dressInfo"]);
                                PD::requestSkinDatas();
                            },
                        .show =
                            [this, skin, showDressGain](const Reply& reply) {
                                // After a refusal the skins are loaded again, as the pieces or
                                // owned skins shown here may be out of date.
                                if (!reply.ok()) requestSkins();
                                if (!reply.ok()) return TipMg::showTip(reply.message());
                                applySkins();
                                TipMg::showTip(skin.themed ? LG::conJsSuccess : LG::conHcSuccess);
                                AM::showSkinThemeInfo(parent(), skin.id, {.callback = *showDressGain});
                                // This page listens too, so it asks the server for the skins once
                                // more if it is visible.
                                Events::dispatch(TM::UPDATE_THEMELIST, "");
                            }});
    }

    // The grid for the left list; onEnter() must build it before show() or refresh() is called.
    ListOf<SkinHouse::Ornament> pendants_;
    int64_t triedPendant_ = 0;  // the pendant that the snake on this page wears; 0: none
    // Empty until the first load succeeds, which is how "btn_theme" knows that it has to load.
    std::vector<Set> sets_;
    // Indexes of the set and of the skin in it. `set_` is -1 while the snake has the player's worn skin.
    int set_ = -1, skin_ = 0;
    Ref<Node> themeRow_;
};
}  // namespace

// The page's class is local to this file, so other code gets it through this function as a
// HousePage.
Ref<HousePage> makePendantsPage() { return make<PendantsPage>(); }
