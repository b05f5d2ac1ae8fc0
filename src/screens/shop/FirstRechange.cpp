// The window for the first recharge, which brings diamonds, gold and one of two skins. The seesaw lifts the skin that
// the player taps, and fireflies fly to it.

#include <algorithm>
#include <set>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/PopupTexts.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/features/start/Switches.h"
#include "src/features/storeRating/Rating.h"
#include "src/parts/popups/Notice.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/HallState.h"
#include "src/player/User.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/shop/Texts.h"

namespace {
// Sells a pack that contains one of two skins. The offer and the list of owned skins are requested
// side by side and may arrive in either order, so both replies end in showOwned(), which waits for
// the offer. A tap on a card sets chosen_, without which buy() refuses to start. After the
// payment, the offer is closed and the balances change, then come the reward window and the
// request for the skin's dress gain, whose reply closes this window.
constexpr int kPage = 1400001, kOfferShop = 2, kBuyClick = 9;
constexpr double kSnakeScale = 1, kChosenSnakeScale = 1.25, kOtherSnakeScale = 0.98;
constexpr double kTiltDegrees = 11.5, kTiltSeconds = 0.5;
constexpr double kSwarmX[] = {973, 361}, kFlySeconds = 0.7;  // x above each of the two skins

struct Offer {
    // The gift is added to the paid diamonds: 60 plus a gift of 6 is shown and credited as 66.
    explicit Offer(const Json& pack)
        : goods(Purchase::of(pack)),
          diamonds(pack["diamonds"].number() + pack["giveDiamonds"].number()),
          gold(pack["gold"].number()) {
        for (const Json& skin : pack["prop"]) skins.push_back({skin["id"].integer(), skin["debris"].number()});
        // Both cards index this list without a check, so it must have two entries. A missing skin
        // gets id 0, which hides its card; further skins are dropped.
        skins.resize(2);
    }
    Purchase goods;
    double diamonds, gold;
    struct Skin {
        int64_t id = 0;
        double debris = 0;  // pieces that replace the skin if the player owns it already
    };
    std::vector<Skin> skins;
};

// The newcomers' packs take over in the hall once this offer is gone, but only if they are open
// for this player.
void closeOffer() {
    PD::switches.first_rechange = false;
    HallPanel::setEntrance("btn_shouchong", false, false);
    if (!PD::newUserBagOpen) return;
    PD::newBagStatusOpen = true;
    HallPanel::setEntrance("btn_newPeopleReward", true, true);
}

class FirstRechange : public BaseGame {
public:
    FirstRechange() { setName("FirstRechangePanel"); }

    void onEnter() override {
        using Lock = PD::funcLockStateEnums;
        // The check leaves a state alone that has already reached the end.
        if (PD::getFuncState(PD::funcEnums::ActFirstRcharge) < Lock::End)
            PD::setFuncState(PD::funcEnums::ActFirstRcharge, Lock::End);
        load("firstrecharge/csb/firstCZ.csb");
        AM::keepNoticesAbove(this);
        // Stays hidden until the offer has arrived, so that a failed request closes the window
        // without the player having seen it empty.
        setVisible(false);
        AM::addSpine(node("Image_bottom"), "spine/first_rechange/xdpf_xia_jiemian");
        AM::addSpine(node("img_bg"), "spine/first_rechange/xdpf_shang_jiemian");
        AM::addSpine(node("btn_cz/node_ani"), "spine/first_rechange/qlv_6yuan_anniu");
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        onTap("btn_close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
            AM::showNextPop();
        });
        onTap("btn_cz", [this] { buy(); });
        // The cards start without highlight and ownership mark, and are invisible until show()
        // knows their skins. Both the card and its label react to a tap.
        for (int card : {0, 1}) {
            AM::addSpine(cardView(card).node("effect"), "spine/first_rechange/xdpf_xuanzhong");
            for (const char* part : {"effect", "img_has"}) cardView(card).setVisible(part, false);
            setVisible(nameOf(card), false);
            for (const std::string& button : {nameOf(card), nameOf(card) + "/label"})
                onTap(button, [this, card] { choose(card); });
        }
        after(0, [this] { request(); });
    }

private:
    static std::string nameOf(int card) { return "skin_" + std::to_string(card + 1); }
    ByName cardView(int card) const { return ByName(node(nameOf(card))); }

