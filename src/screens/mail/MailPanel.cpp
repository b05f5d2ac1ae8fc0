// The mail: the list at the left, the chosen mail with what came with it at the right. A mail is read by choosing it.
// What is done to one is kept by its key (friends/Mail.h), since the list may be a new one when the answer comes.

#include <algorithm>
#include <memory>

#include "engine/text/RichText.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "native/NativeLayer.h"
#include "shell/PhoneShell.h"
#include "src/base/settings/Version.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/friends/Mail.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/Catalogues.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/mail/Texts.h"

namespace {
constexpr int kPage = 1201401;
constexpr int kServerOpensChests = 193;                         // older ones ask what to take out of a chest
constexpr int kRowTitle = 20, kCutTitle = 18, kLongTitle = 40;  // widths; a Chinese character counts 2
constexpr double kBodySize = 26, kBodyWidth = 712, kAbove = 2, kLineSpacing = 4.3;  // of the mail's text
constexpr double kBody = 266, kBodyY = 332, kEnvelope = 297;
constexpr double kNoGoods = 130;                               // by so much lower is an envelope without stamps
constexpr double kFlySeconds = 0.35, kNextMailSeconds = 0.25;  // the post box
constexpr double kPostmarkSeconds = 0.12, kPostmarkInterval = 0.12,
                 kPostmarkStartScale = 2.2;  // the postmark, and how large it is above its stamp
constexpr Vec2 kFlyDistance{560, -150};
constexpr double kDeleteBeside = 476, kDeleteAlone = 670;
constexpr Color kTextColor{106, 108, 165}, kChosenTextColor{158, 73, 4}, kPale{160, 160, 160};

class MailPanel : public BaseGame {
public:
    void onEnter() override {
        load("mail/mailPanel.csb");
        AM::fitBg(node("morning"));
        AM::nodeAction(node("bg"));
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        native().call(NativeCommand::richtextClickHref, "1");
        onTap("btn_close", [this] { leave(); });
        node("btn_del")->onClick([this] { reqDelMail(); });
        node("btn_get")->onClick([this] { claim(); });
        sample_ = node("item")->detach();
        rows_.build({.host = node("table"), .muted = true},
                    [this](ListCell& cell, const PD::Mail& mail) { updateCellShow(cell, mail); });
        rows_.list()->table().setBounce(false);
        rows_.onClick([this](const PD::Mail&, int index) {
            if (index != shown_) choose(index);
        });
        onOutdated([this] { reload(); });
        choose(0);
        reload(false);
    }
    void onExit() override { native().call(NativeCommand::richtextClickHref, "0"); }

private:
    // --- The list

    // `stays`: with the mail that is open, though new ones may lie above it now.
    void reload(bool stays = true) {
        auto came = [this, stays] {
            const Json open = stays || chosen_ > 0 ? mail_.key : Json();  // who has chosen one meanwhile stays, too
            const auto same = std::ranges::find(PD::mailList, open, &PD::Mail::key);
            choose(same == PD::mailList.end() ? chosen_ : int(same - PD::mailList.begin()));
        };
        auto ask = [this, came] { AM::reqMailList(ifValid(this, came)); };
        loadWithRetry(this, ask, {}, [] { return PD::mailsLoaded; });
    }

    // A new mail is shown once the server knows that it was read, or has failed to say so.
    void choose(int index) {
        chosen_ = index;
        shown_ = -1;
        rows_.show(PD::mailList);
        if (size_t(index) >= PD::mailList.size()) return showEmpty(true);
        const PD::Mail& mail = PD::mailList[size_t(index)];
        node("btn_del")->setFinal(mail.state == PD::Mail::unread);  // a second tap was meant for the mail before
        if (mail.state != PD::Mail::unread) return showChosen();
        auto answered = [this, key = mail.key](const Reply& reply) {
            if (!reply.ok()) TipMg::showTip(reply.message());
            PD::setMailState(key, PD::Mail::read);
            if (size_t(chosen_) < PD::mailList.size() && PD::mailList[size_t(chosen_)].key == key) showChosen();
        };
        Machine::requestMsg("mail_read", {{"mail_Key", mail.key}}, ifValid(this, answered));
    }

    void showChosen() {
        shown_ = chosen_;
        if (mail_.key != PD::mailList[size_t(shown_)].key) playMailFlight();
        mail_ = PD::mailList[size_t(shown_)];
        rows_.show(PD::mailList);
        updateMailDetailShow();
        AM::checkMailReadState();
    }

