// The tab for kill effects, which play in a match when the player kills another snake.

#include <numbers>

#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/Effects.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/skinShop/SkinHouse.h"
#include "src/screens/skinShop/Texts.h"

namespace {
// Shows the kill effects that the server lists, and acts out the worn one in an animation that
// repeats. Choosing the tab requests the list; applyList() then stores the worn id, filters the
// rows and hands them to effects_, whose cells are drawn by fill(). The buttons in a cell wear,
// buy or make an effect, or show where it comes from. Wearing one swaps two records locally, while
// buying or making loads the list again. worn_ links these steps: fill() and playEffect() both
// read it, so it has to be set before either runs.
constexpr int kPage = 1200103, kKillEffect = 2, kFirstEffect = 2001;
constexpr int kInnerPetals = 12, kOuterPetals = 14;
constexpr double kInnerRadius = 152, kOuterRadius = 206, kOpenSeconds = 0.45, kStaySeconds = 4.5, kSinkSeconds = 1.2;
constexpr int kBodySegments = 8, kColumns = 3;
constexpr double kCardWidth = 254, kMargin = 60;
constexpr double kBodyGap = 50, kBodySize = 1.05, kHeadSize = 1.5;

class EffectsPage : public HousePage {
public:
    void onEnter() override {
        load("skinshop/csb/kill.csb");
        AM::fitBg(node("sky"));
        AM::setPos(node("left"), {-1, -1});
        AM::setPos(node("counter"), {-1, 1});
        AM::setPos(node("list"), {1, 0});
        SkinHouse::stretchList(node("list"));
        // fitColumns() runs while these options are put together, so the list is already moved and
        // widened when build() starts. It shifts the list from its current x, so it has to come
        // after setPos().
        effects_.build(
            {.host = node("list"), .layout = "skinshop/csb/js_killCell.csb", .columns = fitColumns(), .muted = true},
            [this](ListCell& cell, const SkinHouse::Ornament& effect) { fill(cell, effect); });
        effects_.onClick([this](const SkinHouse::Ornament& effect, int) {
            if (effect.lacksPieces()) showSource(effect);
        });
        listen(TM::UPDATE_SKIN, [this] { showWinner(); });
        // The player may have won pieces elsewhere.
        for (const char* eventKey : {TM::UPDATE_THEMELIST, TM::ACCOUNT_RELOADED})
            listen(eventKey, [this] {
                // A hidden tab skips the request, because onTabChosen() loads the list anyway when
                // the player comes back to it.
                if (visibleInTree()) request();
            });
        showWinner();
    }
    void onTabChosen() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        request();
    }

private:
    // On a wide screen, makes room for more columns. Returns their number.
    int fitColumns() {
        // Expects a list that is still kColumns wide. It adds to the current width, so a second
        // call would widen the list again.
        auto list = node("list");
        const double available = list->width() + 2 * AM::getGapSize().width;
        // With 1080 available, (1080 - 60) / 254 gives 4, which is more than 3, so there are 1080
        // / 254 = 4 columns: the list moves left by 127 and grows by 254. With 900 the first
        // quotient is 3, and nothing changes.
        const int columns = int((available - kMargin) / kCardWidth) > kColumns ? int(available / kCardWidth) : kColumns,
                  added = columns - kColumns;
        list->setX(list->x() - added * kCardWidth / 2);
        list->setSize({list->width() + added * kCardWidth, list->height()});
        return columns;
    }
    void request() {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("kill_list", {}, ifValid(this, [this](const Reply& reply) {
                                    if (!reply.ok()) return TipMg::showTip(reply.message());
                                    applyList(reply.data());
                                }));
        });
    }
    // Every player has the first effect. It is listed only while it is worn.
    void applyList(const Json& data) {
        // Set before the rows are filtered, because the filter below compares the first effect
        // with it. With 2003 worn, row 2001 is dropped; with 2001 worn, it stays. Rows whose id
        // has no entry in GD::deathEnergy are dropped too.
        worn_ = data["fighting"].integer();
        std::vector<SkinHouse::Ornament> effects;
        for (const Json& row : data["list"])
            if (const int64_t id = row["id"].integer(); GD::deathEnergy[id] && (id != kFirstEffect || worn_ == id))
                effects.emplace_back(row);
        // The tip is updated before the check for an empty list, so that an empty list switches it
        // off as well.
        PD::skinTips.killSkin = std::ranges::any_of(effects, &SkinHouse::Ornament::isMakeable);
        Events::dispatch(TM::UPDATE_SKINSHOP);
        if (effects.empty()) return;
        setText("owned", std::to_string(std::ranges::count_if(effects, &SkinHouse::Ornament::own)));
        setText("all", "/" + std::to_string(effects.size()));
        // The records are moved away here, so both counts have to be taken before this line.
        effects_.show(std::move(effects));
        playEffect();
    }

    void fill(ListCell& cell, const SkinHouse::Ornament& effect) {
        const bool worn = effect.id == worn_;
        cell.setPicture("card", worn ? "fair/card-worn" : "fair/card");
        cell.setText("title", effect.name);
        cell.setPicture("icon", AM::killSkinPicture(effect.id) + ".png");
        cell.setVisible("dress", effect.dress > 0);
        cell.setText("dress/num", "👗 " + std::to_string(effect.dress));
        SkinHouse::showActions(cell, effect, worn);
        // The handlers copy the id or the whole effect instead of keeping the reference, since
        // swapWorn() and a new list change the records while the cells exist.
        cell.onTap(
            "btn_use", [this, id = effect.id, button = cell.node("btn_use")] { wear(button, id); }, 0.5);
        for (const char* button : {"btn_buy", "btn_make"})
            cell.onTap(
                button,
                [this, effect, button = cell.node(button)] {
                    SkinHouse::obtain(button, effects_, "kill_obtain", effect, TM::SKILL_SKIN_TYPE,
                                      [this, effect](bool got) {
                                          if (got && effect.unlock == SkinHouse::Ornament::byPieces)
                                              trackClick("102", effect.id);
                                          // Runs whether or not the player got the effect, so that
                                          // the list shows the server's state either way.
                                          request();
                                      });
                },
                0.5);
        cell.onTap(
            "btn_pieces", [this, effect] { showSource(effect); }, 0.5);
        cell.onTap(
            "btn_source", [this, effect] { showSource(effect); }, 0.5);
    }
    static void trackClick(const char* what, int64_t id) {
        // The id is appended as text, not added: "101" and 2005 become "1012005".
        Machine::trackPage(kPage, GPD::TYPE_CLICK, what + std::to_string(id));
    }

    void showSource(const SkinHouse::Ornament& effect) {
        trackClick("101", effect.id);
        AM::propGetway({.name = effect.name,
                        .wayStr = effect.sourceText,
                        .icon = AM::killSkinPicture(effect.id) + ".png",
                        .go = SkinHouse::sourceOpener(effect)});
    }

    void wear(Node* button, int64_t id) {
        // `apply` captures only the id, so storing the new effect doesn't depend on the page.
        // Whatever touches the page is in `show`. The list is disabled along with the button, so
        // that no second effect is picked meanwhile.
        Machine::claim(button, "set_skin", {{"skinId", id}, {"type", kKillEffect}},
                       {.apply =
                            [id](const Reply& reply) {
                                if (reply.ok()) PD::setFightSkinId(id);
                            },
                        .show =
                            [this, id](const Reply& reply) {
                                TipMg::showTip(reply.ok() ? LG::setBattleSuccess : reply.message());
                                if (!reply.ok()) return;
                                trackClick("100", id);
                                swapWorn(id);
                            },
                        .alsoDisabled = node("list")});
    }
    // The newly worn effect takes the old one's place in the list.
    void swapWorn(int64_t id) {
        auto& effects = effects_.records();
        // Both rows are looked up before worn_ changes, because the old one is found by the old
        // value.
        const auto newRow = std::ranges::find(effects, id, &SkinHouse::Ornament::id),
                   oldRow = std::ranges::find(effects, worn_, &SkinHouse::Ornament::id);
        worn_ = id;
        // Without both rows there is nothing to swap, so the list is loaded again. worn_ already
        // holds the new id by then.
        if (newRow == effects.end() || oldRow == effects.end()) return request();
        std::swap(*newRow, *oldRow);
        effects_.refresh();
        playEffect();
    }

    // Repeats the worn effect: the beaten snake pops up, and two rings of petals open and sink.
    void playEffect() {
        const Item* item = GD::items[worn_];
        setText("worn", item ? AM::plainName(item->itemName) : "");
        // Also stops the pending repeat, which runs on this node. Otherwise a call from swapWorn()
        // or applyList() would leave two repeats running. Without an item the method ends after
        // this cleanup, and nothing is scheduled.
        auto petals = node("petals");
        petals->removeChildren();
        petals->stopActions();
        if (!item) return;
        std::string picture = AM::killSkinPicture(worn_);
        // Keeps what follows the last underscore: a name ending in "_12" gives "effect_sign_12".
        // Without an underscore, rfind() returns npos, npos + 1 wraps to 0, and the whole name is
        // used.
        picture = "effect_sign_" + picture.substr(picture.rfind('_') + 1);
        for (int i = 0; i < kInnerPetals + kOuterPetals; ++i) {
            const bool inner = i < kInnerPetals;
            // Inner petals stand 30 degrees apart, starting at 0. For the outer ring `i` runs on
            // from 12 to 25, which only changes where the ring starts: 14 steps of 1/14 turn still
            // close the circle.
            const double angle = 2 * std::numbers::pi * (inner ? double(i) / kInnerPetals : (i + 0.5) / kOuterPetals);
            const Vec2 target = Vec2{std::cos(angle), std::sin(angle)} * (inner ? kInnerRadius : kOuterRadius);
            auto* petal = petals->add<Image>(picture);
            petal->setScale(0.01);
            // Every second petal is smaller: 0.95 and 0.76 in the inner ring, 0.6 and 0.48 in the
            // outer one.
            const double size = (inner ? 0.95 : 0.6) * (i % 2 ? 0.8 : 1);
            petal->run(
                Act::sequence({Act::wait(inner ? 0.1 : 0.25),
                               Act::together({Act::ease(Ease::backOut, Act::moveTo(kOpenSeconds, target)),
                                              Act::scaleTo(kOpenSeconds, size)}),
                               Act::wait(kStaySeconds),
                               Act::together({Act::moveBy(kSinkSeconds, {0, -40}), Act::fadeOut(kSinkSeconds)})}));
        }
        // The wait has to outlast the slowest petal, as the next run removes them all. It is 0.45
        // + 4.5 + 2.4 = 7.35 seconds, and an outer petal ends after 0.25 + 0.45 + 4.5 + 1.2 = 6.4.
        petals->run(Act::sequence(
            {Act::wait(kOpenSeconds + kStaySeconds + 2 * kSinkSeconds), Act::call([this] { playEffect(); })}));
        for (const char* part : {"burst", "beaten"}) {
            node(part)->stopActions();
            node(part)->setScale(0.4);
            node(part)->run(Act::ease(Ease::backOut, Act::scaleTo(kOpenSeconds, 1)));
        }
    }

    void showWinner() {
        auto place = node("winner");
        place->removeChildren();
        // Counts down, so that the head, segment 1, is added after the body, and the sunglasses
        // after the head. Segment 2 lies at x = 64 and segment 8 at x = 364, on a sine wave.
        for (int i = kBodySegments; i >= 1; --i) {
            Ref<Node> part = AM::skinSegment(PD::user.skinID, i, i == kBodySegments);
            part->setPosition({i == 1 ? 0 : (i - 1) * kBodyGap + 14, i == 1 ? 8 : 10 * std::sin(i * 0.9) - 14});
            part->setRotation(i == 1 ? 84 : 180 + 8 * std::cos(i * 0.9));
            part->setScale(i == 1 ? kHeadSize : kBodySize);
            place->addChild(part);
        }
        auto* sunglasses = place->add<Image>("fair/shades");
        // The same position and scale as the head, so a change to the head's has to be made here
        // too.
        sunglasses->setPosition({0, 8});
        sunglasses->setRotation(-6);
        sunglasses->setScale(kHeadSize);
    }

    ListOf<SkinHouse::Ornament> effects_;
    int64_t worn_ = 0;
};
}  // namespace

Ref<HousePage> makeEffectsPage() { return make<EffectsPage>(); }