    void request() {
        // Also sent again when the result of a payment is uncertain, so show() must cope with
        // being called more than once.
        Machine::requestMsg("first_rechange", {{"showId", kOfferShop}},
                            ifValid(this,
                                    [this](const Reply& reply) {
                                        if (reply.ok()) return show(reply.data()["list"]);
                                        TipMg::showTip(reply.message());
                                        close();
                                    }),
                            {.withAnimi = false});
        // Only the ownership marks depend on this reply. If it fails, a tip appears and the offer
        // can still be bought.
        Machine::requestMsg("mall_list", {},
                            ifValid(this,
                                    [this](const Reply& reply) {
                                        if (!reply.ok()) return TipMg::showTip(reply.message());
                                        for (const Json& skin : reply.data()["list"]) {
                                            // Only state 1 counts as owned. Ids are added and
                                            // never removed, so a repeated reply does no harm.
                                            if (skin["state"].integer() == 1) owned_.insert(skin["id"].integer());
                                        }
                                        showOwned();
                                    }),
                            {.withAnimi = false});
    }

    void show(const Json& list) {
        setVisible(true);
        AM::nodeAction(node("bg"));
        // offer_ isn't set here, and without an offer choose(), buy() and showOwned() do nothing.
        if (list.size() == 0) return TipMg::showTip(LG::firstRechangeTip::fuwuqiSJYC);
        offer_.emplace(list[0]);
        for (int card : {0, 1}) {
            const ByName view = cardView(card);
            const int64_t id = offer_->skins[size_t(card)].id;
            // Id 0 comes from the padding in Offer.
            node(nameOf(card))->setVisible(id > 0);
            showSnakeAt(view.node("img_skin"), id, kSnakeScale, true);
            const SkinClient* skin = GD::skinClient[id];  // null if the table doesn't contain the skin
            // Both labels get the same name because mark() switches between them.
            for (const char* label : {"skin_name1", "skin_name2"}) view.setText(label, skin ? skin->name : "");
            mark(card, false);
        }
        setText("jl_1/txt_num", LG::currency::diamond + std::string("×") + Json(offer_->diamonds).text());
        setText("jl_2/txt_num", LG::currency::coin + std::string("×") + Json(offer_->gold).text());
        setText("btn_cz", offer_->goods.price.text() + LG::vipData::moneyBuy);
        showOwned();
    }

    void mark(int card, bool chosen) {
        const ByName view = cardView(card);
        view.setVisible("skin_name1", chosen);
        view.setVisible("skin_name2", !chosen);
        view.setVisible("effect", chosen);
        view.setPicture("label", chosen ? "offers/label-chosen" : "offers/label");
    }

    void showOwned() {
        // The list of owned skins can arrive before the offer. show() calls this again later.
        if (!offer_) return;
        for (int card : {0, 1}) cardView(card).setVisible("img_has", owned_.contains(offer_->skins[size_t(card)].id));
    }

