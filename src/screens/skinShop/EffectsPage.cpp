// Kill effects: what blooms when the player beats somebody. The worn one is always on show.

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
constexpr int kPage = 1200103, kKillEffect = 2, kFirstEffect = 2001;
constexpr int kInner = 12, kOuter = 14;
constexpr double kInnerRing = 152, kOuterRing = 206, kOpenSeconds = 0.45, kStaySeconds = 4.5, kSinkSeconds = 1.2;
constexpr int kBody = 8, kColumns = 3;
constexpr double kCard = 254, kMargin = 60;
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
        effects_.build(
            {.host = node("list"), .layout = "skinshop/csb/js_killCell.csb", .columns = fitColumns(), .muted = true},
            [this](ListCell& cell, const SkinHouse::Ornament& one) { fill(cell, one); });
        effects_.onClick([this](const SkinHouse::Ornament& one, int) {
            if (one.lacksPieces()) showSource(one);
        });
        listen(TM::UPDATE_SKIN, [this] { showWinner(); });
        for (const char* reason : {TM::UPDATE_THEMELIST, TM::ACCOUNT_RELOADED})  // pieces were won elsewhere, say
            listen(reason, [this] {
                if (visibleInTree()) request();
            });
        showWinner();
    }
    void onTabChosen() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        request();
    }

private:
    // A wide screen has room for more columns. Gives their number.
    int fitColumns() {
        auto list = node("list");
        const double room = list->width() + 2 * AM::getGapSize().width;
        const int columns = int((room - kMargin) / kCard) > kColumns ? int(room / kCard) : kColumns,
                  more = columns - kColumns;
        list->setX(list->x() - more * kCard / 2);
        list->setSize({list->width() + more * kCard, list->height()});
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
    // The first effect, which everybody has, is listed only while it is worn.
    void applyList(const Json& data) {
        worn_ = data["fighting"].integer();
        std::vector<SkinHouse::Ornament> all;
        for (const Json& row : data["list"])
            if (const int64_t id = row["id"].integer(); GD::deathEnergy[id] && (id != kFirstEffect || worn_ == id))
                all.emplace_back(row);
        PD::skinTips.killSkin = std::ranges::any_of(all, &SkinHouse::Ornament::isMakeable);
        Events::dispatch(TM::UPDATE_SKINSHOP);
        if (all.empty()) return;
        setText("owned", std::to_string(std::ranges::count_if(all, &SkinHouse::Ornament::own)));
        setText("all", "/" + std::to_string(all.size()));
        effects_.show(std::move(all));
        playEffect();
    }

    void fill(ListCell& cell, const SkinHouse::Ornament& one) {
        const bool worn = one.id == worn_;
        cell.setPicture("card", worn ? "fair/card-worn" : "fair/card");
        cell.setText("title", one.name);
        cell.setPicture("icon", AM::killSkinPicture(one.id) + ".png");
        cell.setVisible("dress", one.dress > 0);
        cell.setText("dress/num", "👗 " + std::to_string(one.dress));
        SkinHouse::showActions(cell, one, worn);
        cell.onTap(
            "btn_use", [this, id = one.id, button = cell.node("btn_use")] { wear(button, id); }, 0.5);
        for (const char* button : {"btn_buy", "btn_make"})
            cell.onTap(
                button,
                [this, one, button = cell.node(button)] {
                    SkinHouse::obtain(button, effects_, "kill_obtain", one, TM::SKILL_SKIN_TYPE, [this, one](bool got) {
                        if (got && one.unlock == SkinHouse::Ornament::byPieces) trackClick("102", one.id);
                        request();
                    });
                },
                0.5);
        cell.onTap(
            "btn_pieces", [this, one] { showSource(one); }, 0.5);
        cell.onTap(
            "btn_source", [this, one] { showSource(one); }, 0.5);
    }
    static void trackClick(const char* what, int64_t id) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, what + std::to_string(id));
    }

    void showSource(const SkinHouse::Ornament& one) {
        trackClick("101", one.id);
        AM::propGetway({.name = one.name,
                        .wayStr = one.from,
                        .icon = AM::killSkinPicture(one.id) + ".png",
                        .go = SkinHouse::sourceOpener(one)});
    }

    void wear(Node* button, int64_t id) {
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
                        .others = node("list")});
    }
    // The worn one stays where the worn one was.
    void swapWorn(int64_t id) {
        auto& all = effects_.records();
        const auto now = std::ranges::find(all, id, &SkinHouse::Ornament::id),
                   before = std::ranges::find(all, worn_, &SkinHouse::Ornament::id);
        worn_ = id;
        if (now == all.end() || before == all.end()) return request();
        std::swap(*now, *before);
        effects_.refresh();
        playEffect();
    }

    // A streak from the ground, the head pops, and two rings open and sink.
    void playEffect() {
        const Item* item = GD::items[worn_];
        setText("worn", item ? AM::plainName(item->itemName) : "");
        auto petals = node("petals");
        petals->removeChildren();
        petals->stopActions();
        if (!item) return;
        std::string sign = AM::killSkinPicture(worn_);
        sign = "effect_sign_" + sign.substr(sign.rfind('_') + 1);
        for (int i = 0; i < kInner + kOuter; ++i) {
            const bool inner = i < kInner;
            const double angle = 2 * std::numbers::pi * (inner ? double(i) / kInner : (i + 0.5) / kOuter);
            const Vec2 to = Vec2{std::cos(angle), std::sin(angle)} * (inner ? kInnerRing : kOuterRing);
            auto* petal = petals->add<Image>(sign);
            petal->setScale(0.01);
            const double size = (inner ? 0.95 : 0.6) * (i % 2 ? 0.8 : 1);
            petal->run(
                Act::sequence({Act::wait(inner ? 0.1 : 0.25),
                               Act::together({Act::ease(Ease::backOut, Act::moveTo(kOpenSeconds, to)),
                                              Act::scaleTo(kOpenSeconds, size)}),
                               Act::wait(kStaySeconds),
                               Act::together({Act::moveBy(kSinkSeconds, {0, -40}), Act::fadeOut(kSinkSeconds)})}));
        }
        petals->run(Act::sequence(
            {Act::wait(kOpenSeconds + kStaySeconds + 2 * kSinkSeconds), Act::call([this] { playEffect(); })}));
        for (const char* part : {"burst", "beaten"}) {
            node(part)->stopActions();
            node(part)->setScale(0.4);
            node(part)->run(Act::ease(Ease::backOut, Act::scaleTo(kOpenSeconds, 1)));
        }
    }

    // The player's own snake crawls away and does not look back.
    void showWinner() {
        auto place = node("winner");
        place->removeChildren();
        for (int i = kBody; i >= 1; --i) {
            Ref<Node> part = AM::skinSegment(PD::user.skinID, i, i == kBody);
            part->setPosition({i == 1 ? 0 : (i - 1) * kBodyGap + 14, i == 1 ? 8 : 10 * std::sin(i * 0.9) - 14});
            part->setRotation(i == 1 ? 84 : 180 + 8 * std::cos(i * 0.9));
            part->setScale(i == 1 ? kHeadSize : kBodySize);
            place->addChild(part);
        }
        auto* shades = place->add<Image>("fair/shades");
        shades->setPosition({0, 8});
        shades->setRotation(-6);
        shades->setScale(kHeadSize);
    }

    ListOf<SkinHouse::Ornament> effects_;
    int64_t worn_ = 0;
};
}  // namespace

Ref<HousePage> makeEffectsPage() { return make<EffectsPage>(); }
