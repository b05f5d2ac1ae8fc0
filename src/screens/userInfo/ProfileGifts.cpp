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
constexpr double kCombo = 3;

void putFirst(Json& list, const Json& record) {
    Json longer = Json::list({record});
    for (const Json& one : list) longer.push(one);
    list = longer;
}
}  // namespace

void ProfileGifts::build(BaseGame* page, const std::string& accid) {
    page_ = page;
    accid_ = accid;
    sender_.build({.screen = page,
                   .stage = ProfileWindow::stage(page),
                   .sendType = GiftSender::profile,
                   .page = kPickerPage,
                   .onSent = [this](const GiftChoice& gift, bool plays) { onSent(gift, plays); },
                   .onEffectEnd =
                       [this](bool played) {
                           if (played) --playingEffects_;
                           if (!played || (playingEffects_ == 0 && count_ == 0)) choose();
                       },
                   .onTooFast = [this] { showCombo(); },
                   .onTooPoor = [this] { reopensPicker_ = false; }});
    view().onTap("giveGiftBtn", [this] {
        if (!player_) return;
        if (combo_) return sender_.send(*combo_, *player_);
        Machine::trackPage(kPage, GPD::TYPE_CLICK, "8");
        choose();
    });
    Events::listen(page, TM::UPDATE_SEND_GIFT, [this](const Event& event) {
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
    auto got = [this](AM::Gifts type, const Json& list) {
        (type == AM::Gifts::received ? received_ : given_) = list;
        showReceived();
    };
    for (AM::Gifts type : {AM::Gifts::received, AM::Gifts::given}) AM::getGiftHistory(type, ifValid(page, got), accid);
}

void ProfileGifts::choose() {
    Node* stage = ProfileWindow::stage(page_);
    if (!stage->find("SendGiftPanel")) Panels::open("SendGiftPanel", {{"accid", accid_}, {"skin", skin_}}, stage);
}

void ProfileGifts::onSent(const GiftChoice& gift, bool plays) {
    combo_ = gift;
    reopensPicker_ = true;
    ++count_;
    playingEffects_ += plays;
    const Json mine{{"sex", PD::user.sex},     {"figure_url", PD::user.headUrl},       {"nickname", PD::user.nick},
                    {"accid", PD::user.accid}, {"picFrameId", PD::user.picFrameId},    {"propId", gift.id},
                    {"propNum", gift.num},     {"addtime", PD::getServerTime() / 1000}};
    putFirst(received_, mine);
    if (accid_ == PD::user.accid) putFirst(given_, mine);
    showReceived();
    if (const PlainRow* row = GD::giftData[gift.id])
        Events::dispatch(
            TM::UPDATE_USERINFO_CHARN,
            Json{{"accid", accid_}, {"charmVal", player_->charmVal + (*row)["charm"].number() * double(gift.num)}});
    view().setText("giveText", "连击");
    showCombo();
}

void ProfileGifts::showCombo() {
    auto label = view().node("Text_lianji");
    view().setText("Text_lianji", "×" + std::to_string(count_));
    label->stopActions();
    label->setScale(1);
    label->setOpacity(255);
    label->setVisible(count_ > 0);
    label->run(
        Act::sequence({Act::scaleTo(0.1, 1.3), Act::scaleTo(0.1, 1), Act::wait(2), Act::fadeOut(0.8), Act::hide()}));
    if (count_ == 0) return;
    auto left = view().node<Bar>("progressBar");
    left->setVisible(true);
    left->setPercent(100);
    left->animateTo(0, kCombo, [this] { endCombo(); });
}

void ProfileGifts::endCombo() {
    view().setVisible("progressBar", false);
    view().setText("giveText", "送礼物");
    combo_.reset();
    count_ = 0;
    if (page_->visible() && playingEffects_ == 0 && reopensPicker_) choose();
}

void ProfileGifts::showReceived() {
    view().setVisible("noGifts", received_.size() == 0);
    places_.show(int(received_.size()), [this](Node* place, int index) {
        const ByName parts(place);
        const Item* item = GD::items[received_[size_t(index)]["propId"].integer()];
        parts.setVisible("icon", item);
        if (item) parts.setPicture("icon", item->icon + ".png");
    });
}