    void choose(int card) {
        if (!offer_) return;
        chosen_ = card;
        // Both cards are updated on each tap, so the one chosen before loses its highlight and
        // shrinks to 0.98 while the new one grows to 1.25.
        for (int each : {0, 1}) {
            mark(each, each == card);
            auto snake = cardView(each).node("img_skin");
            showSnakeAt(snake, offer_->skins[size_t(each)].id, kSnakeScale, each != card);
            // Without this, a quick second tap would leave two scalings running against each
            // other.
            snake->stopActions();
            snake->run(Act::ease(Ease::backOut,
                                 Act::scaleTo(kTiltSeconds, each == card ? kChosenSnakeScale : kOtherSnakeScale)));
        }
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(card + 1));
        // For card 0, the seesaw turns to -11.5 degrees and the cards turn to +11.5, which adds up
        // to 0.
        tilt(node("seesaw"), card == 0 ? -kTiltDegrees : kTiltDegrees);
        // The skins stay upright.
        for (int each : {0, 1}) tilt(node(nameOf(each)), card == 0 ? kTiltDegrees : -kTiltDegrees);
        auto swarm = node("swarm");
        swarm->stopActions();
        // Only x changes; the fireflies keep their height.
        swarm->run(Act::ease(Ease::sineInOut, Act::moveTo(kFlySeconds, {kSwarmX[card], swarm->y()})));
    }
    // The seesaw and the cards share this duration and easing, so their opposite turns cancel out
    // during the movement too and not just at its end.
    static void tilt(CheckedPtr<Node> node, double degrees) {
        node->stopActions();
        node->run(Act::ease(Ease::backOut, Act::rotateTo(kTiltSeconds, degrees)));
    }

    void buy() {
        if (!offer_) return;
        Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(kBuyClick));
        // The tap has been tracked by now, even if no skin is chosen yet.
        if (chosen_ < 0) return TipMg::showTip(LG::firstRechangeTip::xinyiPF);
        const Offer::Skin skin = offer_->skins[size_t(chosen_)];
        // A copy, so that the chosen skin's id goes into this purchase and offer_ stays as loaded.
        Purchase goods = offer_->goods;
        goods.prop_id = std::to_string(skin.id);
        // Holds its own offer and skin, because the window may be gone when the payment completes.
        // The hall and the balances are updated in any case; only the celebration needs the
        // window.
        auto onPaid = [offer = *offer_, skin](FirstRechange* screen) {
            closeOffer();
            PD::setCoin(offer.gold, true);
            PD::setDiamond(offer.diamonds, true);
            if (screen) screen->celebrate(offer, skin);
        };
        PMG::buy(this, goods, onPaid, {.onUncertain = [this] { request(); }});
    }

    void celebrate(const Offer& offer, const Offer::Skin& skin) {
        node("btn_cz")->setEnabled(false);  // the offer can only be bought once
        // For a skin that is owned already, the pieces in `debris` are passed to the reward window
        // too, and this tip is left out.
        if (!owned_.contains(skin.id)) TipMg::showTip(LG::buySuccess);
        RewardMg::showReward(
            {Json::list({TM::HEART_DIAMOND, offer.diamonds}), Json::list({TM::HEART_COIN, offer.gold}),
             Json::list({TM::SKIN_TYPE, skin.id, skin.debris})},
            {.frame = RewardMg::grid, .callback = ifValid(this, [this, skin] { requestDressGain(skin.id); })});
    }

    // The last step of a purchase. The window closes whether the server accepts the request or
    // not.
    void requestDressGain(int64_t skin) {
        auto show = [this](const Reply& reply, const std::function<void()>& showDressGain) {
            if (reply.ok()) {
                showDressGain();
                AM::checkEvaluateSave(PD::evaluateType::recharge2);
            } else {
                TipMg::showTip(reply.message());
            }
            close();
        };
        // The gain is stored even if the window has closed, because the server reports it only once.
        auto onReply = [show = ifValid(this, show)](const Reply& reply) mutable {
            // The argument is evaluated before the call, so the gain is stored even when the
            // guarded `show` does nothing.
            show(reply, UpDressMg::storeAndShowLater(reply.data()["dressInfo"]));
        };
        Machine::requestMsg("first_gift_callback", {{"skinId", skin}}, onReply,
                            {.withAnimi = false, .changesAccount = true});
    }

    // Empty until the first offer has loaded; the methods that use it check this first.
    std::optional<Offer> offer_;
    std::set<int64_t> owned_;
    int chosen_ = -1;  // 0 or 1; -1: none
};

Panels::Entry entry("FirstRechange", [](const Json&) { return make<FirstRechange>(); });
}  // namespace