    // The letter flies from the post box's mouth to its place; the next one looks out.
    void playMailFlight() {
        auto letter = node("spat");
        letter->stopActions();
        const Vec2 home = flightStart_.value_or(letter->position());
        flightStart_ = home;
        letter->setPosition(home);
        letter->setScale(1);
        letter->setOpacity(255);
        letter->run(Act::sequence({Act::together({Act::ease(Ease::out2, Act::moveBy(kFlySeconds, kFlyDistance)),
                                                  Act::scaleTo(kFlySeconds, 5), Act::fadeOut(kFlySeconds)}),
                                   Act::call([letter = letter.get(), home] {
                                       letter->setPosition(home);
                                       letter->setScale(0.2);
                                   }),
                                   Act::together({Act::fadeIn(kNextMailSeconds),
                                                  Act::ease(Ease::backOut, Act::scaleTo(kNextMailSeconds, 1))})}));
    }

    void updateCellShow(ListCell& cell, const PD::Mail& mail) {
        const bool chosen = cell.idx == shown_, done = mail.done();
        cell.setPicture("bg", chosen ? "mail_listItemBg.png" : done ? "mail_listItemBg2.png" : "mail_listItemBg1.png");
        const char* closed = chosen ? "mail_icon_unread1.png" : "mail_icon_unread.png";
        const char* opened = chosen ? "mail_icon_read1.png" : "mail_icon_read.png";
        cell.setPicture("icon", done ? opened : closed);
        cell.setVisible("read", done && !chosen);
        cell.setVisible("gift", mail.hasGoods);
        const bool fits = AM::utf8len(mail.title, true) <= kRowTitle;
        cell.setText("title", AM::fmtStrByte(mail.title, fits ? kRowTitle : kCutTitle));
        cell.setText("date", AM::fmSystemTime2(mail.start));
        for (const char* text : {"title", "date"}) cell.node<Text>(text)->setColor(chosen ? kChosenTextColor : Color{});
    }

    // --- The mail that is shown; the buttons are about this one

    void showEmpty(bool empty) {
        setVisible("empty", empty);
        setVisible("detail", !empty);
    }

    void updateMailDetailShow() {
        showEmpty(false);
        setText("bg/detail/title", AM::fmtStrByte(mail_.title, kLongTitle));
        setText("bg/detail/date", AM::fmSystemTime2(mail_.start) + " - " + AM::fmSystemTime2(mail_.end));
        showBody();
        showItems();
        setVisible("btn_get", mail_.claimable());
        node("btn_del")->setX(mail_.claimable() ? kDeleteBeside : kDeleteAlone);
    }

    void showBody() {
        auto body = node<ScrollView>("body");
        const double more = mail_.goods.empty() ? kNoGoods : 0;
        body->removeChildren();
        body->setSize({body->width(), kBody + more});
        body->setY(kBodyY - more);
        auto envelope = node("envelope");
        envelope->setSize({envelope->width(), kEnvelope - more});
        RichText* text = AM::addRichTextWithXml(
            body, mail_.content, {.size = kBodySize, .color = kTextColor},
            [](const std::string& url) { shell().openURL(url); },
            {.width = kBodyWidth, .wripMode = RichText::Wrap::letter, .lineSpace = kLineSpacing});
        if (!text) return;
        const double inner = std::max(text->height() + 2 * kAbove, body->height());
        body->setInnerSize({body->width(), inner});
        text->setPosition({0, inner - kAbove});
        body->setPercent({0, 0});
    }

    void showItems() {
        auto list = node<ListView>("goods");
        setVisible("goods", mail_.hasGoods);
        list->clear();
        for (const PD::Mail::Goods& goods : mail_.goods) {
            Ref<Node> slot = sample_->clone();
            slot->setName("goods_" + std::to_string(list->count()));
            list->push(slot);
            const ByName view(slot);
            const bool claimed = mail_.state == PD::Mail::claimed;
            auto icon = view.node<Image>("icon");
            if (const Item* item = GD::items[goods.id])
                view.setPicture("tile", "mail/tile-" + std::to_string(item->quality));
            AM::setItemIcon({.imageView = icon, .itemId = goods.id, .count = goods.num, .ownSkin = true});
            icon->setTint(claimed ? kPale : Color{});
            view.setVisible("claimed", claimed);
            if (justClaimed_) playPostmark(view.node("claimed"), int(list->count()) - 1);
            view.onTap("touch", [this, id = goods.id] { AM::awardDetails(this, id); });
        }
    }

