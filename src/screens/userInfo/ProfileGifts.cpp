/*
 * Sends gifts to the player of a profile and shows those already received. A choice arrives as an
 * event and goes to the GiftSender, which reports back to onSent(); that stores the gift as the
 * combo and starts the countdown. Until endCombo() clears it, taps on the button send the same
 * gift again. The picker reopens when the combo is over and no effect is playing, so both
 * endCombo() and the end of an effect check for this. build() must come first, as the private
 * methods reach the window through page_.
 */
#include "src/screens/userInfo/ProfileGifts.h"

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/shop/Catalogues.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/userInfo/ProfileWindow.h"

namespace {
constexpr int kPage = 1600100, kPickerPage = 1600104;
constexpr double kComboSeconds = 3;

// Builds a new list with the record in front and the old entries after it, which keeps the latest
// gift first.
void prepend(Json& list, const Json& record) {
    Json longer = Json::list({record});
    for (const Json& entry : list) longer.push(entry);
    list = longer;
}
}  // namespace

void ProfileGifts::build(BaseGame* page, const std::string& accid) {
    page_ = page;
    accid_ = accid;
    sender_.build({.screen = page,
                   .popupParent = ProfileWindow::popupParent(page),
                   .sendType = GiftSender::profile,
                   .page = kPickerPage,
                   .onSent = [this](const GiftChoice& gift, bool effectPlays) { onSent(gift, effectPlays); },
                   .onEffectEnd =
                       [this](bool effectPlayed) {
                           // Balances the addition in onSent(), which counts only gifts whose
                           // effect plays.
                           if (effectPlayed) --playingEffects_;
                           // Without an effect the picker opens at once. Otherwise it waits for
                           // the last effect and the end of the combo: if two effects play, the
                           // first to end leaves the count at 1 and opens nothing.
                           if (!effectPlayed || (playingEffects_ == 0 && comboCount_ == 0)) openPicker();
                       },
                   .onTooFast = [this] { showCombo(); },
                   .onTooPoor = [this] { reopensPicker_ = false; }});
    view().onTap("giveGiftBtn", [this] {
        if (!player_) return;
        if (combo_) return sender_.send(*combo_, *player_);
        Machine::trackPage(kPage, GPD::TYPE_CLICK, "8");
        openPicker();
    });
    Events::listen(page, TM::UPDATE_SEND_GIFT, [this](const Event& event) {
        // Drops choices made in the chat or meant for another profile, and any that come before
        // setPlayer().
        if (event.value["isInChat"].flag() || event.value["accid"].text() != accid_ || !player_) return;
        sender_.send(GiftChoice(event.value), *player_);
    });
    view().onTap("recodeBtn", [this] {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, "7");
        Panels::open("GiftHistoryPanel", Json::list({received_, given_}), page_);
    });
    for (const char* right : {"giveGiftBtn", "Text_lianji"}) AM::setPos(view().node(right), {1, 0});
    places_.build({.page = page,
                   .card = "giftNode",
                   .placePrefix = "giftIcon_",
                   .minPlaces = 4,
                   .maxPlaces = 7,
                   .widthPerPlace = 200,
                   .left = 70,
                   .cardWidth = 880});
    auto onLoaded = [this](AM::Gifts type, const Json& list) {
        (type == AM::Gifts::received ? received_ : given_) = list;
        showReceived();
    };
    for (AM::Gifts type : {AM::Gifts::received, AM::Gifts::given})
        AM::getGiftHistory(type, ifValid(page, onLoaded), accid);
}

void ProfileGifts::openPicker() {
    Node* parent = ProfileWindow::popupParent(page_);
    // An open picker is not opened a second time.
    if (!parent->find("SendGiftPanel")) Panels::open("SendGiftPanel", {{"accid", accid_}, {"skin", skin_}}, parent);
}

void ProfileGifts::onSent(const GiftChoice& gift, bool effectPlays) {
    combo_ = gift;
    reopensPicker_ = true;
    ++comboCount_;
    // The bool adds 1 or 0.
    playingEffects_ += effectPlays;
    // Has the fields of a history entry, so the new gift appears at once without loading the lists
    // again. The server time is divided by 1000 to give seconds.
    const Json record{{"sex", PD::user.sex},     {"figure_url", PD::user.headUrl},       {"nickname", PD::user.nick},
                      {"accid", PD::user.accid}, {"picFrameId", PD::user.picFrameId},    {"propId", gift.id},
                      {"propNum", gift.num},     {"addtime", PD::getServerTime() / 1000}};
    prepend(received_, record);
    // A gift to oneself is both received and given, so it goes into both lists.
    if (accid_ == PD::user.accid) prepend(given_, record);
    showReceived();
    if (const PlainRow* row = GD::giftData[gift.id])
        Events::dispatch(
            TM::UPDATE_USERINFO_CHARN,
            Json{{"accid", accid_}, {"charmVal", player_->charmVal + (*row)["charm"].number() * double(gift.num)}});
    view().setText("giveText", "连击");
    showCombo();
}

// Also runs when the player taps too fast, which restarts the countdown without raising the count.
// If no combo is running, the label stays hidden and no countdown starts.
void ProfileGifts::showCombo() {
    auto label = view().node("Text_lianji");
    view().setText("Text_lianji", "×" + std::to_string(comboCount_));
    // A running animation may have left the label enlarged or half faded, so it is stopped and
    // both values are reset before the new one starts.
    label->stopActions();
    label->setScale(1);
    label->setOpacity(255);
    label->setVisible(comboCount_ > 0);
    label->run(
        Act::sequence({Act::scaleTo(0.1, 1.3), Act::scaleTo(0.1, 1), Act::wait(2), Act::fadeOut(0.8), Act::hide()}));
    if (comboCount_ == 0) return;
    auto countdown = view().node<Bar>("progressBar");
    countdown->setVisible(true);
    countdown->setPercent(100);
    countdown->animateTo(0, kComboSeconds, [this] { endCombo(); });
}

void ProfileGifts::endCombo() {
    view().setVisible("progressBar", false);
    view().setText("giveText", "送礼物");
    combo_.reset();
    comboCount_ = 0;
    // If an effect is still playing, the picker is left to onEffectEnd. It also stays closed if
    // the page is hidden or the player's money was short.
    if (page_->visible() && playingEffects_ == 0 && reopensPicker_) openPicker();
}

void ProfileGifts::showReceived() {
    view().setVisible("noGifts", received_.size() == 0);
    places_.show(int(received_.size()), [this](Node* place, int index) {
        const ByName parts(place);
        // A gift that is missing from the item table gives null; its icon is then hidden, so the
        // place does not keep an earlier picture.
        const Item* item = GD::items[received_[size_t(index)]["propId"].integer()];
        parts.setVisible("icon", item);
        if (item) parts.setPicture("icon", item->icon + ".png");
    });
}
