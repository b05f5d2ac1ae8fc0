/*
 * Runs the gifts on a profile: sending one, repeating it as a combo, and showing what was
 * received. build sets up the sender, the buttons and the event, and asks for both histories. A
 * gift that has gone out comes back through sent, which updates the lists, the charm and the
 * combo; showCombo starts the bar, and endCombo clears the combo when the bar is empty. combo_,
 * count_ and playing_ are shared by the button, the sender's callbacks and the bar, and decide
 * when choose opens the picker again.
 */
#include "src/app/Panel/userInfo/ProfileGifts.h"

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/app/Panel/userInfo/ProfileWindow.h"
#include "src/app/Player/Catalogues.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/GameData.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"

namespace {
constexpr int kPage = 1600100, kPickerPage = 1600104;
constexpr int kFewest = 4, kMost = 7;                      // places for what was received
constexpr double kMoreEvery = 200, kLeft = 70, kRoom = 880;  // points
constexpr double kCombo = 3;

// Builds a new list with the record at its head, so that the newest gift stands first.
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
                   .sent = [this](const GiftChoice& gift, bool plays) { sent(gift, plays); },
                   .shown =
                       [this](bool played) {
                           if (played) --playing_;
                           // A gift that played nothing brings the picker back at once. After one
                           // that played, the picker waits for the last animation and for the
                           // combo's end; if the combo still runs, endCombo opens it instead.
                           if (!played || (playing_ == 0 && count_ == 0)) choose();
                       },
                   .tooFast = [this] { showCombo(); },
                   .tooPoor = [this] { choosesAgain_ = false; }});
    view().onTap("giveGiftBtn", [this] {
        if (!player_) return;
        // During a combo the button repeats the last gift without the picker.
        if (combo_) return sender_.send(*combo_, *player_);
        Machine::pageDot(kPage, GPD::TYPE_CLICK, "8");
        choose();
    });
    Events::listen(page, TM::UPDATE_SEND_GIFT, [this](const Event& event) {
        // Other profiles and the chat use the same event, so only a gift for this player and not
        // from the chat is taken.
        if (event.value["isInChat"].flag() || event.value["accid"].text() != accid_ || !player_) return;
        sender_.send(GiftChoice(event.value), *player_);
    });
    view().onTap("recodeBtn", [this] {
        Machine::pageDot(kPage, GPD::TYPE_CLICK, "7");
        Panels::open("GiftHistoryPanel", Json::list({received_, given_}), page_);
    });
    placeReceived();
    auto got = [this](AM::Gifts type, const Json& list) {
        (type == AM::Gifts::received ? received_ : given_) = list;
        showReceived();
    };
    // The answers may come in either order, as each brings its type. alive watches the page alone,
    // so this object must last as long as the page.
    for (AM::Gifts type : {AM::Gifts::received, AM::Gifts::given}) AM::getGiftHistory(type, alive(page, got), accid);
}

void ProfileGifts::choose() {
    Node* stage = ProfileWindow::stage(page_);
    // Looked up by name first, so that a second call doesn't stack another picker.
    if (!stage->find("SendGiftPanel")) Panels::open("SendGiftPanel", {{"accid", accid_}}, stage);
}

void ProfileGifts::sent(const GiftChoice& gift, bool plays) {
    combo_ = gift;
    // Undoes what tooPoor has set: a gift that went out allows the picker to return.
    choosesAgain_ = true;
    ++count_;
    // plays adds 1 or 0; shown takes it off again when the animation is over.
    playing_ += plays;
    // Has the form of a history record, so that it can stand among the server's without asking for
    // them again. addtime is the server's time divided by 1000.
    const Json mine{{"sex", PD::user.sex}, {"figure_url", PD::user.headUrl}, {"nickname", PD::user.nick},
                    {"accid", PD::user.accid}, {"picFrameId", PD::user.picFrameId}, {"propId", gift.id},
                    {"propNum", gift.num}, {"addtime", PD::getServerTime() / 1000}};
    putFirst(received_, mine);
    // given_ is the history of the profile's owner, so it grows only when the owner is the sender.
    if (accid_ == PD::user.accid) putFirst(given_, mine);
    showReceived();
    // The event carries the new total and not the gain: 100 charm and 3 gifts of 5 give 115. A
    // gift without a row sends no event.
    if (const PlainRow* row = GD::giftData[gift.id])
        Events::dispatch(TM::UPDATE_USERINFO_CHARN,
                         Json{{"accid", accid_}, {"charmVal", player_->charmVal + (*row)["charm"].number() * double(gift.num)}});
    view().setText("giveText", "连击");
    showCombo();
}

void ProfileGifts::showCombo() {
    auto label = view().node("Text_lianji");
    view().setText("Text_lianji", "×" + std::to_string(count_));
    // The last run may be half grown or half faded when the next gift comes, so it is stopped, and
    // size and opacity are set back.
    label->stopActions();
    label->setScale(1);
    label->setOpacity(255);
    label->setVisible(count_ > 0);
    label->run(Act::sequence({Act::scaleTo(0.1, 1.3), Act::scaleTo(0.1, 1), Act::wait(2), Act::fadeOut(0.8), Act::hide()}));
    // With nothing counted the label stays hidden and no bar is started.
    if (count_ == 0) return;
    auto left = view().node<Bar>("progressBar");
    left->setVisible(true);
    // Filled again with each gift, so the combo lasts kCombo seconds from the latest one.
    left->setPercent(100);
    left->runTo(0, kCombo, [this] { endCombo(); });
}

void ProfileGifts::endCombo() {
    view().setVisible("progressBar", false);
    view().setText("giveText", "送礼物");
    combo_.reset();
    count_ = 0;
    // While an animation still plays, the shown callback opens the picker later. After tooPoor it
    // stays away.
    if (page_->visible() && playing_ == 0 && choosesAgain_) choose();
}

// A wider screen has more places.
void ProfileGifts::placeReceived() {
    const double gap = AM::getGapSize().width;
    // A gap of 200 gives 4 + 2 = 6 places and a step of 1080 / 6 = 180, so the first centre is at
    // 70 + 90 = 160.
    places_ = std::min(kMost, kFewest + int(2 * gap / kMoreEvery));
    const double step = (kRoom + gap) / places_;
    AM::setSize(view().node("giftNode"), 3, {1, 0});
    AM::setPos(view().node("giftNode"), {0.5, 0});
    for (const char* right : {"giveGiftBtn", "Text_lianji"}) AM::setPos(view().node(right), {1, 0});
    for (int i = 0; i < places_; ++i) {
        auto place = view().node("giftIcon_" + std::to_string(i + 1));
        place->setPosition({kLeft + (i + 0.5) * step, place->position().y});
        auto line = place->child("line");
        // Measured from the place's own left edge, this is half way to the next centre.
        line->setPosition({(place->width() + step) / 2, line->position().y});
    }
}

void ProfileGifts::showReceived() {
    const int shown = std::min(places_, int(received_.size()));
    view().setVisible("noGifts", shown == 0);
    // Goes over all places and not just the filled ones, so that unused ones are hidden.
    for (int i = 0; i < places_; ++i) {
        auto place = view().node("giftIcon_" + std::to_string(i + 1));
        const ByName parts(place);
        const Item* item = i < shown ? GD::items[received_[size_t(i)]["propId"].integer()] : nullptr;
        place->setVisible(i < shown);
        parts.setVisible("line", i + 1 < shown);
        // An id that the item table doesn't know leaves its place there without an icon.
        parts.setVisible("icon", item);
        if (item) parts.setPicture("icon", item->icon + ".png");
    }
}