    // One stamp after the other gets its postmark.
    static void playPostmark(Node* postmark, int place) {
        postmark->setScale(kPostmarkStartScale);
        postmark->setOpacity(0);
        postmark->run(Act::sequence({Act::wait(place * kPostmarkInterval), Act::fadeIn(0.01),
                                     Act::ease(Ease::in2, Act::scaleTo(kPostmarkSeconds, 1))}));
    }

    void reqDelMail() {
        if (mail_.claimable()) return TipMg::showTip(LG::mail::cannotDelMail);
        Machine::claim(node("btn_del"), "mail_delete", {{"mail_Key", mail_.key}},
                       {.apply =
                            [key = mail_.key](const Reply& reply) {
                                if (reply.ok()) PD::removeMail(key);
                            },
                        .show =
                            [this](const Reply& reply) {
                                if (!reply.ok()) {  // it may be gone all the same
                                    TipMg::showTip(reply.message());
                                    return reload();
                                }
                                choose(0);
                                rows_.list()->jumpTo(0);
                            }});
    }

    // --- Claiming

    // The choices for the self-selected chests of one mail, one chest after the other.
    struct ChestClaim {
        Json mailKey;
        std::vector<PD::Mail::Goods> chests;  // still to be chosen from
        std::string parm;                     // "601,0;601,2": a chest and the place of a choice, for each pick
        bool whole = true;                    // as many picks as there are chests
    };

    void claim() {
        ChestClaim claim{.mailKey = mail_.key};
        if (MainConfig::gameVersionServer < kServerOpensChests) {
            for (const PD::Mail::Goods& goods : mail_.goods) {
                const Item* item = GD::items[goods.id];
                if (item && item->itemTpye == BD::SELF_SELECTED_BOX) claim.chests.push_back(goods);
            }
        }
        if (claim.chests.empty()) receive("mail_receive_rewards", {{"mail_Key", mail_.key}}, true, true);
        else chooseFromChests(std::move(claim));
    }

    void chooseFromChests(ChestClaim claim) {
        if (claim.chests.empty())
            return receive("receive_box_rewards", {{"mail_Key", claim.mailKey}, {"parm", claim.parm}}, claim.whole,
                           false);
        const PD::Mail::Goods chest = claim.chests.front();
        claim.chests.erase(claim.chests.begin());
        auto decided = [this, claim](const Json& decision) {
            if (!decision.exists()) return;  // the player thinks it over: nothing is claimed
            ChestClaim next = claim;
            next.whole &= decision["all"].flag();
            for (const Json& pick : decision["picks"])
                next.parm += (next.parm.empty() ? "" : ";") + pick["id"].text() + "," + pick["idx"].text();
            chooseFromChests(std::move(next));
        };
        const Json para{{"id", chest.id}, {"num", chest.num}, {"parm", chest.parm}};
        if (BaseGame* chooser = Panels::open("SelectedChestPanel", para, this)) chooser->whenDecided(decided);
    }

    // Not `whole`: chests are left in the mail, to be claimed later. The server knows how many.
    void receive(const std::string& link, Json params, bool whole, bool withAnimi) {
        auto booked = [key = params["mail_Key"], whole, window = Weak<Node>(this)](const Json&) {
            if (whole) PD::setMailState(key, PD::Mail::claimed);
            if (::isValid(window)) return;
            AM::checkMailReadState();
            AM::getBagGiftList();
        };
        auto shown = [this, whole] {
            willRefreshBag_ = true;
            justClaimed_ = whole;
            whole ? choose(chosen_) : reload();
            justClaimed_ = false;
        };
        AM::claimAward(
            node("btn_get"), link, std::move(params),
            {.onGranted = booked, .onSuccess = shown, .reload = [this] { reload(); }, .withAnimi = withAnimi});
    }

    void leave() {
        if (willRefreshBag_) AM::getBagGiftList();
        Machine::trackPage(kPage, GPD::TYPE_CLOSE);
        close();
    }

    ListOf<PD::Mail> rows_;
    int chosen_ = 0, shown_ = -1;  // places in the list; -1: the chosen mail is still being read
    PD::Mail mail_;                // as shown
    Ref<Node> sample_;             // of what comes with a mail
    bool willRefreshBag_ = false, justClaimed_ = false;
    std::optional<Vec2> flightStart_;
};

Panels::Entry entry("MailPanel", [](const Json&) { return make<MailPanel>(); });
}  // namespace
